// Text tables of a mesh's connections and geometry, named after the case.
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "base/text_output.h"
#include "grid/grid.h"
#include "grid/mesh.h"

namespace kor {

namespace {

std::string table_file(const char* suffix) { return trimmed(run.card_dir) + trimmed(run.case_name) + suffix; }

// The number of a cell and the first n of its entries.
std::string cell_line(const face_array<int>& entries, int i, int n) {
    std::string text = std::to_string(i);
    for (int k = 1; k <= n; ++k) text += ' ' + std::to_string(entries(k, i));
    return text;
}

}  // namespace

void write_mesh_cells() {
    if (grid.cell_to_node_output) {
        text_output file(table_file("_cell2node.txt"));
        file.line("i,(cell2node(j,i),j=1,ncface(i))");
        for (int i = 1; i <= grid.ncells_total; ++i)
            file.line(cell_line(grid.cell2node, i, i <= grid.ncells ? grid.ncface(i) : 2));
        file.close();
    }
    if (grid.cell_to_cell_output) {
        text_output file(table_file("_cell2cell.txt"));
        file.line("i,(cell2cell(j,i),j=1,ncface(i))");
        for (int i = 1; i <= grid.ncells_total; ++i) file.line(cell_line(grid.cell2cell, i, grid.ncface(i)));
        file.close();
    }
}

void write_mesh_nodes() {
    if (!grid.node_to_cell_output) return;
    text_output file(table_file("_node2cell.txt"));
    file.line("j,(node2cell(i,j),i=1,nncell(j))");
    for (int node = 1; node <= grid.nnodes; ++node) {
        std::string text = integer(node, 6);
        for (int n = 1; n <= grid.nncell(node); ++n) text += integer(grid.node2cell(n, node), 8);
        file.line(text);
    }
    file.close();
}

void write_mesh_geometry() {
    if (!grid.geometry_output) return;
    text_output file(table_file("_geo.txt"));
    file.line(std::to_string(grid.ncells_total) + ' ' + std::to_string(grid.ncfacemax));
    for (const int i : grid_listed_cells()) {
        file.line("     i,       x,          y,        areap,   ncface");
        file.line(integer(grid_input_number(i), 6) + scientific(grid.x(i), 12, 4) +
                  scientific(grid.y(i), 12, 4) + scientific(grid.areap(i), 12, 4) +
                  integer(grid.ncface(i), 4));
        file.line(
            "         k, cell2cell,   fnx,      fny,        ds,        dsx,       dsy,      "
            "   rx,         ry,        rnx,        rny,        rpx,        rpy,         dsxy,       dn");
        for (int k = 1; k <= grid.ncface(i); ++k) {
            std::string text = "        " + integer(k, 2) +
                               integer(grid_input_number(grid.cell2cell(k, i)), 8) + "  " +
                               fixed(grid.fnx(k, i), 10, 5) + fixed(grid.fny(k, i), 10, 5);
            for (const auto* values : {&grid.ds, &grid.dsx, &grid.dsy, &grid.rx, &grid.ry, &grid.rnx,
                                       &grid.rny, &grid.rpx, &grid.rpy, &grid.dsxy, &grid.dn})
                text += scientific((*values)(k, i), 12, 4);
            file.line(text);
        }
    }
    file.close();
}

}  // namespace kor
