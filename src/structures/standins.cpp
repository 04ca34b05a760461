// Stands in for the hydraulic structures: a card that would build one stops the run.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "structures/structures.h"

namespace kor {

void struct_default() {}

bool struct_cards(text_stream& cards, const std::string& card) {
    for (const char* kind : {"TIDE_GATE", "TIDEGATE", "WEIR", "CULVERT", "RUBBLE_MOUND"})
        if (card.find(kind) != std::string::npos)
            card_unavailable(cards, "tide gates, weirs, culverts or rubble mounds");
    return false;
}

void struct_init() {}
void struct_print() {}
void struct_eddyvis() {}
void struct_gate_state() {}
void struct_keep_state(const cell_array<int>&, cell_array<int>&) {}
void struct_bound_uv() {}
void struct_bound_pp() {}
void struct_flux() {}
void struct_velface() {}
void struct_report() {}
const std::vector<culvert_flow>& struct_culvert_flows() {
    static const std::vector<culvert_flow> none;
    return none;
}
bool struct_has_cell(int) { return false; }
void struct_hardbottom() {}
void struct_bed_fix() {}

}  // namespace kor
