// How elliptic arcs are made: from ellipses, from one another, and from stored records.

#include "math/curves/EllipticArcFitting.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;

WKSPoint PointOnEllipse(const Ellipse& ellipse, double angle) {
    const WKSPoint local{ellipse.semiMajor * std::cos(angle), ellipse.SemiMinor() * std::sin(angle)};
    return ellipse.center + Rotate(local, ellipse.rotation);
}

// Fills the fields from which points are computed, by the ends, the ellipse and the angles.
static EllipticArcCore Settled(EllipticArcCore arc) {
    const double half = std::abs(arc.sweep) / 2, s = std::sin(arc.middle), c = std::cos(arc.middle);
    const double direction = std::copysign(arc.ellipse.semiMajor, arc.sweep), ratio = arc.ellipse.ratio;
    arc.axis = Rotate({1, 0}, arc.ellipse.rotation);
    const WKSPoint across = LeftNormal(arc.axis);
    arc.outwards = arc.ellipse.semiMajor * (c * arc.axis + ratio * s * across);
    arc.onwards = direction * (ratio * c * across - s * arc.axis);
    arc.height = 2 * std::sin(half / 2) * std::sin(half / 2);
    arc.drift = 0.5 * (arc.to - arc.from) - std::sin(half) * arc.onwards;
    return arc;
}

static Ellipse Normalized(Ellipse ellipse) {
    ellipse.rotation = std::remainder(ellipse.rotation, 2 * pi);
    if (ellipse.rotation < 0) ellipse.rotation += 2 * pi;
    if (ellipse.rotation >= 2 * pi) ellipse.rotation = 0;  // of a rotation that was just below 0
    return ellipse;
}

// Beyond it, squares overflow.
static constexpr double kLargestAxis = 1e150;

// Empty when there is no such ellipse.
static EllipticArcCore MakeArc(const Ellipse& ellipse, const WKSPoint& from, const WKSPoint& to, double fromAngle,
                               double sweep) {
    EllipticArcCore arc;
    const bool isFinite = std::isfinite(fromAngle + sweep + ellipse.rotation + from.x + from.y + to.x + to.y);
    if (!isFinite || !(ellipse.semiMajor <= kLargestAxis)) return arc;
    arc.from = from;
    arc.to = to;
    arc.ellipse = Normalized(ellipse);
    arc.sweep = Clamp(sweep, -2 * pi, 2 * pi);
    // Half of an ellipse is minor, whichever way its angles were rounded.
    if (std::abs(std::abs(sweep) - pi) < 1e-14) arc.sweep = std::copysign(pi, sweep);
    arc.middle = std::remainder(fromAngle + arc.sweep / 2, 2 * pi);
    return Settled(arc);
}

EllipticArcCore ArcOfEllipse(const Ellipse& ellipse, double fromAngle, double sweep) {
    const WKSPoint from = PointOnEllipse(ellipse, fromAngle);
    const bool isFull = std::abs(sweep) == 2 * pi;
    return MakeArc(ellipse, from, isFull ? from : PointOnEllipse(ellipse, fromAngle + sweep), fromAngle, sweep);
}

EllipticArcCore ArcOfEllipse(const Ellipse& ellipse, const WKSPoint& from, const WKSPoint& to,
                             ArcOrientation orientation) {
    double start = AngleOfNearest(ellipse, from), end = AngleOfNearest(ellipse, to);
    // A line passes each point twice: on its way there, and back.
    if (ellipse.ratio == 0) {
        const bool isDirect = (orientation != ArcOrientation::Clockwise) == (std::abs(start) <= std::abs(end));
        start = std::copysign(start, isDirect ? 1 : -1);
        end = std::copysign(end, isDirect ? 1 : -1);
    }
    double sweep = std::remainder(end - start, 2 * pi);
    if (ellipse.semiMajor == 0) {  // a point that knows its angles
        sweep = orientation == ArcOrientation::Minor ? -pi / 2 : -2 * pi;
        if (orientation == ArcOrientation::CounterClockwise) sweep = 2 * pi;
    } else if (from == to) {
        sweep = orientation == ArcOrientation::Minor ? 0 : orientation == ArcOrientation::Clockwise ? -2 * pi : 2 * pi;
    } else if (orientation == ArcOrientation::Major || (orientation == ArcOrientation::Clockwise && sweep > 0) ||
               (orientation == ArcOrientation::CounterClockwise && sweep < 0)) {
        sweep -= std::copysign(2 * pi, sweep);
    }
    EllipticArcCore arc = MakeArc(ellipse, from, to, start, sweep);
    // A short chord tells more exactly than the angles how far it reaches.
    const double half = std::abs(sweep) / 2, sine = Dot(to - from, arc.onwards) / (2 * SquaredLength(arc.onwards));
    if (half < 0.25 && sine > 0 && sine < 0.3) {
        arc.sweep = std::copysign(2 * std::asin(sine), sweep);
        arc = Settled(arc);
    }
    return arc;
}

EllipticArcCore StraightEllipticArc(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise) {
    const WKSPoint back = from - to;
    return MakeArc({Midpoint(from, to), Length(back) / 2, 0, Angle(back)}, from, to, 0, isCounterClockwise ? pi : -pi);
}

// With axes of one direction and ratio, each point tells how long they are. Near the end of the major one it knows
// best.
static Ellipse ScaledThrough(const WKSPoint& center, const WKSPoint& a, const WKSPoint& b, double rotation,
                             double ratio) {
    double sum = 0, weights = 0, longest = 0;
    for (const WKSPoint& p : {a, b}) {
        const WKSPoint v = Rotate(p - center, -rotation);
        longest = std::max(longest, std::abs(v.x));
        const double semiMajor = std::hypot(v.x, v.y / ratio), cosine = v.x / semiMajor, square = ratio * ratio;
        if (ratio == 0 || !(semiMajor > 0)) continue;
        const double weight = square / (1 - (1 - square) * cosine * cosine);
        sum += weight * semiMajor;
        weights += weight;
    }
    return {center, weights > 0 ? sum / weights : longest, ratio, rotation};
}

// No tolerance is finer than what grids leave of coordinates when they round them. An ellipse that passed such ends exactly
// could be quite another one.
double RoundingOf(const Ellipse& ellipse) { return 4e-10 * (Length(ellipse.center) + ellipse.semiMajor); }

static bool Passes(const Ellipse& ellipse, const WKSPoint& a, const WKSPoint& b, double tolerance) {
    tolerance = std::fmax(tolerance, RoundingOf(ellipse));
    return tolerance >= DistanceFromEllipse(ellipse, a) && tolerance >= DistanceFromEllipse(ellipse, b);
}

// An ellipse whose numbers and ends were rounded apart from each other, moved and scaled a little until it passes the ends.
// About its own centre it could only be stretched, which ends that lie opposite each other leave quite open. Nothing when it
// would have to move by more than that share of its axes.
static std::optional<Ellipse> NudgedThrough(const Ellipse& ellipse, const WKSPoint& from, const WKSPoint& to,
                                            double most) {
    const double semiMajor = ellipse.semiMajor, semiMinor = ellipse.SemiMinor();
    const auto onUnitCircle = [&](const WKSPoint& p) {
        const WKSPoint v = Rotate(p - ellipse.center, -ellipse.rotation);
        return WKSPoint{v.x / semiMajor, v.y / semiMinor};
    };
    const WKSPoint p = onUnitCircle(from), q = onUnitCircle(to), along = Unit(q - p);
    const WKSPoint shift = Dot(Midpoint(p, q), along) * along;  // on to the line of all centres
    const double scale = Distance(shift, p);
    if (!(most >= Length(shift) && most >= std::abs(scale - 1))) return std::nullopt;
    const WKSPoint way = Rotate({shift.x * semiMajor, shift.y * semiMinor}, ellipse.rotation);
    return Ellipse{ellipse.center + way, scale * semiMajor, ellipse.ratio, ellipse.rotation};
}

std::optional<Ellipse> EllipseThrough(const WKSPoint& center, const WKSPoint& a, const WKSPoint& b, double rotation,
                                      double ratio, double tolerance) {
    const WKSPoint v = Rotate(a - center, -rotation), w = Rotate(b - center, -rotation);
    const double along = (v.x - w.x) * (v.x + w.x), across = (w.y - v.y) * (w.y + v.y);
    const struct {
        double rotation, ratio;
    } ways[] = {{rotation, std::sqrt(Clamp(across / along, 0, 1))},
                {rotation, 1},
                {rotation + pi / 2, ratio},
                {rotation + pi / 2, std::sqrt(Clamp(along / across, 0, 1))}};
    const Ellipse given = ScaledThrough(center, a, b, rotation, ratio);
    if (Passes(given, a, b, tolerance)) return given;
    // Ends that lie opposite each other tell no ratio but that of their last digits.
    constexpr double kMostRounding = 1e-3, kNearRatio = 0.01;
    const bool tellRatio = kNearRatio >= std::abs(ways[0].ratio - ratio);
    const auto nudged = tellRatio ? std::nullopt : NudgedThrough(given, a, b, kMostRounding);
    if (nudged) return nudged;
    for (const auto& way : ways) {
        if (!HasValue(way.ratio)) continue;
        const Ellipse ellipse = ScaledThrough(center, a, b, way.rotation, way.ratio);
        if (Passes(ellipse, a, b, tolerance)) return ellipse;
    }
    return std::nullopt;
}

// Changes

EllipticArcCore EllipticArcCore::Whole() const {
    return MakeArc(ellipse, from, from, AngleAt(0), std::copysign(2 * pi, sweep));
}

// Where the ends miss the ellipse, the whole arc lies beside it by as much. So a stretch gets the ellipse moved on to it: once
// stored, only that and its own ends tell where it runs.
EllipticArcCore EllipticArcCore::Stretch(const SegmentPosition& start, const SegmentPosition& end) const {
    const WKSPoint center =
        Midpoint(from, to) + (height - 1) * outwards + (start.parameter + end.parameter - 1) * drift;
    const double lastDigits = 1e-14 * (ZEPH::Length(ellipse.center) + ellipse.semiMajor);
    Ellipse own = ellipse;
    if (Distance(center, ellipse.center) > lastDigits) own.center = center;
    return MakeArc(own, start.point, end.point, AngleAt(start.parameter), (end.parameter - start.parameter) * sweep);
}

void EllipticArcCore::PutEnds(const WKSPoint& newFrom, const WKSPoint& newTo) {
    if (IsEmpty()) return;
    from = newFrom;
    to = newTo;
    *this = Settled(*this);
}

void EllipticArcCore::Complement() {
    *this = MakeArc(ellipse, from, to, AngleAt(0), std::copysign(2 * pi - std::abs(sweep), -sweep));
}

void EllipticArcCore::Reverse() {
    std::swap(from, to);
    sweep = -sweep;
    onwards = -1 * onwards;
    drift = -1 * drift;
}

void EllipticArcCore::Move(double dx, double dy) {
    for (WKSPoint* p : {&from, &to, &ellipse.center}) *p = *p + WKSPoint{dx, dy};
}

std::pair<WKSPoint, WKSPoint> EllipticArcCore::ImagesOfAxes(Affine2 mapping) const {
    mapping.m20 = mapping.m21 = 0;
    return {mapping.Map(ellipse.semiMajor * axis), mapping.Map(ellipse.SemiMinor() * LeftNormal(axis))};
}

void EllipticArcCore::Map(const Affine2& mapping) {
    if (IsEmpty()) return;
    from = mapping.Map(from);
    to = mapping.Map(to);
    ellipse.center = mapping.Map(ellipse.center);
    // The images of the axes are conjugate radii: each runs along the tangent at the end of the other. The new axes lie
    // this angle further on.
    const auto [first, second] = ImagesOfAxes(mapping);
    const double difference = SquaredLength(first) - SquaredLength(second),
                 sum = SquaredLength(first) + SquaredLength(second);
    const double skew = 2 * Dot(first, second);
    const bool keepsAxes = 1e-14 * sum >= std::abs(skew) && difference >= -1e-14 * sum;
    const double shift = keepsAxes ? 0 : std::atan2(skew, difference) / 2;
    const WKSPoint major = std::cos(shift) * first + std::sin(shift) * second;
    const double length = ZEPH::Length(major),
                 area = std::abs(mapping.Determinant()) * ellipse.semiMajor * ellipse.SemiMinor();

    double start = AngleAt(0) - shift;
    if (mapping.IsReversing()) {
        start = -start;
        sweep = -sweep;
    }
    ellipse.semiMajor = length;
    ellipse.ratio = length > 0 ? std::min(area / length / length, 1.0) : ellipse.ratio;
    ellipse.rotation = length > 0 ? Angle(major) : ellipse.rotation;
    *this = MakeArc(ellipse, from, to, start, sweep);
}

// Stored records

namespace {

// What else stands in a record tells which of its maker's notes were up to date.
constexpr uint32_t kEmpty = 1, kAxesKnown = 2, kStartKnown = 8, kSweepKnown = 0x20, kLine = 0x40, kPoint = 0x80,
                   kCircular = 0x100, kToAtCenter = 0x200, kFromAtCenter = 0x400, kCounterClockwise = 0x800,
                   kMinor = 0x1000, kFull = 0x2000, kRotationInRange = 0x4000;
constexpr uint32_t kEndAtCenter = kFromAtCenter | kToAtCenter;

// The numbers of a record. The ends do not tell the angles of a line, so these take the place of what is known without:
// of the centre when an end lies there, otherwise of rotation and ratio.
struct StoredEllipse {
    double x, y, rotation, semiMajor, ratio;

    double& Start(uint32_t bits) { return bits & kEndAtCenter ? x : rotation; }
    double& Sweep(uint32_t bits) { return bits & kEndAtCenter ? y : ratio; }
};
constexpr size_t kNumbersAt = 4, kBitsAt = kNumbersAt + sizeof(StoredEllipse);

std::optional<EllipticArcCore> LineOfRecord(const WKSPoint& from, const WKSPoint& to, StoredEllipse stored,
                                            uint32_t bits, double tolerance) {
    const WKSPoint center = bits & kFromAtCenter ? from : bits & kToAtCenter ? to : WKSPoint{stored.x, stored.y};
    const WKSPoint farther = Distance(center, from) > Distance(center, to) ? from : to;
    const double start = stored.Start(bits), sweep = stored.Sweep(bits);
    for (const double turn : {0.0, pi}) {
        const Ellipse line{center, stored.semiMajor, 0, Angle(farther - center) + turn};
        const auto isAt = [&](double angle, const WKSPoint& p) {
            return tolerance + 1e-15 * Length(center) >= Distance(PointOnEllipse(line, angle), p);
        };
        if (std::abs(sweep) <= 2 * pi && isAt(start, from) && isAt(start + sweep, to)) {
            return MakeArc(line, from, to, start, sweep);
        }
    }
    return std::nullopt;
}

}  // namespace

void EllipticArcCore::WriteRecord(uint8_t* record) const {
    StoredEllipse stored{};
    uint32_t bits = kEmpty;
    if (!IsEmpty()) {
        stored = {ellipse.center.x, ellipse.center.y, ellipse.rotation, ellipse.semiMajor, ellipse.ratio};
        bits = kAxesKnown | kRotationInRange | (IsLine() ? kLine : 0) | (IsPoint() ? kPoint : 0) |
               (IsCircular({}) ? kCircular : 0) | (to == ellipse.center ? kToAtCenter : 0) |
               (from == ellipse.center ? kFromAtCenter : 0) | (IsCounterClockwise() ? kCounterClockwise : 0) |
               (IsMinor() ? kMinor : 0) | (IsFull() ? kFull : 0);
    }
    if (bits & (kEndAtCenter | kLine)) {
        bits |= kStartKnown | kSweepKnown;
        stored.Start(bits) = AngleAt(0) < 0 ? AngleAt(0) + 2 * pi : AngleAt(0);
        stored.Sweep(bits) = sweep;
    }
    std::memcpy(record, &kRecordKind, sizeof kRecordKind);
    std::memcpy(record + kNumbersAt, &stored, sizeof stored);
    std::memcpy(record + kBitsAt, &bits, sizeof bits);
}

EllipticArcCore ArcOfGivenEllipse(const Ellipse& given, const WKSPoint& from, const WKSPoint& to,
                                  bool isCounterClockwise, bool isMinor, const Tolerances& tolerances) {
    const auto& [center, semiMajor, ratio, rotation] = given;
    const double tolerance = tolerances.XYInForceOr(2 * semiMajor / 2147483645);
    const EllipticArcCore line = StraightEllipticArc(from, to, isCounterClockwise);
    if (!std::isfinite(center.x + center.y + rotation + semiMajor + ratio) || ratio < 0) return line;
    if (!(semiMajor > std::fmax(tolerance, 0))) return line;

    std::optional ellipse = given;
    if (ratio > 1) ellipse = {center, given.SemiMinor(), 1 / ratio, rotation + pi / 2};
    if (!Passes(*ellipse, from, to, tolerance)) {
        constexpr double kMostMove = 0.1;
        const auto nudged = NudgedThrough(*ellipse, from, to, kMostMove);
        ellipse = nudged ? nudged : EllipseThrough(center, from, to, ellipse->rotation, ellipse->ratio, tolerance);
        if (!ellipse) return line;
    }
    EllipticArcCore arc;
    if (std::fmax(tolerance, RoundingOf(*ellipse)) >= Distance(from, to)) {
        const double sweep = isMinor ? 0 : 2 * pi;
        arc = MakeArc(*ellipse, from, to, AngleOfNearest(*ellipse, from), isCounterClockwise ? sweep : -sweep);
    } else {
        arc = ArcOfEllipse(*ellipse, from, to, OrientationOf(isCounterClockwise));
    }
    return arc.IsEmpty() ? line : arc;
}

EllipticArcCore EllipticArcCore::FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                            const Tolerances& tolerances) {
    if (ZEPH::IsEmpty(from) || ZEPH::IsEmpty(to)) return {};
    StoredEllipse stored;
    uint32_t bits;
    std::memcpy(&stored, record + kNumbersAt, sizeof stored);
    std::memcpy(&bits, record + kBitsAt, sizeof bits);

    const bool isCounterClockwise = bits & kCounterClockwise;
    if (!(bits & (kEmpty | kEndAtCenter | kLine))) {
        // It was one when it was stored, and can be in another unit than the tolerance since.
        Tolerances own = tolerances;
        own.xy = std::min(own.xy, 0.01 * stored.semiMajor);
        return ArcOfGivenEllipse({{stored.x, stored.y}, stored.semiMajor, stored.ratio, stored.rotation}, from, to,
                                 isCounterClockwise, bits & kMinor, own);
    }
    const double tolerance = tolerances.XYInForceOr(2 * stored.semiMajor / 2147483645);
    const bool isFinite = std::isfinite(stored.x + stored.y + stored.rotation + stored.semiMajor + stored.ratio);
    std::optional<EllipticArcCore> arc;
    if (!(bits & kEmpty) && isFinite && stored.semiMajor > std::fmax(tolerance, 0)) {
        arc = LineOfRecord(from, to, stored, bits, tolerance);
    }
    return arc && !arc->IsEmpty() ? *arc : StraightEllipticArc(from, to, isCounterClockwise);
}

}  // namespace ZEPH
