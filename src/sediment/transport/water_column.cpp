// The concentrations that no equation gives: those of dry cells and of ghost cells.
#include "sediment/transport/water_column.h"

#include <algorithm>

#include "boundary/boundary_faces.h"
#include "sediment/transport/sed_step.h"

namespace kor {

namespace {

bool flows_in(int face, int i) { return flow.flux(face, i) < 0.0f; }

// The least fraction of a class, by which sed_inflow_rate has divided the concentration of a series

}  // namespace

void set_fixed_concentrations() {
    // The film of water on a dry cell keeps its sand until the cell is wet again.
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) != 0) continue;
        for (int k = 1; k <= sed.nsed; ++k)
            sed.Ctk(i, k) =
                flow.h(i) > 0.0f ? std::max(stored_before(i, k) / storage_factor(i, k), 0.0f) : 0.0f;
    }
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [](int, int i, int face, int g) {
            if (!flows_in(face, i)) return;
            for (int k = 1; k <= sed.nsed; ++k)
                sed.Ctk(g, k) = sed.CtstarP(g, k) * std::max(sed.pbk(i, k, 1), least_fraction);
        });
}

void set_equilibrium(int k) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) sed.Ctkstar(i, k) = sed.CtstarP(i, k) * sed.pbk(i, k, 1);
}

void copy_to_passive_ghosts(int k) {
    for_each_face(bnd.wall_bnd, [k](int, int i, int, int g) { sed.Ctk(g, k) = sed.Ctk(i, k); });
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [k](int, int i, int face, int g) {
            if (!flows_in(face, i)) sed.Ctk(g, k) = sed.Ctk(i, k);
        });
}

}  // namespace kor
