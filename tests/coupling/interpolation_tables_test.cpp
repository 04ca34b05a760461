// The files of the interpolation tables: their layout, and that no run depends on what they held.
#include <bit>
#include <cstring>
#include <iostream>
#include <sstream>

#include "two_grids.h"

namespace kor {
namespace {

struct InterpolationTables : every_grid_test, two_grids {
    void SetUp() override {
        make_grid(6, 6);
        start_flow();
        lay_wave_grid({.ni = 9, .nj = 7, .x0 = 5.0, .y0 = -20.0, .angle = 20.0});
    }
    // Couples the grids; tells which tables were saved: "f" flow to wave, "w" wave to flow.
    static std::string saved() {
        std::ostringstream console;
        std::streambuf* before = std::cout.rdbuf(console.rdbuf());
        couple();
        std::cout.rdbuf(before);
        const auto said = [&](const char* text) { return console.str().find(text) != std::string::npos; };
        return std::string(said("Saving flow-to-wave") ? "f" : "") + (said("Saving wave-to-flow") ? "w" : "");
    }
    // A file as its 4-byte words
    std::vector<int> words(const std::string& name) const {
        const std::string bytes = read_text_file(folder.file(name));
        std::vector<int> all(bytes.size() / 4);
        std::memcpy(all.data(), bytes.data(), bytes.size());
        return all;
    }
    void write(const std::string& name, const std::vector<int>& all) const {
        folder.write(name, std::string(reinterpret_cast<const char*>(all.data()), 4 * all.size()));
    }
    const std::string to_wave = "Intpcoef_flwav.bin", to_flow = "Intpcoef_wavfl.bin";
};
INSTANTIATE_TEST_SUITE_P(Grids, InterpolationTables, every_grid_kind(), grid_kind_name);

TEST_P(InterpolationTables, AreRewrittenOnlyWhenTheyDiffer) {
    grid.grid_mod_number = 5;
    EXPECT_EQ(saved(), "fw");
    EXPECT_EQ(saved(), "");

    const std::vector<int> header = {
        4, 6, 4, 4, 5, 4, 16, grid.ncells, grid.ncells_total, 9, 7, 16, 4, std::bit_cast<int>(20.0f), 4, 8};
    const std::vector<int> file = words(to_flow);
    EXPECT_EQ(std::vector(file.begin(), file.begin() + 16), header);
    EXPECT_EQ(file.size(), 15u + 10u * std::size_t(grid.ncells_total));

    steer.flow_to_wave_extrap_mode = distance_given;
    steer.flow_to_wave_extrap += 0.002f;
    EXPECT_EQ(saved(), "f");
    ++grid.grid_mod_number;
    EXPECT_EQ(saved(), "fw");
}

TEST_P(InterpolationTables, FollowAGridThatHasMoved) {
    for (const wave_grid_options moved :
         {wave_grid_options{.ni = 9, .nj = 7, .x0 = 12.0, .y0 = -20.0, .angle = 20.0},
          {.ni = 9, .nj = 7, .x0 = 12.0, .y0 = -20.0, .angle = 35.0}}) {
        saved();
        lay_wave_grid(moved);
        EXPECT_EQ(saved(), "fw");
        const exchange_state over_old_files = exchange;
        for (const std::string& name : {to_wave, to_flow}) std::filesystem::remove(folder.file(name));
        saved();
        EXPECT_TRUE(std::ranges::equal(exchange.f2w_wts, over_old_files.f2w_wts));
        EXPECT_TRUE(std::ranges::equal(exchange.w2f_wts, over_old_files.w2f_wts));
    }
}

TEST_P(InterpolationTables, AreBuiltAfreshWhenDamaged) {
    saved();
    const int nan = std::bit_cast<int>(std::nanf("")), cut = -77;
    const struct {
        std::string file;
        std::size_t word;
        int value;
    } cases[] = {
        {to_wave, 1, 6},                         // kind
        {to_wave, 16, grid.nnodecells_max + 1},  // width of the table
        {to_wave, 19, grid.nnodecells_max + 1},  // count of the first wave cell
        {to_wave, 19, -2},
        {to_wave, 22, grid.ncells_total + 1},  // its first flow cell
        {to_wave, 22, -1},
        {to_wave, 21, 400},  // length of that record
        {to_wave, 200, cut},
        {to_wave, 0, cut},
        {to_flow, 16, 10},  // column of the first flow cell
        {to_flow, 16, 0},
        {to_flow, 17, -8},
        {to_flow, 20, nan},  // its first weight
        {to_flow, 200, cut},
    };
    for (const auto& c : cases) {
        const std::vector<int> whole = words(c.file);
        std::vector<int> damaged = whole;
        damaged[c.word] = c.value;
        if (c.value == cut) damaged.resize(c.word);
        write(c.file, damaged);
        EXPECT_EQ(saved(), c.file == to_wave ? "f" : "w") << c.file << " " << c.word;
        EXPECT_EQ(words(c.file), whole);
    }
}

}  // namespace
}  // namespace kor
