#pragma once

#include <cstdint>

#include "datafile/handle.h"

// Only for the sources of this folder. HDF5 cannot close a file in order that it failed to extend, and all
// that the file held may be lost; so nothing is begun for which the disk, the user's quota or the limit on
// the size of files has no room.

namespace kor {

// Bytes for HDF5's own records. What is made of several items (a group with its attributes, a time step) asks
// for more than an item does, so that it is refused at its start and not half-way.
enum class bookkeeping : std::uint64_t { one_item = 16384, several_items = 65536 };

// Sets room aside for so many more bytes in the file of a group or dataset; false, with a message in the
// error list, when there is none.
bool reserve_room(zl_id object, std::uint64_t bytes, bookkeeping extra);

}  // namespace kor
