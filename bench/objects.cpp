// What an object costs: creating one, asking it for an interface, and a small call through one.

#include <benchmark/benchmark.h>

#include "zeph/ClassIds.h"
#include "zeph/Geometry.h"
#include "zeph/Library.h"
#include "zeph/Vectors.h"

using namespace ZEPH;

static void BM_CreateAndRelease(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(CreateObject<IVector3D>(CLSID_Vector3D).Get());
}
BENCHMARK(BM_CreateAndRelease)->Threads(1)->Threads(4);  // threads must not wait for each other

static void BM_QueryInterface(benchmark::State& state) {
    const auto vector = CreateObject<IVector3D>(CLSID_Vector3D);
    for (auto _ : state) {
        void* clone;  // all references are given back when the clock has stopped
        vector->QueryInterface(IClone::Id, &clone);
        benchmark::DoNotOptimize(clone);
    }
    while (vector->Release() > 1) {}
}
BENCHMARK(BM_QueryInterface);

static void BM_SmallCall(benchmark::State& state) {
    const auto vector = CreateObject<IVector3D>(CLSID_Vector3D);
    double x = 0;
    for (auto _ : state) {
        vector->GetX(&x);
        benchmark::DoNotOptimize(x);
    }
}
BENCHMARK(BM_SmallCall);
