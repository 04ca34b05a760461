#include "output/dataset_table.h"

#include <cmath>

#include "base/run_state.h"
#include "base/text.h"
#include "io/ascii_datasets.h"
#include "io/datasets.h"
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

bool write_datasets(const dataset_table& table, const std::string& file, const std::string& group,
                    float time) {
    bool all_written = true;
    for (const dataset_row& row : table) {
        if (!row.wanted) continue;
        const cell_array<float> first = row.components[0].values();
        all_written &= row.components.size() == 1
                           ? dset_write_scalar(file, group, row.name, first, row.units, time, row.cells)
                           : dset_write_vector(file, group, row.name, first, row.components[1].values(),
                                               row.units, time, row.cells);
    }
    return all_written;
}

void write_text_datasets(const dataset_table& table) {
    for (const dataset_row& row : table) {
        if (!row.wanted || row.tag.empty()) continue;
        const std::string& name = row.text_name.empty() ? row.name : row.text_name;
        const cell_array<float> first = row.components[0].values();
        if (row.components.size() == 1)
            dset_ascii_write_scalar(case_prefix(), name, row.tag, first);
        else
            dset_ascii_write_vector(case_prefix(), name, row.tag, first, row.components[1].values());
    }
}

std::string solution_group() { return trimmed(out.sim_label) + "/"; }

std::string case_prefix() { return trimmed(run.card_dir) + trimmed(run.case_name); }

}  // namespace kor
