// The sediment at open boundaries: the capacity of the ghost cells, from which the step takes the
// concentration of the water that flows in.
#include <algorithm>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "sediment/bed/bed.h"
#include "state/flow_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

constexpr float least_discharge = 1e-6f;  // m2/s

// Linear in time; the first and the last value hold beyond the series.
float present_value(sed_bnd& series, int column) {
    const float t = timing.time_hrs;
    int& n = series.itime;
    while (n < series.ntimes && series.times(n + 1) <= t) ++n;
    if (n == 0 || n == series.ntimes) return series.rates(std::max(n, 1), column);
    const float w = (t - series.times(n)) / (series.times(n + 1) - series.times(n));
    return (1.0f - w) * series.rates(n, column) + w * series.rates(n + 1, column);
}

// A wet face through which water enters, m3/s and m
struct inflow_face {
    int i, ghost;
    double discharge, width;
};

// Those of a string that is given its load; water all but at rest brings nothing. At all other faces the
// ghost cells take what leaves.
template <class Faces>
std::vector<inflow_face> find_inflow(const Faces& string) {
    std::vector<inflow_face> inflow;
    for_each_face(string, [&](int, int i, int face, int ghost) {
        if (flow.iwet(i) == 0) return;
        const float flux = flow.flux(face, i), width = grid.ds(face, i);
        for (int k = 1; k <= sed.nsed; ++k) {
            sed.Ctkstar(ghost, k) = flux < 0.0f ? 0.0f : sed.Ctkstar(i, k);
            sed.CtstarP(ghost, k) = flux < 0.0f ? 0.0f : sed.CtstarP(i, k);
        }
        if (-flux > least_discharge * width) inflow.push_back({i, ghost, -flux, width});
    });
    return inflow;
}

// What enters with a concentration of so much at each face, kg/s
template <class F>
double load_entering(const std::vector<inflow_face>& inflow, F concentration) {
    double load = 0.0;
    for (const inflow_face& face : inflow) load += face.discharge * concentration(face);
    return load;
}

// A total load has the composition of what the entering water can carry; of the bed, while that is nothing.
// If it always had that of the bed, the river would leave the coarse sand behind, until this is all of the
// bed and so of the load.
std::vector<double> class_shares(const std::vector<inflow_face>& inflow) {
    std::vector<double> shares(std::size_t(sed.nsed));
    const auto mix_by = [&](auto concentration) {
        double sum = 0.0;
        for (int k = 1; k <= sed.nsed; ++k)
            sum += shares[k - 1] =
                load_entering(inflow, [=](const inflow_face& face) { return concentration(face.i, k); });
        for (double& share : shares) share = sum > 0.0 ? share / sum : 0.0;
        return sum > 0.0;
    };
    if (!mix_by([](int i, int k) { return double(sed.pbk(i, k, 1)) * sed.CtstarP(i, k); }))
        mix_by([](int i, int k) { return sed.pbk(i, k, 1); });
    return shares;
}

// Fills a row of sedbnd_rate; returns the specified total, kg/s.
float evaluate_series(sed_bnd& series, const std::vector<inflow_face>& inflow, int row) {
    const float factor = timing.ramp * sed.sed_inflow_loading_factor;
    if (series.kind == series_total) {
        const float total = factor * present_value(series, 1);
        const std::vector<double> shares = class_shares(inflow);
        for (int k = 1; k <= sed.nsed; ++k) sed.sedbnd_rate(row, k) = float(total * shares[k - 1]);
        return total;
    }
    float total = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) total += sed.sedbnd_rate(row, k) = factor * present_value(series, k);
    return total;
}

// Shares the load of a class, kg/s, by what the entering water can carry of it; evenly along the faces, while
// that is nothing. If always evenly, a cell that lies deeper, and so draws more water, would get too little
// sand and dig itself in. Returns what enters.
double distribute_class(const std::vector<inflow_face>& inflow, int k, float load) {
    const auto capacity = [k](const inflow_face& face) { return sed.CtstarP(face.i, k); };
    const auto even = [](const inflow_face& face) { return face.width / face.discharge; };
    const double by_capacity = load_entering(inflow, capacity), width = load_entering(inflow, even);
    for (const inflow_face& face : inflow) {
        const double share = by_capacity > 0.0 ? capacity(face) / by_capacity : even(face) / width;
        sed.Ctkstar(face.ghost, k) = float(load * share);
        sed.CtstarP(face.ghost, k) =
            sed.Ctkstar(face.ghost, k) / std::max(sed.pbk(face.i, k, 1), least_fraction);
    }
    return load_entering(inflow, [k](const inflow_face& face) { return sed.Ctkstar(face.ghost, k); });
}

// The load of a string for which only a rate for each metre is given.
void bring_given_rate(const bnd_cellstring_rec& boundary) {
    const std::vector<inflow_face> inflow = find_inflow(boundary);
    double width = 0.0;
    for (const inflow_face& face : inflow) width += face.width;
    const double load = width * sed.sed_inflow_transport_rate / sed.sed_density;
    const std::vector<double> shares = class_shares(inflow);
    for (int k = 1; k <= sed.nsed; ++k) distribute_class(inflow, k, float(load * shares[k - 1]));
}

void bring_capacity(const bnd_cellstring_rec& boundary) {
    for_each_face(boundary, [](int, int i, int face, int ghost) {
        if (!(flow.flux(face, i) < 0.0f)) return;
        for (int k = 1; k <= sed.nsed; ++k)
            sed.CtstarP(ghost, k) = sed.sed_inflow_loading_factor * sed.CtstarP(i, k);
    });
}

void report_rate(const std::string& which, float rate) {
    diag_print_message(" " + which + " Total Inflow Sediment Transport Rate: " + free_form(rate) + " kg/sec");
}

}  // namespace

void sed_inflow_rate() {
    for (const bnd_cellstring_rec& boundary : bnd.cellstrings)
        sed.sed_inflow_bc == inflow_capacity ? bring_capacity(boundary) : bring_given_rate(boundary);
    int row = 0;
    for (sed_bnd& series : sed.sedflux_bnd) {
        ++row;
        const std::vector<inflow_face> inflow = find_inflow(series);
        report_rate("Specified", evaluate_series(series, inflow, row));
        double delivered = 0.0;
        for (int k = 1; k <= sed.nsed; ++k) delivered += distribute_class(inflow, k, sed.sedbnd_rate(row, k));
        report_rate("Calculated", float(delivered));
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
