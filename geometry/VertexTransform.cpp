/*
 * Carries vertices from one spatial reference to another, by projection or by a given
 * transformation, and snaps them to a reference. Transform chooses between a flat and a spatial
 * way by the dimension that the transformation reports. Both ways compute in a copy and store it
 * only after the call has succeeded, so a failed call leaves the vertices as they were.
 * NeedsProjection tells beforehand whether projecting is called for; ProjectVertices does not ask
 * it.
 */
#include "geometry/VertexTransform.h"

#include <cmath>
#include <utility>

#include "geometry/Point.h"
#include "operators/PointProjection.h"
#include "platform/com/Boundary.h"
#include "spatialref/Comparison.h"
#include "spatialref/ProjectionPairs.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Errors.h"

namespace ZEPH {

WKSPointZ PositionIn(IPoint& point, ISpatialReference* reference) {
    ComPtr<ISpatialReference> own;
    point.GetSpatialReference(own.Receive());
    if (SpatialReferencesEqual(own.Get(), reference)) return PositionZOf(&point);
    // The projection is done on a copy, so that the caller's point keeps its coordinates and its
    // reference.
    const auto projected = Create<Point>();
    Check(projected->Assign(Query<IClone>(&point).Get()));
    Check(projected->Project(reference));
    return projected->PositionZ();
}

static uint32_t DimensionOf(ITransformation& transformation) {
    // Two holds for transformations that do not tell their dimension, which sends them the flat
    // way.
    uint32_t dimension = 2;
    if (const auto properties = Query<ITransformationProperties>(&transformation)) {
        properties->GetCoordinateDimension(&dimension);
    }
    return dimension;
}

static void TransformInSpace(VertexArrays& vertices, TransformDirection direction, ITransformation& transformation) {
    // A single vertex without a height fails the whole call, before zs is read by index below.
    if (!(Summarize(vertices).every & kVertexZ)) throw FailedCall{GEOMETRY_E_MISSING_Z};
    std::vector<WKSPointZ> points;
    points.reserve(vertices.Count());
    for (size_t i = 0; i < vertices.Count(); ++i) {
        points.push_back({vertices.places[i].x, vertices.places[i].y, vertices.zs[i]});
    }
    const auto count = static_cast<int32_t>(points.size());
    // Input and output are the same array, seen as x, y, z in a row. The count is one of points,
    // not of numbers: 5 points are 15 doubles.
    Check(transformation.TransformCoordinates(direction, count, &points.data()->x, &points.data()->x));
    // The function ignores the position it is given and hands out the results one by one, so it
    // relies on being called once for each vertex, in their order.
    MapInSpace(vertices, [next = points.begin()](const WKSPointZ&) mutable { return *next++; });
}

void Transform(VertexArrays& vertices, TransformDirection direction, ITransformation& transformation) {
    // Without vertices there is no first element whose x could be pointed to.
    if (vertices.Count() == 0) return;
    if (DimensionOf(transformation) == 3) return TransformInSpace(vertices, direction, transformation);
    std::vector<WKSPoint> places = vertices.places;
    const auto count = static_cast<int32_t>(places.size());
    Check(transformation.TransformCoordinates(direction, count, &places.data()->x, &places.data()->x));
    vertices.places = std::move(places);

    double origin = 0, shift = kNoValue;
    if (const auto heights = Query<IZShift>(&transformation)) heights->GetZShift(&origin, &shift);
    if (std::isfinite(shift)) vertices.Offset(kVertexZ, shift);
}

HRESULT Snap(VertexArrays& vertices, ISpatialReference2& reference, uint32_t awareness) {
    // Heights take part only if the geometry is aware of them and has some. The explicit null
    // matters, since data() of an empty vector need not be null.
    double* const zs = awareness & kVertexZ && !vertices.zs.empty() ? vertices.zs.data() : nullptr;
    return reference.SnapVertices(static_cast<int32_t>(vertices.Count()), vertices.places.data(), nullptr, zs);
}

bool NeedsProjection(ISpatialReference& from, ISpatialReference& to, IUnknown* transformation, uint32_t hint) {
    // Tested before the hint, so not even ProjectionHintForce asks for a projection from or to an
    // unknown system.
    if (Query<IUnknownCoordinateSystem>(&from) || Query<IUnknownCoordinateSystem>(&to)) return false;
    const uint32_t heights = NeedsHeights(&from, &to, transformation) ? kVerticalSystem : 0u;
    return hint & ProjectionHintForce || !SpatialReferencesEqual(&from, &to, kLongitudeRange | heights);
}

HRESULT ProjectVertices(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                        TransformDirection direction, IUnknown* transformation, uint32_t hint) {
    return AtBoundary([&] {
        ProjectPlaces(from, to, {direction, transformation, hint}, vertices.places, vertices.zs);
        return S_OK;
    });
}

// The ends as seen in the given direction: a transformation defined from A to B has source B and
// target A in Reverse. Both stay null for one that is neither of the two kinds asked for.
TransformationEnds EndsOf(ITransformation& transformation, TransformDirection direction) {
    TransformationEnds ends;
    if (const auto horizontal = Query<IGeoTransformation>(&transformation)) {
        Check(horizontal->GetSpatialReferences(ends.source.Receive(), ends.target.Receive()));
        // Programs may name projected ends; coordinates are those of the systems below.
        ends = {GeographicSystemOf(ends.source.Get()), GeographicSystemOf(ends.target.Get())};
    } else if (const auto vertical = Query<IHVCompositeDatumTransformation>(&transformation)) {
        Check(vertical->GetSpatialReferences(ends.source.Receive(), ends.target.Receive()));
    }
    if (direction == TransformDirection::Reverse) std::swap(ends.source, ends.target);
    return ends;
}

}  // namespace ZEPH
