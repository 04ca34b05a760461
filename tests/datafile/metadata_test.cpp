#include "datafile/metadata.h"

#include "datafile/properties.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct metadata : data_file_test {
    zl_group make(const char* path) {
        zl_group group;
        zlCreateGenericGroup(file, path, group.out());
        return group;
    }
};

TEST_F(metadata, every_item_in_its_order) {
    const zl_group top = make("Metadata"), profile = make("Metadata/Profile"),
                   source = make("Metadata/Source"), spatial = make("Metadata/Spatial");
    const double start = 2451545.0, bottom = 1, left = -2.5, right = 1e6, upper = 1.0 / 3;
    zlWriteOneStringProperty(top, "Title", "a < b");
    zlWriteOneStringProperty(top, "Abstract", "An abstract");
    zlWriteOneStringProperty(top, "Purpose", "A purpose");
    zlWriteDoubleProperty(top, "Start Date", 1, &start, -1);
    zlWriteStringProperty(top, "Generic Comments", 1, 5, {"first"});
    zlWriteStringProperty(top, "Generic Topics", 3, 5, {"tide", "waves", "x"});
    for (const char* name : {"Address", "Address Type", "Contact Person", "Contact Position", "Email", "Fax",
                             "Organization", "Phone"}) {
        zlWriteOneStringProperty(profile, name, std::string("my ") + name);
    }
    zlWriteStringProperty(source, "VEN Generated", 2, 2, {"v1", "v2"});
    zlWriteOneStringProperty(source, "User Defined", "by hand");
    zlWriteDoubleProperty(spatial, "Bottom Bound", 1, &bottom, -1);
    zlWriteDoubleProperty(spatial, "Left Bound", 1, &left, -1);
    zlWriteDoubleProperty(spatial, "Right Bound", 1, &right, -1);
    zlWriteDoubleProperty(spatial, "Top Bound", 1, &upper, -1);

    std::string text;
    EXPECT_GE(zlReadMetadataXml(file, text), 0);
    EXPECT_EQ(
        text,
        "<metadata><title>a < b</title><abstract>An abstract</abstract><purpose>A purpose</purpose>"
        "<startdate> 1/ 1/2000</startdate>"
        "<generictopic>tide</generictopic><generictopic>waves</generictopic><generictopic>x</generictopic>"
        "<genericcomment>first</genericcomment>"
        "<profile><address>my Address</address><addresstype>my Address Type</addresstype>"
        "<contactperson>my Contact Person</contactperson>"
        "<contactposition>my Contact Position</contactposition><email>my Email</email><fax>my Fax</fax>"
        "<organization>my Organization</organization><phone>my Phone</phone></profile>"
        "<source><vengenerated>v1</vengenerated><vengenerated>v2</vengenerated>"
        "<userdefined>by hand</userdefined></source>"
        "<spatial><bottombound>1.000000</bottombound><leftbound>-2.500000</leftbound>"
        "<rightbound>1000000.000000</rightbound><topbound>0.333333</topbound></spatial></metadata>");
}

TEST_F(metadata, absent_items_are_empty_elements) {
    std::string text = "before";
    EXPECT_LT(zlReadMetadataXml(file, text), 0);
    EXPECT_EQ(text, "before");
    const zl_group top = make("Metadata"), spatial = make("Metadata/Spatial");
    EXPECT_GE(zlReadMetadataXml(file, text), 0);
    EXPECT_EQ(
        text,
        "<metadata><title></title><abstract></abstract><purpose></purpose><startdate> 1/ 1/4713</startdate>"
        "<spatial><bottombound></bottombound><leftbound></leftbound><rightbound></rightbound>"
        "<topbound></topbound></spatial></metadata>");
}

}  // namespace
}  // namespace kor
