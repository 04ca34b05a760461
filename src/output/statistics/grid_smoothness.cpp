// How abruptly the cells change their size. Two cells of areas A and B at the distance d have the roughness
//
//     |A - B| / (sqrt(min(A, B)) d),
//
// and each cell takes the largest that it has with any other. A tree of boxes finds it without trying every
// pair: a box whose areas could not give more, even at its nearest point, is passed over.
#include <numeric>

#include "numerics/interpolation/box_tree.h"
#include "output/statistics/statistics.h"

namespace kor {

namespace {

double area_contrast(double a, double b) { return std::abs(a - b) / std::sqrt(std::min(a, b)); }

double roughness(int i, int j) {
    const double distance =
        std::hypot(double(grid.xrel(i)) - grid.xrel(j), double(grid.yrel(i)) - grid.yrel(j));
    const float a = grid.areap(i), b = grid.areap(j);
    return distance > 0.0 && std::min(a, b) > 0.0f ? area_contrast(a, b) / distance : 0.0;
}

// Between the largest and the smallest among a cell and its neighbours.
double roughness_around(int i) {
    int largest = i, smallest = i;
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int j = grid.cell2cell(k, i);
        if (grid.areap(j) > grid.areap(largest)) largest = j;
        if (grid.areap(j) < grid.areap(smallest)) smallest = j;
    }
    return roughness(largest, smallest);
}

class area_tree {
  public:
    area_tree() : cells_(grid.ncells) {
        std::iota(cells_.begin(), cells_.end(), 1);
        build(0, grid.ncells);
    }

    // Raises the value to the roughness of cell i with any cell of a branch.
    void raise(double& value, int i, int branch = 0) const {
        const node& n = nodes_[branch];
        if (n.second == 0) {
            for (int c = n.begin; c < n.end; ++c) value = std::max(value, roughness(i, cells_[c]));
            return;
        }
        std::pair promising{most(i, branch + 1), branch + 1}, other{most(i, n.second), n.second};
        if (promising < other) std::swap(promising, other);
        for (const auto& [bound, child] : {promising, other})
            if (bound > value) raise(value, i, child);
    }

  private:
    // Holds cells_[begin..end); its first child follows it.
    struct node {
        int begin, end;
        int second = 0;  // child; 0: a leaf
        plane_box box = {};
        float least_area = HUGE_VALF, largest_area = 0.0f;
    };

    // That a cell of the branch could give.
    double most(int i, int branch) const {
        const node& n = nodes_[branch];
        const double contrast = std::max(area_contrast(grid.areap(i), n.least_area),
                                         area_contrast(grid.areap(i), n.largest_area));
        const double distance = std::sqrt(n.box.distance2(grid.xrel(i), grid.yrel(i)));
        return contrast == 0.0 ? 0.0 : distance == 0.0 ? HUGE_VAL : contrast / distance;
    }

    void build(int begin, int end) {
        constexpr int leaf_size = 8;
        node n{begin, end};
        for (int c = begin; c < end; ++c) {
            const int i = cells_[c];
            n.box.include(grid.xrel(i), grid.yrel(i));
            n.least_area = std::min(n.least_area, grid.areap(i));
            n.largest_area = std::max(n.largest_area, grid.areap(i));
        }
        const std::size_t place = nodes_.size();
        nodes_.push_back(n);
        if (end - begin <= leaf_size) return;

        const auto& along = n.box.xmax - n.box.xmin > n.box.ymax - n.box.ymin ? grid.xrel : grid.yrel;
        const int middle = (begin + end) / 2;
        std::nth_element(cells_.begin() + begin, cells_.begin() + middle, cells_.begin() + end,
                         [&](int a, int b) { return along(a) < along(b); });
        build(begin, middle);
        nodes_[place].second = int(nodes_.size());
        build(middle, end);
    }

    std::vector<int> cells_;
    std::vector<node> nodes_;
};

}  // namespace

cell_array<float> grid_smoothness() {
    const area_tree tree;
    cell_array<float> smoothness(grid.ncells_total);
#pragma omp parallel for schedule(dynamic, 256)
    for (int i = 1; i <= grid.ncells; ++i) {
        double largest = roughness_around(i);
        tree.raise(largest, i);
        smoothness(i) = float(largest);
    }
    return smoothness;
}

}  // namespace kor
