// Wind input, whitecapping, breaking, bottom friction, mud and nonlinear transfer, each as a rate that
// multiplies the wave action. The forms and constants are empirical.
#include "wave/transform/sources.h"

#include "wave/transform/march_state.h"

namespace kor {
namespace {

constexpr float still_air = 0.01f;  // m/s: no whitecapping below it

float fifth_power(float x) { return squared(squared(x)) * x; }

class row_sources {
  public:
    row_sources(const column_row& row, int j, const frequency_terms& terms, const bin_waves& waves)
        : row_(row), terms_(terms), w_(waves), j_(j) {}

    void rates(float* act, bin_values& rate) {
        const bool sheltered = wave.iprp_run == calm_side_rows && row_.code == cell_side;
        const bool whitecaps = !sheltered && (march.in_back_pass || row_.wind_speed >= still_air);
        const bool wind = !march.in_back_pass && row_.wind_speed >= wave_light_air;
        std::copy_n(act, lanes_, upstream_.begin());
        std::fill_n(rate.begin(), lanes_, larger(row_.breaking_rate, 0.0f));
        if (whitecaps || wind) find_wind_cosines();
        if (whitecaps) raise_to_whitecapping(rate);
        if (wind) add_wind(sheltered ? 0.0f : wind_growth(), act, rate);
        if (row_.bfric != 0) add_friction(rate);
        if (row_.mud_visc != 0) add_mud(rate);
        if (wave.nonln == nonlinear_transfer) add_transfer(act, rate);
    }

  private:
    void find_wind_cosines() {
        const float cos = std::cos(row_.wind_dir), sin = std::sin(row_.wind_dir);
        for (int m = 0; m < lanes_; ++m)
            wind_cos_[m] = cos * march.centres.cos[m] + sin * march.centres.sin[m];
    }

    // Of breaking and whitecapping only the stronger acts.
    void raise_to_whitecapping(bin_values& rate) const {
        const float wind = row_.wind_speed, omega = terms_.omega, breaking = row_.breaking_rate;
        const float swell_damping = march.in_back_pass ? 1.0f : 5 * std::tanh(march.row_hs_cap(j_)) + 1;
        const float constant = terms_.whitecapping / swell_damping;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            const float cg = w_.cg_mean[m];
            const float steepness = 2 * std::sqrt(larger(upstream_[m], 0.0f) * omega) / w_.c_mean[m];
            const float relative_wind = std::sqrt((2 * cg * wind_cos_[m] + wind) * wind + cg * cg + 0.1f);
            const float wind_factor = smaller(2.0f, (1 + 0.3f * wind) / relative_wind);
            const float depth_factor = hyperbolic(smaller(w_.kh[m], 10.0f)).tanh();
            rate[m] = larger(breaking,
                             cg * constant * wind_factor / depth_factor * steepness * std::sqrt(steepness));
        }
    }

    // Less in shallows, under a high incident sea, and where the wind has turned since the previous column.
    float wind_growth() const {
        const float constant =
            terms_.wind_growth * (wave.nonln == nonlinear_transfer && row_.wind_so_far ? 1.5f : 1.0f);
        const float damping =
            (1 - std::tanh(row_.cell.depth / 5)) * 0.5f + 0.8f + 3 * std::tanh(march.row_hs_cap(j_));
        const float steadiness = fifth_power(squared(std::cos((march.row_wind_dir(j_) - row_.wind_dir) / 2)));
        return constant / damping * steadiness * std::sqrt(terms_.bin_count_factor);
    }

    // Wind and whitecapping balance at some height. Their rates are those of the waves that enter, and across
    // a cell that is long for short waves they would lead far past it, up and down by turns. So the stronger
    // one stops near the balance.
    void add_wind(float growth, float* act, bin_values& rate) const {
        const float wind = row_.wind_speed, depth = row_.cell.depth, fetch_wind = wind * terms_.fetch_factor;
        const float in_shallows = depth < 5 ? 2 - std::tanh(depth / 2) : 1.0f;
        const float least_push = wave.nonln == nonlinear_transfer ? 1.0f : 0.0f;
        const float floor =
            row_.upstream.depth < 0.1f ? 0.0f : terms_.bin_count_factor / terms_.wind_sea_scale;

        bin_values youth, log_youth;  // wind speed over group speed; without a current the same in all bins
        for (int m = 0; m < lanes_; ++m) youth[m] = larger(wind / w_.cg_mean[m], 1.0f);
        for (int m = 0; m < lanes_; ++m)
            log_youth[m] = m > 0 && youth[m] == youth[m - 1] ? log_youth[m - 1] : std::log10(youth[m]);
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            const float push = larger((wind_cos_[m] * fetch_wind - w_.cg_mean[m]) * in_shallows, least_push);
            const float alignment = fifth_power((1 + wind_cos_[m]) / 2);  // cos^10 of half the angle
            const float gain = growth * push * log_youth[m] / youth[m] * alignment, loss = rate[m];
            const float crossing = w_.cg_mean[m] / march.march_len;
            rate[m] = (loss - gain) * crossing / larger(smaller(loss, gain), crossing);
            act[m] = larger(push * march.wind_weight[m] / youth[m] * floor, act[m]);
        }
    }

    void add_friction(bin_values& rate) const {
        const float stirring = row_.upstream_hs / std::sqrt(std::max(row_.cell.depth, wave_dry_depth));
        float cf = row_.bfric;
        if (cf > 0.08f && stirring > 0.5f) cf = 0.08f + (cf - 0.08f) * (wave.wave_tp < 8 ? 0.5f : 0.25f);
        const float constant = stirring * squared(terms_.omega) / (2 * std::sqrt(g_wave)) * cf;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m)
            rate[m] += constant / hyperbolic(smaller(w_.kh[m], 5.0f)).sinh_squared();
    }

    // By the viscosity of the mud itself, or by that of a boundary layer on it.
    void add_mud(bin_values& rate) const {
        const float omega = terms_.omega;
        const float stirred = std::min(1.0f, row_.upstream_hs / (std::abs(row_.cell.depth) + 0.01f));
        if (wave.imud > mud_boundary_layer) {
            const float constant = 4 * omega * omega * row_.mud_visc * stirred;
            for (int m = 0; m < lanes_; ++m) rate[m] += constant / squared(w_.c_mean[m]);
            return;
        }
        const float layer = std::sqrt(2 * std::max(row_.mud_visc, 0.0f) / omega) * stirred;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            const float kh = w_.kh[m];
            rate[m] += squared(w_.k[m]) * layer * w_.cg[m] /
                       (2 * kh + hyperbolic(smaller(kh, 2.5f)).sinh_of_double());
        }
    }

    // The strength of the transfer: it grows with depth and towards the low frequencies, and ends far below
    // the upstream peak.
    float transfer_strength() const {
        const float period = row_.upstream_period + (row_.wind_speed > wave_light_air ? 1.0f : 0.0f);
        const float ratio = wave_two_pi / period / terms_.omega, h = row_.cell.depth;
        const bool young_sea = row_.wind_speed >= wave_light_air && wave.hs_in < 0.5f;
        if (!(ratio < (young_sea ? 1.5f : 10.0f))) return 0;
        const float deep = std::cosh(std::min(squared(terms_.omega) * std::abs(h) / g_wave, 9.424f)) / 6200;
        return squared(squared(cubed(ratio))) * squared(std::min(std::tanh(squared(h / 100)), deep));
    }

    // Frequencies go upwards, bins too: the lower frequency has reached this column already, and the lower
    // bin has been raised to the wind sea's floor.
    void add_transfer(const float* act, bin_values& rate) const {
        const float strength = transfer_strength();
        if (strength == 0) return;
        const int k = terms_.k, last = march.bins - 1;
        const bin_values none{};
        const float* own = march.spec(j_, k);
        const float* lower = k > 1 ? march.spec(j_, k - 1) : none.data();
        const float* higher = k < wave.nf_calc ? march.spec(j_, k + 1) : none.data();
        bin_values over_bins{};
        for (int m = 0; m <= last; ++m)
            over_bins[m] = cubed(act[std::max(m - 1, 0)]) - 2 * cubed(act[m]) +
                           cubed(m < last ? upstream_[m + 1] : act[m]);

        const float between_bins = terms_.directional_transfer * strength / terms_.omega;
        const float between_frequencies = terms_.frequency_transfer * strength;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            const float n = w_.n[m], cosh_2kh = hyperbolic(smaller(w_.kh[m], 5.0f)).cosh_of_double();
            const float shallowness = ((squared(2 * n - 1) * cosh_2kh + 1) / 2 / (n * n) - 1) / n;
            const float turning = w_.kh[m] < wave_pi ? between_bins * shallowness * over_bins[m] : 0.0f;
            const float shifting =
                between_frequencies * n * (3 * cubed(higher[m]) - cubed(lower[m]) - 2 * cubed(own[m]));
            rate[m] -= cubed(w_.k[m]) * squared(n * n) * (turning + shifting) / (act[m] + 1e-10f);
        }
    }

    const column_row& row_;
    const frequency_terms& terms_;
    const bin_waves& w_;
    const int j_, lanes_ = whole_vectors(march.bins);
    bin_values upstream_;  // action before the floor
    bin_values wind_cos_;  // of the angle between wind and bin
};

}  // namespace

KOR_WIDE_VECTORS
void source_rates(const column_row& row, int j, const frequency_terms& terms, const bin_waves& waves,
                  float* act, bin_values& rate) {
    row_sources(row, j, terms, waves).rates(act, rate);
}

}  // namespace kor
