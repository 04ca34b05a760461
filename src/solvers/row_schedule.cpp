#include "solvers/row_schedule.h"

#include <omp.h>

#include <algorithm>
#include <bit>
#include <thread>

#include "state/grid_def.h"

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
    ++build_;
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

bool row_schedule::choose_shared(pace& measured) const {
    if (omp_get_max_threads() == 1) return false;
    if (measured.build != build_) measured = {.build = build_};
    const unsigned sweep = measured.sweeps++;
    if (sweep < 2) return sweep == 1;
    // The slower way gets another chance after 8 sweeps, then more and more seldom.
    const bool try_slower = (sweep >= 8 && std::has_single_bit(sweep)) || sweep % 128 == 0;
    return (measured.seconds[1] < measured.seconds[0]) != try_slower;
}

void row_schedule::wait_long_for(int part) const {
    // Spin for as long as a signal between threads takes; then others may need the processor.
    for (int spins = 0; done_[part].load(std::memory_order_acquire) != sweep_number_; ++spins)
        if (spins > 200) std::this_thread::yield();
}

}  // namespace kor
