#pragma once

#include "geo/projection.h"

namespace kor {

// Converts n points on the NAD27 datum in place through the GCTP library. A point that the library refuses
// stays as it is, with one warning for the whole call. Returns the number of such points.
int proj_convert_gctp(const proj_record& from, const proj_record& to, int n, float* x, float* y);

}  // namespace kor
