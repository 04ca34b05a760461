// Flow and sediment in the process of a test, with an account of the sand that is kept apart from the model's
// own budget.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "boundary/boundary_faces.h"
#include "flow/flow.h"
#include "sediment/sediment.h"
#include "state/fric_state.h"
#include "state/wave_forcing.h"
#include "structures/structures.h"
#include "support/flow_run.h"
#include "support/take_cards.h"

namespace kor {

inline const std::string one_size = "SEDIMENT_GRAIN_SIZE 0.25\n";
inline const std::string three_sizes =
    "SEDIMENT_SIZE_CLASS_DIAMETERS 3 0.15 0.3 0.8\nSEDIMENT_SIZE_CLASS_FRACTIONS 3 30 40 30\n";

class sand_run : public flow_run {
  public:
    // The cards may be those of sediment and of the flow.
    sand_run(float dt, const std::string& cards) : flow_run(dt) {
        const auto reader = [](text_stream& text, const std::string& card) {
            return sed_cards(text, card) || flow_cards(text, card) || fric_cards(text, card);
        };
        const std::string common =
            "CALC_SEDIMENT_TRANSPORT ON\nMANNINGS_N_CONSTANT 0.025\nUSE_WALL_FRICTION_TERMS OFF\n";
        EXPECT_EQ(take_cards(reader, common + cards), std::vector<std::string>{});
    }

    // From south to north, m3/s, into water at the reference level
    void start_river(double discharge) {
        add_boundary(edge::south,
                     "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(discharge) + " \"m^3/s\"\nFLUX_END");
        add_boundary(edge::north, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END");
        timing.duration_ramp = 5.0f * timing.dt / 3600.0f;
        start([](double, double) { return 0.0; });
    }

    // Under so much sand, m, in the cells where that is not negative
    static void lay_hard_bottom(const field& cover) {
        std::vector<int> cells;
        for (int i = 1; i <= grid.ncells; ++i) {
            const double sand = cover(grid.xrel(i), grid.yrel(i));
            if (sand < 0.0) continue;
            sed.hardbottom_elev(i) = grid.zb(i) - float(sand);
            cells.push_back(i);
        }
        sed.hardbottom = true;
        sed.nhardbottom = int(cells.size());
        sed.hardbottom_cells.alloc(sed.nhardbottom);
        std::ranges::copy(cells, sed.hardbottom_cells.begin());
        struct_hardbottom();
    }

    // Gives all layers these fractions.
    static void fill_bed(const std::function<std::array<float, 3>(int i)>& fractions) {
        for (int i = 1; i <= grid.ncells; ++i)
            for (int k = 1; k <= sed.nsed; ++k) {
                sed.pbk1(i, k) = fractions(i)[k - 1];
                for (int l = 1; l <= sed.nlay; ++l) sed.pbk(i, k, l) = sed.pbk1(i, k);
            }
    }

    void step_and_count(int steps) {
        if (left_.empty()) open_account();
        for (int n = 0; n < steps; ++n) {
            step();
            for (const bnd_cellstring_rec& string : bnd.cellstrings)
                for_each_face(string, [&](int, int i, int face, int g) {
                    for (int k = 1; k <= sed.nsed; ++k) left_[k] += timing.dt * outflow(i, face, g, k);
                });
        }
    }

    // What the bed, the water and the boundaries together have gained of a class, over what has been moved:
    // the larger of all erosion and all deposition.
    double imbalance(int k) const {
        double eroded = 0.0, deposited = 0.0, in_water = 0.0;
        for (int i = 1; i <= grid.ncells; ++i) {
            const double gain = bed_gain(i, k) * grid.areap(i) * sed.one_minus_porosity * sed.sed_density;
            (gain > 0.0 ? deposited : eroded) += std::abs(gain);
            in_water += grid.areap(i) * load(i, k);
        }
        const double by_water = sed.morph_accel_factor * (in_water + left_[k]);
        return (deposited - eroded + by_water) / std::max(eroded, deposited);
    }

  private:
    void open_account() {
        left_.assign(std::size_t(sed.nsed) + 1, 0.0);
        first_fraction_.alloc(grid.ncells, sed.nsed);
        for (int k = 1; k <= sed.nsed; ++k)
            for (int i = 1; i <= grid.ncells; ++i) first_fraction_(i, k) = sed.pbk(i, k, 1);
    }

    static double outflow(int i, int face, int g, int k) {
        const double flux = flow.flux(face, i), by_current = flux * sed.Ctk(flux > 0.0 ? i : g, k);
        if (!sed.wave_sed_trans || flow.iwet(i) * flow.iwet(g) == 0) return by_current;
        const wave_forcing_state& w = wave_forcing;
        return by_current +
               sed.sed_qwave(i, k) * (w.wunitx(i) * grid.dsx(face, i) + w.wunity(i) * grid.dsy(face, i));
    }

    // In kg/m2. Three levels count a part of the last step's gain ahead.
    static double load(int i, int k) {
        const double now = flow.h(i) * sed.Ctk(i, k) / sed.btk(i, k);
        if (!three_level()) return now;
        return now + timing.tl_c3 * (now - sed.h2(i) * sed.Ctk2(i, k) / sed.btk2(i, k));
    }

    // In m. All layers of a cell start with the same fractions, and the bed keeps them below its layers.
    // Nothing below a hard bottom counts.
    double bed_gain(int i, int k) const {
        const double first = first_fraction_(i, k);
        const double zb = double(grid.zb(i)) + sed.zb_remainder(i);
        double gain = first * (zb - sed.zb0(i));
        if (sed.single_grain_size) return gain;
        double below = zb - sed.hardbottom_elev(i);  // this layer's top
        for (int l = 1; l <= sed.nlay; ++l) {
            const double thickness = std::min<double>(sed.db(i, l), std::max(below, 0.0));
            gain += thickness * (sed.pbk(i, k, l) - first);
            below -= thickness;
        }
        return gain;
    }

    std::vector<double> left_;      // by class; kg through the boundaries
    array2<float> first_fraction_;  // (i, class)
};

}  // namespace kor
