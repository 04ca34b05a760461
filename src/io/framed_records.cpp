// Reading and writing records between their byte counts.
#include "io/framed_records.h"

#include <algorithm>

#include "base/messages.h"
#include "base/text.h"

namespace kor {

static_assert(std::endian::native == std::endian::little);

framed_record_reader::framed_record_reader(const std::string& file, std::endian order) : order_(order) {
    std::error_code ignored;
    if (std::filesystem::is_regular_file(system_path(file), ignored))
        file_.open(system_path(file), std::ios::in | std::ios::binary);
}

bool framed_record_reader::read_words(char* bytes, int length) {
    if (file_.sgetn(bytes, length) != length) return false;
    if (order_ != std::endian::native)
        for (char* word = bytes; word < bytes + length; word += 4) std::reverse(word, word + 4);
    return true;
}

bool framed_record_reader::read_bytes(char* bytes, int length) {
    const auto frame_fits = [&] {
        int stated = 0;
        return read_words(reinterpret_cast<char*>(&stated), 4) && stated == length;
    };
    return frame_fits() && read_words(bytes, length) && frame_fits();
}

framed_record_writer::framed_record_writer(const std::string& file)
    : name_(file), file_(system_path(file), std::ios::binary) {}

void framed_record_writer::write_bytes(const char* bytes, int length) {
    const char* frame = reinterpret_cast<const char*>(&length);
    file_.write(frame, 4).write(bytes, length).write(frame, 4);
}

void framed_record_writer::close() {
    file_.close();
    if (!file_) diag_print_error("Could not write file: ", "  " + name_, system_cause());
}

}  // namespace kor
