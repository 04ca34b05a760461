// Hiding and exposure: fine grains shelter between coarse ones, which stand out. Each formula gives the
// factor of a class's critical stress. hidexp_coef is the exponent of those of Parker and Wu; the others have
// their published form when it is 1. The constants have not been checked against the publications.
#include <algorithm>
#include <cmath>

#include "sediment/transport/transport.h"
#include "state/grid_def.h"
#include "state/sed_state.h"

namespace kor {

namespace {

constexpr float egiazaroff_base = 19.0f, hayashi_base = 8.0f;
constexpr float ashida_fine_factor = 0.843f, ashida_fine_limit = 0.4f;

// The diameter of class k over the mean diameter of the top layer
float relative_size(int i, int k) {
    if (sed.nsed == 1) return sed.sed_diam(k) / sed.d50(i);
    float mean = 0.0f;
    for (int j = 1; j <= sed.nsed; ++j) mean += sed.pbk(i, j, 1) * sed.sed_diam(j);
    return sed.sed_diam(k) / mean;
}

// From the logarithmic current at the height of the grain
float logarithmic_law(float base, float x) {
    const float ratio = std::log(base) / std::log(std::max(base * x, 1.1f));
    return ratio * ratio;
}

// Egiazaroff (1965)
float egiazaroff(int i, int k) { return logarithmic_law(egiazaroff_base, relative_size(i, k)); }

// Parker, Klingeman and McLean (1982)
float parker(int i, int k) { return sed.d50(i) / sed.sed_diam(k); }

// Wu, Wang and Jia (2000): the chance that a grain is hidden over the chance that it is exposed
float wu(int i, int k) {
    const float d = sed.sed_diam(k);
    if (sed.nsed == 1) return sed.d50(i) / d;
    float hidden = 0.0f, exposed = 0.0f;
    for (int j = 1; j <= sed.nsed; ++j) {
        const float weight = sed.pbk(i, j, 1) / (d + sed.sed_diam(j));
        hidden += weight * sed.sed_diam(j);
        exposed += weight * d;
    }
    return hidden / exposed;
}

// Ashida and Michiue (1972)
float ashida_michiue(int i, int k) {
    const float x = relative_size(i, k);
    return x < ashida_fine_limit ? ashida_fine_factor / x : logarithmic_law(egiazaroff_base, x);
}

// Hayashi, Ozaki and Ichibashi (1980)
float hayashi(int i, int k) {
    const float x = relative_size(i, k);
    return x < 1.0f ? 1.0f / x : logarithmic_law(hayashi_base, x);
}

template <float formula(int i, int k)>
void fill_correction() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= sed.nsed; ++k)
            sed.varsigma(i, k) =
                std::min(std::max(std::pow(formula(i, k), sed.hidexp_coef), sed.hidexp_min), sed.hidexp_max);
}

}  // namespace

void hidexpegiazaroff() { fill_correction<egiazaroff>(); }
void hidexpparker() { fill_correction<parker>(); }
void hidexpwu() { fill_correction<wu>(); }
void hidexpashidamichiue() { fill_correction<ashida_michiue>(); }
void hidexphayashi() { fill_correction<hayashi>(); }

void hiding_exposure() {
    switch (sed.hidexp_formula) {
        case hidexp_egiazaroff:
            return hidexpegiazaroff();
        case hidexp_parker:
            return hidexpparker();
        case hidexp_wu:
            return hidexpwu();
        case hidexp_ashida_michiue:
            return hidexpashidamichiue();
        case hidexp_hayashi:
            return hidexphayashi();
    }
}

}  // namespace kor
