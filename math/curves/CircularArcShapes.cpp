// How circular arcs are made: from centres, angles, chords and points, from one another, and from stored records.

#include "math/curves/CircularArcConstructions.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;
using Form = CircularArcCore::Form;

// Beyond it, squares overflow.
static constexpr double kLargestRadius = 1e150;
// Of coordinates, for their magnitude. It must not turn half a circle, which is minor, into a major arc.
static constexpr double kRounding = 2e-16;
// Of the same, what grids leave of a coordinate when they round it.
static constexpr double kSnapping = 1e-10;

CircularArcCore StraightArc(const WKSPoint& from, const WKSPoint& to) {
    CircularArcCore arc;
    arc.from = from;
    arc.to = to;
    arc.form = Form::Line;
    return arc;
}

CircularArcCore PointArc(const WKSPoint& p, double fromAngle, double sweep) {
    CircularArcCore arc;
    arc.from = arc.to = arc.center = p;
    const double middle = fromAngle + sweep / 2;
    arc.axis = {std::cos(middle), std::sin(middle)};
    arc.sweep = sweep;
    arc.form = Form::Point;
    return arc;
}

// Half the chord, and how far behind it the centre lies: before it for a major arc.
static void PutCircle(CircularArcCore& arc, double halfChord, double depth, bool isCounterClockwise) {
    arc.radius = Length(WKSPoint{halfChord, depth});
    arc.height = depth > 0 ? halfChord * (halfChord / (arc.radius + depth)) : arc.radius - depth;
    arc.sweep = (isCounterClockwise ? 2 : -2) * std::atan2(halfChord, depth);
    arc.form = Form::Arc;
}

// To the side to which an arc over the chord bulges.
static WKSPoint BulgeOf(const WKSPoint& chord, bool isCounterClockwise) {
    return Unit(isCounterClockwise ? RightNormal(chord) : LeftNormal(chord));
}

// By how much the ends may miss their circle, because grids have moved them. Over a short gap in a circle that is much:
// if the circle followed its ends, it would swing round them.
static double SlackOfEnds(double magnitude, double radius, double chord) {
    return std::max(kSnapping * magnitude, 100 * chord < radius ? 1e-4 * radius : 0);
}

// Of all the coordinates from which an arc about a centre follows: what they cannot tell apart is one.
static double MagnitudeOf(const WKSPoint& center, const WKSPoint& from, double radius) {
    return std::abs(from.x) + std::abs(from.y) + std::abs(center.x) + std::abs(center.y) + radius;
}

enum class Extent { Minor, Major, AsCenterLies };

// `keepsCenter`: that of a nearly closed circle, as if only a grid had moved the ends.
static CircularArcCore Around(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                              Extent extent, bool keepsCenter) {
    const WKSPoint chord = to - from, bulge = BulgeOf(chord, isCounterClockwise), middle = Midpoint(from, to);
    const double halfChord = Length(chord) / 2, toFrom = Distance(center, from), toTo = Distance(center, to);
    const double radius = (toFrom + toTo) / 2;
    if (!(radius <= kLargestRadius)) return StraightArc(from, to);

    CircularArcCore arc;
    arc.from = from;
    arc.to = to;
    arc.center = center;
    const WKSPoint outwards = middle - center;
    double depth = Dot(outwards, bulge);
    const double magnitude = MagnitudeOf(center, from, radius);
    if (std::abs(depth) <= kRounding * magnitude && halfChord > radius / 2) depth = 0;
    const bool isMajor = extent == Extent::AsCenterLies ? depth < 0 : extent == Extent::Major;
    const bool isNearlyClosed = isMajor && halfChord < radius / 8;

    // A short chord says little about where the far side of the circle lies.
    double slack = 1e-15 * magnitude;
    if (isNearlyClosed) slack = SlackOfEnds(magnitude, radius, 2 * halfChord);
    // Ends that miss the circle by more than this are no work of a grid: the centre is inexact.
    if (isNearlyClosed && keepsCenter) slack = std::max(slack, std::min(halfChord / 2, radius / 256));
    if (slack >= std::abs(toFrom - toTo)) {
        if (radius > 2 * halfChord) {
            depth = isMajor ? -Length(outwards) : Length(outwards);
            arc.axis = {outwards.x / depth, outwards.y / depth};
        } else {
            arc.axis = bulge;
        }
    } else {
        // Close to half a circle the difference of radius and half chord is all rounding, and the given depth is not.
        const double skew = (toFrom - toTo) / (2 * halfChord);
        const bool goesByDepth = radius < 2 * halfChord && std::abs(skew) < 0.5;
        depth = goesByDepth ? std::abs(depth) / std::sqrt(1 - skew * skew)
                            : std::sqrt(std::max((radius - halfChord) * (radius + halfChord), 0.0));
        if (isMajor) depth = -depth;
        arc.axis = bulge;
        arc.center = middle - depth * bulge;
    }
    PutCircle(arc, halfChord, depth, isCounterClockwise);
    arc.radius = radius;  // which callers may have made from round numbers
    return arc;
}

static CircularArcCore ArcAbout(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to,
                                bool isCounterClockwise, bool isMinor, bool keepsCenter, double tolerance) {
    if (IsEmpty(center)) return StraightArc(from, to);
    const double radius = Distance(center, from), chord = Distance(from, to);
    const double side = isCounterClockwise ? 1 : -1;
    if (radius == 0 && chord == 0) return PointArc(from, 0, side * (isMinor ? 0 : 2 * pi));
    const bool endsAreOne = std::max(tolerance, 4e-15 * MagnitudeOf(center, from, radius)) >= chord;
    return Around(center, from, to, isCounterClockwise,
                  !endsAreOne ? Extent::AsCenterLies
                  : isMinor   ? Extent::Minor
                              : Extent::Major,
                  keepsCenter);
}

CircularArcCore ArcAbout(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                         bool isMinor) {
    return ArcAbout(center, from, to, isCounterClockwise, isMinor, false, 0);
}

CircularArcCore ArcKeepingCenter(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to,
                                 bool isCounterClockwise, bool isMinor, double tolerance) {
    return ArcAbout(center, from, to, isCounterClockwise, isMinor, true, tolerance);
}

CircularArcCore ArcAsWritten(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                             bool isMinor, const Tolerances& tolerances) {
    const double step = kSnapping * MagnitudeOf(center, from, Distance(center, from));
    const double tolerance = std::fmax(tolerances.XYInForceOr(0), step);
    return ArcKeepingCenter(center, from, to, isCounterClockwise, isMinor, tolerance);
}

CircularArcCore FullCircle(const WKSPoint& center, const WKSPoint& start, bool isCounterClockwise) {
    return ArcAbout(center, start, start, isCounterClockwise, false);
}

CircularArcCore ArcOfAngles(const WKSPoint& center, double radius, double fromAngle, double sweep) {
    // Added to many turns, the sweep would be lost.
    if (std::abs(fromAngle) > 4 * pi) fromAngle = Angle({std::cos(fromAngle), std::sin(fromAngle)});
    CircularArcCore arc = PointArc(center, fromAngle, sweep);
    if (radius == 0) return arc;
    // No double is exactly a quarter turn. What it misses would move the point off the axis.
    const auto exact = [](double part) { return std::abs(part) < 4.5e-16 ? 0 : part; };
    const auto at = [&](double angle) {
        return center + radius * WKSPoint{exact(std::cos(angle)), exact(std::sin(angle))};
    };
    arc.from = at(fromAngle);
    arc.to = std::abs(sweep) > 2 * pi - 1e-12 ? arc.from : at(fromAngle + sweep);
    // From a centre far away, the ends are as coarse as it is, and the arc follows them.
    const double extent = std::abs(arc.from.x) + std::abs(arc.from.y) + radius * std::abs(sweep);
    if (radius > 1e4 * extent && arc.from != arc.to) return ArcOverChord(arc.from, arc.to, sweep);
    arc.radius = radius;
    const double s = std::sin(sweep / 4);
    arc.height = 2 * radius * s * s;
    arc.form = Form::Arc;
    return arc;
}

CircularArcCore ArcOfDepth(const WKSPoint& from, const WKSPoint& to, double depth, bool isCounterClockwise) {
    const double halfChord = Distance(from, to) / 2;
    if (!(std::abs(depth) + halfChord <= kLargestRadius)) return StraightArc(from, to);
    CircularArcCore arc;
    arc.from = from;
    arc.to = to;
    arc.axis = BulgeOf(to - from, isCounterClockwise);
    arc.center = Midpoint(from, to) - depth * arc.axis;
    PutCircle(arc, halfChord, depth, isCounterClockwise);
    return arc;
}

// `sine` and `cosine` may be of any common length: those of half the sweep.
static CircularArcCore OverChord(const WKSPoint& from, const WKSPoint& to, double sine, double cosine) {
    return ArcOfDepth(from, to, Distance(from, to) / 2 * cosine / std::abs(sine), sine > 0);
}

CircularArcCore ArcOverChord(const WKSPoint& from, const WKSPoint& to, double sweep) {
    const bool isHalf = std::abs(std::abs(sweep) - pi) <= 1e-15;  // no number has a cosine of 0
    return OverChord(from, to, std::sin(sweep / 2), isHalf ? 0 : std::cos(sweep / 2));
}

// On its way past any point between the ends, the direction seen from the one and towards the other turns by half the
// sweep.
CircularArcCore ArcThrough(const WKSPoint& from, const WKSPoint& middle, const WKSPoint& to,
                           const Tolerances& tolerances) {
    const double tolerance = tolerances.XYInForceOr((Distance(from, middle) + Distance(middle, to)) / 2147483645);
    const double chord = Distance(from, to);
    const double sine = Cross(middle - from, to - from), cosine = Dot(middle - from, to - middle);
    if (tolerance * chord >= std::abs(sine)) return StraightArc(from, to);
    const bool isHalf =
        std::abs(cosine) <= std::min(kRounding * MagnitudeOf(middle, from, chord) * chord, 1e-6 * std::abs(sine));
    return OverChord(from, to, sine, isHalf ? 0 : cosine);
}

CircularArcCore ArcKeeping(const WKSPoint& from, const WKSPoint& interior, const WKSPoint& to,
                           const Tolerances& tolerances) {
    CircularArcCore arc = ArcThrough(from, interior, to, tolerances);
    if (arc.form == Form::Arc) arc.interior = interior;
    return arc;
}

bool EndsMissCircle(const CircularArcCore& arc) {
    return arc.form == Form::Arc && !arc.IsMinor() && std::abs(arc.DistanceFromCircle(arc.from)) > 1e-9 * arc.radius;
}

CircularArcCore ArcOfImages(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& interior,
                            const WKSPoint& to, const WKSPoint& center, const Tolerances& tolerances) {
    const CircularArcCore through = ArcKeeping(from, interior, to, tolerances);
    const double radius = Distance(center, interior);
    const bool isStillCenter = std::abs(Distance(center, from) - radius) <= 1e-3 * radius;
    if (!EndsMissCircle(arc) || !isStillCenter) return through;
    CircularArcCore about = ArcKeepingCenter(center, from, to, through.IsCounterClockwise(), false, kNoLimit);
    about.interior = interior;
    return about;
}

CircularArcCore ArcLeavingAlong(const WKSPoint& direction, const WKSPoint& from, const WKSPoint& to, double tolerance) {
    const double aside = Cross(direction, to - from);
    if (!(std::abs(aside) > tolerance)) return StraightArc(from, to);
    return OverChord(from, to, aside, Dot(direction, to - from));
}

// Changes

CircularArcCore CircularArcCore::Stretch(const SegmentPosition& start, const SegmentPosition& end) const {
    if (form == Form::Line) return StraightArc(start.point, end.point);
    const double part = (end.parameter - start.parameter) * sweep;
    if (form == Form::Point || part == 0) {
        CircularArcCore arc = PointArc(start.point, FromAngle() + start.parameter * sweep, part);
        arc.to = end.point;
        return arc;
    }
    // Where both points have been moved a little, a short piece may seem to run the wrong way round.
    const double extent = std::abs(part);
    return Around(center, start.point, end.point, part > 0,
                  extent < pi / 2       ? Extent::Minor
                  : extent > 3 * pi / 2 ? Extent::Major
                                        : Extent::AsCenterLies,
                  true);
}

void CircularArcCore::InheritInterior(const CircularArcCore& older) {
    if (form != Form::Arc || !HasValue(older.interior.x)) return;
    const NearestPosition nearest = Nearest(older.interior, ExtendNowhere, {});
    if (nearest.parameter > 0 && nearest.parameter < 1) interior = nearest.point;
}

void CircularArcCore::Move(double dx, double dy) {
    for (WKSPoint* p : {&from, &to, &center, &interior}) *p = *p + WKSPoint{dx, dy};
}

void CircularArcCore::Map(const Affine2& mapping) {
    if (IsEmpty()) return;
    const CircularArcCore old = *this;
    for (WKSPoint* p : {&from, &to, &center, &interior}) *p = mapping.Map(*p);
    if (form != Form::Arc) return;

    const double sign = mapping.IsReversing() ? -1 : 1, scale = std::hypot(mapping.m00, mapping.m01);
    const double skew = std::hypot(mapping.m10 + sign * mapping.m01, mapping.m11 - sign * mapping.m00);
    if (scale > 0 && skew <= 1e-14 * scale) {
        axis = Unit(WKSPoint{axis.x * mapping.m00 + axis.y * mapping.m10, axis.x * mapping.m01 + axis.y * mapping.m11});
        radius *= scale;
        height *= scale;
        sweep *= sign;
    } else if (from != to) {
        *this = ArcOfImages(old, from, mapping.Map(old.InteriorPoint()), to, center);
    } else if (old.from == old.to && center != from) {
        *this = ArcAbout(center, from, from, IsCounterClockwise() == (sign > 0), IsMinor());
    } else {
        *this = PointArc(from, old.FromAngle(), sweep);
    }
}

// Stored records

namespace {
// What else stands in a record tells which of its maker's notes were up to date.
constexpr uint32_t kEmpty = 1, kCounterClockwise = 8, kMinor = 0x10, kLine = 0x20, kPoint = 0x40, kInteriorPoint = 0x80;
}  // namespace

void CircularArcCore::WriteRecord(uint8_t* record, bool withInteriorPoint) const {
    WKSPoint position{0, 0};
    uint32_t bits = (IsCounterClockwise() ? kCounterClockwise : 0) | (IsMinor() ? kMinor : 0);
    if (IsEmpty()) {
        bits = kEmpty;
    } else if (form == Form::Line) {
        bits |= kLine;
    } else if (form == Form::Point) {
        position = {FromAngle(), sweep};
        bits |= kPoint;
    } else if (withInteriorPoint && sweep != 0) {
        position = InteriorPoint();
        bits |= kInteriorPoint;
    } else {
        position = center;
    }
    std::memcpy(record, &kRecordKind, sizeof kRecordKind);
    std::memcpy(record + 4, &position, sizeof position);
    std::memcpy(record + 20, &bits, sizeof bits);
}

CircularArcCore CircularArcCore::FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                            const Tolerances& tolerances) {
    WKSPoint position;
    uint32_t bits;
    std::memcpy(&position, record + 4, sizeof position);
    std::memcpy(&bits, record + 20, sizeof bits);
    if (bits & kEmpty || (bits & kLine && bits & kPoint) || !std::isfinite(from.x + from.y + to.x + to.y)) return {};
    if (bits & kLine) return StraightArc(from, to);
    if (!std::isfinite(position.x) || !std::isfinite(position.y)) return {};

    const bool isCounterClockwise = bits & kCounterClockwise, isMinor = bits & kMinor;
    if (bits & kPoint) {
        CircularArcCore arc = PointArc(from, position.x, Clamp(position.y, -2 * pi, 2 * pi));
        if (position.y == 0) arc.sweep = isCounterClockwise ? 0.0 : -0.0;
        arc.to = to;
        return arc;
    }
    if (!(bits & kInteriorPoint)) { return ArcAsWritten(position, from, to, isCounterClockwise, isMinor, tolerances); }
    return from == to ? ArcAbout(Midpoint(from, position), from, to, isCounterClockwise, isMinor)
                      : ArcKeeping(from, position, to);
}

}  // namespace ZEPH
