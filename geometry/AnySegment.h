// A segment of any kind as one value, for what is asked of two segments at once and for walks along mixed curves.
//
//     std::visit([&](const auto& segment) { return segment.Length(); }, any);

#pragma once

#include <optional>
#include <variant>

#include "geometry/EllipticArcCore.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

using AnySegment = std::variant<LineCore, CircularArcCore, BezierCore, EllipticArcCore>;

// The shape of any implementation of a segment; none for an object that is no segment.
std::optional<AnySegment> ReadSegment(ISegment* segment);

ComPtr<ISegment> NewSegment(const AnySegment& segment, ISpatialReference* reference,
                            const SegmentAttributeBlock& attributes = {});

}  // namespace ZEPH
