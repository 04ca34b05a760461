// What the march across the wave grid carries from column to column, and the few operations on a row's
// spectrum that all its stages share. Columns, rows and frequencies count from 1; the direction bins in use
// count from 0, so that bin m is bin dir_first + m of the wave record.
#pragma once

#include <cmath>
#include <vector>

#include "state/wave_state.h"
#include "wave/transform/dispersion.h"

namespace kor {

inline constexpr float wave_dry_depth = 0.01f;   // m: a shallower cell is dry
inline constexpr float wave_no_water = 0.001f;   // m: most rules see no water in a cell that is not deeper
inline constexpr float wave_no_energy = 1e-15f;  // m2
inline constexpr float wave_light_air = 0.1f;    // m/s: a weaker wind makes no waves
inline constexpr float wave_two_pi = 2 * wave_pi;

// A code of the backward march alone: a segment ends here and nothing comes in from beyond.
inline constexpr int cell_open_side = 3;

// A value for each bin, row and frequency of a column; the bins' padding is 0 in spectra.
class column_bins {
  public:
    void alloc(int bins, int rows, int frequencies) {
        values_.alloc_range(0, whole_vectors(bins) - 1, 1, rows, 1, frequencies);
    }
    float* operator()(int row, int k) { return &values_(0, row, k); }
    const float* operator()(int row, int k) const { return &values_(0, row, k); }
    void clear() { values_.fill(0.0f); }
    void copy_row(int from, int to);

  private:
    array3<float> values_;
};

// The entries of a list of cells, by column of the computational grid and in the order of the list.
struct listed_cell {
    int row;
    int entry;  // position in the list, from 0
};
using cells_by_column = array1<std::vector<listed_cell>>;

struct march_state {
    int threads = 1;
    int bins = 0, lanes = 0;       // direction bins in use, and with their padding
    direction_fan centres, edges;  // of the bins; bin m lies between the edges m and m + 1
    bin_values wind_weight{};      // wind_dir_weight of the bins

    column_bins spec;     // energy in each bin, m2: of the upstream column until the next one is solved
    column_bins kwave;    // wave numbers of the latest column in which the row was solved, 1/m
    array1<float> e_col;  // energy of each row, m2; the breaking cap lowers spec but not this
    float march_len = 0;  // length of the step to the column in hand, m
    int step = 1;         // the columns that it spans

    // By row, as the latest column of the forward march left them
    array1<float> row_hs;        // significant height of the last wet cell, m
    array1<float> row_wave_dir;  // mean direction, radians
    array1<float> row_wind_dir;  // radians
    array1<float> row_fpeak;     // Hz
    array1<float> row_hs_cap;   // the incident height as far as shallows let it pass; damps the wind input, m
    array1<float> unbroken_hs;  // a running mean over the columns where nothing broke, m
    array1<float> runup_top;    // the highest ground that the waves reach; 0 until they meet a shore, m
    array1<int> runup_foot;     // the last column before that shore
    array1<float> runup_ground;  // the height of ground from which they run up further, m

    // For the rules of whole columns: the spectrum's wind, or under a wind field the strongest in the latest
    // one
    float wind_speed = 0;
    bool under_wind = false;   // anywhere on the grid, so that the rules for breaking leave no seam at a lull
    bool struct_seen = false;  // a floating breakwater has been passed

    // The backward march numbers the columns from the shore, and has cell codes of its own in that order.
    bool in_back_pass = false;
    array2<int> mirrored_codes;
    column_bins back_refl_src;  // incident spectra; its rows are the entries of bwd_refl_cells, from 1

    cells_by_column barriers, runups, mounds, points, fwd_reflections, bwd_reflections;

    array2<float> flux_x, flux_y;  // energy flux per unit density with breaking_dissipation, m4/s3

    int physical(int column) const { return in_back_pass ? wave.ni_c + 1 - column : column; }
    int upstream_of(int column) const { return std::max(column - step, 1); }  // where the step began
    float width(int column) const { return wave.dx_c(physical(column)); }
};
inline march_state march;

// Currents that differ by less are the same to the march, m/s.
inline constexpr float same_current = 0.1f;
// Of a current that stops the waves of the incident peak in deep water, m/s
inline float blocking_speed() { return g_wave * wave.wave_tp / (8 * wave_pi); }
// At a cell's shoreward face, to which its waves belong
struct face_current {
    face_current(int c, int j)
        : u((wave.curr_u_face(c + 1, j) + wave.curr_u_face(c + 1, j + 1)) / 2),
          v((wave.curr_v_face(c + 1, j) + wave.curr_v_face(c + 1, j + 1)) / 2) {}
    float against(float theta) const { return -(u * std::cos(theta) + v * std::sin(theta)); }

    float u, v;  // m/s
};

inline float height_of(float energy) { return wave.hs_factor * std::sqrt(energy); }
inline float energy_of(float height) { return squared(height / wave.hs_factor); }

int direction_bin(float theta);        // the bin that holds a direction, or the nearest one in use
int mirror_shift(float wall_degrees);  // whole bins in twice the angle of a wall

void scale_spectrum(int row, float factor);  // leaves e_col alone
void scale_row_to(int row, float energy);    // spectrum and e_col
void copy_row(int from, int to);             // spectrum and e_col
// Radians; of the frequencies first to last, 0 without energy.
float mean_direction(int row, int first, int last);

// Calls body(j) for the rows first to last; no call may depend on another.
template <class Body>
void for_march_rows(int first, int last, const Body& body) {
    constexpr int fewest_shared_rows = 64;
    const bool shared = march.threads > 1 && last - first >= fewest_shared_rows;
#pragma omp parallel for schedule(static) num_threads(march.threads) if (shared)
    for (int j = first; j <= last; ++j) body(j);
}

}  // namespace kor
