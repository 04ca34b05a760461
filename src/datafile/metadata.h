#pragma once

#include <string>

#include "datafile/handle.h"

// Descriptive metadata of a group, rendered as XML. Without the group asked for the result is negative and
// the text stays as it was; an item that is absent gives an empty element. Texts are inserted as they are
// stored.

namespace kor {

zl_id zlReadMetadataXml(zl_id group, std::string& text);  // the "Metadata" of any group
// Its parts, from the metadata group itself.
zl_id zlReadMetadataProfileXml(zl_id metadata, std::string& text);
zl_id zlReadMetadataSourceXml(zl_id metadata, std::string& text);
zl_id zlReadMetadataSpatialXml(zl_id metadata, std::string& text);

}  // namespace kor
