// Measures and points. How arcs are made stands in EllipticArcShapes.cpp.

#include "math/curves/EllipticArcCore.h"

#include "math/curves/CircularArcCore.h"
#include "math/curves/EllipticArcLength.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;

// Nearer to an end than this share of the arc, a point is the end.
static constexpr double kRounding = 1e-12;

// Measures

// The same way round for every arc, as the ellipse is the same on both sides of its axis.
static double StartAngle(const EllipticArcCore& arc) { return std::copysign(1.0, arc.sweep) * arc.AngleAt(0); }

double EllipticArcCore::Length() const {
    return ellipse.semiMajor * EllipseLength(ellipse.ratio, StartAngle(*this), std::abs(sweep));
}

double EllipticArcCore::ParameterAt(double ratio) const {
    const double length = EllipseLength(ellipse.ratio, StartAngle(*this), std::abs(sweep));
    if (ratio == 0 || ratio == 1 || !(length > 0)) return ratio;
    return EllipseSweep(ellipse.ratio, StartAngle(*this), ratio * length) / std::abs(sweep);
}

double EllipticArcCore::RatioAt(double parameter) const {
    const double start = StartAngle(*this), length = EllipseLength(ellipse.ratio, start, std::abs(sweep));
    if (parameter == 0 || parameter == 1 || !(length > 0)) return parameter;
    return EllipseLength(ellipse.ratio, start, parameter * std::abs(sweep)) / length;
}

ChordMoments EllipticArcCore::Moments() const {
    if (IsEmpty()) return {};
    const double half = std::abs(sweep) / 2, scale = -Cross(outwards, onwards);
    const double area = scale / 2 * OverSine(2 * half);
    const WKSPoint moments = area * Midpoint(from, to) + scale * MomentFactor(half) * outwards;
    return {area, moments.x, moments.y};
}

bool EllipticArcCore::IsCircular(const Tolerances& tolerances) const {
    return ellipse.ratio == 1 ||
           (ellipse.ratio >= 0.999999 && tolerances.xy >= ellipse.semiMajor - ellipse.SemiMinor());
}

bool EllipticArcCore::IsClosed(const Tolerances& tolerances) const {
    return IsFull() || (!IsMinor() && tolerances.xy >= Distance(from, to));
}

bool EllipticArcCore::IsNoLongerThan(double tolerance) const {
    return IsPoint() || tolerance >= (IsMinor() ? Distance(from, to) : Length());
}

// Five points tell one ellipse from another.
bool EllipticArcCore::Equals(const EllipticArcCore& other, const Tolerances& tolerances) const {
    for (const double parameter : {0.0, 1.0, 0.25, 0.5, 0.75}) {
        if (!(tolerances.xy >= Distance(PointAt(parameter), other.PointAt(parameter)))) return false;
    }
    return true;
}

// Points

WKSPoint EllipticArcCore::PointAt(double parameter) const {
    if (parameter == 0) return from;
    if (parameter == 1) return to;
    const double halfAngle = (parameter - 0.5) * std::abs(sweep) / 2, s = std::sin(halfAngle), c = std::cos(halfAngle);
    return Midpoint(from, to) + (height - 2 * s * s) * outwards + 2 * s * c * onwards +
           Clamp(2 * parameter - 1, -1, 1) * drift;
}

WKSPoint EllipticArcCore::VelocityAt(double parameter) const {
    const double extent = std::abs(sweep), angle = (parameter - 0.5) * extent;
    return extent * (std::cos(angle) * onwards - std::sin(angle) * outwards) + 2 * drift;
}

WKSPoint EllipticArcCore::DirectionAt(double parameter) const {
    if (sweep == 0 && from == to) return Unit(onwards);
    const WKSPoint velocity = VelocityAt(parameter);
    // A line stands still where it turns back. It comes from its inside, or goes there.
    const bool stands = IsLine() && ZEPH::Length(velocity) <= 1e-8 * ellipse.semiMajor;
    return Unit(stands ? VelocityAt(parameter > 0.5 ? parameter - 1e-3 : parameter + 1e-3) : velocity);
}

double EllipticArcCore::CurvatureAt(double parameter) const {
    const double angle = (parameter - 0.5) * std::abs(sweep);
    const double speed = ZEPH::Length(std::cos(angle) * onwards - std::sin(angle) * outwards);
    if (speed <= 1e-15 * ellipse.semiMajor) return std::numeric_limits<double>::infinity();
    return ellipse.semiMajor / speed * (ellipse.SemiMinor() / speed) * (IsCounterClockwise() ? 1 : -1) / speed;
}

SegmentTurns EllipticArcCore::Turns(Axis along) const {
    SegmentTurns turns;
    const double out = along == Axis::X ? outwards.x : outwards.y, on = along == Axis::X ? onwards.x : onwards.y;
    if (sweep == 0 || !(std::abs(out) + std::abs(on) > 1e-15 * ellipse.semiMajor)) return turns;
    const double angle = std::atan2(on, out);
    for (const double turn : {std::min(angle, WrapAngle(angle + pi)), std::max(angle, WrapAngle(angle + pi))}) {
        const double parameter = 0.5 + turn / std::abs(sweep);
        if (parameter > kRounding && parameter < 1 - kRounding) {
            turns.positions[turns.count++] = {parameter, PointAt(parameter)};
        }
    }
    return turns;
}

// The stretch bulges to one side of its own chord. A point on the other side is told by the chord, so that neighbours
// agree at their common end; one within the bulge by the ellipse.
bool EllipticArcCore::PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const {
    const int side = Orientation(start.point, end.point, p);
    const bool rises = start.point.y < end.point.y;
    if (IsLine()) return rises ? side > 0 : side < 0;
    const bool isInside = PowerOf(p) < 0;
    const bool isLeftOfArc = IsCounterClockwise() ? side >= 0 || isInside : side > 0 && !isInside;
    return isLeftOfArc == rises;
}

double EllipticArcCore::Reach(double angle, uint32_t extension) const {
    if (sweep == 0) return 0;
    const double parameter = 0.5 + WrapAngle(angle) / std::abs(sweep), turn = 2 * pi / std::abs(sweep);
    const bool mayLead = extension & ExtendCurveAtStart, mayFollow = extension & ExtendCurveAtEnd;
    if (parameter < 0 && !mayLead) return mayFollow ? parameter + turn : kNoValue;
    if (parameter > 1 && !mayFollow) return mayLead ? parameter - turn : kNoValue;
    return parameter;
}

WKSPoint EllipticArcCore::OnCircle(const WKSPoint& p) const {
    const WKSPoint fromChord = p - Midpoint(from, to);
    const double area = Cross(outwards, onwards);
    return {Cross(fromChord, onwards) / area + (1 - height), Cross(outwards, fromChord) / area};
}

// Without the squares themselves, which may be far too large to subtract.
double EllipticArcCore::PowerOf(const WKSPoint& p) const {
    const WKSPoint v = OnCircle(p);
    const double fromChord = v.x - (1 - height);
    return fromChord * (fromChord + 2 * (1 - height)) + v.y * v.y - height * (2 - height);
}

// Lines

int EllipticArcCore::LineCount(const Fineness& fineness) const {
    if (IsPoint() || sweep == 0) return 1;
    // How far the ellipse is from a chord depends on how sharply it bends, which is most at the ends of its major axis.
    const double extent = std::abs(sweep), first = middle - extent / 2, slack = 1e-9;
    const bool hasSharpEnd = std::ceil((first + slack) / pi) * pi < first + extent - slack;
    const double slowest = std::min(ZEPH::Length(VelocityAt(0)), ZEPH::Length(VelocityAt(1))) / extent;
    const double bulge = hasSharpEnd ? ellipse.semiMajor : ellipse.semiMajor * ellipse.SemiMinor() / slowest;
    // What is not asked for is NaN, and passed over.
    double lines = IsFull() ? 3 : 1;
    lines = std::fmax(lines, std::ceil(extent * ellipse.semiMajor / fineness.maxLength));
    lines = std::fmax(lines, std::ceil(extent / fineness.maxTurn));
    lines = std::fmax(lines, std::ceil(extent / (4 * std::asin(std::sqrt(fineness.maxDeviation / (2 * bulge))))));
    return lines < fineness.mostLines ? static_cast<int>(lines) : std::max(fineness.mostLines, 1);
}

// An arc is farthest from its chord at its middle, unless it reaches beyond that at a sharp end of the ellipse.
static bool StaysWithin(const EllipticArcCore& arc, double start, double end, double maxDeviation) {
    const LineCore chord{arc.PointAt(start), arc.PointAt(end)};
    const double positions[] = {(start + end) / 2, arc.Reach(arc.OnWay(0)), arc.Reach(arc.OnWay(pi))};
    return std::ranges::none_of(positions, [&](double parameter) {
        return parameter > start && parameter < end &&
               chord.Nearest(arc.PointAt(parameter), ExtendNowhere, {}).distance > maxDeviation;
    });
}

std::vector<SegmentPosition> PointsWithin(const EllipticArcCore& arc, double maxDeviation, int mostLines) {
    const auto parameterOf = [&](int step) { return static_cast<double>(step) / mostLines; };
    const int longest = mostLines / arc.LineCount({});  // there and back would be nothing of a whole ellipse
    std::vector<SegmentPosition> positions{{0, arc.from}};
    std::vector<int> ahead{mostLines};
    for (int reached = 0; !ahead.empty();) {
        const int next = ahead.back(), steps = next - reached;
        const bool isLine = steps <= longest && StaysWithin(arc, parameterOf(reached), parameterOf(next), maxDeviation);
        if (steps > 1 && !isLine) {
            // Of an odd number the longer part is towards the middle of the arc, and a whole arc has one step between two
            // halves. So the arc is divided at the same places whichever way it runs.
            const int twice = reached + next;
            const bool hasStepBetween = twice == mostLines && steps % 2 == 1;
            if (twice >= mostLines) ahead.push_back((twice + 1) / 2);
            if (twice < mostLines || hasStepBetween) ahead.push_back(twice / 2);
        } else {
            positions.push_back({parameterOf(next), arc.PointAt(parameterOf(next))});
            reached = next;
            ahead.pop_back();
        }
    }
    return positions;
}

}  // namespace ZEPH
