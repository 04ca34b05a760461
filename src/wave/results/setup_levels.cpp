// The highest water level that the waves reach: still water, set-up and half the wave height, and more where
// they run up a beach.
#include "wave/results/wave_results.h"
#include "wave/wave_cells.h"

namespace kor {

namespace {

// The depth file's bed with the structures on it.
array2<float> bed_depths() {
    array2<float> depth = wave.depth_file;
    for (const wave_structure& entry : wave.feature_cells) depth(entry.cell.i, entry.cell.j) = entry.value;
    for (const auto* list : {&wave.runup_cells, &wave.mound_cells})
        for (const wave_structure& entry : *list) depth(entry.cell.i, entry.cell.j) = -entry.value;
    return depth;
}

// The level above still water; marched is the set-up as the transformation left it.
float reach_of_waves(int i, int j, float setup, const array2<float>& marched) {
    const float height = wave.wv_height(i, j), crest = setup + 0.5f * height;
    if (setup == 0.0f && height < 0.005f) return 0.0f;
    if (setup <= 0.01f || i == 1 || i == wave.ni_c) return crest;
    const float run_up = std::max(2.5f * setup, crest);
    if (j > 1 && j < wave.nj_c) return height > 0.00001f ? run_up : 0.0f;
    const int inner = j == 1 ? std::min(2, wave.nj_c) : j - 1;
    const bool at_its_edge = std::min({marched(i - 1, j), marched(i + 1, j), marched(i, inner)}) < 0.01f;
    return wave.wet_mask(i, j) != cell_side && at_its_edge ? run_up : crest;
}

}  // namespace

void wave_setup_levels() {
    const bool from_still_water = wave.irunup == runup_above_still_water;
    const float still = wave.water_level;
    if (!wave.computes_setup()) {
        for_each_wave_cell([&](int i, int j) {
            wave.setup_level(i, j) =
                wave.wv_setup(i, j) + 0.5f * wave.wv_height(i, j) + (from_still_water ? 0.0f : still);
        });
        return;
    }
    const array2<float> bed = bed_depths(), marched = wave.wv_setup;
    for_each_wave_cell([&](int i, int j, wave_cell file) {
        float& setup = wave.wv_setup(i, j);
        float& depth = wave.tot_depth(i, j);
        if (setup == 0.0f && wave.wv_height(i, j) > 0.001f && depth < 0.02f)
            depth = setup = 0.5f * wave.wv_height(i, j);
        float reach = reach_of_waves(i, j, setup, marched);

        // On a beach that the waves have wetted, the water stands on the bed.
        const float bed_depth = std::max(bed(file.i, file.j), -20.0f);
        if (setup + still + bed_depth < 0.0f && depth > 0.0f) setup = depth - still - bed_depth;
        if (reach >= 1.0e-7f && !from_still_water) {
            setup += still;
            reach += still;
        }
        wave.setup_level(i, j) = reach;
    });
}

}  // namespace kor
