// Whether water was lost or made: the volume balance of the whole model, and the residual of every cell.
//
// Volumes that leave the model count as positive, evaporation as negative.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/boundary_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"
#include "state/wind_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

struct earlier_depths {
    double h1, h2;
};

// Over the bed of this step: where sand has come or gone the depth has changed, but no water has moved. The
// level of a dry cell goes with its bed.
earlier_depths depths_before(int i) {
    const bool three_levels = timing.temporal_scheme != scheme_two_level;
    if (!sed.calc_sedtrans || flow.iwet(i) + flow.iwet1(i) == 0)
        return {flow.h1(i), three_levels ? flow.h2(i) : 0.0f};
    const float bed = sed.zb1(i);
    return {std::max(flow.p1(i) * gravinv - bed, flow.min_depth),
            three_levels ? flow.p2(i) * gravinv - bed : 0.0f};
}

// The volume that cell i gained in the step, as the time scheme sees it, m3
double volume_change(int i) {
    const time_state& t = timing;
    const double h = flow.h(i);
    const auto [h1, h2] = depths_before(i);
    const double rise =
        t.temporal_scheme == scheme_two_level ? h - h1 : t.tl_c1 * h - t.tl_c2 * h1 + t.tl_c3 * h2;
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
        res(i) = float(volume_change(i) + outflow(i) - (gets_rain(i) ? rain * grid.areap(i) : 0.0));
    for (const culvert_flow& culvert : struct_culvert_flows()) {
        res(culvert.from) += culvert.discharge * timing.dt;
        res(culvert.to) -= culvert.discharge * timing.dt;
    }
}

void flow_vol_balance() {
    double dv = 0.0, net = 0.0, area = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) {
        dv += volume_change(i);
        net += outflow(i);
        if (gets_rain(i)) area += grid.areap(i);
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
