// Dates, day numbers and their texts. Day 0 is 1899-12-30 on the Gregorian calendar; a real day number
// carries the time of day as its fraction. Day numbers are double: near day 40000 a float steps by 5.6
// minutes.
#pragma once

#include <string>

namespace kor {

struct date_time {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
};

bool is_plausible(const date_time& date);  // every part lies in its range
int cal2daynum(int year, int month, int day);
date_time daynum2ymd(int daynum);
double cal2realday(const date_time& date);  // milliseconds do not count
date_time daynum2cal(double day);           // cut to whole seconds, and to years of four digits
void julday2cal(int year, int day_of_year, int& month, int& day);  // years divisible by 4 are leap years

// Start-up ramp: 0 at t = 0, 1 from t = duration on.
float ramp_cos(float t, float duration);

// A date written as a number, read by its count of digits: yyyymmddhh, yymmddhh, mmddhh, or a year alone.
date_time intdate_parts(int code, bool* year_only = nullptr);

// A duration in days, hours, minutes, seconds and milliseconds.
struct duration_parts {
    int days, hours, minutes, seconds, milliseconds;
};
duration_parts sec2dhms(double seconds);

enum class time_detail { date, second, millisecond };
std::string time_cal2str(const date_time& date, time_detail detail);  // "  2014-05-20 13:45:07.089"
std::string time_sec2str(double seconds);                             // " 1 hrs,  2 min,   5.500 s"

}  // namespace kor
