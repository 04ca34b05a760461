// The horizontal eddy viscosity of the cells and faces, and the distance to the nearest dry cell that limits
// its mixing length.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "flow/flow.h"
#include "flow/friction_formulas.h"
#include "numerics/interpolation/box_tree.h"
#include "numerics/interpolation/interpolation.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "structures/structures.h"

namespace kor {

namespace {

// What the turbulence model gives, before the cells beside walls are corrected; dummy cells included.
cell_array<float> modelled;

// What the waves add through their orbital motion and their breaking.
float wave_viscosity(int i) {
    const float breaking = std::max(wave_forcing.wdiss(i), 1e-15f) / flow.water_density;
    return flow.eddy_wave * wave_forcing.Whgt(i) * wave_forcing.Worb(i) +
           flow.eddy_wave_breaking * flow.h(i) * std::pow(breaking, 0.33333f);
}

float strain2(int i) {
    const float dux = flow.dux(i), dvy = flow.dvy(i), shear = flow.duy(i) + flow.dvx(i);
    return 2.0f * (dux * dux + dvy * dvy) + shear * shear;
}

float bottom_viscosity(int i) { return flow.eddy_bottom * fric.ustar(i) * flow.h(i); }

template <class Excess>
void fill_modelled(bool dry_cells_too, Excess excess) {
    const bool waves = steer.steer_run_mode > run_flow;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float vis = flow.eddy_constant + excess(i) + (waves ? wave_viscosity(i) : 0.0f);
        modelled(i) = dry_cells_too || flow.iwet(i) == 1 ? std::min(vis, flow.eddy_max) : 1e-6f;
    }
}

void apply_turbulence_model() {
    const float length2 = grid.areap_mean * flow.eddy_horiz * flow.eddy_horiz;
    switch (flow.turbulence_model) {
        case turbulence_constant:
            std::fill_n(modelled.begin(), grid.ncells, flow.eddy_constant);
            break;
        case turbulence_falconer:
            fill_modelled(true,
                          [](int i) { return flow.eddy_bottom * fric.cfrict(i) * flow.uv(i) * flow.h(i); });
            break;
        case turbulence_parabolic:
            fill_modelled(true, bottom_viscosity);
            break;
        case turbulence_subgrid_wu:
            fill_modelled(false, [length2](int i) {
                const float bottom = bottom_viscosity(i);
                return std::sqrt(bottom * bottom + length2 * length2 * strain2(i));
            });
            break;
        case turbulence_mixing_length:
            fill_modelled(false, [](int i) {
                const float bottom = bottom_viscosity(i);
                const float length = 0.41f * std::min(flow.dwall(i), flow.eddy_horiz * flow.h(i));
                return std::sqrt(bottom * bottom + length * length * length * length * strain2(i));
            });
            break;
        case turbulence_subgrid:
            fill_modelled(false,
                          [length2](int i) { return bottom_viscosity(i) + length2 * std::sqrt(strain2(i)); });
    }
}

// The corrections beside walls read the modelled values alone, so that neither the order of the cells nor the
// number of threads matters.

bool is_open_water(int cell) { return cell <= grid.ncells && flow.iwet(cell) == 1; }

// The value that the wet cell i and the cell across its face k share when that one is dry or a dummy cell: on
// a mesh the cell's own, otherwise the mean of the cells on the opposite side, as excess over the constant.
float wall_value(int k, int i) {
    if (grid.ncells_mesh > 0) return modelled(i);
    const int opposite = opposite_face[grid.face_dir(k, i)];
    float count = 0.0f, sum = 0.0f;
    for (int m = 1; m <= grid.ncface(i); ++m) {
        if (grid.face_dir(m, i) != opposite) continue;
        const int n = grid.cell2cell(m, i);
        const bool between_walls = n > grid.ncells && flow.iwet(n) == 0;  // which leaves its own value
        count += 1.0f;
        sum += modelled(between_walls ? i : n) - flow.eddy_constant;
    }
    return sum / (count + 1e-15f) + flow.eddy_constant;
}

float wet_value(int i) {
    for (int k = grid.ncface(i); k >= 1; --k)
        if (!is_open_water(grid.cell2cell(k, i))) return wall_value(k, i);
    return modelled(i);
}

// The mean of the wet neighbours.
float narrow_value(int i) {
    float count = 0.0f, sum = 0.0f;
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int n = grid.cell2cell(k, i);
        if (flow.iwet(n) == 0) continue;
        count += 1.0f;
        sum += (n > grid.ncells ? wall_value(k, i) : wet_value(n)) - flow.eddy_constant;
    }
    return sum / (count + 1e-15f) + flow.eddy_constant;
}

// That of the last wet neighbour, from which the cell starts when it is flooded.
float dry_value(int i) {
    int last = 0, face = 0;
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int n = grid.cell2cell(k, i);
        if (n > last && is_open_water(n)) last = n, face = grid.cell_from_cell(k, i);
    }
    return last > 0 ? wall_value(face, last) : modelled(i);
}

void correct_beside_walls() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const bool wet = flow.iwet(i) == 1;
        flow.vis(i) = flow.inarrow(i) == 1 ? narrow_value(i) : wet ? wet_value(i) : dry_value(i);
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int n = grid.cell2cell(k, i);
            if (n > grid.ncells) flow.vis(n) = wet ? wall_value(k, i) : modelled(n);
        }
    }
}

}  // namespace

void flow_eddyvis() {
    if (modelled.extent() != grid.ncells_total) modelled.alloc(grid.ncells_total);
    apply_turbulence_model();
    std::copy(flow.vis.begin() + grid.ncells, flow.vis.end(), modelled.begin() + grid.ncells);
    bound_copy_ghost(modelled);
    correct_beside_walls();
    interp_scal_cell2face(flow.vis, face_wet_only, flow.visk);
    struct_eddyvis();
}

void distance2wall(cell_array<float>& dwall) {
    // Half the square root of a dry cell's area stands for the way from its centre to its edge.
    const auto radius = [](int j) { return 0.5 * std::sqrt(double(grid.areap(j))); };
    static box_tree tree;
    tree.rebuild(grid.ncells_total, [&](int j) {
        if (flow.iwet(j) != 0) return plane_box{};
        const double x = grid.xrel(j), y = grid.yrel(j), r = radius(j);
        return plane_box{x - r, y - r, x + r, y + r};
    });

#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const double x = grid.xrel(i), y = grid.yrel(i);
        const auto distance = [&](int j) {
            return std::max(std::hypot(x - grid.xrel(j), y - grid.yrel(j)) - radius(j), 0.0);
        };
        const int nearest = tree.nearest(x, y, [&](int j) {
            const double d = j == i ? 1e30 : distance(j);
            return d * d;
        });
        dwall(i) = nearest > 0 && nearest != i ? float(std::min(distance(nearest), 1e6)) : 1e6f;
    }
}

}  // namespace kor
