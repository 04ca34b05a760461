// The wave model's console lines. They are free-form records: a blank, then texts as they stand and numbers
// with a blank before each.
#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "state/steer_state.h"

namespace kor {

inline bool wave_is_steered() { return steer.steer_run_mode == run_steered; }

template <class... Items>
std::string free_record(const Items&... items) {
    std::string text;
    bool after_number = false;
    const auto add = [&]<class Item>(const Item& item) {
        constexpr bool is_text = std::is_convertible_v<Item, std::string>;
        if constexpr (is_text) {
            const std::string words = item;
            text += (text.empty() || (after_number && !words.starts_with(' ')) ? " " : "") + words;
        } else if constexpr (std::is_arithmetic_v<Item>) {
            text += " " + free_form(item);
        } else {
            for (const float value : item) text += " " + free_form(value);
        }
        after_number = !is_text;
    };
    (add(items), ...);
    return text;
}

// One record for the console.
template <class... Items>
void wave_say(const Items&... items) {
    console_line(free_record(items...));
}

// One record for the log of a steered run.
template <class... Items>
void wave_log(const Items&... items) {
    if (wave_is_steered()) log_lines({free_record(items...)});
}

// One record for both.
template <class... Items>
void wave_report(const Items&... items) {
    wave_say(items...);
    wave_log(items...);
}

// The same with a record for each text.
inline void wave_say_lines(const message_lines& lines) {
    for (const std::string& line : lines) wave_say(line);
}
inline void wave_log_lines(const message_lines& lines) {
    for (const std::string& line : lines) wave_log(line);
}
inline void wave_report_lines(const message_lines& lines) {
    wave_say_lines(lines);
    wave_log_lines(lines);
}

}  // namespace kor
