#include "math/curves/BezierBends.h"

#include "math/curves/CurvePieces.h"
#include "math/curves/CurvePositions.h"

namespace ZEPH {

// Where it stands still and turns round on the spot.
static SegmentTurns CuspsOf(const BezierCore& curve) {
    SegmentTurns cusps;
    for (const Axis axis : {Axis::X, Axis::Y}) {
        const SegmentTurns turns = curve.Turns(axis);
        for (int i = 0; i < turns.count; ++i) {
            const double speed = Length(curve.VelocityAt(turns.positions[i].parameter));
            if (speed <= 1e-9 * curve.Size()) cusps.positions[cusps.count++] = turns.positions[i];
        }
        if (cusps.count > 0) break;
    }
    return cusps;
}

// From break to break it turns by a quarter at most, so that no angle can be taken for another.
static double TurnOf(const BezierCore& bend) {
    const CurveView view(bend);
    double turn = 0;
    for (int i = 1; i < view.breakCount; ++i) {
        const WKSPoint before = bend.DirectionAt(view.breaks[i - 1]), after = bend.DirectionAt(view.breaks[i]);
        turn += std::atan2(Cross(before, after), Dot(before, after));
    }
    return turn;
}

BezierBends BendsOf(const BezierCore& curve) {
    constexpr double kRounding = 1e-9;  // of its size: an inflection at an end may come out a little before it
    const SegmentTurns cusps = CuspsOf(curve);
    const bool hasCusps = cusps.count > 0;
    const CurveCuts cuts = CutsApart(curve, {hasCusps ? cusps : curve.Inflections()}, kRounding * curve.Size());
    BezierBends found;
    SegmentPosition start{0, curve.from};
    for (int i = 0; i <= cuts.count; ++i) {
        const SegmentPosition end = i < cuts.count ? cuts.positions[i] : SegmentPosition{1, curve.to};
        BezierCore shape = curve.Stretch(start, end);
        // What is left of the velocity at a cusp points anywhere.
        if (hasCusps && i > 0) shape.fromControl = shape.from;
        if (hasCusps && i < cuts.count) shape.toControl = shape.to;
        found.bends[found.count++] = {shape, start.parameter, end.parameter, TurnOf(shape)};
        start = end;
    }
    return found;
}

double BezierBends::TotalTurn() const {
    double total = 0;
    for (const BezierBend& bend : All()) total += std::abs(bend.turn);
    return total;
}

static double LinesAlong(const BezierBend& bend, double maxTurn) {
    return std::fmax(1, std::ceil(std::abs(bend.turn) / maxTurn));
}

std::vector<SegmentPosition> PositionsAtEqualTurns(const BezierCore& curve, double maxTurn, int mostLines) {
    const BezierBends bends = BendsOf(curve);
    double needed = 0;
    for (const BezierBend& bend : bends.All()) needed += LinesAlong(bend, maxTurn);
    if (needed > mostLines) {
        if (mostLines <= bends.count) return {};
        maxTurn = bends.TotalTurn() / (mostLines - bends.count);  // each bend may round up
    }

    std::vector<SegmentPosition> positions{{0, curve.from}};
    for (const BezierBend& bend : bends.All()) {
        const int lines = static_cast<int>(LinesAlong(bend, maxTurn));
        const WKSPoint leaving = bend.shape.DirectionAt(0);
        double reached = 0;
        for (int i = 1; i < lines; ++i) {
            // Half a turn before or after, the curve runs that way backwards.
            const SegmentTurns along = bend.shape.TurnsAcross(LeftNormal(Rotate(leaving, bend.turn * i / lines)));
            const SegmentPosition* const next = std::find_if(along.positions, along.positions + along.count,
                                                             [&](const auto& at) { return at.parameter > reached; });
            if (next == along.positions + along.count) continue;
            reached = next->parameter;
            positions.push_back({bend.start + reached * (bend.end - bend.start), next->point});
        }
        positions.push_back({bend.end, bend.shape.to});
    }
    return positions;
}

SegmentTurns SelfCrossingOf(const BezierCore& curve) {
    // Where a t^3 + b t^2 + c t is the same for s and t:  a (s^2 + s t + t^2) + b (s + t) + c = 0.
    const WKSPoint first = curve.fromControl - curve.from, second = curve.toControl - curve.fromControl;
    const WKSPoint a = curve.to - curve.toControl - 2 * second + first, b = 3 * (second - first), c = 3 * first;
    const double sum = Cross(c, a) / Cross(a, b), squares = Cross(b, c) / Cross(a, b);
    const double difference = std::sqrt(4 * squares - 3 * sum * sum);
    const double s = (sum - difference) / 2, t = (sum + difference) / 2;
    if (!(s > 0 && s < t && t < 1)) return {};
    const WKSPoint crossing = Midpoint(curve.PointAt(s), curve.PointAt(t));
    return {2, {{s, crossing}, {t, crossing}}};
}

}  // namespace ZEPH
