#include "spatialref/datum/DatumShift.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

DatumEnds SystemsBelow(ISpatialReference* from, ISpatialReference* to) {
    const projection::SystemPair source = SystemsOf(from), target = SystemsOf(to);
    const DatumEnds ends{GeographicOf(source), GeographicOf(target)};
    const auto isDefined = [](const GeogCSHandle& system) { return system && system->unit; };
    return isDefined(ends.from) && isDefined(ends.to) ? ends : DatumEnds{};
}

DatumEnds DatumEndsOf(IGeoTransformation& transformation) {
    if (const auto own = Query<IDatumShift>(&transformation)) return own->Ends();
    ComPtr<ISpatialReference> from, to;
    Check(transformation.GetSpatialReferences(from.Receive(), to.Receive()));
    return SystemsBelow(from.Get(), to.Get());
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

HRESULT ShiftPositions(ITransformation& transformation, TransformDirection direction, std::span<WKSPoint> points,
                       bool sparesPoles) {
    const auto own = Query<IDatumShift>(&transformation);
    return own ? own->Shift(direction, points, {}, sparesPoles) : TransformInPlace(transformation, direction, points);
}

HRESULT ShiftCoordinates(IDatumShift& shift, TransformDirection direction, int32_t count, const double* in,
                         double* out) {
    if (count > 0 && (!in || !out)) return E_POINTER;
    const std::span points(reinterpret_cast<WKSPoint*>(out), static_cast<size_t>(std::max(count, 0)));
    if (in != out && !points.empty()) std::memmove(out, in, points.size_bytes());
    return shift.Shift(direction, points, {}, false);
}

}  // namespace ZEPH
