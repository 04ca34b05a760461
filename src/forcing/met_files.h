// The readers of gridded weather files. Each takes one record, as grids (row, column) with the rows from
// north to south and the columns from west to east; the grids that the caller brings give the size.
#pragma once

#include <fstream>
#include <optional>
#include <span>
#include <string>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

// Oceanweather files come in two layouts, and the title line tells which.
enum class ow_layout {
    by_columns,  // from the north-west corner; six characters for each coordinate of the corner
    published    // row by row from the south-west corner; eight characters
};

// What the line before an Oceanweather record says of the grid; degrees.
struct ow_grid {
    int rows = 0, columns = 0;
    float dx = 0.0f, dy = 0.0f, south = 0.0f, west = 0.0f;
};
bool ow_grid_read(const std::string& line, ow_layout layout, ow_grid& grid);

// A text file that is read forward and never held whole: a year of records can be larger than the memory.
class met_file {
  public:
    met_file() = default;
    explicit met_file(const std::string& name);  // one that cannot be opened stops the run

    bool is_open() const { return in_.is_open(); }
    void close() { in_.close(); }
    bool next_line();                               // false at the end
    bool next_filled_line();                        // passes over empty ones
    bool line_is_cut() const { return in_.eof(); }  // the file ends within it
    const std::string& line() const { return line_; }
    std::string place() const;  // "FILE, line N", for messages

    // Free-form values from the next line on, over as many lines as they need; the rest of the last is
    // dropped.
    read_status read(std::span<float> values);

    int records = 0;  // complete ones, counted by the readers
    // Of an Oceanweather file
    ow_layout layout = ow_layout::by_columns;
    std::optional<ow_grid> grid;  // the one for which its records are taken: the first record's, unless set
    bool grid_differs = false;    // in a later record, and a warning has said so

  private:
    std::ifstream in_;
    std::string name_, line_;
    long long line_number_ = 0;
};

// A line for each point, row by row, with a value for each of up to three grids.
read_status read_point_lines(met_file& in, std::initializer_list<array2<float>*> grids);

// With any status but met_ok the file is closed, the time is as it was, and the grids hold nothing of use.
// Only a file that ends gives one: a malformed line stops the run.
enum met_status {
    met_ok = 0,
    met_end_of_file = -1,
    met_first_grid_short = -2,
    met_second_grid_short = -3,
    met_not_open = -4
};

// Opens an Oceanweather file at its first record.
met_file ow_open(const std::string& name);

// Times are hours since the run's start, winds m/s towards the east and the north, pressures Pa.
met_status ow_wind_read(met_file& in, float& time, array2<float>& u, array2<float>& v);
met_status ow_pres_read(met_file& in, float& time, array2<float>& pressure);
met_status met_fleet_read(met_file& in, float& time, array2<float>& u, array2<float>& v);
// The first record lies at time 0, each further one an increment later.
met_status met_single_read(met_file& in, float& time, array2<float>& u, array2<float>& v,
                           array2<float>& pressure, float increment);

inline constexpr int bsw_dim1 = 1440, bsw_dim2 = 719;
// From the daily binary file of blended sea winds, `location` + yyyymmdd: the first of its four records that
// is not before the time's hour. No run calls it, since no card says where on the earth the values lie.
met_status bsw_read(const std::string& location, float time, array2<float>& u, array2<float>& v);

}  // namespace kor
