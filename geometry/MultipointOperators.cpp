// What a multipoint is to other geometries. Whatever depends on the other's kind goes to the common operator bodies.

#include <cmath>
#include <limits>
#include <optional>

#include "geometry/Multipoint.h"
#include "geometry/Point.h"
#include "geometry/SightLine.h"
#include "operators/OperatorBodies.h"
#include "runtime/ToleranceScopes.h"

namespace ZEPH {

using operators::Space;

// IRelationalOperator to IRelationalOperator3D2

HRESULT Multipoint::Equals(IGeometry* other, VARIANT_BOOL* result) {
    // Equality here is the clone comparison, so the other geometry is asked for IClone first; the
    // temporary reference it returns lives until IsEqual has returned.
    return IsEqual(Query<IClone>(other).Get(), result);
}
HRESULT Multipoint::Touches(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Touches(This(), other, result);
}
HRESULT Multipoint::Contains(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Contains(This(), other, ContainsMode::Interior, result);
}
HRESULT Multipoint::Within(IGeometry* other, VARIANT_BOOL* result) {
    // The operands change places: this is within the other when the other contains this.
    // WithinWithMode makes the same swap.
    return operators::Contains(other, This(), ContainsMode::Interior, result);
}
HRESULT Multipoint::Disjoint(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::Plane, result);
}
HRESULT Multipoint::Crosses(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Crosses(This(), other, result);
}
HRESULT Multipoint::Overlaps(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Overlaps(This(), other, result);
}
HRESULT Multipoint::Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) {
    return operators::Relation(This(), other, relation, result);
}
HRESULT Multipoint::ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    // The operator body may tell its answer by the success code as well as by the flag. Here each
    // success code becomes S_OK, so callers must read *result, whereas plain Contains passes the
    // code on unchanged.
    const HRESULT answer = operators::Contains(This(), other, mode, result);
    return Failed(answer) ? answer : S_OK;         // only the flag tells
}
HRESULT Multipoint::WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    const HRESULT answer = operators::Contains(other, This(), mode, result);
    return Failed(answer) ? answer : S_OK;
}
HRESULT Multipoint::IsWithinDistance(IGeometry* other, double distance, VARIANT_BOOL* result) {
    return operators::IsWithinDistance(This(), other, distance, Space::Plane, result);
}
HRESULT Multipoint::Disjoint3D(IGeometry* other, VARIANT_BOOL* result) {
    return operators::Disjoint(This(), other, Space::ThreeDimensions, result);
}
HRESULT Multipoint::IsWithinDistance3D(IGeometry* other, double distance, VARIANT_BOOL* result) {
    return operators::IsWithinDistance(This(), other, distance, Space::ThreeDimensions, result);
}

// IProximityOperator and IProximityOperator3D

HRESULT Multipoint::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    // A radius of -1 sets no limit. The miss that HitTest answers for a multipoint without points
    // also turns into S_OK below, and the caller's point then keeps what it held, since Tell
    // writes to it only on a hit.
    const HRESULT result = HitTest(query, -1, HitVertex, nearest, nullptr, nullptr, nullptr, nullptr, nullptr);
    return Failed(result) ? result : S_OK;
}

HRESULT Multipoint::ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) {
    if (!nearest) return E_POINTER;
    *nearest = nullptr;
    return Done([&] {
        auto made = Create<Point>();
        // The new point is handed over only once the query has succeeded, so a failure leaves
        // *nearest null and the point is released.
        Check(QueryNearestPoint(query, extension, made.Get()));
        *nearest = made.Detach();
    });
}

HRESULT Multipoint::ReturnDistance(IGeometry* other, double* distance) {
    return operators::Distance(This(), other, Space::Plane, distance);
}

HRESULT Multipoint::QueryNearestPoint3D(IPoint* query, uint32_t, IPoint* nearest) {
    // Awareness of heights is checked before the pointers, so a multipoint without heights gives
    // that error even for null arguments.
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    if (!query || !nearest) return E_POINTER;
    return AtBoundary([&] {
        const WKSPointZ from = PositionZOf(query);
        const VertexArrays& vertices = store_.Vertices();
        // This value reaches the caller if no vertex beats infinity, as in a multipoint without
        // points: nearest is then made empty rather than left alone, unlike in the plane.
        WKSPointZ found = kEmptyPointZ;
        double least = std::numeric_limits<double>::infinity();
        for (size_t i = 0; i < vertices.Count(); ++i) {
            const WKSPointZ p{vertices.places[i].x, vertices.places[i].y, vertices.Z(i)};
            // Squares are enough for finding the least. The strict comparison keeps the first of
            // equally near vertices, where FindNearest keeps the last, and its negated form also
            // passes over a distance that is NaN.
            if (!(SquaredDistance(from, p) < least)) continue;
            least = SquaredDistance(from, p);
            found = p;
        }
        nearest->PutCoords(found.x, found.y);
        return nearest->PutZ(found.z);
    });
}

HRESULT Multipoint::ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) {
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    if (!nearest) return E_POINTER;
    *nearest = nullptr;
    return Done([&] {
        auto made = Create<Point>();
        Check(QueryNearestPoint3D(query, extension, made.Get()));
        *nearest = made.Detach();
    });
}

HRESULT Multipoint::ReturnDistance3D(IGeometry* other, double* distance) {
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    return operators::Distance(This(), other, Space::ThreeDimensions, distance);
}

// IHitTest and IHitTest3D

static constexpr uint32_t kHitsPoints = 0x2D;      // whatever part of a geometry a point can stand for

// While FindNearest searches, distance holds the square; it is a true distance by the time the
// result is returned. HitTestRay stores the value of DistanceAside instead.
struct FoundVertex {
    size_t index;
    double distance;
};

// Of several vertices just as near, the last one.
template <class SquaredDistanceTo>
static std::optional<FoundVertex> FindNearest(size_t count, double searchRadius, SquaredDistanceTo&& squaredDistanceTo) {
    // With nothing to search, the distance stays infinite, and so does its root. That exceeds the
    // largest finite double, so even a search without limit then finds nothing.
    FoundVertex nearest{0, std::numeric_limits<double>::infinity()};
    for (size_t i = 0; i < count; ++i) {
        const double distance = squaredDistanceTo(i);
        // Squared distances of 4, 1 and 1 end with index 2. A NaN distance fails the comparison
        // and is passed over.
        if (distance <= nearest.distance) nearest = {i, distance};
    }
    nearest.distance = std::sqrt(nearest.distance);
    // Only exactly -1 lifts the limit; another negative radius is less than every distance and
    // finds nothing. The radius itself still counts as a hit: a squared distance of 25 becomes 5
    // and is found with radius 5.
    const double radius = searchRadius == -1 ? std::numeric_limits<double>::max() : searchRadius;
    return radius >= nearest.distance ? std::optional(nearest) : std::nullopt;
}

static HRESULT Tell(const std::optional<FoundVertex>& found, PointStore& store, IPoint* hitPoint, double* hitDistance,
                    int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    // Each output is optional, and on a miss only the hit flag is answered. The vertex index
    // serves as both part and segment index, because each point of a multipoint counts as a part
    // of its own.
    if (found) {
        if (hitPoint) store.QueryPoint(found->index, hitPoint);
        if (hitDistance) *hitDistance = found->distance;
        if (partIndex) *partIndex = static_cast<int32_t>(found->index);
        if (segmentIndex) *segmentIndex = static_cast<int32_t>(found->index);
    }
    return AnswerOptional(hit, found.has_value());
}

HRESULT Multipoint::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                            double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide,
                            VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    // A point has no sides, so this is false whether or not anything is hit.
    if (rightSide) *rightSide = VARIANT_FALSE;
    return AtBoundary([&] {
        const WKSPoint from = PositionOf(query);
        const std::vector<WKSPoint>& places = store_.Vertices().places;
        // If the caller asks for none of the parts that a point can stand for, the count is 0. The
        // search then ends as an ordinary miss and not as an error.
        const auto found = FindNearest(hitParts & kHitsPoints ? places.size() : 0, searchRadius,
                                       [&](size_t i) { return SquaredDistance(from, places[i]); });
        return Tell(found, store_, hitPoint, hitDistance, partIndex, segmentIndex, hit);
    });
}

HRESULT Multipoint::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                              double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!IsAwareOf(kVertexZ)) return Report<IHitTest3D>(kNotZAware);
    if (!query) return E_POINTER;
    return AtBoundary([&] {
        const WKSPointZ from = PositionZOf(query);
        // The query needs a height of its own as well, or the distances would mean nothing. It
        // gets the same error as a multipoint that is not aware of heights.
        if (!HasValue(from.z)) return Report<IHitTest3D>(kNotZAware);
        const VertexArrays& vertices = store_.Vertices();
        const auto found = FindNearest(hitParts & kHitsPoints ? vertices.Count() : 0, searchRadius, [&](size_t i) {
            return SquaredDistance(from, WKSPointZ{vertices.places[i].x, vertices.places[i].y, vertices.Z(i)});
        });
        return Tell(found, store_, hitPoint, hitDistance, partIndex, segmentIndex, hit);
    });
}

HRESULT Multipoint::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                               int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!ray) return E_POINTER;
    const auto sight = SightLineOf(*ray);
    // The part is compared for equality and not as a mask, unlike in HitTest. On each S_FALSE from
    // this method the outputs, hit included, stay as the caller set them, so the return code is
    // what tells a miss.
    if (!sight || hitPart != HitVertex) return S_FALSE;
    return AtBoundary([&] {
        // Must be open before the loop, which takes its xy tolerance from here.
        const ToleranceScope tolerances(This(), kVertexZ, Enclosing::Replace);
        const VertexArrays& vertices = store_.Vertices();
        const auto placeOf = [&](size_t i) {
            // A vertex without a height is taken to lie at 0, so no awareness of heights is needed
            // here. A hit point gets that 0 too.
            const double z = vertices.Z(i);
            return WKSPointZ{vertices.places[i].x, vertices.places[i].y, HasValue(z) ? z : 0};
        };
        std::optional<FoundVertex> found;
        for (size_t i = 0; i < vertices.Count(); ++i) {
            const auto aside = DistanceAside(*sight, placeOf(i), maxAngle, tolerances.xy);
            // A later vertex must be strictly nearer to the ray to replace the one found, so the
            // first of several equals stays.
            if (aside && !(found && found->distance <= *aside)) found = FoundVertex{i, *aside};
        }
        if (!found) return S_FALSE;

        if (hitPoint) {
            const WKSPointZ place = placeOf(found->index);
            hitPoint->PutCoords(place.x, place.y);
            hitPoint->PutZ(place.z);
        }
        if (hitDistance) *hitDistance = found->distance;
        // Here the part is 0 for whichever vertex is hit, and only the segment index tells which
        // one it was; Tell gives the vertex index for both.
        if (partIndex) *partIndex = 0;
        if (segmentIndex) *segmentIndex = static_cast<int32_t>(found->index);
        if (hit) *hit = 1;
        return S_OK;
    });
}

}  // namespace ZEPH
