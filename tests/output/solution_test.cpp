// From the settings to the files: which groups are written, when, and what the files hold.
#include <gtest/gtest.h>

#include <cmath>
#include <csignal>

#include "base/interruption.h"
#include "output_fixture.h"

namespace kor {
namespace {

using Solution = output_test;

TEST_F(Solution, GroupsFollowTheirListsAndTheModulesOfTheRun) {
    using list = std::vector<double>;
    const auto text = [](int g) {  // times and file of a group
        const output_group& group = out.groups(g);
        std::string line = group.on ? "" : "off ";
        for (double time : group.times) line += std::to_string(int(time)) + " ";
        return line + fileparts(group.file).name;
    };
    const struct {
        const char* what;
        void (*set)();
        int group;
        const char* expected;
    } cases[] = {
        {"no list", [] {}, group_wse, "off bay_wse"},
        {"a list without times", [] { out.groups(group_wse).list_no = 4; }, group_wse, "off bay_wse"},
        {"out of order", [] { out.groups(group_wse).list_no = 2; }, group_wse, "1 2 3 bay_wse"},
        {"old cards", [] { out.groups(group_vel).list_no = 1, run.input_version = 3.7f; }, group_vel,
         "0 12 bay_sol"},
        {"no sediment", [] { out.groups(group_sed).list_no = 1; }, group_sed, "off bay_sed"},
        {"sediment at the times of transport",
         [] { out.groups(group_trans).list_no = 1, sed.calc_sedtrans = true; }, group_sed, "0 12 bay_trans"},
        {"bed composition with the morphology",
         [] { out.groups(group_morph).list_no = 1, sed.calc_sedtrans = true, sed.single_grain_size = false; },
         group_bedcomp, "0 12 bay_morph"},
        {"one grain size", [] { out.groups(group_bedcomp).list_no = 1, sed.calc_sedtrans = true; },
         group_bedcomp, "off bay_bedcomp"},
        {"wave details with the waves",
         [] { out.groups(group_wave).list_no = 1, out.wave_details_output = steer.have_wave_sim = true; },
         group_waveadv, "0 12 bay_wave"},
        {"wind", [] { out.groups(group_met).list_no = 1, wind.wind_curve_on = true; }, group_met,
         "0 12 bay_met"},
        {"friction with the velocity",
         [] { out.groups(group_vel).list_no = 1, out.mean_bed_shear_output = true; }, group_fric,
         "0 12 bay_vel"},
    };
    for (const auto& c : cases) {
        output_default();
        run.input_version = 4.1f;
        sed = sed_state{};
        steer_default();
        wind = wind_state{};
        out.time_lists(1) = list{0, 12};
        out.time_lists(2) = list{3, 1, 2};
        c.set();
        output_init();
        EXPECT_EQ(text(c.group), c.expected) << c.what;
    }
    out.groups(group_vel).list_no = 5;
    EXPECT_NE(fatal_message(output_init).find("VEL"), std::string::npos);
}

TEST_F(Solution, AColdStartRemovesOldResultsAndAHotStartKeepsThem) {
    const std::string wse = folder.file("bay_wse.h5"), vel = folder.file("bay_vel.h5"),
                      sol = folder.file("bay_sol.h5"), diag = folder.file("bay_diag.h5");
    out.time_lists(1) = {0.0};
    out.groups(group_wse).list_no = 1;
    for (const bool cold : {false, true}) {
        for (const char* name : {"bay_wse.h5", "bay_vel.h5", "bay_sol.h5", "bay_diag.h5"})
            folder.write(name, "old");
        hotstart.cold_start = cold;
        start_output();
        EXPECT_EQ(file_exists(wse), !cold);
        EXPECT_EQ(file_exists(sol), !cold);
        EXPECT_FALSE(file_exists(diag));
        EXPECT_TRUE(file_exists(vel));  // of a group that this run does not write
    }
}

TEST_F(Solution, TheClockMeetsEachListedTimeOnce) {
    const struct {
        int scheme;
        float dt, start;
        std::vector<double> listed;
        std::vector<float> written;
    } cases[] = {
        {0, 600, 0, {0, 1, 2}, {0, 1, 2}},
        {0, 600, 1, {0, 1, 2}, {1, 2}},
        // Steps of 0.25 h: off by up to a third or half of that
        {0, 900, 0, {0.3, 1.0, 1.375, 9}, {0.3f, 1.0f}},
        {1, 900, 0, {0.3, 1.05, 1.13, 1.4}, {0.3f, 1.05f, 1.13f, 1.4f}},
        {0, 900, 0, {1.0, 1.01, 1.02}, {1.0f}},
        // After a year single precision has no two steps of 2 s in a row.
        {0, 2, 8760, {8760 + 4 / 3600.0, 8760 + 6 / 3600.0}, {8760 + 4 / 3600.0f, 8760 + 6 / 3600.0f}},
    };
    for (const auto& c : cases) {
        timing = time_state{};
        timing.solution_scheme = c.scheme;
        timing.dt = c.dt;
        set_clock(c.start);
        out.time_lists(1) = c.listed;
        out.groups(group_wse).list_no = 1;
        start_output();
        std::vector<float> written;
        for (int step = 0; step <= 12; ++step) {
            set_clock(c.start + step * double(c.dt) / 3600.0);
            const bool due = output_time_check(group_wse);
            const float stamp = timing.time_hrs;
            if (due) written.push_back(stamp);
            EXPECT_EQ(output_time_check(group_wse), due);  // the next writer gets the same answer
            EXPECT_EQ(timing.time_hrs, stamp);
            EXPECT_TRUE(!due || timing.time_sec == stamp * 3600.0f);
        }
        EXPECT_EQ(written, c.written);
    }
}

TEST_F(Solution, AStepThatShrinksDoesNotWriteATimeAgain) {
    out.time_lists(1) = {1.0, 1.0, 1.1};
    out.groups(group_wse).list_no = 1;
    start_output();
    const auto due_after_step = [](float dt, float seconds) {
        timing.dt = dt;
        set_clock(seconds / 3600.0f);
        return output_time_check(group_wse);
    };
    EXPECT_TRUE(due_after_step(900.0f, 3400.0f));
    EXPECT_FALSE(due_after_step(225.0f, 3625.0f));  // nearer to the full hour than before
    EXPECT_TRUE(due_after_step(450.0f, 4075.0f));
}

TEST_F(Solution, FilesHoldTheFieldsAtTheListedTimes) {
    make_flow();
    flow.h(3) = 1.01f * flow.min_depth;  // land that takes part in the equations with its film alone
    timing.start_date[0] = 2014, timing.start_date[1] = 5, timing.start_date[2] = 20;
    out.sim_label = "Simulation";
    out.time_lists(1) = {0, 1};
    for (int g : {group_wse, group_vel}) out.groups(g).list_no = 1;
    out.time_lists(2) = {1};
    out.groups(group_eddy).list_no = 2;
    out.pressure_output = out.cell_area_output = out.streamwise_curvature_output = true;
    out.water_level_gradient_output = true;
    start_output();
    EXPECT_EQ(timing.ref_julian, 2456797.5);

    testing::internal::CaptureStdout();
    set_clock(0.0f);
    output_write();
    set_clock(0.5f);
    output_write();
    for (float& level : flow.eta) level += 0.5f;
    set_clock(1.01f);  // near enough
    output_write();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\n WRITING GLOBAL OUTPUT -   0.000 s\n\n WRITING GLOBAL OUTPUT -  1 hrs,  0 min,  36.000 s\n");

    using names = std::set<std::string>;
    EXPECT_EQ(datasets("bay_wse.h5"), (names{"Water_Elevation", "Pressure", "detax", "detay"}));
    EXPECT_EQ(datasets("bay_vel.h5"),
              (names{"Current_Magnitude", "Current_Velocity", "Streamwise_Curvature"}));
    EXPECT_EQ(datasets("bay_visc.h5"), names{"Eddy_Viscosity"});
    EXPECT_EQ(datasets("bay_sol.h5"), names{"Cell_Area"});
    EXPECT_EQ(values("bay_wse.h5", "Water_Elevation/Times"), (std::vector<double>{0.0, 1.0}));
    EXPECT_EQ(values("bay_visc.h5", "Eddy_Viscosity/Times"), std::vector<double>{1.0});

    const int n = grid.ncells_file;
    ASSERT_EQ(n, grid.ncells);
    const std::vector<double> level = values("bay_wse.h5", "Water_Elevation/Values"),
                              pressure = values("bay_wse.h5", "Pressure/Values"),
                              slope = values("bay_wse.h5", "detax/Values"),
                              current = values("bay_vel.h5", "Current_Velocity/Values"),
                              curvature = values("bay_vel.h5", "Streamwise_Curvature/Values"),
                              area = values("bay_sol.h5", "Cell_Area/Values");
    EXPECT_EQ(level[0], 1.0);
    EXPECT_EQ(level[1], -999.0);  // dry
    EXPECT_EQ(level[2], -999.0);
    EXPECT_EQ(current[2 * 2], -999.0);
    EXPECT_EQ(level[n + 4], 5.5);
    EXPECT_FLOAT_EQ(float(pressure[1]), 19.62f);
    EXPECT_FLOAT_EQ(float(slope[0]), 1.0f);
    EXPECT_FLOAT_EQ(float(current[2 * 7]), -turn * grid.y(8));
    EXPECT_FLOAT_EQ(float(current[2 * 7 + 1]), turn * grid.x(8));
    EXPECT_FLOAT_EQ(float(area[3]), 100.0f);
    // The wave flux is off, but its velocity always counts for the curvature.
    EXPECT_GT(curvature[7], 0.0);
}

TEST_F(Solution, EachSwitchAddsItsFields) {
    make_flow();
    interp_face_weights();
    der_default();
    der_init();
    const struct {
        bool out_state::*wanted;
        const char* name;
        cell_array<float> flow_state::*field;
        bool dry_cells_too;
    } cases[] = {
        {&out_state::pressure_residuals_output, "Pres_Norm_Res", &flow_state::pres_res, false},
        {&out_state::total_depth_output, "Total_Water_Depth", &flow_state::h, false},
        {&out_state::pres_grad_output, "dpx", &flow_state::dpx, true},
        {&out_state::pres_grad_output, "dpy", &flow_state::dpy, true},
        {&out_state::pres_cor_output, "Pressure_Correction", &flow_state::pp, true},
        {&out_state::pres_cor_grad_output, "dppx", &flow_state::dppx, true},
        {&out_state::pres_cor_grad_output, "dppy", &flow_state::dppy, true},
        {&out_state::vel_mag_output, "Current_Magnitude", &flow_state::uv, false},
        {&out_state::velocity_gradient_output, "dux", &flow_state::dux, false},
        {&out_state::velocity_gradient_output, "duy", &flow_state::duy, false},
        {&out_state::velocity_gradient_output, "dvx", &flow_state::dvx, false},
        {&out_state::velocity_gradient_output, "dvy", &flow_state::dvy, false},
        {&out_state::velocity_residuals_output, "Vx_Norm_Res", &flow_state::velx_res, false},
        {&out_state::velocity_residuals_output, "Vy_Norm_Res", &flow_state::vely_res, false},
    };
    const auto write_with = [&](bool out_state::*wanted) {
        output_default();
        run.input_version = 0.0f;  // one file for all groups
        out.time_lists(1) = {0};
        out.groups(group_wse).list_no = out.groups(group_vel).list_no = 1;
        out.*wanted = true;
        start_output();
        output_write();
    };
    const auto written = [&](const std::string& name) { return values("bay_sol.h5", name + "/Values"); };
    float mark = 0.0f;
    for (const auto& c : cases) {
        (flow.*c.field).fill(++mark);
        write_with(c.wanted);
        EXPECT_EQ(written(c.name).at(0), mark) << c.name;
        EXPECT_EQ(written(c.name).at(1), c.dry_cells_too ? mark : -999.0) << c.name;
    }

    // The derived ones, in a cell with wet cells all around
    constexpr int cell = 16;
    for (int i = 1; i <= grid.ncells_total; ++i) {
        flow.dux(i) = 1.0f * grid.x(i), flow.duy(i) = 2.0f * grid.y(i);
        flow.dvx(i) = 3.0f * grid.x(i), flow.dvy(i) = 4.0f * grid.y(i);
    }
    write_with(&out_state::velocity_curvature_output);
    double curvature = 0.0;
    for (const char* name : {"d2udx2", "d2udy2", "d2vdx2", "d2vdy2"})
        EXPECT_NEAR(written(name).at(cell - 1), ++curvature, 1e-4) << name;

    timing.temporal_scheme = scheme_two_level;
    flow.h(cell) = 4.0f, flow.h1(cell) = 3.0f;  // a quarter of its water has come from nowhere
    write_with(&out_state::vol_res_output);
    EXPECT_NEAR(written("Vol_Per_Err").at(cell - 1), 25.0, 1e-4);
}

TEST_F(Solution, TheCurrentIsWhatTheWaveFluxLeaves) {
    make_flow();
    flow.wave_mass_flux = true;
    out.time_lists(1) = {0};
    out.groups(group_vel).list_no = 1;
    out.total_vel_output = out.total_vel_mag_output = true;
    start_output();
    output_write();
    const std::vector<double> current = values("bay_vel.h5", "Current_Velocity/Values"),
                              total = values("bay_vel.h5", "Total_Flux_Velocity/Values"),
                              speed = values("bay_vel.h5", "Total_Flux_Velocity_Magnitude/Values");
    EXPECT_FLOAT_EQ(float(current[14]), flow.u(8) - 0.125f);
    EXPECT_FLOAT_EQ(float(current[15]), flow.v(8) - 0.25f);
    EXPECT_FLOAT_EQ(float(total[15]), flow.v(8));
    EXPECT_FLOAT_EQ(float(speed[7]), flow.uv(8));

    // A circle of radius r about the origin has the curvature 1 / r.
    flow.us.fill(0.0f), flow.vs.fill(0.0f);
    out.streamwise_curvature_output = true;
    start_output();
    output_write();
    EXPECT_NEAR(values("bay_vel.h5", "Streamwise_Curvature/Values")[7],
                1.0 / std::hypot(grid.x(8), grid.y(8)), 1e-6);
}

TEST_F(Solution, TecplotFilesFollowTheStepCount) {
    make_flow();
    steer.steer_run_mode = run_flow;
    out.tecplot_files_output = true;
    start_output();
    int snapshots = 0;
    for (timing.ntime = 0; timing.ntime <= 24; ++timing.ntime) {
        set_clock(float(timing.ntime));
        file_delete(out.tecplot_dat_file);
        output_write();
        snapshots += file_exists(out.tecplot_dat_file);
    }
    EXPECT_EQ(snapshots, 13);
    const std::string history = read_text_file(out.tecplot_his_file);  // while it is still open
    const int zones = count_of(history, "zone t=");
    EXPECT_EQ(zones, 3);
}

int stops = 0;

TEST(Interruption, WaitsUntilTheFileIsWhole) {
    const auto usual = std::signal(SIGTERM, [](int) { ++stops; });
    {
        const interruption_later outer;
        {
            const interruption_later inner;
            std::raise(SIGTERM);
        }
        EXPECT_EQ(stops, 0);
    }
    EXPECT_EQ(stops, 1);
    std::raise(SIGTERM);
    EXPECT_EQ(stops, 2);
    std::signal(SIGTERM, usual);
}

}  // namespace
}  // namespace kor
