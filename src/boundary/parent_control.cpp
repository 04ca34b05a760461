// What a parent simulation tells about itself in its own card file: the grid, where and when it lies, and the
// files of its solution.
#include "base/card_values.h"
#include "base/text.h"
#include "boundary/nesting.h"
#include "flow/flow_state.h"
#include "grid/grid.h"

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

// Blocks have grids, projections and dates of their own: those of the parent's boundaries and of its wind.
// One without an end is no block.
void pass_over_block(text_stream& cards) {
    const int start = cards.line_number();
    std::string_view line;
    for (int open = 1; open > 0 && cards.next_line(line);) {
        const std::string name = first_word(line);
        open += name.ends_with("_BEGIN") - name.ends_with("_END");
        if (open == 0) return;
    }
    while (cards.line_number() > start) cards.step_back();
}

}  // namespace

double nest_read_control(bnd_parent_rec& parent) {
    const std::string& file = parent.control_file;
    console_line("Reading parent KOR grid control file:");
    console_line(file);
    if (!file_exists(file)) diag_print_error("Could not find parent control file: ", file);
    const path_parts parts = fileparts(file);

    std::string label = "Simulation", telescoping_file = parts.folder + parts.name + ".tel";
    date_time start;
    parent.origin_x = parent.origin_y = parent.par_angle = 0.0f;
    parent.telescoping = false;
    // A name without a folder belongs beside the parent's card file.
    const auto read_file_name = [&](text_stream& cards) {
        std::string name;
        card_read(cards, name);
        return filepath(name).empty() ? parts.folder + name : name;
    };
    const auto solution_card = [&](std::vector<std::string_view> names, std::string& solution) -> card_entry {
        return {std::move(names), [&](text_stream& cards) {
                    // The cards may name files that the parent never writes.
                    if (const std::string name = read_file_name(cards); file_exists(name)) solution = name;
                }};
    };
    const card_table table = {
        {{"SIMULATION_LABEL"}, [&](text_stream& cards) { card_read(cards, label); }},
        {{"GRID_CELL_TYPES"}, [&](text_stream& cards) { card_read(cards, parent.celltypes_path); }},
        {{"GRID_FILE"}, [&](text_stream& cards) { parent.grid_file = read_file_name(cards); }},
        {{"TELESCOPING", "TELESCOPING_FILE"},
         [&](text_stream& cards) {
             telescoping_file = read_file_name(cards);
             parent.telescoping = true;
         }},
        {{"GRID_ANGLE", "GRID_ORIENTATION"},
         [&](text_stream& cards) { parent.par_angle = 360.0f - card_read_real(cards, "deg", "deg"); }},
        {{"GRID_ORIGIN_X"}, [&](text_stream& cards) { parent.origin_x = card_read_real(cards, "m", "m"); }},
        {{"GRID_ORIGIN_Y"}, [&](text_stream& cards) { parent.origin_y = card_read_real(cards, "m", "m"); }},
        {{"STARTING_DATE_TIME", "START_DATE_TIME"},
         [&](text_stream& cards) { start = card_read_date(cards); }},
        {{"STARTING_JDATE"},
         [&](text_stream& cards) {
             int day_of_year = 0;
             card_read_day_of_year(cards, start.year, day_of_year);
             julday2cal(start.year, day_of_year, start.month, start.day);
         }},
        {{"STARTING_JDATE_HOUR"},
         [&](text_stream& cards) {
             card_read(cards, start.hour);
             start.minute = start.second = 0;
         }},
        {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"},
         [&](text_stream& cards) { hproj_cards(cards, parent.par_proj); }},
        {{"VERTICAL_PROJECTION_BEGIN", "VERT_PROJ_BEGIN"},
         [&](text_stream& cards) { vproj_cards(cards, parent.par_proj); }},
        solution_card({"GLOBAL_WATER_LEVEL_OUTPUT", "WSE_OUT_FILE"}, parent.wse_sol_file),
        solution_card({"GLOBAL_VELOCITY_OUTPUT", "VEL_OUT_FILE"}, parent.vel_sol_file),
    };
    constexpr int most_cards = 1000;
    text_stream cards(file);
    const input_place place([&] { return cards.place(); });
    std::string_view line;
    for (int n = 0; n < most_cards && cards.next_line(line); ++n)
        if (const std::string name = first_word(line); !table.read(cards, name) && name.ends_with("_BEGIN"))
            pass_over_block(cards);
    // As in the parent's own run, a telescoping grid goes before another one, and needs no card when it is
    // named after the card file.
    if (parent.telescoping || file_exists(telescoping_file)) {
        parent.telescoping = true;
        parent.grid_file = telescoping_file;
    }
    check_projection(parent.par_proj);

    const auto complete = [&](std::string& solution, std::string& path, const char* ending,
                              const char* dataset, const char* what) {
        if (path.empty()) path = trimmed(label) + dataset;
        if (!solution.empty()) return;
        const std::string base = parts.folder + parts.name;
        solution = base + (file_exists(base + ending) ? ending : "_sol.h5");
        if (!file_exists(solution))
            diag_print_error("Could not find parent " + std::string(what) + " solution file: ", solution);
    };
    complete(parent.wse_sol_file, parent.wse_sol_path, "_wse.h5", "/Water_Elevation", "wse");
    if (parent.need_vel)
        complete(parent.vel_sol_file, parent.vel_sol_path, "_vel.h5", "/Current_Velocity", "velocity");
    return start.month > 0 ? cal2realday(start) : -999.0;
}

}  // namespace kor
