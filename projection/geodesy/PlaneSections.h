// Curves in which a plane cuts an ellipsoid: the great ellipse, whose plane holds the centre, and
// the normal section, whose plane holds the normal at the start.

#pragma once

#include "projection/base/EllipseArcs.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

enum class Section { ThroughCentre, AlongNormal };

// The azimuth in which such a curve leaves one point for another.
double SectionAzimuth(const Ellipsoid&, WKSPoint from, WKSPoint to, Section);

class SectionPath {
public:
    SectionPath(const Ellipsoid&, WKSPoint start, double azimuth, Section);

    WKSPoint At(double distance) const;  // longitude within half a turn of 0

    struct Arrival {
        double distance, azimuth;  // the azimuth points onwards
    };
    Arrival ArrivalAt(WKSPoint) const;  // for a point on the path, up to a good half turn on

private:
    struct Vector {
        double x, y, z;
    };

    // The ellipsoid is stretched to the unit sphere and turned, so that the start lies above the x axis.
    // There the section is the circle centre + across cos(angle) + upward sin(angle).
    double axisRatio_, startLongitude_, startMeanAngle_;
    Vector centre_, across_, upward_;
    EllipseArcs arcs_{1, 1, 0};
};

}  // namespace ZEPH::projection
