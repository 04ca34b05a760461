// A run in the test's process whose weather comes from cards and files in a folder of its own.
#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "base/calendar.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "flow/flow.h"
#include "forcing/forcing.h"
#include "state/grid_def.h"
#include "support/fatal_message.h"
#include "support/flow_run.h"
#include "support/take_cards.h"
#include "support/test_grids.h"
#include "support/weather_files.h"

namespace kor {

// Make the grid first.
struct weather_case {
    explicit weather_case(float dt = 60.0f) : model(dt) {
        run.card_dir = folder.path().string() + "/";
        diag_file = folder.write("log.txt", "");
        take_cards(flow_cards, weather_files::start_card);
        flow.water_ponding = true;
    }
    ~weather_case() {
        diag_file.clear();
        run_default();
    }

    void start(const std::string& cards) {
        EXPECT_EQ(take_cards(wind_cards, cards), std::vector<std::string>{});
        model.start([](double, double) { return 0.0; });
    }
    std::string refusal(const std::string& cards) {
        return fatal_message([&] { start(cards); });
    }
    // The forcing alone, without a step of the flow
    void go_to(float hours, float ramp = 1.0f) {
        timing.time_hrs = hours;
        timing.ramp = ramp;
        wind_eval();
    }
    std::string log() const { return read_text_file(diag_file); }

    temp_folder folder;
    flow_run model;
};

inline testing::AssertionResult has(const std::string& text, const std::string& part) {
    if (text.find(part) != std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "no \"" << part << "\" in:\n" << text;
}

// A table of speed and direction from the start date on; rows of seconds and two values.
inline std::string wind_table(const std::string& rows, const std::string& date = "03/10/2020 00:00:00") {
    return "TIME_SERIES\n\"Wind\" \"m/s\" 3 0 \"" + date + "\"\n" + rows;
}

}  // namespace kor
