// Reads a mesh of triangles and quadrilaterals, with its nodestrings, from a 2dm text file.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <span>
#include <vector>

#include "base/files.h"
#include "base/messages.h"
#include "base/text_stream.h"
#include "grid/grid.h"
#include "grid/mesh.h"

namespace kor {

namespace {

// Everything as the file gives it; numbers are checked once all counts are known.
struct mesh_file {
    struct node {
        int number, line;
        double x, y;
        float depth;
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
    if (!reader.read(card, values...)) mesh_error(in, line, "the values of card " + card + " do not read");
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
            nodes.push_back(std::abs(std::max(node, -std::numeric_limits<int>::max())));
            if (node < 0) return nodes;
        }
        if (!in.next_line(line)) mesh_error(in, first_line, "the file ends within the nodestring");
    }
}

mesh_file::node read_node(text_stream& in) {
    constexpr float unset = std::numeric_limits<float>::quiet_NaN();  // an empty field leaves it so
    mesh_file::node node{0, in.line_number(), unset, unset, unset};
    read_mesh_card(in, node.number, node.x, node.y, node.depth);
    if (std::isnan(node.x + node.y + node.depth)) mesh_error(in, node.line, "a value of card ND is missing");
    return node;
}

mesh_file::element read_element(text_stream& in, int nnodes) {
    mesh_file::element element{0, in.line_number(), nnodes, {}};
    std::span<int> nodes(element.nodes.data(), std::size_t(nnodes));
    read_mesh_card(in, element.number, nodes);
    return element;
}

mesh_file read_mesh_file(text_stream& in) {
    mesh_file mesh;
    std::string_view text;
    while (in.next_line(text)) {
        const std::string card = first_word(text);
        const int line = in.line_number();
        if (card == "ND")
            mesh.nodes.push_back(read_node(in));
        else if (card == "E3T" || card == "E4Q")
            mesh.elements.push_back(read_element(in, card == "E3T" ? 3 : 4));
        else if (card == "E4R" || card == "E5J")
            mesh_error(in, line, "elements of the kind " + card + " are not supported");
        else if (card == "NS")
            mesh.nodestrings.push_back({line, read_nodestring(in)});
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

void store_nodes(const mesh_file& mesh, number_check& node_numbers) {
    grid.nnodes = int(mesh.nodes.size());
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
        grid.zbnode(node.number) = -node.depth;
    }
}

// Leaves room for the dummy cells of the nodestrings.
void store_elements(const mesh_file& mesh, number_check& element_numbers, const number_check& node_numbers) {
    grid.ncells = grid.ncells_mesh = grid.ncells_total = int(mesh.elements.size());
    for (const auto& string : mesh.nodestrings) grid.ncells_total += int(string.nodes.size()) - 1;
    grid.ncfacemax = 3;
    for (const auto& element : mesh.elements) grid.ncfacemax = std::max(grid.ncfacemax, element.nnodes);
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
}

// Brings nodes, elements and nodestrings into the grid record. The text is gone before the cells are
// connected.
void load_mesh(const std::string& file) {
    if (!file_exists(file)) diag_print_error("Could not open 2dm file: ", file);
    text_stream in(file);
    const mesh_file mesh = read_mesh_file(in);
    number_check node_numbers(in, "node", mesh.nodes.size());
    number_check element_numbers(in, "element", mesh.elements.size());
    store_nodes(mesh, node_numbers);
    store_elements(mesh, element_numbers, node_numbers);
    grid.nodestrings.clear();
    std::map<std::pair<int, int>, int> string_of_face;
    for (const auto& string : mesh.nodestrings) {
        const int number = int(grid.nodestrings.size()) + 1;
        for (int node : string.nodes) node_numbers.range(node, string.line);
        if (string.nodes.size() < 2) mesh_error(in, string.line, "a nodestring needs two nodes or more");
        for (std::size_t n = 1; n < string.nodes.size(); ++n) {
            const auto [a, b] = std::minmax({string.nodes[n - 1], string.nodes[n]});
            const int earlier = string_of_face.try_emplace({a, b}, number).first->second;
            if (earlier != number)
                mesh_error(in, string.line,
                           "nodestring " + std::to_string(number) + " runs along nodestring " +
                               std::to_string(earlier) + " between the nodes " + std::to_string(a) + " and " +
                               std::to_string(b) + ": list it once, and name it in each block that needs it");
        }
        grid.nodestrings.push_back({number, string.nodes});
    }
}

// An element's number is that of its cell; the tables of the connections number the dummy cells too.
void number_elements() {
    grid.full2active.alloc_range(0, grid.ncells);
    grid.cell_id.alloc(grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i) grid.full2active(i) = i;
    for (int i = 1; i <= grid.ncells_total; ++i) grid.cell_id(i) = i;
}

}  // namespace

void read_grid_2dm() {
    load_mesh(grid.grid_file);
    mesh_nodestring_cells();
    mesh_node2cell();
    write_mesh_nodes();
    mesh_cell2cell();
    mesh_boundary_cells();
    write_mesh_cells();
    mesh_node2cell();  // now with the boundary's dummy cells
    write_mesh_nodes();
    mesh_cell_from_cell();
    number_elements();
    grid.ncells_file = grid.nnodes;
}

}  // namespace kor
