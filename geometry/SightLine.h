// A ray as a line of sight: what stands ahead of its origin, and not too far aside.

#pragma once

#include <optional>

#include "zeph/Coordinates.h"
#include "zeph/Rays.h"

namespace ZEPH {

struct SightLine {
    WKSPointZ origin, direction;   // the direction has length 1
};
std::optional<SightLine> SightLineOf(IRay& ray);   // an empty ray has none

// How far aside the place stands. Nothing when it is not ahead, or at a larger angle from the line.
std::optional<double> DistanceAside(const SightLine& line, const WKSPointZ& place, double maxAngle, double tolerance);

}  // namespace ZEPH
