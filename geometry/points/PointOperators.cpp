// What a point can tell of itself and others without the common operator bodies; for those, see OperatorLayers.h.

#include <cmath>

#include "geometry/base/HitAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "geometry/base/SightLine.h"
#include "math/base/Points.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

// IRelationalOperator

HRESULT Point::Equals(IGeometry* other, VARIANT_BOOL* result) {
    // Past this check the result is false until proven otherwise, so the S_FALSE answers below
    // leave it defined.
    if (!other || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    const auto point = Query<IPoint>(other);
    if (!point) return S_FALSE;
    // The same object equals itself without a look at references or coordinates, even when it is
    // empty.
    if (point.Get() == This()) return Answer(result, true);
    return AtBoundary([&] {
        // Points in different references are not projected to be compared: they count as unequal.
        if (!SpatialReferencesEqual(reference_.Get(), SpatialReferenceOf(*point).Get())) return S_FALSE;
        const WKSPoint theirs = PositionOf(point.Get());
        // Two empty points are equal, and an empty one equals no other. This must be settled
        // before distances are measured.
        if (empty_ || ZEPH::IsEmpty(theirs)) return Answer(result, empty_ && ZEPH::IsEmpty(theirs));
        const ToleranceScope tolerances(reference_.Get(), 0);
        const double apart = std::hypot(position_.x - theirs.x, position_.y - theirs.y);
        // Equal coordinates suffice whatever the tolerance. Otherwise the distance decides: with a
        // tolerance of 0.001, points 0.0003 and 0.0004 apart in x and y are 0.0005 from each other
        // and so equal.
        return Answer(result, position_ == theirs || tolerances.xy >= apart);
    });
}

// The boundary of an envelope counts as inside, that of anything else does not.
HRESULT Point::Within(IGeometry* other, VARIANT_BOOL* result) {
    if (!other || !result) return E_POINTER;
    return AtBoundary([&] {
        const bool isEnvelope = GeometryTypeOf(*other) == GeometryTypeCode::Envelope;
        // The roles are swapped: being within the other is asked as the other containing this
        // point.
        return operators::Contains(other, This(), isEnvelope ? ContainsMode::Closed : ContainsMode::Strict, result);
    });
}

// IProximityOperator and IProximityOperator3D. From wherever one asks, the nearest point is this one.

HRESULT Point::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    // The query must be given, but its position is not read.
    if (!query || !nearest) return E_POINTER;
    return AtBoundary([&] { return RequiredInterface<IClone>(nearest)->Assign(this); });
}

HRESULT Point::QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) {
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return QueryNearestPoint(query, extension, nearest);
}

// ITopologicalOperator and ITopologicalOperator6

// A circle, or the point itself when the distance is within the tolerance, or lost in the coordinates.
HRESULT Point::Buffer(double distance, IGeometry** buffer) {
    return GiveMade(buffer, [&]() -> ComPtr<IGeometry> {
        // A radius whose square overflows is refused: 1e200 squared is beyond the largest double.
        // Negative distances and NaN pass this test and end as a copy of the point.
        if (distance > 0 && !std::isfinite(distance * distance)) {
            throw FailedCall{Report<ITopologicalOperator>(kOutOfBounds)};
        }
        const ToleranceScope tolerances(reference_.Get(), 0);
        // 2^-50 of the larger coordinate. At a coordinate of 2^50 this is 1, so a distance of 1
        // there gives a copy and no circle.
        const double rounding = 0x1p-50 * std::max(std::abs(position_.x), std::abs(position_.y));
        // With the negation a NaN rounding does not rule out the area, and the tolerance alone
        // decides.
        const bool hasArea = distance > tolerances.xy && !(distance <= rounding);
        if (!hasArea) return Copy();
        auto circle = NewGeometry(CLSID_Polygon, reference_.Get());
        // An empty point has no centre, so a distance large enough for an area gives it an empty
        // polygon.
        if (!empty_) Check(RequiredInterface<ISegmentCollection>(circle)->SetCircle(This(), distance));
        return circle;
    });
}

HRESULT Point::ConvexHull(IGeometry** hull) {
    return GiveMade(hull, [&] { return Copy(); });
}

// The point is its own result here: it stays as it is when inside and becomes empty when outside.
HRESULT Point::Clip(IEnvelope* envelope) { return QueryClipped(envelope, This()); }

HRESULT Point::QueryClipped(IEnvelope* envelope, IGeometry* result) {
    if (!envelope || !result) return E_POINTER;
    return AtBoundary([&] {
        VARIANT_BOOL isInside = VARIANT_FALSE;  // or on the edge, so that neighbouring windows lose nothing
        Check(operators::Contains(envelope, This(), ContainsMode::Closed, &isInside));
        return isInside ? RequiredInterface<IClone>(result)->Assign(this) : result->SetEmpty();
    });
}

HRESULT Point::Boundary(IGeometry** boundary) {
    // A point has no boundary, which is told by a multipoint without points, in the same
    // reference.
    return GiveMade(boundary, [&] { return NewGeometry(CLSID_Multipoint, reference_.Get()); });
}

HRESULT Point::ConstructUnionEx(IEnumGeometry*, VARIANT_BOOL) {
    constexpr Failure kPointHoldsNoUnion{GEOMETRY_E_POINT_CANNOT_HOLD_UNION, 212};
    return Report<ITopologicalOperator>(kPointHoldsNoUnion);
}

// IHitTest and IHitTest3D

HRESULT Point::AnswerHit(double distance, double searchRadius, const HitAnswers& answers) {
    // A distance exactly at the reach is a hit. A NaN distance compares false and is a miss.
    const bool isHit = ReachOf(searchRadius) >= distance;
    if (!isHit) return S_FALSE;
    return AtBoundary([&] {
        if (answers.point) Check(RequiredInterface<IClone>(answers.point)->Assign(this));
        // A lone point has one part and one vertex, so both indexes are 0.
        return answers.Tell(distance, 0, 0);
    });
}

HRESULT Point::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    // These are reset before the early returns, so a miss does not leave old answers behind. The
    // side stays false even for a hit.
    if (rightSide) *rightSide = VARIANT_FALSE;
    if (hit) *hit = VARIANT_FALSE;
    if (empty_ || !(hitParts & kHitPartsOfPoints)) return S_FALSE;
    return AtBoundary([&] {
        // The query is brought into the reference of this point first, or the difference would mix
        // two systems.
        const WKSPoint way = PositionOf(query, reference_.Get()) - position_;
        const HitAnswers answers{hitPoint, hitDistance, partIndex, segmentIndex, hit};
        return AnswerHit(std::hypot(way.x, way.y), searchRadius, answers);
    });
}

HRESULT Point::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                         int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    // Awareness is checked even before the null query, so an unaware point reports that first.
    if (!IsAwareOf(kVertexZ)) return Report<IHitTest3D>(kNotZAware);
    if (!query) return E_POINTER;
    if (hit) *hit = VARIANT_FALSE;
    if (empty_ || !(hitParts & kHitPartsOfPoints)) return S_FALSE;
    return AtBoundary([&] {
        const WKSPointZ from = PositionZOf(query, reference_.Get());
        // A query without a height is an error and not a miss, as no distance in space can be
        // measured from it.
        if (!HasValue(from.z)) return Report<IHitTest3D>(kNotZAware);
        const HitAnswers answers{hitPoint, hitDistance, partIndex, segmentIndex, hit};
        return AnswerHit(Distance(from, PositionZ()), searchRadius, answers);
    });
}

HRESULT Point::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                          int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!ray) return E_POINTER;
    if (hit) *hit = VARIANT_FALSE;
    // The part must be exactly HitVertex; unlike in HitTest, a combination of parts that includes
    // it does not match.
    if (hitPart != HitVertex) return S_FALSE;
    const HitAnswers answers{hitPoint, hitDistance, partIndex, segmentIndex, hit};
    return AtBoundary([&] {
        const SightLine line = ReadSightLine(*ray);
        const ToleranceScope tolerances(reference_.Get(), 0, kVertexZ, Enclosing::Replace);
        // The search is made for many points, and here gets a list of one whose lookup ignores the
        // index. The distance answered below is how far the point lies aside of the ray.
        const auto seen = NearestInSight(line, maxAngle, tolerances.xy, 1, [&](size_t) { return PositionZ(); });
        return seen ? answers.TellOfRay(seen->position, reference_.Get(), seen->aside, 0, 0) : S_FALSE;
    });
}

}  // namespace ZEPH
