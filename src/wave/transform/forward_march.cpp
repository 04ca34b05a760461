// The march from the offshore column to the coast. In deep, open water one solve spans several columns, and
// those in between are interpolated.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"
#include "wave/transform/transform.h"

namespace kor {
namespace {

void index_cell(cells_by_column& columns, wave_cell cell, int entry) {
    if (cell.i >= 1 && cell.i <= wave.ni_c && cell.j >= 1 && cell.j <= wave.nj_c)
        columns(cell.i).push_back({cell.j, entry});
}

void index_lists() {
    const wave_orientation turn = wave.orientation();
    const auto index = [](cells_by_column& columns, const auto& list, const auto& cell_of) {
        columns.alloc(wave.ni_c);
        for (int entry = 0; entry < int(list.size()); ++entry)
            index_cell(columns, cell_of(list[entry]), entry);
    };
    const auto structure = [&](const wave_structure& listed) { return turn.to_comp(listed.cell); };
    const auto reflection = [](const wave_reflection& listed) { return listed.cell; };
    index(march.barriers, wave.barrier_cells, structure);
    index(march.runups, wave.runup_cells, structure);
    index(march.mounds, wave.mound_cells, structure);
    index(march.fwd_reflections, wave.fwd_refl_cells, reflection);
    index(march.bwd_reflections, wave.bwd_refl_cells, reflection);

    std::vector<wave_cell> points = wave.kout_cells;
    points.insert(points.end(), wave.nest_cells.begin(), wave.nest_cells.end());
    index(march.points, points, [&](wave_cell cell) { return turn.to_comp(cell); });
}

void fill_cells(array2<float>& field, float value) {
    for (int j = 1; j <= wave.nj_c; ++j) std::fill_n(&field(1, j), wave.ni_c, value);
}

void clear_results() {
    const float shortest_period = 1 / wave.freq_calc(wave.nf_calc);
    for (array2<float>* field : {&wave.wv_height_calc, &wave.wv_dir, &wave.wv_setup}) field->fill(0);
    fill_cells(wave.wv_period, shortest_period);
    wave.spec_save.fill(0);
    if (wave.wave_pass != second_pass) {
        wave.wv_height2.fill(0);
        wave.wv_dir2.fill(0);
        fill_cells(wave.wv_period2, shortest_period);
    }
    const bool keep_flux = wave.wave_pass == second_pass && march.flux_x.extent(1) == wave.ni_c &&
                           march.flux_x.extent(2) == wave.nj_c;
    if (wave.ibk == breaking_dissipation && !keep_flux)
        for (array2<float>* flux : {&march.flux_x, &march.flux_y}) flux->alloc(wave.ni_c, wave.nj_c);
    if (wave.bwd_refl_on)
        march.back_refl_src.alloc(march.bins, int(wave.bwd_refl_cells.size()), wave.nf_calc);
}

// False when the column is all dry.
bool finish_column(int c) {
    transmit_through_barriers(c);
    const bool any_water = wave_column_fields(c);
    if (wave.computes_stresses()) wave_rad_stress(c);
    if (wave.computes_setup()) wave_setup_column(c);
    raise_water_on_mounds(c);
    if (wave.ibk == breaking_dissipation) wave_energy_flux(c);
    return any_water;
}

// Takes the spectrum from one solved column to the next in equal increments.
class long_step {
  public:
    void leave_column() {
        spec_ = march.spec;
        energy_ = march.e_col;
    }

    // Puts back the column that was left, and keeps the increments.
    void divide(int step) {
        for_each_value([step](float& current, float& kept) {
            const float increment = (current - kept) / float(step);
            current = std::exchange(kept, increment);
        });
    }

    void advance() {
        for_each_value([](float& current, float increment) { current += increment; });
    }

  private:
    template <class Action>
    void for_each_value(const Action& action) {
        for_march_rows(1, wave.nj_c, [&](int j) {
            action(march.e_col(j), energy_(j));
            for (int k = 1; k <= wave.nf_calc; ++k) {
                float *current = march.spec(j, k), *kept = spec_(j, k);
                for (int m = 0; m < march.lanes; ++m) action(current[m], kept[m]);
            }
        });
    }

    column_bins spec_;
    array1<float> energy_;
};

bool has_obstacle(int i) {
    for (int j = 2; j < wave.nj_c; ++j)
        if (wave.wet_mask(i, j) != cell_blocked &&
            (wave.tot_depth(i, j) < wave_dry_depth || wave.brk_flag(i, j) == 1))
            return true;
    return false;
}

// The side rows count only where there are no others.
template <class Test>
bool holds_in_all_rows(const Test& test) {
    const int side = wave.nj_c > 2 ? 1 : 0;
    for (int j = 1 + side; j <= wave.nj_c - side; ++j)
        if (!test(j)) return false;
    return true;
}

bool is_deep(int i, float least_depth) {
    return holds_in_all_rows(
        [=](int j) { return wave.wet_mask(i, j) != cell_blocked && wave.tot_depth(i, j) >= least_depth; });
}

// Whether a step from column `start` may span column i: it has the same current, and none that comes near
// blocking the waves, whose heights would be up to 0.6 m off.
bool has_current_of(int start, int i) {
    const float strong = 0.4f * blocking_speed();
    return holds_in_all_rows([=](int j) {
        const face_current before(start, j), here(i, j);
        return std::hypot(here.u - before.u, here.v - before.v) <= same_current &&
               here.against(march.row_wave_dir(j)) <= strong;
    });
}

constexpr float longest_step = 250.0f;  // m

// How many of the columns after column i, up to `most`, are so deep, have its current and lie before the
// first structure; at least one, which is then solved by itself.
int deep_columns_ahead(int i, float least_depth, int most) {
    const int last = std::min({wave.ni_c, wave.struc_col_min - 1, i + most});
    const auto belongs = [=](int c) { return is_deep(c, least_depth) && has_current_of(i, c); };
    int count = 0;
    for (float length = 0; length <= longest_step && i + count < last && belongs(i + count + 1); ++count)
        length += wave.dx_c(i + count);
    return std::max(count, 1);
}

// The columns that a step from column i may span in open water; wind needs shorter steps to raise its sea.
int open_water_step(int i) {
    constexpr float deep = 25.0f, deep_for_two = 20.0f, deep_for_three = 30.0f;  // m
    if (march.wind_speed < wave_light_air) return deep_columns_ahead(i, deep, wave.ni_c);
    if (march.wind_speed < 10) return deep_columns_ahead(i, deep, 10);
    const float least_depth = wave.col_depth_min(i);
    if (least_depth < deep_for_two || i < 20) return 1;
    return least_depth < deep_for_three ? deep_columns_ahead(i, deep_for_two, 2)
                                        : deep_columns_ahead(i, deep, 3);
}

// Sets the length of a step from column i, and returns the columns that fit into it: at least one.
int fit_step(int i, int wanted) {
    march.march_len = wave.dx_c(i);
    int step = 1;
    for (; step < wanted && march.march_len + wave.dx_c(i + step) <= longest_step; ++step)
        march.march_len += wave.dx_c(i + step);
    return step;
}

void forward_march(int march_start) {
    long_step interpolation;
    bool obstacle_seen = false;  // from then on every column is solved
    for (int i = 1, step = 1;; i += step) {
        wave_column(i, march_start);
        correct_column(i, step);
        if (step > 1) interpolation.divide(step);
        bool any_water = true;
        for (int c = i - step + 1; c <= i; ++c) {
            if (step > 1) interpolation.advance();
            any_water = finish_column(c);
        }
        if (i >= wave.ni_c || (!any_water && !march.under_wind && i >= wave.ni_c / 2)) return;

        obstacle_seen = obstacle_seen || has_obstacle(i);
        step = march.step = fit_step(i, obstacle_seen ? 1 : open_water_step(i));
        if (step > 1) interpolation.leave_column();
    }
}

}  // namespace

void wave_transform(int march_start) {
    const bool reflects = wave.bwd_refl_on && !wave.bwd_refl_cells.empty();
    const array2<int> forward_codes = reflects ? wave.wet_mask : array2<int>();
    index_lists();
    clear_results();
    forward_march(march_start);
    if (reflects) backward_march(forward_codes, march_start);
}

}  // namespace kor
