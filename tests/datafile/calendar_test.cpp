#include "datafile/calendar.h"

#include <gtest/gtest.h>

#include <cmath>

namespace kor {
namespace {

struct moment {
    bool ad;
    int year, month, day, hour, minute, second;
    bool operator==(const moment&) const = default;
};

std::ostream& operator<<(std::ostream& out, const moment& m) {
    return out << (m.ad ? "AD " : "BC ") << m.year << '-' << m.month << '-' << m.day << ' ' << m.hour << ':'
               << m.minute << ':' << m.second;
}

double to_julian(const moment& m) {
    double julian = -1234;
    zl_id status = 0;
    zelb_calendar_to_julian(m.ad, m.year, m.month, m.day, m.hour, m.minute, m.second, julian, status);
    EXPECT_EQ(status, 1) << m;
    return julian;
}

moment to_calendar(double julian) {
    moment m{};
    EXPECT_EQ(zlJulianToCalendar(m.ad, m.year, m.month, m.day, m.hour, m.minute, m.second, julian), 1);
    return m;
}

TEST(ZelbCalendar, KnownDaysThereAndBack) {
    const struct {
        moment date;
        double julian;
    } cases[] = {
        {{true, 2000, 1, 1, 12, 0, 0}, 2451545.0},   {{true, 2000, 1, 1, 0, 0, 0}, 2451544.5},
        {{true, 1858, 11, 17, 0, 0, 0}, 2400000.5},  {{true, 1899, 12, 30, 0, 0, 0}, 2415018.5},
        {{true, 1582, 10, 15, 12, 0, 0}, 2299161.0}, {{true, 1582, 10, 4, 12, 0, 0}, 2299160.0},
        {{false, 1582, 10, 10, 0, 0, 0}, 1143879.5}, {{false, 4713, 1, 1, 12, 0, 0}, 0.0},
        {{false, 1, 12, 31, 0, 0, 0}, 1721422.5},    {{true, 1, 1, 1, 0, 0, 0}, 1721423.5},
        {{false, 2014, 5, 20, 0, 0, 0}, 985948.5},   {{true, 2014, 5, 20, 0, 0, 0}, 2456797.5},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(to_julian(c.date), c.julian) << c.date;
        EXPECT_EQ(to_calendar(c.julian), c.date);
    }
    // The reform is tested on the whole day number, so its first morning is given in the old calendar.
    EXPECT_EQ(to_julian({true, 1582, 10, 15, 0, 0, 0}), 2299160.5);
    EXPECT_EQ(to_calendar(2299160.5), (moment{true, 1582, 10, 5, 0, 0, 0}));
}

TEST(ZelbCalendar, RefusesDaysThatNeverWere) {
    double julian = 7;
    EXPECT_EQ(zlCalendarToJulian(true, 0, 1, 1, 0, 0, 0, julian), -1);
    EXPECT_EQ(zlCalendarToJulian(false, 0, 1, 1, 0, 0, 0, julian), -1);
    EXPECT_EQ(zlCalendarToJulian(true, 1582, 10, 5, 0, 0, 0, julian), -1);
    EXPECT_EQ(zlCalendarToJulian(true, 1582, 10, 14, 23, 0, 0, julian), -1);
    EXPECT_EQ(julian, 7);
    moment m{};
    for (const double day : {1e300, -1e13, std::nan("")})  // as a damaged file may hold
        EXPECT_EQ(zlJulianToCalendar(m.ad, m.year, m.month, m.day, m.hour, m.minute, m.second, day), -1);
}

TEST(ZelbCalendar, EveryDayOfSixCenturiesAtAnyHour) {
    const int month_days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    double expected = 2299238.5;  // midnight of 1 January 1583
    for (int year = 1583; year <= 2200; ++year) {
        const bool leap = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
        for (int month = 1; month <= 12; ++month) {
            const int days = month_days[month - 1] + (month == 2 && leap);
            for (int day = 1; day <= days; ++day, ++expected) {
                ASSERT_EQ(to_julian({true, year, month, day, 0, 0, 0}), expected);
                for (const int hour : {0, 7, 13, 23}) {
                    const moment date{true, year, month, day, hour, 59, 58};
                    ASSERT_EQ(to_calendar(to_julian(date)), date);
                }
            }
        }
    }
}

TEST(ZelbCalendar, RoundedSecondsCarryAsFarAsTheYear) {
    const double second = 1.0 / 86400;
    EXPECT_EQ(to_calendar(2456689.5 - 0.6 * second), (moment{true, 2014, 1, 31, 23, 59, 59}));
    EXPECT_EQ(to_calendar(2456689.5 - 0.3 * second), (moment{true, 2014, 2, 1, 0, 0, 0}));
    EXPECT_EQ(to_calendar(2451544.5 - 0.3 * second), (moment{true, 2000, 1, 1, 0, 0, 0}));
    EXPECT_EQ(to_calendar(2451545.0 - 0.3 * second), (moment{true, 2000, 1, 1, 12, 0, 0}));
}

}  // namespace
}  // namespace kor
