// No run loses an input to a result of the same name, and none takes its own files for inputs.
#include <gtest/gtest.h>
#include <sched.h>

#include <thread>

#include "base/run_files.h"
#include "channel_grids.h"
#include "support/program_run.h"
#include "support/wave_case.h"

namespace kor {
namespace {

// A channel at rest, and a wave simulation beside it.
struct KeptInputs : testing::Test, wave_case {
    KeptInputs() {
        channel.write(folder, [](double) { return 2.0; });
        channel.write_field(folder, "Manning", [](double) { return 0.02; });
    }
    program_run run_flow(const std::string& cards, const std::string& before = "") const {
        write("case.korcards", channel.cards + std::string(common_cards) + cards + "\nEND_PARAMETERS\n");
        return run_kor(folder, "case.korcards", "", before);
    }
    void expect_kept(const std::string& file, const std::function<program_run()>& run) const {
        const std::string input = read(file);
        ASSERT_FALSE(input.empty()) << file;
        const program_run result = run();
        EXPECT_EQ(result.status, 1) << file;
        EXPECT_EQ(count_of(result.console, "would take the place of one of its inputs"), 1) << result.console;
        EXPECT_TRUE(read(file) == input) << file;
    }
    void copy(const std::string& from, const std::string& to) const { write(to, read(from)); }

    const channel_grid& channel = channel_grids()[1];
    static constexpr const char* common_cards =
        "KOR_VERSION 4.1\nHYDRO_TIMESTEP 1 min\nDURATION_RUN 2 min\nTIME_LIST_1 1 0 4 1 min\n"
        "WSE_OUT_TIMES_LIST 1\nHOT_START_TIME 2 min\n";
    static constexpr const char* steering = "WAVE_SIM_FILE case.sim\nSTEERING_INTERVAL 1 min\n";
    const std::string outputs = "CALC_ROLLER ON\nGLOBAL_SUPER_FILES ON\nSAVE_POINT P 0 50 50 HYDRO\n";

    // Root may write everything, but can give that up.
    const std::string without_rights = ::geteuid() == 0 ? "setpriv --bounding-set -dac_override " : "";
    bool can_lack_rights() const { return std::system((without_rights + "true").c_str()) == 0; }
};

TEST_F(KeptInputs, OfTheFlow) {
    const auto friction = [](const std::string& file) {
        return "MANNINGS_N_DATASET \"" + file + "\" \"Fields/Manning\"\n";
    };
    const struct {
        std::string file, cards, before = "";
    } cases[] = {
        {"case_wse.h5", friction("./case_wse.h5")},
        {"case_wse.h5", friction("case_wse.h5") + "INITIAL_CONDITION_FILE fields.h5"},
        {"case_stat.h5", friction("soft.h5"), "ln -s case_stat.h5 soft.h5; "},
        {"Hot_Start.h5", friction("hard.h5"), "ln Hot_Start.h5 hard.h5; "},
        {"KOR_DIAG.txt", friction("log.h5"), "ln -s KOR_DIAG.txt log.h5; "},
        {"case_diag.h5", "INITIAL_CONDITION_FILE case_diag.h5"},
        {"state.h5", "DIAGNOSTIC_FILE state.h5\nINITIAL_CONDITION_FILE state.h5\nHOT_START_FILE state.h5"},
    };
    for (const auto& c : cases) {
        copy("fields.h5", c.file);
        expect_kept(c.file, [&] { return run_flow(c.cards, c.before); });
        std::filesystem::remove(folder.file(c.file));
    }
    expect_kept("case.tel", [&] { return run_flow("DIAGNOSTIC_FILE case.tel"); });
}

TEST_F(KeptInputs, OfTheWeatherFromTheTablesOfAMesh) {
    const channel_grid& mesh = channel_grids()[2];
    mesh.write(folder, [](double) { return 2.0; });
    std::filesystem::remove(folder.file("case.tel"));  // it would replace the mesh
    write("case_geo.txt", "the wind of a year");
    expect_kept("case_geo.txt", [&] {
        write("case.korcards", mesh.cards + std::string(common_cards) +
                                   "GEOMETRY_OUTPUT ON\nWIND_FLEET_FILE case_geo.txt\nEND_PARAMETERS\n");
        return run_kor(folder, "case.korcards");
    });
}

TEST_F(KeptInputs, AndNoRunTouchesTheFilesOfOneThatGoesOn) {
    const std::string log = "\n " + std::string(58, '*') + "\nThe log of the other run\n";
    const auto flow = [&] { return run_flow(""); };
    const auto waves = [&] { return run_kor(folder, "case.sim"); };
    const struct {
        std::string file;
        std::function<program_run()> run;
    } cases[] = {{"case_wse.h5", flow}, {"Hot_Start.h5", flow}, {"case.sim", waves}, {"case.wav", waves}};
    for (const auto& [file, run] : cases) {
        if (read(file).empty()) write(file, "records of the other run");
        const std::string before = read(file);
        write("KOR_DIAG.txt", log);
        {
            const file_watch other_run;
            claim_log(folder.file("KOR_DIAG.txt"));
            claim_file(folder.file(file));
            const program_run result = run();
            EXPECT_EQ(result.status, 1) << file;
            EXPECT_EQ(count_of(result.console, "Another run is still using this file:\n  " + file), 1)
                << result.console;
            EXPECT_EQ(read("KOR_DIAG.txt"), log) << file;
            EXPECT_TRUE(read(file) == before) << file;
        }
        EXPECT_EQ(run().status, 0) << file;
        EXPECT_EQ(count_of(read("KOR_DIAG.txt"), "The log of the other run"), 0);
    }
}

TEST_F(KeptInputs, AndNoRunTouchesTheFilesOfOneInAnotherNetwork) {
    const file_watch other_run;
    bool is_elsewhere = false;
    std::thread([&] {  // the network belongs to the thread
        is_elsewhere = ::unshare(CLONE_NEWNET) == 0;
        claim_log(folder.file("KOR_DIAG.txt"));
        claim_file(folder.file("case_wse.h5"));
    })
        .join();
    if (!is_elsewhere) GTEST_SKIP() << "Only root can have another network";
    const program_run result = run_flow("");
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(count_of(result.console, "Another run is still using this file:\n  case_wse.h5"), 1)
        << result.console;
}

TEST_F(KeptInputs, AndCasesInOneFolderShareTheirLog) {
    const file_watch other_run;
    write("KOR_DIAG.txt", "\n " + std::string(58, '*') + "\nThe log of the other run\n");
    claim_log(folder.file("KOR_DIAG.txt"));
    EXPECT_EQ(run_flow("").status, 0);
    const std::string log = read("KOR_DIAG.txt");
    EXPECT_EQ(count_of(log, "The log of the other run") + count_of(log, "END OF SIMULATION"), 2) << log;
}

TEST_F(KeptInputs, AndNoResultTakesThePlaceOfAnother) {
    const auto expect_stop = [](const program_run& result) {
        EXPECT_EQ(result.status, 1);
        EXPECT_EQ(count_of(result.console, "Two results of this run would have the same file"), 1)
            << result.console;
    };
    write("case_wse.h5", "earlier results");
    for (const char* cards :
         {"HOT_START_FILE './case_wse.h5'", "DIAGNOSTIC_FILE case_wse.h5", "HOT_START_FILE KOR_DIAG.txt"})
        expect_stop(run_flow(cards));
    EXPECT_EQ(read("case_wse.h5"), "earlier results");
    write("case.sim", read("case.sim") + "BREAK case.wav\n");
    options("ibreak 1");
    expect_stop(run_kor(folder, "case.sim"));
}

TEST_F(KeptInputs, OfTheWaves) {
    const std::string sim = read("case.sim");
    const struct {
        const char *file, *names, *options;
        bool steered = false;
    } cases[] = {
        {"nest.out", "SPEC  nest.out", "inest 1 3 3"},
        {"case.wav", "CURR  case.wav", "icur 1"},
        {"block.dat", "WAVE  block.dat", ""},
        {"case.dep", "ZELB  case.dep", "izelb 1"},
        {"case.tel", "ZELB  case.tel", "izelb 1", true},
        {"case_sol.h5", "SPEC  case_sol.h5", "", true},
    };
    for (const auto& c : cases) {
        if (read(c.file).empty()) copy("case.eng", c.file);
        write("case.sim", sim + c.names + "\n");
        options(c.options);
        expect_kept(c.file, [&] { return c.steered ? run_flow(steering) : run_kor(folder, "case.sim"); });
        std::filesystem::remove(folder.file("block.dat"));
    }
}

TEST_F(KeptInputs, DoNotIncludeWhatARunReadsBack) {
    // The simulation names a file that its options do not read, and writes one that a nested run would.
    write("case.sim", read("case.sim") + "CURR  case.wav\nNEST  nest.dat\n");
    options("inest 1 3 3");
    const std::string outputs =
        std::string(steering) +
        "GLOBAL_SUPER_FILES ON\nGLOBAL_STATISTICS 0 2 1 min\nDIAGNOSTIC_FILE log.txt\n"
        "SAVE_POINT P 0 50 50 HYDRO\n";
    const std::string longer = "DURATION_RUN 4 min\nINITIAL_CONDITION_FILE ";
    for (const std::string& start :
         {std::string(), std::string(), longer + "Hot_Start.h5", longer + "case_wse.h5",
          "INITIAL_CONDITION_TIME 1 min\n" + longer + "case_eta.dat"}) {
        const program_run result = run_flow(outputs + start);
        EXPECT_EQ(result.status, 0) << start << result.console;
    }
    EXPECT_EQ(count_of(read("log.txt"), "END OF SIMULATION"), 5);
}

// In a folder of one's own they can be replaced, but not written.
TEST_F(KeptInputs, DoNotIncludeTheResultsOfAnotherUser) {
    if (!can_lack_rights()) GTEST_SKIP() << "Only root can give files away, and a right up";
    const std::string files_of_another = "chown nobody *; " + without_rights;
    for (const char* log : {"KOR_DIAG.txt", "log.txt"}) {
        const std::string cards = steering + outputs + "DIAGNOSTIC_FILE " + log;
        ASSERT_EQ(run_flow(cards).status, 0);
        for (const char* start : {"", "\nDURATION_RUN 4 min\nINITIAL_CONDITION_FILE Hot_Start.h5"}) {
            const program_run again = run_flow(cards + start, files_of_another);
            EXPECT_EQ(again.status, 0) << again.console;
        }

        const std::string log_before = read(log), levels = read("case_wse.h5");
        const file_watch other_run;
        claim_log(folder.file(log));
        EXPECT_EQ(run_flow(cards, files_of_another).status, 1);
        EXPECT_EQ(read(log), log_before);
        EXPECT_TRUE(read("case_wse.h5") == levels);
    }
}

TEST_F(KeptInputs, MayLieInAClosedFolder) {
    if (!can_lack_rights())
        GTEST_SKIP() << "Root can only close a folder to itself where it can give up a right";
    const std::string close_folder = "mkdir out; touch KOR_DIAG.txt; trap 'chmod u+w .' EXIT; chmod a-w .; ";
    const program_run run =
        run_flow("OUTPUT_PATH 'out/'\nHOT_START_FILE 'out/state.h5'", close_folder + without_rights);
    EXPECT_EQ(run.status, 0) << run.console;
    EXPECT_FALSE(read("out/case_wse.h5").empty());
}

TEST_F(KeptInputs, AndTheResultsSurviveAStartThatFails) {
    const std::string cards = steering + outputs + "FLOW_STATISTICS 0 2 1 min\n";
    const std::string results[] = {"Hot_Start.h5", "case_wse.h5",  "case_stat.h5",
                                   "case_eta.sp",  "case_eta.dat", "case.wav"};
    ASSERT_EQ(run_flow(cards).status, 0);
    const auto expect_all_survive = [&](const std::string& slip, const std::string& before = "") {
        std::vector<std::string> contents;
        for (const std::string& file : results) contents.push_back(read(file));
        EXPECT_EQ(run_flow(cards + slip, before).status, 1) << slip << before;
        for (std::size_t n = 0; n < contents.size(); ++n)
            EXPECT_TRUE(!contents[n].empty() && read(results[n]) == contents[n])
                << results[n] << slip << before;
    };
    expect_all_survive("SOLUTION_SCHEME EXPLICIT");
    if (can_lack_rights())
        for (const std::string& file : results)
            expect_all_survive(
                "", "trap 'chmod u+w " + file + "' EXIT; chmod a-w " + file + "; " + without_rights);
    write("case.eng", test_sea().header());  // the first wave run is the last thing that can fail
    expect_all_survive("");

    EXPECT_EQ(run_flow("HOT_START_TIME 1 hrs").status, 0);
    EXPECT_FALSE(std::filesystem::exists(folder.file("Hot_Start.h5")));
}

}  // namespace
}  // namespace kor
