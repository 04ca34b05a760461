// Binary files of records, as those of the interpolation coefficients are: each record is its 4-byte
// integers or reals between two 4-byte counts of its bytes, little-endian unless a reader is told otherwise.
#pragma once

#include <bit>
#include <fstream>
#include <string>

namespace kor {

// A read fails when the file is missing or ends, or when its next record has another length.
// No run calls this class.
class framed_record_reader {
  public:
    explicit framed_record_reader(const std::string& file, std::endian order = std::endian::little);

    template <class Number>
    bool read(Number* values, int count = 1) {
        static_assert(sizeof(Number) == 4);
        return read_bytes(reinterpret_cast<char*>(values), 4 * count);
    }

  private:
    bool read_bytes(char* bytes, int length);
    bool read_words(char* bytes, int length);
    std::filebuf file_;
    std::endian order_;
};

// Records in memory, for a file that shows what the last run has computed.
class framed_records {
  public:
    template <class Number>
    void add(const Number* values, int count = 1) {
        static_assert(sizeof(Number) == 4);
        add_bytes(reinterpret_cast<const char*>(values), 4 * count);
    }
    // Replaces the file, with a message, unless it holds just these records. A failure stops the run.
    void update_file(const std::string& file, std::string_view message) const;

  private:
    void add_bytes(const char* bytes, int length);
    bool are_in(const std::string& file) const;
    std::string bytes_;
};

}  // namespace kor
