#include "grid/geometry.h"

#include <algorithm>

#include "base/messages.h"
#include "state/grid_def.h"

namespace kor {

void require_active_cells() {
    if (grid.ncells < 1) diag_print_error("The grid has no active cells", "  File: " + grid_input_file());
}

void require_metres() {
    if (grid.grid_proj.horizontal_units != 2) diag_print_error("Input horizontal units must be meters");
}

double mean_over_active_cells(const cell_array<float>& values) {
    double sum = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) sum += values(i);
    return sum / grid.ncells;
}

void alloc_geometry() {
    const int n = grid.ncells_total;
    for (auto* values : {&grid.areap, &grid.xrel, &grid.yrel, &grid.dzbx, &grid.dzby}) values->alloc(n);
    for (auto* values :
         {&grid.fnx, &grid.fny, &grid.ds, &grid.dsx, &grid.dsy, &grid.rx, &grid.ry, &grid.rnx, &grid.rny,
          &grid.rpx, &grid.rpy, &grid.dn, &grid.dnx, &grid.dny, &grid.dsxy, &grid.dcc})
        values->alloc(grid.ncfacemax, n);
}

void cell_area_range() {
    double sum = 0.0;
    grid.areap_min = grid.areap_max = grid.areap(1);
    for (int i = 1; i <= grid.ncells; ++i) {
        sum += grid.areap(i);
        grid.areap_min = std::min(grid.areap_min, grid.areap(i));
        grid.areap_max = std::max(grid.areap_max, grid.areap(i));
    }
    grid.areap_mean = float(sum / grid.ncells);
}

void find_own_faces() {
    grid.nfaceown.alloc(grid.ncells_total);
    grid.kfaceown.alloc(grid.ncfacemax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) > i) grid.kfaceown(++grid.nfaceown(i), i) = k;
}

void face_factors(int k, int i) {
    const float fnx = grid.fnx(k, i), fny = grid.fny(k, i), dn = grid.dn(k, i), ds = grid.ds(k, i);
    if (!(dn > 0.0f)) geometry_error("The centres of two cells lie level along the face between them", i, k);
    grid.dnx(k, i) = fnx * dn;
    grid.dny(k, i) = fny * dn;
    grid.dsx(k, i) = fnx * ds;
    grid.dsy(k, i) = fny * ds;
    grid.dsxy(k, i) = ds / dn;
}

void geometry_error(std::string_view what, int i, int k) {
    message_lines lines = {std::string(what), "  Grid file: " + grid_input_file(),
                           "  Cell: " + std::to_string(grid_input_number(i))};
    if (k > 0) lines.push_back("  Face: " + std::to_string(k));
    diag_print_error(lines);
}

}  // namespace kor
