#include "base/thread_count.h"

#include <fcntl.h>
#include <omp.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "base/descriptor.h"

namespace kor {

int thread_choice::next(double seconds, double lost) {
    constexpr double harmful = 0.15;            // from here on, seven of eight threads are faster than eight
    constexpr double share_of_failures = 0.02;  // the time that may go into threads that were added in vain
    const int before = threads_;
    since_change_ += seconds;
    if (lost > harmful) {
        const bool lasts = crowded_for_ > 0;
        crowded_for_ += seconds;
        // It may have been a short program, or threads that the system had woken on one processor.
        if (!lasts) return threads_;
        threads_ = std::max(threads_ - std::max(int(std::lround(lost)), 1), 1);
        if (added_last_) until_next_try_ = crowded_for_ / share_of_failures - since_change_;
    } else {
        crowded_for_ = 0;
        if (since_change_ >= until_next_try_) {
            threads_ = std::min(threads_ + 1, most_);
            until_next_try_ = 0;
        }
    }
    if (threads_ != before) {
        added_last_ = threads_ > before;
        since_change_ = 0;
    }
    return threads_;
}

namespace {

struct {
    bool may_change = false;
    thread_choice choice;
    double last_look = -INFINITY;  // s; so the first look takes waits of the past for none
} taken;

// Seconds for which the calling thread has been ready to go on and had no processor; 0 where the system does
// not tell
double waited() {
    char text[64] = {};
    const descriptor file(::open("/proc/thread-self/schedstat", O_RDONLY | O_CLOEXEC));
    const bool has_text = ::read(file, text, sizeof text - 1) > 0;
    unsigned long long nanoseconds = 0;  // behind those for which it has run
    return has_text && std::sscanf(text, "%*u %llu", &nanoseconds) == 1 ? 1e-9 * double(nanoseconds) : 0;
}

double waited_since_last_call() {
    static thread_local double before = 0;
    const double now = waited();
    return now - std::exchange(before, now);
}

double all_waited_since_last_call() {
    double sum = 0;
#pragma omp parallel reduction(+ : sum)
    sum += waited_since_last_call();
    return sum;
}

}  // namespace

void take_threads(int most, bool may_be_fewer) {
    omp_set_num_threads(most);
    taken = {may_be_fewer && most > 1, thread_choice(most)};
}

void leave_busy_processors() {
    constexpr double between_looks = 0.05;  // s
    if (!taken.may_change) return;
    const double now = omp_get_wtime(), seconds = now - taken.last_look;
    if (seconds < between_looks) return;
    taken.last_look = now;
    omp_set_num_threads(taken.choice.next(seconds, all_waited_since_last_call() / seconds));
}

}  // namespace kor
