// A flow grid and a wave grid with the coupling between them, but without the wave model: a test puts the
// waves into its record by hand.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <optional>

#include "base/run_state.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"
#include "support/every_grid.h"
#include "support/flow_run.h"
#include "wave/pass/pass_storage.h"

namespace kor {

inline constexpr double degree = std::numbers::pi / 180.0;

struct wave_grid_options {
    int ni = 12, nj = 10;
    float cell_size = 10.0f, depth = 5.0f;
    double x0 = 0.0, y0 = 0.0, angle = 0.0;
};

class two_grids {
  protected:
    ~two_grids() {
        wave = {};
        exchange = {};
        wave_forcing = {};
        sed.zb0 = {};
        roller_default();
        run_default();
    }

    // Once the flow grid is made: still water on it.
    void start_flow() {
        flow_model.emplace(10.0f);
        flow_model->start([](double, double) { return 0.0; });
        run.card_dir = steer.wave_dir = folder.file("");
        steer.wave_stress_smooth_iter = steer.wave_breaking_smooth_iter = 0;
        steer.wave_dissipation_smooth_iter = steer.wave_period_smooth_iter = 0;
    }

    void lay_wave_grid(const wave_grid_options& options = {}) {
        wave = {};
        wave.ni = options.ni;
        wave.nj = options.nj;
        wave.dx_in.alloc(wave.ni, options.cell_size);
        wave.dy_in.alloc(wave.nj, options.cell_size);
        wave.wave_origin_x = options.x0;
        wave.wave_origin_y = options.y0;
        wave.wave_grid_angle = float(options.angle);
        wave.depth_base.alloc(wave.ni, wave.nj, options.depth);
        for (auto* field : {&wave.level_base, &wave.curr_u_base, &wave.curr_v_base})
            field->alloc(wave.ni, wave.nj);
        wave.dry_base.alloc(wave.ni, wave.nj);
        for (auto* share : {&wave.curr_u_share, &wave.curr_v_share}) share->alloc(wave.ni, wave.nj, 1.0f);
        wave.zelb_file = folder.file("waves.h5");
        begin_pass(lower_left);
    }
    static void begin_pass(int corner) {
        wave_alloc_pass(corner);
        wave.tot_depth.fill(wave.depth_base(1, 1));
    }

    static void couple() {
        steer.steer_run_mode = run_steered;
        steer.wave_run_count = 1;
        steer_alloc();
        steer_init();
        intpcoef_flow2wave();
        intpcoef_wave2flow();
        roller_grid_init();
    }

    // Both grids with 10 m cells, the same ones, 5 m deep.
    void couple_equal_grids(int ni, int nj) {
        make_cartesian_grid(ni, nj, {.uniform = true});
        start_flow();
        lay_wave_grid({.ni = ni, .nj = nj});
        couple();
    }

    temp_folder folder;
    std::optional<flow_run> flow_model;
};

}  // namespace kor
