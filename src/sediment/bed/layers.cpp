// The layers of a sorted bed during the run: the thickness of the mixing layer, the bookkeeping of the layers
// below it, and the grain sizes that follow from its composition.
#include <algorithm>
#include <cmath>

#include "sediment/bed/bed.h"
#include "sediment/bed/cell_blocks.h"
#include "sediment/bed/mixed_cover.h"
#include "state/flow_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

// Ripples are 1000 d50 long and a seventh of that high (Yalin 1964, as Soulsby 1997 gives it).
float current_ripple_height(float d50) { return 142.85715f * d50; }

// By the mobility number (van Rijn 1993).
float wave_ripple_height(float orbital_velocity, float period, float d50) {
    const float mobility = orbital_velocity * orbital_velocity / (sed.reduced_gravity * d50 + 1e-15f);
    const float excursion = orbital_velocity * period / 6.2831855f;
    if (mobility <= 10.0f) return 0.22f * excursion;
    const float to_sheet_flow = std::max(250.0f - mobility, 0.0f), squared = to_sheet_flow * to_sheet_flow;
    return 2.8e-13f * squared * squared * to_sheet_flow * excursion;
}

// The layers of one cell; db1 keeps their thicknesses while db and pbk are rewritten.
class bed_column {
  public:
    explicit bed_column(int i) : i_(i), lowering_(sed.db(i, 1) - sed.db1(i, 1) - sed.dzb(i)) {}

    void update() {
        if (flow.iwet(i_) == 0) return keep_thicknesses(1);
        if (sed.mixed_cover(i_)) return keep_thicknesses(2);
        const float thickness = old_thickness(2) - lowering_;  // what the second layer is left with
        if (thickness > sed.bed_layer_max_thickness) return split(thickness);
        if (thickness < sed.bed_layer_min_thickness) return merge(thickness);
        exchange_with_mixing_layer(thickness);
        keep_thicknesses(3);
    }

  private:
    float old_thickness(int layer) const { return sed.db1(i_, layer); }
    float& fraction(int k, int layer) const { return sed.pbk(i_, k, layer); }

    void keep_thicknesses(int from_layer) {
        for (int layer = from_layer; layer <= sed.nlay; ++layer) sed.db(i_, layer) = old_thickness(layer);
    }

    void move_layer(int from, int to) {
        sed.db(i_, to) = old_thickness(from);
        for (int k = 1; k <= sed.nsed; ++k) fraction(k, to) = fraction(k, from);
    }

    // Layer `into` takes so much of the other one as well.
    void blend(int into, float own, int other, float added) {
        const float total = sed.db(i_, into) = own + added;
        const float share = total > 0.0f ? added / total : 0.0f;
        for (int k = 1; k <= sed.nsed; ++k)
            fraction(k, into) += share * (fraction(k, other) - fraction(k, into));
    }

    // The second layer, which ends so thick, has given pbkx times the lowering to the mixing layer. Written
    // as a change, so that erosion leaves its fractions exactly as they are. They could turn negative only
    // when the last iteration has reversed the exchange.
    void exchange_with_mixing_layer(float thickness) {
        sed.db(i_, 2) = thickness;
        const float share = lowering_ / thickness;
        for (int k = 1; k <= sed.nsed; ++k) {
            float& p = fraction(k, 2);
            p = std::max(p + (p - sed.pbkx(i_, k)) * share, 0.0f);
        }
    }

    // The two deepest layers become one, and the others move down. A thick deposit gets the free place,
    // otherwise the second layer is halved.
    void split(float thickness) {
        const int bottom = sed.nlay;
        blend(bottom, old_thickness(bottom), bottom - 1, old_thickness(bottom - 1));
        for (int layer = bottom - 1; layer >= 3; --layer) move_layer(layer - 1, layer);
        const float deposit = -lowering_, half = 0.5f * thickness;
        if (deposit <= std::min(sed.layer_ref_thickness, half)) {
            sed.db(i_, 3) = half;
            exchange_with_mixing_layer(half);
        } else {
            sed.db(i_, 2) = deposit;
            for (int k = 1; k <= sed.nsed; ++k) fraction(k, 2) = sed.pbkx(i_, k);
        }
    }

    // The second layer joins the third, and the others move up.
    void merge(float thickness) {
        if (thickness > 0.0f) {
            exchange_with_mixing_layer(thickness);
            blend(2, thickness, 3, old_thickness(3));
        } else {  // eroded through
            move_layer(3, 2);
            sed.db(i_, 2) = std::max(thickness + old_thickness(3), sed.bed_layer_min_thickness);
        }
        for (int layer = 3; layer < sed.nlay; ++layer) move_layer(layer + 1, layer);
        fill_from_reserve();
    }

    // The deepest layer has moved up and stays too, as an unlimited reserve. But what it has taken in from
    // the layers above it exists only once: a thick one is halved, or grains laid down here would multiply
    // with every storm.
    void fill_from_reserve() {
        const int bottom = sed.nlay;
        const float thickness = old_thickness(bottom);
        if (thickness > sed.bed_layer_max_thickness)
            sed.db(i_, bottom) = sed.db(i_, bottom - 1) = 0.5f * thickness;
        else
            sed.db(i_, bottom) = thickness;
    }

    int i_;
    float lowering_;  // of the mixing layer's lower boundary; negative when it has left a deposit behind
};

}  // namespace

void mixing_layer() {
    const bool waves = steer.steer_run_mode > run_flow;
    for_cells_in_blocks([=](int i) {
        const float d50 = sed.d50(i);
        float thickness = sed.mixing_layer_thickness;
        if (!sed.mixing_const) {
            const float wave_ripples =
                waves ? wave_ripple_height(wave_forcing.Worb(i), wave_forcing.Wper(i), d50) : 0.0f;
            thickness = std::max(0.5f * std::max(wave_ripples, current_ripple_height(d50)),
                                 sed.bed_layer_min_thickness);
        }
        sed.db(i, 1) = std::min(std::max(thickness, 2.0f * d50), sed.bed_layer_max_thickness);
    });
    fit_layers_to_cover();
}

void bedgrad() {
    for_cells_in_blocks([](int i) { bed_column(i).update(); });
}

// Linear in ln d within the class in which the cumulative fraction reaches the percentile.
void sedpercentile(int percent, cell_array<float>& d) {
    const float wanted = float(percent) / 100.0f;
    const float lowest = sed.sed_bounds_ln(1), highest = sed.sed_bounds_ln(sed.nsed + 1);
    for_cell_blocks([&](cell_block cells) {
        block_values finer = {}, ln_d;
        ln_d.fill(lowest);
        for (int k = 1; k <= sed.nsed; ++k) {
            const float lower = sed.sed_bounds_ln(k), upper = sed.sed_bounds_ln(k + 1);
            cells.each([=, &finer, &ln_d](int i, int j) {
                const float below = finer[j], up_to = below + sed.pbk(i, k, 1), so_far = ln_d[j];
                const float within = upper + (lower - upper) * (up_to - wanted) / (up_to - below);
                ln_d[j] = (below < wanted) & (wanted <= up_to) ? within : so_far;
                finer[j] = up_to;
            });
        }
        for (int j = 0; j < cells.count; ++j)
            d(cells.first + j) = std::exp(wanted >= finer[j] ? highest : ln_d[j]);
    });
}

}  // namespace kor
