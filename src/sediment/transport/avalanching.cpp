// Avalanching: where the bed is steeper across a face than the angle of repose, sand slides from the higher
// cell to the lower. The faces are swept in the order of the cells that own them, each seeing what the ones
// before it have done; a sweep passes over the cells around which nothing has moved.
#include <algorithm>
#include <cmath>
#include <vector>

#include "flow/faces.h"
#include "sediment/bed/mixed_cover.h"
#include "sediment/transport/sed_step.h"
#include "state/sed_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

constexpr float tolerated_excess = 0.01f;  // of the steepest slope

struct slide {
    int from = 0, to = 0;
    float volume = 0.0f;     // m3; 0 where nothing slides
    bool too_steep = false;  // by more than is tolerated
};

slide slide_at(const flow_face& f) {
    if (f.n > grid.ncells) return {};
    const float step = grid.zb(f.i) - grid.zb(f.n), steepest = sed.repose_angle * grid.dn(f.k, f.i);
    const float excess = std::abs(step) - steepest;
    if (!(excess > 0.0f) || (flow.iwet(f.i) == 0 && flow.iwet(f.n) == 0)) return {};
    if (struct_has_cell(f.i) || struct_has_cell(f.n)) return {};

    const int from = step > 0.0f ? f.i : f.n, to = step > 0.0f ? f.n : f.i;
    const float loose = (grid.zb(from) - sed.hardbottom_elev(from)) * grid.areap(from);
    if (!(loose > 0.0f)) return {};
    const float A1 = grid.areap(from), A2 = grid.areap(to);
    const float volume = std::min(sed.aval_relax, 1.0f) * excess * A1 * A2 / (A1 + A2);
    return {from, to, std::min(volume, loose), excess > tolerated_excess * steepest};
}

// Whether a cell may own a face at which sand slides. Kept between steps, so that these allocate nothing.
std::vector<char> restless;

void move_bed(int i, float dz) {
    const float before = grid.zb(i);
    raise_bed(i, dz);
    if (flow.iwet(i) == 0) flow.p(i) += gravity * (grid.zb(i) - before);  // or water would appear on it
    restless[i] = true;
    for (int k = 1; k <= grid.ncface(i); ++k) restless[grid.cell2cell(k, i)] = true;
}

template <class Visit>
void for_restless_cells(Visit visit) {
    const auto end = restless.begin() + grid.ncells + 1;
    for (auto at = restless.begin(); (at = std::find(at + 1, end, true)) != end;)
        visit(int(at - restless.begin()));
}

// Returns whether a face is too steep.
bool find_restless_cells() {
    restless.assign(std::size_t(grid.ncells_total) + 1, false);
    bool too_steep = false;
#pragma omp parallel for schedule(static) reduction(|| : too_steep)
    for (int i = 1; i <= grid.ncells; ++i)
        for_owned_faces(i, [&](const flow_face& f) {
            const slide s = slide_at(f);
            if (s.volume > 0.0f) restless[i] = true;
            too_steep = too_steep || s.too_steep;
        });
    return too_steep;
}

// Returns whether a face was too steep.
bool sweep() {
    bool too_steep = false;
    for_restless_cells([&](int i) {
        restless[i] = false;
        for_owned_faces(i, [&](const flow_face& f) {
            const slide s = slide_at(f);
            if (!(s.volume > 0.0f)) return;
            if (sorting_active) slide_grains(s.from, s.to, s.volume);
            move_bed(s.from, -s.volume / grid.areap(s.from));
            move_bed(s.to, s.volume / grid.areap(s.to));
            too_steep = too_steep || s.too_steep;
        });
    });
    return too_steep;
}

}  // namespace

void sed_avalanche() {
    bool too_steep = find_restless_cells();
    for (int sweeps = 0; too_steep && sweeps < sed.aval_max_iter; ++sweeps) too_steep = sweep();
}

}  // namespace kor
