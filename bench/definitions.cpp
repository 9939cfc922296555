// Coordinate systems by code and by text, and the question that every operation on two geometries asks first.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

// The next two count only once in a process, and only while they stand first.

// From nothing read to a projected point.
static void BM_FirstUse(benchmark::State& state) {
    const auto heap = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    const double before = heap();
    for (auto _ : state) {
        WKSPoint point{15, 50};
        benchmark::DoNotOptimize(Forward(*FromText<ProjCS>(ToText(*ByCode<ProjCS>(32633))), {&point, 1}));
    }
    state.counters["bytes"] = heap() - before;
}
BENCHMARK(BM_FirstUse)->Iterations(1)->Unit(benchmark::kMillisecond);

// Each round makes another system from its row.
static void BM_NewSystemByCode(benchmark::State& state) {
    const std::span<const int> codes = Codes(kProjectedSystem);
    size_t next = 0;
    for (auto _ : state) benchmark::DoNotOptimize(ByCode<ProjCS>(codes[next++]));
}
BENCHMARK(BM_NewSystemByCode)->Iterations(5000);

static void BM_SystemByCode(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(ByCode<ProjCS>(32633));
}
BENCHMARK(BM_SystemByCode);

static void BM_SystemToText(benchmark::State& state) {
    const auto system = ByCode<ProjCS>(32633);
    for (auto _ : state) benchmark::DoNotOptimize(ToText(*system));
}
BENCHMARK(BM_SystemToText);

static void BM_SystemFromText(benchmark::State& state) {
    const std::string text = ToText(*ByCode<ProjCS>(32633));
    for (auto _ : state) benchmark::DoNotOptimize(FromText<ProjCS>(text));
}
BENCHMARK(BM_SystemFromText);

// 0: the registry's, shared. 1: two of one's own.
static void BM_SystemsEqual(benchmark::State& state) {
    const auto utm = ByCode<ProjCS>(32633);
    const auto a = state.range(0) ? WithParameter(*utm, kCentralMeridian, 14) : utm;
    const auto b = state.range(0) ? WithParameter(*utm, kCentralMeridian, 14) : utm;
    for (auto _ : state) benchmark::DoNotOptimize(Equal(*a, *b));
}
BENCHMARK(BM_SystemsEqual)->Arg(0)->Arg(1);

}  // namespace ZEPH::projection
