// The sub-blocks of a boundary block: discharge, water level, velocity, parent simulation and tidal database.
#include <algorithm>
#include <cmath>
#include <limits>

#include "base/angles.h"
#include "base/card_choices.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "boundary/setup/boundary_block.h"
#include "geo/units.h"
#include "grid/grid.h"

namespace kor {

namespace {

using card_names = std::vector<std::string_view>;

card_entry limited_card(card_names names, int& value, int lowest, int highest) {
    return {std::move(names), [=, &value](text_stream& cards) {
                card_read(cards, value);
                value = std::clamp(value, lowest, highest);
            }};
}

// The initialisation warns when the grid's angle comes after the first card that needs it.
void note_grid_angle() {
    if (!bnd.card_angle) bnd.card_angle = grid.grid_angle;
}

// Gives the rest of the line.
std::string read_series_card(text_stream& cards, bnd_curve& series) {
    return card_read_dataset(cards, run.mp_file, run.card_dir, series.data_file, series.data_path);
}

void read_series_card(text_stream& cards, bnd_curve& series, counted_in card) {
    warn_of_ignored_unit(cards, read_series_card(cards, series), card);
}

card_entry output_file_card(card_names names, std::string& file, bool& on) {
    return {std::move(names), [&](text_stream& cards) {
                card_read(cards, file);
                on = true;
            }};
}

// Smoothing along the string.
card_entry smoothing_passes_card(int& passes) {
    return value_card({"SPACE_SMOOTH_ITER", "SPACE_SMOOTH_ITERATIONS", "SPACIAL_SMOOTHING_ITERATIONS",
                       "SMOOTHING_ITERATIONS", "SMOOTH_ITERATIONS", "SMOOTHING_ITER"},
                      passes);
}
card_entry smoothing_width_card(int& width) {
    return {{"SPACE_SMOOTH_WIDTH", "SPACAIAL_SMOOTHING_WIDTH", "SMOOTHING_WIDTH", "SMOOTH_WIDTH"},
            [&width](text_stream& cards) {
                card_read(cards, width);
                width = std::min(width, std::numeric_limits<int>::max() - 1);  // an even one follows
                width += width % 2 != 0;
            }};
}

card_entry projection_card(proj_record& proj, bool& given) {
    return {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"}, [&](text_stream& cards) {
                hproj_cards(cards, proj);
                given = true;
            }};
}

constexpr card_choice flux_units[] = {
    {"m^3/s/cell", m3_per_s_per_cell, ""},
    {"m^3/sec/cell", m3_per_s_per_cell, ""},
    {"CUBIC_METERS_PER_SECOND_PER_CELL", m3_per_s_per_cell, ""},
    {"m^3/s", m3_per_s, ""},
    {"m^3/s/boundary", m3_per_s, ""},
    {"m^3/sec", m3_per_s, ""},
    {"m^3/sec/boundary", m3_per_s, ""},
    {"CUBIC_METERS_PER_SECOND_PER_BOUNDARY", m3_per_s, ""},
    {"ft^3/s", ft3_per_s, ""},
    {"ft^3/sec", ft3_per_s, ""},
    {"ft^3/s/boundary", ft3_per_s, ""},
    {"ft^3/sec/boundary", ft3_per_s, ""},
    {"CUBIC_FEET_PER_SECOND_PER_BOUNDARY", ft3_per_s, ""},
    {"ft^3/s/cell", ft3_per_s_per_cell, ""},
    {"ft^3/sec/cell", ft3_per_s_per_cell, ""},
    {"CUBIC_FEET_PER_SECOND_PER_CELL", ft3_per_s_per_cell, ""},
};

// A unit word is optional; a comment behind the value is none.
void take_flux_unit(const std::string& word, int& units) {
    if (is_comment(word)) return;
    const card_choice* unit = find_choice(flux_units, word);
    if (unit == nullptr)
        diag_print_error("Unrecognized Flux Units", "  " + word, " Optional units are:", "  m^3/s",
                         "  ft^3/s", "  CUBIC_METERS_PER_SECOND_PER_CELL",
                         "  CUBIC_METERS_PER_SECOND_PER_BOUNDARY", "  CUBIC_FEET_PER_SECOND_PER_BOUNDARY");
    units = unit->code;
}

void take_discharge(const text_stream& cards, bnd_flux_rec& flux) {
    std::string name, unit;
    float value = std::numeric_limits<float>::quiet_NaN();
    free_reader fields(cards.line(cards.line_number()));
    fields.read(name, value, unit);
    if (fields.status() == read_status::bad_value) card_error(cards);
    refuse_cut_word(cards, fields, unit);
    if (std::isnan(value))
        diag_print_warning("Missing Card Value: the discharge stays " + free_form(flux.q_const),
                           "  " + card_at_place(cards));
    else
        flux.q_const = value;
    take_flux_unit(unit, flux.units);
    flux.flux_kind = flux_constant;
}

// The unit of a series stands on a card of its own. Some write it behind the file, where nothing reads it.
void check_unit_behind_series(const std::string& word, const std::string& card, int units_in_force) {
    const card_choice* choice = find_choice(flux_units, word);
    const unit_code unit = unitconv_parse(word);  // other spellings, such as cms
    const std::string_view in_force = units_in_force == m3_per_s    ? "m^3/s"
                                      : units_in_force == ft3_per_s ? "ft^3/s"
                                                                    : "";
    const bool agrees =
        choice ? choice->code == units_in_force : unit.kind == 0 || unit == unitconv_parse(in_force);
    if (!agrees)
        diag_print_warning("The unit behind a series is not read: " + word, "  " + card,
                           "  Give it on the card FLUX_UNITS; without it values count m^3/s for each cell");
}

}  // namespace

void read_sub_block(text_stream& cards, const card_table& table, std::vector<std::string_view> end_names,
                    int max_lines) {
    const std::string end_card(end_names.front());
    const std::string_view end_of_boundary = "BOUNDARY_END";
    end_names.push_back(end_of_boundary);
    if (read_card_block(cards, table, end_names, max_lines)) {
        if (first_word(cards.line(cards.line_number())) != end_of_boundary) return;
        diag_print_warning("Missing " + end_card + " before " + std::string(end_of_boundary),
                           "  " + cards.place());
        cards.step_back();
        return;
    }
    const std::string next = next_card(cards);
    if (!next.empty() && std::find(end_names.begin(), end_names.end(), next) == end_names.end())
        diag_print_warning(
            "Only the first " + std::to_string(max_lines) + " lines of a boundary's sub-block are read",
            "  " + cards.place());
}

float turn_direction(float degrees) {
    const float turned = 90.0f - grid.grid_angle - degrees;
    if (turned < 0.0f) return turned + 360.0f;
    return turned > 360.0f ? turned - 360.0f : turned;
}

float card_direction(text_stream& cards) {
    float degrees = 0.0f;
    card_read(cards, counted_in{"deg"}, degrees);
    note_grid_angle();
    return turn_direction(degrees);
}

void flux_block(text_stream& cards, boundary_block& block) {
    bnd_flux_rec& flux = block.flux;
    bool has_data = false;
    std::string unit_behind_series, series_card;
    const card_table table = {
        {{"FLUX_CONSTANT", "FLUX_VALUE", "VALUE"},
         [&](text_stream& cards) {
             take_discharge(cards, flux);
             has_data = true;
         }},
        {{"FLUX_CURVE", "FLUX_DATA", "FLUX_TIMESERIES", "CURVE"},
         [&](text_stream& cards) {
             unit_behind_series = lone_word(read_series_card(cards, flux));
             series_card = card_at_place(cards);
             flux.flux_kind = flux_series;
             has_data = true;
         }},
        {{"FLUX_UNITS", "UNITS"},
         [&](text_stream& cards) {
             std::string name, unit;
             free_reader fields(cards.line(cards.line_number()));
             fields.read(name, unit);
             refuse_cut_word(cards, fields, unit);
             take_flux_unit(unit, flux.units);
         }},
        {{"INFLOW_DIRECTION", "INFLOW_ANGLE", "ANGLE", "DIRECTION", "POSITIVE_FLOW_DIRECTION"},
         [&](text_stream& cards) { flux.inflow_dir = card_direction(cards); }},
        {{"CONVEYANCE_COEFFICIENT", "CONVEYANCE_COEF", "CONVEYANCE"},
         [&](text_stream& cards) {
             card_read(cards, flux.conveyance);
             flux.conveyance = std::clamp(flux.conveyance, 0.5f, 1.0f);
         }},
        limited_card({"TEMPORAL_INTERPOLATION_ORDER", "ORDER", "ORDER_INTERP"}, flux.torder, 1, 3),
        limited_card({"TIME_SMOOTH_ITER"}, flux.tsmooth_iter, 0, 3),
        limited_card({"TIME_SMOOTH_WIDTH"}, flux.tsmooth_width, 0, 9),
    };
    read_sub_block(cards, table, {"FLUX_BOUNDARY_END", "FLUX_END"}, 10);
    if (!has_data) diag_print_error("Input flux data must be specified for flux block");
    if (flux.flux_kind == flux_series) check_unit_behind_series(unit_behind_series, series_card, flux.units);
    block.btype = bnd_kind_flux;
}

void wse_block(text_stream& cards, boundary_block& block) {
    auto& level = block.level;
    block.btype = 0;
    const auto is_kind = [&](int kind) {
        block.btype = kind;
        block.tide.tidal = false;
    };
    const card_table table = {
        {{"WSE_CONSTANT", "WSE_VALUE", "VALUE"},
         [&](text_stream& cards) {
             level.wse_const = card_read_real(cards, "m", "m");
             if (!level.data_file.empty())
                 diag_print_warning("A constant level does not replace the series of its boundary",
                                    "  " + card_at_place(cards));
             level.torder = 0;
             is_kind(bnd_kind_wse);
         }},
        {{"WSE_CURVE", "CURVE"},
         [&](text_stream& cards) {
             read_series_card(cards, level, {"m"});
             is_kind(bnd_kind_wse);
         }},
        {{"WSE_DATA", "WSE_DATASET", "DATASET", "DATA", "CURVES"},
         [&](text_stream& cards) {
             read_series_card(cards, level, {"m"});
             is_kind(bnd_kind_mwse);
         }},
        {{"WSE_NEST", "WSE_PARENT", "SIMULATION", "SOLUTION", "WSE_SOLUTION"},
         [&](text_stream&) { is_kind(bnd_kind_nest_wse); }},
        {{"WSE_CONSTITUENTS"},
         [&](text_stream& cards) {
             std::string word;
             card_read(cards, word);
             if (word == "TIDAL_CONSTITUENTS" || word == "TIDAL") {
                 block.btype = bnd_kind_tidal;
                 block.tide.tidal = true;
             } else if (word == "HARMONIC_CONSTITUENTS" || word == "HARMONIC") {
                 is_kind(bnd_kind_tidal);
             } else if (word == "TIDAL_DATABASE") {
                 block.btype = bnd_kind_tdb_wse;
             } else {
                 diag_print_error("Invalid value for card WSE_CONSTITUENTS",
                                  "  Valid options are:", "    TIDAL_CONSTITUENTS",
                                  "    HARMONIC_CONSTITUENTS", "    TIDAL_DATABASE");
             }
         }},
        switch_card({"WSE_OUTPUT", "OUT", "OUTPUT"}, level.wse_out),
        output_file_card({"WSE_OUTPUT_FILE", "OUTPUT_FILE"}, level.out_file, level.wse_out),
        limited_card({"TIME_INTERP_ORDER"}, level.torder, 1, 3),
        limited_card({"TIME_SMOOTH_ITER"}, level.tsmooth_iter, 0, 10),
        limited_card({"TIME_SMOOTH_WIDTH"}, level.tsmooth_width, 0, 9),
        smoothing_passes_card(level.ssmooth_iter),
        smoothing_width_card(level.ssmooth_width),
        quantity_card({"WSE_OFFSET", "OFFSET_WSE", "OFFSET"}, level.offset, "m"),
        switch_card(
            {"WSE_ADJUSTMENT", "ADJUSTMENT", "WIND_WAVE_CORRECTION", "WIND_WAVE_ADJUSTMENT", "CORRECTION"},
            level.fcorr),
        {{"WSE_GRADIENTS"},
         [&](text_stream& cards) {
             if (block.btype == bnd_kind_mwse)
                 diag_print_error("Cannot specify wse gradients for ", "   nested boundary conditions");
             float gx = 0.0f, gy = 0.0f;
             card_read(cards, gx, gy);
             note_grid_angle();
             const float angle = grid.grid_angle * radians_per_degree;
             level.grad_x = gx * std::cos(angle) + gy * std::sin(angle);
             level.grad_y = gy * std::cos(angle) - gx * std::sin(angle);
         }},
    };
    read_sub_block(cards, table, {"WSE_BOUNDARY_END", "WSE_END", "WSE_FORCING_END"}, 20);
}

void vel_block(text_stream& cards, boundary_block& block) {
    auto& vel = block.vel;
    block.btype = 0;
    const card_table table = {
        {{"VEL_DATA", "VEL_DATASET", "DATASET", "DATA", "CURVES"},
         [&](text_stream& cards) {
             read_series_card(cards, vel, {"m/s"});
             block.btype = bnd_kind_mwsevel;
         }},
        {{"VEL_NEST", "VEL_PARENT", "SIMULATION", "SOLUTION", "VEL_SOLUTION"},
         [&](text_stream&) { block.btype = bnd_kind_nest_wsevel; }},
        {{"VEL_CONSTITUENTS"},
         [&](text_stream& cards) {
             std::string word;
             card_read(cards, word);
             if (word != "TIDAL_DATABASE")
                 diag_print_error("Invalid value for card VEL_CONSTITUENTS",
                                  "  Only valid options is:", "    TIDAL_DATABASE");
             block.btype = bnd_kind_tdb_wse;
         }},
        switch_card({"VEL_OUTPUT", "OUT", "OUTPUT"}, vel.vel_out),
        output_file_card({"VEL_OUTPUT_FILE", "OUTPUT_FILE"}, vel.out_file, vel.vel_out),
        limited_card({"TEMPORAL_INTERPOLATION_ORDER", "ORDER", "ORDER_INTERP"}, vel.torder, 1, 3),
        limited_card({"TIME_SMOOTH_ITER"}, vel.tsmooth_iter, 0, 10),
        limited_card({"TIME_SMOOTH_WIDTH"}, vel.tsmooth_width, 0, 9),
        smoothing_passes_card(vel.ssmooth_iter),
        smoothing_width_card(vel.ssmooth_width),
    };
    read_sub_block(cards, table, {"VEL_BOUNDARY_END", "VEL_END", "VEL_FORCING_END"}, 10);
}

void parent_block(text_stream& cards, boundary_block& block) {
    if (block.btype != 0 && block.btype != bnd_kind_nest_wse && block.btype != bnd_kind_nest_wsevel)
        diag_print_error("Found conflicing boundary specifications",
                         "  Parent block specification conflicts with the boundary type");
    bnd_parent_rec& parent = block.parent;
    std::string parameters_file, folder = run.card_dir;
    const auto file_card = [](card_names names, std::string& file) -> card_entry {
        return {std::move(names), [&file](text_stream& cards) {
                    card_read(cards, file);
                    file = input_file(file);
                }};
    };
    const auto solution_card = [&](card_names names, std::string& file, std::string& path) -> card_entry {
        return {std::move(names),
                [&](text_stream& cards) { card_read_dataset(cards, parameters_file, folder, file, path); }};
    };
    const card_table table = {
        {{"CONTROL_FILE", "PARENT_CONTROL_FILE", "PARENT_CTL_FILE", "CTL_FILE"},
         [&](text_stream& cards) {
             card_read(cards, parent.control_file);
             parent.control_file = input_file(parent.control_file);
             folder = filepath(parent.control_file);
         }},
        file_card({"GRID_FILE", "PARENT_GRID_FILE"}, parent.grid_file),
        file_card({"PARAMS_FILE", "PARAMETERS_FILE", "PARENT_PARAMETERS_FILE"}, parameters_file),
        {{"SOL_FILE", "SOLUTION_FILE"},
         [&](text_stream& cards) {
             card_read(cards, parent.wse_sol_file);
             parent.vel_sol_file = parent.wse_sol_file = input_file(parent.wse_sol_file);
         }},
        file_card({"WSE_FILE", "PARENT_WSE_FILE", "WSE_OUT_FILE", "WSE_SOL_FILE"}, parent.wse_sol_file),
        file_card({"VEL_FILE", "PARENT_VEL_FILE", "VEL_OUT_FILE", "VEL_SOL_FILE"}, parent.vel_sol_file),
        solution_card({"WSE_SOLUTION", "WSE_DATASET"}, parent.wse_sol_file, parent.wse_sol_path),
        solution_card({"VEL_SOLUTION", "VEL_DATASET"}, parent.vel_sol_file, parent.vel_sol_path),
        // Of the parent's start and its distance from the start of this run, one card gives either; the other
        // follows once the start of this run is known.
        {{"STARTING_DATE_TIME", "START_DATE_TIME", "PARENT_STARTING_DATE_TIME"},
         [&](text_stream& cards) {
             parent.par_start_day = cal2realday(card_read_date(cards));
             parent.time_offset.reset();
         }},
        {{"RELATIVE_START_TIME", "REFERENCE_TIME", "PARENT_STARTING_TIME"},
         [&](text_stream& cards) {
             parent.time_offset = card_read_real(cards, "hrs", "hrs");
             parent.par_start_day.reset();
         }},
        limited_card({"TEMPORAL_INTERPOLATION_ORDER", "ORDER", "ORDER_INTERP"}, block.level.torder, 1, 3),
        projection_card(parent.par_proj, block.has_parent_proj),
    };
    read_sub_block(cards, table, {"PARENT_END", "PARENT_SIMULATION_END"}, 10);
}

void database_block(text_stream& cards, boundary_block& block) {
    bnd_tdb_wsevel_rec& database = block.database;
    bool has_proj = false;
    const card_table table = {
        {{"CONSTITUENTS"},
         [&](text_stream& cards) {
             cards.step_back();
             free_reader reader(cards);
             std::string name;
             int n = 0;
             reader.read(name, n);
             database.cons_req.clear();
             while (int(database.cons_req.size()) < n && reader.read(name) && !is_comment(name))
                 database.cons_req.push_back(trimmed(name.substr(0, 6)));
             if (int(database.cons_req.size()) < n || reader.status() != read_status::ok)
                 card_error(cards, "A number of names must follow, before any comment");
         }},
        {{"TIDAL_DATABASE_NAME", "DATABASE_NAME", "NAME"},
         [&](text_stream& cards) {
             card_read(cards, database.db_name);
             database.db_name = trimmed(database.db_name.substr(0, 10));
         }},
        {{"TIDAL_DATABASE_PATH", "DATABASE_PATH", "PATH"},
         [&](text_stream& cards) {
             card_read(cards, database.db_path);
             database.db_path = input_file(database.db_path);
             if (!database.db_path.ends_with('/') && !database.db_path.ends_with('\\'))
                 database.db_path += '\\';
         }},
        projection_card(database.db_proj, has_proj),
        smoothing_passes_card(database.ssmooth_iter),
        smoothing_width_card(database.ssmooth_width),
    };
    read_sub_block(cards, table, {"TIDAL_DATABASE_END", "DATABASE_END"}, 10);
}

}  // namespace kor
