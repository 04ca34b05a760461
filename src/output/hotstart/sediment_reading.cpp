// The bed and the concentrations of an initial-condition file. A saved state has them all. A prepared one may
// give the composition as maps of grain sizes, and one concentration for all classes.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "grid/grid.h"
#include "output/hotstart/hotstart.h"
#include "output/solution/solution_datasets.h"
#include "sediment/sediment.h"
#include "sediment/setup/bed_fractions.h"
#include "state/output_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// The composition of other size classes would not fit those of this run. A state without diameters still
// tells the number of its classes by their fractions, though a prepared one may lack some.
void check_size_classes(const saved_state& file) {
    const array1<float> diameters = file.array_of(classes_group, diameters_name);
    int count = int(diameters.size());
    while (diameters.empty() && file.has(fraction_name(count + 1, 1))) ++count;
    const bool may_lack_some = diameters.empty() && !hotstart.pres_read;
    bool fits = count == 0 || count == sed.nsed || (may_lack_some && count < sed.nsed);
    std::string classes = std::to_string(count);
    for (int k = 1; k <= int(diameters.size()); ++k) {
        fits = fits && std::abs(diameters(k) - mm_per_m * sed.sed_diam(k)) <= 1e-3f * diameters(k);
        classes += (k == 1 ? ", of" : "") + fixed(diameters(k), 7, 3) + (k == count ? " mm" : "");
    }
    if (fits) return;
    diag_print_error("The initial conditions have other size classes than this run: ",
                     "  File: " + hotstart.ic_file, "  Its classes: " + classes);
}

// Into the cells of one class or layer, which lie one behind the other from the first on. None is negative.
// They may be shares of what has been read from another path.
bool read_amounts(saved_state& file, const std::string& name, float& first_cell,
                  const std::string& whole = "") {
    cell_array<float> values(grid.ncells_total);
    std::copy_n(&first_cell, grid.ncells_total, values.begin());
    if (!file.read_share(name, whole, values)) return false;
    extend_to_ghosts(values);
    std::transform(values.begin(), values.end(), &first_cell,
                   [](float value) { return std::max(value, 0.0f); });
    return true;
}

// The way to the nodes of a mesh and back rounds off banks and channels. So a cell whose saved bed has been
// changed at the nodes since, or is left there alone, takes only the change: from its own saved bed, or else
// from the grid's.
void restore_relief(const saved_state& file, cell_array<float>& depth) {
    const std::vector<cell_array<float>> saved = file.own_values("Depth", 1);
    cell_array<float> own = saved.empty() ? grid.zb : saved[0];
    if (saved.empty())
        for (float& value : own) value = -value;
    const cell_array<float> rounded = rounded_by_nodes(own);
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!file.is_rounded(i)) continue;
        const float rock = sed.calc_sedtrans ? sed.hardbottom_elev(i) : no_hardbottom;
        const float deepest = -std::min(rock, grid.zb(i));  // scour beside it has spread
        depth(i) = std::min(own(i) + depth(i) - rounded(i), deepest);
    }
}

// ---- Layers

// All of them, or those of the cards. Returns their paths by layer.
std::vector<std::string> read_thicknesses(saved_state& file) {
    const array2<float> of_cards = sed.db;
    std::vector<std::string> paths;
    for (int m = 1; m <= sed.nlay; ++m) {
        const auto read = [&](const char* name) {
            return read_amounts(file, name + layer_suffix(m), sed.db(1, m));
        };
        if (!read("Thickness") && !read("Thickness ") && !read("Thickness_")) {
            diag_print_warning("Unable to find initial bed layer thickness",
                               "  Setting the thickness of the layers to that of the cards");
            sed.db = of_cards;
            return std::vector<std::string>(sed.nlay);
        }
        diag_print_message("Read bed layer thickness: " + file.path());
        paths.push_back(file.path());
    }
    return paths;
}

// All of them, or none.
bool read_fractions(saved_state& file, const std::vector<std::string>& thicknesses) {
    const array3<float> of_cards = sed.pbk;
    for (int m = 1; m <= sed.nlay; ++m) {
        for (int k = 1; k <= sed.nsed; ++k) {
            if (!read_amounts(file, fraction_name(k, m), sed.pbk(1, k, m), thicknesses[m - 1])) {
                diag_print_warning("Problem reading bed composition",
                                   "  Setting the bed composition to the default values");
                sed.pbk = of_cards;
                return false;
            }
            // One label in the log for all that describes the layers
            diag_print_message("Read bed layer thickness: " + file.path());
        }
    }
    return true;
}

// In m; empty, after a warning, when the file has none.
cell_array<float> read_grain_size(saved_state& file, const std::string& name) {
    cell_array<float> size(grid.ncells_total);
    if (!file.read(name, size, saved_state::no_gaps)) {
        diag_print_warning("Unable to find initial " + name + " dataset");
        return {};
    }
    for (int i = 1; i <= grid.ncells; ++i) {
        if (size(i) <= 0.0f) file.refuse("A grain size is not above 0");
        size(i) /= mm_per_m;
    }
    if (name == "D50")
        warn_if_finer_than_sand(size, {"  File: " + hotstart.ic_file, "  Path: " + file.path()});
    return size;
}

void read_grain_sizes(saved_state& file) {
    const cell_array<float> d35 = read_grain_size(file, "D35");
    const cell_array<float> d90 = d35.empty() ? d35 : read_grain_size(file, "D90");
    if (!d90.empty()) diag_print_message("Read D90 dataset: " + file.path());
    const cell_array<float> d50 = read_grain_size(file, "D50");
    if (d50.empty()) return;
    if (d90.empty()) {
        diag_print_message("Read D50 dataset ",
                           "   Calculating bed composition based on D50 dataset and standard deviation");
        const float sigma = sed.bed_layer(1).sigma;
        if (!(sigma > 0.0f))
            file.refuse("D50 alone needs the standard deviation of the first bed layer from the cards");
        bed_fractions_d50sigma(d50, sigma, 1);
    } else {
        diag_print_message("  Read initial D35, D50 and D90 datasets ",
                           "    Calculating bed composition based on D35, D50, and D90 datasets");
        bed_fractions_d35d90(d35, d50, d90, 1);
    }
    for (int m = 2; m <= sed.nlay; ++m) bed_fractions_copy(1, m);
}

// ---- Concentrations

void start_in_equilibrium() {
    diag_print_warning("Unable to find initial sediment concentrations",
                       "   Setting initial sediment concentrations to equilibrium concentration");
    hotstart.conc_to_equilibrium = true;
}

void read_single_concentration(saved_state& file) {
    if (!read_amounts(file, "Concentration", sed.Ctk(1, 1))) return start_in_equilibrium();
    diag_print_message("Read sediment concentrations: " + file.path());
}

// A total concentration is shared among the classes as the top layer is.
void read_class_concentrations(saved_state& file) {
    cell_array<float> total(grid.ncells_total);
    if (read_amounts(file, "Concentration", total(1))) {
        diag_print_message(" Read sediment concentration: " + file.path());
        for (int k = 1; k <= sed.nsed; ++k)
            for (int i = 1; i <= grid.ncells_total; ++i) sed.Ctk(i, k) = total(i) * sed.pbk(i, k, 1);
        sed.Ctkstar = sed.Ctk;
        return;
    }
    for (int k = 1; k <= sed.nsed; ++k)
        if (!read_amounts(file, concentration_name(k), sed.Ctk(1, k))) return start_in_equilibrium();
}

// Without all of them the first step takes its own.
void read_load_correction(saved_state& file) {
    sed.btk_read = true;
    for (int k = 1; k <= sed.nsed; ++k)
        sed.btk_read = sed.btk_read && read_amounts(file, load_correction_name(k), sed.btk(1, k));
    for (float& factor : sed.btk) factor = std::clamp(factor, 0.01f, 1.0f);  // as on its card
}

}  // namespace

void hotstart_read_bed(saved_state& file) {
    cell_array<float> depth(grid.ncells_total);
    if (!file.read("Depth", depth, saved_state::no_gaps)) {
        if (sed.calc_sedtrans) diag_print_warning("Unable to find depths", "   Using grid depths as depths");
        return;
    }
    diag_print_message("Read initial water depths: " + file.path());
    // The pressure tells a saved state. Prepared depths are the nodes' own, as those of the mesh file are.
    if (grid.ncells_mesh > 0 && hotstart.pres_read) restore_relief(file, depth);
    extend_to_ghosts(depth);
    sed.zb0 = grid.zb;
    for (int i = 1; i <= grid.ncells_total; ++i) grid.zb(i) = -depth(i);
    hotstart.bed_read = true;
    if (!sed.calc_sedtrans) return;
    sed.zb1 = grid.zb;
    hardbottom_lower_to_bed();
}

void hotstart_read_sediment(saved_state& file) {
    check_size_classes(file);
    read_load_correction(file);
    if (sed.nsed == 1) return read_single_concentration(file);
    const std::vector<std::string> thicknesses = read_thicknesses(file);
    if (!read_fractions(file, thicknesses)) read_grain_sizes(file);
    bed_composition_settle();
    read_class_concentrations(file);
    sed.Ctk1 = sed.Ctk;
    sed.db1 = sed.db;
}

}  // namespace kor
