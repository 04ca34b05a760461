// A text file that is being written. What cannot be written stops the run, at the latest when the file is
// closed.
#pragma once

#include <fstream>
#include <string>
#include <string_view>

namespace kor {

class text_output {
  public:
    enum start { anew, at_end };
    explicit text_output(std::string_view file_name, start where = anew);

    void line(std::string_view text) { out_ << text << '\n'; }
    void numbers(const std::string& text);  // a line of results, which are checked (result_check.h)
    void flush();                           // what was written so far can be read
    void close();

  private:
    std::string name_;
    std::ofstream out_;
};

}  // namespace kor
