#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "datafile/model_call.h"

// State of the data-file library as a whole: byte order of stored reals, the list of HDF5's failure messages,
// the identifiers still open, and the piece size in which sparse datasets are read. One thread uses the
// library.

namespace kor {

zl_id zlInitialize();                          // little-endian storage
zl_id zlInitializeByteOrder(bool big_endian);  // the order stays until the next initialisation
zl_id zlCloseLibrary();                        // closes every file still open; no handle is valid afterwards

zl_id zlGetFloatType();  // HDF5 types in which reals are stored
zl_id zlGetDoubleType();

// Messages of the failures since the last opening or creation of a file, at most 256.
zl_id zlGetNumErrorMessages(int& count);
zl_id zlGetErrorMessages(int count, std::vector<std::string>& texts);

struct zlIdentifierInfo {
    zl_id id = -1;
    int type = 0;      // 1 file, 2 group, 3 datatype, 4 dataspace, 5 dataset, 6 attribute
    std::string name;  // path of the object
};
inline constexpr zl_id zl_all_files = 31;  // stands for every open file in the three operations below

zl_id zlGetNumOpenIdentifiers(zl_id file, int& count);
zl_id zlGetOpenIdentifiersInfo(zl_id file, int count, std::vector<zlIdentifierInfo>& records);
zl_id zlCloseOpenIdentifiers(zl_id file);

// How many entries one read takes from a sparse dataset; a size below 1 is ignored.
std::int64_t zlpGetReadPieceSize();
void zlpSetReadPieceSize(std::int64_t size);
inline std::int64_t zlGetReadPieceSize() { return zlpGetReadPieceSize(); }
inline void zlSetReadPieceSize(std::int64_t size) { zlpSetReadPieceSize(size); }

inline constexpr model_call<zlInitialize> zelb_initialize{};
inline constexpr model_call<zlCloseLibrary> zelb_close_library{};
inline constexpr model_call<zlGetNumOpenIdentifiers> zelb_get_num_open_identifiers{};
inline constexpr model_call<zlCloseOpenIdentifiers> zelb_close_open_identifiers{};

}  // namespace kor
