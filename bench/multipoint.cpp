// A million points: in from bytes, their extent, and out again, beside a plain copy of the same bytes. `memory` is the
// most that a step needs, in sizes of the coordinates.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <fstream>
#include <random>
#include <string>

#include "geometry/Multipoint.h"
#include "geometry/Point.h"
#include "zeph/Streams.h"

using namespace ZEPH;

static constexpr int32_t kPoints = 1'000'000;

static ComPtr<Multipoint> Cloud() {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> somewhere(4e6, 5e6);
    std::vector<WKSPoint> places(kPoints);
    for (WKSPoint& p : places) p = {somewhere(random), somewhere(random)};
    auto cloud = Create<Multipoint>();
    cloud->SetWKSPoints(kPoints, places.data());
    return cloud;
}

static const std::vector<uint8_t>& CloudBytes() {
    static const std::vector<uint8_t> bytes = [] {
        std::vector<uint8_t> shape(40 + 16 * size_t{kPoints});
        Cloud()->WriteShapeEx(0, static_cast<int64_t>(shape.size()), shape.data(), nullptr);
        return shape;
    }();
    return bytes;
}

// The growth of the process from its present size to its peak.
template <class Work>
static double Memory(Work&& work) {
    const auto read = [](const std::string& field) {
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word;) {
            if (double kilobytes; word == field && status >> kilobytes) return kilobytes * 1024;
        }
        return 0.0;
    };
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;
    const double before = read("VmRSS:");
    work();
    return (read("VmHWM:") - before) / (16.0 * kPoints);
}

template <class Work>
static void Run(benchmark::State& state, Work&& work) {
    CloudBytes();
    state.counters["memory"] = Memory(work);
    for (auto _ : state) work();
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(CloudBytes().size()));
}

static void BM_CopyBytes(benchmark::State& state) {
    Run(state, [] {
        std::vector<uint8_t> copy(CloudBytes());
        benchmark::DoNotOptimize(copy.data());
    });
}

static void BM_ReadExtentWrite(benchmark::State& state) {
    std::vector<uint8_t> out(CloudBytes().size());
    Run(state, [&] {
        const auto size = static_cast<int64_t>(out.size());
        const auto cloud = Create<Multipoint>();
        cloud->ReadShapeEx(0, size, CloudBytes().data(), nullptr);
        cloud->GeometriesChanged();                    // the extent that came with the bytes would cost nothing
        WKSEnvelope extent;
        cloud->QueryWKSEnvelope(&extent);
        cloud->WriteShapeEx(0, size, out.data(), nullptr);
    });
}

static void BM_WellKnownBinary(benchmark::State& state) {
    std::vector<uint8_t> bytes(9 + 21 * size_t{kPoints});
    uint32_t size;
    Cloud()->WriteWkb(&size, bytes.data());
    Run(state, [&] {
        const auto cloud = Create<Multipoint>();
        cloud->ReadWkb(&size, bytes.data());
        cloud->WriteWkb(&size, bytes.data());
    });
}

static void BM_SaveAndLoad(benchmark::State& state) {
    const auto cloud = Cloud(), back = Create<Multipoint>();
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    cloud->Save(stream.Get(), false);
    Run(state, [&] {
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        cloud->Save(stream.Get(), false);
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        back->Load(stream.Get());
        back->SetEmpty();
    });
}

static void BM_Simplify(benchmark::State& state) {
    const auto cloud = Cloud();
    Run(state, [&] {
        cloud->PutIsKnownSimple(VARIANT_FALSE);
        cloud->Simplify();
    });
}

static void BM_HitTest(benchmark::State& state) {
    const auto cloud = Cloud();
    const auto query = Create<Point>(WKSPoint{4.5e6, 4.5e6});
    Run(state, [&] { cloud->HitTest(query.Get(), -1, HitVertex, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr); });
}

// What it costs when a program wants each point as an object.
static void BM_GetPoints(benchmark::State& state) {
    const auto cloud = Cloud();
    Run(state, [&] {
        for (int32_t i = 0; i < kPoints; ++i) {
            ComPtr<IPoint> point;
            cloud->GetPoint(i, point.Receive());
        }
        cloud->Move(0, 0);
    });
}

BENCHMARK(BM_CopyBytes)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_ReadExtentWrite)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_WellKnownBinary)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_SaveAndLoad)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Simplify)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_HitTest)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_GetPoints)->Unit(benchmark::kMillisecond);
