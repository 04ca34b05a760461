// Fills a boundary with the constituents of a tidal database: their amplitudes and phases at every boundary
// cell, and what they need to be summed at any time of the run.
#include "boundary/tides/tidal_database.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "base/vector_field.h"
#include "boundary/tides/tidal_extract.h"
#include "geo/projection.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// The names of constituents count in any case: databases write Mf, the program MF.
bool is_steady(const std::string& name) { return uppercase(name) == "STEADY"; }

const tide_constituent* find_tide(const tide_table& known, const std::string& name) {
    const auto tide = std::ranges::find(known, uppercase(name), &tide_constituent::name);
    return tide == known.end() ? nullptr : &*tide;
}

void require_known_speeds(const tide_table& known, const std::vector<std::string>& names) {
    for (const std::string& name : names)
        if (!is_steady(name) && !find_tide(known, name))
            diag_print_error("Tidal constituent without a known speed", "  Name: " + name,
                             "  The database does not tell it either: leave the name out of CONSTITUENTS");
}

tidal_extract read_database(bnd_tdb_wse_rec& boundary, const tide_table& known, bool currents) {
    proj_record& proj = boundary.db_proj;
    if (proj.horizontal_datum == datum_local) {
        diag_print_warning("Tidal Database Horizontal Projection not specified",
                           " Assuming Projection: Geographic, NAD83, degrees");
        proj = geographic_nad83(proj.coordinate_zone);
    }
    array1<float> x = boundary.cell_x, y = boundary.cell_y;
    proj_convert_all(grid.grid_proj, proj, boundary.ncells, x.data(), y.data(), grid.grid_latitude,
                     "the cells of a boundary with a tidal database");

    const std::string& name = boundary.db_name;
    if (name.starts_with("EC2001") || name.starts_with("ENPAC2003"))
        return tdb_adcirc_load(name, boundary.db_path, x, y, full_turn(proj), currents);
    if (name.starts_with("LEPROVOST") || name.starts_with("FES")) {
        require_known_speeds(known, boundary.cons_req);
        return tdb_lonlat_load(name, boundary.db_path, x, y, boundary.cons_req);
    }
    if (!name.starts_with("TPXO")) diag_print_error("Invalid Tidal Database Name", "  Name: " + name);
    diag_print_warning("Tidal database that cannot be read: the boundary has no constituents",
                       "  Database: " + name);
    return {};
}

// The speed of a constituent in degrees per hour, with its factor and argument where the program knows it.
tide_constituent complete_constituent(const tide_table& known, const std::string& name, float speed) {
    constexpr float not_given = -1.0f;
    if (is_steady(name)) return {name, speed == not_given ? 0.0f : speed, 0};
    const tide_constituent* tide = find_tide(known, name);
    if (!tide) {
        diag_print_warning("Tidal constituent not found", "  Name: " + name, "  Speed: " + free_form(speed),
                           "  Setting nodal factor to 1.0", "  Setting equilibrium argument to 0.0");
        return {name, speed, 0};
    }
    if (speed >= 0.0f && std::abs(speed - tide->speed) > 1e-4f)
        diag_print_error("Invalid tidal constituent ", "  speed found in tidal database", "  Name: " + name,
                         "  Speed: " + free_form(speed), "  Setting nodal factor to 1.0",
                         "  Setting equilibrium argument to 0.0");
    tide_constituent found = *tide;
    if (speed >= 0.0f) found.speed = speed;
    return found;
}

bool lacks_tide(const harmonic_field& field, int j, int c) {
    return field.amp(j, c) == harmonic_field::no_tide;
}

// Databases end some way off the coast, a boundary does not: a cell without a tide takes that of the nearest
// cell that has one. Where none has, there is no tide.
void fill_gaps(const bnd_tdb_wse_rec& boundary, harmonic_field& field, int c) {
    std::vector<int> given;
    for (int j = 1; j <= boundary.ncells; ++j)
        if (!lacks_tide(field, j, c)) given.push_back(j);
    for (int j = 1; j <= boundary.ncells; ++j) {
        if (!lacks_tide(field, j, c)) continue;
        const auto distance = [&](int other) {
            return std::hypot(double(boundary.cell_x(other)) - boundary.cell_x(j),
                              double(boundary.cell_y(other)) - boundary.cell_y(j));
        };
        const auto nearest = std::ranges::min_element(given, {}, distance);
        field.amp(j, c) = nearest == given.end() ? 0.0f : field.amp(*nearest, c);
        field.phase(j, c) = nearest == given.end() ? 0.0f : field.phase(*nearest, c);
    }
}

void report_gaps(const bnd_tdb_wse_rec& boundary, const harmonic_field& levels) {
    int most = 0;  // a file of each constituent may have land of its own
    for (int c = 1; c <= boundary.ncons; ++c) {
        int gaps = 0;
        for (int j = 1; j <= boundary.ncells; ++j) gaps += lacks_tide(levels, j, c);
        most = std::max(most, gaps);
    }
    if (most == 0) return;
    diag_print_warning("Boundary cells on the land of the tidal database or outside it",
                       "  Database: " + boundary.db_name,
                       "  Cells: " + free_form(most) + " of " + free_form(boundary.ncells),
                       most < boundary.ncells ? "  They take the tide of the nearest cell that has one"
                                              : "  They have no tide");
}

// Moves amplitudes and phases into the boundary, smooth along its string.
void take_field(harmonic_field& from, bnd_tdb_wse_rec& boundary, array2<float>& amp, array2<float>& phase) {
    for (int c = 1; c <= boundary.ncons; ++c) fill_gaps(boundary, from, c);
    amp = std::move(from.amp);
    phase = std::move(from.phase);
    for (float& value : phase) value *= radians_per_degree;
    if (boundary.ssmooth_iter < 1 || boundary.ssmooth_width < 3) return;
    const std::size_t n = std::size_t(boundary.ncells);
    for (int c = 1; c <= boundary.ncons; ++c)
        running_mean_polar(boundary.ssmooth_iter, boundary.ssmooth_width, {&amp(1, c), n}, {&phase(1, c), n});
}

tidal_extract take_database(bnd_tdb_wse_rec& boundary, bool currents) {
    const input_place place([&] { return boundary.db_path + boundary.db_name; });
    const tide_table known = tides_of_run(boundary.db_path + boundary.db_name);
    tidal_extract found = read_database(boundary, known, currents);
    boundary.cons_name = found.names;
    boundary.ncons = int(found.names.size());
    for (auto* values : {&boundary.speed, &boundary.nodal_f, &boundary.eq_arg}) values->alloc(boundary.ncons);
    for (int c = 1; c <= boundary.ncons; ++c) {
        const tide_constituent tide =
            complete_constituent(known, boundary.cons_name[c - 1], found.speeds[c - 1]);
        boundary.speed(c) = tide.speed * radians_per_degree;
        boundary.nodal_f(c) = tide.nodal_f;
        boundary.eq_arg(c) = tide.eq_arg * radians_per_degree;
    }
    report_gaps(boundary, found.wse);
    take_field(found.wse, boundary, boundary.amp, boundary.phase);
    return found;
}

}  // namespace

void bound_tidal_db_init(bnd_tdb_wse_rec& boundary) { take_database(boundary, false); }

void bound_tidal_db_init(bnd_tdb_wsevel_rec& boundary) {
    tidal_extract found = take_database(boundary, true);
    take_field(found.u, boundary, boundary.u_amp, boundary.u_phase);
    take_field(found.v, boundary, boundary.v_amp, boundary.v_phase);
    boundary.vel_angle = grid.grid_angle;
}

}  // namespace kor
