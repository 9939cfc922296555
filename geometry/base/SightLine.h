// A ray as a line of sight: what stands ahead of its origin, and not too far aside.

#pragma once

#include <optional>

#include "zeph/Coordinates.h"
#include "zeph/Rays.h"

namespace ZEPH {

struct SightLine {
    WKSPointZ origin, direction;  // the direction has length 1
};
// That of an empty ray has an empty origin, and sees nothing. Throws FailedCall.
SightLine ReadSightLine(IRay& ray);

// How far aside the point stands. Nothing when it is not ahead, or at a larger angle from the line.
std::optional<double> DistanceAside(const SightLine& line, const WKSPointZ& position, double maxAngle,
                                    double tolerance);

// By which what stands at the largest angle misses the line. At a right angle, all that is ahead is seen.
double TangentOf(double maxAngle);

struct Sighting {
    size_t index;
    WKSPointZ position;
    double aside;
};

// Of the points positionAt(0), positionAt(1), ... the first that stands least aside. A missing height counts as 0.
template <class PositionAt>
std::optional<Sighting> NearestInSight(const SightLine& line, double maxAngle, double tolerance, size_t count,
                                       PositionAt&& positionAt) {
    std::optional<Sighting> nearest;
    for (size_t i = 0; i < count; ++i) {
        WKSPointZ position = positionAt(i);
        if (!HasValue(position.z)) position.z = 0;
        const auto aside = DistanceAside(line, position, maxAngle, tolerance);
        if (aside && (!nearest || *aside < nearest->aside)) nearest = Sighting{i, position, *aside};
    }
    return nearest;
}

}  // namespace ZEPH
