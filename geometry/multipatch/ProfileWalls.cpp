#include "geometry/multipatch/ProfileWalls.h"

#include <array>

#include "math/search/IndexedShape.h"
#include "platform/com/Boundary.h"
#include "topology/tessellation/Triangulation.h"
#include "zeph/Errors.h"

namespace ZEPH {

namespace {

// A line, and where the vertices of an outline lie along it.
class Profile {
public:
    explicit Profile(const PolycurveView& line)
        : line_(line), tree_(line, {}), shape_(line_, tree_, IndexedShape::Kind::Curves) {}
    Profile(const Profile&) = delete;

    // The way along one part of the line, which follows one part of the outline.
    struct Way {
        size_t first, count;          // without the vertex that closes a ring
        std::vector<size_t> stops{};  // from the first on: one for each vertex of the outline
    };
    Way WayAlong(std::span<const WKSPoint> outline) const {
        std::vector<size_t> nearest, parts;
        for (const WKSPoint& p : outline) {
            const NearestElement found = FindNearest(shape_, p, kNoLimit, {});
            if (!found) throw FailedCall{E_FAIL};
            // The nearer end of the segment stands for a vertex that the line leaves out of a straight stretch. The nearest
            // vertex may lie on another side of the area.
            nearest.push_back(found.element + (found.parameter > 0.5 ? 1 : 0));
            parts.push_back(line_.PartOfVertex(found.element));
        }
        // Where rings touch, a vertex may be found on the wrong one. Most are not.
        const auto middle = parts.begin() + static_cast<std::ptrdiff_t>(parts.size() / 2);
        std::nth_element(parts.begin(), middle, parts.end());
        const size_t first = line_.PartStart(*middle), end = line_.PartEnd(*middle);
        Way way{first, end - first - (line_.areas && end - first > 1 ? 1 : 0)};
        for (size_t i = 0; i < outline.size(); ++i) {
            size_t stop = nearest[i];
            // A path passes the outline's vertices in order, even where it comes by a second time.
            const size_t from = line_.areas || i == 0 ? first : first + way.stops.back();
            if (stop < from || stop >= end) stop = NearestFrom(from, end, outline[i]);
            way.stops.push_back((stop - first) % way.count);
        }
        return way;
    }

    std::vector<WKSPointZ> Run(const Way& way, size_t side) const {
        const size_t from = way.stops[side], to = way.stops[side + 1 < way.stops.size() ? side + 1 : 0];
        std::vector<WKSPointZ> run;
        for (size_t i = from;; i = (i + 1) % way.count) {
            run.push_back(line_.PointZ(way.first + i));
            if (i == to) return run;
        }
    }

private:
    size_t NearestFrom(size_t from, size_t end, const WKSPoint& p) const {
        const auto distance = [&](const WKSPoint& q) { return SquaredDistance(p, q); };
        const auto points = line_.points.subspan(from, end - from);
        return from + static_cast<size_t>(std::ranges::min_element(points, {}, distance) - points.begin());
    }

    const PolycurveView& line_;
    const SegmentTree tree_;
    const IndexedShape shape_;
};

}  // namespace

// From end to end between two lines, whether or not they meet on the way.
static std::vector<std::array<uint32_t, 3>> Ribbon(std::span<const WKSPoint> unfolded, size_t baseCount) {
    std::vector<std::array<uint32_t, 3>> triangles;
    auto base = 0u, top = static_cast<uint32_t>(unfolded.size() - 1);  // the top runs the other way
    const auto lastBase = static_cast<uint32_t>(baseCount - 1), lastTop = static_cast<uint32_t>(baseCount);
    while (base < lastBase || top > lastTop) {
        const bool takesBase = top == lastTop || (base < lastBase && unfolded[base + 1].x <= unfolded[top - 1].x);
        if (takesBase) triangles.push_back({base, base + 1, top});
        else triangles.push_back({base, top - 1, top});
        takesBase ? ++base : --top;
    }
    return triangles;
}

// A stretch of the wall over a side of the outline that runs in a direction. Seen from the right, its triangles turn
// counter-clockwise where the top lies above the base, and clockwise where it lies below: with floor and roof they make a
// closed surface even where these cross.
static void AppendStretch(std::span<const WKSPointZ> base, std::span<const WKSPointZ> top, const WKSPoint& direction,
                          std::vector<TriangleZ>& triangles) {
    std::vector<WKSPointZ> corners(base.begin(), base.end());
    corners.insert(corners.end(), top.rbegin(), top.rend());
    std::vector<WKSPoint> unfolded;  // how far along the side, and how high
    for (const WKSPointZ& p : corners) {
        unfolded.push_back({Dot(WKSPoint{p.x - base[0].x, p.y - base[0].y}, direction), p.z});
    }
    const int32_t start = 0;
    const auto simple = tessellation::TriangulateSimple(unfolded, {&start, 1});  // all of them turn counter-clockwise
    double twiceArea = 0;
    for (size_t i = 2; i < unfolded.size(); ++i) {
        twiceArea += Cross(unfolded[i - 1] - unfolded[0], unfolded[i] - unfolded[0]);
    }
    const bool turnsRound = simple && twiceArea < 0;
    for (const auto& [a, b, c] : simple ? *simple : Ribbon(unfolded, base.size())) {
        // Base and top touch here. Three corners in a line stay: they join the sides of their neighbours.
        if (corners[a] == corners[b] || corners[b] == corners[c] || corners[c] == corners[a]) continue;
        triangles.push_back({{corners[a], corners[turnsRound ? c : b], corners[turnsRound ? b : c]}});
    }
}

// Where base and top share a vertex they may cross over: there one stretch ends, and the next begins.
static std::vector<TriangleZ> Wall(std::span<const WKSPointZ> base, std::span<const WKSPointZ> top,
                                   const WKSPoint& direction) {
    const auto along = [&](const WKSPointZ& p) { return Dot(WKSPoint{p.x, p.y}, direction); };
    std::vector<TriangleZ> triangles;
    size_t fromBase = 0, fromTop = 0;
    for (size_t i = 1, next = 1; i + 1 < base.size(); ++i) {
        while (next + 1 < top.size() && along(top[next]) < along(base[i])) ++next;
        for (size_t k = next; k + 1 < top.size() && along(top[k]) == along(base[i]); ++k) {
            if (!(top[k] == base[i])) continue;
            AppendStretch(base.subspan(fromBase, i + 1 - fromBase), top.subspan(fromTop, k + 1 - fromTop), direction,
                          triangles);
            fromBase = i;
            fromTop = k;
            next = k + 1;
            break;
        }
    }
    AppendStretch(base.subspan(fromBase), top.subspan(fromTop), direction, triangles);
    return triangles;
}

// The wall over a side of a line, which ends and begins anew wherever base and top cross. Floor and roof of an area have no
// vertices there, and its walls have to fit these.
static std::vector<TriangleZ> SectionWall(std::span<const WKSPointZ> base, std::span<const WKSPointZ> top,
                                          const WKSPoint& direction) {
    const auto along = [&](const WKSPointZ& p) { return Dot(WKSPoint{p.x - base[0].x, p.y - base[0].y}, direction); };
    const auto positionAt = [&](double distance, const WKSPointZ& from, const WKSPointZ& to) {
        const double length = along(to) - along(from);
        return length > 0 ? from + (distance - along(from)) / length * (to - from) : from;
    };
    std::vector<TriangleZ> triangles;
    std::vector<WKSPointZ> lower{base[0]}, upper{top[0]};
    const auto endStretch = [&] {
        const auto stretch = Wall(lower, upper, direction);
        triangles.insert(triangles.end(), stretch.begin(), stretch.end());
    };
    size_t i = 1, k = 1;
    while (i < base.size() && k < top.size()) {
        const auto rise = [&](double distance) {
            return positionAt(distance, top[k - 1], top[k]).z - positionAt(distance, base[i - 1], base[i]).z;
        };
        const double start = std::max(along(base[i - 1]), along(top[k - 1]));
        const double end = std::min(along(base[i]), along(top[k]));
        const double before = rise(start), after = rise(end);
        if ((before < 0) != (after < 0)) {  // one of them may be 0: a vertex on the other line
            const double distance = start + before / (before - after) * (end - start);
            const WKSPointZ crossing = positionAt(distance, base[i - 1], base[i]);
            lower.push_back(crossing);
            upper.push_back(crossing);
            endStretch();
            lower = upper = {crossing};
        }
        if (along(base[i]) <= along(top[k])) lower.push_back(base[i++]);
        else upper.push_back(top[k++]);
    }
    lower.insert(lower.end(), base.begin() + static_cast<std::ptrdiff_t>(i), base.end());
    upper.insert(upper.end(), top.begin() + static_cast<std::ptrdiff_t>(k), top.end());
    endStretch();
    return triangles;
}

std::vector<std::vector<TriangleZ>> WallsBetween(const PolycurveView& outline, const PolycurveView& base,
                                                 const PolycurveView& top) {
    if (base.PartCount() != outline.PartCount() || top.PartCount() != outline.PartCount()) throw FailedCall{E_FAIL};
    const Profile lower(base), upper(top);
    std::vector<std::vector<TriangleZ>> walls;
    for (size_t part = 0; part < outline.PartCount(); ++part) {
        const std::span<const WKSPoint> points = outline.Part(part);
        if (points.size() < 2) continue;
        const auto corners = outline.areas ? points.first(points.size() - 1) : points;
        const Profile::Way below = lower.WayAlong(corners), above = upper.WayAlong(corners);
        for (size_t side = 0; side + 1 < points.size(); ++side) {
            const auto wallOver = outline.areas ? Wall : SectionWall;
            auto wall = wallOver(lower.Run(below, side), upper.Run(above, side), points[side + 1] - points[side]);
            if (!wall.empty()) walls.push_back(std::move(wall));
        }
    }
    return walls;
}

}  // namespace ZEPH
