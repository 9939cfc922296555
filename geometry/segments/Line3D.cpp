// Lines in space. Every measure needs a height at both ends.

#include "geometry/segments/Line.h"
#include "math/lines/Distances3D.h"

namespace ZEPH {

// ILine3

HRESULT Line::SplitAtDistance3D(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) {
    // A null output pointer is refused before anything is written, and both outputs are cleared
    // before the height check, so a refusal for missing heights still leaves null in them.
    if (!fromPart || !toPart) return E_POINTER;
    *fromPart = *toPart = nullptr;
    // A ratio means the same in the plane and in space, so heights are needed just for a true
    // distance.
    if (!asRatio && !HasZs()) return Report<ICurve3D>(kNotZAware);
    // The planar split does the work, given a ratio. On a line from (0, 0, 0) to (3, 0, 4), 5 long
    // in space, distance 2.5 becomes 0.5. Zero is passed on undivided, since a line without length
    // would turn it into 0 / 0, which is NaN.
    return SplitAtDistance(asRatio || distance == 0 ? distance : distance / LengthInSpace(), VARIANT_TRUE, fromPart,
                           toPart);
}

HRESULT Line::QueryDistanceOfAttribute3D(VertexAttributeType type, double value, VARIANT_BOOL asRatio,
                                         double* distance) {
    // The last measure sets the unit of the answer: 1 for ratios, the length in space for
    // distances.
    return DistanceOf(type, value, asRatio ? 1 : LengthInSpace(), distance);
}

HRESULT Line::QueryAttributeAtDistance3D(VertexAttributeType type, double distance, VARIANT_BOOL asRatio,
                                         double* value) {
    return AttributeAt(type, distance, asRatio ? 1 : LengthInSpace(), value);
}

// ICurve3D

HRESULT Line::Length3D(double* length) {
    if (!length) return E_POINTER;
    *length = core_.IsEmpty() ? kNoValue : LengthInSpace();
    // Emptiness is reported ahead of missing heights, so an empty line gives the same error
    // whether or not it is Z aware.
    if (core_.IsEmpty()) return Report<ICurve3D>(kEmptyGeometry);
    return HasZs() ? S_OK : Report<ICurve3D>(kNotZAware);
}

HRESULT Line::QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    if (!point) return E_POINTER;
    if (!HasZs()) return Report<ICurve3D>(kNotZAware);
    const Tolerances tolerances = Scope();
    const WKSPointZ position = asRatio ? PointAtRatio(FromZ(), ToZ(), distance, extension, tolerances)
                                       : PointAtDistance(FromZ(), ToZ(), distance, extension, tolerances);
    // RecordAt goes by ratio, so a distance in space is converted first. Zero skips the division,
    // which keeps the start of a line without length from becoming NaN.
    const double ratio = asRatio || distance == 0 ? distance : distance / LengthInSpace();
    VertexAttributeRecord record = RecordAt(HeldBack(ratio, extension));
    // The height comes from the same calculation as x and y and replaces the one in the record, so
    // all three coordinates belong to one point.
    record.z = position.z;
    return PutResult(point, {position.x, position.y}, reference_.Get(), record);
}

HRESULT Line::GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) {
    if (!subcurve) return E_POINTER;
    *subcurve = nullptr;
    if (!HasZs()) return Report<ICurve3D>(kNotZAware);
    if (!asRatio) {
        const double length = LengthInSpace();
        // Without length in space there is nothing to divide by, and both ends fall on the start.
        // Otherwise 5 and 2.5 on a line of length 5 become 1 and 0.5; the order is kept, so the
        // part may run backwards.
        from = length > 0 ? from / length : 0;
        to = length > 0 ? to / length : 0;
    }
    ComPtr<ICurve> curve;
    const HRESULT result = GetSubcurve(from, to, VARIANT_TRUE, curve.Receive());
    // The part is made by the planar method, then marked Z aware. The query gives null when no
    // curve was made, and the result of GetSubcurve is returned unchanged.
    if (const auto made = Query<ISegment>(curve)) made->PutAttributeAware(kVertexZ, VARIANT_TRUE);
    *subcurve = Query<ICurve3D>(curve).Detach();
    return result;
}

HRESULT Line::QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                      double* distanceAlong, double* distanceFrom) {
    if (!query) return E_POINTER;
    // Distances are set to kNoValue before the remaining checks, so an early error leaves no stale
    // numbers. Each of them may be null, and so may the nearest point.
    if (distanceAlong) *distanceAlong = kNoValue;
    if (distanceFrom) *distanceFrom = kNoValue;
    if (core_.IsEmpty()) return Report<ICurve3D>(kEmptyGeometry);
    if (!HasZs()) return Report<ICurve3D>(kNotZAware);
    return AtBoundary([&] {
        // The query is read in full before anything is written to nearest, so both may be the same
        // point.
        const WKSPointZ p = PositionZOf(query, reference_.Get());
        if (!HasValue(p.z)) return Report<ICurve3D>(kMissingZ);
        const Tolerances tolerances = Scope();
        const NearestOnLineZ found = ProjectPointOnLine(p, FromZ(), ToZ(), extension, tolerances);
        // The projection yields a ratio, which is scaled by the length in space, not by the planar
        // one.
        if (distanceAlong) *distanceAlong = asRatio ? found.ratio : found.ratio * LengthInSpace();
        if (distanceFrom) *distanceFrom = std::sqrt(found.squaredDistance);
        if (!nearest) return S_OK;
        // The other attributes are taken at the ratio found; z is replaced by that of the
        // projected point.
        VertexAttributeRecord record = RecordAt(found.ratio);
        record.z = found.point.z;
        return PutResult(nearest, {found.point.x, found.point.y}, reference_.Get(), record);
    });
}

// ISegmentZ2

HRESULT Line::Densify3D(int32_t count, double maxDeviation, int32_t* outCount, ILine** lines) {
    if (!outCount || !lines) return E_POINTER;
    *outCount = 0;
    if (!HasZs()) return Report<ISegmentZ2>(kNotZAware);
    const HRESULT result = Densify(count, maxDeviation, outCount, lines);
    // The count was set to 0 before Densify ran, so the loop touches nothing if that call fails
    // without setting it.
    for (int32_t i = 0; i < *outCount; ++i) {
        if (const auto segment = Query<ISegment>(lines[i])) segment->PutAttributeAware(kVertexZ, VARIANT_TRUE);
    }
    return result;
}

HRESULT Line::QueryMaxOffsetFromLine3D(const WKSPointZ* a, const WKSPointZ* b, double, double, double, double* distance,
                                       double* position, WKSPointZ* farthest) {
    if (!a || !b || !distance || !position || !farthest) return E_POINTER;
    *distance = 0;
    if (core_.IsEmpty()) return S_OK;
    if (!HasZs()) return Report<ISegmentZ2>(kNotZAware);
    *distance = std::sqrt(ProjectPointOnLine(FromZ(), *a, *b, ExtendNowhere, Scope()).squaredDistance);
    *position = 0;
    *farthest = FromZ();
    return S_OK;
}

// IProximityOperator3D

HRESULT Line::QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    if (!HasZs()) return Report<IProximityOperator3D>(kNotZAware);
    // This is checked ahead of both ways below. The second one checks again, but the search by
    // units would otherwise get a query without a height.
    if (!HasValue(PositionZOf(query).z)) return Report<IProximityOperator3D>(kMissingZ);
    return AtBoundary([&] {
        // The search by units has no parameter for an extension, so it is tried just when none is
        // asked for. If it declines, the line's own projection answers.
        if (!extension && operators::QueryNearestByUnits(*AsGeometry(), *query, *nearest)) return S_OK;
        return QueryPointAndDistance3D(extension, query, VARIANT_TRUE, nearest, nullptr, nullptr);
    });
}

HRESULT Line::ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) {
    return NewPoint([=](Line& self, IPoint* point) { return self.QueryNearestPoint3D(query, extension, point); },
                    nearest);
}

HRESULT Line::ReturnDistance3D(IGeometry* other, double* distance) {
    if (!other || !distance) return E_POINTER;
    if (!HasZs()) return Report<IProximityOperator3D>(kNotZAware);
    // The scope needs a name: an unnamed temporary would end with this statement, before the
    // distance is measured.
    const ToleranceScope tolerances(AsGeometry(), attributes_.from.presence);
    return operators::Distance(AsGeometry(), other, operators::Space::ThreeDimensions, distance);
}

}  // namespace ZEPH
