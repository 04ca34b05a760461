#pragma once

// Everything that the models call of the data-file library: zelb_* calls, each with its status as the last
// argument, and the handles zl_file and zl_group that close themselves.

#include "datafile/calendar.h"
#include "datafile/coordinates.h"
#include "datafile/dataset_reference.h"
#include "datafile/datasets.h"
#include "datafile/files.h"
#include "datafile/library.h"
#include "datafile/properties.h"
