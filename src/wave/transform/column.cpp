// One step of the march. For every frequency and segment the upstream spectrum becomes wave action, the
// balance is solved, growth is limited, the rows are smoothed, and the action becomes energy again. Threads
// share the frequencies; nonlinear transfer ties each to the one before, and then they share the rows.
#include <omp.h>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/thread_count.h"
#include "wave/transform/assembly.h"
#include "wave/transform/breaking.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

float sum_of_squares_times_6(float n) { return n * (n + 1) * (2 * n + 1); }

// Beside a cell that has land behind it, diffraction needs something to work on in the directions that lead
// into the shadow (side -1: the lower bins) and, much less, in the others. Its shares of the peak are those
// of 35 directions in the half plane; a wider one counts as several of them.
void seed_shadow(float* act, int side) {
    const int last = march.bins - 1;
    int peak = 0;
    for (int m = 1; m <= last; ++m)
        if (act[m] > larger(act[peak], 0.0f)) peak = m;
    if (peak == (side < 0 ? 0 : last)) return;

    constexpr float all = 35;
    const int directions = wave.dir_regrid == directions_merged ? wave.nd_calc : wave.nd_in;
    const float width = (all + 1) / float(directions + 1), place = width * float(wave.dir_first + peak);
    const float highest = larger(act[peak], 0.0f), shadow_bins = side < 0 ? place - 1 : all - place;
    const float shadow = 150 * highest / sum_of_squares_times_6(shadow_bins);
    const float lit =
        100 * highest / sum_of_squares_times_6(all - shadow_bins) / (std::abs(place - all / 2) + 1);
    for (int m = 0; m <= last; ++m) {
        const float into_shadow = width * float((m - peak) * side);
        act[m] = larger(act[m], into_shadow > 0 ? into_shadow * shadow : (1 - into_shadow) * lit);
    }
}

void seed_shadows(const column_geometry& column, int j, float* act) {
    if (march.in_back_pass || wave.akap == 0 || j == 1 || j == wave.nj_c || column.rows(j).code != cell_wet)
        return;
    for (int side : {-1, +1})
        if (column.rows(j + side).code >= cell_land_behind_below) seed_shadow(act, side);
}

// Storage and steps for one frequency at a time. Row r of its tables is row js + r of the segment in hand.
class frequency_solver {
  public:
    void alloc(int rows) {
        for (bin_table* table : {&act_, &act_save_, &sigma_cur_}) table->alloc(march.bins, 0, rows - 1);
        system_.alloc(rows, march.bins);
        if (wave.isolv == solver_adi)
            lines_.alloc(rows, march.bins);
        else
            points_.alloc(rows, march.bins);
    }

    // Adds a line to `failures` for each segment whose solver reached its limit.
    void advance(const column_geometry& column, const frequency_terms& terms, int threads,
                 message_lines& failures) {
        int unsolved = 1;
        for (const column_segment& segment : column.segments) {
            clear_rows(terms.k, unsolved, segment.js - 1);
            unsolved = segment.je + 1;
            prepare(column, segment, terms, threads);
            if (column.i > 1) {
                const float highest = highest_row(segment.rows());
                const solver_outcome outcome = solve();
                if (!outcome.solved) failures.push_back(failure_line(column.i, outcome));
                if (!outcome.solved || march.under_wind) limit_growth(column, segment, highest);
            }
            store_energy(column, segment, terms.k);
        }
        clear_rows(terms.k, unsolved, wave.nj_c);
    }

  private:
    static void clear_rows(int k, int first, int last) {
        for (int j = first; j <= last; ++j) std::fill_n(march.spec(j, k), march.lanes, 0.0f);
    }

    // The offshore column keeps its spectrum and needs no equations.
    void prepare(const column_geometry& column, const column_segment& segment, const frequency_terms& terms,
                 int threads) {
        constexpr int fewest_rows_of_a_thread = 16;
        const int parts = std::clamp(segment.rows() / fewest_rows_of_a_thread, 1, threads);
        system_.rows = segment.rows();
#pragma omp parallel for schedule(static) num_threads(threads) if (parts > 1)
        for (int part = 0; part < parts; ++part) {
            const int first = segment.js + part * segment.rows() / parts;
            const int last = segment.js + (part + 1) * segment.rows() / parts - 1;
            for (int j = first; j <= last; ++j) {
                const int r = j - segment.js;
                wave_kin_cells(column, j, terms.k, sigma_cur_[r], act_[r]);
                if (column.i > 1) seed_shadows(column, j, act_[r]);
                std::copy_n(act_[r], march.lanes, act_save_[r]);
            }
            if (column.i > 1) wave_dissipation(column, segment, terms, first, last, act_, system_);
        }
    }

    solver_outcome solve() {
        const solver_controls controls = solver_controls::for_cell_size(wave.dx);
        switch (wave.isolv) {
            case solver_gsr:
                return points_.gsr(system_, controls, act_);
            case solver_adi:
                return lines_.adi(system_, controls, act_);
            case solver_gsm:
                return points_.gsm(system_, controls, act_);
            default:
                return {};
        }
    }

    static std::string failure_line(int i, const solver_outcome& outcome) {
        const char* name = wave.isolv == solver_gsr   ? " GSR TYPE 2: "
                           : wave.isolv == solver_adi ? " ADI TYPE 2 "
                                                      : " GSM TYPE 2: ";
        return name + free_form(i) + " " + free_form(outcome.sweeps) + " " + free_form(outcome.error);
    }

    // Of the action that enters the column, with the floor of a wind sea.
    float highest_row(int rows) const {
        float highest = 0;
        for (int r = 0; r < rows; ++r) highest = std::max(highest, sum_of_bins(act_[r], march.lanes));
        return highest;
    }

    // In a step a row grows to at most one and a half times the highest one that enters the column, and to
    // less in shallow water. Its own action is no measure: into a lee the sea comes from the side. An empty
    // row may fill up, but where a current stops short waves a solution can run away: then the row stays
    // empty.
    void limit_growth(const column_geometry& column, const column_segment& segment, float highest) {
        constexpr float empty = 1e-5f, runaway = 1000;  // by wind alone it gets some 10 times the highest row
        for (int r = 0; r < segment.rows(); ++r) {
            const float before = sum_of_bins(act_save_[r], march.lanes),
                        after = sum_of_bins(act_[r], march.lanes);
            if (before < empty) {
                if (after > runaway * std::max(highest, empty))
                    std::copy_n(act_save_[r], march.lanes, act_[r]);
                continue;
            }
            const float most = (1 + 0.5f * std::tanh(column.rows(segment.js + r).cell.depth / 5)) * highest;
            if (after < 0)
                std::copy_n(act_save_[r], march.lanes, act_[r]);
            else if (after > most)
                for (int m = 0; m < march.bins; ++m) act_[r][m] *= most / after;
        }
    }

    // Each row takes the mean of itself and its neighbours, weighted by depth. A small extra weight keeps the
    // mean defined on land: an inner row has it itself, an end row gives it to its neighbour.
    void store_energy(const column_geometry& column, const column_segment& segment, int k) {
        constexpr float extra = 1e-4f;
        const int last = segment.rows() - 1, lanes = whole_vectors(march.bins);
        const auto depth = [&](int r) { return std::max(column.rows(segment.js + r).cell.depth, 0.0f); };
        for (int r = 0; r <= last; ++r) {
            float w_below = 0, w_own = 1, w_above = 0;
            if (column.i > 1) {
                w_below = r == 0 ? 0 : depth(r - 1) + (r == last ? extra : 0);
                w_own = depth(r) + (r == 0 || r == last ? 0 : extra);
                w_above = r == last ? 0 : depth(r + 1) + (r == 0 ? extra : 0);
            }
            const float total = w_below + w_own + w_above;
            const float *below = act_[std::max(r - 1, 0)], *own = act_[r],
                        *above = act_[std::min(r + 1, last)];
            const float* sigma = sigma_cur_[r];
            float* energy = march.spec(segment.js + r, k);
#pragma omp simd
            for (int m = 0; m < lanes; ++m)
                energy[m] = larger(
                    0.0f, (below[m] * w_below + own[m] * w_own + above[m] * w_above) / total * sigma[m]);
        }
    }

    bin_table act_, act_save_, sigma_cur_;
    column_system system_;
    gauss_seidel points_;
    line_relaxation lines_;
};

struct column_work {
    column_geometry column;
    std::vector<frequency_solver> solvers;  // one for each thread that takes frequencies
    array1<message_lines> failures;         // by frequency
} work;

void advance_frequencies(int i, int march_start) {
    const auto advance = [&](int k, frequency_solver& solver, int row_threads) {
        solver.advance(work.column, frequency_terms(i, k, march_start), row_threads, work.failures(k));
    };
    if (wave.nonln == nonlinear_transfer || march.threads == 1) {
        for (int k = 1; k <= wave.nf_calc; ++k) advance(k, work.solvers[0], march.threads);
        return;
    }
#pragma omp parallel for schedule(dynamic) num_threads(march.threads)
    for (int k = 1; k <= wave.nf_calc; ++k) advance(k, work.solvers[omp_get_thread_num()], 1);
}

// Their number may change from column to column.
void ready_threads() {
    leave_busy_processors();
    const bool share_rows = wave.nonln == nonlinear_transfer;
    march.threads = share_rows ? omp_get_max_threads() : std::min(omp_get_max_threads(), wave.nf_calc);
    const std::size_t ready = work.solvers.size(), needed = share_rows ? 1 : march.threads;
    if (ready >= needed) return;
    work.solvers.resize(needed);
    for (std::size_t n = ready; n < needed; ++n) work.solvers[n].alloc(wave.nj_c);
}

float row_energy(int j) {
    float energy = 0;
    for (int k = 1; k <= wave.nf_calc; ++k) energy += sum_of_bins(march.spec(j, k), march.lanes);
    return energy;
}

std::vector<int> water_behind_land(const column_geometry& column) {
    std::vector<int> rows;
    if (column.i == 1 || march.in_back_pass) return rows;
    for (const column_segment& segment : column.segments)
        for (int j = segment.js; j <= segment.je; ++j) {
            const column_row& row = column.rows(j);
            if (row.upstream.depth < wave_dry_depth && row.cell.depth >= wave_dry_depth) rows.push_back(j);
        }
    return rows;
}

// Gives these rows the breaking of the waves that the solution has brought there. Without the mean with
// the height of the round before, three rounds leave it 4 cm off. False when none of them break.
bool break_own_waves(column_geometry& column, const std::vector<int>& rows) {
    for (const int j : rows) {
        const float found = std::min(height_of(row_energy(j)), wave_highest(column.i, j));
        float& hs = march.row_hs(j);
        hs = hs > 0 ? std::sqrt(hs * found) : found;
    }
    find_breaking(column);
    return std::ranges::any_of(rows, [&](int j) { return column.rows(j).breaking_rate > 0; });
}

// Behind land the waves come from the side alone, and no height upstream tells how they break. So the column
// is solved anew with the breaking that follows from its own heights; three rounds settle them within 2 %.
void advance_column(column_geometry& column, int march_start) {
    constexpr int most_rounds = 3;
    const std::vector<int> sheltered = water_behind_land(column);
    const column_bins upstream = sheltered.empty() ? column_bins() : march.spec;
    advance_frequencies(column.i, march_start);
    if (sheltered.empty()) return;
    for (int round = 1; round <= most_rounds && break_own_waves(column, sheltered); ++round) {
        march.spec = upstream;
        for (message_lines& lines : work.failures) lines.clear();
        advance_frequencies(column.i, march_start);
    }
}

}  // namespace

void wave_column_alloc() {
    work = {};
    work.column.alloc(wave.nj_c);
    work.failures.alloc(wave.nf_calc);
}

void wave_column(int i, int march_start) {
    ready_threads();
    column_geometry& column = work.column;
    column.gather(i);
    if (i > 1) find_breaking(column);
    advance_column(column, march_start);

    for (message_lines& lines : work.failures)
        for (const std::string& line : std::exchange(lines, {})) console_line(line);
    for_march_rows(1, wave.nj_c, [](int j) { march.e_col(j) = row_energy(j); });
    if (i == 1 || column.segments.empty()) return;
    march.wind_speed = 0;
    for (const column_segment& segment : column.segments)
        for (int j = segment.js; j <= segment.je; ++j)
            march.wind_speed = std::max(march.wind_speed, column.rows(j).wind_speed);
}

}  // namespace kor
