#include "platform/projection/geodesy/GeodeticAreas.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/PolygonArea.hpp>
#include <GeographicLib/Rhumb.hpp>
#include <memory>
#include <numbers>
#include <vector>

namespace ZEPH::projection {

namespace {

// Preparing a figure's series takes longer than a small ring: the last one of each thread is kept.
template <class Solver>
const Solver& SolverFor(const Ellipsoid& ellipsoid) {
    thread_local Ellipsoid known{0, 0};
    thread_local std::unique_ptr<Solver> solver;
    if (!solver || !(known == ellipsoid)) {
        solver = std::make_unique<Solver>(ellipsoid.semiMajor, ellipsoid.flattening);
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

}  // namespace

double GeodeticArea(const Ellipsoid& ellipsoid, std::span<const WKSPoint> ring, CurveType type, RingRun run) {
    if (type == CurveType::RhumbLine) {
        return AreaOf(GeographicLib::PolygonAreaRhumb(SolverFor<GeographicLib::Rhumb>(ellipsoid)), ring, run);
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

double SurfaceArea(const Ellipsoid& ellipsoid) {
    return SolverFor<GeographicLib::Geodesic>(ellipsoid).EllipsoidArea();
}

}  // namespace ZEPH::projection
