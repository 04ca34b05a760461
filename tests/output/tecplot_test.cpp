#include "output/solution/tecplot.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <vector>

#include "state/flow_state.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

using zone = std::map<std::string, std::vector<float>>;

// Reads a zone as a plotting program does: names, then a block of values for each.
zone read_zone(std::istream& in, std::string& zone_line) {
    std::vector<std::string> names;
    std::string line;
    std::getline(in, line);
    EXPECT_EQ(line, "title= \"KOR2D Results\"");
    while (std::getline(in, line) && line.substr(0, 4) != "zone")
        for (std::size_t start = 0; (start = line.find('"', start)) != std::string::npos;) {
            const std::size_t end = line.find('"', start + 1);
            names.push_back(line.substr(start + 1, end - start - 1));
            start = end + 1;
        }
    zone_line = line;
    std::getline(in, line);
    EXPECT_EQ(line, "i = " + std::to_string(grid.ncells_total));
    zone blocks;
    for (const std::string& name : names) {
        blocks[name].resize(grid.ncells_total);
        for (float& value : blocks[name]) in >> value;
    }
    EXPECT_TRUE(in) << "fewer values than names";
    EXPECT_EQ(blocks.size(), names.size());
    std::getline(in, line);
    return blocks;
}

struct Tecplot : testing::Test {
    temp_folder folder;
    std::string zone_line;

    void SetUp() override {
        make_cartesian_grid(4, 3);
        // Each field with a value of its own.
        float value = 0.0f;
        for (auto* field : {&flow.u, &flow.v, &flow.uv, &flow.h, &flow.p, &fric.taubm, &flow.vis, &sed.Ct,
                            &salinity.sal, &wave_forcing.wavestrx, &wave_forcing.wavestry, &wave_forcing.Whgt,
                            &wave_forcing.Wper, &wave_forcing.Worb, &wave_forcing.Wang, &wave_forcing.wdiss,
                            &wind.windstrx, &wind.windstry, &wind.atm_pres})
            field->alloc(grid.ncells_total, value += 0.1f);
        flow.p.fill(9.81f);
        flow.iwet.alloc(grid.ncells_total, 1);
        out.tecplot_dat_file = folder.file("bay_tecplot.dat");
        switch_all(false);
    }
    void TearDown() override {
        switch_all(false);
        out = out_state{};
        timing = time_state{};
        steer = steer_state{};
        wind = wind_state{};
    }
    void switch_all(bool on) {
        sed.calc_sedtrans = salinity.calc_salinity = wind.wind_curve_on = wind.pres_field_on = on;
        steer.steer_run_mode = on ? run_steered : run_wave_datasets;
    }
    zone snapshot() {
        tecplot_write_snapshot();
        std::istringstream in(read_text_file(out.tecplot_dat_file));
        const zone blocks = read_zone(in, zone_line);
        EXPECT_EQ(in.peek(), EOF);  // one zone alone
        return blocks;
    }
};

TEST_F(Tecplot, SnapshotHoldsTheGroupsThatAreOn) {
    switch_all(true);
    flow.h(2) = 1.01f * flow.min_depth;  // a film
    zone now = snapshot();
    EXPECT_EQ(zone_line, "zone f=block,");
    EXPECT_EQ(now.size(), 23u);
    EXPECT_EQ(now["x"][1], grid.x(2));
    EXPECT_EQ(now["v"][0], flow.v(1));
    EXPECT_FLOAT_EQ(now["zs"][0], 1.0f);
    EXPECT_EQ(now["iwet"][5], 1.0f);
    EXPECT_EQ(now["iwet"][1], 0.0f);
    EXPECT_EQ(now["sed"][0], sed.Ct(1));
    EXPECT_EQ(now["waveangle"][0], wave_forcing.Wang(1));
    EXPECT_EQ(now["wavediss"][0], wave_forcing.wdiss(1));
    EXPECT_EQ(now["pressatm"][0], wind.atm_pres(1));
    wind.windstry.release();  // a wind curve alone needs no fields
    wind.windstry_curve = 0.5f;
    EXPECT_EQ(snapshot()["tauwindy"][3], 0.5f);
    switch_all(false);
    EXPECT_EQ(snapshot().size(), 11u);
}

TEST_F(Tecplot, HistoryGrowsByAZone) {
    switch_all(true);
    const std::string file = folder.file("bay_tecplot.his");
    text_output history(file);
    for (float hours : {0.0f, 1.5f}) {
        timing.time_sec = 3600.0f * hours;
        flow.u.fill(hours);
        tecplot_write_history(history);
    }
    std::istringstream in(read_text_file(file));  // while the run goes on
    EXPECT_EQ(read_zone(in, zone_line)["u"][0], 0.0f);
    zone second = read_zone(in, zone_line);
    EXPECT_EQ(zone_line, "zone t=\"1.5\",    f=block,");
    EXPECT_EQ(second["u"][0], 1.5f);
    EXPECT_EQ(second.count("wavangle"), 1u);
    EXPECT_EQ(in.peek(), EOF);
}

}  // namespace
}  // namespace kor
