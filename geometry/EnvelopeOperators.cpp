// An envelope's measures, and what it is to other geometries. Whatever depends on the other's kind goes to the common
// operator bodies.

#include <limits>

#include "geometry/Envelope.h"
#include "geometry/Point.h"
#include "geometry/SightLine.h"
#include "operators/Intersections3D.h"
#include "operators/OperatorBodies.h"
#include "runtime/ToleranceScopes.h"

namespace ZEPH {

using operators::Space;

// IArea

HRESULT Envelope::GetArea(double* area) {
    // The pointer checks come before anything is written, so a null argument leaves no trace.
    if (!area) return E_POINTER;
    *area = Area(rectangle_);
    // The area has been stored by now, so a caller with an empty envelope gets both a number and
    // the failure.
    return Empty() ? Report<IArea>(kEmptyGeometry) : S_OK;
}

HRESULT Envelope::GetCentroid(IPoint** centroid) {
    if (!centroid) return E_POINTER;
    *centroid = nullptr;
    if (Empty()) return Report<IArea>(kEmptyGeometry);
    // The point is created inside AtBoundary, and the caller's pointer is set only once that has
    // succeeded. Until then it stays null.
    return AtBoundary([&] {
        *centroid = Create<Point>(Center(rectangle_), reference_.Get()).Detach();
        return S_OK;
    });
}

// Fills the caller's own point. It is emptied and given this envelope's spatial reference first,
// so an empty envelope fails but still leaves an empty point in the right reference, not old
// coordinates.
HRESULT Envelope::QueryCentroid(IPoint* centroid) {
    if (!centroid) return E_POINTER;
    centroid->SetEmpty();
    centroid->PutSpatialReference(reference_.Get());
    if (Empty()) return Report<IArea>(kEmptyGeometry);
    return centroid->PutCoords(Center(rectangle_).x, Center(rectangle_).y);
}

// IArea3D and IVolume: the envelope as a box

HRESULT Envelope::GetArea3D(double* area) {
    if (!area) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    // The sides are worked out before the test for emptiness, which then puts 0 in place of
    // whatever they gave. A box of 4 by 4 by 5 has 2 * (20 + 16 + 20) = 112.
    const double width = Width(rectangle_), height = Height(rectangle_), depth = Box().zMax - Box().zMin;
    *area = Empty() ? 0 : 2 * (depth * width + width * height + depth * height);
    return S_OK;
}

HRESULT Envelope::GetCentroid3D(IPoint** centroid) {
    if (!centroid) return E_POINTER;
    *centroid = nullptr;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    return AtBoundary([&] {
        auto made = Create<Point>();
        // QueryCentroid3D answers S_OK for an empty envelope, so the caller then receives an empty
        // point, where GetCentroid reports a failure and leaves null.
        Check(QueryCentroid3D(made.Get()));
        *centroid = made.Detach();
        return S_OK;
    });
}

HRESULT Envelope::QueryCentroid3D(IPoint* centroid) {
    if (!centroid) return E_POINTER;
    // Awareness is tested before the point is touched: an envelope without it leaves the caller's
    // point as it was.
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    centroid->SetEmpty();
    centroid->PutSpatialReference(reference_.Get());
    if (Empty()) return S_OK;
    centroid->PutCoords(Center(rectangle_).x, Center(rectangle_).y);
    // The height is the middle of the range, 2.5 for heights from 0 to 5. It is put last, and only
    // its result reaches the caller.
    return centroid->PutZ((Box().zMin + Box().zMax) / 2);
}

HRESULT Envelope::GetVolume(double* volume) {
    if (!volume) return E_POINTER;
    // Heights may be stored while the envelope is not aware of them. They do not count here, and
    // the volume is refused.
    if (!IsAwareOf(kVertexZ)) return Report<IVolume>(kNotZAware);
    *volume = Empty() ? 0 : (Box().zMax - Box().zMin) * Area(rectangle_);
    return S_OK;
}

// IRelationalOperator to IRelationalOperator3D2

HRESULT Envelope::Equals(IGeometry* other, VARIANT_BOOL* result) { return IsEqual(Query<IClone>(other).Get(), result); }
HRESULT Envelope::Touches(IGeometry* other, VARIANT_BOOL* result) { return operators::Touches(This(), other, result); }

// Another envelope may share the boundary; anything else must reach the inside.
static ContainsMode ModeFor(IGeometry* other) {
    // A null geometry keeps the zero type. The mode chosen for it does not matter, because
    // ContainsWithMode and WithinWithMode both answer E_POINTER for null.
    GeometryTypeCode type{};
    if (other) other->GeometryType(&type);
    return type == GeometryTypeCode::Envelope ? ContainsMode::Closed : ContainsMode::Interior;
}
HRESULT Envelope::Contains(IGeometry* other, VARIANT_BOOL* result) {
    return ContainsWithMode(other, ModeFor(other), result);
}
// The mode follows the kind of the other geometry here too, although it is now the other one that
// does the containing.
HRESULT Envelope::Within(IGeometry* other, VARIANT_BOOL* result) {
    return WithinWithMode(other, ModeFor(other), result);
}
HRESULT Envelope::Disjoint(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::Plane, result);
}
HRESULT Envelope::Crosses(IGeometry* other, VARIANT_BOOL* result) { return operators::Crosses(This(), other, result); }
HRESULT Envelope::Overlaps(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Overlaps(This(), other, result);
}
HRESULT Envelope::Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) {
    return operators::Relation(This(), other, relation, result);
}
HRESULT Envelope::ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    return other && result ? operators::Contains(This(), other, mode, result) : E_POINTER;
}
// The same operator as in ContainsWithMode with the two geometries exchanged: this lies within the
// other if the other contains this.
HRESULT Envelope::WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    return other && result ? operators::Contains(other, This(), mode, result) : E_POINTER;
}
// Has no awareness test of its own, unlike ReturnDistance3D. The operator body gets the envelope
// as it is.
HRESULT Envelope::Disjoint3D(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::ThreeDimensions, result);
}

// IProximityOperator and IProximityOperator3D. The nearest point is one of the boundary, also from inside.

HRESULT Envelope::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    // The position is copied before nearest is emptied, so one point may serve as both the query
    // and the result.
    const WKSPoint from = PositionOf(query);
    nearest->SetEmpty();
    nearest->PutSpatialReference(reference_.Get());
    // No nearest point exists for an empty envelope or an empty query. That is a success with an
    // empty point, so callers must test the point and not just the result.
    if (Empty() || ZEPH::IsEmpty(from)) return S_OK;
    const WKSPoint found = ProjectToBoundary(rectangle_, from);
    return nearest->PutCoords(found.x, found.y);
}

HRESULT Envelope::ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) {
    if (!nearest) return E_POINTER;
    *nearest = nullptr;
    return AtBoundary([&] {
        auto made = Create<Point>();
        // A null query is found by QueryNearestPoint, whose failure passes through Check. The
        // caller's pointer is still null then.
        Check(QueryNearestPoint(query, extension, made.Get()));
        *nearest = made.Detach();
        return S_OK;
    });
}

HRESULT Envelope::ReturnDistance(IGeometry* other, double* distance) {
    return operators::Distance(This(), other, Space::Plane, distance);
}

HRESULT Envelope::QueryNearestPoint3D(IPoint* query, uint32_t, IPoint* nearest) {
    // Awareness comes before the pointer checks here, so an envelope without it reports that even
    // when the arguments are null.
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    if (!query || !nearest) return E_POINTER;
    // Copied before nearest is emptied, as in the plane.
    const WKSPointZ from = PositionZOf(query);
    nearest->SetEmpty();
    nearest->PutSpatialReference(reference_.Get());
    if (Empty() || ZEPH::IsEmpty(from)) return S_OK;
    const WKSPointZ found = NearestPointOnBox(from, Box());
    nearest->PutCoords(found.x, found.y);
    return nearest->PutZ(found.z);
}

HRESULT Envelope::ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) {
    if (!nearest) return E_POINTER;
    *nearest = nullptr;
    return AtBoundary([&] {
        auto made = Create<Point>();
        Check(QueryNearestPoint3D(query, extension, made.Get()));
        *nearest = made.Detach();
        return S_OK;
    });
}

HRESULT Envelope::ReturnDistance3D(IGeometry* other, double* distance) {
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return operators::Distance(This(), other, Space::ThreeDimensions, distance);
}

// IHitTest and IHitTest3D

HRESULT Envelope::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                          int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    const WKSPoint from = PositionOf(query);
    // A radius of -1 stands for no limit. Other values are passed on as they are.
    const double radius = searchRadius == -1 ? std::numeric_limits<double>::max() : searchRadius;
    const auto found = ZEPH::HitTest(rectangle_, from, radius, hitParts);
    // The details are written only on a hit, and each of them may be null. After a miss they keep
    // what the caller had in them.
    if (found) {
        if (hitPoint) hitPoint->PutCoords(found->point.x, found->point.y);
        if (hitDistance) *hitDistance = found->distance;
        if (partIndex) *partIndex = 0;
        if (segmentIndex) *segmentIndex = found->index;
        // The right side of the boundary is the inside, so the side follows from whether the
        // rectangle contains the query point.
        if (rightSide) *rightSide = ToVariantBool(ZEPH::Contains(rectangle_, from));
    }
    return AnswerOptional(hit, found.has_value());
}

// Looks along a ray for the surface or a corner of the box. Any other part leaves the place empty
// and ends in S_FALSE, except the boundary, which is not implemented. A miss writes none of the
// outputs, not even hit, so the caller has to look at the result. The angle matters for corners
// only.
HRESULT Envelope::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                             int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!ray) return E_POINTER;
    if (hitPart == HitBoundary) return E_NOTIMPL;
    const auto sight = SightLineOf(*ray);
    if (!sight) return S_FALSE;
    WKSEnvelopeZ box = Box();
    // A missing height counts as 0, each end for itself, so an envelope without heights is hit as
    // a flat rectangle at height 0.
    if (!HasValue(box.zMin)) box.zMin = 0;
    if (!HasValue(box.zMax)) box.zMax = 0;

    const ToleranceScope tolerances(This(), kVertexZ, Enclosing::Replace);
    WKSPointZ place = kEmptyPointZ;
    double distance = std::numeric_limits<double>::max();
    if (hitPart == HitSurface) {
        // Far from zero a short step would lose its direction to rounding.
        const WKSPointZ next = sight->origin + (Length(sight->origin) + 1) * sight->direction;
        const BoxHits hits = IntersectSegmentBox(sight->origin, next, box, true, tolerances);
        if (!hits.meets) return S_FALSE;
        place = hits.points[0];
        // The place lies on the line of sight itself, so nothing separates the two.
        distance = 0;
    } else if (hitPart == HitVertex) {
        for (int i = 0; i < 8; ++i) {
            // Gives no value for a corner that does not qualify, for instance one outside the
            // angle or behind the eye. Of the others the one least far aside from the line wins,
            // not the one nearest to the eye, and among equals the first in corner order.
            const auto aside = DistanceAside(*sight, Corner(box, i), maxAngle, tolerances.xy);
            if (!aside || !(*aside < distance)) continue;
            place = Corner(box, i);
            distance = *aside;
        }
    }
    // Still empty if nothing was hit or the part is one not handled above.
    if (ZEPH::IsEmpty(place)) return S_FALSE;

    if (hitPoint) {
        hitPoint->PutCoords(place.x, place.y);
        hitPoint->PutZ(place.z);
    }
    if (hitDistance) *hitDistance = distance;
    // A box has no parts or segments to count, so both indexes get the smallest int32 instead of a
    // usable number.
    if (partIndex) *partIndex = std::numeric_limits<int32_t>::min();
    if (segmentIndex) *segmentIndex = std::numeric_limits<int32_t>::min();
    if (hit) *hit = 1;
    return S_OK;
}

}  // namespace ZEPH
