/*
 * Finds where a ray meets a geometry and ranks what it finds. HitsOf picks a routine by the kind
 * of geometry, and the hits carry the distance along the ray, the offset from it and the position.
 * The box functions serve callers as a cheap test beforehand, and MeetBox also yields the hits on
 * envelopes. BestOf and ExactDistances then reduce a list of hits to one hit or to sorted
 * distances.
 */
#include "geometry/primitives/RayHits.h"

#include <algorithm>
#include <cmath>

#include "geometry/points/Envelope.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/SurfaceOf.h"
#include "math/lines/Intersections3D.h"
#include "platform/com/Boundary.h"
#include "zeph/Collections.h"
#include "zeph/Shapes.h"

namespace ZEPH {

WKSEnvelopeZ BoxAround(IGeometry& geometry) {
    const auto envelope = Create<Envelope>();
    Check(geometry.QueryEnvelope(envelope.Get()));
    const WKSEnvelope e = RectOf(envelope.Get());
    // The heights start as NaN and are replaced only if the envelope is aware of them and not
    // empty; Misses and HitsOnEnvelope rely on this mark.
    WKSEnvelopeZ box{e.xMin, e.yMin, kNoValue, e.xMax, e.yMax, kNoValue};
    VARIANT_BOOL hasHeights = VARIANT_FALSE;
    Check(envelope->GetZAware(&hasHeights));
    if (hasHeights && !IsEmpty(e)) {
        Check(envelope->GetZMin(&box.zMin));
        Check(envelope->GetZMax(&box.zMax));
    }
    return box;
}

// By how much a box counts as larger than it is.
static WKSPointZ MarginOf(const Tolerances& tolerances) {
    const double xy = HasValue(tolerances.xy) ? tolerances.xy : 0;
    // Without a z tolerance the xy one serves for heights too; without either, the margin is 0.
    return {xy, xy, HasValue(tolerances.z) ? tolerances.z : xy};
}

bool IsSolid(const WKSEnvelopeZ& box, const Tolerances& tolerances) {
    const WKSPointZ margin = MarginOf(tolerances);
    // A wall 10 long, 0 thick and 5 high is not solid, as one side fails. NaN heights fail as
    // well.
    return box.xMax - box.xMin > margin.x && box.yMax - box.yMin > margin.y && box.zMax - box.zMin > margin.z;
}

static BoxHits MeetBox(const SightLine& ray, const WKSEnvelopeZ& box, const Tolerances& tolerances) {
    const WKSPointZ low = WKSPointZ{box.xMin, box.yMin, box.zMin} - MarginOf(tolerances);
    const WKSPointZ high = WKSPointZ{box.xMax, box.yMax, box.zMax} + MarginOf(tolerances);
    // Over a shorter stretch a slight slope would lie within the tolerance, and pass for none.
    const double reach = Distance(ray.origin, low) + Distance(low, high) + 1;
    // The reach goes past the farthest corner, since the way by the low corner is never shorter
    // than the direct one. From (0, 0, 0) to a widened box from (3, 4, 0) to (3, 4, 12) it is 5 +
    // 12 + 1 = 18, and the far corner is 13 away. An infinite box has no finite reach, so a length
    // taken from the origin stands in.
    const WKSPointZ beyond = ray.origin + (std::isfinite(reach) ? reach : Length(ray.origin) + 1) * ray.direction;
    return IntersectSegmentBox(ray.origin, beyond, {low.x, low.y, low.z, high.x, high.y, high.z}, true, tolerances);
}

bool Misses(const SightLine& ray, const WKSEnvelopeZ& box, const Tolerances& tolerances) {
    // NaN heights give false, so callers must go on to the full test.
    return HasValue(box.zMin) && HasValue(box.zMax) && !MeetBox(ray, box, tolerances).meets;
}

static void HitPoint(const SightLine& ray, const WKSPointZ& position, const Tolerances& tolerances,
                     std::vector<SightHit>& hits) {
    // The projection on the unit direction is the distance along the ray. For a ray from (0, 0, 0)
    // along x, the point (1000, 1, 0) is 1000 ahead and 1 aside; up to 2 is near there, but exact
    // ends at 0.000002.
    const double ahead = Dot(position - ray.origin, ray.direction);
    if (!(ahead >= -tolerances.xy)) return;
    const double distance = std::max(ahead, 0.);
    const SightHit hit{distance, Distance(position, ray.origin + distance * ray.direction), position};
    if (hit.IsNear()) hits.push_back(hit);
}

static std::vector<SightHit> HitsOnPoints(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances) {
    std::vector<SightHit> hits;
    if (const auto single = Query<IPoint>(&geometry)) {
        HitPoint(ray, PositionZOf(single.Get()), tolerances, hits);
        return hits;
    }
    const auto points = Query<IPointCollection>(&geometry);
    int32_t count = 0;
    if (!points || Failed(points->PointCount(&count))) throw FailedCall{E_UNEXPECTED};
    const auto point = Create<Point>();
    // One point object is filled again for each index, which is sound because its position is
    // copied into the hit before the next query.
    IPoint* const filled = point.Get();
    for (int32_t i = 0; i < count; ++i) {
        Check(points->QueryPoints(i, 1, &filled));
        HitPoint(ray, point->PositionZ(), tolerances, hits);
    }
    return hits;
}

// An envelope without heights lies on the ground.
static std::vector<SightHit> HitsOnEnvelope(const SightLine& ray, IGeometry& envelope, const Tolerances& tolerances) {
    WKSEnvelopeZ box = BoxAround(envelope);
    if (!HasValue(box.zMin) || !HasValue(box.zMax)) box.zMin = box.zMax = 0;
    const BoxHits met = MeetBox(ray, box, tolerances);
    std::vector<SightHit> hits;
    for (const WKSPointZ& position : std::span(met.points, met.count)) {
        // With nothing aside, these hits pass as exact at any distance, so BestOf ranks them by
        // distance alone.
        hits.push_back({Distance(ray.origin, position), 0, position});
    }
    return hits;
}

std::vector<SightHit> HitsOnTriangles(const SightLine& ray, IGeometry& surface, const Tolerances& tolerances) {
    const IndexedSurface indexed(surface);
    std::vector<SightHit> hits;
    for (const WKSPointZ& position : AllHits(indexed.Tree(), ray.origin, ray.direction, tolerances)) {
        hits.push_back({Distance(ray.origin, position), 0, position});
    }
    return hits;
}

std::vector<SightHit> HitsOf(const SightLine& ray, IGeometry& geometry, const Tolerances& tolerances) {
    GeometryTypeCode type{};
    Check(geometry.GeometryType(&type));
    // Asked before the switch, so any kind that offers triangles is hit on its faces, even one
    // that the switch would refuse. Polylines are left out and are hit as lines.
    const bool hasFaces = type != GeometryTypeCode::Polyline && Query<ITriangulatedShape>(&geometry);
    if (hasFaces) return HitsOnTriangles(ray, geometry, tolerances);
    switch (type) {
        case GeometryTypeCode::Point:
        case GeometryTypeCode::Multipoint: return HitsOnPoints(ray, geometry, tolerances);
        case GeometryTypeCode::Polyline: return HitsOnPolyline(ray, geometry, tolerances);
        case GeometryTypeCode::Envelope: return HitsOnEnvelope(ray, geometry, tolerances);
        default: throw FailedCall{E_UNEXPECTED};
    }
}

const SightHit& BestOf(const std::vector<SightHit>& hits) {
    // The list must not be empty, or the end iterator would be dereferenced, and the result refers
    // into the caller's vector. An exact hit at 10 beats a near one at 5; between near ones at 500
    // with 0.3 aside and at 900 with 0.1 aside, the second wins.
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
        // Compares with the last distance kept, not with the last hit, so a chain of close hits
        // does not melt into one. With tolerance 0.001, the distances 10, 10.0006 and 10.0012 give
        // 10 and 10.0012. A NaN tolerance merges nothing.
        if (distances.empty() || !(tolerances.xy >= hit.distance - distances.back())) distances.push_back(hit.distance);
    }
    return distances;
}

}  // namespace ZEPH
