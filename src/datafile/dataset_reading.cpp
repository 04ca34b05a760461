// Questions to dataset groups and reading of their values, dense and sparse. A sparse group has a dataset
// "Indices" that names, for each stored entry of a step, its position among all values; -1 marks an entry
// without a value.

#include <algorithm>
#include <climits>

#include "datafile/datasets.h"
#include "datafile/files.h"
#include "datafile/object_primitives.h"
#include "datafile/properties.h"
#include "datafile/timestep_engine.h"

namespace kor {
namespace {

struct dataset_kind {
    const char* grouptype;
    int rank;  // of "Values": steps, values and, in a vector, components
};
constexpr dataset_kind scalar{"DATASET SCALAR", 2}, vector{"DATASET VECTOR", 3};

bool is_of_kind(zl_id group, const dataset_kind& kind) { return zlpGroupIsOfType(group, kind.grouptype); }
bool is_dataset_group(zl_id group) { return is_of_kind(group, scalar) || is_of_kind(group, vector); }

// Extent of one dimension of a dataset that must have the given rank.
zl_id extent_of(zl_id dataset, const char* name, int rank, int dimension, int& extent) {
    open_dataset found;
    if (found.open(dataset, name) < 0 || found.rank() != rank || found.size[dimension] > INT_MAX) {
        return zl_wrong_object;
    }
    extent = static_cast<int>(found.size[dimension]);
    return 1;
}

zl_id read_units(zl_id dataset, const char* name, std::size_t longest, std::string& units) {
    std::string text;
    if (!is_dataset_group(dataset) || zlpReadStringAttribute(dataset, name, text) < 0 ||
        text.size() > longest) {
        return zl_wrong_object;
    }
    units = text;
    return 1;
}

template <class T>
zl_id read_series(zl_id dataset, const char* name, int count, T* values) {
    return is_dataset_group(dataset) ? zltReadDset1D(dataset, name, count, values) : zl_wrong_object;
}

// Block of steps × values (× c components in a vector); steps and values count from 1 here.
dataset_block block_of(const dataset_kind& kind, int step, int steps, int first, int n, int c = 1) {
    dataset_block block{{hsize_t(step) - 1, hsize_t(first) - 1, 0}, {hsize_t(steps), hsize_t(n), hsize_t(c)}};
    block.start.resize(kind.rank);
    block.count.resize(kind.rank);
    return block;
}

bool is_sparse(zl_id dataset) { return h5_dataset(H5Dopen2(dataset, "Indices", H5P_DEFAULT)) >= 0; }

// Goes through a row of "Indices" in pieces: visit(first entry of the piece, from 1; the piece) is negative
// to stop.
template <class Visit>
zl_id visit_indices(zl_id dataset, const dataset_kind& kind, int step, Visit&& visit) {
    int entries = 0;
    if (extent_of(dataset, "Values", kind.rank, 1, entries) < 0) return zl_wrong_object;
    const std::int64_t piece_size = zlpGetReadPieceSize();
    std::vector<int> piece;
    for (std::int64_t begin = 0; begin < entries; begin += piece_size) {
        piece.resize(std::min(piece_size, entries - begin));
        const int first = static_cast<int>(begin) + 1, n = static_cast<int>(piece.size());
        zl_id status = zltReadPortion(dataset, "Indices", block_of(scalar, step, 1, first, n), piece.data());
        if (status >= 0) status = visit(first, piece);
        if (status < 0) return status;
    }
    return 1;
}

// Values first to first + n - 1 of one step, of c components each (1 in a scalar).
template <class T>
zl_id read_timestep(zl_id dataset, const dataset_kind& kind, int step, int first, int n, int c, T* values) {
    if (c < 1 || !is_of_kind(dataset, kind)) return zl_wrong_object;
    if (!is_sparse(dataset))
        return zltReadPortion(dataset, "Values", block_of(kind, step, 1, first, n, c), values);
    std::vector<T> stored;
    return visit_indices(dataset, kind, step, [&](int begin, const std::vector<int>& indices) {
        stored.resize(indices.size() * c);
        const dataset_block piece = block_of(kind, step, 1, begin, static_cast<int>(indices.size()), c);
        const zl_id status = zltReadPortion(dataset, "Values", piece, stored.data());
        if (status < 0) return status;
        for (std::size_t j = 0; j < indices.size(); ++j) {
            const std::int64_t position = std::int64_t(indices[j]) - first;
            if (indices[j] == -1 || position < 0 || position >= n) continue;
            std::copy_n(&stored[j * c], c, values + position * c);
        }
        return status;
    });
}

// Entry (from 1) of a step that holds the position, 0 when none does.
zl_id zlpFindSparseIndex(zl_id dataset, const dataset_kind& kind, int step, int position, int& entry) {
    entry = 0;
    return visit_indices(dataset, kind, step, [&](int begin, const std::vector<int>& indices) -> zl_id {
        const auto found = std::find(indices.begin(), indices.end(), position);
        if (entry == 0 && found != indices.end()) entry = begin + static_cast<int>(found - indices.begin());
        return 1;
    });
}

template <class T>
zl_id read_at_index(zl_id dataset, const dataset_kind& kind, int index, int first_step, int steps, int c,
                    T* values) {
    if (c < 1 || !is_of_kind(dataset, kind)) return zl_wrong_object;
    if (!is_sparse(dataset))
        return zltReadPortion(dataset, "Values", block_of(kind, first_step, steps, index, 1, c), values);
    for (int i = 0; i < steps; ++i, values += c) {
        int entry = 0;
        zl_id status = zlpFindSparseIndex(dataset, kind, first_step + i, index, entry);
        if (status >= 0 && entry > 0) {
            status =
                zltReadPortion(dataset, "Values", block_of(kind, first_step + i, 1, entry, 1, c), values);
        }
        if (status < 0) return status;
    }
    return 1;
}

zl_id read_at_indices(zl_id dataset, const dataset_kind& kind, int count, const int* indices, int first_step,
                      int steps, int c, float* values) {
    if (c < 1 || !is_of_kind(dataset, kind)) return zl_wrong_object;
    extents points;
    for (int step = first_step; step < first_step + steps; ++step) {
        for (int i = 0; i < count; ++i) {
            for (int k = 0; k < c; ++k) {
                points.insert(points.end(), {hsize_t(step) - 1, hsize_t(indices[i]) - 1});
                if (kind.rank == 3) points.push_back(k);
            }
        }
    }
    return zltDsetFloatElements(dataset, false, "Values", kind.rank, points, values);
}

}  // namespace

// ---- Questions

zl_id zlGetGroupPathsSizeForScalarDatasets(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, scalar.grouptype, count, length, false);
}
zl_id zlGetGroupPathsForScalarDatasets(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, scalar.grouptype, count, length, paths, false);
}
zl_id zlGetGroupPathsSizeForVectorDatasets(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, vector.grouptype, count, length, false);
}
zl_id zlGetGroupPathsForVectorDatasets(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, vector.grouptype, count, length, paths, false);
}
zl_id zlGetGroupPathsSizeForStations(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, "Station", count, length, false);
}
zl_id zlGetGroupPathsForStations(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, "Station", count, length, paths, false);
}
zl_id zlOpenScalarDatasetsGroup(zl_id parent) {
    zl_id group = -1;
    return zlOpenGroup(parent, scalar.grouptype, group);
}
zl_id zlOpenVectorDatasetsGroup(zl_id parent) {
    zl_id group = -1;
    return zlOpenGroup(parent, vector.grouptype, group);
}

zl_id zlGetDatasetNumTimes(zl_id dataset, int& count) {
    // Callers reserve memory by the count: it must not be more than the file holds.
    int stored = 0, num_times = -1;
    if (!is_dataset_group(dataset) || extent_of(dataset, "Times", 1, 0, stored) < 0 ||
        zlGetPropertyNumber(dataset, "Times", stored) < 0)
        return zl_wrong_object;
    const bool counted = zlpAttributeExists(dataset, "NumTimes") &&
                         zlpReadIntAttribute(dataset, "NumTimes", 1, &num_times) >= 0;
    if (counted && num_times > stored) return zl_inconsistent_sizes;
    count = counted ? num_times : stored;
    return 1;
}

zl_id zlGetDatasetNumValues(zl_id dataset, int& count) {
    if (is_of_kind(dataset, vector)) return extent_of(dataset, "Values", 3, 1, count);
    if (!is_of_kind(dataset, scalar)) return zl_wrong_object;
    if (!is_sparse(dataset)) return extent_of(dataset, "Values", 2, 1, count);
    int valid = 0;
    const zl_id status =
        visit_indices(dataset, scalar, 1, [&](int, const std::vector<int>& indices) -> zl_id {
            valid += static_cast<int>(indices.size() - std::count(indices.begin(), indices.end(), -1));
            return 1;
        });
    if (status >= 0) count = valid;
    return status;
}

bool zlIsSparseDataset(zl_id dataset) { return dataset_exists(dataset, "Indices"); }

zl_id zlGetDatasetNumActive(zl_id dataset, int& count) {
    if (!is_dataset_group(dataset)) return zl_wrong_object;
    if (dataset_exists(dataset, "Active")) return extent_of(dataset, "Active", 2, 1, count);
    count = 0;
    return 1;
}

zl_id zlGetDatasetVecNumComponents(zl_id dataset, int& count) {
    return is_of_kind(dataset, vector) ? extent_of(dataset, "Values", 3, 2, count) : zl_wrong_object;
}

zl_id zlGetDatasetTimeUnits(zl_id dataset, std::string& units) {
    return read_units(dataset, "TimeUnits", 25, units);
}
zl_id zlGetDatasetUnits(zl_id dataset, std::string& units) {
    return read_units(dataset, "DatasetUnits", 100, units);
}

// ---- Series

zl_id zlReadDatasetTimes(zl_id dataset, int count, double* times) {
    return read_series(dataset, "Times", count, times);
}
zl_id zlReadDatasetTime(zl_id dataset, int timestep, double& time) {
    if (!is_dataset_group(dataset)) return zl_wrong_object;
    return read_blocks(dataset, "Times", {{{hsize_t(timestep) - 1}, {1}}}, H5T_NO_CLASS,
                       native_type<double>(), &time);
}
zl_id zlReadDatasetMins(zl_id dataset, int count, float* minima) {
    return read_series(dataset, "Mins", count, minima);
}
zl_id zlReadDatasetMaxs(zl_id dataset, int count, float* maxima) {
    return read_series(dataset, "Maxs", count, maxima);
}
zl_id zlReadDatasetMinsDouble(zl_id dataset, int count, double* minima) {
    return read_series(dataset, "Mins", count, minima);
}
zl_id zlReadDatasetMaxsDouble(zl_id dataset, int count, double* maxima) {
    return read_series(dataset, "Maxs", count, maxima);
}

zl_id zlReadActiveValuesTimestep(zl_id dataset, int timestep, int n, unsigned char* active) {
    return is_dataset_group(dataset)
               ? zltReadPortion(dataset, "Active", block_of(scalar, timestep, 1, 1, n), active)
               : zl_wrong_object;
}
zl_id zlReadActiveValuesAtIndex(zl_id dataset, int index, int first_step, int steps, unsigned char* active) {
    return is_dataset_group(dataset)
               ? zltReadPortion(dataset, "Active", block_of(scalar, first_step, steps, index, 1), active)
               : zl_wrong_object;
}

static zl_id store_flags(zl_id status, const std::vector<unsigned char>& bytes, int* flags) {
    if (status >= 0)
        std::transform(bytes.begin(), bytes.end(), flags, [](unsigned char b) { return b != 0; });
    return status;
}
void zelb_read_active_values_timestep(zl_id dataset, int timestep, int n, model_array<int> active,
                                      zl_id& status) {
    std::vector<unsigned char> bytes(std::max(n, 0));
    status = store_flags(zlReadActiveValuesTimestep(dataset, timestep, n, bytes.data()), bytes, active);
}
void zelb_read_active_values_at_index(zl_id dataset, int index, int first_step, int steps,
                                      model_array<int> active, zl_id& status) {
    std::vector<unsigned char> bytes(std::max(steps, 0));
    status = store_flags(zlReadActiveValuesAtIndex(dataset, index, first_step, steps, bytes.data()), bytes,
                         active);
}

// ---- Time steps

zl_id zlReadScalarValuesTimestep(zl_id dataset, int timestep, int n, float* values) {
    return read_timestep(dataset, scalar, timestep, 1, n, 1, values);
}
zl_id zlReadScalarValuesTimestepDouble(zl_id dataset, int timestep, int n, double* values) {
    return read_timestep(dataset, scalar, timestep, 1, n, 1, values);
}
zl_id zlReadScalarValuesTimestepInt(zl_id dataset, int timestep, int n, int* values) {
    return is_of_kind(dataset, scalar)
               ? zltReadPortion(dataset, "Values", block_of(scalar, timestep, 1, 1, n), values)
               : zl_wrong_object;
}
zl_id zlReadScalarValuesTimestepFloatPortion(zl_id dataset, int timestep, int first, int n, float* values) {
    return read_timestep(dataset, scalar, timestep, first, n, 1, values);
}
zl_id zlReadScalarValuesTimestepDoublePortion(zl_id dataset, int timestep, int first, int n, double* values) {
    return read_timestep(dataset, scalar, timestep, first, n, 1, values);
}

zl_id zlReadVectorValuesTimestep(zl_id dataset, int timestep, int n, int c, float* values) {
    return read_timestep(dataset, vector, timestep, 1, n, c, values);
}
zl_id zlReadVectorValuesTimestepDouble(zl_id dataset, int timestep, int n, int c, double* values) {
    return read_timestep(dataset, vector, timestep, 1, n, c, values);
}
zl_id zlReadVectorValuesTimestepFloatPortion(zl_id dataset, int timestep, int first, int n, int c,
                                             float* values) {
    return read_timestep(dataset, vector, timestep, first, n, c, values);
}
zl_id zlReadVectorValuesTimestepDoublePortion(zl_id dataset, int timestep, int first, int n, int c,
                                              double* values) {
    return read_timestep(dataset, vector, timestep, first, n, c, values);
}

zl_id zlReadNumbersTimestep(zl_id dataset, int timestep, int n, int c, float* values) {
    const dataset_kind& kind = c == 1 ? scalar : vector;
    const H5T_class_t stored = zlpNumberClass(dataset, "Values");
    if (stored == H5T_FLOAT || is_sparse(dataset) || !is_of_kind(dataset, kind))
        return read_timestep(dataset, kind, timestep, 1, n, c, values);
    return read_blocks(dataset, "Values", {block_of(kind, timestep, 1, 1, n, c)}, stored,
                       native_type<float>(), values);
}

// ---- Points over time

zl_id zlReadScalarValuesAtIndex(zl_id dataset, int index, int first_step, int steps, float* values) {
    return read_at_index(dataset, scalar, index, first_step, steps, 1, values);
}
zl_id zlReadScalarDoubleValuesAtIndex(zl_id dataset, int index, int first_step, int steps, double* values) {
    return read_at_index(dataset, scalar, index, first_step, steps, 1, values);
}
zl_id zlReadScalarIntValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int* values) {
    return read_at_index(dataset, scalar, index, first_step, steps, 1, values);
}
zl_id zlReadVectorValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int c, float* values) {
    return read_at_index(dataset, vector, index, first_step, steps, c, values);
}
zl_id zlReadVectorDoubleValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int c,
                                      double* values) {
    return read_at_index(dataset, vector, index, first_step, steps, c, values);
}
zl_id zlReadScalarValuesAtIndices(zl_id dataset, int count, const int* indices, int first_step, int steps,
                                  float* values) {
    return read_at_indices(dataset, scalar, count, indices, first_step, steps, 1, values);
}
zl_id zlReadVectorValuesAtIndices(zl_id dataset, int count, const int* indices, int first_step, int steps,
                                  int c, float* values) {
    return read_at_indices(dataset, vector, count, indices, first_step, steps, c, values);
}

std::vector<double> dataset_times(zl_id dataset) {
    int count = 0;
    zl_id status = 0;
    zelb_get_dataset_num_times(dataset, count, status);
    std::vector<double> times(status >= 0 ? count : 0);
    if (!times.empty()) zelb_read_dataset_times(dataset, count, times, status);
    if (status < 0) times.clear();
    return times;
}

}  // namespace kor
