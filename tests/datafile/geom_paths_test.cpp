#include "datafile/geom_paths.h"

#include <algorithm>

#include "datafile/library.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

constexpr double none = -999;

struct geom_paths : data_file_test {
    geom_paths() { zlCreateGeomPathGroup(file, "Tracks/Fish", "id-1", 3, group.out(), none); }

    // Locations of so many paths: path p at time t is (t, p, first + p).
    std::vector<double> plane(int time, int paths, double first = 0) {
        std::vector<double> values;
        for (int p = 1; p <= paths; ++p) values.insert(values.end(), {double(time), double(p), first + p});
        return values;
    }
    std::string last_message() {
        int n = 0;
        std::vector<std::string> texts;
        zlGetNumErrorMessages(n);
        return zlGetErrorMessages(n, texts) > 0 ? texts.back() : "";
    }
    std::vector<double> extremes(const char* name) {
        std::vector<double> values(3);
        const hid_t attribute = H5Aopen(group, name, H5P_DEFAULT);
        H5Aread(attribute, H5T_NATIVE_DOUBLE, values.data());
        H5Aclose(attribute);
        return values;
    }
    zl_group group;
};

TEST_F(geom_paths, later_paths_have_no_earlier_locations) {
    EXPECT_EQ(plain_dataset(group, "Guid"), "text5 [1]");
    EXPECT_EQ(plain_attribute(group, "GeompathCompression"), "int [1]");
    EXPECT_EQ(plain_attribute(group, "GeompathNullvalue"), "double [1]");
    zelb_write_geom_path_timestep(group, 3, 10.0, 5, plane(1, 5), status);
    ASSERT_GE(status, 0);
    zelb_write_geom_path_timestep(group, 3, 5.0, 7, plane(2, 7), status);
    ASSERT_GE(status, 0);
    EXPECT_EQ(plain_dataset(group, "Times"), "double [2] to [*] chunk [10] deflate 3");
    EXPECT_EQ(plain_dataset(group, "Locations"), "double [2 7 3] to [* * 3] chunk [1 20 3] deflate 3");
    EXPECT_EQ(plain_values(group, "Times"), (std::vector<double>{10, 5}));

    int paths = 0, times = 0, dimensions = 0;
    zelb_get_num_geom_paths(group, paths, status);
    zelb_get_num_geom_path_times(group, times, status);
    zelb_get_geom_path_dimensionality(group, dimensions, status);
    EXPECT_EQ(paths * 100 + times * 10 + dimensions, 723);

    std::vector<double> read(9);
    zelb_read_geom_path_locations_at_time(group, 1, 5, 3, read, status);
    EXPECT_EQ(read, (std::vector<double>{1, 5, 5, none, none, none, none, none, none}));
    read.resize(6);
    zelb_read_geom_path_locations_for_path(group, 4, 1, 2, read, status);
    EXPECT_EQ(read, (std::vector<double>{1, 4, 4, 2, 4, 4}));
    const std::vector<int> listed{3, 1};
    zelb_read_geom_path_locations_for_paths(group, 2, listed, 2, 1, read, status);
    EXPECT_EQ(read, (std::vector<double>{2, 1, 1, 2, 3, 3})) << "in the order stored";
    std::vector<double> room(64, 7);
    EXPECT_GE(zlReadGeomPathLocationsForPaths(group, 0, nullptr, 1, 1, room.data()), 0);
    EXPECT_EQ(room, std::vector<double>(64, 7)) << "no path listed, nothing read";
    EXPECT_EQ(zlReadGeomPathLocationsAtTime(group, 3, 1, 1, read.data()), zl_wrong_selection);
    EXPECT_EQ(zlReadGeomPathLocationsAtTime(group, 0, 1, 1, read.data()), zl_wrong_selection);
}

TEST_F(geom_paths, refused_step_changes_nothing) {
    EXPECT_LT(zlWriteGeomPathTimestep(group, 3, 1, 0, nullptr), 0);
    EXPECT_EQ(last_message(), "Error-Trying to save a timestep with 0 Geometric Paths");
    EXPECT_LT(zlWriteGeomPathTimestep(group, 2, 1, 5, plane(1, 5).data()), 0);
    EXPECT_EQ(plain_dataset(group, "Times"), "missing");
    zlWriteGeomPathTimestep(group, 3, 1, 5, plane(1, 5).data());
    EXPECT_LT(zlWriteGeomPathTimestep(group, 3, 2, 4, plane(2, 4).data()), 0);
    EXPECT_EQ(last_message(), "Error-Can't reduce the number of Geometric Paths");
    EXPECT_EQ(plain_values(group, "Times"), std::vector<double>{1});
    EXPECT_EQ(plain_values(group, "Locations"), plane(1, 5));
}

TEST_F(geom_paths, locations_of_four_coordinates_have_no_room) {
    const hsize_t size[] = {1, 1, 4};
    const hid_t space = H5Screate_simple(3, size, nullptr);
    H5Dclose(H5Dcreate2(group, "Locations", H5T_IEEE_F64LE, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT));
    H5Sclose(space);
    const int path = 1;
    std::vector<double> room(4, none);
    EXPECT_EQ(zlReadGeomPathLocationsAtTime(group, 1, 1, 1, room.data()), zl_failed);
    EXPECT_EQ(zlReadGeomPathLocationsForPath(group, 1, 1, 1, room.data()), zl_failed);
    EXPECT_EQ(zlReadGeomPathLocationsForPaths(group, 1, &path, 1, 1, room.data()), zl_failed);
    EXPECT_EQ(room[3], none);
}

TEST_F(geom_paths, extremes_only_widen) {
    const double first[] = {1, 2, 3, 4, -5, 6}, second[] = {2, 2, 4, 2, 2, none};
    zlWriteGeomPathTimestep(group, 3, 1, 2, first);
    EXPECT_EQ(plain_attribute(group, "GeompathMins"), "double [3]");
    EXPECT_EQ(extremes("GeompathMins"), (std::vector<double>{1, -5, 3}));
    EXPECT_EQ(extremes("GeompathMaxs"), (std::vector<double>{4, 2, 6}));
    zlWriteGeomPathTimestep(group, 3, 2, 2, second);
    EXPECT_EQ(extremes("GeompathMins"), (std::vector<double>{1, -5, none}));
    EXPECT_EQ(extremes("GeompathMaxs"), (std::vector<double>{4, 2, 6}));
    H5Adelete(group, "GeompathMaxs");
    EXPECT_LT(zlWriteGeomPathTimestep(group, 3, 3, 2, first), 0);
    EXPECT_EQ(last_message(), "Error-Inconsistend mins and maxes of Geometric Paths");
}

}  // namespace
}  // namespace kor
