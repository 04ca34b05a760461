#pragma once

#include <functional>
#include <string>
#include <vector>

#include "datafile/hdf5_support.h"

// Only for the sources of this folder: reads, writes, appends and creations of named datasets below a group.
// Each pattern stands once for any rank and element type; the named operations are its uses. All positions
// count from 0.

namespace kor {

using extents = std::vector<hsize_t>;

hsize_t elements_in(const extents& count);

// A block of a dataset: where it starts and how much it holds in each dimension.
struct dataset_block {
    extents start, count;
};

// A dataset with all that is checked before it is touched.
struct open_dataset {
    h5_dataset id;
    h5_space space;
    H5T_class_t stored_class = H5T_NO_CLASS;
    extents size, maximum;

    int rank() const { return static_cast<int>(size.size()); }
    // 1, the failure of HDF5, or zl_wrong_object when the dataspace is not simple. The dataset is taken to
    // hold no more than most_steps along its first dimension.
    zl_id open(zl_id group, const std::string& name, hsize_t most_steps = H5S_UNLIMITED);
};

bool dataset_exists(zl_id group, const std::string& name);  // leaves no message

// ---- Patterns

// Selects the union of blocks in the dataset's dataspace; without a block, nothing.
zl_id select_blocks(const open_dataset& dataset, const std::vector<dataset_block>& blocks);
// Whole dataset of exactly these extents.
zl_id read_whole(zl_id group, const std::string& name, const extents& size, H5T_class_t required,
                 zl_id memory_type, void* values, hsize_t most_steps = H5S_UNLIMITED);
// Union of blocks, in the row-major order of the elements selected; H5T_NO_CLASS takes any. Failures are
// printed on the console in the words of the operation that is named.
enum class read_report { silent, primitive, timestep_engine };
zl_id read_blocks(zl_id group, const std::string& name, const std::vector<dataset_block>& blocks,
                  H5T_class_t required, zl_id memory_type, void* values,
                  read_report report = read_report::silent);
// One block; the first two dimensions grow where it reaches past them.
zl_id write_block(zl_id group, const std::string& name, const dataset_block& block, zl_id memory_type,
                  const void* values);
// Adds a block of these extents behind what the dataset holds along one dimension; without values the new
// part is only made room for.
struct append_rule {
    int dimension = 0;
    hsize_t most_steps = H5S_UNLIMITED;
    bool may_skip_write = false;  // obeys the skip-data-writes switch
};
zl_id append_block(zl_id group, const std::string& name, const extents& count, zl_id memory_type,
                   const void* values, const append_rule& rule = {});
// The two halves of an append: the checks, after which dataset.size tells what it is taken to hold, and the
// storing of a block, for which the dataset grows as far as needed and never shrinks.
zl_id open_for_append(open_dataset& dataset, zl_id group, const std::string& name, const extents& count,
                      zl_id memory_type, const append_rule& rule = {});
zl_id store_block(const open_dataset& dataset, const dataset_block& block, zl_id memory_type,
                  const void* values, bool may_skip_write = false);

template <class T>
zl_id read_block(zl_id group, const std::string& name, const dataset_block& block, T* values,
                 read_report report = read_report::silent) {
    return read_blocks(group, name, {block}, value_class<T>, native_type<T>(), values, report);
}

// ---- Creation

struct zlpDsetCreation {
    int rank = 0;
    extents dims, maxdims;  // H5S_UNLIMITED: may grow without bound
    bool chunked = false;
    extents chunk;         // only when chunked
    int compression = -1;  // deflate level 0 to 9, -1: none
    bool szip = false, shuffle = false;
    zl_id fill_type = 0;  // 0: no fill value
    const void* fill_value = nullptr;
};
void zlpInitDsetCreation(zlpDsetCreation& record, int rank, bool chunked, int compression);
void zlpResetDsetCreation(zlpDsetCreation& record, int rank, bool chunked, int compression);
zl_id zlpSetDsetCreationDim(zlpDsetCreation& record, int index, hsize_t dim, hsize_t maxdim, hsize_t chunk);
zl_id zlpSetDsetCreationFill(zlpDsetCreation& record, zl_id type, const void* value);
zl_id zlpSetDsetCreationSzip(zlpDsetCreation& record, bool on);
zl_id zlpSetDsetCreationShuffle(zlpDsetCreation& record, bool on);
// The whole record at once; an empty chunk makes a contiguous dataset.
zlpDsetCreation creation_of(const extents& dims, const extents& maxdims, const extents& chunk,
                            int compression);

h5_space zlpCreateDataspace(const zlpDsetCreation& record);
h5_properties zlpCreateDsetPlist(const zlpDsetCreation& record);
zl_id zlpCreateDset(zl_id group, const std::string& name, const zlpDsetCreation& record, zl_id file_type,
                    zl_id& dataset);

// Creates a dataset and writes all of it; the second form stores the values in the type they have in memory.
zl_id create_and_write(zl_id group, const std::string& name, const zlpDsetCreation& record, zl_id file_type,
                       zl_id memory_type, const void* values, bool may_skip_write);
inline zl_id zlpCreateAndWriteDset(zl_id group, const std::string& name, const zlpDsetCreation& record,
                                   zl_id type, const void* values) {
    return create_and_write(group, name, record, type, type, values, true);
}
inline zl_id zlpCreateAndWriteDsetInt(zl_id group, const std::string& name, zl_id file_type,
                                      const zlpDsetCreation& record, const int* values) {
    return create_and_write(group, name, record, file_type, native_type<int>(), values, false);
}
inline zl_id zlpCreateAndWriteDsetUInt(zl_id group, const std::string& name, zl_id file_type,
                                       const zlpDsetCreation& record, const unsigned* values) {
    return create_and_write(group, name, record, file_type, native_type<unsigned>(), values, false);
}
inline zl_id zlpCreateAndWriteDsetUChar(zl_id group, const std::string& name, zl_id file_type,
                                        const zlpDsetCreation& record, const unsigned char* values) {
    return create_and_write(group, name, record, file_type, native_type<unsigned char>(), values, false);
}
inline zl_id zlpWriteDsetFloat(zl_id group, const std::string& name, const zlpDsetCreation& record,
                               const float* values) {
    return zlpCreateAndWriteDset(group, name, record, native_type<float>(), values);
}
inline zl_id zlpWriteDsetDouble(zl_id group, const std::string& name, const zlpDsetCreation& record,
                                const double* values) {
    return create_and_write(group, name, record, stored_real_type<double>(), native_type<double>(), values,
                            true);
}

// While set to a value other than 0, datasets are created and extended but the operations that obey it write
// nothing.
void zlpSetSkipDataWrites(int value);
bool zlpSkipDataWritesIsSet();
int zlpGetSkipDataWrites();

// ---- Texts of fixed length, NUL-terminated

zl_id zlpWriteStringDset(zl_id group, const std::string& name, const std::string& text);
// One chunk of texts with room for length characters each; longer ones are cut.
zl_id zlpWriteStringArrayDset(zl_id group, const std::string& name, int length,
                              const std::vector<std::string>& texts);
// Other programs like to write texts of any length, and a single one without an extent.
zl_id zlpReadStringDset(zl_id group, const std::string& name, std::string& text);
// Reads as many texts as there is room for; read: the call that reads the whole attribute or dataset.
zl_id zlpReadTexts(zl_id stored_type, std::vector<std::string>& texts,
                   const std::function<zl_id(zl_id memory_type, void* stored)>& read);

// ---- Extents

zl_id zlpGetSimpleDataspaceInfo(zl_id space, extents& size, extents& maximum);  // the rank
zl_id zlpGetSimpleDataspaceInfoFromName(zl_id group, const std::string& name, extents& size,
                                        extents& maximum);

// ---- Whole datasets

// That of a dataset of whole numbers, else that of reals: with it, a read takes both.
H5T_class_t zlpNumberClass(zl_id group, const std::string& name);
// The class is checked by its own code; used for properties.
zl_id zlpReadDset1D(zl_id group, const std::string& name, int n, H5T_class_t required, zl_id memory_type,
                    void* values);
inline zl_id zlpReadDset1DDouble(zl_id group, const std::string& name, int n, double* values) {
    return read_whole(group, name, {hsize_t(n)}, H5T_NO_CLASS, native_type<double>(), values);
}
inline zl_id zlpReadDset1DFloat(zl_id group, const std::string& name, int n, float* values) {
    return read_whole(group, name, {hsize_t(n)}, H5T_NO_CLASS, native_type<float>(), values);
}
inline zl_id zlpReadDsetInt(zl_id group, const std::string& name, const extents& size, int* values) {
    return read_whole(group, name, size, H5T_INTEGER, native_type<int>(), values);
}
// With a dataset "Indices" beside it, value k goes to the position (from 1) that index k names.
zl_id zlpReadDsetDoubleSparse(zl_id group, const std::string& name, const extents& size, double* values);

// ---- Portions

inline zl_id zlpReadDset1DIntPortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                     int* values) {
    return read_block(group, name, {{start}, {count}}, values);
}
zl_id zlpReadDset1DDoublePortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                 double* values);
inline zl_id zlpReadDset2DFloatPortion(zl_id group, const std::string& name, hsize_t start0, hsize_t count0,
                                       hsize_t start1, hsize_t count1, float* values) {
    return read_block(group, name, {{start0, start1}, {count0, count1}}, values);
}
inline zl_id zlpReadDset2DDoublePortion(zl_id group, const std::string& name, hsize_t start0, hsize_t count0,
                                        hsize_t start1, hsize_t count1, double* values) {
    return read_block(group, name, {{start0, start1}, {count0, count1}}, values, read_report::primitive);
}
inline zl_id zlpReadDset2DIntPortion(zl_id group, const std::string& name, hsize_t start0, hsize_t count0,
                                     hsize_t start1, hsize_t count1, int* values) {
    return read_block(group, name, {{start0, start1}, {count0, count1}}, values);
}
inline zl_id zlpReadDset2DUCharPortion(zl_id group, const std::string& name, hsize_t start0, hsize_t count0,
                                       hsize_t start1, hsize_t count1, unsigned char* values) {
    return read_block(group, name, {{start0, start1}, {count0, count1}}, values);
}
inline zl_id zlpReadDset2DFloatPortions(zl_id group, const std::string& name,
                                        const std::vector<dataset_block>& blocks, float* values) {
    return read_blocks(group, name, blocks, H5T_FLOAT, native_type<float>(), values);
}
inline zl_id zlpReadDset3DDoublePortion(zl_id group, const std::string& name, const dataset_block& block,
                                        double* values) {
    return read_block(group, name, block, values);
}
inline zl_id zlpReadDset3DFloatPortion(zl_id group, const std::string& name, const dataset_block& block,
                                       float* values) {
    return read_block(group, name, block, values);
}
inline zl_id zlpReadDset3DDoublePortions(zl_id group, const std::string& name,
                                         const std::vector<dataset_block>& blocks, double* values) {
    return read_blocks(group, name, blocks, H5T_FLOAT, native_type<double>(), values);
}

inline zl_id zlpWriteDset1DPortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                   zl_id memory_type, const void* values) {
    return write_block(group, name, {{start}, {count}}, memory_type, values);
}
inline zl_id zlpWriteDset1DDoublePortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                         const double* values) {
    return write_block(group, name, {{start}, {count}}, native_type<double>(), values);
}
inline zl_id zlpWriteDset1DFloatPortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                        const float* values) {
    return write_block(group, name, {{start}, {count}}, native_type<float>(), values);
}
inline zl_id zlpWriteDset2DPortion(zl_id group, const std::string& name, zl_id memory_type, hsize_t start0,
                                   hsize_t count0, hsize_t start1, hsize_t count1, const void* values) {
    return write_block(group, name, {{start0, start1}, {count0, count1}}, memory_type, values);
}
inline zl_id zlpWriteDset2DFloatPortion(zl_id group, const std::string& name, hsize_t start0, hsize_t count0,
                                        hsize_t start1, hsize_t count1, const float* values) {
    return zlpWriteDset2DPortion(group, name, native_type<float>(), start0, count0, start1, count1, values);
}
inline zl_id zlpWriteDset3DPortion(zl_id group, const std::string& name, zl_id memory_type,
                                   const dataset_block& block, const void* values) {
    return write_block(group, name, block, memory_type, values);
}

// ---- Appends

inline zl_id zlpAppendDset1DDouble(zl_id group, const std::string& name, hsize_t count,
                                   const double* values) {
    return append_block(group, name, {count}, native_type<double>(), values, {.may_skip_write = true});
}
inline zl_id zlpAppendDset1DFloat(zl_id group, const std::string& name, hsize_t count, const float* values) {
    return append_block(group, name, {count}, native_type<float>(), values, {.may_skip_write = true});
}
inline zl_id zlpAppendDset1DInt(zl_id group, const std::string& name, hsize_t count, const int* values) {
    return append_block(group, name, {count}, native_type<int>(), values);
}
inline zl_id zlpAppendDset2DFloatRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                      const float* values) {
    return append_block(group, name, {rows, columns}, native_type<float>(), values);
}
inline zl_id zlpAppendDset2DDoubleRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                       const double* values) {
    return append_block(group, name, {rows, columns}, native_type<double>(), values);
}
inline zl_id zlpAppendDset2DUCharRows(zl_id group, const std::string& name, hsize_t rows, hsize_t columns,
                                      const unsigned char* values) {
    return append_block(group, name, {rows, columns}, native_type<unsigned char>(), values);
}
inline zl_id zlpAppendDset2DDoubleColumns(zl_id group, const std::string& name, hsize_t columns, hsize_t rows,
                                          const double* values) {
    return append_block(group, name, {rows, columns}, native_type<double>(), values, {.dimension = 1});
}
inline zl_id zlpAppendDset3DDouble(zl_id group, const std::string& name, hsize_t planes, hsize_t rows,
                                   hsize_t columns, const double* values) {
    return append_block(group, name, {planes, rows, columns}, native_type<double>(), values);
}
inline zl_id zlpAppendDset3DFloat(zl_id group, const std::string& name, hsize_t planes, hsize_t rows,
                                  hsize_t columns, const float* values) {
    return append_block(group, name, {planes, rows, columns}, native_type<float>(), values);
}

}  // namespace kor
