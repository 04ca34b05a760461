#include "io/adcirc.h"

#include <cmath>
#include <string>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "io/free_values.h"

namespace kor {

namespace {

std::string status_line(const free_reader& in) { return "  ierr=" + free_form(int(in.status())); }

std::string node_line(std::size_t k) { return "  k=" + std::to_string(k + 1); }

void read_time(text_stream& in, const char* kind, float& time) {
    free_reader line(in);
    float found = 0.0f;
    if (!read_value(line, found))
        diag_print_error("Could not read time stamp information in", kind, "  timesec=" + free_form(time),
                         status_line(line), "  " + in.place());
    time = found;
}

}  // namespace

void adcirc_read_fort63(text_stream& in, float& time, std::span<float> wl) {
    const char* kind = "  ADCIRC fort.63 file";
    read_time(in, kind, time);
    free_reader values(in);
    int node = 0;
    for (float& level : wl)
        if (!values.read(node) || !read_value(values, level))
            diag_print_error("Could not read water level data in", kind, "  " + in.place());
}

void adcirc_read_fort64(text_stream& in, float& time, std::span<float> un, std::span<float> vn) {
    constexpr float large = 5.0f, dry_node = -99999.0f;  // m/s
    const char* kind = "  ADCIRC fort.64 file";
    read_time(in, kind, time);
    for (std::size_t k = 0; k < un.size(); ++k) {
        free_reader line(in);
        int node = 0;
        if (!line.read(node) || !read_value(line, un[k]) || !read_value(line, vn[k]))
            diag_print_error("Could not read velocity data in", kind, node_line(k), status_line(line),
                             "  " + in.place());
        const bool has_value = un[k] != dry_node && vn[k] != dry_node;
        if (has_value && (std::abs(un[k]) > large || std::abs(vn[k]) > large))
            diag_print_warning("Large velocities found in ", kind, node_line(k),
                               "  un(k)=" + free_form(un[k]), "  vn(k)=" + free_form(vn[k]));
    }
}

}  // namespace kor
