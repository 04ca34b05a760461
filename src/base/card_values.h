// Reading cards: a card reader is a table of keywords with the few lines that take each card's value.
//
// The set-up reads a line and offers its first word to the readers. The reader that knows the word takes the
// card's values with the calls below: each steps the card stream back one line and reads that line again,
// name first.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "base/calendar.h"
#include "base/messages.h"
#include "base/text_stream.h"

namespace kor {

struct card_entry {
    std::vector<std::string_view> names;  // the keyword and its aliases
    std::function<void(text_stream& cards)> take;
};

class card_table {
  public:
    card_table(std::initializer_list<card_entry> entries) : card_table(std::vector<card_entry>(entries)) {}
    explicit card_table(std::vector<card_entry> entries);
    // Takes the card when the table knows its name; otherwise returns false and leaves the stream untouched.
    bool read(text_stream& cards, std::string_view name) const;
    bool knows(std::string_view name) const;

  private:
    std::vector<card_entry> entries_;
    std::unordered_map<std::string, int> index_;  // the first entry that has a name holds it
};

// Entries for the common kinds of cards. own_units: see counted_in.
template <class Value>
card_entry value_card(std::vector<std::string_view> names, Value& value, std::string_view own_units = "");
// A real number in one unit, or in another that follows it; unit: a literal.
card_entry quantity_card(std::vector<std::string_view> names, float& value, std::string_view unit);
card_entry switch_card(std::vector<std::string_view> names, bool& on);
card_entry known_without_effect(std::vector<std::string_view> names);

void card_not_found(const std::string& name);  // says so; the run goes on

// Reads a block's inner lines through its table until one of the end cards has been read, the file ends or
// max_lines lines have been taken here. Comments count as lines; names that the table does not know are
// reported and passed over. Returns whether an end card was found.
bool read_card_block(text_stream& cards, const card_table& table,
                     const std::vector<std::string_view>& end_names, int max_lines,
                     const std::function<void(const std::string& name)>& report_unknown = card_not_found);

// For blocks that must have their end card: one that runs into the next of its kind, or into the end of the
// cards, stops the run. The stream stands behind the opening card; unknown names are reported.
void read_closed_block(text_stream& cards, const card_table& table, std::string_view end_name);
std::string card_at_place(const text_stream& cards);  // "FILE, line N: CARD", of the last card read
// Stops the run; block: its opening card at its place.
[[noreturn]] void block_error(const std::string& block, const std::string& reason);

bool is_comment(std::string_view card_name);  // empty, or begins with "!" or "#"

// Reads the card's line again as its name and the given values; stops the run when they do not read. Texts
// must stand on that line. A unit behind numbers is not read, and gets a warning.
template <class... Values>
void card_read(text_stream& cards, Values&... values);

// The units in which a card counts that takes no unit word, parted by blanks: one of them may stand there.
struct counted_in {
    std::string_view own_units;
};
template <class... Values>
void card_read(text_stream& cards, counted_in card, Values&... values);

// Warns, and returns true, when numbers are left on the last line and one before them has a decimal comma.
bool warn_of_decimal_comma(const text_stream& in, std::string_view rest_of_line);

// Warns of that too, and when the rest of a card's line is a known unit, but none of its own.
void warn_of_ignored_unit(const text_stream& cards, std::string_view rest_of_line, counted_in card = {});
// The same in two steps, for a card whose unit another one may still give.
struct word_behind_card {
    std::string word, card;  // the card with its place
};
word_behind_card lone_word_behind(const text_stream& cards, std::string_view rest_of_line);
void warn_of_ignored_unit(const word_behind_card& written, counted_in card);
// The one word that the rest of a card's line holds beside a comment; empty when there are more. A
// free_reader would end it at its slash: m^3/s.
std::string lone_word(std::string_view rest_of_line);

// A real number with an optional unit word, converted from that unit (or the default one) to the target unit.
float card_read_real(text_stream& cards, std::string_view default_unit, std::string_view target_unit);
double card_read_double(text_stream& cards, std::string_view default_unit, std::string_view target_unit);

// ON or OFF; anything else leaves the flag as it was, with a warning and a negative status. A next line that
// does not hold the missing word stays a card of its own.
int card_read_onoff(text_stream& cards, bool& flag);

// A file and a path inside it, or a path alone inside the default file. The path keeps its value where none
// is read. Gives the rest of the line.
std::string card_read_dataset(text_stream& cards, std::string_view default_file, std::string_view card_dir,
                              std::string& file, std::string& path);
// Warns of a unit behind them.
void card_read_dataset(text_stream& cards, counted_in card, std::string_view default_file,
                       std::string_view card_dir, std::string& file, std::string& path);

// The label of a simulation: a slash outside quotation marks ends it, with a warning.
void card_read_label(text_stream& cards, std::string& label);

date_time card_read_date(text_stream& cards);  // yyyy-mm-dd hh:mm:ss anywhere behind the name

// A date written yyddd or yyyyddd: the year, then the day of the year.
void card_read_day_of_year(text_stream& cards, int& year, int& day_of_year);

// A reference to a boundary string: the file, the text that identifies the string in it, and its number.
void card_read_bid(text_stream& cards, std::string_view card_dir, std::string& file, std::string& id_text,
                   int& bid);

// The number at the end of a string's path: behind "#" or in parentheses; 1 when there is none.
int bound_id_suffix(std::string_view id_text);

// Stops the run: a card's line did not read as it must.
[[noreturn]] void card_error(const text_stream& cards, std::string_view reason = "");
// The reason where a slash outside quotation marks has taken a value away or cut it short.
inline constexpr std::string_view ended_by_slash =
    "A slash ends the card's values: put a text that has one in quotation marks, and write 0.5 for 1/2";
// For a word that a card may lack, and the values before it: stops the run when a slash has cut one short.
void refuse_cut_word(const text_stream& cards, const free_reader& fields, std::string_view word);

// Gives the rest of the line.
template <class... Values>
std::string_view card_read_fields(text_stream& cards, Values&... values) {
    cards.step_back();
    const int line = cards.line_number() + 1;
    std::string name;
    free_reader fields(cards);
    const bool complete = fields.read(name, values...) && !fields.cut_by_slash();
    // Numbers may go on over more lines, but a text without its value would swallow the next card.
    constexpr bool has_text = (std::is_same_v<Values, std::string> || ...);
    const bool missing =
        fields.status() == read_status::end_of_data || (has_text && cards.line_number() > line);
    if (complete && !missing) return fields.rest_of_line();
    // Point at the card itself, not at a line that the reading ran into.
    while (cards.line_number() > line) cards.step_back();
    card_error(cards, missing                                     ? "Missing Card Value"
                      : fields.status() == read_status::bad_value ? ""
                                                                  : ended_by_slash);
}

template <class... Values>
void card_read(text_stream& cards, Values&... values) {
    const std::string_view rest = card_read_fields(cards, values...);
    // Behind a text, such a word may be a further value.
    if constexpr (!(std::is_same_v<Values, std::string> || ...)) warn_of_ignored_unit(cards, rest);
}

template <class... Values>
void card_read(text_stream& cards, counted_in card, Values&... values) {
    warn_of_ignored_unit(cards, card_read_fields(cards, values...), card);
}

template <class Value>
card_entry value_card(std::vector<std::string_view> names, Value& value, std::string_view own_units) {
    return {std::move(names), [&value, own_units](text_stream& cards) {
                if (own_units.empty())
                    card_read(cards, value);
                else
                    card_read(cards, counted_in{own_units}, value);
            }};
}

}  // namespace kor
