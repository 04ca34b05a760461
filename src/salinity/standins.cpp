// Stands in for salinity transport: switching it on stops the run. The water's constant salinity is a card of
// this reader and takes part in the flow model's water properties.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "salinity/salinity.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"

namespace kor {

void sal_default() { salinity = sal_state{}; }

bool sal_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_switch("salinity transport", {"CALC_SALINITY"}),
        {{"WATER_SALINITY"}, [](text_stream& in) { card_read(in, flow.water_salinity); }},
        {{"SALT_OUT_TIMES_LIST"}, [](text_stream& in) { card_read(in, out.groups(group_salt).list_no); }},
    };
    return table.read(cards, card);
}

void sal_init() {}
void sal_print() {}
void sal_imp() {}

}  // namespace kor
