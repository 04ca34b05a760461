// The arrays that all subsystems share: one contiguous block, indices from 1 (or from a stated first value),
// the first index fastest, as in data files and neighbour lists. Reading an element costs what a raw pointer
// costs; builds without NDEBUG check every index.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

namespace kor {

// Stops the process: an index outside an array is an error of the program, not of its input.
[[noreturn]] void array_index_error(std::ptrdiff_t index, std::ptrdiff_t first, std::ptrdiff_t last);

template <class T, int Rank>
class array {
    static_assert(Rank >= 1 && Rank <= 3);

  public:
    array() = default;
    array(const array& other) { *this = other; }
    array(array&& other) noexcept { swap(other); }
    array& operator=(const array& other) {
        if (this != &other) {
            alloc_bounds(other.first_, other.extent_);
            std::copy(other.begin(), other.end(), begin());
        }
        return *this;
    }
    array& operator=(array&& other) noexcept {
        array emptied;
        swap(emptied);
        swap(other);
        return *this;
    }

    explicit array(int n, T value = T{}) requires(Rank == 1) { alloc(n, value); }
    array(int n1, int n2, T value = T{}) requires(Rank == 2) { alloc(n1, n2, value); }
    array(int n1, int n2, int n3, T value = T{}) requires(Rank == 3) { alloc(n1, n2, n3, value); }

    // Makes the array afresh with every element set to value. An extent below 1 gives an empty array.
    void alloc(int n, T value = T{}) requires(Rank == 1) { make({1}, {n}, value); }
    void alloc(int n1, int n2, T value = T{}) requires(Rank == 2) { make({1, 1}, {n1, n2}, value); }
    void alloc(int n1, int n2, int n3, T value = T{}) requires(Rank == 3) {
        make({1, 1, 1}, {n1, n2, n3}, value);
    }
    // Indices first..last, for arrays that count from 0.
    void alloc_range(int first, int last, T value = T{}) requires(Rank == 1) {
        make({first}, {last - first + 1}, value);
    }
    void alloc_range(int first1, int last1, int first2, int last2, T value = T{}) requires(Rank == 2) {
        make({first1, first2}, {last1 - first1 + 1, last2 - first2 + 1}, value);
    }
    void alloc_range(int first1, int last1, int first2, int last2, int first3, int last3,
                     T value = T{}) requires(Rank == 3) {
        make({first1, first2, first3}, {last1 - first1 + 1, last2 - first2 + 1, last3 - first3 + 1}, value);
    }
    void release() { array().swap(*this); }

    T& operator()(std::ptrdiff_t i) requires(Rank == 1) { return origin_[check(0, i)]; }
    const T& operator()(std::ptrdiff_t i) const requires(Rank == 1) { return origin_[check(0, i)]; }
    T& operator()(std::ptrdiff_t i, std::ptrdiff_t j) requires(Rank == 2) {
        return origin_[check(0, i) + check(1, j) * stride_[0]];
    }
    const T& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const requires(Rank == 2) {
        return origin_[check(0, i) + check(1, j) * stride_[0]];
    }
    T& operator()(std::ptrdiff_t i, std::ptrdiff_t j, std::ptrdiff_t k) requires(Rank == 3) {
        return origin_[check(0, i) + check(1, j) * stride_[0] + check(2, k) * stride_[1]];
    }
    const T& operator()(std::ptrdiff_t i, std::ptrdiff_t j, std::ptrdiff_t k) const requires(Rank == 3) {
        return origin_[check(0, i) + check(1, j) * stride_[0] + check(2, k) * stride_[1]];
    }

    // All elements in storage order.
    T* data() { return data_.get(); }
    const T* data() const { return data_.get(); }
    T* begin() { return data(); }
    T* end() { return data() + size(); }
    const T* begin() const { return data(); }
    const T* end() const { return data() + size(); }
    operator std::span<T>() { return {data(), size()}; }
    operator std::span<const T>() const { return {data(), size()}; }

    std::size_t size() const {
        std::size_t n = 1;
        for (int extent : extent_) n *= extent > 0 ? std::size_t(extent) : 0;
        return n;
    }
    bool empty() const { return size() == 0; }
    int extent(int dimension = 1) const { return extent_[dimension - 1]; }
    int first(int dimension = 1) const { return first_[dimension - 1]; }
    int last(int dimension = 1) const { return first(dimension) + extent(dimension) - 1; }
    void fill(const T& value) { std::fill(begin(), end(), value); }

    void swap(array& other) noexcept {
        std::swap(data_, other.data_);
        std::swap(origin_, other.origin_);
        std::swap(stride_, other.stride_);
        std::swap(first_, other.first_);
        std::swap(extent_, other.extent_);
    }

  private:
    void make(const int (&first)[Rank], const int (&extent)[Rank], const T& value) {
        alloc_bounds(first, extent);
        fill(value);
    }

    void alloc_bounds(const int (&first)[Rank], const int (&extent)[Rank]) {
        for (int d = 0; d < Rank; ++d) {
            first_[d] = first[d];
            extent_[d] = std::max(extent[d], 0);
        }
        data_.reset(size() > 0 ? new T[size()] : nullptr);
        std::ptrdiff_t offset = first_[0], stride = 1;
        for (int d = 1; d < Rank; ++d) {
            stride *= extent_[d - 1];
            stride_[d - 1] = stride;
            offset += first_[d] * stride;
        }
        // The address that index 0 would have, so that an access needs no subtraction.
        origin_ = reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(data()) -
                                       std::uintptr_t(offset) * sizeof(T));
    }

    std::ptrdiff_t check([[maybe_unused]] int dimension, std::ptrdiff_t index) const {
#ifndef NDEBUG
        if (index < first_[dimension] || index >= first_[dimension] + extent_[dimension])
            array_index_error(index, first_[dimension],
                              std::ptrdiff_t(first_[dimension]) + extent_[dimension] - 1);
#endif
        return index;
    }

    std::unique_ptr<T[]> data_;
    T* origin_ = nullptr;
    std::ptrdiff_t stride_[Rank > 1 ? Rank - 1 : 1] = {};
    int first_[Rank] = {};
    int extent_[Rank] = {};
};

template <class T>
using array1 = array<T, 1>;
template <class T>
using array2 = array<T, 2>;
template <class T>
using array3 = array<T, 3>;

template <class T>
using cell_array = array<T, 1>;  // (i): one value per cell, dummy cells included
template <class T>
using face_array = array<T, 2>;  // (k, i): one value per face k of cell i

}  // namespace kor
