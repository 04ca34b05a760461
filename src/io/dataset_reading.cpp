// Reads steps of datasets onto the cells. All readers take the same road; a table settles which of their
// failures stop the run and what they say.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "datafile/zelb.h"
#include "geo/units.h"
#include "grid/grid.h"
#include "io/datasets.h"
#include "numerics/interpolation/interpolation.h"

namespace kor {

namespace {

constexpr float missing = -999.0f;
constexpr int last_step = 0;  // in place of a step's number

enum reaction { say_nothing, warn, stop };
struct failure_rule {
    reaction action = say_nothing;
    const char* text = "";
    bool names_step = false;
};
struct reader_rules {
    int components;
    failure_rule no_dataset, no_count, no_values, no_time;
};

constexpr failure_rule dataset_needed{stop, "Could not open dataset from"};
constexpr failure_rule no_time{warn, "Could not read time stamp from", true};
constexpr reader_rules scalar_first{1, dataset_needed, {}, {stop, "Could not read scalar dataset from"}, {}},
    vector_first{2, dataset_needed, {}, {stop, "Could not read vector dataset from"}, {}},
    scalar_at{1, dataset_needed, {}, {}, {warn, "Could not read time stamp from"}},
    vector_at{2, dataset_needed, {}, {}, no_time},
    scalar_last{1,
                {},
                {stop, "Could not read scalar number of times from"},
                {stop, "Could not read last time step scalar values from", true},
                no_time},
    vector_last{
        2, {warn, "Could not open dataset from"}, {warn, "Could not read time stamp from"}, {}, no_time};

struct stored_step {
    int nsteps = 0;  // of the dataset
    double time = missing;
    double reftime = missing;   // read with the last step only
    std::vector<float> values;  // in the order of the file, the components of a vector side by side
};

[[noreturn]] void stop_not_opened(const std::string& file, zl_id status) {
    diag_print_error("Could not open file: ", trimmed(file), "  " + zlOpenFailureCause(file, status));
}

// A line for the message when a dataset belongs to another grid; else empty.
std::string misfit(zl_id dataset) {
    int count = 0;
    zl_id status = 0;
    zelb_get_dataset_num_values(dataset, count, status);
    if (status < 0 || count == grid.ncells_file || zlIsSparseDataset(dataset)) return "";
    return "  The dataset has " + std::to_string(count) + " values, the grid " +
           std::to_string(grid.ncells_file) + (grid.ncells_mesh > 0 ? " nodes" : " cells");
}

// Messages name the original when the file is a copy.
dset_status read_step(const reader_rules& rules, const std::string& file, const std::string& path, int step,
                      stored_step& result, const std::string& original = "") {
    std::string reason;
    const auto report = [&](const failure_rule& rule) {
        message_lines lines = {rule.text, "  File: " + trimmed(original.empty() ? file : original),
                               "  Path: " + trimmed(path)};
        if (rule.names_step) lines.push_back("  Time step: " + std::to_string(step));
        if (!reason.empty()) lines.push_back(reason);
        if (rule.action == stop) diag_print_error(lines);
        if (rule.action == warn) diag_print_warning(lines);
    };
    const auto failed = [&](const failure_rule& rule, dset_status status) {
        report(rule);
        return status;
    };

    zl_file data;
    zl_group dataset;
    zl_id status = 0;
    zelb_open_file(file, zelb_read_only, data, status);
    if (status < 0) stop_not_opened(file, status);
    zelb_open_group(data, path, dataset, status);
    if (status < 0) return failed(rules.no_dataset, dset_absent);

    zelb_get_dataset_num_times(dataset, result.nsteps, status);
    const bool counted = status >= 0, want_last = step == last_step;
    if (want_last) {
        if (!counted) return failed(rules.no_count, dset_unreadable);
        step = result.nsteps;
    }

    reason = misfit(dataset);
    if (!reason.empty()) {
        constexpr failure_rule other_grid{warn, "Could not read dataset of another grid from"};
        return failed(rules.no_values.action == say_nothing ? other_grid : rules.no_values, dset_unreadable);
    }

    // A sparse dataset does not fill all values.
    result.values.assign(std::size_t(rules.components) * grid.ncells_file, missing);
    if (step < 1 || (counted && step > result.nsteps))
        status = zl_no_values;
    else
        zelb_read_numbers_timestep(dataset, step, grid.ncells_file, rules.components, result.values, status);
    if (status < 0) return failed(rules.no_values, dset_unreadable);

    if (rules.no_time.action != say_nothing) {
        zelb_read_dataset_time(dataset, step, result.time, status);
        if (status < 0) report(rules.no_time);
    }
    if (want_last) {
        zelb_read_reftime(dataset, result.reftime, status);
        if (status < 0) result.reftime = missing;
    }
    return dset_ok;
}

void to_cells(const std::vector<float>& stored, cell_array<float>& values) {
    if (grid.ncells_mesh > 0)
        interp_node2cell_scal(stored, values);
    else
        grid_full2active_scal(stored, values);
}

void to_cells(const std::vector<float>& stored, cell_array<float>& u, cell_array<float>& v) {
    if (grid.ncells_mesh > 0)
        interp_node2cell_vec(stored, u, v);
    else
        grid_full2active_vec(stored, u, v);
}

template <class... Cells>
void read_first(const reader_rules& rules, const std::string& file, const std::string& path,
                Cells&... cells) {
    stored_step first;
    read_step(rules, file, path, 1, first);
    to_cells(first.values, cells...);
}

template <class... Cells>
dset_status read_at(const reader_rules& rules, const std::string& file, const std::string& path, int step,
                    float& time, Cells&... cells) {
    stored_step found;
    const dset_status status = step < 1 ? dset_unreadable : read_step(rules, file, path, step, found);
    if (status != dset_ok) return status;
    time = float(found.time);
    to_cells(found.values, cells...);
    return dset_ok;
}

template <class... Cells>
dset_status read_last(const reader_rules& rules, const std::string& file, const std::string& original,
                      const std::string& path, int& nsteps, double& reftime, double& time, Cells&... cells) {
    stored_step last;
    const dset_status status = read_step(rules, file, path, last_step, last, original);
    if (status != dset_ok) return status;
    nsteps = last.nsteps;
    reftime = last.reftime;
    time = last.time;
    to_cells(last.values, cells...);
    return dset_ok;
}

}  // namespace

void dset_read_scalar(const std::string& file, const std::string& path, cell_array<float>& values) {
    read_first(scalar_first, file, path, values);
}

void dset_read_complete_scalar(const std::string& file, const std::string& path, cell_array<float>& values) {
    dset_read_scalar(file, path, values);
    for (int i = 1; i <= grid.ncells; ++i)
        if (!(values(i) >= 0.0f) || std::isinf(values(i)))
            diag_print_error("Dataset without a value (" + free_form(values(i)) + ") at an active cell",
                             "  File: " + trimmed(file), "  Path: " + trimmed(path),
                             "  Cell: " + std::to_string(grid_input_number(i)));
}

void dset_read_vector(const std::string& file, const std::string& path, cell_array<float>& u,
                      cell_array<float>& v) {
    read_first(vector_first, file, path, u, v);
}

dset_status dset_read_scalar_at(const std::string& file, const std::string& path, int step, float& time,
                                cell_array<float>& values) {
    return read_at(scalar_at, file, path, step, time, values);
}

dset_status dset_read_vector_at(const std::string& file, const std::string& path, int step, float& time,
                                cell_array<float>& u, cell_array<float>& v) {
    return read_at(vector_at, file, path, step, time, u, v);
}

dset_status dset_read_scalar_last(const std::string& file, const std::string& path, int& nsteps,
                                  cell_array<float>& values, double& reftime, double& time,
                                  const std::string& original) {
    return read_last(scalar_last, file, original, path, nsteps, reftime, time, values);
}

cell_array<float> dset_read_weighted_last(const std::string& file, const std::string& path,
                                          const std::string& weights) {
    stored_step value, weight;
    read_step(scalar_last, file, path, last_step, value);
    read_step(scalar_last, file, weights, last_step, weight);
    for (std::size_t n = 0; n < value.values.size(); ++n) {
        float &v = value.values[n], &w = weight.values[n];
        if (v == missing || w == missing)
            v = w = missing;
        else
            v *= w = std::max(w, 0.0f);
    }
    cell_array<float> mean(grid.ncells_total), total(grid.ncells_total);
    to_cells(value.values, mean);
    to_cells(weight.values, total);
    for (int i = 1; i <= grid.ncells; ++i)
        mean(i) = total(i) > 0.0f && mean(i) != missing ? mean(i) / total(i) : missing;
    return mean;
}

dset_status dset_read_vector_last(const std::string& file, const std::string& path, int& nsteps,
                                  cell_array<float>& u, cell_array<float>& v, double& reftime, double& time,
                                  const std::string& original) {
    return read_last(vector_last, file, original, path, nsteps, reftime, time, u, v);
}

array1<float> dset_read_real_property(const std::string& file, const std::string& path,
                                      const std::string& name) {
    zl_file data;
    zl_group group;
    zl_id status = 0;
    int n = 0;
    zelb_open_file(file, zelb_read_only, data, status);
    if (status == zl_not_zelb) stop_not_opened(file, status);
    if (status >= 0) zelb_open_group(data, path, group, status);
    if (status >= 0) zelb_get_property_number(group, name, n, status);
    array1<float> values(status >= 0 ? n : 0);
    if (!values.empty()) zelb_read_numbers_property(group, name, n, values, status);
    if (status < 0) values.release();
    for (int k = 1; k <= values.extent(); ++k)
        if (!std::isfinite(values(k)))
            diag_print_error("An array holds what is no number (" + free_form(values(k)) + ")",
                             "  File: " + trimmed(file), "  Path: " + trimmed(path) + "/" + name,
                             "  Position: " + std::to_string(k));
    return values;
}

dset_time_unit dset_read_time_unit(zl_id dataset) {
    dset_time_unit unit;
    zl_id status = 0;
    zelb_get_dataset_time_units(dataset, unit.word, status);
    unit.word = trimmed(unit.word);
    if (unitconv_parse(unit.word).kind == unitconv_parse("s").kind)
        unit.seconds = unitconv_factor(unit.word, "s");
    return unit;
}

void bnd_dataset_not_found(const std::string& file, const std::string& path, const std::string& label) {
    diag_print_error("Dataset not found: ", label, "   File: ", file, " Path: ", path);
}

}  // namespace kor
