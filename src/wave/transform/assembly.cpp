// The transport terms of the wave action balance, and the two ends of a segment. Diffraction is a diffusion
// across the march and over the directions.
#include "wave/transform/assembly.h"

#include "base/angles.h"
#include "wave/transform/kinematics.h"
#include "wave/transform/march_state.h"
#include "wave/transform/sources.h"

namespace kor {
namespace {

// The four corners of a cell: the means on its faces and the differences across it.
struct cell_corners {
    float lower_left, lower_right, upper_left, upper_right;

    float left() const { return (lower_left + upper_left) / 2; }
    float right() const { return (lower_right + upper_right) / 2; }
    float below() const { return (lower_left + lower_right) / 2; }
    float above() const { return (upper_left + upper_right) / 2; }
    float along() const { return right() - left(); }
    float across() const { return above() - below(); }
};

// Near walls, long and low waves are refracted less.
float refraction_factor(const column_row& row, const column_segment& segment, float f) {
    if (wave.igrav <= no_infragravity) return 1;
    if (wave.igrav == infragravity_between_walls && segment.side_walls < 2) return 1;
    const float hs = row.upstream_hs;
    return std::tanh(5 * f * hs * hs) * std::tanh(std::sqrt(hs * g_wave) / (row.wind_speed + 0.01f));
}

class row_equations {
  public:
    row_equations(const column_geometry& column, const column_segment& segment, const frequency_terms& terms,
                  int j)
        : segment_(segment),
          terms_(terms),
          row_(column.rows(j)),
          j_(j),
          depth_(corners_of(column, j, &water_point::depth)),
          u_(corners_of(column, j, &water_point::u)),
          v_(corners_of(column, j, &water_point::v)) {}

    void assemble(const corner_pair& lower, const corner_pair& upper, float* act, column_system& system) {
        fan_kinematics edges;
        wave_dispersion_fan(march.edges, h_, row_.cell.u, row_.cell.v, terms_.omega, edges);
        find_turning_rates(edges);
        find_bin_waves(edges, lower, upper);
        source_rates(row_, j_, terms_, waves_, act, sources_);
        write_coefficients(lower, upper, act, system);
    }

  private:
    static cell_corners corners_of(const column_geometry& column, int j, float water_point::*value) {
        return {column.left(j).*value, column.right(j).*value, column.left(j + 1).*value,
                column.right(j + 1).*value};
    }

    // Refraction by currents and depth at the bins' edges, in bins a second.
    void find_turning_rates(const fan_kinematics& edges) {
        const float dx = march.march_len, dy = row_.dy, h = h_;
        const float dudx = u_.along() / dx, dvdx = v_.along() / dx, dhdx = depth_.along() / dx;
        const float dudy = u_.across() / dy, dvdy = v_.across() / dy, dhdy = depth_.across() / dy;
        const float per_bin = refraction_factor(row_, segment_, terms_.f) / wave.dtheta;
        const int lanes = whole_vectors(march.edges.lanes);
#pragma omp simd
        for (int m = 0; m < lanes; ++m) {
            const float s = march.edges.sin[m], c = march.edges.cos[m], k = edges.k[m];
            const float by_current = s * c * (dudx - dvdy) + s * s * dvdx - c * c * dudy;
            const float dc_dh =
                g_wave / 2 * k / (hyperbolic(smaller(k * h, 10.0f)).cosh_squared() * edges.sigma[m]);
            turning_[m] = (by_current + dc_dh * (s * dhdx - c * dhdy)) * per_bin;
        }
        if (narrow_fan_) turning_[0] = turning_[march.bins] = 0;
    }

    void find_bin_waves(const fan_kinematics& edges, const corner_pair& lower, const corner_pair& upper) {
        const float h = h_;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            waves_.c_mean[m] = (lower.left.c[m] + lower.right.c[m] + upper.left.c[m] + upper.right.c[m]) / 4;
            waves_.cg_mean[m] =
                (lower.left.cg[m] + lower.right.cg[m] + upper.left.cg[m] + upper.right.cg[m]) / 4;
            waves_.k[m] = (edges.k[m] + edges.k[m + 1]) / 2;
            waves_.kh[m] = waves_.k[m] * h;
            waves_.cg[m] = (edges.cg[m] + edges.cg[m + 1]) / 2;
            waves_.n[m] = (edges.cg[m] + edges.cg[m + 1]) / (edges.c[m] + edges.c[m + 1]);
        }
    }

    void write_coefficients(const corner_pair& lower, const corner_pair& upper, const float* act,
                            column_system& system) const {
        const int r = j_ - segment_.js;
        float *diagonal = system.diagonal[r], *below = system.below[r], *above = system.above[r];
        float *lower_bin = system.lower[r], *upper_bin = system.upper[r], *rhs = system.rhs[r];
        const float per_dx = 1 / march.march_len, per_dy = 1 / row_.dy;
        const float u_left = u_.left(), u_right = u_.right(), v_below = v_.below(), v_above = v_.above();
        const float lateral = 2 * terms_.diffraction / terms_.omega * per_dy * per_dy;
        const float directional = terms_.diffraction / squared(wave.dtheta);
        const bool interior = j_ != segment_.js && j_ != segment_.je;
        const float inertia = interior ? 0.5f * terms_.diffraction / terms_.omega : 0.0f;
        const float fed = row_.code >= cell_land_behind_below ? 0.0f : 1.0f;
#pragma omp simd
        for (int m = 0; m < lanes_; ++m) {
            const cell_corners c{lower.left.c[m], lower.right.c[m], upper.left.c[m], upper.right.c[m]};
            const cell_corners cg{lower.left.cg[m], lower.right.cg[m], upper.left.cg[m], upper.right.cg[m]};
            const float ccg_below = c.below() * cg.below(), ccg_above = c.above() * cg.above();
            const float ccg_y = (ccg_below + ccg_above) / 2;
            const float ccg_x = (c.left() * cg.left() + c.right() * cg.right()) / 2;
            const float smoothing = inertia * (ccg_x * per_dy * per_dy + ccg_y * per_dx * per_dx);
            const float spreading = directional * waves_.k[m] * waves_.cg[m];

            const float cos = march.centres.cos[m], sin = march.centres.sin[m];
            const float inflow = larger((cos * cg.left() + u_left) * per_dx, 0.0f);
            const float outflow = larger((cos * cg.right() + u_right) * per_dx, 0.0f);
            const float rise_below = (sin * cg.below() + v_below) * per_dy;
            const float rise_above = (sin * cg.above() + v_above) * per_dy;
            const float turn_lower = turning_[m], turn_upper = turning_[m + 1];

            const float leaving = outflow + larger(rise_above, 0.0f) + larger(-rise_below, 0.0f) +
                                  larger(turn_upper, 0.0f) + larger(-turn_lower, 0.0f);
            // A gain can exceed all that leaves. So the cell's own waves bring no more than half of what goes
            // ahead, and those of the upstream column bring the rest.
            const float own_sources = larger(sources_[m], -outflow / 2);
            diagonal[m] = leaving + lateral * ccg_y + 2 * spreading + smoothing + own_sources;
            below[m] = (ccg_y / 2 - ccg_below) * lateral - larger(rise_below, 0.0f);
            above[m] = (ccg_y / 2 - ccg_above) * lateral + smaller(rise_above, 0.0f);
            lower_bin[m] = -larger(turn_lower, 0.0f) - spreading;
            upper_bin[m] = smaller(turn_upper, 0.0f) - spreading;
            rhs[m] = fed * (inflow + smoothing + own_sources - sources_[m]) * act[m];
        }
        const int last = march.bins - 1;
        if (narrow_fan_) {
            diagonal[0] += lower_bin[0];
            diagonal[last] += upper_bin[last];
        }
        lower_bin[0] = upper_bin[last] = 0;
        if (row_.code == cell_side && !interior) balance_side_inflow(lower, upper, below, above);
    }

    // Through a side of the grid comes what leaves the row by its other face. Waves like the row's own, but
    // over deeper water, would bring more than that and grow from column to column.
    void balance_side_inflow(const corner_pair& lower, const corner_pair& upper, float* below,
                             float* above) const {
        for (int m = 0; m < lanes_; ++m) {
            const auto crossing = [&](const corner_pair& face, float v) {
                return (march.centres.sin[m] * (face.left.cg[m] + face.right.cg[m]) / 2 + v) / row_.dy;
            };
            const float through_lower = crossing(lower, v_.below()),
                        through_upper = crossing(upper, v_.above());
            if (j_ == segment_.js) below[m] += larger(through_lower, 0.0f) - larger(through_upper, 0.0f);
            if (j_ == segment_.je) above[m] += smaller(through_lower, 0.0f) - smaller(through_upper, 0.0f);
        }
    }

    const column_segment& segment_;
    const frequency_terms& terms_;
    const column_row& row_;
    const int j_, lanes_ = whole_vectors(march.bins);
    // Its ends lie amid the half plane: what turned or spread out of them would be lost.
    const bool narrow_fan_ = wave.dir_regrid == seven_directions_kept;
    const float h_ = std::max(row_.cell.depth, wave_dry_depth);
    const cell_corners depth_, u_, v_;
    bin_values turning_, sources_;
    bin_waves waves_;
};

KOR_WIDE_VECTORS
void assemble_rows(const column_geometry& column, const column_segment& segment, const frequency_terms& terms,
                   int first, int last, bin_table& act, column_system& system) {
    corner_pair corners[2];  // a row's upper corners are the next one's lower corners
    wave_kin_nodes(column, first, terms.omega, corners[first % 2]);
    for (int j = first; j <= last; ++j) {
        wave_kin_nodes(column, j + 1, terms.omega, corners[(j + 1) % 2]);
        row_equations(column, segment, terms, j)
            .assemble(corners[j % 2], corners[(j + 1) % 2], act[j - segment.js], system);
    }
}

enum segment_end { first_row = +1, last_row = -1 };  // the sign of the directions that lead inwards

// What comes in through an end of the segment: at a side of the grid the row's own action, at a wall the
// reflected part of the mirrored bin, and otherwise nothing.
void close_end(const column_row& row, segment_end end, column_system& system) {
    const int r = end == first_row ? 0 : system.rows - 1;
    float* outer = end == first_row ? system.below[r] : system.above[r];
    column_system::mirror_bins& mirror = end == first_row ? system.first_mirror : system.last_mirror;
    const bool wall = end == first_row ? row.code == cell_land_below || row.code == cell_land_behind_below
                                       : row.code == cell_land_above || row.code == cell_land_behind_above;
    const int all_bins = wave.dir_regrid == directions_merged ? wave.nd_calc : wave.nd_in;
    const int mirror_sum = all_bins + 1 - 2 * wave.dir_first + mirror_shift(row.refl_angle);

    for (int m = 0; m < march.bins; ++m) {
        const float coupling = std::exchange(outer[m], 0.0f);
        mirror[m] = column_system::no_mirror;
        if (row.code == cell_side) system.diagonal[r][m] += coupling;

        const int image = mirror_sum - m;
        const float off_the_wall =
            float(end) * (wave.dir_angle(wave.dir_first + m) - row.refl_angle * radians_per_degree);
        if (!wall || off_the_wall < 0 || image < 0 || image >= march.bins) continue;
        const float reflected = coupling * squared(row.refl_coef);
        if (image == m) {
            system.diagonal[r][m] += reflected;
        } else if (std::abs(image - m) == 1) {
            (image < m ? system.lower : system.upper)[r][m] += reflected;
        } else {
            outer[m] = reflected;
            mirror[m] = image;
        }
    }
}

}  // namespace

frequency_terms::frequency_terms(int i, int frequency, int march_start)
    : k(frequency), f(wave.freq_calc(k)), omega(wave_two_pi * f) {
    const float df = wave.dfreq_calc(k), dtheta = wave.dtheta;
    const bool uniform = i <= march_start || wave.col_varies2(i) == 0;
    diffraction = 1e-4f * (uniform ? std::min(wave.akap, 1.0f) : wave.akap);

    const float coarseness = std::min(300 / march.width(i), 1.0f);
    wind_growth = 2e-5f * omega * omega / (g_wave * dtheta * 0.03f) * std::sqrt(coarseness);
    whitecapping = 0.01f * std::pow(omega, 3.5f) / (g_wave * dtheta * df) * std::pow(coarseness, 0.6f);
    fetch_factor = std::tanh(50 * float(i) / march.width(1));
    const float below_wind_sea =
        std::min(std::pow(std::min(3 * wave.wind_omega, 1.25f) / omega, 4.0f), 10.0f);
    wind_sea_scale = std::pow(omega, 5.0f) * std::exp(0.74f * below_wind_sea) / dtheta / 0.03f;
    const float merged = float(wave.nd_in + 1) / float(wave.nd_calc + 1);
    bin_count_factor = wave.dir_regrid == directions_merged ? std::pow(merged, 1.4f) : 1.0f;

    directional_transfer = 2 * std::pow(omega, 8.0f) / (squared(wave_two_pi * dtheta) * cubed(df) * g_wave);
    frequency_transfer = 0.5f * std::pow(omega, 5.0f) / (squared(wave_two_pi * df * df) * g_wave);
}

void wave_dissipation(const column_geometry& column, const column_segment& segment,
                      const frequency_terms& terms, int first, int last, bin_table& act,
                      column_system& system) {
    assemble_rows(column, segment, terms, first, last, act, system);
    if (first == segment.js) close_end(column.rows(first), first_row, system);
    if (last == segment.je) close_end(column.rows(last), last_row, system);
}

}  // namespace kor
