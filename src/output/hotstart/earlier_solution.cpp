// The solution files that a hot-started run goes on with. A run that was killed while it wrote may have left
// one of them damaged; that shows here, before hours of computing and with the file's name.
#include <algorithm>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "datafile/zelb.h"
#include "output/dataset_table.h"
#include "output/due_times.h"
#include "output/hotstart/hotstart.h"
#include "output/solution/solution_datasets.h"
#include "state/output_state.h"

namespace kor {

namespace {

// It has this grid's size, and its last step can be read.
bool can_go_on(zl_id dataset, int components) {
    const int steps = int(dataset_times(dataset).size());
    int count = 0;
    zl_id status = 0;
    zelb_get_dataset_num_values(dataset, count, status);
    if (steps == 0 || status < 0 || count != grid.ncells_file) return false;
    std::vector<float> values(std::size_t(components) * count);
    if (components == 1)
        zelb_read_scalar_values_timestep(dataset, steps, count, values, status);
    else
        zelb_read_vector_values_timestep(dataset, steps, count, components, values, status);
    return status >= 0;
}

// The water level is written first, so a run that was killed may have left others without its last time.
void check_group(const output_group& group, const dataset_table& datasets, double last_time) {
    const std::string& name = group.file;
    const bool was_due = std::any_of(group.times.begin(), group.times.end(), [&](double time) {
        return is_covered_by(time, last_time) && is_covered_by(last_time, time);
    });
    const auto refuse = [&](const std::string& reason) {
        diag_print_error("Could not continue the solution file: ", "  " + name, "  " + reason,
                         "  Move it away, and this run begins a new one");
    };
    if (zlIsFileBusy(name))
        diag_print_error("Could not continue the solution file: ", "  " + name,
                         "  It is in use by another program");
    zl_file file;
    zl_id status = 0;
    zelb_open_file(name, !zelb_read_only, file, status);
    if (status < 0) refuse("It is damaged or protected");
    for (const dataset_row& row : datasets) {
        zl_group dataset;
        zelb_open_group(file, solution_group() + row.name, dataset, status);
        if (!row.wanted || status < 0) continue;
        if (!can_go_on(dataset, int(row.components.size())))
            refuse("Its dataset " + row.name + " is damaged, or belongs to another grid");
        if (was_due && !is_covered_by(last_time, dataset_times(dataset).back()))
            diag_print_warning(
                "The earlier run has not finished its last output: ", "  File: " + name,
                "  Its dataset " + row.name + " lacks the time " + free_form(float(last_time)) + " hours");
    }
}

}  // namespace

void note_if_continued(const std::string& name) {
    const reading_back earlier_results;
    zl_file file;
    zl_group results;
    zl_id status = 0;
    zelb_open_file(name, zelb_read_only, file, status);
    if (status >= 0) zelb_open_group(file, solution_group(), results, status);
    if (status >= 0 || same_file(name, hotstart.ic_file)) note_continued(name);
}

void check_solution_files() {
    const double last_time = find_earlier_results().last_time;
    for (int g = 1; g <= output_group_count; ++g)
        if (const output_group& group = out.groups(g); group.on && file_exists(group.file))
            check_group(group, solution_datasets(g), last_time);
}

earlier_results find_earlier_results() {
    for (int g = 1; g <= output_group_count; ++g) {
        zl_file file;
        zl_id status = 0;
        zelb_open_file(out.groups(g).file, zelb_read_only, file, status);
        if (status < 0) continue;
        for (const dataset_row& row : solution_datasets(g)) {
            zl_group dataset;
            zelb_open_group(file, solution_group() + row.name, dataset, status);
            const std::vector<double> times = status >= 0 ? dataset_times(dataset) : std::vector<double>();
            if (!times.empty()) return {out.groups(g).file, times.back()};
        }
    }
    return {};
}

}  // namespace kor
