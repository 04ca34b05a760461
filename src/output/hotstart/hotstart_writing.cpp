// Saves the state from which a later run can go on. The file is written under another name and takes the
// place of the last one only when it is whole, so that a run may be killed at any time.
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "base/busy_file.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/interruption.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "io/datasets.h"
#include "output/due_times.h"
#include "output/hotstart/hotstart.h"
#include "output/output.h"
#include "output/solution/solution_datasets.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

dataset_table sediment_state() {
    dataset_table table;
    const bool one_class = sed.nsed == 1;
    for (int k = 1; k <= sed.nsed; ++k)
        table.push_back({always,
                         one_class ? "Concentration" : concentration_name(k),
                         "kg/m^3",
                         all_cells,
                         {column(sed.Ctk, k)}});
    for (int k = 1; k <= sed.nsed; ++k)
        table.push_back({always, load_correction_name(k), "none", all_cells, {column(sed.btk, k)}});
    if (one_class) return table;
    for (int m = 1; m <= sed.nlay; ++m) {
        table.push_back({always, "Thickness_" + layer_suffix(m), "m", all_cells, {column(sed.db, m)}});
        for (int k = 1; k <= sed.nsed; ++k)
            table.push_back({always, fraction_name(k, m), "none", all_cells, {bed_fraction(k, m)}});
    }
    return table;
}

dataset_table model_state() {
    dataset_table table = {
        {always, "Water_Pressure", "m^2/s^2", all_cells, {flow.p}},
        {always, "Water_Elevation", "m", all_cells, {flow.eta}},
        {always, "Current_Velocity", "m/s", all_cells, {flow.u, flow.v}},
    };
    // A state without a bed lets the next run take a changed grid.
    table.push_back({sed.bed_may_differ_from_grid(), "Depth", "m", all_cells, {scaled(-1.0f, grid.zb)}});
    if (sed.calc_sedtrans) append(table, sediment_state());
    table.push_back({salinity.calc_salinity, "Salinity", "ppt", all_cells, {salinity.sal}});
    return table;
}

// Adds the values of the active cells in the order of the input grid.
void add_listed(const cell_array<float>& cells, std::vector<float>& values) {
    const cell_array<int> listed = grid_listed_cells();
    for (int place = 1; place <= grid.ncells; ++place) values.push_back(cells(listed(place)));
}

bool write_own_values(const dataset_table& table, const std::string& file) {
    bool all_written = true;
    for (const dataset_row& row : table) {
        if (!row.wanted) continue;
        std::vector<float> values;
        for (const cell_field& component : row.components) add_listed(component.values(), values);
        all_written &= dset_write_real_property(file, own_values_group, row.name, values);
    }
    return all_written;
}

bool write_size_classes(const std::string& file) {
    std::vector<float> diameters(sed.sed_diam.begin(), sed.sed_diam.end());
    for (float& diameter : diameters) diameter *= mm_per_m;
    return dset_write_real_property(file, classes_group, diameters_name, diameters);
}

bool write_grid_depths(const std::string& file) {
    std::vector<float> depths;
    add_listed(sed.zb0, depths);
    for (float& depth : depths) depth = -depth;
    return dset_write_real_property(file, grid_group, grid_depths_name, depths);
}

bool write_state(const std::string& file) {
    const dataset_table state = model_state();
    return write_datasets(state, file, hotstart.hotstart_folder, timing.time_sec_dp / 3600.0) &&
           (grid.ncells_mesh == 0 || write_own_values(state, file)) &&
           (!sed.bed_may_differ_from_grid() || write_grid_depths(file)) &&
           (!sed.calc_sedtrans || sed.nsed == 1 || write_size_classes(file));
}

// The first state may be hours of computing away.
void check_folder() {
    const std::string folder = filepath(hotstart.hotstart_file);
    std::error_code error;
    if (!folder.empty() && !std::filesystem::is_directory(system_path(folder), error))
        diag_print_error("Could not find the folder of the hot-start file: ", "  " + hotstart.hotstart_file,
                         "  Card: HOT_START_OUTPUT_FILE");
    if (!may_replace(hotstart.hotstart_file))
        diag_print_error("No state can be saved there: ", "  " + hotstart.hotstart_file,
                         "  The folder is closed, or keeps the file of another user",
                         "  Card: HOT_START_OUTPUT_FILE");
}

bool is_due() {
    constexpr float hour = 3600.0f;  // single precision gives back whole seconds: 0.1 h is 360 s
    return (hotstart.hotstart_once && clock_is_at(hotstart.hotstart_out_time * hour)) ||
           (hotstart.hotstart_recurring && clock_is_multiple_of(hotstart.hotstart_interval * hour));
}

}  // namespace

void hotstart_prepare() {
    if (hotstart.hotstart_write_on) check_folder();
    note_state_files(hotstart.cold_start ? "" : hotstart.ic_file,
                     hotstart.hotstart_write_on ? hotstart.hotstart_file : "");
}

void hotstart_write() {
    if (!is_due()) return;
    diag_print_message(" ", " Writing Hotstart File at: " + free_form(timing.time_hrs) + " hrs");
    hotstart_write_now();
}

void hotstart_write_now() {
    const interruption_later no_file_is_left_behind;
    const temporary_file fresh(hotstart.hotstart_file);
    if (!write_state(fresh.name())) return;
    const auto old = system_path(hotstart.hotstart_file), written = system_path(fresh.name());
    const auto replace = [&] {
        // Even a refused replacement would remove the old state there, as soon as it is free.
        if (is_in_windows_folder(old) && zlIsFileBusy(old)) {
            errno = EBUSY;
            return false;
        }
        return std::rename(written.c_str(), old.c_str()) == 0;
    };
    if (!when_free(old, replace))
        diag_print_error("Could not write file: ", hotstart.hotstart_file, system_cause());
}

}  // namespace kor
