// What circular arcs meet: lines, one another, and rectangles.
//
// Carriers, that is endless lines and whole circles, meet in two points at most. What lies on both curves counts. Ends
// count too when they come within the tolerance of the other curve, even if the carriers pass one another there.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "geometry/CircularArcCore.h"

namespace ZEPH {

namespace {

constexpr uint32_t kTangents = Extension::BothTangents, kCurves = Extension::BothCurves;

// On what two carriers have in common lies a line; on it, places are distances from `origin`.
struct CommonLine {
    WKSPoint origin, direction;        // of unit length
    double bend;                       // how far apart carriers come along the line: s * s / (2 * bend) after s
};

struct CommonPoints {
    int count = 0;
    WKSPoint points[2];
    bool touch = false;
};

// Where the circle of the arc meets the line. When the origin is known to lie on both, rounding cannot move it: without
// that, an arc that runs on along its tangent would seem to cross it a little further.
CommonPoints MeetCircle(const CircularArcCore& arc, const CommonLine& line, bool originIsCommon, double tolerance) {
    const WKSPoint fromCenter = arc.FromCenter(line.origin);
    const double toMiddle =
        -Dot(fromCenter, {Dot(line.direction, LeftNormal(arc.axis)), Dot(line.direction, arc.axis)});
    const double power = originIsCommon ? 0 : arc.PowerOf(line.origin);
    const double squared = toMiddle * toMiddle - power;            // of half the way between both points
    const auto at = [&](double place) { return line.origin + place * line.direction; };
    const double apart = 2 * std::sqrt(std::max(squared, 0.0));
    if (-squared > 2 * tolerance * line.bend) return {};
    if (tolerance >= apart) return {1, {originIsCommon ? line.origin : at(toMiddle)}, true};
    // The one that is farther from the origin first, as its sum cannot cancel out.
    const double far = toMiddle + std::copysign(apart / 2, toMiddle), near = power / far;
    return {2, {at(std::min(near, far)), at(std::max(near, far))}, false};
}

// Lines and arcs, seen alike

double DistanceFromCarrier(const LineCore& line, const WKSPoint& p) {
    return std::abs(Cross(Unit(line.to - line.from), p - line.from));
}
double DistanceFromCarrier(const CircularArcCore& arc, const WKSPoint& p) {
    return std::abs(arc.DistanceFromCircle(p));
}

// NaN where the curve does not reach.
double ParameterOf(const LineCore& line, const WKSPoint& p, uint32_t extension, double) {
    const double ratio = ProjectOnLine(p, line.from, line.to).ratio;
    return (ratio >= 0 || Extension::AtStart(extension)) && (ratio <= 1 || Extension::AtEnd(extension)) ? ratio
                                                                                                        : kNoValue;
}
double ParameterOf(const CircularArcCore& arc, const WKSPoint& p, uint32_t extension, double tolerance) {
    // Of its circle, an arc is what lies beyond the chord.
    if (extension == Extension::None && Dot(p - arc.from, arc.axis) < -tolerance) return kNoValue;
    return arc.ParameterTowards(p, extension);
}

// Of the two, the one that tells places on the common line most exactly.
const CircularArcCore& MoreCurved(const LineCore&, const CircularArcCore& arc) { return arc; }
const CircularArcCore& MoreCurved(const CircularArcCore& a, const CircularArcCore& b) {
    return a.radius < b.radius ? a : b;
}

double MagnitudeOf(const WKSPoint& p) { return std::abs(p.x) + std::abs(p.y); }

template <class A, class B>
class Meeting {
public:
    Meeting(const A& a, uint32_t extensionA, const B& b, uint32_t extensionB, const Tolerances& tolerances)
        : a_(a), b_(b), extensionA_(extensionA), extensionB_(extensionB), within_(tolerances) {
        rounding_ = 1e-15 * (MagnitudeOf(a.from) + MagnitudeOf(b.from) + a.Size() + b.Size());
        if (!within_.xyInForce) {
            within_.xy = 1e-10 * (a.Size() + b.Size()) + rounding_;
            within_.xyInForce = true;
        }
    }

    const Tolerances& Within() const { return within_; }

    SegmentIntersections Find() {
        if (AreApart(a_, b_)) return {};
        for (const double endA : {0.0, 1.0}) {
            for (const double endB : {0.0, 1.0}) MeetEnds(endA, endB);
        }
        for (const double end : {0.0, 1.0}) {
            if (const auto place = PlaceOf(a_, end, b_, extensionB_))
                AddContact({place->point, end, place->parameter, false}, place->distance);
            if (const auto place = PlaceOf(b_, end, a_, extensionA_))
                AddContact({place->point, place->parameter, end, false}, place->distance);
        }
        found_.sameCarrier = LieOnOneCircle(a_, b_);
        if (found_.Count() > 0 && RunTogether()) {
            found_.overlap = found_.sameCarrier = true;
            for (SegmentIntersection& meeting : found_.Found()) meeting.touches = true;
        } else if (!found_.sameCarrier && commonContacts_ < 2) {
            AddCrossings();
        }
        return found_;
    }

private:
    static const WKSPoint& EndOf(const auto& curve, double end) { return end == 0 ? curve.from : curve.to; }

    void MeetEnds(double endA, double endB) {
        const WKSPoint &p = EndOf(a_, endA), &q = EndOf(b_, endB);
        const double distance = Distance(p, q);
        if (within_.xy >= distance) AddContact({p == q ? p : Midpoint(p, q), endA, endB, false}, distance);
    }

    // Where the end of a curve lies on the other curve.
    template <class Other>
    std::optional<NearestPlace> PlaceOf(const auto& curve, double end, const Other& other, uint32_t extension) const {
        const WKSPoint& p = EndOf(curve, end);
        if (!(within_.xy >= DistanceFromCarrier(other, p))) return std::nullopt;
        const NearestPlace nearest = other.Nearest(p, extension, within_);
        return within_.xy >= nearest.distance ? std::optional(nearest) : std::nullopt;
    }

    void AddContact(const SegmentIntersection& contact, double distance) {
        for (const SegmentIntersection& known : found_.Found()) {
            if (within_.xy >= Distance(known.point, contact.point)) return;
        }
        found_.Add(contact);
        if (rounding_ >= distance && commonContacts_++ == 0) common_ = contact.point;
    }

    // Whether they stay within the tolerance of one another from one contact to the next.
    bool RunTogether() const {
        double places[SegmentIntersections::kMost + 1];
        int count = 0;
        for (const SegmentIntersection& contact : found_.Found()) {
            places[count++] = contact.parameterA;
            if (contact.parameterA == 0 && a_.IsClosed(within_)) places[count++] = 1;
        }
        std::sort(places, places + count);
        for (int i = 1; i < count; ++i) {
            const double start = places[i - 1], length = places[i] - start;
            const auto isNear = [&](double part) {
                const WKSPoint p = a_.PointAt(start + part * length);
                return within_.xy >= DistanceFromCarrier(b_, p) &&
                       within_.xy >= b_.Nearest(p, Extension::None, within_).distance;
            };
            if (length * a_.Length() > within_.xy && isNear(0.5) && isNear(0.25) && isNear(0.75)) return true;
        }
        return false;
    }

    bool AreApart(const LineCore&, const CircularArcCore&) const { return false; }
    bool AreApart(const CircularArcCore& a, const CircularArcCore& b) const {
        const double between = Distance(a.center, b.center), slack = 2 * within_.xy + 1e-14 * (a.radius + b.radius);
        return between > a.radius + b.radius + slack || between < std::abs(a.radius - b.radius) - slack;
    }

    bool LieOnOneCircle(const LineCore&, const CircularArcCore&) const { return false; }
    bool LieOnOneCircle(const CircularArcCore& a, const CircularArcCore& b) const {
        return within_.xy >= Distance(a.center, b.center) && within_.xy >= std::abs(a.radius - b.radius);
    }

    void AddCrossings() {
        const std::optional<CommonLine> line = LineInCommon(a_, b_);
        if (!line) return;
        const CommonPoints common = MeetCircle(MoreCurved(a_, b_), *line, commonContacts_ > 0, within_.xy);
        for (int i = 0; i < common.count; ++i) {
            const WKSPoint& p = common.points[i];
            const auto known = std::ranges::find_if(found_.Found(), [&](const SegmentIntersection& contact) {
                return 2 * within_.xy >= Distance(contact.point, p);
            });
            if (known != found_.Found().end()) {
                known->touches |= common.touch;
                continue;
            }
            const double parameterA = ParameterOf(a_, p, extensionA_, within_.xy);
            const double parameterB = ParameterOf(b_, p, extensionB_, within_.xy);
            if (HasValue(parameterA) && HasValue(parameterB)) found_.Add({p, parameterA, parameterB, common.touch});
        }
    }

    // The line itself, seen from its place that is nearest to the arc.
    std::optional<CommonLine> LineInCommon(const LineCore& line, const CircularArcCore& arc) {
        if (line.from == line.to) return std::nullopt;
        const WKSPoint near = ProjectOnLine(Midpoint(arc.from, arc.to), line.from, line.to).point;
        return CommonLine{commonContacts_ > 0 ? common_ : near, Unit(line.to - line.from), arc.radius};
    }

    // Through the points of equal power over both circles.
    std::optional<CommonLine> LineInCommon(const CircularArcCore& a, const CircularArcCore& b) {
        const WKSPoint between = Midpoint(b.from, b.to) - Midpoint(a.from, a.to) + (a.radius - a.height) * a.axis -
                                 (b.radius - b.height) * b.axis;
        const double distance = Length(between);
        if (within_.xy >= distance) return std::nullopt;
        const WKSPoint along{between.x / distance, between.y / distance};
        const WKSPoint& near = MoreCurved(a, b).from;
        const double step = (b.PowerOf(near) - a.PowerOf(near)) / (2 * distance);
        return CommonLine{commonContacts_ > 0 ? common_ : near + step * along, LeftNormal(along),
                          a.radius / distance * b.radius};
    }

    const A& a_;
    const B& b_;
    uint32_t extensionA_, extensionB_;
    Tolerances within_;
    double rounding_;                  // of coordinates: what is nearer is one point

    SegmentIntersections found_;
    int commonContacts_ = 0;           // that lie on both but for rounding
    WKSPoint common_{};                // the first of them
};

// The tangents that an arc runs on along, as lines of its own length.
template <class Visit>
void ForEachTangent(const CircularArcCore& arc, uint32_t extension, Visit&& visit) {
    const double length = arc.Length() > 0 ? arc.Length() : 1;
    if (extension & Extension::TangentAtStart) visit(LineCore{arc.from, arc.from - length * arc.DirectionAt(0)}, 0, -1);
    if (extension & Extension::TangentAtEnd) visit(LineCore{arc.to, arc.to + length * arc.DirectionAt(1)}, 1, 1);
}

// Where both may run on from an end, the tangent does.
uint32_t CurvesAlone(uint32_t extension) { return extension & kCurves & ~((extension & kTangents) << 1); }

void AddOnTangents(SegmentIntersections& found, const CircularArcCore& arc, uint32_t extension, const auto& other,
                   uint32_t otherExtension, const Tolerances& within, bool exchanged) {
    ForEachTangent(arc, extension, [&](const LineCore& tangent, double end, double sign) {
        const SegmentIntersections met = Intersect(tangent, Extension::CurveAtEnd, other, otherExtension, within);
        found.overlap |= met.overlap;
        for (const SegmentIntersection& meeting : met.Found()) {
            if (within.xy >= Distance(meeting.point, tangent.from)) continue;       // the arc itself has met it there
            const double parameter = end + sign * meeting.parameterA * (tangent.Length() / arc.Length());
            found.Add({meeting.point, exchanged ? meeting.parameterB : parameter,
                       exchanged ? parameter : meeting.parameterB, meeting.touches});
        }
    });
}

}  // namespace

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const CircularArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    if (b.form == CircularArcCore::Form::Line)
        return Intersect(a, extensionA, LineCore{b.from, b.to}, extensionB, tolerances);
    Meeting meeting(a, extensionA, b, CurvesAlone(extensionB), tolerances);
    SegmentIntersections found = meeting.Find();
    AddOnTangents(found, b, extensionB, a, extensionA, meeting.Within(), true);
    return found;
}

SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const CircularArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    if (a.form == CircularArcCore::Form::Line)
        return Intersect(LineCore{a.from, a.to}, extensionA, b, extensionB, tolerances);
    if (b.form == CircularArcCore::Form::Line)
        return Intersect(LineCore{b.from, b.to}, extensionB, a, extensionA, tolerances).Exchanged();
    Meeting meeting(a, CurvesAlone(extensionA), b, CurvesAlone(extensionB), tolerances);
    SegmentIntersections found = meeting.Find();
    AddOnTangents(found, a, extensionA, b, extensionB, meeting.Within(), false);
    AddOnTangents(found, b, extensionB, a, CurvesAlone(extensionA), meeting.Within(), true);
    return found;
}

// Distances

// Nearest places lie at an end of one of them, or in line with the centre of an arc.
static SegmentDistance DistanceOf(const auto& a, const auto& b, std::initializer_list<WKSPoint> waysFromCenterOfB,
                                  const SegmentIntersections& common, const Tolerances& tolerances) {
    if (common.Count() > 0) return {0, common.Found()[0].point, common.Found()[0].point};
    SegmentDistance best{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    const auto tryOnB = [&](const WKSPoint& p) {
        const NearestPlace onA = a.Nearest(p, Extension::None, tolerances);
        if (onA.distance < best.distance) best = {onA.distance, onA.point, p};
    };
    tryOnB(b.from);
    tryOnB(b.to);
    for (const WKSPoint& p : {a.from, a.to}) {
        const NearestPlace onB = b.Nearest(p, Extension::None, tolerances);
        if (onB.distance < best.distance) best = {onB.distance, p, onB.point};
    }
    for (const WKSPoint& way : waysFromCenterOfB) {
        const double parameter = b.ParameterFacing(way);
        if (parameter > 0 && parameter < 1) tryOnB(b.PointAt(parameter));
    }
    return best;
}

SegmentDistance DistanceBetween(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    const WKSPoint across = LeftNormal(a.to - a.from);
    return DistanceOf(a, b, {across, -1 * across}, Intersect(a, Extension::None, b, Extension::None, tolerances),
                      tolerances);
}

SegmentDistance DistanceBetween(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    const WKSPoint between = a.center - b.center;
    return DistanceOf(a, b, {between, -1 * between}, Intersect(a, Extension::None, b, Extension::None, tolerances),
                      tolerances);
}

// Order

static int OrderOf(const auto& a, const auto& b, const Tolerances& tolerances) {
    // The one that ends first is seen from the other, at its end and on its way: they may meet again.
    if (b.to.x < a.to.x) return -OrderOf(b, a, tolerances);
    for (const double parameter : {1.0, 0.5}) {
        const NearestPlace nearest = b.Nearest(a.PointAt(parameter), Extension::None, tolerances);
        if (!(tolerances.XYInForceOr(1e-10 * a.Size()) >= nearest.distance)) return nearest.right ? -1 : 1;
    }
    return 0;
}

int OrderFromCommonStart(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    return OrderOf(a, b, tolerances);
}
int OrderFromCommonStart(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    return OrderOf(a, b, tolerances);
}

// Rectangles

BorderCrossings CircularArcCore::CrossBorder(const WKSEnvelope& rectangle, bool keepsBorder,
                                             const Tolerances& tolerances) const {
    if (form == Form::Line) return LineCore{from, to}.CrossBorder(rectangle, keepsBorder, tolerances);
    const double tolerance = HasValue(tolerances.xy) ? tolerances.xy : 0;
    const WKSEnvelope inner = Expanded(rectangle, -tolerance), outer = Expanded(rectangle, tolerance),
                      extent = Envelope();
    BorderCrossings crossings;
    crossings.sidesExceeded = SidesExceeded(extent, keepsBorder ? rectangle : inner);
    if (form != Form::Arc || Disjoint(extent, inner) || Contains(inner, extent)) return crossings;

    // Between two places on the border, the arc stays on one side of it.
    double places[10] = {0, 1};
    int count = 2;
    for (int side = 0; side < 4; ++side) {
        const WKSPoint corner = Corner(rectangle, side), next = Corner(rectangle, (side + 1) % 4);
        const CommonLine border{corner, Unit(next - corner), radius};
        const CommonPoints common = MeetCircle(*this, border, false, 0);
        for (int i = 0; i < common.count; ++i) {
            const double parameter = ParameterTowards(common.points[i], Extension::None);
            if (parameter > 0 && parameter < 1 && Contains(outer, common.points[i])) places[count++] = parameter;
        }
    }
    std::sort(places, places + count);

    struct Crossing {
        double ratio, boundaryDistance;
    };
    std::array<Crossing, 10> found;
    int crossed = 0;
    bool isInside = Contains(inner, from);
    const auto pass = [&](double place, bool nowInside) {
        if (nowInside != isInside) found[crossed++] = {place, BoundaryDistance(rectangle, PointAt(place))};
        isInside = nowInside;
    };
    for (int i = 1; i < count; ++i) {
        // What strays by no more than the tolerance stays where it was.
        const WKSPoint between = PointAt((places[i - 1] + places[i]) / 2);
        pass(places[i - 1], Contains(inner, between) || (isInside && Contains(outer, between)));
    }
    pass(1, Contains(inner, to));
    std::sort(found.begin(), found.begin() + crossed,
              [](const Crossing& a, const Crossing& b) { return a.boundaryDistance < b.boundaryDistance; });
    for (int i = 0; i < crossed; ++i) crossings.Add(found[i].ratio, found[i].boundaryDistance);
    return crossings;
}

}  // namespace ZEPH
