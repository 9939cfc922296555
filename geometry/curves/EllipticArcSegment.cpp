// What an elliptic arc answers in its own way as a curve and as a segment.

#include <limits>

#include "geometry/curves/EllipticArc.h"
#include "math/base/Numbers.h"

namespace ZEPH {

static constexpr Failure kCutBeyondEnd = InvalidArgument(350), kNoLength{GEOMETRY_E_UNDEFINED, 214};

// ICurve

// A point has no distances to go by; callers get it whole.
HRESULT EllipticArc::GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) {
    if (!subcurve || !core_.IsPoint() || asRatio) return SegmentObject::GetSubcurve(from, to, asRatio, subcurve);
    *subcurve = nullptr;
    return AtBoundary([&] {
        const EllipticArcCore whole = ArcOfEllipse(core_.ellipse, core_.AngleAt(0), 2 * std::numbers::pi);
        *subcurve = static_cast<IEllipticArc*>(Create<EllipticArc>(whole, reference_.Get()).Detach());
        return GEOMETRY_S_UNDEFINED;
    });
}

// IProximityOperator

HRESULT EllipticArc::QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    if (!core_.IsLine() && !core_.IsPoint()) return SegmentObject::QueryNearestPoint(query, extension, nearest);
    PrepareResult(nearest, reference_.Get(), attributes_.from.presence);
    return E_NOTIMPL;
}

// ISegment

// The line points to the left, wherever the centre lies. Where there is no radius, the curvature is the largest number.
HRESULT EllipticArc::QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) {
    if (!curvature) return E_POINTER;
    if (unitNormal) PrepareResult(unitNormal, reference_.Get(), attributes_.from.presence);
    if (core_.IsEmpty()) return Report<ISegment>(kEmptyGeometry);
    const double parameter = core_.sweep == 0 ? 0 : core_.ParameterAt(RatioOf(core_, distance, asRatio));
    const WKSPoint position = core_.PointAt(parameter), left = position + LeftNormal(core_.DirectionAt(parameter));
    if (const auto line = Query<ILine2>(unitNormal); line && !core_.IsPoint()) line->PutCoordsWKS(&position, &left);

    const Ellipse& ellipse = core_.ellipse;
    const double fromTip = std::abs(WrapAngle(core_.AngleAt(parameter), std::numbers::pi)) * ellipse.semiMajor;
    *curvature = core_.CurvatureAt(parameter);
    if (std::isfinite(*curvature) && !(core_.IsLine() && Scope().xy >= fromTip)) return S_OK;
    *curvature = std::numeric_limits<double>::max();
    return ReportUndefined();
}

// Callers know the area as if it lay at the mean of four points on the arc. EllipticArcCore::Moments has the exact
// moments.
HRESULT EllipticArc::ChordAreaMoments(double* xMoment, double* yMoment, double* area) {
    const HRESULT result = SegmentObject::ChordAreaMoments(xMoment, yMoment, area);
    if (Failed(result) || *area == 0 || core_.IsFull()) return result;
    WKSPoint sum{0, 0};
    for (const double ratio : {0.0, 0.33, 0.66, 1.0}) sum = sum + PositionAt(ratio).point;
    *xMoment = *area * sum.x / 4;
    *yMoment = *area * sum.y / 4;
    return S_OK;
}

// Callers are only told whether the count is odd, and none for a point on the arc. One output will do.
HRESULT EllipticArc::QueryRayCrossing(const WKSPoint* point, VARIANT_BOOL* onSegment, int32_t* crossings) {
    if (!point || (!onSegment && !crossings)) return E_POINTER;
    const RayCrossings found = CrossRay(core_, *point, Scope());
    if (onSegment) *onSegment = ToVariantBool(found.onSegment);
    if (crossings) *crossings = found.onSegment ? 0 : found.count % 2;
    return S_OK;
}

// Whether there is a first cut at that distance: it may lie beyond the end by the tolerance.
HRESULT EllipticArc::CheckFirstCut(double distance, VARIANT_BOOL asRatio) const {
    if (core_.IsEmpty()) return Report<ISegment>(kEmptyGeometry);
    if (core_.IsPoint() && !asRatio) return Report<ISegment>(kNoLength);
    const double length = core_.Length(), tolerance = Scope().xy, slack = length > tolerance ? tolerance : 0;
    const double last = !asRatio ? length + slack : slack > 0 ? 1 + slack / length : 1;
    return distance >= 0 && distance <= last ? S_OK : Report<ISegment>(kCutBeyondEnd);
}

// A cut at the very end leaves one piece.
HRESULT EllipticArc::SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) {
    if (!fromPart || !toPart) return E_POINTER;
    *fromPart = *toPart = nullptr;
    return AtBoundary([&] {
        Check(CheckFirstCut(distance, asRatio));
        const bool isAtEnd = RatioWithin(distance, asRatio, Scope()) == 1;
        if (!isAtEnd) return SegmentObject::SplitAtDistance(distance, asRatio, fromPart, toPart);
        *fromPart = Create<EllipticArc>(core_, reference_.Get(), attributes_).Detach();
        return S_OK;
    });
}

HRESULT EllipticArc::SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                         ISegment** pieces) {
    if (!count || !pieces) return E_POINTER;
    HRESULT result = CheckFirstCut(first, asRatio);
    if (Succeeded(result) && !(step > 0)) result = Report<ISegment>(kCutBeyondEnd);
    if (Succeeded(result)) return SegmentObject::SplitDivideByLength(first, step, asRatio, count, pieces);
    *count = 0;
    return result;
}

HRESULT EllipticArc::Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) {
    return SegmentObject::Densify(core_.IsPoint() ? std::min(maxCount, 1) : maxCount, maxDeviation, count, lines);
}

std::vector<SegmentPosition> EllipticArc::Follow(const Fineness& fineness, const Tolerances& tolerances) const {
    if (HasValue(fineness.maxDeviation)) return PointsWithin(core_, fineness.maxDeviation, fineness.mostLines);
    return core_.IsLine() ? PointsWithin(core_, tolerances.XYInForceOr(0), fineness.mostLines)
                          : SegmentObject::Follow(fineness, tolerances);
}

HRESULT EllipticArc::QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double fromRatio,
                                            double toRatio, double* distance, double* position, WKSPoint* farthest) {
    const double start = core_.ParameterAt(fromRatio), end = core_.ParameterAt(toRatio);
    const HRESULT result =
        SegmentObject::QueryMaxOffsetFromLine(a, b, threshold, start, end, distance, position, farthest);
    if (Succeeded(result) && *distance > 0) {
        *position = *position == start ? fromRatio : *position == end ? toRatio : core_.RatioAt(*position);
    }
    return result;
}

// What callers know as the parameter is the parametric angle. It counts on from the start, round the whole ellipse.
HRESULT EllipticArc::ParameterToLengthRatio(double angle, double* ratio) {
    if (!ratio) return E_POINTER;
    *ratio = kNoValue;
    if (core_.IsEmpty()) return Report<ISegment>(kEmptyGeometry);
    const double tolerance = Scope().xy;
    const bool isAtStart = tolerance >= std::abs(WrapAngle(angle - core_.AngleAt(0))) * core_.ellipse.semiMajor;
    if (isAtStart || tolerance >= core_.Length()) return Give(ratio, 0.0);
    return Give(ratio, core_.RatioAt(core_.Reach(core_.OnWay(angle), ExtendCurveAtEnd)));
}

// ITopologicalSegment2

HRESULT EllipticArc::QueryYAtX(const WKSPoint* point, double* y) {
    if (!point || !y) return E_POINTER;
    return core_.IsEmpty() ? Report<ITopologicalSegment>(kEmptyGeometry) : Give(y, core_.YAtX(*point, Scope()));
}

// A line may pass a point twice, so that the ends of another one do not tell where to cut it.
HRESULT EllipticArc::MergeCollinear(ISegment* other, ISegment* attributeSource, ISegment** pieces,
                                    OverlapCase* overlapCase) {
    if (core_.IsLine() && Query<IEllipticArc>(other)) return E_NOTIMPL;
    return SegmentObject::MergeCollinear(other, attributeSource, pieces, overlapCase);
}

HRESULT EllipticArc::QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed,
                                          ISegment** origins) {
    if (!count || !parts || !reversed) return E_POINTER;
    *count = 0;
    if (core_.IsEmpty()) return Report<ITopologicalSegment>(kEmptyGeometry);
    return SegmentObject::QueryMonotonePartsEx(count, parts, reversed, origins);
}

CurveCuts EllipticArc::MonotoneCuts() const { return CutsApart(core_, {core_.Turns(Axis::X)}, Scope().xy); }

// IZEPHSegment2

// Room for vertices, more than are needed.
HRESULT EllipticArc::ChordCountForDeviation(double maxDeviation, int32_t* count) {
    if (!count) return E_POINTER;
    *count = 0;
    if (!(maxDeviation > 0)) return Report<IZEPHSegment>(InvalidArgument(328));
    if (core_.IsEmpty()) return Report<IZEPHSegment>(kEmptyGeometry);
    if (core_.IsPoint() || core_.IsLine()) return Give(count, core_.IsPoint() ? 1 : 3);
    const double sweep = std::abs(core_.sweep), height = maxDeviation / core_.ellipse.semiMajor;
    double most = core_.IsMinor() ? 2 : 3;
    if (height <= 1) most = 2 * std::ceil(sweep / (4 * std::asin(std::sqrt(height / 2)))) + 16;
    return Give(count, ToInt32(std::fmin(most, INT32_MAX)));
}

// The record is read within a tolerance that suits it, not the arc that was here before.
HRESULT EllipticArc::PutFromCurveRecord(const WKSPoint* from, const WKSPoint* to, const double* zs, const double* ms,
                                        const int32_t* ids, uint32_t flags, const void* record, uint32_t* bytesRead) {
    if (!from || !to || !record) return E_POINTER;
    const WKSPoint ends[] = {*from, *to};
    core_ = {};
    return SegmentObject::PutFromCurveRecord(&ends[0], &ends[1], zs, ms, ids, flags, record, bytesRead);
}

// IClone

HRESULT EllipticArc::Assign(IClone* source) {
    if (source && !Query<IGeometry>(source)) return E_NOINTERFACE;
    const HRESULT result = SegmentObject::Assign(source);
    return result == GEOMETRY_E_WRONG_KIND ? Report<IClone>(kWrongGeometryKind) : result;
}

static bool AreDescribedAlike(const EllipticArcCore& a, const EllipticArcCore& b) {
    const auto agree = [](double u, double v) {
        return std::abs(u - v) <= 1e-14 * (std::abs(u) + std::abs(v)) + 1e-15;
    };
    const Ellipse &first = a.ellipse, &second = b.ellipse;
    return agree(first.center.x, second.center.x) && agree(first.center.y, second.center.y) &&
           agree(first.rotation, second.rotation) && agree(first.semiMajor, second.semiMajor) &&
           agree(first.ratio, second.ratio) && a.IsCounterClockwise() == b.IsCounterClockwise();
}

// The tolerance holds for the ends. The ellipse must have the same numbers, but for rounding.
HRESULT EllipticArc::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    const HRESULT result = SegmentObject::IsEqual(other, equal);
    if (result != S_OK || core_.IsEmpty()) return result;
    const auto theirs = ReadSegment(Query<ISegment>(other).Get());
    const auto* const arc = theirs ? std::get_if<EllipticArcCore>(&*theirs) : nullptr;
    return Answer(equal, arc && AreDescribedAlike(core_, *arc));
}

}  // namespace ZEPH
