#include "math/polycurves/Longitudes.h"

#include <cmath>
#include <tuple>

#include "math/base/Envelopes.h"
#include "math/lines/VertexAttributes.h"

namespace ZEPH {

bool RaiseLongitudes(PolycurveData& data, double cut, double halfCircle, const Tolerances& tolerances) {
    const double turn = 2 * halfCircle;
    for (const PolySegment& segment : Segments(data.View())) {
        if (!segment.IsLine()) {  // whose ends may lie on one side of the cut, or be one point
            const WKSEnvelope extent = VisitCore(segment, tolerances, [](const auto& core) { return core.Envelope(); });
            if (extent.xMin < cut && extent.xMax >= cut) return false;
        } else if ((segment.from.x < cut) != (segment.to.x < cut) &&
                   std::abs(segment.to.x - segment.from.x) < halfCircle) {
            return false;
        }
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

// A ring that runs round a pole, as one that starts and ends on the meridian.
static PolycurveData StartedOn(const PolycurveView& ring, double meridian, double turn, const SideCrossing& crossing) {
    const size_t last = ring.points.size() - 1;
    const auto turnOf = [&](size_t i) { return std::floor((ring.points[i].x - meridian) / turn); };
    size_t before = 0;  // the last vertex on this side of the meridian
    while (before + 1 < last && turnOf(before + 1) == turnOf(before)) ++before;
    const WKSPoint &from = ring.points[before], &to = ring.points[before + 1];
    const double x = meridian + turn * std::max(turnOf(before), turnOf(before + 1));
    double ratio = std::clamp((x - from.x) / (to.x - from.x), 0.0, 1.0), latitude = std::lerp(from.y, to.y, ratio);
    if (crossing && ratio > 0 && ratio < 1) std::tie(ratio, latitude) = crossing(from, to, x);
    const SegmentAttributeBlock ends{ring.AttributesAt(before), ring.AttributesAt(before + 1)};
    const VertexAttributeRecord values = Interpolate(ends, ratio, ring.Attributes(), {});
    const double round = ring.points[last].x - ring.points[0].x;

    PolycurveData started{.attributes = ring.Attributes(), .areas = true};
    started.StartPart();
    started.Add({meridian, latitude}, values);
    const auto add = [&](size_t i, double shift) {
        started.Add({ring.points[i].x - x + meridian + shift, ring.points[i].y}, ring.AttributesAt(i));
    };
    for (size_t i = before + 1 + (ratio == 1); i < last; ++i) add(i, 0);
    for (size_t i = 0; i < before + (ratio > 0); ++i) add(i, round);
    started.Add({meridian + round, latitude}, values);
    return started;
}

size_t CloseOverPole(PolycurveData& areas, double halfCircle, double leftLongitude, const SideCrossing& crossing) {
    const PolycurveView view = areas.View();
    const auto turnsOf = [&](size_t part) {
        if (view.Part(part).empty()) return 0L;
        const double way = view.Part(part).back().x - view.Part(part).front().x;
        return std::lround(way / (2 * halfCircle));
    };
    std::vector<size_t> rounds;
    long sum = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (turnsOf(part) != 0) rounds.push_back(part);
        sum += turnsOf(part);
    }
    if (rounds.empty()) return 0;
    // The inside lies to the right. Between two rings, either pole will do.
    const double latitude = view.Part(rounds[0]).front().y;
    const double pole = std::copysign(halfCircle / 2, sum != 0 ? -static_cast<double>(sum) : latitude);
    PolycurveData closed{.attributes = areas.attributes, .areas = true};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (turnsOf(part) == 0) {
            closed.AppendParts(view, part, part + 1);
            continue;
        }
        const double start = turnsOf(part) > 0 ? leftLongitude : leftLongitude + 2 * halfCircle;
        const PolycurveData ring = StartedOn(view.PartView(part), start, 2 * halfCircle, crossing);
        closed.Append(ring.View());
        const size_t last = ring.points.size() - 1;
        closed.Add({ring.points[last].x, pole}, ring.View().AttributesAt(last));
        closed.Add({ring.points[0].x, pole}, ring.View().AttributesAt(0));
        closed.ClosePart();
    }
    areas = std::move(closed);
    return rounds.size();
}

}  // namespace ZEPH
