// From the curvilinear grid of gridded weather to the flow cells.
#include <algorithm>
#include <array>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "geo/projection.h"
#include "numerics/interpolation/geometry.h"
#include "numerics/interpolation/source_search.h"

namespace kor {
namespace {

// Whether the first nodes follow the last ones at the distance of neighbours.
bool goes_round(const array2<float>& xg, double turn) {
    const int last = xg.extent(2);
    if (turn == 0 || xg.empty() || last < 3) return false;
    const auto distance = [&](int a, int b) { return std::abs(std::remainder(xg(1, b) - xg(1, a), turn)); };
    return distance(last, 1) < 1.5 * distance(1, 2);
}

// The cells between the nodes, numbered with the column i outermost. Longitudes are those near a place.
class curvilinear_search {
  public:
    curvilinear_search(const array2<float>& xg, const array2<float>& yg, double turn = 0, double place = 0)
        : xg_(xg),
          yg_(yg),
          turn_(turn),
          place_(place),
          nj_(std::max(yg.extent(2) - !goes_round(xg, turn), 0)),
          area_(std::size_t(std::max(xg.extent(1) - 1, 0)) * std::size_t(nj_)) {
        std::vector<plane_box> boxes(area_.size());
        for (int number = 1; number <= int(boxes.size()); ++number) {
            const corners q = corners_of(number);
            area_[number - 1] = geom_triangle_area(q[0], q[1], q[2]) + geom_triangle_area(q[0], q[2], q[3]);
            for (plane_point v : q) boxes[number - 1].include(v.x, v.y);
            boxes[number - 1] = boxes[number - 1].widened(reach(q, area_[number - 1]));
        }
        tree_ = box_tree(std::move(boxes));
    }

    int column(int number) const { return (number - 1) / nj_ + 1; }
    int row(int number) const { return (number - 1) % nj_ + 1; }

    // The cell that holds p, with the weights of its nodes (i, j), (i+1, j), (i, j+1), (i+1, j+1).
    int find(plane_point p, std::array<float, 4>& w) const {
        return tree_.first(p.x, p.y, [&](int number) {
            const std::array<double, 4> a = areas_seen_from(p, corners_of(number));
            if (!(a[0] + a[1] + a[2] + a[3] < (1 + slack) * area_[number - 1])) return false;
            const double s = a[0] / (a[0] + a[2]), t = a[3] / (a[3] + a[1]);
            w = {float((1 - s) * (1 - t)), float((1 - s) * t), float(s * (1 - t)), float(s * t)};
            return true;
        });
    }
    // The cell whose first node is nearest.
    int nearest(plane_point p) const {
        return tree_.nearest(p.x, p.y, [&](int number) {
            const plane_point d = p - corners_of(number)[0];
            return dot(d, d);
        });
    }

  private:
    static constexpr double slack = 0.001;  // of the area by which a point may miss a cell
    using corners = std::array<plane_point, 4>;

    corners corners_of(int number) const {
        const int i = column(number), j = row(number), next = j < xg_.extent(2) ? j + 1 : 1;
        const double x = nearest_turn(xg_(i, j), place_, turn_);
        const auto node = [&](int i, int j) {
            return plane_point{nearest_turn(xg_(i, j), x, turn_), yg_(i, j)};
        };
        return {node(i, j), node(i + 1, j), node(i + 1, next), node(i, next)};
    }
    // The triangles that p forms with the edges.
    static std::array<double, 4> areas_seen_from(plane_point p, const corners& q) {
        return {geom_triangle_area(p, q[0], q[1]), geom_triangle_area(p, q[1], q[2]),
                geom_triangle_area(p, q[2], q[3]), geom_triangle_area(p, q[3], q[0])};
    }
    // How far beyond the cell, as a fraction of its size, the slack can reach: the excess of area grows with
    // the distance in proportion to the triangle between the edge that p has crossed and the cell's middle.
    static double reach(const corners& q, double area) {
        const auto a = areas_seen_from(0.25 * (q[0] + q[1] + q[2] + q[3]), q);
        const double smallest = *std::min_element(a.begin(), a.end());
        return smallest > 0 ? std::min(slack * area / smallest, 1.0) : 1.0;
    }

    const array2<float>&xg_, &yg_;
    double turn_, place_;
    int nj_;
    std::vector<double> area_;
    box_tree tree_;
};

// A sum of weighted node values over the corners at which all components are valid.
template <std::size_t Components>
void curv2tel(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
              const std::array<const array2<float>*, Components>& f,
              const std::array<cell_array<float>*, Components>& out) {
    const auto counts = [&](float v) {
        return std::abs(v - valid.undef) > 0.001f && v > valid.lower && v < valid.upper;
    };
#pragma omp parallel for schedule(static)
    for (int p = 1; p <= idx.extent(2); ++p) {
        const int i = idx(1, p), j = idx(2, p);
        float sum[Components] = {}, total = 0.0f;
        for (int m = 0; m < 4 && i != 0 && j != 0; ++m) {
            const int a = m % 2, b = m / 2;
            const int in = i + a, jn = j + b <= f[0]->extent(2) ? j + b : 1;
            if (!std::all_of(f.begin(), f.end(), [&](auto* field) { return counts((*field)(in, jn)); }))
                continue;
            const float weight = w(a + 1, b + 1, p);
            total += weight;
            for (std::size_t d = 0; d < Components; ++d) sum[d] += weight * (*f[d])(in, jn);
        }
        for (std::size_t d = 0; d < Components; ++d)
            (*out[d])(p) = total > 1e-6f ? sum[d] / total : valid.fill;
    }
}

// The columns and rows of the cells in which the next target is expected: all, or those around the last one.
class search_window {
  public:
    search_window(int ni, int nj) : ni_(ni), nj_(nj), imax_(ni), jmax_(nj) {}

    void centre_on(int i, int j) {
        imin_ = imax_ = i;
        jmin_ = jmax_ = j;
        widen();
    }
    // Tells the user of each step until the window covers the grid.
    void expand() {
        while (imin_ > 1 || imax_ < ni_ || jmin_ > 1 || jmax_ < nj_) {
            widen();
            diag_print_message("  Expanding search: " + free_form(imin_) + " " + free_form(imax_) + " " +
                               free_form(jmin_) + " " + free_form(jmax_));
        }
    }

  private:
    void widen() {
        imin_ = std::max(imin_ - 1, 1);
        imax_ = std::min(imax_ + 1, ni_);
        jmin_ = std::max(jmin_ - 1, 1);
        jmax_ = std::min(jmax_ + 1, nj_);
    }
    int ni_, nj_, imin_ = 1, imax_, jmin_ = 1, jmax_;
};

// point(p) is target p in the coordinates of the nodes. not_found(p) reports a target in no cell and tells
// whether the nearest node stands in.
template <class Point, class NotFound>
void wind_to_points(const curvilinear_search& cells, int npts, Point point, NotFound not_found,
                    array2<int>& idx, array3<float>& w) {
    idx.alloc(2, npts);
    w.alloc(2, 2, npts);
    for (int p = 1; p <= npts; ++p) {
        std::array<float, 4> weights = {1.0f};
        int number = cells.find(point(p), weights);
        if (number == 0 && not_found(p)) number = cells.nearest(point(p));
        if (number == 0) continue;
        idx(1, p) = cells.column(number);
        idx(2, p) = cells.row(number);
        for (int m = 0; m < 4; ++m) w(m % 2 + 1, m / 2 + 1, p) = weights[m];
    }
}

}  // namespace

void interp_coef_wind2tel(const array2<float>& xg, const array2<float>& yg, const cell_array<float>& xp,
                          const cell_array<float>& yp, array2<int>& idx, array3<float>& w, double turn) {
    int outside = 0, first = 0;
    const auto count = [&](int p) {
        if (outside++ == 0) first = p;
        return true;
    };
    const double place = xp.empty() ? 0 : xp(1);
    wind_to_points(
        curvilinear_search(xg, yg, turn, place), xp.extent(),
        [&](int p) {
            return plane_point{nearest_turn(xp(p), place, turn), yp(p)};
        },
        count, idx, w);
    if (outside > 0)
        diag_print_warning(
            "No wind grid cell found for " + free_form(outside) + " of " + free_form(xp.extent()) + " cells",
            "  In its coordinates the first lies at x= " + free_form(xp(first)) +
                ", y= " + free_form(yp(first)),
            "  Using nearest neighbor");
}

void interp_coef_wind2loc(const array2<float>& xg, const array2<float>& yg, const cell_list& targets,
                          array2<int>& idx, array3<float>& w) {
    const local_frame frame(targets.x0, targets.y0, targets.angle);
    const auto on_map = [&](int p) {
        const int c = targets.list(p);
        return frame.to_map({targets.x(c), targets.y(c)});
    };
    search_window window(xg.extent(1) - 1, xg.extent(2) - 1);
    const auto report = [&](int p) {
        if (p > 1 && idx(1, p - 1) > 0) window.centre_on(idx(1, p - 1), idx(2, p - 1));
        window.expand();
        diag_print_message("  No wind grid cell found for KOR cell i,x,y = " + free_form(targets.list(p)) +
                           " " + free_form(float(on_map(p).x)) + " " + free_form(float(on_map(p).y)));
        return false;
    };
    wind_to_points(curvilinear_search(xg, yg), targets.list.extent(), on_map, report, idx, w);
}

void interp_scal_curv2tel(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                          const array2<float>& f, cell_array<float>& out) {
    curv2tel<1>(idx, w, valid, {&f}, {&out});
}

void interp_vec_curv2tel(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                         const array2<float>& fu, cell_array<float>& outu, const array2<float>& fv,
                         cell_array<float>& outv) {
    curv2tel<2>(idx, w, valid, {&fu, &fv}, {&outu, &outv});
}

void interp_curv2pts(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                     const array2<float>& f1, array1<float>& out1, const array2<float>* f2,
                     array1<float>* out2) {
    if (f2)
        interp_vec_curv2tel(idx, w, valid, f1, out1, *f2, *out2);
    else
        interp_scal_curv2tel(idx, w, valid, f1, out1);
}

}  // namespace kor
