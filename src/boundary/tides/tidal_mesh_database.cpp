// Tidal databases on a triangle mesh: a grid file, and a file with the constituents at every node of it.
#include <algorithm>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "base/text_stream.h"
#include "boundary/tides/adcirc_mesh.h"
#include "boundary/tides/tidal_extract.h"
#include "geo/projection.h"
#include "numerics/interpolation/interpolation.h"

namespace kor {

namespace {

constexpr int most_constituents = 38;

// One line per record: for every node, in the order of the mesh, its number with the amplitudes and phases of
// the water level, then those of the two components of the current.
class node_constituents_file {
  public:
    explicit node_constituents_file(const std::string& file) : in_(file) {
        if (read_free(in_, ncons_) != read_status::ok || ncons_ < 1)
            unreadable("Expected the number of constituents");
        if (ncons_ > most_constituents)
            diag_print_error("Maximum number of constituents exceeded in", "Tidal Database File: " + file);
        for (int c = 1; c <= ncons_; ++c) {
            double frequency = 0.0, factor = 0.0, argument = 0.0;  // rad/s; those of one date are not used
            std::string name;
            if (read_free(in_, frequency, factor, argument, name) != read_status::ok)
                unreadable("Expected a constituent: its frequency, two further numbers and its name");
            names_.push_back(trimmed(name.substr(0, 6)));
            speeds_.push_back(float(frequency * 206264.8));
        }
        if (read_free(in_, nnodes_) != read_status::ok || nnodes_ < 1)
            unreadable("Expected the number of nodes");
    }

    // The values at the given nodes, which ascend.
    tidal_extract at_nodes(const array1<int>& nodes, bool currents) {
        tidal_extract found{names_, speeds_, {}, {}, {}};
        for (harmonic_field* field : {&found.wse, &found.u, &found.v})
            if (currents || field == &found.wse) field->alloc(nodes.extent(), ncons_);
        int next = 1;
        for (int k = 1; k <= nnodes_ && next <= nodes.extent(); ++k) {
            std::string_view line;
            if (!in_.next_line(line)) break;
            free_reader record(line);
            int node = 0;
            if (!record.read(node)) unreadable("Expected the number of a node");
            const bool needed = node == nodes(next);
            if (needed) take(record, found.wse, next);
            for (harmonic_field* field : {&found.u, &found.v}) {
                if (!in_.next_line(line) && needed) unreadable("The file ends before its last node");
                if (!needed || !currents) continue;
                free_reader component(line);
                take(component, *field, next);
            }
            next += needed;
            report_progress(k);
        }
        if (next <= nodes.extent())
            diag_print_error("Tidal database without values for a node of its grid", "  File: " + in_.name(),
                             "  Node: " + free_form(nodes(next)));
        return found;
    }

  private:
    [[noreturn]] void unreadable(const char* what) const {
        diag_print_error("Problem reading tidal database file: ", "  " + in_.place(),
                         "  " + std::string(what));
    }
    void take(free_reader& record, harmonic_field& field, int point) const {
        for (int c = 1; c <= ncons_; ++c)
            if (!record.read(field.amp(point, c), field.phase(point, c)))
                unreadable("Expected an amplitude and a phase for every constituent");
    }
    void report_progress(int k) const {
        if (nnodes_ >= 4 && k % (nnodes_ / 4) == 0)
            console_line("    Percent Read: " + fixed(100.0 * k / nnodes_, 5, 1));
    }

    text_stream in_;
    int ncons_ = 0, nnodes_ = 0;
    std::vector<std::string> names_;
    std::vector<float> speeds_;
};

tidal_extract tdb_adcirc_read(const std::string& file, const array1<int>& nodes, bool currents) {
    console_line(" Reading Tidal Database: " + file);
    return node_constituents_file(file).at_nodes(nodes, currents);
}

// The part of the mesh around the points. It reaches as far beyond them as an element can: also the element
// that holds them all has a corner there.
adcirc_submesh mesh_around(const adcirc_mesh& mesh, const array1<float>& x, const array1<float>& y) {
    const auto [xmin, xmax] = std::minmax_element(x.begin(), x.end());
    const auto [ymin, ymax] = std::minmax_element(y.begin(), y.end());
    if (xmin == x.end()) return {};
    float reach_x = 0.0f, reach_y = 0.0f;
    for (int e = 1; e <= mesh.elem.extent(2); ++e) {
        const auto extent = [&](const array1<float>& position) {
            const auto [low, high] = std::minmax(
                {position(mesh.elem(1, e)), position(mesh.elem(2, e)), position(mesh.elem(3, e))});
            return high - low;
        };
        reach_x = std::max(reach_x, extent(mesh.x));
        reach_y = std::max(reach_y, extent(mesh.y));
    }
    return adcirc_subgrid(mesh, *xmin - reach_x, *xmax + reach_x, *ymin - reach_y, *ymax + reach_y);
}

// At each point the mean of its element's corners.
void tdb_amp_phase_interp(const array2<int>& idx, const array2<float>& weight, const harmonic_field& nodes,
                          harmonic_field& points) {
    const int ncons = nodes.amp.extent(2);
    points.alloc(idx.extent(2), ncons);
    for (int c = 1; c <= ncons; ++c)
        for (int p = 1; p <= idx.extent(2); ++p) {
            harmonic_sum mean;
            for (int k = 1; k <= idx(0, p); ++k)
                mean.add(weight(k, p), nodes.amp(idx(k, p), c), nodes.phase(idx(k, p), c));
            mean.store(points, p, c);
        }
}

std::string mesh_size(const adcirc_mesh& mesh) {
    return "   Elements: " + free_form(mesh.elem.extent(2)) + " Nodes: " + free_form(mesh.x.extent());
}

}  // namespace

tidal_extract tdb_adcirc_load(const std::string& name, const std::string& path, const array1<float>& x,
                              const array1<float>& y, double turn, bool currents) {
    const std::string base = path + (name.starts_with("EC2001") ? "ec2001" : "enpac2003");
    console_line(" Reading Tidal Database Grid ...");
    adcirc_mesh mesh = adcirc_read_grid(file_in_any_case(base + ".grd"));
    const double place = x.empty() ? 0 : x(1);
    for (float& node_x : mesh.x) node_x = float(nearest_turn(node_x, place, turn));
    console_line(mesh_size(mesh));
    console_line(" Extracting Subgrid ...");
    const adcirc_submesh part = mesh_around(mesh, x, y);
    console_line(mesh_size(part));
    tidal_extract found = tdb_adcirc_read(file_in_any_case(base + ".tdb"), part.node, currents);

    console_line(" Calculating Interpolation Coefficients ...");
    array2<int> idx;
    array2<float> weight;
    interp_coef_tri2pts(part.x, part.y, part.elem, x, y, 1.0e20f, idx, weight, turn);
    console_line(" Interpolating Tidal Constituents ...");
    for (harmonic_field* field : {&found.wse, &found.u, &found.v}) {
        const harmonic_field nodes = std::move(*field);
        tdb_amp_phase_interp(idx, weight, nodes, *field);
    }
    return found;
}

}  // namespace kor
