#include "projection/geodesy/GeodeticAreas.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/PolygonArea.hpp>
#include <GeographicLib/Rhumb.hpp>
#include <cmath>
#include <memory>
#include <numbers>
#include <optional>
#include <vector>

#include "math/base/KahanSum.h"
#include "math/base/Points.h"

namespace ZEPH::projection {

namespace {

// Preparing a figure's series takes longer than a small ring: the last one of each thread is kept.
template <class Solver>
const Solver& SolverFor(const Ellipsoid& ellipsoid) {
    thread_local Ellipsoid known{0, 0};
    thread_local std::unique_ptr<Solver> solver;
    if (!solver || !(known == ellipsoid)) {
        if constexpr (std::is_constructible_v<Solver, Ellipsoid>) solver = std::make_unique<Solver>(ellipsoid);
        else solver = std::make_unique<Solver>(ellipsoid.semiMajor, ellipsoid.flattening);
        known = ellipsoid;
    }
    return *solver;
}

template <class Sum>
double AreaOf(Sum sum, std::span<const WKSPoint> ring, RingRun run) {
    constexpr double kDegree = std::numbers::pi / 180;
    if (ring.size() > 1 && ring.front() == ring.back()) ring = ring.first(ring.size() - 1);
    for (const WKSPoint& p : ring) sum.AddPoint(p.y / kDegree, p.x / kDegree);
    double perimeter = 0, area = 0;
    sum.Compute(run == RingRun::Clockwise, false, perimeter, area);
    return area;
}

// Nothing when a side leads to the far side of the globe, where the series ends.
std::optional<double> AreaBySeries(const GeodesicSeries& series, std::span<const WKSPoint> ring, RingRun run) {
    KahanSum sum;
    double longitude = 0;
    for (size_t i = 0; i < ring.size(); ++i) {
        const WKSPoint &from = ring[i], &to = ring[i + 1 < ring.size() ? i + 1 : 0];
        double area = 0;
        if (from != to && !series.AreaBelow(from, to, area)) return std::nullopt;
        sum += area;
        longitude += std::remainder(to.x - from.x, 2 * std::numbers::pi);
    }
    // Round a pole, the sum reaches to the equator and leaves out what lies beyond.
    const double surface = series.SurfaceArea();
    double area = sum.Value();
    const bool runsRoundPole = std::lround(longitude / (2 * std::numbers::pi)) % 2 != 0;
    if (runsRoundPole) area -= std::copysign(surface / 2, area);
    if (run == RingRun::CounterClockwise) area = -area;
    return area < 0 ? area + surface : area;
}

}  // namespace

double GeodeticArea(const Ellipsoid& ellipsoid, std::span<const WKSPoint> ring, CurveType type, RingRun run) {
    if (type == CurveType::RhumbLine) {
        return AreaOf(GeographicLib::PolygonAreaRhumb(SolverFor<GeographicLib::Rhumb>(ellipsoid)), ring, run);
    }
    if (type == CurveType::Geodesic && std::abs(ellipsoid.flattening) <= GeodesicSeries::kMaxFlattening) {
        if (const auto area = AreaBySeries(SolverFor<GeodesicSeries>(ellipsoid), ring, run)) return *area;
    }
    const GeographicLib::PolygonArea sum(SolverFor<GeographicLib::Geodesic>(ellipsoid));
    if (type == CurveType::Geodesic) return AreaOf(sum, ring, run);
    constexpr double kPiece = 1. / 500;  // of the axis: between so near points all these curves agree
    std::vector<WKSPoint> followed, way(2);
    for (size_t i = 0; i + 1 < ring.size(); ++i) {
        const double length = GeodeticInverse(ellipsoid, ring[i], ring[i + 1], type).length;
        way.resize(2 + static_cast<size_t>(length / (kPiece * ellipsoid.semiMajor)));
        const size_t count = DensifyGeodetic(ellipsoid, ring[i], ring[i + 1], type, 0, way);
        if (count > 1) followed.insert(followed.end(), way.begin(), way.begin() + static_cast<ptrdiff_t>(count - 1));
    }
    return AreaOf(sum, followed, run);
}

double SurfaceArea(const Ellipsoid& ellipsoid) { return SolverFor<GeographicLib::Geodesic>(ellipsoid).EllipsoidArea(); }

}  // namespace ZEPH::projection
