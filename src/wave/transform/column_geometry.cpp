// Cell codes, segments and the values of the cells and corners of one column.
#include "wave/transform/column_geometry.h"

#include <ranges>

#include "wave/transform/march_state.h"

namespace kor {
namespace {

// Where a column begins with land, the first water has a wall beside it, unless it is blocked.
void mark_first_water(array2<int>& codes, int i, int from, int step, int wall_code) {
    if (codes(i, from) != cell_dry) return;
    int j = from;
    while (j >= 1 && j <= wave.nj_c && codes(i, j) == cell_dry) j += step;
    if (j >= 1 && j <= wave.nj_c && codes(i, j) != cell_blocked) codes(i, j) = wall_code;
}

void settle_codes(array2<int>& codes, int i) {
    const int rows = wave.nj_c;
    if (i >= 2)  // run-up may have flooded the land behind a cell
        for (int j = 1; j <= rows; ++j) {
            const int behind = codes(i - 1, j);
            if (codes(i, j) >= cell_land_behind && (behind == cell_wet || behind == cell_side))
                codes(i, j) = behind;
        }
    for (int j : {1, rows})
        if (codes(i, j) == cell_wet) codes(i, j) = cell_side;
    mark_first_water(codes, i, 1, +1, cell_land_below);
    mark_first_water(codes, i, rows, -1, cell_land_above);
}

// A segment runs from a wet row to the next one with a boundary's code, or to land: cells that run-up has
// flooded have no such code.
void find_segments(const array1<column_row>& rows, std::vector<column_segment>& segments) {
    segments.clear();
    int start = 0, side_walls = 0;
    const auto end_at = [&](int j) {
        if (start != 0) segments.push_back({start, j, side_walls});
        start = side_walls = 0;
    };
    for (int j = 1; j <= rows.extent(); ++j) {
        const int code = rows(j).code;
        if (code < cell_wet) {
            end_at(j - 1);
            continue;
        }
        side_walls += code == cell_land_below || code == cell_land_above;
        if (start == 0)
            start = j;
        else if (code != cell_wet && code != cell_land_behind)
            end_at(j);
    }
}

float along_march(float u) { return march.in_back_pass ? -u : u; }

water_point cell_at(int c, int j) {
    return {wave.tot_depth(c, j), along_march(wave.curr_u(c, j)), wave.curr_v(c, j)};
}

// Corners are mirrored like the cells whose offshore side they lie on. So a reflected wave sets out from the
// water before a wall and not from the wall's own corners.
water_point corner_at(int i, int j) {
    const int c = std::max(march.physical(i), 1);
    return {wave.corner_depth(c, j), along_march(wave.curr_u_face(c, j)), wave.curr_v_face(c, j)};
}

column_row row_at(int i, int j, int code) {
    const int c = march.physical(i), behind = march.physical(march.upstream_of(i));
    const float wind_u = wave.wind_u(c, j), wind_v = wave.wind_v(c, j);
    return {.code = code,
            .dy = wave.dy_c(j),
            .cell = cell_at(c, j),
            .upstream = cell_at(behind, j),
            .upstream_hs = wave.wv_height_calc(behind, j),
            .upstream_period = wave.wv_period(behind, j),
            .bfric = wave.bfric(c, j),
            .mud_visc = wave.mud_visc(c, j),
            .wind_speed = wave.wind_found ? std::sqrt(wind_u * wind_u + wind_v * wind_v) : wave.wind_speed,
            .wind_dir = wave.wind_found ? std::atan2(wind_v, wind_u) : wave.wind_dir};
}

}  // namespace

void column_geometry::alloc(int row_count) {
    rows.alloc(row_count);
    left.alloc(row_count + 1);
    right.alloc(row_count + 1);
}

void column_geometry::gather(int column) {
    i = column;
    array2<int>& codes = march.in_back_pass ? march.mirrored_codes : wave.wet_mask;
    settle_codes(codes, i);
    for_march_rows(1, wave.nj_c + 1, [&](int j) {
        left(j) = corner_at(i + 1 - march.step, j);
        right(j) = corner_at(i + 1, j);
        // Reflected waves that run onto land keep their speed up to it: amid the land they would pile up.
        if (march.in_back_pass && right(j).depth <= wave_dry_depth) right(j) = left(j);
        if (j <= wave.nj_c) rows(j) = row_at(i, j, codes(i, j));
    });
    if (wave.fwd_refl_on)  // of two entries for a cell the first one holds
        for (const auto [j, entry] : march.fwd_reflections(march.physical(i)) | std::views::reverse) {
            rows(j).refl_coef = wave.fwd_refl_cells[entry].coef;
            rows(j).refl_angle = along_march(wave.fwd_refl_cells[entry].angle);
        }
    find_segments(rows, segments);
    for (const column_segment& segment : segments) {
        bool wind = false;
        for (int j = segment.js; j <= segment.je; ++j) {
            wind = wind || rows(j).wind_speed > wave_light_air;
            rows(j).wind_so_far = wind;
        }
    }
}

}  // namespace kor
