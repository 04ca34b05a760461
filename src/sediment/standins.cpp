// Stands in for sediment transport until it is built: switching it on stops the run.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "sediment/sediment.h"
#include "state/sed_state.h"

namespace kor {

void sed_default() { sed = sed_state{}; }

bool sed_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_switch("sediment transport", {"CALC_SEDIMENT_TRANSPORT"}),
        unavailable_cards("sediment transport", {"SEDIMENT_SIZE_CLASS_BEGIN", "BED_LAYER_BEGIN",
                                                 "SEDIMENT_FLUX_CELLSTRING", "SEDIMENT_SOURCE_CELLSTRING"}),
    };
    return table.read(cards, card);
}

void sed_init() {}
void sed_print() {}
void sed_imp() {}

}  // namespace kor
