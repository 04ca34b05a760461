// The defining constants of the state plane zones of 1927 (U.S. Coast and Geodetic Survey), each zone as the
// projection and the parameters with which the GCTP library computes it.
#pragma once

#include <array>

namespace kor {

struct spcs27_zone {
    int code;    // FIPS zone code
    int system;  // code in hsystem_names
    // As the library lists them: the axes of the ellipsoid first, false easting and northing in m at 6 and 7
    std::array<double, 15> parameters;
};

namespace spcs27_rows {

constexpr int lambert_conic = 4, polyconic = 7, transverse_mercator = 9, oblique_mercator = 20;
constexpr double a = 6378206.4, b = 6356583.8;  // m, Clarke 1866
constexpr double foot = 1200.0 / 3937.0;        // m, of the survey

// An angle as the library takes it: DDDMMMSSS.SS
constexpr double dms(int degrees, int minutes, double seconds = 0) {
    return degrees * 1e6 + minutes * 1e3 + seconds;
}

// The scale on the central meridian is 1 - 1 / scale_denominator; 0: exactly 1. Eastings are in feet.
constexpr spcs27_zone transverse(int code, double meridian, double origin_latitude, double scale_denominator,
                                 double easting) {
    const double scale = scale_denominator > 0 ? 1 - 1 / scale_denominator : 1;
    return {code, transverse_mercator, {a, b, scale, 0, meridian, origin_latitude, easting * foot}};
}

constexpr spcs27_zone lambert(int code, double meridian, double origin_latitude, double parallel_1,
                              double parallel_2, double easting, double northing = 0) {
    return {code,
            lambert_conic,
            {a, b, parallel_1, parallel_2, meridian, origin_latitude, easting * foot, northing * foot}};
}

// Michigan's Lambert zones lie 800 feet above the sea.
constexpr spcs27_zone on_raised_ellipsoid(spcs27_zone zone) {
    zone.parameters[0] *= 1.0000382;
    zone.parameters[1] *= 1.0000382;
    return zone;
}

// clang-format off
inline constexpr spcs27_zone zones[] = {
    transverse(101, -dms(85, 50), dms(30, 30), 25000, 500000),
    transverse(102, -dms(87, 30), dms(30, 0), 15000, 500000),
    transverse(201, -dms(110, 10), dms(31, 0), 10000, 500000),
    transverse(202, -dms(111, 55), dms(31, 0), 10000, 500000),
    transverse(203, -dms(113, 45), dms(31, 0), 15000, 500000),
    lambert(301, -dms(92, 0), dms(34, 20), dms(34, 56), dms(36, 14), 2000000),
    lambert(302, -dms(92, 0), dms(32, 40), dms(33, 18), dms(34, 46), 2000000),
    lambert(401, -dms(122, 0), dms(39, 20), dms(40, 0), dms(41, 40), 2000000),
    lambert(402, -dms(122, 0), dms(37, 40), dms(38, 20), dms(39, 50), 2000000),
    lambert(403, -dms(120, 30), dms(36, 30), dms(37, 4), dms(38, 26), 2000000),
    lambert(404, -dms(119, 0), dms(35, 20), dms(36, 0), dms(37, 15), 2000000),
    lambert(405, -dms(118, 0), dms(33, 30), dms(34, 2), dms(35, 28), 2000000),
    lambert(406, -dms(116, 15), dms(32, 10), dms(32, 47), dms(33, 53), 2000000),
    lambert(407, -dms(118, 20), dms(34, 8), dms(33, 52), dms(34, 25), 4186692.58, 4160926.74),
    lambert(501, -dms(105, 30), dms(39, 20), dms(39, 43), dms(40, 47), 2000000),
    lambert(502, -dms(105, 30), dms(37, 50), dms(38, 27), dms(39, 45), 2000000),
    lambert(503, -dms(105, 30), dms(36, 40), dms(37, 14), dms(38, 26), 2000000),
    lambert(600, -dms(72, 45), dms(40, 50), dms(41, 12), dms(41, 52), 600000),
    transverse(700, -dms(75, 25), dms(38, 0), 200000, 500000),
    transverse(901, -dms(81, 0), dms(24, 20), 17000, 500000),
    transverse(902, -dms(82, 0), dms(24, 20), 17000, 500000),
    lambert(903, -dms(84, 30), dms(29, 0), dms(29, 35), dms(30, 45), 2000000),
    transverse(1001, -dms(82, 10), dms(30, 0), 10000, 500000),
    transverse(1002, -dms(84, 10), dms(30, 0), 10000, 500000),
    transverse(1101, -dms(112, 10), dms(41, 40), 19000, 500000),
    transverse(1102, -dms(114, 0), dms(41, 40), 19000, 500000),
    transverse(1103, -dms(115, 45), dms(41, 40), 15000, 500000),
    transverse(1201, -dms(88, 20), dms(36, 40), 40000, 500000),
    transverse(1202, -dms(90, 10), dms(36, 40), 17000, 500000),
    transverse(1301, -dms(85, 40), dms(37, 30), 30000, 500000),
    transverse(1302, -dms(87, 5), dms(37, 30), 30000, 500000),
    lambert(1401, -dms(93, 30), dms(41, 30), dms(42, 4), dms(43, 16), 2000000),
    lambert(1402, -dms(93, 30), dms(40, 0), dms(40, 37), dms(41, 47), 2000000),
    lambert(1501, -dms(98, 0), dms(38, 20), dms(38, 43), dms(39, 47), 2000000),
    lambert(1502, -dms(98, 30), dms(36, 40), dms(37, 16), dms(38, 34), 2000000),
    lambert(1601, -dms(84, 15), dms(37, 30), dms(37, 58), dms(38, 58), 2000000),
    lambert(1602, -dms(85, 45), dms(36, 20), dms(36, 44), dms(37, 56), 2000000),
    lambert(1701, -dms(92, 30), dms(30, 40), dms(31, 10), dms(32, 40), 2000000),
    lambert(1702, -dms(91, 20), dms(28, 40), dms(29, 18), dms(30, 42), 2000000),
    lambert(1703, -dms(91, 20), dms(25, 40), dms(26, 10), dms(27, 50), 2000000),
    transverse(1801, -dms(68, 30), dms(43, 50), 10000, 500000),
    transverse(1802, -dms(70, 10), dms(42, 50), 30000, 500000),
    lambert(1900, -dms(77, 0), dms(37, 50), dms(38, 18), dms(39, 27), 800000),
    lambert(2001, -dms(71, 30), dms(41, 0), dms(41, 43), dms(42, 41), 600000),
    lambert(2002, -dms(70, 30), dms(41, 0), dms(41, 17), dms(41, 29), 200000),
    transverse(2101, -dms(83, 40), dms(41, 30), 17500, 500000),
    transverse(2102, -dms(85, 45), dms(41, 30), 11000, 500000),
    transverse(2103, -dms(88, 45), dms(41, 30), 11000, 500000),
    on_raised_ellipsoid(lambert(2111, -dms(87, 0), dms(44, 47), dms(45, 29), dms(47, 5), 2000000)),
    on_raised_ellipsoid(lambert(2112, -dms(84, 20), dms(43, 19), dms(44, 11), dms(45, 42), 2000000)),
    on_raised_ellipsoid(lambert(2113, -dms(84, 20), dms(41, 30), dms(42, 6), dms(43, 40), 2000000)),
    lambert(2201, -dms(93, 6), dms(46, 30), dms(47, 2), dms(48, 38), 2000000),
    lambert(2202, -dms(94, 15), dms(45, 0), dms(45, 37), dms(47, 3), 2000000),
    lambert(2203, -dms(94, 0), dms(43, 0), dms(43, 47), dms(45, 13), 2000000),
    transverse(2301, -dms(88, 50), dms(29, 40), 25000, 500000),
    transverse(2302, -dms(90, 20), dms(30, 30), 17000, 500000),
    transverse(2401, -dms(90, 30), dms(35, 50), 15000, 500000),
    transverse(2402, -dms(92, 30), dms(35, 50), 15000, 500000),
    transverse(2403, -dms(94, 30), dms(36, 10), 17000, 500000),
    lambert(2501, -dms(109, 30), dms(47, 0), dms(47, 51), dms(48, 43), 2000000),
    lambert(2502, -dms(109, 30), dms(45, 50), dms(46, 27), dms(47, 53), 2000000),
    lambert(2503, -dms(109, 30), dms(44, 0), dms(44, 52), dms(46, 24), 2000000),
    lambert(2601, -dms(100, 0), dms(41, 20), dms(41, 51), dms(42, 49), 2000000),
    lambert(2602, -dms(99, 30), dms(39, 40), dms(40, 17), dms(41, 43), 2000000),
    transverse(2701, -dms(115, 35), dms(34, 45), 10000, 500000),
    transverse(2702, -dms(116, 40), dms(34, 45), 10000, 500000),
    transverse(2703, -dms(118, 35), dms(34, 45), 10000, 500000),
    transverse(2800, -dms(71, 40), dms(42, 30), 30000, 500000),
    transverse(2900, -dms(74, 40), dms(38, 50), 40000, 2000000),
    transverse(3001, -dms(104, 20), dms(31, 0), 11000, 500000),
    transverse(3002, -dms(106, 15), dms(31, 0), 10000, 500000),
    transverse(3003, -dms(107, 50), dms(31, 0), 12000, 500000),
    transverse(3101, -dms(74, 20), dms(40, 0), 30000, 500000),
    transverse(3102, -dms(76, 35), dms(40, 0), 16000, 500000),
    transverse(3103, -dms(78, 35), dms(40, 0), 16000, 500000),
    lambert(3104, -dms(74, 0), dms(40, 30), dms(40, 40), dms(41, 2), 2000000, 100000),
    lambert(3200, -dms(79, 0), dms(33, 45), dms(34, 20), dms(36, 10), 2000000),
    lambert(3301, -dms(100, 30), dms(47, 0), dms(47, 26), dms(48, 44), 2000000),
    lambert(3302, -dms(100, 30), dms(45, 40), dms(46, 11), dms(47, 29), 2000000),
    lambert(3401, -dms(82, 30), dms(39, 40), dms(40, 26), dms(41, 42), 2000000),
    lambert(3402, -dms(82, 30), dms(38, 0), dms(38, 44), dms(40, 2), 2000000),
    lambert(3501, -dms(98, 0), dms(35, 0), dms(35, 34), dms(36, 46), 2000000),
    lambert(3502, -dms(98, 0), dms(33, 20), dms(33, 56), dms(35, 14), 2000000),
    lambert(3601, -dms(120, 30), dms(43, 40), dms(44, 20), dms(46, 0), 2000000),
    lambert(3602, -dms(120, 30), dms(41, 40), dms(42, 20), dms(44, 0), 2000000),
    lambert(3701, -dms(77, 45), dms(40, 10), dms(40, 53), dms(41, 57), 2000000),
    lambert(3702, -dms(77, 45), dms(39, 20), dms(39, 56), dms(40, 58), 2000000),
    transverse(3800, -dms(71, 30), dms(41, 5), 160000, 500000),
    lambert(3901, -dms(81, 0), dms(33, 0), dms(33, 46), dms(34, 58), 2000000),
    lambert(3902, -dms(81, 0), dms(31, 50), dms(32, 20), dms(33, 40), 2000000),
    lambert(4001, -dms(100, 0), dms(43, 50), dms(44, 25), dms(45, 41), 2000000),
    lambert(4002, -dms(100, 20), dms(42, 20), dms(42, 50), dms(44, 24), 2000000),
    lambert(4100, -dms(86, 0), dms(34, 40), dms(35, 15), dms(36, 25), 2000000, 100000),
    lambert(4201, -dms(101, 30), dms(34, 0), dms(34, 39), dms(36, 11), 2000000),
    lambert(4202, -dms(97, 30), dms(31, 40), dms(32, 8), dms(33, 58), 2000000),
    lambert(4203, -dms(100, 20), dms(29, 40), dms(30, 7), dms(31, 53), 2000000),
    lambert(4204, -dms(99, 0), dms(27, 50), dms(28, 23), dms(30, 17), 2000000),
    lambert(4205, -dms(98, 30), dms(25, 40), dms(26, 10), dms(27, 50), 2000000),
    lambert(4301, -dms(111, 30), dms(40, 20), dms(40, 43), dms(41, 47), 2000000),
    lambert(4302, -dms(111, 30), dms(38, 20), dms(39, 1), dms(40, 39), 2000000),
    lambert(4303, -dms(111, 30), dms(36, 40), dms(37, 13), dms(38, 21), 2000000),
    transverse(4400, -dms(72, 30), dms(42, 30), 28000, 500000),
    lambert(4501, -dms(78, 30), dms(37, 40), dms(38, 2), dms(39, 12), 2000000),
    lambert(4502, -dms(78, 30), dms(36, 20), dms(36, 46), dms(37, 58), 2000000),
    lambert(4601, -dms(120, 50), dms(47, 0), dms(47, 30), dms(48, 44), 2000000),
    lambert(4602, -dms(120, 30), dms(45, 20), dms(45, 50), dms(47, 20), 2000000),
    lambert(4701, -dms(79, 30), dms(38, 30), dms(39, 0), dms(40, 15), 2000000),
    lambert(4702, -dms(81, 0), dms(37, 0), dms(37, 29), dms(38, 53), 2000000),
    lambert(4801, -dms(90, 0), dms(45, 10), dms(45, 34), dms(46, 46), 2000000),
    lambert(4802, -dms(90, 0), dms(43, 50), dms(44, 15), dms(45, 30), 2000000),
    lambert(4803, -dms(90, 0), dms(42, 0), dms(42, 44), dms(44, 4), 2000000),
    transverse(4901, -dms(105, 10), dms(40, 40), 17000, 500000),
    transverse(4902, -dms(107, 20), dms(40, 40), 17000, 500000),
    transverse(4903, -dms(108, 45), dms(40, 40), 17000, 500000),
    transverse(4904, -dms(110, 5), dms(40, 40), 17000, 500000),
    transverse(5002, -dms(142, 0), dms(54, 0), 10000, 500000),
    transverse(5003, -dms(146, 0), dms(54, 0), 10000, 500000),
    transverse(5004, -dms(150, 0), dms(54, 0), 10000, 500000),
    transverse(5005, -dms(154, 0), dms(54, 0), 10000, 500000),
    transverse(5006, -dms(158, 0), dms(54, 0), 10000, 500000),
    transverse(5007, -dms(162, 0), dms(54, 0), 10000, 700000),
    transverse(5008, -dms(166, 0), dms(54, 0), 10000, 500000),
    transverse(5009, -dms(170, 0), dms(54, 0), 10000, 600000),
    lambert(5010, -dms(176, 0), dms(51, 0), dms(51, 50), dms(53, 50), 3000000),
    transverse(5101, -dms(155, 30), dms(18, 50), 30000, 500000),
    transverse(5102, -dms(156, 40), dms(20, 20), 30000, 500000),
    transverse(5103, -dms(158, 0), dms(21, 10), 100000, 500000),
    transverse(5104, -dms(159, 30), dms(21, 50), 100000, 500000),
    transverse(5105, -dms(160, 10), dms(21, 40), 0, 500000),
    lambert(5201, -dms(66, 26), dms(17, 50), dms(18, 2), dms(18, 26), 500000),
    lambert(5202, -dms(66, 26), dms(17, 50), dms(18, 2), dms(18, 26), 500000, 100000),
    lambert(5300, -dms(170, 0), -dms(14, 16), -dms(14, 16), -dms(14, 16), 500000, 312234.65),
    // Alaska zone 1, by its centre and the azimuth of its central line, and Guam
    {5001, oblique_mercator,
     {a, b, 0.9999, -dms(36, 52, 11.6315), -dms(133, 40), dms(57, 0), 818585.5672, 575219.2451, 0, 0, 0, 0, 1}},
    {5400, polyconic, {a, b, 0, 0, dms(144, 44, 55.50254), dms(13, 28, 20.87887), 50000, 50000}},
};
// clang-format on

}  // namespace spcs27_rows

// Null for a code that names no zone of 1927.
inline const spcs27_zone* find_spcs27_zone(int code) {
    for (const spcs27_zone& zone : spcs27_rows::zones)
        if (zone.code == code) return &zone;
    return nullptr;
}

}  // namespace kor
