// The waves that a flow step sees: read from datasets, interpolated in time, ramped and fitted to the depth.
#include <iostream>
#include <sstream>

#include "datafile/zelb.h"
#include "support/fatal_message.h"
#include "two_grids.h"

namespace kor {
namespace {

struct WavesInForce : testing::Test, two_grids {
    void SetUp() override {
        make_cartesian_grid(4, 3, {.uniform = true, .angle = 40.0});
        start_flow();
        grid.grid_file = folder.file("waves.h5");
        steer.steer_run_mode = run_wave_datasets;
        steer.wave_height_path = "Height";
        steer.wave_period_path = "Period";
        steer.wave_direction_path = "Direction";
        steer.wave_diss_path = "Dissipation";
        steer.wave_rstress_path = "Forcing";
        timing.duration_ramp = 0.0f;
    }

    // Records 0, 1, .. at these times, whose height, period and forcing grow with their number and whose
    // direction turns by 40 degrees from one to the next. Waves break in every cell but the first, and the
    // last has no data. One dataset may lack the last record.
    void write_records(const std::vector<double>& times, const std::string& unit, int cells = 12,
                       float dissipation = -0.001f, float no_data = -999.0f,
                       const std::string& cut = "") const {
        std::filesystem::remove(grid.grid_file);
        zl_file file;
        ASSERT_GE(zlCreateFile(grid.grid_file, file.out(), true), 0);
        const auto write = [&](const std::string& name, int components, float first, float growth) {
            zl_group dataset;
            (components == 1 ? zlCreateScalarDataset : zlCreateVectorDataset)(file, name, "none", unit, -1,
                                                                              dataset.out());
            for (std::size_t n = 0; n < times.size() - (name == cut); ++n) {
                std::vector<float> values(std::size_t(components * cells), first + growth * float(n));
                if (name == "Dissipation") values[0] = 0.0f;
                std::fill(values.end() - components, values.end(), no_data);
                ASSERT_GE(components == 1 ? zlWriteScalarTimestep(dataset, times[n], cells, values.data())
                                          : zlWriteVectorTimestep(dataset, times[n], cells, 2, values.data()),
                          0);
            }
        };
        write("Height", 1, 1.0f, 0.5f);
        write("Period", 1, 6.0f, 1.0f);
        write("Direction", 1, 40.0f, 40.0f);
        write("Dissipation", 1, dissipation, 0.0f);
        write("Forcing", 2, 0.01f, 0.01f);
    }

    static void set_clock(double hours) {
        timing.time_sec_dp = 3600.0 * hours;
        timing.time_sec = float(timing.time_sec_dp);
    }
    static void start_at(double hours) {
        set_clock(hours);
        steer.wave_run_count = 0;
        steer_alloc();
        steer_first_wave_run();
    }
    static float height_at(double hours) {
        set_clock(hours);
        wave_eval();
        return wave_forcing.Whgt(2);
    }
    wave_forcing_state& w = wave_forcing;
};

TEST_F(WavesInForce, FollowTheRecordsInAnyUnitOfTime) {
    for (const auto& [unit, hour] : {std::pair{"Hours", 1.0},
                                     {"Minutes", 60.0},
                                     {"Days", 1.0 / 24.0},
                                     {"None", 3600.0},
                                     {"hours", 1.0},
                                     {"hr", 1.0},
                                     {"MIN", 60.0},
                                     {"day ", 1.0 / 24.0},
                                     {"sec", 3600.0}}) {
        write_records({0.0, hour, 2 * hour, 3 * hour, 4 * hour}, unit);
        start_at(0.0);
        for (const double hours : {0.25, 1.0, 1.5, 3.75, 4.5, 9.0})  // one step passes two records
            EXPECT_NEAR(height_at(hours), 1.0 + 0.5 * std::min(hours, 4.0), 1e-5) << unit << " " << hours;
    }
    start_at(0.0);
    height_at(1.5);
    EXPECT_FLOAT_EQ(w.Wper(2), 7.5f);
    EXPECT_NEAR(w.Wang(2), 60.0 * degree, 1e-5);  // from the grid's axis
    EXPECT_NEAR(std::hypot(w.wunitx(2), w.wunity(2)), 1.0f, 1e-6f);
    EXPECT_FLOAT_EQ(w.wdiss(2), 0.001f * flow.water_density);
    EXPECT_FLOAT_EQ(w.wavestry(2), 0.025f);
    EXPECT_EQ(w.wavestry(1), 0.0f) << "no forcing without breaking";
    EXPECT_EQ(w.wavestry(12) + w.Whgt(12) + w.wdiss(12), 0.0f) << "no data, no waves";
    EXPECT_EQ(w.Wper(12), 1.0f);

    steer.temporal_wave_interp = false;
    EXPECT_EQ(height_at(1.9), 1.5f);
    EXPECT_EQ(height_at(2.0), 2.0f);
}

TEST_F(WavesInForce, DissipationHasEitherSignAndMissingDataAnyMark) {
    write_records({0.0}, "Hours", 12, 0.001f, -9999.0f);
    start_at(0.0);
    height_at(0.5);
    EXPECT_FLOAT_EQ(w.wdiss(2), 0.001f * flow.water_density);
    EXPECT_FLOAT_EQ(w.wavestry(2), 0.01f);
    EXPECT_EQ(w.wavestry(12) + w.Whgt(12) + w.wdiss(12), 0.0f);
}

TEST_F(WavesInForce, HoursThatCountAsSecondsAreReported) {
    timing.time_end = 86400.0;
    const struct {
        const char* unit;
        std::vector<double> times;
        std::string warning;
    } cases[] = {{"None", {0.0, 12.0, 24.0}, "end long before the run"},
                 {"Hours", {0.0, 12.0, 24.0}, ""},
                 {"None", {0.0, 43200.0, 86400.0}, ""},
                 {"None", {0.0}, ""},
                 {"Stunden", {0.0, 43200.0, 86400.0}, "TimeUnits: Stunden"}};
    for (const auto& c : cases) {
        write_records(c.times, c.unit);
        std::ostringstream console;
        std::streambuf* const silence = std::cout.rdbuf(console.rdbuf());
        start_at(0.0);
        std::cout.rdbuf(silence);
        for (const char* warning : {"end long before the run", "TimeUnits: Stunden"})
            EXPECT_EQ(console.str().find(warning) != std::string::npos, c.warning == warning)
                << console.str();
    }
}

// Its defaults are a period of 1 s and, here, the opposite direction.
TEST_F(WavesInForce, ADyingSwellKeepsItsDirectionAndPeriod) {
    write_records({0.0, 1.0}, "Hours");
    start_at(0.0);
    for (const bool calm_first : {true, false}) {
        interpolated_waves &calm = calm_first ? w.prev : w.next, &swell = calm_first ? w.next : w.prev;
        swell.Whgt.fill(1.0f);
        swell.Wper.fill(12.5f);
        swell.wunitx.fill(0.6f);
        swell.wunity.fill(0.8f);
        calm.Whgt.fill(0.01f);
        calm.Wper.fill(1.0f);
        calm.wunitx.fill(-0.6f);
        calm.wunity.fill(-0.8f);
        for (const double hours : {0.1, 0.5, 0.9}) {
            EXPECT_NEAR(height_at(hours), 0.01 + 0.99 * (calm_first ? hours : 1.0 - hours), 1e-5);
            EXPECT_NEAR(w.Wper(2), 12.5f, 0.2f) << hours;
            EXPECT_NEAR(w.wunitx(2), 0.6f, 1e-5f) << hours;
        }
    }
}

TEST_F(WavesInForce, ALateStartFindsItsRecords) {
    write_records({0.0, 1.0, 2.0, 3.0}, "Hours");
    start_at(2.5);
    EXPECT_EQ(w.Whgt(2), 2.0f);
    EXPECT_FLOAT_EQ(height_at(2.6), 2.3f);
    start_at(7.0);
    EXPECT_EQ(w.Whgt(2), 2.5f);

    write_records({1.0, 2.0, 3.0}, "Hours");  // the first one holds until its own time
    start_at(0.0);
    for (const double hours : {0.5, 1.0, 1.5, 2.5})
        EXPECT_FLOAT_EQ(height_at(hours), float(1.0 + 0.5 * std::max(hours - 1.0, 0.0))) << hours;

    write_records({5.0}, "Hours");  // a single record holds at all times
    start_at(0.0);
    EXPECT_FLOAT_EQ(height_at(1.0), 1.0f);
    EXPECT_FLOAT_EQ(height_at(6.0), 1.0f);
}

TEST_F(WavesInForce, TheRampScalesEnergyAndForcing) {
    write_records({0.0}, "Hours");
    timing.duration_ramp = 4.0f;
    start_at(0.0);
    EXPECT_EQ(w.Whgt(2) + w.wavestrx(2) + w.wdiss(2), 0.0f);
    start_at(1.0);
    EXPECT_EQ(w.Whgt(2), 0.5f);
    roller.calc_roller = flow.wave_mass_flux = true;  // there is no roller without a wave grid
    timing.ramp = 0.64f;
    for (const double hours : {2.0, 2.1}) {
        EXPECT_FLOAT_EQ(height_at(hours), 0.8f);
        EXPECT_FLOAT_EQ(w.wavestrx(2), 0.0064f);
        EXPECT_FLOAT_EQ(w.wavestry(2), 0.0064f);
        EXPECT_EQ(w.rol_energy(2), 0.0f);
    }
}

TEST_F(WavesInForce, AMissingRecordStopsTheRun) {
    for (const std::string dataset : {"Height", "Period", "Forcing"}) {
        write_records({0.0, 1.0, 2.0}, "Hours", 12, -0.001f, -999.0f, dataset);
        start_at(0.0);
        const std::string message = fatal_message([] { height_at(1.5); });
        EXPECT_NE(message.find("Path: " + dataset + "\n  Time step: 3"), std::string::npos) << message;
    }
}

TEST_F(WavesInForce, DatasetsOfAnotherGridStopTheRun) {
    for (const int cells : {11, 13}) {
        write_records({0.0}, "Hours", cells);
        EXPECT_NE(fatal_message([] { start_at(0.0); }).find("Could not read wave dataset"), std::string::npos)
            << cells;
    }
}

TEST_F(WavesInForce, FitTheDepthAndLeaveDryCells) {
    write_records({0.0}, "Hours");
    start_at(0.0);
    height_at(0.1);
    flow.h(3) = 1.0f;
    flow.h(4) = flow.min_depth;
    flow.iwet(4) = 0;
    flow.wave_mass_flux = roller.calc_roller = roller.roller_mass_flux = true;
    w.rol_energy(3) = w.rol_energy(4) = 0.2f * flow.water_density;
    flow.h(5) = 0.1f;
    w.rol_energy(5) = 200.0f;
    w.wave_wet_hist.fill(0.0f);
    wave_wetdry();

    // A wave of 6 s in 5 m of water is 38.08 m long; one of 1 m moves the water at the bed by 0.568 m/s.
    EXPECT_NEAR(w.Wlen(2), 38.08f, 0.3f);
    EXPECT_NEAR(w.Worb(2), 0.568f, 0.005f);
    EXPECT_NEAR(flow.us(2) * 5.0f * w.Wlen(2) / 6.0f, 9.81f / 16.0f, 1e-5f);
    EXPECT_FLOAT_EQ(w.Whgt(3), 0.88f);
    EXPECT_NEAR(flow.us(3) * w.Wlen(3) / 6.0f, 9.81f / 16.0f * 0.88f * 0.88f + 0.2f, 1e-5f);
    for (const float value :
         {w.Whgt(4), w.wavestrx(4), w.wavestry(4), w.Worb(4), w.rol_energy(4), flow.us(4)})
        EXPECT_EQ(value, 0.0f);

    EXPECT_FLOAT_EQ(w.rol_energy(5), flow.water_density * 9.81f / 16.0f * 0.088f * 0.088f);

    EXPECT_EQ(w.wave_wet_hist(2), 1.0f);
    EXPECT_EQ(w.wave_wet_hist(4), 0.0f);
}

}  // namespace
}  // namespace kor
