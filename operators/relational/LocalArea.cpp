#include "operators/relational/LocalArea.h"

#include <cmath>
#include <numbers>

#include "operators/topologybridge/ArcOverlays.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH::operators {

// The corners of a square, or a circle of so many arcs.
static void AddRing(PolycurveData& area, const WKSPoint& center, double radius, bool clockwise, int arcs) {
    const int sides = arcs > 0 ? arcs : 4;
    const double step = (clockwise ? -2 : 2) * std::numbers::pi / sides;
    area.StartPart();
    const size_t start = area.points.size();
    for (int i = 0; i <= sides; ++i) {
        const double angle = std::numbers::pi / 4 + i * step;
        const WKSPoint corner =
            i < sides ? center + radius * WKSPoint{std::cos(angle), std::sin(angle)} : area.points[start];
        if (i > 0 && arcs > 0) area.AddCurve(ArcAbout(center, area.points.back(), corner, !clockwise, true));
        else area.Add(corner);
    }
}

std::optional<PolycurveData> LocalAreaOf(Operand& area, Operand& other, ISpatialReference* reference) {
    constexpr size_t kManyLines = 1000, kLinesOfCurve = 20;  // that take as long
    const PolycurveView& view = area.View();
    if (!area.AreAreas() || view.points.size() + kLinesOfCurve * view.curves.size() < kManyLines) return std::nullopt;
    const WKSEnvelope& place = other.Extent();
    const bool mayFit = MaxDimension(place) <= MaxDimension(area.Extent()) / 2;
    if (!mayFit || other.View().HasCurves()) return std::nullopt;

    // No clustering may reach from the place to a hole round it, or from there to the outer ring.
    const Precision precision = PrecisionOf(reference);
    const double tolerance = precision.Tolerance(Ordinate::XY), size = MaxDimension(place) / 2 + 100 * tolerance;
    const double outer = 1.8 * size, hole = 1.6 * size;
    const WKSPoint center = Center(place);
    const WKSEnvelope around = Expanded({center.x, center.y, center.x, center.y}, outer);
    // Otherwise the grid, or the tolerance, could be another one for each extent.
    const bool isOnGrid = precision.grid.HasXY() && tolerance >= LeastToleranceFor(area.Extent()) &&
                          Contains(precision.grid.XYDomain(), Union(area.Extent(), around));
    if (!isOnGrid) return std::nullopt;
    const Tolerances tolerances{.xy = tolerance, .xyInForce = true};
    const double reach = outer + 10 * tolerance;
    if (FindNearest(area.Outline(tolerances), center, reach, tolerances, Choice::First)) return std::nullopt;

    // Areas with many arcs go another way than those of lines, on which results have their rings in another order.
    const topology::Operand both[] = {topology::Operand(view), topology::Operand(other.View())};
    const int arcs = HaveManyCurves(both) ? 4 + static_cast<int>(other.View().points.size()) / 12 : 0;
    PolycurveData local{.areas = true};
    AddRing(local, center, outer, true, arcs);
    if (area.Locate(center, tolerances) != Location::Interior) AddRing(local, center, hole, false, arcs);
    return local;
}

}  // namespace ZEPH::operators
