// Time series at named points: a text file for each dataset, whose header describes the points. Each point
// takes the values of the nearest active cell; vectors are turned onto the axes of the map.
#include "output/series/save_points.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "base/clocks.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "base/text.h"
#include "grid/grid.h"
#include "grid/local_frame.h"
#include "output/dataset_table.h"
#include "output/due_times.h"
#include "output/output.h"
#include "output/output_groups.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

// ---- Values

float current_x(int c) { return flow.u(c) - flow.us(c); }
float current_y(int c) { return flow.v(c) - flow.vs(c); }

cell_formula value_of(const cell_array<float>& field) {
    return [&field](int c) { return field(c); };
}

cell_formula times(const cell_array<float>& factor, cell_formula value) {
    return [&factor, value](int c) { return factor(c) * value(c); };
}

// Weighted by the fractions of the top layer; 0 in a dry cell.
cell_formula mean_of_classes(const array2<float>& field) {
    return [&field](int c) {
        float sum = 0.0f;
        for (int k = 1; k <= sed.nsed; ++k) sum += field(c, k) * sed.pbk(c, k, 1);
        return float(has_water(c)) * sum;
    };
}

std::vector<float> values_at(const std::vector<save_point_group::point>& points,
                             const point_dataset& dataset) {
    const local_frame axes(0.0, 0.0, grid.grid_angle);
    std::vector<float> values;
    for (const save_point_group::point& point : points) {
        const float first = dataset.components[0](point.cell);
        if (dataset.is_vector()) {
            const plane_point turned = axes.to_map({first, dataset.components[1](point.cell)});
            values.insert(values.end(), {float(turned.x), float(turned.y)});
        } else {
            values.push_back(first);
        }
    }
    return values;
}

// ---- Headers

std::string keyword_line(std::string_view keyword, const std::string& value) {
    return left(keyword, 20) + value;
}

std::string label_line() {
    return keyword_line("SAVE_POINT_LABEL", '"' + trimmed(out.save_point_label) + '"');
}

std::string date_and_minute(int year, int month, int day, int hour, int minute) {
    return integer(year, 4) + "-" + integer(month, 2, 2) + "-" + integer(day, 2, 2) + " " +
           integer(hour, 2, 2) + ":" + integer(minute, 2, 2);
}

message_lines description(const point_dataset& dataset, int npoints) {
    const int* start = timing.start_date;
    const date_time now = local_time();
    const bool names_projection = !hotstart.cold_start;
    return {
        keyword_line("SAVE_POINT_OUTPUT", dataset.name),
        keyword_line("REFERENCE_TIME",
                     date_and_minute(start[0], start[1], start[2], start[3], start[4]) + ":00 UTC"),
        label_line(),
        keyword_line("CREATION_DATE", date_and_minute(now.year, now.month, now.day, now.hour, now.minute)),
        left("KOR_VERSION", 19) + fixed(run.code_version, 5, 2) + "." + integer(run.code_revision, 2, 2),
        keyword_line("HORIZ_PROJECTION", names_projection ? trimmed(grid.hproj_text) : ""),
        keyword_line("VERT_DATUM", names_projection ? trimmed(grid.vproj_text) : ""),
        keyword_line("TIME_UNITS", "hrs"),
        keyword_line("OUTPUT_UNITS", left(dataset.units, 10)),
        keyword_line("NUMBER_POINTS", free_form(npoints)),
    };
}

void save_point_header(const save_point_group& group, const point_dataset& dataset) {
    text_output file(dataset.file());
    for (const std::string& line : description(dataset, int(group.points.size()))) file.line(line);
    file.line(" ");
    file.line("NAME_BEGIN");
    for (const auto& point : group.points) file.line("  " + trimmed(point.name));
    file.line("NAME_END");
    file.line(" ");
    file.line("XY_BEGIN");
    for (const auto& point : group.points)
        file.line("  " + fixed(point.x, 12, 4) + " " + fixed(point.y, 12, 4));
    file.line("XY_END");
    file.line(" ");
    file.line(dataset.is_vector() ? "VECTOR_TS_BEGIN    !Global space" : "SCALAR_TS_BEGIN");
    file.close();
}

// ---- Set-up

// Calls f(group, dataset) for every file of the run.
template <class F>
void for_each_series(F f) {
    for (int g = 0; g < series_group_count; ++g)
        if (out.save_groups[g].has_points())
            for (const point_dataset& dataset : point_datasets(g)) f(out.save_groups[g], dataset);
}

// Calls f(file) for every file that a run of this case may have.
template <class F>
void for_each_file(F f) {
    for (int g = 0; g < series_group_count; ++g)
        for (const point_dataset& dataset : point_datasets(g)) f(dataset.file());
}

std::string list_file() { return case_prefix() + ".spx"; }

void write_list_file() {
    constexpr int name_width = 200;
    text_output list(list_file());
    list.line("KOR_FLOW_SAVE_PTS_FILENAMES");
    list.line(label_line());
    for_each_series([&](const save_point_group&, const point_dataset& dataset) {
        const std::string file = dataset.file();
        list.line(left(file, std::max(name_width, int(file.size()))));
    });
    list.close();
}

double distance_squared(double x, double y, int cell) {
    const double dx = grid.map_x()(cell) - x, dy = grid.map_y()(cell) - y;
    return dx * dx + dy * dy;
}

// The place of the nearest active cell in the list of them all; of equally near ones the first.
int nearest_place(double x, double y, const cell_array<int>& listed) {
    int nearest = 1;
    double least = HUGE_VAL;
    for (int place = 1; place <= grid.ncells; ++place)
        if (const double distance2 = distance_squared(x, y, listed(place)); distance2 < least)
            least = distance2, nearest = place;
    return nearest;
}

float cell_size(int i) {
    float size = std::sqrt(grid.areap(i));
    for (int k = 1; k <= grid.ncface(i); ++k) size = std::max(size, grid.ds(k, i));
    return size;
}

// A gauge on the shore may lie a little beside its cell; farther off, its coordinates are likely wrong.
void warn_of_distant_points() {
    constexpr float most_cell_sizes = 3.0f;
    std::set<std::string> reported;  // a point may be in several groups
    for (const save_point_group& group : out.save_groups)
        for (const save_point_group::point& point : group.points) {
            const double distance = std::sqrt(distance_squared(point.x, point.y, point.cell));
            if (distance <= most_cell_sizes * cell_size(point.cell)) continue;
            if (!reported.insert(point.name).second) continue;
            diag_print_warning("Save point far outside the grid: " + point.name,
                               "  It takes the values of the nearest active cell, " +
                                   free_form(float(distance)) + " m away");
        }
}

void place(save_point_group::point& point, const cell_array<int>& listed) {
    const int found = nearest_place(point.x, point.y, listed);
    if (point.cell >= 1 && point.cell <= grid.ncells && point.cell != found) {
        console_line("WARNING: Specifie cell ID for Save Point may be incorrect");
        console_line(" Specified Cell ID: " + free_form(point.cell));
        console_line(" Calculated Cell ID: " + free_form(found));
    }
    point.cell = listed(found);
}

}  // namespace

std::string point_dataset::file() const { return case_prefix() + "_" + name + ".sp"; }

const std::vector<point_dataset>& point_datasets(int group) {
    const wave_forcing_state& w = wave_forcing;
    static const std::array<std::vector<point_dataset>, series_group_count> datasets = {{
        {{"eta", "m", {value_of(flow.eta)}, level_figures},
         {"uv", "m/sec", {current_x, current_y}},
         {"flux", "m^2/sec", {times(flow.h, current_x), times(flow.h, current_y)}},
         {"totdep", "m", {value_of(flow.h)}}},
        {{"susp_conc", "kg/m^3", {suspended_concentration}},
         {"trans", "kg/m/sec", {value_of(sed.sed_qtx), value_of(sed.sed_qty)}},
         {"susp_epsv", "m^2/sec", {mean_of_classes(sed.sed_epsv)}},
         {"susp_beta", "-", {mean_of_classes(sed.sed_beta_s)}}},
        {{"salt", "ppt", {value_of(salinity.sal)}}},
        {{"height", "m", {value_of(w.Whgt)}},
         {"period", "sec", {value_of(w.Wper)}},
         {"hgt-vec", "m", {times(w.Whgt, value_of(w.wunitx)), times(w.Whgt, value_of(w.wunity))}},
         {"diss", "N/m/s", {value_of(w.wdiss)}}},
    }};
    return datasets[group];
}

void save_point_init() {
    auto& groups = out.save_groups;
    if (!sed.calc_sedtrans) groups[points_sediment].points.clear();
    if (!salinity.calc_salinity) groups[points_salinity].points.clear();
    if (!steer.have_wave_sim) groups[points_waves].points.clear();

    note_output(list_file());
    for_each_file(note_output);
    const cell_array<int> listed = grid_listed_cells();
    for (save_point_group& group : groups) {
        group.interval = std::max(group.interval, timing.dt);
        for (save_point_group::point& point : group.points) place(point, listed);
    }
    warn_of_distant_points();
}

void save_point_begin() {
    if (hotstart.cold_start) {
        for_each_file(file_delete);  // also of groups that have no points now
        write_list_file();
    }
    for_each_series([](const save_point_group& group, const point_dataset& dataset) {
        if (hotstart.cold_start || !file_exists(dataset.file())) save_point_header(group, dataset);
    });
}

void save_point_write() {
    if (!hotstart.cold_start && timing.ntime == 0) return;  // the earlier run has written this time
    for_each_series([](const save_point_group& group, const point_dataset& dataset) {
        if (clock_is_multiple_of(group.interval))
            append_record(dataset.file(), values_at(group.points, dataset), dataset.text);
    });
}

}  // namespace kor
