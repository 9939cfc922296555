// Points from a map on one datum to a map on another: the engine's own work, the way between two references, and what a
// multipoint and single points make of it.

#include <benchmark/benchmark.h>

#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

using namespace ZEPH;
using projection::ByCode;

namespace {

constexpr size_t kCount = 1'000'000;
constexpr int kFrom = 23032, kTo = 32632, kDatums = 1133;  // UTM on ED50 and on WGS 84

std::vector<WKSPoint> Positions() {
    std::vector<WKSPoint> positions(kCount);
    for (size_t i = 0; i < kCount; ++i)
        positions[i] = {300e3 + double(i % 1000) * 400, 5000e3 + double(i / 1000) * 1000};
    return positions;
}

ComPtr<ISpatialReference> Reference(int code) {
    ComPtr<ISpatialReference> reference;
    // Set before the reference is created, on the environment of the calling thread. The
    // benchmarks that project between references name no transformation themselves.
    SpatialReferenceEnvironment::OfThread().SetUseDefaultTransformations(VARIANT_TRUE);
    SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive());
    return reference;
}

void Engine(benchmark::State& state) {
    const auto from = ByCode<projection::ProjCS>(kFrom), to = ByCode<projection::ProjCS>(kTo);
    const auto datums = ByCode<projection::GeogTran>(kDatums);
    for (auto _ : state) {
        // The three steps below overwrite the positions, so each round needs fresh ones, made
        // while the clock stands still.
        state.PauseTiming();
        std::vector<WKSPoint> positions = Positions();
        state.ResumeTiming();
        // The order matters: from the first map to angles on its datum, then to the other datum,
        // then from those angles to the second map.
        Inverse(*from, positions);
        Apply(*datums, positions, {}, projection::Direction::Forward);
        Forward(*to, positions);
    }
    state.SetItemsProcessed(state.iterations() * kCount);
}

void Array(benchmark::State& state) {
    // Made once, so finding the way between the references is not part of the time.
    const PointProjection projection(Reference(kFrom).Get(), Reference(kTo).Get());
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<WKSPoint> positions = Positions();
        state.ResumeTiming();
        benchmark::DoNotOptimize(projection.Run(positions));
    }
    state.SetItemsProcessed(state.iterations() * kCount);
}

void Multipoints(benchmark::State& state) {
    const auto from = Reference(kFrom), to = Reference(kTo);
    for (auto _ : state) {
        state.PauseTiming();
        auto points = Create<Multipoint>();
        points->PutSpatialReference(from.Get());
        points->Points().Assign(VertexArrays(Positions()));
        state.ResumeTiming();
        points->Project(to.Get());
        state.PauseTiming();
        // Releases the object while the clock is stopped, so that only Project is timed.
        points = nullptr;
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kCount);
}

void SinglePoints(benchmark::State& state) {
    const auto from = Reference(kFrom), to = Reference(kTo);
    const auto point = Create<Point>(WKSPoint{500e3, 5600e3}, from.Get());
    for (auto _ : state) {
        // Project leaves the point in the target map, so the coordinates and the reference are
        // both put back. This is timed along with it.
        point->PutCoords(500e3, 5600e3);
        point->PutSpatialReference(from.Get());
        point->Project(to.Get());
    }
    state.SetItemsProcessed(state.iterations());
}

}  // namespace

BENCHMARK(Engine)->Unit(benchmark::kMillisecond);
BENCHMARK(Array)->Unit(benchmark::kMillisecond);
BENCHMARK(Multipoints)->Unit(benchmark::kMillisecond);
BENCHMARK(SinglePoints);
