// The linear weights of the flow grid's faces, and the values that cell fields take on them.
#include <algorithm>
#include <cmath>

#include "flow/flow_state.h"
#include "numerics/face_middle.h"
#include "numerics/interpolation.h"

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

float between_cells(float value, float phi1, float phi2) {
    return std::max(std::min(phi1, phi2), std::min(value, std::max(phi1, phi2)));
}

// A face seen from the cell that owns it.
struct owned_face {
    int i, k;   // the owner and its number of the face
    int n, kb;  // the neighbour and its
    float w;    // weight of the neighbour
    bool wet_i, wet_n;

    float mean(float value_i, float value_n) const { return (1.0f - w) * value_i + w * value_n; }
};

template <class F>
void for_owned_faces(int i, F f) {
    for (int j = 1; j <= grid.nfaceown(i); ++j) {
        const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i);
        f(owned_face{i, k, n, grid.cell_from_cell(k, i), face_interp_weight(k, i), flow.iwet(i) == 1,
                     flow.iwet(n) == 1});
    }
}

void cell2face(const cell_array<float>& phi, int option, face_array<float>& phik, const cell_array<float>* gx,
               const cell_array<float>* gy) {
    const auto store = [&](const owned_face& f, float value) {
        phik(f.k, f.i) = value;
        phik(f.kb, f.n) = value;
    };
    // Runs rule over all owned faces of active cells and stores what it returns.
    const auto fill = [&](auto rule) {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i)
            for_owned_faces(i, [&](const owned_face& f) { store(f, rule(f)); });
    };
    const auto linear = [&](const owned_face& f) { return f.mean(phi(f.i), phi(f.n)); };
    // The value on the wet side of a face between wet and dry; the mean between two dry cells.
    const auto one_sided = [&](const owned_face& f, float value_i, float value_n) {
        return f.wet_i ? value_i : f.wet_n ? value_n : 0.5f * (phi(f.i) + phi(f.n));
    };
    const auto carried = [&](int k, int i) {
        return phi(i) + (*gx)(i)*grid.rx(k, i) + (*gy)(i)*grid.ry(k, i);
    };
    const auto along_face = [&](int k, int i) { return (*gx)(i)*grid.rpx(k, i) + (*gy)(i)*grid.rpy(k, i); };
    const bool skewness = timing.skewness_correction && gy;

#pragma omp parallel
    {
        switch (option) {
            case face_linear:
                fill(linear);
                break;
            case face_from_wet:
                fill([&](const owned_face& f) {
                    return f.wet_i && f.wet_n ? linear(f) : one_sided(f, phi(f.i), phi(f.n));
                });
                break;
            case face_linear_active:
                fill([&](const owned_face& f) {
                    return f.wet_n || f.n <= grid.ncells ? linear(f) : phi(f.i);
                });
                break;
            case face_wet_only:
                fill([&](const owned_face& f) { return f.wet_i && f.wet_n ? linear(f) : 0.0f; });
                break;
            case face_reconstructed:
                fill([&](const owned_face& f) {
                    const float from_i = carried(f.k, f.i), from_n = carried(f.kb, f.n);
                    return f.wet_i && f.wet_n ? between_cells(f.mean(from_i, from_n), phi(f.i), phi(f.n))
                                              : one_sided(f, from_i, from_n);
                });
                break;
        }

        if (skewness) {
            // Where cell sizes change, the line between the centres misses the middle of the face.
#pragma omp for schedule(static)
            for (int m = 0; m < grid.njoint_cells; ++m)
                for_owned_faces(grid.joint_cells[m], [&](const owned_face& f) {
                    const auto& width = grid.fnx(f.k, f.i) != 0.0f ? grid.cell_dy : grid.cell_dx;
                    const auto shift = [&](int k, int i) {
                        return is_off_middle(width, k, i) ? along_face(k, i) : 0.0f;
                    };
                    const float value = phik(f.k, f.i) + f.mean(shift(f.k, f.i), shift(f.kb, f.n));
                    store(f, between_cells(value, phi(f.i), phi(f.n)));
                });
#pragma omp for schedule(static)
            for (int i = 1; i <= grid.ncells_mesh; ++i)
                for_owned_faces(i, [&](const owned_face& f) {
                    float value = phik(f.k, f.i);
                    // Linear values between wet and dry cells are face values already.
                    const bool two_sided = option == face_linear && f.n <= grid.ncells;
                    if ((f.wet_i && f.wet_n) || (two_sided && (f.wet_i || f.wet_n))) {
                        value += f.mean(along_face(f.k, f.i), along_face(f.kb, f.n));
                        value = between_cells(value, phi(f.i), phi(f.n));
                    } else if (f.wet_i) {
                        value += carried(f.k, f.i) - phi(f.i);
                    } else if (f.wet_n) {
                        value += carried(f.kb, f.n) - phi(f.n);
                    }
                    store(f, value);
                });
        }
    }
}

}  // namespace

void interp_face_weights() {
    face_interp_weight.alloc(grid.ncfacemax, grid.ncells_total);
    rectangular_weights(grid.simple_cells);
    rectangular_weights(grid.joint_cells);
    mesh_weights();
}

void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik) {
    cell2face(phi, option, phik, nullptr, nullptr);
}

void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik,
                           const cell_array<float>& dphidx, const cell_array<float>& dphidy) {
    cell2face(phi, option, phik, &dphidx, &dphidy);
}

}  // namespace kor
