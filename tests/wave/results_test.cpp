// What the wave model reports: forcing, set-up, and the layout of its text files and datasets.
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "datafile/plain_hdf5.h"
#include "expectations.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/steer_state.h"
#include "support/wave_case.h"
#include "wave/pass/pass_storage.h"
#include "wave/results/wave_results.h"
#include "wave/wave_cells.h"

namespace kor {
namespace {

// Results laid out by hand, 5 m deep; the wind's direction keeps the columns from being evened out.
struct WaveResults : testing::Test, wave_case {
    ~WaveResults() override {
        hotstart = {};
        timing = {};
    }

    static void lay_out(int ni, int nj, int corner = lower_left) {
        wave = {};
        wave.ni = ni;
        wave.nj = nj;
        wave.dx = 10;
        wave.dx_in.alloc(ni, 10);
        wave.dy_in.alloc(nj, 10);
        wave.depth_in.alloc(ni, nj, 5);
        wave.level_base.alloc(ni, nj);
        wave.wind_dir = 0.1f;
        wave.spec_time = 7;
        begin_pass(only_pass, corner);
    }
    static void begin_pass(int pass, int corner) {
        wave.wave_pass = pass;
        wave_alloc_boundary_rows();
        wave_alloc_pass(corner);
        wave.tot_depth.fill(5);
    }
    static void write_results() {
        wave_text_files files;
        files.open_fields({});
        files.open_points({});
        files.begin_record();
        wave_postproc(files);
    }
};

TEST_F(WaveResults, ForcingIsMinusTheDivergenceOfTheStresses) {
    lay_out(6, 5);
    for_each_wave_cell([](int i, int j) {
        wave.rs_xx(i, j) = 0.5f * float(i * i);
        wave.rs_xy(i, j) = float(2 * i + 3 * j);
        wave.rs_yy(i, j) = float(4 * j);
    });
    wave_fields();
    for_each_wave_cell([](int i, int j) {
        EXPECT_NEAR(wave.rs_gradx(i, j), -0.1 * i - 0.3, 1e-6);
        EXPECT_NEAR(wave.rs_grady(i, j), -0.2 - 0.4, 1e-6);
    });

    // Land at (4, 3): the stress that grows towards it goes on unchanged, that which falls goes on falling.
    wave.rs_gradx.fill(0);
    wave.rs_grady.fill(0);
    wave.tot_depth(4, 3) = wave.rs_xx(4, 3) = wave.rs_xy(4, 3) = wave.rs_yy(4, 3) = 0;
    wave_fields();
    EXPECT_EQ(wave.rs_gradx(4, 3), 0.0f);
    EXPECT_NEAR(wave.rs_gradx(3, 3), -(4.5 - 2) / 20 - 0.3, 1e-6);
    EXPECT_NEAR(wave.rs_gradx(5, 3), -(18 - 7) / 20.0 - 0.3, 1e-6);
    EXPECT_NEAR(wave.rs_grady(4, 2), -0.2 - (8 - 4) / 20.0, 1e-6);
    EXPECT_NEAR(wave.rs_grady(2, 3), -0.6, 1e-6);
}

// Whether the waves meet it broken or not, the force across the water adds up to the stress that comes in.
TEST_F(WaveResults, OnABeachTheWaterTakesTheWholeStress) {
    constexpr float at_waterline = 2.5f;  // depth of the last water cell, so that the next one has 0
    for (const float last_depth : {2.0f, at_waterline})
        for (const float last : {0.5f, 0.1f}) {
            lay_out(8, 5);
            wave.dx_c(7) = 40;  // land, whose width does not count
            for_each_wave_cell([=](int i, int j) {
                wave.rs_xy(i, j) = i < 6 ? 1 : i == 6 ? last : 0;
                wave.tot_depth(i, j) = i < 6 ? 5 : i == 6 ? last_depth : 0;
            });
            wave_fields();
            double force = 0;
            for (int i = 1; i <= 8; ++i) force += 10 * wave.rs_grady(i, 3);
            EXPECT_NEAR(force, 1, 1e-6) << last_depth << " " << last;
        }
}

TEST_F(WaveResults, RollerCarriesBreakingShorewards) {
    lay_out(4, 3);
    wave.ibk = 2;
    wave.iroll = 1;
    wave.wv_height_calc.fill(1);
    wave.wv_period.fill(wave_pi);
    wave.wv_wavenum.fill(0.4f);  // 5 m/s
    for (int j = 1; j <= 3; ++j) wave.brk_diss(2, j) = -0.2f;
    wave_fields();
    EXPECT_NEAR(wave.rs_xx(2, 1), 10 * 0.25 * 0.2 / 5, 1e-6);
    EXPECT_NEAR(wave.rs_xx(3, 2), 0.1 * (1 - 10 * 0.025 * 9.806 / 25), 1e-6);
}

// Where breaking goes on, the roller holds what balances its decay, however wide the cells are.
TEST_F(WaveResults, RollerStaysBoundedInAWideSurfZone) {
    const struct {
        float dx, dy, degrees, speed;
        bool uneven_rows, land;
    } cases[] = {{10, 10, 0, 1, false, false}, {10, 1, 30, 1, false, false}, {100, 10, 0, 1, false, false},
                 {10, 10, 0, 7, false, false}, {10, 2, 60, 7, true, false},  {10, 2, 60, 7, true, true}};
    for (const auto& c : cases) {
        lay_out(60, 12);
        wave.dx_c.fill(c.dx);
        for (int j = 1; j <= 12; ++j) wave.dy_c(j) = c.uneven_rows && j % 3 == 0 ? 3 * c.dy : c.dy;
        wave.ibk = wave.iroll = 2;
        wave.wv_height_calc.fill(0.1f);
        wave.wv_dir.fill(c.degrees);
        wave.wv_period.fill(wave_pi);
        wave.wv_wavenum.fill(2 / c.speed);
        wave.brk_flag.fill(1);
        for (int i = 1; i <= 60; ++i)
            for (int j = 1; j <= 8; ++j) wave.brk_diss(i, j) = -0.002f;
        for (int i = 20; c.land && i <= 40; ++i) wave.tot_depth(i, 6) = wave.wv_height_calc(i, 6) = 0;
        wave_fields();
        const double balance = 10 * 0.002 * c.speed / 9.806, along = std::cos(c.degrees * M_PI / 180);
        EXPECT_NEAR(std::ranges::max(wave.rs_xx) / balance, along * along, 0.01) << &c - cases;
    }
}

TEST_F(WaveResults, RollerDriftsWithTheCrestsOnFineCells) {
    for (const float degrees : {45.0f, 30.0f, -40.0f}) {
        lay_out(22, 60);
        wave.dx_c.fill(1);
        wave.dy_c.fill(1);
        wave.ibk = 2;
        wave.iroll = 1;
        wave.wv_height_calc.fill(1);
        wave.wv_dir.fill(degrees);
        wave.wv_period.fill(wave_pi);
        wave.wv_wavenum.fill(0.4f);
        const auto hump = [](double j, double middle) { return std::exp(-std::pow(j - middle, 2) / 32); };
        for (int j = 1; j <= 60; ++j) wave.brk_diss(2, j) = -float(hump(j, 30));
        wave_fields();
        // 20 m on, the hump lies to the side; it has decayed, and kept its shape.
        const double angle = degrees * M_PI / 180, middle = 30 + 20 * std::tan(angle);
        const double left = std::exp(-20 * 0.025 * 9.806 / (25 * std::cos(angle)));
        for (int j = int(middle) - 10; j <= int(middle) + 6; j += 4)
            EXPECT_NEAR(wave.rs_xx(22, j) / wave.rs_xx(2, 30), left * hump(j, middle), 0.05)
                << degrees << " " << j;
    }
}

TEST_F(WaveResults, TwoPassesAddTheirEnergiesAndForces) {
    lay_out(4, 3);
    wave.irs = 2;
    wave.iwet = -1;
    const auto sea = [](float height, float period, float direction, float stress) {
        wave.wv_height_calc(1, 1) = wave.wv_height_calc(4, 3) = height;
        wave.wv_period.fill(period);
        wave.wv_dir.fill(direction);
        for_each_wave_cell([&](int i, int j) { wave.rs_xx(i, j) = stress * float(i); });
        wave_fields();
    };
    begin_pass(first_pass, lower_left);
    sea(2, 10, 45, -3);
    wave.wv_height2 = wave.wv_height_calc;
    wave.wv_period2 = wave.wv_period;
    wave.wv_dir2 = wave.wv_dir;
    wave.swell_dir(2, 1) = 20;
    wave.brk_flag(2, 1) = 1;
    wave.wv_setup(1, 1) = 0.25f;
    write_results();
    EXPECT_CONTAINS(read("setup.dat"), " 7\n  0.000  0.000  0.000\n");
    EXPECT_CONTAINS(read("setup.dat"), "  0.000  0.000  0.250\n   1.0000   0.0000   0.0000\n");
    EXPECT_CONTAINS(read("setup.dat"), "    0.    0.    1.\n    0.    0.    0.\n");

    begin_pass(second_pass, upper_right);
    sea(2, 6, -45, -1);
    write_results();
    EXPECT_FLOAT_EQ(wave.wv_height(1, 1), std::sqrt(8.0f));
    EXPECT_FLOAT_EQ(wave.wv_period(1, 1), 8);
    EXPECT_NEAR(wave.wv_dir(1, 1), 90, 1e-3);
    EXPECT_FLOAT_EQ(wave.rs_gradx(2, 2), 0.1f - 0.3f);
    EXPECT_FLOAT_EQ(wave.swell_dir(3, 3), 20);
    EXPECT_EQ(wave.brk_flag(3, 3), 1);
    EXPECT_EQ(wave.wv_setup(4, 3), 0.25f);
}

TEST_F(WaveResults, SetUpLevels) {
    const struct {
        int irs, irunup;
        float setup, height, depth, bed, reported_setup, level;
    } cases[] = {{1, 0, 0.0f, 1, 5, 5, 0.0f, 0.8f},         {1, 2, 0.0f, 1, 5, 5, 0.0f, 0.5f},
                 {2, 0, -0.02f, 1, 5, 5, 0.28f, 0.78f},     {2, 0, 0.2f, 0.2f, 1, 1, 0.5f, 0.8f},
                 {2, 2, 0.2f, 0.2f, 1, 1, 0.2f, 0.5f},      {2, 0, 0.0f, 0, -2, -2, 0.0f, 0.0f},
                 {2, 0, 0.0f, 0.2f, 0.01f, -1, 1.1f, 1.1f}, {2, 0, 0.4f, 0, -1, -1, 0.0f, 0.0f},
                 {2, 0, 0.0f, 1, 4, -2, 0.3f, 0.8f},        {2, 0, 0.0f, 0, 5, 5, 0.3f, 0.3f}};
    // The water stands 0.3 m above the datum, by the spectrum's record or by the field of water levels.
    for (const float by_field : {0.0f, 0.3f}) {
        for (const auto& c : cases) {
            lay_out(3, 3);
            wave.irs = c.irs;
            wave.irunup = c.irunup;
            wave.water_level = 0.3f - by_field;
            wave.level_base.fill(by_field);
            wave.wv_setup(2, 2) = c.setup;
            wave.wv_height(2, 2) = c.height;
            wave.tot_depth(2, 2) = c.depth;
            wave.depth_in(2, 2) = c.bed + by_field;
            wave.runup_cells = {{.cell = {2, 2}}};
            wave_setup_levels();
            EXPECT_NEAR(wave.wv_setup(2, 2), c.reported_setup, 1e-6) << &c - cases;
            EXPECT_NEAR(wave.setup_level(2, 2), c.level, 1e-6) << &c - cases;
        }
    }
}

// A lone wall in a row of water at the end of the grid, and one right across it, also in a calm; and a beach
// at low water. The opposite side has no sea, and frequencies so narrow that its pass is not marched.
TEST_F(WaveResults, NoRunUpStandsOnWallsAndACalmSideChangesNoLevel) {
    const test_sea sea{.frequencies = 20, .lowest = 0.06, .step = 0.005},
        none{.height = 0, .frequencies = 20, .lowest = 0.06, .step = 0.005};
    const struct {
        test_sea first;
        int half_width;
        const char* water_level;
    } cases[] = {{sea, 0, "0"}, {sea, 3, "0"}, {none, 3, "0"}, {sea, 0, "-1"}};
    write("wave.spc", none.header() + none.record("1 0 0 0.1 0 0 0 0"));
    for (const auto& c : cases) {
        write("case.eng", c.first.header() + c.first.record("1 0 0 0.1 " + std::string(c.water_level)));
        depths(12, 7, 20,
               [&](int i, int j) { return i == 12 && std::abs(j - 4) <= c.half_width ? -2 : 3 - 0.2 * i; });
        array2<float> levels(12, 7);
        for (const char* passes : {"iview 0", "iview 1", "iview 2"}) {
            options("iprp 0 irs 2 irunup 1 " + std::string(passes));
            run();
            for_each_wave_cell([&](int i, int j, wave_cell cell) {
                float& level = levels(cell.i, cell.j);
                if (wave.wave_pass == only_pass) level = wave.setup_level(i, j);
                EXPECT_LT(level, 1) << &c - cases << " " << cell.i << " " << cell.j;
                EXPECT_NEAR(wave.setup_level(i, j), level, 0.03) << passes << " " << cell.i << " " << cell.j;
            });
        }
    }
}

std::string repeated(const std::string& field, int count) {
    std::string text;
    while (count-- > 0) text += field;
    return text;
}

TEST_F(WaveResults, FieldFilesAreTheSameFromEveryCorner) {
    const auto block = [](const std::string& usual, const std::string& marked) {
        return repeated(usual, 16) + "\n" + marked + "\n" + repeated(usual, 16) + "\n" + usual + "\n";
    };
    for (int corner = 0; corner < 4; ++corner) {
        lay_out(17, 2, corner);
        wave.ibk = 1;
        wave.irs = 2;
        wave.iwet = -3;  // files of the total, the swell and the sea
        wave.spec_date = 2013051;
        wave.spec_time = 600;
        const wave_orientation turn = wave.orientation();
        const auto [i, j] = turn.to_comp({17, 2});
        wave.wv_height_calc(i, j) = 1.2346f;
        wave.wv_period.fill(8);
        wave.wv_period(i, j) = 1000;
        wave.wv_dir.fill(10 - turn.degrees());
        wave.wv_dir(i, j) = -500;
        wave.swell_height(i, j) = 0.75f, wave.sea_height(i, j) = 0.5f;
        wave.swell_period(i, j) = 12, wave.sea_period(i, j) = 4;
        wave.swell_dir.fill(20 - turn.degrees()), wave.sea_dir.fill(-30 - turn.degrees());
        wave.wv_setup(i, j) = -0.05f;
        wave.brk_flag(i, j) = 1;
        wave.rs_gradx(i, j) = turn.vec_to_comp({0.25f, -0.5f}).x;
        wave.rs_grady(i, j) = turn.vec_to_comp({0.25f, -0.5f}).y;
        write_results();

        const std::string head = " 17 2 10\n 201305100600\n";
        EXPECT_EQ(read("wavfld"),
                  head + block("  0.000", "  1.235") + block("  8.0", "*****") + block("  10.0", " -99.9"));
        EXPECT_EQ(read("total.wav"), read("wavfld"));
        EXPECT_EQ(read("swell.wav"),
                  head + block("  0.000", "  0.750") + block("  0.0", " 12.0") + block("  20.0", "  20.0"));
        EXPECT_EQ(read("sea.wav"),
                  head + block("  0.000", "  0.500") + block("  0.0", "  4.0") + block(" -30.0", " -30.0"));
        EXPECT_EQ(read("break"), head + block("    0", "    1"));
        EXPECT_EQ(read("setup.wav"), head + block("  0.000", " -0.050") + block("   0.0000", "   0.5673") +
                                         block("   10.", " -280."));
        EXPECT_EQ(read("radstress"), head + repeated(" 0", 32) + " 0.25 -0.5\n" + repeated(" 0", 34) + "\n");
    }
}

TEST_F(WaveResults, PointFilesToTheColumn) {
    lay_out(4, 3, lower_right);
    wave.wave_origin_x = 500000;
    wave.wave_grid_sin = 1;
    wave.wave_grid_cos = 0;
    wave.wave_grid_angle = 90;
    wave.kout = wave.inest = wave.icur = 1;
    wave.kout_cells = wave.nest_cells = {{3, 2}};
    wave.iprp_run = 0;
    wave.nf_in = 6;
    for (int f = 1; f <= 6; ++f) wave.freq_in(f) = 0.125f * float(f);
    wave.nf_calc = wave.nd_in = wave.nd_calc = 2;
    wave.freq_calc(1) = 0.25f;
    wave.freq_calc(2) = 0.5f;
    wave.dfreq_calc.fill(0.25f);
    wave.spec_save.alloc(2, 2, 2, 1.0f);
    wave.spec_save(1, 2, 1) = wave.spec_save(2, 2, 1) = 20001;
    wave.wv_height_calc(2, 2) = 1.5f;
    wave.wv_period(2, 2) = 8;
    wave.wv_dir(2, 2) = 10;
    wave.swell_height(2, 2) = 1.25f;
    wave.sea_period(2, 2) = 4;
    wave.curr_u(1, 2) = 0.5f;
    wave.water_level = 0.25f;
    write_results();

    const std::string frequencies =
        "  0.1250000E+00  0.2500000E+00  0.3750000E+00  0.5000000E+00  0.6250000E+00\n  0.7500000E+00\n";
    const std::string rows =
        "    0.500    0.500\n    1.000    1.000\n    10001    1.000\n    20001    1.000\n"
        "    10000    0.500\n    0.000    0.000\n";
    EXPECT_EQ(read("spec.out"), " 6 2\n" + frequencies + "            7    3    2   90   1.500\n" + rows);
    EXPECT_EQ(read("selhts.out"),
              "            7    3    2  1.500  8.00  100.0    1.25  0.00    0.0    0.00  4.00"
              "    0.0     0  1.000   1.25\n");
    EXPECT_EQ(read("nest.out"),
              " 6 2 1 90\n" + frequencies +
                  "            7    0.00    5.73  0.1250    0.25      499985.00          25.00   1.500"
                  "  180.0000\n" +
                  rows);
}

TEST_F(WaveResults, LevelsFarFromTheDatumKeepTheirColumn) {
    for (const auto& [level, text] :
         {std::pair{636.125f, "     0 636.12   0.00\n"}, {-21.25f, "     0 -21.25   0.00\n"}}) {
        lay_out(4, 3);
        wave.kout = 1;
        wave.kout_cells = {{3, 2}};
        wave.water_level = level;
        write_results();
        EXPECT_TRUE(read("selhts.out").ends_with(text)) << read("selhts.out");
    }
}

TEST_F(WaveResults, LatticeOfPointsIsInterpolated) {
    lay_out(4, 3);
    wave.wave_origin_x = 100;
    for_each_wave_cell([](int i, int j) {
        wave.wv_height_calc(i, j) = i == 4 ? 0 : float(i + 2 * j);
        wave.wv_period(i, j) = i == 4 ? 1 : 8;
        wave.wv_dir(i, j) = 30;
    });
    write("simgrid.dat", "97 0 0\n3 1 20\n");
    write_results();
    EXPECT_EQ(read("wave.pts"),
              "       7\n"
              "     107.000      10.000   4.20    8.0   30.0\n"
              "     127.000      10.000   6.00    8.0   30.0\n"
              "     147.000      10.000   0.00    1.0    0.0\n");
}

// Each pass writes the cell's spectrum with its own height, and a nested grid begins with it.
TEST_F(WaveResults, SpectraAtACellHoldTheWavesThere) {
    const test_sea coarse{.narrowness = 4}, fine{.frequencies = 24, .lowest = 0.05},
        wide{.frequencies = 12, .lowest = 0.06, .step = 0.04},
        calm{.height = 0, .frequencies = 12, .lowest = 0.06, .step = 0.04};
    const struct {
        std::string options, wind;
        test_sea sea;
        std::vector<double> angles;
    } cases[] = {{"iprp -1", " 0 0", coarse, {0}},
                 {"iprp 1", " 0 0", fine, {0}},
                 {"iprp 0", " 30 0", calm, {0}},  // the wind adds a frequency above the last
                 {"iprp 0 iview 1", " 30 180", wide, {0, 180}}};
    depths(20, 5, 250, [](int, int) { return 10; });
    for (const auto& c : cases) {
        write("case.eng", c.sea.header() + c.sea.record("1" + c.wind + " 0 0"));
        options(c.options + " kout 1 10 3 inest 1 10 3");
        run();
        const std::vector<double> values = numbers_in(read("spec.out"));
        const std::size_t densities = std::size_t(35 * c.sea.frequencies), record = 5 + densities;
        ASSERT_EQ(values.size(), 2 + c.sea.frequencies + c.angles.size() * record) << c.options;
        const double bin = c.sea.step * M_PI / (c.angles.size() == 1 ? 36 : 35);
        for (std::size_t pass = 0; pass < c.angles.size(); ++pass) {
            const auto header = values.begin() + 2 + c.sea.frequencies + std::ptrdiff_t(pass * record);
            EXPECT_EQ(header[3], c.angles[pass]) << c.options;
            EXPECT_GT(header[4], 0.1) << c.options;
            const double energy = std::accumulate(header + 5, header + std::ptrdiff_t(record), 0.0) * bin;
            EXPECT_NEAR(4 * std::sqrt(energy) / header[4], 1, 0.01) << c.options;
        }

        write("case.eng", read("nest.out"));
        options(c.options + " ibnd 1");
        const std::string console = run(), label = "Check 4*sqrt(E) =";
        EXPECT_NEAR(
            std::stod(console.substr(console.find(label) + label.size())) / values[6 + c.sea.frequencies], 1,
            0.01)
            << c.options;
    }
}

// The datasets of the data file, each with its shape and location.
std::string datasets_of(const std::string& name) {
    const hid_t file = H5Fopen(name.c_str(), H5F_ACC_RDONLY, H5P_DEFAULT);
    std::string text;
    for (const std::string set : {"Wave", "RadStress", "Height", "Period", "Direction",
                                  "Breaking_Dissipation", "Depth", "Water_Level", "Currents"}) {
        if (H5Lexists(file, ("Dataset/" + set).c_str(), H5P_DEFAULT) <= 0) continue;
        const hid_t group = H5Gopen2(file, ("Dataset/" + set).c_str(), H5P_DEFAULT);
        const std::string shape = plain_dataset(group, "Values");
        text += set + " " + shape.substr(0, shape.find(']') + 1);
        for (const char* attribute : {"DatasetLocation", "DatasetLocationI", "DatasetLocationJ", "Reftime"})
            if (H5Aexists(group, attribute) > 0) text += " " + plain_attribute_value(group, attribute);
        EXPECT_EQ(plain_attribute_value(group, "TimeUnits"), "Hours");
        text += "\n";
        H5Gclose(group);
    }
    H5Fclose(file);
    return text;
}

std::vector<double> stored(const std::string& name) {
    return plain_file_values("case_out.h5", "Dataset/" + name);
}

TEST_F(WaveResults, DataFileOfARunAlone) {
    place_grid("0 0 5");
    options("izelb 1");
    const test_sea sea{.direction = -10};
    write("case.eng", sea.header() + sea.record("3 0 0 0.1 0") + sea.record("6 0 0 0.1 0"));
    run();
    run();  // begins the file afresh
    EXPECT_EQ(datasets_of("case_out.h5"),
              "Wave float [2 30 2] 0 0\nHeight float [2 30] 0\nPeriod float [2 30] 0\n"
              "Direction float [2 30] 0\n");
    EXPECT_EQ(stored("Height/Times"), std::vector({3.0, 6.0}));
    EXPECT_NEAR(stored("Direction/Values")[12], 355, 0.1);
    EXPECT_NEAR(stored("Wave/Values")[25], -std::sin(M_PI / 36), 0.003);
    EXPECT_FALSE(std::filesystem::exists("case.wav"));
}

TEST_F(WaveResults, DataFileOfASteeredRun) {
    place_grid("0 0 90");
    options("izelb 1 ibreak 2");
    timing.ref_julian = 2450;
    hotstart.cold_start = false;
    timing.time_sec_dp = 7200;
    steer.steering_interval = 1800;
    run_steered(1);
    wave.level_base(2, 1) = 0.5f;
    wave.curr_u_base(2, 1) = 0.25f;
    run_steered(2);
    EXPECT_EQ(
        datasets_of("case_out.h5"),
        "Wave float [2 30 2] 0 0 2450\nRadStress float [2 30 2] 0 0 2450\nHeight float [2 30] 0 2450\n"
        "Period float [2 30] 0 2450\nDirection float [2 30] 0 2450\nBreaking_Dissipation float [2 30] 0 "
        "2450\n"
        "Depth float [2 30] 0 2450\nWater_Level float [2 30] 0 2450\nCurrents float [2 30 2] 0 4 2450\n");
    EXPECT_EQ(stored("Depth/Times"), std::vector({2.0, 2.5}));
    EXPECT_EQ(stored("Depth/Values")[31], 10.5);
    EXPECT_EQ(stored("Water_Level/Values")[31], 0.5);
    EXPECT_NEAR(stored("Currents/Values")[63], 0.25, 1e-6);
}

}  // namespace
}  // namespace kor
