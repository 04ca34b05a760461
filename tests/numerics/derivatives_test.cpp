#include "numerics/gradients/derivatives.h"

#include <gtest/gtest.h>
#include <omp.h>

#include <algorithm>
#include <set>

#include "base/messages.h"
#include "numerics/flow_on_grid.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

struct gradient {
    cell_array<float> x{grid.ncells_total}, y{grid.ncells_total};
};

gradient gradient_of(const der_stencil& stencil, const cell_array<float>& phi, int limiter = 0) {
    gradient g;
    der_grad_eval(stencil, limiter, phi, g.x, g.y);
    return g;
}

void init_with(int method) {
    der_default();
    der.der_method = method;
    der_init();
}

constexpr double slope_x = 0.3, slope_y = -0.7;
cell_array<float> linear_field() {
    return field([](double x, double y) { return 2.0 + slope_x * x + slope_y * y; });
}

TEST(derivative_cards, take_their_words_and_keep_the_setting_otherwise) {
    const auto read = [](const std::string& line) {
        text_stream cards = text_stream::from_text(line + "\n");
        std::string_view text;
        cards.next_line(text);
        return der_cards(cards, first_word(text));
    };
    der_default();
    EXPECT_EQ(der.der_method, 2);
    EXPECT_EQ(der.der_idpower, 2);
    const std::pair<const char*, int> methods[] = {{"CBGG", 1},
                                                   {"CELL_BASED_GREEN_GAUSS", 1},
                                                   {"CELL-BASED_GREEN-GAUSS_CELL-RECON", 2},
                                                   {"NBGG", 5},
                                                   {"CELL-BASED_WEIGHTED-LEAST-SQUARES", 6},
                                                   {"CBWLSNS", 7},
                                                   {"CBFD", 8}};
    for (const auto& [word, index] : methods) {
        EXPECT_TRUE(read(std::string("SPATIAL_DERIVATIVES ") + word));
        EXPECT_EQ(der.der_method, index) << word;
    }
    EXPECT_THROW(read("SPATIAL_DERIVATIVE_SCHEME cbgg"), fatal_stop);
    const std::pair<const char*, int> powers[] = {{"5", 2}, {"-1", 0}, {"1", 1}};
    for (const auto& [word, power] : powers) {
        EXPECT_TRUE(read(std::string("INVERSE_DISTANCE_POWER ") + word));
        EXPECT_EQ(der.der_idpower, power);
    }
    const std::pair<const char*, int> limiters[] = {{"BJV", 6}, {"minmod", 6}, {"MINMOD", 1}, {"NONE", 0}};
    for (const auto& [word, index] : limiters) {
        EXPECT_TRUE(read(std::string("SLOPE_LIMITER ") + word));
        EXPECT_EQ(der.der_limiter, index) << word;
    }
    EXPECT_FALSE(read("TIME_STEP 5"));
}

class exact_gradient : public testing::TestWithParam<std::tuple<grid_case, int, int>> {};

TEST_P(exact_gradient, of_a_linear_field) {
    const auto [kind, method, power] = GetParam();
    for (double cell_size : {0.01, 2000.0}) {
        make_flow_on_grid(kind, {.cell_size = cell_size});
        der_default();
        der.der_method = method;
        der.der_idpower = power;
        der_init();
        ASSERT_EQ(der.der_method, method);
        const cell_array<float> phi = linear_field();
        gradient g;
        g.x.fill(float(slope_x));
        g.y.fill(float(slope_y));
        der_grad_eval(der_stencil_all, 0, phi, g.x, g.y);
        for (int i = 1; i <= grid.ncells; ++i) {
            // On a mesh the correction of skewed faces leaves those on the boundary out.
            if (kind == grid_case::mesh && method == der_green_gauss_cell_recon && has_boundary_face(i))
                continue;
            EXPECT_NEAR(g.x(i), slope_x, 2e-4) << "cell " << i;
            EXPECT_NEAR(g.y(i), slope_y, 2e-4) << "cell " << i;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(
    methods, exact_gradient,
    testing::Values(std::tuple(grid_case::cartesian, 1, 2), std::tuple(grid_case::cartesian, 6, 2),
                    std::tuple(grid_case::cartesian, 8, 2), std::tuple(grid_case::telescoping, 2, 2),
                    std::tuple(grid_case::telescoping, 6, 1), std::tuple(grid_case::mesh, 2, 2),
                    std::tuple(grid_case::mesh, 6, 0), std::tuple(grid_case::mesh, 6, 1),
                    std::tuple(grid_case::mesh, 6, 2)));

TEST(gradients, finite_differences_are_exact_for_a_parabola_on_uneven_cells) {
    make_flow_on_grid(grid_case::cartesian);
    init_with(der_finite_difference);
    const gradient g =
        gradient_of(der_stencil_all, field([](double x, double y) { return x * x + 3 * y * y; }));
    for (int i = 1; i <= grid.ncells; ++i) {
        EXPECT_NEAR(g.x(i), 2 * grid.xrel(i), 2e-3);
        EXPECT_NEAR(g.y(i), 6 * grid.yrel(i), 6e-3);
    }
}

TEST(gradients, of_a_constant_field_are_zero_whatever_is_dry) {
    std::mt19937 random(1);
    for (const auto& [kind, methods] : {std::pair(grid_case::cartesian, std::vector{1, 6, 8}),
                                        std::pair(grid_case::telescoping, std::vector{1, 2, 6}),
                                        std::pair(grid_case::mesh, std::vector{1, 2, 6})})
        for (int method : methods) {
            make_flow_on_grid(kind);
            dry_at_random(random, 0.4);
            init_with(method);
            const gradient g = gradient_of(der_stencil_wet, cell_array<float>(grid.ncells_total, 7.0f));
            for (int i = 1; i <= grid.ncells; ++i) {
                EXPECT_NEAR(g.x(i), 0.0f, 1e-5f) << "method " << method;
                EXPECT_NEAR(g.y(i), 0.0f, 1e-5f) << "method " << method;
            }
        }
}

TEST(gradients, use_the_wet_side_next_to_dry_cells) {
    make_flow_on_grid(grid_case::cartesian, {.uniform = true});
    const int c = grid.full2active(9 * 3 + 5), east = grid.cell2cell(side_east, c);
    flow.iwet(east) = 0;
    const cell_array<float> phi = field([](double x, double) { return x; });
    init_with(der_finite_difference);
    EXPECT_NEAR(der_dx_cell(der_stencil_wet, c, phi), 1.0f, 1e-5f);
    EXPECT_EQ(der_stencil_wet.ngx(east), 0);
    EXPECT_NEAR(der_dx_cell(der_stencil_all, east, phi), 1.0f, 1e-5f);
    init_with(der_green_gauss);  // the east face takes the cell's own value
    EXPECT_NEAR(der_dx_cell(der_stencil_wet, c, phi), 0.5f, 1e-5f);
}

// Whether at least the given number of cells lie between cell i and the boundary.
bool is_deep_inside(int i, int cells) {
    if (i > grid.ncells) return false;
    for (int k = 1; k <= grid.ncface(i) && cells > 0; ++k)
        if (!is_deep_inside(grid.cell2cell(k, i), cells - 1)) return false;
    return true;
}

// Method 2 gets its correction from the gradient of the call before. What it misses on the boundary fades
// from cell to cell.
TEST(gradients, converge_to_the_exact_one_on_a_skewed_mesh) {
    make_flow_on_grid(grid_case::mesh);
    init_with(der_green_gauss_cell_recon);
    const cell_array<float> u = linear_field(), v = field([](double x, double) { return 5.0 - x; });
    gradient gu, gv;
    gu.x(grid.ncells_total) = 99.0f;
    const auto worst = [&] {
        float error = 0.0f;
        for (int i = 1; i <= grid.ncells; ++i)
            if (is_deep_inside(i, 3)) error = std::max(error, std::abs(gu.x(i) - float(slope_x)));
        return error;
    };
    der_gradvec_eval(der_stencil_all, 0, u, v, gu.x, gu.y, gv.x, gv.y);
    const float first = worst();
    for (int call = 0; call < 20; ++call) der_gradvec_eval(der_stencil_all, 0, u, v, gu.x, gu.y, gv.x, gv.y);
    EXPECT_LT(worst(), 0.05f * first);
    EXPECT_EQ(gu.x(grid.ncells_total), 99.0f);

    // The same for one field at a time, bit for bit and on any number of threads.
    const int threads = omp_get_max_threads();
    omp_set_num_threads(3);
    gradient g;
    for (int call = 0; call < 21; ++call) der_grad_eval(der_stencil_all, 0, u, g.x, g.y);
    omp_set_num_threads(threads);
    EXPECT_TRUE(std::equal(g.x.begin(), g.x.begin() + grid.ncells, gu.x.begin()));
    EXPECT_TRUE(std::equal(g.y.begin(), g.y.begin() + grid.ncells, gu.y.begin()));
}

TEST(gradients, reconstruction_refreshes_the_joint_cells_only) {
    make_flow_on_grid(grid_case::telescoping);
    init_with(der_green_gauss_cell_recon);
    const cell_array<float> phi = linear_field();
    gradient once = gradient_of(der_stencil_all, phi), again = once, twice = once;
    der_grad_eval_recon(der_stencil_all, limiter_minmod, phi, again.x, again.y);
    der_grad_eval(der_stencil_all, 0, phi, twice.x, twice.y);
    const std::set<int> joint(grid.joint_cells.begin(), grid.joint_cells.end());
    bool changed = false;
    for (int i = 1; i <= grid.ncells; ++i) {
        EXPECT_EQ(again.x(i), joint.contains(i) ? twice.x(i) : once.x(i));
        changed = changed || again.x(i) != once.x(i);
    }
    EXPECT_TRUE(changed);
}

// Cells of a stencil that carry values, with their weights.
using column = std::vector<std::pair<int, float>>;
std::vector<column> columns(const der_stencil& s) {
    std::vector<column> all;
    const auto add = [&](int i, int entries, const array2<int>& cells, const array2<float>& weights) {
        column one;
        for (int k = 1; k <= entries; ++k) one.emplace_back(cells(k, i), weights(k, i));
        all.push_back(one);
    };
    for (int i = 1; i <= grid.ncells_total; ++i) {
        add(i, s.ngx(i), s.igx, s.wgx);
        add(i, s.ngy(i), s.igy, s.wgy);
        if (s.method != der_green_gauss_cell_recon) continue;
        add(i, s.nrx(i), s.irx, s.wrxy);
        add(i, s.nry(i), s.iry, s.wryx);
        if (grid.ncells_mesh == 0) continue;
        add(i, s.nrx(i), s.irx, s.wrxx);
        add(i, s.nry(i), s.iry, s.wryy);
    }
    return all;
}

TEST(stencils, follow_wetting_and_drying) {
    std::mt19937 random(2);
    for (const auto& [kind, method] : {std::pair(grid_case::cartesian, 1), std::pair(grid_case::cartesian, 8),
                                       std::pair(grid_case::telescoping, 2), std::pair(grid_case::mesh, 2),
                                       std::pair(grid_case::mesh, 6)}) {
        make_flow_on_grid(kind);
        flow.iwet.fill(0);  // as a closed basin before ponding is switched on
        init_with(method);
        for (double share : {0.0, 0.1, 0.1, 0.8, 1.0, 0.3}) {
            dry_at_random(random, share);
            flow.iwet1 = flow.iwet;  // set-up and failed steps leave both alike
            der_update();
            const std::vector<column> updated = columns(der_stencil_wet);
            der_init();
            EXPECT_EQ(updated, columns(der_stencil_wet)) << "method " << method << ", " << share << " dry";
        }
        // One cell at a time, dummy cells too: no other change hides a neighbour that was forgotten.
        for (int i = 1; i <= grid.ncells_total; ++i) {
            flow.iwet(i) = 1 - flow.iwet(i);
            der_update();
            const std::vector<column> updated = columns(der_stencil_wet);
            der_init();
            ASSERT_EQ(updated, columns(der_stencil_wet)) << "method " << method << ", cell " << i;
        }
    }
}

TEST(stencils, fall_back_or_refuse_by_grid_and_setting) {
    make_flow_on_grid(grid_case::cartesian);
    init_with(der_green_gauss_cell_recon);
    EXPECT_EQ(der.der_method, der_green_gauss);
    EXPECT_EQ(der_stencil_all.nstmax, 3);
    make_flow_on_grid(grid_case::mesh);
    timing.skewness_correction = false;
    init_with(der_green_gauss_cell_recon);
    EXPECT_EQ(der.der_method, der_green_gauss);
    EXPECT_THROW(init_with(der_finite_difference), fatal_stop);

    testing::internal::CaptureStdout();
    init_with(der_green_gauss_node);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("NBGG"), std::string::npos);
    const gradient g = gradient_of(der_stencil_all, linear_field());
    EXPECT_TRUE(std::all_of(g.x.begin(), g.x.end(), [](float value) { return value == 0.0f; }));
}

TEST(stencils, stop_the_run_on_broken_cells) {
    make_flow_on_grid(grid_case::mesh);
    grid.dsx(1, 5) += 0.1f;
    const std::string open_cell = fatal_message([] { init_with(der_green_gauss); });
    EXPECT_TRUE(open_cell.starts_with("Problem calculating gradient coefficients\n5 ")) << open_cell;
    grid.yrel = grid.xrel;  // all centres on one line
    EXPECT_EQ(fatal_message([] { init_with(der_least_squares); }),
              "Problem in Cell-based weighted least-squares method\n  Ill conditioned matrix\n");

    // Only a telescoping grid gets advice, which names the cell as its file does.
    EXPECT_EQ(open_cell.find("twin"), std::string::npos) << open_cell;
    make_flow_on_grid(grid_case::telescoping);
    const int behind_land = grid.ncells;
    ASSERT_NE(grid.cell_id(behind_land), behind_land);
    grid.dsx(1, behind_land) += 0.1f;
    const std::string advice =
        "\n  If cell " + std::to_string(grid.cell_id(behind_land)) + " borders a half-size";
    EXPECT_NE(fatal_message([] { init_with(der_green_gauss); }).find(advice), std::string::npos);
}

TEST(single_cells, give_second_derivatives_and_normal_derivatives) {
    for (grid_case kind : {grid_case::telescoping, grid_case::mesh}) {
        make_flow_on_grid(kind);
        init_with(der_least_squares);
        const cell_array<float> fx = field([](double x, double) { return 2 * x; });
        const cell_array<float> fy = field([](double, double y) { return 3 * y; });
        gradient second;
        curvxy(der_stencil_all, fx, fy, second.x, second.y);
        const cell_array<float> phi = linear_field();
        const cell_array<float> dx(grid.ncells_total, float(slope_x)), dy(grid.ncells_total, float(slope_y));
        for (int i = 1; i <= grid.ncells; ++i) {
            EXPECT_NEAR(second.x(i), 2.0f, 1e-4f);
            EXPECT_NEAR(second.y(i), 3.0f, 1e-4f);
            float x, y;
            der_grad_cell(der_stencil_all, i, phi, x, y);
            EXPECT_NEAR(x, slope_x, 1e-4f);
            EXPECT_NEAR(y, slope_y, 1e-4f);
            if (kind == grid_case::telescoping && has_boundary_face(i))
                continue;  // dummy cells on half sides
            for (int k = 1; k <= grid.ncface(i); ++k)
                EXPECT_NEAR(der_dn_face(i, k, phi, dx, dy),
                            slope_x * grid.fnx(k, i) + slope_y * grid.fny(k, i), 1e-4f);
        }
    }
}

}  // namespace
}  // namespace kor
