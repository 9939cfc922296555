// Real polygons as triangles, beside the constrained triangulation of GEOS; as bodies, and as trapezoids for a screen.

#include <geos_c.h>

#include "bench/Layers.h"
#include "zeph/Automation.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/MultiPatches.h"
#include "zeph/Transformations.h"

using namespace ZEPH;

// Turns the polygons of real layers into triangles, into extruded bodies and into trapezoids in
// pixels, with GEOS beside the first of these. The argument of a benchmark picks the layer, and
// one iteration goes through all its polygons. Buffers and geometries that come out are freed
// within the loop, so their release counts on both sides. Without the data each benchmark returns
// before it touches a layer.
static void BM_Triangles(benchmark::State& state) {
    if (IsMissing(state)) return;
    for (auto _ : state) {
        for (const auto& polygon : Layer(state.range(0))) {
            int32_t count = 0;
            uint32_t size = 0;
            TriangleZ* triangles = nullptr;
            VARIANT_BOOL allocated = VARIANT_FALSE;
            Query<ITriangulatedShape>(polygon)->QueryTriangles(&count, &triangles, &size, &allocated);
            CoTaskMemFree(triangles);
        }
    }
}

static void BM_TrianglesByGeos(benchmark::State& state) {
    if (IsMissing(state)) return;
    // The functions of GEOS without a context need this first. With null for both handlers,
    // messages are dropped.
    initGEOS(nullptr, nullptr);
    std::vector<GEOSGeometry*> polygons;
    for (const auto& polygon : Layer(state.range(0))) {
        const auto wkb = Query<IWkb>(polygon);
        uint32_t size = 0;
        // The size is asked for first, as the buffer must be large enough before the polygon is
        // written.
        wkb->QueryWkbSize(&size);
        std::vector<uint8_t> bytes(size);
        wkb->WriteWkb(&size, bytes.data());
        // A polygon that GEOS cannot read gives null and is left out.
        if (GEOSGeometry* const read = GEOSGeomFromWKB_buf(bytes.data(), size)) polygons.push_back(read);
    }
    for (auto _ : state) {
        for (const GEOSGeometry* polygon : polygons) GEOSGeom_destroy(GEOSConstrainedDelaunayTriangulation(polygon));
    }
    for (GEOSGeometry* polygon : polygons) GEOSGeom_destroy(polygon);
}

static void BM_Bodies(benchmark::State& state) {
    if (IsMissing(state)) return;
    // One body serves all polygons, so its creation stays out of the time.
    const auto body = CreateObject<IConstructMultiPatch>(CLSID_MultiPatch);
    for (auto _ : state) {
        for (const auto& polygon : Layer(state.range(0))) body->ExtrudeBetweenHeights(0, 10, polygon.Get());
    }
}

// On a map whose degrees are a thousand pixels wide.
static void BM_Trapezoids(benchmark::State& state) {
    if (IsMissing(state)) return;
    const auto display = CreateObject<IAffineTransformation2D>(CLSID_AffineTransformation2D);
    // One degree becomes 1000 pixels. The minus turns y around, as rows on a screen count
    // downwards.
    display->Scale(1000, -1000);
    CreateObject<IGeometryEnvironment>(CLSID_GeometryEnvironment)->PutMaxNoDiceLimit(3);
    for (auto _ : state) {
        for (const auto& polygon : Layer(state.range(0))) {
            uint32_t size = 0;
            uint8_t* records = nullptr;
            VARIANT_BOOL dice = VARIANT_TRUE;
            Query<IWin32Shape>(polygon)->QueryWin32Shape(display.Get(), nullptr, &size, &records, VARIANT_FALSE, &dice);
            // The records are the caller's to free, once for each polygon; null would be ignored.
            CoTaskMemFree(records);
        }
    }
}

BENCHMARK(BM_Triangles)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_TrianglesByGeos)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Bodies)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Trapezoids)->DenseRange(0, 1)->Unit(benchmark::kMillisecond);
