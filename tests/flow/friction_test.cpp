#include <gtest/gtest.h>

#include "base/messages.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "flow/friction_formulas.h"
#include "io/datasets.h"
#include "sediment/sediment.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/wave_forcing.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

bool offer(const std::string& line) {
    text_stream cards = text_stream::from_text(line);
    std::string_view read;
    cards.next_line(read);
    return fric_cards(cards, first_word(line));
}

class Friction : public testing::Test {
  protected:
    void SetUp() override {
        make_mesh_grid(4, 3);
        const int n = grid.ncells_total;
        for (cell_array<float>* field : {&flow.us, &flow.vs, &flow.uv}) field->alloc(n);
        flow.h.alloc(n, 4.0f);
        flow.u.alloc(n, 0.3f);
        flow.v.alloc(n, -0.4f);
        flow.water_density = 1000.0f;
        timing.solution_scheme = scheme_implicit;
        steer.steer_run_mode = run_flow;
        morph_active = false;
        fric_default();
    }
    void TearDown() override {
        steer_default();
        morph_active = false;
        diag_file.clear();
    }

    void with_waves(float orbital) {
        steer.steer_run_mode = run_steered;
        const int n = grid.ncells_total;
        wave_forcing.Worb.alloc(n, orbital);
        wave_forcing.Worbrep.alloc(n, orbital);
        wave_forcing.Wper.alloc(n, 8.0f);
        wave_forcing.Wang.alloc(n, 0.7f);
    }
};

TEST_F(Friction, CardsSetTheirFields) {
    const struct {
        const char* line;
        int kind;
        float value;
    } constants[] = {{"MANNINGS_N_VALUE 0.02", fric_manning, 0.02f},
                     {"BOTTOM_FRICTION_INPUT DRAG_COEF", fric_drag, 0.02f},  // takes the value over
                     {"BOTTOM_FRICTION_INPUT chezy", fric_drag, 0.02f},
                     {"FRICTION_COEFFICIENT_CONSTANT 0.003", fric_drag, 0.003f},
                     {"LINEAR_FRICTION_COEF_CONSTANT 1e-4", fric_linear, 1e-4f},
                     {"ROUGHNESS_VALUE 30 mm", fric_roughness, 0.03f},
                     {"BED_FRICTION_COEF 2", fric_manning, 0.03f}};
    for (const auto& c : constants) {
        SCOPED_TRACE(c.line);
        EXPECT_TRUE(offer(c.line));
        EXPECT_EQ(fric.fric_kind, c.kind);
        EXPECT_FLOAT_EQ(fric.fric_value, c.value);
        EXPECT_TRUE(fric.fric_const);
    }
    EXPECT_THROW(offer("MANNINGS_N_VALUE -0.02"), fatal_stop);
    grid.grid_file = "grid.h5";
    EXPECT_TRUE(offer("MANNNING_DATASET \"Datasets/n\""));
    EXPECT_EQ(fric.fric_file + "|" + fric.fric_path, "grid.h5|Datasets/n");
    EXPECT_FALSE(fric.fric_const);

    for (const char* line : {"USE_WALL_FRICTION OFF", "WALL_FRICTION_FACTOR 2.5", "FLOW_BBL_STREAMING ON",
                             "WAVE_BOTTOM_FRICTION_COEF 0.5", "BEDSLOPE_FRICTION_FACTOR ON",
                             "WAVE-CURRENT_MEAN_STRESS HT91", "WAVE_CURRENT_MEAN_STRESS dsk88"})
        EXPECT_TRUE(offer(line)) << line;
    EXPECT_FALSE(offer("MANNING 0.02"));
    EXPECT_FALSE(fric.wall_friction);
    EXPECT_EQ(fric.wall_fric_factor, 2.5f);
    EXPECT_TRUE(fric.bbl_streaming && fric.bedslope_friction);
    EXPECT_EQ(fric.wave_fric_coef, 0.5f);
    EXPECT_EQ(fric.wc_model, wc_ht91);
}

TEST_F(Friction, OneRoughnessGivesOneStressHoweverItIsGiven) {
    const auto friction_velocity_of = [](int kind, float value) {
        fric_default();
        fric.fric_const = true;
        fric.fric_kind = kind;
        fric.fric_value = value;
        fric_init();
        fric_eval();
        EXPECT_NEAR(fric.cmann(1), 0.025f, 1e-6f);
        EXPECT_NEAR(fric.cfrict(1), 0.0038623f, 1e-6f);
        EXPECT_FLOAT_EQ(fric.taubm(1), 1000.0f * fric.cfrict(1) * 0.25f);
        EXPECT_EQ(flow.uv(1), 0.5f);
        EXPECT_EQ(fric.uelwc(grid.ncells), 0.5f);
        return fric.ustar(1);
    };
    const float ustar = friction_velocity_of(fric_manning, 0.025f);
    EXPECT_NEAR(friction_velocity_of(fric_drag, fric.cfrict(1)), ustar, 1e-6f);
    EXPECT_NEAR(friction_velocity_of(fric_roughness, 30.0f * fric.zrough(1)), ustar, 1e-6f);
}

TEST_F(Friction, LinearFrictionIsLinearFromTheFirstEvaluation) {
    offer("LINEAR_FRICTION_COEF_CONSTANT 0.001");
    flow.u(1) = flow.v(1) = 0.0f;
    const float orbital = 0.5f;
    for (bool waves : {false, true}) {
        if (waves) with_waves(orbital), fric.wc_model = wc_data2;
        fric_init();
        fric_eval();
        EXPECT_FLOAT_EQ(fric.cfrict(2) * fric.uelwc(2), 0.001f * 4.0f);
        EXPECT_FLOAT_EQ(fric.taubm(2), 1000.0f * 0.001f * 4.0f * 0.5f);
        EXPECT_FLOAT_EQ(fric.uelwc(2), waves ? std::sqrt(0.65f * orbital * orbital + 0.25f) : 0.5f);
        EXPECT_EQ(fric.taubm(1), 0.0f);
        EXPECT_TRUE(std::isfinite(fric.cfrict(1)) && std::isfinite(fric.zrough(1)));
    }
}

TEST_F(Friction, RoughnessFromADatasetIsNeverZero) {
    make_cartesian_grid(4, 3);
    const temp_folder folder;
    cell_array<float> height(grid.ncells_total, 0.03f);
    height(2) = 0.0f;
    fric.fric_kind = fric_roughness;
    fric.fric_const = false;
    fric.fric_file = folder.file("bed.h5");
    fric.fric_path = "Datasets/Roughness";
    dset_write_scalar(fric.fric_file, "Datasets/", "Roughness", height, "m", 0.0f, 1);
    fric_init();
    EXPECT_FLOAT_EQ(fric.zrough(1), 0.03f / 30.0f);
    EXPECT_FLOAT_EQ(fric.zrough(2), 1e-5f / 30.0f);
}

TEST_F(Friction, WavesRaiseTheStressOfEveryModel) {
    fric.fric_const = true;
    fric.fric_kind = fric_drag;
    fric.fric_value = 0.003f;
    for (int model = wc_quad; model <= wc_gm79; ++model) {
        SCOPED_TRACE(model);
        fric.wc_model = model;
        fric_init();
        with_waves(0.0f);
        fric_eval();
        const float alone = fric.taubm(1);
        if (model != wc_ht91) {  // has a drag coefficient of its own
            EXPECT_FLOAT_EQ(alone, 1000.0f * 0.003f * 0.25f);
        }
        with_waves(0.6f);
        fric_eval();
        EXPECT_GT(fric.taubm(1), 1.05f * alone);
        EXPECT_FLOAT_EQ(fric.ustar(1), std::sqrt(fric.taubm(1) / 1000.0f));
        // The boundaries ask for the same model.
        EXPECT_EQ(fric_wc_mean_stress(4.0f, 0.003f, fric.zrough(1), 0.3f, -0.4f, 0.0f, 0.0f, 0.6f, 0.6f, 8.0f,
                                      0.7f),
                  0.003f * fric.uelwc(1));
    }
}

TEST_F(Friction, BedSlopeCountsOnceTheBedChanges) {
    offer("BED_SLOPE_FRICTION_FACTOR ON");
    fric_init();
    grid.dzbx.alloc(grid.ncells_total, 2.0f);
    grid.dzby.alloc(grid.ncells_total, 2.0f);
    fric_eval();
    EXPECT_EQ(fric.bslopef(1), 1.0f);
    morph_active = true;
    fric_eval();
    EXPECT_EQ(fric.bslopef(1), 3.0f);
}

TEST_F(Friction, SummaryShowsTheDefaultAfterItsWarning) {
    const temp_folder folder;
    diag_file = folder.file("log.txt");
    log_restart();
    fric_init();
    for (int i = 1; i <= grid.ncells_total; ++i) EXPECT_EQ(fric.cmann(i), 0.025f) << i;
    fric_print();
    fric_default();
    offer("ROUGHNESS_VALUE 0.03");
    offer("FLOW_BBL_STREAMING ON");
    offer("USE_WALL_FRICTION OFF");
    fric_init();
    EXPECT_FLOAT_EQ(fric.zrough(1), 0.001f);
    with_waves(0.0f);
    fric_print();
    EXPECT_EQ(read_text_file(diag_file), R"(
WARNING: Invalid bottom friction specification
  Using a constant Manning's N equal to 0.025

  Bottom and Wall Friction
    Constant Mannings N:        0.025
    Wall Friction:              ON
    Wall Friction Factor:        1.000
    Bed-slope Friction Factor:  OFF
  Bottom and Wall Friction
    Constant Roughness Height: 30.000 mm
    Wall Friction:              OFF
    Bed-slope Friction Factor:  OFF
    Wave-Current Mean Bottom Shear Stress Model: QUAD
      Wave Bottom Friction Coefficient:         0.650
    Bottom boundary layer streaming: ON
)");
    fric_default();
    offer("MANNINGS_N_DATASET n");
    offer("BED_FRICTION_COEF 4");
    EXPECT_THROW(fric_print(), fatal_stop);
}

}  // namespace
}  // namespace kor
