#include "output/series/series_records.h"

#include <cmath>

#include "base/fixed_text.h"
#include "base/text_output.h"
#include "state/sed_state.h"
#include "state/written_cells.h"

namespace kor {

std::string five_digits(float value) { return scientific(value, 11, 4); }

std::string level_figures(float value) {
    const float size = std::abs(value);
    const bool is_mark_of_dry_cell = value == -999.0f;
    return size >= 100.0f && size < 99999.0f && !is_mark_of_dry_cell ? fixed(value, 11, 4)
                                                                     : five_digits(value);
}

void append_record(const std::string& file, const std::vector<float>& values, value_text text) {
    text_output series(file, text_output::at_end);
    const double hours = timing.time_sec_dp / 3600.0;
    std::string line = " " + fixed(hours, hours < 99999.0 ? 10 : 12, 4);
    for (std::size_t n = 0; n < values.size(); ++n) {
        if (n > 0 && n % values_per_line == 0) {
            series.numbers(line);
            line.clear();
        }
        line += " " + text(values[n]);
    }
    series.numbers(line);
    series.close();
}

float suspended_concentration(int cell) { return sed.rs(cell) * sed.Ct(cell) * float(has_water(cell)); }

}  // namespace kor
