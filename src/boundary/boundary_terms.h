// What the boundaries contribute to a flow step, piece by piece: the steps of bound_uv, bound_pp and the flux
// boundaries, and the forces along a boundary.
#pragma once

#include <cmath>
#include <optional>

#include "state/boundary_state.h"

namespace kor {

// Along the grid's axes.
struct grid_vector {
    float x = 0.0f, y = 0.0f;

    float dot(const grid_vector& other) const { return x * other.x + y * other.y; }
    friend grid_vector operator+(const grid_vector& a, const grid_vector& b) {
        return {a.x + b.x, a.y + b.y};
    }
    friend grid_vector operator*(float factor, const grid_vector& a) { return {factor * a.x, factor * a.y}; }
};
inline float distance(const grid_vector& a, const grid_vector& b) { return std::hypot(a.x - b.x, a.y - b.y); }

// ---- Momentum equations: the terms of one boundary's faces, and the velocities behind them

void bound_uv_flux(const bnd_string& boundary);
void bound_uv_wse(const bnd_string& boundary);
void bound_uv_wse_damp(const bnd_string& boundary);  // for a single water level, which may be damped
void bound_uv_wsevel(const bnd_string& boundary, const bnd_velocity& velocity);

// ---- Pressure correction: a water level (j), m, on the faces of a boundary

void bound_pp_wse(const bnd_string& boundary, const array1<float>& wse);

// The same for an equation of the pressure itself instead of its correction. No run calls these.
void bound_p();
void bound_p_wse(const bnd_string& boundary, const array1<float>& wse);

// ---- Forces along a boundary

// Waves, wind and atmospheric pressure on cell i per area and density, m2/s2.
float bound_force_x(int i);
float bound_force_y(int i);
grid_vector bound_drive(int i);  // waves and wind alone

// By how much the level rises on a way of this length, m, in balance with the forces on cells a and b. Along
// an open beach waves and wind count only up the beach, the unit vector `up`.
float setup_over(const grid_vector& way, int a, int b, const std::optional<grid_vector>& up);

// The same from cell c2 to its neighbour c1 along x or y, between walls. No run calls these.
float bound_setup_dx(int c1, int c2);
float bound_setup_dy(int c1, int c2);

// Adds this set-up to the levels of a boundary; it is zero at the middle of its line.
void bound_wse_setup(bnd_level& boundary);

// The level that a boundary imposes: corrected where the boundary asks for it.
const array1<float>& imposed_level(bnd_level& boundary);

// The cross-shore boundaries find their own currents and levels from these forces.
void start_at_sea(bnd_xshore_rec& boundary);              // turns its string, once all boundaries have theirs
void choose_xshore_directions(bnd_xshore_rec& boundary);  // once a step: where water enters and leaves
void bound_uv_xshore();
void bound_xshore_wse();

// The unit vector up the beach for a boundary that ends at cross-shore boundaries; none for another one.
std::optional<grid_vector> up_the_open_beach(const bnd_string& boundary);

// ---- Dummy cells behind the boundaries

// The velocity of cell i as its dummy cell g has it when the same discharge flows there; 0 for a dry cell.
float carried_out(const cell_array<float>& velocity, int i, int g);
// The way from where the middle cell's level acts to where that of cell j does, m. Levels act in the centres
// of the dummy cells.
grid_vector way_to_level(const bnd_string& boundary, int j);
struct face_ends {
    grid_vector a, b;
};
face_ends ends_of_face(int i, int k);
// The velocity through a face that carries its flux.
float velocity_through(int i, int k);

void flux_bnd_faces(const bnd_string& boundary);  // flow.flux from the velocities in the dummy cells

// Water level, depth and, where a level is given, velocity from the boundary data. No run calls these.
void bound_ghost_fill();
void bound_ghost_wse(const bnd_string& boundary, const array1<float>& wse);
void bound_ghost_depth(const bnd_string& boundary);
void bound_ghost_vel(const bnd_string& boundary);

}  // namespace kor
