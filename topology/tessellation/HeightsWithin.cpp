#include "topology/tessellation/HeightsWithin.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>
#include <numeric>

#include "math/attributes/CommonHeights.h"
#include "math/attributes/MissingHeights.h"
#include "math/polycurves/KeptVertices.h"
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

static double SizeOf(const WKSEnvelope& box) { return Width(box) + Height(box); }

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

// Whether triangles are found quickly. Of other borders, which are recorded step by step, some corners do for them.
static bool AreFew(const PolycurveView& ring) {
    constexpr size_t kFew = 1000, kLinesOfArc = 12;
    return ring.points.size() + kLinesOfArc * ring.curves.size() <= kFew;
}

// With lines in place of its curves, along which heights change evenly.
static PolycurveData WithLines(const PolycurveView& ring) {
    PolycurveData lines{.attributes = kVertexZ, .areas = true};
    lines.StartPart();
    for (const PolySegment& segment : Segments(ring)) {
        VisitCore(segment, {}, [&](const auto& core) {
            constexpr double kTurn = std::numbers::pi / 36;
            const int count = core.LineCount({.maxTurn = kTurn});
            for (int i = 0; i < count; ++i) {
                const double ratio = static_cast<double>(i) / count;
                const double z = std::lerp(ring.zs[segment.vertex], ring.zs[segment.vertex + 1], ratio);
                lines.Add(core.PointAt(core.ParameterAt(ratio)), {.z = z, .presence = kVertexZ});
            }
        });
    }
    lines.ClosePart();
    return lines;
}

// The corners that tell most of a ring's shape.
static std::vector<uint32_t> CornersOfShape(std::span<const WKSPoint> ring, size_t most, double finest) {
    for (double offset = finest;; offset *= 4) {
        std::vector<uint32_t> corners = KeptVertices(ring, offset);
        if (corners.size() <= most) return corners;
    }
}

// Corners at even steps tell the heights, and others the shape, such as both ends of a long and narrow slope. Both ends of long
// sides stay, too.
static PolycurveData Thinned(const PolycurveView& ring) {
    if (ring.HasCurves()) return Thinned(WithLines(ring).View());
    constexpr size_t kSteps = 300;
    constexpr double kLong = 2.5, kFinest = 1. / 64;
    const std::span<const WKSPoint> points = ring.points;
    const size_t count = points.size() - 1;
    const double length = Length(ring), step = length / kSteps, longSide = kLong * length / static_cast<double>(count);
    std::vector<bool> isOfShape(points.size());
    for (const uint32_t corner : CornersOfShape(points, kSteps, kFinest * step)) isOfShape[corner] = true;
    PolycurveData few{.attributes = ring.Attributes(), .areas = true};
    few.StartPart();
    for (size_t i = 0; i < count; ++i) {
        const double before = Distance(points[i > 0 ? i - 1 : count - 1], points[i]),
                     after = Distance(points[i], points[i + 1]);
        const bool isNeeded = few.points.empty() || Distance(few.points.back(), points[i + 1]) > step;
        if (isNeeded || isOfShape[i] || std::max(before, after) > longSide) few.Add(points[i], ring.AttributesAt(i));
    }
    few.ClosePart();
    return few;
}

void HeightsWithin::FillIn(std::span<PolycurveData* const> results, bool linesLieOnSurface) {
    const WKSEnvelope extent = ExtentToFill(results);
    if (IsEmpty(extent)) return;
    FindAreas(extent);
    const auto isLevel = [](const Area& area) { return area.plane.fit == Fit::Level; };
    if (std::ranges::all_of(areas_, isLevel)) return;
    std::vector<GappyPart> parts;
    for (PolycurveData* result : results) {
        DivideCurves(*result, linesLieOnSurface || result->areas);
        const PolycurveView view = result->View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!LacksHeights(view, part) || LeavesSurface(view, part)) continue;
            if (!result->areas && !linesLieOnSurface && IsOverBentArea(view, part)) continue;  // it may be a bridge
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
            double& z = result->zs[i];
            if (!HasValue(z)) z = HeightOnLevel(result->points[i]);
            if (!HasValue(z)) z = HeightOfNearestSide(result->points[i]);
        }
    }
}

// Level areas rise or fall towards large holes.
double HeightsWithin::HeightOnLevel(const WKSPoint& p) {
    const std::optional<Place> place = PlaceOf(p);
    return place && place->area->plane.fit == Fit::Level ? HeightOnTriangles(*place->area, p) : kNoValue;
}

double HeightsWithin::HeightOfNearestSide(const WKSPoint& p) {
    double height = kNoValue;
    boxes_->VisitNear(
        kNoLimit, [&](const WKSEnvelopeZ& box) { return Distance(InPlane(box), p); },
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
        if (!HasValue(result.zs[i])) continue;
        const double rounding = 1e-12 * std::fabs(result.zs[i]);
        const std::optional<Place> place = PlaceOf(result.points[i]);
        result.zs[i] -= place ? HeightIn(*place->area, result.points[i]) : kNoValue;
        // Heights change evenly along an arc, which leads it off the plane that all corners lie in. Only a bend follows its arcs.
        const bool isOnArc = place && place->isOnSide && place->area->plane.fit == Fit::Even &&
                             !place->area->plane.isBend && std::fabs(result.zs[i]) > place->area->plane.tolerance;
        if (isOnArc || rounding >= std::fabs(result.zs[i])) result.zs[i] = 0;
    }
    return result;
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
    constexpr double kNone = 1e-3;  // of the reach: the steps of a domain are no tolerance to draw by
    if (!(zTolerance_ > kNone * reach_)) return finest;
    // On gentle slopes fewer will do, and along wide bends it takes more.
    constexpr double kHardlyVisible = 5, kVisible = 50;  // Z tolerances
    const auto piecesFor = [&](double tolerances) {      // a piece strays by the square of its length
        constexpr double kRounding = 0.1;                // what has been divided once is fine enough
        return std::fmin(std::ceil(4 * std::sqrt(rise / (tolerances * zTolerance_)) - kRounding), most);
    };
    return static_cast<int>(std::clamp<double>(finest, piecesFor(kVisible), piecesFor(kHardlyVisible)));
}

template <SegmentCore S>
double HeightsWithin::RiseOf(const S& curve, Area& area) {
    if (area.plane.fit == Fit::Even) return MostRise(curve, RiseOnSlope(Length(area.plane.slope)));
    return MostRise(curve, [&](const WKSPoint& start, const WKSPoint& middle, const WKSPoint& end) {
        return std::fabs(HeightIn(area, middle) - std::midpoint(HeightIn(area, start), HeightIn(area, end)));
    });
}

// Those across a slope.
void HeightsWithin::DivideCurves(PolycurveData& result, bool liesOnSurface) {
    const PolycurveView view = result.View();
    double steepest = 0;
    for (const Area& area : areas_) {
        if (area.plane.fit == Fit::Level) continue;
        steepest = std::max(steepest, area.plane.fit == Fit::Even ? Length(area.plane.slope) : kNoLimit);
    }
    std::vector<SplitRequest> positions;
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine() || view.zs.empty()) continue;
        if (!liesOnSurface && !LacksHeights(view.zs.subspan(segment.vertex, 2))) continue;
        VisitCore(segment, {}, [&](const auto& core) {
            if (PiecesOnSurface(core, MostRise(core, RiseOnSlope(steepest))) <= 1) return;
            std::optional<Place> place;  // a circle may touch a side on its way
            for (const double position : {0.25, 0.5, 0.75}) {
                if (!place || place->isOnSide) place = PlaceOf(core.PointAt(position));
            }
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

bool HeightsWithin::IsOverBentArea(const PolycurveView& view, size_t part) {
    return std::ranges::any_of(view.Part(part), [&](const WKSPoint& p) {
        const std::optional<Place> place = PlaceOf(p);
        return place && !place->isOnSide && place->area->plane.fit == Fit::Bent;
    });
}

bool HeightsWithin::LeavesSurface(const PolycurveView& view, size_t part) {
    for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
        if (LeavesSurfaceAt(view.PointZ(i))) return true;
    }
    return false;
}

// What the sides of the polygon have themselves, such as those of a hole with a kerb, tells nothing of the area between them.
bool HeightsWithin::LeavesSurfaceAt(const WKSPointZ& p) {
    if (!HasValue(p.z)) return false;
    const std::vector<Place> places = PlacesOf({p.x, p.y});
    return !places.empty() && std::ranges::none_of(places, [&](const Place& place) {
        const double height = place.isOnSide && place.area->hasHeights
                                  ? HeightAt(*place.area, FindNearest(SidesOf(*place.area), {p.x, p.y}, kNoLimit, {}))
                                  : HeightIn(*place.area, {p.x, p.y});
        return !(std::fabs(p.z - height) > place.area->plane.tolerance);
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
    if (!filled_ && LacksHeights(polygon_.zs)) {
        filled_ = CopyOf(polygon_);
        FillMissingHeights(*filled_, kNoValue);
        polygon_ = filled_->View();
    }
    std::vector<WKSEnvelopeZ> boxes;
    areas_.clear();
    for (size_t part = 0; part < polygon_.PartCount(); ++part) {
        const WKSEnvelope box = Expanded(ExtentOfPart(polygon_, part), reach_);
        if (!Intersects(box, extent)) continue;
        const PolycurveView ring = polygon_.PartView(part);
        boxes.push_back(WithHeights(box, 0, 0));
        const bool hasHeights = !ring.IsEmpty() && !LacksHeights(ring.zs);
        areas_.push_back({ring, box, hasHeights, hasHeights ? PlaneOf(ring) : Plane{}, {}, {}});
    }
    boxes_.emplace(std::move(boxes));
}

HeightsWithin::Plane HeightsWithin::PlaneOf(const PolycurveView& ring) const {
    const WKSPointZ origin = ring.PointZ(0);
    WKSPointZ normal{0, 0, 0};  // by Newell's method
    for (size_t i = 1; i < ring.points.size(); ++i) {
        normal = normal + Cross(ring.PointZ(i - 1) - origin, ring.PointZ(i) - origin);
    }
    const WKSPoint slope = normal.z != 0 ? WKSPoint{-normal.x / normal.z, -normal.y / normal.z} : WKSPoint{0, 0};
    const auto offPlane = [&](const WKSPointZ& p) {
        return p.z - origin.z - Dot(slope, {p.x - origin.x, p.y - origin.y});
    };
    double below = 0, above = 0;  // how far corners lie off the plane through the first one
    for (size_t i = 0; i < ring.points.size(); ++i) {
        const double off = offPlane(ring.PointZ(i));
        below = std::min(below, off);
        above = std::max(above, off);
    }
    constexpr double kUnevenness = 0.1, kBesideTriangles = 0.01;  // as shares of the rise
    // The steeper an area, the less a position tells of the height. If it stands nearly upright, it counts as level.
    const double tolerance = 2 * (zTolerance_ + Length(slope) * reach_);
    const auto [lowest, highest] = std::ranges::minmax(ring.zs);
    const double rise = highest - lowest;
    double unevenness = above - below;
    const WKSEnvelope box = EnvelopeOf(ring.points);
    const double diagonal = std::hypot(Width(box), Height(box));
    int longCurves = 0;
    // The slope of a bend has its corners in one plane, and its edges far off it.
    for (const PolySegment& segment : Segments(ring)) {
        if (segment.IsLine()) continue;
        constexpr double kFromEndToEnd = 0.6;
        if (Distance(segment.from, segment.to) > kFromEndToEnd * diagonal) ++longCurves;
        const WKSPoint middle =
            VisitCore(segment, {}, [](const auto& core) { return core.PointAt(core.ParameterAt(0.5)); });
        const double z = std::midpoint(ring.zs[segment.vertex], ring.zs[segment.vertex + 1]);
        const double off = std::fabs(offPlane({middle.x, middle.y, z}));
        if (off > kUnevenness * rise) unevenness = std::max(unevenness, off);
    }
    const Fit fit = !(rise > tolerance)                ? Fit::Level
                    : unevenness <= tolerance          ? Fit::Even
                    : unevenness <= kUnevenness * rise ? Fit::Uneven
                                                       : Fit::Bent;
    return {{origin.x, origin.y, origin.z + (below + above) / 2},
            slope,
            lowest,
            highest,
            unevenness,
            std::max(tolerance, fit == Fit::Even ? 0 : kBesideTriangles * rise),
            fit,
            longCurves == 2};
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
    const auto own = std::ranges::min_element(places, {}, [](const Place& place) { return SizeOf(place.area->box); });
    return own != places.end() ? std::optional(*own) : std::nullopt;
}

double HeightsWithin::HeightAt(const WKSPoint& p) {
    const std::optional<Place> place = PlaceOf(p);
    return place ? HeightIn(*place->area, p) : kNoValue;
}

double HeightsWithin::HeightIn(Area& area, const WKSPoint& p) {
    const Plane& plane = area.plane;
    if (!area.hasHeights || plane.fit == Fit::Level) return kNoValue;
    if (plane.fit == Fit::Even) return plane.HeightAt(p);
    const double z = HeightOnTriangles(area, p);
    return HasValue(z) || plane.fit == Fit::Bent ? z : plane.HeightAt(p);
}

double HeightsWithin::HeightOnTriangles(Area& area, const WKSPoint& p) {
    if (!area.hasHeights) return kNoValue;
    if (!area.triangles) area.triangles = TrianglesOver(area);
    if (area.triangles->points.empty()) return kNoValue;
    if (const double z = area.triangles->HeightAt(p); HasValue(z)) return z;
    // Between a curve and its chord, and where the corners that do for a long path are too few for its bends.
    return HeightAt(area, FindNearest(SidesOf(area), p, kNoLimit, {}));
}

static constexpr double kRounding = 1e-9;  // of the place within a triangle

// With the heights of the rings, whose arcs stand as lines.
HeightsWithin::Triangles::Triangles(std::span<const PolycurveView> rings) {
    std::vector<int32_t> starts;
    for (const PolycurveView& ring : rings) {
        const PolycurveData lines = WithLines(ring);
        if (lines.IsEmpty()) continue;
        starts.push_back(static_cast<int32_t>(points.size()));
        points.insert(points.end(), lines.points.begin(), lines.points.end() - 1);
        zs.insert(zs.end(), lines.zs.begin(), lines.zs.end() - 1);
    }
    constexpr size_t kMost = 1000;  // beyond, to look for the least folds takes too long
    if (points.size() > kMost) {
        if (auto made = tessellation::TriangulateDelaunay(points, zs, starts)) corners = std::move(*made);
    } else if (auto made = tessellation::TriangulateAlongFolds(points, zs, starts)) {
        corners = std::move(made->triangles);
        foldAlongEaves = made->foldsAlongEaves;
    }
    std::vector<WKSEnvelopeZ> extents;
    for (const auto& [a, b, c] : corners) {
        const WKSEnvelope box = EnvelopeOf(std::array{points[a], points[b], points[c]});
        extents.push_back(WithHeights(Expanded(box, kRounding * SizeOf(box)), 0, 0));
    }
    boxes.emplace(std::move(extents));
}

// A hole that is half as wide as a level area is its other edge, such as the floor of a pit.
static bool IsOtherEdge(const PolycurveView& hole, const WKSEnvelope& ofArea) {
    return SizeOf(EnvelopeOf(hole)) >= 0.5 * SizeOf(ofArea);
}

HeightsWithin::Triangles::Offset HeightsWithin::Triangles::OffsetOf(const PolycurveView& hole) const {
    Offset offset;
    for (size_t i = 0; i < hole.points.size(); ++i) {
        const double height = HeightAt(hole.points[i]);
        if (HasValue(height)) offset.most = std::max(offset.most, std::fabs(height - hole.zs[i]));
        else offset.leavesThem = true;
    }
    return offset;
}

// The outline of a roof tells all of it, wherever its chimneys end. Other bent ground bends at holes, too, such as a copse. But what
// lies much farther off than it rises at all is a house at its eaves, and with holes between the two, its outline does not tell
// enough: then there are none.
HeightsWithin::Triangles HeightsWithin::TrianglesOver(const Area& area) const {
    constexpr size_t kVeryMany = 10'000;
    if (polygon_.points.size() - area.ring.points.size() > kVeryMany) return {};
    std::deque<PolycurveData> thinned;
    std::vector<PolycurveView> rings, holes;
    const auto addRing = [&](const PolycurveView& ring) {
        rings.push_back(AreFew(ring) ? ring : thinned.emplace_back(Thinned(ring)).View());
    };
    addRing(area.ring);
    for (size_t part = 0; part < polygon_.PartCount(); ++part) {
        const PolycurveView ring = polygon_.PartView(part);
        const bool isOther = !ring.IsEmpty() && ring.points.data() != area.ring.points.data();
        if (!isOther || !Contains(area.box, ExtentOfPart(polygon_, part)) || LacksHeights(ring.zs)) continue;
        if (area.plane.fit == Fit::Level && IsOtherEdge(ring, area.box)) addRing(ring);
        else holes.push_back(ring);
    }
    Triangles made(rings);
    if (made.corners.empty() && !AreFew(area.ring) && area.ring.points.size() <= kVeryMany) {
        rings.front() = area.ring;  // with fewer corners, a very winding outline crosses itself
        made = Triangles(rings);
    }
    if (made.foldAlongEaves || area.plane.fit != Fit::Bent) return made;
    constexpr double kFar = 3;
    const double rise = area.plane.highest - area.plane.lowest;
    std::vector<PolycurveView> beyondChords;
    for (const PolycurveView& hole : holes) {
        const auto [off, leavesThem] = made.OffsetOf(hole);
        if (off > kFar * rise) continue;
        if (off > std::max(area.plane.tolerance, area.plane.unevenness)) return {};
        if (off <= area.plane.tolerance) continue;
        if (leavesThem) beyondChords.push_back(hole);
        else rings.push_back(hole);
    }
    if (!AreFew(area.ring) && !beyondChords.empty()) {
        // They fit into the outline with all its corners.
        std::vector<PolycurveView> all = rings;
        all.front() = area.ring;
        all.insert(all.end(), beyondChords.begin(), beyondChords.end());
        if (Triangles withAll(all); !withAll.corners.empty()) return withAll;
    }
    if (rings.size() == 1) return made;
    Triangles withHoles(rings);
    return withHoles.corners.empty() ? made : withHoles;  // sides of holes may cross chords
}

// By how much each corner of a triangle counts at a position within it.
static std::array<double, 3> BarycentricWeights(const std::array<WKSPoint, 3>& corners, const WKSPoint& p) {
    const WKSPoint a = corners[0] - p, b = corners[1] - p, c = corners[2] - p;
    const double twiceArea = Cross(b - a, c - a);
    return {Cross(b, c) / twiceArea, Cross(c, a) / twiceArea, Cross(a, b) / twiceArea};
}

double HeightsWithin::Triangles::HeightAt(const WKSPoint& p) const {
    double height = kNoValue;
    const auto isNear = [&](const WKSEnvelopeZ& box) { return Contains(InPlane(box), p); };
    boxes->ForEach(isNear, [&](uint32_t triangle) {
        const auto& [a, b, c] = corners[triangle];
        const auto [ofA, ofB, ofC] = BarycentricWeights({points[a], points[b], points[c]}, p);
        if (std::min({ofA, ofB, ofC}) >= -kRounding) height = zs[a] + ofB * (zs[b] - zs[a]) + ofC * (zs[c] - zs[a]);
    });
    return height;
}

}  // namespace ZEPH
