// Stands in for output, hot start and statistics until they are built: a card that would start from a file,
// save the state or write series and statistics stops the run. The other output cards are reported as not
// found.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "output/output.h"
#include "output/output_state.h"

namespace kor {

out_state out;
hotstart_state hotstart;
stat_state statistics;

void output_default() { out = out_state{}; }

bool output_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_cards("observation cells",
                          {"ELEV_OBS_CELLS_BEGIN", "HYDRO_OBS_CELLS_BEGIN", "TIME_SERIES_OBS_CELLS_BEGIN",
                           "FLOW_OBS_CELLS_BEGIN", "Q_TRANS_OBS_CELLS_BEGIN", "BED_OBS_CELLS_BEGIN"}),
        unavailable_cards("save points", {"SAVE_POINT", "SAVE_POINT_BEGIN"}),
    };
    return table.read(cards, card);
}

void output_init() {}
void output_print() {}
void output_write() {}
void diag_output() {}

void hotstart_default() { hotstart = hotstart_state{}; }

bool hotstart_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_cards("initial-condition files", {"INITIAL_STARTUP_FILE", "INITIAL_CONDITION_FILE"}),
        unavailable_cards("hot-start files", {"HOT_START_TIME", "AUTO_HOT_START_INTERVAL",
                                              "HOT_START_INTERVAL", "HOT_START_OUTPUT_INTERVAL"}),
    };
    return table.read(cards, card);
}

void hotstart_print() {}
void ic_read() {}
void hotstart_init() {}
void hotstart_write() {}

void stat_default() { statistics = stat_state{}; }

bool stat_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_cards("statistics",
                          {"GLOBAL_STATISTICS", "HYDRO_STATISTICS", "FLOW_STATISTICS", "SEDIMENT_STATISTICS",
                           "SED_STATISTICS", "SALINITY_STATISTICS", "SALT_STATISTICS", "WAVE_STATISTICS"}),
    };
    return table.read(cards, card);
}

void stat_init() {}
void stat_print() {}
void flow_stat() {}
void sed_stat() {}
void sal_stat() {}

void obs_cell_init() {}
void save_point_init() {}

}  // namespace kor
