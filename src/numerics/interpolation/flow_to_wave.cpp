// Which flow cells each wave cell takes its value from, and with which weights.
#include <algorithm>
#include <fstream>
#include <limits>
#include <map>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "numerics/interpolation/source_search.h"

namespace kor {
namespace {

constexpr const char* point_type_file = "Poly2cart.xyz";

// Calls find(i, j, k) for every wave cell, k counting them, with its centre in map coordinates.
template <class Find>
void for_wave_cells(const wave_frame& wave, Find find) {
    const local_frame frame(wave.wave_x0, wave.wave_y0, wave.wave_angle);
    int k = 0;
    for (int i = 1; i <= wave.WNI; ++i)
        for (int j = 1; j <= wave.WNJ; ++j) find(i, j, ++k, frame.to_map({wave.wx(i), wave.wy(j)}));
}

float percent(const wave_frame& wave, int k) {
    return 100.0f * float(k) / (float(wave.WNI) * float(wave.WNJ));
}

void alloc_tables(const grid_def& grid, const wave_frame& wave, array3<int>& idx, array3<float>& wts) {
    idx.alloc_range(0, grid.nnodecells_max, 1, wave.WNI, 1, wave.WNJ);
    wts.alloc(grid.nnodecells_max, wave.WNI, wave.WNJ);
}

// The polygons that the centres of the active cells around the mesh nodes form.
class node_polygons {
  public:
    explicit node_polygons(const grid_def& grid) : grid_(grid) {
        std::vector<plane_box> boxes(grid.nnodes);
        for (int n = 1; n <= grid.nnodes; ++n) {
            collect(n);
            if (cells_.size() < 3) continue;
            for (plane_point v : vertices_) boxes[n - 1].include(v.x, v.y);
        }
        tree_ = box_tree(std::move(boxes));
    }

    // The cells of the first polygon that holds p; none when no polygon does.
    const std::vector<int>& find(plane_point p) {
        const int n = tree_.first(p.x, p.y, [&](int number) {
            collect(number);
            return geom_point_in_polygon(p, vertices_);
        });
        collect(n);
        return cells_;
    }
    polygon_view vertices() const { return vertices_; }

  private:
    void collect(int n) {
        cells_.clear();
        vertices_.clear();
        for (int k = 1; n > 0 && k <= grid_.nncell(n); ++k) {
            const int c = grid_.node2cell(k, n);
            if (c > grid_.ncells) continue;
            cells_.push_back(c);
            vertices_.push_back({grid_.xrel(c), grid_.yrel(c)});
        }
    }

    const grid_def& grid_;
    box_tree tree_;
    std::vector<int> cells_;
    std::vector<plane_point> vertices_;
};

struct cell_mean {
    std::vector<int> sources;
    std::vector<float> weights;
};

// Where the triangles of several cells hold a point, that of the nearest cell counts, and of equally near
// ones their mean: the numbers of the cells must not decide. Of more sources than most the lightest drop out.
cell_mean mean_of_triangles(const box_tree& cells, const centre_fan& fan, plane_point p, double tolerance,
                            int most) {
    std::vector<std::pair<double, weighted_sources>> found;
    double nearest = std::numeric_limits<double>::max();
    cells.within(p.x, p.y, 0.0, [&](int c) {
        weighted_sources triangle;
        if (!fan.find(c, p, triangle)) return;
        found.push_back({std::sqrt(fan.distance2(p, c)), triangle});
        nearest = std::min(nearest, found.back().first);
    });
    std::map<int, float> sums;
    for (const auto& [distance, triangle] : found)
        for (int m = 0; m < triangle.n && distance <= nearest + tolerance; ++m)
            sums[triangle.source[m]] += triangle.weight[m];
    const auto lighter = [](const auto& a, const auto& b) { return a.second < b.second; };
    while (int(sums.size()) > most) sums.erase(std::min_element(sums.begin(), sums.end(), lighter));

    float total = 0.0f;
    for (const auto& [c, weight] : sums) total += weight;
    cell_mean mean;
    for (const auto& [c, weight] : sums) {
        mean.sources.push_back(c);
        mean.weights.push_back(weight / total);
    }
    return mean;
}

// Weights by distance alone have their centre of gravity beside the point, and a sloping field comes out
// wrong. This moves it to the point, unless a weight would have to change its sign.
void balance_weights(plane_point p, polygon_view vertices, std::span<float> w) {
    plane_point moment;
    double xx = 0, yy = 0, xy = 0;
    for (std::size_t k = 0; k < w.size(); ++k) {
        const plane_point d = vertices[k] - p;
        moment = moment + w[k] * d;
        xx += w[k] * d.x * d.x;
        yy += w[k] * d.y * d.y;
        xy += w[k] * d.x * d.y;
    }
    const double determinant = xx * yy - xy * xy;
    const plane_point slope{(xy * moment.y - yy * moment.x) / determinant,
                            (xy * moment.x - xx * moment.y) / determinant};
    const double sum = 1 + dot(slope, moment);
    std::vector<float> balanced(w.size());
    for (std::size_t k = 0; k < w.size(); ++k) {
        balanced[k] = float(w[k] * (1 + dot(slope, vertices[k] - p)) / sum);
        if (!(balanced[k] >= 0)) return;
    }
    std::copy(balanced.begin(), balanced.end(), w.begin());
}

}  // namespace

void interp_coef_tel2cart(const grid_def& grid, const std::vector<bnd_cellstring_rec>& strings,
                          const wave_frame& wave, float extrap_dist, array3<int>& f2w_idx,
                          array3<float>& f2w_wts) {
    alloc_tables(grid, wave, f2w_idx, f2w_wts);
    const rectangle_search cells({grid.ncells, grid.grid_x0, grid.grid_y0, grid.grid_angle, grid.x, grid.y,
                                  grid.cell_dx, grid.cell_dy, grid.cell2cell, grid.face_dir, grid.ncface});
    const point_search dummy_cells(grid.x, grid.y, grid.ncells + 1, grid.ncells_total);
    const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    const std::vector<bool> on_string = cells_on_strings(grid, strings);

    const auto report = [](float done) { console_line("  Percent complete: " + fixed(done, 6, 2)); };
    for_wave_cells(wave, [&](int i, int j, int k, plane_point on_map) {
        if (k % 50000 == 0) report(percent(wave, k));
        const plane_point p = frame.from_map(on_map);
        const auto matches = [&](int c) {
            return std::abs(grid.x(c) - p.x) <= 0.01f * grid.cell_dx(c) &&
                   std::abs(grid.y(c) - p.y) <= 0.01f * grid.cell_dy(c);
        };
        const weighted_sources found = cells.find(p, matches, false);
        if (found.n > 0) {
            f2w_idx(0, i, j) = found.n;
            for (int m = 1; m <= found.n; ++m) {
                f2w_idx(m, i, j) = found.source[m - 1];
                f2w_wts(m, i, j) = found.weight[m - 1];
            }
            return;
        }
        // Beyond an open boundary the flow goes on; beyond a closed one there is none.
        int source = cells.nearest(p);
        double distance = source > 0 ? cells.distance(p, source) : 1e20;
        const bool open = source > 0 && on_string[source];
        if (!open) {
            distance = 1e20;
            source = dummy_cells.nearest(p, distance);
        }
        f2w_idx(0, i, j) = open ? 0 : -1;
        f2w_idx(1, i, j) = source;
        f2w_wts(1, i, j) = float(cos_taper(distance, extrap_dist));
    });
    report(100.0f);
}

void interp_coef_poly2cart(const grid_def& grid, const wave_frame& wave, float extrap_dist,
                           array3<int>& f2w_idx, array3<float>& f2w_wts) {
    alloc_tables(grid, wave, f2w_idx, f2w_wts);
    const double tolerance = 0.1 * std::sqrt(grid.areap_min);
    const auto &x = grid.xrel, &y = grid.yrel;
    const centre_fan fan(grid.ncells, x, y, grid.cell2cell, grid.ncface);
    std::vector<plane_box> boxes(grid.ncells);
    for (int c = 1; c <= grid.ncells; ++c) {
        boxes[c - 1] = fan.box(c);
        boxes[c - 1].include({x(c) - tolerance, y(c) - tolerance, x(c) + tolerance, y(c) + tolerance});
    }
    const box_tree cells(std::move(boxes));
    node_polygons polygons(grid);

    enum { matched = 1, in_triangle, in_polygon, outside };
    int count[5] = {};
    const auto report = [&](float done) {
        console_line(fixed(done, 7, 2) + integer(count[matched], 10) + integer(count[in_triangle], 10) +
                     integer(count[in_polygon], 10) + integer(count[outside], 10));
    };
    console_line(" Percent   Matching  Interp.    Interp.   ");
    console_line(" Complete   Points   Triangles  Polygons  Extrap.");

    file_delete(point_type_file);
    std::ofstream types(point_type_file);
    for_wave_cells(wave, [&](int i, int j, int k, plane_point on_map) {
        if (k % 5000 == 0) report(percent(wave, k));
        const plane_point p = on_map - plane_point{grid.xrel0, grid.yrel0};
        int type = 0;
        const auto set = [&](int found_by, std::span<const int> sources, std::span<const float> weights) {
            type = found_by;
            ++count[type];
            f2w_idx(0, i, j) = int(sources.size());
            for (int m = 1; m <= int(sources.size()); ++m) {
                f2w_idx(m, i, j) = sources[m - 1];
                f2w_wts(m, i, j) = weights[m - 1];
            }
        };
        const auto set_one = [&](int found_by, int c, double weight) {
            const float w = float(weight);
            set(found_by, {&c, 1}, {&w, 1});
        };
        const auto matches = [&](int c) {
            return std::abs(x(c) - p.x) < tolerance && std::abs(y(c) - p.y) < tolerance;
        };

        if (const int c = cells.first(p.x, p.y, matches)) {
            set_one(matched, c, 1.0);
        } else if (const cell_mean mean =
                       mean_of_triangles(cells, fan, p, 0.01 * tolerance, grid.nnodecells_max);
                   !mean.sources.empty()) {
            set(in_triangle, mean.sources, mean.weights);
        } else if (const std::vector<int>& around = polygons.find(p); !around.empty()) {
            std::vector<float> weights(around.size());
            interp_weights_poly(p, polygons.vertices(), weights);
            balance_weights(p, polygons.vertices(), weights);
            set(in_polygon, around, weights);
        } else {
            const int c = cells.nearest(p.x, p.y, [&](int c) { return fan.distance2(p, c); });
            set_one(outside, c, cos_taper(std::sqrt(fan.distance2(p, c)), extrap_dist));
        }
        types << free_form(float(on_map.x)) << ' ' << free_form(float(on_map.y)) << ' ' << type << '\n';
    });
    report(100.0f);
    types.close();
    if (!types) diag_print_warning("Could not write the file: ", point_type_file);
}

}  // namespace kor
