// Time series in cells that the card file lists by number: a text file for each dataset, with a column for
// each cell. Vectors keep their components along the grid's axes.
#include <algorithm>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "grid/grid.h"
#include "output/dataset_table.h"
#include "output/due_times.h"
#include "output/output.h"
#include "output/output_groups.h"
#include "output/series/series_records.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

struct observed_dataset {
    bool computed;  // else it has no file
    std::string name;
    std::vector<cell_formula> lines;  // of each output time
    value_text text = five_digits;

    std::string file() const { return case_prefix() + "_" + name + ".txt"; }
};

std::vector<cell_formula> top_layer_fractions() {
    std::vector<cell_formula> fractions;
    if (sed.calc_sedtrans)
        for (int k = 1; k <= sed.nsed; ++k) fractions.push_back([k](int c) { return sed.pbk(c, k, 1); });
    return fractions;
}

// The model has no vertical profiles: their two files hold a header only.
std::vector<observed_dataset> observed_datasets(int group) {
    switch (group) {
        case obs_time_series:
            return {{always, "u", {[](int c) { return flow.u(c); }}},
                    {always, "v", {[](int c) { return flow.v(c); }}},
                    {always, "eta", {[](int c) { return flow.eta(c); }}, level_figures},
                    {always, "velpro", {}}};
        case obs_flow_rate:
            return {{always, "Qx", {[](int c) { return flow.h(c) * flow.u(c); }}},
                    {always, "Qy", {[](int c) { return flow.h(c) * flow.v(c); }}}};
        case obs_transport:
            return {{sed.calc_sedtrans, "Csus", {suspended_concentration}},
                    {sed.calc_sedtrans, "qtx", {[](int c) { return sed.sed_qtx(c); }}},
                    {sed.calc_sedtrans, "qty", {[](int c) { return sed.sed_qty(c); }}},
                    {salinity.calc_salinity, "sal", {[](int c) { return salinity.sal(c); }}},
                    {always, "Csuspro", {}}};
        default:
            return {{always, "bed", top_layer_fractions()}};
    }
}

void drop_inactive_cells(obs_cell_group& group) {
    std::erase_if(group.cells, [&](int number) {
        if (grid_active_cell(number) > 0) return false;
        diag_print_warning("Observation cell is no active cell of the grid: ", "  Group: " + group.name,
                           "  Cell:  " + free_form(number), "  It is left out");
        return true;
    });
}

void write_header(const std::string& file, const std::vector<int>& cells) {
    text_output series(file, hotstart.cold_start ? text_output::anew : text_output::at_end);
    std::size_t next = 0;
    do {
        std::string line = "% time(hrs)";
        for (const std::size_t end = std::min(next + values_per_line, cells.size()); next < end; ++next)
            line += integer(grid_input_number(cells[next]), 10);
        series.line(line);
    } while (next < cells.size());
    series.close();
}

}  // namespace

// One number on each line. The list ends before a 0 and before the first line that begins with something
// else: the next card, where the end card is missing.
void obs_cell_list_read(text_stream& cards, obs_cell_group& group) {
    constexpr std::size_t most_cells = 1000;
    while (group.cells.size() < most_cells) {
        int cell = 0;
        const read_status status = read_free(cards, cell);
        if (status == read_status::end_of_data) break;
        if (status == read_status::bad_value || cell == 0) {
            cards.step_back();
            break;
        }
        group.cells.push_back(cell);
    }
    if (!group.cells.empty()) out.obs_cells_on = true;
}

void obs_cell_init() {
    for (int g = 0; g < series_group_count; ++g) {
        obs_cell_group& group = out.obs_groups[g];
        if (!group.on) continue;
        group.increment = std::max(group.increment, float(timing.dt_base));
        drop_inactive_cells(group);
        for (int& cell : group.cells) cell = grid_active_cell(cell);
        for (const observed_dataset& dataset : observed_datasets(g))
            if (dataset.computed) note_output(dataset.file());
    }
}

void obs_cell_begin() {
    for (int g = 0; g < series_group_count; ++g)
        for (const observed_dataset& dataset : observed_datasets(g))
            if (out.obs_groups[g].on && dataset.computed)
                write_header(dataset.file(), out.obs_groups[g].cells);
}

void obs_cell_write() {
    for (int g = 0; g < series_group_count; ++g) {
        const obs_cell_group& group = out.obs_groups[g];
        if (!group.on || !clock_is_multiple_of(group.increment)) continue;
        std::vector<float> values(group.cells.size());
        for (const observed_dataset& dataset : observed_datasets(g)) {
            if (!dataset.computed) continue;
            for (const cell_formula& value : dataset.lines) {
                std::transform(group.cells.begin(), group.cells.end(), values.begin(), value);
                append_record(dataset.file(), values, dataset.text);
            }
        }
    }
}

}  // namespace kor
