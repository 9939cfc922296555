#include "topology/tessellation/HeightsWithin.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveSplits.h"
#include "topology/tessellation/Triangulation.h"

namespace ZEPH {

static bool LacksHeights(std::span<const double> zs) { return !std::ranges::all_of(zs, HasValue); }

static WKSEnvelope ExtentOfPart(const PolycurveView& view, size_t part) {
    return view.HasCurves() ? EnvelopeOf(view.PartView(part)) : EnvelopeOf(view.Part(part));
}

static bool LacksHeights(const PolycurveView& view, size_t part) {
    return !view.zs.empty() && LacksHeights(view.zs.subspan(view.PartStart(part), view.Part(part).size()));
}

// Of the parts whose corners lack heights, or whose curves may leave a slope between their ends.
static WKSEnvelope ExtentToFill(std::span<PolycurveData* const> results) {
    WKSEnvelope extent = kEmptyEnvelope;
    for (const PolycurveData* result : results) {
        const PolycurveView view = result->View();
        if (view.zs.empty() || (!view.HasCurves() && !LacksHeights(view.zs))) continue;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const bool hasCurves = !view.CurvesFrom(view.PartStart(part), view.PartEnd(part)).empty();
            if (hasCurves || LacksHeights(view, part)) extent = Union(extent, ExtentOfPart(view, part));
        }
    }
    return extent;
}

void HeightsWithin::FillIn(std::span<PolycurveData* const> results, bool linesLieOnSurface) {
    const WKSEnvelope extent = ExtentToFill(results);
    if (IsEmpty(extent)) return;
    FindAreas(extent);
    // The sides that tell the heights of a bent area may lie far from the results.
    const auto isBent = [](const Area& area) { return area.plane.fit == Fit::None; };
    if (!isLevel_ && std::ranges::any_of(areas_, isBent)) FindAreas(EnvelopeOf(polygon_));
    if (areas_.empty()) return;
    for (PolycurveData* result : results) {
        DivideCurves(*result, linesLieOnSurface || result->areas);
        const PolycurveView view = result->View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!LacksHeights(view, part) || LeavesSurface(view, part)) continue;
            for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
                if (!HasValue(result->zs[i])) result->zs[i] = HeightAt(result->points[i]);
            }
        }
    }
}

void HeightsWithin::FillFromSides(std::span<PolycurveData* const> results) {
    const auto lacksHeights = [](const PolycurveData* result) { return LacksHeights(result->zs); };
    if (std::ranges::none_of(results, lacksHeights)) return;
    FindAreas(EnvelopeOf(polygon_));
    if (areas_.empty()) return;
    for (PolycurveData* result : results) {
        for (size_t i = 0; i < result->zs.size(); ++i) {
            if (!HasValue(result->zs[i])) result->zs[i] = NearestSide(result->points[i], kNoLimit).z;
        }
    }
}

// The most that riseOver(start, middle, end) tells of a quarter of a curve.
template <SegmentCore S, class RiseOver>
static double MostRise(const S& curve, RiseOver&& riseOver) {
    double most = 0;
    for (const double start : {0.0, 0.25, 0.5, 0.75}) {
        most =
            std::max(most, riseOver(curve.PointAt(start), curve.PointAt(start + 0.125), curve.PointAt(start + 0.25)));
    }
    return most;
}

// Of a slope over the chord of a curve.
static auto RiseOnSlope(double slope) {
    return [slope](const WKSPoint& start, const WKSPoint& middle, const WKSPoint& end) {
        return slope * Distance(middle, Midpoint(start, end));
    };
}

// How many pieces of a curve keep to a surface, though heights change evenly along each. `rise`: of its quarters over their
// chords.
template <SegmentCore S>
int HeightsWithin::PiecesOnSurface(const S& curve, double rise) const {
    if (!(rise > 0)) return 1;
    constexpr double kMostTurn = std::numbers::pi / 12;  // so the rim of a shaft strays by less than 1 % of its fall
    const double most = std::fmin(curve.Length() / reach_, 1000);
    const int finest = curve.LineCount({.maxTurn = kMostTurn, .mostLines = static_cast<int>(most)});
    if (!(zTolerance_ > 0)) return finest;
    // On gentle slopes fewer will do, and along wide bends it takes more.
    constexpr double kHardlyVisible = 15, kVisible = 50;  // Z tolerances
    const auto piecesFor = [&](double tolerances) {       // a piece strays by the square of its length
        constexpr double kRounding = 0.1;                 // what has been divided once is fine enough
        return std::fmin(std::ceil(4 * std::sqrt(rise / (tolerances * zTolerance_)) - kRounding), most);
    };
    return static_cast<int>(std::clamp<double>(finest, piecesFor(kVisible), piecesFor(kHardlyVisible)));
}

template <SegmentCore S>
double HeightsWithin::RiseOf(const S& curve, Area& area) {
    if (area.plane.fit != Fit::None) return MostRise(curve, RiseOnSlope(Length(area.plane.slope)));
    return MostRise(curve, [&](const WKSPoint& start, const WKSPoint& middle, const WKSPoint& end) {
        return std::fabs(HeightIn(area, middle) - std::midpoint(HeightIn(area, start), HeightIn(area, end)));
    });
}

// Those across a slope.
void HeightsWithin::DivideCurves(PolycurveData& result, bool liesOnSurface) {
    const PolycurveView view = result.View();
    if (isLevel_) return;
    double steepest = 0;
    for (const Area& area : areas_) {
        steepest = std::max(steepest, area.plane.fit == Fit::None ? kNoLimit : Length(area.plane.slope));
    }
    std::vector<SplitRequest> positions;
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine() || view.zs.empty()) continue;
        if (!liesOnSurface && !LacksHeights(view.zs.subspan(segment.vertex, 2))) continue;
        VisitCore(segment, {}, [&](const auto& core) {
            if (PiecesOnSurface(core, MostRise(core, RiseOnSlope(steepest))) <= 1) return;
            const std::optional<Place> place = PlaceOf(core.PointAt(0.5));
            if (!place || place->isOnSide) return;
            if (LeavesSurfaceAt(view.PointZ(segment.vertex)) || LeavesSurfaceAt(view.PointZ(segment.vertex + 1)))
                return;
            const int pieces = PiecesOnSurface(core, RiseOf(core, *place->area));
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

// Corners beside those without a height tell it.
bool HeightsWithin::LeavesSurface(const PolycurveView& view, size_t part) {
    const size_t start = view.PartStart(part), end = view.PartEnd(part);
    for (size_t i = start; i < end; ++i) {
        const bool isBesideGap = (i > start && !HasValue(view.zs[i - 1])) || (i + 1 < end && !HasValue(view.zs[i + 1]));
        if (isBesideGap && LeavesSurfaceAt(view.PointZ(i))) return true;
    }
    return false;
}

// What the sides of the polygon have themselves, such as those of a hole with a kerb, tells nothing of the area between them.
bool HeightsWithin::LeavesSurfaceAt(const WKSPointZ& p) {
    if (!HasValue(p.z)) return false;
    const std::vector<Place> places = PlacesOf({p.x, p.y});
    return !places.empty() && std::ranges::none_of(places, [&](const Place& place) {
        if (!place.area->hasHeights) return true;
        const double height =
            place.isOnSide ? NearestOn(*place.area, {p.x, p.y}, kNoLimit).z : HeightIn(*place.area, {p.x, p.y});
        return place.area->plane.tolerance >= std::fabs(p.z - height);
    });
}

IndexedShape HeightsWithin::SidesOf(Area& area) {
    if (!area.sides) area.sides.emplace(area.ring, Tolerances{});
    return {area.ring, *area.sides};
}

HeightsWithin::SidePoint HeightsWithin::NearestOn(Area& area, const WKSPoint& p, double limit, Choice choice) {
    const IndexedShape sides = SidesOf(area);
    const NearestElement nearest = FindNearest(sides, p, limit, {}, choice);
    if (!nearest) return {};
    const double ratio = VisitCore(sides.Element(nearest.element), {},
                                   [&](const auto& core) { return core.RatioAt(nearest.parameter); });
    const double z = std::lerp(area.ring.zs[nearest.element], area.ring.zs[nearest.element + 1], ratio);
    return {nearest.point, z, nearest.distance};
}

HeightsWithin::SidePoint HeightsWithin::NearestSide(const WKSPoint& p, double limit, Choice choice) {
    SidePoint nearest;
    boxes_->VisitNear(
        limit, [&](const WKSEnvelopeZ& box) { return Distance(InPlane(box), p); },
        [&](uint32_t i, double nearer) {
            if (!areas_[i].hasHeights) return nearer;
            const SidePoint found = NearestOn(areas_[i], p, nearer, choice);
            if (!(found.distance < nearer)) return nearer;
            nearest = found;
            return found.distance;
        });
    return nearest;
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
        const bool hasHeights = !ring.IsEmpty() && !LacksHeights(ring.zs);
        areas_.push_back({ring, Width(box) + Height(box), hasHeights, hasHeights ? PlaneOf(ring) : Plane{}, {}, {}});
    }
    boxes_.emplace(std::move(boxes));
    isLevel_ = std::ranges::all_of(polygon_.zs, [&](double z) { return z == polygon_.zs[0]; });
}

HeightsWithin::Plane HeightsWithin::PlaneOf(const PolycurveView& ring) const {
    const WKSPointZ origin = ring.PointZ(0);
    WKSPointZ normal{0, 0, 0};  // by Newell's method
    for (size_t i = 1; i < ring.points.size(); ++i) {
        normal = normal + Cross(ring.PointZ(i - 1) - origin, ring.PointZ(i) - origin);
    }
    const WKSPoint slope = normal.z != 0 ? WKSPoint{-normal.x / normal.z, -normal.y / normal.z} : WKSPoint{0, 0};
    double below = 0, above = 0;  // how far corners lie off the plane through the first one
    for (size_t i = 0; i < ring.points.size(); ++i) {
        const WKSPointZ corner = ring.PointZ(i) - origin;
        const double off = corner.z - Dot(slope, {corner.x, corner.y});
        below = std::min(below, off);
        above = std::max(above, off);
    }
    constexpr double kUnevenness = 0.1, kBesideBends = 0.01;  // as shares of the rise
    // The steeper an area, the less a position tells of the height. If it stands nearly upright, it counts as level.
    const double tolerance = 2 * (zTolerance_ + Length(slope) * reach_);
    const auto [lowest, highest] = std::ranges::minmax(ring.zs);
    const double rise = highest - lowest;
    const Fit fit = !(rise > tolerance)                   ? Fit::None
                    : above - below <= tolerance          ? Fit::Even
                    : above - below <= kUnevenness * rise ? Fit::Uneven
                                                          : Fit::None;
    return {{origin.x, origin.y, origin.z + (below + above) / 2},
            slope,
            lowest,
            highest,
            fit == Fit::Even ? tolerance : std::max(tolerance, kBesideBends * rise),
            fit};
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
    return place ? HeightIn(*place->area, p) : kNoValue;
}

// By how much each corner of a triangle counts at a position within it.
static std::array<double, 3> BarycentricWeights(const std::array<WKSPoint, 3>& corners, const WKSPoint& p) {
    const WKSPoint a = corners[0] - p, b = corners[1] - p, c = corners[2] - p;
    const double twiceArea = Cross(b - a, c - a);
    return {Cross(b, c) / twiceArea, Cross(c, a) / twiceArea, Cross(a, b) / twiceArea};
}

HeightsWithin::Triangles::Triangles(const PolycurveView& view) : rings(view) {
    constexpr size_t kFew = 50;
    if (rings.HasCurves() || rings.points.size() > kFew || LacksHeights(rings.zs)) return;
    if (auto made = tessellation::TriangulateDelaunay(rings.points, rings.zs, rings.partStarts))
        corners = std::move(*made);
}

double HeightsWithin::Triangles::HeightAt(const WKSPoint& p) const {
    constexpr double kRounding = 1e-9;
    for (const auto& [a, b, c] : corners) {
        const auto [ofA, ofB, ofC] = BarycentricWeights({rings.points[a], rings.points[b], rings.points[c]}, p);
        if (!(std::min({ofA, ofB, ofC}) >= -kRounding)) continue;
        return rings.zs[a] + ofB * (rings.zs[b] - rings.zs[a]) + ofC * (rings.zs[c] - rings.zs[a]);
    }
    return kNoValue;
}

double HeightsWithin::HeightIn(Area& area, const WKSPoint& p) {
    if (!area.hasHeights) return kNoValue;
    if (isLevel_) return polygon_.zs[0];
    if (area.plane.fit == Fit::Even) return area.plane.HeightAt(p);
    // Holes in a slope may have heights of their own, such as a kerb.
    const bool isSlope = area.plane.fit == Fit::Uneven;
    std::optional<Triangles>& triangles = isSlope ? area.triangles : triangles_;
    if (!triangles) triangles.emplace(isSlope ? area.ring : polygon_);
    if (const double z = triangles->HeightAt(p); HasValue(z)) return z;
    return HeightBetweenSides(p, [&](const WKSPoint& center, double limit) {
        return isSlope ? NearestOn(area, center, limit, Choice::AboutNearest)
                       : NearestSide(center, limit, Choice::AboutNearest);
    });
}

// From the first corner to the center of the circle through all three.
static WKSPoint WayToCenter(const std::array<WKSPoint, 3>& corners) {
    const WKSPoint a = corners[1] - corners[0], b = corners[2] - corners[0];
    const WKSPoint across = SquaredLength(a) * b - SquaredLength(b) * a;
    return 0.5 / Cross(a, b) * WKSPoint{across.y, -across.x};
}

// Begins with any triangle round the position. As long as a side comes into the circle through its corners, the nearest point
// there takes the place of that corner which leaves the position within the triangle. Corners that lie on no side then move
// outwards, until each has found one.
template <class FindSide>
double HeightsWithin::HeightBetweenSides(const WKSPoint& p, FindSide&& nearestSide) const {
    constexpr int kMostSteps = 100;   // some ten are usual
    constexpr double kInside = 0.99;  // of the radius
    constexpr double kOutwards = 4;
    const SidePoint nearest = nearestSide(p, kNoLimit);
    if (!(nearest.distance > reach_)) return nearest.z;
    const WKSPoint ahead = 3 * (p - nearest.point), aside{-ahead.y, ahead.x};
    std::array<WKSPoint, 3> corners{nearest.point, p + ahead + aside, p + ahead - aside};
    std::array<double, 3> heights{nearest.z, kNoValue, kNoValue};
    for (int step = 0; step < kMostSteps; ++step) {
        const WKSPoint way = WayToCenter(corners);
        const SidePoint inside = nearestSide(corners[0] + way, kInside * Length(way));
        if (!HasValue(inside.z)) {
            if (!LacksHeights(heights)) break;
            for (size_t i = 0; i < 3; ++i) {
                if (!HasValue(heights[i])) corners[i] = p + kOutwards * (corners[i] - p);
            }
            continue;
        }
        const auto leastWeightWithout = [&](size_t i) {
            std::array<WKSPoint, 3> others = corners;
            others[i] = inside.point;
            const double least = std::ranges::min(BarycentricWeights(others, p));
            return HasValue(least) ? least : -kNoLimit;
        };
        const size_t replaced = std::ranges::max(std::array<size_t, 3>{0, 1, 2}, {}, leastWeightWithout);
        corners[replaced] = inside.point;
        heights[replaced] = inside.z;
    }
    const std::array<double, 3> weights = BarycentricWeights(corners, p);
    const double rise = weights[1] * (heights[1] - heights[0]) + weights[2] * (heights[2] - heights[0]);
    return HasValue(rise) ? heights[0] + rise : nearest.z;
}

}  // namespace ZEPH
