#include "geometry/multipatch/ProfileWalls.h"

#include "math/search/IndexedShape.h"
#include "platform/com/Boundary.h"
#include "platform/tessellation/Triangulation.h"
#include "zeph/Errors.h"

namespace ZEPH {

namespace {

// A line, and where the vertices of an outline lie along it.
class Profile {
public:
    explicit Profile(const PolycurveView& line)
        : line_(line), tree_(line.points), shape_(line_, tree_, IndexedShape::Kind::Points) {}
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
            nearest.push_back(found.element);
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

static std::vector<TriangleZ> Wall(const std::vector<WKSPointZ>& base, const std::vector<WKSPointZ>& top,
                                   const WKSPoint& right) {
    std::vector<WKSPoint> points;
    std::vector<double> zs;
    const auto add = [&](const WKSPointZ& p) {
        points.push_back({p.x, p.y});
        zs.push_back(p.z);
    };
    std::ranges::for_each(base, add);
    std::for_each(top.rbegin(), top.rend(), add);
    const int32_t start = 0;
    std::vector<TriangleZ> triangles;
    tessellation::Triangulate({points, zs, {&start, 1}}, triangles);

    WKSPointZ normal{};
    for (const auto& [a] : triangles) normal = normal + Cross(a[1] - a[0], a[2] - a[0]);
    if (normal.x * right.x + normal.y * right.y < 0) {
        for (TriangleZ& triangle : triangles) std::swap(triangle.corners[1], triangle.corners[2]);
    }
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
            const WKSPoint along = points[side + 1] - points[side];
            // Faces turn clockwise for those who look at them, as rings do: the normal of such a triangle points away.
            auto wall = Wall(lower.Run(below, side), upper.Run(above, side), {along.y, -along.x});
            if (!wall.empty()) walls.push_back(std::move(wall));
        }
    }
    return walls;
}

}  // namespace ZEPH
