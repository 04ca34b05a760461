// The tables of tidal constituents and of plain harmonics: cosines over time with an amplitude, a speed and a
// phase. They stand alone in the card file or as sub-blocks of a boundary.
#include "base/angles.h"
#include "base/messages.h"
#include "base/text.h"
#include "boundary/setup/boundary_block.h"
#include "boundary/tides/tidal_database.h"
#include "geo/units.h"
#include "state/flow_state.h"

namespace kor {

namespace {

constexpr int most_lines = 37;  // of a table that stands alone

// The unit of a boundary's phases stands on a card of its own, before or behind them.
void warn_of_ignored_units(const std::vector<word_behind_card>& behind_phases, std::string_view phase_unit) {
    for (const word_behind_card& word : behind_phases) warn_of_ignored_unit(word, {phase_unit});
}

// The constituents that a table names, with the factors of the run's year.
class constituent_list {
  public:
    explicit constituent_list(const text_stream& cards) : known_(tides_of_run(cards.place())) {}

    // Takes amplitude and phase from the card's line when the name is that of a constituent. One that comes
    // twice counts twice, with its last values.
    template <class... Fields>
    void take(text_stream& cards, std::string_view name, Fields&... fields_before) {
        for (std::size_t k = 0; k < known_.size(); ++k) {
            if (known_[k].name != name) continue;
            const std::string_view rest_of_line =
                card_read_fields(cards, fields_before..., amp_[k], phase_[k]);
            behind_phases_.push_back(lone_word_behind(cards, rest_of_line));
            chosen_.push_back(k);
            return;
        }
        const std::string word = first_word(cards.line(cards.line_number()));
        if (!is_comment(word)) card_not_found(name.empty() ? word : "Tidal constituent " + std::string(name));
    }

    void check_units(std::string_view of_phases) const { warn_of_ignored_units(behind_phases_, of_phases); }

    void store(bnd_tidal_rec& tide, float to_metres, float to_radians) const {
        const int n = tide.ncons = int(chosen_.size());
        for (auto* values : {&tide.amp, &tide.speed, &tide.phase, &tide.nodal_f, &tide.eq_arg})
            values->alloc(n);
        tide.cons_name.clear();
        tide.factor_year = timing.start_date[0];
        for (int j = 1; j <= n; ++j) {
            const std::size_t k = chosen_[j - 1];
            tide.amp(j) = to_metres * amp_[k];
            tide.speed(j) = known_[k].speed * radians_per_degree;
            tide.phase(j) = to_radians * phase_[k];
            tide.nodal_f(j) = known_[k].nodal_f;
            tide.eq_arg(j) = known_[k].eq_arg * radians_per_degree;
            tide.cons_name.emplace_back(known_[k].name);
        }
    }

  private:
    tide_table known_;
    std::array<float, std::tuple_size_v<tide_table>> amp_{}, phase_{};
    std::vector<std::size_t> chosen_;
    std::vector<word_behind_card> behind_phases_;
};

struct harmonic {
    float speed = 0.0f, amp = 0.0f, phase = 0.0f;
};

void store_harmonics(const std::vector<harmonic>& harmonics, bnd_tidal_rec& tide, float to_metres,
                     float to_radians, float speed_to_radians) {
    tide.tidal = false;
    tide.nodal_f.release();  // of a tidal table that this one replaces
    const int n = tide.ncons = int(harmonics.size());
    for (auto* values : {&tide.amp, &tide.speed, &tide.phase}) values->alloc(n);
    for (int j = 1; j <= n; ++j) {
        tide.amp(j) = to_metres * harmonics[j - 1].amp;
        tide.speed(j) = speed_to_radians * harmonics[j - 1].speed;
        tide.phase(j) = to_radians * harmonics[j - 1].phase;
    }
}

// The next word of a table that stands alone; its line is left behind the stream. False at the end of the
// file.
bool next_word(text_stream& cards, std::string& word) {
    for (std::string_view line; cards.next_line(line);)
        if (word = first_word(line); !word.empty()) return true;
    return false;
}

card_entry unit_card(std::string_view name, std::string& unit) {
    return {{name}, [&unit](text_stream& cards) { card_read(cards, unit); }};
}

// The units of a table that stands alone, on lines between its others.
struct table_units {
    std::string amplitude = "m", phase = "deg";
    const card_table cards = {unit_card("AMPLITUDE_UNITS", amplitude), unit_card("PHASE_UNITS", phase)};
};

card_entry incident_direction_card(bnd_tidal_rec& tide) {
    return {{"INCIDENT_ANGLE", "INCIDENT_DIRECTION"},
            [&tide](text_stream& cards) { tide.inc_dir = card_direction(cards) * radians_per_degree; }};
}

}  // namespace

void tidal_constituents_read(text_stream& cards) {
    constexpr std::size_t name_start = 18;  // the constituent's name ends the first word, behind 18 letters
    const std::string card = card_at_place(cards);
    constituent_list constituents(cards);
    const table_units units;
    for (int line = 0; line < most_lines; ++line) {
        std::string word;
        if (!next_word(cards, word)) {
            diag_print_warning("The file ends within a table of tidal constituents, which is ignored",
                               "  " + card);
            return;
        }
        if (units.cards.read(cards, word)) continue;
        const std::string name = word.size() > name_start ? word.substr(name_start, 6) : "";
        if (name.starts_with("_END")) {
            cards.step_back();
            break;
        }
        constituents.take(cards, name);
    }
    if (!next_card(cards).ends_with("_END"))
        diag_print_warning("A table of tidal constituents ends without its end card after " +
                               std::to_string(most_lines) + " lines",
                           "  Cards among these lines are not read", "  " + card);
    constituents.check_units(units.phase);
    constituents.store(tidal_record_for_table(card), unitconv_factor(units.amplitude, "m"),
                       unitconv_factor(units.phase, "rad"));
    console_line("Tidal Constituents read");
}

void harmonic_components_read(text_stream& cards) {
    const std::string card = card_at_place(cards);
    std::vector<harmonic> harmonics;
    std::vector<word_behind_card> behind_phases;
    const table_units units;
    std::string word;
    for (int line = 0; line < most_lines && next_word(cards, word); ++line) {
        if (is_comment(word) || units.cards.read(cards, word)) continue;
        const std::string_view text = cards.line(cards.line_number());
        harmonic next;
        float half_speed = 0.0f;
        const bool by_half_speed = word.starts_with("HARM");
        free_reader fields(text);
        const bool complete = by_half_speed ? fields.read(word, next.amp, next.phase, half_speed)
                                            : fields.read(word, next.speed, next.amp, next.phase);
        // The end card does not read as a component and is left for the card reader.
        if (fields.status() != read_status::ok) {
            cards.step_back();
            break;
        }
        if (!complete || fields.cut_by_slash()) card_error(cards, ended_by_slash);
        behind_phases.push_back(lone_word_behind(cards, fields.rest_of_line()));
        if (by_half_speed) next.speed = 180.0f * half_speed;
        harmonics.push_back(next);
    }
    warn_of_ignored_units(behind_phases, units.phase);
    store_harmonics(harmonics, tidal_record_for_table(card), unitconv_factor(units.amplitude, "m"),
                    unitconv_factor(units.phase, "rad"), radians_per_degree);
    console_line("Harmonic components read");
}

void tidal_block(text_stream& cards, boundary_block& block) {
    std::string amplitude_unit = "m", phase_unit = "deg";
    constituent_list constituents(cards);
    const card_table table = {
        unit_card("AMPLITUDE_UNITS", amplitude_unit),
        unit_card("PHASE_UNITS", phase_unit),
        incident_direction_card(block.tide),
        {{"CONSTITUENT"},
         [&](text_stream& cards) {
             std::string name;
             card_read(cards, name);
             constituents.take(cards, trimmed(name.substr(0, 6)), name);
         }},
    };
    read_sub_block(cards, table, {"TIDAL_CONSTITUENTS_END", "TIDAL_END"}, 10);
    constituents.check_units(phase_unit);
    constituents.store(block.tide, unitconv_factor(amplitude_unit, "m"), unitconv_factor(phase_unit, "rad"));
    block.tide.tidal = true;
    block.btype = bnd_kind_tidal;
}

void harmonic_block(text_stream& cards, boundary_block& block) {
    std::string amplitude_unit = "m", phase_unit = "deg", speed_unit = "deg";
    std::vector<harmonic> harmonics;
    std::vector<word_behind_card> behind_phases;
    const card_table table = {
        unit_card("AMPLITUDE_UNITS", amplitude_unit),
        unit_card("PHASE_UNITS", phase_unit),
        unit_card("SPEED_UNITS", speed_unit),
        incident_direction_card(block.tide),
        {{"HARMONIC", "CONSTITUENT"},
         [&](text_stream& cards) {
             harmonic& next = harmonics.emplace_back();
             const std::string_view rest_of_line = card_read_fields(cards, next.speed, next.amp, next.phase);
             behind_phases.push_back(lone_word_behind(cards, rest_of_line));
         }},
    };
    read_sub_block(cards, table, {"HARMONIC_CONSTITUENTS_END", "HARMONIC_END"}, 20);
    warn_of_ignored_units(behind_phases, phase_unit);
    store_harmonics(harmonics, block.tide, unitconv_factor(amplitude_unit, "m"),
                    unitconv_factor(phase_unit, "rad"), unitconv_factor(speed_unit, "rad"));
    block.btype = bnd_kind_tidal;
}

}  // namespace kor
