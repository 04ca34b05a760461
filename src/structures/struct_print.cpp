// The structures in the summary of the set-up, and their lines in the log after every step.
#include "base/fixed_text.h"
#include "state/flow_state.h"
#include "structures/struct_state.h"

namespace kor {

namespace {

// Calls f(name, structure) with the structure's kind and its number among those of its kind.
template <class F>
void for_each_named_barrier(F f) {
    int gates = 0, weirs = 0;
    for (const barrier& s : structures.barriers)
        f(s.is_gate() ? "Tide Gate " + std::to_string(++gates) : "Weir " + std::to_string(++weirs), s);
}

template <class Structure, class F>
void for_each_named(const char* kind, const std::vector<Structure>& list, F f) {
    int number = 0;
    for (const Structure& s : list) f(kind + (" " + std::to_string(++number)), s);
}

class summary {
  public:
    message_lines lines = {"  Structures"};

    void operator()(const std::string& name, const barrier& s) {
        begin(name, s);
        std::string sides;
        for (const int side : s.sides) sides += std::string(orientations[std::size_t(side) - 1].name) + " ";
        add("Orientation", sides);
        add(s.is_gate() ? "Bottom Elevation" : "Crest Elevation", s.crest, "m");
        add("Width", *s.width, "m");
        add("Discharge Coefficient", s.discharge_coef);
        add("Type", s.type == barrier_wall ? "1, a wall" : "2, lets water through");
        add("Method", std::to_string(s.method));
        if (s.schedule == schedule_by_level) add("Open", "while the inner side is higher");
        if (s.schedule == schedule_regular)
            add("Open", "from " + free_form(s.first_opening) + " hrs for " + free_form(s.open_duration) +
                            " hrs, every " + free_form(s.period) + " hrs");
        for (const auto& [from, to] : s.openings)
            add("Open", "from " + free_form(from) + " to " + free_form(to) + " hrs");
    }

    void operator()(const std::string& name, const culvert& s) {
        begin(name, s);
        add("Ends", std::to_string(grid_input_number(s.cells[0])) + " " +
                        std::to_string(grid_input_number(s.cells[1])));
        add("Bottom Elevation", s.bottom, "m");
        add("Width", s.width, "m");
        add("Height", s.height, "m");
        add("Length", s.length, "m");
        add("Entrance Loss", s.entrance_loss);
        add("Exit Loss", s.exit_loss);
        add("Manning's n", s.manning);
    }

    void operator()(const std::string& name, const rubble_mound& s) {
        begin(name, s);
        if (s.method != forchheimer_given) add("Stone Diameter", s.stone_diameter, "m");
        add("Porosity", s.porosity);
        add("Forchheimer Method", std::to_string(s.method));
        add("Forchheimer a", s.coefs().a, "s/m");
        add("Forchheimer b", s.coefs().b, "s^2/m^2");
    }

  private:
    void add(const std::string& label, const std::string& value) {
        lines.push_back(left("      " + label + ":", 32) + value);
    }
    void add(const std::string& label, float value, const std::string& unit = "") {
        add(label, free_form(value) + " " + unit);
    }
    void begin(const std::string& name, const structure& s) {
        lines.push_back("    " + name);
        add("Cells", std::to_string(s.cells.size()));
    }
};

std::string report_line(const std::string& name, double discharge) {
    return "  " + name + ": Q=" + scientific(discharge, 12, 4) + " m^3/s";
}

}  // namespace

void struct_print() {
    if (!struct_any()) return;
    summary text;
    for_each_named_barrier(std::ref(text));
    for_each_named("Culvert", structures.culverts, std::ref(text));
    for_each_named("Rubble Mound", structures.mounds, std::ref(text));
    diag_print_message(text.lines);
}

void struct_report() {
    message_lines lines;
    for_each_named_barrier([&](const std::string& name, const barrier& s) {
        double outflow = 0.0;
        for (const crest_face& f : s.crest_faces) outflow += flow.flux(f.k, f.i);
        lines.push_back(report_line(name + (!s.is_gate() ? "" : s.open ? " open" : " closed"), outflow));
    });
    for_each_named("Culvert", structures.culverts, [&](const std::string& name, const culvert& s) {
        lines.push_back(report_line(name, s.discharge));
    });
    if (!lines.empty()) log_lines(lines);
}

}  // namespace kor
