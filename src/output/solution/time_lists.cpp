// The lists of output times, in hours, as the card file gives them: as series of equally spaced times that
// are merged into one, or one by one.
#include <algorithm>
#include <cctype>
#include <cmath>

#include "base/card_values.h"
#include "base/fixed_text.h"
#include "geo/units.h"
#include "output/output_groups.h"

namespace kor {

namespace {

constexpr std::size_t list_line_width = 1000;
constexpr double most_times = 1.0e7;  // more are a slip in the card, and would fill the memory

struct time_range {
    double start = 0.0, end = 0.0, increment = 0.0;

    double count() const { return increment > 0.0 ? std::trunc((end - start) / increment) + 1.0 : 1.0; }
    int taken = 0;  // of its times, while the ranges are merged
    bool at_end() const { return taken >= count(); }
    double next() const { return start + taken * increment; }
};

// The range with the earliest of the next times; of equal ones the last range. Null when all are used up.
time_range* earliest(std::vector<time_range>& ranges) {
    time_range* first = nullptr;
    for (time_range& range : ranges)
        if (!range.at_end() && (!first || range.next() <= first->next())) first = &range;
    return first;
}

std::vector<double> merged(std::vector<time_range> ranges) {
    std::vector<double> times;
    while (time_range* range = earliest(ranges)) {
        const double time = range->next();
        // Nearly the same time from two ranges counts once.
        if (times.empty() || std::abs(time - times.back()) > 0.01f * range->increment) times.push_back(time);
        ++range->taken;
    }
    return times;
}

}  // namespace

void time_list_read(text_stream& cards, int list) {
    int count = 0;
    card_read(cards, count);
    free_reader line(cards.line(cards.line_number()).substr(0, list_line_width));
    std::string name, unit;
    line.read(name, count);
    std::vector<time_range> ranges;
    double total = 0.0;
    for (int i = 0; i < count; ++i) {
        time_range range;
        if (!line.read(range.start, range.end, range.increment) ||
            !std::isfinite(range.start + range.end + range.increment))
            card_error(cards,
                       "A start, an end and an increment must be given " + free_form(count) + " times");
        total += std::max(range.count(), 0.0);
        if (!(total <= most_times)) card_error(cards, "Too many output times");
        ranges.push_back(range);
    }
    if (line.cut_by_slash()) card_error(cards, ended_by_slash);
    if (line.read(unit) && std::isdigit(static_cast<unsigned char>(unit[0])))
        card_error(cards, "Before the triples of start, end and increment stands their number");
    out.time_list_has_unit(list) = !is_comment(unit);
    if (is_comment(unit)) unit = "hrs";

    // In whole seconds the factor is exact: that from seconds to hours would be 2 s off after a year.
    const double factor = unitconv_factor(unit.substr(0, 10), "sec") / 3600.0;
    out.time_lists(list) = merged(std::move(ranges));
    for (double& time : out.time_lists(list)) time *= factor;
}

void time_series_read(text_stream& cards, int list) {
    int count = 0;
    card_read(cards, count);
    if (count > most_times) card_error(cards, "Too many output times");
    const int card_line = cards.line_number();
    cards.step_back();
    free_reader fields(cards);
    std::string name;
    fields.read(name, count);
    std::vector<double> times;
    double time = 0.0;
    while (int(times.size()) < count && fields.read(time) && std::isfinite(time)) times.push_back(time);
    if (int(times.size()) < count || fields.cut_by_slash()) {
        while (cards.line_number() > card_line) cards.step_back();
        card_error(cards, "Could not read " + free_form(count) + " output times");
    }
    warn_of_ignored_unit(cards, fields.rest_of_line(), {"hrs"});
    out.time_list_has_unit(list) = !lone_word(fields.rest_of_line()).empty();
    out.time_lists(list) = std::move(times);
}

}  // namespace kor
