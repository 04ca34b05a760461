// Binary files of records, as the caches of interpolation coefficients are: each record is its 4-byte
// integers or reals between two 4-byte counts of its bytes, little-endian unless a reader is told otherwise.
#pragma once

#include <bit>
#include <fstream>
#include <string>

namespace kor {

// A read fails when the file is missing or ends, or when its next record has another length.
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

// What cannot be written stops the run when the file is closed.
class framed_record_writer {
  public:
    explicit framed_record_writer(const std::string& file);

    template <class Number>
    void write(const Number* values, int count = 1) {
        static_assert(sizeof(Number) == 4);
        write_bytes(reinterpret_cast<const char*>(values), 4 * count);
    }
    void close();

  private:
    void write_bytes(const char* bytes, int length);
    std::string name_;
    std::ofstream file_;
};

}  // namespace kor
