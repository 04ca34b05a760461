#include "base/messages.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace kor
