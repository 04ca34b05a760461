// Structures across a channel that runs to the north, each against its law.
#include "structures/structures.h"

#include <map>

#include "flow/flow.h"
#include "salinity/salinity.h"
#include "state/fric_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "structures/struct_state.h"
#include "support/every_grid.h"
#include "support/fatal_message.h"
#include "support/flow_run.h"
#include "support/take_cards.h"

namespace kor {
namespace {

using edge = flow_run::edge;

const std::string tide =
    "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 0.5 90\nHARMONIC_END";

// The card for the chosen cells, whose string goes into a file of that name.
std::string cells_where(const temp_folder& folder, const std::string& name,
                        const std::function<bool(int)>& chosen) {
    std::string cells;
    int count = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!chosen(i)) continue;
        cells += std::to_string(grid_input_number(i)) + "\n";
        ++count;
    }
    return "CELLSTRING '" + folder.write(name, "1\n" + std::to_string(count) + "\n" + cells) + "' 1\n";
}

// Their centres lie between two values of y.
std::string cells_between(const temp_folder& folder, double south, double north) {
    return cells_where(folder, "row" + std::to_string(int(south)) + ".bid",
                       [=](int i) { return grid.y(i) > south && grid.y(i) < north; });
}

// Means over the cells on one side of a value of y
struct basin {
    double area = 0.0, level = 0.0, salt = 0.0;

    basin(double y, bool north) {
        for (int i = 1; i <= grid.ncells; ++i) {
            if ((grid.y(i) > y) != north || flow.iwet(i) == 0) continue;
            area += grid.areap(i);
            level += double(flow.p(i)) * gravinv * grid.areap(i);
            if (salinity.calc_salinity) salt += double(salinity.sal(i)) * flow.h(i) * grid.areap(i);
        }
        level /= area;
    }
};

// A channel of 600 m x 1200 m, 5 m deep, with a row of structures that ends at y = 600 m.
class TwoBasins : public every_grid_test {
  protected:
    void make_channel() { make_grid(6, 12, {.cell_size = 100.0, .uniform = true}); }
    std::string barrier(const std::string& kind, const std::string& cards) const {
        return kind + "_BEGIN\n" + cells_between(folder, 500.0, 600.0) + "ORIENTATION NORTH\n" + cards +
               "\n" + kind + "_END\n";
    }
    static void start(flow_run& run, double south_level, double north_level, float south_salt,
                      float north_salt) {
        salinity.calc_salinity = true;
        run.start([=](double, double y) { return y + grid.yrel0 < 600.0 ? south_level : north_level; });
        for (int i = 1; i <= grid.ncells; ++i) salinity.sal(i) = grid.y(i) < 600.0f ? south_salt : north_salt;
        sal_start_from_field();
    }
    static basin south() { return {600.0, false}; }
    static basin north() { return {600.0, true}; }

    // The southern basin runs into the northern one by law(south level, north level), in implicit steps.
    template <class Law>
    void expect_law(const std::string& cards, float dt, Law law) {
        flow_run run(dt);
        take_cards(struct_cards, cards);
        start(run, 0.8, -0.4, 30.0f, 5.0f);
        const double volume = run.volume(), salt = south().salt + north().salt, north_salt = north().salt;
        const double area_a = south().area, area_b = north().area;
        double a = 0.8, b = -0.4;
        for (int step = 0; step < int(14400.0f / dt); ++step) {
            run.step();
            double least = 0.0, most = (a - b) / (1.0 / area_a + 1.0 / area_b);  // of the volume that passes
            for (int halving = 0; halving < 50; ++halving) {
                const double passed = 0.5 * (least + most);
                (passed < dt * law(a - passed / area_a, b + passed / area_b) ? least : most) = passed;
            }
            a -= least / area_a, b += least / area_b;
            ASSERT_EQ(timing.halving_count, 0) << step;
            ASSERT_NEAR(south().level, a, 1e-3) << step << " of " << dt;
            ASSERT_NEAR(north().level, b, 1e-3) << step << " of " << dt;
        }
        EXPECT_LT(a - b, 0.3);  // free and drowned flow have both been met
        EXPECT_NEAR(run.volume(), volume, 1e-4 * volume);
        EXPECT_NEAR(south().salt + north().salt, salt, 1e-3 * (north().salt - north_salt)) << dt;
    }

    temp_folder folder;
};
INSTANTIATE_TEST_SUITE_P(On, TwoBasins, testing::Values(grid_cartesian, grid_telescoping), grid_kind_name);

TEST_P(TwoBasins, AWeirFollowsItsLaw) {
    for (const float dt : {60.0f, 600.0f}) {
        make_channel();
        expect_law(barrier("WEIR", "CREST_ELEVATION -20 cm\nWIDTH 25\nDISCHARGE_COEFFICIENT 0.8"), dt,
                   [](double a, double b) {
                       const double high = a + 0.2, low = std::max(b + 0.2, 0.0);
                       return 0.8 * 1.705 * 25.0 * std::pow(high, 1.5) *
                              std::pow(1.0 - std::pow(low / high, 1.5), 0.385);
                   });
    }
}

TEST_P(TwoBasins, ACulvertFollowsItsLaw) {
    for (const float dt : {60.0f, 600.0f}) {
        make_channel();
        const std::string ends = std::to_string(grid_input_number(grid.ncells)) + " 1";  // against the flow
        const std::string cards = barrier("WEIR", "CREST_ELEVATION 0\nTYPE 1") + "CULVERT_BEGIN\nCELLS " +
                                  ends +
                                  "\nBOTTOM_ELEVATION -1\nWIDTH 6\nHEIGHT 1.1\nLENGTH 30\nCULVERT_END\n";
        expect_law(cards, dt, [](double a, double b) {
            const double depth = std::min(1.1, std::max(b + 1.0, 2.0 * (a + 1.0) / 3.0));
            const double losses = 1.5 + 2.0 * 9.81 * 0.013 * 0.013 * 30.0 / std::pow(6.6 / 14.2, 4.0 / 3.0);
            return 6.0 * depth * std::sqrt(2.0 * 9.81 * (a + 1.0 - std::max(b + 1.0, depth)) / losses);
        });
    }
}

// From a lake onto the upper end of a dry beach, which its water runs down to the sea
TEST_P(TwoBasins, ACulvertRunsOutOverDryLand) {
    for (const bool narrow_channels : {false, true})
        for (const float dt : {60.0f, 600.0f}) {
            make_grid(6, 12,
                      {.depth =
                           [](double, double y) {
                               return y < 500.0 ? 5.0 : y < 600.0 ? -5.0 : (y - 650.0) / 40.0 - 0.5;
                           },
                       .cell_size = 100.0,
                       .uniform = true});
            flow_run run(dt);
            flow.narrow_channels = narrow_channels;
            std::map<double, int> cells;  // of the western column, by y
            for (int i = grid.ncells; i >= 1; --i)
                if (grid.x(i) < 100.0) cells[grid.y(i)] = grid_input_number(i);
            take_cards(struct_cards,
                       "CULVERT_BEGIN\nCELLS " + std::to_string(cells.at(450.0)) + " " +
                           std::to_string(cells.at(650.0)) +
                           "\nBOTTOM_ELEVATION 0.4\nWIDTH 20\nHEIGHT 1\nLENGTH 30\nMANNINGS_N 0\n"
                           "CULVERT_END\n");
            start(run, 1.0, -6.0, 35.0f, 35.0f);
            const double volume = run.volume();
            double lake = 1.0;
            const auto lake_level = [] { return basin(500.0, false).level; };
            for (float t = 0.0f; t < 4 * 3600.0f; t += 60.0f) {
                const double head = lake - 0.55;  // above the bed's film; critical flow fills two thirds
                lake -= 60.0 * 20.0 * 2.0 / 3.0 * head * std::sqrt(2.0 * 9.81 * head / 3.0 / 1.5) / 3e5;
            }
            while (timing.time_sec < 4 * 3600.0f) run.step();
            EXPECT_NEAR(lake_level(), lake, 0.01) << dt << narrow_channels;
            EXPECT_NEAR(run.volume(), volume, 1e-4 * volume) << dt;
        }
}

// Into the southern basin, however well or badly the northern one is joined to it
TEST_P(TwoBasins, InflowStaysInThemAtAnyStep) {
    const char* const ways[] = {"high crest", "low crest", "culvert", "mound", "piles"};
    std::map<std::string, double> north_levels;
    for (const float dt : {60.0f, 3600.0f})
        for (const std::string way : ways) {
            make_channel();
            const std::string last = std::to_string(grid_input_number(grid.ncells));
            const std::map<std::string, std::string> cards = {
                {"high crest", barrier("WEIR", "CREST_ELEVATION 5")},
                {"low crest", barrier("WEIR", "CREST_ELEVATION -2")},
                {"culvert", barrier("WEIR", "CREST_ELEVATION 0\nTYPE 1") + "CULVERT_BEGIN\nCELLS 1 " + last +
                                "\nBOTTOM_ELEVATION -3\nWIDTH 40\nHEIGHT 3\nLENGTH 30\nCULVERT_END\n"},
                {"mound", "RUBBLE_MOUND_BEGIN\n" + cells_between(folder, 500.0, 600.0) +
                              "STONE_DIAMETER 0.2\nRUBBLE_MOUND_END\n"},
                {"piles",
                 "RUBBLE_MOUND_BEGIN\n" + cells_between(folder, 500.0, 600.0) +
                     "FORCHHEIMER_COEFF_METHOD 3\nFORCHHEIMER_COEFFS 1e-9 1e-5\nRUBBLE_MOUND_END\n"}};
            flow_run run(dt);
            timing.duration_ramp = 0.0f;
            run.add_boundary(edge::south, "FLUX_BEGIN\nFLUX_VALUE 50 'm^3/s'\nFLUX_END");
            take_cards(struct_cards, cards.at(way));
            run.start([](double, double) { return 0.0; });
            while (timing.time_sec < 3600.0f) run.step();  // the ramp
            const double volume = run.volume(), gain = 50.0 * 3 * 3600.0;
            while (timing.time_sec < 4 * 3600.0f) run.step();
            EXPECT_NEAR(run.volume() - volume, gain, 1e-3 * gain) << way << " " << dt;
            EXPECT_NEAR(north().level, north_levels.emplace(way, north().level).first->second, 0.1) << way;
        }
    EXPECT_NEAR(north_levels["high crest"], 0.0, 1e-4);
    EXPECT_GT(north_levels["culvert"], 0.8);
}

// Low crests make the pools rise as one, so that each balance hangs on all the others.
TEST_P(TwoBasins, InflowStaysInARowOfSmallPools) {
    make_grid(6, 12, {.cell_size = 20.0, .uniform = true});
    flow_run run(3600.0f);
    timing.duration_ramp = 0.0f;
    run.add_boundary(edge::south, "FLUX_BEGIN\nFLUX_VALUE 2 'm^3/s'\nFLUX_END");
    for (const double crest : {60.0, 120.0, 180.0})
        take_cards(struct_cards, "WEIR_BEGIN\n" + cells_between(folder, crest - 20.0, crest) +
                                     "ORIENTATION NORTH\nCREST_ELEVATION -4\nWEIR_END\n");
    run.start([](double, double) { return 0.0; });
    run.step();  // the ramp
    const double volume = run.volume(), gain = 2.0 * 4 * 3600.0;
    run.step(4);
    EXPECT_NEAR(run.volume() - volume, gain, 1e-3 * gain);
}

// Nothing connects the northern part to a boundary, nor to the culvert.
TEST_P(TwoBasins, AllPartsOfALakeStayWet) {
    make_grid(6, 12,
              {.depth = [](double, double y) { return std::abs(y - 650.0) < 50.0 ? -5.0 : 5.0; },
               .cell_size = 100.0,
               .uniform = true});
    flow_run run(600.0f);
    take_cards(struct_cards,
               "CULVERT_BEGIN\nCELLS 1 8\nBOTTOM_ELEVATION -3\nWIDTH 1\nHEIGHT 1\nLENGTH 30\nCULVERT_END\n");
    start(run, 0.0, 0.0, 35.0f, 35.0f);
    run.step();
    EXPECT_EQ(
        std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 0),
        std::count_if(grid.zb.begin(), grid.zb.begin() + grid.ncells, [](float z) { return z > 0.0f; }));
}

TEST_P(TwoBasins, NothingPassesAClosedGateOrAHighWeir) {
    for (const auto& [kind, cards] : {std::pair{"WEIR", "CREST_ELEVATION 0.6"},
                                      {"WEIR", "CREST_ELEVATION -1\nTYPE 1"},
                                      {"TIDE_GATE", "BOTTOM_ELEVATION -2\nOPEN_BETWEEN 20 30"}}) {
        make_channel();
        flow_run run(600.0f);
        timing.duration_ramp = 1.0f;
        run.add_boundary(edge::north, tide);
        take_cards(struct_cards, barrier(kind, cards));
        start(run, 0.1, 0.0, 1.0f, 35.0f);
        for (int step = 0; step < 75; ++step) {
            run.step();
            for (int i = 1; i <= grid.ncells && grid.y(i) < 500.0f; ++i) {
                ASSERT_NEAR(flow.eta(i), 0.1, 1e-4) << cards;
                ASSERT_NEAR(salinity.sal(i), 1.0, 1e-4) << cards;
            }
        }
    }
}

TEST_P(TwoBasins, GatesOpenByTheirSchedules) {
    const struct {
        const char* cards;
        std::string open_steps;  // of half an hour
    } cases[] = {{"OPEN_REGULAR 1 0.5 2", "..x...x...x."},
                 {"OPEN_BETWEEN 0 1\nOPEN_BETWEEN 4 5.5", "xx......xxx."}};
    for (const auto& c : cases) {
        make_channel();
        flow_run run(1800.0f);
        take_cards(struct_cards,
                   barrier("TIDE_GATE", std::string("BOTTOM_ELEVATION -1\nWIDTH 2\n") + c.cards));
        start(run, 0.3, 0.0, 35.0f, 35.0f);
        std::string flowed;
        for (std::size_t step = 0; step < c.open_steps.size(); ++step) {
            const double before = north().level;
            run.step();
            flowed += north().level > before + 1e-3 ? 'x' : '.';
        }
        EXPECT_EQ(flowed, c.open_steps);
    }
}

TEST_P(TwoBasins, AGateThatOpensByLevelOnlyDrains) {
    make_channel();
    flow_run run(600.0f);
    timing.duration_ramp = 1.0f;
    run.add_boundary(edge::north, tide);
    take_cards(struct_cards, barrier("TIDE_GATE", "BOTTOM_ELEVATION -2\nWIDTH 20\nOPEN_BY_LEVEL"));
    start(run, 0.0, 0.0, 1.0f, 35.0f);
    for (int step = 0; step < 110; ++step) {
        run.step();
        for (const crest_face& f : structures.barriers[0].crest_faces) ASSERT_GE(flow.flux(f.k, f.i), 0.0f);
    }
    EXPECT_NEAR(south().level, -0.5, 0.02);  // at high water outside, the last low water's
    EXPECT_NEAR(salinity.sal(1), 1.0, 1e-4);
}

TEST_P(TwoBasins, LandBehindAWeirFloodsOnlyOverItsCrest) {
    for (const float crest : {0.6f, 0.3f}) {
        make_grid(6, 12,
                  {.depth = [](double, double y) { return y < 600.0 ? 0.2 : 5.0; },
                   .cell_size = 100.0,
                   .uniform = true});
        flow_run run(300.0f);
        timing.duration_ramp = 1.0f;
        run.add_boundary(edge::north, tide);
        take_cards(struct_cards, barrier("WEIR", "CREST_ELEVATION " + std::to_string(crest)));
        start(run, -0.2, 0.0, 35.0f, 35.0f);
        run.step(48);
        EXPECT_EQ(timing.time_sec, 48 * 300.0f);  // cells change size at the step in the bed
        if (crest > 0.5f)
            EXPECT_EQ(flow.iwet(1), 0);
        else
            EXPECT_GT(flow.eta(1), 0.3f);
    }
}

// Their cells belong to different waters, though they lie side by side.
TEST_P(TwoBasins, GatesThatFaceOppositeWaysPassAsMuchAsThoseThatFaceOneWay) {
    double levels[2];
    for (const bool opposite : {false, true}) {
        make_grid(
            6, 12,
            {.depth = [](double x, double y) { return y > 500.0 && y < 600.0 && x > 400.0 ? -5.0 : 5.0; },
             .cell_size = 100.0,
             .uniform = true});
        flow_run run(300.0f);
        for (const bool east : {false, true})
            take_cards(struct_cards,
                       "TIDE_GATE_BEGIN\n" +
                           cells_where(folder, east ? "east.bid" : "west.bid",
                                       [=](int i) {
                                           return std::abs(grid.y(i) - 550.0f) < 50.0f &&
                                                  grid.x(i) < 400.0f && (grid.x(i) > 200.0f) == east;
                                       }) +
                           "ORIENTATION " + (east && opposite ? "SOUTH" : "NORTH") +
                           "\nBOTTOM_ELEVATION -1\nWIDTH 10\nOPEN_BETWEEN 0 9\nTIDE_GATE_END\n");
        start(run, 0.8, -0.4, 35.0f, 35.0f);
        run.step(12);
        levels[opposite] = basin(600.0, true).level;
    }
    EXPECT_GT(levels[false], -0.3);
    EXPECT_NEAR(levels[true], levels[false], 0.03);
}

// A pond in each corner of a square in turn, so that the numbers of the cells run both ways along the flow.
TEST_P(TwoBasins, ASteppedWeirDrainsWhicheverWayItFaces) {
    std::vector<float> pond_levels;
    for (const bool east : {false, true})
        for (const bool north : {false, true}) {
            make_grid(6, 6, {.cell_size = 100.0, .uniform = true});
            const auto from_corner = [=](double x, double y) {
                return (east ? 600.0 - x : x) + (north ? 600.0 - y : y);
            };
            const auto on_steps = [&](int i) {
                return std::abs(from_corner(grid.x(i), grid.y(i)) - 250.0) < 60.0;
            };
            flow_run run(300.0f);
            take_cards(struct_cards, "WEIR_BEGIN\n" + cells_where(folder, "steps.bid", on_steps) +
                                         "ORIENTATION " + (east ? "WEST" : "EAST") + "\nORIENTATION " +
                                         (north ? "SOUTH" : "NORTH") +
                                         "\nCREST_ELEVATION -0.5\nWIDTH 30\nWEIR_END\n");
            run.start([&](double x, double y) {
                return from_corner(x + grid.xrel0, y + grid.yrel0) < 310.0 ? 0.0 : -1.0;
            });
            run.step(40);
            for (const int i : structures.barriers[0].cells) {
                EXPECT_EQ(flow.iwet(i), 1) << east << north;
                pond_levels.push_back(flow.eta(i));
            }
        }
    const auto [lowest, highest] = std::ranges::minmax(pond_levels);
    EXPECT_GT(lowest, -0.5f);
    EXPECT_LT(highest, -0.47f);
    EXPECT_NEAR(lowest, highest, 1e-4);
}

// A creek one cell wide joins two basins under a tide. Its cells beside the structure are dead ends whenever
// that lets no water through.
TEST_P(TwoBasins, StructuresInACreekOneCellWideNeedNoWiderOne) {
    const auto in_creek = [](double south) {
        return [=](int i) { return grid.x(i) < 100.0f && std::abs(grid.y(i) - south - 50.0f) < 50.0f; };
    };
    const struct {
        const char* name;
        double creek_depth;
        std::function<std::string()> cards;
    } cases[] = {
        {"weir", 0.2,
         [&] {
             return "WEIR_BEGIN\n" + cells_where(folder, "creek.bid", in_creek(500.0)) +
                    "ORIENTATION NORTH\nCREST_ELEVATION -0.1\nWIDTH 20\nWEIR_END\n";
         }},
        {"flap gate", 2.0,
         [&] {
             return "TIDE_GATE_BEGIN\n" + cells_where(folder, "creek.bid", in_creek(500.0)) +
                    "ORIENTATION NORTH\nBOTTOM_ELEVATION -1\nWIDTH 10\nOPEN_BY_LEVEL\nTIDE_GATE_END\n";
         }},
        {"culvert", 2.0,
         [&] {
             std::string ends;
             for (int i = 1; i <= grid.ncells; ++i)
                 if (in_creek(400.0)(i) || in_creek(600.0)(i))
                     ends += std::to_string(grid_input_number(i)) + " ";
             return "CULVERT_BEGIN\nCELLS " + ends +
                    "\nBOTTOM_ELEVATION -1\nWIDTH 5\nHEIGHT 2\nLENGTH 100\nCULVERT_END\n";
         }},
    };
    for (const auto& c : cases) {
        const bool dammed = std::string(c.name) == "culvert";
        std::vector<double> levels[2];
        for (const bool narrow_channels : {false, true}) {
            make_grid(6, 12,
                      {.depth =
                           [&](double x, double y) {
                               if (y < 400.0 || y > 700.0) return 5.0;
                               return x > 100.0 || (dammed && y > 500.0 && y < 600.0) ? -2.0 : c.creek_depth;
                           },
                       .cell_size = 100.0,
                       .uniform = true});
            flow_run run(600.0f);
            timing.duration_ramp = 1.0f;
            flow.narrow_channels = narrow_channels;
            run.add_boundary(edge::north, tide);
            take_cards(struct_cards, c.cards());
            start(run, 0.0, 0.0, 35.0f, 35.0f);
            for (int step = 0; step < 72; ++step) {
                run.step();
                levels[narrow_channels].push_back(flow.eta(1));
            }
        }
        const auto [lowest, highest] = std::ranges::minmax(levels[true]);
        EXPECT_GT(highest - lowest, 0.05) << c.name;
        for (std::size_t step = 0; step < levels[true].size(); ++step)
            ASSERT_NEAR(levels[false][step], levels[true][step], 1e-4) << c.name << step;
    }
}

TEST_P(TwoBasins, MethodOneDoublesTheResultButNotTheFlow) {
    for (const float weight : {0.0f, 1.0f}) {
        double level[3], beyond[3];
        for (const int method : {1, 2}) {
            make_channel();
            flow_run run(60.0f);
            timing.implicit_weight = weight;
            take_cards(struct_cards,
                       barrier("WEIR", "CREST_ELEVATION 0\nWIDTH 100\nMETHOD " + std::to_string(method)));
            start(run, 0.8, -0.4, 35.0f, 35.0f);
            run.step(20);
            level[method] = north().level;
            struct_velface();
            beyond[method] = flow.v(structures.barriers[0].crest_faces[0].n);
        }
        EXPECT_NEAR(level[1], level[2], 1e-4);
        EXPECT_GT(beyond[2], 0.005);
        EXPECT_NEAR(beyond[1] / beyond[2], 2.0, 0.02);
    }
}

// No water gives the land behind the weir a level, and it must not run away.
TEST_P(TwoBasins, DryLandBehindAWeirKeepsItsLevels) {
    make_grid(6, 12,
              {.depth = [](double, double y) { return y < 600.0 ? 5.0 : -y / 500.0; },
               .cell_size = 100.0,
               .uniform = true});
    flow_run run(60.0f);
    run.add_boundary(edge::south, tide);
    take_cards(struct_cards, barrier("WEIR", "CREST_ELEVATION 5"));
    run.start([](double, double y) { return y < 600.0 ? 0.0 : y / 500.0; });
    run.step(10);
    for (int i = 1; i <= grid.ncells; ++i)
        if (grid.y(i) > 600.0f) EXPECT_NEAR(flow.p(i) * gravinv, 1.8, 0.6) << i;
}

class Mound : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(On, Mound, every_grid_kind(), grid_kind_name);

// 0.05 m/s through stones of 0.5 m
TEST_P(Mound, LosesItsHeadInSteadyFlow) {
    const double a = 0.00333 * std::pow(0.5, -1.5) * std::pow(0.4, 0.06);
    const double b = 0.194 * std::pow(0.5, -1.265) * std::pow(0.4, -1.14);
    const struct {
        int width;         // cells
        double thickness;  // m
    } cases[] = {{6, 10.0}, {6, 30.0}, {1, 30.0}};
    for (const auto& [width, thickness] : cases) {
        make_grid(width, 18, {.uniform = true});
        const temp_folder folder;
        flow_run run(60.0f);
        timing.duration_ramp = 0.2f;
        // In a channel one cell wide the river's cell is open to the sides too.
        run.add_boundary(edge::south, "FLUX_BEGIN\nINFLOW_DIRECTION 0\nFLUX_VALUE " +
                                          std::to_string(2.5 * width) + " 'm^3/s'\nFLUX_END");
        run.add_boundary(edge::north, "WSE_BEGIN\nWSE_VALUE 0\nWSE_END");
        take_cards(struct_cards, "RUBBLE_MOUND_BEGIN\n" + cells_between(folder, 80.0, 80.0 + thickness) +
                                     "STONE_DIAMETER 0.5\nRUBBLE_MOUND_END\n");
        run.start([](double, double) { return 0.0; });
        run.step(60);
        const double loss = basin(60.0, false).level - basin(130.0, true).level;
        const double speed = 0.25 / (5.0 + 0.5 * loss), expected = (a + b * speed) * speed * thickness;
        EXPECT_NEAR(loss / expected, 1.0, GetParam() == grid_mesh ? 0.05 : 0.02) << width << ' ' << thickness;
        // The steep slope among the stones drives no jet beside them, at the walls either.
        EXPECT_LT(largest(flow.uv), 1.1 * speed) << width << ' ' << thickness;
    }
}

// As a few piles would. The tide fills a basin through them.
TEST_P(Mound, ThatHardlyResistsLeavesTheTideAsItIs) {
    std::vector<float> level[2], speed[2];
    for (const bool mound : {false, true}) {
        make_grid(6, 18, {.cell_size = 100.0, .uniform = true});
        const temp_folder folder;
        flow_run run(300.0f);
        run.add_boundary(edge::south, tide);
        if (mound)
            take_cards(struct_cards, "RUBBLE_MOUND_BEGIN\n" + cells_between(folder, 600.0, 900.0) +
                                         "FORCHHEIMER_COEFF_METHOD 3\nFORCHHEIMER_COEFFS 1e-9 1e-6\n" +
                                         "RUBBLE_MOUND_END\n");
        run.start([](double, double) { return 0.0; });
        for (int step = 0; step < 48; ++step) {
            run.step();
            ASSERT_EQ(timing.halving_count, 0) << step;
            level[mound].push_back(float(basin(1200.0, true).level));
            speed[mound].push_back(largest(flow.uv));
        }
    }
    for (std::size_t step = 0; step < level[0].size(); ++step) {
        EXPECT_NEAR(level[1][step], level[0][step], 1e-3) << step;
        EXPECT_NEAR(speed[1][step], speed[0][step], 2e-3) << step;
    }
}

TEST_P(Mound, OfDensePilesBreaksNoStep) {
    make_grid(6, 30, {.cell_size = 10.0, .uniform = true});
    const temp_folder folder;
    flow_run run(60.0f);
    run.add_boundary(edge::south, tide);
    take_cards(struct_cards, "RUBBLE_MOUND_BEGIN\n" + cells_between(folder, 120.0, 140.0) +
                                 "FORCHHEIMER_COEFF_METHOD 3\nFORCHHEIMER_COEFFS 1e-9 0.02\n" +
                                 "RUBBLE_MOUND_END\n");
    run.start([](double, double) { return 0.0; });
    for (int step = 0; step < 60; ++step) {
        run.step();
        ASSERT_LE(timing.halving_count, 1) << step;  // slack water may converge poorly once
    }
}

TEST(StructuresAndTheBed, GatesHoldItAndMoundsFillTheirPores) {
    make_cartesian_grid(3, 6, {.uniform = true});
    const temp_folder folder;
    const flow_run run(60.0f);
    take_cards(struct_cards, "TIDE_GATE_BEGIN\n" + cells_between(folder, 10.0, 20.0) +
                                 "ORIENTATION NORTH\nBOTTOM_ELEVATION -6\nOPEN_BY_LEVEL\nTIDE_GATE_END\n"
                                 "RUBBLE_MOUND_BEGIN\n" +
                                 cells_between(folder, 30.0, 40.0) +
                                 "STONE_DIAMETER 1\nPOROSITY 0.25\nRUBBLE_MOUND_END\n");
    struct_init();
    sed.single_grain_size = false;
    sed.nsed = 2;
    sed.dzb.alloc(grid.ncells, 0.1f);
    sed.dzbk.alloc(grid.ncells, 2, 0.05f);
    sed.hardbottom_elev.alloc(grid.ncells, -9.0f);
    sed.fixed_bed.alloc(grid.ncells);
    struct_hardbottom();
    struct_bed_fix();
    const struct {
        int cell;
        float dzb, hard_bottom;
    } expected[] = {{1, 0.1f, -9.0f}, {4, 0.0f, -6.0f}, {10, 0.4f, -9.0f}};
    for (const auto& e : expected) {
        EXPECT_FLOAT_EQ(sed.dzb(e.cell), e.dzb);
        EXPECT_FLOAT_EQ(sed.dzbk(e.cell, 2), 0.5f * e.dzb);
        EXPECT_EQ(sed.hardbottom_elev(e.cell), e.hard_bottom);
        EXPECT_EQ(sed.fixed_bed(e.cell), e.dzb == 0.0f);
    }
    sed = sed_state{};
}

TEST(StructureCards, BadInputStopsTheRunAndNamesItsLine) {
    const temp_folder folder;
    const std::string file =
        "CELLSTRING '" + folder.write("rows.bid", "4\n3\n7 8 9\n1\n1\n3\n16 17 18\n1\n99\n") + "' ";
    // Each makes a sound block of which the added cards, from the second line on, spoil something.
    const auto block = [](const std::string& kind, const std::string& sound) {
        return [=](const std::string& added) {
            return kind + "_BEGIN\n" + added + "\n" + sound + kind + "_END\n";
        };
    };
    const std::string row = file + "1\n", side = "ORIENTATION NORTH\n", crest = "CREST_ELEVATION 0\n";
    const auto weir = block("WEIR", row + side + crest), placed_weir = block("WEIR", side + crest);
    const auto gate = block("TIDE_GATE", row + side + "BOTTOM_ELEVATION 0\n");
    const auto culvert = block("CULVERT", "BOTTOM_ELEVATION 0\nWIDTH 1\nHEIGHT 1\nLENGTH 1\n");
    const auto mound = block("RUBBLE_MOUND", row);
    const struct {
        std::string cards, reason;
        int line;
        bool mesh = false;
    } cases[] = {
        {weir(""), "Cartesian or telescoping", 1, true},
        {placed_weir(file + "3"), "no crest face", 1},
        {placed_weir(file + "2"), "open boundary", 1},
        {placed_weir(file + "4"), "Cell: 99", 1},
        {placed_weir(""), "needs the card CELLSTRING", 1},
        {"WEIR_BEGIN\n" + weir(""), "lacks its end card", 1},
        {weir("WIDTH 0"), "above 0", 2},
        {weir("DISCHARGE_COEFFICIENT -1"), "above 0", 2},
        {weir("TYPE 3"), "from 1 to 2", 2},
        {weir("ORIENTATION UP"), "NORTH, EAST", 2},
        {weir("") + mound("STONE_DIAMETER 1"), "another structure", 7},
        {weir("") + culvert("CELLS 8 14"), "another structure", 7},
        {gate(""), "OPEN_BY_LEVEL", 1},
        {gate("OPEN_REGULAR 0 1 0"), "period", 2},
        {gate("OPEN_REGULAR 0 0 1"), "duration", 2},
        {gate("OPEN_BETWEEN 2 1"), "after the first", 2},
        {gate("OPEN_BY_LEVEL\nOPEN_BETWEEN 1 2"), "one kind", 3},
        {culvert("CELLS 4 4"), "two cells", 2},
        {culvert("CELLS 4 5\nEXIT_LOSS -1"), "below 0", 3},
        {culvert("CELLS 4 5\nEXIT_LOSS 0\nENTRANCE_LOSS 0\nMANNINGS_N 0"), "any loss", 1},
        {mound(""), "STONE_DIAMETER", 1},
        {mound("FORCHHEIMER_COEFF_METHOD 3"), "FORCHHEIMER_COEFFS", 1},
        {mound("FORCHHEIMER_COEFFS 0 1"), "first coefficient", 2},
        {mound("FORCHHEIMER_COEFFS 1 -1"), "second coefficient", 2},
        {mound("POROSITY 1"), "between 0 and 1", 2},
    };
    for (const auto& c : cases) {
        (c.mesh ? make_mesh_grid : make_cartesian_grid)(3, 6, {.uniform = true});
        flow_run run(60.0f);
        run.add_boundary(edge::south, tide);
        const std::string message = fatal_message([&] {
            take_cards(struct_cards, c.cards);
            run.start([](double, double) { return 0.0; });
        });
        EXPECT_NE(message.find(c.reason), std::string::npos) << c.cards << message;
        EXPECT_NE(message.find("line " + std::to_string(c.line)), std::string::npos) << c.cards << message;
    }
}

}  // namespace
}  // namespace kor
