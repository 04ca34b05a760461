#include <gtest/gtest.h>

#include <cmath>

#include "coupling/steering.h"
#include "flow/flow.h"
#include "numerics/interpolation/interpolation.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/wave_forcing.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// Water everywhere behind the walls, 4 m deep, in pure shear; the friction velocity differs from cell to
// cell.
void prepare_flow() {
    node_weights_init();
    const int n = grid.ncells_total;
    flow = flow_state{};
    fric_default();
    steer.steer_run_mode = run_flow;
    for (cell_array<float>* field : {&flow.vis, &flow.dux, &flow.dvx, &flow.dvy, &fric.cfrict})
        field->alloc(n);
    flow.visk.alloc(grid.ncfacemax, n);
    flow.duy.alloc(n, 0.02f);
    flow.uv.alloc(n, 0.5f);
    flow.h.alloc(n, 4.0f);
    flow.dwall.alloc(n, 0.5f);
    flow.inarrow.alloc(n);
    flow.iwet.alloc(n, 1);
    std::fill(flow.iwet.begin() + grid.ncells, flow.iwet.end(), 0);
    fric.ustar.alloc(n);
    for (int i = 1; i <= n; ++i) fric.ustar(i) = 0.01f * float(i % 7 + 1);
}

const struct {
    const char* name;
    void (*make)(int, int, const test_grid_options&);
} grid_kinds[] = {
    {"Cartesian", make_cartesian_grid}, {"telescoping", make_telescoping_grid}, {"mesh", make_mesh_grid}};

float modelled_parabolic(int i) { return flow.eddy_constant + flow.eddy_bottom * fric.ustar(i) * 4.0f; }

int cell_without_walls() {
    for (int i = 1; i <= grid.ncells; ++i) {
        bool inside = true;
        for (int k = 1; k <= grid.ncface(i); ++k) inside = inside && grid.cell2cell(k, i) <= grid.ncells;
        if (inside) return i;
    }
    return 0;
}

TEST(EddyViscosity, ModelsInShearAndWaves) {
    make_cartesian_grid(7, 7, {.uniform = true});
    prepare_flow();
    const int i = cell_without_walls(), n = grid.ncells_total;
    fric.ustar.fill(0.05f);
    fric.cfrict.fill(0.003f);
    flow.eddy_constant = 0.001f;
    const float bottom = 0.0667f * 0.05f * 4.0f, area = 100.0f, strain = 0.02f;
    const float expected[] = {0.0f,
                              0.0667f * 0.003f * 0.5f * 4.0f,
                              bottom,
                              std::hypot(bottom, area * 0.04f * strain),
                              std::hypot(bottom, 0.41f * 0.41f * 0.25f * strain),  // 0.5 m from the wall
                              bottom + area * 0.04f * strain};
    wave_forcing.Whgt.alloc(n, 1.5f);
    wave_forcing.Worb.alloc(n, 0.8f);
    wave_forcing.wdiss.alloc(n, 8.0f * flow.water_density);
    const float by_waves = 0.5f * 1.5f * 0.8f + 0.1f * 4.0f * 2.0f;
    for (flow.turbulence_model = 0; flow.turbulence_model <= 5; ++flow.turbulence_model) {
        SCOPED_TRACE(flow.turbulence_model);
        const bool constant = flow.turbulence_model == 0;
        steer.steer_run_mode = run_flow;
        flow_eddyvis();
        EXPECT_NEAR(flow.vis(i), 0.001f + expected[flow.turbulence_model], 1e-6f);
        steer.steer_run_mode = run_steered;
        flow_eddyvis();
        EXPECT_NEAR(flow.vis(i), 0.001f + (constant ? 0.0f : expected[flow.turbulence_model] + by_waves),
                    1e-4f);
        flow.eddy_max = 0.0005f;
        flow_eddyvis();
        EXPECT_EQ(flow.vis(i), constant ? 0.001f : 0.0005f);
        flow.eddy_max = 20.0f;
    }
    steer_default();
}

TEST(EddyViscosity, CellsBesideWallsTakeTheValueFromWithin) {
    for (const auto& kind : grid_kinds) {
        SCOPED_TRACE(kind.name);
        kind.make(9, 9, {.uniform = true});
        prepare_flow();
        flow.turbulence_model = 2;
        // The last cell, in the corner, and one inside are dry.
        const int dry = cell_without_walls();
        flow.iwet(dry) = flow.iwet(grid.ncells) = 0;
        flow_eddyvis();
        int wet_faces = 0, corrected = 0;
        for (int i = 1; i <= grid.ncells; ++i) {
            int closed = 0, face = 0;
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const int n = grid.cell2cell(k, i);
                if (n > grid.ncells || flow.iwet(n) == 0) ++closed, face = k;
                if (flow.iwet(i) == 1 && flow.iwet(n) == 1) {
                    const float w = face_interp_weight(k, i);
                    EXPECT_NEAR(flow.visk(k, i), (1 - w) * flow.vis(i) + w * flow.vis(n), 1e-7f);
                    ++wet_faces;
                } else {
                    EXPECT_EQ(flow.visk(k, i), 0.0f);
                }
            }
            if (flow.iwet(i) == 0) continue;
            if (closed == 0 || grid.ncells_mesh > 0) {
                EXPECT_EQ(flow.vis(i), modelled_parabolic(i));
            } else if (closed == 1) {
                float sum = 0.0f;
                int count = 0;
                for (int k = 1; k <= grid.ncface(i); ++k)
                    if (grid.face_dir(k, i) == opposite_face[grid.face_dir(face, i)])
                        sum += modelled_parabolic(grid.cell2cell(k, i)), ++count;
                EXPECT_NEAR(flow.vis(i), sum / float(count), 1e-7f) << i;
                ++corrected;
            }
            if (closed == 1 && grid.cell2cell(face, i) > grid.ncells) {
                EXPECT_EQ(flow.vis(grid.cell2cell(face, i)), flow.vis(i));
            }
        }
        EXPECT_GT(wet_faces, 100);
        EXPECT_GE(corrected, grid.ncells_mesh == 0 ? 20 : 0);

        // A narrow cell takes the mean of its wet neighbours.
        const int narrow = grid.cell2cell(1, dry);
        flow.inarrow(narrow) = 1;
        flow_eddyvis();
        float sum = 0.0f, count = 0.0f;
        for (int k = 1; k <= grid.ncface(narrow); ++k) {
            const int n = grid.cell2cell(k, narrow);
            if (flow.iwet(n) == 1) sum += flow.vis(n), ++count;
        }
        EXPECT_NEAR(flow.vis(narrow), sum / count, 1e-7f);
    }
}

TEST(EddyViscosity, ChannelsOneCellWideKeepTheModelledValue) {
    make_cartesian_grid(9, 1, {.uniform = true});
    prepare_flow();
    flow.turbulence_model = 0;
    flow.eddy_constant = 3.0f;
    for (const int narrow : {0, 1}) {
        flow.inarrow.fill(narrow);
        flow_eddyvis();
        for (int i = 1; i <= grid.ncells; ++i) EXPECT_EQ(flow.vis(i), 3.0f) << i;
    }
}

TEST(EddyViscosity, WallDistanceIsThatOfTheNearestDryCell) {
    for (const auto& kind : grid_kinds) {
        SCOPED_TRACE(kind.name);
        kind.make(12, 9, on_the_map());
        prepare_flow();
        for (int i = 1; i <= grid.ncells; i += 13) flow.iwet(i) = 0;
        distance2wall(flow.dwall);
        for (int i = 1; i <= grid.ncells; ++i) {
            float expected = 1e6f;
            for (int j = 1; j <= grid.ncells_total; ++j) {
                if (j == i || flow.iwet(j) == 1) continue;
                const float d = std::hypot(grid.xrel(i) - grid.xrel(j), grid.yrel(i) - grid.yrel(j));
                expected = std::min(expected, std::max(d - 0.5f * std::sqrt(grid.areap(j)), 0.0f));
            }
            EXPECT_NEAR(flow.dwall(i), expected, 1e-4f) << i;
        }
        flow.iwet.fill(1);
        distance2wall(flow.dwall);
        EXPECT_EQ(flow.dwall(1), 1e6f);
    }
}

}  // namespace
}  // namespace kor
