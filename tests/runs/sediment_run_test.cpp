// Whole runs with sediment, judged by the files that they write.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <sstream>

#include "channel_grids.h"
#include "datafile/plain_hdf5.h"
#include "support/program_run.h"

namespace kor {
namespace {

// The values of a dataset by output time and cell
using series = std::vector<std::vector<double>>;

series read_series(const std::string& file, const std::string& dataset) {
    const std::size_t times = plain_file_values(file, dataset + "/Times").size();
    const std::vector<double> all = plain_file_values(file, dataset + "/Values");
    series fields;
    for (auto at = all.begin(); at != all.end(); at += long(all.size() / times))
        fields.emplace_back(at, at + long(all.size() / times));
    return fields;
}

void expect_quiet_end(const program_run& result) {
    ASSERT_EQ(result.status, 0) << result.console;
    for (const char* complaint : {"WARNING", "not found"})
        if (const auto at = result.console.find(complaint); at != std::string::npos)
            ADD_FAILURE() << result.console.substr(at - std::min<std::size_t>(at, 50), 300);
}

std::string with_cards(const std::string& text, const std::string& cards) {
    return text.substr(0, text.rfind("END_PARAMETERS")) + cards + "END_PARAMETERS\n";
}

TEST(SedimentRun, TheTrenchOfTheExampleFillsAndMoves) {
    const temp_folder folder;
    ASSERT_NO_FATAL_FAILURE(expect_quiet_end(run_example(folder, "trench")));
    std::vector<double> depth = read_series(folder.file("trench_morph.h5"), "Trench/Depth").back();
    for (std::size_t i = 0; i < 120; ++i) depth[i] -= 0.39 - 0.00057 * (30.0 - 0.25 * (double(i) + 0.5));
    const auto deepest = std::max_element(depth.begin(), depth.begin() + 120);
    EXPECT_NEAR(*deepest, 0.066, 0.01);
    EXPECT_NEAR(0.25 * (double(deepest - depth.begin()) + 0.5) - 8.0, 6.0, 1.2);
}

// A river of 1 m/s over a trench, in the Cartesian channel: three rows of 15 cells. All is written after
// every step from the time at which the flow is steady.
class SedimentRiver : public testing::Test {
  protected:
    static constexpr double discharge = 1500.0, dt = 900.0, area = 100.0 * 100.0;
    static constexpr double bed_density = 2650.0 * 0.6;

    void run(const std::string& cards) {
        const channel_grid& grid = channel_grids().front();
        grid.write(folder, [](double s) { return 5.0 + 2.0 * std::exp(-std::pow((s - 600.0) / 200.0, 2)); });
        grid.write_field(folder, "Rock", [](double s) {
            return s < 300.0 ? 5.3 : s > 900.0 ? 5.14 : -999.0;
        });
        folder.write(
            "case.korcards",
            grid.cards + cards +
                "KOR_VERSION 4.1\nHYDRO_TIMESTEP 15 min\nDURATION_RUN 24\nDURATION_RAMP 2 hrs\n"
                "MANNINGS_N_CONSTANT 0.025\nUSE_WALL_FRICTION_TERMS OFF\nCALC_SEDIMENT_TRANSPORT ON\n"
                "TOTAL_LOAD_CORR_FACTOR_CONSTANT 1\nTIME_LIST_1 1 6 24 0.25 hrs\nTIME_LIST_2 1 6 24 18 hrs\n"
                "SED_OUT_TIMES_LIST 1\nSEDMIX_OUT_TIMES_LIST 1\n"
                "MORPH_OUT_TIMES_LIST 2\nWSE_OUT_TIMES_LIST 2\n" +
                boundary_cards(grid.upper, "FLUX_BEGIN\nFLUX_VALUE 1500 \"m^3/s\"\nFLUX_END") +
                boundary_cards(grid.lower, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END") + "END_PARAMETERS\n");
        const program_run result = run_kor(folder, "case.korcards");
        expect_quiet_end(result);
        const bool silenced = cards.find("SEDIMENT_COUPLING OFF") != std::string::npos;
        EXPECT_EQ(result.console.find("Sediment iteration") == std::string::npos, silenced);
    }
    series read(const std::string& group, const std::string& dataset) const {
        return read_series(folder.file("case_" + group + ".h5"), "Simulation/" + dataset);
    }

    // What bed, water and boundaries have gained together, over the larger of all erosion and all deposition.
    // bed_gain is in m; the first cells of `entering` hold the concentration of the inflow.
    double imbalance(const std::vector<double>& bed_gain, const series& C, const series* entering) const {
        const series depth = read("morph", "Depth"), level = read("wse", "Water_Elevation");
        double eroded = 0.0, deposited = 0.0, gained = 0.0;
        for (std::size_t i = 0; i < 45; ++i) {
            (bed_gain[i] > 0.0 ? deposited : eroded) += std::abs(bed_gain[i]) * area * bed_density;
            gained +=
                area * ((depth[1][i] + level[1][i]) * C.back()[i] - (depth[0][i] + level[0][i]) * C[0][i]);
        }
        for (std::size_t step = 1; step < C.size(); ++step)
            for (const std::size_t first : {0, 15, 30})
                gained += dt * discharge / 3.0 *
                          (C[step][first + 14] - (entering ? (*entering)[step][first] : 0.0));
        return (gained + deposited - eroded) / std::max(eroded, deposited);
    }
    std::vector<double> bed_rise() const {
        const series depth = read("morph", "Depth");
        std::vector<double> rise;
        for (std::size_t i = 0; i < 45; ++i) rise.push_back(depth[0][i] - depth[1][i]);
        return rise;
    }

    temp_folder folder;
};

TEST_F(SedimentRiver, WaterBedAndBoundariesBalance) {
    const std::string rock = "HARDBOTTOM_DATASET fields.h5 \"Fields/Rock\"\n";
    for (const std::string model : {"NET", "EXNER"})
        for (const bool hard : {false, true}) {
            SCOPED_TRACE(model + (hard ? " over rock" : ""));
            ASSERT_NO_FATAL_FAILURE(run("SEDIMENT_GRAIN_SIZE 0.25\nSED_TRAN_FORMULATION " + model + "\n" +
                                        (hard ? rock + "SEDIMENT_INFLOW_BC CLEAR_WATER\n" : "")));
            const series C = read("sed", "Concentration");
            const series capacity = model == "NET" ? read("sed", "Capacity") : C;
            const double error = imbalance(bed_rise(), C, hard ? nullptr : &capacity);
            EXPECT_NEAR(error, 0.0, hard ? 0.01 : 0.003);
            if (!hard) continue;
            const std::vector<double> depth = read("morph", "Depth").back();
            for (const std::size_t bare : {0, 1, 10, 11}) {
                const float rock_depth = bare < 3 ? 5.3f : 5.14f;
                EXPECT_LE(depth[bare], rock_depth) << bare;
                if (bare == 0) EXPECT_NEAR(depth[bare], rock_depth, 0.002);
            }
        }
}

TEST_F(SedimentRiver, EachClassOfASortedBedBalances) {
    const double first_fraction[] = {0.3, 0.4, 0.3};  // also of all that lies below the layers
    for (const std::string model : {"NET", "EXNER"}) {
        ASSERT_NO_FATAL_FAILURE(
            run("SEDIMENT_SIZE_CLASS_DIAMETERS 3 0.15 0.3 0.8\nSEDIMENT_INFLOW_BC CLEAR_WATER\n"
                "SEDIMENT_SIZE_CLASS_FRACTIONS 3 30 40 30\nSEDIMENT_COUPLING OFF\nSED_TRAN_FORMULATION " +
                model + "\n"));
        for (int k = 1; k <= 3; ++k) {
            const std::string label = "_0" + std::to_string(k);
            const double p0 = first_fraction[k - 1];
            std::vector<double> gain = bed_rise();
            for (double& dz : gain) dz *= p0;
            for (int layer = 1; layer <= 5; ++layer) {
                const std::string tag = " (" + std::to_string(layer) + ")";
                const series db = read("sedfrac", "Thickness" + tag),
                             p = read("sedfrac", "Fraction" + label + tag);
                for (std::size_t i = 0; i < 45; ++i)
                    gain[i] += db.back()[i] * (p.back()[i] - p0) - db[0][i] * (p[0][i] - p0);
            }
            const double error = imbalance(gain, read("sedfrac", "Concentration" + label), nullptr);
            EXPECT_NEAR(error, 0.0, 0.02) << model << k;
        }
    }
}

// A river of 1 m/s that is fed with half the sand it can carry, and meets an ebbing tide
program_run run_hungry_river(const temp_folder& folder, const channel_grid& grid, const std::string& cards) {
    grid.write(folder, [](double) { return 5.0; });
    folder.write(
        "case.korcards",
        std::string("KOR_VERSION 4.1\n") + grid.cards +
            "HYDRO_TIMESTEP 10 min\nDURATION_RUN 3\nDURATION_RAMP 1 hrs\nMANNINGS_N_CONSTANT 0.025\n"
            "TIME_LIST_1 1 0 3 3\nWSE_OUT_TIMES_LIST 1\n"
            "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\nSEDIMENT_INFLOW_LOADING_FACTOR 0.5\n" +
            boundary_cards(grid.upper, "FLUX_BEGIN\nFLUX_VALUE 1500 \"m^3/s\"\nFLUX_END") +
            boundary_cards(grid.lower,
                           "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n"
                           "HARMONIC_BEGIN\nHARMONIC 30 0.5 0\nHARMONIC_END") +
            cards + "END_PARAMETERS\n");
    return run_kor(folder, "case.korcards");
}

TEST(SedimentRun, ThePrintedBalancesShowRealErrorsOnly) {
    const std::string on = "WATER_BALANCE ON\nGLOBAL_SEDIMENT_BUDGET ON\nMORPH_ACCEL_FACTOR 10\n";
    const struct {
        std::size_t grid;
        const char* cards;
        bool water_closes = true, sand_closes = true;
    } cases[] = {
        {0, "HYDRO_MAX_ITER 1\n", false},
        {0, "RUBBLE_MOUND_BEGIN\nCELLSTRING mound.bid 1\nSTONE_DIAMETER 1\nRUBBLE_MOUND_END\n", true, false},
        {0, "HOT_START_TIME 2\n"},
        {0, "INITIAL_CONDITION_FILE Hot_Start.h5\n"},
        {2, ""},
        // Last, since its grid file would be taken for the grid of any other case
        {1, "IMPLICIT_WEIGHTING_FACTOR 1\nMORPH_START_TIME 2 hrs\n"},
    };
    const temp_folder folder;
    folder.write("mound.bid", "1\n1\n17\n");
    for (const auto& c : cases) {
        const program_run result = run_hungry_river(folder, channel_grids()[c.grid], on + c.cards);
        ASSERT_EQ(result.status, 0) << result.console;
        for (const auto& [kind, closes] : {std::pair{"Water", c.water_closes}, {"Sediment", c.sand_closes}}) {
            const std::string label = std::string("Cumulative ") + kind + " Percent Mass Error:";
            const double percent =
                std::abs(std::stod(result.console.substr(result.console.rfind(label) + label.size())));
            EXPECT_TRUE(closes ? percent < 0.05 : percent > 0.15) << c.cards << label << percent;
        }
    }
}

TEST(SedimentRun, AWeirOfMethodOneDoublesOnlyTheWrittenVelocity) {
    std::vector<double> bed_change[3], velocity[3];
    for (const int method : {1, 2}) {
        const temp_folder folder;
        folder.write("weir.bid", "1\n3\n7 22 37\n");
        const std::string cards =
            "TIME_LIST_1 1 0 3 1 hrs\nVEL_OUT_TIMES_LIST 1\nMORPH_OUT_TIMES_LIST 1\n"
            "WEIR_BEGIN\nCELLSTRING weir.bid 1\nORIENTATION EAST\nCREST_ELEVATION -3\nMETHOD " +
            std::to_string(method) + "\nWEIR_END\n";
        ASSERT_NO_FATAL_FAILURE(expect_quiet_end(run_hungry_river(folder, channel_grids().front(), cards)));
        bed_change[method] = read_series(folder.file("case_morph.h5"), "Simulation/Morphology_Change").back();
        velocity[method] = read_series(folder.file("case_vel.h5"), "Simulation/Current_Velocity").back();
    }
    EXPECT_EQ(bed_change[1], bed_change[2]);
    const std::size_t u_beyond_crest = 2 * 22;
    EXPECT_GT(velocity[2][u_beyond_crest], 0.3);
    EXPECT_EQ(velocity[1][u_beyond_crest], 2.0 * velocity[2][u_beyond_crest]);
}

TEST(SedimentRun, TheThroatOfTheInletScoursAndItsShoalsGrow) {
    const temp_folder folder;
    copy_example(folder, "inlet");
    folder.write(
        "inlet.korcards",
        with_cards(
            read_text_file(folder.file("inlet.korcards")),
            "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_SIZE_CLASS_DIAMETERS 3 0.15 0.3 0.8\n"
            "SEDIMENT_SIZE_CLASS_FRACTIONS 3 30 40 30\nDURATION_RUN 12 hrs\nMORPH_OUT_TIMES_LIST 1\n"));
    ASSERT_NO_FATAL_FAILURE(expect_quiet_end(run_kor(folder, "inlet.korcards")));
    const std::vector<double> change =
        read_series(folder.file("inlet_morph.h5"), "Inlet/Morphology_Change").back();

    std::istringstream cells(read_text_file(folder.file("inlet.tel")));
    std::string line;
    std::getline(std::getline(cells, line), line);
    double sea = 0.0, throat = 0.0, bay = 0.0;  // m3
    for (const double dz : change) {
        double number, x, y, width;
        std::getline(cells >> number >> x >> y >> width, line);
        (y < 3150.0 ? sea : y < 4050.0 ? throat : bay) += dz * width * width;
    }
    EXPECT_LT(throat, -1000.0);
    EXPECT_GT(sea, -0.1 * throat);
    EXPECT_GT(bay, -0.1 * throat);
    EXPECT_NEAR(sea + bay, -throat, -0.1 * throat);  // the rest is in the water
}

}  // namespace
}  // namespace kor
