// The wave model's set-up files: simulation file, options, depths, water levels, structures and fields.
#include <gtest/gtest.h>

#include <cmath>

#include "expectations.h"
#include "state/wave_state.h"
#include "support/wave_case.h"
#include "wave/input/cycles.h"
#include "wave/input/wave_input.h"
#include "wave/wave.h"

namespace kor {
namespace {

struct WaveInput : testing::Test, wave_case {
    void spectra(int count, const std::string& rest = " 0 0 0.1 0", const test_sea& sea = {}) {
        std::string text = sea.header();
        for (int n = 1; n <= count; ++n) text += sea.record(std::to_string(n) + rest);
        write("case.eng", text);
    }
};

TEST_F(WaveInput, SimulationFileNamesEveryFileInItsOwnFolder) {
    write("runs/bay.sim",
          "KORX      100.5 200 30\nDEP   d:/other/bay.dep\nSPEC2     second.spc\nSPECX first.eng\n"
          "ETA   tide.eta\nNOISE x.y\n\n");
    wave_sim_read("runs/bay.sim");
    EXPECT_EQ(wave.dep_file, "runs/bay.dep");
    EXPECT_EQ(wave.spec2_file, "runs/second.spc");
    EXPECT_EQ(wave.spec_file, "runs/first.eng");
    EXPECT_EQ(wave.level_file, "runs/tide.eta");
    EXPECT_EQ(wave.opts_file, "runs/options.std");
    EXPECT_EQ(wave.zelb_file, "runs/tide_out.h5");
    EXPECT_EQ(wave.wave_origin_x, 100.5);
    EXPECT_FLOAT_EQ(wave.wave_grid_sin, 0.5f);
    wave_sim_read("runs\\bay.sim");
    EXPECT_EQ(wave.dep_file, "runs\\bay.dep");

    const struct {
        const char *name, *text, *depth_file, *data_file;
    } cases[] = {
        {"runs/a.sim", "TUNDA     0 0 0\nZELB  mine.h5\nDEP   a.dep\n", "runs/a.dep", "runs/mine.h5"},
        {"runs/a.sim", "kor       0 0 0\nDEP   a.dep\n", "runs/dep.in", "runs/kor-wave_out.h5"},
        {"runs/a.sim", "QORBEL    0 0\nDEP   a.dep\n", "dep.in", "kor-wave_out.h5"},
        {"none1.sim", "KOR       0 0 0\nDEP   a.dep\n", "dep.in", "kor-wave_out.h5"}};
    for (const auto& c : cases) {
        write(c.name, c.text);
        wave_sim_read(c.name);
        EXPECT_EQ(wave.dep_file, c.depth_file) << c.text;
        EXPECT_EQ(wave.zelb_file, c.data_file) << c.text;
    }
}

std::vector<float> all_options() {
    const auto& w = wave;
    std::vector<float> values = {w.akap, w.bf, w.ark, w.arkr};
    for (const int value :
         {w.iprp,  w.icur,  w.ibk,    w.irs,  w.kout, w.ibnd,  w.iwet,  w.ibf,   w.iark,  w.iarkr, w.iwvbk,
          w.nonln, w.igrav, w.irunup, w.imud, w.iwnd, w.isolv, w.izelb, w.iproc, w.iview, w.iroll, w.inest})
        values.push_back(float(value));
    return values;
}

void read_options(const std::string& text) {
    text_stream in = text_stream::from_text(text, "case.std");
    wave_read_options(in);
}

TEST_F(WaveInput, BothFormsOfTheOptionsGiveTheSameSettings) {
    const std::vector<float> expected = {2.5f, 0.02f, 0.8f, 0.6f, 3,  4,  5,  6,  -2, 7, 8,  9,  10,
                                         11,   12,    13,   14,   15, 16, 17, 18, 19, 1, 20, 21, 1};
    const std::vector<wave_cell> observed = {{1, 2}, {3, 4}}, nested = {{5, 6}};
    for (const char* text :
         {"\n \n3 4 5 6 -2 7 8 9 10 11 2.5 0.02 0.8 0.6 12 13 14 15 16 17 18 19 8 20 21\n1 2 99\n3 4\n1\n5 "
          "6\n",
          "\n  !free\n0.6 !arkr\n0.8 !ark\n11 !iarkr\n10 !iark\n3 !iprp\n4 !icur\n5 !ibreak\n6 !irs\n\n-2 "
          "!kout\n"
          "1 2 3\n4\n7 !ibnd\n8 !iwet\n9 !ibf\n2.5 !akap\n0.02 !bf\n12 !iwvbk\n13 !nonln\n14 !igrav\n"
          "15 !irunup\n16 !imud\n17 !iwnd\n18 !isolv\n19 !izelb\n8 !iproc\n20 !iview\n21 !iroll\n1 !inest\n5 "
          "6\n"
          "text ends the options\n0 !iprp\n"}) {
        read_options(text);
        EXPECT_EQ(all_options(), expected) << text;
        EXPECT_EQ(wave.kout_cells, observed);
        EXPECT_EQ(wave.nest_cells, nested);
    }
}

TEST_F(WaveInput, OptionsAreLimitedAndOverridden) {
    options("akap 5 ibf 1 bf 2 ark 3 iark 1 arkr 0.4 iwvbk 3");
    const std::string console = run();
    EXPECT_CONTAINS(console, "*** diffraction coef akap > 4, reset to 4 ***");
    EXPECT_CONTAINS(console, "*** bed friction index bf > 3, reset to 1 ***");
    EXPECT_CONTAINS(console,
                    "\n 4.0000  1.0000  1.0000  0.0000   2       0       0       0       1       0\n");

    const std::string values_24 = "9 9 2 9 -1 9 1 0 0 0 3.0 0 0.5 0.3 4 0 0 0 0 0 0 0 1 0";
    write("std.dat", values_24);
    read_options("0 0 1 1 0\n");
    EXPECT_EQ(std::vector({wave.iprp, wave.ibk, wave.irs, wave.kout, wave.ibnd, wave.iwet, wave.iwvbk}),
              std::vector({0, 2, 1, 0, 0, 1, 4}));
    write("std.dat", values_24 + " 0");
    read_options("0 0 3 1 0\n2 2\n");
    EXPECT_EQ(wave.kout, -1);
    EXPECT_EQ(wave.ibk, 3);
}

TEST_F(WaveInput, DepthsAreCleanedAndWidthsFollowTheFirstLine) {
    const std::string rows = "1 2 -35\n0.005 5\n6\n";
    const struct {
        std::string text;
        float last_dx, last_dy;
        const char* message;
    } cases[] = {{"3 2 25\n" + rows, 25, 25, ""},
                 {"3 2 25 40\n" + rows, 25, 40, "Constant dy= 40"},
                 {"3 2 25 999\n" + rows + "10 20\n30\n5 7\n", 30, 7, "*** Variable dx and dy arrays ***"},
                 {"3 2 25 999\n" + rows + "10 20\n", 25, 25, "*** Incomplete dx dy arrays ***"},
                 {"3 2 25\n" + rows + "7 7 7\n", 25, 25, "line 5 (the last): 7 7 7"},
                 {"3 2 25\n1 2 -35 7\n0.005 5 6 7\n", 25, 25, "The rows of the depth file are longer"}};
    for (const auto& c : cases) {
        write("case.dep", c.text);
        EXPECT_CONTAINS(run(), c.message);
        EXPECT_EQ(wave.dx_in(3), c.last_dx) << c.text;
        EXPECT_EQ(wave.dy_in(2), c.last_dy) << c.text;
    }
    expect_values(wave.depth_base, {0.005f, 5, 6, 1, 2, -35});
    EXPECT_FLOAT_EQ(wave.hs_in, 0.78f);  // the spectrum of 1 m cannot stand in 1 m of water
    options("iwet 1");
    run();
    EXPECT_EQ(wave.tot_depth(1, 1), wave_land_depth);
}

TEST_F(WaveInput, EachSpectrumHasItsWaterLevelsWithTheGapsFilled) {
    depths(2, 5, 10, [](int i, int j) { return i == 1 ? 10 : 5 + j; });
    write("eta.in", "title\n1\n1 1 1 1 1\n1 1 1 1 1\n2\n0.9 950\n0.6 0.6\n-999 0.3\n0.4 0.4\n-999 0.1\n\n");
    for (const int count : {2, 3}) {  // the third spectrum finds no new field
        spectra(count);
        run();
        expect_values(wave.level_base, {0.4, 0.1, 0.4, 0.4, 0.5, 0.3, 0.6, 0.6, 0.6, 0.0});
        EXPECT_FLOAT_EQ(wave.tot_depth(2, 3), 8.3f);
    }
}

TEST_F(WaveInput, StructuresFollowTheWaterLevel) {
    depths(12, 5, 10, [](int, int) { return 1.5; });
    write("case.struct",
          "12\n2 3\n3 3 1 0.7\n4 3 3 1.0\n4 2 3 0.04\n4 4 3 9\n5 3 6 2.5\n6 3 7 1.0\n7 3 4 -1\n"
          "8 3 5\n9 3 2 3.0\n10 3 2 -1\n13 3 1\n");
    const auto field = [](double level) {
        return "x\n" + field_rows(12, 5, [=](int, int) { return level; });
    };
    write("eta.in", "title\n" + field(0.3) + field(0.5));
    for (const auto& [count, level] : {std::pair{1, 0.3f}, {2, 0.5f}}) {
        spectra(count);
        const std::string console = run();
        const float expected[] = {-10, 0.7f, 1.5f, 2.5f, 1.5f, 1, 1.5f, -3, 1.5f};  // at the datum
        for (int i = 2; i <= 10; ++i) EXPECT_NEAR(wave.depth_in(i, 3), expected[i - 2] + level, 1e-6) << i;
        ASSERT_EQ(wave.barrier_cells.size(), 3u);
        EXPECT_FLOAT_EQ(wave.barrier_cells[1].depth_before, 1.5f + level);
        EXPECT_FLOAT_EQ(wave.mound_cells[1].value, -1.5f);
        EXPECT_FLOAT_EQ(wave.mound_level(1), 1 + level);
        EXPECT_FLOAT_EQ(wave.runup_cells[0].value, 3 - level);
        EXPECT_FLOAT_EQ(wave.runup_cells[1].value, -1.5f - level);
        EXPECT_EQ(wave.struc_col_min, 3);
        EXPECT_EQ(wave.irs, 2);
        for (const char* total :
             {"1 Cell(s)= 2", "2 Cell(s)=   2", "3 Cell(s)= 1", "6 Cell(s)= 1", "4/5 Cell(s)= 2"})
            EXPECT_CONTAINS(console, std::string("Total Struc ") + total);
    }
}

// Flats with land, a reef, a floating breakwater and one whose crest stands dry, all under a surge.
TEST_F(WaveInput, TheSameWaterGivesTheSameWavesWhereverItsLevelIsTold) {
    constexpr double surge = 2.5;
    const test_sea sea{.height = 1.5};
    const auto is_crest = [](int i, int j) { return i == 8 && j <= 3; };
    for (const std::string wind : {" 0 0", " 10 90"}) {  // the second one lets the waves in from the side
        options(wind == " 0 0" ? "iprp 1" : "iprp 2");
        const auto lay = [&](double in_depths, double in_record) {
            depths(12, 5, 10,
                   [&](int i, int j) { return in_depths + (is_crest(i, j) ? -1 : 0.6 + 0.2 * j); });
            std::string structures = "6\n10 2\n9 5 3 1\n4 3 1 " + std::to_string(in_depths + 0.2) + "\n";
            for (int j = 1; j <= 3; ++j)
                structures += "8 " + std::to_string(j) + " 7 " + std::to_string(in_depths + 1) + "\n";
            write("case.struct", structures);
            write("case.eng", sea.header() + sea.record("1" + wind + " 0.1 " + std::to_string(in_record)));
        };
        array2<float> expected;
        const auto compare = [&](const char* told_by) {
            ASSERT_EQ(wave.wv_height.extent(), expected.extent());
            for (int j = 1; j <= wave.nj_c; ++j)
                for (int i = 1; i <= wave.ni_c; ++i)
                    EXPECT_NEAR(wave.wv_height(i, j), expected(i, j), 1e-4)
                        << told_by << wind << i << " " << j;
        };
        lay(surge, 0);
        run();
        expected = wave.wv_height;
        lay(0, surge);
        run();
        compare("the spectrum");
        lay(-180, 180 + surge);
        run();
        compare("the spectrum, on a lake");

        lay(0, 0);
        write("eta.in", "title\n1\n" + field_rows(12, 5, [](int, int) { return surge; }));
        run();
        compare("the field of levels");
        run_steered(1);
        wave.level_base.fill(surge);
        for (int j = 1; j <= 3; ++j) wave.dry_base(8, j) = 1;
        run_steered(2);
        compare("the flow");
        std::filesystem::remove("eta.in");
    }
}

TEST_F(WaveInput, RunUpCellsAreFoundOnTheBeach) {
    for (const auto& [level, land_at_any_level] : {std::pair{0, 0}, {0, 1}, {180, 0}, {-50, 0}}) {
        options("irunup 1 iwet " + std::to_string(land_at_any_level));
        depths(8, 3, 10, [=](int i, int) { return 4 - i - level; });
        spectra(1, " 0 0 0.1 " + std::to_string(level));
        EXPECT_CONTAINS(run(), "*** Automatic Runup trigger ***");
        ASSERT_EQ(wave.runup_cells.size(), 9u) << level;  // depths 0, -1 and -2
        EXPECT_EQ(wave.runup_cells[2].cell, (wave_cell{6, 1}));
        EXPECT_EQ(wave.runup_cells[2].value, float(2 + level));
    }
    // A steered run whose lake lies high above the datum, as seen before the flow's level is known
    depths(8, 3, 10, [](int i, int) { return 4 - i - 180; });
    spectra(1, " 0 0 0.1 0");
    EXPECT_CONTAINS(run(), "No run-up is computed");
}

TEST_F(WaveInput, LocalStructureFileGoesFirstUnlessItIsEmpty) {
    write("case.struct", "1\n3 3\n");
    for (const auto& [text, column] : {std::pair{"", 3}, {"1\n4 3\n", 4}}) {
        write("struct.dat", text);
        run();
        EXPECT_EQ(wave.feature_cells.at(0).cell.i, column);
    }
    write("struct.dat", "1\n4 3\n5 3\n");
    EXPECT_CONTAINS(run(),
                    "more numbers than its first line says; the rest is not read\n  struct.dat, line 3");
}

TEST_F(WaveInput, WhatIsLeftOutIsReported) {
    EXPECT_CONTAINS(run(), "Could not find the structure file");
    EXPECT_FALSE(std::filesystem::exists("case.struct"));

    const std::pair<const char*, const char*> files[] = {{"WIND", "wind"},
                                                         {"ETA", "water-level"},
                                                         {"FRIC", "friction"},
                                                         {"MUD", "mud"},
                                                         {"SPEC2", "second wave"},
                                                         {"FREF", "forward reflection"},
                                                         {"BREF", "backward reflection"}};
    std::string sim = read("case.sim");
    for (const auto& [keyword, kind] : files) sim += std::string(keyword) + "   no_such.file\n";
    write("case.sim", sim);
    options("iprp 0 ibf 1 iark 2 iarkr 2 iview 2");
    write("case.std", read("case.std") + "and\n1 !irs\n");
    const std::string console = run();
    for (const auto& [keyword, kind] : files)
        EXPECT_CONTAINS(console, "Could not find the " + std::string(kind) + " file:\n  no_such.file");
    EXPECT_CONTAINS(console, "are not read:\n  case.std, line 7: and\n  case.std, line 8 (the last): 1 !irs");
    EXPECT_FALSE(stopped);
}

TEST_F(WaveInput, WhatIsNotReadAsItWasMeantIsNamed) {
    const std::string sim = read("case.sim"), sound_structures = "3\n2 2 ! land\n3 2 4\n2 3 4 1.5\n";
    write("case.struct", sound_structures);
    const std::string row = "0,0200 0,0200 0,0200 0,0200 0,0200 0,0200\n", comma = "A comma ends a number";
    const struct {
        std::string file, text, warning;
    } cases[] = {
        {"case.sim", sim + "! A remark\n\n", ""},
        {"case.sim", sim + " dep  new.dep\nfric new.dat\n",
         "begin with no keyword, and are not read:\n  case.sim, line 7:  dep  new.dep\n  case.sim, line 8"},
        {"case.struct", "", ""},
        {"case.struct", "0\n", ""},
        {"case.struct", "3\n2 2\n3 2 4\n", "ends before its last cell:\n  case.struct\n  Cells: 2 of 3"},
        {"case.struct", "2\n2 2 4 abc\n3 2\n", "row, type and value:\n  case.struct, line 2: 2 2 4 abc"},
        {"case.struct", "2\n2 2 4 -1,5\n3 2 4 -1,5\n", comma},
        {"friction.dat", "6 5\n" + row + row + row + row + row, comma},
        {"mud.dat", "6 5 10\n" + row + row + row + row + row, comma},
    };
    options("ibf 1 imud 0");
    for (const auto& c : cases) {
        const std::string sound = c.file.ends_with(".dat") ? "" : read(c.file);
        write(c.file, c.text);
        const std::string console = run();
        EXPECT_EQ(count_of(console, "WARNING"), c.warning.empty() ? 0 : 1) << console;
        EXPECT_CONTAINS(console, c.warning);
        if (sound.empty())
            std::filesystem::remove(c.file);
        else
            write(c.file, sound);
    }
}

TEST_F(WaveInput, FrictionAndMud) {
    options("ibf 1 bf 0.06");
    EXPECT_CONTAINS(run(), "WARNING: A friction coefficient so large for the waves counts as Manning's n");
    EXPECT_EQ(wave.ibf, 3);  // so large a coefficient is taken for Manning's n
    const double roughness = 0.0036 / std::cbrt(10.0);
    EXPECT_NEAR(wave.bfric(2, 2), 9.806 * roughness, 1e-6);
    EXPECT_NEAR(wave.fric_max, roughness, 1e-7);  // for the rules on currents

    write("friction.dat", "6 5\n" + field_rows(6, 5, [](int i, int j) { return 0.002 * (i - 1) * j; }));
    write("mud.dat", "6 5 10\n" + field_rows(6, 5, [](int i, int j) { return 0.01 * i + 0.001 * j; }));
    run();
    EXPECT_FLOAT_EQ(wave.bfric(1, 4), 0.001f);
    EXPECT_FLOAT_EQ(wave.bfric(3, 4), 0.016f);
    EXPECT_FLOAT_EQ(wave.mud_visc(3, 4), 0.034f);
    EXPECT_LT(wave.wv_height(5, 4), wave.wv_height(5, 2));

    write("friction.dat", "6 5\n1 2\n");
    options("ibf 1 bf 0.02 imud 1");
    EXPECT_CONTAINS(run(), "*** Error reading friction field data ***");
    EXPECT_FLOAT_EQ(wave.bfric(3, 4), 0.02f);
    EXPECT_EQ(wave.mud_visc(3, 4), 0.0f);
}

std::string vector_records(int count) {
    std::string text = "6 5\n";
    for (int n = 1; n <= count; ++n)
        text += std::to_string(100 + n) + "\n" +
                field_rows(
                    6, 5, [=](int, int) { return 0.2 * n; }, [](int i, int) { return 0.01 * i; });
    return text;
}

std::vector<double> values_after(const std::string& console, const std::string& label) {
    std::vector<double> values;
    for (std::size_t at = console.find(label); at != std::string::npos; at = console.find(label, at + 1))
        values.push_back(std::stod(console.substr(at + label.size(), 30)));
    return values;
}

TEST_F(WaveInput, CurrentAndWindRecordsGoWithTheSpectra) {
    const test_sea sea, calm{.height = 0};
    write("case.eng", sea.header() + calm.record("1 0 0 0.1 0") + sea.record("2 0 0 0.1 0"));
    write("current.in", vector_records(2));
    options("icur 1 igrav 1");
    run();
    EXPECT_FLOAT_EQ(wave.curr_u(2, 2), 1.2f * 0.4f);  // the calm has used up its record
    EXPECT_FLOAT_EQ(wave.curr_v_face(3, 2), 1.2f * 0.025f);

    spectra(3);
    write("wind.dat", vector_records(2));
    options("icur 1 iprp 0");
    std::string console = run();
    EXPECT_EQ(values_after(console, "Current Index ="), std::vector({101.0, 102.0, 101.0}));
    EXPECT_EQ(values_after(console, "Wind Index ="), std::vector({101.0, 102.0, 101.0}));
    EXPECT_NEAR(wave.wind_speed, 0.1, 0.003);  // half the mean
    const std::string repeated = "WARNING: The wind file has fewer records than there are spectra";
    EXPECT_EQ(count_of(console, repeated), 1);

    console = run();  // the counter file makes this the second cycle
    EXPECT_EQ(values_after(console, "Wind Index ="), std::vector({101.0, 102.0, 101.0, 102.0}));
    EXPECT_EQ(values_after(console, "You are in Cycle"), std::vector({2.0, 2.0}));
    options("iprp 0 iwnd 1");
    EXPECT_EQ(count_of(run(), "Wind Index"), 0);

    options("iprp 0");
    write("wind.dat", vector_records(1));
    EXPECT_EQ(count_of(run(), repeated), 0);  // a single one serves all

    write("wind.dat", "another program's wind\n");
    const std::string passed_over = "and is not read:\n  wind.dat, line 1 (the last): another program's wind";
    console = run();  // with the wind of the spectra
    EXPECT_EQ(count_of(console, passed_over), 1) << console;
    EXPECT_EQ(count_of(console, "Wind Index"), 0);
}

TEST(WaveCycles, LabelInTheNameOfTheSimulationFile) {
    const std::tuple<const char*, bool, int> cases[] = {{"1wvsteer.sim", true, 1},
                                                        {"runs/17wvsteer.sim", true, 17},
                                                        {"c:\\a\\2wvsteer.sim", true, 2},
                                                        {"3/wvsteer.sim", true, 0},
                                                        {"bay1wvsteer.sim", true, 0},
                                                        {"1wvsteer/run.sim", false, 0},
                                                        {"a", false, 0}};
    for (const auto& [name, labelled, cycle] : cases) {
        EXPECT_EQ(read_cycle_label(name).labelled, labelled) << name;
        EXPECT_EQ(read_cycle_label(name).cycle, cycle) << name;
    }
}

TEST_F(WaveInput, AListOfASpectrumThatEndsWithinALineIsNamedOnce) {
    // The file has 5 frequencies and 35 directions.
    const std::string file =
        test_sea().header() + test_sea().record("7 0 0 0.1 0") + test_sea().record("8 0 0 0.1 0");
    const std::string sizes = "5 35";
    ASSERT_TRUE(file.starts_with(sizes)) << file.substr(0, 80);
    for (const char* first_line : {"5 35", "4 35", "6 35", "5 34"}) {
        wave_case c;
        c.write("case.eng", first_line + file.substr(sizes.size()));
        EXPECT_EQ(count_of(c.run(), "ends within a line"), first_line != sizes) << first_line;
    }
}

TEST_F(WaveInput, DecimalCommasAndMissingWindsAreNamedOnce) {
    const auto sea = [](const std::string& line) {
        return test_sea().header() + test_sea().record(line) + test_sea().record(line);
    };
    const std::array<std::string, 4> cases[] = {
        {"0,5 !bf\n", "1 5 0 0.1 0", "0,5 !bf", "missing"},
        {"0.5 !bf\n", "1 5 0 0,1 0", "1 5 0 0,1 0", "missing"},
        {"0 !iprp\n", "1 -999 0 0.1 0", "wind of a spectrum is missing", "comma"},
        {"1 !iprp\n", "1 -999 0 0.1 0", "", "missing"}};
    for (const auto& [options, line, warning, other] : cases) {
        wave_case c;
        c.write("case.std", options);
        c.write("case.eng", sea(line));
        const std::string console = c.run();
        if (!warning.empty()) EXPECT_EQ(count_of(console, warning), 1) << console;
        EXPECT_EQ(count_of(console, other), 0) << console;
    }
}

TEST_F(WaveInput, UnusableInputStopsWithItsFileLineAndValue) {
    const auto tenth = [](int, int) { return 0.1; };
    const std::string head = test_sea().header(), rows = field_rows(6, 5, tenth),
                      pairs = field_rows(6, 5, tenth, tenth);
    const struct {
        std::string options, file, text, message;
    } cases[] = {
        {"", "case.dep", "2501 5 10\n", "and has a limit of NI = 2500, NJ = 2500"},
        {"", "case.dep", "0 5 10\n", "case.dep, line 1 (the last): 0 5 10"},
        {"", "case.dep", "2 2 10\n1 x\n1 1\n", "case.dep, line 2: 1 x"},
        {"", "case.dep", "2500 2500 10\n1 1\n", "Could not read the depths"},
        {"", "case.dep", "1 1 10 999\n1\n10\n-4\n", "case.dep gives the width -4"},
        {"", "case.dep", "1 2 10 999\n1\n1\n10\n4\n", "The list of row widths ends too early"},
        {"", "case.std", "options\n1 !irs\n", "case.std, line 1: options"},
        {"", "case.std", "!irs\n", "case.std, line 1 (the last): !irs"},
        {"", "case.std", "1 0 0 0 2\n1 1\n", "Could not read an observation or nest cell"},
        {"", "case.std", "4001 !kout\n", "case.std asks for 4001"},
        {"", "case.std", "1 !inest\n7 1\n", "Nest cell 7 1 lies outside the wave grid of 6 by 5 cells"},
        {"", "case.eng", "51 35\n",
         "ERROR: Number of input frequencies 51\n  is larger than then maximum value of 50"},
        {"", "case.eng", "2 35\n0.1 0.2\n", "at least three frequencies"},
        {"", "case.eng", "3 35\n0.1 0.3 0.2\n", "positive and ascending"},
        {"", "case.eng", head + "7 0 north 0.1 0\n", "case.eng, line 3 (the last): 7 0 north"},
        {"", "case.eng", head + "7 0 0 0.1 0\n1 *****\n", "energies of spectrum 7\n  case.eng, line 4"},
        {"", "case.eng", head + "7 0 0 0.1 0\n175*-1\n", "Spectrum 7 has the energy -1"},
        {"iview 2", "wave.spc", "3 35\n1 2 3\n", "wave.spc has 3 and 35"},
        {"iview 2", "wave.spc", test_sea{.lowest = 0.09}.header(), "wave.spc has 0.09"},
        {"ibnd 1", "nest.dat", test_sea().header("2 0"), "no whole cycle"},
        {"iark 2", "forward.dat", "6 5 10.01\n" + rows, "Wrong forward reflection field file"},
        {"iarkr 2", "backward.dat", "5 6 10\n" + rows, "Wrong backward reflection field file"},
        {"", "mud.dat", "6 5 11\n" + rows, "Wrong mud field file"},
        {"ibf 1", "friction.dat", "6 4\n" + rows, "Wrong friction field file"},
        {"icur 1", "current.in", "5 6\n", " current field size does not match depth grid size"},
        {"icur 1", "current.in", vector_records(1) + "next\n", "Current Input Index Error"},
        {"iprp 0", "wind.dat", "6 5\n1\n" + rows, "Could not read the wind field"},
        {"iprp 0", "wind.dat", "6 5\n1\n" + pairs.substr(pairs.find('\n') + 1) + "2\n" + pairs,
         "Could not read the wind field"},
        {"", "wind1.dat", "one\n", "wind1.dat, line 1"},
        {"", "block.dat", "2\n3 3\n", "Could not read a blocked cell"},
    };
    for (const auto& c : cases) {
        wave_case damaged;
        damaged.options(c.options);
        damaged.write(c.file, c.text);
        EXPECT_CONTAINS(damaged.run(), c.message);
        EXPECT_TRUE(damaged.stopped) << c.text;
    }
}

}  // namespace
}  // namespace kor
