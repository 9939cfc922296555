#include "projection/maps/MapShape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "projection/maps/Outlines.h"

namespace ZEPH::projection {

using namespace methods;

namespace {

constexpr double kPi = std::numbers::pi, kHalfPi = kPi / 2, kDegree = kPi / 180;

// On a map round a point, the rim is a wide circle, and near it a metre can be a long way on the globe.
constexpr int kSidesOnMap = 3600;

// Points from `from` to `to` without the last.
void AppendLine(std::vector<WKSPoint>& points, const WKSPoint& from, const WKSPoint& to, double step = 0.5 * kDegree) {
    const double length = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
    const int steps = std::max(1, int(std::ceil(length / step - 1e-9)));
    for (int i = 0; i < steps; ++i) {
        const double t = double(i) / steps;
        points.push_back({from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t});
    }
}

std::vector<WKSPoint> RectangleRing(const WKSEnvelope& r) {
    std::vector<WKSPoint> ring;
    AppendLine(ring, {r.xMin, r.yMin}, {r.xMin, r.yMax});
    AppendLine(ring, {r.xMin, r.yMax}, {r.xMax, r.yMax});
    AppendLine(ring, {r.xMax, r.yMax}, {r.xMax, r.yMin});
    AppendLine(ring, {r.xMax, r.yMin}, {r.xMin, r.yMin});
    ring.push_back({r.xMin, r.yMin});
    return ring;
}

// The circle of this radius round a point, clockwise.
std::vector<WKSPoint> Circle(double longitude, double latitude, double radius, int sides = 360) {
    std::vector<WKSPoint> ring;
    const double s = std::sin(latitude), c = std::cos(latitude);
    for (int i = 0; i <= sides; ++i) {
        const double azimuth = i % sides * (2 * kPi / sides);
        const double north = std::sin(radius) * std::cos(azimuth), east = std::sin(radius) * std::sin(azimuth);
        const double across = std::cos(radius) * c - north * s;
        ring.push_back({longitude + std::atan2(east, across),
                        std::atan2(std::cos(radius) * s + north * c, std::hypot(east, across))});
    }
    return ring;
}

// All but the cap opposite the centre, two turns wide. Round a cap that holds a pole, the rim runs
// through all longitudes.
Horizon AllButCap(double longitude, double latitude, double cap) {
    const double opposite = std::remainder(longitude + kPi, 2 * kPi);
    if (std::abs(latitude) + cap < kHalfPi) return {false, {{HorizonKind::Ring, Circle(opposite, -latitude, cap)}}};
    const double side = latitude > 0 ? 1 : -1;  // of the pole that is shown
    std::vector<WKSPoint> ring;
    for (int i = -360; i <= 360; ++i) {
        const double x = i * kDegree * side;
        const double a = std::sin(std::abs(latitude)), b = std::cos(latitude) * std::cos(x - opposite);
        ring.push_back({x, side * (std::acos(std::cos(cap) / std::hypot(a, b)) - std::atan2(a, b))});
    }
    ring.push_back({ring.back().x, side * kHalfPi});
    ring.push_back({ring.front().x, side * kHalfPi});
    ring.push_back(ring.front());
    std::ranges::reverse(ring);
    return {true, {{HorizonKind::Ring, ring}}};
}

// Projects the points in place; false when one of them has no image.
bool Project(const Projector& projector, std::vector<WKSPoint>& points) {
    return projector.Forward(points) == points.size();
}

// A ring as it comes out of a map can run the other way.
void MakeClockwise(std::vector<WKSPoint>& ring) {
    double twiceArea = 0;
    for (size_t i = 1; i < ring.size(); ++i) {
        twiceArea += (ring[i].x - ring[i - 1].x) * (ring[i].y - ring[0].y + (ring[i - 1].y - ring[0].y));
    }
    if (twiceArea < 0) std::ranges::reverse(ring);
}

WKSEnvelope Bounds(const std::vector<WKSPoint>& points) {
    const auto [left, right] = std::ranges::minmax(points, {}, &WKSPoint::x);
    const auto [low, high] = std::ranges::minmax(points, {}, &WKSPoint::y);
    return {left.x, low.y, right.x, high.y};
}

HorizonRecord Rectangle(const WKSEnvelope& r) { return {HorizonKind::Rectangle, {{r.xMin, r.yMin}, {r.xMax, r.yMax}}}; }

}  // namespace

double CentralLongitude(int method, const ParameterValues& parameters) {
    if (method == kZonedGrid) return parameters[kCentralMeridian] + kPi;  // zones begin there
    for (const MethodParameter& parameter : ParametersOf(method)) {
        if (parameter.index == kLongitudeOfCenter) return parameters[kLongitudeOfCenter];
    }
    return parameters[kCentralMeridian];
}

std::optional<MapShape> ShapeOf(int method, const ParameterValues& parameters, const Ellipsoid& ellipsoid,
                                const Projector& projector) {
    const Outline outline = FindMethod(method)->outline(parameters, ellipsoid);
    const double centre = CentralLongitude(method, parameters), latitude = parameters[kLatitudeOfOrigin];
    MapShape shape{centre, outline.flags, {}, {}, {}};

    // The rim as it is gives the extent. For a horizon of its own it runs a little inside, so that
    // straight lines between its vertices do not leave the map.
    std::vector<WKSPoint> rim, inside;
    if (outline.cap > 0) {
        shape.geographic = AllButCap(centre, latitude, outline.cap);
        rim = Circle(centre + kPi, -latitude, outline.cap);
        inside = Circle(centre + kPi, -latitude, outline.cap * 1.01, kSidesOnMap);
    } else {
        const WKSEnvelope r{centre - outline.halfWidth, outline.south, centre + outline.halfWidth, outline.north};
        shape.geographic.records.push_back(Rectangle(r));
        rim = RectangleRing(r);
        constexpr double kInside = 0.1 * kDegree, kBesidePole = 1e-7;
        const auto inset = [](double latitude) { return kHalfPi - latitude < kBesidePole ? kBesidePole : kInside; };
        const WKSEnvelope smaller{r.xMin, r.yMin + inset(-r.yMin), r.xMax, r.yMax - inset(r.yMax)};
        if (outline.flags & (kPoleInside | kPoleInside << kSouthShift)) {
            const double parallel = outline.flags & kPoleInside ? smaller.yMin : smaller.yMax;
            AppendLine(inside, {r.xMin, parallel}, {r.xMax, parallel}, 2 * kPi / kSidesOnMap);
            inside.push_back(inside.front());
        } else {
            inside = RectangleRing(smaller);
        }
    }
    if (!Project(projector, rim)) return std::nullopt;
    shape.extent = Bounds(rim);

    if (outline.rectangular) {
        shape.projected.records.push_back(Rectangle(shape.extent));
    } else {
        if (!Project(projector, inside)) return std::nullopt;
        MakeClockwise(inside);
        shape.projected.records.push_back({HorizonKind::Ring, std::move(inside)});
    }

    if (method == kZonedGrid) {
        for (double x = parameters[kCentralMeridian] + parameters[kZoneWidth]; x < centre + kPi - kSlack;
             x += parameters[kZoneWidth]) {
            shape.geographic.records.push_back({HorizonKind::Seam, {{x, -kHalfPi}, {x, kHalfPi}}});
        }
    }

    // Room for the bend of the rim between its vertices, and for what a map shows beside itself
    const double width = shape.extent.xMax - shape.extent.xMin, height = shape.extent.yMax - shape.extent.yMin;
    const double aside = outline.flags & kRepeats ? width : 1e-4 * width;
    shape.extent = {shape.extent.xMin - aside, shape.extent.yMin - 1e-4 * height, shape.extent.xMax + aside,
                    shape.extent.yMax + 1e-4 * height};
    return shape;
}

}  // namespace ZEPH::projection
