// Datasets as text: blocks of time steps with a value, or the two components of a vector, for each point. A
// run writes each field to a file of its own, the points to a scatter file, and the names of all to a super
// file.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

struct ascii_dataset {
    std::string name;
    int objtype = 0;          // code of the object type
    int nd = 0, nc = 0;       // points of a step, and cells
    int ncomp = 1;            // components: 1 or 2
    int ntimes = 0;           // time steps
    bool rt_given = false;    // the file has a reference time,
    float rt_julian = -1.0f;  // a Julian day
    int istat = 0;            // 1: the last step has a status flag for each value
    std::string timeunits = "seconds";
    array1<float> times;   // (step)
    array2<int> flags;     // (point, step) 1 active; only when istat is 1, and 1 in steps without flags
    array3<float> values;  // (point, component, step)
};

// ---- Reading. What cannot be read stops the run.

// All scalar and all vector datasets of a file, in file order.
void dset_ascii_read(const std::string& file, std::vector<ascii_dataset>& scalars,
                     std::vector<ascii_dataset>& vectors);
std::vector<ascii_dataset> dset_ascii_read_all(const std::string& file);  // No run calls it.
// One block of an open file, from the line after its opening card; added to the list.
void dset_ascii_read_scalar(text_stream& in, std::vector<ascii_dataset>& scalars);
void dset_ascii_read_vector(text_stream& in, std::vector<ascii_dataset>& vectors);
// No run calls it.
void dset_ascii_read_block(text_stream& in, int ncomp, std::vector<ascii_dataset>& datasets);

// ---- Writing. The prefix begins the names of all files of a run. They cover the active cells, and the dummy
// cells too in debug mode.

void note_super_files(const std::string& prefix);  // both of these, before they are made
void super_file_create(const std::string& prefix);
void scatter_file_write(const std::string& prefix, const std::string& label);
// Add a step at the present time to the file PREFIX_TAG.dat. A cold start begins it anew.
void dset_ascii_write_scalar(const std::string& prefix, const std::string& name, const std::string& tag,
                             const cell_array<float>& values);
void dset_ascii_write_vector(const std::string& prefix, const std::string& name, const std::string& tag,
                             const cell_array<float>& u, const cell_array<float>& v);

std::string dset_ascii_file(const std::string& prefix, const std::string& tag);  // into which these two write

}  // namespace kor
