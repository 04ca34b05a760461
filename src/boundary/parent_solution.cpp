// Follows the solution of a parent simulation: of all its records in time only a few stay in memory, and move
// forward with the clock of this run.
#include <algorithm>
#include <cmath>
#include <fstream>
#include <span>

#include "base/messages.h"
#include "base/text.h"
#include "boundary/nested_solution.h"
#include "datafile/zelb.h"
#include "flow/flow_state.h"
#include "io/adcirc.h"
#include "io/datasets.h"

namespace kor {

// Snapshots in a text file, which may be far larger than memory.
class snapshot_file {
  public:
    explicit snapshot_file(const std::string& name) : name_(name), file_(system_path(name)) {
        std::string header;
        if (!std::getline(file_, header) || !std::getline(file_, header))
            diag_print_error("Could not read parent solution file: ", name);
    }

    // The next snapshot at the front of a stream that holds all of it: a line for its time, and at most one
    // for each of its numbers.
    text_stream& next(int nnodes, int numbers_per_node) {
        const long long needed = 1 + (long long)nnodes * numbers_per_node;
        passed_ += ahead_.line_number();
        std::string text, line;
        long long nlines = 0;
        for (std::string_view rest; ahead_.next_line(rest); ++nlines) text.append(rest) += '\n';
        for (; nlines < needed && std::getline(file_, line); ++nlines) text.append(line) += '\n';
        ahead_ = text_stream::from_text(std::move(text), name_ + " behind line " + std::to_string(passed_));
        return ahead_;
    }

  private:
    std::string name_;
    std::ifstream file_;
    long long passed_ = 2;  // lines of the file before those in the stream
    text_stream ahead_ = text_stream::from_text("");
};

namespace {

// The water levels or the velocities of a parent: where they come from and where they are buffered.
struct parent_series {
    const std::string &file, &path;
    const char* label;          // for messages
    const char* snapshot_kind;  // extension of its text files
    std::shared_ptr<snapshot_file>& snapshots;
    int& nread;
    array1<float>& times;
    std::vector<array2<float>*> components;  // (parent cell, record)
};

bool has_kind(const parent_series& series, std::string_view kind) {
    return fileext(series.file).starts_with(kind);
}

// Reads one record of a dataset, its components side by side for every cell; negative when that fails.
zl_id read_dataset_record(const parent_series& series, int record, double& time, std::vector<float>& values) {
    zl_file file;
    zl_group dataset;
    zl_id status = 0;
    int nrecords = 0;
    zelb_open_file(series.file, zelb_read_only, file, status);
    if (status >= 0) zelb_open_group(file, series.path, dataset, status);
    if (status >= 0) zelb_get_dataset_num_times(dataset, nrecords, status);
    if (status < 0 || record > nrecords) return std::min<zl_id>(status, -1);
    std::vector<double> times(nrecords);
    zelb_read_dataset_times(dataset, nrecords, times, status);
    if (status < 0) return status;
    time = times[record - 1];
    const int ncomponents = int(series.components.size()), ncells = int(values.size()) / ncomponents;
    if (ncomponents == 1)
        zelb_read_scalar_values_timestep(dataset, record, ncells, values, status);
    else
        zelb_read_vector_values_timestep(dataset, record, ncells, ncomponents, values, status);
    return status;
}

// Reads the next record of the file into one column of the buffer.
void read_record(const bnd_parent_rec& parent, const parent_series& series, int column) {
    ++series.nread;
    const auto& components = series.components;
    const std::size_t ncells = std::size_t(parent.npar);
    const auto values_of = [&](std::size_t c) {
        return std::span<float>(&(*components[c])(1, column), ncells);
    };
    double time = 0.0;
    if (series.snapshots) {
        float seconds = 0.0f;
        text_stream& in = series.snapshots->next(parent.npar, int(components.size()) + 1);
        if (components.size() == 1)
            adcirc_read_fort63(in, seconds, values_of(0));
        else
            adcirc_read_fort64(in, seconds, values_of(0), values_of(1));
        time = seconds;
    } else {
        std::vector<float> record(ncells * components.size(), no_level);
        if (read_dataset_record(series, series.nread, time, record) < 0)
            bnd_dataset_not_found(series.file, series.path, series.label);
        for (std::size_t c = 0; c < components.size(); ++c)
            for (std::size_t i = 0; i < ncells; ++i) values_of(c)[i] = record[i * components.size() + c];
    }
    const bool has_offset = std::abs(parent.time_offset + 999.0f) >= 1e-4f;
    series.times(column) = float(time * parent.time_scale + (has_offset ? parent.time_offset : 0.0f));
}

void open_solution(const parent_series& series) {
    if (has_kind(series, "h5")) return;
    if (!has_kind(series, series.snapshot_kind))
        diag_print_error("Format not understood for file: ", series.file);
    series.snapshots = std::make_shared<snapshot_file>(series.file);
}

void forget_oldest(const parent_series& series) {
    std::copy(series.times.begin() + 1, series.times.end(), series.times.begin());
    for (array2<float>* values : series.components)
        std::copy(values->begin() + values->extent(1), values->end(), values->begin());
}

void keep_up(const bnd_parent_rec& parent, const parent_series& series) {
    const int last = series.times.extent();
    // A solution that was continued from an earlier state has some times twice.
    const auto read_later_record = [&](int column) {
        do read_record(parent, series, column);
        while (column > 1 && series.times(column) <= series.times(column - 1));
    };
    if (series.nread == 0) {
        open_solution(series);
        for (int column = 1; column <= last; ++column) read_later_record(column);
    }
    // With three records or more the last one lies ahead, for a curve through them.
    while (timing.time_hrs >= series.times(std::max(last - 1, 2))) {
        forget_oldest(series);
        read_later_record(last);
    }
}

}  // namespace

void nest_read_wse(bnd_parent_rec& parent) {
    keep_up(parent, {parent.wse_sol_file,
                     parent.wse_sol_path,
                     "Water Elevation",
                     "63",
                     parent.wse_snapshots,
                     parent.wse_nread,
                     parent.wse_times,
                     {&parent.wse_buf}});
}

void nest_read_vel(bnd_parent_rec& parent) {
    keep_up(parent, {parent.vel_sol_file,
                     parent.vel_sol_path,
                     "Current Velocity",
                     "64",
                     parent.vel_snapshots,
                     parent.vel_nread,
                     parent.vel_times,
                     {&parent.u_buf, &parent.v_buf}});
}

}  // namespace kor
