#include "base/crash_report.h"

#include <fcntl.h>
#include <unistd.h>

#include <csignal>

#include "base/files.h"
#include "base/held_log.h"
#include "base/messages.h"

namespace kor {

namespace {

// Ready beforehand: after a crash only system calls are safe.
std::string message, log_name;

volatile std::sig_atomic_t living_reports = 0;
struct sigaction usual_action[NSIG];

void write_to(int descriptor) {
    [[maybe_unused]] const auto written = ::write(descriptor, message.data(), message.size());
}

void on_crash(int signal, siginfo_t* cause, void*) {
    if (living_reports > 0) {
        write_to(STDOUT_FILENO);
        write_to(::open(log_name.c_str(), O_WRONLY | O_APPEND));
        ::_exit(1);
    }
    ::sigaction(signal, &usual_action[signal], nullptr);
    const bool was_sent = cause->si_code <= 0;  // a fault comes again by itself
    if (was_sent) std::raise(signal);
}

bool catch_crashes() {
    struct sigaction action {};
    action.sa_sigaction = on_crash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGABRT})
        ::sigaction(signal, &action, &usual_action[signal]);
    return true;
}

}  // namespace

crash_report::crash_report() {
    // Once only: system calls around every read would cost several per cent of its time.
    [[maybe_unused]] static const bool caught = catch_crashes();
    living_reports = living_reports + 1;
}

crash_report::~crash_report() { living_reports = living_reports - 1; }

crash_report::crash_report(const std::string& file) : crash_report() {
    message = "\nERROR: The data file is damaged: \n" + file + "\n";
    log_name = log_is_held() ? "" : system_path(diag_file).string();
}

}  // namespace kor
