// Attributes, groups tagged with their "Grouptype", and the recursive search for groups of one kind.

#include "datafile/object_primitives.h"

#include <algorithm>
#include <utility>

#include "datafile/dataset_primitives.h"
#include "datafile/disk_room.h"

namespace kor {
namespace {

// An attribute that is there and has the class (any with H5T_NO_CLASS) and the extent asked for.
zl_id open_attribute(zl_id object, const std::string& name, H5T_class_t required, int n,
                     h5_attribute& attribute) {
    attribute.out() = H5Aopen(object, name.c_str(), H5P_DEFAULT);
    if (attribute < 0) return attribute;
    if (required != H5T_NO_CLASS && H5Tget_class(h5_type(H5Aget_type(attribute))) != required)
        return zl_wrong_class;
    const h5_space space(H5Aget_space(attribute));
    if (H5Sis_simple(space) <= 0 || H5Sget_simple_extent_ndims(space) > 1) return zl_wrong_rank;
    return H5Sget_simple_extent_npoints(space) == n ? 1 : zl_wrong_selection;
}

template <class T>
zl_id read_attribute(zl_id object, const std::string& name, int n, T* values) {
    h5_attribute attribute;
    if (const zl_id status = open_attribute(object, name, value_class<T>, n, attribute); status < 0)
        return status;
    return H5Aread(attribute, native_type<T>(), values);
}

zl_id write_attribute(zl_id object, const std::string& name, int n, zl_id file_type, zl_id memory_type,
                      const void* values) {
    const hsize_t size = n;
    if (!reserve_room(object, size * H5Tget_size(file_type), bookkeeping::one_item)) return zl_failed;
    const h5_space space(H5Screate_simple(1, &size, &size));
    const h5_attribute attribute(
        H5Acreate2(object, name.c_str(), file_type, space, H5P_DEFAULT, H5P_DEFAULT));
    return attribute < 0 ? zl_id(attribute) : H5Awrite(attribute, memory_type, values);
}

// A search in progress. The addresses of the groups it is inside of keep it from following a circle of links.
struct zlpGroupSearch {
    const std::string& grouptype;
    bool descend;
    int count = 0;                              // matches, or the slots for them
    int length = 0;                             // longest path with its NUL, or the length of a slot
    std::vector<std::string>* paths = nullptr;  // collected here; none: only counted
    int found = 0;
    std::vector<std::pair<unsigned long, haddr_t>> inside{};
};

zl_id zlpRecurseCountGroups(zl_id start, zlpGroupSearch& search);

void search_inside(zl_id group, zlpGroupSearch& search) {
    H5O_info_t info;
    if (H5Oget_info2(group, &info, H5O_INFO_BASIC) < 0) return;
    const std::pair<unsigned long, haddr_t> place(info.fileno, info.addr);
    if (std::find(search.inside.begin(), search.inside.end(), place) != search.inside.end()) return;
    search.inside.push_back(place);
    zlpRecurseCountGroups(group, search);
    search.inside.pop_back();
}

zl_id note_match(const std::string& path, zlpGroupSearch& search) {
    const int length = static_cast<int>(path.size()) + 1;
    if (!search.paths) {
        ++search.count;
        search.length = std::max(search.length, length);
        return 1;
    }
    if (search.length < length || search.found >= search.count) return zl_inconsistent_sizes;
    (*search.paths)[search.found++] = path;
    return 1;
}

zl_id zlpRecurseCountGroups(zl_id start, zlpGroupSearch& search) {
    hsize_t members = 0;
    if (const zl_id status = H5Gget_num_objs(start, &members); status < 0) return status;
    for (hsize_t i = 0; i < members; ++i) {
        if (H5Gget_objtype_by_idx(start, i) != H5G_GROUP) continue;
        const ssize_t length = H5Gget_objname_by_idx(start, i, nullptr, 0);
        if (length < 0) {
            zlpAddErrorMessage(
                "Error in zlpRecurseCountGroups. The length of a group's name could not be found.");
            return length;
        }
        std::string name(length, '\0'), grouptype, path;
        if (const ssize_t status = H5Gget_objname_by_idx(start, i, name.data(), length + 1); status < 0)
            return status;
        const h5_group member(H5Gopen2(start, name.c_str(), H5P_DEFAULT));
        if (member < 0) continue;
        if (zlpReadGrouptype(member, grouptype) < 0) {
            search_inside(member, search);
            continue;
        }
        const bool matches = grouptype == search.grouptype;
        if (matches && zlpGetObjectPath(member, path) >= 0) {
            if (const zl_id status = note_match(path, search); status < 0) return status;
        }
        if ((matches && search.descend) || grouptype == "Generic") search_inside(member, search);
    }
    return 0;
}

void search_from(zl_id start, zlpGroupSearch& search) {
    const H5I_type_t type = H5Iget_type(start);
    if (type == H5I_FILE) search_inside(h5_group(H5Gopen2(start, "/", H5P_DEFAULT)), search);
    if (type == H5I_GROUP) search_inside(start, search);
}

}  // namespace

// ---- Attributes

bool zlpAttributeExists(zl_id object, const std::string& name) {
    const quiet_errors quiet;
    return H5Aexists(object, name.c_str()) > 0;
}

zl_id zlpReadStringAttribute(zl_id object, const std::string& name, int n, std::vector<std::string>& texts) {
    h5_attribute attribute;
    {
        const quiet_errors quiet;
        if (const zl_id status = open_attribute(object, name, H5T_STRING, n, attribute); status < 0)
            return status;
    }
    std::vector<std::string> found(n);
    const zl_id status = zlpReadTexts(h5_type(H5Aget_type(attribute)), found, [&](zl_id type, void* stored) {
        return zl_id(H5Aread(attribute, type, stored));
    });
    if (status >= 0) texts = std::move(found);
    return status;
}

zl_id zlpReadStringAttribute(zl_id object, const std::string& name, std::string& text) {
    std::vector<std::string> texts;
    const zl_id status = zlpReadStringAttribute(object, name, 1, texts);
    if (status >= 0) text = texts[0];
    return status;
}

zl_id zlpReadIntAttribute(zl_id object, const std::string& name, int n, int* values) {
    return read_attribute(object, name, n, values);
}
zl_id zlpReadFloatAttribute(zl_id object, const std::string& name, int n, float* values) {
    return zlpAttributeExists(object, name) ? read_attribute(object, name, n, values) : zl_failed;
}
zl_id zlpReadDoubleAttribute(zl_id object, const std::string& name, int n, double* values) {
    return read_attribute(object, name, n, values);
}

zl_id zlpWriteStringAttribute(zl_id object, const std::string& name, const std::string& text) {
    const h5_type type = string_type(text.size() + 1);
    return write_attribute(object, name, 1, type, type, text.c_str());
}
zl_id zlpWriteIntAttribute(zl_id object, const std::string& name, int n, const int* values) {
    if (!zlpAttributeExists(object, name)) {
        return write_attribute(object, name, n, native_type<int>(), native_type<int>(), values);
    }
    h5_attribute attribute;  // the values must fill what is there; HDF5 converts them to a stored real
    if (const zl_id status = open_attribute(object, name, H5T_NO_CLASS, n, attribute); status < 0)
        return status;
    return H5Awrite(attribute, native_type<int>(), values);
}
zl_id zlpWriteFloatAttribute(zl_id object, const std::string& name, int n, const float* values) {
    return write_attribute(object, name, n, stored_real_type<float>(), native_type<float>(), values);
}
zl_id zlpWriteDoubleAttribute(zl_id object, const std::string& name, int n, const double* values) {
    return write_attribute(object, name, n, stored_real_type<double>(), native_type<double>(), values);
}

// ---- Groups

h5_group open_group_quietly(zl_id parent, const std::string& path) {
    const quiet_errors quiet;
    return h5_group(H5Gopen2(parent, path.c_str(), H5P_DEFAULT));
}

zl_id zlpCreateGroupPath(zl_id parent, const std::string& path, const std::string& grouptype) {
    h5_group group = open_group_quietly(parent, ".");
    if (group < 0) return group;
    bool created = false;
    for (std::size_t begin = 0; begin < path.size() && path[begin] != '/';) {
        const std::size_t end = std::min(path.find('/', begin), path.size());
        const std::string name = path.substr(begin, end - begin);
        h5_group next = open_group_quietly(group, name);
        if (next < 0) {
            if (!created && !reserve_room(group, 0, bookkeeping::several_items)) return zl_failed;
            next.out() = H5Gcreate2(group, name.c_str(), H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT);
            created = true;
        }
        if (next < 0) return next;
        group = std::move(next);
        begin = end + 1;
    }
    if (created) {
        const zl_id status = zlpWriteStringAttribute(group, "Grouptype", grouptype);
        return status < 0 ? status : group.release();
    }
    std::string found;
    if (const zl_id status = zlpReadStringAttribute(group, "Grouptype", found); status < 0) return status;
    return found == grouptype ? group.release() : zl_wrong_object;
}

zl_id zlpReadGrouptype(zl_id group, std::string& grouptype) {
    const quiet_errors quiet;
    return zlpReadStringAttribute(group, "Grouptype", grouptype);
}

bool zlpGroupIsOfType(zl_id group, const std::string& grouptype) {
    std::string found;
    return zlpReadGrouptype(group, found) >= 0 && found == grouptype;
}

zl_id zlpGetObjectPath(zl_id object, std::string& path) {
    const ssize_t length = H5Iget_name(object, nullptr, 0);
    if (length < 2) return zl_failed;
    std::string full(length, '\0');
    H5Iget_name(object, full.data(), length + 1);
    path = full.substr(1);
    return 0;
}

zl_id zlpCountGroupsOfType(zl_id start, const std::string& grouptype, int& count, int& length, bool descend) {
    zlpGroupSearch search{grouptype, descend};
    search_from(start, search);
    count = search.count;
    length = search.length;
    return 1;
}

zl_id zlpGetGroupPathsOfType(zl_id start, const std::string& grouptype, int count, int length,
                             std::vector<std::string>& paths, bool descend) {
    if (static_cast<int>(paths.size()) < count) paths.resize(count);
    zlpGroupSearch search{grouptype, descend, count, length, &paths};
    search_from(start, search);
    std::string own_path;
    if (zlpGetObjectPath(start, own_path) >= 0) {
        for (int i = 0; i < search.found; ++i) paths[i].erase(0, own_path.size() + 1);
    }
    return 1;
}

}  // namespace kor
