#include "io/series.h"

#include <algorithm>
#include <functional>
#include <sstream>
#include <vector>

#include "base/calendar.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "base/text_output.h"
#include "base/text_stream.h"
#include "geo/units.h"
#include "io/free_values.h"
#include "state/flow_state.h"

namespace kor {

namespace {

text_stream open_series(const std::string& file) {
    if (!file_exists(file)) diag_print_error("Could not find file: " + trimmed(file));
    return text_stream(file);
}

std::string at_line(int number) { return "  at line " + std::to_string(number); }

[[noreturn]] void problem(std::string_view text, const text_stream& in, int line) {
    diag_print_error(text, in.name(), at_line(line));
}

void warn_of_surplus(free_reader& data, const text_stream& in, const std::string& expected) {
    if (has_surplus(data))
        diag_print_warning("A series has more numbers than its header says: ", "  " + in.place(),
                           "  Only " + expected + " are read");
}

// A header may name a unit, but no reader of levels, currents and winds converts from it.
void warn_of_other_unit(const text_stream& in, std::string header) {
    const unit_code metre = unitconv_parse("m"), metre_per_second = unitconv_parse("m/s");
    for (std::size_t at; (at = header.find_first_of("\"'()[],;")) != header.npos;) header[at] = ' ';
    std::istringstream words(header);
    for (std::string word; words >> word;) {
        const unit_code unit = unitconv_parse(word);
        for (const unit_code& own : {metre, metre_per_second})
            if (unit.kind == own.kind && unit != own && word != "in")
                diag_print_warning("The header of a series names a unit that does not count: " + word,
                                   "  " + in.place(), "  Levels count in m, speeds in m/s");
    }
}

// A number in the columns first..last of a date, blanks around it allowed. Blank columns give the default.
bool date_number(const std::string& text, int first, int last, int blank_value, int& value) {
    value = blank_value;
    const std::string columns = text.substr(first - 1, last - first + 1);
    if (trimlen(columns) == 0) return blank_value >= 0;
    return columns.find_first_not_of("0123456789 ") == std::string::npos &&
           read_free(columns, value) == read_status::ok;
}

// A date in the fixed columns of MM/DD/YYYY hh:mm:ss, whatever stands between them.
bool read_start_date(std::string text, double& day) {
    text.resize(19, ' ');
    date_time date;
    const int needed = -1;
    if (!date_number(text, 1, 2, needed, date.month) || !date_number(text, 4, 5, needed, date.day) ||
        !date_number(text, 7, 10, needed, date.year) || !date_number(text, 12, 13, 0, date.hour) ||
        !date_number(text, 15, 16, 0, date.minute) || !date_number(text, 18, 19, 0, date.second))
        return false;
    if (date.month < 1 || date.month > 12 || date.day < 1 || date.day > 31) return false;
    day = cal2realday(date);
    return true;
}

std::string date_text(double day, int digits) {
    const date_time date = daynum2cal(day);
    const auto two = [&](int value) { return integer(value, 2, digits); };
    return two(date.month) + '/' + two(date.day) + '/' + integer(date.year, 4) + ' ' + two(date.hour) + ':' +
           two(date.minute) + ':' + two(date.second);
}

float run_end() { return timing.time_end / 3600.0f; }  // h

constexpr const char* begins_late = "A series begins after the end of the run: ";

void warn_of_span(const char* problem, const std::string& source, const std::string& span) {
    diag_print_warning(
        problem, "  " + source, "  It spans " + span + ", the run 0 to " + free_form(run_end()) + " h",
        "  Beyond its ends the nearest value holds: check its times and the card STARTING_DATE_TIME");
}

}  // namespace

int xys_read(const std::string& file, array1<float>& x, array1<float>& y) {
    text_stream in = open_series(file);
    std::string word;
    int id = 0, n = 0;
    free_reader header(in);
    if (!header.read(word, id, n)) problem("Problem reading header of XYS file: ", in, in.line_number());
    warn_of_other_unit(in, std::string(header.rest_of_line()));

    // The storage grows with the values that are there, not with the number that the header promises.
    std::vector<float> values;
    free_reader data(in);
    const bool complete = n > 0 ? read_values(data, 2LL * n, values) : !in.at_end();
    if (!complete) problem("Problem reading data in XYS file: ", in, in.line_number());
    warn_of_surplus(data, in, std::to_string(std::max(n, 0)) + " points");
    x.alloc(n);
    y.alloc(n);
    for (int i = 1; i <= n; ++i) {
        x(i) = values[2 * std::size_t(i) - 2];
        y(i) = values[2 * std::size_t(i) - 1];
    }
    return std::max(n, 0);
}

tsd_series tsd_read(const std::string& file) {
    text_stream in = open_series(file);
    tsd_series series;
    if (!free_reader(in).read(series.name1)) diag_print_error("Problem reading file: ", in.name());
    if (series.name1.substr(0, 11) != "TIME_SERIES") in.step_back();

    int ncol = 0;
    std::string date;
    if (!free_reader(in).read(series.name1, series.name2, ncol, series.nrow, date) ||
        !read_start_date(date, series.t0))
        problem("Problem reading header in TSD file: ", in, in.line_number());
    warn_of_other_unit(in, series.name1 + " " + series.name2);
    if (series.nrow < 1) series.nrow = in.line_count() - in.line_number();
    if (ncol < 2)
        diag_print_error("Invalid Number of Colums in TSD File: ", in.name(),
                         "  Must be equal or greater than 2");
    series.nval = ncol - 1;

    bool has_comma = false;
    std::vector<float> rows;  // time and values, row by row
    for (int i = 1; i <= series.nrow; ++i) {
        const int line = in.line_number() + 1;
        free_reader row(in);
        if (!read_values(row, ncol, rows)) problem("Problem reading data in TSD file: ", in, line);
        has_comma = has_comma || warn_of_decimal_comma(in, row.rest_of_line());
        if (i == series.nrow && !has_comma)
            warn_of_surplus(row, in,
                            std::to_string(series.nrow) + " rows of " + std::to_string(ncol) + " columns");
    }
    series.times.alloc(series.nrow);
    series.values.alloc(series.nrow, series.nval);
    auto next = rows.begin();
    for (int i = 1; i <= series.nrow; ++i) {
        series.times(i) = *next++;
        for (int c = 1; c <= series.nval; ++c) series.values(i, c) = *next++;
    }
    return series;
}

bool never_changes(std::span<const float> values) {
    return std::ranges::adjacent_find(values, std::ranges::not_equal_to()) == values.end();
}

bool is_over(std::span<const float> rates) { return never_changes(rates) || rates.back() == 0.0f; }

void check_span(const array1<float>& times, bool may_end_early, const std::string& source) {
    constexpr float harmless_gap = 1.0f / 60.0f;  // h
    const float first = times(1), last = times(times.extent());
    const std::string span = free_form(first) + " to " + free_form(last) + " h";
    if (first > run_end())
        warn_of_span(begins_late, source, span);
    else if (!may_end_early && last < run_end() - harmless_gap)
        warn_of_span("A series ends before the run does: ", source, span);
}

void check_begin(float first, const std::string& source) {
    if (first > run_end()) warn_of_span(begins_late, source, free_form(first) + " h and later");
}

void tsd_write_header(const std::string& file, const std::string& name1, const std::string& name2, int nval,
                      int nrow, double t0) {
    text_output out(file);
    out.line("TIME_SERIES");
    out.line('"' + name1 + "\"  \"" + name2 + "\"  " + integer(nval + 1, 6) + "  " + integer(nrow, 6) +
             "  \"" + date_text(t0, 2) + '"');
    out.close();
}

void tsd_write_row(const std::string& file, int n, float time, const array1<float>& values) {
    constexpr int values_per_line = 10000;
    if (!file_exists(file)) diag_print_error("Could not find output file: ", trimmed(file));
    text_output out(file, text_output::at_end);
    std::string line = fixed(time, 13, 3) + ' ';
    for (int i = 1; i <= n; ++i) {
        line += fixed(values(i), 11, 4);
        if (i % values_per_line == 0 && i < n) {
            out.numbers(line);
            line.clear();
        }
    }
    out.numbers(line);
    out.close();
}

void tsd_write_series(const std::string& file, const std::string& name1, int mode, const std::string& name2,
                      int ncount, int nrow, double t0, const array1<float>& times,
                      const array2<float>& values) {
    if (!file_exists(file)) diag_print_error("Could not open file: ", trimmed(file), "  File does not exist");
    text_output out(file, mode <= 1 ? text_output::anew : text_output::at_end);
    if (mode <= 1)
        out.line('"' + name1 + "\" \"" + name2 + "\" " + free_form(ncount) + ' ' + free_form(nrow) + " \"" +
                 date_text(t0, 1) + '"');
    const int rows = mode < 1 ? 0 : std::min(std::max(nrow, 1), times.extent());
    for (int i = 1; i <= rows; ++i) {
        std::string line = free_form(times(i));
        for (int c = 1; c <= ncount; ++c) line += ' ' + free_form(values(i, c));
        out.line(line);
    }
    out.close();
}

}  // namespace kor
