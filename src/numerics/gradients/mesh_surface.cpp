#include "numerics/gradients/mesh_surface.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Dry neighbours say nothing of the slope of the water, and neither does a dummy cell that repeats the level
// of cell i, as behind a given discharge. The air pressure follows the water in this: else the two would not
// balance.
bool shows_slope(int i, int n) { return flow.iwet(n) != 0 && (n <= grid.ncells || flow.p(n) != flow.p(i)); }

template <class F>
void for_neighbours_on_surface(int i, surface_test is_one_surface, F f) {
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (const int n = grid.cell2cell(k, i); shows_slope(i, n) && is_one_surface(i, n)) f(n);
}

// The plane through the value of one cell that fits those of others best, by least squares of the slopes
// towards them.
class fitted_plane {
  public:
    fitted_plane(const cell_array<float>& phi, int i) : phi_(phi), i_(i) {}

    void add(int n) {
        const float x = grid.xrel(n) - grid.xrel(i_), y = grid.yrel(n) - grid.yrel(i_);
        const float weight = 1.0f / (x * x + y * y), rise = phi_(n) - phi_(i_);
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

    const cell_array<float>& phi_;
    int i_;
    float xx_ = 0.0f, xy_ = 0.0f, yy_ = 0.0f, cx_ = 0.0f, cy_ = 0.0f;
};

// A wet cell takes the plane through its neighbours and theirs. Its own are too few: the two of a triangle at
// a wall often lie nearly on one line with it, and a plane through them turns the least unevenness of the
// surface into a steep slope and a jet.
void fit_planes(const cell_array<float>& phi, surface_test is_one_surface, cell_array<float>& slope_x,
                cell_array<float>& slope_y) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        slope_x(i) = slope_y(i) = 0.0f;
        if (flow.iwet(i) == 0) continue;
        fitted_plane plane(phi, i);
        for_neighbours_on_surface(i, is_one_surface, [&](int n) {
            plane.add(n);
            for_neighbours_on_surface(n, is_one_surface, [&](int beyond) {
                if (beyond != i) plane.add(beyond);
            });
        });
        std::tie(slope_x(i), slope_y(i)) = plane.gradient();
    }
}

// Work arrays, kept between calls: the time step allocates nothing.
void fit_to_grid(cell_array<float>& values) {
    if (values.extent() != grid.ncells_total) values.alloc(grid.ncells_total);
}

}  // namespace

void mesh_surface_on_faces(const cell_array<float>& phi, surface_test is_one_surface,
                           face_array<float>& phik) {
    if (!timing.skewness_correction) return interp_scal_cell2face(phi, face_from_wet, phik);

    static cell_array<float> slope_x, slope_y;
    fit_to_grid(slope_x);
    fit_to_grid(slope_y);
    fit_planes(phi, is_one_surface, slope_x, slope_y);
    if (der.der_limiter > 0) der_limit(phi, der.der_limiter, slope_x, slope_y);

    // The plane of cell i in the middle of its face k, and at the centre's distance along the face from
    // there.
    const auto at_middle = [&](int k, int i) {
        return phi(i) + slope_x(i) * grid.rx(k, i) + slope_y(i) * grid.ry(k, i);
    };
    const auto beside_middle = [&](int k, int i) {
        return phi(i) + slope_x(i) * grid.rpx(k, i) + slope_y(i) * grid.rpy(k, i);
    };
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for (int j = 1, faces = grid.nfaceown(i); j <= faces; ++j) {
            const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i), b = grid.cell_from_cell(k, i);
            const float w = face_interp_weight(k, i);
            float value = 0.5f * (phi(i) + phi(n));  // between dry cells
            if (flow.iwet(i) == 0) {
                if (flow.iwet(n) != 0) value = at_middle(b, n);
            } else if (!shows_slope(i, n)) {
                value = at_middle(k, i);
            } else if (n > grid.ncells) {  // the mirror image of cell i, with a level of its own
                value = beside_middle(k, i) + w * (phi(n) - phi(i));
            } else {
                value = (1.0f - w) * beside_middle(k, i) + w * beside_middle(b, n);
            }
            phik(k, i) = phik(b, n) = value;
        }
}

void mesh_surface_gradient(const cell_array<float>& phi, cell_array<float>& dphidx,
                           cell_array<float>& dphidy) {
    static face_array<float> phik;
    if (phik.extent(2) != grid.ncells_total || phik.extent(1) != grid.ncfacemax)
        phik.alloc(grid.ncfacemax, grid.ncells_total);
    mesh_surface_on_faces(
        phi, [](int, int) { return true; }, phik);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) std::tie(dphidx(i), dphidy(i)) = der_grad_from_faces(i, phi, phik);
}

}  // namespace kor
