// Triangle meshes in text files, and parts cut out of them.
#include "boundary/tides/adcirc_mesh.h"

#include <gtest/gtest.h>

#include "lattice_mesh.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(AdcircMesh, ComesBackFromItsFile) {
    const temp_folder folder;
    const adcirc_mesh mesh = lattice_mesh(4, 3, 100.125, 250.5, 12.5);
    adcirc_write_grid(folder.file("a.grd"), "any title", mesh);
    const adcirc_mesh read = adcirc_read_grid(folder.file("a.grd"));
    EXPECT_TRUE(std::equal(mesh.x.begin(), mesh.x.end(), read.x.begin(), read.x.end()));
    EXPECT_TRUE(std::equal(mesh.y.begin(), mesh.y.end(), read.y.begin(), read.y.end()));
    EXPECT_TRUE(std::equal(mesh.z.begin(), mesh.z.end(), read.z.begin(), read.z.end()));
    EXPECT_TRUE(std::equal(mesh.elem.begin(), mesh.elem.end(), read.elem.begin(), read.elem.end()));
    EXPECT_EQ(read_text_file(folder.file("a.grd")).substr(0, 99),
              "any title\n    12    12\n"
              "     1       100.1250000000       250.5000000000         1.0000000000\n     2");
}

TEST(AdcircMesh, FilesThatDoNotReadStopTheRun) {
    const temp_folder folder;
    const std::string bad_file = "Problem reading ADCIRC grid file:\n",
                      bad_element = "Problem reading ADCIRC grid connectivity at\n  Element: 1\n";
    const struct {
        std::string text, message;
    } files[] = {
        {"t\n1 3\n7 0 0 1\n9 1 0 1\n8 0 1 1\n1 4 1 2 3 3\n", ""},  // node numbers and a fourth corner
        {"t\n0 3\n", bad_file},
        {"t\n1000000000 3\n", bad_file},
        {"t\n1 3\n1 0 0 1\n2 1 0 x\n3 0 1 1\n1 3 1 2 3\n", bad_file},
        {"t\n1 3\n1 0 0 1\n2 1 0 1\n3 0 1 1\n2 3 1 2 3\n", bad_element},
        {"t\n1 3\n1 0 0 1\n2 1 0 1\n3 0 1 1\n1 3 1 2 4\n", bad_element},
    };
    for (const auto& [text, message] : files) {
        const std::string file = folder.write("b.grd", text);
        const std::string found = fatal_message([&] { adcirc_read_grid(file); });
        EXPECT_EQ(found.substr(0, message.size()), message) << text;
        EXPECT_EQ(found.empty(), message.empty()) << text;
    }
    EXPECT_EQ(fatal_message([] { adcirc_read_grid("none.grd"); }),
              "Could not find ADCIRC grid file:\nnone.grd\n");
}

TEST(AdcircMesh, APartHoldsAllElementsWithACornerInTheRectangle) {
    const adcirc_mesh mesh = lattice_mesh(5, 5, 0, 0, 1);
    // Six elements meet in node (2, 2), and seven nodes belong to them.
    const adcirc_submesh part = adcirc_subgrid(mesh, 1.5f, 2.0f, 2.0f, 2.5f);
    EXPECT_EQ(part.elem.extent(2), 6);
    ASSERT_EQ(part.node.extent(), 7);
    for (int n = 1; n <= 7; ++n) {
        EXPECT_EQ(part.x(n), mesh.x(part.node(n)));
        EXPECT_EQ(part.y(n), mesh.y(part.node(n)));
        EXPECT_GT(part.node(n), n > 1 ? part.node(n - 1) : 0);
    }
    for (int e = 1; e <= 6; ++e) {
        int at_centre = 0;
        for (int k = 1; k <= 3; ++k) at_centre += part.node(part.elem(k, e)) == 13;
        EXPECT_EQ(at_centre, 1);
    }
    EXPECT_TRUE(adcirc_subgrid(mesh, 0.1f, 0.9f, 0.1f, 0.9f).elem.empty());
}

}  // namespace
}  // namespace kor
