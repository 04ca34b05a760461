// The datasets that describe the bed cell by cell, read and checked, and the hard bottom.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text.h"
#include "io/datasets.h"
#include "sediment/sediment.h"
#include "sediment/setup/bed_fractions.h"
#include "sediment/setup/sed_setup.h"
#include "state/sed_state.h"

namespace kor {

namespace {

constexpr float above_bed_unremarked = 0.001f;  // m, of a hard bottom

[[noreturn]] void invalid_value(const std::string& card, const std::string& file, const std::string& path,
                                int i, float value, const std::string& rule) {
    diag_print_error("Invalid value in the dataset of card " + card, "  File: " + file, "  Path: " + path,
                     "  Cell: " + free_form(grid_input_number(i)), "  Value: " + free_form(value),
                     "  " + rule);
}

[[noreturn]] void pct_dataset_missing(const std::string& card, int layer,
                                      const sed_percentile_dataset& dataset) {
    diag_print_error("Could not find percentile dataset ", "        File: " + dataset.file,
                     "        Path: " + dataset.path, " Check input files and restart",
                     "  Bed layer " + free_form(layer) + " needs the card " + card);
}

void warn_of_hard_bottom_above_bed(int i, float depth) {
    diag_print_warning(
        "Specified hard bottom above bed elevation", "  Cell: " + free_form(grid_input_number(i)),
        "  Hard bottom depth: " + free_form(depth) + " m", "  Water Depth: " + free_form(-grid.zb(i)) + " m",
        "  Setting bed elevation as hard bottom");
}

}  // namespace

cell_array<float> read_bed_dataset(const std::string& card, const std::string& file, const std::string& path,
                                   value_range range) {
    if (trimmed(file).empty())
        diag_print_error("Missing dataset", "  The sediment settings need the card " + card);
    cell_array<float> values(grid.ncells_total);
    dset_read_scalar(file, path, values);
    const bool positive = range == value_range::positive;
    for (int i = 1; i <= grid.ncells; ++i)
        if (!std::isfinite(values(i)) || values(i) < 0.0f || (positive && values(i) == 0.0f))
            invalid_value(card, file, path, i, values(i),
                          positive ? "Every active cell needs a value above 0"
                                   : "Every active cell needs a value of 0 or more");
    extend_to_ghosts(values);
    return values;
}

cell_array<float> read_percentile(int layer, int percentile) {
    const sed_percentile_dataset& dataset = sed.bed_layer(layer).pct[pct_slot(percentile)];
    const std::string card = "D" + integer(percentile, 2, 2) + "_DATASET";
    if (trimmed(dataset.file).empty()) pct_dataset_missing(card, layer, dataset);
    cell_array<float> diameters = read_bed_dataset(card, dataset.file, dataset.path, value_range::positive);
    for (float& d : diameters) d /= mm_per_m;
    if (percentile == 50)
        warn_if_finer_than_sand(diameters, {"  File: " + dataset.file, "  Path: " + dataset.path});
    return diameters;
}

void hardbottom_read() {
    constexpr float lowest_elevation = -900.0f;  // m
    cell_array<float> depth(grid.ncells_total, no_hardbottom);
    dset_read_scalar(sed.hardbottom_file, sed.hardbottom_path, depth);

    std::vector<int> cells;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (std::abs(depth(i) - no_hardbottom) <= 1.0e-4f) continue;
        if (!std::isfinite(depth(i)))
            invalid_value("HARDBOTTOM_DATASET", sed.hardbottom_file, sed.hardbottom_path, i, depth(i),
                          "Every active cell needs a depth, or -999 for no hard bottom");
        if (-depth(i) > grid.zb(i) + above_bed_unremarked) warn_of_hard_bottom_above_bed(i, depth(i));
        sed.hardbottom_elev(i) = std::min(-depth(i), grid.zb(i));
        if (sed.hardbottom_elev(i) < lowest_elevation)
            diag_print_error(
                "Could not calculate hard bottom ID", "  Cell: " + free_form(grid_input_number(i)),
                "  Hard bottom: " + free_form(sed.hardbottom_elev(i)), "  File: " + sed.hardbottom_file);
        cells.push_back(i);
    }
    sed.nhardbottom = int(cells.size());
    sed.hardbottom = !cells.empty();
    sed.hardbottom_cells.alloc(sed.nhardbottom);
    std::copy(cells.begin(), cells.end(), sed.hardbottom_cells.begin());
}

void hardbottom_lower_to_bed() {
    int lowered = 0;
    float most = 0.0f;
    for (const int i : sed.hardbottom_cells) {
        const float above_bed = sed.hardbottom_elev(i) - grid.zb(i);
        if (sed.fixed_bed(i) || !(above_bed > 0.0f)) continue;
        sed.hardbottom_elev(i) = grid.zb(i);
        most = std::max(most, above_bed);
        if (above_bed > above_bed_unremarked) ++lowered;
    }
    if (lowered == 0) return;
    diag_print_warning(
        "Specified hard bottom above the bed of the saved state",
        "  Cells: " + free_form(lowered) + ", by up to " + free_form(most) + " m",
        "  Setting bed elevation as hard bottom",
        "  Correct the HARDBOTTOM_DATASET: the next start would take sand that settles there for "
        "hard bottom");
}

}  // namespace kor
