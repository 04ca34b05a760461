// A whole run with open boundaries: a river flows through a channel into a sea of constant level.
#include <gtest/gtest.h>

#include "datafile/zelb.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A boundary with its string and its series in one group of a data file.
void write_boundary(zl_file& file, const std::string& name, const std::vector<int>& cells,
                    const std::string& series, const std::vector<float>& values) {
    zl_group group;
    const float hours[] = {-1.0f, 100.0f};
    ASSERT_GE(zlCreateGenericGroup(file, name, group.out()), 0);
    ASSERT_GE(zlWriteIntProperty(group, "Cells", int(cells.size()), cells.data(), -1), 0);
    ASSERT_GE(zlWriteFloatProperty(group, "Times", 2, hours, -1), 0);
    ASSERT_GE(zlWriteFloatProperty(group, series, 2, values.data(), -1), 0);
}

// The value that follows the last "NAME(cell)=" of the step reports.
double last_value(const std::string& console, const std::string& name) {
    const std::size_t at = console.find("=", console.rfind(" " + name + "("));
    return at == std::string::npos ? -999.0 : std::stod(console.substr(at + 1));
}

}  // namespace

TEST(RiverRun, CarriesTheDischargeIntoTheSea) {
    const temp_folder folder;
    test_grid_options channel;  // 2 km long, 500 m wide, 5 m deep
    channel.cell_size = 100.0;
    channel.uniform = true;
    write_cartesian_grid(folder.file("case_grid.h5"), 20, 5, channel);
    zl_file forcing;
    ASSERT_GE(zlCreateFile(folder.file("forcing.h5"), forcing.out(), true), 0);
    write_boundary(forcing, "Sea", {1, 21, 41, 61, 81}, "WaterLevel", {0.5f, 0.5f});
    write_boundary(forcing, "River", {20, 40, 60, 80, 100}, "Flow", {110.0f, 110.0f});  // in each cell
    forcing.reset();
    folder.write("case.korcards", R"(KOR_VERSION 4.1
GRID_FILE case_grid.h5
BATHYMETRY_DATASET case_grid.h5 "TestGrid/Datasets/Depth"
GRID_CELL_TYPES "TestGrid/PROPERTIES/CellTypes"
STARTING_DATE_TIME 2014-05-20 12:00:00
HYDRO_TIMESTEP 5 min
DURATION_RUN 5 hrs
DURATION_RAMP 2 hrs
NUM_THREADS 2
MANNINGS_N_VALUE 0.001
USE_WALL_FRICTION_TERMS OFF
QDRIVER_CELLSTRING forcing.h5 River
HDRIVER_CELLSTRING forcing.h5 Sea
TIME_LIST_1 1 0 5 5
WSE_OUT_TIMES_LIST 1
END_PARAMETERS
)");
    const program_run result = run_kor(folder, "case.korcards");
    ASSERT_EQ(result.status, 0) << result.console;
    EXPECT_NEAR(last_value(result.console, "WSE"), 0.5, 0.002);
    EXPECT_NEAR(last_value(result.console, "U"), -550.0 / (500.0 * 5.5), 0.002) << result.console;
    EXPECT_NEAR(last_value(result.console, "V"), 0.0, 0.001);
}

}  // namespace kor
