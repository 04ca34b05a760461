// The grid's cards, the projection blocks of any card file, and the grid summary.
#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "grid/grid.h"

namespace kor {

namespace {

constexpr int block_lines = 10;

std::string read_file_name(text_stream& cards) {
    std::string name;
    card_read(cards, name);
    return input_file(name);
}

void read_grid_file(text_stream& cards) {
    const std::string file = read_file_name(cards), extension = lowercase(fileext(file));
    grid.grid_type = extension.starts_with("2dm") ? grid_mesh
                     : extension == "tel"         ? grid_telescoping
                                                  : grid_cartesian;
    // The datasets of a telescoping grid stay in the data file.
    (extension == "tel" ? grid.second_tel_file : grid.grid_file) = file;
}

void read_tel_file(text_stream& cards) {
    grid.tel_file = read_file_name(cards);
    // The set-up takes a missing file for "no telescoping grid" and would go on with another one.
    if (!file_exists(grid.tel_file)) diag_print_error("Could not find telescoping file: ", grid.tel_file);
}

const card_table& grid_table() {
    static const card_table table = {
        {{"GRID_MODIFICATION_NUMBER"}, [](text_stream& cards) { card_read(cards, grid.grid_mod_number); }},
        {{"GRID_FILE"}, read_grid_file},
        {{"TELESCOPING", "TELESCOPING_FILE"}, read_tel_file},
        {{"BATHYMETRY_DATASET"},
         [](text_stream& cards) {
             std::string file;  // always the grid file
             card_read(cards, file, grid.grid_depth_path);
         }},
        {{"GRID_CELL_TYPES"}, [](text_stream& cards) { card_read(cards, grid.grid_celltype_path); }},
        {{"GRID_ANGLE"},
         [](text_stream& cards) { grid.grid_angle = 360.0f - card_read_real(cards, "deg", "deg"); }},
        {{"GRID_ORIGIN_X"}, [](text_stream& cards) { grid.grid_x0 = card_read_real(cards, "m", "m"); }},
        {{"GRID_ORIGIN_Y"}, [](text_stream& cards) { grid.grid_y0 = card_read_real(cards, "m", "m"); }},
        {{"CELL_LATITUDES"},
         [](text_stream& cards) {
             card_read_dataset(cards, {"deg"}, run.mp_file, run.card_dir, grid.lat_file, grid.lat_path);
         }},
        {{"CELL_LONGITUDES"},
         [](text_stream& cards) {
             card_read_dataset(cards, {"deg"}, run.mp_file, run.card_dir, grid.lon_file, grid.lon_path);
         }},
        {{"AVERAGE_LATITUDE", "LATITUDE_AVERAGE"},
         [](text_stream& cards) { grid.grid_latitude = card_read_real(cards, "deg", "deg"); }},
        {{"AVERAGE_LONGITUDE"}, [](text_stream&) {}},  // no computation needs it
        {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"},
         [](text_stream& cards) { hproj_cards(cards, grid.grid_proj); }},
        {{"VERTICAL_PROJECTION_BEGIN", "VERT_PROJ_BEGIN"},
         [](text_stream& cards) { vproj_cards(cards, grid.grid_proj); }},
        switch_card({"CELL_TO_NODE_OUTPUT", "OUTPUT_CELL_TO_NODE"}, grid.cell_to_node_output),
        switch_card({"CELL_TO_CELL_OUTPUT", "OUTPUT_CELL_TO_CELL"}, grid.cell_to_cell_output),
        switch_card({"NODE_TO_CELL_OUTPUT", "OUTPUT_NODE_TO_CELL"}, grid.node_to_cell_output),
        switch_card({"GEOMETRY_OUTPUT", "OUTPUT_GEOMETRY", "GEO_CELLS_OUTPUT", "OUTPUT_GEO_CELLS"},
                    grid.geometry_output),
    };
    return table;
}

// The code of a name of which `width` characters count; -1 when the first n names hold none like it.
template <class Names>
int name_code(const Names& names, std::size_t n, const std::string& value, std::size_t width) {
    const std::string wanted = trimmed(value.substr(0, width));
    for (std::size_t code = 0; code < n && !wanted.empty(); ++code)
        if (wanted == std::string(names[code]).substr(0, width)) return int(code);
    return -1;
}

}  // namespace

bool grid_cards(text_stream& cards, const std::string& card) { return grid_table().read(cards, card); }

void hproj_cards(text_stream& cards, proj_record& proj) {
    // A name that is not known leaves the code as it was.
    const auto choice = [](const auto& names, std::size_t n, std::size_t width, int& code) {
        return [&names, n, width, &code](text_stream& cards) {
            std::string value;
            card_read(cards, value);
            if (const int found = name_code(names, n, value, width); found >= 0)
                code = found;
            else
                warn_unknown_choice(cards, value, names[code]);
        };
    };
    const card_table table = {
        {{"COORDINATE_DATUM", "HORIZONTAL_DATUM", "DATUM"},
         choice(hdatum_names, 3, 5, proj.horizontal_datum)},
        {{"COORDINATE_SYSTEM", "COORD_SYSTEM", "SYSTEM", "HORIZONTAL_COORDINATE_SYSTEM"},
         choice(hsystem_names, 23, 40, proj.coordinate_system)},
        {{"COORDINATE_ZONE", "ZONE"}, [&](text_stream& cards) { card_read(cards, proj.coordinate_zone); }},
        {{"COORDINATE_UNITS", "HORIZONTAL_UNITS", "UNITS"},
         choice(hunit_names, 5, 15, proj.horizontal_units)},
        {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"},
         [](text_stream&) {
             diag_print_error("Found a horizontal projection block within another ",
                              "  horizontal projection block");
         }},
    };
    read_card_block(cards, table, {"HORIZONTAL_PROJECTION_END", "HORIZ_PROJ_END"}, block_lines);
    if (proj.coordinate_system == system_state_plane && proj.coordinate_zone == 0)
        diag_print_error("Invalid horizontal projection specified",
                         "  Zone must be specified for State Plane Coordinate System");
}

void vproj_cards(text_stream& cards, proj_record& proj) {
    const auto choice = [](const auto& names, const char* what, int& code) {
        return [&names, what, &code](text_stream& cards) {
            std::string value;
            card_read(cards, value);
            const int found = name_code(names, names.size(), value, 6);
            if (found < 0)
                diag_print_error("Invalid Input Vertical Coordinate " + std::string(what) + ": ", value);
            code = found;
        };
    };
    const card_table table = {
        {{"DATUM", "VERTICAL_DATUM"}, choice(vdatum_names, "Datum", proj.vertical_datum)},
        {{"UNITS", "VERTICAL_UNITS"},
         [&, read_units = choice(vunit_names, "Units", proj.vertical_units)](text_stream& cards) {
             read_units(cards);
             if (vunit_names[proj.vertical_units] != std::string("METERS"))
                 diag_print_warning("Vertical units only label the results",
                                    "  All depths and levels count in metres", "  " + card_at_place(cards));
         }},
        value_card({"OFFSET", "VERTICAL_OFFSET"}, proj.vertical_offset, "m or ft"),
        {{"VERTICAL_PROJECTION_BEGIN", "VERT_PROJ_BEGIN"},
         [](text_stream&) {
             diag_print_error("Found a vertical projection block within another ",
                              "  vertical projection block");
         }},
    };
    read_card_block(cards, table, {"VERTICAL_PROJECTION_END", "VERT_PROJ_END"}, block_lines);
}

void grid_print() {
    message_lines lines;
    const auto line = [&](std::string_view label, int width, const std::string& value) {
        lines.push_back(left(label, width) + value);
    };
    const proj_record& proj = grid.grid_proj;
    const bool telescoping = grid.grid_type == grid_telescoping;
    const path_parts file = fileparts(grid_input_file());
    lines = {"", "Grid "};
    line("  Grid File:", 31, " " + file.name + "." + file.extension);
    if (grid.grid_type < grid_mesh) {
        line("  Depth Dataset:", 31, " " + grid.grid_depth_path);
        line("  Orientation:", 31, fixed(grid.grid_angle, 8, 3) + " deg");
        line("  x-Origin:", 31, fixed(grid.grid_x0, 13, 3) + " m");
        line("  y-Origin:", 31, fixed(grid.grid_y0, 13, 3) + " m");
    }
    line("  Average Latitude:", 31, fixed(grid.grid_latitude, 6, 2) + " deg");
    line("  Total cells:", 31, integer(grid.ncells_total, 7));
    line("  Active cells:", 31, integer(grid.ncells, 7));
    lines.push_back(telescoping ? "  Telescoping:                  ON"
                                : "  Telescoping:                  OFF");
    if (telescoping) {
        line("  Regular cells:", 30, integer(grid.nsimple_cells, 7));
        line("  Joint cells:", 30, integer(grid.njoint_cells, 7));
    }
    lines.push_back("  Horizontal Projection");
    line("    Coordinate System:", 32, hsystem_names[proj.coordinate_system]);
    if (proj.coordinate_system != system_local) {
        line("    Datum:", 32, hdatum_names[proj.horizontal_datum]);
        line("    Zone:", 32, integer(proj.coordinate_zone, 4));
    }
    line("    Units:", 32, hunit_names[proj.horizontal_units]);
    diag_print_report(lines);
}

}  // namespace kor
