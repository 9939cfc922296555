#include "topology/buffer/BufferWheel.h"

#include <algorithm>

namespace ZEPH::topology {

// The angle between two directions jumps by a full turn where it grows beyond half of one.
static int FullTurnsGained(bool wasLeft, bool movesLeft, bool isLeft) {
    return wasLeft != movesLeft || wasLeft == isLeft ? 0 : wasLeft ? 1 : -1;
}

bool Wheel::TurnsFarRight(std::span<const WKSPoint> path, const Stop& stop) {
    if (stop.before > 0 && stop.after > 0) return false;
    const size_t i = stop.point, last = path.size() - 1;
    const Direction in = LeftNormal(path[i] - path[i > 0 ? i - 1 : last - 1]),
                    out = LeftNormal(path[i < last ? i + 1 : 1] - path[i]);
    const bool isLeft = Cross(stop.in, out) > 0;
    return FullTurnsGained(Cross(in, out) > 0, Cross(stop.in, in) > 0, isLeft) +
               FullTurnsGained(isLeft, Cross(out, stop.out) > 0, Cross(stop.in, stop.out) > 0) <
           0;
}

// At the tip of a spike the wheel could do either, but it has to go round on one of the two sides, whose points may have
// been moved a little.
static Corner CornerAt(std::span<const WKSPoint> path, const Stop& from, const Stop& corner, const Stop& to) {
    const double leastTurn = Dot(corner.in, corner.out) < 0 ? 0.01 : 0;
    const bool inner = Cross(corner.at - from.at, to.at - corner.at) > 0 && Cross(corner.in, corner.out) > leastTurn &&
                       !Wheel::TurnsFarRight(path, corner);
    return inner ? Corner::Inner : Corner::Outer;
}

// Lets the wheel roll straight from one stop to the next but one, when it cannot touch what lies between.
bool Wheel::Skip(std::span<const WKSPoint> path, Stop& from, const Stop& corner, Stop& to) const {
    const double arc = arcs_.empty() ? kNoArc : arcs_[corner.point];
    if (arc == kWideArc) return false;
    const double reach2 = std::max(radius_ * radius_, arc * arc);  // to the centre of an arc that just has no room
    const WKSPoint gap = to.at - from.at;
    const double gap2 = SquaredLength(gap);
    const bool fallsThrough = !(gap2 > 0 && gap2 < 4 * reach2);
    if (fallsThrough || (arc == kNoArc && CornerAt(path, from, corner, to) != Corner::Inner)) return false;

    const WKSPoint hub = 0.5 * gap + std::sqrt(reach2 / gap2 - 0.25) * LeftNormal(gap);  // seen from `from`
    if (arc == kNoArc) {
        // Seen from where the wheel rests, a line that it does not touch leads away from the hub.
        if (corner.before > 0 && Cross(hub, corner.in) > 0) return false;
        if (corner.after > 0 && Cross(gap - hub, corner.out) > 0) return false;
        const bool betweenPits = corner.before == 0 && corner.after == 0;
        if (betweenPits && SquaredDistance(hub, corner.at - from.at) < reach2) return false;
    }
    from.out = 1 / radius_ * hub;
    to.in = 1 / radius_ * (hub - gap);
    from.after = to.before = 0;
    return true;
}

void Wheel::Roll(std::span<const WKSPoint> path, std::vector<Stop>& stops) const {
    const size_t fixed = stops.size() + 1;
    stops.push_back({path[0]});
    for (size_t i = 1; i < path.size(); ++i) {
        Stop next{path[i], i};
        Stop& last = stops.back();
        last.after = next.before = Distance(last.at, next.at);
        last.out = next.in = 1 / next.before * LeftNormal(next.at - last.at);
        while (stops.size() > fixed && Skip(path, stops[stops.size() - 2], stops.back(), next)) stops.pop_back();
        stops.push_back(next);
    }
}

void Wheel::FindCorners(std::span<const WKSPoint> path, std::span<Stop> stops) {
    for (size_t i = 1; i + 1 < stops.size(); ++i)
        stops[i].corner = CornerAt(path, stops[i - 1], stops[i], stops[i + 1]);
}

void Wheel::RollAlong(std::span<const WKSPoint> line, std::vector<Stop>& stops) const {
    const size_t first = stops.size();
    Roll(line, stops);
    FindCorners(line, std::span(stops).subspan(first));
}

void Wheel::RollRound(std::span<const WKSPoint> ring, std::vector<Stop>& stops) const {
    const size_t base = stops.size();
    Roll(ring, stops);
    // The last stop is the first again, and may lie in a pit as well.
    size_t first = base;
    stops[first].in = stops.back().in;
    stops[first].before = stops.back().before;
    stops.pop_back();
    while (stops.size() > first + 2) {
        if (Skip(ring, stops.back(), stops[first], stops[first + 1])) {
            ++first;
        } else if (Skip(ring, stops[stops.size() - 2], stops.back(), stops[first])) {
            stops.pop_back();
        } else {
            break;
        }
    }
    stops.erase(stops.begin() + base, stops.begin() + first);
    const std::span<Stop> own = std::span(stops).subspan(base);
    for (size_t i = 0; i < own.size(); ++i) {
        own[i].corner =
            CornerAt(ring, i > 0 ? own[i - 1] : own.back(), own[i], i + 1 < own.size() ? own[i + 1] : own[0]);
    }
}

}  // namespace ZEPH::topology
