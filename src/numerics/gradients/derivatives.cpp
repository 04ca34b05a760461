// Settings of the spatial derivatives, and the life of their stencils: built once at set-up, then rebuilt
// around the cells that have become wet or dry.
#include "numerics/gradients/derivatives.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/messages.h"
#include "numerics/gradients/gradient_stencils.h"
#include "numerics/gradients/mesh_surface.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/overfalls.h"

namespace kor {

der_state der;
der_stencil der_stencil_all, der_stencil_wet;
cell_array<float> dxratio, dyratio;

namespace {

// The wet flags that der_stencil_wet was built with.
cell_array<int> iwet_built;
face_array<int> overfalls_built;  // and the planes of a mesh, with these
std::vector<int> der_list;        // cells whose stencils the next build makes

constexpr card_choice method_words[] = {
    {"CBGG", der_green_gauss, ""},
    {"CELL-BASED_GREEN-GAUSS", der_green_gauss, ""},
    {"CELL_BASED_GREEN_GAUSS", der_green_gauss, ""},
    {"CBGGCR", der_green_gauss_cell_recon, ""},
    {"CELL-BASED_GREEN-GAUSS_CELL-RECON", der_green_gauss_cell_recon, ""},
    {"CBGGFR", der_green_gauss_face_recon, ""},
    {"CELL-BASED_GREEN-GAUSS_FACE-RECON", der_green_gauss_face_recon, ""},
    {"CBGGLR", der_green_gauss_linear, ""},
    {"CELL-BASED_GREEN-GAUSS_LINEAR", der_green_gauss_linear, ""},
    {"NBGG", der_green_gauss_node, ""},
    {"NODE-BASED_GREEN-GAUSS", der_green_gauss_node, ""},
    {"CBWLSFS", der_least_squares, ""},
    {"CELL-BASED_WEIGHTED-LEAST-SQUARES", der_least_squares, ""},
    {"CBWLSNS", der_least_squares_extended, ""},
    {"EXTENDED_CELL-BASED_LEAST-SQUARES", der_least_squares_extended, ""},
    {"CBFD", der_finite_difference, ""},
    {"CELL-BASED_FINITE-DIFFERENCE", der_finite_difference, ""},
};

void take_method(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    const card_choice* choice = find_choice(method_words, word);
    if (!choice)
        diag_print_error("Invalid spatial derivative method or scheme", "  " + word, "  " + cards.place());
    der.der_method = choice->code;
}

void take_power(text_stream& cards) {
    card_read(cards, der.der_idpower);
    der.der_idpower = std::clamp(der.der_idpower, 0, 2);
}

void take_limiter(text_stream& cards) { card_read_choice(cards, der_limiter_names, der.der_limiter); }

void der_stencil_alloc(der_stencil& s) {
    s.ngx.alloc(s.ncol);
    s.ngy.alloc(s.ncol);
    s.igx.alloc(s.nstmax, s.ncol);
    s.igy.alloc(s.nstmax, s.ncol);
    s.wgx.alloc(s.nstmax, s.ncol);
    s.wgy.alloc(s.nstmax, s.ncol);
    if (s.method != der_green_gauss_cell_recon) return;
    s.nrmax = grid.ncfacemax + 1;
    s.nrx.alloc(s.ncol);
    s.nry.alloc(s.ncol);
    s.irx.alloc(s.nrmax, s.ncol);
    s.iry.alloc(s.nrmax, s.ncol);
    s.wrxy.alloc(s.nrmax, s.ncol);
    s.wryx.alloc(s.nrmax, s.ncol);
    if (grid.ncells_mesh == 0) return;
    s.wrxx.alloc(s.nrmax, s.ncol);
    s.wryy.alloc(s.nrmax, s.ncol);
}

// The longest stencil that a method can make on this grid.
int longest_stencil() {
    if (grid.nsimple_cells == grid.ncells) return grid.nfacedirmax + 1;
    if (grid.njoint_cells > 0) return grid.ncfacemax + 1;
    return grid.ncfacemax + grid.nstencil_max + 1;
}

bool uses_spacing_ratios() { return der.der_limiter != limiter_none && grid.ncells_mesh == 0; }

void der_alloc_ratio() {
    dxratio.release();
    dyratio.release();
    if (!uses_spacing_ratios()) return;
    dxratio.alloc(grid.ncells_total, 1.0f);
    dyratio.alloc(grid.ncells_total, 1.0f);
}

// Both records empty, and all active cells listed for their first build.
void der_alloc() {
    for (der_stencil* stencil : {&der_stencil_all, &der_stencil_wet}) {
        *stencil = {};
        stencil->iwetdry = stencil == &der_stencil_wet;
        stencil->method = der.der_method;
        stencil->ncol = grid.ncells_total;
        stencil->nstmax = longest_stencil();
        der_stencil_alloc(*stencil);
    }
    der_list.resize(grid.ncells);
    std::iota(der_list.begin(), der_list.end(), 1);
    der_alloc_ratio();
}

bool has_stencils(int method) {
    return method == der_green_gauss || method == der_green_gauss_cell_recon || method == der_least_squares ||
           method == der_finite_difference;
}

void build(der_stencil& stencil) {
    switch (stencil.method) {
        case der_green_gauss:
            der_coef_gg(stencil, der_list);
            break;
        case der_green_gauss_cell_recon:
            der_coef_gg(stencil, der_list);
            der_coef_ggcr(stencil, der_list);
            break;
        case der_least_squares:
            der_coef_wls(stencil, der_list);
            break;
        case der_finite_difference:
            der_coef_cbfd(stencil, der_list);
            break;
    }
}

void set_spacing_ratios(int c) {
    int side[5] = {c, c, c, c, c};  // the neighbour on each side; of two, the last one
    for (int k = 1; k <= grid.ncface(c); ++k) side[grid.face_dir(k, c)] = grid.cell2cell(k, c);
    const auto& x = grid.xrel;
    const auto& y = grid.yrel;
    dxratio(c) = (x(c) - x(side[side_west])) / (x(side[side_east]) - x(c));
    dyratio(c) = (y(c) - y(side[side_south])) / (y(side[side_north]) - y(c));
}

bool has_changed(int i) { return flow.iwet(i) != iwet_built(i); }

// Whether cell i or a cell in its wet stencil has become wet or dry.
bool is_near_change(int i) {
    if (has_changed(i)) return true;
    for (int k = 1; k <= grid.ncface(i); ++k)
        if (has_changed(grid.cell2cell(k, i))) return true;
    if (der_stencil_wet.method == der_least_squares && grid.ncells_mesh > 0)
        for (int m = 1; m <= grid.next_stencil(i); ++m)
            if (has_changed(grid.ext_stencil(m, i))) return true;
    return false;
}

}  // namespace

void der_default() { der = {}; }

bool der_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"SPATIAL_DERIVATIVE_SCHEME", "SPATIAL_DERIVATIVE_METHOD", "SPATIAL_DERIVATIVE",
          "SPATIAL_DERIVATIVES"},
         take_method},
        {{"INVERSE_DISTANCE_POWER"}, take_power},
        {{"SLOPE_LIMITER"}, take_limiter},
    };
    return table.read(cards, card);
}

void der_init() {
    const bool no_offsets = grid.njoint_cells == 0 && grid.ncells_mesh == 0;
    if (der.der_method == der_green_gauss_cell_recon && (no_offsets || !timing.skewness_correction))
        der.der_method = der_green_gauss;

    der_alloc();
    build(der_stencil_all);
    build(der_stencil_wet);
    if (grid.ncells_mesh > 0) mesh_planes_update();
    iwet_built = flow.iwet;
    overfalls_built = overfall_at;
    if (!has_stencils(der.der_method))
        diag_print_warning("No gradient stencils for spatial derivative method " +
                               std::string(der_method_names[der.der_method]),
                           "  All gradients are 0");
    if (uses_spacing_ratios())
        for (int i = 1; i <= grid.ncells; ++i) set_spacing_ratios(i);
}

void der_update() {
    const auto is_same = [](const auto& built, const auto& now) {
        return std::equal(built.begin(), built.end(), now.begin());
    };
    const bool same_cells = is_same(iwet_built, flow.iwet);
    if (grid.ncells_mesh > 0 && !(same_cells && is_same(overfalls_built, overfall_at))) {
        mesh_planes_update();
        std::copy(overfall_at.begin(), overfall_at.end(), overfalls_built.begin());
    }
    if (same_cells) return;
    der_list.clear();
    for (int i = 1; i <= grid.ncells; ++i)
        if (is_near_change(i)) der_list.push_back(i);
    build(der_stencil_wet);
    std::copy(flow.iwet.begin(), flow.iwet.end(), iwet_built.begin());
}

}  // namespace kor
