// Segments of paths, polylines and polygons under a transformation.

#pragma once

#include "math/lines/VertexAttributes.h"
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

}  // namespace ZEPH
