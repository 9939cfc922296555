// Offsets of real outlines, as polygons and as lines, beside the buffer of the same polygon and beside GEOS.

#include <geos_c.h>

#include "bench/Layers.h"
#include "zeph/Automation.h"
#include "zeph/Operators.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

// Times moving the outlines of whole layers by a small distance: as offset curves of three kinds,
// as buffers, and as offset curves in GEOS. The layer's number picks both the shapes and the
// distance here, so the two must stay in step. Benchmarks return at once if their layer is
// missing.
static constexpr double kDistances[] = {0.01, 0.01, 1, 0.01};  // for each layer, in its own units

// Every corner is rounded, as a buffer does it.
static void Offset(benchmark::State& state, const GUID& resultClass, int32_t how) {
    if (IsMissing(state)) return;
    VARIANT offsetHow{}, ratio{};
    // The type tag says which member of the variant is filled, so each pair of lines must agree:
    // VT_I4 with lVal, VT_R8 with dblVal.
    offsetHow.vt = VT_I4;
    offsetHow.lVal = how;
    ratio.vt = VT_R8;
    ratio.dblVal = 1;
    // One object receives every result in turn; its class decides whether polygons or lines are
    // built.
    const auto offset = CreateObject<IConstructCurve>(resultClass);
    for (auto _ : state) {
        for (const auto& polygon : Layer(state.range(0))) {
            offset->ConstructOffset(Query<IPolycurve>(polygon).Get(), -kDistances[state.range(0)], &offsetHow, &ratio);
        }
    }
}
static void BM_Offset(benchmark::State& state) { Offset(state, CLSID_Polygon, OffsetRounded); }
static void BM_OffsetWithoutLoops(benchmark::State& state) {
    Offset(state, CLSID_Polygon, OffsetRounded | OffsetWithoutLoops);
}
static void BM_OffsetLinesWithoutLoops(benchmark::State& state) {
    Offset(state, CLSID_Polyline, OffsetRounded | OffsetWithoutLoops);
}

static void BM_Buffer(benchmark::State& state) {
    if (IsMissing(state)) return;
    for (auto _ : state) {
        for (const auto& polygon : Layer(state.range(0))) {
            ComPtr<IGeometry> buffer;
            Query<ITopologicalOperator>(polygon)->Buffer(kDistances[state.range(0)], buffer.Receive());
        }
    }
}

static void BM_OffsetGeos(benchmark::State& state) {
    if (IsMissing(state)) return;
    const GEOSContextHandle_t geos = GEOS_init_r();
    GEOSWKBReader* const reader = GEOSWKBReader_create_r(geos);
    std::vector<GEOSGeometry*> outlines;
    for (const auto& polygon : Layer(state.range(0))) {
        const auto wkb = Query<IWkb>(polygon);
        uint32_t size = 0;
        wkb->QueryWkbSize(&size);
        std::vector<uint8_t> bytes(size);
        wkb->WriteWkb(&size, bytes.data());
        GEOSGeometry* const read = GEOSWKBReader_read_r(geos, reader, bytes.data(), bytes.size());
        // Offset curves in GEOS are made from lines, so the polygon is replaced by its boundary.
        // That is a geometry of its own, and the polygon can be freed straight away.
        outlines.push_back(GEOSBoundary_r(geos, read));
        GEOSGeom_destroy_r(geos, read);
    }
    for (auto _ : state) {
        for (const GEOSGeometry* outline : outlines) {
            // Eight lines make up a quarter circle at a corner; the mitre limit of 5 has no effect
            // on round joins. Each result is freed at once, within the time.
            GEOSGeom_destroy_r(geos,
                               GEOSOffsetCurve_r(geos, outline, kDistances[state.range(0)], 8, GEOSBUF_JOIN_ROUND, 5));
        }
    }
    for (GEOSGeometry* outline : outlines) GEOSGeom_destroy_r(geos, outline);
    GEOSWKBReader_destroy_r(geos, reader);
    GEOS_finish_r(geos);
}

// DenseRange includes both ends, so layers 0 to 3 use all four distances; a fifth layer would need
// its own.
#define ZEPH_ON_ALL_LAYERS(name) BENCHMARK(name)->DenseRange(0, 3)->Unit(benchmark::kMillisecond)
ZEPH_ON_ALL_LAYERS(BM_Offset);
ZEPH_ON_ALL_LAYERS(BM_OffsetWithoutLoops);
ZEPH_ON_ALL_LAYERS(BM_OffsetLinesWithoutLoops);
ZEPH_ON_ALL_LAYERS(BM_Buffer);
ZEPH_ON_ALL_LAYERS(BM_OffsetGeos);

}  // namespace ZEPH
