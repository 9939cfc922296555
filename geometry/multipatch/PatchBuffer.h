// The forms of a surface in shape buffers. The general form holds everything, and is packed when that makes it smaller. The basic
// form, for older readers, has heights and measures only; lists of triangles become fans there.

#pragma once

#include <cstdint>
#include <vector>

#include "geometry/multipatch/PatchColumns.h"

namespace ZEPH {

// In the first word: the kind of the buffer, and beside the general one whether the rest is packed.
inline constexpr uint32_t kBasicSurface = 31, kBasicSurfaceTwin = 32, kGeneralSurface = 54, kIsPacked = 0x00800000;

std::vector<uint8_t> SectionOf(const MaterialBlock& materials);  // the last one of the general form

// In XML, a ring does not tell whether it is a hole: one digit for the type of each part does. Other readers pass it over.
inline constexpr const char16_t* kRingTypesElement = u"RingTypes";

}  // namespace ZEPH
