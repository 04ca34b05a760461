// The way to the datasets of an initial-condition file. Nothing later would notice a state that is not this
// grid's, so each dataset is checked before the model takes it.
#include <algorithm>
#include <cmath>
#include <filesystem>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "io/datasets.h"
#include "numerics/interpolation/interpolation.h"
#include "output/dataset_table.h"
#include "output/hotstart/hotstart.h"
#include "state/output_state.h"

namespace kor {

namespace {

constexpr float no_value = -999.0f;

// The folder of the input may be closed to this run.
std::string in_folder_for_temporaries(const std::string& file) {
    std::error_code error;
    return (std::filesystem::temp_directory_path(error) / system_path(file).filename()).string();
}

}  // namespace

cell_array<float> rounded_by_nodes(const cell_array<float>& values) {
    std::vector<float> at_nodes(grid.nnodes);
    cell_array<float> rounded(grid.ncells_total);
    interp_cell2node_scal(values, at_nodes, all_cells);
    interp_node2cell_scal(at_nodes, rounded);
    return rounded;
}

saved_state::saved_state() : copy_(in_folder_for_temporaries(hotstart.ic_file)) {
    std::error_code error;
    if (!std::filesystem::copy_file(system_path(hotstart.ic_file), system_path(copy_.name()), error))
        diag_print_error(
            "Could not copy the Initial Condition File: ", hotstart.ic_file, "  To: " + copy_.name(),
            "  " + (zlIsFileBusy(hotstart.ic_file) ? "It is in use by another program" : error.message()));
    zl_id status = 0;
    zelb_open_file(copy_.name(), zelb_read_only, file_, status);
    if (status < 0)
        diag_print_error("Could not open file: ", hotstart.ic_file,
                         "  " + zlOpenFailureCause(copy_.name(), status));
}

void saved_state::refuse(const std::string& reason) const {
    diag_print_error("Invalid initial conditions", "  File: " + hotstart.ic_file, "  Path: " + path_,
                     "  " + reason);
}

bool saved_state::has(const std::string& dataset) const {
    zl_group group;
    zl_id status = 0;
    zelb_open_group(file_, trimmed(hotstart.ic_folder) + dataset, group, status);
    return status >= 0;
}

array1<float> saved_state::array_of(const std::string& group, const std::string& name) const {
    return dset_read_real_property(copy_.name(), group, name);
}

bool saved_state::find(const std::string& name) {
    const std::string path = trimmed(hotstart.ic_folder) + name;
    zl_group dataset;
    zl_id status = 0;
    zelb_open_group(file_, path, dataset, status);
    if (status < 0) return false;
    path_ = path;

    if (zlIsSparseDataset(dataset)) return true;  // it names its cells
    int count = 0;
    zelb_get_dataset_num_values(dataset, count, status);
    if (status < 0) refuse("The dataset cannot be read");
    if (count != grid.ncells_file)
        refuse("Size of dataset does not match grid: " + free_form(count) + " values instead of " +
               free_form(grid.ncells_file));
    return true;
}

std::vector<cell_array<float>> saved_state::own_values(const std::string& name,
                                                       std::size_t components) const {
    const array1<float> stored = array_of(own_values_group, name);
    if (grid.ncells_mesh == 0 || stored.size() != components * std::size_t(grid.ncells)) return {};
    std::vector<cell_array<float>> own(components, cell_array<float>(grid.ncells_total));
    const cell_array<int> listed = grid_listed_cells();
    const float* next = stored.begin();
    for (cell_array<float>& values : own)
        for (int place = 1; place <= grid.ncells; ++place) values(listed(place)) = *next++;
    return own;
}

// Puts the cells' own values in place of those that the nodes gave, wherever the nodes still have what comes
// of them. Elsewhere someone has changed the dataset since, and that counts.
void saved_state::find_own_values(const std::string& name,
                                  std::initializer_list<cell_array<float>*> components) {
    const std::vector<cell_array<float>> own = own_values(name, components.size());
    rounded_.alloc(grid.ncells, grid.ncells_mesh > 0 && own.empty());
    if (own.empty()) return;
    auto values = own.begin();
    for (const cell_array<float>* component : components) {
        const cell_array<float> expected = rounded_by_nodes(*values++);
        for (int i = 1; i <= grid.ncells; ++i)
            if (!(std::abs(expected(i) - (*component)(i)) <= 1e-5f * std::max(1.0f, std::abs(expected(i)))))
                rounded_(i) = true;
    }
    values = own.begin();
    for (cell_array<float>* component : components) {
        for (int i = 1; i <= grid.ncells; ++i)
            if (!rounded_(i)) (*component)(i) = (*values)(i);
        ++values;
    }
}

void saved_state::take(const cell_array<float>& stored, cell_array<float>& values, gaps rule) const {
    if (!std::isfinite(time_)) refuse("Its time is not a number");
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!std::isfinite(stored(i)))
            refuse("The value of cell " + free_form(grid_input_number(i)) + " is not a number");
        if (stored(i) == no_value && rule == no_gaps) refuse("An active cell of this grid has no value");
        if (stored(i) != no_value || rule == gaps_count) values(i) = stored(i);
    }
}

bool saved_state::read(const std::string& name, cell_array<float>& values, gaps rule) {
    if (!find(name)) return false;
    cell_array<float> stored(grid.ncells_total);
    if (dset_read_scalar_last(copy_.name(), path_, steps_, stored, start_day_, time_, hotstart.ic_file) !=
        dset_ok)
        refuse("The dataset cannot be read");
    find_own_values(name, {&stored});
    take(stored, values, rule);
    return true;
}

// Between nodes that have been changed and others, the mean share of the mean whole is not what the nodes
// have.
bool saved_state::read_share(const std::string& name, const std::string& whole, cell_array<float>& values) {
    if (!read(name, values)) return false;
    if (grid.ncells_mesh == 0 || whole.empty()) return true;
    const cell_array<float> weighted = dset_read_weighted_last(copy_.name(), path_, whole);
    for (int i = 1; i <= grid.ncells; ++i)
        if (rounded_(i) && weighted(i) != no_value) values(i) = weighted(i);
    return true;
}

bool saved_state::read(const std::string& name, cell_array<float>& x, cell_array<float>& y) {
    if (!find(name)) return false;
    cell_array<float> stored_x(grid.ncells_total), stored_y(grid.ncells_total);
    if (dset_read_vector_last(copy_.name(), path_, steps_, stored_x, stored_y, start_day_, time_,
                              hotstart.ic_file) != dset_ok)
        refuse("The dataset cannot be read");
    find_own_values(name, {&stored_x, &stored_y});
    take(stored_x, x, gaps_keep);
    take(stored_y, y, gaps_keep);
    return true;
}

}  // namespace kor
