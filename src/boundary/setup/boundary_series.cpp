// Reads the series that drive boundaries from curve files (XYS), time-series tables (TSD) and data files.
// Tables hold seconds after a date of their own, the other files hours of the run.
#include "boundary/setup/boundary_series.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "io/datasets.h"
#include "io/series.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

enum class series_file { data, curve, table };

series_file kind_of(const std::string& file) {
    const std::string extension = lowercase(fileext(file));
    if (extension.starts_with("h5")) return series_file::data;
    if (extension.starts_with("xys")) return series_file::curve;
    if (extension.starts_with("tsd")) return series_file::table;
    diag_print_error("Unsupported file for the series of a boundary: ", file,
                     "  File must be *.h5, *.tsd, or *.xys");
}

// Takes the times of a table over into the clock of the run.
void set_times(bnd_curve& series, const tsd_series& table) {
    const double start = std::round((table.t0 - timing.start_daynum) * 86400.0);  // s
    series.npts = table.nrow;
    series.times.alloc(table.nrow);
    for (int t = 1; t <= table.nrow; ++t) series.times(t) = float((start + table.times(t)) / 3600.0);
}

void set_times(bnd_curve& series, array1<float> times) {
    series.npts = times.extent();
    series.times = std::move(times);
}

[[noreturn]] void series_error(const bnd_curve& series, const std::string& reason) {
    message_lines lines = {"Problem reading the series of a boundary", "  File: " + series.data_file};
    if (!series.data_path.empty()) lines.push_back("  Path: " + series.data_path);
    lines.push_back("  " + reason);
    diag_print_error(lines);
}

// Between straight pieces a repeated time makes a jump; a polynomial through both points does not exist.
void check_times(const bnd_curve& series) {
    for (int t = 2; t <= series.npts; ++t) {
        const float before = series.times(t - 1), time = series.times(t);
        const bool is_jump = time == before && series.torder <= 1 && t > 2;
        if (!(time > before) && !is_jump)
            series_error(series, "Its times must increase, but point " + std::to_string(t) + " at " +
                                     free_form(time) + " h follows " + free_form(before) + " h");
    }
}

void check_series(const bnd_curve& series, int nvalues) {
    if (series.npts < 1 || nvalues != series.npts)
        series_error(series, "It has " + std::to_string(series.npts) + " times and " +
                                 std::to_string(nvalues) + " values");
    check_times(series);
}

std::string source_of(const bnd_curve& series) { return trimmed(series.data_file + " " + series.data_path); }

// For tables (time, j) of values at the cells of a string.
bool never_changes_anywhere(const array2<float>& values) {
    const std::size_t times = std::size_t(values.extent(1));
    for (int j = 1; j <= values.extent(2); ++j)
        if (!never_changes({&values(1, j), times})) return false;
    return true;
}

// Series for each boundary cell lie in tables or data files.
bool is_cell_table(const std::string& file) {
    const series_file kind = kind_of(file);
    if (kind == series_file::curve)
        diag_print_error("A curve file cannot hold a series for each boundary cell: ", file,
                         "  File must be *.h5 or *.tsd");
    return kind == series_file::table;
}

// Of a string all round the table may have the first cell once more at its end.
tsd_series read_cell_table(const bnd_string& boundary, bnd_curve& series, int columns_per_cell,
                           const char* problem) {
    tsd_series table = tsd_read(series.data_file);
    const int ncurves = table.nval / columns_per_cell;
    if (ncurves != boundary.ncells && ncurves != boundary.ncells + boundary.nrepeated)
        diag_print_error(problem,
                         "  Number of time-series curves must be equal to the number of boundary cells",
                         "  File:  " + series.data_file, "  Cells: " + std::to_string(boundary.ncells));
    set_times(series, table);
    check_series(series, table.nrow);
    return table;
}

void read_cell_times(bnd_curve& series) {
    set_times(series, dset_read_real_property(series.data_file, series.data_path, "Times"));
    if (series.npts < 1) bnd_dataset_not_found(series.data_file, series.data_path, "Times");
    check_times(series);
}

// A data file names the cells by their numbers in the grid file.
std::string cell_dataset(const std::string& name, int i) {
    return name + std::to_string(grid_input_number(i));
}

array1<float> read_cell_curve(const bnd_curve& series, const std::string& group, const std::string& dataset) {
    return dset_read_real_property(series.data_file, series.data_path + "/" + group, dataset);
}

}  // namespace

void bound_read_curve(bnd_curve& series, const std::string& name, array1<float>& values) {
    const std::string& file = series.data_file;
    switch (kind_of(file)) {
        case series_file::data:
            set_times(series, dset_read_real_property(file, series.data_path, "Times"));
            values = dset_read_real_property(file, series.data_path, name);
            if (series.npts == 0 || values.empty())
                series_error(series, "It needs the arrays Times and " + name);
            break;
        case series_file::curve:
            series.npts = xys_read(file, series.times, values);
            break;
        case series_file::table: {
            const tsd_series table = tsd_read(file);
            set_times(series, table);
            if (table.nval < 1) break;
            values.alloc(table.nrow);
            for (int t = 1; t <= table.nrow; ++t) values(t) = table.values(t, 1);
        }
    }
    check_series(series, values.extent());
    check_span(series.times, name == "Flow" ? is_over(values) : never_changes(values), source_of(series));
}

void bound_read_flux(bnd_flux_rec& boundary) { bound_read_curve(boundary, "Flow", boundary.values); }

void bound_read_wse(bnd_wse_rec& boundary) { bound_read_curve(boundary, "WaterLevel", boundary.values); }

void bound_read_multi_wse(bnd_mwse_rec& boundary) {
    if (is_cell_table(boundary.data_file))
        boundary.values = read_cell_table(boundary, boundary, 1, "Problem reading multiple wse data").values;
    else
        bound_read_multi_wse_zelb(boundary);
    check_span(boundary.times, never_changes_anywhere(boundary.values), source_of(boundary));
}

namespace {

void read_velocity_table(bnd_mwsevel_rec& boundary) {
    bnd_curve& series = boundary.vel;
    const tsd_series table = read_cell_table(boundary, series, 2, "Problem reading multiple velocity data");
    boundary.u_values.alloc(series.npts, boundary.ncells);
    boundary.v_values.alloc(series.npts, boundary.ncells);
    for (int j = 1; j <= boundary.ncells; ++j)
        for (int t = 1; t <= series.npts; ++t) {
            boundary.u_values(t, j) = table.values(t, 2 * j - 1);
            boundary.v_values(t, j) = table.values(t, 2 * j);
        }
}

}  // namespace

void bound_read_multi_vel(bnd_mwsevel_rec& boundary) {
    if (is_cell_table(boundary.vel.data_file))
        read_velocity_table(boundary);
    else
        bound_read_multi_vel_zelb(boundary);
    const bool is_constant =
        never_changes_anywhere(boundary.u_values) && never_changes_anywhere(boundary.v_values);
    check_span(boundary.vel.times, is_constant, source_of(boundary.vel));
}

void bound_read_multi_wse_zelb(bnd_mwse_rec& boundary) {
    read_cell_times(boundary);
    boundary.values.alloc(boundary.npts, boundary.ncells);
    for (int j = 1; j <= boundary.ncells; ++j) {
        const std::string dataset = cell_dataset("WaterLevel_", boundary.cells(j));
        const array1<float> levels = read_cell_curve(boundary, "WSE", dataset);
        if (levels.extent() != boundary.npts)
            bnd_dataset_not_found(boundary.data_file, boundary.data_path, dataset);
        std::copy(levels.begin(), levels.end(), &boundary.values(1, j));
    }
}

// A data file has the velocities through the four sides of a cell.
void bound_read_multi_vel_zelb(bnd_mwsevel_rec& boundary) {
    bnd_curve& series = boundary.vel;
    read_cell_times(series);
    boundary.u_values.alloc(series.npts, boundary.ncells);
    boundary.v_values.alloc(series.npts, boundary.ncells);
    for (int j = 1; j <= boundary.ncells; ++j) {
        const std::string dataset = cell_dataset("Velocity_", boundary.cells(j));
        const array1<float> left = read_cell_curve(series, "Left", dataset);
        if (left.extent() != series.npts) bnd_dataset_not_found(series.data_file, series.data_path, dataset);
        const array1<float> right = read_cell_curve(series, "Right", dataset);
        const array1<float> top = read_cell_curve(series, "Top", dataset);
        const array1<float> bottom = read_cell_curve(series, "Bottom", dataset);
        for (const auto* side : {&right, &top, &bottom})
            if (side->extent() != series.npts)
                diag_print_error("Problem reading Multiple WSE-Vel BC", "  File:    " + series.data_file,
                                 "  Path:    " + series.data_path, "  Dataset: " + dataset);
        for (int t = 1; t <= series.npts; ++t) {
            boundary.u_values(t, j) = (left(t) + right(t)) * 0.5f;
            boundary.v_values(t, j) = (top(t) + bottom(t)) * 0.5f;
        }
    }
}

void bound_read_multi_wsevel_zelb(bnd_mwsevel_rec& boundary) {
    boundary.vel.data_file = boundary.data_file;
    boundary.vel.data_path = boundary.data_path;
    bound_read_multi_vel_zelb(boundary);
    bound_read_multi_wse_zelb(boundary);
}

}  // namespace kor
