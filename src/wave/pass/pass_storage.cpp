// Storage of the wave record for the grid in use.
#include "wave/pass/pass_storage.h"

#include <algorithm>

#include "state/wave_state.h"

namespace kor {

namespace {

template <class T>
void make_field(array2<T>& field, T value = T{}) {
    if (field.last(1) == wave.ni_c + 1 && field.last(2) == wave.nj_c + 1)
        field.fill(value);
    else
        field.alloc_range(0, wave.ni_c + 1, 0, wave.nj_c + 1, value);
}

void turn_cell_widths() {
    const wave_orientation turn = wave.orientation();
    wave.dx_c.alloc(wave.ni_c);
    wave.dy_c.alloc(wave.nj_c);
    for (int i = 1; i <= wave.ni_c; ++i) {
        const wave_cell file = turn.to_file({i, 1});
        wave.dx_c(i) = turn.axes_exchanged() ? wave.dy_in(file.j) : wave.dx_in(file.i);
    }
    for (int j = 1; j <= wave.nj_c; ++j) {
        const wave_cell file = turn.to_file({1, j});
        wave.dy_c(j) = turn.axes_exchanged() ? wave.dx_in(file.i) : wave.dy_in(file.j);
    }
}

}  // namespace

void wave_alloc_boundary_rows() {
    const int rows = std::max(wave.ni, wave.nj);
    wave.bnd_height_factor.alloc(rows, 1.0f);
    for (auto* values : {&wave.bnd_shift, &wave.bnd_height, &wave.bnd_dir}) values->alloc(rows);
}

void wave_alloc_pass(int imod) {
    wave.imod = imod;
    wave.ni_c = wave.orientation().ni_c();
    wave.nj_c = wave.orientation().nj_c();
    turn_cell_widths();

    for (auto* field :
         {&wave.tot_depth,  &wave.corner_depth,   &wave.curr_u,      &wave.curr_v,      &wave.wind_u,
          &wave.wind_v,     &wave.setup_level,    &wave.curr_u_face, &wave.curr_v_face, &wave.bfric,
          &wave.mud_visc,   &wave.wv_height_calc, &wave.wv_height,   &wave.wv_period,   &wave.wv_dir,
          &wave.wv_wavenum, &wave.wv_setup,       &wave.brk_diss,    &wave.rs_xx,       &wave.rs_xy,
          &wave.rs_yy})
        make_field(*field);
    make_field(wave.brk_flag);
    make_field(wave.wet_mask, int(cell_wet));
    if (wave.wave_pass != second_pass)
        for (auto* field : {&wave.wv_height2, &wave.wv_period2, &wave.wv_dir2, &wave.swell_height,
                            &wave.swell_period, &wave.swell_dir, &wave.sea_height, &wave.sea_period,
                            &wave.sea_dir, &wave.rs_gradx, &wave.rs_grady})
            make_field(*field);

    wave.col_depth_min.alloc(wave.ni_c + 1, 999.0f);
    wave.col_varies2.alloc(wave.ni_c);
    wave.col_varies3.alloc(wave.ni_c);
    wave.struc_col_min = wave_no_structure;
    wave.mound_level.alloc(int(wave.mound_cells.size()));
    wave.mound_upslope.alloc(int(wave.mound_cells.size()));
    wave.block_on = false;
    wave.fwd_refl_cells.clear();
    wave.bwd_refl_cells.clear();
    wave.spec_save.alloc(int(wave.kout_cells.size() + wave.nest_cells.size()), wave_max_bins, wave_max_bins);
}

}  // namespace kor
