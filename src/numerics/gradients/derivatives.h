// Spatial derivatives of cell fields: the settings, the gradient stencils, and their evaluation and limiting.
//
// A stencil gives each cell two short lists of cells and weights; the weighted sums of any field over them
// are its x and y derivative in that cell. Stencils depend on the geometry and on which cells are wet only,
// so they are built at set-up, follow wetting and drying, and are evaluated many times in every time step.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <utility>

#include "base/array.h"
#include "base/text_stream.h"
#include "numerics/gradients/limiters.h"
#include "state/grid_def.h"

namespace kor {

enum derivative_method {
    der_green_gauss = 1,
    der_green_gauss_cell_recon = 2,
    der_green_gauss_face_recon = 3,
    der_green_gauss_linear = 4,
    der_green_gauss_node = 5,
    der_least_squares = 6,
    der_least_squares_extended = 7,
    der_finite_difference = 8
};
inline constexpr std::array<std::string_view, 9> der_method_names = {
    "HYBRID", "CBGG", "CBGGCR", "CBGGFR", "CBGGLR", "NBGG", "CBWLSFS", "CBWLSNS", "CBFD"};

struct der_state {
    int der_method = der_green_gauss_cell_recon;  // der_init may turn method 2 into method 1
    int der_idpower = 2;                          // power of the inverse distance in the least-squares fit
    int der_limiter = limiter_none;               // slope_limiter of the time step's gradients
};
extern der_state der;

struct der_stencil {
    int iwetdry = 0;  // 1: dry cells have empty stencils and are left out of those of their neighbours
    int method = 0;   // derivative_method
    int ncol = 0;     // cells, dummy cells included
    int nstmax = 0;   // most entries of a stencil
    int nrmax = 0;    // most entries of a correction stencil

    // The derivatives of cell i: sums of wgx(k, i) phi(igx(k, i)) and wgy(k, i) phi(igy(k, i)), 1/m
    array1<int> ngx, ngy;
    array2<int> igx, igy;
    array2<float> wgx, wgy;

    // Method 2 adds, at joint and mesh cells, weighted earlier derivatives of the cells irx and iry: wrxy
    // takes the y derivative to the x derivative, wryx the x derivative to the y derivative; wrxx and wryy
    // exist on a mesh only.
    array1<int> nrx, nry;
    array2<int> irx, iry;
    array2<float> wrxy, wryx, wrxx, wryy;
};
extern der_stencil der_stencil_all;  // every cell counts as wet
extern der_stencil der_stencil_wet;  // follows wetting and drying

void der_default();
bool der_cards(text_stream& cards, const std::string& card);

// Builds both stencils: after the flow initialisation has set the wet flags and the face weights exist.
void der_init();
// Rebuilds der_stencil_wet around the cells whose wet flag has changed since its last build: after every
// flow_wetdry.
void der_update();

// The gradient of a scalar, or of both components of a vector, in the active cells; dummy cells of the field
// are read, those of the gradient never written. With method 2 the gradient found in the output arrays is
// used for the correction, so a caller keeps one set of arrays for each field, zero before its first use.
// limiter: slope_limiter, der.der_limiter or 0.
void der_grad_eval(const der_stencil& stencil, int limiter, const cell_array<float>& phi,
                   cell_array<float>& dphidx, cell_array<float>& dphidy);
void der_gradvec_eval(const der_stencil& stencil, int limiter, const cell_array<float>& u,
                      const cell_array<float>& v, cell_array<float>& dux, cell_array<float>& duy,
                      cell_array<float>& dvx, cell_array<float>& dvy);

// The same on a mesh; elsewhere the scalar one refreshes the joint cells only, without a limiter, so that
// their correction uses the gradient just computed. No run calls these.
void der_grad_eval_recon(const der_stencil& stencil, int limiter, const cell_array<float>& phi,
                         cell_array<float>& dphidx, cell_array<float>& dphidy);
void der_gradvec_eval_recon(const der_stencil& stencil, int limiter, const cell_array<float>& u,
                            const cell_array<float>& v, cell_array<float>& dux, cell_array<float>& duy,
                            cell_array<float>& dvx, cell_array<float>& dvy);

// The gradient in cell i of a field whose values on the faces are known, by the Green-Gauss rule. The cell's
// own value is taken off first: its part of the sum is zero but for rounding, which would push still water.
inline std::pair<float, float> der_grad_from_faces(int i, const cell_array<float>& phi,
                                                   const face_array<float>& phik) {
    const float own = phi(i);
    float dx = 0.0f, dy = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        dx += grid.dsx(k, i) * (phik(k, i) - own);
        dy += grid.dsy(k, i) * (phik(k, i) - own);
    }
    return {dx / grid.areap(i), dy / grid.areap(i)};
}

// Derivatives in one cell
float der_dx_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi);
float der_dy_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi);
// No run calls it.
void der_grad_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi, float& dphidx,
                   float& dphidy);

// The x derivative of fx and the y derivative of fy: second derivatives when these are a gradient.
// No run calls these.
void curvxy(const der_stencil& stencil, const cell_array<float>& fx, const cell_array<float>& fy,
            cell_array<float>& dfxdx, cell_array<float>& dfydy);
void curvxy_cell(const der_stencil& stencil, int cell, const cell_array<float>& fx,
                 const cell_array<float>& fy, float& dfxdx, float& dfydy);

// The derivative along the outward normal of face k of cell i. No run calls it.
float der_dn_face(int i, int k, const cell_array<float>& phi, const cell_array<float>& dphidx,
                  const cell_array<float>& dphidy);

}  // namespace kor
