// Reading cell fields from the datasets of data files onto the active cells.
#pragma once

#include <string>

#include "base/array.h"

namespace kor {

// The first time step of a scalar dataset; other cells keep their values. Stops the run when the file, the
// dataset or its values cannot be read; a negative result means that closing failed.
int dset_read_scalar(const std::string& file, const std::string& path, cell_array<float>& values);

}  // namespace kor
