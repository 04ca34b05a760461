// The transport capacity of every cell and class: the load of the run's formula, corrected for the slope of
// the bed and scaled, as a concentration.
#include "sediment/transport/load_formulas.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/transport.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Bailard (1981): less goes uphill than downhill.
sand_load on_slope_bailard(const site& s, const grain& g, sand_load q) {
    return {q.bed * std::max(1.0f - sed.bedslope_bedload_coef * s.rise, 0.0f),
            q.suspended * std::max(1.0f - sed.bedslope_susp_coef * s.rise * s.U / g.w, 0.0f)};
}

void store_capacity(int i, int k, const site& s, sand_load q) {
    const float suspended = sed.suspload_scale * q.suspended, total = sed.bedload_scale * q.bed + suspended;
    sed.CtstarP(i, k) = std::min(sed.sed_density * total / (s.U * s.h), sed.conc_capacity_max);
    sed.rsk(i, k) = total > 0.0f ? suspended / total : 1.0f;
}

void clear_capacity(int i, bool wave_induced) {
    for (int k = 1; k <= sed.nsed; ++k) {
        sed.CtstarP(i, k) = 0.0f;
        sed.rsk(i, k) = 1.0f;
        if (wave_induced) sed.sed_qwave2(i, k) = 0.0f;
    }
}

void fill_capacity(sand_load (*formula)(const site&, const grain&)) {
    const bool wave_induced = formula == load_lund && sed.wave_sed_trans;
#pragma omp parallel for schedule(static, cells_per_turn)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 0) {
            clear_capacity(i, wave_induced);
            continue;
        }
        const site s = site_of_cell(i);
        const float slope_factor = threshold_slope_factor(s);
        for (int k = 1; k <= sed.nsed; ++k) {
            const grain g = grain_of_class(i, k, slope_factor);
            const sand_load q = formula(s, g);
            if (wave_induced) sed.sed_qwave2(i, k) = sed.sed_density * wave_induced_load(s, g, q);
            store_capacity(i, k, s,
                           sed.bedslope_formulation == bedslope_bailard ? on_slope_bailard(s, g, q) : q);
        }
    }
}

}  // namespace

void sedcapac_lund() { fill_capacity(load_lund); }
void sedcapac_vanrijn() { fill_capacity(load_van_rijn); }
void sedcapac_watanabe() { fill_capacity(load_watanabe); }
void sedcapac_soulsby() { fill_capacity(load_soulsby); }
void sedcapac_wu() { fill_capacity(load_wu); }

void sed_capacity() {
    switch (sed.sed_formula) {
        case formula_lund:
            return sedcapac_lund();
        case formula_van_rijn:
            return sedcapac_vanrijn();
        case formula_watanabe:
            return sedcapac_watanabe();
        case formula_soulsby:
            return sedcapac_soulsby();
        case formula_wu:
            return sedcapac_wu();
    }
}

}  // namespace kor
