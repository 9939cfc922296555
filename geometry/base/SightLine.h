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
std::optional<SightLine> SightLineOf(IRay& ray);  // none when the ray cannot tell

// How far aside the place stands. Nothing when it is not ahead, or at a larger angle from the line.
std::optional<double> DistanceAside(const SightLine& line, const WKSPointZ& place, double maxAngle, double tolerance);

struct Sighting {
    size_t index;
    WKSPointZ place;
    double aside;
};

// Of the places placeAt(0), placeAt(1), ... the first that stands least aside. A missing height counts as 0.
template <class PlaceAt>
std::optional<Sighting> NearestInSight(const SightLine& line, double maxAngle, double tolerance, size_t count,
                                       PlaceAt&& placeAt) {
    std::optional<Sighting> nearest;
    for (size_t i = 0; i < count; ++i) {
        WKSPointZ place = placeAt(i);
        if (!HasValue(place.z)) place.z = 0;
        const auto aside = DistanceAside(line, place, maxAngle, tolerance);
        if (aside && (!nearest || *aside < nearest->aside)) nearest = Sighting{i, place, *aside};
    }
    return nearest;
}

}  // namespace ZEPH
