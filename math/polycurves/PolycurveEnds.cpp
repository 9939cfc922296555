#include "math/polycurves/PolycurveEnds.h"

namespace ZEPH {

PolySegment OuterSegment(const PolycurveView& view, bool atEnd, Measure measure, const Tolerances& tolerances) {
    for (size_t i = 0; i < view.PartCount(); ++i) {
        const size_t part = atEnd ? view.PartCount() - 1 - i : i, count = view.SegmentCountOfPart(part);
        for (size_t k = 0; k < count; ++k) {
            const PolySegment segment = SegmentAt(view, part, atEnd ? count - 1 - k : k);
            if (LengthOf(view, segment, measure, tolerances) > 0) return segment;
        }
    }
    return *Segments(view).begin();
}

bool IsRightOf(const PolycurveView& view, const PolySegment& segment, const NearestPosition& nearest, const WKSPoint& p,
               const Tolerances& tolerances) {
    if (nearest.parameter != 0 && nearest.parameter != 1) return nearest.right;
    const size_t part = segment.part, count = view.SegmentCountOfPart(part);
    const size_t vertex = segment.index + (nearest.parameter == 1);
    const WKSPoint &start = view.Part(part).front(), &end = view.Part(part).back();
    const bool isClosed = start == end || tolerances.XYInForceOr(0) >= Distance(start, end);
    // Of the way to the vertex or on from there, along the next segment with a length.
    const auto directionThere = [&](bool goesOn) -> std::optional<WKSPoint> {
        const size_t reach = isClosed ? count : goesOn ? count - vertex : vertex;
        for (size_t steps = 0; steps < reach; ++steps) {
            const size_t index = (goesOn ? vertex + steps : vertex + count - 1 - steps) % count;
            const PolySegment next = SegmentAt(view, part, index);
            if (!(LengthOf(view, next, Measure::Plane, tolerances) > 0)) continue;
            return VisitCore(next, tolerances, [&](const auto& core) { return core.DirectionAt(goesOn ? 0 : 1); });
        }
        return std::nullopt;
    };
    const auto isRightOf = [&](const WKSPoint& direction) { return Cross(direction, p - nearest.point) < 0; };
    const auto arriving = directionThere(false), leaving = directionThere(true);
    if (!arriving || !leaving) return arriving ? isRightOf(*arriving) : leaving && isRightOf(*leaving);
    const bool isRight = isRightOf(*arriving);
    return isRight == isRightOf(*leaving) ? isRight : Cross(*arriving, *leaving) >= 0;
}

}  // namespace ZEPH
