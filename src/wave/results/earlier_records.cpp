#include "wave/results/earlier_records.h"

#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "base/busy_file.h"
#include "base/files.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

// A line without its end is what a killed run has left.
bool next_whole_line(std::istream& in, std::string& line) { return std::getline(in, line) && !in.eof(); }

// A file that every run adds to has a header for each. Goes behind the last one; false when there is none.
bool pass_header(std::istream& in, const std::vector<std::string>& header) {
    if (header.empty()) return true;
    std::streampos behind = -1;
    std::size_t matched = 0;
    for (std::string line; next_whole_line(in, line);) {
        matched = line == header[matched] ? matched + 1 : 0;
        if (matched < header.size()) continue;
        behind = in.tellg();
        matched = 0;
    }
    in.clear();
    return behind >= 0 && in.seekg(behind);
}

// In all its forms a stamp ends with its time part. Some files of a series show the cycle instead.
bool shows_stamp(const std::string& field, int stamp) {
    std::istringstream in(field);
    long long last = -1;
    for (long long number; in >> number;) last = number;
    if (!in.eof() || last < 0) return false;
    return last % stamp_time_range == stamp % stamp_time_range ||
           (wave.is_in_series() && last == wave.iidate);
}

bool read_record(std::istream& in, std::size_t lines, std::string& first_line) {
    bool whole = lines > 0 && next_whole_line(in, first_line);
    std::string line;
    for (std::size_t n = 2; whole && n <= lines; ++n) whole = next_whole_line(in, line);
    return whole;
}

}  // namespace

records_kept keep_earlier_records(const std::string& file, const record_layout& layout,
                                  const std::vector<int>& stamps) {
    note_output(file);
    std::ifstream in(system_path(file));
    if (!in || !pass_header(in, layout.header)) return records_kept::none;
    std::streamoff size = 0;
    auto next = stamps.begin();
    for (std::string line; read_record(in, layout.lines, line); ++next) {
        const std::string field = line.substr(0, layout.stamp_columns);
        const auto own =
            std::find_if(next, stamps.end(), [&](int stamp) { return shows_stamp(field, stamp); });
        if (own == stamps.end()) break;
        next = own;
        size = in.tellg();
    }
    if (size == 0) return records_kept::none;

    if (!when_free(file, [&] { return ::truncate(system_path(file).c_str(), off_t(size)) == 0; }))
        diag_print_error("Could not write file: ", file, system_cause());
    return next == stamps.end() ? records_kept::with_this_one : records_kept::some;
}

}  // namespace kor
