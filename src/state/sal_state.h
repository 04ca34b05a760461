// The record of salinity transport.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "state/boundary_state.h"

namespace kor {

// The salinity of the water that comes in through a part of the open boundaries: a value, or a curve.
struct sal_boundary : bnd_string, bnd_curve {
    float value = 0.0f;    // ppt; of a curve: at the present time
    array1<float> values;  // (time) of the curve, ppt
    array1<float> start;   // (j) in the boundary cell when the run began, ppt

    bool has_curve() const { return !data_file.empty(); }
};

struct sal_state {
    bool calc_salinity = false;
    float initial_salinity = 35.0f;          // ppt
    std::string initial_file, initial_path;  // a dataset that takes its place
    int max_iterations = 30;
    std::vector<sal_boundary> boundaries;

    // The faces of walls and open boundaries without a given salinity
    struct {
        int ncells = 0;
        array1<int> cells, faces;
    } free_faces;

    cell_array<float> sal, sal1, sal2;  // now, at the previous time level and at the one before it, ppt
    cell_array<float> dsalx, dsaly;     // its gradient, ppt/m
    cell_array<float> change;           // in the present step, ppt; 0 in dummy cells
    cell_array<float> source;           // the part of the equation's source that a step's iterations keep
    cell_array<float> sal_res;          // residuals of the last solve
};
inline sal_state salinity;

}  // namespace kor
