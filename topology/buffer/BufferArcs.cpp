// Beside an arc of the source, the wheel's hub runs along an arc about the same centre.

#include <algorithm>

#include "topology/buffer/BufferWork.h"

namespace ZEPH::topology {

// Lines stand for the source's arcs. Where several stops in a row lie on one, they get its own directions and the arc that
// the hub draws there. An arc too narrow for the wheel, or hardly longer than the tolerance, stays the lines that it is.
void Buffers::Work::FollowArcs(std::span<Stop> stops, const SourceLine& line, bool isClosed) {
    if (line.arcs.empty()) return;
    const size_t count = stops.size();
    const auto stopAt = [&](size_t i) -> Stop& { return stops[i < count ? i : 0]; };
    const auto arcAfter = [&](size_t i) {
        return stops[i].after > 0 && (isClosed || i + 1 < count) ? line.arcs[stops[i].point + 1] : Stop::kNoArc;
    };
    for (size_t first = 0, last; first < count; first = last) {
        const int32_t number = arcAfter(first);
        double length = stops[first].after;
        for (last = first + 1; last < count && number != Stop::kNoArc && arcAfter(last) == number; ++last) {
            length += stops[last].after;
        }
        if (number == Stop::kNoArc) continue;
        Circle circle = sourceCircles_[number];
        const double turn =
            Cross(stops[first].at - circle.centre, stopAt(first + 1).at - circle.centre) > 0 ? 1 : -1;
        const double radius = circle.radius - turn * radius_;
        if (radius * length <= kShortestArc * Tolerance() * circle.radius) continue;
        if (perturbation_ > 0) circle.centre = Perturbed(circle.centre, HUGE_VAL);
        const auto arc = static_cast<int32_t>(offsetArcs_.size());
        offsetArcs_.push_back({{circle.centre, radius}, turn});
        for (size_t i = first; i < last; ++i) {
            stops[i].out = turn * Unit(circle.centre - stops[i].at);
            stops[i].arc = arc;
            Stop& next = stopAt(i + 1);
            next.in = turn * Unit(circle.centre - next.at);
        }
    }
    // Their lines may meet at a corner where the arcs themselves go on in each other.
    for (size_t i = isClosed ? 0 : 1; i + !isClosed < count; ++i) {
        Stop& stop = stops[i];
        const Stop& before = stops[i > 0 ? i - 1 : count - 1];
        if (stop.arc == Stop::kNoArc && before.arc == Stop::kNoArc) continue;
        const bool isHairpin = Dot(stop.in, stop.out) <= 0;
        if (!isHairpin) stop.corner = Cross(stop.in, stop.out) > 0 ? Corner::Inner : Corner::Outer;
    }
}

// So that a flat end stands square on an arc that is drawn as lines, the last of these is very short.
void Buffers::Work::ShortenLinesAtEnds() {
    constexpr double kShort = 3;  // tolerances
    auto& [points, arcs] = line_;
    if (arcs.empty() || points.size() < 2) return;
    const auto addBeside = [&](size_t end, size_t next, size_t position) {
        const int32_t arc = arcs[std::max(end, next)];
        const double reach = kShort * Tolerance();
        if (arc == Stop::kNoArc || Distance(points[end], points[next]) < 2 * reach) return;
        const auto [centre, radius] = sourceCircles_[arc];
        const double turn = Cross(points[end] - centre, points[next] - centre) > 0 ? 1 : -1;
        const WKSPoint beside = centre + Rotate(points[end] - centre, turn * reach / radius);
        points.insert(points.begin() + static_cast<ptrdiff_t>(position), beside);
        arcs.insert(arcs.begin() + static_cast<ptrdiff_t>(position), arc);
    };
    addBeside(0, 1, 1);
    addBeside(points.size() - 1, points.size() - 2, points.size() - 1);
}

// What the hub draws from each stop to the next, with the joins between.
void Buffers::Work::DrawStops(std::span<const Stop> cycle) {
    const size_t count = cycle.size();
    const auto hasArc = [](const Stop& stop) { return stop.arc != Stop::kNoArc; };
    const auto stopAt = [&](size_t i) -> const Stop& { return cycle[i < count ? i : 0]; };
    // Where an arc and what follows it are nearly in line they meet in one point, which lies on both well enough.
    const auto pointInLine = [&](size_t i) -> std::optional<Direction> {
        const Stop &stop = stopAt(i), &before = cycle[i % count > 0 ? i - 1 : count - 1];
        double leastRadius = radius_;
        for (const Stop* side : {&stop, &before}) {
            if (hasArc(*side)) leastRadius = std::min(leastRadius, offsetArcs_[side->arc].circle.radius);
        }
        const double gap = radius_ * Distance(stop.in, stop.out);
        const bool isInLine = Dot(stop.in, stop.out) > 0 && gap * gap <= Tolerance() * leastRadius;
        const bool isBesidePit = stop.before == 0 || stop.after == 0;
        if (!isInLine || (isBesidePit && stop.corner != Corner::Inner) || stop.before + stop.after == 0) return {};
        return PlanePen::PointInLine(stop);
    };
    const auto follow = [&](size_t first, size_t last) {
        const auto& [circle, turn] = offsetArcs_[cycle[first].arc];
        const auto through = [&, centre = circle.centre](const Stop& stop, Direction vector) {
            return Unit(stop.at + radius_ * vector - centre);
        };
        const Stop &from = cycle[first], &to = stopAt(last);
        Pen().Follow(circle, turn, through(from, pointInLine(first).value_or(from.out)),
                     through(to, pointInLine(last).value_or(to.in)));
    };

    // A whole circle has no corner to begin at.
    if (hasArc(cycle[0]) && std::ranges::all_of(cycle, [&](const Stop& stop) { return stop.arc == cycle[0].arc; })) {
        Pen().Add(cycle[0].at, cycle[0].out);
        return follow(0, count);
    }
    for (size_t first = 0, last; first < count; first = last) {
        const Stop &stop = cycle[first], &before = cycle[first > 0 ? first - 1 : count - 1];
        const bool isArcEnd = hasArc(stop) || hasArc(before);
        if (const auto point = isArcEnd ? pointInLine(first) : std::nullopt) {
            Pen().Add(stop.at, *point);
        } else if (isArcEnd && (stop.corner == Corner::Outer || stop.corner == Corner::RoundEnd)) {
            Pen().Arc(stop.at, stop.in, stop.out);
        } else if (isArcEnd && stop.corner == Corner::Inner && !stop.isWhole) {
            Pen().Notch(stop.at, stop.in, stop.out);
        } else {
            stop.isWhole || isArcEnd ? Pen().TurnApart(stop) : Pen().Skirt(stop);
        }
        last = first + 1;
        if (!hasArc(stop)) continue;
        while (last < count && cycle[last].arc == stop.arc) ++last;
        follow(first, last);
    }
}

// Along a line itself.
void Buffers::Work::DrawAlong(const SourceLine& line) {
    const std::span<const WKSPoint> points = line.points;
    const auto arcAfter = [&](size_t i) { return line.arcs.empty() ? Stop::kNoArc : line.arcs[i + 1]; };
    for (size_t i = 0; i + 1 < points.size();) {
        Pen().Pass(points[i]);
        const size_t first = i++;
        const int32_t arc = arcAfter(first);
        if (arc == Stop::kNoArc) continue;
        while (i + 1 < points.size() && arcAfter(i) == arc) ++i;
        const Circle& circle = sourceCircles_[arc];
        const WKSPoint from = points[first] - circle.centre, next = points[first + 1] - circle.centre;
        Pen().Follow(circle, Cross(from, next) > 0 ? 1 : -1, Unit(from), Unit(points[i] - circle.centre));
    }
    Pen().Pass(points.back());
}

}  // namespace ZEPH::topology
