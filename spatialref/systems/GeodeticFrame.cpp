#include "spatialref/systems/GeodeticFrame.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "platform/com/Boundary.h"
#include "runtime/WorkLimits.h"
#include "math/base/Numbers.h"
#include "math/base/Points.h"
#include "projection/geodesy/Geocentric.h"
#include "spatialref/systems/SharedSystems.h"
#include "zeph/ComPtr.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Errors.h"

namespace ZEPH {

using projection::CurveType;
using projection::GeodeticPath;
using std::numbers::pi;

namespace {

constexpr size_t kMostVertices = 10'000'000;  // more come from a wrong unit, not from a map

[[noreturn]] void FailEndless() { throw FailedCall{GEOMETRY_E_INTERNAL}; }

// Whole turns away, so that it lies near the reference. What is nearer than `threshold` stays.
double Unwrap(double longitude, double reference, double threshold) {
    const double difference = longitude - reference;
    return std::abs(difference) > threshold ? longitude - 2 * pi * std::round(difference / (2 * pi)) : longitude;
}
constexpr double kHalfTurn = pi, kClearlyAcross = 1.1 * pi;

bool IsHalfTurn(double angle) { return pi - std::abs(std::remainder(angle, 2 * pi)) <= kSmallAngle; }

struct Vertex {
    WKSPoint point;
    double position;  // on the way, in whatever measure the way has
};

// Halves the way until no part bends further than the deviation off its chord.
template <class At>
class Bends {
public:
    Bends(const GeodeticFrame& frame, double deviation, const At& at)
        : frame_(frame),
          globe_(frame.Ellipsoid()),
          deviation_(std::max(deviation, frame.Ellipsoid().semiMajor * 1e-10)),
          at_(at) {}

    // Appends what lies between.
    void Append(const Vertex& from, const Vertex& to, std::vector<Vertex>& way, int depth = 0) const {
        if (depth > 256 || way.size() > kMostVertices) FailEndless();
        const auto between = [&](double ratio) {
            const double position = from.position + ratio * (to.position - from.position);
            return Vertex{at_(position, from.point), position};
        };
        const Vertex middle = between(0.5);
        // A way that bends to one side and then to the other may cross its chord in the middle, and one bend may be larger.
        const auto strays = [&](const WKSPoint& point) { return Strays(from.point, point, to.point); };
        if (!strays(middle.point) && !strays(between(0.25).point) && !strays(between(0.75).point)) return;
        WorkLimits::Current().Add(1);
        Append(from, middle, way, depth + 1);
        way.push_back(middle);
        Append(middle, to, way, depth + 1);
    }

private:
    // Whether a point of the way lies too far from the straight line between two others.
    bool Strays(const WKSPoint& from, WKSPoint point, WKSPoint to) const {
        point.x = Unwrap(point.x, from.x, kClearlyAcross);
        to.x = Unwrap(to.x, from.x, kClearlyAcross);
        return Distance(point, ProjectOnLine(point, from, to).point) > deviation_ ||
               (frame_.Map() && StraysOnMap(from, point, to));
    }

    double Distance(const WKSPoint& a, const WKSPoint& b) const {
        const WKSPointZ first = globe_.FromGeographic({a.x, a.y, 0}), second = globe_.FromGeographic({b.x, b.y, 0});
        return Length(first) * std::atan2(Length(Cross(first, second)), Dot(first, second));
    }

    // On the ground, since a map may draw one direction much longer than another. A way that crosses a seam of the map, or its
    // edge, is divided down to where it does.
    bool StraysOnMap(const WKSPoint& from, const WKSPoint& point, const WKSPoint& to) const {
        constexpr double kTorn = 100;  // so much longer than one half is the other
        if (Distance(from, to) <= deviation_) return false;
        const projection::ProjCS& map = *frame_.Map();
        WKSPoint images[] = {frame_.FromRadians(from), frame_.FromRadians(point), frame_.FromRadians(to)};
        const size_t count = Forward(map, images);
        if (count < std::size(images)) return count > 0;
        const auto [start, middle, end] = images;
        const auto [less, more] = std::minmax({ZEPH::Distance(start, middle), ZEPH::Distance(middle, end)});
        if (more > kTorn * less) return true;
        WKSPoint foot = ProjectOnLine(middle, start, end).point;
        return Inverse(map, {&foot, 1}) == 1 && Distance(point, frame_.ToRadians(foot)) > deviation_;
    }

    const GeodeticFrame& frame_;
    projection::Geocentric globe_;
    double deviation_;
    const At& at_;
};

// A way between opposite meridians leads over a pole.
struct PolePassage {
    double latitude;
    double ratio;  // of the way from the start
};

std::optional<PolePassage> FindPolePassage(const projection::Ellipsoid& ellipsoid, const WKSPoint& start,
                                           const WKSPoint& end, CurveType type, const projection::GeodeticLine& way) {
    if (type == CurveType::RhumbLine || !IsHalfTurn(end.x - start.x)) return std::nullopt;
    const bool isNearer = start.y + end.y != 0;  // else both poles are as far, and the way has chosen
    const double pole = std::copysign(pi / 2, isNearer ? start.y + end.y : std::cos(way.azimuth));
    const double toPole = GeodeticInverse(ellipsoid, start, {start.x, pole}, type).length;
    return PolePassage{pole, toPole < way.length ? toPole / way.length : 1};
}

void AppendAlongPole(const GeodeticFrame& frame, double pole, double fromX, double toX, double ratio,
                     std::vector<GeodeticVertex>& line) {
    const double y = frame.FromRadians({0, pole}).y;
    for (const double x : {fromX, (fromX + toX) / 2, toX}) line.push_back({{x, y}, ratio});
}

}  // namespace

double HalfCircle(double radiansPerUnit) {
    const double half = pi / radiansPerUnit, whole = std::round(half);
    return std::abs(half - whole) <= 1e-12 * half ? whole : half;
}

GeodeticFrame::GeodeticFrame(const projection::GeogCS& system, double leftLongitude,
                             const projection::VertCS* heights) {
    const auto& spheroid = projection::ValueOf(projection::ValueOf(system.datum).spheroid);
    ellipsoid_ = {spheroid.semiMajor, spheroid.flattening};
    halfCircle_ = HalfCircle(projection::ValueOf(system.unit).factor);
    radiansPerUnit_ = pi / halfCircle_;
    const double meridian = projection::ValueOf(system.primeMeridian).longitude;
    primeMeridian_ = HasValue(meridian) ? meridian * (pi / 180) : 0;
    middle_ = HasValue(leftLongitude) ? leftLongitude + halfCircle_ : 0;
    if (!heights) return;
    metersUpPerZUnit_ = heights->unit->factor * (HasValue(heights->direction) ? heights->direction : 1);
    if (HasValue(heights->shift)) zShift_ = heights->shift;
}

GeodeticFrame GeodeticFrame::Of(ISpatialReference* reference) {
    const projection::SystemPair systems = SystemsOf(reference);
    const auto system = MapOf(systems) ? nullptr : GeographicOf(systems);
    const auto range = Query<IGeographicCoordinateSystem2>(reference);
    if (!system || !range) throw FailedCall{E_INVALIDARG};
    double left = kNoValue;
    Check(range->GetLeftLongitude(VARIANT_FALSE, &left));
    return GeodeticFrame(*system, left, systems.vertical.get());
}

WKSPoint GeodeticFrame::ToRadians(const WKSPoint& point) const {
    return {(point.x - middle_) * radiansPerUnit_, Clamp(point.y * radiansPerUnit_, -pi / 2, pi / 2)};
}

WKSPoint GeodeticFrame::FromRadians(const WKSPoint& point) const {
    const bool isPole = std::abs(point.y) == pi / 2;
    const double y = isPole ? std::copysign(halfCircle_ / 2, point.y) : point.y / radiansPerUnit_;
    return {point.x / radiansPerUnit_ + middle_, y};
}

WKSPoint GeodeticFrame::InTurnOf(const WKSPoint& point, double longitude) const {
    const double turns = std::round((longitude - ToRadians(point).x) / (2 * pi));
    return {point.x + turns * 2 * halfCircle_, Clamp(point.y, -halfCircle_ / 2, halfCircle_ / 2)};
}

WKSPoint GeodeticFrame::InRange(const WKSPoint& point) const {
    constexpr double kHalfTurn = pi * (1 + 1e-12);
    return std::abs(ToRadians(point).x) > kHalfTurn ? InTurnOf(point, 0) : point;
}

double GeodeticDistance(const GeodeticFrame& frame, const WKSPoint& a, const WKSPoint& b, CurveType type) {
    return GeodeticInverse(frame.Ellipsoid(), frame.ToRadians(a), frame.ToRadians(b), type).length;
}

// Densifying

// A side along a pole, or along a parallel for a whole turn, bounds the world and leads nowhere on the globe: it stays
// what it is, or a polygon round the pole would lose its edge.
static bool KeepSideOfWorld(const GeodeticFrame& frame, const WKSPoint& from, const WKSPoint& to, double& lastX,
                            std::vector<GeodeticVertex>& line) {
    const WKSPoint start = frame.ToRadians(from), end = frame.ToRadians(to);
    if (std::abs(end.y - start.y) > kSmallAngle || from.x == to.x) return false;
    const bool isPole = std::abs(start.y) >= pi / 2 - kSmallAngle;
    if (!isPole && std::abs(end.x - start.x) < 2 * pi - kSmallAngle) return false;
    const double x = HasValue(lastX) ? lastX : from.x;
    lastX = x + (to.x - from.x);
    line.push_back({{x, from.y}, 0});
    line.push_back({{lastX, to.y}, 1});
    return true;
}

void DensifyGeodetic(const GeodeticFrame& frame, const WKSPoint& from, const WKSPoint& to, CurveType type, double step,
                     double& lastX, std::vector<GeodeticVertex>& line) {
    if (KeepSideOfWorld(frame, from, to, lastX, line)) return;
    const WKSPoint first{HasValue(lastX) ? lastX : from.x, from.y};
    line.push_back({first, 0});
    const WKSPoint start = frame.ToRadians(first), end = frame.ToRadians(to);
    const auto way = GeodeticInverse(frame.Ellipsoid(), start, end, type);
    if (way.length == 0) return;
    lastX = first.x;
    if (!(step > 0)) return;
    constexpr double kRounding = 1e-6;  // of a line that was made as long as some steps
    const double count = std::max(1.0, std::ceil(way.length / step - kRounding));  // the step may be infinite
    if (count > kMostVertices) FailEndless();
    WorkLimits::Current().Add(count);

    const auto passage = FindPolePassage(frame.Ellipsoid(), start, end, type, way);
    // Between opposite places the azimuth itself is little more than rounding.
    const double azimuth = !passage ? way.azimuth : passage->latitude > 0 ? 0 : pi;
    const GeodeticPath path(frame.Ellipsoid(), start, azimuth, type);
    const bool isMeridian = start.x == end.x;
    bool isPastPole = false;
    double longitude = start.x;
    for (double i = 1; i <= count; ++i) {
        const double ratio = i / count;
        WKSPoint next = i < count ? path.At(way.length * ratio) : end;
        const bool passesPole = passage && !isPastPole && ratio >= passage->ratio;
        isPastPole = isPastPole || passesPole;
        // At a pole, the path's own longitude means nothing.
        if (passage) next.x = isPastPole ? Unwrap(end.x, start.x, kClearlyAcross) : start.x;
        else next.x = Unwrap(next.x, longitude, kHalfTurn);
        WKSPoint point = i < count ? frame.FromRadians(next) : frame.InTurnOf(to, next.x);
        if (isMeridian) point.x = first.x;  // to the last digit, as neighbours share it
        if (passesPole) AppendAlongPole(frame, passage->latitude, lastX, point.x, passage->ratio, line);
        line.push_back({point, ratio});
        longitude = next.x;
        lastX = point.x;
    }
}

void DensifyGeodeticByDeviation(const GeodeticFrame& frame, const WKSPoint& from, const WKSPoint& to, CurveType type,
                                double deviation, double& lastX, std::vector<GeodeticVertex>& line) {
    if (KeepSideOfWorld(frame, from, to, lastX, line)) return;
    const WKSPoint first{HasValue(lastX) ? lastX : from.x, from.y};
    const WKSPoint start = frame.ToRadians(first);
    WKSPoint end = frame.ToRadians(to);
    const auto way = GeodeticInverse(frame.Ellipsoid(), start, end, type);
    line.push_back({first, 0});

    if (const auto passage = FindPolePassage(frame.Ellipsoid(), start, end, type, way)) {
        end.x = Unwrap(end.x, start.x, kClearlyAcross);
        AppendAlongPole(frame, passage->latitude, first.x, frame.InTurnOf(to, end.x).x, passage->ratio, line);
    } else {
        const GeodeticPath path(frame.Ellipsoid(), start, way.azimuth, type);
        const auto at = [&](double ratio, const WKSPoint& before) {
            const WKSPoint point = path.At(ratio * way.length);
            return WKSPoint{Unwrap(point.x, before.x, kHalfTurn), point.y};
        };
        end.x = Unwrap(end.x, at(0.5, start).x, kHalfTurn);  // half a turn away, it lies on the side of the way
        std::vector<Vertex> between;
        Bends(frame, deviation, at).Append({start, 0}, {end, 1}, between);
        for (const Vertex& vertex : between) line.push_back({frame.FromRadians(vertex.point), vertex.position});
    }
    line.push_back({frame.InTurnOf(to, end.x), 1});
    lastX = line.back().point.x;
}

// Where the curve has come round by that much longitude.
static Vertex VertexAfter(const projection::Ellipsoid& ellipsoid, const WKSPoint& start, const WKSPoint& end,
                          CurveType type, double angle) {
    constexpr int kHalvings = 50;
    const auto way = GeodeticInverse(ellipsoid, start, end, type);
    const GeodeticPath path(ellipsoid, start, way.azimuth, type);
    Vertex vertex{start, 0};
    double low = 0, high = 1;
    for (int i = 0; i < kHalvings; ++i) {
        vertex.position = (low + high) / 2;
        vertex.point = path.At(vertex.position * way.length);
        const bool isBeyond = std::abs(std::remainder(vertex.point.x - start.x, 2 * pi)) > angle;
        (isBeyond ? high : low) = vertex.position;
    }
    return vertex;
}

GeodeticVertex VertexAtLongitude(const GeodeticFrame& frame, const WKSPoint& from, const WKSPoint& to, CurveType type,
                                 double longitude) {
    const WKSPoint start = frame.ToRadians(from), end = frame.ToRadians(to);
    const double ratio = (longitude - from.x) / (to.x - from.x), width = std::abs(end.x - start.x);
    if (width > pi + kSmallAngle) return {{longitude, std::lerp(from.y, to.y, ratio)}, ratio};
    const Vertex vertex = VertexAfter(frame.Ellipsoid(), start, end, type, ratio * width);
    return {{longitude, frame.FromRadians({0, vertex.point.y}).y}, vertex.position};
}

// Ellipses

namespace {

class EllipseInRadians {
public:
    EllipseInRadians(const GeodeticFrame& frame, const GeodesicEllipse& ellipse)
        : ellipsoid_(frame.Ellipsoid()), center_(frame.ToRadians(ellipse.center)), ellipse_(ellipse) {
        // No point is farther off than half way round. Beyond, outlines would wind round the globe again and again.
        const double farthest = std::max(std::abs(ellipse.along), std::abs(ellipse.across));
        if (!(farthest <= pi * ellipsoid_.semiMajor)) throw FailedCall{E_INVALIDARG};
    }

    WKSPoint At(double angle) const {
        const double along = std::cos(angle) * ellipse_.along, across = std::sin(angle) * ellipse_.across;
        const double azimuth = std::atan2(across, along) + ellipse_.azimuth;
        return GeodeticDirect(ellipsoid_, center_, std::hypot(along, across), azimuth, CurveType::Geodesic);
    }

    bool HoldsPole() const { return Holds({0, pi / 2}) || Holds({0, -pi / 2}); }
    bool HoldsBothPoles() const { return Holds({0, pi / 2}) && Holds({0, -pi / 2}); }

private:
    bool Holds(const WKSPoint& point) const {
        const auto way = GeodeticInverse(ellipsoid_, center_, point, CurveType::Geodesic);
        const double angle = way.azimuth - ellipse_.azimuth;
        const double across = std::sin(angle) * way.length, along = std::cos(angle) * way.length;
        return std::hypot(across / ellipse_.across, along / ellipse_.along) <= 1;
    }

    projection::Ellipsoid ellipsoid_;
    WKSPoint center_;
    GeodesicEllipse ellipse_;
};

// A ring round a pole, clockwise from above, crosses the edge of the turn westwards round the north pole and eastwards
// round the south pole. There it goes along the edge to the pole's latitude, and back on the other side.
// Answers whether it crosses the edge.
bool LeadOverPoles(const projection::Ellipsoid& ellipsoid, std::vector<WKSPoint>& ring) {
    std::vector<WKSPoint> led;
    bool crosses = false;
    for (size_t i = 0; i < ring.size(); ++i) {
        const WKSPoint& point = ring[i];
        led.push_back(point);
        if (i + 1 == ring.size()) break;
        const WKSPoint& next = ring[i + 1];
        const double jump = next.x - point.x;
        if (std::abs(jump) <= kClearlyAcross || point.x * next.x >= 0) continue;
        crosses = true;
        const double side = std::copysign(1, jump), edge = pi * side, pole = pi / 2 * side;
        const bool startsOnEdge = std::abs(point.x + edge) <= kSmallAngle;
        const bool endsOnEdge = std::abs(next.x - edge) <= kSmallAngle;
        const auto onEdge = [&] {
            return VertexAfter(ellipsoid, point, next, CurveType::Geodesic, pi - std::abs(point.x)).point.y;
        };
        const double latitude = startsOnEdge ? point.y : endsOnEdge ? next.y : onEdge();
        if (!startsOnEdge) led.push_back({-edge, latitude});
        led.insert(led.end(), {{startsOnEdge ? point.x : -edge, pole}, {0, pole}, {edge, pole}});
        if (!endsOnEdge) led.push_back({edge, latitude});
    }
    ring = std::move(led);
    return crosses;
}

GeodesicOutline Finish(const GeodeticFrame& frame, const GeodesicEllipse& ellipse, bool holdsBothPoles,
                       std::vector<WKSPoint> ring) {
    GeodesicOutline outline;
    std::vector<WKSPoint> runningOn = ring;
    for (size_t i = 1; i < ring.size(); ++i) runningOn[i].x = Unwrap(ring[i].x, runningOn[i - 1].x, kClearlyAcross);
    // The ring alone tells on which side it passes a pole that lies on the ellipse.
    const bool runsRoundPole = std::abs(runningOn.back().x - runningOn.front().x) > pi;
    if (!ellipse.isLine && (holdsBothPoles || runsRoundPole)) {
        outline.isOutside = !LeadOverPoles(frame.Ellipsoid(), ring) && holdsBothPoles;
    } else {
        ring = std::move(runningOn);
    }
    for (WKSPoint& point : ring) point = frame.FromRadians(point);
    outline.ring = std::move(ring);
    return outline;
}

}  // namespace

GeodesicOutline OutlineInSteps(const GeodeticFrame& frame, const GeodesicEllipse& ellipse, double step) {
    const double count = std::floor(2 * pi / step + 0.5);
    if (!(count >= 1)) return {};
    if (count > kMostVertices) FailEndless();
    WorkLimits::Current().Add(count);
    const EllipseInRadians curve(frame, ellipse);
    std::vector<WKSPoint> ring;
    for (double i = 0; i < count; ++i) ring.push_back(curve.At(i * (2 * pi / count)));
    ring.push_back(ring.front());
    return Finish(frame, ellipse, curve.HoldsBothPoles(), std::move(ring));
}

constexpr double kWidestStep = 0.2 * pi;

// A parallel is straight in degrees, and yet a circle on the maps of a pole.
static double StepRoundPole(const GeodeticFrame& frame, const GeodesicEllipse& ellipse, double deviation) {
    const double radius = std::max(ellipse.along, ellipse.across);
    const double allowed = std::max(deviation, frame.Ellipsoid().semiMajor * 1e-10);
    double step = kWidestStep;
    while (radius * (1 - std::cos(step / 2)) > allowed) step /= 2;
    WorkLimits::Current().Add(2 * pi / step);
    return step;
}

GeodesicOutline OutlineByDeviation(const GeodeticFrame& frame, const GeodesicEllipse& ellipse, double deviation) {
    const EllipseInRadians curve(frame, ellipse);
    const auto at = [&](double angle, const WKSPoint&) { return curve.At(angle); };
    const Bends bends(frame, deviation, at);
    std::vector<Vertex> way;
    const auto goOnTo = [&](const Vertex& next) {
        const Vertex last = way.back();
        bends.Append(last, next, way);
        way.push_back(next);
    };
    way.push_back({curve.At(0), 0});
    const double step = curve.HoldsPole() ? StepRoundPole(frame, ellipse, deviation) : kWidestStep;
    const double last = step < kWidestStep ? 2 * pi - step : 8 * kWidestStep;
    for (double i = 1; i * step < last + step / 2; ++i) goOnTo({curve.At(i * step), i * step});
    goOnTo({way.front().point, 2 * pi});

    std::vector<WKSPoint> ring;
    for (const Vertex& vertex : way) ring.push_back(vertex.point);
    return Finish(frame, ellipse, curve.HoldsBothPoles(), std::move(ring));
}

}  // namespace ZEPH
