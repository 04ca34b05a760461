// Assembles the finite-volume equations of the two velocity components:
//     (sum of acoef(k, i) - sp(i)) u(i) = sum of acoef(k, i) u(neighbour) + su(i),
// the same for v with sv. Both share the neighbour coefficients and the sink. Terms are integrated over the
// cell: velocity times depth times area over time, m4/s2.
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"

namespace kor {

void flow_srcsnk_static() {
    const float per_dt = 1.0f / timing.dt, per_g_dt = 1.0f / (gravity * timing.dt);
    const bool two_level = timing.temporal_scheme == scheme_two_level;
    const float c2 = timing.tl_c2, c3 = timing.tl_c3;
    const bool waves = steer.steer_run_mode > run_flow;
    // Of a wind curve and a wind field the curve counts. Lagrangian wind changes with the iterations.
    const bool curve = !wind.wind_lagrangian && wind.wind_curve_on;
    const bool field = !wind.wind_lagrangian && !wind.wind_curve_on && wind.has_cell_wind();

#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float area = grid.areap(i);
        // What the previous levels hold, as the time scheme weighs them
        float depth = flow.h1(i), level = flow.p1(i);
        float qx = flow.u1(i) * flow.h1(i), qy = flow.v1(i) * flow.h1(i);
        if (!two_level) {
            depth = c2 * depth - c3 * flow.h2(i);
            level = c2 * level - c3 * flow.p2(i);
            qx = c2 * qx - c3 * flow.u2(i) * flow.h2(i);
            qy = c2 * qy - c3 * flow.v2(i) * flow.h2(i);
        }
        float stress_x = 0.0f, stress_y = 0.0f;
        if (waves) {
            stress_x += wave_forcing.wavestrx(i);
            stress_y += wave_forcing.wavestry(i);
        }
        if (curve) {
            stress_x += wind.windstrx_curve;
            stress_y += wind.windstry_curve;
        } else if (field) {
            stress_x += wind.windstrx(i);
            stress_y += wind.windstry(i);
        }
        flow.su_st(i) = (qx * per_dt + stress_x) * area;
        flow.sv_st(i) = (qy * per_dt + stress_y) * area;
        flow.sp_st(i) = -depth * area * per_dt;
        flow.sup_st(i) = level;
        flow.spp_st(i) = -area * per_g_dt;
    }
}

void coeffsourcesink_uv(advection_function advection) {
    const bool lagrangian_curve = wind.wind_lagrangian && wind.wind_curve_on;
    const bool lagrangian_field = wind.wind_lagrangian && !wind.wind_curve_on && wind.has_cell_wind();
    const bool wave_flux = steer.steer_run_mode > run_flow && flow.wave_mass_flux;
    const bool pressure = wind.pres_field_on;
    const float per_density = 1.0f / flow.water_density;

    with_advection_function(advection, [&](auto A) {
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            const float area = grid.areap(i), volume = flow.h(i) * area, f = flow.fcor(i);
            const float friction = fric.bslopef(i) * fric.cfrict(i) * fric.uelwc(i) * area;
            float su = (f * flow.v(i) - flow.dpx(i)) * volume + flow.su_st(i);
            float sv = (-f * flow.u(i) - flow.dpy(i)) * volume + flow.sv_st(i);
            float sp = flow.sp_st(i) - friction;

            if (lagrangian_curve || lagrangian_field) {  // windcoef (wind + us - u)
                const float c = wind.windcoef(i);
                su += (flow.us(i) + (lagrangian_curve ? wind.windx_curve : wind.windx(i))) * c;
                sv += (flow.vs(i) + (lagrangian_curve ? wind.windy_curve : wind.windy(i))) * c;
                sp -= c;
            }
            if (wave_flux) {  // friction acts on u - us
                su += flow.us(i) * friction;
                sv += flow.vs(i) * friction;
            }
            if (pressure) {
                su -= wind.atm_dpx(i) * volume * per_density;
                sv -= wind.atm_dpy(i) * volume * per_density;
            }
            fric.cfricterm(i) = friction;
            flow.su(i) = su;
            flow.sv(i) = sv;
            flow.sp(i) = sp;

            for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
                const float diffusion = flow.visk(k, i) * flow.hk(k, i) * grid.dsxy(k, i);
                flow.acoef(k, i) = A(diffusion, flow.flux(k, i));
            }
        }
    });
}

}  // namespace kor
