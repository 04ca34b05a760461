#include "output/solution/tecplot.h"

#include <algorithm>
#include <string>
#include <vector>

#include "base/fixed_text.h"
#include "grid/grid.h"
#include "state/fric_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"
#include "state/written_cells.h"

namespace kor {

namespace {

// Variables that appear together: their names in the header, and a field for each.
struct variable_group {
    bool on;
    std::string names;
    std::vector<const cell_array<float>*> fields;
};

void write_block(text_output& out, const cell_array<float>& values, const cell_array<int>& listed) {
    constexpr int values_per_line = 10;
    std::string line;
    for (int place = 1; place <= grid.ncells_total; ++place) {
        line += free_form(values(listed(place))) + ' ';
        if (place % values_per_line != 0 && place < grid.ncells_total) continue;
        out.numbers(line);
        line.clear();
    }
}

// The stress on each cell; the wind of a curve is the same everywhere.
cell_array<float> wind_stress(const cell_array<float>& on_cells, float of_curve) {
    return on_cells.empty() ? cell_array<float>(grid.ncells_total, of_curve) : on_cells;
}

void write_zone(text_output& out, const std::string& wave_names, const std::string& zone) {
    cell_array<float> level = flow.p, wet(grid.ncells_total);
    for (float& value : level) value *= gravinv;
    for (int i = 1; i <= grid.ncells_total; ++i) wet(i) = has_water(i);
    const bool wind_on = wind.wind_curve_on || wind.wind_field_on;
    const cell_array<float> stress_x = wind_stress(wind.windstrx, wind.windstrx_curve),
                            stress_y = wind_stress(wind.windstry, wind.windstry_curve);
    const wave_forcing_state& w = wave_forcing;
    const variable_group groups[] = {
        {true, R"(variables = "x","y","u","v",)", {&grid.x, &grid.y, &flow.u, &flow.v}},
        {true,
         R"("uv","h","zs","zb","taub","vis","iwet")",
         {&flow.uv, &flow.h, &level, &grid.zb, &fric.taubm, &flow.vis, &wet}},
        {sed.calc_sedtrans, R"(,"sed")", {&sed.Ct}},
        {salinity.calc_salinity, R"(,"sal")", {&salinity.sal}},
        {steer.steer_run_mode == run_steered,
         wave_names,
         {&w.wavestrx, &w.wavestry, &w.Whgt, &w.Wper, &w.Worb, &w.Wang, &w.wdiss}},
        {wind_on, R"(,"tauwindx","tauwindy")", {&stress_x, &stress_y}},
        {wind.pres_field_on, R"(,"pressatm")", {&wind.atm_pres}},
    };

    out.line(R"(title= "KOR2D Results")");
    for (const variable_group& group : groups)
        if (group.on) out.line(group.names);
    out.line(zone);
    out.line("i = " + free_form(grid.ncells_total));
    const cell_array<int> listed = grid_listed_cells();
    for (const variable_group& group : groups)
        for (const cell_array<float>* field : group.fields)
            if (group.on) write_block(out, *field, listed);
}

}  // namespace

void tecplot_write_snapshot() {
    text_output file(out.tecplot_dat_file);
    write_zone(file, R"(,"wavestrx","wavestry", "waveh","wavet","waveob","waveangle","wavediss")",
               "zone f=block,");
    file.close();
}

void tecplot_write_history(text_output& history) {
    write_zone(history, R"(,"wavestrx","wavestry",  "waveh","wavet","waveob","wavangle","wavediss")",
               "zone t=\"" + free_form(timing.time_sec / 3600.0f) + "\",    f=block,");
    history.flush();
}

}  // namespace kor
