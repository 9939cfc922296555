// Transformations over whole arrays, each as a kernel and through its interface; datum shifts also beside the same way
// through GeographicLib's geocentric coordinates.

#include <GeographicLib/Geocentric.hpp>
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "projection/datum/TransformationCandidates.h"
#include "transform/AffineTransformation2D.h"
#include "spatialref/datum/DatumShift.h"

using namespace ZEPH;
using namespace ZEPH::projection;

// The seed is fixed at 1, so the benchmarks all start from the same positions and their times can
// be compared. Longitude is x, within 180 degrees either way; latitude is y and stops at 85, short
// of the poles.
static std::vector<WKSPoint> AMillionPoints() {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    std::vector<WKSPoint> positions(1'000'000);
    for (WKSPoint& position : positions) position = {180 * unit(random), 85 * unit(random)};
    return positions;
}

// Takes two arguments: range(0) is the code of the transformation, range(1) its direction, where
// anything but 0 means reverse. Finding the transformation and filling the array stay outside the
// timed loop.
static void BM_Apply(benchmark::State& state) {
    const auto t = ByCode<GeogTran>(static_cast<int>(state.range(0)));
    const Direction direction = state.range(1) ? Direction::Reverse : Direction::Forward;
    std::vector<WKSPoint> positions = AMillionPoints();
    for (auto _ : state) Apply(*t, positions, {}, direction);
    state.SetItemsProcessed(state.iterations() * positions.size());
}
// Crosses the two lists, which gives four runs: both codes, each forward and in reverse.
BENCHMARK(BM_Apply)->ArgNames({"code", "reverse"})->ArgsProduct({{1173, 1237}, {0, 1}})->Unit(benchmark::kMillisecond);

static void TimeInterface(benchmark::State& state, ITransformation& transformation) {
    std::vector<WKSPoint> positions = AMillionPoints();
    for (auto _ : state) TransformInPlace(transformation, TransformDirection::Forward, std::span(positions));
    state.SetItemsProcessed(state.iterations() * positions.size());
}

static void BM_ApplyByInterface(benchmark::State& state) {
    // The temporary object lives until the end of this whole statement, so the reference stays
    // valid through the timed loop. Code 1173 forward is also the first run of BM_Apply; the
    // difference between the two is the price of the interface.
    TimeInterface(state, *NewGeoTransformation(ByCode<GeogTran>(1173)));
}
BENCHMARK(BM_ApplyByInterface)->Unit(benchmark::kMillisecond);

static void BM_ByGeographicLib(benchmark::State& state) {
    const GeographicLib::Geocentric from(6378206.4, 1 / 294.978698213898), to(6378137, 1 / 298.257223563);
    std::vector<WKSPoint> positions = AMillionPoints();
    for (auto _ : state) {
        for (WKSPoint& p : positions) {
            double x, y, z, height;
            // GeographicLib takes latitude before longitude, hence y before x. The height going in
            // is 0.
            from.Forward(p.y, p.x, 0, x, y, z);
            // Shifts by (-8, 160, 176) metres and writes the result over p, so the next iteration
            // starts from moved positions. The height that comes out is dropped.
            to.Reverse(x - 8, y + 160, z + 176, p.y, p.x, height);
        }
    }
    state.SetItemsProcessed(state.iterations() * positions.size());
}
BENCHMARK(BM_ByGeographicLib)->Unit(benchmark::kMillisecond);

static void BM_Candidates(benchmark::State& state) {
    const auto from = ByCode<GeogCS>(4267), to = ByCode<GeogCS>(4326);
    // Without DoNotOptimize the compiler could leave out work whose result nobody reads.
    for (auto _ : state) benchmark::DoNotOptimize(Candidates(*from, *to, {{}, 10, {}}));
}
BENCHMARK(BM_Candidates)->Unit(benchmark::kMicrosecond);

static void BM_Affine(benchmark::State& state) {
    const Affine2 turn = Affine2::Rotate(0.1);
    std::vector<WKSPoint> positions = AMillionPoints();
    for (auto _ : state) {
        turn.Map(positions);
        // Makes the compiler treat memory as read here, so that the writes of one round cannot be
        // dropped as overwritten by the next.
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * positions.size());
}
BENCHMARK(BM_Affine)->Unit(benchmark::kMillisecond);

static void BM_AffineByInterface(benchmark::State& state) {
    const auto turn = Create<AffineTransformation2D>();
    // The same angle as in BM_Affine, so that the two times differ by the way of calling.
    turn->Rotate(0.1);
    TimeInterface(state, *turn);
}
BENCHMARK(BM_AffineByInterface)->Unit(benchmark::kMillisecond);
