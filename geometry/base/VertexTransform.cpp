#include "geometry/base/VertexTransform.h"

#include <cmath>
#include <utility>

#include "geometry/points/Point.h"
#include "platform/com/Boundary.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/projecting/AllOrNothing.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Errors.h"

namespace ZEPH {

WKSPointZ PositionIn(IPoint& point, ISpatialReference* reference) {
    ComPtr<ISpatialReference> own;
    point.GetSpatialReference(own.Receive());
    WKSPointZ position = PositionZOf(&point);
    if (!SpatialReferencesEqual(own.Get(), reference)) {
        const auto projected = Create<Point>();
        Check(projected->Assign(Query<IClone>(&point).Get()));
        Check(projected->Project(reference));
        position = projected->PositionZ();
    }
    if (IsEmpty(position)) throw FailedCall{GEOMETRY_E_EMPTY};
    return position;
}

// A vertex without a height moves as though it lay at 0, and gets none.
static void TransformInSpace(std::span<WKSPoint> positions, std::span<double> heights, TransformDirection direction,
                             ITransformation& transformation) {
    std::vector<WKSPointZ> points(positions.size());
    for (size_t i = 0; i < positions.size(); ++i) {
        const bool hasHeight = i < heights.size() && HasValue(heights[i]);
        points[i] = {positions[i].x, positions[i].y, hasHeight ? heights[i] : 0};
    }
    Check(TransformInPlace(transformation, direction, std::span(points)));
    for (size_t i = 0; i < positions.size(); ++i) {
        positions[i] = {points[i].x, points[i].y};
        if (i < heights.size() && HasValue(heights[i])) heights[i] = points[i].z;
    }
}

static void TransformInPlane(std::span<WKSPoint> positions, std::span<double> heights, TransformDirection direction,
                             ITransformation& transformation) {
    const auto lifting = heights.empty() ? nullptr : Query<IZShift>(&transformation);
    double origin = kNoValue, shift = kNoValue;
    if (lifting) Check(lifting->GetZShift(&origin, &shift));
    Check(TransformInPlace(transformation, direction, positions));
    if (!std::isfinite(shift)) return;
    for (double& height : heights) height += shift;
}

ComPtr<ISpatialReference> TransformPositions(std::span<WKSPoint> positions, std::span<double> heights,
                                             ISpatialReference* reference, TransformDirection direction,
                                             ITransformation& transformation) {
    TransformationEnds ends = EndsOf(transformation, direction);
    if (positions.empty()) return std::move(ends.target);
    const bool leavesMap = ends.source && Query<IProjectedCoordinateSystem>(reference);
    const PointProjection toGlobe(reference, leavesMap ? GeographicSystemOf(reference).Get() : nullptr);
    const uint32_t dimension = DimensionOf(transformation);
    AllOrNothing(&transformation, positions, [&](std::span<WKSPoint> some) {
        if (leavesMap) toGlobe.Run(some);
        const auto theirHeights = heights.first(std::min(heights.size(), some.size()));
        if (dimension == 2) TransformInPlane(some, theirHeights, direction, transformation);
        if (dimension == 3) TransformInSpace(some, theirHeights, direction, transformation);
    });
    return std::move(ends.target);
}

HRESULT Snap(VertexArrays& vertices, ISpatialReference2& reference, uint32_t awareness) {
    double* const zs = awareness & kVertexZ && !vertices.zs.empty() ? vertices.zs.data() : nullptr;
    return reference.SnapVertices(static_cast<int32_t>(vertices.Count()), vertices.positions.data(), nullptr, zs);
}

bool NeedsProjection(ISpatialReference& from, ISpatialReference& to, IUnknown* transformation, uint32_t hint) {
    if (!AreKnown(&from, &to)) return false;
    const uint32_t heights = NeedsHeights(&from, &to, transformation) ? kVerticalSystem : 0u;
    return hint & ProjectionHintForce || !SpatialReferencesEqual(&from, &to, kLongitudeRange | heights);
}

// References that project by themselves do so on geometries only.
static size_t ProjectOneByOne(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                              const ProjectionChoices& choices) {
    VertexArrays images = vertices;
    size_t arrived = 0;
    for (size_t i = 0; i < vertices.Count(); ++i) {
        if (IsEmpty(vertices.positions[i])) continue;
        const auto point = Create<Point>(vertices.positions[i], &from);
        if (HasValue(vertices.Z(i))) {
            Check(point->PutZAware(VARIANT_TRUE));
            Check(point->PutZ(vertices.zs[i]));
        }
        Check(ProjectByOverride(*point, to, choices));
        images.positions[i] = point->Position();
        images.PutAttribute(i, kVertexZ, point->PositionZ().z);
        arrived += !IsEmpty(images.positions[i]);
    }
    vertices = std::move(images);
    return arrived;
}

size_t ProjectVertices(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                       const ProjectionChoices& choices) {
    if (ProjectsItself(&from) || ProjectsItself(&to)) return ProjectOneByOne(vertices, from, to, choices);
    return ProjectPositions(from, to, choices, vertices.positions, vertices.zs);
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
    if (!IsForward(direction)) std::swap(ends.source, ends.target);
    return ends;
}

}  // namespace ZEPH
