// Completes the boundaries driven by tidal constituents: those of the cards, and those of a tidal database.
#include <cmath>

#include "base/messages.h"
#include "boundary/boundary_terms.h"
#include "boundary/setup/boundary_setup.h"
#include "boundary/setup/boundary_strings.h"
#include "boundary/tides/tidal_database.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// By how much the phase of each constituent is ahead at each cell: the tide wave passes the cells towards the
// place from which it comes before it reaches the middle cell. Without a direction, or where the boundary has
// no mean depth, all have the same phase.
void lead_phases(bnd_tidal_rec& boundary) {
    boundary.cell_phase.alloc(boundary.ncells, boundary.ncons);
    if (!boundary.inc_dir) return;
    double depth = 0.0;
    for (int i : boundary.cells) depth += boundary.offset - grid.zb(i);
    depth /= boundary.ncells;
    if (depth <= 0.0) return;
    const float celerity = std::sqrt(gravity * float(depth));
    const grid_vector upstream = {std::cos(*boundary.inc_dir), std::sin(*boundary.inc_dir)};
    for (int j = 1; j <= boundary.ncells; ++j) {
        const float hours = upstream.dot(way_to_level(boundary, j)) / celerity / 3600.0f;
        for (int c = 1; c <= boundary.ncons; ++c) boundary.cell_phase(j, c) = boundary.speed(c) * hours;
    }
}

}  // namespace

void bound_setup(bnd_tidal_rec& boundary) {
    if (boundary.ncons == 0)
        warn_about(boundary, {"Tidal boundary without constituents: its water level does not vary"});
    // Constituents from a harmonic table have no nodal factors, whatever the cards say of corrections.
    if (boundary.ncons > 0 && boundary.nodal_f.empty()) boundary.tidal = false;
    if (boundary.tidal && boundary.factor_year != 0 && boundary.factor_year != timing.start_date[0])
        warn_about(boundary, {"A starting date of another year stands behind tidal constituents",
                              "  They keep the nodal factors and arguments of " +
                                  std::to_string(boundary.factor_year) + ": high water may be hours off"});
    alloc_sloped_levels(boundary);
    lead_phases(boundary);
}

void bound_setup(bnd_tdb_wse_rec& boundary) {
    locate_cells(boundary);
    alloc_levels(boundary, 2);
    bound_tidal_db_init(boundary);
}

void bound_setup(bnd_tdb_wsevel_rec& boundary) {
    if (boundary.db_name.starts_with("LEPROVOST") || boundary.db_name.starts_with("FES"))
        diag_print_error(
            "Invalid Boundary Specified", "  Cannot use the LEPROVOST, FES952 or FES2004 tidal databases",
            "  These databases do not contain velocities.",
            "  Either change the boundary condition or select",
            "  a the tidal database which contains current velocities", "  such as EC2001 or ENPAC2003");
    locate_cells(boundary);
    alloc_levels(boundary, 2);
    alloc_velocities(boundary, boundary.ncells);
    bound_tidal_db_init(boundary);
}

}  // namespace kor
