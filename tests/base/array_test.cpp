#include "base/array.h"

#include <gtest/gtest.h>

#include <numeric>

namespace kor {
namespace {

TEST(Array, FirstIndexRunsFastestAndCountsFromItsFirstValue) {
    array3<int> a(2, 3, 4);
    std::iota(a.begin(), a.end(), 0);
    EXPECT_EQ(a(1, 1, 1), 0);
    EXPECT_EQ(a(2, 1, 1), 1);
    EXPECT_EQ(a(1, 2, 1), 2);
    EXPECT_EQ(a(2, 3, 4), 23);

    array2<int> from_zero;
    from_zero.alloc_range(0, 2, -1, 1);
    std::iota(from_zero.begin(), from_zero.end(), 0);
    EXPECT_EQ(from_zero(0, -1), 0);
    EXPECT_EQ(from_zero(2, 1), 8);

    array3<int> copy = a;
    a.fill(7);
    EXPECT_EQ(copy(2, 3, 4), 23);
    copy.release();
    EXPECT_TRUE(copy.empty());
    EXPECT_TRUE(array1<float>(-3).empty());
}

#ifndef NDEBUG
TEST(ArrayDeathTest, IndexOutsideStopsInCheckedBuilds) {
    cell_array<float> a(3);
    EXPECT_DEATH(a(0) = 1, "array index 0 outside 1..3");
    EXPECT_DEATH(a(4) = 1, "array index 4 outside 1..3");
}
#endif

}  // namespace
}  // namespace kor
