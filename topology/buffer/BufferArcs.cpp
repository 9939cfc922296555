// Beside an arc of the source, the wheel's hub runs along an arc about the same centre.

#include <algorithm>

#include "topology/buffer/BufferWork.h"

namespace ZEPH::topology {

// Beside an arc that is wide enough for it, the wheel rolls along the arc itself, and passes over no end of its lines.
Wheel Buffers::Work::RoundWheel(const SourceLine& line) {
    const size_t count = line.arcs.size();
    arcsOfPoints_.assign(count, Wheel::kNoArc);
    const auto arcBefore = [&](size_t i) {
        if (line.arcs[i] == Stop::kNoArc) return Wheel::kNoArc;
        const auto& [centre, radius] = sourceCircles_[line.arcs[i]];
        const bool turnsLeft = Cross(line.points[i - 1] - centre, line.points[i] - centre) > 0;
        return turnsLeft && radius <= radius_ + Tolerance() ? radius : Wheel::kWideArc;
    };
    for (size_t i = 1; i < count; ++i) {
        const double arc = arcBefore(i);
        if (arc == Wheel::kWideArc) arcsOfPoints_[i - 1] = arcsOfPoints_[i] = arc;
        else if (i + 1 < count && line.arcs[i + 1] == line.arcs[i]) arcsOfPoints_[i] = arc;
    }
    if (count > 0 && line.points.front() == line.points.back()) {
        arcsOfPoints_.front() = std::max(arcsOfPoints_.front(), arcsOfPoints_.back());
    }
    return Wheel(radius_, arcsOfPoints_);
}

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
        const double turn = Cross(stops[first].at - circle.centre, stopAt(first + 1).at - circle.centre) > 0 ? 1 : -1;
        const double radius = circle.radius - turn * radius_;
        if (radius * length <= kShortestArc * Tolerance() * circle.radius) continue;
        if (perturbation_ > 0) circle.centre = Moved(circle.centre, perturbation_);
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
        if (!stop.HasArc() && !before.HasArc()) continue;
        const bool isHairpin = Dot(stop.in, stop.out) <= 0 || Wheel::TurnsFarRight(line.points, stop);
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

// For a sketch, which draws beside lines alone. These stray from their arcs as little as those of other curves do, and get
// shorter towards an end: the strip beside a long one would reach beyond that, or turn it.
void Buffers::Work::DivideArcs() {
    constexpr double kShort = 3, kGrowth = 1.5;  // tolerances; of each line over all before it
    if (line_.arcs.empty()) return;
    const LineStore given = std::exchange(line_, {});
    const size_t count = given.points.size();
    const double deviation = std::max(deviation_ / 10, Tolerance() / 2);
    for (size_t i = 0; i < count; ++i) {
        const int32_t arc = given.arcs[i];
        const auto add = [&](WKSPoint p) {
            line_.points.push_back(p);
            line_.arcs.push_back(arc);
        };
        if (i > 0 && arc != Stop::kNoArc) {
            const auto& [centre, radius] = sourceCircles_[arc];
            const WKSPoint from = given.points[i - 1] - centre, to = given.points[i] - centre;
            const double sweep = std::atan2(Cross(from, to), Dot(from, to)), extent = std::fabs(sweep);
            const double widest = ArcSteps::WidestStep(radius, deviation), least = kShort * Tolerance() / radius;
            const bool isFirst = i == 1, isLast = i + 1 == count;
            for (double at = 0;;) {
                double step = widest;
                if (isFirst) step = std::min(step, std::max(least, (kGrowth - 1) * at));
                if (isLast) step = std::min(step, std::max(least, (1 - 1 / kGrowth) * (extent - at)));
                at += step;
                if (at >= extent - least / 2) break;
                add(centre + Rotate(from, std::copysign(at, sweep)));
            }
        }
        add(given.points[i]);
    }
}

// Where an arc and what it meets are nearly in line, one point is enough, which lies on both well enough: how far it is from
// the stop, in radii.
std::optional<Direction> Buffers::Work::PointInLine(std::span<const Stop> cycle, size_t i) const {
    const Stop &stop = cycle[i], &before = cycle[i > 0 ? i - 1 : cycle.size() - 1];
    double leastRadius = radius_;
    for (const Stop* side : {&stop, &before}) {
        if (side->HasArc()) leastRadius = std::min(leastRadius, offsetArcs_[side->arc].circle.radius);
    }
    const double gap = radius_ * Distance(stop.in, stop.out);
    const bool isInLine = Dot(stop.in, stop.out) > 0 && gap * gap <= 0.1 * Tolerance() * leastRadius;
    const bool isBesidePit = stop.before == 0 || stop.after == 0;
    if (!isInLine || (isBesidePit && stop.corner != Corner::Inner) || stop.before + stop.after == 0) return {};
    return PlanePen::PointInLine(stop);
}

// At an inner corner with an arc, what the hub draws before it and after it may cross: how far from the stop, in radii. What is
// left out between has to lie beside both lines, of which the next corners may need as much.
std::optional<Direction> Buffers::Work::CrossingAt(std::span<const Stop> cycle, size_t i) const {
    constexpr double kRightAngle = -1e-9, kMostOfLine = 0.45;  // a cosine, after rounding
    const size_t count = cycle.size();
    const Stop &stop = cycle[i], &before = cycle[(i + count - 1) % count];
    double lengthBefore = stop.before, lengthAfter = stop.after;  // of the whole arcs
    for (size_t k = i + count - 2; before.HasArc() && cycle[k % count].arc == before.arc && k > i; --k) {
        lengthBefore += cycle[k % count].after;
    }
    for (size_t k = i + 1; stop.HasArc() && cycle[k % count].arc == stop.arc && k < i + count; ++k) {
        lengthAfter += cycle[k % count].after;
    }
    double room = kMostOfLine * std::min(lengthBefore, lengthAfter) / radius_;
    if (stop.corner != Corner::Inner || Dot(stop.in, stop.out) < kRightAngle || Cross(stop.in, stop.out) > room)
        return {};
    // By Newton's method, from where it would be between two lines.
    Direction crossing = PlanePen::MitreOf(stop);
    const auto asideOf = [&](const Stop& side, Direction through) {  // and in which direction that grows
        if (!side.HasArc()) return std::pair(Dot(through, crossing) - 1, through);
        const Circle& circle = offsetArcs_[side.arc].circle;
        const WKSPoint fromCentre = stop.at + radius_ * crossing - circle.centre;
        return std::pair((Length(fromCentre) - circle.radius) / radius_, Unit(fromCentre));
    };
    constexpr int kMostSteps = 8;
    double moved = 1;
    for (int step = 0; moved > 1e-12 && step < kMostSteps; ++step) {
        const auto [asideBefore, a] = asideOf(before, stop.in);
        const auto [asideAfter, b] = asideOf(stop, stop.out);
        const WKSPoint way = 1 / Cross(a, b) * (asideBefore * LeftNormal(b) - asideAfter * LeftNormal(a));
        crossing = crossing + way;
        moved = Length(way);
    }
    for (const Stop* side : {&before, &stop}) {
        if (!side->HasArc()) continue;
        const auto& [circle, turn] = offsetArcs_[side->arc];
        room = std::min(room, room * circle.radius / (circle.radius + turn * radius_));
    }
    const double lossBefore = Cross(stop.in, crossing), lossAfter = Cross(crossing, stop.out);
    const bool isFound = moved <= 1e-9 && lossBefore > 0 && lossAfter > 0 && std::max(lossBefore, lossAfter) <= room;
    return isFound ? std::optional(crossing) : std::nullopt;
}

// From one stop to another on the same arc of the source.
void Buffers::Work::DrawOffsetArc(std::span<const Stop> cycle, size_t first, size_t last) {
    const auto& [circle, turn] = offsetArcs_[cycle[first].arc];
    const Stop &start = cycle[first], &end = cycle[last % cycle.size()];
    const auto through = [&, centre = circle.centre](const Stop& stop, Direction vector) {
        return Unit(stop.at + radius_ * vector - centre);
    };
    const Direction from = through(start, PointBetween(cycle, first).value_or(start.out)),
                    to = through(end, PointBetween(cycle, last % cycle.size()).value_or(end.in));
    double length = 0;  // of the source's arc
    for (const Stop& stop : cycle.subspan(first, last - first)) length += stop.after;
    Pen().Follow(circle, turn, from, to, length / (circle.radius + turn * radius_));
}

// Where an arc begins or ends.
void Buffers::Work::DrawArcEnd(std::span<const Stop> cycle, size_t i) {
    const Stop& stop = cycle[i];
    if (const auto point = PointBetween(cycle, i)) return Pen().Add(stop.at, *point);
    if (PlanePen::AreOne(stop.in, stop.out)) return Pen().Add(stop.at, stop.out);
    if (stop.corner == Corner::FlatEnd) return Pen().Turn(stop);
    if (stop.corner != Corner::Inner) return Pen().Arc(stop.at, stop.in, stop.out);
    stop.isWhole ? Pen().DeepNotch(stop, kGap * Tolerance()) : Pen().Notch(stop.at, stop.in, stop.out);
}

// What the hub draws from each stop to the next, with the joins between. An arc does not lead over the end of the cycle,
// unless it is a whole circle: that has no corner to begin at.
void Buffers::Work::DrawStops(std::span<const Stop> cycle) {
    const size_t count = cycle.size();
    const auto isOnFirstArc = [&](const Stop& stop) { return stop.arc == cycle[0].arc; };
    if (cycle[0].HasArc() && std::ranges::all_of(cycle, isOnFirstArc)) {
        Pen().Add(cycle[0].at, cycle[0].out);
        return DrawOffsetArc(cycle, 0, count);
    }
    bool isNotched = false;  // the stop before
    for (size_t first = 0, last; first < count; first = last) {
        const Stop& stop = cycle[first];
        const bool followsNotch = std::exchange(isNotched, false);
        if (stop.HasArc() || cycle[first > 0 ? first - 1 : count - 1].HasArc()) {
            DrawArcEnd(cycle, first);
        } else if (stop.isWhole) {
            Pen().TurnApart(stop, kGap * Tolerance());
        } else {
            isNotched = Pen().Skirt(stop, followsNotch);
        }
        last = first + 1;
        if (!stop.HasArc()) continue;
        while (last < count && cycle[last].arc == stop.arc) ++last;
        DrawOffsetArc(cycle, first, last);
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
        double length = Distance(points[first], points[i]);
        for (; i + 1 < points.size() && arcAfter(i) == arc; ++i) length += Distance(points[i], points[i + 1]);
        const Circle& circle = sourceCircles_[arc];
        const WKSPoint from = points[first] - circle.centre, next = points[first + 1] - circle.centre;
        const double turn = Cross(from, next) > 0 ? 1 : -1;
        Pen().Follow(circle, turn, Unit(from), Unit(points[i] - circle.centre), length / circle.radius);
    }
    Pen().Pass(points.back());
}

}  // namespace ZEPH::topology
