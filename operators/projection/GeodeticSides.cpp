// Geodetic curves on their way to a map, where lines between two vertices are straight in longitude and latitude.

#include <algorithm>
#include <cmath>

#include "geometry/base/PolycurveProjection.h"
#include "operators/projection/AddedVertices.h"
#include "operators/projection/MapSheet.h"
#include "spatialref/projecting/ProjectionStep.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

using projection::CurveType;

void DivideOverPoles(PolycurveData& data, ISpatialReference& globe, ISpatialReference& map, CurveType curve) {
    const auto system = MapToDraw(SystemsOf(&map));
    if (!system || curve == CurveType::RhumbLine || operators::MapSheet(system).Repeats()) return;
    const GeodeticFrame frame = GeodeticFrame::Of(&globe);
    const double half = HalfCircle(frame.RadiansPerUnit()), gap = kSmallAngle / frame.RadiansPerUnit();
    // Sides at a pole, or farther round than half, bound an area and are no curves.
    const auto isAtPole = [&](const WKSPoint& p) { return std::abs(p.y) >= half / 2 - gap; };
    const auto isDivided = [&](const WKSPoint& from, const WKSPoint& to) {
        const double width = std::abs(to.x - from.x);
        return width > operators::kWidestLine * half && width <= half + gap && !isAtPole(from) && !isAtPole(to);
    };
    const auto isSideDivided = [&](const PolySegment& side) { return isDivided(side.from, side.to); };
    if (std::ranges::none_of(Segments(data.View()), isSideDivided)) return;
    operators::DivideLines(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<GeodeticVertex>& vertices) {
        if (isDivided(from, to)) { vertices.push_back(VertexAtLongitude(frame, from, to, curve, (from.x + to.x) / 2)); }
    });
}

}  // namespace ZEPH
