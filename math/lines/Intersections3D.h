// Whether and where segments, rays, triangles and boxes in space meet, within the tolerances that are set. A tolerance
// that is none or 0 still allows for the rounding of the coordinates.

#pragma once

#include <optional>

#include "math/lines/Distances3D.h"

namespace ZEPH {

// How well a ray from q0 through q1 hits a segment.
struct RayHit {
    double miss;  // the tangent of the angle at which the ray passes the segment
    WKSPointZ onSegment, onRay;
};
// The least miss. None when the segment lies behind the ray's start.
std::optional<RayHit> HitTestSegment(const WKSPointZ& p0, const WKSPointZ& p1, const WKSPointZ& q0, const WKSPointZ& q1,
                                     const Tolerances& tolerances);

// `isRay`: the segment runs on past its end. In the plane of the triangle the point next to its start counts.
std::optional<WKSPointZ> IntersectSegmentTriangle(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                                  bool isRay, const Tolerances& tolerances);

struct BoxHits {
    bool meets = false;
    int count = 0;  // of points on the surface: none for a segment that lies inside
    WKSPointZ points[2] = {kEmptyPointZ, kEmptyPointZ};
};
BoxHits IntersectSegmentBox(const WKSPointZ& s0, const WKSPointZ& s1, const WKSEnvelopeZ& box, bool isRay,
                            const Tolerances& tolerances);

}  // namespace ZEPH
