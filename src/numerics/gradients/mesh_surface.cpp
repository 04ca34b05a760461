#include "numerics/gradients/mesh_surface.h"

#include <algorithm>
#include <tuple>

#include "numerics/face_middle.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"
#include "state/overfalls.h"

namespace kor {

namespace {

struct plane_weight {
    float x = 0.0f, y = 0.0f;

    float dot(const cell_vectors& v, int i) const { return x * v.x(i) + y * v.y(i); }
};

// The slope of cell i is the sum, over its faces k, of
//     across(k, i) times the rise of phi to the neighbour n behind the face
//     and, over the faces l of n, beyond(l, k, i) times the rise from n to the cell behind them.
// Its neighbours alone would be too few: the two of a triangle at a wall often lie nearly on one line with
// it, and a plane through them turns the least unevenness of the surface into a steep slope and a jet.
array2<plane_weight> across;
array3<plane_weight> beyond;       // 0 for cell i itself
array2<int> crosses;               // (k, i), 0 or 1
array2<float> responses;           // (k, i), of the gradient of cell i to a rise across its face k
array2<float> partings;            // (k, i), of the plane of cell i from its neighbours' by such a rise
cell_array<bool> structure_cells;  // empty without any
bool is_structure(int i) { return i <= structure_cells.extent() && structure_cells(i); }

void fit_arrays_to_grid() {
    const int faces = grid.ncfacemax, cells = grid.ncells_total;
    if (crosses.extent(1) == faces && crosses.extent(2) == cells) return;
    crosses.alloc(faces, cells);
    across.alloc(faces, cells);
    beyond.alloc(faces, faces, cells);
    responses.alloc(faces, cells);
    partings.alloc(faces, cells);
}

void find_crossed_faces() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int n = grid.cell2cell(k, i);
            crosses(k, i) = flow.iwet(i) != 0 && flow.iwet(n) != 0 && !is_overfall(k, i) &&
                            (n > grid.ncells || is_structure(i) == is_structure(n));
        }
    for (const auto& boundary : bnd.flux)
        for (int j = 1; j <= boundary.ncells; ++j) crosses(boundary.faces(j), boundary.cells(j)) = 0;
}

// Calls f(m, weight) for each cell m that the plane of cell i is fitted to.
template <class F>
void for_cells_of_plane(int i, F f) {
    for (int k = 1; k <= grid.ncface(i); ++k) {
        if (crosses(k, i) == 0) continue;
        const int n = grid.cell2cell(k, i);
        f(n, across(k, i));
        if (n > grid.ncells) continue;
        for (int l = 1; l <= grid.ncface(n); ++l)
            if (const int m = grid.cell2cell(l, n); crosses(l, n) != 0 && m != i) f(m, beyond(l, k, i));
    }
}

// Least squares of the slopes towards the cells around.
void fit_plane(int i) {
    for (int k = 1; k <= grid.ncfacemax; ++k) {
        across(k, i) = {};
        for (int l = 1; l <= grid.ncfacemax; ++l) beyond(l, k, i) = {};
    }
    float xx = 0.0f, xy = 0.0f, yy = 0.0f;
    for_cells_of_plane(i, [&](int m, plane_weight& weight) {
        const float x = grid.xrel(m) - grid.xrel(i), y = grid.yrel(m) - grid.yrel(i), r2 = x * x + y * y;
        weight = {x / r2, y / r2};
        xx += x * x / r2;
        xy += x * y / r2;
        yy += y * y / r2;
    });
    // Determinant over the trace squared: 0.25 for cells all around, 0.05 for two that lie 27 degrees off a
    // line. What cells on one line leave open, the slope across that line, is taken as 0.
    const float det = xx * yy - xy * xy, trace = xx + yy;
    if (det > 0.05f * trace * trace) {
        xx /= det, xy /= det, yy /= det;
    } else {
        xx = yy = 1.0f / std::max(trace, 1.0f);  // each cell adds 1 to the trace
        xy = 0.0f;
    }
    for_cells_of_plane(i, [&](int, plane_weight& weight) {
        weight = {yy * weight.x - xy * weight.y, xx * weight.y - xy * weight.x};
    });
    // The way to the farther cells leads across the neighbour.
    for (int k = 1; k <= grid.ncfacemax; ++k)
        for (int l = 1; l <= grid.ncfacemax; ++l) {
            across(k, i).x += beyond(l, k, i).x;
            across(k, i).y += beyond(l, k, i).y;
        }
}

// A rise across face k changes the level on it, and by way of the cell's plane those on all its faces.
float find_response(int k, int i) {
    const plane_weight& slope = across(k, i);
    float x = face_interp_weight(k, i) * grid.dsx(k, i), y = face_interp_weight(k, i) * grid.dsy(k, i);
    for (int l = 1, faces = grid.ncface(i); l <= faces; ++l) {
        const float share = grid.cell2cell(l, i) > grid.ncells ? 1.0f : 1.0f - face_interp_weight(l, i);
        const float rise = crosses(l, i) != 0 ? share * (slope.x * grid.rpx(l, i) + slope.y * grid.rpy(l, i))
                                              : slope.x * grid.rx(l, i) + slope.y * grid.ry(l, i);
        x += rise * grid.dsx(l, i);
        y += rise * grid.dsy(l, i);
    }
    return (x * x + y * y) / grid.areap(i);
}

// The same rise tilts the cell's plane, which then parts from those of its neighbours in the middles of their
// faces. The two cells at face k share the rise itself.
float find_parting(int k, int i) {
    const plane_weight& slope = across(k, i);
    float sum = 0.0f;
    for (int l = 1, faces = grid.ncface(i); l <= faces; ++l) {
        if (crosses(l, i) == 0 || grid.cell2cell(l, i) > grid.ncells) continue;
        const float parted = slope.x * grid.rx(l, i) + slope.y * grid.ry(l, i) - (l == k ? 0.5f : 0.0f);
        sum += parted * parted * grid.dsxy(l, i);
    }
    return sum;
}

// Of the two cells at face k, in proportion to the plain difference of their levels
float of_both_cells(const array2<float>& values, int k, int i) {
    return (values(k, i) + values(grid.cell_from_cell(k, i), grid.cell2cell(k, i))) / grid.dsxy(k, i);
}

}  // namespace

void mesh_planes_end_at(const cell_array<bool>& is_structure) { structure_cells = is_structure; }

void mesh_planes_update() {
    fit_arrays_to_grid();
    find_crossed_faces();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        fit_plane(i);
        for (int k = 1; k <= grid.ncface(i); ++k) {
            responses(k, i) = find_response(k, i);
            partings(k, i) = find_parting(k, i);
        }
    }
}

bool mesh_plane_crosses(int k, int i) { return crosses(k, i) != 0; }

float mesh_face_response(int k, int i) { return of_both_cells(responses, k, i); }

float mesh_planes_parting(int k, int i) { return of_both_cells(partings, k, i); }

namespace {

// LCD and LCDV hold a plane to each neighbour alone, and so every plane at a wall flat: the dummy cell has
// the level of its cell. The fluxes live on the planes, and steps would not converge.
int surface_limiter() {
    switch (der.der_limiter) {
        case limiter_lcd:
            return limiter_bj;
        case limiter_lcdv:
            return limiter_bjv;
        default:
            return der.der_limiter;
    }
}

}  // namespace

void mesh_slopes(const cell_array<float>& phi, cell_vectors& slopes) {
    slopes.fit_to_grid();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float x = 0.0f, y = 0.0f;
        const auto add = [&](const plane_weight& weight, float rise) {
            x += weight.x * rise;
            y += weight.y * rise;
        };
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            if (crosses(k, i) == 0) continue;
            const int n = grid.cell2cell(k, i);
            add(across(k, i), phi(n) - phi(i));
            if (n > grid.ncells) continue;
            for (int l = 1, others = grid.ncface(n); l <= others; ++l)
                add(beyond(l, k, i), phi(grid.cell2cell(l, n)) - phi(n));
        }
        slopes.x(i) = x;
        slopes.y(i) = y;
    }
    if (der.der_limiter > 0) der_limit(phi, surface_limiter(), slopes.x, slopes.y);
}

namespace {

// The part of the cells on this side of the face: cell i, and its other neighbours, whose planes reach the
// cell behind the face by way of cell i.
float transposed_from(const cell_vectors& moments, int k, int i) {
    float sum = across(k, i).dot(moments, i);
    for (int l = 1, faces = grid.ncface(i); l <= faces; ++l)
        if (const int m = grid.cell2cell(l, i); l != k && m <= grid.ncells)
            sum += beyond(k, grid.cell_from_cell(l, i), m).dot(moments, m);
    return sum;
}

}  // namespace

float mesh_slopes_transposed(const cell_vectors& moments, int k, int i) {
    if (crosses(k, i) == 0) return 0.0f;
    const int n = grid.cell2cell(k, i);
    const float other_side = n > grid.ncells ? 0.0f : transposed_from(moments, grid.cell_from_cell(k, i), n);
    return transposed_from(moments, k, i) - other_side;
}

void mesh_surface_on_faces(const cell_array<float>& phi, face_array<float>& phik) {
    if (!timing.skewness_correction) return interp_scal_cell2face(phi, face_from_wet, phik);

    static cell_vectors slopes;
    mesh_slopes(phi, slopes);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for (int j = 1, faces = grid.nfaceown(i); j <= faces; ++j) {
            const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i), b = grid.cell_from_cell(k, i);
            const bool wet = flow.iwet(i) != 0, wet_n = flow.iwet(n) != 0;
            float value = 0.5f * (phi(i) + phi(n));  // between dry cells
            if (crosses(k, i) != 0 || (wet && wet_n && n <= grid.ncells)) {
                // A dummy cell is the mirror image of its cell: the same slope along the face.
                const float w = face_interp_weight(k, i), own = step_to_middle(k, i, slopes.x, slopes.y);
                const float other = n > grid.ncells ? own : step_to_middle(b, n, slopes.x, slopes.y);
                value = phi(i) + own + w * (phi(n) - phi(i) + other - own);
            } else if (wet) {
                value = phi(i) + slopes.to_middle(k, i);
            } else if (wet_n) {
                value = phi(n) + slopes.to_middle(b, n);
            }
            phik(k, i) = phik(b, n) = value;
        }
}

void mesh_surface_gradient(const cell_array<float>& phi, cell_array<float>& dphidx,
                           cell_array<float>& dphidy) {
    static face_array<float> phik;
    if (phik.extent(1) != grid.ncfacemax || phik.extent(2) != grid.ncells_total)
        phik.alloc(grid.ncfacemax, grid.ncells_total);
    mesh_surface_on_faces(phi, phik);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) std::tie(dphidx(i), dphidy(i)) = der_grad_from_faces(i, phi, phik);
}

}  // namespace kor
