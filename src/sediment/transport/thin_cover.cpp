// Over a hard bottom the water can carry no more than it brings along and finds. What a cell passes on
// depends on the cells upstream, so the cells with a thin cover are visited in the direction of the flow. The
// damping of the capacity (bedchange_damp) reaches only a few cells further in each iteration; it is left
// with what this cannot foresee.
#include "sediment/transport/thin_cover.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sediment/bed/mixed_cover.h"
#include "sediment/transport/sed_step.h"

namespace kor {

namespace {

// The share of its supply that a cell leaves behind, so that rounding does not call for damping
constexpr float safety_share = 1e-4f;

enum cover_state : char { cover_ample, cover_thin, cover_listed };

// Kept between steps, so that these allocate nothing.
cell_array<cover_state> cover;
std::vector<int> downstream_order, path;
array2<float> bed_sources;  // (i, class) Sb of slope and waves in the last iteration

// The rate at which a cell would give so much sand, m, in this step, kg/s
float rate_of_loss(int i, float thickness) {
    return thickness * grid.areap(i) * sed.one_minus_porosity * sed.sed_density /
           (std::max(sed.morph_accel_factor, 1.0f) * timing.dt);
}
float cover_rate(int i) { return rate_of_loss(i, cover_thickness(i)); }
float class_rate(int i, int k) {
    return rate_of_loss(i, sorting_active ? class_in_cover(i, k) : sed.pbk(i, k, 1) * cover_thickness(i));
}

void make_room() {
    if (cover.extent() == grid.ncells_total && bed_sources.extent(2) == sed.nsed) return;
    cover.alloc(grid.ncells_total);
    bed_sources.alloc(grid.ncells_total, sed.nsed);
    downstream_order.reserve(std::size_t(grid.ncells));
    path.reserve(std::size_t(grid.ncells));
}

// Twice what clear water would take leaves room for slope and waves.
void mark_thin_cover(int k) {
    const class_equation equation(k);
#pragma omp parallel for schedule(static)
    for (int j = 1; j <= sed.nhardbottom; ++j) {
        const int i = sed.hardbottom_cells(j);
        if (flow.iwet(i) != 0 && !sed.fixed_bed(i) &&
            cover_rate(i) < 2.0f * equation.turnover(i) * sed.CtstarP(i, k))
            cover(i) = cover_thin;
    }
}

// Waves take no more than the cover that a cell has at the start of the step; they leave through at most half
// of its outline.
void limit_wave_transport() {
#pragma omp parallel for schedule(static)
    for (int j = 1; j <= sed.nhardbottom; ++j) {
        const int i = sed.hardbottom_cells(j);
        float outline = 0.0f;
        for (int face = 1; face <= grid.ncface(i); ++face) outline += grid.ds(face, i);
        const float most = cover_rate(i) / (0.5f * outline);
        for (int k = 1; k <= sed.nsed; ++k)
            sed.sed_qwave2(i, k) = std::clamp(sed.sed_qwave2(i, k), -most, most);
    }
}

// A thin cell upstream of i that is not yet listed, or 0
int unlisted_upstream(int i) {
    for (int face = 1, faces = grid.ncface(i); face <= faces; ++face) {
        const int n = grid.cell2cell(face, i);
        if (cover(n) == cover_thin && flow.flux(face, i) < 0.0f) return n;
    }
    return 0;
}

// Lists cell i behind all that lie upstream of it. An eddy is cut where the search has entered it.
void list_from_upstream(int i) {
    for (int next = i; next != 0 || !path.empty(); next = path.empty() ? 0 : unlisted_upstream(path.back())) {
        if (next != 0) {
            cover(next) = cover_listed;
            path.push_back(next);
        } else {
            downstream_order.push_back(path.back());
            path.pop_back();
        }
    }
}

}  // namespace

void find_thin_cover() {
    downstream_order.clear();
    if (sed.nhardbottom == 0) return;
    make_room();
    cover.fill(cover_ample);
    if (sed.steps_made == 0) bed_sources.fill(0.0f);
    if (sed.wave_sed_trans) limit_wave_transport();
    for (int k = 1; k <= sed.nsed; ++k) mark_thin_cover(k);
    for (const int i : sed.hardbottom_cells)
        if (cover(i) == cover_thin) list_from_upstream(i);
}

bool has_thin_cover(int i) { return sed.nhardbottom > 0 && cover(i) != cover_ample; }

void note_bed_sources() {
    for (int k = 1; k <= sed.nsed; ++k)
        for (const int i : downstream_order) bed_sources(i, k) = sed.Sb(i, k);
}

// With the exchange X, turnover C = supply + X (C* - C). The equilibrium model has an X without bound.
float limit_by_cover(const class_equation& equation) {
    const int k = equation.k;
    double squares = 0.0;
    for (const int i : downstream_order) {
        const float lag =
            sed.sed_formulation == sed_exner ? 0.0f : 1.0f / std::max(exchange_rate(i, k), 1e-10f);
        const float supply = equation.supply(i), turnover = equation.turnover(i);
        const float erodible = class_rate(i, k) + grid.areap(i) * bed_sources(i, k) - safety_share * supply;
        float& capacity = sed.Ctkstar(i, k);
        capacity = std::min(capacity, std::max((supply + erodible) / turnover + lag * erodible, 0.0f));
        const float C = std::max((capacity + lag * supply) / (1.0f + lag * turnover), 0.0f);
        squares += double(C - sed.Ctk(i, k)) * (C - sed.Ctk(i, k));
        sed.Ctk(i, k) = C;
    }
    return float(std::sqrt(squares / grid.ncells));
}

}  // namespace kor
