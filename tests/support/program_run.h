#pragma once

#include <string>

#include "support/temp_folder.h"

namespace kor {

struct program_run {
    int status = -1;      // exit status
    std::string console;  // all that the program wrote there
};

// Runs the program in a folder with arguments as a shell takes them. The replies are its console input;
// without any, its standard input is closed. Shell commands before it can limit what it may use.
program_run run_kor(const temp_folder& folder, const std::string& arguments, const std::string& replies = "",
                    const std::string& before = "");

std::filesystem::path source_folder();  // of the project

// The files of a folder of examples/, without what a run has left there.
void copy_example(const temp_folder& folder, const std::string& name);
// Copies them and runs the case there.
program_run run_example(const temp_folder& folder, const std::string& name);

}  // namespace kor
