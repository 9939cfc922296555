// Measures of paths and rings over packed vertices.

#pragma once

#include <span>

#include "math/base/Points.h"

namespace ZEPH {

struct RingMomentSums {
    double area = 0, x = 0, y = 0;
};

double PathLength(std::span<const WKSPoint> path);

// Rings may repeat their first vertex at the end or not.

// Signed: clockwise is positive.
double RingArea(std::span<const WKSPoint> ring);

// The area with its first moments about `origin`, which should lie near.
RingMomentSums RingMoments(std::span<const WKSPoint> ring, const WKSPoint& origin);

// The centre of gravity of what a ring surrounds; empty when it surrounds nothing.
WKSPoint RingCentroid(std::span<const WKSPoint> ring);

// Exactly, without any tolerance. A ring that crosses itself has its inside where an odd number of its sides is
// crossed on the way out. An empty point is outside.
enum class RingSide { Outside, Boundary, Inside };
RingSide LocateInRing(const WKSPoint& p, std::span<const WKSPoint> ring);

// The same for many points, each of which looks only at the sides on its level. The ring has to stay.
class RingIndex {
public:
    explicit RingIndex(std::span<const WKSPoint> ring);
    RingSide Locate(const WKSPoint& p) const;

private:
    size_t BandOf(double y) const;

    std::span<const WKSPoint> ring_;
    double bottom_ = 0, bandsPerUnit_ = 0;
    std::vector<size_t> starts_;   // by band
    std::vector<uint32_t> sides_;  // each by its second vertex
};

}  // namespace ZEPH
