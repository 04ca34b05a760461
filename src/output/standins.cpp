// Stands in for the output that is not built yet. A run that asks for more output than there is goes on with
// a warning; one that would start from a file stops, since it would compute something else. Whoever builds
// one of these routines removes it here.
#include "base/messages.h"
#include "output/output.h"
#include "output/output_groups.h"

namespace kor {

namespace {

void warn_not_written(const std::string& what, message_lines details = {}) {
    details.insert(details.begin(),
                   {"Output not available: ", "  This program cannot write " + what + " yet"});
    diag_print_warning(details);
}

}  // namespace

void output_print() {}
void diag_output() {}

void obs_cell_init() {
    message_lines used;
    for (const obs_cell_group& group : out.obs_groups)
        if (!group.cells.empty()) used.push_back("  Group: " + group.name);
    warn_not_written("series of observation cells", used);
    out.obs_cells_on = false;
}
void obs_cell_write() {}

void save_point_init() {
    message_lines used;
    for (const save_point_group& group : out.save_groups)
        if (!group.points.empty()) used.push_back("  Group: " + group.name);
    warn_not_written("series of save points", used);
    out.save_points_on = false;
}
void save_point_write() {}

void hotstart_prepare() {
    if (!hotstart.hotstart_write_on) return;
    warn_not_written("hot-start files", {"  File: " + hotstart.hotstart_file});
    hotstart.hotstart_write_on = false;
}
void hotstart_write() {}

void ic_read() {
    diag_print_error("Could not start from the file: ", "  " + hotstart.ic_file,
                     "  This program cannot read initial-condition and hot-start files yet");
}
void hotstart_init() {}

void stat_init() {
    message_lines groups;
    const auto drop = [&](stat_group& group, const char* name) {
        if (group.on) groups.push_back("  Group: " + std::string(name));
        group.on = false;
    };
    drop(statistics.global, "global");
    drop(statistics.flow, "flow");
    drop(statistics.sediment, "sediment");
    drop(statistics.salinity, "salinity");
    drop(statistics.wave, "wave");
    if (!groups.empty()) warn_not_written("statistics", groups);
}
void stat_print() {}
void flow_stat() {}
void sed_stat() {}
void sal_stat() {}

}  // namespace kor
