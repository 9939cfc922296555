// What a ray hits of geometries, near or exactly.

#pragma once

#include <vector>

#include "geometry/SightLine.h"
#include "operators/Tolerances.h"

namespace ZEPH {

struct SightHit {
    double distance;      // along the ray
    double aside;         // of the place from the ray
    WKSPointZ place;

    // From the origin, a hit may lie a tenth of a degree aside; an exact one is off by rounding only.
    bool IsNear() const { return aside <= 2e-3 * distance; }
    bool IsExact() const { return aside <= 2e-9 * distance; }
};

// In the order in which the geometry has its parts. Throws FailedCall for a kind that cannot be hit.
std::vector<SightHit> HitsOf(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances);

std::vector<SightHit> HitsOnPolyline(const SightLine& ray, IGeometry& polyline, const Tolerances& tolerances);
std::vector<SightHit> HitsOnTriangles(const SightLine& ray, IGeometry& surface, const Tolerances& tolerances);

// The nearest of the exact ones, or else the one that lies least aside.
const SightHit& BestOf(const std::vector<SightHit>& hits);

// Where the ray itself meets the geometry, in order; what lies within the tolerance is one place.
std::vector<double> ExactDistances(std::vector<SightHit> hits, const Tolerances& tolerances);

}  // namespace ZEPH
