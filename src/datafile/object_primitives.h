#pragma once

#include <string>
#include <vector>

#include "datafile/hdf5_support.h"

// Only for the sources of this folder: attributes of groups and datasets, groups tagged with their
// "Grouptype", and the search for groups of one kind.

namespace kor {

// ---- Attributes

bool zlpAttributeExists(zl_id object, const std::string& name);

zl_id zlpReadStringAttribute(zl_id object, const std::string& name, int n, std::vector<std::string>& texts);
zl_id zlpReadStringAttribute(zl_id object, const std::string& name, std::string& text);
zl_id zlpReadIntAttribute(zl_id object, const std::string& name, int n, int* values);
zl_id zlpReadFloatAttribute(zl_id object, const std::string& name, int n,
                            float* values);  // absent: -1, no message
zl_id zlpReadDoubleAttribute(zl_id object, const std::string& name, int n, double* values);

// Only int attributes may be written again.
zl_id zlpWriteStringAttribute(zl_id object, const std::string& name, const std::string& text);
zl_id zlpWriteIntAttribute(zl_id object, const std::string& name, int n, const int* values);
zl_id zlpWriteFloatAttribute(zl_id object, const std::string& name, int n, const float* values);
zl_id zlpWriteDoubleAttribute(zl_id object, const std::string& name, int n, const double* values);

// ---- Groups

// A group that may be absent, which leaves no message.
h5_group open_group_quietly(zl_id parent, const std::string& path);
// The group at the end of a path, for the caller to close; what is missing on the way is made. A new one is
// tagged with the Grouptype, one that was there must carry it. An empty path, or one that starts with "/",
// names the parent.
zl_id zlpCreateGroupPath(zl_id parent, const std::string& path, const std::string& grouptype);
zl_id zlpReadGrouptype(zl_id group, std::string& grouptype);
bool zlpGroupIsOfType(zl_id group, const std::string& grouptype);
// Absolute path without its leading "/"; -1 for the root group.
zl_id zlpGetObjectPath(zl_id object, std::string& path);

// Search below a file or group for the groups of one Grouptype: through untagged and "Generic" groups, and
// through matches when told to. Lengths hold the final NUL of a path, as the slots of the callers do.
zl_id zlpCountGroupsOfType(zl_id start, const std::string& grouptype, int& count, int& length, bool descend);
// Paths relative to the start, in the order met; at most count of them, none of more than length - 1
// characters.
zl_id zlpGetGroupPathsOfType(zl_id start, const std::string& grouptype, int count, int length,
                             std::vector<std::string>& paths, bool descend);

}  // namespace kor
