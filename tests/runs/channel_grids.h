#pragma once

#include <functional>
#include <string>
#include <vector>

#include "support/temp_folder.h"

namespace kor {

// A channel 1500 m long and 300 m wide on each kind of grid, in cells of 100 m and less. Fields are given
// along the channel: s runs from its upper end (0) to its lower end (1500).
struct channel_grid {
    const char *name, *cards;
    const char *upper, *lower;  // the cards that name the ends

    using profile = std::function<double(double s)>;
    void write(const temp_folder& folder, const profile& depth) const;

    // The places of the values in a data file: cell centres, or the nodes of a mesh.
    std::vector<double> places(const temp_folder& folder) const;
    // Writes a dataset for the grid, to be named on a card as "fields.h5" "Fields/NAME".
    void write_field(const temp_folder& folder, const std::string& name, const profile& value) const;
};

inline constexpr double channel_length = 1500.0, channel_width = 300.0;

const std::vector<channel_grid>& channel_grids();

// A boundary block for one of the ends.
std::string boundary_cards(const std::string& string, const std::string& forcing);

}  // namespace kor
