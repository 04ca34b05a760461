// What must hold on any grid, whatever its kind, size and place on the map.
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <vector>

#include "grid/grid.h"
#include "support/test_grids.h"

namespace kor {
namespace {

struct grid_case {
    const char* name;
    void (*make)(int, int, const test_grid_options&);
    int ni, nj;
    bool on_map;
    bool scattered = false;
};
void PrintTo(const grid_case& c, std::ostream* out) { *out << c.name; }

class AnyGrid : public testing::TestWithParam<grid_case> {
  protected:
    void SetUp() override {
        const auto& c = GetParam();
        test_grid_options options = c.on_map ? on_the_map() : test_grid_options{};
        options.scattered = c.scattered;
        c.make(c.ni, c.nj, options);
    }
    // The middle of a face, from the centre of cell i: with a half-size neighbour, the middle of that one's
    // side.
    static std::pair<double, double> face_middle(int k, int i) {
        if (grid.grid_type == grid_mesh) return {grid.rx(k, i), grid.ry(k, i)};
        const int c = grid.cell2cell(k, i);
        const bool x_face = grid.fnx(k, i) != 0.0f;
        const auto& width = x_face ? grid.cell_dy : grid.cell_dx;
        const bool own_side = width(i) <= width(c);
        return x_face ? std::pair<double, double>(grid.rnx(k, i), own_side ? 0.0f : grid.rpy(k, i))
                      : std::pair<double, double>(own_side ? 0.0f : grid.rpx(k, i), grid.rny(k, i));
    }
};

TEST_P(AnyGrid, EachCellIsClosed) {
    for (int i = 1; i <= grid.ncells; ++i) {
        double sx = 0, sy = 0, perimeter = 0, volume = 0;
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const auto [mx, my] = face_middle(k, i);
            sx += grid.dsx(k, i);
            sy += grid.dsy(k, i);
            perimeter += grid.ds(k, i);
            volume += 0.5 * (mx * grid.dsx(k, i) + my * grid.dsy(k, i));  // divergence theorem
            EXPECT_NEAR(std::hypot(grid.fnx(k, i), grid.fny(k, i)), 1.0, 1e-6);
            EXPECT_GT(mx * grid.fnx(k, i) + my * grid.fny(k, i), 0.0) << "normal points inwards";
        }
        ASSERT_NEAR(sx, 0.0, 1e-6 * perimeter) << "cell " << i;
        ASSERT_NEAR(sy, 0.0, 1e-6 * perimeter) << "cell " << i;
        ASSERT_NEAR(volume, grid.areap(i), 1e-5 * grid.areap(i)) << "cell " << i;
    }
}

TEST_P(AnyGrid, NeighboursAgreeFaceByFace) {
    std::vector<int> closed(grid.ncells_total + 1);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int c = grid.cell2cell(k, i), l = grid.cell_from_cell(k, i);
            ASSERT_TRUE(c >= 1 && c <= grid.ncells_total);
            ASSERT_EQ(grid.cell2cell(l, c), i);
            ++closed[c];
            ASSERT_NEAR(grid.dcc(k, i), std::hypot(grid.xrel(c) - grid.xrel(i), grid.yrel(c) - grid.yrel(i)),
                        1e-4);
            ASSERT_GE(grid.dcc(k, i), 0.9999f * grid.dn(k, i) - 1e-4f);
            if (c > grid.ncells) continue;
            ASSERT_EQ(grid.cell_from_cell(l, c), k);
            ASSERT_NEAR(grid.ds(l, c), grid.ds(k, i), 1e-5);
            ASSERT_NEAR(grid.dsx(l, c), -grid.dsx(k, i), 1e-5);
            ASSERT_NEAR(grid.dsy(l, c), -grid.dsy(k, i), 1e-5);
            ASSERT_NEAR(grid.dn(l, c), grid.dn(k, i), 1e-4);
        }
    for (int dummy = grid.ncells + 1; dummy <= grid.ncells_total; ++dummy)
        ASSERT_EQ(closed[dummy], 1) << "dummy cell " << dummy;
}

TEST_P(AnyGrid, EveryFaceHasOneOwner) {
    face_array<int> seen(grid.ncfacemax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int n = 1; n <= grid.nfaceown(i); ++n) {
            const int k = grid.kfaceown(n, i);
            ++seen(k, i);
            ++seen(grid.cell_from_cell(k, i), grid.cell2cell(k, i));
        }
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) ASSERT_EQ(seen(k, i), 1);
    for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) ASSERT_EQ(grid.nfaceown(i), 0);
}

// Green's theorem gives the gradient of a linear field exactly from its values in the middle of the faces.
TEST_P(AnyGrid, GradientOfALinearFieldIsExact) {
    const double a = 0.3, b = -0.7;
    for (int i = 1; i <= grid.ncells; ++i) {
        double gx = 0, gy = 0;
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const auto [mx, my] = face_middle(k, i);
            const double value = a * (grid.xrel(i) + mx) + b * (grid.yrel(i) + my);
            gx += value * grid.dsx(k, i) / grid.areap(i);
            gy += value * grid.dsy(k, i) / grid.areap(i);
        }
        ASSERT_NEAR(gx, a, 1e-4) << "cell " << i;
        ASSERT_NEAR(gy, b, 1e-4) << "cell " << i;
    }
}

// The divergence theorem on the whole domain: its outline gives the same area as its cells.
TEST_P(AnyGrid, AreasSumToTheDomain) {
    double cells = 0, outline = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        cells += grid.areap(i);
        for (int k = 1; k <= grid.ncface(i); ++k) {
            if (grid.cell2cell(k, i) <= grid.ncells) continue;
            const auto [mx, my] = face_middle(k, i);
            outline += 0.5 * ((grid.xrel(i) + mx) * grid.dsx(k, i) + (grid.yrel(i) + my) * grid.dsy(k, i));
        }
    }
    EXPECT_NEAR(cells, outline, 1e-5 * cells);
    if (grid.grid_type == grid_mesh) EXPECT_NEAR(cells, GetParam().ni * GetParam().nj * 100.0, 1e-5 * cells);
    EXPECT_NEAR(grid.areap_mean * grid.ncells, cells, 1e-5 * cells);
}

INSTANTIATE_TEST_SUITE_P(Kinds, AnyGrid,
                         testing::Values(grid_case{"cartesian", make_cartesian_grid, 7, 6, false},
                                         grid_case{"cartesian_map", make_cartesian_grid, 7, 6, true},
                                         grid_case{"telescoping", make_telescoping_grid, 9, 10, false},
                                         grid_case{"telescoping_scattered", make_telescoping_grid, 36, 27,
                                                   true, true},
                                         grid_case{"mesh", make_mesh_grid, 8, 7, false},
                                         grid_case{"mesh_scattered", make_mesh_grid, 40, 25, false, true},
                                         grid_case{"mesh_map", make_mesh_grid, 14, 11, true}),
                         testing::PrintToStringParamName());

}  // namespace
}  // namespace kor
