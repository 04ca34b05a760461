// The tidal constituents that the program knows, and the databases that hold them for whole coasts.
#pragma once

#include <array>
#include <string_view>

#include "state/boundary_state.h"

namespace kor {

struct tide_constituent {
    std::string_view name;  // six characters at most
    float speed;            // degrees per hour
    int species;            // cycles per day
    float nodal_f = 1.0f;   // nodal factor and equilibrium argument (degrees) of the year asked for
    float eq_arg = 0.0f;
};
using tide_table = std::array<tide_constituent, 37>;  // "M2" first

// The factors and arguments at the start of a year, for 1850 to 2050; in other years 1 and 0.
tide_table tide_const_table(int year);
// The same for the year in which the run starts; warns, with the place of the cards or files, where there are
// none.
tide_table tides_of_run(const std::string& place);

// The named constituents for a run that starts at any date and lasts so many days. The names are those of the
// table, but for LAMBDA2. No run calls it: runs take their years from the table.
std::vector<tide_constituent> tidal_factors(int year, int month, int day, double hour, double length,
                                            const std::vector<std::string>& names);

// Extracts the constituents of a boundary whose cells are known: those it asks for, or all of the database.
void bound_tidal_db_init(bnd_tdb_wse_rec& boundary);
void bound_tidal_db_init(bnd_tdb_wsevel_rec& boundary);  // with the currents

}  // namespace kor
