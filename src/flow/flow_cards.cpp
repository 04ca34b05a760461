// The settings of the flow model that the card file controls: water, wetting and drying, turbulence, the time
// frame of the run, the numerical scheme and the iteration settings.
#include <omp.h>

#include <algorithm>
#include <cmath>

#include "base/calendar.h"
#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "flow/flow.h"
#include "numerics/advection/advection.h"
#include "solvers/solver_def.h"
#include "state/steer_state.h"

namespace kor {

void flow_default() {
    flow = flow_state{};
    timing = time_state{};
    timing.omp_threads_max = omp_get_num_procs();
}

namespace {

std::string read_word(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    return trimmed(word.substr(0, card_name_width));
}

int read_integer(text_stream& cards, counted_in card = {}) {
    int value = 0;
    card_read(cards, card, value);
    return value;
}

template <class Names>
card_entry name_in(std::vector<std::string_view> cards_names, const Names& table, int& index, int first = 0) {
    return {std::move(cards_names),
            [&table, &index, first](text_stream& cards) { card_read_choice(cards, table, index, first); }};
}

void read_time_step(text_stream& cards) {
    timing.dt = timing.dt_prev = card_read_real(cards, "sec", "sec");
    timing.dt_base = timing.dt_dp = timing.dt;
    check_time_step();
}

// What follows from the date and time of the start: day numbers and hours, absolute and within the year.
void derive_start() {
    const int* date = timing.start_date;
    timing.start_daynum = cal2realday({date[0], date[1], date[2], date[3], date[4], date[5]});
    timing.start_hours = 24.0 * timing.start_daynum;
    timing.year_hours = 24.0 * cal2daynum(date[0], 1, 1);
    timing.start_yhours = float(timing.start_hours - timing.year_hours);
}

void read_start_date(text_stream& cards) {
    const auto date = card_read_date(cards);
    const int parts[] = {date.year, date.month, date.day, date.hour, date.minute, date.second};
    std::copy(std::begin(parts), std::end(parts), timing.start_date);
    derive_start();
    timing.start_yday = int(timing.start_yhours / 24.0f);
}

void read_start_day_of_year(text_stream& cards) {
    card_read_day_of_year(cards, timing.start_date[0], timing.start_yday);
    julday2cal(timing.start_date[0], timing.start_yday, timing.start_date[1], timing.start_date[2]);
    derive_start();
}

void read_start_hour(text_stream& cards) {
    timing.start_date[3] = read_integer(cards, {"hours"});
    timing.start_date[4] = timing.start_date[5] = 0;
    derive_start();
}

// These cards can only switch a term off, and only in capitals.
bool switches_off(text_stream& cards, std::string_view term, bool is_on) {
    const std::string word = read_word(cards);
    if (word.starts_with("OFF")) {
        diag_print_warning("Turning off " + std::string(term),
                           "  Only recomended for testing or idealized cases");
        return true;
    }
    if (!uppercase(word).starts_with("ON")) warn_unknown_choice(cards, word, is_on ? "ON" : "OFF");
    return false;
}

void read_advection_switch(text_stream& cards) {
    if (switches_off(cards, "advection", timing.adv_scheme != adv_scheme_none))
        timing.adv_scheme = adv_scheme_none;
}

void read_mixing_switch(text_stream& cards) {
    const bool is_on = flow.turbulence_model != turbulence_constant || flow.eddy_constant != 0.0f;
    if (!switches_off(cards, "diffusion", is_on)) return;
    flow.turbulence_model = turbulence_constant;
    flow.eddy_constant = 0.0f;
}

void read_coriolis_plane(text_stream& cards) {
    const std::string word = read_word(cards), small = lowercase(word);
    flow.coriolis_plane = small.starts_with("b") ? beta_plane : f_plane;
    if (!small.starts_with("b") && !small.starts_with("f")) warn_unknown_choice(cards, word, "F-PLANE");
}

// Three letters decide.
void read_solution_scheme(text_stream& cards) {
    const std::string word = read_word(cards);
    for (const int scheme : {scheme_implicit, scheme_explicit, scheme_semi_implicit}) {
        if (!word.starts_with(solution_scheme_names[scheme].substr(0, 3))) continue;
        timing.solution_scheme = scheme;
        return;
    }
    warn_unknown_choice(cards, word, solution_scheme_names[timing.solution_scheme]);
}

void read_temporal_scheme(text_stream& cards) {
    constexpr std::array<std::string_view, 2> names = {"TWO-LEVEL", "THREE-LEVEL"};
    int weight = 0;
    card_read_choice(cards, names, weight);
    timing.implicit_weight = float(weight);
}

void read_threads(text_stream& cards) {
    const int threads = read_integer(cards);
    const bool machine_chooses = threads < 1;
    timing.omp_threads = machine_chooses ? omp_get_max_threads() : std::min(threads, timing.omp_threads_max);
}

void read_flow_1d(text_stream& cards) {
    const int number = timing.make_flow_1d = read_integer(cards);
    if (number != 0 && number != 1) warn_unknown_choice(cards, free_form(number), "0");
}

// 1.025 without a unit would raise the wind's set-up a thousandfold.
void read_density(text_stream& cards) {
    flow.water_density = card_read_real(cards, "kg/m^3", "kg/m^3");
    flow.density_formula = density_given;
    if (!(flow.water_density > 0.0f)) card_error(cards, "The density must be above 0");
    if (flow.water_density < 900.0f || flow.water_density > 1300.0f)
        diag_print_warning("No density of water: " + free_form(flow.water_density) + " kg/m^3",
                           "  " + card_at_place(cards), "  Check its unit");
}

const card_table& flow_table() {
    static const card_table table = {
        {{"PARAMS_FILE"},
         [](text_stream& cards) {
             card_read(cards, run.mp_file);
             run.mp_file = input_file(run.mp_file);
         }},
        known_without_effect({"2D_MODE"}),

        // Water
        {{"WATER_DENSITY"}, read_density},
        quantity_card({"WATER_TEMPERATURE"}, flow.water_temperature, "C"),
        {{"WATER_VISCOSITY_KINEMATIC", "WATER_KINMATIC_VISCOSITY"},
         [](text_stream& cards) {
             card_read(cards, counted_in{"m^2/s"}, flow.water_viscosity);
             flow.viscosity_formula = viscosity_given;
         }},

        // Wetting and drying
        quantity_card({"MIN_DEPTH", "MINIMUM_DEPTH", "MINIMUM_WATER_DEPTH"}, flow.min_depth, "m"),
        quantity_card({"DRYING_DEPTH"}, flow.drying_depth, "m"),
        quantity_card({"DRYING_DEPTH_ONE_CELL", "ONE_CELL_DRYING_DEPTH"}, flow.drying_depth_one_cell, "m"),
        quantity_card({"DRYING_DEPTH_TWO_CELL", "TWO_CELL_DRYING_DEPTH"}, flow.drying_depth_two_cell, "m"),
        switch_card({"WATER_PONDING"}, flow.water_ponding),
        switch_card({"ONE_CELL_WIDE_CHANNELS", "ONE-CELL-WIDE_CHANNELS", "NARROW_CHANNELS"},
                    flow.narrow_channels),

        {{"CORIOLIS_APPROXIMATION", "CORIOLIS_PLANE"}, read_coriolis_plane},

        // Time frame
        {{"HYDRO_TIMESTEP"}, read_time_step},
        switch_card({"VARIABLE_TIMESTEP", "ADAPTATIVE_TIMESTEP"}, timing.variable_timestep),
        {{"STARTING_DATE_TIME"}, read_start_date},
        {{"STARTING_JDATE"}, read_start_day_of_year},
        {{"STARTING_JDATE_HOUR"}, read_start_hour},
        {{"DURATION_RUN", "SIMULATION_DURATION"},
         [](text_stream& cards) {
             timing.time_end = card_read_double(cards, "hrs", "sec");
             timing.duration_run = timing.time_end / 3600.0;
             timing.duration_given = true;
         }},
        {{"DURATION_RAMP", "RAMP_DURATION"},  // a bare number counts days
         [](text_stream& cards) { timing.duration_ramp = card_read_real(cards, "days", "hrs"); }},
        {{"SPIN_UP_ITERATIONS", "SPINUP_ITERATIONS"},
         [](text_stream& cards) { timing.spinup_iterations = std::max(read_integer(cards), 0); }},

        // Terms of the equations
        {{"USE_ADVECTION_TERMS"}, read_advection_switch},
        {{"USE_MIXING_TERMS"}, read_mixing_switch},
        name_in({"TURBULENCE_MODEL"}, turbulence_names, flow.turbulence_model),
        value_card({"EDDY_VISCOSITY_CONSTANT"}, flow.eddy_constant, "m^2/s"),
        value_card({"EDDY_VISCOSITY_BOTTOM"}, flow.eddy_bottom),
        value_card({"EDDY_VISCOSITY_HORIZONTAL", "EDDY_VISCOSITY_HORIZ"}, flow.eddy_horiz),
        value_card({"EDDY_VISCOSITY_WAVE"}, flow.eddy_wave),
        value_card({"EDDY_VISCOSITY_BREAKING", "VISCOSITY_COEF_WAVE_BREAKING"}, flow.eddy_wave_breaking),
        value_card({"EDDY_VISCOSITY_MAX_LIMIT", "EDDY_VISCOSITY_MAX", "EDDY_VISCOSITY_MAXIMUM"},
                   flow.eddy_max, "m^2/s"),
        switch_card({"EDDY_VISCOSITY_CROSS_DIFFUSION", "CROSS_DIFFUSION"}, flow.cross_diffusion),
        switch_card({"WAVE_FLUX", "WAVE_MASS_FLUX", "STOKES_VELOCITY", "STOKES_VELOCITIES",
                     "WAVE_VOLUME_FLUX", "WAVE_TRANSPORT_VELOCITY"},
                    flow.wave_mass_flux),
        switch_card({"ROLLER_MASS_FLUX", "ROLLER_VOLUME_FLUX", "ROLLER_FLUX_VELOCITY"},
                    roller.roller_mass_flux),

        // Numerical scheme
        switch_card({"PREDICTOR_CORRECTOR_SCHEME", "PREDICTOR_CORRECTOR"}, timing.predictor_corrector),
        {{"SOLUTION_SCHEME"}, read_solution_scheme},
        name_in({"RIEMANN_SOLVER"}, riemann_names, timing.riemann_solver, 1),
        {{"EXPLICIT_ORDER", "EXPLICIT_SOLUTION_ORDER"},
         [](text_stream& cards) { timing.explicit_order = std::clamp(read_integer(cards), 1, 2); }},
        name_in({"ADVECTION_SCHEME"}, adv_scheme_names, timing.adv_scheme),
        {{"TEMPORAL_SCHEME", "IMPLICIT_SCHEME"}, read_temporal_scheme},
        {{"IMPLICIT_WEIGHTING_FACTOR"},
         [](text_stream& cards) {
             card_read(cards, timing.implicit_weight);
             timing.implicit_weight = std::clamp(timing.implicit_weight, 0.0f, 1.0f);
         }},
        switch_card({"SKEWNESS_CORRECTION"}, timing.skewness_correction),
        switch_card({"VOLUME_CONSERVATION_CORRECTION", "VOLUME_CORRECTION", "WATER_VOLUME_CORRECTION"},
                    flow.volume_correction),
        switch_card({"WATER_BALANCE", "WATER_VOLUME_BALANCE"}, flow.water_balance),
        {{"MAKE_FLOW_1D"}, read_flow_1d},

        value_card({"PRESSURE_CORRECTION_FACTOR", "PRES_CORR_FAC", "PRES_COR_FAC"}, timing.pres_cor_fac),
        {{"NUM_THREADS", "OPENMP_THREADS"}, read_threads},

        // Convergence thresholds and limits of the solution
        value_card({"PRESSURE_MAX_RESIDUAL", "PRES_MAX_RES"}, timing.pres_max_res),
        value_card({"PRESSURE_TARGET_RESIDUAL", "PRES_TARGET_RES"}, timing.pres_target_res),
        value_card({"PRESSURE_MIN_RESIDUAL", "PRES_MIN_RES"}, timing.pres_min_res),
        value_card({"VELOCITY_MAX_RESIDUAL", "VEL_MAX_RES"}, timing.vel_max_res),
        value_card({"VELOCITY_TARGET_RESIDUAL", "VEL_TARGET_RES"}, timing.vel_target_res),
        value_card({"VELOCITY_MIN_RESIDUAL", "VEL_MIN_RES"}, timing.vel_min_res),
        {{"VELOCITY_MAX", "VELOCITY_MAXIMUM"},
         [](text_stream& cards) { timing.velocity_max = std::abs(card_read_real(cards, "m/s", "m/s")); }},
        {{"WSE_MAX", "WATER_SURFACE_ELEVATION_MAXIMUM", "WATER_LEVEL_MAX", "WATER_LEVEL_MAXIMUM"},
         [](text_stream& cards) {
             timing.water_level_max = std::abs(gravity * card_read_real(cards, "m", "m"));
         }},
    };
    return table;
}

}  // namespace

bool flow_cards(text_stream& cards, const std::string& card) {
    return flow_table().read(cards, card) || solver_cards(cards, card);
}

}  // namespace kor
