/*
 * Finds the azimuth in which a plane curve leaves one point for another, and follows such a curve
 * from a start. The SectionPath constructor stretches the ellipsoid to a unit sphere, where the
 * plane cuts out a circle, and stores that circle with the start's place on it. At and ArrivalAt
 * only read this state. Both go through the mean angle of EllipseArcs, which grows evenly with
 * distance along the curve.
 */
#include "projection/geodesy/PlaneSections.h"

#include <cmath>
#include <numbers>

namespace ZEPH::projection {

using std::numbers::pi;

double SectionAzimuth(const Ellipsoid& ellipsoid, WKSPoint from, WKSPoint to, Section section) {
    const double axisRatio = 1 - ellipsoid.flattening, longitude = to.x - from.x;
    const ReducedLatitude p(from.y, axisRatio), q(to.y, axisRatio);
    const double east = q.cosine * std::sin(longitude);
    if (section == Section::AlongNormal) {
        // The chord to the other point, in units of the semi-major axis, is split into its east
        // and north parts at the start. Its part along the normal may be dropped, as the plane
        // holds the normal.
        return std::atan2(east, std::cos(from.y) * axisRatio * (q.sine - p.sine) -
                                    std::sin(from.y) * (q.cosine * std::cos(longitude) - p.cosine));
    }
    const double north = p.cosine * q.sine - p.sine * q.cosine * std::cos(longitude);
    // Up to here this is a great circle on the stretched sphere. Pressing it back shortens a step
    // north by this factor and leaves a step east unchanged.
    return std::atan2(east, north * std::hypot(p.sine, axisRatio * p.cosine));
}

SectionPath::SectionPath(const Ellipsoid& ellipsoid, WKSPoint start, double azimuth, Section section)
    : axisRatio_(1 - ellipsoid.flattening), startLongitude_(start.x) {
    const double sinLatitude = std::sin(start.y), cosLatitude = std::cos(start.y);
    const double east = std::sin(azimuth), north = std::cos(azimuth);
    Vector normal;
    if (section == Section::AlongNormal) {
        // Stretching the points multiplies the normal's z by the axis ratio. The signs make the
        // angle grow in the direction of the azimuth.
        normal = {-sinLatitude * east, -north, axisRatio_ * cosLatitude * east};
    } else {
        normal = {-axisRatio_ * sinLatitude * east,
                  -north * (axisRatio_ * sinLatitude * sinLatitude + cosLatitude * cosLatitude / axisRatio_),
                  cosLatitude * east};
    }
    const double norm = std::hypot(normal.x, normal.y, normal.z);
    normal = {normal.x / norm, normal.y / norm, normal.z / norm};

    const ReducedLatitude latitude(start.y, axisRatio_);
    const double height = section == Section::AlongNormal ? normal.x * latitude.cosine + normal.z * latitude.sine : 0;
    const double radius = std::sqrt((1 - height) * (1 + height)), tilt = std::hypot(normal.x, normal.y);
    centre_ = {height * normal.x, height * normal.y, height * normal.z};
    across_ = {-normal.y / tilt * radius, normal.x / tilt * radius, 0};
    upward_ = {-normal.z * normal.x / tilt * radius, -normal.z * normal.y / tilt * radius, tilt * radius};

    // Pressed back to the ellipsoid, the circle keeps its horizontal axis and loses height on the other.
    const double lost = ellipsoid.flattening * (1 + axisRatio_) * tilt * tilt, shape = std::sqrt(1 - lost);
    const double axis = ellipsoid.semiMajor * radius;
    // The last argument is (1 - shape) / (1 + shape), formed without subtracting near-equal
    // numbers. For a flattening of 0.5 and a tilt of 1, lost is 0.75, shape 0.5 and the argument
    // 0.75 / 2.25 = 1/3.
    arcs_ = EllipseArcs(axis, axis * shape, lost / ((1 + shape) * (1 + shape)));
    startMeanAngle_ = arcs_.MeanAngle(
        std::atan2(upward_.x * latitude.cosine + upward_.z * latitude.sine, across_.x * latitude.cosine));
}

WKSPoint SectionPath::At(double distance) const {
    const double angle = arcs_.Angle(startMeanAngle_ + distance / arcs_.MeanRadius());
    const double s = std::sin(angle), c = std::cos(angle);
    const double x = centre_.x + across_.x * c + upward_.x * s, y = centre_.y + across_.y * c + upward_.y * s;
    return {std::remainder(startLongitude_ + std::atan2(y, x), 2 * pi),
            std::atan2(centre_.z + upward_.z * s, axisRatio_ * std::hypot(x, y))};
}

SectionPath::Arrival SectionPath::ArrivalAt(WKSPoint point) const {
    const ReducedLatitude latitude(point.y, axisRatio_);
    const double sinLongitude = std::sin(point.x - startLongitude_), cosLongitude = std::cos(point.x - startLongitude_);
    const double x = latitude.cosine * cosLongitude, y = latitude.cosine * sinLongitude;
    const double angle =
        std::atan2(upward_.x * x + upward_.y * y + upward_.z * latitude.sine, across_.x * x + across_.y * y);
    double arc = arcs_.MeanAngle(angle) - startMeanAngle_;
    // From 170 to -170 degrees the difference is -340, which becomes 20.
    if (arc < -pi / 2) arc += 2 * pi;  // anything less below zero is rounding between close points

    const double s = std::sin(angle), c = std::cos(angle);
    const double dx = upward_.x * c - across_.x * s, dy = upward_.y * c - across_.y * s;
    // The direction of travel is the derivative by the angle, with z pressed back to the
    // ellipsoid.
    const double dz = axisRatio_ * upward_.z * c;
    const double east = dy * cosLongitude - dx * sinLongitude, inwards = -(dx * cosLongitude + dy * sinLongitude);
    return {std::abs(arc) * arcs_.MeanRadius(), std::atan2(east, inwards * std::sin(point.y) + dz * std::cos(point.y))};
}

}  // namespace ZEPH::projection
