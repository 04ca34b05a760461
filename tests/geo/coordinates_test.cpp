#include <gtest/gtest.h>

#include <cmath>

#include "geo/ellipsoid.h"
#include "geo/spcs83.h"
#include "geo/spcs83_zones.h"
#include "geo/utm.h"
#include "zone_points.h"

namespace kor {
namespace {

constexpr double millimetre = 1e-3;

void expect_projected(const zone_point& p) {
    double northing = 0, easting = 0;
    EXPECT_TRUE(geo_to_spcs83(-p.longitude, p.latitude, p.zone, northing, easting)) << p.zone;
    EXPECT_NEAR(easting, p.easting, millimetre) << p.zone;
    EXPECT_NEAR(northing, p.northing, millimetre) << p.zone;
}

// Values of an independent projection library; longitudes east.
TEST(StatePlane, ReferencePointsOfEveryProjection) {
    const zone_point cases[] = {
        {101, -86.5, 33.2, 137840.721, 299573.602},    {5001, -134.5, 58.3, 769809.503, 720165.534},
        {5010, -170.5, 52.5, 1373091.824, 181180.433}, {2111, -85.2, 46.3, 8138653.067, 170142.738},
        {3200, -77.9, 34.2, 710987.638, 50482.642},    {5105, -160.05, 21.9, 512055.685, 25840.963},
    };
    for (const zone_point& point : cases) expect_projected(point);
}

TEST(StatePlane, EveryZoneHasItsPublishedConstants) {
    for (const zone_point& point : zone_points) expect_projected(point);
}

TEST(StatePlane, EveryZoneReturnsItsPoints) {
    int zones = 0;
    for (const spcs83_zone& zone : spcs83_rows::table) {
        if (zone.projection == spcs83_projection::none) continue;
        ++zones;
        for (double dlat : {0.0, 0.7, 2.5})
            for (double dlon : {-1.5, 0.0, 1.5}) {
                const double latitude = zone.origin_latitude + dlat, west = zone.central_meridian + dlon;
                double northing, easting, phi, lambda;
                geo_to_spcs83(west, latitude, zone.code, northing, easting);
                spcs83_to_geo(northing, easting, zone.code, phi, lambda);
                EXPECT_NEAR(phi / degree, latitude, 1e-9) << zone.code;
                EXPECT_NEAR(lambda / degree, west, 1e-9) << zone.code;
                if (dlat == 0 && dlon == 0 && zone.projection != spcs83_projection::oblique_mercator) {
                    EXPECT_NEAR(easting, zone.false_easting, 1e-6) << zone.code;
                    EXPECT_NEAR(northing, zone.false_northing, 1e-6) << zone.code;
                }
            }
    }
    EXPECT_EQ(zones, 124);
}

TEST(StatePlane, ZonesWithoutConstantsAreReportedAndChangeNothing) {
    struct {
        int zone;
        const char *forward, *inverse;
    } const cases[] = {
        {0, "", ""},
        {2101, " IMPROPER STATE ZONE CODE-2101\n", "0IMPROPER STATE ZONE CODE-2101\n"},
        {99, " IMPROPER STATE ZONE CODE-  99\n", "0IMPROPER STATE ZONE CODE-  99\n"},
        {5300, " THE ZONE CONSTANTS ARE NOT YET AVAILABLE FOR -5300\n",
         "0THE ZONE CONSTANTS ARE NOT YET AVAILABLE FOR -5300\n"},
    };
    for (const auto& c : cases) {
        double first = 1, second = 2;
        testing::internal::CaptureStdout();
        EXPECT_FALSE(geo_to_spcs83(80, 30, c.zone, first, second));
        EXPECT_EQ(testing::internal::GetCapturedStdout(), c.forward);
        testing::internal::CaptureStdout();
        EXPECT_FALSE(spcs83_to_geo(80, 30, c.zone, first, second));
        EXPECT_EQ(testing::internal::GetCapturedStdout(), c.inverse);
        EXPECT_EQ(first, 1);
        EXPECT_EQ(second, 2);
    }
}

TEST(Utm, ZoneDataOfPlaces) {
    struct {
        double longitude, latitude;
        int number, band;
        double central_meridian;
    } const cases[] = {
        {-177, 30, 1, 14, -177}, {9, 60, 32, 18, 7.5}, {2, 60, 31, 18, 1.5},   {3, 75, 31, 19, 4.5},
        {40, 75, 37, 19, 37.5},  {12, 85, 33, 21, 0},  {180, 10, 61, 11, 183}, {-70.2, -33, 19, 6, -69},
    };
    for (const auto& c : cases) {
        const utm_zone_data zone = utm_zone(c.longitude, c.latitude);
        EXPECT_EQ(zone.number, c.number) << c.longitude << " " << c.latitude;
        EXPECT_EQ(zone.band, c.band) << c.longitude << " " << c.latitude;
        EXPECT_DOUBLE_EQ(zone.central_meridian / degree, c.central_meridian)
            << c.longitude << " " << c.latitude;
    }
}

// The first three points are values of an independent projection library.
TEST(Utm, PointsThereAndBack) {
    struct {
        double longitude, latitude, easting, northing;
    } const cases[] = {
        {-94.8, 29.3, 325173.659, 3242567.996},
        {-70.2, -33, 387897.639, 6348073.629},
        {45, 86, 2314145.219, 1685854.781},
        {-93, 0, 500000, 0},
        {0, 90, 2000000, 2000000},
        {0, -90, 2000000, 2000000},
        {45, -86, 2314145.219, 2314145.219},  // the northern point's mirror image
    };
    for (const auto& c : cases) {
        const utm_zone_data zone = utm_zone(c.longitude, c.latitude);
        double easting = 0, northing = 0, longitude = 0, latitude = 0;
        ll2utm(c.longitude, c.latitude, zone.central_meridian, wgs_84, easting, northing);
        EXPECT_NEAR(easting, c.easting, millimetre) << c.latitude;
        EXPECT_NEAR(northing, c.northing, millimetre) << c.latitude;
        utm2ll(easting, northing, zone.number, zone.band, wgs_84, longitude, latitude);
        EXPECT_NEAR(latitude, c.latitude, 1e-8);
        if (std::abs(c.latitude) < 90) {
            EXPECT_NEAR(longitude, c.longitude, 1e-8) << c.latitude;
        }
    }
}

TEST(Utm, UnknownEllipsoidsAndZonesAreReportedAndChangeNothing) {
    double x = 1, y = 2;
    testing::internal::CaptureStdout();
    ll2utm(0, 0, 0, 4, x, y);
    utm2ll(0, 0, 15, 10, 0, x, y);
    utm2ll(0, 0, 62, 10, wgs_84, x, y);
    utm2ll(0, 0, 0, 10, wgs_84, x, y);
    const std::string said = testing::internal::GetCapturedStdout();
    EXPECT_NE(said.find("Unknown datum: 4"), std::string::npos) << said;
    EXPECT_NE(said.find("Unknown datum: 0"), std::string::npos) << said;
    EXPECT_NE(said.find("Invalid grid zone format: 62 10"), std::string::npos) << said;
    EXPECT_NE(said.find("Unable to translate UTM to LL"), std::string::npos) << said;
    EXPECT_EQ(x, 1);
    EXPECT_EQ(y, 2);
}

}  // namespace
}  // namespace kor
