// The bed change by wave-induced transport: each class moves along the waves or against them, and a face
// passes the transport of the cell from which the sand comes. Any other could give what it does not have.
#include <algorithm>
#include <atomic>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary_faces.h"
#include "numerics/interpolation/interpolation.h"
#include "sediment/bed/bed.h"
#include "sediment/bed/cell_blocks.h"
#include "state/flow_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

constexpr float suspicious_deposition = 50.0f;  // kg/m2/s

void weigh_by_fractions() {
    for_cell_blocks([](cell_block cells) {
        for (int k = 1; k <= sed.nsed; ++k)
            cells.each([k](int i, int) { sed.sed_qwave(i, k) = sed.pbk(i, k, 1) * sed.sed_qwave2(i, k); });
    });
    for (const bnd_cellstring_rec& boundary : bnd.cellstrings)
        for_each_face(boundary, [](int, int i, int, int ghost) {
            for (int k = 1; k <= sed.nsed; ++k) sed.sed_qwave(ghost, k) = sed.sed_qwave(i, k);
        });
}

bool is_bare(int i) { return sed.hardbottom_elev(i) >= grid.zb(i); }

// No sand passes between two cells that lie on their hard bottom, nor from one of them to a lower cell.
bool hard_bottom_closes(int i, int n) {
    if (is_bare(i)) return is_bare(n) || grid.zb(i) > grid.zb(n);
    return is_bare(n) && grid.zb(n) > grid.zb(i);
}

void show_suspicious_cells() {
    for (int k = 1; k <= sed.nsed; ++k) {
        for (int i = 1; i <= grid.ncells; ++i) {
            if (!(sed.Sb(i, k) > suspicious_deposition)) continue;
            std::string widths = " acoef(k,i) ";
            for (int face = 1; face <= grid.ncface(i); ++face) widths += " " + free_form(flow.acoef(face, i));
            console_line(widths);
            console_line(" pbk(i,ks,1) " + free_form(sed.pbk(i, k, 1)));
            console_line(" Qws(i,ks) " + free_form(sed.sed_qwave(i, k)));
            console_line(" Ctk(i,ks) " + free_form(sed.Ctk(i, k)));
            console_line(" Ctkstar(i,ks) " + free_form(sed.Ctkstar(i, k)));
        }
    }
}

}  // namespace

float width_across_waves(int face, int i) {
    const cell_array<float>&wx = wave_forcing.wunitx, &wy = wave_forcing.wunity;
    const int n = grid.cell2cell(face, i);
    if (flow.iwet(i) == 0 || flow.iwet(n) == 0 || sed.fixed_bed(i) || sed.fixed_bed(n)) return 0.0f;
    if (sed.hardbottom && hard_bottom_closes(i, n)) return 0.0f;
    const int other = n > grid.ncells ? i : n;
    const float w = face_interp_weight(face, i);
    return grid.ds(face, i) * (grid.fnx(face, i) * (wx(i) + w * (wx(other) - wx(i))) +
                               grid.fny(face, i) * (wy(i) + w * (wy(other) - wy(i))));
}

void sed_wave_trans() {
    weigh_by_fractions();
    std::atomic<bool> suspicious = false;
    for_cells_in_blocks([&](int i) {
        const int faces = grid.ncface(i);
        for (int face = 1; face <= faces; ++face) flow.acoef(face, i) = width_across_waves(face, i);
        for (int k = 1; k <= sed.nsed; ++k) {
            float outflow = 0.0f;
            for (int face = 1; face <= faces; ++face) {
                const float width = flow.acoef(face, i);
                outflow += std::max(width * sed.sed_qwave(i, k), 0.0f) +
                           std::min(width * sed.sed_qwave(grid.cell2cell(face, i), k), 0.0f);
            }
            sed.Sb(i, k) = (sed.bedslope_diffusion ? sed.Sb(i, k) : 0.0f) - outflow / grid.areap(i);
            if (sed.Sb(i, k) > suspicious_deposition) suspicious = true;
        }
    });
    if (suspicious) show_suspicious_cells();
}

}  // namespace kor
