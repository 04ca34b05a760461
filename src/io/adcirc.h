// Solutions of a parent simulation in ADCIRC's text files: one snapshot after another, with a value for every
// node of the parent's mesh.
#pragma once

#include <span>

#include "base/text_stream.h"

namespace kor {

// Each reads the snapshot that begins on the next line: its time in seconds and the values of as many nodes
// as there is room for. What cannot be read stops the run.
void adcirc_read_fort63(text_stream& in, float& time, std::span<float> wl);
void adcirc_read_fort64(text_stream& in, float& time, std::span<float> un, std::span<float> vn);

}  // namespace kor
