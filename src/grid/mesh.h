// The steps by which a mesh's cells are connected once its nodes, elements and nodestrings have been read.
#pragma once

namespace kor {

void mesh_nodestring_cells();  // a dummy cell for each segment of a nodestring
void mesh_node2cell();         // the cells around each node
void mesh_cell2cell();         // the cell across each face
void mesh_boundary_cells();    // a dummy cell for each face that is still open
void mesh_cell_from_cell();    // the way back

// Text tables for checking a mesh, each when its card asks for it.
void write_mesh_cells();
void write_mesh_nodes();
void write_mesh_geometry();

}  // namespace kor
