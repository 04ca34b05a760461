// An initial condition in a file of text datasets: the water level and the current, each from the last step
// of the first dataset that has one of its names.
#include <algorithm>
#include <cmath>

#include "base/messages.h"
#include "grid/grid.h"
#include "io/ascii_datasets.h"
#include "numerics/interpolation/interpolation.h"
#include "output/hotstart/hotstart.h"
#include "state/flow_state.h"
#include "state/output_state.h"

namespace kor {

namespace {

constexpr float no_value = -999.0f;

const ascii_dataset* find_dataset(const std::vector<ascii_dataset>& datasets,
                                  std::initializer_list<std::string_view> names, const char* wrong_size) {
    for (const ascii_dataset& dataset : datasets) {
        if (std::find(names.begin(), names.end(), dataset.name) == names.end()) continue;
        if (dataset.nd != grid.ncells_file) diag_print_error("Invalid initial conditions size", wrong_size);
        if (dataset.ntimes < 1)
            diag_print_error("Invalid initial conditions", "  No time step in: " + dataset.name);
        return &dataset;
    }
    return nullptr;
}

// From the value of each input cell or node.
template <class PointValue>
cell_array<float> on_cells(const ascii_dataset& dataset, PointValue value) {
    std::vector<float> points(dataset.nd);
    for (int j = 1; j <= dataset.nd; ++j) points[j - 1] = float(value(j));
    if (!std::all_of(points.begin(), points.end(), [](float point) { return std::isfinite(point); }))
        diag_print_error("Invalid initial conditions", "  A value is not a number in: " + dataset.name);
    cell_array<float> cells(grid.ncells_total);
    if (grid.ncells_mesh > 0)
        interp_node2cell_scal(points, cells);
    else
        grid_full2active_scal(points, cells);
    return cells;
}

cell_array<float> last_values(const ascii_dataset& dataset, int component) {
    return on_cells(dataset, [&](int j) { return dataset.values(j, component, dataset.ntimes); });
}

// False when its last step has no flags. On a mesh a cell is wet when all its nodes are active.
bool take_wet_cells(const ascii_dataset* dataset) {
    if (!dataset || dataset->istat != 1) return false;
    const cell_array<float> active =
        on_cells(*dataset, [&](int j) { return dataset->flags(j, dataset->ntimes); });
    for (int i = 1; i <= grid.ncells; ++i) flow.iwet(i) = active(i) >= 1.0f;
    return true;
}

void take_velocity(const ascii_dataset& dataset, bool flagged) {
    const cell_array<float> u = last_values(dataset, 1), v = last_values(dataset, 2);
    for (int i = 1; i <= grid.ncells; ++i) {
        const bool still = (flagged && flow.iwet(i) == 0) || u(i) == no_value;
        flow.u(i) = still ? 0.0f : u(i);
        flow.v(i) = still ? 0.0f : v(i);
    }
}

}  // namespace

void ic_read_ascii() {
    const input_place place([] { return hotstart.ic_file; });
    std::vector<ascii_dataset> scalars, vectors;
    dset_ascii_read(hotstart.ic_file, scalars, vectors);
    if (scalars.empty() && vectors.empty())
        diag_print_error("Invalid initial conditions", "  The file holds no text dataset",
                         "  (The name of a data file ends with .h5, in small letters)");

    const ascii_dataset* level =
        find_dataset(scalars, {"Water_Elevation", "Water_Surface_Elevation", "Water_Level", "wse", "WSE"},
                     "  Size of dataset does not match grid");
    const ascii_dataset* velocity = find_dataset(
        vectors,
        {"Current_Velocity", "Water_Velocity", "Depth-Averaged_Current_Velocity", "Depth-Averaged_Velocity"},
        "  Size of dataset does not match grid.");
    if (!level && !velocity)
        diag_print_warning("The initial conditions hold neither water level nor current: ",
                           "  " + hotstart.ic_file);

    if (level) {
        flow.eta = last_values(*level, 1);
        for (int i = 1; i <= grid.ncells; ++i) flow.p(i) = gravity * flow.eta(i);
    }
    // Without flags the wet cells are still those of the level 0, which say nothing of this state.
    const bool level_flagged = take_wet_cells(level), velocity_flagged = take_wet_cells(velocity);
    if (velocity) take_velocity(*velocity, level_flagged || velocity_flagged);
}

}  // namespace kor
