// What the boundaries add to the momentum equations that the flow step has assembled: the water that comes in
// through open boundaries, the friction of walls, and still water in dry cells.
//
// An open face loses its coupling to the dummy cell behind it. Where the velocity there is known, it becomes
// a source a * velocity and a sink a, with the face's upwind coefficient a. The sinks of u and v differ;
// their common one, flow.sp, goes on to the pressure correction.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "flow/friction_formulas.h"
#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "state/flow_state.h"
#include "state/fric_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

float upwind_coefficient(int i, int k) {
    return adv_upwind(flow.visk(k, i) * flow.hk(k, i) * grid.dsxy(k, i), flow.flux(k, i));
}

// Not round a corner, where the same current crosses the boundary with another speed.
bool look_the_same_way(const bnd_string& boundary, int a, int b) {
    const auto normal = [&](int j) {
        const int i = boundary.cells(j), k = boundary.faces(j);
        return grid_vector{grid.fnx(k, i), grid.fny(k, i)};
    };
    return normal(a).dot(normal(b)) > 0.7f;
}

// The velocity, outwards, that the water has behind face j where the level is given. Water that comes in with
// the speed of its own face needs no drop of the level for it, so a face that draws in more than those beside
// it would draw in ever more. It brings at most the mean speed of the faces around it that look the same way:
// two on each side, which damps the false jet where a string ends at a coast, and all whose middle lies
// within 50 depths along the boundary. Farther ones may differ with reason, as a channel and its flats do.
float velocity_behind(const bnd_string& boundary, int j) {
    const int i = boundary.cells(j), k = boundary.faces(j);
    const float own = velocity_through(i, k);
    if (own >= 0.0f) return own;

    const float reach = 50.0f * flow.hk(k, i);
    double flux = flow.flux(k, i), area = grid.ds(k, i) * flow.hk(k, i);
    for (const int side : {-1, 1}) {
        float passed = 0.5f * grid.ds(k, i);
        for (int n = j + side; n >= 1 && n <= boundary.ncells; n += side) {
            const int in = boundary.cells(n), kn = boundary.faces(n);
            const float length = grid.ds(kn, in);
            if (std::abs(n - j) > 2 && passed + 0.5f * length > reach) break;
            passed += length;
            if (!look_the_same_way(boundary, j, n)) continue;
            flux += flow.flux(kn, in);
            area += length * flow.hk(kn, in);
        }
    }
    return std::max(own, std::min(float(flux / area), 0.0f));
}

// The velocity in the dummy cell g is known: it comes in with the weight a.
void bring_velocity(int i, int k, int g, float a) {
    flow.acoef(k, i) = 0.0f;
    if (flow.iwet(i) == 0) return;
    flow.su(i) += a * flow.u(g);
    flow.sv(i) += a * flow.v(g);
    flow.sp(i) -= a;
    flow.spu(i) -= a;
    flow.spv(i) -= a;
}

// How much of the current along face k of cell i the cells inland have as well, from 0 to 1. That of the
// step's start counts, so that the iterations settle.
float share_inland(int i, int k) {
    constexpr float still = 0.01f;  // m/s
    const grid_vector normal = {grid.fnx(k, i), grid.fny(k, i)};
    const auto along = [&](int c) { return normal.x * flow.v1(c) - normal.y * flow.u1(c); };
    const float own = along(i);
    if (std::abs(own) < still) return 1.0f;
    float sum = 0.0f, weights = 0.0f;
    for (int m = 1; m <= grid.ncface(i); ++m) {
        const float opposite = std::max(-normal.dot({grid.fnx(m, i), grid.fny(m, i)}), 0.0f);
        sum += opposite * along(grid.cell2cell(m, i));
        weights += opposite;
    }
    return std::clamp(sum / (weights * own), 0.0f, 1.0f);
}

// A face behind which the level is given. The water comes in with the velocity `through` across the face,
// outwards, and with the current along it that the cell shares with those inland. So an open sea keeps its
// current, but a jet along the edge does not feed itself. The pressure correction has one sink for both
// components: the one whose answer to a slope is the mean of theirs.
void open_face(int i, int k, int g, float through) {
    const float a = upwind_coefficient(i, k), nx = grid.fnx(k, i), ny = grid.fny(k, i);
    const float share = share_inland(i, k), along = share * (nx * flow.v(i) - ny * flow.u(i));
    flow.u(g) = nx * through - ny * along;
    flow.v(g) = ny * through + nx * along;
    flow.acoef(k, i) = 0.0f;
    if (flow.iwet(i) == 0) return;
    flow.su(i) += a * nx * (through - share * ny * flow.v(i));
    flow.sv(i) += a * ny * (through - share * nx * flow.u(i));
    flow.spu(i) -= a * (1.0f - share * ny * ny);
    flow.spv(i) -= a * (1.0f - share * nx * nx);
    flow.sp(i) = 2.0f / (1.0f / flow.spu(i) + 1.0f / flow.spv(i));
}

// The velocity at which damped friction balances all forces in a cell.
float balanced_u(int i) {
    const float mixing = flow.vis(i) * der_dy_cell(der_stencil_wet, i, flow.duy);
    const float force = bound_force_x(i) + flow.h(i) * (flow.fcor(i) * flow.v(i) - flow.dpx(i) + mixing);
    return force / (fric.cfrict(i) * flow.uv(i) + bnd.vel_damping) + flow.us(i);
}
float balanced_v(int i) {
    const float mixing = flow.vis(i) * der_dx_cell(der_stencil_wet, i, flow.dvx);
    const float force = bound_force_y(i) + flow.h(i) * (-flow.fcor(i) * flow.u(i) - flow.dpy(i) + mixing);
    return force / (fric.cfrict(i) * flow.uv(i) + bnd.vel_damping) + flow.vs(i);
}

// Retards the velocity along each face of cell i towards a dry cell, by the log law at the distance of the
// cell's centre.
void add_wall_friction(int i) {
    const float z0 = std::max(fric.wall_fric_factor * fric.zrough(i), 1e-6f);
    for (int k = 1; k <= grid.ncface(i); ++k) {
        if (flow.iwet(grid.cell2cell(k, i)) != 0) continue;
        const float fnx = grid.fnx(k, i), fny = grid.fny(k, i), rx = grid.rx(k, i), ry = grid.ry(k, i);
        const float area = grid.ds(k, i) * flow.hk(k, i), u = flow.u(i), v = flow.v(i);
        const auto friction = [&](float distance, float speed) {
            return distance > z0 ? fric_cd_loglaw(distance, z0) * speed * area : 0.0f;
        };
        if (std::abs(fny) > 0.999f) {
            flow.spu(i) -= friction(std::abs(ry), std::abs(u));
        } else if (std::abs(fnx) > 0.999f) {
            flow.spv(i) -= friction(std::abs(rx), std::abs(v));
        } else {
            const float along = std::abs(fnx * v - fny * u);
            const float both = friction(std::hypot(rx, ry), along);
            flow.spu(i) -= both;
            flow.spv(i) -= both;
        }
    }
}

// Gives wet cells a sink for each component, and dry ones the equation u = v = 0.
void finish_momentum_equations() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 1) {
            flow.spu(i) = flow.spv(i) = flow.sp(i);
            if (fric.wall_friction) add_wall_friction(i);
        } else {
            flow.u(i) = flow.v(i) = 0.0f;
            flow.su(i) = flow.sv(i) = 0.0f;
            flow.sp(i) = flow.spu(i) = flow.spv(i) = -1.0f;
        }
    }
}

// Cross-shore boundaries give the velocity through the face where water comes in, in its own equation alone.
void apply_xshore_velocities(const bnd_xshore_rec& boundary) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        if (flow.iwet(i) == 0) return;
        flow.u(g) = carried_out(flow.u, i, g);
        flow.v(g) = carried_out(flow.v, i, g);
        if (boundary.xs_enters(j)) {
            const float a = upwind_coefficient(i, k);
            if (grid.face_dir(k, i) % 2 == 0) {
                flow.u(g) = boundary.xs_u(j);
                flow.su(i) += a * flow.u(g);
                flow.spu(i) -= a;
            } else {
                flow.v(g) = boundary.xs_v(j);
                flow.sv(i) += a * flow.v(g);
                flow.spv(i) -= a;
            }
        }
        flow.acoef(k, i) = 0.0f;
    });
}

// Each kind of boundary; cross-shore ones come after the rest.
void apply_velocities(const bnd_flux_rec& boundary) { bound_uv_flux(boundary); }
void apply_velocities(const bnd_wse_rec& boundary) { bound_uv_wse_damp(boundary); }
void apply_velocities(const bnd_xshore_rec&) {}
void apply_velocities(const bnd_level& boundary) { bound_uv_wse(boundary); }
template <class Record>
requires std::is_base_of_v<bnd_velocity, Record>
void apply_velocities(const Record& boundary) { bound_uv_wsevel(boundary, boundary); }

}  // namespace

// The discharge has already set the velocities behind the faces, by the depth there. On a mesh the water's
// slope goes on to a face, but not that of the bed: so the depth of the cell counts, or a shallow inlet would
// get a jet that digs it out.
void bound_uv_flux(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int k, int g) {
        const float u = flow.u(g), v = flow.v(g), share = flow.hk(k, i) / flow.h(i);
        flow.u(g) *= share;
        flow.v(g) *= share;
        bring_velocity(i, k, g, upwind_coefficient(i, k));
        flow.u(g) = u;
        flow.v(g) = v;
    });
}

void bound_uv_wse(const bnd_string& boundary) {
    for_each_face(boundary,
                  [&](int j, int i, int k, int g) { open_face(i, k, g, velocity_behind(boundary, j)); });
}

void bound_uv_wse_damp(const bnd_string& boundary) {
    const bool damped = bnd.vel_damping >= 1e-6f && grid.grid_type != grid_mesh;
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        const bool in_balance = damped && flow.flux(k, i) <= 0.0f;
        open_face(i, k, g,
                  in_balance ? grid.fnx(k, i) * balanced_u(i) + grid.fny(k, i) * balanced_v(i)
                             : velocity_behind(boundary, j));
    });
}

// Water that comes in has the given velocity; water that leaves takes its own along.
void bound_uv_wsevel(const bnd_string& boundary, const bnd_velocity& velocity) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        float a = 0.0f;
        if (flow.flux(k, i) < 0.0f) {
            a = upwind_coefficient(i, k);
            flow.u(g) = float(flow.iwet(i)) * velocity.u_now(j);
            flow.v(g) = float(flow.iwet(i)) * velocity.v_now(j);
        } else {
            flow.u(g) = carried_out(flow.u, i, g);
            flow.v(g) = carried_out(flow.v, i, g);
        }
        bring_velocity(i, k, g, a);
    });
}

void bound_uv() {
    finish_momentum_equations();
    for_each_boundary([](int, const auto& boundary) { apply_velocities(boundary); });
    bound_uv_xshore();
    for (const bnd_xshore_rec& boundary : bnd.xshore) apply_xshore_velocities(boundary);
    struct_bound_uv();
}

}  // namespace kor
