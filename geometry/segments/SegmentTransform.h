// Segments of paths, polylines and polygons under a transformation.

#pragma once

#include "math/lines/VertexAttributes.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// By itself a circular arc stays one, whatever becomes of its form. In a path the form counts: a stretched circle is an ellipse.
// The segment changes, or another one takes its place. Throws FailedCall.
ComPtr<ISegment> TransformedSegment(ISegment& segment, TransformDirection direction, ITransformation& transformation,
                                    const SegmentAttributeBlock& attributes, ISpatialReference* reference,
                                    const Tolerances& tolerances);

}  // namespace ZEPH
