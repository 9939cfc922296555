// Rhumb lines: curves that cut all meridians at one angle.

#pragma once

#include "projection/base/EllipseArcs.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

struct RhumbLine {
    double length, azimuth;
};

// Goes the shorter way round; neither point is a pole.
RhumbLine RhumbInverse(const Ellipsoid&, WKSPoint from, WKSPoint to);

class RhumbPath {
public:
    RhumbPath(const Ellipsoid&, WKSPoint start, double azimuth);  // the start is no pole

    // NaN beyond the pole, round which the line winds itself up.
    WKSPoint At(double distance) const;

private:
    Ellipsoid ellipsoid_;
    WKSPoint start_;
    double east_, north_, startMeanAngle_;
    EllipseArcs meridian_;
};

}  // namespace ZEPH::projection
