// The options of the wave model: the options file in its positional or its free form, "std.dat", which
// overrides most of them, and the checks.
#include <omp.h>

#include <variant>

#include "base/card_values.h"
#include "base/files.h"
#include "base/text.h"
#include "base/thread_count.h"
#include "state/wave_state.h"
#include "wave/input/reading.h"
#include "wave/input/wave_input.h"
#include "wave/local_files.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

constexpr int most_points = 4000;  // observation cells, and nest cells
constexpr std::size_t positional_width = 150, free_width = 80;

struct option {
    std::string_view keyword;
    std::variant<int wave_options::*, float wave_options::*> value;
};

// In the order of the positional form, which has all but the last on its first line.
constexpr option options[] = {
    {"!iprp", &wave_options::iprp},   {"!icur", &wave_options::icur},   {"!ibre", &wave_options::ibk},
    {"!irs", &wave_options::irs},     {"!kout", &wave_options::kout},   {"!ibnd", &wave_options::ibnd},
    {"!iwet", &wave_options::iwet},   {"!ibf", &wave_options::ibf},     {"!iark", &wave_options::iark},
    {"!iarkr", &wave_options::iarkr}, {"!akap", &wave_options::akap},   {"!bf", &wave_options::bf},
    {"!ark", &wave_options::ark},     {"!arkr", &wave_options::arkr},   {"!iwvb", &wave_options::iwvbk},
    {"!nonln", &wave_options::nonln}, {"!igrav", &wave_options::igrav}, {"!irunu", &wave_options::irunup},
    {"!imud", &wave_options::imud},   {"!iwnd", &wave_options::iwnd},   {"!isolv", &wave_options::isolv},
    {"!izelb", &wave_options::izelb}, {"!iproc", &wave_options::iproc}, {"!iview", &wave_options::iview},
    {"!iroll", &wave_options::iroll}, {"!inest", &wave_options::inest},
};
constexpr int positional_options = 25;

bool read_option(free_reader& in, const option& which, wave_options& values) {
    return std::visit([&](auto member) { return in.read(values.*member); }, which.value);
}

// Up to the first value that is missing or unreadable; true when all were there. Stops the run when there is
// none at all.
bool read_positional(const text_stream& in, std::string_view line, wave_options& values) {
    free_reader reader(line.substr(0, positional_width));
    const option* const end = options + positional_options;
    const option* const missing = std::find_if_not(
        options, end, [&](const option& which) { return read_option(reader, which, values); });
    if (missing == options && reader.status() != read_status::ok)
        stop_at_line(in, "Could not read the wave options");
    return missing == end;
}

int point_count(int given, const std::string& file) {
    if (given < -most_points || given > most_points)
        diag_print_error("More than " + free_form(most_points) + " observation or nest cells",
                         "  " + file + " asks for " + free_form(given));
    return std::abs(given);
}

// In the positional form each cell begins a line.
std::vector<wave_cell> read_cells(text_stream& in, int count, bool line_by_line) {
    std::vector<wave_cell> cells(std::size_t(point_count(count, in.name())));
    free_reader reader(in);
    for (wave_cell& cell : cells) {
        if (line_by_line) reader = free_reader(in);
        if (!reader.read(cell.i, cell.j)) stop_at_line(in, "Could not read an observation or nest cell");
    }
    return cells;
}

void read_positional_cells(text_stream& in) {
    wave.kout_cells = read_cells(in, wave.kout, true);
    if (read_free(in, wave.inest) == read_status::bad_value)
        stop_at_line(in, "Could not read the number of nest cells");
    wave.nest_cells = read_cells(in, std::max(wave.inest, 0), true);
}

std::vector<wave_cell> read_free_cells(text_stream& in, int count) {
    constexpr int most_skipped = 80;
    std::vector<wave_cell> cells = read_cells(in, count, false);
    std::string_view line;
    for (int skipped = 0; skipped < most_skipped && in.next_line(line); ++skipped)
        if (!is_blank(line.substr(0, 10))) {
            in.step_back();
            break;
        }
    return cells;
}

// The longest keyword that fits, so that "!arkr" is not taken for "!ark".
const option* option_at(std::string_view text) {
    const option* found = nullptr;
    for (const option& which : options)
        if (text.starts_with(which.keyword) && (!found || which.keyword.size() > found->keyword.size()))
            found = &which;
    return found;
}

// False for a line without a keyword.
bool take_free_line(text_stream& in, std::string_view line) {
    constexpr std::size_t keyword_starts = 75;
    for (std::size_t at = line.find('!'); at < keyword_starts; at = line.find('!', at + 1)) {
        if (line.substr(at).starts_with("!free")) return true;
        const option* which = option_at(line.substr(at));
        if (!which) continue;
        free_reader reader(line.substr(0, at));
        if (!read_option(reader, *which, wave)) stop_at_line(in, "Could not read the value of a wave option");
        warn_of_decimal_comma(in, reader.rest_of_line());
        if (which->keyword == "!iprp") wave.iprp_is_given = true;
        if (which->keyword == "!kout" && wave.kout != 0) wave.kout_cells = read_free_cells(in, wave.kout);
        if (which->keyword == "!inest" && wave.inest >= 1) wave.nest_cells = read_free_cells(in, wave.inest);
        return true;
    }
    return false;
}

void warn_of_later_options(text_stream& in) {
    const std::string end = quoted_line(in);
    for (std::string_view line; in.next_line(line);)
        for (std::size_t at = line.find('!'); at != std::string_view::npos; at = line.find('!', at + 1))
            if (option_at(line.substr(at)))
                return diag_print_warning("Wave options behind a line without one are not read: ", "  " + end,
                                          "  " + quoted_line(in));
}

void read_free_form(text_stream& in) {
    constexpr int most_lines = 500;
    in.rewind();
    std::string_view line;
    for (int n = 0; n < most_lines && in.next_line(line); ++n) {
        line = line.substr(0, free_width);
        if (!take_free_line(in, line) && !is_blank(line)) return warn_of_later_options(in);
    }
}

// "std.dat" replaces the options from iwet on, and kout when it is complete. It can raise ibk, not lower it.
void apply_std_dat() {
    if (!file_exists(local_files::options)) return;
    text_stream in(local_files::options);
    std::string_view line;
    if (!next_filled_line(in, positional_width, line)) return;
    const wave_options before = wave;
    wave.ibk = no_breaking_output;
    if (read_positional(in, line, wave))
        point_count(wave.kout, in.name());
    else
        wave.kout = before.kout;
    wave.iprp = before.iprp;
    wave.icur = before.icur;
    wave.irs = before.irs;
    wave.ibnd = before.ibnd;
    if (wave.ibk > before.ibk) wave_say("*** Reset dissipation index to", wave.ibk, " ***");
    wave.ibk = std::max(wave.ibk, before.ibk);
}

void set_threads() {
    if (wave.iproc == 0 || wave.isolv != solver_gsr) wave.iproc = 1;
    if (const int processors = omp_get_num_procs(); processors > 1)
        wave.iproc = std::min(wave.iproc, processors);
    if (!wave_is_steered()) take_threads(std::clamp(wave.iproc, 1, omp_get_num_procs()), true);
}

void limit(float& value, float largest, const char* message) {
    if (value <= largest) return;
    wave_report(message);
    value = largest;
}

void check_cells(const std::vector<wave_cell>& cells, const std::string& kind) {
    for (const auto [i, j] : cells)
        if (i < 1 || i > wave.ni || j < 1 || j > wave.nj)
            diag_print_error(kind + " cell" + free_record(i, j) + " lies outside the wave grid of" +
                                 free_record(wave.ni, "by", wave.nj) + " cells",
                             "  " + wave.opts_file);
}

std::string option_columns(std::initializer_list<int> values) {
    std::string text;
    for (const int value : values) text += integer(value, 3) + "     ";
    return text;
}

void echo(const std::string& names, const std::string& values, const std::string& values_in_log) {
    wave_report(names);
    console_line(trimmed(values));
    console_line("");
    if (wave_is_steered()) log_lines({values_in_log, ""});
}

}  // namespace

void wave_read_options(text_stream& in) {
    static_cast<wave_options&>(wave) = {};
    std::string_view line;
    if (!next_filled_line(in, positional_width, line)) stop_at_line(in, "Could not read the wave options");
    const bool is_free_form = line.substr(0, free_width).find('!') != std::string_view::npos;
    wave.iprp_is_given = !is_free_form;
    if (is_free_form)
        read_free_form(in);
    else
        read_positional(in, line, wave);
    apply_std_dat();
    if (!is_free_form) read_positional_cells(in);
    wave.kout_cells.resize(std::size_t(std::abs(wave.kout)));  // "std.dat" may have changed their number
    wave.nest_cells.resize(std::size_t(std::max(wave.inest, 0)));

    set_threads();
    limit(wave.akap, 4.0f, "*** diffraction coef akap > 4, reset to 4 ***");
    limit(wave.bf, 1.0f, "*** bed friction index bf > 3, reset to 1 ***");
    if (wave.ibf == no_friction_given) wave.bf = 0.0f;
    limit(wave.ark, 1.0f, "*** norm reflect index ark > 1, reset to 1 ***");
    limit(wave.arkr, 1.0f, "*** sea reflect index arkr > 1, reset to 1 ***");
}

void wave_echo_options() {
    const std::string before = option_columns({wave.iprp, wave.icur, wave.ibk});
    const std::string after = option_columns({wave.ibnd, wave.iwet, wave.ibf, wave.iark, wave.iarkr});
    echo("iprp    icur    ibk     irs    kout     ibnd     iwet    ibf     iark    iarkr",
         before + integer(wave.irs, 3) + "   " + integer(wave.kout, 5) + "     " + after,
         before + option_columns({wave.irs, wave.kout}) + after);

    std::string values;
    for (const float value : {wave.akap, wave.bf, wave.ark, wave.arkr}) values += fixed(value, 7, 4) + " ";
    values += option_columns({wave.iwvbk, wave.nonln, wave.igrav, wave.irunup, wave.imud, wave.iwnd});
    echo("akap    bf      ark     arkr   iwvbk    nonln    igrav   irunup  imud    iwnd ", values, values);

    values = option_columns({wave.isolv, wave.izelb, wave.iproc, wave.iview, wave.iroll});
    echo("isolv   izelb   iproc   iview   iroll", values, values);
}

void wave_check_point_cells() {
    check_cells(wave.kout_cells, "Observation");
    check_cells(wave.nest_cells, "Nest");
}

}  // namespace kor
