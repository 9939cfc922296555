// Projections of a million points a call, each beside the same work by a peer.

#include <benchmark/benchmark.h>

#include <GeographicLib/AlbersEqualArea.hpp>
#include <GeographicLib/LambertConformalConic.hpp>
#include <GeographicLib/TransverseMercator.hpp>
#include <cmath>
#include <numbers>
#include <vector>

#include "projection/maps/Methods.h"

using namespace ZEPH;
using namespace ZEPH::projection;
using namespace ZEPH::projection::methods;

namespace {

constexpr double kDegree = std::numbers::pi / 180, kAxis = 6378137, kFlattening = 1 / 298.257223563;
constexpr size_t kPoints = 1'000'000;

// Six degrees of longitude about the central meridian, the latitudes of Europe.
std::vector<WKSPoint> Degrees() {
    // A grid of 1000 by 1000: longitudes from 6 to 11.994 and latitudes from 35 to 69.965. For
    // example, i = 2500 gives column 500 and row 2, so longitude 9 and latitude 35.07.
    std::vector<WKSPoint> points(kPoints);
    for (size_t i = 0; i < kPoints; ++i) points[i] = {6 + double(i % 1000) * 6e-3, 35 + double(i / 1000) * 35e-3};
    return points;
}

std::shared_ptr<const Projector> Ours(int method) {
    // Starts from the defaults of the method, so that only the values which the peers are given
    // too have to be set. Angles are in radians here.
    ParameterValues parameters = DefaultsOf(method);
    parameters[kCentralMeridian] = 9 * kDegree;
    parameters[kStandardParallel1] = 40 * kDegree;
    parameters[kStandardParallel2] = 60 * kDegree;
    // Has to come after the general setting above. The plain formulas that this method is compared
    // with measure longitude from zero and know no central meridian.
    if (method == kPseudoMercator) parameters[kCentralMeridian] = 0;
    return MakeProjector(method, {kAxis, kFlattening}, parameters);
}

// `convert` changes all points in place; they are the same ones in each round.
template <class Convert>
void Time(benchmark::State& state, const std::vector<WKSPoint>& points, const Convert& convert) {
    // Has its full size before the loop, so copying the points into it in each round needs no new
    // memory.
    std::vector<WKSPoint> work = points;
    for (auto _ : state) {
        state.PauseTiming();
        // The last round left converted points behind; converting those again would feed the
        // projection values outside its range.
        work = points;
        state.ResumeTiming();
        convert(work);
        // Makes the compiler assume that the results are read, so that it cannot drop the writes
        // to memory.
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * kPoints);
}

// The same places as Degrees(), for the projectors and plain formulas that take radians, while
// GeographicLib takes degrees.
std::vector<WKSPoint> Radians() {
    std::vector<WKSPoint> points = Degrees();
    for (WKSPoint& point : points) point = {point.x * kDegree, point.y * kDegree};
    return points;
}

void Forward(benchmark::State& state, int method) {
    const auto projector = Ours(method);
    Time(state, Radians(), [&](std::vector<WKSPoint>& points) { projector->Forward(points); });
}

void Inverse(benchmark::State& state, int method) {
    const auto projector = Ours(method);
    std::vector<WKSPoint> mapped = Radians();
    // The input for the way back is made by the same projector, before the timing, so that it
    // consists of positions which the projection really yields.
    projector->Forward(mapped);
    Time(state, mapped, [&](std::vector<WKSPoint>& points) { projector->Inverse(points, 9 * kDegree); });
}

template <class Peer>
void PeerForward(benchmark::State& state, const Peer& peer) {
    Time(state, Degrees(), [&](std::vector<WKSPoint>& points) {
        // GeographicLib takes latitude before longitude, hence y before x, and then gives x before
        // y. The angles go in by value, so the results may overwrite the point they came from.
        for (WKSPoint& point : points) peer.Forward(9, point.y, point.x, point.x, point.y);
    });
}

template <class Peer>
void PeerInverse(benchmark::State& state, const Peer& peer) {
    std::vector<WKSPoint> mapped = Degrees();
    for (WKSPoint& point : mapped) peer.Forward(9, point.y, point.x, point.x, point.y);
    Time(state, mapped, [&](std::vector<WKSPoint>& points) {
        // The way back is the mirror image: x and y go in, and latitude comes out first, so it is
        // received in y and longitude in x.
        for (WKSPoint& point : points) peer.Reverse(9, point.x, point.y, point.y, point.x);
    });
}

// Built once at start, so their setup is not timed. The parallels of 40 and 60 degrees are those
// that Ours sets in radians, and the scale is 1.
const GeographicLib::TransverseMercator kPeerTransverse(kAxis, kFlattening, 1);
const GeographicLib::LambertConformalConic kPeerLambert(kAxis, kFlattening, 40, 60, 1);
const GeographicLib::AlbersEqualArea kPeerAlbers(kAxis, kFlattening, 40, 60, 1);

void PlainMercatorForward(benchmark::State& state) {
    Time(state, Radians(), [](std::vector<WKSPoint>& points) {
        for (WKSPoint& point : points) {
            // The Mercator formula for a sphere. At the equator the tangent is 1 and its logarithm
            // 0, so y is 0. It grows without bound towards the pole, but the data ends below 70
            // degrees.
            point = {kAxis * point.x, kAxis * std::log(std::tan(std::numbers::pi / 4 + point.y / 2))};
        }
    });
}

void PlainMercatorInverse(benchmark::State& state) {
    std::vector<WKSPoint> mapped = Radians();
    Ours(kPseudoMercator)->Forward(mapped);
    Time(state, mapped, [](std::vector<WKSPoint>& points) {
        for (WKSPoint& point : points) {
            // Undoes the formula above: y = 0 gives exp(0) = 1, whose arctangent is a quarter of
            // pi, and so latitude 0.
            point = {point.x / kAxis, std::numbers::pi / 2 - 2 * std::atan(std::exp(point.y / -kAxis))};
        }
    });
}

}  // namespace

// Each capture of ours is followed by its peer in the same direction, so that the two times stand
// next to each other in the output.
BENCHMARK_CAPTURE(Forward, TransverseMercator, kTransverseMercator)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerForward, TransverseMercator, kPeerTransverse)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Inverse, TransverseMercator, kTransverseMercator)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerInverse, TransverseMercator, kPeerTransverse)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Forward, LambertConformalConic, kLambertTwoParallels)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerForward, LambertConformalConic, kPeerLambert)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Inverse, LambertConformalConic, kLambertTwoParallels)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerInverse, LambertConformalConic, kPeerLambert)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Forward, Albers, kAlbers)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerForward, Albers, kPeerAlbers)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Inverse, Albers, kAlbers)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PeerInverse, Albers, kPeerAlbers)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Forward, SphericalMercator, kPseudoMercator)->Unit(benchmark::kMillisecond);
BENCHMARK(PlainMercatorForward)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Inverse, SphericalMercator, kPseudoMercator)->Unit(benchmark::kMillisecond);
BENCHMARK(PlainMercatorInverse)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Forward, Cassini, kCassini)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Inverse, Cassini, kCassini)->Unit(benchmark::kMillisecond);  // the way back is searched for
