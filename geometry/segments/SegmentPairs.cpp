/*
 * Compares two segments by shape: which way one turns into the next, how two that run on one
 * another are cut into shared and single pieces, and where two meet; it also finds the points
 * where tangents from a given point touch a curve. The functions in `operators` take COM segments,
 * read them into plain cores and let `std::visit` pick the code for the pair of kinds. The static
 * helpers work on those cores alone, with the tolerances handed to them. Results go back as codes,
 * points or newly made segments, and `HRESULT` values other than `S_OK` tell apart no corner, no
 * point and unsuitable input.
 */
#include "geometry/base/PointAnswers.h"
#include "geometry/segments/SegmentPairs.h"

#include <cmath>

#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "geometry/segments/SegmentAttributes.h"
#include "platform/com/Boundary.h"
#include "runtime/Failures.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH {

// Turns

// From the point `end` on the first segment into the point `start` on the next.
template <class First, class Next>
static uint32_t ClassifyTurnAt(const First& first, double end, const Next& next, double start,
                               const Tolerances& tolerances) {
    // The corner is moved to the origin: one point lies a segment's size back along the first
    // tangent, the other as far ahead along the next. So only the directions at the corner count
    // here, and a bend further along cannot disturb the answer.
    const SegmentTurn turn =
        ClassifyTurn(-first.Size() * first.DirectionAt(end), {0, 0}, next.Size() * next.DirectionAt(start), tolerances);
    // A clear left or right is final. Only tangents that run straight on or back need the
    // curvatures below.
    if (turn == TurnLeft || turn == TurnRight) return turn;

    // Seen along the first segment, how much further left the next one bends away. Going back, its left is the right.
    const double firstCurvature = first.CurvatureAt(end), nextCurvature = next.CurvatureAt(start);
    // Positive means left. After a line with curvature 0, an arc with curvature 0.1 gives 0.1 when
    // it goes straight on, but -0.1 when it goes back, because it then bends to the right as seen
    // along the first segment.
    const double left = turn == TurnStraight ? nextCurvature - firstCurvature : -(nextCurvature + firstCurvature);
    const double reach = first.Size() + next.Size(), tolerance = tolerances.XYInForceOr(reach * 1e-12);
    // Curvature times length squared over 8 is about the height of an arc above its chord. With a
    // difference of 0.1 and a reach of 2 that is 0.1 * 4 / 8 = 0.05, which counts only above the
    // tolerance. Written as a negation, the test also lets NaN end here with the plain code.
    if (!(std::abs(left) * reach * reach / 8 > tolerance)) return turn;
    // The side is added to the straight or backward code and does not replace it, so callers can
    // still see that the tangents were parallel.
    return turn | (left > 0 ? TurnLeft : TurnRight);
}

// The segments need not join. When they do not, both run on along their curves, and the turn is
// taken where they meet nearest to the end of the first.
std::optional<uint32_t> ClassifyTurn(const LineOrArc& first, const LineOrArc& next, const Tolerances& tolerances) {
    return std::visit(
        [&](const auto& a, const auto& b) -> std::optional<uint32_t> {
            if (a.to == b.from) return ClassifyTurnAt(a, 1, b, 0, tolerances);
            const SegmentIntersections met = IntersectAny(first, ExtendBothCurves, next, ExtendBothCurves, tolerances);
            // Two lines without a common point have no corner, so there is no code at all;
            // `TurnCode` passes that on as `kNoCorner`.
            if (met.Count() == 0 && a.kType == GeometryTypeCode::Line && b.kType == a.kType) return std::nullopt;
            // Other pairs that do not meet, and pairs on one carrier, have no single corner
            // either. They are judged by their directions at the end of the first and the start of
            // the next, as if the gap were closed.
            if (met.Count() == 0 || met.sameCarrier) return ClassifyTurnAt(a, 1, b, 0, tolerances);
            const auto fromGap = [&](const SegmentIntersection& intersection) {
                return Distance(intersection.point, a.to);
            };
            // There is at least one point here, which `std::ranges::min` needs. The parameters of
            // the corner may lie outside 0 to 1, as both segments were extended.
            const SegmentIntersection corner = std::ranges::min(met.Found(), {}, fromGap);
            return ClassifyTurnAt(a, corner.parameterA, b, corner.parameterB, tolerances);
        },
        first, next);
}

// Overlaps

template <class S>
static SegmentPosition PositionOn(const S& curve, const WKSPoint& p, const Tolerances& tolerances) {
    // The search is held to the curve itself, so a point beyond an end gets that end.
    // `CutOverlapOf` relies on this when it compares the results with the ends.
    NearestPosition nearest = curve.Nearest(p, ExtendNowhere, tolerances);
    // The pieces of an upright or level line stay so to the last digit.
    if constexpr (std::same_as<S, LineCore>) {
        if (curve.from.x == curve.to.x) nearest.point.x = curve.from.x;
        if (curve.from.y == curve.to.y) nearest.point.y = curve.from.y;
    }
    return {nearest.parameter, nearest.point};
}

// Makes both run the same way. The chords of curves may point anywhere: what counts is where they lie on one another.
static void RunAlike(auto& segment, auto& other, double tolerance, const Tolerances& tolerances) {
    // The start of the segment may lie off the other one, so the other is extended here; otherwise
    // its direction would be taken at an end and not beside that start.
    const double common = other.Nearest(segment.from, ExtendBothCurves, tolerances).parameter;
    if (!(Dot(segment.DirectionAt(0), other.DirectionAt(common)) < 0)) return;
    const auto isUpright = [&](const auto& curve) { return tolerance >= std::abs(curve.from.x - curve.to.x); };
    if (isUpright(segment) && !isUpright(other)) segment.Reverse();
    else other.Reverse();
}

// Takes both shapes by value because `RunAlike` may reverse one of them; the caller's shapes stay
// as they are. The pieces follow one another in the common direction, at most three of them, each
// with the owner whose attributes it should bear.
template <class S, class Other>
static std::optional<CutOverlap> CutOverlapOf(S segment, Other other, const Tolerances& tolerances) {
    using Owner = CutOverlap::Owner;
    if (segment.IsEmpty() || other.IsEmpty()) return std::nullopt;
    const double length = segment.Length(), otherLength = other.Length();
    if (!HasValue(length) || !HasValue(otherLength)) return std::nullopt;
    // Without an XY tolerance in force, a tiny share of both lengths takes its place, so that
    // rounding alone does not make ends differ.
    const double tolerance = tolerances.XYInForceOr(1e-14 * (length + otherLength));
    RunAlike(segment, other, tolerance, tolerances);

    CutOverlap cut;
    const auto add = [&](const auto& curve, const SegmentPosition& start, const SegmentPosition& end, Owner owner) {
        cut.pieces[cut.count++] = {curve.Stretch(start, end), owner};
    };
    const auto near = [&](const WKSPoint& a, const WKSPoint& b) { return tolerance >= Distance(a, b); };

    const SegmentPosition start = PositionOn(other, segment.from, tolerances),
                          end = PositionOn(other, segment.to, tolerances);
    const SegmentPosition otherEnd = PositionOn(segment, other.to, tolerances);
    // Ends that agree only within the tolerance are replaced by their midpoint, so neither
    // segment's version is preferred.
    const WKSPoint commonFrom = Midpoint(segment.from, other.from), commonTo = Midpoint(segment.to, other.to);
    if (near(segment.from, other.from) || near(start.point, other.from)) {
        const bool isLonger = length > otherLength;
        const bool endAlike = isLonger ? near(otherEnd.point, segment.to) : near(end.point, other.to);
        // When both ends agree there is nothing to cut: the answer holds no pieces, which differs
        // from `std::nullopt` for input that cannot be cut.
        if (endAlike || near(segment.to, other.to)) return cut;
        // With a segment from 0 to 10 and another from 0 to 4, the stretch 0 to 4 belongs to both
        // and 4 to 10 to the segment alone.
        if (isLonger) {
            cut.overlapCase = OverlapCase::CommonStartLonger;
            add(segment, {0, commonFrom}, otherEnd, Owner::Both);
            add(segment, otherEnd, {1, segment.to}, Owner::Segment);
        } else {
            cut.overlapCase = OverlapCase::CommonStartOtherLonger;
            add(other, {0, commonFrom}, end, Owner::Both);
            add(other, end, {1, other.to}, Owner::Other);
        }
        return cut;
    }
    // How far along the other one the segment ends, as a length. `RatioAt` comes first because a
    // curve's parameter need not grow evenly with its length. If the other runs from 0 to 10 and
    // the segment from 3 to 7, this is 0.3 * 10 + 4 = 7, which lies within; a segment from 6 to 14
    // gives 0.6 * 10 + 8 = 14, which lies beyond.
    const double segmentEnd = other.RatioAt(start.parameter) * otherLength + length;
    add(other, {0, other.from}, start, Owner::Other);
    if (tolerance >= std::abs(segmentEnd - otherLength) || near(segment.to, other.to)) {
        cut.overlapCase = OverlapCase::CommonEnd;
        add(other, start, {1, commonTo}, Owner::Both);
    } else if (segmentEnd < otherLength) {
        cut.overlapCase = OverlapCase::WithinOther;
        add(other, start, end, Owner::Both);
        add(other, end, {1, other.to}, Owner::Other);
    } else {
        cut.overlapCase = OverlapCase::BeyondOther;
        add(other, start, {1, other.to}, Owner::Both);
        // The parameter is the segment's but the point is the other's own end, so this piece
        // starts exactly where the shared one stops.
        add(segment, {otherEnd.parameter, other.to}, {1, segment.to}, Owner::Segment);
    }
    return cut;
}

std::optional<CutOverlap> CutWhereTheyOverlap(const AnySegment& segment, const AnySegment& other,
                                              const Tolerances& tolerances) {
    return std::visit([&](const auto& a, const auto& b) { return CutOverlapOf(a, b, tolerances); }, segment, other);
}

namespace operators {

HRESULT TurnCode(ISegment* first, ISegment* next, uint32_t* code) {
    constexpr HRESULT kNoCorner = 0x203;  // a success, but there is no code
    if (!first || !next || !code) return E_POINTER;
    VARIANT_BOOL isEmpty = VARIANT_FALSE;
    // The returned `HRESULT` tells whether a segment is empty, not the flag, which the second call
    // may overwrite.
    if (first->IsEmpty(&isEmpty) == S_OK || next->IsEmpty(&isEmpty) == S_OK) return GEOMETRY_E_EMPTY;
    const auto a = ReadLineOrArc(first), b = ReadLineOrArc(next);
    if (!a || !b) return E_NOTIMPL;
    const auto turn = ClassifyTurn(*a, *b, CurrentTolerances());
    // Without a corner `code` keeps its old value, so callers must look at the result before they
    // read it.
    if (turn) *code = *turn;
    return turn ? S_OK : kNoCorner;
}

// A Bezier curve runs on only along its tangents.
static bool Refuses(const AnySegment& segment, uint32_t extension) {
    return std::holds_alternative<BezierCore>(segment) && extension & ExtendBothCurves;
}

// Two elliptic arcs are always asked in one order, so that their points are the same whichever comes first.
static bool IsAskedSecond(const AnySegment& segment, const AnySegment& other) {
    const auto *a = std::get_if<EllipticArcCore>(&segment), *b = std::get_if<EllipticArcCore>(&other);
    // clang-format off
    const auto key = [](const EllipticArcCore& arc) {
        // The keys are compared number by number, the centre first. If the centres have x = 2 and
        // x = 1, the arc with 1 is asked first in either call. Equal keys leave the order as it
        // is.
        const auto& [center, semiMajor, ratio, rotation] = arc.ellipse;
        return std::array{center.x, center.y, arc.from.x, arc.from.y, arc.to.x, arc.to.y, ratio, semiMajor, rotation,
                          arc.sweep};
    };
    // clang-format on
    return a && b && key(*b) < key(*a);
}

// Of two arcs on one circle, one goes on where the other stops.
static bool IsJoint(const SegmentIntersection& intersection, const CircularArcCore& a, const CircularArcCore& b) {
    const auto isEnd = [](double parameter) { return parameter == 0 || parameter == 1; };
    if (!isEnd(intersection.parameterA) || !isEnd(intersection.parameterB)) return false;
    if (a.IsFullCircle() || b.IsFullCircle()) return true;
    // Arcs that turn the same way join end to start, with parameters 1 and 0; arcs that turn
    // opposite ways join end to end or start to start, with equal parameters. A full circle has
    // both ends in one place, so either combination is a joint.
    return (intersection.parameterA != intersection.parameterB) == (a.IsCounterClockwise() == b.IsCounterClockwise());
}

// Arcs of one circle meet at their joints, whether they overlap elsewhere or not, and on their tangents. Running on
// along the circle brings no further point.
static SegmentIntersections PointsOnOneCircle(const SegmentIntersections& intersections, const CircularArcCore& a,
                                              uint32_t extensionA, const CircularArcCore& b, uint32_t extensionB) {
    SegmentIntersections points;
    points.overlap = intersections.overlap;
    const auto isWithin = [](double parameter, uint32_t extension) {
        // `HeldBack` limits a parameter to what the extension allows; one that comes back
        // unchanged was within it already.
        return HeldBack(parameter, extension) == parameter;
    };
    const auto isOnTangent = [&](double parameter, uint32_t extension) {
        return !isWithin(parameter, ExtendNowhere) && isWithin(parameter, extension & ExtendBothTangents);
    };
    for (const SegmentIntersection& intersection : intersections.Found()) {
        const bool isOnBoth =
            isWithin(intersection.parameterA, ExtendNowhere) && isWithin(intersection.parameterB, ExtendNowhere);
        // Beside an overlap, a touching point that is no joint only marks where the common stretch
        // stops, and is dropped.
        const bool isPoint = !intersections.overlap || !intersection.touches || IsJoint(intersection, a, b);
        if (isPoint && isOnBoth) points.Add(intersection);
    }
    // This has to come before the tangent points are added, since only points on the arcs
    // themselves are counted. Two arcs that share one end touch there; two half circles that share
    // both ends keep their marks as they came.
    if (points.Count() == 1 && !points.overlap) points.Found()[0].touches = true;
    for (const SegmentIntersection& intersection : intersections.Found()) {
        if (isOnTangent(intersection.parameterA, extensionA) || isOnTangent(intersection.parameterB, extensionB)) {
            points.Add(intersection);
        }
    }
    return points;
}

// A `CircularArcCore` can also have another form, such as a line, and then gives null. The pointer
// leads into the given segment and must not outlive it.
static const CircularArcCore* RoundArcOf(const AnySegment& segment) {
    const auto* arc = std::get_if<CircularArcCore>(&segment);
    return arc && arc->form == CircularArcCore::Form::Arc ? arc : nullptr;
}

// A line has no stretch in common with what bends to one side, however near it stays.
static bool AreLineAndArc(const AnySegment& line, const AnySegment& arc) {
    const auto* flat = std::get_if<CircularArcCore>(&line);
    const bool isLine = flat ? flat->form == CircularArcCore::Form::Line : std::holds_alternative<LineCore>(line);
    return isLine && (RoundArcOf(arc) || std::holds_alternative<EllipticArcCore>(arc));
}

// Kernels also tell where a common stretch ends. To callers, those are no points of intersection.
static SegmentIntersections SinglePoints(const AnySegment& a, uint32_t extensionA, const AnySegment& b,
                                         uint32_t extensionB, const Tolerances& tolerances) {
    // After asking in the other order, `Exchanged` gives the parameters back to the right
    // segments.
    SegmentIntersections intersections = IsAskedSecond(a, b)
                                             ? IntersectAny(b, extensionB, a, extensionA, tolerances).Exchanged()
                                             : IntersectAny(a, extensionA, b, extensionB, tolerances);
    if (!intersections.sameCarrier) return intersections;
    if (RoundArcOf(a) && RoundArcOf(b)) {
        return PointsOnOneCircle(intersections, *RoundArcOf(a), extensionA, *RoundArcOf(b), extensionB);
    }
    // The overlap flag stays when the points go, so `IntersectSegments` can answer `S_FALSE` and
    // still report an overlap.
    if (intersections.overlap && !AreLineAndArc(a, b) && !AreLineAndArc(b, a)) intersections.RemovePoints();
    return intersections;
}

HRESULT IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB, int32_t capacity,
                          uint16_t* count, IPoint* const* points, double* ratiosA, double* ratiosB, uint32_t* touches,
                          bool* overlap) {
    // The outputs are optional and are cleared before the first check, so early returns leave a
    // count of 0.
    if (count) *count = 0;
    if (touches) *touches = 0;
    if (overlap) *overlap = false;
    if (!a || !b) return E_POINTER;
    return AtBoundary([&] {
        const auto reference = SpatialReferenceOf(*a);
        // The second segment is brought into the reference of the first, in which the points are
        // also given back.
        const auto other = SegmentIn(b, reference.Get());
        const auto first = ReadSegment(a), second = ReadSegment(other.Get());
        if (!first || !second) return E_NOTIMPL;
        // An empty segment gives `S_OK` with no points, whereas two shapes that do not meet give
        // `S_FALSE`.
        if (IsEmpty(*first) || IsEmpty(*second)) return S_OK;
        if (Refuses(*first, extensionA) || Refuses(*second, extensionB)) return GEOMETRY_E_UNSUPPORTED_EXTENSION;

        const ToleranceScope tolerances(a, other.Get());
        const SegmentIntersections intersections = SinglePoints(*first, extensionA, *second, extensionB, tolerances);
        const auto ratio = [](const AnySegment& segment, double parameter) {
            return std::visit([&](const auto& core) { return core.RatioAt(parameter); }, segment);
        };
        const auto found = intersections.Found();
        // At most `capacity` points are written, but `count` tells how many there are: with room
        // for 2 and 3 found, two are filled and the count is 3.
        for (int i = 0; i < std::min(capacity, static_cast<int32_t>(found.size())); ++i) {
            if (points && !points[i]) return E_POINTER;
            if (points) PutPosition(*points[i], found[i].point, reference.Get());
            if (ratiosA) ratiosA[i] = ratio(*first, found[i].parameterA);
            if (ratiosB) ratiosB[i] = ratio(*second, found[i].parameterB);
        }
        if (count) *count = static_cast<uint16_t>(found.size());
        // Dividing by the flag of point 0 moves the touch bits down, so that point 0 has the
        // lowest one.
        if (touches) *touches = (intersections.Word() & IntersectionWord::TouchMask) / IntersectionWord::Touch(0);
        if (overlap) *overlap = intersections.overlap;
        return found.empty() ? S_FALSE : S_OK;
    });
}

HRESULT ConstructTangentPoints(IMultipoint* target, ICurve* curve, IPoint* point) {
    if (!target || !curve || !point) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint from = PositionOf(point, SpatialReferenceOf(*curve).Get());
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        // The target is emptied before the curve is examined, so no old points remain when the
        // input is empty or of the wrong kind.
        Check(target->SetEmpty());
        Check(curve->IsEmpty(&isEmpty));
        if (isEmpty || ZEPH::IsEmpty(from)) return S_FALSE;
        const auto shape = ReadSegment(Query<ISegment>(curve).Get());
        if (!shape) return GEOMETRY_E_WRONG_KIND;
        const ToleranceScope tolerances(curve);
        const TangentPoints tangents =
            std::visit([&](const auto& core) { return core.TangentsFrom(from, tolerances); }, *shape);
        const auto points = Query<IPointCollection>(target);
        // A point without tangents, such as one inside a circle, leaves the target empty and still
        // gives `S_OK`.
        for (int i = 0; i < tangents.count; ++i) {
            Check(points->AddPoint(Create<Point>(tangents.positions[i].point).Get(), nullptr, nullptr));
        }
        return S_OK;
    });
}

// The source's attributes where it is nearest to the ends of the piece.
static SegmentAttributeBlock AttributesFrom(ISegment* source, const AnySegment& piece, const Tolerances& tolerances) {
    const auto shape = ReadSegment(source);
    if (!shape) return {};
    const SegmentAttributeBlock attributes = AttributesOf(source);
    return std::visit(
        [&](const auto& core, const auto& cut) {
            const auto ratioAt = [&](double parameter) {
                return core.RatioAt(core.Nearest(cut.PointAt(parameter), ExtendNowhere, tolerances).parameter);
            };
            // Where a closed source starts it also ends; the middle of the piece tells which is meant.
            const bool isClosed = core.from == core.to;
            // On a closed source, the nearest position to its start may come out as 0 where 1 is
            // meant. For the last quarter of a circle the ratios are 0.75 and 0, with the middle
            // at 0.875; as that exceeds 0.75, the 0 becomes 1. For the first quarter, 0.125 does
            // not exceed 0.25, and 0 stays.
            double from = ratioAt(0), to = ratioAt(1);
            if (isClosed && to == 0 && ratioAt(0.5) > from) to = 1;
            else if (isClosed && from == 0 && ratioAt(0.5) > to) from = 1;
            return AttributesOfStretch(attributes, from, to);
        },
        *shape, piece);
}

// `pieces` needs room for three segments. How many were written is not returned; it follows from
// `overlapCase`. Both shapes are compared in the coordinates they have, and the pieces get the
// reference of `segment`.
HRESULT MergeCollinear(ISegment* segment, ISegment* other, ISegment* attributeSource, ISegment** pieces,
                       OverlapCase* overlapCase) {
    if (!segment || !other || !pieces || !overlapCase) return E_POINTER;
    return AtBoundary([&] {
        const auto a = ReadSegment(segment), b = ReadSegment(other);
        if (!a || !b) return E_INVALIDARG;
        const Tolerances tolerances = CurrentTolerances();
        const auto cut = CutWhereTheyOverlap(*a, *b, tolerances);
        if (!cut) return E_FAIL;

        ComPtr<ISpatialReference> reference;
        Check(segment->GetSpatialReference(reference.Receive()));
        ComPtr<ISegment> made[3];
        for (int i = 0; i < cut->count; ++i) {
            const auto& [shape, owner] = cut->pieces[i];
            // A stretch of one segment alone keeps that segment's attributes; only the shared
            // stretch takes those of `attributeSource`.
            ISegment* const source = owner == CutOverlap::Owner::Segment ? segment
                                     : owner == CutOverlap::Owner::Other ? other
                                                                         : attributeSource;
            made[i] = NewSegment(shape, reference.Get(), AttributesFrom(source, shape, tolerances));
        }
        // Pieces are handed out only once all of them are made, so a failure on the way leaves the
        // caller's array untouched and releases what was made.
        for (int i = 0; i < cut->count; ++i) pieces[i] = made[i].Detach();
        *overlapCase = cut->overlapCase;
        return S_OK;
    });
}

}  // namespace operators

}  // namespace ZEPH
