// Whenever a group of datasets is due, each of them grows by one step: in the group's data file and, if the
// cards ask for it, as text.
#include "base/calendar.h"
#include "base/messages.h"
#include "output/output_groups.h"
#include "output/solution/solution_datasets.h"
#include "state/flow_state.h"

namespace kor {

namespace {

struct written_group {
    int number;
    bool announced;  // by the message of the output time
};
constexpr written_group written_groups[] = {
    {group_wse, true},      {group_vel, true},      {group_eddy, true},  {group_sed, true},
    {group_morph, true},    {group_salt, false},    {group_wave, true},  {group_met, true},
    {group_bedcomp, false}, {group_sedfrac, false}, {group_fric, false},
};

template <class Write>
void for_due_groups(bool& message_written, Write write) {
    for (const written_group& group : written_groups) {
        if (!output_time_check(group.number)) continue;
        if (group.announced) output_time_message(message_written);
        write(group.number);
    }
}

}  // namespace

void output_time_message(bool& message_written) {
    if (message_written) return;
    diag_print_message(" ", " WRITING GLOBAL OUTPUT - " + time_sec2str(timing.time_sec_dp));
    message_written = true;
}

void output_write_zelb(bool& message_written) {
    for_due_groups(message_written, [](int g) {
        const output_group& group = out.groups(g);
        write_datasets(solution_datasets(g), group.file, solution_group(), *group.met_time);
    });
}

void output_write_ascii(bool& message_written) {
    for_due_groups(message_written, [](int g) { write_text_datasets(solution_datasets(g)); });
}

void warn_missing_datasets() {
    message_lines missing;
    const auto check = [&](bool& wanted, const char* dataset) {
        if (wanted) missing.push_back("  Dataset " + std::string(dataset));
        wanted = false;
    };
    check(out.pred_water_depth_output, "Pred_Water_Depth");
    check(out.pred_water_level_output, "Pred_Water_Elevation");
    check(out.pred_cur_vel_output, "Predicted_Current_Velocity");
    if (timing.solution_scheme != scheme_implicit) {  // only the implicit scheme has these fields
        check(out.water_level_gradient_output, "detax, detay");
        check(out.pres_cor_output, "Pressure_Correction");
        check(out.pres_cor_grad_output, "dppx, dppy");
    }
    if (missing.empty()) return;
    missing.insert(missing.begin(), "The cards ask for output that this program cannot write: ");
    diag_print_warning(missing);
}

}  // namespace kor
