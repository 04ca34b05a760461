// Stands in for the routines of the bed until they are built; the real ones take their place when linked.
#include "base/messages.h"
#include "sediment/bed/bed.h"
#include "sediment/setup/bed_fractions.h"

namespace kor {

namespace {
void refuse() { diag_print_error("This program has no sediment bed yet"); }
}  // namespace

using field = const cell_array<float>&;
[[gnu::weak]] void sed_total() { refuse(); }
[[gnu::weak]] void sedpercentile(int, cell_array<float>&) { refuse(); }
[[gnu::weak]] void bed_fractions_d50sigma(field, float, int) { refuse(); }
[[gnu::weak]] void bed_fractions_d35d90(field, field, field, int) { refuse(); }
[[gnu::weak]] void bed_fractions_copy(int, int) { refuse(); }
[[gnu::weak]] void bed_composition_settle() { refuse(); }

}  // namespace kor
