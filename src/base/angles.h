// The factor between degrees and radians, in the precision of the fields.
#pragma once

namespace kor {

inline constexpr float radians_per_degree = 0.017453292f;
inline constexpr float degrees_per_radian = 57.29578f;

}  // namespace kor
