#include "geometry/segments/CircularArcFillets.h"

#include <algorithm>
#include <array>

namespace ZEPH {

namespace {

std::array<WKSPoint, 2> EndsOf(const LineOrArc& segment) {
    return std::visit([](const auto& core) { return std::array{core.from, core.to}; }, segment);
}

// The endless line or whole circle of a segment, seen from the side on which the hint lies. Distances to that side are
// positive; the centre of a fillet is as far from both carriers as its radius says.
struct Carrier {
    const LineOrArc& segment;
    bool isCircle;
    WKSPoint position;            // the centre of a circle
    WKSPoint normal{0, 0};        // of a line, to that side
    double radius = 0, side = 0;  // of a circle; 1 outside, -1 inside

    double DistanceTo(const WKSPoint& p) const {
        return isCircle ? side * (Distance(p, position) - radius) : Dot(p - position, normal);
    }
    WKSPoint NormalAt(const WKSPoint& p) const { return isCircle ? side * Unit(p - position) : normal; }
    WKSPoint FootOf(const WKSPoint& p) const { return p - DistanceTo(p) * NormalAt(p); }

    // Moved by the distance to that side.
    LineOrArc Parallel(double distance) const {
        if (isCircle) return ArcOfAngles(position, radius + side * distance, 0, 2 * std::numbers::pi);
        const auto [from, to] = EndsOf(segment);
        return LineCore{from + distance * normal, to + distance * normal};
    }
    // Whether any of the other one lies on that side. One of both is a circle.
    bool Sees(const Carrier& other) const {
        if (!other.isCircle) return side > 0 || std::abs(other.DistanceTo(position)) < radius;
        if (side >= 0) return DistanceTo(other.position) + other.radius > 0;
        return std::abs(Distance(position, other.position) - other.radius) < radius;
    }
    bool HasRoomFor(double distance) const { return !isCircle || radius + side * distance > 0; }

    // Whether a fillet about the centre touches it, but for rounding.
    double Slack(const WKSPoint& center, double ofRadius) const {
        return 1e-9 * (ofRadius + radius) + 1e-14 * (std::abs(center.x) + std::abs(center.y));
    }
    bool Touches(const WKSPoint& center, double ofRadius) const {
        return std::abs(DistanceTo(center) - ofRadius) <= Slack(center, ofRadius);
    }
};

const CircularArcCore* CircleOf(const LineOrArc& segment) {
    const CircularArcCore* arc = std::get_if<CircularArcCore>(&segment);
    return arc && arc->form == CircularArcCore::Form::Arc ? arc : nullptr;
}

Carrier CarrierOf(const LineOrArc& segment, const WKSPoint& hint) {
    if (const CircularArcCore* arc = CircleOf(segment)) {
        return {segment, true, arc->center, {0, 0}, arc->radius, arc->DistanceFromCircle(hint) > 0 ? 1.0 : -1.0};
    }
    const auto [from, to] = EndsOf(segment);
    const WKSPoint left = LeftNormal(Unit(to - from));
    return {segment, false, from, Dot(hint - from, left) > 0 ? left : -1 * left};
}

NearestPosition NearestOn(const LineOrArc& segment, const WKSPoint& p, const Tolerances& tolerances) {
    return std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, tolerances); }, segment);
}

// Between the far ends of lines, unless their corner lies within one of them.
WKSPoint HintBetweenLines(const LineCore& a, const LineCore& b, const Tolerances& tolerances) {
    const LineIntersection corner =
        IntersectLines(a.from, a.to, ExtendBothCurves, b.from, b.to, ExtendBothCurves, tolerances);
    const auto isWithin = [](double ratio) { return ratio > 0 && ratio < 1; };
    if (corner.word != 1 || isWithin(corner.ratioA) || isWithin(corner.ratioB)) return kEmptyPoint;
    return Midpoint(corner.ratioA > 0.5 ? a.from : a.to, corner.ratioB > 0.5 ? b.from : b.to);
}

// Between points a little way along both from the one end that they share. Their tangents would not do: in a cusp they
// are one.
WKSPoint HintAtCommonEnd(const auto& a, const auto& b, const Tolerances& tolerances) {
    const double rounding = 1e-15 * (Length(a.from) + Length(b.from) + a.Size() + b.Size());
    const double step = 0.01 * std::min(a.Size(), b.Size());
    const auto near = [&](const auto& core, double end) { return core.PointAt(std::abs(end - step / core.Length())); };
    WKSPoint hint = kEmptyPoint;
    int shared = 0;
    for (const double endA : {0.0, 1.0}) {
        for (const double endB : {0.0, 1.0}) {
            if (!(std::fmax(rounding, tolerances.xy) >= Distance(a.PointAt(endA), b.PointAt(endB)))) continue;
            ++shared;
            hint = Midpoint(near(a, endA), near(b, endB));
        }
    }
    return shared == 1 ? hint : kEmptyPoint;
}

// The corner that a fillet rounds off: both carriers, seen from the hint.
struct Corner {
    Carrier a, b;
    WKSPoint hint;

    bool IsOfLines() const { return !a.isCircle && !b.isCircle; }

    // Where a circle takes part, there is a line through its centre that stands square on both carriers.
    const WKSPoint& OnAxis() const { return a.isCircle ? a.position : b.position; }
    WKSPoint Axis() const { return !a.isCircle ? a.normal : !b.isCircle ? b.normal : Unit(b.position - a.position); }
    // Such carriers have a corner to each side of it.
    bool Holds(const WKSPoint& p) const {
        return IsOfLines() || Cross(Axis(), p - OnAxis()) * Cross(Axis(), hint - OnAxis()) >= 0;
    }
};

// None when the segments do not tell which corner is meant, or have none on the side of the hint.
std::optional<Corner> CornerOf(const LineOrArc& first, const LineOrArc& second, WKSPoint hint,
                               const Tolerances& tolerances) {
    if (IsEmpty(hint)) {
        hint = std::visit(
            [&](const auto& a, const auto& b) {
                if (CircleOf(first) || CircleOf(second)) return HintAtCommonEnd(a, b, tolerances);
                return HintBetweenLines({a.from, a.to}, {b.from, b.to}, tolerances);
            },
            first, second);
    }
    const Corner corner{CarrierOf(first, hint), CarrierOf(second, hint), hint};
    const auto& [a, b, _] = corner;
    if (!(a.DistanceTo(hint) > 0 && b.DistanceTo(hint) > 0)) return std::nullopt;
    const bool exists = corner.IsOfLines() ? std::abs(Cross(a.normal, b.normal)) >= 1e-9 : a.Sees(b) && b.Sees(a);
    return exists ? std::optional(corner) : std::nullopt;
}

// Where the parallels of both carriers meet, and of two such points the one nearer to the hint.
WKSPoint CenterIn(const Corner& corner, double radius, const Tolerances& tolerances) {
    const auto& [a, b, hint] = corner;
    if (corner.IsOfLines()) {
        const WKSPoint start = a.position + radius * a.normal, along = RightNormal(a.normal);
        return start + (radius - b.DistanceTo(start)) / Dot(along, b.normal) * along;
    }
    if (!a.HasRoomFor(radius) || !b.HasRoomFor(radius)) return kEmptyPoint;
    const SegmentIntersections centers =
        IntersectAny(a.Parallel(radius), ExtendBothCurves, b.Parallel(radius), ExtendBothCurves, tolerances);
    if (centers.Count() == 0 || centers.sameCarrier) return kEmptyPoint;
    const auto fromHint = [&](const SegmentIntersection& intersection) {
        return Distance(intersection.point, corner.hint);
    };
    return std::ranges::min(centers.Found(), {}, fromHint).point;
}

// From the one carrier to the other. None where they run on into one another without a corner.
std::optional<CircularArcCore> Between(const Carrier& a, const Carrier& b, const WKSPoint& center,
                                       const WKSPoint& hint) {
    const WKSPoint from = a.FootOf(center), to = b.FootOf(center), toFrom = from - center, toTo = to - center;
    if (!(SquaredDistance(from, to) > 1e-18 * SquaredLength(toFrom))) return std::nullopt;
    double turn = Cross(toFrom, toTo);
    if (1e-10 * SquaredLength(toFrom) >= std::abs(turn)) {
        // Half a circle, which may lie on either side. Within a circle the hint tells the other one.
        const bool isOutside = (!a.isCircle || a.side > 0) && (!b.isCircle || b.side > 0);
        const WKSPoint q = isOutside ? hint : 2 * center - hint;
        turn = Cross(from - q, to - q);
    }
    return ArcAbout(center, from, to, turn > 0, true);
}

// The radius of the fillet that starts at a point on the one carrier: its centre lies on the normal there.
double RadiusFrom(const Carrier& near, const WKSPoint& start, const Carrier& far) {
    const WKSPoint normal = near.NormalAt(start), toStart = start - far.position;
    const double radius = far.isCircle ? far.side * (SquaredLength(toStart) - far.radius * far.radius) /
                                             (2 * (far.radius - far.side * Dot(normal, toStart)))
                                       : Dot(toStart, far.normal) / (1 - Dot(normal, far.normal));
    const WKSPoint center = start + radius * normal;
    return radius >= 0 && near.Touches(center, radius) && far.Touches(center, radius) ? radius : kNoValue;
}

// Outside of two arcs, ever larger fillets come closer to a tangent of both circles. Whether that touches both arcs.
bool GrowsWithoutEnd(const Corner& corner) {
    const auto& [a, b, hint] = corner;
    if (!(a.side > 0 && b.side > 0)) return false;
    const WKSPoint axis = corner.Axis();
    const WKSPoint across = Cross(axis, hint - a.position) > 0 ? LeftNormal(axis) : RightNormal(axis);
    const double cosine = (a.radius - b.radius) / Distance(a.position, b.position);
    const WKSPoint outwards = cosine * axis + std::sqrt(1 - cosine * cosine) * across;
    return CircleOf(a.segment)->Faces(outwards) && CircleOf(b.segment)->Faces(outwards);
}

}  // namespace

std::optional<CircularArcCore> FilletOfRadius(const LineOrArc& first, const LineOrArc& second, double radius,
                                              const WKSPoint& hint, const Tolerances& tolerances) {
    const auto corner = CornerOf(first, second, hint, tolerances);
    if (!corner) return std::nullopt;
    auto fillet = Between(corner->a, corner->b, CenterIn(*corner, radius, tolerances), corner->hint);
    // Round numbers stay round.
    if (fillet && corner->a.Slack(fillet->center, radius) >= std::abs(fillet->radius - radius)) fillet->radius = radius;
    return fillet;
}

std::optional<CircularArcCore> FilletThrough(const LineOrArc& first, const LineOrArc& second, const WKSPoint& point,
                                             const WKSPoint& hint, const Tolerances& tolerances) {
    const auto corner = CornerOf(first, second, hint, tolerances);
    if (!corner) return std::nullopt;
    const NearestPosition onFirst = NearestOn(first, point, tolerances),
                          onSecond = NearestOn(second, point, tolerances);
    // From a point that is as near to both, it starts on an arc if it can.
    const bool startsOnFirst =
        onFirst.distance == onSecond.distance ? corner->a.isCircle : onFirst.distance < onSecond.distance;
    const Carrier &near = startsOnFirst ? corner->a : corner->b, &far = startsOnFirst ? corner->b : corner->a;
    const WKSPoint start = startsOnFirst ? onFirst.point : onSecond.point;
    const double radius = RadiusFrom(near, start, far);
    if (!(radius > 0) || !corner->Holds(start)) return std::nullopt;
    return Between(near, far, start + radius * near.NormalAt(start), corner->hint);
}

std::optional<RadiusRange> FilletRadii(const LineOrArc& first, const LineOrArc& second, const WKSPoint& hint,
                                       const Tolerances& tolerances) {
    const auto corner = CornerOf(first, second, hint, tolerances);
    if (!corner) return std::nullopt;
    const Carrier &a = corner->a, &b = corner->b;
    RadiusRange range;
    const auto take = [&](double radius) {
        range.smallest = range.smallest < 0 ? radius : std::min(range.smallest, radius);
        range.largest = std::max(range.largest, radius);
    };
    const auto reaches = [&](const Carrier& carrier, const WKSPoint& foot, double radius) {
        const double slack = std::max(tolerances.XYInForceOr(0), carrier.Slack(foot, radius));
        return slack >= NearestOn(carrier.segment, foot, tolerances).distance;
    };

    // As the radius grows, a fillet leaves a segment at its ends.
    const auto startAtEnds = [&](const Carrier& near, const Carrier& far) {
        for (const WKSPoint& end : EndsOf(near.segment)) {
            const double radius = RadiusFrom(near, end, far);
            const WKSPoint center = end + radius * near.NormalAt(end);
            if (corner->Holds(end) && reaches(far, far.FootOf(center), radius)) take(radius);
        }
    };
    startAtEnds(a, b);
    startAtEnds(b, a);
    // It shrinks to nothing in a corner.
    const SegmentIntersections tips = IntersectAny(first, ExtendNowhere, second, ExtendNowhere, tolerances);
    for (const SegmentIntersection& tip : tips.Found()) {
        if (corner->Holds(tip.point)) take(0);
    }
    if (corner->IsOfLines()) return range.largest > 0 ? std::optional(range) : std::nullopt;

    // And where carriers pass one another, the narrowest and the widest point between them count.
    const auto onAxis = [&](const Carrier& carrier, double side) {
        if (!carrier.isCircle) return carrier.FootOf(corner->OnAxis());
        return carrier.position + side * carrier.radius * corner->Axis();
    };
    for (const WKSPoint& p : {onAxis(a, 1), onAxis(a, -1)}) {
        for (const WKSPoint& q : {onAxis(b, 1), onAxis(b, -1)}) {
            const double radius = Distance(p, q) / 2;
            const bool fits = a.Touches(Midpoint(p, q), radius) && b.Touches(Midpoint(p, q), radius);
            if (fits && reaches(a, p, radius) && reaches(b, q, radius)) take(radius);
        }
    }
    if (GrowsWithoutEnd(*corner)) range.largest = -1;
    return range;
}

}  // namespace ZEPH
