// The whole state as text for Tecplot: a zone of scattered points, the cell centres, with a block of values
// for each variable.
#pragma once

#include "base/text_output.h"

namespace kor {

void tecplot_write_snapshot();                     // replaces the snapshot file by the present state
void tecplot_write_history(text_output& history);  // adds a zone with the present time to the open file

}  // namespace kor
