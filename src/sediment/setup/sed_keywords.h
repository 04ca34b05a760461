// The words of the sediment cards' choices, which the summary prints back.
#pragma once

#include <string_view>
#include <vector>

#include "base/text.h"
#include "state/sed_state.h"

namespace kor {

struct keyword_table {
    static constexpr std::size_t whole_word = card_name_width;

    int first_code;        // of the first name; the others count on
    std::size_t compared;  // characters at the beginning that decide
    std::vector<std::string_view> names;

    std::string name(int code) const { return std::string(names[code - first_code]); }

    // The code of the first name that the word stands for. NONE is only printed, never chosen.
    int code(std::string_view word, int otherwise) const {
        for (int j = 0; j < int(names.size()); ++j)
            if (names[j] != "NONE" && names[j].substr(0, compared) == word.substr(0, compared))
                return first_code + j;
        return otherwise;
    }
};

// The last two stand for EXNER with a formula.
inline const keyword_table sed_formulation_names{
    sed_net, 3, {"NET", "A-D", "EXNER", "WATANABE", "LUND_TEKA"}};
inline const keyword_table sed_formula_names{
    formula_lund, 2, {"LUND-TEKA", "VAN_RIJN", "WATANABE", "SOULSBY", "WU"}};
inline const keyword_table conc_profile_names{
    profile_exponential, 3, {"EXPONENTIAL", "ROUSE", "LUND-TEKA", "VAN_RIJN"}};
inline const keyword_table hidexp_names{
    hidexp_none, 2, {"NONE", "EGIAZAROFF", "PARKER", "WU", "ASHIDA_MICHIUE", "HAYASHI"}};
inline const keyword_table bedslope_names{bedslope_none, 2, {"NONE", "DEY", "BAILARD", "WU"}};
inline const keyword_table fall_formula_names{fall_soulsby, 2, {"SOULSBY", "WU"}};
inline const keyword_table crit_formula_names{crit_soulsby, 2, {"SOULSBY", "WU"}};
inline const keyword_table thick_kind_names{
    thick_none, keyword_table::whole_word, {"NONE", "CONSTANT", "LAYER_THICKNESS", "LAYER_DATASET"}};
inline const keyword_table comp_kind_names{comp_none,
                                           3,
                                           {"NONE", "D50_SIGMA", "D16_D50_D84", "D35_D50_D90",
                                            "SIZE_CLASS_FRACTIONS", "FRACTIONS_DATASET", "PERCENTILES"}};
inline const keyword_table adapt_total_names{
    adapt_total_length,
    keyword_table::whole_word,
    {"CONSTANT_LENGTH", "CONSTANT_TIME", "SPATIAL_LENGTH", "CONSTANT_EROS_DEPO_LENGTH", "MAX_BED_SUSP_LENGTH",
     "WGHT_AVG_BED_SUSP_LENGTH"}};
inline const keyword_table adapt_susp_names{
    adapt_susp_length,
    keyword_table::whole_word,
    {"CONSTANT_LENGTH", "CONSTANT_TIME", "CONSTANT_ALPHA", "CONSTANT_EROS_DEPO_LENGTH", "ARMANINI_DISILVIO",
     "LIN", "GALLAPPATTI", "XBEACH"}};
inline const keyword_table adapt_bed_names{
    adapt_bed_length,
    keyword_table::whole_word,
    {"CONSTANT_LENGTH", "CONSTANT_TIME", "SPATIAL_LENGTH", "CONSTANT_EROS_DEPO_LENGTH", "DEPTH_DEPENDANT"}};

}  // namespace kor
