// The Cartesian grid: rows and columns of any width, some cells of which are active.
#include <cmath>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "grid/structured.h"

namespace kor {

namespace {

// Numbers and connects the active cells and closes their open faces.
void build_cartesian_grid(const cartesian_cells& input, const std::vector<float>& depths) {
    const auto& [coords_i, coords_j, cell_types] = input;
    const int ni = int(coords_i.size()), nj = int(coords_j.size());
    grid.ncfacemax = 4;
    grid.nfacedirmax = 2;
    grid.grid_ni = ni;
    grid.grid_nj = nj;
    grid.ncells_file = ni * nj;

    // The input cell across side k of input cell (i, j) when it is active; otherwise 0.
    const auto active = [&](int c) { return cell_types[std::size_t(c) - 1] > 0; };
    const auto neighbour = [&](int k, int i, int j) {
        const int in = i + side_x[k], jn = j + side_y[k];
        if (in < 1 || in > ni || jn < 1 || jn > nj) return 0;
        const int c = in + (jn - 1) * ni;
        return active(c) ? c : 0;
    };

    int ndummy = 0;
    grid.ncells = 0;
    grid.full2active.alloc_range(0, grid.ncells_file);
    for (int j = 1, c = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++c) {
            if (!active(c)) continue;
            grid.full2active(c) = ++grid.ncells;
            for (int k = 1; k <= 4; ++k) ndummy += neighbour(k, i, j) == 0;
        }
    grid.ncells_total = grid.ncells + ndummy;
    alloc_structured_cells();
    grid.cell_i.alloc(grid.ncells_total);
    grid.cell_j.alloc(grid.ncells_total);

    int dummy = grid.ncells;
    for (int j = 1, c = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++c) {
            const int a = grid.full2active(c);
            if (a == 0) continue;
            grid.cell_id(a) = c;
            grid.cell_i(a) = i;
            grid.cell_j(a) = j;
            grid.zb(a) = -depths[std::size_t(c) - 1];
            grid.cell_dx(a) = cell_width(coords_i, i);
            grid.cell_dy(a) = cell_width(coords_j, j);
            grid.x(a) = coords_i[std::size_t(i) - 1] - 0.5f * grid.cell_dx(a);
            grid.y(a) = coords_j[std::size_t(j) - 1] - 0.5f * grid.cell_dy(a);
            grid.ncface(a) = 4;
            for (int k = 1; k <= 4; ++k) {
                grid.face_dir(k, a) = k;
                const int n = grid.full2active(neighbour(k, i, j));
                grid.cell2cell(k, a) = n > 0 ? n : ++dummy;
                if (n == 0) set_dummy_cell(dummy, a, k);
            }
        }
}

void check_active_cells() {
    const auto position = [](int a) {
        return "i=" + integer(grid.cell_i(a), 6) + " j=" + integer(grid.cell_j(a), 6);
    };
    if (const int a = isolated_cell(); a > 0) diag_print_error("Invalid ocean cell at:", position(a));
    for (int a = 1; a <= grid.ncells; ++a)
        if (!std::isfinite(grid.zb(a))) diag_print_error("The depth is no number at:", position(a));
}

// The group part of a path: up to and including its last "/", or its first. One at the path's beginning,
// where it only stands for the root, does not count.
std::string group_to_last(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }
std::string group_to_first(const std::string& path) { return path.substr(0, path.find('/', 1) + 1); }

// Reads the grid file; whatever is missing in it stops the run.
class grid_file_reader {
  public:
    explicit grid_file_reader(const std::string& name) : name_(name) {
        zelb_open_file(name, zelb_read_only, file_, status_);
        if (status_ < 0)
            diag_print_error("Could not open grid file: ", name, "  " + zlOpenFailureCause(name, status_));
    }
    std::vector<int> int_property(const std::string& group_path, const std::string& name) {
        return property<int>(group_path, name, zelb_read_int_property);
    }
    std::vector<float> float_property(const std::string& group_path, const std::string& name) {
        return property<float>(group_path, name, zelb_read_numbers_property);
    }
    std::vector<float> first_step(const std::string& path, int n) {
        zl_group group;
        open(path, group);
        std::vector<float> values(n);
        zelb_read_numbers_timestep(group, 1, n, 1, values, status_);
        require(path, "");
        return values;
    }

  private:
    void require(const std::string& group_path, const std::string& name) const {
        if (status_ < 0)
            diag_print_error("Could not read from grid file: ", "  File: " + name_,
                             "  Path: " + group_path + name);
    }
    void open(const std::string& path, zl_group& group) {
        zelb_open_group(file_, path, group, status_);
        require(path, "");
    }
    template <class Value, class Read>
    std::vector<Value> property(const std::string& group_path, const std::string& name, Read read) {
        zl_group group;
        open(group_path, group);
        int n = 0;
        zelb_get_property_number(group, name, n, status_);
        require(group_path, name);
        std::vector<Value> values(n);
        read(group, name, n, values, status_);
        require(group_path, name);
        return values;
    }

    std::string name_;
    zl_file file_;
    zl_id status_ = 0;
};

// One latitude for each cell of the file's grid; none when they cannot be read.
std::vector<float> latitudes_in_file() {
    zl_file file;
    zl_group group;
    zl_id status = 0;
    int n = 0;
    zelb_open_file(grid.lat_file, zelb_read_only, file, status);
    if (status >= 0) zelb_open_group(file, group_to_last(grid.lat_path), group, status);
    if (status >= 0) zelb_get_property_number(group, "Lats", n, status);
    if (status < 0 || n != grid.ncells_file) return {};
    std::vector<float> values(n);
    zelb_read_numbers_property(group, "Lats", n, values, status);
    return status < 0 ? std::vector<float>{} : values;
}

}  // namespace

cartesian_cells read_cartesian_cells(const std::string& name, const std::string& celltype_path,
                                     const std::string& coordinate_path) {
    grid_file_reader file(name);
    cartesian_cells input;
    input.cell_types = file.int_property(group_to_last(celltype_path), "CellTypes");
    const std::string coordinates = group_to_first(coordinate_path);
    input.coords_i = file.float_property(coordinates, "CoordsI");
    input.coords_j = file.float_property(coordinates, "CoordsJ");
    const std::size_t ncells = input.cell_types.size(), ni = input.coords_i.size(),
                      nj = input.coords_j.size();
    if (ncells == 0 || ncells != ni * nj)
        diag_print_error("Grid structure is not understood by this code", "  File: " + name,
                         "  Cells: " + std::to_string(ncells) + ", columns: " + std::to_string(ni) +
                             ", rows: " + std::to_string(nj));
    return input;
}

std::vector<float> read_cartesian_depths(const std::string& file, const std::string& path, int ncells) {
    return grid_file_reader(file).first_step(path, ncells);
}

void read_grid_cart() {
    const cartesian_cells cells =
        read_cartesian_cells(grid.grid_file, grid.grid_celltype_path, grid.grid_depth_path);
    build_cartesian_grid(
        cells, read_cartesian_depths(grid.grid_file, grid.grid_depth_path, int(cells.cell_types.size())));
    check_active_cells();
}

void grid_read_lats() {
    if (grid.grid_type == grid_mesh)
        diag_print_error("Cell latitudes cannot be read on a mesh grid",
                         "  Give the latitude with the card AVERAGE_LATITUDE");
    std::vector<float> values = latitudes_in_file();
    if (values.empty()) {
        diag_print_warning("Could not read a latitude for each cell of the grid: ",
                           "  File: " + grid.lat_file, "  Path: " + grid.lat_path,
                           "  All take the average latitude: " + free_form(grid.grid_latitude) + " deg");
        return grid.cell_lat.fill(grid.grid_latitude);
    }
    if (values.size() > 1) values[0] = values[1];
    grid_full2active_scal(values, grid.cell_lat);
    for (int i = 1; i <= grid.ncells; ++i)
        if (!(std::abs(grid.cell_lat(i)) <= 90.0f))
            diag_print_error(
                "Invalid cell latitudes", "  File: " + grid.lat_file, "  Path: " + grid.lat_path,
                "  Cell " + std::to_string(grid_input_number(i)) + " has " + free_form(grid.cell_lat(i)));
}

void grid_settle_latitude() {
    if (grid.lat_path.empty() || grid.lat_path == "NONE") return;
    grid.cell_lat.alloc(grid.ncells_total);
    grid_read_lats();
    grid.grid_latitude = float(mean_over_active_cells(grid.cell_lat));
    grid.cell_lat.release();
}

}  // namespace kor
