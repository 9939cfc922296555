#include <algorithm>

#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CurveDrawing.h"

namespace ZEPH {

// IGeometry

HRESULT BezierCurve::Project(ISpatialReference* target) {
    // The tolerance is in the unit of the old reference: a thousandth is a millimetre or a hundred metres.
    const ToleranceScope exact(0.0, Enclosing::Replace);
    return SegmentObject::Project(target);
}

// The controls stay where they are.
HRESULT BezierCurve::SnapToSpatialReference() {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    if (Succeeded(result) && !core_.IsEmpty() && !(ends[0] == core_.from && ends[1] == core_.to)) {
        Take({ends[0], core_.fromControl, core_.toControl, ends[1]});
    }
    return result;
}

// ITopologicalSegment

// A curve that lies in the west as a whole stays there.
HRESULT BezierCurve::ShiftAcrossPeriod(double longitude) {
    WKSPoint points[] = {core_.from, core_.fromControl, core_.toControl, core_.to};
    const bool reachesEast = std::ranges::any_of(points, [&](const WKSPoint& p) { return p.x >= longitude; });
    const HRESULT result = ShiftVertices(points, longitude);
    if (Succeeded(result) && reachesEast) Take({points[0], points[1], points[2], points[3]});
    return result;
}

// ITransform2D. A plan in millimetres has a tolerance of 1. Scaled to metres, every curve below a metre would be lost to it.

HRESULT BezierCurve::Scale(IPoint* origin, double sx, double sy) {
    const ToleranceScope exact(0.0, Enclosing::Replace);
    const HRESULT result = SegmentObject::Scale(origin, sx, sy);
    if (Succeeded(result)) Take(core_);
    return result;
}

HRESULT BezierCurve::Rotate(IPoint* origin, double angle) {
    const ToleranceScope exact(0.0, Enclosing::Replace);
    const HRESULT result = SegmentObject::Rotate(origin, angle);
    if (Succeeded(result) && angle != 0) Take(core_);
    return result;
}

HRESULT BezierCurve::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return S_OK;
    const ToleranceScope exact(0.0, Enclosing::Replace);
    const WKSPoint points[] = {core_.from, core_.to, core_.fromControl, core_.toControl};
    WKSPoint images[4];
    const HRESULT result = TransformVertices(direction, transformation, points, images);
    if (Succeeded(result)) Take({images[0], images[2], images[3], images[1]});
    return result;
}

// IWin32Shape

HRESULT BezierCurve::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size) return E_POINTER;
    *size = 0;
    if (core_.IsEmpty() || core_.IsNoLongerThan(0)) return S_OK;
    if (!buffer || !*buffer) return E_INVALIDARG;
    return AtBoundary([&] {
        struct {
            int32_t kind = 8, count = 4;
            DevicePoint points[4];
        } record;
        PutOnDevice(display, std::array{core_.from, core_.fromControl, core_.toControl, core_.to}, record.points);
        const bool isDot = std::ranges::count(record.points, record.points[0]) == 4;
        return isDot ? S_OK : GiveDrawing(record, size, *buffer);
    });
}

}  // namespace ZEPH
