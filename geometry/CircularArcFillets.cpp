/*
 * Finds arcs that round off the corner between two segments: by radius, by a place to start from,
 * or as the range of radii that fit. A hint point, given or derived from the segments, picks the
 * corner. Each segment then becomes an endless line or whole circle with a side, and the centre of
 * a fillet lies at its radius from both. Intersecting the parallels at that distance gives the
 * centre for a known radius, and solving for the distance gives the radius for a known start. The
 * range comes from trying the fillets at which it can end and keeping those that touch both
 * segments themselves.
 */
#include "geometry/CircularArcFillets.h"

#include <algorithm>
#include <limits>

namespace ZEPH {

namespace {

// The endless line or whole circle of a segment, seen from the side on which the hint lies. Distances to that side are
// positive; the centre of a fillet is as far from both carriers as its radius says.
struct Carrier {
    // Refers to the caller's segment without a copy, so the segment has to outlive the carrier.
    const FilletSegment& segment;
    bool isCircle;
    WKSPoint place;                    // the centre of a circle
    WKSPoint normal{0, 0};             // of a line, to that side
    double radius = 0, side = 0;       // of a circle; 1 outside, -1 inside

    double DistanceTo(const WKSPoint& p) const {
        // Inside a circle the distance grows towards the centre: with side -1, radius 5 and p at 3
        // from the centre, it is -1 * (3 - 5) = 2.
        return isCircle ? side * (Distance(p, place) - radius) : Dot(p - place, normal);
    }
    WKSPoint NormalAt(const WKSPoint& p) const { return isCircle ? side * Unit(p - place) : normal; }
    WKSPoint FootOf(const WKSPoint& p) const { return p - DistanceTo(p) * NormalAt(p); }

    // Moved by the distance to that side.
    FilletSegment Parallel(double distance) const {
        // The second point only gives the direction, one unit along, so the result has to be
        // intersected as an endless line.
        if (!isCircle) return LineCore{place + distance * normal, place + distance * normal + RightNormal(normal)};
        // Centres of fillets of radius 2 lie on a circle of radius 7 outside a circle of radius 5,
        // and on one of radius 3 inside it.
        return FullCircle(place, place + WKSPoint{radius + side * distance, 0}, true);
    }
    // Has to hold before Parallel is called: inside a circle of radius 5, a fillet of radius 5 or
    // more leaves no circle for its centre.
    bool HasRoomFor(double distance) const { return !isCircle || radius + side * distance > 0; }

    // Whether a fillet about the centre touches it, but for rounding.
    double Slack(const WKSPoint& center, double ofRadius) const {
        // The second part covers the rounding of coordinates far from the origin: with x and y
        // both at 1e7 it adds 2e-7.
        return 1e-9 * (ofRadius + radius) + 1e-14 * (std::abs(center.x) + std::abs(center.y));
    }
    bool Touches(const WKSPoint& center, double ofRadius) const {
        return std::abs(DistanceTo(center) - ofRadius) <= Slack(center, ofRadius);
    }
};

// A core of another form than Arc counts as the line between its ends, and its centre and radius
// are not read.
const CircularArcCore* CircleOf(const FilletSegment& segment) {
    const CircularArcCore* arc = std::get_if<CircularArcCore>(&segment);
    return arc && arc->form == CircularArcCore::Form::Arc ? arc : nullptr;
}

// The tests are strict, so a hint exactly on the carrier falls to the second choice of side;
// FilletOfRadius turns such hints away by their zero distance.
Carrier CarrierOf(const FilletSegment& segment, const WKSPoint& hint) {
    if (const CircularArcCore* arc = CircleOf(segment)) {
        return {segment, true, arc->center, {0, 0}, arc->radius, arc->DistanceFromCircle(hint) > 0 ? 1.0 : -1.0};
    }
    return std::visit([&](const auto& core) {
        const WKSPoint left = LeftNormal(Unit(core.to - core.from));
        return Carrier{segment, false, core.from, Dot(hint - core.from, left) > 0 ? left : -1 * left};
    }, segment);
}

SegmentIntersections Meet(const FilletSegment& a, uint32_t extensionA, const FilletSegment& b, uint32_t extensionB,
                          const Tolerances& tolerances) {
    return std::visit([&](const auto& first, const auto& second) {
        // Tests whether Intersect takes the types in this order. If not, the curves change places
        // together with their extensions, and the result is exchanged back to the order of a and
        // b.
        if constexpr (requires { Intersect(first, extensionA, second, extensionB, tolerances); }) {
            return Intersect(first, extensionA, second, extensionB, tolerances);
        } else {
            return Intersect(second, extensionB, first, extensionA, tolerances).Exchanged();
        }
    }, a, b);
}

NearestPlace NearestOn(const FilletSegment& segment, const WKSPoint& p, const Tolerances& tolerances) {
    return std::visit([&](const auto& core) { return core.Nearest(p, Extension::None, tolerances); }, segment);
}

// Empty when the segments do not tell which corner is meant.
WKSPoint HintFor(const FilletSegment& first, const FilletSegment& second, const Tolerances& tolerances) {
    return std::visit([&](const auto& a, const auto& b) {
        if (!CircleOf(first) && !CircleOf(second)) {
            const LineIntersection corner =
                IntersectLines(a.from, a.to, Extension::BothCurves, b.from, b.to, Extension::BothCurves, tolerances);
            const auto isWithin = [](double ratio) { return ratio > 0 && ratio < 1; };
            // The endless lines must meet in one place, strictly within neither segment: a
            // crossing inside a segment would leave several corners to choose from. Ratios of
            // exactly 0 or 1 pass.
            if ((corner.word & IntersectionWord::CountMask) != 1 || isWithin(corner.ratioA) || isWithin(corner.ratioB))
                return kEmptyPoint;
            // Takes the end of each line that is away from the corner. For (0, 0) to (4, 0) and
            // (4, 0) to (4, 6) the ratios are 1 and 0, which gives the middle of (0, 0) and (4,
            // 6), that is (2, 3).
            return Midpoint(corner.ratioA > 0.5 ? a.from : a.to, corner.ratioB > 0.5 ? b.from : b.to);
        }
        // A little way along both from the one end that they share.
        WKSPoint hint = kEmptyPoint;
        int shared = 0;
        const double step = 0.01 * std::min(a.Size(), b.Size());
        for (const double endA : {0.0, 1.0}) {
            for (const double endB : {0.0, 1.0}) {
                const WKSPoint corner = endA == 0 ? a.from : a.to;
                if (corner != (endB == 0 ? b.from : b.to)) continue;
                ++shared;
                // Directions follow the curve, so at end 1 the factor 1 - 2 * 1 = -1 turns them
                // back into the segment.
                const auto into = [&](const auto& core, double end) { return (1 - 2 * end) * core.DirectionAt(end); };
                hint = corner + (step / 2) * (into(a, endA) + into(b, endB));
            }
        }
        // Two shared ends, as of two arcs that enclose a lens, leave two corners and so no answer.
        return shared == 1 ? hint : kEmptyPoint;
    }, first, second);
}

// Two carriers of which one is a circle meet in two corners, to both sides of a line.
bool LieInOneCorner(const Carrier& a, const Carrier& b, const WKSPoint& p, const WKSPoint& hint) {
    if (!a.isCircle && !b.isCircle) return true;
    const WKSPoint &middle = a.isCircle ? a.place : b.place;
    // The two corners mirror one another in the line through both centres, or through the centre
    // and square to the line. Equal signs of the cross products mean the same side; a point on the
    // mirror line counts for both.
    const WKSPoint along = a.isCircle && b.isCircle ? b.place - a.place : a.isCircle ? b.normal : a.normal;
    return Cross(along, p - middle) * Cross(along, hint - middle) >= 0;
}

CircularArcCore Between(const Carrier& a, const Carrier& b, const WKSPoint& center, const WKSPoint& hint) {
    const WKSPoint from = a.FootOf(center), to = b.FootOf(center), toFrom = from - center, toTo = to - center;
    // Its sign tells which way round is the shorter one from the first foot to the second.
    double turn = Cross(toFrom, toTo);
    if (1e-10 * SquaredLength(toFrom) >= std::abs(turn)) {
        // Half a circle, which may lie on either side. Within a circle the hint tells the other one.
        const bool isOutside = (!a.isCircle || a.side > 0) && (!b.isCircle || b.side > 0);
        const WKSPoint q = isOutside ? hint : 2 * center - hint;
        // The arc bulges away from q. About the origin, from (1, 0) to (-1, 0) with q at (0, 5),
        // the product is -10, so the arc runs clockwise through (0, -1).
        turn = Cross(from - q, to - q);
    }
    return ArcAbout(center, from, to, turn > 0, true);
}

// The radius of the fillet that starts at a place on the one carrier: its centre lies on the normal there.
double RadiusFrom(const Carrier& near, const WKSPoint& start, const Carrier& far) {
    const WKSPoint normal = near.NormalAt(start), toStart = start - far.place;
    // Solves for the r at which start + r * normal is r away from the far carrier. For a circle,
    // squaring |toStart + r * normal| = far.radius + far.side * r cancels r * r. With far.radius
    // 5, side -1, toStart (3, 0) and normal (0, 1) this gives 16 / 10 = 1.6, and the centre is 3.4
    // = 5 - 1.6 from the middle.
    const double radius = far.isCircle ? far.side * (SquaredLength(toStart) - far.radius * far.radius) /
                                             (2 * (far.radius - far.side * Dot(normal, toStart)))
                                       : Dot(toStart, far.normal) / (1 - Dot(normal, far.normal));
    const WKSPoint center = start + radius * normal;
    // Squaring also admits answers on the wrong side of the circle, so the centre is checked
    // against both carriers.
    return radius >= 0 && near.Touches(center, radius) && far.Touches(center, radius) ? radius : kNoValue;
}

}  // namespace

std::optional<CircularArcCore> FilletOfRadius(const FilletSegment& first, const FilletSegment& second, double radius,
                                              const WKSPoint& givenHint, const Tolerances& tolerances) {
    const WKSPoint hint = IsEmpty(givenHint) ? HintFor(first, second, tolerances) : givenHint;
    const Carrier a = CarrierOf(first, hint), b = CarrierOf(second, hint);
    if (IsEmpty(hint) || a.DistanceTo(hint) == 0 || b.DistanceTo(hint) == 0) return std::nullopt;
    if (!a.HasRoomFor(radius) || !b.HasRoomFor(radius)) return std::nullopt;
    // With the axes as lines, hint (1, 1) and radius 2, the parallels y = 2 and x = 2 meet in (2,
    // 2), and the fillet runs from (2, 0) to (0, 2).
    const SegmentIntersections centers =
        Meet(a.Parallel(radius), Extension::BothCurves, b.Parallel(radius), Extension::BothCurves, tolerances);
    if (centers.Count() == 0 || centers.sameCarrier) return std::nullopt;
    // With a circle there can be two centres, one for each corner.
    const auto nearest = std::ranges::min_element(centers.Found(), {},
                                                  [&](const auto& meeting) { return Distance(meeting.point, hint); });
    return Between(a, b, nearest->point, hint);
}

std::optional<CircularArcCore> FilletThrough(const FilletSegment& first, const FilletSegment& second,
                                             const WKSPoint& point, const WKSPoint& givenHint,
                                             const Tolerances& tolerances) {
    const WKSPoint hint = IsEmpty(givenHint) ? HintFor(first, second, tolerances) : givenHint;
    if (IsEmpty(hint)) return std::nullopt;
    // Searched without extensions, so the fillet starts on a segment itself, while its other end
    // may lie off the far one. At equal distances it starts on the second.
    const NearestPlace onFirst = NearestOn(first, point, tolerances), onSecond = NearestOn(second, point, tolerances);
    const bool startsOnFirst = onFirst.distance < onSecond.distance;
    const Carrier near = CarrierOf(startsOnFirst ? first : second, hint),
                  far = CarrierOf(startsOnFirst ? second : first, hint);
    const WKSPoint start = startsOnFirst ? onFirst.point : onSecond.point;
    const double radius = RadiusFrom(near, start, far);
    // Written as a negation so that a radius without a value fails too.
    if (!(radius > 0) || !LieInOneCorner(near, far, start, hint)) return std::nullopt;
    return Between(near, far, start + radius * near.NormalAt(start), hint);
}

std::optional<RadiusRange> FilletRadii(const FilletSegment& first, const FilletSegment& second,
                                       const WKSPoint& givenHint, const Tolerances& tolerances) {
    const WKSPoint hint = IsEmpty(givenHint) ? HintFor(first, second, tolerances) : givenHint;
    if (IsEmpty(hint)) return std::nullopt;
    const Carrier a = CarrierOf(first, hint), b = CarrierOf(second, hint);
    RadiusRange range;
    const auto consider = [&](double radius, const WKSPoint& center) {
        // Candidates may be wrong ones: the carriers must be touched on the hint's side, and then
        // the feet must lie on the segments.
        if (!a.Touches(center, radius) || !b.Touches(center, radius)) return;
        for (const Carrier& carrier : {a, b}) {
            const double slack = std::max(tolerances.XYInForceOr(0), carrier.Slack(center, radius));
            if (!(slack >= NearestOn(carrier.segment, carrier.FootOf(center), tolerances).distance)) return;
        }
        // A negative value means that nothing has been found yet; radius 0 is a valid find.
        range.smallest = range.smallest < 0 ? radius : std::min(range.smallest, radius);
        range.largest = std::max(range.largest, radius);
    };

    // As the radius grows, a fillet leaves a segment at its ends.
    const auto startAtEnds = [&](const Carrier& near, const Carrier& far) {
        std::visit([&](const auto& core) {
            for (const WKSPoint& end : {core.from, core.to}) {
                const double radius = RadiusFrom(near, end, far);
                if (HasValue(radius) && LieInOneCorner(near, far, end, hint))
                    consider(radius, end + radius * near.NormalAt(end));
            }
        }, near.segment);
    };
    // Either segment can be the one whose end sets the limit, so both take their turn as the
    // start.
    startAtEnds(a, b);
    startAtEnds(b, a);
    // It shrinks to nothing in a corner.
    const SegmentIntersections corners = Meet(first, Extension::None, second, Extension::None, tolerances);
    for (const SegmentIntersection& corner : corners.Found()) {
        if (LieInOneCorner(a, b, corner.point, hint)) consider(0, corner.point);
    }
    // And where carriers pass one another, the narrowest and the widest place between them count.
    if (a.isCircle || b.isCircle) {
        const WKSPoint along = Unit(a.isCircle && b.isCircle ? b.place - a.place : a.isCircle ? b.normal : a.normal);
        const WKSPoint& middle = a.isCircle ? a.place : b.place;
        const auto crossings = [&](const Carrier& carrier) -> std::array<WKSPoint, 2> {
            // A line is crossed once; giving the place twice does no harm to a minimum and a
            // maximum.
            if (!carrier.isCircle) return {carrier.FootOf(middle), carrier.FootOf(middle)};
            return {carrier.place + carrier.radius * along, carrier.place - carrier.radius * along};
        };
        for (const WKSPoint& p : crossings(a)) {
            for (const WKSPoint& q : crossings(b)) {
                // For a circle of radius 2 about the origin and the line y = 5, with the hint
                // between them, (0, 2) and (0, 5) give radius 1.5 about (0, 3.5). The pair from
                // (0, -2) gives 3.5 about (0, 1.5), which consider drops because that centre lies
                // inside the circle.
                consider(Distance(p, q) / 2, Midpoint(p, q));
            }
        }
    }
    // Only two lines without a fillet give no range at all; with a circle the range comes back as
    // -1 to -1.
    if (range.largest < 0 && !a.isCircle && !b.isCircle) return std::nullopt;
    return range;
}

}  // namespace ZEPH
