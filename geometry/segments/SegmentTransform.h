// Segments of paths, polylines and polygons under a transformation.

#pragma once

#include <optional>

#include "math/lines/VertexAttributes.h"
#include "math/polycurves/PolycurveData.h"
#include "math/transforms/Projective2.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// Whether the transformation is affine and makes ellipses of circles.
bool StretchesCircles(ITransformation& transformation);

// Under such a one. By itself a circular arc stays circular, whatever becomes of its form. In a path the form counts. The segment
// changes, or another one takes its place. Throws FailedCall.
ComPtr<ISegment> StretchedSegment(ISegment& segment, TransformDirection direction, ITransformation& transformation,
                                  const SegmentAttributeBlock& attributes, ISpatialReference* reference,
                                  const Tolerances& tolerances);

// What a projective transformation, or an affine one of space, does to x and y, as long as heights have no part in that
// or are all the same. None for all others, such as those of the plane above.
std::optional<Projective2> PlaneMappingOf(ITransformation& transformation, TransformDirection direction,
                                          std::span<const double> heights);

// All segments at once by such a mapping, so that neighbours still fit. Without heights, X and Y go as though these
// were 0.
void TransformWithCurves(PolycurveData& data, const Projective2& mapping, bool hasHeights, ISpatialReference* reference,
                         TransformDirection direction, ITransformation& transformation, const Tolerances& tolerances);

}  // namespace ZEPH
