#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "datafile/named_items.h"

// Cross sections: the content of a group made by zlCreateCrossSectionGroup. Write the number of sections
// before what belongs to one of them, and the number of line properties before their enumerations. Both count
// from 0. Counts are stored as given, without a check of one against the other.

namespace kor {

// One dataset in a subgroup, given by its name. Readers size their containers to what is stored; a dataset
// that was never written is no failure and leaves them as they were.
zl_id write_xsec_values(zl_id xsec, const std::string& group, const char* name, int n, const int* values,
                        int compression);
zl_id write_xsec_values(zl_id xsec, const std::string& group, const char* name, int n, const double* values,
                        int compression);
zl_id read_xsec_values(zl_id xsec, const std::string& group, const char* name, int& n,
                       std::vector<int>& values);
zl_id read_xsec_values(zl_id xsec, const std::string& group, const char* name, int& n,
                       std::vector<double>& values);
zl_id write_xsec_texts(zl_id xsec, const std::string& group, const char* name, int n, int length,
                       const std::vector<std::string>& texts);
zl_id read_xsec_texts(zl_id xsec, const std::string& group, const char* name, int& n, int& size,
                      std::vector<std::string>& texts);
zl_id get_xsec_texts_size(zl_id xsec, const std::string& group, const char* name, int& n, int& size);
zl_id read_xsec_count(zl_id xsec, const std::string& group, const char* name, int& n);

template <class T, item_name group, item_name name>
struct xsec_numbers {
    static zl_id write(zl_id xsec, int n, const T* values, int compression) {
        return write_xsec_values(xsec, group.text, name.text, n, values, compression);
    }
    static zl_id read(zl_id xsec, int& n, std::vector<T>& values) {
        return read_xsec_values(xsec, group.text, name.text, n, values);
    }
};

// Texts are stored in length + 1 bytes each; `size` is that room. The models' readers take it last
// (but for the topo identifiers). Their writers carry one text, which keeps its trailing blanks: any other
// count is refused.
template <item_name group, item_name name>
struct xsec_texts {
    static zl_id write(zl_id xsec, int n, int length, const std::vector<std::string>& texts) {
        return write_xsec_texts(xsec, group.text, name.text, n, length, texts);
    }
    static zl_id write_for_model(zl_id xsec, int n, int length, std::string_view text) {
        return write(xsec, n, length, {std::string(text)});
    }
    static zl_id read(zl_id xsec, int& n, int& size, std::vector<std::string>& texts) {
        return read_xsec_texts(xsec, group.text, name.text, n, size, texts);
    }
    static zl_id read_for_model(zl_id xsec, int& n, std::vector<std::string>& texts, int& size) {
        return read(xsec, n, size, texts);
    }
    static zl_id size(zl_id xsec, int& n, int& size) {
        return get_xsec_texts_size(xsec, group.text, name.text, n, size);
    }
};

// The same in a numbered subgroup: its path without the number.
inline constexpr item_name xsec_geometry = "CrossSectionGeometry/CrossSectionGeometry";
inline constexpr item_name xsec_lines = "LineProperties/LineProperties";
inline constexpr item_name xsec_enums = "LineProperties/Material Enums";
inline constexpr item_name xsec_points = "PointProperties/PointProperties";

template <class T, item_name group, item_name name>
struct xsec_each_numbers {
    static zl_id write(zl_id xsec, int index, int n, const T* values, int compression) {
        return write_xsec_values(xsec, group.text + std::to_string(index), name.text, n, values, compression);
    }
    static zl_id read(zl_id xsec, int index, int& n, std::vector<T>& values) {
        return read_xsec_values(xsec, group.text + std::to_string(index), name.text, n, values);
    }
};
template <item_name group, item_name name>
struct xsec_each_texts {
    static zl_id write(zl_id xsec, int index, int n, int length, const std::vector<std::string>& texts) {
        return write_xsec_texts(xsec, group.text + std::to_string(index), name.text, n, length, texts);
    }
    static zl_id write_for_model(zl_id xsec, int index, int n, int length, std::string_view text) {
        return write(xsec, index, n, length, {std::string(text)});
    }
    static zl_id read(zl_id xsec, int index, int& n, int& size, std::vector<std::string>& texts) {
        return read_xsec_texts(xsec, group.text + std::to_string(index), name.text, n, size, texts);
    }
    static zl_id read_for_model(zl_id xsec, int index, int& n, std::vector<std::string>& texts, int& size) {
        return read(xsec, index, n, size, texts);
    }
    static zl_id size(zl_id xsec, int index, int& n, int& size) {
        return get_xsec_texts_size(xsec, group.text + std::to_string(index), name.text, n, size);
    }
};

// ---- Counts

// The first two also make the subgroups of the sections and of the enumerations.
zl_id zlWriteNumCrossSections(zl_id xsec, int n, int compression);
zl_id zlWriteNumLineProps(zl_id xsec, int n, int compression);
zl_id zlReadNumCrossSections(zl_id xsec, int& n);
zl_id zlReadNumLineProps(zl_id xsec, int& n);
zl_id zlWriteNumEnums(zl_id xsec, int index, int n, int compression);
zl_id zlReadNumEnums(zl_id xsec, int index, int& n);

inline constexpr model_call<zlWriteNumCrossSections> zelb_write_num_cross_sections{};
inline constexpr model_call<zlReadNumCrossSections> zelb_read_num_cross_sections{};
inline constexpr model_call<zlWriteNumLineProps> zelb_write_num_line_props{};
inline constexpr model_call<zlReadNumLineProps> zelb_read_num_line_props{};
inline constexpr model_call<zlWriteNumEnums> zelb_write_num_enums{};
inline constexpr model_call<zlReadNumEnums> zelb_read_num_enums{};

// ---- Items. Each row makes the operations of one dataset and the models' calls of them, named by its first
// two words: CsNames stands for zlWriteCsNames, zlReadCsNames and, of texts, zlGetCsNamesSize; cs_names for
// zelb_write_cs_names, zelb_read_cs_names and zelb_get_cs_names_size.

#define ZL_NUMBERS(words, model_words, ...)                                     \
    ZL_OPERATION(zlWrite##words, zelb_write_##model_words, __VA_ARGS__::write); \
    ZL_OPERATION(zlRead##words, zelb_read_##model_words, __VA_ARGS__::read)

#define ZL_TEXTS_READ_BY(model_reader, words, model_words, ...)                           \
    inline constexpr auto zlWrite##words = __VA_ARGS__::write;                            \
    inline constexpr model_call<__VA_ARGS__::write_for_model> zelb_write_##model_words{}; \
    inline constexpr auto zlRead##words = __VA_ARGS__::read;                              \
    inline constexpr model_call<__VA_ARGS__::model_reader> zelb_read_##model_words{};     \
    ZL_OPERATION(zlGet##words##Size, zelb_get_##model_words##_size, __VA_ARGS__::size)
#define ZL_TEXTS(...) ZL_TEXTS_READ_BY(read_for_model, __VA_ARGS__)

// The set as a whole.
ZL_NUMBERS(CsIds, cs_ids, xsec_numbers<int, "XSECS", "CS ID">);
ZL_TEXTS(CsNames, cs_names, xsec_texts<"XSECS", "CS Name">);
ZL_TEXTS(ReachNames, reach_names, xsec_texts<"XSECS", "Reach Name">);
ZL_TEXTS_READ_BY(read, TopoIds, topo_ids, xsec_texts<"XSECS", "Topo ID">);  // size before texts
ZL_NUMBERS(Stations, stations, xsec_numbers<double, "XSECS", "Station">);
ZL_NUMBERS(CsTypes, cs_types, xsec_numbers<int, "XSECS", "Type">);
ZL_NUMBERS(CsPTypes, cs_p_types, xsec_numbers<int, "XSECS", "pType">);
ZL_NUMBERS(CsDbLinks, cs_db_links, xsec_numbers<int, "XSECS", "CSDBlink">);
ZL_TEXTS(Notes, notes, xsec_texts<"XSECS", "Note">);

// Points of one cross section.
ZL_NUMBERS(CsGeometryX, cs_geometry_x, xsec_each_numbers<double, xsec_geometry, "Geometry X">);
ZL_NUMBERS(CsGeometryY, cs_geometry_y, xsec_each_numbers<double, xsec_geometry, "Geometry Y">);
ZL_NUMBERS(CsGeometryD, cs_geometry_d, xsec_each_numbers<double, xsec_geometry, "Geometry D">);
ZL_NUMBERS(CsGeometryZ, cs_geometry_z, xsec_each_numbers<double, xsec_geometry, "Geometry Z">);

// Kinds of line properties.
ZL_NUMBERS(LinePropIds, line_prop_ids, xsec_numbers<int, "LineProperties", "Line Prop. ID">);
ZL_TEXTS(LinePropNames, line_prop_names, xsec_texts<"LineProperties", "Line Prop. Name">);
ZL_TEXTS(LinePropDescriptions, line_prop_descriptions,
         xsec_texts<"LineProperties", "Line Prop. Description">);
ZL_NUMBERS(LinePropCategories, line_prop_categories,
           xsec_numbers<int, "LineProperties", "Line Prop. Category">);
ZL_NUMBERS(LinePropFDefaults, line_prop_f_defaults,
           xsec_numbers<double, "LineProperties", "Line Prop. F-Default">);
ZL_NUMBERS(LinePropExclusive, line_prop_exclusive,
           xsec_numbers<int, "LineProperties", "Line Prop. Exclusive">);

// Line segments of one cross section.
ZL_NUMBERS(CsLinePropFrom, cs_line_prop_from, xsec_each_numbers<double, xsec_lines, "Line Prop. From">);
ZL_NUMBERS(CsLinePropTo, cs_line_prop_to, xsec_each_numbers<double, xsec_lines, "Line Prop. To">);
ZL_NUMBERS(CsLinePropType, cs_line_prop_type, xsec_each_numbers<int, xsec_lines, "Line Prop. Type">);
ZL_NUMBERS(CsLinePropIValue, cs_line_prop_i_value, xsec_each_numbers<int, xsec_lines, "Line Prop. I-Value">);
ZL_NUMBERS(CsLinePropFValue, cs_line_prop_f_value,
           xsec_each_numbers<double, xsec_lines, "Line Prop. F-Value">);

// Values that a line property can take.
ZL_NUMBERS(EnumLinePropIds, enum_line_prop_ids, xsec_each_numbers<int, xsec_enums, "Line Prop. ID">);
ZL_NUMBERS(Enums, enums, xsec_each_numbers<int, xsec_enums, "Line Prop. Enum">);
ZL_TEXTS(EnumNames, enum_names, xsec_each_texts<xsec_enums, "Line Prop. Name">);

// Kinds of point properties.
ZL_NUMBERS(PointPropIds, point_prop_ids, xsec_numbers<int, "PointProperties", "Point Prop. ID">);
ZL_TEXTS(PointPropNames, point_prop_names, xsec_texts<"PointProperties", "Point Prop. Name">);
ZL_TEXTS(PointPropDescs, point_prop_descs, xsec_texts<"PointProperties", "Point Prop. Desc">);
ZL_NUMBERS(PointPropExclusive, point_prop_exclusive,
           xsec_numbers<int, "PointProperties", "Point Prop. Exclusive">);

// Point properties of one cross section.
ZL_NUMBERS(CsPointPropMeasures, cs_point_prop_measures,
           xsec_each_numbers<double, xsec_points, "Point Prop. Measure">);
ZL_NUMBERS(CsPointPropTypes, cs_point_prop_types, xsec_each_numbers<int, xsec_points, "Point Prop. Type">);

// Profiles.
ZL_TEXTS(TopoNames, topo_names, xsec_texts<"Profiles", "Topo Name">);
ZL_TEXTS(TopoDescs, topo_descs, xsec_texts<"Profiles", "Topo Desc">);

#undef ZL_NUMBERS
#undef ZL_TEXTS
#undef ZL_TEXTS_READ_BY

}  // namespace kor
