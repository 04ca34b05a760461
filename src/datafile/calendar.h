#pragma once

#include "datafile/model_call.h"

namespace kor {

// Calendar dates and Julian days (day 0 begins at noon of 1 January 4713 BC). `ad` tells the era; there is no
// year 0. A date that never was (in a year 0, or dropped in October 1582) gives -1, and so does a day whose
// year is too large for an int; the results are then as they were.
zl_id zlCalendarToJulian(bool ad, int year, int month, int day, int hour, int minute, int second,
                         double& julian);
zl_id zlJulianToCalendar(bool& ad, int& year, int& month, int& day, int& hour, int& minute, int& second,
                         double julian);

inline constexpr model_call<zlCalendarToJulian> zelb_calendar_to_julian{};
inline constexpr model_call<zlJulianToCalendar> zelb_julian_to_calendar{};

}  // namespace kor
