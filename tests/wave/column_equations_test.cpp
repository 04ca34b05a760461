// The segments of a column and the coefficients of its equations.
#include <gtest/gtest.h>

#include <cmath>

#include "support/wave_basin.h"
#include "wave/transform/assembly.h"
#include "wave/transform/kinematics.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

column_geometry column_at(int i) {
    column_geometry column;
    column.alloc(wave.nj_c);
    column.gather(i);
    return column;
}

TEST(column_equations, cell_codes_divide_a_column_into_segments) {
    const struct {
        std::vector<int> codes, settled;
        std::vector<std::pair<int, int>> segments;
    } cases[] = {
        {{1, 1, 8, 1, 1, 1, 1}, {2, 1, 1, 1, 1, 1, 2}, {{1, 7}}},
        {{2, 1, 5, 0, 4, 1, 2}, {2, 1, 5, 0, 4, 1, 2}, {{1, 3}, {5, 7}}},          // an island
        {{0, 0, 1, 1, 1, 0, 0}, {0, 0, 4, 1, 5, 0, 0}, {{3, 5}}},                  // land on both sides
        {{2, 5, 0, 5, 0, 4, 2}, {2, 5, 0, 5, 0, 4, 2}, {{1, 2}, {4, 4}, {6, 7}}},  // a channel of one cell
        {{2, 1, 0, 0, 4, 1, 2}, {2, 1, 0, 0, 4, 1, 2}, {{1, 2}, {5, 7}}},          // run-up has flooded row 2
        {{0, -1, 2, 1, 1, 1, 9}, {0, -1, 2, 1, 1, 1, 2}, {{3, 7}}},                // a blocked cell stays one
        {{0, 0, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 0, 0, 0}, {}},
    };
    for (const auto& c : cases) {
        lay_wave_basin({.nj = 7});
        start_basin_march();
        for (int j = 1; j <= 7; ++j) wave.wet_mask(3, j) = c.codes[j - 1];
        std::vector<std::pair<int, int>> segments;
        for (const column_segment& segment : column_at(3).segments)
            segments.push_back({segment.js, segment.je});
        EXPECT_EQ(segments, c.segments);
        for (int j = 1; j <= 7; ++j) EXPECT_EQ(wave.wet_mask(3, j), c.settled[j - 1]) << j;
    }
}

TEST(column_equations, a_plane_bed_gives_its_slope_along_the_waves) {
    lay_wave_basin(
        {.depth = [](int i, int j) { return 10 - 0.2f * float(i) - 0.1f * float(j); }, .degrees = 30});
    start_basin_march();
    wave.wv_period.fill(8);
    const mean_wave mean = wave_kin_row(column_at(5), 4);
    EXPECT_NEAR(mean.h, 8.6, 1e-5);
    EXPECT_NEAR(mean.slope, 0.02 * std::cos(M_PI / 6) + 0.01 * std::sin(M_PI / 6), 1e-6);
    EXPECT_NEAR(mean.length / mean.c, 8, 0.05);
    EXPECT_TRUE(std::isfinite(wave_kin_row(column_at(wave.ni_c), wave.nj_c).slope));

    march.step = 3, march.march_len = 30;  // a long step has the same slope, and the depth of its middle
    const mean_wave over_step = wave_kin_row(column_at(5), 4);
    EXPECT_NEAR(over_step.h, 8.8, 1e-5);
    EXPECT_NEAR(over_step.slope, mean.slope, 1e-6);
}

// The equations of column 3 for the second frequency, with an upstream action that differs from bin to bin.
struct assembled_column {
    bin_table act;
    column_system system;

    explicit assembled_column(const column_geometry& column, float action = 1e-4f) {
        const column_segment& segment = column.segments.at(0);
        act.alloc(march.bins, 0, segment.rows() - 1);
        system.alloc(system.rows = segment.rows(), march.bins);
        for (int r = 0; r < system.rows; ++r)
            for (int m = 0; m < march.bins; ++m) act[r][m] = action * squared(float(wave.dir_first + m - 17));
        wave_dissipation(column, segment, frequency_terms(3, 2, 1), segment.js, segment.je, act, system);
    }
};

const std::vector<float> three_frequencies{0.1f, 0.15f, 0.2f};

// ---- One equation worked out term by term: that of cell (3, 3), 0.15 Hz and the bin at 20 degrees

constexpr double g = 9.806, degree = M_PI / 180, dx = 10, dy = 16, dtheta = 5 * degree, df = 0.02;
constexpr double omega = 2 * M_PI * 0.15, theta = 20 * degree;
constexpr double upstream_hs = 1.2, upstream_period = 5, incident_hs = 1;
constexpr double wind_speed = 15, wind_angle = 40 * degree;

// The value in the cell, and its change from column to column and from row to row
struct plane {
    double centre = 0, along = 0, across = 0;

    double at(double columns, double rows) const { return centre + along * columns + across * rows; }
    cell_values cells() const {
        return [*this](int i, int j) { return float(at(i - 3, j - 3)); };
    }
};

// The dispersion relation has tests of its own. The currents here are too weak to enter it.
wave_kinematics waves_at(double h) { return wave_dispersion_current(0, float(h), 0, 0, float(omega)); }

// ---- Its sources, as rates of loss, 1/s

double friction(double h, double coefficient) {
    const double in_force = 0.08 + (coefficient - 0.08) / 2;  // high, short waves feel half of the excess
    return upstream_hs / std::sqrt(g * h) * in_force / 2 * std::pow(omega / std::sinh(waves_at(h).k * h), 2);
}

double mud(double h, double viscosity) {
    return 4 * viscosity * std::pow(omega / waves_at(h).c, 2) * upstream_hs / (h + 0.01);
}

double mud_layer(double h, double viscosity) {
    const wave_kinematics w = waves_at(h);
    const double thickness = std::sqrt(2 * viscosity / omega) * upstream_hs / (h + 0.01);
    return w.k * w.k * thickness * w.cg / (2 * w.k * h + std::sinh(2 * w.k * h));
}

double whitecapping(double h, double action) {
    const wave_kinematics w = waves_at(h);
    const double relative_wind = std::sqrt(wind_speed * wind_speed + w.cg * w.cg + 0.1 +
                                           2 * wind_speed * w.cg * std::cos(wind_angle - theta));
    const double constant =
        0.01 * std::pow(omega, 3.5) / (g * dtheta * df) / (1 + 5 * std::tanh(incident_hs));
    return constant * w.cg * (1 + 0.3 * wind_speed) / relative_wind / std::tanh(w.k * h) *
           std::pow(2 * std::sqrt(action * omega) / w.c, 1.5);
}

// By how much the wind outruns the waves of a direction, which counts for more in shallows, times Cg / U
double wind_push(double h, double direction) {
    const double cg = waves_at(h).cg;
    return (wind_speed * std::cos(wind_angle - direction) - cg) * (h < 5 ? 2 - std::tanh(h / 2) : 1) * cg /
           wind_speed;
}

// A gain. The wind has turned from 0 degrees in the column before.
double wind_input(double h) {
    const double constant = 2e-5 * omega * omega / (g * dtheta * 0.03);
    const double damping = 1.3 - std::tanh(h / 5) / 2 + 3 * std::tanh(incident_hs);
    return constant / damping * wind_push(h, theta) * std::log10(wind_speed / waves_at(h).cg) *
           std::pow(std::cos(wind_angle / 2) * std::cos((wind_angle - theta) / 2), 10);
}

// A gain. The bin and its neighbours hold 16, 25 and 36 units of action, the frequencies 0.3, 0.6 and 0.9 m2.
double transfer(double h, double unit, double peak_period) {
    const wave_kinematics w = waves_at(h);
    const double n = w.cg / w.c, by_depth = std::cosh(omega * omega * h / g) / 6200;
    const double strength = std::pow(2 * M_PI / peak_period / omega, 12) * by_depth * by_depth;
    const auto cube = [](double x) { return x * x * x; };
    const double over_bins = 2 * std::pow(omega, 7) / (dtheta * dtheta * cube(df)) *
                             ((std::pow(2 * n - 1, 2) * std::cosh(2 * w.k * h) + 1) / (2 * n * n) - 1) / n *
                             cube(unit) * (cube(16) - 2 * cube(25) + cube(36));
    const double over_frequencies =
        std::pow(omega, 5) / (2 * std::pow(df, 4)) * n * (3 * cube(0.9) - cube(0.3) - 2 * cube(0.6));
    return strength * cube(w.k) * std::pow(n, 4) / (4 * M_PI * M_PI * g) * (over_bins + over_frequencies) /
           (25 * unit);
}

// ---- Its coefficients

struct equation_case {
    const char* name;
    plane depth{4}, u{}, v{};
    std::function<void()> options = [] {};
    double diffraction = 0, refraction = 1;  // the factors of these terms
    double loss = 0;                         // the sum of the sources
    double unit = 1e-4;                      // of action
};

// Bins a second through the edge at this angle
double turning_rate(const equation_case& e, double angle) {
    const double s = std::sin(angle), c = std::cos(angle), h = e.depth.centre, k = waves_at(h).k;
    const double by_depth =
        waves_at(h).sigma / std::sinh(2 * k * h) * (s * e.depth.along / dx - c * e.depth.across / dy);
    const double by_current =
        c * (s * e.u.along / dx - c * e.u.across / dy) + s * (s * e.v.along / dx - c * e.v.across / dy);
    return e.refraction * (by_depth + by_current) / dtheta;
}

// Diagonal, rows below and above, lower and upper bin, right side. Action moves towards +x and +y, and each
// face carries that of the side it comes from.
std::array<double, 6> worked_out(const equation_case& e) {
    struct face {
        double crossing, ccg;  // the speed through it over the cell's size; C Cg
    };
    const auto face_at = [&](double x, double y) {  // from the corners at its two ends
        const wave_kinematics a = waves_at(e.depth.at(x - y, y - x)), b = waves_at(e.depth.at(x + y, y + x));
        const double c = (a.c + b.c) / 2, cg = (a.cg + b.cg) / 2;
        return face{
            x != 0 ? (cg * std::cos(theta) + e.u.at(x, y)) / dx : (cg * std::sin(theta) + e.v.at(x, y)) / dy,
            c * cg};
    };
    const face left = face_at(-0.5, 0), right = face_at(0.5, 0), below = face_at(0, -0.5),
               above = face_at(0, 0.5);
    const double ccg_x = (left.ccg + right.ccg) / 2, ccg_y = (below.ccg + above.ccg) / 2;
    const double lateral = 2 * e.diffraction / (omega * dy * dy);
    const double smoothing = e.diffraction / (2 * omega) * (ccg_x / (dy * dy) + ccg_y / (dx * dx));
    const wave_kinematics w = waves_at(e.depth.centre);
    const double spreading = e.diffraction * w.k * w.cg / (dtheta * dtheta);
    const double lower = turning_rate(e, theta - dtheta / 2), upper = turning_rate(e, theta + dtheta / 2);
    return {right.crossing + above.crossing + std::max(upper, 0.0) - std::min(lower, 0.0) + lateral * ccg_y +
                2 * spreading + smoothing + e.loss,
            lateral * (ccg_y / 2 - below.ccg) - below.crossing,
            lateral * (ccg_y / 2 - above.ccg),
            -std::max(lower, 0.0) - spreading,
            std::min(upper, 0.0) - spreading,
            (left.crossing + smoothing) * 25 * e.unit};
}

TEST(column_equations, every_term_follows_its_formula) {
    const auto blow = [] { set_basin_wind(wind_speed, wind_angle / degree); };
    const equation_case cases[] = {
        {.name = "transport"},
        {.name = "refraction and diffraction",
         .depth = {4, -0.2, 0.3},
         .options = [] { wave.akap = 4; },
         .diffraction = 1e-4},  // of an akap held at 1
        {.name = "weakened refraction",
         .depth = {4, -0.2, 0},
         .options = [] { wave.igrav = 2; },
         .refraction = std::tanh(5 * 0.15 * upstream_hs * upstream_hs)},
        {.name = "shear", .u = {0, 0.004, -0.008}, .v = {0, 0.006, -0.002}},
        {.name = "friction", .options = [] { wave.bfric.fill(0.2f); }, .loss = friction(4, 0.2)},
        {.name = "mud", .options = [] { wave.mud_visc.fill(0.1f); }, .loss = mud(4, 0.1)},
        {.name = "mud layer",
         .options = [] { wave.mud_visc.fill(0.1f), wave.imud = -1; },
         .loss = mud_layer(4, 0.1)},
        {.name = "wind", .options = blow, .loss = whitecapping(4, 25e-4) - wind_input(4)},
        {.name = "transfer",  // with it the wind gives half as much again, and the peak counts as 1 s longer
         .depth = {15},
         .options = [&] { blow(), wave.nonln = 1; },
         .loss = whitecapping(15, 25e-4) - 1.5 * wind_input(15) - transfer(15, 1e-4, upstream_period + 1)},
        {.name = "transfer in bins",
         .depth = {15},
         .options = [] { wave.nonln = 1; },
         .loss = -transfer(15, 0.5, upstream_period),
         .unit = 0.5},
    };
    for (const equation_case& c : cases) {
        lay_wave_basin({.ni = 5,
                        .nj = 5,
                        .cell = dx,
                        .depth = c.depth.cells(),
                        .u = c.u.cells(),
                        .v = c.v.cells(),
                        .hs = incident_hs,
                        .frequencies = three_frequencies,
                        .peak = 2});
        wave.dy_c.fill(dy);
        wave.wv_height_calc.fill(float(upstream_hs));
        wave.wv_period.fill(upstream_period);
        c.options();
        start_basin_march();
        wave.col_varies2.fill(0);  // which holds the diffraction factor at 1
        for (int k = 1; k <= 3; ++k) std::fill_n(march.spec(3, k), march.bins, 0.3f * float(k));
        const assembled_column assembled(column_at(3), float(c.unit));
        const column_system& s = assembled.system;
        const std::array<double, 6> coefficients = worked_out(c);
        int slot = 0;
        for (const bin_table* table : {&s.diagonal, &s.below, &s.above, &s.lower, &s.upper, &s.rhs}) {
            const double expected = coefficients[slot++];
            EXPECT_NEAR((*table)[2][21], expected, 1e-5 * std::abs(expected) + 2e-8)
                << c.name << ", " << slot;
        }
    }
}

TEST(column_equations, wind_raises_empty_bins_to_the_floor_of_its_sea) {
    lay_wave_basin({.ni = 5, .nj = 5, .depth = everywhere(4), .frequencies = three_frequencies});
    set_basin_wind(wind_speed, wind_angle / degree);
    wave.wind_found = true;  // each row has its own wind, and row 2 none
    for (int j : {1, 3, 4, 5}) {
        wave.wind_u(3, j) = wave.wind_speed * std::cos(wave.wind_dir);
        wave.wind_v(3, j) = wave.wind_speed * std::sin(wave.wind_dir);
    }
    start_basin_march();
    const assembled_column assembled(column_at(3), 0);
    // A spectrum of the form of Pierson and Moskowitz, whose peak this wind holds at its limit of 1.25 rad/s
    const double shape = 0.03 * dtheta / std::pow(omega, 5) * std::exp(-0.74 * std::pow(1.25 / omega, 4));
    EXPECT_NEAR(assembled.act[2][17], wind_push(4, 0) * wave.wind_dir_weight(18) * shape, 1e-11);
    EXPECT_EQ(assembled.act[1][17], 0);
}

TEST(column_equations, a_wall_couples_a_bin_to_its_mirror_image) {
    const struct {
        int first, last;
        float degrees;
        int bin, image;  // 0: none
    } cases[] = {{1, 35, 0, 24, 12}, {1, 35, 0, 12, 0},   {1, 35, 30, 28, 20}, {1, 35, -30, 30, 0},
                 {1, 35, 30, 22, 0}, {15, 21, 0, 20, 16}, {17, 23, 0, 22, 0}};
    for (const auto& c : cases) {
        lay_wave_basin(
            {.depth = [](int, int j) { return j == 1 ? -1.0f : 5.0f; }, .frequencies = three_frequencies});
        wave.dir_first = c.first;
        wave.nd_calc = c.last;
        start_basin_march();
        column_geometry column = column_at(3);
        column.rows(2).refl_coef = 0.5f;
        column.rows(2).refl_angle = c.degrees;
        const assembled_column assembled(column);
        const int m = c.bin - c.first;
        EXPECT_EQ(assembled.system.first_mirror[m],
                  c.image > 0 ? c.image - c.first : column_system::no_mirror)
            << c.bin;
        const float cg = wave_dispersion_current(0, 5, 0, 0, 0.3f * wave_pi).cg;
        EXPECT_NEAR(assembled.system.below[0][m], c.image > 0 ? -0.25f * wave.dir_sin(c.bin) * cg / 10 : 0,
                    1e-6);
    }
}

TEST(column_equations, the_input_spectrum_is_scaled_and_turned_row_by_row) {
    lay_wave_basin({.hs = 4, .degrees = 80});  // 1 m2 in bin 34
    wave.ibnd = 2;
    wave.bnd_height_factor(1) = 0.5f;
    wave.bnd_shift(2) = 3;
    wave.bnd_shift(3) = 1.25f;
    wave.bnd_shift(4) = -2.3f;
    start_basin_march();
    EXPECT_FLOAT_EQ(march.spec(1, 1)[33], 0.5f);
    EXPECT_FLOAT_EQ(march.spec(2, 1)[34], 1);      // whole bins pile up
    EXPECT_FLOAT_EQ(march.spec(3, 1)[34], 0.75f);  // a fraction is lost
    EXPECT_NEAR(march.spec(4, 1)[31], 0.7f, 1e-6);
    EXPECT_NEAR(march.spec(4, 1)[30], 0.3f, 1e-6);
}

TEST(column_equations, diffraction_seeds_the_directions_beside_a_shadow) {
    // Rows 1 to 3 of column 2 are land; the bins of row 4 that lead there get 150 n / (17 18 35) of the peak.
    lay_wave_basin({.nj = 9, .depth = [](int i, int j) { return i == 2 && j <= 3 ? -1.0f : 10.0f; }});
    for (const auto& [akap, seeded] : {std::pair{0.0f, false}, {1.0f, true}}) {
        wave.akap = akap;
        start_basin_march();
        wave.wv_period.fill(10);
        wave.isolv = -1;  // no solve: what is left is the seed, smoothed over three rows
        wave_column(3, 1);
        const float peak = 1.0f / 16;
        EXPECT_NEAR(march.spec(5, 1)[12], seeded ? 150 * 5 * peak / (17 * 18 * 35) / 3 : 0, 1e-6);
        EXPECT_NEAR(march.spec(5, 1)[19], seeded ? 100 * 3 * peak / (18 * 19 * 37) / 1.5 / 3 : 0, 1e-6);
    }
}

}  // namespace
}  // namespace kor
