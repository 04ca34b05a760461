// Whole runs with salt and structures: the example of a marsh behind a gate and a culvert.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "damaged_input.h"
#include "datafile/plain_hdf5.h"

namespace kor {
namespace {

constexpr std::size_t ncells = 260, culvert_in_marsh = 199, culvert_at_sea = 200;

// Of the 19 cells in each row north of the dike, the western 15 are the marsh; two more are the gate.
bool is_marsh(std::size_t cell) {
    return cell == 103 || cell == 104 || (cell > 108 && (cell - 109) % 19 < 15);
}

// From the log, step by step
std::vector<double> discharges(const std::string& log, const std::string& structure) {
    std::vector<double> values;
    for (std::size_t at = 0; (at = log.find("\n  " + structure, at + 1)) != std::string::npos;)
        values.push_back(std::stod(log.substr(log.find("Q=", at) + 2, 12)));
    return values;
}

TEST(MarshExample, TakesSaltThroughItsCulvertAndDrainsThroughItsGate) {
    const temp_folder folder;
    const program_run result = run_example(folder, "marsh");
    ASSERT_EQ(result.status, 0) << result.console;
    for (const char* complaint : {"WARNING", "not found", "Reduced"})
        EXPECT_FALSE(contains(result.console, complaint)) << complaint;

    const std::string log = read_text_file(folder.file("KOR_DIAG.txt"));
    const std::vector<double> gate = discharges(log, "Tide Gate 1"), culvert = discharges(log, "Culvert 1");
    ASSERT_EQ(gate.size(), 600u);
    EXPECT_EQ(std::ranges::min(gate), 0.0);
    EXPECT_GT(std::ranges::max(gate), 10.0);

    // The marsh holds the water and salt that the two have left in it; salinities are those of the half
    // hours.
    const auto level = plain_file_values(folder.file("marsh_wse.h5"), "Marsh/Water_Elevation/Values");
    const auto salinity = plain_file_values(folder.file("marsh_salt.h5"), "Marsh/Salinity/Values");
    double water = 0.0, salt = 0.0, water_passed = 0.0;
    for (std::size_t step = 0; step < gate.size(); ++step) {
        const auto at = [&](std::size_t cell) { return salinity[(step + 4) / 6 * ncells + cell - 1]; };
        // The two cells before the gate
        const double through_gate = gate[step] == 0.0 ? 0.0 : gate[step] * (at(115) + at(116)) / 2.0;
        water -= 300.0 * (gate[step] + culvert[step]);
        water_passed += 300.0 * gate[step];
        salt -= 300.0 *
                (through_gate + culvert[step] * at(culvert[step] > 0.0 ? culvert_in_marsh : culvert_at_sea));
    }
    double water_gained = 0.0, salt_gained = 0.0;
    for (std::size_t cell = 1; cell <= ncells; ++cell) {
        const std::size_t last = 100 * ncells + cell - 1;
        if (!is_marsh(cell) || level[last] == -999.0) continue;
        water_gained += 1e4 * level[last];
        salt_gained += 1e4 * ((1.5 + level[last]) * salinity[last] - 1.5 * 10.0);
    }
    EXPECT_NEAR(water_gained, water, 0.01 * water_passed);
    EXPECT_GT(salt_gained, 2e6);
    EXPECT_NEAR(salt_gained / salt, 1.0, 0.03);
}

TEST(DamagedInput, OfSaltAndStructuresEndsTheRunWithAMessage) {
    const temp_folder folder;
    copy_example(folder, "marsh");
    folder.write("river.xys", "XYS 1 3 salt\n0 2\n1 1\n100 0\n");
    folder.write("stones.bid", "1\n3\n10 44 78\n");
    std::string cards = read_text_file(folder.file("marsh.korcards"));
    for (const char* card : {"DURATION_RUN", "DURATION_RAMP"}) cards = without_line(cards, card);
    cards.replace(cards.find("SALINITY_VALUE   0"), 18, "SALINITY_CURVE river.xys");
    folder.write("marsh.korcards",
                 "DURATION_RUN 15 min\nRUBBLE_MOUND_BEGIN\nCELLSTRING stones.bid 1\n"
                 "STONE_DIAMETER 1\nRUBBLE_MOUND_END\n" +
                     cards);
    expect_damage_is_survived("marsh.korcards", read_files(folder));
}

}  // namespace
}  // namespace kor
