// Stands in for wind, atmospheric pressure and rain until they are built: a card that would switch one of
// them on stops the run.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "forcing/forcing.h"
#include "state/output_state.h"

namespace kor {

void wind_default() { wind = wind_state{}; }

bool wind_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"WIND_OUT_TIMES_LIST"}, [](text_stream& in) { card_read(in, out.groups(group_met).list_no); }},
        unavailable_cards("wind or atmospheric pressure", {"WIND_INPUT_CURVE",
                                                           "WIND_SPEED_CURVE",
                                                           "WIND_DIRECTION_CURVE",
                                                           "WIND_CURVE_BEGIN",
                                                           "ATM_PRESSURE_INPUT_CURVE",
                                                           "ATM_PRESSURE_CURVE",
                                                           "PRESSURE_INPUT_CURVE",
                                                           "PRESSURE_CURVE",
                                                           "OCEANWEATHER_WIND_FILE",
                                                           "OCEANWEATHER_PRES_FILE",
                                                           "OCEANWEATHER_PRESSURE_FILE",
                                                           "OCEANWEATHER_XY_FILE",
                                                           "OCEANWEATHER_BEGIN",
                                                           "WIND_FLEET_FILE",
                                                           "WIND_PRESSURE_SINGLE_FILE",
                                                           "WIND_PRESSURE_FLEET_FILE",
                                                           "WIND_AND_PRESSURE_FILE",
                                                           "STRESS_PRESSURE_SINGLE_FILE",
                                                           "WIND_PRESSURE_SINGLE_BEGIN",
                                                           "WIND_PRESSURE_BEGIN",
                                                           "MET_STATION_BEGIN",
                                                           "METEOROLOGICAL_STATION_BEGIN",
                                                           "MET_STA_BEGIN"}),
        unavailable_cards("rain or evaporation", {"RAIN_EVAP_INPUT_CURVE",
                                                  "PRECIP_EVAP_INPUT_CURVE",
                                                  "RAIN_EVAP_CURVE",
                                                  "PRECIP_EVAP_CURVE",
                                                  "RAIN_INPUT_CURVE",
                                                  "PRECIPITATION_INPUT_CURVE",
                                                  "RAIN_CURVE",
                                                  "PRECIPITATION_CURVE",
                                                  "EVAP_INPUT_CURVE",
                                                  "EVAPORATION_INPUT_CURVE",
                                                  "EVAP_CURVE",
                                                  "EVAPORATION_CURVE",
                                                  "RAIN_VALUE",
                                                  "RAIN",
                                                  "RAIN_CONSTANT",
                                                  "PRECIPITATION_CONSTANT",
                                                  "PRECIPITATION_VALUE",
                                                  "EVAPORATION_VALUE",
                                                  "EVAPORATION",
                                                  "EVAPORATION_CONSTANT"}),
    };
    return table.read(cards, card);
}

void wind_init() {}
void wind_print() {}
void wind_curve_eval() {}
void pres_curve_eval() {}
void windpresfield_eval() {}
void metsta_eval() {}
void wind_lagrangian_update() {}

}  // namespace kor
