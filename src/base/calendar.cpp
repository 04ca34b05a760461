#include "base/calendar.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"

namespace kor {
namespace {

constexpr int seconds_of_day = 86400;
constexpr std::array month_end = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365};

std::string two_digits(int value) { return integer(value, 2, 2); }

}  // namespace

bool is_plausible(const date_time& date) {
    const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
    return within(date.year, 0, 9999) && within(date.month, 1, 12) && within(date.day, 1, 31) &&
           within(date.hour, 0, 24) && within(date.minute, 0, 60) && within(date.second, 0, 60);
}

// Both directions follow Fliegel and Van Flandern; every division truncates towards zero.
int cal2daynum(int year, int month, int day) {
    const int l = (month - 14) / 12;  // -1 in January and February
    return day - 2447094 + 1461 * (year + 4800 + l) / 4 + 367 * (month - 2 - 12 * l) / 12 -
           3 * ((year + 4900 + l) / 100) / 4;
}

date_time daynum2ymd(int daynum) {
    int l = daynum + 2483588;
    const int n = 4 * l / 146097;
    l -= (146097 * n + 3) / 4;
    const int i = 4000 * (l + 1) / 1461001;
    l += 31 - 1461 * i / 4;
    const int j = 80 * l / 2447;
    date_time date;
    date.day = l - 2447 * j / 80;
    l = j / 11;
    date.month = j + 2 - 12 * l;
    date.year = 100 * (n - 49) + i + l;
    return date;
}

double cal2realday(const date_time& date) {
    return cal2daynum(date.year, date.month, date.day) +
           (date.hour * 3600.0 + date.minute * 60.0 + date.second) / seconds_of_day;
}

date_time daynum2cal(double day) {
    day = std::clamp<double>(day, cal2daynum(0, 1, 1), cal2daynum(9999, 12, 31));
    // A millisecond more than makes up for what the day's fraction lost in rounding.
    double whole_day = std::floor(day);
    int second = static_cast<int>((day - whole_day) * seconds_of_day + 0.001);
    if (second == seconds_of_day) {
        second = 0;
        whole_day += 1;
    }
    date_time date = daynum2ymd(static_cast<int>(whole_day));
    date.hour = second / 3600;
    date.minute = second / 60 % 60;
    date.second = second % 60;
    return date;
}

void julday2cal(int year, int day_of_year, int& month, int& day) {
    if (day_of_year == 0)
        diag_print_error("Invalid Julien Day: ",
                         " Year: " + free_form(year) + ", Julein day: " + free_form(day_of_year));
    const auto last_day = [&](int m) { return month_end[m] + (m >= 2 && year % 4 == 0 ? 1 : 0); };
    month = 1;
    while (month < 12 && day_of_year > last_day(month)) ++month;
    day = day_of_year - last_day(month - 1);
}

float ramp_cos(float t, float duration) {
    return 0.5f - 0.5f * std::cos(3.1415927f * std::min(t, duration) / duration);
}

date_time intdate_parts(int code, bool* year_only) {
    date_time date;
    if (year_only) *year_only = code < 10000;
    if (code < 10000) {
        date.year = code;
        return date;
    }
    const bool one_digit_hour = code >= 100000000 && code < 1000000000;
    const int hour_unit = one_digit_hour ? 10 : 100;
    date.hour = code % hour_unit;
    code /= hour_unit;
    date.day = code % 100;
    date.month = code / 100 % 100;
    date.year = code / 10000;
    if (date.year < 100) date.year += 2000;
    return date;
}

duration_parts sec2dhms(double seconds) {
    duration_parts parts;
    parts.days = static_cast<int>(seconds / seconds_of_day);
    parts.hours = static_cast<int>(seconds / 3600 - 24.0 * parts.days);
    parts.minutes = static_cast<int>(seconds / 60 - 1440.0 * parts.days - 60.0 * parts.hours);
    const double rest =
        seconds - double(seconds_of_day) * parts.days - 3600.0 * parts.hours - 60.0 * parts.minutes;
    parts.seconds = static_cast<int>(rest);
    parts.milliseconds = static_cast<int>(std::lround((rest - parts.seconds) * 1000));
    return parts;
}

std::string time_cal2str(const date_time& date, time_detail detail) {
    std::string text = "  ";
    text += integer(date.year, 4) + "-" + two_digits(date.month) + "-" + two_digits(date.day);
    if (detail == time_detail::date) return text;
    text += ' ';
    text += two_digits(date.hour) + ":" + two_digits(date.minute) + ":" + two_digits(date.second);
    if (detail == time_detail::second) return text;
    return text + "." + integer(date.millisecond, 3, 3);
}

std::string time_sec2str(double seconds) {
    const duration_parts parts = sec2dhms(seconds);
    const std::string second = fixed(parts.seconds + parts.milliseconds / 1000.0, 7, 3) + " s";
    const std::string minutes = integer(parts.minutes, 2) + " min, ";
    const std::string hours = integer(parts.hours, 2) + " hrs, ";
    const std::string days = (parts.days > 999 ? free_form(parts.days) : integer(parts.days, 3)) + " days, ";
    if (parts.days >= 1) return days + hours + minutes + second;
    if (parts.hours >= 1) return hours + minutes + second;
    if (parts.minutes < 1) return second;
    return minutes + second;
}

}  // namespace kor
