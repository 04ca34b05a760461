// The examples, each against the value that theory gives for it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "datafile/plain_hdf5.h"
#include "support/program_run.h"

namespace kor {
namespace {

constexpr double gravity_si = 9.81;

struct Examples : testing::Test {
    void run(const std::string& name) {
        name_ = name;
        const program_run result = run_example(folder, name);
        ASSERT_EQ(result.status, 0) << result.console;
        for (const char* complaint : {"WARNING", "not found", "Reduced"})
            EXPECT_EQ(result.console.find(complaint), std::string::npos) << complaint << result.console;
    }
    // Of the last output times, one after the other
    std::vector<std::vector<double>> last_fields(const std::string& group, const std::string& dataset,
                                                 std::size_t count) const {
        const std::string file = folder.file(name_ + "_" + group + ".h5");
        const std::size_t times = plain_file_values(file, dataset + "/Times").size();
        const std::vector<double> all = plain_file_values(file, dataset + "/Values");
        const std::size_t size = all.size() / times;
        std::vector<std::vector<double>> fields;
        for (std::size_t k = times - count; k < times; ++k)
            fields.emplace_back(all.begin() + long(k * size), all.begin() + long((k + 1) * size));
        return fields;
    }
    temp_folder folder;

  private:
    std::string name_;
};

struct high_water {
    double level = -99.0, hours = 0.0;
};

// The top of the parabola through the highest level and its neighbours
high_water highest(const std::vector<double>& levels, double interval) {
    const auto top = std::max_element(levels.begin() + 1, levels.end() - 1);
    const double slope = (top[1] - top[-1]) / 2.0, bend = top[1] - 2.0 * top[0] + top[-1];
    return {top[0] - slope * slope / (2.0 * bend), interval * (double(top - levels.begin()) - slope / bend)};
}

// A bay of 20.5 km2 behind a channel of 200 m x 4 m in which the water moves as one body. The channel loses
// half a velocity head at its corners and one in the bay, and acts over half its width beyond each end.
high_water high_water_in_bay(double tide) {
    const double area = 20.48e6, width = 200.0, length = 1000.0, losses = 1.5, manning = 0.03;
    const double period = 12.4206 * 3600.0, dt = 10.0;
    double bay = 0.0, u = 0.0;
    high_water high;
    for (double time = 0.0; time < 5.4 * period; time += dt) {
        const double sea = tide * std::cos(2.0 * std::numbers::pi * time / period);
        const double depth = 4.0 + 0.5 * (sea + bay);
        const double friction =
            losses / (2.0 * length) + gravity_si * manning * manning / std::pow(depth, 4.0 / 3.0);
        u = (u + dt * gravity_si * (sea - bay) / length) / (1.0 + dt * friction * std::abs(u));
        bay += dt * u * width * depth / area;
        if (time > 4.9 * period && bay > high.level) high = {bay, (time - 5.0 * period) / 3600.0};
    }
    return high;
}

}  // namespace

TEST_F(Examples, TheInletDampsAndDelaysTheTide) {
    ASSERT_NO_FATAL_FAILURE(run("inlet"));
    std::vector<double> sea, bay;  // the first and the last cell, during the last tide
    std::vector<long> dry_cells;
    for (const auto& level : last_fields("wse", "Inlet/Water_Elevation", 25)) {
        dry_cells.push_back(std::count(level.begin(), level.end(), -999.0));
        sea.push_back(level.front());
        bay.push_back(level.back());
    }
    const high_water in_sea = highest(sea, 0.5), in_bay = highest(bay, 0.5);
    const high_water expected = high_water_in_bay(in_sea.level);
    EXPECT_NEAR(in_bay.level, expected.level, 0.04);
    EXPECT_NEAR(in_bay.hours - in_sea.hours, expected.hours, 0.15);
    // What the README says of it
    EXPECT_NEAR(in_bay.hours - in_sea.hours, 1.6, 0.05);
    EXPECT_NEAR(in_sea.level - in_bay.level, 0.17, 0.01);
    EXPECT_GT(dry_cells[std::size_t(std::ranges::min_element(bay) - bay.begin())], 20);
    EXPECT_EQ(dry_cells[std::size_t(std::ranges::max_element(bay) - bay.begin())], 0);
}

TEST_F(Examples, TheRiverLeavesThroughItsMouth) {
    ASSERT_NO_FATAL_FAILURE(run("river_mouth"));
    // Over a tide, through the cross-section of nine nodes, 25 m apart, 100 m before the mouth
    const auto depths = last_fields("wse", "River/Total_Water_Depth", 25);
    const auto currents = last_fields("vel", "River/Current_Velocity", 25);
    double mean = 0.0, least = 1e9, most = 0.0;
    for (std::size_t k = 0; k < 25; ++k) {
        double discharge = 0.0;
        for (std::size_t i = 0; i <= 8; ++i) {
            const std::size_t node = 39 * 9 + i;
            discharge += (i % 8 == 0 ? 12.5 : 25.0) * depths[k][node] * currents[k][2 * node];
        }
        if (k > 0) mean += discharge / 24.0;
        least = std::min(least, discharge);
        most = std::max(most, discharge);
    }
    EXPECT_NEAR(mean, 600.0, 3.0);
    // The tide of 0.5 m also fills and empties the river above: about 4 km x 200 m.
    const double tide = 0.5 * 4000.0 * 200.0 * 2.0 * std::numbers::pi / (12.5 * 3600.0);
    EXPECT_NEAR((most - least) / 2.0, tide, 0.2 * tide);
}

TEST_F(Examples, TheFlumeBacksUpFromItsWeir) {
    ASSERT_NO_FATAL_FAILURE(run("flume"));
    const std::vector<double> level = last_fields("wse", "Flume/Water_Elevation", 1).front();
    const double slope = 0.002, manning = 0.02, discharge = 0.1;  // m2/s
    double depth = 0.3;
    int cell = 100;
    for (double x = 100.0, dx = 0.01; cell > 2; x -= dx) {
        if (x < cell - 0.5) {
            EXPECT_NEAR(level[std::size_t(cell) - 1], depth - 0.1 - slope * x, 0.0005) << x;
            --cell;
        }
        const double friction = manning * manning * discharge * discharge / std::pow(depth, 10.0 / 3.0);
        const double froude2 = discharge * discharge / (gravity_si * depth * depth * depth);
        depth -= dx * (slope - friction) / (1.0 - froude2);
    }
    EXPECT_NEAR(depth, 0.166, 0.001);  // not far above the normal depth of 0.155 m
}

}  // namespace kor
