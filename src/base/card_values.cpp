#include "base/card_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iomanip>
#include <iterator>
#include <limits>
#include <sstream>

#include "base/card_choices.h"
#include "base/files.h"
#include "base/run_files.h"
#include "base/text.h"
#include "geo/units.h"

namespace kor {

namespace {

constexpr std::size_t card_line_width = 200;

std::string card_name_text(std::string_view name) { return trimmed(name.substr(0, card_name_width)); }

// The card's whole line; the stream stands behind it again.
std::string_view card_line(text_stream& cards) {
    std::string_view line;
    cards.step_back();
    cards.next_line(line);
    return line.substr(0, card_line_width);
}

bool is_readable_file(std::string_view name) { return !trimmed(name).empty() && file_exists(name); }

}  // namespace

card_table::card_table(std::vector<card_entry> entries) : entries_(std::move(entries)) {
    for (int i = 0; i < int(entries_.size()); ++i)
        for (std::string_view name : entries_[i].names) index_.try_emplace(card_name_text(name), i);
}

bool card_table::read(text_stream& cards, std::string_view name) const {
    const auto found = index_.find(card_name_text(name));
    if (found == index_.end()) return false;
    entries_[found->second].take(cards);
    return true;
}

bool card_table::knows(std::string_view name) const { return index_.contains(card_name_text(name)); }

card_entry quantity_card(std::vector<std::string_view> names, float& value, std::string_view unit) {
    return {std::move(names),
            [&value, unit](text_stream& cards) { value = card_read_real(cards, unit, unit); }};
}

card_entry switch_card(std::vector<std::string_view> names, bool& on) {
    return {std::move(names), [&on](text_stream& cards) { card_read_onoff(cards, on); }};
}

card_entry known_without_effect(std::vector<std::string_view> names) {
    return {std::move(names), [](text_stream&) {}};
}

bool is_comment(std::string_view card_name) {
    return card_name.empty() || card_name.front() == '!' || card_name.front() == '#';
}

void card_not_found(const std::string& name) { diag_print_message(" " + name + " not found"); }

bool read_card_block(text_stream& cards, const card_table& table,
                     const std::vector<std::string_view>& end_names, int max_lines,
                     const std::function<void(const std::string& name)>& report_unknown) {
    std::string_view line;
    for (int lines = 0; lines < max_lines && cards.next_line(line);) {
        const std::string name = first_word(line);
        if (name.empty()) continue;
        ++lines;
        if (is_comment(name)) continue;
        if (std::find(end_names.begin(), end_names.end(), name) != end_names.end()) return true;
        if (!table.read(cards, name)) report_unknown(name);
    }
    return false;
}

std::string card_at_place(const text_stream& cards) {
    const std::string line = trimmed(cards.line(cards.line_number()));
    return cards.place() + ": " + line.substr(line.find_first_not_of(" \t"));
}

void block_error(const std::string& block, const std::string& reason) {
    diag_print_error("Invalid block of cards: ", "  " + block, "  " + reason);
}

void read_closed_block(text_stream& cards, const card_table& table, std::string_view end_name) {
    const std::string block = card_at_place(cards), begin_name = last_card_name(cards);
    read_card_block(cards, table, {end_name, begin_name, "END_PARAMETERS"}, cards.line_count());
    if (last_card_name(cards) != end_name)
        block_error(block, "It lacks its end card " + std::string(end_name));
}

void card_error(const text_stream& cards, std::string_view reason) {
    message_lines lines = {"Invalid Card Specification: ",
                           cards.line_number() > 0 ? std::string(cards.line(cards.line_number())) : "",
                           "  " + cards.place()};
    if (!reason.empty()) lines.push_back("  " + std::string(reason));
    diag_print_error(lines);
}

void refuse_cut_word(const text_stream& cards, const free_reader& fields, std::string_view word) {
    const bool in_comment = !word.empty() && is_comment(word);
    if (fields.cut_by_slash() && !in_comment) card_error(cards, ended_by_slash);
}

std::string lone_word(std::string_view rest_of_line) {
    std::string text(rest_of_line), word, next;
    std::ranges::replace(text, ',', ' ');
    std::istringstream words(text);
    const char mark = (words >> std::ws).peek() == '\'' ? '\'' : '"';
    words >> std::quoted(word, mark) >> next;
    return !is_comment(word) && (next.empty() || next.find_first_of("!#/") == 0) ? word : "";
}

namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// 0,025 is one, and 1,132.6 is meant as one number too; in 0,5.0,270 commas part the numbers. One may stand
// behind each.
bool has_comma_within_number(const std::string& word) {
    const std::size_t at = word.find_first_of(",.");
    return at != word.npos && at > 0 && at + 1 < word.size() && word[at] == ',' && is_digit(word[at - 1]) &&
           is_digit(word[at + 1]) && word.find(',', at + 1) >= word.size() - 1;
}

}  // namespace

// Where 0,025 stands for 0.025, the card has taken 0.
bool warn_of_decimal_comma(const text_stream& in, std::string_view rest_of_line) {
    const std::size_t rest = rest_of_line.find_first_not_of(" \t,");
    if (rest == rest_of_line.npos || !is_digit(rest_of_line[rest])) return false;
    const std::string_view line = in.line(in.line_number());
    std::istringstream words{std::string(line.substr(0, line.find_first_of("!#")))};
    if (std::none_of(std::istream_iterator<std::string>(words), {}, has_comma_within_number)) return false;
    diag_print_warning("A comma ends a number, and the rest is not read", "  " + card_at_place(in),
                       "  Write decimals with a point, and thousands without a mark");
    return true;
}

word_behind_card lone_word_behind(const text_stream& cards, std::string_view rest_of_line) {
    warn_of_decimal_comma(cards, rest_of_line);
    std::string word = lone_word(rest_of_line);
    return word.empty() ? word_behind_card{} : word_behind_card{std::move(word), card_at_place(cards)};
}

void warn_of_ignored_unit(const text_stream& cards, std::string_view rest_of_line, counted_in card) {
    warn_of_ignored_unit(lone_word_behind(cards, rest_of_line), card);
}

void warn_of_ignored_unit(const word_behind_card& written, counted_in card) {
    const unit_code unit = unitconv_parse(written.word);
    if (unit.kind == 0) return;
    std::istringstream own_words{std::string(card.own_units)};
    for (std::string own; own_words >> own;)
        if (unitconv_parse(own) == unit) return;
    diag_print_warning("A unit is not read: " + written.word, "  " + written.card,
                       card.own_units.empty() ? "  The card takes none"
                                              : "  The card counts in " + std::string(card.own_units));
}

namespace {

template <class Real>
Real read_quantity(text_stream& cards, std::string_view default_unit, std::string_view target_unit) {
    const std::string_view line = card_line(cards);
    Real value = std::numeric_limits<Real>::quiet_NaN();
    std::string name, unit;
    free_reader fields(line);
    fields.read(name, value, unit);
    const read_status status = fields.status();
    // -9999 stands for no value, too, unless it has a unit.
    const bool is_unset =
        std::abs(value + Real(9999)) < Real(1e-5) && (status != read_status::ok || unit.empty());
    if (std::isnan(value) || status == read_status::bad_value || is_unset)
        diag_print_error("Invalid Card Specification: ", line, "  Missing Card Value");
    refuse_cut_word(cards, fields, unit);
    if (status == read_status::end_of_data || unit.empty() || unit[0] == ' ' || unit[0] == '!' ||
        unit[0] == '#')
        unit = default_unit;
    float offset;
    const float factor = unitconv_factor(unit.substr(0, 10), std::string(target_unit), &offset);
    return value * factor + offset;
}

}  // namespace

float card_read_real(text_stream& cards, std::string_view default_unit, std::string_view target_unit) {
    return read_quantity<float>(cards, default_unit, target_unit);
}

double card_read_double(text_stream& cards, std::string_view default_unit, std::string_view target_unit) {
    return read_quantity<double>(cards, default_unit, target_unit);
}

int card_read_onoff(text_stream& cards, bool& flag) {
    cards.step_back();
    const int line = cards.line_number() + 1;
    std::string name, word;
    if (read_free(cards, name, word) != read_status::ok) {
        diag_print_warning("Could not read KOR-Flow Control file card: ", name);
        return -1;
    }
    // On a later line a longer word is the name of the next card.
    const bool on_later_line = cards.line_number() > line;
    const auto says = [&, given = uppercase(word)](std::string_view choice) {
        return on_later_line ? given == choice : given.starts_with(choice);
    };
    if (says("ON")) {
        flag = true;
    } else if (says("OFF")) {
        flag = false;
    } else {
        if (on_later_line) word.clear();
        while (cards.line_number() > line) cards.step_back();
        warn_unknown_choice(cards, word, flag ? "ON" : "OFF",
                            {"Invalid value for card: ", name, "  Value must be either ON or OFF"});
        return -2;
    }
    return 0;
}

void card_read_label(text_stream& cards, std::string& label) {
    std::string name;
    free_reader fields(card_line(cards));
    const bool complete = fields.read(name, label) && !fields.cut_by_slash();
    if (fields.status() == read_status::end_of_data) card_error(cards, "Missing Card Value");
    if (!complete)
        diag_print_warning("A slash ends the label of the simulation: " + label, "  " + card_at_place(cards),
                           "  Put a label that has one in quotation marks");
}

std::string card_read_dataset(text_stream& cards, std::string_view default_file, std::string_view card_dir,
                              std::string& file, std::string& path) {
    std::string rest_of_line;
    const auto read_again = [&](auto&... values) {
        cards.step_back();
        const int line = cards.line_number() + 1;
        std::string name;
        free_reader fields(cards);
        const bool complete = fields.read(name, values...);
        if (fields.status() != read_status::ok || cards.line_number() > line)
            diag_print_error("Could not read dataset card: ", name);
        if (!complete || fields.cut_by_slash()) card_error(cards, ended_by_slash);
        rest_of_line = fields.rest_of_line();
    };
    std::string field;
    read_again(field);
    const std::string extension = lowercase(fileext(field));
    if (extension.empty()) {
        path = field;
        file = trimmed(default_file);
        note_input(file);
        return rest_of_line;
    }
    file = field;
    if (extension.starts_with("h5")) read_again(file, path);
    file = found_file(file, card_dir);
    if (!is_readable_file(file)) diag_print_error("Could not find file: ", file);
    note_input(file);
    return rest_of_line;
}

void card_read_dataset(text_stream& cards, counted_in card, std::string_view default_file,
                       std::string_view card_dir, std::string& file, std::string& path) {
    warn_of_ignored_unit(cards, card_read_dataset(cards, default_file, card_dir, file, path), card);
}

namespace {

// Three numbers around the first mark of the line: one of first_width digits before it and two of two digits
// behind it, with any single character between them. Blanks do not count; a field of blanks is 0.
bool read_fixed(std::string_view line, char mark, std::size_t first_width, int& a, int& b, int& c) {
    const std::size_t at = line.find(mark);
    if (at == std::string_view::npos || at < first_width) return false;
    const auto field = [line](std::size_t start, std::size_t width, int& value) {
        std::string digits = "0" + std::string(line.substr(std::min(start, line.size()), width));
        std::erase(digits, ' ');
        const char* last = digits.data() + digits.size();
        return std::from_chars(digits.data(), last, value).ptr == last;
    };
    return field(at - first_width, first_width, a) && field(at + 1, 2, b) && field(at + 4, 2, c);
}

// The day numbers would take month 20 for a month of the next year.
bool day_exists(const date_time& date) {
    const date_time same = daynum2ymd(cal2daynum(date.year, date.month, date.day));
    return same.month == date.month && same.day == date.day;
}

}  // namespace

// Such as a zone, or PM.
void warn_of_words_behind_date(const text_stream& cards, std::string_view line) {
    std::string_view rest = line.substr(std::min(line.find(':') + 6, line.size()));
    if (rest.starts_with('.'))
        rest.remove_prefix(std::min(rest.find_first_not_of("0123456789", 1), rest.size()));
    const std::string word =
        uppercase(lone_word(rest.substr(std::min(rest.find_first_not_of(" \t'\""), rest.size()))));
    if (word.empty() || word == "Z" || word == "UTC" || word == "GMT") return;
    diag_print_warning("What stands behind a date is not read: its time counts as UTC",
                       "  " + card_at_place(cards));
}

date_time card_read_date(text_stream& cards) {
    const std::string_view line = card_line(cards);
    date_time date;
    if (!read_fixed(line, '-', 4, date.year, date.month, date.day) || !day_exists(date))
        diag_print_error("Could not read date: ", line);
    if (!read_fixed(line, ':', 2, date.hour, date.minute, date.second) || date.hour > 24 ||
        date.minute > 59 || date.second > 60) {
        const std::size_t colon = line.find(':');
        const bool has_time = colon != std::string_view::npos && colon >= 2;
        diag_print_error("Could not read date: ", has_time ? line.substr(colon - 2, 37) : line);
    }
    warn_of_words_behind_date(cards, line);
    return date;
}

void card_read_day_of_year(text_stream& cards, int& year, int& day_of_year) {
    std::string word;
    card_read(cards, word);
    const bool has_century = word.size() == 7;
    if (word.size() < 3 || (word.size() > 5 && !has_century) ||
        word.find_first_not_of("0123456789") != std::string::npos)
        card_error(cards, "The date must be written yyddd or yyyyddd");
    const std::size_t year_digits = has_century ? 4 : 2;
    year = std::stoi(word.substr(0, year_digits));
    if (!has_century) year += year < 21 ? 2000 : 1900;
    day_of_year = std::stoi(word.substr(year_digits));
    if (day_of_year < 1 || daynum2ymd(cal2daynum(year, 1, 1) + day_of_year - 1).year != year)
        card_error(cards, "The year has no such day");
}

int bound_id_suffix(std::string_view id_text) {
    const std::string text = trimmed(id_text);
    for (std::size_t at = text.size(); at-- > 0;) {
        std::string_view number;
        if (text[at] == '/') return 1;
        if (text[at] == '#') {
            number = std::string_view(text).substr(at + 1);
        } else if (const std::size_t close = text.find(')', at + 2);
                   text[at] == '(' && close != std::string::npos) {
            number = std::string_view(text).substr(at + 1, close - at - 1);
        } else {
            continue;
        }
        int id = 1;
        if (read_free(number, id) != read_status::ok)
            diag_print_error("Invalid boundary ID: ", text,
                             "  A number must follow \"#\" or stand in parentheses");
        return id;
    }
    return 1;
}

void card_read_bid(text_stream& cards, std::string_view card_dir, std::string& file, std::string& id_text,
                   int& bid) {
    card_read(cards, file, id_text);
    file = found_file(file, card_dir);
    if (!is_readable_file(file)) diag_print_error("Could not find Boundary ID file: ", file);
    note_input(file);
    const std::string extension = lowercase(fileext(file));
    if (extension == "h5") {
        bid = bound_id_suffix(id_text);
    } else if (extension == "2dm" || extension == "bid") {
        if (read_free(id_text, bid) != read_status::ok)
            card_error(cards, "The boundary ID must be a whole number");
    } else {
        diag_print_error("Unsupported Boundary ID File type: ", file, "  File must be *.h5, *.2dm, or *.bid");
    }
}

}  // namespace kor
