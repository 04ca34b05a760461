// The dispersion relation (omega - k U)^2 = g k tanh(k h) of the wave model: an explicit wave number for
// still water and, on a current, Newton steps from there.
#include "wave/transform/dispersion.h"

#include <cmath>

#include "state/wave_state.h"

namespace kor {
namespace {

constexpr float g = g_wave;
constexpr float smallest_k = 1e-5f;  // 1/m
// A current counts up to 60 degrees off the waves' line; a bin at just that angle does so on either side.
constexpr float least_cosine = 0.499999f;
constexpr int most_steps = 40;

inline wave_kinematics kinematics_of(float k, float h) {
    const float sigma = std::sqrt(g * k * hyperbolic(smaller(k * h, 10.0f)).tanh());
    const float c = sigma / k;
    return {c, group_ratio(k * h) * c, sigma, k};
}

// Guo (2002)
float explicit_wavenumber(float h, float omega) {
    const float x = omega * std::sqrt(h / g);
    return x * x * std::pow(-std::expm1(-x * x * std::sqrt(x)), -0.4f) / h;
}

// Waves of one frequency at one place.
class local_waves {
  public:
    local_waves(float h, float u, float v, float omega)
        : h_(h),
          u_(u),
          v_(v),
          speed_(std::sqrt(u * u + v * v)),
          omega_(omega),
          k0_(explicit_wavenumber(h, omega)) {}

    bool current_counts() const { return speed_ >= weakest_current; }
    float along(float cos, float sin) const { return u_ * cos + v_ * sin; }
    wave_kinematics in_still_water() const { return kinematics_of(k0_, h_); }
    // Whether every direction has the kinematics of still water.
    bool unaffected(const wave_kinematics& still) const {
        return !current_counts() && still.cg > speed_ && k0_ >= smallest_k;
    }

    // The wave numbers on the currents `along` the directions; 0 where the iteration fails.
    void find_wavenumbers(int count, const float* along, float* k) const {
        const float h = h_, omega = omega_;
        int open[bin_values().size()], any_open = 0;
        for (int m = 0; m < count; ++m) {
            k[m] = k0_;
            open[m] = current_counts() & (std::abs(along[m]) >= least_cosine * speed_);
            any_open |= open[m];
        }
        for (int step = 1; step <= most_steps && any_open; ++step) {
            any_open = 0;
#pragma omp simd reduction(| : any_open)
            for (int m = 0; m < count; ++m) {
                const float old = k[m], shift = old * along[m] - omega;
                const float kh = old * h, tanh = hyperbolic(smaller(kh, 10.0f)).tanh();
                const float slope = 2 * shift * along[m] - g * (tanh + kh * (1 - tanh * tanh));
                const float next = old - (shift * shift - g * old * tanh) / slope;
                const int converged = std::abs(next - old) < 1e-5f * next;
                const int in_range = (next > 0) & (next * h < 30) & (step < most_steps);
                const int failed = (std::abs(slope) < 1e-10f) | !(converged | in_range);
                const float result = failed ? 0.0f : next;
                k[m] = open[m] ? result : old;
                open[m] &= !(failed | converged);
                any_open |= open[m];
            }
        }
    }

    // What holds where the iteration fails or the current blocks the waves.
    wave_kinematics fall_back() const {
        return {omega_ / k0_, group_ratio(k0_ * h_) * omega_ / k0_, omega_, k0_};
    }

    wave_kinematics on_current(float k, float along, const wave_kinematics& otherwise) const {
        const wave_kinematics w = kinematics_of(larger(k, smallest_k), h_);
        const bool travels = (k >= smallest_k) & (along + w.cg > 0);
        return {travels ? w.c : otherwise.c, travels ? w.cg : otherwise.cg,
                travels ? w.sigma : otherwise.sigma, travels ? w.k : otherwise.k};
    }

  private:
    float h_, u_, v_, speed_, omega_, k0_;
};

inline void store(const wave_kinematics& w, int m, fan_kinematics& waves) {
    waves.c[m] = w.c;
    waves.cg[m] = w.cg;
    waves.sigma[m] = w.sigma;
    waves.k[m] = w.k;
}

}  // namespace

direction_fan::direction_fan(float first, float step, int directions) : lanes(whole_vectors(directions)) {
    cos.fill(1.0f);
    for (int m = 0; m < directions; ++m) {
        const double angle = double(first) + m * double(step);
        cos[m] = float(std::cos(angle));
        sin[m] = float(std::sin(angle));
    }
}

wave_kinematics wave_dispersion_current(float theta, float h, float u, float v, float omega) {
    const local_waves place(h, u, v, omega);
    const float along = place.along(std::cos(theta), std::sin(theta));
    float k;
    place.find_wavenumbers(1, &along, &k);
    return place.on_current(k, along, place.fall_back());
}

KOR_WIDE_VECTORS
void wave_dispersion_fan(const direction_fan& fan, float h, float u, float v, float omega,
                         fan_kinematics& waves) {
    const local_waves place(h, u, v, omega);
    const int lanes = whole_vectors(fan.lanes);
    if (const wave_kinematics still = place.in_still_water(); place.unaffected(still)) {
#pragma omp simd
        for (int m = 0; m < lanes; ++m) store(still, m, waves);
        return;
    }
    bin_values along, k;
    for (int m = 0; m < lanes; ++m) along[m] = place.along(fan.cos[m], fan.sin[m]);
    place.find_wavenumbers(lanes, along.data(), k.data());
    const wave_kinematics otherwise = place.fall_back();
    for (int m = 0; m < lanes; ++m) store(place.on_current(k[m], along[m], otherwise), m, waves);
}

}  // namespace kor
