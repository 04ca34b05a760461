#pragma once

#include <string>
#include <vector>

#include "boundary/boundary.h"
#include "state/boundary_state.h"
#include "state/grid_def.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {

// A Cartesian grid of 4 columns and 3 rows of cells 100 m wide, numbered from the lower left; those listed
// are land. Boundaries start afresh.
inline void make_small_coast(const std::vector<int>& land = {}) {
    const temp_folder folder;
    std::vector<int> types(12, 1);
    for (int cell : land) types[cell - 1] = 0;
    grid = {};
    write_cartesian_grid(folder.file("grid.h5"), {100, 200, 300, 400}, {100, 200, 300}, types,
                         std::vector<float>(12, 10.0f));
    read_cartesian_grid(folder.file("grid.h5"));
    bound_default();
}

// A text file of boundary strings.
inline std::string write_strings(const temp_folder& folder, const std::vector<std::vector<int>>& strings) {
    std::string text = std::to_string(strings.size()) + " strings\n";
    for (const auto& string : strings) {
        text += std::to_string(string.size()) + " values\n";
        for (std::size_t j = 0; j < string.size(); ++j)
            text += std::to_string(string[j]) + (j % 3 == 2 ? ",\n" : " ");
        text += "\n";
    }
    return folder.write("strings.bid", text);
}

template <class Record>
Record& on_string(Record& boundary, const std::string& file, int bid, int kind = 1) {
    boundary.bid_file = file;
    boundary.bid_path = std::to_string(bid);
    boundary.bid = bid;
    boundary.bid_kind = kind;
    return boundary;
}

}  // namespace kor
