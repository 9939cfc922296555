/*
 * Keeps a cubic Bézier curve as four points, with attributes for its two ends, and serves it
 * through the segment and curve interfaces. Indexes 0 and 3 are the ends and carry attributes; 1
 * and 2 are the controls and have only a position. Setters work out new points beside the old core
 * and then store them as a whole. Calls that take a SAFEARRAY unpack it and go on to those with
 * plain pointers.
 */
#include "geometry/BezierCurve.h"

#include <array>

#include "runtime/ClassTable.h"
#include "spatialref/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

const ClassRow kBezierCurveClass = RowOf<BezierCurve>();

static constexpr Failure kUndefinedControlPoint = InvalidArgument(329);

// Also refuses infinite coordinates. Callers ask for empty points first, since those get a
// different answer.
static bool IsFinite(const WKSPoint& p) { return std::isfinite(p.x) && std::isfinite(p.y); }

// The order is that of the indexes 0 to 3 in the interface. Only points go over, so a core built
// again from them has lost its locks on tangents.
static std::array<WKSPoint, 4> PointsOf(const BezierCore& core) {
    return {core.from, core.fromControl, core.toControl, core.to};
}
static BezierCore CurveOf(const std::array<WKSPoint, 4>& points) {
    return {points[0], points[1], points[2], points[3]};
}

// ICurve3

// The control beside the end follows it.
static BezierCore WithStartAt(const BezierCore& core, const WKSPoint& p, double tolerance) {
    // All four points fall together on p. When the other end is put later, the curve is still no
    // longer than the tolerance, and the next line makes it straight.
    if (core.IsEmpty()) return {p, p, p, p};
    if (core.IsNoLongerThan(tolerance)) return BezierCore::Straight(p, core.to);
    // With a start at (0, 0) and its control at (1, 2), moving the start to (3, 0) takes the
    // control to (4, 2). The curve leaves in the same direction as before, and its other half
    // stays.
    return {p, core.fromControl + (p - core.from), core.toControl, core.to};
}

HRESULT BezierCurve::PutEnd(IPoint* point, bool movesFrom) {
    if (!point) return E_POINTER;
    const WKSPoint p = PositionOf(point);
    // An empty point changes nothing, and S_FALSE tells the caller so.
    if (ZEPH::IsEmpty(p)) return S_FALSE;
    // The first point put into an empty curve also decides its spatial reference; later ones leave
    // it alone.
    if (core_.IsEmpty()) {
        ComPtr<ISpatialReference> reference;
        point->GetSpatialReference(reference.Receive());
        PutSpatialReference(reference.Get());
    }
    BezierCore next = core_;
    // WithStartAt knows only the start. To move the end, the curve is turned round, changed, and
    // turned back.
    if (!movesFrom) next.Reverse();
    next = WithStartAt(next, p, Scope().xy);
    if (!movesFrom) next.Reverse();
    PutValues(movesFrom ? attributes_.from : attributes_.to, AttributesOf(point));
    Take(next);
    return S_OK;
}

// The curve keeps its form, turned and scaled.
HRESULT BezierCurve::PutEndPoints(IPoint* from, IPoint* to) {
    if (!from || !to) return E_POINTER;
    const WKSPoint a = PositionOf(from), b = PositionOf(to);
    // Two empty points change nothing; with one, only the other end moves, by the rule of PutEnd.
    if (ZEPH::IsEmpty(a) && ZEPH::IsEmpty(b)) return S_OK;
    if (ZEPH::IsEmpty(b)) return PutFromPoint(from);
    if (ZEPH::IsEmpty(a)) return PutToPoint(to);
    PutValues(attributes_.from, AttributesOf(from));
    PutValues(attributes_.to, AttributesOf(to));
    // Stays like this, with the controls in their old places, if the old curve is closed or the
    // new ends are equal: there is then no chord to take a turn and a scale from.
    BezierCore next{a, core_.fromControl, core_.toControl, b};
    if (core_.IsEmpty()) {
        next = BezierCore::Straight(a, b);
    } else if (!core_.IsClosed(Scope()) && core_.from != core_.to && a != b) {
        const WKSPoint old = core_.to - core_.from, chord = b - a;
        // Dividing by the squared length puts the scale into both numbers. An old chord (10, 0)
        // and a new one (0, 20) give cosine 0 and sine 2: a quarter turn to the left, and twice
        // the size. A control 3 along the old chord then lies 6 along the new one. The condition
        // above keeps the divisor from being zero.
        const double cosine = Dot(old, chord) / SquaredLength(old), sine = Cross(old, chord) / SquaredLength(old);
        const auto follow = [&](const WKSPoint& control) {
            const WKSPoint way = control - core_.from;
            return a + cosine * way + sine * LeftNormal(way);
        };
        next.fromControl = follow(core_.fromControl);
        next.toControl = follow(core_.toControl);
    }
    Take(next);
    return S_OK;
}

HRESULT BezierCurve::QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                           double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) {
    // Extending both ends is refused for this kind of curve. A null query is left to the base
    // method.
    if (query && extension & Extension::BothCurves) return Report<IBezierCurve>(kUnsuitableParameters);
    return SegmentObject::QueryPointAndDistance(extension, query, asRatio, nearest, distanceAlong, distanceFrom,
                                                rightSide);
}

// ITopologicalSegment2

HRESULT BezierCurve::IsCounterClockwise(VARIANT_BOOL* isCounterClockwise) {
    // Decided by the turn at the first control; the end has no part in it. (0, 0), (1, 0), (1, 1)
    // turns left and gives true, three points in line give false.
    return Answer(isCounterClockwise, Orientation(core_.from, core_.fromControl, core_.toControl) > 0);
}

// IClone

HRESULT BezierCurve::Assign(IClone* source) {
    // Must come first: assigning a curve to itself would otherwise clear its locks below.
    if (source == static_cast<IClone*>(this)) return S_OK;
    const HRESULT result = SegmentObject::Assign(source);
    // Locks on tangents do not go over to a copy.
    if (Succeeded(result)) core_.keepsFromTangent = core_.keepsToTangent = false;
    return result;
}

// IBezierCurve3, IBezierCurveGEN

HRESULT BezierCurve::QueryControlPoints(IPoint* const* points) {
    if (!points) return E_POINTER;
    // Stops at the first failure; points before it are already filled.
    for (int32_t i = 0; i < 4; ++i) {
        const HRESULT result = QueryControlPoint(i, points[i]);
        if (Failed(result)) return result;
    }
    return S_OK;
}

// Takes one to four points and fills in those that are missing; points after the fourth are
// ignored.
HRESULT BezierCurve::PutControlPoints(int32_t count, IPoint* const* points) {
    if (!points) return E_POINTER;
    if (count <= 0) return Report<IBezierCurve>(kEmptyGeometry);
    const int32_t given = std::min(count, 4);
    // Looks for null pointers in a loop of its own, before anything is changed.
    for (int32_t i = 0; i < given; ++i) {
        if (!points[i]) return E_POINTER;
    }
    ComPtr<ISpatialReference> reference;
    std::array<WKSPoint, 4> places;
    for (int32_t i = 0; i < given; ++i) {
        ComPtr<ISpatialReference> own;
        points[i]->GetSpatialReference(own.Receive());
        if (i == 0) reference = own;
        // Compared with the first point's reference only, and only where both have one. If the
        // first has none, the curve gets none.
        if (reference && own && !SpatialReferencesEqual(reference.Get(), own.Get()))
            return Report<IBezierCurve>(kDifferentSpatialReferences);
        places[i] = PositionOf(points[i]);
        if (ZEPH::IsEmpty(places[i])) return Report<IBezierCurve>(kEmptyGeometry);
        // An empty point above leaves the curve as it was, but an infinite or undefined coordinate
        // empties it.
        if (IsFinite(places[i])) continue;
        SetEmpty();
        return Report<ICurve2>(kUndefinedControlPoint);
    }
    // The last one given is the end; those that are missing are spread evenly before it.
    const int32_t last = std::max(given - 2, 0);
    // Has to come before the loop, which writes over the place the end was read from. Given (0, 0)
    // and (9, 0), last is 0, the end moves to index 3, the step is (3, 0), and the controls become
    // (3, 0) and (6, 0). Three points put the second control midway between the first control and
    // the end; one point makes all four equal; with four the loop does not run.
    places[3] = places[given - 1];
    const WKSPoint step = (1.0 / (3 - last)) * (places[3] - places[last]);
    for (int32_t i = last + 1; i < 3; ++i) places[i] = places[i - 1] + step;

    PutValues(attributes_.from, AttributesOf(points[0]));
    PutValues(attributes_.to, AttributesOf(points[given - 1]));
    PutSpatialReference(reference.Get());
    Take(CurveOf(places));
    return S_OK;
}

// The caller's array must have room for four points.
HRESULT BezierCurve::QueryCoords(WKSPoint* controlPoints) {
    if (!controlPoints) return E_POINTER;
    if (core_.IsEmpty()) return Report<IBezierCurve>(kEmptyGeometry);
    std::ranges::copy(PointsOf(core_), controlPoints);
    return S_OK;
}

// Reads four points; this method touches neither the reference nor the attributes of the ends.
HRESULT BezierCurve::PutCoords(const WKSPoint* controlPoints) {
    if (!controlPoints) return E_POINTER;
    Take({controlPoints[0], controlPoints[1], controlPoints[2], controlPoints[3]});
    return S_OK;
}

HRESULT BezierCurve::QueryControlPoint(int32_t index, IPoint* point) {
    if (!point) return E_POINTER;
    if (index < 0 || index > 3) return Report<IGeometryCollection>(kIndexOutOfRange);
    // The ends go through their own methods, which also serve their attributes.
    if (index == 0) return QueryFromPoint(point);
    if (index == 3) return QueryToPoint(point);
    VertexAttributeRecord none;
    // A control has no values of its own, but shows the same kinds of attributes as the start.
    none.presence = attributes_.from.presence;
    PutResult(point, PointsOf(core_)[index], reference_.Get(), none);
    return S_OK;
}

HRESULT BezierCurve::PutControlPoint(int32_t index, IPoint* point) {
    if (!point) return E_POINTER;
    if (index < 0 || index > 3) return Report<IGeometryCollection>(kIndexOutOfRange);
    const WKSPoint p = PositionOf(point);
    if (ZEPH::IsEmpty(p)) return S_FALSE;
    // As in PutControlPoints, such a coordinate empties the curve, while an empty point leaves it
    // unchanged.
    if (!IsFinite(p)) {
        SetEmpty();
        return Report<IBezierCurve>(kUndefinedControlPoint);
    }
    if (index == 0) PutValues(attributes_.from, AttributesOf(point));
    if (index == 3) PutValues(attributes_.to, AttributesOf(point));
    std::array<WKSPoint, 4> points = PointsOf(core_);
    // An empty curve has no usable points, so the first one given stands in for the other three
    // until they are put.
    if (core_.IsEmpty()) points.fill(p);
    points[index] = p;
    Take(CurveOf(points));
    return S_OK;
}

// Tangents count in thirds of the chord.
static double TangentUnit(const BezierCore& core) { return Distance(core.from, core.to) / 3; }

// With ends at (0, 0) and (9, 0) the unit is 3, and a control at (3, 6) gives the tangent (1, 2)
// at the start. PutTangentVector multiplies by the same unit, so what is read here can be put
// back.
HRESULT BezierCurve::QueryTangentVector(const WKSPoint& end, const WKSPoint& control, double ratio, IPoint* tangent) {
    const double unit = TangentUnit(core_);
    // If both ends coincide there is no unit, and the answer is an empty point without a ratio.
    // The vector is no place on the map, so it gets no spatial reference.
    const WKSPoint vector = unit > 0 ? (1 / unit) * (control - end) : kEmptyPoint;
    PutResult(tangent, vector, nullptr, RecordAt(unit > 0 ? ratio : kNoValue, Scope()));
    return S_OK;
}

HRESULT BezierCurve::QueryFromTangent(IPoint* tangent, VARIANT_BOOL* locked) {
    // For an empty curve the call succeeds but leaves both results untouched.
    if (core_.IsEmpty()) return S_OK;
    if (locked) *locked = ToVariantBool(core_.keepsFromTangent);
    return tangent ? QueryTangentVector(core_.from, core_.fromControl, 0, tangent) : S_OK;
}

HRESULT BezierCurve::QueryToTangent(IPoint* tangent, VARIANT_BOOL* locked) {
    if (core_.IsEmpty()) return S_OK;
    if (locked) *locked = ToVariantBool(core_.keepsToTangent);
    // Points from the end back to its control, against the direction of the curve.
    return tangent ? QueryTangentVector(core_.to, core_.toControl, 1, tangent) : S_OK;
}

// The lock of this end is cleared first, so a null or empty tangent releases it although the call
// returns S_FALSE. On a curve whose ends coincide the unit is 0, and the control falls onto its
// end whatever the vector.
HRESULT BezierCurve::PutTangentVector(IPoint* tangent, VARIANT_BOOL locked, bool atFrom) {
    (atFrom ? core_.keepsFromTangent : core_.keepsToTangent) = false;
    const WKSPoint vector = tangent ? PositionOf(tangent) : kEmptyPoint;
    if (ZEPH::IsEmpty(vector) || core_.IsEmpty()) return S_FALSE;
    BezierCore next = core_;
    (atFrom ? next.fromControl : next.toControl) = (atFrom ? core_.from : core_.to) + TangentUnit(core_) * vector;
    next.Settle(Scope());
    // Set after Settle, and for the other end taken from the old core, so that end keeps its lock.
    next.keepsFromTangent = atFrom ? locked != VARIANT_FALSE : core_.keepsFromTangent;
    next.keepsToTangent = atFrom ? core_.keepsToTangent : locked != VARIANT_FALSE;
    core_ = next;
    return S_OK;
}

HRESULT BezierCurve::QueryInflectionPoint(IPoint* point) {
    if (!point) return E_POINTER;
    // A cubic may have more than one inflection; the first in the list is given. Without any, the
    // point comes back empty and has no ratio.
    const SegmentTurns inflections = core_.Inflections();
    const bool exists = inflections.count > 0;
    const double ratio = exists ? core_.RatioAt(inflections.places[0].parameter) : kNoValue;
    PutResult(point, exists ? inflections.places[0].point : kEmptyPoint, reference_.Get(), RecordAt(ratio, Scope()));
    return S_OK;
}

HRESULT BezierCurve::IsLineLike(VARIANT_BOOL* isLineLike) {
    if (!isLineLike) return E_POINTER;
    if (core_.IsEmpty()) return Report<IBezierCurve2>(kEmptyGeometry);
    const auto& tolerances = Scope();
    // A curve within the tolerance does not count as a line, though it is hardly bent.
    return Answer(isLineLike, !core_.IsNoLongerThan(tolerances.xy) && core_.IsStraight(tolerances));
}

HRESULT BezierCurve::GetParameterAtDistance(double distance, VARIANT_BOOL asRatio, double* parameter) {
    // Distances before the start give the start. A curve without length does too, as no share of
    // its length could be worked out.
    const bool isAtStart = distance <= 0 || core_.IsNoLongerThan(0);
    return Give(parameter, isAtStart ? 0 : core_.ParameterAt(RatioOf(core_, distance, asRatio)));
}

// The first four elements of an array of points.
static HRESULT ReadPoints(SAFEARRAY** array, std::array<ComPtr<IPoint>, 4>& points) {
    // More than four elements are accepted, and the rest ignored.
    if (!array || !*array || (*array)->elements < points.size() || !(*array)->data) return E_POINTER;
    constexpr uint16_t kObjects = 0x0200;
    // The data is read below as pointers to objects, so the array must be marked as holding
    // objects and its elements must have the size of a pointer. Other contents would be taken for
    // addresses.
    if (!((*array)->features & kObjects) || (*array)->elementSize != sizeof(IUnknown*)) return E_INVALIDARG;
    for (size_t i = 0; i < points.size(); ++i) {
        points[i] = Query<IPoint>(static_cast<IUnknown**>((*array)->data)[i]);
        if (!points[i]) return E_POINTER;
    }
    return S_OK;
}

HRESULT BezierCurve::QueryControlPoints(SAFEARRAY** array) {
    std::array<ComPtr<IPoint>, 4> points;
    const HRESULT result = ReadPoints(array, points);
    if (Failed(result)) return result;
    // These pointers only borrow; the ComPtrs above hold the objects until the call returns.
    IPoint* const plain[] = {points[0].Get(), points[1].Get(), points[2].Get(), points[3].Get()};
    return QueryControlPoints(plain);
}

HRESULT BezierCurve::PutControlPoints(SAFEARRAY** array) {
    std::array<ComPtr<IPoint>, 4> points;
    const HRESULT result = ReadPoints(array, points);
    if (Failed(result)) return result;
    IPoint* const plain[] = {points[0].Get(), points[1].Get(), points[2].Get(), points[3].Get()};
    return PutControlPoints(4, plain);
}

// IConstructBezierCurve

HRESULT BezierCurve::ConstructFromTangents(ILine* fromTangent, ILine* toTangent) {
    // Null arguments and objects that are no segments both end here as null.
    const auto first = Query<ISegment>(fromTangent), second = Query<ISegment>(toTangent);
    if (!first || !second) return E_POINTER;
    LineCore leaving, arriving;
    if (!ReadSegment(first.Get(), leaving) || !ReadSegment(second.Get(), arriving))
        return Report<IBezierCurve>(kWrongGeometryKind);
    if (leaving.IsEmpty() || arriving.IsEmpty()) return Report<IBezierCurve>(kEmptyGeometry);
    // The first line starts where the curve starts, and the second ends where it ends, so those
    // ends lend their attributes.
    PutValues(attributes_.from, AttributesOf(first.Get()).from);
    PutValues(attributes_.to, AttributesOf(second.Get()).to);
    // A third of each line becomes the way to a control. Lines from (0, 0) to (0, 6) and from (9,
    // 6) to (9, 0) give the controls (0, 2) and (9, 2).
    Take({leaving.from, leaving.from + (1 / 3.0) * (leaving.to - leaving.from),
          arriving.to + (1 / 3.0) * (arriving.from - arriving.to), arriving.to});
    return S_OK;
}

}  // namespace ZEPH
