// The cells whose time series the run writes, as the card file lists them.
#include "output/output_groups.h"

namespace kor {

// One number on each line. The list ends with the first line that begins with something else, or before a 0.
void obs_cell_list_read(text_stream& cards, obs_cell_group& group) {
    constexpr std::size_t most_cells = 1000;
    while (group.cells.size() < most_cells) {
        int cell = 0;
        if (read_free(cards, cell) != read_status::ok) break;
        if (cell == 0) {
            cards.step_back();
            break;
        }
        group.cells.push_back(cell);
    }
    if (!group.cells.empty()) out.obs_cells_on = true;
}

}  // namespace kor
