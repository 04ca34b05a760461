// What the structures mean for the bed: none erodes or builds up under a gate or weir, and sand that settles
// in a rubble mound has only the pores to fill.
#include <algorithm>

#include "state/sed_state.h"
#include "structures/struct_state.h"

namespace kor {

namespace {

void scale_bed_change(const structure& s, float factor) {
    for (const int i : s.cells) {
        sed.dzb(i) *= factor;
        if (sed.single_grain_size) continue;
        for (int k = 1; k <= sed.nsed; ++k) sed.dzbk(i, k) *= factor;
    }
}

}  // namespace

void struct_hardbottom() {
    for (const barrier& s : structures.barriers)
        for (const int i : s.cells) {
            sed.fixed_bed(i) = true;
            if (s.is_gate()) sed.hardbottom_elev(i) = std::max(sed.hardbottom_elev(i), s.crest);
        }
}

void struct_bed_fix() {
    for (const barrier& s : structures.barriers) scale_bed_change(s, 0.0f);
    for (const rubble_mound& s : structures.mounds) scale_bed_change(s, 1.0f / s.porosity);
}

}  // namespace kor
