#include "datafile/properties.h"

#include <numeric>

#include "datafile/library.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct properties : data_file_test {};

TEST_F(properties, chunks_and_filters_follow_count_and_level) {
    std::vector<float> values(150000);
    std::iota(values.begin(), values.end(), 0.5f);
    const struct {
        int n, compression;
        const char* stored;
    } cases[] = {{1, -1, "float [1]"},
                 {49, 5, "float [49]"},
                 {50, 5, "float [50] chunk [10] deflate 5"},
                 {1099, 5, "float [1099] chunk [10] deflate 5"},
                 {1100, 5, "float [1100] chunk [11] deflate 5"},
                 {150000, 1, "float [150000] chunk [1000] deflate 1"},
                 {5000, 0, "float [5000]"}};
    for (const auto& c : cases) {
        const std::string item = std::to_string(c.n);
        zelb_write_float_property(file, item, c.n, values, c.compression, status);
        EXPECT_EQ(status, 0) << item;
        EXPECT_EQ(plain_dataset(file, item), c.stored);
        std::vector<float> read(c.n);
        zelb_read_float_property(file, item, c.n, read, status);
        EXPECT_EQ(status, 0) << item;
        EXPECT_TRUE(std::equal(read.begin(), read.end(), values.begin())) << item;
    }
}

TEST_F(properties, each_type_is_stored_and_told_apart) {
    const int ints[] = {-1, 2};
    const unsigned uints[] = {4000000000u};
    const double doubles[] = {0.1, 1e300};
    zlWriteIntProperty(file, "int", 2, ints, -1);
    zlWriteUintProperty(file, "uint", 1, uints, -1);
    zlWriteDoubleProperty(file, "double", 2, doubles, -1);
    zelb_write_string_property(file, "text", std::string("abc       "), status);
    EXPECT_EQ(status, 0);
    const char other = 'x';
    write_plain(file, "other", H5T_NATIVE_OPAQUE, {1}, &other);

    const struct {
        const char *name, *stored;
        int type;
    } cases[] = {{"int", "int [2]", 1},
                 {"uint", "uint [1]", 5},
                 {"double", "double [2]", 3},
                 {"text", "text4 [1] chunk [1] deflate 9", 4},
                 {"other", "other [1]", 11}};
    for (const auto& c : cases) {
        EXPECT_EQ(plain_dataset(file, c.name), c.stored);
        int type = 0;
        zelb_get_property_type(file, c.name, type, status);
        EXPECT_EQ(status, 1);
        EXPECT_EQ(type, c.type) << c.name;
    }
    unsigned read_uint = 0;
    EXPECT_EQ(zlReadUintProperty(file, "uint", 1, &read_uint), 0);
    EXPECT_EQ(read_uint, uints[0]);
}

TEST_F(properties, refused_reads_leave_the_values_alone) {
    const std::vector<int> twelve(12, 3);
    const float half = 0.5f;
    zlWriteIntProperty(file, "ints", 12, twelve.data(), -1);
    zlWriteFloatProperty(file, "float", 1, &half, -1);
    EXPECT_LT(zlWriteFloatProperty(file, "float", 1, &half, -1), 0) << "written once only";

    EXPECT_LT(zlWriteIntProperty(file, "negative", -5, twelve.data(), -1), 0);

    std::vector<int> ints(12, 7);
    float single = 7;
    double twice = 0;
    EXPECT_EQ(zlReadIntProperty(file, "ints", 10, ints.data()), zl_wrong_object);
    EXPECT_EQ(zlReadIntProperty(file, "float", 1, ints.data()), zl_wrong_class);
    EXPECT_EQ(zlReadFloatProperty(file, "ints", 12, &single), zl_wrong_class);
    EXPECT_EQ(zlReadNumbersProperty(file, "ints", 11, &single), zl_wrong_object);
    EXPECT_LT(zlReadIntProperty(file, "missing", 1, ints.data()), 0);
    EXPECT_EQ(ints, std::vector<int>(12, 7));
    EXPECT_EQ(zlReadDoubleProperty(file, "float", 1, &twice), 0);
    EXPECT_EQ(twice, 0.5);

    int n = 7;
    write_plain(file, "table", H5T_NATIVE_INT, {3, 4}, twelve.data());
    EXPECT_EQ(zlGetPropertyNumber(file, "table", n), 1);
    EXPECT_EQ(n, 3);
    write_plain(file, "scalar", H5T_NATIVE_INT, {}, twelve.data());
    EXPECT_EQ(zlGetPropertyNumber(file, "scalar", n), zl_wrong_rank);
    EXPECT_EQ(n, 3);
}

TEST_F(properties, texts_share_one_length) {
    EXPECT_EQ(zlWriteStringProperty(file, "names", 2, 3, {"abc", "de"}), 0);
    EXPECT_EQ(plain_dataset(file, "names"), "text4 [2] chunk [2] deflate 9");
    EXPECT_EQ(zlWriteStringProperty(file, "more", 3, 3, {"abc", "de"}), zl_wrong_selection);
    EXPECT_EQ(plain_dataset(file, "more"), "missing");

    int n = 0, size = 0;
    std::vector<std::string> texts;
    zelb_get_string_property_size(file, "names", n, size, status);
    EXPECT_EQ(n, 2);
    EXPECT_EQ(size, 4);
    EXPECT_EQ(zlReadStringProperty(file, "names", 2, 3, texts), zl_wrong_object) << "no room for the NUL";
    EXPECT_EQ(zlReadStringProperty(file, "names", 1, 10, texts), zl_wrong_object);
    EXPECT_EQ(zlReadStringProperty(file, "names", 2, 10, texts), 0);
    EXPECT_EQ(texts, (std::vector<std::string>{"abc", "de"}));

    // Other programs pad with blanks and need no NUL.
    const hid_t padded = H5Tcopy(H5T_FORTRAN_S1);
    H5Tset_size(padded, 3);
    write_plain(file, "padded", padded, {2}, "xyzu  ");
    H5Tclose(padded);
    EXPECT_EQ(zlReadStringPropertyAlloc(file, "padded", n, size, texts), 0);
    EXPECT_EQ(texts, (std::vector<std::string>{"xyz", "u"}));
}

TEST_F(properties, count_is_doubted_only_where_the_file_cannot_hold_it) {
    int n = 0;
    zlWriteStringProperty(file, "roomy", 2, 1000, {"a", "b"});  // stored in fewer bytes than one text has
    EXPECT_EQ(zlGetPropertyNumber(file, "roomy", n), 1);
    EXPECT_EQ(n, 2);
    for (const hsize_t count : {1000, 2000000000}) {
        const std::string item = std::to_string(count);
        const hid_t space = H5Screate_simple(1, &count, nullptr);
        H5Dclose(
            H5Dcreate2(file, item.c_str(), H5T_NATIVE_INT, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT));
        H5Sclose(space);
        EXPECT_EQ(zlGetPropertyNumber(file, item, n), count == 1000 ? 1 : zl_inconsistent_sizes);
        EXPECT_EQ(n, 1000);
    }
}

TEST_F(properties, asking_for_one_leaves_no_message) {
    bool exists = true;
    int messages = 0;
    zelb_property_exists(file, "missing", exists, status);
    EXPECT_EQ(status, 1);
    EXPECT_FALSE(exists);
    EXPECT_EQ(zlGetNumErrorMessages(messages), 0);
    zelb_property_exists(file, "File Version", exists, status);
    EXPECT_TRUE(exists);
}

}  // namespace
}  // namespace kor
