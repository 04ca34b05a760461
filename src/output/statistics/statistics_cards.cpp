// Which statistics the run gathers, and over which time.
#include "base/card_values.h"
#include "geo/units.h"
#include "output/dataset_table.h"
#include "output/output.h"
#include "state/output_state.h"

namespace kor {

void stat_default() {
    statistics = stat_state{};
    statistics.stat_file = case_prefix() + "_stat.h5";
}

namespace {

// Values that the card lacks stay as they are; all are converted.
card_entry window_card(std::vector<std::string_view> names, stat_group& group) {
    return {std::move(names), [&group](text_stream& cards) {
                std::string name, unit = "hrs";
                free_reader fields(cards.line(cards.line_number()).substr(0, 200));
                if (fields.read(name, group.start, group.end)) {
                    // Without an interval a unit stands in its place, where it does not count.
                    warn_of_ignored_unit(cards, fields.rest_of_line(), {"hrs"});
                    fields.read(group.interval);
                }
                if (fields.cut_by_slash()) card_error(cards, ended_by_slash);
                fields.read(unit);
                for (float* time : {&group.start, &group.end, &group.interval})
                    unitconv_scal(unit.substr(0, 10), "sec", *time);
                group.on = true;
            }};
}

}  // namespace

bool stat_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        window_card({"GLOBAL_STATISTICS"}, statistics.global),
        window_card({"HYDRO_STATISTICS", "FLOW_STATISTICS"}, statistics.flow),
        window_card({"SEDIMENT_STATISTICS", "SED_STATISTICS"}, statistics.sediment),
        window_card({"SALINITY_STATISTICS", "SALT_STATISTICS"}, statistics.salinity),
        window_card({"WAVE_STATISTICS"}, statistics.wave),
    };
    return table.read(cards, card);
}

}  // namespace kor
