// Lengths of arcs on an ellipse. Angles count from its horizontal axis, as on the circle to which the
// ellipse is stretched; mean angles grow evenly with the length of the arc, by one turn on the whole ellipse.

#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <utility>

namespace ZEPH::projection {

// A latitude on the sphere to which an ellipsoid is stretched along its axis.
struct ReducedLatitude {
    double sine, cosine;
    double radius;  // what both were divided by

    ReducedLatitude(double latitude, double axisRatio)
        : sine(axisRatio * std::sin(latitude)), cosine(std::cos(latitude)) {
        radius = std::sqrt(sine * sine + cosine * cosine);
        sine /= radius;
        cosine /= radius;
    }
};

// The sum of c[k - 1] sin(2 k angle), by Clenshaw's rule.
template <size_t N>
double SineSum(const std::array<double, N>& c, double sine, double cosine) {
    const double twoCos = 2 * (cosine - sine) * (cosine + sine);
    double now = 0, before = 0;
    for (size_t k = N; k-- > 0;) {
        const double next = twoCos * now - before + c[k];
        before = now;
        now = next;
    }
    return now * 2 * sine * cosine;
}

// sin(2 k to) - sin(2 k from) for k from 1, which keep their digits when the angles are close.
// Takes the cosine of the sum of both angles, and sine and cosine of their difference.
template <size_t N>
std::array<double, N> SineDifferences(double cosSum, double sine, double cosine) {
    std::array<double, N> differences;
    double c0 = 1, c1 = cosSum, s0 = 0, s1 = sine;
    for (double& difference : differences) {
        difference = 2 * c1 * s1;
        c0 = std::exchange(c1, 2 * cosSum * c1 - c0);
        s0 = std::exchange(s1, 2 * cosine * s1 - s0);
    }
    return differences;
}

// An ellipse whose axes differ by less than one in a hundred, as a series in
// epsilon = (horizontal - vertical) / (horizontal + vertical).
class NearCircle {
public:
    NearCircle(double verticalAxis, double epsilon);

    double MeanAngle(double from, double difference) const;  // of the arc between; a small one keeps its digits
    double MeanAngle(double angle) const;
    double Angle(double meanAngle) const;
    double MeanRadius() const { return meanRadius_; }  // length for each radian of mean angle

    // mean radius = vertical axis (1 + RadiusExcess); mean angle = angle + the sum of MeanAngleSines.
    static double RadiusExcess(double epsilon);
    static std::array<double, 6> MeanAngleSines(double epsilon);

private:
    double meanRadius_;
    std::array<double, 6> toMean_, fromMean_;
};

// The same for an ellipse of any shape.
class EllipseArcs {
public:
    EllipseArcs(double horizontalAxis, double verticalAxis, double epsilon);

    double MeanAngle(double angle) const { return MeanAngle(0, angle); }
    double MeanAngle(double from, double difference) const;  // of the arc between; a small one keeps its digits
    double Angle(double meanAngle) const;
    double MeanRadius() const { return meanRadius_; }

private:
    double Length(double from, double difference) const;

    bool nearCircle_;
    NearCircle series_;
    double horizontalAxis_, verticalAxis_, meanRadius_;
};

}  // namespace ZEPH::projection
