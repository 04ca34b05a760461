// Comparisons of texts and lists that show both sides when they fail.
#pragma once

#include <gtest/gtest.h>

#include <span>
#include <vector>

#define EXPECT_CONTAINS(text, part) EXPECT_PRED_FORMAT2(testing::IsSubstring, std::string(part), text)

namespace kor {

inline void expect_values(std::span<const float> values, const std::vector<double>& expected) {
    ASSERT_EQ(values.size(), expected.size());
    for (std::size_t n = 0; n < values.size(); ++n)
        EXPECT_NEAR(values[n], expected[n], 1e-6) << "value " << n + 1;
}

}  // namespace kor
