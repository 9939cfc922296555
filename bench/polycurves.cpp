// Real layers of polygons, through the interfaces and beside GEOS: out of bytes and into them, measured, generalized, and
// asked for the position nearest to a point.

#include <geos_c.h>

#include "bench/Layers.h"
#include "zeph/Areas.h"
#include "zeph/Operators.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

using Bytes = std::vector<uint8_t>;

static std::vector<Bytes> WkbOf(const Geometries& layer) {
    std::vector<Bytes> all;
    for (const auto& geometry : layer) {
        const auto wkb = Query<IWkb>(geometry);
        uint32_t size = 0;
        // The size is asked for first, so that the buffer fits exactly; it then goes in again with
        // the call that writes.
        wkb->QueryWkbSize(&size);
        all.emplace_back(size);
        wkb->WriteWkb(&size, all.back().data());
    }
    return all;
}

// Times work(object) for every polygon of the layer.
template <class I, class Work>
static void Run(benchmark::State& state, Work&& work) {
    if (IsMissing(state)) return;
    std::vector<ComPtr<I>> objects;
    // The interface is asked for once for each object, ahead of the loop, so that the lookup does
    // not count.
    for (const auto& geometry : Layer(state.range(0))) objects.push_back(Query<I>(geometry));
    for (auto _ : state) {
        for (const auto& object : objects) work(*object);
    }
}

template <class Work>
static void RunGeos(benchmark::State& state, Work&& work) {
    if (IsMissing(state)) return;
    // A context of its own, which each GEOS call here has to be given.
    const GEOSContextHandle_t geos = GEOS_init_r();
    GEOSWKBReader* const reader = GEOSWKBReader_create_r(geos);
    std::vector<GEOSGeometry*> objects;
    // The objects are read from the bytes that our own polygons write, so both sides work on the
    // same shapes.
    for (const Bytes& bytes : WkbOf(Layer(state.range(0)))) {
        objects.push_back(GEOSWKBReader_read_r(geos, reader, bytes.data(), bytes.size()));
    }
    for (auto _ : state) {
        for (const GEOSGeometry* object : objects) work(geos, object);
    }
    // Geometries and reader belong to the context, so they go first and the context last.
    for (GEOSGeometry* object : objects) GEOSGeom_destroy_r(geos, object);
    GEOSWKBReader_destroy_r(geos, reader);
    GEOS_finish_r(geos);
}

static void BM_ReadWkb(benchmark::State& state) {
    if (IsMissing(state)) return;
    const std::vector<Bytes> all = WkbOf(Layer(state.range(0)));
    for (auto _ : state) {
        // Declared inside the loop, so that the objects of a round are released within it. Reading
        // is thus timed together with freeing, as in the GEOS version.
        std::vector<ComPtr<IWkb>> objects;
        for (const Bytes& bytes : all) {
            uint32_t size = 0;
            objects.push_back(CreateObject<IWkb>(CLSID_Polygon));
            objects.back()->ReadWkb(&size, bytes.data());
        }
    }
}
static void BM_ReadWkbGeos(benchmark::State& state) {
    if (IsMissing(state)) return;
    const std::vector<Bytes> all = WkbOf(Layer(state.range(0)));
    const GEOSContextHandle_t geos = GEOS_init_r();
    GEOSWKBReader* const reader = GEOSWKBReader_create_r(geos);
    for (auto _ : state) {
        std::vector<GEOSGeometry*> objects;
        for (const Bytes& bytes : all) {
            objects.push_back(GEOSWKBReader_read_r(geos, reader, bytes.data(), bytes.size()));
        }
        // Freed within the round, to match the objects that the other version releases and to keep
        // memory from growing with the rounds.
        for (GEOSGeometry* object : objects) GEOSGeom_destroy_r(geos, object);
    }
    GEOSWKBReader_destroy_r(geos, reader);
    GEOS_finish_r(geos);
}

static void BM_WriteWkb(benchmark::State& state) {
    Bytes bytes;
    Run<IWkb>(state, [&](IWkb& object) {
        uint32_t size = 0;
        object.QueryWkbSize(&size);
        // The buffer only grows, up to the largest polygon of the layer. After the first round
        // nothing is allocated any more, and what remains is the writing itself.
        bytes.resize(std::max<size_t>(bytes.size(), size));
        object.WriteWkb(&size, bytes.data());
    });
}
static void BM_WriteWkbGeos(benchmark::State& state) {
    RunGeos(state, [](GEOSContextHandle_t geos, const GEOSGeometry* object) {
        size_t size = 0;
        // GEOS allocates the bytes itself and hands them over, so they have to go back through
        // GEOSFree_r. Its time includes an allocation for each polygon.
        GEOSFree_r(geos, GEOSGeomToWKB_buf_r(geos, object, &size));
    });
}

// What is known of a polygon stays known, so that each gets a small push first.
static void BM_AreaAndCentroid(benchmark::State& state) {
    // One point takes all centroids in turn, so none has to be created within the time.
    const auto centroid = CreateObject<IPoint>(CLSID_Point);
    Run<IArea>(state, [&](IArea& object) {
        double area = 0;
        // The pushes add up over the rounds, but a thousand of them come to only a millionth of a
        // unit. The time of the move is included.
        Query<ITransform2D>(&object)->Move(1e-9, 0);
        object.GetArea(&area);
        object.QueryCentroid(centroid.Get());
        benchmark::DoNotOptimize(area);
    });
}
static void BM_AreaAndCentroidGeos(benchmark::State& state) {
    RunGeos(state, [](GEOSContextHandle_t geos, const GEOSGeometry* object) {
        double area = 0;
        GEOSArea_r(geos, object, &area);
        // The centroid comes back as a new geometry that the caller has to destroy.
        GEOSGeom_destroy_r(geos, GEOSGetCentroid_r(geos, object));
        benchmark::DoNotOptimize(area);
    });
}

// Indexed by the argument of the benchmark, so there has to be an entry for each layer from 0 to
// 3.
static constexpr double kOffsets[] = {0.01, 0.01, 1, 0.001};  // for each layer, in its own units

static void BM_Generalize(benchmark::State& state) {
    Run<IClone>(state, [&](IClone& object) {
        ComPtr<IClone> copy;
        // Generalize changes the object itself. Without a copy the second round would get lines
        // already thinned out, with less left to do. The copying is part of the time.
        object.Clone(copy.Receive());
        Query<IPolycurve>(copy)->Generalize(kOffsets[state.range(0)]);
    });
}
static void BM_GeneralizeGeos(benchmark::State& state) {
    RunGeos(state, [&](GEOSContextHandle_t geos, const GEOSGeometry* object) {
        // GEOSSimplify leaves its input alone and returns a new geometry, so no copy is needed
        // here, only the freeing.
        GEOSGeom_destroy_r(geos, GEOSSimplify_r(geos, object, kOffsets[state.range(0)]));
    });
}

static void BM_Nearest(benchmark::State& state) {
    const auto query = CreateObject<IPoint>(CLSID_Point), nearest = CreateObject<IPoint>(CLSID_Point);
    // The same position for all layers, set once; the answers all go into the one point `nearest`.
    query->PutCoords(10, 50);
    Run<IProximityOperator>(
        state, [&](IProximityOperator& object) { object.QueryNearestPoint(query.Get(), 0, nearest.Get()); });
}

// Both ends of DenseRange count, so each benchmark runs four times, for layers 0, 1, 2 and 3.
#define ZEPH_ON_ALL_LAYERS(name) BENCHMARK(name)->DenseRange(0, 3)->Unit(benchmark::kMillisecond)
ZEPH_ON_ALL_LAYERS(BM_ReadWkb);
ZEPH_ON_ALL_LAYERS(BM_ReadWkbGeos);
ZEPH_ON_ALL_LAYERS(BM_WriteWkb);
ZEPH_ON_ALL_LAYERS(BM_WriteWkbGeos);
ZEPH_ON_ALL_LAYERS(BM_AreaAndCentroid);
ZEPH_ON_ALL_LAYERS(BM_AreaAndCentroidGeos);
ZEPH_ON_ALL_LAYERS(BM_Generalize);
ZEPH_ON_ALL_LAYERS(BM_GeneralizeGeos);
ZEPH_ON_ALL_LAYERS(BM_Nearest);

}  // namespace ZEPH
