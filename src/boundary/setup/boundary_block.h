// A boundary block of the card file while it is read: what its sub-blocks say, until the block's end decides
// which kind of boundary it makes.
#pragma once

#include "base/card_values.h"
#include "state/boundary_state.h"

namespace kor {

struct boundary_block {
    bnd_string string;
    static constexpr int no_sub_block = -999;
    int btype = no_sub_block;  // boundary_kind as the sub-blocks settle it; 0: one of them, but no kind yet
    bool has_flux = false, has_wse = false, has_vel = false, has_tide = false, has_parent = false,
         has_db = false;

    bnd_flux_rec flux;
    bnd_tidal_rec tide;  // tidal or harmonic sub-block
    struct level_settings : bnd_curve {
        float wse_const = 0.0f, offset = 0.0f, grad_x = 0.0f, grad_y = 0.0f;
        int ssmooth_iter = 0, ssmooth_width = 0;
        bool wse_out = false;  // write the levels of a nested boundary
        std::string out_file;
        bool fcorr = true;
    } level;
    struct velocity_settings : bnd_curve {
        velocity_settings() { torder = 1; }
        int ssmooth_iter = 0, ssmooth_width = 0;
        bool vel_out = false;
        std::string out_file;
    } vel;
    bnd_parent_rec parent;
    bool has_parent_proj = false;
    bnd_tdb_wsevel_rec database;
};

// Reads a block whose opening card has been read, and appends its boundary.
void bnd_block_cards(text_stream& cards);

// The sub-blocks, each up to its end card.
void flux_block(text_stream& cards, boundary_block& block);
void wse_block(text_stream& cards, boundary_block& block);
void vel_block(text_stream& cards, boundary_block& block);
void tidal_block(text_stream& cards, boundary_block& block);
void harmonic_block(text_stream& cards, boundary_block& block);
void parent_block(text_stream& cards, boundary_block& block);
void database_block(text_stream& cards, boundary_block& block);

// Reads a sub-block; warns when it goes on behind the most lines that it may have, or lacks its end card.
void read_sub_block(text_stream& cards, const card_table& table, std::vector<std::string_view> end_names,
                    int max_lines);

// The tables of constituents that stand outside a block.
void tidal_constituents_read(text_stream& cards);
void harmonic_components_read(text_stream& cards);

// Such a table and the card with its string make one boundary, in either order: the record that waits for
// the table which begins at this card, or a new one.
bnd_tidal_rec& tidal_record_for_table(const std::string& card);

std::string next_card(const text_stream& cards);  // the name of the one to come; empty at the end
void read_string_card(text_stream& cards, string_kind kind, bnd_string& boundary);

// Degrees from the frame of the cards (clockwise from north) to that of the grid (counter-clockwise from its
// x axis), or back.
float turn_direction(float degrees);
// Reads a card's direction into the frame of the grid, whose angle must be known by then.
float card_direction(text_stream& cards);

}  // namespace kor
