// What a Bezier curve answers in its own way as a curve and as a segment.

#include "math/curves/BezierBends.h"
#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CircularArc.h"
#include "math/curves/CircularArcConstructions.h"
#include "geometry/segments/LineApproximation.h"

namespace ZEPH {

// ICurve

HRESULT BezierCurve::Length(double* length) {
    const HRESULT result = SegmentObject::Length(length);
    return result == GEOMETRY_E_EMPTY ? ReportNone() : result;
}

// Only a straight one runs on along itself, and only beyond its end.
HRESULT BezierCurve::QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    if (extension & ExtendCurveAtEnd && core_.IsStraight(Scope())) extension |= ExtendTangentAtEnd;
    return SegmentObject::QueryPoint(extension & ExtendBothTangents, distance, asRatio, point);
}

HRESULT BezierCurve::QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                           double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) {
    if (!query) return E_POINTER;
    if (extension & ExtendBothCurves) return Report<IBezierCurve>(kUnsuitableParameters);
    return AtBoundary([&] {
        const auto& tolerances = Scope();
        const WKSPoint p = PositionOf(query, reference_.Get());  // it may be the point that receives the answer
        const HRESULT result = SegmentObject::QueryPointAndDistance(extension, query, asRatio, nearest, distanceAlong,
                                                                    distanceFrom, rightSide);
        if (core_.IsEmpty()) return ReportNone();
        if (core_.IsNoLongerThan(0)) return extension & ExtendBothTangents ? ReportUndefined() : result;

        // A point at an end of a bent curve lies on it, and counts as lying to the right.
        const bool isAtEnd = tolerances.xy > std::min(Distance(p, core_.from), Distance(p, core_.to));
        if (isAtEnd && !core_.IsStraight(tolerances)) {
            if (distanceFrom) *distanceFrom = 0;
            if (rightSide) *rightSide = VARIANT_TRUE;
        }
        return result;
    });
}

// ICurve3

// Where it next comes to the circle about p that passes its from point.
SecondNearest BezierCurve::AsNearAsStart(const WKSPoint& p, double distance, uint32_t extension,
                                         const Tolerances& tolerances) const {
    if (core_.IsNoLongerThan(0)) return {};
    if (distance > tolerances.xy) {
        const SegmentIntersections intersections =
            Intersect(FullCircle(p, core_.from, true), ExtendNowhere, core_, extension, tolerances);
        for (const SegmentIntersection& intersection : intersections.Found()) {
            if (Distance(intersection.point, core_.from) > tolerances.xy)
                return {core_.RatioAt(intersection.parameterB)};
        }
    }
    return {SegmentObject::AsNearAsStart(p, distance, extension, tolerances).ratio};
}

// IProximityOperator

HRESULT BezierCurve::QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) {
    const uint32_t tangents = core_.IsNoLongerThan(0) ? ExtendNowhere : extension & ExtendBothTangents;
    return SegmentObject::QueryNearestPoint(query, tangents, nearest);
}

// ISegment

HRESULT BezierCurve::QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) {
    if (!curvature) return E_POINTER;
    *curvature = kNoValue;
    if (core_.IsEmpty()) return ReportEmpty();
    const auto& tolerances = Scope();
    const double parameter = core_.IsNoLongerThan(0) ? 0 : core_.ParameterAt(RatioOf(core_, distance, asRatio));
    const double exact = core_.CurvatureAt(parameter), speed = ZEPH::Length(core_.VelocityAt(parameter));
    // What would not lead the curve off its tangent by the tolerance is none.
    const bool isStraight = tolerances.xy * core_.Size() >= std::abs(exact) * speed * speed * speed;
    *curvature = isStraight ? 0 : exact;
    if (!HasValue(*curvature)) return ReportUndefined();
    // Normals point to the right, the centre of a left turn lies to the left.
    const double length = *curvature < 0 ? 1 : -1;
    return unitNormal ? QueryNormal(ExtendBothTangents, distance, asRatio, length, unitNormal) : S_OK;
}

HRESULT BezierCurve::ChordArea(double* area) { return area ? ChordAreaMoments(nullptr, nullptr, area) : E_POINTER; }

// Callers know those of 200 lines along the curve. BezierCore::Moments has the exact ones.
static ChordMoments MomentsOfLinesAlong(BezierCore curve) {
    constexpr int kLines = 200;
    const WKSPoint start = curve.from;
    curve.Move(-start.x, -start.y);
    double area = 0;
    WKSPoint last{0, 0}, moments{0, 0};
    for (int i = 1; i <= kLines; ++i) {
        const WKSPoint next = curve.PointAt(static_cast<double>(i) / kLines);
        const double triangle = Cross(next, last) / 2;
        area += triangle;
        moments = moments + triangle / 3 * (last + next);
        last = next;
    }
    return {area, moments.x + area * start.x, moments.y + area * start.y};
}

HRESULT BezierCurve::ChordAreaMoments(double* xMoment, double* yMoment, double* area) {
    const ChordMoments moments = core_.IsEmpty() ? ChordMoments{} : MomentsOfLinesAlong(core_);
    if (xMoment) *xMoment = moments.x;
    if (yMoment) *yMoment = moments.y;
    if (area) *area = moments.area;
    return S_OK;
}

HRESULT BezierCurve::ParameterToLengthRatio(double parameter, double* ratio) {
    return Give(ratio, core_.Length() > Scope().xy ? core_.RatioAt(parameter) : 0);
}

// The circular arc of the same length between the same ends.
static CircularArcCore ArcAsLongAs(const BezierCore& curve, double tolerance) {
    using std::numbers::pi;
    const double length = curve.Length(), chord = Distance(curve.from, curve.to);
    if (chord == 0) return FullCircle(curve.from - WKSPoint{0, length / (2 * pi)}, curve.from, false);
    const CurveShape shape = ShapeOf({CurveMeasure::Length, length}, {CurveMeasure::Chord, chord}, tolerance);
    return shape.outcome == CurveShape::Outcome::Arc ? ArcOverChord(curve.from, curve.to, shape.angle)
                                                     : StraightArc(curve.from, curve.to);
}

// An estimate: twice what such an arc needs, and one more.
static int32_t ChordCountLike(const CircularArcCore& arc, double maxDeviation) {
    int32_t count = 0;
    Check(Create<CircularArc>(arc)->ChordCountForDeviation(maxDeviation, &count));
    return 2 * std::min(count, INT32_MAX / 2) + 1;
}

static constexpr int kMostDoublings = 20;

// A deviation for which so many lines should do: that of such an arc, doubled until the estimate agrees.
static double DeviationOfLines(const BezierCore& curve, int lines, double tolerance) {
    const CircularArcCore arc = ArcAsLongAs(curve, tolerance);
    const double sine = std::sin(arc.sweep / lines / 4);
    const double height = arc.form == CircularArcCore::Form::Arc ? 2 * arc.radius * sine * sine : 0;
    const double first = std::max(height, 10 * tolerance);
    for (int i = 0; i <= kMostDoublings; ++i) {
        if (ChordCountLike(arc, std::ldexp(first, i)) <= lines) return std::ldexp(first, i);
    }
    // The estimate has a floor, and may never agree. That is no reason to flatten the curve to its chord.
    return first;
}

// As few lines as will do. When they are more than there may be, the deviation grows.
static std::vector<SegmentPosition> PointsWithin(const BezierCore& curve, double maxDeviation, int mostLines,
                                                 const Tolerances& tolerances) {
    const AnySegment chain[] = {curve};
    const auto within = [&](double deviation) {
        const LineApproximation wanted{
            .maxDeviation = deviation, .mostLines = static_cast<size_t>(mostLines), .joinsShortLines = true};
        return ApproximateByLines(chain, wanted, tolerances);
    };
    auto found = within(maxDeviation);
    if (!found) {
        const double wider = DeviationOfLines(curve, mostLines, tolerances.xy);
        for (int i = 0; i <= kMostDoublings && !found; ++i) found = within(std::ldexp(wider, i));
        if (!found) throw FailedCall{GEOMETRY_E_INTERNAL};
    }
    std::vector<SegmentPosition> positions;
    for (const ChainPosition& position : *found)
        positions.push_back({position.parameter, {position.point.x, position.point.y}});
    return positions;
}

// Equal steps serve where no line at all would come out.
std::vector<SegmentPosition> BezierCurve::Follow(const Fineness& fineness, const Tolerances& tolerances) const {
    const bool isByAngle = !HasValue(fineness.maxDeviation);
    if (isByAngle && core_.IsStraight(tolerances)) return {{0, core_.from}, {1, core_.to}};
    const std::vector<SegmentPosition> positions =
        isByAngle ? PositionsAtEqualTurns(core_, fineness.maxTurn, fineness.mostLines)
                  : PointsWithin(core_, fineness.maxDeviation, fineness.mostLines, tolerances);
    return positions.empty() ? SegmentObject::Follow(fineness, tolerances) : positions;
}

// ITopologicalSegment2

HRESULT BezierCurve::IsDegenerate(VARIANT_BOOL* isDegenerate) {
    return Answer(isDegenerate, core_.IsNoLongerThan(CurrentTolerances().XYInForceOr(0)));
}

HRESULT BezierCurve::IsCounterClockwise(VARIANT_BOOL* isCounterClockwise) {
    return Answer(isCounterClockwise, Orientation(core_.from, core_.fromControl, core_.toControl) > 0);
}

// Also where it crosses itself, so that its parts meet at their ends only.
CurveCuts BezierCurve::MonotoneCuts() const {
    const auto& tolerances = Scope();
    if (core_.IsStraight(tolerances)) return {};
    SegmentTurns turns = core_.Turns(Axis::X);
    // It only stands upright for a moment, and goes on as before.
    if (turns.count == 2 && 100 * tolerances.xy >= Distance(turns.positions[0].point, turns.positions[1].point))
        turns = {};
    return CutsApart(core_, {turns, SelfCrossingOf(core_)}, tolerances.xy);
}

// IZEPHSegment2

HRESULT BezierCurve::ChordCountForDeviation(double maxDeviation, int32_t* count) {
    if (!count) return E_POINTER;
    *count = 0;
    if (core_.IsEmpty()) return Report<IZEPHSegment>(kEmptyGeometry);
    if (core_.IsNoLongerThan(0)) return Give(count, 1);
    return AtBoundary([&] { return Give(count, ChordCountLike(ArcAsLongAs(core_, Scope().xy), maxDeviation)); });
}

}  // namespace ZEPH
