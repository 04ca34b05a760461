#pragma once

// The defining constants of the state plane zones of 1983, as published by the National Geodetic Survey.

namespace kor {

enum class spcs83_projection { lambert, transverse_mercator, oblique_mercator, none };

struct spcs83_zone {
    int code;  // FIPS zone code
    spcs83_projection projection;
    double central_meridian;   // degrees west; of the oblique projection: longitude of its centre
    double false_easting;      // m
    double false_northing;     // m
    double origin_latitude;    // degrees; there the northing on the central meridian is the false northing
    double scale_denominator;  // the scale on the central line is 1 - 1 / X; 0: exactly 1
    double south_parallel;     // degrees, Lambert projection only
    double north_parallel;     // degrees, Lambert projection only

    double central_scale() const { return scale_denominator > 0 ? 1 - 1 / scale_denominator : 1; }
};

namespace spcs83_rows {

constexpr double dm(int degrees, int minutes) { return degrees + minutes / 60.0; }

constexpr spcs83_zone lambert(int code, double central_meridian, double false_easting, double false_northing,
                              double south_parallel, double north_parallel, double origin_latitude) {
    return {code,
            spcs83_projection::lambert,
            central_meridian,
            false_easting,
            false_northing,
            origin_latitude,
            0,
            south_parallel,
            north_parallel};
}
constexpr spcs83_zone transverse(int code, double central_meridian, double false_easting,
                                 double origin_latitude, double scale_denominator, double false_northing) {
    return {code,
            spcs83_projection::transverse_mercator,
            central_meridian,
            false_easting,
            false_northing,
            origin_latitude,
            scale_denominator,
            0,
            0};
}
constexpr spcs83_zone oblique(int code, double centre_longitude, double false_easting, double false_northing,
                              double centre_latitude, double scale_denominator) {
    return {code,
            spcs83_projection::oblique_mercator,
            centre_longitude,
            false_easting,
            false_northing,
            centre_latitude,
            scale_denominator,
            0,
            0};
}
constexpr spcs83_zone not_available(int code) { return {code, spcs83_projection::none, 0, 0, 0, 0, 0, 0, 0}; }

// clang-format off
inline constexpr spcs83_zone table[] = {
    transverse(101, dm(85, 50), 200000, dm(30, 30), 25000, 0),  // Alabama East
    transverse(102, dm(87, 30), 600000, 30, 15000, 0),  // Alabama West
    transverse(201, dm(110, 10), 213360, 31, 10000, 0),  // Arizona East
    transverse(202, dm(111, 55), 213360, 31, 10000, 0),  // Arizona Central
    transverse(203, dm(113, 45), 213360, 31, 15000, 0),  // Arizona West
    lambert(301, 92, 400000, 0, dm(34, 56), dm(36, 14), dm(34, 20)),  // Arkansas North
    lambert(302, 92, 400000, 400000, dm(33, 18), dm(34, 46), dm(32, 40)),  // Arkansas South
    lambert(401, 122, 2000000, 500000, 40, dm(41, 40), dm(39, 20)),  // California I
    lambert(402, 122, 2000000, 500000, dm(38, 20), dm(39, 50), dm(37, 40)),  // California II
    lambert(403, dm(120, 30), 2000000, 500000, dm(37, 4), dm(38, 26), dm(36, 30)),  // California III
    lambert(404, 119, 2000000, 500000, 36, dm(37, 15), dm(35, 20)),  // California IV
    lambert(405, 118, 2000000, 500000, dm(34, 2), dm(35, 28), dm(33, 30)),  // California V
    lambert(406, dm(116, 15), 2000000, 500000, dm(32, 47), dm(33, 53), dm(32, 10)),  // California VI
    lambert(501, dm(105, 30), 914401.8289, 304800.6096, dm(39, 43), dm(40, 47), dm(39, 20)),  // Colorado North
    lambert(502, dm(105, 30), 914401.8289, 304800.6096, dm(38, 27), dm(39, 45), dm(37, 50)),  // Colorado Central
    lambert(503, dm(105, 30), 914401.8289, 304800.6096, dm(37, 14), dm(38, 26), dm(36, 40)),  // Colorado South
    lambert(600, dm(72, 45), 304800.6096, 152400.3048, dm(41, 12), dm(41, 52), dm(40, 50)),  // Connecticut
    transverse(700, dm(75, 25), 200000, 38, 200000, 0),  // Delaware
    transverse(901, 81, 200000, dm(24, 20), 17000, 0),  // Florida East
    transverse(902, 82, 200000, dm(24, 20), 17000, 0),  // Florida West
    lambert(903, dm(84, 30), 600000, 0, dm(29, 35), dm(30, 45), 29),  // Florida North
    transverse(1001, dm(82, 10), 200000, 30, 10000, 0),  // Georgia East
    transverse(1002, dm(84, 10), 700000, 30, 10000, 0),  // Georgia West
    transverse(1101, dm(112, 10), 200000, dm(41, 40), 19000, 0),  // Idaho East
    transverse(1102, 114, 500000, dm(41, 40), 19000, 0),  // Idaho Central
    transverse(1103, dm(115, 45), 800000, dm(41, 40), 15000, 0),  // Idaho West
    transverse(1201, dm(88, 20), 300000, dm(36, 40), 40000, 0),  // Illinois East
    transverse(1202, dm(90, 10), 700000, dm(36, 40), 17000, 0),  // Illinois West
    transverse(1301, dm(85, 40), 100000, dm(37, 30), 30000, 250000),  // Indiana East
    transverse(1302, dm(87, 5), 900000, dm(37, 30), 30000, 250000),  // Indiana West
    lambert(1401, dm(93, 30), 1500000, 1000000, dm(42, 4), dm(43, 16), dm(41, 30)),  // Iowa North
    lambert(1402, dm(93, 30), 500000, 0, dm(40, 37), dm(41, 47), 40),  // Iowa South
    lambert(1501, 98, 400000, 0, dm(38, 43), dm(39, 47), dm(38, 20)),  // Kansas North
    lambert(1502, dm(98, 30), 400000, 400000, dm(37, 16), dm(38, 34), dm(36, 40)),  // Kansas South
    lambert(1600, dm(85, 45), 1500000, 1000000, dm(37, 5), dm(38, 40), dm(36, 20)),  // Kentucky, Single Zone
    lambert(1601, dm(84, 15), 500000, 0, dm(37, 58), dm(38, 58), dm(37, 30)),  // Kentucky North
    lambert(1602, dm(85, 45), 500000, 500000, dm(36, 44), dm(37, 56), dm(36, 20)),  // Kentucky South
    lambert(1701, dm(92, 30), 1000000, 0, dm(31, 10), dm(32, 40), dm(30, 30)),  // Louisiana North
    lambert(1702, dm(91, 20), 1000000, 0, dm(29, 18), dm(30, 42), dm(28, 30)),  // Louisiana South
    lambert(1703, dm(91, 20), 1000000, 0, dm(26, 10), dm(27, 50), dm(25, 30)),  // Louisiana Offshore
    transverse(1801, dm(68, 30), 300000, dm(43, 40), 10000, 0),  // Maine East
    transverse(1802, dm(70, 10), 900000, dm(42, 50), 30000, 0),  // Maine West
    lambert(1900, 77, 400000, 0, dm(38, 18), dm(39, 27), dm(37, 40)),  // Maryland
    lambert(2001, dm(71, 30), 200000, 750000, dm(41, 43), dm(42, 41), 41),  // Massachusetts Mainland
    lambert(2002, dm(70, 30), 500000, 0, dm(41, 17), dm(41, 29), 41),  // Massachusetts Island
    lambert(2111, 87, 8000000, 0, dm(45, 29), dm(47, 5), dm(44, 47)),  // Michigan North
    lambert(2112, dm(84, 22), 6000000, 0, dm(44, 11), dm(45, 42), dm(43, 19)),  // Michigan Central
    lambert(2113, dm(84, 22), 4000000, 0, dm(42, 6), dm(43, 40), dm(41, 30)),  // Michigan South
    lambert(2201, dm(93, 6), 800000, 100000, dm(47, 2), dm(48, 38), dm(46, 30)),  // Minnesota North
    lambert(2202, dm(94, 15), 800000, 100000, dm(45, 37), dm(47, 3), 45),  // Minnesota Central
    lambert(2203, 94, 800000, 100000, dm(43, 47), dm(45, 13), 43),  // Minnesota South
    transverse(2301, dm(88, 50), 300000, dm(29, 30), 20000, 0),  // Mississippi East
    transverse(2302, dm(90, 20), 700000, dm(29, 30), 20000, 0),  // Mississippi West
    transverse(2401, dm(90, 30), 250000, dm(35, 50), 15000, 0),  // Missouri East
    transverse(2402, dm(92, 30), 500000, dm(35, 50), 15000, 0),  // Missouri Central
    transverse(2403, dm(94, 30), 850000, dm(36, 10), 17000, 0),  // Missouri West
    lambert(2500, dm(109, 30), 600000, 0, 45, 49, dm(44, 15)),  // Montana
    lambert(2600, 100, 500000, 0, 40, 43, dm(39, 50)),  // Nebraska
    transverse(2701, dm(115, 35), 200000, dm(34, 45), 10000, 8000000),  // Nevada East
    transverse(2702, dm(116, 40), 500000, dm(34, 45), 10000, 6000000),  // Nevada Central
    transverse(2703, dm(118, 35), 800000, dm(34, 45), 10000, 4000000),  // Nevada West
    transverse(2800, dm(71, 40), 300000, dm(42, 30), 30000, 0),  // New Hampshire
    transverse(2900, dm(74, 30), 150000, dm(38, 50), 10000, 0),  // New Jersey
    transverse(3001, dm(104, 20), 165000, 31, 11000, 0),  // New Mexico East
    transverse(3002, dm(106, 15), 500000, 31, 10000, 0),  // New Mexico Central
    transverse(3003, dm(107, 50), 830000, 31, 12000, 0),  // New Mexico West
    transverse(3101, dm(74, 30), 150000, dm(38, 50), 10000, 0),  // New York East
    transverse(3102, dm(76, 35), 250000, 40, 16000, 0),  // New York Central
    transverse(3103, dm(78, 35), 350000, 40, 16000, 0),  // New York West
    lambert(3104, 74, 300000, 0, dm(40, 40), dm(41, 2), dm(40, 10)),  // New York Long Island
    lambert(3200, 79, 609601.22, 0, dm(34, 20), dm(36, 10), dm(33, 45)),  // North Carolina
    lambert(3301, dm(100, 30), 600000, 0, dm(47, 26), dm(48, 44), 47),  // North Dakota North
    lambert(3302, dm(100, 30), 600000, 0, dm(46, 11), dm(47, 29), dm(45, 40)),  // North Dakota South
    lambert(3401, dm(82, 30), 600000, 0, dm(40, 26), dm(41, 42), dm(39, 40)),  // Ohio North
    lambert(3402, dm(82, 30), 600000, 0, dm(38, 44), dm(40, 2), 38),  // Ohio South
    lambert(3501, 98, 600000, 0, dm(35, 34), dm(36, 46), 35),  // Oklahoma North
    lambert(3502, 98, 600000, 0, dm(33, 56), dm(35, 14), dm(33, 20)),  // Oklahoma South
    lambert(3601, dm(120, 30), 2500000, 0, dm(44, 20), 46, dm(43, 40)),  // Oregon North
    lambert(3602, dm(120, 30), 1500000, 0, dm(42, 20), 44, dm(41, 40)),  // Oregon South
    lambert(3701, dm(77, 45), 600000, 0, dm(40, 53), dm(41, 57), dm(40, 10)),  // Pennsylvania North
    lambert(3702, dm(77, 45), 600000, 0, dm(39, 56), dm(40, 58), dm(39, 20)),  // Pennsylvania South
    transverse(3800, dm(71, 30), 100000, dm(41, 5), 160000, 0),  // Rhode Island
    lambert(3900, 81, 609600, 0, dm(32, 30), dm(34, 50), dm(31, 50)),  // South Carolina
    lambert(4001, 100, 600000, 0, dm(44, 25), dm(45, 41), dm(43, 50)),  // South Dakota North
    lambert(4002, dm(100, 20), 600000, 0, dm(42, 50), dm(44, 24), dm(42, 20)),  // South Dakota South
    lambert(4100, 86, 600000, 0, dm(35, 15), dm(36, 25), dm(34, 20)),  // Tennessee
    lambert(4201, dm(101, 30), 200000, 1000000, dm(34, 39), dm(36, 11), 34),  // Texas North
    lambert(4202, dm(98, 30), 600000, 2000000, dm(32, 8), dm(33, 58), dm(31, 40)),  // Texas North Central
    lambert(4203, dm(100, 20), 700000, 3000000, dm(30, 7), dm(31, 53), dm(29, 40)),  // Texas Central
    lambert(4204, 99, 600000, 4000000, dm(28, 23), dm(30, 17), dm(27, 50)),  // Texas South Central
    lambert(4205, dm(98, 30), 300000, 5000000, dm(26, 10), dm(27, 50), dm(25, 40)),  // Texas South
    lambert(4301, dm(111, 30), 500000, 1000000, dm(40, 43), dm(41, 47), dm(40, 20)),  // Utah North
    lambert(4302, dm(111, 30), 500000, 2000000, dm(39, 1), dm(40, 39), dm(38, 20)),  // Utah Central
    lambert(4303, dm(111, 30), 500000, 3000000, dm(37, 13), dm(38, 21), dm(36, 40)),  // Utah South
    transverse(4400, dm(72, 30), 500000, dm(42, 30), 28000, 0),  // Vermont
    lambert(4501, dm(78, 30), 3500000, 2000000, dm(38, 2), dm(39, 12), dm(37, 40)),  // Virginia North
    lambert(4502, dm(78, 30), 3500000, 1000000, dm(36, 46), dm(37, 58), dm(36, 20)),  // Virginia South
    lambert(4601, dm(120, 50), 500000, 0, dm(47, 30), dm(48, 44), 47),  // Washington North
    lambert(4602, dm(120, 30), 500000, 0, dm(45, 50), dm(47, 20), dm(45, 20)),  // Washington South
    lambert(4701, dm(79, 30), 600000, 0, 39, dm(40, 15), dm(38, 30)),  // West Virginia North
    lambert(4702, 81, 600000, 0, dm(37, 29), dm(38, 53), 37),  // West Virginia South
    lambert(4801, 90, 600000, 0, dm(45, 34), dm(46, 46), dm(45, 10)),  // Wisconsin North
    lambert(4802, 90, 600000, 0, dm(44, 15), dm(45, 30), dm(43, 50)),  // Wisconsin Central
    lambert(4803, 90, 600000, 0, dm(42, 44), dm(44, 4), 42),  // Wisconsin South
    transverse(4901, dm(105, 10), 200000, dm(40, 30), 16000, 0),  // Wyoming East
    transverse(4902, dm(107, 20), 400000, dm(40, 30), 16000, 100000),  // Wyoming East Central
    transverse(4903, dm(108, 45), 600000, dm(40, 30), 16000, 0),  // Wyoming West Central
    transverse(4904, dm(110, 5), 800000, dm(40, 30), 16000, 100000),  // Wyoming West
    oblique(5001, dm(133, 40), 5000000, -5000000, 57, 10000),  // Alaska Zone 1
    transverse(5002, 142, 500000, 54, 10000, 0),  // Alaska Zone 2
    transverse(5003, 146, 500000, 54, 10000, 0),  // Alaska Zone 3
    transverse(5004, 150, 500000, 54, 10000, 0),  // Alaska Zone 4
    transverse(5005, 154, 500000, 54, 10000, 0),  // Alaska Zone 5
    transverse(5006, 158, 500000, 54, 10000, 0),  // Alaska Zone 6
    transverse(5007, 162, 500000, 54, 10000, 0),  // Alaska Zone 7
    transverse(5008, 166, 500000, 54, 10000, 0),  // Alaska Zone 8
    transverse(5009, 170, 500000, 54, 10000, 0),  // Alaska Zone 9
    lambert(5010, 176, 1000000, 0, dm(51, 50), dm(53, 50), 51),  // Alaska Zone 10
    transverse(5101, dm(155, 30), 500000, dm(18, 50), 30000, 0),  // Hawaii 1
    transverse(5102, dm(156, 40), 500000, dm(20, 20), 30000, 0),  // Hawaii 2
    transverse(5103, 158, 500000, dm(21, 10), 100000, 0),  // Hawaii 3
    transverse(5104, dm(159, 30), 500000, dm(21, 50), 100000, 0),  // Hawaii 4
    transverse(5105, dm(160, 10), 500000, dm(21, 40), 0, 0),  // Hawaii 5
    lambert(5200, dm(66, 26), 200000, 200000, dm(18, 2), dm(18, 26), dm(17, 50)),  // Puerto Rico and Virgin Islands
    not_available(5300),  // American Samoa
};
// clang-format on

}  // namespace spcs83_rows

// The zone's constants, or null for a code that no zone has.
constexpr const spcs83_zone* find_spcs83_zone(int code) {
    for (const spcs83_zone& zone : spcs83_rows::table)
        if (zone.code == code) return &zone;
    return nullptr;
}

}  // namespace kor
