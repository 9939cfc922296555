// Segment objects from segments as values, and the other way round.

#pragma once

#include <optional>

#include "math/curves/AnySegment.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The shape of any implementation of a segment; none for an object that is no segment.
std::optional<AnySegment> ReadSegment(ISegment* segment);
std::optional<LineOrArc> ReadLineOrArc(ISegment* segment);  // none for the other kinds too

ComPtr<ISegment> NewSegment(const AnySegment& segment, ISpatialReference* reference,
                            const SegmentAttributeBlock& attributes = {});

}  // namespace ZEPH
