#pragma once

#include <string>
#include <vector>

#include "datafile/library.h"

// Dataset groups: one quantity over a fixed set of points, step by step in time. A scalar has one value at
// each point, a vector c components, which lie next to each other. Steps, value indices and components count
// from 1.

namespace kor {

// ---- Creation. A group already at the path is removed with its data; the status is the new group.

zl_id zlCreateScalarDataset(zl_id parent, const std::string& path, const std::string& units,
                            const std::string& time_units, int compression, zl_id& dataset);
zl_id zlCreateVectorDataset(zl_id parent, const std::string& path, const std::string& units,
                            const std::string& time_units, int compression, zl_id& dataset);
// More values per step may be added later; they start as the fill value.
zl_id zlCreateScalarDatasetExtendable(zl_id parent, const std::string& path, const std::string& units,
                                      const std::string& time_units, float fill_value, int compression,
                                      zl_id& dataset);
zl_id zlExtendScalarDataset(zl_id dataset, int n);

// ---- Whole time steps: the time, n values (of c components) and their extremes. Values equal to the group's
// property "nullvalue" take no part in the extremes; those of a vector are magnitudes.

zl_id zlWriteScalarTimestep(zl_id dataset, double time, int n, const float* values);
zl_id zlWriteScalarTimestepDouble(zl_id dataset, double time, int n, const double* values);
zl_id zlWriteScalarTimestepMinMax(zl_id dataset, double time, int n, const float* values, float minimum,
                                  float maximum);
zl_id zlWriteScalarTimestepDoubleMinMax(zl_id dataset, double time, int n, const double* values,
                                        double minimum, double maximum);
zl_id zlWriteVectorTimestep(zl_id dataset, double time, int n, int c, const float* values);
zl_id zlWriteVectorTimestepDouble(zl_id dataset, double time, int n, int c, const double* values);
zl_id zlWriteVectorTimestepMinMax(zl_id dataset, double time, int n, int c, const float* values,
                                  float minimum, float maximum);
zl_id zlWriteVectorTimestepFloatMinMax(zl_id dataset, double time, int n, int c, const float* values,
                                       double minimum, double maximum);
zl_id zlWriteVectorTimestepDoubleMinMax(zl_id dataset, double time, int n, int c, const double* values,
                                        double minimum, double maximum);

// ---- Time steps in portions: the step is made first, then filled

zl_id zlInitializeScalarTimestep(zl_id dataset, double time, int n, float minimum, float maximum,
                                 zl_id& timestep);
zl_id zlWriteScalarTimestepPortion(zl_id dataset, int timestep, int n, int first, const float* values);
zl_id zlInitializeVectorTimestep(zl_id dataset, double time, int n, int c, float minimum, float maximum,
                                 zl_id& timestep);
zl_id zlWriteVectorTimestepPortion(zl_id dataset, int timestep, int n, int c, int first, int first_component,
                                   const float* values);
zl_id zlSetDatasetTimestepMinMax(zl_id dataset, int timestep, float minimum, float maximum);
zl_id zlWriteScalarValuesAtIndices(zl_id dataset, int timestep, int count, const int* indices,
                                   const float* values);

// ---- Activity flags, written after the values of their step

zl_id zlWriteActivityTimestep(zl_id dataset, int n, const unsigned char* active);
zl_id zlInitializeActivityTimestep(zl_id dataset, int n, zl_id& timestep);
zl_id zlWriteActivityTimestepPortion(zl_id dataset, int timestep, int n, int first,
                                     const unsigned char* active);

// Goes back to the first count steps (at least one): the next step overwrites what lies behind them.
zl_id zlSetDatasetNumTimes(zl_id dataset, int count);
// The same, but what lies behind them is gone at once, also for programs that read the plain arrays.
zl_id cut_dataset(zl_id dataset, int count);

// ---- Questions

zl_id zlGetGroupPathsSizeForScalarDatasets(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForScalarDatasets(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlGetGroupPathsSizeForVectorDatasets(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForVectorDatasets(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlGetGroupPathsSizeForStations(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForStations(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlOpenScalarDatasetsGroup(zl_id parent);  // the child group "DATASET SCALAR"
zl_id zlOpenVectorDatasetsGroup(zl_id parent);  // the child group "DATASET VECTOR"

zl_id zlGetDatasetNumTimes(zl_id dataset, int& count);
zl_id zlGetDatasetNumValues(zl_id dataset, int& count);
bool zlIsSparseDataset(zl_id dataset);
zl_id zlGetDatasetNumActive(zl_id dataset, int& count);  // 0: no activity flags
zl_id zlGetDatasetVecNumComponents(zl_id dataset, int& count);
zl_id zlGetDatasetTimeUnits(zl_id dataset, std::string& units);
zl_id zlGetDatasetUnits(zl_id dataset, std::string& units);

// ---- Reading. A sparse dataset stores only some positions of a step; the others keep what the caller's
// array held.

// The count must be the number of time steps.
zl_id zlReadDatasetTimes(zl_id dataset, int count, double* times);
zl_id zlReadDatasetTime(zl_id dataset, int timestep, double& time);  // one of them, however many there are
zl_id zlReadDatasetMins(zl_id dataset, int count, float* minima);
zl_id zlReadDatasetMaxs(zl_id dataset, int count, float* maxima);
zl_id zlReadDatasetMinsDouble(zl_id dataset, int count, double* minima);
zl_id zlReadDatasetMaxsDouble(zl_id dataset, int count, double* maxima);

zl_id zlReadActiveValuesTimestep(zl_id dataset, int timestep, int n, unsigned char* active);
zl_id zlReadActiveValuesAtIndex(zl_id dataset, int index, int first_step, int steps, unsigned char* active);

zl_id zlReadScalarValuesTimestep(zl_id dataset, int timestep, int n, float* values);
zl_id zlReadScalarValuesTimestepDouble(zl_id dataset, int timestep, int n, double* values);
zl_id zlReadScalarValuesTimestepInt(zl_id dataset, int timestep, int n, int* values);
zl_id zlReadScalarValuesTimestepFloatPortion(zl_id dataset, int timestep, int first, int n, float* values);
zl_id zlReadScalarValuesTimestepDoublePortion(zl_id dataset, int timestep, int first, int n, double* values);
zl_id zlReadVectorValuesTimestep(zl_id dataset, int timestep, int n, int c, float* values);
zl_id zlReadVectorValuesTimestepDouble(zl_id dataset, int timestep, int n, int c, double* values);
zl_id zlReadVectorValuesTimestepFloatPortion(zl_id dataset, int timestep, int first, int n, int c,
                                             float* values);
zl_id zlReadVectorValuesTimestepDoublePortion(zl_id dataset, int timestep, int first, int n, int c,
                                              double* values);
// n values of c components (1 in a scalar). Whole numbers may stand in place of the reals: users write both.
zl_id zlReadNumbersTimestep(zl_id dataset, int timestep, int n, int c, float* values);

// One point over several steps, or several points, step by step.
zl_id zlReadScalarValuesAtIndex(zl_id dataset, int index, int first_step, int steps, float* values);
zl_id zlReadScalarDoubleValuesAtIndex(zl_id dataset, int index, int first_step, int steps, double* values);
zl_id zlReadScalarIntValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int* values);
zl_id zlReadVectorValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int c, float* values);
zl_id zlReadVectorDoubleValuesAtIndex(zl_id dataset, int index, int first_step, int steps, int c,
                                      double* values);
zl_id zlReadScalarValuesAtIndices(zl_id dataset, int count, const int* indices, int first_step, int steps,
                                  float* values);
zl_id zlReadVectorValuesAtIndices(zl_id dataset, int count, const int* indices, int first_step, int steps,
                                  int c, float* values);

// ---- Second names of the operations on floats

inline constexpr auto& zlWriteScalarTimestepFloat = zlWriteScalarTimestep;
inline constexpr auto& zlWriteScalarTimestepFloatMinMax = zlWriteScalarTimestepMinMax;
inline constexpr auto& zlWriteVectorTimestepFloat = zlWriteVectorTimestep;
inline constexpr auto& zlReadDatasetMinsFloat = zlReadDatasetMins;
inline constexpr auto& zlReadDatasetMaxsFloat = zlReadDatasetMaxs;
inline constexpr auto& zlReadScalarValuesTimestepFloat = zlReadScalarValuesTimestep;
inline constexpr auto& zlReadScalarFloatValuesAtIndex = zlReadScalarValuesAtIndex;
inline constexpr auto& zlReadScalarValuesAtIndicesFloat = zlReadScalarValuesAtIndices;
inline constexpr auto& zlReadVectorValuesTimestepFloat = zlReadVectorValuesTimestep;
inline constexpr auto& zlReadVectorFloatValuesAtIndex = zlReadVectorValuesAtIndex;
inline constexpr auto& zlReadVectorValuesAtIndicesFloat = zlReadVectorValuesAtIndices;

// ---- The models' calls

inline constexpr model_call<zlCreateScalarDataset> zelb_create_scalar_dataset{};
inline constexpr model_call<zlCreateVectorDataset> zelb_create_vector_dataset{};
inline constexpr model_call<zlCreateScalarDatasetExtendable> zelb_create_scalar_dataset_extendable{};
inline constexpr model_call<zlExtendScalarDataset> zelb_extend_scalar_dataset{};
inline constexpr model_call<zlWriteScalarTimestep> zelb_write_scalar_timestep{};
inline constexpr model_call<zlWriteScalarTimestepMinMax> zelb_write_scalar_timestep_min_max{};
inline constexpr model_call<zlWriteVectorTimestep> zelb_write_vector_timestep{};
inline constexpr model_call<zlWriteVectorTimestepMinMax> zelb_write_vector_timestep_min_max{};
inline constexpr model_call<zlInitializeScalarTimestep> zelb_initialize_scalar_timestep{};
inline constexpr model_call<zlWriteScalarTimestepPortion> zelb_write_scalar_timestep_portion{};
inline constexpr model_call<zlInitializeVectorTimestep> zelb_initialize_vector_timestep{};
inline constexpr model_call<zlWriteVectorTimestepPortion> zelb_write_vector_timestep_portion{};
inline constexpr model_call<zlSetDatasetTimestepMinMax> zelb_set_dataset_timestep_min_max{};
inline constexpr model_call<zlWriteScalarValuesAtIndices> zelb_write_scalar_values_at_indices{};
inline constexpr model_call<zlWriteActivityTimestep> zelb_write_activity_timestep{};
inline constexpr model_call<zlInitializeActivityTimestep> zelb_initialize_activity_timestep{};
inline constexpr model_call<zlWriteActivityTimestepPortion> zelb_write_activity_timestep_portion{};
inline constexpr model_call<zlSetDatasetNumTimes> zelb_set_dataset_num_times{};

inline constexpr model_call<zlGetGroupPathsSizeForScalarDatasets>
    zelb_get_group_paths_size_for_scalar_datasets{};
inline constexpr model_call<zlGetGroupPathsForScalarDatasets> zelb_get_group_paths_for_scalar_datasets{};
inline constexpr model_call<zlGetGroupPathsSizeForVectorDatasets>
    zelb_get_group_paths_size_for_vector_datasets{};
inline constexpr model_call<zlGetGroupPathsForVectorDatasets> zelb_get_group_paths_for_vector_datasets{};
inline constexpr model_call<zlOpenScalarDatasetsGroup> zelb_open_scalar_datasets_group{};
inline constexpr model_call<zlOpenVectorDatasetsGroup> zelb_open_vector_datasets_group{};
inline constexpr model_call<zlGetDatasetNumTimes> zelb_get_dataset_num_times{};
inline constexpr model_call<zlGetDatasetNumValues> zelb_get_dataset_num_values{};
inline constexpr model_call<zlGetDatasetNumActive> zelb_get_dataset_num_active{};
inline constexpr model_call<zlGetDatasetVecNumComponents> zelb_get_dataset_vec_num_components{};
inline constexpr model_call<zlGetDatasetTimeUnits> zelb_get_dataset_time_units{};
inline constexpr model_call<zlReadDatasetTimes> zelb_read_dataset_times{};
inline constexpr model_call<zlReadDatasetTime> zelb_read_dataset_time{};
inline constexpr model_call<zlReadDatasetMins> zelb_read_dataset_mins{};
inline constexpr model_call<zlReadDatasetMaxs> zelb_read_dataset_maxs{};
inline constexpr model_call<zlReadScalarValuesTimestep> zelb_read_scalar_values_timestep{};
inline constexpr model_call<zlReadScalarValuesAtIndex> zelb_read_scalar_values_at_index{};
inline constexpr model_call<zlReadScalarValuesAtIndices> zelb_read_scalar_values_at_indices{};
inline constexpr model_call<zlReadVectorValuesTimestep> zelb_read_vector_values_timestep{};
inline constexpr model_call<zlReadNumbersTimestep> zelb_read_numbers_timestep{};
inline constexpr model_call<zlReadVectorValuesAtIndex> zelb_read_vector_values_at_index{};

// All times of a dataset; empty when they cannot be read.
std::vector<double> dataset_times(zl_id dataset);

// The models hold flags as whole numbers, 1 or 0.
void zelb_read_active_values_timestep(zl_id dataset, int timestep, int n, model_array<int> active,
                                      zl_id& status);
void zelb_read_active_values_at_index(zl_id dataset, int index, int first_step, int steps,
                                      model_array<int> active, zl_id& status);

}  // namespace kor
