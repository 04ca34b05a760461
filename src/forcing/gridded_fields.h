// What the summary wants to know of the gridded files that windpresfield_init has opened.
#pragma once

#include "forcing/met_files.h"

namespace kor {

ow_layout wind_file_layout();
ow_layout pres_file_layout();

}  // namespace kor
