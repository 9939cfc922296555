/*
 * Translates between what callers say about an elliptic arc and core_, which describes it by an
 * ellipse, a parametric start angle and a signed sweep. Callers' angles are those seen from the
 * centre, so they are converted on the way in and out. Setters work out a tolerance, build a new
 * core and then store it; those that are given end points mostly finish in Take, which stores the
 * points' attributes too. Several setters empty the arc when they refuse their input, while others
 * leave it alone, so each one's order of checks matters.
 */
#include "geometry/EllipticArc.h"

#include "platform/foundation/Numbers.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kEllipticArcClass = RowOf<EllipticArc>();

using std::numbers::pi;

static constexpr Failure kUnsuitableAxes{GEOMETRY_E_UNSUITABLE_AXES, 236};
// Shared by both ways of splitting, so that a place beyond the end is refused alike.
static constexpr Failure kCutBeyondEnd = InvalidArgument(350);

// Callers know angles as they are seen from the centre. Whole turns stay.
static double SeenAngle(double ratio, double angle) {
    // atan2 knows only one turn, so just the wrapped difference is added to the angle. With ratio
    // 0.5, pi / 4 becomes 0.4636, and pi / 4 + 2 pi becomes 0.4636 + 2 pi.
    return angle + WrapAngle(std::atan2(ratio * std::sin(angle), std::cos(angle)) - angle);
}
static double ParametricAngle(double ratio, double seen) {
    // Without a minor axis only multiples of pi can be seen along the line. sin(pi) is not quite
    // zero in doubles, and atan2 with a zero second argument would turn that remainder into pi /
    // 2.
    if (ratio == 0 && std::abs(std::sin(seen)) < 1e-9) return pi * std::round(seen / pi);
    // The reverse of SeenAngle for ratios above zero; whole turns are kept the same way.
    return seen + WrapAngle(std::atan2(std::sin(seen), ratio * std::cos(seen)) - seen);
}

static bool AreAxes(double semiMajor, double ratio) {
    // NaN fails these comparisons. Zero is allowed for both: a major axis of zero makes a point, a
    // ratio of zero a line.
    return semiMajor >= 0 && std::isfinite(semiMajor) && ratio >= 0 && ratio <= 1;
}

// An axis within the tolerance is none, and two that differ by no more are one.
static Ellipse EllipseOf(const WKSPoint& center, double semiMajor, double ratio, double rotation, double tolerance) {
    // The point must be ruled out first: after that, a ratio just set to 0 can't be turned into 1
    // by the last test. With tolerance 0.001 and semiMajor 10, a ratio of 0.00005 becomes 0 and
    // 0.99995 becomes 1.
    if (tolerance >= semiMajor) return {center, 0, ratio, rotation};
    if (tolerance >= ratio * semiMajor) ratio = 0;
    if (tolerance >= (1 - ratio) * semiMajor) ratio = 1;
    return {center, semiMajor, ratio, rotation};
}

// Positions of the points are not looked at here; the core must already have its ends. Always
// returns S_OK, so setters can end with it.
HRESULT EllipticArc::Take(const EllipticArcCore& core, IPoint* from, IPoint* to) {
    const VertexAttributeRecord fromValues = AttributesOf(from), toValues = AttributesOf(to);
    core_ = core;
    PutValues(attributes_.from, fromValues);
    PutValues(attributes_.to, toValues);
    return S_OK;
}

// ICurve3

HRESULT EllipticArc::PutEnd(IPoint* point, bool movesFrom) {
    if (!point) return E_POINTER;
    // Moving one end needs an arc to begin with, so an empty arc is refused even when the point is
    // empty too. An empty point empties an existing arc.
    if (core_.IsEmpty()) return ReportEmpty();
    const WKSPoint p = PositionOf(point);
    if (ZEPH::IsEmpty(p)) return SetEmpty();
    core_ = WithEndAt(core_, p, movesFrom, Scope().xy);
    PutValues(movesFrom ? attributes_.from : attributes_.to, AttributesOf(point));
    return S_OK;
}

HRESULT EllipticArc::PutEndPoints(IPoint* from, IPoint* to) {
    if (!from || !to) return E_POINTER;
    const WKSPoint p = PositionOf(from), q = PositionOf(to);
    // Unlike in PutEnd, an empty arc is not refused but handed on to WithEnds.
    return ZEPH::IsEmpty(p) || ZEPH::IsEmpty(q) ? SetEmpty() : Take(WithEnds(core_, p, q), from, to);
}

// ISegment

// What callers know as the parameter is the parametric angle.
HRESULT EllipticArc::ParameterToLengthRatio(double angle, double* ratio) {
    // An empty arc gives both a failure and kNoValue in the result.
    if (!ratio) return E_POINTER;
    *ratio = core_.IsEmpty() ? kNoValue : core_.RatioAt(core_.Reach(core_.OnWay(angle), Extension::CurveAtEnd));
    return core_.IsEmpty() ? ReportEmpty() : S_OK;
}

// A cut at the very end leaves one piece.
HRESULT EllipticArc::SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) {
    if (!fromPart || !toPart) return E_POINTER;
    *fromPart = *toPart = nullptr;
    if (core_.IsEmpty()) return ReportEmpty();
    const double length = core_.Length(), place = asRatio ? distance * length : distance, tolerance = Scope().xy;
    // A tolerance longer than the arc would make every place count as the end, so it is dropped
    // then. With length 10 and tolerance 0.001, places from 9.999 to 10.001 give the whole arc,
    // and 10.002 is refused.
    const double slack = tolerance > length ? 0 : tolerance;
    // Written as a negation so that NaN is refused as well.
    if (!(place >= 0 && place <= length + slack)) return Report<ISegment>(kCutBeyondEnd);
    if (place < length - slack) return SegmentObject::SplitAtDistance(distance, asRatio, fromPart, toPart);
    // The copy goes out as fromPart with its reference handed to the caller; toPart stays null
    // although the call succeeds.
    return AtBoundary([&] {
        *fromPart = Create<EllipticArc>(core_, reference_.Get(), attributes_).Detach();
        return S_OK;
    });
}

HRESULT EllipticArc::SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                         ISegment** pieces) {
    // A null count or an empty arc is left to the base class. The factor 1 + 1e-9 allows for
    // rounding in a first piece meant to take up the whole length.
    if (count && !core_.IsEmpty() &&
        !(first >= 0 && step > 0 && first <= (asRatio ? 1 : core_.Length()) * (1 + 1e-9) + Scope().xy)) {
        *count = 0;
        return Report<ISegment>(kCutBeyondEnd);
    }
    return SegmentObject::SplitDivideByLength(first, step, asRatio, count, pieces);
}

// IZEPHSegment2

HRESULT EllipticArc::ChordCountForDeviation(double maxDeviation, int32_t* count) {
    if (!count) return E_POINTER;
    *count = 0;
    if (!(maxDeviation > 0)) return Report<IZEPHSegment>(InvalidArgument(328));
    if (core_.IsEmpty()) return Report<IZEPHSegment>(kEmptyGeometry);
    // A full turn along a line reverses at most twice, which makes three straight pieces.
    if (core_.IsPoint() || core_.IsLine()) return Give(count, core_.IsPoint() ? 1 : 3);
    // Room for vertices, more than are needed.
    const double sweep = std::abs(core_.sweep), least = core_.IsMinor() ? 2 : 3;
    // A chord over the angle t leaves a circle of radius 1 by 2 sin²(t / 4), so a height h allows
    // t = 4 asin(sqrt(h / 2)). For a full circle and h = 0.01 that is 0.283, hence 23 chords, and
    // 2 * 23 + 16 = 62 is returned. When densifying by angle, maxDeviation is itself the angle of
    // a step.
    const double height = maxDeviation / core_.ellipse.semiMajor;
    const double most = ThreadSettings::Current().densifyByAngle ? std::ceil(sweep / maxDeviation)
                        : height <= 1 ? 2 * std::ceil(sweep / (4 * std::asin(std::sqrt(height / 2)))) + 16 : 0;
    // Clamping comes before the cast, since converting a double beyond the range of int32_t is
    // undefined. It also lifts the 0 of a very coarse deviation to the least count.
    return Give(count, static_cast<int32_t>(Clamp(most, least, std::numeric_limits<int32_t>::max())));
}

// IProximityOperator

HRESULT EllipticArc::QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) {
    // Null arguments and empty arcs go on to the base class, which answers for them.
    if (query && nearest && !core_.IsEmpty() && (core_.IsLine() || core_.IsPoint())) return E_NOTIMPL;
    return SegmentObject::QueryNearestPoint(query, extension, nearest);
}

// IEllipticArc

HRESULT EllipticArc::QueryCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to,
                                 double* rotation, double* ratio, VARIANT_BOOL* isCounterClockwise,
                                 VARIANT_BOOL* isMinor) {
    const Ellipse& ellipse = core_.ellipse;
    // Relative coordinates have the centre as origin and the major axis as x axis. The centre
    // itself is given in plain coordinates either way.
    const auto seen = [&](const WKSPoint& p) {
        return relativeToAxis ? ZEPH::Rotate(p - ellipse.center, -ellipse.rotation) : p;
    };
    if (center) QueryCenterPoint(center);
    if (from) PutResult(from, seen(core_.from), reference_.Get(), attributes_.from);
    if (to) PutResult(to, seen(core_.to), reference_.Get(), attributes_.to);
    // The points have been filled by now, even for an empty arc; the numbers and flags below are
    // then left untouched.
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
    const WKSPoint c = PositionOf(center);
    // Captures rotation by reference, so both ends have to be placed before rotation is adjusted
    // for a ratio above 1.
    const auto placed = [&](const WKSPoint& p) { return relativeToAxis ? c + ZEPH::Rotate(p, rotation) : p; };
    const WKSPoint p = placed(PositionOf(from)), q = placed(PositionOf(to));
    // The tolerance follows the size of the new arc, not that of the one being replaced.
    const double size = std::max(Distance(c, p), Distance(c, q));
    const ToleranceScope tolerances(reference_.Get(), size);

    // What the orientation leaves open stays as it was. A new arc is clockwise.
    const bool isHalf = 2 * tolerances.xy >= ZEPH::Length(p + q - 2 * c);
    if ((orientation == ArcOrientation::Major && p == q) ||
        (isHalf && p != q && orientation > ArcOrientation::CounterClockwise)) {
        const bool wasCounterClockwise = !core_.IsEmpty() && core_.IsCounterClockwise();
        orientation = wasCounterClockwise ? ArcOrientation::CounterClockwise : ArcOrientation::Clockwise;
    }
    // A ratio of 2 at rotation 0 becomes 0.5 at pi / 2, the same ellipse described from its longer
    // axis.
    if (ratio > 1) {                               // the other axis is the major one
        ratio = 1 / ratio;
        rotation += pi / 2;
    }
    std::optional<Ellipse> ellipse;
    // The sum is finite only if size and rotation both are, and a NaN ratio fails the comparisons.
    if (ratio >= 0 && ratio <= 1 && std::isfinite(size + rotation)) {
        ellipse = tolerances.xy >= size ? Ellipse{c, 0, ratio, rotation}
                                        : EllipseThrough(c, p, q, rotation, ratio, tolerances.xy);
    }
    // The former arc is given up before the failure is reported, so callers do not keep the old
    // shape.
    if (!ellipse) {
        SetEmpty();
        return Report<IEllipticArc>(kUnsuitableParameters);
    }
    return Take(ArcOfEllipse(*ellipse, p, q, orientation), from, to);
}

HRESULT EllipticArc::QueryCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double* fromAngle,
                                        double* centralAngle, double* rotation, double* semiMajor, double* ratio) {
    if (center) QueryCenterPoint(center);
    if (core_.IsEmpty()) return ReportNone();
    // Results of the two calls are ignored, as the pointers and the arc have been checked. The
    // central angle is a difference, so the rotation has no part in it.
    if (fromAngle) GiveAngle(fromAngle, 0, relativeToAxis);
    if (centralAngle) GetCentralAngle(centralAngle);
    if (rotation) *rotation = core_.ellipse.rotation;
    if (semiMajor) *semiMajor = core_.ellipse.semiMajor;
    if (ratio) *ratio = core_.ellipse.ratio;
    return S_OK;
}

HRESULT EllipticArc::PutCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double fromAngle,
                                      double centralAngle, double rotation, double semiMajor, double ratio) {
    if (!center) return E_POINTER;
    const WKSPoint c = PositionOf(center);
    DropAttributeBlock();
    // Emptied before the input is checked, so every refusal from here on leaves an empty arc.
    SetEmpty();
    if (ZEPH::IsEmpty(c)) return ReportNone();
    if (!AreAxes(semiMajor, ratio)) return Report<IEllipticArc>(kUnsuitableAxes);
    const double tolerance = ToleranceScope(reference_.Get(), 4 * semiMajor).xy;
    // The angle that half the tolerance spans at the end of the major axis: 0.001 and 10 give
    // 0.00005. Sweeps this close to a full turn, on either side, become exactly one. A point has
    // no radius to divide by, hence the 1.
    const double slack = tolerance / 2 / (semiMajor > 0 ? semiMajor : 1), extent = std::abs(centralAngle);
    if (!std::isfinite(fromAngle + rotation) || !(extent <= 2 * pi + slack)) return Report<IEllipticArc>(kInvalidAngle);

    const Ellipse ellipse = EllipseOf(c, semiMajor, ratio, rotation, tolerance);
    // The ratio is that of the ellipse, which EllipseOf may have set to 0 or 1, not the one passed
    // in.
    const double seen = relativeToAxis ? fromAngle : fromAngle - rotation, start = ParametricAngle(ellipse.ratio, seen);
    // Both ends are converted and then subtracted, as equal seen angles do not span equal
    // parametric ones. With ratio 0.5, a central angle of pi / 4 from 0 gives a sweep of 1.107.
    const double sweep = extent >= 2 * pi - slack ? std::copysign(2 * pi, centralAngle)
                                                  : ParametricAngle(ellipse.ratio, seen + centralAngle) - start;
    core_ = ArcOfEllipse(ellipse, start, sweep);
    return S_OK;
}

HRESULT EllipticArc::GetCenterPoint(IPoint** center) {
    return NewPoint([](EllipticArc& self, IPoint* made) { return self.QueryCenterPoint(made); }, center);
}

HRESULT EllipticArc::QueryCenterPoint(IPoint* center) {
    if (!center) return E_POINTER;
    // The centre is no vertex, so it takes over only the presence of the start's attributes, not
    // their values.
    VertexAttributeRecord none;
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

HRESULT EllipticArc::PutAxes(double semiMajor, double ratio) {
    if (core_.IsEmpty()) return ReportNone();
    if (!AreAxes(semiMajor, ratio)) {
        SetEmpty();
        return Report<IEllipticArc>(kUnsuitableAxes);
    }
    // Made for the larger of the old and the new ellipse.
    const ToleranceScope tolerances(reference_.Get(), 2 * std::max(semiMajor, core_.ellipse.semiMajor));
    const Ellipse& old = core_.ellipse;
    // Parametric start and sweep stay, so the ends move with the axes and their seen angles
    // change: with the ratio going from 1 to 0.5, a start seen at pi / 4 is then seen at 0.4636.
    // The reference old points into core_ and must not be used after this.
    core_ = ArcOfEllipse(EllipseOf(old.center, semiMajor, ratio, old.rotation, tolerances.xy), core_.AngleAt(0),
                         core_.sweep);
    return S_OK;
}

HRESULT EllipticArc::GiveAngle(double* angle, double parameter, VARIANT_BOOL relativeToAxis) const {
    if (!angle) return E_POINTER;
    if (core_.IsEmpty()) return ReportNone();
    // Converted first and rotated afterwards, since the ratio acts along the axes. Wrapping drops
    // whole turns.
    const double seen = SeenAngle(core_.ellipse.ratio, core_.AngleAt(parameter));
    *angle = WrapAngle(relativeToAxis ? seen : seen + core_.ellipse.rotation);
    return S_OK;
}

// The other end stays where it is.
HRESULT EllipticArc::PutEndAngle(double angle, VARIANT_BOOL relativeToAxis, bool movesFrom) {
    if (core_.IsEmpty()) return ReportNone();
    if (!std::isfinite(angle)) return Report<IEllipticArc>(kInvalidAngle);
    const Ellipse& ellipse = core_.ellipse;
    const double moved = ParametricAngle(ellipse.ratio, relativeToAxis ? angle : angle - ellipse.rotation);
    const double start = movesFrom ? moved : core_.AngleAt(0), end = movesFrom ? core_.AngleAt(1) : moved;
    // The way from start to end in the arc's own direction, brought into 0 to 2 pi.
    // Counterclockwise from 0 to 3 pi / 2, remainder gives -pi / 2, and adding a turn restores 3
    // pi / 2.
    double extent = std::remainder(core_.IsCounterClockwise() ? end - start : start - end, 2 * pi);
    if (extent < 0) extent += 2 * pi;
    const double slack = Scope().xy / (core_.IsPoint() ? 1 : ellipse.semiMajor);
    // An extent near zero and one near a full turn both bring the ends together, so the angle
    // can't tell them apart. The arc as it was decides: a minor one shrinks to nothing, another
    // becomes the whole ellipse.
    const bool isOnePlace = slack >= extent || slack >= 2 * pi - extent;
    if (isOnePlace) extent = core_.IsMinor() ? 0 : 2 * pi;

    EllipticArcCore arc = ArcOfEllipse(ellipse, start, std::copysign(extent, core_.sweep));
    // Refers into core_, so the new arc is built separately and assigned last. Putting the old
    // coordinates back keeps the fixed end from drifting by rounding.
    const WKSPoint& fixed = movesFrom ? core_.to : core_.from;
    const WKSPoint place = isOnePlace ? fixed : movesFrom ? arc.from : arc.to;
    arc.PutEnds(movesFrom ? place : fixed, movesFrom ? fixed : place);
    core_ = arc;
    return S_OK;
}

HRESULT EllipticArc::GetCentralAngle(double* angle) {
    if (!angle) return E_POINTER;
    if (core_.IsEmpty()) return ReportNone();
    // SeenAngle keeps whole turns, so the difference has the right sign and may exceed pi.
    const double ratio = core_.ellipse.ratio;
    *angle = core_.IsFull() ? core_.sweep : SeenAngle(ratio, core_.AngleAt(1)) - SeenAngle(ratio, core_.AngleAt(0));
    return S_OK;
}

HRESULT EllipticArc::PutCentralAngle(double angle) {
    if (core_.IsEmpty()) return ReportNone();
    // Only the size of the angle counts; the direction stays that of the arc, whatever the sign.
    const double extent = std::abs(angle), start = core_.AngleAt(0);
    if (!(extent <= 2 * pi)) return Report<IEllipticArc>(kInvalidAngle);
    const Ellipse& ellipse = core_.ellipse;
    // The angle is added as seen from the centre and then converted back, because the sweep is
    // parametric.
    const double end =
        ParametricAngle(ellipse.ratio, SeenAngle(ellipse.ratio, start) + std::copysign(extent, core_.sweep));
    const bool isFull = extent == 2 * pi;
    EllipticArcCore arc =
        ArcOfEllipse(ellipse, start, std::copysign(isFull ? 2 * pi : std::abs(end - start), core_.sweep));
    // The start keeps its exact coordinates, and a full or zero angle ends exactly there.
    arc.PutEnds(core_.from, isFull || extent == 0 ? core_.from : arc.to);
    core_ = arc;
    return S_OK;
}

HRESULT EllipticArc::PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) {
    // Any nonzero value counts as true. An empty arc never stays, so it reaches Complement, which
    // reports it.
    const bool stays = !core_.IsEmpty() && core_.IsCounterClockwise() == (isCounterClockwise != VARIANT_FALSE);
    return stays ? S_OK : Complement();
}

HRESULT EllipticArc::PutIsMinor(VARIANT_BOOL isMinor) {
    // As both setters work through Complement, setting one can change what the other property
    // answers.
    const bool stays = !core_.IsEmpty() && core_.IsMinor() == (isMinor != VARIANT_FALSE);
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
    WKSEnvelope rectangle = kEmptyEnvelope;
    envelope->QueryWKSCoords(&rectangle);
    if (ZEPH::IsEmpty(rectangle)) return Report<IConstructEllipticArc>(InvalidArgument(351));
    const double width = Width(rectangle), height = Height(rectangle), size = std::max(width, height);
    const ToleranceScope tolerances(reference_.Get(), size);
    const bool isUpright = height > width;
    // The major axis lies along the longer side: 4 by 2 gives semiMajor 2, ratio 0.5 and rotation
    // 0. The ratio 1 for size 0 avoids dividing zero by zero.
    const Ellipse ellipse = EllipseOf(Center(rectangle), size / 2, size > 0 ? std::min(width, height) / size : 1,
                                      isUpright ? pi / 2 : 0, tolerances.xy);
    // The top is at pi / 2 when the major axis lies flat, but at 0 when it points upwards.
    core_ = ArcOfEllipse(ellipse, isUpright ? 0 : pi / 2, -2 * pi);
    return S_OK;
}

HRESULT EllipticArc::ConstructUpToFivePoints(IPoint* from, IPoint* to, IPoint* third, IPoint* fourth, IPoint* fifth) {
    IPoint* const given[] = {from, to, third, fourth, fifth};
    WKSPoint points[5];
    size_t count = 0;
    // Stops at the first null or empty point; points after it are ignored.
    for (; count < 5 && given[count]; ++count) {
        points[count] = PositionOf(given[count]);
        if (ZEPH::IsEmpty(points[count])) break;
    }
    if (count == 0) return SetEmpty();
    const ToleranceScope tolerances(reference_.Get(), MaxDimension(EnvelopeOf({points, count})));
    // Back to where it started: the whole ellipse.
    const bool isFull = count > 1 && tolerances.xy >= Distance(points[0], points[1]);
    // The repeated point is dropped by moving the later ones down: 0, 1, 2, 3 become 0, 2, 3, and
    // the count falls to 3.
    if (isFull) std::copy(points + 2, points + count--, points + 1);
    // The direction of the former arc is handed to the fitting; an empty arc passes clockwise.
    const bool turnsLeft = !core_.IsEmpty() && core_.IsCounterClockwise();
    // With one place for both ends, the attributes of the first point serve for both.
    return Take(FitEllipticArc({points, count}, isFull, turnsLeft).arc, from, isFull || count < 2 ? from : to);
}

HRESULT EllipticArc::ConstructQuarterEllipse(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise) {
    if (!from || !to) return E_POINTER;
    const WKSPoint p = PositionOf(from), q = PositionOf(to);
    const ToleranceScope tolerances(reference_.Get(), Distance(p, q));
    const bool exists = std::isfinite(Distance(p, q));
    // Without finite positions an empty core is stored, so the failure leaves no old shape behind.
    Take(exists ? QuarterEllipse(p, q, counterClockwise != VARIANT_FALSE, tolerances.xy) : EllipticArcCore{}, from, to);
    return exists ? S_OK : E_FAIL;
}

HRESULT EllipticArc::ConstructTwoPointsEnvelope(IPoint* from, IPoint* to, IEnvelope* envelope,
                                                ArcOrientation orientation) {
    if (!from || !to || !envelope) return E_POINTER;
    WKSEnvelope rectangle = kEmptyEnvelope;
    envelope->QueryWKSCoords(&rectangle);
    const EllipticArcCore arc = EllipticArcWithin(rectangle, PositionOf(from), PositionOf(to), orientation);
    if (!arc.IsEmpty()) return Take(arc, from, to);
    // When no arc fits the rectangle, a quarter ellipse takes its place, counterclockwise for
    // every orientation other than Clockwise.
    return ConstructQuarterEllipse(from, to, ToVariantBool(orientation != ArcOrientation::Clockwise));
}

}  // namespace ZEPH
