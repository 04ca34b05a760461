// The forces of waves, wind and atmospheric pressure along an open boundary, and the surface slope that
// balances them. A level imposed along the boundary knows nothing of it and would drive a current there.
//
// Between walls every force tilts the level. Along an open beach, between cross-shore boundaries, waves and
// wind drive their current freely, and raise the level only up the beach. The atmospheric pressure tilts it
// in every direction there too.
#include <cmath>

#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "flow/friction_formulas.h"
#include "state/flow_state.h"
#include "state/fric_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"

namespace kor {

namespace {

// All that has a direction, along one of the grid's axes.
struct force_component {
    const cell_array<float>&velocity, &wave_velocity;
    const cell_array<float>&wave_stress, &wave_direction;
    const cell_array<float>&cell_wind, &cell_wind_stress;
    float wind, wind_stress;  // of the curve
    const cell_array<float>& pressure_gradient;
};

float wave_force(int i, const force_component& c) {
    if (steer.steer_run_mode <= run_flow) return 0.0f;
    const wave_forcing_state& waves = wave_forcing;
    float force = c.wave_stress(i);
    if (fric.bbl_streaming)
        force += wave_streaming_stress(fric.zrough(i), waves.Worbrep(i), waves.Wper(i), waves.Wlen(i)) *
                 c.wave_direction(i) / flow.water_density;
    if (flow.wave_mass_flux) force += fric.cfricterm(i) * c.wave_velocity(i) / grid.areap(i);
    return force;
}

float wind_force(int i, const force_component& c) {
    float force = 0.0f;
    if (!wind.wind_lagrangian) {
        if (wind.wind_curve_on) force += c.wind_stress;
        if (wind.has_cell_wind()) force += c.cell_wind_stress(i);
        return force;
    }
    const auto stress = [&](float speed) {
        return (speed - c.velocity(i) + c.wave_velocity(i)) * wind.windcoef(i) / grid.areap(i);
    };
    if (wind.wind_curve_on) force += stress(c.wind);
    if (wind.has_cell_wind()) force += stress(c.cell_wind(i));
    return force;
}

float drive(int i, const force_component& c) { return wave_force(i, c) + wind_force(i, c); }

float pressure_force(int i, const force_component& c) {
    return wind.pres_field_on ? -c.pressure_gradient(i) * flow.h(i) / flow.water_density : 0.0f;
}

force_component along_x() {
    return {flow.u,        flow.us,          wave_forcing.wavestrx, wave_forcing.wunitx, wind.windx,
            wind.windstrx, wind.windx_curve, wind.windstrx_curve,   wind.atm_dpx};
}
force_component along_y() {
    return {flow.v,        flow.vs,          wave_forcing.wavestry, wave_forcing.wunity, wind.windy,
            wind.windstry, wind.windy_curve, wind.windstry_curve,   wind.atm_dpy};
}

grid_vector pressure_force(int i) { return {pressure_force(i, along_x()), pressure_force(i, along_y())}; }

// From cell `from` to cell `to` on the string, by way of the face of the latter: a boundary along an axis
// feels only the force along it.
float setup_between(int from, int to, int face, const std::optional<grid_vector>& up) {
    grid_vector way = {grid.xrel(to) - grid.xrel(from), grid.yrel(to) - grid.yrel(from)};
    if (std::abs(grid.fny(face, to)) >= 0.999f) way.y = 0.0f;
    if (std::abs(grid.fnx(face, to)) >= 0.999f) way.x = 0.0f;
    return setup_over(way, from, to, up);
}

}  // namespace

grid_vector bound_drive(int i) { return {drive(i, along_x()), drive(i, along_y())}; }

float bound_force_x(int i) { return drive(i, along_x()) + pressure_force(i, along_x()); }
float bound_force_y(int i) { return drive(i, along_y()) + pressure_force(i, along_y()); }

// Wind on the film of a dry cell would make a slope of metres, so the level goes on past land as it is.
float setup_over(const grid_vector& way, int a, int b, const std::optional<grid_vector>& up) {
    if (flow.iwet(a) == 0 || flow.iwet(b) == 0) return 0.0f;
    const grid_vector drive = bound_drive(a) + bound_drive(b);
    const grid_vector tilting = (up ? drive.dot(*up) * *up : drive) + pressure_force(a) + pressure_force(b);
    return tilting.dot(way) / (flow.h(a) + flow.h(b)) * gravinv;
}

float bound_setup_dx(int c1, int c2) { return setup_over({grid.xrel(c1) - grid.xrel(c2), 0.0f}, c1, c2, {}); }
float bound_setup_dy(int c1, int c2) { return setup_over({0.0f, grid.yrel(c1) - grid.yrel(c2)}, c1, c2, {}); }

void bound_wse_setup(const bnd_string& boundary, const array1<float>& wse, array1<float>& wse_corr) {
    const auto& cells = boundary.cells;
    const auto& faces = boundary.faces;
    const int middle = middle_cell(boundary);
    const std::optional<grid_vector> up = up_the_open_beach(boundary);
    wse_corr(middle) = 0.0f;
    for (int j = middle + 1; j <= boundary.ncells; ++j)
        wse_corr(j) = wse_corr(j - 1) + setup_between(cells(j - 1), cells(j), faces(j), up);
    for (int j = middle - 1; j >= 1; --j)
        wse_corr(j) = wse_corr(j + 1) + setup_between(cells(j + 1), cells(j), faces(j), up);
    for (int j = 1; j <= boundary.ncells; ++j) wse_corr(j) += wse(j);
}

const array1<float>& imposed_level(bnd_level& boundary) {
    if (!boundary.fcorr) return boundary.wse_now;
    bound_wse_setup(boundary, boundary.wse_now, boundary.wse_corr);
    return boundary.wse_corr;
}

}  // namespace kor
