// The highest water level that the waves reach: still water, set-up and half the wave height, and more where
// they run up a beach.
#include "wave/results/wave_results.h"
#include "wave/wave_cells.h"

namespace kor {

namespace {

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

// Whether the waves can carry water up to a cell of the file's grid, by their run-up or over a mound.
array2<bool> cells_to_climb() {
    array2<bool> cells(wave.ni, wave.nj);
    for (const auto* list : {&wave.runup_cells, &wave.mound_cells})
        for (const wave_structure& entry : *list) cells(entry.cell.i, entry.cell.j) = true;
    return cells;
}

// The march takes a lone dry cell of the last column for water as deep as beside it.
bool fills_gap(int i, int j) {
    return i == wave.ni_c && j > 1 && j < wave.nj_c && still_depth(i, j - 1) >= 0.0f &&
           still_depth(i, j + 1) >= 0.0f;
}

}  // namespace

void wave_setup_levels() {
    const bool from_still_water = wave.irunup == runup_above_still_water;
    const auto still_water = [](wave_cell file) {
        return wave.water_level + wave.level_base(file.i, file.j);
    };
    if (!wave.computes_setup()) {
        for_each_wave_cell([&](int i, int j, wave_cell file) {
            wave.setup_level(i, j) = wave.wv_setup(i, j) + 0.5f * wave.wv_height(i, j) +
                                     (from_still_water ? 0.0f : still_water(file));
        });
        return;
    }
    const array2<float> marched = wave.wv_setup;
    const array2<bool> to_climb = cells_to_climb();
    const float highest_wave = std::ranges::max(wave.wv_height);
    for_each_wave_cell([&](int i, int j, wave_cell file) {
        float& setup = wave.wv_setup(i, j);
        float& depth = wave.tot_depth(i, j);
        // The set-up's smoothing across the march reaches dry ground too, as do the waves of a calm.
        if (depth <= 0.0f) {
            setup = wave.setup_level(i, j) = 0.0f;
            return;
        }
        if (setup == 0.0f && wave.wv_height(i, j) > 0.001f && depth < 0.02f)
            depth = setup = 0.5f * wave.wv_height(i, j);
        float reach = reach_of_waves(i, j, setup, marched);

        // On a beach that the waves have wetted, the water stands on the bed.
        const float still = still_depth(i, j);
        const bool wetted = to_climb(file.i, file.j) && depth <= highest_wave && !fills_gap(i, j);
        if (wetted && setup + still < 0.0f) setup = depth - still;
        reach = std::max(reach, setup);
        if (!from_still_water) {
            setup += still_water(file);
            reach += still_water(file);
        }
        wave.setup_level(i, j) = reach;
    });
}

}  // namespace kor
