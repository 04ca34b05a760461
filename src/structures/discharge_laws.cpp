#include "structures/discharge_laws.h"

#include <algorithm>
#include <cmath>

#include "base/water.h"
#include "state/flow_state.h"

namespace kor {

namespace {

// Below this difference of the levels, m, the discharge is linear in it: the laws' slope has no bound at 0.
constexpr double least_drop = 0.01;

// law(higher head, lower head) is the discharge.
template <class Law>
passage linearised(double head_a, double head_b, Law law) {
    head_a = std::max(head_a, 0.0);
    head_b = std::max(head_b, 0.0);
    const double high = std::max(head_a, head_b);
    if (high == 0.0) return {};
    const double low = std::min({head_a, head_b, std::max(high - least_drop, 0.0)});
    const double conductance = law(high, low) / (high - low);
    return {conductance * (head_a - head_b), conductance};
}

}  // namespace

double sill_between(float crest, int a, int b) {
    return std::max(crest, std::max(grid.zb(a), grid.zb(b)) + flow.min_depth);
}

// Critical flow over a broad crest, with the submergence factor of Villemonte (1947).
passage weir_passage(double coefficient, double crest_length, double head_a, double head_b) {
    return linearised(head_a, head_b, [&](double high, double low) {
        const double submergence = std::pow(1.0 - std::pow(low / high, 1.5), 0.385);
        return coefficient * 1.705 * crest_length * std::pow(high, 1.5) * submergence;
    });
}

// The energy balance along a box, with Manning's friction of the full section.
passage culvert_passage(const culvert& box, double head_a, double head_b) {
    const double width = box.width, height = box.height, n = box.manning;
    const double radius = width * height / (2.0 * width + 2.0 * height);
    const double friction = 2.0 * gravity * n * n * box.length / std::pow(radius, 4.0 / 3.0);
    const double losses = double(box.entrance_loss) + box.exit_loss + friction;
    return linearised(head_a, head_b, [&](double high, double low) {
        const double depth = std::min(height, std::max(low, 2.0 * high / 3.0));
        return width * depth * std::sqrt(2.0 * gravity * (high - std::max(low, depth)) / losses);
    });
}

// The root of a U + b U^2 = drop / length (Forchheimer 1901), in the form that holds for b = 0 too.
passage mound_passage(const forchheimer_coefs& coefs, double area, double length, double drop) {
    const double a = coefs.a, b = coefs.b;
    const double conductance =
        2.0 * area / (length * (a + std::sqrt(a * a + 4.0 * b * std::abs(drop) / length)));
    return {conductance * drop, conductance};
}

forchheimer_coefs rubble_mound::coefs() const {
    forchheimer_coefs c = given;
    if (method == forchheimer_power) forchheimer_coef_power(stone_diameter, porosity, c.a, c.b);
    if (method == forchheimer_viscous)
        forchheimer_coef_viscous(flow.water_viscosity, gravity, stone_diameter, porosity, c.a, c.b);
    return c;
}

}  // namespace kor
