// Time series in text files: XYS curves of one value each, TSD tables with a start date and several columns.
#pragma once

#include <span>
#include <string>

#include "base/array.h"

namespace kor {

// Reads a curve and returns its number of points. What cannot be read stops the run.
int xys_read(const std::string& file, array1<float>& x, array1<float>& y);

struct tsd_series {
    std::string name1, name2;
    int nval = 0, nrow = 0;  // columns without the time, and rows
    double t0 = 0.0;         // start date as a day number
    array1<float> times;     // (row), in the unit of the file, usually seconds after t0
    array2<float> values;    // (row, column)
};
tsd_series tsd_read(const std::string& file);

// Warns, with both spans, of a series that begins only after the run or ends before it: its end values hold,
// and most likely a date is wrong or records are missing. Times: hours of the run.
void check_span(const array1<float>& times, bool may_end_early, const std::string& source);
// The same for an input that is read as the run goes, of which only the first time is known.
void check_begin(float first, const std::string& source);
// What may end early: any constant series, and the rates of a flow that has stopped. So may weather that has
// come to rest.
bool never_changes(std::span<const float> values);
bool is_over(std::span<const float> rates);

// Begins a table of nval value columns; with 0 rows its readers count them.
void tsd_write_header(const std::string& file, const std::string& name1, const std::string& name2, int nval,
                      int nrow, double t0);
// Adds a row with the first n values; the table must have been begun.
void tsd_write_row(const std::string& file, int n, float time, const array1<float>& values);

// Writes a whole series into a file that exists, without the first line of a table. Mode 0 and below: only
// the header with names, columns, rows and date; 1: header and rows; 2 and above: adds the rows.
// No run calls it.
void tsd_write_series(const std::string& file, const std::string& name1, int mode, const std::string& name2,
                      int ncount, int nrow, double t0, const array1<float>& times,
                      const array2<float>& values);

}  // namespace kor
