// What the readers of the wave model's text files share: lists of numbers, fields over the grid, and the
// message for input that cannot be used.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/array.h"
#include "base/text_stream.h"
#include "state/wave_state.h"

namespace kor {

// Stops the run with the text, the file, and the number and text of the line that was read last.
[[noreturn]] void stop_at_line(const text_stream& in, const std::string& text);
// "FILE, line N: TEXT"; of a long line only the first word that is no number, or else its beginning.
std::string quoted_line(const text_stream& in);

bool is_blank(std::string_view line);
// Whether a file of the simulation is there. Warns of one that is not, unless it has its default name.
bool find_named_file(std::string wave_file_names::*file, const std::string& kind);

// The next line that is not blank, cut to a width; false at the end of the file.
bool next_filled_line(text_stream& in, std::size_t width, std::string_view& line);
bool only_blank_lines_left(text_stream& in);

// Adds n numbers, which begin on a new line, to the list. An empty field is a bad value. The last argument
// tells whether the list has ended before another number of its line.
read_status read_list(text_stream& in, long long n, std::vector<float>& values,
                      bool* ends_within_line = nullptr);

// Warns when numbers are left behind those that the file's first line asks for.
void warn_of_surplus(text_stream& in);

// A field on the file's grid from its values, top row first; one of the components that each cell has.
array2<float> field_from_rows(const std::vector<float>& values, int component = 0, int components = 1);

// Fields on the file's grid whose rows each begin on a new line. A field that fails leaves the arrays alone.
// In a series the next record's index would make up for a missing row, so there each row must end with its
// line.
enum class field_place { alone, in_series };
read_status read_field(text_stream& in, field_place place, array2<float>& field);
read_status read_field(text_stream& in, array2<float>& u, array2<float>& v);  // in a series

}  // namespace kor
