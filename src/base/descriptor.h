#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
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

// For fcntl; without a count all bytes of a file.
inline struct flock byte_lock(short kind, off_t first = 0, off_t count = 0) {
    struct flock bytes {};
    bytes.l_type = kind;
    bytes.l_start = first;
    bytes.l_len = count;
    return bytes;
}

// Locks bytes of an open file; the kind is one of fcntl's. False when another program's lock is in the way:
// some network folders have no locks, and none is there.
inline bool lock_bytes(int file, short kind, off_t first = 0, off_t count = 0) {
    struct flock bytes = byte_lock(kind, first, count);
    return ::fcntl(file, F_OFD_SETLK, &bytes) == 0 || (errno != EAGAIN && errno != EACCES);
}

// The kind of lock by which another program keeps this one from writing there: F_UNLCK for none. Negative
// where that cannot be told.
inline int lock_in_the_way(int file, off_t first = 0, off_t count = 0) {
    struct flock bytes = byte_lock(F_WRLCK, first, count);
    return ::fcntl(file, F_OFD_GETLK, &bytes) == 0 ? bytes.l_type : -1;
}

}  // namespace kor
