#include "spatialref/projecting/PointProjectionLimits.h"

#include <numbers>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH {

using projection::Horizon;
using projection::HorizonKind;
using projection::ProjCS;
using std::numbers::pi;

// A map holds what lies on its rim, whatever rounding or a grid of coordinates has made of it.
static constexpr double kRimMeters = 0.5, kRimRadians = 1e-6, kRoundingRadians = 1e-12;

static std::optional<WKSEnvelope> RectangleOf(const Horizon& horizon) {
    if (horizon.records.empty() || horizon.records[0].kind != HorizonKind::Rectangle) return std::nullopt;
    return EnvelopeOf(horizon.records[0].points);
}

// A torn map stops just short of its antimeridian, so that lines are cut there. Single points may lie on it.
static WKSEnvelope UpToFarMeridian(const WKSEnvelope& globe) {
    constexpr double kWidestGap = 1e-5;
    const double gap = 2 * pi - Width(globe);
    return gap > 0 && gap < kWidestGap ? Expanded(globe, gap / 2, 0) : globe;
}

GlobePart::GlobePart(const ProjCS& map, double marginRadians)
    : radiansPerUnit_(map.geographic->unit->factor),
      margin_(marginRadians),
      longitudes_{-kFar, kFar, 2 * HalfCircle(radiansPerUnit_)} {
    const auto& shape = ShapeOf(map);
    if (!shape || shape->geographic.records.empty()) return;
    if (const auto rectangle = RectangleOf(shape->geographic)) {
        const WKSEnvelope globe = Expanded(UpToFarMeridian(*rectangle), marginRadians);
        longitudes_.west = globe.xMin / radiansPerUnit_;
        longitudes_.east = globe.xMax / radiansPerUnit_;
        south_ = globe.yMin / radiansPerUnit_;
        north_ = globe.yMax / radiansPerUnit_;
    } else {
        ring_ = &shape->geographic;
        ringExtent_ = Expanded(EnvelopeOf(ring_->records[0].points), marginRadians);
    }
}

bool GlobePart::RingHolds(const WKSPoint& p) const {
    const double latitude = p.y * radiansPerUnit_;
    if (latitude < ringExtent_.yMin || latitude > ringExtent_.yMax) return !ring_->surrounds;
    const double middle = (ringExtent_.xMin + ringExtent_.xMax) / 2;
    const WKSPoint position{middle + std::remainder(p.x * radiansPerUnit_ - middle, 2 * pi), latitude};
    const auto holds = [&](double east, double north) {
        const RingSide side = LocateInRing(position + WKSPoint{east, north}, ring_->records[0].points);
        return side != (ring_->surrounds ? RingSide::Outside : RingSide::Inside);
    };
    if (holds(0, 0)) return true;
    const double north = margin_, east = margin_ / std::max(std::cos(latitude), margin_);
    return holds(0, north) || holds(0, -north) || holds(east, 0) || holds(-east, 0);
}

SourceLimits::SourceLimits(const ProjCS& map) {
    const auto& shape = ShapeOf(map);
    if (const auto meters = shape ? RectangleOf(shape->projected) : std::nullopt) {
        const WKSEnvelope rim = Expanded(*meters, kRimMeters);
        const double unit = map.unit->factor;
        rectangle_ = {rim.xMin / unit, rim.yMin / unit, rim.xMax / unit, rim.yMax / unit};
        if (shape->flags & projection::kRepeats) {  // as does a web map that was scrolled over the antimeridian
            rectangle_->xMin = -HUGE_VAL;
            rectangle_->xMax = HUGE_VAL;
        }
    } else {
        globe_.emplace(map, kRimRadians);
    }
}

void SourceLimits::KeepOnMap(std::span<WKSPoint> points) const {
    if (!rectangle_) return;
    const WKSEnvelope map = *rectangle_;
    for (WKSPoint& p : points) {
        if (!Contains(map, p)) p = kEmptyPoint;
    }
}

void SourceLimits::KeepOnGlobe(std::span<WKSPoint> points) const {
    if (!globe_) return;
    for (WKSPoint& p : points) {
        if (!globe_->Holds(p)) p = kEmptyPoint;
    }
}

TargetLimits::TargetLimits(const ProjCS& map)
    : globe_(map, kRoundingRadians),
      pole_(globe_.Longitudes().turn / 4),
      poleGap_(kSmallAngle / map.geographic->unit->factor),
      south_(-pole_),
      north_(pole_) {
    const uint32_t flags = ShapeOf(map) ? ShapeOf(map)->flags : 0;
    const auto isDrawn = [](uint32_t pole) {
        const uint32_t shape = pole & projection::kPoleAtInfinity;
        return shape == projection::kPolePoint || shape == projection::kPoleLine;
    };
    if (!isDrawn(flags)) north_ -= poleGap_;
    if (!isDrawn(flags >> projection::kSouthShift)) south_ += poleGap_;
}

void TargetLimits::Fit(std::span<WKSPoint> positions) const {
    const TargetLimits limits = *this;  // in registers: for all the compiler knows, a point could be one of them
    for (WKSPoint& p : positions) {
        if (std::abs(std::abs(p.y) - limits.pole_) <= limits.poleGap_) {
            p.y = std::clamp(p.y, limits.south_, limits.north_);
        }
        if (limits.globe_.Holds(p)) continue;
        p.x = limits.globe_.Longitudes().Wrap(p.x);
        if (!limits.globe_.Holds(p)) p = kEmptyPoint;
    }
}

}  // namespace ZEPH
