// For tests of the output: a case named "bay" in a folder of its own, and model states set by hand.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "base/files.h"
#include "base/run_state.h"
#include "coupling/steering.h"
#include "datafile/plain_hdf5.h"
#include "flow/flow.h"
#include "grid/grid.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "output/output.h"
#include "output/output_groups.h"
#include "state/boundary_state.h"
#include "state/fric_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"
#include "support/fatal_message.h"
#include "support/take_cards.h"
#include "support/test_grids.h"

namespace kor {

class output_test : public testing::Test {
  protected:
    output_test() {
        reset();
        run.card_dir = (folder.path() / "").string();
        run.case_name = "bay";
        run.input_version = 4.1f;
        output_default();
        hotstart_default();
        stat_default();
    }
    ~output_test() override { reset(); }

    static void reset() {
        run_default();
        flow_dealloc();
        flow_default();
        steer_default();
        steer.steer_run_mode = run_flow;
        sed = sed_state{};
        salinity = sal_state{};
        wind = wind_state{};
        wave_forcing = wave_forcing_state{};
        roller = roller_state{};
        fric = fric_state{};
        bnd = bnd_state{};
        stat_default();
        grid_default();
        output_default();
        hotstart_default();
    }

    static void start_output() {
        output_init();
        output_begin();
    }

    // A grid of 6 x 5 cells with a rigid rotation about the origin; cell 2 is dry.
    static constexpr float turn = 0.01f;  // 1/s
    void make_flow() {
        make_cartesian_grid(6, 5, {.uniform = true});
        timing.dt = 600.0f;
        flow_alloc();
        fric.taubm.alloc(grid.ncells_total);
        for (int i = 1; i <= grid.ncells_total; ++i) {
            flow.u(i) = -turn * grid.y(i), flow.v(i) = turn * grid.x(i);
            flow.uv(i) = std::hypot(flow.u(i), flow.v(i));
            flow.duy(i) = -turn, flow.dvx(i) = turn;
            flow.us(i) = 0.125f, flow.vs(i) = 0.25f;
            flow.p(i) = 9.81f * i, flow.eta(i) = float(i), flow.h(i) = 5.0f + i;
            flow.dpx(i) = 9.81f;
            flow.vis(i) = 0.5f;
        }
        flow.iwet(2) = 0, flow.eta(2) = -999.0f;
    }

    static void make_stencils() {
        node_weights_init();
        der_default();
        der_init();
    }

    // Classes of 0.2, 0.4, ... mm in equal shares; the other fields tell their class or layer.
    static void make_sediment(int classes, int layers) {
        const int n = grid.ncells_total;
        sed.calc_sedtrans = true;
        sed.single_grain_size = classes == 1;
        sed.nsed = classes, sed.nlay = layers;
        sed.bed_layers.resize(layers);
        sed.sed_diam.alloc(classes);
        sed.sed_bounds.alloc(classes + 1), sed.sed_bounds_ln.alloc(classes + 1);
        for (int k = 1; k <= classes + 1; ++k) {
            sed.sed_bounds(k) = 1e-4f * std::sqrt(2.0f) * float(1 << (k - 1));
            sed.sed_bounds_ln(k) = std::log(sed.sed_bounds(k));
            if (k <= classes) sed.sed_diam(k) = 1e-4f * float(1 << k);
        }
        for (auto* field : {&sed.d50, &sed.d90, &sed.Ct, &sed.Ctstar, &sed.rs, &sed.sed_qtx, &sed.sed_qty,
                            &sed.conc_res, &sed.zb0, &sed.zb1, &sed.alphat})
            field->alloc(n);
        for (auto* field : {&sed.Ctk, &sed.Ctk1, &sed.Ctkstar, &sed.btk, &sed.sed_beta_s, &sed.sed_epsv,
                            &sed.sed_qwave, &sed.pbk1}) {
            field->alloc(n, classes);
            for (int k = 1; k <= classes; ++k) std::fill_n(&(*field)(1, k), n, float(k));
        }
        sed.pbk.alloc(n, classes, layers, 1.0f / float(classes));
        sed.db.alloc(n, layers);
        for (int m = 1; m <= layers; ++m) std::fill_n(&sed.db(1, m), n, 0.25f * float(m));
        sed.db1 = sed.db;
    }

    // 2 m high, travelling along (0.6, 0.8)
    static void make_waves() {
        steer.have_wave_sim = true;
        steer.steer_run_mode = run_steered;
        steer_alloc();
        wave_forcing.Whgt.fill(2.0f), wave_forcing.Wper.fill(8.0f), wave_forcing.Wlen.fill(60.0f);
        wave_forcing.wunitx.fill(0.6f), wave_forcing.wunity.fill(0.8f);
    }

    static void set_clock(double hours) {
        timing.time_hrs = float(hours);
        timing.time_sec = timing.time_hrs * 3600.0f;
        timing.time_sec_dp = hours * 3600.0;
    }

    // The datasets below the top group of a file.
    std::set<std::string> datasets(const std::string& file, const std::string& top = "Simulation") const {
        std::set<std::string> names;
        const hid_t id = H5Fopen(folder.file(file).c_str(), H5F_ACC_RDONLY, H5P_DEFAULT);
        if (id < 0) return {"no file"};
        H5Literate_by_name(
            id, top.c_str(), H5_INDEX_NAME, H5_ITER_INC, nullptr,
            [](hid_t, const char* name, const H5L_info_t*, void* found) -> herr_t {
                static_cast<std::set<std::string>*>(found)->insert(name);
                return 0;
            },
            &names, H5P_DEFAULT);
        H5Fclose(id);
        return names;
    }
    std::vector<double> values(const std::string& file, const std::string& path) const {
        const hid_t id = H5Fopen(folder.file(file).c_str(), H5F_ACC_RDONLY, H5P_DEFAULT);
        const std::vector<double> found = plain_values(id, "Simulation/" + path);
        H5Fclose(id);
        return found;
    }

    std::string text(const std::string& file) const { return read_text_file(folder.file(file)); }
    bool exists(const std::string& file) const { return file_exists(folder.file(file)); }

    template <class Call>
    static std::string console_of(Call call) {
        testing::internal::CaptureStdout();
        const std::string stop = fatal_message(call);
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(stop, "");
        return console;
    }

    temp_folder folder;
};

inline bool has(const std::string& text, std::string_view part) {
    return text.find(part) != std::string::npos;
}

}  // namespace kor
