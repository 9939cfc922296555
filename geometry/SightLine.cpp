/*
 * Turns a ray into an origin with a unit direction, and measures how far a place lies beside that
 * line in space, given that it is ahead and within an angle.
 */
#include "geometry/SightLine.h"

#include <cmath>

#include "geometry/Point.h"
#include "platform/foundation/Points.h"
#include "zeph/Vectors.h"

namespace ZEPH {

std::optional<SightLine> SightLineOf(IRay& ray) {
    ComPtr<IPoint> origin;
    ComPtr<IVector3D> vector;
    if (Failed(ray.GetOrigin(origin.Receive())) || Failed(ray.GetVector(vector.Receive()))) return std::nullopt;
    WKSPointZ direction = kEmptyPointZ;
    if (vector) vector->QueryComponents(&direction.x, &direction.y, &direction.z);
    return SightLine{PositionZOf(origin.Get()), Unit(direction)};
}

std::optional<double> DistanceAside(const SightLine& line, const WKSPointZ& place, double maxAngle, double tolerance) {
    const double ahead = Dot(line.direction, place - line.origin);
    // Negated so that a NaN, as from empty coordinates, also gives nothing.
    if (!(ahead > tolerance)) return std::nullopt;
    const double aside = Distance(place, line.origin + ahead * line.direction);
    // The angle is in radians: 10 ahead and 10 aside give atan(1), about 0.785, so a maxAngle of
    // 0.8 accepts the place and 0.7 does not.
    return maxAngle >= std::atan(aside / ahead) ? std::optional(aside) : std::nullopt;
}

}  // namespace ZEPH
