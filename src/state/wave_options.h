// The options of the wave model, and the names of their values. They stay plain integers, as the file gives
// them and the console repeats them: a value without a name is no error, which is why the questions at the
// end test ranges. wave_main.cpp lists where the run overrides an option.
#pragma once

#include <vector>

#include "state/wave_orientation.h"

namespace kor {

// iprp
enum wave_forcing_kind {
    fast_mode = -1,  // waves and wind, with few directions
    waves_and_wind = 0,
    waves_alone = 1,
    wind_chooses_corner = 2,
    calm_side_rows = 3,  // waves and wind, but no growth and no whitecapping in the side rows
};

// icur
enum wave_current_input {
    no_current_file = 0,
    current_for_each_spectrum = 1,
    first_current_always = 2,
    current_file_used_up = 3,  // acts like first_current_always
};

// ibk
enum wave_breaking_output { no_breaking_output = 0, breaking_marks = 1, breaking_dissipation = 2 };

// irs
enum wave_stress_output { no_stresses = 0, stresses_alone = 1, stresses_and_setup = 2 };

// ibnd; negative: the file has the nested form, but each of its spectra serves the whole boundary
enum wave_boundary_input { plain_spectra = 0, nested_energy_varies = 1, nested_direction_varies_too = 2 };

// iwet: it chooses either further files of results or a fixed shore
enum wave_wetting {
    total_swell_and_sea_files = -3,
    total_file = -2,
    swell_and_sea_files = -1,
    shore_follows_tide = 0,
    shore_stays_dry = 1,
};

// ibf
enum wave_friction_input {
    no_friction_given = 0,
    friction_coefficient_or_manning = 1,  // a constant that is large for the waves is taken for Manning's n
    friction_coefficient = 2,
    friction_manning = 3,
};

// iark and iarkr
enum wave_reflection_input { no_reflection = 0, constant_reflection = 1, reflection_from_file = 2 };

// iwvbk
enum breaking_formula { goda = 0, miche = 1, battjes_janssen = 2, chawla_kirby = 3, janssen_battjes = 4 };

// nonln
enum wave_transfer { no_transfer = 0, nonlinear_transfer = 1 };

// igrav: where long, low waves are refracted less
enum wave_infragravity { no_infragravity = 0, infragravity_between_walls = 1, infragravity_everywhere = 2 };

// irunup
enum wave_runup_choice {
    runup_cells_listed = 0,
    runup_cells_found = 1,
    runup_above_still_water = 2,  // found too, and the levels count from the still water
};

// imud
enum wave_mud_formula { mud_boundary_layer = -1, mud_viscous_damping = 0, no_mud = 1 };

// iwnd
enum wave_wind_input { wind_file_used = 0, wind_file_ignored = 1 };

// isolv
enum column_solver { solver_gsr = 0, solver_adi = 1, solver_gsm = 2 };

// izelb
enum wave_result_format { fields_as_text = 0, fields_in_data_file = 1, data_file_without_observations = 2 };

// iview: what a second pass brings from the opposite side
enum wave_view { no_second_pass = 0, opposite_wind_sea = 1, opposite_spectra = 2 };

struct wave_options {
    int iprp = waves_alone;           // what drives the waves
    bool iprp_is_given = false;       // and not merely its default
    int icur = no_current_file;       // currents from a file
    int ibk = no_breaking_output;     // what is written of the breaking
    int irs = no_stresses;            // radiation stresses, and set-up with run-up
    int kout = 0;                     // observation cells; negative: their table alone
    int ibnd = plain_spectra;         // form of the input spectra
    int iwet = shore_follows_tide;    // flooding of land, or files of swell and sea
    int ibf = no_friction_given;      // meaning of bf and of the friction file
    int iark = no_reflection;         // forward reflection
    int iarkr = no_reflection;        // backward reflection
    float akap = 1.0f;                // diffraction coefficient
    float bf = 0.0f;                  // bottom friction coefficient
    float ark = 0.5f;                 // forward reflection coefficient
    float arkr = 0.3f;                // backward reflection coefficient
    int iwvbk = goda;                 // breaking formula
    int nonln = no_transfer;          // transfer between frequencies
    int igrav = no_infragravity;      // infragravity waves
    int irunup = runup_cells_listed;  // where the run-up cells come from
    int imud = mud_viscous_damping;   // damping by the mud of a mud file
    int iwnd = wind_file_used;        // wind from a file
    int isolv = solver_gsr;           // column solver
    int izelb = fields_as_text;       // format of the results
    int iproc = 1;                    // most threads of a run alone
    int iview = no_second_pass;       // waves from the opposite side
    int iroll = 0;                    // strength of the roller in the wave forcing
    int inest = 0;                    // nest cells

    std::vector<wave_cell> kout_cells, nest_cells;  // on the file's grid

    bool asks_for_currents() const { return icur >= current_for_each_spectrum; }
    bool writes_dissipation() const { return ibk >= breaking_dissipation; }
    bool computes_stresses() const { return irs >= stresses_alone; }
    bool computes_setup() const { return irs >= stresses_and_setup; }
    bool observes_table_alone() const { return kout < 0; }
    bool reads_nested_form() const { return ibnd != plain_spectra; }
    bool joins_nest_points() const { return ibnd >= nested_energy_varies; }
    bool splits_swell_and_sea() const { return iwet <= swell_and_sea_files; }
    bool writes_data_file() const { return izelb >= fields_in_data_file; }
    bool has_two_passes() const { return iview >= opposite_wind_sea; }
};

}  // namespace kor
