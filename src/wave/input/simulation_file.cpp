// The wave simulation file: the place of the grid, and the names of all input and output files.
#include <cmath>

#include "base/angles.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/text.h"
#include "state/wave_state.h"
#include "wave/input/reading.h"
#include "wave/input/wave_input.h"
#include "wave/local_files.h"
#include "wave/wave.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

struct file_keyword {
    std::string_view keyword;
    std::string wave_file_names::*name;
};

// A line's keyword need only begin with one of these; the first that fits counts.
constexpr file_keyword file_keywords[] = {
    {"OPTS", &wave_file_names::opts_file}, {"DEP", &wave_file_names::dep_file},
    {"CURR", &wave_file_names::curr_file}, {"SPEC2", &wave_file_names::spec2_file},
    {"SPEC", &wave_file_names::spec_file}, {"WAVE", &wave_file_names::wave_file},
    {"OBSE", &wave_file_names::obse_file}, {"SELHT", &wave_file_names::selht_file},
    {"NEST", &wave_file_names::nest_file}, {"BREAK", &wave_file_names::break_file},
    {"RADS", &wave_file_names::rads_file}, {"STRUC", &wave_file_names::struc_file},
    {"SUR", &wave_file_names::level_file}, {"ETA", &wave_file_names::level_file},
    {"MUD", &wave_file_names::mud_file},   {"FRIC", &wave_file_names::fric_file},
    {"FREF", &wave_file_names::fref_file}, {"BREF", &wave_file_names::bref_file},
    {"WIND", &wave_file_names::wind_file}, {"ZELB", &wave_file_names::zelb_file},
};

const file_keyword* keyword_of(std::string_view line) {
    const auto* entry = std::ranges::find_if(
        file_keywords, [&](const file_keyword& known) { return line.starts_with(known.keyword); });
    return entry == std::end(file_keywords) ? nullptr : entry;
}

// Columns first..last of a line, from 1, without the blanks around them.
std::string columns(std::string_view line, std::size_t first, std::size_t last) {
    if (line.size() < first) return "";
    line = line.substr(first - 1, last - first + 1);
    return trimmed(line.substr(std::min(line.find_first_not_of(" \t"), line.size())));
}

std::string without_folder(const std::string& name) { return name.substr(filepath(name).size()); }

bool read_placement(std::string_view line) {
    double x = 0.0, y = 0.0;
    float angle = 0.0f;
    if (read_free(columns(line, 11, 90), x, y, angle) != read_status::ok) return false;
    wave.wave_origin_x = x;
    wave.wave_origin_y = y;
    wave.wave_grid_angle = angle;
    wave.wave_grid_sin = std::sin(angle * radians_per_degree);
    wave.wave_grid_cos = std::cos(angle * radians_per_degree);
    return true;
}

// Without a name of its own the data file is named after the case: after the file of the last keyword.
void read_file_names(text_stream& in, wave_file_names& names) {
    bool zelb_named = false;
    for (std::string_view line; in.next_line(line);) {
        const file_keyword* entry = keyword_of(line);
        const std::string name = without_folder(columns(line, 7, 186));
        if (!entry || name.empty()) continue;
        names.*entry->name = name;
        zelb_named = zelb_named || entry->name == &wave_file_names::zelb_file;
        const std::size_t dot = name.find('.');
        if (!zelb_named) names.zelb_file = name.substr(0, dot == std::string::npos ? 0 : dot) + "_out.h5";
    }
}

// They lie beside the simulation file, whose first line has been read.
wave_file_names files_of_simulation(text_stream& in, std::string_view first_line) {
    wave_file_names names;
    const std::string word = columns(first_line, 1, 10);
    if (word.starts_with("QORBEL") || word.starts_with("TUNDA") || word.starts_with("KOR"))
        read_file_names(in, names);

    const std::string folder = filepath(in.name());
    for (const file_keyword& entry : file_keywords)
        names.*entry.name = folder + without_folder(names.*entry.name);
    return names;
}

void warn_of_lines_without_keyword(text_stream& in) {
    message_lines lines = {"Lines of the wave simulation file begin with no keyword, and are not read: "};
    in.rewind();
    std::string_view line;
    in.next_line(line);
    while (in.next_line(line))
        if (!keyword_of(line) && !is_comment(first_word(line))) lines.push_back("  " + quoted_line(in));
    if (lines.size() > 1) diag_print_warning(lines);
}

}  // namespace

std::string wave_sim_path() { return trimmed(steer.wave_dir) + steer.wave_sim_file; }

std::string wave_sim_name() {
    const std::string name = wave_sim_path();
    if (file_exists(name)) return name;
    wave_say("!ERROR - Simulation file \"" + name + "\" not found, use defaults.");
    return "none";
}

void wave_sim_read(const std::string& name) {
    static_cast<wave_file_names&>(wave) = {};
    if (name.starts_with("none")) return;
    text_stream in(name);
    std::string_view line;
    if (!in.next_line(line) || !read_placement(line)) {
        diag_print_warning("No origin and angle in columns 11 to 90: all files have their default names",
                           "  " + quoted_line(in));
        return;
    }
    static_cast<wave_file_names&>(wave) = files_of_simulation(in, line);
    warn_of_lines_without_keyword(in);
}

std::vector<std::string> wave_possible_inputs() {
    if (!wave_is_steered() || !file_exists(wave_sim_path())) return {};
    text_stream in(wave_sim_path());
    std::string_view first_line;
    in.next_line(first_line);
    const wave_file_names f = files_of_simulation(in, first_line);
    std::vector<std::string> inputs = {f.opts_file, f.dep_file,  f.spec_file, f.spec2_file, f.struc_file,
                                       f.mud_file,  f.fric_file, f.fref_file, f.bref_file,  f.wind_file};
    inputs.insert(inputs.end(), std::begin(local_files::all), std::end(local_files::all));
    return inputs;
}

}  // namespace kor
