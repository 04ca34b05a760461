// The output settings of the card file: labels and paths, what is written, and which time list each group of
// datasets follows.
#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/run_state.h"
#include "output/output.h"
#include "output/output_groups.h"

namespace kor {

void output_default() {
    out = out_state{};
    out.output_path = run.card_dir;
}

namespace {

void read_compression(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    if (word == "ON")
        out.zelb_compression = 1;
    else if (word.starts_with("OFF"))
        out.zelb_compression = 0;
    else
        warn_unknown_choice(cards, word, out.zelb_compression == 1 ? "ON" : "OFF");
}

void read_unused_switch(text_stream& cards) {
    bool unused = false;
    card_read_onoff(cards, unused);
}

card_entry interval_card(std::vector<std::string_view> names, save_point_group& group) {
    return {std::move(names), [&group](text_stream& cards) {
                group.interval = card_read_real(cards, "hrs", "sec");
                float number = 0.0f;
                group.interval_has_unit = !lone_word(card_read_fields(cards, number)).empty();
            }};
}

card_entry obs_cells_card(std::vector<std::string_view> names, obs_cell_group& group) {
    return {std::move(names), [&group](text_stream& cards) {
                group.on = true;
                obs_cell_list_read(cards, group);
            }};
}

std::vector<card_entry> file_and_series_cards() {
    auto& obs = out.obs_groups;
    auto& points = out.save_groups;
    return {
        {{"SIMULATION_LABEL"}, [](text_stream& cards) { card_read_label(cards, out.sim_label); }},
        value_card({"OUTPUT_PATH"}, out.output_path),
        {{"ZELB_COMPRESSION"}, read_compression},

        obs_cells_card({"ELEV_OBS_CELLS_BEGIN", "HYDRO_OBS_CELLS_BEGIN", "TIME_SERIES_OBS_CELLS_BEGIN"},
                       obs[obs_time_series]),
        obs_cells_card({"FLOW_OBS_CELLS_BEGIN"}, obs[obs_flow_rate]),
        obs_cells_card({"Q_TRANS_OBS_CELLS_BEGIN"}, obs[obs_transport]),
        obs_cells_card({"BED_OBS_CELLS_BEGIN"}, obs[obs_bed]),
        value_card({"TIME_SERIES_INCREMENT"}, obs[obs_time_series].increment, "sec"),
        value_card({"FLOW_RATE_INCREMENT"}, obs[obs_flow_rate].increment, "sec"),
        value_card({"Q_TRANS_RATE_INCREMENT"}, obs[obs_transport].increment, "sec"),
        value_card({"BED_COMPOSITION_INCREMENT"}, obs[obs_bed].increment, "sec"),

        interval_card({"HYDRO_OUTPUT_INTERVAL", "FLOW_OUTPUT_INTERVAL"}, points[points_hydro]),
        interval_card({"SEDIMENT_OUTPUT_INTERVAL"}, points[points_sediment]),
        interval_card({"SALINITY_OUTPUT_INTERVAL"}, points[points_salinity]),
        interval_card({"WAVE_OUTPUT_INTERVAL"}, points[points_waves]),
        value_card({"SAVE_POINT_LABEL"}, out.save_point_label),
        {{"SAVE_POINT"}, save_point_read},
        {{"SAVE_POINT_BEGIN"}, save_point_block},

        known_without_effect({"ELEV_OBS_CELLS_END", "HYDRO_OBS_CELLS_END", "TIME_SERIES_OBS_CELLS_END",
                              "FLOW_OBS_CELLS_END", "Q_TRANS_OBS_CELLS_END", "BED_OBS_CELLS_END",
                              "GLBL_CONC_CAPAC_OUTPUT", "GLBL_CONCENTRATION_OUTPUT", "U_TIME_SERIES_OUTPUT",
                              "V_TIME_SERIES_OUTPUT", "ETA_TIME_SERIES_OUTPUT", "X_FLOW_RATE_OUTPUT",
                              "Y_FLOW_RATE_OUTPUT", "QX_TRANS_RATE_OUTPUT", "QY_TRANS_RATE_OUTPUT"}),
        {{"WRITE_ASCII_INPUT_FILES", "CELL_FROM_CELL_OUTPUT", "OUTPUT_CELL_FROM_CELL",
          "WAVE_FRAC_BREAK_OUTPUT", "WAVE_DISSIP_COEF_OUTPUT", "WAVE_DISSIP_COEFF_OUTPUT",
          "OUTPUT_WIND_VELOCITY", "WIND_VELOCITY_OUTPUT"},
         read_unused_switch},
        // The files of the groups are named after the case, whatever these say.
        known_without_effect({"GLOBAL_WATER_LEVEL_OUTPUT",
                              "WSE_OUT_FILE",
                              "WSE_SOL_FILE",
                              "GLOBAL_VELOCITY_OUTPUT",
                              "VEL_OUT_FILE",
                              "VEL_SOL_FILE",
                              "GLOBAL_EDDY_VISCOSITY_OUTPUT",
                              "EDDY_VISCOSITY_OUT_FILE",
                              "EDDY_OUT_FILE",
                              "VISC_OUT_FILE",
                              "VISC_SOL_FILE",
                              "SED_OUT_FILE",
                              "SED_SOL_FILE",
                              "SEDIMENT_OUTPUT_FILE",
                              "GLOBAL_MORPHOLOGY_OUTPUT",
                              "MORPH_OUT_FILE",
                              "MORPHOLOGY_OUTPUT_FILE",
                              "GLOBAL_SALINITY_OUTPUT",
                              "SAL_OUT_FILE",
                              "SALT_OUT_FILE",
                              "SALINITY_OUTPUT_FILE",
                              "GLOBAL_WAVES_OUTPUT",
                              "GLOBAL_WAVE_OUTPUT",
                              "WAVE_OUT_FILE",
                              "WAVES_OUT_FILE",
                              "WAVE_SOL_FILE",
                              "GLOBAL_WIND_OUTPUT",
                              "WIND_OUT_FILE",
                              "WIND_SOL_FILE",
                              "WIND_OUTPUT_FILE",
                              "GLOBAL_TRANS_RATE_OUTPUT",
                              "TRANS_OUT_FILE",
                              "TRANSPORT_OUTPUT_FILE",
                              "BED_OUT_FILE",
                              "BED_SOL_FILE",
                              "BEDCOMP_OUT_FILE",
                              "BEDCOMP_SOL_FILE",
                              "SEDMIX_OUT_FILE",
                              "WAVEADV_OUT_FILE",
                              "WAVEADV_OUTPUT_FILE",
                              "BED_SHEAR_STRESS_OUT_FILE",
                              "SHEAR_OUT_FILE",
                              "ROUGHNESS_OUT_FILE",
                              "ROUGHNESS_OUTPUT_FILE"}),
    };
}

std::vector<card_entry> dataset_cards() {
    return {
        switch_card({"GLOBAL_SUPER_FILES", "GLOBAL_SUPER_ASCII"}, out.super_files_output),
        switch_card({"GLOBAL_TECPLOT_FILES"}, out.tecplot_files_output),
        switch_card({"CELL_AREA_OUTPUT", "OUTPUT_CELL_AREA", "OUTPUT_AREA", "AREA_OUTPUT"},
                    out.cell_area_output),

        // Water level and pressure
        switch_card({"PRESSURE_OUTPUT", "WATER_PRESSURE_OUTPUT", "OUTPUT_PRESSURE", "PRES_OUTPUT",
                     "OUTPUT_WATER_PRESSURE"},
                    out.pressure_output),
        switch_card(
            {"TOTAL_DEPTH_OUTPUT", "WATER_DEPTH_OUTPUT", "TOTAL_WATER_DEPTH_OUTPUT", "OUTPUT_WATER_DEPTH"},
            out.total_depth_output),
        switch_card(
            {"PRED_WATER_DEPTH_OUTPUT", "PREDICTED_TOTAL_WATER_DEPTH_OUTPUT", "PREDICTED_WATER_DEPTH_OUTPUT"},
            out.pred_water_depth_output),
        switch_card({"PREDICTED_WATER_LEVEL_OUTPUT", "PREDICTED_WATER_ELEVATION_OUTPUT",
                     "PRED_WATER_LEVEL_OUTPUT", "PREDICTED_WATER_SURFACE_ELEVATION_OUTPUT"},
                    out.pred_water_level_output),
        switch_card({"WATER_LEVEL_GRADIENT_OUTPUT", "OUTPUT_WATER_LEVEL_GRADIENT"},
                    out.water_level_gradient_output),
        switch_card({"PRESSURE_CORRECTION_OUTPUT", "PRES_COR_OUTPUT", "OUTPUT_PRES_COR",
                     "OUTPUT_PRESSURE_CORRECTION"},
                    out.pres_cor_output),
        switch_card({"PRESSURE_CORRECTION_GRADIENT_OUTPUT", "PRES_COR_GRAD_OUTPUT", "OUTPUT_PRES_COR_GRAD",
                     "OUTPUT_PRESSURE_CORRECTION_GRADIENT"},
                    out.pres_cor_grad_output),
        switch_card({"PRESSURE_GRADIENT_OUTPUT", "WATER_PRES_GRAD_OUTPUT", "OUTPUT_PRESSURE_GRADIENT",
                     "PRES_GRAD_OUTPUT"},
                    out.pres_grad_output),
        switch_card({"PRESSURE_RESIDUALS_OUTPUT", "OUTPUT_PRESSURE_RESIDUALS"},
                    out.pressure_residuals_output),
        switch_card({"VOL_RES_OUTPUT", "VOLUME_RESIDUAL_OUTPUT", "OUTPUT_VOLUME_RESIDUAL",
                     "VOLUME_BALANCE_OUTPUT", "OUTPUT_VOLUME_BALANCE"},
                    out.vol_res_output),

        // Current
        switch_card({"VEL_MAG_OUTPUT", "OUTPUT_VELOCITY_MAGNITUDE", "VELOCITY_MAGNITUDE_OUTPUT"},
                    out.vel_mag_output),
        switch_card({"TOTAL_VEL_OUTPUT", "OUTPUT_TOTAL_VELOCITY", "TOTAL_FLUX_VELOCITY_OUTPUT",
                     "TOTAL_FLUX_VEL_OUTPUT"},
                    out.total_vel_output),
        switch_card({"TOTAL_VEL_MAG_OUTPUT", "OUTPUT_TOTAL_VELOCITY_MAGNITUDE",
                     "TOTAL_FLUX_VELOCITY_MAG_OUTPUT", "TOTAL_FLUX_VEL_MAG_OUTPUT"},
                    out.total_vel_mag_output),
        switch_card({"PRED_CUR_VEL_OUTPUT", "PREDICTED_CURRENT_VELOCITY_OUTPUT"}, out.pred_cur_vel_output),
        switch_card({"VELOCITY_CURVATURE_OUTPUT", "OUTPUT_VELOCITY_CURVATURE"},
                    out.velocity_curvature_output),
        switch_card({"VELOCITY_GRADIENT_OUTPUT", "OUTPUT_VELOCITY_GRADIENT"}, out.velocity_gradient_output),
        switch_card({"STREAMWISE_CURVATURE_OUTPUT", "OUTPUT_STREAMWISE_CURVATURE"},
                    out.streamwise_curvature_output),
        switch_card({"VELOCITY_RESIDUALS_OUTPUT", "OUTPUT_VELOCITY_RESIDUALS"},
                    out.velocity_residuals_output),

        // Sediment and bed
        switch_card({"CONC_OUTPUT"}, out.conc_output),
        switch_card({"CAPAC_OUTPUT"}, out.capac_output),
        switch_card({"FRAC_SUSP_OUTPUT", "SUSP_FRAC_OUTPUT", "FRACTION_SUSPENDED_OUTPUT"},
                    out.frac_susp_output),
        switch_card({"MORPH_OUTPUT"}, out.morph_output),
        switch_card({"MEAN_BED_SHEAR_STRESS_OUTPUT", "OUTPUT_MEAN_BED_SHEAR_STRESS"},
                    out.mean_bed_shear_output),
        switch_card(
            {"NORMALIZED_BED_ROUGHNESS_OUTPUT", "NORMALIZED_ROUGHNESS_OUTPUT", "NORM_BED_ROUGH_OUTPUT"},
            out.norm_bed_rough_output),
        switch_card({"NORMALIZED_APPARENT_ROUGHNESS_OUTPUT", "NORM_BED_APP_ROUGH_OUTPUT"},
                    out.norm_bed_app_rough_output),

        // Waves
        switch_card({"OUTPUT_WAVE_DETAILS", "WAVE_OUTPUT_DETAILS"}, out.wave_details_output),
        switch_card({"WAVE_BREAK_INDEX_OUTPUT", "WAVE_BREAKING_INDEX_OUTPUT"}, out.wave_break_index_output),
        switch_card(
            {"WAVE_DISS_OUTPUT", "WAVE_DISSIP_OUTPUT", "WAVE_BREAK_DISS_OUTPUT", "WAVE_DISSIPATION_OUTPUT"},
            out.wave_diss_output),
        switch_card({"WAVE_RAD_OUTPUT", "WAVE_STRESS_OUTPUT", "WAVE_RADIATION_STRESS_OUTPUT"},
                    out.wave_rad_output),
        switch_card({"WAVE_BOT_ORB_VEL_OUTPUT", "WAVE_ORB_VEL_OUTPUT"}, out.wave_orb_vel_output),
        switch_card({"WAVE_LENGTH_OUTPUT", "OUTPUT_WAVE_LENGTH"}, out.wave_length_output),
        switch_card(
            {"WAVE_VELOCITY_OUTPUT", "OUTPUT_WAVE_VELOCITY", "WAVE_VEL_OUTPUT", "WAVE_FLUX_VELOCITY_OUTPUT"},
            out.wave_vel_output),
        switch_card({"WAVE_VELOCITY_MAGNITUDE_OUTPUT", "OUTPUT_WAVE_VELOCITY_MAGNITUDE",
                     "WAVE_VEL_MAG_OUTPUT", "WAVE_FLUX_VELOCITY_MAG_OUTPUT", "WAVE_FLUX_VEL_MAG_OUTPUT"},
                    out.wave_vel_mag_output),
        switch_card({"ROLLER_ENERGY_OUTPUT", "OUTPUT_ROLLER_ENERGY"}, out.roller_energy_output),
        switch_card({"ROLLER_STRESS_OUTPUT", "OUTPUT_ROLLER_STRESS"}, out.roller_stress_output),
        switch_card({"ROLLER_DISSIPATION_OUTPUT", "OUTPUT_ROLLER_DISSIPATION"}, out.roller_diss_output),

        // Weather
        switch_card({"WIND_MAG_OUTPUT", "OUTPUT_WIND_MAG", "WIND_MAGNITUDE_OUTPUT", "OUTPUT_WIND_MAGNITUDE"},
                    out.wind_mag_output),
        switch_card({"WIND_STRESS_OUTPUT", "OUTPUT_WIND_STRESS"}, out.wind_stress_output),
        switch_card({"WIND_STRESS_MAG_OUTPUT", "OUTPUT_WIND_STRESS_MAG"}, out.wind_stress_mag_output),
        switch_card({"ATM_PRESS_OUTPUT", "OUTPUT_ATM_PRESS", "ATM_PRES_OUTPUT", "OUTPUT_ATM_PRES",
                     "OUTPUT_ATMOSPHERIC_PRESSURE"},
                    out.atm_pres_output),
        switch_card({"ATM_PRESS_GRAD_OUTPUT", "OUTPUT_ATM_PRESS_GRAD", "ATM_PRES_GRAD_OUTPUT",
                     "OUTPUT_ATM_PRES_GRAD", "OUTPUT_ATMOSPHERIC_PRESSURE_GRADIENT"},
                    out.atm_pres_grad_output),
    };
}

std::vector<card_entry> time_list_cards() {
    static constexpr std::string_view triples[] = {"TIME_LIST_1", "TIME_LIST_2", "TIME_LIST_3",
                                                   "TIME_LIST_4"},
                                      series[] = {"TIME_SERIES_1", "TIME_SERIES_2", "TIME_SERIES_3",
                                                  "TIME_SERIES_4"};
    std::vector<card_entry> entries;
    for (int list = 1; list <= time_list_count; ++list) {
        entries.push_back({{triples[list - 1]}, [list](text_stream& cards) { time_list_read(cards, list); }});
        entries.push_back(
            {{series[list - 1]}, [list](text_stream& cards) { time_series_read(cards, list); }});
    }
    for (int group = 1; group <= output_group_count; ++group)
        entries.push_back({output_group_kinds[group - 1].list_cards,
                           [group](text_stream& cards) { card_read(cards, out.groups(group).list_no); }});
    return entries;
}

card_table all_output_cards() {
    std::vector<card_entry> all = file_and_series_cards();
    for (auto& entries : {dataset_cards(), time_list_cards()})
        all.insert(all.end(), entries.begin(), entries.end());
    return card_table(std::move(all));
}

}  // namespace

bool output_cards(text_stream& cards, const std::string& card) {
    static const card_table table = all_output_cards();
    return table.read(cards, card);
}

}  // namespace kor
