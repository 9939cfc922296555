/*
 * Implements a half-line that callers set by origin and vector, and the queries for what it meets.
 * Intersects and QueryFirstIntersection share NearHits, which accepts hits slightly aside of the
 * ray, while Intersect goes through PointsHit, which for most kinds keeps exact hits only. Both
 * first try to rule the geometry out by its box and then leave the work to HitsOf. The line holds
 * the unit direction for distances, and the vector as given is kept beside it; PutVector and
 * Assign must change both together.
 */
#include "geometry/primitives/Ray.h"

#include <cmath>
#include <limits>

#include "geometry/base/MixedReferences.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "transform/Vector3D.h"
#include "zeph/Collections.h"

namespace ZEPH {

const ClassRow kRayClass = RowOf<Ray>();

// Each axis is open on the side to which the vector points and closed at the origin on the other.
// From origin (1, 2, 3) with vector (0, -5, 2), x runs from 1 to 1, y from minus infinity to 2 and
// z from 3 to infinity.
WKSEnvelopeZ Ray::Box() const {
    constexpr double kFar = std::numeric_limits<double>::infinity();
    const auto low = [](double start, double way) { return way < 0 ? -kFar : start; };
    const auto high = [](double start, double way) { return way > 0 ? kFar : start; };
    const auto [x, y, z] = line_.origin;
    return {low(x, vector_.x),  low(y, vector_.y),  low(z, vector_.z),
            high(x, vector_.x), high(y, vector_.y), high(z, vector_.z)};
}

// IRay. The ray is empty when the origin or the vector is that was put last.

HRESULT Ray::PutOrigin(IPoint* origin) {
    return !origin ? E_POINTER : MakeFrom({origin}, reference_, [&] {
        const WKSPointZ position = PositionZOf(origin, reference_.Get());
        // An empty origin leaves the old one in place and only sets the flag. A real origin clears
        // the flag, even if an empty vector had set it, and the ray then goes on with the vector
        // it kept.
        empty_ = ZEPH::IsEmpty(position);
        if (!empty_) line_.origin = position;
        return S_OK;
    });
}

HRESULT Ray::QueryVector(IVector3D* direction) {
    if (!direction) return E_POINTER;
    const auto [x, y, z] = line_.direction;
    // Callers get the unit direction, not the vector they put: after (3, 4, 0) this gives (0.6,
    // 0.8, 0).
    return empty_ ? direction->SetEmpty() : direction->PutComponents(x, y, z);
}

HRESULT Ray::GetVector(IVector3D** direction) {
    if (!direction) return E_POINTER;
    *direction = nullptr;
    return AtBoundary([&] {
        *direction = Create<Vector3D>(empty_ ? kEmptyPointZ : line_.direction).Detach();
        return S_OK;
    });
}

HRESULT Ray::PutVector(IVector3D* direction) {
    if (!direction) return E_POINTER;
    return AtBoundary([&] {
        VARIANT_BOOL isEmpty = VARIANT_TRUE;
        // Starts from the present vector so that an empty argument changes nothing but the flag.
        // The members are assigned after the last call that is checked, so a failed read leaves
        // the ray as it was.
        WKSPointZ vector = vector_;
        Check(direction->GetIsEmpty(&isEmpty));
        if (!isEmpty) Check(direction->QueryComponents(&vector.x, &vector.y, &vector.z));
        empty_ = isEmpty != VARIANT_FALSE;
        vector_ = vector;
        line_.direction = Unit(vector);
        return S_OK;
    });
}

// What is flat can be hit from beside its box, within the angle that the ray allows.
std::vector<SightHit> Ray::NearHits(IGeometry& geometry) const {
    if (HitsNothing()) return {};
    const ToleranceScope tolerances(&geometry, kVertexZ);
    const WKSEnvelopeZ box = BoxAround(geometry);
    // A box without heights is never solid, because comparisons with NaN are false; such
    // geometries go on to the full test as flat ones do.
    if (IsSolid(box, tolerances) && Misses(line_, box, tolerances)) return {};
    return HitsOf(line_, geometry, tolerances);
}

HRESULT Ray::Intersects(IGeometry* geometry, VARIANT_BOOL* intersects) {
    if (!geometry || !intersects) return E_POINTER;
    *intersects = VARIANT_FALSE;
    return AtBoundary([&] { return Answer(intersects, !NearHits(*geometry).empty()); });
}

HRESULT Ray::QueryFirstIntersection(IGeometry* geometry, IPoint* point) {
    if (!geometry || !point) return E_POINTER;
    return AtBoundary([&] {
        const std::vector<SightHit> hits = NearHits(*geometry);
        // BestOf needs at least one hit, hence the test. The point given is the place on the
        // geometry, which for a near hit may lie slightly off the ray.
        if (!hits.empty()) return QueryPosition(BestOf(hits).position, point);
        Prepare(*point);
        return S_FALSE;
    });
}

// Nothing for a miss. A ray that only comes near to parts of the geometry hits it, but at no point.
std::optional<std::vector<WKSPointZ>> Ray::PointsHit(IGeometry& geometry) const {
    if (HitsNothing()) return std::nullopt;
    const ToleranceScope tolerances(&geometry, kVertexZ);
    // Flat boxes rule a geometry out here too, unlike in NearHits. A point that is only near the
    // ray and outside its widened box can therefore satisfy Intersects and still be a miss for
    // Intersect.
    if (Misses(line_, BoxAround(geometry), tolerances)) return std::nullopt;
    const std::vector<SightHit> hits = HitsOf(line_, geometry, tolerances);
    if (hits.empty()) return std::nullopt;

    std::vector<WKSPointZ> positions;
    // Points and envelopes give the hit positions themselves, near ones included. For other kinds
    // only exact hits count, and their points are computed anew on the ray, sorted by distance and
    // merged within the tolerance.
    if (Query<IPoint>(&geometry) || Query<IEnvelope>(&geometry)) {
        for (const SightHit& hit : hits) positions.push_back(hit.position);
    } else {
        for (const double distance : ExactDistances(hits, tolerances)) positions.push_back(At(distance));
    }
    return positions;
}

HRESULT Ray::Intersect(IGeometry* geometry, IPointCollection* points) {
    if (!geometry || !points) return E_POINTER;
    return AtBoundary([&] {
        const auto positions = PointsHit(*geometry);  // first: the collection may be the geometry
        int32_t count = 0;
        Check(points->PointCount(&count));
        if (count > 0) Check(points->RemovePoints(0, count));
        const auto taker = reference_ ? Query<IGeometry>(points) : nullptr;
        if (taker) Check(taker->PutSpatialReference(reference_.Get()));
        // Tested only after the collection has been cleared, so a miss leaves it empty. An empty
        // list of positions is no miss: it adds nothing and returns S_OK.
        if (!positions) return S_FALSE;
        for (const WKSPointZ& position : *positions) {
            ComPtr<IPoint> point;
            Check(GetPosition(position, point.Receive()));
            Check(points->AddPoint(point.Get(), nullptr, nullptr));
        }
        return S_OK;
    });
}

// IRay2

HRESULT Ray::QueryPlaneIntersection(const WKSPointZ* normal, double distance, IPoint* point) {
    if (!normal || !point) return E_POINTER;
    constexpr double kNothing = 1e-10;
    const double approach = Dot(*normal, vector_);
    // The negated comparisons also turn NaN away. A ray parallel to the plane ends here, before
    // the division, and S_FALSE leaves the caller's point untouched.
    if (empty_ || !(Length(*normal) > kNothing) || !(std::abs(approach) > kNothing)) return S_FALSE;
    const double way = (distance - Dot(*normal, line_.origin)) / approach;
    // A negative way means that the plane lies behind the origin; 0, an origin on the plane, still
    // counts.
    if (!(way >= 0)) return S_FALSE;
    return QueryPosition(line_.origin + way * vector_, point);
}

// IClone

// Exactly as the other tells it: made a unit vector once more, a direction could change in its last digit.
static SightLine LineOf(IRay& ray) {
    const auto origin = Create<Point>();
    const auto vector = Create<Vector3D>();
    SightLine line{};
    Check(ray.QueryOrigin(origin.Get()));
    line.origin = origin->PositionZ();
    // An empty ray hands out an empty vector, so its components are not asked for and the
    // direction stays zero.
    if (IsEmpty(line.origin)) return line;
    Check(ray.QueryVector(vector.Get()));
    Check(vector->QueryComponents(&line.direction.x, &line.direction.y, &line.direction.z));
    return line;
}

HRESULT Ray::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto ray = Query<IRay>(source);
    if (!ray) return Report<IGeometry>(kWrongGeometryKind);
    return AtBoundary([&] {
        // Line and reference are both read before any member changes, so a source that fails
        // midway leaves this ray intact.
        const SightLine line = LineOf(*ray);
        ComPtr<ISpatialReference> reference;
        Check(ray->GetSpatialReference(reference.Receive()));
        empty_ = ZEPH::IsEmpty(line.origin);
        if (!empty_) {
            line_ = line;
            // The interface tells only the unit direction, so the length of the source's vector is
            // not carried over: (0, 0, 4) arrives as (0, 0, 1).
            vector_ = line.direction;
        }
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Ray::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto ray = Query<IRay>(other);
    if (!ray) return S_FALSE;
    return AtBoundary([&] {
        const SightLine theirs = LineOf(*ray);
        // Two empty rays are equal whatever lines they still keep. Otherwise origins and unit
        // directions must match exactly, without tolerance; the lengths of the vectors and the
        // spatial references play no part.
        if (empty_) return Answer(equal, ZEPH::IsEmpty(theirs.origin));
        return Answer(equal, line_.origin == theirs.origin && line_.direction == theirs.direction);
    });
}

}  // namespace ZEPH
