// The datasets of the solution, and the derived fields that other files share with it.
#pragma once

#include "grid/polygon.h"
#include "output/dataset_table.h"

namespace kor {

// Those of an output group in the order of writing, as the switches of the run want them.
dataset_table solution_datasets(int group);

std::vector<cell_field> wave_height_vector();  // in the direction in which the waves travel, m
cell_field grain_size_mm(int percentile);      // of the top layer
cell_field bed_fraction(int size_class, int layer);

// Of the wind of the curve or of the cell, in either frame of reference; per density, m2/s2.
plane_point wind_stress(int cell, bool of_curve);

inline constexpr float mm_per_m = 1000.0f;

}  // namespace kor
