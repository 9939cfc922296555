/*
 * Collects the hits of a ray on a geometry and picks among them. HitsOf chooses the routine by the
 * kind of geometry; its list then goes to BestOf for a single hit or to ExactDistances for
 * distances along the ray. Nothing is kept between calls.
 */
#include "transform/RayHits.h"

#include <algorithm>

#include "geometry/Envelope.h"
#include "geometry/Point.h"
#include "operators/Intersections3D.h"
#include "platform/com/Boundary.h"
#include "zeph/Collections.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static void HitPoint(const SightLine& ray, const WKSPointZ& place, const Tolerances& tolerances,
                     std::vector<SightHit>& hits) {
    const double ahead = Dot(place - ray.origin, ray.direction);
    // Written as a negation so that a place with NaN in it drops out here.
    if (!(ahead >= -tolerances.xy)) return;
    const double distance = std::max(ahead, 0.);
    const SightHit hit{distance, Distance(place, ray.origin + distance * ray.direction), place};
    // The allowance grows with the distance: 1000 along the ray, a place up to 2 aside counts.
    if (hit.IsNear()) hits.push_back(hit);
}

static std::vector<SightHit> HitsOnMultipoint(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances) {
    std::vector<SightHit> hits;
    const auto points = Query<IPointCollection>(&geometry);
    int32_t count = 0;
    if (!points || Failed(points->PointCount(&count))) throw FailedCall{E_UNEXPECTED};
    const auto point = Create<Point>();
    IPoint* const filled = point.Get();
    for (int32_t i = 0; i < count; ++i) {
        // The one Point object is filled anew in each round, so its position is read before the
        // next.
        Check(points->QueryPoints(i, 1, &filled));
        HitPoint(ray, point->PositionZ(), tolerances, hits);
    }
    return hits;
}

// An envelope without heights lies on the ground.
static std::vector<SightHit> HitsOnEnvelope(const SightLine& ray, IEnvelope& envelope, const Tolerances& tolerances) {
    const WKSEnvelope e = RectOf(&envelope);
    double low = 0, high = 0;
    // NaN in either height makes the sum NaN, so one test covers both.
    if (Failed(envelope.GetZMin(&low)) || Failed(envelope.GetZMax(&high)) || !HasValue(low + high)) low = high = 0;
    const WKSPointZ beyond = ray.origin + (Length(ray.origin) + 1) * ray.direction;
    const BoxHits box = IntersectSegmentBox(ray.origin, beyond, {e.xMin, e.yMin, low, e.xMax, e.yMax, high}, true, tolerances);
    std::vector<SightHit> hits;
    for (int i = 0; i < box.count; ++i) hits.push_back({Distance(ray.origin, box.points[i]), 0, box.points[i]});
    return hits;
}

std::vector<SightHit> HitsOf(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances) {
    // Asked before the type code, so that a triangulated shape needs no case below.
    if (Query<ITriangulatedShape>(&geometry)) return HitsOnTriangles(ray, geometry, tolerances);
    GeometryTypeCode type{};
    Check(geometry.GeometryType(&type));
    std::vector<SightHit> hits;
    switch (type) {
        case GeometryTypeCode::Point: HitPoint(ray, PositionZOf(Query<IPoint>(&geometry).Get()), tolerances, hits); return hits;
        case GeometryTypeCode::Multipoint: return HitsOnMultipoint(ray, geometry, tolerances);
        case GeometryTypeCode::Polyline: return HitsOnPolyline(ray, geometry, tolerances);
        case GeometryTypeCode::Envelope: return HitsOnEnvelope(ray, *Query<IEnvelope>(&geometry), tolerances);
        default: throw FailedCall{E_UNEXPECTED};
    }
}

// The list must not be empty, as its end would then be dereferenced. The result refers into the
// list; among equals the first wins.
const SightHit& BestOf(const std::vector<SightHit>& hits) {
    return *std::ranges::min_element(hits, [](const SightHit& a, const SightHit& b) {
        if (a.IsExact() != b.IsExact()) return a.IsExact();
        return a.IsExact() ? a.distance < b.distance : a.aside < b.aside;
    });
}

std::vector<double> ExactDistances(std::vector<SightHit> hits, const Tolerances& tolerances) {
    std::erase_if(hits, [](const SightHit& hit) { return !hit.IsExact(); });
    std::ranges::sort(hits, {}, &SightHit::distance);
    std::vector<double> distances;
    for (const SightHit& hit : hits) {
        // Compares with the last distance kept, not the last one seen: at a tolerance of 1,
        // distances 5, 5.8 and 6.6 give 5 and 6.6.
        if (distances.empty() || !(tolerances.xy >= hit.distance - distances.back())) distances.push_back(hit.distance);
    }
    return distances;
}

}  // namespace ZEPH
