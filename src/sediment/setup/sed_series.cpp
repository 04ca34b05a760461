// Reads the series of sediment inflow: those of the cell strings that cards name, and those that lie with the
// cell string of a flow boundary.
#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text.h"
#include "boundary/boundary_faces.h"
#include "boundary/setup/boundary_strings.h"
#include "datafile/zelb.h"
#include "io/datasets.h"
#include "io/series.h"
#include "sediment/setup/sed_setup.h"
#include "state/sed_state.h"

namespace kor {

namespace {

constexpr const char* invalid_boundary = "Invalid input format for sediment boundary condition";
constexpr const char* invalid_source = "Invalid input format for sediment source";

// Whether a group has an array of a series, even one that cannot be read.
bool has_series(const std::string& file, const std::string& path) {
    zl_file data;
    zl_group group;
    zl_id status = 0;
    zelb_open_file(file, zelb_read_only, data, status);
    if (status >= 0) zelb_open_group(data, path, group, status);
    const auto has = [&](const char* name) {
        bool exists = false;
        return zlPropertyExists(group, name, exists) >= 0 && exists;
    };
    return status >= 0 && (has("Sed_Times") || has("Sediment") || has("Sediment_1"));
}

// The series of a group, without its cells; of the kind series_none when it has none.
sed_bnd read_series(const std::string& file, const std::string& path, const char* invalid_format) {
    const auto invalid = [&](const std::string& reason) {
        diag_print_error(
            invalid_format, "  " + reason, "  File: " + file, "  Path: " + path,
            "  A series needs Sed_Times and Sediment (or Sediment_1, ...), arrays of one dimension");
    };
    const auto finite = [](float value) { return std::isfinite(value); };
    sed_bnd series;
    series.times = dset_read_real_property(file, path, "Sed_Times");
    const int n = series.ntimes = series.times.extent();
    if (n == 0) {
        if (has_series(file, path)) invalid("Sed_Times is missing, or no such array");
        return series;
    }
    if (!std::all_of(series.times.begin(), series.times.end(), finite) ||
        !std::is_sorted(series.times.begin(), series.times.end()))
        invalid("Sed_Times must ascend");

    const bool total = dset_read_real_property(file, path, "Sediment").extent() == n;
    series.kind = total ? series_total : series_by_class;
    series.rates.alloc(n, total ? 1 : sed.nsed);
    bool all_over = true;
    for (int k = 1; k <= series.rates.extent(2); ++k) {
        const std::string name = total ? "Sediment" : "Sediment_" + free_form(k);
        const array1<float> rates = dset_read_real_property(file, path, name);
        if (rates.extent() != n ||
            !std::all_of(rates.begin(), rates.end(), [&](float q) { return finite(q) && q >= 0.0f; }))
            invalid(name + " must hold a rate of 0 or more for each of the " + free_form(n) + " times");
        std::copy(rates.begin(), rates.end(), &series.rates(1, k));
        all_over &= is_over(rates);
    }
    check_span(series.times, all_over, file + " " + path);
    return series;
}

std::string string_file(const std::string& name, const char* not_found) {
    const std::string file = trimmed(name).empty() ? run.mp_file : input_file(name);
    if (!file_exists(file)) diag_print_error(not_found + file);
    return file;
}

sed_bnd read_card_series(const std::string& file, const std::string& path, const char* invalid_format) {
    sed_bnd series = read_series(file, path, invalid_format);
    if (series.kind == series_none)
        diag_print_warning("No sediment series for a cell string; it is ignored", "  File: " + file,
                           "  Path: " + path);
    return series;
}

// Of two series for the same faces only the later one would enter.
void drop_replaced_series(const sed_bnd& later, const bnd_string& string) {
    const auto faces_of = [](const sed_bnd& series) {
        std::vector<int> ghosts;
        for_each_face(series, [&](int, int, int, int ghost) { ghosts.push_back(ghost); });
        std::ranges::sort(ghosts);
        return ghosts;
    };
    const auto earlier = std::ranges::find(sed.sedflux_bnd, faces_of(later), faces_of);
    if (earlier == sed.sedflux_bnd.end()) return;
    if (!std::ranges::equal(earlier->times, later.times) || !std::ranges::equal(earlier->rates, later.rates))
        diag_print_warning("Two sediment series for the same cells: this one replaces the earlier one",
                           "  File: " + string.bid_file, "  Path: " + string.bid_path);
    sed.sedflux_bnd.erase(earlier);
}

void add_flux_series(sed_bnd series, const bnd_string& string) {
    series.ncells = string.ncells;
    series.cells = string.cells;
    series.faces = string.faces;
    drop_replaced_series(series, string);
    sed.sedflux_bnd.push_back(std::move(series));
}

void read_flux_strings() {
    for (const std::string& path : sed.sedflux_path) {
        bnd_string string;
        string.bid_kind = cell_string;
        string.bid_file = string_file(sed.sedflux_file, " Could not find sediment boundary flux file: ");
        string.bid_path = path;
        sed_bnd series = read_card_series(string.bid_file, path, invalid_boundary);
        if (series.kind == series_none) continue;
        bound_cells_from_id(string);
        add_flux_series(std::move(series), string);
    }
}

void read_series_of_flow_boundaries() {
    for_each_boundary([](int kind, const bnd_string& boundary) {
        if (kind > bnd_kind_mwse || lowercase(fileext(boundary.bid_file)) != "h5") return;
        sed_bnd series = read_series(boundary.bid_file, boundary.bid_path, invalid_boundary);
        if (series.kind != series_none) add_flux_series(std::move(series), boundary);
    });
}

void read_source_strings() {
    for (const std::string& path : sed.sedsrc_path) {
        const std::string file = string_file(sed.sedsrc_file, " Could not find sediment source file: ");
        sed_bnd series = read_card_series(file, path, invalid_source);
        if (series.kind == series_none) continue;
        const std::vector<int> cells = bound_zelb_cells_read(file, path);
        series.ncells = int(cells.size());
        series.cells.alloc(series.ncells);
        std::copy(cells.begin(), cells.end(), series.cells.begin());
        sed.sedsrc_bnd.push_back(std::move(series));
    }
    if (!sed.sedsrc_bnd.empty())
        diag_print_warning("Sediment sources are read, but add no sediment",
                           "  Card: SEDIMENT_SOURCE_CELLSTRING");
}

}  // namespace

void sed_bnd_read() {
    read_flux_strings();
    read_series_of_flow_boundaries();
    read_source_strings();
    sed.sedbnd_rate.alloc(int(sed.sedflux_bnd.size()), sed.nsed);
}

}  // namespace kor
