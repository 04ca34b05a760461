// Renders the descriptive metadata of a group as one XML text.
#include "datafile/metadata.h"

#include <cstdio>
#include <vector>

#include "datafile/calendar.h"
#include "datafile/dataset_primitives.h"
#include "datafile/properties.h"

namespace kor {
namespace {

std::string element(const std::string& tag, const std::string& content) {
    return "<" + tag + ">" + content + "</" + tag + ">";
}

std::vector<std::string> stored_texts(zl_id group, const char* name) {
    std::vector<std::string> texts;
    int n = 0, size = 0;
    if (dataset_exists(group, name)) zlReadStringPropertyAlloc(group, name, n, size, texts);
    return texts;
}

std::string text_element(zl_id group, const std::string& tag, const char* name) {
    const std::vector<std::string> texts = stored_texts(group, name);
    return element(tag, texts.empty() ? "" : texts.front());
}

std::string text_elements(zl_id group, const std::string& tag, const char* name) {
    std::string xml;
    for (const std::string& text : stored_texts(group, name)) xml += element(tag, text);
    return xml;
}

bool read_number(zl_id group, const char* name, double& value) {
    return dataset_exists(group, name) && zlReadDoubleProperty(group, name, 1, &value) >= 0;
}

std::string date_element(zl_id group, const std::string& tag, const char* name) {
    double julian = 0;
    read_number(group, name, julian);
    bool ad;
    int year, month, day, hour, minute, second;
    if (zlJulianToCalendar(ad, year, month, day, hour, minute, second, julian) < 0) return element(tag, "");
    char date[40];
    std::snprintf(date, sizeof date, "%2d/%2d/%4d", month, day, year);
    return element(tag, date);
}

std::string bound_element(zl_id group, const std::string& tag, const char* name) {
    double bound = 0;
    if (!read_number(group, name, bound)) return element(tag, "");
    return element(tag, std::to_string(bound));  // six decimals
}

h5_group subgroup(zl_id parent, const char* name) { return h5_group(H5Gopen2(parent, name, H5P_DEFAULT)); }

}  // namespace

zl_id zlReadMetadataXml(zl_id group, std::string& text) {
    const h5_group metadata = subgroup(group, "Metadata");
    if (metadata < 0) return metadata;

    std::string profile, source, spatial;
    {
        const quiet_errors quiet;
        zlReadMetadataProfileXml(metadata, profile);
        zlReadMetadataSourceXml(metadata, source);
        zlReadMetadataSpatialXml(metadata, spatial);
    }
    text = element(
        "metadata",
        text_element(metadata, "title", "Title") + text_element(metadata, "abstract", "Abstract") +
            text_element(metadata, "purpose", "Purpose") + date_element(metadata, "startdate", "Start Date") +
            text_elements(metadata, "generictopic", "Generic Topics") +
            text_elements(metadata, "genericcomment", "Generic Comments") + profile + source + spatial);
    return 1;
}

zl_id zlReadMetadataProfileXml(zl_id metadata, std::string& text) {
    const h5_group profile = subgroup(metadata, "Profile");
    if (profile < 0) return profile;
    const struct {
        const char *tag, *name;
    } items[] = {{"address", "Address"},
                 {"addresstype", "Address Type"},
                 {"contactperson", "Contact Person"},
                 {"contactposition", "Contact Position"},
                 {"email", "Email"},
                 {"fax", "Fax"},
                 {"organization", "Organization"},
                 {"phone", "Phone"}};
    std::string content;
    for (const auto& item : items) content += text_element(profile, item.tag, item.name);
    text = element("profile", content);
    return 1;
}

zl_id zlReadMetadataSourceXml(zl_id metadata, std::string& text) {
    const h5_group source = subgroup(metadata, "Source");
    if (source < 0) return source;
    text = element("source", text_elements(source, "vengenerated", "VEN Generated") +
                                 text_element(source, "userdefined", "User Defined"));
    return 1;
}

zl_id zlReadMetadataSpatialXml(zl_id metadata, std::string& text) {
    const h5_group spatial = subgroup(metadata, "Spatial");
    if (spatial < 0) return spatial;
    text = element("spatial", bound_element(spatial, "bottombound", "Bottom Bound") +
                                  bound_element(spatial, "leftbound", "Left Bound") +
                                  bound_element(spatial, "rightbound", "Right Bound") +
                                  bound_element(spatial, "topbound", "Top Bound"));
    return 1;
}

}  // namespace kor
