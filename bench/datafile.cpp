// Time steps of a large dataset through the data-file library, beside the same transfer in plain HDF5 calls
// with the same chunks. Both take turns step by step, so that other work on the machine meets them alike.

#include <hdf5.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <numeric>
#include <vector>

#include "datafile/zelb.h"

using namespace kor;

namespace {

constexpr int steps = 100, n = 1000000, rounds = 5;

void check(long long status) {
    if (status >= 0) return;
    std::puts("a transfer failed");
    std::exit(1);
}

// A dataset whose first dimension counts time steps, one chunk for each or for ten entries of a series.
struct plain_dataset {
    hid_t id;
    std::vector<hsize_t> size;

    plain_dataset(hid_t file, const char* name, hid_t type, std::vector<hsize_t> step, hsize_t chunk_steps)
        : size(std::move(step)) {
        std::vector<hsize_t> maximum = size, chunk = size;
        maximum[0] = H5S_UNLIMITED;
        chunk[0] = chunk_steps;
        const int rank = static_cast<int>(size.size());
        const hid_t list = H5Pcreate(H5P_DATASET_CREATE);
        const hid_t space = H5Screate_simple(rank, size.data(), maximum.data());
        H5Pset_chunk(list, rank, chunk.data());
        id = H5Dcreate2(file, name, type, space, H5P_DEFAULT, list, H5P_DEFAULT);
        H5Sclose(space);
        H5Pclose(list);
    }
    ~plain_dataset() { H5Dclose(id); }

    template <class T>
    void transfer(int step, bool write, hid_t type, T* values) {
        std::vector<hsize_t> start(size.size(), 0), count = size;
        start[0] = step - 1;
        count[0] = 1;
        const hid_t space = H5Dget_space(id);
        const hid_t memory = H5Screate_simple(static_cast<int>(count.size()), count.data(), nullptr);
        H5Sselect_hyperslab(space, H5S_SELECT_SET, start.data(), nullptr, count.data(), nullptr);
        check(write ? H5Dwrite(id, type, memory, space, H5P_DEFAULT, values)
                    : H5Dread(id, type, memory, space, H5P_DEFAULT, values));
        H5Sclose(memory);
        H5Sclose(space);
    }
    template <class T>
    void append(int step, hid_t type, T* values) {
        size[0] = step;
        H5Dset_extent(id, size.data());
        transfer(step, true, type, values);
    }
};

// Times of every step on both sides; the median leaves out the steps that something else disturbed.
class comparison {
  public:
    template <class Library, class Plain>
    void take_turns(Library&& library, Plain&& plain) {
        for (int t = 1; t <= steps; ++t) {
            const bool library_first = t % 2 == 0;
            if (library_first) library_times_.push_back(seconds(library, t));
            plain_times_.push_back(seconds(plain, t));
            if (!library_first) library_times_.push_back(seconds(library, t));
        }
    }
    void print(const char* what) {
        const double library = median(library_times_), plain = median(plain_times_);
        std::printf("%-5s  library %.3f ms  plain %.3f ms  ratio %.2f  of the totals %.2f\n", what,
                    1e3 * library, 1e3 * plain, library / plain, total(library_times_) / total(plain_times_));
    }

  private:
    template <class Work>
    static double seconds(Work&& work, int step) {
        const auto start = std::chrono::steady_clock::now();
        work(step);
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    static double total(const std::vector<double>& times) { return std::reduce(times.begin(), times.end()); }
    static double median(std::vector<double>& times) {
        std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
        return times[times.size() / 2];
    }
    std::vector<double> library_times_, plain_times_;
};

}  // namespace

int main() {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "kor_bench_datafile";
    std::filesystem::create_directories(folder);
    const std::string library_name = folder / "library.h5", plain_name = folder / "plain.h5";
    std::vector<float> values(n);
    for (int i = 0; i < n; ++i) values[i] = static_cast<float>(i % 1013) * 0.01f;

    comparison writing, reading;
    zl_id status = 0;
    for (int round = 0; round < rounds; ++round) {
        zl_file file;
        zl_group dataset;
        zelb_create_file(library_name, true, file, status);
        zelb_create_scalar_dataset(file, "Depth", "m", "Hours", -1, dataset, status);
        const hid_t plain_file = H5Fcreate(plain_name.c_str(), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT);
        auto plain = std::make_unique<plain_dataset>(plain_file, "Values", H5T_NATIVE_FLOAT,
                                                     std::vector<hsize_t>{1, n}, 1);
        auto series = [&](const char* name, hid_t type) {
            return std::make_unique<plain_dataset>(plain_file, name, type, std::vector<hsize_t>{1}, 10);
        };
        auto times = series("Times", H5T_NATIVE_DOUBLE), minima = series("Mins", H5T_NATIVE_FLOAT),
             maxima = series("Maxs", H5T_NATIVE_FLOAT);
        writing.take_turns(
            [&](int t) {
                zelb_write_scalar_timestep(dataset, t, n, values, status);
                check(status);
            },
            [&](int t) {
                double time = t;
                plain->append(t, H5T_NATIVE_FLOAT, values.data());
                times->append(t, H5T_NATIVE_DOUBLE, &time);
                minima->append(t, H5T_NATIVE_FLOAT, &values[0]);
                maxima->append(t, H5T_NATIVE_FLOAT, &values[1]);
            });
        reading.take_turns(
            [&](int t) {
                zelb_read_scalar_values_timestep(dataset, t, n, values, status);
                check(status);
            },
            [&](int t) { plain->transfer(t, false, H5T_NATIVE_FLOAT, values.data()); });
        for (auto* dataset : {&plain, &times, &minima, &maxima}) dataset->reset();
        H5Fclose(plain_file);
    }
    std::printf("%d steps of %d values, %d times; median of a step\n", steps, n, rounds);
    writing.print("write");
    reading.print("read");
    std::filesystem::remove_all(folder);
}
