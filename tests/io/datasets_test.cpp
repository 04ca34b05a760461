#include "io/datasets.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "base/descriptor.h"
#include "datafile/plain_hdf5.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr int all_cells = 1, wet_cells = 0;

struct Datasets : testing::Test {
    temp_folder folder;
    std::string file = folder.file("solution.h5");
    cell_array<float> a, b, found, found2;

    // Fields that no two cells share; cell 2 is dry.
    void fill_cells() {
        for (auto* field : {&a, &b, &found, &found2}) field->alloc(grid.ncells_total, 7.0f);
        flow.iwet.alloc(grid.ncells_total, 1);
        flow.iwet(2) = 0;
        for (int i = 1; i <= grid.ncells; ++i) a(i) = 0.5f * i, b(i) = -0.25f * i;
    }
    void SetUp() override {
        make_cartesian_grid(5, 4);
        fill_cells();
    }
    void TearDown() override {
        out = out_state{};
        timing = time_state{};
    }
    std::string place(const std::string& path) { return "  File: " + file + "\n  Path: " + path + "\n"; }
};

TEST_F(Datasets, StepsOfAFieldComeBackOntoTheCells) {
    timing.ref_julian = 2456797.5;
    for (float time : {1.0f, 2.5f, 4.0f}) {
        for (float& value : a) value += 100.0f;
        ASSERT_TRUE(dset_write_scalar(file + "  ", "Run/ ", "Level ", a, "m", time, wet_cells));
        ASSERT_TRUE(dset_write_vector(file, "Run/", "Current", a, b, "m/s", time, all_cells));
    }
    dset_read_scalar(file, "Run/Level", found);
    EXPECT_FLOAT_EQ(found(1), 100.5f);
    EXPECT_EQ(found(2), -999.0f);               // dry
    EXPECT_EQ(found(grid.ncells_total), 7.0f);  // no dataset reaches a dummy cell
    float time = 0.0f;
    EXPECT_EQ(dset_read_vector_at(file, "Run/Current", 2, time, found, found2), dset_ok);
    EXPECT_EQ(time, 2.5f);
    EXPECT_FLOAT_EQ(found(2), 201.0f);
    EXPECT_FLOAT_EQ(found2(grid.ncells), -0.25f * grid.ncells);
    int nsteps = 0;
    double reftime = 0.0, last_time = 0.0;
    EXPECT_EQ(dset_read_scalar_last(file, "Run/Level", nsteps, found, reftime, last_time), dset_ok);
    EXPECT_EQ(nsteps, 3);
    EXPECT_EQ(last_time, 4.0);
    EXPECT_EQ(reftime, 2456797.5);
    EXPECT_FLOAT_EQ(found(3), 301.5f);

    // As other programs see the file: all input cells, and extremes without those that have no value.
    zl_file data;
    zl_group dataset;
    zlOpenFile(file, data.out(), true);
    ASSERT_GT(zlOpenGroup(data, "Run/Level", dataset.out()), 0);
    int count = 0;
    zlGetDatasetNumValues(dataset, count);
    EXPECT_EQ(count, 20);
    float minima[3];
    zlReadDatasetMins(dataset, 3, minima);
    EXPECT_FLOAT_EQ(minima[0], 100.5f);
    std::string units;
    zlGetDatasetTimeUnits(dataset, units);
    EXPECT_EQ(units, "Hours");
    int local = 0;
    ASSERT_GT(zlOpenGroup(data, "Run/Current", dataset.out()), 0);
    zlReadLocalCoords(dataset, local);
    EXPECT_EQ(local, 1);
}

TEST_F(Datasets, MeshesHoldValuesAtTheirNodes) {
    make_mesh_grid(6, 4);
    node_weights_init();
    fill_cells();
    a.fill(3.0f);
    b.fill(-1.0f);
    dset_write_vector(file, "", "Current", a, b, "m/s", 0.0f, all_cells);
    dset_read_vector(file, "Current", found, found2);
    EXPECT_FLOAT_EQ(found(5), 3.0f);
    EXPECT_FLOAT_EQ(found2(5), -1.0f);
    zl_file data;
    zl_group dataset;
    zlOpenFile(file, data.out(), true);
    zlOpenGroup(data, "Current", dataset.out());
    int count = 0;
    zlGetDatasetNumValues(dataset, count);
    EXPECT_EQ(count, grid.nnodes);
}

// The level of a cell that has run empty within the step
TEST_F(Datasets, ACellWithoutAValueTakesNoPartInItsNodes) {
    make_mesh_grid(6, 4);
    node_weights_init();
    fill_cells();
    a.fill(3.0f);
    a(11) = -999.0f;
    std::vector<float> nodes(grid.nnodes);
    for (const int mode : {all_cells, wet_cells}) {
        interp_cell2node_scal(a, nodes, mode);
        for (const float value : nodes) EXPECT_FLOAT_EQ(value, 3.0f);
    }
}

TEST_F(Datasets, StepsAreWrittenBesideAViewerAndAfterAnotherWriter) {
    ASSERT_TRUE(dset_write_scalar(file, "", "Level", a, "m", 0.0f, all_cells));
    descriptor other(::open(file.c_str(), O_RDONLY));
    ASSERT_EQ(::flock(other, LOCK_SH), 0);
    EXPECT_TRUE(dset_write_scalar(file, "", "Level", a, "m", 1.0f, all_cells));
    ASSERT_EQ(::flock(other, LOCK_EX), 0);
    const std::jthread end([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(250));
        other.close();
    });
    EXPECT_TRUE(dset_write_scalar(file, "", "Level", a, "m", 2.0f, all_cells));
    float time = 0.0f;
    EXPECT_EQ(dset_read_scalar_at(file, "Level", 3, time, found), dset_ok);
}

TEST_F(Datasets, FailuresStopTheRunOrReturnACode) {
    const std::string counts = "  The dataset has 3 values, the grid 20 cells\n";
    dset_write_scalar(file, "", "Level", a, "m", 1.0f, all_cells);
    {
        zl_file data;
        zl_group dataset;
        zlOpenFile(file, data.out(), false);
        ASSERT_GT(zlCreateScalarDataset(data, "Short", "m", "Hours", 0, dataset.out()), 0);
        zlWriteScalarTimestep(dataset, 0.0, 3, a.data());
        ASSERT_GT(zlCreateVectorDataset(data, "ShortVector", "m", "Hours", 0, dataset.out()), 0);
        zlWriteVectorTimestep(dataset, 0.0, 3, 2, a.data());
    }
    const std::string nowhere = folder.file("nowhere.h5");
    EXPECT_EQ(fatal_message([&] { dset_read_scalar(nowhere, "Level", found); }),
              "Could not open file:\n" + nowhere + "\n  It does not exist or is no HDF5 file\n");
    EXPECT_EQ(fatal_message([&] { dset_read_vector(file, "Current", found, found2); }),
              "Could not open dataset from\n" + place("Current"));
    EXPECT_EQ(fatal_message([&] { dset_read_scalar(file, "Short", found); }),
              "Could not read scalar dataset from\n" + place("Short") + counts);

    int nsteps = -5;
    float time = -5.0f;
    double reftime = -5.0, last_time = -5.0;
    EXPECT_EQ(dset_read_scalar_at(file, "Level", 2, time, found), dset_unreadable);
    EXPECT_EQ(dset_read_scalar_at(file, "Level", 0, time, found), dset_unreadable);
    EXPECT_EQ(dset_read_scalar_last(file, "u", nsteps, found, reftime, last_time), dset_absent);
    EXPECT_EQ(dset_read_vector_last(file, "Current", nsteps, found, found2, reftime, last_time), dset_absent);
    EXPECT_EQ(dset_read_vector_last(file, "ShortVector", nsteps, found, found2, reftime, last_time),
              dset_unreadable);
    EXPECT_EQ(
        fatal_message([&] { dset_read_scalar_last(file, "Short", nsteps, found, reftime, last_time); }),
        "Could not read last time step scalar values from\n" + place("Short") + "  Time step: 1\n" + counts);
    EXPECT_EQ(nsteps, -5);
    EXPECT_EQ(time, -5.0f);
    EXPECT_EQ(last_time, -5.0);
    EXPECT_EQ(reftime, -5.0);
    EXPECT_EQ(found(1), 7.0f);

    // A file that is no data file is left alone.
    const std::string text = folder.write("notes.txt", "keep this");
    EXPECT_EQ(fatal_message([&] { dset_write_scalar(text, "", "Level", a, "m", 1.0f, all_cells); }),
              "Could not create scalar dataset:\nLevel\n  File: " + text + "\n");
    EXPECT_EQ(read_text_file(text), "keep this");
    // A step that cannot be written is no reason to stop, but the caller hears of it.
    EXPECT_FALSE(dset_write_vector(file, "", "Level", a, b, "m", 2.0f, all_cells));
}

TEST_F(Datasets, StepsBeyondTheCountAreGoneAndAReferenceTimeMayLack) {
    {
        zl_file data;
        zl_group dataset;
        ASSERT_GE(zlCreateFile(file, data.out(), true), 0);
        ASSERT_GT(zlCreateScalarDataset(data, "Level", "m", "Hours", 0, dataset.out()), 0);
        for (float step : {1.0f, 2.0f, 3.0f})
            zlWriteScalarTimestep(dataset, step, grid.ncells_file,
                                  std::vector<float>(grid.ncells_file, 10.0f * step).data());
        ASSERT_GE(zlSetDatasetNumTimes(dataset, 2), 0);
    }
    int nsteps = 0;
    float time = 0.0f;
    double reftime = 0.0, last_time = 0.0;
    EXPECT_EQ(dset_read_scalar_at(file, "Level", 3, time, found), dset_unreadable);
    testing::internal::CaptureStdout();
    EXPECT_EQ(dset_read_scalar_last(file, "Level", nsteps, found, reftime, last_time), dset_ok);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");  // a prepared state needs none
    EXPECT_EQ(nsteps, 2);
    EXPECT_EQ(last_time, 2.0);
    EXPECT_EQ(found(1), 20.0f);
    EXPECT_EQ(reftime, -999.0);
}

TEST_F(Datasets, CellsThatASparseStepLeavesOutHaveNoValue) {
    {
        zl_file data;
        zl_group dataset;
        const int position = 2;
        const float value = 1.5f;
        const double time = 0.0;
        ASSERT_GE(zlCreateFile(file, data.out(), true), 0);
        ASSERT_GT(zlCreateScalarDataset(data, "Level", "m", "Hours", 0, dataset.out()), 0);
        write_plain(dataset, "Indices", H5T_NATIVE_INT, {1, 1}, &position);
        write_plain(dataset, "Values", H5T_NATIVE_FLOAT, {1, 1}, &value);
        write_plain(dataset, "Times", H5T_NATIVE_DOUBLE, {1}, &time);
    }
    dset_read_scalar(file, "Level", found);
    EXPECT_EQ(found(1), -999.0f);
    EXPECT_EQ(found(2), 1.5f);
}

TEST_F(Datasets, WholeNumbersAreNumbers) {
    const std::vector<long long> whole(grid.ncells_file * 2, 3), hours = {0, 6};
    {
        zl_file data;
        zl_group group;
        ASSERT_GE(zlCreateFile(file, data.out(), true), 0);
        ASSERT_GT(zlCreateScalarDataset(data, "Level", "m", "Hours", 0, group.out()), 0);
        write_plain(group, "Values", H5T_NATIVE_LLONG, {1, hsize_t(grid.ncells_file)}, whole.data());
        write_plain(group, "Times", H5T_NATIVE_LLONG, {2}, hours.data());
        ASSERT_GT(zlCreateVectorDataset(data, "Current", "m/s", "Hours", 0, group.out()), 0);
        write_plain(group, "Values", H5T_NATIVE_LLONG, {1, hsize_t(grid.ncells_file), 2}, whole.data());
    }
    dset_read_scalar(file, "Level", found);
    EXPECT_EQ(found(2), 3.0f);
    dset_read_vector(file, "Current", found, found2);
    EXPECT_EQ(found2(grid.ncells), 3.0f);
    const array1<float> times = dset_read_real_property(file, "Level", "Times");
    EXPECT_TRUE(times.extent() == 2 && times(2) == 6.0f);
}

TEST_F(Datasets, ACellWithoutANumberIsNamed) {
    for (const auto& [value, shown] : {std::pair{NAN, "(nan)"}, {-999.0f, "(-999)"}, {-9999.0f, "(-9999)"}}) {
        a(2) = value;
        dset_write_scalar(file, "", shown, a, "none", 0.0f, all_cells);
        EXPECT_EQ(fatal_message([&] { dset_read_complete_scalar(file, shown, found); }),
                  std::string("Dataset without a value ") + shown + " at an active cell\n" + place(shown) +
                      "  Cell: 2\n");
    }
}

TEST_F(Datasets, PropertySeries) {
    {
        zl_file data;
        zl_group group;
        zlCreateFile(file, data.out(), false);
        zlCreateGenericGroup(data, "Bnd", group.out());
        const float flow[] = {1.5f, 2.5f, 3.5f};
        ASSERT_GE(zlWriteFloatProperty(group, "Flow", 3, flow, -1), 0);
        const float gap[] = {1.5f, NAN};
        ASSERT_GE(zlWriteFloatProperty(group, "Gap", 2, gap, -1), 0);
    }
    EXPECT_EQ(fatal_message([&] { dset_read_real_property(file, "Bnd", "Gap"); }),
              "An array holds what is no number (nan)\n" + place("Bnd/Gap") + "  Position: 2\n");
    const array1<float> series = dset_read_real_property(file, "Bnd ", "Flow ");
    ASSERT_EQ(series.extent(), 3);
    EXPECT_EQ(series(3), 3.5f);
    EXPECT_TRUE(dset_read_real_property(file, "Bnd", "Times").empty());
    EXPECT_TRUE(dset_read_real_property(file, "Other", "Flow").empty());
    EXPECT_TRUE(dset_read_real_property(folder.file("nowhere.h5"), "Bnd", "Flow").empty());
}

}  // namespace
}  // namespace kor
