// Saving a state, reading saved and prepared ones, and what follows from them.
#include <sys/resource.h>

#include <csignal>

#include "datafile/zelb.h"
#include "io/datasets.h"
#include "output/dataset_table.h"
#include "output_fixture.h"

namespace kor {
namespace {

struct HotStart : output_test {
    HotStart() {
        make_flow();
        timing.dt_base = timing.dt;
        timing.time_end = 1e6f;
        hotstart.ic_file = hotstart.hotstart_file;
        hotstart.cold_start = false;
        start_output();
    }
    void prepare(const std::string& name, const cell_field& values, float hours = 2.0f) const {
        dset_write_scalar(hotstart.ic_file, "Datasets/", name, values.values(), "", hours, all_cells);
    }
    void prepare(const std::string& name, float value, float hours = 2.0f) const {
        prepare(name, uniform(value), hours);
    }
    void start_afresh() {
        file_delete(hotstart.ic_file);
        hotstart_default();
        hotstart.ic_file = hotstart.hotstart_file;
    }
    // Of a text file for this grid: a step of zeros and one with the values, where cell 3 is flagged dry or
    // not.
    static std::string text_block(const std::string& name, const std::string& value, bool flags, int n = 30) {
        const bool vector = has(value, " ");
        std::string block = (vector ? "BEGVEC\nND " : "BEGSCL\nND ") + std::to_string(n) + "\nNAME " + name;
        block += "\nTS 0 0\n" + std::to_string(vector ? 2 * n : n) + "*0\n";
        block += flags ? "TS 1 1\n1 1 0 27*1\n" : "TS 0 1\n";
        for (int j = 0; j < n; ++j) block += value + "\n";
        return block + "ENDDS\n";
    }
    std::size_t files() const {
        return std::distance(std::filesystem::directory_iterator(folder.path()), {});
    }
};

TEST_F(HotStart, IsWrittenWhenAStepEndsAtItsTime) {
    const struct {
        const char* cards;
        double dt, start;
        int writes;  // in 12 steps
    } cases[] = {
        {"HOT_START_TIME 1", 900, 0, 1},
        {"HOT_START_TIME 1", 700, 0, 0},
        {"HOT_START_INTERVAL 0.1", 360, 0, 12},
        {"HOT_START_INTERVAL 0.1", 120, 3.6e7, 4},
        {"HOT_START_INTERVAL 0.1", 2, 3.6e7 - 12, 1},
        {"HOT_START_INTERVAL 0", 360, 0, 0},
        {"HOT_START_INTERVAL 1\nHOT_START_TIME 20 min", 600, 0, 3},
    };
    for (const auto& c : cases) {
        start_afresh();
        take_cards(hotstart_cards, c.cards);
        timing.dt = float(c.dt);
        int writes = 0;
        for (int step = 1; step <= 12; ++step) {
            timing.time_sec_dp = c.start + step * c.dt;
            writes += has(console_of(hotstart_write), "Writing Hotstart File at: ");
        }
        EXPECT_EQ(writes, c.writes) << c.cards << " " << c.dt;
        EXPECT_EQ(files(), std::size_t(writes > 0));
    }
}

TEST_F(HotStart, AFailedWriteKeepsTheLastState) {
    hotstart_write_now();
    const std::string last = text("Hot_Start.h5");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit little = {last.size() - 2000, usual.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    set_clock(1.0f);
    std::streambuf* console = std::cout.rdbuf(nullptr);  // it may be a file too
    setrlimit(RLIMIT_FSIZE, &little);
    fatal_message(hotstart_write_now);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::cout.rdbuf(console);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(text("Hot_Start.h5") == last);
    EXPECT_EQ(files(), 1u);

    hotstart.hotstart_write_on = true;
    output_begin();
    EXPECT_EQ(files(), 1u);
    hotstart.cold_start = true;
    output_begin();
    EXPECT_EQ(files(), 0u);
}

TEST_F(HotStart, ReadsWhatItHasSaved) {
    make_sediment(2, 2);
    salinity.calc_salinity = true;
    salinity.sal.alloc(grid.ncells_total, 12.0f);
    sed.pbk(1, 1, 2) = 0.25f, sed.pbk(1, 2, 2) = 0.75f, sed.db(1, 2) = 0.125f, grid.zb(1) = -4.0f;
    sed.btk(2, 2) = 0.5f;
    const double after_a_year = 8760 + 2 / 3600.0;
    set_clock(after_a_year);
    hotstart_write_now();
    EXPECT_EQ(datasets("Hot_Start.h5", "Datasets"),
              (std::set<std::string>{"Water_Pressure", "Water_Elevation", "Current_Velocity", "Depth",
                                     "Concentration_1", "Concentration_2", "Load_Correction_1",
                                     "Load_Correction_2", "Thickness_(1)", "Thickness_(2)", "Fraction_1(1)",
                                     "Fraction_2(1)", "Fraction_1(2)", "Fraction_2(2)", "Salinity"}));
    const flow_state saved = flow;
    make_flow();
    make_sediment(2, 2);
    for (auto* field : {&flow.p, &flow.u, &flow.v, &salinity.sal}) field->fill(0.0f);
    sed.Ctk.fill(0.0f);
    EXPECT_FALSE(has(console_of(ic_read), "WARNING"));
    EXPECT_DOUBLE_EQ(hotstart.ic_time, after_a_year);
    EXPECT_TRUE(hotstart.wse_read && hotstart.pres_read && !hotstart.flux_read &&
                !hotstart.conc_to_equilibrium);
    for (int i = 1; i <= grid.ncells; ++i)
        ASSERT_TRUE(flow.p(i) == saved.p(i) && flow.u(i) == saved.u(i) && flow.v(i) == saved.v(i)) << i;
    EXPECT_EQ(salinity.sal(2), 12.0f);
    EXPECT_EQ(sed.Ctk1(2, 2), 2.0f);
    EXPECT_TRUE(sed.btk_read && sed.btk(2, 2) == 0.5f);
    EXPECT_EQ(sed.pbk(1, 2, 2), 0.75f);
    EXPECT_EQ(sed.db1(1, 2), 0.125f);
    EXPECT_NEAR(sed.d50(1), sed.sed_bounds(2), 1e-8);
    EXPECT_EQ(grid.zb(grid.cell2cell(side_west, 1)), -4.0f);
    EXPECT_EQ(files(), 1u);
}

TEST_F(HotStart, AMeshKeepsTheValuesOfItsCells) {
    const auto start = [] {
        const auto ridges = [](double x, double y) { return 5.0 + std::sin(x / 7.0) * std::cos(y / 5.0); };
        make_mesh_grid(6, 5, {.depth = ridges});
        node_weights_init();
        flow_alloc();
        make_sediment(1, 1);
        sed.hardbottom_elev.alloc(grid.ncells_total, no_hardbottom);
    };
    start();
    const cell_array<float> bed = grid.zb;
    for (int i = 1; i <= grid.ncells; ++i) {
        grid.zb(i) -= 0.25f * float(i % 3);
        flow.u(i) = float(i % 2);
        flow.v(i) = float(i % 5);
    }
    const cell_array<float> saved_bed = grid.zb;
    hotstart_write_now();
    start();
    console_of(ic_read);
    for (int i = 1; i <= grid.ncells; ++i) {
        EXPECT_EQ(grid.zb(i), saved_bed(i)) << i;
        EXPECT_TRUE(flow.u(i) == float(i % 2) && flow.v(i) == float(i % 5)) << i;
    }

    // A pit that has been dredged at some nodes since then changes only the cells that touch them.
    constexpr int pit = 8;
    const auto touches_pit = [](int i) {
        const auto is_of_pit = [](int node) {
            for (int k = 1; k <= grid.ncface(pit); ++k)
                if (grid.cell2node(k, pit) == node) return true;
            return false;
        };
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (is_of_pit(grid.cell2node(k, i))) return true;
        return false;
    };
    prepare("Depth", [&](int i) { return (i == pit ? 1.0f : 0.0f) - saved_bed(i); });
    start();
    console_of(ic_read);
    for (int i = 1; i <= grid.ncells; ++i) {
        const float dredged = saved_bed(i) - grid.zb(i);
        EXPECT_TRUE(touches_pit(i) ? dredged > 0.03f && dredged < 1.0f : dredged == 0.0f)
            << i << " " << dredged;
    }

    // A bed that has been lowered everywhere keeps its relief: the saved one, or that of the mesh where the
    // file has none.
    constexpr int rock = pit;
    const auto expect_lowered = [&](const cell_array<float>& from) {
        prepare("Depth", [&](int i) { return 0.25f - from(i); });
        start();
        sed.hardbottom_elev(rock) = bed(rock) - 0.1f;
        console_of(ic_read);
        for (int i = 1; i <= grid.ncells; ++i)
            EXPECT_NEAR(grid.zb(i), i == rock ? bed(i) - 0.1f : from(i) - 0.25f, 1e-5) << i;
    };
    expect_lowered(saved_bed);
    start_afresh();
    start();
    prepare("Water_Pressure", 0.0f);
    expect_lowered(bed);

    // Prepared depths count as those of the mesh file do.
    start_afresh();
    start();
    {
        std::vector<float> dredged;
        for (const float zb : grid.zbnode) dredged.push_back(1.0f - zb);
        zl_file file;
        zl_group dataset;
        zlCreateFile(hotstart.ic_file, file.out(), true);
        zlCreateScalarDataset(file, "Datasets/Depth", "m", "Hours", -1, dataset.out());
        zlWriteScalarTimestep(dataset, 0.0, grid.nnodes, dredged.data());
    }
    console_of(ic_read);
    for (int i = 1; i <= grid.ncells; ++i) EXPECT_NEAR(grid.zb(i), bed(i) - 1.0f, 1e-5) << i;
}

TEST_F(HotStart, SandPlacedAtNodesKeepsItsGrains) {
    make_mesh_grid(6, 5, {});
    node_weights_init();
    flow_alloc();
    make_sediment(2, 1);
    hotstart_write_now();
    // Coarse sand, 1 m thick, at every third node
    std::vector<float> thickness(grid.nnodes, 0.2f), fine(grid.nnodes, 1.0f), coarse(grid.nnodes, 0.0f);
    for (int n = 0; n < grid.nnodes; n += 3)
        thickness[n] = 1.2f, fine[n] = 1.0f / 6.0f, coarse[n] = 5.0f / 6.0f;
    {
        zl_file file;
        zlOpenFile(hotstart.ic_file, file.out(), false);
        for (const auto& [name, values] :
             {std::pair{"Thickness_(1)", thickness}, {"Fraction_1(1)", fine}, {"Fraction_2(1)", coarse}}) {
            zl_group dataset;
            zlCreateScalarDataset(file, std::string("Datasets/") + name, "m", "Hours", -1, dataset.out());
            zlWriteScalarTimestep(dataset, 0.0, grid.nnodes, values.data());
        }
    }
    console_of(ic_read);
    for (int i = 1; i <= grid.ncells; ++i) {
        int placed = 0;
        for (int k = 1; k <= grid.ncface(i); ++k) placed += (grid.cell2node(k, i) - 1) % 3 == 0;
        const float share = float(placed) / float(grid.ncface(i));
        EXPECT_NEAR(sed.db(i, 1) * sed.pbk(i, 2, 1), share, 1e-5f) << i;
        EXPECT_NEAR(sed.db(i, 1) * sed.pbk(i, 1, 1), 0.2f, 1e-5f) << i;
    }
}

TEST_F(HotStart, WithoutSandOnlyABedThatWasReadIsSaved) {
    sed = {};
    hotstart_write_now();
    EXPECT_FALSE(datasets("Hot_Start.h5", "Datasets").contains("Depth"));  // a changed grid still counts
    make_sediment(1, 1);
    grid.zb(1) = -4.0f;
    hotstart_write_now();
    for (int run = 1; run <= 2; ++run) {
        make_flow();
        sed = {};
        EXPECT_FALSE(has(console_of(ic_read), "WARNING"));
        EXPECT_EQ(grid.zb(1), -4.0f) << run;
        hotstart_write_now();
    }
}

TEST_F(HotStart, WarnsWhereItsBedHidesAChangedGridOrLiesInRock) {
    const auto start = [&](float grid_depth) {
        make_flow();
        make_sediment(1, 1);
        grid.zb(1) = -grid_depth;
        sed.zb0 = grid.zb;
        sed.hardbottom_elev.alloc(grid.ncells_total, no_hardbottom), sed.fixed_bed.alloc(grid.ncells_total);
        sed.hardbottom_cells.alloc(1, 3), sed.hardbottom_elev(3) = -5.5f;
        return console_of([] { ic_read(), sed.calc_sedtrans = false, hotstart_init(); });
    };
    make_sediment(1, 1);
    sed.zb0 = grid.zb;
    grid.zb(1) = -4.0f, grid.zb(3) = -7.0f;
    hotstart_write_now();
    EXPECT_FALSE(has(start(5.0f), "depths have changed"));
    EXPECT_EQ(sed.hardbottom_elev(3), -7.0f);
    const std::string console = start(8.0f);
    EXPECT_TRUE(has(console, "depths have changed since the state was saved") &&
                has(console, "Cells: 1, by up to 3 m"))
        << console;
    EXPECT_EQ(grid.zb(1), -4.0f);
}

TEST_F(HotStart, OtherSizeClassesAreRefused) {
    const auto message = [&](int classes) {
        make_sediment(classes, 2);
        return fatal_message(ic_read);
    };
    make_sediment(3, 2);
    hotstart_write_now();
    for (const int classes : {1, 2, 4}) EXPECT_TRUE(has(message(classes), "other size classes")) << classes;
    make_sediment(3, 2);
    sed.sed_diam(2) *= 1.1f;
    EXPECT_TRUE(has(fatal_message(ic_read), "other size classes"));

    // Without diameters the fractions tell how many there were.
    start_afresh();
    for (const char* name : {"Water_Pressure", "Fraction_1(1)", "Fraction_2(1)", "Fraction_3(1)"})
        prepare(name, 0.3f);
    for (const int classes : {2, 4}) EXPECT_TRUE(has(message(classes), "other size classes")) << classes;
}

TEST_F(HotStart, TakesWhatAPreparedFileHas) {
    hotstart.ic_file = folder.file("temp.h5");
    for (const float hours : {1.0f, 2.0f, 3.0f}) prepare("wse", 0.5f * hours, hours);
    prepare("u", 1.0f);
    prepare("Flux1", 7.0f);
    const std::string console = console_of(ic_read);
    for (const char* message : {"Datasets/wse", "Found multiple time steps in: ",
                                "Unable to find current velocities", " Solution file is missing"})
        EXPECT_TRUE(has(console, message)) << message;
    EXPECT_EQ(flow.p(4), 9.81f * 1.5f);
    EXPECT_EQ(flow.u(4), 0.0f);
    EXPECT_EQ(hotstart.ic_time, 3.0f);
    EXPECT_FALSE(hotstart.flux_read || hotstart.pres_read);
    EXPECT_EQ(files(), 1u);

    prepare("v", [](int i) { return i == 4 ? -999.0f : 2.0f; });
    prepare("Water_Pressure", 1.0f);
    for (const char* name : {"Flux2", "Flux3", "Flux4"}) prepare(name, 8.0f);
    EXPECT_TRUE(has(console_of(ic_read), "Change both, or delete Water_Pressure"));
    EXPECT_EQ(flow.p(4), 1.0f);
    EXPECT_TRUE(flow.u(4) == 1.0f && flow.v(4) == 0.0f && flow.v(5) == 2.0f);
    EXPECT_TRUE(hotstart.flux_read && flow.flux(1, 4) == 7.0f && flow.flux(4, 4) == 8.0f);
    EXPECT_EQ(hotstart.ic_time, 2.0f);
}

TEST_F(HotStart, MakesABedOfGrainSizes) {
    // The limits between the three classes lie at 0.283 and 0.566 mm.
    const struct {
        const char* what;
        std::vector<std::pair<const char*, float>> datasets;
        float finest_from, finest_to;
    } cases[] = {
        {"a part of the fractions", {{"Fraction_1(1)", 0.9f}}, 0.333f, 0.334f},
        {"a narrow distribution", {{"D35", 0.19f}, {"D50", 0.2f}, {"D90", 0.24f}}, 0.95f, 1.0f},
        {"no D90: the deviation of the cards", {{"D35", 0.19f}, {"D50", 0.2f}}, 0.5f, 0.8f},
        {"no D50", {{"D35", 0.19f}, {"D90", 0.24f}}, 0.333f, 0.334f},
    };
    for (const auto& c : cases) {
        start_afresh();
        make_sediment(3, 3);
        sed.bed_layer(1).sigma = 2.0f;
        prepare("Concentration", 6.0f);
        prepare("Thickness (1)", 0.3f);
        for (const auto& [name, value] : c.datasets) prepare(name, value);
        EXPECT_TRUE(has(console_of(ic_read), "Problem reading bed composition"));
        const float finest = sed.pbk(5, 1, 1);
        EXPECT_TRUE(finest >= c.finest_from && finest <= c.finest_to) << c.what << ": " << finest;
        EXPECT_EQ(sed.pbk(5, 1, 3), finest);
        EXPECT_FLOAT_EQ(sed.Ctk(5, 1), 6.0f * finest);
        EXPECT_NEAR(sed.Ctk(5, 1) + sed.Ctk(5, 2) + sed.Ctk(5, 3), 6.0f, 1e-5);
        for (int m = 1; m <= 3; ++m) EXPECT_EQ(sed.db(5, m), 0.25f * float(m));  // as on the cards
    }
}

TEST_F(HotStart, ReadsTheLastStepOfTextDatasets) {
    flow.iwet.fill(0);  // as in a closed basin before the start
    hotstart.ic_file =
        folder.write("ic.dat", text_block("water_elevation", "9", false) + text_block("WSE", "0.5", false) +
                                   text_block("Water_Velocity", "1 2", false));
    EXPECT_EQ(console_of(ic_read), "");
    EXPECT_TRUE(flow.p(3) == 9.81f * 0.5f && flow.u(3) == 1.0f && flow.v(3) == 2.0f);
    EXPECT_LT(hotstart.ic_time, 0.0f);

    folder.write("ic.dat", text_block("wse", "0.5", true) + text_block("Current_Velocity", "1 2", false));
    ic_read();
    EXPECT_TRUE(flow.iwet(3) == 0 && flow.v(3) == 0.0f && flow.v(4) == 2.0f);
}

TEST_F(HotStart, AFileOfAnotherGridOrADamagedOneStopsTheRunWithItsName) {
    const auto expect_stop = [&](const char* reason) {
        const std::string message = fatal_message(ic_read);
        EXPECT_TRUE(has(message, reason) && has(message, hotstart.ic_file)) << reason << "\n" << message;
        start_afresh();
    };
    expect_stop("Unable to find Initial Condition File");
    for (const int columns : {5, 7}) {
        make_cartesian_grid(columns, 5, {.uniform = true});
        prepare("wse", 0.0f);
        make_flow();
        expect_stop("Size of dataset does not match grid");
    }
    make_cartesian_grid(6, 5);  // as many cells, but some are land
    prepare("Water_Pressure", 0.0f);
    make_flow();
    expect_stop("has no value");
    prepare("wse", NAN);
    expect_stop("not a number");
    prepare("Current_Velocity", 0.0f);  // no vector
    expect_stop("cannot be read");
    hotstart_write_now();
    std::filesystem::resize_file(hotstart.ic_file, 3000);
    expect_stop("Could not open file");

    const std::pair<std::string, const char*> texts[] = {
        {text_block("wse", "0", false, 29), "Invalid initial conditions size"},
        {text_block("Water_Velocity", "0 0", false, 31), "does not match grid."},
        {text_block("wse", "0", false).substr(0, 60), "Problem reading scalar dataset"},
        {"BEGSCL\nND 30\nNAME wse\nENDDS\n", "No time step"},
        {"\x89HDF\r\n", "no text dataset"},
    };
    for (const auto& [content, reason] : texts) {
        hotstart.ic_file = folder.write("ic.H5", content);
        expect_stop(reason);
    }
}

TEST_F(HotStart, TheStateFollowsFromThePressure) {
    bnd_mwsevel_rec& open = bnd.mwsevel.emplace_back();
    open.ncells = 2;
    open.cells.alloc(2), open.faces.alloc(2, side_south);
    open.cells(1) = 1, open.cells(2) = 2;
    for (auto* start : {&open.wse_init, &open.wse_now, &open.u_init, &open.v_init}) start->alloc(2);
    bnd.cellstrings.push_back({bnd_kind_mwsevel, 2, open.cells, open.faces});
    prepare(
        "wse", [](int i) { return i == 2 ? -999.0f : 0.5f; }, 1000.1f);
    prepare("u", 3.0f, 1000.1f);
    prepare("v", 4.0f, 1000.1f);
    timing.dt_base = timing.dt = 120.0f;
    timing.duration_ramp = 2000.2f, timing.nramp = 100;
    steer.steer_run_mode = run_constant_waves;
    steer_alloc();
    sed.const_wave_height = 1.0f, sed.const_wave_period = 8.0f;
    EXPECT_TRUE(has(console_of([] { ic_read(), hotstart_init(); }), "  Hot Start Time:     1000.100 hours"));

    EXPECT_EQ(timing.time_sec_dp, 3600360.0);
    EXPECT_NEAR(timing.ramp, 0.5f, 1e-6);
    EXPECT_TRUE(flow.iwet1(1) == 1 && flow.uv(1) == 5.0f && flow.u1(1) == 3.0f);
    EXPECT_FLOAT_EQ(flow.h1(1), 5.5f);
    EXPECT_NEAR(wave_forcing.Worb(1), 0.59f, 0.02f);  // for the first friction
    EXPECT_TRUE(flow.iwet(2) == 0 && flow.eta(2) == -999.0f && flow.u(2) == 0.0f && flow.h(2) == 0.05f);
    EXPECT_NEAR(flow.p1(2), 9.81 * (0.05 - 1e-4 - 5.0), 1e-5);
    const int behind = grid.cell2cell(side_south, 1);
    EXPECT_TRUE(flow.p1(behind) == flow.p(1) && flow.v(behind) == 4.0f && flow.h(behind) == flow.h(1));
    EXPECT_FLOAT_EQ(open.wse_init(1), 0.5f);
    EXPECT_NEAR(open.wse_init(2), -4.95f, 1e-3);
    EXPECT_EQ(open.v_init(1), 4.0f);
}

}  // namespace
}  // namespace kor
