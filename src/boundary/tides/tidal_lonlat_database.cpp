// Tidal databases on grids of longitude and latitude: a folder with one file of amplitudes and phases for
// each constituent of the water level.
#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "base/text_output.h"
#include "base/text_stream.h"
#include "boundary/tides/tidal_extract.h"

namespace kor {

namespace {

struct database_kind {
    std::string_view name;    // the database's name begins with it
    std::string_view ending;  // of its files
    std::vector<std::string> constituents;
    int records_after_row = 0;     // without values
    float first_longitude = 0.0f;  // added to that of the file
};

const database_kind& kind_of(const std::string& name) {
    static const database_kind kinds[] = {
        {"FES95", ".fes95.2", {"M2", "S2", "N2", "K1", "O1", "2N2", "Q1", "K2"}},
        {"FES2004",
         "_fes2004.asc",
         {"M2", "S2", "N2", "K1", "M4", "O1", "2N2", "S1", "MM", "MF", "Q1", "P1", "K2"},
         2,
         -360.0f},
        {"LEPROVOST",
         ".legi",
         {"M2", "S2", "N2", "K1", "O1", "NU2", "MU2", "2N2", "Q1", "T2", "P1", "L2", "K2"}},
        {"", ".legi", {}},  // another name with constituents of its own
    };
    return *std::find_if(std::begin(kinds), std::end(kinds),
                         [&](const database_kind& kind) { return name.starts_with(kind.name); });
}

// A point in columns and rows from the first node of the grid, which has 0.
struct grid_position {
    double column, row;
};

class constituent_grid {
  public:
    constituent_grid(const std::string& file, const database_kind& kind) {
        text_stream in(file);
        const auto unreadable = [&](const std::string& what) {
            diag_print_error("Problem reading tidal database file: ", "  " + in.place(), "  " + what);
        };
        float last_lon = 0.0f, last_lat = 0.0f, undefined_phase = 0.0f;
        for (auto [a, b] : {std::pair{&lon0_, &last_lon}, {&lat0_, &last_lat}, {&dlon_, &dlat_}})
            if (read_free(in, *a, *b) != read_status::ok || !std::isfinite(*a + *b))
                unreadable("Expected two numbers");
        if (read_free(in, nlon_, nlat_) != read_status::ok || nlon_ < 2 || nlat_ < 2 || dlon_ == 0.0f ||
            dlat_ == 0.0f)
            unreadable("The grid needs two columns and two rows at a distance from each other");
        if (read_free(in, undefined_, undefined_phase) != read_status::ok) unreadable("Expected two numbers");
        if (std::abs(undefined_ - undefined_phase) > 1e-5f)
            diag_print_error(" FATAL ERROR: UNDEFa <> UNDEFp ", "  File: " + file);
        lon0_ += kind.first_longitude;

        const int nblocks = nlon_ / block;
        if (nlon_ % block > 1)
            unreadable("Rows must have a multiple of " + free_form(block) + " columns, or one column more");
        if (nlat_ > in.line_count() / (2 * nblocks + kind.records_after_row))
            unreadable("The file ends before its last row");
        amp_.alloc(nlon_, nlat_, undefined_);
        phase_.alloc(nlon_, nlat_, undefined_);
        for (int j = 1; j <= nlat_; ++j) {
            for (int i = 1; i <= nblocks * block; i += block)
                for (auto* values : {&amp_, &phase_}) {
                    std::span<float> record(&(*values)(i, j), block);
                    if (read_free(in, record) != read_status::ok)
                        unreadable("Expected " + free_form(block) + " numbers");
                }
            std::string_view skipped;
            for (int k = 0; k < kind.records_after_row; ++k) in.next_line(skipped);
        }
        close_ring(nblocks * block);
    }

    // Longitudes count by whole turns.
    grid_position position(float lon, float lat) const {
        const double turn = 360.0 / std::abs(dlon_), column = (double(lon) - lon0_) / dlon_;
        return {column - std::floor(column / turn) * turn, (double(lat) - lat0_) / dlat_};
    }

    // The mean of the defined ones of the four nodes around a position, in metres.
    harmonic_sum value(const grid_position& at) const {
        if (!holds(at)) return {};
        const int i = std::min(int(at.column) + 1, ring_ ? nlon_ : nlon_ - 1);
        const int j = std::min(int(at.row) + 1, nlat_ - 1);
        const int east = i < nlon_ ? i + 1 : 1;
        const double wx = at.column - (i - 1), wy = at.row - (j - 1);
        struct {
            int i, j;
            double weight;
        } corners[] = {{i, j, (1.0 - wx) * (1.0 - wy)},
                       {east, j, wx * (1.0 - wy)},
                       {east, j + 1, wx * wy},
                       {i, j + 1, (1.0 - wx) * wy}};
        double sum = 0.0;
        for (auto& corner : corners) {
            if (!defined(corner.i, corner.j)) corner.weight = 0.0;
            sum += corner.weight;
        }
        harmonic_sum mean;
        constexpr double metres = 0.01;
        for (const auto& corner : corners)
            if (corner.weight > 0.0)
                mean.add(metres * corner.weight / std::max(sum, 1e-10), amp_(corner.i, corner.j),
                         phase_(corner.i, corner.j));
        return mean;
    }

    // Text files of the defined nodes around the points, to look at with other programs.
    void write_extracts(const std::string& base, const std::vector<grid_position>& points) const {
        constexpr int margin = 100;
        const auto window = [&](double grid_position::*along, int n) {
            const auto [low, high] =
                std::minmax_element(points.begin(), points.end(),
                                    [&](const auto& a, const auto& b) { return a.*along < b.*along; });
            return std::pair{int(std::clamp((*low).*along + 1 - margin, 1.0, double(n))),
                             int(std::clamp((*high).*along + 2 + margin, 0.0, double(n)))};
        };
        const auto [first_i, last_i] = window(&grid_position::column, nlon_);
        const auto [first_j, last_j] = window(&grid_position::row, nlat_);
        for (const auto& [values, ending] : {std::pair{&amp_, "_Amp.xyz"}, {&phase_, "_Pha.xyz"}}) {
            text_output out(base + ending);
            for (int j = first_j; j <= last_j; ++j)
                for (int i = first_i; i <= last_i; ++i) {
                    const float value = (*values)(i, j);
                    if (std::abs(value - undefined_) <= 1e-4f) continue;
                    out.line(fixed(lon0_ + double(i - 1) * dlon_, 9, 3) +
                             fixed(lat0_ + double(j - 1) * dlat_, 9, 3) + fixed(value, 9, 3));
                }
            out.close();
        }
    }

  private:
    static constexpr int block = 30;  // values in a record

    bool holds(const grid_position& at) const {
        return (ring_ || at.column <= nlon_ - 1) && at.row >= 0.0 && at.row <= nlat_ - 1;
    }
    bool defined(int i, int j) const { return amp_(i, j) != undefined_ && phase_(i, j) != undefined_; }

    // Around the whole earth the first column follows the last one. The files leave out a last column that
    // repeats the first.
    void close_ring(int columns_read) {
        ring_ = std::abs(columns_read * std::abs(dlon_) - 360.0f) < 0.5f * std::abs(dlon_);
        if (!ring_ || columns_read == nlon_) return;
        for (auto* values : {&amp_, &phase_})
            for (int j = 1; j <= nlat_; ++j) (*values)(nlon_, j) = (*values)(1, j);
    }

    float lon0_ = 0.0f, lat0_ = 0.0f, dlon_ = 0.0f, dlat_ = 0.0f;
    int nlon_ = 0, nlat_ = 0;
    float undefined_ = 0.0f;
    bool ring_ = false;
    array2<float> amp_, phase_;  // (column, row), cm and degrees
};

// Fills the levels of the named constituents, file by file.
void tdb_lonlat_read(const std::string& name, const std::string& path, const array1<float>& x,
                     const array1<float>& y, tidal_extract& found) {
    console_line("Reading in Tidal Database File(s): ");
    const database_kind& kind = kind_of(name);
    for (int c = 1; c <= int(found.names.size()); ++c) {
        const std::string constituent = trimmed(found.names[c - 1].substr(0, 3));
        const std::string file = file_in_any_case(path + constituent + std::string(kind.ending));
        if (!file_exists(file)) diag_print_error("Could not find tidal database file: " + file);
        console_line("  " + file);
        const constituent_grid grid(file, kind);
        std::vector<grid_position> points;
        for (int p = 1; p <= x.extent(); ++p) {
            points.push_back(grid.position(x(p), y(p)));
            grid.value(points.back()).store(found.wse, p, c);
        }
        grid.write_extracts(name + "_" + constituent, points);
    }
}

}  // namespace

tidal_extract tdb_lonlat_load(const std::string& name, const std::string& path, const array1<float>& x,
                              const array1<float>& y, const std::vector<std::string>& requested) {
    tidal_extract found;
    found.names = requested.empty() ? kind_of(name).constituents : requested;
    if (found.names.empty()) diag_print_error("Invalid Tidal Database Name ", "  Name: " + name);
    found.speeds.assign(found.names.size(), -1.0f);
    found.wse.alloc(x.extent(), int(found.names.size()));
    tdb_lonlat_read(name, path, x, y, found);
    return found;
}

}  // namespace kor
