// A million points: in from bytes, their extent, and out again. `copies` is the time of a step in plain copies of the
// same bytes, which are timed in turn with it; `memory` is the most that it needs, in sizes of the coordinates.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <random>
#include <string>

#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "zeph/Streams.h"

using namespace ZEPH;

static constexpr int32_t kPoints = 1'000'000;

static ComPtr<Multipoint> Cloud(uint32_t awareness = 0) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> somewhere(4e6, 5e6);
    std::vector<VertexRecord> vertices(kPoints);
    for (VertexRecord& vertex : vertices) {
        vertex = {somewhere(random), somewhere(random), kNoValue, kNoValue, 0};
        if (awareness & kVertexZ) vertex.z = somewhere(random);
    }
    auto cloud = Create<Multipoint>();
    Check(cloud->PutAttributeAwareness(awareness));
    Check(cloud->SetVertexRecords(kPoints, vertices.data()));
    return cloud;
}

// The growth of the process from its present size to its peak, in bytes.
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
    return read("VmHWM:") - before;
}

template <class Work>
static double CpuSeconds(Work&& work) {
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// The fastest turns are compared: the others were disturbed.
template <class Work>
static void RunBesideCopy(benchmark::State& state, const std::vector<uint8_t>& bytes, int ordinates, Work&& work) {
    state.counters["memory"] = Memory(work) / (ordinates * sizeof(double) * kPoints);
    double fastestCopy = 1e9, fastest = 1e9;
    for (auto _ : state) {
        state.PauseTiming();
        fastestCopy = std::min(fastestCopy, CpuSeconds([&] {
                                   std::vector<uint8_t> copy(bytes);
                                   benchmark::DoNotOptimize(copy.data());
                               }));
        state.ResumeTiming();
        fastest = std::min(fastest, CpuSeconds(work));
    }
    state.counters["copies"] = fastest / fastestCopy;
}

// The extent that came with the bytes would cost nothing.
static void FindExtent(Multipoint& cloud) {
    WKSEnvelope extent;
    Check(cloud.GeometriesChanged());
    Check(cloud.QueryWKSEnvelope(&extent));
}

static std::vector<uint8_t> ShapeOf(Multipoint& cloud) {
    uint32_t size = 0;
    Check(cloud.QueryShapeSize(&size));
    std::vector<uint8_t> shape(size);
    Check(cloud.WriteShape(&size, shape.data()));
    return shape;
}

static void BM_ShapeBuffer(benchmark::State& state, uint32_t awareness) {
    const std::vector<uint8_t> bytes = ShapeOf(*Cloud(awareness));
    std::vector<uint8_t> out(bytes.size());
    RunBesideCopy(state, bytes, awareness ? 3 : 2, [&] {
        const auto cloud = Create<Multipoint>();
        Check(cloud->ReadShapeEx(0, std::ssize(bytes), bytes.data(), nullptr));
        FindExtent(*cloud);
        Check(cloud->WriteShapeEx(0, std::ssize(out), out.data(), nullptr));
    });
}

static void BM_WellKnownBinary(benchmark::State& state) {
    std::vector<uint8_t> bytes(9 + 21 * size_t{kPoints}), out(bytes.size());
    uint32_t size;
    Check(Cloud()->WriteWkb(&size, bytes.data()));
    RunBesideCopy(state, bytes, 2, [&] {
        const auto cloud = Create<Multipoint>();
        Check(cloud->ReadWkb(&size, bytes.data()));
        FindExtent(*cloud);
        Check(cloud->WriteWkb(&size, out.data()));
    });
}

// Two of the copies are the stream's own.
static void BM_Stream(benchmark::State& state) {
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    Check(Cloud()->Save(stream.Get(), false));
    RunBesideCopy(state, ShapeOf(*Cloud()), 2, [&] {
        const auto cloud = Create<Multipoint>();
        Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
        Check(cloud->Load(stream.Get()));
        FindExtent(*cloud);
        Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
        Check(cloud->Save(stream.Get(), false));
    });
}

// Each turn begins with the points in no order.
static void BM_Simplify(benchmark::State& state) {
    const auto cloud = Cloud(), copy = Create<Multipoint>();
    for (auto _ : state) {
        Check(copy->Assign(cloud.Get()));
        Check(copy->Simplify());
    }
}

static void BM_HitTest(benchmark::State& state) {
    const auto cloud = Cloud();
    const auto query = Create<Point>(WKSPoint{4.5e6, 4.5e6});
    for (auto _ : state) {
        Check(cloud->HitTest(query.Get(), -1, HitVertex, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr));
    }
}

// A program may look at each point through one object of its own, or ask for each as an object.
static void BM_QueryEachPoint(benchmark::State& state) {
    const auto cloud = Cloud();
    const auto point = Create<Point>();
    for (auto _ : state) {
        for (int32_t i = 0; i < kPoints; ++i) Check(cloud->QueryPointAt(i, point.Get()));
    }
}

static void BM_GetEachPoint(benchmark::State& state) {
    const auto cloud = Cloud(), copy = Create<Multipoint>();
    ComPtr<IPoint> point;
    for (auto _ : state) {
        Check(copy->Assign(cloud.Get()));
        for (int32_t i = 0; i < kPoints; ++i) Check(copy->GetPoint(i, point.Receive()));
    }
}

BENCHMARK_CAPTURE(BM_ShapeBuffer, plain, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_ShapeBuffer, with_heights, kVertexZ)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_WellKnownBinary)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Stream)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Simplify)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_HitTest)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_QueryEachPoint)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_GetEachPoint)->Unit(benchmark::kMillisecond);
