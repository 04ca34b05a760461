// The bed change of an iteration. What settles out of the water column and what bed slope and waves bring
// raises the bed:
//     rho_s (1 - porosity) dzbk = f dt (alphat w (C - C*) + Sb),
// f being the morphologic acceleration. In a sorted bed C* follows the fraction in the mixing layer, which
// follows the bed change; both are solved together (Wu 2004).
#include <atomic>
#include <cmath>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "sediment/bed/bed.h"
#include "sediment/bed/cell_blocks.h"
#include "sediment/bed/mixed_cover.h"
#include "state/flow_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// For each class, with P the capacity of a bed of that class alone and f its new fraction,
//     rho dzbk = s (A (C - P f) + held + Sb),     db f = pbkx (db - db1 - dzb) + pbk1 db1 + dzbk.
// A is the part of the exchange that acts on the new fraction; held is what the rest gives with the old one.
// Without f this is dzbk = (R + B dzb) / D, and the sum over the classes gives dzb.
class sorting_block {
  public:
    explicit sorting_block(cell_block cells) : cells_(cells) { measure_lowering(); }

    // Returns the largest change of a fraction.
    float solve() {
        for (int k = 1; k <= sed.nsed; ++k) eliminate_fraction(k);
        cells_.each([this](int i, int j) {
            const float dzb = sum_own_[j] / sum_kept_[j];
            sed.dzb(i) = flow.iwet(i) != 0 ? dzb : 0.0f;
        });
        // By the bed change of the iteration before, the fractions would swing where a step moves more than
        // the mixing layer.
        measure_lowering();
        for (int k = 1; k <= sed.nsed; ++k) add_coupling(k);
        constexpr float relaxation = 0.5f;
        balance_fractions(relaxation);
        return *std::max_element(change_.begin(), change_.end());
    }

    // The fractions that follow from dzb and dzbk
    void settle() {
        for (int k = 1; k <= sed.nsed; ++k) set_crossing(k);
        mix_thick_deposits();
        balance_fractions(1.0f);
    }

  private:
    void measure_lowering() {
        cells_.each([this](int i, int j) { lowering_[j] = sed.db(i, 1) - sed.db1(i, 1) - sed.dzb(i); });
    }

    // The composition of what crosses the lower boundary of the mixing layer
    void set_crossing(int k) {
        cells_.each([=, this](int i, int j) {
            const float p1 = sed.pbk1(i, k), below = sed.pbk(i, k, 2), px_before = sed.pbkx(i, k);
            const float px = lowering_[j] > 0.0f ? below : p1;
            sed.pbkx(i, k) = flow.iwet(i) != 0 ? px : px_before;
        });
    }

    // A deposit thicker than the mixing layer can bury more of a class than there was. There the old layer
    // and the deposit mix first.
    void mix_thick_deposits() {
        block_values least = {};
        for (int k = 1; k <= sed.nsed; ++k)
            cells_.each([=, &least](int i, int j) {
                const float buried = sed.dzb(i) - sed.db(i, 1);  // of the old layer's composition, on balance
                const float left = sed.dzbk(i, k) - sed.pbk1(i, k) * buried;
                least[j] = buried > 0.0f && left < least[j] ? left : least[j];
            });
        for (int k = 1; k <= sed.nsed; ++k)
            cells_.each([=, &least](int i, int j) {
                const float px = sed.pbkx(i, k), db1 = sed.db1(i, 1);
                const float mixed = (db1 * sed.pbk1(i, k) + sed.dzbk(i, k)) / (db1 + sed.dzb(i));
                sed.pbkx(i, k) = least[j] < 0.0f ? mixed : px;
            });
    }

    // Leaves R / D in dzbk and B / D in the class's work values.
    void eliminate_fraction(int k) {
        set_crossing(k);
        const float s = sed.morph_accel_factor * timing.dt, rho = sed.sed_density * sed.one_minus_porosity;
        const float w = sed.wsfall(k);
        block_values& coupling = work_[k - 1];
        cells_.each([=, this, &coupling](int i, int j) {
            const float db = sed.db(i, 1), db1 = sed.db1(i, 1);
            const float p = sed.pbk(i, k, 1), p1 = sed.pbk1(i, k), px = sed.pbkx(i, k);
            const float C = sed.Ctk(i, k), capacity = sed.Ctkstar(i, k);
            const float P = p > 0.0f ? capacity / p : 0.0f;
            const float A = sed.alphat_sorting(i) * w;
            const float held = (sed.alphat(i) * w - A) * (C - capacity);
            const float over_D = 1.0f / (s * A * P + rho * db);
            const float M = px * (db - db1) + p1 * db1;
            const float R = s * ((sed.Sb(i, k) + held) * db + A * (C * db - P * M));
            sed.dzbk(i, k) = R * over_D;
            coupling[j] = px * s * A * P * over_D;
            sum_own_[j] += R * over_D;
            // 1 - sum B / D, since the px sum to 1; the difference itself would lose its digits in long
            // steps.
            sum_kept_[j] += px * rho * db * over_D;
        });
    }

    void add_coupling(int k) {
        const block_values& coupling = work_[k - 1];
        cells_.each([=, &coupling](int i, int j) {
            const float dzbk = sed.dzbk(i, k) + coupling[j] * sed.dzb(i);
            sed.dzbk(i, k) = flow.iwet(i) != 0 ? dzbk : 0.0f;
        });
    }

    // Moves the fractions by so much of the way to the balance of the mixing layer.
    void balance_fractions(float relaxation) {
        for (int k = 1; k <= sed.nsed; ++k) {
            block_values& relaxed = work_[k - 1];
            cells_.each([=, this, &relaxed](int i, int j) {
                const float balanced =
                    (sed.pbkx(i, k) * lowering_[j] + sed.db1(i, 1) * sed.pbk1(i, k) + sed.dzbk(i, k)) /
                    sed.db(i, 1);
                const float f = relaxation * balanced + (1.0f - relaxation) * sed.pbk(i, k, 1);
                relaxed[j] = least_fraction > f ? least_fraction
                                                : f;  // what is not a number stays so, for the step to find
                sum_fractions_[j] += relaxed[j];
            });
        }
        for (int k = 1; k <= sed.nsed; ++k) store_fraction(k);
    }

    void store_fraction(int k) {
        const block_values& relaxed = work_[k - 1];
        cells_.each([=, this, &relaxed](int i, int j) {
            const float before = sed.pbk(i, k, 1), normalised = relaxed[j] / sum_fractions_[j];
            const float p = flow.iwet(i) != 0 && !sed.mixed_cover(i) ? normalised : before;
            const float change = std::abs(p - before), largest = change_[j];
            sed.pbk(i, k, 1) = p;
            change_[j] = change > largest ? change : largest;
        });
    }

    cell_block cells_;
    block_values lowering_;  // of the mixing layer's lower boundary, by the last bed change
    block_values sum_own_ = {}, sum_kept_ = {}, sum_fractions_ = {}, change_ = {};
    block_values work_[most_size_classes];
};

}  // namespace

void bedchange() {
    const float factor = sed.morph_accel_factor * timing.dt / sed.one_minus_porosity / sed.sed_density;
    const auto change = [factor](int i, int k, float w) {
        return (sed.alphat(i) * w * (sed.Ctk(i, k) - sed.Ctkstar(i, k)) + sed.Sb(i, k)) * factor;
    };
    for_cell_blocks([=](cell_block cells) {
        if (sed.single_grain_size)
            return cells.each([=, w = sed.wsfall(1)](int i, int) { sed.dzb(i) = change(i, 1, w); });
        cells.each([](int i, int) { sed.dzb(i) = 0.0f; });
        for (int k = 1; k <= sed.nsed; ++k)
            cells.each(
                [=, w = sed.wsfall(k)](int i, int) { sed.dzb(i) += sed.dzbk(i, k) = change(i, k, w); });
    });
}

void bedchangesort() {
    std::atomic<float> largest = sed.bed_comp_resid;
    for_cell_blocks([&](cell_block cells) {
        const float change = sorting_block(cells).solve();
        for (float so_far = largest; change > so_far && !largest.compare_exchange_weak(so_far, change);)
            continue;
    });
    sed.bed_comp_resid = std::max<float>(largest, sort_mixed_covers());
}

void bedsort_settle() {
    for_cell_blocks([](cell_block cells) { sorting_block(cells).settle(); });
    settle_mixed_covers();
}

bool bedchange_damp() {
    constexpr float damping = 0.7f;
    std::atomic<bool> damped = false;
    const row_blocks blocks{sed.nhardbottom};
    for_parts(blocks.count, blocks.n, [&](int b) {
        bool any = false;
        for (int j = blocks.first(b); j <= blocks.last(b); ++j) {
            const int i = sed.hardbottom_cells(j);
            if (sed.fixed_bed(i) || !(sed.hardbottom_elev(i) > sed.zb1(i) + sed.dzb(i))) continue;
            for (int k = 1; k <= sed.nsed; ++k) sed.CtstarP(i, k) *= damping;
            any = true;
        }
        if (any) damped = true;
    });
    return damped;
}

void bedchange_drycell() {
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 0 && std::abs(sed.dzb(i)) > 1e-13f) diag_print_error("Bed change at dry cell");

    const auto set_change = [](int i, float change) {
        sed.dzb(i) = change;
        grid.zb(i) = sed.zb1(i) + change;
    };
    std::vector<int> dry_neighbours;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (sed.dzb(i) > 0.0f || flow.iwet(i) == 1) continue;
        dry_neighbours.clear();
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (flow.iwet(grid.cell2cell(k, i)) == 0) dry_neighbours.push_back(grid.cell2cell(k, i));
        if (dry_neighbours.empty()) continue;

        const float erosion = sed.dzb(i),
                    share = sed.dry_erosion_fraction * erosion / float(dry_neighbours.size());
        float shared = 0.0f;
        set_change(i, (1.0f - sed.dry_erosion_fraction) * erosion);
        for (int n : dry_neighbours) {
            set_change(n, share);
            shared += share;
        }
        if (std::abs(sed.dzb(i) - erosion + shared) > 1e-6f)
            diag_print_error("Problem distributing erosion at dry cells",
                             "  i = " + free_form(grid_input_number(i)),
                             " dzborig,dzb(i),dzbsum = " + free_form(erosion) + " " + free_form(sed.dzb(i)) +
                                 " " + free_form(shared));
    }
}

}  // namespace kor
