// Whole runs on every kind of grid: a tide covers and uncovers a sloping flat.
#include <gtest/gtest.h>

#include "channel_grids.h"
#include "datafile/plain_hdf5.h"
#include "step_lines.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// 0.5 m above the mean level at the upper end, 2.5 m below it at the lower one
double depth(double s) { return -0.5 + 0.002 * s; }

struct dataset {
    const char *file, *path;
    std::vector<double> times;
};
const dataset datasets[] = {
    {"case_wse.h5", "Simulation/Water_Elevation", {0, 6, 12}},
    {"case_vel.h5", "Simulation/Current_Velocity", {3, 6, 9, 12}},
    {"case_vel.h5", "Simulation/Current_Magnitude", {3, 6, 9, 12}},
    {"case_visc.h5", "Simulation/Eddy_Viscosity", {2, 3, 4, 11.5, 12}},
};

// A tide of 1 m with low water after 6 hours and high water after 12
program_run run_flat(const channel_grid& grid, const temp_folder& folder, const std::string& cards) {
    grid.write(folder, depth);
    grid.write_field(folder, "Manning", [](double s) { return s < 750.0 ? 0.03 : 0.02; });
    folder.write("case.korcards", grid.cards + cards + R"(
KOR_VERSION 4.1
HYDRO_TIMESTEP 10 min
DURATION_RAMP 3 hrs
WATER_BALANCE ON
MANNINGS_N_DATASET fields.h5 "Fields/Manning"
TIME_LIST_1 1 0 12 6 hrs
TIME_LIST_2 1 3 12 3 hrs
TIME_LIST_3 2 2 4 1 11.5 12 0.5
WSE_OUT_TIMES_LIST 1
VEL_OUT_TIMES_LIST 2
VISC_OUT_TIMES_LIST 3
)" +
                                      boundary_cards(grid.lower,
                                                     "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n"
                                                     "HARMONIC_BEGIN\nHARMONIC 30 1 0\nHARMONIC_END") +
                                      "END_PARAMETERS\n");
    return run_kor(folder, "case.korcards");
}

TEST(TidalFlats, FallDryAndAreCoveredAgainOnEveryGrid) {
    for (const channel_grid& grid : channel_grids()) {
        const temp_folder folder;
        const program_run result = run_flat(grid, folder, "DURATION_RUN 12");
        ASSERT_EQ(result.status, 0) << result.console;
        for (const dataset& data : datasets)
            EXPECT_EQ(plain_file_values(folder.file(data.file), std::string(data.path) + "/Times"),
                      data.times)
                << grid.name << data.path;

        const auto levels =
            plain_file_values(folder.file("case_wse.h5"), "Simulation/Water_Elevation/Values");
        const std::vector<double> places = grid.places(folder);
        ASSERT_EQ(levels.size(), 3 * places.size()) << grid.name;
        for (std::size_t k = 0; k < places.size(); ++k) {
            const double low = levels[places.size() + k], high = levels[2 * places.size() + k];
            if (depth(places[k]) < 0.8) EXPECT_EQ(low, -999.0) << grid.name << " at " << places[k];
            if (depth(places[k]) > 1.2) EXPECT_NEAR(low, -1.0, 0.03) << grid.name << " at " << places[k];
            EXPECT_NEAR(high, 1.0, 0.03) << grid.name << " at " << places[k];
        }
        // From the mean level, where the upper 250 m are dry, to 1 m above it
        const double gained = channel_width * (channel_length * 2.0 - 0.5 * 2.5 * 1250.0);
        const volume_balance balance = last_volume_balance(result.console);
        EXPECT_NEAR(balance.gained, gained, 0.02 * gained) << grid.name;
        EXPECT_NEAR(balance.gained + balance.out, 0.0, 1e-3 * gained) << grid.name;  // as printed
    }
}

TEST(TidalFlats, GiveTheSameResultsWithOneAndWithEightThreads) {
    for (const channel_grid& grid : channel_grids()) {
        const temp_folder one, eight;
        ASSERT_EQ(run_flat(grid, one, "DURATION_RUN 3").status, 0);
        ASSERT_EQ(run_flat(grid, eight, "DURATION_RUN 3\nNUM_THREADS 8").status, 0);
        for (const dataset& data : datasets) {
            const std::string values = std::string(data.path) + "/Values";
            EXPECT_EQ(plain_file_values(one.file(data.file), values),
                      plain_file_values(eight.file(data.file), values))
                << grid.name << data.path;
        }
    }
}

// Only on grids of some ten thousand cells do the solvers share their work.
TEST(TidalFlats, OfManyCellsGiveTheSameResultsWithOneAndWithEightThreads) {
    const auto levels_and_currents = [](const std::string& threads) {
        const temp_folder folder;
        folder.write(
            "case.2dm",
            mesh_grid_text(120, 150, {.depth = [](double, double y) { return depth(channel_length - y); }}));
        folder.write("case.korcards",
                     "GRID_FILE case.2dm\nHYDRO_TIMESTEP 2 min\nDURATION_RUN 6 min\nDURATION_RAMP 6 min\n"
                     "HYDRO_MAX_ITERATIONS 5\nTIME_LIST_1 1 6 6 0 min\nWSE_OUT_TIMES_LIST 1\n"
                     "VEL_OUT_TIMES_LIST 1\nNUM_THREADS " +
                         threads + "\n" +
                         boundary_cards("NODESTRING case.2dm 1", "WSE_BEGIN\nVALUE 0.1\nWSE_END") +
                         "END_PARAMETERS\n");
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, 0) << result.console;
        const std::string file = folder.file("case_sol.h5");
        return std::pair(plain_file_values(file, "Simulation/Water_Elevation/Values"),
                         plain_file_values(file, "Simulation/Current_Velocity/Values"));
    };
    const auto one = levels_and_currents("1");
    ASSERT_FALSE(one.first.empty());
    EXPECT_GT(one.first.front(), 0.03);   // the flood has come
    EXPECT_EQ(one.first.back(), -999.0);  // but not to the top of the flat
    EXPECT_TRUE(one == levels_and_currents("8"));
}

}  // namespace
}  // namespace kor
