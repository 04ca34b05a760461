#include "wave/results/data_file.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/files.h"
#include "base/result_check.h"
#include "base/run_files.h"
#include "datafile/zelb.h"
#include "state/flow_state.h"
#include "state/wave_state.h"
#include "wave/results/earlier_records.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

// Hours of the flow's clock in a steered run; alone, the time part of the spectrum's stamp.
double step_time() {
    if (!wave_is_steered()) return wave.spec_time;
    return float(wave.spectra_skipped + steer.wave_run_count - 1) * steer.steering_interval / 3600.0f;
}

zl_file open_or_create_file() {
    zl_file file;
    zl_id status = 0;
    zelb_open_file(wave.zelb_file, !zelb_read_only, file, status);
    if (status >= 0) return file;
    if (wave.continues_run() && file_exists(wave.zelb_file))
        diag_print_error("Could not continue the wave model's data file: ", "  " + wave.zelb_file,
                         "  It is damaged or protected",
                         "  Move it away, and this run begins a new one");
    zelb_create_file(wave.zelb_file, false, file, status);
    wave_say(" ");
    if (status < 0)
        diag_print_error("ERROR CREATING ZELB FILE " + wave.zelb_file,
                         "  Simulation file: " + steer.wave_dir + steer.wave_sim_file);
    wave_say("BINARY FILE CREATED: " + wave.zelb_file);
    return file;
}

[[noreturn]] void stop_not_created(const std::string& name) {
    diag_print_error("COULD NOT CREATE DATASET - " + name, "  File: " + wave.zelb_file);
}

zl_group open_or_create_dataset(zl_id parent, const wave_dataset& dataset, bool anew) {
    zl_group group;
    zl_id status = -1;
    if (!anew) zelb_open_group(parent, dataset.name, group, status);
    if (status >= 0) return group;
    const auto& create = dataset.components == 1 ? zlCreateScalarDataset : zlCreateVectorDataset;
    if (create(parent, dataset.name, "none", "Hours", 0, group.out()) <= 0) stop_not_created(dataset.name);
    wave_say("CREATED DATASET - " + dataset.name);
    if (dataset.components == 1)
        zelb_write_dataset_location(group, 0, status);
    else
        zelb_write_dataset_location_ij(group, dataset.location_i, dataset.location_j, status);
    return group;
}

// A run that continues another keeps that one's steps up to the saved time, and its own.
records_kept keep_earlier_steps(zl_id parent, const std::string& name) {
    zl_group group;
    zl_id status = 0;
    zelb_open_group(parent, name, group, status);
    if (status < 0) return records_kept::none;
    const double saved = wave.saved_hours * (1.0 + steering_time_rounding);
    const double now = step_time() * (1.0 - steering_time_rounding);
    const std::vector<double> times = dataset_times(group);
    const auto later = std::ranges::find_if(times, [&](double time) { return time > saved && time >= now; });
    const int count = int(later - times.begin());
    int cells = 0;
    zelb_get_dataset_num_values(group, cells, status);
    if (count == 0 || cells != wave.ni * wave.nj || (later != times.end() && cut_dataset(group, count) < 0)) {
        diag_print_warning("A dataset of wave results begins anew: ", "  " + name + " in " + wave.zelb_file,
                           "  It holds no record of this case up to the saved time");
        return records_kept::none;
    }
    return later[-1] >= now ? records_kept::with_this_one : records_kept::some;
}

bool write_step(zl_id parent, const wave_dataset& dataset, bool anew) {
    if (wave.continues_run()) {
        const records_kept kept = keep_earlier_steps(parent, dataset.name);
        if (kept == records_kept::with_this_one) return true;
        anew = kept == records_kept::none;
    }
    if (!std::ranges::all_of(dataset.values, [](float value) { return std::isfinite(value); }))
        report_no_number(wave.zelb_file, dataset.name);
    zl_group group = open_or_create_dataset(parent, dataset, anew);
    zl_id status = 0;
    if (wave_is_steered()) zelb_write_reftime(group, timing.ref_julian, status);
    const int cells = wave.ni * wave.nj;
    if (dataset.components == 1)
        zelb_write_scalar_timestep(group, step_time(), cells, dataset.values, status);
    else
        zelb_write_vector_timestep(group, step_time(), cells, dataset.components, dataset.values, status);
    return zlCloseGroup(group.release()) >= 0 && status >= 0;
}

void warn_not_written(const std::string& path) {
    diag_warn_lost_results({"Could not write dataset: ", "  File: " + wave.zelb_file, "  Path: " + path});
}

bool remove_old_file() {
    note_output(wave.zelb_file);
    std::error_code error;
    std::filesystem::remove(system_path(wave.zelb_file), error);
    if (!error) return true;
    wave_say("ERROR: Could not access: " + wave.zelb_file);
    console_wait(" Press <RETURN> to continue");
    warn_not_written("Dataset");
    return false;
}

// The value of a cell is a number, or a vector in the file's axes, which is turned onto the map.
template <class Value>
wave_dataset gather(const char* name, Value value) {
    wave_dataset dataset{name, {}};
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i) {
            const auto here = value(wave_cell{i, j});
            if constexpr (std::is_arithmetic_v<decltype(here)>) {
                dataset.values.push_back(float(here));
            } else {
                const float c = wave.wave_grid_cos, s = wave.wave_grid_sin;
                dataset.values.insert(dataset.values.end(),
                                      {c * here.x - s * here.y, s * here.x + c * here.y});
                dataset.components = 2;
            }
        }
    return dataset;
}

// A computational field as a function of the file's cells.
template <class T>
auto in_file_order(const array2<T>& field) {
    return [&field, turn = wave.orientation()](wave_cell cell) {
        const auto [i, j] = turn.to_comp(cell);
        return field(i, j);
    };
}

std::vector<wave_dataset> result_datasets() {
    const auto height = in_file_order(wave.wv_height), direction = in_file_order(wave.wv_dir);
    std::vector<wave_dataset> all;
    all.push_back(gather("Wave", [&](wave_cell cell) {
        const float angle = direction(cell) * radians_per_degree;
        return wave_vector{height(cell) * std::cos(angle), height(cell) * std::sin(angle)};
    }));
    if (wave.computes_stresses())
        all.push_back(gather("RadStress", [x = in_file_order(wave.rs_gradx),
                                           y = in_file_order(wave.rs_grady)](wave_cell cell) {
            return wave.orientation().vec_to_file({x(cell), y(cell)});
        }));
    all.push_back(gather("Height", height));
    all.push_back(gather("Period", in_file_order(wave.wv_period)));
    all.push_back(gather("Direction", [&](wave_cell cell) {
        const float angle = direction(cell) + wave.wave_grid_angle;
        return angle == 360.0f ? angle : angle - 360.0f * std::floor(angle / 360.0f);
    }));
    if (wave.ibk == breaking_marks)
        all.push_back(gather("Breaking_Dissipation", in_file_order(wave.brk_flag)));
    if (wave.writes_dissipation())
        all.push_back(gather("Breaking_Dissipation", in_file_order(wave.brk_diss)));
    if (!wave_is_steered()) return all;

    if (steer.flow_to_wave_depth >= 1) all.push_back(gather("Depth", in_file_order(wave.tot_depth)));
    all.push_back(gather("Water_Level", [](wave_cell cell) {
        return wave.dry_base(cell.i, cell.j) ? 0.0f : wave.level_base(cell.i, cell.j);
    }));
    all.push_back(gather("Currents", [](wave_cell cell) {
        return wave_vector{wave.curr_u_base(cell.i, cell.j), wave.curr_v_base(cell.i, cell.j)};
    }));
    all.back().location_j = 4;
    return all;
}

}  // namespace

void wave_write_datasets(const std::vector<wave_dataset>& datasets, bool anew) {
    const std::string parent_name = "Dataset";
    if (anew && !wave.continues_run() && is_foreign_file(wave.zelb_file)) file_delete(wave.zelb_file);
    zl_file file = open_or_create_file();
    zl_group parent;
    zl_id status = 0;
    zelb_open_group(file, parent_name, parent, status);
    if (status < 0) zelb_create_generic_group(file, parent_name, parent, status);
    if (status < 0) stop_not_created(parent_name);
    for (const wave_dataset& dataset : datasets)
        if (!write_step(parent, dataset, anew)) warn_not_written(parent_name + "/" + dataset.name);
    // The disk may turn out to be full only when the file is closed.
    parent.reset();
    if (zlCloseFile(file.release()) < 0) warn_not_written(parent_name);
}

void wave_output_zelb() {
    if (wave.itms == 1 && !wave.continues_run() && !remove_old_file()) return;
    wave_write_datasets(result_datasets());
}

}  // namespace kor
