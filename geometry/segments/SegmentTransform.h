// Segments of paths, polylines and polygons under a transformation.

#pragma once

#include <functional>

#include "math/lines/VertexAttributes.h"
#include "math/polycurves/PolycurveData.h"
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

// For polylines, polygons and paths with curves: transforms all segments at once, so that neighbours still fit. That is how
// they go by a projective transformation, an affine one of space, and one that works on another map. Empty for all others,
// by which each segment goes by itself. `heights` is empty where the geometry is not aware of them.
std::function<void(PolycurveData&)> JointTransform(ITransformation& transformation, TransformDirection direction,
                                                   ISpatialReference* reference, std::span<const double> heights,
                                                   const Tolerances& tolerances);

}  // namespace ZEPH
