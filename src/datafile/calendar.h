#pragma once

#include "datafile/model_call.h"

namespace kor {

// Calendar dates and Julian days (day 0 begins at noon of 1 January 4713 BC). `ad` tells the era; there is no
// year 0. A year 0 and the days dropped in October 1582 give -1 and leave `julian` as it was.
zl_id zlCalendarToJulian(bool ad, int year, int month, int day, int hour, int minute, int second,
                         double& julian);
zl_id zlJulianToCalendar(bool& ad, int& year, int& month, int& day, int& hour, int& minute, int& second,
                         double julian);

inline constexpr model_call<zlCalendarToJulian> zelb_calendar_to_julian{};
inline constexpr model_call<zlJulianToCalendar> zelb_julian_to_calendar{};

}  // namespace kor
