// What a point is to other geometries. Whatever depends on the other's kind goes to the common operator bodies.

#include <limits>

#include "geometry/Point.h"
#include "geometry/SightLine.h"
#include "operators/OperatorBodies.h"
#include "platform/foundation/Points.h"
#include "runtime/ToleranceScopes.h"
#include "spatialref/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

using operators::Space;

// IRelationalOperator to IRelationalOperator3D2

HRESULT Point::Equals(IGeometry* other, VARIANT_BOOL* result) {
    if (!other || !result) return E_POINTER;
    // The same object equals itself at once, empty or not, before its coordinates or reference are
    // looked at.
    if (Own<Point>(other) == this) return Answer(result, true);
    *result = VARIANT_FALSE;
    const auto point = Query<IPoint>(other);
    // A geometry that is not a point is simply unequal: *result is already false and the call
    // succeeds with S_FALSE.
    if (!point) return S_FALSE;
    ComPtr<ISpatialReference> reference;
    point->GetSpatialReference(reference.Receive());
    // Nothing is projected here, so coordinates in different references cannot be compared and the
    // points count as unequal.
    if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) return S_FALSE;

    const WKSPoint theirs = PositionOf(point.Get());
    // Two empty points are equal, and an empty one never equals a filled one. This is settled
    // before the distance, which would mean nothing for missing coordinates.
    if (empty_ || ZEPH::IsEmpty(theirs)) return Answer(result, empty_ && ZEPH::IsEmpty(theirs));
    const ToleranceScope tolerances(reference_.Get(), 0);
    // Identical coordinates match without the tolerance; others match up to and including it. With
    // a tolerance of 0.001, (0, 0) and (0.0003, 0.0004) lie 0.0005 apart and are equal. Z takes no
    // part.
    return Answer(result, p_ == theirs || Distance(p_, theirs) <= tolerances.xy);
}

HRESULT Point::Touches(IGeometry* other, VARIANT_BOOL* result) { return operators::Touches(This(), other, result); }
HRESULT Point::Contains(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Contains(This(), other, ContainsMode::Interior, result);
}
// Contains with the operands swapped: the other geometry is asked to hold this point. An envelope
// is asked in Closed mode, other kinds in Strict mode. A null other leaves type at its zero value
// and is passed on for operators::Contains to deal with.
HRESULT Point::Within(IGeometry* other, VARIANT_BOOL* result) {
    GeometryTypeCode type{};
    if (other) other->GeometryType(&type);
    const bool inEnvelope = type == GeometryTypeCode::Envelope;
    return operators::Contains(other, This(), inEnvelope ? ContainsMode::Closed : ContainsMode::Strict, result);
}
HRESULT Point::Disjoint(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::Plane, result);
}
HRESULT Point::Crosses(IGeometry* other, VARIANT_BOOL* result) { return operators::Crosses(This(), other, result); }
HRESULT Point::Overlaps(IGeometry* other, VARIANT_BOOL* result) { return operators::Overlaps(This(), other, result); }
HRESULT Point::Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) {
    return operators::Relation(This(), other, relation, result);
}
// Unlike Contains, which passes the operator's code through, this folds each success code into
// S_OK, so callers cannot tell yes from no by the HRESULT.
HRESULT Point::ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    const HRESULT answer = operators::Contains(This(), other, mode, result);
    return Failed(answer) ? answer : S_OK;         // only the flag tells
}
HRESULT Point::WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    const HRESULT answer = operators::Contains(other, This(), mode, result);
    return Failed(answer) ? answer : S_OK;
}
HRESULT Point::IsWithinDistance(IGeometry* other, double distance, VARIANT_BOOL* result) {
    return operators::IsWithinDistance(This(), other, distance, Space::Plane, result);
}
HRESULT Point::Disjoint3D(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::ThreeDimensions, result);
}
HRESULT Point::IsWithinDistance3D(IGeometry* other, double distance, VARIANT_BOOL* result) {
    return operators::IsWithinDistance(This(), other, distance, Space::ThreeDimensions, result);
}

// IProximityOperator and IProximityOperator3D. From wherever one asks, the nearest point is this one.

HRESULT Point::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    // The query is checked for null, but its place does not matter, nor does the extension. The
    // caller's own object is overwritten, so a null nearest is an error here.
    const auto target = Query<IClone>(nearest);
    return query && target ? target->Assign(this) : E_POINTER;
}

HRESULT Point::ReturnNearestPoint(IPoint* query, uint32_t, IPoint** nearest) {
    if (!nearest) return E_POINTER;
    *nearest = nullptr;
    return query ? GetCentroid(nearest) : E_POINTER;
}

HRESULT Point::ReturnDistance(IGeometry* other, double* distance) {
    return operators::Distance(This(), other, Space::Plane, distance);
}

HRESULT Point::QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) {
    // The nearest point is the same as in the plane; the 3D form adds the demand that this point
    // is aware of Z, checked before the pointers are.
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return QueryNearestPoint(query, extension, nearest);
}

HRESULT Point::ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) {
    if (!nearest) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return ReturnNearestPoint(query, extension, nearest);
}

HRESULT Point::ReturnDistance3D(IGeometry* other, double* distance) {
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return operators::Distance(This(), other, Space::ThreeDimensions, distance);
}

// ITopologicalOperator and ITopologicalOperator6

static constexpr Failure kPointHoldsNoUnion{GEOMETRY_E_POINT_CANNOT_HOLD_UNION, 212};

HRESULT Point::Buffer(double distance, IGeometry** buffer) {
    if (!buffer) return E_POINTER;
    *buffer = nullptr;
    const ToleranceScope tolerances(reference_.Get(), 0);
    // Written as a negated comparison so that NaN also takes this way, along with zero, negative
    // distances and those up to the tolerance. With a tolerance of 0.001, a distance of 0.001
    // yields a point and 0.002 a polygon.
    if (!(distance > tolerances.xy)) return ConvexHull(buffer);   // as small as the point itself
    const auto circle = CreateObject<IGeometry>(CLSID_Polygon);
    const auto segments = Query<ISegmentCollection>(circle);
    if (!segments) return E_NOTIMPL;
    circle->PutSpatialReference(reference_.Get());
    // An empty point has no centre for a circle, so its buffer is a polygon left without segments,
    // still carrying the reference.
    const HRESULT result = empty_ ? S_OK : segments->SetCircle(This(), distance);
    if (Succeeded(result)) *buffer = ComPtr<IGeometry>(circle).Detach();
    return result;
}

HRESULT Point::ConvexHull(IGeometry** hull) {
    if (!hull) return E_POINTER;
    *hull = nullptr;
    return AtBoundary([&] {
        *hull = Create<Point>(*this).Detach()->This();
        return S_OK;
    });
}

HRESULT Point::Clip(IEnvelope* envelope) {
    const auto relations = Query<IRelationalOperator>(envelope);
    if (!relations) return E_POINTER;
    VARIANT_BOOL inside = VARIANT_FALSE;
    const HRESULT result = relations->Contains(This(), &inside);
    // Without this return, a failed question would leave inside at false and the point would be
    // emptied because of an error.
    if (Failed(result)) return result;
    return inside ? S_OK : SetEmpty();
}

// Asks as Clip does but leaves this point alone: the outcome goes to result, as a copy or as an
// emptied geometry.
HRESULT Point::QueryClipped(IEnvelope* envelope, IGeometry* result) {
    const auto relations = Query<IRelationalOperator>(envelope);
    const auto target = Query<IClone>(result);
    if (!relations || !target) return E_POINTER;
    VARIANT_BOOL inside = VARIANT_FALSE;
    const HRESULT asked = relations->Contains(This(), &inside);
    if (Failed(asked)) return asked;
    return inside ? target->Assign(this) : result->SetEmpty();
}

HRESULT Point::ClipDense(IEnvelope* envelope, double) { return Clip(envelope); }
HRESULT Point::QueryClippedDense(IEnvelope* envelope, double, IGeometry* result) {
    return QueryClipped(envelope, result);
}

HRESULT Point::Boundary(IGeometry** boundary) {
    if (!boundary) return E_POINTER;
    // A point has no boundary, so the answer is an empty multipoint in the point's reference, not
    // a null pointer.
    auto none = CreateObject<IGeometry>(CLSID_Multipoint);
    *boundary = none.Get();
    if (!none) return E_OUTOFMEMORY;
    // Detach hands ownership to the caller, who already has the pointer in *boundary and must
    // release it.
    return none.Detach()->PutSpatialReference(reference_.Get());
}

// Both forms refuse without looking at their arguments; Union, which returns its result
// separately, is the way to combine a point with another geometry.
HRESULT Point::ConstructUnion(IEnumGeometry*) { return Report<ITopologicalOperator>(kPointHoldsNoUnion); }
HRESULT Point::ConstructUnionEx(IEnumGeometry*, VARIANT_BOOL) {
    return Report<ITopologicalOperator>(kPointHoldsNoUnion);
}

// The false stands for leaveCut, which the Ex forms let the caller choose; otherwise both forms
// run the same operator body.
HRESULT Point::Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) {
    return operators::Intersect(false, This(), other, dimension, result);
}
HRESULT Point::Union(IGeometry* other, IGeometry** result) { return operators::Union(false, This(), other, result); }
HRESULT Point::Difference(IGeometry* other, IGeometry** result) {
    return operators::Difference(false, This(), other, result);
}
HRESULT Point::SymmetricDifference(IGeometry* other, IGeometry** result) {
    return operators::SymmetricDifference(false, This(), other, result);
}
HRESULT Point::IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension, IGeometry** result) {
    return operators::Intersect(leaveCut, This(), other, dimension, result);
}
HRESULT Point::UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Union(leaveCut, This(), other, result);
}
HRESULT Point::IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    // Points are all that a point can share.
    return operators::Intersect(leaveCut, This(), other, GeometryDimension::Points, result);
}
HRESULT Point::DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Difference(leaveCut, This(), other, result);
}
HRESULT Point::SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::SymmetricDifference(leaveCut, This(), other, result);
}

// IHitTest and IHitTest3D

static constexpr uint32_t kHitsPoints = 0x2D;   // whatever part of a geometry a point can stand for

// A radius of -1 means no limit. Other radii include their edge: 5 reaches a distance of 5. A NaN
// distance is never reached, and a negative radius other than -1 reaches nothing.
static bool Reaches(double searchRadius, double distance) {
    return (searchRadius == -1 ? std::numeric_limits<double>::max() : searchRadius) >= distance;
}

static void TellFirst(int32_t* partIndex, int32_t* segmentIndex) {
    if (partIndex) *partIndex = 0;
    if (segmentIndex) *segmentIndex = 0;
}

HRESULT Point::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    const double distance = Distance(PositionOf(query), Position());
    // The part mask must share a bit with kHitsPoints: 0x06 does through 0x04, 0x02 does not.
    // Without a shared bit even an unlimited radius gives no hit.
    const bool hits = hitParts & kHitsPoints && Reaches(searchRadius, distance);
    // On a miss, hitPoint, hitDistance and the indexes keep what the caller had in them, so hit or
    // the return code must be read first.
    if (hits) {
        if (const auto target = Query<IClone>(hitPoint)) target->Assign(this);
        if (hitDistance) *hitDistance = distance;
        TellFirst(partIndex, segmentIndex);
    }
    if (rightSide) *rightSide = VARIANT_FALSE;
    if (hit) *hit = ToVariantBool(hits);
    return hits ? S_OK : S_FALSE;
}

HRESULT Point::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                         int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!IsAwareOf(kVertexZ)) return Report<IHitTest3D>(kNotZAware);
    if (!query) return E_POINTER;
    const WKSPointZ from = PositionZOf(query);
    // A query without Z gets the same error as an unaware point; otherwise a missing height would
    // enter the distance.
    if (!HasValue(from.z)) return Report<IHitTest3D>(kNotZAware);
    const double distance = Distance(from, PositionZ());
    const bool hits = hitParts & kHitsPoints && Reaches(searchRadius, distance);
    if (hits) {
        if (const auto target = Query<IClone>(hitPoint)) target->Assign(this);
        if (hitDistance) *hitDistance = distance;
        TellFirst(partIndex, segmentIndex);
    }
    if (hit) *hit = ToVariantBool(hits);
    return hits ? S_OK : S_FALSE;
}

HRESULT Point::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                          int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!ray) return E_POINTER;
    const auto sight = SightLineOf(*ray);
    // The part is compared, not masked as in HitTest: HitVertex combined with another bit finds
    // nothing.
    if (!sight || hitPart != HitVertex) return S_FALSE;
    const ToleranceScope tolerances(reference_.Get(), 0, kVertexZ, Enclosing::Replace);
    // No Z is demanded: a point without a height is taken to lie at 0.
    const WKSPointZ place{Position().x, Position().y, HasValue(Attributes().z) ? Attributes().z : 0};
    const auto aside = DistanceAside(*sight, place, maxAngle, tolerances.xy);
    if (!aside) return S_FALSE;

    // Coordinates are written one by one rather than assigned from this point, so that hitPoint
    // gets the 0 that stood in for a missing height.
    if (hitPoint) {
        hitPoint->PutCoords(place.x, place.y);
        hitPoint->PutZ(place.z);
    }
    if (hitDistance) *hitDistance = *aside;
    TellFirst(partIndex, segmentIndex);
    if (hit) *hit = 1;
    return S_OK;
}

}  // namespace ZEPH
