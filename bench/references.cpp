// Spatial references as operations use them all the time: made by code and by text, compared, and projecting.

#include <benchmark/benchmark.h>

#include <vector>

#include "platform/com/Holders.h"
#include "spatialref/systems/GeographicCoordinateSystem.h"
#include "spatialref/systems/ProjectedCoordinateSystem.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

using namespace ZEPH;

// Times the making of spatial references, their comparison and the projection of a million points.
// ByCode and ByText ask the environment of the calling thread for a reference and return it in a
// holder, and most of the benchmarks get their inputs from these two. Whatever a benchmark
// prepares ahead of its loop stays out of the time, so only the two that make references measure
// the environment itself.
static ComPtr<ISpatialReference> ByCode(int code) {
    ComPtr<ISpatialReference> reference;
    SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive());
    return reference;
}

static ComPtr<ISpatialReference> ByText(const char16_t* text) {
    ComPtr<ISpatialReference> reference;
    SpatialReferenceEnvironment::OfThread().CreateSpatialReferenceFromText(text, reference.Receive());
    return reference;
}

static void BM_MakeByCode(benchmark::State& state) {
    // The temporary reference is released at the end of the statement, so each iteration pays for
    // making and for letting go.
    for (auto _ : state) benchmark::DoNotOptimize(ByCode(static_cast<int>(state.range(0))));
}
BENCHMARK(BM_MakeByCode)->Arg(4326)->Arg(32633);

static void BM_MakeByText(benchmark::State& state) {
    TextHolder text;
    uint32_t bytes;
    // The text is exported once, ahead of the loop, from the reference with the same code, so the
    // two ways of making can be compared code by code.
    Query<IZEPHSpatialReferenceGEN>(ByCode(static_cast<int>(state.range(0))))->ExportText(text.Receive(), &bytes);
    for (auto _ : state) benchmark::DoNotOptimize(ByText(text.Get()));
}
BENCHMARK(BM_MakeByText)->Arg(4326)->Arg(32633);

static void Compare(benchmark::State& state, const ComPtr<ISpatialReference>& a, const ComPtr<ISpatialReference>& b) {
    const auto first = Query<IClone>(a), second = Query<IClone>(b);
    // Checked once before the time starts: a pair that differs could be told apart early and would
    // give a meaningless figure. After the error the loop does not run.
    if (first->IsEqual(second.Get(), nullptr) != S_OK) state.SkipWithError("they differ");
    for (auto _ : state) benchmark::DoNotOptimize(first->IsEqual(second.Get(), nullptr));
}

static void BM_CompareOfOneCode(benchmark::State& state) { Compare(state, ByCode(32633), ByCode(32633)); }
BENCHMARK(BM_CompareOfOneCode);

// A system that the registry does not know, with heights.
static void BM_CompareOfOneText(benchmark::State& state) {
    // Zone 33 has a false easting of 500,000, so the value 1 is enough to part this system from
    // the one with the code.
    const auto changed = WithParameter(*projection::ByCode<projection::ProjCS>(32633), projection::kFalseEasting, 1);
    const std::u16string text =
        ToUtf16(ToText(projection::SystemPair{changed, projection::ByCode<projection::VertCS>(5701)}));
    Compare(state, ByText(text.c_str()), ByText(text.c_str()));
}
BENCHMARK(BM_CompareOfOneText);

static std::vector<WKSPoint> Europe() {
    std::vector<WKSPoint> points(1'000'000);
    for (size_t i = 0; i < points.size(); ++i) {
        const double along = static_cast<double>(i) / static_cast<double>(points.size());
        // Runs from (12, 35) through (15, 52.5) at the middle index to just short of (18, 70),
        // which keeps all points within the zone from 12 to 18 degrees east.
        points[i] = {12 + 6 * along, 35 + 35 * along};
    }
    return points;
}

// The difference is the price of the interface.
static void BM_ProjectByEngine(benchmark::State& state) {
    const auto system = projection::ByCode<projection::ProjCS>(32633);
    const auto points = Europe();
    std::vector<WKSPoint> projected(points.size());
    for (auto _ : state) {
        // Forward works in place, so each iteration needs the degrees again. The benchmark of the
        // interface makes the same copy, which therefore cancels out when the two are compared.
        projected = points;
        benchmark::DoNotOptimize(Forward(*system, projected));
    }
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(points.size()));
}
BENCHMARK(BM_ProjectByEngine)->Unit(benchmark::kMillisecond);

static void BM_ProjectByInterface(benchmark::State& state) {
    const auto system = Query<IProjectedCoordinateSystem>(ByCode(32633));
    const auto points = Europe();
    std::vector<WKSPoint> projected(points.size());
    for (auto _ : state) {
        projected = points;
        benchmark::DoNotOptimize(system->Forward(static_cast<int32_t>(projected.size()), projected.data()));
    }
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(points.size()));
}
BENCHMARK(BM_ProjectByInterface)->Unit(benchmark::kMillisecond);
