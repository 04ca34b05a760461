#pragma once

#include <string>
#include <vector>

#include "datafile/dataset_primitives.h"

// Only for the sources of this folder: the datasets of a dataset group, whose first dimension counts time
// steps. Where the group has the attribute "NumTimes", they are taken to hold only that many: any steps
// beyond it are left out of a whole read and overwritten by the next append. The appends here take
// "NumTimes" to count the new step already.

namespace kor {

// Extents with the first one cut to "NumTimes", or to one less.
zl_id zltGetSimpleDataspaceInfoFromName(zl_id group, const std::string& name, bool one_less, extents& size,
                                        extents& maximum);
// The most steps that a dataset of the group is taken to hold, less those of which "NumTimes" was raised
// already.
hsize_t zltStepsHeld(zl_id group, int raised = 0);
zl_id zltReadNumTimes(zl_id group, int& count);  // -1 when absent
zl_id zltIncrementNumTimes(zl_id group);

// ---- Whole reads of exactly n steps

template <class T>
zl_id zltReadDset1D(zl_id group, const std::string& name, int n, T* values) {
    return read_whole(group, name, {hsize_t(n)}, H5T_NO_CLASS, native_type<T>(), values, zltStepsHeld(group));
}
inline zl_id zltReadDset1DDouble(zl_id group, const std::string& name, int n, double* values) {
    return zltReadDset1D(group, name, n, values);
}
inline zl_id zltReadDset1DFloat(zl_id group, const std::string& name, int n, float* values) {
    return zltReadDset1D(group, name, n, values);
}

// ---- Portions; steps beyond "NumTimes" can be read as long as they are stored

// Any rank and type. Failures of two-dimensional reads into doubles are printed on the console.
template <class T>
zl_id zltReadPortion(zl_id group, const std::string& name, const dataset_block& block, T* values) {
    const bool reports = std::is_same_v<T, double> && block.start.size() == 2;
    return read_block(group, name, block, values,
                      reports ? read_report::timestep_engine : read_report::silent);
}
inline zl_id zltReadDset2DFloatPortion(zl_id group, const std::string& name, hsize_t row, hsize_t rows,
                                       hsize_t column, hsize_t columns, float* values) {
    return zltReadPortion(group, name, {{row, column}, {rows, columns}}, values);
}
inline zl_id zltReadDset2DDoublePortion(zl_id group, const std::string& name, hsize_t row, hsize_t rows,
                                        hsize_t column, hsize_t columns, double* values) {
    return zltReadPortion(group, name, {{row, column}, {rows, columns}}, values);
}
inline zl_id zltReadDset2DIntPortion(zl_id group, const std::string& name, hsize_t row, hsize_t rows,
                                     hsize_t column, hsize_t columns, int* values) {
    return zltReadPortion(group, name, {{row, column}, {rows, columns}}, values);
}
inline zl_id zltReadDset2DUCharPortion(zl_id group, const std::string& name, hsize_t row, hsize_t rows,
                                       hsize_t column, hsize_t columns, unsigned char* values) {
    return zltReadPortion(group, name, {{row, column}, {rows, columns}}, values);
}
inline zl_id zltReadDset3DDoublePortion(zl_id group, const std::string& name, const dataset_block& block,
                                        double* values) {
    return zltReadPortion(group, name, block, values);
}
inline zl_id zltReadDset3DFloatPortion(zl_id group, const std::string& name, const dataset_block& block,
                                       float* values) {
    return zltReadPortion(group, name, block, values);
}
inline zl_id zltWriteDset2DFloatPortion(zl_id group, const std::string& name, hsize_t row, hsize_t rows,
                                        hsize_t column, hsize_t columns, const float* values) {
    return write_block(group, name, {{row, column}, {rows, columns}}, native_type<float>(), values);
}

// ---- Scattered parts. Coordinates are given point by point.

inline zl_id zltSelectHyperslabs(const open_dataset& dataset, const std::vector<dataset_block>& blocks) {
    return dataset.rank() == 2 ? select_blocks(dataset, blocks) : zl_wrong_object;
}
zl_id zltSelectElements(const open_dataset& dataset, int rank, const extents& coordinates);
// Union of rectangles, written or read row by row.
zl_id zltDset2DFloatPortions(zl_id group, bool write, const std::string& name,
                             const std::vector<dataset_block>& blocks, float* values);
// Single points, written or read in the order of their coordinates.
zl_id zltDsetFloatElements(zl_id group, bool write, const std::string& name, int rank,
                           const extents& coordinates, float* values);

// ---- Appends behind the steps that count

template <class T>
zl_id zltAppend(zl_id group, const std::string& name, const extents& count, const T* values) {
    return append_block(group, name, count, native_type<T>(), values,
                        {.most_steps = zltStepsHeld(group, 1), .may_skip_write = count.size() == 1});
}
inline zl_id zltAppendDset1DDouble(zl_id group, const std::string& name, hsize_t count,
                                   const double* values) {
    return zltAppend(group, name, {count}, values);
}
inline zl_id zltAppendDset1DFloat(zl_id group, const std::string& name, hsize_t count, const float* values) {
    return zltAppend(group, name, {count}, values);
}
inline zl_id zltAppendDset2DFloatRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                      const float* values) {
    return zltAppend(group, name, {rows, columns}, values);
}
inline zl_id zltAppendDset2DDoubleRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                       const double* values) {
    return zltAppend(group, name, {rows, columns}, values);
}
inline zl_id zltAppendDset2DUCharRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                      const unsigned char* values) {
    return zltAppend(group, name, {rows, columns}, values);
}
inline zl_id zltAppendDset3DDoubleRows(zl_id group, const std::string& name, const extents& count,
                                       const double* values) {
    return zltAppend(group, name, count, values);
}
inline zl_id zltAppendDset3DFloatRows(zl_id group, const std::string& name, const extents& count,
                                      const float* values) {
    return zltAppend(group, name, count, values);
}
// Only make room for the rows.
inline zl_id zltExtendDset2DRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                 zl_id type) {
    return append_block(group, name, {rows, columns}, type, nullptr, {.most_steps = zltStepsHeld(group, 1)});
}
inline zl_id zltExtendDset3DRows(zl_id group, const std::string& name, const extents& count, zl_id type) {
    return append_block(group, name, count, type, nullptr, {.most_steps = zltStepsHeld(group, 1)});
}

}  // namespace kor
