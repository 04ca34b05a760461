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

// The part of waves and wind that tilts a line: all of it between walls, none out at sea.
std::optional<grid_vector> tilting_direction(const bnd_level_line& line) {
    return line.at_sea ? grid_vector{} : up_the_open_beach(line);
}

// From the level behind one face of the line to that behind the next.
float rise_between(const bnd_level_line& line, int from, int to, const std::optional<grid_vector>& up) {
    const auto dummy = [&](int j) { return grid.cell2cell(line.faces(j), line.cells(j)); };
    const int a = dummy(from), b = dummy(to);
    return setup_over({grid.xrel(b) - grid.xrel(a), grid.yrel(b) - grid.yrel(a)}, line.cells(from),
                      line.cells(to), up);
}

void find_rise(bnd_level_line& line) {
    const int middle = middle_cell(line);
    const std::optional<grid_vector> up = tilting_direction(line);
    line.rise(middle) = 0.0f;
    for (int j = middle + 1; j <= line.ncells; ++j)
        line.rise(j) = line.rise(j - 1) + rise_between(line, j - 1, j, up);
    for (int j = middle - 1; j >= 1; --j) line.rise(j) = line.rise(j + 1) + rise_between(line, j + 1, j, up);
}

}  // namespace

grid_vector bound_drive(int i) { return {drive(i, along_x()), drive(i, along_y())}; }

float bound_force_x(int i) { return drive(i, along_x()) + pressure_force(i, along_x()); }
float bound_force_y(int i) { return drive(i, along_y()) + pressure_force(i, along_y()); }

// Wind on the film of a dry cell would make a slope of metres, so the level goes on past land as it is. The
// pressure's slope is that of the air, whatever the depth.
float setup_over(const grid_vector& way, int a, int b, const std::optional<grid_vector>& up) {
    if (flow.iwet(a) == 0 || flow.iwet(b) == 0) return 0.0f;
    const float ha = flow.h(a), hb = flow.h(b);
    const grid_vector drive = bound_drive(a) + bound_drive(b), tilting = up ? drive.dot(*up) * *up : drive;
    const grid_vector pressure = 1.0f / ha * pressure_force(a) + 1.0f / hb * pressure_force(b);
    return (tilting.dot(way) / (ha + hb) + 0.5f * pressure.dot(way)) * gravinv;
}

float bound_setup_dx(int c1, int c2) { return setup_over({grid.xrel(c1) - grid.xrel(c2), 0.0f}, c1, c2, {}); }
float bound_setup_dy(int c1, int c2) { return setup_over({0.0f, grid.yrel(c1) - grid.yrel(c2)}, c1, c2, {}); }

void bound_wse_setup(bnd_level& boundary) {
    bnd_level_line& line = bnd.lines[boundary.line - 1];
    find_rise(line);
    for (int j = 1; j <= boundary.ncells; ++j)
        boundary.wse_corr(j) = boundary.wse_now(j) + line.rise(boundary.line_place(j));
}

const array1<float>& imposed_level(bnd_level& boundary) {
    if (!boundary.fcorr) return boundary.wse_now;
    bound_wse_setup(boundary);
    return boundary.wse_corr;
}

}  // namespace kor
