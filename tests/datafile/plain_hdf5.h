#pragma once

#include <gtest/gtest.h>
#include <hdf5.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>
#include <vector>

#include "datafile/files.h"
#include "support/temp_folder.h"

// What a plain HDF5 program sees in a data file, as one line of text that a test can compare.

namespace kor {

// Extents of a dataspace, "*" for one without bound.
inline std::string plain_extents(const std::vector<hsize_t>& extents) {
    std::ostringstream text;
    for (const hsize_t extent : extents) {
        text << (text.tellp() > 0 ? " " : "[");
        extent == H5S_UNLIMITED ? text << "*" : text << extent;
    }
    text << (extents.empty() ? "[]" : "]");
    return text.str();
}

inline std::string plain_type(hid_t type) {
    if (H5Tget_class(type) == H5T_STRING) {
        return (H5Tget_strpad(type) == H5T_STR_NULLTERM ? "text" : "padded") +
               std::to_string(H5Tget_size(type));
    }
    const std::pair<hid_t, const char*> names[] = {{H5T_STD_I32LE, "int"},
                                                   {H5T_STD_U32LE, "uint"},
                                                   {H5T_IEEE_F32LE, "float"},
                                                   {H5T_IEEE_F64LE, "double"},
                                                   {H5T_IEEE_F64BE, "big-endian double"},
                                                   {H5T_STD_U8LE, "byte"}};
    for (const auto& [known, name] : names) {
        if (H5Tequal(type, known) > 0) return name;
    }
    return "other";
}

inline std::string plain_shape(hid_t type, hid_t space) {
    std::vector<hsize_t> size(H5Sget_simple_extent_ndims(space)), maximum = size;
    H5Sget_simple_extent_dims(space, size.data(), maximum.data());
    const std::string text = plain_type(type) + " " + plain_extents(size);
    H5Tclose(type);
    H5Sclose(space);
    return size == maximum ? text : text + " to " + plain_extents(maximum);
}

// For example "int [200] chunk [10] deflate 5"; contiguous and unfiltered without the last parts.
inline std::string plain_dataset(hid_t location, const std::string& name) {
    const hid_t dataset = H5Dopen2(location, name.c_str(), H5P_DEFAULT);
    if (dataset < 0) return "missing";
    std::string text = plain_shape(H5Dget_type(dataset), H5Dget_space(dataset));
    const hid_t list = H5Dget_create_plist(dataset);
    if (H5Pget_layout(list) == H5D_CHUNKED) {
        std::vector<hsize_t> chunk(H5Pget_chunk(list, 0, nullptr));
        H5Pget_chunk(list, static_cast<int>(chunk.size()), chunk.data());
        text += " chunk " + plain_extents(chunk);
    }
    for (int i = 0; i < H5Pget_nfilters(list); ++i) {
        unsigned flags, configuration, level = 0;
        std::size_t values = 1;
        const H5Z_filter_t filter =
            H5Pget_filter2(list, i, &flags, &values, &level, 0, nullptr, &configuration);
        text += filter == H5Z_FILTER_DEFLATE ? " deflate " + std::to_string(level) : " other filter";
    }
    H5Pclose(list);
    H5Dclose(dataset);
    return text;
}

inline std::string plain_attribute(hid_t object, const std::string& name) {
    if (H5Aexists(object, name.c_str()) <= 0) return "missing";
    const hid_t attribute = H5Aopen(object, name.c_str(), H5P_DEFAULT);
    const std::string text = plain_shape(H5Aget_type(attribute), H5Aget_space(attribute));
    H5Aclose(attribute);
    return text;
}

// A text, or a number as a stream prints it.
inline std::string plain_attribute_value(hid_t object, const std::string& name) {
    const hid_t attribute = H5Aopen(object, name.c_str(), H5P_DEFAULT), type = H5Aget_type(attribute);
    std::ostringstream text;
    if (H5Tget_class(type) == H5T_STRING) {
        std::vector<char> bytes(H5Tget_size(type) + 1);
        H5Aread(attribute, type, bytes.data());
        text << bytes.data();
    } else {
        double value = 0;
        H5Aread(attribute, H5T_NATIVE_DOUBLE, &value);
        text << value;
    }
    H5Tclose(type);
    H5Aclose(attribute);
    return text.str();
}

inline std::vector<double> plain_values(hid_t location, const std::string& name) {
    const hid_t dataset = H5Dopen2(location, name.c_str(), H5P_DEFAULT), space = H5Dget_space(dataset);
    std::vector<double> values(H5Sget_simple_extent_npoints(space));
    H5Dread(dataset, H5T_NATIVE_DOUBLE, H5S_ALL, H5S_ALL, H5P_DEFAULT, values.data());
    H5Sclose(space);
    H5Dclose(dataset);
    return values;
}

inline std::vector<double> plain_file_values(const std::string& file, const std::string& name) {
    const hid_t id = H5Fopen(file.c_str(), H5F_ACC_RDONLY, H5P_DEFAULT);
    EXPECT_GT(id, 0) << file;
    if (id < 0) return {};
    const std::vector<double> values = plain_values(id, name);
    H5Fclose(id);
    return values;
}

// Of two fields; endless when they are empty or of different lengths.
inline double largest_difference(const std::vector<double>& a, const std::vector<double>& b) {
    if (a.empty() || a.size() != b.size()) return HUGE_VAL;
    double largest = 0.0;
    for (std::size_t n = 0; n < a.size(); ++n) largest = std::max(largest, std::abs(a[n] - b[n]));
    return largest;
}

// A dataset as another program may write it.
template <class T>
void write_plain(hid_t location, const std::string& name, hid_t type, const std::vector<hsize_t>& size,
                 const T* values) {
    const hid_t space = H5Screate_simple(static_cast<int>(size.size()), size.data(), nullptr);
    const hid_t dataset =
        H5Dcreate2(location, name.c_str(), type, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT);
    H5Dwrite(dataset, type, H5S_ALL, H5S_ALL, H5P_DEFAULT, values);
    H5Dclose(dataset);
    H5Sclose(space);
}

// An empty data file, open for writing.
struct data_file_test : testing::Test {
    data_file_test() { zlCreateFile(name, file.out(), true); }

    temp_folder folder;
    std::string name = folder.file("test.h5");
    zl_file file;
    zl_id status = 0;
};

}  // namespace kor
