#include "flow/vegetation.h"

#include <gtest/gtest.h>

#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {
namespace {

TEST(Vegetation, StemsInTheWaterHoldTheFlowBack) {
    veg_default();
    for (const char* line : {"INCLUDE_VEGETATION ON", "INCLUDE_VEGETATION OFF", "VEGETATION_HEIGHT 0.8",
                             "VEGETATION_STEM_DENSITY stems.h5 'Datasets/Stems'"}) {
        text_stream cards = text_stream::from_text(line);
        std::string_view read;
        cards.next_line(read);
        EXPECT_TRUE(veg_cards(cards, first_word(line))) << line;
    }
    EXPECT_TRUE(veg.veg_on);
    EXPECT_EQ(veg.veg_file + "|" + veg.veg_path, "stems.h5|Datasets/Stems");

    grid = grid_def{};
    grid.ncells = grid.ncells_total = 3;
    grid.areap.alloc(3, 1.0f);
    flow.uv.alloc(3, 1.0f);
    flow.sp.alloc(3, -1.0f);
    flow.h.alloc(3);
    flow.h(1) = 0.5f;  // emergent
    flow.h(2) = 2.0f;  // submerged
    veg.veg_density.alloc(3, 100.0f);
    veg_drag();
    EXPECT_FLOAT_EQ(flow.sp(1), -1.12f);
    EXPECT_FLOAT_EQ(flow.sp(2), -1.0f - 0.24f * 0.64f / 2.0f);
    EXPECT_EQ(flow.sp(3), -1.0f);  // no water
}

}  // namespace
}  // namespace kor
