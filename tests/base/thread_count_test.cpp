// How many threads a run takes beside other programs.
#include "base/thread_count.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace kor {
namespace {

TEST(ThreadChoice, LeavesBusyProcessorsAndTakesThemBack) {
    struct look {
        double seconds, lost;
        int threads;  // to go on with
    };
    struct {
        std::string name;
        int most;
        std::vector<look> looks;
    } const cases[] = {
        {"a quiet computer", 8, {{0.05, 0.001, 8}, {0.3, 0.03, 8}}},
        {"64 threads, each with the waits of a quiet computer", 64, {{0.05, 0.12, 64}, {0.05, 0.12, 64}}},
        {"a short program", 8, {{0.05, 1, 8}, {0.05, 0.001, 8}, {0.05, 1, 8}}},
        {"one that is gone after 0.1 s", 8, {{0.05, 1, 8}, {0.05, 1, 7}, {0.05, 0, 8}, {0.05, 0, 8}}},
        // A thread that is added in vain for 0.1 s is added again 5 s later, and others at once where it
        // stays.
        {"one that stays a while",
         8,
         {{0.05, 1, 8},
          {0.05, 2, 6},
          {0.05, 0, 7},
          {0.05, 1, 7},
          {0.05, 1, 6},
          {4.8, 0, 6},
          {0.2, 0, 7},
          {0.05, 0, 8}}},
        {"one that works by fits and starts",
         8,
         {{0.05, 1, 8},
          {0.05, 1, 7},
          {0.05, 0, 8},
          {0.2, 0, 8},
          {0.05, 1, 8},
          {0.05, 1, 7},
          {4, 0, 7},
          {1, 0, 8}}},
        {"one that comes seldom",
         8,
         {{0.05, 1, 8}, {0.05, 1, 7}, {0.05, 0, 8}, {9, 0, 8}, {0.05, 1, 8}, {0.05, 1, 7}, {0.05, 0, 8}}},
        {"slow iterations of a large grid",
         8,
         {{3, 1, 8}, {3, 1, 7}, {1, 0, 8}, {3, 1, 8}, {3, 1, 7}, {290, 0, 7}, {9, 0, 8}}},
        {"a run that starts with as many", 8, {{0.05, 3.7, 8}, {0.05, 3.7, 4}, {0.05, 1, 3}, {0.05, 0, 4}}},
        {"more programs than processors",
         3,
         {{0.05, 1, 3}, {0.05, 1, 2}, {0.05, 0.9, 1}, {0.05, 0.5, 1}, {0.05, 0, 2}}},
    };
    for (const auto& c : cases) {
        thread_choice choice(c.most);
        for (std::size_t n = 0; n < c.looks.size(); ++n)
            EXPECT_EQ(choice.next(c.looks[n].seconds, c.looks[n].lost), c.looks[n].threads)
                << c.name << ", " << n;
    }
}

}  // namespace
}  // namespace kor
