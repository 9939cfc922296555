// What a multipoint can tell of itself and others without the common operator bodies; for those, see OperatorLayers.h.

#include <cmath>
#include <limits>
#include <optional>

#include "geometry/base/HitAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/base/SightLine.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

namespace {

// Tells FindNearest which of several equally near vertices wins: its users in HitTest and
// HitTest3D take the last, QueryNearestPoint3D the first.
enum class OfEquals { First, Last };

// The index counts into the vertex arrays; the distance is the true one, not its square.
struct NearestVertex {
    size_t index;
    double distance;
};

}  // namespace

// A vertex whose distance is NaN is none.
template <OfEquals kChoice, class SquaredDistanceTo>
static std::optional<NearestVertex> FindNearest(size_t count, SquaredDistanceTo&& squaredDistanceTo) {
    // An index equal to count stands for none found, so a list without vertices, or with NaN
    // distances alone, ends in nullopt.
    size_t nearest = count;
    double least = std::numeric_limits<double>::max();
    for (size_t i = 0; i < count; ++i) {
        const double squared = squaredDistanceTo(i);
        // Both comparisons are false for NaN, which is how such a vertex drops out. For the
        // squares 9, 1, 1, First ends at index 1 and Last at index 2.
        if (squared < least || (kChoice == OfEquals::Last && squared == least)) {
            nearest = i;
            least = squared;
        }
    }
    // The loop compares squares, which have the same order as the distances, so a single root at
    // the end is enough.
    return nearest < count ? std::optional(NearestVertex{nearest, std::sqrt(least)}) : std::nullopt;
}

// Measures in x, y and z by a walk over all vertices; an index serves only the search in the plane
// in HitTest.
template <OfEquals kChoice>
static std::optional<NearestVertex> NearestInSpace(const VertexArrays& vertices, const WKSPointZ& from) {
    return FindNearest<kChoice>(vertices.Count(),
                                [&](size_t i) { return SquaredDistance(from, vertices.PositionZ(i)); });
}

// IRelationalOperator

HRESULT Multipoint::Equals(IGeometry* other, VARIANT_BOOL* result) {
    return IsEqual(Query<IClone>(other).Get(), result);
}

// IProximityOperator and IProximityOperator3D

// When there is none, the caller's point becomes empty.
HRESULT Multipoint::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    return Done([&] {
        // A radius of -1 sets no limit, so a miss here means that no vertex has a usable distance.
        // Of points just as near, the last is taken, as in any HitTest.
        const HRESULT result = HitTest(query, -1, HitVertex, nearest, nullptr, nullptr, nullptr, nullptr, nullptr);
        // S_FALSE is a success code in COM and has to be told apart, or the caller's point would
        // keep its old position.
        Check(result == S_FALSE ? nearest->SetEmpty() : result);
    });
}

HRESULT Multipoint::QueryNearestPoint3D(IPoint* query, uint32_t, IPoint* nearest) {
    // Awareness comes before the null checks, so a multipoint without heights answers kNotZAware
    // even for null pointers.
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    if (!query || !nearest) return E_POINTER;
    return Done([&] {
        // When this returns true, the answer is already in the caller's point and the plain walk
        // below must not overwrite it.
        if (operators::QueryNearestByUnits(*This(), *query, *nearest)) return;
        const VertexArrays& vertices = store_.Vertices();
        const auto found = NearestInSpace<OfEquals::First>(vertices, PositionZOf(query, reference_.Get()));
        PutPositionZ(*nearest, found ? vertices.PositionZ(found->index) : kEmptyPointZ, reference_.Get());
    });
}

// IHitTest and IHitTest3D

// Each point counts as a part and as a segment.
static HRESULT AnswerHit(PointStore& store, const std::optional<NearestVertex>& found, double searchRadius,
                         const HitAnswers& answers) {
    // The reach includes its end: a vertex at distance 1 is hit with a radius of 1 and missed with
    // 0.5.
    const bool isHit = found && ReachOf(searchRadius) >= found->distance;
    if (!isHit) return S_FALSE;
    if (answers.point) store.QueryPoint(found->index, answers.point);
    const auto index = static_cast<int32_t>(found->index);
    return answers.Tell(found->distance, index, index);
}

HRESULT Multipoint::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                            double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide,
                            VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    // The flags are cleared before the parts are looked at, so that they are also defined when
    // S_FALSE comes back early.
    if (rightSide) *rightSide = VARIANT_FALSE;
    if (hit) *hit = VARIANT_FALSE;
    if (!(hitParts & kHitPartsOfPoints)) return S_FALSE;
    return AtBoundary([&] {
        const WKSPoint from = PositionOf(query, reference_.Get());
        const std::vector<WKSPoint>& positions = store_.Vertices().positions;
        std::optional<NearestVertex> found;
        // The index is built on the stored positions, so it is used only where it is allowed and
        // the store has no point objects; otherwise the walk reads the positions afresh.
        if (MayIndex() && !store_.HasObjects()) {  // no point can change behind the index's back
            if (const auto nearest = Index(positions).Nearest(from, positions))
                found = {*nearest, std::sqrt(SquaredDistance(from, positions[*nearest]))};
        } else {
            found = FindNearest<OfEquals::Last>(positions.size(),
                                                [&](size_t i) { return SquaredDistance(from, positions[i]); });
        }
        return AnswerHit(store_, found, searchRadius, {hitPoint, hitDistance, partIndex, segmentIndex, hit});
    });
}

HRESULT Multipoint::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                              double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!IsAwareOf(kVertexZ)) return Report<IHitTest3D>(kNotZAware);
    if (!query) return E_POINTER;
    if (hit) *hit = VARIANT_FALSE;
    if (!(hitParts & kHitPartsOfPoints)) return S_FALSE;
    return AtBoundary([&] {
        const WKSPointZ from = PositionZOf(query, reference_.Get());
        // Being Z aware is a matter of the multipoint; the query point may still lack a height,
        // and then no distance in space exists.
        if (!HasValue(from.z)) return Report<IHitTest3D>(kNotZAware);
        const auto found = NearestInSpace<OfEquals::Last>(store_.Vertices(), from);
        return AnswerHit(store_, found, searchRadius, {hitPoint, hitDistance, partIndex, segmentIndex, hit});
    });
}

HRESULT Multipoint::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                               int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (!ray) return E_POINTER;
    if (hit) *hit = VARIANT_FALSE;
    // This compares for equality, while the other hit tests look for shared bits: HitVertex
    // combined with a further part finds nothing here.
    if (hitPart != HitVertex) return S_FALSE;
    const HitAnswers answers{hitPoint, hitDistance, partIndex, segmentIndex, hit};
    return AtBoundary([&] {
        const SightLine line = ReadSightLine(*ray);
        const ToleranceScope tolerances(This(), kVertexZ, Enclosing::Replace);
        const VertexArrays& vertices = store_.Vertices();
        const auto seen = NearestInSight(line, maxAngle, tolerances.xy, vertices.Count(),
                                         [&](size_t i) { return vertices.PositionZ(i); });
        // The index goes out once, after a 0, whereas AnswerHit gives it for both the part and the
        // segment.
        return seen ? answers.TellOfRay(seen->position, reference_.Get(), seen->aside, 0,
                                        static_cast<int32_t>(seen->index))
                    : S_FALSE;
    });
}

}  // namespace ZEPH
