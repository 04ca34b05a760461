// What a flow run that continues another keeps of that one's text files of wave results.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace kor {

// What this run would write into a file.
struct record_layout {
    std::vector<std::string> header;
    std::size_t lines = 0;                          // of one spectrum's record
    std::size_t stamp_columns = std::string::npos;  // at the start of its first line
};

enum class records_kept { none, some, with_this_one };  // this one: that of the spectrum in hand

// Records have no times. They are known by their stamps, which are given for the spectra up to the one
// in hand, in their order; the file may lack any of them. Cuts the file behind the last whole record that
// belongs to one. A file in which there is none, or which has another header, stays as it is.
records_kept keep_earlier_records(const std::string& file, const record_layout& layout,
                                  const std::vector<int>& stamps);

}  // namespace kor
