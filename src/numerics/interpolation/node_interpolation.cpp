// Between the cells of a mesh, on which the model computes, and its nodes, on which datasets hold their
// values.
#include <cmath>

#include "numerics/interpolation/interpolation.h"
#include "state/written_cells.h"

namespace kor {

array2<float> node_weight;

namespace {

constexpr float missing = -999.0f;

// Calls f(k, c) for the active cells c = node2cell(k, n) around node n.
template <class F>
void for_active_cells(int n, F f) {
    for (int k = 1; k <= grid.nncell(n); ++k)
        if (grid.node2cell(k, n) <= grid.ncells) f(k, grid.node2cell(k, n));
}

// Fills the weights from share(n, c) of each cell around a node. Those of a node without active cells stay 0.
template <class F>
void fill_node_weights(array2<float>& weight, F share) {
    weight.alloc(grid.nnodecells_max, grid.nnodes);
    for (int n = 1; n <= grid.nnodes; ++n) {
        double sum = 0;
        for_active_cells(n, [&](int k, int c) { sum += weight(k, n) = float(share(n, c)); });
        for_active_cells(n, [&](int k, int) { weight(k, n) = float(weight(k, n) / sum); });
    }
}

// One or two components at a time: component(d, c) is component d of cell c.
template <int Components, class F>
void cell2node(F component, std::span<float> node_values, int mode) {
    for (int n = 1; n <= grid.nnodes; ++n) {
        double sum[Components] = {}, total = 0;
        for_active_cells(n, [&](int k, int c) {
            if (!is_written(c, mode)) return;
            if (component(0, c) == missing) return;  // as is the level of a cell that has just run empty
            total += node_weight(k, n);
            for (int d = 0; d < Components; ++d) sum[d] += double(node_weight(k, n)) * component(d, c);
        });
        for (int d = 0; d < Components; ++d)
            node_values[std::size_t(Components) * (n - 1) + d] =
                total > 1e-5 ? float(sum[d] / total) : missing;
    }
}

template <int Components, class F>
void node2cell(std::span<const float> node_values, F component) {
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int d = 0; d < Components; ++d) {
            double sum = 0;
            int count = 0;
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const float value = node_values[std::size_t(Components) * (grid.cell2node(k, i) - 1) + d];
                if (value == missing) continue;
                sum += value;
                ++count;
            }
            component(d, i) = count > 0 ? float(sum / count) : missing;
        }
    }
}

// From the centre of a cell to a node.
double node_dx(int n, int c) { return grid.xnode(n) - grid.xrel0 - grid.xrel(c); }
double node_dy(int n, int c) { return grid.ynode(n) - grid.yrel0 - grid.yrel(c); }

}  // namespace

void node_weights_init() {
    interp_face_weights();
    if (grid.ncells_mesh > 0) interp_node_weights();
}

// Small cells count more.
void interp_node_weights() {
    fill_node_weights(node_weight, [](int, int c) { return 1.0f / grid.areap(c); });
}

void interp_idw_node_dist(float power, array2<float>& weight) {
    fill_node_weights(weight, [&](int n, int c) {
        return std::pow(std::max(std::hypot(node_dx(n, c), node_dy(n, c)), 1e-6), -power);
    });
}

void interp_moment_node(array2<float>& weight) {
    array1<double> lambda(grid.nnodes);
    for (int n = 1; n <= grid.nnodes; ++n) {
        double rx = 0, ry = 0, ixx = 0, iyy = 0, ixy = 0;
        for_active_cells(n, [&](int, int c) {
            rx += node_dx(n, c);
            ry += node_dy(n, c);
            ixx += node_dx(n, c) * node_dx(n, c);
            iyy += node_dy(n, c) * node_dy(n, c);
            ixy += node_dx(n, c) * node_dy(n, c);
        });
        const double determinant = ixx * iyy - ixy * ixy;
        if (determinant > 1e-10 * ixx * iyy) lambda(n) = ixy * (ry - rx) / determinant;
    }
    fill_node_weights(weight,
                      [&](int n, int c) { return 1.0 + lambda(n) * (node_dx(n, c) - node_dy(n, c)); });
}

void interp_cell2node_scal(const cell_array<float>& phi, std::span<float> phinode, int mode) {
    cell2node<1>([&](int, int c) { return phi(c); }, phinode, mode);
}

void interp_cell2node_vec(const cell_array<float>& u, const cell_array<float>& v, std::span<float> uvnode,
                          int mode) {
    cell2node<2>([&](int d, int c) { return d == 0 ? u(c) : v(c); }, uvnode, mode);
}

void interp_node2cell_scal(std::span<const float> phinode, cell_array<float>& phi) {
    node2cell<1>(phinode, [&](int, int i) -> float& { return phi(i); });
}

void interp_node2cell_vec(std::span<const float> uvnode, cell_array<float>& u, cell_array<float>& v) {
    node2cell<2>(uvnode, [&](int d, int i) -> float& { return d == 0 ? u(i) : v(i); });
}

void interp_node2face_scal(std::span<const float> phinode, face_array<float>& phik) {
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int next = k < grid.ncface(i) ? k + 1 : 1;
            phik(k, i) = 0.5f * (phinode[grid.cell2node(k, i) - 1] + phinode[grid.cell2node(next, i) - 1]);
        }
    }
}

double cos_taper(double d, double L) {
    if (L <= 0) return 0;
    return 0.5 + 0.5 * std::cos(M_PI * std::min(d, L) / L);
}

}  // namespace kor
