// Geographic coordinates on an ellipsoid to X, Y, Z from its centre, and back.

#pragma once

#include "projection/base/Projector.h"

namespace ZEPH::projection {

// Geographic points are longitude and latitude in radians and the height above the ellipsoid; lengths
// have the unit of its axis. NaN in a coordinate gives NaN in all that depend on it.
class Geocentric {
public:
    explicit Geocentric(const Ellipsoid&);

    WKSPointZ FromGeographic(WKSPointZ) const;
    WKSPointZ ToGeographic(WKSPointZ) const;  // on the polar axis, longitude 0

private:
    double semiMajor_, axisRatio_, e2_;
};

}  // namespace ZEPH::projection
