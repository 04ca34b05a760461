// The wave grid from the depth file, the water levels that are added to it, and the depth of each spectrum.
#include <cmath>

#include "base/files.h"
#include "io/free_values.h"
#include "state/wave_state.h"
#include "wave/input/reading.h"
#include "wave/input/wave_input.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

constexpr int most_cells = 2500;           // along each axis
constexpr float least_depth = 0.01f;       // m
constexpr float variable_widths = 999.0f;  // in place of dy: two lists of widths follow the depths

// Returns dy, 0 for square cells.
float read_grid_size(text_stream& in) {
    std::string_view line;
    in.next_line(line);
    free_reader reader(line.substr(0, 150));
    float dy = 0.0f;
    const bool have_size = reader.read(wave.ni, wave.nj, wave.dx);
    reader.read(dy);
    if (!have_size) stop_at_line(in, "Could not read the size of the wave grid");
    if (wave.ni > most_cells || wave.nj > most_cells) {
        const std::string rule(52, '*');
        wave_say_lines({rule, "This version of KOR-Wave is statically dimensioned",
                        "and has a limit of NI = 2500, NJ = 2500",
                        "in the near future a dynamically dimensioned version", "will become available. ",
                        rule});
        stop_at_line(in, "The wave grid is too large");
    }
    if (wave.ni < 1 || wave.nj < 1) stop_at_line(in, "The wave grid needs at least one column and one row");
    return dy;
}

bool first_row_is_longer(const text_stream& in) {
    if (in.at_end()) return false;
    free_reader row(in.line(in.line_number() + 1));
    std::vector<float> depths;
    return read_values(row, wave.ni + 1LL, depths);
}

void read_variable_widths(text_stream& in) {
    wave_say(" ");
    std::vector<float> dx, dy;
    read_status status = read_list(in, wave.ni, dx);
    if (status == read_status::ok) {
        status = read_list(in, wave.nj, dy);
        if (status == read_status::end_of_data) stop_at_line(in, "The list of row widths ends too early");
    }
    if (status != read_status::ok) {
        wave_say_lines({"*** Incomplete dx dy arrays ***", "  So switch to square cell grid"});
        return;
    }
    std::ranges::copy(dx, wave.dx_in.begin());
    std::ranges::copy(dy, wave.dy_in.begin());
    wave_say(" *** Variable dx and dy arrays ***");
    wave_log_lines({" ", "*** Variable dx & dy arrays ***", " "});
}

void set_cell_widths(text_stream& in, float dy) {
    wave.dx_in.alloc(wave.ni, wave.dx);
    wave.dy_in.alloc(wave.nj, wave.dx);
    if (dy == variable_widths) {
        read_variable_widths(in);
    } else if (dy != 0.0f) {
        wave.dy_in.fill(dy);
        wave_report(" ");
        wave_report("Constant dx=", wave.dx);
        wave_report("Constant dy=", dy);
    }
    for (const auto* widths : {&wave.dx_in, &wave.dy_in})
        for (const float width : *widths)
            if (width <= 0.0f)
                diag_print_error("The cells of the wave grid must be wider than 0",
                                 "  " + in.name() + " gives the width " + free_form(width));
}

bool is_missing(float level) { return std::abs(level) >= 900.0f; }

// A gap of one row takes the mean of its neighbours, any other 0; an edge row takes the next row's level
// where the two are equally deep.
void mend_levels(array2<float>& level) {
    const auto& depth = wave.depth_base;
    const int nj = wave.nj;
    for (int i = 1; i <= wave.ni && nj >= 2; ++i) {
        for (int j = 2; j < nj; ++j)
            if (is_missing(level(i, j)) && !is_missing(level(i, j - 1)) && !is_missing(level(i, j + 1)))
                level(i, j) = 0.5f * (level(i, j - 1) + level(i, j + 1));
        if (depth(i, 2) == depth(i, 1)) level(i, 1) = level(i, 2);
        if (depth(i, nj - 1) == depth(i, nj)) level(i, nj) = level(i, nj - 1);
    }
    std::ranges::replace_if(level, is_missing, 0.0f);
}

}  // namespace

void wave_read_depth(text_stream& in) {
    const float dy = read_grid_size(in);
    if (first_row_is_longer(in))
        diag_print_warning("The rows of the depth file are longer than its first line says",
                           "  " + quoted_line(in));
    if (read_field(in, field_place::alone, wave.depth_base) != read_status::ok)
        stop_at_line(in, "Could not read the depths");
    set_cell_widths(in, dy);
    warn_of_surplus(in);
    for (auto* field : {&wave.level_base, &wave.curr_u_base, &wave.curr_v_base})
        field->alloc(wave.ni, wave.nj);
    wave.dry_base.alloc(wave.ni, wave.nj);
    for (auto* share : {&wave.curr_u_share, &wave.curr_v_share}) share->alloc(wave.ni, wave.nj, 1.0f);
}

void water_level_file::open() {
    if (!find_named_file(&wave_file_names::level_file, "water-level")) return;
    in_.emplace(wave.level_file);
    std::string_view title;
    in_->next_line(title);
    read_level(true);
}

void water_level_file::next_field() {
    if (in_) read_level(false);
}

// The rows of the first field need not begin on new lines.
void water_level_file::read_level(bool first) {
    std::string_view label;
    if (!in_->next_line(label) || only_blank_lines_left(*in_)) return;
    std::vector<float> values;
    bool ends_within_line = false;
    const read_status status = first ? read_list(*in_, wave.ni * wave.nj, values, &ends_within_line)
                                     : read_field(*in_, field_place::in_series, wave.level_base);
    if (status != read_status::ok || ends_within_line) {
        diag_print_warning("Could not read a field of water levels: the level stays as it is from here on",
                           "  " + quoted_line(*in_));
        in_.reset();
        return;
    }
    if (first) wave.level_base = field_from_rows(values);
    mend_levels(wave.level_base);
}

void wave_build_depth() {
    wave.depth_in = wave.depth_base;
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i) {
            wave.depth_in(i, j) += wave.level_base(i, j);
            if (wave.iwet == shore_stays_dry && wave.depth_base(i, j) < least_depth)
                wave.dry_base(i, j) = true;
        }
    wave_place_structures();
}

}  // namespace kor
