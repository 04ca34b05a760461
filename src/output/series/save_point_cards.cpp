// The named points whose time series the run writes, as the card file lists them.
#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/text.h"
#include "output/output_groups.h"

namespace kor {

namespace {

constexpr int most_groups = 4;  // that one card names

constexpr card_choice group_words[] = {
    {"HYDRO", points_hydro, ""},   {"FLOW", points_hydro, ""},        {"SEDIMENT", points_sediment, ""},
    {"SED", points_sediment, ""},  {"SALINITY", points_salinity, ""}, {"SAL", points_salinity, ""},
    {"SALT", points_salinity, ""}, {"WAVE", points_waves, ""},        {"WAVES", points_waves, ""},
};

struct point_card {
    save_point_group::point point;
    bool named = false, placed = false;
    std::vector<std::string> groups;

    void read_groups(const text_stream& cards, free_reader& words) {
        bool in_comment = false;
        for (std::string word; int(groups.size()) < most_groups && words.read(word);) {
            groups.push_back(word);
            in_comment |= is_comment(word);
            if (!in_comment) refuse_cut_word(cards, words, word);
            if (!in_comment && !find_choice(group_words, word))
                warn_unknown_choice(cards, word, "the point's other groups, if it has any");
        }
    }
};

// A point joins every group that its card names, once for each word.
void save_point_add(const text_stream& cards, const point_card& card) {
    if (!card.named || !card.placed) {
        diag_print_warning("Save point without a name or coordinates: ", cards.line(cards.line_number()),
                           "  " + cards.place(), "  It is left out");
        return;
    }
    save_point_group::point point = card.point;
    point.name = ('"' + trimmed(point.name) + '"').substr(0, card_name_width);
    for (const std::string& word : card.groups)
        if (const card_choice* group = find_choice(group_words, word)) {
            out.save_groups[group->code].points.push_back(point);
            out.save_points_on = true;
        }
}

void report_unknown(const std::string& name) {
    console_line("WARNING: Card " + name + " not found in save point block");
    console_line("  Check input KOR Card File. Skipping card.");
}

}  // namespace

void save_point_read(text_stream& cards) {
    free_reader line(cards.line(cards.line_number()).substr(0, 120));
    std::string card_name;
    point_card card;
    card.named = line.read(card_name, card.point.name);
    refuse_cut_word(cards, line, card.point.name);
    card.placed = line.read(card.point.cell, card.point.x, card.point.y);
    card.read_groups(cards, line);
    save_point_add(cards, card);
}

void save_point_block(text_stream& cards) {
    point_card card;
    const card_table table = {
        {{"NAME", "LABEL"},
         [&](text_stream& in) {
             card_read(in, card.point.name);
             card.point.name = card.point.name.substr(0, 34);
             card.named = true;
         }},
        value_card({"CELL"}, card.point.cell),
        {{"COORDINATES"},
         [&](text_stream& in) {
             card_read(in, counted_in{"m"}, card.point.x, card.point.y);
             card.placed = true;
         }},
        {{"GROUPS"},  // several stand in one pair of quotation marks
         [&](text_stream& in) {
             std::string list;
             card_read(in, list);
             free_reader words(list);
             card.read_groups(in, words);
         }},
    };
    read_card_block(cards, table, {"SAVE_POINT_END", "SAVEPOINT_END"}, 10, report_unknown);
    save_point_add(cards, card);
}

}  // namespace kor
