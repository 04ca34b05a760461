// The three families of slope limiters. Each has one loop over the cells of each grid kind, for a scalar or
// for both components of a vector, which are limited independently.
#include "numerics/gradients/limiters.h"

#include <cmath>

#include "numerics/known_function.h"
#include "state/grid_def.h"

namespace kor {

namespace {

struct limited {
    const cell_array<float>& phi;
    cell_array<float>&dx, &dy;
};

// Calls body with the limiter as a constant of the compiled loops.
template <class Body>
void with_limiter(limiter_function psi, Body&& body) {
    with_known_function<lim_minmod, lim_vanleer, lim_vanalbada, lim_muscl, lim_bj, lim_venkat>(psi, body);
}

// Calls regular(c) for the simple cells, joint(c) for the joint ones and mesh(c) for those of a mesh.
template <class Simple, class Joint, class Mesh>
void for_cell_sets(Simple simple, Joint joint, Mesh mesh) {
    const auto &simple_cells = grid.simple_cells, &joint_cells = grid.joint_cells;
#pragma omp parallel
    {
#pragma omp for schedule(static) nowait
        for (int j = 0; j < grid.nsimple_cells; ++j) simple(simple_cells[j]);
#pragma omp for schedule(static) nowait
        for (int j = 0; j < grid.njoint_cells; ++j) joint(joint_cells[j]);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_mesh; ++i) mesh(i);
    }
}

template <class Psi>
void limit_component(Psi psi, float ahead, float behind, float spacing_ratio, float& slope) {
    if (std::abs(behind) > 1e-10f) slope *= psi(ahead / behind * spacing_ratio);
}

// value: the field on the four sides of cell c
template <class Psi>
void limit_by_ratio(Psi psi, int c, const limited& f, const float (&value)[5]) {
    const float own = f.phi(c);
    limit_component(psi, value[side_east] - own, own - value[side_west], dxratio(c), f.dx(c));
    limit_component(psi, value[side_north] - own, own - value[side_south], dyratio(c), f.dy(c));
}

template <class... Limited>
void limit_slopes(limiter_function chosen, const Limited&... fields) {
    const auto simple = [](auto psi, int c, const limited& f) {
        float value[5];
        for (int k = 1; k <= 4; ++k) value[k] = f.phi(grid.cell2cell(k, c));
        limit_by_ratio(psi, c, f, value);
    };
    // Of several neighbours on a side the one that differs most counts.
    const auto joint = [](auto psi, int c, const limited& f) {
        const float own = f.phi(c);
        float value[5] = {own, own, own, own, own};
        for (int k = 1; k <= grid.ncface(c); ++k) {
            float& most = value[grid.face_dir(k, c)];
            const float other = f.phi(grid.cell2cell(k, c));
            if (std::abs(other - own) > std::abs(most - own)) most = other;
        }
        limit_by_ratio(psi, c, f, value);
    };
    with_limiter(chosen, [&](auto psi) {
        for_cell_sets([&](int c) { (simple(psi, c, fields), ...); },
                      [&](int c) { (joint(psi, c, fields), ...); }, [](int) {});
    });
}

// What the extrapolation to a face may not exceed: the range of the cell and its neighbours, or the value
// across that face alone. The last one tests joint cells' scalars with fixed thresholds, so that faces within
// the bound take part too.
enum class face_bound { neighbours, across, across_fixed };

constexpr float smallest_difference = 1e-6f;

// The factor for cell c and the given faces; face(j) is the number of the j-th one, and extrapolated(k) the
// difference that the gradient makes from the centre to face k.
template <face_bound Bound, class Psi, class Face, class Extrapolated>
float face_factor(Psi psi, const cell_array<float>& phi, int c, int nfaces, Face face,
                  Extrapolated extrapolated) {
    const auto& cell2cell = grid.cell2cell;
    const float own = phi(c);
    float up = 0.0f, down = 0.0f;
    if constexpr (Bound == face_bound::neighbours) {
        for (int j = 1; j <= nfaces; ++j) {
            const float difference = phi(cell2cell(face(j), c)) - own;
            up = std::max(up, difference);
            down = std::min(down, difference);
        }
    }
    float factor = 1.0f;
    for (int j = 1; j <= nfaces; ++j) {
        const int k = face(j);
        if constexpr (Bound != face_bound::neighbours) {
            const float difference = phi(cell2cell(k, c)) - own;
            up = std::max(difference, 0.0f);
            down = std::min(difference, 0.0f);
        }
        const float threshold_up = Bound == face_bound::across ? up : smallest_difference;
        const float threshold_down = Bound == face_bound::across ? down : -smallest_difference;
        const float delta = extrapolated(k);
        if (delta > threshold_up)
            factor = std::min(factor, psi(up / delta));
        else if (delta < threshold_down)
            factor = std::min(factor, psi(down / delta));
    }
    return factor;
}

// Simple cells: each component by the faces that the cell owns in its direction.
template <face_bound Bound, class Psi>
void limit_simple_cell(Psi psi, int c, const limited& f) {
    const float gx = f.dx(c), gy = f.dy(c);
    f.dx(c) *= face_factor<Bound>(
        psi, f.phi, c, grid.nfacex(c), [c](int j) { return grid.kfacex(j, c); },
        [=](int k) { return gx * grid.rx(k, c); });
    f.dy(c) *= face_factor<Bound>(
        psi, f.phi, c, grid.nfacey(c), [c](int j) { return grid.kfacey(j, c); },
        [=](int k) { return gy * grid.ry(k, c); });
}

// Other cells: both components by all faces.
template <face_bound Bound, class Psi>
void limit_whole_gradient(Psi psi, int c, const limited& f) {
    const float gx = f.dx(c), gy = f.dy(c);
    const float factor = face_factor<Bound>(
        psi, f.phi, c, grid.ncface(c), [](int j) { return j; },
        [=](int k) { return gx * grid.rx(k, c) + gy * grid.ry(k, c); });
    f.dx(c) *= factor;
    f.dy(c) *= factor;
}

template <face_bound Bound, face_bound Joint_bound, class... Limited>
void limit_at_faces(limiter_function chosen, const Limited&... fields) {
    with_limiter(chosen, [&](auto psi) {
        for_cell_sets([&](int c) { (limit_simple_cell<Bound>(psi, c, fields), ...); },
                      [&](int c) { (limit_whole_gradient<Joint_bound>(psi, c, fields), ...); },
                      [&](int c) { (limit_whole_gradient<Bound>(psi, c, fields), ...); });
    });
}

struct limiter_choice {
    limiter_function psi;
    void (*scalar)(limiter_function, const cell_array<float>&, cell_array<float>&, cell_array<float>&);
    void (*vector)(limiter_function, const cell_array<float>&, const cell_array<float>&, cell_array<float>&,
                   cell_array<float>&, cell_array<float>&, cell_array<float>&);
};
constexpr limiter_choice limiter_choices[] = {
    // by slope_limiter
    {nullptr, nullptr, nullptr},
    {lim_minmod, limitslope, limitslopevec},
    {lim_vanleer, limitslope, limitslopevec},
    {lim_vanalbada, limitslope, limitslopevec},
    {lim_muscl, limitslope, limitslopevec},
    {lim_bj, bjlim, bjlimvec},
    {lim_venkat, bjlim, bjlimvec},
    {lim_bj, lcdlim, nullptr},
    {lim_venkat, lcdlim, nullptr},
};
const limiter_choice& choice_of(int limiter) {
    return limiter_choices[limiter > limiter_none && limiter <= limiter_lcdv ? limiter : limiter_none];
}

}  // namespace

void limitslope(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
                cell_array<float>& dphidy) {
    limit_slopes(psi, limited{phi, dphidx, dphidy});
}
void limitslopevec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
                   cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
                   cell_array<float>& dvy) {
    limit_slopes(psi, limited{u, dux, duy}, limited{v, dvx, dvy});
}

void bjlim(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
           cell_array<float>& dphidy) {
    limit_at_faces<face_bound::neighbours, face_bound::neighbours>(psi, limited{phi, dphidx, dphidy});
}
void bjlimvec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
              cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
              cell_array<float>& dvy) {
    limit_at_faces<face_bound::neighbours, face_bound::neighbours>(psi, limited{u, dux, duy},
                                                                   limited{v, dvx, dvy});
}

void lcdlim(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
            cell_array<float>& dphidy) {
    limit_at_faces<face_bound::across, face_bound::across_fixed>(psi, limited{phi, dphidx, dphidy});
}
void lcdlimvec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
               cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
               cell_array<float>& dvy) {
    limit_at_faces<face_bound::across, face_bound::across>(psi, limited{u, dux, duy}, limited{v, dvx, dvy});
}

void keep_in_range(const cell_array<float>& phi, float low, float high, cell_array<float>& dphidx,
                   cell_array<float>& dphidy) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float gx = dphidx(i), gy = dphidy(i);
        float rise = 0.0f, fall = 0.0f;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            const float to_middle = gx * grid.rx(k, i) + gy * grid.ry(k, i),
                        along_face = gx * grid.rpx(k, i) + gy * grid.rpy(k, i);
            rise = std::max({rise, to_middle, along_face});
            fall = std::max({fall, -to_middle, -along_face});
        }
        const float highest_rise = std::max(high - phi(i), 0.0f), deepest_fall = std::max(phi(i) - low, 0.0f);
        float factor = 1.0f;
        if (rise > highest_rise) factor = highest_rise / rise;
        if (fall > deepest_fall) factor = std::min(factor, deepest_fall / fall);
        dphidx(i) *= factor;
        dphidy(i) *= factor;
    }
}

void der_limit(const cell_array<float>& phi, int limiter, cell_array<float>& dphidx,
               cell_array<float>& dphidy) {
    const limiter_choice& choice = choice_of(limiter);
    if (choice.scalar) choice.scalar(choice.psi, phi, dphidx, dphidy);
}
void der_limit_vec(const cell_array<float>& u, const cell_array<float>& v, int limiter,
                   cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
                   cell_array<float>& dvy) {
    const limiter_choice& choice = choice_of(limiter);
    if (choice.vector) choice.vector(choice.psi, u, v, dux, duy, dvx, dvy);
}

}  // namespace kor
