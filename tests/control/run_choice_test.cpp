// Which files, mode and methods follow from arguments, replies and the steering cards.
#include <gtest/gtest.h>

#include <iostream>
#include <sstream>

#include "base/messages.h"
#include "base/run_state.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "state/grid_def.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

struct choice_case {
    std::vector<std::string> arguments;
    const char* replies;
    int mode;
    const char *case_name, *wave_sim_file;
    float interval;
    int wse, vel, depth;
};

class RunChoice : public testing::Test {
  protected:
    RunChoice() : old_folder_(std::filesystem::current_path()) {
        folder_.write("a.korcards", "HYDRO_TIMESTEP 60\n");
        folder_.write("a.flp", "");
        std::string many_lines;  // as in a block
        for (int line = 1; line <= 2000; ++line) many_lines += "CELL 7\n";
        folder_.write("steered.korcards", "/ no card\n,\n" + many_lines +
                                              "WAVE_SIM_FILE b.dat\nEND_PARAMETERS\nWAVE_BED_ELEVATION 2\n");
        folder_.write("interval.korcards", "STEERING_INTERVAL 30 min\n");
        folder_.write("datasets.korcards",
                      "!WAVE_SIM_FILE b.sim\nWAVE_HEIGHT_DATASET \"x.h5\" \"Waves/Height\"\n");
        folder_.write("sub/b.sim", "");
        folder_.write("b.sim", "");
        folder_.write("c.sim", "");
        std::filesystem::current_path(folder_.path());
    }
    ~RunChoice() override {
        std::filesystem::current_path(old_folder_);
        diag_file.clear();
    }

    static void choose(const std::vector<std::string>& arguments, const std::string& replies) {
        std::istringstream input(replies);
        std::ostringstream output;
        std::streambuf* console_in = std::cin.rdbuf(input.rdbuf());
        std::streambuf* console_out = std::cout.rdbuf(output.rdbuf());
        std::cin.clear();
        run_default();
        steer_default();
        try {
            get_input_files(arguments);
        } catch (...) {
            std::cin.rdbuf(console_in);
            std::cout.rdbuf(console_out);
            throw;
        }
        std::cin.rdbuf(console_in);
        std::cout.rdbuf(console_out);
    }

    temp_folder folder_;
    std::filesystem::path old_folder_;
};

TEST_F(RunChoice, FollowsFromArgumentsRepliesAndCards) {
    const choice_case cases[] = {
        // arguments alone
        {{"a.korcards"}, "", run_flow, "a", "", -1, 3, 1, 1},
        {{"a.flp"}, "", run_flow, "a", "", -1, 3, 1, 1},
        {{"b.sim"}, "", run_wave, "b", "b.sim", -1, 3, 1, 1},
        {{"a.korcards", "b.sim", "2", "1", "0", "7"}, "", run_steered, "a", "b.sim", 7200, 1, 0, 7},
        {{"b.sim", "a.korcards"}, "", run_steered, "a", "b.sim", 10800, 3, 1, 1},
        // the cards name the waves; those behind the end count too
        {{"steered.korcards"}, "", run_steered, "steered", "b.sim", 10800, 3, 1, 2},
        {{"interval.korcards"}, "", run_flow, "interval", "", 1800, 3, 1, 1},
        {{"interval.korcards", "b.sim"}, "", run_steered, "interval", "b.sim", 1800, 3, 1, 1},
        {{"datasets.korcards"}, "", run_wave_datasets, "datasets", "", -1, 3, 1, 1},
        // a simulation that is given holds over that of the cards
        {{"steered.korcards", "c.sim"}, "", run_steered, "steered", "c.sim", 10800, 3, 1, 2},
        {{"c.sim", "steered.korcards"}, "", run_steered, "steered", "c.sim", 10800, 3, 1, 2},
        {{}, "c.sim\nsteered.korcards\n4\n2\n1\n0\n", run_steered, "steered", "c.sim", 14400, 2, 1, 0},
        // prompts
        {{}, "a.korcards\n0\n", run_flow, "a", "", -1, 3, 1, 1},
        {{}, "\n a.korcards\r\n\n0\n", run_flow, "a", "", -1, 3, 1, 1},
        {{}, " 'b.sim' \nnone\n", run_wave, "b", "b.sim", -1, 3, 1, 1},
        {{}, "b.sim\na.korcards\n1.5\n9\n-1\n1\n", run_steered, "a", "b.sim", 5400, 3, 0, 1},
        {{}, "interval.korcards\nsub/b.sim\n2\n1\n0\n", run_steered, "interval", "b.sim", 1800, 2, 1, 0},
        {{}, "steered.korcards\n4\n2\n1\n0\n", run_steered, "steered", "b.sim", 14400, 2, 1, 0},
    };
    for (const choice_case& c : cases) {
        const std::string name = testing::PrintToString(c.arguments) + c.replies;
        ASSERT_NO_THROW(choose(c.arguments, c.replies)) << name;
        EXPECT_EQ(steer.steer_run_mode, c.mode) << name;
        EXPECT_EQ(run.case_name, c.case_name) << name;
        EXPECT_EQ(steer.wave_sim_file, c.wave_sim_file) << name;
        EXPECT_EQ(steer.steering_interval, c.interval) << name;
        EXPECT_EQ(steer.flow_to_wave_wse, c.wse) << name;
        EXPECT_EQ(steer.flow_to_wave_vel, c.vel) << name;
        EXPECT_EQ(steer.flow_to_wave_depth, c.depth) << name;
        EXPECT_EQ(steer.have_wave_sim, c.mode != run_flow) << name;
    }
}

TEST_F(RunChoice, NamesTheFilesOfTheCaseBesideItsCards) {
    const std::string place = folder_.path().string() + "/";
    choose({place + "steered.korcards"}, "");
    EXPECT_EQ(run.card_dir, place);
    EXPECT_EQ(run.card_file, place + "steered.korcards");
    EXPECT_EQ(run.mp_file, place + "steered_mp.h5");
    EXPECT_EQ(grid.grid_file, place + "steered_grid.h5");
    EXPECT_EQ(grid.tel_file, place + "steered.tel");
    EXPECT_EQ(steer.wave_dir, place);
    EXPECT_EQ(diag_file, place + "KOR_DIAG.txt");
    const struct {
        std::vector<std::string> arguments;
        const char* log;
    } cases[] = {
        {{"a.korcards"}, "KOR_DIAG.txt"},
        {{"b.sim"}, "KOR_DIAG.txt"},
        {{"sub/b.sim"}, "sub/KOR_DIAG.txt"},
        {{"a.korcards", "sub/b.sim"}, "KOR_DIAG.txt"},
        {{"./a.korcards", "sub/b.sim"}, "./KOR_DIAG.txt"},
        {{"b.sim", "./a.korcards"}, "./KOR_DIAG.txt"},
    };
    for (const auto& c : cases) {
        choose(c.arguments, "");
        EXPECT_EQ(diag_file, c.log);
    }
    EXPECT_EQ(steer.wave_dir, "");  // an argument counts from the working directory
}

TEST_F(RunChoice, StopsOnInputThatItCannotUse) {
    const struct {
        std::vector<std::string> arguments;
        const char *replies, *message;
    } cases[] = {
        {{"none.korcards"}, "", "ERROR: none.korcards does not exist"},
        {{"a.KORCARDS"}, "", "File not found: a.KORCARDS"},
        {{"a.korcards", "b.sim", "soon"}, "", "ERROR: Not a number: soon"},
        {{}, "a.korcards\nNone\n", "ERROR: None does not exist"},
        {{}, "", "ERROR: No reply to read"},
    };
    for (const auto& c : cases) {
        try {
            choose(c.arguments, c.replies);
            ADD_FAILURE() << c.message;
        } catch (const fatal_stop& stop) {
            EXPECT_STREQ(stop.what(), c.message);
        }
    }
    EXPECT_FALSE(std::filesystem::exists("KOR_DIAG.txt"));  // the log of an earlier run stays as it is
}

}  // namespace
}  // namespace kor
