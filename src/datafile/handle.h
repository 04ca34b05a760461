#pragma once

#include <cstdint>
#include <utility>

namespace kor {

// Identifier of an open file, group or dataset group, and every status: that of a successful open or creation
// is the new identifier. Negative is a failure (a code below or what HDF5 returned), all else is success.
using zl_id = std::int64_t;

inline constexpr zl_id zl_failed = -1;  // general failure
inline constexpr zl_id zl_identifiers_changed =
    -2;                                             // open identifiers not countable, or their number changed
inline constexpr zl_id zl_unknown_identifier = -3;  // an open identifier's type could not be determined
inline constexpr zl_id zl_not_hdf5 = -4001;         // the file is no HDF5 file
inline constexpr zl_id zl_not_zelb = -4002;         // the file's "File Type" does not read "Zelb"
inline constexpr zl_id zl_wrong_rank = -4101;       // dataspace not simple or of another rank
inline constexpr zl_id zl_wrong_class = -4201;      // stored type is not of the class required
inline constexpr zl_id zl_wrong_selection = -4301;  // count or selection does not fit
inline constexpr zl_id zl_no_values = -4302;        // a time step without values
inline constexpr zl_id zl_wrong_object = -4304;     // object missing or not what the operation expects
inline constexpr zl_id zl_wrong_element_count = -4501;    // differs from the mesh's "NumElems"
inline constexpr zl_id zl_wrong_node_count = -4502;       // differs from the mesh's "NumNodes"
inline constexpr zl_id zl_not_a_mesh = -4503;             // group is not of Grouptype "MESH"
inline constexpr zl_id zl_wrong_mesh_dataset = -4505;     // mesh dataset missing or of another shape
inline constexpr zl_id zl_grid_setting_range = -4601;     // grid setting out of its range
inline constexpr zl_id zl_wrong_grid_dimensions = -4602;  // number of grid dimensions not 2 or 3
inline constexpr zl_id zl_wrong_extrusion_type = -4603;   // extrusion type that the operation does not handle
inline constexpr zl_id zl_wrong_extrusion_count = -4604;  // extrusion values do not match the extrusion type
inline constexpr zl_id zl_inconsistent_sizes = -9901;  // slots too short, or only one of two datasets present

// An identifier that closes itself with the routine given.
template <auto close>
class zl_handle {
  public:
    zl_handle() = default;
    explicit zl_handle(zl_id id) : id_(id) {}
    zl_handle(zl_handle&& other) noexcept : id_(other.release()) {}
    zl_handle& operator=(zl_handle&& other) noexcept {
        if (this != &other) out() = other.release();
        return *this;
    }
    ~zl_handle() { reset(); }

    operator zl_id() const { return id_; }
    bool is_open() const { return id_ > 0; }
    void reset() {
        if (is_open()) close(id_);
        id_ = -1;
    }
    // Gives the identifier away: closing it is then the caller's.
    zl_id release() { return std::exchange(id_, -1); }
    // Place for an operation to store a new identifier; the old one is closed.
    zl_id& out() {
        reset();
        return id_;
    }

  private:
    zl_id id_ = -1;
};

}  // namespace kor
