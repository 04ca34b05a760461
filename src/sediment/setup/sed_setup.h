// The stages of the sediment's initialisation, and what they share.
#pragma once

#include <string>

#include "base/array.h"
#include "grid/grid.h"

namespace kor {

inline constexpr float mm_per_m = 1000.0f;  // cards and datasets give diameters in mm

// ---- Stages

void grain_sizes_init();  // the classes and their properties, d50 and d90; for a sorted bed through
                          // bed_layers_init
void bed_layers_init();   // fractions and thicknesses of all layers, once the classes are known
void hardbottom_read();
void sed_bnd_read();  // the series of the sediment boundaries
void const_waves_init();

// ---- Layers

// The layer's kind of composition, inferred from what it is given where no card has chosen one.
int settle_composition_kind(int layer);
// Makes its list of fractions sum to 1, or stops the run.
void normalise_layer_fractions(int layer);
[[noreturn]] void unknown_composition_mode(int layer);

// The limits of n classes, m, that cover log-normal distributions about all these medians.
array1<float> sed_grain_range(int n, const cell_array<float>& d50, float sigma);
// Geometric standard deviations from two percentiles
float sigma_from_d16_d84(float d16, float d84);
float sigma_from_d35_d90(float d35, float d90);

// sed.pbk(:, :, layer) from the layer's percentile datasets, or from the datasets of class fractions.
void percentile_dataset_read(int layer);
void bed_fractions_dataset(int layer);

// ---- Datasets

// A dataset on all cells. The run stops with the card's name when a value at an active cell is not a number,
// null or negative; zero too where it must be positive.
enum class value_range { positive, not_negative };
cell_array<float> read_bed_dataset(const std::string& card, const std::string& file, const std::string& path,
                                   value_range range);
// The diameters, m, of a percentile of a layer.
cell_array<float> read_percentile(int layer, int percentile);

}  // namespace kor
