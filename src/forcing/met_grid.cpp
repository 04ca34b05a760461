#include "forcing/met_grid.h"

#include <algorithm>
#include <array>
#include <filesystem>

#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text_output.h"
#include "forcing/met_files.h"
#include "grid/grid.h"
#include "io/framed_records.h"
#include "numerics/interpolation/interpolation.h"
#include "state/wind_state.h"

namespace kor {

namespace {

// ---- The points

void take_oceanweather_grid() {
    met_file in = ow_open(wind.wind_file);
    ow_grid header;
    if (!in.next_line() || !ow_grid_read(in.line(), in.layout, header))
        diag_print_error("Problem reading wind grid from Oceanweather file", "  " + in.place());
    wind.met_dim1 = header.rows;
    wind.met_dim2 = header.columns;
    wind.met_dx = header.dx;
    wind.met_dy = header.dy;
    wind.met_x0 = header.west;
    wind.met_y0 = header.south + float(header.rows - 1) * header.dy;
    wind.wind_proj = geographic_nad83();
}

// A wrong size must not fill the memory: a large grid cannot have more points than its file has bytes.
void check_size() {
    if (wind.met_dim1 < 1 || wind.met_dim2 < 1) diag_print_error("Must specify wind grid size");
    constexpr std::uintmax_t harmless = 100'000;
    std::error_code error;
    const std::uintmax_t bytes = std::filesystem::file_size(system_path(wind.wind_file), error);
    if (std::uintmax_t(wind.met_dim1) * std::uintmax_t(wind.met_dim2) > std::max(error ? 0 : bytes, harmless))
        diag_print_error("The wind grid has more points than its file can hold: ",
                         "  " + free_form(wind.met_dim1) + " x " + free_form(wind.met_dim2));
}

void read_points() {
    const std::string& file = wind.wind_xy_file = input_file(wind.wind_xy_file);
    if (!file_exists(file)) diag_print_error("Could not find wind location/coordinate file: ", file);
    met_file in(file);
    if (read_point_lines(in, {&wind.met_x, &wind.met_y}) != read_status::ok)
        diag_print_error("Problem reading wind location/coordinate file: ", in.place());
}

void generate_points() {
    for (int j = 1; j <= wind.met_dim2; ++j)
        for (int i = 1; i <= wind.met_dim1; ++i) {
            wind.met_x(i, j) = wind.met_x0 + float(j - 1) * wind.met_dx;
            wind.met_y(i, j) = wind.met_y0 - float(i - 1) * wind.met_dy;
        }
}

// Of the flow grid's own system, whatever their zone, or of none
bool points_are_on_map() {
    const proj_record &points = wind.wind_proj, &map = grid.grid_proj;
    const bool local =
        points.coordinate_system == system_local && points.horizontal_datum == map.horizontal_datum;
    return (local || points.coordinate_system == map.coordinate_system) &&
           points.horizontal_units == map.horizontal_units;
}

// On the flow grid's map
void write_points() {
    array2<float> x = wind.met_x, y = wind.met_y;
    if (!points_are_on_map())
        proj_convert_all(wind.wind_proj, grid.grid_proj, int(x.size()), x.data(), y.data(),
                         grid.grid_latitude, "the grid of wind and pressure");
    wind.wind_grid_out_file = output_file(wind.wind_grid_out_file);
    text_output out(wind.wind_grid_out_file);
    for (int i = 1; i <= wind.met_dim1; ++i)
        for (int j = 1; j <= wind.met_dim2; ++j)
            out.line(" " + free_form(x(i, j)) + " " + free_form(y(i, j)) + " " +
                     free_form(wind.anemometer_height));
    out.close();
}

// ---- The file of coefficients: its version, the sizes, then the indices and the weights of each cell

void save_coefficients() {
    constexpr int version = 4;
    const std::array<int, 4> sizes = {grid.ncells, grid.ncells_total, wind.met_dim1, wind.met_dim2};
    framed_records records;
    records.add(&version);
    records.add(sizes.data(), 4);
    for (const int cell : grid_listed_cells()) {
        records.add(&wind.met_idx(1, cell), 2);
        records.add(&wind.met_wgt(1, 1, cell), 4);
    }
    records.update_file(wind.wind_coef_file, " Saving wind-to-flow interpolation coefficients");
}

}  // namespace

std::string_view coordinate_unit(const proj_record& proj) {
    const std::string_view unit = hunit_names.at(proj.horizontal_units);
    if (unit != "METERS") return unit;  // the default of every system
    return proj.horizontal_datum != datum_nad27 && proj.coordinate_system == system_geographic ? "deg" : "m";
}

void wind_grid_init() {
    const input_place place([] { return wind.wind_file; });
    if (wind.wind_field_kind == field_oceanweather)
        take_oceanweather_grid();
    else
        warn_of_ignored_unit({wind.met_grid_unit, wind.met_grid_card}, {coordinate_unit(wind.wind_proj)});
    check_size();
    wind.met_x.alloc(wind.met_dim1, wind.met_dim2);
    wind.met_y.alloc(wind.met_dim1, wind.met_dim2);
    if (wind.wind_xy_on)
        read_points();
    else
        generate_points();
    if (wind.wind_grid_out) write_points();
}

// In the coordinates of the weather grid: no map shows the whole earth, which it may cover.
void wind_interp_coef() {
    diag_print_message("", " Calculating wind-to-flow interpolation coefficients", "");
    cell_array<float> x = grid.map_x(), y = grid.map_y();
    if (!points_are_on_map())
        proj_convert_all(grid.grid_proj, wind.wind_proj, x.extent(), x.data(), y.data(),
                         latitude_beside(grid.grid_latitude, wind.met_y), "the cells under gridded weather");
    interp_coef_wind2tel(wind.met_x, wind.met_y, x, y, wind.met_idx, wind.met_wgt, full_turn(wind.wind_proj));
    save_coefficients();
}

void interp_met2hr(float time, float t1, float t2, float ramp, cell_array<float>& x,
                   const cell_array<float>& x1, const cell_array<float>& x2) {
    const float later = time <= t1 ? 0.0f : time > t2 ? 1.0f : (time - t1) / (t2 - t1);
    const float a = (1.0f - later) * ramp, b = later * ramp;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= x.extent(); ++i) x(i) = a * x1(i) + b * x2(i);
}

}  // namespace kor
