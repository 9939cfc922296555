#include "operators/relational/LocalArea.h"

#include "operators/topologybridge/TopologyJob.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH::operators {

std::optional<PolycurveData> LocalAreaOf(Operand& area, const WKSEnvelope& place, ISpatialReference* reference) {
    constexpr size_t kManyPoints = 1000;
    const PolycurveView& view = area.View();
    if (!area.AreAreas() || view.points.size() < kManyPoints || view.HasCurves()) return std::nullopt;
    if (MaxDimension(place) > MaxDimension(area.Extent()) / 2)
        return std::nullopt;  // it will hardly fit beside the boundary

    // No clustering may reach from the place to a hole round it, or from there to the outer ring.
    const Precision precision = PrecisionOf(reference);
    const double tolerance = precision.Tolerance(Ordinate::XY), size = MaxDimension(place) / 2 + 100 * tolerance;
    const WKSPoint center = Center(place);
    const auto squareOf = [&](double half) { return Expanded({center.x, center.y, center.x, center.y}, half); };
    const WKSEnvelope outer = squareOf(1.3 * size), hole = squareOf(1.1 * size);
    // Otherwise the grid, or the tolerance, could be another one for each extent.
    const bool isOnGrid = precision.grid.HasXY() && tolerance >= LeastToleranceFor(area.Extent()) &&
                          Contains(precision.grid.XYDomain(), Union(area.Extent(), outer));
    if (!isOnGrid) return std::nullopt;
    const Tolerances tolerances{.xy = tolerance, .xyInForce = true};
    const double reach = Distance(center, {outer.xMax, outer.yMax}) + 10 * tolerance;
    if (FindNearest(area.Outline(tolerances), center, reach, tolerances, Choice::First)) return std::nullopt;

    PolycurveData local{.areas = true};
    local.StartPart();
    for (const WKSPoint& corner : CornerRing(outer)) local.Add(corner);
    if (area.Locate(center, tolerances) == Location::Interior) return local;
    local.StartPart();
    const auto corners = CornerRing(hole);
    for (size_t i = corners.size(); i > 0; --i) local.Add(corners[i - 1]);
    return local;
}

}  // namespace ZEPH::operators
