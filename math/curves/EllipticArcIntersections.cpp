// What elliptic arcs meet.

#include <tuple>

#include "math/curves/CurvePositions.h"
#include "math/curves/EllipticArcCore.h"
#include "math/base/Numbers.h"

namespace ZEPH {

// An arc can pass one x several times, so all positions there are visited and the smallest y wins.
// Where the arc has no position at that x, the result stays infinity.
double EllipticArcCore::YAtX(const WKSPoint& p, const Tolerances& tolerances) const {
    double lowest = std::numeric_limits<double>::infinity();
    ForEachPositionAt(*this, Axis::X, p.x, tolerances.XYInForceOr(0),
                      [&](const SegmentPosition& position) { lowest = std::min(lowest, position.point.y); });
    return lowest;
}

TangentPoints EllipticArcCore::TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const {
    TangentPoints tangents;
    if (IsEmpty() || IsLine() || IsPoint() || sweep == 0) return tangents;
    // A position without a value is dropped here, so callers may pass one on unchecked.
    const auto add = [&](double parameter) {
        if (HasValue(parameter)) tangents.positions[tangents.count++] = {parameter, PointAt(parameter)};
    };
    const NearestPosition nearest = Nearest(p, ExtendBothCurves, tolerances);
    const double tolerance = tolerances.XYInForceOr(Size() * 1e-15);
    // From a point on the ellipse there is only the tangent at the point itself. It counts only if
    // it lies on the arc, not on what extends it.
    if (tolerance >= nearest.distance) {
        add(nearest.parameter >= 0 && nearest.parameter <= 1 ? nearest.parameter : kNoValue);
        return tangents;
    }
    const double power = PowerOf(p);
    if (!(power > 0)) return tangents;
    // An affine map keeps tangents, so the contact points are found on the unit circle. There the
    // cosine of the angle between the point and a contact is 1 over the point's distance from the
    // center, and its tangent is the root of the power. A point at distance 2 has power 3 and
    // contacts 60 degrees to either side.
    const WKSPoint v = OnCircle(p);
    // The sign of the sweep puts the contact that lies ahead in the arc's own direction first.
    const double towards = std::atan2(v.y, v.x), aside = std::copysign(std::atan(std::sqrt(power)), sweep);
    for (const double angle : {towards + aside, towards - aside}) {
        // A point just beyond an end is that end.
        const double parameter = Reach(angle), within = Clamp(parameter, 0, 1);
        if (tolerance >= Distance(PointAt(parameter), PointAt(within))) add(within);
    }
    return tangents;
}

BoundaryCrossings EllipticArcCore::CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                                 const Tolerances& tolerances) const {
    // A flat arc may run past its ends and turn back. Only without such turns is it the same as
    // the line between its ends.
    if (IsLine() && Turns(Axis::X).count + Turns(Axis::Y).count == 0) {
        return LineCore{from, to}.CrossBoundary(rectangle, keepsBoundary, tolerances);
    }
    return CrossBoundaryOf(*this, rectangle, keepsBoundary, CrossingOrder::AlongTheCurve, tolerances);
}

// Intersections

namespace {

// Where an arc meets an endless line, as far as the extension lets it run on.
struct LineCrossings {
    int count = 0;
    double parameters[2];
    bool touch = false;  // without crossing, or so that the arc is back within the tolerance

    void Add(double parameter) {
        if (HasValue(parameter)) parameters[count++] = parameter;
    }
};

// `normal` has unit length.
LineCrossings MeetLine(const EllipticArcCore& arc, uint32_t extension, const WKSPoint& onLine, const WKSPoint& normal,
                       double tolerance) {
    // At angle t from the middle of the arc, the signed distance from the line is center + out *
    // cos(t) + on * sin(t). Its extremes are center plus and minus hypot(out, on).
    LineCrossings positions;
    // How far the middle of the arc lies from the line, and how that changes with the angle from there. Over the
    // tangent of half the angle, it is a parabola.
    const double out = Dot(normal, arc.outwards), on = Dot(normal, arc.onwards);
    const double start = Dot(normal, Midpoint(arc.from, arc.to) - onLine) + arc.height * out, center = start - out;
    // `square` equals out² + on² - center², written as a product. `depth` is hypot(out, on) -
    // |center|, how far the ellipse reaches past the line, negative if it falls short. The
    // quotient avoids subtracting two nearly equal lengths. With out = 1, on = 0 and center = 0.5,
    // square is 0.75 and depth 0.5.
    const double square = on * on - start * (start - 2 * out),
                 depth = square / (std::abs(center) + std::hypot(out, on));
    if (tolerance >= std::abs(depth)) {
        // The angle at which the ellipse comes nearest to the line or reaches farthest past it:
        // the lowest distance if the center is on the positive side, else the highest.
        const double towards = center > 0 ? std::atan2(-on, -out) : std::atan2(on, out);
        positions.Add(arc.Reach(towards, extension));
        positions.touch = positions.count > 0;
        if (positions.touch || !(square >= 0)) return positions;
        // It ends before it touches, but may have crossed the line by then.
        const double aside = std::acos(std::min(std::abs(center) / std::hypot(out, on), 1.0));
        for (const double angle : {towards - aside, towards + aside}) positions.Add(arc.Reach(angle, extension));
        return positions;
    }
    if (!(square >= 0)) return positions;
    // With u = tan(t / 2), the crossings solve (start - 2 * out) * u² + 2 * on * u + start = 0.
    // Giving the root the sign of `on` makes the two add up instead of cancelling; the second
    // solution then follows from the product of both. For out = 1, on = 0 and center = 0.5, the
    // angles are 120 and -120 degrees.
    const double sum = -(on + std::copysign(std::sqrt(square), on));
    positions.Add(arc.Reach(2 * std::atan2(sum, start - 2 * out), extension));
    positions.Add(arc.Reach(2 * std::atan2(start, sum), extension));
    return positions;
}

// Keeps references to the line and the arc, so both must outlive it. `Find` adds to the result it
// returns and is meant to run once per object.
class LineEllipseIntersection {
public:
    LineEllipseIntersection(const LineCore& line, uint32_t lineExtension, const EllipticArcCore& arc,
                            uint32_t arcExtension, const Tolerances& tolerances)
        : line_(line), lineExtension_(lineExtension), arc_(arc), arcExtension_(arcExtension), within_(tolerances) {}

    SegmentIntersections Find() {
        // Ends come before computed crossings, so that a crossing close to an end merges into it
        // and the result keeps the end's exact point and parameter.
        for (const double end : {0.0, 1.0}) {
            const WKSPoint& p = end == 0 ? arc_.from : arc_.to;
            const NearestPosition nearest = line_.Nearest(p, lineExtension_, {});
            if (within_.xy >= nearest.distance) AddContact({p, RatioOnLine(p, nearest.parameter), end, false});
        }
        for (const double end : {0.0, 1.0}) {
            // Where the line runs on, its end means nothing.
            if (end == 0 ? ExtendsAtStart(lineExtension_) : ExtendsAtEnd(lineExtension_)) continue;
            const WKSPoint& p = end == 0 ? line_.from : line_.to;
            // The ellipse is nowhere narrower than its minor axis, which tells most points without a search.
            const double power = std::abs(arc_.PowerOf(p)), apart = power / (1 + std::sqrt(1 + power));
            if (apart * arc_.ellipse.SemiMinor() > within_.xy) continue;
            const NearestPosition nearest = arc_.Nearest(p, arcExtension_, {});
            if (within_.xy >= nearest.distance) AddContact({nearest.point, end, nearest.parameter, false});
        }
        // A line without length has no direction to take a normal from, so only the contacts at
        // ends count.
        if (line_.from == line_.to) return found_;
        if (RunTogether()) {
            // Along a shared stretch, single crossings would mean nothing, so none are sought and
            // the contacts bound it.
            found_.overlap = found_.sameCarrier = true;
            for (SegmentIntersection& intersection : found_.Found()) intersection.touches = true;
            return found_;
        }
        const WKSPoint normal = LeftNormal(Unit(line_.to - line_.from));
        const LineCrossings positions = MeetLine(arc_, arcExtension_, line_.from, normal, within_.xy);
        for (int i = 0; i < positions.count; ++i) AddCrossing(positions.parameters[i], positions.touch);
        return found_;
    }

private:
    double RatioOnLine(const WKSPoint& p, double ratio) const {
        // Within the tolerance of an end, the ratio becomes exactly 0 or 1. If both ends are that
        // near, the start wins.
        return within_.xy >= Distance(p, line_.from) ? 0 : within_.xy >= Distance(p, line_.to) ? 1 : ratio;
    }

    void AddContact(const SegmentIntersection& contact) {
        for (const SegmentIntersection& known : found_.Found()) {
            // The first contact at a place stays, which favors the ends of the arc over those of
            // the line.
            if (within_.xy >= Distance(known.point, contact.point)) return;
        }
        found_.Add(contact);
    }

    void AddCrossing(double parameter, bool touches) {
        const WKSPoint p = arc_.PointAt(parameter);
        const double ratio = ProjectOnLine(p, line_.from, line_.to).ratio;
        // A ratio that has to be held back lies beyond an end where the line does not run on.
        if (HeldBack(ratio, lineExtension_) != ratio) return;
        for (SegmentIntersection& known : found_.Found()) {
            // No second intersection arises near a known one; it only passes on whether it
            // touches.
            if (!(2 * within_.xy >= Distance(known.point, p))) continue;
            known.touches |= touches;
            return;
        }
        found_.Add({p, ratio, parameter, touches});
    }

    // An arc bends to one side. If it is near the line at two points and farthest between them, it is near all along.
    bool RunTogether() const {
        const auto contacts = found_.Found();
        for (size_t i = 1; i < contacts.size(); ++i) {
            const auto [start, end] = std::minmax(contacts[0].parameterB, contacts[i].parameterB);
            const EllipticArcCore between = arc_.Stretch({start, arc_.PointAt(start)}, {end, arc_.PointAt(end)});
            const double farthest = between.FarthestFromLine(line_.from, line_.to, 0, 1).distance;
            // The stretch must be longer than the tolerance, or two contacts close together would
            // pass for an overlap.
            if (between.Size() > within_.xy && within_.xy >= farthest) return true;
        }
        return false;
    }

    const LineCore& line_;
    uint32_t lineExtension_;
    const EllipticArcCore& arc_;
    uint32_t arcExtension_;
    Tolerances within_;
    SegmentIntersections found_;
};

bool AreOneEllipse(const Ellipse& a, const Ellipse& b, double tolerance) {
    // How far a turn moves the outline grows with the difference of the axes. For a circle it is 0
    // whatever the rotation, and half a turn changes nothing either.
    const double turnedAside = std::abs(std::sin(a.rotation - b.rotation)) * (a.semiMajor - a.SemiMinor());
    return tolerance >= Distance(a.center, b.center) && tolerance >= std::abs(a.semiMajor - b.semiMajor) &&
           tolerance >= std::abs(a.SemiMinor() - b.SemiMinor()) && tolerance >= turnedAside;
}

// Arcs of one ellipse cannot cross.
template <class Arc>
SegmentIntersections IntersectArcs(const Arc& a, const Ellipse& ellipseOfA, uint32_t extensionA,
                                   const EllipticArcCore& b, uint32_t extensionB, const Tolerances& tolerances) {
    const Tolerances within = InForceFor(tolerances, a.Size() + b.Size());
    SegmentIntersections found = IntersectCurves(a, extensionA, b, extensionB, within);
    if (AreOneEllipse(ellipseOfA, b.ellipse, within.xy)) {
        found.sameCarrier = true;
        for (SegmentIntersection& intersection : found.Found()) {
            // Beyond its ends, `a` may run on along a tangent, which can really cross `b`, so
            // those intersections keep what was found.
            intersection.touches |=
                intersection.parameterA >= 0 && intersection.parameterA <= 1;  // but their tangents can
        }
    }
    return found;
}

bool ComesBefore(const EllipticArcCore& a, const EllipticArcCore& b) {
    const auto key = [](const EllipticArcCore& arc) {
        const auto& [center, semiMajor, ratio, rotation] = arc.ellipse;
        // Compared in this order, the first difference decides. The key depends on the arcs alone,
        // not on their place in the call.
        return std::tuple(center.x, center.y, arc.from.x, arc.from.y, arc.to.x, arc.to.y, ratio, semiMajor, rotation);
    };
    return key(a) < key(b);
}

}  // namespace

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const EllipticArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    const Tolerances within = InForceFor(tolerances, a.Size() + b.Size());
    // The tangents at the arc's ends are left out of the search on the ellipse and added
    // afterwards, by `AddOnTangents`.
    SegmentIntersections found = LineEllipseIntersection(a, extensionA, b, CurvesAlone(extensionB), within).Find();
    AddOnTangents(found, b, extensionB, a, extensionA, true, within);
    // They were collected by kind, ends first and crossings later, so they still need sorting
    // along `a`.
    std::ranges::sort(found.Found(), {}, &SegmentIntersection::parameterA);
    return found;
}

SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const EllipticArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances) {
    // An arc in the form of a line has no circle to compare with the ellipse.
    if (a.form == CircularArcCore::Form::Line) {
        return Intersect(LineCore{a.from, a.to}, extensionA, b, extensionB, tolerances);
    }
    return IntersectArcs(a, {a.center, a.radius}, extensionA, b, extensionB, tolerances);
}

SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const EllipticArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    return IntersectCurves(a, extensionA, b, extensionB, tolerances);
}

// The points are the same bit for bit, whichever arc is named first.
SegmentIntersections Intersect(const EllipticArcCore& a, uint32_t extensionA, const EllipticArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances) {
    // Rounding depends on which arc is searched first, so the one that comes first by its key
    // always takes that part. Arcs with equal keys stay as given.
    if (!ComesBefore(b, a)) return IntersectArcs(a, a.ellipse, extensionA, b, extensionB, tolerances);
    SegmentIntersections found = IntersectArcs(b, b.ellipse, extensionB, a, extensionA, tolerances).Exchanged();
    // After the exchange, the order is still that along `b`, while callers get it along `a`.
    std::ranges::sort(found.Found(), {}, &SegmentIntersection::parameterA);
    return found;
}

}  // namespace ZEPH
