// Whether water was lost or made: the volume balance of the whole model, and the residual of every cell.
// At the end of a step the residuals of each body of water are brought to a sum of zero.
//
// Volumes that leave the model count as positive, evaporation as negative.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/grid_def.h"
#include "state/wind_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

// The volume that cell i gained in the step, as the time scheme sees it, m3
double volume_change(int i) {
    const time_state& t = timing;
    const double h = flow.h(i), h1 = flow.h1(i);
    const double rise =
        t.temporal_scheme == scheme_two_level ? h - h1 : t.tl_c1 * h - t.tl_c2 * h1 + t.tl_c3 * flow.h2(i);
    return rise * grid.areap(i);
}

double outflow(int i) {
    double sum = 0.0;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) sum += flow.flux(k, i);
    return sum * timing.dt;
}

// m of water in the step for a rate in m/h
double height_in_step(float rate) {
    return wind.rainevap_on ? double(rate) * timing.ramp * timing.dt / 3600.0 : 0.0;
}

std::string balance_line(const char* label, double dv, double out, double evap, double rain) {
    const auto volume = [](double value) { return scientific(value, 10, 3); };
    return std::string(label) + " " + volume(dv) + "  " + volume(out) + "  " + volume(evap) + "    " +
           volume(rain) + "  " + volume(dv + out - rain - evap);
}

}  // namespace

void flow_volres(cell_array<float>& res) {
    const double rain = height_in_step(wind.rain_rate) - height_in_step(wind.evap_rate);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        res(i) = float(volume_change(i) + outflow(i) - rain * grid.areap(i));
    for (const culvert_flow& culvert : struct_culvert_flows()) {
        res(culvert.from) += culvert.discharge * timing.dt;
        res(culvert.to) -= culvert.discharge * timing.dt;
    }
}

namespace {

struct body_balance {
    double excess = 0.0;  // m3
    double answer = 0.0;  // what a pressure correction of 1 m2/s2 adds to it, m3

    float correction() const { return answer > 0.0 ? float(-excess / answer) : 0.0f; }
};
std::vector<body_balance> bodies;  // kept between steps; entry 0 stands for the dry cells

bool holds_water(int i) { return flow.iwet(i) != 0 && flow.h(i) > flow.min_depth; }

// The three-level scheme counts a part of a cell's last fall in the step after it, even if the cell is dry by
// then. That part goes to the body that the cell has left, which may lie some cells away.
void add_last_falls() {
    static cell_array<int> body;
    if (body.extent() != grid.ncells_total) body.alloc(grid.ncells_total);
    std::copy(flow.water_body.begin(), flow.water_body.end(), body.begin());
    for (bool found = true; found;) {
        found = false;
        for (int i = 1; i <= grid.ncells; ++i) {
            if (body(i) != 0 || flow.iwet1(i) == 0) continue;
            for (int k = 1; k <= grid.ncface(i) && body(i) == 0; ++k) body(i) = body(grid.cell2cell(k, i));
            if (body(i) == 0) continue;
            bodies[body(i)].excess += volume_change(i);
            found = true;
        }
    }
}

// Calls f(face, a) for the faces with a given level behind them; a is the outflow per pressure correction.
template <class F>
void for_each_level_face(F f) {
    for_each_level_boundary([&](int, const bnd_level& boundary) {
        for_each_face(boundary, [&](int, int i, int k, int dummy) {
            const int b = grid.cell_from_cell(k, i);
            f(flow_face{i, k, dummy, b}, flow.acoef(b, dummy));
        });
    });
}

void sum_up_bodies() {
    bodies.reserve(std::size_t(grid.ncells) + 1);
    bodies.assign(std::size_t(flow.water_bodies) + 1, {});
    cell_array<float>& residual = flow.su;
    flow_volres(residual);
    const double rise_per_correction = double(new_level_weight()) * gravinv;
    for (int i = 1; i <= grid.ncells; ++i) {
        body_balance& body = bodies[flow.water_body(i)];
        body.excess += residual(i);
        if (holds_water(i)) body.answer += rise_per_correction * grid.areap(i);
    }
    if (timing.temporal_scheme != scheme_two_level) add_last_falls();
    for_each_level_face(
        [](const flow_face& f, float a) { bodies[flow.water_body(f.i)].answer += double(a) * timing.dt; });
}

// Returns whether a cell has run out of water, and so has given less than its share.
bool correct_bodies() {
    for_each_level_face([](const flow_face& f, float a) {
        f.set_flux(flow.flux(f.k, f.i) + a * bodies[flow.water_body(f.i)].correction());
    });
    bool ran_out = false;
#pragma omp parallel for schedule(static) reduction(|| : ran_out)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!holds_water(i)) continue;
        flow.p(i) = std::max(flow.p(i) + bodies[flow.water_body(i)].correction(), gravity * grid.zb(i));
        flow.h(i) = depth_from_level(i);
        ran_out = ran_out || !holds_water(i);
    }
    return ran_out;
}

}  // namespace

void close_volume_balance() {
    do {
        sum_up_bodies();
    } while (correct_bodies());
    copy_levels_to_dummy_cells();
}

void flow_vol_balance() {
    double dv = 0.0, net = 0.0, area = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) {
        dv += volume_change(i);
        net += outflow(i);
        area += grid.areap(i);
    }
    double bnd_out = 0.0;
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for (int j = 1; j <= string.ncells; ++j)
            bnd_out += double(flow.flux(string.faces(j), string.cells(j))) * timing.dt;
    const double rain = area * height_in_step(wind.rain_rate);
    const double evap = 0.0 - area * height_in_step(wind.evap_rate);

    flow_state& f = flow;
    f.wb_dv += dv;
    f.wb_qnet += net;
    f.wb_qbnd += bnd_out;
    f.wb_rain += rain;
    f.wb_evap += evap;
    f.wb_dvmax = std::max(f.wb_dvmax, std::abs(f.wb_dv));

    const double turnover = std::abs(dv) + std::abs(bnd_out) + rain - evap;
    const double error = 100.0 * (dv + bnd_out - rain - evap) / std::max(turnover, 1e-10);
    const double error_sum =
        100.0 * (f.wb_dv + f.wb_qbnd - f.wb_rain - f.wb_evap) / std::max(f.wb_dvmax, 1e-10);
    diag_print_message(" ", balance_line(" Current   ", dv, bnd_out, evap, rain),
                       balance_line(" Current   ", dv, net, evap, rain),
                       balance_line(" Cumulative", f.wb_dv, f.wb_qbnd, f.wb_evap, f.wb_rain),
                       balance_line(" Cumulative", f.wb_dv, f.wb_qnet, f.wb_evap, f.wb_rain),
                       " Current Water Percent Mass Error:  " + scientific(error, 10, 3),
                       " Cumulative Water Percent Mass Error:  " + scientific(error_sum, 10, 3));
}

}  // namespace kor
