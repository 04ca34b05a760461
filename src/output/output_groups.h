// How output is organised inside this folder: the groups, when they are due, and who writes them.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "base/text_stream.h"
#include "state/output_state.h"

namespace kor {

struct output_group_kind {
    std::string_view name;                     // in messages
    std::string_view suffix;                   // of its file
    std::vector<std::string_view> list_cards;  // that name its time list
};
extern const std::array<output_group_kind, output_group_count> output_group_kinds;  // from group 1 on

// The cards that follow an opening card, and those that fill a time list.
void time_list_read(text_stream& cards, int list);    // as triples of start, end and increment
void time_series_read(text_stream& cards, int list);  // one by one
void obs_cell_list_read(text_stream& cards, obs_cell_group& group);
void save_point_read(text_stream& cards);
void save_point_block(text_stream& cards);

// Whether one of the group's times has come. If so timing.time_hrs takes that listed time until the next
// step: it stamps the datasets. The clock itself, time_sec_dp, may stand a little beside it.
bool output_time_check(int group);

// Write the datasets of all groups that are due. The flag is shared by the writers of one output: the first
// that writes reports it.
void output_write_zelb(bool& message_written);
void output_write_ascii(bool& message_written);
void output_time_message(bool& message_written);
void warn_missing_datasets();  // what the cards ask for and cannot be written

void output_write_tecplot();
void obs_cell_begin();
void save_point_begin();
void obs_cell_write();
void save_point_write();

}  // namespace kor
