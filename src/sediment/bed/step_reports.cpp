// What a sediment step leaves for the user: the totals over the classes, its line of largest values, the
// global budget, and the state of a cell in which something has gone wrong.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "sediment/bed/bed.h"
#include "sediment/bed/cell_blocks.h"
#include "state/flow_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

// The value of the largest size with its sign. Of equal ones the first stays.
struct extreme {
    float value = 0.0f;
    int cell = 1;

    void take(float other, int other_cell) {
        if (std::abs(other) > std::abs(value)) *this = {other, other_cell};
    }
    std::string text(const std::string& name) const {
        return name + "(" + integer(grid_input_number(cell), 6) + ")=" + fixed(value, 9, 5);
    }
};

// Of value(i) over the wet cells. The blocks are joined in their order, so threads make no difference.
template <class Value>
extreme largest_in_wet_cells(Value value) {
    const row_blocks blocks{grid.ncells};
    extreme of_block[row_blocks::most], largest;
    for_parts(blocks.count, blocks.n, [&](int b) {
        extreme found;
        for (int i = blocks.first(b), last = blocks.last(b); i <= last; ++i)
            if (flow.iwet(i) == 1) found.take(value(i), i);
        of_block[b] = found;
    });
    for (int b = 0; b < blocks.count; ++b) largest.take(of_block[b].value, of_block[b].cell);
    return largest;
}

float largest_fall_of_fraction(int i) {
    extreme largest;
    for (int k = 1; k <= sed.nsed; ++k) largest.take(sed.pbk1(i, k) - sed.pbk(i, k, 1), i);
    return largest.value;
}

// Volumes of grains, m3; erosion is negative. An accelerated bed changes by a multiple of what the water
// gives and takes, which alone counts in the sums.
struct sediment_balance {
    double storage = 0.0, efflux = 0.0, erosion = 0.0, deposition = 0.0;

    void add_bed_change(double volume) { (volume > 0.0 ? deposition : erosion) += volume; }
    double sum() const { return storage + efflux + (erosion + deposition) / sed.morph_accel_factor; }
    double percent_error() const {
        const double sizes =
            std::abs(storage) + std::abs(efflux) + (deposition - erosion) / sed.morph_accel_factor;
        return 100.0 * sum() / std::max(sizes, 1e-25);
    }
    std::string columns() const {
        return column(storage) + column(efflux) + column(erosion) + column(deposition) + column(sum());
    }
    static std::string column(double value) { return " " + scientific(value, 10, 3); }
};

// Of all water, the films on dry cells too, m3 of grains
struct water_column_storage {
    double held = 0.0, gained = 0.0;  // at the end of the step, and in it
};

// As the time scheme counts it: three levels hold a share of the last change in advance.
water_column_storage storage_of_step() {
    const double ahead = timing.temporal_scheme == scheme_two_level ? 0.0 : timing.tl_c3;
    water_column_storage storage;
    for (int k = 1; k <= sed.nsed; ++k)
        for (int i = 1; i <= grid.ncells; ++i) {
            const double now = flow.h(i) * sed.Ctk(i, k) / sed.btk(i, k),
                         before = flow.h1(i) * sed.Ctk1(i, k) / sed.btk1(i, k),
                         oldest = ahead > 0.0 ? sed.h2(i) * sed.Ctk2(i, k) / sed.btk2(i, k) : 0.0;
            const double held = now + ahead * (now - before),
                         held_before = before + ahead * (before - oldest);
            const double volume_per_load = grid.areap(i) / sed.sed_density;
            storage.held += held * volume_per_load;
            storage.gained += (held - held_before) * volume_per_load;
        }
    return storage;
}

// With the fluxes that the step has used. The velocity of a boundary cell differs from that through its face,
// and the difference would show as an error of the balance.
double boundary_efflux() {
    double mass_rate = 0.0;
    for (const bnd_cellstring_rec& boundary : bnd.cellstrings)
        for_each_face(boundary, [&](int, int i, int face, int ghost) {
            for (int k = 1; k <= sed.nsed; ++k) {
                mass_rate += flow.flux(face, i) * sed.Ctk(ghost, k);
                if (sed.wave_sed_trans) mass_rate += width_across_waves(face, i) * sed.sed_qwave(i, k);
            }
        });
    return mass_rate * timing.dt / sed.sed_density;
}

}  // namespace

// The transport is what the current carries, less diffusion of the suspended load, less the bed load's slide
// down the slope, plus what the waves move.
void sed_total() {
    const float schmidt_number = sed.schmidt_number, constant_mixing = sed.const_mix_coef,
                slope_coef = sed.bedslope_coef;
    const bool diffuses = sed.sed_formulation != sed_exner;
    for_cell_blocks([=](cell_block cells) {
        block_values C = {}, capacity = {}, suspended = {}, dCx = {}, dCy = {}, bed_load = {};
        for (int k = 1; k <= sed.nsed; ++k)
            cells.each([&, k](int i, int j) {
                const float r = sed.rsk(i, k);
                C[j] += sed.Ctk(i, k);
                capacity[j] += sed.Ctkstar(i, k);
                suspended[j] += r * sed.Ctk(i, k);
                dCx[j] += r * sed.dCtkx(i, k);
                dCy[j] += r * sed.dCtky(i, k);
                bed_load[j] += sed.sed_slope_work(i, k);
            });
        cells.each([&](int i, int j) {
            const float h = flow.h(i), wet = float(flow.iwet(i)), total = C[j];
            const float mixing = diffuses ? h * (flow.vis(i) / schmidt_number + constant_mixing) : 0.0f,
                        sliding = slope_coef * bed_load[j];
            sed.Ct(i) = total;
            sed.Ctstar(i) = capacity[j];
            sed.rs(i) = suspended[j] / (total > 1e-15f ? total : 1e-15f);
            sed.sed_qtx(i) = wet * (flow.u(i) * h * total - mixing * dCx[j] - sliding * grid.dzbx(i));
            sed.sed_qty(i) = wet * (flow.v(i) * h * total - mixing * dCy[j] - sliding * grid.dzby(i));
        });
        if (!sed.wave_sed_trans) return;
        for (int k = 1; k <= sed.nsed; ++k)
            cells.each([k](int i, int) {
                const float q = float(flow.iwet(i)) * sed.sed_qwave(i, k);
                sed.sed_qtx(i) += wave_forcing.wunitx(i) * q;
                sed.sed_qty(i) += wave_forcing.wunity(i) * q;
            });
    });
}

void sed_step_stat() {
    std::string line = largest_in_wet_cells([](int i) { return sed.Ct(i); }).text("   Ct");
    line += largest_in_wet_cells([](int i) { return sed.dzb(i); }).text(", dzb");
    if (sed.nsed > 1)
        line += largest_in_wet_cells([](int i) { return largest_fall_of_fraction(i); }).text(", dpbk");
    diag_print_message(line);
}

void sed_budget() {
    const water_column_storage storage = storage_of_step();
    if (sed.budget_first_bed.empty()) {
        sed.budget_first_bed = sed.zb1;
        sed.budget_first_storage = storage.held - storage.gained;
    }
    sediment_balance step{.storage = storage.gained},
        whole_run{.storage = storage.held - sed.budget_first_storage};
    for (int i = 1; i <= grid.ncells; ++i) {
        const double solid_area = double(sed.one_minus_porosity) * grid.areap(i);
        step.add_bed_change((grid.zb(i) - sed.zb1(i)) * solid_area);
        whole_run.add_bed_change((grid.zb(i) - sed.budget_first_bed(i)) * solid_area);
    }
    step.efflux = boundary_efflux();
    whole_run.efflux = sed.budget_accum += step.efflux;
    diag_print_report({
        " Sediment Balance Volumes, cu m",
        "              Storage, Net Efflux, Erosion, Deposition, Balance    ",
        " Current   " + step.columns(),
        " Cumulative" + whole_run.columns(),
        " Current Sediment Percent Mass Error: " + sediment_balance::column(step.percent_error()),
        " Cumulative Sediment Percent Mass Error: " + sediment_balance::column(whole_run.percent_error()),
    });
}

void sed_dump_cell(int i, int ks) {
    message_lines lines = {"", " id= " + free_form(grid_input_number(i)) + " ks= " + free_form(ks)};
    const auto add = [&](std::initializer_list<std::pair<std::string, float>> values) {
        for (const auto& [label, value] : values) lines.push_back(" " + label + " " + free_form(value));
    };
    add({{"Ctk1(i,ks) ", sed.Ctk1(i, ks)},
         {"Ctk(i,ks) ", sed.Ctk(i, ks)},
         {"Ctkstar(i,ks) ", sed.Ctkstar(i, ks)},
         {"CtstarP(i,ks) ", sed.CtstarP(i, ks)},
         {"pbk(i,ks,1) ", sed.pbk(i, ks, 1)},
         {"Sb(i,ks) ", sed.Sb(i, ks)},
         {"alphat(i)", sed.alphat(i)},
         {"su(i) ", flow.su(i)},
         {"sp(i) ", flow.sp(i)},
         {"h(i) ", flow.h(i)},
         {"eta(i) ", flow.eta(i)},
         {"zb(i) ", grid.zb(i)},
         {"dzb(i) ", sed.dzb(i)},
         {"uv(i) ", flow.uv(i)},
         {"u(i) ", flow.u(i)},
         {"v(i) ", flow.v(i)}});
    if (const wave_forcing_state& w = wave_forcing; steer.steer_run_mode > run_flow)
        add({{"Whgt(i) ", w.Whgt(i)},
             {"Worb(i) ", w.Worb(i)},
             {"Worbrep(i) ", w.Worbrep(i)},
             {"Wang(i) ", w.Wang(i)},
             {"Wper(i) ", w.Wper(i)},
             {"Wlen(i) ", w.Wlen(i)}});
    diag_print_message(lines);
}

}  // namespace kor
