/*
 * Moves arrays of vertices by transformations and between spatial references. TransformPositions
 * first asks OtherMapOf whether an affine transformation has a map of its own, in which case the
 * vertices go there and back. Otherwise it brings them to the source that EndsOf finds, transforms
 * them in the plane or in space, and answers the target in which they then lie. BringInto calls
 * ProjectVertices only where NeedsProjection tells it to. The helpers at the top bring a caller's
 * envelope, segment or point into a reference. Failures are thrown, except that WayAlong and Snap
 * answer an HRESULT.
 */
#include "geometry/base/VertexTransform.h"

#include <cmath>
#include <utility>

#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "platform/com/Boundary.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/projecting/AllOrNothing.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Errors.h"

namespace ZEPH {

// All three components have to be there: x = 1, y = 2 and a missing z give GEOMETRY_E_EMPTY. `way`
// may have been written to even then, so it counts only on S_OK.
HRESULT WayAlong(IVector3D* vector, WKSPointZ* way) {
    if (!vector) return E_POINTER;
    const HRESULT result = vector->QueryComponents(&way->x, &way->y, &way->z);
    if (Failed(result)) return result;
    return IsEmpty(*way) || !HasValue(way->z) ? GEOMETRY_E_EMPTY : S_OK;
}

template <class Kind>
static ComPtr<Kind> GeometryIn(Kind* geometry, ISpatialReference* reference) {
    const auto own = geometry && reference ? SpatialReferenceOf(*geometry) : nullptr;
    // With equal references the caller's own geometry comes back, not a copy, so what this answers
    // is for reading only. Otherwise a clone is projected and the caller's geometry stays as it
    // is.
    if (SpatialReferencesEqual(own.Get(), reference)) return ComPtr(geometry);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(geometry)->Clone(copy.Receive()));
    Check(RequiredInterface<IGeometry>(copy)->Project(reference));
    return RequiredInterface<Kind>(copy);
}
ComPtr<IEnvelope> EnvelopeIn(IEnvelope* envelope, ISpatialReference* reference) {
    return GeometryIn(envelope, reference);
}
ComPtr<ISegment> SegmentIn(ISegment* segment, ISpatialReference* reference) { return GeometryIn(segment, reference); }

ComPtr<IPoint> PointIn(IPoint* point, ISpatialReference* reference) {
    const auto own = point && reference ? SpatialReferenceOf(*point) : nullptr;
    if (SpatialReferencesEqual(own.Get(), reference)) return ComPtr(point);
    // The caller's point must not move, so a Point made here takes over its state and is projected
    // in its stead.
    const auto projected = Create<Point>();
    Check(projected->Assign(Query<IClone>(point).Get()));
    Check(projected->Project(reference));
    return projected;
}
WKSPointZ PositionZOf(IPoint* point, ISpatialReference* reference) {
    return PositionZOf(PointIn(point, reference).Get());
}
WKSPoint PositionOf(IPoint* point, ISpatialReference* reference) {
    const WKSPointZ position = PositionZOf(point, reference);
    return {position.x, position.y};
}

WKSPointZ PositionIn(IPoint& point, ISpatialReference* reference) {
    const WKSPointZ position = PositionZOf(&point, reference);
    // Tested after the projection, so that this catches both a point that was empty from the start
    // and one that has become so on the way.
    if (IsEmpty(position)) throw FailedCall{GEOMETRY_E_EMPTY};
    return position;
}

// One that cannot be reversed leaves the points alone, which is no success here.
template <class Vertex>
static void TransformAll(ITransformation& transformation, TransformDirection direction, std::span<Vertex> points) {
    const HRESULT result = TransformInPlace(transformation, direction, points);
    // S_FALSE is a success code in COM, hence a test of its own ahead of Check.
    if (result == S_FALSE) throw FailedCall{GEOMETRY_E_UNDEFINED_TRANSFORMATION};
    Check(result);
}

// Without heights, vertices move as though they lay at 0. Where only some are missing, nothing tells where these lie.
static void TransformInSpace(std::span<WKSPoint> positions, std::span<double> heights, TransformDirection direction,
                             ITransformation& transformation) {
    // The transformation works on this copy. When it fails, positions and heights are as they
    // were, and writing back afterwards cannot fail.
    std::vector<WKSPointZ> points(positions.size());
    for (size_t i = 0; i < positions.size(); ++i) {
        // An empty vertex may lack its height: heights of 5 and none pass if the second vertex is
        // empty, and fail if it has a position.
        if (!heights.empty() && !HasValue(heights[i]) && !IsEmpty(positions[i])) {
            throw FailedCall{GEOMETRY_E_MISSING_Z};
        }
        points[i] = {positions[i].x, positions[i].y, heights.empty() ? 0 : heights[i]};
    }
    TransformAll(transformation, direction, std::span(points));
    for (size_t i = 0; i < positions.size(); ++i) {
        positions[i] = {points[i].x, points[i].y};
        // Without a column of heights, the z that comes out is dropped.
        if (!heights.empty()) heights[i] = points[i].z;
    }
}

static void TransformInPlane(std::span<WKSPoint> positions, std::span<double> heights, TransformDirection direction,
                             ITransformation& transformation) {
    const auto lifting = heights.empty() ? nullptr : Query<IZShift>(&transformation);
    double origin = kNoValue, shift = kNoValue;
    // Asked for before the positions move, so that a failure here leaves them alone.
    if (lifting) Check(lifting->GetZShift(&origin, &shift));
    TransformAll(transformation, direction, positions);
    // The shift is still none when the transformation has no IZShift or there are no heights; then
    // the positions alone change.
    if (!std::isfinite(shift)) return;
    // A shift of 10 turns a height of 5 into 15 forward, and 15 into 5 on the way back. Missing
    // heights stay missing.
    for (double& height : heights) height += direction == TransformDirection::Forward ? shift : -shift;
}

ComPtr<ISpatialReference> OtherMapOf(ITransformation& transformation, ISpatialReference* reference) {
    const auto affine = Query<IAffineTransformation2D>(&transformation);
    ComPtr<ISpatialReference> own;
    if (affine) Check(affine->GetSpatialReference(own.Receive()));
    // An affine transformation without a reference of its own ends in null too, as does one that
    // is not affine.
    return SpatialReferencesEqual(own.Get(), reference) ? nullptr : own;
}

// Each vertex goes to that map and back, since what keeps shapes there hardly does so anywhere else.
static void TransformOnOtherMap(std::span<WKSPoint> positions, std::span<double> heights, ISpatialReference* reference,
                                ISpatialReference* map, TransformDirection direction, ITransformation& transformation) {
    // Both ways and the transformation run on copies. The caller's arrays are written only at the
    // end, when nothing can fail any more.
    std::vector<WKSPoint> images(positions.begin(), positions.end());
    std::vector<double> theirHeights(heights.begin(), heights.end());
    // Vertices that are empty from the start cannot arrive and must not count as lost: of 10 with
    // 2 empty, 8 have to arrive on each way, and a single one less fails the whole.
    const auto count = static_cast<size_t>(std::ranges::count_if(images, [](const auto& p) { return !IsEmpty(p); }));
    const auto move = [&](ISpatialReference* from, ISpatialReference* to) {
        const size_t arrived = PointProjection(from, to, {.keepsRange = false}).Run(images);
        if (arrived < count) throw FailedCall{GEOMETRY_E_UNDEFINED_TRANSFORMATION};
    };
    move(reference, map);
    TransformInPlane(images, theirHeights, direction, transformation);
    move(map, reference);
    std::ranges::copy(images, positions.begin());
    std::ranges::copy(theirHeights, heights.begin());
}

ComPtr<ISpatialReference> TransformPositions(std::span<WKSPoint> positions, std::span<double> heights,
                                             ISpatialReference* reference, TransformDirection direction,
                                             ITransformation& transformation) {
    if (const auto map = OtherMapOf(transformation, reference)) {
        TransformOnOtherMap(positions, heights, reference, map.Get(), direction, transformation);
        return nullptr;
    }
    // Read before anything moves. For a transformation that changes no datum both ends are null,
    // and so is the answer.
    TransformationEnds ends = EndsOf(transformation, direction);
    // A geometry without vertices still has to learn in which reference it ends.
    if (positions.empty()) return std::move(ends.target);
    // A change of datum counts in the angles of its own system, from the meridian of that.
    const bool leavesMap = static_cast<bool>(Query<IProjectedCoordinateSystem>(reference));
    constexpr uint32_t kWithoutShift = ProjectionHintDefault | ProjectionHintGivenTransformation;
    const PointProjection toSource(reference, ends.source.Get(), {.hint = kWithoutShift, .keepsRange = leavesMap});
    const uint32_t dimension = DimensionOf(transformation);
    AllOrNothing(&transformation, positions, [&](std::span<WKSPoint> some) {
        toSource.Run(some);
        // `heights` may be empty, and to ask a span for more elements than it has is undefined,
        // hence the smaller of both sizes.
        const auto theirHeights = heights.first(std::min(heights.size(), some.size()));
        if (dimension == 2) TransformInPlane(some, theirHeights, direction, transformation);
        if (dimension == 3) TransformInSpace(some, theirHeights, direction, transformation);
    });
    return std::move(ends.target);
}

HRESULT Snap(VertexArrays& vertices, ISpatialReference2& reference, uint32_t awareness) {
    // Null keeps heights out of the snapping, either because the geometry is not aware of them,
    // even if a column is there, or because no vertex has one.
    double* const zs = awareness & kVertexZ && !vertices.zs.empty() ? vertices.zs.data() : nullptr;
    return reference.SnapVertices(static_cast<int32_t>(vertices.Count()), vertices.positions.data(), nullptr, zs);
}

bool NeedsProjection(ISpatialReference& from, ISpatialReference& to, IUnknown* transformation, uint32_t hint) {
    // Between references of which one is unknown nothing can be projected, so this comes before
    // the hint that forces a projection.
    if (!AreKnown(&from, &to)) return false;
    // The vertical system joins the comparison only when heights take part in the projection.
    const uint32_t heights = NeedsHeights(&from, &to, transformation, hint) ? kVerticalSystem : 0u;
    return hint & ProjectionHintForce || !SpatialReferencesEqual(&from, &to, kLongitudeRange | heights);
}

// References that project by themselves do so on geometries only.
static size_t ProjectOneByOne(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                              const ProjectionChoices& choices) {
    // Images gather in a copy that replaces the vertices at the end, so that a failure at a later
    // vertex leaves the earlier ones unchanged too.
    VertexArrays images = vertices;
    size_t arrived = 0;
    for (size_t i = 0; i < vertices.Count(); ++i) {
        // Stays empty in the copy, keeps its attributes and does not count as arrived.
        if (IsEmpty(vertices.positions[i])) continue;
        const auto point = Create<Point>(vertices.positions[i], &from);
        if (HasValue(vertices.Z(i))) {
            Check(point->PutZAware(VARIANT_TRUE));
            Check(point->PutZ(vertices.zs[i]));
        }
        Check(ProjectByOverride(*point, to, choices));
        images.positions[i] = point->Position();
        // Changes the height alone; measure and ID stay. If no height comes out and there is no
        // column, none is created.
        images.PutAttribute(i, kVertexZ, point->PositionZ().z);
        // A vertex that the target cannot hold has become empty and is not counted, but it keeps
        // its place in the arrays.
        arrived += !IsEmpty(images.positions[i]);
    }
    vertices = std::move(images);
    return arrived;
}

size_t ProjectVertices(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                       const ProjectionChoices& choices) {
    // One such reference at either end is enough for the way vertex by vertex.
    if (ProjectsItself(&from) || ProjectsItself(&to)) return ProjectOneByOne(vertices, from, to, choices);
    return ProjectPositions(from, to, choices, vertices.positions, vertices.zs);
}

void BringInto(ISpatialReference* reference, VertexArrays& vertices, ISpatialReference* from) {
    // Without both references there is no way to go, and the same object needs no comparison.
    if (!from || !reference || from == reference) return;
    if (NeedsProjection(*from, *reference, nullptr, ProjectionHintDefault)) {
        // The number of arrivals is not looked at: vertices that the reference cannot hold come in
        // empty, without a failure.
        ProjectVertices(vertices, *from, *reference, {});
    }
}

TransformationEnds EndsOf(ITransformation& transformation, TransformDirection direction) {
    TransformationEnds ends;
    if (const auto horizontal = Query<IGeoTransformation>(&transformation)) {
        Check(horizontal->GetSpatialReferences(ends.source.Receive(), ends.target.Receive()));
        // Programs may name projected ends; coordinates are those of the systems below.
        ends = {GeographicSystemOf(ends.source.Get()), GeographicSystemOf(ends.target.Get())};
    } else if (const auto vertical = Query<IHVCompositeDatumTransformation>(&transformation)) {
        Check(vertical->GetSpatialReferences(ends.source.Receive(), ends.target.Receive()));
    }
    // Backwards, a transformation from A to B starts in B and ends in A. Where both ends are null
    // the swap changes nothing.
    if (!IsForward(direction)) std::swap(ends.source, ends.target);
    return ends;
}

}  // namespace ZEPH
