// The fields that follow from velocities and levels: gradients, face values and face fluxes.
#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "boundary/boundary.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "numerics/gradients/derivatives.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Dry neighbours say nothing of the slope of the water, and neither does a dummy cell that repeats the level
// of cell i, as behind a given discharge.
bool shows_slope(int i, int n) { return flow.iwet(n) != 0 && (n <= grid.ncells || flow.p(n) != flow.p(i)); }

// At the edge of a rubble mound, the only structure with faces on a mesh, the slope changes abruptly.
bool is_mound_edge(int i, int n) { return n <= grid.ncells && struct_has_cell(i) != struct_has_cell(n); }

template <class Test>
bool any_neighbour(int i, Test test) {
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (test(grid.cell2cell(k, i))) return true;
    return false;
}

template <class F>
void for_neighbours_on_same_slope(int i, F f) {
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (const int n = grid.cell2cell(k, i); shows_slope(i, n) && !is_mound_edge(i, n)) f(n);
}

// The plane through the level of one cell that fits those of others best, by least squares of the slopes
// towards them.
class level_plane {
  public:
    explicit level_plane(int i) : i_(i) {}

    void add(int n) {
        const float x = grid.xrel(n) - grid.xrel(i_), y = grid.yrel(n) - grid.yrel(i_);
        const float weight = 1.0f / (x * x + y * y), rise = flow.p(n) - flow.p(i_);
        xx_ += weight * x * x;
        xy_ += weight * x * y;
        yy_ += weight * y * y;
        cx_ += weight * x * rise;
        cy_ += weight * y * rise;
    }

    // What cells on one line leave open, the slope across that line, is taken as 0.
    std::pair<float, float> gradient() const {
        const float det = xx_ * yy_ - xy_ * xy_, trace = xx_ + yy_;
        if (det > least_spread * trace * trace)
            return {(yy_ * cx_ - xy_ * cy_) / det, (xx_ * cy_ - xy_ * cx_) / det};
        const float cells = std::max(trace, 1.0f);  // each adds 1 to the trace
        return {cx_ / cells, cy_ / cells};
    }

  private:
    // Determinant over the trace squared: 0.25 for cells all around, this for two that lie 27 degrees off a
    // line.
    static constexpr float least_spread = 0.05f;

    int i_;
    float xx_ = 0.0f, xy_ = 0.0f, yy_ = 0.0f, cx_ = 0.0f, cy_ = 0.0f;
};

// On a mesh the level on a face towards a neighbour that shows no slope is carried there with the cell's last
// gradient, which the sum over the faces then only gives back: a triangle between two walls would keep a
// slope, and a current, that the water no longer has. Such a cell takes the slope of a plane through the
// other neighbours and theirs. Its own are too few: the two of a triangle at a wall often lie nearly on one
// line with it, and a plane through them turns the least unevenness of the level into a steep slope and a
// jet.
void find_shore_gradient(int i) {
    level_plane plane(i);
    for_neighbours_on_same_slope(i, [&](int n) {
        plane.add(n);
        for_neighbours_on_same_slope(n, [&](int beyond) {
            if (beyond != i) plane.add(beyond);
        });
    });
    std::tie(flow.dpx(i), flow.dpy(i)) = plane.gradient();
}

// Where every face has a level, as at a boundary of given level, the sum over the faces is better: in the
// plane that level counts for too little to steady the water that flows in. A cell at a mound's edge keeps
// the sum too, in which struct_flux exchanges the level of the edge.
bool needs_shore_gradient(int i) {
    return flow.iwet(i) != 0 && any_neighbour(i, [i](int n) { return !shows_slope(i, n); }) &&
           !any_neighbour(i, [i](int n) { return is_mound_edge(i, n); });
}

// Face depths, and the pressure gradient by the Green-Gauss rule. The cell's own value is taken off first:
// its part of the sum is zero but for rounding, which would push still water.
void use_face_pressures() {
    const bool skewed_shore = grid.ncells_mesh > 0 && timing.skewness_correction;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float p = flow.p(i);
        float dpx = 0.0f, dpy = 0.0f;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            const float pk = flow.pk(k, i);
            flow.hk(k, i) = std::max(flow.min_depth, pk * gravinv - grid.zbk(k, i));
            dpx += grid.dsx(k, i) * (pk - p);
            dpy += grid.dsy(k, i) * (pk - p);
        }
        flow.dpx(i) = dpx / grid.areap(i);
        flow.dpy(i) = dpy / grid.areap(i);
        if (skewed_shore && needs_shore_gradient(i)) find_shore_gradient(i);
    }
}

void find_velocity_gradients() {
    der_gradvec_eval(der_stencil_wet, der.der_limiter, flow.u, flow.v, flow.dux, flow.duy, flow.dvx,
                     flow.dvy);
}

}  // namespace

void flow_grad_interp() {
    find_velocity_gradients();
    if (der.der_limiter > 0) der_limit(flow.p, der.der_limiter, flow.dpx, flow.dpy);
    interp_scal_cell2face(flow.p, face_from_wet, flow.pk, flow.dpx, flow.dpy);
    use_face_pressures();
}

void flow_grad_restart() {
    find_velocity_gradients();
    interp_scal_cell2face(flow.p, face_from_wet, flow.pk);
    use_face_pressures();
}

void flow_convflux() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for_owned_faces(i, [](const flow_face& f) { f.set_flux(f.is_wet() ? f.convected_flux() : 0.0f); });
    flux_bnd_update();
}

}  // namespace kor
