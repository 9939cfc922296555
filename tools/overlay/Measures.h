// What the tables ask besides overlays, put together from the core and the library's other kernels.

#pragma once

#include <map>

#include "math/polycurves/KeptVertices.h"
#include "math/base/ConvexHull.h"
#include "math/base/Rings.h"
#include "topology/operations/Relate.h"
#include "tools/overlay/Figure.h"

namespace ZEPH::topology::cases {

// Negative for a hole, whichever way it turns.
inline double AreaOf(const Member& polygon, const Points& ring) {
    // The ring is compared by address, so it has to be the element of polygon.paths itself. A copy
    // of the shell would count as a hole.
    return std::fabs(RingArea(ring)) * (&ring == &polygon.paths[0] ? 1 : -1);
}

inline double AreaOf(const Figure& figure) {
    double area = 0;
    for (const Member& member : figure) {
        if (member.kind != Kind::Area) continue;
        for (const Points& ring : member.paths) area += AreaOf(member, ring);
    }
    return area;
}

inline double LengthOf(const Figure& figure) {
    double length = 0;
    // The outlines of areas count as well, so a polygon's length is its perimeter, holes included.
    ForEachLine(figure, [&](const WKSPoint& a, const WKSPoint& b) { length += Distance(a, b); });
    return length;
}

inline Matrix MatrixOf(const Figure& a, const Figure& b) {
    // Uses the exact frame, unlike the overlays, so that no tolerance takes part in the answers.
    return Relate(ExactFrameFor(ExtentOf(a, b)), FeatureList(a), FeatureList(b));
}

// From the corners of the first to the lines of the second.
inline double CornerDistance(const Figure& corners, const Figure& lines) {
    double nearest = HUGE_VAL;
    ForEachPoint(corners, [&](const WKSPoint& p) {
        ForEachLine(lines, [&](const WKSPoint& a, const WKSPoint& b) {
            // The ratio says where the foot of p falls along the line; outside 0 to 1 the nearer
            // end counts. For p (3, 4) and the line from (0, 0) to (10, 0) it is 0.3, and the
            // distance is 40 / 10 = 4.
            const double ratio = ProjectOnLine(p, a, b).ratio;
            const double distance = ratio <= 0   ? Distance(p, a)
                                    : ratio >= 1 ? Distance(p, b)
                                                 : std::fabs(Cross(b - a, p - a)) / Distance(a, b);
            nearest = std::min(nearest, distance);
        });
    });
    return nearest;
}

// 0 when one of them is empty.
inline double DistanceOf(const Figure& a, const Figure& b) {
    // The pattern is that of disjoint geometries. Without this test, a point inside a polygon
    // would get its distance to the outline instead of 0.
    if (a.empty() || b.empty() || !MatrixOf(a, b).Matches("FF*FF****")) return 0;
    // When two figures do not meet, a corner of one of them is among the nearest points, so
    // looking from the corners of both sides is enough.
    return std::min(CornerDistance(a, b), CornerDistance(b, a));
}

// Of the areas; where these have no size, of the lines; else of the points.
inline Figure CentroidOf(const Figure& figure) {
    if (figure.empty()) return {};
    // Sums are taken relative to the first point, so that a small figure far from zero does not
    // lose its digits in large products.
    const WKSPoint origin = figure[0].paths[0][0];
    struct Moment {
        WKSPoint sum{};
        double weight = 0;
    } areas, lines, points;
    const auto add = [&](Moment& moment, double weight, const WKSPoint& centre) {
        // Holes have a negative weight. Measured from the origin, a shell of area 36 centred at x
        // = 3 with a hole of area 4 centred at x = 2 gives (108 - 8) / 32 = 3.125. A weight of 0
        // is passed over, so that the centre of a ring without area has no effect.
        if (weight != 0) moment = {moment.sum + weight * (centre - origin), moment.weight + weight};
    };
    for (const Member& member : figure) {
        for (const Points& path : member.paths) {
            if (member.kind == Kind::Area) add(areas, AreaOf(member, path), RingCentroid(path));
            // One point for each path is enough: the points decide when no path has a length, and
            // then all of a path lies in one place.
            add(points, 1, path[0]);
        }
    }
    ForEachLine(figure, [&](const WKSPoint& a, const WKSPoint& b) { add(lines, Distance(a, b), Midpoint(a, b)); });
    const Moment& moment = areas.weight != 0 ? areas : lines.weight != 0 ? lines : points;
    return {{Kind::Points, {{origin + 1 / moment.weight * moment.sum}}}};
}

// The rings of areas, and the points where an odd number of lines end.
inline Figure BoundaryOf(const Figure& figure) {
    Figure boundary;
    std::map<std::pair<double, double>, int> endsAt;
    for (const Member& member : figure) {
        for (const Points& path : member.paths) {
            if (member.kind == Kind::Area) boundary.push_back({Kind::Lines, {path}});
            if (member.kind != Kind::Lines) continue;
            // A closed line adds 2 at one position and so has no boundary there, while three lines
            // that meet in a point leave 3, which is odd. Positions are equal when both doubles
            // are.
            for (const WKSPoint& end : {path.front(), path.back()}) ++endsAt[{end.x, end.y}];
        }
    }
    for (const auto& [position, ends] : endsAt) {
        if (ends % 2) boundary.push_back({Kind::Points, {{{position.first, position.second}}}});
    }
    return boundary;
}

inline Figure HullOf(const Figure& figure) {
    Points points;
    ForEachPoint(figure, [&](const WKSPoint& point) { points.push_back(point); });
    // The hull's corners are moved to the front and their number is returned, so the rest is cut
    // off. Fewer than three corners make a point or a line.
    points.resize(ConvexHull(points, {}, 0));
    if (points.empty()) return {};
    if (points.size() < 3) return {{points.size() == 1 ? Kind::Points : Kind::Lines, {points}}};
    // The hull comes without its first corner repeated, and a ring has to be closed.
    points.push_back(points[0]);
    return {{Kind::Area, {points}}};
}

inline Figure Densified(Figure figure, double step) {
    for (Member& member : figure) {
        for (Points& path : member.paths) {
            Points dense{path[0]};
            for (size_t i = 1; i < path.size(); ++i) {
                const Points line = Densify(path[i - 1], path[i], step);
                // Each divided line begins with the point that the one before ended with, so its
                // first point is skipped. A path of one point stays as it is.
                dense.insert(dense.end(), line.begin() + 1, line.end());
            }
            path = std::move(dense);
        }
    }
    return figure;
}

// Without the corners that lie within the distance of the rest. Rings that then cross or collapse are put in order.
inline Figure Generalized(Figure figure, double distance) {
    for (Member& member : figure) {
        for (Points& path : member.paths) {
            Points kept;
            for (const uint32_t i : KeptVertices(path, distance)) kept.push_back(path[i]);
            // A path of which nothing is kept stays whole, so that no member has an empty path.
            if (!kept.empty()) path = std::move(kept);
        }
    }
    // Areas move to the front, and the rest, in its old order, is copied to the result as it is.
    // The span over the areas views figure, which therefore must not change until Unite is done.
    const auto others = std::ranges::stable_partition(figure, [](const Member& m) { return m.kind == Kind::Area; });
    Figure result(others.begin(), others.end());
    const std::span<const Member> areas(figure.begin(), others.begin());
    Append(result, Kind::Area, Unite(FrameFor(ExtentOf(areas)), FeatureList(areas)));
    return result;
}

}  // namespace ZEPH::topology::cases
