// The sediment at open boundaries: the capacity of the ghost cells, from which the step takes the
// concentration of the water that flows in.
#include <algorithm>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "sediment/bed/bed.h"
#include "state/flow_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// The concentration with which the water that enters through a face brings a load, kg/s for each metre of the
// face. Water all but at rest brings none.
float concentration_bringing(float load, int face, int i) {
    constexpr float least_discharge = 1e-6f;  // m2/s
    const float discharge = -flow.flux(face, i) / grid.ds(face, i);
    return discharge > least_discharge ? load / discharge : 0.0f;
}

void apply_inflow_condition(int, int i, int face, int ghost) {
    if (!(flow.flux(face, i) < 0.0f)) return;
    for (int k = 1; k <= sed.nsed; ++k)
        sed.CtstarP(ghost, k) =
            sed.sed_inflow_bc == inflow_capacity
                ? sed.sed_inflow_loading_factor * sed.CtstarP(i, k)
                : concentration_bringing(sed.sed_inflow_transport_rate, face, i) / sed.sed_density;
}

// Linear in time; the first and the last value hold beyond the series.
float present_value(sed_bnd& series, int column) {
    const float t = timing.time_hrs;
    int& n = series.itime;
    while (n < series.ntimes && series.times(n + 1) <= t) ++n;
    if (n == 0 || n == series.ntimes) return series.rates(std::max(n, 1), column);
    const float w = (t - series.times(n)) / (series.times(n + 1) - series.times(n));
    return (1.0f - w) * series.rates(n, column) + w * series.rates(n + 1, column);
}

// The mean of the bed along the boundary; the ghost cells take the fractions of their cells.
float share_of_class(const sed_bnd& series, int k) {
    if (sed.single_grain_size) return 1.0f;
    double sum = 0.0;
    for_each_face(series, [&](int, int i, int, int ghost) { sum += sed.pbk(ghost, k, 1) = sed.pbk1(i, k); });
    return float(sum / series.ncells);
}

// Fills a row of sedbnd_rate; returns the specified total, kg/s.
float evaluate_series(sed_bnd& series, int row) {
    const float factor = timing.ramp * sed.sed_inflow_loading_factor;
    if (series.kind == series_total) {
        const float total = factor * present_value(series, 1);
        for (int k = 1; k <= sed.nsed; ++k) sed.sedbnd_rate(row, k) = total * share_of_class(series, k);
        return total;
    }
    float total = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) total += sed.sedbnd_rate(row, k) = factor * present_value(series, k);
    return total;
}

// Spreads the rates evenly along the wet faces with inflow; returns what they deliver, kg/s.
float distribute_series(const sed_bnd& series, int row) {
    float width = 0.0f, delivered = 0.0f;
    for_each_face(series, [&](int, int i, int face, int) {
        if (flow.iwet(i) != 0 && flow.flux(face, i) < 0.0f) width += grid.ds(face, i);
    });
    for_each_face(series, [&](int, int i, int face, int ghost) {
        if (flow.iwet(i) == 0) return;
        for (int k = 1; k <= sed.nsed; ++k) {
            if (flow.flux(face, i) < 0.0f) {
                const float C = sed.Ctkstar(ghost, k) =
                    concentration_bringing(sed.sedbnd_rate(row, k) / width, face, i);
                sed.CtstarP(ghost, k) = C / std::max(sed.pbk(i, k, 1), least_fraction);
                delivered -= flow.flux(face, i) * C;
            } else {
                sed.Ctkstar(ghost, k) = sed.Ctkstar(i, k);
                sed.CtstarP(ghost, k) = sed.CtstarP(i, k);
            }
        }
    });
    return delivered;
}

void report_rate(const std::string& which, float rate) {
    diag_print_message(" " + which + " Total Inflow Sediment Transport Rate: " + free_form(rate) + " kg/sec");
}

}  // namespace

void sed_inflow_rate() {
    for (const bnd_cellstring_rec& boundary : bnd.cellstrings)
        for_each_face(boundary, apply_inflow_condition);
    int row = 0;
    for (sed_bnd& series : sed.sedflux_bnd) {
        ++row;
        report_rate("Specified", evaluate_series(series, row));
        report_rate("Calculated", distribute_series(series, row));
    }
}

void sed_bnd_ghost() {
    for (const bnd_cellstring_rec& boundary : bnd.cellstrings)
        for_each_face(boundary, [](int, int i, int, int ghost) {
            grid.zb(ghost) = grid.zb(i);
            sed.dzb(ghost) = sed.dzb(i);
        });
}

}  // namespace kor
