#include "solvers/incomplete_lu.h"

#include <omp.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

#include "base/array.h"
#include "solvers/compressed_rows.h"
#include "solvers/elimination_order.h"
#include "solvers/shared_loops.h"
#include "solvers/solver_def.h"
#include "solvers/thread_team.h"
#include "solvers/vector_kernels.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Rows of factors one after another. The storage grows with them, and what it holds stays in place.
class entry_store {
  public:
    void clear() {
        for (auto& block : blocks_) block.clear();
        current_ = 0;
    }
    factor_entry* add(std::span<const factor_entry> row) {
        while (current_ < blocks_.size() &&
               blocks_[current_].capacity() - blocks_[current_].size() < row.size())
            ++current_;
        if (current_ == blocks_.size()) blocks_.emplace_back().reserve(std::max(block_size, row.size()));
        auto& block = blocks_[current_];
        block.insert(block.end(), row.begin(), row.end());
        return block.data() + block.size() - row.size();
    }

  private:
    static constexpr std::size_t block_size = 1 << 16;
    std::vector<std::vector<factor_entry>> blocks_;
    std::size_t current_ = 0;
};

// A row of L or U. The rows stand in the order of elimination; their entries name the columns of the matrix.
struct factor_row {
    factor_entry* entries;
    short count;
    bool chained;         // the last entry belongs to the row that a solve takes just before this one
    float inverse_pivot;  // of U
};

struct alignas(64) block_store {  // on cache lines of its own: another thread fills the next one
    entry_store lower, upper;

    void clear() {
        lower.clear();
        upper.clear();
    }
};

struct ilu_factors {
    array1<factor_row> lower, upper;  // L without its diagonal of ones, U without its diagonal
    std::vector<block_store> stores;  // their entries, by block of the elimination order
    bool pivoted = false;
    array1<int> column_at;  // (position): with pivoting, the column that has been moved there
    array1<int> position;   // (column): and the reverse
};

// Factors of the last matrices, for equations that take turns and change little from one solution to the
// next.
struct kept_factors : ilu_factors {
    face_array<float> acoef;  // the matrix that they were made for
    cell_array<float> ap;
    int pattern = 0;  // its pattern; 0 when there is none
    long long last_use = 0;
};
std::vector<kept_factors> kept(flow_matrices);
kept_factors* factors = &kept[0];  // those in use
elimination_order order;

struct ilu_rule {
    float droptol, permtol;
    int lfil;
    bool fill;  // whether entries may arise where the matrix has none
};

// What one thread needs to factorise rows.
struct alignas(64) row_workspace {
    std::vector<factor_entry> row;  // entries of the current row: the diagonal, then the others as they come
    std::vector<int> pending;       // its columns left of the diagonal that are still to be eliminated
    std::vector<factor_entry> lower;  // multipliers
    std::vector<int> place;           // (column): 1 + index in row, 0 where the row has no entry

    void make_room(std::size_t size) {
        if (row.size() >= size) return;
        row.resize(2 * size);
        pending.resize(2 * size);
        lower.resize(2 * size);
    }
};
std::vector<row_workspace> workspaces;  // by thread

// Puts the entry nearest to the diagonal last: the row before delivers its result last, so a solve can take
// up all other entries before it has to wait for that.
void nearest_last(std::span<factor_entry> entries, int i) {
    if (entries.empty()) return;
    std::size_t nearest = 0;
    for (std::size_t k = 1; k < entries.size(); ++k)
        nearest = std::abs(entries[k].column - i) < std::abs(entries[nearest].column - i) ? k : nearest;
    std::swap(entries[nearest], entries.back());
}

// Takes the smallest of the columns from `next` on, in whose place the one at `next` then stands.
int take_smallest(std::vector<int>& columns, int next, int count) {
    int at = next, smallest = columns[next];
    for (int k = next + 1; k < count; ++k) {
        const bool smaller = columns[k] < smallest;
        at = smaller ? k : at;
        smallest = smaller ? columns[k] : smallest;
    }
    columns[at] = columns[next];
    return smallest;
}

struct eliminated_row {
    int entries, multipliers;  // in work.row and work.lower
    float norm;                // mean magnitude of the row's entries in the matrix
};

// Takes a row of the matrix into work.row as the i-th row of the elimination, and eliminates its columns left
// of the diagonal in increasing order. position(column) tells where a column of the matrix stands; columns
// for which keeps(position) does not hold are left out.
template <class Position, class Keeps>
eliminated_row eliminate_row(const ilu_rule& rule, int matrix_row, int i, row_workspace& work,
                             const Position& position, const Keeps& keeps) {
    const auto& ia = matrix.ia;
    int count = 1, pending = 0, multipliers = 0;
    const auto add = [&](int column, float value) {
        work.row[count++] = {column, value};
        work.place[column] = count;
        if (column < i) work.pending[pending++] = column;
    };
    const int begin = ia(matrix_row), end = ia(matrix_row + 1);
    work.make_room(std::size_t(end - begin) + 1);
    work.row[0] = {i, 0.0f};
    work.place[i] = 1;
    float norm = 0.0f;
    for (int q = begin; q < end; ++q) {
        const float value = matrix.a_csr(q);
        const int column = position(matrix.ja(q));
        norm += std::fabs(value);
        if (column == i)
            work.row[0].value = value;
        else if (keeps(column))
            add(column, value);
    }
    norm /= float(end - begin);

    for (int next = 0; next < pending; ++next) {
        const int column = take_smallest(work.pending, next, pending);
        const float value = work.row[work.place[column] - 1].value;
        work.place[column] = 0;
        const factor_row& pivot_row = factors->upper(column);
        const float multiplier = value * pivot_row.inverse_pivot;
        if (std::fabs(multiplier) <= rule.droptol) continue;
        work.make_room(std::size_t(count + pivot_row.count));
        work.lower[multipliers++] = {column, multiplier};
        for (const factor_entry& entry : std::span(pivot_row.entries, pivot_row.count)) {
            const int target = position(entry.column), place = work.place[target];
            if (place > 0)
                work.row[place - 1].value -= multiplier * entry.value;
            else if (rule.fill && keeps(target))
                add(target, -multiplier * entry.value);
        }
    }
    return {count, multipliers, norm};
}

std::span<factor_entry> select_lower(const ilu_rule& rule, const eliminated_row& row, row_workspace& work) {
    const int kept = std::min(row.multipliers, rule.lfil);
    ilu_qsplit({work.lower.data(), std::size_t(row.multipliers)}, kept);
    return {work.lower.data(), std::size_t(kept)};
}

// The entries right of the diagonal; that itself stays at the front of work.row and counts towards the limit.
std::span<factor_entry> select_upper(const ilu_rule& rule, const eliminated_row& row, row_workspace& work) {
    const int i = work.row[0].column;
    int count = 1;
    for (int k = 1; k < row.entries; ++k) {
        const factor_entry entry = work.row[k];
        if (entry.column < i) continue;
        work.place[entry.column] = 0;
        if (std::fabs(entry.value) > rule.droptol * row.norm) work.row[count++] = entry;
    }
    work.place[i] = 0;
    const int kept = std::min(count, rule.lfil);
    ilu_qsplit({work.row.data() + 1, std::size_t(count - 1)}, kept);
    return {work.row.data() + 1, std::size_t(kept - 1)};
}

// The largest entry, if it is so much larger than the diagonal that it must take its place.
factor_entry* find_pivot(std::span<factor_entry> upper, float diagonal, float permtol) {
    factor_entry* pivot = nullptr;
    float largest = std::fabs(diagonal);
    for (factor_entry& entry : upper) {
        const float magnitude = std::fabs(entry.value);
        if (magnitude > largest && permtol * magnitude > std::fabs(diagonal)) {
            pivot = &entry;
            largest = magnitude;
        }
    }
    return pivot;
}

void store_row(const ilu_rule& rule, int i, float norm, std::span<const factor_entry> lower,
               std::span<const factor_entry> upper, float diagonal, block_store& store) {
    if (diagonal == 0.0f) diagonal = (1e-4f + rule.droptol) * norm;
    factors->lower(i) = {store.lower.add(lower), short(lower.size()), false, 1.0f};
    factors->upper(i) = {store.upper.add(upper), short(upper.size()), false, 1.0f / diagonal};
}

void factorise_with_pivoting(int n, const ilu_rule& rule) {
    auto& column_at = factors->column_at;
    auto& position = factors->position;
    if (column_at.extent() != n) {
        column_at.alloc(n);
        position.alloc(n);
    }
    std::iota(column_at.begin(), column_at.end(), 1);
    std::iota(position.begin(), position.end(), 1);
    row_workspace& work = workspaces.front();
    block_store& store = factors->stores.front();
    store.clear();
    for (int i = 1; i <= n; ++i) {
        const eliminated_row row = eliminate_row(
            rule, i, i, work, [&](int column) { return position(column); }, [](int) { return true; });
        const auto lower = select_lower(rule, row, work), upper = select_upper(rule, row, work);
        float& diagonal = work.row[0].value;
        if (factor_entry* pivot = find_pivot(upper, diagonal, rule.permtol)) {
            const int from = pivot->column;
            std::swap(diagonal, pivot->value);
            std::swap(column_at(i), column_at(from));
            position(column_at(i)) = i;
            position(column_at(from)) = from;
        }
        // Later rows may move these columns again, so the factors hold the matrix's own numbers until the
        // end.
        for (const auto& part : {lower, upper})
            for (factor_entry& entry : part) entry.column = column_at(entry.column);
        store_row(rule, i, row.norm, lower, upper, diagonal, store);
    }
    for (auto* rows : {&factors->lower, &factors->upper})
        for (const factor_row& row : *rows)
            for (factor_entry& entry : std::span(row.entries, row.count))
                entry.column = position(entry.column);
}

// Returns whether a row calls for pivoting.
template <class Keeps>
bool factorise_rows(const ilu_rule& rule, const elimination_order::places& rows, row_workspace& work,
                    block_store& store, const Keeps& keeps) {
    bool needs_pivoting = false;
    for (int i = rows.first; i <= rows.last; ++i) {
        const eliminated_row row = eliminate_row(
            rule, order.cell_at(i), i, work, [](int column) { return order.place_of(column); }, keeps);
        const auto lower = select_lower(rule, row, work), upper = select_upper(rule, row, work);
        if (find_pivot(upper, work.row[0].value, rule.permtol)) needs_pivoting = true;
        nearest_last(lower, i);
        nearest_last(upper, i);
        const bool lower_chained = i > rows.first && !lower.empty() && lower.back().column == i - 1;
        const bool upper_chained = i < rows.last && !upper.empty() && upper.back().column == i + 1;
        for (const auto& part : {lower, upper})
            for (factor_entry& entry : part) entry.column = order.cell_at(entry.column);
        store_row(rule, i, row.norm, lower, upper, work.row[0].value, store);
        factors->lower(i).chained = lower_chained;
        factors->upper(i).chained = upper_chained;
    }
    return needs_pivoting;
}

void make_room_for_factors(int n) {
    if (factors->lower.extent() != n) {
        factors->lower.alloc(n);
        factors->upper.alloc(n);
    }
    factors->stores.resize(order.insides.size());
    for (block_store& store : factors->stores) store.clear();
    workspaces.resize(std::max(workspaces.size(), std::size_t(omp_get_max_threads())));
    for (row_workspace& work : workspaces) {
        work.place.resize(std::size_t(n) + 1);
        work.make_room(256);
    }
}

// Returns whether a row calls for pivoting.
bool factorise_blocks(const ilu_rule& rule) {
    const int blocks = int(order.insides.size()), last_inside = order.insides.back().last;
    auto& stores = factors->stores;
    // A row on a cut gathers entries from the blocks on both sides. With no more of them than other rows
    // have, the solver needs up to twice the iterations; following up the smallest would take as long as all
    // other rows.
    ilu_rule on_cuts = rule;
    if (rule.fill) on_cuts.lfil *= 4;
    on_cuts.droptol *= 10.0f;
    std::atomic<bool> needs_pivoting = false;
    thread_team::run(order.cell_at.extent(), [&](thread_team& team) {
        row_workspace& work = workspaces[omp_get_thread_num()];
        team.share(blocks, [&](int b) {
            if (factorise_rows(rule, order.insides[b], work, stores[b], [](int) { return true; }))
                needs_pivoting = true;
        });
        team.wait();
        team.share(blocks, [&](int b) {
            // Cuts touch each other through the insides only; that little is left to the solver.
            const auto keeps = [&](int place) { return place <= last_inside || order.cuts[b].holds(place); };
            if (factorise_rows(on_cuts, order.cuts[b], work, stores[b], keeps)) needs_pivoting = true;
        });
    });
    return needs_pivoting;
}

void factorise(int n, const ilu_rule& rule) {
    factors->pattern = 0;
    if (order.pattern != matrix.pattern) order.build();
    make_room_for_factors(n);
    // Pivoting moves columns anywhere. Should a row call for it, all start again with it.
    factors->pivoted = factorise_blocks(rule);
    if (factors->pivoted) factorise_with_pivoting(n, rule);
}

// Factors need not be exact to speed up a solution. They do so as long as no entry has changed by more than a
// part of its row's diagonal.
bool serves(const kept_factors& candidate, const face_array<float>& acoef, const cell_array<float>& ap) {
    constexpr float tolerance = 0.3f;
    if (candidate.pattern != matrix.pattern) return false;
    const auto has_changed = [&](int i) {
        float change = std::fabs(ap(i) - candidate.ap(i));
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
            change = std::max(change, std::fabs(acoef(k, i) - candidate.acoef(k, i)));
        return !(change <= tolerance * std::fabs(ap(i)));
    };
    bool outdated = false;
#pragma omp parallel for schedule(static) reduction(|| : outdated)
    for (int i = 1; i <= grid.ncells; ++i) outdated = outdated || has_changed(i);
    return !outdated;
}

void remember_matrix(kept_factors& made, const face_array<float>& acoef, const cell_array<float>& ap) {
    if (made.ap.size() != ap.size() || made.acoef.size() != acoef.size()) {
        made.ap = ap;
        made.acoef = acoef;
    }
    aesmbk(int(ap.size()), 1.0f, ap.data(), made.ap.data());
    aesmbk(int(acoef.size()), 1.0f, acoef.data(), made.acoef.data());
    made.pattern = matrix.pattern;
}

// value minus the products of a row's entries with the solution so far
inline float reduced(float value, const factor_row& row, const float* x) {
    for (const factor_entry& entry : std::span(row.entries, row.count))
        value -= entry.value * x[entry.column - 1];
    return value;
}

// The sum of the products of so many entries with the solution, in pairs that do not wait for each other
template <int count>
float products(const factor_entry* entries, const float* x) {
    if constexpr (count == 1)
        return entries->value * x[entries->column - 1];
    else
        return products<count / 2>(entries, x) + products<count - count / 2>(entries + count / 2, x);
}

// A row's unknown, from its right-hand side. `before` is that of the row just solved: its way through memory
// would hold up every row.
[[gnu::always_inline]] inline float solve_row(float value, const factor_row& row, float inverse_pivot,
                                              const float* x, float before) {
    const int others = row.count - row.chained;
    float sum = 0.0f;
    if (others == 7)  // the full rows of GMRES, in L and in U
        sum = products<7>(row.entries, x);
    else if (others == 6)
        sum = products<6>(row.entries, x);
    else  // too few for vector code
#pragma omp simd if (false) safelen(1)
        for (int k = 0; k < others; ++k) sum += products<1>(row.entries + k, x);
    value = (value - sum) * inverse_pivot;
    return row.chained ? value - (row.entries[others].value * inverse_pivot) * before : value;
}

void solve_pivoted(float scale, const float* y, float* x) {
    const int n = factors->lower.extent();
    static std::vector<float> unknown;
    unknown.resize(n);
    for (int i = 1; i <= n; ++i)
        unknown[i - 1] = reduced(scale * y[i - 1], factors->lower(i), unknown.data());
    for (int i = n; i >= 1; --i) {
        const factor_row& row = factors->upper(i);
        unknown[i - 1] = reduced(unknown[i - 1], row, unknown.data()) * row.inverse_pivot;
    }
    for (int i = 1; i <= n; ++i) x[factors->column_at(i) - 1] = unknown[i - 1];
}

}  // namespace

void ilutp(int n) { factorise(n, {solver.ilu_droptol, solver.ilu_permtol, solver.ilu_lfil, true}); }

void ilu0(int n) { factorise(n, {0.0f, 0.0f, std::numeric_limits<int>::max(), false}); }

void factorise_equation(const face_array<float>& acoef, const cell_array<float>& ap) {
    static long long uses = 0;
    const auto found =
        std::ranges::find_if(kept, [&](const kept_factors& old) { return serves(old, acoef, ap); });
    factors = &*(found != kept.end() ? found : std::ranges::min_element(kept, {}, &kept_factors::last_use));
    if (found == kept.end()) {
        coef2csr(acoef, ap);
        ilutp(grid.ncells);
        remember_matrix(*factors, acoef, ap);
    }
    factors->last_use = ++uses;
}

void keep_factors(int matrices) {
    kept.clear();
    kept.resize(std::size_t(matrices));
    factors = &kept[0];
}

void ilu_solve(int n, const float* y, float* x) {
    thread_team::run(n, [=](thread_team& team) { ilu_solve(team, 1.0f, y, x); });
}

void ilu_solve(thread_team& team, float scale, const float* y, float* x) {
    const auto& lower = factors->lower;
    const auto& upper = factors->upper;
    if (factors->pivoted) {
        team.share(1, [&](int) { solve_pivoted(scale, y, x); });
        return team.wait();
    }
    const auto forward = [&lower, scale, x, y](const elimination_order::places& rows) {
        float before = 0.0f;
        for (int r = rows.first; r <= rows.last; ++r) {
            const int i = order.cell_at(r);
            x[i - 1] = before = solve_row(scale * y[i - 1], lower(r), 1.0f, x, before);
        }
    };
    const auto backward = [&upper, x](const elimination_order::places& rows) {
        float before = 0.0f;
        for (int r = rows.last; r >= rows.first; --r) {
            const int i = order.cell_at(r);
            x[i - 1] = before = solve_row(x[i - 1], upper(r), upper(r).inverse_pivot, x, before);
        }
    };
    const int blocks = int(order.insides.size());
    team.share(blocks, [&](int b) { forward(order.insides[b]); });
    team.wait();
    team.share(blocks, [&](int b) {
        forward(order.cuts[b]);
        backward(order.cuts[b]);
    });
    team.wait();
    team.share(blocks, [&](int b) { backward(order.insides[b]); });
    team.wait();
}

void ilu_qsplit(std::span<factor_entry> entries, int ncut) {
    int first = 0, last = int(entries.size()) - 1;
    const int cut = ncut - 1;
    if (cut < first || cut > last) return;
    for (int middle = -1; middle != cut;) {
        middle = first;
        const float key = std::fabs(entries[first].value);
        for (int k = first + 1; k <= last; ++k)
            if (std::fabs(entries[k].value) > key) std::swap(entries[++middle], entries[k]);
        std::swap(entries[middle], entries[first]);
        if (middle > cut)
            last = middle - 1;
        else
            first = middle + 1;
    }
}

}  // namespace kor
