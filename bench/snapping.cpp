// Snapping coordinates to the grid of a spatial reference: the kernel alone, and through the interface.

#include <benchmark/benchmark.h>

#include <vector>

#include "math/base/GridAxis.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/SpatialReferences.h"

using namespace ZEPH;

// Snaps a made-up track in place, once with two grid axes directly and once through a spatial
// reference with the same origins and scale, so the difference is the cost of the call. With sizes
// from one point to a million, fixed costs show at the small end and the kernel at the large one.
static std::vector<WKSPoint> Track(size_t points) {
    std::vector<WKSPoint> track(points);
    for (size_t i = 0; i < points; ++i) track[i] = {400000 + i * 0.123456789, 5000000 - i * 0.987654321};
    return track;
}

static void BM_SnapKernel(benchmark::State& state) {
    std::vector<WKSPoint> points = Track(static_cast<size_t>(state.range(0)));
    for (auto _ : state) {
        // Built within the time, as part of the cost for a single point.
        const GridAxis x(-5120900, 10000), y(-9998100, 10000);
        // Snap runs only if the axes cover all the points.
        if (Cover(x, y, points)) Snap(x, y, points);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_SnapKernel)->Arg(1)->Arg(200)->Arg(1'000'000);

static void BM_SnapPoints(benchmark::State& state) {
    const auto reference = CreateObject<ISpatialReference2>(CLSID_UnknownCoordinateSystem);
    reference->PutXYOriginAndScale(-5120900, -9998100, 10000);
    std::vector<WKSPoint> points = Track(static_cast<size_t>(state.range(0)));
    for (auto _ : state) {
        reference->SnapPoints(static_cast<int32_t>(points.size()), points.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_SnapPoints)->Arg(1)->Arg(200)->Arg(1'000'000);
