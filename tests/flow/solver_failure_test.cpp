#include <gtest/gtest.h>

#include <algorithm>

#include "base/messages.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

int line_count(const std::string& text) { return int(std::count(text.begin(), text.end(), '\n')); }

// The line below a label
std::string values_of(const std::string& report, const std::string& label) {
    const std::size_t at = report.find("\n " + label + "\n");
    if (at == std::string::npos) return "no label";
    const std::size_t start = at + label.size() + 3;
    return report.substr(start, report.find('\n', start) - start);
}

TEST(SolverFailure, ShowsTheStateOfTheCell) {
    const temp_folder folder;
    make_cartesian_grid(3, 3);
    const int n = grid.ncells_total, cell = 2;
    flow = flow_state{};
    timing = time_state{};
    timing.flow_iter = 12;
    flow_alloc();
    fric.cfrict.alloc(n, 0.003f);
    fric.uelwc.alloc(n, 0.5f);
    flow.p(cell) = 9.81f;
    for (int k = 1; k <= 4; ++k) flow.flux(k, cell) = float(k);
    for (int i = 1; i <= n; ++i) flow.h(i) = float(i);

    sed.single_grain_size = false;
    sed.nsed = 3;
    for (auto* a : {&sed.alphat, &sed.dzb}) a->alloc(n);
    for (auto* a : {&sed.dzbk, &sed.Sb, &sed.varsigma, &sed.CtstarP, &sed.btk, &sed.btk1, &sed.Ctk, &sed.Ctk1,
                    &sed.pbk1, &sed.rsk, &sed.db, &sed.db1})
        a->alloc(n, 3);
    sed.wsfall.alloc(3);
    sed.pbk.alloc(n, 3, 2);
    for (int ks = 1; ks <= 3; ++ks) sed.Ctk(cell, ks) = 10.0f * float(ks);

    const auto report = [&](int equation, int mode) {
        steer.steer_run_mode = mode;
        diag_file = folder.file("log.txt");
        log_restart();
        diag_solver_failure(cell, equation);
        return read_text_file(diag_file);
    };
    const std::string pressure = report(eq_pressure, run_flow);
    EXPECT_TRUE(
        pressure.starts_with("\n ERROR in solving the pressure equation\n Iteration: 12\n Cell ID: 2\n"));
    EXPECT_NE(pressure.find("\n  i:  2 , j:  1\n"), std::string::npos);
    EXPECT_EQ(values_of(pressure, "zb(i),p(i)*gravinv,pp(i),h(i),h1(i)"), " -5 1 0 2 0");
    EXPECT_EQ(values_of(pressure, "(flux(k,i),k=1,ncface(i))"), " 1 2 3 4");
    // h is the cell's number here; a dummy cell has none in the grid file.
    EXPECT_EQ(values_of(pressure, "h(cell2cell(1:ncface(i),i)"), " 10 3 11 1");
    EXPECT_EQ(values_of(pressure, "cell2cell(1:ncface(i),i)"), " 0 3 0 1");
    EXPECT_EQ(line_count(pressure), 6 + 2 * 19);

    const std::string sediment = report(eq_sediment, run_flow);
    EXPECT_EQ(values_of(sediment, "(Ctk(i,ks),ks=1,nsed)"), " 10 20 30");
    EXPECT_EQ(line_count(sediment), 6 + 2 * (19 + 14));

    for (auto* a : {&wave_forcing.Whgt, &wave_forcing.Wper, &wave_forcing.Wlen, &wave_forcing.wavestrx,
                    &wave_forcing.wavestry, &wave_forcing.wunitx, &wave_forcing.wunity, &wave_forcing.Worb,
                    &wave_forcing.Worbrep})
        a->alloc(n, 2.5f);
    EXPECT_EQ(values_of(report(eq_salinity, run_steered), "Whgt(i),Wper(i),Wlen(i)"), " 2.5 2.5 2.5");
    EXPECT_EQ(line_count(report(99, run_steered)), 5 + 2 * (19 + 5));

    diag_file.clear();
    wave_forcing = {};
    sed = {};
    fric = {};
    flow = {};
    steer_default();
}

}  // namespace
}  // namespace kor
