// Points on the map of a projected coordinate system, and the map's shape.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "math/base/Envelopes.h"
#include "platform/com/ArrayView.h"
#include "projection/definitions/Convergence.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/Horizons.h"
#include "spatialref/systems/ProjectedCoordinateSystem.h"

namespace ZEPH {

using std::numbers::pi;

// Points, in place

template <class Convert>
static HRESULT ConvertPoints(int32_t count, WKSPoint* points, const Convert& convert) {
    // The count is checked before the pointer, and null is accepted when there are no points, so
    // an empty array passes.
    if (count < 0) return E_INVALIDARG;
    if (!points && count) return E_POINTER;
    return AtBoundary([&] {
        const std::span<WKSPoint> span(points, static_cast<size_t>(count));
        // convert tells how many points it could convert. With 3 points and 2 converted the result
        // is S_FALSE, and the good ones keep their new values.
        return convert(span) == span.size() ? S_OK : S_FALSE;
    });
}

// Opens the array and hands its elements to the pointer version of the same method, which does the
// checks and decides the result.
template <class Convert>
static HRESULT ConvertArray(SAFEARRAY** points, const Convert& convert) {
    ArrayView<WKSPoint> view;
    const HRESULT result = view.Open(points);
    if (Failed(result)) return result;
    return convert(static_cast<int32_t>(view.Elements().size()), view.Elements().data());
}

// On maps that repeat, longitudes beyond the edge go on beside it. Those that everybody uses, from -180 to 180, come onto
// the map itself, wherever its middle lies.
HRESULT ProjectedCoordinateSystem::Forward(int32_t count, WKSPoint* points) {
    return ConvertPoints(count, points, [&](auto span) {
        const auto& shape = ShapeOf(Current());
        // CentralLongitude fails without a map, so the shape is checked first. For other maps the
        // centre counts as 0, which switches the loop below off: longitudes from -180 to 180 are
        // never more than a half turn from 0.
        const double centre = shape && shape->flags & projection::kRepeats ? CentralLongitude() : 0;
        const double half = HalfCircle(RadiansPerUnit());
        for (size_t i = 0; i < span.size() && centre != 0; ++i) {
            const double x = span[i].x, aside = x - centre;
            // Example on a map round 150 degrees: -164.655 lies 314.655 west of the middle, more
            // than a half turn, so 360 is added and it becomes 195.345, which is 45.345 east of
            // it. 195.345 itself is outside the everyday range and stays, and so does 190 on a map
            // round 0, which lands beyond the edge.
            if (std::abs(x) <= half && std::abs(aside) > half) span[i].x -= std::copysign(2 * half, aside);
        }
        return projection::Forward(Current(), span);
    });
}

HRESULT ProjectedCoordinateSystem::Inverse(int32_t count, WKSPoint* points) {
    constexpr double kGreenwich = 0;  // longitudes as everybody uses them, also on maps beside the antimeridian
    return ConvertPoints(count, points, [&](auto span) { return projection::Inverse(Current(), span, kGreenwich); });
}

HRESULT ProjectedCoordinateSystem::InverseFromLongitude(double leftLongitude, int32_t count, WKSPoint* points) {
    // Inverse wants the middle of the range, which lies a half turn east of its left end: -180
    // gives 0, and 0 gives 180.
    const double centre = leftLongitude + HalfCircle(RadiansPerUnit());
    return ConvertPoints(count, points, [&](auto span) { return projection::Inverse(Current(), span, centre); });
}

HRESULT ProjectedCoordinateSystem::Forward(SAFEARRAY** points) {
    // The pack holds the count and the pointer, so the call picks the overload for pointers and
    // does not come back here.
    return ConvertArray(points, [&](auto... all) { return Forward(all...); });
}

HRESULT ProjectedCoordinateSystem::Inverse(SAFEARRAY** points) {
    return ConvertArray(points, [&](auto... all) { return Inverse(all...); });
}

HRESULT ProjectedCoordinateSystem::InverseFromLongitude(double leftLongitude, SAFEARRAY** points) {
    return ConvertArray(points, [&](auto... all) { return InverseFromLongitude(leftLongitude, all...); });
}

HRESULT ProjectedCoordinateSystem::GetConvergenceAngle(const WKSPoint* point, VARIANT_BOOL clockwise, double* angle) {
    if (!point || !angle) return E_POINTER;
    *angle = 0;
    return AtBoundary([&] {
        // The angle comes in radians, clockwise, and leaves in degrees whatever the unit of the
        // system; the other direction changes the sign. For 12 east, 42 north in zone 33 that is
        // about -2.008 clockwise and 2.008 otherwise.
        const double radians = ConvergenceAngle(Current(), *point);
        // A point without an angle is a failure, and the caller's variable then holds the 0 set
        // above.
        if (!HasValue(radians)) return E_FAIL;
        *angle = (clockwise ? radians : -radians) * 180 / pi;
        return S_OK;
    });
}

// The shape

// Callers know a system without a description of its map by this result, whatever the reason.
const projection::MapShape& ProjectedCoordinateSystem::Shape() const {
    const auto& shape = ShapeOf(Current());
    if (!shape) throw FailedCall{E_OUTOFMEMORY};
    return *shape;
}

// Where it is one of the parameters, it has all of that one's digits, which the way over radians would spoil.
double ProjectedCoordinateSystem::CentralLongitude() const {
    const double half = HalfCircle(RadiansPerUnit()), converted = Shape().centralLongitude / pi * half;
    for (const projection::ParameterIndex index : {projection::kCentralMeridian, projection::kLongitudeOfCenter}) {
        // The limit is 1e-14 of a half turn, 1.8e-12 for degrees, so it lets rounding through but
        // no parameter that really differs. On a map round 150 degrees the answer is thus the
        // parameter's own 150, and GetCentralLongitude can be compared exactly.
        if (std::abs(Current().values[index] - converted) < 1e-14 * half) return Current().values[index];
    }
    return converted;
}

HRESULT ProjectedCoordinateSystem::GetCentralLongitude(double* longitude) {
    if (!longitude) return E_POINTER;
    return AtBoundary([&] { return Give(longitude, CentralLongitude()); });
}

HRESULT ProjectedCoordinateSystem::GetPole(int side, WKSPoint* pole) {
    if (!pole) return E_POINTER;
    *pole = kEmptyPoint;
    return AtBoundary([&] {
        // The south pole's flags are moved down to where the north pole's stand, so that one test
        // serves for both.
        const uint32_t flags = side > 0 ? Shape().flags : Shape().flags >> projection::kSouthShift;
        // A pole neither on the rim nor inside has no point to give, as on a Mercator map, where
        // it would be infinitely far away. The point stays empty.
        if (!(flags & (projection::kPoleOnRim | projection::kPoleInside))) return S_FALSE;
        *pole = {CentralLongitude(), side * HalfCircle(RadiansPerUnit()) / 2};
        // The pole starts as a longitude and latitude, 15 and 90 for the north pole in zone 33,
        // and is projected in place.
        return Forward(1, pole);
    });
}

template <class Flags>
HRESULT ProjectedCoordinateSystem::GiveFlags(Flags* flags, int shift) {
    if (!flags) return E_POINTER;
    // The shift binds before the mask. With flags of 0x36, binary 00110110, a shift of 0 gives 2,
    // 2 gives 1, 4 gives 3 and 6 gives 0.
    return AtBoundary([&] { return Give(flags, static_cast<Flags>(Shape().flags >> shift & 3)); });
}
// The header calls the template from inline methods, but its body is visible here alone, so other
// files link against these two. A further type of flags needs a line of its own.
template HRESULT ProjectedCoordinateSystem::GiveFlags(PoleKind*, int);
template HRESULT ProjectedCoordinateSystem::GiveFlags(PoleShape*, int);

HRESULT ProjectedCoordinateSystem::HasFlag(VARIANT_BOOL* answer, uint32_t flag) {
    if (!answer) return E_POINTER;
    return AtBoundary([&] { return Answer(answer, Shape().flags & flag); });
}

// Horizons. That of a system without a map is an empty rectangle.

static bool NeedsPolygon(const projection::Horizon& horizon) {
    // The test for no records has to come first, as the first record is read right after it.
    return horizon.records.empty() || horizon.records[0].kind != projection::HorizonKind::Rectangle;
}

static bool NeedsGeographicPolygon(const projection::ProjCS& system) {
    // False also without a map, so such a system counts as one with a rectangle, which is then
    // empty.
    return ShapeOf(system) && NeedsPolygon(ShapeOf(system)->geographic);
}

// Poles, and half turns from the central longitude, come out exactly: callers compare them so.
WKSEnvelope ProjectedCoordinateSystem::GeographicRectangle() const {
    if (!ShapeOf(Current())) return kEmptyEnvelope;
    const double half = HalfCircle(RadiansPerUnit()), centre = CentralLongitude();
    const auto inUnits = [&](double radians) {
        // Rounding to 1e-12 of a degree takes away what the way over pi has left, so that a
        // quarter turn is exactly 90 before it goes into the system's unit, 100 for grads.
        const double degrees = std::round(radians / pi * 180e12) / 1e12;
        return ConvertAngle(degrees, 180, half);
    };
    // Only the distance from the centre goes through radians; the centre is added with its exact
    // digits. A full turn round 150 degrees thus runs from -30 to 330.
    const auto longitude = [&](double radians) { return centre + inUnits(radians - Shape().centralLongitude); };
    const auto& corners = Shape().geographic.records[0].points;
    return {longitude(corners[0].x), inUnits(corners[0].y), longitude(corners[1].x), inUnits(corners[1].y)};
}

HRESULT ProjectedCoordinateSystem::GetHorizonRectangleCount(int32_t* count) {
    return AtBoundary([&] { return Give(count, NeedsGeographicPolygon(Current()) ? 0 : 1); });
}

HRESULT ProjectedCoordinateSystem::GetHorizonRectangle(int32_t index, HorizonRectangle** rectangle) {
    // The caller brings the rectangle to be filled, so both the pointer and what it points to must
    // be there.
    if (!rectangle || !*rectangle) return E_POINTER;
    return AtBoundary([&] {
        if (index != 0 || NeedsGeographicPolygon(Current())) return S_FALSE;
        // The result points to these corners, so they have to be kept in the system, where a local
        // array would be gone on return.
        const auto& corners = horizonCorners_.Get([&] {
            const WKSEnvelope horizon = GeographicRectangle();
            return std::array{WKSPoint{horizon.xMin, horizon.yMin}, WKSPoint{horizon.xMax, horizon.yMax}};
        });
        **rectangle = {1, index, 2, corners.data()};
        return S_OK;
    });
}

// Sets empty answers before the work begins and fills them after make has returned, so a failure
// in between leaves no half of a result. The polygon's reference goes over to the caller.
template <class Make>
static HRESULT GiveHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included, IGeometry** polygon, const Make& make) {
    if (!envelope || !included || !polygon) return E_POINTER;
    *envelope = kEmptyEnvelope;
    *included = VARIANT_TRUE;
    *polygon = nullptr;
    return AtBoundary([&] {
        HorizonArea area = make();
        *envelope = area.envelope;
        *polygon = area.polygon.Detach();
        return S_OK;
    });
}

HRESULT ProjectedCoordinateSystem::GetGeographicHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included,
                                                        IGeometry** polygon) {
    return GiveHorizon(envelope, included, polygon, [&]() -> HorizonArea {
        if (!NeedsGeographicPolygon(Current())) return {GeographicRectangle(), nullptr};
        // The factor turns the horizon's radians into the system's angular unit: 180 / pi for
        // degrees.
        return AreaWithin(Shape().geographic, HalfCircle(RadiansPerUnit()) / pi,
                          static_cast<ISpatialReference3*>(&Geographic()));
    });
}

HRESULT ProjectedCoordinateSystem::GetProjectedHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included,
                                                       IGeometry** polygon) {
    return GiveHorizon(envelope, included, polygon, [&]() -> HorizonArea {
        // Checked before Shape(), which would turn the missing map into a failure.
        if (!ShapeOf(Current())) return {kEmptyEnvelope, nullptr};
        const projection::Horizon& horizon = Shape().projected;
        const double meters = MetersPerUnit();
        if (NeedsPolygon(horizon)) {
            constexpr double kRoom = 1.000001;  // for coordinates on the very edge of the grid
            constexpr double kArcMeters = 0.5;
            // The grid is in the units of the map, so its domain needs no conversion, unlike the
            // horizon and the length of arc beside it.
            const Grid& grid = GetPrecision().grid;
            return AreaWithin(horizon, 1 / meters, static_cast<ISpatialReference3*>(this),
                              grid.HasXY() ? ExpandedByRatio(grid.XYDomain(), kRoom, kRoom) : kEmptyEnvelope,
                              kArcMeters / meters);
        }
        constexpr double kMargin = 0.5;  // metres, so that rounding leaves no coordinate without
        // The margin is taken in metres, inwards on all four sides, before the division. An edge
        // at -20000000 metres becomes -19999.9995 on a map in kilometres.
        const WKSPoint low = horizon.records[0].points[0], high = horizon.records[0].points[1];
        return {{(low.x + kMargin) / meters, (low.y + kMargin) / meters, (high.x - kMargin) / meters,
                 (high.y - kMargin) / meters},
                nullptr};
    });
}

HRESULT ProjectedCoordinateSystem::GetShiftedGeographicHorizon(int32_t turns, IGeometry** polygon) {
    if (!polygon) return E_POINTER;
    *polygon = nullptr;
    return AtBoundary([&] {
        // A rectangle has no polygon to shift, so the answer is S_FALSE with null.
        if (!NeedsGeographicPolygon(Current())) return S_FALSE;
        const double half = HalfCircle(RadiansPerUnit());
        // Each turn moves the polygon by twice half, 360 for degrees; with 0 turns it is handed
        // out as it was made.
        HorizonArea area = AreaWithin(Shape().geographic, half / pi, static_cast<ISpatialReference3*>(&Geographic()));
        *polygon = (turns == 0 ? area.polygon : MovedEast(*area.polygon, 2 * half * turns)).Detach();
        return S_OK;
    });
}

// Maps on which longitudes wind round a pole have an upright central meridian, from pole to pole; where a pole is not
// shown, it ends at the edge of the map.
HRESULT ProjectedCoordinateSystem::GetMeridianLine(uint32_t* pointCount, const WKSPoint** points, uint32_t* partCount,
                                                   const int32_t** partSizes, VARIANT_BOOL* straight) {
    if (!pointCount || !points || !partCount || !partSizes || !straight) return E_POINTER;
    *pointCount = *partCount = 0;
    *points = nullptr;
    *partSizes = nullptr;
    return AtBoundary([&] {
        // Callers get a pointer to it, so it has to outlast the call.
        static constexpr int32_t kSizes[] = {2};
        const uint32_t flags = Shape().flags;
        *straight = ToVariantBool(flags & projection::kStraightMeridian);
        constexpr uint32_t kInside = projection::kPoleInside | projection::kPoleInside << projection::kSouthShift;
        // Without a pole inside the map there is no line, yet the call succeeds, and whether the
        // meridian is straight has already been answered.
        if (!(flags & kInside)) return S_OK;
        const auto& line = meridianLine_.Get([&] {
            std::array<WKSPoint, 2> poles{kEmptyPoint, kEmptyPoint};
            // S_FALSE from GetPole means that the pole has no point here. The flags tested above
            // name at least one pole as inside, so a missing end can borrow the x of the other,
            // the line being upright.
            const bool hasSouth = GetPole(-1, &poles[0]) == S_OK, hasNorth = GetPole(1, &poles[1]) == S_OK;
            const double unit = MetersPerUnit();
            // The extent is in metres, the poles are in the units of the map.
            if (!hasSouth) poles[0] = {poles[1].x, Shape().extent.yMin / unit};
            if (!hasNorth) poles[1] = {poles[0].x, Shape().extent.yMax / unit};
            return poles;
        });
        *pointCount = 2;
        *points = line.data();
        *partCount = 1;
        *partSizes = kSizes;
        return S_OK;
    });
}

HRESULT ProjectedCoordinateSystem::GetSeamLines(IGeometryCollection** lines) {
    return GiveObject(lines, [&]() -> ComPtr<IGeometryCollection> {
        if (!ShapeOf(Current())) return nullptr;
        const projection::Horizon& horizon = Shape().geographic;
        const auto isSeam = [](const auto& record) { return record.kind == projection::HorizonKind::Seam; };
        // Without a map or without a seam the result is null, so a collection, where there is one,
        // has something in it.
        if (std::ranges::none_of(horizon.records, isSeam)) return nullptr;
        return SeamsOf(horizon, HalfCircle(RadiansPerUnit()) / pi, static_cast<ISpatialReference3*>(&Geographic()));
    });
}

}  // namespace ZEPH
