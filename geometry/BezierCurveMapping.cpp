/*
 * Changes or exports a Bezier curve through its four points. Snapping, shifting and transforming
 * copy the points out of core_, have the copy changed, and store it only on success, so a failed
 * call leaves the curve as it was. The export rounds the points to integers and writes them to the
 * caller's buffer without touching the curve.
 */
#include <algorithm>

#include "geometry/BezierCurve.h"
#include "platform/foundation/Numbers.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// IGeometry

// The controls stay where they are.
HRESULT BezierCurve::SnapToSpatialReference() {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    // The ends are compared exactly, so a snap that moves neither of them skips Take.
    if (Succeeded(result) && !core_.IsEmpty() && !(ends[0] == core_.from && ends[1] == core_.to)) {
        Take({ends[0], core_.fromControl, core_.toControl, ends[1]});
    }
    return result;
}

// ITopologicalSegment

HRESULT BezierCurve::ShiftAcrossPeriod(double longitude) {
    WKSPoint points[] = {core_.from, core_.fromControl, core_.toControl, core_.to};
    const HRESULT result = ShiftVertices(points, longitude);
    // Both tangent locks are passed on by hand, because a core built from four points alone would
    // drop them.
    if (Succeeded(result))
        core_ = {points[0], points[1], points[2], points[3], core_.keepsFromTangent, core_.keepsToTangent};
    return result;
}

// ITransform2D

HRESULT BezierCurve::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return S_OK;
    // Two dimensions are assumed unless the transformation can say otherwise.
    uint32_t dimension = 2;
    if (const auto properties = Query<ITransformationProperties>(transformation))
        properties->GetCoordinateDimension(&dimension);
    const WKSPoint points[] = {core_.from, core_.fromControl, core_.toControl, core_.to};
    if (dimension != 3) {
        WKSPoint images[4];
        const HRESULT result = transformation->TransformCoordinates(direction, 4, &points[0].x, &images[0].x);
        if (Succeeded(result)) Take({images[0], images[1], images[2], images[3]});
        return result;
    }
    // The controls have no heights of their own, so both get the mean of the ends: 10 and 20 give
    // 10, 15, 15, 20.
    const double fromZ = attributes_.from.z, toZ = attributes_.to.z, between = (fromZ + toZ) / 2;
    const double heights[] = {fromZ, between, between, toZ};
    WKSPointZ inSpace[4], images[4];
    for (int i = 0; i < 4; ++i) inSpace[i] = {points[i].x, points[i].y, heights[i]};
    const HRESULT result = transformation->TransformCoordinates(direction, 4, &inSpace[0].x, &images[0].x);
    if (Failed(result)) return result;
    const auto flat = [&](int i) { return WKSPoint{images[i].x, images[i].y}; };
    Take({flat(0), flat(1), flat(2), flat(3)});
    // Without a Z at the start, the heights only fed the transformation and are not stored.
    if (attributes_.from.presence & kVertexZ) PutZs(images[0].z, images[3].z);
    return result;
}

// IWin32Shape

HRESULT BezierCurve::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    if (core_.IsEmpty()) return S_OK;
    WKSPoint points[] = {core_.from, core_.fromControl, core_.toControl, core_.to};
    if (display) {
        const HRESULT result =
            display->TransformCoordinates(TransformDirection::Forward, 4, &points[0].x, &points[0].x);
        if (Failed(result)) return result;
    }
    struct { int32_t kind = 8, count = 4, places[4][2]; } record;
    for (int i = 0; i < 4; ++i) {
        // The clamp comes before the cast, which is undefined for values that do not fit: 3e9
        // becomes 2147483647.
        record.places[i][0] = static_cast<int32_t>(Clamp(std::round(points[i].x), INT32_MIN, INT32_MAX));
        record.places[i][1] = static_cast<int32_t>(Clamp(std::round(points[i].y), INT32_MIN, INT32_MAX));
    }
    // Compared after rounding, so a curve smaller than a pixel counts as a dot, writes nothing and
    // reports size 0.
    const bool isDot = std::ranges::all_of(record.places, [&](const auto& place) {
        return place[0] == record.places[0][0] && place[1] == record.places[0][1];
    });
    if (!isDot) std::memcpy(*buffer, &record, *size = sizeof record);
    return S_OK;
}

}  // namespace ZEPH
