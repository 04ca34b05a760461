#include "numerics/interpolation/box_tree.h"

#include <algorithm>

namespace kor {

box_tree::box_tree(std::vector<plane_box> boxes) : boxes_(std::move(boxes)) { build(); }

void box_tree::build() {
    order_.clear();
    nodes_.clear();
    for (int n = 1; n <= int(boxes_.size()); ++n)
        if (boxes_[n - 1].xmin <= boxes_[n - 1].xmax) order_.push_back(n);
    if (!order_.empty()) build(0, int(order_.size()));
}

void box_tree::build(int begin, int end) {
    constexpr int leaf_size = 4;
    const int place = int(nodes_.size());
    nodes_.push_back({{}, order_[begin], begin, end});
    plane_box& box = nodes_[place].box;
    for (int k = begin; k < end; ++k) {
        box.include(boxes_[order_[k] - 1]);
        nodes_[place].lowest = std::min(nodes_[place].lowest, order_[k]);
    }
    if (end - begin <= leaf_size) return;

    // Halves the boxes across the longer side.
    const bool by_x = box.xmax - box.xmin > box.ymax - box.ymin;
    const auto centre = [&](int number) {
        const plane_box& b = boxes_[number - 1];
        return by_x ? b.xmin + b.xmax : b.ymin + b.ymax;
    };
    const int middle = begin + (end - begin) / 2;
    std::nth_element(order_.begin() + begin, order_.begin() + middle, order_.begin() + end,
                     [&](int a, int b) { return centre(a) < centre(b); });
    build(begin, middle);
    nodes_[place].second = int(nodes_.size());
    build(middle, end);
}

}  // namespace kor
