#pragma once

#include "datafile/named_items.h"

// What places the values of a dataset group in time and space.

namespace kor {

// Reference time as a Julian day with its fraction (see calendar.h); written once.
ZL_OPERATION(zlWriteReftime, zelb_write_reftime, write_attribute<"Reftime", double>);
ZL_OPERATION(zlReadReftime, zelb_read_reftime, read_attribute<"Reftime", double>);
inline constexpr auto zlReftimeExists = has_attribute<"Reftime">;
// The same operations under their second names.
ZL_OPERATION(zlWriteReferenceTime, zelb_write_reference_time, zlWriteReftime);
ZL_OPERATION(zlReadReferenceTime, zelb_read_reference_time, zlReadReftime);
ZL_OPERATION(zlReferenceTimeExists, zelb_reference_time_exists, zlReftimeExists);

// Location code of the values, or grid indices in its place.
ZL_OPERATION(zlWriteDatasetLocation, zelb_write_dataset_location, write_attribute<"DatasetLocation", int>);
ZL_OPERATION(zlReadDatasetLocation, zelb_read_dataset_location, read_attribute<"DatasetLocation", int>);
zl_id zlWriteDatasetLocationIJ(zl_id dataset, int i, int j);
zl_id zlWriteDatasetLocationIJK(zl_id dataset, int i, int j, int k);
zl_id zlReadDatasetLocationIJ(zl_id dataset, int& i, int& j);
zl_id zlReadDatasetLocationIJK(zl_id dataset, int& i, int& j, int& k);

// Marks values given in local coordinates; the flag reads as 0 without the mark.
zl_id zlWriteLocalCoords(zl_id dataset);
zl_id zlReadLocalCoords(zl_id dataset, int& flag);

inline constexpr model_call<zlWriteDatasetLocationIJ> zelb_write_dataset_location_ij{};
inline constexpr model_call<zlWriteDatasetLocationIJK> zelb_write_dataset_location_ijk{};
inline constexpr model_call<zlReadDatasetLocationIJ> zelb_read_dataset_location_ij{};
inline constexpr model_call<zlReadDatasetLocationIJK> zelb_read_dataset_location_ijk{};
inline constexpr model_call<zlWriteLocalCoords> zelb_write_local_coords{};
inline constexpr model_call<zlReadLocalCoords> zelb_read_local_coords{};

}  // namespace kor
