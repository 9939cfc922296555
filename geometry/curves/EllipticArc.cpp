/*
 * Reads and changes an elliptic arc whose core holds an ellipse, two ends and a signed sweep in
 * parametric angles. Callers speak of angles as seen from the centre, so values are converted on
 * their way in and out, and sizes or angles within the tolerance are drawn to the exact special
 * case: a point, a flat ellipse, a circle, no way or a full turn. Methods that build an arc from
 * points or an envelope work inside MakeFrom, read their input in the arc's own reference and then
 * replace the core. Setters for angles and axes start from the present core instead and report an
 * empty arc.
 */
#include "geometry/curves/EllipticArc.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "math/base/Numbers.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kEllipticArcClass = RowOf<EllipticArc>();

EllipticArc::EllipticArc() = default;
EllipticArc::EllipticArc(const EllipticArcCore& core, ISpatialReference* reference,
                         const SegmentAttributeBlock& attributes)
    : SegmentArcLayer(core, reference, attributes) {}
EllipticArc::~EllipticArc() = default;

using std::numbers::pi;

static constexpr Failure kUnsuitableAxes{GEOMETRY_E_UNSUITABLE_AXES, 236};

// Callers know angles as they are seen from the centre. Whole turns stay.
static double SeenAngle(double ratio, double angle) {
    return angle + WrapAngle(std::atan2(ratio * std::sin(angle), std::cos(angle)) - angle);
}
// What lies within the tolerance of an axis lies on it.
static double ParametricAngle(const Ellipse& ellipse, double seen, double tolerance) {
    const double axis = pi / 2 * std::round(seen / (pi / 2));
    if (ellipse.semiMajor > 0 && tolerance >= std::abs(seen - axis) * ellipse.semiMajor) return axis;
    return seen + WrapAngle(std::atan2(std::sin(seen), ellipse.ratio * std::cos(seen)) - seen);
}

// In [0, 2 pi). An angle that was 0 stays so, whichever way it has been rounded since.
static double WithinTurn(double angle) {
    const double wrapped = WrapAngle(angle);
    return wrapped < -1e-13 ? wrapped + 2 * pi : std::max(wrapped, 0.0);
}

// The sweep from the parametric angle `start` on that is seen under the central angle. Within the tolerance of no way
// or of a full turn, it is just that.
static double SweepOf(const Ellipse& ellipse, double start, double seenEnd, double centralAngle, double tolerance) {
    const double extent = std::abs(ParametricAngle(ellipse, seenEnd, tolerance) - start);
    // The tolerance as an angle: 0.001 on a semi-major axis of 20 is 5e-5. For a point it is 0, so
    // only exact values count as no way or as a full turn.
    const double slack = ellipse.semiMajor > 0 ? tolerance / ellipse.semiMajor : 0;
    // The test for more than half a turn keeps a short sweep from being taken for a full one when
    // the slack is large.
    const bool isFull = std::abs(centralAngle) >= 2 * pi || (extent > pi && slack >= 2 * pi - extent);
    // A full turn is decided first, then no way at all. The sign comes from the central angle even
    // when the result is 0, so the direction survives as 0 or -0.
    return std::copysign(isFull ? 2 * pi : centralAngle == 0 || slack >= extent ? 0 : extent, centralAngle);
}

// NaN fails these comparisons and is refused with the rest. A semi-major axis of 0 is allowed and
// makes a point.
static bool AreAxes(double semiMajor, double ratio) {
    return semiMajor >= 0 && std::isfinite(semiMajor) && ratio >= 0 && ratio <= 1;
}

// An axis within the tolerance is none, and two that differ by no more are one.
static Ellipse EllipseOf(const WKSPoint& center, double semiMajor, double ratio, double rotation, double tolerance) {
    if (tolerance >= semiMajor) return {center, 0, ratio, rotation};
    if (tolerance >= ratio * semiMajor) ratio = 0;
    if (tolerance >= (1 - ratio) * semiMajor) ratio = 1;
    return {center, semiMajor, ratio, rotation};
}

// IEllipticArc

HRESULT EllipticArc::QueryCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to,
                                 double* rotation, double* ratio, VARIANT_BOOL* isCounterClockwise,
                                 VARIANT_BOOL* isMinor) {
    const Ellipse& ellipse = core_.ellipse;
    // Relative to the axes, a position is its offset from the centre, turned back by the rotation,
    // so that the major axis runs along x.
    const auto seen = [&](const WKSPoint& p) {
        return relativeToAxis ? ZEPH::Rotate(p - ellipse.center, -ellipse.rotation) : p;
    };
    if (center) QueryCenterPoint(center);
    if (from) PutResult(from, seen(core_.from), reference_.Get(), attributes_.from);
    if (to) PutResult(to, seen(core_.to), reference_.Get(), attributes_.to);
    // The points are written before this check, so they are updated for an empty arc as well,
    // while the numbers and flags stay untouched.
    if (core_.IsEmpty()) return ReportNone();
    if (rotation) *rotation = ellipse.rotation;
    if (ratio) *ratio = ellipse.ratio;
    if (isCounterClockwise) *isCounterClockwise = ToVariantBool(core_.IsCounterClockwise());
    if (isMinor) *isMinor = ToVariantBool(core_.IsMinor());
    return S_OK;
}

HRESULT EllipticArc::PutCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to, double rotation,
                               double ratio, ArcOrientation orientation) {
    if (!center || !from || !to) return E_POINTER;
    return MakeFrom({center, from, to}, reference_, [&] {
        const WKSPoint c = PositionOf(center, reference_.Get());
        // Relative ends are offsets along the axes and not places on a map, so they are read
        // without a reference. `placed` then turns them and adds the centre.
        ISpatialReference* const reference = relativeToAxis ? nullptr : reference_.Get();
        const auto placed = [&](const WKSPoint& p) { return relativeToAxis ? c + ZEPH::Rotate(p, rotation) : p; };
        const WKSPoint p = placed(PositionOf(from, reference));
        WKSPoint q = placed(PositionOf(to, reference));
        const double size = std::max(Distance(c, p), Distance(c, q)), chord = Distance(p, q);
        const ToleranceScope tolerances(reference_.Get(), size);

        // Orientations beyond CounterClockwise choose by size, minor or major. For those, ends
        // within the tolerance are made one point, which leaves a choice between no way and the
        // whole ellipse.
        const bool isBySize = orientation > ArcOrientation::CounterClockwise;
        if (isBySize && tolerances.xy >= chord) q = p;
        // What the orientation leaves open stays as it was. A new arc is clockwise.
        const bool isHalf = 2 * tolerances.xy >= ZEPH::Length(p + q - 2 * c);
        // For a whole ellipse, major does not tell the direction, and between opposite ends
        // neither way is the smaller one. In both cases the direction of the previous arc decides,
        // which is why the core must still be the old one here.
        if (p == q ? orientation == ArcOrientation::Major : isHalf && isBySize) {
            orientation = OrientationOf(!core_.IsEmpty() && core_.IsCounterClockwise());
        }
        // A ratio of 2 at rotation 0 becomes 0.5 at pi/2, the same ellipse. This has to follow the
        // placing of the ends, because `placed` reads the rotation by reference.
        if (ratio > 1) {  // the other axis is the major one
            ratio = 1 / ratio;
            rotation += pi / 2;
        }
        std::optional<Ellipse> ellipse;
        // Anything not finite ends up without an ellipse, as does a failed fit. The arc is then
        // emptied, so the old one does not survive a refused call.
        if (ratio >= 0 && ratio <= 1 && std::isfinite(size + chord + rotation)) {
            ellipse = tolerances.xy >= size ? Ellipse{c, 0, ratio, rotation}
                                            : EllipseThrough(c, p, q, rotation, ratio, tolerances.xy);
        }
        if (!ellipse) {
            SetEmpty();
            return Report<IEllipticArc>(kUnsuitableParameters);
        }
        return Take(ArcOfEllipse(*ellipse, p, q, orientation), from, to);
    });
}

HRESULT EllipticArc::QueryCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double* fromAngle,
                                        double* centralAngle, double* rotation, double* semiMajor, double* ratio) {
    if (center) {  // which stays aware of what it was aware of
        center->PutSpatialReference(reference_.Get());
        center->SetEmpty();
        if (!core_.IsEmpty()) center->PutCoords(core_.ellipse.center.x, core_.ellipse.center.y);
    }
    if (core_.IsEmpty()) return ReportNone();
    if (fromAngle) {
        // The angle from the axis is brought into one turn, but the rotation is added without
        // wrapping again: 6 from the axis at rotation 1 is reported as 7.
        const double fromAxis = WithinTurn(SeenAngle(core_.ellipse.ratio, core_.AngleAt(0)));
        *fromAngle = relativeToAxis ? fromAxis : fromAxis + core_.ellipse.rotation;
    }
    if (centralAngle) GetCentralAngle(centralAngle);
    if (rotation) *rotation = core_.ellipse.rotation;
    if (semiMajor) *semiMajor = core_.ellipse.semiMajor;
    if (ratio) *ratio = core_.ellipse.ratio;
    return S_OK;
}

HRESULT EllipticArc::PutCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double fromAngle,
                                      double centralAngle, double rotation, double semiMajor, double ratio) {
    if (!center) return E_POINTER;
    return MakeFrom({center}, reference_, [&] {
        const WKSPoint c = PositionOf(center, reference_.Get());
        // The arc is emptied before the values are checked, so each refusal below leaves it empty
        // and not as it was.
        DropAttributeBlock();
        SetEmpty();
        if (ZEPH::IsEmpty(c)) return ReportNone();
        if (!AreAxes(semiMajor, ratio)) return Report<IEllipticArc>(kUnsuitableAxes);
        const double tolerance = ToleranceScope(reference_.Get(), 4 * semiMajor).xy;
        const double slack = tolerance / 2 / (semiMajor > 0 ? semiMajor : 1), extent = std::abs(centralAngle);
        // Written as a negated comparison so that a central angle of NaN is refused too. A little
        // more than a full turn is let through, and SweepOf makes it exactly one.
        if (!std::isfinite(fromAngle + rotation) || !(extent <= 2 * pi + slack))
            return Report<IEllipticArc>(kInvalidAngle);

        const Ellipse ellipse = EllipseOf(c, semiMajor, ratio, rotation, tolerance);
        // An angle from the x axis loses the rotation here, since the parametric angle counts from
        // the major axis.
        const double seen = relativeToAxis ? fromAngle : fromAngle - rotation;
        const double start = ParametricAngle(ellipse, seen, tolerance);
        const double sweep = SweepOf(ellipse, start, seen + centralAngle, centralAngle, tolerance);
        core_ = ArcOfEllipse(ellipse, start, sweep == 0 ? -0.0 : sweep);  // no way at all counts as clockwise
        return S_OK;
    });
}

HRESULT EllipticArc::GetCenterPoint(IPoint** center) {
    if (center) *center = nullptr;
    // A null pointer passes this line and is left to GiveMade, which gets it unchanged.
    if (center && core_.IsEmpty()) return ReportNone();
    return GiveMade(center,
                    [&] { return Create<Point>(core_.ellipse.center, VertexAttributeRecord{}, reference_.Get()); });
}

HRESULT EllipticArc::QueryCenterPoint(IPoint* center) {
    if (!center) return E_POINTER;
    VertexAttributeRecord none;
    // The centre is not a vertex of the arc: it takes over which attributes are present at the
    // start, but not their values.
    none.presence = attributes_.from.presence;
    PutResult(center, core_.ellipse.center, reference_.Get(), none);
    return core_.IsEmpty() ? ReportNone() : S_OK;
}

HRESULT EllipticArc::QueryAxes(double* semiMajor, double* semiMinor, double* ratio) {
    if (core_.IsEmpty()) return ReportNone();
    if (semiMajor) *semiMajor = core_.ellipse.semiMajor;
    if (semiMinor) *semiMinor = core_.ellipse.SemiMinor();
    if (ratio) *ratio = core_.ellipse.ratio;
    return S_OK;
}

// Centre, rotation, parametric start and sweep stay, so the ends move along with the new axes.
// Unsuitable axes empty the arc.
HRESULT EllipticArc::PutAxes(double semiMajor, double ratio) {
    if (core_.IsEmpty()) return ReportNone();
    if (!AreAxes(semiMajor, ratio)) {
        SetEmpty();
        return Report<IEllipticArc>(kUnsuitableAxes);
    }
    // Sized for the larger of the two ellipses, as the coordinates of both are involved.
    const ToleranceScope tolerances(reference_.Get(), 2 * std::max(semiMajor, core_.ellipse.semiMajor));
    const Ellipse& old = core_.ellipse;
    core_ = ArcOfEllipse(EllipseOf(old.center, semiMajor, ratio, old.rotation, tolerances.xy), core_.AngleAt(0),
                         core_.sweep);
    return S_OK;
}

// Parameter 0 is the start and 1 the end. The result lies in (-pi, pi], with values a hair above
// -pi turned into pi.
HRESULT EllipticArc::GiveAngle(double* angle, double parameter, VARIANT_BOOL relativeToAxis) const {
    if (!angle) return E_POINTER;
    if (core_.IsEmpty()) return ReportNone();
    const double seen = SeenAngle(core_.ellipse.ratio, core_.AngleAt(parameter));
    *angle = WrapAngle(relativeToAxis ? seen : seen + core_.ellipse.rotation);
    if (*angle < 1e-13 - pi) *angle = pi;  // half a turn, but for rounding
    return S_OK;
}

// The other end stays where it is.
HRESULT EllipticArc::PutEndAngle(double angle, VARIANT_BOOL relativeToAxis, bool movesFrom) {
    if (core_.IsEmpty()) return ReportNone();
    if (!std::isfinite(angle)) return Report<IEllipticArc>(kInvalidAngle);
    const Ellipse& ellipse = core_.ellipse;
    const double tolerance = Scope().xy;
    const double moved = ParametricAngle(ellipse, relativeToAxis ? angle : angle - ellipse.rotation, tolerance);
    const double start = movesFrom ? moved : core_.AngleAt(0), end = movesFrom ? core_.AngleAt(1) : moved;
    // The way from start to end in the arc's own direction, brought into [0, 2 pi).
    // Counterclockwise from 0.5 to 0.2, the remainder is -0.3 and the extent about 5.98.
    double extent = std::remainder(core_.IsCounterClockwise() ? end - start : start - end, 2 * pi);
    if (extent < 0) extent += 2 * pi;
    const double slack = tolerance / (core_.IsPoint() ? 1 : ellipse.semiMajor);
    const bool isOnePoint = slack >= extent || slack >= 2 * pi - extent;
    // Ends that meet could mean no way or a full turn. The arc's former size decides: a minor one
    // shrinks to nothing, a major one closes.
    if (isOnePoint) extent = core_.IsMinor() ? 0 : 2 * pi;

    EllipticArcCore arc = ArcOfEllipse(ellipse, start, std::copysign(extent, core_.sweep));
    const WKSPoint& fixed = movesFrom ? core_.to : core_.from;
    const WKSPoint position = isOnePoint ? fixed : movesFrom ? arc.from : arc.to;
    // The end that stays gets its old coordinates back instead of those computed from its angle,
    // which could differ by rounding. `fixed` refers into the core, so the core may be replaced
    // only after this.
    arc.PutEnds(movesFrom ? position : fixed, movesFrom ? fixed : position);
    core_ = arc;
    return S_OK;
}

// Whole turns survive in SeenAngle, so the difference keeps its sign and may exceed pi. For a full
// arc the sweep itself is given, free of the rounding of two angles.
HRESULT EllipticArc::GetCentralAngle(double* angle) {
    if (!angle) return E_POINTER;
    if (core_.IsEmpty()) return ReportNone();
    const double ratio = core_.ellipse.ratio;
    *angle = core_.IsFull() ? core_.sweep : SeenAngle(ratio, core_.AngleAt(1)) - SeenAngle(ratio, core_.AngleAt(0));
    return S_OK;
}

HRESULT EllipticArc::PutCentralAngle(double angle) {
    if (core_.IsEmpty()) return ReportNone();
    if (!(std::abs(angle) <= 2 * pi)) return Report<IEllipticArc>(kInvalidAngle);
    // Only the size of the given angle counts: -1 on a counterclockwise arc acts as 1, as the arc
    // keeps its direction.
    const double start = core_.AngleAt(0), onWay = std::copysign(angle, core_.sweep);
    const double seenEnd = SeenAngle(core_.ellipse.ratio, start) + onWay;
    const double sweep = SweepOf(core_.ellipse, start, seenEnd, onWay, Scope().xy);
    EllipticArcCore arc = ArcOfEllipse(core_.ellipse, start, sweep);
    // The start keeps its exact coordinates. If the new arc begins and ends in one point, its end
    // is set to that same start, so that the two remain equal.
    arc.PutEnds(core_.from, arc.from == arc.to ? core_.from : arc.to);
    core_ = arc;
    return S_OK;
}

// The only other arc on offer is the complement, so a change of direction also swaps minor and
// major, and the same holds for PutIsMinor. An empty arc falls through to Complement, which
// reports it.
HRESULT EllipticArc::PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) {
    const bool stays = !core_.IsEmpty() && core_.IsCounterClockwise() == (isCounterClockwise != VARIANT_FALSE);
    return stays ? S_OK : Complement();
}

HRESULT EllipticArc::PutIsMinor(VARIANT_BOOL isMinor) {
    const bool isHalf = std::abs(core_.sweep) == pi;  // neither is the smaller one
    const bool stays = !core_.IsEmpty() && (isHalf || core_.IsMinor() == (isMinor != VARIANT_FALSE));
    return stays ? S_OK : Complement();
}

HRESULT EllipticArc::Complement() {
    if (core_.IsEmpty()) return ReportNone();
    core_.Complement();
    return S_OK;
}

// IConstructEllipticArc

// From its top on, clockwise.
HRESULT EllipticArc::ConstructEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return MakeFrom({envelope}, reference_, [&] {
        const WKSEnvelope rectangle = RectOf(EnvelopeIn(envelope, reference_.Get()).Get());
        if (ZEPH::IsEmpty(rectangle)) return Report<IConstructEllipticArc>(InvalidArgument(351));
        const double width = Width(rectangle), height = Height(rectangle), size = std::max(width, height);
        const ToleranceScope tolerances(reference_.Get(), size);
        const bool isUpright = height > width;
        // A rectangle 4 wide and 10 high gives a semi-major axis of 5, a ratio of 0.4 and a
        // rotation of pi/2. A rectangle without size takes ratio 1, which avoids dividing by zero.
        const Ellipse ellipse = EllipseOf(Center(rectangle), size / 2, size > 0 ? std::min(width, height) / size : 1,
                                          isUpright ? pi / 2 : 0, tolerances.xy);
        // The top is at angle 0 when the major axis points up, and a quarter turn on when it lies
        // flat.
        core_ = ArcOfEllipse(ellipse, isUpright ? 0 : pi / 2, -2 * pi);
        return S_OK;
    });
}

HRESULT EllipticArc::ConstructUpToFivePoints(IPoint* from, IPoint* to, IPoint* third, IPoint* fourth, IPoint* fifth) {
    return MakeFrom({from, to, third, fourth, fifth}, reference_, [&] {
        IPoint* const given[] = {from, to, third, fourth, fifth};
        WKSPoint points[5];
        size_t count = 0;
        // Stops at the first point that is null or empty, and what follows it is ignored even if
        // usable.
        for (; count < 5 && given[count]; ++count) {
            points[count] = PositionOf(given[count], reference_.Get());
            if (ZEPH::IsEmpty(points[count])) break;
        }
        if (count == 0) return SetEmpty();
        const ToleranceScope tolerances(reference_.Get(), MaxDimension(EnvelopeOf({points, count})));
        IPoint* const end = count > 1 ? to : from;
        // Back to where it started: the whole ellipse.
        const bool isFull = count > 1 && tolerances.xy >= Distance(points[0], points[1]);
        // `to` repeats `from` here and is dropped: of the points 0, 1, 2, 3 the fit gets 0, 2, 3.
        // The copy uses the old count, which is lowered afterwards.
        if (isFull) std::copy(points + 2, points + count--, points + 1);
        // Read before the core is replaced, to hand the former direction to the fit. An empty arc
        // counts as clockwise.
        const bool turnsLeft = !core_.IsEmpty() && core_.IsCounterClockwise();
        return Take(FitEllipticArc({points, count}, isFull, turnsLeft).arc, from, end);
    });
}

HRESULT EllipticArc::ConstructQuarterEllipse(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise) {
    if (!from || !to) return E_POINTER;
    return MakeFrom({from, to}, reference_, [&] {
        const WKSPoint p = PositionOf(from, reference_.Get()), q = PositionOf(to, reference_.Get());
        const ToleranceScope tolerances(reference_.Get(), Distance(p, q));
        Take(QuarterEllipse(p, q, counterClockwise != VARIANT_FALSE, tolerances.xy), from, to);
        // Success is judged by the core that Take has left: an empty one means that no quarter
        // ellipse could be made from these ends.
        return core_.IsEmpty() ? E_FAIL : S_OK;
    });
}

HRESULT EllipticArc::ConstructTwoPointsEnvelope(IPoint* from, IPoint* to, IEnvelope* envelope,
                                                ArcOrientation orientation) {
    if (!from || !to || !envelope) return E_POINTER;
    return MakeFrom({from, to, envelope}, reference_, [&] {
        const WKSEnvelope rectangle = RectOf(EnvelopeIn(envelope, reference_.Get()).Get());
        const ToleranceScope tolerances(reference_.Get(), MaxDimension(rectangle));
        const auto arc = EllipticArcWithin(rectangle, PositionOf(from, reference_.Get()),
                                           PositionOf(to, reference_.Get()), orientation, tolerances.xy);
        if (!arc.IsEmpty()) return Take(arc, from, to);
        // If no arc within the rectangle fits the ends, a quarter ellipse takes its place and the
        // rectangle no longer matters. Every orientation other than Clockwise, minor and major
        // included, then runs counterclockwise.
        return ConstructQuarterEllipse(from, to, ToVariantBool(orientation != ArcOrientation::Clockwise));
    });
}

}  // namespace ZEPH
