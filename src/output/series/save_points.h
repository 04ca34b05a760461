// The datasets of the save points.
#pragma once

#include <string>
#include <vector>

#include "output/series/series_records.h"

namespace kor {

struct point_dataset {
    std::string name, units;
    std::vector<cell_formula> components;  // one, or the two of a vector along the grid's axes
    value_text text = five_digits;

    std::string file() const;
    bool is_vector() const { return components.size() == 2; }
};
const std::vector<point_dataset>& point_datasets(int group);  // save_point_group_number

}  // namespace kor
