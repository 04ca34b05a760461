// Fills the wave record for a march without input files.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kor {

using cell_values = std::function<float(int i, int j)>;

inline cell_values everywhere(float value) {
    return [value](int, int) { return value; };
}

struct wave_basin {
    int ni = 20, nj = 9;
    float cell = 10.0f;                     // m
    cell_values depth = everywhere(10.0f);  // 0 or less: land
    cell_values u = everywhere(0.0f), v = everywhere(0.0f);
    float hs = 1.0f;
    float degrees = 0.0f;
    int spreading = 0;  // power of the cosine; 0 puts all energy into one of the 35 directions
    std::vector<float> frequencies = {0.1f};
    int peak = 1;  // the other frequencies get half the energy for each bin that they are away from it
};

// A fresh record with this grid and spectrum; no wind, diffraction, friction or reflection. Tests then set
// the options, lists and fields that they need.
void lay_wave_basin(const wave_basin& basin);
void set_basin_wind(float speed, float degrees);

// What the driver derives from depths and currents, and wave_spec_init.
void start_basin_march();
// That and the march; returns what it wrote to the console.
std::string march_basin();

// What the action writes to the console, which stays silent.
std::string console_of(const std::function<void()>& action);

}  // namespace kor
