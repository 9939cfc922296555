/*
 * Answers and changes the control points, ends and tangents of a cubic Bezier curve. The methods
 * that set points work out plain positions, build a new BezierCore from them and hand it to Take,
 * which stores and settles it. Settling draws its tolerance from the reference and from the
 * attributes of the from end, so both are set before Take. PutControlPoint also keeps the points
 * as given in put_, beside settled_, so that a curve can be built up one point at a time.
 */
#include "geometry/curves/BezierCurve.h"

#include <array>

#include "geometry/base/MixedReferences.h"
#include "runtime/ClassTable.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

const ClassRow kBezierCurveClass = RowOf<BezierCurve>();

BezierCurve::BezierCurve() = default;
BezierCurve::BezierCurve(const BezierCore& core, ISpatialReference* reference, const SegmentAttributeBlock& attributes)
    : SegmentObject(core, reference, attributes) {}
BezierCurve::~BezierCurve() = default;

// Reported when a control point has a coordinate that is not finite; by then the curve has been
// emptied.
static constexpr Failure kUndefinedControlPoint = InvalidArgument(329);

// The array order is the index order of the control points: 0 and 3 are the ends, 1 and 2 the
// controls. CurveOf goes the other way.
static std::array<WKSPoint, 4> PointsOf(const BezierCore& core) {
    return {core.from, core.fromControl, core.toControl, core.to};
}
static BezierCore CurveOf(const std::array<WKSPoint, 4>& points) {
    return {points[0], points[1], points[2], points[3]};
}

// ICurve3

// The control beside the end follows it.
static BezierCore WithStartAt(const BezierCore& core, const WKSPoint& p, double tolerance) {
    if (core.IsEmpty()) return BezierCore::AtPoint(p);
    // Within the tolerance the old controls give no usable form, so the result is a straight curve
    // from p to the old end.
    if (core.IsNoLongerThan(tolerance)) return BezierCore::Straight(p, core.to);
    // With the start at (0, 0) and its control at (1, 1), a move to (5, 0) takes the control to
    // (6, 1). The direction and length of the tangent there are kept.
    return {p, core.fromControl + (p - core.from), core.toControl, core.to};
}

// Moves one end. An empty point gives S_FALSE and leaves the form as it was.
HRESULT BezierCurve::PutEnd(IPoint* given, bool movesFrom) {
    return !given ? E_POINTER : AtBoundary([&] {
        const auto theirs = SpatialReferenceOf(*given);
        // An empty curve has no coordinates to protect, so it takes over the reference of the
        // point. Otherwise the point is brought into the curve's own reference below.
        if (theirs && core_.IsEmpty() && !ZEPH::IsEmpty(PositionOf(given))) PutSpatialReference(theirs.Get());
        const auto point = PointIn(given, reference_.Get());
        const WKSPoint p = PositionOf(point.Get());
        if (ZEPH::IsEmpty(p)) return S_FALSE;
        BezierCore next = core_;
        // WithStartAt knows just the start. For the other end the curve is turned round before the
        // move and turned back after it.
        if (!movesFrom) next.Reverse();
        next = WithStartAt(next, p, Scope().xy);
        if (!movesFrom) next.Reverse();
        PutValues(movesFrom ? attributes_.from : attributes_.to, AttributesOf(point.Get()));
        Take(next);
        return S_OK;
    });
}

// The curve keeps its form, turned and scaled.
HRESULT BezierCurve::PutEndPoints(IPoint* from, IPoint* to) {
    return !from || !to ? E_POINTER : MakeFrom({from, to}, reference_, [&] {
        const auto start = PointIn(from, reference_.Get()), end = PointIn(to, reference_.Get());
        const WKSPoint a = PositionOf(start.Get()), b = PositionOf(end.Get());
        // Two empty points change nothing. With one empty, the other end moves alone, by the rule
        // of PutEnd.
        if (ZEPH::IsEmpty(a) && ZEPH::IsEmpty(b)) return S_OK;
        if (ZEPH::IsEmpty(b)) return PutFromPoint(start.Get());
        if (ZEPH::IsEmpty(a)) return PutToPoint(end.Get());
        PutValues(attributes_.from, AttributesOf(start.Get()));
        PutValues(attributes_.to, AttributesOf(end.Get()));
        // These controls stay where they are when the old or the new ends coincide, since a chord
        // without length sets no turn or scale.
        BezierCore next{a, core_.fromControl, core_.toControl, b};
        if (core_.IsEmpty()) {
            next = BezierCore::Straight(a, b);
        } else if (!core_.IsClosed(Scope()) && core_.from != core_.to && a != b) {
            // Seen from the start, the controls keep the digits of coordinates in the millions.
            const Affine2 turn = SimilarityOf({{0, 0}, core_.to - core_.from}, {{0, 0}, b - a});
            // Ends (0, 0) and (2, 0) moved to (0, 0) and (0, 4) mean a quarter turn to the left
            // and twice the size: a control at (1, 1) goes to (-2, 2).
            next.fromControl = a + turn.Map(core_.fromControl - core_.from);
            next.toControl = a + turn.Map(core_.toControl - core_.from);
        }
        Take(next);
        return S_OK;
    });
}

// IClone

HRESULT BezierCurve::Assign(IClone* source) {
    // Without this early return, assigning a curve to itself would clear its tangent locks below.
    if (source == static_cast<IClone*>(this)) return S_OK;
    const HRESULT result = SegmentObject::Assign(source);
    // The locks are not part of what is copied; both are off afterwards, whatever the source had.
    if (Succeeded(result)) core_.keepsFromTangent = core_.keepsToTangent = false;
    return result;
}

HRESULT BezierCurve::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    const HRESULT result = SegmentObject::IsEqual(other, equal);
    // The references are compared after the base has answered S_OK, and then they decide the
    // answer. Any other result goes back as it is.
    return result == S_OK ? Answer(equal, SpatialReferencesMatch(AsGeometry(), Query<IGeometry>(other).Get())) : result;
}

// IBezierCurve3, IBezierCurveGEN

HRESULT BezierCurve::QueryControlPoints(IPoint* const* points) {
    if (!points) return E_POINTER;
    for (int32_t i = 0; i < 4; ++i) {
        // A failure stops the loop, and the points before it have already been filled.
        const HRESULT result = QueryControlPoint(i, points[i]);
        if (Failed(result)) return result;
    }
    return S_OK;
}

HRESULT BezierCurve::PutControlPoints(int32_t count, IPoint* const* points) {
    if (!points) return E_POINTER;
    if (count <= 0) return ReportNone();
    // Points beyond the fourth are ignored, and they may even be null.
    const int32_t given = std::min(count, 4);
    for (int32_t i = 0; i < given; ++i) {
        if (!points[i]) return E_POINTER;
    }
    ComPtr<ISpatialReference> reference;
    std::array<WKSPoint, 4> positions;
    for (int32_t i = 0; i < given; ++i) {
        ComPtr<ISpatialReference> own;
        points[i]->GetSpatialReference(own.Receive());
        // The first point sets the reference that the others are held against. If it has none,
        // nothing is compared and the curve keeps its own reference.
        if (i == 0) reference = own;
        if (reference && own && !SpatialReferencesEqual(reference.Get(), own.Get())) {
            return Report<IBezierCurve>(kDifferentSpatialReferences);
        }
        positions[i] = PositionOf(points[i]);
        // An empty point or a differing reference ends the call with the curve unchanged, because
        // nothing is stored until the loop is through. A coordinate that is not finite empties the
        // curve instead.
        if (IsEmptyGeometry(*points[i])) return ReportNone();
        if (IsFinite(positions[i])) continue;
        SetEmpty();
        return Report<ICurve2>(kUndefinedControlPoint);
    }
    // The last one given is the end; those that are missing are spread evenly before it.
    const int32_t last = std::max(given - 2, 0);
    positions[3] = positions[given - 1];
    // Two points (0, 0) and (3, 0) give last = 0 and a step of (1, 0), so the controls become (1,
    // 0) and (2, 0). With three, last = 1 and the missing control lies halfway between the second
    // and the end. With one, the step is zero and all four coincide.
    const WKSPoint step = (1.0 / (3 - last)) * (positions[3] - positions[last]);
    for (int32_t i = last + 1; i < 3; ++i) positions[i] = positions[i - 1] + step;

    PutValues(attributes_.from, AttributesOf(points[0]));
    PutValues(attributes_.to, AttributesOf(points[given - 1]));
    if (reference) PutSpatialReference(reference.Get());
    Take(CurveOf(positions));
    return S_OK;
}

// The caller provides room for four points.
HRESULT BezierCurve::QueryCoords(WKSPoint* controlPoints) {
    if (!controlPoints) return E_POINTER;
    if (core_.IsEmpty()) return ReportNone();
    std::ranges::copy(PointsOf(core_), controlPoints);
    return S_OK;
}

HRESULT BezierCurve::PutCoords(const WKSPoint* controlPoints) {
    if (!controlPoints) return E_POINTER;
    // One empty position among the four is enough to make the whole curve empty. Reference and
    // attributes are not touched here.
    const bool isWhole = std::none_of(controlPoints, controlPoints + 4, [](const auto& p) { return ZEPH::IsEmpty(p); });
    Take(isWhole ? BezierCore{controlPoints[0], controlPoints[1], controlPoints[2], controlPoints[3]} : BezierCore{});
    return S_OK;
}

HRESULT BezierCurve::QueryControlPoint(int32_t index, IPoint* point) {
    if (!point) return E_POINTER;
    if (index < 0 || index > 3) return Report<IGeometryCollection>(kIndexOutOfRange);
    if (index == 0) return QueryFromPoint(point);
    if (index == 3) return QueryToPoint(point);
    VertexAttributeRecord none;
    // The inner controls carry no attribute values of their own. The answer just says which kinds
    // the curve has, as its from end does.
    none.presence = attributes_.from.presence;
    PutResult(point, PointsOf(core_)[index], reference_.Get(), none);
    return S_OK;
}

HRESULT BezierCurve::PutControlPoint(int32_t index, IPoint* point) {
    if (!point) return E_POINTER;
    return AtBoundary([&] {
        if (index < 0 || index > 3) return Report<IGeometryCollection>(kIndexOutOfRange);
        if (IsEmptyGeometry(*point)) return S_FALSE;
        const WKSPoint p = PositionOf(point, reference_.Get());
        if (!IsFinite(p)) {
            SetEmpty();
            return Report<IBezierCurve>(kUndefinedControlPoint);
        }
        if (index == 0) PutValues(attributes_.from, AttributesOf(point));
        if (index == 3) PutValues(attributes_.to, AttributesOf(point));
        // If the curve is no longer what the last call here made of it, something else has changed
        // it, and the remembered points are out of date.
        if (core_ != settled_) put_ = PointsOf(core_);
        // The first point put into an empty curve stands for all four until the others arrive.
        if (core_.IsEmpty()) put_.fill(p);
        put_[index] = p;
        // Built from the points as given and not from core_, which settling may have changed.
        // Whatever index 1 received while both ends were still one thus counts again once index 3
        // is put.
        Take(CurveOf(put_));
        // Has to follow Take, so that the next call compares with the settled form.
        settled_ = core_;
        return S_OK;
    });
}

// Tangents count in thirds of the chord.
static double TangentUnit(const BezierCore& core) { return Distance(core.from, core.to) / 3; }

// The vector gets the attributes that the curve has as far from that end as the vector is long.
HRESULT BezierCurve::QueryTangentVector(IPoint* tangent, VARIANT_BOOL* locked, bool atFrom) {
    // An empty curve answers S_OK and leaves both the vector and the lock untouched.
    if (core_.IsEmpty()) return S_OK;
    if (locked) *locked = ToVariantBool(atFrom ? core_.keepsFromTangent : core_.keepsToTangent);
    if (!tangent) return S_OK;
    tangent->SetEmpty();
    const double unit = TangentUnit(core_);
    // With both ends in one place there is no unit to count in, and the vector stays empty.
    if (unit == 0) return S_OK;
    const WKSPoint way = atFrom ? core_.fromControl - core_.from : core_.toControl - core_.to;
    // Ends (0, 0) and (6, 0) give a unit of 2, so a from control at (4, 2) is answered as (2, 1).
    // PutTangentVector multiplies by the same unit.
    tangent->PutCoords(way.x / unit, way.y / unit);
    const double distance = ZEPH::Length(way) / unit;
    return InterpolatePointAttributes(atFrom ? distance : core_.Length() - distance, VARIANT_FALSE, tangent);
}

// The lock at the other end stays as it is.
HRESULT BezierCurve::PutTangentVector(IPoint* tangent, VARIANT_BOOL locked, bool atFrom) {
    (atFrom ? core_.keepsFromTangent : core_.keepsToTangent) = false;
    const WKSPoint vector = tangent ? PositionOf(tangent) : kEmptyPoint;
    // The lock at this end has already been cleared here, also when the vector is null or empty.
    if (ZEPH::IsEmpty(vector) || core_.IsEmpty()) return S_FALSE;
    BezierCore next = core_;
    (atFrom ? next.fromControl : next.toControl) = (atFrom ? core_.from : core_.to) + TangentUnit(core_) * vector;
    next.Settle(ScopeOfEnds(next));
    // The locks are set after settling, so that they hold what was asked for. Take would settle
    // the curve once more, hence the direct assignment below.
    next.keepsFromTangent = atFrom ? locked != VARIANT_FALSE : core_.keepsFromTangent;
    next.keepsToTangent = atFrom ? core_.keepsToTangent : locked != VARIANT_FALSE;
    core_ = next;
    return S_OK;
}

// What lies within the tolerance of an end does not count, nor the two that close in on a cusp.
static std::optional<SegmentPosition> FirstInflection(const BezierCore& curve, const Tolerances& tolerances) {
    const SegmentTurns all = curve.Inflections();
    // Two inflections closer together than the tolerance are taken for one cusp.
    const bool isCusp = all.count == 2 && tolerances.xy >= Distance(all.positions[0].point, all.positions[1].point);
    if (isCusp || curve.IsStraight(tolerances)) return std::nullopt;
    const CurveCuts apart = CutsApart(curve, {all}, tolerances.xy);
    return apart.count > 0 ? std::optional(apart.positions[0]) : std::nullopt;
}

HRESULT BezierCurve::QueryInflectionPoint(IPoint* point) {
    if (!point) return E_POINTER;
    const auto& tolerances = Scope();
    // Without an inflection the point comes back empty, and the result is still S_OK.
    const auto [parameter, position] =
        FirstInflection(core_, tolerances).value_or(SegmentPosition{kNoValue, kEmptyPoint});
    PutResult(point, position, reference_.Get(), RecordAt(core_.RatioAt(parameter)));
    return S_OK;
}

HRESULT BezierCurve::IsLineLike(VARIANT_BOOL* isLineLike) {
    if (!isLineLike) return E_POINTER;
    return core_.IsEmpty() ? Report<IBezierCurve2>(kEmptyGeometry) : Answer(isLineLike, core_.IsStraight(Scope()));
}

// Beyond the end of a straight curve, the parameter goes on as the ratio does.
HRESULT BezierCurve::GetParameterAtDistance(double distance, VARIANT_BOOL asRatio, double* parameter) {
    if (distance <= 0) return Give(parameter, 0.0);
    if (asRatio && distance >= 1) return Give(parameter, 1.0);
    if (core_.IsNoLongerThan(0)) return Give(parameter, 0.0);
    const double ratio = RatioOf(core_, distance, asRatio);
    // On a straight curve 10 long, a distance of 15 gives 1.5. A distance given as a ratio never
    // gets here from 1 upwards, as it has been answered with 1 above.
    return Give(parameter, ratio > 1 && core_.IsStraight(Scope()) ? ratio : core_.ParameterAt(ratio));
}

// Calls use(points) with the first four elements of an array of points. The array stays as it is.
template <class Use>
static HRESULT WithPointsOf(SAFEARRAY** array, Use&& use) {
    if (!array || !*array || (*array)->elements < 4 || !(*array)->data) return E_POINTER;
    constexpr uint16_t kObjects = 0x0200;
    // The elements are read as interface pointers below, so the array has to be marked as holding
    // objects and its elements have to be of that size.
    if (!((*array)->features & kObjects) || (*array)->elementSize != sizeof(IUnknown*)) return E_INVALIDARG;
    // Holds a reference to each point until use has returned.
    ComPtr<IPoint> held[4];
    IPoint* points[4];
    for (int i = 0; i < 4; ++i) {
        held[i] = Query<IPoint>(static_cast<IUnknown**>((*array)->data)[i]);
        points[i] = held[i].Get();
    }
    return use(points);
}

HRESULT BezierCurve::QueryControlPoints(SAFEARRAY** array) {
    return WithPointsOf(array, [&](IPoint* const* points) { return QueryControlPoints(points); });
}

HRESULT BezierCurve::PutControlPoints(SAFEARRAY** array) {
    return WithPointsOf(array, [&](IPoint* const* points) { return PutControlPoints(4, points); });
}

// IConstructBezierCurve

HRESULT BezierCurve::ConstructFromTangents(ILine* fromTangent, ILine* toTangent) {
    const auto first = Query<ISegment>(fromTangent), last = Query<ISegment>(toTangent);
    if (!first || !last) return E_POINTER;
    return AtBoundary([&] {
        const auto reference = SpatialReferenceOf(*first);
        // The curve takes the reference of the first line, and the second line is brought into it
        // before its coordinates are read.
        const auto second = SegmentIn(last.Get(), reference.Get());
        LineCore leaving, arriving;
        if (!ReadSegment(first.Get(), leaving) || !ReadSegment(second.Get(), arriving)) {
            return Report<IBezierCurve>(kWrongGeometryKind);
        }
        if (leaving.IsEmpty() || arriving.IsEmpty()) return ReportNone();
        PutValues(attributes_.from, AttributesOf(first.Get()).from);
        PutValues(attributes_.to, AttributesOf(second.Get()).to);
        if (reference) Check(PutSpatialReference(reference.Get()));
        // Lines (0, 0) to (3, 0) and (3, 3) to (6, 3) give controls (1, 0) and (5, 3). A cubic
        // leaves its start at three times the way to the control, so a third of each line makes
        // the whole line the velocity at that end.
        Take({leaving.from, leaving.from + (1 / 3.0) * (leaving.to - leaving.from),
              arriving.to + (1 / 3.0) * (arriving.from - arriving.to), arriving.to});
        return S_OK;
    });
}

}  // namespace ZEPH
