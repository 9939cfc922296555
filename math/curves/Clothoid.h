// The clothoid (Euler spiral): a curve whose curvature changes evenly along the way. Points come from integrating its
// direction by Gauss-Legendre quadrature, exactly to some 1e-14 of the length, whether the curvature rises, falls or stays.

#pragma once

#include <vector>

#include "math/base/Points.h"

namespace ZEPH {

struct Clothoid {
    WKSPoint from;
    WKSPoint direction;                   // at the start, of unit length
    double side;                          // that it bends to: 1 for the left, -1 for the right
    double startCurvature, endCurvature;  // at least one above 0, none below
    double length;

    double CurvatureAt(double distance) const {
        return startCurvature + (endCurvature - startCurvature) * distance / length;
    }
    // How far the way has turned since the start.
    double TurnAt(double distance) const { return distance * (startCurvature + CurvatureAt(distance)) / 2; }
    double DistanceOfTurn(double radians) const;
    WKSPoint DirectionAt(double distance) const { return Rotate(direction, side * TurnAt(distance)); }
    WKSPoint PointAt(double distance) const { return from + Way(0, distance); }
    WKSPoint Way(double start, double end) const;  // from one distance to another
};

inline constexpr size_t kMostClothoidPoints = 5000;

// Both ends, and points at equal steps between them: as near to the step as whole numbers allow.
std::vector<WKSPoint> PointsByLength(const Clothoid& clothoid, double step);
std::vector<WKSPoint> PointsByTurn(const Clothoid& clothoid, double step);
// As few as keep the lines between them within the deviation; a greater one when they would be too many.
std::vector<WKSPoint> PointsByDeviation(const Clothoid& clothoid, double maxDeviation);

double NearestDistanceAlong(const Clothoid& clothoid, const WKSPoint& p);

}  // namespace ZEPH
