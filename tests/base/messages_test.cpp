#include "base/messages.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "base/crash_report.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(Messages, ReachTheLogInTheirLayout) {
    const temp_folder folder;
    diag_file = folder.file("log.txt");
    log_restart();
    diag_print_message("one  ", "", " two");
    diag_print_warning("three", "four");
    EXPECT_THROW(diag_print_error("five", "six"), fatal_stop);
    EXPECT_EQ(read_text_file(diag_file), "one\n\n two\n\nWARNING: three\nfour\n\n\nERROR: five\nsix\n");
    diag_file = folder.file("no/such/folder.txt");
    EXPECT_THROW(diag_print_message("lost"), fatal_stop);
    diag_file.clear();
}

TEST(Messages, LinesOfTheLogAloneComeInTheirOrder) {
    const temp_folder folder;
    diag_file = folder.file("log.txt");
    log_restart();
    diag_print_message("one");
    log_lines({"two", "three"});
    log_lines({"four"});
    diag_print_message("five");
    EXPECT_EQ(read_text_file(diag_file), "one\ntwo\nthree\nfour\nfive\n");
    log_lines({"six"});
    log_flush();
    EXPECT_EQ(read_text_file(diag_file), "one\ntwo\nthree\nfour\nfive\nsix\n");
    diag_file.clear();
}

TEST(Messages, ErrorsNameTheInputThatIsRead) {
    const auto message = [](const char* text) { return fatal_message([&] { diag_print_error(text); }); };
    const input_place cards([] { return std::string("case.korcards, line 7"); });
    EXPECT_EQ(message("No such unit"), "No such unit\n  case.korcards, line 7\n");
    EXPECT_EQ(message("Nothing in case.korcards, line 7"), "Nothing in case.korcards, line 7\n");
    {
        const input_place grid([] { return std::string("case.tel"); });
        EXPECT_EQ(message("Cell 3"), "Cell 3\n  case.tel\n");
    }
    EXPECT_EQ(message("Cell 3"), "Cell 3\n  case.korcards, line 7\n");
}

TEST(Messages, WaitForAKeyOnlyWhereAPersonSeesThem) {
    const int terminal = ::posix_openpt(O_RDWR | O_NOCTTY);
    const bool is_open = terminal >= 0 && ::grantpt(terminal) == 0 && ::unlockpt(terminal) == 0;
    const int keyboard = is_open ? ::open(::ptsname(terminal), O_RDWR | O_NOCTTY) : -1;
    if (keyboard < 0) GTEST_SKIP() << "No pseudo-terminals on this machine";
    ASSERT_EQ(::write(terminal, "key\n", 4), 4);
    pollfd typed = {keyboard, POLLIN, 0};  // it arrives a little later
    ASSERT_EQ(::poll(&typed, 1, 10000), 1);
    const auto answer_is_left = [&](int screen) {
        const int before[] = {::dup(STDIN_FILENO), ::dup(STDOUT_FILENO)};
        ::dup2(keyboard, STDIN_FILENO);
        ::dup2(screen, STDOUT_FILENO);
        console_wait("");
        for (const int file : {STDIN_FILENO, STDOUT_FILENO}) {
            ::dup2(before[file], file);
            ::close(before[file]);
        }
        int waiting = 0;
        ::ioctl(keyboard, FIONREAD, &waiting);
        return waiting > 0;
    };
    const temp_folder folder;
    const int file = ::open(folder.write("console.txt", "").c_str(), O_WRONLY);
    EXPECT_TRUE(answer_is_left(file));
    EXPECT_FALSE(answer_is_left(keyboard));
    for (const int descriptor : {file, keyboard, terminal}) ::close(descriptor);
}

TEST(Messages, AnErrorInAParallelLoopEndsWithStatusOne) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto fail = [](int threads) {
#pragma omp parallel num_threads(threads)
        diag_print_error("Cell 3");
    };
    for (int threads : {1, 2}) EXPECT_EXIT(fail(threads), testing::ExitedWithCode(1), "") << threads;
}

TEST(Messages, ACrashOverADamagedFileEndsTheRunLikeAnError) {
    const temp_folder folder;
    diag_file = folder.file("log.txt");
    log_restart();
    const auto crash = [] {
        const crash_report over_file("bed.h5");
        std::raise(SIGSEGV);
    };
    EXPECT_EXIT(crash(), testing::ExitedWithCode(1), "");
    EXPECT_EQ(read_text_file(diag_file), "\nERROR: The data file is damaged: \nbed.h5\n");

    const auto own_fault = [] {
        { const crash_report over_file("bed.h5"); }
        std::raise(SIGABRT);
    };
    EXPECT_EXIT(own_fault(), testing::KilledBySignal(SIGABRT), "");
    diag_file.clear();
}

}  // namespace
}  // namespace kor
