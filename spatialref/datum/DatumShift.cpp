#include "spatialref/datum/DatumShift.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "runtime/ThreadSettings.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

DatumEnds SystemsBelow(ISpatialReference* from, ISpatialReference* to) {
    const DatumEnds ends{GeographicOf(SystemsOf(from)), GeographicOf(SystemsOf(to))};
    return ends.from && ends.to ? ends : DatumEnds{};
}

DatumEnds DatumEndsOf(IGeoTransformation& transformation) {
    if (const auto own = Query<IDatumShift>(&transformation)) return own->Ends();
    ComPtr<ISpatialReference> from, to;
    Check(transformation.GetSpatialReferences(from.Receive(), to.Receive()));
    return SystemsBelow(from.Get(), to.Get());
}

ShiftOptions ShiftOptions::OfThread() {
    const ThreadSettings& settings = ThreadSettings::Current();
    return {.sparesPoles = settings.projectionFlag,
            .endsOnSpheroid = settings.shapePreservingFlag,
            .wrapsLongitudes = settings.shapePreservingFlag2,
            .windowLeft = settings.projectionSpan};
}

static double HalfCircleOf(const GeogCSHandle& system) { return HalfCircle(system->unit->factor); }

void ShiftBy(const projection::GeogTran& definition, TransformDirection direction, std::span<WKSPoint> points,
             std::span<double> heights, bool sparesPoles) {
    const auto way = IsForward(direction) ? projection::Direction::Forward : projection::Direction::Reverse;
    if (!sparesPoles || definition.method->UsesGrid()) {
        Apply(definition, points, heights, way);
        return;
    }
    const DatumEnds ends = DatumEnds{definition.from, definition.to}.Going(direction);
    const double sourcePole = HalfCircleOf(ends.from) / 2, targetPole = HalfCircleOf(ends.to) / 2;
    const double limit = sourcePole * (89.9 / 90);

    struct HeldBack {
        size_t index;
        double latitude;  // what was taken off, in the target's unit
    };
    std::vector<HeldBack> heldBack;
    for (size_t i = 0; i < points.size(); ++i) {
        const double y = points[i].y;
        if (std::abs(y) > limit) heldBack.push_back({i, (y - std::copysign(limit, y)) * targetPole / sourcePole});
    }
    for (const HeldBack& held : heldBack) points[held.index].y = std::copysign(limit, held.latitude);
    Apply(definition, points, heights, way);
    for (const auto& [index, latitude] : heldBack) {
        points[index].y = std::clamp(points[index].y + latitude, -targetPole, targetPole);
    }
}

// Each try starts lower by as much as the one before it has ended too high.
static void ShiftOntoSpheroid(IDatumShift& shift, TransformDirection direction, WKSPoint& point, bool sparesPoles) {
    constexpr int kMostTries = 5;
    constexpr double kOnSpheroid = 1e-14;
    WKSPoint image = point;
    double startHeight = 0;
    for (int i = 0; i < kMostTries; ++i) {
        double height = startHeight;
        image = point;
        Check(shift.Shift(direction, {&image, 1}, {&height, 1}, sparesPoles));
        if (!(std::abs(height) > kOnSpheroid)) break;
        startHeight -= height;
    }
    point = image;
}

static double LeftLongitudeOfSource(IDatumShift& shift, TransformDirection direction) {
    ComPtr<IGeographicCoordinateSystem> from, to;
    Check(Query<IGeoTransformationImpl>(&shift)->GetLibrarySpatialReferences(from.Receive(), to.Receive()));
    const auto source = Query<IGeographicCoordinateSystem2>(IsForward(direction) ? from : to);
    double left = kNoValue;
    Check(source ? source->GetLeftLongitude(VARIANT_FALSE, &left) : E_NOINTERFACE);
    return left;
}

// The window covers the same part of the globe in both systems, whatever their units and prime meridians.
static void WrapIntoWindow(const DatumEnds& ends, double sourceLeft, std::span<WKSPoint> points) {
    const double halfCircle = HalfCircleOf(ends.to);
    const double left = (sourceLeft / HalfCircleOf(ends.from) + ends.PrimeMeridianShift() / 180) * halfCircle;
    const double center = left + halfCircle;
    for (WKSPoint& p : points) {
        if (std::abs(p.x - center) > halfCircle) p.x = center + std::remainder(p.x - center, 2 * halfCircle);
    }
}

void ShiftPositions(IDatumShift& shift, TransformDirection direction, std::span<WKSPoint> points,
                    const ShiftOptions& options) {
    if (options.endsOnSpheroid) {
        for (WKSPoint& point : points) ShiftOntoSpheroid(shift, direction, point, options.sparesPoles);
    } else {
        Check(shift.Shift(direction, points, {}, options.sparesPoles));
    }
    if (!options.wrapsLongitudes) return;
    const DatumEnds ends = shift.Ends().Going(direction);
    if (!ends.from) return;
    const double left = HasValue(options.windowLeft) ? options.windowLeft : LeftLongitudeOfSource(shift, direction);
    WrapIntoWindow(ends, left, points);
}

HRESULT ShiftCoordinates(IDatumShift& shift, TransformDirection direction, int32_t count, const double* in,
                         double* out) {
    if (count > 0 && (!in || !out)) return E_POINTER;
    const std::span points(reinterpret_cast<WKSPoint*>(out), static_cast<size_t>(std::max(count, 0)));
    if (in != out && !points.empty()) std::memmove(out, in, points.size_bytes());
    return AtBoundary([&] {
        ShiftPositions(shift, direction, points, ShiftOptions::OfThread());
        return S_OK;
    });
}

}  // namespace ZEPH
