// Builds gradient stencils by finite differences, by the Green-Gauss rule with its correction for skewed
// faces, and by weighted least squares. All of them first fill a work list, entry 0 the cell itself and the
// others its neighbours in order, and then pack the entries that carry a weight.
#include "numerics/gradients/gradient_stencils.h"

#include <cmath>
#include <sstream>
#include <utility>
#include <vector>

#include "base/messages.h"
#include "numerics/face_middle.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

constexpr float smallest_weight = 1e-8f;  // 1/m
constexpr float sum_tolerance = 1e-5f;

// One cell's full stencil before packing.
struct work_stencil {
    void restart(int i) {
        std::fill(cell.begin(), cell.end(), i);
        std::fill(wx.begin(), wx.end(), 0.0f);
        std::fill(wy.begin(), wy.end(), 0.0f);
    }
    std::vector<int> cell;
    std::vector<float> wx, wy;
};

// Kept between calls: stencils are rebuilt within time steps, which allocate nothing.
work_stencil& work_stencil_of(int entries) {
    static work_stencil work;
    work.cell.resize(entries);
    work.wx.resize(entries);
    work.wy.resize(entries);
    return work;
}

// Appends the entries that carry a weight to column i of a stencil and returns their number.
int pack(const std::vector<int>& cell, const std::vector<float>& weight, int i, array2<int>& cells,
         array2<float>& weights) {
    int n = 0;
    for (std::size_t k = 0; k < cell.size(); ++k) {
        if (std::abs(weight[k]) <= smallest_weight) continue;
        ++n;
        cells(n, i) = cell[k];
        weights(n, i) = weight[k];
    }
    return n;
}

void der_stencil_pack(const work_stencil& work, int i, der_stencil& stencil) {
    stencil.ngx(i) = pack(work.cell, work.wx, i, stencil.igx, stencil.wgx);
    stencil.ngy(i) = pack(work.cell, work.wy, i, stencil.igy, stencil.wgy);
}

// A dry cell of a stencil record that follows wetting and drying has no gradient.
bool cell_is_out(const der_stencil& stencil, int i) { return stencil.iwetdry == 1 && flow.iwet(i) == 0; }
bool neighbour_counts(const der_stencil& stencil, int j) { return stencil.iwetdry == 0 || flow.iwet(j) == 1; }

float weight_sum(const std::vector<float>& weights) {
    float sum = 0.0f;
    for (float w : weights) sum += w;
    return sum;
}
float largest_weight(const std::vector<float>& weights) {
    float largest = 0.0f;
    for (float w : weights) largest = std::max(largest, std::abs(w));
    return largest;
}

// A constant field has no gradient.
bool sums_to_zero(const std::vector<float>& weights) {
    return !(std::abs(weight_sum(weights)) > sum_tolerance * largest_weight(weights));
}

std::string numbers(std::string line, std::span<const float> values) {
    std::ostringstream text;
    for (float value : values) text << ' ' << value;
    return line + text.str();
}
std::string sums(std::string line, const work_stencil& work) {
    const float values[] = {weight_sum(work.wx), weight_sum(work.wy)};
    return numbers(std::move(line), values);
}

[[noreturn]] void weights_error(message_lines lines) {
    lines.insert(lines.begin(), "Problem calculating gradient coefficients");
    diag_print_error(lines);
}

// The faces of cell i leave a gap. On a telescoping grid that is most often half a side that nothing covers.
[[noreturn]] void open_cell_error(int i, const work_stencil& work) {
    message_lines lines = {sums(std::to_string(grid_input_number(i)), work), numbers("wcxt: ", work.wx),
                           numbers("wcyt: ", work.wy)};
    if (grid.grid_type == grid_telescoping)
        lines.push_back(
            "  If cell " + std::to_string(grid_input_number(i)) +
            " borders a half-size cell whose twin is missing, list the twin as land (depth -999)");
    weights_error(std::move(lines));
}

// The derivative along one axis from the neighbours ahead and behind: central where both count, one-sided
// where one does.
void finite_difference(float ahead, float behind, bool ahead_counts, bool behind_counts, float& w_cell,
                       float& w_ahead, float& w_behind) {
    if (ahead_counts && behind_counts) {
        w_ahead = behind / (ahead * (ahead + behind));
        w_behind = -ahead / (behind * (ahead + behind));
        w_cell = -(w_ahead + w_behind);
    } else if (ahead_counts) {
        w_ahead = 1.0f / ahead;
        w_cell = -w_ahead;
    } else if (behind_counts) {
        w_cell = 1.0f / behind;
        w_behind = -w_cell;
    }
}

}  // namespace

void der_coef_cbfd(der_stencil& stencil, std::span<const int> cells) {
    if (grid.nsimple_cells != grid.ncells)
        diag_print_error("Cannot use CBFD scheme for Telescoping or Unstructured Grids");
    const auto& x = grid.xrel;
    const auto& y = grid.yrel;
    work_stencil& work = work_stencil_of(5);
    for (int i : cells) {
        stencil.ngx(i) = stencil.ngy(i) = 0;
        if (cell_is_out(stencil, i)) continue;
        work.restart(i);
        bool counts[5];
        for (int k = 1; k <= 4; ++k) {
            work.cell[k] = grid.cell2cell(k, i);
            counts[k] = neighbour_counts(stencil, work.cell[k]);
        }
        const int north = work.cell[side_north], east = work.cell[side_east];
        const int south = work.cell[side_south], west = work.cell[side_west];
        finite_difference(x(east) - x(i), x(i) - x(west), counts[side_east], counts[side_west], work.wx[0],
                          work.wx[side_east], work.wx[side_west]);
        finite_difference(y(north) - y(i), y(i) - y(south), counts[side_north], counts[side_south],
                          work.wy[0], work.wy[side_north], work.wy[side_south]);
        if (!sums_to_zero(work.wx) || !sums_to_zero(work.wy))
            weights_error({"Cell: " + std::to_string(grid_input_number(i)), sums("sumwx,sumwy: ", work),
                           numbers("wcxt(0:ncface(i)):", work.wx), numbers("wcyt(0:ncface(i)):", work.wy)});
        der_stencil_pack(work, i, stencil);
    }
}

// The gradient is the sum of face value times face normal over the cell's area. A face towards a dry cell
// takes the cell's own value.
void der_coef_gg(der_stencil& stencil, std::span<const int> cells) {
    work_stencil& work = work_stencil_of(grid.ncfacemax + 1);
    for (int i : cells) {
        stencil.ngx(i) = stencil.ngy(i) = 0;
        if (cell_is_out(stencil, i)) continue;
        work.restart(i);
        const float area = grid.areap(i);
        float scale = 1.0f;
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int j = work.cell[k] = grid.cell2cell(k, i);
            const float w = neighbour_counts(stencil, j) ? face_interp_weight(k, i) : 0.0f;
            work.wx[0] += grid.dsx(k, i) * (1.0f - w);
            work.wy[0] += grid.dsy(k, i) * (1.0f - w);
            work.wx[k] = grid.dsx(k, i) * w / area;
            work.wy[k] = grid.dsy(k, i) * w / area;
            scale = std::max(scale, grid.ds(k, i) / area);
        }
        work.wx[0] /= area;
        work.wy[0] /= area;
        // The normals of a closed cell add up to zero, but for rounding, which grows as cells get small.
        const float tolerance = sum_tolerance * scale;
        if (std::abs(weight_sum(work.wx)) > tolerance || std::abs(weight_sum(work.wy)) > tolerance)
            open_cell_error(i, work);
        der_stencil_pack(work, i, stencil);
    }
}

namespace {

// On a mesh both components of the offset matter, at every face, and each cell has an entry for itself.
void mesh_correction(der_stencil& stencil, int i) {
    // Entry n gains the share of the face value that cell c carries along its face kc, which is face k of i.
    const auto add = [&](int n, int k, float share, int kc, int c) {
        const float sx = share * grid.dsx(k, i) / grid.areap(i), sy = share * grid.dsy(k, i) / grid.areap(i);
        stencil.wrxx(n, i) += sx * grid.rpx(kc, c);
        stencil.wrxy(n, i) += sx * grid.rpy(kc, c);
        stencil.wryx(n, i) += sy * grid.rpx(kc, c);
        stencil.wryy(n, i) += sy * grid.rpy(kc, c);
    };
    const auto append = [&](int c) {
        const int n = stencil.nry(i) = ++stencil.nrx(i);
        stencil.irx(n, i) = stencil.iry(n, i) = c;
        stencil.wrxx(n, i) = stencil.wrxy(n, i) = stencil.wryx(n, i) = stencil.wryy(n, i) = 0.0f;
        return n;
    };
    const int own = append(i);
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int j = grid.cell2cell(k, i);
        // With boundary faces corrected too, repeated evaluations can diverge on long, skewed triangles.
        if (j > grid.ncells || !neighbour_counts(stencil, j)) continue;
        const float w = face_interp_weight(k, i);
        add(own, k, 1.0f - w, k, i);
        add(append(j), k, w, grid.cell_from_cell(k, i), j);
    }
}

// On a telescoping grid the offsets run along the faces, so each derivative is corrected by the other one.
// sides: the two of the direction; width, ds and rp: of the cells along the faces, the face vectors'
// components across them, and the offsets.
void telescoping_correction(const der_stencil& stencil, int i, std::pair<int, int> sides,
                            const cell_array<float>& width, const face_array<float>& ds,
                            const face_array<float>& rp, std::vector<int>& cell, std::vector<float>& weight) {
    std::fill(cell.begin(), cell.end(), i);
    std::fill(weight.begin(), weight.end(), 0.0f);
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int side = grid.face_dir(k, i), j = grid.cell2cell(k, i);
        if ((side != sides.first && side != sides.second) || !neighbour_counts(stencil, j) ||
            std::abs(width(i) / width(j) - 1.0f) < 0.1f)
            continue;
        const float w = face_interp_weight(k, i), s = ds(k, i) / grid.areap(i);
        if (is_off_middle(width, k, i)) {
            weight[0] += (1.0f - w) * s * rp(k, i);
        } else if (j <= grid.ncells) {
            cell[k] = j;
            weight[k] = w * s * rp(grid.cell_from_cell(k, i), j);
        }
    }
}

}  // namespace

void der_coef_ggcr(der_stencil& stencil, std::span<const int> cells) {
    work_stencil& work = work_stencil_of(grid.ncfacemax + 1);
    for (int i : cells) {
        stencil.nrx(i) = stencil.nry(i) = 0;
        if (cell_is_out(stencil, i)) continue;
        if (grid.njoint_cells < 1) {
            mesh_correction(stencil, i);
            continue;
        }
        telescoping_correction(stencil, i, {side_east, side_west}, grid.cell_dy, grid.dsx, grid.rpy,
                               work.cell, work.wx);
        stencil.nrx(i) = pack(work.cell, work.wx, i, stencil.irx, stencil.wrxy);
        telescoping_correction(stencil, i, {side_north, side_south}, grid.cell_dx, grid.dsy, grid.rpx,
                               work.cell, work.wy);
        stencil.nry(i) = pack(work.cell, work.wy, i, stencil.iry, stencil.wryx);
    }
}

// Fits a linear field through the cell's value and those of its neighbours, the near ones weighing more.
void der_coef_wls(der_stencil& stencil, std::span<const int> cells) {
    const bool mesh = grid.ncells_mesh > 0;
    const int entries = grid.ncfacemax + 1 + (mesh ? grid.nstencil_max : 0);
    work_stencil& work = work_stencil_of(entries);
    static std::vector<float> dx, dy, weight;
    for (auto* values : {&dx, &dy, &weight}) values->resize(entries);
    for (int i : cells) {
        stencil.ngx(i) = stencil.ngy(i) = 0;
        if (cell_is_out(stencil, i)) continue;
        work.restart(i);

        int n = 0;
        double sxx = 0, syy = 0, sxy = 0;
        const auto add = [&](int j) {
            if (!neighbour_counts(stencil, j)) return;
            ++n;
            const float x = grid.xrel(j) - grid.xrel(i), y = grid.yrel(j) - grid.yrel(i);
            const double d = std::sqrt(x * x + y * y);
            const float w = 1.0f / float(std::pow(d, der.der_idpower));
            work.cell[n] = j;
            weight[n] = w;
            dx[n] = w * x;
            dy[n] = w * y;
            sxx += dx[n] * dx[n];
            syy += dy[n] * dy[n];
            sxy += dx[n] * dy[n];
        };
        for (int k = 1; k <= grid.ncface(i); ++k) add(grid.cell2cell(k, i));
        if (mesh)
            for (int m = 1; m <= grid.next_stencil(i); ++m) add(grid.ext_stencil(m, i));

        // Neighbours on one line, or none, do not settle a gradient. That happens on every shoreline.
        const double det = sxx * syy - sxy * sxy;
        if (!(det > 1e-6 * sxx * syy)) {
            if (stencil.iwetdry == 1) continue;
            diag_print_error("Problem in Cell-based weighted least-squares method",
                             "  Ill conditioned matrix");
        }
        for (int k = 1; k <= n; ++k) {
            const double a = weight[k] / det;
            work.wx[k] = float(a * (syy * dx[k] - sxy * dy[k]));
            work.wy[k] = float(a * (sxx * dy[k] - sxy * dx[k]));
            work.wx[0] -= work.wx[k];
            work.wy[0] -= work.wy[k];
        }
        if (!sums_to_zero(work.wx) || !sums_to_zero(work.wy))
            weights_error(
                {sums(std::to_string(grid_input_number(i)), work), numbers(numbers("", work.wx), work.wy)});
        der_stencil_pack(work, i, stencil);
    }
}

}  // namespace kor
