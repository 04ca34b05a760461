#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>

#include "datafile/zelb.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

using values = std::vector<double>;

struct datasets : testing::Test {
    temp_folder folder;
    std::string name = folder.file("out.h5");
    zl_id status = 0;
    zl_file file;
    zl_group depth, current;  // a scalar and a vector dataset

    void SetUp() override {
        zelb_create_file(name, true, file, status);
        zelb_create_scalar_dataset(file, "Run/Depth  ", "m", "Hours", -1, depth, status);
        ASSERT_GT(status, 0);
        zelb_create_vector_dataset(file, "Run/Current", "m/s", "Hours", 4, current, status);
        ASSERT_GT(status, 0);
    }
    void set_null_value(zl_id dataset, float null) {
        zl_group properties;
        zelb_create_property_group(dataset, properties, status);
        zelb_write_float_property(properties, "nullvalue", 1, &null, -1, status);
        ASSERT_GE(status, 0);
    }
    // Step t holds 10 t + 1, 10 t + 2, ... at time t.
    zl_id write_step(int t, int n = 3) {
        std::vector<float> step(n);
        std::iota(step.begin(), step.end(), 10.0f * t + 1);
        zelb_write_scalar_timestep(depth, t, n, step, status);
        return status;
    }
    values read_times(zl_id dataset) {
        int count = 0;
        zelb_get_dataset_num_times(dataset, count, status);
        values times(count);
        zelb_read_dataset_times(dataset, count, times, status);
        EXPECT_GE(status, 0);
        return times;
    }
    std::vector<float> read_step(zl_id dataset, int t, int n = 3) {
        std::vector<float> step(n, -1);
        zelb_read_scalar_values_timestep(dataset, t, n, step, status);
        return step;
    }
};

TEST_F(datasets, are_laid_out_as_other_tools_expect) {
    write_step(1);
    write_step(2);
    const std::vector<float> uv{3, 4, 0, -1, 6, 8};
    zelb_write_vector_timestep(current, 1.5, 3, 2, uv, status);
    ASSERT_GE(status, 0);

    const std::pair<const char*, const char*> expected[] = {
        {"Run/Depth/Times", "double [2] to [*] chunk [10]"},
        {"Run/Depth/Values", "float [2 3] to [* 3] chunk [1 3]"},
        {"Run/Depth/Mins", "float [2] to [*] chunk [10]"},
        {"Run/Depth/Maxs", "float [2] to [*] chunk [10]"},
        {"Run/Current/Times", "double [1] to [*] chunk [10] deflate 4"},
        {"Run/Current/Values", "float [1 3 2] to [* 3 2] chunk [1 3 2] deflate 4"},
        {"Run/Current/Maxs", "float [1] to [*] chunk [10] deflate 4"},
    };
    for (const auto& [path, layout] : expected) EXPECT_EQ(plain_dataset(file, path), layout) << path;
    EXPECT_EQ(plain_attribute(depth, "Grouptype"), "text15 [1]");
    EXPECT_EQ(plain_attribute_value(depth, "Grouptype"), "DATASET SCALAR");
    EXPECT_EQ(plain_attribute(current, "Grouptype"), "text15 [1]");
    EXPECT_EQ(plain_attribute_value(current, "Grouptype"), "DATASET VECTOR");
    EXPECT_EQ(plain_attribute(depth, "TimeUnits"), "text6 [1]");
    EXPECT_EQ(plain_attribute_value(depth, "TimeUnits"), "Hours");
    EXPECT_EQ(plain_attribute(depth, "DatasetUnits"), "text2 [1]");
    EXPECT_EQ(plain_attribute_value(depth, "DatasetUnits"), "m");
    EXPECT_EQ(plain_attribute(current, "DatasetCompression"), "int [1]");
    EXPECT_EQ(plain_attribute_value(current, "DatasetCompression"), "4");
    EXPECT_EQ(plain_attribute(depth, "Data Type"), "int [1]");
    EXPECT_EQ(plain_attribute_value(depth, "Data Type"), "0");

    EXPECT_EQ(plain_values(depth, "Times"), (values{1, 2}));
    EXPECT_EQ(plain_values(depth, "Values"), (values{11, 12, 13, 21, 22, 23}));
    EXPECT_EQ(plain_values(depth, "Mins"), (values{11, 21}));
    EXPECT_EQ(plain_values(depth, "Maxs"), (values{13, 23}));
    EXPECT_EQ(plain_values(current, "Values"), (values{3, 4, 0, -1, 6, 8}));
    EXPECT_EQ(plain_values(current, "Mins"), (values{1}));
    EXPECT_EQ(plain_values(current, "Maxs"), (values{10}));
}

TEST_F(datasets, one_time_may_be_a_whole_number_of_another_tool) {
    const std::vector<int> hours{0, 6, 12};
    write_plain(depth, "Times", H5T_STD_I32LE, {3}, hours.data());
    double time = 0.0;
    EXPECT_GE(zlReadDatasetTime(depth, 2, time), 0);
    EXPECT_EQ(time, 6.0);
    EXPECT_LT(zlReadDatasetTime(depth, 4, time), 0);
}

TEST_F(datasets, doubles_follow_the_byte_order_chosen) {
    file.reset();
    zlInitializeByteOrder(true);
    zelb_create_file(name, true, file, status);
    zl_group wide;
    zelb_create_scalar_dataset(file, "Wide", "m", "Hours", -1, wide, status);
    const values step{1.0 / 3.0, 2.0 / 3.0};
    EXPECT_GE(zlWriteScalarTimestepDouble(wide, 0.25, 2, step.data()), 0);
    zlInitialize();
    EXPECT_EQ(plain_dataset(wide, "Values"), "big-endian double [1 2] to [* 2] chunk [1 2]");
    EXPECT_EQ(plain_attribute(wide, "Data Type"), "int [1]");
    EXPECT_EQ(plain_attribute_value(wide, "Data Type"), "1");
    values back(2);
    EXPECT_GE(zlReadScalarValuesTimestepDouble(wide, 1, 2, back.data()), 0);
    EXPECT_EQ(back, step);
}

TEST_F(datasets, a_group_already_at_the_path_is_replaced) {
    write_step(1);
    for (const char* path : {"Top", "Run/Depth"}) {
        zl_group dataset;
        for (int round = 0; round < 2; ++round) {
            zelb_create_scalar_dataset(file, path, "m", "Hours", -1, dataset, status);
            ASSERT_GT(status, 0) << path;
            EXPECT_EQ(plain_dataset(dataset, "Times"), "missing");
            const float value = 1;
            zelb_write_scalar_timestep(dataset, 1.0, 1, &value, status);
        }
    }
}

TEST_F(datasets, steps_can_be_cut_back_and_go_on_from_there) {
    for (int t = 1; t <= 5; ++t) {
        write_step(t);
        const std::vector<float> uv{float(t), 0, 0, float(2 * t)};
        zelb_write_vector_timestep(current, t, 2, 2, uv, status);
    }
    for (const int refused : {6, 0, -1}) {
        zelb_set_dataset_num_times(depth, refused, status);
        EXPECT_EQ(status, zl_failed);
        EXPECT_EQ(read_times(depth).size(), 5u);
    }
    zelb_set_dataset_num_times(depth, 2, status);
    EXPECT_GE(status, 0);
    EXPECT_EQ(read_times(depth), (values{1, 2}));
    write_step(7);
    EXPECT_EQ(read_times(depth), (values{1, 2, 7}));
    EXPECT_EQ(plain_attribute(depth, "NumTimes"), "int [1]");
    EXPECT_EQ(plain_attribute_value(depth, "NumTimes"), "3");
    EXPECT_EQ(read_step(depth, 3), (std::vector<float>{71, 72, 73}));
    EXPECT_EQ(plain_values(depth, "Times"), (values{1, 2, 7, 4, 5}))
        << "what lay behind stays until overwritten";
    EXPECT_EQ(plain_values(depth, "Maxs"), (values{13, 23, 73, 43, 53}));
    for (int t = 8; t <= 10; ++t) write_step(t);
    EXPECT_EQ(read_times(depth), (values{1, 2, 7, 8, 9, 10}));
    EXPECT_EQ(read_step(depth, 6), (std::vector<float>{101, 102, 103}));

    zelb_set_dataset_num_times(current, 1, status);
    const std::vector<float> uv{3, 4, 5, 12};
    zelb_write_vector_timestep(current, 9, 2, 2, uv, status);
    std::vector<float> back(4);
    zelb_read_vector_values_timestep(current, 2, 2, 2, back, status);
    EXPECT_EQ(back, uv);
    std::vector<float> magnitudes(2);
    zelb_read_dataset_maxs(current, 2, magnitudes, status);
    EXPECT_EQ(magnitudes, (std::vector<float>{2, 13}));
}

TEST_F(datasets, count_of_steps_set_by_another_program) {
    const auto set_count = [&](int count) {
        const zl_handle<H5Aclose> attribute(H5Aopen(depth, "NumTimes", H5P_DEFAULT));
        H5Awrite(attribute, H5T_NATIVE_INT, &count);
    };
    write_step(1);
    write_step(2);
    zelb_set_dataset_num_times(depth, 2, status);
    int count = -1;
    set_count(1000000000);
    EXPECT_EQ(zlGetDatasetNumTimes(depth, count), zl_inconsistent_sizes);
    set_count(0);
    EXPECT_EQ(zlGetDatasetNumTimes(depth, count), 1);
    EXPECT_EQ(count, 0);
    write_step(7);
    EXPECT_EQ(read_times(depth), (values{7}));
    EXPECT_EQ(read_step(depth, 1), (std::vector<float>{71, 72, 73}));
}

TEST_F(datasets, a_refused_step_leaves_nothing_behind) {
    write_step(1);
    zelb_set_dataset_num_times(depth, 1, status);
    const std::vector<float> uv(6);
    EXPECT_EQ(write_step(2, 0), zl_no_values);
    EXPECT_EQ(write_step(2, 4), zl_wrong_object);
    zelb_write_vector_timestep(depth, 2, 3, 2, uv, status);
    EXPECT_EQ(status, zl_wrong_object);
    H5Ldelete(depth, "Maxs", H5P_DEFAULT);
    EXPECT_EQ(write_step(2), zl_inconsistent_sizes);
    EXPECT_EQ(plain_attribute(depth, "NumTimes"), "int [1]");
    EXPECT_EQ(plain_attribute_value(depth, "NumTimes"), "1");
    EXPECT_EQ(plain_values(depth, "Times"), (values{1}));
    EXPECT_EQ(plain_values(depth, "Values"), (values{11, 12, 13}));
}

TEST_F(datasets, extremes_leave_out_null_values) {
    constexpr float null = -999, nan = std::numeric_limits<float>::quiet_NaN();
    std::vector<float> step(40, 5.0f);
    step[3] = null;
    step[20] = 7;
    step[37] = nan;
    step[39] = -2;
    zelb_write_scalar_timestep(depth, 1, 40, step, status);
    EXPECT_EQ(plain_values(depth, "Mins"), (values{null})) << "without a null value all count";

    set_null_value(depth, null);
    zelb_write_scalar_timestep(depth, 2, 40, step, status);
    std::fill(step.begin(), step.end(), null);
    zelb_write_scalar_timestep(depth, 3, 40, step, status);
    EXPECT_EQ(plain_values(depth, "Mins"), (values{null, -2, null}));
    EXPECT_EQ(plain_values(depth, "Maxs"), (values{7, 7, null}));

    set_null_value(current, null);
    const std::vector<float> uvw{2, 3, 6, null, 3, 4};
    zelb_write_vector_timestep(current, 1, 2, 3, uvw, status);
    EXPECT_EQ(plain_values(current, "Mins"), (values{5}));
    EXPECT_EQ(plain_values(current, "Maxs"), (values{7}));
}

TEST_F(datasets, steps_can_be_written_and_read_in_portions) {
    zl_id step = 0;
    for (int t = 1; t <= 2; ++t) {
        zelb_initialize_scalar_timestep(depth, t, 5, 0, 0, step, status);
        ASSERT_GE(status, 0);
        EXPECT_EQ(step, t);
        const std::vector<float> head{1, 2}, tail{3, 4, 5};
        zelb_write_scalar_timestep_portion(depth, t, 3, 3, tail, status);
        zelb_write_scalar_timestep_portion(depth, t, 2, 1, head, status);
        ASSERT_GE(status, 0);
        zelb_initialize_vector_timestep(current, t, 2, 2, 0, 0, step, status);
        zelb_write_vector_timestep_portion(current, t, 1, 2, 2, 1, tail,
                                           status);  // second point, both components
        ASSERT_GE(status, 0);
    }
    EXPECT_EQ(read_step(depth, 2, 5), (std::vector<float>{1, 2, 3, 4, 5}));
    EXPECT_EQ(plain_values(current, "Values"), (values{0, 0, 3, 4, 0, 0, 3, 4}));

    const std::vector<int> indices{5, 2};
    const std::vector<float> changed{-8, 9};
    zelb_write_scalar_values_at_indices(depth, 2, 2, indices, changed, status);
    ASSERT_GE(status, 0);
    EXPECT_EQ(plain_values(depth, "Values"), (values{1, 2, 3, 4, 5, 1, 9, 3, 4, -8}));
    EXPECT_EQ(plain_values(depth, "Mins"), (values{0, -8}));
    EXPECT_EQ(plain_values(depth, "Maxs"), (values{0, 9}));

    std::vector<float> found(4);
    zelb_read_scalar_values_at_indices(depth, 2, indices, 1, 2, found, status);
    EXPECT_EQ(found, (std::vector<float>{5, 2, -8, 9}));
    zelb_read_scalar_values_at_index(depth, 5, 1, 2, found, status);
    EXPECT_EQ(found, (std::vector<float>{5, -8, -8, 9}));
    zelb_read_vector_values_at_index(current, 2, 1, 2, 2, found, status);
    EXPECT_EQ(found, (std::vector<float>{3, 4, 3, 4}));
    EXPECT_GE(zlReadScalarValuesTimestepFloatPortion(depth, 2, 4, 2, found.data()), 0);
    EXPECT_EQ(found, (std::vector<float>{4, -8, 3, 4}));
    found = {0, 0, 0, 0};
    EXPECT_GE(zlReadVectorValuesAtIndices(current, 1, &indices[1], 1, 2, 2, found.data()), 0);
    EXPECT_EQ(found, (std::vector<float>{3, 4, 3, 4}));
}

TEST_F(datasets, columns_can_be_added_to_an_extendable_dataset) {
    zl_group stations;
    zelb_create_scalar_dataset_extendable(file, "Stations", "m", "Hours", -7.0f, -1, stations, status);
    EXPECT_EQ(status, 1);
    const std::vector<float> one_step(60, 1.0f);
    zelb_write_scalar_timestep(stations, 0, 60, one_step, status);
    EXPECT_EQ(plain_dataset(stations, "Values"), "float [1 60] to [* *] chunk [1 50]");
    EXPECT_EQ(plain_attribute(stations, "DatasetExtendFillValue"), "float [1]");
    EXPECT_EQ(plain_attribute_value(stations, "DatasetExtendFillValue"), "-7");
    zelb_extend_scalar_dataset(stations, 62, status);
    EXPECT_GE(status, 0);
    EXPECT_EQ(read_step(stations, 1, 62)[61], -7.0f);

    write_step(1);
    zelb_extend_scalar_dataset(depth, 4, status);
    EXPECT_LT(status, 0);
    std::vector<std::string> messages;
    int count = 0;
    zlGetErrorMessages(zlGetNumErrorMessages(count), messages);
    EXPECT_EQ(messages.back(), "Error-Can't extend the space of the Data Set");
}

TEST_F(datasets, activity_flags_follow_the_steps) {
    int count = -1;
    zelb_get_dataset_num_active(depth, count, status);
    EXPECT_EQ(status, 1);
    EXPECT_EQ(count, 0);
    for (unsigned char t = 1; t <= 3; ++t) {
        if (t == 3) zelb_set_dataset_num_times(depth, 1, status);
        write_step(t);
        const std::vector<unsigned char> active{1, 0, t};
        zelb_write_activity_timestep(depth, 3, active, status);
        ASSERT_GE(status, 0);
    }
    EXPECT_EQ(plain_dataset(depth, "Active"), "byte [2 3] to [* 3] chunk [1 3]");
    EXPECT_EQ(plain_values(depth, "Active"), (values{1, 0, 1, 1, 0, 3}));
    std::vector<int> flags(2);
    zelb_read_active_values_at_index(depth, 3, 1, 2, flags, status);
    EXPECT_EQ(flags, (std::vector<int>{1, 1}));
    zelb_read_active_values_timestep(depth, 2, 2, flags, status);
    EXPECT_EQ(flags, (std::vector<int>{1, 0}));
}

TEST_F(datasets, questions_and_reads_that_do_not_fit_give_their_status) {
    write_step(1);
    int count = 0;
    std::vector<float> step(3, -5);
    values times(3, -5);
    zelb_get_dataset_num_values(depth, count, status);
    EXPECT_EQ(count, 3);
    zelb_get_dataset_vec_num_components(depth, count, status);
    EXPECT_EQ(status, zl_wrong_object);
    zelb_read_dataset_times(depth, 2, times, status);
    EXPECT_EQ(status, zl_wrong_object);
    for (const int beyond : {2, 0, -3}) {
        zelb_read_scalar_values_timestep(depth, beyond, 3, step, status);
        EXPECT_EQ(status, zl_wrong_selection);
    }
    zelb_read_vector_values_timestep(depth, 1, 3, 1, step, status);
    EXPECT_EQ(status, zl_wrong_object);
    zelb_get_dataset_num_times(file, count, status);
    EXPECT_EQ(status, zl_wrong_object);
    EXPECT_EQ(step, std::vector<float>(3, -5));
    EXPECT_EQ(times, values(3, -5));

    std::string units = "before";
    zelb_get_dataset_time_units(depth, units, status);
    EXPECT_EQ(units, "Hours");
    zl_group odd;
    zelb_create_scalar_dataset(file, "Odd", "m", std::string(26, 'h'), -1, odd, status);
    zelb_get_dataset_time_units(odd, units, status);
    EXPECT_EQ(status, zl_wrong_object);
    EXPECT_EQ(units, "Hours");
}

// Sparse groups come from other tools: each row of "Indices" has positions of its own.
TEST_F(datasets, sparse_steps_fill_only_the_positions_that_they_name) {
    const std::vector<int> indices{4, -1, 1, 2, 9, 2, 5, 1, -1, -1};
    const std::vector<float> stored{40, 7, 10, 20, 90, 21, 51, 11, 7, 7};
    std::vector<float> pairs;
    for (const float v : stored) pairs.insert(pairs.end(), {v, -v});
    for (const zl_id dataset : {zl_id(depth), zl_id(current)}) {
        write_plain(dataset, "Indices", H5T_STD_I32LE, {2, 5}, indices.data());
    }
    write_plain(depth, "Values", H5T_IEEE_F32LE, {2, 5}, stored.data());
    write_plain(current, "Values", H5T_IEEE_F32LE, {2, 5, 2}, pairs.data());

    for (const int piece : {2, 5, 2000000}) {
        zlSetReadPieceSize(piece);
        zlSetReadPieceSize(0);  // ignored
        EXPECT_EQ(read_step(depth, 1, 5), (std::vector<float>{10, 20, -1, 40, -1}));
        EXPECT_EQ(read_step(depth, 2, 5), (std::vector<float>{11, 21, -1, -1, 51}));
        values window(2, 0);
        EXPECT_GE(zlReadScalarValuesTimestepDoublePortion(depth, 1, 4, 2, window.data()), 0);
        EXPECT_EQ(window, (values{40, 0}));
        std::vector<float> points(4, 0), series(2, 0);
        EXPECT_GE(zlReadVectorValuesTimestepFloatPortion(current, 2, 1, 2, 2, points.data()), 0);
        EXPECT_EQ(points, (std::vector<float>{11, -11, 21, -21}));
        zelb_read_scalar_values_at_index(depth, 1, 1, 2, series, status);
        EXPECT_EQ(series, (std::vector<float>{10, 11}));
        zelb_read_scalar_values_at_index(depth, 5, 1, 2, series, status);
        EXPECT_EQ(series, (std::vector<float>{10, 51}));
        int count = 0;
        zelb_get_dataset_num_values(depth, count, status);
        EXPECT_EQ(count, 4);
    }
    H5Ldelete(depth, "Values", H5P_DEFAULT);
    read_step(depth, 1);
    EXPECT_EQ(status, zl_wrong_object);
}

}  // namespace
}  // namespace kor
