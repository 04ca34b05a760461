// What the groups of statistics share: when they take a sample, and how they are written.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "output/dataset_table.h"
#include "state/output_state.h"

namespace kor {

// Takes a sample if the clock stands at one of the group's times. True when the window has had its last one:
// the group is then switched off, and has said that it writes.
bool gather(stat_group& group, void (*take_sample)());

// Every dataset gets two steps: zeros at the start of the window and the result at its last sample. Those
// that do not grow over the window hold their result at both times.
void write_results(const stat_group& group, const dataset_table& results);
void write_constants(const stat_group& group, const dataset_table& constants);

void flow_stat_alloc();
void sed_stat_alloc();
void sal_stat_alloc();
void wave_stat_alloc();

// The largest difference of area between each cell and any other, over the size of the smaller and their
// distance.
cell_array<float> grid_smoothness();

inline void keep_max(float& largest, float value) { largest = std::max(largest, value); }
inline void keep_extreme(float& extreme, float value) {  // with its sign
    if (std::abs(value) > std::abs(extreme)) extreme = value;
}

inline void alloc_cells(std::initializer_list<cell_array<float>*> arrays) {
    for (cell_array<float>* values : arrays) values->alloc(grid.ncells_total);
}

// From sums over the samples to their means.
inline void divide_by_count(const stat_group& group, std::initializer_list<cell_array<float>*> sums) {
    for (cell_array<float>* sum : sums)
        for (float& value : *sum) value /= float(std::max(group.count, 1));
}

}  // namespace kor
