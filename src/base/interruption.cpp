#include "base/interruption.h"

namespace kor {

namespace {

volatile std::sig_atomic_t waiting = 0;  // the signal that has come

void remember(int signal) { waiting = signal; }

}  // namespace

interruption_later::interruption_later() {
    for (int i = 0; i < 3; ++i) {
        usual_[i] = std::signal(signals[i], remember);
        if (usual_[i] == SIG_IGN) std::signal(signals[i], SIG_IGN);
    }
}

interruption_later::~interruption_later() {
    for (int i = 0; i < 3; ++i) std::signal(signals[i], usual_[i]);
    const int signal = waiting;
    waiting = 0;
    if (signal != 0) std::raise(signal);
}

void obey_interruption() {
    if (waiting == 0) return;
    std::signal(waiting, SIG_DFL);
    std::raise(waiting);
}

}  // namespace kor
