// Writes whatever is due after a time step.
#include "base/interruption.h"
#include "output/output.h"
#include "output/output_groups.h"
#include "output/solution/tecplot.h"
#include "state/flow_state.h"

namespace kor {

void output_write_tecplot() {
    constexpr int snapshot_steps = 2, history_steps = 12;
    if (timing.ntime % snapshot_steps == 0) tecplot_write_snapshot();
    if (!out.tecplot_history) out.tecplot_history.emplace(out.tecplot_his_file);
    if (timing.ntime % history_steps == 0) tecplot_write_history(*out.tecplot_history);
}

void output_write() {
    const interruption_later files_stay_whole;
    bool message_written = false;
    if (out.tecplot_files_output) output_write_tecplot();
    output_write_zelb(message_written);
    if (out.super_files_output) output_write_ascii(message_written);
    if (out.obs_cells_on) obs_cell_write();
    if (out.save_points_on) save_point_write();
}

}  // namespace kor
