#include "numerics/interpolation/source_search.h"

#include <algorithm>

#include "numerics/interpolation/geometry.h"

namespace kor {

bool centre_fan::find(int i, plane_point p, weighted_sources& found) const {
    for (int k = 1; k <= nnb_(i); ++k) {
        const int a = nb_(k, i), b = nb_(k < nnb_(i) ? k + 1 : 1, i);
        if (!is_cell(a) || !is_cell(b)) continue;
        if (!geom_point_in_triangle(p, centre(i), centre(a), centre(b))) continue;
        const auto w = interp_weights_tri(p, centre(i), centre(a), centre(b));
        found = {3, {i, a, b}, {w[0], w[1], w[2]}};
        return true;
    }
    return false;
}

bool centre_fan::find_next_to(int i, plane_point p, weighted_sources& found) const {
    for (int k = 1; k <= nnb_(i); ++k)
        if (!is_cell(nb_(k, i))) return false;
    for (int k = 1; k <= nnb_(i); ++k)
        if (find(nb_(k, i), p, found)) return true;
    return false;
}

plane_box centre_fan::box(int i) const {
    plane_box box;
    box.include(x_(i), y_(i));
    for (int k = 1; k <= nnb_(i); ++k)
        if (is_cell(nb_(k, i))) box.include(x_(nb_(k, i)), y_(nb_(k, i)));
    return box.widened(0.001);
}

rectangle_search::rectangle_search(const rectangular_cells& cells)
    : cells_(cells), fan_(cells.ncells, cells.x, cells.y, cells.nb, cells.nnb) {
    const auto &x = cells.x, &y = cells.y;
    const auto &nb = cells.nb, &side = cells.side;
    const auto faces = [&](int i, int s) {
        int count = 0;
        for (int k = 1; k <= cells.nnb(i); ++k) count += side(k, i) == s;
        return count;
    };
    const auto is_cell = [&](int i) { return i >= 1 && i <= cells.ncells; };

    std::vector<plane_box> boxes(cells.ncells), rectangles(cells.ncells), skewed(cells.ncells);
    for (int i = 1; i <= cells.ncells; ++i) {
        const double dx = 0.5 * cells.dx(i) + 0.001, dy = 0.5 * cells.dy(i) + 0.001;
        boxes[i - 1] = {x(i) - dx, y(i) - dy, x(i) + dx, y(i) + dy};

        // Cell i is the lower left corner of four when it has one neighbour to the north, one to the east,
        // and that one has one to the north. Beside smaller or larger cells they do not form a rectangle.
        if (faces(i, side_north) != 1 || faces(i, side_east) != 1) continue;
        const int north = nb(1, i), east = nb(2, i);
        if (!is_cell(north) || !is_cell(east) || faces(east, side_north) != 1) continue;
        const int opposite = nb(1, east);
        if (!is_cell(opposite)) continue;
        const auto level = [](float a, float b, float width) { return std::abs(a - b) <= 0.001f * width; };
        const bool rectangle = level(x(north), x(i), cells.dx(i)) &&
                               level(x(opposite), x(east), cells.dx(i)) &&
                               level(y(east), y(i), cells.dy(i)) && level(y(opposite), y(north), cells.dy(i));
        (rectangle ? rectangles : skewed)[i - 1] = {x(i), y(i), x(east), y(north)};
    }
    cells_tree_ = box_tree(std::move(boxes));
    rectangles_tree_ = box_tree(std::move(rectangles));
    skewed_tree_ = box_tree(std::move(skewed));
}

bool rectangle_search::find_corners(const box_tree& sets, plane_point p, weighted_sources& found) const {
    const int i = sets.first(p.x, p.y, [](int) { return true; });
    if (i == 0) return false;
    const int north = cells_.nb(1, i), east = cells_.nb(2, i);
    const plane_point low = fan_.centre(i);
    const double s = (p.x - low.x) / (cells_.x(east) - low.x), t = (p.y - low.y) / (cells_.y(north) - low.y);
    const auto w = bilinear_weights(s, t);
    found = {4, {i, east, cells_.nb(1, east), north}, {w[0], w[1], w[2], w[3]}};
    return true;
}

bool rectangle_search::holds(int i, plane_point p) const {
    return 2 * std::abs(cells_.x(i) - p.x) <= cells_.dx(i) + 1e-5 &&
           2 * std::abs(cells_.y(i) - p.y) <= cells_.dy(i) + 1e-5;
}

bool rectangle_search::find_triangle(plane_point p, bool only_first, weighted_sources& found) const {
    const int first = cell_at(p);
    if (first == 0) return false;
    if (fan_.find(first, p, found)) return true;
    if (only_first) return false;
    // Where columns and rows are uneven, a corner of a cell can lie beyond all of its own triangles.
    return cells_tree_.first(p.x, p.y, [&](int i) { return holds(i, p) && fan_.find(i, p, found); }) > 0 ||
           fan_.find_next_to(first, p, found);
}

std::vector<bool> cells_on_strings(const grid_def& grid, const std::vector<bnd_cellstring_rec>& strings) {
    std::vector<bool> on_string(grid.ncells_total + 1);
    for (const bnd_cellstring_rec& string : strings)
        for (int j = 1; j <= string.ncells; ++j) on_string[string.cells(j)] = true;
    return on_string;
}

cell_outlines::cell_outlines(const grid_def& grid, const std::vector<bool>& included) : grid_(grid) {
    tree_.rebuild(grid.ncells, [&](int i) {
        plane_box box;
        if (!included[i]) return box;
        for (plane_point corner : corners(i)) box.include(corner.x, corner.y);
        return box;
    });
}

int cell_outlines::cell_at(plane_point on_map) const {
    return tree_.first(on_map.x, on_map.y, [&](int i) { return geom_point_in_polygon(on_map, corners(i)); });
}

plane_point cell_outlines::way_out_to(plane_point on_map) const {
    constexpr double endless = std::numeric_limits<double>::infinity();
    const int nearest = nearest_cell(on_map);
    return nearest > 0 ? way_from(nearest, on_map) : plane_point{endless, endless};
}

cell_outlines::cells_found cell_outlines::nearest_cells(plane_point on_map) const {
    cells_found found;
    const int nearest = nearest_cell(on_map);
    if (nearest == 0) return found;
    const double distance = length(way_from(nearest, on_map));
    const double tolerance = 0.05 * std::sqrt(grid_.areap(nearest)), reach = distance + tolerance;
    found.outside = distance > tolerance;
    tree_.within(on_map.x, on_map.y, reach, [&](int i) {
        if (length(way_from(i, on_map)) <= reach) found.cells.push_back(i);
    });
    std::sort(found.cells.begin(), found.cells.end());
    return found;
}

int cell_outlines::nearest_cell(plane_point on_map) const {
    return tree_.nearest(on_map.x, on_map.y, [&](int i) {
        const plane_point way = way_from(i, on_map);
        return dot(way, way);
    });
}

plane_point cell_outlines::way_from(int i, plane_point on_map) const {
    const std::vector<plane_point> outline = corners(i);
    if (geom_point_in_polygon(on_map, outline)) return {};
    return on_map - geom_nearest_on_edges(on_map, outline);
}

std::vector<plane_point> cell_outlines::corners(int i) const {
    const grid_def& g = grid_;
    std::vector<plane_point> points;
    if (g.grid_type == grid_mesh) {
        for (int k = 1; k <= g.ncface(i); ++k)
            points.push_back({g.xnode(g.cell2node(k, i)), g.ynode(g.cell2node(k, i))});
        return points;
    }
    const local_frame frame(g.grid_x0, g.grid_y0, g.grid_angle);
    for (const plane_point side : {plane_point{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}})
        points.push_back(frame.to_map({g.x(i) + side.x * g.cell_dx(i), g.y(i) + side.y * g.cell_dy(i)}));
    return points;
}

point_search::point_search(const array1<float>& x, const array1<float>& y, int first, int last)
    : x_(x), y_(y), first_(first) {
    std::vector<plane_box> boxes(std::max(last - first + 1, 0));
    for (int i = first; i <= last; ++i) boxes[i - first].include(x(i), y(i));
    tree_ = box_tree(std::move(boxes));
}

int point_search::nearest(plane_point p, double& distance) const {
    const auto distance2 = [&](int number) {
        const plane_point d = p - plane_point{x_(number + first_ - 1), y_(number + first_ - 1)};
        return dot(d, d);
    };
    const int number = tree_.nearest(p.x, p.y, distance2);
    if (number == 0) return 0;
    distance = std::sqrt(distance2(number));
    return number + first_ - 1;
}

}  // namespace kor
