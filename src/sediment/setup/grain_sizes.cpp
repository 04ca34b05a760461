// The grains that a run works with: one size, or classes with their limits, and for each its fall velocity
// and threshold of motion.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/special_functions.h"
#include "base/text.h"
#include "sediment/setup/bed_fractions.h"
#include "sediment/setup/sed_card_reading.h"
#include "sediment/setup/sed_setup.h"
#include "sediment/transport/grain_formulas.h"
#include "state/flow_state.h"

namespace kor {

namespace {

constexpr int default_classes = 5, fewest_layers = 5;  // of a sorted bed
constexpr float d90_over_d50 = 2.5f;                   // with a single size

std::string class_line(int k) { return "  Size class: " + free_form(k); }

// Whoever wants a single size may have described it as a list of one.
void stop_at_single_class() {
    const auto has_card = [](const sed_size_class& grains) { return !grains.size_card.empty(); };
    if (std::ranges::count_if(sed.size_classes, has_card) != 1) return;
    diag_print_error("A sorted bed needs more than one size class: ",
                     "  " + std::ranges::find_if(sed.size_classes, has_card)->size_card,
                     "  For a single size use the card SEDIMENT_GRAIN_SIZE");
}

[[noreturn]] void missing_grain_size(int k) {
    const std::string& card = sed.size_class(k).size_card;
    if (card.empty()) stop_at_single_class();
    if (card.empty()) diag_print_error("Missing grain size for ", class_line(k), "  No card gives it");
    diag_print_error("Missing grain size for ", class_line(k), "  Sizes must be above 0 and ascend",
                     "  " + card);
}

float mean_over_cells(const cell_array<float>& values) { return mean_value(grid.ncells, values.data()); }

// ---- One size

void read_variable_d50() {
    const bool has_dataset = !trimmed(sed.bed_layer(1).pct[pct_slot(50)].file).empty();
    if (sed.nlay == 1 && has_dataset) sed.variable_d50 = true;
    if (sed.const_grain_given) sed.variable_d50 = false;
    if (sed.variable_d50 && !has_dataset) {
        diag_print_warning("Missing D50 dataset for variable D50", "  Using transport grain size as D50");
        sed.variable_d50 = false;
    }
    if (sed.variable_d50) sed.d50 = read_percentile(1, 50);
}

void single_size_init() {
    sed.nsed = 1;
    size_class_grow();
    bed_layer_grow();
    sed.pbk.alloc(grid.ncells_total, 1, 1, 1.0f);
    read_variable_d50();

    float& diameter = sed.size_class(1).diameter;
    if (diameter < 0.0f && sed.variable_d50) {
        sed.d50_grain_size = true;
        sed.nlay = 1;
        bed_layer_grow();
        diameter = mm_per_m * mean_over_cells(sed.d50);
    }
    sed.sed_diam.alloc(1, diameter / mm_per_m);
    if (!(sed.sed_diam(1) > 0.0f)) missing_grain_size(1);
    if (!sed.variable_d50) sed.d50.fill(sed.sed_diam(1));
    for (int i = 1; i <= grid.ncells_total; ++i) sed.d90(i) = d90_over_d50 * sed.d50(i);
}

// ---- Several classes

// Some cards give sizes without saying that they count; they do when every class has one. Returns whether any
// class then has a size.
bool settle_diameter_kinds() {
    const auto has_size = [](const sed_size_class& c) {
        return c.diameter >= 0.0f || (c.diam_lower >= 0.0f && c.diam_upper >= 0.0f);
    };
    const bool all_have_one = std::all_of(sed.size_classes.begin(), sed.size_classes.end(), has_size);
    bool any = false;
    for (int k = 1; k <= sed.nsed; ++k) {
        sed_size_class& grains = sed.size_class(k);
        if (!grains.size_card.empty() && !has_size(grains)) missing_grain_size(k);
        if (all_have_one && grains.diam_kind == diam_not_given)
            grains.diam_kind = grains.diameter >= 0.0f ? diam_characteristic : diam_limits;
        any = any || grains.diam_kind != diam_not_given;
    }
    return any;
}

void classes_from_first_layer() {
    const char* failure = "Cannot determine sediment size class diameters";
    const auto mean = [](int percentile) { return mean_over_cells(read_percentile(1, percentile)); };
    float& sigma = sed.bed_layer(1).sigma;
    const int kind = settle_composition_kind(1);
    if (kind == comp_d16_d50_d84)
        sigma = sigma_from_d16_d84(mean(16), mean(84));
    else if (kind == comp_d35_d50_d90)
        sigma = sigma_from_d35_d90(mean(35), mean(90));
    else if (kind != comp_d50_sigma) {
        stop_at_single_class();
        diag_print_error(failure);
    }

    sed.sed_bounds = sed_grain_range(sed.nsed, read_percentile(1, 50), sigma);
    if (!(sigma > 1.0f && sed.sed_bounds(1) > 0.0f && sed.sed_bounds(2) > sed.sed_bounds(1))) {
        const sed_percentile_dataset& d50 = sed.bed_layer(1).pct[pct_slot(50)];
        diag_print_error(failure, "  The percentiles of bed layer 1 must ascend, and reach beyond 0.05 mm",
                         "  File: " + d50.file, "  Path: " + d50.path);
    }
    sed_class_diameters(sed.nsed, sed.sed_bounds, sed.sed_diam);
}

float class_diameter(int k) {
    const sed_size_class& c = sed.size_class(k);
    if (c.diam_kind == diam_characteristic && c.diameter > 0.0f) return c.diameter;
    if (c.diam_kind == diam_limits && c.diam_lower > 0.0f && c.diam_upper >= c.diam_lower)
        return std::sqrt(c.diam_lower * c.diam_upper);
    missing_grain_size(k);
}

// Limits that are not given lie at the geometric mean of two neighbours; the outer ones so that the class's
// diameter is the geometric mean of its limits.
void classes_from_records() {
    const int n = sed.nsed;
    array1<float>&d = sed.sed_diam, &bounds = sed.sed_bounds;
    const auto take_given_limits = [&](int k) {
        const sed_size_class& grains = sed.size_class(k);
        if (grains.diam_kind != diam_limits) return false;
        bounds(k) = grains.diam_lower;
        bounds(k + 1) = grains.diam_upper;
        return true;
    };
    for (int k = 1; k <= n; ++k) d(k) = class_diameter(k);
    for (int k = 2; k <= n; ++k)
        if (!take_given_limits(k)) bounds(k) = std::sqrt(d(k) * d(k - 1));
    if (!take_given_limits(1)) bounds(1) = d(1) * d(1) / bounds(2);
    if (!take_given_limits(n)) bounds(n + 1) = d(n) * d(n) / bounds(n);

    for (array1<float>* sizes : {&d, &bounds})
        for (float& size : *sizes) size /= mm_per_m;
    for (int k = 1; k <= n; ++k)
        if (!std::isnormal(bounds(k)) || !std::isnormal(bounds(k + 1))) missing_grain_size(k);
}

void size_classes_init() {
    if (sed.nsed < 2) sed.nsed = default_classes;
    sed.nlay = std::max(sed.nlay, fewest_layers);
    size_class_grow();
    bed_layer_grow();
    sed.sed_diam.alloc(sed.nsed);
    sed.sed_bounds.alloc(sed.nsed + 1);
    if (settle_diameter_kinds())
        classes_from_records();
    else
        classes_from_first_layer();
    sed.sed_bounds_ln = sed.sed_bounds;
    for (float& bound : sed.sed_bounds_ln) bound = std::log(bound);
}

// ---- Properties of a class

bool is_sound(float value) { return std::isfinite(value) && value >= 0.0f; }

float fall_velocity(int k) {
    const sed_size_class& grains = sed.size_class(k);
    if (grains.fall_kind == fall_given) return grains.fall_velocity;
    if (grains.fall_kind == fall_wu) return fall_vel_wu(grains.corey, sed.sed_diam(k), sed.dstar(k));
    return fall_vel_soulsby(flow.water_viscosity, sed.sed_diam(k), sed.dstar(k), 0.0f);
}

void set_threshold_of_motion(int k) {
    const sed_size_class& grains = sed.size_class(k);
    const float weight =
        (sed.sed_density - flow.water_density) * gravity * sed.sed_diam(k);  // under water, Pa
    float& shields = sed.sed_shields(k);
    if (grains.crit_kind == crit_shields_given)
        shields = grains.crit_shields;
    else if (grains.crit_kind == crit_stress_given)
        shields = grains.crit_stress / weight;
    else
        shields =
            grains.crit_kind == crit_wu ? shields_crit_wu(sed.dstar(k)) : shields_crit_soulsby(sed.dstar(k));
    sed.sed_taucrit(k) = grains.crit_kind == crit_stress_given ? grains.crit_stress : weight * shields;
}

void class_properties_init() {
    for (array1<float>* property :
         {&sed.wsfall, &sed.dstar, &sed.sed_shields, &sed.sed_taucrit, &sed.sed_corey})
        property->alloc(sed.nsed);
    for (int k = 1; k <= sed.nsed; ++k) {
        sed.sed_corey(k) = sed.size_class(k).corey;
        sed.dstar(k) = sed.dstar_factor * sed.sed_diam(k);
        sed.wsfall(k) = fall_velocity(k);
        if (!is_sound(sed.wsfall(k)))
            diag_print_error("Problem specifying sediment fall velocity", class_line(k));
        set_threshold_of_motion(k);
        if (!is_sound(sed.sed_shields(k)) || !is_sound(sed.sed_taucrit(k)))
            diag_print_error("Problem specifying incipient motion", class_line(k));
    }
}

}  // namespace

void grain_sizes_init() {
    sed.one_minus_porosity = 1.0f - sed.sed_porosity;
    sed.reduced_gravity = (sed.sed_density / flow.water_density - 1.0f) * gravity;
    sed.dstar_factor = std::cbrt(sed.reduced_gravity) / std::pow(flow.water_viscosity, 2.0f / 3.0f);
    sed.d50.alloc(grid.ncells_total);
    sed.d90.alloc(grid.ncells_total);

    if (sed.nsed > 1) sed.single_grain_size = false;
    if (sed.single_grain_size) {
        single_size_init();
    } else {
        size_classes_init();
        bed_layers_init();
    }
    class_properties_init();
    if (const std::string& card = sed.size_classes.back().size_card; !card.empty())
        warn_if_finer_than_sand(sed.sed_diam, {"  " + card});
}

}  // namespace kor
