#include "sediment/bed/mixed_cover.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>

#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"

namespace kor {

namespace {

constexpr float rounding = 1e-5f;  // m; of elevations

// As the bed stands now
bool layers_end_at_rock(int i) {
    if (sed.hardbottom_elev(i) == no_hardbottom) return false;
    float below = grid.zb(i) - sed.hardbottom_elev(i);
    for (int layer = 1; layer <= sed.nlay; ++layer) below -= sed.db(i, layer);
    return below < rounding;
}

// Layer `into` takes in another one.
void join(int i, int into, int other) {
    float &own = sed.db1(i, into), &added = sed.db1(i, other);
    if (!(added > 0.0f)) return;
    own += added;
    for (int k = 1; k <= sed.nsed; ++k)
        sed.pbk(i, k, into) += added / own * (sed.pbk(i, k, other) - sed.pbk(i, k, into));
    added = 0.0f;
}

// Returns whether they reach the rock. Sand that has come otherwise than by a step, onto layers with an empty
// one below them, thickens the lowest.
bool end_layers(int i) {
    const bool had_ended = sed.db1(i, sed.nlay) == 0.0f;
    float below = cover_thickness(i);
    int lowest = 1;
    for (int layer = 1; layer <= sed.nlay; ++layer) {
        float& thickness = sed.db1(i, layer);
        thickness = std::min(thickness, below);
        below -= thickness;
        if (thickness > 0.0f) lowest = layer;
    }
    const bool ends = had_ended || below < rounding;
    if (ends) sed.db1(i, lowest) += below;
    return ends;
}

// The mixing layer takes from the second layer alone.
void fill_second_layer(int i) {
    for (int layer = 3; layer <= sed.nlay; ++layer)
        if (sed.db1(i, 1) + sed.db1(i, 2) - sed.db(i, 1) < sed.bed_layer_min_thickness) join(i, 2, layer);
}

void mix(int i) {
    for (int k = 1; k <= sed.nsed; ++k) sed.pbk(i, k, 1) = sed.pbk1(i, k);
    for (int layer = 2; layer <= sed.nlay; ++layer) join(i, 1, layer);
    for (int k = 1; k <= sed.nsed; ++k) sed.pbk1(i, k) = sed.pbk(i, k, 1);
    sed.db1(i, 1) = cover_thickness(i);
    sed.mixed_cover(i) = true;
}

using class_values = std::array<double, most_size_classes>;

// Solves T f = supply - uptake f for the fractions f, whose sum is 1, and returns the thickness T; 0 where
// the water would take more than there is. The sum falls ever more slowly as T grows, so Newton's steps from
// too small a T never go too far.
double share_out(const class_values& supply, const class_values& uptake, class_values& f) {
    double T = 0.0, sum = 0.0;
    for (int k = 0; k < sed.nsed; ++k) T = std::max(T, supply[k] - uptake[k]);
    for (int steps = 0; steps < 50; ++steps) {
        double slope = 0.0;
        sum = 0.0;
        for (int k = 0; k < sed.nsed; ++k) {
            f[k] = supply[k] > 0.0 ? supply[k] / (T + uptake[k]) : 0.0;
            sum += f[k];
            slope += supply[k] > 0.0 ? f[k] / (T + uptake[k]) : 0.0;
        }
        if (sum <= 1.0 + 1e-7) break;
        T += (sum - 1.0) / slope;
    }
    for (int k = 0; k < sed.nsed; ++k) f[k] /= sum;
    return T;
}

// The bed takes what the water gives. The fractions are those with which the cover, of the new thickness T,
// is in balance with what the water takes up again,
//     T f = what was there + what comes - A P f,
// where A is the part of the exchange that acts on the new fractions and P the capacity of a bed of that
// class alone, as in the sorting of a deep bed.
float sort(int i) {
    const double to_metres =
        sed.morph_accel_factor * timing.dt / (double(sed.sed_density) * sed.one_minus_porosity);
    class_values supply = {}, uptake, f;
    double dzb = 0.0;
    for (int k = 1; k <= sed.nsed; ++k) {
        const double w = sed.wsfall(k), A = sed.alphat_sorting(i) * w, C = sed.Ctk(i, k);
        const double gain = sed.alphat(i) * w * (C - sed.Ctkstar(i, k)) + sed.Sb(i, k);
        const double without_uptake = gain + A * sed.Ctkstar(i, k);
        supply[k - 1] = std::max(sed.db1(i, 1) * sed.pbk1(i, k) + to_metres * without_uptake, 0.0);
        uptake[k - 1] = to_metres * A * sed.CtstarP(i, k);
        sed.dzbk(i, k) = float(to_metres * gain);
        dzb += sed.dzbk(i, k);
    }
    sed.dzb(i) = float(dzb);
    if (std::ranges::none_of(supply, [](double m) { return m > 0.0; })) return 0.0f;
    const double T = share_out(supply, uptake, f);
    constexpr float relaxation = 0.5f;
    float largest = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) {
        float& p = sed.pbk(i, k, 1);
        const float change = relaxation * (float(f[k - 1]) - p);
        p += change;
        largest = std::max(largest, std::abs(change));
    }
    return largest * std::min(float(T) / sed.db(i, 1), 1.0f);
}

void settle(int i) {
    const float thickness = sed.db(i, 1) = std::max(sed.db1(i, 1) + sed.dzb(i), 0.0f);
    if (!(thickness > 0.0f)) return;
    const auto left = [i](int k) {
        return std::max(sed.db1(i, 1) * sed.pbk1(i, k) + sed.dzbk(i, k), least_fraction);
    };
    float sum = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) sum += left(k);
    for (int k = 1; k <= sed.nsed; ++k) sed.pbk(i, k, 1) = left(k) / sum;
}

// Not the beds of gates and weirs
template <class Body>
void for_covers(const Body& body) {
#pragma omp parallel for schedule(static)
    for (int j = 1; j <= sed.nhardbottom; ++j)
        if (const int i = sed.hardbottom_cells(j); !sed.fixed_bed(i)) body(i);
}

}  // namespace

// Without the part that is too small to show in zb, a bed that has been rounded up would give more than it
// has.
float cover_thickness(int i) {
    return std::max(sed.zb1(i) - sed.hardbottom_elev(i) + sed.zb_remainder(i), 0.0f);
}

float class_in_cover(int i, int k) {
    float below = cover_thickness(i) - sed.db1(i, 1), sum = sed.db1(i, 1) * sed.pbk1(i, k);
    for (int layer = 2; layer <= sed.nlay; ++layer) {
        sum += sed.db1(i, layer) * sed.pbk(i, k, layer);
        below -= sed.db1(i, layer);
    }
    return sum + std::max(below, 0.0f) * sed.pbk(i, k, sed.nlay);
}

void fit_layers_to_cover() {
    for_covers([](int i) {
        const bool ends = end_layers(i);
        sed.mixed_cover(i) = false;
        if (cover_thickness(i) < sed.db(i, 1))
            mix(i);
        else if (ends)
            fill_second_layer(i);
    });
}

float sort_mixed_covers() {
    std::atomic<float> largest = 0.0f;
    for_covers([&](int i) {
        if (!sed.mixed_cover(i) || flow.iwet(i) == 0) return;
        const float change = sort(i);
        for (float so_far = largest; change > so_far && !largest.compare_exchange_weak(so_far, change);)
            continue;
    });
    return largest;
}

void settle_mixed_covers() {
    for_covers([](int i) {
        if (flow.iwet(i) == 0) return;
        const bool reaches_rock = cover_thickness(i) + sed.dzb(i) < sed.db(i, 1);
        if (!sed.mixed_cover(i) && reaches_rock) mix(i);
        if (sed.mixed_cover(i)) settle(i);
    });
}

void slide_grains(int from, int to, float volume) {
    const bool lowers_layers = layers_end_at_rock(from), raises_layers = layers_end_at_rock(to);
    for (int layer = 1; layer <= sed.nlay && volume > 0.0f; ++layer) {
        float part = volume;
        if (lowers_layers) {
            float& thickness = sed.db(from, layer);
            part = std::min(volume, thickness * grid.areap(from));
            thickness = std::max(thickness - part / grid.areap(from), 0.0f);
        }
        if (raises_layers && part > 0.0f) {
            const float added = part / grid.areap(to), share = added / (sed.db(to, 1) += added);
            for (int k = 1; k <= sed.nsed; ++k)
                sed.pbk(to, k, 1) += share * (sed.pbk(from, k, layer) - sed.pbk(to, k, 1));
        }
        volume -= part;
    }
}

}  // namespace kor
