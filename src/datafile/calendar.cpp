// Calendar dates and Julian days: the Gregorian calendar from 15 October 1582 on, the Julian calendar before,
// eras with no year 0 between them.
#include "datafile/calendar.h"

#include <cmath>

namespace kor {

namespace {
constexpr double first_gregorian_day = 2299161;  // noon of 15 October 1582
constexpr double latest_day = 7e11;              // its year still fits an int
}  // namespace

zl_id zlCalendarToJulian(bool ad, int year, int month, int day, int hour, int minute, int second,
                         double& julian) {
    const bool dropped_by_reform = ad && year == 1582 && month == 10 && day >= 5 && day <= 14;
    if (year == 0 || dropped_by_reform) return -1;

    const double y = ad ? year : 1.0 - year;  // 1 BC is 0, 2 BC is -1
    const double jy = month > 2 ? y : y - 1;  // a year that begins in March
    const double jm = month > 2 ? month + 1.0 : month + 13.0;
    double day_number = std::floor(std::floor(365.25 * jy) + std::floor(30.6001 * jm) + day + 1720995);
    const double reform = 15 + 31 * (10 + 12 * 1582.0);
    if (day + 31 * (month + 12 * y) >= reform) {
        const double century = std::floor(0.01 * jy);
        day_number += 2 - century + std::floor(0.25 * century);
    }
    double since_noon = hour / 24.0 - 0.5;
    if (since_noon < 0) {
        since_noon += 1;
        day_number -= 1;
    }
    julian = day_number + (since_noon + (minute + second / 60.0) / 60.0 / 24.0);
    return 1;
}

zl_id zlJulianToCalendar(bool& ad, int& year, int& month, int& day, int& hour, int& minute, int& second,
                         double julian) {
    if (!(std::fabs(julian) <= latest_day)) return -1;
    const double whole = std::floor(julian);
    const double midnight_day = std::floor(julian + 0.5);  // the same from midnight to midnight
    double shifted = whole;
    // The reform is tested on the whole day number: the morning of 15 October 1582 still counts as Julian.
    if (whole >= first_gregorian_day) {
        const double century = std::floor((midnight_day - 1867216 - 0.25) / 36524.25);
        shifted += 1 + century - std::floor(0.25 * century);
    }
    double since_midnight = julian - whole + 0.5;
    if (since_midnight >= 1) {
        since_midnight -= 1;
        shifted += 1;
    }

    const double b = shifted + 1524;
    const double c = std::floor(6680 + (b - 2439870 - 122.1) / 365.25);
    const double d = std::floor(365.25 * c);
    const double e = std::floor((b - d) / 30.6001);
    const double hours = 24 * since_midnight;
    const double minutes = (hours - std::floor(hours)) * 60;
    const double seconds = (minutes - std::floor(minutes)) * 60;
    hour = static_cast<int>(hours);
    minute = static_cast<int>(minutes);
    second = static_cast<int>(seconds);
    if (seconds - second > 0.5) ++second;
    if (second == 60) {
        second = 0;
        ++minute;
    }
    if (minute == 60) {
        minute = 0;
        ++hour;
    }
    if (hour == 24)  // rounded up into the next day: that day's date, at its midnight
        return zlJulianToCalendar(ad, year, month, day, hour, minute, second, midnight_day + 0.5);

    day = static_cast<int>(std::floor(b - d - std::floor(30.6001 * e)));
    month = static_cast<int>(e) - 1;
    if (month > 12) month -= 12;
    year = static_cast<int>(c) - 4715;
    if (month > 2) --year;
    if (year <= 0) --year;
    ad = year > 0;
    if (!ad) year = -year;
    return 1;
}

}  // namespace kor
