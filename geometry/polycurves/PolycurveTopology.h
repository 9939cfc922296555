// What polylines and polygons have made of themselves by the topology engine. The operators define all but
// ClipToDomainOf. Failures have posted their texts for ITopologicalOperator, and leave as FailedCall. The reference may be
// null.

#pragma once

#include <optional>
#include <vector>

#include "math/polycurves/OffsetCurve.h"
#include "zeph/Operators.h"

namespace ZEPH {
class PolyBase;
}

namespace ZEPH::operators {

NonSimpleReason FindNonSimpleReason(const PolycurveView& view, ISpatialReference* reference);
// Nothing for what is simple as it stands.
std::optional<PolycurveData> SimpleFormOf(const PolycurveView& view, ISpatialReference* reference);

// With true arcs. The view must be simple if it is a polygon.
PolycurveData BufferOf(const PolycurveView& view, double distance, ISpatialReference* reference);
// The union of discs, simple also where they touch. The radius is larger than the tolerance.
PolycurveData DiscsAbout(std::span<const WKSPoint> centers, double radius, ISpatialReference* reference);

// A buffer ends where its spatial reference does. That of a source which lies beyond stays whole, as such a source has been
// computed with on a grid of its own.
void ClipToDomainOf(PolyBase& buffer, const WKSEnvelope& source);

// Whether two polygons, or two polylines, cover the same points.
bool CoverTheSame(const PolycurveView& a, const PolycurveView& b, ISpatialReference* reference);

PolycurveData ClippedArea(const PolycurveView& polygon, const WKSEnvelope& rectangle, double maxSegmentLength,
                          ISpatialReference* reference);

// The pieces of a polygon between the lines, the smallest first.
std::vector<PolycurveData> PiecesOf(const PolycurveView& polygon, const PolycurveView& cutter,
                                    ISpatialReference* reference);

// The parallel of a polyline or polygon, without what comes nearer to it than the distance. The view must be simple if it
// is a polygon.
PolycurveData OffsetWithoutLoopsOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances,
                                   ISpatialReference* reference);

}  // namespace ZEPH::operators
