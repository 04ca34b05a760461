// Keeps the volume of water where cells fall dry and flood.
//
// The equations of a step know no bed: a wet cell gives whatever its faces draw, though its depth stops at
// min_depth. What it gave without having it is taken back at the end of the step, along the faces through
// which it left. Levels and fluxes change together, so every cell keeps its own balance.
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow_step.h"
#include "state/written_cells.h"
#include "structures/structures.h"

namespace kor {

namespace {

// A cell that has received too much gives back this much of its level, m. What goes beyond it has flowed on,
// and is taken back further downstream: the cell at the foot of a cliff would otherwise dip by metres.
// With a few centimetres or less the cuts would reach far into open water, and damp the tide there.
constexpr float largest_dip = 0.1f;
constexpr float negligible_depth = 1e-6f;  // m; so little is not passed on
constexpr int most_rounds = 1000;          // what is owed may circle in an eddy

// The time scheme turns the fluxes of the equations into these, which alone take h1 to h.
face_array<float>& moving_flux() { return three_level() ? flow.flux_moved : flow.flux; }

void find_moving_fluxes() {
    if (!three_level()) return;
    const float carried_on = timing.temporal_scheme == scheme_two_level ? 0.0f : timing.tl_c3;
    const float weight = new_level_weight();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
            flow.flux_moved(k, i) = (flow.flux(k, i) + carried_on * flow.flux_moved(k, i)) / weight;
}

// The level, times 9.81, down to which a cell can give water. A dry cell floods with film_level, which lies
// above its film by some rounding errors: that is no water, and in a valley high above the datum it would
// soon fill a polder.
float empty_level(int i) {
    return std::clamp(flow.p1(i), gravity * (grid.zb(i) + flow.min_depth), film_level(i));
}

// Above that, m; negative in a cell that has given more than it held.
float spare_depth(int i) { return (flow.p(i) - empty_level(i)) * gravinv; }

// A cell that has run empty stays wet while water stands above its bed beside it. Or the brink of a basin
// would fall dry between two steps, and cut it off. So it is with the end of a culvert, which floods the same
// way if it was dry.
void keep_fed_cells_wet() {
    static std::vector<int> fed;  // all found before any is raised, which could feed the next
    fed.clear();
    fed.reserve(grid.ncells);
    for (int i = 1; i <= grid.ncells; ++i) {
        const float film = film_level(i);
        if (flow.iwet(i) == 0 || flow.p(i) >= film) continue;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            const int n = grid.cell2cell(k, i);
            if (n > grid.ncells || !has_water(n) || flow.p(n) <= film) continue;
            fed.push_back(i);
            break;
        }
    }
    for (const int i : struct_fed_ends())
        if (flow.p(i) < film_level(i)) fed.push_back(i);
    for (const int i : fed) {
        flow.p(i) = film_level(i);
        flow.h(i) = depth_from_level(i);
    }
}

// A river whose whole string has run empty flows onto the dry bed, into the lowest cells. Else it would stay
// away for good.
void keep_rivers_wet() {
    for (const bnd_flux_rec& river : bnd.flux) {
        if (!(river.q_now > 0.0f)) continue;
        float lowest = INFINITY;
        bool is_empty = true;
        for_each_face(river, [&](int, int i, int, int) {
            lowest = std::min(lowest, grid.zb(i));
            is_empty = is_empty && flow.p(i) < film_level(i);
        });
        if (!is_empty) continue;
        for_each_face(river, [&](int, int i, int, int) {
            if (grid.zb(i) > lowest + flow.drying_depth) return;
            flow.p(i) = film_level(i);
            flow.h(i) = depth_from_level(i);
        });
    }
}

// The cells that must get water back by cutting their outflow. Its arrays last, so that a step allocates
// nothing.
class overdrafts {
  public:
    void settle() {
        find_overdrawn_cells();
        for (int round = 1; round <= most_rounds && !waiting_.empty(); ++round) {
            in_turn_.swap(waiting_);
            waiting_.clear();
            for (const int i : in_turn_) cut_outflow(i);
        }
        for (const int i : waiting_) lower_level(i, owed_(i));
        for (const int i : emptied_) let_dry(i);
    }

  private:
    void find_overdrawn_cells() {
        if (owed_.extent() != grid.ncells) {
            for (auto* depths : {&owed_, &dip_}) depths->alloc(grid.ncells);
            for (auto* cells : {&waiting_, &in_turn_, &emptied_}) cells->reserve(std::size_t(grid.ncells));
        }
        waiting_.clear();
        for (int i = 1; i <= grid.ncells; ++i) {
            owed_(i) = dip_(i) = 0.0f;
            if (flow.iwet(i) != 0 && spare_depth(i) < 0.0f) owe(i, -spare_depth(i));
        }
        emptied_ = waiting_;
    }

    // Takes back what the cell had flooded with, or it would stay wet without water.
    void let_dry(int i) {
        flow.p(i) -= empty_level(i) - gravity * (grid.zb(i) + flow.min_depth);
        flow.h(i) = depth_from_level(i);
    }

    void owe(int i, float depth) {
        if (owed_(i) == 0.0f) waiting_.push_back(i);
        owed_(i) += depth;
    }

    void lower_level(int i, float depth) {
        flow.p(i) -= gravity * depth;
        flow.h(i) = depth_from_level(i);
        dip_(i) += depth;
    }

    // All outward fluxes shrink by the same share. What they cannot make up, the cell had kept itself.
    void cut_outflow(int i) {
        face_array<float>& moving = moving_flux();
        const int faces = grid.ncface(i);
        float outflow = 0.0f;
        for (int k = 1; k <= faces; ++k) outflow += std::max(moving(k, i), 0.0f);
        const float owed = std::exchange(owed_(i), 0.0f), given = outflow * timing.dt / grid.areap(i);
        if (owed > given) lower_level(i, owed - given);
        const float share = owed < given ? owed / given : 1.0f;

        for (int k = 1; k <= faces; ++k) {
            if (!(moving(k, i) > 0.0f)) continue;
            const flow_face f{i, k, grid.cell2cell(k, i), grid.cell_from_cell(k, i)};
            const float cut = share * moving(k, i);
            f.set_flux(flow.flux(k, i) - new_level_weight() * cut);
            if (three_level()) moving(f.b, f.n) = -(moving(k, i) -= cut);
            if (f.n <= grid.ncells) take_back(f.n, cut * timing.dt / grid.areap(f.n));
        }
    }

    void take_back(int i, float depth) {
        const float bearable = std::max(std::min(spare_depth(i), largest_dip - dip_(i)), 0.0f);
        if (depth <= bearable + negligible_depth) return lower_level(i, depth);
        lower_level(i, bearable);
        owe(i, depth - bearable);
    }

    cell_array<float> owed_, dip_;  // m
    std::vector<int> waiting_, in_turn_, emptied_;
};

}  // namespace

void forget_closed_faces() {
    if (timing.temporal_scheme == scheme_two_level) return;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float outflow = 0.0f;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
            if (flow.iwet(i) == 0 || flow.iwet(grid.cell2cell(k, i)) == 0)
                outflow += std::exchange(flow.flux_moved(k, i), 0.0f);
        const float fall = outflow * timing.dt / grid.areap(i);
        flow.h2(i) -= fall;
        flow.p2(i) = std::max(flow.p2(i), gravity * (grid.zb(i) + flow.min_depth)) - gravity * fall;
    }
}

void hold_dry_cells() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        flow.flood_depth(i) = flow.iwet(i) == 0 ? flow.h(i) : 0.0f;
        if (flow.iwet(i) != 0) continue;
        flow.p(i) = flow.p1(i) > film_level(i) ? flow.p1(i) : std::min(flow.p(i), film_level(i));
        flow.h(i) = depth_from_level(i);
    }
}

void cut_overdrawn_fluxes() {
    static overdrafts cells;
    find_moving_fluxes();
    cells.settle();
    keep_fed_cells_wet();
    keep_rivers_wet();
    copy_levels_to_dummy_cells();
}

}  // namespace kor
