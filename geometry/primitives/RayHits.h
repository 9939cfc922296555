// What a ray hits of geometries, near or exactly.

#pragma once

#include <vector>

#include "geometry/base/SightLine.h"
#include "math/base/Tolerances.h"

namespace ZEPH {

struct SightHit {
    double distance;  // along the ray
    double aside;     // of the point from the ray
    WKSPointZ position;

    // From the origin, a hit may lie a tenth of a degree aside; an exact one is off by rounding only.
    bool IsNear() const { return aside <= 2e-3 * distance; }
    bool IsExact() const { return aside <= 2e-9 * distance; }
};

// The heights are NaN where the geometry has none. Throws FailedCall.
WKSEnvelopeZ BoxAround(IGeometry& geometry);

// Whether the box is wider than the tolerances every way.
bool IsSolid(const WKSEnvelopeZ& box, const Tolerances& tolerances);

// Whether the ray passes the box by more than the tolerances. Of a box without heights nobody can tell.
bool Misses(const SightLine& ray, const WKSEnvelopeZ& box, const Tolerances& tolerances);

// In the order in which the geometry has its parts. Throws FailedCall for a kind that cannot be hit.
std::vector<SightHit> HitsOf(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances);

std::vector<SightHit> HitsOnPolyline(const SightLine& ray, IGeometry& polyline, const Tolerances& tolerances);
std::vector<SightHit> HitsOnTriangles(const SightLine& ray, IGeometry& surface, const Tolerances& tolerances);

// The nearest of the exact ones, or else the one that lies least aside.
const SightHit& BestOf(const std::vector<SightHit>& hits);

// Where the ray itself meets the geometry, in order; what lies within the tolerance is one point.
std::vector<double> ExactDistances(std::vector<SightHit> hits, const Tolerances& tolerances);

}  // namespace ZEPH
