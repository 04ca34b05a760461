// The formulas that turn a wind into a stress on the water: 0.0012 Cd(|W|) |W| W, over the water's density.
// Speeds are in m/s, 10 m above the water.
#pragma once

namespace kor {

float wind_drag_cd(float speed);
// The stress per unit of wind velocity, m/s.
float wind_stress_coef(float wind_x, float wind_y);
// wind.windstrx and wind.windstry of the active cells from their wind.
void cell_wind_stress();

// Multiplies a speed measured at the height z, m, to give that at the reference height.
float wind_height_adjust(float z, float zref = 10.0f, float power = 1.0f / 7.0f);

// The roughness length of a logarithmic profile with the drag of this wind, over the profile's height.
// No run calls it.
float wind_z0_factor(float u, float v);

// A drag law that also depends on a length q, and a line between two points that is level beyond them.
// No run calls these.
float wind_drag_cd_alt(float speed, float q);
float interp_clamped(float x, float x1, float x2, float y1, float y2);

}  // namespace kor
