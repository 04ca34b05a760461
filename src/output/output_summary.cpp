// The output's part of the summary before the time loop: files, observation cells and save points.
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text.h"
#include "grid/grid.h"
#include "output/output.h"
#include "output/series/save_points.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

std::string labelled(std::string_view label, const std::string& value, int label_width = 32) {
    return left(label, label_width) + trimmed(value);
}

void add_files(message_lines& lines) {
    const auto on = [](int group) { return out.groups(group).on; };
    const struct {
        bool shown;
        const char* label;
        int group;
    } files[] = {
        {true, "  Water Level File:", group_wse},
        {true, "  Current Velocity File:", group_vel},
        {on(group_eddy), "  Eddy Viscosity File:", group_eddy},
        {salinity.calc_salinity || sed.calc_sedtrans, "  Transport File:", group_trans},
        {sed.calc_sedtrans, "  Morphology Change File:", group_morph},
        {on(group_wave), "  Wave File:", group_wave},
        {on(group_met), "  Meteorological File:", group_met},
        {on(group_bedcomp), "  Bed Composition File:", group_bedcomp},
        {on(group_fric), "  Bed Friction/Roughness File:", group_fric},
    };
    for (const auto& file : files) {
        const path_parts path = fileparts(out.groups(file.group).file);
        if (file.shown) lines.push_back(labelled(file.label, path.name + "." + path.extension));
    }
    if (out.tecplot_files_output) lines.push_back(labelled("  Tecplot Snapshot File:", out.tecplot_dat_file));
    if (run.debug_mode) lines.push_back(labelled("  Diagnostic File:", out.diag_file));
}

void add_observation_cells(message_lines& lines) {
    static constexpr const char* labels[series_group_count] = {
        "  Time series increment:", "  Flow rate increment:", "  Transport increment:", "  Bed increment:"};
    lines.push_back(labelled("Observation Cells:", "ON"));
    for (int g = 0; g < series_group_count; ++g)
        if (const obs_cell_group& group = out.obs_groups[g]; group.on)
            lines.push_back(labelled(labels[g], fixed(group.increment, 8, 2) + " sec", 29));
}

void add_save_points(message_lines& lines, int g) {
    const cell_array<int> places = grid_list_places();
    const save_point_group& group = out.save_groups[g];
    lines.push_back(labelled("  Group:", group.name));
    lines.push_back(labelled("  Number of variables:", integer(int(point_datasets(g).size()), 2)));
    for (const point_dataset& dataset : point_datasets(g)) {
        lines.push_back(labelled("    Variable:", dataset.name));
        lines.push_back(labelled("      File:", dataset.file()));
        lines.push_back(labelled("      Units:", dataset.units));
    }
    lines.push_back(labelled("  Number of Points:", integer(int(group.points.size()), 4), 31));
    for (const save_point_group::point& point : group.points) {
        lines.push_back(labelled("  Point ID:", point.name, 31));
        lines.push_back(labelled("    Cell:", integer(places(point.cell), 7), 30));
        lines.push_back(
            labelled("    Coordinates:", fixed(point.x, 12, 3) + fixed(point.y, 12, 3) + " m", 30));
    }
}

}  // namespace

void output_print() {
    message_lines lines = {"", "Global Output"};
    if (!trimmed(out.output_path).empty()) lines.push_back(labelled("  Output Path:", out.output_path));
    lines.push_back(labelled("  Simulation Label:", out.sim_label));
    add_files(lines);
    if (out.obs_cells_on) add_observation_cells(lines);
    if (out.save_points_on) lines.push_back(labelled("Save Points:", "ON"));
    for (int g = 0; g < series_group_count; ++g)
        if (out.save_groups[g].has_points()) add_save_points(lines, g);
    diag_print_message(lines);
}

}  // namespace kor
