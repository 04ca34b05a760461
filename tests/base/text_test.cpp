#include "base/text.h"

#include <gtest/gtest.h>

#include <limits>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/text_output.h"
#include "base/text_stream.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(Text, FilePartsSplitAtTheLastSeparatorAndTheLastDotBehindIt) {
    const struct {
        const char *path, *folder, *name, *extension;
    } cases[] = {
        {"a\\b/grid.tel.h5  ", "a\\b/", "grid.tel", "h5"},
        {"grid", "", "grid", ""},
        {"run/", "run/", "", ""},
        {".h5", "", "", "h5"},
        {"data.old/grid", "data.old/", "grid", ""},
        {"grid.", "", "grid", ""},
        {"", "", "", ""},
    };
    for (const auto& c : cases) {
        const path_parts parts = fileparts(c.path);
        EXPECT_EQ(parts.folder, c.folder) << c.path;
        EXPECT_EQ(parts.name, c.name) << c.path;
        EXPECT_EQ(parts.extension, c.extension) << c.path;
    }
    EXPECT_EQ(strip_quotes("a \"b c\" d"), "b c");
    EXPECT_EQ(strip_quotes("one \" mark"), "one \" mark");
    EXPECT_EQ(uppercase("a-z\xe9_9"), "A-Z\xe9_9");
}

TEST(TextStream, DeliversLinesOfAnyEndingAndStepsBack) {
    text_stream in = text_stream::from_text("one\r\n\ntwo");
    std::string_view line;
    for (const char* expected : {"one", "", "two"}) {
        ASSERT_TRUE(in.next_line(line));
        EXPECT_EQ(line, expected);
    }
    EXPECT_EQ(in.line_number(), 3);
    EXPECT_FALSE(in.next_line(line));
    in.step_back();
    ASSERT_TRUE(in.next_line(line));
    EXPECT_EQ(line, "two");
}

TEST(FreeReader, ReadsEveryFormOfField) {
    const struct {
        const char* text;
        int a;
        float b;
        const char* c;
        read_status status;
    } cases[] = {
        {"1 2.5 three", 1, 2.5f, "three", read_status::ok},
        {" 1 , 2.5,'three, 4/5' rest", 1, 2.5f, "three, 4/5", read_status::ok},
        {"1,,three", 1, -1, "three", read_status::ok},
        {",2.5", -1, 2.5f, "-", read_status::end_of_data},
        {"1 / 2", 1, -1, "-", read_status::ok},
        {"1 1.5D+1 m/s", 1, 15, "m", read_status::ok},
        {"1 +25-1 \"it\"\"s\"", 1, 2.5f, "it\"s", read_status::ok},
        {"2*3 x", 3, 3, "x", read_status::ok},
        {"2* x", -1, -1, "x", read_status::ok},
        {"1\n\n2\t\nthree", 1, 2, "three", read_status::ok},
        {"1.5 2 x", -1, -1, "-", read_status::bad_value},
        {"1 2x x", 1, -1, "-", read_status::bad_value},
        {"1 1e99 x", 1, -1, "-", read_status::bad_value},
        {"1 nan x", 1, -1, "-", read_status::bad_value},
        {"99999999999 2 x", -1, -1, "-", read_status::bad_value},
        {"1 2", 1, 2, "-", read_status::end_of_data},
        {"", -1, -1, "-", read_status::end_of_data},
    };
    for (const auto& c : cases) {
        int a = -1;
        float b = -1;
        std::string text = "-";
        text_stream in = text_stream::from_text(c.text);
        EXPECT_EQ(read_free(in, a, b, text), c.status) << c.text;
        EXPECT_EQ(a, c.a) << c.text;
        EXPECT_EQ(b, c.b) << c.text;
        EXPECT_EQ(text, c.c) << c.text;
    }
}

TEST(FixedText, KeepsTheWidth) {
    EXPECT_EQ(fixed(3.14159, 8, 3), "   3.142");
    EXPECT_EQ(fixed(0.5, 3, 2), ".50");
    EXPECT_EQ(fixed(-0.5, 4, 2), "-.50");
    EXPECT_EQ(fixed(123.4, 4, 1), "****");
    EXPECT_EQ(integer(-7, 4, 2), " -07");
    EXPECT_EQ(integer(12345, 4), "****");
    EXPECT_EQ(exponent(3.14159, 10, 3), " 0.314E+01");
    EXPECT_EQ(exponent(0.99999, 9, 3), "0.100E+01");
    EXPECT_EQ(exponent(0.0, 9, 3), "0.000E+00");
    EXPECT_EQ(scientific(-0.000314159, 10, 2), " -3.14E-04");
    EXPECT_EQ(scientific(1e-120, 9, 2), " 1.00-120");
    EXPECT_EQ(fixed(std::numeric_limits<double>::quiet_NaN(), 5, 1), "  NaN");
    EXPECT_EQ(free_form(0.1f), "0.1");
}

TEST(Text, AResultThatIsNoNumberIsReportedInEveryForm) {
    const temp_folder folder;
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(),
                    inf = std::numeric_limits<float>::infinity();
    int n = 0;
    for (const std::string& text :
         {free_form(nan), free_form(-inf), fixed(nan, 8, 3), scientific(inf, 12, 4), free_form(1.0e-20f)}) {
        text_output out(folder.file(std::to_string(++n)));
        testing::internal::CaptureStdout();
        out.numbers(" 1.5 " + text);
        EXPECT_EQ(testing::internal::GetCapturedStdout().empty(), n == 5) << text;
    }
}

}  // namespace
}  // namespace kor
