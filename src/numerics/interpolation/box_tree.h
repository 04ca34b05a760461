// Finds, among millions of numbered boxes or points, what a scan in the order of their numbers would find
// first: the lowest-numbered one that holds a point, or the nearest one. Boxes may differ in size by any
// factor.
#pragma once

#include <limits>
#include <vector>

namespace kor {

struct plane_box {
    double xmin = std::numeric_limits<double>::max(), ymin = xmin, xmax = -xmin, ymax = -xmin;

    void include(double x, double y) { include({x, y, x, y}); }
    void include(const plane_box& other) {
        xmin = other.xmin < xmin ? other.xmin : xmin;
        ymin = other.ymin < ymin ? other.ymin : ymin;
        xmax = other.xmax > xmax ? other.xmax : xmax;
        ymax = other.ymax > ymax ? other.ymax : ymax;
    }
    // By a fraction of its width and height on all sides.
    plane_box widened(double fraction) const {
        const double dx = fraction * (xmax - xmin), dy = fraction * (ymax - ymin);
        return {xmin - dx, ymin - dy, xmax + dx, ymax + dy};
    }
    bool holds(double x, double y) const { return x >= xmin && x <= xmax && y >= ymin && y <= ymax; }
    // The square of the distance to the box, 0 inside it.
    double distance2(double x, double y) const {
        const double dx = x < xmin ? xmin - x : x > xmax ? x - xmax : 0;
        const double dy = y < ymin ? ymin - y : y > ymax ? y - ymax : 0;
        return dx * dx + dy * dy;
    }
};

class box_tree {
  public:
    box_tree() = default;
    // boxes[n - 1] belongs to number n; empty boxes take no part.
    explicit box_tree(std::vector<plane_box> boxes);

    // The same for box_of(1) to box_of(count). With the count of the last call it allocates nothing.
    template <class BoxOf>
    void rebuild(int count, BoxOf box_of) {
        boxes_.resize(count);
        order_.reserve(count);
        nodes_.reserve(count);
        for (int n = 1; n <= count; ++n) boxes_[n - 1] = box_of(n);
        build();
    }

    // The lowest number whose box holds (x, y) and that accept(number) takes; 0 for none.
    template <class Accept>
    int first(double x, double y, Accept accept) const {
        int found = 0;
        visit([](const plane_box&, int lowest) { return lowest; },
              [&](const plane_box& box, int lowest) {
                  return (found == 0 || lowest < found) && box.holds(x, y);
              },
              [&](int number) {
                  if (accept(number)) found = number;
              });
        return found;
    }

    // The number with the smallest distance2(number), the square of the distance from (x, y) to a point in
    // its box; of equally near ones the lowest. 0 for none.
    template <class Distance2>
    int nearest(double x, double y, Distance2 distance2) const {
        int found = 0;
        double best = std::numeric_limits<double>::max();
        const auto wins = [&](double d, int number) { return d < best || (d == best && number < found); };
        visit([&](const plane_box& box, int) { return box.distance2(x, y); },
              [&](const plane_box& box, int lowest) { return wins(box.distance2(x, y), lowest); },
              [&](int number) {
                  const double d = distance2(number);
                  if (!wins(d, number)) return;
                  best = d;
                  found = number;
              });
        return found;
    }

    // Every number whose box comes as near as distance to (x, y), in no order.
    template <class Take>
    void within(double x, double y, double distance, Take take) const {
        visit([](const plane_box&, int lowest) { return lowest; },
              [&](const plane_box& box, int) { return box.distance2(x, y) <= distance * distance; }, take);
    }

  private:
    // A node holds the boxes order_[begin..end); its first child follows it, its second stands at second.
    struct node {
        plane_box box;
        int lowest;  // number in it
        int begin, end;
        int second = 0;  // 0: a leaf
    };
    void build();
    void build(int begin, int end);

    // Calls take(number) for the boxes that are worth it and passes over whole branches that are not. Of two
    // branches the one with the lower rank comes first.
    template <class Rank, class WorthIt, class Take>
    void visit(Rank rank, WorthIt worth_it, Take take) const {
        if (nodes_.empty()) return;
        int stack[64], depth = 0;  // the tree is balanced: one level for each doubling of the number of boxes
        stack[depth++] = 0;
        while (depth > 0) {
            const int place = stack[--depth];
            const node& n = nodes_[place];
            if (!worth_it(n.box, n.lowest)) continue;
            if (n.second == 0) {
                for (int k = n.begin; k < n.end; ++k)
                    if (worth_it(boxes_[order_[k] - 1], order_[k])) take(order_[k]);
                continue;
            }
            const node &first = nodes_[place + 1], &second = nodes_[n.second];
            const bool in_order = rank(first.box, first.lowest) <= rank(second.box, second.lowest);
            stack[depth++] = in_order ? n.second : place + 1;
            stack[depth++] = in_order ? place + 1 : n.second;
        }
    }

    std::vector<plane_box> boxes_;
    std::vector<int> order_;
    std::vector<node> nodes_;
};

}  // namespace kor
