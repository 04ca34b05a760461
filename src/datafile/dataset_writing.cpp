// Dataset groups: creation, and time steps appended to them with their extremes and activity flags. A step
// that does not fit the group is refused before anything of it is stored.

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <limits>
#include <optional>

#include "datafile/datasets.h"
#include "datafile/disk_room.h"
#include "datafile/files.h"
#include "datafile/object_primitives.h"
#include "datafile/timestep_engine.h"

namespace kor {
namespace {

constexpr hsize_t series_chunk = 10, widest_extendable_chunk = 50;

// ---- Extremes

template <class T>
struct value_range {
    T minimum = std::numeric_limits<T>::infinity(), maximum = -std::numeric_limits<T>::infinity();
};

template <class T>
constexpr T no_null = std::numeric_limits<T>::quiet_NaN();  // equals no value

// Extremes of value_at(0) to value_at(n - 1) but for those left out. Several run side by side, so that the
// loop is vector code; a NaN is never an extreme.
template <class T, class ValueAt>
value_range<T> range_of(std::size_t n, T left_out, ValueAt&& value_at) {
    constexpr std::size_t lanes = 64 / sizeof(T);
    constexpr T none_yet_low = value_range<T>().minimum, none_yet_high = value_range<T>().maximum;
    std::array<T, lanes> low, high;
    low.fill(none_yet_low);
    high.fill(none_yet_high);
    const auto take = [&](std::size_t lane, T v) {
        const T for_low = v == left_out ? none_yet_low : v, for_high = v == left_out ? none_yet_high : v;
        low[lane] = for_low < low[lane] ? for_low : low[lane];
        high[lane] = for_high > high[lane] ? for_high : high[lane];
    };
    std::size_t i = 0;
    for (; i + lanes <= n; i += lanes) {
        for (std::size_t lane = 0; lane < lanes; ++lane) take(lane, value_at(i + lane));
    }
    for (; i < n; ++i) take(0, value_at(i));
    return {*std::min_element(low.begin(), low.end()), *std::max_element(high.begin(), high.end())};
}

template <class T>
std::optional<T> null_value(zl_id dataset) {
    const quiet_errors quiet;
    zl_group properties;
    T value;
    if (zlOpenPropertyGroup(dataset, properties.out()) < 0 ||
        zlpReadDset1D(properties, "nullvalue", 1, H5T_FLOAT, native_type<T>(), &value) < 0) {
        return {};
    }
    return value;
}

template <class T>
value_range<T> zlpScalarMinMax(zl_id dataset, int n, const T* values) {
    const std::optional<T> null = null_value<T>(dataset);
    const value_range<T> range =
        range_of(n, null.value_or(no_null<T>), [=](std::size_t i) { return values[i]; });
    if (range.minimum <= range.maximum) return range;
    const T none = null.value_or(no_null<T>);
    return {none, none};
}

// Null components count as 0.
template <class T>
double squared_magnitude(int c, const T* point, T left_out) {
    double sum = 0.0;
    for (int k = 0; k < c; ++k) {
        const double v = point[k] == left_out ? T(0) : point[k];
        sum += v * v;
    }
    return sum;
}

// Magnitudes of n points of c components.
template <class T>
value_range<T> magnitude_range(zl_id dataset, int n, int c, const T* values) {
    const T left_out = null_value<T>(dataset).value_or(no_null<T>);
    // The usual two components as a constant give a faster loop.
    const auto planar = [=](std::size_t i) { return squared_magnitude(2, values + 2 * i, left_out); };
    const auto any = [=](std::size_t i) { return squared_magnitude(c, values + c * i, left_out); };
    const value_range<double> squares =
        c == 2 ? range_of(n, no_null<double>, planar) : range_of(n, no_null<double>, any);
    return {T(std::sqrt(squares.minimum)), T(std::sqrt(squares.maximum))};
}

// ---- One time step. A row is {n} for a scalar and {n, c} for a vector.

template <class T>
zl_id stored_type() {
    return std::is_same_v<T, float> ? native_type<float>() : zlGetDoubleType();
}

extents one_step_of(const extents& row) {
    extents step{1};
    step.insert(step.end(), row.begin(), row.end());
    return step;
}

bool holds_nothing(const extents& row) {
    return std::any_of(row.begin(), row.end(), [](hsize_t n) { return n < 1 || n > hsize_t(INT_MAX); });
}

template <class T>
zl_id create_values(zl_id dataset, const extents& row, int compression, open_dataset& created) {
    const extents size = one_step_of(row);
    extents maximum = size, chunk = size;
    maximum[0] = H5S_UNLIMITED;
    float fill_value = 0;
    T stored_fill = 0;
    const bool extendable =
        row.size() == 1 && zlpReadFloatAttribute(dataset, "DatasetExtendFillValue", 1, &fill_value) >= 0;
    if (extendable) {
        maximum[1] = H5S_UNLIMITED;
        chunk[1] = std::min(chunk[1], widest_extendable_chunk);
        stored_fill = fill_value;
    }
    zlpDsetCreation record = creation_of(size, maximum, chunk, compression);
    if (extendable) zlpSetDsetCreationFill(record, native_type<T>(), &stored_fill);
    h5_dataset values;
    const zl_id status = zlpCreateDset(dataset, "Values", record, stored_type<T>(), values.out());
    const int data_type = std::is_same_v<T, float> ? 0 : 1;
    zlpWriteIntAttribute(dataset, "Data Type", 1, &data_type);
    return status < 0 ? status : created.open(dataset, "Values");
}

// Opens a dataset that may be absent, and tells whether it can take one more step.
bool open_if_there(open_dataset& opened, zl_id dataset, const char* name, const extents& step, zl_id type,
                   hsize_t most_steps) {
    const quiet_errors quiet;
    return open_for_append(opened, dataset, name, step, type, {.most_steps = most_steps}) >= 0 ||
           opened.id < 0;
}

// Entry of a series with one value for each step ("Times", "Mins", "Maxs"), which the first step creates.
template <class T>
zl_id store_in_series(zl_id dataset, const char* name, const open_dataset& series, hsize_t position, T value,
                      int compression) {
    if (series.id >= 0) return store_block(series, {{position}, {1}}, native_type<T>(), &value, true);
    const zlpDsetCreation record = creation_of({1}, {H5S_UNLIMITED}, {series_chunk}, compression);
    return create_and_write(dataset, name, record, stored_type<T>(), native_type<T>(), &value, true);
}

// The narrow chunks of an extendable dataset need an index that may be as large as they are.
bool reserve_step(zl_id dataset, const extents& row, std::size_t value_size) {
    const int with_index = zlpAttributeExists(dataset, "DatasetExtendFillValue") ? 2 : 1;
    return reserve_room(dataset, with_index * elements_in(row) * value_size, bookkeeping::several_items);
}

// Steps that count before the one to be added: none, too, where another program has set "NumTimes" to 0.
hsize_t steps_kept(zl_id dataset) {
    int count = -1;
    zltReadNumTimes(dataset, count);
    return count < 0 ? H5S_UNLIMITED : hsize_t(count);
}

// Adds a time step, with its values or with room for them. A step that does not fit is refused before
// anything of it is stored, and its time, by which steps are counted, comes last: what failed half-way does
// not count.
template <class T>
zl_id add_timestep(zl_id dataset, double time, const extents& row, const T* values, value_range<T> range,
                   zl_id& timestep) {
    if (holds_nothing(row)) return zl_no_values;
    int compression = -1;
    zl_id status = zlpReadIntAttribute(dataset, "DatasetCompression", 1, &compression);
    if (status < 0) return status;

    const extents step = one_step_of(row);
    open_dataset stored, times, minima, maxima;
    const hsize_t held = steps_kept(dataset);
    if (!open_if_there(stored, dataset, "Values", step, native_type<T>(), held) ||
        !open_if_there(times, dataset, "Times", {1}, native_type<double>(), held) ||
        !open_if_there(minima, dataset, "Mins", {1}, native_type<T>(), held) ||
        !open_if_there(maxima, dataset, "Maxs", {1}, native_type<T>(), held)) {
        return zl_wrong_object;
    }
    if (minima.id.is_open() != maxima.id.is_open()) return zl_inconsistent_sizes;
    if (!reserve_step(dataset, row, sizeof(T))) return zl_failed;

    dataset_block block{extents(step.size(), 0), step};
    const hsize_t position = block.start[0] = times.id.is_open() ? times.size[0] : 0;
    if (!stored.id.is_open()) status = create_values<T>(dataset, row, compression, stored);
    if (status >= 0) status = store_block(stored, block, native_type<T>(), values);
    if (status >= 0) status = store_in_series(dataset, "Mins", minima, position, range.minimum, compression);
    if (status >= 0) status = store_in_series(dataset, "Maxs", maxima, position, range.maximum, compression);
    if (status >= 0) status = store_in_series(dataset, "Times", times, position, time, compression);
    if (status < 0) return status;
    zltIncrementNumTimes(dataset);
    timestep = static_cast<zl_id>(position) + 1;
    return status;
}

// Block of the values that begins at the first indices given, all from 1.
template <class T>
zl_id write_timestep_portion(zl_id dataset, const char* name, zl_id timestep, const extents& first,
                             const extents& row, const T* values) {
    if (std::ranges::any_of(row, [](hsize_t n) { return n > hsize_t(INT_MAX); }))
        return zl_wrong_object;  // negative
    dataset_block block{one_step_of(first), one_step_of(row)};
    block.start[0] = timestep;
    for (hsize_t& start : block.start) {
        if (start-- < 1) return zl_wrong_object;
    }
    return write_block(dataset, name, block, native_type<T>(), values);
}

template <class T>
zl_id write_timestep(zl_id dataset, double time, const extents& row, const T* values, value_range<T> range) {
    zl_id timestep = 0;
    return add_timestep(dataset, time, row, values, range, timestep);
}

extents row_of(int n) { return {hsize_t(n)}; }
extents row_of(int n, int c) { return {hsize_t(n), hsize_t(c)}; }

// ---- Creation

// A path names the groups up to its first empty component, here as in the creation that follows.
void remove_group(zl_id parent, const std::string& path) {
    const std::string named = path.substr(0, path.rfind('/', 0) == 0 ? 0 : path.find("//"));
    if (open_group_quietly(parent, named).is_open()) H5Ldelete(parent, named.c_str(), H5P_DEFAULT);
}

zl_id create_dataset(zl_id parent, const std::string& path, const char* grouptype, const std::string& units,
                     const std::string& time_units, int compression, zl_id& dataset) {
    dataset = -1;
    remove_group(parent, path);
    h5_group group(zlpCreateGroupPath(parent, path, grouptype));
    if (group < 0) return group;
    zl_id status = zlpWriteStringAttribute(group, "TimeUnits", time_units);
    if (status >= 0) status = zlpWriteStringAttribute(group, "DatasetUnits", units);
    if (status >= 0) status = zlpWriteIntAttribute(group, "DatasetCompression", 1, &compression);
    return status < 0 ? status : dataset = group.release();
}

template <class T>
zl_id zlpWriteScalarTimestep(zl_id dataset, double time, int n, const T* values) {
    if (n < 1) return zl_no_values;
    return write_timestep(dataset, time, row_of(n), values, zlpScalarMinMax(dataset, n, values));
}

template <class T>
zl_id zlpWriteVectorTimestep(zl_id dataset, double time, int n, int c, const T* values) {
    if (n < 1 || c < 1) return zl_no_values;
    return write_timestep(dataset, time, row_of(n, c), values, magnitude_range(dataset, n, c, values));
}

}  // namespace

zl_id zlCreateScalarDataset(zl_id parent, const std::string& path, const std::string& units,
                            const std::string& time_units, int compression, zl_id& dataset) {
    return create_dataset(parent, path, "DATASET SCALAR", units, time_units, compression, dataset);
}
zl_id zlCreateVectorDataset(zl_id parent, const std::string& path, const std::string& units,
                            const std::string& time_units, int compression, zl_id& dataset) {
    return create_dataset(parent, path, "DATASET VECTOR", units, time_units, compression, dataset);
}

zl_id zlCreateScalarDatasetExtendable(zl_id parent, const std::string& path, const std::string& units,
                                      const std::string& time_units, float fill_value, int compression,
                                      zl_id& dataset) {
    if (zlCreateScalarDataset(parent, path, units, time_units, compression, dataset) < 0) return zl_failed;
    if (zlpWriteFloatAttribute(dataset, "DatasetExtendFillValue", 1, &fill_value) >= 0) return 1;
    zlpAddErrorMessage("Error: couldn't add the fill value to this stupid data set");
    return zl_failed;
}

zl_id zlExtendScalarDataset(zl_id dataset, int n) {
    const auto fail = [](const char* message) {
        zlpAddErrorMessage(message);
        return zl_failed;
    };
    const h5_dataset values(H5Dopen2(dataset, "Values", H5P_DEFAULT));
    if (values < 0) return fail("Error: couldn't extend this stupid data set");
    const h5_space space(H5Dget_space(values));
    if (H5Sis_simple(space) <= 0) return fail("Error-Dataset Values are not simple");
    extents size, maximum;
    if (zlpGetSimpleDataspaceInfo(space, size, maximum) != 2) {
        return fail("Error-Can't get dataset info or rank is wrong");
    }
    size[1] = std::max(size[1], hsize_t(std::max(n, 0)));
    const zl_id status = H5Dset_extent(values, size.data());
    if (status < 0) zlpAddErrorMessage("Error-Can't extend the space of the Data Set");
    return status;
}

// ---- Whole time steps

zl_id zlWriteScalarTimestep(zl_id dataset, double time, int n, const float* values) {
    return zlpWriteScalarTimestep(dataset, time, n, values);
}
zl_id zlWriteScalarTimestepDouble(zl_id dataset, double time, int n, const double* values) {
    return zlpWriteScalarTimestep(dataset, time, n, values);
}
zl_id zlWriteScalarTimestepMinMax(zl_id dataset, double time, int n, const float* values, float minimum,
                                  float maximum) {
    return write_timestep<float>(dataset, time, row_of(n), values, {minimum, maximum});
}
zl_id zlWriteScalarTimestepDoubleMinMax(zl_id dataset, double time, int n, const double* values,
                                        double minimum, double maximum) {
    return write_timestep<double>(dataset, time, row_of(n), values, {minimum, maximum});
}
zl_id zlWriteVectorTimestep(zl_id dataset, double time, int n, int c, const float* values) {
    return zlpWriteVectorTimestep(dataset, time, n, c, values);
}
zl_id zlWriteVectorTimestepDouble(zl_id dataset, double time, int n, int c, const double* values) {
    return zlpWriteVectorTimestep(dataset, time, n, c, values);
}
zl_id zlWriteVectorTimestepMinMax(zl_id dataset, double time, int n, int c, const float* values,
                                  float minimum, float maximum) {
    return write_timestep<float>(dataset, time, row_of(n, c), values, {minimum, maximum});
}
zl_id zlWriteVectorTimestepFloatMinMax(zl_id dataset, double time, int n, int c, const float* values,
                                       double minimum, double maximum) {
    return zlWriteVectorTimestepMinMax(dataset, time, n, c, values, float(minimum), float(maximum));
}
zl_id zlWriteVectorTimestepDoubleMinMax(zl_id dataset, double time, int n, int c, const double* values,
                                        double minimum, double maximum) {
    return write_timestep<double>(dataset, time, row_of(n, c), values, {minimum, maximum});
}

// ---- Time steps in portions

zl_id zlInitializeScalarTimestep(zl_id dataset, double time, int n, float minimum, float maximum,
                                 zl_id& timestep) {
    return add_timestep<float>(dataset, time, row_of(n), nullptr, {minimum, maximum}, timestep);
}
zl_id zlInitializeVectorTimestep(zl_id dataset, double time, int n, int c, float minimum, float maximum,
                                 zl_id& timestep) {
    return add_timestep<float>(dataset, time, row_of(n, c), nullptr, {minimum, maximum}, timestep);
}
zl_id zlWriteScalarTimestepPortion(zl_id dataset, int timestep, int n, int first, const float* values) {
    return write_timestep_portion(dataset, "Values", timestep, row_of(first), row_of(n), values);
}
zl_id zlWriteVectorTimestepPortion(zl_id dataset, int timestep, int n, int c, int first, int first_component,
                                   const float* values) {
    return write_timestep_portion(dataset, "Values", timestep, row_of(first, first_component), row_of(n, c),
                                  values);
}

zl_id zlSetDatasetTimestepMinMax(zl_id dataset, int timestep, float minimum, float maximum) {
    const zl_id status = write_timestep_portion(dataset, "Mins", timestep, {}, {}, &minimum);
    return status < 0 ? status : write_timestep_portion(dataset, "Maxs", timestep, {}, {}, &maximum);
}

zl_id zlWriteScalarValuesAtIndices(zl_id dataset, int timestep, int count, const int* indices,
                                   const float* values) {
    if (!zlpGroupIsOfType(dataset, "DATASET SCALAR")) return zl_wrong_object;
    extents points;
    for (int i = 0; i < count; ++i)
        points.insert(points.end(), {hsize_t(timestep) - 1, hsize_t(indices[i]) - 1});
    zl_id status = zltDsetFloatElements(dataset, true, "Values", 2, points, const_cast<float*>(values));
    int n = 0;
    if (status >= 0) status = zlGetDatasetNumValues(dataset, n);
    if (status < 0) return status;
    std::vector<float> step(n);
    status = zlReadScalarValuesTimestep(dataset, timestep, n, step.data());
    if (status < 0) return status;
    const value_range<float> range = zlpScalarMinMax(dataset, n, step.data());
    if (dataset_exists(dataset, "Mins") && dataset_exists(dataset, "Maxs")) {
        return zlSetDatasetTimestepMinMax(dataset, timestep, range.minimum, range.maximum);
    }
    return 1;
}

// ---- Activity flags

zl_id zlInitializeActivityTimestep(zl_id dataset, int n, zl_id& timestep) {
    if (n < 1) return zl_no_values;
    int compression = -1;
    if (const zl_id status = zlpReadIntAttribute(dataset, "DatasetCompression", 1, &compression);
        status < 0) {
        return status;
    }
    const hsize_t width = n;
    if (!dataset_exists(dataset, "Active")) {
        h5_dataset active;
        timestep = 1;
        return zlpCreateDset(dataset, "Active",
                             creation_of({1, width}, {H5S_UNLIMITED, width}, {1, width}, compression),
                             native_type<unsigned char>(), active.out());
    }
    zl_id status = zltExtendDset2DRows(dataset, "Active", 1, width, native_type<unsigned char>());
    extents size, maximum;
    if (status >= 0) status = zltGetSimpleDataspaceInfoFromName(dataset, "Active", false, size, maximum);
    if (status >= 0) timestep = static_cast<zl_id>(size[0]);
    return status;
}

zl_id zlWriteActivityTimestepPortion(zl_id dataset, int timestep, int n, int first,
                                     const unsigned char* active) {
    return write_timestep_portion(dataset, "Active", timestep, row_of(first), row_of(n), active);
}

zl_id zlWriteActivityTimestep(zl_id dataset, int n, const unsigned char* active) {
    zl_id timestep = 0;
    const zl_id status = zlInitializeActivityTimestep(dataset, n, timestep);
    return status < 0 ? status
                      : zlWriteActivityTimestepPortion(dataset, static_cast<int>(timestep), n, 1, active);
}

zl_id zlSetDatasetNumTimes(zl_id dataset, int count) {
    int current = 0;
    if (count < 1) return zl_failed;
    if (zlGetDatasetNumTimes(dataset, current) < 0 || current < 0) {
        open_dataset values;
        if (const zl_id status = values.open(dataset, "Values"); status < 0) return status;
        current = values.rank() > 0 ? static_cast<int>(values.size[0]) : 0;
    }
    return count > current ? zl_failed : zlpWriteIntAttribute(dataset, "NumTimes", 1, &count);
}

zl_id cut_dataset(zl_id dataset, int count) {
    if (const zl_id status = zlSetDatasetNumTimes(dataset, count); status < 0) return status;
    for (const char* name : {"Times", "Values", "Mins", "Maxs", "Active"}) {
        if (!dataset_exists(dataset, name)) continue;
        open_dataset steps;
        if (steps.open(dataset, name, hsize_t(count)) < 0 || H5Dset_extent(steps.id, steps.size.data()) < 0)
            return zl_failed;
    }
    return 1;
}

}  // namespace kor
