#include "io/ascii_datasets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <numeric>

#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/output_state.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

TEST(AsciiDatasets, BlocksOfBothKinds) {
    const temp_folder folder;
    const std::string file = folder.write("start.dat", R"(DATASET
OBJTYPE "scat2d"
BEGSCL
OBJID 17255
nd 7
ND 3
NC 2
NAME "Water Elevation"
RT_JULIAN 2456658.3
TIMEUNITS hours

TS 0 0.5
1 2
3 ignored
TS 1 1.5
1 0 1
4,5,-999. 6
ENDDS
BEGVEC
ND 2
TS 0 9
1 2
3 4
ENDDS
)");
    std::vector<ascii_dataset> scalars, vectors;
    dset_ascii_read(file, scalars, vectors);
    ASSERT_EQ(scalars.size(), 1u);
    ASSERT_EQ(vectors.size(), 1u);
    const ascii_dataset& eta = scalars[0];
    EXPECT_EQ(eta.name, "Water Elevation");
    EXPECT_EQ(eta.nd, 3);
    EXPECT_EQ(eta.nc, 2);
    EXPECT_EQ(eta.rt_julian, 2456658.25f);
    EXPECT_TRUE(eta.rt_given);
    EXPECT_EQ(eta.timeunits, "hours");
    EXPECT_EQ(eta.ntimes, 2);
    EXPECT_EQ(eta.times(2), 1.5f);
    EXPECT_EQ(eta.values(3, 1, 1), 3.0f);
    EXPECT_EQ(eta.values(3, 1, 2), -999.0f);
    EXPECT_EQ(eta.flags(2, 1), 1);
    EXPECT_EQ(eta.flags(2, 2), 0);
    EXPECT_EQ(vectors[0].values(2, 1, 1), 3.0f);
    EXPECT_EQ(vectors[0].values(1, 2, 1), 2.0f);
    EXPECT_EQ(vectors[0].timeunits, "seconds");
    EXPECT_EQ(vectors[0].rt_julian, -1.0f);
    EXPECT_FALSE(vectors[0].rt_given);

    const std::vector<ascii_dataset> all = dset_ascii_read_all(file);
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[1].ncomp, 2);

    const struct {
        const char* block;
        int line;
    } bad[] = {
        {"ND 1\nTS 0 1\n5\n", 5},            // cut off behind a complete step
        {"OBJTYPE \"scat2d\"\nENDDS\n", 3},  // a code belongs here
        {"ND -4\nENDDS\n", 3},
        {"ND 2000000000\nTS 0 1\n5\nENDDS\n", 6},
        {"ND 2\nTS 0 1\n5 high\nENDDS\n", 5},
        {"ND 2\nTS 0 1\n5 6\nND 1\nTS 0 2\n5\nENDDS\n", 6},  // other points
        {"ND 2\nTS 0 1\n5 6\nND 9\nENDDS\n", 6},             // more points than values
        {"TS 0 1\n5\nENDDS\n", 3},
        {"ND 1\nTS 1 1\n1\n1\n5\nENDDS\n", 7},  // a flag too many
    };
    for (const auto& c : bad) {
        const std::string name = folder.write("bad.dat", std::string("BEGSCL\nNAME level\n") + c.block);
        EXPECT_EQ(
            fatal_message([&] { dset_ascii_read(name, scalars, vectors); }),
            "Problem reading scalar dataset:\nlevel\n  " + name + ", line " + std::to_string(c.line) + "\n")
            << c.block;
    }
}

struct AsciiOutput : testing::Test {
    temp_folder folder;
    std::string prefix = folder.file("bay"), super = prefix + "_sol.sup";
    cell_array<float> a, b;

    void SetUp() override {
        make_cartesian_grid(3, 1, {.uniform = true});
        a.alloc(grid.ncells_total, 1.25f);
        b.alloc(grid.ncells_total, 0.0f);
        start_run(true);
    }
    void TearDown() override { start_run(true); }
    void start_run(bool cold) {
        out = out_state{};
        timing = time_state{};
        hotstart.cold_start = cold;
    }
    void write_at(float hours, const char* tag = "eta") {
        timing.time_hrs = hours;
        dset_ascii_write_scalar(prefix, "Water_Elevation", tag, a);
    }
    ascii_dataset read(const char* tag = "eta") {
        return dset_ascii_read_all(prefix + "_" + tag + ".dat").at(0);
    }
    int data_lines() { return count_of(read_text_file(super), "DATA    "); }
};

TEST_F(AsciiOutput, ADatasetGrowsByOneStepAtATime) {
    super_file_create(prefix + "  ");
    timing.ref_julian = 2456797.5;
    a(2) = std::numeric_limits<float>::quiet_NaN();
    a(3) = -999.0f;
    write_at(0.0f);
    write_at(1.0f);
    EXPECT_EQ(read_text_file(prefix + "_eta.dat"), R"(DATASET
OBJTYPE "scat2d"
BEGSCL
OBJID 17255
ND      3
NC      3
NAME "Water_Elevation"
RT_JULIAN     2456797.500
TIMEUNITS hours
TS 0       0.0000
 1.25000E+00
       -999.
-9.99000E+02
TS 0       1.0000
 1.25000E+00
       -999.
-9.99000E+02
ENDDS
)");
    EXPECT_EQ(read_text_file(super),
              "SUPER\nSCAT2D\t\"" + prefix + ".xy\"\nDATA    \"" + prefix + "_eta.dat\"\n");
    EXPECT_EQ(read().ntimes, 2);
}

TEST_F(AsciiOutput, AColdStartBeginsAnewAndAHotStartGoesOn) {
    write_at(0.0f);  // without a super file
    write_at(2.0f);
    start_run(false);
    super_file_create(prefix);
    write_at(3.0f);
    write_at(4.0f);
    EXPECT_EQ(read().ntimes, 4);
    EXPECT_EQ(data_lines(), 1);
    write_at(5.0f, "late");  // its file is not there yet
    EXPECT_EQ(read("late").ntimes, 1);
    EXPECT_EQ(data_lines(), 2);
    start_run(true);
    write_at(1.5f);
    write_at(2.5f);
    EXPECT_EQ(read().times(1), 1.5f);
    EXPECT_EQ(read().ntimes, 2);
}

TEST_F(AsciiOutput, AHotStartGoesOnWithAFileOfOtherLineEnds) {
    folder.write("bay_eta.dat", "BEGSCL\r\nND 3\r\nTS 0 1\r\n1\r\n2\r\n3\r\nENDDS\r\n");
    start_run(false);
    write_at(2.0f);
    EXPECT_EQ(read().ntimes, 2);
}

TEST_F(AsciiOutput, CountsWidenTheirFields) {
    grid.ncells = grid.ncells_total = 1'000'000;
    grid.full2active.alloc(grid.ncells);
    std::iota(grid.full2active.begin(), grid.full2active.end(), 1);
    a.alloc(grid.ncells, std::numeric_limits<float>::quiet_NaN());
    write_at(0.0f);
    EXPECT_NE(read_text_file(prefix + "_eta.dat").find("\nND 1000000\nNC 1000000\n"), std::string::npos);
}

TEST_F(AsciiOutput, PointsAndVectorsLieOnTheMap) {
    grid.grid_angle = 90.0f;
    grid.grid_x0 = 1000.0f;
    grid.grid_y0 = 4100000.0f;  // wider than its field
    scatter_file_write(prefix, "bay");
    EXPECT_EQ(read_text_file(prefix + ".xy"), R"(SCAT2D
BEGSET
NAME  "bay"
ID 17255
DELEV 0.0
IXY      3
       3    995.00000 4100025.00000
       2    995.00000 4100015.00000
       1    995.00000 4100005.00000
ENDSET
)");
    a(2) = std::numeric_limits<float>::quiet_NaN();
    dset_ascii_write_vector(prefix, "Current", "vel", a, b);
    const ascii_dataset velocity = read("vel");
    EXPECT_NEAR(velocity.values(1, 1, 1), 0.0f, 1e-6f);
    EXPECT_EQ(velocity.values(1, 2, 1), 1.25f);
    EXPECT_NE(read_text_file(prefix + "_vel.dat").find("\n       -999.       -999.\n"), std::string::npos);
}

}  // namespace
}  // namespace kor
