// The wave grid as the coupling holds it: its frame, the fields on their way to and from the wave model, and
// the tables that interpolate between the two grids. Empty unless the flow model steers the wave model.
//
// Fields are (i, j) in the orientation of the wave model's depth file, vectors along the axes of that grid.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "numerics/interpolation/interpolation.h"

namespace kor {

inline constexpr float no_value = -999.0f;  // where the other grid has no usable cell

// A wave cell next to a wall of the flow grid or behind it, to which the table gives no flow cell.
struct wave_cell_at_wall {
    int i, j;
    int flow_cell;  // the one that it lies in, or else the nearest
    bool inside;
};

// The current that the last wave run has got, m/s, and its change since the one before
struct handed_current {
    array2<float> u, v, du, dv;  // u is no_value where there was none, as in dry cells
    array2<int> has_turned;      // whether that change took back the one before it
};

struct exchange_state : wave_frame {
    // From the centre before a column or row to that behind it (one-sided at the ends), m
    array1<float> wdxc, wdyc;
    array1<float> wdxp, wdyp;  // from its centre to the next (the last repeats the one before), m

    // For the wave model
    array2<float> wg_depth_start;   // still-water depth, m
    array2<float> wg_depth_bedref;  // that at set-up, where the bed follows the flow model's
    // There: the flow cells at the centre of wave cell (i, j), several if it lies on their edges: their
    // number in (0, i, j), then the cells. Beyond an open boundary the nearest ones, with the number negated;
    // behind a wall none.
    array3<int> wg_bed_cells;
    // By how much each flow cell lies deeper than the depth file there, m
    cell_array<float> bed_offset;
    array2<float> wg_wse;      // water level, m
    array2<float> wg_u, wg_v;  // current, m/s
    handed_current handed;
    array2<float> wg_depth;  // total depth, m; 1e-5 on dry cells. After a wave run: that which the waves had
    cell_array<float> flow_work1, flow_work2;  // flow-grid fields on their way there

    // From the wave model, with the units of interpolated_waves
    array2<float> wg_hgt, wg_per, wg_break, wg_diss, wg_strx, wg_stry, wg_unitx, wg_unity;
    int wave_index = 0;  // time stamp of the spectrum
    bool lack_of_wind_told = false;
    bool roller_written = false;  // the roller has begun its datasets, in place of those of an earlier run

    array3<int> f2w_idx;  // see interp_coef_tel2cart
    array3<float> f2w_wts;
    std::vector<wave_cell_at_wall> at_walls;
    array2<int> w2f_idx;  // see interp_coef_cart2tel
    array2<float> w2f_wts;
    std::string coef_file_flwav, coef_file_wavfl;  // the files that get a copy of the tables
};
inline exchange_state exchange;

}  // namespace kor
