// Property datasets: writing, queries and reading.
#include "datafile/properties.h"

#include <utility>

#include "datafile/fixed_table.h"

namespace kor {
namespace {

zlpDsetCreation property_record(int n, int compression) {
    return fixed_table({extent_of(n)}, compression > 0 && n >= fewest_compressed_rows, compression);
}

template <class T>
zl_id read_values(zl_id group, const std::string& name, int n, T* values) {
    return zlpReadDset1D(group, name, n, value_class<T>, native_type<T>(), values);
}

struct stored_property {
    h5_dataset id;
    h5_type type;

    zl_id open(zl_id group, const std::string& name) {
        id = h5_dataset(H5Dopen2(group, name.c_str(), H5P_DEFAULT));
        if (id < 0) return id;
        type = h5_type(H5Dget_type(id));
        return type;
    }
    // The extents; none for a scalar or an empty dataspace.
    extents size() const {
        const h5_space space(H5Dget_space(id));
        extents size, maximum;
        if (space < 0 || H5Sis_simple(space) <= 0 || zlpGetSimpleDataspaceInfo(space, size, maximum) < 0)
            return {};
        return size;
    }
    // Whether the file can have so many elements: a damaged count must not reserve much memory. A small
    // dataset is believed, since one that holds only its fill value is not stored at all.
    bool holds(hsize_t n) const {
        constexpr double best_compression = 1032, harmless_bytes = 16e6;  // the first is deflate's
        const h5_properties creation(H5Dget_create_plist(id));
        const double bytes = double(n) * H5Tget_size(type), stored = H5Dget_storage_size(id);
        return bytes <= harmless_bytes ||
               bytes <= stored * (H5Pget_nfilters(creation) > 0 ? best_compression : 1);
    }
};

}  // namespace

zl_id zlWriteIntProperty(zl_id group, const std::string& name, int n, const int* values, int compression) {
    return zlpCreateAndWriteDsetInt(group, name, native_type<int>(), property_record(n, compression), values);
}
zl_id zlWriteUintProperty(zl_id group, const std::string& name, int n, const unsigned* values,
                          int compression) {
    return zlpCreateAndWriteDsetUInt(group, name, native_type<unsigned>(), property_record(n, compression),
                                     values);
}
zl_id zlWriteFloatProperty(zl_id group, const std::string& name, int n, const float* values,
                           int compression) {
    return zlpWriteDsetFloat(group, name, property_record(n, compression), values);
}
zl_id zlWriteDoubleProperty(zl_id group, const std::string& name, int n, const double* values,
                            int compression) {
    return zlpWriteDsetDouble(group, name, property_record(n, compression), values);
}

zl_id zlWriteStringProperty(zl_id group, const std::string& name, int n, int length,
                            const std::vector<std::string>& texts) {
    if (n < 0 || texts.size() != std::size_t(n) || length < 0) return zl_wrong_selection;
    return zlpWriteStringArrayDset(group, name, length, texts);
}
zl_id zlWriteOneStringProperty(zl_id group, const std::string& name, const std::string& text) {
    return zlWriteStringProperty(group, name, 1, static_cast<int>(text.size()), {text});
}

zl_id zlPropertyExists(zl_id group, const std::string& name, bool& exists) {
    exists = dataset_exists(group, name);
    return 1;
}

zl_id zlGetPropertyNumber(zl_id group, const std::string& name, int& n) {
    stored_property property;
    if (const zl_id status = property.open(group, name); status < 0) return status;
    const extents size = property.size();
    if (size.empty() || !fits_int(size[0])) return zl_wrong_rank;
    if (!property.holds(size[0])) return zl_inconsistent_sizes;
    n = static_cast<int>(size[0]);
    return 1;
}

zl_id zlGetStringPropertySize(zl_id group, const std::string& name, int& n, int& size) {
    stored_property property;
    if (const zl_id status = property.open(group, name); status < 0) return status;
    if (H5Tget_class(property.type) != H5T_STRING) return zl_wrong_class;
    size = static_cast<int>(H5Tget_size(property.type));
    const extents count = property.size();
    if (count.size() != 1 || !fits_int(count[0])) return zl_wrong_rank;
    if (!property.holds(count[0])) return zl_inconsistent_sizes;
    n = static_cast<int>(count[0]);
    return 1;
}

zl_id zlGetPropertyType(zl_id group, const std::string& name, int& type) {
    stored_property property;
    if (const zl_id status = property.open(group, name); status < 0) return status;
    type = zl_other_type;
    switch (H5Tget_class(property.type)) {
        case H5T_INTEGER:
            if (H5Tget_sign(property.type) == H5T_SGN_2) type = zl_int;
            if (H5Tget_sign(property.type) == H5T_SGN_NONE) type = zl_uint;
            break;
        case H5T_FLOAT:
            if (H5Tget_size(property.type) == 4) type = zl_float;
            if (H5Tget_size(property.type) == 8) type = zl_double;
            break;
        case H5T_STRING:
            type = zl_string;
            break;
        default:
            break;
    }
    return 1;
}

zl_id zlReadIntProperty(zl_id group, const std::string& name, int n, int* values) {
    return read_values(group, name, n, values);
}
zl_id zlReadUintProperty(zl_id group, const std::string& name, int n, unsigned* values) {
    return read_values(group, name, n, values);
}
zl_id zlReadFloatProperty(zl_id group, const std::string& name, int n, float* values) {
    return read_values(group, name, n, values);
}
zl_id zlReadDoubleProperty(zl_id group, const std::string& name, int n, double* values) {
    return read_values(group, name, n, values);
}
zl_id zlReadNumbersProperty(zl_id group, const std::string& name, int n, float* values) {
    return zlpReadDset1D(group, name, n, zlpNumberClass(group, name), native_type<float>(), values);
}

zl_id zlReadStringProperty(zl_id group, const std::string& name, int n, int length,
                           std::vector<std::string>& texts) {
    stored_property property;
    if (const zl_id status = property.open(group, name); status < 0) return status;
    if (H5Tget_class(property.type) != H5T_STRING) return zl_wrong_class;
    const std::size_t size = H5Tget_size(property.type);
    if (n < 0 || length < 0 || std::size_t(length) < size || property.size() != extents{hsize_t(n)})
        return zl_wrong_object;

    const std::size_t slot = size + 1;  // a text of another program may fill its room without a NUL
    std::string slots;
    std::vector<std::string> stored;
    if (!make_room(slots, slot * n) || !make_room(stored, n)) return zl_inconsistent_sizes;
    const zl_id status = H5Dread(property.id, string_type(slot), H5S_ALL, H5S_ALL, H5P_DEFAULT, slots.data());
    if (status < 0) return status;
    for (int i = 0; i < n; ++i) stored[i] = &slots[i * slot];
    texts = std::move(stored);
    return status;
}

zl_id zlReadStringPropertyAlloc(zl_id group, const std::string& name, int& n, int& size,
                                std::vector<std::string>& texts) {
    const zl_id status = zlGetStringPropertySize(group, name, n, size);
    if (status < 0) return status;
    if (n <= 0 || size <= 0) return 1;
    return zlReadStringProperty(group, name, n, size, texts);
}

}  // namespace kor
