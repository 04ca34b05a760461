#include "numerics/advection/advection.h"

#include <gtest/gtest.h>

#include <numeric>

#include "numerics/flow_on_grid.h"
#include "numerics/gradients/derivatives.h"

namespace kor {
namespace {

constexpr nvd_function nvd_functions[] = {nvd_gamma, nvd_cubista, nvd_alvsmart, nvd_hoab};

TEST(advection_weights, differ_between_both_sides_of_a_face_by_its_flux) {
    // What one cell's coefficient gains over the other's is the flux: else a constant would not stay
    // constant.
    for (advection_function A : {adv_upwind, adv_hybrid, adv_powerlaw, adv_exponential})
        for (float D : {0.0f, 0.5f, 20.0f}) {
            for (float F : {-3.0f, -0.1f, 0.0f, 2.0f}) EXPECT_NEAR(A(D, F) + F, A(D, -F), 1e-5f);
            EXPECT_FLOAT_EQ(A(D, 0.0f), D);
        }
    EXPECT_EQ(adv_none(1.0f, -1.0f), 0.0f);
    EXPECT_FLOAT_EQ(adv_hybrid(1.0f, 1.0f), 0.5f);
    EXPECT_FLOAT_EQ(adv_powerlaw(1.0f, 0.5f), 1.0f - 1.0f / 32);
    for (float P = 1.0f; P > 1e-8f; P *= 0.7f)
        EXPECT_FLOAT_EQ(adv_exponential(1.0f, P), float(P / std::expm1(double(P)))) << P;
    EXPECT_FLOAT_EQ(adv_exponential(1.0f, -5.0f), 5.0f + 1.0f / (std::exp(1.0f) - 1.0f));
}

TEST(nvd_functions, have_their_branches) {
    struct {
        nvd_function psi;
        float x, value;
    } const cases[] = {
        {nvd_gamma, 0.25f, 0.5f},    {nvd_gamma, 0.6f, 1.0f},
        {nvd_cubista, 0.375f, 0.9f}, {nvd_cubista, 0.5f, 1.0f},
        {nvd_cubista, 0.8f, 1.5f},   {nvd_alvsmart, 0.2f, 0.625f},
        {nvd_alvsmart, 0.75f, 1.5f}, {nvd_hoab, 0.1667f, 5 * 0.1667f / 0.8333f},
        {nvd_hoab, 0.17f, 1.0f},     {nvd_hoab, 0.6f, 1.25f},
        {nvd_hoab, 0.9f, 2.0f},
    };
    for (const auto& c : cases) EXPECT_FLOAT_EQ(c.psi(c.x), c.value) << c.x;
    for (nvd_function psi : nvd_functions)
        for (float outside : {-0.1f, 0.0f, 1.0001f}) EXPECT_EQ(psi(outside), 0.0f);
}

void set_flux(int i, int k, float flux) {
    flow.flux(k, i) = flux;
    flow.flux(grid.cell_from_cell(k, i), grid.cell2cell(k, i)) = -flux;
}

// Random fluxes through all inner faces, with the coefficients of the upwind scheme.
void flow_at_random(std::mt19937& random, float D = 0.3f) {
    std::uniform_real_distribution<float> number(-1.0f, 1.0f);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int j = 1; j <= grid.nfaceown(i); ++j) set_flux(i, grid.kfaceown(j, i), number(random));
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) flow.acoef(k, i) = adv_upwind(D, flow.flux(k, i));
}

struct sources {
    cell_array<float> u{grid.ncells_total}, v{grid.ncells_total};
};

// One row of four cells with 0, 1, 4, 9 and a flux through one face at a time.
TEST(uniform_corrections, on_a_single_face) {
    make_cartesian_grid(4, 1, {.uniform = true});
    timing = {};
    flow.iwet.alloc(grid.ncells_total, 1);
    flow.flux.alloc(4, grid.ncells_total);
    interp_face_weights();
    cell_array<float> phi(grid.ncells_total);
    for (int i = 1; i <= 4; ++i) phi(i) = float((i - 1) * (i - 1));
    phi(grid.cell2cell(side_west, 1)) = -0.5f;

    enum scheme { hlpa, gamma, hlpa_vec, gamma_vec };
    const auto correction_out_of = [&](scheme s, int i, float flux) {
        flow.flux.fill(0.0f);
        set_flux(i, side_east, flux);
        sources from;
        const cell_array<float> none(grid.ncells_total, 1.0f);
        switch (s) {
            case hlpa:
                defcorhlpa(phi, from.u);
                break;
            case gamma:
                defcorgamma(nvd_gamma, phi, from.u);
                break;
            case hlpa_vec:
                defcorhlpavec(phi, none, from.u, from.v);
                break;
            case gamma_vec:
                defcorgammavec(nvd_gamma, none, phi, from.v, from.u);
                break;
        }
        EXPECT_EQ(from.u(i), -from.u(i + 1));
        EXPECT_TRUE(std::all_of(from.v.begin(), from.v.end(), [](float value) { return value == 0.0f; }));
        return -from.u(i);
    };
    for (scheme s : {hlpa, hlpa_vec}) {
        EXPECT_FLOAT_EQ(correction_out_of(s, 2, 2.0f), 2.0f * 3 * (1.0f / 4));     // x = (1-0)/(4-0)
        EXPECT_FLOAT_EQ(correction_out_of(s, 2, -2.0f), -2.0f * -3 * (5.0f / 8));  // x = (4-9)/(1-9)
    }
    for (scheme s : {gamma, gamma_vec}) {
        EXPECT_FLOAT_EQ(correction_out_of(s, 2, 2.0f), 2.0f * 1.5f * (2.0f / 4));
        EXPECT_FLOAT_EQ(correction_out_of(s, 2, -2.0f), -2.0f * -1.5f);
    }
    // Behind cell 1 lies a dummy cell: two routines take its value, x = 0.5 / 1.5, and two leave the face.
    const float x = 0.5f / 1.5f;
    EXPECT_FLOAT_EQ(correction_out_of(hlpa, 1, 1.0f), x);
    EXPECT_FLOAT_EQ(correction_out_of(gamma_vec, 1, 1.0f), 2 * x * 0.5f);
    EXPECT_EQ(correction_out_of(gamma, 1, 1.0f), 0.0f);
    EXPECT_EQ(correction_out_of(hlpa_vec, 1, 1.0f), 0.0f);
    flow.iwet(1) = 0;
    EXPECT_FLOAT_EQ(correction_out_of(hlpa, 2, 1.0f), 0.75f);
    EXPECT_EQ(correction_out_of(gamma, 2, 1.0f), 0.0f);
    EXPECT_EQ(correction_out_of(hlpa, 1, 1.0f), 0.0f);
}

// A central gradient holds the same value behind the upwind cell that uniform grids look up.
TEST(gradient_corrections, equal_the_uniform_ones_on_a_uniform_grid) {
    std::mt19937 random(5);
    make_flow_on_grid(grid_case::cartesian, {.uniform = true});
    flow_at_random(random);
    der_default();
    der.der_method = der_finite_difference;
    der_init();
    const cell_array<float> u = random_field(random), v = random_field(random);
    cell_array<float> dux(grid.ncells_total), duy = dux, dvx = dux, dvy = dux;
    der_gradvec_eval(der_stencil_all, 0, u, v, dux, duy, dvx, dvy);
    const auto expect_equal = [](const cell_array<float>& a, const cell_array<float>& b) {
        float largest = 0.0f;
        for (int i = 1; i <= grid.ncells; ++i) {
            EXPECT_NEAR(a(i), b(i), 1e-5f);
            largest = std::max(largest, std::abs(a(i)));
        }
        EXPECT_GT(largest, 0.1f);
    };
    sources uniform, general;
    defcorhlpa(u, uniform.u);
    defcorhlpagrad(u, dux, duy, general.u);
    expect_equal(uniform.u, general.u);
    for (nvd_function nvd : nvd_functions) {
        uniform = general = {};
        defcorgammavec(nvd, u, v, uniform.u, uniform.v);
        defcorgammagradvec(nvd, u, v, dux, duy, dvx, dvy, general.u, general.v);
        expect_equal(uniform.u, general.u);
        expect_equal(uniform.v, general.v);
    }
}

// With the correction, the flux of a linear field through each face is the flow times the exact value there,
// and the diffusion that of the exact normal gradient.
TEST(gradient_corrections, make_the_flux_of_a_linear_field_exact) {
    std::mt19937 random(6);
    const float gx = 0.02f, gy = -0.05f, D = 0.3f;
    for (grid_case kind : {grid_case::cartesian, grid_case::telescoping, grid_case::mesh}) {
        make_flow_on_grid(kind);
        flow_at_random(random, D);
        const cell_array<float> phi = field([&](double x, double y) { return gx * x + gy * y; });
        const cell_array<float> dx(grid.ncells_total, gx), dy(grid.ncells_total, gy),
            other(grid.ncells_total);
        for (nvd_function nvd : nvd_functions) {
            sources vec;
            cell_array<float> scalar(grid.ncells_total);
            defcorgammagradvec(nvd, other, phi, other, other, dx, dy, vec.u, vec.v);
            defcorgammagrad(nvd, phi, dx, dy, scalar);
            for (int i = 1; i <= grid.ncells; ++i) {
                if (has_boundary_face(i)) continue;
                float out = -vec.v(i), exact = 0.0f;
                for (int k = 1; k <= grid.ncface(i); ++k) {
                    const int j = grid.cell2cell(k, i), kb = grid.cell_from_cell(k, i);
                    const float a = flow.acoef(k, i), F = flow.flux(k, i);
                    out += (a + F) * phi(i) - a * phi(j);
                    // A cell's own vector leads to the middle of its face, but for small cells next to large
                    // ones.
                    const bool small = kind == grid_case::telescoping && grid.areap(i) < 0.5f * grid.areap(j);
                    const float at_face = small ? phi(j) + gx * grid.rx(kb, j) + gy * grid.ry(kb, j)
                                                : phi(i) + gx * grid.rx(k, i) + gy * grid.ry(k, i);
                    exact += F * at_face - D * (gx * grid.dnx(k, i) + gy * grid.dny(k, i));
                }
                EXPECT_NEAR(out, exact, 2e-4f) << "cell " << i << " of grid " << int(kind);
                EXPECT_EQ(scalar(i), vec.v(i));
                EXPECT_EQ(vec.u(i), 0.0f);
            }
        }
    }
}

TEST(deferred_corrections, move_but_make_nothing_and_leave_constants_alone) {
    std::mt19937 random(7);
    for (grid_case kind : {grid_case::cartesian, grid_case::telescoping, grid_case::mesh}) {
        make_flow_on_grid(kind);
        flow_at_random(random);
        dry_at_random(random, 0.2);
        der_default();
        der_init();
        const auto total = [](const cell_array<float>& source) {
            return std::accumulate(source.begin(), source.end(), 0.0);
        };
        for (int scheme = 0; scheme < int(adv_scheme_names.size()); ++scheme) {
            const cell_array<float> u = random_field(random), v = random_field(random);
            cell_array<float> dux(grid.ncells_total), duy = dux, dvx = dux, dvy = dux;
            der_gradvec_eval(der_stencil_wet, 0, u, v, dux, duy, dvx, dvy);
            sources from;
            cell_array<float> scalar(grid.ncells_total);
            defcor_vec(scheme, u, v, dux, duy, dvx, dvy, from.u, from.v);
            defcor_scal(scheme, u, dux, duy, scalar);
            const bool high_order = scheme >= adv_scheme_hlpa && scheme <= adv_scheme_hoab;
            const bool expect_change = high_order || kind != grid_case::cartesian;
            EXPECT_EQ(std::any_of(scalar.begin(), scalar.end(), [](float value) { return value != 0.0f; }),
                      expect_change);
            for (const auto* source : {&from.u, &from.v, &scalar}) {
                EXPECT_NEAR(total(*source), 0.0, 1e-4) << adv_scheme_names[scheme];
                for (int i = 1; i <= grid.ncells_total; ++i)
                    if (flow.iwet(i) == 0 || i > grid.ncells) EXPECT_EQ((*source)(i), 0.0f);
            }

            const cell_array<float> constant(grid.ncells_total, 3.0f), flat(grid.ncells_total);
            from = {};
            defcor_vec(scheme, constant, constant, flat, flat, flat, flat, from.u, from.v);
            EXPECT_TRUE(std::all_of(from.u.begin(), from.u.end(), [](float value) { return value == 0.0f; }));
        }
    }
}

// Without a high-order scheme the correction gives the implicit flux of the values on the normal through the
// middle of each face: upwind advection, and for a linear field exact diffusion.
TEST(offset_corrections, make_the_diffusion_of_a_linear_field_exact) {
    const float gx = 0.02f, gy = -0.05f;
    for (grid_case kind : {grid_case::telescoping, grid_case::mesh}) {
        make_flow_on_grid(kind);
        flow.acoef = grid.dsxy;
        der_default();
        der.der_method = der_least_squares;
        der_init();
        const cell_array<float> phi = field([&](double x, double y) { return gx * x + gy * y; });
        cell_array<float> source(grid.ncells_total);
        defcorpara(phi, source);
        float largest = 0.0f;
        for (int i = 1; i <= grid.ncells; ++i) {
            if (has_boundary_face(i)) continue;
            float inflow = source(i);
            for (int k = 1; k <= grid.ncface(i); ++k)
                inflow += flow.acoef(k, i) * (phi(grid.cell2cell(k, i)) - phi(i));
            EXPECT_NEAR(inflow, 0.0f, 1e-5f) << "cell " << i << " of grid " << int(kind);
            largest = std::max(largest, std::abs(source(i)));
        }
        EXPECT_GT(largest, 0.01f);
    }
}

// Without a high-order scheme, momentum keeps the faces of boundary cells as they are; a scalar does not.
TEST(offset_corrections, skip_the_boundary_cells_of_a_mesh_for_momentum_only) {
    std::mt19937 random(8);
    make_flow_on_grid(grid_case::mesh);
    flow_at_random(random);
    const cell_array<float> dx = random_field(random), dy = random_field(random);
    sources from;
    cell_array<float> scalar(grid.ncells_total);
    defcorparagradvec(dx, dy, dy, dx, from.u, from.v);
    defcorparagrad(dx, dy, scalar);
    EXPECT_NE(scalar(1), 0.0f);
    int equal = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        bool near_boundary = has_boundary_face(i);
        if (near_boundary) EXPECT_EQ(from.u(i), 0.0f) << "whoever owns the faces of cell " << i;
        for (int k = 1; k <= grid.ncface(i); ++k)
            near_boundary = near_boundary || has_boundary_face(grid.cell2cell(k, i));
        if (near_boundary) continue;
        EXPECT_EQ(from.u(i), scalar(i));
        ++equal;
    }
    EXPECT_GT(equal, 0);
}

}  // namespace
}  // namespace kor
