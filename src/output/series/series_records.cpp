#include "output/series/series_records.h"

#include <cmath>

#include "base/fixed_text.h"
#include "base/text_output.h"
#include "state/sed_state.h"
#include "state/written_cells.h"

namespace kor {

namespace {

// Of the level of a mountain lake five digits would show only centimetres or decimetres: in plain figures the
// same columns hold more. The mark of dry cells keeps its form.
std::string value_text(float value) {
    const float size = std::abs(value);
    const bool plain = size >= 100.0f && size < 99999.0f && value != -999.0f;
    return plain ? fixed(value, 11, 4) : scientific(value, 11, 4);
}

}  // namespace

void append_record(const std::string& file, const std::vector<float>& values) {
    text_output series(file, text_output::at_end);
    const double hours = timing.time_sec_dp / 3600.0;
    std::string line = " " + fixed(hours, hours < 99999.0 ? 10 : 12, 4);
    for (std::size_t n = 0; n < values.size(); ++n) {
        if (n > 0 && n % values_per_line == 0) {
            series.numbers(line);
            line.clear();
        }
        line += " " + value_text(values[n]);
    }
    series.numbers(line);
    series.close();
}

float suspended_concentration(int cell) { return sed.rs(cell) * sed.Ct(cell) * float(has_water(cell)); }

}  // namespace kor
