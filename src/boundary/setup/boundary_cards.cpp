// The boundary cards of the card file. Besides blocks there are short forms: one card names a boundary's
// string, and the series that drive it lie in the same file.
#include <algorithm>
#include <utility>

#include "base/run_state.h"
#include "boundary/boundary.h"
#include "boundary/setup/boundary_block.h"

namespace kor {

namespace {

void series_on_string(bnd_curve& series, const bnd_string& boundary) {
    series.data_file = boundary.bid_file;
    series.data_path = boundary.bid_path;
}

template <class Record>
card_entry string_card(std::vector<std::string_view> names, std::vector<Record>& records) {
    return {std::move(names), [&records](text_stream& cards) {
                Record& boundary = records.emplace_back();
                read_string_card(cards, cell_string, boundary);
                if constexpr (std::is_base_of_v<bnd_curve, Record>) series_on_string(boundary, boundary);
                if constexpr (std::is_same_v<bnd_mwsevel_rec, Record>)
                    series_on_string(boundary.vel, boundary);
            }};
}

// The tidal record that waits for this half of its cards; else a new one, which then waits for the other
// half.
bnd_tidal_rec& tidal_record(int& waiting_for_this, int& waiting_for_other) {
    if (waiting_for_this > 0) return bnd.tidal[std::exchange(waiting_for_this, 0) - 1];
    bnd_tidal_rec& tide = bnd.tidal.emplace_back();
    waiting_for_other = int(bnd.tidal.size());
    return tide;
}

card_entry tidal_string_card(std::string_view name, bool corrections) {
    return {{name}, [corrections](text_stream& cards) {
                bnd_tidal_rec& tide = tidal_record(bnd.tidal_block_pending, bnd.tidal_string_pending);
                read_string_card(cards, cell_string, tide);
                tide.tidal = corrections;
            }};
}

void take_corrections(text_stream& cards) {
    if (bnd.tidal.empty())
        diag_print_warning("Card TIDAL_CORRECTIONS before any tidal boundary is ignored",
                           "  " + cards.place());
    else
        card_read_onoff(cards, bnd.tidal.back().tidal);
}

void take_damping(text_stream& cards) {
    card_read(cards, counted_in{"m/s"}, bnd.vel_damping);
    bnd.vel_damping = std::clamp(bnd.vel_damping, 0.0f, 100.0f);
}

}  // namespace

std::string next_card(const text_stream& cards) {
    for (int n = cards.line_number() + 1; n <= cards.line_count(); ++n)
        if (std::string name = first_word(cards.line(n)); !name.empty()) return name;
    return "";
}

void read_string_card(text_stream& cards, string_kind kind, bnd_string& boundary) {
    boundary.card = card_at_place(cards);
    card_read_bid(cards, run.card_dir, boundary.bid_file, boundary.bid_path, boundary.bid);
    boundary.bid_kind = kind;
}

bnd_tidal_rec& tidal_record_for_table(const std::string& card) {
    bnd_tidal_rec& tide = tidal_record(bnd.tidal_string_pending, bnd.tidal_block_pending);
    if (tide.card.empty()) tide.card = card;
    return tide;
}

bool bound_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"BOUNDARY_VELOCITY_DAMPING", "VELOCITY_DAMPING"}, take_damping},
        {{"BOUNDARY_BEGIN"}, bnd_block_cards},
        string_card({"QDRIVER_CELLSTRING"}, bnd.flux),
        string_card({"HDRIVER_CELLSTRING"}, bnd.wse),
        string_card({"MULTI_HDRIVER_CELLSTRING"}, bnd.mwse),
        string_card({"MULTI_VDRIVER_CELLSTRING", "MULTI_HVDRIVER_CELLSTRING"}, bnd.mwsevel),
        string_card({"CROSS-SHORE_CELLSTRING", "CROSS_SHORE_CELLSTRING"}, bnd.xshore),
        tidal_string_card("TIDAL_CELLSTRING", true),
        tidal_string_card("HARMONIC_CELLSTRING", false),
        {{"TIDAL_CONSTITUENTS_BEGIN"}, tidal_constituents_read},
        {{"HARMONIC_BEGIN", "HARMONICS_BEGIN", "HARMONIC_COMPONENTS_BEGIN"}, harmonic_components_read},
        {{"TIDAL_CONSTITUENTS_END", "HARMONIC_END", "HARMONICS_END", "HARMONIC_COMPONENTS_END"},
         [](text_stream&) {}},
        {{"TIDAL_CORRECTIONS"}, take_corrections},
    };
    const input_place place([&] { return cards.place(); });
    return table.read(cards, card);
}

}  // namespace kor
