// Bezier curves: lengths, points at a length, nearest points, and where two of them meet.

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "geometry/curves/BezierCurve.h"

namespace ZEPH {

// Gentle bows as roads have them, or controls anywhere.
static std::vector<BezierCore> Curves(bool isWild) {
    // The fixed seed gives all benchmarks here the same curves, run after run, so their figures
    // can be compared.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(0, 1000);
    const auto point = [&] { return WKSPoint{position(random), position(random)}; };
    std::vector<BezierCore> curves;
    for (int i = 0; i < 1024; ++i) {
        // The inner controls of a gentle curve sit at one and two thirds of the chord, both pushed
        // aside by the same offset. For a chord from (0, 0) to (300, 0) they lie at 100 and 200
        // along it.
        const WKSPoint from = point(), to = point(), third = (1 / 3.0) * (to - from),
                       aside = 0.2 * LeftNormal(to - from);
        if (isWild) curves.push_back({from, point(), point(), to});
        else curves.push_back({from, from + third + aside, to - third + aside, to});
    }
    return curves;
}

template <class Ask>
static void Each(benchmark::State& state, Ask&& ask) {
    // An argument of 0 asks for gentle curves and 1 for wild ones. They are made before the loop,
    // so this is not timed.
    const std::vector<BezierCore> curves = Curves(state.range(0));
    size_t i = 0;
    for (auto _ : state) {
        // Pairs each curve with its successor, and the last with the first: 1023 + 1 wraps to 0.
        // The remainders must match the number of curves made above.
        benchmark::DoNotOptimize(ask(curves[i % 1024], curves[(i + 1) % 1024]));
        ++i;
    }
}

static constexpr Tolerances kMillimetre{.xy = 0.001, .xyInForce = true};

static void BM_BezierLength(benchmark::State& state) {
    Each(state, [](const BezierCore& a, const BezierCore&) { return a.Length(); });
}
static void BM_BezierPositionAtLength(benchmark::State& state) {
    Each(state, [](const BezierCore& a, const BezierCore&) { return a.ParameterAt(0.3); });
}
static void BM_BezierNearest(benchmark::State& state) {
    Each(state, [](const BezierCore& a, const BezierCore& b) { return a.Nearest(b.from, ExtendNowhere, {}); });
}
static void BM_BezierMeetsBezier(benchmark::State& state) {
    Each(state, [](const BezierCore& a, const BezierCore& b) { return Intersect(a, 0, b, 0, kMillimetre).Count(); });
}
static void BM_BezierMeetsLine(benchmark::State& state) {
    Each(state, [](const BezierCore& a, const BezierCore& b) {
        return Intersect(LineCore{a.from, a.to}, 0, b, 0, kMillimetre).Count();
    });
}
static void BM_BezierMeetsItself(benchmark::State& state) {
    // A curve laid on itself coincides along its whole length, so the overlap is asked for and not
    // a count of points.
    Each(state, [](const BezierCore& a, const BezierCore&) { return Intersect(a, 0, a, 0, kMillimetre).overlap; });
}
static void BM_BezierLengthOfObject(benchmark::State& state) {
    // One object answers every round, unlike in Each, so whatever it may keep after the first call
    // shows in the figure.
    const auto curve = Create<BezierCurve>(Curves(state.range(0))[0]);
    double length;
    for (auto _ : state) benchmark::DoNotOptimize(curve->Length(&length));
}
BENCHMARK(BM_BezierLength)->Arg(0)->Arg(1);
BENCHMARK(BM_BezierLengthOfObject)->Arg(0);
BENCHMARK(BM_BezierPositionAtLength)->Arg(0)->Arg(1);
BENCHMARK(BM_BezierNearest)->Arg(0)->Arg(1);
BENCHMARK(BM_BezierMeetsBezier)->Arg(0)->Arg(1);
BENCHMARK(BM_BezierMeetsItself)->Arg(0)->Arg(1);
BENCHMARK(BM_BezierMeetsLine)->Arg(0)->Arg(1);

}  // namespace ZEPH
