// The surface roller (Stive and de Vriend 1994). Its energy E travels with the waves at the shallow-water
// celerity c and with the current, is fed by their breaking and decays in proportion to itself:
//     d(cx E)/dx + d(cy E)/dy = roller_eff_coef Dw - roller_diss_coef g E / c.
// Sweeps in pseudo-time find the steady state on the wave grid; the roller's momentum flux then delays the
// waves' force on the water.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "coupling/exchange.h"
#include "state/flow_state.h"
#include "state/steer_state.h"

namespace kor {

namespace {

constexpr int least_sweeps = 20, most_sweeps = 1000, sweeps_between_reports = 50;
constexpr int widest_stencil = 2;  // cells to either side

// ---- Transport along one axis

// A row or column of the wave grid, with cells 1..n. velocity(k) and energy(k) give the values of its cell k.
template <class Velocity, class Energy>
struct grid_line {
    int n;
    const array1<float>&span, &spacing;
    Velocity velocity;
    Energy energy;

    float flux(int k) const { return velocity(k) * energy(k); }
    float backward(int k) const { return k > 1 ? (flux(k) - flux(k - 1)) / spacing(k) : 0.0f; }
    float forward(int k) const { return k < n ? (flux(k + 1) - flux(k)) / spacing(k + 1) : 0.0f; }

    float upwind1(int k) const {
        if (velocity(k) > 0.0f) return backward(k);
        return velocity(k) < 0.0f ? forward(k) : 0.0f;
    }
    float upwind2(int k) const {
        if (velocity(k) > 0.0f)
            return k < 3 ? backward(k)
                         : (3.0f * flux(k) - 4.0f * flux(k - 1) + flux(k - 2)) / (2.0f * spacing(k));
        return k > n - 2 ? forward(k)
                         : (4.0f * flux(k + 1) - 3.0f * flux(k) - flux(k + 2)) / (2.0f * spacing(k));
    }
    float lax_wendroff(int k, float dt) const {
        if (k == 1 || k == n) return upwind1(k);
        const float curvature =
            velocity(k + 1) * flux(k + 1) - 2.0f * velocity(k) * flux(k) + velocity(k - 1) * flux(k - 1);
        return (flux(k + 1) - flux(k - 1)) / span(k) - 0.5f * dt * curvature / (spacing(k + 1) * spacing(k));
    }
    // The derivative of the flux at cell k
    float transport(int scheme, int k, float dt) const {
        return scheme == roller_upwind1 ? upwind1(k)
               : scheme == roller_lax   ? lax_wendroff(k, dt)
                                        : upwind2(k);
    }
};
template <class Velocity, class Energy>
grid_line(int, const array1<float>&, const array1<float>&, Velocity, Energy) -> grid_line<Velocity, Energy>;

// ---- The iteration

bool has_waves(int i, int j) { return wavegrid_has_water(i, j) && exchange.wg_hgt(i, j) > 1e-6f; }

// No sweep visits a cell that has fallen dry, so its old roller would go on pushing the water beside it.
void drop_roller_without_waves() {
    for_each_wave_cell([](int i, int j) {
        if (!has_waves(i, j)) roller.roller_energy(i, j) = roller.roller_diss(i, j) = 0.0f;
    });
}

class energy_balance {
  public:
    energy_balance() {
        const exchange_state& x = exchange;
        for_each_wave_cell([&](int i, int j) {
            c_(i, j) = std::sqrt(gravity * std::max(x.wg_depth(i, j), flow.drying_depth));
            cx_(i, j) = c_(i, j) * x.wg_unitx(i, j) + x.wg_u(i, j);
            cy_(i, j) = c_(i, j) * x.wg_unity(i, j) + x.wg_v(i, j);
        });
        float crossing = 1e20f;  // the shortest time in which the roller passes a cell
        for (int j = 1; j <= x.WNJ; ++j)
            for (int i = 1; i <= x.WNI; ++i)
                crossing = std::min(crossing, std::min(x.wdxp(i), x.wdyp(j)) / std::max(c_(i, j), 0.1f));
        dt_ = 0.5f * crossing;

        for (int j = 1; j <= x.WNJ; ++j)
            for (int i = 1; i < first_column_; ++i)
                if (x.wg_diss(i, j) != 0.0f || roller.roller_energy(i, j) != 0.0f ||
                    roller.roller_diss(i, j) != 0.0f)
                    first_column_ = i;
    }

    // One step, in place, over all cells with waves; returns the root mean square of the changes. A cell sees
    // the new energy of those before it in its row and its column, whether rows or columns go first. The
    // decay is implicit: on wide cells a step is many times as long as the roller lives.
    float sweep() {
        const exchange_state& x = exchange;
        array2<float>& E = roller.roller_energy;
        const int scheme = roller.roller_advection;
        double sum = 0.0;
        for (int j = 1; j <= x.WNJ; ++j) {
            const grid_line row{x.WNI, x.wdxc, x.wdxp, [&](int k) { return cx_(k, j); },
                                [&](int k) { return E(k, j); }};
            for (int i = std::max(first_column_ - widest_stencil, 1); i <= x.WNI; ++i) {
                if (!has_waves(i, j)) continue;
                const grid_line column{x.WNJ, x.wdyc, x.wdyp, [&](int k) { return cy_(i, k); },
                                       [&](int k) { return E(i, k); }};
                const float decay_rate = roller.roller_diss_coef * gravity / c_(i, j);
                const float dissipation = decay_rate * E(i, j);
                const float gain =
                    roller.roller_eff_coef * x.wg_diss(i, j) - dissipation - column.transport(scheme, j, dt_);
                const float change = dt_ * (gain - row.transport(scheme, i, dt_)) / (1.0f + dt_ * decay_rate);
                roller.roller_diss(i, j) = dissipation;
                E(i, j) = std::max(E(i, j) + change, 0.0f);
                sum += double(change) * change;
                if (i < first_column_ && E(i, j) > 0.0f) first_column_ = i;
            }
        }
        return float(std::sqrt(sum / (double(x.WNI) * x.WNJ)));
    }

  private:
    array2<float> c_{exchange.WNI, exchange.WNJ}, cx_ = c_, cy_ = c_;  // celerity and transport velocity, m/s
    float dt_ = 0.0f;                                                  // of the pseudo-time, s
    // Before this column there is neither roller nor breaking: sweeps would change nothing in the open sea.
    int first_column_ = exchange.WNI;
};

void print_sweep(int count, float error) {
    diag_print_message("   " + integer(count, 4) + "  " + scientific(error, 12, 3));
}

// The error is small, or hardly differs from that of the last report.
bool has_settled(float error, float reported) {
    const float tolerance = roller.roller_norm_tol, difference = std::abs(error - reported);
    return error < tolerance || difference < 1e-6f || difference / std::max(error, tolerance) < 0.01f;
}

// False when the iteration diverges.
bool find_energy() {
    energy_balance balance;
    diag_print_message("Iteration  Error");
    float error = 0.0f, reported = 0.0f;
    int count = 1;
    for (; count <= most_sweeps; ++count) {
        error = balance.sweep();
        const bool lost = !std::isfinite(error);
        if (count >= least_sweeps && has_settled(error, reported)) break;
        if (count > 1 && count % sweeps_between_reports != 0 && !lost) continue;
        print_sweep(count, error);
        if (lost || (count > 1 && error > reported)) return false;
        reported = error;
    }
    print_sweep(count, error);
    return true;
}

// ---- What the roller does to the water

// 0 up to five drying depths, at least 5 cm, and 1 from twice that on.
float shore_taper(float depth) {
    const float hmin = std::max(5.0f * flow.drying_depth, 0.05f);
    return 0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * std::clamp(depth - hmin, 0.0f, hmin) / hmin);
}

void add_force_and_dissipation() {
    exchange_state& x = exchange;
    wavegrid_tensor stress;
    for_each_wave_cell([&](int i, int j) { stress.set(i, j, roller.roller_energy(i, j)); });
    for_each_wave_cell([&](int i, int j) {
        const float factor = -shore_taper(x.wg_depth(i, j)) / flow.water_density;
        roller.roller_strx(i, j) = factor * stress.divergence_x(i, j);
        roller.roller_stry(i, j) = factor * stress.divergence_y(i, j);
        x.wg_strx(i, j) += roller.roller_strx(i, j);
        x.wg_stry(i, j) += roller.roller_stry(i, j);
        x.wg_diss(i, j) += roller.roller_diss(i, j);
    });
}

}  // namespace

void rol_solve() {
    diag_print_message(" ", "*** Starting Roller ****");
    drop_roller_without_waves();
    array2<float> energy_before = roller.roller_energy, dissipation_before = roller.roller_diss;
    if (!find_energy()) {
        roller.roller_energy.swap(energy_before);
        roller.roller_diss.swap(dissipation_before);
        roller.roller_strx.fill(0.0f);
        roller.roller_stry.fill(0.0f);
        return diag_print_warning("Roller Model Divergent", "  Roller Stresses Ignored",
                                  "*** Roller Finished ****");
    }
    add_force_and_dissipation();
    roller_output_zelb();
    diag_print_message("*** Roller Finished ****", " ");
}

}  // namespace kor
