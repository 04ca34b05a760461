// Salt in moving water: it goes with the current, is kept, and stays within its range.
#include "flow/flow.h"
#include "salinity/salinity.h"
#include "state/fric_state.h"
#include "state/sal_state.h"
#include "state/wind_state.h"
#include "support/every_grid.h"
#include "support/fatal_message.h"
#include "support/flow_run.h"
#include "support/take_cards.h"

namespace kor {
namespace {

using edge = flow_run::edge;
const std::string still_sea = "WSE_BEGIN\nWSE_VALUE 0\nWSE_END";

double salt() {
    double sum = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) sum += double(salinity.sal(i)) * flow.h(i) * grid.areap(i);
    return sum;
}

void add_salinity_boundary(flow_run& run, edge where, const std::string& value) {
    take_cards(sal_cards, "CALC_SALINITY ON\nSALINITY_BOUNDARY_BEGIN\n" + run.string_card(where) + "\n" +
                              value + "\nSALINITY_BOUNDARY_END\n");
}

class Salinity : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(On, Salinity, every_grid_kind(), grid_kind_name);

// 0.5 m/s in a channel 60 m wide and 5 m deep, for 600 s
TEST_P(Salinity, AFrontMovesWithTheCurrent) {
    for (const auto& [scheme, weight] :
         {std::pair{adv_scheme_exponential, 0.0f}, {adv_scheme_hlpa, 0.0f}, {adv_scheme_gamma, 1.0f}}) {
        make_grid(6, 60, {.uniform = true});
        flow_run run(10.0f);
        timing.adv_scheme = scheme;
        timing.implicit_weight = weight;
        fric.wall_friction = false;
        run.add_boundary(edge::south, "FLUX_BEGIN\nFLUX_VALUE 150 'm^3/s'\nFLUX_END");
        run.add_boundary(edge::north, still_sea);
        add_salinity_boundary(run, edge::south, "SALINITY_VALUE 30");
        take_cards(sal_cards, "INITIAL_SALINITY 10\n");
        run.start([](double, double) { return 0.0; });
        salinity.calc_salinity = false;
        run.step(150);  // until the current is steady
        salinity.calc_salinity = true;

        const double before = salt();
        for (int step = 0; step < 60; ++step) {
            run.step();
            const auto [low, high] =
                std::minmax_element(salinity.sal.begin(), salinity.sal.begin() + grid.ncells);
            ASSERT_TRUE(*low >= 10.0f && *high <= 30.0f) << *low << " " << *high;
        }
        // Three levels take the jump at the inflow half a step late, and overshoot it: the clip costs salt.
        const double came_in = 20.0 * 150.0 * (600.0 - 5.0 * weight);
        EXPECT_NEAR(salt() - before, came_in, (three_level() ? 0.02 : 0.002) * came_in) << scheme;
        double area_behind_front = 0.0;
        for (int i = 1; i <= grid.ncells; ++i)
            area_behind_front += salinity.sal(i) > 20.0f ? grid.areap(i) : 0.0f;
        EXPECT_NEAR(area_behind_front / 60.0, 300.0, 10.01) << scheme;
    }
}

TEST(SalinityAmongTriangles, ACloudWithSharpEdgesIsKeptByEveryScheme) {
    for (const int scheme : {adv_scheme_exponential, adv_scheme_hlpa, adv_scheme_gamma, adv_scheme_hoab}) {
        make_irregular_mesh(6, 60, 1, {.cell_size = 20.0});
        flow_run run(30.0f);
        run.add_boundary(edge::south, "FLUX_BEGIN\nFLUX_VALUE 600 'm^3/s'\nFLUX_END");
        run.add_boundary(edge::north, still_sea);
        run.start([](double, double) { return 0.0; });
        run.step(60);
        take_cards(sal_cards, "CALC_SALINITY ON\n");
        sal_init();
        timing.adv_scheme = scheme;
        for (int i = 1; i <= grid.ncells; ++i)
            salinity.sal(i) = std::abs(grid.y(i) - 200.0) < 60.0 ? 35.0f : 0.0f;
        sal_start_from_field();
        const double before = salt();
        run.step(5);
        EXPECT_NEAR(salt(), before, 2e-4 * before) << scheme;
    }
}

TEST_P(Salinity, StaysUniformOnADryingBeach) {
    for (const float weight : {0.0f, 1.0f}) {
        make_grid(6, 18, {.depth = [](double, double y) { return 3.0 - 0.003 * y; }, .cell_size = 100.0});
        flow_run run(600.0f);
        timing.implicit_weight = weight;
        timing.duration_ramp = 2.0f;
        run.add_boundary(edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n"
                         "HARMONIC_BEGIN\nHARMONIC 30 1 0\nHARMONIC_END");
        add_salinity_boundary(run, edge::south, "SALINITY_VALUE 35");
        run.start([](double, double) { return 0.0; });
        // Land that the tide never reaches widens the range, so that the clip cannot hide an error.
        for (int i = 1; i <= grid.ncells; ++i)
            if (grid.zb(i) > 1.5f) salinity.sal(i) = float(70 * (i % 2));
        sal_start_from_field();

        int fewest_wet = grid.ncells, most_wet = 0;
        for (int step = 0; step < 80; ++step) {
            run.step();
            const int wet = int(std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 1));
            fewest_wet = std::min(fewest_wet, wet), most_wet = std::max(most_wet, wet);
            for (int i = 1; i <= grid.ncells; ++i)
                if (grid.zb(i) <= 1.5f) ASSERT_NEAR(salinity.sal(i), 35.0, 1e-4) << step << " " << weight;
        }
        EXPECT_GT(most_wet - fewest_wet, 20);
    }
}

// In a whole basin, and in a pond that a bank cuts off from the sea
TEST_P(Salinity, RainDilutesAndEvaporationConcentrates) {
    for (const float weight : {0.0f, 1.0f})
        for (const bool rain : {true, false})
            for (const bool cut_off : {false, true}) {
                const auto depth = [=](double, double y) {
                    return cut_off && y > 200.0 && y < 400.0 ? -2.0 : 2.0;
                };
                make_grid(6, 8, {.depth = depth, .cell_size = 100.0});
                flow_run run(600.0f);
                timing.implicit_weight = weight;
                if (cut_off) run.add_boundary(edge::south, still_sea);
                take_cards(sal_cards, "CALC_SALINITY ON\n");
                run.start([](double, double) { return 0.0; });
                wind.rainevap_on = true;
                (rain ? wind.rain_rate : wind.evap_rate) = 0.05f;
                run.step(60);
                const int i = grid.ncells;
                EXPECT_EQ(flow.iwet(i), !cut_off);
                EXPECT_NEAR(flow.h(i), rain ? 2.5 : 1.5, 0.01);
                EXPECT_NEAR(salinity.sal(i), 35.0 * 2.0 / flow.h(i), 0.03) << weight << rain << cut_off;
            }
}

// Evaporation draws the sea into a bay, where the eddies carry its salt across many cells in a step.
TEST_P(Salinity, KeepsWhatComesInHoweverFarItSpreadsInAStep) {
    make_grid(4, 40, {.depth = [](double, double) { return 2.0; }, .cell_size = 20.0});
    flow_run run(600.0f);
    take_cards(flow_cards, "TURBULENCE_MODEL CONSTANT\nEDDY_VISCOSITY_CONSTANT 20\n");
    run.add_boundary(edge::south, still_sea);
    add_salinity_boundary(run, edge::south, "SALINITY_VALUE 35");
    run.start([](double, double) { return 0.0; });
    wind.rainevap_on = true;
    wind.evap_rate = 0.01f;
    run.step(6);
    const double before = salt();
    run.step(120);
    double area = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) area += grid.areap(i);
    const double came_in = 35.0 * 20.0 * 0.01 * area;
    EXPECT_NEAR(salt() - before, came_in, 2e-3 * came_in);
}

// Low land behind a dike is a part of the water with its film alone.
TEST_P(Salinity, NoSaltGathersInAFilmThatEvaporationLeaves) {
    make_grid(6, 8,
              {.depth = [](double, double y) { return y < 200.0   ? 2.0
                                                      : y < 400.0 ? -2.0
                                                                  : 0.5; },
               .cell_size = 100.0});
    flow_run run(3600.0f);
    flow.water_ponding = true;
    run.add_boundary(edge::south, still_sea);
    take_cards(sal_cards, "CALC_SALINITY ON\n");
    run.start([](double, double y) { return y < 400.0 ? 0.0 : -0.6; });
    wind.rainevap_on = true;
    wind.evap_rate = 0.001f;
    int wet_films = 0;
    for (int step = 0; step < 50; ++step) {
        run.step();
        wet_films += flow.iwet(grid.ncells);
    }
    EXPECT_GT(wet_films, 40);
    EXPECT_NEAR(salinity.sal(grid.ncells), 35.0, 0.1);
}

TEST(SalinityBoundary, FollowsItsCurveFromTheStartValueThroughTheRamp) {
    make_cartesian_grid(3, 6, {.uniform = true});
    const temp_folder folder;
    flow_run run(900.0f);
    timing.duration_ramp = 1.0f;
    run.add_boundary(edge::south, still_sea);
    add_salinity_boundary(
        run, edge::south,
        "SALINITY_CURVE '" + folder.write("salt.xys", "XYS 1 3 salt\n0 10\n2 30\n3 0\n") + "'");
    take_cards(sal_cards, "INITIAL_SALINITY 5\n");
    run.start([](double, double) { return 0.0; });
    const int dummy = grid.cell2cell(side_south, 1);
    run.step(2);
    EXPECT_NEAR(salinity.sal(dummy), 0.5 * 15.0 + 0.5 * 5.0, 1e-4);
    run.step(8);
    EXPECT_NEAR(salinity.sal(dummy), 15.0, 1e-4);
    EXPECT_NEAR(salinity.sal(1), 5.0, 1e-3);  // still water takes nothing from the boundary
}

TEST(SalinityCards, BadInputStopsTheRunAndNamesItsLine) {
    const temp_folder folder;
    const std::string curve =
        "SALINITY_CURVE '" + folder.write("salt.xys", "XYS 1 2 salt\n0 10\n2 -1\n") + "'\n";
    const std::string begin = "SALINITY_BOUNDARY_BEGIN\n", end = "SALINITY_BOUNDARY_END\n",
                      value = "SALINITY_VALUE 1\n";
    const std::string south =
        "CELLSTRING '" + folder.write("ends.bid", "2\n3\n1 2 3\n3\n16 17 18\n") + "' 1\n";
    const std::string north = "CELLSTRING '" + folder.file("ends.bid") + "' 2\n";
    const struct {
        std::string cards, reason;
        int line;
    } cases[] = {
        {"INITIAL_SALINITY -1\n", "not below 0", 1},
        {begin + south + "SALINITY_VALUE NaN\n" + end, "SALINITY_VALUE", 3},
        {begin + value + end, "needs a CELLSTRING", 1},
        {begin + south + end, "needs either", 1},
        {begin + south + value + curve + end, "needs either", 1},
        {begin + south + value + "END_PARAMETERS\n", "lacks its end card", 1},
        {begin + south + curve + end, "salt.xys", 2},
        {begin + north + value + end, "on no open boundary", 2},
        {begin + south + value + end + begin + south + value + end, "in two blocks", 6},
    };
    for (const auto& c : cases) {
        make_cartesian_grid(3, 6, {.uniform = true});
        flow_run run(60.0f);
        run.add_boundary(edge::south, still_sea);
        const std::string message = fatal_message([&] {
            take_cards(sal_cards, c.cards + "CALC_SALINITY ON\n");
            run.start([](double, double) { return 0.0; });
        });
        EXPECT_NE(message.find(c.reason), std::string::npos) << c.cards << message;
        EXPECT_NE(message.find("line " + std::to_string(c.line)), std::string::npos) << c.cards << message;
    }
}

}  // namespace
}  // namespace kor
