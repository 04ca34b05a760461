#include "datafile/cross_section_group.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct cross_sections : data_file_test {
    cross_sections() { zlCreateCrossSectionGroup(file, "Rivers", xsec.out()); }
    zl_group xsec;

    // Each item is written under its own values, found where other programs look for it, and read back. An
    // item of one section or enumeration takes an index: 1, the second.
    template <class T>
    void check(const char* path, zl_id (*write)(zl_id, int, const T*, int),
               zl_id (*read)(zl_id, int&, std::vector<T>&)) {
        check_numbers<T>(path, write, read);
    }
    template <class T>
    void check(const char* path, zl_id (*write)(zl_id, int, int, const T*, int),
               zl_id (*read)(zl_id, int, int&, std::vector<T>&)) {
        check_numbers<T>(
            path, [=](zl_id id, int n, const T* values, int level) { return write(id, 1, n, values, level); },
            [=](zl_id id, int& n, std::vector<T>& values) { return read(id, 1, n, values); });
    }
    void check(const char* path, zl_id (*write)(zl_id, int, int, const std::vector<std::string>&),
               zl_id (*read)(zl_id, int&, int&, std::vector<std::string>&),
               zl_id (*size)(zl_id, int&, int&)) {
        check_texts(path, write, read, size);
    }
    void check(const char* path, zl_id (*write)(zl_id, int, int, int, const std::vector<std::string>&),
               zl_id (*read)(zl_id, int, int&, int&, std::vector<std::string>&),
               zl_id (*size)(zl_id, int, int&, int&)) {
        check_texts(
            path,
            [=](zl_id id, int n, int length, const std::vector<std::string>& texts) {
                return write(id, 1, n, length, texts);
            },
            [=](zl_id id, int& n, int& room, std::vector<std::string>& texts) {
                return read(id, 1, n, room, texts);
            },
            [=](zl_id id, int& n, int& room) { return size(id, 1, n, room); });
    }

    template <class T, class Write, class Read>
    void check_numbers(const char* path, Write write, Read read) {
        const std::vector<T> values{T(++items), T(2 * items), T(-1)};
        int n = 7;
        std::vector<T> stored{5};
        EXPECT_GE(read(xsec, n, stored), 0) << path << ": never written is no failure";
        EXPECT_EQ(n, 7) << path;
        EXPECT_EQ(stored, std::vector<T>{5}) << path;
        EXPECT_EQ(write(xsec, 3, values.data(), -1), 0) << path;
        EXPECT_LT(write(xsec, 1, values.data(), -1), 0) << path << " is written once";
        EXPECT_EQ(plain_dataset(xsec, path), (std::is_same_v<T, int> ? "int [3]" : "double [3]")) << path;
        EXPECT_GE(read(xsec, n, stored), 0) << path;
        EXPECT_EQ(n, 3) << path;
        EXPECT_EQ(stored, values) << path;
    }
    template <class Write, class Read, class Size>
    void check_texts(const char* path, Write write, Read read, Size size) {
        const std::vector<std::string> values{"item " + std::to_string(++items), "b"};
        int n = 0, room = 0;
        std::vector<std::string> stored;
        EXPECT_EQ(write(xsec, 3, 8, values), zl_wrong_selection) << path << " holds two texts";
        EXPECT_EQ(write(xsec, 2, 8, values), 0) << path;
        EXPECT_EQ(plain_dataset(xsec, path), "text9 [2] chunk [2] deflate 9") << path;
        EXPECT_GE(size(xsec, n, room), 0) << path;
        EXPECT_EQ(n * 100 + room, 209) << path;
        EXPECT_GE(read(xsec, n, room, stored), 0) << path;
        EXPECT_EQ(stored, values) << path;
    }
    int items = 0;
};

TEST_F(cross_sections, every_item_has_its_place) {
    zelb_write_num_cross_sections(xsec, 2, -1, status);
    ASSERT_GE(status, 0);
    zelb_write_num_line_props(xsec, 2, -1, status);
    ASSERT_GE(status, 0);

    check("XSECS/CS ID", zlWriteCsIds, zlReadCsIds);
    check("XSECS/CS Name", zlWriteCsNames, zlReadCsNames, zlGetCsNamesSize);
    check("XSECS/Reach Name", zlWriteReachNames, zlReadReachNames, zlGetReachNamesSize);
    check("XSECS/Topo ID", zlWriteTopoIds, zlReadTopoIds, zlGetTopoIdsSize);
    check("XSECS/Station", zlWriteStations, zlReadStations);
    check("XSECS/Type", zlWriteCsTypes, zlReadCsTypes);
    check("XSECS/pType", zlWriteCsPTypes, zlReadCsPTypes);
    check("XSECS/CSDBlink", zlWriteCsDbLinks, zlReadCsDbLinks);
    check("XSECS/Note", zlWriteNotes, zlReadNotes, zlGetNotesSize);
    check("CrossSectionGeometry/CrossSectionGeometry1/Geometry X", zlWriteCsGeometryX, zlReadCsGeometryX);
    check("CrossSectionGeometry/CrossSectionGeometry1/Geometry Y", zlWriteCsGeometryY, zlReadCsGeometryY);
    check("CrossSectionGeometry/CrossSectionGeometry1/Geometry D", zlWriteCsGeometryD, zlReadCsGeometryD);
    check("CrossSectionGeometry/CrossSectionGeometry1/Geometry Z", zlWriteCsGeometryZ, zlReadCsGeometryZ);
    check("LineProperties/Line Prop. ID", zlWriteLinePropIds, zlReadLinePropIds);
    check("LineProperties/Line Prop. Name", zlWriteLinePropNames, zlReadLinePropNames,
          zlGetLinePropNamesSize);
    check("LineProperties/Line Prop. Description", zlWriteLinePropDescriptions, zlReadLinePropDescriptions,
          zlGetLinePropDescriptionsSize);
    check("LineProperties/Line Prop. Category", zlWriteLinePropCategories, zlReadLinePropCategories);
    check("LineProperties/Line Prop. F-Default", zlWriteLinePropFDefaults, zlReadLinePropFDefaults);
    check("LineProperties/Line Prop. Exclusive", zlWriteLinePropExclusive, zlReadLinePropExclusive);
    check("LineProperties/LineProperties1/Line Prop. From", zlWriteCsLinePropFrom, zlReadCsLinePropFrom);
    check("LineProperties/LineProperties1/Line Prop. To", zlWriteCsLinePropTo, zlReadCsLinePropTo);
    check("LineProperties/LineProperties1/Line Prop. Type", zlWriteCsLinePropType, zlReadCsLinePropType);
    check("LineProperties/LineProperties1/Line Prop. I-Value", zlWriteCsLinePropIValue,
          zlReadCsLinePropIValue);
    check("LineProperties/LineProperties1/Line Prop. F-Value", zlWriteCsLinePropFValue,
          zlReadCsLinePropFValue);
    check("LineProperties/Material Enums1/Line Prop. ID", zlWriteEnumLinePropIds, zlReadEnumLinePropIds);
    check("LineProperties/Material Enums1/Line Prop. Enum", zlWriteEnums, zlReadEnums);
    check("LineProperties/Material Enums1/Line Prop. Name", zlWriteEnumNames, zlReadEnumNames,
          zlGetEnumNamesSize);
    check("PointProperties/Point Prop. ID", zlWritePointPropIds, zlReadPointPropIds);
    check("PointProperties/Point Prop. Name", zlWritePointPropNames, zlReadPointPropNames,
          zlGetPointPropNamesSize);
    check("PointProperties/Point Prop. Desc", zlWritePointPropDescs, zlReadPointPropDescs,
          zlGetPointPropDescsSize);
    check("PointProperties/Point Prop. Exclusive", zlWritePointPropExclusive, zlReadPointPropExclusive);
    check("PointProperties/PointProperties1/Point Prop. Measure", zlWriteCsPointPropMeasures,
          zlReadCsPointPropMeasures);
    check("PointProperties/PointProperties1/Point Prop. Type", zlWriteCsPointPropTypes,
          zlReadCsPointPropTypes);
    check("Profiles/Topo Name", zlWriteTopoNames, zlReadTopoNames, zlGetTopoNamesSize);
    check("Profiles/Topo Desc", zlWriteTopoDescs, zlReadTopoDescs, zlGetTopoDescsSize);
    EXPECT_EQ(items, 35);

    int n = 0;
    zelb_write_num_enums(xsec, 1, 12, -1, status);
    EXPECT_EQ(plain_dataset(xsec, "LineProperties/Material Enums1/Number of Enums"), "int [1]");
    zelb_read_num_enums(xsec, 1, n, status);
    EXPECT_EQ(n, 12);
    zelb_read_num_line_props(xsec, n, status);
    EXPECT_EQ(n, 2);
}

TEST_F(cross_sections, numbered_groups_follow_the_counts) {
    const double x = 1;
    int n = 0;
    EXPECT_LT(zlWriteCsGeometryX(xsec, 0, 1, &x, -1), 0) << "no sections yet";
    zelb_write_num_cross_sections(xsec, 3, -1, status);
    EXPECT_EQ(plain_dataset(xsec, "XSECS/XSECS"), "int [1]");
    zelb_read_num_cross_sections(xsec, n, status);
    EXPECT_EQ(n, 3);
    for (const char* group : {"CrossSectionGeometry/CrossSectionGeometry2", "LineProperties/LineProperties2",
                              "PointProperties/PointProperties2"}) {
        zl_group found;
        EXPECT_GT(zlOpenGroup(xsec, group, found.out()), 0) << group;
        EXPECT_NE(plain_attribute(found, "Grouptype"), "missing") << group;
    }
    EXPECT_LT(zlWriteCsGeometryX(xsec, 3, 1, &x, -1), 0);
    EXPECT_EQ(zlWriteCsGeometryX(xsec, 2, 1, &x, -1), 0);
    zelb_write_num_cross_sections(xsec, 4, -1, status);
    EXPECT_LT(status, 0) << "a count that could not be written is a failure";
}

TEST_F(cross_sections, model_writes_one_text_and_reads_texts_before_their_size) {
    int n = 0, size = 0;
    std::vector<std::string> names;
    zelb_write_cs_names(xsec, 2, 4, "UpstDown", status);
    EXPECT_EQ(status, zl_wrong_selection) << "the call carries one text";
    EXPECT_EQ(plain_dataset(xsec, "XSECS/CS Name"), "missing");
    zelb_write_cs_names(xsec, 1, 8, "Weir        ", status);
    EXPECT_EQ(status, 0);
    zelb_read_cs_names(xsec, n, names, size, status);
    EXPECT_EQ(names, std::vector<std::string>{"Weir    "}) << "cut to its length, not trimmed";
    EXPECT_EQ(size, 9);
}

}  // namespace
}  // namespace kor
