// Paths that stay one on their way to another reference, and polycurves that only change their datum.

#include <algorithm>
#include <functional>

#include "geometry/base/PolycurveProjection.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/polycurves/editing/Densify.h"
#include "geometry/polycurves/editing/DensifyLimits.h"
#include "operators/projection/CurveImages.h"
#include "operators/projection/GlobeCuts.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

using operators::CurveImages;

static void DropEmptyVertices(PolycurveData& path) {
    const PolycurveData all = std::move(path);
    path = {.attributes = all.attributes, .areas = all.areas};
    path.StartPart();
    for (size_t i = 0; i < all.points.size(); ++i) {
        if (!IsEmpty(all.points[i])) path.Add(all.points[i], all.View().AttributesAt(i));
    }
    if (path.areas && !path.IsEmpty()) path.ClosePart();
}

void ProjectPath(PolycurveData& path, ISpatialReference& from, ISpatialReference& to) {
    const ToleranceScope tolerances(&from, kNoValue, 0, Enclosing::Replace);
    const ProjectionChoices choices;
    bool isWhole = true;
    ProjectWithCurves(path, {from, to, choices}, operators::kUsualStraying, tolerances, [&](PolycurveData& data) {
        VertexArrays vertices(std::move(data.points));
        vertices.zs = std::move(data.zs);
        const size_t arrived = ProjectVertices(vertices, from, to, choices);
        data.points = std::move(vertices.positions);
        data.zs = std::move(vertices.zs);
        return isWhole = arrived == data.points.size();
    });
    if (!isWhole) DropEmptyVertices(path);
}

ComPtr<ISpatialReference> ShiftPolycurve(PolycurveData& data, ISpatialReference* reference,
                                         TransformDirection direction, ITransformation& transformation) {
    ComPtr<ISpatialReference> globe(reference);
    if (Query<IProjectedCoordinateSystem>(reference)) {
        globe = Query<ISpatialReference>(GeographicSystemOf(reference));
        bool isKnownSimple = false;
        ProjectPolycurve(data, isKnownSimple, *reference, *globe, {});
    }
    const ToleranceScope tolerances(globe.Get(), kNoValue, 0, Enclosing::Replace);
    if (data.View().HasCurves() &&
        DimensionOf(transformation) != 2) {  // which would ask for heights beside the vertices
        data = CurvesAsLines(data.View(), FinenessFor(0, 0, false, tolerances), tolerances);
    }
    CurveImages curves(data.View(), tolerances);
    std::vector<WKSPoint> positions = std::move(data.points);
    const auto count = static_cast<ptrdiff_t>(positions.size());
    positions.insert(positions.end(), curves.Points().begin(), curves.Points().end());
    std::vector<double> ground(data.zs.empty() ? positions.size()
                                               : 0);  // without heights, X and Y go as though these were 0
    auto end =
        TransformPositions(positions, data.zs.empty() ? ground : data.zs, globe.Get(), direction, transformation);
    if (std::ranges::any_of(positions, [](const WKSPoint& p) { return IsEmpty(p); })) {
        throw FailedCall{PostOperatorError(IGeometry::Id, operators::kProjectionFailed)};
    }
    std::copy(positions.begin() + count, positions.end(), curves.Points().begin());
    positions.resize(static_cast<size_t>(count));
    data.points = std::move(positions);
    data.curves = curves.Between(data.points, tolerances);
    return end;
}

}  // namespace ZEPH
