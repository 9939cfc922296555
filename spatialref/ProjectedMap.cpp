// Points on the map of a projected coordinate system, and the map's shape.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/com/ArrayView.h"
#include "spatialref/GeodeticFrame.h"
#include "spatialref/Horizons.h"
#include "spatialref/ProjectedCoordinateSystem.h"

namespace ZEPH {

using std::numbers::pi;

// Points, in place

template <class Convert>
static HRESULT ConvertPoints(int32_t count, WKSPoint* points, const Convert& convert) {
    // Comes before the cast to size_t, which would turn a negative count into a huge one. A null
    // pointer passes if there are no points.
    if (count < 0) return E_INVALIDARG;
    if (!points && count) return E_POINTER;
    return AtBoundary([&] {
        const std::span<WKSPoint> span(points, static_cast<size_t>(count));
        // The conversion returns how many points it managed. S_FALSE therefore means that at least
        // one failed while the others may well be converted.
        return convert(span) == span.size() ? S_OK : S_FALSE;
    });
}

template <class Convert>
static HRESULT ConvertArray(SAFEARRAY** points, const Convert& convert) {
    // The view gives access to the elements of the caller's array, so the points are converted in
    // place, and it stays open until the conversion is done.
    ArrayView<WKSPoint> view;
    const HRESULT result = view.Open(points);
    if (Failed(result)) return result;
    return convert(static_cast<int32_t>(view.Elements().size()), view.Elements().data());
}

HRESULT ProjectedCoordinateSystem::Forward(int32_t count, WKSPoint* points) {
    return ConvertPoints(count, points, [&](auto span) { return projection::Forward(Current(), span); });
}

HRESULT ProjectedCoordinateSystem::Inverse(int32_t count, WKSPoint* points) {
    return ConvertPoints(count, points, [&](auto span) { return projection::Inverse(Current(), span); });
}

HRESULT ProjectedCoordinateSystem::InverseFromLongitude(double leftLongitude, int32_t count, WKSPoint* points) {
    // The projection wants the middle of the range of longitudes, which is half a circle to the
    // right of its left edge: in degrees, -180 gives 0 and 0 gives 180.
    const double centre = leftLongitude + HalfCircle(RadiansPerUnit());
    return ConvertPoints(count, points, [&](auto span) { return projection::Inverse(Current(), span, centre); });
}

HRESULT ProjectedCoordinateSystem::Forward(SAFEARRAY** points) {
    // The pack is a count and a pointer, which picks the overload for plain points. That one does
    // all further checks.
    return ConvertArray(points, [&](auto... all) { return Forward(all...); });
}

HRESULT ProjectedCoordinateSystem::Inverse(SAFEARRAY** points) {
    return ConvertArray(points, [&](auto... all) { return Inverse(all...); });
}

HRESULT ProjectedCoordinateSystem::InverseFromLongitude(double leftLongitude, SAFEARRAY** points) {
    return ConvertArray(points, [&](auto... all) { return InverseFromLongitude(leftLongitude, all...); });
}

// At a point of the map, true north is where the next point of the same meridian lies.
HRESULT ProjectedCoordinateSystem::GetConvergenceAngle(const WKSPoint* point, VARIANT_BOOL clockwise, double* angle) {
    if (!point || !angle) return E_POINTER;
    *angle = 0;
    return AtBoundary([&] {
        // Inverse works in place, so it gets a copy and the caller's point stays as it is.
        WKSPoint place = *point;
        if (projection::Inverse(Current(), {&place, 1}) != 1) return E_FAIL;
        // In degrees this is 0.000018, about two metres on the ground to each side: short enough
        // to take the meridian as straight, long enough to stand out from rounding.
        const double step = HalfCircle(RadiansPerUnit()) * 1e-7;
        WKSPoint meridian[] = {{place.x, place.y - step}, {place.x, place.y + step}};
        if (projection::Forward(Current(), meridian) != 2) return E_FAIL;
        // With x as the first argument, 0 is straight up the map and a lean to the right is
        // positive. A meridian leaning 2 degrees to the right gives 2, or -2 when clockwise is
        // asked for.
        const double fromGridNorth = std::atan2(meridian[1].x - meridian[0].x, meridian[1].y - meridian[0].y);
        *angle = (clockwise ? -fromGridNorth : fromGridNorth) * 180 / pi;
        return S_OK;
    });
}

// The shape

const projection::MapShape& ProjectedCoordinateSystem::Shape() const {
    // A system may have no shape. This throws then, so the callers here ask for the shape inside
    // AtBoundary, which turns it into a result.
    const auto& shape = ShapeOf(Current());
    if (!shape) throw FailedCall{E_FAIL};
    return *shape;
}

WKSPoint ProjectedCoordinateSystem::FromRadians(const WKSPoint& point) const {
    const double half = HalfCircle(RadiansPerUnit());
    return {point.x / pi * half, point.y / pi * half};   // so that half a turn comes out exactly
}

HRESULT ProjectedCoordinateSystem::GetCentralLongitude(double* longitude) {
    return AtBoundary([&] { return Give(longitude, FromRadians({Shape().centralLongitude, 0}).x); });
}

// The side is also the sign of the latitude, so it has to be 1 for the north and -1 for the south.
HRESULT ProjectedCoordinateSystem::GetPole(int side, WKSPoint* pole) {
    if (!pole) return E_POINTER;
    *pole = kEmptyPoint;
    return AtBoundary([&] {
        const uint32_t flags = side > 0 ? Shape().flags : Shape().flags >> projection::kSouthShift;
        // These two bits are zero when the map does not show the pole. The answer is then S_FALSE
        // with an empty point.
        if (!(flags & 3)) return S_FALSE;
        *pole = FromRadians({Shape().centralLongitude, side * pi / 2});
        // Converts the pole in place from longitude and latitude to the map. With one point,
        // S_FALSE means that it could not be projected.
        return Forward(1, pole);
    });
}

template <class Flags>
HRESULT ProjectedCoordinateSystem::GiveFlags(Flags* flags, int shift) {
    // The shift binds tighter than the mask: the field is moved down first and then cut to its two
    // bits. The enumerations therefore have to match the stored values.
    return AtBoundary([&] { return Give(flags, static_cast<Flags>(Shape().flags >> shift & 3)); });
}
// The body of the template is visible in this translation unit alone, so calls from others need
// these two instantiations to link.
template HRESULT ProjectedCoordinateSystem::GiveFlags(PoleKind*, int);
template HRESULT ProjectedCoordinateSystem::GiveFlags(PoleShape*, int);

HRESULT ProjectedCoordinateSystem::HasFlag(VARIANT_BOOL* answer, uint32_t flag) {
    return AtBoundary([&] { return Answer(answer, Shape().flags & flag); });
}

// Horizons

static bool IsRectangle(const projection::Horizon& horizon) {
    // A horizon may have no records, so this is asked before the first one is read.
    return !horizon.records.empty() && horizon.records[0].kind == projection::HorizonKind::Rectangle;
}

HRESULT ProjectedCoordinateSystem::GetHorizonRectangleCount(int32_t* count) {
    // The answer is 0 or 1, the truth value as a number. This is why the next method accepts no
    // index but 0.
    return AtBoundary([&] { return Give(count, IsRectangle(Shape().geographic)); });
}

// The caller provides the structure, so both pointers have to be set. Its corners are not copied:
// it points into this object, stays valid no longer than the object lives, and shows other values
// once a later call has filled them again.
HRESULT ProjectedCoordinateSystem::GetHorizonRectangle(int32_t index, HorizonRectangle** rectangle) {
    if (!rectangle || !*rectangle) return E_POINTER;
    return AtBoundary([&] {
        const projection::Horizon& horizon = Shape().geographic;
        if (index != 0 || !IsRectangle(horizon)) return S_FALSE;
        for (size_t i = 0; i < 2; ++i) horizonCorners_[i] = FromRadians(horizon.records[0].points[i]);
        **rectangle = {1, index, 2, horizonCorners_};
        return S_OK;
    });
}

// Both horizons have coordinates of their own, which `scale` brings into the system's units.
static HRESULT GiveHorizon(const projection::Horizon& horizon, double scale, double margin,
                           ISpatialReference* reference, WKSEnvelope* envelope, VARIANT_BOOL* included,
                           IGeometry** polygon) {
    // The results are written at the end, when nothing can fail any more, so a failure while the
    // area is built leaves them untouched. A rectangle is told by its envelope alone and gives a
    // null polygon.
    if (!envelope || !included || !polygon) return E_POINTER;
    HorizonArea area;
    if (IsRectangle(horizon)) {
        const WKSPoint low = horizon.records[0].points[0], high = horizon.records[0].points[1];
        // The margin is in target units and pulls all four sides inwards.
        area.envelope = {low.x * scale + margin, low.y * scale + margin, high.x * scale - margin,
                         high.y * scale - margin};
    } else {
        area = AreaWithin(horizon, scale, reference);
    }
    *envelope = area.envelope;
    *included = VARIANT_TRUE;
    *polygon = area.polygon.Detach();
    return S_OK;
}

HRESULT ProjectedCoordinateSystem::GetGeographicHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included,
                                                        IGeometry** polygon) {
    return AtBoundary([&] {
        ComPtr<IGeographicCoordinateSystem> geographic;
        Check(GetGeographicCoordinateSystem(geographic.Receive()));
        // In degrees this is 180 / pi, about 57.3.
        const double unitsPerRadian = HalfCircle(RadiansPerUnit()) / pi;
        return GiveHorizon(Shape().geographic, unitsPerRadian, 0, geographic.Get(), envelope, included, polygon);
    });
}

// Half a metre inside, so that rounding leaves no coordinate without.
HRESULT ProjectedCoordinateSystem::GetProjectedHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included,
                                                       IGeometry** polygon) {
    return AtBoundary([&] {
        // In feet of 0.3048 metres there are about 3.28 units to the metre, which makes the margin
        // about 1.64.
        const double unitsPerMeter = 1 / MetersPerUnit();
        return GiveHorizon(Shape().projected, unitsPerMeter, 0.5 * unitsPerMeter,
                           static_cast<ISpatialReference3*>(this), envelope, included, polygon);
    });
}

HRESULT ProjectedCoordinateSystem::GetShiftedGeographicHorizon(int32_t turns, IGeometry** polygon) {
    if (!polygon) return E_POINTER;
    *polygon = nullptr;
    // A rectangle has no polygon that could be shifted, so the answer is S_FALSE and the result
    // stays null.
    return AtBoundary([&] { return IsRectangle(Shape().geographic) ? S_FALSE : ShiftHorizon(turns, polygon); });
}

HRESULT ProjectedCoordinateSystem::GetSeamLines(IGeometryCollection** lines) {
    if (!lines) return E_POINTER;
    *lines = nullptr;
    return AtBoundary([&] {
        const projection::Horizon& horizon = Shape().geographic;
        // One record of the kind is enough, since the count serves as a truth value. A map without
        // seams gives S_OK and null lines, so callers have to test the pointer as well as the
        // result.
        const bool isTorn =
            std::ranges::count(horizon.records, projection::HorizonKind::Seam, &projection::HorizonRecord::kind);
        if (!isTorn) return S_OK;
        ComPtr<IGeographicCoordinateSystem> geographic;
        Check(GetGeographicCoordinateSystem(geographic.Receive()));
        *lines = SeamsOf(horizon, HalfCircle(RadiansPerUnit()) / pi, geographic.Get()).Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
