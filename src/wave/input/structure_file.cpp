// The structure file of the wave model: cells that are land, breakwaters or beaches with run-up, and what
// each kind does to the depth of its cell.

#include "base/card_values.h"
#include "base/files.h"
#include "state/wave_state.h"
#include "wave/input/reading.h"
#include "wave/input/wave_input.h"
#include "wave/local_files.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

constexpr std::size_t most_structures = 4000;  // in each of the three lists
constexpr std::size_t most_runup_cells = 80000;
constexpr float not_given = -1000.0f;
constexpr float thinnest_barrier = 0.05f;  // m

bool is_mound(int type) { return type == struc_mound || type == struc_mound_5; }

bool has_value(const wave_structure& entry) { return entry.given >= -999.0f; }

// Shapes the cell's depth for the present water level and enters the structure in its list, which is
// returned.
const std::vector<wave_structure>& place(wave_structure entry) {
    float& depth = wave.depth_in(entry.cell.i, entry.cell.j);
    const float level = wave.level_base(entry.cell.i, entry.cell.j);
    std::vector<wave_structure>* list = &wave.barrier_cells;
    entry.value = entry.given;
    if (entry.type <= struc_feature) {
        if (!has_value(entry)) entry.value = -10.0f;
        depth = entry.value + level;
        list = &wave.feature_cells;
    } else if (entry.type == struc_runup) {
        entry.value = entry.given >= 0.0f ? entry.given - level : -depth;
        depth = -entry.value;
        list = &wave.runup_cells;
    } else if (is_mound(entry.type)) {
        if (!has_value(entry)) entry.value = level - depth;
        depth = level - entry.value;
        list = &wave.mound_cells;
    } else if (entry.type >= struc_porous) {
        if (entry.value + level + wave.water_level < thinnest_barrier) return *list;  // it stands dry
        entry.depth_before = depth;
        depth = std::max(entry.value + level, depth);
    }
    // The flow may stand dry on a crest or reef that has a depth of its own here. Land without one is above
    // any level.
    if (entry.type <= struc_feature || entry.type >= struc_porous)
        wave.dry_base(entry.cell.i, entry.cell.j) = entry.type <= struc_feature && !has_value(entry);
    list->push_back(entry);
    return *list;
}

std::size_t add(const wave_structure& entry) {
    wave.structures.push_back(entry);
    return place(entry).size();
}

// Type and value may be missing.
free_reader read_entry(std::string_view line, wave_structure& entry) {
    entry = {.cell = {}, .type = 0, .given = not_given};
    free_reader reader(line.substr(0, std::min(line.find_first_of("!#"), std::size_t(180))));
    reader.read(entry.cell.i, entry.cell.j, entry.type, entry.given);
    return reader;
}

// Hands over each line whose cell lies on the grid.
template <class Take>
void for_each_line(text_stream& in, Take take) {
    in.rewind();
    int count = 0;
    read_free(in, count);
    std::string_view line;
    for (int n = 0; n < count && in.next_line(line); ++n) {
        wave_structure entry;
        read_entry(line, entry);
        const auto [i, j] = entry.cell;
        if (i >= 1 && i <= wave.ni && j >= 1 && j <= wave.nj) take(entry);
    }
}

// An empty file stands for no structures.
void warn_of_unread_cells(text_stream& in) {
    in.rewind();
    int count = 0;
    if (read_free(in, count) == read_status::bad_value)
        return diag_print_warning("Could not read the number of structure cells: there are none",
                                  "  " + quoted_line(in));
    std::string_view line;
    for (int n = 0; n < count; ++n) {
        if (!in.next_line(line))
            return diag_print_warning("The structure file ends before its last cell: ", "  " + in.name(),
                                      "  Cells: " + free_form(n) + " of " + free_form(count));
        wave_structure entry;
        const free_reader reader = read_entry(line, entry);
        if (reader.status() == read_status::bad_value)
            return diag_print_warning("A line of the structure file is no column, row, type and value: ",
                                      "  " + quoted_line(in));
        if (warn_of_decimal_comma(in, reader.rest_of_line())) return;
    }
}

// On land another level may set a breakwater afloat.
bool can_stand(const wave_structure& entry) {
    const float depth = wave.depth_in(entry.cell.i, entry.cell.j) + wave.water_level;
    if (entry.type == struc_floating)
        return entry.given >= thinnest_barrier && (entry.given <= depth || depth <= 0.0f);
    return entry.type < struc_porous || has_value(entry);
}

const std::string rule(51, '*');
const std::string static_size = "This version of KOR-Wave is statically dimensioned.";
const std::string runup_limit = "It has a limit of total wave run-up cells  = 80000.";

// Every cell from just below the water line to 3 m above it.
void find_runup_cells() {
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i) {
            const float depth = wave.depth_in(i, j) + wave.water_level;
            if (depth <= -3.0f || depth >= 0.05f) continue;
            if (add({.cell = {i, j}, .type = struc_runup, .given = not_given}) < most_runup_cells - 1)
                continue;
            wave_say_lines({" ", rule, "************ WARNING  WARNING  WARNING ************", rule,
                            static_size, runup_limit, "The total wave runup cells found is over the limit.",
                            "This Run-up setting covers only partial model area.",
                            "Suggest switch to non-automatic mode, use *.struct.", rule, " "});
            return;
        }
}

// On a lake far from the datum a steered run looks in the wrong place.
void warn_of_no_runup() {
    message_lines lines = {"No run-up is computed, for irunu found no cell at the water's edge: ",
                           "  It takes those from 0.05 m below the water to 3 m above it"};
    if (wave_is_steered()) lines.push_back("  The flow's water level is not known yet, and counts as 0");
    lines.push_back("  List the run-up cells in the structure file, with irunu 0");
    diag_print_warning(lines);
}

void read_runup_cells(text_stream& in) {
    for_each_line(in, [&](const wave_structure& entry) {
        if (entry.type != struc_runup || add(entry) <= most_runup_cells) return;
        wave_say_lines({" ", rule, static_size, runup_limit,
                        "The input total wave run-up cells is over the limit",
                        "Please revise the data in *.struct file and re-run.", rule});
        stop_at_line(in, "Too many run-up cells");
    });
}

void report(long long count, const message_lines& text, const std::string& label,
            const std::string& gap_on_console = "") {
    if (count == 0) return;
    wave_report(" ");
    wave_report_lines(text);
    wave_say(label + gap_on_console, count);
    wave_log(label, count);
}

void report_structures() {
    const auto barriers = [](int type) {
        return std::ranges::count(wave.barrier_cells, type, &wave_structure::type);
    };
    const std::string need = "    (need without-breakwater", depth = "     depth & > 0.05 m)";
    report(
        std::ssize(wave.feature_cells),
        {"*** Land/reef/trench feature ***", "   (need feature depth info,", "    can be negative for land)"},
        "Total Struc 1 Cell(s)=");
    report(std::ssize(wave.runup_cells),
           {"*** Wave run-up calculation ***", "    (input max beach height,", "     or top structure elev.,",
            "     no effect if elev < 0 m)"},
           "Total Struc 2 Cell(s)=", "  ");
    report(barriers(struc_floating),
           {"*** Floating Breakwater ***", "    (need average draft", "     < depth & > 0.05 m)"},
           "Total Struc 3 Cell(s)=");
    report(barriers(struc_porous), {"*** Flexible Porous Breakwater ***", need, depth},
           "Total Struc 6 Cell(s)=");
    report(barriers(struc_permeable), {"*** Normal Permeable Breakwater ***", need, depth},
           "Total Struc 7 Cell(s)=");
    report(std::ssize(wave.mound_cells),
           {"*** Bottom-mound Breakwater ***", "    (input crest elevation,", "     can be submerged < 0 m)"},
           "Total Struc 4/5 Cell(s)=");
    if (!wave.mound_cells.empty()) wave_log(" ");
}

}  // namespace

// "struct.dat" in the working directory goes before the named file, unless it is empty.
text_stream wave_open_structures() {
    const bool found = find_named_file(&wave_file_names::struc_file, "structure");
    text_stream named = found ? text_stream(wave.struc_file) : text_stream();
    if (!file_exists(local_files::structures)) return named;
    text_stream local(local_files::structures);
    if (local.at_end() && !named.at_end()) return named;
    wave_report_lines({" *** struct.dat FILE FOUND ***", "     Read struct.dat file", " "});
    return local;
}

void wave_read_structures(text_stream& in) {
    warn_of_unread_cells(in);
    const bool has_shore = std::ranges::min(wave.depth_in) + wave.water_level < -0.01f;
    for_each_line(in, [&](const wave_structure& entry) {
        if (entry.type != struc_runup && can_stand(entry) && add(entry) > most_structures)
            stop_at_line(in, "More than 4000 structure cells of one kind");
    });
    warn_of_surplus(in);
    if (wave.irunup >= runup_cells_found && has_shore) {
        find_runup_cells();
        wave_say("*** Automatic Runup trigger ***");
    } else if (in.line_number() > 1) {
        read_runup_cells(in);
    }
    report_structures();
    if (wave.irunup >= runup_cells_found && wave.runup_cells.empty()) warn_of_no_runup();
    if (!wave.runup_cells.empty()) wave.irs = stresses_and_setup;
}

void wave_place_structures() {
    for (auto* list : {&wave.feature_cells, &wave.runup_cells, &wave.barrier_cells, &wave.mound_cells})
        list->clear();
    for (const wave_structure& entry : wave.structures) place(entry);
}

}  // namespace kor
