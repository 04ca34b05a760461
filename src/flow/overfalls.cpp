// Free overfalls. Where the water behind a face lies below the bed of the cell before it, the jump of the
// level is no slope: it must not pull at the water above, nor push that below.
//
// From a crest, before which the bed is level or rises, the water falls at its critical depth. Down a steep
// slope it flows as fast as friction lets it, and each cell passes on its own depth with its own velocity. On
// gentler slopes the equations of the other faces hold.
#include "state/overfalls.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "flow/faces.h"
#include "flow/flow_step.h"
#include "state/written_cells.h"
#include "structures/discharge_laws.h"
#include "structures/structures.h"

namespace kor {

namespace {

// From cell i down to cell n, whichever of the two owns the face
struct overfall : flow_face {
    float answer = 0.0f;  // on a slope, of the discharge to the pressure correction above, m3/s per m2/s2

    bool is_crest() const { return is_crest_overfall(k, i); }
    float depth() const { return std::max(flow.p(i) * gravinv - grid.zb(i), 0.0f); }  // above, m
    float velocity() const { return std::max(flow.u(i) * grid.fnx(k, i) + flow.v(i) * grid.fny(k, i), 0.0f); }
};

// Kept between calls, so that a time step allocates nothing.
std::vector<overfall> overfalls;

// The slope from cell i down to a level behind its face
float slope_down(int k, int i, float level) {
    return (grid.zb(i) - level) / std::hypot(grid.rnx(k, i), grid.rny(k, i));
}

// The steepest bed by which water comes down to cell i
float slope_before(int i) {
    float steepest = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        if (n <= grid.ncells && has_water(n)) steepest = std::max(steepest, -slope_down(k, i, grid.zb(n)));
    }
    return steepest;
}

constexpr float steep = 0.02f;  // slopes on which sheets of water are faster than their waves

int kind_of_face(int k, int i) {
    const int n = grid.cell2cell(k, i);
    if (n > grid.ncells || flow.iwet(n) == 0 || flow.p(n) * gravinv >= grid.zb(i)) return no_overfall;
    if (struct_parts_water(k, i)) return no_overfall;  // its own law holds there
    const float slope = slope_down(k, i, std::max(flow.p(n) * gravinv, grid.zb(n)));
    // Rivers come down to a brink too.
    if (slope_before(i) <= 0.5f * slope) return crest_overfall;
    return slope > steep ? slope_overfall : no_overfall;
}

// Above the bed, m. The velocity head of critical flow is half the depth.
float head(const overfall& f) {
    const float depth = f.depth(), velocity = f.velocity();
    return depth + std::min(velocity * velocity / (2.0f * gravity), 0.5f * depth);
}

float critical_level(const overfall& f) { return grid.zb(f.i) + 2.0f / 3.0f * head(f); }

// The correction jumps here like the level: that is no slope, and moves no velocity beside the crest. An
// iteration may leave the crest empty. It answers to the next correction all the same, as under twice the
// film: or its own inflow would throw its level up by metres.
void set_crest_flux(const overfall& f) {
    const float width = grid.ds(f.k, f.i);
    const passage over = weir_passage(1.0, width, head(f), flow.p(f.n) * gravinv - grid.zb(f.i));
    const passage least = weir_passage(1.0, width, 2.0f * flow.min_depth, 0.0);
    f.set_flux(float(over.discharge));
    f.set(flow.acoef, float(std::max(over.conductance, least.conductance)) * gravinv);
    flow.dcoef(f.i) = flow.dcoef(f.n) = 0.0f;
}

// The velocity of a sheet grows with the power 2/3 of its depth.
void set_slope_flux(overfall& f) {
    const float width = grid.ds(f.k, f.i), velocity = f.velocity();
    f.set_flux(width * f.depth() * velocity);
    f.answer = 5.0f / 3.0f * width * velocity * gravinv;
    f.set(flow.acoef, 0.0f);
}

// Where the water below has risen over the critical level, as when a tide floods both cells, nothing falls
// any more. For the rest of the step the face is like any other: a crest's law would swing between two levels
// that are nearly the same. Below the critical level the ordinary flux would draw too much, and the water
// behind a levee that stands near its crest would swing from step to step.
void drop_drowned_overfalls() {
    std::erase_if(overfalls, [](const overfall& f) {
        if (flow.p(f.n) * gravinv < critical_level(f)) return false;
        overfall_at(f.k, f.i) = overfall_at(f.b, f.n) = no_overfall;
        return true;
    });
}

}  // namespace

void find_overfalls() {
    if (!overfalls.empty()) overfall_at.fill(no_overfall);
    overfalls.clear();
    overfalls.reserve(grid.ncells);
    if (timing.solution_scheme != scheme_implicit) return;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1, faces = flow.iwet(i) != 0 ? grid.ncface(i) : 0; k <= faces; ++k) {
            const int kind = kind_of_face(k, i);
            if (kind == no_overfall) continue;
            const overfall f{{i, k, grid.cell2cell(k, i), grid.cell_from_cell(k, i)}};
            overfalls.push_back(f);
            overfall_at(k, i) = overfall_at(f.b, f.n) = kind;
        }
}

bool lies_on_steep_slope(int i) { return slope_before(i) > steep; }

bool any_overfalls() { return !overfalls.empty(); }

void part_levels_at_overfalls() {
    for (const overfall& f : overfalls) {
        set_face_pressure(f.k, f.i, f.is_crest() ? gravity * critical_level(f) : flow.p(f.n));
        set_face_pressure(f.b, f.n, flow.p(f.n));
        f.set(flow.hk, std::max(f.depth(), flow.min_depth));
    }
}

void set_overfall_fluxes() {
    drop_drowned_overfalls();
    for (overfall& f : overfalls) {
        if (f.is_crest())
            set_crest_flux(f);
        else
            set_slope_flux(f);
    }
}

void couple_overfalls() {
    for (const overfall& f : overfalls) {
        if (f.is_crest()) continue;
        flow.acoef(f.b, f.n) = f.answer;
        flow.sp(f.n) += f.answer;
        flow.sp(f.i) -= f.answer;
    }
}

void correct_overfalls() {
    for (const overfall& f : overfalls) {
        if (f.is_crest()) continue;
        f.set_flux(flow.flux(f.k, f.i) + f.answer * flow.pp(f.i));
        f.set(flow.acoef, 0.0f);
    }
}

}  // namespace kor
