// A text file that is being written. What cannot be written stops the run, at the latest when the file is
// closed.
#pragma once

#include <string>
#include <string_view>

#include "base/written_file.h"

namespace kor {

class text_output {
  public:
    using start = written_file::start;
    static constexpr start anew = written_file::anew, at_end = written_file::at_end;
    explicit text_output(std::string_view file_name, start where = anew);
    ~text_output();
    text_output(text_output&&) = default;
    text_output& operator=(text_output&& other) noexcept;

    void line(std::string_view text);
    void numbers(const std::string& text);  // a line of results, which are checked (result_check.h)
    void flush();                           // what was written so far can be read
    void close();

  private:
    std::string name_;
    written_file out_;
    std::string waiting_;  // not written yet
};

}  // namespace kor
