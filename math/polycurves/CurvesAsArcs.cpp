/*
 * Replaces Bezier curves and elliptic arcs near the ends of paths by chains of circular arcs, and
 * tells the direction in which a path's end curve runs. A curve is worked on from both of its ends
 * towards its middle, so that the chain leaves each end in the curve's own direction.
 * FirstClearPosition serves both tasks: it finds where that direction can be relied on when
 * control points almost coincide with the end.
 */
#include "math/polycurves/CurvesAsArcs.h"

#include <ranges>

#include "math/polycurves/PolycurveEnds.h"

namespace ZEPH {

static constexpr double kMiddle = 0.5;

// Where a curve has its first direction. A control point hardly beside the end tells that of some rounding. Then it counts where the
// curve leads within a few tolerances.
template <class Curve>
static double FirstClearPosition(const Curve& curve, double tolerance) {
    constexpr double kClose = 3;     // tolerances
    constexpr double kAlike = 0.01;  // radians
    // Halves the position until half of it lies within 3 tolerances of the start, so the direction
    // is taken from just beyond the reach of rounding.
    double clear = kMiddle;
    while (Distance(curve.from, curve.PointAt(clear / 2)) > kClose * tolerance) clear /= 2;
    // For small angles, the distance between two unit vectors is the angle in radians. If both
    // directions agree, the one at the very start is good enough.
    return Distance(curve.DirectionAt(0), curve.DirectionAt(clear)) < kAlike ? 0 : clear;
}

// Circular arcs along the first half of a curve. Each starts as the curve does there.
template <class Curve>
static std::vector<CircularArcCore> ArcsToMiddle(const Curve& curve, double deviation, double tolerance) {
    constexpr double kLeast = 0x1p-12;
    constexpr double kStraight = 0.01;  // tolerances off a line: flatter arcs have centres too far out for their digits
    std::vector<CircularArcCore> arcs;
    const double clear = FirstClearPosition(curve, tolerance);
    WKSPoint from = curve.from;
    // The step is halved until an arc fits and doubled after each one. If 0.5 fails and 0.25 fits,
    // the next try is again 0.5 long but ends at the middle.
    for (double start = 0, step = kMiddle; start < kMiddle;) {
        const double end = std::min(start + step, kMiddle);
        const WKSPoint to = curve.PointAt(end);
        CircularArcCore arc =
            ArcLeavingAlong(curve.DirectionAt(std::max(start, clear)), from, to, kStraight * tolerance);
        const auto isBeside = [&](double share) {
            const WKSPoint p = curve.PointAt(start + share * (end - start));
            return arc.Nearest(p, ExtendNowhere, {}).distance <= deviation;
        };
        // An arc twice as long as its chord turns by about 217 degrees; such a detour is refused
        // even if the three sample points lie close to it.
        const bool fits = arc.Length() < 2 * Distance(from, to) && isBeside(0.25) && isBeside(0.5) && isBeside(0.75);
        // Below this step no further halving is tried, so the loop ends even where no arc fits.
        if (!fits && step > kLeast) {
            step /= 2;
            continue;
        }
        if (!fits) arc = StraightArc(from, to);  // over a cusp
        arcs.push_back(arc);
        from = arc.to;
        start = end;
        step *= 2;
    }
    return arcs;
}

// By vertex: whether a curve that begins there lies within reach of an end of its part.
static std::vector<bool> AreNearEnds(const PolycurveView& lines, double reach) {
    std::vector<bool> areNear(lines.points.size());
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        const size_t first = lines.PartStart(part), end = lines.PartEnd(part);
        double way = 0;
        // The way is measured along the chords up to the start of each curve. With chords of 4 and
        // a reach of 5, the first two curves are marked, at 0 and 4, and the third, at 8, is not.
        for (size_t i = first; i + 1 < end && !(way > reach); ++i) {
            areNear[i] = true;
            way += Distance(lines.points[i], lines.points[i + 1]);
        }
        way = 0;
        // The same from the back, where the way to a curve's far end counts. The mark goes to the
        // vertex before, at which that curve begins.
        for (size_t i = end - 1; i > first && !(way > reach); --i) {
            areNear[i - 1] = true;
            way += Distance(lines.points[i - 1], lines.points[i]);
        }
    }
    return areNear;
}

PolycurveData WithArcsNearEnds(const PolycurveView& lines, double reach, double deviation, double tolerance) {
    const std::vector<bool> areNearEnds = AreNearEnds(lines, reach);
    PolycurveData result;
    const auto add = [&](const CircularArcCore& arc) {  // or the line that it is
        if (arc.form == CircularArcCore::Form::Arc) result.AddCurve(arc);
        else result.Add(arc.to);
    };
    for (const PolySegment& segment : Segments(lines)) {
        if (segment.index == 0) {
            result.StartPart();
            result.Add(segment.from);
        }
        VisitCore(segment, Tolerances{}, [&](const auto& core) {
            using Curve = std::decay_t<decltype(core)>;
            if constexpr (std::is_same_v<Curve, BezierCore> || std::is_same_v<Curve, EllipticArcCore>) {
                // So short a curve has no shape to keep and becomes a line to its end.
                if (core.IsNoLongerThan(tolerance)) return result.Add(core.to);
                if (!areNearEnds[segment.vertex]) return result.AddCurve(core);
                Curve reversed = core;
                reversed.Reverse();
                for (const CircularArcCore& arc : ArcsToMiddle(core, deviation, tolerance)) add(arc);
                std::vector<CircularArcCore> back = ArcsToMiddle(reversed, deviation, tolerance);
                // Both halves were computed apart and may differ at the middle by rounding. The
                // back half takes over the point where the front half ended, so the front half has
                // to be added first.
                back.back().to = result.points.back();
                // The back half was built from the curve's end inwards, so both the order of its
                // arcs and each arc must be turned round.
                for (CircularArcCore& arc : std::views::reverse(back)) {
                    arc.Reverse();
                    add(arc);
                }
            } else if constexpr (std::is_same_v<Curve, CircularArcCore>) {
                add(core);
            } else {
                result.AddCurve(core);
            }
        });
    }
    return result;
}

// The direction follows the path at both ends, out of it at the last one. A zero vector means that
// there is none to give, as for a line or a very short curve.
WKSPoint DirectionOfEndCurve(const PolycurveView& path, bool isLast, double tolerance, bool alsoOfArcs) {
    const Tolerances tolerances{.xy = tolerance, .xyInForce = true};
    const PolySegment segment = OuterSegment(path, isLast, Measure::Plane, tolerances);
    return VisitCore(segment, tolerances, [&](auto core) -> WKSPoint {
        using Curve = std::decay_t<decltype(core)>;
        if constexpr (std::is_same_v<Curve, CircularArcCore>) {
            // As a number, isLast is the ratio of the end asked for, 0 or 1.
            return alsoOfArcs && core.form == CircularArcCore::Form::Arc ? core.DirectionAt(isLast) : WKSPoint{0, 0};
        } else if constexpr (std::is_same_v<Curve, BezierCore> || std::is_same_v<Curve, EllipticArcCore>) {
            constexpr double kTooShort = 3;  // tolerances: the outline can pass over so short a curve
            if (core.IsNoLongerThan(kTooShort * tolerance)) return {0, 0};
            // Turned round, the path's end is the start that FirstClearPosition looks at. The
            // direction found there leads back into the path, hence the factor -1 below.
            if (isLast) core.Reverse();
            const WKSPoint inwards = core.DirectionAt(FirstClearPosition(core, tolerance));
            return isLast ? -1 * inwards : inwards;
        } else {
            return {0, 0};
        }
    });
}

}  // namespace ZEPH
