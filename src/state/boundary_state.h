// The records of the open boundaries: one kind for each way to force a boundary, all built on the same base
// parts.
//
// The cards append records, the boundary initialisation completes them once the grid is known, every step
// evaluates them, and the equations read the values of the step. Records are numbered from 1 within their
// kind.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "base/array.h"
#include "geo/projection.h"

namespace kor {

enum boundary_kind {
    bnd_kind_flux = 1,
    bnd_kind_tidal,
    bnd_kind_wse,
    bnd_kind_mwse,
    bnd_kind_mwsevel,
    bnd_kind_xshore,
    bnd_kind_nest_wse,
    bnd_kind_nest_wsevel,
    bnd_kind_tdb_wse,
    bnd_kind_tdb_wsevel
};

enum string_kind { cell_string = 1, node_string = 2 };

// Where a boundary lies.
struct bnd_string {
    int bid = 0;           // number of the string in its file
    int bid_kind = 0;      // string_kind
    std::string bid_file;  // Boundary ID file
    std::string bid_path;  // the string's text or path in it
    std::string card;      // the card that names the string, with its file and line, for messages
    int ncells = 0;        // boundary cells
    array1<int> cells;     // (j) active cell, in string order
    array1<int> faces;     // (j) its face on the open boundary
    int nrepeated = 0;     // faces that the string passes once more: its first one, if it runs all round
};

// A curve over time, in hours of the run.
struct bnd_curve {
    int npts = 0;
    int itime = 1;  // interval of the last evaluation
    array1<float> times;
    int torder = 2;  // order of the interpolation
    int tsmooth_width = 0, tsmooth_iter = 0;
    std::string data_file, data_path;
};

// What every boundary with a water level has, (j) per boundary cell, in m.
struct bnd_level : bnd_string {
    float offset = 0.0f;
    array1<float> wse_now;   // level of the current step
    array1<float> wse_init;  // level from which the ramp starts
    bool fcorr = false;      // the level is corrected for the forces along the boundary
    array1<float> wse_corr;  // the corrected level, where fcorr is on
    int line = 0;            // and the number of its line
    array1<int> line_place;  // (j) where the cell stands in it
};

// Corrected strings that meet end to end tilt as one.
struct bnd_level_line : bnd_string {
    bool at_sea = false;  // no coast at its ends holds the water that waves and wind drive along it
    array1<float> rise;   // (j) the correction, m
};

// A level that also slopes along the boundary.
struct bnd_sloped_level : bnd_level {
    float grad_x = 0.0f, grad_y = 0.0f;  // water-level gradient along the grid's axes
    array1<float> wse_base;              // (j) what it adds to the level of the string's middle cell, m
};

// A level taken from a solution or database on another grid.
struct bnd_mapped_level : bnd_level {
    array1<float> cell_x, cell_y;  // (j) where the level acts, in the grid's projection
};

// What every boundary with currents has, (j) per boundary cell, in m/s along the grid's axes.
struct bnd_velocity {
    array1<float> u_now, v_now;
    array1<float> u_init, v_init;
};

enum flux_kind_code { flux_constant = 1, flux_series = 2 };

// Of a discharge: through each cell, or through the whole boundary.
enum flux_unit { m3_per_s_per_cell, m3_per_s, ft3_per_s, ft3_per_s_per_cell };

struct bnd_flux_rec : bnd_string, bnd_curve {  // 1: discharge
    bnd_flux_rec() { torder = 1; }
    int flux_kind = flux_series;
    float conveyance = 0.667f;  // power of the depth by which the cells share the discharge
    // Degrees from the grid's x axis, counter-clockwise; straight into the grid when no card gives it
    std::optional<float> inflow_dir;
    float q_now = 0.0f;  // through the whole boundary, m3/s
    float q_const = 0.0f;
    array1<float> values;           // discharges of the series
    int units = m3_per_s_per_cell;  // flux_unit of the card's values
};

// The astronomical or harmonic parts of a tide.
struct bnd_constituents {
    int ncons = 0;
    array1<float> speed;                 // rad/h
    array1<float> nodal_f, eq_arg;       // nodal factor and equilibrium argument, rad
    std::vector<std::string> cons_name;  // six characters at most
};

struct bnd_tidal_rec : bnd_sloped_level, bnd_constituents {  // 2: tidal constituents or harmonics
    bnd_tidal_rec() { fcorr = true; }
    bool tidal = true;             // false: plain harmonics
    int factor_year = 0;           // that of the nodal factors; 0: none
    array1<float> amp, phase;      // m, rad
    std::optional<float> inc_dir;  // direction from which the tide wave comes, rad in the grid's frame
    array2<float> cell_phase;      // (j, constituent) phase by which the cell leads the middle one, rad
};

struct bnd_wse_rec : bnd_sloped_level, bnd_curve {  // 3: one water level, constant or a series
    bnd_wse_rec() { fcorr = true; }
    float wse_const = 0.0f;  // used when the series has no points
    array1<float> values;
};

struct bnd_mwse_rec : bnd_level, bnd_curve {  // 4: a water-level series for each cell
    array2<float> values;                     // (time, j)
    int ssmooth_iter = 0, ssmooth_width = 0;  // smoothing along the string
};

struct bnd_mwsevel_rec : bnd_mwse_rec, bnd_velocity {  // 5: the same with velocities
    bnd_curve vel;
    array2<float> u_values, v_values;  // (time, j)
    int vel_ssmooth_iter = 0, vel_ssmooth_width = 0;
};

struct bnd_xshore_rec : bnd_string {  // 6: the shore-normal balance of waves, wind and friction
    array1<float> xs_eta, xs_u, xs_v;
    array1<float> xs_step;             // (j) from the level of the cell up to that behind its face, m
    array1<int> xs_enters, xs_leaves;  // (j) 1: in this step the face has the given current, or level
};

struct bnd_nest_wse_rec : bnd_mapped_level {  // 7: water levels of a parent simulation
    int torder = 1;
    array1<float> wse_times;  // (level) hours of the buffered levels, torder + 1 of them
    array2<float> wse_buf;    // (j, level)
    int npts = 0;             // width of the interpolation stencil
    array2<int> interp_idx;   // (0..npts, j): the number of parent cells used, and those cells
    array2<float> interp_coef;
    array2<int> idx_at_cell;  // the same at the centre of the cell, for when there is no water outside it
    array2<float> coef_at_cell;
    bool wse_out = false;  // write the interpolated levels to wse_out_file
    std::string wse_out_file;
    int parent = 0;              // number of the parent record
    bool lack_reported = false;  // that the parent has no level anywhere on the string
};

struct bnd_nest_wsevel_rec : bnd_nest_wse_rec, bnd_velocity {  // 8: with its velocities
    int vel_torder = 1;
    array1<float> vel_times;
    array2<float> u_buf, v_buf;
    bool vel_out = false;
    std::string vel_out_file;
};

struct bnd_tdb_wse_rec : bnd_mapped_level, bnd_constituents {  // 9: water levels of a tidal database
    bnd_tdb_wse_rec() { fcorr = true; }
    std::vector<std::string> cons_req;  // the constituents that the cards ask for
    array2<float> amp, phase;           // (j, constituent)
    std::string db_name, db_path;
    proj_record db_proj;
    bool wse_out = false;
    int ssmooth_iter = 0, ssmooth_width = 0;
};

struct bnd_tdb_wsevel_rec : bnd_tdb_wse_rec, bnd_velocity {  // 10: with its velocities
    bnd_tdb_wsevel_rec() { fcorr = false; }
    array2<float> u_amp, v_amp, u_phase, v_phase;
    bool vel_out = false;
    float vel_angle = 0.0f;  // orientation of the flow grid, degrees
};

enum parent_kind { flow_parent = 1, adcirc_parent = 2 };  // a run of this program, or ADCIRC-format files
class snapshot_file;

struct bnd_parent_rec {  // a parent simulation, shared by the boundaries that lie in it
    int parent_kind = 0;
    bool need_vel = false;
    int torder = 1, vel_torder = 1;
    int wse_nread = 0, vel_nread = 0;  // last records read from the solution
    double time_scale = 0.0;           // from the file's time unit to hours
    // A card gives one of them, or none; the set-up finds the other.
    std::optional<double> par_start_day;  // day number of the parent's start
    std::optional<float> time_offset;     // h, from the parent's clock to this run's
    array1<float> wse_times, vel_times;
    array2<float> wse_buf;  // (parent cell, record)
    array2<float> u_buf, v_buf;
    std::shared_ptr<snapshot_file> wse_snapshots, vel_snapshots;  // open solutions in ADCIRC's text files
    int npar = 0;                                                 // parent cells or mesh nodes
    array1<int> active;
    std::string control_file, grid_file;
    std::string wse_sol_file, wse_sol_path, vel_sol_file, vel_sol_path;
    std::string celltypes_path, depth_path;
    bool telescoping = false;
    proj_record par_proj;
    int nactive = 0;
    int nfacemax = 0;
    float origin_x = 0.0f, origin_y = 0.0f;
    float par_angle = 0.0f;
    array2<int> nbr, nbr_side;  // (k, parent cell)
    array1<int> nface;
    int nelem = 0;
    array2<int> elem;  // (corner, element)
    array1<float> dx, dy;
    array1<float> par_x, par_y;
    array1<float> par_zb;  // bed elevation, m; empty when the parent does not tell it
};

// The cells and faces of any boundary, for models that need not know its kind.
struct bnd_cellstring_rec {
    int bnd_type = 0;  // boundary_kind
    int ncells = 0;
    array1<int> cells, faces;
};

struct bnd_state {
    float vel_damping = 0.0f;
    // A tidal string and its table of constituents are two cards, in either order: the number of the record
    // that has its string and waits for the table, and of the one that waits for its string; 0 for none.
    int tidal_string_pending = 0, tidal_block_pending = 0;
    std::optional<float> card_angle;  // the grid's angle at the first card that gave a direction
    std::vector<bnd_flux_rec> flux;
    std::vector<bnd_tidal_rec> tidal;
    std::vector<bnd_wse_rec> wse;
    std::vector<bnd_mwse_rec> mwse;
    std::vector<bnd_mwsevel_rec> mwsevel;
    std::vector<bnd_xshore_rec> xshore;
    std::vector<bnd_nest_wse_rec> nest_wse;
    std::vector<bnd_nest_wsevel_rec> nest_wsevel;
    std::vector<bnd_tdb_wse_rec> tdb_wse;
    std::vector<bnd_tdb_wsevel_rec> tdb_wsevel;
    std::vector<bnd_parent_rec> parents;
    std::vector<bnd_level_line> lines;
    std::vector<bnd_parent_rec> parents_ahead;    // the same, read up to the time of the next waves
    std::vector<bnd_cellstring_rec> cellstrings;  // one for each record, kind by kind

    // The closed boundaries: face faces(j) of active cell cells(j) leads to a dummy cell and lies on no open
    // boundary.
    struct {
        int ncells = 0;
        array1<int> cells, faces;
    } wall_bnd;
};
inline bnd_state bnd;

// Calls f(kind, record) for every boundary, kind by kind in the order of their numbers.
template <class F>
void for_each_boundary(F f) {
    const auto all = [&](int kind, auto& records) {
        for (auto& record : records) f(kind, record);
    };
    all(bnd_kind_flux, bnd.flux);
    all(bnd_kind_tidal, bnd.tidal);
    all(bnd_kind_wse, bnd.wse);
    all(bnd_kind_mwse, bnd.mwse);
    all(bnd_kind_mwsevel, bnd.mwsevel);
    all(bnd_kind_xshore, bnd.xshore);
    all(bnd_kind_nest_wse, bnd.nest_wse);
    all(bnd_kind_nest_wsevel, bnd.nest_wsevel);
    all(bnd_kind_tdb_wse, bnd.tdb_wse);
    all(bnd_kind_tdb_wsevel, bnd.tdb_wsevel);
}

// The same for those with a water level.
template <class F>
void for_each_level_boundary(F f) {
    for_each_boundary([&]<class Record>(int kind, Record& record) {
        if constexpr (std::is_base_of_v<bnd_level, Record>) f(kind, static_cast<bnd_level&>(record));
    });
}

}  // namespace kor
