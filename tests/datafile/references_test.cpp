#include "datafile/coordinates.h"
#include "datafile/dataset_reference.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct references : data_file_test {
    references() { zlCreateCoordinateGroup(file, coordinates.out()); }
    zl_group coordinates;
};

TEST_F(references, single_values_keep_name_and_type) {
    const struct {
        const char* name;
        zl_id (*write)(zl_id, int);
        zl_id (*read)(zl_id, int&);
    } ints[] = {{"HorizontalDatum", zlWriteHorizontalDatum, zlReadHorizontalDatum},
                {"HorizontalUnits", zlWriteHorizontalUnits, zlReadHorizontalUnits},
                {"VerticalDatum", zlWriteVerticalDatum, zlReadVerticalDatum},
                {"VerticalUnits", zlWriteVerticalUnits, zlReadVerticalUnits},
                {"UtmZone", zlWriteUtmZone, zlReadUtmZone},
                {"SpcZone", zlWriteSpcZone, zlReadSpcZone},
                {"HpgnArea", zlWriteHpgnArea, zlReadHpgnArea},
                {"Ellipse", zlWriteEllipse, zlReadEllipse},
                {"Latitude", zlWriteLatitude, zlReadLatitude},
                {"Longitude", zlWriteLongitude, zlReadLongitude},
                {"DatasetLocation", zlWriteDatasetLocation, zlReadDatasetLocation}};
    int expected = 10;
    for (const auto& item : ints) {
        int value = -7;
        EXPECT_LT(item.read(coordinates, value), 0) << item.name;
        EXPECT_EQ(value, -7) << item.name;
        EXPECT_GE(item.write(coordinates, 1), 0) << item.name;
        EXPECT_GE(item.write(coordinates, ++expected), 0) << item.name << " can be written again";
        EXPECT_EQ(plain_attribute(coordinates, item.name), "int [1]");
        EXPECT_GE(item.read(coordinates, value), 0) << item.name;
        EXPECT_EQ(value, expected) << item.name;
    }

    zl_group other;
    zlCreateGenericGroup(file, "Other", other.out());
    const struct {
        const char* name;
        zl_id (*write)(zl_id, double);
        zl_id (*read)(zl_id, double&);
    } doubles[] = {{"Latitude", zlWriteLatitudeDouble, zlReadLatitudeDouble},
                   {"Longitude", zlWriteLongitudeDouble, zlReadLongitudeDouble},
                   {"MajorR", zlWriteMajorR, zlReadMajorR},
                   {"MinorR", zlWriteMinorR, zlReadMinorR},
                   {"Reftime", zlWriteReftime, zlReadReftime}};
    double number = 2456797.123456789;
    for (const auto& item : doubles) {
        double value = 0;
        EXPECT_GE(item.write(other, ++number), 0) << item.name;
        EXPECT_LT(item.write(other, 1), 0) << item.name << " is written once";
        EXPECT_EQ(plain_attribute(other, item.name), "double [1]");
        EXPECT_GE(item.read(other, value), 0) << item.name;
        EXPECT_EQ(value, number) << item.name;
    }
}

TEST_F(references, latitude_and_longitude_are_one_attribute_of_two_types) {
    int whole = 0;
    double exact = 0;
    zelb_write_latitude_double(coordinates, 29.5, status);
    zelb_read_latitude(coordinates, whole, status);
    EXPECT_EQ(status, zl_wrong_class);
    zelb_write_latitude(coordinates, 30, status);
    EXPECT_GE(status, 0) << "stored into the double";
    zelb_read_latitude_double(coordinates, exact, status);
    EXPECT_EQ(exact, 30.0);
    zelb_write_longitude(coordinates, -90, status);
    zelb_write_longitude_double(coordinates, -90.5, status);
    EXPECT_LT(status, 0);
    zelb_read_longitude_double(coordinates, exact, status);
    EXPECT_EQ(status, zl_wrong_class);
}

TEST_F(references, absent_items_with_a_default) {
    int version = 0, flag = 7;
    bool local = true, exists = true;
    zelb_read_coordinate_version(coordinates, version, status);
    EXPECT_EQ(version, 2);
    zelb_read_coordinate_version(file, version, status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(version, 1);
    EXPECT_LT(zlReadCoordinateLocal(coordinates, local), 0);
    EXPECT_FALSE(local);
    zlWriteCoordinateLocal(coordinates, true);
    EXPECT_GE(zlReadCoordinateLocal(coordinates, local), 0);
    EXPECT_TRUE(local);
    zelb_read_local_coords(file, flag, status);
    EXPECT_LT(status, 0);
    EXPECT_EQ(flag, 0);
    zelb_write_local_coords(file, status);
    zelb_read_local_coords(file, flag, status);
    EXPECT_EQ(flag, 1);
    zelb_reference_time_exists(file, exists, status);
    EXPECT_EQ(status, 1);
    EXPECT_FALSE(exists);
}

TEST_F(references, grid_indices_keep_their_order) {
    int i = 0, j = 0, k = 0;
    zelb_write_dataset_location_ijk(file, 5, 6, 7, status);
    EXPECT_GE(status, 0);
    zelb_read_dataset_location_ijk(file, i, j, k, status);
    EXPECT_EQ(i * 100 + j * 10 + k, 567);
    EXPECT_EQ(plain_attribute(file, "DatasetLocationK"), "int [1]");
}

TEST_F(references, projection_text_of_any_length) {
    const std::string wkt = "PROJCS[" + std::string(3000, 'x') + "]";
    EXPECT_GE(zlWriteWkt(coordinates, wkt), 0);
    EXPECT_LT(zlWriteWkt(coordinates, "other"), 0);
    EXPECT_EQ(plain_attribute(coordinates, "WKT"), "text3009 [1]");
    int size = 0;
    std::string read = "before";
    zelb_read_wkt_size(coordinates, size, status);
    EXPECT_EQ(size, 3008);
    zelb_read_wkt(file, read, status);
    EXPECT_LT(status, 0);
    EXPECT_EQ(read, "before");
    zelb_read_wkt(coordinates, read, status);
    EXPECT_EQ(read, wkt);
}

}  // namespace
}  // namespace kor
