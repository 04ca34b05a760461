// Watches over the current that goes to the waves. A rip current raises the waves that meet it, and where
// they break they push it back; but only in the next interval, after which the waves are lower again. In long
// intervals the two so swing each other up, though nothing else changes.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "coupling/exchange.h"
#include "state/wave_state.h"

namespace kor {

namespace {

// Takes the present current of cell (i, j), and returns its change since the last wave run. Counts how often
// in a row this has turned round. A cell that was dry at either of the two has no change.
float follow_current(current_swings& last, int i, int j) {
    constexpr float strong = 0.3f;  // m/s
    const bool was_wet = last.wet(i, j), is_wet = !wave.dry_base(i, j);
    const float u = exchange.wg_u(i, j), v = exchange.wg_v(i, j);
    const float du = was_wet && is_wet ? u - last.u(i, j) : 0.0f,
                dv = was_wet && is_wet ? v - last.v(i, j) : 0.0f;
    const float change = std::hypot(du, dv), change_before = std::hypot(last.du(i, j), last.dv(i, j));
    const bool turned = du * last.du(i, j) + dv * last.dv(i, j) < -0.5f * change * change_before;
    last.turns(i, j) = turned && std::min(change, change_before) > strong ? last.turns(i, j) + 1 : 0;
    last.wet(i, j) = is_wet;
    last.u(i, j) = u;
    last.v(i, j) = v;
    last.du(i, j) = du;
    last.dv(i, j) = dv;
    return change;
}

// Of the last wave run. At a waterline without waves a thin sheet of water may swing by itself.
bool had_waves(int i, int j) {
    constexpr float hardly_any = 0.1f;  // m
    const wave_cell cell = wave.orientation().to_comp({i, j});
    return wave.wv_height(cell.i, cell.j) >= hardly_any;
}

}  // namespace

void watch_current_swings() {
    // A tide that is steered every 3 hours never turns so often in a row, nor does a current that soon
    // settles.
    constexpr int too_often = 4;
    current_swings& last = exchange.swings;
    if (last.reported) return;
    if (last.turns.empty()) {
        for (auto* field : {&last.u, &last.v, &last.du, &last.dv}) field->alloc(exchange.WNI, exchange.WNJ);
        for (auto* field : {&last.turns, &last.wet}) field->alloc(exchange.WNI, exchange.WNJ);
    }

    float widest = 0.0f;
    int column = 0, row = 0;
    for (int j = 1; j <= exchange.WNJ; ++j) {
        for (int i = 1; i <= exchange.WNI; ++i) {
            const float change = follow_current(last, i, j);
            if (last.turns(i, j) < too_often || change <= widest || !had_waves(i, j)) continue;
            widest = change;
            column = i;
            row = j;
        }
    }
    if (column == 0) return;
    last = {.reported = true};
    diag_print_warning(
        "The current swings to and fro from one wave run to the next: ",
        "  By " + fixed(widest, 5, 2) + " m/s in column" + integer(column, 5) + " and row" + integer(row, 5) +
            " of the wave grid",
        "  Waves and current may drive these swings themselves: shorten the STEERING_INTERVAL");
}

}  // namespace kor
