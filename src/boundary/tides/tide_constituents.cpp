// The tidal constituents that the program knows, and their nodal factors and equilibrium arguments at any
// date, from the positions of moon, sun and lunar node.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/tides/tidal_database.h"
#include "state/flow_state.h"

namespace kor {

namespace {

constexpr double radian = 180.0 / std::numbers::pi;  // in degrees

double sine(double degrees) { return std::sin(degrees / radian); }
double cosine(double degrees) { return std::cos(degrees / radian); }
double tangent(double degrees) { return std::tan(degrees / radian); }

double angle_360(double degrees) {
    const double rest = std::fmod(degrees, 360.0);
    return rest < 0.0 ? rest + 360.0 : rest;
}

// The factor of a constituent is a power of M2's, times one of these.
enum nodal_factor { f_one, f_k1, f_k2, f_o1, f_oo1, f_j1, f_mm, f_mf, f_m3, f_unknown };

// The argument of a constituent: multiples of the hour angle of the sun (its species), of the longitudes of
// moon (s), sun (h), lunar and solar perigee (p, p1), and a constant; then of the nodal angles.
struct tide_rule {
    std::string_view name;
    float speed;
    int species, s, h, p, p1, constant;
    int xi, nu, nu1, nu2;
    int m2_power;
    nodal_factor factor;
};
constexpr tide_rule rules[] = {
    {"M2", 28.9841042f, 2, -2, 2, 0, 0, 0, 2, -2, 0, 0, 1, f_one},
    {"S2", 30.0f, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"N2", 28.4397297f, 2, -3, 2, 1, 0, 0, 2, -2, 0, 0, 1, f_one},
    {"K1", 15.0410690f, 1, 0, 1, 0, 0, -90, 0, 0, -1, 0, 0, f_k1},
    {"M4", 57.9682083f, 4, -4, 4, 0, 0, 0, 4, -4, 0, 0, 2, f_one},
    {"O1", 13.9430351f, 1, -2, 1, 0, 0, 90, 2, -1, 0, 0, 0, f_o1},
    {"M6", 86.9523163f, 6, -6, 6, 0, 0, 0, 6, -6, 0, 0, 3, f_one},
    {"MK3", 44.0251732f, 3, -2, 3, 0, 0, -90, 2, -2, -1, 0, 1, f_k1},
    {"S4", 60.0f, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"MN4", 57.4238319f, 4, -5, 4, 1, 0, 0, 4, -4, 0, 0, 2, f_one},
    {"NU2", 28.5125828f, 2, -3, 4, -1, 0, 0, 2, -2, 0, 0, 1, f_one},
    {"S6", 90.0f, 6, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"MU2", 27.9682083f, 2, -4, 4, 0, 0, 0, 2, -2, 0, 0, 1, f_one},
    {"2N2", 27.8953552f, 2, -4, 2, 2, 0, 0, 2, -2, 0, 0, 1, f_one},
    {"OO1", 16.1391010f, 1, 2, 1, 0, 0, -90, -2, -1, 0, 0, 0, f_oo1},
    {"LDA2", 29.4556255f, 2, -1, 0, 1, 0, 180, 2, -2, 0, 0, 1, f_one},
    {"S1", 15.0f, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"M1", 14.4966936f, 1, -1, 1, 0, 0, -90, 1, -1, 0, 0, 0, f_unknown},
    {"J1", 15.5854435f, 1, 1, 1, -1, 0, -90, 0, -1, 0, 0, 0, f_j1},
    {"MM", 0.5443747f, 0, 1, 0, -1, 0, 0, 0, 0, 0, 0, 0, f_mm},
    {"SSA", 0.0821373f, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"SA", 0.0410686f, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, f_one},
    {"MSF", 1.0158958f, 0, 2, -2, 0, 0, 0, 0, 0, 0, 0, 1, f_one},
    {"MF", 1.0980331f, 0, 2, 0, 0, 0, 0, -2, 0, 0, 0, 0, f_mf},
    {"RHO1", 13.4715147f, 1, -3, 3, -1, 0, 90, 2, -1, 0, 0, 0, f_o1},
    {"Q1", 13.3986607f, 1, -3, 1, 1, 0, 90, 2, -1, 0, 0, 0, f_o1},
    {"T2", 29.9589329f, 2, 0, -1, 0, 1, 0, 0, 0, 0, 0, 0, f_one},
    {"R2", 30.0410671f, 2, 0, 1, 0, -1, 180, 0, 0, 0, 0, 0, f_one},
    {"2Q1", 12.8542862f, 1, -4, 1, 2, 0, 90, 2, -1, 0, 0, 0, f_o1},
    {"P1", 14.9589310f, 1, 0, -1, 0, 0, 90, 0, 0, 0, 0, 0, f_one},
    {"2SM2", 31.0158958f, 2, 2, -2, 0, 0, 0, -2, 2, 0, 0, 1, f_one},
    {"M3", 43.4761581f, 3, -3, 3, 0, 0, 0, 3, -3, 0, 0, 0, f_m3},
    {"L2", 29.5284786f, 2, -1, 2, -1, 0, 180, 2, -2, 0, 0, 0, f_unknown},
    {"2MK3", 42.9271393f, 3, -4, 3, 0, 0, 90, 4, -4, 1, 0, 2, f_k1},
    {"K2", 30.0821381f, 2, 0, 2, 0, 0, 0, 0, 0, 0, -2, 0, f_k2},
    {"M8", 115.9364166f, 8, -8, 8, 0, 0, 0, 8, -8, 0, 0, 4, f_one},
    {"MS4", 58.9841042f, 4, -2, 2, 0, 0, 0, 2, -2, 0, 0, 1, f_one},
};
static_assert(std::size(rules) == std::tuple_size_v<tide_table>);

// Longitudes and nodal angles at one instant, degrees.
struct orbit_args {
    double s, h, p, p1;
    double inclination;  // of the moon's orbit to the equator
    double nu, xi, nu1, nu2;
};

orbit_args tidal_orbit_args(int year, int day_of_year, double hour) {
    const int leap_days = (year > 1900 ? year - 1901 : year - 1900) / 4;  // from new year 1900 to this one
    const double years = year - 1900, days = day_of_year - 1 + leap_days;
    const auto longitude = [&](double start, double per_hour, double per_year, double per_day) {
        return angle_360(start + per_hour * hour + per_year * years + per_day * days);
    };
    orbit_args o;
    o.s = longitude(277.02563, 0.54901654, 129.38483, 13.176396);
    o.h = longitude(280.1895, 0.04106864, -0.23872499, 0.9856473);
    o.p = longitude(334.38373, 0.004641834, 40.662464, 0.11140402);
    o.p1 = longitude(281.22086, 0.000001961, 0.01717836, 0.000047064);
    const double node = longitude(259.15607, -0.002206414, -19.328186, -0.052953932);

    o.inclination = radian * std::acos(0.9136949 - 0.0356926 * cosine(node));
    const double sin_i = sine(o.inclination), sin_2i = sine(2.0 * o.inclination);
    o.nu = radian * std::asin(0.0897056 * sine(node) / sin_i);
    o.xi = node - 2.0 * radian * std::atan(0.64412 * tangent(node / 2.0)) - o.nu;
    o.nu1 = radian * std::atan(sine(o.nu) / (cosine(o.nu) + 0.334766 / sin_2i));
    o.nu2 = 0.5 * radian * std::atan(sine(2.0 * o.nu) / (cosine(2.0 * o.nu) + 0.0726184 / (sin_i * sin_i)));
    return o;
}

double factor_value(nodal_factor factor, const orbit_args& o) {
    const double i = o.inclination, sin_i = sine(i), sin_2i = sine(2.0 * i);
    const double sin2_i = sin_i * sin_i, cos2_half = std::pow(cosine(i / 2.0), 2);
    switch (factor) {
        case f_one:
            return 1.0;
        case f_k1:
            return std::sqrt(0.8965 * sin_2i * sin_2i + 0.6001 * sin_2i * cosine(o.nu) + 0.1006);
        case f_k2:
            return std::sqrt(19.0444 * sin2_i * sin2_i + 2.7702 * sin2_i * cosine(2.0 * o.nu) + 0.0981) +
                   0.001;
        case f_o1:
            return sin_i * cos2_half / 0.37988;
        case f_oo1:
            return sin_i * (1.0 - cos2_half) / 0.0164;
        case f_j1:
            return sin_2i / 0.7214;
        case f_mm:
            return (0.6666667 - sin2_i) / 0.5021;
        case f_mf:
            return sin2_i / 0.1578;
        case f_m3:
            return std::pow(cos2_half, 3) / 0.8758;
        case f_unknown:
            break;
    }
    return 0.0;
}

double factor_of(const tide_rule& tide, const orbit_args& o) {
    const double m2 = std::pow(cosine(o.inclination / 2.0), 4) / 0.91544;
    return std::pow(m2, tide.m2_power) * factor_value(tide.factor, o);
}

// What the nodal angles add to M1 and L2 besides their multiples.
double perigee_term(std::string_view name, const orbit_args& o) {
    const double i = o.inclination, perigee = o.p - o.xi;
    if (name == "M1")
        return radian *
               std::atan2((5.0 * cosine(i) - 1.0) * sine(perigee), (7.0 * cosine(i) + 1.0) * cosine(perigee));
    if (name == "L2")
        return -radian * std::atan(sine(2.0 * perigee) /
                                   (0.16666667 / std::pow(tangent(i / 2.0), 2) - cosine(2.0 * perigee)));
    return 0.0;
}

// The sun and the moon count at the start of a run, the slow nodal angles at its middle.
double equilibrium_argument(const tide_rule& tide, double start_hour, const orbit_args& start,
                            const orbit_args& middle) {
    const double sun_hour_angle = 180.0 + 15.0 * start_hour;
    return angle_360(tide.species * sun_hour_angle + tide.s * start.s + tide.h * start.h + tide.p * start.p +
                     tide.p1 * start.p1 + tide.constant + tide.xi * middle.xi + tide.nu * middle.nu +
                     tide.nu1 * middle.nu1 + tide.nu2 * middle.nu2 + perigee_term(tide.name, middle));
}

double three_decimals(double value) { return std::round(1000.0 * value) / 1000.0; }

int day_of_year(int year, int month, int day) {
    constexpr int days_before[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334};
    return day + days_before[month - 1] + (month >= 3 && (year - 1900) % 4 == 0 ? 1 : 0);
}

bool has_factors(int year) { return year >= 1850 && year <= 2050; }

}  // namespace

tide_table tide_const_table(int year) {
    tide_table table;
    const bool known_year = has_factors(year);
    const orbit_args new_year = tidal_orbit_args(known_year ? year : 2000, 1, 0.0);
    for (std::size_t k = 0; k < table.size(); ++k) {
        const tide_rule& rule = rules[k];
        table[k] = {rule.name, rule.speed, rule.species};
        if (!known_year) continue;
        if (rule.factor != f_unknown) table[k].nodal_f = float(three_decimals(factor_of(rule, new_year)));
        table[k].eq_arg =
            float(std::fmod(three_decimals(equilibrium_argument(rule, 0.0, new_year, new_year)), 360.0));
    }
    return table;
}

tide_table tides_of_run(const std::string& place) {
    const int year = timing.start_date[0];
    if (year == 0)
        diag_print_warning("Tidal constituents before the starting date of the run",
                           "  Their nodal factors and equilibrium arguments are missing",
                           "  The card with the starting date must come first", "  " + place);
    else if (!has_factors(year))
        diag_print_warning("Tidal constituents in a year without nodal factors and equilibrium arguments",
                           "  The times of high water are arbitrary: factors are known from 1850 to 2050",
                           "  Year: " + free_form(year), "  " + place);
    return tide_const_table(year);
}

std::vector<tide_constituent> tidal_factors(int year, int month, int day, double hour, double length,
                                            const std::vector<std::string>& names) {
    console_line(" TIDAL FACTORS STARTING:  HR-" + fixed(hour, 5, 2) + ",  DAY-" + integer(day, 3) +
                 ",  MONTH-" + integer(month, 3) + "  YEAR-" + integer(year, 5));
    console_line(" FOR A RUN LASTING " + fixed(length, 8, 2) + " DAYS");
    const int start_day = day_of_year(year, month, day);
    const orbit_args start = tidal_orbit_args(year, start_day, hour);
    const orbit_args middle = tidal_orbit_args(year, start_day, hour + 12.0 * length);
    std::vector<tide_constituent> found;
    for (const std::string& name : names) {
        const auto rule = std::find_if(std::begin(rules), std::end(rules), [&](const tide_rule& known) {
            return name == (known.name == "LDA2" ? "LAMBDA2" : known.name);
        });
        if (rule == std::end(rules)) diag_print_error("Constituent not found", "  Name: " + name);
        found.push_back({rule->name, rule->speed, rule->species, float(factor_of(*rule, middle)),
                         float(equilibrium_argument(*rule, hour, start, middle))});
    }
    return found;
}

}  // namespace kor
