// The blocks of cards that describe tide gates, weirs, culverts and rubble mounds.
#include <algorithm>
#include <cmath>
#include <set>

#include "base/card_choices.h"
#include "base/fixed_text.h"
#include "base/text.h"
#include "boundary/setup/boundary_block.h"
#include "numerics/gradients/mesh_surface.h"
#include "structures/struct_state.h"

namespace kor {

namespace {

// What a number on a card must be
struct value_rule {
    bool (*holds)(float value);
    const char* text;
};
constexpr value_rule any_number = {[](float) { return true; }, "The value must be a finite number"};
constexpr value_rule positive = {[](float value) { return value > 0.0f; }, "The value must be above 0"};
constexpr value_rule not_negative = {[](float value) { return value >= 0.0f; },
                                     "The value must not be below 0"};
constexpr value_rule share = {[](float value) { return value > 0.0f && value < 1.0f; },
                              "The value must lie between 0 and 1"};

float checked(const text_stream& cards, float value, const value_rule& rule) {
    if (!std::isfinite(value) || !rule.holds(value)) card_error(cards, rule.text);
    return value;
}

template <class Value>
card_entry length_card(std::string_view name, Value& value, const value_rule& rule) {
    return {{name},
            [&](text_stream& cards) { value = checked(cards, card_read_real(cards, "m", "m"), rule); }};
}

card_entry number_card(std::string_view name, float& value, const value_rule& rule) {
    return {{name}, [&](text_stream& cards) {
                card_read(cards, value);
                checked(cards, value, rule);
            }};
}

card_entry code_card(std::string_view name, int& code, int last_code) {
    return {{name}, [&code, last_code](text_stream& cards) {
                card_read(cards, code);
                if (code < 1 || code > last_code)
                    card_error(cards, "The code must be one from 1 to " + std::to_string(last_code));
            }};
}

card_entry cells_card(structure& s) {
    return {{"CELLSTRING"}, [&s](text_stream& cards) { read_string_card(cards, cell_string, s.string); }};
}

// The lines of a block that has been read, to ask for the cards that it must have.
class block_read {
  public:
    block_read(text_stream& cards, structure& s, std::vector<card_entry> entries, std::string_view end_name)
        : block_(s.block = card_at_place(cards)) {
        const int first_line = cards.line_number() + 1;
        read_closed_block(cards, card_table(std::move(entries)), end_name);
        for (int n = first_line; n < cards.line_number(); ++n) names_.insert(first_word(cards.line(n)));
    }
    void require(std::initializer_list<std::string> names) const {
        for (const std::string& name : names)
            if (!names_.contains(name)) block_error(block_, "It needs the card " + name);
    }

  private:
    std::string block_;
    std::set<std::string> names_;
};

// ---- Tide gates and weirs

std::vector<card_entry> barrier_cards(barrier& s, std::string_view crest_name) {
    const auto read_side = [&s](text_stream& cards) {
        std::string word;
        card_read(cards, word);
        const card_choice* side = find_choice(orientations, uppercase(word));
        if (!side) card_error(cards, "The side must be NORTH, EAST, SOUTH or WEST");
        if (std::ranges::count(s.sides, side->code) == 0) s.sides.push_back(side->code);
    };
    return {
        cells_card(s),
        {{"ORIENTATION"}, read_side},
        length_card(crest_name, s.crest, any_number),
        length_card("WIDTH", s.width, positive),
        number_card("DISCHARGE_COEFFICIENT", s.discharge_coef, positive),
        code_card("TYPE", s.type, barrier_passable),
        code_card("METHOD", s.method, method_plain),
    };
}

void read_weir(text_stream& cards) {
    barrier weir;
    block_read(cards, weir, barrier_cards(weir, "CREST_ELEVATION"), "WEIR_END")
        .require({"CELLSTRING", "ORIENTATION", "CREST_ELEVATION"});
    structures.barriers.push_back(std::move(weir));
}

void choose_schedule(const text_stream& cards, barrier& gate, gate_schedule schedule) {
    if (gate.is_gate() && gate.schedule != schedule) card_error(cards, "A gate has one kind of schedule");
    gate.schedule = schedule;
}

void read_regular_opening(text_stream& cards, barrier& gate) {
    choose_schedule(cards, gate, schedule_regular);
    card_read(cards, counted_in{"hrs"}, gate.first_opening, gate.open_duration, gate.period);
    checked(cards, gate.first_opening, any_number);
    checked(cards, gate.open_duration, {positive.holds, "The duration must be above 0"});
    checked(cards, gate.period, {positive.holds, "The period must be above 0"});
    if (gate.open_duration >= gate.period)
        diag_print_warning("A tide gate never closes after its first opening: each lasts until the next",
                           "  " + card_at_place(cards),
                           "  Opening: " + free_form(gate.open_duration) + " hrs, period: " +
                               free_form(gate.period) + " hrs, from one opening to the next");
}

void read_opening(text_stream& cards, barrier& gate) {
    choose_schedule(cards, gate, schedule_between);
    auto& [from, to] = gate.openings.emplace_back();
    card_read(cards, counted_in{"hrs"}, from, to);
    checked(cards, to - from, {positive.holds, "The second time must lie after the first"});
}

void read_gate(text_stream& cards) {
    barrier gate;
    std::vector<card_entry> entries = barrier_cards(gate, "BOTTOM_ELEVATION");
    entries.push_back({{"OPEN_REGULAR"}, [&](text_stream& in) { read_regular_opening(in, gate); }});
    entries.push_back({{"OPEN_BETWEEN"}, [&](text_stream& in) { read_opening(in, gate); }});
    entries.push_back(
        {{"OPEN_BY_LEVEL"}, [&](text_stream& in) { choose_schedule(in, gate, schedule_by_level); }});
    block_read(cards, gate, std::move(entries), "TIDE_GATE_END")
        .require({"CELLSTRING", "ORIENTATION", "BOTTOM_ELEVATION"});
    if (!gate.is_gate()) block_error(gate.block, "It needs OPEN_REGULAR, OPEN_BETWEEN or OPEN_BY_LEVEL");
    structures.barriers.push_back(std::move(gate));
}

// ---- Culverts and rubble mounds

void read_culvert(text_stream& cards) {
    culvert s;
    const auto read_ends = [&s](text_stream& in) {
        s.cells.resize(2);
        card_read(in, s.cells[0], s.cells[1]);
        if (s.cells[0] == s.cells[1]) card_error(in, "The ends of a culvert must be two cells");
    };
    std::vector<card_entry> entries = {
        {{"CELLS"}, read_ends},
        length_card("BOTTOM_ELEVATION", s.bottom, any_number),
        length_card("WIDTH", s.width, positive),
        length_card("HEIGHT", s.height, positive),
        length_card("LENGTH", s.length, positive),
        number_card("ENTRANCE_LOSS", s.entrance_loss, not_negative),
        number_card("EXIT_LOSS", s.exit_loss, not_negative),
        number_card("MANNINGS_N", s.manning, not_negative),
    };
    block_read(cards, s, std::move(entries), "CULVERT_END")
        .require({"CELLS", "BOTTOM_ELEVATION", "WIDTH", "HEIGHT", "LENGTH"});
    if (s.entrance_loss + s.exit_loss + s.manning == 0.0f)
        block_error(s.block, "Without any loss its discharge has no bound");
    structures.culverts.push_back(std::move(s));
}

void read_mound(text_stream& cards) {
    rubble_mound s;
    const auto read_coefs = [&s](text_stream& in) {
        card_read(in, s.given.a, s.given.b);
        checked(in, s.given.a, {positive.holds, "The first coefficient must be above 0"});
        checked(in, s.given.b, {not_negative.holds, "The second coefficient must not be below 0"});
    };
    std::vector<card_entry> entries = {
        cells_card(s),
        length_card("STONE_DIAMETER", s.stone_diameter, positive),
        number_card("POROSITY", s.porosity, share),
        code_card("FORCHHEIMER_COEFF_METHOD", s.method, forchheimer_given),
        {{"FORCHHEIMER_COEFFS"}, read_coefs},
    };
    const block_read block(cards, s, std::move(entries), "RUBBLE_MOUND_END");
    block.require({"CELLSTRING", s.method == forchheimer_given ? "FORCHHEIMER_COEFFS" : "STONE_DIAMETER"});
    structures.mounds.push_back(std::move(s));
}

}  // namespace

void struct_default() {
    structures = struct_state{};
    mesh_planes_end_at(structures.is_structure);
}

bool struct_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"WEIR_BEGIN"}, read_weir},
        {{"TIDE_GATE_BEGIN"}, read_gate},
        {{"CULVERT_BEGIN"}, read_culvert},
        {{"RUBBLE_MOUND_BEGIN"}, read_mound},
    };
    return table.read(cards, card);
}

}  // namespace kor
