#include "topology/buffer/CurveRings.h"

#include <algorithm>

namespace ZEPH::topology {

void CurveRings::AddLine(WKSPoint a, WKSPoint b, uint32_t firstPoint) {
    const double length = Distance(a, b);
    segments_.push_back(
        {.a = a, .b = b, .firstPoint = firstPoint, .count = 1, .length = length, .along = 1 / length * (b - a)});
}

void CurveRings::AddArc(WKSPoint a, WKSPoint b, const Circle& circle, int32_t number, uint32_t firstPoint,
                        uint32_t count) {
    const double scale = 1 / radius_;
    segments_.push_back({.a = a,
                         .b = b,
                         .firstPoint = firstPoint,
                         .count = count,
                         .circle = number,
                         .centre = circle.centre,
                         .from = scale * (a - circle.centre),
                         .to = scale * (b - circle.centre)});
}

// Where lines have been left out, from where the ring has come to the next point that it has to pass. Answers with the
// point that it goes on from.
WKSPoint CurveRings::GoOnTo(WKSPoint next, WKSPoint at, size_t first, uint32_t firstPoint, double gap) {
    if (at == next) return next;
    if (segments_.size() > first && !segments_.back().IsArc()) {
        const CurveSegment line = segments_.back();
        segments_.pop_back();
        AddLine(line.a, next, line.firstPoint);
        return next;
    }
    if (SquaredDistance(at, next) <= gap * gap) return at;
    AddLine(at, next, firstPoint);
    return next;
}

void CurveRings::AddSegments(const Path& ring, uint32_t firstPoint, std::span<const Circle> circles, double gap,
                             double shortest) {
    const std::span<const WKSPoint> points = ring.points;
    const auto count = static_cast<uint32_t>(points.size());
    const auto pointAt = [&](uint32_t i) { return points[i < count ? i : 0]; };
    const size_t first = segments_.size();
    auto run = ring.curves.begin();
    WKSPoint at = points[0];
    for (uint32_t i = 0; i < count;) {
        if (run == ring.curves.end() || run->first != i) {
            const WKSPoint end = pointAt(i + 1);
            if (SquaredDistance(at, end) > shortest * shortest) {
                AddLine(at, end, firstPoint + i);
                at = end;
            }
            ++i;
            continue;
        }
        at = GoOnTo(points[i], at, first, firstPoint + i, gap);
        // A whole circle is two arcs: one would have no ends.
        const uint32_t end = i + run->count, middle = run->count == count ? i + run->count / 2 : i;
        for (uint32_t to : {middle, end}) {
            if (to == i) continue;
            AddArc(at, pointAt(to), circles[run->curve], run->curve, firstPoint + i, to - i);
            at = pointAt(to);
            i = to;
        }
        ++run;
    }
    at = GoOnTo(points[0], at, first, firstPoint + count - 1, gap);
    if (at == points[0] || segments_.size() == first) return;
    segments_.back().b = points[0];
    segments_.back().to = 1 / radius_ * (points[0] - segments_.back().centre);
}

void CurveRings::Load(const RawCurves& curves, double radius, double gap, double shortest) {
    radius_ = radius;
    segments_.clear();
    rings_.clear();
    ringOf_.clear();
    uint32_t firstPoint = 0;
    curves.ForEachRing([&](const Path& ring, uint32_t group) {
        const auto first = static_cast<uint32_t>(segments_.size());
        AddSegments(ring, firstPoint, curves.circles, gap, shortest);
        firstPoint += static_cast<uint32_t>(ring.points.size());
        const std::span own = std::span(segments_).subspan(first);
        const size_t fewest = std::ranges::any_of(own, &CurveSegment::IsArc) ? 2 : 3;
        if (own.size() < fewest) return segments_.resize(first, own.front());
        for (uint32_t i = first; i < segments_.size(); ++i) segments_[i].next = i + 1;
        segments_.back().next = first;
        ringOf_.resize(segments_.size(), static_cast<uint32_t>(rings_.size()));
        rings_.push_back({first, static_cast<uint32_t>(segments_.size()), group});
    });
}

Box CurveRings::BoxOf(const CurveSegment& segment) const {
    Box box = Box::Round(segment.a, segment.b, 0);
    if (!segment.IsArc()) return box;
    const WKSPoint centre = segment.centre;
    if (segment.Spans({1, 0})) box.x1 = centre.x + radius_;
    if (segment.Spans({-1, 0})) box.x0 = centre.x - radius_;
    if (segment.Spans({0, 1})) box.y1 = centre.y + radius_;
    if (segment.Spans({0, -1})) box.y0 = centre.y - radius_;
    return box;
}

}  // namespace ZEPH::topology
