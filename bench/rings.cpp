// Extent, length, area and point-in-polygon over packed vertices, the measures beside those of GEOS.

#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <cmath>
#include <random>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"

using namespace ZEPH;

// A ring with a ragged outline: a parcel has 32 vertices, a coastline 200,000.
static std::vector<WKSPoint> Coast(int64_t vertices) {
    // The seed is fixed, so all measures of one size see the same ring, those of GEOS included.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> ragged(0.9, 1.1);
    std::vector<WKSPoint> ring;
    for (int64_t i = 0; i + 1 < vertices; ++i) {
        // The minus makes the ring run clockwise. One vertex is kept back for closing: 32 vertices
        // are 31 corners, about 11.6 degrees apart.
        const double angle = -2 * M_PI * static_cast<double>(i) / static_cast<double>(vertices - 1);
        // Between 90,000 and 110,000 from the centre, so the outline is ragged but never reaches
        // the centre or crosses itself.
        const double radius = 1e5 * ragged(random);
        ring.push_back({4.5e6 + radius * std::cos(angle), 5.5e6 + radius * std::sin(angle)});
    }
    // A copy closes the ring exactly, where the sine and cosine of a full turn would be off by
    // rounding.
    ring.push_back(ring.front());
    return ring;
}

template <class Measure>
static void Run(benchmark::State& state, Measure&& measure) {
    const std::vector<WKSPoint> ring = Coast(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(measure(ring));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void BM_Extent(benchmark::State& state) {
    Run(state, [](const auto& ring) { return EnvelopeOf(ring); });
}
static void BM_Length(benchmark::State& state) {
    Run(state, [](const auto& ring) { return PathLength(ring); });
}
static void BM_Area(benchmark::State& state) {
    Run(state, [](const auto& ring) { return RingArea(ring); });
}
static void BM_Locate(benchmark::State& state) {
    // Asks for the centre, which is inside, so the outline lies all around the point.
    Run(state, [](const auto& ring) { return LocateInRing({4.5e6, 5.5e6}, ring); });
}

// Measures a polygon that GEOS holds.
template <class Measure>
static void RunGeos(benchmark::State& state, Measure&& measure) {
    const std::vector<WKSPoint> ring = Coast(state.range(0));
    // A context of its own, as the functions ending in _r need one; it has to outlive the polygon.
    const GEOSContextHandle_t geos = GEOS_init_r();
    const auto size = static_cast<unsigned>(ring.size());
    // Reads the points as one run of doubles, x and y in turn, so WKSPoint must hold just these
    // two without gaps. The zeros say that there is neither Z nor M.
    GEOSCoordSequence* vertices = GEOSCoordSeq_copyFromBuffer_r(geos, &ring[0].x, size, 0, 0);
    // The ring takes over the vertices and the polygon the ring, so destroying the polygon frees
    // all three.
    GEOSGeometry* polygon = GEOSGeom_createPolygon_r(geos, GEOSGeom_createLinearRing_r(geos, vertices), nullptr, 0);
    for (auto _ : state) benchmark::DoNotOptimize(measure(geos, polygon));
    GEOSGeom_destroy_r(geos, polygon);
    GEOS_finish_r(geos);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void BM_LengthByGeos(benchmark::State& state) {
    RunGeos(state, [](auto geos, auto* polygon) {
        double length = 0;
        GEOSLength_r(geos, polygon, &length);
        return length;
    });
}
static void BM_AreaByGeos(benchmark::State& state) {
    RunGeos(state, [](auto geos, auto* polygon) {
        double area = 0;
        GEOSArea_r(geos, polygon, &area);
        return area;
    });
}
BENCHMARK(BM_Extent)->Arg(32)->Arg(200'000);
BENCHMARK(BM_Length)->Arg(32)->Arg(200'000);
BENCHMARK(BM_LengthByGeos)->Arg(32)->Arg(200'000);
BENCHMARK(BM_Area)->Arg(32)->Arg(200'000);
BENCHMARK(BM_AreaByGeos)->Arg(32)->Arg(200'000);
BENCHMARK(BM_Locate)->Arg(32)->Arg(200'000);
