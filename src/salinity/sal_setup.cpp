// The cards of salinity transport, its initial field and boundaries, and its block in the summary.
#include <cmath>
#include <optional>

#include "base/card_values.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "boundary/boundary_faces.h"
#include "boundary/setup/boundary_block.h"
#include "boundary/setup/boundary_series.h"
#include "boundary/setup/boundary_strings.h"
#include "io/datasets.h"
#include "salinity/salinity.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"

namespace kor {

namespace {

bool is_salinity(float value) { return std::isfinite(value) && value >= 0.0f; }

float read_salinity(text_stream& cards) {
    float value = -1.0f;
    card_read(cards, counted_in{"ppt"}, value);
    if (!is_salinity(value)) card_error(cards, "A salinity is a number of ppt, not below 0");
    return value;
}

void read_boundary_block(text_stream& cards) {
    const std::string block = card_at_place(cards);
    sal_boundary boundary;
    std::optional<float> value;
    const card_table table = {
        {{"CELLSTRING"}, [&](text_stream& in) { read_string_card(in, cell_string, boundary); }},
        {{"NODESTRING"}, [&](text_stream& in) { read_string_card(in, node_string, boundary); }},
        {{"SALINITY_VALUE"}, [&](text_stream& in) { value = read_salinity(in); }},
        {{"SALINITY_CURVE"},
         [&](text_stream& in) {
             card_read_dataset(in, {"ppt"}, run.mp_file, run.card_dir, boundary.data_file,
                               boundary.data_path);
         }},
    };
    read_closed_block(cards, table, "SALINITY_BOUNDARY_END");
    if (boundary.bid_file.empty()) block_error(block, "It needs a CELLSTRING or a NODESTRING");
    if (value.has_value() == boundary.has_curve())
        block_error(block, "It needs either a SALINITY_VALUE or a SALINITY_CURVE");
    boundary.value = value.value_or(0.0f);
    boundary.torder = 1;
    salinity.boundaries.push_back(std::move(boundary));
}

std::string initial_dataset_card;  // with its place, for messages

void read_initial_dataset_card(text_stream& cards) {
    initial_dataset_card = card_at_place(cards);
    card_read_dataset(cards, {"ppt"}, grid.grid_file, run.card_dir, salinity.initial_file,
                      salinity.initial_path);
}

void read_initial_field() {
    salinity.sal.alloc(grid.ncells_total, salinity.initial_salinity);
    if (salinity.initial_file.empty()) return;
    const input_place place([] { return initial_dataset_card; });
    dset_read_scalar(salinity.initial_file, salinity.initial_path, salinity.sal);
    for (int i = 1; i <= grid.ncells; ++i)
        if (!is_salinity(salinity.sal(i)))
            diag_print_error("Invalid initial salinity: " + free_form(salinity.sal(i)),
                             "  File: " + salinity.initial_file, "  Path: " + salinity.initial_path,
                             "  Cell: " + std::to_string(grid_input_number(i)));
}

void read_curve(sal_boundary& boundary) {
    bound_read_curve(boundary, "Salinity", boundary.values);
    for (const float value : boundary.values)
        if (!is_salinity(value))
            diag_print_error("Invalid salinity in a curve: " + free_form(value),
                             "  File: " + boundary.data_file);
}

void prepare_boundaries() {
    enum face_use : char { wall, open, salinity_given };
    cell_array<face_use> behind(grid.ncells_total, wall);  // by the dummy cell
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [&](int, int, int, int g) { behind(g) = open; });

    for (sal_boundary& boundary : salinity.boundaries) {
        const input_place place([&] { return boundary.card; });
        bound_cells_from_id(boundary);
        for_each_face(boundary, [&](int, int i, int, int g) {
            if (behind(g) != open)
                diag_print_error("Invalid salinity boundary",
                                 "  A face of cell " + std::to_string(grid_input_number(i)) + " lies " +
                                     (behind(g) == wall ? "on no open boundary" : "in two blocks"));
            behind(g) = salinity_given;
        });
        if (boundary.has_curve()) read_curve(boundary);
    }

    std::vector<boundary_face> others;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int g = grid.cell2cell(k, i); g > grid.ncells && behind(g) != salinity_given)
                others.push_back({i, k});
    set_faces(salinity.free_faces, others);
}

}  // namespace

void sal_default() { salinity = sal_state{}; }

bool sal_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        switch_card({"CALC_SALINITY"}, salinity.calc_salinity),
        value_card({"WATER_SALINITY"}, flow.water_salinity, "ppt"),
        {{"SALT_OUT_TIMES_LIST"}, [](text_stream& in) { card_read(in, out.groups(group_salt).list_no); }},
        {{"INITIAL_SALINITY"}, [](text_stream& in) { salinity.initial_salinity = read_salinity(in); }},
        {{"INITIAL_SALINITY_DATASET"}, read_initial_dataset_card},
        {{"SALINITY_BOUNDARY_BEGIN"}, read_boundary_block},
    };
    return table.read(cards, card);
}

void sal_init() {
    read_initial_field();
    prepare_boundaries();
    for (cell_array<float>* field :
         {&salinity.dsalx, &salinity.dsaly, &salinity.change, &salinity.source, &salinity.sal_res})
        field->alloc(grid.ncells_total);
    sal_start_from_field();
}

void sal_start_from_field() {
    cell_array<float>& sal = salinity.sal;
    for_each_face(salinity.free_faces, [&](int, int i, int, int g) { sal(g) = sal(i); });
    for (sal_boundary& boundary : salinity.boundaries) {
        boundary.start.alloc(boundary.ncells);
        for_each_face(boundary, [&](int j, int i, int, int g) { boundary.start(j) = sal(g) = sal(i); });
    }
    salinity.sal1 = sal;
    if (three_level()) salinity.sal2 = sal;
}

void sal_print() {
    const auto line = [](std::string_view label, const std::string& value) {
        return left(label, 32) + value;
    };
    const auto ppt = [](float value) { return free_form(value) + " ppt"; };
    message_lines lines = {" ", line("Salinity Transport:", salinity.calc_salinity ? "ON" : "OFF")};
    if (!salinity.calc_salinity) return diag_print_message(lines);

    lines.push_back(line("  Initial Salinity:", salinity.initial_file.empty()
                                                    ? ppt(salinity.initial_salinity)
                                                    : salinity.initial_file + " " + salinity.initial_path));
    for (const sal_boundary& boundary : salinity.boundaries) {
        lines.push_back(line("  Boundary:", boundary.bid_file + " " + boundary.bid_path));
        lines.push_back(line("    Cells:", std::to_string(boundary.ncells)));
        lines.push_back(line("    Salinity:", boundary.has_curve()
                                                  ? boundary.data_file + " " + boundary.data_path
                                                  : ppt(boundary.value)));
    }
    diag_print_message(lines);
}

}  // namespace kor
