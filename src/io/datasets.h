// Cell fields in data files. A dataset holds one field, step by step in time, with a value for every cell of
// the input grid or, on a mesh, for every node; these routines carry them to and from the cells of the model.
// Dummy cells that a dataset does not reach keep their values.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "datafile/handle.h"

namespace kor {

// ---- Reading. A file that cannot be opened stops the run. A dataset with more or fewer values than the grid
// has cells or nodes cannot be read, unless it is sparse.

// The first step. Stops the run when it cannot be read.
void dset_read_scalar(const std::string& file, const std::string& path, cell_array<float>& values);
// No run calls it.
void dset_read_vector(const std::string& file, const std::string& path, cell_array<float>& u,
                      cell_array<float>& v);

// The same for a quantity that every active cell needs and that is never negative: another value at one of
// them, such as the -999 or -9999 of a gap, stops the run.
void dset_read_complete_scalar(const std::string& file, const std::string& path, cell_array<float>& values);

// The others return one of these codes; with a negative one all their results are as they were.
enum dset_status { dset_ok = 0, dset_absent = -2, dset_unreadable = -3 };

// A step by its number, from 1, and its time in the dataset's own unit; -999 when that cannot be read. Stops
// the run when there is no such dataset.
dset_status dset_read_scalar_at(const std::string& file, const std::string& path, int step, float& time,
                                cell_array<float>& values);
dset_status dset_read_vector_at(const std::string& file, const std::string& path, int step, float& time,
                                cell_array<float>& u, cell_array<float>& v);

// The last step with its time, the number of steps and the dataset's reference time, a Julian day; times that
// cannot be read are -999. A scalar dataset that exists but cannot be read stops the run. When the file is
// the program's own copy, messages name the original.
dset_status dset_read_scalar_last(const std::string& file, const std::string& path, int& nsteps,
                                  cell_array<float>& values, double& reftime, double& time,
                                  const std::string& original = "");
// On a mesh: the last step of a scalar, where each node counts as much as a second dataset says; -999 where
// its nodes count nothing. Both must have been read before.
cell_array<float> dset_read_weighted_last(const std::string& file, const std::string& path,
                                          const std::string& weights);
dset_status dset_read_vector_last(const std::string& file, const std::string& path, int& nsteps,
                                  cell_array<float>& u, cell_array<float>& v, double& reftime, double& time,
                                  const std::string& original = "");

// A series stored as an array of a group; empty when there is none. What is no number stops the run.
array1<float> dset_read_real_property(const std::string& file, const std::string& path,
                                      const std::string& name);
// Stops the run: a boundary needs the dataset named by the label.
[[noreturn]] void bnd_dataset_not_found(const std::string& file, const std::string& path,
                                        const std::string& label);

// The unit in which an open dataset counts its times: the word of its attribute TimeUnits, empty without one,
// and the unit's length; 0 when the word is no unit of time.
struct dset_time_unit {
    std::string word;
    double seconds = 0.0;
};
dset_time_unit dset_read_time_unit(zl_id dataset);

// ---- Writing

// Adds a step to the dataset `group` + `name`; the group ends with "/" when the dataset lies in a group of
// its own. File and dataset are made when there are none yet. The time is in hours. The mode is
// one of written_cells; active cells that it leaves out are -999. False, after a warning, when the step was
// not written.
bool dset_write_scalar(const std::string& file, const std::string& group, const std::string& name,
                       const cell_array<float>& values, const std::string& units, double time, int mode);
bool dset_write_vector(const std::string& file, const std::string& group, const std::string& name,
                       const cell_array<float>& u, const cell_array<float>& v, const std::string& units,
                       double time, int mode);

// Adds an array to a group, which is made when there is none yet: dset_read_real_property reads it. False,
// after a warning, when it was not written.
bool dset_write_real_property(const std::string& file, const std::string& path, const std::string& name,
                              const std::vector<float>& values);

// Opens the dataset of an open file, or makes it with its attributes; the caller closes it. Kind 1 is a
// scalar, 2 a vector; nothing is done for any other.
void dset_create(zl_id file, const std::string& path, zl_id& dataset, int kind, const std::string& units,
                 zl_id& status);

}  // namespace kor
