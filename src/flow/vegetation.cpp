#include "flow/vegetation.h"

#include <algorithm>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/run_state.h"
#include "io/datasets.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

veg_state veg;

void veg_default() { veg = veg_state{}; }

bool veg_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"INCLUDE_VEGETATION"},
         [](text_stream& cards) {
             std::string word;
             card_read(cards, word);
             if (word == "ON")
                 veg.veg_on = true;
             else if (word != "OFF")
                 warn_unknown_choice(cards, word, veg.veg_on ? "ON" : "OFF");
         }},
        {{"VEGETATION_STEM_DENSITY"},
         [](text_stream& cards) {
             card_read(cards, veg.veg_file, veg.veg_path);
             veg.veg_file = input_file(veg.veg_file);
         }},
        {{"VEGETATION_DIAMETER"}, [](text_stream& cards) { card_read(cards, veg.veg_diameter); }},
        {{"VEGETATION_HEIGHT"}, [](text_stream& cards) { card_read(cards, veg.veg_height); }},
    };
    return table.read(cards, card);
}

void veg_init() {
    veg.veg_density.alloc(grid.ncells_total);
    dset_read_complete_scalar(veg.veg_file, veg.veg_path, veg.veg_density);
}

void veg_print() {
    diag_print_message("", std::string("Vegetation Flow Drag:           ") + (veg.veg_on ? "ON" : "OFF"));
}

void veg_drag() {
    const float stem = 0.5f * veg.veg_factor * veg.veg_cd * veg.veg_diameter;
    const auto &h = flow.h, &uv = flow.uv, &density = veg.veg_density, &area = grid.areap;
    auto& sp = flow.sp;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float in_water = std::min(veg.veg_height, h(i));
        sp(i) -= stem * in_water * in_water * density(i) / std::max(h(i), 1e-15f) * uv(i) * area(i);
    }
}

}  // namespace kor
