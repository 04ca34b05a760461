// How the members of a team wait for each other. The barrier of OpenMP calls the system every time; this one
// does so only when a thread has gone to sleep.
#include "solvers/thread_team.h"

namespace kor {

namespace {

// Some tens of microseconds. A thread that is later than that has probably lost its processor, and may need
// this one.
constexpr int spins_before_sleep = 3000;

void spin() {
#ifdef __x86_64__
    __builtin_ia32_pause();
#endif
}

}  // namespace

void thread_team::wait() {
    if (members_ == 1) return;
    const int before = meetings_++;
    std::atomic<int>& own = place_.members[member_].meetings;
    own = meetings_;
    own.notify_all();

    // All flags are read in one go, so that their ways from other processors overlap.
    for (int spins = 0; spins < spins_before_sleep; ++spins) {
        int missing = 0;
        for (int m = 0; m < members_; ++m)
            missing += place_.members[m].meetings.load(std::memory_order_acquire) == before;
        if (missing == 0) return;
        spin();
    }
    for (int m = 0; m < members_; ++m) place_.members[m].meetings.wait(before);
}

}  // namespace kor
