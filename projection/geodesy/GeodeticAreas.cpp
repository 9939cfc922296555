#include "projection/geodesy/GeodeticAreas.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/Rhumb.hpp>
#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <type_traits>
#include <vector>

#include "math/base/KahanSum.h"
#include "math/base/Points.h"
#include "platform/os/ThreadEnd.h"

namespace ZEPH::projection {

namespace {

// Preparing a figure's series takes longer than a small ring: the last one of each thread is kept.
template <class Solver>
struct LastSolver {
    Ellipsoid known{0, 0};
    std::unique_ptr<Solver> solver;
};
template <class Solver>
const Solver& SolverFor(const Ellipsoid& ellipsoid) {
    auto& [known, solver] = OnePerThread<LastSolver<Solver>>::Get();
    if (!solver || !(known == ellipsoid)) {
        if constexpr (std::is_constructible_v<Solver, Ellipsoid>) solver = std::make_unique<Solver>(ellipsoid);
        else solver = std::make_unique<Solver>(ellipsoid.semiMajor, ellipsoid.flattening);
        known = ellipsoid;
    }
    return *solver;
}

// Of one side, by GeographicLib.
template <class Solver>
double AreaBelow(const Solver& solver, const WKSPoint& from, const WKSPoint& to) {
    constexpr double kDegree = std::numbers::pi / 180;
    const double longitude = std::clamp(ShorterWay(from.x, to.x) / kDegree, -180.0, 180.0);
    double unused = 0, area = 0;
    if constexpr (std::is_same_v<Solver, GeographicLib::Rhumb>) {
        solver.GenInverse(from.y / kDegree, 0, to.y / kDegree, longitude, Solver::AREA, unused, unused, area);
    } else {
        solver.GenInverse(from.y / kDegree, 0, to.y / kDegree, longitude, Solver::AREA, unused, unused, unused, unused,
                          unused, unused, area);
    }
    return area;
}

template <class AreaOfSide>
double SumOverSides(std::span<const WKSPoint> ring, const AreaOfSide& areaOf) {
    KahanSum sum;
    for (size_t i = 0; i < ring.size(); ++i) {
        const WKSPoint &from = ring[i], &to = ring[i + 1 < ring.size() ? i + 1 : 0];
        if (from != to) sum += areaOf(from, to);
    }
    return sum.Value();
}

}  // namespace

double AreaBelow(const Ellipsoid& ellipsoid, std::span<const WKSPoint> ring, CurveType type) {
    if (type == CurveType::RhumbLine) {
        const auto& rhumb = SolverFor<GeographicLib::Rhumb>(ellipsoid);
        return SumOverSides(ring, [&](const auto& from, const auto& to) { return AreaBelow(rhumb, from, to); });
    }
    const bool hasSeries = std::abs(ellipsoid.flattening) <= GeodesicSeries::kMaxFlattening;
    const GeodesicSeries* const series = hasSeries ? &SolverFor<GeodesicSeries>(ellipsoid) : nullptr;
    const auto belowGeodesic = [&](const WKSPoint& from, const WKSPoint& to) {
        double area = 0;  // the series ends where a side leads to the far side of the globe
        if (series && series->AreaBelow(from, to, area)) return area;
        return AreaBelow(SolverFor<GeographicLib::Geodesic>(ellipsoid), from, to);
    };
    if (type == CurveType::Geodesic) return SumOverSides(ring, belowGeodesic);

    // Short geodesics follow the other curves, once in pieces and once in halves of these. Twice as many leave a fourth of the
    // difference, so that a third of what the halves change is still missing.
    constexpr double kPiece = 1. / 500;  // of the axis
    std::vector<WKSPoint> way;
    return SumOverSides(ring, [&](const auto& from, const auto& to) {
        const double length = GeodeticInverse(ellipsoid, from, to, type).length;
        const size_t pieces = 1 + static_cast<size_t>(length / (kPiece * ellipsoid.semiMajor));
        way.resize(2 * pieces + 1);
        const size_t count = DensifyGeodetic(ellipsoid, from, to, type, 0, way);
        const auto sumBy = [&](size_t step) {
            KahanSum sum;
            for (size_t i = 0; i + step < count; i += step) {
                WKSPoint next = way[i + step];
                const bool isOverPole = std::abs(std::abs(next.x - way[i].x) - std::numbers::pi) < 1e-9;
                if (isOverPole) next.x = way[i].x + std::copysign(std::numbers::pi, ShorterWay(from.x, to.x));
                sum += belowGeodesic(way[i], next);
            }
            return sum.Value();
        };
        const double halves = sumBy(1);
        return count == way.size() ? halves + (halves - sumBy(2)) / 3 : halves;
    });
}

double SurfaceArea(const Ellipsoid& ellipsoid) { return SolverFor<GeographicLib::Geodesic>(ellipsoid).EllipsoidArea(); }

}  // namespace ZEPH::projection
