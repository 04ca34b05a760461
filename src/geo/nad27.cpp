// NAD27 coordinates go through the General Cartographic Transformation Package, whose system, zone and unit
// codes the projection records use.

#include "geo/nad27.h"

#include <array>
#include <optional>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "geo/spcs27_zones.h"

extern "C" {
#include <gctp/cproj.h>
}

namespace kor {
namespace {

struct gctp_side {
    long system, zone, unit;
    long ellipsoid = 0;                      // Clarke 1866; -1: the axes stand in the parameters
    std::array<double, 15> parameters = {};  // projection records hold none
};

// The library's feet are those of the survey, and its code 5 stands for international ones.
long unit_of(const proj_record& proj) {
    constexpr int feet = 1, us_feet = 5, international_feet = 6;
    const int unit = proj.horizontal_units;
    return unit == us_feet ? feet : unit == international_feet ? 5 : unit;
}

// The library would look for state plane zones in files that are not installed with it; so it gets each zone
// as a plain projection. None for an unknown zone.
std::optional<gctp_side> side_of(const proj_record& proj) {
    if (proj.coordinate_system != system_state_plane)
        return gctp_side{proj.coordinate_system, proj.coordinate_zone, unit_of(proj)};
    if (const spcs27_zone* zone = find_spcs27_zone(proj.coordinate_zone))
        return gctp_side{zone->system, zone->code, unit_of(proj), -1, zone->parameters};
    diag_print_warning("Invalid NAD27 state plane zone: " + free_form(proj.coordinate_zone));
    return std::nullopt;
}

// Returns the library's error flag, 0 after a good conversion.
long convert_point(gctp_side from, gctp_side to, const double (&in)[2], double (&out)[2]) {
    double point[2] = {in[0], in[1]};
    long silent = -1, flag = 0;
    char no_file[] = "";
    gctp(point, &from.system, &from.zone, from.parameters.data(), &from.unit, &from.ellipsoid, &silent,
         no_file, &silent, no_file, out, &to.system, &to.zone, to.parameters.data(), &to.unit, &to.ellipsoid,
         no_file, no_file, &flag);
    return flag;
}

// The library takes a system that it has just refused for set up when it is named again, and then returns
// rubbish. Asking for another zone and other parameters in between makes it look afresh.
void forget_refused_setup(gctp_side from, gctp_side to) {
    for (gctp_side* side : {&from, &to}) {
        side->zone += 1;
        side->parameters[0] = 1;
    }
    double ignored[2];
    convert_point(from, to, {0, 0}, ignored);
}

}  // namespace

int proj_convert_gctp(const proj_record& from, const proj_record& to, int n, float* x, float* y) {
    const std::optional<gctp_side> a = side_of(from), b = side_of(to);
    if (!a || !b) return n;
    long first_flag = 0;
    int refused = 0;
    for (int i = 0; i < n; ++i) {
        double out[2];
        if (const long flag = convert_point(*a, *b, {x[i], y[i]}, out)) {
            if (!first_flag) first_flag = flag;
            forget_refused_setup(*a, *b);
            ++refused;
            continue;
        }
        x[i] = static_cast<float>(out[0]);
        y[i] = static_cast<float>(out[1]);
    }
    if (first_flag)
        diag_print_warning("Could not convert all NAD27 coordinates, error flag " +
                           free_form(int(first_flag)));
    return refused;
}

}  // namespace kor
