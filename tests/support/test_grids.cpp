#include "support/test_grids.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <numeric>
#include <random>
#include <stdexcept>
#include <utility>
#include <vector>

#include "datafile/zelb.h"
#include "grid/grid.h"
#include "support/temp_folder.h"

namespace kor {

namespace {

template <class... Values>
void print(std::string& text, const char* format, Values... values) {
    char line[300];
    text.append(line, std::size_t(std::snprintf(line, sizeof line, format, values...)));
}

// Edges 0..n of rows or columns whose widths differ from one to the next, by less than a fifth.
std::vector<double> edges(int n, const test_grid_options& options) {
    std::vector<double> at(std::size_t(n) + 1);
    for (int i = 1; i <= n; ++i)
        at[i] = at[i - 1] + options.cell_size * (options.uniform ? 1.0 : 1.0 + 0.08 * std::sin(2.0 * i));
    return at;
}

void place_grid(const test_grid_options& options) {
    grid.grid_angle = float(options.angle);
    grid.grid_x0 = float(options.x0);
    grid.grid_y0 = float(options.y0);
}

}  // namespace

test_grid_options on_the_map(test_grid_options options) {
    options.angle = 35.0;
    options.x0 = 480000.0;
    options.y0 = 4100000.0;
    return options;
}

std::vector<int> numbers_in_file(int cells, bool scattered) {
    std::vector<int> numbers(std::size_t(cells) + 1);
    std::iota(numbers.begin(), numbers.end(), 0);
    std::mt19937 random;
    for (int c = cells; scattered && c > 1; --c) std::swap(numbers[c], numbers[1 + random() % c]);
    return numbers;
}

void write_cartesian_grid(const std::string& file, const std::vector<float>& coords_i,
                          const std::vector<float>& coords_j, const std::vector<int>& cell_types,
                          const std::vector<float>& depths) {
    zl_file data;
    zl_group grid_group, properties, datasets, depth;
    const auto done = [](zl_id status) {
        if (status < 0) throw std::runtime_error("the test grid was not written");
    };
    const auto count = [](const auto& values) { return int(values.size()); };
    done(zlCreateFile(file, data.out(), true));
    done(zlCreateGridGroup(data, "TestGrid", grid_group.out()));
    done(zlWriteFloatProperty(grid_group, "CoordsI", count(coords_i), coords_i.data(), -1));
    done(zlWriteFloatProperty(grid_group, "CoordsJ", count(coords_j), coords_j.data(), -1));
    done(zlCreatePropertyGroup(grid_group, properties.out()));
    done(zlWriteIntProperty(properties, "CellTypes", count(cell_types), cell_types.data(), -1));
    done(zlCreateGenericGroup(grid_group, "Datasets", datasets.out()));
    done(zlCreateScalarDataset(datasets, "Depth", "m", "hours", -1, depth.out()));
    done(zlWriteScalarTimestep(depth, 0.0, count(depths), depths.data()));
}

void write_cartesian_grid(const std::string& file, int ni, int nj, const test_grid_options& options) {
    const std::vector<double> x = edges(ni, options), y = edges(nj, options);
    std::vector<int> cell_types;
    std::vector<float> depths;
    const auto in_middle = [](int i, int n) { return std::abs(i - (n + 1) / 2) <= n / 20; };
    for (int j = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i) {
            const bool land =
                !options.uniform && ((in_middle(i, ni) && in_middle(j, nj)) || (i == ni && j == nj));
            cell_types.push_back(land ? 0 : 1);
            depths.push_back(float(options.depth(0.5 * (x[i - 1] + x[i]), 0.5 * (y[j - 1] + y[j]))));
        }
    write_cartesian_grid(file, {x.begin() + 1, x.end()}, {y.begin() + 1, y.end()}, cell_types, depths);
}

void read_cartesian_grid(const std::string& file) {
    grid.grid_file = file;
    grid.grid_depth_path = test_depth_path;
    grid.grid_celltype_path = test_celltype_path;
    read_grid_cart();
    grid_order_cells();
    grid_metrics();
}

void make_cartesian_grid(int ni, int nj, const test_grid_options& options) {
    const temp_folder folder;
    write_cartesian_grid(folder.file("test_grid.h5"), ni, nj, options);
    grid_default();
    place_grid(options);
    read_cartesian_grid(folder.file("test_grid.h5"));
}

std::string telescoping_grid_text(int ni, int nj, const test_grid_options& options) {
    const std::vector<double> x = edges(ni, options), y = edges(nj, options);
    const auto refined = [&](int i, int j) {
        return i >= ni / 3 && i < 2 * ni / 3 && j >= nj / 3 && j < 2 * nj / 3;
    };
    // Every cell by its lower left corner on the lattice of half cells, and the lattice with cell numbers.
    struct cell {
        int i, j, size;
    };
    std::vector<cell> cells;
    std::vector<int> lattice(4 * std::size_t(ni) * std::size_t(nj));
    const auto at = [&](int i, int j) -> int& {
        static int outside;
        outside = 0;
        return i < 0 || j < 0 || i >= 2 * ni || j >= 2 * nj ? outside : lattice[std::size_t(j) * 2 * ni + i];
    };
    for (int j = 0; j < nj; ++j)
        for (int i = 0; i < ni; ++i)
            for (int part = 0; part < 4; ++part) {
                const int fi = 2 * i + part % 2, fj = 2 * j + part / 2;
                if (refined(i, j))
                    cells.push_back({fi, fj, 1});
                else if (part == 0)
                    cells.push_back({fi, fj, 2});
                at(fi, fj) = int(cells.size());
            }
    const auto edge = [](const std::vector<double>& edges, int half) {
        return half % 2 == 0 ? edges[half / 2] : 0.5 * (edges[half / 2] + edges[half / 2 + 1]);
    };
    // Land: the refined cell in the lower left corner of the refinement, one in its middle, and the last
    // cell.
    const auto land = [&](const cell& c) {
        if (options.uniform) return false;
        if (c.size == 1) return (c.i == ni / 3 * 2 && c.j == nj / 3 * 2) || (c.i == ni - 1 && c.j == nj - 1);
        return c.i == 2 * ni - 2 && c.j == 2 * nj - 2;
    };

    std::string text = "telescoping test grid\n";
    print(text, "%g %g %g %d\n", options.angle, options.x0, options.y0, int(cells.size()));
    const std::vector<int> numbers = numbers_in_file(int(cells.size()), options.scattered);
    std::vector<std::string> lines(numbers.size());
    int in_rows = 0;
    for (const auto& c : cells) {
        const int number = numbers[++in_rows];
        std::string& line = lines[number];
        const int s = c.size, i = c.i, j = c.j, far = s - 1;
        const double x1 = edge(x, i), x2 = edge(x, i + s), y1 = edge(y, j), y2 = edge(y, j + s);
        int neighbours[8] = {at(i, j + s),       at(i + far, j + s), at(i + s, j + far), at(i + s, j),
                             at(i + far, j - 1), at(i, j - 1),       at(i - 1, j),       at(i - 1, j + far)};
        for (int k = 0; k < 8; k += 2)
            if (neighbours[k] == neighbours[k + 1]) neighbours[k + 1] = 0;
        const double xc = 0.5 * (x1 + x2), yc = 0.5 * (y1 + y2);
        print(line, "%d %.9g %.9g %.9g %.9g", number, xc, yc, x2 - x1, y2 - y1);
        for (int neighbour : neighbours) print(line, " %d", numbers[neighbour]);
        print(line, " %.9g\n", land(c) ? -999.0 : options.depth(xc, yc));
    }
    return std::accumulate(lines.begin(), lines.end(), text);
}

void make_telescoping_grid(int ni, int nj, const test_grid_options& options) {
    const temp_folder folder;
    grid_default();
    place_grid(options);
    grid.grid_type = grid_telescoping;
    grid.tel_file = folder.write("test.tel", telescoping_grid_text(ni, nj, options));
    read_grid_tel();
    grid_order_cells();
    grid_metrics();
}

namespace {

// The text of a mesh on a lattice of ni x nj squares, whose nodes come first, row by row.
class lattice_mesh {
  public:
    lattice_mesh(int ni, int nj, const test_grid_options& options) : ni_(ni), nj_(nj), options_(options) {}

    int node(int i, int j) const { return 1 + i + j * (ni_ + 1); }

    // shift(i, j): of a node in x and y, in cell sizes. Nodes on the outline move along it only.
    template <class Shift>
    void add_lattice_nodes(Shift shift) {
        for (int j = 0; j <= nj_; ++j)
            for (int i = 0; i <= ni_; ++i) {
                const auto [along_x, along_y] = shift(i, j);
                add_node(i + (i == 0 || i == ni_ ? 0.0 : along_x), j + (j == 0 || j == nj_ ? 0.0 : along_y));
            }
    }

    int add_node(double column, double row) {
        const double angle = options_.angle * std::numbers::pi / 180.0;
        const double x = options_.cell_size * column, y = options_.cell_size * options_.stretch * row;
        print(node_lines_, "ND %d %.8f %.8f %.8f\n", ++nodes_,
              options_.x0 + x * std::cos(angle) - y * std::sin(angle),
              options_.y0 + x * std::sin(angle) + y * std::cos(angle), options_.depth(x, y));
        return nodes_;
    }

    void add_cell(int a, int b, int c, int d = 0) { cells_.push_back({a, b, c, d}); }

    std::string text() const {
        std::string text = "MESH2D\n";
        const std::vector<int> numbers = numbers_in_file(int(cells_.size()), options_.scattered);
        auto number = numbers.begin();
        for (const auto& [a, b, c, d] : cells_) {
            if (d == 0)
                print(text, "E3T %d %d %d %d 1\n", *++number, a, b, c);
            else
                print(text, "E4Q %d %d %d %d %d 1\n", *++number, a, b, c, d);
        }
        text += node_lines_;
        for (int j : {0, nj_})
            for (int i = 0; i <= ni_; ++i) {
                if (i % 10 == 0) text += i == 0 ? "NS" : "\nNS";
                print(text, " %d", i < ni_ ? node(i, j) : -node(i, j));
                if (i == ni_) text += "\n";
            }
        return text;
    }

  private:
    int ni_, nj_;
    const test_grid_options& options_;
    std::vector<std::array<int, 4>> cells_;  // their nodes
    int nodes_ = 0;
    std::string node_lines_;
};

void read_mesh(const std::string& text) {
    const temp_folder folder;
    grid_default();
    grid.grid_type = grid_mesh;
    grid.grid_file = folder.write("test.2dm", text);
    read_grid_2dm();
    grid_order_cells();
    grid_geometry();
}

}  // namespace

std::string mesh_grid_text(int ni, int nj, const test_grid_options& options) {
    lattice_mesh mesh(ni, nj, options);
    mesh.add_lattice_nodes([shift = options.uniform ? 0.0 : 0.15](int i, int j) {
        return std::pair{shift * std::sin(1.3 * i + 2.1 * j), shift * std::cos(1.9 * i + 0.8 * j)};
    });
    for (int j = 0; j < nj; ++j)
        for (int i = 0; i < ni; ++i) {
            const int a = mesh.node(i, j), b = a + 1, d = mesh.node(i, j + 1), c = d + 1;
            if (i < ni / 2) {
                mesh.add_cell(a, b, c, d);
            } else {
                mesh.add_cell(a, b, c);
                mesh.add_cell(a, c, d);
            }
        }
    return mesh.text();
}

void make_mesh_grid(int ni, int nj, const test_grid_options& options) {
    read_mesh(mesh_grid_text(ni, nj, options));
}

void make_irregular_mesh(int ni, int nj, unsigned seed, const test_grid_options& options) {
    lattice_mesh mesh(ni, nj, options);
    std::mt19937 random(seed);  // its numbers are the same everywhere; those of the distributions are not
    const auto shift = [&] { return 0.5 * (double(random()) / double(random.max()) - 0.5); };
    mesh.add_lattice_nodes([&](int, int) { return std::pair{shift(), shift()}; });
    for (int j = 0; j < nj; ++j)
        for (int i = 0; i < ni; ++i) {
            const int a = mesh.node(i, j), b = a + 1, d = mesh.node(i, j + 1), c = d + 1;
            const bool by_finer_wall = i == 0 && j >= nj / 2;
            if ((i + j) % 2 == 1 && !by_finer_wall) {
                mesh.add_cell(a, b, d);
                mesh.add_cell(b, c, d);
                continue;
            }
            mesh.add_cell(a, b, c);
            if (by_finer_wall) {
                const int middle = mesh.add_node(0.0, j + 0.5);
                mesh.add_cell(a, c, middle);
                mesh.add_cell(middle, c, d);
            } else {
                mesh.add_cell(a, c, d);
            }
        }
    read_mesh(mesh.text());
}

}  // namespace kor
