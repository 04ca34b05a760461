#include "base/crash_report.h"

#include <fcntl.h>
#include <unistd.h>

#include "base/messages.h"
#include "base/text.h"

namespace kor {

namespace {

// Ready beforehand: after a crash only system calls are safe.
std::string message, log_name;

void write_to(int descriptor) {
    [[maybe_unused]] const auto written = ::write(descriptor, message.data(), message.size());
}

void end_run(int) {
    write_to(STDOUT_FILENO);
    write_to(::open(log_name.c_str(), O_WRONLY | O_APPEND));
    ::_exit(1);
}

}  // namespace

crash_report::crash_report() {
    for (int i = 0; i < 4; ++i) usual_[i] = std::signal(signals[i], end_run);
}

crash_report::~crash_report() {
    for (int i = 0; i < 4; ++i) std::signal(signals[i], usual_[i]);
}

crash_report::crash_report(const std::string& file) : crash_report() {
    message = "\nERROR: The data file is damaged: \n" + file + "\n";
    log_name = system_path(diag_file).string();
}

}  // namespace kor
