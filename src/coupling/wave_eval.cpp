// Keeps the waves on the flow grid up to date. Two wave times enclose the flow's clock; when it passes the
// later one, a wave run or the next record of the datasets gives a new one. In between, the waves in force
// are interpolated linearly and ramped.
#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"
#include "state/wind_state.h"
#include "wave/wave.h"

namespace kor {

namespace {

// In a step the clock has moved on, but the flow has not yet.
double time_of_flow() { return timing.time_sec_dp - (timing.ntime > 0 ? timing.dt_dp : 0.0); }

// The flow's state, with the tide of the later wave time, goes to the wave model.
void hand_over_flow() {
    const std::vector<float> now = bound_levels_at_time(time_of_flow()),
                             then = bound_levels_at_time(wave_forcing.wtime_next);
    wave_forcing.tide_prev = mean_bound_level(now);
    wave_forcing.tide_next = mean_bound_level(then);
    wave_forcing.tide_rise.resize(now.size());
    std::ranges::transform(then, now, wave_forcing.tide_rise.begin(), std::minus());
    setwave();
}

float strongest_wind() {
    if (wind.wind_curve_on) return std::hypot(wind.windx_curve, wind.windy_curve);
    float strongest = 0.0f;
    for (int i = 1; wind.has_cell_wind() && i <= grid.ncells; ++i)
        strongest = std::max(strongest, std::hypot(wind.windx(i), wind.windy(i)));
    return strongest;
}

// The two models take their winds from different files. Who gives the option iprp 1 wants waves without any.
void warn_of_waves_without_wind() {
    constexpr float notable = 10.0f;  // m/s
    const bool is_wanted = wave.iprp == waves_alone && wave.iprp_is_given;
    if (is_wanted || wave.has_had_wind || exchange.lack_of_wind_told) return;
    const float of_flow = strongest_wind();
    if (of_flow < notable) return;
    exchange.lack_of_wind_told = true;
    diag_print_warning("The flow has wind, and the waves have none:" + fixed(of_flow, 6, 1) + " m/s",
                       "  They take theirs from their spectra or wind file",
                       "  If they need none, choose the wave option iprp 1");
}

// Steering times are multiples of the interval, also after a hot start between two of them.
void first_steered_run() {
    wave_forcing_state& w = wave_forcing;
    ++steer.wave_run_count;
    wave_set_up();
    steer_init();
    intpcoef_flow2wave();
    intpcoef_wave2flow();
    check_wave_grid_place();
    check_wave_grid_bed();
    roller_grid_init();
    steer_dealloc();
    w.wtime_prev = w.wtime_next = wave.spectra_skipped * double(steer.steering_interval);
    if (!hotstart.cold_start) hand_over_flow();
    wave_main();
    warn_of_waves_without_wind();
    getwave();
    diag_print_message("*** Finished KOR-Wave Run ***", " ", "*** Starting KOR-Flow Run ***");
    w.prev = w.next;
}

// The wave model runs for the end of the coming interval, on what the flow is at its beginning.
void steering_cycle() {
    wave_forcing_state& w = wave_forcing;
    diag_print_message("", "*** KOR-Flow run succesful ***");
    ++steer.wave_run_count;
    std::swap(w.prev, w.next);
    w.wtime_prev = w.wtime_next;
    w.wtime_next += steer.steering_interval;

    hand_over_flow();
    diag_print_message("*** Starting KOR-Wave run ***", "");
    wave_main();
    warn_of_waves_without_wind();
    diag_print_message("", "*** KOR-Wave run succesful ***");
    getwave();
    if (sed.calc_sedtrans) w.wave_wet_hist.fill(0.0f);
    diag_print_message("", "*** Starting KOR-Flow Run ***");
    if (w.wtime_prev > w.wtime_next)
        diag_print_error("Wave boundary input time series is wrong at: ",
                         " " + free_form(steer.wave_run_count));
}

// The share of the later waves at the present time.
float later_share() {
    const double t = timing.time_sec_dp, earlier = wave_forcing.wtime_prev, later = wave_forcing.wtime_next;
    if (t <= earlier) return 0.0f;
    if (t >= later) return 1.0f;
    return steer.temporal_wave_interp ? float((t - earlier) / (later - earlier)) : 0.0f;
}

// The same for periods and directions, which take this in place of the linear mean
float weighted_later_share(int i, float share) {
    const float earlier = (1.0f - share) * weight_of_waves(wave_forcing.prev.Whgt(i));
    const float later = share * weight_of_waves(wave_forcing.next.Whgt(i));
    return later / (earlier + later);
}

void interpolate_in_time() {
    wave_forcing_state& w = wave_forcing;
    const float share = later_share();
#pragma omp parallel
    {
        for (auto field : interpolated_fields) {
            const cell_array<float>&earlier = w.prev.*field, &later = w.next.*field;
            cell_array<float>& now = w.*field;
#pragma omp for schedule(static) nowait  // the same schedule gives a thread the same cells in every loop
            for (int i = 1; i <= grid.ncells_total; ++i)
                now(i) = (1.0f - share) * earlier(i) + share * later(i);
        }
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_total; ++i) {
            const float later = weighted_later_share(i, share);
            for (auto field :
                 {&interpolated_waves::Wper, &interpolated_waves::wunitx, &interpolated_waves::wunity})
                (w.*field)(i) = (1.0f - later) * (w.prev.*field)(i) + later * (w.next.*field)(i);
            const float length =
                std::max(std::sqrt(w.wunitx(i) * w.wunitx(i) + w.wunity(i) * w.wunity(i)), 1e-5f);
            w.wunitx(i) /= length;
            w.wunity(i) /= length;
            w.Wang(i) = std::atan2(w.wunity(i), w.wunitx(i));
        }
    }
}

// Energy and forcing grow with the ramp, heights with its root.
void apply_ramp(int ncells) {
    wave_forcing_state& w = wave_forcing;
    const float ramp = timing.ramp, root = ramp >= 1e-10f ? std::sqrt(ramp) : 0.0f;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= ncells; ++i) {
        w.Wper(i) = std::max(w.Wper(i), shortest_period);
        w.Whgt(i) *= root;
        w.wavestrx(i) *= ramp;
        w.wavestry(i) *= ramp;
        w.rol_energy(i) *= ramp;
    }
}

// A saved flow is under waves already: those of its own time, fitted to its depths.
void resume_waves() {
    wave_wetdry();  // their mass transport is no part of the current that the next wave run gets
    wave_eval();
    wave_wetdry();
}

}  // namespace

void steer_first_wave_run() {
    wave_forcing_state& w = wave_forcing;
    if (steer.steer_run_mode == run_steered)
        first_steered_run();
    else if (steer.steer_run_mode == run_wave_datasets)
        read_first_wave_records();
    else
        return;

    // Until the first step the ramp is a straight one.
    timing.time_hrs = timing.time_sec / 3600.0f;
    timing.ramp = timing.duration_ramp > 0.0f ? std::min(timing.time_hrs / timing.duration_ramp, 1.0f) : 1.0f;
    if (steer.steer_run_mode == run_steered) w.tide_prev = w.tide_next = bound_wse_at_time(w.wtime_next);

    static_cast<interpolated_waves&>(w) = timing.time_sec_dp > w.wtime_next ? w.next : w.prev;
    apply_ramp(grid.ncells_total);
    for (float& dissipation : w.wdiss) dissipation *= timing.ramp;
    if (!hotstart.cold_start) resume_waves();
}

void wave_eval() {
    const bool steered = steer.steer_run_mode == run_steered;
    if (steered && timing.time_sec_dp > wave_forcing.wtime_next) steering_cycle();
    if (steer.steer_run_mode == run_wave_datasets) read_due_wave_records();
    interpolate_in_time();
    if (steered && roller.calc_roller) steer_scal_wave2flow(roller.roller_energy, wave_forcing.rol_energy);
    apply_ramp(grid.ncells);
}

}  // namespace kor
