// The end of a flow step: rain and evaporation, and the water levels and velocities of the new time level.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/grid_def.h"
#include "state/wind_state.h"
#include "state/written_cells.h"

namespace kor {

// Land below its film would not flood again, or would take its film back from nothing.
bool gets_rain(int i) {
    const bool had_water = flow.p1(i) > film_level(i);
    return had_water || (flow.iwet(i) == 1 && wind.rain_rate >= wind.evap_rate);
}

rain_rise flow_rain_rise(int i) {
    if (!gets_rain(i)) return {};
    const float rise = timing.ramp * (wind.rain_rate - wind.evap_rate) * timing.dt / 3600.0f;
    return {rise, flow.iwet(i) == 1 ? rise / new_level_weight() : rise};
}

void flow_rainevap() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) {
        flow.p(i) += gravity * flow_rain_rise(i).added;
        flow.h(i) = depth_from_level(i);
        if (flow.iwet(i) == 1) flow.eta(i) = flow.p(i) * gravinv;
    }
}

namespace {

struct range {
    float low = 1.0e6f, high = -1.0e6f;

    void add(float value) {
        low = std::min(low, value);
        high = std::max(high, value);
    }
};

float normal_velocity(int k, int i) { return flow.flux(k, i) / (flow.hk(k, i) * grid.ds(k, i)); }

// Where slope and force change from cell to cell, they don't cancel in each of them, though no water passes
// the faces. So the velocity of a cell is kept to what its faces carry.

// The crest of a wave or a bore is faster than the faces beside it: by (pi / n)^2 in a wave of n cells. Cut
// at the end of every step, it would lose its height. So there is room for waves that last ten steps, if they
// are seven cells long; what is shorter the steps damp anyway.
float room_for_crests(int i, float width) {
    const float crossed = timing.dt * std::sqrt(gravity * flow.h(i)) / width;  // cells in a step
    return 1.0f + std::min(0.1f / (crossed * crossed), 0.2f);
}

// Of a rectangular cell. Faces across the other axis count as 0, so the range always holds it.
void limit_by_faces(int i) {
    range u, v;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const float normal = normal_velocity(k, i);
        u.add(grid.fnx(k, i) * normal);
        v.add(grid.fny(k, i) * normal);
    }
    const float room_x = room_for_crests(i, grid.cell_dx(i)), room_y = room_for_crests(i, grid.cell_dy(i));
    flow.u(i) = std::clamp(flow.u(i), room_x * u.low, room_x * u.high);
    flow.v(i) = std::clamp(flow.v(i), room_y * v.low, room_y * v.high);
}

// Keeps a cell of a mesh to 1.5 times the speed that fits the velocities normal to its faces best, by least
// squares. The rest is room for sheared currents, in which the faces of neighbours carry by turns more and
// less than the cells.
void limit_by_mesh_faces(int i) {
    float xx = 0.0f, xy = 0.0f, yy = 0.0f, x = 0.0f, y = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const float nx = grid.fnx(k, i), ny = grid.fny(k, i), normal = normal_velocity(k, i);
        xx += nx * nx;
        xy += nx * ny;
        yy += ny * ny;
        x += nx * normal;
        y += ny * normal;
    }
    // Both times the determinant, which may vanish in a cell without width
    const float speed = (xx * yy - xy * xy) * std::hypot(flow.u(i), flow.v(i));
    const float most = 1.5f * std::hypot(yy * x - xy * y, xx * y - xy * x);
    if (speed <= most) return;
    flow.u(i) *= most / speed;
    flow.v(i) *= most / speed;
}

void set_current_speed(int i) {
    const float current_x = flow.u(i) - flow.us(i), current_y = flow.v(i) - flow.vs(i);
    flow.uv(i) = std::sqrt(current_x * current_x + current_y * current_y);
}

void still_dry_cell(int i) {
    flow.h(i) = std::max(flow.h(i), flow.min_depth);
    flow.u(i) = flow.v(i) = flow.us(i) = flow.vs(i) = flow.uv(i) = 0.0f;
    flow.eta(i) = -999.0f;
}

}  // namespace

void velface_eta() {
    const bool rectangular = grid.ncells_mesh < 1;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) flow.viskt(k, i) = flow.visk(k, i);
        if (flow.iwet(i) != 1 || !(flow.h(i) > flow.min_depth)) {
            still_dry_cell(i);
            continue;
        }
        flow.eta(i) = has_water(i) ? flow.p(i) * gravinv : -999.0f;
        if (rectangular)
            limit_by_faces(i);
        else
            limit_by_mesh_faces(i);
        set_current_speed(i);
    }
    for (const bnd_flux_rec& boundary : bnd.flux) check_discharge(boundary);
}

}  // namespace kor
