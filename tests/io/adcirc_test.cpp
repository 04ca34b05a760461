#include "io/adcirc.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(Adcirc, SnapshotsFollowEachOther) {
    text_stream levels =
        text_stream::from_text("600 10\n1 0.5 2 0.75\n3 1D0 rest\n1200.0 20\n1 5\n2 6\n3 7\n", "fort.63");
    std::vector<float> wl(3);
    float time = 0.0f;
    adcirc_read_fort63(levels, time, wl);
    EXPECT_EQ(time, 600.0f);
    EXPECT_EQ(wl, (std::vector<float>{0.5f, 0.75f, 1.0f}));
    adcirc_read_fort63(levels, time, wl);
    EXPECT_EQ(time, 1200.0f);
    EXPECT_EQ(wl[2], 7.0f);
    EXPECT_EQ(fatal_message([&] { adcirc_read_fort63(levels, time, wl); }),
              "Could not read time stamp information in\n  ADCIRC fort.63 file\n  timesec=1200\n  ierr=-1\n"
              "  fort.63, line 7\n");

    const temp_folder folder;
    diag_file = folder.file("log.txt");
    text_stream currents = text_stream::from_text(
        "60 1\n1 5.0 -5.0 0.1\n2 0.25 5.01\n3 -99999 -99999\n120 2\n1 0 0\n2 0 fast\n", "fort.64");
    std::vector<float> u(3), v(3);  // the last node is dry
    adcirc_read_fort64(currents, time, u, v);
    EXPECT_EQ(v, (std::vector<float>{-5.0f, 5.01f, -99999.0f}));
    EXPECT_EQ(
        read_text_file(diag_file),
        "\nWARNING: Large velocities found in\n  ADCIRC fort.64 file\n  k=2\n  un(k)=0.25\n  vn(k)=5.01\n\n");
    diag_file.clear();
    EXPECT_EQ(fatal_message([&] { adcirc_read_fort64(currents, time, u, v); }),
              "Could not read velocity data in\n  ADCIRC fort.64 file\n  k=2\n  ierr=1\n  fort.64, line 7\n");
}

}  // namespace
}  // namespace kor
