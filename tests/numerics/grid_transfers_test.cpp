// Transfers between the flow grid and other grids, and the searches behind them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <random>

#include "numerics/interpolation/box_tree.h"
#include "numerics/interpolation/geometry.h"
#include "numerics/interpolation/interpolation.h"
#include "numerics/interpolation/source_search.h"
#include "numerics/test_fields.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(BoxTree, FindsWhatAScanFindsFirst) {
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(0, 100), exponent(-3, 1.5);
    std::vector<plane_box> boxes(3000);
    for (plane_box& box : boxes) {
        // Coarse coordinates, so that many boxes and distances are equal.
        const double x = std::round(place(random)), y = std::round(place(random));
        box = {x, y, x + std::pow(10, exponent(random)), y + std::pow(10, exponent(random))};
    }
    boxes[0] = {};
    const box_tree tree(boxes);
    const auto odd = [](int number) { return number % 2 == 1; };
    for (int n = 0; n < 2000; ++n) {
        const double x = 0.5 * std::round(2 * place(random)), y = 0.5 * std::round(2 * place(random));
        const auto distance2 = [&](int number) {
            return std::pow(boxes[number - 1].xmin - x, 2) + std::pow(boxes[number - 1].ymin - y, 2);
        };
        int first = 0, nearest = 2;
        for (int number = 2; number <= int(boxes.size()); ++number) {
            if (first == 0 && odd(number) && boxes[number - 1].holds(x, y)) first = number;
            if (distance2(number) < distance2(nearest)) nearest = number;
        }
        ASSERT_EQ(tree.first(x, y, odd), first);
        ASSERT_EQ(tree.nearest(x, y, distance2), nearest);
    }
    EXPECT_EQ(box_tree(std::vector<plane_box>(3)).first(0, 0, odd), 0);
}

TEST(Geometry, PointsInShapes) {
    const plane_point far{480000, 4100000};
    const plane_point square[] = {far, far + plane_point{2, 0}, far + plane_point{2, 2},
                                  far + plane_point{0, 2}};
    EXPECT_EQ(geom_quad_area(square), 4.0);
    struct {
        plane_point p;
        bool in_triangle, in_square;
    } const cases[] = {{{1, 0.5}, true, true},    {{1, 0}, true, true},       {{2, 2}, true, true},
                       {{0.5, 1.5}, false, true}, {{1, -0.01}, false, false}, {{1, 2.5}, false, false}};
    for (const auto& c : cases) {
        EXPECT_EQ(geom_point_in_triangle(far + c.p, square[0], square[1], square[2]), c.in_triangle) << c.p.x;
        EXPECT_EQ(geom_point_in_quad(far + c.p, square), c.in_square) << c.p.x;
    }
    EXPECT_FALSE(geom_point_in_triangle({1, 1}, {0, 0}, {1, 1}, {3, 3}));
}

TEST(Weights, TriangleIsLinearEvenWhenFlat) {
    const plane_point a{0, 0}, b{1000, 1}, c{2000, 0}, p{900, 0.4};
    const auto w = interp_weights_tri(p, a, b, c);
    EXPECT_NEAR(w[1] * b.x + w[2] * c.x, p.x, 1e-3);
    EXPECT_NEAR(w[1] * b.y, p.y, 1e-6);

    // By distance in the unit square, whatever the order of the corners.
    const plane_point rectangle[] = {{0, 0}, {4, 2}, {4, 0}, {0, 2}};
    float even[5] = {9, 9, 9, 9, 9};
    interp_weights_poly({2, 1}, rectangle, even);
    for (int k = 0; k < 4; ++k) EXPECT_FLOAT_EQ(even[k], 0.25f);
    EXPECT_EQ(even[4], 0.0f);

    const float x[] = {0, 1, 3}, y[] = {1, 2, 10};  // 1 + x^2
    EXPECT_FLOAT_EQ(interp_quad3pt(x, y, 2), 5.0f);
    EXPECT_FLOAT_EQ(interp_quad3pt(x, y, -1), 1.0f);
    EXPECT_FLOAT_EQ(interp_lin2pt({0, 4}, {1, 3}, 1), 1.5f);
    EXPECT_FLOAT_EQ(interp_lin2pt({0, 4}, {1, 3}, 5), 3.0f);
}

TEST(Weights, ShapesWithoutAreaStopTheRun) {
    const plane_point line[] = {{0, 0}, {1, 0}, {2, 0}, {3, 0}};
    float w[4];
    EXPECT_EQ(fatal_message([&] {
                  interp_weights_tri({1, 1}, line[0], line[1], line[2]);
              }),
              "ERROR: Problem calculating interpolation coefficients");
    EXPECT_EQ(fatal_message([&] {
                  interp_weights_quad({1, 1}, line, w);
              }),
              "ERROR: Problem calculating quadrilateral interpolation coefficients");
}

// A wave grid that lies within a test grid of 12 x 9 cells, turned against it.
wave_frame wave_grid(const test_grid_options& place, int ni, int nj, double x, double y, double turn,
                     float width) {
    wave_frame wave;
    const plane_point origin = local_frame(place.x0, place.y0, place.angle).to_map({x, y});
    wave.WNI = ni;
    wave.WNJ = nj;
    wave.wave_x0 = float(origin.x);
    wave.wave_y0 = float(origin.y);
    wave.wave_angle = float(place.angle + turn);
    wave.wdx.alloc(ni, width);
    wave.wdy.alloc(nj, width);
    wave.wx.alloc(ni);
    wave.wy.alloc(nj);
    for (int i = 1; i <= ni; ++i) wave.wx(i) = (i - 0.5f) * width;
    for (int j = 1; j <= nj; ++j) wave.wy(j) = (j - 0.5f) * width;
    return wave;
}

// The centre of a wave cell in the coordinates of the flow cells.
plane_point in_flow_frame(const wave_frame& wave, int i, int j) {
    const plane_point p =
        local_frame(wave.wave_x0, wave.wave_y0, wave.wave_angle).to_map({wave.wx(i), wave.wy(j)});
    if (grid.ncells_mesh > 0) return p - plane_point{grid.xrel0, grid.yrel0};
    return local_frame(grid.grid_x0, grid.grid_y0, grid.grid_angle).from_map(p);
}

void build_tables(const wave_frame& wave, float extrap_dist, array3<int>& idx, array3<float>& wts) {
    if (grid.ncells_mesh > 0)
        interp_coef_poly2cart(grid, wave, extrap_dist, idx, wts);
    else
        interp_coef_tel2cart(grid, {}, wave, extrap_dist, idx, wts);
}

class GridTransfers : public testing::Test {
  protected:
    void SetUp() override { std::filesystem::current_path(folder_.path()); }
    void TearDown() override { std::filesystem::current_path(before_); }
    std::filesystem::path before_ = std::filesystem::current_path();
    temp_folder folder_;
};

TEST_F(GridTransfers, LinearFlowFieldsAreExactOnTheWaveGrid) {
    for (int kind : {grid_cartesian, grid_telescoping, grid_mesh}) {
        SCOPED_TRACE(grid_kind_names[kind]);
        test_grid_options place = on_the_map();
        place.uniform = kind != grid_mesh;  // without land
        make_grid(kind, 12, 9, place);
        const wave_frame wave = wave_grid(place, 14, 9, 30, 15, 20, 5.0f);
        array3<int> idx;
        array3<float> wts;
        build_tables(wave, 100.0f, idx, wts);

        if (kind == grid_mesh) {
            const std::string types = read_text_file("Poly2cart.xyz");
            EXPECT_EQ(std::count(types.begin(), types.end(), '\n'), wave.WNI * wave.WNJ);
        }

        const linear_field field{2.0, 0.02, -0.03};
        array2<float> on_wave(wave.WNI, wave.WNJ), u(wave.WNI, wave.WNJ), v(wave.WNI, wave.WNJ);
        interp_scal_tel2cart(field.on_cells(), flow.iwet, idx, wts, on_wave, -999.0f, 1);
        interp_vec_tel2cart(cell_array<float>(grid.ncells_total, 1.5f), field.on_cells(), flow.iwet, idx, wts,
                            u, v, -999.0f, 1);
        int matches = 0;
        for (int i = 1; i <= wave.WNI; ++i)
            for (int j = 1; j <= wave.WNJ; ++j) {
                const plane_point p = in_flow_frame(wave, i, j);
                const bool matched = idx(0, i, j) == 1;  // a centre close by gives its own value
                matches += matched;
                ASSERT_NEAR(on_wave(i, j), field(p.x, p.y), matched ? 0.04 : 2e-5)
                    << i << ' ' << j << " from " << idx(0, i, j);
                ASSERT_EQ(v(i, j), on_wave(i, j));
                ASSERT_FLOAT_EQ(u(i, j), 1.5f);
            }
        EXPECT_LT(matches, wave.WNI * wave.WNJ / 10);
    }
}

// Around a corner of the refinement of a grid with uneven columns and rows.
TEST_F(GridTransfers, OpenWaterHasNoGapsWhereCellSizesChange) {
    make_grid(grid_telescoping, 12, 9, {});
    const wave_frame wave = wave_grid({}, 100, 100, 35, 55, 0, 0.1f);
    array3<int> idx;
    array3<float> wts;
    build_tables(wave, 100.0f, idx, wts);
    for (int i = 1; i <= wave.WNI; ++i)
        for (int j = 1; j <= wave.WNJ; ++j) ASSERT_GT(idx(0, i, j), 0) << i << ' ' << j;
}

// Two triangles hold each place among four quadrilaterals. A single raised cell shows which one counts, with
// wave cells of half the width, and with some that lie at the nodes.
TEST_F(GridTransfers, OfAMeshTakeNoSide) {
    make_grid(grid_mesh, 12, 9, {.uniform = true});
    cell_array<float> raised(grid.ncells_total);
    for (int c = 1; c <= grid.ncells; ++c)
        raised(c) = std::hypot(grid.xrel0 + grid.xrel(c) - 35, grid.yrel0 + grid.yrel(c) - 45) < 1;
    struct {
        int n;
        float width;
    } const cases[] = {{8, 5.0f}, {2, 10.0f}};
    for (const auto& [n, width] : cases) {
        const wave_frame wave = wave_grid({}, n, n, 35 - n * width / 2, 45 - n * width / 2, 0, width);
        array3<int> idx;
        array3<float> wts;
        build_tables(wave, 100.0f, idx, wts);
        array2<float> on_wave(n, n);
        interp_scal_tel2cart(raised, flow.iwet, idx, wts, on_wave, -999.0f, 1);
        EXPECT_GT(on_wave(n / 2, n / 2), 0.2f);
        for (int i = 1; i <= n; ++i)
            for (int j = 1; j <= n; ++j) {
                EXPECT_NEAR(on_wave(i, j), on_wave(n + 1 - i, j), 1e-5) << width << ' ' << i << ' ' << j;
                EXPECT_NEAR(on_wave(i, j), on_wave(j, i), 1e-5) << width << ' ' << i << ' ' << j;
            }
    }
}

TEST_F(GridTransfers, WaveCellsBeyondAMeshTakeTheNearestCellUpToTheDistance) {
    make_grid(grid_mesh, 4, 3, {.uniform = true});
    const wave_frame wave = wave_grid({}, 3, 1, -30, 0, 0, 10.0f);  // 30, 20 and 10 m from the first centre
    array3<int> idx;
    array3<float> wts;
    build_tables(wave, 30.0f, idx, wts);
    EXPECT_FLOAT_EQ(wts(1, 2, 1), 0.25f);
    cell_array<float> phi(grid.ncells_total);
    phi(1) = 7.0f;
    array2<float> on_wave(3, 1);
    interp_scal_tel2cart(phi, flow.iwet, idx, wts, on_wave, -999.0f, 1);
    EXPECT_EQ(on_wave(1, 1), -999.0f);
    EXPECT_FLOAT_EQ(on_wave(2, 1), 7.0f);
    EXPECT_FLOAT_EQ(on_wave(3, 1), 7.0f);
}

TEST_F(GridTransfers, LinearWaveFieldsAreExactOnTheFlowGrid) {
    for (int kind : {grid_cartesian, grid_telescoping, grid_mesh}) {
        SCOPED_TRACE(grid_kind_names[kind]);
        const test_grid_options place = on_the_map();
        make_grid(kind, 12, 9, place);
        const wave_frame wave = wave_grid(place, 30, 30, 20, -90, 30, 7.0f);
        array2<int> idx;
        array2<float> wts;
        (kind == grid_mesh ? interp_coef_cart2poly : interp_coef_cart2tel)(wave, grid, 50.0f, idx, wts);

        array2<float> height(wave.WNI, wave.WNJ);
        for (int i = 1; i <= wave.WNI; ++i)
            for (int j = 1; j <= wave.WNJ; ++j) height(i, j) = 1.0f + 0.02f * wave.wx(i) - 0.03f * wave.wy(j);
        cell_array<float> on_flow(grid.ncells_total);
        interp_scal_cart2tel(height, array2<int>(wave.WNI, wave.WNJ, 1), idx, wts, on_flow, -999.0f, 1);
        const local_frame wave_axes(wave.wave_x0, wave.wave_y0, wave.wave_angle);
        const local_frame flow_axes(grid.grid_x0, grid.grid_y0, grid.grid_angle);
        for (int c = 1; c <= grid.ncells_total; ++c) {
            const plane_point centre{grid.xrel0 + grid.xrel(c), grid.yrel0 + grid.yrel(c)};
            const plane_point p = wave_axes.from_map(kind == grid_mesh ? centre : flow_axes.to_map(centre));
            ASSERT_GT(idx(1, c), 0);
            ASSERT_NEAR(on_flow(c), 1.0 + 0.02 * p.x - 0.03 * p.y, 2e-5) << c;
        }
    }
}

// Where the sources of a wave cell come from: one point for each case.
TEST_F(GridTransfers, CodesOfTheWaveCells) {
    make_grid(grid_cartesian, 4, 3, {.uniform = true});
    std::vector<bnd_cellstring_rec> strings(1);
    strings[0].ncells = 1;
    strings[0].cells = array1<int>(1, 4);  // the last cell of the first row, at (35, 5)
    struct {
        float x, y;
        int code, source;
        float weight;
    } const cases[] = {
        {15.0f, 15.05f, 1, 6, 1.0f},  // at the centre of cell 6
        {10.0f, 10.0f, 4, 1, 0.25f},  // among four cells
        {15.0f, 10.0f, 4, 1, 0.0f},   // on the side of two such squares: the first one, at its right edge
        {45.0f, 5.0f, 0, 4, 0.5f},    // beyond the string, half the distance away
        {60.0f, 5.0f, 0, 4, 0.0f},    // at more than the distance
        {15.0f, 2.0f, -1, 0, 0.0f},   // between a cell's centre and a wall
    };
    for (const auto& c : cases) {
        wave_frame wave = wave_grid({}, 1, 1, 0, 0, 0, 1.0f);
        wave.wx(1) = c.x;
        wave.wy(1) = c.y;
        array3<int> idx;
        array3<float> wts;
        interp_coef_tel2cart(grid, strings, wave, 20.0f, idx, wts);
        EXPECT_EQ(idx(0, 1, 1), c.code) << c.x << ' ' << c.y;
        if (c.code >= 0) {
            EXPECT_EQ(idx(1, 1, 1), c.source) << c.x << ' ' << c.y;
            EXPECT_NEAR(wts(1, 1, 1), c.weight, 1e-6) << c.x << ' ' << c.y;
        } else {
            EXPECT_GT(idx(1, 1, 1), grid.ncells);
        }
    }
}

TEST_F(GridTransfers, FlowCellsAroundTheEdgeOfTheWaveGrid) {
    make_grid(grid_cartesian, 3, 3, {.uniform = true});
    const wave_frame wave = wave_grid({}, 4, 3, 0, 0, 0, 10.0f);
    struct {
        float x, y;
        int i, j;
        float weight;
    } const cases[] = {
        {35.0f, 25.0f, 4, 3, 1.0f},     // the last wave centre
        {20.0f, 10.0f, 2, 1, 0.25f},    // among four
        {15.0f, 10.0f, 1, 1, 0.0f},     // on the line between two squares
        {37.0f, 12.0f, 4, 2, 1.0f},     // in the outer half of a wave cell
        {55.0f, 15.0f, -4, -2, 0.5f},   // outside, at half the distance
        {20.0f, -35.0f, -2, -1, 0.0f},  // beyond it; as near to column 3
    };
    for (const auto& c : cases) {
        grid.x(1) = c.x;
        grid.y(1) = c.y;
        array2<int> idx;
        array2<float> wts;
        interp_coef_cart2tel(wave, grid, 40.0f, idx, wts);
        EXPECT_EQ(idx(1, 1), c.i) << c.x << ' ' << c.y;
        EXPECT_EQ(idx(2, 1), c.j) << c.x << ' ' << c.y;
        EXPECT_NEAR(wts(1, 1), c.weight, 1e-6) << c.x << ' ' << c.y;
    }
}

TEST(WaveTransfer, ModesFlagsAndFill) {
    const float old = 8.0f, fill = -999.0f, value = 4.0f, weight = 0.25f;
    struct {
        int mode;
        float contributes, does_not;
    } const cases[] = {{0, old, old}, {1, 1.0f, fill}, {2, 7.0f, fill}, {3, value, fill}, {4, old, fill}};
    array3<int> f2w;
    f2w.alloc_range(0, 4, 1, 1, 1, 1);
    f2w(1, 1, 1) = 1;
    array2<int> w2f(2, 1, -1);
    const array3<float> f2w_wts(4, 1, 1, weight);
    const array2<float> w2f_wts(4, 1, weight);
    for (const auto& c : cases)
        for (int flag : {0, 1}) {
            array2<float> on_wave(1, 1, old);
            cell_array<float> on_flow(1, old);
            interp_scal_tel2cart(cell_array<float>(1, value), cell_array<int>(1, flag), f2w, f2w_wts, on_wave,
                                 fill, c.mode);
            interp_scal_cart2tel(array2<float>(1, 1, value), array2<int>(1, 1, flag), w2f, w2f_wts, on_flow,
                                 fill, c.mode);
            EXPECT_FLOAT_EQ(on_wave(1, 1), flag ? c.contributes : c.does_not) << c.mode;
            EXPECT_FLOAT_EQ(on_flow(1), c.contributes) << c.mode;
        }

    // Dry sources drop out of a mean; a target without any source gets the fill value.
    f2w(0, 1, 1) = 2;
    f2w(2, 1, 1) = 2;
    cell_array<float> phi(2, 100.0f);
    phi(2) = value;
    cell_array<int> wet(2);
    wet(2) = 1;
    array2<float> on_wave(1, 1);
    interp_scal_tel2cart(phi, wet, f2w, f2w_wts, on_wave, fill, 1);
    EXPECT_FLOAT_EQ(on_wave(1, 1), value);
    interp_scal_tel2cart(phi, cell_array<int>(2), f2w, f2w_wts, on_wave, fill, 1);
    EXPECT_EQ(on_wave(1, 1), fill);
    cell_array<float> on_flow(1);
    interp_scal_cart2tel(array2<float>(1, 1, value), array2<int>(1, 1, 1), array2<int>(2, 1), w2f_wts,
                         on_flow, fill, 1);
    EXPECT_EQ(on_flow(1), fill);
}

TEST(WaveTransfer, LandHasNoShareWhereThereIsWater) {
    array2<float> height(2, 2);
    array2<int> wet(2, 2);
    const auto on_flow = [&] {
        cell_array<float> values(1);
        interp_scal_cart2tel(height, wet, array2<int>(2, 1, 1), array2<float>(4, 1, 0.25f), values, -999.0f,
                             1);
        return values(1);
    };
    height(1, 1) = 8.0f;
    height(2, 2) = 4.0f;
    EXPECT_FLOAT_EQ(on_flow(), 3.0f);  // land alone
    wet(2, 1) = wet(2, 2) = 1;
    EXPECT_FLOAT_EQ(on_flow(), 2.0f);
}

TEST(WeatherTransfer, ExactOnATurnedGridAndDropsInvalidCorners) {
    // 5 x 4 nodes, 1000 m x 500 m apart, turned by 25 degrees.
    const local_frame frame(480000, 4100000, 25);
    array2<float> xg(5, 4), yg(5, 4), pressure(5, 4), u(5, 4), v(5, 4, 3.0f);
    for (int i = 1; i <= 5; ++i)
        for (int j = 1; j <= 4; ++j) {
            const plane_point p = frame.to_map({1000.0 * i, 500.0 * j});
            xg(i, j) = float(p.x);
            yg(i, j) = float(p.y);
            pressure(i, j) = 95000.0f + 10 * i + 20 * j + 30 * i * j;
            u(i, j) = float(i);
        }
    struct {
        double i, j;
    } const points[] = {{1.5, 1.5}, {2.25, 3.5}, {4.9, 1.1}, {3.0, 2.5}, {2.0, 0.0}, {0.0, 3.0}};
    cell_array<float> xp(6), yp(6), out(6), uout(6), vout(6);
    for (int p = 1; p <= 6; ++p) {
        const plane_point at = frame.to_map({1000 * points[p - 1].i, 500 * points[p - 1].j});
        xp(p) = float(at.x);
        yp(p) = float(at.y);
    }
    array2<int> idx;
    array3<float> w;
    testing::internal::CaptureStdout();
    interp_coef_wind2tel(xg, yg, xp, yp, idx, w);
    const std::string console = testing::internal::GetCapturedStdout();
    EXPECT_NE(console.find("No wind grid cell found for 2 of 6 cells"), std::string::npos) << console;
    const valid_values valid{-9999.0f, 80000.0f, 110000.0f, -1.0f};
    interp_curv2pts(idx, w, valid, pressure, out);
    for (int p = 1; p <= 4; ++p) {
        const auto [i, j] = points[p - 1];
        EXPECT_NEAR(out(p), 95000 + 10 * i + 20 * j + 30 * i * j, 0.2) << p;
    }
    EXPECT_EQ(out(5), pressure(2, 1));  // outside: the nearest node

    u(1, 1) = -9999.0f;
    v(2, 1) = 100.0f;
    interp_vec_curv2tel(idx, w, {-9999.0f, -100.0f, 100.0f, 0.5f}, u, uout, v, vout);
    EXPECT_NEAR(uout(1), 1.5f, 1e-3);  // of the two corners left
    EXPECT_FLOAT_EQ(vout(1), 3.0f);
    u.fill(-9999.0f);
    interp_curv2pts(idx, w, {-9999.0f, -100.0f, 100.0f, 0.5f}, u, uout, &v, &vout);
    EXPECT_EQ(vout(1), 0.5f);
}

TEST(WeatherTransfer, CellsOfACurvilinearGridHoldTheirCentres) {
    array2<float> xg(6, 6), yg(6, 6);
    for (int i = 1; i <= 6; ++i)
        for (int j = 1; j <= 6; ++j) {
            const double radius = 1000 * std::pow(1.5, i), angle = 0.3 * j;
            xg(i, j) = float(radius * std::cos(angle));
            yg(i, j) = float(radius * std::sin(angle));
        }
    cell_array<float> xp(25), yp(25);
    for (int p = 0; p < 25; ++p) {
        const int i = p / 5 + 1, j = p % 5 + 1;
        xp(p + 1) = 0.25f * (xg(i, j) + xg(i + 1, j) + xg(i, j + 1) + xg(i + 1, j + 1));
        yp(p + 1) = 0.25f * (yg(i, j) + yg(i + 1, j) + yg(i, j + 1) + yg(i + 1, j + 1));
    }
    array2<int> idx;
    array3<float> w;
    interp_coef_wind2tel(xg, yg, xp, yp, idx, w);
    for (int p = 0; p < 25; ++p) {
        EXPECT_EQ(idx(1, p + 1), p / 5 + 1);
        EXPECT_EQ(idx(2, p + 1), p % 5 + 1);
    }
}

TEST(WeatherTransfer, ListedCellsOutsideAreReportedAndKeepNoSource) {
    array2<float> xg(5, 4), yg(5, 4);
    for (int i = 1; i <= 5; ++i)
        for (int j = 1; j <= 4; ++j) xg(i, j) = float(i), yg(i, j) = float(j);
    array1<float> xy(2, 1.5f);
    xy(2) = 9.0f;
    array1<int> list(2, 1);
    list(2) = 2;
    array2<int> idx;
    array3<float> w;
    testing::internal::CaptureStdout();
    interp_coef_wind2loc(xg, yg, {0.0f, 0.0f, 0.0f, xy, xy, list}, idx, w);
    const std::string console = testing::internal::GetCapturedStdout();
    EXPECT_TRUE(
        console.starts_with("  Expanding search: 1 3 1 3\n  Expanding search: 1 4 1 3\n"
                            "  No wind grid cell found for KOR cell i,x,y = 2 "))
        << console;
    EXPECT_EQ(idx(1, 1), 1);
    EXPECT_EQ(idx(1, 2), 0);
}

TEST(PointTransfer, LinearFieldsOfATurnedParentGrid) {
    for (int kind : {grid_cartesian, grid_telescoping}) {
        SCOPED_TRACE(grid_kind_names[kind]);
        test_grid_options place = on_the_map();
        place.uniform = true;
        make_grid(kind, 12, 9, place);
        const rectangular_cells parent{grid.ncells,    grid.grid_x0,  grid.grid_y0, grid.grid_angle,
                                       grid.x,         grid.y,        grid.cell_dx, grid.cell_dy,
                                       grid.cell2cell, grid.face_dir, grid.ncface};
        const linear_field field{2.0, 0.02, -0.03};
        const cell_array<float> phi = field.on_cells();
        const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
        array1<float> xp(80), yp(80);
        for (int p = 1; p < 80; ++p) {
            const plane_point at = frame.to_map({10 + 1.25 * p, 10.0 + p * 7 % 70});
            xp(p) = float(at.x);
            yp(p) = float(at.y);
        }
        xp(80) = grid.grid_x0 - 600000.0f;  // far outside
        yp(80) = grid.grid_y0;
        array2<int> idx;
        array2<float> w;
        interp_coef_grid2pts(parent, xp, yp, 1.0e6f, idx, w);
        for (int p = 1; p < 80; ++p) {
            double value = 0;
            for (int m = 1; m <= idx(0, p); ++m) value += w(m, p) * phi(idx(m, p));
            const plane_point at = frame.from_map({xp(p), yp(p)});
            ASSERT_NEAR(value, field(at.x, at.y), 2e-5) << p << " from " << idx(0, p);
        }
        EXPECT_EQ(idx(0, 80), 0);
        EXPECT_GT(idx(1, 80), 0);
        EXPECT_NEAR(w(1, 80), 0.5 + 0.5 * std::cos(0.6 * M_PI), 1e-3);
    }
}

// Between the outermost centres and the edge of the water a cell's own value holds, not that of the next
// place which has four around it: that may lie behind a barrier.
TEST(PointTransfer, PointsBesideLandTakeTheCellAroundThem) {
    test_grid_options place = on_the_map();
    place.uniform = true;
    make_grid(grid_telescoping, 12, 9, place);
    const rectangular_cells parent{grid.ncells,    grid.grid_x0,  grid.grid_y0, grid.grid_angle,
                                   grid.x,         grid.y,        grid.cell_dx, grid.cell_dy,
                                   grid.cell2cell, grid.face_dir, grid.ncface};
    const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    const plane_point at =
        frame.to_map({grid.x(1) - 0.3 * grid.cell_dx(1), grid.y(1) - 0.2 * grid.cell_dy(1)});
    const array1<float> xp(1, float(at.x)), yp(1, float(at.y));
    array2<int> idx;
    array2<float> w;
    interp_coef_grid2pts(parent, xp, yp, 1.0e6f, idx, w);
    EXPECT_EQ(idx(0, 1), 1);
    EXPECT_EQ(idx(1, 1), 1);
    EXPECT_EQ(w(1, 1), 1.0f);
}

TEST(PointTransfer, TriangleMesh) {
    // A unit square of two triangles.
    array1<float> xn(4), yn(4), xp(4), yp(4);
    xn(2) = xn(3) = yn(3) = yn(4) = 1.0f;
    array2<int> elem(3, 2);
    const int corners[2][3] = {{1, 2, 3}, {1, 3, 4}};
    for (int e = 1; e <= 2; ++e)
        for (int k = 1; k <= 3; ++k) elem(k, e) = corners[e - 1][k - 1];
    const float at[4][2] = {{0.5f, 0.25f}, {0.25f, 0.5f}, {0.5f, 0.5f}, {1.0f, 3.0f}};
    for (int p = 1; p <= 4; ++p) {
        xp(p) = at[p - 1][0];
        yp(p) = at[p - 1][1];
    }
    array2<int> idx;
    array2<float> w;
    interp_coef_tri2pts(xn, yn, elem, xp, yp, 4.0f, idx, w);
    const int expected[4][4] = {{3, 1, 2, 3}, {3, 1, 3, 4}, {3, 1, 2, 3}, {0, 3, 0, 0}};
    for (int p = 1; p <= 4; ++p)
        for (int m = 0; m <= 3; ++m) EXPECT_EQ(idx(m, p), expected[p - 1][m]) << p << ' ' << m;
    EXPECT_FLOAT_EQ(w(1, 1), 0.5f);
    EXPECT_FLOAT_EQ(w(2, 1), 0.25f);
    EXPECT_FLOAT_EQ(w(3, 1), 0.25f);
    EXPECT_FLOAT_EQ(w(1, 4), 0.5f);
    interp_coef_tri2pts(xn, yn, elem, xp, yp, 0.0f, idx, w);
    EXPECT_EQ(w(1, 4), 0.0f);
}

// Targets given as cells of a turned grid get what their points on the map get.
TEST(PointTransfer, ListedCells) {
    make_grid(grid_cartesian, 12, 9, on_the_map());
    array1<float> xl(3), yl(3), xp(2), yp(2);
    xl(1) = 44.0f, yl(1) = 31.0f;
    xl(3) = 81.0f, yl(3) = 22.0f;
    array1<int> list(2, 1);
    list(1) = 3;
    const cell_list targets{480000.0f, 4100000.0f, 35.0f, xl, yl, list};
    const local_frame frame(480000, 4100000, 35);
    for (int p = 1; p <= 2; ++p) {
        const plane_point at = frame.to_map({xl(list(p)), yl(list(p))});
        xp(p) = float(at.x);
        yp(p) = float(at.y);
    }
    const auto expect_equal = [](const array2<int>& a, const array2<int>& b, const auto& wa, const auto& wb) {
        for (int p = 1; p <= 2; ++p)
            for (int m = a.first(); m <= b.last(); ++m) EXPECT_EQ(a(m, p), b(m, p)) << m;
        for (auto x = wa.begin(), y = wb.begin(); y != wb.end() && x != wa.end(); ++x, ++y)
            EXPECT_NEAR(*x, *y, 0.05);
    };
    array2<int> idx, idx_listed;
    array2<float> w, w_listed;
    const rectangular_cells source{grid.ncells,    grid.grid_x0,  grid.grid_y0, grid.grid_angle,
                                   grid.x,         grid.y,        grid.cell_dx, grid.cell_dy,
                                   grid.cell2cell, grid.face_dir, grid.ncface};
    interp_coef_grid2pts(source, xp, yp, 1e6f, idx, w);
    interp_coef_grid2cells(source, targets, 1e6f, idx_listed, w_listed);
    EXPECT_EQ(idx(0, 1), 4);
    expect_equal(idx_listed, idx, w_listed, w);

    array1<float> xn(3, 480000.0f), yn(3, 4100000.0f);
    xn(2) += 200;
    yn(3) += 200;
    array2<int> elem(3, 1);
    for (int k = 1; k <= 3; ++k) elem(k, 1) = k;
    interp_coef_tri2pts(xn, yn, elem, xp, yp, 1e6f, idx, w);
    interp_coef_tri2cells(xn, yn, elem, targets, 1e6f, idx_listed, w_listed);
    EXPECT_EQ(idx(0, 1), 3);
    for (int m = 0; m <= 3; ++m) EXPECT_EQ(idx_listed(m, 2), idx(m, 2));

    array2<float> xg(2, 2), yg(2, 2);
    for (int i = 1; i <= 2; ++i)
        for (int j = 1; j <= 2; ++j) xg(i, j) = 479000.0f + 1000 * i, yg(i, j) = 4099000.0f + 1000 * j;
    array3<float> wind, wind_listed;
    interp_coef_wind2tel(xg, yg, xp, yp, idx, wind);
    interp_coef_wind2loc(xg, yg, targets, idx_listed, wind_listed);
    expect_equal(idx_listed, idx, wind_listed, wind);
}

}  // namespace
}  // namespace kor
