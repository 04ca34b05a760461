#include "boundary/tides/adcirc_mesh.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text_output.h"
#include "base/text_stream.h"

namespace kor {

adcirc_mesh adcirc_read_grid(const std::string& file) {
    if (!file_exists(file)) diag_print_error("Could not find ADCIRC grid file: ", file);
    text_stream in(file);
    const auto unreadable = [&](const char* what) {
        diag_print_error("Problem reading ADCIRC grid file: ", "  " + in.place(), "  " + std::string(what));
    };
    std::string_view title;
    in.next_line(title);
    int nelem = 0, nnodes = 0;
    if (read_free(in, nelem, nnodes) != read_status::ok || nelem < 1 || nnodes < 1)
        unreadable("Expected the numbers of elements and nodes");
    if (nelem > in.line_count() || nnodes > in.line_count() - in.line_number() - nelem)
        unreadable("The file ends before its last element");

    adcirc_mesh mesh;
    for (auto* values : {&mesh.x, &mesh.y, &mesh.z}) values->alloc(nnodes);
    for (int n = 1; n <= nnodes; ++n) {
        int number = 0;
        if (read_free(in, number, mesh.x(n), mesh.y(n), mesh.z(n)) != read_status::ok ||
            !std::isfinite(mesh.x(n) + mesh.y(n)))
            unreadable("Expected a node: its number, x, y and z");
    }
    mesh.elem.alloc(3, nelem);
    for (int e = 1; e <= nelem; ++e) {
        int number = 0, ncorners = 0;
        int* corners = &mesh.elem(1, e);
        const auto is_node = [&](int n) { return n >= 1 && n <= nnodes; };
        if (read_free(in, number, ncorners, corners[0], corners[1], corners[2]) != read_status::ok ||
            number != e || !std::all_of(corners, corners + 3, is_node))
            diag_print_error("Problem reading ADCIRC grid connectivity at ", "  Element: " + free_form(e),
                             "  " + in.place());
    }
    return mesh;
}

void adcirc_write_grid(const std::string& file, const std::string& title, const adcirc_mesh& mesh) {
    // Numbers too long for their field widen it and stay apart from the one before.
    const auto number = [](int value) {
        return integer(value, std::max(6, int(std::to_string(value).size())));
    };
    const auto real = [](float value) { return ' ' + fixed(value, 20, 10); };
    text_output out(file);
    out.line(title);
    const std::string nnodes = number(mesh.x.extent());
    out.line(number(mesh.elem.extent(2)) + (nnodes.front() == ' ' ? "" : " ") + nnodes);
    for (int n = 1; n <= mesh.x.extent(); ++n)
        out.line(number(n) + real(mesh.x(n)) + real(mesh.y(n)) + real(mesh.z(n)));
    for (int e = 1; e <= mesh.elem.extent(2); ++e) {
        std::string line = number(e) + ' ' + integer(3, 3);
        for (int k = 1; k <= 3; ++k) line += ' ' + number(mesh.elem(k, e));
        out.line(line);
    }
    out.close();
}

adcirc_submesh adcirc_subgrid(const adcirc_mesh& mesh, float xmin, float xmax, float ymin, float ymax) {
    const auto inside = [&](int n) {
        return mesh.x(n) >= xmin && mesh.x(n) <= xmax && mesh.y(n) >= ymin && mesh.y(n) <= ymax;
    };
    std::vector<int> elements;
    array1<int> number(mesh.x.extent());  // of a node in the part; 0 for none
    for (int e = 1; e <= mesh.elem.extent(2); ++e) {
        const int* corners = &mesh.elem(1, e);
        if (!std::any_of(corners, corners + 3, inside)) continue;
        elements.push_back(e);
        for (int k = 0; k < 3; ++k) number(corners[k]) = 1;
    }

    adcirc_submesh part;
    const int nnodes = int(std::count(number.begin(), number.end(), 1));
    for (auto* values : {&part.x, &part.y, &part.z}) values->alloc(nnodes);
    part.node.alloc(nnodes);
    for (int n = 1, last = 0; n <= mesh.x.extent(); ++n) {
        if (number(n) == 0) continue;
        number(n) = ++last;
        part.node(last) = n;
        part.x(last) = mesh.x(n);
        part.y(last) = mesh.y(n);
        part.z(last) = mesh.z(n);
    }
    part.elem.alloc(3, int(elements.size()));
    for (int e = 1; e <= part.elem.extent(2); ++e)
        for (int k = 1; k <= 3; ++k) part.elem(k, e) = number(mesh.elem(k, elements[e - 1]));
    return part;
}

}  // namespace kor
