// All positions of a polycurve that are nearest to a point.

#include "geometry/base/HitAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/enumerators/CurvePointEnumerators.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurveEnds.h"
#include "math/search/IndexedShape.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static constexpr Failure kBadSearchRadius = InvalidArgument(349);

namespace {

struct NearPoint {
    PolySegment segment;
    WKSPoint point;
    double ratio;  // along the segment; beyond its ends on an extension
    SegmentSpan span;
    bool right;
    bool marked = false;  // all up to the next point is just as near
    bool isOnTheWay = false;

    double Along() const { return span.At(ratio); }
};

}  // namespace

// A curve that is nearest where it starts may be as near again later on, or all the way: an arc seen from its centre is.
// Its own search tells.
static void AddLaterPoints(std::vector<NearPoint>& positions, const PolycurveView& view, const WKSPoint& from,
                           const Tolerances& tolerances) {
    const NearPoint start = positions.back();
    const auto curve = RequiredInterface<ICurve3>(NewSegment(CoreOf(start.segment, tolerances), nullptr));
    ComPtr<IEnumPointAndDistance> found;
    Check(
        curve->QueryPointsAndDistances(0, kNoLimit, Create<Point>(from).Get(), VARIANT_TRUE, nullptr, found.Receive()));
    if (!found) return;
    ComPtr<IPoint> point;
    int32_t part = 0, segment = 0;
    VARIANT_BOOL isMarked = VARIANT_FALSE;
    for (bool isFirst = true; found->Next(point.Receive(), &part, &segment) == S_OK; isFirst = false) {
        if (isFirst) {
            positions.back().marked = found->IsMarked(&isMarked) == S_OK;
            continue;
        }
        double ratio = 0;
        Check(found->GetDistanceAlong(&ratio));
        // A vertex belongs to the segment that starts there.
        if (ratio == 1 && !start.segment.isLast) continue;
        NearPoint later = start;
        later.point = PositionOf(point.Get());
        later.ratio = ratio;
        VARIANT_BOOL isRight = VARIANT_FALSE;
        Check(found->IsRightSide(&isRight));
        const NearestPosition there{later.point, ratio, Distance(from, later.point), isRight != VARIANT_FALSE};
        later.right = IsRightOf(view, start.segment, there, from, tolerances);
        positions.push_back(later);
    }
}

// A line that has passed its nearest point, or still comes to it, can be as near within the tolerance at the vertex beside it.
// That is the same pass, and no position of its own.
static void DropVerticesOnTheWay(std::vector<NearPoint>& positions, const WKSPoint& from, double distance,
                                 const Tolerances& tolerances) {
    const auto staysNearToItsEnd = [&](const NearPoint& position) {
        return VisitCore(position.segment, tolerances, [&](const auto& core) {
            return distance >= Distance(from, core.PointAt(core.ParameterAt((position.ratio + 1) / 2)));
        });
    };
    for (size_t i = 1; i < positions.size(); ++i) {
        NearPoint &here = positions[i - 1], &next = positions[i];
        const bool isSameSegment = here.segment.vertex == next.segment.vertex;
        if (isSameSegment && here.ratio == 1 && next.ratio > 1) here.isOnTheWay = true;
        if (next.ratio != 0) continue;
        next.isOnTheWay =
            isSameSegment ? here.ratio < 0
                          : here.segment.vertex + 1 == next.segment.vertex && !here.marked && staysNearToItsEnd(here);
    }
    std::erase_if(positions, [](const NearPoint& position) { return position.isOnTheWay; });
}

HRESULT PolyBase::QueryPointsAndDistances(uint32_t extension, double searchRadius, IPoint* query, VARIANT_BOOL asRatio,
                                          double* distanceFrom, IEnumPointAndDistance** nearest) {
    if (!query || !nearest) return E_POINTER;
    *nearest = nullptr;
    if (distanceFrom) *distanceFrom = kNoValue;
    if (searchRadius < 0 && searchRadius != -1) return Report<ICurve3>(kBadSearchRadius);
    return AtBoundary([&]() -> HRESULT {
        const WKSPoint from = PositionOf(query, Reference());
        const ToleranceScope tolerances(This());
        const double tolerance = tolerances.XYInForceOr(0);
        const PolycurveView& view = View();
        if (store_.SegmentCount() == 0 || ZEPH::IsEmpty(from)) return S_OK;

        const IndexedShape shape(view, store_.Index().For(view, tolerances), IndexedShape::Kind::Curves);
        double least = FindNearest(shape, from, ReachOf(searchRadius) + tolerance, tolerances).distance;
        const PolySegment first = OuterSegment(view, false, Measure::Plane, tolerances),
                          last = OuterSegment(view, true, Measure::Plane, tolerances);
        const auto beyond = [&](const PolySegment& segment, uint32_t ends) {
            return VisitCore(segment, tolerances, [&](const auto& core) {
                const NearestPosition position = core.Nearest(from, extension & ends, tolerances);
                return position.parameter < 0 || position.parameter > 1 ? position : NearestPosition{};
            });
        };
        const NearestPosition before = beyond(first, ExtendTangentAtStart | ExtendCurveAtStart);
        const NearestPosition after = beyond(last, ExtendTangentAtEnd | ExtendCurveAtEnd);
        for (const NearestPosition& position : {before, after}) {
            if (position.distance <= ReachOf(searchRadius)) least = std::min(least, position.distance);
        }
        if (!(least < kNoLimit)) return S_OK;

        std::vector<NearPoint> positions;
        const DistanceIndex* const along = store_.Distances().Index(view, Measure::Plane, tolerances);
        const auto spanOf = [&](const PolySegment& segment, double length) {
            return along ? SegmentSpan{along->OfVertex(segment.vertex), along->OfVertex(segment.vertex + 1), length}
                         : SpanOf(view, segment, Measure::Plane, tolerances);
        };
        const WKSEnvelope window = Expanded({from.x, from.y, from.x, from.y}, least + tolerance);
        const auto addTo = [&](const PolySegment& segment, const NearestPosition& position) {
            if (!(position.distance <= least + tolerance)) return;
            const auto [ratio, length] = VisitCore(segment, tolerances, [&](const auto& core) {
                return std::pair(core.RatioAt(position.parameter), core.Length());
            });
            positions.push_back({segment, position.point, ratio, spanOf(segment, length),
                                 IsRightOf(view, segment, position, from, tolerances)});
            if (position.parameter == 0 && !segment.IsLine()) AddLaterPoints(positions, view, from, tolerances);
        };
        addTo(first, before);
        for (const uint32_t vertex : ElementsNear(shape, window)) {
            const PolySegment segment = SegmentFrom(view, vertex);
            const NearestPosition position = VisitCore(
                segment, tolerances, [&](const auto& core) { return core.Nearest(from, ExtendNowhere, tolerances); });
            // A vertex belongs to the segment that starts there.
            if (position.parameter < 1 || segment.isLast) addTo(segment, position);
        }
        addTo(last, after);
        DropVerticesOnTheWay(positions, from, least + tolerance, tolerances);
        // Where segments are shorter than the tolerance, several of their points are one.
        const auto isSame = [&](const NearPoint& a, const NearPoint& b) {
            return a.segment.part == b.segment.part && 10 * tolerance >= b.Along() - a.Along();
        };
        positions.erase(std::unique(positions.begin(), positions.end(), isSame), positions.end());

        const double length = store_.Distances().Length(view, Measure::Plane, tolerances);
        std::vector<FoundPoint> found;
        for (const NearPoint& position : positions) {
            const double ratio = std::clamp(position.ratio, 0.0, 1.0);
            const SegmentAttributeBlock values =
                AttributesOfStretch(AttributesOf(view, position.segment), ratio, ratio);
            const auto [part, segment] = store_.FromView(position.segment.part, position.segment.index);
            found.push_back({.point = Create<Point>(position.point, values.from, Reference()),
                             .part = static_cast<int32_t>(part),
                             .segment = static_cast<int32_t>(segment),
                             .distanceAlong = asRatio && length > 0 ? position.Along() / length : position.Along(),
                             .right = position.right,
                             .marked = position.marked});
        }
        if (distanceFrom) *distanceFrom = least;
        *nearest = EnumerateFoundPoints(std::move(found)).Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
