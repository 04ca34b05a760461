// Counting of time steps by "NumTimes", and access to single points of a dataset.

#include "datafile/timestep_engine.h"

#include <climits>

#include "datafile/object_primitives.h"

namespace kor {
namespace {

// Writes or reads the floats that select(dataset) chooses.
template <class Select>
zl_id transfer_selected(zl_id group, bool write, const std::string& name, float* values, Select&& select) {
    open_dataset dataset;
    if (dataset.open(group, name) < 0 || dataset.stored_class != H5T_FLOAT) return zl_wrong_object;
    if (const zl_id status = select(dataset); status < 0) return status;
    const hsize_t points = H5Sget_select_npoints(dataset.space);
    const h5_space memory(H5Screate_simple(1, &points, nullptr));
    return write ? H5Dwrite(dataset.id, native_type<float>(), memory, dataset.space, H5P_DEFAULT, values)
                 : H5Dread(dataset.id, native_type<float>(), memory, dataset.space, H5P_DEFAULT, values);
}

}  // namespace

zl_id zltGetSimpleDataspaceInfoFromName(zl_id group, const std::string& name, bool one_less, extents& size,
                                        extents& maximum) {
    open_dataset dataset;
    const zl_id status = dataset.open(group, name, zltStepsHeld(group, one_less ? 1 : 0));
    if (status < 0) return status;
    size = dataset.size;
    maximum = dataset.maximum;
    return 0;
}

hsize_t zltStepsHeld(zl_id group, int raised) {
    int count = 0;
    zltReadNumTimes(group, count);
    return count > raised ? hsize_t(count - raised) : H5S_UNLIMITED;
}

zl_id zltReadNumTimes(zl_id group, int& count) {
    if (!zlpAttributeExists(group, "NumTimes") || zlpReadIntAttribute(group, "NumTimes", 1, &count) < 0)
        count = -1;
    return 1;
}

zl_id zltIncrementNumTimes(zl_id group) {
    int count = 0;
    zltReadNumTimes(group, count);
    if (count >= 0 && count < INT_MAX) zlpWriteIntAttribute(group, "NumTimes", 1, &++count);
    return 1;
}

zl_id zltSelectElements(const open_dataset& dataset, int rank, const extents& coordinates) {
    if (rank < 1 || dataset.rank() != rank) return zl_wrong_object;
    for (std::size_t i = 0; i < coordinates.size(); ++i) {
        if (coordinates[i] >= dataset.size[i % rank]) return zl_wrong_selection;
    }
    const zl_id status =
        H5Sselect_elements(dataset.space, H5S_SELECT_SET, coordinates.size() / rank, coordinates.data());
    return status < 0 ? status : 1;
}

zl_id zltDset2DFloatPortions(zl_id group, bool write, const std::string& name,
                             const std::vector<dataset_block>& blocks, float* values) {
    return transfer_selected(group, write, name, values, [&](const open_dataset& dataset) {
        return zltSelectHyperslabs(dataset, blocks);
    });
}

zl_id zltDsetFloatElements(zl_id group, bool write, const std::string& name, int rank,
                           const extents& coordinates, float* values) {
    return transfer_selected(group, write, name, values, [&](const open_dataset& dataset) {
        return zltSelectElements(dataset, rank, coordinates);
    });
}

}  // namespace kor
