#include "numerics/gradients/limiters.h"

#include <gtest/gtest.h>

#include "numerics/flow_on_grid.h"
#include "numerics/gradients/derivatives.h"

namespace kor {
namespace {

TEST(limiter_functions, have_their_values) {
    struct {
        limiter_function psi;
        float at_half, at_1, at_3;
    } const cases[] = {
        {lim_minmod, 2.0f / 3, 1, 0.5f},
        {lim_vanleer, 8.0f / 9, 1, 0.75f},
        {lim_vanalbada, 0.8f, 1, 0.6f},
        {lim_muscl, 1, 1, 1},
        {lim_bj, 0.5f, 1, 1},
        {lim_venkat, 1.251f / 2.751f, 3.001f / 4.001f, 15.001f / 14.001f},
    };
    for (const auto& c : cases) {
        EXPECT_FLOAT_EQ(c.psi(0.5f), c.at_half);
        EXPECT_FLOAT_EQ(c.psi(1.0f), c.at_1);
        EXPECT_FLOAT_EQ(c.psi(3.0f), c.at_3);
        EXPECT_NEAR(c.psi(0.0f), 0.0f, 1e-3f);
    }
}

class limiting : public testing::Test {
  protected:
    void prepare(grid_case kind, int limiter) {
        make_flow_on_grid(kind);
        der_default();
        der.der_limiter = limiter;
        der_init();
        dx.alloc(grid.ncells_total);
        dy.alloc(grid.ncells_total);
    }
    cell_array<float> dx, dy;
};

TEST_F(limiting, by_ratio_leaves_linear_fields_alone_and_flattens_extremes) {
    for (grid_case kind : {grid_case::cartesian, grid_case::telescoping}) {
        prepare(kind, limiter_minmod);
        const cell_array<float> phi = field([](double x, double y) { return x + 2 * y; });
        dx.fill(1.0f);
        dy.fill(2.0f);
        limitslope(lim_minmod, phi, dx, dy);
        for (int j = 0; j < grid.nsimple_cells; ++j) {
            EXPECT_NEAR(dx(grid.simple_cells[j]), 1.0f, 1e-3f);
            EXPECT_NEAR(dy(grid.simple_cells[j]), 2.0f, 2e-3f);
        }
    }
    prepare(grid_case::cartesian, limiter_van_leer);
    // One cell with its neighbours: 1 behind, 3 ahead in x; a peak in y.
    const int c = grid.full2active(9 * 2 + 3);
    cell_array<float> phi(grid.ncells_total, 0.0f);
    phi(grid.cell2cell(side_west, c)) = -1.0f;
    phi(grid.cell2cell(side_east, c)) = 3.0f;
    phi(grid.cell2cell(side_south, c)) = phi(grid.cell2cell(side_north, c)) = -1.0f;
    dx.fill(1.0f);
    dy.fill(1.0f);
    limitslope(lim_vanleer, phi, dx, dy);
    const float spacing = (grid.x(c) - grid.x(grid.cell2cell(side_west, c))) /
                          (grid.x(grid.cell2cell(side_east, c)) - grid.x(c));
    EXPECT_NE(spacing, 1.0f);
    EXPECT_FLOAT_EQ(dx(c), lim_vanleer(3.0f * spacing));
    EXPECT_EQ(dy(c), 0.0f);
}

// Of two neighbours on one side the one that differs most counts; the spacing is known without simple cells
// too.
TEST_F(limiting, by_ratio_in_a_joint_cell) {
    make_flow_on_grid(grid_case::telescoping, {.uniform = true});
    const int c = grid.full2active(9 * 2 + 3);  // west of the refinement: two neighbours to the east
    ASSERT_EQ(grid.face_dir(3, c), side_east);
    grid.simple_cells.clear();
    grid.nsimple_cells = 0;
    der_default();
    der.der_limiter = limiter_van_leer;
    der_init();
    for (int steep : {2, 3}) {
        cell_array<float> phi(grid.ncells_total), slope_x(grid.ncells_total, 1.0f), slope_y = slope_x;
        phi(grid.cell2cell(2, c)) = phi(grid.cell2cell(3, c)) = 1.0f;
        phi(grid.cell2cell(steep, c)) = 3.0f;
        phi(grid.cell2cell(5, c)) = -1.0f;
        der_limit(phi, der.der_limiter, slope_x, slope_y);
        EXPECT_FLOAT_EQ(slope_x(c), lim_vanleer(3.0f * 10 / 7.5f));
        EXPECT_EQ(slope_y(c), 1.0f);  // flat behind
    }
}

// An inner cell of 10 m owns its east and north face; its slopes of 1 make 5 there.
TEST_F(limiting, at_faces_of_a_simple_cell_takes_each_component_by_itself) {
    make_flow_on_grid(grid_case::cartesian, {.uniform = true});
    const int c = grid.full2active(9 * 2 + 3);
    cell_array<float> phi(grid.ncells_total);
    phi(grid.cell2cell(side_east, c)) = 2.0f;
    phi(grid.cell2cell(side_north, c)) = 10.0f;
    struct {
        int limiter;
        float x, y;
    } const cases[] = {{limiter_bj, 0.4f, 1.0f},
                       {limiter_bjv, lim_venkat(0.4f), std::min(lim_venkat(2.0f), 1.0f)},
                       {limiter_lcd, 0.4f, 1.0f},
                       {limiter_lcdv, lim_venkat(0.4f), 1.0f}};
    for (const auto& expected : cases) {
        dx.alloc(grid.ncells_total, 1.0f);
        dy.alloc(grid.ncells_total, 1.0f);
        der_limit(phi, expected.limiter, dx, dy);
        EXPECT_FLOAT_EQ(dx(c), expected.x) << expected.limiter;
        EXPECT_FLOAT_EQ(dy(c), expected.y) << expected.limiter;
    }
}

// The value that a cell's gradient gives at its face stays within the bounds of the limiter.
TEST_F(limiting, at_faces_keeps_extrapolated_values_in_bounds) {
    std::mt19937 random(3);
    for (grid_case kind : {grid_case::telescoping, grid_case::mesh})
        for (bool across : {false, true}) {
            prepare(kind, across ? limiter_lcd : limiter_bj);
            const cell_array<float> phi = random_field(random);
            der_grad_eval(der_stencil_all, 0, phi, dx, dy);
            const cell_array<float> unlimited = dx;
            der_limit(phi, der.der_limiter, dx, dy);
            std::vector<int> cells = grid.joint_cells;
            for (int i = 1; i <= grid.ncells_mesh; ++i) cells.push_back(i);
            int reduced = 0;
            for (int i : cells) {
                reduced += dx(i) != unlimited(i);
                float low = phi(i), high = phi(i);
                for (int k = 1; k <= grid.ncface(i) && !across; ++k) {
                    low = std::min(low, phi(grid.cell2cell(k, i)));
                    high = std::max(high, phi(grid.cell2cell(k, i)));
                }
                for (int k = 1; k <= grid.ncface(i); ++k) {
                    const float other = phi(grid.cell2cell(k, i));
                    const float at_face = phi(i) + dx(i) * grid.rx(k, i) + dy(i) * grid.ry(k, i);
                    EXPECT_GT(at_face, (across ? std::min(phi(i), other) : low) - 1e-5f);
                    EXPECT_LT(at_face, (across ? std::max(phi(i), other) : high) + 1e-5f);
                }
            }
            EXPECT_GT(reduced, int(cells.size()) / 4);
        }
}

TEST_F(limiting, limits_each_component_of_a_vector_like_a_scalar) {
    std::mt19937 random(4);
    for (grid_case kind : {grid_case::cartesian, grid_case::telescoping, grid_case::mesh})
        for (int limiter = limiter_none; limiter <= limiter_lcdv + 1; ++limiter) {
            prepare(kind, limiter);
            const cell_array<float> u = random_field(random), v = random_field(random);
            cell_array<float> dux = random_field(random), duy = random_field(random);
            cell_array<float> dvx = random_field(random), dvy = random_field(random);
            // Vectors have no limiter with LCD and LCDV.
            const int scalar_limiter = limiter < limiter_lcd ? limiter : limiter_none;
            cell_array<float> x = dvx, y = dvy;
            der_limit(v, scalar_limiter, x, y);
            der_limit_vec(u, v, limiter, dux, duy, dvx, dvy);
            EXPECT_TRUE(std::equal(x.begin(), x.end(), dvx.begin())) << limiter;
            EXPECT_TRUE(std::equal(y.begin(), y.end(), dvy.begin())) << limiter;
        }
}

}  // namespace
}  // namespace kor
