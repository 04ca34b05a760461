// Keeps a run from losing its input. Whoever opens a file to read it, and whoever is about to make, change or
// remove one, says so here first; a file that would be both stops the run. Files are compared, not their
// names: a link and another spelling count too.
//
// The routines that open files for everyone (text_stream, text_output, framed records, zelb_open_file,
// zelb_create_file, file_delete) do so by themselves. An input that is opened only after outputs have been
// made must be noted earlier, as soon as its name is known; else the stop comes too late.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kor {

// Files are watched only while this lives, which is the whole run of the program.
class file_watch {
  public:
    file_watch();
    ~file_watch();
    file_watch(const file_watch&) = delete;
    file_watch& operator=(const file_watch&) = delete;
};

void note_input(std::string_view name);  // nothing happens when there is no such file
// Again and again, and also long before it is written. One that may not be written stops the run, so every
// result is noted before the first old one goes.
void note_output(std::string_view name);
// For an output whose name a user can choose: a file that already belongs to another owner, or to a run that
// still goes on, stops this one. Say so before the file is removed. The owner is told by the address of
// something that it alone has, such as its record.
void note_own_output(std::string_view name, const void* owner);

// Keeps a file to this run, whether it writes the file or only the results that are named there.
void claim_file(std::string_view name);
// Runs in one folder share a log. False while another one writes it: then it must not begin anew.
bool claim_log(std::string_view name);
void release_claims();  // once nothing more is written

// The file that the run starts from and the one in which it saves its states; empty for none. The second
// alone may take the place of the first.
void note_state_files(std::string_view initial, std::string_view saved);
// Results of an earlier run that this one only adds to. They are no input, whoever reads them.
void note_continued(std::string_view name);

// While this lives, the run reads files of its own, such as a counter or earlier results. They are no inputs.
class reading_back {
  public:
    reading_back();
    ~reading_back();
    reading_back(const reading_back&) = delete;
    reading_back& operator=(const reading_back&) = delete;
};

// While this lives, these files count as inputs: it is not known yet which of them will be read.
class possible_inputs {
  public:
    explicit possible_inputs(std::vector<std::string> names);
    ~possible_inputs();
    possible_inputs(const possible_inputs&) = delete;
    possible_inputs& operator=(const possible_inputs&) = delete;
};

bool same_file(std::string_view name, std::string_view other);  // false when there is none

}  // namespace kor
