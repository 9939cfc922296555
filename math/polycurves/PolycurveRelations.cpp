/*
 * Compares two polycurves with the cheap tests first: part starts and vertex counts, then
 * positions and attributes vertex by vertex, and at last the shapes of the curves. A shape is only
 * built once the vertices have matched. The other two functions look at a single polycurve and
 * stop at the first hit.
 */
#include "math/polycurves/PolycurveRelations.h"

#include "math/lines/VertexAttributes.h"

namespace ZEPH {

// Segments of different kinds are unequal, even if both trace the same way.
static bool SameShape(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances) {
    return std::visit(
        [&]<class A, class B>(const A& first, const B& second) {
            if constexpr (std::is_same_v<A, B>) return first.Equals(second, tolerances);
            else return false;
        },
        CoreOf(a, tolerances), CoreOf(b, tolerances));
}

bool AreEqual(const PolycurveView& a, const PolycurveView& b, const Tolerances& tolerances) {
    if (!std::ranges::equal(a.partStarts, b.partStarts) || a.points.size() != b.points.size()) return false;
    const uint32_t common = a.Attributes() & b.Attributes();
    const auto masked = [common](VertexAttributeRecord values) {
        values.presence = static_cast<uint8_t>(common);
        return values;
    };
    for (size_t i = 0; i < a.points.size(); ++i) {
        const WKSPoint &p = a.points[i], &q = b.points[i];
        // Empty points match only each other. If tolerances.xy is NaN, its comparison is false and
        // only p == q can match.
        const bool samePosition =
            IsEmpty(p) || IsEmpty(q) ? IsEmpty(p) && IsEmpty(q) : p == q || tolerances.xy >= Distance(p, q);
        if (!samePosition) return false;
        if (common && !EqualsTolerant(masked(a.AttributesAt(i)), masked(b.AttributesAt(i)), tolerances)) return false;
    }
    if (!a.HasCurves() && !b.HasCurves()) return true;
    if (a.curves.size() != b.curves.size()) return false;
    for (size_t i = 0; i < a.curves.size(); ++i) {
        // CurveStart takes off each view's own offset, so a part view can be compared with a
        // polycurve that counts from 0.
        const size_t start = a.CurveStart(a.curves[i]);
        if (start != b.CurveStart(b.curves[i])) return false;
        if (!SameShape(SegmentFrom(a, start), SegmentFrom(b, start), tolerances)) return false;
    }
    return true;
}

bool HasShortPart(const PolycurveView& view) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.PartEnd(part) < view.PartStart(part) + 2) return true;
    }
    return false;
}

bool HasSegmentWithoutLength(const PolycurveView& view, const Tolerances& tolerances) {
    for (const PolySegment& segment : Segments(view)) {
        const auto length = [](const auto& core) { return core.Length(); };
        // A curve is measured, as a full circle also ends where it starts.
        if (segment.IsLine() ? segment.from == segment.to : VisitCore(segment, tolerances, length) == 0) return true;
    }
    return false;
}

}  // namespace ZEPH
