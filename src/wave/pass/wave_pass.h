// The stages that make the wave record ready for the transformation of one pass, in their order.
#pragma once

#include <vector>

#include "wave/input/spectrum_file.h"

namespace kor {

// The spectrum of the pass from its records: none (a second pass without a sea of its own), one, or one for
// each nest point. Sets the bins, and the variation along the boundary. Nested spectra are turned into this
// grid's frame; so must be a wind that came with them.
void wave_take_spectrum(const std::vector<spectrum_record>& records);
float wave_turn_of_parent();  // the frame in which nested spectra came against this grid's, degrees

// What is known of one of several input points.
struct boundary_point {
    double x = 0.0, y = 0.0;  // m
    float height = 0.0f;      // m
    float energy = 0.0f;      // plain sum of its spectrum
    float direction = 0.0f;   // radians
};
// Energy factor and direction shift of every offshore row, and href; mean_direction is that of all points.
void wave_boundary_variation(std::vector<boundary_point> points, float mean_direction);

void wave_check_height(bool nested);  // principal_dir and hs_in; for nested spectra href
bool wave_is_calm();                  // of a first or only pass; reports the height
void wave_set_calm_results();
int wave_choose_corner();           // turns wind and spectrum with it
void wave_orient_grid(int corner);  // fresh fields and tot_depth on the computational grid
void wave_limit_height();  // by the deepest water of the column where the waves begin; warns if there is none
void wave_clean_depths();

// From here on friction, mud, current and wind are in place.
void wave_warn_of_opposing_wind();  // once in a run
void wave_place_mounds();           // and finds the first column with a structure
void wave_flag_varying_columns();
void wave_corner_depths();
void wave_classify_cells();  // with the cells of "block.dat"
int wave_march_start();
void wave_list_reflections();
void wave_corner_currents();
// By two rules a current v that runs mainly across the march also opposes the waves with its strength. They
// know nothing of the waves that a wind makes, and so fade as it rises. Changes u, the current along the
// march.
void wave_oppose_march(float& u, float v);

// Fewer frequencies, a wind sea, energies for densities, the periods. from_file: the pass has read a
// spectrum.
void wave_prepare_spectrum(bool from_file);

// After the march: that of a wind sea begins on the land of the first column too, which has no waves.
void wave_restore_first_column();

}  // namespace kor
