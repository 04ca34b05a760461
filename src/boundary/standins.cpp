// Stands in for the open boundaries until they are built: every card that would make one stops the run.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "boundary/boundary.h"
#include "boundary/boundary_state.h"
#include "structures/structures.h"

namespace kor {

void bound_default() { bnd = bnd_state{}; }

bool bound_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_cards(
            "open boundaries",
            {"BOUNDARY_BEGIN", "QDRIVER_CELLSTRING", "TIDAL_CELLSTRING", "TIDAL_CONSTITUENTS_BEGIN",
             "HARMONIC_CELLSTRING", "HARMONIC_BEGIN", "HARMONICS_BEGIN", "HARMONIC_COMPONENTS_BEGIN",
             "HDRIVER_CELLSTRING", "MULTI_HDRIVER_CELLSTRING", "MULTI_VDRIVER_CELLSTRING",
             "MULTI_HVDRIVER_CELLSTRING", "CROSS-SHORE_CELLSTRING", "CROSS_SHORE_CELLSTRING"}),
    };
    return table.read(cards, card);
}

void bound_init() { find_walls(); }
void bound_print() {}
void bound_copy_ghost(cell_array<float>&) {}
void bound_eval() {}
void flux_bnd_distrib() {}
void flux_bnd_update() { struct_flux(); }

}  // namespace kor
