// A check for work on the coupling: the wave forcing once more, from the radiation stresses of linear waves
// on the flow grid (Longuet-Higgins and Stewart 1964). No run calls anything in this file.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "grid/grid.h"
#include "numerics/gradients/derivatives.h"
#include "output/output.h"
#include "state/flow_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

struct radiation_stresses {  // per density, m3/s2
    cell_array<float> xx{grid.ncells_total}, xy{grid.ncells_total}, yy{grid.ncells_total};
};

radiation_stresses stresses_of_waves() {
    constexpr float deep_water = 10.0f;  // kh
    const wave_forcing_state& w = wave_forcing;
    radiation_stresses s;
    for (int i = 1; i <= grid.ncells; ++i) {
        const float k = 2.0f * std::numbers::pi_v<float> / w.Wlen(i);
        const float kh = w.Wlen(i) == 0.0f ? deep_water : std::min(k * flow.h(i), deep_water);
        const float n = 0.5f + kh / std::sinh(2.0f * kh);
        const float energy = gravity / 16.0f * w.Whgt(i) * w.Whgt(i);
        s.xx(i) = ((w.wunitx(i) * w.wunitx(i) + 1.0f) * n - 0.5f) * energy;
        s.yy(i) = ((w.wunity(i) * w.wunity(i) + 1.0f) * n - 0.5f) * energy;
        s.xy(i) = n * energy * w.wunitx(i) * w.wunity(i);
    }
    for (cell_array<float>* stress : {&s.xx, &s.xy, &s.yy}) extend_to_ghosts(*stress);
    return s;
}

void show_cell(int i, const radiation_stresses& s) {
    const wave_forcing_state& w = wave_forcing;
    const std::pair<const char*, float> values[] = {
        {"h(i):", flow.h(i)},    {"wavstrx(i):", w.wavstrx(i)}, {"wavstry(i):", w.wavstry(i)},
        {"whgt(i):", w.Whgt(i)}, {"wunitx(i):", w.wunitx(i)},   {"wunity(i):", w.wunity(i)},
        {"wlen(i):", w.Wlen(i)}, {"wper(i):", w.Wper(i)},       {"Sxx(i):", s.xx(i)},
        {"Sxy(i):", s.xy(i)},    {"Syy(i):", s.yy(i)},
    };
    console_line(" ERROR: Found NaN");
    console_line(" " + left("i:", 12) + free_form(grid_input_number(i)));
    for (const auto& [label, value] : values) console_line(" " + left(label, 12) + free_form(value));
    console_wait("   Press any key to continue");
}

}  // namespace

void nan_check_waves() {
    constexpr float largest_forcing = 10.0f;  // m2/s2
    const radiation_stresses s = stresses_of_waves();
    cell_array<float>&x = wave_forcing.wavstrx, &y = wave_forcing.wavstry;
    x.alloc(grid.ncells_total);
    y.alloc(grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i) {
        x(i) = -der_dx_cell(der_stencil_wet, i, s.xx) - der_dy_cell(der_stencil_wet, i, s.xy);
        y(i) = -der_dx_cell(der_stencil_wet, i, s.xy) - der_dy_cell(der_stencil_wet, i, s.yy);
        if (!(std::abs(x(i)) <= largest_forcing && std::abs(y(i)) <= largest_forcing)) show_cell(i, s);
    }
}

}  // namespace kor
