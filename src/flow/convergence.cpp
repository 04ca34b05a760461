// Decides after every outer iteration of a flow step how it goes on. The result is solver.solver_status.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"

namespace kor {

namespace {

float residual_at_last_check[6];  // by equation

// Why a step ends; debug mode prints these numbers.
enum decision {
    residuals_grew = 2,
    residuals_never_fell = 4,
    residuals_small = 5,
    residuals_too_large = 8,
    residuals_fall_no_more = 9,
    residuals_hardly_fell = 12,
    residuals_above_target = 13,
};

// A decision with the values that debug mode shows for it.
template <class... Values>
int decide(int status, decision reason, Values... values) {
    if (run.debug_mode) {
        std::string line = integer(reason, 3) + " " + integer(timing.flow_iter, 5);
        ((line += "   " + scientific(values, 12, 5)), ...);
        diag_print_message(line);
    }
    return status;
}

// A step that can still be halved as a poor one must not leave a level that is far off: that loses water. In
// the shortest ones water that spreads over dry land may never do better.
constexpr int most_halvings_of_poor_steps = 4;

int test_convergence() {
    const time_state& t = timing;
    const int iter = t.flow_iter, last = solver.outer_maxit;
    const float *res = solver.resid, *previous = residual_at_last_check;
    float* const first = solver.rms_res0;
    const float pres = res[eq_pressure], vel = std::max(res[eq_u], res[eq_v]), worst = std::max(pres, vel);
    const int poor = t.variable_timestep ? status_reduce_next_step : status_divergent;

    for (int ieq = eq_pressure; ieq <= eq_v; ++ieq)
        if (!std::isfinite(res[ieq])) return status_divergent;
    if (iter <= 2) {
        for (int ieq = eq_pressure; ieq <= eq_v; ++ieq) first[ieq] = std::max(res[ieq], 1e-15f);
        std::copy_n(first, 6, residual_at_last_check);
    }
    if (worst > 5.0f) return status_divergent;
    if (iter <= 5) return status_iterate;
    if (run.debug_mode) {
        const step_statistics& s = step_stat;
        if (worst > 0.1f || std::abs(s.stat_u.value) > t.velocity_max ||
            std::abs(s.stat_v.value) > t.velocity_max || std::abs(s.stat_p.value) > t.water_level_max)
            return status_divergent;
    }

    const float pres_ratio = pres / first[eq_pressure];
    const float vel_ratio = std::max(res[eq_u] / first[eq_u], res[eq_v] / first[eq_v]);
    // The rounding of the levels does not count.
    const auto level_is_above = [pres](float limit) { return pres > limit && pres > level_rounding(); };
    const auto has_not_fallen = [&](float factor) {
        return pres_ratio >= factor * t.pres_ratio_max || vel_ratio >= factor * t.vel_ratio_max;
    };
    if (has_not_fallen(10.0f) && level_is_above(t.pres_target_res))
        return decide(status_divergent, residuals_grew, pres_ratio, vel_ratio, pres);
    if (iter == last) {
        if (has_not_fallen(1.0f) && level_is_above(t.pres_max_res))
            return decide(status_divergent, residuals_never_fell, pres_ratio, vel_ratio, pres);
        if (t.halving_count < most_halvings_of_poor_steps && level_is_above(t.pres_max_res))
            return decide(status_divergent, residuals_too_large, pres, vel);
        if (has_not_fallen(0.2f) && level_is_above(t.pres_target_res))
            return decide(poor, residuals_hardly_fell, pres_ratio, vel_ratio, pres);
    }
    if (pres <= t.pres_min_res && vel <= t.vel_min_res)
        return decide(status_converged, residuals_small, pres, vel);
    if (iter == last) {
        if (level_is_above(t.pres_max_res) || vel > t.vel_max_res)
            return decide(status_divergent, residuals_too_large, pres, vel);
        if (level_is_above(t.pres_target_res) || vel > t.vel_target_res)
            return decide(poor, residuals_above_target, pres_ratio, vel_ratio, pres, vel);
    }

    // In the second half of the iterations every other one looks whether the residuals still fall. A large
    // grid may take many, but in a calm sea it needs no more of them than a small one.
    constexpr int latest_start = 15;
    if (iter <= std::min(last / 2, latest_start) || iter % 2 == 1) return status_iterate;
    const float pres_drop = previous[eq_pressure] - pres;
    const float vel_drop = std::max(previous[eq_u], previous[eq_v]) - vel;
    if (pres_drop < 0.0f || vel_drop < 0.0f) return status_iterate;
    if (pres_drop <= t.pres_min_res && vel_drop <= t.vel_min_res)
        return decide(status_converged, residuals_fall_no_more, pres_drop, vel_drop, pres, vel);
    std::copy_n(res, 6, residual_at_last_check);
    return status_iterate;
}

}  // namespace

float level_rounding() {
    float highest = 0.0f;
#pragma omp parallel for schedule(static) reduction(max : highest)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet1(i) != 0) highest = std::max(highest, std::abs(flow.p1(i)));
    return 0.5f * std::numeric_limits<float>::epsilon() * highest;
}

void flow_conv_check() { solver.solver_status = test_convergence(); }

}  // namespace kor
