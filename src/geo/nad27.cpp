// NAD27 coordinates go through the General Cartographic Transformation Package, whose system, zone and unit
// codes the projection records use.

#include "geo/nad27.h"

#include "base/fixed_text.h"
#include "base/messages.h"

extern "C" {
#include <gctp/cproj.h>
}

namespace kor {
namespace {

struct gctp_side {
    long system, zone, unit;
    double parameters[15] = {};  // projection records hold none
};

gctp_side side_of(const proj_record& proj) {
    return {proj.coordinate_system, proj.coordinate_zone, proj.horizontal_units};
}

// Returns the library's error flag, 0 after a good conversion.
long convert_point(gctp_side from, gctp_side to, const double (&in)[2], double (&out)[2]) {
    double point[2] = {in[0], in[1]};
    long clarke_1866 = 0, silent = -1, flag = 0;
    char no_file[] = "";
    gctp(point, &from.system, &from.zone, from.parameters, &from.unit, &clarke_1866, &silent, no_file,
         &silent, no_file, out, &to.system, &to.zone, to.parameters, &to.unit, &clarke_1866, no_file, no_file,
         &flag);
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

void proj_convert_gctp(const proj_record& from, const proj_record& to, int n, float* x, float* y) {
    // The library reads state plane zones from parameter files that are not installed with it.
    if (from.coordinate_system == system_state_plane || to.coordinate_system == system_state_plane) {
        diag_print_warning("Cannot convert NAD27 state plane coordinates",
                           "  The points are used as they are");
        return;
    }
    const gctp_side a = side_of(from), b = side_of(to);
    long first_flag = 0;
    for (int i = 0; i < n; ++i) {
        double out[2];
        if (const long flag = convert_point(a, b, {x[i], y[i]}, out)) {
            if (!first_flag) first_flag = flag;
            forget_refused_setup(a, b);
            continue;
        }
        x[i] = static_cast<float>(out[0]);
        y[i] = static_cast<float>(out[1]);
    }
    if (first_flag)
        diag_print_warning(
            "Could not convert all NAD27 coordinates, error flag " + free_form(int(first_flag)),
            "  Points that could not be converted are used as they are");
}

}  // namespace kor
