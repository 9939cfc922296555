// Which points a map holds and which it can show. Those beyond its limits become empty.

#pragma once

#include <cmath>
#include <limits>
#include <optional>
#include <span>

#include "projection/definitions/Definitions.h"
#include "projection/maps/MapShape.h"

namespace ZEPH {

// One turn of longitudes, or a part of one.
struct LongitudeBand {
    double west, east, turn;

    // Where the next turn begins is no more of this one.
    static LongitudeBand From(double west, double turn) { return {west, std::nextafter(west + turn, west), turn}; }

    // By one turn, and by further ones only where that is not enough: so 540 degrees are 180, and not -180. What rounding
    // has put beyond the western edge belongs there, and not to the other side of the world.
    double Wrap(double x) const {
        if (x < west) {
            if (x >= west - 1e-12 * turn) return west;
            x += turn;
        } else if (x > east) {
            x -= turn;
        }
        return x < west || x > west + turn ? x - turn * std::floor((x - west) / turn) : x;
    }
};

// The part of the globe that a map shows, in the unit of its geographic system. It lives no longer than the map.
class GlobePart {
public:
    GlobePart(const projection::ProjCS& map, double marginRadians);

    const LongitudeBand& Longitudes() const { return longitudes_; }
    bool Holds(const WKSPoint& p) const {
        return p.x >= longitudes_.west && p.x <= longitudes_.east && p.y >= south_ && p.y <= north_ &&
               (!ring_ || RingHolds(p));
    }

private:
    static constexpr double kFar = std::numeric_limits<double>::infinity();

    bool RingHolds(const WKSPoint& p) const;

    double radiansPerUnit_, margin_;
    LongitudeBand longitudes_;
    double south_ = -kFar, north_ = kFar;
    const projection::Horizon* ring_ = nullptr;  // where the part is no rectangle
    WKSEnvelope ringExtent_{};
};

// For points that leave a map. A rectangular one is asked before they are brought to the globe. The outline of any
// other is a curve that no ring follows exactly, so its points are asked where they have arrived.
class SourceLimits {
public:
    explicit SourceLimits(const projection::ProjCS& map);

    void KeepOnMap(std::span<WKSPoint> points) const;
    void KeepOnGlobe(std::span<WKSPoint> points) const;

private:
    std::optional<WKSEnvelope> rectangle_;
    std::optional<GlobePart> globe_;
};

// For points on their way to a map.
class TargetLimits {
public:
    explicit TargetLimits(const projection::ProjCS& map);

    // Brings them to the map's turn, and a little away from a pole that lies at infinity.
    void Fit(std::span<WKSPoint> positions) const;

private:
    GlobePart globe_;
    double pole_, poleGap_;
    double south_, north_;  // the farthest that the map can draw
};

}  // namespace ZEPH
