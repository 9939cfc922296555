#include "math/curves/BezierFitting.h"

#include <algorithm>
#include <optional>

#include "math/base/Matrix.h"
#include "math/curves/BezierBends.h"

namespace ZEPH {

namespace {

struct Vertex {
    WKSPoint point;
    double parameter = 0;  // along the line, by the roots of its edges: corners take more room than that
    // How the point moves with the parameter. The two are one but at a tip, where the line turns straight back.
    WKSPoint arriving{}, leaving{};
    bool isTip = false;
};

std::vector<Vertex> VerticesOf(std::span<const WKSPoint> line, double tolerance) {
    std::vector<Vertex> vertices;
    for (const WKSPoint& p : line) {
        if (vertices.empty() || !(tolerance >= Distance(vertices.back().point, p))) vertices.push_back({p});
    }
    if (vertices.size() > 1) vertices.back().point = line.back();
    for (size_t i = 1; i < vertices.size(); ++i) {
        vertices[i].parameter =
            vertices[i - 1].parameter + std::sqrt(Distance(vertices[i - 1].point, vertices[i].point));
    }
    // On average, an edge counts 1.
    if (vertices.size() > 1) {
        const double mean = vertices.back().parameter / static_cast<double>(vertices.size() - 1);
        for (Vertex& vertex : vertices) vertex.parameter /= mean;
    }
    return vertices;
}

// Each tangent is that of the parabola through a vertex and its neighbours. At a tip it is zero: the line ends there, and
// another one begins.
void AddTangents(std::vector<Vertex>& vertices, bool isClosed, double tolerance) {
    const size_t last = vertices.size() - 1;
    const auto extent = [&](size_t i) { return vertices[i + 1].parameter - vertices[i].parameter; };
    const auto slope = [&](size_t i) { return (1 / extent(i)) * (vertices[i + 1].point - vertices[i].point); };
    const auto put = [&](size_t i, size_t before, size_t after) {
        const double weight = extent(before) / (extent(before) + extent(after));
        const WKSPoint tangent = weight * slope(after) + (1 - weight) * slope(before);
        vertices[i].arriving = vertices[i].leaving = tangent;
        vertices[i].isTip = !(Length(tangent) > std::max(tolerance, 1e-9 * Length(slope(before))));
    };
    for (size_t i = 1; i < last; ++i) put(i, i - 1, i);
    vertices[0].isTip = vertices[last].isTip = true;
    if (isClosed && last > 1) {
        put(0, last - 1, 0);
        put(last, last - 1, 0);
    }

    const auto atTip = [&](const WKSPoint& edge, bool isBetweenTips, const WKSPoint& nextTangent) {
        const WKSPoint tangent = 2 * edge - nextTangent;
        return isBetweenTips || !(Length(tangent) > tolerance) ? edge : tangent;
    };
    for (size_t i = 0; i < last; ++i) {
        Vertex &from = vertices[i], &to = vertices[i + 1];
        const bool isBetweenTips = from.isTip && to.isTip;
        if (from.isTip) from.leaving = atTip(slope(i), isBetweenTips, to.arriving);
        if (to.isTip) to.arriving = atTip(slope(i), isBetweenTips, from.leaving);
    }
}

// How far the curve strays from the edge, seen from where both run in one direction. That may be on the far side of a
// bend, so a wide bend takes several curves.
double DeviationFromEdge(const BezierCore& curve, const WKSPoint& a, const WKSPoint& b) {
    double deviation = 0;
    const SegmentTurns turns = curve.TurnsAcross(RightNormal(b - a));
    for (int i = 0; i < turns.count; ++i) {
        const Projection foot = ProjectOnLine(turns.positions[i].point, a, b);
        if (foot.ratio >= 0 && foot.ratio <= 1) deviation = std::max(deviation, std::sqrt(foot.squaredDistance));
    }
    return deviation;
}

// Over one edge: arms of a third of both tangents, or the less that keeps it near enough to the edge.
BezierCore CurveOverEdge(const Vertex& from, const Vertex& to, double maxDeviation) {
    double arm = 1 / 3.0;
    const auto curve = [&] {
        return BezierCore{from.point, from.point + arm * from.leaving, to.point - arm * to.arriving, to.point};
    };
    const double deviation = curve().FarthestFromLine(from.point, to.point, 0, 1).distance;
    if (deviation > maxDeviation) arm *= maxDeviation / deviation;
    // A third suits an edge of average length. Over a far shorter one it can make a loop.
    if (SelfCrossingOf(curve()).count > 0) arm = std::min(arm, (to.parameter - from.parameter) / 3);
    return curve();
}

// Along both tangents. Each inner vertex asks for the arms that bring the curve closest to it and to its direction;
// they get the mean of those that lead forward.
std::optional<BezierCore> CurveAlongTangents(std::span<const Vertex> run) {
    const Vertex &first = run.front(), &last = run.back();
    const WKSPoint leaving = Unit(first.leaving), arriving = Unit(last.arriving), chord = last.point - first.point;
    double firstArms = 0, lastArms = 0;
    int count = 0;
    for (const Vertex& vertex : run.subspan(1, run.size() - 2)) {
        const double t = (vertex.parameter - first.parameter) / (last.parameter - first.parameter), s = 1 - t;
        const double nearFirst = 3 * s * s * t, nearLast = 3 * s * t * t;
        const WKSPoint rest = vertex.point - first.point - (nearLast + t * t * t) * chord, way = Unit(vertex.leaving);
        std::array<double, 3> equations[] = {{nearFirst * leaving.x, -nearLast * arriving.x, rest.x},
                                             {nearFirst * leaving.y, -nearLast * arriving.y, rest.y},
                                             {Cross(way, leaving) * s * (1 - 3 * t),
                                              Cross(way, arriving) * t * (3 * t - 2), -2 * s * t * Cross(way, chord)}};
        const auto arms = LeastSquares<2>(equations);
        if (!arms || !((*arms)[0] > 0 && (*arms)[1] > 0)) continue;
        firstArms += (*arms)[0];
        lastArms += (*arms)[1];
        ++count;
    }
    if (count == 0) return std::nullopt;
    return BezierCore{first.point, first.point + firstArms / count * leaving, last.point - lastArms / count * arriving,
                      last.point};
}

// No loops and no cusps: where it runs along its chord, it runs forward. An S bends gently, and well within its ends.
bool IsCalm(const BezierCore& curve, double tolerance) {
    const WKSPoint chord = curve.to - curve.from;
    const SegmentTurns along = curve.TurnsAcross(RightNormal(chord));
    for (int i = 0; i < along.count; ++i) {
        const double t = along.positions[i].parameter, curvature = std::abs(curve.CurvatureAt(t));
        if (!(Dot(curve.VelocityAt(t), chord) > 0) || tolerance * curvature > 1) return false;
        if (along.count == 2 && (t < 0.2 || t > 0.8 || curvature > 1)) return false;
    }
    return curve.TurnsAcross(chord).count < 2;
}

// Whether all of the curve lies within the distance of the run: beside one edge as a whole, or else both of its halves.
bool IsNear(const BezierCore& curve, std::span<const Vertex> run, double distance, int halvings = 12) {
    const SegmentPosition middle{0.5, curve.PointAt(0.5)};
    bool isMiddleNear = false;
    for (size_t i = 1; i < run.size(); ++i) {
        const auto isNearEdge = [&](const WKSPoint& p) {
            return distance * distance >=
                   ProjectPointOnLine(p, run[i - 1].point, run[i].point, ExtendNowhere, {}).squaredDistance;
        };
        if (!isNearEdge(middle.point)) continue;
        isMiddleNear = true;
        const WKSPoint hull[] = {curve.from, curve.fromControl, curve.toControl, curve.to};
        if (std::ranges::all_of(hull, isNearEdge)) return true;
    }
    if (!isMiddleNear || halvings == 0) return isMiddleNear;
    return IsNear(curve.Stretch({0, curve.from}, middle), run, distance, halvings - 1) &&
           IsNear(curve.Stretch(middle, {1, curve.to}), run, distance, halvings - 1);
}

// Whether the curve passes near each vertex and edge, and has the run near it all the way: beyond the tip of a hairpin,
// there is no edge beside it that would tell.
bool KeepsTo(const BezierCore& curve, std::span<const Vertex> run, double maxDeviation, const Tolerances& tolerances) {
    SegmentPosition reached{0, curve.from};
    for (size_t i = 1; i < run.size(); ++i) {
        const NearestPosition nearest = curve.Nearest(run[i].point, ExtendNowhere, tolerances);
        if (!(maxDeviation >= nearest.distance)) return false;
        if (!(maxDeviation >= DeviationFromEdge(curve, run[i - 1].point, run[i].point))) return false;
        // From vertex to vertex it mostly keeps to their edge, which saves the search along the run.
        const SegmentPosition next{nearest.parameter, nearest.point};
        const BezierCore stretch = curve.Stretch(reached, next);
        if (!IsNear(stretch, run.subspan(i - 1, 2), maxDeviation) && !IsNear(stretch, run, maxDeviation)) return false;
        reached = next;
    }
    return true;
}

// None when it is not close enough to all vertices and edges.
std::optional<BezierCore> CurveOver(std::span<const Vertex> run, double maxDeviation, const Tolerances& tolerances) {
    if (run.size() == 2) return CurveOverEdge(run[0], run[1], maxDeviation);
    const Vertex &first = run.front(), &last = run.back();
    if (first.point == last.point) return std::nullopt;
    const auto inner = run.subspan(1, run.size() - 2);
    const LineCore straight{first.point, last.point};
    const auto isOnChord = [&](const Vertex& vertex) {
        return tolerances.xy >= straight.Nearest(vertex.point, ExtendNowhere, {}).distance;
    };
    if (std::ranges::all_of(inner, isOnChord)) return BezierCore::Straight(first.point, last.point);

    const auto curve = CurveAlongTangents(run);
    if (!curve || !IsCalm(*curve, tolerances.XYInForceOr(0))) return std::nullopt;
    return KeepsTo(*curve, run, maxDeviation, tolerances) ? curve : std::nullopt;
}

}  // namespace

std::vector<BezierCore> FitBezierCurves(std::span<const WKSPoint> line, double maxDeviation, bool isClosed,
                                        size_t mostCurves, const Tolerances& tolerances) {
    if (line.size() < 2 || !(maxDeviation >= 0)) return {};
    const double tolerance = tolerances.XYInForceOr(0);
    std::vector<Vertex> vertices = VerticesOf(line, tolerance);
    if (vertices.size() < 2) return {};
    AddTangents(vertices, isClosed && line.front() == line.back(), tolerance);

    constexpr size_t kGrowth = 15, kLongest = 200;
    std::vector<BezierCore> curves;
    const size_t last = vertices.size() - 1;
    for (size_t start = 0; start < last;) {
        if (curves.size() == mostCurves) return {};
        size_t end = start;
        BezierCore best;
        const auto reaches = [&](size_t next) {
            const auto curve = CurveOver({&vertices[start], &vertices[next] + 1}, maxDeviation, tolerances);
            if (!curve) return false;
            best = *curve;
            end = next;
            return true;
        };
        // Longer and longer, until it fails; then as long as possible. A single edge never fails.
        size_t limit = start + 1;
        while (limit < last && limit < start + kLongest && !vertices[limit].isTip) ++limit;
        size_t beyond = limit + 1;
        while (end < limit) {
            const size_t next = std::min(end + kGrowth, limit);
            if (reaches(next)) continue;
            beyond = next;
            break;
        }
        while (end + 1 < beyond && beyond <= limit) {
            const size_t middle = (end + beyond) / 2;
            if (!reaches(middle)) beyond = middle;
        }
        curves.push_back(best);
        start = end;
    }
    return curves;
}

}  // namespace ZEPH
