// The linear weights of the flow grid's faces, and the values that cell fields take on them.
#include <algorithm>
#include <cmath>

#include "numerics/face_middle.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"

namespace kor {

face_array<float> face_interp_weight;

namespace {

// On rectangular cells the centre's distance to the face is half the cell's width across it.
void rectangular_weights(const std::vector<int>& cells) {
    for (int i : cells) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int n = grid.cell2cell(k, i), side = grid.face_dir(k, i);
            const auto& width = side == side_east || side == side_west ? grid.cell_dx : grid.cell_dy;
            face_interp_weight(k, i) = width(i) / (width(n) + width(i));
        }
    }
}

void mesh_weights() {
    const auto distance = [](int k, int i) { return std::hypot(grid.rnx(k, i), grid.rny(k, i)); };
    for (int i = 1; i <= grid.ncells_mesh; ++i) {
        for (int j = 1; j <= grid.nfaceown(i); ++j) {
            const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i), kb = grid.cell_from_cell(k, i);
            const float own = distance(k, i), w = own / (distance(kb, n) + own);
            face_interp_weight(k, i) = w;
            face_interp_weight(kb, n) = 1.0f - w;
        }
    }
}

// A face seen from the cell that owns it.
struct owned_face {
    int i, k;   // the owner and its number of the face
    int n, kb;  // the neighbour and its
    float w;    // weight of the neighbour
    bool wet_i, wet_n;

    bool is_wet() const { return wet_i && wet_n; }
    float mean(float value_i, float value_n) const { return (1.0f - w) * value_i + w * value_n; }
    float linear(const cell_array<float>& phi) const { return mean(phi(i), phi(n)); }
    // No more and no less than phi is in one of the two cells.
    float clipped(float value, const cell_array<float>& phi) const {
        return std::max(std::min(phi(i), phi(n)), std::min(value, std::max(phi(i), phi(n))));
    }
    // The value of the wet side of a face between wet and dry; the mean of phi between two dry cells.
    float one_sided(float value_i, float value_n, const cell_array<float>& phi) const {
        return wet_i ? value_i : wet_n ? value_n : 0.5f * (phi(i) + phi(n));
    }
};

// What the gradient of a field adds to its value in cell i on the way to face k.
struct cell_gradient {
    const cell_array<float>&dx, &dy;

    float along_face(int k, int i) const { return step_to_middle(k, i, dx, dy); }
    float to_middle(int k, int i) const {
        return dx(i) * grid.rnx(k, i) + dy(i) * grid.rny(k, i) + along_face(k, i);
    }
};

// Stores rule(face) for the faces that cell i owns, in the slots of both cells.
template <class Rule>
void set_owned_faces(int i, face_array<float>& phik, Rule rule) {
    for (int j = 1; j <= grid.nfaceown(i); ++j) {
        const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i), kb = grid.cell_from_cell(k, i);
        phik(k, i) = phik(kb, n) =
            rule(owned_face{i, k, n, kb, face_interp_weight(k, i), flow.iwet(i) == 1, flow.iwet(n) == 1});
    }
}

template <class Rule>
void set_all_faces(face_array<float>& phik, Rule rule) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) set_owned_faces(i, phik, rule);
}

float reconstructed(const owned_face& f, const cell_array<float>& phi, const cell_gradient& g) {
    const float from_i = phi(f.i) + g.to_middle(f.k, f.i), from_n = phi(f.n) + g.to_middle(f.kb, f.n);
    return f.is_wet() ? f.clipped(f.mean(from_i, from_n), phi) : f.one_sided(from_i, from_n, phi);
}

// Carries the values in phik to the middle of the faces where the line between the centres misses it.
void correct_skewed_faces(const cell_array<float>& phi, int option, const cell_gradient& g,
                          face_array<float>& phik) {
    const auto from_both_sides = [&](const owned_face& f) {
        return f.clipped(phik(f.k, f.i) + f.mean(g.along_face(f.k, f.i), g.along_face(f.kb, f.n)), phi);
    };
    if (grid.njoint_cells > 0) {
#pragma omp parallel for schedule(static)
        for (int m = 0; m < grid.njoint_cells; ++m)
            set_owned_faces(grid.joint_cells[m], phik, from_both_sides);
    }
    if (grid.ncells_mesh == 0) return;
    set_all_faces(phik, [&](const owned_face& f) {
        if (!f.wet_i && !f.wet_n) return phik(f.k, f.i);
        // Linear values between wet and dry cells stand at the face already.
        if (f.is_wet() || (option == face_linear && f.n <= grid.ncells)) return from_both_sides(f);
        return phik(f.k, f.i) + (f.wet_i ? g.to_middle(f.k, f.i) : g.to_middle(f.kb, f.n));
    });
}

}  // namespace

void interp_face_weights() {
    face_interp_weight.alloc(grid.ncfacemax, grid.ncells_total);
    rectangular_weights(grid.simple_cells);
    rectangular_weights(grid.joint_cells);
    mesh_weights();
}

void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik) {
    switch (option) {
        case face_linear:
            set_all_faces(phik, [&](const owned_face& f) { return f.linear(phi); });
            break;
        case face_from_wet:
            set_all_faces(phik, [&](const owned_face& f) {
                return f.is_wet() ? f.linear(phi) : f.one_sided(phi(f.i), phi(f.n), phi);
            });
            break;
        case face_linear_active:
            set_all_faces(phik, [&](const owned_face& f) {
                return f.wet_n || f.n <= grid.ncells ? f.linear(phi) : phi(f.i);
            });
            break;
        case face_wet_only:
            set_all_faces(phik, [&](const owned_face& f) { return f.is_wet() ? f.linear(phi) : 0.0f; });
            break;
    }
}

void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik,
                           const cell_array<float>& dphidx, const cell_array<float>& dphidy) {
    const cell_gradient g{dphidx, dphidy};
    if (option == face_reconstructed) {  // leads to the middle by itself
        set_all_faces(phik, [&](const owned_face& f) { return reconstructed(f, phi, g); });
        return;
    }
    interp_scal_cell2face(phi, option, phik);
    if (timing.skewness_correction) correct_skewed_faces(phi, option, g, phik);
}

}  // namespace kor
