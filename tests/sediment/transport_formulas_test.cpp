// The formulas of the sediment step against values worked out by hand, in a basin whose flow the test sets.
#include <numbers>

#include "sand_run.h"
#include "sediment/transport/grain_formulas.h"
#include "sediment/transport/profiles.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/transport.h"
#include "state/steer_state.h"
#include "support/test_grids.h"

namespace kor {
namespace {

#define EXPECT_CLOSE(value, expected) EXPECT_NEAR(value, expected, 0.005 * std::abs(expected))

struct conditions {
    float h, U;
    const char* diameter;  // mm
    bool waves;
};
constexpr conditions flume = {0.39f, 0.51f, "0.16", false}, channel = {5.0f, 1.0f, "0.25", false},
                     surf = {3.0f, 0.5f, "0.25", true};

// The current runs along x.
struct uniform_flow : sand_run {
    explicit uniform_flow(const conditions& c, const std::string& cards = "")
        : sand_run(60.0f, (c.diameter ? "SEDIMENT_GRAIN_SIZE " + std::string(c.diameter) + "\n" : "") +
                              (c.waves ? "CONSTANT_WAVE_HEIGHT 1\nWAVE_INDUCED_SED_TRANS ON\n" : "") +
                              cards) {
        make_cartesian_grid(4, 4, {.depth = [&](double, double) { return c.h; }, .uniform = true});
        flow.density_formula = flow.viscosity_formula = 0;
        start([](double, double) { return 0.0; }, [&](double, double) { return c.U; });
        if (c.waves) set_waves();
        fric_eval();
        hiding_exposure();
        sed_capacity();
    }

    static void set_waves() {
        wave_forcing_state& w = wave_forcing;
        w.Whgt.fill(1.0f), w.Wper.fill(8.0f), w.Wlen.fill(42.0f), w.Worb.fill(0.85f), w.Worbrep.fill(0.57f);
        w.wunitx.fill(-0.5f), w.wunity.fill(0.8660254f);  // against the current, which makes no difference
    }
};

float suspended_load() { return sed.CtstarP(1, 1) * sed.rsk(1, 1); }
float bed_load() { return sed.CtstarP(1, 1) - suspended_load(); }

TEST(GrainFormulas, FallVelocityAndThreshold) {
    flow = {};
    // 0.25 mm in sea water
    EXPECT_CLOSE(fall_vel_soulsby(1.1812e-6f, 0.00025f, 5.585f, 0.0f), 0.03152);
    EXPECT_CLOSE(fall_vel_soulsby(1.1812e-6f, 0.00025f, 5.585f, 0.1f), 0.02092);
    EXPECT_CLOSE(fall_vel_wu(0.7f, 0.00025f, 5.585f), 0.02432);
    // Clay follows Stokes's law, to which a difference of nearly equal roots would lose all digits.
    EXPECT_CLOSE(fall_vel_soulsby(1e-6f, 1e-6f, 0.025f, 0.0f), 1.049 * std::pow(0.025, 3) / 20.72);
    EXPECT_CLOSE(shields_crit_soulsby(5.585f), 0.04476);
    const float thresholds[][2] = {{1.0f, 0.126f},    {5.0f, 0.05406f},   {15.0f, 0.03297f},
                                   {30.0f, 0.03301f}, {100.0f, 0.04578f}, {150.0f, 0.052f}};
    for (const auto& [dstar, shields] : thresholds) EXPECT_CLOSE(shields_crit_wu(dstar), shields);
}

TEST(Capacity, WorkedValues) {
    struct worked {
        const char* formula;
        float capacity_and_share[3][2];
    };
    const worked table[] = {
        {"LUND-TEKA", {{0.2299f, 0.899f}, {0.2332f, 0.963f}, {0.2629f, 0.945f}}},
        {"VAN_RIJN", {{0.2594f, 0.873f}, {0.1527f, 0.943f}, {0.2220f, 0.934f}}},
        {"WATANABE", {{0.7038f, 0.873f}, {0.09216f, 0.943f}, {0.5346f, 0.934f}}},
        {"SOULSBY", {{0.2691f, 0.842f}, {0.1672f, 0.861f}, {0.1719f, 0.848f}}},
        {"WU", {{0.4664f, 0.873f}, {0.03932f, 0.826f}, {0.09696f, 0.924f}}},
    };
    for (const worked& row : table) {
        const auto* expected = row.capacity_and_share;
        for (const conditions& c : {flume, channel, surf}) {
            SCOPED_TRACE(testing::Message() << row.formula << " at a depth of " << c.h);
            const uniform_flow run(c, "TRANSPORT_FORMULA " + std::string(row.formula) + "\n");
            EXPECT_CLOSE(sed.CtstarP(1, 1), (*expected)[0]);
            EXPECT_NEAR(sed.rsk(1, 1), (*expected++)[1], 0.001);
        }
    }
}

TEST(Capacity, FiniteAtTheEdgesOfItsRange) {
    for (const std::string formula : {"LUND-TEKA", "VAN_RIJN", "WATANABE", "SOULSBY", "WU"}) {
        const std::string card = "TRANSPORT_FORMULA " + formula + "\n";
        for (const conditions& still : {conditions{5.0f, 0.0f, "0.25", false}, {0.3f, 0.2f, "30", false}}) {
            const uniform_flow run(still, card);
            EXPECT_LT(sed.CtstarP(1, 1), 1e-6f) << formula;
            EXPECT_GE(sed.rsk(1, 1), 0.0f) << formula;
        }
        const uniform_flow run({0.3f, 3.0f, "0.1", true},
                               card + "SEDIMENT_FALL_VELOCITY 0\nCONCENTRATION_CAPACITY_MAX 20\n");
        EXPECT_EQ(sed.CtstarP(1, 1), 20.0f) << formula;
    }
}

TEST(Capacity, ScaleFactorsActOnTheirOwnLoad) {
    const uniform_flow run(flume, "BED_LOAD_SCALE_FACTOR 3\nSUSP_LOAD_SCALE_FACTOR 0.5\n");
    EXPECT_CLOSE(bed_load(), 3.0 * 0.2299 * 0.101);
    EXPECT_CLOSE(suspended_load(), 0.5 * 0.2299 * 0.899);
}

TEST(Capacity, WaveInducedTransport) {
    constexpr double onshore = 0.01650, offshore = 0.03071;
    const std::pair<const char*, double> cases[] = {
        {"", onshore - offshore},
        {"OFFSHORE_SED_TRANS_SCALE_FACTOR 0\nWAVE_ASYM_SED_TRANS_SCALE_FACTOR 2\n", 2.0 * onshore},
        {"ONSHORE_SED_TRANS_SCALE_FACTOR 0\nUNDERTOW_SED_TRANS_SCALE_FACTOR 2\n", -2.0 * offshore},
    };
    for (const auto& [cards, expected] : cases) {
        const uniform_flow run(surf, cards);
        EXPECT_CLOSE(sed.sed_qwave2(1, 1), expected) << cards;
    }
    // A roller of 0.1 m2/s brings twice its suspended load, and its return flow takes all the load back.
    const uniform_flow run(surf, "ROLLER_SED_TRANS_SCALE_FACTOR 2\n");
    wave_forcing.rol_energy.fill(0.1f * 1025.0f * 42.0f / 8.0f);
    sed_capacity();
    EXPECT_CLOSE(sed.sed_qwave2(1, 1), onshore - offshore + 0.1 * 0.2629 * (2.0 * 0.945 - 1.0));

    const float unbroken = suspended_load();
    wave_forcing.wdiss.fill(500.0f);
    sed_capacity();
    EXPECT_GT(suspended_load(), 1.01f * unbroken);
}

TEST(Capacity, OnASlope) {
    // A correction f of the threshold acts as a critical Shields number f times as large does.
    constexpr double degree = std::numbers::pi / 180.0;
    struct slope_case {
        const char* method;
        double uphill, across, f;
    };
    const slope_case cases[] = {
        {"DEY", -16.0, 0.0, std::pow(0.5, 0.745)},
        {"DEY", 8.0, -16.0, std::pow(1.25, 0.745) * std::pow(0.5, 0.372)},
        {"DEY", -60.0, 0.0, std::pow(0.1, 0.745)},
        {"WU", 16.0, 10.0, 1.0 + std::sin(16.0 * degree) / std::sin(32.0 * degree)},
    };
    for (const slope_case& c : cases) {
        const uniform_flow run(flume, "BEDSLOPE_CAPACITY_FORMULATION " + std::string(c.method) + "\n");
        const float shields = sed.sed_shields(1);
        sed.sed_shields(1) *= float(c.f);
        sed_capacity();
        const float expected = sed.CtstarP(1, 1);
        sed.sed_shields(1) = shields;
        grid.dzbx.fill(float(std::tan(c.uphill * degree)));
        grid.dzby.fill(float(std::tan(c.across * degree)));
        sed_capacity();
        EXPECT_CLOSE(sed.CtstarP(1, 1), expected) << c.method << c.uphill;
    }
    const uniform_flow run(flume, "BEDSLOPE_CAPACITY_FORMULATION BAILARD\n");
    const double qb = bed_load(), qs = suspended_load();
    grid.dzbx.fill(0.1f);
    sed_capacity();
    EXPECT_CLOSE(bed_load(), qb * (1.0 - 0.16));
    EXPECT_CLOSE(suspended_load(), qs * (1.0 - 0.002 * 0.51 / sed.wsfall(1)));
}

TEST(Hiding, WorkedValues) {
    struct worked {
        const char* formula;
        float of_fine, of_coarse;  // a quarter and twice the size of the bed's grains
    };
    const worked table[] = {{"EGIAZAROFF", 3.571f, 0.655f},
                            {"PARKER", 1.516f, 0.812f},
                            {"WU", 2.000f, 0.707f},
                            {"ASHIDA_MICHIUE", 1.440f, 0.881f},
                            {"HAYASHI", 2.297f, 0.708f}};
    for (const worked& row : table) {
        const uniform_flow run(channel, "HIDING_EXPOSURE_FORMULA " + std::string(row.formula) + "\n");
        const float unhidden = sed.CtstarP(1, 1);
        sed.d50(1) = 4.0f * sed.sed_diam(1);
        sed.d50(2) = 0.5f * sed.sed_diam(1);
        hiding_exposure();
        EXPECT_CLOSE(sed.varsigma(1, 1), row.of_fine) << row.formula;
        EXPECT_CLOSE(sed.varsigma(2, 1), row.of_coarse) << row.formula;
        sed.d50.fill(sed.sed_diam(1));
        sed_capacity();
        EXPECT_LT(sed.CtstarP(1, 1), unhidden);
    }
}

TEST(Hiding, InAMixture) {
    const uniform_flow run({5.0f, 1.0f, nullptr, false}, three_sizes + "HIDING_EXPOSURE_MAXIMUM 1.4\n");
    const double exposed = 0.3 * 0.8 / 0.95 + 0.4 * 0.8 / 1.1 + 0.3 * 0.5;
    EXPECT_CLOSE(sed.varsigma(1, 3), std::sqrt((1.0 - exposed) / exposed));
    EXPECT_EQ(sed.varsigma(1, 1), 1.4f);
    sed.hidexp_coef = 1.0f;
    hidexpegiazaroff();  // the mean diameter is 0.405 mm
    EXPECT_CLOSE(sed.varsigma(1, 2), std::pow(std::log(19.0) / std::log(19.0 * 0.3 / 0.405), 2));
}

TEST(Adaptation, CoefficientsOfSuspendedLoad) {
    struct worked {
        const char* method;
        float in_flume, in_channel;
    };
    const worked table[] = {{"CONSTANT_ALPHA", 2.0f, 2.0f},
                            {"ARMANINI_DISILVIO", 1.716f, 4.608f},
                            {"LIN", 3.147f, 3.401f},
                            {"GALLAPPATTI", 2.559f, 5.500f},
                            {"XBEACH", 20.0f, 20.0f}};
    for (const worked& row : table)
        for (const conditions* c : {&flume, &channel}) {
            const uniform_flow run(*c,
                                   "ADAPTATION_LENGTH_TOTAL -1\nADAPTATION_LENGTH_BED 0.01\n"
                                   "ADAPTATION_METHOD_SUSPENDED " +
                                       std::string(row.method) + "\n");
            sed_adaptation();
            EXPECT_CLOSE(sed.alphat(1), c == &flume ? row.in_flume : row.in_channel) << row.method;
        }
}

TEST(Adaptation, Lengths) {
    struct method {
        std::string cards;
        double eroding, depositing;  // m, at a depth of 0.39 m and a speed of 0.51 m/s
    };
    const std::string larger = "ADAPTATION_METHOD_TOTAL MAX_BED_SUSP_LENGTH\n";
    const std::string of_bed = larger + "ADAPTATION_LENGTH_SUSPENDED 0.1\n";
    const std::string of_suspension = larger + "ADAPTATION_LENGTH_BED 0.1\n";
    const method methods[] = {
        {"ADAPTATION_LENGTH_TOTAL 7\n", 7.0, 7.0},
        {"ADAPTATION_TIME_TOTAL 10\n", 5.1, 5.1},
        {"ADAPTATION_TIME_TOTAL 0\n", 0.001, 0.001},
        {"ADAPTATION_METHOD_TOTAL CONSTANT_EROS_DEPO_LENGTH\n", 10.0, 5.0},
        {of_bed + "ADAPTATION_LENGTH_BED 3\n", 3.0, 3.0},
        {of_bed + "ADAPTATION_METHOD_BED CONSTANT_TIME\nADAPTATION_TIME_BED 4\n", 2.04, 2.04},
        {of_bed + "ADAPTATION_METHOD_BED CONSTANT_EROS_DEPO_LENGTH\nADAPTATION_EROS_LENGTH_BED 8\n", 8.0,
         5.0},
        {of_bed + "ADAPTATION_DEPTH_FACTOR_BED 20\n", 7.8, 7.8},
        {of_suspension + "ADAPTATION_METHOD_SUSPENDED CONSTANT_TIME\nADAPTATION_TIME_SUSPENDED 6\n", 3.06,
         3.06},
        {of_suspension + "ADAPTATION_METHOD_SUSPENDED CONSTANT_EROS_DEPO_LENGTH\n"
                         "ADAPTATION_DEPO_LENGTH_SUSPENDED 2\n",
         10.0, 2.0},
        {"ADAPTATION_LENGTH_TOTAL -2\nADAPTATION_LENGTH_BED 1\n", 9.091, 9.091},
    };
    for (const method& m : methods) {
        const uniform_flow run(flume, m.cards);
        sed.Ctk1(2, 1) = 1.0f;
        sed_adaptation();
        EXPECT_CLOSE(0.51 * 0.39 / (sed.alphat(1) * sed.wsfall(1)), m.eroding) << m.cards;
        EXPECT_CLOSE(0.51 * 0.39 / (sed.alphat(2) * sed.wsfall(1)), m.depositing) << m.cards;
    }
}

TEST(Adaptation, LengthsOfADataset) {
    const uniform_flow run(flume, "ADAPTATION_LENGTH_TOTAL -1\nADAPTATION_LENGTH_SUSPENDED 0.1\n");
    const auto length = [](int i) { return 0.51 * 0.39 / (sed.alphat(i) * sed.wsfall(1)); };
    sed.adapt_method_bed = adapt_bed_spatial;
    sed.vLbed(2) = 30.0f;
    sed_adaptation();
    EXPECT_CLOSE(length(2), 30.0);
    sed.adapt_method_total = adapt_total_spatial;
    sed.vLtot(2) = 40.0f;
    sed_adaptation();
    EXPECT_CLOSE(length(1), 10.0);
    EXPECT_CLOSE(length(2), 40.0);
}

TEST(TotalLoadCorrection, ProfileTables) {
    sedprof_tables();
    const float worked[][3] = {{0.0f, -0.954f, -0.954f},
                               {1.0f, -2.174f, -2.672f},
                               {5.0f, -3.383f, -4.360f},
                               {80.0f, -3.383f, -4.360f}};
    for (const auto& [P, exponential, rouse] : worked) {
        EXPECT_NEAR(exponential_profile.mean_log_height(P), exponential, 0.001) << P;
        EXPECT_NEAR(rouse_profile.mean_log_height(P), rouse, 0.001) << P;
    }
}

TEST(TotalLoadCorrection, WorkedValues) {
    struct worked {
        const char* cards;
        float in_flume, in_channel;
    };
    const worked table[] = {{"", 0.617f, 0.738f},
                            {"CONCENTRATION_PROFILE ROUSE\n", 0.568f, 0.644f},
                            {"TOTAL_LOAD_CORR_FACTOR_CONSTANT 0.45\n", 0.45f, 0.45f},
                            {"SED_TRAN_FORMULATION EXNER\n", 1.0f, 1.0f}};
    for (const worked& row : table)
        for (const conditions* c : {&flume, &channel}) {
            const uniform_flow run(*c, row.cards);
            sed_total_load_correction();
            EXPECT_CLOSE(sed.btk(1, 1), c == &flume ? row.in_flume : row.in_channel) << row.cards;
        }
}

TEST(TotalLoadCorrection, EachProfileHasItsMixing) {
    for (const std::string profile : {"EXPONENTIAL", "VAN_RIJN", "LUND-TEKA"}) {
        const uniform_flow run(channel, "CONCENTRATION_PROFILE " + profile + "\n");
        sed_total_load_correction();
        const double ustar = fric.ustar(1), W = sed.wsfall(1) / ustar, of_water = 0.4 * ustar * 5.0 / 6.0;
        // Over ripples of 36 mm x 250 mm the friction velocity is 0.0551 m/s.
        const double schmidt = 0.4 + 3.5 * std::pow(std::sin(0.5 * std::numbers::pi * 0.03152 / 0.0551), 2);
        EXPECT_CLOSE(sed.sed_epsv(1, 1), profile == "EXPONENTIAL" ? of_water
                                         : profile == "VAN_RIJN"  ? of_water * (1.0 + 2.0 * W * W)
                                                                  : 0.4 * schmidt * 0.0551 * 5.0 / 6.0)
            << profile;
    }
}

}  // namespace
}  // namespace kor
