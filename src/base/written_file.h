// A text on its way to the disk. Where another program keeps its file from being written, it waits.
#pragma once

#include <string>
#include <string_view>

#include "base/descriptor.h"

namespace kor {

class written_file {
  public:
    enum start { anew, at_end };
    written_file() = default;
    written_file(const std::string& name, start where);

    // These are false when it cannot be done; errno then has the cause.
    bool is_open() const { return file_ >= 0; }
    bool write(std::string_view text);
    bool close() { return file_.close(); }

  private:
    std::string name_;
    descriptor file_;
};

}  // namespace kor
