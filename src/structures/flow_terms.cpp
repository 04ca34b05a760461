// What the structures change in the equations of a flow step. At a crest, and at the edge of a mound, a law
// gives the flux through the face in place of the momentum equations; a culvert is a sink in one cell and a
// source in another.
#include <algorithm>
#include <cmath>

#include "state/flow_state.h"
#include "structures/discharge_laws.h"

namespace kor {

namespace {

bool both_wet(int a, int b) { return flow.iwet(a) == 1 && flow.iwet(b) == 1; }

double level(int i) { return double(flow.p(i)) * gravinv; }

// The level jumps at such a face. The jump drives the law's discharge, and must not drive the velocities of
// the two cells as well: the face takes p_inside for the structure's cell and its own level for the other.
void impose(const outer_face& f, const passage& through, float p_inside) {
    flow.flux(f.k, f.i) = float(through.discharge);
    flow.flux(f.b, f.n) = -float(through.discharge);
    flow.acoef(f.k, f.i) = flow.acoef(f.b, f.n) = float(through.conductance) * gravinv;
    flow.dcoef(f.i) = flow.dcoef(f.n) = 0.0f;
    set_face_pressure(f.k, f.i, p_inside);
    set_face_pressure(f.b, f.n, flow.p(f.n));
}

void find_crest_fluxes(const barrier& s) {
    for (const crest_face& f : s.crest_faces) {
        if (!both_wet(f.i, f.n)) continue;
        const double sill = sill_between(s.crest, f.i, f.n);
        passage through = weir_passage(s.discharge_coef, f.length, level(f.i) - sill, level(f.n) - sill);
        if (s.schedule == schedule_by_level && through.discharge < 0.0) through = {};
        impose(f, through, flow.p(f.i));
    }
}

// The law at an edge knows no inertia. That counts where half a cell of stones takes less from a current of
// 1 m/s than its velocity head: the momentum equations then bring the water in, as they do inside the mound.
// Among triangles the law breaks steps up to four times that, and the equations lose the same head.
bool inertia_counts(const forchheimer_coefs& coefs, double length) {
    constexpr double speed = 1.0, velocity_head = speed * speed / (2.0 * gravity);
    const double limit = grid.ncells_mesh > 0 ? 4.0 * velocity_head : velocity_head;
    return (coefs.a + coefs.b * speed) * speed * length < limit;
}

void find_edge_fluxes(const rubble_mound& s) {
    const forchheimer_coefs coefs = s.coefs();
    for (const outer_face& f : s.edge_faces) {
        if (!both_wet(f.i, f.n)) continue;
        const double length = std::hypot(grid.rnx(f.k, f.i), grid.rny(f.k, f.i));
        if (inertia_counts(coefs, length)) continue;
        const double area = grid.ds(f.k, f.i) * flow.hk(f.k, f.i);
        impose(f, mound_passage(coefs, area, length, level(f.i) - level(f.n)), flow.p(f.n));
    }
}

culvert_flow find_discharge(culvert& s) {
    const int a = s.cells[0], b = s.cells[1];
    const double sill = sill_between(s.bottom, a, b);
    const passage through = both_wet(a, b) ? culvert_passage(s, level(a) - sill, level(b) - sill) : passage{};
    s.discharge = float(through.discharge);
    s.conductance = float(through.conductance);
    return s.discharge >= 0.0f ? culvert_flow{a, b, s.discharge, s.conductance}
                               : culvert_flow{b, a, -s.discharge, s.conductance};
}

void add_momentum_sink(int i, float sink) {
    flow.spu(i) -= sink;
    flow.spv(i) -= sink;
}

void resist_flow(const rubble_mound& s) {
    const auto [a, b] = s.coefs();
    for (const int i : s.cells) {
        if (flow.iwet(i) == 0) continue;
        const float sink = gravity * flow.h(i) * grid.areap(i) * (a + b * std::hypot(flow.u(i), flow.v(i)));
        add_momentum_sink(i, sink);
        flow.sp(i) -= sink;
    }
}

void scale_doubled_velocities(float factor) {
    for (const barrier& s : structures.barriers)
        for (const doubled_velocity& velocity : s.doubled)
            if (std::ranges::any_of(velocity.cells_before, [](int i) { return flow.iwet(i) == 1; }))
                (velocity.along_x ? flow.u : flow.v)(velocity.cell) *= factor;
}

void clear_viscosity(int k, int i) {
    flow.visk(k, i) = flow.visk(grid.cell_from_cell(k, i), grid.cell2cell(k, i)) = 0.0f;
}

}  // namespace

void set_face_pressure(int k, int i, float p) {
    const float change = (p - flow.pk(k, i)) / grid.areap(i);
    flow.dpx(i) += grid.dsx(k, i) * change;
    flow.dpy(i) += grid.dsy(k, i) * change;
    flow.pk(k, i) = p;
}

void struct_flux() {
    if (timing.solution_scheme != scheme_implicit) return;  // whose arrays these terms go into
    for (const barrier& s : structures.barriers) find_crest_fluxes(s);
    for (const outer_face& f : structures.piers)
        if (both_wet(f.i, f.n)) impose(f, {}, flow.p(f.i));
    for (const rubble_mound& s : structures.mounds) find_edge_fluxes(s);
    std::ranges::transform(structures.culverts, structures.culvert_flows.begin(), find_discharge);
}

const std::vector<culvert_flow>& struct_culvert_flows() { return structures.culvert_flows; }

void struct_bound_uv() {
    // Water from a culvert brings no momentum.
    for (const culvert_flow& culvert : structures.culvert_flows)
        add_momentum_sink(culvert.to, culvert.discharge);
    for (const rubble_mound& s : structures.mounds) resist_flow(s);
}

void struct_bound_pp() {
    for (const culvert& s : structures.culverts) {
        flow.su(s.cells[0]) -= s.discharge;
        flow.su(s.cells[1]) += s.discharge;
        // The matrix does not couple the ends; twice the conductance damps the swing between them.
        for (const int end : s.cells) flow.sp(end) -= 2.0f * s.conductance * gravinv;
    }
}

void struct_eddyvis() {
    for (const barrier& s : structures.barriers)
        for (const crest_face& f : s.crest_faces) clear_viscosity(f.k, f.i);
    for (const outer_face& f : structures.piers) clear_viscosity(f.k, f.i);
    for (const rubble_mound& s : structures.mounds)
        for (const int i : s.cells)
            for (int k = 1; k <= grid.ncface(i); ++k) clear_viscosity(k, i);
}

void struct_velface() { scale_doubled_velocities(2.0f); }

void struct_velface_undo() { scale_doubled_velocities(0.5f); }

}  // namespace kor
