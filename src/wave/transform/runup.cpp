// Run-up on beaches and structures, and overtopping of bottom mounds. The march can carry waves only through
// water, so these empirical rules flood the ground in front of it before it gets there.
#include <cmath>

#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"
#include "wave/wave_cells.h"

namespace kor {
namespace {

constexpr int most_flooded_cells = 30;  // behind a crest

void set_corners_before(int c, int j, float depth) {
    wave.corner_depth(c, j) = wave.corner_depth(c, j + 1) = depth;
}

// The ground of a column: its height over the still water, and whether the waves may run up it.
struct column_ground {
    array1<float> height{wave.nj_c};
    array1<bool> listed{wave.nj_c};

    explicit column_ground(int c) {
        for (int j = 1; j <= wave.nj_c; ++j) {
            const float depth = wave.tot_depth(c, j);
            height(j) = depth > wave_no_water ? -depth : std::max(0.0f, -still_depth(c, j));
        }
        for (const auto [j, entry] : march.runups(c)) {
            height(j) = wave.runup_cells[entry].value - wave.water_level;
            listed(j) = true;
        }
    }
};

// Waves that have just grown before the shore are cut back.
void cut_growth(int c, int j) {
    constexpr float least_growth = 1.05f, growth_after_cut = 1.1f;  // of the height, in one column
    auto& hs = wave.wv_height_calc;
    if (wave.tot_depth(c - 1, j) < wave_dry_depth || hs(c, j) <= least_growth * hs(c - 1, j)) return;
    const float growth = hs(c, j) / hs(c - 1, j);
    hs(c, j) *= growth_after_cut / growth;
    scale_row_to(j, march.e_col(j) / squared(growth));
}

constexpr float reach_at_a_wall = 1.8f;  // over the wave height (EurOtop, 2018)

float deep_water_length(float period) { return g_wave * squared(period) / wave_two_pi; }

// The height that waves reach on a slope (Stockdon et al., 2006).
float reach(float hs, float period, float slope) {
    const float setup = 0.35f * slope, swash = std::sqrt(0.563f * squared(slope) + 0.004f) / 2;
    const float on_beach = 1.1f * (setup + swash) * std::sqrt(hs * deep_water_length(period));
    return std::min(on_beach, reach_at_a_wall * hs);
}

// The highest ground that the waves of a row reach, as far as the ground up to column c + 1 tells. On a beach
// those before the surf run up highest, at a wall those at its foot: so all count out to deep water, also
// behind bars and flats, each with the slope from its bed up to where a wall would stop it. But those before
// a wide bay do not: no surf on a beach of 1:50 or steeper is wider than five wavelengths.
float highest_ground(int c, int j, float ground_here, float ground_ahead) {
    constexpr float deep = 8, far = 5;  // over the wave height, and over the wavelength in deep water
    const auto distance = [](int i) { return (wave.dx_c(i) + wave.dx_c(i + 1)) / 2; };
    float highest = 0, length = 0;  // from column i to c
    for (int i = c; i >= 1 && wave.tot_depth(i, j) > wave_no_water; --i) {
        if (i < c) length += distance(i);
        if (i > march.runup_foot(j)) continue;  // land that they have climbed
        const float hs = wave.wv_height_calc(i, j), period = wave.wv_period(i, j),
                    depth = wave.tot_depth(i, j);
        const float top = std::min(reach_at_a_wall * hs, ground_ahead);
        if (top > ground_here) {
            const float share = (top - ground_here) / (ground_ahead - ground_here);
            const float slope = (depth + top) / (length + distance(c) * share);
            highest = std::max(highest, reach(hs, period, slope));
        }
        if (depth > deep * hs || length > far * deep_water_length(period)) break;
    }
    return highest;
}

// How the water stands on ground of a height over the still water, m. Its mean level rises by a fifth of the
// ground's climb, and the swash reaches twice as high: up to the highest ground.
struct swash {
    float highest_ground;

    float level(float ground) const { return highest_ground / 2 - (highest_ground - ground) / 5; }
    float depth(float ground) const { return level(ground) - ground / 2; }
};

void wet_cell_ahead(int c, int j, float new_depth) {
    const auto corner = [&](int beside) {
        const float own = wave.tot_depth(c, j);
        return ((beside >= 1 && beside <= wave.nj_c ? wave.tot_depth(c, beside) : own) + own + new_depth) / 3;
    };
    wave.wet_mask(c + 1, j) = cell_wet;
    wave.tot_depth(c + 1, j) = new_depth;
    wave.corner_depth(c + 1, j) = corner(j - 1);
    wave.corner_depth(c + 1, j + 1) = corner(j + 1);
}

// Floods the level ground from column `first` on; false when there is none.
bool flood_level_ground(int first, int j, float ground, float new_depth) {
    const int last = std::min(first + most_flooded_cells - 1, wave.ni_c);
    int c = first;
    for (; c <= last && wave.tot_depth(c, j) == ground; ++c) {
        wave.wet_mask(c, j) = cell_wet;
        wave.tot_depth(c, j) = new_depth;
        set_corners_before(c, j, new_depth);
    }
    return c > first;
}

// Where only the swash tops the cell ahead, that cell alone gets wet; where the mean level does, the water
// also spreads over the flat behind it. Friction lets ground count as climbing by 1 in 100 at least, even
// behind a crest. Further up the slope shows better how high they reach.
void run_up(int c, int j, float ground_here, float ground_ahead, bool may_flood) {
    constexpr float least_climb = 0.01f;
    cut_growth(c, j);
    float &eta = wave.wv_setup(c, j), &passed = march.runup_ground(j), &top = march.runup_top(j);
    const bool on_land = ground_here >= 0, at_foot = top == 0;
    passed = on_land ? std::max(passed, ground_here) : 0.0f;
    const float next = std::max(ground_ahead, on_land ? passed + least_climb * wave.dx_c(c) : 0.0f);
    if (at_foot) march.runup_foot(j) = c;
    top = highest_ground(c, j, ground_here, next);
    const swash water{top};
    if (!may_flood || next >= water.highest_ground) {
        eta = water.level(water.highest_ground);
        return;
    }
    eta = water.level(passed);
    passed = next;
    const float depth_ahead = wave.tot_depth(c + 1, j),
                new_depth = std::max(wave_dry_depth, water.depth(next));
    if (new_depth <= depth_ahead) return;
    wet_cell_ahead(c, j, new_depth);
    const bool may_spread = depth_ahead <= wave_no_water && depth_ahead != wave_land_depth;
    if (eta > ground_ahead && may_spread && flood_level_ground(c + 2, j, depth_ahead, new_depth)) eta *= 0.5f;
}

// Cells that run-up has put between two wet ones no longer end a segment.
void join_wet_rows(int c) {
    auto& code = wave.wet_mask;
    for (int j = 2; j < wave.nj_c; ++j)
        if (code(c, j) >= cell_land_below && code(c, j) < cell_land_behind && code(c, j + 1) >= cell_wet &&
            code(c, j - 1) >= cell_wet)
            code(c, j) = cell_wet;
}

// A value for each row from its inner rows; the side rows take their neighbours'.
template <class Value>
array1<float> from_inner_rows(const Value& value) {
    array1<float> values(wave.nj_c);
    for (int j = 1; j <= wave.nj_c; ++j) values(j) = value(std::clamp(j, 2, wave.nj_c - 1));
    return values;
}

void smooth_runup_levels(int c) {
    auto& eta = wave.wv_setup;
    const auto wet = [c](int j) { return wave.tot_depth(c, j) > wave_no_water; };
    const array1<float> mean = from_inner_rows([&](int j) {
        if (wet(j) && !wet(j + 1)) return (eta(c, j) + eta(c, j - 1)) / 2;
        if (wet(j) && !wet(j - 1)) return (eta(c, j) + eta(c, j + 1)) / 2;
        return (eta(c, j - 1) + eta(c, j) + eta(c, j + 1)) / 3;
    });
    for (int j = 1; j <= wave.nj_c; ++j)
        eta(c, j) = wet(j) || j == 1 || j == wave.nj_c ? mean(j) : (mean(j - 1) + mean(j) + mean(j + 1)) / 3;
}

// The water that has run up into column c evens out between the rows: where there was none, the depth is at
// least the mean of the two neighbours', if their water is higher than the ground.
void even_out_runup(int c, const column_ground& ground) {
    const int rows = wave.nj_c;
    auto& depth = wave.tot_depth;
    const array1<float> guide = from_inner_rows([&](int j) {
        const float below = depth(c, j - 1), above = depth(c, j + 1);
        return below < wave_no_water ? above / 2 : above < wave_no_water ? below / 2 : (below + above) / 2;
    });
    const auto surface = [&](int j) {
        return depth(c, j) > wave_no_water ? ground.height(j) + depth(c, j) : 0.0f;
    };
    for (int j = 1; j <= rows; ++j) {
        const float highest = std::max(surface(j > 1 ? j - 1 : 2), surface(j < rows ? j + 1 : rows - 1));
        const float even_depth = std::min(guide(j), march.unbroken_hs(j));
        if (!ground.listed(j) || ground.height(j) < -wave_no_water || highest <= ground.height(j) ||
            even_depth <= depth(c, j))
            continue;
        depth(c, j) = even_depth;
        set_corners_before(c, j, (even_depth + depth(c - 1, j)) / 2);
    }
}

// Of the wave height: the rise of the water at the crest, the film over a high crest, and the water in the
// lee.
struct mound_shares {
    float rise, film, lee;
};
constexpr mound_shares open_mound{0.89f, 0.2f, 0.38f};    // type 4
constexpr mound_shares tight_mound{0.73f, 0.05f, 0.27f};  // type 5

// The film is the least that washes over a high crest: where the rise alone no longer reaches it, a higher
// crest would otherwise let more pass.
float depth_on_emerged_crest(float level, float hs, const mound_shares& shares) {
    constexpr float height_in_a_calm = 0.01f;  // m, keeps the ratio finite
    constexpr float high_crest = 0.5f;         // freeboard over wave height
    const float relative_freeboard = std::abs(level) / (height_in_a_calm + hs);
    const float film = relative_freeboard > high_crest ? shares.film * hs / relative_freeboard : 0.0f;
    return std::max({level + shares.rise * hs, film, wave_emerged_marker});
}

// Over a crest under water the waves raise it by up to half their height. Where less water than that covers
// the crest, rise and lee pass over into those of an emerged one, so that the waves do not jump when the tide
// covers it.
void overtop_mound(int c, int j, int entry) {
    const mound_shares shares = wave.mound_cells[entry].type == struc_mound ? open_mound : tight_mound;
    const float hs = wave.wv_height_calc(c, j), amplitude = 0.5f * hs;
    const float over_crest = wave.mound_level(entry + 1);
    float& depth = wave.tot_depth(c + 1, j);
    float behind = wave.tot_depth(c + 2, j);
    if (depth == wave_emerged_marker) {
        depth = depth_on_emerged_crest(wave.wv_setup(c, j) + over_crest, hs, shares);
    } else {
        const bool shallow = over_crest > wave_emerged_marker && depth < amplitude;
        const float submerged = shallow ? depth / amplitude : 1.0f;
        if (hs != 0)
            depth += std::lerp(shares.rise * hs, amplitude * std::min(1.0f, amplitude / depth), submerged);
        const float lee = std::lerp(std::min(depth, shares.lee * hs), depth, submerged);
        if (wave.mound_upslope(entry + 1) == 0) behind = std::max(behind, lee);
        if (c + 2 <= wave.ni_c) wave.tot_depth(c + 2, j) = behind;
    }
    const float mean = (depth + behind) / 2;
    set_corners_before(c + 1, j, mean);
    for (int corner : {j, j + 1})
        wave.corner_depth(c + 2, corner) = std::max(mean, wave.corner_depth(c + 2, corner));

    const int last = std::min(c + 1 + most_flooded_cells, wave.ni_c);
    for (int lee = c + 2; lee <= last && wave.tot_depth(lee, j) == wave_emerged_marker; ++lee)
        wave.tot_depth(lee, j) = std::min(depth, shares.lee * hs);
}

// Water piles up only against a shore: with open water ahead, half of what exceeds a small set-up drains
// away.
void drain_setup(int c) {
    constexpr float open_water = 0.05f, small_setup = 0.01f;  // m
    auto& eta = wave.wv_setup;
    for (int j = 1; j <= wave.nj_c; ++j)
        if (wave.tot_depth(c + 1, j) > open_water && eta(c, j) > small_setup)
            eta(c, j) = 0.5f * eta(c, j) + 0.5f * small_setup;
}

// Behind an island or a reef the next shore has a run-up of its own.
void leave_shores(int c) {
    for (int j = 1; j <= wave.nj_c; ++j) {
        const bool on_land = wave.tot_depth(c, j) <= wave_no_water;
        const bool in_open_water = wave.tot_depth(c + 1, j) > wave_dry_depth;
        if (on_land || in_open_water) march.runup_top(j) = march.runup_ground(j) = 0;
    }
}

}  // namespace

void wave_runup(int c) {
    drain_setup(c);
    leave_shores(c);
    if (march.runups(c).empty() && march.runups(c + 1).empty()) return;

    // The waves run up listed ground whose bed their troughs would lay bare, and end at the land behind it.
    const column_ground here(c), ahead(c + 1);
    bool any = false;
    for (int j = 1; j <= wave.nj_c; ++j) {
        const float depth_ahead = wave.tot_depth(c + 1, j);
        const bool at_its_end = here.listed(j) && depth_ahead <= wave_no_water;
        if (wave.tot_depth(c, j) <= wave_no_water || 0.5f * wave.wv_height_calc(c, j) < depth_ahead ||
            !(ahead.listed(j) || at_its_end))
            continue;
        run_up(c, j, here.height(j), ahead.height(j), ahead.listed(j));
        any = true;
    }
    if (!any) return;

    if (wave.nj_c < 3) return;
    join_wet_rows(c + 1);
    smooth_runup_levels(c);
    even_out_runup(c + 1, ahead);
}

void raise_water_on_mounds(int c) {
    if (c < wave.ni_c)
        for (const auto [j, entry] : march.mounds(c + 1)) overtop_mound(c, j, entry);
}

}  // namespace kor
