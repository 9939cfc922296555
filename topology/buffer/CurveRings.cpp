/*
 * Turns raw closed curves into segments, each one line or one arc, leaving out what is too short.
 * Load has AddSegments append one ring at a time, then links its segments in a cycle or takes them
 * off again. While a ring is built, `at` holds the place it has come to and moves only when a
 * segment is appended or stretched, so that neighbours share their ends exactly. Indices in `next`
 * count through all rings, as ringOf_ does.
 */
#include "topology/buffer/CurveRings.h"

#include <algorithm>
#include <numeric>

#include "topology/base/Arrays.h"
#include "topology/base/ZOrder.h"

namespace ZEPH::topology {

// The ends must differ, as the direction is divided by their distance.
void CurveRings::AddLine(WKSPoint a, WKSPoint b, uint32_t firstPoint) {
    const double length = Distance(a, b);
    segments_.push_back(
        {.a = a, .b = b, .firstPoint = firstPoint, .count = 1, .length = length, .along = 1 / length * (b - a)});
}

void CurveRings::AddArc(WKSPoint a, WKSPoint b, const Circle& circle, double turn, int32_t number, uint32_t firstPoint,
                        uint32_t count) {
    // Divides by the radius and not by the true distance, so an end a little beside the circle
    // gives a vector not quite of length 1.
    const double scale = 1 / circle.radius;
    segments_.push_back({.a = a,
                         .b = b,
                         .firstPoint = firstPoint,
                         .count = count,
                         .circle = number,
                         .centre = circle.centre,
                         .radius = circle.radius,
                         .turn = turn,
                         .from = scale * (a - circle.centre),
                         .to = scale * (b - circle.centre)});
}

// Where lines have been left out, from where the ring has come to the next point that it has to pass. Answers with the
// point that it goes on from.
WKSPoint CurveRings::GoOnTo(WKSPoint next, WKSPoint at, size_t first, uint32_t firstPoint, double gap) {
    if (at == next) return next;
    // The test against `first` keeps the last line of the previous ring from being stretched. A
    // line can take a new end by turning slightly; an arc is bound to its circle.
    if (segments_.size() > first && !segments_.back().IsArc()) {
        const CurveSegment line = segments_.back();
        segments_.pop_back();
        AddLine(line.a, next, line.firstPoint);
        return next;
    }
    // A narrow gap gets no line: the caller goes on from the old place, and an arc then starts a
    // little beside its circle.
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
            // Measured from `at`, so short lines add up: with `shortest` 1 and points at 0, 0.6
            // and 1.2 on an axis, the first line is skipped and the second runs from 0 to 1.2.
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
        const Circle& circle = circles[run->curve];
        const double turn = Cross(points[i] - circle.centre, pointAt(i + 1) - circle.centre) > 0 ? 1 : -1;
        // Where its start has moved past its end, a short arc would lead all round the circle.
        const bool isShort = run->count == 1;
        if (isShort && (SquaredDistance(at, pointAt(end)) <= shortest * shortest ||
                        turn * Cross(at - circle.centre, pointAt(end) - circle.centre) <= 0)) {
            i = end;
            ++run;
            continue;
        }
        for (uint32_t to : {middle, end}) {
            if (to == i) continue;
            AddArc(at, pointAt(to), circle, turn, run->curve, firstPoint + i, to - i);
            at = pointAt(to);
            i = to;
        }
        ++run;
    }
    at = GoOnTo(points[0], at, first, firstPoint + count - 1, gap);
    // If the ring is still open here, its last segment is an arc that ends within `gap` of the
    // start. Its end is moved there, and `to` with it, since Spans and PositionOf work from the
    // directions.
    if (at == points[0] || segments_.size() == first) return;
    CurveSegment& last = segments_.back();
    last.b = points[0];
    last.to = 1 / last.radius * (points[0] - last.centre);
}

// The boxes round rows of many rings are small only where neighbours follow each other.
static std::vector<uint32_t> InOrder(const RawCurves& curves) {
    constexpr size_t kFewRings = 8;
    std::vector<uint32_t> order(curves.rings.size());
    std::iota(order.begin(), order.end(), 0u);
    if (order.size() <= kFewRings) return order;
    const Box all = Box::Round(curves.points, 1);
    std::vector<uint64_t> positions;
    // `order` still counts up from 0 here, so that positions can be looked up by ring number while
    // sorting.
    for (uint32_t ring : order) positions.push_back(MortonOf(curves.points[curves.FirstPoint(ring)], all));
    std::ranges::stable_sort(order, {}, [&](uint32_t ring) { return positions[ring]; });
    return order;
}

void CurveRings::Load(const RawCurves& curves, double gap, double shortest) {
    rings_.clear();
    size_t most = curves.points.size() + curves.rings.size();
    // A run of n lines becomes one arc. The extra one for each ring is for a whole circle, which
    // becomes two: 8 points give 8 + 1 - 7 = 2.
    for (const CurveRun& run : curves.runs) most -= run.count - 1;
    MakeRoom(segments_, most);
    MakeRoom(ringOf_, most);
    for (uint32_t ring : InOrder(curves)) {
        const auto first = static_cast<uint32_t>(segments_.size());
        AddSegments(curves.PathOf(ring), static_cast<uint32_t>(curves.FirstPoint(ring)), curves.circles, gap, shortest);
        const std::span own = std::span(segments_).subspan(first);
        // Two lines between the same ends enclose nothing, but an arc with a line or another arc
        // can.
        const size_t fewest = std::ranges::any_of(own, &CurveSegment::IsArc) ? 2 : 3;
        if (own.size() < fewest) {
            if (!own.empty()) segments_.resize(first, own.front());
            continue;
        }
        for (uint32_t i = first; i < segments_.size(); ++i) segments_[i].next = i + 1;
        segments_.back().next = first;
        // Must come before the ring is added, while the size of rings_ is still its index.
        ringOf_.resize(segments_.size(), static_cast<uint32_t>(rings_.size()));
        rings_.push_back({first, static_cast<uint32_t>(segments_.size()), curves.rings[ring].group});
    }
}

Box CurveRings::BoxOf(const CurveSegment& segment) const {
    Box box = Box::Round(segment.a, segment.b, 0);
    if (!segment.IsArc()) return box;
    const WKSPoint centre = segment.centre;
    // An arc reaches beyond its ends only where it passes due east, west, north or south of its
    // centre. A counterclockwise half circle from east to west spans north alone, so only y1
    // grows.
    if (segment.Spans({1, 0})) box.x1 = centre.x + segment.radius;
    if (segment.Spans({-1, 0})) box.x0 = centre.x - segment.radius;
    if (segment.Spans({0, 1})) box.y1 = centre.y + segment.radius;
    if (segment.Spans({0, -1})) box.y0 = centre.y - segment.radius;
    return box;
}

}  // namespace ZEPH::topology
