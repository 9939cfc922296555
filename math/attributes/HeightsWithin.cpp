#include "math/attributes/HeightsWithin.h"

#include <algorithm>
#include <cmath>

#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

void HeightsWithin::FillIn(PolycurveData& data) {
    if (std::ranges::all_of(data.zs, HasValue)) return;
    if (!boxes_) Prepare();
    if (areas_.empty()) return;
    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (std::ranges::all_of(view.PartView(part).zs, HasValue) || LeavesPlanes(view, part)) continue;
        for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
            if (HasValue(data.zs[i])) continue;
            const std::vector<const Plane*> planes = PlanesAt(view.points[i]);
            if (!planes.empty()) data.zs[i] = planes.front()->HeightAt(view.points[i]);
        }
    }
}

bool HeightsWithin::LeavesPlanes(const PolycurveView& view, size_t part) const {
    for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
        if (!HasValue(view.zs[i])) continue;
        const std::vector<const Plane*> planes = PlanesAt(view.points[i]);
        const auto isOn = [&](const Plane* plane) {
            return plane->tolerance >= std::fabs(view.zs[i] - plane->HeightAt(view.points[i]));
        };
        if (!planes.empty() && std::ranges::none_of(planes, isOn)) return true;
    }
    return false;
}

// Each with its holes. The rings of a polygon that is not simple count as one area.
static std::vector<PolycurveData> AreasOf(const PolycurveView& polygon) {
    const RingGroups groups = GroupRings(polygon, {});
    if (groups.owners.empty()) return {CopyOf(polygon)};
    std::vector<PolycurveData> areas;
    for (const uint32_t ring : groups.Order()) {
        if (!groups.IsHole(ring)) areas.push_back({.attributes = polygon.Attributes(), .areas = true});
        areas.back().AppendParts(polygon, ring, ring + 1);
    }
    return areas;
}

void HeightsWithin::Prepare() {
    std::vector<WKSEnvelopeZ> boxes;
    bool hasPlanes = false;  // most ground has none, which is quick to see
    for (size_t part = 0; polygon_.areas && !hasPlanes && part < polygon_.PartCount(); ++part) {
        hasPlanes = PlaneOf(polygon_.PartView(part)).has_value();
    }
    if (hasPlanes) {
        for (PolycurveData& rings : AreasOf(polygon_)) {
            const std::optional<Plane> plane = PlaneOf(rings.View());
            if (!plane) continue;
            boxes.push_back(WithHeights(Expanded(EnvelopeOf(rings.View()), reach_), plane->lowest, plane->highest));
            SegmentTree sides(rings.View(), {});
            areas_.push_back({std::move(rings), std::move(sides), *plane});
        }
    }
    boxes_.emplace(std::move(boxes));
}

std::optional<HeightsWithin::Plane> HeightsWithin::PlaneOf(const PolycurveView& area) const {
    if (area.zs.empty() || !std::ranges::all_of(area.zs, HasValue)) return std::nullopt;
    const WKSPointZ origin = area.PointZ(0);
    WKSPointZ normal{0, 0, 0};  // by Newell's method, from the exterior ring
    for (size_t i = 1; i < area.PartEnd(0); ++i) {
        normal = normal + Cross(area.PointZ(i - 1) - origin, area.PointZ(i) - origin);
    }
    const WKSPoint slope{-normal.x / normal.z, -normal.y / normal.z};
    double below = 0, above = 0;  // how far corners lie off the plane through the first one
    for (size_t i = 0; i < area.points.size(); ++i) {
        const WKSPointZ corner = area.PointZ(i) - origin;
        const double off = corner.z - Dot(slope, {corner.x, corner.y});
        below = std::min(below, off);
        above = std::max(above, off);
    }
    // The steeper an area, the less a position tells of the height. If it stands nearly upright, it counts as level.
    const double tolerance = 2 * (zTolerance_ + Length(slope) * reach_);
    const auto [lowest, highest] = std::ranges::minmax(area.zs);
    if (!(above - below <= tolerance && highest - lowest > tolerance)) return std::nullopt;
    return Plane{{origin.x, origin.y, origin.z + (below + above) / 2}, slope, lowest, highest, tolerance};
}

// Curves can reach farther than all corners, where the plane rises above what is known.
double HeightsWithin::Plane::HeightAt(const WKSPoint& p) const {
    return std::clamp(origin.z + Dot(slope, p - WKSPoint{origin.x, origin.y}), lowest, highest);
}

std::vector<const HeightsWithin::Plane*> HeightsWithin::PlanesAt(const WKSPoint& p) const {
    std::vector<const Plane*> planes;
    const auto isNear = [&](const WKSEnvelopeZ& box) { return Contains(InPlane(box), p); };
    boxes_->ForEach(isNear, [&](uint32_t i) {
        const PolycurveView view = areas_[i].rings.View();
        const Location location = Locate(IndexedShape(view, areas_[i].sides), p, {.xy = reach_, .xyInForce = true});
        if (location != Location::Exterior) planes.push_back(&areas_[i].plane);
    });
    return planes;
}

}  // namespace ZEPH
