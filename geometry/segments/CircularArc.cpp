/*
 * Reads and changes a circular arc by its points, angles, radius, chord height and direction. The
 * whole shape is in core_, and its form decides which questions have an answer: NeedCircle turns
 * away empty arcs and lines before a centre or an angle is used. Setters for radius, angles and
 * height replace the core with a newly computed one, so that centre, ends and sweep stay in step.
 * Attribute values are worked out from the old sweep, and so before that step.
 */
#include "geometry/segments/CircularArc.h"

#include "geometry/base/MixedReferences.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kCircularArcClass = RowOf<CircularArc>();

CircularArc::CircularArc() = default;
CircularArc::CircularArc(const CircularArcCore& core, ISpatialReference* reference,
                         const SegmentAttributeBlock& attributes)
    : CircularArcConstructionLayer(core, reference, attributes) {}
CircularArc::~CircularArc() = default;

using std::numbers::pi;
using Form = CircularArcCore::Form;

// These leave the arc empty, and are no failures to those who only look for failures.
static constexpr Failure kNoSuchRadius{GEOMETRY_S_UNSUITABLE_RADIUS, 241}, kNoSuchAngle{GEOMETRY_S_INVALID_ANGLE, 235};
static constexpr Failure kNoHeightOverAPoint{GEOMETRY_S_UNSUITABLE_CHORD, 237};

// Leaves room for rounding in a full turn. An angle of 2 pi + 1e-10 is accepted and then cut to 2
// pi, while 2 pi + 1e-6 is refused.
static constexpr double kMostAngle = 2 * pi + 1e-9;

HRESULT CircularArc::Take(const CircularArcCore& core, IPoint* from, IPoint* to) {
    // One coordinate that is NaN or infinite makes the sum so, and a single test covers all four.
    if (!std::isfinite(core.from.x + core.from.y + core.to.x + core.to.y)) {
        SetEmpty();
        return Report<IConstructCircularArc>(kUnsuitableParameters);
    }
    return CircularArcShell::Take(core, from, to);
}

// ICurve3

HRESULT CircularArc::QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    if (!point || core_.IsEmpty() || core_.form == Form::Line) {
        return SegmentObject::QueryPoint(extension, distance, asRatio, point);
    }
    const auto tolerances = PositionScope();
    const double length = core_.Length(), way = asRatio ? distance * length : distance;
    // Within the tolerance of an end, the ratio 0 or 1 is asked for instead, so the answer is the
    // end itself and not a point computed close to it.
    if (tolerances.xy >= std::abs(way)) return SegmentObject::QueryPoint(extension, 0, VARIANT_TRUE, point);
    if (tolerances.xy >= std::abs(way - length)) return SegmentObject::QueryPoint(extension, 1, VARIANT_TRUE, point);
    // What goes on from here is a real distance on an arc without length. A ratio times length 0
    // is 0, and the test for the start has already answered it.
    if (length > 0 || !HasValue(way)) return SegmentObject::QueryPoint(extension, distance, asRatio, point);

    // Without length it has no ratios, but still its tangents.
    const double end = way < 0 ? 0 : 1;
    // Without the matching flag the answer stays at the point. With it, a way of -3 leads to from
    // - 3 * DirectionAt(0).
    const bool runsOn = extension & (way < 0 ? ExtendTangentAtStart : ExtendTangentAtEnd);
    const WKSPoint position = runsOn ? core_.from + way * core_.DirectionAt(end) : core_.from;
    return PutResult(point, position, reference_.Get(), RecordAt(end));
}

HRESULT CircularArc::QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                                  ILine* tangent) {
    // A tangent of length 0 has no direction. The line is still prepared with the arc's reference
    // and attribute presence before the undefined result is reported.
    if (length != 0) return SegmentObject::QueryTangent(extension, distance, asRatio, length, tangent);
    if (!tangent) return E_POINTER;
    const HRESULT result = PrepareResult(tangent, reference_.Get(), attributes_.from.presence);
    return Failed(result) ? result : ReportUndefined();
}

// IZEPHSegment2

HRESULT CircularArc::QueryCurveRecordEx(VARIANT_BOOL withInteriorPoint, void* record, uint32_t* size) {
    // The buffer must have room for CircularArcCore::kRecordSize bytes. The size is only written,
    // not read as a limit.
    if (!record || !size) return E_POINTER;
    core_.WriteRecord(static_cast<uint8_t*>(record), withInteriorPoint != VARIANT_FALSE);
    *size = CircularArcCore::kRecordSize;
    return S_OK;
}

// IClone

HRESULT CircularArc::Assign(IClone* source) {
    const HRESULT result = AssignValues(source);
    if (Succeeded(result)) core_.interior = kEmptyPoint;  // only a clone goes by the same point
    return result;
}

// ICircularArc

HRESULT CircularArc::QueryCoordsOfArc(IPoint* center, IPoint* from, IPoint* to, VARIANT_BOOL* isCounterClockwise,
                                      VARIANT_BOOL* isMinor) {
    if (core_.IsEmpty()) return ReportEmpty();
    HRESULT result = from ? QueryFromPoint(from) : S_OK;
    if (result == S_OK && to) result = QueryToPoint(to);
    // Called even without a centre to fill, because it also tests for a circle. A line has its
    // ends written by now, then returns here with the flags untouched.
    if (result == S_OK) result = QueryCoordsByAngle(center, nullptr, nullptr, nullptr);
    if (result != S_OK) return result;
    if (isCounterClockwise) *isCounterClockwise = ToVariantBool(core_.IsCounterClockwise());
    if (isMinor) *isMinor = ToVariantBool(core_.IsMinor());
    return S_OK;
}

HRESULT CircularArc::PutCoordsOfArc(IPoint* center, IPoint* from, IPoint* to, ArcOrientation orientation) {
    if (!center || !from || !to) return E_POINTER;
    return MakeFrom({center, from, to}, reference_, [&] {
        const WKSPoint c = PositionOf(center, reference_.Get()), p = PositionOf(from, reference_.Get()),
                       q = PositionOf(to, reference_.Get());
        if (ZEPH::IsEmpty(p) || ZEPH::IsEmpty(q)) return SetEmpty();
        // The radius is the mean of both distances, so 4.9 and 5.1 give 5. It only sets the scale
        // of the tolerances.
        const double radius = (Distance(c, p) + Distance(c, q)) / 2, chord = Distance(p, q);
        const ToleranceScope tolerances(reference_.Get(), radius);

        // What the orientation leaves open stays as it was. A new arc is clockwise.
        bool isCounterClockwise = core_.form != Form::Empty && core_.form != Form::Line && core_.IsCounterClockwise();
        const bool isMinor = orientation == ArcOrientation::Minor;
        const bool goesBySize = isMinor || orientation == ArcOrientation::Major;
        if (orientation == ArcOrientation::Clockwise) isCounterClockwise = false;
        if (orientation == ArcOrientation::CounterClockwise) isCounterClockwise = true;
        // With both ends on the centre the arc shrinks to a point. An earlier arc or point keeps
        // its start angle and sweep. Anything else starts at angle 0 with no turn if minor, or
        // else a full one. If the result does not fit the orientation, its complement does.
        if (tolerances.xy >= Distance(c, p) && tolerances.xy >= Distance(c, q)) {
            const bool keepsAngles = core_.form == Form::Arc || core_.form == Form::Point;
            const double sweep = std::copysign(isMinor ? 0 : 2 * pi, isCounterClockwise ? 1 : -1);
            CircularArcCore point = keepsAngles ? PointArc(p, core_.FromAngle(), core_.sweep) : PointArc(p, 0, sweep);
            const bool fits =
                goesBySize ? point.IsMinor() == isMinor : point.IsCounterClockwise() == isCounterClockwise;
            if (!fits) point.Complement();
            return Take(point, from, to);
        }
        // Both halves of a circle are equally long.
        const double toLeft = Cross(q - p, c - p);
        // toLeft / chord is the distance of the centre from the chord. Multiplying instead of
        // dividing also works when the ends coincide.
        const bool isHalf = tolerances.xy * chord >= std::abs(toLeft);
        // From (1, 0) to (0, 1) about the origin, toLeft is 1: the centre lies to the left, so the
        // minor arc runs counter-clockwise and the major one clockwise.
        if (goesBySize && !isHalf) isCounterClockwise = (toLeft > 0) == isMinor;
        // Ends at distances 5 and 7 cannot lie on one circle about the given centre, so such input
        // takes the other construction.
        const bool isCenter = tolerances.xy >= std::abs(Distance(c, p) - Distance(c, q));
        const CircularArcCore arc = isCenter ? ArcKeepingCenter(c, p, q, isCounterClockwise, isMinor)
                                             : ArcAbout(c, p, q, isCounterClockwise, isMinor);
        return Take(arc, from, to);
    });
}

HRESULT CircularArc::QueryCoordsByAngle(IPoint* center, double* fromAngle, double* centralAngle, double* radius) {
    HRESULT result = NeedCircle();
    if (result == S_OK && center) result = QueryCenterPoint(center);
    if (result != S_OK) return result;
    if (fromAngle) *fromAngle = core_.FromAngle();
    if (centralAngle) *centralAngle = core_.sweep;
    if (radius) *radius = core_.radius;
    return S_OK;
}

HRESULT CircularArc::PutCoordsByAngle(IPoint* center, double fromAngle, double centralAngle, double radius) {
    if (!center) return E_POINTER;
    return MakeFrom({center}, reference_, [&] {
        const WKSPoint c = PositionOf(center, reference_.Get());
        // Emptied before the tests, so that a refused value leaves an empty arc and not the former
        // one.
        SetEmpty();
        if (ZEPH::IsEmpty(c)) return ReportEmpty();
        if (!std::isfinite(fromAngle) || !std::isfinite(centralAngle)) return Report<ICircularArc>(kInvalidAngle);
        if (!(radius >= 0 && std::isfinite(radius))) return Report<ICircularArc>(kNoSuchRadius);
        if (std::abs(centralAngle) > kMostAngle) return Report<ICircularArc>(kNoSuchAngle);
        return Take(ArcOfAngles(c, radius, fromAngle, Clamp(centralAngle, -2 * pi, 2 * pi)), nullptr, nullptr);
    });
}

HRESULT CircularArc::PutRadiusThroughPoint(IPoint* point) {
    if (!point) return E_POINTER;
    return AtBoundary([&] {
        const HRESULT result = NeedCircle();
        return result == S_OK ? PutRadius(Distance(core_.center, PositionOf(point, reference_.Get()))) : result;
    });
}

HRESULT CircularArc::QueryCenterPoint(IPoint* center) {
    if (!center) return E_POINTER;
    const HRESULT result = NeedCircle();
    // A centre has no attribute values of its own, but is marked for the same kinds as the arc's
    // start. Without a circle the point is written as empty, and the caller still gets the reason
    // unless the writing failed.
    VertexAttributeRecord none;
    none.presence = attributes_.from.presence;
    const HRESULT written = PutResult(center, result == S_OK ? core_.center : kEmptyPoint, reference_.Get(), none);
    return Failed(written) ? written : result;
}

HRESULT CircularArc::PutRadius(double radius) {
    if (core_.IsEmpty()) return ReportEmpty();
    if (core_.form == Form::Line) {
        // A line has no circle to resize, so it is bent into one. That can fail: no circle of
        // radius 4 passes through two ends that are 10 apart. The line then stays as it was,
        // whereas below a bad radius empties the arc.
        const auto arc = ArcOfRadius(core_.from, core_.to, true, std::abs(radius), true, PositionScope().xy);
        if (!arc) return Report<ICircularArc>(kUnsuitableParameters);
        core_ = *arc;
        return S_OK;
    }
    if (!(radius >= 0 && std::isfinite(radius))) {
        SetEmpty();
        return Report<ICircularArc>(kNoSuchRadius);
    }
    core_ = WithRadius(core_, radius);
    return S_OK;
}

// The other end stays where it is, and the moved one takes the values that lay there, or would have.
HRESULT CircularArc::PutEndAngle(double angle, bool movesFrom) {
    const HRESULT result = NeedCircle();
    if (result != S_OK) return result;
    if (!std::isfinite(angle)) return Report<ICircularArc>(kInvalidAngle);
    const WKSPoint direction{std::cos(angle), std::sin(angle)};
    // Only angles beyond half a turn are folded back, as 3 pi / 2 to -pi / 2. The others keep
    // their exact value.
    if (std::abs(angle) > pi) angle = Angle(direction);
    const double fromAngle = movesFrom ? angle : core_.FromAngle(), toAngle = movesFrom ? core_.ToAngle() : angle;
    const double side = core_.IsCounterClockwise() ? 1 : -1;
    double turn = side * WrapAngle(toAngle - fromAngle);  // the way that the arc goes
    const bool endsAreOne = std::abs(turn) < 1e-12;
    // Equal angles mean either no turn or a full one, and the arc's present size decides between
    // them.
    if (endsAreOne) turn = core_.IsMinor() ? 0 : 2 * pi;
    // A counter-clockwise arc from pi / 2 to 0 has a difference of -pi / 2, and so turns by 3 pi /
    // 2.
    if (turn < 0) turn += 2 * pi;

    if (ZEPH::HasAttributeValues(attributes_) && core_.sweep != 0) {
        // The ratio is the new end's place on the old arc. If a quarter grows to a half, share is
        // 2: the moved end lies at ratio 2, or at -1 if it is the start. A sweep of 0 would leave
        // nothing to divide by.
        const double share = turn / std::abs(core_.sweep), ratio = movesFrom ? 1 - share : share;
        const VertexAttributeRecord there = AttributesOfStretch(attributes_, ratio, ratio).from;
        PutValues(movesFrom ? attributes_.from : attributes_.to, there);
    }
    if (core_.form == Form::Point) {
        core_ = PointArc(core_.from, fromAngle, side * turn);
        return S_OK;
    }
    const WKSPoint fixed = movesFrom ? core_.to : core_.from;
    // Reusing the fixed end makes both ends identical to the last digit, which computing it from
    // the angle would not ensure.
    const WKSPoint end = endsAreOne ? fixed : core_.center + core_.radius * direction;
    core_ = ArcAbout(core_.center, movesFrom ? end : fixed, movesFrom ? fixed : end, side > 0, turn <= pi);
    return S_OK;
}

HRESULT CircularArc::PutFromAngle(double angle) { return PutEndAngle(angle, true); }
HRESULT CircularArc::PutToAngle(double angle) { return PutEndAngle(angle, false); }

HRESULT CircularArc::PutCentralAngle(double angle) {
    const HRESULT result = NeedCircle();
    if (result != S_OK) return result;
    if (!(std::abs(angle) <= kMostAngle)) return Report<ICircularArc>(kInvalidAngle);
    const double sweep = std::copysign(std::min(std::abs(angle), 2 * pi), core_.sweep);
    if (ZEPH::HasAttributeValues(attributes_) && core_.sweep != 0) {
        // Both sweeps have the same sign, so the ratio is not negative. Going from pi to pi / 2
        // gives 0.5, and the end takes the values from the middle.
        const double ratio = sweep / core_.sweep;
        PutValues(attributes_.to, AttributesOfStretch(attributes_, ratio, ratio).from);
    }
    const WKSPoint from = core_.from;
    core_ = ArcOfAngles(core_.center, core_.radius, core_.FromAngle(), sweep);
    // The start computed from centre and angle can differ in its last digits, so the stored one is
    // put back. After a full turn or none, the end has to be that same point.
    core_.from = from;
    if (std::abs(sweep) == 2 * pi || sweep == 0) core_.to = from;
    return S_OK;
}

HRESULT CircularArc::GetChordHeight(double* height) {
    if (!height) return E_POINTER;
    // A line has a chord height as well, so only an empty arc is turned away.
    if (core_.IsEmpty()) return ReportEmpty();
    *height = core_.height;
    return S_OK;
}

HRESULT CircularArc::PutChordHeight(double height) {
    if (core_.IsEmpty()) return ReportEmpty();
    if (height == 0) {
        // Height 0 flattens the arc into its chord. A point has no chord and stays a point.
        if (core_.form != Form::Point) core_ = StraightArc(core_.from, core_.to);
        return S_OK;
    }
    if (core_.from == core_.to) return Report<ICircularArc>(kNoHeightOverAPoint);
    if (!std::isfinite(height)) return Report<ICircularArc>(kUnsuitableParameters);
    // A positive height keeps the direction and a negative one reverses it. A line counts as
    // counter-clockwise here, so -2 bends it clockwise.
    const bool isCounterClockwise = (core_.form == Form::Line || core_.IsCounterClockwise()) == (height > 0);
    core_ = ArcOfHeight(core_.from, core_.to, isCounterClockwise, std::abs(height));
    return S_OK;
}

HRESULT CircularArc::IsCounterClockwise(VARIANT_BOOL* isCounterClockwise) {
    if (!isCounterClockwise) return E_POINTER;
    const HRESULT result = NeedCircle();
    return result == S_OK ? Answer(isCounterClockwise, core_.IsCounterClockwise()) : result;
}

HRESULT CircularArc::PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) {
    const HRESULT result = NeedCircle();
    // The direction is changed by taking the rest of the circle, so the size changes too: a
    // counter-clockwise quarter becomes a clockwise three quarters.
    if (result == S_OK && core_.IsCounterClockwise() != (isCounterClockwise != VARIANT_FALSE)) core_.Complement();
    return result;
}

HRESULT CircularArc::IsMinor(VARIANT_BOOL* isMinor) {
    if (!isMinor) return E_POINTER;
    const HRESULT result = NeedCircle();
    return result == S_OK ? Answer(isMinor, core_.IsMinor()) : result;
}

HRESULT CircularArc::PutIsMinor(VARIANT_BOOL isMinor) {
    const HRESULT result = NeedCircle();
    // This turns the direction round as well. To choose both, PutCoordsOfArc takes a centre and
    // ends.
    if (result == S_OK && core_.IsMinor() != (isMinor != VARIANT_FALSE)) core_.Complement();
    return result;
}

HRESULT CircularArc::Complement() {
    const HRESULT result = NeedCircle();
    if (result == S_OK) core_.Complement();
    return result;
}

}  // namespace ZEPH
