#pragma once

// State plane coordinates of 1983 (NAD83), one point and one zone at a time. Longitudes are positive WEST.

namespace kor {

// Degrees in, metres out. For a zone code without constants both directions return false, leave the results
// as they were and say so on the console (but for code 0).
bool geo_to_spcs83(double longitude_west, double latitude, int zone, double& northing, double& easting);

// Metres in, radians out.
bool spcs83_to_geo(double northing, double easting, int zone, double& latitude, double& longitude_west);

}  // namespace kor
