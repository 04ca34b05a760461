// Single fields on their way between the flow grid and the wave grid, by the coupling's tables.
#include "base/vector_field.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "state/flow_state.h"

namespace kor {

namespace {

// A dry flow cell is dry up to its wall, but tells nothing of the water behind that.
void continue_beyond_walls(const cell_array<float>& flow_field, array2<float>& wave_field) {
    for (const auto& [i, j, c, inside] : exchange.at_walls) {
        if (flow.iwet(c) == 1)
            wave_field(i, j) = flow_field(c);
        else if (inside)
            wave_field(i, j) = no_value;
    }
}

array2<int> wave_grid_water() {
    array2<int> wet(exchange.WNI, exchange.WNJ);
    for_each_wave_cell([&](int i, int j) { wet(i, j) = wavegrid_has_water(i, j); });
    return wet;
}

}  // namespace

void steer_scal_flow2wave(const cell_array<float>& flow_field, array2<float>& wave_field,
                          extrapolation beyond) {
    interp_scal_tel2cart(flow_field, flow.iwet, exchange.f2w_idx, exchange.f2w_wts, wave_field, no_value,
                         beyond);
    if (beyond == beyond_nearest) continue_beyond_walls(flow_field, wave_field);
}

void steer_vec_flow2wave(const cell_array<float>& flow_u, const cell_array<float>& flow_v,
                         array2<float>& wave_u, array2<float>& wave_v, extrapolation beyond) {
    interp_vec_tel2cart(flow_u, flow_v, flow.iwet, exchange.f2w_idx, exchange.f2w_wts, wave_u, wave_v,
                        no_value, beyond);
    if (beyond != beyond_nearest) return;
    continue_beyond_walls(flow_u, wave_u);
    continue_beyond_walls(flow_v, wave_v);
}

void steer_scal_wave2flow(const array2<float>& wave_field, cell_array<float>& flow_field) {
    interp_scal_cart2tel(wave_field, wave_grid_water(), exchange.w2f_idx, exchange.w2f_wts, flow_field,
                         no_value, beyond_fading);
}

void steer_vec_wave2flow(const array2<float>& wave_u, const array2<float>& wave_v, cell_array<float>& flow_u,
                         cell_array<float>& flow_v) {
    interp_vec_cart2tel(wave_u, wave_v, wave_grid_water(), exchange.w2f_idx, exchange.w2f_wts, flow_u, flow_v,
                        no_value, beyond_fading);
}

void turn_to_flow_axes(cell_array<float>& u, cell_array<float>& v) {
    if (exchange.WNI == 0) return;
    rotate_vector(grid.ncells_total, grid.grid_angle - exchange.wave_angle, u, v);
}

}  // namespace kor
