#include "math/polycurves/Longitudes.h"

#include <cmath>

#include "math/base/Envelopes.h"

namespace ZEPH {

bool RaiseLongitudes(PolycurveData& data, double cut, double halfCircle, const Tolerances& tolerances) {
    const double turn = 2 * halfCircle;
    for (const PolySegment& segment : Segments(data.View())) {
        if ((segment.from.x < cut) == (segment.to.x < cut)) continue;
        if (!segment.IsLine() || std::abs(segment.to.x - segment.from.x) < halfCircle) return false;
    }
    for (CurveRecord& curve : data.curves) {
        const auto start = static_cast<size_t>(curve.start);
        if (!(data.points[start].x < cut)) continue;
        const PolySegment segment{.from = data.points[start], .to = data.points[start + 1], .curve = &curve};
        curve = VisitCore(segment, tolerances, [=](auto core) {
            core.Move(turn, 0);
            return RecordOf(core, start);
        });
    }
    for (WKSPoint& p : data.points) p.x += p.x < cut ? turn : 0;
    return true;
}

// Of the side that ends at the vertex `end` and is as long as a whole turn.
static bool LeadsRoundWorld(std::span<const WKSPoint> part, size_t end, double halfCircle) {
    const WKSPoint &from = part[end - 1], &to = part[end];
    if (from.y == to.y && std::abs(from.y) == halfCircle / 2) return true;
    const bool isClosed = part.front() == part.back(), isFirst = end == 1, isLast = end + 1 == part.size();
    if (!isClosed && (isFirst || isLast)) return true;
    const WKSPoint &before = part[isFirst ? part.size() - 2 : end - 2], &after = part[isLast ? 1 : end + 1];
    return before.x == from.x && after.x == to.x && (before.y - from.y) * (after.y - to.y) > 0;
}

void RunOnAcrossAntimeridian(std::span<WKSPoint> part, double halfCircle) {
    constexpr double kNearlyOne = 1 - 1e-8;
    const double turn = 2 * halfCircle;
    if (Width(EnvelopeOf(part)) <= halfCircle) return;
    std::vector<double> shifts(part.size());
    for (size_t i = 1; i < part.size(); ++i) {
        const double jump = part[i].x - part[i - 1].x;
        const bool runsOn = std::abs(jump) > halfCircle &&
                            (std::abs(jump) < kNearlyOne * turn || !LeadsRoundWorld(part, i, halfCircle));
        shifts[i] = shifts[i - 1] - (runsOn ? std::copysign(turn, jump) : 0);
    }
    for (size_t i = 0; i < part.size(); ++i) part[i].x += shifts[i];
}

size_t CloseOverPole(PolycurveData& areas, double halfCircle) {
    const PolycurveView view = areas.View();
    const auto turnsOf = [&](size_t part) {
        const double way = view.Part(part).back().x - view.Part(part).front().x;
        return std::lround(way / (2 * halfCircle));
    };
    size_t rounds = 0;
    long sum = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const long turns = turnsOf(part);
        rounds += turns != 0;
        sum += turns;
    }
    if (rounds == 0) return 0;
    // The inside lies to the right.
    const double pole = sum > 0 ? -halfCircle / 2 : halfCircle / 2;
    PolycurveData closed{.attributes = areas.attributes, .areas = true};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        closed.AppendParts(view, part, part + 1);
        if (turnsOf(part) == 0) continue;
        const size_t first = view.PartStart(part), last = view.PartEnd(part) - 1;
        closed.Add({view.points[last].x, pole}, view.AttributesAt(last));
        closed.Add({view.points[first].x, pole}, view.AttributesAt(first));
        closed.ClosePart();
    }
    areas = std::move(closed);
    return rounds;
}

}  // namespace ZEPH
