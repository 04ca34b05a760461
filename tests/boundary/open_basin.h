#pragma once

#include <cmath>

#include "boundary/boundary_faces.h"
#include "boundary/setup/boundary_setup.h"
#include "flow/flow.h"
#include "flow/friction_formulas.h"
#include "small_coast.h"
#include "state/flow_state.h"
#include "state/fric_state.h"
#include "state/steer_state.h"
#include "state/wind_state.h"

namespace kor {

// Still water, 10 m deep, on the grid as it stands, without wind or waves.
inline void fill_basin() {
    flow = {};
    timing = {};
    timing.ramp = 1.0f;
    timing.dt = 1e9f;  // s: every balance is reached
    flow_alloc();
    const int n = grid.ncells_total;
    flow.h.fill(10.0f);
    flow.hk.fill(10.0f);
    fric = {};
    fric.wall_friction = false;
    for (auto* field : {&fric.cmann, &fric.cfrict, &fric.zrough, &fric.cfricterm}) field->alloc(n, 0.02f);
    flow.fcor.alloc(n);
    steer.steer_run_mode = run_flow;
    wind = {};
}

// Lays a boundary on a whole side of a Cartesian grid, in the order of its cells.
template <class Record>
Record& on_side(Record& boundary, face_side side) {
    std::vector<int> cells, faces;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.face_dir(k, i) == side && grid.cell2cell(k, i) > grid.ncells) {
                cells.push_back(i);
                faces.push_back(k);
            }
    boundary.ncells = int(cells.size());
    boundary.cells.alloc(boundary.ncells);
    boundary.faces.alloc(boundary.ncells);
    std::copy(cells.begin(), cells.end(), boundary.cells.begin());
    std::copy(faces.begin(), faces.end(), boundary.faces.begin());
    if constexpr (requires(bnd_level * &level) { level = &boundary; }) alloc_levels(boundary);
    if constexpr (requires(bnd_sloped_level * &level) { level = &boundary; }) alloc_sloped_levels(boundary);
    if constexpr (requires(bnd_velocity * &velocity) { velocity = &boundary; })
        alloc_velocities(boundary, boundary.ncells);
    if constexpr (requires { boundary.xs_leaves; })
        for (auto* flags : {&boundary.xs_enters, &boundary.xs_leaves}) flags->alloc(boundary.ncells);
    if constexpr (requires { boundary.xs_eta; })
        for (auto* values : {&boundary.xs_eta, &boundary.xs_u, &boundary.xs_v, &boundary.xs_step})
            values->alloc(boundary.ncells);
    bool all_are_laid = true;
    for_each_level_boundary([&](int, const bnd_level& level) { all_are_laid &= level.ncells > 0; });
    if (all_are_laid) join_levels();
    return boundary;
}

template <class T>
array1<T> list(std::initializer_list<T> values) {
    array1<T> result(int(values.size()));
    std::copy(values.begin(), values.end(), result.begin());
    return result;
}

}  // namespace kor
