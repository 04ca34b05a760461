// Still water over a small grid, with a folder for datasets, in which tests set up a bed from cards.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <iostream>
#include <sstream>
#include <string>
#include <vector>

#include "base/run_state.h"
#include "datafile/zelb.h"
#include "io/datasets.h"
#include "sediment/sediment.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/output_state.h"
#include "state/steer_state.h"
#include "support/fatal_message.h"
#include "support/flow_run.h"
#include "support/take_cards.h"
#include "support/test_grids.h"

namespace kor {

inline const std::string three_classes = "SEDIMENT_SIZE_CLASS_DIAMETERS 3 0.1 0.2 0.4\n";
inline const std::string mixed_bed = three_classes + "SEDIMENT_SIZE_CLASS_FRACTIONS 3 2 5 3\n";

inline bool has_text(const std::string& text, std::string_view part) {
    return text.find(part) != std::string::npos;
}

class bed_case {
  public:
    // Cells of 10 m under 2 m of water, numbered row by row; open to the south and north if asked.
    explicit bed_case(int ni = 4, int nj = 3, bool open = false) {
        make_cartesian_grid(ni, nj, {.depth = [](double, double) { return 2.0; }, .uniform = true});
        water_.emplace(100.0f);
        if (open)
            for (const auto edge : {flow_run::edge::south, flow_run::edge::north})
                water_->add_boundary(edge, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END");
        sed_default();
        water_->start([](double, double) { return 0.0; });
        std::cout.rdbuf(console_.rdbuf());
        run.card_dir = folder.path().string() + "/";
    }
    ~bed_case() {
        sed_default();
        run_default();
        hotstart = {};
    }

    // From the defaults; returns the names that the reader does not know.
    std::vector<std::string> read(const std::string& cards) {
        sed_default();
        steer.steer_run_mode = run_flow;
        console();
        return take_cards(sed_cards, cards);
    }
    void set_up(const std::string& cards) {
        read("CALC_SEDIMENT_TRANSPORT ON\n" + cards);
        sed_init();
    }
    std::string set_up_error(const std::string& cards) {
        return fatal_message([&] { set_up(cards); });
    }

    // What has been written since the last call
    std::string console() {
        const std::string text = console_.str();
        console_.str("");
        return text;
    }

    // Into bed.h5
    void write_dataset(const std::string& name, const std::function<float(int i)>& value) const {
        cell_array<float> values(grid.ncells_total);
        for (int i = 1; i <= grid.ncells; ++i) values(i) = value(i);
        ASSERT_TRUE(dset_write_scalar(folder.file("bed.h5"), "", name, values, "none", 0.0f, 1));
    }

    // A group with a cell string and its arrays, in a file of that name
    void write_string(const std::string& file, const std::vector<int>& cells,
                      const std::vector<std::pair<std::string, std::vector<float>>>& arrays) const {
        zl_file data;
        zl_group group;
        zlCreateFile(folder.file(file), data.out(), true);
        zlCreateGenericGroup(data, "String", group.out());
        zlWriteIntProperty(group, "Cells", int(cells.size()), cells.data(), -1);
        for (const auto& [name, values] : arrays)
            zlWriteFloatProperty(group, name, int(values.size()), values.data(), -1);
    }

    temp_folder folder;

  private:
    std::ostringstream console_;
    std::optional<flow_run> water_;  // gives the console back
};

}  // namespace kor
