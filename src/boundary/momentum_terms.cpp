// What the boundaries add to the momentum equations that the flow step has assembled: the water that comes in
// through open boundaries, the friction of walls, and still water in dry cells.
//
// An open face loses its coupling to the dummy cell behind it. Where the velocity there is known, it becomes
// a source a * velocity and a sink a, with the face's upwind coefficient a.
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

enum class face_normal { along_x, along_y, oblique };

face_normal normal_of(int i, int k) {
    if (std::abs(grid.fny(k, i)) > 0.9999f) return face_normal::along_y;
    return std::abs(grid.fnx(k, i)) > 0.9999f ? face_normal::along_x : face_normal::oblique;
}

float upwind_coefficient(int i, int k) {
    return adv_upwind(flow.visk(k, i) * flow.hk(k, i) * grid.dsxy(k, i), flow.flux(k, i));
}

// The velocity, outwards, that the water has behind face j where the level is given. Water that comes in with
// the speed of its own face needs no drop of the level for it, so a face that draws in more than those beside
// it would draw in ever more. It brings at most the mean speed of the faces around it: two on each side, and
// all whose middle lies within 50 depths along the boundary.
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
            flux += flow.flux(kn, in);
            area += length * flow.hk(kn, in);
        }
    }
    return std::max(own, std::min(float(flux / area), 0.0f));
}

// Takes the coupling to the dummy cell away and leaves its weight on the diagonal.
void close_face(int i, int k, float a) {
    flow.sp(i) -= a;
    flow.acoef(k, i) = 0.0f;
}

// A face behind which the level is given, with the velocity (u, v) in the dummy cell. Only the component
// through the face is a source: the water comes straight in. Beside an open beach it also brings the current
// along the face that it has in the cell.
void open_face(int i, int k, int g, face_normal normal, float u, float v, bool open_beach) {
    const float a = upwind_coefficient(i, k);
    flow.u(g) = normal == face_normal::along_y ? carried_out(flow.u, i, g) : u;
    flow.v(g) = normal == face_normal::along_x ? carried_out(flow.v, i, g) : v;
    if (normal != face_normal::along_y || open_beach) flow.su(i) += a * flow.u(g);
    if (normal != face_normal::along_x || open_beach) flow.sv(i) += a * flow.v(g);
    close_face(i, k, a);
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

// The discharge has already set the velocities behind the faces.
void bound_uv_flux(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int k, int g) {
        const float a = upwind_coefficient(i, k);
        flow.su(i) += a * flow.u(g);
        flow.sv(i) += a * flow.v(g);
        close_face(i, k, a);
    });
}

void bound_uv_wse(const bnd_string& boundary) {
    const bool open_beach = up_the_open_beach(boundary).has_value();
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        const float through = velocity_behind(boundary, j);
        open_face(i, k, g, normal_of(i, k), grid.fnx(k, i) * through, grid.fny(k, i) * through, open_beach);
    });
}

void bound_uv_wse_damp(const bnd_string& boundary) {
    const bool open_beach = up_the_open_beach(boundary).has_value();
    const bool mesh = grid.grid_type == grid_mesh;
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        const face_normal normal = mesh ? face_normal::oblique : normal_of(i, k);
        const float through = velocity_behind(boundary, j);
        float u = grid.fnx(k, i) * through, v = grid.fny(k, i) * through;
        if (bnd.vel_damping >= 1e-6f && flow.flux(k, i) <= 0.0f) {
            if (normal == face_normal::along_x) u = balanced_u(i);
            if (normal == face_normal::along_y) v = balanced_v(i);
        }
        open_face(i, k, g, normal, u, v, open_beach);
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
            flow.su(i) += a * flow.u(g);
            flow.sv(i) += a * flow.v(g);
        } else {
            flow.u(g) = carried_out(flow.u, i, g);
            flow.v(g) = carried_out(flow.v, i, g);
        }
        close_face(i, k, a);
    });
}

void bound_uv() {
    for_each_boundary([](int, const auto& boundary) { apply_velocities(boundary); });
    finish_momentum_equations();
    bound_uv_xshore();
    for (const bnd_xshore_rec& boundary : bnd.xshore) apply_xshore_velocities(boundary);
    struct_bound_uv();
}

}  // namespace kor
