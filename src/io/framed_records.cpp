// Reading and writing records between their byte counts.
#include "io/framed_records.h"

#include <algorithm>

#include "base/files.h"
#include "base/messages.h"
#include "base/run_files.h"

namespace kor {

static_assert(std::endian::native == std::endian::little);

framed_record_reader::framed_record_reader(const std::string& file, std::endian order) : order_(order) {
    note_input(file);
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

void framed_records::add_bytes(const char* bytes, int length) {
    const char* frame = reinterpret_cast<const char*>(&length);
    bytes_.append(frame, 4).append(bytes, length).append(frame, 4);
}

bool framed_records::are_in(const std::string& file) const {
    std::error_code no_such_file;
    if (std::filesystem::file_size(system_path(file), no_such_file) != bytes_.size()) return false;
    std::string stored(bytes_.size(), '\0');
    std::ifstream in(system_path(file), std::ios::binary);
    return in.read(stored.data(), std::ssize(stored)) && stored == bytes_;
}

void framed_records::update_file(const std::string& file, std::string_view message) const {
    if (are_in(file)) return;
    diag_print_message(" ", message, " ");
    file_delete(file);
    std::ofstream out(system_path(file), std::ios::binary);
    out.write(bytes_.data(), std::ssize(bytes_));
    out.close();
    if (!out) diag_print_error("Could not write file: ", "  " + file, system_cause());
}

}  // namespace kor
