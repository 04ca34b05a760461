// Smoothing on both grids, and the fluxes of momentum and energy on the wave grid.
#include "numerics/smoothing.h"
#include "two_grids.h"

namespace kor {
namespace {

struct WaveGrid : testing::Test, two_grids {
    // Long waves in 2 m of water towards 30 degrees, whose squared height falls by 0.01 m2 per column.
    void lay_waves() {
        couple_equal_grids(6, 4);
        exchange.wg_depth.fill(2.0f);
        exchange.wg_per.fill(200.0f);
        exchange.wg_unitx.fill(float(ex));
        exchange.wg_unity.fill(float(ey));
        for_each_wave_cell([](int i, int j) { exchange.wg_hgt(i, j) = std::sqrt(1.0f - 0.01f * float(i)); });
    }
    const double ex = std::cos(30.0 * degree), ey = 0.5;
    const double energy_slope = -9.81 / 16.0 * 0.001;  // per density, along x
};

TEST_F(WaveGrid, SmoothingSpreadsASpikeAndKeepsTheSum) {
    couple_equal_grids(5, 4);
    array2<float> field(5, 4);
    field(3, 2) = 6.0f;
    field(5, 4) = 6.0f;
    smooth_wavegrid_scal(field, 3, 2);  // no such mode
    smooth_wavegrid_scal(field, 1, smooth_all_cells);
    const std::vector<float> expected = {0, 0, 1, 0, 0, 0, 1, 2, 1, 0, 0, 0, 1, 0, 1, 0, 0, 0, 1, 4};
    EXPECT_TRUE(std::ranges::equal(field, expected));

    exchange.wg_depth(3, 2) = 0.0f;
    smooth_wavegrid_scal(field, 1, smooth_wet_cells);
    EXPECT_EQ(field(3, 2), 2.0f);
    EXPECT_EQ(field(2, 2), 0.5f);
}

TEST_F(WaveGrid, SmoothingOfFlowCellsTakesWetNeighboursOnly) {
    couple_equal_grids(3, 3);
    cell_array<float> u(grid.ncells_total, 100.0f);
    for (int i = 1; i <= 9; ++i) u(i) = float(i);
    cell_array<float> v = u;
    flow.iwet(2) = 0;
    smooth_flowgrid_vec(u, v, 1);
    EXPECT_EQ(u(1), (1.0f + 4.0f) / 2.0f);
    EXPECT_EQ(u(2), 2.0f);
    EXPECT_EQ(v(5), (5.0f + 4.0f + 6.0f + 8.0f) / 4.0f);
    EXPECT_EQ(u(10), 100.0f);
}

TEST_F(WaveGrid, ValuesThatAreNoNumbersAreFoundAndCleared) {
    array2<float> field(3, 2, 1.0f);
    EXPECT_FALSE(steer_nan_check(field, "height"));
    field(3, 1) = std::nanf("");
    EXPECT_TRUE(steer_nan_check(field, "height"));
    EXPECT_EQ(field(3, 1), 0.0f);
}

TEST_F(WaveGrid, TheMassFluxTakesItsMomentumFromInnerCells) {
    lay_waves();
    exchange.wg_depth(3, 3) = 0.0f;  // land beside the water takes nothing out of it
    steer_wave_flux();
    // The momentum flux is E^2 / (h c^2), with c^2 = g h.
    const double energy = 9.81 / 16.0 * 0.97, slope = 2.0 * energy * energy_slope / (9.806 * 4.0);
    EXPECT_NEAR(exchange.wg_strx(3, 2), -slope * ex * ex, 3e-8);
    EXPECT_NEAR(exchange.wg_stry(3, 2), -slope * ex * ey, 3e-8);
    EXPECT_EQ(exchange.wg_strx(1, 2), 0.0f);
    EXPECT_EQ(exchange.wg_strx(3, 4), 0.0f);
}

TEST_F(WaveGrid, FallingHeightsGiveForcingAndDissipation) {
    lay_waves();
    exchange.wg_break.fill(0.5f);
    steer_wave_rad_stress();
    steer_wave_flux_diss();
    for (int i : {1, 3, 6}) {
        EXPECT_NEAR(exchange.wg_strx(i, 1), -(ex * ex + 0.5) * energy_slope, 1e-6);
        EXPECT_NEAR(exchange.wg_stry(i, 1), -ex * ey * energy_slope, 1e-6);
        EXPECT_NEAR(exchange.wg_diss(i, 1), -0.5 * flow.water_density * std::sqrt(9.806 * 2.0) * energy_slope,
                    2e-3);
    }
}

}  // namespace
}  // namespace kor
