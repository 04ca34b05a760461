// Files that the wave model looks for in the working folder, whatever the simulation file names.
#pragma once

namespace kor::local_files {

inline constexpr const char* options = "std.dat";
inline constexpr const char* structures = "struct.dat";
inline constexpr const char* wind = "wind.dat";
inline constexpr const char* nested_spectra = "nest.dat";
inline constexpr const char* blocked_cells = "block.dat";
inline constexpr const char* lattice = "simgrid.dat";
inline constexpr const char* all[] = {options, structures, wind, nested_spectra, blocked_cells, lattice};

}  // namespace kor::local_files
