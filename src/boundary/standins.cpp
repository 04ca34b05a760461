// Stands in for what the open boundaries still lack: a card that asks for it stops the run.
// Whoever builds one of these routines removes it here.
#include "base/messages.h"
#include "boundary/nesting.h"
#include "boundary/tidal_database.h"

namespace kor {

namespace {

[[noreturn]] void not_built(const std::string& what, const std::string& card, const std::string& file) {
    diag_print_error(what + " cannot be read yet", "  Card: " + card, "  File: " + file);
}

}  // namespace

double nest_read_control(bnd_parent_rec& parent) {
    not_built("Parent simulations", "PARENT_BEGIN", parent.control_file);
}
void nest_read_grid(bnd_parent_rec& parent) {
    not_built("Parent simulations", "PARENT_BEGIN", parent.grid_file);
}
void nest_read_grid_zelb(bnd_parent_rec& parent) { nest_read_grid(parent); }
void adcirc_read_grid(const std::string& file, array1<float>&, array1<float>&, array1<float>&, array2<int>&) {
    not_built("Parent simulations", "PARENT_BEGIN", file);
}
void bound_tidal_db_init(bnd_tdb_wse_rec& boundary) {
    not_built("Tidal databases", "TIDAL_DATABASE_BEGIN", boundary.db_path + boundary.db_name);
}
void bound_tidal_db_init(bnd_tdb_wsevel_rec& boundary) {
    bound_tidal_db_init(static_cast<bnd_tdb_wse_rec&>(boundary));
}

}  // namespace kor
