// The wave model's input spectra: the order in which they are read, and what is done to them before the
// march.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numeric>

#include "base/angles.h"
#include "base/calendar.h"
#include "expectations.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/steer_state.h"
#include "state/wave_state.h"
#include "support/wave_case.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave.h"

namespace kor {
namespace {

struct WaveSpectrum : testing::Test, wave_case {
    ~WaveSpectrum() override {
        hotstart = {};
        timing = {};
    }
    std::string run_sea(const test_sea& sea, const std::string& first_line = "1 0 0 0 0") {
        write("case.eng", sea.header() + sea.record(first_line));
        return run();
    }
    // Spectrum n is n / 2 m high.
    static std::string rising_seas(int count, const std::string& nested = "") {
        std::string text = test_sea().header(nested);
        for (int n = 1; n <= count; ++n)
            text += test_sea{.height = 0.5 * n}.record(std::to_string(n) + " 9 0 0.1 0 0 0 " +
                                                       std::to_string(0.5 * n));
        return text;
    }
    static int spectrum_in_hand() { return int(std::lround(2 * wave.hs_in)); }
};

float prepared_height() {
    return 4 * std::sqrt(std::accumulate(wave.spec2d.begin(), wave.spec2d.end(), 0.0f));
}

float prepared_direction() {
    float x = 0, y = 0;
    for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
        for (int f = 1; f <= wave.nf_calc; ++f) {
            x += wave.spec2d(f, d) * wave.dir_cos(d);
            y += wave.spec2d(f, d) * wave.dir_sin(d);
        }
    return std::atan2(y, x) / radians_per_degree;
}

TEST_F(WaveSpectrum, StampsAreTakenApartAndShown) {
    const std::tuple<const char*, int, int, const char*> cases[] = {
        {"201305211230", 2013052, 11230, " 201305211230"},
        {"201305100600", 2013051, 600, " 201305100600"},
        {"2013052112", 20130, 52112, "   2013052112"},
        {"13052112", 0, 13052112, "13052112"},
        {"0", 0, 1, "       1"}};
    for (const auto& [stamp, date, time, shown] : cases) {
        EXPECT_CONTAINS(run_sea({}, stamp + std::string(" 0 0 0 0")),
                        "\nWave Input Index =" + std::string(shown) + "\n");
        EXPECT_EQ(wave.spec_date, date);
        EXPECT_EQ(wave.spec_time, time);
    }
}

TEST_F(WaveSpectrum, SteeredCallsTakeOneEachAndBeginTheFileAgain) {
    write("case.eng", rising_seas(2));
    run_steered(1);
    EXPECT_EQ(wave.irs, 1);
    for (const char* name : {"case.sim", "case.std", "case.dep"}) std::filesystem::remove(name);
    wave.level_base.fill(0.5f);
    wave.curr_u_base(2, 2) = -999.0f;
    wave.dry_base(4, 3) = 1;
    for (const auto& [call, spectrum, index] : {std::tuple{2, 2, 2}, {3, 1, 3}, {4, 2, 4}, {5, 1, 5}}) {
        const std::string console = run_steered(call);
        EXPECT_EQ(count_of(console, "*** Reset Input Spectrum ***"), call % 2);
        EXPECT_EQ(spectrum_in_hand(), spectrum);
        EXPECT_EQ(wave.spec_time, index);
        EXPECT_EQ(wave.wind_speed, 0.0f);
    }
    EXPECT_EQ(wave.tot_depth(2, 2), 10.5f);
    EXPECT_EQ(wave.curr_u(2, 2), 0.0f);
    EXPECT_EQ(wave.tot_depth(4, 3), wave_land_depth);
}

// It takes one for its start and one for the end of each interval. A single one is meant to serve them all.
TEST_F(WaveSpectrum, ASteeredRunWarnsAtItsStartOfMissingSpectra) {
    steer.steering_interval = 3600.0f;
    for (const auto& [hours, spectra, warnings] :
         {std::tuple{2.0f, 3, 0}, {2.0f, 2, 1}, {2.1f, 3, 1}, {2.1f, 1, 0}}) {
        timing.time_end = 3600.0f * hours;
        write("case.eng", rising_seas(spectra));
        EXPECT_EQ(count_of(run_steered(1), "WARNING: The spectra end before the run"), warnings)
            << hours << " " << spectra;
    }
}

TEST_F(WaveSpectrum, DepthsOfTheWrongSignAreReportedOnce) {
    depths(6, 5, 10, [](int, int) { return -10; });
    const std::string warning = "WARNING: The waves find no water where they begin",
                      sea = test_sea().header();
    for (const char* line : {"1 0 0 0.1 0", "1 10 0 0 0"}) {
        const std::string record = test_sea{.height = line[2] == '0' ? 1.0 : 0.0}.record(line);
        write("case.eng", sea + record + record);
        options("iprp 0");
        EXPECT_EQ(count_of(run(), warning), 1) << line;
        EXPECT_EQ(count_of(run_steered(1), warning), 1) << line;
        EXPECT_EQ(count_of(run_steered(2), warning), 0) << line;
    }
}

TEST_F(WaveSpectrum, WarmStartGetsTheSpectrumOfAnUninterruptedRun) {
    write("case.eng", rising_seas(3));
    hotstart.cold_start = false;
    steer.steering_interval = 10800;
    for (const auto& [time, skipped, spectrum] : {std::tuple{25000.0f, "2", 3}, {44000.0f, "4", 2}}) {
        timing.time_sec_dp = time;
        EXPECT_CONTAINS(run_steered(1), "Skipping  " + std::string(skipped) + " spectra");
        EXPECT_EQ(spectrum_in_hand(), spectrum);
    }
    write("case.eng", test_sea().header());
    EXPECT_CONTAINS(run_steered(1), "ERROR: end of file encountered reading boundary spectrum");
}

// The first stamp tells where a file of nested spectra begins: a coarser run that has gone on from a saved
// state lacks the earlier ones.
TEST_F(WaveSpectrum, NestedSpectraOfALaterDayBeginWhereTheirStampsSay) {
    hotstart.cold_start = false;
    steer.steering_interval = 10800;
    timing.start_daynum = cal2realday({2014, 5, 20});
    timing.time_sec_dp = 86400;
    timing.time_end = 2 * 86400.0f;
    const struct {
        std::string first_stamp;
        int first_used, more = 0;  // spectra than the run needs
        bool is_doubtful = false;
    } cases[] = {{"1", 9},
                 {"9", 1},
                 {"5", 5},
                 {"24", 1},
                 {"101", 9},
                 {"14052100", 1},
                 {"2014052100", 1},
                 {"2014052012", 5},
                 {"201405210000", 1},
                 {"201405200000", 9},
                 {"2013052100", 9},
                 {"9999999999", 9},
                 {"20140521000000", 9},
                 {"2", 9, 0, true},  // a whole file that counts from elsewhere
                 {"2014052003", 9, 0, true},
                 {"2014052100", 1, 16}};
    for (const std::string passes : {"iview 0", "iview 2"}) {
        options("ibnd 1 iprp 0 " + passes);
        for (const auto& c : cases) {
            std::string seas = rising_seas(8 + c.first_used + c.more, "1 0");
            seas.replace(seas.find("\n1 ") + 1, 1, c.first_stamp);
            for (const char* file : {"case.eng", "wave.spc"}) write(file, seas);
            const std::string console = run_steered(1);
            EXPECT_EQ(count_of(console, "The spectra end before"), 0) << c.first_stamp;
            EXPECT_EQ(count_of(console, "is taken for hour 0"), c.is_doubtful) << c.first_stamp;
            EXPECT_EQ(spectrum_in_hand(), c.first_used) << c.first_stamp << passes;
        }
    }
}

TEST_F(WaveSpectrum, SteeredRunsGoByTheClockAndIgnoreTheCounters) {
    options("ibnd 1 iprp 0");
    write("nest.dat", rising_seas(4, "1 0"));
    std::string winds = "6 5\n";
    for (int n = 1; n <= 4; ++n)
        winds += std::to_string(n) + "\n" +
                 field_rows(
                     6, 5, [n](int, int) { return n; }, [](int, int) { return 0; });
    write("wind.dat", winds);
    for (const char* counter : {"nest1.dat", "wind1.dat"}) write(counter, "1\n");
    steer.steering_interval = 360.00003f;  // a tenth of an hour, as a card may give it
    for (const auto& [time, record] : {std::pair{0.0, 1}, {720.0, 3}, {1400.0, 4}}) {
        hotstart.cold_start = time == 0.0;
        timing.time_sec_dp = time;
        run_steered(1);
        EXPECT_EQ(spectrum_in_hand(), record);
        EXPECT_EQ(wave.wind_u(3, 3), record);
    }
    for (const char* counter : {"nest1.dat", "wind1.dat"}) EXPECT_EQ(read(counter), "1\n");
}

TEST_F(WaveSpectrum, AContinuedRunLeavesTheTextFilesOfAnUninterruptedOne) {
    const std::vector<std::string> always = {"case.wav",  "break",    "radstress",  "total.wav",
                                             "setup.wav", "spec.out", "selhts.out", "nest.out"};
    const struct {
        const char* options;
        long long first_stamp, stamp_step;
        std::vector<std::string> more_files;
    } cases[] = {{"ibreak 1 iwet -3", 1, 0, {"swell.wav", "sea.wav"}},
                 {"ibreak 2 iwet -2 iprp 0 iview 1", 202401150000, 300, {"wav.spc"}}};
    steer.steering_interval = 3600;
    const auto run_hours = [&](double first, int last) {
        hotstart.cold_start = first == 0.0;
        timing.time_sec_dp = 3600 * first;
        std::string console;
        for (int hour = int(first); hour <= last; ++hour) console += run_steered(1 + hour - int(first));
        EXPECT_FALSE(stopped) << console;
        wave_default();
        return console;
    };
    depths(17, 3, 10, [](int, int) { return 10; });  // a row takes two lines
    write("case.struct", "1\n17 2 2\n");
    for (const auto& c : cases) {
        options(c.options + std::string(" kout 2 2 2 3 3 inest 2 4 2 5 2"));
        std::string spectra = test_sea().header();  // fewer than wave runs
        for (int n = 0; n < 3; ++n)
            spectra += test_sea{.height = 0.5 + n}.record(std::to_string(c.first_stamp + n * c.stamp_step) +
                                                          " 0 0 0.1 0");
        write("case.eng", spectra);
        std::map<std::string, std::string> whole;
        run_hours(0, 4);
        for (const auto& names : {always, c.more_files})
            for (const std::string& name : names) whole[name] = read(name);
        for (const double saved : {0.5, 2.0, 3.5, 4.0}) {
            if (saved == 4.0)  // killed within its last record
                for (const auto& [name, text] : whole) write(name, text.substr(0, text.size() - 3));
            EXPECT_EQ(count_of(run_hours(saved, 4), "WARNING: A file of wave results"), 0);
            for (const auto& [name, text] : whole)
                EXPECT_TRUE(text.size() > 100 && read(name) == text) << name << " from hour " << saved;
        }
        for (const auto& [name, text] : whole) std::filesystem::remove(name);
    }

    // Files that begin with a hot start go on too; those of another grid do not.
    run_hours(2, 4);
    const std::string from_hour_2 = read("case.wav");
    run_hours(3, 4);
    EXPECT_TRUE(read("case.wav") == from_hour_2);
    depths(17, 4, 10, [](int, int) { return 10; });
    EXPECT_CONTAINS(run_hours(4, 4), "WARNING: A file of wave results begins anew");
    EXPECT_EQ(numbers_in(read("case.wav")).size(), 3 + 1 + 3 * 17 * 4u);
}

TEST_F(WaveSpectrum, LabelledRunsContinueTheirInputsAndOutputs) {
    options("ibnd 1 iwet -2 izelb 1 inest 1 3 3");
    write("nest.dat", rising_seas(2, "1 0"));
    write("nest1.dat", "7\n");
    for (const int cycle : {1, 2, 3}) {
        const std::string name = std::to_string(cycle) + "wvsteer.sim";
        place_grid("0 0 0", name);
        EXPECT_EQ(count_of(run(name), "*** Reset Input Spectrum to No. 2"), cycle == 3);
        EXPECT_EQ(spectrum_in_hand(), std::min(cycle, 2));
        EXPECT_EQ(numbers_in(read("nest1.dat")), std::vector{double(cycle)});
        EXPECT_EQ(numbers_in(read("case.wav")).size(), 3 + 91u);
        const std::vector<double> total = numbers_in(read("total.wav"));
        ASSERT_EQ(total.size(), 3 + 91u * cycle);
        EXPECT_EQ(total[3 + 91 * (cycle - 1)], cycle);
        EXPECT_EQ(numbers_in(read("nst.dat")).size(), 9 + (8 + 175u) * cycle);
    }
    EXPECT_FALSE(std::filesystem::exists("case_out.h5"));

    write("nest1.dat", "0\n");
    EXPECT_EQ(count_of(run(), "Wave Input Index"), 2);  // without a label: all that there are, and no more
}

TEST_F(WaveSpectrum, SecondWaveFileGoesOnFromCycleToCycle) {
    options("iview 2");
    write("wave.spc", rising_seas(2));
    for (const auto& [cycle, spectrum] : {std::pair{1, 1}, {2, 2}, {3, 1}}) {
        const std::string name = std::to_string(cycle) + "wvsteer.sim";
        place_grid("0 0 0", name);
        run(name);
        EXPECT_EQ(spectrum_in_hand(), spectrum);
        EXPECT_EQ(numbers_in(read("wave1.dat")), std::vector{double(spectrum)});
    }
}

TEST_F(WaveSpectrum, FastModeKeepsHeightAndDirection) {
    options("iprp -1");
    const struct {
        double direction, narrowness;
        const char* message;
    } cases[] = {{-8, 200, "New Bin Indices = 13 19"},  {-63, 200, "New Bin Indices = 5 11"},
                 {-33, 200, "New Bin Indices = 11 17"}, {33, 200, "New Bin Indices = 19 25"},
                 {62, 200, "New Bin Indices = 24 30"},  {20, 10, "New Total Direction Bins = 5"}};
    for (const auto& c : cases) {
        EXPECT_CONTAINS(run_sea({.direction = c.direction, .narrowness = c.narrowness}), c.message);
        EXPECT_NEAR(prepared_height(), 1.0, 1e-4);
        EXPECT_NEAR(prepared_direction(), c.direction, 4.0);
    }
    EXPECT_CONTAINS(run_sea({}, "1 5 0 0 0"), "New Total Direction Bins = 7");
    EXPECT_FLOAT_EQ(wave.dtheta, wave_pi / 8);
}

TEST_F(WaveSpectrum, FastModeKeepsWavesThatRefract) {
    depths(50, 9, 10, [](int i, int) { return 13 - i / 5.0; });
    const auto height_with = [&](const std::string& mode) {
        options("iprp " + mode);
        run_sea({.direction = 30, .narrowness = 200});
        return wave.wv_height(45, 5);
    };
    EXPECT_NEAR(height_with("-1") / height_with("0"), 1, 0.02);
}

TEST_F(WaveSpectrum, WeakTailsGoIntoThePeak) {
    run_sea({.peak = 0.12, .frequencies = 17, .lowest = 0.05});
    EXPECT_EQ(wave.nf_calc, 7);  // exp(-9 / 4) is above 5 % of the peak, exp(-16 / 4) is not
    EXPECT_FLOAT_EQ(wave.freq_calc(1), 0.09f);
    EXPECT_EQ(wave.fp_bin, 4);
    EXPECT_FLOAT_EQ(wave.wave_tp, 1 / 0.12f);
    EXPECT_NEAR(prepared_height(), 1.0, 1e-4);
}

TEST_F(WaveSpectrum, LongSpectraAreRegroupedAboutThePeak) {
    options("iprp 0");
    for (const double peak : {0.13, 0.14, 0.15}) {
        run_sea({.peak = peak, .frequencies = 18, .lowest = 0.05}, "1 4 0 0 0");
        EXPECT_EQ(wave.nf_calc, 6 + 1);  // wind adds a bin
        EXPECT_FLOAT_EQ(wave.freq_calc(wave.fp_bin), float(peak));
        EXPECT_NEAR(wave.dfreq_calc(7), 0.03, 1e-6);
        EXPECT_NEAR(prepared_height(), 1.0, 1e-3);
    }
}

TEST_F(WaveSpectrum, WindMakesASeaWhereThereIsNone) {
    options("iprp 0");
    run_sea({.height = 0, .frequencies = 6, .lowest = 0.04, .step = 0.04}, "1 0.05 0 0 0");
    EXPECT_EQ(wave.wind_speed, 4.0f);

    run_sea({.height = 0, .frequencies = 6, .lowest = 0.04, .step = 0.04}, "1 10 0 0 0");
    expect_values({wave.freq_calc.data(), std::size_t(wave.nf_calc)}, {0.1, 0.12, 0.16, 0.2, 0.24, 0.28});
    const double dtheta = M_PI / 36, weight = 2.666e-4 * 9.806 / M_PI;
    const double density = 2000 * 9.806 * weight * dtheta * 0.04 /
                           (std::pow(2 * M_PI * 0.24, 5) * std::exp(0.74 * std::pow(0.33 / 0.24, 4)));
    EXPECT_NEAR(wave.spec2d(5, 18) / (density * dtheta * 0.04), 1.0, 1e-4);
    EXPECT_NEAR(wave.spec2d(6, 18) / wave.spec2d(5, 18), 0.5, 1e-4);

    const float height = prepared_height();
    options("iprp -1");
    run();
    EXPECT_NEAR(prepared_height() / height, 1.0, 0.03);  // with 7 directions
}

// It counts for the run-up, among others.
TEST_F(WaveSpectrum, AWindSeaHasItsOwnPeriodWhateverTheRecordSaysAndInEitherPass) {
    const test_sea calm{.height = 0, .frequencies = 15, .lowest = 0.1, .step = 0.03};
    for (const auto& [passes, wind] :
         {std::pair{"iprp 0", "10 0 0"}, {"iprp 0", "10 0 0.2"}, {"iprp 0 iview 1", "10 180 0"}}) {
        options(passes);
        run_sea(calm, "1 " + std::string(wind) + " 0");
        EXPECT_FLOAT_EQ(wave.wave_tp, 1 / 0.37f) << passes << " " << wind;
    }
}

// A storm adds a frequency below the others. The waves' depth limit follows from the peak.
TEST_F(WaveSpectrum, AStormLeavesThePeakWhereAGaleHasIt) {
    options("iprp 0");
    for (const test_sea& sea : {test_sea{.height = 0, .frequencies = 29, .lowest = 0.05, .step = 0.016},
                                test_sea{.height = 2, .frequencies = 12, .lowest = 0.15, .step = 0.04}}) {
        run_sea(sea, "1 24 0 0.11 0");
        const float peak = wave.freq_calc(wave.fp_bin), lowest = wave.freq_calc(1);
        run_sea(sea, "1 25 0 0.11 0");
        EXPECT_LT(wave.freq_calc(1), lowest);
        EXPECT_EQ(wave.freq_calc(wave.fp_bin), peak);
    }
}

TEST_F(WaveSpectrum, AStrongerWindRaisesHigherWaves) {
    constexpr int columns = 60;
    depths(columns, 3, 1000, [](int, int) { return 50; });
    options("iprp 0");
    for (const int direction : {0, 180})
        for (const auto& [frequencies, step] : {std::pair{5, 0.1}, {20, 0.02}, {25, 0.015}}) {
            const test_sea calm{.height = 0, .frequencies = frequencies, .lowest = 0.05, .step = step};
            std::string text = calm.header();
            for (int wind = 5; wind <= 60; wind += 5)
                text += calm.record("1 " + std::to_string(wind) + " " + std::to_string(direction) + " 0 0");
            write("case.eng", text);
            run();
            const std::vector<double> values = numbers_in(read("case.wav"));
            const int record = 1 + 3 * 3 * columns, lee = direction == 0 ? 2 * columns - 1 : columns;
            double before = 0;
            for (std::size_t at = 4 + lee; at < values.size(); before = values[at], at += record)
                EXPECT_GT(values[at], before + 0.1) << frequencies << " " << direction << " " << at / record;
            EXPECT_GT(before, 5);
        }
}

TEST_F(WaveSpectrum, AWindSeaFollowsTheGivenHeightWithoutAJump) {
    depths(21, 3, 500, [](int, int) { return 20; });
    options("iprp 0");
    for (const std::string wind : {"20 0", "35 89"}) {  // towards the coast and along the boundary
        const auto height_within = [&](double given) {
            const test_sea sea{.height = given, .frequencies = 15, .lowest = 0.05, .step = 0.03};
            write("case.eng", sea.header() + sea.record("1 " + wind + " 0.1 0"));
            run();
            return wave.wv_height(21, 2);
        };
        float before = height_within(0.03);
        EXPECT_GT(before, 1.2) << wind;
        for (const double given : {0.049, 0.051, 0.07}) {
            const float height = height_within(given);
            EXPECT_NEAR(height / before, 1, 0.1) << wind << " " << given;
            before = height;
        }
    }
}

TEST_F(WaveSpectrum, AShortSeaThatEntersDoesNotCapThatOfAStorm) {
    depths(60, 3, 500, [](int, int) { return 20; });
    options("iprp 0");
    const auto height_within = [&](double given) {
        const test_sea sea{.height = given, .peak = 0.4, .frequencies = 18, .lowest = 0.05, .step = 0.03};
        write("case.eng", sea.header() + sea.record("1 30 0 0.4 0"));
        run();
        return wave.wv_height(60, 2);
    };
    EXPECT_NEAR(height_within(0.4) / height_within(0), 1, 0.2);
}

TEST_F(WaveSpectrum, ACurrentAcrossAWindSeaLeavesItsHeight) {
    constexpr int columns = 20;
    depths(columns, 9, 500, [](int, int) { return 30; });
    write("current.in",
          "20 9\n1\n" + field_rows(
                            columns, 9, [](int, int) { return 0; }, [](int, int) { return 1; }));
    const test_sea calm{.height = 0, .frequencies = 10, .lowest = 0.05, .step = 0.035};
    write("case.eng", calm.header() + calm.record("1 20 0 0.1 0"));
    for (const std::string bed : {"", " ibf 2 bf 0.02"}) {
        options("iprp 0" + bed);
        run();
        const float height = wave.wv_height(columns - 1, 5);
        options("iprp 0 icur 1" + bed);
        run();
        EXPECT_NEAR(wave.wv_height(columns - 1, 5) / height, 1, 0.03) << bed;
    }
}

TEST_F(WaveSpectrum, ACurrentAlongTheShoreMeetsSwellAlikeInACalmAndALightAir) {
    constexpr int columns = 20;
    depths(columns, 5, 20, [](int i, int) { return 9 - 0.4 * i; });
    write("current.in",
          "20 5\n1\n" + field_rows(
                            columns, 5, [](int, int) { return 0; }, [](int i, int) { return 0.05 * i; }));
    const test_sea swell{.height = 0.5};
    for (const std::string bed : {"", " ibf 1 bf 0.02"}) {
        options("iprp 0 icur 1" + bed);
        float in_a_calm = 0;
        for (const std::string wind : {"0", "0.2"}) {
            write("case.eng", swell.header() + swell.record("1 " + wind + " 0 0.1 0"));
            run();
            const float height = wave.wv_height(columns - 1, 3);
            if (wind == "0") in_a_calm = height;
            EXPECT_NEAR(height, in_a_calm, 0.01) << bed;
        }
    }
}

TEST_F(WaveSpectrum, OnePassWarnsOfAStrongWindAgainstIt) {
    const std::string warning = "WARNING: Strong wind blows against the march", sea = test_sea().header();
    const auto count = [&](const std::string& line, const std::string& more = "") {
        write("case.eng", sea + test_sea().record(line) + test_sea().record(line));
        options("iprp 0 " + more);
        return count_of(run(), warning);
    };
    EXPECT_EQ(count("1 12 180 0.1 0"), 1);  // once in a run
    EXPECT_EQ(count("1 8 180 0.1 0"), 0);
    EXPECT_EQ(count("1 12 90 0.1 0"), 0);
    EXPECT_EQ(count("1 12 180 0.1 0", "iview 1"), 0);
    write("wind.dat",
          "6 5\n1\n" + field_rows(
                           6, 5, [](int i, int) { return i < 6 ? 13 : -12; }, [](int, int) { return 0; }));
    EXPECT_EQ(count("1 0 0 0.1 0"), 1);
}

TEST_F(WaveSpectrum, StrongWindAlongTheBoundaryRaisesTheIncidentWaves) {
    options("iprp 0");
    depths(6, 5, 10, [](int, int j) { return j == 1 ? 1 : 16; });
    const std::string console = run_sea({.height = 0.5}, "1 20 30 0.1 0");
    EXPECT_CONTAINS(console, "*** Inflat incident wave ***");
    EXPECT_CONTAINS(console, "WARNING: The wind raises the waves that enter");
    EXPECT_CONTAINS(console, "m to  2.20 m");
    EXPECT_NEAR(prepared_height(), std::sqrt(0.75) * 0.5 * std::pow(20, 1.5) / std::sqrt(0.9806) / 17.8,
                1e-3);
    EXPECT_FLOAT_EQ(wave.bnd_height_factor(1), 0.5f);
}

TEST_F(WaveSpectrum, AStrongWindChangesTheBreakingFormulaOfItsOwnSeaAlone) {
    options("iprp 0 iwvbk 4");
    const std::string storm = test_sea().record("1 12 0 0.1 0"), mild = test_sea().record("2 8 0 0.1 0");
    for (const auto& [seas, formula] :
         {std::pair{mild + storm, battjes_janssen}, {storm + mild, janssen_battjes}}) {
        write("case.eng", test_sea().header() + seas);
        run();
        EXPECT_EQ(wave.iwvbk_run, formula);
    }
}

TEST_F(WaveSpectrum, CalmIsNotTransformed) {
    EXPECT_EQ(count_of(run_sea({.height = 0.04}), "Average wave height =     0.0100"), 6);
    EXPECT_EQ(wave.wv_height(3, 3), 0.01f);
    EXPECT_EQ(wave.wv_period(3, 3), 1.0f);
}

TEST_F(WaveSpectrum, OnlyNestedSpectraAreTurnedToTheGrid) {
    place_grid("0 0 350");
    run_sea({.direction = 10});
    EXPECT_NEAR(prepared_direction(), 10, 0.01);

    for (const auto& [parent, bins, direction, mode] : {std::tuple{"2.5", "3", 22.5, "1"},
                                                        {"337.5", "-3", -2.5, "1"},
                                                        {"20", "6", 40, "1"},
                                                        {"310", "-8", -30, "-1"}}) {
        options("ibnd 1 iprp " + std::string(mode));
        const test_sea sea{.direction = 10, .narrowness = 100};
        write("case.eng", sea.header("1 " + std::string(parent)) + sea.record("1 0 0 0 0 0 0 1.5"));
        EXPECT_CONTAINS(run(), "Child Grid total rotation bin(s) = " + std::string(bins) + "\n");
        EXPECT_NEAR(prepared_direction(), direction, 0.01);
        EXPECT_NEAR(prepared_height(), 1.5, 1e-4);
    }
}

// On the map the waves travel towards 90 degrees, and the wind chooses the side at which they enter.
TEST_F(WaveSpectrum, NestedSpectraKeepTheirDirectionWhateverSideTheSeaEntersFrom) {
    const test_sea sea{.direction = 60, .narrowness = 200};
    const std::string side = sea.record("1 5 90 0.1 0"), ahead = sea.record("1 5 0 0.1 0");
    for (const std::string& seas : {side, ahead + side, side + ahead}) {
        place_grid("0 0 30");
        options("iprp 2 inest 1 3 3");
        write("case.eng", sea.header() + seas);
        run();
        write("case.eng", read("nest.out"));
        place_grid("0 0 100");
        options("iprp 1 ibnd 1");
        run();
        EXPECT_NEAR(wave.wv_dir(1, 3), -10, 1);
    }
}

TEST_F(WaveSpectrum, SeveralPointsVaryTheBoundary) {
    place_grid("1000 2000 90");  // the boundary runs westwards
    options("ibnd 2");
    const test_sea low{.height = 1, .direction = -10}, high{.height = std::sqrt(3.0), .direction = 10};
    write("case.eng", low.header("2 90") + low.record("1 0 0 0.1 0.2 1000 2000 1") +
                          high.record("1 0 0 0.1 0.3 950 2000 1.7320508"));
    run();
    EXPECT_NEAR(wave.hs_in, std::sqrt(2.0), 1e-4);
    EXPECT_FLOAT_EQ(wave.water_level, 0.3f);
    EXPECT_NEAR(wave.bnd_height_factor(1), 0.5, 1e-5);
    EXPECT_NEAR(wave.bnd_height_factor(3), (0.5 / 400 + 1.5 / 900) / (1.0 / 400 + 1.0 / 900), 1e-5);
    EXPECT_NEAR(wave.bnd_shift(1), (-10 - std::atan(0.5 * std::tan(M_PI / 18)) * 180 / M_PI) / 5, 1e-3);
    EXPECT_GT(wave.wv_height(1, 4), 1.2 * wave.wv_height(1, 2));  // a level bed does not even it out
}

}  // namespace
}  // namespace kor
