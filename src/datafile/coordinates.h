#pragma once

#include <string>

#include "datafile/named_items.h"

// The "Coordinates" group of a file: its horizontal and vertical reference system. The codes are stored as
// given.

namespace kor {

zl_id zlReadCoordinateVersion(zl_id coordinates, int& version);  // 1 when absent, which is no failure
zl_id zlWriteCoordinateLocal(zl_id coordinates, bool local);
zl_id zlReadCoordinateLocal(zl_id coordinates, bool& local);   // false when absent
zl_id zlWriteWkt(zl_id coordinates, const std::string& text);  // well-known text of the projection
zl_id zlReadWktSize(zl_id coordinates, int& size);
zl_id zlReadWkt(zl_id coordinates, std::string& text);

inline constexpr model_call<zlReadCoordinateVersion> zelb_read_coordinate_version{};
inline constexpr model_call<zlReadWktSize> zelb_read_wkt_size{};
inline constexpr model_call<zlReadWkt> zelb_read_wkt{};

ZL_OPERATION(zlWriteHorizontalDatum, zelb_write_horizontal_datum, write_attribute<"HorizontalDatum", int>);
ZL_OPERATION(zlReadHorizontalDatum, zelb_read_horizontal_datum, read_attribute<"HorizontalDatum", int>);
ZL_OPERATION(zlWriteHorizontalUnits, zelb_write_horizontal_units, write_attribute<"HorizontalUnits", int>);
ZL_OPERATION(zlReadHorizontalUnits, zelb_read_horizontal_units, read_attribute<"HorizontalUnits", int>);
ZL_OPERATION(zlWriteVerticalDatum, zelb_write_vertical_datum, write_attribute<"VerticalDatum", int>);
ZL_OPERATION(zlReadVerticalDatum, zelb_read_vertical_datum, read_attribute<"VerticalDatum", int>);
ZL_OPERATION(zlWriteVerticalUnits, zelb_write_vertical_units, write_attribute<"VerticalUnits", int>);
ZL_OPERATION(zlReadVerticalUnits, zelb_read_vertical_units, read_attribute<"VerticalUnits", int>);
ZL_OPERATION(zlWriteUtmZone, zelb_write_utm_zone, write_attribute<"UtmZone", int>);
ZL_OPERATION(zlReadUtmZone, zelb_read_utm_zone, read_attribute<"UtmZone", int>);
ZL_OPERATION(zlWriteSpcZone, zelb_write_spc_zone, write_attribute<"SpcZone", int>);  // state plane
ZL_OPERATION(zlReadSpcZone, zelb_read_spc_zone, read_attribute<"SpcZone", int>);
ZL_OPERATION(zlWriteHpgnArea, zelb_write_hpgn_area, write_attribute<"HpgnArea", int>);
ZL_OPERATION(zlReadHpgnArea, zelb_read_hpgn_area, read_attribute<"HpgnArea", int>);
ZL_OPERATION(zlWriteEllipse, zelb_write_ellipse, write_attribute<"Ellipse", int>);
ZL_OPERATION(zlReadEllipse, zelb_read_ellipse, read_attribute<"Ellipse", int>);
ZL_OPERATION(zlWriteMajorR, zelb_write_major_r, write_attribute<"MajorR", double>);  // semi-major axis
ZL_OPERATION(zlReadMajorR, zelb_read_major_r, read_attribute<"MajorR", double>);
ZL_OPERATION(zlWriteMinorR, zelb_write_minor_r, write_attribute<"MinorR", double>);  // semi-minor axis
ZL_OPERATION(zlReadMinorR, zelb_read_minor_r, read_attribute<"MinorR", double>);
// One attribute each, as an int or as a double.
ZL_OPERATION(zlWriteLatitude, zelb_write_latitude, write_attribute<"Latitude", int>);
ZL_OPERATION(zlReadLatitude, zelb_read_latitude, read_attribute<"Latitude", int>);
ZL_OPERATION(zlWriteLatitudeDouble, zelb_write_latitude_double, write_attribute<"Latitude", double>);
ZL_OPERATION(zlReadLatitudeDouble, zelb_read_latitude_double, read_attribute<"Latitude", double>);
ZL_OPERATION(zlWriteLongitude, zelb_write_longitude, write_attribute<"Longitude", int>);
ZL_OPERATION(zlReadLongitude, zelb_read_longitude, read_attribute<"Longitude", int>);
ZL_OPERATION(zlWriteLongitudeDouble, zelb_write_longitude_double, write_attribute<"Longitude", double>);
ZL_OPERATION(zlReadLongitudeDouble, zelb_read_longitude_double, read_attribute<"Longitude", double>);

}  // namespace kor
