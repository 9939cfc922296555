#include "projection/maps/Outlines.h"

#include <algorithm>
#include <cmath>

namespace ZEPH::projection {

namespace {

constexpr double kPi = std::numbers::pi, kHalfPi = kPi / 2, kDegree = kPi / 180;

constexpr uint32_t Poles(uint32_t north, uint32_t south) { return north | south << kSouthShift; }

constexpr uint32_t kRimPoint = kPoleOnRim | kPolePoint, kRimLine = kPoleOnRim | kPoleLine;
constexpr uint32_t kInnerPoint = kPoleInside | kPolePoint;

// Up to 60 degrees beyond the equator; the far pole is at infinity.
Outline AboutPole(double pole, double halfWidth, uint32_t shown, uint32_t flags) {
    return pole > 0 ? Outline{halfWidth, -60 * kDegree, kHalfPi, Poles(shown, kPoleAtInfinity) | flags}
                    : Outline{halfWidth, -kHalfPi, 60 * kDegree, Poles(kPoleAtInfinity, shown) | flags};
}

Outline Cone(double parallels) {
    Outline outline{kPi - kSlack, -60 * kDegree, 60 * kDegree, Poles(kPoleAtInfinity, kPoleAtInfinity)};
    if (std::abs(parallels) > 1e-3) outline = AboutPole(parallels, kPi - kSlack, kRimPoint, 0);
    outline.rectangular = false;  // an unrolled cone has a gap
    return outline;
}

Outline Azimuthal(double centre, double cap) {
    const double farthest = kHalfPi - cap;
    if (centre > kHalfPi - 1e-6) return {kPi, -farthest, kHalfPi, Poles(kInnerPoint, 0) | kStraightMeridian, false};
    if (centre < 1e-6 - kHalfPi) return {kPi, -kHalfPi, farthest, Poles(0, kInnerPoint) | kStraightMeridian, false};
    const uint32_t north = -centre + cap < kHalfPi ? kInnerPoint : 0, south = centre + cap < kHalfPi ? kInnerPoint : 0;
    return {2 * kPi, -kHalfPi, kHalfPi, Poles(north, south) | kStraightMeridian, false, cap};
}

// A map made for the surroundings of its centre.
Outline Around(double latitude, double reach, double halfWidth) {
    const double north = std::min(latitude + reach, kHalfPi), south = std::max(latitude - reach, -kHalfPi);
    return {halfWidth, south, north, Poles(north == kHalfPi ? kRimPoint : 0, south == -kHalfPi ? kRimPoint : 0)};
}

}  // namespace

namespace outlines {

Outline Cylinder(const ParameterValues&, const Ellipsoid&) {
    return {kPi, -kHalfPi, kHalfPi, Poles(kRimLine, kRimLine) | kRepeats | kWholeWorld};
}
Outline Mercator(const ParameterValues&, const Ellipsoid&) {
    return {kPi, -89.99 * kDegree, 89.99 * kDegree, Poles(kPoleAtInfinity, kPoleAtInfinity) | kRepeats};
}
Outline WorldWithLines(const ParameterValues&, const Ellipsoid&) {
    return {kPi - kSlack, -kHalfPi, kHalfPi, Poles(kRimLine, kRimLine) | kWholeWorld, false};
}
Outline WorldWithPoints(const ParameterValues&, const Ellipsoid&) {
    return {kPi - kSlack, -kHalfPi, kHalfPi, Poles(kRimPoint, kRimPoint) | kWholeWorld, false};
}
// On the antimeridian itself the first zone begins. The last one ends half a millimetre before.
Outline Zones(const ParameterValues&, const Ellipsoid&) { return Around(0, kHalfPi, kPi - 1e-10); }

Outline Transverse(const ParameterValues&, const Ellipsoid&) { return Around(0, kHalfPi, 45 * kDegree); }
Outline Polyconic(const ParameterValues&, const Ellipsoid&) {
    return {45 * kDegree, -kHalfPi, kHalfPi, Poles(kRimPoint, kRimPoint), false};
}

Outline ConeAtOrigin(const ParameterValues& p, const Ellipsoid&) { return Cone(2 * p[kLatitudeOfOrigin]); }
Outline ConeAtParallels(const ParameterValues& p, const Ellipsoid&) {
    return Cone(p[kStandardParallel1] + p[kStandardParallel2]);
}
Outline PolarAtOrigin(const ParameterValues& p, const Ellipsoid&) {
    return AboutPole(p[kLatitudeOfOrigin], kPi, kInnerPoint, kStraightMeridian);
}
Outline PolarAtParallel(const ParameterValues& p, const Ellipsoid&) {
    return AboutPole(p[kStandardParallel1], kPi, kInnerPoint, kStraightMeridian);
}
Outline EqualAreaAzimuthal(const ParameterValues& p, const Ellipsoid&) {
    return Azimuthal(p[kLatitudeOfOrigin], 0.1 * kDegree);
}
// On an ellipsoid, the shortest lines end before they reach the point opposite: the more it is flattened, the sooner, and
// least of all about a pole.
Outline EquidistantAzimuthal(const ParameterValues& p, const Ellipsoid& ellipsoid) {
    const double c = std::cos(p[kLatitudeOfOrigin]), reach = kPi * std::abs(ellipsoid.flattening) * c * c;
    return Azimuthal(p[kLatitudeOfOrigin], std::max(0.1 * kDegree, 1.1 * reach));
}

// Its sphere has more than a full turn, and overlaps at the antimeridian. Only near a pole is that so little that the map can
// be shown all round.
Outline DoubleStereographic(const ParameterValues& p, const Ellipsoid& ellipsoid) {
    constexpr double kLeastOverlap = 3e-8;
    const double c = std::cos(p[kLatitudeOfOrigin]);
    if (std::abs(ellipsoid.flattening) * std::pow(c, 4) < kLeastOverlap) {
        return Azimuthal(p[kLatitudeOfOrigin], 30 * kDegree);
    }
    return Around(p[kLatitudeOfOrigin], 60 * kDegree, 80 * kDegree);
}
Outline Hotine(const ParameterValues& p, const Ellipsoid&) {
    return Around(p[kLatitudeOfCenter], 45 * kDegree, 45 * kDegree);
}
Outline Laborde(const ParameterValues& p, const Ellipsoid&) {
    return Around(p[kLatitudeOfCenter], 30 * kDegree, 30 * kDegree);
}
Outline Krovak(const ParameterValues& p, const Ellipsoid&) {
    Outline outline = Around(p[kLatitudeOfCenter], 25 * kDegree, 20 * kDegree);
    outline.north = std::min(outline.north, kHalfPi - p[kAzimuth] - 0.5 * kDegree);  // the cone's apex
    outline.flags = 0;
    outline.rectangular = false;
    return outline;
}
Outline NearConformal(const ParameterValues& p, const Ellipsoid&) {
    const double latitude = p[kLatitudeOfOrigin];
    return Around(latitude, std::min(25 * kDegree, 0.5 * (kHalfPi - std::abs(latitude))), 25 * kDegree);
}
Outline Country(const ParameterValues& p, const Ellipsoid&) {
    return Around(p[kLatitudeOfOrigin], 10 * kDegree, 10 * kDegree);
}
Outline Town(const ParameterValues& p, const Ellipsoid&) {
    return Around(p[kLatitudeOfOrigin], 5 * kDegree, 5 * kDegree);
}

}  // namespace outlines

}  // namespace ZEPH::projection
