// The records of output, hot start and statistics.
#pragma once

#include <string>
#include <vector>

namespace kor {

struct out_state {
    int zelb_compression = 0;                        // of datasets in data files
    std::string tecplot_dat_file, tecplot_his_file;  // latest state, and every zone of the run
    std::vector<std::string> ascii_files;  // text datasets that this run has begun; kept by their writer
    bool save_points_on = false;
    bool obs_cells_on = false;
};
extern out_state out;

struct hotstart_state {
    bool cold_start = true;          // no initial-condition file is read
    bool hotstart_write_on = false;  // the run saves its state
    std::string hotstart_file;       // the file that it writes
    float last_output_time = -1.0f;  // h; output acts only after it
    bool flux_read = false;          // the initial-condition file gave the face fluxes
};
extern hotstart_state hotstart;

struct stat_group {
    bool on = false;
};
struct stat_state {
    stat_group flow, sediment, salinity;
};
extern stat_state statistics;

}  // namespace kor
