// Which arrays of the flow record a run has.
#include "flow/flow.h"
#include "state/grid_def.h"
#include "state/overfalls.h"

namespace kor {

namespace {

using cell_field = cell_array<float> flow_state::*;
using face_field = face_array<float> flow_state::*;
using f = flow_state;

constexpr cell_field cell_fields[] = {
    &f::p,  &f::p1, &f::dpx, &f::dpy, &f::eta, &f::uv, &f::h,           &f::h1,
    &f::u,  &f::u1, &f::dux, &f::duy, &f::v,   &f::v1, &f::dvx,         &f::dvy,
    &f::su, &f::sv, &f::sp,  &f::vis, &f::us,  &f::vs, &f::flood_depth,
};
constexpr face_field face_fields[] = {&f::flux, &f::flux1, &f::pk, &f::hk, &f::visk, &f::viskt};

constexpr cell_field implicit_fields[] = {
    &f::spu,    &f::spv,    &f::su_st,  &f::sv_st,  &f::sup_st,   &f::sp_st,    &f::spp_st,   &f::pp,
    &f::dppx,   &f::dppy,   &f::anbsum, &f::dcoef,  &f::ddcoefx,  &f::ddcoefy,  &f::uhat,     &f::vhat,
    &f::duhatx, &f::duhaty, &f::dvhatx, &f::dvhaty, &f::pres_res, &f::velx_res, &f::vely_res,
};
constexpr cell_field three_level_fields[] = {&f::u2, &f::v2, &f::p2, &f::h2};
constexpr cell_field explicit_fields[] = {&f::detax, &f::detay};
constexpr cell_field other_fields[] = {&f::h0, &f::dwall, &f::fcor};  // made where they are needed

}  // namespace

void flow_alloc() {
    const int n = grid.ncells_total;
    const auto make = [n](const auto& fields) {
        for (cell_field field : fields) (flow.*field).alloc(n);
    };
    flow.iwet.alloc(n, 1);
    flow.iwet1.alloc(n, 1);
    flow.inarrow.alloc(n);
    overfall_at.alloc(grid.ncfacemax, n);
    make(cell_fields);
    for (face_field field : face_fields) (flow.*field).alloc(grid.ncfacemax, n);

    if (flow.water_balance) {
        flow.h0.alloc(n);
        flow.wb_dv = flow.wb_qbnd = flow.wb_qnet = flow.wb_rain = flow.wb_evap = 0.0;
    }
    if (timing.solution_scheme == scheme_implicit) {
        flow.acoef.alloc(grid.ncfacemax, n);
        make(implicit_fields);
        if (three_level()) {
            make(three_level_fields);
            flow.flux_moved.alloc(grid.ncfacemax, n);
        }
    } else {
        make(explicit_fields);
    }
    if (flow.turbulence_model == turbulence_mixing_length) flow.dwall.alloc(n, 1.0e8f);
}

void flow_dealloc() {
    const auto release = [](const auto& fields) {
        for (auto field : fields) (flow.*field).release();
    };
    flow.iwet.release();
    flow.iwet1.release();
    flow.inarrow.release();
    overfall_at.release();
    flow.flux_moved.release();
    flow.acoef.release();
    release(cell_fields);
    release(face_fields);
    release(implicit_fields);
    release(three_level_fields);
    release(explicit_fields);
    release(other_fields);
}

}  // namespace kor
