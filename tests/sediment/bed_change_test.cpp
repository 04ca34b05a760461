// The bed within a step: its change, the mixing layer and the layers below it.
#include <omp.h>

#include <cmath>

#include "bed_case.h"
#include "sediment/bed/bed.h"
#include "state/wave_forcing.h"
#include "support/allocations.h"

namespace kor {
namespace {

constexpr float bulk_density = 2650.0f * 0.6f;

void set_layer(int i, int layer, float thickness, const std::array<float, 3>& fractions) {
    sed.db(i, layer) = sed.db1(i, layer) = thickness;
    for (int k = 1; k <= 3; ++k) {
        sed.pbk(i, k, layer) = fractions[k - 1];
        if (layer == 1) sed.pbk1(i, k) = fractions[k - 1];
    }
}

void set_column(int i, float second_thickness) {
    set_layer(i, 1, 0.05f, {0.2f, 0.5f, 0.3f});
    set_layer(i, 2, second_thickness, {0.6f, 0.0f, 0.4f});
    set_layer(i, 3, 0.2f, {0.1f, 0.1f, 0.8f});
    set_layer(i, 4, 0.3f, {0.3f, 0.3f, 0.4f});
    set_layer(i, 5, 0.4f, {0.0f, 0.9f, 0.1f});
}

double class_volume(int i, int k, int from_layer = 1) {
    double sum = 0.0;
    for (int layer = from_layer; layer <= sed.nlay; ++layer)
        sum += double(sed.db(i, layer)) * sed.pbk(i, k, layer);
    return sum;
}

// The bed's share of the iterations, under a water column that does not change.
void sort_bed(int iterations) {
    for (int n = 0; n < iterations; ++n) {
        for (int k = 1; k <= sed.nsed; ++k)
            for (int i = 1; i <= grid.ncells; ++i) sed.Ctkstar(i, k) = sed.CtstarP(i, k) * sed.pbk(i, k, 1);
        sed.bed_comp_resid = 0.0f;
        bedchangesort();
    }
}

// From strong erosion in the first cells to strong deposition in the last, with mixing layers that grow and
// shrink.
void load_water_column() {
    for (int i = 1; i <= grid.ncells; ++i) {
        set_column(i, 0.3f);
        sed.db(i, 1) = 0.04f + 0.01f * float(i % 3);
        sed.alphat(i) = 20.0f;
        sed.alphat_sorting(i) = i % 2 == 0 ? 20.0f : 5.0f;  // the balance does not depend on it
        for (int k = 1; k <= 3; ++k) {
            sed.CtstarP(i, k) = 3.0f / float(k * k);
            sed.Ctk(i, k) = 0.6f * float(i - 1) / float(grid.ncells);
            sed.Sb(i, k) = 0.001f * float(k);
        }
    }
}

TEST(BedChange, OfOneSizeAndItsDampingOverAHardBottom) {
    bed_case bed;
    bed.write_dataset("Rock", [](int i) { return i <= 2 ? 2.125f : -999.0f; });
    bed.set_up(
        "SEDIMENT_GRAIN_SIZE 0.2\nSEDIMENT_FALL_VELOCITY 0.02\nMORPH_ACCEL_FACTOR 10\nHARDBOTTOM_DATASET "
        "bed.h5 Rock");
    sed.alphat(1) = 5.0f;
    sed.Ctk(1, 1) = 1.0f;
    sed.Ctkstar(1, 1) = 4.0f;
    sed.Sb(1, 1) = 0.05f;
    bedchange();
    EXPECT_FLOAT_EQ(sed.dzb(1), -0.25f * 1000.0f / bulk_density);
    EXPECT_EQ(sed.dzb(2), 0.0f);

    sed.dzb(2) = -0.125f;  // just onto the rock
    sed.CtstarP.fill(1.0f);
    for (int n = 0; n < 3; ++n) EXPECT_TRUE(bedchange_damp());
    EXPECT_FLOAT_EQ(sed.CtstarP(1, 1), 0.343f);
    EXPECT_EQ(sed.CtstarP(2, 1), 1.0f);
    sed.dzb(1) = 0.0f;
    EXPECT_FALSE(bedchange_damp());

    flow.iwet(6) = 0;
    EXPECT_EQ(fatal_message(bedchange_drycell), "");
    sed.dzb(6) = -1e-6f;
    EXPECT_PRED2(has_text, fatal_message(bedchange_drycell), "Bed change at dry cell");
}

TEST(BedChange, SortingConvergesToTheBalanceOfEveryClass) {
    bed_case bed;
    bed.set_up(mixed_bed);
    load_water_column();
    set_layer(5, 1, 0.05f, {0.0f, 0.5f, 0.5f});
    const int dry = 9;
    flow.iwet(dry) = 0;
    sort_bed(1);
    EXPECT_GT(sed.bed_comp_resid, 0.01f);
    sort_bed(30);
    EXPECT_LT(sed.bed_comp_resid, 1e-6f);
    EXPECT_TRUE(sed.dzb(1) < -0.01f && sed.dzb(12) > 0.01f);
    EXPECT_TRUE(sed.dzb(dry) == 0.0f && sed.dzbk(dry, 1) == 0.0f && sed.pbk(dry, 1, 1) == 0.2f);

    for (int i = 1; i <= grid.ncells; ++i) {
        if (i == dry) continue;
        SCOPED_TRACE(i);
        const float lowering = sed.db(i, 1) - sed.db1(i, 1) - sed.dzb(i), precision = 1e-5f * sed.db(i, 1);
        EXPECT_NEAR(sed.dzbk(i, 1) + sed.dzbk(i, 2) + sed.dzbk(i, 3), sed.dzb(i), precision);
        for (int k = 1; k <= 3; ++k) {
            const float p = sed.pbk(i, k, 1), crossing = lowering > 0.0f ? sed.pbk(i, k, 2) : sed.pbk1(i, k);
            const float settling = sed.alphat(i) * sed.wsfall(k) * (sed.Ctk(i, k) - sed.CtstarP(i, k) * p);
            EXPECT_NEAR(sed.dzbk(i, k), (settling + sed.Sb(i, k)) * timing.dt / bulk_density, precision);
            EXPECT_NEAR(sed.db(i, 1) * p,
                        sed.db1(i, 1) * sed.pbk1(i, k) + crossing * lowering + sed.dzbk(i, k), precision);
        }
    }

    // With the composition held, the same exchange at the converged fractions
    const float sorted = sed.dzb(1);
    bedchange();
    EXPECT_NEAR(sed.dzb(1), sorted, 1e-6f);
}

TEST(BedLayers, KeepEveryClass) {
    const struct {
        const char* what;
        float second, dzb;               // thickness of layer 2, and the bed change
        std::array<float, 4> thickness;  // of layers 2 to 5 afterwards
        int copies_of_bottom = 0;
        float most = 0.5f;
    } cases[] = {
        {"erosion", 0.3f, -0.1f, {0.2f, 0.2f, 0.3f, 0.4f}},
        {"deposition", 0.3f, 0.1f, {0.4f, 0.2f, 0.3f, 0.4f}},
        {"halves under deposition", 0.49f, 0.02f, {0.255f, 0.255f, 0.2f, 0.7f}},
        {"halves under erosion", 0.9f, -0.1f, {0.4f, 0.4f, 0.2f, 0.7f}},
        {"a layer of its own", 0.49f, 0.03f, {0.03f, 0.49f, 0.2f, 0.7f}},
        {"a deposit of more than half", 0.011f, 0.02f, {0.02f, 0.011f, 0.2f, 0.7f}, 0, 0.03f},
        {"merge under erosion", 0.1f, -0.095f, {0.205f, 0.3f, 0.4f, 0.4f}, 1},
        {"merge under deposition", 0.0f, 0.005f, {0.205f, 0.3f, 0.4f, 0.4f}, 1},
        {"merge above a thick bottom layer", 0.1f, -0.095f, {0.205f, 0.3f, 0.2f, 0.2f}, 0, 0.3f},
    };
    bed_case bed;
    bed.set_up(mixed_bed);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        sed.bed_layer_max_thickness = c.most;
        set_column(1, c.second);
        sed.dzb(1) = c.dzb;
        double expected[4];
        for (int k = 1; k <= 3; ++k) {
            sed.pbkx(1, k) = c.dzb < 0.0f ? sed.pbk(1, k, 2) : sed.pbk1(1, k);
            expected[k] =
                class_volume(1, k, 2) + sed.pbkx(1, k) * c.dzb + c.copies_of_bottom * 0.4 * sed.pbk(1, k, 5);
        }
        bedgrad();
        for (int layer = 2; layer <= 5; ++layer) EXPECT_NEAR(sed.db(1, layer), c.thickness[layer - 2], 1e-6f);
        for (int k = 1; k <= 3; ++k) EXPECT_NEAR(class_volume(1, k, 2), expected[k], 1e-6);
    }
}

TEST(BedLayers, ErosionThroughLayersAndDryCells) {
    bed_case bed;
    bed.set_up(mixed_bed);
    for (int i = 1; i <= 3; ++i) set_column(i, 0.1f);
    sed.dzb(1) = -0.15f;
    sed.dzb(2) = -0.5f;
    sed.db(3, 1) = 0.01f;
    flow.iwet(3) = 0;
    bedgrad();
    EXPECT_FLOAT_EQ(sed.db(1, 2), 0.15f);
    EXPECT_EQ(sed.db(2, 2), 0.01f);
    EXPECT_TRUE(sed.pbk(1, 3, 2) == 0.8f && sed.pbk(2, 1, 2) == 0.1f);
    EXPECT_EQ(sed.db(3, 1), 0.05f);
}

TEST(BedLayers, MixingLayerFollowsTheRipples) {
    const struct {
        const char* cards;
        float d50, Worb, thickness;
    } cases[] = {
        {"MIXING_LAYER_THICKNESS 0.012", 0.0002f, 0.0f, 0.012f},
        {"MIXING_LAYER_THICKNESS 0.012", 0.008f, 0.0f, 0.016f},
        {"", 0.0001f, 0.0f, 0.01f},
        {"", 0.0002f, 0.0f, 0.0142857f},
        {"", 0.01f, 0.0f, 0.5f},
        {"CONSTANT_WAVE_PERIOD 10", 0.0002f, 0.15f, 0.02626f},  // mobility 7.2
        {"CONSTANT_WAVE_PERIOD 10", 0.0002f, 0.3f, 0.03529f},   // 28.9
        {"CONSTANT_WAVE_PERIOD 10", 0.0002f, 1.5f, 0.0142857f},
    };
    bed_case bed;
    for (const auto& c : cases) {
        bed.set_up(mixed_bed + c.cards);
        sed.d50(1) = c.d50;
        if (sed.const_waves) wave_forcing.Worb(1) = c.Worb;
        mixing_layer();
        EXPECT_NEAR(sed.db(1, 1), c.thickness, 0.002f * c.thickness)
            << c.cards << " " << c.d50 << " " << c.Worb;
    }
}

TEST(BedLoops, AllocateNothingAndDoNotDependOnThreads) {
    bed_case bed(130, 128);  // large enough to be shared
    bed.write_dataset("Rock", [](int) { return 2.01f; });
    const auto step_with = [&](int threads) {
        bed.set_up(mixed_bed +
                   "HARDBOTTOM_DATASET bed.h5 Rock\nCONSTANT_WAVE_HEIGHT 0.3\nWAVE_INDUCED_SED_TRANS ON");
        omp_set_num_threads(threads);
        load_water_column();
        for (int i = 1; i <= grid.ncells; ++i) sed.sed_qwave2(i, 2) = 0.01f * float(i % 7);
        const std::size_t before = allocations;
        const_wave_update();
        mixing_layer();
        sed_wave_trans();
        sort_bed(2);
        bedchange_damp();
        bedgrad();
        sedpercentile(50, sed.d50);
        sed_total();
        EXPECT_EQ(allocations, before);
        sed_step_stat();
        std::vector<float> results = {sed.bed_comp_resid};
        for (std::span<const float> field : std::initializer_list<std::span<const float>>{
                 sed.pbk, sed.db, sed.CtstarP, sed.d50, sed.sed_qtx})
            results.insert(results.end(), field.begin(), field.end());
        return std::pair(results, bed.console());
    };
    const int threads = omp_get_max_threads();
    EXPECT_TRUE(step_with(1) == step_with(3));
    omp_set_num_threads(threads);
}

}  // namespace
}  // namespace kor
