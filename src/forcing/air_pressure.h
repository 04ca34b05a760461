// Which air pressures weather can have.
#pragma once

#include <string>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "geo/units.h"
#include "state/wind_state.h"

namespace kor {

inline bool is_air_pressure(float pascals) { return pascals > wind.pres_min && pascals < wind.pres_max; }

// Warns of any other, which most likely is given in another unit than the one that its card or file takes.
inline void check_air_pressure(float pascals, const std::string& source, const std::string& unit) {
    if (is_air_pressure(pascals)) return;
    diag_print_warning(
        "Atmospheric pressure outside 800 to 1100 hPa: ", "  " + source,
        "  Taken as " + free_form(pascals * unitconv_factor("Pa", unit)) + " " + unit + ": check its unit");
}

}  // namespace kor
