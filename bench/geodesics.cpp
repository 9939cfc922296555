// Geodesic inverses beside GeographicLib's, and the other curves.

#include <GeographicLib/Geodesic.hpp>
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "projection/geodesy/Geodesics.h"

using namespace ZEPH;
using namespace ZEPH::projection;

// Times geodetic inverses on 10,000 pairs of points, ours and GeographicLib's on the same pairs
// since both draw from one seed, and then points along a single path. Coordinates are in radians
// with the longitude in x, and lengths in metres; only the peer's copy of the pairs is turned into
// degrees.
static constexpr Ellipsoid kWGS84{6378137, 1 / 298.257223563};
static constexpr double kDegree = std::numbers::pi / 180;

struct Pair {
    WKSPoint from, to;
};

// `range` is the distance in kilometres, 0 for points all over the globe.
static std::vector<Pair> Pairs(double range) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    // The arcsine spreads points evenly over the area of a sphere, while even latitudes would
    // crowd the poles. Half of them fall within 30 degrees of the equator, as asin(0.5) is 30
    // degrees.
    const auto anywhere = [&] { return WKSPoint{std::numbers::pi * unit(random), std::asin(unit(random))}; };
    std::vector<Pair> pairs(10'000);
    for (Pair& pair : pairs) {
        pair.from = anywhere();
        pair.to = anywhere();
        if (range == 0) continue;
        // Replaces the second point by one at the wanted distance, in a random direction.
        pair.to = GeodeticDirect(kWGS84, pair.from, range * 1000, std::numbers::pi * unit(random), CurveType::Geodesic);
    }
    return pairs;
}

static void BM_Inverse(benchmark::State& state) {
    const std::vector<Pair> pairs = Pairs(state.range(1));
    for (auto _ : state) {
        for (const Pair& p : pairs) {
            benchmark::DoNotOptimize(GeodeticInverse(kWGS84, p.from, p.to, CurveType(state.range(0))));
        }
    }
    // A round solves all pairs, so this makes the reported rate one per inverse.
    state.SetItemsProcessed(state.iterations() * pairs.size());
}
// Curve 0 runs at 1 and 1000 km, then all four curves over the globe.
BENCHMARK(BM_Inverse)->ArgNames({"curve", "km"})->Args({0, 1})->Args({0, 1000})->ArgsProduct({{0, 1, 2, 3}, {0}});

static void BM_InverseByGeographicLib(benchmark::State& state) {
    std::vector<Pair> pairs = Pairs(state.range(0));
    for (Pair& p : pairs) {  // it takes degrees
        p = {{p.from.x / kDegree, p.from.y / kDegree}, {p.to.x / kDegree, p.to.y / kDegree}};
    }
    const GeographicLib::Geodesic geodesic(kWGS84.semiMajor, kWGS84.flattening);
    for (auto _ : state) {
        for (const Pair& p : pairs) {
            double length, azimuth, arrival;
            geodesic.Inverse(p.from.y, p.from.x, p.to.y, p.to.x, length, azimuth, arrival);
            benchmark::DoNotOptimize(length);
        }
    }
    state.SetItemsProcessed(state.iterations() * pairs.size());
}
BENCHMARK(BM_InverseByGeographicLib)->ArgName("km")->Arg(1)->Arg(1000)->Arg(0);

static void BM_PointsOnOnePath(benchmark::State& state) {
    // Built before the loop, so only At is timed, from 0 to 999,900 in steps of 100.
    const GeodeticPath path(kWGS84, {0.1, 0.8}, 1, CurveType(state.range(0)));
    for (auto _ : state) {
        for (int i = 0; i < 10'000; ++i) benchmark::DoNotOptimize(path.At(i * 100.));
    }
    state.SetItemsProcessed(state.iterations() * 10'000);
}
BENCHMARK(BM_PointsOnOnePath)->ArgName("curve")->DenseRange(0, 3);
