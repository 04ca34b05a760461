// The tidal constituents that the program knows.
#include "base/messages.h"
#include "boundary/tidal_database.h"

namespace kor {

namespace {

constexpr tide_table constituents = {{
    {"M2", 28.9841042f, 2},   {"S2", 30.0f, 2},         {"N2", 28.4397297f, 2},   {"K1", 15.0410690f, 1},
    {"M4", 57.9682083f, 4},   {"O1", 13.9430351f, 1},   {"M6", 86.9523163f, 6},   {"MK3", 44.0251732f, 3},
    {"S4", 60.0f, 4},         {"MN4", 57.4238319f, 4},  {"NU2", 28.5125828f, 2},  {"S6", 90.0f, 6},
    {"MU2", 27.9682083f, 2},  {"2N2", 27.8953552f, 2},  {"OO1", 16.1391010f, 1},  {"LDA2", 29.4556255f, 2},
    {"S1", 15.0f, 1},         {"M1", 14.4966936f, 1},   {"J1", 15.5854435f, 1},   {"MM", 0.5443747f, 0},
    {"SSA", 0.0821373f, 0},   {"SA", 0.0410686f, 0},    {"MSF", 1.0158958f, 0},   {"MF", 1.0980331f, 0},
    {"RHO1", 13.4715147f, 1}, {"Q1", 13.3986607f, 1},   {"T2", 29.9589329f, 2},   {"R2", 30.0410671f, 2},
    {"2Q1", 12.8542862f, 1},  {"P1", 14.9589310f, 1},   {"2SM2", 31.0158958f, 2}, {"M3", 43.4761581f, 3},
    {"L2", 29.5284786f, 2},   {"2MK3", 42.9271393f, 3}, {"K2", 30.0821381f, 2},   {"M8", 115.9364166f, 8},
    {"MS4", 58.9841042f, 4},
}};

}  // namespace

// Stands in for the factors and arguments of the years from 1850 to 2050, which are not built yet: other
// years have none.
tide_table tide_const_table(int year) {
    if (year >= 1850 && year <= 2050)
        diag_print_error("Nodal factors of tidal constituents are not available yet",
                         "  Cards: TIDAL_CONSTITUENTS_BEGIN, TIDAL_BEGIN");
    return constituents;
}

}  // namespace kor
