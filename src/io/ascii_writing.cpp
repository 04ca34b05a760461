// Writes the solution as text, step by step.
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "base/busy_file.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "base/text.h"
#include "base/text_output.h"
#include "grid/grid.h"
#include "grid/local_frame.h"
#include "io/ascii_datasets.h"
#include "state/flow_state.h"
#include "state/output_state.h"

namespace kor {

namespace {

constexpr int object_id = 17255;  // of the points, the same in all files
constexpr char no_data[] = "       -999.";

int point_count() { return run.debug_mode ? grid.ncells_total : grid.ncells; }

std::string quoted(const std::string& text) { return '"' + trimmed(text) + '"'; }
std::string super_file(const std::string& prefix) { return trimmed(prefix) + "_sol.sup"; }
std::string scatter_file(const std::string& prefix) { return trimmed(prefix) + ".xy"; }

// Fields that widen for numbers that do not fit.
constexpr int widest = 60;
std::string widened(const std::string& field, int width) {
    return field.substr(std::min(field.find_first_not_of(' '), field.size() - std::size_t(width)));
}
std::string count_field(int value, int width) { return widened(integer(value, widest), width); }
std::string coordinate_field(double value) { return widened(fixed(value, widest, 5), 12); }

std::string value_field(float value) { return scientific(value, 12, 5); }

// Takes the closing line away, whatever line end it has; the next step goes in its place.
void reopen_dataset(const std::string& file) {
    constexpr std::uintmax_t tail_size = 80;
    note_output(file);
    const std::filesystem::path path = system_path(file);
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    if (error) diag_print_error("Could not write file: ", file, "  Cause: " + error.message());
    const std::uintmax_t tail_start = size - std::min(size, tail_size);
    std::string tail(size - tail_start, ' ');
    const auto reopen = [&] {
        std::ifstream in(path, std::ios::binary);
        if (!in.seekg(std::streamoff(tail_start)).read(tail.data(), std::streamsize(tail.size())))
            return false;
        const std::size_t closing = tail.rfind("\nENDDS");
        return closing == std::string::npos || ::truncate(path.c_str(), off_t(tail_start + closing + 1)) == 0;
    };
    if (!when_free(file, reopen)) diag_print_error("Could not write file: ", file, system_cause());
}

bool names_file(const std::string& super, const std::string& quoted_name) {
    const reading_back own_list;
    text_stream in(super);
    std::string_view line;
    while (in.next_line(line))
        if (line.find(quoted_name) != std::string_view::npos) return true;
    return false;
}

template <class PointLine>
void write_step(const std::string& prefix, const std::string& name, const std::string& tag,
                const char* block_card, PointLine line_of) {
    const std::string file = dset_ascii_file(prefix, tag), super = super_file(prefix);
    const bool at_start = timing.time_hrs < 1e-6f;
    const bool first_write =
        std::find(out.ascii_files.begin(), out.ascii_files.end(), file) == out.ascii_files.end();
    const bool anew = at_start || (first_write && hotstart.cold_start) || !file_exists(file);
    const int n = point_count();

    if (!anew) reopen_dataset(file);
    text_output dataset(file, anew ? text_output::anew : text_output::at_end);
    if (anew) {
        dataset.line("DATASET");
        dataset.line("OBJTYPE \"scat2d\"");
        dataset.line(block_card);
        dataset.line("OBJID " + count_field(object_id, 5));
        dataset.line("ND " + count_field(n, 6));
        dataset.line("NC " + count_field(n, 6));
        dataset.line("NAME " + quoted(name));
        dataset.line("RT_JULIAN " + fixed(timing.ref_julian, 15, 3));
        dataset.line("TIMEUNITS hours");
    }
    dataset.line("TS 0 " + fixed(timing.time_hrs, 12, 4));
    const cell_array<int> listed = grid_listed_cells();
    for (int point = 1; point <= n; ++point) dataset.line(line_of(listed(point)));
    dataset.line("ENDDS");
    dataset.close();

    // A hot start makes a new super file for the datasets that it goes on with.
    if (first_write) out.ascii_files.push_back(file);
    if ((first_write || anew) && file_exists(super) && (at_start || !names_file(super, quoted(file)))) {
        text_output list(super, text_output::at_end);
        list.line("DATA    " + quoted(file));
        list.close();
    }
}

}  // namespace

std::string dset_ascii_file(const std::string& prefix, const std::string& tag) {
    return trimmed(prefix) + "_" + trimmed(tag) + ".dat";
}

void note_super_files(const std::string& prefix) {
    for (const std::string& file : {super_file(prefix), scatter_file(prefix)}) note_output(file);
}

void super_file_create(const std::string& prefix) {
    text_output file(super_file(prefix));
    file.line("SUPER");
    file.line("SCAT2D\t" + quoted(scatter_file(prefix)));
    file.close();
}

void scatter_file_write(const std::string& prefix, const std::string& label) {
    const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    text_output file(scatter_file(prefix));
    file.line("SCAT2D");
    file.line("BEGSET");
    file.line("NAME  " + quoted(label));
    file.line("ID " + count_field(object_id, 5));
    file.line("DELEV 0.0");
    file.line("IXY " + count_field(point_count(), 6));
    const cell_array<int> listed = grid_listed_cells();
    for (int point = point_count(); point >= 1; --point) {
        const int i = listed(point);
        const plane_point centre = frame.to_map({grid.xrel0 + grid.xrel(i), grid.yrel0 + grid.yrel(i)});
        file.line(count_field(point, 8) + ' ' + coordinate_field(centre.x) + ' ' +
                  coordinate_field(centre.y));
    }
    file.line("ENDSET");
    file.close();
}

void dset_ascii_write_scalar(const std::string& prefix, const std::string& name, const std::string& tag,
                             const cell_array<float>& values) {
    write_step(prefix, name, tag, "BEGSCL",
               [&](int i) { return std::isnan(values(i)) ? std::string(no_data) : value_field(values(i)); });
}

void dset_ascii_write_vector(const std::string& prefix, const std::string& name, const std::string& tag,
                             const cell_array<float>& u, const cell_array<float>& v) {
    const local_frame axes(0.0, 0.0, grid.grid_angle);
    write_step(prefix, name, tag, "BEGVEC", [&](int i) {
        if (std::isnan(u(i))) return std::string(no_data) + no_data;
        const plane_point turned = axes.to_map({u(i), v(i)});
        return value_field(float(turned.x)) + ' ' + value_field(float(turned.y));
    });
}

}  // namespace kor
