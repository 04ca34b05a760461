// Joins the strings whose levels are corrected for wind, waves and air pressure into lines: those that meet
// end to end would else tilt apart, each about its own middle.
#include <algorithm>
#include <cmath>
#include <deque>

#include "boundary/boundary_terms.h"
#include "boundary/setup/boundary_setup.h"
#include "state/grid_def.h"

namespace kor {

namespace {

grid_vector middle_of_face(const bnd_string& string, int j) {
    const int i = string.cells(j), k = string.faces(j);
    return {grid.xrel(i) + grid.rx(k, i), grid.yrel(i) + grid.ry(k, i)};
}

// Where a string ends on the edge of the grid.
struct string_end {
    grid_vector place;
    float cell_size;
};
string_end end_at(const bnd_string& string, int j, int next) {
    const int i = string.cells(j), k = string.faces(j);
    const face_ends ends = ends_of_face(i, k);
    const grid_vector inner = middle_of_face(string, next);
    const bool a_is_inner = next != j && distance(ends.a, inner) < distance(ends.b, inner);
    return {a_is_inner ? ends.b : ends.a, grid.ds(k, i)};
}
string_end start_of(const bnd_string& string) { return end_at(string, 1, std::min(2, string.ncells)); }
string_end end_of(const bnd_string& string) {
    return end_at(string, string.ncells, std::max(string.ncells - 1, 1));
}

// A string that turns at a corner may leave out one face of the corner cell.
bool meet(const string_end& a, const string_end& b) {
    return distance(a.place, b.place) < 1.1f * std::max(a.cell_size, b.cell_size);
}

bool meets_either_end(const string_end& end, const bnd_string& string) {
    return meet(end, start_of(string)) || meet(end, end_of(string));
}

struct string_in_line {
    bnd_level* string;
    bool backwards;

    string_end start() const { return backwards ? end_of(*string) : start_of(*string); }
    string_end end() const { return backwards ? start_of(*string) : end_of(*string); }
};
using string_row = std::deque<string_in_line>;

// Moves strings that go on at the end, or before the start, of a row into it.
void join_neighbours(string_row& row, std::vector<bnd_level*>& others) {
    for (std::size_t n = 0; n < others.size();) {
        const string_in_line forwards{others[n], false}, backwards{others[n], true};
        const string_end start = row.front().start(), end = row.back().end();
        if (meet(end, forwards.start()))
            row.push_back(forwards);
        else if (meet(end, backwards.start()))
            row.push_back(backwards);
        else if (meet(start, forwards.end()))
            row.push_front(forwards);
        else if (meet(start, backwards.end()))
            row.push_front(backwards);
        else {
            ++n;
            continue;
        }
        others.erase(others.begin() + std::ptrdiff_t(n));
        n = 0;
    }
}

bool has_no_coast(const bnd_level_line& line, const std::vector<const bnd_level*>& uncorrected) {
    const string_end start = start_of(line), end = end_of(line);
    const auto goes_on = [&](const string_end& at) {
        return std::ranges::any_of(uncorrected,
                                   [&](const bnd_level* other) { return meets_either_end(at, *other); });
    };
    return meet(start, end) || (goes_on(start) && goes_on(end));
}

struct face_in_line {
    bnd_level* string;
    int j;

    int cell() const { return string->cells(j); }
    grid_vector middle() const { return middle_of_face(*string, j); }
};

std::vector<face_in_line> faces_along(const string_row& row) {
    std::vector<face_in_line> faces;
    for (const auto& [string, backwards] : row)
        for (int n = 1; n <= string->ncells; ++n)
            faces.push_back({string, backwards ? string->ncells + 1 - n : n});
    // A string has the faces of a corner cell in the order of their sides: here the nearest to the last one
    // goes on.
    for (std::size_t n = 1; n < faces.size(); ++n) {
        const grid_vector last = faces[n - 1].middle();
        for (std::size_t m = n + 1; m < faces.size() && faces[m].cell() == faces[n].cell(); ++m)
            if (distance(faces[m].middle(), last) < distance(faces[n].middle(), last))
                std::swap(faces[n], faces[m]);
    }
    return faces;
}

bnd_level_line make_line(const string_row& row) {
    const std::vector<face_in_line> faces = faces_along(row);
    bnd_level_line line;
    line.ncells = int(faces.size());
    for (auto* values : {&line.cells, &line.faces}) values->alloc(line.ncells);
    line.rise.alloc(line.ncells);
    for (const string_in_line& part : row) part.string->line_place.alloc(part.string->ncells);
    for (int place = 1; place <= line.ncells; ++place) {
        const auto& [string, j] = faces[place - 1];
        string->line_place(j) = place;
        line.cells(place) = string->cells(j);
        line.faces(place) = string->faces(j);
    }
    return line;
}

}  // namespace

void join_levels() {
    std::vector<bnd_level*> corrected;
    std::vector<const bnd_level*> uncorrected;
    for_each_level_boundary([&](int, bnd_level& boundary) {
        if (boundary.fcorr)
            corrected.push_back(&boundary);
        else
            uncorrected.push_back(&boundary);
    });
    bnd.lines.clear();
    while (!corrected.empty()) {
        string_row row = {{corrected.front(), false}};
        corrected.erase(corrected.begin());
        join_neighbours(row, corrected);
        bnd.lines.push_back(make_line(row));
        bnd.lines.back().at_sea = has_no_coast(bnd.lines.back(), uncorrected);
        for (const string_in_line& part : row) part.string->line = int(bnd.lines.size());
    }
}

}  // namespace kor
