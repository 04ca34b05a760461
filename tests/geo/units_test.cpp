#include "geo/units.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/messages.h"

namespace kor {
namespace {

float converted(float value, const char* from, const char* to) {
    unitconv_scal(from, to, value);
    return value;
}

TEST(Units, WordsAreMatchedWithoutCaseAndTrailingBlanks) {
    struct {
        const char* word;
        int kind, index;
        bool known;
    } const cases[] = {
        {"M", 3, 4, true},        {"Pa", 8, 1, true},    {"hrs       ", 2, 3, true},
        {"\xBA", 1, 2, true},     {"\272F", 5, 2, true}, {"celsius", 5, 1, true},
        {"millibar", 8, 6, true}, {"Ounce", 6, 5, true}, {"cu ft/min", 10, 5, true},
        {"", 0, 0, true},         {"   ", 0, 0, true},   {"-", 0, 0, true},
        {" m", 0, 0, false},      {"mete", 0, 0, false}, {"m|meter", 0, 0, false},
        {"meters/", 0, 0, false},
    };
    for (const auto& c : cases) {
        const unit_code code = unitconv_parse(c.word);
        EXPECT_EQ(code.kind, c.kind) << c.word;
        EXPECT_EQ(code.index, c.index) << c.word;
        EXPECT_EQ(code.known, c.known) << c.word;
    }
}

TEST(Units, FactorsOfDefinedAndDerivedUnits) {
    struct {
        const char *from, *to;
        float factor;
    } const cases[] = {
        {"mm", "um", 1000.0f},
        {"um", "mm", 0.001f},
        {"in", "ft", 1.0f / 12},
        {"deg", "rad", 0.01745329f},
        {"week", "hrs", 168.0f},
        {"yr", "day", 365.0f},
        {"knots", "m/s", 0.5144444f},
        {"km/h", "mps", 0.2777778f},
        {"fpm", "mm/s", 5.08f},
        {"ton", "lb", 2240.0f},
        {"oz/gal", "kg/m^3", 7.489152f},
        {"oz/in^3", "kg/m^3", 1729.994f},
        {"lb/in^3", "kg/m^3", 27679.90f},
        {"lb/ft^3", "kg/m^3", 16.01846f},
        {"lb/yd^3", "kg/m^3", 0.5932764f},
        {"ton/yd^3", "lb/yd^3", 2240.0f},
        {"psi", "pa", 6894.76f},
        {"inhg", "mb", 33.8639f},
        {"ppt", "ppm", 1000.0f},
        {"cfs", "m^3/s", 0.02831685f},
        {"-", "-", 1.0f},
        {" ", "#", 1.0f},
    };
    for (const auto& c : cases) {
        float offset = -1.0f;
        EXPECT_FLOAT_EQ(unitconv_factor(c.from, c.to, &offset), c.factor) << c.from << " to " << c.to;
        EXPECT_EQ(offset, 0.0f) << c.from << " to " << c.to;
    }
}

TEST(Units, TemperaturesHaveAnOffset) {
    EXPECT_FLOAT_EQ(converted(100.0f, "c", "f"), 212.0f);
    EXPECT_FLOAT_EQ(converted(0.0f, "c", "f"), 32.0f);
    EXPECT_NEAR(converted(212.0f, "f", "c"), 100.0f, 1e-4f);
    EXPECT_FLOAT_EQ(converted(273.15f, "k", "c"), 0.0f);
    EXPECT_FLOAT_EQ(converted(32.0f, "f", "r"), 491.67f);
    EXPECT_FLOAT_EQ(converted(671.67f, "r", "k"), 373.15f);
}

TEST(Units, LongVectorsAreConvertedInParallelWithTheSameResult) {
    for (int n : {0, 5000, 5001}) {
        std::vector<float> values(5002);
        for (int i = 0; i < 5002; ++i) values[i] = 0.1f * i;
        unitconv_vec("f", "c", n, values.data());
        for (int i = 0; i < n; ++i) ASSERT_EQ(values[i], converted(0.1f * i, "f", "c"));
        EXPECT_EQ(values[n], 0.1f * n);
    }
}

TEST(Units, AConversionThatCannotBeMadeEndsTheRun) {
    struct {
        const char *from, *to, *reason;
    } const cases[] = {
        {"furlong", "fathom", "Unknown \"from\" unit type: furlong"},
        {"m", "fathom", "Unknown \"to\" unit type: fathom"},
        {"hrs", "m", "units do not match"},
        {"-", "m", "\"From\" Units: -"},
    };
    for (const auto& c : cases) {
        try {
            unitconv_vec(c.from, c.to, 0, nullptr);
            ADD_FAILURE() << c.from << " to " << c.to;
        } catch (const fatal_stop& stop) {
            EXPECT_NE(std::string(stop.what()).find(c.reason), std::string::npos) << stop.what();
        }
    }
}

}  // namespace
}  // namespace kor
