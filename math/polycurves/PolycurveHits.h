// What lies nearest to a point: a vertex, the middle of a segment, any position of a polycurve, or the end of a part.

#pragma once

#include <optional>

#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

enum class HitTarget : uint8_t { Vertex, Midpoint, Boundary, Endpoint };

struct PolycurveHit {
    WKSPointZ point;
    VertexAttributeRecord attributes;
    double distance;
    uint32_t part, index;  // of the vertex, or the segment, within the part
    bool right = false;    // of the segment that was hit, as far as the boundary is asked for
};
PolycurveHit HitOnVertex(const PolycurveView& view, size_t vertex, double distance);
PolycurveHit HitOnBoundary(const PolycurveView& view, const NearestOnPolycurve& position);

// The first of several that are equally near, no farther away than the radius.
std::optional<PolycurveHit> FindNearest(const PolycurveView& view, HitTarget target, const WKSPointZ& p, double radius,
                                        Measure measure, const Tolerances& tolerances);

}  // namespace ZEPH
