// Elliptic arcs: lengths, points at a length, nearest points, rays, and what they meet. The argument is the ratio of
// the axes in thousandths.

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "geometry/curves/EllipticArc.h"

namespace ZEPH {

// Times questions to elliptic arcs, over 1024 arcs drawn from a fixed seed so that each run asks
// about the same ones. Each turns the benchmark's argument into a ratio of axes, makes the arcs
// before the clock starts, and hands every arc with its successor to the question. Questions about
// one arc ignore the second; the others take its start point or the whole of it. The benchmark of
// the object skips this path and asks a single arc again and again.
static std::vector<EllipticArcCore> Arcs(double ratio) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(0, 100), angle(-3, 3);
    std::vector<EllipticArcCore> arcs;
    for (int i = 0; i < 1024; ++i) {
        arcs.push_back(ArcOfEllipse({{position(random), position(random)}, 50, ratio, angle(random)}, angle(random),
                                    2 * angle(random)));
    }
    return arcs;
}

template <class Ask>
static void Each(benchmark::State& state, Ask&& ask) {
    // Dividing by 1000.0 keeps the fraction: 500 becomes 0.5, where whole numbers would give 0.
    const std::vector<EllipticArcCore> arcs = Arcs(state.range(0) / 1000.0);
    size_t i = 0;
    for (auto _ : state) {
        // The remainder wraps the last arc's partner to the first and has to match the number of
        // arcs.
        benchmark::DoNotOptimize(ask(arcs[i % 1024], arcs[(i + 1) % 1024]));
        ++i;
    }
}

static constexpr Tolerances kMillimetre{.xy = 0.001, .xyInForce = true};

static void BM_EllipseLength(benchmark::State& state) {
    Each(state, [](const EllipticArcCore& a, const EllipticArcCore&) { return a.Length(); });
}
static void BM_EllipseLengthOfObject(benchmark::State& state) {
    const auto arc = Create<EllipticArc>(Arcs(state.range(0) / 1000.0)[0]);
    double length;
    for (auto _ : state) benchmark::DoNotOptimize(arc->Length(&length));
}
static void BM_EllipsePositionAtLength(benchmark::State& state) {
    Each(state, [](const EllipticArcCore& a, const EllipticArcCore&) { return a.ParameterAt(0.3); });
}
static void BM_EllipseNearest(benchmark::State& state) {
    Each(state, [](const EllipticArcCore& a, const EllipticArcCore& b) { return a.Nearest(b.from, 0, {}); });
}
static void BM_EllipseRay(benchmark::State& state) {
    Each(state, [](const EllipticArcCore& a, const EllipticArcCore& b) { return CrossRay(a, b.from, {}).count; });
}
static void BM_EllipseMeetsLine(benchmark::State& state) {
    Each(state, [](const EllipticArcCore& a, const EllipticArcCore& b) {
        return Intersect(LineCore{a.from, a.to}, 0, b, 0, kMillimetre).Count();
    });
}
static void BM_EllipseMeetsEllipse(benchmark::State& state) {
    Each(state,
         [](const EllipticArcCore& a, const EllipticArcCore& b) { return Intersect(a, 0, b, 0, kMillimetre).Count(); });
}
// The ratios are 0.997, nearly a circle, then 0.5, and 0.01, which is almost flat.
BENCHMARK(BM_EllipseLength)->Arg(997)->Arg(500)->Arg(10);
BENCHMARK(BM_EllipseLengthOfObject)->Arg(500);
BENCHMARK(BM_EllipsePositionAtLength)->Arg(997)->Arg(500)->Arg(10);
BENCHMARK(BM_EllipseNearest)->Arg(500)->Arg(10);
BENCHMARK(BM_EllipseRay)->Arg(500);
BENCHMARK(BM_EllipseMeetsLine)->Arg(500);
BENCHMARK(BM_EllipseMeetsEllipse)->Arg(500);

}  // namespace ZEPH
