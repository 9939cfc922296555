/*
 * Builds circular arcs from measures, from points or from neighbouring segments. Most methods read
 * the positions, set up tolerances, have a shape or core computed by helpers and hand it to Take
 * together with the points given for its ends. Angles are worked out as sizes and get their sign
 * from the direction flag just before the arc is made. Failures differ in what they leave behind:
 * some empty the arc first, others return without touching it.
 */
#include "geometry/CircularArc.h"
#include "geometry/CircularArcFillets.h"
#include "geometry/Line.h"

namespace ZEPH {

using std::numbers::pi;
using Form = CircularArcCore::Form;
using Outcome = CurveShape::Outcome;

static constexpr Failure kNoSuchRadius{GEOMETRY_E_UNSUITABLE_RADIUS, 241};
static constexpr Failure kNoSuchChord{GEOMETRY_E_UNSUITABLE_CHORD, 237};

// Counterclockwise is positive, so the callers pass an angle without a sign: 2 clockwise becomes
// -2.
static double Signed(double angle, VARIANT_BOOL counterClockwise) { return counterClockwise ? angle : -angle; }

static const Failure& FailureOf(Outcome outcome) {
    return outcome == Outcome::NoSuchAngle ? kInvalidAngle : kUnsuitableParameters;
}

// From measures

HRESULT CircularArc::PlaceBetween(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise, Measured measured,
                                  VARIANT_BOOL minor) {
    if (!from || !to) return E_POINTER;
    const WKSPoint p = PositionOf(from), q = PositionOf(to);
    // For a radius or an angle the sign of the measure is dropped, as the direction comes from the
    // flag alone.
    const double value = std::abs(measured.value), chord = Distance(p, q);
    const ToleranceScope tolerances(reference_.Get(), value);
    if (measured.measure == CurveMeasure::Radius) {
        const auto arc =
            ArcOfRadius(p, q, counterClockwise != VARIANT_FALSE, value, minor != VARIANT_FALSE, tolerances.xy);
        if (arc) return Take(*arc, from, to);
        // An impossible radius empties the arc, while the other refusals below return without
        // doing so.
        SetEmpty();
        return Report<IConstructCircularArc>(kUnsuitableParameters);
    }
    if (measured.measure == CurveMeasure::Angle) {
        if (!std::isfinite(value)) return Report<IConstructCircularArc>(kInvalidAngle);
        // Coinciding ends leave no chord to span, so the result is an arc of radius 0 that still
        // records its sweep, at most a full turn.
        if (p == q) return Take(PointArc(p, 0, Signed(std::min(value, 2 * pi), counterClockwise)), from, to);
        // A full turn would bring the end back to the start, which cannot be when the two differ.
        if (value >= 2 * pi - 1e-9) return Report<IConstructCircularArc>(kUnsuitableParameters);
        // The radius is chord / (2 sin(angle / 2)) and grows without bound as the angle shrinks:
        // 1e-12 over a chord of 1 gives about 1e12. Such an arc is made straight.
        return Take(value < 1e-12 ? StraightArc(p, q) : ArcOverChord(p, q, Signed(value, counterClockwise)), from, to);
    }
    const bool isLength = measured.measure == CurveMeasure::Length;
    const Measured between{CurveMeasure::Chord, chord};
    // ShapeOf gets a length before the chord, but any other measure after it.
    const CurveShape shape =
        isLength ? ShapeOf(measured, between, tolerances.xy) : ShapeOf(between, measured, tolerances.xy);
    if (shape.outcome == Outcome::Straight) return Take(StraightArc(p, q), from, to);
    if (shape.outcome != Outcome::Arc) return Report<IConstructCircularArc>(FailureOf(shape.outcome));
    return Take(ArcOverChord(p, q, Signed(shape.angle, counterClockwise)), from, to);
}

HRESULT CircularArc::PlaceAbout(IPoint* center, IPoint* from, VARIANT_BOOL counterClockwise, Measured measured,
                                VARIANT_BOOL minor) {
    if (!center || !from) return E_POINTER;
    const WKSPoint c = PositionOf(center), p = PositionOf(from);
    const double radius = Distance(c, p);
    const ToleranceScope tolerances(reference_.Get(), radius, attributes_.from.presence);
    // Both positions and the presence flags have been read by now, so emptying loses nothing still
    // needed, and every refusal below leaves an empty arc.
    SetEmpty();
    const CurveShape shape = ShapeOf({CurveMeasure::Radius, radius}, measured, tolerances.xy);
    const bool isLength = measured.measure == CurveMeasure::Length;
    if (shape.outcome != Outcome::Arc || shape.angle > 2 * pi + 1e-9 || (!isLength && tolerances.xy >= shape.chord)) {
        return Report<IConstructCircularArc>(isLength ? kUnsuitableParameters : kNoSuchChord);
    }
    // A chord belongs to two arcs of the same circle. If the shape has a quarter turn, the other
    // one is 3 * pi / 2.
    const double angle = minor ? shape.angle : 2 * pi - shape.angle;
    const bool isFull = angle > 2 * pi - 1e-9;
    // A full circle reuses the start itself, since turning it by nearly 2 * pi would miss it by a
    // rounding error. Otherwise, with the centre at (0, 0), a start at (1, 0) and a quarter turn
    // counterclockwise, the end is (0, 1).
    const WKSPoint to = isFull ? p : c + ZEPH::Rotate(p - c, Signed(angle, counterClockwise));
    return Take(ArcAbout(c, p, to, counterClockwise != VARIANT_FALSE, !isFull), from, nullptr);
}

HRESULT CircularArc::PlaceAlong(ISegment* segment, VARIANT_BOOL atFrom, VARIANT_BOOL counterClockwise, Measured first,
                                Measured second, VARIANT_BOOL minor) {
    if (!segment) return E_POINTER;
    return AtBoundary([&] {
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        Check(segment->IsEmpty(&isEmpty));
        if (isEmpty) return Report<IConstructCircularArc>(kEmptyGeometry);
        const auto tangent = Create<Line>();
        const auto end = Create<Point>();
        // A tangent of length 1, taken at ratio 0 or 1, the end of the segment that the arc will
        // touch.
        Check(segment->QueryTangent(Extension::None, atFrom ? 0 : 1, VARIANT_TRUE, 1, tangent.Get()));
        Check(atFrom ? segment->QueryFromPoint(end.Get()) : segment->QueryToPoint(end.Get()));
        // The direction leads away from the segment. For one from (0, 0) to (5, 0) it is (1, 0) at
        // the end and (-1, 0) at the start.
        const WKSPoint p = end->Position(), direction = (atFrom ? -1 : 1) * tangent->Core().DirectionAt(0);
        // Seen from the segment, an arc that ends there runs the other way.
        const double side = (counterClockwise != VARIANT_FALSE) == (atFrom != VARIANT_FALSE) ? -1 : 1;
        // The arc is built outwards from the segment. At the start of the segment it is then
        // reversed, so that it arrives there and the two can be followed in one direction.
        const auto take = [&](CircularArcCore core) {
            if (!atFrom) return Take(core, end.Get(), nullptr);
            core.Reverse();
            return Take(core, nullptr, end.Get());
        };

        const double radius = first.measure == CurveMeasure::Radius ? std::abs(first.value) : kNoValue;
        // A radius of 0 has no shape to solve, but its angle is still worth keeping. The start
        // angle is chosen so that the sweep ends on the tangent when the arc precedes the segment,
        // and begins on it otherwise. Setting core_ directly leaves the attributes as they are.
        if (radius == 0 && second.measure == CurveMeasure::Angle && std::isfinite(second.value)) {
            const double sweep = Signed(std::min(std::abs(second.value), 2 * pi), counterClockwise);
            const double way = Angle(tangent->Core().DirectionAt(0));
            core_ = PointArc(p, atFrom ? way - sweep : way, sweep);
            return S_OK;
        }
        // Longer than the circle has room for is as long as it has.
        if (second.measure == CurveMeasure::Chord) second.value = std::fmin(std::abs(second.value), 2 * radius);
        const ToleranceScope tolerances(reference_.Get(), std::abs(first.value));
        const CurveShape shape = ShapeOf(first, second, tolerances.xy);
        if (shape.outcome == Outcome::Straight) return take(StraightArc(p, p + shape.chord * direction));
        if (shape.outcome != Outcome::Arc) {
            // Only a zero measure empties the arc; other failures keep it. The comparison relies
            // on the order of CurveMeasure, so reordering its values changes which first measures
            // count.
            const bool isNothing = first.measure <= CurveMeasure::Angle && (first.value == 0 || second.value == 0);
            if (isNothing) SetEmpty();
            return Report<IConstructCircularArc>(FailureOf(shape.outcome));
        }
        // A sweep beyond a full turn is cut to one here, whereas PlaceTowards refuses it.
        const double angle = std::min(minor ? shape.angle : 2 * pi - shape.angle, 2 * pi);
        return take(ArcFromStart(p, direction, shape.radius, side * angle));
    });
}

HRESULT CircularArc::PlaceTowards(IPoint* from, double chordDirection, VARIANT_BOOL counterClockwise, Measured first,
                                  Measured second, VARIANT_BOOL minor) {
    if (!from) return E_POINTER;
    const WKSPoint p = PositionOf(from);
    if (!std::isfinite(chordDirection)) return Report<IConstructCircularArc>(kInvalidAngle);
    const WKSPoint way{std::cos(chordDirection), std::sin(chordDirection)};
    const ToleranceScope tolerances(reference_.Get(), std::abs(first.value));
    const CurveShape shape = ShapeOf(first, second, tolerances.xy);
    if (shape.outcome == Outcome::Straight) return Take(StraightArc(p, p + shape.chord * way), from, nullptr);
    if (shape.outcome != Outcome::Arc) return Report<IConstructCircularArc>(FailureOf(shape.outcome));
    if (shape.angle > 2 * pi + 1e-9) return Report<IConstructCircularArc>(kInvalidAngle);
    const double sweep = Signed(minor ? shape.angle : 2 * pi - shape.angle, counterClockwise);
    // An arc leaves its start half the sweep away from its chord. With the chord pointing to 0 and
    // a sweep of pi / 2, it starts at -pi / 4 and ends at pi / 4.
    return Take(ArcFromStart(p, ZEPH::Rotate(way, -sweep / 2), shape.radius, sweep), from, nullptr);
}

// From points

HRESULT CircularArc::ConstructThroughThreePoints(IPoint* from, IPoint* middle, IPoint* to, VARIANT_BOOL keepRadius) {
    if (!from || !middle || !to) return E_POINTER;
    const WKSPoint p = PositionOf(from), m = PositionOf(middle), q = PositionOf(to);
    const ToleranceScope tolerances(reference_.Get(), Distance(p, m) + Distance(m, q));
    if (p != q) {
        // A middle point within the tolerance of the line through the ends makes the arc straight,
        // as its circle would be huge or undefined. Squares are compared to spare a root.
        const bool isStraight = tolerances.xy * tolerances.xy >= ProjectOnLine(m, p, q).squaredDistance;
        return Take(isStraight ? StraightArc(p, q) : ArcThrough(p, m, q), from, to);
    }
    // A full circle. Two points leave its centre open: it stays as far along as it was, or goes halfway.
    const bool wasArc = core_.form == Form::Arc;
    // With all three points in one place only the direction can be kept, so this is a full turn of
    // radius 0.
    if (p == m) return Take(PointArc(p, 0, core_.IsCounterClockwise() ? 2 * pi : -2 * pi), from, to);
    const WKSPoint half = Midpoint(p, m);
    // The centre must be equally far from both points, so the old one is projected on their
    // perpendicular bisector. For (0, 0) and (2, 0), an old centre at (5, 3) moves to (1, 3);
    // without keepRadius it is (1, 0).
    const WKSPoint center =
        wasArc && keepRadius ? ProjectOnLine(core_.center, half, half + LeftNormal(m - p)).point : half;
    return Take(FullCircle(center, p, wasArc && core_.IsCounterClockwise()), from, to);
}

HRESULT CircularArc::ConstructFromEndsAndChordHeight(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise,
                                                     double height) {
    if (!from || !to) return E_POINTER;
    const WKSPoint p = PositionOf(from), q = PositionOf(to);
    // Coinciding ends have no chord to measure a height from, so the arc becomes empty.
    if (p == q) {
        SetEmpty();
        return ReportUndefined();
    }
    if (!std::isfinite(height)) return Report<IConstructCircularArc>(kUnsuitableParameters);
    // No height means no bulge, and there is no finite radius for it.
    if (height == 0) return Take(StraightArc(p, q), from, to);
    return Take(ArcOfHeight(p, q, counterClockwise != VARIANT_FALSE, height), from, to);
}

HRESULT CircularArc::ConstructCircle(IPoint* center, double radius, VARIANT_BOOL counterClockwise) {
    // The circle starts and ends at its top: about (0, 0) with radius 2 that is (0, 2). A negative
    // radius gives the same circle as its positive value.
    return PutCoordsByAngle(center, pi / 2, Signed(2 * pi, counterClockwise), std::abs(radius));
}

// From segments

HRESULT CircularArc::ConstructTangentThroughPoint(ISegment* segment, VARIANT_BOOL atFrom, IPoint* point) {
    if (!segment || !point) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint p = PositionOf(point);
        const auto tangent = Create<Line>();
        const auto end = Create<Point>();
        // The result is kept rather than checked, because a segment without a tangent still gets a
        // straight arc below.
        const HRESULT result = segment->QueryTangent(Extension::None, atFrom ? 0 : 1, VARIANT_TRUE, 1, tangent.Get());
        atFrom ? segment->QueryFromPoint(end.Get()) : segment->QueryToPoint(end.Get());
        const WKSPoint touching = end->Position();
        // The given point is the free end: the arc starts there if it precedes the segment and
        // ends there if it follows it.
        const auto take = [&](const CircularArcCore& core) {
            return atFrom ? Take(core, point, end.Get()) : Take(core, end.Get(), point);
        };
        if (Failed(result)) {
            // The straight connection is stored even though the call then reports a failure.
            take(atFrom ? StraightArc(p, touching) : StraightArc(touching, p));
            return ReportUndefined();
        }
        // The tangent, with its free end moved to the point.
        const ToleranceScope tolerances(reference_.Get(), Distance(p, touching));
        const WKSPoint direction = tangent->Core().DirectionAt(0);
        // Starts from a straight piece of length 1 along the tangent and moves its free end. After
        // a segment that ends at (5, 0) heading along x, the point (5, 2) gives a half circle
        // about (5, 1).
        return take(WithEndAt(atFrom ? StraightArc(touching - direction, touching)
                                     : StraightArc(touching, touching + direction),
                              p, atFrom != VARIANT_FALSE, tolerances.xy));
    });
}

// Fillets

static std::optional<FilletSegment> ReadFilletSegment(ISegment* segment) {
    LineCore line;
    CircularArcCore arc;
    // Lines are tried before arcs. Any other kind of segment yields no value, which the callers
    // answer with E_NOTIMPL.
    if (ReadSegment(segment, line)) return line;
    if (ReadSegment(segment, arc)) return arc;
    return std::nullopt;
}

// make(first, second, tolerances) answers with an arc, or with none.
template <class Make>
HRESULT CircularArc::TakeFillet(ISegment* first, ISegment* second, Make&& make) {
    return AtBoundary([&] {
        const auto a = ReadFilletSegment(first), b = ReadFilletSegment(second);
        const uint32_t awareness = AttributeAwareness(first, second);
        const ToleranceScope tolerances(first, second, attributes_.from.presence);
        // Unsupported segments return before anything changes, while a fillet that cannot be made
        // empties the arc.
        if (!a || !b) return E_NOTIMPL;
        const std::optional<CircularArcCore> arc = make(*a, *b, tolerances);
        if (!arc) {
            SetEmpty();
            return GEOMETRY_E_NO_FILLET;
        }
        // Each end takes the values of the segment that it touches.
        const auto nearestTo = [&](const WKSPoint& end) {
            ComPtr<Point> nearest;
            double least = kNoValue;
            for (ISegment* segment : {first, second}) {
                const auto query = Create<Point>(end), place = Create<Point>();
                double distance;
                Check(segment->QueryPointAndDistance(Extension::None, query.Get(), VARIANT_TRUE, place.Get(), nullptr,
                                                     &distance, nullptr));
                // The first candidate is taken whatever its distance, since there is nothing to
                // compare it with yet. On a tie the first segment keeps its place.
                if (nearest && distance >= least) continue;
                nearest = place;
                least = distance;
            }
            return nearest;
        };
        Take(*arc, nearestTo(arc->from).Get(), nearestTo(arc->to).Get());
        // The awareness was read from both segments beforehand and is applied after Take has set
        // the ends.
        PutAwareness(attributes_, awareness);
        return S_OK;
    });
}

HRESULT CircularArc::ConstructFilletThroughPoint(ISegment* first, ISegment* second, IPoint* point, IPoint* hint) {
    if (!first || !second || !point) return E_POINTER;
    return TakeFillet(first, second, [&](const FilletSegment& a, const FilletSegment& b, const Tolerances& tolerances) {
        // A missing hint is passed on as the empty point, here and in the two methods below.
        return FilletThrough(a, b, PositionOf(point), hint ? PositionOf(hint) : kEmptyPoint, tolerances);
    });
}

HRESULT CircularArc::ConstructFilletWithRadius(ISegment* first, ISegment* second, double radius, IPoint* hint) {
    if (!first || !second) return E_POINTER;
    // A radius of 0 or one that is not finite is refused before the segments are read, and the arc
    // becomes empty. A negative one counts by its size.
    if (radius == 0 || !std::isfinite(radius)) {
        SetEmpty();
        return Report<IConstructCircularArc>(kNoSuchRadius);
    }
    return TakeFillet(first, second, [&](const FilletSegment& a, const FilletSegment& b, const Tolerances& tolerances) {
        return FilletOfRadius(a, b, std::abs(radius), hint ? PositionOf(hint) : kEmptyPoint, tolerances);
    });
}

HRESULT CircularArc::QueryFilletRadiusRange(ISegment* first, ISegment* second, IPoint* hint, double* minRadius,
                                            double* maxRadius) {
    if (!first || !second || !minRadius || !maxRadius) return E_POINTER;
    *minRadius = *maxRadius = -1;
    // Both results already hold -1, so they show that no range was found if any step below fails.
    // The arc itself is not changed.
    return AtBoundary([&] {
        const auto a = ReadFilletSegment(first), b = ReadFilletSegment(second);
        if (!a || !b) return E_NOTIMPL;
        const ToleranceScope tolerances(first, second);
        const auto radii = FilletRadii(*a, *b, hint ? PositionOf(hint) : kEmptyPoint, tolerances);
        if (!radii) return GEOMETRY_E_NO_FILLET;
        *minRadius = radii->smallest;
        *maxRadius = radii->largest;
        return S_OK;
    });
}

}  // namespace ZEPH
