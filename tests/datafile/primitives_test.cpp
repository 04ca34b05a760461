#include <gtest/gtest.h>

#include <cstring>

#include "datafile/dataset_primitives.h"
#include "datafile/object_primitives.h"
#include "datafile/strided_copies.h"
#include "datafile/timestep_engine.h"
#include "datafile/zelb.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

using values = std::vector<double>;

struct primitives : testing::Test {
    zl_file file;
    void SetUp() override { ASSERT_GT(zlCreateInMemoryFile("primitives.h5", file.out()), 0); }

    // 1, 2, 3, ... in a chunked dataset.
    void create(const char* name, const extents& size, const extents& maximum,
                zl_id type = H5T_NATIVE_DOUBLE) {
        values numbers(64);
        for (int i = 0; i < 64; ++i) numbers[i] = i + 1;
        EXPECT_GE(create_and_write(file, name, creation_of(size, maximum, extents(size.size(), 2), -1), type,
                                   H5T_NATIVE_DOUBLE, numbers.data(), false),
                  0);
    }
};

TEST_F(primitives, portions_grow_a_dataset_as_far_as_it_may) {
    create("open", {4}, {H5S_UNLIMITED});
    create("fixed", {4}, {4});
    const values v{7, 8, 9};
    EXPECT_GE(zlpWriteDset1DDoublePortion(file, "open", 3, 3, v.data()), 0);
    EXPECT_EQ(plain_values(file, "open"), (values{1, 2, 3, 7, 8, 9}));
    EXPECT_EQ(zlpWriteDset1DDoublePortion(file, "fixed", 3, 3, v.data()), zl_wrong_object);
    EXPECT_EQ(zlpWriteDset1DDoublePortion(file, "fixed", hsize_t(-1), 3, v.data()), zl_wrong_object);
    EXPECT_GE(zlpWriteDset1DDoublePortion(file, "fixed", 1, 3, v.data()), 0);
    EXPECT_EQ(plain_values(file, "fixed"), (values{1, 7, 8, 9}));

    create("block", {1, 2, 2}, {H5S_UNLIMITED, H5S_UNLIMITED, H5S_UNLIMITED});
    EXPECT_GE(zlpWriteDset3DPortion(file, "block", H5T_NATIVE_DOUBLE, {{1, 2, 0}, {1, 1, 2}}, v.data()), 0);
    EXPECT_EQ(plain_values(file, "block"), (values{1, 2, 3, 4, 0, 0, 0, 0, 0, 0, 7, 8}));
    EXPECT_EQ(zlpWriteDset3DPortion(file, "block", H5T_NATIVE_DOUBLE, {{0, 0, 1}, {1, 1, 2}}, v.data()),
              zl_wrong_object)
        << "the third dimension does not grow";
}

TEST_F(primitives, appends_need_the_shape_and_class_stored) {
    create("line", {2}, {4});
    create("whole", {2}, {H5S_UNLIMITED}, H5T_NATIVE_INT);
    create("table", {2, 2}, {H5S_UNLIMITED, H5S_UNLIMITED});
    const values v{7, 8, 9};
    EXPECT_GE(zlpAppendDset1DDouble(file, "line", 2, v.data()), 0);
    EXPECT_EQ(plain_values(file, "line"), (values{1, 2, 7, 8}));
    EXPECT_EQ(zlpAppendDset1DDouble(file, "line", 1, v.data()), zl_wrong_object) << "maximum reached";
    EXPECT_EQ(zlpAppendDset1DDouble(file, "whole", 1, v.data()), zl_wrong_object);
    EXPECT_EQ(zlpAppendDset2DDoubleRows(file, "table", 1, 3, v.data()), zl_wrong_object);
    EXPECT_GE(zlpAppendDset2DDoubleRows(file, "table", 1, 2, v.data()), 0);
    EXPECT_GE(zlpAppendDset2DDoubleColumns(file, "table", 1, 3, v.data()), 0);
    EXPECT_EQ(plain_values(file, "table"), (values{1, 2, 7, 3, 4, 8, 7, 8, 9}));
}

TEST_F(primitives, reads_give_the_code_of_what_does_not_fit) {
    create("table", {3, 4}, {3, 4});
    create("whole", {3, 4}, {3, 4}, H5T_NATIVE_INT);
    create("line", {3}, {3});
    values v(12);
    testing::internal::CaptureStdout();
    EXPECT_EQ(zlpReadDset2DDoublePortion(file, "whole", 0, 1, 0, 1, v.data()), zl_wrong_object);
    EXPECT_EQ(zltReadDset2DDoublePortion(file, "line", 0, 1, 0, 1, v.data()), zl_wrong_object);
    const std::string printed = testing::internal::GetCapturedStdout();
    EXPECT_NE(printed.find("ERROR in zlpReadDset2DDoublePortion: Classtype 0 != H5T_FLOAT\n"),
              std::string::npos)
        << printed;
    EXPECT_NE(
        printed.find(
            "ERROR in zltReadDset2DDoublePortion: zltGetSimpleDataspaceInfoFromName 0 < 0 || Rank 1 != 2\n"),
        std::string::npos)
        << printed;
    std::vector<float> f(12);
    EXPECT_EQ(zlpReadDset2DFloatPortion(file, "table", 2, 2, 0, 1, f.data()), zl_wrong_selection);
    EXPECT_EQ(zlpReadDset1D(file, "line", 3, H5T_INTEGER, H5T_NATIVE_INT, v.data()), zl_wrong_class);
    EXPECT_EQ(zlpReadDset1D(file, "line", 4, H5T_FLOAT, H5T_NATIVE_DOUBLE, v.data()), zl_wrong_object);

    EXPECT_GE(zlpReadDset2DFloatPortion(file, "table", 1, 2, 1, 2, f.data()), 0);
    EXPECT_EQ(std::vector<float>(f.begin(), f.begin() + 4), (std::vector<float>{6, 7, 10, 11}));
    // Overlapping rectangles: each element once, row by row.
    EXPECT_GE(zlpReadDset2DFloatPortions(file, "table", {{{0, 1}, {2, 2}}, {{1, 0}, {1, 2}}}, f.data()), 0);
    EXPECT_EQ(std::vector<float>(f.begin(), f.begin() + 5), (std::vector<float>{2, 3, 5, 6, 7}));
    f = {-1, -2, -3, -4, -5};
    EXPECT_GE(zltDset2DFloatPortions(file, true, "table", {{{0, 1}, {2, 2}}, {{1, 0}, {1, 2}}}, f.data()), 0);
    EXPECT_EQ(plain_values(file, "table"), (values{1, -1, -2, 4, -3, -4, -5, 8, 9, 10, 11, 12}));
}

TEST_F(primitives, steps_are_appended_behind_those_that_count) {
    create("line", {5}, {H5S_UNLIMITED});
    create("table", {3, 2}, {H5S_UNLIMITED, 2});
    create("block", {3, 1, 2}, {H5S_UNLIMITED, H5S_UNLIMITED, 2});
    const int with_the_new_step = 2;
    zlpWriteIntAttribute(file, "NumTimes", 1, &with_the_new_step);
    values v{-1, -2};
    EXPECT_GE(zltAppendDset1DDouble(file, "line", 1, v.data()), 0);
    EXPECT_GE(zltAppendDset2DDoubleRows(file, "table", 1, 2, v.data()), 0);
    EXPECT_GE(zltAppendDset3DDoubleRows(file, "block", {1, 1, 2}, v.data()), 0);
    EXPECT_EQ(plain_values(file, "line"), (values{1, -1, 3, 4, 5}));
    EXPECT_EQ(plain_values(file, "table"), (values{1, 2, -1, -2, 5, 6}));
    EXPECT_EQ(plain_values(file, "block"), (values{1, 2, -1, -2, 5, 6}));
    EXPECT_EQ(zltExtendDset2DRows(file, "table", 1, 3, H5T_NATIVE_DOUBLE), zl_wrong_object);
    EXPECT_EQ(zltReadDset1DDouble(file, "line", 1, v.data()), zl_wrong_object);
    EXPECT_GE(zltReadDset1DDouble(file, "line", 2, v.data()), 0);
    EXPECT_EQ(v, (values{1, -1}));
}

TEST(strided_copies, packing_counts_its_gap_in_bytes_and_unpacking_in_values) {
    const values records{0, 1, 2, 0, 3, 4, 0, 5, 6};
    const values packed = zlpPackStridedDoubles(records.data(), 3, sizeof(double), 2, 1);
    EXPECT_EQ(packed, (values{1, 2, 3, 4, 5, 6}));
    values back(9, 0);
    zlpUnpackStridedDoubles(packed.data(), back.data(), 3, 1, 2, 1);
    EXPECT_EQ(back, records);
}

TEST_F(primitives, creation_record_sets_the_filters_that_make_sense) {
    const struct {
        int compression;
        bool shuffle, chunked;
        const char* layout;
    } cases[] = {{-1, false, false, "double [4]"},
                 {-1, true, true, "double [4] to [9] chunk [3]"},
                 {6, true, true, "double [4] to [9] chunk [3] other filter deflate 6"}};
    const values v{1, 2, 3, 4};
    zlpDsetCreation record;
    for (const auto& c : cases) {
        zlpInitDsetCreation(record, 1, c.chunked, c.compression);
        zlpSetDsetCreationShuffle(record, c.shuffle);
        EXPECT_EQ(zlpSetDsetCreationDim(record, 1, 1, 1, 1), zl_wrong_selection);
        EXPECT_EQ(zlpSetDsetCreationDim(record, 0, 4, c.chunked ? 9 : 4, 3), 1);
        EXPECT_GE(zlpWriteDsetDouble(file, c.layout, record, v.data()), 0);
        EXPECT_EQ(plain_dataset(file, c.layout), c.layout);
    }
}

TEST_F(primitives, texts_are_of_fixed_length) {
    EXPECT_GE(zlpWriteStringDset(file, "one", "text"), 0);
    EXPECT_GE(zlpWriteStringArrayDset(file, "many", 3, {"a", "four", ""}), 0);
    EXPECT_EQ(plain_dataset(file, "one"), "text5 [1]");
    EXPECT_EQ(plain_dataset(file, "many"), "text4 [3] chunk [3] deflate 9");
    std::string text;
    EXPECT_GE(zlpReadStringDset(file, "one", text), 0);
    EXPECT_EQ(text, "text");
    EXPECT_EQ(zlpReadStringDset(file, "many", text), zl_wrong_selection);

    EXPECT_GE(zlpWriteStringAttribute(file, "word", "slot"), 0);
    std::vector<std::string> texts;
    EXPECT_EQ(zlpReadStringAttribute(file, "word", 2, texts), zl_wrong_selection);
}

// Python writes a plain text as one of any length in UTF-8, and a number without an extent.
TEST_F(primitives, attributes_of_other_programs_are_read_in_any_form) {
    const h5_space scalar(H5Screate(H5S_SCALAR));
    const char* const word = "Größe";
    for (const std::size_t size : {std::strlen(word), H5T_VARIABLE}) {
        for (const H5T_cset_t letters : {H5T_CSET_ASCII, H5T_CSET_UTF8}) {
            const h5_type type(H5Tcopy(H5T_C_S1));
            H5Tset_size(type, size);
            H5Tset_cset(type, letters);
            H5Tset_strpad(type, H5T_STR_NULLPAD);
            const std::string name = std::to_string(size) + (letters == H5T_CSET_UTF8 ? "u" : "a");
            const h5_attribute attribute(
                H5Acreate2(file, name.c_str(), type, scalar, H5P_DEFAULT, H5P_DEFAULT));
            ASSERT_GE(H5Awrite(attribute, type, size == H5T_VARIABLE ? (const void*)&word : word), 0);
            std::string text;
            EXPECT_GE(zlpReadStringAttribute(file, name, text), 0) << name;
            EXPECT_EQ(text, word) << name;
        }
    }
    const double day = 2.5;
    const h5_attribute attribute(
        H5Acreate2(file, "day", H5T_NATIVE_DOUBLE, scalar, H5P_DEFAULT, H5P_DEFAULT));
    H5Awrite(attribute, H5T_NATIVE_DOUBLE, &day);
    double found = 0.0;
    EXPECT_GE(zlpReadDoubleAttribute(file, "day", 1, &found), 0);
    EXPECT_EQ(found, day);
}

TEST_F(primitives, only_int_attributes_are_written_again) {
    int number = 1;
    float real = 1;
    EXPECT_GE(zlpWriteIntAttribute(file, "number", 1, &number), 0);
    EXPECT_GE(zlpWriteIntAttribute(file, "number", 1, &++number), 0);
    EXPECT_EQ(plain_attribute(file, "number"), "int [1]");
    EXPECT_EQ(plain_attribute_value(file, "number"), "2");
    EXPECT_GE(zlpWriteFloatAttribute(file, "real", 1, &real), 0);
    EXPECT_LT(zlpWriteFloatAttribute(file, "real", 1, &real), 0);
    EXPECT_EQ(zlpReadFloatAttribute(file, "number", 1, &real), zl_wrong_class);
    EXPECT_EQ(zlpReadIntAttribute(file, "number", 2, &number), zl_wrong_selection);
}

TEST_F(primitives, sparse_values_go_to_the_positions_named) {
    create("dense", {4}, {4});
    values v(4, 0);
    EXPECT_GE(zlpReadDsetDoubleSparse(file, "dense", {4}, v.data()), 0);
    EXPECT_EQ(v, (values{1, 2, 3, 4}));
    const int indices[] = {4, -1, 1, 99};
    write_plain(file, "Indices", H5T_STD_I32LE, {4}, indices);
    v.assign(4, 0);
    EXPECT_GE(zlpReadDsetDoubleSparse(file, "dense", {4}, v.data()), 0);
    EXPECT_EQ(v, (values{3, 0, 0, 1}));
}

}  // namespace
}  // namespace kor
