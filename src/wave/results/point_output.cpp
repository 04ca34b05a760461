// The waves at points: spectra and a table at the observation cells, spectra at the nest cells in the form
// that drives a finer grid, and heights, periods and directions on the lattice of "simgrid.dat".
#include <cmath>
#include <numeric>

#include "base/angles.h"
#include "base/files.h"
#include "wave/input/reading.h"
#include "wave/local_files.h"
#include "wave/pass/spectrum_bins.h"
#include "wave/results/text_files.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

using spectrum_row = std::vector<float>;  // by direction

constexpr std::size_t index_indent = 5;  // brings a plain index to the width of a date
constexpr std::size_t densities_per_line = 17;

// The share of a computed frequency's density at another one: linear between neighbours, and beyond the first
// and the last falling to nothing within a step.
float share_at(float frequency, int computed) {
    const auto& f = wave.freq_calc;
    const int inward = computed == 1 || (computed < wave.nf_calc && frequency > f(computed)) ? 1 : -1;
    return std::max(0.0f, 1 - std::abs((frequency - f(computed)) / (f(computed + inward) - f(computed))));
}

int nearest_input(float frequency) {
    int nearest = 1;
    for (int f = 2; f <= wave.nf_in; ++f)
        if (std::abs(wave.freq_in(f) - frequency) < std::abs(wave.freq_in(nearest) - frequency)) nearest = f;
    return nearest;
}

// A saved spectrum at the input's frequencies, to which each computed one gives all its energy.
std::vector<spectrum_row> on_input_frequencies(int point) {
    const int directions = wave.dir_regrid == directions_merged ? wave.nd_calc : wave.nd_in;
    std::vector<spectrum_row> rows(std::size_t(wave.nf_in), spectrum_row(std::size_t(directions)));
    array1<float> width(wave.nf_in), share(wave.nf_in);
    set_frequency_widths(wave.freq_in, wave.nf_in, width);
    for (int computed = 1; computed <= wave.nf_calc; ++computed) {
        float written = 0;
        for (int f = 1; f <= wave.nf_in; ++f)
            written += width(f) * (share(f) = share_at(wave.freq_in(f), computed));
        if (written == 0) {  // wind adds frequencies of its own
            const int f = nearest_input(wave.freq_calc(computed));
            written = width(f) * (share(f) = 1);
        }
        for (int f = 1; f <= wave.nf_in; ++f)
            for (int d = wave.dir_first; d <= wave.nd_calc && share(f) > 0; ++d)
                rows[f - 1][d - 1] +=
                    share(f) * wave.dfreq_calc(computed) / written * wave.spec_save(point, computed, d);
    }
    return rows;
}

// The few directions of the fast mode back onto those of the input, with the same energy.
spectrum_row on_input_directions(const spectrum_row& merged) {
    const int last = wave.nd_calc - 1;
    const float ratio = float(wave.nd_in - 1) / float(last);
    spectrum_row row;
    for (int m = 0; m < wave.nd_in; ++m) {
        const int below = std::min(int(float(m) / ratio), last);
        const float share = (ratio * float(below + 1) - float(m)) / ratio;
        row.push_back(share * merged[below] + (1.0f - share) * merged[std::min(below + 1, last)]);
    }
    const float wanted = std::accumulate(merged.begin(), merged.end(), 0.0f) * wave.dtheta;
    const float found = std::accumulate(row.begin(), row.end(), 0.0f) * direction_bin_width(wave.nd_in);
    if (found > 0.0f)
        for (float& value : row) value *= wanted / found;
    return row;
}

void write_spectrum(text_output& out, const std::string& header, int point) {
    out.line(wave_stamp_text(index_indent) + header);
    for (spectrum_row& row : on_input_frequencies(point)) {
        if (wave.dir_regrid == directions_merged) row = on_input_directions(row);
        write_in_lines(out, row, densities_per_line, [](float density) {
            return " " + fixed(density, 8, density < 9999.0f ? 3 : 0);  // of a high swell from one direction
        });
    }
}

// Distances of the cells' centres from the grid's origin.
std::vector<double> centres(const array1<float>& widths) {
    std::vector<double> places;
    double edge = 0.0;
    for (const float width : widths) {
        places.push_back(edge + width / 2.0);
        edge += width;
    }
    return places;
}

// A measure of the flow along the shore, averaged over the 15 cells up to a point: the current's discharge,
// or without a current, and then only at run-up cells and mounds, an estimate from the waves.
float longshore_estimate(wave_cell file_cell, int i, int j) {
    const auto is_in = [&](const std::vector<wave_structure>& list) {
        return std::ranges::find(list, file_cell, &wave_structure::cell) != list.end();
    };
    if (wave.tot_depth(i, j) <= 0.001f) return 0.0f;
    if (wave.icur == no_current_file && !is_in(wave.runup_cells) && !is_in(wave.mound_cells)) return 0.0f;
    float sum = 0.0f;
    int count = 0;
    for (int m = std::max(i - 14, 1); m <= i; ++m) {
        if (wave.tot_depth(m, j) < 0.01f) continue;
        ++count;
        if (wave.icur != no_current_file)
            sum += wave.tot_depth(m, j) * std::hypot(wave.curr_u(m, j), wave.curr_v(m, j));
        else
            sum += (wave.brk_flag(m, j) ? 2.2f : 0.18f) * std::pow(g_wave, 0.55f) *
                   std::pow(wave.wv_height(m, j), 1.45f) * std::pow(wave.wv_period(m, j), 0.1f);
    }
    return count > 0 ? sum / float(count) : 0.0f;
}

// The directions of nested spectra count from the march. So a sea that has entered from another side than
// column 1 tells the angle of its own; a second pass always comes from the opposite side, as its reader
// knows.
std::string angle_of_side_march() {
    const float turn = wave.orientation().degrees();
    if (wave.wave_pass != only_pass || turn == 0.0f) return {};
    return fixed(std::fmod(wave.wave_grid_angle + turn, 360.0f), 10, 4);
}

// With as many decimals as leave a blank before the number: a level far from the datum would run into the
// number before it, and a reader of fields parted by blanks would lose a column.
std::string parted(float value, int width, int decimals) {
    std::string text = fixed(value, width, decimals);
    while (decimals > 0 && text.front() != ' ') text = fixed(value, width, --decimals);
    return text;
}

std::string table_line(wave_cell cell, int i, int j) {
    const auto part = [&](const array2<float>& height, const array2<float>& period,
                          const array2<float>& direction, int decimals) {
        return fixed(height(i, j), 7, decimals) + fixed(period(i, j), 6, 2) + fixed(direction(i, j), 7, 1);
    };
    return wave_stamp_text(index_indent) + " " + integer(cell.i, 4) + " " + integer(cell.j, 4) +
           part(wave.wv_height, wave.wv_period, wave.wv_dir, 3) + " " +
           part(wave.swell_height, wave.swell_period, wave.swell_dir, 2) + " " +
           part(wave.sea_height, wave.sea_period, wave.sea_dir, 2) + integer(wave.brk_flag(i, j), 6) +
           parted(wave.setup_level(i, j), 7, 3) + fixed(longshore_estimate(cell, i, j), 7, 2);
}

// The first cell of the first pair of centres that holds a place between them; 0 when none does.
int pair_around(const std::vector<double>& places, double place) {
    if (places.size() < 2 || !(place >= places.front() && place <= places.back())) return 0;
    return std::max(1, int(std::ranges::lower_bound(places, place) - places.begin()));
}

// Height, period and direction on the map, bilinear from the wet cells around a place on the grid.
std::string interpolated_waves(const std::vector<double>& xc, const std::vector<double>& yc, double x,
                               double y) {
    const int left = pair_around(xc, x), below = pair_around(yc, y);
    double weights = 0.0, height = 0.0, period = 0.0, east = 0.0, north = 0.0;
    for (int corner = 0; corner < 4 && left > 0 && below > 0; ++corner) {
        const int di = corner % 2, dj = corner / 2, i = left + di, j = below + dj;
        if (wave.wv_height(i, j) < 0.001f && wave.wv_period(i, j) < 1.01f) continue;
        const double weight = std::abs((x - xc[left - di]) * (y - yc[below - dj]));
        const double angle = (wave.wv_dir(i, j) + wave.wave_grid_angle) * radians_per_degree;
        weights += weight;
        height += weight * wave.wv_height(i, j);
        period += weight * wave.wv_period(i, j);
        east += weight * wave.wv_height(i, j) * std::cos(angle);
        north += weight * wave.wv_height(i, j) * std::sin(angle);
    }
    const bool wet = weights > 0.01;
    return fixed(wet ? height / weights : 0.0, 7, 2) + fixed(wet ? period / weights : 1.0, 7, 1) +
           fixed(wet ? std::atan2(north, east) / radians_per_degree : 0.0, 7, 1);
}

}  // namespace

std::size_t spectrum_lines() {
    return 1 + std::size_t(wave.nf_in) * lines_for(wave.nd_in, densities_per_line);
}

void write_nest_spectra(wave_text_files& files) {
    const std::vector<double> xc = centres(wave.dx_in), yc = centres(wave.dy_in);
    // With waves alone the speed is 0, and the file has the direction in radians.
    const float wind_dir = wave.iprp_run == waves_alone ? wave.wind_dir : wave.wind_dir / radians_per_degree;
    int point = int(wave.kout_cells.size());
    for (const wave_cell cell : wave.nest_cells) {
        const auto [i, j] = wave.orientation().to_comp(cell);
        const map_point place = wave.on_map(xc[cell.i - 1], yc[cell.j - 1]);
        const float period = wave.wv_period(i, j);
        const std::string header = fixed(wave.wind_speed, 8, 2) + fixed(wind_dir, 8, 2) +
                                   fixed(period > 0.0f ? 1.0f / period : 0.0f, 8, 4) +
                                   fixed(wave.water_level, 8, 2) + fixed(place.x, 15, 2) +
                                   fixed(place.y, 15, 2) + fixed(wave.wv_height_calc(i, j), 8, 3) +
                                   angle_of_side_march();
        ++point;
        const bool second = wave.wave_pass == second_pass;
        if (auto& out = second ? files.nest_second_pass : files.nest) write_spectrum(*out, header, point);
        if (!second && files.nest_series) write_spectrum(*files.nest_series, header, point);
    }
}

void write_observed_spectra(wave_text_files& files) {
    if (!files.spectra) return;
    const array2<float>& height = wave.wave_pass == only_pass ? wave.wv_height : wave.wv_height_calc;
    int point = 0;
    for (const wave_cell cell : wave.kout_cells) {
        const auto [i, j] = wave.orientation().to_comp(cell);
        const std::string header =
            integer(cell.i, 5) + integer(cell.j, 5) + integer(90 * wave.imod, 5) + fixed(height(i, j), 8, 3);
        write_spectrum(*files.spectra, header, ++point);
    }
}

void write_observation_table(wave_text_files& files) {
    if (!files.table) return;
    for (const wave_cell cell : wave.kout_cells) {
        const auto [i, j] = wave.orientation().to_comp(cell);
        files.table->numbers(table_line(cell, i, j));
    }
}

void write_point_table() {
    constexpr int most_points = 2500;  // along each axis
    if (!file_exists(local_files::lattice)) return;
    text_stream in(local_files::lattice);
    double x0 = 0.0, y0 = 0.0, unused = 0.0, spacing = 0.0;
    int nx = 0, ny = 0;
    if (read_free(in, x0, y0, unused) != read_status::ok || read_free(in, nx, ny, spacing) != read_status::ok)
        return diag_print_warning("Could not read the lattice of points: no wave.pts",
                                  "  " + quoted_line(in));
    if (nx > most_points || ny > most_points) stop_at_line(in, "More than 2500 points along an axis");

    const std::vector<double> xc = centres(wave.dx_in), yc = centres(wave.dy_in);
    const double c = wave.wave_grid_cos, s = wave.wave_grid_sin;
    text_output out(point_table_name);
    out.line(wave_stamp_text());
    for (int m = 1; m <= nx; ++m)
        for (int n = 1; n <= ny; ++n) {
            const double x = x0 + (m - 0.5) * spacing, y = y0 + (n - 0.5) * spacing;
            const double p = x - wave.wave_origin_x, q = y - wave.wave_origin_y;
            out.numbers(fixed(x, 12, 3) + fixed(y, 12, 3) +
                        interpolated_waves(xc, yc, p * c + q * s, q * c - p * s));
        }
    out.close();
}

}  // namespace kor
