// Whole runs on every kind of grid: a river flows down a channel at the depth and speed that its friction law
// gives.
#include <gtest/gtest.h>

#include <cmath>

#include "channel_grids.h"
#include "datafile/plain_hdf5.h"
#include "step_lines.h"
#include "support/program_run.h"

namespace kor {
namespace {

std::string river_cards(const channel_grid& grid, double discharge, const std::string& friction) {
    return grid.cards +
           std::string("KOR_VERSION 4.1\nHYDRO_TIMESTEP 2 min\nDURATION_RUN 4\nDURATION_RAMP 1 hrs\n") +
           "USE_WALL_FRICTION_TERMS OFF\nWATER_BALANCE ON\n" + friction +
           boundary_cards(grid.upper,
                          "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(discharge) + " \"m^3/s\"\nFLUX_END") +
           boundary_cards(grid.lower, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END") +
           "TIME_LIST_1 1 4 4 0 hrs\nWSE_OUT_TIMES_LIST 1\nEND_PARAMETERS\n";
}

TEST(ChannelRun, ReachesTheDepthAndSpeedOfItsFriction) {
    // The bed falls along the channel and lies 2 m deep at its lower end.
    constexpr double slope = 0.0005, depth = 2.0, drag = 0.005;
    const double speed = std::sqrt(9.81 * depth * slope / drag);
    for (const channel_grid& grid : channel_grids()) {
        const temp_folder folder;
        grid.write(folder, [](double s) { return depth - slope * (channel_length - s); });
        folder.write("case.korcards", river_cards(grid, speed * depth * channel_width,
                                                  "BOTTOM_FRICTION_COEF_CONSTANT 0.005\n"));
        const program_run result = run_kor(folder, "case.korcards");
        ASSERT_EQ(result.status, 0) << result.console;
        const step_line last = step_lines(result.console).back();
        const bool mesh = grid.name == std::string("mesh");
        EXPECT_NEAR(mesh ? last.v : last.u, speed, 0.02 * speed) << grid.name;
        // Triangles in the corners of a mesh let the flow turn a little at both ends.
        EXPECT_NEAR(mesh ? last.u : last.v, 0.0, (mesh ? 0.06 : 0.001) * speed) << grid.name;
        EXPECT_NEAR(last.level, slope * (channel_length - 50.0), 0.02 * depth) << grid.name;
    }
}

TEST(ChannelRun, TakesItsFrictionFromADataset) {
    // Over a level bed that grows rougher downstream
    constexpr double depth = 2.0, discharge = 1.0;  // m2/s
    const auto manning = [](double s) { return 0.02 + 0.04 * s / channel_length; };
    for (const channel_grid& grid : channel_grids()) {
        const temp_folder folder;
        grid.write(folder, [](double) { return depth; });
        grid.write_field(folder, "Manning", manning);
        folder.write("case.korcards", river_cards(grid, discharge * channel_width,
                                                  "MANNINGS_N_DATASET fields.h5 \"Fields/Manning\"\n"));
        const program_run result = run_kor(folder, "case.korcards");
        ASSERT_EQ(result.status, 0) << result.console;
        const auto levels =
            plain_file_values(folder.file("case_wse.h5"), "Simulation/Water_Elevation/Values");
        const std::vector<double> places = grid.places(folder);
        ASSERT_EQ(levels.size(), places.size());
        for (std::size_t k = 0; k < places.size(); ++k) {
            // Nodes at the ends know the cells on one side only.
            if (places[k] == 0.0 || places[k] == channel_length) continue;
            double h = depth;  // from the cell outside the lower end, where the level is given
            for (double s = channel_length + 50.0; s > places[k]; s -= 1.0) {
                const double n = manning(s), froude2 = discharge * discharge / (9.81 * h * h * h);
                h += n * n * discharge * discharge / std::pow(h, 10.0 / 3.0) / (1.0 - froude2);
            }
            EXPECT_NEAR(levels[k], h - depth, 0.015) << grid.name << " at " << places[k];
        }
    }
}

}  // namespace
}  // namespace kor
