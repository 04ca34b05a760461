// The equations of the classes without the bed, and the concentrations that no equation gives: those of dry
// cells and of ghost cells.
#include "sediment/transport/water_column.h"

#include <algorithm>
#include <vector>

#include "boundary/boundary_faces.h"
#include "numerics/advection/scalar_transport.h"
#include "sediment/transport/sed_step.h"
#include "solvers/shared_loops.h"
#include "structures/structures.h"

namespace kor {

namespace {

// The water column gains storage_factor C - stored_before, kg/m2/s, by the time scheme of the step.
float storage_factor(int i, int k) {
    const float weight = timing.temporal_scheme == scheme_three_level ? timing.tl_c1 : 1.0f;
    return weight * flow.h(i) / (sed.btk(i, k) * timing.dt);
}

float stored_before(int i, int k) {
    const float previous = flow.h1(i) * sed.Ctk1(i, k) / sed.btk1(i, k);
    if (timing.temporal_scheme != scheme_three_level) return previous / timing.dt;
    const float before_that = sed.h2(i) * sed.Ctk2(i, k) / sed.btk2(i, k);
    return (timing.tl_c2 * previous - timing.tl_c3 * before_that) / timing.dt;
}

// The film of water on a dry cell keeps its sand until the cell is wet again.
float film_concentration(int i, int k) {
    return flow.h(i) > 0.0f ? std::max(stored_before(i, k) / storage_factor(i, k), 0.0f) : 0.0f;
}

struct kept_equation {
    face_array<float> acoef;
    cell_array<float> sp, su;
};
std::vector<kept_equation> kept;  // by class; between steps too, so that these allocate nothing

void make_room() {
    const int n = grid.ncells_total;
    if (int(kept.size()) != sed.nsed || kept[0].sp.extent() != n || kept[0].acoef.size() != flow.acoef.size())
        kept.assign(std::size_t(sed.nsed), {flow.acoef, cell_array<float>(n), cell_array<float>(n)});
}

// Only the suspended share diffuses. The outflow in sp keeps the mass even where the flow's continuity is not
// exact.
void assemble(int k) {
    const class_equation equation(k);
    cell_array<float>&sp = kept[k - 1].sp, &su = kept[k - 1].su;
    const bool diffuses = sed.sed_formulation != sed_exner;
    const float eddy_share = diffuses ? 1.0f / sed.schmidt_number : 0.0f;
    const float const_mixing = diffuses ? sed.const_mix_coef : 0.0f;
    const auto diffusivity = [=](int face, int i, int n) {
        if (const_mixing > 0.0f && struct_is_crest(face, i)) return 0.0f;  // where viskt is 0 too
        return 0.5f * (sed.rsk(i, k) + sed.rsk(n, k)) * (eddy_share * flow.viskt(face, i) + const_mixing);
    };
    assemble_scalar_transport(diffusivity, [&](int i, float outflow) {
        if (flow.iwet(i) != 0) {
            su(i) = grid.areap(i) * stored_before(i, k);
            sp(i) = -grid.areap(i) * storage_factor(i, k) - outflow;
        } else {
            su(i) = sed.Ctk(i, k) = film_concentration(i, k);
            sp(i) = -1.0f;
        }
    });
    for (const culvert_flow& culvert : struct_culvert_flows()) sp(culvert.from) -= culvert.discharge;
}

bool flows_in(int face, int i) { return flow.flux(face, i) < 0.0f; }

// The bound of the fraction is that by which sed_inflow_rate has divided the concentration of a series.
void set_inflow_ghosts(int k) {
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [k](int, int i, int face, int g) {
            if (flows_in(face, i))
                sed.Ctk(g, k) = sed.CtstarP(g, k) * std::max(sed.pbk(i, k, 1), least_fraction);
        });
}

}  // namespace

void assemble_water_column() {
    make_room();
    for (int k = 1; k <= sed.nsed; ++k) {
        assemble(k);
        set_inflow_ghosts(k);
    }
}

class_equation::class_equation(int size_class) : k(size_class), sp(kept[k - 1].sp) {
    flow.acoef.swap(kept[k - 1].acoef);
}

class_equation::~class_equation() { flow.acoef.swap(kept[k - 1].acoef); }

void class_equation::set_sources() const {
    const cell_array<float>& su = kept[k - 1].su;
    for_rows(grid.ncells, [&](int i) { flow.su(i) = su(i); });
    for (const culvert_flow& culvert : struct_culvert_flows())
        flow.su(culvert.to) += culvert.discharge * sed.Ctk(culvert.from, k);
}

void set_equilibrium(int k) {
    for_rows(grid.ncells, [k](int i) { sed.Ctkstar(i, k) = sed.CtstarP(i, k) * sed.pbk(i, k, 1); });
}

void copy_to_passive_ghosts(int k) {
    for_each_face(bnd.wall_bnd, [k](int, int i, int, int g) { sed.Ctk(g, k) = sed.Ctk(i, k); });
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [k](int, int i, int face, int g) {
            if (!flows_in(face, i)) sed.Ctk(g, k) = sed.Ctk(i, k);
        });
}

}  // namespace kor
