// Bottom and wall friction: its cards, its fields, and their evaluation for the present flow and waves.
//
// The user gives one measure of the bed's roughness; the others follow from it and the depth, so they are
// formed anew at every evaluation.
#include <array>
#include <cmath>
#include <vector>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "flow/flow.h"
#include "flow/friction_formulas.h"
#include "io/datasets.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

void fric_default() { fric = fric_state{}; }

// ---- Cards and summary

namespace {

constexpr card_choice wc_models[] = {
    {"QUAD", wc_quad, {}}, {"DATA2", wc_data2, {}}, {"DATA13", wc_data13, {}}, {"HT91", wc_ht91, {}},
    {"F84", wc_f84, {}},   {"DSK88", wc_dsk88, {}}, {"GM79", wc_gm79, {}},
};

// By kind: the word that chooses it on a card, and how the summary names its constant and its dataset.
struct measure {
    std::string_view keyword, constant, unit, dataset;
    float shown_factor;  // from the stored value to the one shown
};
constexpr measure measures[] = {
    {},
    {"DRAG_COEF", "    Constant Friction Coeff    ", " ", "Friction Coeff", 1.0f},
    {"MANNING_COEF", "    Constant Mannings N:       ", " ", "Mannings N", 1.0f},
    {"ROUGHNESS_HEIGHT", "    Constant Roughness Height: ", " mm", "Roughness Height", 1000.0f},
    {{}, "    Constant Linear Friction Coeff: ", " ", {}, 1.0f},
};

card_entry constant(int kind, std::vector<std::string_view> names) {
    return {std::move(names), [kind](text_stream& cards) {
                if (kind == fric_roughness)
                    fric.fric_value = card_read_real(cards, "m", "m");
                else
                    card_read(cards, fric.fric_value);
                if (!(fric.fric_value >= 0.0f)) card_error(cards, "Friction must not be below 0");
                fric.fric_kind = kind;
                fric.fric_const = true;
            }};
}

card_entry dataset(int kind, std::vector<std::string_view> names) {
    return {std::move(names), [kind](text_stream& cards) {
                card_read_dataset(cards, {kind == fric_roughness ? "m" : ""}, grid.grid_file, run.card_dir,
                                  fric.fric_file, fric.fric_path);
                fric.fric_kind = kind;
                fric.fric_const = false;
            }};
}

bool has_measure() { return fric.fric_kind >= fric_drag && fric.fric_kind <= fric_linear; }

std::string_view kind_in_force() {
    if (!has_measure()) return "no measure of friction";
    return fric.fric_kind == fric_linear ? "linear friction" : measures[fric.fric_kind].keyword;
}

// A kind that is chosen alone takes an earlier constant or dataset as its own.
void read_kind_word(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    for (int kind = fric_drag; kind <= fric_roughness; ++kind)
        if (word == measures[kind].keyword) fric.fric_kind = kind;
    if (word != kind_in_force()) warn_unknown_choice(cards, word, kind_in_force());
}

void read_kind_number(text_stream& cards) {
    card_read(cards, fric.fric_kind);
    if (!has_measure() && fric.fric_kind != fric_none)
        warn_unknown_choice(cards, free_form(fric.fric_kind), kind_in_force());
}

void read_wc_model(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    if (const card_choice* model = find_choice(wc_models, word))
        fric.wc_model = model->code;
    else
        warn_unknown_choice(cards, word,
                            std::ranges::find(wc_models, fric.wc_model, &card_choice::code)->keyword);
}

const card_table friction_cards = {
    switch_card({"USE_WALL_FRICTION_TERMS", "USE_WALL_FRICTION"}, fric.wall_friction),
    value_card({"WALL_FRICTION_FACTOR"}, fric.wall_fric_factor),
    dataset(fric_manning,
            {"MANNINGS_N_DATASET", "MANNING_N_DATASET", "MANNINGS_DATASET", "MANNNING_DATASET"}),
    constant(fric_manning, {"MANNINGS_N_CONSTANT", "MANNINGS_N_VALUE"}),
    dataset(fric_drag,
            {"BOTTOM_FRICTION_COEF_DATASET", "BOTTOM_FRICTION_DATASET", "FRICTION_COEFFICIENT_DATASET"}),
    constant(fric_drag,
             {"BOTTOM_FRICTION_COEF_CONSTANT", "BOTTOM_FRICTION_CONSTANT", "FRICTION_COEFFICIENT_CONSTANT",
              "BOTTOM_FRICTION_COEF_VALUE", "BOTTOM_FRICTION_VALUE", "FRICTION_COEFFICIENT_VALUE"}),
    constant(fric_linear, {"LINEAR_BOTTOM_FRICTION_COEF_CONSTANT", "LINEAR_FRICTION_COEF_CONSTANT"}),
    dataset(fric_roughness, {"ROUGHNESS_HEIGHT_DATASET", "ROUGHNESS_DATASET"}),
    constant(fric_roughness, {"ROUGHNESS_HEIGHT_CONSTANT", "ROUGHNESS_CONSTANT", "ROUGHNESS_HEIGHT_VALUE",
                              "ROUGHNESS_VALUE"}),
    {{"BED_FRICTION_COEF"}, read_kind_number},
    {{"BOTTOM_FRICTION_INPUT"}, read_kind_word},
    switch_card({"FLOW_BBL_STREAMING"}, fric.bbl_streaming),
    value_card({"WAVE_BOTTOM_FRICTION_COEFFICIENT", "WAVE_BOTTOM_FRICTION_COEF"}, fric.wave_fric_coef),
    {{"WAVE-CURRENT_MEAN_STRESS", "WAVE_CURRENT_MEAN_STRESS"}, read_wc_model},
    switch_card({"BED_SLOPE_FRICTION_FACTOR", "BEDSLOPE_FRICTION_FACTOR"}, fric.bedslope_friction),
};

std::string three_decimals(float value) { return fixed(value, 6, 3); }

void add_measure(message_lines& lines) {
    if (!has_measure()) return;
    const measure& given = measures[fric.fric_kind];
    if (fric.fric_const) {
        lines.push_back(std::string(given.constant) + three_decimals(given.shown_factor * fric.fric_value) +
                        std::string(given.unit));
        return;
    }
    if (fric.fric_kind == fric_linear) diag_print_error("Linear bottom friction must be spatially constant");
    const path_parts file = fileparts(fric.fric_file);
    const std::string name(given.dataset);
    lines.push_back(left("    " + name + " File:", 32) + file.name + "." + file.extension);
    lines.push_back(left("    " + name + " Path:", 32) + fric.fric_path);
}

}  // namespace

bool fric_cards(text_stream& cards, const std::string& card) { return friction_cards.read(cards, card); }

void fric_print() {
    message_lines lines = {"  Bottom and Wall Friction"};
    add_measure(lines);
    if (fric.wall_friction) {
        lines.push_back("    Wall Friction:              ON");
        lines.push_back("    Wall Friction Factor:       " + three_decimals(fric.wall_fric_factor));
    } else {
        lines.push_back("    Wall Friction:              OFF");
    }
    lines.push_back(std::string("    Bed-slope Friction Factor:  ") +
                    (fric.bedslope_friction ? "ON" : "OFF"));
    if (steer.steer_run_mode > run_flow) {
        lines.push_back("    Wave-Current Mean Bottom Shear Stress Model: " +
                        std::string(wc_models[fric.wc_model - 1].keyword));
        if (fric.wc_model == wc_quad)
            lines.push_back("      Wave Bottom Friction Coefficient:        " +
                            three_decimals(fric.wave_fric_coef));
    }
    if (fric.bbl_streaming) lines.push_back("    Bottom boundary layer streaming: ON");
    diag_print_message(lines);
}

// ---- Fields

namespace {

// The field that holds the given measure; null for those that are formed at each evaluation.
cell_array<float>* given_field() {
    switch (fric.fric_kind) {
        case fric_drag:
            return &fric.cfrict;
        case fric_manning:
            return &fric.cmann;
        case fric_roughness:
            return &fric.zrough;
        default:
            return nullptr;
    }
}

void fill_given_field() {
    cell_array<float>* const field = given_field();
    if (!field) return;
    if (fric.fric_const)
        field->fill(fric.fric_value);
    else
        dset_read_complete_scalar(fric.fric_file, fric.fric_path, *field);
    if (fric.fric_kind == fric_roughness)
        for (float& z0 : *field) z0 = fric_ks2z0(fric.fric_const ? z0 : std::max(z0, 1e-5f));
}

void copy_to_dummy_cells() {
    for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int neighbour = grid.cell2cell(k, i);
            if (neighbour < 1 || neighbour > grid.ncells) continue;
            for (cell_array<float>* field : {&fric.cfrict, &fric.cmann, &fric.zrough})
                (*field)(i) = (*field)(neighbour);
            break;
        }
    }
}

}  // namespace

void fric_init() {
    const int n = grid.ncells_total;
    for (cell_array<float>* field : {&fric.cmann, &fric.cfrict, &fric.uelwc, &fric.taubm, &fric.ustar})
        field->alloc(n);
    fric.zrough.alloc(n, 1e-5f);
    fric.bslopef.alloc(n, 1.0f);
    if (timing.solution_scheme == scheme_implicit) fric.cfricterm.alloc(n);

    if (trimmed(fric.fric_path).empty() && !fric.fric_const) {
        diag_print_warning("Invalid bottom friction specification",
                           "  Using a constant Manning's N equal to 0.025");
        fric.fric_const = true;
        fric.fric_value = 0.025f;
        fric.fric_kind = fric_manning;
    }
    fill_given_field();
    copy_to_dummy_cells();
    fric.wc_stress_coefs = wc_stress_coefs(fric.wc_model);
}

// ---- Evaluation

namespace {

constexpr float manning_depth = 10.0f;  // deeper water has the friction of this depth, m

void follow_from_given_measure(int i) {
    const float h = flow.h(i);
    float &cd = fric.cfrict(i), &n = fric.cmann(i), &z0 = fric.zrough(i);
    switch (fric.fric_kind) {
        case fric_drag:
            n = fric_cd2mann(cd, h, manning_depth);
            z0 = fric_cd2z0(cd, h);
            break;
        case fric_manning:
            cd = fric_mann2cd(n, h, manning_depth);
            z0 = fric_cd2z0(cd, h);
            break;
        case fric_roughness:
            cd = fric_z02cd(z0, h);
            n = fric_cd2mann(cd, h, manning_depth);
            break;
    }
}

// Linear friction: the stress per density is r h u, whatever the drag coefficient and the waves. The
// coefficient follows from it, so that cfrict uelwc is r h as soon as the water moves.
bed_stress linear_friction(int i, bed_stress stress) {
    const float h = flow.h(i), rh = fric.fric_value * h;
    fric.cfrict(i) = rh / std::max(stress.ueff, 1e-15f);
    fric.cmann(i) = fric_cd2mann(fric.cfrict(i), h, h);
    fric.zrough(i) = fric_cd2z0(fric.cfrict(i), h);
    stress.tau = flow.water_density * rh * stress.speed;
    return stress;
}

bed_stress mean_stress(float h, float cd, float z0, const wave_current& wc) {
    const float rho = flow.water_density, nu = flow.water_viscosity;
    const wc_coefs& coefs = fric.wc_stress_coefs;
    switch (fric.wc_model) {
        case wc_quad:
            return wc_stress_quad(rho, cd, fric.wave_fric_coef, wc);
        case wc_data2:
            return wc_stress_data2(rho, nu, cd, z0, wc);
        case wc_data13:
            return wc_stress_data13(coefs, rho, nu, cd, z0, wc);
        case wc_ht91:
            return wc_stress_ht91(coefs, rho, h, z0, wc);
        default:
            return wc_stress_param(coefs, rho, cd, z0, wc);
    }
}

}  // namespace

float fric_wc_mean_stress(float h, float cd, float z0, float u, float v, float us, float vs, float uw,
                          float uw_rep, float period, float direction) {
    const float orbital = fric.wc_model == wc_quad ? uw : uw_rep;
    return cd * mean_stress(h, cd, z0, {u, v, us, vs, orbital, period, direction}).ueff;
}

void fric_eval() {
    const bool waves = steer.steer_run_mode > run_flow;
    const bool linear = fric.fric_kind == fric_linear;
    const bool bed_slope = fric.bedslope_friction && morph_active;
    const float rho = flow.water_density;
    const wave_forcing_state& w = wave_forcing;
    const cell_array<float>& orbital = linear || fric.wc_model == wc_quad ? w.Worb : w.Worbrep;

#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        follow_from_given_measure(i);
        const float u = flow.u(i), v = flow.v(i), cd = fric.cfrict(i);
        bed_stress stress;
        if (waves) {
            const wave_current wc = {u, v, flow.us(i), flow.vs(i), orbital(i), w.Wper(i), w.Wang(i)};
            stress = linear ? wc_stress_quad(rho, cd, fric.wave_fric_coef, wc)
                            : mean_stress(flow.h(i), cd, fric.zrough(i), wc);
        } else {
            stress = fric_stress_current(rho, cd, u, v);
        }
        if (linear) stress = linear_friction(i, stress);
        flow.uv(i) = stress.speed;
        fric.uelwc(i) = stress.ueff;
        fric.taubm(i) = stress.tau;
        fric.ustar(i) = friction_velocity(stress.tau, rho);
        if (bed_slope)
            fric.bslopef(i) = std::sqrt(1.0f + grid.dzbx(i) * grid.dzbx(i) + grid.dzby(i) * grid.dzby(i));
    }
}

}  // namespace kor
