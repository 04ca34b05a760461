// Series of wind at one place, as the wind curve and the stations use them: reading any of their four forms,
// turning them into components, and their value at the current time.
#pragma once

#include <string>

#include "base/array.h"
#include "base/table_interpolation.h"
#include "io/series.h"

namespace kor {

struct wind_series {
    array1<float> time;       // hours since the run's start
    array1<float> speed;      // m/s
    array1<float> direction;  // from which the wind comes, degrees clockwise from north
};

// By the file's extension. h5: the group `path` of a data file; tsd: a table; xys: a curve of speeds, with
// the curve of directions in `path`. All readers stop the run unless there is at least one record.
wind_series read_wind_series(const std::string& file, const std::string& path);

// The text file that holds a station's observations of a year: its name is the station's, an "h" and the
// year.
std::string station_file(const std::string& name, const std::string& path, int year);
// The observations of a station from a day before the first day to a day after the last, from its yearly text
// files; times count from the first day. The pressures, as the files give them, come on request.
wind_series metsta_file_read(const std::string& name, const std::string& path, double first_day,
                             double last_day, array1<float>* pressures = nullptr);
wind_series read_station_years(const std::string& name, const std::string& path);  // for the time of the run

// The velocities on the grid's axes, with the speeds multiplied by a factor.
void wind_components(const wind_series& series, float factor, array1<float>& x, array1<float>& y);

array1<float> hours_of_run(const tsd_series& table);
array1<float> table_column(const tsd_series& table, int column);

// Stops the run, naming the source, when there are no times or when they go back.
void check_times(const array1<float>& times, const std::string& source);
// As check_span; also warns of a wind that no storm has.
void check_wind(const wind_series& series, const std::string& source);
// Missing values are -999 or the like. The direction of a calm may be missing.
bool is_missing(const wind_series& series, int record);

// Linear interpolation of a series at the current time; the end values hold outside. `start` is the place of
// the search, kept by the caller.
series_at weights_now(const array1<float>& times, int& start);
series_at weights_at(float hours, const array1<float>& times, int& start);  // the same at another time

}  // namespace kor
