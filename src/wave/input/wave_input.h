// The readers of the wave model's set-up: simulation file, options, depth, water levels and structures. They
// fill the wave record.
#pragma once

#include <optional>
#include <string>

#include "base/text_stream.h"

namespace kor {

// ---- Simulation file

std::string wave_sim_path();  // as the program start or the steering cards gave it
std::string wave_sim_name();  // the same for a run alone: "none", after a message, when there is no such file
void wave_sim_read(const std::string& name);

// ---- Options

void wave_read_options(text_stream& in);  // with "std.dat", the lists of cells, the checks and the threads
void wave_check_point_cells();            // once the grid is known
void wave_echo_options();

// ---- Depth and water level

void wave_read_depth(text_stream& in);  // size, depths and cell widths; water level and current 0

// The water-level file of a run alone: one field for each spectrum.
class water_level_file {
  public:
    void open();        // takes the first field into level_base, when there is such a file
    void next_field();  // after the last one the level stays as it is

  private:
    void read_level(bool first);

    std::optional<text_stream> in_;
};

void wave_build_depth();  // depth_in and the structure lists from depth_base and level_base

// ---- Structures

text_stream wave_open_structures();          // empty when there are none
void wave_read_structures(text_stream& in);  // after wave_build_depth; with the report
void wave_place_structures();                // shapes depth_in and makes the four lists

}  // namespace kor
