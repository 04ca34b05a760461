#pragma once

#include "boundary/tides/adcirc_mesh.h"

namespace kor {

// Triangles between ni x nj nodes at a distance d from each other, numbered row by row; z counts the nodes.
inline adcirc_mesh lattice_mesh(int ni, int nj, double x0, double y0, double d) {
    adcirc_mesh mesh;
    for (auto* values : {&mesh.x, &mesh.y, &mesh.z}) values->alloc(ni * nj);
    mesh.elem.alloc(3, 2 * (ni - 1) * (nj - 1));
    for (int j = 1, n = 1, e = 0; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++n) {
            mesh.x(n) = float(x0 + d * (i - 1));
            mesh.y(n) = float(y0 + d * (j - 1));
            mesh.z(n) = float(n);
            if (i == ni || j == nj) continue;
            for (const auto& [b, c] : {std::pair{n + 1, n + ni + 1}, {n + ni + 1, n + ni}}) {
                ++e;
                mesh.elem(1, e) = n;
                mesh.elem(2, e) = b;
                mesh.elem(3, e) = c;
            }
        }
    return mesh;
}

}  // namespace kor
