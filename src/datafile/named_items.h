#pragma once

#include <algorithm>
#include <cstddef>
#include <string>

#include "datafile/model_call.h"

// Much of a data file is single values under fixed names. The operations on them are made from a pattern, the
// name in the file and the type, so that a header reads as the table of its items:
//
//     ZL_OPERATION(zlWriteUtmZone, zelb_write_utm_zone, write_attribute<"UtmZone", int>);

// A library operation under its name, and the call that the models make.
#define ZL_OPERATION(library_name, model_name, ...)   \
    inline constexpr auto library_name = __VA_ARGS__; \
    inline constexpr model_call<library_name> model_name {}

namespace kor {

// A name in the file as an argument of a template.
template <std::size_t size>
struct item_name {
    char text[size];
    constexpr item_name(const char (&name)[size]) { std::copy_n(name, size, text); }
};

// An int can be written again, all else only once.
zl_id write_attribute_value(zl_id object, const char* name, int value);
zl_id write_attribute_value(zl_id object, const char* name, double value);
zl_id write_attribute_value(zl_id object, const char* name, const std::string& value);
zl_id read_attribute_value(zl_id object, const char* name, int& value);
zl_id read_attribute_value(zl_id object, const char* name, double& value);
zl_id attribute_exists(zl_id object, const char* name, bool& exists);
// Opens the group of properties at a path below the parent, or makes it. The caller closes it.
zl_id open_property_group(zl_id parent, const char* path, zl_id& group);

template <item_name name, class T>
zl_id write_attribute(zl_id object, T value) {
    return write_attribute_value(object, name.text, value);
}
template <item_name name, class T>
zl_id read_attribute(zl_id object, T& value) {
    return read_attribute_value(object, name.text, value);
}
template <item_name name>
zl_id has_attribute(zl_id object, bool& exists) {
    return attribute_exists(object, name.text, exists);
}
template <item_name path>
zl_id property_group(zl_id parent, zl_id& group) {
    return open_property_group(parent, path.text, group);
}

}  // namespace kor
