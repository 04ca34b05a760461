// Cell values on the faces and at the nodes of the flow grid.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "grid/grid.h"
#include "numerics/interpolation/interpolation.h"
#include "numerics/test_fields.h"

namespace kor {
namespace {

struct point {
    double x, y;
};

// The middle of the face that cells i and n share. Rectangles of two sizes share a side of the smaller one.
point face_middle(int k, int i) {
    const int n = grid.cell2cell(k, i);
    if (grid.ncells_mesh > 0) {
        const int a = grid.cell2node(k, i), b = grid.cell2node(k < grid.ncface(i) ? k + 1 : 1, i);
        return {0.5 * (double(grid.xnode(a)) + grid.xnode(b)) - grid.xrel0,
                0.5 * (double(grid.ynode(a)) + grid.ynode(b)) - grid.yrel0};
    }
    const int smaller = grid.areap(i) < grid.areap(n) ? i : n;
    if (grid.fnx(k, i) != 0) return {grid.x(i) + 0.5 * grid.fnx(k, i) * grid.cell_dx(i), grid.y(smaller)};
    return {grid.x(smaller), grid.y(i) + 0.5 * grid.fny(k, i) * grid.cell_dy(i)};
}

template <class F>
void for_inner_faces(F f) {
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) <= grid.ncells) f(k, i, grid.cell2cell(k, i));
}

void expect_exact_faces(int kind, const test_grid_options& place) {
    make_grid(kind, 12, 9, place);
    interp_face_weights();
    const linear_field field{3.0, 0.02, 0.03};
    const cell_array<float> phi = field.on_cells(), gx(grid.ncells_total, 0.02f),
                            gy(grid.ncells_total, 0.03f);
    for (int option : {face_reconstructed, face_linear, face_from_wet, face_linear_active, face_wet_only}) {
        face_array<float> phik(grid.ncfacemax, grid.ncells_total);
        interp_scal_cell2face(phi, option, phik, gx, gy);
        int faces = 0;
        for_inner_faces([&](int k, int i, int n) {
            const point m = face_middle(k, i);
            // Face values never leave the range of the two cells.
            const auto [low, high] = std::minmax({phi(i), phi(n)});
            ASSERT_NEAR(phik(k, i), std::clamp(float(field(m.x, m.y)), low, high), 2e-5)
                << "cell " << i << " face " << k;
            ++faces;
        });
        EXPECT_GT(faces, 300);
    }
}

TEST(FaceValues, LinearFieldsAreExactOnAllGrids) {
    for (int kind : {grid_cartesian, grid_telescoping, grid_mesh}) {
        SCOPED_TRACE(grid_kind_names[kind]);
        expect_exact_faces(kind, {});
        expect_exact_faces(kind, on_the_map());
    }
}

TEST(FaceValues, ConstantsStayAmongDryCells) {
    for (int kind : {grid_cartesian, grid_telescoping, grid_mesh}) {
        SCOPED_TRACE(grid_kind_names[kind]);
        make_grid(kind, 12, 9, on_the_map());
        interp_face_weights();
        for (int i = 1; i <= grid.ncells_total; ++i) flow.iwet(i) = i % 3 != 0;
        const cell_array<float> phi(grid.ncells_total, 7.5f), none(grid.ncells_total);
        for (int option : {face_reconstructed, face_linear, face_from_wet, face_linear_active}) {
            face_array<float> phik(grid.ncfacemax, grid.ncells_total);
            interp_scal_cell2face(phi, option, phik, none, none);
            for (int i = 1; i <= grid.ncells; ++i)
                for (int k = 1; k <= grid.ncface(i); ++k) ASSERT_FLOAT_EQ(phik(k, i), 7.5f) << option;
        }
    }
}

TEST(FaceValues, RuleOfEachOptionBetweenWetAndDry) {
    make_grid(grid_cartesian, 3, 1, {.uniform = true});
    interp_face_weights();
    cell_array<float> phi(grid.ncells_total);
    phi(1) = 1.0f;
    phi(2) = 5.0f;
    const float none = -77.0f;
    struct {
        int option;
        float both_wet, first_wet, second_wet, both_dry;
    } const cases[] = {{face_linear, 3, 3, 3, 3},
                       {face_from_wet, 3, 1, 5, 3},
                       {face_linear_active, 3, 3, 3, 3},
                       {face_wet_only, 3, 0, 0, 0},
                       {4, none, none, none, none}};
    for (const auto& c : cases) {
        const auto face_value = [&](int wet1, int wet2) {
            flow.iwet(1) = wet1;
            flow.iwet(2) = wet2;
            face_array<float> phik(grid.ncfacemax, grid.ncells_total, none);
            interp_scal_cell2face(phi, c.option, phik);
            EXPECT_EQ(phik(side_east, 1), phik(side_west, 2));
            return phik(side_east, 1);
        };
        EXPECT_EQ(face_value(1, 1), c.both_wet) << c.option;
        EXPECT_EQ(face_value(1, 0), c.first_wet) << c.option;
        EXPECT_EQ(face_value(0, 1), c.second_wet) << c.option;
        EXPECT_EQ(face_value(0, 0), c.both_dry) << c.option;
    }

    face_array<float> phik(grid.ncfacemax, grid.ncells_total);
    for (int wet : {0, 1}) {
        flow.iwet(grid.cell2cell(side_west, 1)) = wet;
        interp_scal_cell2face(phi, face_linear_active, phik);
        EXPECT_EQ(phik(side_west, 1), wet ? 0.5f : 1.0f);
    }
    // A slope leads from the wet side to the face, even beyond the value of the dry cell.
    flow.iwet(1) = 1;
    const cell_array<float> slope(grid.ncells_total, 1.0f);
    interp_scal_cell2face(phi, face_reconstructed, phik, slope, slope);
    EXPECT_EQ(phik(side_east, 1), 6.0f);
}

// The bed does not care for wet and dry: on a mesh a plane stays one where they meet.
TEST(FaceValues, PlaneBedBetweenWetAndDryCellsOfAMesh) {
    make_grid(grid_mesh, 8, 6, {});
    interp_face_weights();
    const linear_field plane{-5.0, 0.02, 0.03};
    for (int i = 1; i <= grid.ncells; ++i) flow.iwet(i) = i % 2;
    face_array<float> zbk(grid.ncfacemax, grid.ncells_total);
    interp_scal_cell2face(plane.on_cells(), face_linear, zbk, cell_array<float>(grid.ncells_total, 0.02f),
                          cell_array<float>(grid.ncells_total, 0.03f));
    for_inner_faces([&](int k, int i, int n) {
        const point m = face_middle(k, i);
        if (flow.iwet(i) != flow.iwet(n)) {
            EXPECT_NEAR(zbk(k, i), plane(m.x, m.y), 0.02);
        }
    });
}

TEST(NodeValues, ConstantsComeBackAndDryCellsTakeNoPart) {
    make_grid(grid_mesh, 10, 8, on_the_map());
    node_weights_init();
    cell_array<float> u(grid.ncells_total, 2.5f), v(grid.ncells_total, -4.0f);
    for (int i = 1; i <= grid.ncells; ++i) {
        flow.iwet(i) = i <= 20 || i % 3 != 0;
        if (!flow.iwet(i)) u(i) = v(i) = 1000.0f;
    }
    array2<float> nodes(2, grid.nnodes);
    interp_cell2node_vec(u, v, nodes, 0);
    interp_node2cell_vec(nodes, u, v);
    for (int i = 1; i <= grid.ncells; ++i) {
        EXPECT_FLOAT_EQ(u(i), 2.5f) << i;
        EXPECT_FLOAT_EQ(v(i), -4.0f) << i;
    }

    flow.iwet.fill(0);
    array1<float> dry(grid.nnodes);
    interp_cell2node_scal(u, dry, 0);
    interp_node2cell_scal(dry, u);
    EXPECT_EQ(dry(5), -999.0f);
    EXPECT_EQ(u(1), -999.0f);
    interp_cell2node_scal(v, dry, 1);
    EXPECT_FLOAT_EQ(dry(5), -4.0f);
}

TEST(NodeValues, GiveLinearFieldsOnFaces) {
    make_grid(grid_mesh, 6, 5, on_the_map());
    const linear_field field{3.0, 0.02, 0.03};
    array1<float> nodes(grid.nnodes);
    for (int n = 1; n <= grid.nnodes; ++n)
        nodes(n) = float(field(grid.xnode(n) - grid.xrel0, grid.ynode(n) - grid.yrel0));
    face_array<float> phik(grid.ncfacemax, grid.ncells_total);
    interp_node2face_scal(nodes, phik);
    for_inner_faces([&](int k, int i, int) {
        const point m = face_middle(k, i);
        EXPECT_NEAR(phik(k, i), field(m.x, m.y), 1e-5);
    });
}

TEST(NodeValues, WeightsOfCellsAroundANode) {
    // Two cells, of areas 4 and 1, and a dummy cell around node 1; only a dummy cell around node 2.
    grid_default();
    grid.ncells = 2;
    grid.nnodes = 2;
    grid.nnodecells_max = 3;
    grid.areap = cell_array<float>(3, 4.0f);
    grid.areap(2) = 1.0f;
    grid.nncell = array1<int>(2, 3);
    grid.nncell(2) = 1;
    grid.node2cell = array2<int>(3, 2, 3);
    grid.node2cell(1, 1) = 1;
    grid.node2cell(2, 1) = 2;
    interp_node_weights();
    EXPECT_FLOAT_EQ(node_weight(1, 1), 0.2f);
    EXPECT_FLOAT_EQ(node_weight(2, 1), 0.8f);
    EXPECT_EQ(node_weight(3, 1), 0.0f);
    EXPECT_EQ(node_weight(1, 2), 0.0f);
    array1<float> nodes(2);
    interp_cell2node_scal(cell_array<float>(3, 1.0f), nodes, 1);
    EXPECT_EQ(nodes(2), -999.0f);
}

TEST(NodeValues, OtherWeightsSumToOne) {
    make_grid(grid_mesh, 6, 5, {});
    array2<float> by_distance, by_moments;
    interp_idw_node_dist(2.0f, by_distance);
    interp_moment_node(by_moments);
    for (int n = 1; n <= grid.nnodes; ++n) {
        float sum1 = 0, sum2 = 0;
        for (int k = 1; k <= grid.nncell(n); ++k) {
            sum1 += by_distance(k, n);
            sum2 += by_moments(k, n);
        }
        EXPECT_NEAR(sum1, 1.0f, 1e-5) << n;
        EXPECT_NEAR(sum2, 1.0f, 1e-5) << n;
    }
}

}  // namespace
}  // namespace kor
