#pragma once

#include <string>
#include <vector>

#include "datafile/model_call.h"

// Properties: named one-dimensional arrays of one type in a group of a data file. They are written once.

namespace kor {

// `compression` is a deflate level; 0 and below, or fewer than 50 values, store the values plainly.
zl_id zlWriteIntProperty(zl_id group, const std::string& name, int n, const int* values, int compression);
zl_id zlWriteUintProperty(zl_id group, const std::string& name, int n, const unsigned* values,
                          int compression);
zl_id zlWriteFloatProperty(zl_id group, const std::string& name, int n, const float* values, int compression);
zl_id zlWriteDoubleProperty(zl_id group, const std::string& name, int n, const double* values,
                            int compression);
// Stores n texts in length + 1 bytes each; longer texts are cut. Always compressed.
zl_id zlWriteStringProperty(zl_id group, const std::string& name, int n, int length,
                            const std::vector<std::string>& texts);
// One text in just the room that it needs.
zl_id zlWriteOneStringProperty(zl_id group, const std::string& name, const std::string& text);

zl_id zlPropertyExists(zl_id group, const std::string& name, bool& exists);
zl_id zlGetPropertyNumber(zl_id group, const std::string& name, int& n);
// The size counts the bytes of one stored text, its NUL included.
zl_id zlGetStringPropertySize(zl_id group, const std::string& name, int& n, int& size);

enum zl_property_type {
    zl_int = 1,
    zl_float = 2,
    zl_double = 3,
    zl_string = 4,
    zl_uint = 5,
    zl_other_type = 11
};
zl_id zlGetPropertyType(zl_id group, const std::string& name, int& type);

// n must be the stored number of values.
zl_id zlReadIntProperty(zl_id group, const std::string& name, int n, int* values);
zl_id zlReadUintProperty(zl_id group, const std::string& name, int n, unsigned* values);
zl_id zlReadFloatProperty(zl_id group, const std::string& name, int n, float* values);
zl_id zlReadDoubleProperty(zl_id group, const std::string& name, int n, double* values);
// Reals, in whose place there may be whole numbers: users write both.
zl_id zlReadNumbersProperty(zl_id group, const std::string& name, int n, float* values);
// `length` is the room for one text and must not be below the stored size.
zl_id zlReadStringProperty(zl_id group, const std::string& name, int n, int length,
                           std::vector<std::string>& texts);
// Reads as many texts of any size as there are.
zl_id zlReadStringPropertyAlloc(zl_id group, const std::string& name, int& n, int& size,
                                std::vector<std::string>& texts);

inline constexpr model_call<zlWriteIntProperty> zelb_write_int_property{};
inline constexpr model_call<zlWriteUintProperty> zelb_write_uint_property{};
inline constexpr model_call<zlWriteFloatProperty> zelb_write_float_property{};
inline constexpr model_call<zlWriteDoubleProperty> zelb_write_double_property{};
inline constexpr model_call<zlWriteOneStringProperty> zelb_write_string_property{};
inline constexpr model_call<zlPropertyExists> zelb_property_exists{};
inline constexpr model_call<zlGetPropertyNumber> zelb_get_property_number{};
inline constexpr model_call<zlGetStringPropertySize> zelb_get_string_property_size{};
inline constexpr model_call<zlGetPropertyType> zelb_get_property_type{};
inline constexpr model_call<zlReadIntProperty> zelb_read_int_property{};
inline constexpr model_call<zlReadFloatProperty> zelb_read_float_property{};
inline constexpr model_call<zlReadDoubleProperty> zelb_read_double_property{};
inline constexpr model_call<zlReadNumbersProperty> zelb_read_numbers_property{};
inline constexpr model_call<zlReadStringProperty> zelb_read_string_property{};

}  // namespace kor
