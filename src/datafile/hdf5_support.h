#pragma once

// Only for the sources of this folder: HDF5 itself, with identifiers that close themselves.

#include <hdf5.h>

#include <string>
#include <type_traits>

#include "datafile/handle.h"

namespace kor {

static_assert(std::is_same_v<hid_t, zl_id>);

using h5_file = zl_handle<H5Fclose>;
using h5_group = zl_handle<H5Gclose>;
using h5_dataset = zl_handle<H5Dclose>;
using h5_attribute = zl_handle<H5Aclose>;
using h5_space = zl_handle<H5Sclose>;
using h5_type = zl_handle<H5Tclose>;
using h5_properties = zl_handle<H5Pclose>;

// Keeps failures that are expected (does this group exist?) out of the error list while it lives.
class quiet_errors {
  public:
    quiet_errors() {
        H5Eget_auto2(H5E_DEFAULT, &function_, &data_);
        H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr);
    }
    ~quiet_errors() { H5Eset_auto2(H5E_DEFAULT, function_, data_); }
    quiet_errors(const quiet_errors&) = delete;
    quiet_errors& operator=(const quiet_errors&) = delete;

  private:
    H5E_auto2_t function_ = nullptr;
    void* data_ = nullptr;
};

// HDF5's memory type of a C++ type, and the class that a stored type must have to be read as it.
template <class T>
zl_id native_type() {
    if constexpr (std::is_same_v<T, float>)
        return H5T_NATIVE_FLOAT;
    else if constexpr (std::is_same_v<T, double>)
        return H5T_NATIVE_DOUBLE;
    else if constexpr (std::is_same_v<T, int>)
        return H5T_NATIVE_INT;
    else if constexpr (std::is_same_v<T, unsigned>)
        return H5T_NATIVE_UINT;
    else {
        static_assert(std::is_same_v<T, unsigned char>);
        return H5T_NATIVE_UCHAR;
    }
}
template <class T>
inline constexpr H5T_class_t value_class = std::is_floating_point_v<T> ? H5T_FLOAT : H5T_INTEGER;

// Type of a fixed-length text of so many bytes, its NUL included.
h5_type string_type(std::size_t size);

// The system's descriptor of a file; negative for one that lives in memory.
int descriptor_of(zl_id file);

// Error list and storage types (library.cpp).
void zlpPrepareForFile();  // before every opening or creation: initialises once, empties the error list
void zlpAddErrorMessage(const std::string& text);
void zlpClearErrorList();
zl_id zlpUnlinkGroupMembers(zl_id group);
// Type in which single (double) reals are stored in files.
template <class T>
zl_id stored_real_type();

}  // namespace kor
