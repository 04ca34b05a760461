// Threads that go through a whole solution together. A solver's loops take microseconds on a grid of some ten
// thousand cells, about as long as starting a parallel region; a team starts one for all of them, and waits
// only where a loop needs what other threads have written.
//
// Every member runs the same code with variables of its own, and all get the same sums, so all decide alike.
#pragma once

#include <omp.h>

#include <atomic>

#include "solvers/shared_loops.h"

namespace kor {

class thread_team {
  public:
    // Calls work(team) in every thread, or in this one alone when the rows are few.
    template <class Work>
    static void run(int rows, const Work& work) {
        meeting_place place;
        if (!is_worth_sharing(rows)) {
            thread_team alone(place, rows, 0, 1);
            return work(alone);
        }
#pragma omp parallel
        {
            const int members = std::min(omp_get_num_threads(), most_members);
            thread_team team(place, rows, omp_get_thread_num(), members);
            if (team.member_ < members) work(team);
        }
    }

    // Calls body(part) for this member's share of the parts 0 to count - 1, without waiting for the others.
    // Equal shares of the rows go to the same member whatever the count, and so stay in its cache.
    template <class Body>
    void share(int count, const Body& body) const {
        for (int part = first_part(member_, count); part < first_part(member_ + 1, count); ++part) body(part);
    }

    // The same for the row_blocks: body(block, first row, last row).
    template <class Body>
    void share_rows(const Body& body) const {
        share(blocks_.count, [&](int b) { body(b, blocks_.first(b), blocks_.last(b)); });
    }

    // The sum over all blocks of what term(block, first row, last row) gives. It waits for the others.
    template <class Term>
    float sum_rows(const Term& term) {
        // Two lists take turns: a fast member may fill the next while a slow one still adds up this one.
        double* const terms = place_.terms[sums_++ % 2];
        share_rows([&](int b, int first, int last) { terms[b] = term(b, first, last); });
        wait();
        double sum = 0.0;
        for (int b = 0; b < blocks_.count; ++b) sum += terms[b];
        return float(sum);
    }

    void wait();  // until all members have come this far

  private:
    static constexpr int most_members = 64;
    struct meeting_place {
        struct alignas(64) {                // on a cache line of its own
            std::atomic<int> meetings = 0;  // to which it has come
        } members[most_members];
        alignas(64) double terms[2][row_blocks::most];
    };

    thread_team(meeting_place& place, int rows, int member, int members)
        : place_(place), blocks_{rows}, member_(member), members_(members) {}

    int first_part(int member, int count) const { return (count * member + members_ - 1) / members_; }

    meeting_place& place_;
    row_blocks blocks_;
    int member_, members_;
    int meetings_ = 0;
    unsigned sums_ = 0;
};

}  // namespace kor
