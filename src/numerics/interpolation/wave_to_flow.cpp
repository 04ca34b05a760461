// Which wave cells each flow cell takes its value from, and with which weights.
#include <algorithm>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "numerics/interpolation/source_search.h"

namespace kor {
namespace {

// The columns, or the rows, of the wave grid: their centres increase, and their cells lie side by side.
struct wave_axis {
    const array1<float>&centre, &width;

    int count() const { return centre.extent(); }
    // The first number whose centre is not below a; count() + 1 when all are.
    int not_below(float a) const {
        return int(std::lower_bound(centre.begin(), centre.end(), a) - centre.begin()) + 1;
    }
    // The first two successive centres that enclose a; 0 when none do.
    int interval(float a) const {
        const int next = not_below(a);
        if (next > count()) return 0;
        if (next > 1) return next - 1;
        return a == centre(1) && count() > 1 ? 1 : 0;
    }
    // The first cell that accept takes; only the two next to a can hold it.
    template <class Accept>
    int first_near(float a, Accept accept) const {
        const int next = not_below(a);
        for (int i = std::max(next - 1, 1); i <= std::min(next, count()); ++i)
            if (accept(i)) return i;
        return 0;
    }
    int containing(float a) const {
        return first_near(a, [&](int i) { return 2.0f * std::abs(a - centre(i)) <= width(i); });
    }
    float fraction(int i, float a) const { return (a - centre(i)) / (centre(i + 1) - centre(i)); }
};

// The outermost wave cells.
class edge_ring {
  public:
    explicit edge_ring(const wave_frame& wave) : wave_(wave) {
        for (int i : {1, wave.WNI})
            for (int j = 1; j <= wave.WNJ; ++j) cells_.push_back({i, j});
        for (int i = 1; i <= wave.WNI; ++i)
            for (int j : {1, wave.WNJ}) cells_.push_back({i, j});
        std::vector<plane_box> boxes(cells_.size());
        for (std::size_t k = 0; k < cells_.size(); ++k) boxes[k].include(centre(k).x, centre(k).y);
        tree_ = box_tree(std::move(boxes));
    }
    struct cell {
        int i, j;
    };
    cell nearest(plane_point p, double& distance) const {
        const auto distance2 = [&](int number) {
            return dot(p - centre(number - 1), p - centre(number - 1));
        };
        const int number = tree_.nearest(p.x, p.y, distance2);
        distance = std::sqrt(distance2(number));
        return cells_[number - 1];
    }

  private:
    plane_point centre(std::size_t k) const { return {wave_.wx(cells_[k].i), wave_.wy(cells_[k].j)}; }
    const wave_frame& wave_;
    std::vector<cell> cells_;
    box_tree tree_;
};

// on_map(c) is the centre of flow cell c in map coordinates.
template <class OnMap>
void find_wave_cells(const wave_frame& wave, int ncells, OnMap on_map, float extrap_dist,
                     int progress_interval, array2<int>& idx, array2<float>& wts) {
    idx.alloc(2, ncells);
    wts.alloc(4, ncells);
    const local_frame frame(wave.wave_x0, wave.wave_y0, wave.wave_angle);
    const wave_axis columns{wave.wx, wave.wdx}, rows{wave.wy, wave.wdy};
    const edge_ring ring(wave);
    for (int c = 1; c <= ncells; ++c) {
        if (c % progress_interval == 0)
            console_line("  Percent complete: " + fixed(100.0f * float(c) / float(ncells), 6, 2));
        const plane_point p = frame.from_map(on_map(c));
        const float a = float(p.x), b = float(p.y);
        const auto set = [&](int i, int j, const std::array<float, 4>& w) {
            idx(1, c) = i;
            idx(2, c) = j;
            for (int m = 1; m <= 4; ++m) wts(m, c) = w[m - 1];
        };

        int i = 0, j = 0;
        i = columns.first_near(a, [&](int i) {
            j = rows.first_near(b,
                                [&](int j) { return std::hypot(a - wave.wx(i), b - wave.wy(j)) < 0.001f; });
            return j > 0;
        });
        if (i > 0) {
            set(i, j, {1.0f});
        } else if ((i = columns.interval(a)) > 0 && (j = rows.interval(b)) > 0) {
            set(i, j, bilinear_weights(columns.fraction(i, a), rows.fraction(j, b)));
        } else if ((i = columns.containing(a)) > 0 && (j = rows.containing(b)) > 0) {
            set(i, j, {1.0f});
        } else {
            double distance = 0;
            const edge_ring::cell nearest = ring.nearest(p, distance);
            set(-nearest.i, -nearest.j, {float(cos_taper(distance, extrap_dist))});
        }
    }
}

}  // namespace

void interp_coef_cart2tel(const wave_frame& wave, const grid_def& grid, float extrap_dist,
                          array2<int>& w2f_idx, array2<float>& w2f_wts) {
    const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    const auto on_map = [&](int c) { return frame.to_map({grid.x(c), grid.y(c)}); };
    find_wave_cells(wave, grid.ncells_total, on_map, extrap_dist, 10000, w2f_idx, w2f_wts);
    console_line("  Percent complete: " + fixed(100.0, 6, 2));
}

void interp_coef_cart2poly(const wave_frame& wave, const grid_def& grid, float extrap_dist,
                           array2<int>& w2f_idx, array2<float>& w2f_wts) {
    const auto on_map = [&](int c) {
        return plane_point{grid.xrel0 + grid.xrel(c), grid.yrel0 + grid.yrel(c)};
    };
    find_wave_cells(wave, grid.ncells_total, on_map, extrap_dist, 2000, w2f_idx, w2f_wts);
}

}  // namespace kor
