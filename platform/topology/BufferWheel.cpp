#include "platform/topology/BufferWheel.h"

#include <algorithm>
#include <cmath>

namespace ZEPH::topology {

// Whether a line leaves the wheel alone that begins on its rim and runs `towardsHub` for each unit of length.
bool Wheel::Clears(double towardsHub, double length) const {
    const double nearest = std::clamp(towardsHub, 0.0, length);
    return nearest * (2 * towardsHub - nearest) <= give_;
}

// At the tip of a spike the wheel could do either, but it has to go round on one of the two sides. It may turn
// by more than half a circle, so that directions alone do not tell.
bool Wheel::IsInner(const Stop& from, const Stop& corner, const Stop& to) {
    const double ax = corner.at.x - from.at.x, ay = corner.at.y - from.at.y, bx = to.at.x - corner.at.x, by = to.at.y - corner.at.y;
    return ax * by - ay * bx > 0 && Cross(corner.in, corner.out) > (Dot(corner.in, corner.out) < 0 ? 1e-9 : 0);
}

// Lets the wheel roll straight from one stop to the next but one, when it cannot touch what lies between.
bool Wheel::Skip(Stop& from, const Stop& corner, Stop& to) const {
    if (!IsInner(from, corner, to)) return false;
    const double dx = to.at.x - from.at.x, dy = to.at.y - from.at.y, gap2 = dx * dx + dy * dy;
    if (!(gap2 > 0 && gap2 < 4 * reach_)) return false;         // it falls through
    const double cx = corner.at.x - from.at.x, cy = corner.at.y - from.at.y;

    const double rise = std::sqrt(reach_ / gap2 - 0.25);
    const double hx = dx / 2 - dy * rise, hy = dy / 2 + dx * rise;      // the hub, from `from`
    if (corner.before > 0 && !Clears(hx * corner.in.y - hy * corner.in.x, corner.before)) return false;
    if (corner.after > 0 && !Clears((dx - hx) * corner.out.y - (dy - hy) * corner.out.x, corner.after)) return false;
    if (corner.before == 0 && corner.after == 0 && (hx - cx) * (hx - cx) + (hy - cy) * (hy - cy) < reach_ - give_) return false;
    from.out = {hx / radius_, hy / radius_};
    to.in = {(hx - dx) / radius_, (hy - dy) / radius_};
    from.after = to.before = 0;
    return true;
}

size_t Wheel::Roll(std::span<const WKSPoint> path, bool closed, bool fixedEnds, std::vector<Stop>& stops) const {
    const size_t base = stops.size(), fixed = base + fixedEnds;
    size_t size = path.size();
    while (size > 1 && path[size - 1] == path[size - 2]) --size;
    for (size_t i = 0; i < size + closed; ++i) {
        const WKSPoint p = path[i < size ? i : 0];
        Stop next{p, {}, {}, 0, 0};
        if (stops.size() > base) {
            Stop& last = stops.back();
            const double dx = p.x - last.at.x, dy = p.y - last.at.y, length = std::sqrt(dx * dx + dy * dy);
            if (length == 0) continue;
            last.out = next.in = {-dy / length, dx / length};
            last.after = next.before = length;
            if (i + 1 < size + closed || !fixedEnds) {
                while (stops.size() > fixed + 1 && Skip(stops[stops.size() - 2], stops.back(), next)) stops.pop_back();
            }
        }
        stops.push_back(next);
    }
    if (stops.size() == base + 1) stops.pop_back();
    if (stops.size() == base) return 0;
    if (!closed) {
        for (size_t i = base + 1; i + 1 < stops.size(); ++i) stops[i].inner = IsInner(stops[i - 1], stops[i], stops[i + 1]);
        return stops.size() - base;
    }

    // The last stop is the first again.
    size_t first = base;
    stops[first].in = stops.back().in;
    stops[first].before = stops.back().before;
    stops.pop_back();
    while (stops.size() > first + 2) {
        if (Skip(stops.back(), stops[first], stops[first + 1])) {
            ++first;
        } else if (Skip(stops[stops.size() - 2], stops.back(), stops[first])) {
            stops.pop_back();
        } else {
            break;
        }
    }
    stops.erase(stops.begin() + base, stops.begin() + first);
    for (size_t i = base; i < stops.size(); ++i) {
        stops[i].inner = IsInner(stops[i > base ? i - 1 : stops.size() - 1], stops[i], stops[i + 1 < stops.size() ? i + 1 : base]);
    }
    return stops.size() - base;
}

}  // namespace ZEPH::topology
