// What the hit tests of all geometries have in common.

#pragma once

#include <limits>

#include "geometry/base/GeometryObject.h"
#include "platform/com/Boundary.h"
#include "zeph/Operators.h"
#include "zeph/Points.h"

namespace ZEPH {

// The parts of a geometry that a point can stand for.
inline constexpr uint32_t kHitPartsOfPoints = HitVertex | HitBoundary | HitMidpoint | HitCentroid;

// A search radius of -1 reaches however far.
constexpr double ReachOf(double searchRadius) {
    return searchRadius == -1 ? std::numeric_limits<double>::max() : searchRadius;
}

// Position and height for a caller's point, which keeps all else. Throws FailedCall.
inline void PutPositionZ(IPoint& point, const WKSPointZ& position) {
    Check(point.PutCoords(position.x, position.y));
    Check(point.PutZ(position.z));
}
// A place in space, and nothing else.
inline void PutPositionZ(IPoint& point, const WKSPointZ& position, ISpatialReference* reference) {
    Check(point.PutSpatialReference(reference));
    Check(point.SetEmpty());
    Check(RequiredInterface<IZAware>(&point)->PutZAware(VARIANT_TRUE));
    if (HasValue(position.x)) PutPositionZ(point, position);
}

// Where the caller wants to be told of a hit. Each may be null.
struct HitAnswers {
    IPoint* point;
    double* distance;
    int32_t *partIndex, *segmentIndex;
    VARIANT_BOOL* hit;

    // For a hit test that has filled the point.
    HRESULT Tell(double hitDistance, int32_t part, int32_t segment, VARIANT_BOOL flag = VARIANT_TRUE) const {
        if (distance) *distance = hitDistance;
        if (partIndex) *partIndex = part;
        if (segmentIndex) *segmentIndex = segment;
        if (hit) *hit = flag;
        return S_OK;
    }
    // Rays have always answered 1 in place of VARIANT_TRUE.
    HRESULT TellOfRay(const WKSPointZ& position, ISpatialReference* reference, double hitDistance, int32_t part,
                      int32_t segment) const {
        if (point) {
            Check(point->PutSpatialReference(reference));
            PutPositionZ(*point, position);
        }
        return Tell(hitDistance, part, segment, 1);
    }
};

}  // namespace ZEPH
