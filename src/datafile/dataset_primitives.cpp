// Reads, writes, appends and creations of named datasets: one routine for each pattern, for any rank and
// type.

#include "datafile/dataset_primitives.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <numeric>
#include <source_location>

#include "datafile/disk_room.h"

namespace kor {
namespace {

constexpr hsize_t large_block = 65536;  // bytes

int skip_data_writes = 0;
bool skip_data_writes_set = false;

bool skips_writes(bool may_skip) { return may_skip && skip_data_writes_set && skip_data_writes != 0; }

h5_space space_of(const extents& size) {
    return h5_space(H5Screate_simple(static_cast<int>(size.size()), size.data(), nullptr));
}

bool lies_within(const dataset_block& block, const extents& size) {
    for (std::size_t d = 0; d < size.size(); ++d) {
        if (block.start[d] > size[d] || block.count[d] > size[d] - block.start[d]) return false;
    }
    return true;
}

bool of_rank(const std::vector<dataset_block>& blocks, int rank) {
    return std::all_of(blocks.begin(), blocks.end(), [&](const dataset_block& block) {
        return static_cast<int>(block.start.size()) == rank && block.count.size() == block.start.size();
    });
}

// What can fail in a read, with the console text of each reporting operation; none where it is silent.
struct read_failure {
    const char *primitive, *timestep_engine;  // formats of the result, one more value and the dataset's name
};
constexpr read_failure open_failed{"%lld %lld %s", "H5Dopen = %lld"};
constexpr read_failure type_failed{"%lld", "H5Dget_type = %lld"};
constexpr read_failure other_class{"Classtype %lld != H5T_FLOAT", "H5Tget_class H5T_FLOAT != %lld"};
constexpr read_failure space_failed{"%lld", "H5Dget_space %lld < 0"};
constexpr read_failure not_simple{"NOT H5Sis_simple!", "H5Sis_simple <= 0"};
constexpr read_failure other_rank{"%lld %lld", "zltGetSimpleDataspaceInfoFromName 0 < 0 || Rank %lld != 2"};
constexpr read_failure selection_failed{"%lld", "H5Sselect_hyperslab %lld < 0"};
constexpr read_failure outside{nullptr, "H5Sselect_valid < 0"};
constexpr read_failure memory_failed{"%lld %lld", "H5Screate_simple %lld < 0"};
constexpr read_failure read_failed{"%lld", "H5Dread %lld < 0"};

void print_read_failure(read_report report, const read_failure& failure, long long result, long long value,
                        const std::string& name, unsigned line) {
    const bool primitive = report == read_report::primitive;
    const char* format = primitive ? failure.primitive : failure.timestep_engine;
    if (report == read_report::silent || !format) return;
    std::printf("datafile/dataset_primitives.cpp:%u: ERROR in %s: ", line,
                primitive ? "zlpReadDset2DDoublePortion" : "zltReadDset2DDoublePortion");
    std::printf(format, result, value, name.c_str());
    std::printf("\n");
}

bool reserve_block(zl_id dataset, const extents& count, zl_id type) {
    return reserve_room(dataset, elements_in(count) * H5Tget_size(type), bookkeeping::one_item);
}

// Whether the block is one chunk that is stored just as it lies in memory.
bool is_plain_chunk(zl_id dataset, const dataset_block& block, zl_id memory_type) {
    const h5_properties list(H5Dget_create_plist(dataset));
    extents chunk(block.count.size());
    if (H5Pget_layout(list) != H5D_CHUNKED || H5Pget_nfilters(list) != 0) return false;
    H5Pget_chunk(list, static_cast<int>(chunk.size()), chunk.data());
    for (std::size_t d = 0; d < chunk.size(); ++d) {
        if (block.count[d] != chunk[d] || block.start[d] % chunk[d] != 0) return false;
    }
    return H5Tequal(h5_type(H5Dget_type(dataset)), memory_type) > 0;
}

// Writes one block of a dataset that is large enough.
zl_id write_selected(zl_id dataset, const dataset_block& block, zl_id memory_type, const void* values) {
    const hsize_t bytes = elements_in(block.count) * H5Tget_size(memory_type);
    if (bytes >= large_block && is_plain_chunk(dataset, block, memory_type)) {
        // Straight to the file: HDF5 would first fill a chunk of its own and copy the values there.
        return H5Dwrite_chunk(dataset, H5P_DEFAULT, 0, block.start.data(), bytes, values);
    }
    const h5_space space(H5Dget_space(dataset));
    if (const zl_id status = H5Sselect_hyperslab(space, H5S_SELECT_SET, block.start.data(), nullptr,
                                                 block.count.data(), nullptr);
        status < 0) {
        return status;
    }
    return H5Dwrite(dataset, memory_type, space_of(block.count), space, H5P_DEFAULT, values);
}

}  // namespace

hsize_t elements_in(const extents& count) {
    return std::accumulate(count.begin(), count.end(), hsize_t{1}, std::multiplies<>());
}

zl_id open_dataset::open(zl_id group, const std::string& name, hsize_t most_steps) {
    id.out() = H5Dopen2(group, name.c_str(), H5P_DEFAULT);
    if (id < 0) return id;
    stored_class = H5Tget_class(h5_type(H5Dget_type(id)));
    space.out() = H5Dget_space(id);
    if (space < 0) return space;
    if (H5Sis_simple(space) <= 0) return zl_wrong_object;
    zlpGetSimpleDataspaceInfo(space, size, maximum);
    if (rank() > 0) size[0] = std::min(size[0], most_steps);
    return 1;
}

bool dataset_exists(zl_id group, const std::string& name) {
    const quiet_errors quiet;
    return h5_dataset(H5Dopen2(group, name.c_str(), H5P_DEFAULT)).is_open();
}

zl_id select_blocks(const open_dataset& dataset, const std::vector<dataset_block>& blocks) {
    if (!of_rank(blocks, dataset.rank())) return zl_wrong_object;
    zl_id status = H5Sselect_none(dataset.space);
    for (const dataset_block& block : blocks) {
        if (status < 0) return status;
        if (!lies_within(block, dataset.size)) return zl_wrong_selection;
        status = H5Sselect_hyperslab(dataset.space, H5S_SELECT_OR, block.start.data(), nullptr,
                                     block.count.data(), nullptr);
    }
    return status < 0 ? status : 1;
}

zl_id read_whole(zl_id group, const std::string& name, const extents& size, H5T_class_t required,
                 zl_id memory_type, void* values, hsize_t most_steps) {
    open_dataset dataset;
    if (dataset.open(group, name, most_steps) < 0 || dataset.size != size) return zl_wrong_object;
    if (required != H5T_NO_CLASS && dataset.stored_class != required) return zl_wrong_object;
    if (const zl_id status = H5Sselect_hyperslab(
            dataset.space, H5S_SELECT_SET, extents(size.size(), 0).data(), nullptr, size.data(), nullptr);
        status < 0) {
        return status;
    }
    return H5Dread(dataset.id, memory_type, space_of(size), dataset.space, H5P_DEFAULT, values);
}

zl_id read_blocks(zl_id group, const std::string& name, const std::vector<dataset_block>& blocks,
                  H5T_class_t required, zl_id memory_type, void* values, read_report report) {
    const auto fail = [&](const read_failure& failure, zl_id code, zl_id result, zl_id value = 0,
                          std::source_location where = std::source_location::current()) {
        print_read_failure(report, failure, result, value, name, where.line());
        return code;
    };
    open_dataset dataset;
    const bool simple = dataset.open(group, name) >= 0;
    if (dataset.id < 0) return fail(open_failed, zl_wrong_object, dataset.id, group);
    if (dataset.stored_class == H5T_NO_CLASS) return fail(type_failed, zl_failed, zl_failed);
    if (required != H5T_NO_CLASS && dataset.stored_class != required)
        return fail(other_class, zl_wrong_object, dataset.stored_class);
    if (dataset.space < 0) return fail(space_failed, zl_wrong_object, dataset.space);
    if (!simple) return fail(not_simple, zl_wrong_object, 0);
    const int rank = dataset.rank();
    if (!of_rank(blocks, rank)) return fail(other_rank, zl_wrong_object, rank, rank);
    if (const zl_id status = select_blocks(dataset, blocks); status < 0) {
        return fail(status == zl_wrong_selection ? outside : selection_failed, status, status);
    }
    // Memory of the block's own shape lets HDF5 move whole runs.
    const hssize_t selected = H5Sget_select_npoints(dataset.space);
    const h5_space memory = space_of(blocks.size() == 1 ? blocks[0].count : extents{hsize_t(selected)});
    if (memory < 0) return fail(memory_failed, memory, memory, selected);
    const zl_id status = H5Dread(dataset.id, memory_type, memory, dataset.space, H5P_DEFAULT, values);
    return status < 0 ? fail(read_failed, status, status) : status;
}

zl_id write_block(zl_id group, const std::string& name, const dataset_block& block, zl_id memory_type,
                  const void* values) {
    constexpr int growing_dimensions = 2;
    open_dataset dataset;
    if (dataset.open(group, name) < 0 || dataset.rank() != static_cast<int>(block.start.size()) ||
        dataset.stored_class != H5Tget_class(memory_type)) {
        return zl_wrong_object;
    }
    for (int d = 0; d < dataset.rank(); ++d) {
        const hsize_t limit = d < growing_dimensions ? dataset.maximum[d] : dataset.size[d];
        if (block.start[d] > limit || block.count[d] > limit - block.start[d]) return zl_wrong_object;
    }
    if (!reserve_block(dataset.id, block.count, memory_type)) return zl_wrong_object;
    const zl_id status = store_block(dataset, block, memory_type, values);
    return status < 0 ? zl_wrong_object : status;
}

zl_id open_for_append(open_dataset& dataset, zl_id group, const std::string& name, const extents& count,
                      zl_id memory_type, const append_rule& rule) {
    if (const zl_id status = dataset.open(group, name, rule.most_steps); status < 0) return status;
    const int rank = static_cast<int>(count.size());
    if (dataset.rank() != rank || dataset.stored_class != H5Tget_class(memory_type)) return zl_wrong_object;
    for (int d = 0; d < rank; ++d) {
        if (d != rule.dimension && count[d] != dataset.size[d]) return zl_wrong_object;
    }
    const hsize_t room = dataset.maximum[rule.dimension] - dataset.size[rule.dimension];
    return count[rule.dimension] <= room ? 1 : zl_wrong_object;
}

zl_id store_block(const open_dataset& dataset, const dataset_block& block, zl_id memory_type,
                  const void* values, bool may_skip_write) {
    extents stored(block.start.size());
    H5Sget_simple_extent_dims(dataset.space, stored.data(), nullptr);
    extents needed = stored;
    for (std::size_t d = 0; d < needed.size(); ++d) {
        needed[d] = std::max(needed[d], block.start[d] + block.count[d]);
    }
    if (needed != stored && H5Dset_extent(dataset.id, needed.data()) < 0) return zl_wrong_object;
    if (!values || skips_writes(may_skip_write)) return 0;
    return write_selected(dataset.id, block, memory_type, values);
}

zl_id append_block(zl_id group, const std::string& name, const extents& count, zl_id memory_type,
                   const void* values, const append_rule& rule) {
    open_dataset dataset;
    if (const zl_id status = open_for_append(dataset, group, name, count, memory_type, rule); status < 0) {
        return status;
    }
    if (!reserve_block(dataset.id, count, memory_type)) return zl_wrong_object;
    dataset_block block{extents(count.size(), 0), count};
    block.start[rule.dimension] = dataset.size[rule.dimension];
    return store_block(dataset, block, memory_type, values, rule.may_skip_write);
}

// ---- Creation

void zlpInitDsetCreation(zlpDsetCreation& record, int rank, bool chunked, int compression) {
    record = creation_of(extents(rank, H5S_UNLIMITED), extents(rank, H5S_UNLIMITED),
                         extents(chunked ? rank : 0, H5S_UNLIMITED), compression);
}

void zlpResetDsetCreation(zlpDsetCreation& record, int rank, bool chunked, int compression) {
    zlpDsetCreation fresh;
    zlpInitDsetCreation(fresh, rank, chunked, compression);
    fresh.szip = record.szip;
    fresh.shuffle = record.shuffle;
    if (rank == record.rank) {
        fresh.dims = record.dims;
        fresh.maxdims = record.maxdims;
        if (chunked && record.chunked) fresh.chunk = record.chunk;
    }
    record = fresh;
}

zl_id zlpSetDsetCreationDim(zlpDsetCreation& record, int index, hsize_t dim, hsize_t maxdim, hsize_t chunk) {
    if (index < 0 || index >= record.rank) return zl_wrong_selection;
    record.dims[index] = dim;
    record.maxdims[index] = maxdim;
    if (record.chunked) record.chunk[index] = chunk;
    return 1;
}

zl_id zlpSetDsetCreationFill(zlpDsetCreation& record, zl_id type, const void* value) {
    record.fill_type = type;
    record.fill_value = value;
    return 1;
}

zl_id zlpSetDsetCreationSzip(zlpDsetCreation& record, bool on) {
    record.szip = on;
    return 1;
}

zl_id zlpSetDsetCreationShuffle(zlpDsetCreation& record, bool on) {
    record.shuffle = on;
    return 1;
}

zlpDsetCreation creation_of(const extents& dims, const extents& maxdims, const extents& chunk,
                            int compression) {
    zlpDsetCreation record;
    record.rank = static_cast<int>(dims.size());
    record.dims = dims;
    record.maxdims = maxdims;
    record.chunked = !chunk.empty();
    record.chunk = chunk;
    record.compression = compression;
    return record;
}

h5_space zlpCreateDataspace(const zlpDsetCreation& record) {
    return h5_space(H5Screate_simple(record.rank, record.dims.data(), record.maxdims.data()));
}

h5_properties zlpCreateDsetPlist(const zlpDsetCreation& record) {
    constexpr unsigned szip_options = H5_SZIP_NN_OPTION_MASK | H5_SZIP_ALLOW_K13_OPTION_MASK,
                       szip_pixels = 16;
    h5_properties list(H5Pcreate(H5P_DATASET_CREATE));
    if (list < 0) return list;
    if (record.chunked) {
        if (const zl_id status = H5Pset_chunk(list, record.rank, record.chunk.data()); status < 0) {
            return h5_properties(status);
        }
    }
    if (record.shuffle && (record.compression != -1 || record.szip)) H5Pset_shuffle(list);
    if (record.compression != -1) H5Pset_deflate(list, record.compression);
    if (record.fill_value) H5Pset_fill_value(list, record.fill_type, record.fill_value);
    if (record.szip) H5Pset_szip(list, szip_options, szip_pixels);
    return list;
}

zl_id zlpCreateDset(zl_id group, const std::string& name, const zlpDsetCreation& record, zl_id file_type,
                    zl_id& dataset) {
    const h5_space space = zlpCreateDataspace(record);
    const h5_properties list = zlpCreateDsetPlist(record);
    if (space < 0 || !reserve_block(group, record.dims, file_type)) return dataset = zl_failed;
    return dataset = H5Dcreate2(group, name.c_str(), file_type, space, H5P_DEFAULT, list, H5P_DEFAULT);
}

zl_id create_and_write(zl_id group, const std::string& name, const zlpDsetCreation& record, zl_id file_type,
                       zl_id memory_type, const void* values, bool may_skip_write) {
    h5_dataset dataset;
    if (const zl_id status = zlpCreateDset(group, name, record, file_type, dataset.out()); status < 0)
        return status;
    if (skips_writes(may_skip_write)) return 0;
    return H5Dwrite(dataset, memory_type, H5S_ALL, H5S_ALL, H5P_DEFAULT, values);
}

void zlpSetSkipDataWrites(int value) {
    skip_data_writes_set = true;
    skip_data_writes = value;
}
bool zlpSkipDataWritesIsSet() { return skip_data_writes_set; }
int zlpGetSkipDataWrites() { return skip_data_writes; }

// ---- Texts

zl_id zlpWriteStringDset(zl_id group, const std::string& name, const std::string& text) {
    return zlpCreateAndWriteDset(group, name, creation_of({1}, {1}, {}, -1), string_type(text.size() + 1),
                                 text.c_str());
}

zl_id zlpWriteStringArrayDset(zl_id group, const std::string& name, int length,
                              const std::vector<std::string>& texts) {
    if (length < 0) return zl_wrong_selection;
    const std::size_t slot = length + 1;
    std::string slots(texts.size() * slot, '\0');
    for (std::size_t i = 0; i < texts.size(); ++i) texts[i].copy(&slots[i * slot], length);
    const extents n{texts.size()};
    return zlpCreateAndWriteDset(group, name, creation_of(n, n, n, 9), string_type(slot), slots.data());
}

namespace {

using text_reader = std::function<zl_id(zl_id memory_type, void* stored)>;

zl_id read_variable_texts(zl_id type, std::vector<std::string>& texts, const text_reader& read) {
    std::vector<char*> stored(texts.size());
    const zl_id status = read(type, stored.data());
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (stored[i]) texts[i] = stored[i];
        H5free_memory(stored[i]);
    }
    return status;
}

zl_id read_fixed_texts(zl_id type, std::vector<std::string>& texts, const text_reader& read) {
    constexpr std::size_t longest_text = 16'000'000;  // a damaged size must not reserve much memory
    const std::size_t slot = H5Tget_size(type) + 1;   // a text may fill its room without a NUL
    if (slot > longest_text) return zl_inconsistent_sizes;
    H5Tset_size(type, slot);
    H5Tset_strpad(type, H5T_STR_NULLTERM);
    std::string slots(texts.size() * slot, '\0');
    const zl_id status = read(type, slots.data());
    for (std::size_t i = 0; i < texts.size(); ++i) texts[i] = &slots[i * slot];
    return status;
}

}  // namespace

zl_id zlpReadTexts(zl_id stored_type, std::vector<std::string>& texts, const text_reader& read) {
    // HDF5 does not convert between character sets: the texts are read in their own.
    const h5_type type(H5Tcopy(stored_type));
    return H5Tis_variable_str(type) > 0 ? read_variable_texts(type, texts, read)
                                        : read_fixed_texts(type, texts, read);
}

zl_id zlpReadStringDset(zl_id group, const std::string& name, std::string& text) {
    const h5_dataset dataset(H5Dopen2(group, name.c_str(), H5P_DEFAULT));
    if (dataset < 0) return dataset;
    const h5_space space(H5Dget_space(dataset));
    if (H5Sis_simple(space) <= 0 || H5Sget_simple_extent_ndims(space) > 1) return zl_wrong_rank;
    if (H5Sget_simple_extent_npoints(space) != 1) return zl_wrong_selection;
    const h5_type type(H5Dget_type(dataset));
    if (H5Tget_class(type) != H5T_STRING) return zl_wrong_class;
    std::vector<std::string> found(1);
    const zl_id status = zlpReadTexts(type, found, [&](zl_id memory_type, void* stored) {
        return zl_id(H5Dread(dataset, memory_type, H5S_ALL, H5S_ALL, H5P_DEFAULT, stored));
    });
    if (status >= 0) text = found[0];
    return status;
}

// ---- Extents

zl_id zlpGetSimpleDataspaceInfo(zl_id space, extents& size, extents& maximum) {
    const int rank = H5Sget_simple_extent_ndims(space);
    size.assign(std::max(rank, 0), 0);
    maximum = size;
    return rank <= 0 ? rank : H5Sget_simple_extent_dims(space, size.data(), maximum.data());
}

zl_id zlpGetSimpleDataspaceInfoFromName(zl_id group, const std::string& name, extents& size,
                                        extents& maximum) {
    const h5_dataset dataset(H5Dopen2(group, name.c_str(), H5P_DEFAULT));
    if (dataset < 0) return zl_failed;
    return zlpGetSimpleDataspaceInfo(h5_space(H5Dget_space(dataset)), size, maximum);
}

// ---- Reads that are more than a pattern

H5T_class_t zlpNumberClass(zl_id group, const std::string& name) {
    const quiet_errors quiet;
    open_dataset dataset;
    dataset.open(group, name);
    return dataset.stored_class == H5T_INTEGER ? H5T_INTEGER : H5T_FLOAT;
}

zl_id zlpReadDset1D(zl_id group, const std::string& name, int n, H5T_class_t required, zl_id memory_type,
                    void* values) {
    open_dataset dataset;
    if (const zl_id status = dataset.open(group, name); status < 0) return status;
    if (dataset.stored_class != required) return zl_wrong_class;
    if (dataset.size != extents{hsize_t(n)}) return zl_wrong_object;
    return H5Dread(dataset.id, memory_type, H5S_ALL, H5S_ALL, H5P_DEFAULT, values);
}

zl_id zlpReadDset1DDoublePortion(zl_id group, const std::string& name, hsize_t start, hsize_t count,
                                 double* values) {
    open_dataset dataset;
    if (dataset.open(group, name) >= 0 && dataset.stored_class != H5T_FLOAT) {
        std::printf("datafile/dataset_primitives.cpp:%d: ERROR: dataset must be H5T_FLOAT\n", __LINE__);
        return zl_wrong_object;
    }
    return read_block(group, name, {{start}, {count}}, values);
}

zl_id zlpReadDsetDoubleSparse(zl_id group, const std::string& name, const extents& size, double* values) {
    extents index_size, maximum;
    zl_id index_rank;
    {
        const quiet_errors quiet;
        index_rank = zlpGetSimpleDataspaceInfoFromName(group, "Indices", index_size, maximum);
    }
    if (index_rank < 0) return read_whole(group, name, size, H5T_FLOAT, native_type<double>(), values);

    const hsize_t positions = elements_in(size);
    std::vector<double> stored(positions), indices(elements_in(index_size));
    if (indices.size() > stored.size()) return zl_wrong_object;
    zl_id status = read_whole(group, name, size, H5T_FLOAT, native_type<double>(), stored.data());
    if (status < 0) return status;
    status = read_whole(group, "Indices", index_size, H5T_NO_CLASS, native_type<double>(), indices.data());
    if (status < 0) return status;
    for (std::size_t k = 0; k < indices.size(); ++k) {
        if (indices[k] >= 1 && indices[k] <= double(positions))
            values[std::size_t(indices[k]) - 1] = stored[k];
    }
    return status;
}

}  // namespace kor
