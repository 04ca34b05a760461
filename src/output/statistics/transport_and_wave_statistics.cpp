// The statistics of sediment transport, salinity and waves.
#include "output/due_times.h"
#include "output/output.h"
#include "output/statistics/statistics.h"
#include "state/flow_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

void sample_sediment() {
    stat_state& s = statistics;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float qx = sed.sed_qtx(i), qy = sed.sed_qty(i);
        keep_extreme(s.sed_max_x(i), qx);
        keep_extreme(s.sed_max_y(i), qy);
        s.sed_net_x(i) += qx;
        s.sed_net_y(i) += qy;
        s.sed_gross(i) += std::sqrt(qx * qx + qy * qy);
        s.conc_res_avg(i) += sed.conc_res(i);
    }
}

// Each sample stands for the time since the one before. One at the very start of the window adds no time.
void finish_sediment() {
    stat_state& s = statistics;
    const stat_group& window = s.sediment;
    const bool sampled_at_start =
        window.first_sample <= window.start + clock_tolerance() && !window.shortened;
    const float share = 1.0f / float(std::max(window.count - int(sampled_at_start), 1));
    for (cell_array<float>* sum : {&s.sed_net_x, &s.sed_net_y, &s.sed_gross})
        for (float& value : *sum) value *= share;
    divide_by_count(window, {&s.conc_res_avg});
    s.sed_max_mag = magnitude(s.sed_max_x, s.sed_max_y).values();
    s.sed_net_mag = magnitude(s.sed_net_x, s.sed_net_y).values();
}

void sample_salinity() {
    for (int i = 1; i <= grid.ncells; ++i) {
        statistics.sal_avg(i) += salinity.sal(i);
        statistics.sal_res_avg(i) += salinity.sal_res(i);
    }
}

void sample_waves() {
    stat_state& s = statistics;
    const wave_forcing_state& w = wave_forcing;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        keep_max(s.wave_height_max(i), w.Whgt(i));
        keep_max(s.wave_breaking_max(i), w.wdiss(i));
        if (const float h = flow.h(i); h > 0.0f)
            keep_max(s.ursell_max(i), w.Wlen(i) * w.Wlen(i) * w.Whgt(i) / (h * h * h));
    }
}

}  // namespace

void sed_stat_alloc() {
    stat_state& s = statistics;
    alloc_cells({&s.sed_max_x, &s.sed_max_y, &s.sed_max_mag, &s.sed_net_x, &s.sed_net_y, &s.sed_net_mag,
                 &s.sed_gross, &s.conc_res_avg});
}

void sed_stat() {
    stat_state& s = statistics;
    if (!gather(s.sediment, sample_sediment)) return;

    finish_sediment();
    const dataset_table results = {
        {always, "Sed_Transp_Max", "kg/m/s", all_cells, {s.sed_max_x, s.sed_max_y}},
        {always, "Sed_Transp_Max_Mag", "kg/m/s", all_cells, {s.sed_max_mag}},
        {always, "Sed_Transp_Net", "kg/m/s", all_cells, {s.sed_net_x, s.sed_net_y}},
        {always, "Sed_Transp_Net_Mag", "kg/m/s", all_cells, {s.sed_net_mag}},
        {always, "Sed_Transp_Gross_Mag", "kg/m/s", all_cells, {s.sed_gross}},
        {always, "Conc_Norm_Res", "none", all_cells, {s.conc_res_avg}},
    };
    write_constants(s.sediment, {{always, "Ones", "none", all_cells, {uniform(1.0f)}}});
    write_results(s.sediment, results);
}

void sal_stat_alloc() { alloc_cells({&statistics.sal_avg, &statistics.sal_res_avg}); }

void sal_stat() {
    stat_state& s = statistics;
    if (!gather(s.salinity, sample_salinity)) return;

    divide_by_count(s.salinity, {&s.sal_avg, &s.sal_res_avg});
    const dataset_table results = {
        {always, "Salinity_Avg", "none", all_cells, {s.sal_avg}},
        {always, "Salinity_Norm_Res", "none", all_cells, {s.sal_res_avg}},
    };
    write_results(s.salinity, results);
}

void wave_stat_alloc() {
    alloc_cells({&statistics.wave_height_max, &statistics.ursell_max, &statistics.wave_breaking_max});
}

void wave_stat() {
    stat_state& s = statistics;
    if (!gather(s.wave, sample_waves)) return;

    const dataset_table results = {
        {always, "Wave_Height_Max", "none", all_cells, {s.wave_height_max}},
        {always, "Wave_Breaking_Max", "none", all_cells, {s.wave_breaking_max}},
        {always, "Ursell_Max", "none", all_cells, {s.ursell_max}},
    };
    write_results(s.wave, results);
}

}  // namespace kor
