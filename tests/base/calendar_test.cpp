#include "base/calendar.h"

#include <gtest/gtest.h>

#include <string>

#include "base/clocks.h"
#include "base/fixed_text.h"
#include "base/messages.h"

namespace kor {
namespace {

std::string text_of(const date_time& t) { return time_cal2str(t, time_detail::second); }

TEST(Calendar, EveryDayThereAndBackInItsOrder) {
    const int month_days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    int daynum = cal2daynum(1900, 1, 1);
    ASSERT_EQ(daynum, 2);
    for (int year = 1900; year <= 2100; ++year)
        for (int month = 1; month <= 12; ++month) {
            const bool leap = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
            const int days = month_days[month - 1] + (month == 2 && leap);
            for (int day = 1; day <= days; ++day, ++daynum) {
                ASSERT_EQ(cal2daynum(year, month, day), daynum);
                const date_time date = daynum2ymd(daynum);
                ASSERT_TRUE(date.year == year && date.month == month && date.day == day) << daynum;
            }
        }
    EXPECT_EQ(cal2daynum(2000, 1, 1), 36526);
    EXPECT_EQ(cal2daynum(1899, 12, 30), 0);
}

TEST(Calendar, RealDaysKeepTheSecond) {
    EXPECT_EQ(cal2realday({2014, 5, 20, 12}), 41779.5);
    for (int second = 0; second < 86400; second += 7) {
        const date_time date = {2014, 12, 31, second / 3600, second / 60 % 60, second % 60};
        ASSERT_EQ(text_of(daynum2cal(cal2realday(date))), text_of(date));
    }
    EXPECT_EQ(text_of(daynum2cal(41779.9999999999)), "  2014-05-21 00:00:00");
}

TEST(Calendar, DaysOfTheYear) {
    struct {
        int year, day_of_year, month, day;
    } const cases[] = {{2012, 60, 2, 29}, {2013, 60, 3, 1},    {1900, 60, 2, 29},   {2013, 1, 1, 1},
                       {2013, 31, 1, 31}, {2013, 365, 12, 31}, {2012, 366, 12, 31}, {2013, 366, 12, 32}};
    for (const auto& c : cases) {
        int month, day;
        julday2cal(c.year, c.day_of_year, month, day);
        EXPECT_EQ(month, c.month) << c.year << " " << c.day_of_year;
        EXPECT_EQ(day, c.day) << c.year << " " << c.day_of_year;
    }
    int month, day;
    EXPECT_THROW(julday2cal(2013, 0, month, day), fatal_stop);
}

TEST(Calendar, DateCodesAreReadByTheirLength) {
    struct {
        int code;
        const char* text;
        bool year_only;
    } const cases[] = {
        {52012, "  2000-05-20 12:00:00", false},     {112012, "  2000-11-20 12:00:00", false},
        {4052012, "  2004-05-20 12:00:00", false},   {14052012, "  2014-05-20 12:00:00", false},
        {201405209, "  2014-05-20 09:00:00", false}, {2014052012, "  2014-05-20 12:00:00", false},
        {2014, "  2014-00-00 00:00:00", true},       {9999, "  9999-00-00 00:00:00", true},
    };
    for (const auto& c : cases) {
        bool year_only;
        EXPECT_EQ(text_of(intdate_parts(c.code, &year_only)), c.text) << c.code;
        EXPECT_EQ(year_only, c.year_only) << c.code;
    }
}

TEST(Calendar, Texts) {
    const date_time date = {2014, 5, 20, 13, 45, 7, 89};
    EXPECT_EQ(time_cal2str(date, time_detail::date), "  2014-05-20");
    EXPECT_EQ(time_cal2str(date, time_detail::millisecond), "  2014-05-20 13:45:07.089");
    EXPECT_EQ(time_cal2str({12014, 100, 1}, time_detail::date), "  ****-**-01");
    struct {
        double seconds;
        const char* text;
    } const cases[] = {
        {0, "  0.000 s"},
        {42.25, " 42.250 s"},
        {59.9996, " 60.000 s"},
        {60, " 1 min,   0.000 s"},
        {3725.5, " 1 hrs,  2 min,   5.500 s"},
        {90061, "  1 days,  1 hrs,  1 min,   1.000 s"},
    };
    for (const auto& c : cases) EXPECT_EQ(time_sec2str(c.seconds), c.text);
}

TEST(Calendar, StartUpRamp) {
    EXPECT_FLOAT_EQ(ramp_cos(0, 2), 0);
    EXPECT_FLOAT_EQ(ramp_cos(0.5f, 2), 0.14644661f);
    EXPECT_FLOAT_EQ(ramp_cos(1, 2), 0.5f);
    EXPECT_FLOAT_EQ(ramp_cos(5, 2), 1);
}

TEST(Clocks, StopWatchesAddUpTheirIntervals) {
    EXPECT_DOUBLE_EQ(wall_seconds({2000, 1, 1, 0, 0, 1, 500}), 36526 * 86400.0 + 1.5);
    watch_default();
    watch_init();
    const int index = watch_start("solver");
    watches[0].clock_start -= 100;  // as if it had been started earlier
    watch_start("solver");          // running already: a warning and the first start stays
    watch_stop("solver");
    watch_start("solver");
    watches[0].clock_start -= 20;
    watch_stop(index);
    EXPECT_NEAR(watches[0].clock_total, 120, 5);
    EXPECT_FALSE(watches[0].running);

    testing::internal::CaptureStdout();
    watch_report();
    const std::string report = testing::internal::GetCapturedStdout();
    EXPECT_NE(report.find("\n " + left("solver", 30) + "  120.0"), std::string::npos) << report;

    EXPECT_THROW(watch_stop("never started"), fatal_stop);
    EXPECT_THROW(watch_stop(51), fatal_stop);
    for (int i = 3; i <= max_watches; ++i) EXPECT_EQ(watch_index("watch " + std::to_string(i)), i);
    EXPECT_THROW(watch_start("one too many"), fatal_stop);
    watch_free();
    EXPECT_TRUE(watches.empty());
}

}  // namespace
}  // namespace kor
