// Polylines that are simple apart from where they lie: every part is one chain of segments that all run the same way and
// have a length. Parts may cross and overlap each other and themselves, as routes do.

#pragma once

#include <functional>
#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// A segment with its own two ends. In the hands of callers, neighbours may come apart.
struct LooseSegment {
    AnySegment shape;
    SegmentAttributeBlock values;
};

enum class ChainFault : uint8_t { None, AgainstPart, MissingValue, Gap };

// Appends the segments as one part, or several: a new one begins at each gap. Segments that run against the others are
// turned. meet(a, b) tells whether two ends do. Answers the first fault that it found.
ChainFault AppendChains(PolycurveData& result, std::vector<LooseSegment> segments,
                        const std::function<bool(const WKSPoint&, const WKSPoint&)>& meet);

// Segments no longer than the tolerance go, unless heights or measures change there, and parts that have no others.
bool HasShortSegments(const PolycurveView& view, const Tolerances& tolerances);
PolycurveData WithoutShortSegments(const PolycurveView& view, const Tolerances& tolerances);

}  // namespace ZEPH
