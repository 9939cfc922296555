// Moves and transformations of whole arrays of vertices. Empty vertices stay empty.

#pragma once

#include "geometry/base/UsableNumbers.h"
#include "geometry/base/VertexArrays.h"
#include "math/polycurves/PolycurveData.h"
#include "spatialref/projecting/PointProjection.h"
#include "zeph/ComPtr.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferences.h"
#include "zeph/Transformations.h"
#include "zeph/Vectors.h"

namespace ZEPH {

template <class Mapping>
void MapInPlane(VertexArrays& vertices, Mapping&& mapping) {
    for (WKSPoint& position : vertices.positions) position = mapping(position);
}

// For vertices that all have heights.
template <class Mapping>
void MapInSpace(VertexArrays& vertices, Mapping&& mapping) {
    for (size_t i = 0; i < vertices.Count(); ++i) {
        const WKSPointZ mapped = mapping(WKSPointZ{vertices.positions[i].x, vertices.positions[i].y, vertices.zs[i]});
        vertices.positions[i] = {mapped.x, mapped.y};
        vertices.zs[i] = mapped.z;
    }
}

// Lends the arrays of paths, polylines and polygons to functions that work on vertices of any geometry.
template <class Edit>
void WithVertexArrays(PolycurveData& data, Edit&& edit) {
    VertexArrays vertices(std::move(data.points));
    vertices.zs = std::move(data.zs);
    vertices.ms = std::move(data.ms);
    vertices.ids = std::move(data.ids);
    const auto giveBack = [&] {
        data.points = std::move(vertices.positions);
        data.zs = std::move(vertices.zs);
        data.ms = std::move(vertices.ms);
        data.ids = std::move(vertices.ids);
    };
    try {
        edit(vertices);
    } catch (...) {
        giveBack();
        throw;
    }
    giveBack();
}

// Where a caller's point lies in the coordinates of the reference. Throws FailedCall when it has no position there.
WKSPointZ PositionIn(IPoint& point, ISpatialReference* reference);

// The components of a vector. One that lacks some would leave nothing of what it moves, and fails.
HRESULT WayAlong(IVector3D* vector, WKSPointZ* way);

// The map whose coordinates an affine transformation maps; null when they are those of the reference, or nobody knows.
ComPtr<ISpatialReference> OtherMapOf(ITransformation& transformation, ISpatialReference* reference);

// Any transformation, of the plane or of space; for one of space, missing heights count as 0. `heights` is empty where the
// geometry is not aware of them. A datum transformation works on the geographic coordinates below a projected
// reference, and answers the reference in which they end; all others answer null. Throws FailedCall with nothing
// changed.
ComPtr<ISpatialReference> TransformPositions(std::span<WKSPoint> positions, std::span<double> heights,
                                             ISpatialReference* reference, TransformDirection direction,
                                             ITransformation& transformation);

// To the grid of the reference, with heights if the vertices are aware of them. A failure has changed nothing.
HRESULT Snap(VertexArrays& vertices, ISpatialReference2& reference, uint32_t awareness);

// Whether coordinates change on the way from one reference to the other, and their projection: vertices that the target
// cannot hold become empty, and the answer says how many have arrived. Heights change only with a vertical
// transformation. Throws FailedCall with nothing changed.
bool NeedsProjection(ISpatialReference& from, ISpatialReference& to, IUnknown* transformation, uint32_t hint);
size_t ProjectVertices(VertexArrays& vertices, ISpatialReference& from, ISpatialReference& to,
                       const ProjectionChoices& choices);
// Vertices that come into a whole. References may be null.
void BringInto(ISpatialReference* reference, VertexArrays& vertices, ISpatialReference* from);

// The references between which a datum transformation runs in this direction; null for all others.
struct TransformationEnds {
    ComPtr<ISpatialReference> source, target;
};
TransformationEnds EndsOf(ITransformation& transformation, TransformDirection direction);

}  // namespace ZEPH
