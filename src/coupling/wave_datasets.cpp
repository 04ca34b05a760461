// Waves that were computed beforehand: five datasets in the flow grid's data file, with a value for each of
// its cells, read record by record as the clock reaches them and prepared as a wave run's results are.
#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "datafile/zelb.h"
#include "io/datasets.h"
#include "numerics/smoothing.h"
#include "state/flow_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"

namespace kor {

namespace {

[[noreturn]] void stop_reading(const std::string& path, const std::string& reason) {
    diag_print_error("Could not read wave dataset: ", "  File: " + grid.grid_file, "  Path: " + path,
                     "  Time step: " + free_form(steer.wave_run_count), "  " + reason);
}

struct wave_dataset {
    explicit wave_dataset(const std::string& path) {
        zelb_open_file(grid.grid_file, zelb_read_only, file, status);
        zelb_open_group(file, path, group, status);
    }
    // In the unit of its times. Any that is not known counts as seconds.
    double seconds_per_unit() const {
        const double seconds = dset_read_time_unit(group).seconds;
        return seconds > 0.0 ? seconds : 1.0;
    }
    zl_file file;
    zl_group group;
    zl_id status = 0;
};

// One that is longer than the grid belongs to another grid.
void check_length(const std::string& path, wave_dataset& dataset) {
    int count = 0;
    zelb_get_dataset_num_values(dataset.group, count, dataset.status);
    if (count > grid.ncells_file)
        stop_reading(path, "It has " + free_form(count) + " values for the grid's " +
                               free_form(grid.ncells_file) + " cells");
}

void warn_of_unknown_time_unit(const std::string& path) {
    const dset_time_unit unit = dset_read_time_unit(wave_dataset(path).group);
    if (unit.seconds > 0.0 || unit.word.empty() || uppercase(unit.word) == "NONE") return;
    diag_print_warning("Unknown unit of time of a wave dataset: its times count as seconds",
                       "  Path: " + path, "  TimeUnits: " + unit.word);
}

// All datasets have the same records, so the longest one tells how many there must be.
int count_records() {
    int most = 0;
    for (const std::string* path :
         {&steer.wave_height_path, &steer.wave_period_path, &steer.wave_direction_path, &steer.wave_diss_path,
          &steer.wave_rstress_path}) {
        wave_dataset dataset(*path);
        int count = 0;
        zelb_get_dataset_num_times(dataset.group, count, dataset.status);
        most = std::max(most, count);
    }
    return most;
}

// Hours that are taken for seconds leave the last record in force from the first step on.
void warn_of_early_end() {
    wave_dataset heights(steer.wave_height_path);
    const std::vector<double> times = dataset_times(heights.group);
    if (times.empty() || heights.seconds_per_unit() > 1.0) return;
    const double end = times.back();
    if (end <= 0.0 || 60.0 * end > timing.time_end) return;
    diag_print_warning(
        "The wave datasets end long before the run: ",
        "  After " + free_form(float(end)) + " s; from then on the last waves hold",
        "  If their times are no seconds, give them the attribute TimeUnits: hours, minutes or days");
}

// Where a dataset has no data, there are no waves. Other programs have marks of their own, such as -9999.
void clear_missing(const std::string& path, cell_array<float>& values) {
    constexpr float highest_mark = -900.0f;
    for (float& value : values) {
        if (!std::isfinite(value)) stop_reading(path, "It holds values that are not numbers");
        if (value < highest_mark) value = 0.0f;
    }
}

// Takes what a reader has given for the step in hand, which must exist; returns its time, s.
template <class... Components>
double accept(const std::string& path, dset_status status, float time, Components&... components) {
    if (status != dset_ok)
        stop_reading(path, "The step is missing or damaged, or has fewer values than the grid has cells");
    if (time == no_value || !std::isfinite(time)) stop_reading(path, "The step has no time");
    wave_dataset dataset(path);
    check_length(path, dataset);
    (clear_missing(path, components), ...);
    return time * dataset.seconds_per_unit();
}

void read_scalar(const std::string& path, cell_array<float>& values) {
    float time = 0.0f;
    const dset_status status = dset_read_scalar_at(grid.grid_file, path, steer.wave_run_count, time, values);
    accept(path, status, time, values);
}

// A cell that has been breaking in these waves stays so; dry cells count as breaking, as on the wave grid.
void prepare(interpolated_waves& waves, const cell_array<float>& degrees) {
    const int n = grid.ncells_total;
    const float threshold = steer.wave_diss_threshold;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= n; ++i) {
        const float direction = (degrees(i) - grid.grid_angle) * radians_per_degree;
        waves.wunitx(i) = std::cos(direction);
        waves.wunity(i) = std::sin(direction);
        waves.wdiss(i) = flow.water_density * std::abs(waves.wdiss(i));  // models differ in its sign
        if (waves.wdiss(i) > threshold) waves.wbreak(i) = 1.0f;
    }
    for (int pass = 1; pass <= steer.wave_breaking_smooth_iter; ++pass) {
        for (int i = 1; i <= n; ++i)
            if (flow.iwet(i) == 0) waves.wbreak(i) = 1.0f;
        smooth_flowgrid_scal(waves.wbreak, 1);
    }
    smooth_flowgrid_scal(waves.wdiss, steer.wave_dissipation_smooth_iter);
    smooth_flowgrid_vec(waves.wavestrx, waves.wavestry, steer.wave_stress_smooth_iter);
    smooth_flowgrid_scal(waves.Wper, steer.wave_period_smooth_iter);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= n; ++i) {
        if (waves.wdiss(i) < threshold) waves.wdiss(i) = 0.0f;
        waves.wavestrx(i) *= waves.wbreak(i);
        waves.wavestry(i) *= waves.wbreak(i);
    }
}

// All of the record in hand but its heights; returns its time, s.
double read_rest_of_record(interpolated_waves& waves) {
    cell_array<float>& degrees = wave_forcing.Wang;
    waves.wdiss.fill(0.0f);  // of dummy cells too, which a dataset does not reach
    read_scalar(steer.wave_period_path, waves.Wper);
    for (float& period : waves.Wper)
        if (period <= 0.0f) period = period_of_a_calm;
    read_scalar(steer.wave_direction_path, degrees);
    read_scalar(steer.wave_diss_path, waves.wdiss);
    float time = 0.0f;
    const dset_status status = dset_read_vector_at(
        grid.grid_file, steer.wave_rstress_path, steer.wave_run_count, time, waves.wavestrx, waves.wavestry);
    const double seconds = accept(steer.wave_rstress_path, status, time, waves.wavestrx, waves.wavestry);
    prepare(waves, degrees);
    return seconds;
}

// The heights of the next record into exchange.flow_work1; false when the records have ended.
bool read_next_heights() {
    if (steer.wave_run_count >= steer.wave_records) return false;
    ++steer.wave_run_count;
    read_scalar(steer.wave_height_path, exchange.flow_work1);
    return true;
}

void read_later_record() {
    wave_forcing.next.Whgt = exchange.flow_work1;
    wave_forcing.wtime_next = read_rest_of_record(wave_forcing.next);
}

// The wave model's own data file has the forcing along the map's axes.
void warn_of_turned_grid() {
    if (std::abs(std::remainder(grid.grid_angle, 360.0f)) < 0.01f) return;
    diag_print_warning("The flow grid is turned, and the wave forcing is taken along its axes: ",
                       "  Dataset: " + steer.wave_rstress_path,
                       "  Orientation of the grid: " + fixed(grid.grid_angle, 8, 3) + " deg",
                       "  The wave model writes RadStress along the map's axes: turn it first");
}

}  // namespace

void read_first_wave_records() {
    wave_forcing_state& w = wave_forcing;
    warn_of_turned_grid();
    exchange.flow_work1.alloc(grid.ncells_total);

    steer.wave_records = count_records();
    ++steer.wave_run_count;
    read_scalar(steer.wave_height_path, w.prev.Whgt);
    warn_of_unknown_time_unit(steer.wave_rstress_path);
    warn_of_early_end();
    w.wtime_prev = w.wtime_next = read_rest_of_record(w.prev);
    if (!read_next_heights()) {
        w.next = w.prev;
        return;
    }
    read_later_record();
    read_due_wave_records();
}

void read_due_wave_records() {
    wave_forcing_state& w = wave_forcing;
    while (timing.time_sec_dp > w.wtime_next - 1e-6 && read_next_heights()) {
        w.prev = w.next;
        w.wtime_prev = w.wtime_next;
        read_later_record();
    }
}

}  // namespace kor
