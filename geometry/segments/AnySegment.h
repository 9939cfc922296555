// Segment objects from segments as values, and the other way round.

#pragma once

#include <optional>
#include <vector>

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

// For a segment of this very kind that NewSegment has made. It takes no memory.
void PutSegment(ISegment& made, const AnySegment& segment, const SegmentAttributeBlock& attributes);

// From one of these points to the next, lines follow the segment that finely, as the segment's own densification does.
std::vector<SegmentPosition> PositionsFollowing(const AnySegment& segment, const Fineness& fineness,
                                                const Tolerances& tolerances);

}  // namespace ZEPH
