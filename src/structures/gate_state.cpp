// What the structures mean for wetting and drying: gates open and close, their cells and those of weirs are
// wet only while water may pass, and a crest keeps low water from flooding the land behind it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "state/flow_state.h"
#include "state/written_cells.h"
#include "structures/discharge_laws.h"
#include "structures/struct_state.h"

namespace kor {

namespace {

bool inner_side_is_higher(const barrier& gate) {
    double inner = 0.0, outer = 0.0;
    for (const int i : gate.inner_cells) inner += flow.p(i);
    for (const crest_face& f : gate.crest_faces) outer += flow.p(f.n);
    return inner / double(gate.inner_cells.size()) > outer / double(gate.crest_faces.size());
}

bool is_open(const barrier& s) {
    const double hours = std::max(timing.time_sec_dp - 0.5 * timing.dt_dp, 0.0) / 3600.0;  // mid-step
    switch (s.schedule) {
        case schedule_regular:
            return hours >= s.first_opening && std::fmod(hours - s.first_opening, s.period) < s.open_duration;
        case schedule_between:
            return std::ranges::any_of(s.openings,
                                       [&](auto span) { return hours >= span[0] && hours < span[1]; });
        case schedule_by_level:
            return inner_side_is_higher(s);
        case schedule_none:
            break;
    }
    return true;
}

// A cell that is still empty first takes a film of water from its neighbours, as all dry cells do.
bool is_reached_by_water(int i) {
    if (flow.p(i) * gravinv - grid.zb(i) < flow.drying_depth) return false;
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int n = grid.cell2cell(k, i);
        if (struct_holds_back(k, i)) continue;
        if (flow.iwet(n) == 1 && flow.p(n) * gravinv > grid.zb(i) + flow.min_depth) return true;
    }
    return false;
}

// Whether any cell has become wet
bool wet_reached_cells() {
    bool changed = false;
    for (const barrier& s : structures.barriers) {
        if (!s.lets_water_through()) continue;
        for (const int i : s.cells) {
            if (flow.iwet(i) == 1 || !is_reached_by_water(i)) continue;
            flow.iwet(i) = 1;
            changed = true;
        }
    }
    return changed;
}

}  // namespace

void struct_gate_state() {
    for (barrier& s : structures.barriers) {
        s.open = is_open(s);
        for (const int i : s.cells) flow.iwet(i) = 0;
    }
    // In a stepped or thick line the water reaches some cells only through others, whatever their numbers.
    while (wet_reached_cells()) {
    }
}

void struct_keep_state(const cell_array<int>& from, cell_array<int>& to) {
    for (const barrier& s : structures.barriers)
        for (const int i : s.cells) {
            to(i) = from(i);
            for (int k = 1; k <= grid.ncface(i); ++k) to(grid.cell2cell(k, i)) = from(grid.cell2cell(k, i));
        }
    for (const culvert& s : structures.culverts)
        for (const int end : s.cells) to(end) = from(end);
}

bool struct_joins(int i) {
    return std::ranges::any_of(structures.culverts, [i](const culvert& s) {
        const int a = s.cells[0], b = s.cells[1];
        return (i == a || i == b) && flow.iwet(a) == 1 && flow.iwet(b) == 1;
    });
}

std::vector<int> struct_fed_ends() {
    std::vector<int> ends;
    for (const culvert& s : structures.culverts)
        for (const auto& [from, to] : {std::pair{s.cells[0], s.cells[1]}, std::pair{s.cells[1], s.cells[0]}})
            if (has_water(from) && flow.p(from) * gravinv > sill_between(s.bottom, from, to))
                ends.push_back(to);
    return ends;
}

std::vector<gate_times> struct_gate_times() {
    std::vector<gate_times> gates;
    for (const barrier& s : structures.barriers) {
        if (s.schedule == schedule_regular) {
            const float closed = s.period - s.open_duration;
            gates.push_back({s.block, s.first_opening,
                             closed > 0.0f ? std::min(s.open_duration, closed) : s.open_duration});
        } else if (s.schedule == schedule_between) {
            gate_times& gate = gates.emplace_back(s.block, s.openings[0][0], INFINITY);
            for (const auto& [from, to] : s.openings) {
                gate.first_opening = std::min(gate.first_opening, from);
                gate.shortest = std::min(gate.shortest, to - from);
            }
        }
    }
    return gates;
}

bool struct_is_crest(int k, int i) {
    return !structures.barriers.empty() && structures.barrier_of_crest(k, i) != 0;
}

bool struct_parts_water(int k, int i) {
    const cell_array<bool>& is_mound = structures.is_mound;
    return struct_is_crest(k, i) || (!is_mound.empty() && (is_mound(i) || is_mound(grid.cell2cell(k, i))));
}

bool struct_holds_back(int k, int i) {
    if (!struct_is_crest(k, i)) return false;
    const int number = structures.barrier_of_crest(k, i);
    if (number == pier) return true;
    const barrier& s = structures.barriers[std::size_t(number) - 1];
    return !s.lets_water_through() || flow.p(grid.cell2cell(k, i)) * gravinv <= s.crest;
}

}  // namespace kor
