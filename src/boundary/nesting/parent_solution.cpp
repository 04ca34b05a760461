// Follows the solution of a parent simulation: of all its records in time only a few stay in memory, and move
// forward with the clock of this run.
#include <algorithm>
#include <fstream>
#include <span>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/nesting/nested_solution.h"
#include "boundary/nesting/nesting.h"
#include "datafile/zelb.h"
#include "io/adcirc.h"
#include "io/datasets.h"
#include "io/free_values.h"
#include "io/series.h"
#include "state/flow_state.h"

namespace kor {

// Snapshots in a text file, which may be far larger than memory.
class snapshot_file {
  public:
    explicit snapshot_file(const std::string& name) : name_(name), file_(system_path(name)) {
        std::string title, sizes;
        if (!std::getline(file_, title) || !std::getline(file_, sizes))
            diag_print_error("Could not read parent solution file: ", name);
        int nsnapshots = 0, nnodes = 0;
        if (free_reader(sizes).read(nsnapshots, nnodes)) nnodes_ = nnodes;
    }

    // As the heading tells, if it does.
    std::optional<int> nnodes() const { return nnodes_; }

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

    // Whether another whole snapshot follows.
    bool has_next(int nnodes, int numbers_per_node) {
        const long long numbers = (long long)nnodes * numbers_per_node;
        text_stream& in = next(nnodes, numbers_per_node);
        if (in.line_count() > numbers) return true;
        std::string_view time;
        in.next_line(time);
        free_reader values(in);
        float value = 0.0f;
        long long found = 0;
        while (found < numbers && read_value(values, value)) ++found;
        in.rewind();
        return found == numbers;
    }

  private:
    std::string name_;
    std::ifstream file_;
    std::optional<int> nnodes_;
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

// One column of the buffer, of the levels or of one component of the velocities.
std::span<float> buffered(const parent_series& series, std::size_t component, int column) {
    array2<float>& values = *series.components[component];
    return {&values(1, column), std::size_t(values.extent(1))};
}

void require_parent_grid(const parent_series& series, int nvalues, int npar) {
    if (nvalues == npar) return;
    message_lines lines = {"The parent solution does not belong to the parent grid",
                           "  File: " + series.file};
    if (!series.path.empty()) lines.push_back("  Path: " + series.path);
    lines.push_back("  Values: " + free_form(nvalues) + ", cells or nodes: " + free_form(npar));
    diag_print_error(lines);
}

// These two read the next record into one column of the buffer and return its time in the file.

double read_snapshot(const parent_series& series, int nnodes, int column) {
    float seconds = 0.0f;
    text_stream& in = series.snapshots->next(nnodes, int(series.components.size()) + 1);
    if (series.components.size() == 1)
        adcirc_read_fort63(in, seconds, buffered(series, 0, column));
    else
        adcirc_read_fort64(in, seconds, buffered(series, 0, column), buffered(series, 1, column));
    return seconds;
}

struct solution_dataset {
    explicit solution_dataset(const parent_series& series) {
        zelb_open_file(series.file, zelb_read_only, file, status);
        if (status >= 0) zelb_open_group(file, series.path, group, status);
        if (status >= 0) zelb_get_dataset_num_times(group, nsteps, status);
    }
    double time(int step) {
        double time = 0.0;
        zelb_read_dataset_time(group, step, time, status);
        return time;
    }
    zl_file file;
    zl_group group;
    zl_id status = 0;
    int nsteps = 0;
};

double read_dataset_step(const parent_series& series, int ncells, int column) {
    solution_dataset solution(series);
    const zl_group& dataset = solution.group;
    const int nsteps = solution.nsteps;
    zl_id& status = solution.status;
    int nvalues = 0;
    if (status >= 0) zelb_get_dataset_num_values(dataset, nvalues, status);
    if (status < 0 || series.nread > nsteps) bnd_dataset_not_found(series.file, series.path, series.label);
    require_parent_grid(series, nvalues, ncells);

    const std::size_t ncomponents = series.components.size();
    std::vector<float> step(ncomponents * ncells);  // the components side by side for every cell
    const double time = solution.time(series.nread);
    if (status >= 0)
        zelb_read_numbers_timestep(dataset, series.nread, ncells, int(ncomponents), step, status);
    if (status < 0) bnd_dataset_not_found(series.file, series.path, series.label);
    for (std::size_t c = 0; c < ncomponents; ++c) {
        const std::span<float> values = buffered(series, c, column);
        for (std::size_t i = 0; i < values.size(); ++i) values[i] = step[i * ncomponents + c];
    }
    return time;
}

float on_this_clock(const bnd_parent_rec& parent, double time) {
    return float(time * parent.time_scale + parent.time_offset.value_or(0.0f));
}

bool has_later_record(const bnd_parent_rec& parent, const parent_series& series) {
    if (series.snapshots) return series.snapshots->has_next(parent.npar, int(series.components.size()) + 1);
    const solution_dataset solution(series);
    return solution.status >= 0 && series.nread < solution.nsteps;
}

// The values of the record before, from then on.
void hold_record(const parent_series& series, int column) {
    constexpr float forever = 1e9f;  // h
    series.times(column) = series.times(column - 1) + forever;
    for (std::size_t c = 0; c < series.components.size(); ++c)
        std::ranges::copy(buffered(series, c, column - 1), buffered(series, c, column).begin());
}

void read_record(const bnd_parent_rec& parent, const parent_series& series, float hours, int column) {
    ++series.nread;
    // The usual failure is a solution that is too short, and the readers' own messages do not say so.
    const input_place place([&] {
        const std::string needed =
            "Record " + free_form(series.nread) + " is needed at hour " + free_form(hours) + " of this run";
        return series.nread == 1 ? needed : needed + ": a parent solution must reach beyond its end";
    });
    const double time = series.snapshots ? read_snapshot(series, parent.npar, column)
                                         : read_dataset_step(series, parent.npar, column);
    series.times(column) = on_this_clock(parent, time);
}

std::shared_ptr<snapshot_file> open_snapshots(const bnd_parent_rec& parent, const parent_series& series) {
    if (!has_kind(series, series.snapshot_kind))
        diag_print_error("Format not understood for file: ", series.file);
    auto snapshots = std::make_shared<snapshot_file>(series.file);
    require_parent_grid(series, snapshots->nnodes().value_or(parent.npar), parent.npar);
    return snapshots;
}

// The buffered record that the clock has not reached yet. Of three or more the last one lies further ahead,
// for a curve through them.
int next_record(const parent_series& series) { return std::max(series.times.extent() - 1, 2); }

enum class at_end { stop_run, hold_last_record };

void keep_up(const bnd_parent_rec& parent, const parent_series& series, float hours, at_end choice) {
    const int last = series.times.extent();
    // A solution that was continued from an earlier state has some times twice.
    const auto read_later_record = [&](int column) {
        do {
            if (choice == at_end::hold_last_record && column > 1 && !has_later_record(parent, series))
                return hold_record(series, column);
            read_record(parent, series, hours, column);
        } while (column > 1 && series.times(column) <= series.times(column - 1));
    };
    if (series.nread == 0) {
        if (!has_kind(series, "h5")) series.snapshots = open_snapshots(parent, series);
        for (int column = 1; column <= last; ++column) read_later_record(column);
    }
    while (hours >= series.times(next_record(series))) {
        drop_oldest_record(series.times);
        for (array2<float>* values : series.components) drop_oldest_record(*values);
        read_later_record(last);
    }
}

parent_series levels_of(bnd_parent_rec& parent) {
    return {parent.wse_sol_file,  parent.wse_sol_path, "Water Elevation", "63",
            parent.wse_snapshots, parent.wse_nread,    parent.wse_times,  {&parent.wse_buf}};
}

parent_series velocities_of(bnd_parent_rec& parent) {
    return {parent.vel_sol_file,  parent.vel_sol_path, "Current Velocity", "64",
            parent.vel_snapshots, parent.vel_nread,    parent.vel_times,   {&parent.u_buf, &parent.v_buf}};
}

void check_snapshots(const bnd_parent_rec& parent, const parent_series& series) {
    float seconds = 0.0f;
    if (read_free(open_snapshots(parent, series)->next(0, 0), seconds) == read_status::ok)
        check_begin(on_this_clock(parent, seconds), series.file);
}

void check_dataset(const bnd_parent_rec& parent, const parent_series& series, float end_hours) {
    solution_dataset solution(series);
    const int behind_end = series.times.extent() - next_record(series) + 1;
    if (solution.status < 0 || solution.nsteps < behind_end) return;  // the first step says what is wrong
    check_begin(on_this_clock(parent, solution.time(1)), series.file + " " + series.path);
    if (on_this_clock(parent, solution.time(solution.nsteps - behind_end + 1)) > end_hours) return;
    const float last = on_this_clock(parent, solution.time(solution.nsteps));
    diag_print_error(
        "A parent solution ends too early for this run", "  File: " + series.file, "  Path: " + series.path,
        "  Its last record: hour " + free_form(last) + " of this run",
        "  Needed: " + free_form(behind_end) + " behind the end of the run, hour " + free_form(end_hours));
}

void check_solution(const bnd_parent_rec& parent, const parent_series& series, float end_hours) {
    if (has_kind(series, "h5"))
        check_dataset(parent, series, end_hours);
    else
        check_snapshots(parent, series);
}

}  // namespace

void nest_check_span(float end_hours) {
    for (bnd_parent_rec& parent : bnd.parents) {
        check_solution(parent, levels_of(parent), end_hours);
        if (parent.need_vel) check_solution(parent, velocities_of(parent), end_hours);
    }
}

void nest_read_wse(bnd_parent_rec& parent) {
    keep_up(parent, levels_of(parent), timing.time_hrs, at_end::stop_run);
}

void nest_read_vel(bnd_parent_rec& parent) {
    keep_up(parent, velocities_of(parent), timing.time_hrs, at_end::stop_run);
}

void nest_look_ahead(bnd_nest_wse_rec& copy, float hours) {
    bnd.parents_ahead.resize(bnd.parents.size());
    bnd_parent_rec& parent = bnd.parents_ahead[copy.parent - 1];
    const bool has_passed = parent.wse_nread > 0 && hours < parent.wse_times(1);
    if (parent.wse_nread == 0 || has_passed) {
        parent = bnd.parents[copy.parent - 1];
        parent.wse_nread = 0;
        parent.wse_snapshots.reset();
    }
    keep_up(parent, levels_of(parent), hours, at_end::hold_last_record);
    copy.wse_out = false;
    copy.lack_reported = true;
    copy.wse_times.fill(0.0f);  // they are taken anew
    nest_interp_wse(parent, copy, hours);
}

}  // namespace kor
