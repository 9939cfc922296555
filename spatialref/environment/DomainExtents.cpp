#include "spatialref/environment/DomainExtents.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "math/base/Envelopes.h"
#include "math/base/GridAxis.h"
#include "math/base/Points.h"
#include "spatialref/systems/CoordinateSystem.h"

namespace ZEPH {

namespace {

constexpr double kSteps = 2147483647;  // of a grid that belongs to no reference

double GridStepsOf(ISpatialReference* reference) {
    VARIANT_BOOL isHigh = VARIANT_FALSE;
    if (const auto precision = Query<IControlPrecision2>(reference)) precision->GetHighPrecision(&isHigh);
    return isHigh ? GridAxis::kHighRange : GridAxis::kLowRange;
}

WKSEnvelope SquareAround(const WKSEnvelope& e, double side) { return EnvelopeAbout(Center(e), side, side); }

ValueDomain Around(double min, double max, double steps, double precision) {
    const double middle = (min + max) / 2, half = steps / precision / 2;
    return {middle - half, middle + half, precision};
}

bool Covers(const ValueDomain& domain, double min, double max) { return domain.min < min && max < domain.max; }

// Halves a domain as long as it keeps plenty of room about the range. One that the grid fills already stays.
ValueDomain Refined(ValueDomain domain, double min, double max) {
    const double range = max - min;
    if (range == 0) return domain;
    for (ValueDomain finer = domain;;) {
        const double width = finer.max - finer.min;
        // Of a vanishing range, even the finest numbers end some time.
        if (!Covers(finer, min, max) || width * finer.precision >= kSteps || 12 * range > width) return domain;
        domain = finer;
        finer = Around(min, max, kSteps, 2 * finer.precision);
    }
}

}  // namespace

double AngleAt(const WKSPoint& a, const WKSPoint& vertex, const WKSPoint& c) {
    return std::atan2(Cross(a - vertex, c - vertex), Dot(a - vertex, c - vertex));
}

std::optional<double> MetreIn(ISpatialReference* reference) {
    const projection::SystemPair systems = SystemsOf(reference);
    if (const auto map = MapOf(systems)) return 1 / map->unit->factor;
    if (const auto globe = GeographicOf(systems)) return std::numbers::pi / 2 * 1e-7 / globe->unit->factor;
    return std::nullopt;
}

WKSEnvelope DomainAround(const WKSEnvelope& extent, ISpatialReference* reference, double precision) {
    double size = MaxDimension(extent);
    if (precision > 0) return SquareAround(extent, std::max(size, GridStepsOf(reference) / precision));

    constexpr double kLeastMetres = 50000, kRoom = 1.5, kHuge = 1e7, kRoomWhenHuge = 1.1;
    const std::optional<double> metre = MetreIn(reference);
    size = std::max(size, metre ? kLeastMetres * *metre : 1);
    const auto map = MapOf(SystemsOf(reference));
    const auto shape = map ? ShapeOf(*map) : nullptr;
    if (!shape) return SquareAround(extent, size * (!metre && size > kHuge ? kRoomWhenHuge : kRoom));

    WKSEnvelope horizon = kEmptyEnvelope;
    for (const WKSPoint& p : shape->projected.records[0].points) horizon = Union(horizon, *metre * p);
    const WKSEnvelope domain = Union(Intersection(SquareAround(extent, kRoom * size), horizon), extent);
    return SquareAround(domain, MaxDimension(domain));
}

std::optional<ValueDomain> DomainOfValues(double min, double max, double precision) {
    constexpr double kFinest = 1e6, kCoarsest = 1e-5;
    if (!(min <= max)) return std::nullopt;
    ValueDomain domain = Around(min, max, kSteps, precision == 0 ? kFinest : precision);
    if (Covers(domain, min, max)) return Refined(domain, min, max);
    if (precision != 0) return std::nullopt;
    while (!(Covers(domain, min, max) && domain.max - domain.min > 3 * (max - min))) {
        domain = Around(min, max, kSteps, domain.precision / 2);
        if (!(domain.precision >= kCoarsest)) return std::nullopt;
    }
    return Refined(domain, min, max);
}

std::optional<ValueDomain> DomainOfValues(ISpatialReference* reference, double min, double max, double precision) {
    if (!(min <= max)) return std::nullopt;
    const double steps = GridStepsOf(reference);
    const double asked = precision >= 1 ? precision : steps == GridAxis::kHighRange ? 1e4 : 1e3;
    const ValueDomain domain = Around(min, max, steps, asked);
    if (domain.min <= min && max <= domain.max) return domain;
    const ValueDomain wider = Around(min, max, steps, steps / (1.5 * (max - min)));
    return wider.precision >= 1 ? std::optional(wider) : std::nullopt;
}

}  // namespace ZEPH
