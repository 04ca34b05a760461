// The datasets of sediment, salinity, waves, weather and friction, the solution as text, the dump of a failed
// step and the summary.
#include "io/ascii_datasets.h"
#include "output_fixture.h"

namespace kor {
namespace {

using names = std::set<std::string>;

struct Groups : output_test {
    Groups() { make_flow(); }

    // Of a group alone, at the start of a run; returns the console.
    std::string write(int group) {
        run.input_version = 0.0f;  // one file
        for (output_group& other : out.groups) other.list_no = 0;
        out.time_lists(1) = {0};
        out.groups(group).list_no = 1;
        start_output();
        return console_of(output_write);
    }
    names written() const { return datasets("bay_sol.h5"); }
    // In the first cells; a vector has two values in each.
    float value(const std::string& name, int index = 0) const {
        return float(values("bay_sol.h5", name + "/Values").at(index));
    }
    ascii_dataset text_dataset(const std::string& tag) const {
        return dset_ascii_read_all(folder.file("bay_" + tag + ".dat")).at(0);
    }
};

TEST_F(Groups, SedimentAndBed) {
    make_sediment(3, 10);
    make_waves();
    sed.Ct.fill(0.5f), sed.Ctstar.fill(0.75f), sed.sed_qtx.fill(1.0f), sed.sed_qty.fill(2.0f);
    sed.wave_sed_trans = true;
    EXPECT_TRUE(has(write(group_sed), "WRITING GLOBAL OUTPUT"));
    EXPECT_EQ(written(), (names{"Concentration", "Capacity", "Total_Sediment_Transport", "Wave_Sed_Trans",
                                "Wave_Sed_Trans_Onshore"}));
    EXPECT_EQ(value("Capacity"), 0.75f);
    EXPECT_EQ(value("Concentration", 1), -999.0f);
    EXPECT_EQ(value("Total_Sediment_Transport", 1), 2.0f);
    EXPECT_FLOAT_EQ(value("Wave_Sed_Trans", 1), 0.8f * (1 + 2 + 3) / 2650);  // kg/m/s as m2/s

    sed.zb0.fill(-5.5f);
    write(group_morph);
    EXPECT_EQ(value("Depth", 1), 5.0f);  // of the dry cell too
    EXPECT_EQ(value("Morphology_Change", 1), 0.5f);

    sed.d50.fill(0.0004f);
    sed.pct_used[pct_slot(5)] = sed.pct_used[pct_slot(84)] = true;
    EXPECT_EQ(write(group_bedcomp), "");
    EXPECT_EQ(written(), (names{"D50", "D 5", "D84"}));
    EXPECT_FLOAT_EQ(value("D50"), 0.4f);
    EXPECT_NEAR(value("D84"), 0.1414214f * std::pow(8.0f, 0.84f), 1e-4);

    sed.pbk(1, 2, 10) = 0.125f;
    sed.sed_formulation = sed_exner;  // which has no capacity
    write(group_sedfrac);
    EXPECT_EQ(written().size(), 3u + 10u * 4u);
    EXPECT_EQ(value("Concentration_03"), 3.0f);
    EXPECT_EQ(value("Thickness (2)"), 0.5f);
    EXPECT_EQ(value("Fraction_02 (10)"), 0.125f);
}

TEST_F(Groups, Waves) {
    make_waves();
    wave_forcing.wavestrx.fill(3.0f), wave_forcing.wavestry.fill(-4.0f), wave_forcing.rol_energy.fill(7.0f);
    write(group_wave);
    EXPECT_EQ(written(), (names{"Wave_Height", "Wave_Period", "Wave_Height_Vec"}));
    EXPECT_FLOAT_EQ(value("Wave_Height_Vec", 1), 1.6f);

    out.wave_details_output = out.wave_vel_output = out.wave_vel_mag_output = true;
    flow.wave_mass_flux = true;
    write(group_wave);
    EXPECT_EQ(written().size(), 11u);  // nothing of the roller
    EXPECT_EQ(value("Wave_Rad_Str_Mag"), 5.0f);
    EXPECT_EQ(value("Wave_Length"), 60.0f);
    EXPECT_EQ(value("Wave_Flux_Velocity", 1), 0.25f);
    roller.calc_roller = true;
    write(group_wave);
    EXPECT_EQ(value("Roller_Energy"), 3.5f);
    EXPECT_EQ(value("Roller_Stress"), -999.0f);  // no wave grid reaches the cell
}

TEST_F(Groups, EachSourceOfWeatherHasItsDatasets) {
    const int n = grid.ncells_total;
    const auto write_with = [&](auto set) {
        wind = wind_state{};
        out.wind_stress_output = out.wind_stress_mag_output = out.atm_pres_output = true;
        wind.windx_curve = 3.0f, wind.windy_curve = 4.0f;
        wind.windx.alloc(n, 6.0f), wind.windy.alloc(n, 8.0f);
        set();
        write(group_met);
        return written();
    };
    const auto give_stress = [&] { wind.windstrx.alloc(n, 3e-4f), wind.windstry.alloc(n, 4e-4f); };

    EXPECT_EQ(write_with([] { wind.wind_curve_on = wind.pres_curve_on = true, wind.atm_pres_curve = 9e4f; }),
              (names{"Wind_Velocity", "Wind_Magnitude", "Atm_Pressure"}));
    EXPECT_EQ(value("Wind_Magnitude", 1), 5.0f);
    EXPECT_EQ(value("Atm_Pressure"), 9e4f);

    EXPECT_EQ(write_with([&] { wind.metsta_on = true, give_stress(); }),
              (names{"Wind_Velocity", "Wind_Stress", "Wind_Stress_Magnitude"}));
    EXPECT_EQ(value("Wind_Velocity", 1), 8.0f);
    EXPECT_FLOAT_EQ(value("Wind_Stress_Magnitude"), 5e-4f * 1025.0f);  // N/m2

    EXPECT_EQ(write_with([&] {
                  wind.wind_field_on = wind.pres_field_on = true, wind.wind_field_kind = field_single_stress;
                  wind.atm_pres.alloc(n, 1e5f), give_stress();
              }),
              (names{"Wind_Stress", "Wind_Stress_Magnitude", "Atm_Pressure"}));
    EXPECT_EQ(value("Atm_Pressure"), 1e5f);

    write_with(
        [&] { wind.wind_field_on = true, wind.wind_lagrangian = true, wind.windcoef.alloc(n, 0.002f); });
    EXPECT_FLOAT_EQ(value("Wind_Stress"), 1025.0f * 0.002f / 100.0f * (6.0f - flow.u(1) + 0.125f));
}

TEST_F(Groups, Friction) {
    const int n = grid.ncells_total;
    fric.taubm.fill(1.5f), fric.zrough.alloc(n, 0.012f), fric.cfrict.alloc(n, 0.00125f);
    fric.uelwc.alloc(n, 2.0f * flow.uv(1));
    out.mean_bed_shear_output = out.norm_bed_rough_output = out.norm_bed_app_rough_output = true;
    EXPECT_EQ(write(group_fric), "");
    EXPECT_EQ(value("Bed_Shear_Stress_Mean"), 1.5f);
    EXPECT_FLOAT_EQ(value("Norm_Rough"), 0.002f);
    EXPECT_NEAR(value("Norm_App_Rough"), std::exp(-1.0 - 0.4 / 0.05), 1e-9);
}

TEST_F(Groups, TextFilesBeginWithTheirFirstTimeAndGoOnAfterAHotStart) {
    make_waves();
    salinity.calc_salinity = true;
    salinity.sal.alloc(grid.ncells_total, 30.0f);
    const auto run_hours = [&](bool cold, int first, int last) {
        output_default();
        hotstart.cold_start = cold;
        out.super_files_output = out.cell_area_output = true;
        out.time_lists(1) = {1, 2, 3};
        for (int g : {group_wse, group_salt, group_wave}) out.groups(g).list_no = 1;
        set_clock(cold ? 0.0f : 2.0f);
        start_output();
        for (int hour = first; hour <= last; ++hour) {
            set_clock(float(hour));
            const std::string console = console_of(output_write);
            EXPECT_EQ(console.find("WRITING"), console.rfind("WRITING"));
        }
        return text("bay_sol.sup");
    };
    const std::string listed = run_hours(true, 0, 2);
    EXPECT_EQ(std::count(listed.begin(), listed.end(), '\n'), 2 + 6);
    EXPECT_EQ(run_hours(false, 3, 3), listed);
    const ascii_dataset level = text_dataset("eta"), waves = text_dataset("wav");
    ASSERT_EQ(level.ntimes, 3);
    EXPECT_EQ(level.times(3), 3.0f);
    EXPECT_EQ(level.values(5, 1, 3), 5.0f);
    EXPECT_EQ(waves.name, "Wave_Vector");
    EXPECT_FLOAT_EQ(waves.values(1, 2, 1), 1.6f);
    EXPECT_EQ(text_dataset("sal").values(1, 1, 1), 30.0f);
    EXPECT_EQ(text_dataset("area").ntimes, 1);
    run_hours(true, 0, 1);
    EXPECT_EQ(text_dataset("eta").ntimes, 1);
}

TEST_F(Groups, ACellThatHasJustFallenDryLeavesTheLevelOfItsNodes) {
    make_mesh_grid(4, 3);
    flow_alloc();
    node_weights_init();
    flow.h.fill(5.0f);
    flow.eta.fill(0.5f);
    flow.eta(6) = -999.0f;  // it counts as wet until the next step
    write(group_wse);
    EXPECT_EQ(values("bay_sol.h5", "Water_Elevation/Values"), std::vector<double>(5 * 4, 0.5));
}

TEST_F(Groups, EachFailedStepAddsToTheDump) {
    start_output();
    set_clock(0.5f);
    diag_output();
    EXPECT_EQ(datasets("bay_diag.h5", "Simulation_diag").size(), 20u);
    EXPECT_FALSE(exists("bay_pres.dat"));

    make_sediment(2, 2);
    make_waves();
    sed.bed_layer(1).comp_kind = comp_d16_d50_d84;
    wind.wind_curve_on = true, wind.windstry_curve = 0.25f;
    flow.p(1) = 9.81f * 7.0f;
    diag_output();
    const auto dumped = [&](const std::string& path) {
        return plain_file_values(folder.file("bay_diag.h5"), "Simulation_diag/" + path);
    };
    EXPECT_EQ(datasets("bay_diag.h5", "Simulation_diag").size(), 20u + 9u + 5u + 1u);
    EXPECT_EQ(dumped("Wet_Debug/Times"), (std::vector{0.5, 0.5}));
    EXPECT_EQ(dumped("Wet_Debug/Values").at(1), 0.0);
    EXPECT_NEAR(dumped("Water_Elevation_Debug/Values").at(grid.ncells), 7.0, 1e-5);
    EXPECT_NEAR(dumped("D16/Values").at(0), 0.1414214 * std::pow(4.0, 0.16), 1e-4);
    EXPECT_EQ(dumped("Wind_Stress_Debug/Values").at(1), 0.25);

    for (int step = 0; step < 12; ++step) diag_repeated_step();
    EXPECT_EQ(dumped("Wet_Debug/Times").size(), 2u + 10u);
    diag_output();  // of the step that ends the run
    EXPECT_EQ(dumped("Wet_Debug/Times").size(), 2u + 11u);
}

TEST_F(Groups, Summary) {
    salinity.calc_salinity = true;
    run.card_dir = "";
    take_cards(output_cards,
               "OUTPUT_PATH ''\nFLOW_OBS_CELLS_BEGIN\n3\nFLOW_OBS_CELLS_END\nFLOW_RATE_INCREMENT 900\n"
               "SAVE_POINT Pier 7 5 -15.5 SALT\n");
    start_output();
    EXPECT_EQ(console_of(output_print), R"(
Global Output
  Simulation Label:             Simulation
  Water Level File:             bay_wse.h5
  Current Velocity File:        bay_vel.h5
  Transport File:               bay_trans.h5
Observation Cells:              ON
  Flow rate increment:         900.00 sec
Save Points:                    ON
  Group:                        SALINITY
  Number of variables:           1
    Variable:                   salt
      File:                     bay_salt.sp
      Units:                    ppt
  Number of Points:               1
  Point ID:                    "Pier"
    Cell:                           7
    Coordinates:                     5.000     -15.500 m
)");
}

// Deep water, waves along x: Sxx = E / 2 with E = g H^2 / 16.
TEST_F(Groups, TheCheckOfTheWaveForcingFollowsTheRadiationStress) {
    flow.iwet.fill(1);
    make_stencils();
    make_waves();
    wave_forcing.Wlen.fill(0.0f), wave_forcing.wunitx.fill(1.0f), wave_forcing.wunity.fill(0.0f);
    for (int i = 1; i <= grid.ncells; ++i) wave_forcing.Whgt(i) = std::sqrt(0.1f * grid.x(i));
    EXPECT_EQ(console_of(nan_check_waves), "");
    EXPECT_NEAR(wave_forcing.wavstrx(16), -0.5 * 9.81 / 16 * 0.1, 1e-6);
    EXPECT_NEAR(wave_forcing.wavstry(16), 0.0, 1e-6);
}

}  // namespace
}  // namespace kor
