// Prepares a flow run: defaults, cards, grid, initialisation of every subsystem, summaries and the initial
// state. The orders below are part of how the subsystems work together.
#include <algorithm>
#include <array>

#include "base/card_values.h"
#include "base/files.h"
#include "base/held_log.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "boundary/boundary.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "forcing/forcing.h"
#include "grid/grid.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "output/output.h"
#include "salinity/salinity.h"
#include "sediment/sediment.h"
#include "solvers/solver_def.h"
#include "state/boundary_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/wind_state.h"
#include "state/written_cells.h"
#include "structures/structures.h"
#include "wave/wave.h"

namespace kor {

namespace {

// The first card KOR_VERSION, wherever it stands: defaults may depend on it.
void read_input_version() {
    text_stream cards(run.card_file);
    card_lines lines(cards);
    for (std::string card; lines.next(card);) {
        if (card != "KOR_VERSION") continue;
        card_read(cards, run.input_version);
        return;
    }
}

void set_defaults() {
    console_line(" Setting Module Defaults");
    grid_default();
    flow_default();
    solver_names();
    fric_default();
    bound_default();
    struct_default();
    hotstart_default();
    sed_default();
    sal_default();
    wind_default();
    roller_default();
    output_default();
    stat_default();
    der_default();
    debug_default();
}

// The program start has read these cards.
bool steering_cards_skip(text_stream&, const std::string& card) {
    return card == "KOR_VERSION" || is_steering_card(card);
}

using card_reader = bool (*)(text_stream& cards, const std::string& card);

// A card goes to the first reader that knows it.
constexpr std::array<card_reader, 15> card_readers = {
    steering_cards_skip, grid_cards,     flow_cards,  bound_cards, struct_cards,
    fric_cards,          hotstart_cards, sed_cards,   sal_cards,   wind_cards,
    roller_cards,        output_cards,   debug_cards, der_cards,   stat_cards,
};

void read_cards() {
    const path_parts file = fileparts(run.card_file);
    console_line(" Reading KOR-Flow Card File: " + file.name + "." + file.extension);
    text_stream cards(run.card_file);
    constexpr int most_cards = 1000;  // a block counts as one
    card_lines lines(cards, most_cards);
    for (std::string card; lines.next(card);) {
        if (card == "END_PARAMETERS") return;
        if (is_comment(card)) continue;
        const auto takes_card = [&](card_reader reader) { return reader(cards, card); };
        if (std::none_of(card_readers.begin(), card_readers.end(), takes_card)) card_not_found(card);
    }
    // Nothing else tells a file that has lost its last cards from a whole one.
    diag_print_warning("Reading of cards ends without END_PARAMETERS: ", "  " + cards.place(),
                       cards.at_end() ? "  The file may be cut short, or a block in it may lack its end card"
                                      : "  The file has too many cards; the rest is ignored");
}

// A telescoping grid of its own card, or named after the case, goes before the grid on GRID_FILE.
void choose_grid() {
    if (file_exists(grid.tel_file)) {
        const std::string& other = grid.grid_type == grid_telescoping ? grid.second_tel_file : grid.grid_file;
        if (grid.grid_type != grid_cartesian && !same_file(other, grid.tel_file))
            diag_print_warning("A telescoping grid takes the place of the one on GRID_FILE",
                               "  Read:     " + grid.tel_file, "  Not read: " + other);
        grid.grid_type = grid_telescoping;
    } else if (grid.grid_type == grid_telescoping) {
        grid.tel_file = grid.second_tel_file;
    }
}

void read_grid() {
    console_line(" Reading Grid");
    choose_grid();
    const input_place place(grid_input_file);
    switch (grid.grid_type) {
        case grid_cartesian:
            read_grid_cart();
            break;
        case grid_telescoping:
            read_grid_tel();
            break;
        case grid_mesh:
            read_grid_2dm();
            break;
        default:
            diag_print_error("Unsupported Input Grid Type");
    }
    if (!solver_needs_rows()) grid_order_cells();
    if (grid.grid_type == grid_mesh)
        grid_geometry();
    else
        grid_metrics();
}

void initialise() {
    console_line(" Initializing Modules");
    grid_settle_latitude();  // the boundaries need the hemisphere
    bound_init();
    struct_init();
    flow_init();
    check_duration();
    solver_alloc();  // after flow_init, which may change the solver
    {
        const input_place place(grid_input_file);
        node_weights_init();
        der_init();
    }
    fric_init();
    wind_init();
    if (steer.have_wave_sim) steer_alloc();  // a saved state is settled in calm water, before any wave run
    if (sed.calc_sedtrans) sed_init();
    if (salinity.calc_salinity) sal_init();
    output_init();
    if (out.obs_cells_on) obs_cell_init();
    if (out.save_points_on) save_point_init();
    stat_init();
}

void check_scheme() {
    if (timing.solution_scheme != scheme_implicit)
        diag_print_error("Solution scheme not available: ",
                         "  SOLUTION_SCHEME " + std::string(solution_scheme_names[timing.solution_scheme]),
                         "  This program has the IMPLICIT scheme only");
    if (solver.solver_index == solver_adi)
        diag_print_error("Matrix solver not available: ", "  MATRIX_SOLVER ADI", "  Choose another solver");
}

void print_summaries() {
    steering_print();
    debug_print();
    grid_print();
    flow_print();
    bound_print();
    struct_print();
    fric_print();
    wind_print();
    sed_print();
    sal_print();
    output_print();
    stat_print();
    roller_print();
    hotstart_print();
}

// Inputs that are opened only after the first outputs have been written, which are the tables of a mesh and
// the extracts of tidal databases.
std::vector<std::string> late_inputs() {
    std::vector<std::string> names = wave_possible_inputs();
    const auto add = [&](const std::string& name) {
        if (!name.empty()) names.push_back(input_file(name));
    };
    for (const std::string& name : {wind.wind_file, wind.pres_file, wind.wind_xy_file}) add(name);
    for (const bnd_parent_rec& parent : bnd.parents)
        for (const std::string& name :
             {parent.control_file, parent.grid_file, parent.wse_sol_file, parent.vel_sol_file})
            add(name);
    return names;
}

bool every_cell_dry() {
    return std::none_of(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, [](int wet) { return wet == 1; });
}

}  // namespace

void derive_initial_flow() {
    flow_wetdry();
    if (every_cell_dry()) {  // a closed basin: nothing connects its water to a boundary
        flow.water_ponding = true;
        flow_wetdry();
        if (every_cell_dry())
            diag_print_warning("No cell of the grid is wet at the start",
                               "  Depths count downwards: check their sign and the initial water level");
    }
    warn_of_dry_boundaries();
    der_update();
    flow.iwet1 = flow.iwet;
    for (int i = 1; i <= grid.ncells_total; ++i) flow.eta(i) = has_water(i) ? flow.p(i) * gravinv : -999.0f;

    // At skewed faces each evaluation corrects with the gradient that the one before has left.
    for (int pass = 1; pass <= 5; ++pass) der_grad_eval(der_stencil_all, 0, grid.zb, grid.dzbx, grid.dzby);
    interp_scal_cell2face(grid.zb, face_linear, grid.zbk, grid.dzbx, grid.dzby);
    flow_grad_interp();
    if (hotstart.cold_start || !hotstart.flux_read) flow_convflux();
    fric_eval();
    flow_eddyvis();

    if (flow.water_balance)
        for (int i = 1; i <= grid.ncells_total; ++i) flow.h0(i) = std::max(flow.h(i), flow.min_depth);
}

void flow_setup() {
    read_input_version();
    set_defaults();
    read_cards();
    hotstart_prepare();
    {
        const possible_inputs not_open_yet(late_inputs());
        read_grid();
        check_wave_input();
        initialise();
    }
    print_summaries();
    check_scheme();
    if (!hotstart.cold_start) {
        ic_read();
        hotstart_init();
        wind_eval();  // the clock has moved
    }
    warn_of_settings_beyond_run();
    steer_first_wave_run();
    derive_initial_flow();
    log_release();
    output_begin();
}

}  // namespace kor
