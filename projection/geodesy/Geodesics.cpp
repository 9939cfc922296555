/*
 * Measures the curve between two points and finds points along a curve, for four types of curve on
 * an ellipsoid. Input is checked first, and what is no figure, position or azimuth is answered
 * with NaN. Geodesics go to the series where the flattening allows it, and to GeographicLib near
 * antipodes or for other figures; rhumb lines that are meridians are solved as geodesics too.
 * DensifyGeodetic joins both halves: it measures the line, then follows a path in the azimuth that
 * came out.
 */
#include "projection/geodesy/Geodesics.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/GeodesicExact.hpp>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

#include "platform/os/ThreadEnd.h"

namespace ZEPH::projection {

using std::numbers::pi;

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kDegree = pi / 180;

bool HasSeries(const Ellipsoid& ellipsoid) { return std::abs(ellipsoid.flattening) <= GeodesicSeries::kMaxFlattening; }

bool IsFigure(const Ellipsoid& ellipsoid) {
    return ellipsoid.semiMajor > 0 && std::isfinite(ellipsoid.semiMajor) && std::isfinite(ellipsoid.flattening) &&
           ellipsoid.flattening < 1;
}

// A pole given in other units can come out a few digits beyond a quarter turn.
bool IsPosition(WKSPoint& p) {
    // A NaN latitude makes the comparison false, so the negated form turns it down as well.
    if (!std::isfinite(p.x) || !(std::abs(p.y) <= pi / 2 + 1e-12)) return false;
    p.y = std::clamp(p.y, -pi / 2, pi / 2);
    return true;
}

// The cosine of the double nearest to a quarter turn is 6e-17 and not 0, hence the margin.
bool IsPole(WKSPoint p) { return std::cos(p.y) < 1e-15; }

// What is worth preparing for an ellipsoid: callers pass its figure with every call, and rarely change it.
struct Prepared {
    // An empty slot holds NaN, which no figure that passed IsFigure has, so PreparedFor does not
    // take it for a match.
    Ellipsoid ellipsoid{kNaN, kNaN};
    GeodesicSeries series;
    std::unique_ptr<const GeographicLib::Geodesic> geodesic;
    std::unique_ptr<const GeographicLib::GeodesicExact> exactGeodesic;
};

struct RecentlyPrepared {
    std::array<Prepared, 4> recent;
    size_t oldest = 0;
};

// A miss overwrites the slot filled longest ago, however often it was used: the fifth figure goes
// to slot 4 % 4 = 0. So use the reference at once and do not store it.
Prepared& PreparedFor(const Ellipsoid& ellipsoid) {
    auto& [recent, oldest] = OnePerThread<RecentlyPrepared>::Get();
    for (Prepared& prepared : recent) {
        if (prepared.ellipsoid == ellipsoid) return prepared;
    }
    Prepared& position = recent[oldest++ % recent.size()];
    // The null pointers drop the solvers of the previous figure, which Make would otherwise go on
    // using.
    position = {ellipsoid, GeodesicSeries(ellipsoid), nullptr, nullptr};
    return position;
}

template <class Solver>
const Solver& Make(std::unique_ptr<const Solver>& solver, const Ellipsoid& ellipsoid) {
    if (!solver) solver = std::make_unique<const Solver>(ellipsoid.semiMajor, ellipsoid.flattening);
    return *solver;
}

// `arrival` is the azimuth at the second point, pointing onwards.
GeodeticLine Line(double length, double azimuth, double arrival) {
    if (length == 0) return {};
    // Turning by half a turn according to the sign keeps the result within half a turn of 0: 77
    // degrees becomes -103, and -50 becomes 130.
    return {length, azimuth, arrival > 0 ? arrival - pi : arrival + pi};
}

GeodeticLine Geodesic(const Ellipsoid& ellipsoid, WKSPoint from, WKSPoint to) {
    Prepared& prepared = PreparedFor(ellipsoid);
    if (HasSeries(ellipsoid)) {
        GeodesicSeries::Line line;
        if (prepared.series.Inverse(from, to, line)) return Line(line.length, line.azimuth, line.arrival);
    }
    double length, azimuth, arrival;
    const auto solve = [&](const auto& solver) {
        solver.Inverse(from.y / kDegree, from.x / kDegree, to.y / kDegree, to.x / kDegree, length, azimuth, arrival);
    };
    if (HasSeries(ellipsoid)) {
        solve(Make(prepared.geodesic, ellipsoid));
    } else {
        solve(Make(prepared.exactGeodesic, ellipsoid));
    }
    return Line(length, azimuth * kDegree, arrival * kDegree);
}

}  // namespace

GeodeticLine GeodeticInverse(const Ellipsoid& ellipsoid, WKSPoint from, WKSPoint to, CurveType type) {
    if (!IsFigure(ellipsoid) || !IsPosition(from) || !IsPosition(to)) return {kNaN, kNaN, kNaN};
    // All longitudes at a pole are one place, so two of them are no distance apart.
    if (from == to || (IsPole(from) && from.y == to.y)) return {};
    switch (type) {
        case CurveType::RhumbLine: {
            if (IsPole(from) || IsPole(to)) {
                GeodeticLine meridian = Geodesic(ellipsoid, from, to);
                // Exactly 0 or pi, so that the sine stays below the 1e-15 by which Choose knows a
                // meridian when this azimuth is used to follow the line.
                if (IsPole(to)) meridian.azimuth = to.y > 0 ? 0 : pi;
                return meridian;
            }
            const RhumbLine line = RhumbInverse(ellipsoid, from, to);
            return Line(line.length, line.azimuth, line.azimuth);
        }
        case CurveType::GreatEllipse:
        case CurveType::NormalSection: {
            const Section section = type == CurveType::GreatEllipse ? Section::ThroughCentre : Section::AlongNormal;
            const double azimuth = SectionAzimuth(ellipsoid, from, to, section);
            const SectionPath::Arrival arrival = SectionPath(ellipsoid, from, azimuth, section).ArrivalAt(to);
            return Line(arrival.distance, azimuth, arrival.azimuth);
        }
        default: return Geodesic(ellipsoid, from, to);
    }
}

// Bad input becomes an ExactGeodesic with a NaN azimuth, because its At looks at that first and
// answers NaN.
GeodeticPath::Path GeodeticPath::Choose(const Ellipsoid& ellipsoid, WKSPoint start, double azimuth, CurveType type) {
    if (!IsFigure(ellipsoid) || !IsPosition(start) || !std::isfinite(azimuth))
        return ExactGeodesic{ellipsoid, {kNaN, kNaN}, kNaN};
    if (type == CurveType::GreatEllipse) return SectionPath(ellipsoid, start, azimuth, Section::ThroughCentre);
    if (type == CurveType::NormalSection) return SectionPath(ellipsoid, start, azimuth, Section::AlongNormal);
    // Meridians are geodesics too, and as such go on beyond the pole.
    const bool meridian = std::abs(std::sin(azimuth)) < 1e-15 || IsPole(start);
    if (type == CurveType::RhumbLine && !meridian) return RhumbPath(ellipsoid, start, azimuth);
    if (!HasSeries(ellipsoid)) return ExactGeodesic{ellipsoid, start, azimuth};
    return GeodesicPath(PreparedFor(ellipsoid).series, start, azimuth);
}

GeodeticPath::GeodeticPath(const Ellipsoid& ellipsoid, WKSPoint start, double azimuth, CurveType type)
    : path_(Choose(ellipsoid, start, azimuth, type)) {}

WKSPoint GeodeticPath::ExactGeodesic::At(double distance) const {
    // This has to come before PreparedFor, or a figure that failed the check would be prepared and
    // take a slot.
    if (std::isnan(azimuth)) return {kNaN, kNaN};
    WKSPoint point;
    Make(PreparedFor(ellipsoid).exactGeodesic, ellipsoid)
        .Direct(start.y / kDegree, start.x / kDegree, azimuth / kDegree, distance, point.y, point.x);
    return {point.x * kDegree, point.y * kDegree};
}

WKSPoint GeodeticPath::At(double distance) const {
    return std::visit([&](const auto& path) { return path.At(distance); }, path_);
}

size_t DensifyGeodetic(const Ellipsoid& ellipsoid, WKSPoint from, WKSPoint to, CurveType type, double maxSpacing,
                       std::span<WKSPoint> points) {
    const GeodeticLine line = GeodeticInverse(ellipsoid, from, to, type);
    if (points.empty() || std::isnan(line.length)) return 0;
    points[0] = from;
    if (points.size() == 1) return 1;

    size_t steps = points.size() - 1;
    constexpr double kRounding = 1e-6;  // of a line that was made as long as some steps
    // Without kRounding, a quotient of 5.0000000000005 would give 6 pieces in place of 5. A
    // spacing of 0 gives infinity or NaN here, which the next condition ignores.
    const double pieces = std::ceil(line.length / maxSpacing - kRounding);
    // Compared as a double before the conversion, so a huge count cannot overflow. 111,319 m at
    // 40,000 is 2.78, so 3 steps; a line of no length still gets one.
    if (maxSpacing > 0 && pieces < steps) steps = std::max(1., pieces);
    const GeodeticPath path(ellipsoid, from, line.azimuth, type);
    for (size_t i = 1; i < steps; ++i) points[i] = path.At(line.length * i / steps);
    // The end is copied and not computed, so that it equals the given point to the last digit.
    points[steps] = to;
    return steps + 1;
}

}  // namespace ZEPH::projection
