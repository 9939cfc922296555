#include "math/attributes/HeightsWithin.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "math/attributes/CommonHeights.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveSplits.h"

namespace ZEPH {

static bool LacksHeights(std::span<const double> zs) { return !std::ranges::all_of(zs, HasValue); }

static WKSEnvelope ExtentOfPart(const PolycurveView& view, size_t part) {
    return view.HasCurves() ? EnvelopeOf(view.PartView(part)) : EnvelopeOf(view.Part(part));
}

static bool LacksHeights(const PolycurveView& view, size_t part) {
    return !view.zs.empty() && LacksHeights(view.zs.subspan(view.PartStart(part), view.Part(part).size()));
}

// Of the parts whose corners lack heights, or whose curves may leave the plane between their ends.
static WKSEnvelope ExtentToFill(std::span<PolycurveData* const> results) {
    WKSEnvelope extent = kEmptyEnvelope;
    for (const PolycurveData* result : results) {
        const PolycurveView view = result->View();
        if (view.zs.empty() || (!view.HasCurves() && !LacksHeights(view.zs))) continue;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const bool hasCurves = view.areas && !view.CurvesFrom(view.PartStart(part), view.PartEnd(part)).empty();
            if (hasCurves || LacksHeights(view, part)) extent = Union(extent, ExtentOfPart(view, part));
        }
    }
    return extent;
}

void HeightsWithin::FillIn(std::span<PolycurveData* const> results) {
    const WKSEnvelope extent = ExtentToFill(results);
    if (IsEmpty(extent)) return;
    FindAreas(extent);
    if (std::ranges::none_of(areas_, [](const Area& area) { return area.plane.has_value(); })) return;
    std::vector<GappyPart> parts;
    for (PolycurveData* result : results) {
        DivideCurves(*result);
        const PolycurveView view = result->View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!LacksHeights(view, part) || LeavesPlanes(view, part)) continue;
            parts.push_back({result, view.PartStart(part), WithOffsets(view.PartView(part))});
        }
    }
    // Beside a border that is not quite even, new corners lie as far off the plane as the border does.
    std::vector<PolycurveData*> offsets;
    for (GappyPart& part : parts) offsets.push_back(&part.offsets);
    FillCommonHeights(offsets, 0);
    for (const auto& [result, start, filled] : parts) {
        for (size_t i = 0; i < filled.zs.size(); ++i) {
            double& z = result->zs[start + i];
            if (!HasValue(z)) z = HeightAt(filled.points[i]) + filled.zs[i];
        }
    }
}

void HeightsWithin::FillFromSides(std::span<PolycurveData* const> results) {
    const auto lacksHeights = [](const PolycurveData* result) { return LacksHeights(result->zs); };
    if (std::ranges::none_of(results, lacksHeights)) return;
    FindAreas(EnvelopeOf(polygon_));  // the nearest side may be that of a hole beyond the results
    if (areas_.empty()) return;
    for (PolycurveData* result : results) {
        for (size_t i = 0; i < result->zs.size(); ++i) {
            if (!HasValue(result->zs[i])) result->zs[i] = HeightOfNearestSide(result->points[i]);
        }
    }
}

double HeightsWithin::HeightOfNearestSide(const WKSPoint& p) {
    double height = kNoValue;
    const WKSEnvelopeZ place = WithHeights(EnvelopeOf(p, p), 0, 0);
    boxes_->VisitNear(
        kNoLimit, [&](const WKSEnvelopeZ& box) { return Distance(box, place); },
        [&](uint32_t i, double limit) {
            if (!areas_[i].hasHeights) return limit;
            const NearestElement nearest = FindNearest(SidesOf(areas_[i]), p, limit, {});
            if (!nearest) return limit;
            height = HeightAt(areas_[i], nearest);
            return nearest.distance;
        });
    return height;
}

PolycurveData HeightsWithin::WithOffsets(const PolycurveView& part) {
    PolycurveData result = CopyOf(part);
    for (size_t i = 0; i < result.zs.size(); ++i) {
        const double rounding = 1e-12 * std::fabs(result.zs[i]);
        result.zs[i] -= HeightAt(result.points[i]);
        if (rounding >= std::fabs(result.zs[i])) result.zs[i] = 0;
    }
    return result;
}

// How many pieces of a curve keep to a slope, though heights change evenly along each.
template <SegmentCore S>
int HeightsWithin::PiecesOnSlope(const S& curve, double slope) const {
    constexpr double kMostTurn = std::numbers::pi / 12;  // so the rim of a shaft strays by less than 1 % of its fall
    const double most = std::fmin(curve.Length() / reach_, 1000);
    const int finest = curve.LineCount({.maxTurn = kMostTurn, .mostLines = static_cast<int>(most)});
    if (!(zTolerance_ > 0)) return finest;
    // On gentle slopes fewer will do, and along wide bends it takes more.
    constexpr double kHardlyVisible = 15, kVisible = 50;  // Z tolerances
    double rise = 0;                                      // of the curve over the chords of its quarters
    for (const double start : {0.0, 0.25, 0.5, 0.75}) {
        const WKSPoint chord = Midpoint(curve.PointAt(start), curve.PointAt(start + 0.25));
        rise = std::max(rise, slope * Distance(curve.PointAt(start + 0.125), chord));
    }
    const auto piecesFor = [&](double tolerances) {  // a piece strays by the square of its length
        constexpr double kRounding = 0.1;            // what has been divided once is fine enough
        return std::fmin(std::ceil(4 * std::sqrt(rise / (tolerances * zTolerance_)) - kRounding), most);
    };
    return static_cast<int>(std::clamp<double>(finest, piecesFor(kVisible), piecesFor(kHardlyVisible)));
}

// Those across a plane. A polyline with heights at both ends may be a bridge.
void HeightsWithin::DivideCurves(PolycurveData& result) {
    const PolycurveView view = result.View();
    double steepest = 0;
    for (const Area& area : areas_) steepest = std::max(steepest, area.plane ? Length(area.plane->slope) : 0);
    std::vector<SplitRequest> positions;
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine() || view.zs.empty()) continue;
        if (!view.areas && !LacksHeights(view.zs.subspan(segment.vertex, 2))) continue;
        VisitCore(segment, {}, [&](const auto& core) {
            if (PiecesOnSlope(core, steepest) <= 1) return;
            const std::optional<Place> place = PlaceOf(core.PointAt(0.5));
            if (!place || place->isOnSide || !place->area->plane) return;
            if (LeavesPlanesAt(view.PointZ(segment.vertex)) || LeavesPlanesAt(view.PointZ(segment.vertex + 1))) return;
            const int pieces = PiecesOnSlope(core, Length(place->area->plane->slope));
            for (int i = 1; i < pieces; ++i) {
                const double ratio = core.RatioAt(static_cast<double>(i) / pieces);
                positions.push_back({segment.part, segment.index, ratio * core.Length(), core.Length()});
            }
        });
    }
    if (positions.empty()) return;
    const std::vector<SplitResult> vertices = SplitAt(result, std::move(positions), false, 0, {});
    for (const SplitResult& split : vertices) result.zs[result.View().PartStart(split.part) + split.vertex] = kNoValue;
}

bool HeightsWithin::LeavesPlanes(const PolycurveView& view, size_t part) {
    for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
        if (LeavesPlanesAt(view.PointZ(i))) return true;
    }
    return false;
}

// What the sides of the polygon have themselves, such as those of a hole with a kerb, tells nothing of the area between them.
bool HeightsWithin::LeavesPlanesAt(const WKSPointZ& p) {
    if (!HasValue(p.z)) return false;
    const std::vector<Place> places = PlacesOf({p.x, p.y});
    return !places.empty() && std::ranges::none_of(places, [&](const Place& place) {
        if (!place.area->plane) return true;
        const double height = place.isOnSide
                                  ? HeightAt(*place.area, FindNearest(SidesOf(*place.area), {p.x, p.y}, kNoLimit, {}))
                                  : place.area->plane->HeightAt({p.x, p.y});
        return place.area->plane->tolerance >= std::fabs(p.z - height);
    });
}

IndexedShape HeightsWithin::SidesOf(Area& area) {
    if (!area.sides) area.sides.emplace(area.ring, Tolerances{});
    return {area.ring, *area.sides};
}

double HeightsWithin::HeightAt(const Area& area, const NearestElement& side) {
    const double ratio = VisitCore(IndexedShape(area.ring, *area.sides).Element(side.element), {},
                                   [&](const auto& core) { return core.RatioAt(side.parameter); });
    return std::lerp(area.ring.zs[side.element], area.ring.zs[side.element + 1], ratio);
}

// Only of rings that reach into the extent: the others may be thousands of holes.
void HeightsWithin::FindAreas(const WKSEnvelope& extent) {
    if (!polygon_.areas || polygon_.zs.empty()) return;
    std::vector<WKSEnvelopeZ> boxes;
    areas_.clear();
    for (size_t part = 0; part < polygon_.PartCount(); ++part) {
        const WKSEnvelope box = Expanded(ExtentOfPart(polygon_, part), reach_);
        if (!Intersects(box, extent)) continue;
        const PolycurveView ring = polygon_.PartView(part);
        boxes.push_back(WithHeights(box, 0, 0));
        const bool hasHeights = !LacksHeights(ring.zs);
        areas_.push_back({ring, Width(box) + Height(box), hasHeights, hasHeights ? PlaneOf(ring) : std::nullopt, {}});
    }
    boxes_.emplace(std::move(boxes));
}

std::optional<HeightsWithin::Plane> HeightsWithin::PlaneOf(const PolycurveView& ring) const {
    if (ring.IsEmpty()) return std::nullopt;
    const WKSPointZ origin = ring.PointZ(0);
    WKSPointZ normal{0, 0, 0};  // by Newell's method
    for (size_t i = 1; i < ring.points.size(); ++i) {
        normal = normal + Cross(ring.PointZ(i - 1) - origin, ring.PointZ(i) - origin);
    }
    const WKSPoint slope{-normal.x / normal.z, -normal.y / normal.z};
    double below = 0, above = 0;  // how far corners lie off the plane through the first one
    for (size_t i = 0; i < ring.points.size(); ++i) {
        const WKSPointZ corner = ring.PointZ(i) - origin;
        const double off = corner.z - Dot(slope, {corner.x, corner.y});
        below = std::min(below, off);
        above = std::max(above, off);
    }
    constexpr double kUnevenness = 0.1;  // as a share of the rise
    // The steeper an area, the less a position tells of the height. If it stands nearly upright, it counts as level.
    const double tolerance = 2 * (zTolerance_ + Length(slope) * reach_);
    const auto [lowest, highest] = std::ranges::minmax(ring.zs);
    const double rise = highest - lowest;
    if (!(above - below <= std::max(tolerance, kUnevenness * rise) && rise > tolerance)) return std::nullopt;
    return Plane{{origin.x, origin.y, origin.z + (below + above) / 2},
                 slope,
                 lowest,
                 highest,
                 std::max(tolerance, above - below)};
}

// Curves can reach farther than all corners, where the plane rises above what is known.
double HeightsWithin::Plane::HeightAt(const WKSPoint& p) const {
    return std::clamp(origin.z + Dot(slope, p - WKSPoint{origin.x, origin.y}), lowest, highest);
}

std::vector<HeightsWithin::Place> HeightsWithin::PlacesOf(const WKSPoint& p) {
    std::vector<Place> places;
    const auto isNear = [&](const WKSEnvelopeZ& box) { return Contains(InPlane(box), p); };
    boxes_->ForEach(isNear, [&](uint32_t i) {
        Area& area = areas_[i];
        const Location location = Locate(SidesOf(area), p, {.xy = reach_, .xyInForce = true});
        if (location != Location::Exterior) places.push_back({&area, location == Location::Boundary});
    });
    return places;
}

// No corner of a result lies within a hole, but for islands there. So the smallest ring round it is that of its own area.
std::optional<HeightsWithin::Place> HeightsWithin::PlaceOf(const WKSPoint& p) {
    const std::vector<Place> places = PlacesOf(p);
    const auto own = std::ranges::min_element(places, {}, [](const Place& place) { return place.area->size; });
    return own != places.end() ? std::optional(*own) : std::nullopt;
}

double HeightsWithin::HeightAt(const WKSPoint& p) {
    const std::optional<Place> place = PlaceOf(p);
    return place && place->area->plane ? place->area->plane->HeightAt(p) : kNoValue;
}

}  // namespace ZEPH
