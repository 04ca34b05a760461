#include "output/dataset_table.h"

#include <cmath>

#include "base/result_check.h"
#include "base/run_state.h"
#include "base/text.h"
#include "io/ascii_datasets.h"
#include "io/datasets.h"
#include "state/flow_state.h"
#include "state/output_state.h"

namespace kor {

cell_field uniform(float value) {
    return [value](int) { return value; };
}

cell_field scaled(float factor, const cell_array<float>& values) {
    return [factor, &values](int i) { return factor * values(i); };
}

cell_field magnitude(const cell_array<float>& x, const cell_array<float>& y) {
    return [&x, &y](int i) { return std::sqrt(x(i) * x(i) + y(i) * y(i)); };
}

cell_field column(const array2<float>& values, int k) {
    return [&values, k](int i) { return values(i, k); };
}

void append(dataset_table& table, const dataset_table& more) {
    table.insert(table.end(), more.begin(), more.end());
}

namespace {

struct row_values {
    std::vector<cell_array<float>> components;
    bool sound = true;
};

// Checked in the cells that count.
row_values values_for(const dataset_row& row, const std::string& file) {
    row_values result;
    for (const cell_field& component : row.components) {
        const cell_array<float>& values = result.components.emplace_back(component.values());
        for (int i = 1; i <= grid.ncells && result.sound && !row.may_be_no_number; ++i)
            result.sound = std::isfinite(values(i)) || !is_written(i, row.cells);
    }
    if (!result.sound) report_no_number(file, row.name);
    return result;
}

}  // namespace

bool write_datasets(const dataset_table& table, const std::string& file, const std::string& group,
                    double time) {
    bool all_written = true;
    for (const dataset_row& row : table) {
        if (!row.wanted) continue;
        const auto [values, sound] = values_for(row, file);
        all_written &= sound;
        all_written &=
            values.size() == 1
                ? dset_write_scalar(file, group, row.name, values[0], row.units, time, row.cells)
                : dset_write_vector(file, group, row.name, values[0], values[1], row.units, time, row.cells);
    }
    return all_written;
}

void write_text_datasets(const dataset_table& table) {
    for (const dataset_row& row : table) {
        if (!row.wanted || row.tag.empty()) continue;
        const std::string& name = row.text_name.empty() ? row.name : row.text_name;
        const auto values = values_for(row, dset_ascii_file(case_prefix(), row.tag)).components;
        if (values.size() == 1)
            dset_ascii_write_scalar(case_prefix(), name, row.tag, values[0]);
        else
            dset_ascii_write_vector(case_prefix(), name, row.tag, values[0], values[1]);
    }
}

std::string solution_group() { return trimmed(out.sim_label) + "/"; }

std::string case_prefix() { return trimmed(run.card_dir) + trimmed(run.case_name); }

}  // namespace kor
