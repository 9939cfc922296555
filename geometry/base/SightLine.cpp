/*
 * Reads a ray into an origin and a unit direction, and measures a point by its projection on that
 * direction, which gives the distance ahead and, from there, the distance aside.
 */
#include "geometry/base/SightLine.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "geometry/points/Point.h"
#include "math/base/Points.h"
#include "zeph/Vectors.h"

namespace ZEPH {

SightLine ReadSightLine(IRay& ray) {
    ComPtr<IPoint> origin;
    Check(ray.GetOrigin(origin.Receive()));
    SightLine line{PositionZOf(origin.Get()), kEmptyPointZ};
    if (IsEmpty(line.origin)) return line;
    ComPtr<IVector3D> vector;
    Check(ray.GetVector(vector.Receive()));
    if (vector) Check(vector->QueryComponents(&line.direction.x, &line.direction.y, &line.direction.z));
    return {line.origin, Unit(line.direction)};
}

double TangentOf(double maxAngle) {
    return maxAngle < std::numbers::pi / 2 ? std::tan(maxAngle) : std::numeric_limits<double>::infinity();
}

std::optional<double> DistanceAside(const SightLine& line, const WKSPointZ& position, double maxAngle,
                                    double tolerance) {
    const double ahead = Dot(line.direction, position - line.origin);
    // Written as a negation, so that a distance that is not a number is turned away too.
    if (!(ahead > tolerance)) return std::nullopt;
    const double aside = Distance(position, line.origin + ahead * line.direction);
    // 4 ahead and 3 aside make an angle of about 0.64, seen with 0.7 but not with 0.6.
    return maxAngle >= std::atan(aside / ahead) ? std::optional(aside) : std::nullopt;
}

}  // namespace ZEPH
