/*
 * Implements a half-line and finds where it meets planes and other geometries. Origin and
 * direction are stored as given, and Line brings the direction to length one, so distances along
 * it are true lengths. Intersects, QueryFirstIntersection and Intersect all get their hits from
 * HitsWith and differ in what they make of them. Points go out through Fill, which gives them the
 * ray's spatial reference and heights. Emptiness is a flag of its own, which setting an origin or
 * a vector can clear.
 */
#include "transform/Ray.h"

#include <cmath>
#include <limits>

#include "geometry/Point.h"
#include "platform/foundation/Points.h"
#include "runtime/ClassTable.h"
#include "runtime/ToleranceScopes.h"
#include "zeph/Collections.h"
#include "zeph/Library.h"
#include "zeph/Vectors.h"

namespace ZEPH {

const ClassRow kRayClass = RowOf<Ray>();

SightLine Ray::Line() const { return {origin_, Unit(direction_)}; }

// IGeometry

HRESULT Ray::SetEmpty() {
    empty_ = true;
    return S_OK;
}

HRESULT Ray::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    envelope->PutSpatialReference(reference_.Get());
    envelope->SetEmpty();
    // The envelope has to be aware of heights before its Z range is set below.
    if (const auto awareness = Query<IAttributeAwareness>(envelope)) awareness->PutAttributeAwareness(kVertexZ);
    if (empty_) return S_OK;
    constexpr double kFar = std::numeric_limits<double>::infinity();
    // On each axis the ray runs to infinity or stays at its start. From (1, 2, 3) along (1, 0, -1)
    // the box is 1 to infinity in x, 2 to 2 in y and minus infinity to 3 in z.
    const auto end = [](double start, double way) { return way > 0 ? kFar : way < 0 ? -kFar : start; };
    const WKSPointZ far{end(origin_.x, direction_.x), end(origin_.y, direction_.y), end(origin_.z, direction_.z)};
    envelope->PutCoords(std::min(origin_.x, far.x), std::min(origin_.y, far.y), std::max(origin_.x, far.x),
                        std::max(origin_.y, far.y));
    envelope->PutZMin(std::min(origin_.z, far.z));
    return envelope->PutZMax(std::max(origin_.z, far.z));
}

// IRay

// The ray's reference and awareness of heights go with every point.
HRESULT Ray::Fill(IPoint* point, const WKSPointZ& place) {
    if (!point) return E_POINTER;
    point->PutSpatialReference(reference_.Get());
    point->SetEmpty();
    if (const auto awareness = Query<IAttributeAwareness>(point)) awareness->PutAttributeAwareness(kVertexZ);
    // The qualifier is needed because the member IsEmpty hides the free function. An empty place
    // leaves the point empty, but with reference and awareness set.
    if (ZEPH::IsEmpty(place)) return S_OK;
    point->PutCoords(place.x, place.y);
    return point->PutZ(place.z);
}

HRESULT Ray::PutOrigin(IPoint* origin) {
    if (!origin) return E_POINTER;
    const WKSPointZ place = PositionZOf(origin);
    empty_ = ZEPH::IsEmpty(place);
    // An empty origin empties the ray but does not overwrite the old one. The direction is kept
    // too, so a later origin makes the ray whole again.
    if (!empty_) origin_ = place;
    return S_OK;
}

HRESULT Ray::QueryVector(IVector3D* direction) {
    if (!direction) return E_POINTER;
    const WKSPointZ unit = Unit(direction_);
    return empty_ ? direction->SetEmpty() : direction->PutComponents(unit.x, unit.y, unit.z);
}

HRESULT Ray::GetVector(IVector3D** direction) {
    if (!direction) return E_POINTER;
    auto vector = CreateObject<IVector3D>(CLSID_Vector3D);
    const HRESULT result = vector ? QueryVector(vector.Get()) : E_OUTOFMEMORY;
    *direction = vector.Detach();
    return result;
}

HRESULT Ray::PutVector(IVector3D* direction) {
    if (!direction) return E_POINTER;
    // Starts as true, so a vector that fails to answer counts as empty.
    VARIANT_BOOL isEmpty = VARIANT_TRUE;
    direction->GetIsEmpty(&isEmpty);
    empty_ = isEmpty != VARIANT_FALSE;
    // The components are stored at their own length. Readers get them through Unit, while
    // QueryPlaneIntersection uses them as they are.
    return empty_ ? S_OK : direction->QueryComponents(&direction_.x, &direction_.y, &direction_.z);
}

HRESULT Ray::QueryPointByDistance(double distance, IPoint* point) {
    // At distance 0 the direction is not used, so the origin comes back exactly, even from a ray
    // whose direction was never set. A negative distance gives a point behind the origin.
    return Fill(point, empty_ ? kEmptyPointZ : distance == 0 ? origin_ : origin_ + distance * Unit(direction_));
}

HRESULT Ray::GetPointByDistance(double distance, IPoint** point) {
    if (!point) return E_POINTER;
    *point = nullptr;
    return AtBoundary([&] {
        auto made = Create<Point>();
        Check(QueryPointByDistance(distance, made.Get()));
        *point = made.Detach();
        return S_OK;
    });
}

HRESULT Ray::Intersects(IGeometry* geometry, VARIANT_BOOL* intersects) {
    if (!geometry || !intersects) return E_POINTER;
    *intersects = VARIANT_FALSE;
    return AtBoundary([&] { return Answer(intersects, !HitsWith(*geometry).empty()); });
}

HRESULT Ray::QueryFirstIntersection(IGeometry* geometry, IPoint* point) {
    if (!geometry || !point) return E_POINTER;
    return AtBoundary([&] {
        const std::vector<SightHit> hits = HitsWith(*geometry);
        // With no hit the caller's point is emptied, so it cannot keep an old position beside
        // S_FALSE.
        Check(Fill(point, hits.empty() ? kEmptyPointZ : BestOf(hits).place));
        return hits.empty() ? S_FALSE : S_OK;
    });
}

HRESULT Ray::Intersect(IGeometry* geometry, IPointCollection* points) {
    if (!geometry || !points) return E_POINTER;
    return AtBoundary([&] {
        GeometryTypeCode type{};
        int32_t count = 0;
        Check(geometry->GeometryType(&type));
        const ToleranceScope tolerances(geometry, kVertexZ);
        // The hits are found before the collection is cleared. Geometry and points may be one
        // object, and clearing first would leave nothing to meet.
        const std::vector<SightHit> hits = HitsWith(*geometry);
        Check(points->PointCount(&count));
        if (count > 0) Check(points->RemovePoints(0, count));

        std::vector<WKSPointZ> places;
        // For a point the place comes from the hit itself. For other kinds it is worked out from
        // the distance along the line: from (0, 0, 0) along (0, 0, 2), distance 5 gives (0, 0, 5),
        // as Line has length one.
        if (type == GeometryTypeCode::Point) {
            for (const SightHit& hit : hits) places.push_back(hit.place);
        } else {
            const SightLine line = Line();
            for (const double distance : ExactDistances(hits, tolerances)) {
                places.push_back(line.origin + distance * line.direction);
            }
        }
        for (const WKSPointZ& place : places) {
            const auto point = Create<Point>();
            Check(Fill(point.Get(), place));
            Check(points->AddPoint(point.Get(), nullptr, nullptr));
        }
        return hits.empty() ? S_FALSE : S_OK;
    });
}

// A ray that is empty or has no direction hits nothing.
std::vector<SightHit> Ray::HitsWith(IGeometry& geometry) {
    // Written as not greater than zero so that a direction with NaN in it is turned away too.
    if (empty_ || !(SquaredLength(direction_) > 0)) return {};
    return HitsOf(Line(), geometry, ToleranceScope(&geometry, kVertexZ));
}

// IRay2

HRESULT Ray::QueryPlaneIntersection(const WKSPointZ* normal, double distance, IPoint* point) {
    if (!normal || !point) return E_POINTER;
    constexpr double kNothing = 1e-10;
    const double approach = Dot(*normal, direction_);
    // An approach near zero means that the ray runs along the plane, and dividing by it would be
    // meaningless. The point is left untouched in each case of S_FALSE.
    if (empty_ || !(Length(*normal) > kNothing) || !(std::abs(approach) > kNothing)) return S_FALSE;
    // Counted in lengths of the stored direction, which is why the next line does not use Unit.
    // From (0, 0, 10) along (0, 0, -2) to the plane z = 0, approach is -2 and way is -10 / -2 = 5,
    // which gives (0, 0, 0). A negative way lies behind the origin.
    const double way = (distance - Dot(*normal, origin_)) / approach;
    return way >= 0 ? Fill(point, origin_ + way * direction_) : S_FALSE;
}

// IWin32Shape

HRESULT Ray::QueryWin32Shape(ITransformation*, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                             VARIANT_BOOL*) {
    if (!size || !buffer) return E_POINTER;
    *size = 0;
    // Only an empty ray has a shape to give, one of size 0; a half-line without end is not drawn.
    return empty_ ? S_OK : E_NOTIMPL;
}

// IClone

HRESULT Ray::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] {
        *copy = Create<Ray>(*this).Detach();
        return S_OK;
    });
}

HRESULT Ray::Assign(IClone* source) {
    const auto ray = Query<IRay>(source);
    // A null source and an object that is not a ray are told apart in the result.
    if (!ray) return source ? Report<IGeometry>(kWrongGeometryKind) : E_POINTER;
    ComPtr<ISpatialReference> reference;
    const HRESULT result = ray->GetSpatialReference(reference.Receive());
    if (Failed(result)) return result;
    PutSpatialReference(reference.Get());
    const auto line = SightLineOf(*ray);
    // The source is read through its interface, so any IRay will do. If it is empty, this ray
    // turns empty but keeps its old origin and direction.
    empty_ = !line || ZEPH::IsEmpty(line->origin);
    if (!empty_) {
        origin_ = line->origin;
        direction_ = line->direction;
    }
    return S_OK;
}

HRESULT Ray::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto ray = Query<IRay>(other);
    const auto theirs = ray ? SightLineOf(*ray) : std::nullopt;
    if (!theirs) return S_FALSE;
    const SightLine ours = Line();
    const bool isEmpty = ZEPH::IsEmpty(theirs->origin);
    // Two empty rays are equal whatever they still store. Otherwise directions are compared at
    // length one, so (0, 0, 2) and (0, 0, 5) from the same origin match. Spatial references are
    // not compared.
    return Answer(equal, isEmpty == empty_ &&
                             (isEmpty || (ours.origin == theirs->origin && ours.direction == theirs->direction)));
}

}  // namespace ZEPH
