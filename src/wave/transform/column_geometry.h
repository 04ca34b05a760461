// All that the equations of a column need of the grid's fields, gathered once for all frequencies and as the
// march in hand sees it: the backward march sees the grid mirrored, while the fields stay as they are.
#pragma once

#include <vector>

#include "base/array.h"

namespace kor {

// Depth (m; not limited, so that land is negative) and current (m/s) of a cell or corner.
struct water_point {
    float depth = 0, u = 0, v = 0;
};

struct column_row {
    int code = 0;  // wave_cell_code
    float dy = 0;
    water_point cell, upstream;
    float upstream_hs = 0, upstream_period = 0;
    float bfric = 0, mud_visc = 0;
    float wind_speed = 0, wind_dir = 0;
    bool wind_so_far = false;             // in this or an earlier row of the segment
    float refl_coef = 0, refl_angle = 0;  // of a side wall; degrees
    float breaking_rate = 0;              // 1/s
};

// Rows that are solved together; at least two.
struct column_segment {
    int js, je;
    int side_walls = 0;  // its cells of the codes 4 and 5
    int rows() const { return je - js + 1; }
};

struct column_geometry {
    int i = 0;  // in the numbering of the march
    array1<column_row> rows;
    array1<water_point> left, right;  // corners where the step begins and ends; corner j lies below row j
    std::vector<column_segment> segments;

    void alloc(int row_count);
    // Settles the cell codes of column i for good, and fills in all but the breaking rates.
    void gather(int column);
};

}  // namespace kor
