// Bodies of water: wet cells that are connected.
//
// Those that nothing connects to an open boundary count as ponds and are dried. Where no boundary gives a
// body its level, storage alone holds the mean of it. In long steps the solver hardly feels that beside the
// exchange between the cells. So its solution is shifted as a whole, until the sum of the body's equations is
// right. For this gates, weirs, mounds and the crests of overfalls part the bodies: the two sides have levels
// of their own.
#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow_step.h"
#include "solvers/shared_loops.h"
#include "state/overfalls.h"
#include "structures/structures.h"

namespace kor {

namespace {

// A body without a given level, and its cells in free_cells
struct free_body {
    int first = 0, count = 0;
    double imbalance = 0.0;  // of the sum of its equations, m3/s
    double response = 0.0;   // of that sum to a shift of the whole body, m3/s per m2/s2
    double shift = 0.0;      // m2/s2

    // While the shifts are sought: the way on from them, and what it takes from the imbalance
    double change = 0.0, effect = 0.0;
};

// What two cells of different bodies exchange through a structure
struct link {
    int i, n;
    double answer;             // of the flow from n to i to a difference of the correction, m3/s per m2/s2
    int body_of_i, body_of_n;  // among the free ones, from 0; negative for one that has a level
};
struct parting_face {
    int i, k;  // between two wet cells
};

// Kept between calls, so that a time step allocates nothing.
cell_array<int> is_reached;
cell_array<int> body;          // the wet cells that are connected have one number; 0 where dry
std::vector<char> is_marked;   // by body
std::vector<int> free_number;  // by body, from 0; negative: it has a level or no water
std::vector<free_body> free_bodies;
std::vector<int> free_cells;
std::vector<parting_face> parting_faces;
std::vector<link> links;

void make_room() {
    if (body.extent() == grid.ncells_total) return;
    is_reached.alloc(grid.ncells_total);
    body.alloc(grid.ncells_total);
    is_marked.reserve(grid.ncells_total);
    free_number.reserve(grid.ncells_total);
    free_cells.reserve(grid.ncells_total);
}

bool any_parting_faces() { return struct_any() || any_overfalls(); }

bool parts_water(int k, int i) { return struct_parts_water(k, i) || is_crest_overfall(k, i); }

// In increasing order every wet cell joins the body of its lower neighbours. A cell points to the first one
// of its body, or to one that does so in turn. Returns the number of bodies.
int find_water_bodies(bool parted) {
    const auto first_of = [](int i) {
        while (body(i) != i) i = body(i) = body(body(i));
        return i;
    };
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 0) {
            body(i) = 0;
            continue;
        }
        body(i) = i;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            const int n = grid.cell2cell(k, i);
            if (n >= i || body(n) == 0 || (parted && parts_water(k, i))) continue;
            const int a = first_of(n), b = first_of(i);
            body(std::max(a, b)) = std::min(a, b);
        }
    }
    int bodies = 0;
    for (int i = 1; i <= grid.ncells; ++i)
        if (body(i) > 0) body(i) = body(i) == i ? -++bodies : body(body(i));
    for (int i = 1; i <= grid.ncells; ++i) body(i) = -body(i);
    return bodies;
}

// As when the cells of the only open boundary fall dry. At the start the set-up names dry boundaries, and
// keeps the water.
void warn_if_all_are_ponds() {
    if (timing.time_sec_dp <= timing.time_start) return;
    const bool any_reached = std::ranges::any_of(is_marked, [](char marked) { return marked != 0; });
    if (any_reached || flow.cut_off_reported) return;
    if (std::ranges::none_of(std::span(flow.iwet.begin(), grid.ncells), [](int wet) { return wet == 1; }))
        return;
    flow.cut_off_reported = true;
    diag_print_warning("No open boundary has water: all the water behind them is cut off and takes no part",
                       "  At hour " + free_form(timing.time_hrs), "  With WATER_PONDING ON it stays");
}

// Dries the bodies that touch neither an open boundary nor a structure.
void flow_pond() {
    is_reached.fill(0);
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [](int, int i, int, int dummy) {
            is_reached(i) = flow.iwet(i);
            is_reached(dummy) = flow.iwet(dummy);
        });
    struct_keep_state(flow.iwet, is_reached);

    std::ranges::fill(is_marked, false);
    for (int i = 1; i <= grid.ncells; ++i)
        if (is_reached(i) == 1) is_marked[body(i)] = true;
    warn_if_all_are_ponds();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (!is_marked[body(i)]) flow.iwet(i) = 0;
}

// Marks the bodies that a boundary may give a level.
void mark_held_bodies() {
    std::ranges::fill(is_marked, false);
    const auto mark = [](int, int i, int, int dummy) {
        if (flow.iwet(dummy) != 0) is_marked[body(i)] = true;
    };
    for (const bnd_xshore_rec& boundary : bnd.xshore) for_each_face(boundary, mark);
    for_each_level_boundary([mark](int, bnd_level& boundary) { for_each_face(boundary, mark); });
}

// Those that ponding has left
void list_free_bodies() {
    free_number.assign(is_marked.size(), -1);
    free_bodies.clear();
    const auto is_free = [](int i) { return flow.iwet(i) != 0 && !is_marked[body(i)]; };
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!is_free(i)) continue;
        int& number = free_number[body(i)];
        if (number < 0) {
            number = int(free_bodies.size());
            free_bodies.emplace_back();
        }
        ++free_bodies[number].count;
    }
    int end = 0;
    for (free_body& b : free_bodies) b.first = std::exchange(end, end + std::exchange(b.count, 0));
    free_cells.resize(end);
    for (int i = 1; i <= grid.ncells; ++i)
        if (is_free(i)) {
            free_body& b = free_bodies[free_number[body(i)]];
            free_cells[b.first + b.count++] = i;
        }
}

void list_parting_faces() {
    parting_faces.clear();
    if (!any_parting_faces() || free_bodies.empty()) return;
    for (int i = 1; i <= grid.ncells; ++i)
        for_owned_faces(i, [](const flow_face& f) {
            if (f.n <= grid.ncells && f.is_wet() && parts_water(f.k, f.i))
                parting_faces.push_back({f.i, f.k});
        });
}

void add_link(int i, int n, double answer) {
    const int a = free_number[body(i)], b = free_number[body(n)];
    if (a != b) links.push_back({i, n, answer, a, b});
}

void find_links() {
    links.clear();
    for (const parting_face& f : parting_faces) add_link(f.i, grid.cell2cell(f.k, f.i), flow.acoef(f.k, f.i));
    for (const culvert_flow& c : struct_culvert_flows()) add_link(c.from, c.to, c.conductance * gravinv);
}

// What flows between the cells of a body adds up to nothing, so that storage and links are left. The sinks
// are those of storage alone: the equations of a culvert's ends have a damping as well.
void sum_equations() {
    const double c1 = new_level_weight();
    for (free_body& b : free_bodies) {
        const int* const cells = free_cells.data() + b.first - 1;
        b.imbalance = sum_over(b.count, [cells, c1](int m) {
            const int i = cells[m];
            return flow.su(i) + c1 * flow.spp_st(i) * flow.pp(i);
        });
        b.response = -c1 * sum_over(b.count, [cells](int m) { return flow.spp_st(cells[m]); });
        b.shift = b.change = 0.0;
    }
    for (const link& l : links) {
        const double inflow = l.answer * (double(flow.pp(l.n)) - flow.pp(l.i));
        for (const auto& [number, gain] : {std::pair{l.body_of_i, inflow}, std::pair{l.body_of_n, -inflow}})
            if (number >= 0) {
                free_bodies[number].imbalance += gain;
                free_bodies[number].response += l.answer;
            }
    }
}

double sum_over_bodies(double (*term)(const free_body&)) {
    double sum = 0.0;
    for (const free_body& b : free_bodies) sum += term(b);
    return sum;
}

// Linked bodies change each other's balance. Where a low crest joins small ones, they rise almost as one:
// conjugate gradients find that too, in as many rounds as there are bodies, and in one without links.
void find_shifts() {
    const auto remainder = [] {
        return sum_over_bodies([](const free_body& b) { return b.imbalance * b.imbalance / b.response; });
    };
    double left = remainder();
    const double negligible = 1e-24 * left;
    for (std::size_t round = 0; round < free_bodies.size() && left > negligible; ++round) {
        for (free_body& b : free_bodies) {
            b.change += b.imbalance / b.response;
            b.effect = b.response * b.change;
        }
        for (const link& l : links) {
            if (l.body_of_i < 0 || l.body_of_n < 0) continue;
            free_body &a = free_bodies[l.body_of_i], &b = free_bodies[l.body_of_n];
            a.effect -= l.answer * b.change;
            b.effect -= l.answer * a.change;
        }
        const double length = left / sum_over_bodies([](const free_body& b) { return b.change * b.effect; });
        for (free_body& b : free_bodies) {
            b.shift += length * b.change;
            b.imbalance -= length * b.effect;
        }
        const double before = std::exchange(left, remainder());
        for (free_body& b : free_bodies) b.change *= left / before;
    }
}

}  // namespace

void settle_water_bodies() {
    make_room();
    const auto find = [](bool parted) { is_marked.resize(std::size_t(find_water_bodies(parted)) + 1); };
    if (!flow.water_ponding) {
        find(false);
        flow_pond();
    }
    find_overfalls();
    if (flow.water_ponding || any_parting_faces()) find(true);
    mark_held_bodies();
    list_free_bodies();
    list_parting_faces();
}

void shift_free_bodies() {
    if (free_bodies.empty()) return;
    find_links();
    sum_equations();
    find_shifts();
    for (const free_body& b : free_bodies) {
        const int* const cells = free_cells.data() + b.first - 1;
        for_rows(b.count, [cells, shift = float(b.shift)](int m) { flow.pp(cells[m]) += shift; });
    }
}

}  // namespace kor
