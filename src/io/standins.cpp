// Stands in for the dataset readers until they are built: a dataset on a card stops the run.
// Whoever builds one of these routines removes it here.
#include "base/messages.h"
#include "io/datasets.h"

namespace kor {

int dset_read_scalar(const std::string& file, const std::string& path, cell_array<float>&) {
    diag_print_error("Datasets cannot be read yet", "  File: " + file, "  Path: " + path);
}

}  // namespace kor
