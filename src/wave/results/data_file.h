// The wave model's data file: one time step of each dataset for every spectrum.
#pragma once

#include <string>
#include <vector>

namespace kor {

struct wave_dataset {
    std::string name;
    std::vector<float> values;  // on the file's grid, i fastest; a vector's two components side by side
    int components = 1;
    int location_i = 0, location_j = 0;  // attributes of a vector dataset
};

// Adds a step at the time of this wave run to each dataset of the group "Dataset" in zelb_file. File, group
// and datasets are made when they are missing; with `anew` the datasets replace any of the same name. A run
// that continues another keeps the steps up to the saved time in either case, and repeats none of them.
void wave_write_datasets(const std::vector<wave_dataset>& datasets, bool anew = false);

// The results of the spectrum in hand. The first spectrum of a new run begins the file afresh.
void wave_output_zelb();

}  // namespace kor
