// The drag of rigid stems, emergent or submerged, on the flow. No run calls anything in this file.
#pragma once

#include <string>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

struct veg_state {
    bool veg_on = false;
    float veg_height = 1.0f;       // of the stems, m
    float veg_cd = 1.0f;           // drag coefficient of a stem
    float veg_diameter = 0.0064f;  // m
    float veg_factor = 0.75f;
    std::string veg_file, veg_path;  // dataset of the density
    cell_array<float> veg_density;   // stems per m2
};
extern veg_state veg;

void veg_default();
bool veg_cards(text_stream& cards, const std::string& card);
void veg_init();  // after the grid has been read
void veg_print();
void veg_drag();  // adds the drag to the sink of the momentum equation being assembled

}  // namespace kor
