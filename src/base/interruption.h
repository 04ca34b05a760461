// Lets a file be finished when the user or the system ends the run while it is being written.
#pragma once

#include <csignal>

namespace kor {

// While one of these lives, a request to end the process (Ctrl-C, kill, a closed terminal) waits; then it
// acts as it would have.
class interruption_later {
  public:
    interruption_later();
    ~interruption_later();
    interruption_later(const interruption_later&) = delete;
    interruption_later& operator=(const interruption_later&) = delete;

  private:
    static constexpr int signals[] = {SIGINT, SIGTERM, SIGHUP};
    void (*usual_[3])(int);
};

// For a long wait between two files: a request that has come acts now.
void obey_interruption();

}  // namespace kor
