#include "support/program_run.h"

#include <sys/wait.h>

#include <cstdlib>
#include <set>

namespace kor {

program_run run_kor(const temp_folder& folder, const std::string& arguments, const std::string& replies,
                    const std::string& before) {
    const std::string input = replies.empty() ? "<&-" : "<'" + folder.write("replies.txt", replies) + "'";
    // In full: the commands before the program may lead to another folder.
    const std::string console = folder.file("console.txt");
    const std::string command = "cd '" + folder.path().string() + "' && " + before + "'" KOR_PROGRAM "' " +
                                arguments + " " + input + " >'" + console + "' 2>&1";
    const int status = std::system(command.c_str());
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, read_text_file(console)};
}

std::filesystem::path source_folder() { return KOR_SOURCE_DIR; }

void copy_example(const temp_folder& folder, const std::string& name) {
    namespace fs = std::filesystem;
    const std::set<fs::path> no_input = {".h5",  ".bin", ".wav", ".brk", ".rad",
                                         ".out", ".obs", ".png", ".py"};
    for (const fs::path& file : fs::directory_iterator(source_folder() / "examples" / name)) {
        if (!no_input.contains(file.extension()) && file.filename() != "KOR_DIAG.txt")
            fs::copy(file, folder.path());
    }
}

program_run run_example(const temp_folder& folder, const std::string& name) {
    copy_example(folder, name);
    return run_kor(folder, name + ".korcards");
}

}  // namespace kor
