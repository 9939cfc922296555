// A route of many vertices, asked by its measures (Ms) with and without an index, and measured anew.

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "zeph/ClassIds.h"
#include "zeph/Collections.h"
#include "zeph/Library.h"
#include "zeph/Polycurves.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

// Times finding places on a long route by measure, with indexing allowed or not, and setting its
// measures anew. Route lays vertices one apart in x along a gentle sine wave and turns on M
// awareness before it sets the measures, which then grow with distance to a little over the number
// of vertices less one.
static ComPtr<IMSegmentation> Route(int64_t vertices) {
    std::vector<WKSPoint> points;
    for (int64_t i = 0; i < vertices; ++i) points.push_back({static_cast<double>(i), std::sin(0.01 * i)});
    const auto route = CreateObject<IPointCollection>(CLSID_Polyline);
    route->SetWKSPoints(static_cast<int32_t>(vertices), points.data());
    Query<IMAware>(route)->PutMAware(VARIANT_TRUE);
    const auto measures = Query<IMSegmentation>(route);
    measures->SetMsAsDistance(VARIANT_FALSE);
    return measures;
}

static void Find(benchmark::State& state, VARIANT_BOOL isIndexed) {
    const auto route = Route(state.range(0));
    Query<ISpatialIndex>(route)->PutAllowIndexing(isIndexed);
    double m = 0;
    for (auto _ : state) {
        // Jumps about the route rather than along it: with 1000 vertices m goes 618, 256, 874. The
        // remainder stays below the count less 20, so the stretch up to m + 10 still ends on the
        // route.
        m = std::fmod(m + 0.618 * static_cast<double>(state.range(0)), static_cast<double>(state.range(0) - 20));
        ComPtr<IMultipoint> points;
        ComPtr<IPolyline> stretch;
        route->GetPointsAtM(m, 0, points.Receive());
        route->GetSubcurveBetweenMs(m, m + 10, stretch.Receive());
    }
}
static void BM_FindByMeasure(benchmark::State& state) { Find(state, VARIANT_FALSE); }
static void BM_FindByMeasureIndexed(benchmark::State& state) { Find(state, VARIANT_TRUE); }

static void BM_SetMsAsDistance(benchmark::State& state) {
    const auto route = Route(state.range(0));
    for (auto _ : state) route->SetMsAsDistance(VARIANT_FALSE);
}

#define ZEPH_ON_ROUTES(name) BENCHMARK(name)->Arg(1000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond)
ZEPH_ON_ROUTES(BM_FindByMeasure);
ZEPH_ON_ROUTES(BM_FindByMeasureIndexed);
ZEPH_ON_ROUTES(BM_SetMsAsDistance);

}  // namespace ZEPH
