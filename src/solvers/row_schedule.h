// Lets threads share a sweep over the cells in which every cell needs the results of the neighbours before
// it. The result is that of the serial sweep.
//
// The numbering of a grid falls into runs: within a run each cell touches one shortly before it, as along a
// row of a Cartesian grid, while the run before it lies beside it. A thread takes the next free run and
// follows, at a distance, the threads on the runs before. For that the runs are cut into parts: a part waits
// for those parts of other runs that it is linked to, and is marked when it is done. Runs are taken in order,
// so that what a part waits for is always under way.
//
// Whether sharing pays depends on the numbering, on the size of the grid and on what else the processors do.
// So each kind of sweep is timed both ways, again and again, and made in the faster one.
#pragma once

#include <omp.h>

#include <atomic>
#include <memory>
#include <vector>

#include "base/array.h"

namespace kor {

class row_schedule {
  public:
    void build();  // for the cells of the grid and the number of threads in force

    struct rows {
        int first, last;
    };
    int parts() const { return int(part_first_.size()) - 1; }
    rows part(int p) const { return {part_first_[p], part_first_[p + 1] - 1}; }

    // By part: the parts that it has to wait for, the last one of each run.
    using links = std::vector<std::vector<int>>;
    const links& to_lower_cells() const { return to_lower_cells_; }
    const links& to_upper_cells() const { return to_upper_cells_; }

    // Calls body(part) for every part, from the first row on or from the last one back.
    template <class Body>
    void ascending(const links& needs, const Body& body) {
        sweep(needs, body, [](int k, int) { return k; });
    }
    template <class Body>
    void descending(const links& needs, const Body& body) {
        sweep(needs, body, [](int k, int count) { return count - 1 - k; });
    }

  private:
    void cut_into_runs();
    // Notes that some row of the part needs the given row.
    void link(std::vector<int>& part_links, int part, int row) const;

    // The time that one kind of sweep takes, alone and shared.
    struct pace {
        unsigned build = 0;  // of the schedule that it was measured with
        unsigned sweeps = 0;
        double seconds[2] = {};
    };
    bool choose_shared(pace& measured) const;

    void wait_for(int part) const {
        if (done_[part].load(std::memory_order_acquire) != sweep_number_) wait_long_for(part);
    }
    void wait_long_for(int part) const;

    // order(k, count) gives the k-th of count parts or runs, both from 0.
    template <class Body, class Order>
    void sweep(const links& needs, const Body& body, const Order& order) {
        static pace measured;  // every kind of sweep has a body, and so a routine, of its own
        const bool shared = choose_shared(measured);
        const double start = omp_get_wtime();
        const int runs = int(run_first_.size()) - 1;
        ++sweep_number_;
        std::atomic<int> next_run = 0;
#pragma omp parallel if (shared)
        for (int k; (k = next_run.fetch_add(1, std::memory_order_relaxed)) < runs;) {
            const int run = order(k, runs);
            const int first = run_first_[run], count = run_first_[run + 1] - first;
            for (int m = 0; m < count; ++m) {
                const int part = first + order(m, count);
                for (int needed : needs[part]) wait_for(needed);
                body(part);
                done_[part].store(sweep_number_, std::memory_order_release);
            }
        }
        double& seconds = measured.seconds[shared];
        const double taken = omp_get_wtime() - start;
        seconds = seconds == 0.0 ? taken : 0.7 * seconds + 0.3 * taken;
    }

    std::vector<int> part_first_;  // first row of each part, and one past the last row
    std::vector<int> run_first_;   // first part of each run, and one past the last part
    std::vector<int> run_of_;      // by part
    array1<int> part_of_;          // by row
    links to_lower_cells_, to_upper_cells_;
    unsigned build_ = 0;

    std::unique_ptr<std::atomic<unsigned>[]> done_;  // by part: the last sweep that finished it
    unsigned sweep_number_ = 0;
};
extern row_schedule cell_schedule;

}  // namespace kor
