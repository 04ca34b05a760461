// Stands in for reading and interpolating the solutions of parent simulations until that is built: a boundary
// that needs one stops the run.
#include "boundary/nested_solution.h"

#include "base/messages.h"

namespace kor {

void nest_read_wse(bnd_parent_rec& parent) {
    diag_print_error("Parent solutions cannot be read yet", "  File: " + parent.wse_sol_file);
}
void nest_read_vel(bnd_parent_rec& parent) {
    diag_print_error("Parent solutions cannot be read yet", "  File: " + parent.vel_sol_file);
}
void nest_interp_wse(const bnd_parent_rec&, bnd_nest_wse_rec& boundary) {
    diag_print_error("Nested boundaries cannot be interpolated yet",
                     "  Boundary ID file: " + boundary.bid_file);
}
void nest_interp_vel(const bnd_parent_rec& parent, bnd_nest_wsevel_rec& boundary) {
    nest_interp_wse(parent, boundary);
}

}  // namespace kor
