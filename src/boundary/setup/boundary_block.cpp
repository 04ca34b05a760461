// A boundary block: one open boundary with its string and, in sub-blocks, what drives it. The sub-blocks that
// are there decide which kind of boundary it is.
#include "boundary/setup/boundary_block.h"

#include <algorithm>

#include "base/files.h"
#include "base/run_state.h"
#include "boundary/setup/boundary_strings.h"

namespace kor {

namespace {

card_table block_cards(boundary_block& block) {
    const auto string_card = [&](std::string_view name, string_kind kind) -> card_entry {
        return {{name}, [&block, kind](text_stream& cards) {
                    if (!block.string.bid_file.empty())
                        warn_about(block.string,
                                   {"A later string in the same block replaces that of a boundary"});
                    read_string_card(cards, kind, block.string);
                }};
    };
    const auto sub_block = [&](std::vector<std::string_view> names,
                               void (*read)(text_stream&, boundary_block&), bool& found) -> card_entry {
        return {std::move(names), [&block, &found, read](text_stream& cards) {
                    read(cards, block);
                    found = true;
                }};
    };
    return {
        string_card("CELLSTRING", cell_string),
        string_card("NODESTRING", node_string),
        sub_block({"FLUX_BEGIN", "FLUX_BOUNDARY_BEGIN"}, flux_block, block.has_flux),
        sub_block({"WSE_BEGIN", "WSE_BOUNDARY_BEGIN", "WSE_FORCING_BEGIN"}, wse_block, block.has_wse),
        sub_block({"VEL_BEGIN"}, vel_block, block.has_vel),
        sub_block({"TIDAL_CONSTITUENTS_BEGIN", "TIDAL_BEGIN"}, tidal_block, block.has_tide),
        sub_block({"HARMONIC_CONSTITUENTS_BEGIN", "HARMONIC_BEGIN"}, harmonic_block, block.has_tide),
        sub_block({"PARENT_BEGIN", "PARENT_SIMULATION_BEGIN"}, parent_block, block.has_parent),
        sub_block({"TIDAL_DATABASE_BEGIN", "DATABASE_BEGIN"}, database_block, block.has_db),
        known_without_effect({"NAME", "SALINITY_BLOCK", "SALT_BLOCK", "SAL_BLOCK"}),
    };
}

// Reads the lines of a block. One that lacks its end card ends where the next begins.
void read_block(text_stream& cards, boundary_block& block) {
    const card_table table = block_cards(block);
    const int first_line = cards.line_number() + 1;
    // A sub-block that is full leaves its end card here.
    const auto report_unknown = [](const std::string& name) {
        if (!name.ends_with("_END")) card_not_found(name);
    };
    const bool ended = read_card_block(cards, table, {"BOUNDARY_END", "BOUNDARY_BEGIN"}, 60, report_unknown);
    const int last_line = cards.line_number() - (ended ? 1 : 0);
    if (ended && first_word(cards.line(cards.line_number())) == "BOUNDARY_BEGIN") {
        diag_print_warning("Missing BOUNDARY_END before BOUNDARY_BEGIN", "  " + cards.place());
        cards.step_back();
    }
    // Unknown cards in a block without sub-blocks are most likely a misspelt one: it was meant to force.
    for (int n = first_line; n <= last_line && block.btype == boundary_block::no_sub_block; ++n)
        if (const std::string name = first_word(cards.line(n)); !is_comment(name) && !table.knows(name))
            block.btype = 0;
}

bool has_extension(const path_parts& file, std::initializer_list<const char*> starts) {
    return std::any_of(starts.begin(), starts.end(),
                       [&](auto start) { return file.extension.starts_with(start); });
}

// Completes the name of the parent's grid or control file from the other one, where the parent needs it. The
// grid of the first parent may have any name; it then counts as a mesh, which needs no control file.
void parent_file_check(bnd_parent_rec& parent) {
    if (parent.control_file.empty() && parent.grid_file.empty())
        diag_print_error("Must specify at the parent grid or control file");
    if (parent.grid_file.empty()) {
        const path_parts control = fileparts(parent.control_file);
        const std::string base = control.folder + control.name;
        if (has_extension(control, {"korcards"})) {
            parent.grid_file = base + "_grid.h5";  // unless the control file names another one
        } else if (has_extension(control, {"15", "ctl"})) {
            parent.grid_file = base + (file_exists(base + ".14") ? ".14" : ".grd");
            if (!file_exists(parent.grid_file))
                diag_print_error("Could not find Parent Grid File:", parent.grid_file);
        } else {
            diag_print_error("Invalid Parent Control File Name: ", parent.control_file);
        }
    } else if (parent.control_file.empty()) {
        const path_parts grid = fileparts(parent.grid_file);
        if (has_extension(grid, {"h5"})) {
            if (!file_exists(parent.grid_file))
                diag_print_error("Could not find Parent Grid File:", parent.grid_file);
            parent.control_file = grid.folder + grid.name + ".korcards";
            if (!file_exists(parent.control_file))
                diag_print_error("Could not find Parent Control File:", parent.control_file);
        } else if (!has_extension(grid, {"14", "grd"}) && !bnd.parents.empty() &&
                   parent.grid_file != bnd.parents.front().grid_file) {
            diag_print_error("Invalid Parent Grid File Name", parent.grid_file);
        }
    }
}

// The number of the record of the block's parent simulation. Boundaries with the same parent grid share one;
// a later block adds what it gives.
int parent_record(boundary_block& block) {
    const bnd_parent_rec& given = block.parent;
    parent_file_check(block.parent);
    auto parent = std::find_if(bnd.parents.begin(), bnd.parents.end(), [&](const bnd_parent_rec& known) {
        return known.grid_file == given.grid_file;
    });
    if (parent == bnd.parents.end()) parent = bnd.parents.emplace(parent);

    const auto take_file = [](const std::string& from, std::string& to) {
        if (!from.empty()) to = from;
    };
    // A path alone lies in the file that the parent's card file leads to.
    const auto take_solution = [](const std::string& from_file, const std::string& from_path,
                                  std::string& file, std::string& path) {
        if (!from_file.empty()) file = from_file;
        if (!from_file.empty() || !from_path.empty()) path = from_path;
    };
    take_file(given.control_file, parent->control_file);
    take_file(given.grid_file, parent->grid_file);
    if (block.has_parent_proj) parent->par_proj = given.par_proj;
    if (given.par_start_day || given.time_offset) {
        parent->par_start_day = given.par_start_day;
        parent->time_offset = given.time_offset;
    }
    take_solution(given.wse_sol_file, given.wse_sol_path, parent->wse_sol_file, parent->wse_sol_path);
    parent->torder = std::max(parent->torder, block.level.torder);
    if (block.btype == bnd_kind_nest_wsevel) {
        parent->need_vel = true;
        parent->vel_torder = std::max(parent->vel_torder, block.vel.torder);
        take_solution(given.vel_sol_file, given.vel_sol_path, parent->vel_sol_file, parent->vel_sol_path);
    }
    return int(parent - bnd.parents.begin()) + 1;
}

// The file for the series of a nested boundary, next to the card file unless the card says otherwise.
std::string nest_output_file(std::string file, const std::string& default_name, int bid) {
    if (file.empty()) file = default_name + std::to_string(bid) + ".tsd";
    return system_path(file).is_absolute() || file_exists(file) ? file : run.card_dir + file;
}

// Settles the kind of the boundary; 0 when the block makes none.
int settle_kind(const boundary_block& block) {
    if (block.has_flux &&
        (block.has_wse || block.has_vel || block.has_tide || block.has_parent || block.has_db))
        diag_print_error("Invalid boundary specification",
                         "  Cannot specify both flux and wse/vel conditions", "  at the same boundary");
    if (block.has_parent && !block.has_wse)
        warn_about(block.string, {"WSE block not specified for nested BC"});
    if (block.has_db && !block.has_wse)
        warn_about(block.string, {"WSE block not specified for tidal database BC"});
    if (block.has_db) return block.has_vel ? bnd_kind_tdb_wsevel : bnd_kind_tdb_wse;
    if (block.has_parent) return block.has_vel ? bnd_kind_nest_wsevel : bnd_kind_nest_wse;
    if (block.btype == bnd_kind_nest_wse || block.btype == bnd_kind_nest_wsevel)
        diag_print_error("Nested boundary without a parent simulation", "  The block must hold PARENT_BEGIN");
    if (block.btype == 0)
        warn_about(block.string, {"Boundary without forcing is ignored: its cells are closed"});
    return std::max(block.btype, 0);
}

// Of sub-blocks that contradict each other, one has settled the kind.
void warn_of_unused_forcing(const boundary_block& block) {
    const auto check = [&](bool given, const std::string& forcing, std::vector<int> kinds_using_it) {
        if (given && std::count(kinds_using_it.begin(), kinds_using_it.end(), block.btype) == 0)
            warn_about(block.string,
                       {"Boundary with more than one kind of forcing", "  Ignored: " + forcing});
    };
    check(block.level.wse_const != 0.0f || !block.level.data_file.empty(), "its water level values",
          {bnd_kind_wse, bnd_kind_mwse, bnd_kind_mwsevel});
    check(block.has_tide, "its constituents", {bnd_kind_tidal});
    check(block.has_vel, "its velocities", {bnd_kind_mwsevel, bnd_kind_nest_wsevel, bnd_kind_tdb_wsevel});
    check(block.has_parent, "its parent simulation", {bnd_kind_nest_wse, bnd_kind_nest_wsevel});
}

template <class Record>
Record& append(std::vector<Record>& records, const boundary_block& block) {
    Record& boundary = records.emplace_back();
    static_cast<bnd_string&>(boundary) = block.string;
    return boundary;
}

// A series without a file of its own lies in that of the string.
void set_series(bnd_curve& series, const bnd_curve& given, const bnd_string& string) {
    series = given;
    if (!given.data_file.empty()) return;
    series.data_file = string.bid_file;
    series.data_path = string.bid_path;
}

void set_slope(bnd_sloped_level& boundary, const boundary_block& block) {
    boundary.offset = block.level.offset;
    boundary.grad_x = block.level.grad_x;
    boundary.grad_y = block.level.grad_y;
    boundary.fcorr = block.level.fcorr;
}

void append_flux(const boundary_block& block) {
    bnd_flux_rec& boundary = bnd.flux.emplace_back(block.flux);
    static_cast<bnd_string&>(boundary) = block.string;
    if (boundary.flux_kind == flux_series) set_series(boundary, block.flux, block.string);
}

void append_tide(const boundary_block& block) {
    bnd_tidal_rec& boundary = bnd.tidal.emplace_back(block.tide);
    static_cast<bnd_string&>(boundary) = block.string;
    set_slope(boundary, block);
}

void append_level(const boundary_block& block) {
    bnd_wse_rec& boundary = append(bnd.wse, block);
    static_cast<bnd_curve&>(boundary) = block.level;
    boundary.wse_const = block.level.wse_const;
    set_slope(boundary, block);
}

// A constant level has the order 0, which a later card for a series leaves behind.
int level_order(const boundary_block& block) { return std::max(block.level.torder, 1); }

void set_cell_levels(bnd_mwse_rec& boundary, const boundary_block& block) {
    set_series(boundary, block.level, block.string);
    boundary.torder = level_order(block);
    boundary.ssmooth_iter = block.level.ssmooth_iter;
    boundary.ssmooth_width = block.level.ssmooth_width;
    boundary.offset = block.level.offset;
}

void append_cell_levels_and_currents(const boundary_block& block) {
    bnd_mwsevel_rec& boundary = append(bnd.mwsevel, block);
    set_cell_levels(boundary, block);
    set_series(boundary.vel, block.vel, block.string);
    boundary.vel.torder = boundary.torder;  // levels and currents go with one order
    boundary.vel_ssmooth_iter = block.vel.ssmooth_iter;
    boundary.vel_ssmooth_width = block.vel.ssmooth_width;
}

void set_nested(bnd_nest_wse_rec& boundary, const boundary_block& block, int parent) {
    boundary.parent = parent;
    boundary.offset = block.level.offset;
    boundary.torder = level_order(block);
    boundary.wse_out = block.level.wse_out;
    if (boundary.wse_out)
        boundary.wse_out_file = nest_output_file(block.level.out_file, "Nest_bnd_wse", boundary.bid);
}

void append_nested_currents(const boundary_block& block, int parent) {
    bnd_nest_wsevel_rec& boundary = append(bnd.nest_wsevel, block);
    set_nested(boundary, block, parent);
    boundary.vel_torder = block.vel.torder;
    boundary.vel_out = block.vel.vel_out;
    if (boundary.vel_out)
        boundary.vel_out_file = nest_output_file(block.vel.out_file, "Nest_bnd_vel", boundary.bid);
}

template <class Record>
Record& append_database(std::vector<Record>& records, const boundary_block& block) {
    Record& boundary = records.emplace_back(block.database);
    static_cast<bnd_string&>(boundary) = block.string;
    boundary.offset = block.level.offset;
    boundary.wse_out = block.level.wse_out;
    boundary.fcorr = block.level.fcorr;
    return boundary;
}

}  // namespace

void bnd_block_cards(text_stream& cards) {
    boundary_block block;
    read_block(cards, block);
    if (block.string.bid_file.empty()) diag_print_error("Missing Boundary ID file");
    const input_place place([&] { return block.string.card; });
    block.btype = settle_kind(block);
    if (block.btype != 0) warn_of_unused_forcing(block);
    switch (block.btype) {
        case bnd_kind_flux:
            return append_flux(block);
        case bnd_kind_tidal:
            return append_tide(block);
        case bnd_kind_wse:
            return append_level(block);
        case bnd_kind_mwse:
            return set_cell_levels(append(bnd.mwse, block), block);
        case bnd_kind_mwsevel:
            return append_cell_levels_and_currents(block);
        case bnd_kind_nest_wse:
            return set_nested(append(bnd.nest_wse, block), block, parent_record(block));
        case bnd_kind_nest_wsevel:
            return append_nested_currents(block, parent_record(block));
        case bnd_kind_tdb_wse:
            append_database(bnd.tdb_wse, block);
            return;
        case bnd_kind_tdb_wsevel:
            append_database(bnd.tdb_wsevel, block).vel_out = block.vel.vel_out;
    }
}

}  // namespace kor
