// Integrals over the vertical of the suspended concentration under a logarithmic current.
#include "sediment/transport/profiles.h"

#include <cmath>

#include "sediment/transport/transport.h"

namespace kor {

namespace {

constexpr double lowest_height = 0.01;  // of the profile, over the depth
constexpr int points = 200;

// The mean of ln s, weighted by the concentration c(s), by midpoints in ln s
template <class Profile>
float mean_log_height(Profile c) {
    double mass = 0.0, moment = 0.0;
    for (int j = 0; j < points; ++j) {
        const double log_s = std::log(lowest_height) * (j + 0.5) / points, s = std::exp(log_s);
        mass += c(s) * s;
        moment += c(s) * s * log_s;
    }
    return float(moment / mass);
}

}  // namespace

void sedprof_tables() {
    static bool built = false;
    if (built) return;
    built = true;
    for (int j = 0; j <= profile_table::intervals; ++j) {
        const double P = double(profile_table::largest_rouse_number) * j / profile_table::intervals;
        exponential_profile.values[j] = mean_log_height([P](double s) { return std::exp(-6.0 * P * s); });
        rouse_profile.values[j] = mean_log_height([P](double s) { return std::pow((1.0 - s) / s, P); });
    }
}

}  // namespace kor
