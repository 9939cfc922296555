// An envelope's measures, and what it can tell of itself and others without the common operator bodies; for those, see
// OperatorLayers.h.

#include <cmath>

#include "geometry/points/Envelope.h"
#include "geometry/base/HitAnswers.h"
#include "geometry/base/PointAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "geometry/base/SightLine.h"
#include "math/lines/Distances3D.h"
#include "math/lines/Intersections3D.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// A caller's point is empty, and lies in the envelope's spatial reference, until a position is found for it.
void Envelope::PreparePoint(IPoint& result) const {
    Check(result.PutSpatialReference(reference_.Get()));
    Check(result.SetEmpty());
}

// IArea

HRESULT Envelope::GetArea(double* area) {
    // The output is written before emptiness is reported, so the caller's variable is set even
    // when the call fails. GetArea3D and GetVolume differ: for an empty envelope they give 0 and
    // succeed.
    if (!area) return E_POINTER;
    *area = Area(rectangle_);
    return Empty() ? Report<IArea>(kEmptyGeometry) : S_OK;
}

HRESULT Envelope::GetCentroid(IPoint** centroid) {
    return GivePoint(centroid, [&](IPoint* made) { return QueryCentroid(made); });
}

HRESULT Envelope::QueryCentroid(IPoint* centroid) {
    if (!centroid) return E_POINTER;
    return AtBoundary([&] {
        // This has to come before the test for emptiness, so that a failed call leaves the point
        // empty and in this envelope's reference instead of with its old position.
        PreparePoint(*centroid);
        if (Empty()) return Report<IArea>(kEmptyGeometry);
        return centroid->PutCoords(Center(rectangle_).x, Center(rectangle_).y);
    });
}

// IArea3D and IVolume: the envelope as a box

HRESULT Envelope::GetArea3D(double* area) {
    if (!area) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    // Sums the three kinds of faces and doubles them: a box of 4 by 4 by 5 gives 2 * (20 + 16 +
    // 20) = 112.
    const double width = Width(rectangle_), height = Height(rectangle_), depth = Box().zMax - Box().zMin;
    *area = Empty() ? 0 : 2 * (depth * width + width * height + depth * height);
    return S_OK;
}

HRESULT Envelope::GetCentroid3D(IPoint** centroid) {
    return GivePoint(centroid, [&](IPoint* made) { return QueryCentroid3D(made); });
}

HRESULT Envelope::QueryCentroid3D(IPoint* centroid) {
    if (!centroid) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IArea3D>(kNotZAware);
    return AtBoundary([&] {
        PreparePoint(*centroid);
        const WKSPoint center = Center(rectangle_);
        // An empty envelope leaves the point as PreparePoint made it, and the call succeeds, where
        // QueryCentroid reports an error. The height is midway between the ends, so 0 and 5 give
        // 2.5.
        if (!Empty()) PutPositionZ(*centroid, {center.x, center.y, (Box().zMin + Box().zMax) / 2});
        return S_OK;
    });
}

HRESULT Envelope::GetVolume(double* volume) {
    if (!volume) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IVolume>(kNotZAware);
    *volume = Empty() ? 0 : (Box().zMax - Box().zMin) * Area(rectangle_);
    return S_OK;
}

// IRelationalOperator and IRelationalOperator2

HRESULT Envelope::Equals(IGeometry* other, VARIANT_BOOL* result) { return IsEqual(Query<IClone>(other).Get(), result); }

// Another envelope may share the boundary; anything else must reach the inside.
static ContainsMode ModeFor(IGeometry& other) {
    return GeometryTypeOf(other) == GeometryTypeCode::Envelope ? ContainsMode::Closed : ContainsMode::Interior;
}

HRESULT Envelope::Contains(IGeometry* other, VARIANT_BOOL* result) {
    // ModeFor dereferences the other geometry, so null has to be turned away before the mode is
    // chosen.
    if (!other || !result) return E_POINTER;
    return AtBoundary([&] { return ContainsWithMode(other, ModeFor(*other), result); });
}

HRESULT Envelope::Within(IGeometry* other, VARIANT_BOOL* result) {
    if (!other || !result) return E_POINTER;
    return AtBoundary([&] { return WithinWithMode(other, ModeFor(*other), result); });
}

// Unlike those of other geometries, these two answer S_FALSE for no.
HRESULT Envelope::ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    return operators::Contains(This(), other, mode, result);
}

HRESULT Envelope::WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) {
    // Within is Contains with the roles exchanged: the other geometry goes first, as the
    // container. The mode goes along unchanged.
    return operators::Contains(other, This(), mode, result);
}

// IProximityOperator and IProximityOperator3D. The nearest point is one of the boundary, also from inside.

HRESULT Envelope::QueryNearestPoint(IPoint* query, uint32_t, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint from = PositionOf(query, reference_.Get());  // which may be the result too
        PreparePoint(*nearest);
        // Having no nearest point is no failure: the caller gets S_OK and a point that
        // PreparePoint has emptied.
        if (Empty() || ZEPH::IsEmpty(from)) return S_OK;
        const WKSPoint found = ProjectToBoundary(rectangle_, from);
        return nearest->PutCoords(found.x, found.y);
    });
}

HRESULT Envelope::QueryNearestPoint3D(IPoint* query, uint32_t, IPoint* nearest) {
    // Awareness is tested before the pointers, so an envelope without it reports that even when a
    // pointer is null.
    if (!IsAwareOf(kVertexZ)) return Report<IProximityOperator3D>(kNotZAware);
    if (!query || !nearest) return E_POINTER;
    return AtBoundary([&] {
        // The query is copied out before PreparePoint, because both arguments may be the same
        // point and PreparePoint would empty it.
        const WKSPointZ from = PositionZOf(query, reference_.Get());
        PreparePoint(*nearest);
        if (Empty() || ZEPH::IsEmpty(from)) return S_OK;
        // Heights may be in another unit than x and y, and the nearest point depends on both.
        // Query and box are therefore brought to one scale first, and the found height goes back
        // with 1 / ratio. With a ratio of 2, a zMax of 5 is searched as 10 and comes back as 5.
        // The box is a local copy, so the envelope keeps its own heights.
        const double ratio = ToleranceScope(This(), kVertexZ).zToXYRatio;
        WKSEnvelopeZ box = Box();
        box.zMin *= ratio;
        box.zMax *= ratio;
        PutPositionZ(*nearest, ScaledZ(NearestPointOnBox(ScaledZ(from, ratio), box), 1 / ratio));
        return S_OK;
    });
}

// IHitTest and IHitTest3D

HRESULT Envelope::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                          int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) {
    if (!query) return E_POINTER;
    // Set at the start, so that the early returns with S_FALSE below already carry the right
    // answer.
    if (hit) *hit = VARIANT_FALSE;
    if (Empty()) return S_FALSE;
    // A rectangle has the single part 0. It is told before the search, so a miss on an envelope
    // that isn't empty still writes it.
    if (partIndex) *partIndex = 0;
    // This depends on the parts asked for, not on the part found. Without an index the caller's
    // segmentIndex is left as it was.
    const bool hasIndex = hitParts & (HitBoundary | HitMidpoint | HitVertex);  // the centre has none
    const HitAnswers answers{hitPoint, hitDistance, partIndex, hasIndex ? segmentIndex : nullptr, hit};
    return AtBoundary([&] {
        // Read before any answer is written, as hitPoint may be the query itself.
        const WKSPoint from = PositionOf(query, reference_.Get());
        const auto found = ZEPH::HitTest(rectangle_, from, std::abs(ReachOf(searchRadius)), hitParts);
        if (!found) return S_FALSE;
        if (hitPoint) PutPosition(*hitPoint, found->point, reference_.Get());
        // Tells whether the query lies in the rectangle, and is written just when something was
        // hit.
        if (rightSide) *rightSide = ToVariantBool(ZEPH::Contains(rectangle_, from));
        return answers.Tell(found->distance, 0, found->index);
    });
}

static std::optional<Sighting> FirstPositionOnSurface(const SightLine& line, const WKSEnvelopeZ& box,
                                                      const Tolerances& tolerances) {
    // Far from zero a short step would lose its direction to rounding.
    const WKSPointZ next = line.origin + (Length(line.origin) + 1) * line.direction;
    // An origin or direction without values makes the next point empty too, and then there is no
    // line to follow.
    if (IsEmpty(next)) return std::nullopt;
    const BoxHits hits = IntersectSegmentBox(line.origin, next, box, true, tolerances);
    // The hit lies on the line itself, hence the zeros in the sighting, whereas a corner can lie
    // beside the line.
    return hits.meets ? std::optional(Sighting{0, hits.points[0], 0}) : std::nullopt;
}

// A missing end of the heights counts as 0.
HRESULT Envelope::HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                             int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    constexpr int32_t kNoIndex = INT32_MIN;
    constexpr size_t kCorners = 8;
    if (!ray) return E_POINTER;
    if (hit) *hit = VARIANT_FALSE;
    // Comes before the test for emptiness, so asking for the boundary gives E_NOTIMPL even on an
    // empty envelope. Parts other than surface and vertex are a plain miss.
    if (hitPart == HitBoundary) return E_NOTIMPL;
    if (Empty() || (hitPart != HitSurface && hitPart != HitVertex)) return S_FALSE;
    // A copy, so the zeros put in for missing heights serve this search and don't become the
    // envelope's own.
    WKSEnvelopeZ box = Box();
    if (!HasValue(box.zMin)) box.zMin = 0;
    if (!HasValue(box.zMax)) box.zMax = 0;
    const auto cornerAt = [&](size_t i) { return Corner(box, static_cast<int>(i)); };
    const HitAnswers answers{hitPoint, hitDistance, partIndex, segmentIndex, hit};
    return AtBoundary([&] {
        const SightLine line = ReadSightLine(*ray);
        const ToleranceScope tolerances(This(), kVertexZ, Enclosing::Replace);
        // The angle matters for corners alone. The surface has to be met by the line itself.
        const auto seen = hitPart == HitSurface ? FirstPositionOnSurface(line, box, tolerances)
                                                : NearestInSight(line, maxAngle, tolerances.xy, kCorners, cornerAt);
        // Neither a part nor a segment is told for a ray, so both indices are passed as kNoIndex.
        return seen ? answers.TellOfRay(seen->position, reference_.Get(), seen->aside, kNoIndex, kNoIndex) : S_FALSE;
    });
}

}  // namespace ZEPH
