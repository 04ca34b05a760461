// Datasets of a set of cross sections, and the numbered subgroups of its sections and enumerations.
#include "datafile/cross_section_group.h"

#include "datafile/files.h"
#include "datafile/fixed_table.h"
#include "datafile/object_primitives.h"
#include "datafile/properties.h"

namespace kor {
namespace {

// Opens the subgroup; its identifier when the dataset is there, 0 when it is not, or the failure to open.
zl_id find_item(zl_id xsec, const std::string& group, const char* name, zl_group& subgroup) {
    if (zlOpenGroup(xsec, group, subgroup.out()) < 0) return subgroup;
    return dataset_exists(subgroup, name) ? zl_id(subgroup) : 0;
}

template <class T, class Writer>
zl_id write_values(Writer write, zl_id xsec, const std::string& group, const char* name, int n,
                   const T* values, int compression) {
    zl_group subgroup;
    if (zlOpenGroup(xsec, group, subgroup.out()) < 0) return subgroup;
    return write(subgroup, name, n, values, compression);
}

template <class T, class Reader>
zl_id read_values(Reader read, zl_id xsec, const std::string& group, const char* name, int& n,
                  std::vector<T>& values) {
    zl_group subgroup;
    if (const zl_id found = find_item(xsec, group, name, subgroup); found <= 0) return found;
    int stored = 0;
    if (const zl_id status = zlGetPropertyNumber(subgroup, name, stored); status < 0) return status;
    std::vector<T> read_in;
    if (!make_room(read_in, stored)) return zl_inconsistent_sizes;
    const zl_id status = read(subgroup, name, stored, read_in.data());
    if (status < 0) return status;
    n = stored;
    values = std::move(read_in);
    return status;
}

zl_id create_numbered_groups(zl_id xsec, const std::string& base, const char* grouptype, int count) {
    for (int i = 0; i < count; ++i) {
        const zl_group group(zlpCreateGroupPath(xsec, base + std::to_string(i), grouptype));
        if (group < 0) return group;
    }
    return 1;
}

}  // namespace

zl_id write_xsec_values(zl_id xsec, const std::string& group, const char* name, int n, const int* values,
                        int compression) {
    return write_values(zlWriteIntProperty, xsec, group, name, n, values, compression);
}
zl_id write_xsec_values(zl_id xsec, const std::string& group, const char* name, int n, const double* values,
                        int compression) {
    return write_values(zlWriteDoubleProperty, xsec, group, name, n, values, compression);
}
zl_id read_xsec_values(zl_id xsec, const std::string& group, const char* name, int& n,
                       std::vector<int>& values) {
    return read_values(zlReadIntProperty, xsec, group, name, n, values);
}
zl_id read_xsec_values(zl_id xsec, const std::string& group, const char* name, int& n,
                       std::vector<double>& values) {
    return read_values(zlReadDoubleProperty, xsec, group, name, n, values);
}

zl_id write_xsec_texts(zl_id xsec, const std::string& group, const char* name, int n, int length,
                       const std::vector<std::string>& texts) {
    zl_group subgroup;
    if (zlOpenGroup(xsec, group, subgroup.out()) < 0) return subgroup;
    return zlWriteStringProperty(subgroup, name, n, length, texts);
}

zl_id read_xsec_texts(zl_id xsec, const std::string& group, const char* name, int& n, int& size,
                      std::vector<std::string>& texts) {
    zl_group subgroup;
    const zl_id found = find_item(xsec, group, name, subgroup);
    return found <= 0 ? found : zlReadStringPropertyAlloc(subgroup, name, n, size, texts);
}

zl_id get_xsec_texts_size(zl_id xsec, const std::string& group, const char* name, int& n, int& size) {
    zl_group subgroup;
    const zl_id found = find_item(xsec, group, name, subgroup);
    return found <= 0 ? found : zlGetStringPropertySize(subgroup, name, n, size);
}

zl_id read_xsec_count(zl_id xsec, const std::string& group, const char* name, int& n) {
    zl_group subgroup;
    const zl_id found = find_item(xsec, group, name, subgroup);
    return found <= 0 ? found : zlReadIntProperty(subgroup, name, 1, &n);
}

zl_id zlWriteNumCrossSections(zl_id xsec, int n, int compression) {
    zl_id status = write_xsec_values(xsec, "XSECS", "XSECS", 1, &n, compression);
    if (status >= 0) status = create_numbered_groups(xsec, xsec_geometry.text, "GeomGroup", n);
    if (status >= 0) status = create_numbered_groups(xsec, xsec_lines.text, "LineGroup", n);
    if (status >= 0) status = create_numbered_groups(xsec, xsec_points.text, "PointGroup", n);
    return status;
}
zl_id zlReadNumCrossSections(zl_id xsec, int& n) { return read_xsec_count(xsec, "XSECS", "XSECS", n); }

zl_id zlWriteNumLineProps(zl_id xsec, int n, int compression) {
    const zl_id status = write_xsec_values(xsec, "LineProperties", "Line Prop. Number", 1, &n, compression);
    return status < 0 ? status : create_numbered_groups(xsec, xsec_enums.text, "LineGroup", n);
}
zl_id zlReadNumLineProps(zl_id xsec, int& n) {
    return read_xsec_count(xsec, "LineProperties", "Line Prop. Number", n);
}

zl_id zlWriteNumEnums(zl_id xsec, int index, int n, int compression) {
    return write_xsec_values(xsec, xsec_enums.text + std::to_string(index), "Number of Enums", 1, &n,
                             compression);
}
zl_id zlReadNumEnums(zl_id xsec, int index, int& n) {
    return read_xsec_count(xsec, xsec_enums.text + std::to_string(index), "Number of Enums", n);
}

}  // namespace kor
