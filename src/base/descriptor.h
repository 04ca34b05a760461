#pragma once

#include <unistd.h>

#include <utility>

namespace kor {

// A file that the system has opened; it closes itself, and its locks end with it.
class descriptor {
  public:
    descriptor() = default;
    explicit descriptor(int opened) : number_(opened) {}
    descriptor(descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    descriptor& operator=(descriptor&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~descriptor() { close(); }

    operator int() const { return number_; }  // negative when it could not be opened
    bool close() { return number_ < 0 || ::close(std::exchange(number_, -1)) == 0; }

  private:
    int number_ = -1;
};

}  // namespace kor
