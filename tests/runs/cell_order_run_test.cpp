// Whole runs on grids whose files list the same cells in rows and in random order.
#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "datafile/plain_hdf5.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A closed basin in the wind, with a culvert from one end to the other.
struct windy_basin {
    windy_basin(bool mesh, bool scattered) : mesh_(mesh) {
        const test_grid_options options{
            .depth = [](double x, double y) { return 2.0 + x / 900.0 + y / 500.0; },
            .cell_size = 50.0,
            .uniform = true,
            .scattered = scattered};
        constexpr int columns = 36, rows = 27;
        const std::string text =
            mesh ? mesh_grid_text(columns, rows, options) : telescoping_grid_text(columns, rows, options);
        const int cells = mesh ? columns * rows * 3 / 2 : columns * rows * 4 / 3;
        numbers_ = numbers_in_file(cells, scattered);
        folder_.write(mesh ? "case.2dm" : "case.tel", text);
        folder_.write("speed.xys", "XYS 2 2 speed\n0 20\n9 20\n");
        folder_.write("from.xys", "XYS 2 2 from\n0 240\n9 240\n");
    }

    void run(const std::string& hours, const std::string& more) const {
        const auto number = [&](int cell) { return std::to_string(numbers_[cell]); };
        const int end = int(numbers_.size()) - 1;
        folder_.write("case.korcards",
                      std::string(mesh_ ? "GRID_FILE case.2dm\n" : "") +
                          "KOR_VERSION 4.1\nHYDRO_TIMESTEP 5 min\n" +
                          "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE from.xys\nDURATION_RUN " + hours +
                          " hrs\nCULVERT_BEGIN\nCELLS " + number(40) + " " + number(end - 40) +
                          "\nBOTTOM_ELEVATION -1\nWIDTH 20\nHEIGHT 1\nLENGTH 100\nCULVERT_END\n" +
                          "ELEV_OBS_CELLS_BEGIN\n" + number(1) + "\n" + number(end - 40) +
                          "\nELEV_OBS_CELLS_END\nTIME_LIST_1 1 0 1 0.5\nWSE_OUT_TIMES_LIST 1\n"
                          "GLOBAL_SUPER_FILES ON\nHOT_START_TIME 0.5\n" +
                          more + "END_PARAMETERS\n");
        const program_run result = run_kor(folder_, "case.korcards");
        ASSERT_EQ(result.status, 0) << result.console;
    }

    // The last `count` numbers of a text file, without its closing word
    std::vector<double> last_numbers(const std::string& file, std::size_t count) const {
        std::istringstream text(read_text_file(folder_.file(file)));
        std::vector<double> values;
        for (std::string word; text >> word;)
            if (word != "ENDDS") values.push_back(std::atof(word.c_str()));
        values.erase(values.begin(), values.end() - std::ptrdiff_t(std::min(count, values.size())));
        return values;
    }
    // Of a list by number in the file: as the cells stand in rows
    std::vector<double> in_rows(const std::vector<double>& listed) const {
        std::vector<double> values;
        for (std::size_t cell = 1; cell <= listed.size(); ++cell)
            values.push_back(listed[numbers_[cell] - 1]);
        return values;
    }
    std::vector<double> levels_as_text() const {
        return in_rows(last_numbers("case_eta.dat", numbers_.size() - 1));
    }
    std::vector<double> observed_levels() const { return last_numbers("case_eta.txt", 2); }
    std::vector<double> saved_levels() const {
        return in_rows(
            plain_file_values(folder_.file("Hot_Start.h5"),
                              mesh_ ? "Cells/Water_Elevation" : "Datasets/Water_Elevation/Values"));
    }

  private:
    bool mesh_;
    std::vector<int> numbers_;
    temp_folder folder_;
};

TEST(CellOrder, ShowsInNoFile) {
    for (const bool mesh : {false, true}) {
        const windy_basin rows(mesh, false), scattered(mesh, true);
        rows.run("1", "");
        scattered.run("0.6", "");
        EXPECT_LT(largest_difference(scattered.saved_levels(), rows.saved_levels()), 5e-6) << mesh;
        scattered.run("1", "INITIAL_CONDITION_FILE Hot_Start.h5\n");
        EXPECT_LT(largest_difference(scattered.levels_as_text(), rows.levels_as_text()), 5e-6) << mesh;
        EXPECT_LT(largest_difference(scattered.observed_levels(), rows.observed_levels()), 5e-6) << mesh;
        const std::vector<double> ends = rows.observed_levels();
        EXPECT_GT(ends.back() - ends.front(), 0.01);
    }
}

}  // namespace
}  // namespace kor
