// Files of a run that other programs have in use. Nobody who looks at a result may end the run: where it
// cannot write beside them, it waits until they have done.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace kor {

class busy_file {
  public:
    explicit busy_file(std::string_view name);
    // The first moment names the file. A request to end the run is obeyed at once, even while an
    // interruption_later lives.
    void wait_a_moment();

  private:
    std::string name_;
    bool named_ = false;
};

// In folders of Windows any lock keeps all others from writing, and a file that someone has open cannot be
// replaced. To ask for the kind of a network folder takes a message to its server.
bool is_in_windows_folder(const std::string& file);

// For a file that the system has just refused to open: whether another program bars it to everyone else.
bool is_barred(const std::string& file);

// Repeats an action on a file that is there while a folder of Windows refuses it for another program's sake.
// False when something else is in the way; errno then has the cause.
bool when_free(const std::string& file, const std::function<bool()>& action);

}  // namespace kor
