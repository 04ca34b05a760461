// The generator of damaged input: runs a case again and again, each time with one of its files damaged.
//
// KOR_DAMAGED_RUNS=N takes N runs for each file instead of a few; after a change of a reader some hundred of
// them are worth the minutes. KOR_DAMAGE_SEED=S makes other ones.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "support/program_run.h"

namespace kor {

struct input_file {
    std::string name, content;
};
using input_files = std::vector<input_file>;

input_files read_files(const temp_folder& folder);
// Without the first line that begins so; not the first line of the text.
std::string without_line(std::string text, const std::string& start);
bool contains(const std::string& text, std::string_view part);

// Runs the files in a folder of their own, with limits on time and memory.
program_run run_case(const std::string& cards, const input_files& files);
bool ended_well(const program_run& run, const input_files& files, const input_file& damaged);

// The case, a short one, must finish as it stands and end well whatever happens to one of its files.
void expect_damage_is_survived(const std::string& cards, const input_files& files);

}  // namespace kor
