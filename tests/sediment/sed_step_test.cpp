// The sediment step together with the flow: exact solutions, the balance of every class under all settings
// that change its way, avalanching, and failures.
#include <omp.h>

#include <numbers>

#include "control/control.h"
#include "flow/flow_step.h"
#include "sand_run.h"
#include "solvers/solver_def.h"
#include "structures/structures.h"
#include "support/allocations.h"
#include "support/every_grid.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

const std::string exner = "SED_TRAN_FORMULATION EXNER\n";
const std::string clear_water = "SEDIMENT_INFLOW_BC CLEAR_WATER\n";
const std::string fixed_bed = "MORPH_ACCEL_FACTOR 0\n";

double still(double, double) { return 0.0; }

// A river that is 5 m deep and 60 m wide, and flows at 1 m/s
void make_river(int cells) { make_cartesian_grid(3, cells, {.cell_size = 20.0, .uniform = true}); }
constexpr double river_discharge = 300.0;
int river_cell(int row) { return 3 * row - 1; }

TEST(SedimentStep, ClearWaterTakesUpItsLoadOverTheAdaptationLength) {
    make_river(60);
    sand_run run(600.0f,
                 one_size + clear_water + fixed_bed + "ADAPTATION_LENGTH_TOTAL 200\nADVECTION_SCHEME HLPA\n");
    run.start_river(river_discharge);
    run.step(30);
    // The first cell has an upwind face; from there on the deficit decays as exp(-x / L).
    const auto deficit = [](int row) { return 1.0 - sed.Ct(river_cell(row)) / sed.Ctstar(river_cell(row)); };
    EXPECT_NEAR(deficit(1), std::exp(-10.0 / 200.0), 0.05);
    EXPECT_NEAR(deficit(13) / deficit(3), std::exp(-1.0), 0.012);
    EXPECT_FALSE(morph_active);
    EXPECT_EQ(grid.zb(river_cell(1)), -5.0f);
}

TEST(SedimentStep, AFrontOfSandLagsBehindTheWaterAndSpreads) {
    // Without exchange, d(C / beta)/dt + U dC/dx = r K d2C/dx2.
    make_river(100);
    sand_run run(5.0f,
                 one_size + fixed_bed +
                     "ADAPTATION_LENGTH_TOTAL 1e9\nTOTAL_LOAD_CORR_FACTOR_CONSTANT 0.5\n"
                     "SEDIMENT_CONSTANT_MIX_COEFF 30\nSUSP_LOAD_SCALE_FACTOR 0.04\nADVECTION_SCHEME CUBISTA\n"
                     "IMPLICIT_WEIGHTING_FACTOR 1\nSEDIMENT_INFLOW_BC CLEAR_WATER\n");
    run.add_boundary(flow_run::edge::south, "FLUX_BEGIN\nFLUX_VALUE 300 \"m^3/s\"\nFLUX_END");
    run.add_boundary(flow_run::edge::north, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END");
    run.start([](double, double y) { return 7.3e-5 * (2000.0 - y); }, still,
              [](double, double) { return 1.0; });
    for (int i = 1; i <= grid.ncells; ++i)
        sed.Ctk(i, 1) = sed.Ctk1(i, 1) = float(std::exp(-0.5 * std::pow((grid.y(i) - 500.0) / 100.0, 2)));
    run.step(200);
    double mass = 0.0, centre = 0.0, spread = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) mass += sed.Ct(i), centre += sed.Ct(i) * grid.y(i);
    centre /= mass;
    for (int i = 1; i <= grid.ncells; ++i) spread += sed.Ct(i) * std::pow(grid.y(i) - centre, 2) / mass;
    const int middle = river_cell(40);
    EXPECT_NEAR(centre - 500.0, 0.5 * flow.uv(middle) * 1000.0, 5.0);
    EXPECT_NEAR(spread - 100.0 * 100.0, 2.0 * 0.5 * sed.rsk(middle, 1) * 30.0 * 1000.0, 800.0);
}

TEST(SedimentStep, AUniformRiverFedAtCapacityKeepsItsBed) {
    for (const std::string& cards : {one_size, one_size + exner, three_sizes}) {
        constexpr double slope = 0.025 * 0.025 / 8.55;  // at which friction holds the river at its depth
        make_cartesian_grid(3, 30,
                            {.depth = [](double, double y) { return 5.0 - slope * (610.0 - y); },
                             .cell_size = 20.0,
                             .uniform = true});
        sand_run run(600.0f, cards + "MORPH_START_TIME 3 hrs\nBED_COMPOSITION_START_TIME 3 hrs\n");
        run.start_river(river_discharge);
        run.step(17);
        EXPECT_EQ(grid.zb(1), sed.zb0(1));
        run.step(145);
        // In this day the river has carried the sand of a layer 0.1 m thick. The flow is 0.6 % too slow in
        // the first cell, whose capacity feeds the river, and the next rows make up for that.
        for (int i = 1; i <= grid.ncells; ++i)
            ASSERT_NEAR(grid.zb(i), sed.zb0(i), i < river_cell(9) ? 0.02 : 0.001) << cards << i;
        EXPECT_NEAR(sed.Ct(river_cell(15)) / sed.Ctstar(river_cell(15)), 1.0, 1e-3);
    }
}

// Brings what passes this row of a river, by a series or as a rate for each metre
void feed_river(int row, int columns, bool as_rate) {
    const bnd_cellstring_rec& upper = bnd.cellstrings.front();
    double load = 0.0, width = 0.0;  // kg/s, m
    for (int i = columns * (row - 1) + 1; i <= columns * row; ++i) {
        load += flow.flux(side_north, i) * sed.Ct(i);
        width += grid.ds(side_north, i);
    }
    if (as_rate) {
        sed.sed_inflow_bc = inflow_given_rate;
        sed.sed_inflow_transport_rate = float(load / width * sed.sed_density);
        return;
    }
    sed_bnd series;
    series.kind = series_total;
    series.ncells = upper.ncells, series.cells = upper.cells, series.faces = upper.faces;
    series.ntimes = 1, series.times.alloc(1), series.rates.alloc(1, 1);
    series.rates(1, 1) = float(load);
    sed.sedflux_bnd = {series};
    sed.sedbnd_rate.alloc(1, sed.nsed);
}

TEST(SedimentStep, ARiverThatIsBroughtWhatItCarriesKeepsABedThatSlopesAcrossIt) {
    for (const auto& [cards, as_rate] :
         {std::pair{one_size, false}, {one_size, true}, {three_sizes, false}, {three_sizes, true}}) {
        constexpr double slope = 0.025 * 0.025 / 8.55;
        const auto depth = [](double x, double y) { return 5.0 - slope * (610.0 - y) + 0.005 * (x - 100.0); };
        make_cartesian_grid(4, 10, {.depth = depth, .cell_size = 50.0, .uniform = true});
        sand_run run(
            600.0f,
            cards + "MORPH_START_TIME 3 hrs\nBED_COMPOSITION_START_TIME 3 hrs\nMORPH_ACCEL_FACTOR 10\n");
        run.start_river(1000.0);
        run.step(17);
        feed_river(7, 4, as_rate);
        run.step(144);
        for (int i = 1; i <= grid.ncells; ++i) {
            EXPECT_NEAR(grid.zb(i), sed.zb0(i), 0.01) << cards << as_rate << i;
            EXPECT_NEAR(sed.pbk(i, 1, 1), sed.pbk(i, 1, sed.nlay), 0.01) << cards << as_rate << i;
        }
    }
}

// How much further the bed of a river goes up and down than it must to pass its deepest cell, m
double roughness(int rows) {
    const auto bed = [](int row) { return double(grid.zb(river_cell(row))); };
    double way = 0.0, lowest = bed(1);
    for (int row = 2; row <= rows; ++row) {
        way += std::abs(bed(row) - bed(row - 1));
        lowest = std::min(lowest, bed(row));
    }
    return way - (bed(1) + bed(rows) - 2.0 * lowest);
}

TEST(SedimentStep, ATrenchInARiverStaysSmoothWithLongSteps) {
    for (const std::string& cards : {std::string(), std::string("ADAPTATION_LENGTH_TOTAL 100\n"), exner}) {
        const auto depth = [](double, double y) {
            return 5.0 + std::clamp((160.0 - std::abs(y - 400.0)) / 20.0, 0.0, 3.0);
        };
        make_cartesian_grid(3, 40, {.depth = depth, .cell_size = 20.0, .uniform = true});
        sand_run run(600.0f, one_size + cards);
        run.start_river(river_discharge);
        run.step(500);
        EXPECT_LT(roughness(40), 0.25) << cards;
        const auto rise = [](int row) { return grid.zb(river_cell(row)) - sed.zb0(river_cell(row)); };
        EXPECT_GT(rise(15), 0.2f) << cards;   // its upstream side has moved in,
        EXPECT_LT(rise(28), -0.2f) << cards;  // and the other away
    }
}

TEST(SedimentStep, ASortedBedStaysSmoothWhereAStepMovesMoreThanItsMixingLayer) {
    for (const std::string& cards :
         {exner + "MORPH_ACCEL_FACTOR 5\n", clear_water + "MORPH_ACCEL_FACTOR 20\n"}) {
        make_river(20);
        sand_run run(600.0f, three_sizes + cards);
        run.start_river(1.6 * river_discharge);
        run.step(40);
        EXPECT_LT(roughness(20), 0.1) << cards;
    }
}

TEST(SedimentStep, WavesMoveABeachBothWaysButNotItsRock) {
    for (const bool onshore : {true, false})
        for (const double cover : {-1.0, 0.005}) {
            make_cartesian_grid(3, 24,
                                {.depth = [](double, double y) { return 2.0 - y / 100.0; }, .uniform = true});
            sand_run run(300.0f,
                         one_size +
                             "CONSTANT_WAVE_HEIGHT 1\nCONSTANT_WAVE_PERIOD 8\nCONSTANT_WAVE_DIRECTION 90\n"
                             "WAVE_INDUCED_SED_TRANS ON\n" +
                             (onshore ? "OFF" : "ON") + "SHORE_SED_TRANS_SCALE_FACTOR 0\n");
            run.add_boundary(flow_run::edge::south, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END");
            run.start(still);
            run.lay_hard_bottom([&](double, double) { return cover; });
            run.step_and_count(300);
            SCOPED_TRACE(testing::Message() << "onshore " << onshore << ", cover " << cover);
            const float at_shore = grid.zb(river_cell(19)) - sed.zb0(river_cell(19));
            EXPECT_GT(onshore ? at_shore : -at_shore, 0.003f);
            EXPECT_LT(roughness(24), 0.05);
            EXPECT_NEAR(run.imbalance(1), 0.0, 0.01);
        }
}

TEST(SedimentStep, ClearWaterCoarsensAMixedBed) {
    const auto scour = [](const std::string& cards) {
        make_river(10);
        sand_run run(600.0f, three_sizes + clear_water + cards);
        run.start_river(river_discharge);
        run.step(100);
        return std::array{sed.zb0(2) - grid.zb(2), sed.d50(2), sed.pbk(2, 1, 1), sed.pbk(2, 3, 1)};
    };
    const auto [depth, d50, fine, coarse] = scour("");
    const auto [unsorted_depth, unsorted_d50, unsorted_fine, unsorted_coarse] =
        scour("CALC_BED_COMPOSITION OFF\n");
    EXPECT_FLOAT_EQ(unsorted_fine, 0.3f);
    EXPECT_FLOAT_EQ(unsorted_coarse, 0.3f);
    EXPECT_LT(fine, 0.1f);
    EXPECT_GT(coarse, 0.6f);
    EXPECT_GT(d50, 1.5f * unsorted_d50);
    EXPECT_LT(depth, 0.6f * unsorted_depth);  // the coarse grains protect the bed
}

TEST(SedimentStep, AccelerationAndShortStepsGiveTheSameBed) {
    // With so little load a step changes the bed by a tenth of the last digit of its elevation.
    const auto scour = [](float dt, const std::string& cards) {
        make_river(5);
        sand_run run(dt, one_size + clear_water +
                             "SUSP_LOAD_SCALE_FACTOR 0.001\nBED_LOAD_SCALE_FACTOR 0.001\n" + cards);
        run.start_river(river_discharge);
        run.step(150);
        const float before = grid.zb(2);
        run.step(400);
        return before - grid.zb(2);
    };
    EXPECT_NEAR(scour(2.0f, "MORPH_ACCEL_FACTOR 20\n") / scour(2.0f, ""), 20.0, 2.0);
}

TEST(SedimentStep, CellsOfHalfTheWidthGetTheSameBed) {
    // The bed of a river slopes across it, and so does the load that reaches the small cells.
    constexpr int columns = 12, rows = 48;  // of small cells
    constexpr double width = 20.0;
    const auto depth = [](double x, double y) { return 4.0 + x / 160.0 + 7e-5 * y; };
    for (const std::string& cards : {one_size, one_size + exner}) {
        std::vector<float> bed;
        for (const bool halved : {false, true}) {
            if (halved)
                make_telescoping_grid(columns / 2, rows / 2,
                                      {.depth = depth, .cell_size = 2 * width, .uniform = true});
            else
                make_cartesian_grid(columns, rows, {.depth = depth, .cell_size = width, .uniform = true});
            sand_run run(600.0f, cards);
            run.start_river(1200.0);
            run.step(300);
            if (!halved) bed.assign(grid.zb.begin(), grid.zb.begin() + grid.ncells);
            if (!halved) continue;
            for (int i = 1; i <= grid.ncells; ++i)
                if (grid.cell_dx(i) < 1.5 * width)
                    EXPECT_NEAR(
                        grid.zb(i),
                        bed[std::size_t(grid.yrel(i) / width) * columns + std::size_t(grid.xrel(i) / width)],
                        0.01)
                        << cards << " " << i;
        }
    }
}

TEST(SedimentStep, ARunThatGoesOnFindsTheSlopeOfTheLoadAtOnce) {
    make_irregular_mesh(6, 20, 1,
                        {.depth = [](double x, double) { return 3.0 + x / 40.0; }, .cell_size = 20.0});
    sand_run run(300.0f, one_size + exner);
    run.start_river(600.0);
    run.step(40);
    const cell_array<float> change = sed.dzb;
    for (array2<float>* slope : {&sed.dCtkx, &sed.dCtky}) slope->fill(0.0f);  // a saved state has none
    sed.steps_made = 0, sed.btk_read = true;
    run.step(1);
    float largest = 0.0f, difference = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i) {
        largest = std::max(largest, std::abs(change(i)));
        difference = std::max(difference, std::abs(sed.dzb(i) - change(i)));
    }
    EXPECT_LT(difference, 0.02f * largest);
}

TEST(SedimentStep, ATrenchFillsAlikeAmongTriangles) {
    // Nothing changes across the river, also beside its walls.
    constexpr int rows = 24;
    constexpr double width = 20.0;
    const auto depth = [](double, double y) { return 3.0 + std::exp(-std::pow((y - 240.0) / 70.0, 2)); };
    const auto fill_trench = [] {
        sand_run run(600.0f, one_size + exner);
        run.start_river(220.0);
        run.step(60);
        std::vector<double> deposit;
        for (int i = 1; i <= grid.ncells; ++i) deposit.push_back(grid.zb(i) - sed.zb0(i));
        return deposit;
    };
    make_cartesian_grid(4, rows, {.depth = depth, .cell_size = width, .uniform = true});
    const std::vector<double> in_squares = fill_trench();
    for (const unsigned seed : {1u, 2u, 3u}) {
        make_irregular_mesh(4, rows, seed, {.depth = depth, .cell_size = width});
        const std::vector<double> in_triangles = fill_trench();
        for (int i = 1; i <= grid.ncells; ++i) {
            const double place = grid.yrel(i) / width - 0.5;
            const int row = int(place);
            if (row < 3 || row > rows - 5) continue;  // beside the boundaries
            const double expected = std::lerp(in_squares[4 * row], in_squares[4 * (row + 1)], place - row);
            EXPECT_NEAR(in_triangles[i - 1], expected, 0.033) << "mesh " << seed << ", cell " << i;
        }
    }
}

// ---- The balance

struct balance_case {
    const char* name;
    std::string cards;
    double tolerance;
    double cover = -1.0;   // of a hard bottom, m
    bool goes_on = false;  // as if from a saved state, again and again
};

void expect_balance(const sand_run& run, const balance_case& c) {
    for (int k = 1; k <= sed.nsed; ++k)
        EXPECT_NEAR(run.imbalance(k), 0.0, c.tolerance) << c.name << ", class " << k;
    for (const int i : sed.hardbottom_cells)
        if (!sed.fixed_bed(i)) ASSERT_GE(grid.zb(i), sed.hardbottom_elev(i)) << c.name;
}

const std::string three_levels = "IMPLICIT_WEIGHTING_FACTOR 0.7\n";
const std::string waves =
    "CONSTANT_WAVE_HEIGHT 0.8\nCONSTANT_WAVE_PERIOD 7\nCONSTANT_WAVE_DIRECTION 70\nWAVE_INDUCED_SED_TRANS "
    "ON\n";

using SedimentBalance = every_grid_test;

TEST_P(SedimentBalance, InARiverOverATrench) {
    const balance_case cases[] = {
        {"NET", one_size, 0.003},
        {"EXNER", one_size + exner, 0.003},
        {"long adaptation", one_size + "ADAPTATION_LENGTH_TOTAL 500\n", 0.003},
        {"three levels", one_size + three_levels, 0.003},
        {"EXNER, three levels", one_size + exner + three_levels, 0.003},
        {"HLPA", one_size + "ADVECTION_SCHEME HLPA\nADAPTATION_LENGTH_TOTAL 100\n", 0.003},
        {"HOAB", one_size + "ADVECTION_SCHEME HOAB\nADAPTATION_LENGTH_TOTAL 100\n", 0.003},
        {"slopes", one_size + "BEDSLOPE_CAPACITY_FORMULATION BAILARD\nSLOPE_COEFFICIENT 2\n", 0.003},
        {"waves", one_size + waves, 0.003},
        {"sorted", three_sizes + "BEDSLOPE_CAPACITY_FORMULATION DEY\n", 0.02},
        {"sorted, EXNER", three_sizes + exner, 0.02},
        {"sorted, waves", three_sizes + waves, 0.02},
        {"sorted, deposits thicker than the mixing layer", three_sizes + "MORPH_ACCEL_FACTOR 40\n", 1e-4},
        {"hard", one_size, 0.01, 0.01},
        {"hard, EXNER", one_size + exner, 0.01, 0.01},
        {"hard, clear water", one_size + clear_water, 0.01, 0.01},
        {"hard, clear water, EXNER", one_size + clear_water + exner, 0.01, 0.01},
        {"hard, waves", one_size + waves, 0.01, 0.01},
        {"hard, sorted", three_sizes + clear_water, 0.02, 0.01},
        {"hard, sorted, EXNER", three_sizes + clear_water + exner, 0.02, 0.01},
    };
    for (const balance_case& c : cases) {
        const auto depth = [](double, double y) {
            return 5.0 + 2.0 * std::exp(-std::pow((y - 110.0) / 40.0, 2));
        };
        make_grid(6, 18, {.depth = depth, .cell_size = 20.0});
        sand_run run(300.0f, c.cards);
        run.start_river(500.0);
        if (c.cover >= 0.0) run.lay_hard_bottom([&](double, double) { return c.cover; });
        run.step_and_count(30);
        expect_balance(run, c);
    }
}

TEST_P(SedimentBalance, OfAHeapOnRockWhoseLayersHoldOtherGrains) {
    const struct {
        balance_case balance;
        float dt;
        int steps;
    } cases[] = {
        {{"short steps", clear_water, 1e-4}, 60.0f, 300},
        {{"long steps", clear_water, 1e-4}, 1800.0f, 20},
        {{"accelerated", clear_water + "MORPH_ACCEL_FACTOR 10\n", 1e-4}, 300.0f, 20},
        {{"fed with other grains", "", 1e-4}, 300.0f, 60},
        {{"fed, EXNER", exner, 1e-4}, 300.0f, 60},
        {{"waves", waves, 1e-4}, 300.0f, 60},
        {{"from saved states", clear_water, 1e-4, -1.0, true}, 300.0f, 60},
    };
    for (const auto& c : cases) {
        const auto heap = [](double, double y) { return std::abs(y - 150.0) < 50.0 ? 0.1 : 0.0; };
        make_grid(6, 18, {.depth = [&](double x, double y) { return 5.0 - heap(x, y); }, .cell_size = 20.0});
        sand_run run(c.dt, three_sizes + c.balance.cards);
        run.start_river(500.0);
        run.lay_hard_bottom(heap);
        run.fill_bed([&](int i) -> std::array<float, 3> {
            if (grid.zb(i) > -4.95f) return {0.6f, 0.3f, 0.1f};
            return {0.0f, 0.3f, 0.7f};
        });
        for (int step = 1; step <= c.steps; ++step) {
            if (c.balance.goes_on && step > 1) sed.steps_made = 0, sed.btk_read = true;
            run.step_and_count(1);
        }
        expect_balance(run, c.balance);
    }
}

TEST_P(SedimentBalance, OnFlatsThatFallDry) {
    const std::string stirring =
        "CONSTANT_WAVE_HEIGHT 0.3\nCONSTANT_WAVE_PERIOD 4\nCONSTANT_WAVE_DIRECTION 90\n";
    const balance_case cases[] = {
        {"NET", one_size + stirring, 0.003},
        {"NET from saved states", one_size + stirring, 0.003, -1.0, true},
        {"EXNER", one_size + stirring + exner, 0.003},
        {"three levels", one_size + stirring + three_levels, 0.003},
        {"sorted", three_sizes + stirring + "WAVE_INDUCED_SED_TRANS ON\n", 0.02},
    };
    for (const balance_case& c : cases) {
        make_grid(6, 12, {.depth = [](double, double y) { return 2.0 - y / 800.0; }, .cell_size = 200.0});
        sand_run run(600.0f, c.cards);
        run.add_boundary(flow_run::edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS TIDAL\nWSE_END\nTIDAL_CONSTITUENTS_BEGIN\n"
                         "CONSTITUENT M2 1.0 90\nTIDAL_CONSTITUENTS_END");
        timing.duration_ramp = 2.0f;
        run.start(still);
        long fewest_wet = grid.ncells, most_wet = 0;
        for (int step = 1; step <= 70; ++step) {
            if (c.goes_on && step > 1) sed.steps_made = 0, sed.btk_read = true;
            run.step_and_count(1);
            const long wet = std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 1);
            fewest_wet = std::min(fewest_wet, wet), most_wet = std::max(most_wet, wet);
        }
        EXPECT_GT(most_wet - fewest_wet, grid.ncells / 4);
        expect_balance(run, c);
    }
}

INSTANTIATE_TEST_SUITE_P(, SedimentBalance, every_grid_kind(), grid_kind_name);

TEST(SedimentStep, ACloudWithSharpEdgesKeepsItsSandAmongTriangles) {
    for (const unsigned seed : {1u, 2u, 3u}) {
        make_irregular_mesh(6, 60, seed, {.cell_size = 20.0});
        sand_run run(30.0f, one_size + fixed_bed + clear_water + "ADAPTATION_LENGTH_TOTAL 1e9\n");
        run.start_river(600.0);
        run.step(60);
        for (int i = 1; i <= grid.ncells; ++i)
            sed.Ctk(i, 1) = sed.Ctk1(i, 1) = std::abs(grid.y(i) - 200.0) < 60.0 ? 1.0f : 0.0f;
        const auto sand_in_water = [] {
            double sum = 0.0;
            for (int i = 1; i <= grid.ncells; ++i)
                sum += double(grid.areap(i)) * flow.h(i) * sed.Ctk(i, 1) / sed.btk(i, 1);
            return sum;
        };
        const double before = sand_in_water();
        run.step(5);
        EXPECT_NEAR(sand_in_water(), before, 1e-4 * before) << seed;
    }
}

TEST(SedimentStep, ASortedBedKeepsItsSandHoweverFewTheIterations) {
    // The exchange is so fast that fractions and concentrations follow one another closely.
    make_river(20);
    const balance_case c = {
        "few iterations",
        three_sizes + clear_water + "ADAPTATION_LENGTH_TOTAL 1\nSEDIMENT_MAX_ITERATIONS 5\n", 1e-4};
    sand_run run(600.0f, c.cards);
    run.start_river(river_discharge);
    run.step_and_count(40);
    expect_balance(run, c);
}

TEST(SedimentStep, GatesAndWeirsNeitherHoldNorGiveSand) {
    const std::string weir = "WEIR_BEGIN\nORIENTATION NORTH\nCREST_ELEVATION -1.5\n",
                      gate = "TIDE_GATE_BEGIN\nORIENTATION NORTH\nBOTTOM_ELEVATION -2\nOPEN_REGULAR 0 9 10\n";
    const struct {
        balance_case balance;
        std::string structure;
    } cases[] = {
        {{"weir", one_size, 1e-4}, weir},
        {{"weir, EXNER", one_size + exner, 1e-4}, weir},
        {{"weir, sorted", three_sizes, 0.003}, weir},
        {{"weir, waves", one_size + waves, 1e-4}, weir},
        {{"gate, slopes", one_size + "SLOPE_COEFFICIENT 2\n", 1e-4}, gate},
        {{"gate, EXNER, sorted", three_sizes + exner, 0.003}, gate},
        {{"gate over deep rock", one_size, 1e-4, 10.0}, gate},
        {{"gate over deep rock, EXNER", one_size + exner, 1e-4, 10.0}, gate},
        {{"weir between bare rock, EXNER", one_size + exner, 0.003, 0.0}, weir},
        {{"gate under a thin cover, EXNER, sorted", three_sizes + exner, 0.003, 0.01}, gate},
    };
    const temp_folder folder;
    const std::string cells = folder.write("cells.bid", "1\n3\n16 17 18\n");
    for (const auto& c : cases) {
        make_cartesian_grid(
            3, 11,
            {.depth = [](double, double y) { return 3.0 + y / 200.0; }, .cell_size = 20.0, .uniform = true});
        sand_run run(60.0f, c.balance.cards);
        take_cards(struct_cards, c.structure + "CELLSTRING '" + cells + "' 1\n" +
                                     c.structure.substr(0, c.structure.find("_BEGIN")) + "_END\n");
        run.start_river(100.0);
        if (c.balance.cover >= 0.0) run.lay_hard_bottom([&](double, double) { return c.balance.cover; });
        run.step_and_count(100);
        expect_balance(run, c.balance);
        for (const int i : {16, 17, 18}) EXPECT_EQ(grid.zb(i), sed.zb0(i));
    }
}

TEST(SedimentStep, KeepsItsMassWhenTheWaterCrossesHundredsOfCellsInAStep) {
    make_river(100);
    const balance_case c = {"long steps", one_size + "ADAPTATION_LENGTH_TOTAL 5000\n", 0.003};
    sand_run run(4800.0f, c.cards);
    run.start_river(river_discharge);
    run.step_and_count(12);
    expect_balance(run, c);
}

TEST(SedimentStep, ALongBareFloorGivesNoSand) {
    // Clear water runs over 3 km of rock, and meets sand in the last cells.
    for (const std::string& cards : {one_size, one_size + exner, three_sizes}) {
        make_river(160);
        sand_run run(600.0f, cards + clear_water);
        run.start_river(river_discharge);
        run.lay_hard_bottom([](double, double y) { return y < 3000.0 ? 0.001 : -1.0; });
        run.step_and_count(80);  // the coarsest grains of the cover travel at 10 cm/s
        expect_balance(run, {cards.c_str(), "", 0.01});
        EXPECT_LT(sed.Ct(river_cell(100)), 1e-3f * sed.Ct(river_cell(160))) << cards;
    }
}

TEST(SedimentStep, RockGivesBackOnlyTheSandThatHasSettledOnIt) {
    // What settles in a step is too little to show in the bed, and the tide takes it away again.
    for (const std::string& cards : {one_size, one_size + exner}) {
        make_cartesian_grid(
            3, 30, {.depth = [](double, double) { return 4.0; }, .cell_size = 100.0, .uniform = true});
        sand_run run(300.0f,
                     cards + "CONSTANT_WAVE_HEIGHT 1\nCONSTANT_WAVE_PERIOD 5\nCONSTANT_WAVE_DIRECTION 90\n");
        run.add_boundary(flow_run::edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS TIDAL\nWSE_END\nTIDAL_CONSTITUENTS_BEGIN\n"
                         "CONSTITUENT M2 1.0 90\nTIDAL_CONSTITUENTS_END");
        timing.duration_ramp = 2.0f;
        run.start(still);
        run.lay_hard_bottom([](double, double y) { return std::fmod(y, 600.0) < 300.0 ? 0.0 : 5.0; });
        run.step_and_count(450);
        expect_balance(run, {cards.c_str(), "", 5e-4});
    }
}

TEST(SedimentStep, ACulvertCarriesSand) {
    for (const std::string& cards : {one_size, one_size + exner}) {
        // A dam closes the river but for the culvert.
        make_cartesian_grid(
            3, 11,
            {.depth = [](double, double y) { return std::abs(y - 110.0) < 15.0 ? -3.0 : 2.0; },
             .cell_size = 20.0,
             .uniform = true});
        sand_run run(30.0f, cards);
        take_cards(struct_cards,
                   "CULVERT_BEGIN\nCELLS 14 20\nBOTTOM_ELEVATION -1.8\nWIDTH 20\nHEIGHT 1.5\n"
                   "LENGTH 30\nCULVERT_END\n");
        run.start_river(60.0);
        run.step_and_count(100);
        EXPECT_GT(struct_culvert_flows()[0].discharge * sed.Ct(14), 0.1f);
        expect_balance(run, {cards.c_str(), "", 0.003});
    }
}

TEST(SedimentStep, NoSandDiffusesThroughACrest) {
    // Still water over a drowned weir in the third of five rows; only the first row holds sand at the start.
    make_cartesian_grid(3, 5, {.cell_size = 20.0, .uniform = true});
    const temp_folder folder;
    sand_run run(30.0f, one_size + "SEDIMENT_CONSTANT_MIX_COEFF 10\nADAPTATION_LENGTH_TOTAL 1000\n");
    take_cards(struct_cards, "WEIR_BEGIN\nCELLSTRING '" + folder.write("weir.bid", "1\n3\n7\n8\n9\n") +
                                 "' 1\nORIENTATION NORTH\nCREST_ELEVATION -1\nWEIR_END\n");
    run.start([](double, double) { return 0.0; });
    for (int i = 1; i <= 3; ++i) sed.Ctk(i, 1) = sed.Ctk1(i, 1) = 1.0f;
    run.step(20);
    ASSERT_EQ(flow.iwet(8), 1);
    EXPECT_GT(sed.Ct(5), 0.01f);
    EXPECT_LT(sed.Ct(11), 1e-5f * sed.Ct(5));
}

TEST(SedimentStep, ARepeatedFlowStepLosesNoSand) {
    make_river(10);
    const balance_case c = {"repeated", three_sizes + clear_water + three_levels, 0.003};
    sand_run run(300.0f, c.cards);
    run.start_river(river_discharge);
    run.step_and_count(20);
    flow.u(5) = NAN;  // the next try fails
    run.step_and_count(1);
    EXPECT_LT(timing.dt, 300.0f);
    run.step_and_count(20);
    expect_balance(run, c);
}

// ---- Avalanching

using Avalanching = every_grid_test;

double bed_volume() {
    double volume = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) volume += (double(grid.zb(i)) + 10.0) * grid.areap(i);
    return volume;
}

double steepest_face_degrees() {
    double slope = 0.0;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            slope = std::max(slope, double(grid.zb(i) - grid.zb(grid.cell2cell(k, i))) / grid.dn(k, i));
    return std::atan(slope) * 180.0 / std::numbers::pi;
}

test_grid_options heap(double height) {
    return {.depth = [=](double x,
                         double y) { return std::hypot(x - 6.0, y - 6.0) < 2.5 ? 10.0 - height : 10.0; },
            .cell_size = 1.0};
}

TEST_P(Avalanching, AHeapComesToRestAtTheAngleOfRepose) {
    make_grid(18, 18, heap(5.0));
    sand_run run(10.0f, one_size + "REPOSE_ANGLE 30\n");
    run.start(still);
    const double volume = bed_volume();
    EXPECT_GT(steepest_face_degrees(), 65.0);
    run.step(10);
    EXPECT_NEAR(steepest_face_degrees(), 30.0, 1.0);
    EXPECT_NEAR(bed_volume(), volume, 1e-5 * volume);
}

INSTANTIATE_TEST_SUITE_P(, Avalanching, every_grid_kind(), grid_kind_name);

TEST(AvalanchingLimits, RockStandsAndADryBankMakesNoWater) {
    make_cartesian_grid(18, 18, heap(11.0));
    sand_run run(10.0f, one_size + "REPOSE_ANGLE 30\n");
    run.start(still);
    run.lay_hard_bottom([](double x, double) { return x < 6.0 ? 0.5 : -1.0; });
    const double volume = bed_volume();
    const cell_array<float> p = flow.p;
    const cell_array<int> iwet = flow.iwet;
    flow_time_advance();
    sed_imp();
    int slid = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        const float dz = grid.zb(i) - sed.zb0(i);
        EXPECT_GE(grid.zb(i), sed.hardbottom_elev(i));
        EXPECT_NEAR(flow.p(i) - p(i), iwet(i) == 0 ? gravity * dz : 0.0f, 1e-3f);
        slid += iwet(i) == 0 && dz < -1.0f;
    }
    EXPECT_GT(slid, 2);
    EXPECT_NEAR(bed_volume(), volume, 1e-5 * volume);
}

TEST(AvalanchingLimits, SandThatSlidesOntoRockKeepsItsGrains) {
    make_cartesian_grid(12, 12, heap(2.0));
    sand_run run(60.0f, three_sizes + "REPOSE_ANGLE 30\nCONSTANT_WAVE_HEIGHT 2\nCONSTANT_WAVE_PERIOD 9\n");
    run.start(still);
    run.lay_hard_bottom([](double x, double y) { return std::hypot(x - 6.0, y - 6.0) < 2.5 ? 2.0 : 0.0; });
    run.fill_bed([](int i) -> std::array<float, 3> {
        if (grid.zb(i) > -9.0f) return {0.6f, 0.3f, 0.1f};
        return {0.0f, 0.3f, 0.7f};
    });
    run.step_and_count(10);
    expect_balance(run, {"heap", "", 1e-4});
}

// ---- The step among the others

TEST(SedimentStep, SlopesFollowTheBed) {
    make_river(10);
    sand_run run(600.0f, one_size + clear_water);
    run.start_river(river_discharge);
    run.step(30);
    const int i = river_cell(2) - 1;  // beside a wall
    EXPECT_GT(grid.dzby(i), 0.005f);
    EXPECT_NEAR(grid.dzby(i), (grid.zb(i + 3) - grid.zb(i - 3)) / 40.0f, 1e-6f);
    EXPECT_NEAR(grid.dzbx(i), 0.0f, 1e-5f);
    EXPECT_NEAR(grid.zbk(side_north, i), 0.5f * (grid.zb(i) + grid.zb(i + 3)), 1e-5f);
}

TEST(SedimentStep, KeepsTheStatusOfTheFlowAndStopsWhenItDiverges) {
    make_river(5);
    sand_run run(600.0f, one_size);
    run.start_river(river_discharge);
    run.step(8);
    solver.solver_status = status_reduce_next_step;
    sed_imp();
    EXPECT_EQ(solver.solver_status, status_reduce_next_step);
    for (const float bad : {1e9f, NAN}) {
        sed.Ctk1(4, 1) = bad;
        EXPECT_NE(fatal_message(sed_imp).find("Model is divergent"), std::string::npos) << bad;
    }
}

TEST(SedimentStep, GivesTheSameBedWithAnyNumberOfThreadsAndAllocatesNoArrays) {
    const int threads_before = omp_get_max_threads();
    std::vector<float> beds[2];
    for (const int threads : {1, 3}) {
        make_telescoping_grid(18, 24, {.cell_size = 20.0});
        sand_run run(300.0f, three_sizes + clear_water + "USE_AVALANCHING ON\n");
        run.start_river(1500.0);
        run.lay_hard_bottom([](double x, double) { return x < 100.0 ? 0.001 : -1.0; });
        omp_set_num_threads(threads);
        run.step(5);
        large_allocations = 0;
        run.step(2);
        EXPECT_EQ(large_allocations.load(), 0u);
        beds[threads / 2].assign(grid.zb.begin(), grid.zb.end());
    }
    omp_set_num_threads(threads_before);
    EXPECT_EQ(beds[0], beds[1]);
}

}  // namespace
}  // namespace kor
