// Reads a mesh of triangles and quadrilaterals, with its nodestrings, from a 2dm text file.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "base/messages.h"
#include "base/text.h"
#include "base/text_stream.h"
#include "grid/grid.h"
#include "grid/mesh.h"

namespace kor {

namespace {

// Everything as the file gives it; numbers are checked once all counts are known.
struct mesh_file {
    struct node {
        int number, line;
        double x, y, z;
    };
    struct element {
        int number, line, nnodes;
        std::array<int, 4> nodes;
    };
    struct nodestring {
        int line;
        std::vector<int> nodes;
    };
    std::vector<node> nodes;
    std::vector<element> elements;
    std::vector<nodestring> nodestrings;
};

[[noreturn]] void mesh_error(const text_stream& in, int line, const std::string& reason) {
    diag_print_error("Problem reading 2dm file", "  " + in.name() + ", line " + std::to_string(line),
                     "  " + reason);
}

// The card's values, which may run on over the following lines. The stream stands behind the card's line.
template <class... Values>
void read_mesh_card(text_stream& in, Values&... values) {
    const int line = in.line_number();
    in.step_back();
    free_reader reader(in);
    std::string card;
    reader.read(card, values...);
    if (reader.status() != read_status::ok || reader.ended_by_slash())
        mesh_error(in, line, "the values of card " + card + " do not read");
}

// Ten numbers a line, each line a card of its own, up to the negative one.
std::vector<int> read_nodestring(text_stream& in) {
    const int first_line = in.line_number();
    std::vector<int> nodes;
    std::string_view line;
    for (;;) {
        in.step_back();
        free_reader reader(in);
        std::string card;
        reader.read(card);
        if (card != "NS") mesh_error(in, first_line, "the nodestring does not end with a negative number");
        for (int n = 0; n < 10; ++n) {
            int node = 0;
            if (!reader.read(node)) mesh_error(in, first_line, "the nodestring does not read");
            nodes.push_back(std::abs(node));
            if (node < 0) return nodes;
        }
        if (!in.next_line(line)) mesh_error(in, first_line, "the file ends within the nodestring");
    }
}

mesh_file read_mesh_file(text_stream& in) {
    mesh_file mesh;
    std::string_view text;
    while (in.next_line(text)) {
        const std::string card = first_word(text);
        const int line = in.line_number();
        if (card == "ND") {
            mesh_file::node node{0, line, 0, 0, 0};
            read_mesh_card(in, node.number, node.x, node.y, node.z);
            if (!std::isfinite(node.x + node.y + node.z)) mesh_error(in, line, "a coordinate is no number");
            mesh.nodes.push_back(node);
        } else if (card == "E3T" || card == "E4Q") {
            mesh_file::element element{0, line, card == "E3T" ? 3 : 4, {}};
            auto& nodes = element.nodes;
            if (element.nnodes == 3)
                read_mesh_card(in, element.number, nodes[0], nodes[1], nodes[2]);
            else
                read_mesh_card(in, element.number, nodes);
            mesh.elements.push_back(element);
        } else if (card == "E4R" || card == "E5J") {
            mesh_error(in, line, "elements of the kind " + card + " are not supported");
        } else if (card == "NS") {
            mesh.nodestrings.push_back({line, read_nodestring(in)});
        }
    }
    return mesh;
}

// Numbers run from 1 without gaps: each within the count, and none twice.
class number_check {
  public:
    number_check(const text_stream& in, std::string what, std::size_t count)
        : in_(in), what_(std::move(what)), seen_(count + 1) {}
    void range(int number, int line) const {
        if (number < 1 || std::size_t(number) >= seen_.size())
            mesh_error(in_, line,
                       "no " + what_ + " " + std::to_string(number) + ": the file has " +
                           std::to_string(seen_.size() - 1));
    }
    void once(int number, int line) {
        range(number, line);
        if (seen_[number]) mesh_error(in_, line, what_ + " " + std::to_string(number) + " comes twice");
        seen_[number] = true;
    }

  private:
    const text_stream& in_;
    std::string what_;
    std::vector<bool> seen_;
};

}  // namespace

void read_grid_2dm() {
    if (!file_exists(grid.grid_file)) diag_print_error("Could not open 2dm file: ", grid.grid_file);
    text_stream in(grid.grid_file);
    const mesh_file mesh = read_mesh_file(in);

    grid.nnodecells_max = 8;
    grid.nnodes = int(mesh.nodes.size());
    grid.ncells = grid.ncells_mesh = int(mesh.elements.size());
    grid.ncfacemax = 3;
    for (const auto& element : mesh.elements) grid.ncfacemax = std::max(grid.ncfacemax, element.nnodes);
    grid.ncells_total = grid.ncells;
    for (const auto& string : mesh.nodestrings) grid.ncells_total += int(string.nodes.size()) - 1;

    number_check node_numbers(in, "node", mesh.nodes.size());
    grid.xnode.alloc(grid.nnodes);
    grid.ynode.alloc(grid.nnodes);
    grid.zbnode.alloc(grid.nnodes);
    int position = 0;
    for (const auto& node : mesh.nodes) {
        node_numbers.once(node.number, node.line);
        if (++position != node.number)
            console_wait(std::to_string(node.number) + " " + std::to_string(position));
        grid.xnode(node.number) = node.x;
        grid.ynode(node.number) = node.y;
        grid.zbnode(node.number) = float(-node.z);
    }

    number_check element_numbers(in, "element", mesh.elements.size());
    grid.ncface.alloc(grid.ncells_total);
    grid.cell2node.alloc(grid.ncfacemax, grid.ncells_total);
    for (const auto& element : mesh.elements) {
        element_numbers.once(element.number, element.line);
        grid.ncface(element.number) = element.nnodes;
        for (int k = 1; k <= element.nnodes; ++k) {
            node_numbers.range(element.nodes[k - 1], element.line);
            grid.cell2node(k, element.number) = element.nodes[k - 1];
        }
    }

    grid.nodestrings.clear();
    for (const auto& string : mesh.nodestrings) {
        for (int node : string.nodes) node_numbers.range(node, string.line);
        if (string.nodes.size() < 2) mesh_error(in, string.line, "a nodestring needs two nodes or more");
        grid.nodestrings.push_back({int(grid.nodestrings.size()) + 1, string.nodes});
    }

    mesh_nodestring_cells();
    mesh_node2cell();
    write_mesh_nodes();
    mesh_cell2cell();
    mesh_boundary_cells();
    write_mesh_cells();
    mesh_node2cell();  // now with the boundary's dummy cells
    write_mesh_nodes();
    mesh_cell_from_cell();
    grid.ncells_file = grid.nnodes;
}

}  // namespace kor
