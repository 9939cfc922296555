/*
 * Answers three separate questions for code that works on segments: how to divide a length into
 * steps, what displacement a line stands for in a given reference, and how to bring points
 * together that lie on both sides of a longitude. They share no state. Failures come back as an
 * empty optional, an exception or an HRESULT, depending on the function.
 */
#include "geometry/SegmentServices.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/Point.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/Comparison.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

std::optional<Division> DivideByLength(double length, double first, double step, bool asRatio, double tolerance) {
    if (tolerance >= length) return Division{1, 0, 1};
    if (!asRatio) {
        first /= length;
        step /= length;
    }
    const double shortest = tolerance / length;
    if (step < shortest) step = 0;
    if (step > 1 - shortest) step = 1;
    first = first > 1 - shortest ? 1 : first <= shortest ? step : first;
    step = std::min(step, 1 - first);
    if (first >= 1 || step >= 1) return Division{1, 0, 1};
    // For a length of 10, a first piece of 2, steps of 3 and no tolerance, this is ceil(0.8 / 0.3)
    // + 1 = 4, with cuts at 0.2, 0.5 and 0.8. A step of 0 is caught after the division.
    const double pieces = std::ceil((1 - shortest - first) / step) + 1;
    if (!(step > 0) || !(pieces <= std::numeric_limits<int>::max())) return std::nullopt;
    return Division{first, step, static_cast<int>(pieces)};
}

WKSPoint DisplacementIn(ISpatialReference* reference, ILine* vector) {
    const auto segment = Query<ISegment>(vector);
    if (!segment) throw FailedCall{vector ? E_INVALIDARG : E_POINTER};
    ComPtr<ISpatialReference> own;
    Check(segment->GetSpatialReference(own.Receive()));
    if (!reference || !own || SpatialReferencesEqual(reference, own.Get())) {
        WKSPoint from, to;
        Check(segment->QueryFromWKSPoint(&from));
        Check(segment->QueryToWKSPoint(&to));
        return to - from;
    }
    ComPtr<IPoint> from, to;
    Check(segment->GetFromPoint(from.Receive()));
    Check(segment->GetToPoint(to.Receive()));
    Check(from->Project(reference));
    Check(to->Project(reference));
    return PositionOf(to.Get()) - PositionOf(from.Get());
}

HRESULT ShiftAcrossPeriod(std::span<WKSPoint> points, double longitude, ISpatialReference* reference) {
    double halfCircle = 0, smallAngle;
    if (const auto geographic = Query<IGeographicCoordinateSystem>(reference)) {
        geographic->GetUnitExtents(&halfCircle, &smallAngle);
    } else if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        projected->GetUnitExtents(&halfCircle, &smallAngle);
    } else {
        halfCircle = ThreadSettings::Current().projectionHalfCircle;
    }
    if (!(halfCircle > 0)) return E_NOINTERFACE;

    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    double east = kInfinity, west = -kInfinity;
    for (const WKSPoint& p : points) {
        if (p.x >= longitude) east = std::min(east, p.x);
        if (p.x < longitude) west = std::max(west, p.x);
    }
    // A narrow gap means the points already lie together. With a half circle of 180 and longitude
    // 0, 170 and -170 are 340 apart, so -170 becomes 190. An empty side counts as infinitely far.
    if (east - west < halfCircle) return E_FAIL;
    for (WKSPoint& p : points) {
        if (p.x < longitude) p.x += 2 * halfCircle;
    }
    return S_OK;
}

}  // namespace ZEPH
