/*
 * Converts between distances along a polycurve and places on it, finds the place nearest to a
 * point, and cuts out stretches. LengthOf is the common measure, so distances, spans and cuts
 * agree for the same Measure. NearestPointOn searches all segments first and only then settles the
 * side, through IsRightOf, and the span of the winner. Subcurve walks the segments and hands them
 * in order to a StretchCutter, which builds the result.
 */
#include "math/polycurves/PolycurvePositions.h"

#include <cmath>
#include <limits>

#include "math/base/KahanSum.h"
#include "math/lines/AttributeJumps.h"
#include "math/polycurves/PolycurveEnds.h"

namespace ZEPH {

static double LengthInSpace(const PolycurveView& view, const PolySegment& segment) {
    return Distance(view.PointZ(segment.vertex), view.PointZ(segment.vertex + 1));
}

// In space a curve counts as the straight line between its vertices with their heights; in the
// plane it has its full length.
double LengthOf(const PolycurveView& view, const PolySegment& segment, Measure measure, const Tolerances& tolerances) {
    if (measure == Measure::Space) return LengthInSpace(view, segment);
    if (segment.IsLine()) return Distance(segment.from, segment.to);
    return VisitCore(segment, tolerances, [](const auto& core) { return core.Length(); });
}

// Stops at the first segment whose end reaches the distance, so a vertex belongs to the segment
// before it. With lengths 3 and 4, distance 5 gives 2 on the second, and 3 gives 3 on the first.
// Distances are not clamped: 9 gives 6 on the second, and a negative one stays negative on the
// first. Without segments there is no position.
std::optional<PositionOnSegment> PositionAtDistance(const PolycurveView& view, double distance, Measure measure,
                                                    const Tolerances& tolerances) {
    std::optional<PositionOnSegment> last;
    KahanSum along;
    for (const PolySegment& segment : Segments(view)) {
        const double length = LengthOf(view, segment, measure, tolerances);
        last = {segment, distance - along.Value(), length};
        along += length;
        if (along.Value() >= distance) break;
    }
    return last;
}

// Nearest points

static NearestPosition NearestOn(const PolycurveView& view, const PolySegment& segment, const WKSPointZ& p,
                                 uint32_t extension, Measure measure, const Tolerances& tolerances) {
    if (measure == Measure::Space) {
        const WKSPointZ a = view.PointZ(segment.vertex), b = view.PointZ(segment.vertex + 1);
        const auto foot = NearestFoot(p, a, b, extension, [](const WKSPointZ&) { return 0.0; });
        // The foot is sought in space, but the side is told in the plane, from the chord.
        return {{foot.point.x, foot.point.y},
                foot.ratio,
                Distance(p, foot.point),
                Cross(segment.to - segment.from, WKSPoint{p.x, p.y} - segment.from) < 0};
    }
    const WKSPoint inPlane{p.x, p.y};
    if (segment.IsLine()) return LineCore{segment.from, segment.to}.Nearest(inPlane, extension, tolerances);
    return VisitCore(segment, tolerances, [&](const auto& core) {
        NearestPosition found = core.Nearest(inPlane, extension, tolerances);
        // A curve finds its foot by its own parameter. Callers expect the share of the length,
        // with 0 and 1 at the ends.
        found.parameter = core.RatioAt(found.parameter);
        return found;
    });
}

// Whether the line lies farther away than a known distance, by its rectangle alone.
static bool IsBeyond(const PolySegment& line, const WKSPointZ& p, double squaredDistance) {
    const auto [xMin, xMax] = std::minmax(line.from.x, line.to.x);
    const auto [yMin, yMax] = std::minmax(line.from.y, line.to.y);
    const double dx = std::max({xMin - p.x, p.x - xMax, 0.0}), dy = std::max({yMin - p.y, p.y - yMax, 0.0});
    return dx * dx + dy * dy > squaredDistance;
}

// Sums up all segments before this one, which it knows by its vertex. The end is read from the
// same running sum, so it is exactly the start of the next segment.
SegmentSpan SpanOf(const PolycurveView& view, const PolySegment& segment, Measure measure,
                   const Tolerances& tolerances) {
    KahanSum along;
    for (const PolySegment& before : Segments(view)) {
        if (before.vertex == segment.vertex) break;
        along += LengthOf(view, before, measure, tolerances);
    }
    SegmentSpan span{.start = along.Value(), .length = LengthOf(view, segment, measure, tolerances)};
    along += span.length;
    span.end = along.Value();
    return span;
}

std::optional<NearestOnPolycurve> NearestPointOn(const PolycurveView& view, const WKSPointZ& p, uint32_t extension,
                                                 Measure measure, const Tolerances& tolerances) {
    std::optional<NearestOnPolycurve> best;
    double squaredBest = std::numeric_limits<double>::infinity();
    // The circle of an arc runs back over its neighbours. There, a place on the curve itself counts.
    const double slack = extension ? tolerances.XYInForceOr(0) : 0;
    const auto slackOf = [&](double ratio) { return ratio < 0 || ratio > 1 ? slack : 0; };
    const bool extends = extension && view.SegmentCount() > 0;
    // Only the segments that stand for the two ends may be extended. Choosing them by OuterSegment
    // keeps a doubled end vertex from taking that role. It needs at least one segment, which
    // `extends` makes sure of.
    const uint32_t first = extends ? OuterSegment(view, false, measure, tolerances).vertex : 0,
                   last = extends ? OuterSegment(view, true, measure, tolerances).vertex : 0;
    for (const PolySegment& segment : Segments(view)) {
        uint32_t ownExtension = ExtendNowhere;
        if (extends && segment.vertex == first) ownExtension |= extension & (ExtendTangentAtStart | ExtendCurveAtStart);
        if (extends && segment.vertex == last) ownExtension |= extension & (ExtendTangentAtEnd | ExtendCurveAtEnd);
        // An extended segment reaches out of its rectangle and a curve may bulge out of it, so
        // only plain lines can be skipped this way.
        if (!ownExtension && segment.IsLine() && IsBeyond(segment, p, squaredBest)) continue;
        const NearestPosition found = NearestOn(view, segment, p, ownExtension, measure, tolerances);
        // Strictly nearer, so the first of equals stays. A first find with a NaN distance is kept
        // until one with a value replaces it, so the result may still be NaN when no segment has
        // heights.
        const bool isNearer = !best || !HasValue(best->distance) ||
                              found.distance + slackOf(found.parameter) < best->distance + slackOf(best->ratio);
        if (!isNearer || (best && !HasValue(found.distance))) continue;  // without heights, it is nowhere in space
        best = {segment, found.point, found.parameter, {}, found.distance, found.right};
        // The slack belongs in the reach: a line slightly farther away than an extension may still
        // win and must not be skipped. The factor leaves room for rounding of the square.
        const double reach = found.distance + slackOf(found.parameter);
        if (HasValue(reach)) squaredBest = reach * reach * (1 + 1e-9);
    }
    if (!best) return best;
    // Nearest at a vertex, the segment alone may name the wrong side, so its neighbours are asked
    // as well. This and the span are worked out once, for the winner.
    best->right =
        IsRightOf(view, best->segment, {best->point, best->ratio, best->distance, best->right}, {p.x, p.y}, tolerances);
    best->span = SpanOf(view, best->segment, measure, tolerances);
    return best;
}

// `vertex` is the one the segment begins with, so it must not be the last of its part. The span
// costs a walk from the start of the view and is filled in only on request.
NearestOnPolycurve NearestPointOnSegment(const PolycurveView& view, size_t vertex, const WKSPointZ& p, Measure measure,
                                         bool wantsDistanceAlong, const Tolerances& tolerances) {
    const size_t part = view.PartOfVertex(vertex);
    const PolySegment segment = SegmentAt(view, part, vertex - view.PartStart(part));
    const NearestPosition found = NearestOn(view, segment, p, ExtendNowhere, measure, tolerances);
    const bool right = IsRightOf(view, segment, found, {p.x, p.y}, tolerances);
    NearestOnPolycurve position{segment, found.point, found.parameter, {}, found.distance, right};
    if (wantsDistanceAlong) position.span = SpanOf(view, segment, measure, tolerances);
    return position;
}

// Stretches

bool StretchCutter::Add(const AnySegment& shape, const SegmentAttributeBlock& attributes, size_t part, double start,
                        double length, const Tolerances& tolerances) {
    if (to_ < start - tolerance_) return false;
    // A piece begins and ends at vertices that are near.
    const double first = from_ - start > tolerance_ ? from_ - start : 0,
                 last = length - (to_ - start) > tolerance_ ? to_ - start : length;
    if (length <= tolerance_) {
        // A line that was recorded in such steps keeps them, or it would lose its bends, and what jumps has no length in the
        // plane but stays. Each belongs as a whole to the one piece that reaches its middle.
        const double middle = start + length / 2;
        // A middle exactly at the border goes to the piece that ends there, so adjoining pieces do
        // not both take it. A piece that starts at the very beginning also takes what lies at 0.
        const bool isReached = (middle > from_ || !(from_ > tolerance_)) && middle <= to_;
        const bool isJump = JumpsBetween(attributes.from, attributes.to, tolerances) & result_.attributes;
        if (!isReached || !(isJump || (length > 0 && to_ - from_ > tolerance_))) return true;
    } else if (!(last - first > tolerance_)) {
        return true;
    }
    const auto valuesAt = [&](double ratio) {
        // At the ends the values of the vertices are passed on as they are, without interpolation.
        return ratio == 0   ? attributes.from
               : ratio == 1 ? attributes.to
                            : Interpolate(attributes, ratio, result_.attributes);
    };
    // Whole ends are set to exactly 0 and 1. This makes the tests for them below reliable and
    // avoids 0 / 0 for a segment without length. As a ratio, a distance measured in space also
    // fits the curve in the plane.
    const double firstRatio = first == 0 ? 0 : first / length, lastRatio = last == length ? 1 : last / length;
    const auto append = [&](const auto& core) {
        const auto positionAt = [&](double ratio) {
            const double parameter = core.ParameterAt(ratio);
            return SegmentPosition{parameter, core.PointAt(parameter)};
        };
        const bool isWhole = firstRatio == 0 && lastRatio == 1;
        const auto piece = isWhole ? core : core.Stretch(positionAt(firstRatio), positionAt(lastRatio));
        // A part is opened by its first piece that is really added, so no empty parts arise. Later
        // pieces add only their end, since they begin where the one before ended.
        if (openPart_ != part) {
            result_.StartPart();
            result_.Add(piece.from, valuesAt(firstRatio));
            openPart_ = part;
        }
        result_.AddCurve(piece, valuesAt(lastRatio));
    };
    std::visit(append, shape);
    return true;
}

PolycurveData Subcurve(const PolycurveView& view, double from, double to, Measure measure, double tolerance,
                       const Tolerances& tolerances) {
    StretchCutter cutter(from, to, tolerance, view.Attributes());
    double start = 0;
    for (const PolySegment& segment : Segments(view)) {
        const double length = LengthOf(view, segment, measure, tolerances);
        // Segments that end before the stretch are passed over before their core is built. Those
        // within the tolerance are left to the cutter to decide.
        if (start + length >= from - tolerance) {
            const AnySegment shape =
                segment.IsLine() ? LineCore{segment.from, segment.to} : CoreOf(segment, tolerances);
            if (!cutter.Add(shape, AttributesOf(view, segment), segment.part, start, length, tolerances)) break;
        }
        start += length;
    }
    return cutter.Result();
}

// Appends the first part of `next` without its first vertex, which the last point of `data` stands
// for. So `data` needs a point already, and the two should coincide. An empty `next` adds nothing.
void ContinueWith(PolycurveData& data, const PolycurveView& next) {
    for (const PolySegment& segment : Segments(next, 0, std::min<size_t>(next.PartCount(), 1))) {
        // The curve must be recorded before its end is added: with 4 points so far it begins at
        // vertex 3, and its end becomes vertex 4.
        if (segment.curve)
            data.curves.push_back({static_cast<int32_t>(data.points.size()) - 1, segment.curve->content});
        data.Add(segment.to, next.AttributesAt(segment.vertex + 1));
    }
}

}  // namespace ZEPH
