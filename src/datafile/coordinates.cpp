// Items of the "Coordinates" group that need more than reading or writing one value.
#include "datafile/coordinates.h"

#include "datafile/object_primitives.h"

namespace kor {

zl_id zlReadCoordinateVersion(zl_id coordinates, int& version) {
    const zl_id status = read_attribute_value(coordinates, "Version", version);
    if (status >= 0) return status;
    version = 1;
    return 0;
}

zl_id zlWriteCoordinateLocal(zl_id coordinates, bool local) {
    return write_attribute_value(coordinates, "Local", local ? 1 : 0);
}

zl_id zlReadCoordinateLocal(zl_id coordinates, bool& local) {
    int stored = 0;
    const zl_id status = read_attribute_value(coordinates, "Local", stored);
    local = status >= 0 && stored == 1;
    return status;
}

zl_id zlWriteWkt(zl_id coordinates, const std::string& text) {
    return write_attribute_value(coordinates, "WKT", text);
}

zl_id zlReadWktSize(zl_id coordinates, int& size) {
    std::string text;
    const zl_id status = zlReadWkt(coordinates, text);
    if (status >= 0) size = static_cast<int>(text.size());
    return status;
}

zl_id zlReadWkt(zl_id coordinates, std::string& text) {
    std::string stored;
    const zl_id status = zlpReadStringAttribute(coordinates, "WKT", stored);
    if (status >= 0) text = stored;
    return status;
}

}  // namespace kor
