// Everything with everything: the example of a sandy inlet with tide, wind, steered waves, the roller, sorted
// sand and salt, as it stands, and on every kind of grid with structures, threads and interruptions.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

#include "damaged_input.h"
#include "datafile/plain_hdf5.h"
#include "support/test_grids.h"
#include "support/wave_case.h"

namespace kor {
namespace {

const std::string card_file = "sandy_inlet.korcards";

struct dataset {
    const char *group, *name;
    std::size_t components = 1;
};
constexpr dataset level = {"wse", "Water_Elevation"}, current = {"vel", "Current_Velocity", 2},
                  wave_height = {"wave", "Wave_Height"}, concentration = {"trans", "Concentration"},
                  bed_change = {"morph", "Morphology_Change"}, grain_size = {"bedcomp", "D50"},
                  salinity = {"salt", "Salinity"};
constexpr dataset all_datasets[] = {level,      current,    wave_height, concentration,
                                    bed_change, grain_size, salinity};

// The example in a folder of its own, to be changed and run.
class sandy_inlet {
  public:
    sandy_inlet() {
        copy_example(folder, "sandy_inlet");
        cards_ = read_text_file(folder.file(card_file));
        std::istringstream lines(read_text_file(folder.file("sandy_inlet.tel")));
        std::string line;
        std::getline(std::getline(lines, line), line);
        for (double number, x, y; lines >> number >> x >> y && std::getline(lines, line);)
            centres_.push_back({x, y});
        places_ = centres_;
    }

    // On squares of 100 m as far as the wave grid reaches, with its depths.
    void use_cartesian_grid() {
        std::vector<float> edges_x, edges_y, depths;
        std::vector<int> types;
        for (int i = 1; i <= columns; ++i) edges_x.push_back(100.0f * float(i));
        for (int j = 1; j <= rows; ++j) edges_y.push_back(100.0f * float(j));
        for (const double depth : use_squares()) {
            depths.push_back(float(depth));
            types.push_back(depth > land);
        }
        places_ = centres_;
        write_cartesian_grid(folder.file("sandy_inlet_grid.h5"), edges_x, edges_y, types, depths);
        add_cards(std::string("BATHYMETRY_DATASET sandy_inlet_grid.h5 '") + test_depth_path +
                  "'\nGRID_CELL_TYPES '" + test_celltype_path + "'");
        folder.write("edges.bid", "4\n" + string_of(1, 1, columns) + string_of(1, columns, 12) +
                                      string_of(columns, columns, 12) +
                                      string_of((rows - 1) * columns + 5, 1, 6));
    }

    // The same squares, those of the bay as triangles. A mesh has walls at the ends of the beach.
    void use_mesh() {
        const std::vector<double> depths = use_squares();
        const std::vector<point> squares = std::exchange(centres_, {});
        places_.clear();
        std::map<std::pair<double, double>, int> numbers;
        std::vector<std::vector<double>> depths_around;
        std::ostringstream mesh;
        mesh << "MESH2D\n";
        for (std::size_t square = 0; square < squares.size(); ++square) {
            if (depths[square] <= land) continue;
            const auto [x, y] = squares[square];
            std::vector<int> nodes;
            for (const point corner :
                 {point{x - 50, y - 50}, {x + 50, y - 50}, {x + 50, y + 50}, {x - 50, y + 50}}) {
                const auto [entry, is_new] =
                    numbers.try_emplace({corner.x, corner.y}, int(numbers.size()) + 1);
                if (is_new) places_.push_back(corner), depths_around.emplace_back();
                nodes.push_back(entry->second);
                depths_around[std::size_t(entry->second) - 1].push_back(depths[square]);
            }
            const auto element = [&](const char* kind, std::initializer_list<int> corners) {
                centres_.push_back({x, y});
                mesh << kind << " " << centres_.size();
                for (const int corner : corners) mesh << " " << nodes[std::size_t(corner)];
                mesh << " 1\n";
            };
            if (y < 1800) element("E4Q", {0, 1, 2, 3});
            if (y > 1800) element("E3T", {0, 1, 2}), element("E3T", {0, 2, 3});
        }
        for (std::size_t node = 0; node < places_.size(); ++node) {
            const auto [least, most] = std::ranges::minmax(depths_around[node]);
            mesh << "ND " << node + 1 << " " << places_[node].x << " " << places_[node].y << " "
                 << 0.5 * (least + most) << "\n";
        }
        for (const auto [y, first, last] : {std::array{0, 0, 3200}, {3000, 400, 1000}})
            for (int x = first; x <= last; x += 100)
                mesh << ((x - first) % 1000 == 0 ? "\nNS " : " ") << (x == last ? -1 : 1) * numbers[{x, y}];
        folder.write("sandy_inlet.2dm", mesh.str());

        add_cards("GRID_FILE sandy_inlet.2dm");
        replace(
            "SALINITY_BOUNDARY_BEGIN\n    CELLSTRING       edges.bid 2\n    SALINITY_VALUE   35\n"
            "SALINITY_BOUNDARY_END\n",
            "");
        replace("CROSS-SHORE", "!");
        replace("CELLSTRING       edges.bid 1", "NODESTRING sandy_inlet.2dm 1");
        replace("CELLSTRING       edges.bid 4", "NODESTRING sandy_inlet.2dm 2");
    }

    // A culvert under the barrier and a groyne of stones.
    void add_structures() {
        const auto cell = [&](double x, double y) {
            return std::to_string(nearest(centres_, {x, y}) + 1) + " ";
        };
        folder.write("groyne.bid", "1\n2\n" + cell(2460, 860) + cell(2460, 960) + "\n");
        add_cards("CULVERT_BEGIN\nCELLS " + cell(560, 760) + cell(560, 1760) +
                  "\nBOTTOM_ELEVATION -1.5\nWIDTH 4\nHEIGHT 2\nLENGTH 1000\nCULVERT_END\n"
                  "RUBBLE_MOUND_BEGIN\nCELLSTRING groyne.bid 1\nSTONE_DIAMETER 1\nRUBBLE_MOUND_END");
    }

    // They hold over those of the example.
    void add_cards(const std::string& cards) { replace("END_PARAMETERS", cards + "\nEND_PARAMETERS"); }
    void write_cards() const { folder.write(card_file, cards_); }
    program_run run() const { return write_cards(), run_kor(folder, card_file); }

    std::vector<double> values(const dataset& data) const {
        return plain_file_values(folder.file("sandy_inlet_" + std::string(data.group) + ".h5"),
                                 "Inlet/" + std::string(data.name) + "/Values");
    }
    // Of a vector its x component
    double at(const dataset& data, double x, double y, std::size_t hour) const {
        return values(data).at((hour * places_.size() + nearest(places_, {x, y})) * data.components);
    }

    temp_folder folder;

  private:
    struct point {
        double x, y;
    };
    static constexpr int columns = 32, rows = 30;
    static constexpr double land = -2.0;  // depth

    static std::size_t nearest(const std::vector<point>& points, point to) {
        const auto distance = [to](point p) { return std::hypot(p.x - to.x, p.y - to.y); };
        return std::size_t(std::ranges::min_element(points, {}, distance) - points.begin());
    }

    static std::string string_of(int first, int step, int count) {
        std::string text = std::to_string(count) + "\n";
        for (int n = 0; n < count; ++n) text += std::to_string(first + n * step) + "\n";
        return text;
    }

    // The depths of the squares, row by row. The wave grid is turned: its lines run from south to north.
    std::vector<double> use_squares() {
        std::filesystem::remove(folder.file("sandy_inlet.tel"));
        std::istringstream text(read_text_file(folder.file("waves.dep")));
        const std::vector<double> numbers{std::istream_iterator<double>(text), {}};
        std::vector<double> depths;
        centres_.clear();
        for (int j = 0; j < rows; ++j)
            for (int i = 0; i < columns; ++i) {
                centres_.push_back({100.0 * i + 50.0, 100.0 * j + 50.0});
                const auto wave_cell = [&](int offset) {
                    return numbers.at(std::size_t(3 + (4 * i + offset) * 4 * rows + 4 * j + offset));
                };
                depths.push_back(0.5 * (wave_cell(1) + wave_cell(2)));
            }
        return depths;
    }

    void replace(const std::string& old, const std::string& text) {
        for (std::size_t at = 0; (at = cards_.find(old, at)) != std::string::npos; at += text.size())
            cards_.replace(at, old.size(), text);
    }

    std::string cards_;
    std::vector<point> centres_, places_;  // of the cells, and of the values in the results
};

testing::AssertionResult finished(const program_run& run) {
    const std::size_t complaint =
        std::min({run.console.find("WARNING"), run.console.find(" not found"), run.console.find("ERROR")});
    if (run.status == 0 && complaint == std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << run.console.substr(std::min(complaint, run.console.size()), 600);
}

// Where both have water
double rms_difference(const std::vector<double>& a, const std::vector<double>& b) {
    if (a.size() != b.size()) return INFINITY;
    double sum = 0.0;
    for (std::size_t n = 0; n < a.size(); ++n)
        if (a[n] != -999.0 && b[n] != -999.0) sum += (a[n] - b[n]) * (a[n] - b[n]);
    return std::sqrt(sum / double(a.size()));
}

TEST(SandyInlet, ShowsEveryCoupling) {
    const sandy_inlet s;
    const program_run run = s.run();
    ASSERT_TRUE(finished(run));
    EXPECT_LE(count_of(run.console, "Reduced"), 2);  // when a whole row of the beach floods in one step
    constexpr std::size_t storm = 24, high_water = 30, end = 48;

    // The spectra follow one another, and the depth that limits the waves follows the tide.
    EXPECT_NEAR(s.at(wave_height, 550, 50, storm), 1.8, 0.05);
    EXPECT_NEAR(s.at(wave_height, 550, 50, end), 0.82, 0.05);
    EXPECT_GT(s.at(wave_height, 525, 975, high_water), 2.0 * s.at(wave_height, 525, 975, storm));
    // They drive the water along the beach and up it, and stir the sand.
    EXPECT_NEAR(s.at(current, 525, 825, storm), 0.45, 0.1);
    EXPECT_NEAR(s.at(level, 525, 1025, storm) - s.at(level, 525, 450, storm), 0.14, 0.04);
    EXPECT_GT(s.at(concentration, 525, 725, storm), 0.5);
    EXPECT_LT(s.at(concentration, 525, 250, storm), 0.15);

    // The wind of 15 m/s tilts the bay by 0.0012 Cd W^2 / (g h) along its way, with a Cd near 0.0019.
    const double tilt = 0.0012 * 0.0019 * 225.0 / (9.81 * 1.7) * std::sqrt(0.5);
    EXPECT_NEAR(s.at(level, 3100, 3100, storm) - s.at(level, 100, 3100, storm), 3000.0 * tilt, 600.0 * tilt);

    // The throat scours and grows coarser; fine sand settles where the jets slow down.
    EXPECT_LT(s.at(bed_change, 1610, 1590, end), -0.05);
    EXPECT_GT(s.at(grain_size, 1610, 1590, end), 0.33);
    EXPECT_GT(s.at(bed_change, 1725, 525, end), 0.1);
    EXPECT_GT(s.at(bed_change, 1625, 1925, end), 0.01);
    EXPECT_LT(s.at(grain_size, 1625, 2150, end), 0.27);  // from 0.28

    EXPECT_GT(s.at(salinity, 1650, 2350, end), 33.0);
    EXPECT_LT(s.at(salinity, 500, 3900, end), 1.0);
}

struct variant {
    const char* name;
    void (sandy_inlet::*use_grid)();
};

void PrintTo(const variant& v, std::ostream* out) { *out << v.name; }

class SandyInletOn : public testing::TestWithParam<variant> {
  protected:
    void prepare(sandy_inlet& s, const std::string& cards) const {
        if (GetParam().use_grid) (s.*GetParam().use_grid)();
        s.add_structures();
        s.add_cards("DURATION_RAMP 1 hrs\nSTEERING_INTERVAL 2 hrs\n" + cards);
    }
};
INSTANTIATE_TEST_SUITE_P(Grid, SandyInletOn,
                         testing::Values(variant{"Telescoping", nullptr},
                                         variant{"Cartesian", &sandy_inlet::use_cartesian_grid},
                                         variant{"Mesh", &sandy_inlet::use_mesh}),
                         [](const auto& info) { return info.param.name; });

TEST_P(SandyInletOn, ThreadsChangeNothingThroughRepeatedStepsOfThreeLevels) {
    sandy_inlet one, eight;
    for (sandy_inlet* s : {&one, &eight}) {
        prepare(*s,
                "DURATION_RUN 2 hrs\nTEMPORAL_SCHEME THREE-LEVEL\nHYDRO_TIMESTEP 1 hrs\nHYDRO_MAX_ITER 7");
        s->add_cards(s == &one ? "NUM_THREADS 1" : "NUM_THREADS 8");
        const program_run run = s->run();
        ASSERT_TRUE(finished(run));
        EXPECT_TRUE(contains(run.console, "Recalculating") && contains(run.console, "THREE-LEVEL"));
    }
    for (const dataset& data : all_datasets) EXPECT_TRUE(one.values(data) == eight.values(data)) << data.name;
    EXPECT_GT(one.at(current, 550, 950, 2), 0.03);
}

TEST_P(SandyInletOn, AHotStartGoesOnWhereTheRunStopped) {
    sandy_inlet whole, halves;
    // So the whole run makes the waves of the saved time after the ramp, on the full tide.
    const std::string hourly = "STEERING_INTERVAL 1 hrs\n";
    prepare(whole, hourly + "DURATION_RUN 4 hrs");
    ASSERT_TRUE(finished(whole.run()));
    prepare(halves, hourly + "DURATION_RUN 2 hrs\nHOT_START_TIME 2 hrs");
    ASSERT_TRUE(finished(halves.run()));
    halves.add_cards("DURATION_RUN 4 hrs\nINITIAL_CONDITION_FILE Hot_Start.h5");
    ASSERT_TRUE(finished(halves.run()));

    // The waves of the saved time are made anew from a later flow, so they differ for an interval.
    for (const auto& [data, allowed] :
         {std::pair{level, 0.001}, {bed_change, 0.0005}, {wave_height, 0.02}, {salinity, 0.1}})
        EXPECT_LT(rms_difference(whole.values(data), halves.values(data)), allowed) << data.name;
}

TEST(DamagedInput, OfTheCoupledRunEndsItWithAMessage) {
    sandy_inlet s;
    s.use_cartesian_grid();
    s.add_structures();
    s.add_cards("DURATION_RUN 10 min\nDURATION_RAMP 10 min");
    s.write_cards();
    expect_damage_is_survived(card_file, read_files(s.folder));
}

}  // namespace
}  // namespace kor
