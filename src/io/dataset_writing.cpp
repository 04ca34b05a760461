// Adds steps to the datasets of data files, which grow during the run.
#include <vector>

#include "base/messages.h"
#include "base/text.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "io/datasets.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/output_state.h"

namespace kor {

namespace {

enum dataset_kind { scalar_dataset = 1, vector_dataset = 2 };  // and the number of components

message_lines with_cause(message_lines lines, const std::string& file) {
    if (const std::string cause = zlWriteFailureCause(trimmed(file)); !cause.empty())
        lines.push_back("  Cause: " + cause);
    return lines;
}

// Whether all was written: the disk may turn out to be full only when the file is closed.
bool closed_whole(zl_file& data, zl_group& group, zl_id status, const std::string& file,
                  const std::string& path) {
    const zl_id closed[] = {zlCloseGroup(group.release()), zlCloseFile(data.release())};
    const bool written = status >= 0 && closed[0] >= 0 && closed[1] >= 0;
    if (!written)
        diag_warn_lost_results(
            with_cause({"Could not write dataset: ", "  File: " + trimmed(file), "  Path: " + path}, file));
    return written;
}

bool write_step(dataset_kind kind, const std::string& file, const std::string& path, const std::string& units,
                double time, const std::vector<float>& values) {
    zl_file data;
    zl_group dataset;
    zl_id status = 0;
    zelb_open_file(file, !zelb_read_only, data, status);
    if (status < 0) zelb_create_file(file, false, data, status);
    if (status >= 0) dset_create(data, path, dataset.out(), kind, units, status);
    if (status < 0) {
        data.reset();
        const char* what = kind == scalar_dataset ? "Could not create scalar dataset: "
                                                  : "Could not create vector dataset: ";
        diag_print_error(with_cause({what, path, "  File: " + trimmed(file)}, file));
    }

    if (kind == scalar_dataset)
        zelb_write_scalar_timestep(dataset, time, grid.ncells_file, values, status);
    else
        zelb_write_vector_timestep(dataset, time, grid.ncells_file, kind, values, status);
    return closed_whole(data, dataset, status, file, path);
}

}  // namespace

bool dset_write_scalar(const std::string& file, const std::string& group, const std::string& name,
                       const cell_array<float>& values, const std::string& units, double time, int mode) {
    std::vector<float> stored(grid.ncells_file);
    if (grid.ncells_mesh > 0)
        interp_cell2node_scal(values, stored, mode);
    else
        grid_active2full_scal(values, stored, mode);
    return write_step(scalar_dataset, file, trimmed(group) + trimmed(name), units, time, stored);
}

bool dset_write_vector(const std::string& file, const std::string& group, const std::string& name,
                       const cell_array<float>& u, const cell_array<float>& v, const std::string& units,
                       double time, int mode) {
    std::vector<float> stored(2 * std::size_t(grid.ncells_file));
    if (grid.ncells_mesh > 0)
        interp_cell2node_vec(u, v, stored, mode);
    else
        grid_active2full_vec(u, v, stored, mode);
    return write_step(vector_dataset, file, trimmed(group) + trimmed(name), units, time, stored);
}

bool dset_write_real_property(const std::string& file, const std::string& path, const std::string& name,
                              const std::vector<float>& values) {
    zl_file data;
    zl_group group;
    zl_id status = 0;
    zelb_open_file(file, !zelb_read_only, data, status);
    if (status >= 0) {
        zelb_open_group(data, path, group, status);
        if (status < 0) zelb_create_generic_group(data, path, group, status);
    }
    if (status >= 0)
        zelb_write_float_property(group, name, int(values.size()), values, out.zelb_compression, status);
    return closed_whole(data, group, status, file, path + "/" + name);
}

void dset_create(zl_id file, const std::string& path, zl_id& dataset, int kind, const std::string& units,
                 zl_id& status) {
    if (kind != scalar_dataset && kind != vector_dataset) return;
    zelb_open_group(file, path, dataset, status);
    if (status >= 0) return;

    const auto& create = kind == scalar_dataset ? zlCreateScalarDataset : zlCreateVectorDataset;
    status = create(file, trimmed(path), trimmed(units), "Hours", out.zelb_compression, dataset);
    if (status < 0) return;
    const float null_value = -999.0f;
    zl_group properties;
    zl_id ignored = 0;
    zelb_write_reftime(dataset, timing.ref_julian, ignored);
    zelb_create_property_group(dataset, properties, ignored);
    zelb_write_float_property(properties, "nullvalue", 1, &null_value, -1, ignored);
    if (kind == scalar_dataset) {
        zelb_write_dataset_location(dataset, 0, ignored);
    } else {
        zelb_write_local_coords(dataset, ignored);  // along the grid's axes
        zelb_write_dataset_location_ij(dataset, 0, 0, ignored);
    }
}

}  // namespace kor
