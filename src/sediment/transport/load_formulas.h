// The transport formulas: what waves and current can carry over a bed of one size of grains. Every routine
// works on its arguments and the run's settings, and may be called from any thread.
#pragma once

#include "sediment/transport/site.h"

namespace kor {

struct sand_load {  // volumes of grains along the current, m2/s
    float bed, suspended;

    float total() const { return bed + suspended; }
};

sand_load load_lund(const site& s, const grain& g);
sand_load load_van_rijn(const site& s, const grain& g);
sand_load load_watanabe(const site& s, const grain& g);
sand_load load_soulsby(const site& s, const grain& g);
sand_load load_wu(const site& s, const grain& g);

// The vertical mixing coefficient of load_lund, m2/s
float vertical_mixing_lund(const site& s, const grain& g);

// What the waves move along their own direction, with the run's scale factors, m2/s. q is that of load_lund.
float wave_induced_load(const site& s, const grain& g, sand_load q);

}  // namespace kor
