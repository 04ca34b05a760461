// What a parent simulation tells about itself in its own card file: the grid, where and when it lies, and the
// files of its solution.
#include "base/card_values.h"
#include "base/files.h"
#include "base/text.h"
#include "boundary/nesting/nesting.h"
#include "grid/grid.h"
#include "state/flow_state.h"

namespace kor {

namespace {

bool is_local(const proj_record& proj) {
    return proj.horizontal_datum == datum_local || proj.coordinate_system == system_local;
}

void check_projection(const proj_record& parent) {
    if (is_local(grid.grid_proj)) {
        if (parent.horizontal_datum != datum_local || parent.coordinate_system != system_local)
            diag_print_error("If the child KOR-Flow simulation has a local projection",
                             "  then the Parent KOR-Flow Simulatation must also have a local projection",
                             "  either in the parent or child KOR-Flow card files.");
    } else if (is_local(parent)) {
        diag_print_error("If the child KOR-Flow simulation does not have a local projection",
                         "  then the parent KOR-Flow simulation must also have a non-local projection.");
    }
}

// The next line, up to END_PARAMETERS: behind it stands free text.
bool next_card(text_stream& cards, std::string& name) {
    std::string_view line;
    if (!cards.next_line(line)) return false;
    name = first_word(line);
    return name != "END_PARAMETERS";
}

// Blocks have grids, projections and dates of their own: those of the parent's boundaries and of its wind.
// One without an end is no block.
void pass_over_block(text_stream& cards) {
    const int start = cards.line_number();
    std::string name;
    for (int open = 1; open > 0 && next_card(cards, name);) {
        if (is_comment(name)) continue;
        open += name.ends_with("_BEGIN") - name.ends_with("_END");
        if (open == 0) return;
    }
    while (cards.line_number() > start) cards.step_back();
}

// What the cards say beyond the members of the parent's record.
struct control_values {
    std::string label = "Simulation";
    std::string telescoping_file;
    date_time start;
};

// The parent ran in its own folder, where this run may have files of the same names.
std::string read_file_name(text_stream& cards, const bnd_parent_rec& parent) {
    std::string name;
    card_read(cards, name);
    const std::string folder = filepath(parent.control_file);
    const std::string own = system_path(folder) / system_path(name);
    return file_exists(own) ? own : found_file(name, folder);
}

// These cards may name files that the parent never writes.
card_entry solution_card(const bnd_parent_rec& parent, std::vector<std::string_view> names,
                         std::string& solution) {
    return {std::move(names), [&](text_stream& cards) {
                if (const std::string name = read_file_name(cards, parent); file_exists(name))
                    solution = name;
            }};
}

card_table control_cards(bnd_parent_rec& parent, control_values& given) {
    return {
        {{"SIMULATION_LABEL"}, [&](text_stream& cards) { card_read_label(cards, given.label); }},
        {{"GRID_CELL_TYPES"}, [&](text_stream& cards) { card_read(cards, parent.celltypes_path); }},
        {{"BATHYMETRY_DATASET"},
         [&](text_stream& cards) {
             std::string file;  // always the grid file
             card_read(cards, file, parent.depth_path);
         }},
        {{"GRID_FILE"}, [&](text_stream& cards) { parent.grid_file = read_file_name(cards, parent); }},
        {{"TELESCOPING", "TELESCOPING_FILE"},
         [&](text_stream& cards) {
             given.telescoping_file = read_file_name(cards, parent);
             parent.telescoping = true;
         }},
        {{"GRID_ANGLE", "GRID_ORIENTATION"},
         [&](text_stream& cards) { parent.par_angle = 360.0f - card_read_real(cards, "deg", "deg"); }},
        {{"GRID_ORIGIN_X"}, [&](text_stream& cards) { parent.origin_x = card_read_real(cards, "m", "m"); }},
        {{"GRID_ORIGIN_Y"}, [&](text_stream& cards) { parent.origin_y = card_read_real(cards, "m", "m"); }},
        {{"STARTING_DATE_TIME", "START_DATE_TIME"},
         [&](text_stream& cards) { given.start = card_read_date(cards); }},
        {{"STARTING_JDATE"},
         [&](text_stream& cards) {
             int day_of_year = 0;
             card_read_day_of_year(cards, given.start.year, day_of_year);
             julday2cal(given.start.year, day_of_year, given.start.month, given.start.day);
         }},
        {{"STARTING_JDATE_HOUR"},
         [&](text_stream& cards) {
             card_read(cards, counted_in{"hours"}, given.start.hour);
             given.start.minute = given.start.second = 0;
         }},
        {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"},
         [&](text_stream& cards) { hproj_cards(cards, parent.par_proj); }},
        {{"VERTICAL_PROJECTION_BEGIN", "VERT_PROJ_BEGIN"},
         [&](text_stream& cards) { vproj_cards(cards, parent.par_proj); }},
        solution_card(parent, {"GLOBAL_WATER_LEVEL_OUTPUT", "WSE_OUT_FILE"}, parent.wse_sol_file),
        solution_card(parent, {"GLOBAL_VELOCITY_OUTPUT", "VEL_OUT_FILE"}, parent.vel_sol_file),
    };
}

void read_control_cards(bnd_parent_rec& parent, control_values& given) {
    constexpr int most_cards = 1000;
    const card_table table = control_cards(parent, given);
    text_stream cards(parent.control_file);
    const input_place place([&] { return cards.place(); });
    std::string name;
    for (int n = 0; n < most_cards && next_card(cards, name); ++n)
        if (!is_comment(name) && !table.read(cards, name) && name.ends_with("_BEGIN")) pass_over_block(cards);
}

// The file of a group of datasets: its own, or the one that all groups share.
std::string default_solution(const std::string& base, const char* own_ending, const std::string& what) {
    const std::string file = base + (file_exists(base + own_ending) ? own_ending : "_sol.h5");
    if (!file_exists(file)) diag_print_error("Could not find parent " + what + " solution file: ", file);
    return file;
}

void complete_solution_names(bnd_parent_rec& parent, const std::string& base, const std::string& label) {
    if (parent.wse_sol_file.empty()) parent.wse_sol_file = default_solution(base, "_wse.h5", "wse");
    if (parent.wse_sol_path.empty()) parent.wse_sol_path = label + "/Water_Elevation";
    if (!parent.need_vel) return;
    if (parent.vel_sol_file.empty()) parent.vel_sol_file = default_solution(base, "_vel.h5", "velocity");
    if (parent.vel_sol_path.empty()) parent.vel_sol_path = label + "/Current_Velocity";
}

}  // namespace

std::optional<double> nest_read_control(bnd_parent_rec& parent) {
    const std::string& file = parent.control_file;
    console_line("Reading parent KOR grid control file:");
    console_line(file);
    if (!file_exists(file)) diag_print_error("Could not find parent control file: ", file);
    const path_parts parts = fileparts(file);
    const std::string base = parts.folder + parts.name;

    control_values given;
    given.telescoping_file = base + ".tel";
    parent.origin_x = parent.origin_y = parent.par_angle = 0.0f;
    parent.telescoping = false;
    read_control_cards(parent, given);
    // As in the parent's own run, a telescoping grid goes before that on GRID_FILE, and needs no card when it
    // is named after the card file.
    if (parent.telescoping || file_exists(given.telescoping_file)) parent.grid_file = given.telescoping_file;
    parent.telescoping = parent.telescoping || lowercase(fileext(parent.grid_file)) == "tel";
    check_projection(parent.par_proj);
    complete_solution_names(parent, base, trimmed(given.label));
    if (given.start.month == 0) return std::nullopt;
    return cal2realday(given.start);
}

}  // namespace kor
