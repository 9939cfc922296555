#include "topology/tessellation/Triangulation.h"

#include <algorithm>

#include "math/base/Envelopes.h"
#include "platform/com/Boundary.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::tessellation {

namespace {

WKSPointZ PointAt(const Rings& rings, size_t i) {
    return {rings.points[i].x, rings.points[i].y, rings.zs.empty() ? 0 : rings.zs[i]};
}

// Perpendicular to the plane of the rings, and as long as twice their area. It points to where they turn
// counter-clockwise, the larger ones deciding.
WKSPointZ NormalOf(const Rings& rings) {
    WKSPointZ sum{};
    for (size_t ring = 0; ring < rings.starts.size(); ++ring) {
        const size_t first = rings.starts[ring];
        const size_t end = ring + 1 < rings.starts.size() ? rings.starts[ring + 1] : rings.points.size();
        // Sides count from the first point, or large coordinates would cancel a small ring to nothing.
        for (size_t i = first + 2; i < end; ++i) {
            const WKSPointZ origin = PointAt(rings, first);
            const WKSPointZ part = Cross(PointAt(rings, i - 1) - origin, PointAt(rings, i) - origin);
            if (HasValue(part.x + part.y + part.z)) sum = sum + part;
        }
    }
    return sum;
}

bool LeavesPlane(const Rings& rings, const WKSPointZ& normal, double distance) {
    const double limit = distance * Length(normal);
    for (size_t i = 1; i < rings.points.size(); ++i) {
        if (std::abs(Dot(normal, PointAt(rings, i) - PointAt(rings, 0))) > limit) return true;
    }
    return false;
}

// For rings whose halves turn against each other, like a figure of eight: the plane in which they spread most.
WKSPointZ SpreadNormalOf(const Rings& rings) {
    auto farthest = [&](auto&& measure) {
        WKSPointZ best{};
        double most = -1;
        for (size_t i = 0; i < rings.points.size(); ++i) {
            const WKSPointZ candidate = measure(PointAt(rings, i));
            if (const double length = SquaredLength(candidate); length > most) {
                most = length;
                best = candidate;
            }
        }
        return best;
    };
    if (rings.points.empty()) return {};
    const WKSPointZ origin = PointAt(rings, 0);
    const WKSPointZ along = farthest([&](const WKSPointZ& p) { return p - origin; });
    return farthest([&](const WKSPointZ& p) { return Cross(p - origin, along); });
}

// The plane of two axes that the rings are flattened to. As it leaves coordinates as they are, corners come back
// exactly.
struct Plane {
    enum Axis { X, Y, Z } dropped;

    WKSPoint Flatten(const WKSPointZ& p) const {
        return dropped == X ? WKSPoint{p.y, p.z} : dropped == Y ? WKSPoint{p.z, p.x} : WKSPoint{p.x, p.y};
    }
    double Depth(const WKSPointZ& p) const { return dropped == X ? p.x : dropped == Y ? p.y : p.z; }
    WKSPointZ Raise(const WKSPoint& p, double depth) const {
        return dropped == X   ? WKSPointZ{depth, p.x, p.y}
               : dropped == Y ? WKSPointZ{p.y, depth, p.x}
                              : WKSPointZ{p.x, p.y, depth};
    }
};

Plane PlaneOf(const WKSPointZ& normal) {
    const double x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    return {z >= x && z >= y ? Plane::Z : x >= y ? Plane::X : Plane::Y};
}

// Rings in their plane, with how deep each point lies before or behind it.
struct FlatRings {
    std::vector<WKSPoint> points;
    std::vector<double> depths;
    std::vector<int32_t> starts;
};

FlatRings Flatten(const Rings& rings, const Plane& plane) {
    FlatRings flat{{}, {}, {rings.starts.begin(), rings.starts.end()}};
    flat.points.reserve(rings.points.size());
    flat.depths.reserve(rings.points.size());
    for (size_t i = 0; i < rings.points.size(); ++i) {
        const WKSPointZ p = PointAt(rings, i);
        flat.points.push_back(plane.Flatten(p));
        flat.depths.push_back(plane.Depth(p));
    }
    return flat;
}

// Rings as they look from one side, and their triangles: none where sides cross there.
struct View {
    Plane plane;
    FlatRings flat;
    std::optional<std::vector<Corners>> corners;

    size_t Count() const { return corners ? corners->size() : 0; }
};

// Whether one corner lies behind another, as where a side of a leaning face stands upright that is seen from above.
bool HidesCorners(const FlatRings& flat) {
    std::vector<WKSPointZ> corners;
    corners.reserve(flat.points.size());
    for (size_t i = 0; i < flat.points.size(); ++i) {
        corners.push_back({flat.points[i].x, flat.points[i].y, flat.depths[i]});
    }
    std::ranges::sort(corners, {}, [](const WKSPointZ& p) { return std::pair(p.x, p.y); });
    const auto isBehind = [](const WKSPointZ& a, const WKSPointZ& b) {
        return a.x == b.x && a.y == b.y && std::abs(a.z - b.z) > 0;
    };
    return std::ranges::adjacent_find(corners, isBehind) != corners.end();
}

// Seen a little aslant, from where the rings show more of their area.
FlatRings SeenAslant(FlatRings flat, const Plane& plane, const WKSPointZ& normal, double heightScale) {
    constexpr double kSlant = 1e-3;  // so corners part by more than they are rounded
    const WKSPoint slant = std::copysign(kSlant, plane.Depth(normal)) * Unit(plane.Flatten(normal));
    const double scale = plane.dropped == Plane::Z ? heightScale : 1;
    for (size_t i = 0; i < flat.points.size(); ++i) {
        const double depth = scale * (flat.depths[i] - flat.depths[0]);
        if (HasValue(depth)) flat.points[i] = flat.points[i] - depth * slant;
    }
    return flat;
}

// The same area, in rings that neither cross nor overlap. Nothing where positions are missing, as heights are from the side.
std::optional<FlatRings> Noded(const FlatRings& flat) {
    std::vector<topology::Path> paths;
    for (size_t ring = 0; ring < flat.starts.size(); ++ring) {
        const size_t first = flat.starts[ring];
        const size_t count = (ring + 1 < flat.starts.size() ? flat.starts[ring + 1] : flat.points.size()) - first;
        if (count < 3) continue;
        const auto points = std::span(flat.points).subspan(first, count);
        if (!std::ranges::all_of(points, [](const WKSPoint& p) { return HasValue(p.x + p.y); })) return {};
        paths.push_back({.points = points, .z = std::span(flat.depths).subspan(first, count)});
    }
    const topology::Shape shape =
        topology::Simplify(topology::FrameFor(EnvelopeOf(flat.points)), {topology::Kind::Area, paths}, {},
                           topology::Joining::AlongSources, true)
            .value_or(topology::Shape{});
    FlatRings noded{shape.points, shape.z, {}};
    noded.depths.resize(noded.points.size(), 0);
    for (const topology::Part& part : shape.parts) noded.starts.push_back(static_cast<int32_t>(part.first));
    return noded;
}

// From the lowest height to the highest.
double RiseOf(std::span<const double> zs) {
    double low = kNoValue, high = kNoValue;
    for (const double z : zs) {
        low = std::fmin(low, z);
        high = std::fmax(high, z);
    }
    return high - low;
}

}  // namespace

double HeightScaleFor(std::span<const WKSPoint> points, std::span<const double> zs) {
    constexpr double kSteepest = 1000, kScaledRise = 0.1;
    const double steepness = RiseOf(zs) / MaxDimension(EnvelopeOf(points));
    return steepness > kSteepest && std::isfinite(steepness) ? kScaledRise / steepness : 1;
}

bool TryTriangulate(const Rings& rings, std::vector<TriangleZ>& triangles) {
    WKSPointZ normal = NormalOf(rings);
    if (SquaredLength(normal) == 0) normal = SpreadNormalOf(rings);
    const double rounding = 1e-9 * std::sqrt(Length(normal));
    const bool isBent = LeavesPlane(rings, normal, rounding);
    const auto triangulate = [&](const FlatRings& flat) {
        return isBent ? TriangulateDelaunay(flat.points, flat.depths, flat.starts)
                      : TriangulateSimple(flat.points, flat.starts);
    };
    const auto viewIn = [&](const Plane& plane) {
        View view{plane, Flatten(rings, plane), {}};
        view.corners = triangulate(view.flat);
        return view;
    };
    // Seen from the side, crest and toe of a steep bent face may cross. So it is taken in plan too, up to about 84 degrees:
    // in a wall's plan, the last digits of its points would decide.
    constexpr double kThinnestPlan = 1e-3, kSteepestFace = 0.1;
    const WKSPointZ facing{rings.heightScale * normal.x, rings.heightScale * normal.y, normal.z};
    const bool hasPlan = rings.lieOnGround || (isBent && std::abs(normal.z) > kSteepestFace * Length(facing));
    const double reach = hasPlan ? MaxDimension(EnvelopeOf(rings.points)) : kNoValue;
    const double planWidth = std::abs(normal.z) / (reach * reach);  // as a share of the length
    // A surveyed wall is not quite upright. Its corners may even lie above each other, where a plan would lose a triangle. A
    // bent one may cross itself as seen from the side, so the view that shows more of it counts.
    // Errors of a centimetre or two are a large share of a short one. Ground in degrees must not pass for such a wall: there
    // the extent in plan is tiny, or heights in metres exceed it by far.
    constexpr double kShortestWall = 0.1, kTallestWall = 10, kLeastLean = 0.03;
    const bool isToScale = reach > kShortestWall && RiseOf(rings.zs) <= kTallestWall * reach;
    const double thickest = isToScale ? 5e-2 : 1e-2;
    const bool isUpright = std::abs(normal.z) <= kLeastLean * Length(facing) && (isToScale || planWidth <= thickest);
    const bool isWall = isUpright && !LeavesPlane(rings, normal, thickest * reach);
    View view{{Plane::Z}, {}, {}};
    if (planWidth > kThinnestPlan && !isWall) view = viewIn({Plane::Z});
    if (!view.corners || isUpright) {
        View fromSide = viewIn(PlaneOf(facing));
        if (!view.corners || fromSide.Count() > view.Count()) view = std::move(fromSide);
    }
    auto& [plane, flat, corners] = view;
    const bool leans = !rings.lieOnGround || PlaneOf(facing).dropped != Plane::Z;
    if (corners && leans && HidesCorners(flat)) {
        auto all = triangulate(SeenAslant(flat, plane, normal, rings.heightScale));
        if (all && all->size() > corners->size()) corners = std::move(all);
    }
    const bool isClockwise = plane.Depth(normal) < 0;
    if (!corners) {
        std::optional<FlatRings> noded = Noded(flat);
        if (!noded) return false;
        flat = std::move(*noded);
        corners = triangulate(flat);
        if (!corners) return false;
    }
    for (const auto& [a, b, c] : *corners) {
        auto corner = [&](uint32_t i) { return plane.Raise(flat.points[i], flat.depths[i]); };
        triangles.push_back({{corner(a), corner(isClockwise ? c : b), corner(isClockwise ? b : c)}});
    }
    return true;
}

void Triangulate(const Rings& rings, std::vector<TriangleZ>& triangles) {
    if (!TryTriangulate(rings, triangles)) throw FailedCall{E_FAIL};
}

}  // namespace ZEPH::tessellation
