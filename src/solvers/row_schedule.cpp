#include "solvers/row_schedule.h"

#include <omp.h>

#include <algorithm>
#include <thread>

#include "grid/grid_def.h"

namespace kor {

row_schedule cell_schedule;

void row_schedule::build() {
    cut_into_runs();
    const int n = grid.ncells;
    to_lower_cells_.assign(parts(), {});
    to_upper_cells_.assign(parts(), {});
    for (int i = 1; i <= n; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int neighbour = grid.cell2cell(k, i), part = part_of_(i);
            if (neighbour <= n)
                link((neighbour < i ? to_lower_cells_ : to_upper_cells_)[part], part, neighbour);
        }
    }
    done_ = std::make_unique<std::atomic<unsigned>[]>(parts());
    sweep_number_ = 0;
    shared_ = estimated_gain(omp_get_max_threads()) > 1.5;
}

void row_schedule::cut_into_runs() {
    constexpr int near = 32;  // cells touch within a run when their numbers differ by at most this
    constexpr int shortest_part = 16, longest_part = 256;
    const int n = grid.ncells;

    // How many near pairs of touching cells a cut before cell i would part, as differences from one i to the
    // next.
    std::vector<int> change(n + 2);
    for (int i = 1; i <= n; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int neighbour = grid.cell2cell(k, i);
            if (neighbour < i && i - neighbour <= near) ++change[neighbour + 1], --change[i + 1];
        }
    }
    std::vector<int> starts = {1};
    for (int i = 1, parted = 0; i <= n; ++i) {
        parted += change[i];
        if (parted == 0 && i - starts.back() >= near) starts.push_back(i);
    }
    starts.push_back(n + 1);

    part_first_.clear();
    run_first_.clear();
    run_of_.clear();
    for (std::size_t run = 0; run + 1 < starts.size(); ++run) {
        const int first = starts[run], length = starts[run + 1] - first;
        // Short enough for every thread to follow the one before it at the distance of a part or two.
        const int part_length = std::clamp(length / (2 * omp_get_max_threads()), shortest_part, longest_part);
        const int count = std::max(1, length / part_length);
        run_first_.push_back(int(part_first_.size()));
        for (int p = 0; p < count; ++p) {
            part_first_.push_back(first + int((long long)length * p / count));
            run_of_.push_back(int(run));
        }
    }
    run_first_.push_back(int(part_first_.size()));
    part_first_.push_back(n + 1);

    part_of_.alloc(n);
    for (int p = 0; p < parts(); ++p)
        for (int i = part(p).first; i <= part(p).last; ++i) part_of_(i) = p;
}

void row_schedule::link(std::vector<int>& part_links, int part, int row) const {
    const int needed = part_of_(row), run = run_of_[needed];
    if (run == run_of_[part]) return;
    for (int& other : part_links) {
        if (run_of_[other] == run) {
            other = needed < part ? std::max(other, needed) : std::min(other, needed);
            return;
        }
    }
    part_links.push_back(needed);
}

// How many times faster the threads finish an ascending sweep than one of them alone, when a row takes one
// unit of time. A factorisation brings links to cells a little further on in the runs before, so the next
// part counts too.
double row_schedule::estimated_gain(int threads) const {
    constexpr double start = 1000.0, signal = 30.0;  // time to start the threads, and from one to another
    std::vector<double> free_at(threads), done_at(parts());
    for (std::size_t run = 0; run + 1 < run_first_.size(); ++run) {
        double& time = *std::min_element(free_at.begin(), free_at.end());
        for (int p = run_first_[run]; p < run_first_[run + 1]; ++p) {
            for (int needed : to_lower_cells_[p]) {
                const int next = std::min(needed + 1, run_first_[run_of_[needed] + 1] - 1);
                time = std::max(time, done_at[next] + signal);
            }
            time += part(p).last - part(p).first + 1;
            done_at[p] = time;
        }
    }
    return grid.ncells / (start + *std::max_element(free_at.begin(), free_at.end()));
}

void row_schedule::wait_long_for(int part) const {
    // Spin for as long as a signal between threads takes; then others may need the processor.
    for (int spins = 0; done_[part].load(std::memory_order_acquire) != sweep_number_; ++spins)
        if (spins > 200) std::this_thread::yield();
}

}  // namespace kor
