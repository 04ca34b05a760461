// The patterns behind the operations on single named values.
#include "datafile/named_items.h"

#include "datafile/object_primitives.h"

namespace kor {

zl_id write_attribute_value(zl_id object, const char* name, int value) {
    return zlpWriteIntAttribute(object, name, 1, &value);
}
zl_id write_attribute_value(zl_id object, const char* name, double value) {
    return zlpWriteDoubleAttribute(object, name, 1, &value);
}
zl_id write_attribute_value(zl_id object, const char* name, const std::string& value) {
    return zlpWriteStringAttribute(object, name, value);
}
zl_id read_attribute_value(zl_id object, const char* name, int& value) {
    return zlpReadIntAttribute(object, name, 1, &value);
}
zl_id read_attribute_value(zl_id object, const char* name, double& value) {
    return zlpReadDoubleAttribute(object, name, 1, &value);
}

zl_id attribute_exists(zl_id object, const char* name, bool& exists) {
    exists = zlpAttributeExists(object, name);
    return 1;
}

zl_id open_property_group(zl_id parent, const char* path, zl_id& group) {
    group = open_group_quietly(parent, path).release();
    if (group < 0) group = zlpCreateGroupPath(parent, path, "PROPERTIES");
    return group;
}

}  // namespace kor
