// The surface roller: its cards, its steady state against the exact one, its force and its datasets.
#include <iostream>
#include <sstream>

#include "datafile/plain_hdf5.h"
#include "support/take_cards.h"
#include "two_grids.h"

namespace kor {
namespace {

constexpr float depth = 2.0f, breaking = 50.0f;  // m, W/m2
const double celerity = std::sqrt(9.81 * depth);
// The time in which the roller decays, s, and the energy that breaking and decay balance, J/m2
const double lifetime = celerity / (0.1 * 9.81), full_energy = breaking * lifetime;

struct Roller : testing::Test, two_grids {
    // Waves along (ex, ey) break where the test says.
    template <class Breaks>
    void lay_waves(int ni, int nj, float ex, float ey, Breaks breaks, float cell_size = 2.0f) {
        make_cartesian_grid(3, 3, {.uniform = true});
        start_flow();
        lay_wave_grid({.ni = ni, .nj = nj, .cell_size = cell_size, .depth = depth});
        roller.calc_roller = true;
        roller.roller_norm_tol = 1e-4f;
        steer.steering_interval = 1800.0f;
        couple();
        exchange.wg_hgt.fill(1.0f);
        exchange.wg_unitx.fill(ex);
        exchange.wg_unity.fill(ey);
        for_each_wave_cell([&](int i, int j) { exchange.wg_diss(i, j) = breaks(i, j) ? breaking : 0.0f; });
    }
    // A solve may end early, when its error has stopped changing; the next goes on from there.
    static void solve_until_steady() {
        const array2<float> dissipation = exchange.wg_diss;
        for (int run = 1; run <= 4; ++run) {
            exchange.wg_diss = dissipation;
            exchange.wg_strx.fill(0.0f);
            exchange.wg_stry.fill(0.0f);
            rol_solve();
            ++steer.wave_run_count;
        }
    }
};

TEST_F(Roller, CardsAndSummary) {
    const std::pair<const char*, int> words[] = {{"LAX-WENDROFF", roller_lax},
                                                 {"lax", roller_upwind1},
                                                 {"SOU", roller_upwind2},
                                                 {"UPWIND", roller_upwind1},
                                                 {"UPWIND2", roller_upwind2}};
    for (const auto& [word, scheme] : words) {
        take_cards(roller_cards, std::string("ROLLER_SCHEME ") + word);
        EXPECT_EQ(roller.roller_advection, scheme) << word;
    }
    const auto summary = [] {
        std::ostringstream console;
        std::streambuf* before = std::cout.rdbuf(console.rdbuf());
        roller_print();
        std::cout.rdbuf(before);
        return console.str();
    };
    EXPECT_EQ(summary(), "\nRoller Model:                   OFF\n");
    take_cards(roller_cards,
               "SURFACE_ROLLER ON\nROLLER_DISSIPATION_COEF 0.05\nROLLER_EFFICIENCY_COEFFICIENT "
               "0.8\nROLLER_NORM_TOLERANCE 0.5\n");
    EXPECT_EQ(roller.roller_norm_tol, 0.5f);
    EXPECT_EQ(summary(),
              "\nRoller Model:                   ON\n  Mass Flux:                    OFF\n"
              "  Dissipation Coefficient:       0.05\n  Wave Breaking Efficiency:      0.80\n"
              "  Transport Scheme:             UPWIND2\n");
}

// Breaking in 20 cells: E = E_full (1 - exp(-s / L)) along them, and a decay behind. L is the way that the
// roller makes in its lifetime, at the celerity and with the current along the waves.
TEST_F(Roller, GrowsAndDecaysAlongTheWavesInEveryDirection) {
    const struct {
        int scheme;
        float current;
        double tolerance;
    } cases[] = {{roller_upwind1, 0.0f, 0.03},
                 {roller_lax, 0.0f, 0.03},
                 {roller_upwind2, 0.0f, 0.01},
                 {roller_upwind2, -1.0f, 0.01}};
    for (const auto& [scheme, current, tolerance] : cases) {
        const double growth_length = (celerity + current) * lifetime;
        for (const auto& [ex, ey] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
            const int n = 60;
            const auto along = [=, ex = ex, ey = ey](int i, int j) {
                return ex * i + ey * j + (ex + ey < 0 ? n + 1 : 0);
            };
            lay_waves(ex ? n : 3, ey ? n : 3, float(ex), float(ey),
                      [&](int i, int j) { return along(i, j) > 5 && along(i, j) <= 25; });
            roller.roller_advection = scheme;
            exchange.wg_u.fill(current * float(ex));
            exchange.wg_v.fill(current * float(ey));
            solve_until_steady();
            for (int k = 1; k <= n; ++k) {
                const int i = ex ? k : 1, j = ey ? k : 1, cell = along(i, j);
                if (cell != 15 && cell != 22 && cell != 35) continue;
                const double s = 2.0 * (cell - 5.5), behind = std::max(s - 40.0, 0.0);
                const double exact = full_energy * (1.0 - std::exp(-(s - behind) / growth_length)) *
                                     std::exp(-behind / growth_length);
                EXPECT_NEAR(roller.roller_energy(i, j), exact, tolerance * full_energy)
                    << scheme << " " << current << " " << ex << " " << ey << " " << cell;
            }
        }
    }
}

// On cells much wider than the growth length, the roller decays where it is fed.
TEST_F(Roller, SettlesOnWideCells) {
    for (const int scheme : {roller_upwind1, roller_lax, roller_upwind2}) {
        for (const float cell_size : {200.0f, 2000.0f}) {
            lay_waves(
                20, 3, 1.0f, 0.0f, [](int i, int) { return i > 5; }, cell_size);
            roller.roller_advection = scheme;
            rol_solve();
            for (const int i : {15, 20})
                EXPECT_NEAR(roller.roller_energy(i, 2), full_energy, 1e-3 * full_energy)
                    << scheme << " " << cell_size;
        }
    }
}

TEST_F(Roller, EndsWhereTheBedFallsDry) {
    lay_waves(20, 3, 1.0f, 0.0f, [](int i, int) { return i == 5; });
    rol_solve();
    ASSERT_GT(exchange.wg_strx(8, 2), 0.0f);
    for (int j = 1; j <= 3; ++j) exchange.wg_depth(7, j) = 0.0f;
    exchange.wg_diss.fill(0.0f);
    solve_until_steady();
    EXPECT_NEAR(exchange.wg_strx(8, 2), 0.0f, 1e-6f);
    EXPECT_EQ(exchange.wg_diss(7, 2), 0.0f);
}

TEST_F(Roller, DelaysTheForceWithoutChangingItsSum) {
    lay_waves(100, 3, 0.8f, 0.6f, [](int i, int) { return i > 5 && i <= 15; });
    exchange.wg_u.fill(0.3f);
    roller.roller_eff_coef = 0.5f;
    exchange.wg_depth(100, 2) = 0.2f;
    solve_until_steady();
    double force = 0.0, added_dissipation = -10.0 * breaking;
    for (int i = 1; i <= 100; ++i) {
        force += exchange.wg_stry(i, 2);
        added_dissipation += exchange.wg_diss(i, 2);
    }
    const float growing = (roller.roller_energy(11, 2) - roller.roller_energy(9, 2)) / 4.0f;
    EXPECT_GT(growing, 1.0f);
    EXPECT_NEAR(exchange.wg_strx(10, 2), -0.64f * growing / flow.water_density, 1e-6f);
    EXPECT_NEAR(exchange.wg_stry(10, 2), -0.48f * growing / flow.water_density, 1e-6f);
    EXPECT_GT(exchange.wg_stry(20, 2), 0.0f);
    EXPECT_NEAR(force, 0.0, 1e-5);
    EXPECT_NEAR(added_dissipation, 0.5 * 10.0 * breaking, 0.2);
    EXPECT_EQ(roller.roller_strx(100, 2), 0.0f) << "no force in very shallow water";

    const auto written = [&](const std::string& name) {
        return plain_file_values(wave.zelb_file, "Dataset/" + name);
    };
    const std::size_t at = 3 * 300 + 100 + 9;  // cell (10, 2) of the fourth step
    EXPECT_EQ(written("Roller_Energy/Times"), (std::vector{0.0, 0.5, 1.0, 1.5}));
    EXPECT_EQ(written("Roller_Energy/Values")[at], 0.5f * roller.roller_energy(10, 2));
    EXPECT_EQ(written("Dissipation/Values")[at], exchange.wg_diss(10, 2));
    EXPECT_EQ(written("Roller_Stress/Values")[2 * at + 1], roller.roller_stry(10, 2));
    EXPECT_NEAR(written("Roller_Stress_Mag/Values")[at], 0.8 * growing / flow.water_density, 1e-6);

    couple();  // another run begins its datasets afresh
    rol_solve();
    EXPECT_EQ(written("Roller_Energy/Times").size(), 1u);
}

TEST_F(Roller, ASolveThatDivergesLeavesNoTrace) {
    // Its step does not allow for a strong current; without a current the dissipation is no number.
    for (const float current : {-23.0f, -300.0f, 0.0f}) {
        lay_waves(400, 3, 1.0f, 0.0f, [](int i, int) { return i == 3; });
        for (auto* field : {&roller.roller_energy, &roller.roller_strx, &roller.roller_stry})
            field->fill(1.0f);
        exchange.wg_u.fill(current);
        if (current == 0.0f) exchange.wg_diss(5, 2) = std::nanf("");
        rol_solve();
        const auto all = [](const array2<float>& field, float value) {
            return std::ranges::all_of(field, [value](float here) { return here == value; });
        };
        EXPECT_TRUE(all(roller.roller_energy, 1.0f)) << current;
        for (auto* field : {&roller.roller_diss, &roller.roller_strx, &roller.roller_stry, &exchange.wg_strx})
            EXPECT_TRUE(all(*field, 0.0f));
        EXPECT_EQ(exchange.wg_diss(3, 2), breaking);
        EXPECT_FALSE(std::filesystem::exists(wave.zelb_file));
    }
}

}  // namespace
}  // namespace kor
