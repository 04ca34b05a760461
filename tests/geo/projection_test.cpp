#include "geo/projection.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/messages.h"
#include "zone_points_1927.h"

namespace kor {
namespace {

proj_record record(int datum, int system, int units, int zone = 0) {
    proj_record proj;
    proj.horizontal_datum = datum;
    proj.coordinate_system = system;
    proj.horizontal_units = units;
    proj.coordinate_zone = zone;
    return proj;
}

constexpr int radians = 0, feet = 1, metres = 2, degrees = 4;
constexpr int lambert = 4, mercator = 5;

struct point {
    float x, y;
};

point converted(const proj_record& from, const proj_record& to, point p, float grid_latitude = 30) {
    proj_convert(from, to, 1, &p.x, &p.y, grid_latitude);
    return p;
}

TEST(Projection, DefaultsKeepTheZone) {
    proj_record proj = record(datum_nad83, system_utm, degrees, 15);
    proj.vertical_offset = 3;
    proj_default(proj);
    EXPECT_EQ(proj.coordinate_zone, 15);
    EXPECT_EQ(std::string(hdatum_names[proj.horizontal_datum]), "LOCAL");
    EXPECT_EQ(std::string(hsystem_names[proj.coordinate_system]), "LOCAL");
    EXPECT_EQ(std::string(hunit_names[proj.horizontal_units]), "METERS");
    EXPECT_EQ(std::string(vdatum_names[proj.vertical_datum]), "LOCAL");
    EXPECT_EQ(std::string(vunit_names[proj.vertical_units]), "METERS");
    EXPECT_EQ(proj.vertical_offset, 0);
}

TEST(Projection, PairsThatLeaveThePointsAsTheyAre) {
    struct {
        proj_record from, to;
    } const cases[] = {
        {record(datum_nad83, system_utm, metres, 15), record(datum_nad83, system_utm, metres, 16)},
        {record(datum_local, system_local, metres), record(datum_local, system_geographic, feet)},
        {record(datum_nad83, lambert, metres), record(datum_nad83, system_geographic, degrees)},
        {record(datum_nad83, system_geographic, degrees),
         record(datum_nad83, system_state_plane, metres, 2101)},
        {record(datum_nad83, system_geographic, degrees), record(datum_nad83, system_utm, metres, 0)},
        {record(datum_nad83, system_utm, metres, 0), record(datum_nad83, system_geographic, degrees)},
        {record(datum_nad83, system_state_plane, metres, 0), record(datum_nad83, system_geographic, degrees)},
        {record(datum_nad27, system_geographic, degrees),
         record(datum_nad27, system_state_plane, metres, 2500)},
        {record(datum_nad27, system_geographic, degrees), record(datum_nad27, system_utm, metres, 99)},
        {record(datum_nad27, system_geographic, degrees), record(datum_nad27, lambert, metres)},
    };
    for (const auto& c : cases)
        for (int repetition = 1; repetition <= 2; ++repetition) {
            const point p = converted(c.from, c.to, {-90.25f, 29.5f});
            EXPECT_EQ(p.x, -90.25f) << &c - cases;
            EXPECT_EQ(p.y, 29.5f) << &c - cases;
            // A run that needs the point stops; only local coordinates are meant to stay.
            point needed = p;
            const auto convert = [&] {
                proj_convert_all(c.from, c.to, 1, &needed.x, &needed.y, 30, "a point");
            };
            if (c.from.horizontal_datum == datum_local)
                EXPECT_NO_THROW(convert());
            else
                EXPECT_THROW(convert(), fatal_stop) << &c - cases;
        }
}

TEST(Projection, PairsThatEndTheRunEvenWithoutPoints) {
    struct {
        proj_record from, to;
        const char* reason;
    } const cases[] = {
        {record(datum_nad27, system_utm, metres), record(datum_nad83, system_utm, metres),
         "different Horizontal"},
        {record(datum_nad83, system_utm, metres, 15), record(datum_nad83, system_state_plane, metres, 1701),
         "STATE_PLANE"},
        {record(datum_nad83, system_state_plane, metres, 1701), record(datum_nad83, mercator, metres),
         "MERCATOR"},
    };
    for (const auto& c : cases) {
        try {
            proj_convert(c.from, c.to, 0, nullptr, nullptr, 30);
            ADD_FAILURE() << c.reason;
        } catch (const fatal_stop& stop) {
            EXPECT_NE(std::string(stop.what()).find(c.reason), std::string::npos) << stop.what();
        }
    }
}

TEST(Projection, Nad83PointsThereAndBack) {
    const proj_record geographic = record(datum_nad83, system_geographic, degrees);
    struct {
        proj_record plane;
        float grid_latitude;
        point geo, projected;
    } const cases[] = {
        {record(datum_nad83, system_utm, metres, 15), 29, {-94.8f, 29.3f}, {325173.66f, 3242568.0f}},
        {record(datum_nad83, system_utm, metres, 19), -33, {-70.2f, -33}, {387897.64f, 6348073.6f}},
        // A grid just south of the equator takes the southern northing.
        {record(datum_nad83, system_utm, metres, 25), -3, {-33, -3}, {500000, 9668407}},
        // Beyond the equator northings count on.
        {record(datum_nad83, system_utm, metres, 25), -3, {-33, 1}, {500000, 10110530}},
        {record(datum_nad83, system_utm, metres, 25), 3, {-33, -1}, {500000, -110530}},
        // The widened zones keep their central meridians.
        {record(datum_nad83, system_utm, metres, 31), 58, {3.5f, 58}, {529554.44f, 6428819.52f}},
        {record(datum_nad83, system_utm, metres, 32), 57, {8.2f, 56.7f}, {451011.95f, 6284277.98f}},
        {record(datum_nad83, system_utm, metres, 35), 79, {27.5f, 79}, {510650.41f, 8770019.63f}},
        {record(datum_nad83, system_utm, metres, 38), 86, {45, 86}, {2314145.22f, 1685854.78f}},  // polar
        {record(datum_nad83, system_state_plane, metres, 2111), 46, {-85.2f, 46.3f}, {8138653, 170142.7f}},
    };
    for (const auto& c : cases) {
        const point plane = converted(geographic, c.plane, c.geo, c.grid_latitude);
        EXPECT_NEAR(plane.x, c.projected.x, 1) << c.plane.coordinate_zone;
        EXPECT_NEAR(plane.y, c.projected.y, 1) << c.plane.coordinate_zone;
        const point back = converted(c.plane, geographic, plane, c.grid_latitude);
        EXPECT_NEAR(back.x, c.geo.x, 2e-5f) << c.plane.coordinate_zone;
        EXPECT_NEAR(back.y, c.geo.y, 1e-5f) << c.plane.coordinate_zone;
    }
}

TEST(Projection, UnitsCountInEverySystem) {
    constexpr float foot = 0.3048006f;
    const struct {
        proj_record from, to;
        point given, expected;
    } cases[] = {
        {record(datum_local, system_local, feet),
         record(datum_local, system_local, metres),
         {1000, 2000},
         {1000 * foot, 2000 * foot}},
        {record(datum_nad83, system_utm, feet, 15),
         record(datum_nad83, system_utm, metres, 15),
         {1000, 2000},
         {1000 * foot, 2000 * foot}},
        {record(datum_nad83, system_geographic, radians),
         record(datum_nad83, system_geographic, metres),
         {1, 0.5f},
         {57.29578f, 28.64789f}},  // metres are the default of every system
        {record(datum_nad83, system_utm, feet, 15),
         record(datum_nad83, system_geographic, degrees),
         {325173.66f / foot, 3242568.0f / foot},
         {-94.8f, 29.3f}},
        {record(datum_nad83, system_geographic, degrees),
         record(datum_nad83, system_utm, feet, 15),
         {-94.8f, 29.3f},
         {325173.66f / foot, 3242568.0f / foot}},
    };
    for (const auto& c : cases) {
        const point found = converted(c.from, c.to, c.given, 29);
        EXPECT_NEAR(found.x, c.expected.x, 1e-5f * std::abs(c.expected.x)) << &c - cases;
        EXPECT_NEAR(found.y, c.expected.y, 1e-5f * std::abs(c.expected.y)) << &c - cases;
    }
}

TEST(Projection, EveryUtmZoneReturnsItsPointsAtEveryLatitude) {
    const proj_record geographic = record(datum_nad83, system_geographic, degrees);
    for (int zone = 1; zone <= 60; ++zone)
        for (float latitude = -79.5f; latitude < 84; latitude += 1) {
            const proj_record utm = record(datum_nad83, system_utm, metres, zone);
            const point start = {6.0f * float(zone) - 181, latitude};
            const point back =
                converted(utm, geographic, converted(geographic, utm, start, latitude), latitude);
            ASSERT_NEAR(back.x, start.x, 4e-5f) << zone << " " << latitude;
            ASSERT_NEAR(back.y, start.y, 2e-5f) << zone << " " << latitude;
        }
}

TEST(Projection, UtmTakesLongitudesBeyondTheDateLine) {
    const proj_record geographic = record(datum_nad83, system_geographic, degrees);
    const point gulf = converted(geographic, record(datum_nad83, system_utm, metres, 15), {265.2f, 29.3f});
    EXPECT_NEAR(gulf.x, 325173.66f, 2);
    EXPECT_NEAR(gulf.y, 3242568.0f, 2);
    const point island = converted(geographic, record(datum_nad83, system_utm, metres, 60), {-179.5f, 51.5f});
    EXPECT_NEAR(island.x, 742910.67f, 1);
    EXPECT_NEAR(island.y, 5711238.78f, 1);
}

TEST(Projection, Nad27LongitudesMayCountFrom0To360) {
    const proj_record geographic = record(datum_nad27, system_geographic, degrees);
    for (const proj_record& plane : {record(datum_nad27, system_state_plane, metres, 1702),
                                     record(datum_nad27, system_utm, metres, 15)}) {
        const point west = converted(geographic, plane, {-90.5f, 29}),
                    east = converted(geographic, plane, {269.5f, 29});
        EXPECT_NEAR(west.x, east.x, 0.1);
        EXPECT_NEAR(west.y, east.y, 0.5);
    }
}

TEST(Projection, Nad27PointsThatStayGiveOneWarningForTheCall) {
    for (const proj_record& plane : {record(datum_nad27, system_state_plane, metres, 2500),
                                     record(datum_nad27, system_utm, metres, 99)}) {
        float x[] = {-90, -91, -92}, y[] = {30, 30, 30};
        testing::internal::CaptureStdout();
        proj_convert(record(datum_nad27, system_geographic, degrees), plane, 3, x, y, 30);
        const std::string said = testing::internal::GetCapturedStdout();
        EXPECT_NE(said.find("WARNING"), std::string::npos);
        EXPECT_EQ(said.find("WARNING"), said.rfind("WARNING")) << said;
    }
}

TEST(Projection, StatePlaneTakesLongitudesOfEitherCountAndCrossesTheDateLine) {
    const proj_record geographic = record(datum_nad83, system_geographic, degrees);
    const proj_record alaska = record(datum_nad83, system_state_plane, metres, 5010);
    const point west = converted(geographic, alaska, {-172.5f, 52.5f});
    for (const float longitude : {172.5f, 187.5f}) {
        const point other = converted(geographic, alaska, {longitude, 52.5f});
        EXPECT_EQ(west.x, other.x) << longitude;
        EXPECT_EQ(west.y, other.y) << longitude;
    }
    // The zone's central meridian is 176 W: the mirror image of 172 W is 180 W, that of 171 W is 179 E.
    const point p = converted(geographic, alaska, {-171, 52.5f});
    EXPECT_NEAR(converted(alaska, geographic, {2000000 - p.x, p.y}).x, 179, 2e-5);
}

TEST(Projection, Nad27PointsGoThroughTheCartographicPackage) {
    const proj_record geographic = record(datum_nad27, system_geographic, degrees);
    const proj_record utm = record(datum_nad27, system_utm, metres, 15);
    converted(geographic, record(datum_nad27, system_utm, metres, 99),
              {-90, 30});  // refused; must not linger
    const point plane = converted(geographic, utm, {-90, 30});
    EXPECT_NEAR(plane.x, 789415.5, 0.1);
    EXPECT_NEAR(plane.y, 3322395.95, 0.3);
    const point back = converted(utm, geographic, plane);
    EXPECT_NEAR(back.x, -90, 1e-5);
    EXPECT_NEAR(back.y, 30, 1e-5);
}

// Within what single precision leaves of degrees and metres
TEST(Projection, EveryNad27StatePlaneZoneThereAndBack) {
    const proj_record geographic = record(datum_nad27, system_geographic, degrees);
    for (const zone_point& known : zone_points_1927) {
        const proj_record zone = record(datum_nad27, system_state_plane, metres, known.zone);
        const point plane = converted(geographic, zone, {float(known.longitude), float(known.latitude)});
        EXPECT_NEAR(plane.x, known.easting, 0.8) << known.zone;
        EXPECT_NEAR(plane.y, known.northing, 0.4) << known.zone;
        const point back = converted(zone, geographic, {float(known.easting), float(known.northing)});
        EXPECT_NEAR(back.x, known.longitude, 1e-5) << known.zone;
        EXPECT_NEAR(back.y, known.latitude, 4e-6) << known.zone;
    }
}

// Louisiana South has its origin 2,000,000 feet of the survey east of 0.
TEST(Projection, Nad27StatePlaneInEveryKindOfFeet) {
    constexpr int us_feet = 5, international_feet = 6;
    const std::pair<int, float> cases[] = {
        {feet, 2000000}, {us_feet, 2000000}, {international_feet, 2000004}};
    for (const auto& [unit, easting] : cases) {
        const point origin =
            converted(record(datum_nad27, system_state_plane, unit, 1702),
                      record(datum_nad27, system_state_plane, metres, 1702), {easting, 1000});
        EXPECT_NEAR(origin.x, 609601.22, 0.1) << unit;
    }
}

TEST(Projection, StatePlaneZonesByName) {
    EXPECT_EQ(spzone_code("ALABAMA EAST ZONE"), 101);
    EXPECT_EQ(spzone_code("alabama_east_zone  "), 101);
    EXPECT_EQ(spzone_code("WYOMING WEST ZONE"), 4904);
    EXPECT_EQ(spzone_code("ALABAMA EAST"), 0);
    EXPECT_EQ(spzone_code(""), 0);
}

}  // namespace
}  // namespace kor
