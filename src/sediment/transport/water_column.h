// The sand in the water, as both transport models count it. For each class and wet cell
//     A d(h C / beta)/dt + what leaves through faces and culverts = what the bed gives,
// or, in the form of the solver, (sum of acoef - sp) C - sum of acoef C(neighbour) - su = what the bed gives.
// Within a step only the sources change, so the matrix of a class is assembled once.
#pragma once

#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"

namespace kor {

// While this lives, flow.acoef is the matrix of a class.
class class_equation {
  public:
    explicit class_equation(int k);
    ~class_equation();
    class_equation(const class_equation&) = delete;
    class_equation& operator=(const class_equation&) = delete;

    const int k;
    const cell_array<float>& sp;  // without the exchange with the bed

    // flow.su from the previous time levels and the culverts
    void set_sources() const;

    // Of cell i: the volume of water whose sand stays or leaves, m3/s, and the sand that it has and gets,
    // kg/s
    float turnover(int i) const {
        float sum = -sp(i);
        for (int face = 1, faces = grid.ncface(i); face <= faces; ++face) sum += flow.acoef(face, i);
        return sum;
    }
    float supply(int i) const {
        float sum = flow.su(i);
        for (int face = 1, faces = grid.ncface(i); face <= faces; ++face)
            sum += flow.acoef(face, i) * sed.Ctk(grid.cell2cell(face, i), k);
        return sum;
    }
};

// The exchange of a cell with its bed over the difference C* - C, m3/s
inline float exchange_rate(int i, int k) { return grid.areap(i) * sed.alphat(i) * sed.wsfall(k); }

void set_equilibrium(int k);  // Ctkstar from the capacity and the present fraction of the class

// The ghost cells at walls and outflow faces take the concentration of their cells.
void copy_to_passive_ghosts(int k);

}  // namespace kor
