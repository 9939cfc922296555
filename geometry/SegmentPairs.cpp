/*
 * Runs code written per segment kind on pairs of segments held as variants: where they meet, how
 * one turns into the next, and how two overlapping ones divide into pieces. The upper functions
 * work on plain values and take their tolerances as arguments. Those in operators check COM
 * arguments, read the interfaces into variants, call the upper functions and write the answers
 * back. Nothing is kept between calls.
 */
#include "geometry/SegmentPairs.h"

#include <cmath>

#include "geometry/Point.h"
#include "geometry/SegmentAttributes.h"
#include "platform/com/Boundary.h"
#include "runtime/Failures.h"
#include "runtime/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH {

// Intersections

SegmentIntersections IntersectAny(const AnySegment& a, uint32_t extensionA, const AnySegment& b, uint32_t extensionB,
                                  const Tolerances& tolerances) {
    return std::visit([&](const auto& first, const auto& second) {
        // Not each ordered pair of kinds has its own Intersect. Where this order has none, the
        // swapped one runs, and Exchanged hands the results back so that parameterA still belongs
        // to a.
        if constexpr (requires { Intersect(first, extensionA, second, extensionB, tolerances); }) {
            return Intersect(first, extensionA, second, extensionB, tolerances);
        } else {
            return Intersect(second, extensionB, first, extensionA, tolerances).Exchanged();
        }
    }, a, b);
}

// Turns

template <class First, class Next>
static uint32_t ClassifyTurnOf(const First& first, const Next& next, const Tolerances& tolerances) {
    const WKSPoint vertex = first.to;
    const double reach = first.Size() + next.Size();
    // The points lie along the tangents at the vertex, not at the far ends, so a curve is judged
    // by how it arrives or leaves and not by its chord.
    const WKSPoint before = vertex - first.Size() * first.DirectionAt(1),
                   after = vertex + next.Size() * next.DirectionAt(0);
    const Turn turn = ClassifyTurn(before, vertex, after, tolerances);
    if (turn == Turn::Left || turn == Turn::Right) return static_cast<uint32_t>(turn);

    // Seen along the first segment, how much further left the next one bends away. Going back, its left is the right.
    const double firstCurvature = first.CurvatureAt(1), nextCurvature = next.CurvatureAt(0);
    // A line followed by a curve of curvature 0.1 gives 0.1 when going straight on, which is left,
    // and -0.1 when turning back, which is right.
    const double left = turn == Turn::Straight ? nextCurvature - firstCurvature : -(nextCurvature + firstCurvature);
    const double tolerance = tolerances.XYInForceOr(reach * 1e-12);
    // A curve of curvature k departs from its tangent direction by about k * reach² / 8, the
    // height of an arc over its chord. With a difference of 0.1 and a reach of 4 that is 0.2;
    // within the tolerance the turn keeps its plain code without a side.
    if (tolerance >= std::abs(left) * reach * reach / 8) return static_cast<uint32_t>(turn);
    return static_cast<uint32_t>(turn) | static_cast<uint32_t>(left > 0 ? Turn::Left : Turn::Right);
}

uint32_t ClassifyTurn(const AnySegment& first, const AnySegment& next, const Tolerances& tolerances) {
    return std::visit([&](const auto& a, const auto& b) { return ClassifyTurnOf(a, b, tolerances); }, first, next);
}

// Overlaps

template <class S, class Other>
static std::optional<CutOverlap> CutOverlapOf(S segment, Other other, const Tolerances& tolerances) {
    using Owner = CutOverlap::Owner;
    const double tolerance = tolerances.XYInForceOr(0);
    const double length = segment.Length(), otherLength = other.Length();
    if (!HasValue(length) || !HasValue(otherLength)) return std::nullopt;
    // Where they lie on one another; the chords of arcs may point anywhere.
    const double common = other.Nearest(segment.from, Extension::BothCurves, tolerances).parameter;
    // Both must run the same way before places are compared. The segments came by value, so the
    // reversal stays in here, and the places further down are taken after it because parameters
    // count from the start.
    if (Dot(segment.DirectionAt(0), other.DirectionAt(common)) < 0) {
        const bool isUpright = tolerance >= std::abs(segment.from.x - segment.to.x);
        const bool otherIsUpright = tolerance >= std::abs(other.from.x - other.to.x);
        if (isUpright && !otherIsUpright) segment.Reverse();
        else other.Reverse();
    }

    CutOverlap cut;
    // No case adds more than three pieces, which is the room that MergeCollinear keeps for them.
    const auto add = [&](const auto& curve, const SegmentPlace& start, const SegmentPlace& end, Owner owner) {
        cut.pieces[cut.count++] = {curve.Stretch(start, end), owner};
    };
    const auto placeOn = [&](const auto& curve, const WKSPoint& p) {
        const NearestPlace nearest = curve.Nearest(p, Extension::None, tolerances);
        return SegmentPlace{nearest.parameter, nearest.point};
    };
    const auto near = [&](const WKSPoint& a, const WKSPoint& b) { return tolerance >= Distance(a, b); };

    const SegmentPlace start = placeOn(other, segment.from), end = placeOn(other, segment.to);
    // Ends that agree only within the tolerance are replaced by the point halfway between them.
    const WKSPoint commonFrom = Midpoint(segment.from, other.from), commonTo = Midpoint(segment.to, other.to);
    if (near(segment.from, other.from) || near(start.point, other.from)) {
        const bool isLonger = length > otherLength;
        const SegmentPlace otherEnd = placeOn(segment, other.to);
        // With the other ends together as well there is nothing to divide, and the result goes
        // back without pieces.
        if (near(segment.to, other.to) || (isLonger ? near(otherEnd.point, segment.to) : near(end.point, other.to)))
            return cut;
        if (isLonger) {
            cut.overlapCase = CutOverlap::CommonStartLonger;
            add(segment, {0, commonFrom}, otherEnd, Owner::Both);
            add(segment, otherEnd, {1, segment.to}, Owner::Segment);
        } else {
            cut.overlapCase = CutOverlap::CommonStartOtherLonger;
            add(other, {0, commonFrom}, end, Owner::Both);
            add(other, end, {1, other.to}, Owner::Other);
        }
        return cut;
    }
    // Where the segment ends, measured along the other. If the other is 10 long and the segment
    // starts at 4, a length of 3 gives 7 and lies within it, 6 gives 10 and shares its end, and 9
    // gives 13 and runs beyond it.
    const double segmentEnd = other.RatioAt(start.parameter) * otherLength + length;
    add(other, {0, other.from}, start, Owner::Other);
    if (tolerance >= std::abs(segmentEnd - otherLength)) {
        cut.overlapCase = CutOverlap::CommonEnd;
        add(other, start, {1, commonTo}, Owner::Both);
    } else if (segmentEnd < otherLength) {
        cut.overlapCase = CutOverlap::WithinOther;
        add(other, start, end, Owner::Both);
        add(other, end, {1, other.to}, Owner::Other);
    } else {
        cut.overlapCase = CutOverlap::BeyondOther;
        add(other, start, {1, other.to}, Owner::Both);
        // Past its end the other has no shape to cut, so the rest comes from the segment. It
        // starts exactly at other.to, where the shared piece stops.
        add(segment, {placeOn(segment, other.to).parameter, other.to}, {1, segment.to}, Owner::Segment);
    }
    return cut;
}

std::optional<CutOverlap> CutWhereTheyOverlap(const AnySegment& segment, const AnySegment& other,
                                              const Tolerances& tolerances) {
    return std::visit([&](const auto& a, const auto& b) { return CutOverlapOf(a, b, tolerances); }, segment, other);
}

namespace operators {

static bool IsEmpty(const AnySegment& segment) {
    return std::visit([](const auto& core) { return core.IsEmpty(); }, segment);
}

HRESULT TurnCode(ISegment* first, ISegment* next, uint32_t* code) {
    if (!first || !next || !code) return E_POINTER;
    const auto a = ReadSegment(first), b = ReadSegment(next);
    if (!a || !b) return E_NOTIMPL;
    // Without a direction there is no turn, so emptiness is an error here, while IntersectSegments
    // accepts it and finds nothing.
    if (IsEmpty(*a) || IsEmpty(*b)) return GEOMETRY_E_EMPTY;
    *code = ClassifyTurn(*a, *b, CurrentTolerances());
    return S_OK;
}

HRESULT IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB, int32_t capacity,
                          uint16_t* count, IPoint* const* points, double* ratiosA, double* ratiosB, uint32_t* touches,
                          bool* overlap) {
    // Cleared before any check, so that these hold defined values on each early return.
    if (count) *count = 0;
    if (touches) *touches = 0;
    if (overlap) *overlap = false;
    if (!a || !b) return E_POINTER;
    return AtBoundary([&] {
        const auto first = ReadSegment(a), second = ReadSegment(b);
        if (!first || !second) return E_NOTIMPL;
        const auto refuses = [](const AnySegment& segment, uint32_t extension) {
            return std::visit([](const auto& core) { return core.kType; }, segment) == GeometryTypeCode::BezierCurve &&
                   extension & Extension::BothCurves;
        };
        // Tested before emptiness: an empty Bezier curve with such an extension is still refused.
        if (refuses(*first, extensionA) || refuses(*second, extensionB)) return GEOMETRY_E_UNSUPPORTED_EXTENSION;
        if (IsEmpty(*first) || IsEmpty(*second)) return S_OK;

        const ToleranceScope tolerances(a, b);
        const SegmentIntersections meetings = IntersectAny(*first, extensionA, *second, extensionB, tolerances);
        const auto ratio = [](const AnySegment& segment, double parameter) {
            return std::visit([&](const auto& core) { return core.RatioAt(parameter); }, segment);
        };
        const auto found = meetings.Found();
        // With 3 meetings and a capacity of 2, two are written and count still says 3. A capacity
        // of 0 touches none of the arrays.
        for (int i = 0; i < std::min(capacity, static_cast<int32_t>(found.size())); ++i) {
            if (points) Check(points[i]->PutCoords(found[i].point.x, found[i].point.y));
            if (ratiosA) ratiosA[i] = ratio(*first, found[i].parameterA);
            if (ratiosB) ratiosB[i] = ratio(*second, found[i].parameterB);
        }
        if (count) *count = static_cast<uint16_t>(found.size());
        if (touches) *touches = meetings.Word() & IntersectionWord::TouchMask;
        if (overlap) *overlap = meetings.overlap;
        return found.empty() ? S_FALSE : S_OK;
    });
}

HRESULT ConstructTangentPoints(IMultipoint* target, ICurve* curve, IPoint* point) {
    if (!target || !curve || !point) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint from = PositionOf(point);
        const auto shape = ReadSegment(Query<ISegment>(curve).Get());
        // Emptied before the shape is judged, so a curve of the wrong kind also leaves no old
        // points in the target.
        Check(target->SetEmpty());
        if (!shape) return GEOMETRY_E_WRONG_KIND;
        if (IsEmpty(*shape) || ZEPH::IsEmpty(from)) return S_FALSE;
        const ToleranceScope tolerances(curve);
        const TangentPlaces tangents =
            std::visit([&](const auto& core) { return core.TangentsFrom(from, tolerances); }, *shape);
        const auto points = Query<IPointCollection>(target);
        for (int i = 0; i < tangents.count; ++i) {
            Check(points->AddPoint(Create<Point>(tangents.places[i].point).Get(), nullptr, nullptr));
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
            // A piece may have been cut from the other segment or have averaged ends, so its ends
            // are looked up by nearness. For a source from x = 10 to 0 and a piece from 4 to 7,
            // the ratios are 0.6 and 0.3, the larger one first.
            const auto ratio = [&](const WKSPoint& p) {
                return core.RatioAt(core.Nearest(p, Extension::None, tolerances).parameter);
            };
            return AttributesOfStretch(attributes, ratio(cut.from), ratio(cut.to), tolerances);
        },
        *shape, piece);
}

HRESULT MergeCollinear(ISegment* segment, ISegment* other, ISegment* attributeSource, ISegment** pieces,
                       int32_t* overlapCase) {
    if (!segment || !other || !pieces || !overlapCase) return E_POINTER;
    return AtBoundary([&] {
        const auto a = ReadSegment(segment), b = ReadSegment(other);
        if (!a || !b) return E_INVALIDARG;
        const Tolerances tolerances = CurrentTolerances();
        const auto cut = CutWhereTheyOverlap(*a, *b, tolerances);
        if (!cut) return E_FAIL;

        ComPtr<ISpatialReference> reference;
        Check(segment->GetSpatialReference(reference.Receive()));
        // Held here until all are made: if a later one fails, the earlier ones are released and
        // the caller's array is untouched.
        ComPtr<ISegment> made[3];
        for (int i = 0; i < cut->count; ++i) {
            const auto& [shape, owner] = cut->pieces[i];
            ISegment* const source = owner == CutOverlap::Owner::Segment ? segment
                                     : owner == CutOverlap::Owner::Other ? other : attributeSource;
            made[i] = NewSegment(shape, reference.Get(), AttributesFrom(source, shape, tolerances));
        }
        // The caller takes over these references. Entries from count onwards are not written, so
        // the caller must clear them beforehand to tell them apart.
        for (int i = 0; i < cut->count; ++i) pieces[i] = made[i].Detach();
        *overlapCase = cut->overlapCase;
        return S_OK;
    });
}

}  // namespace operators

}  // namespace ZEPH
