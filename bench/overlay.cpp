// The planar core beside GEOS and the polyclipping library, on one thread and on the same data.

#include <benchmark/benchmark.h>
#include <polyclipping/clipper.hpp>

#include "platform/topology/Oracle.h"
#include "platform/topology/Relate.h"

namespace ZEPH::topology {
namespace {

using samples::Polygon;

size_t PointsOf(const std::vector<Polygon>& polygons) {
    size_t points = 0;
    for (const Polygon& polygon : polygons) {
        for (const auto& ring : polygon) points += ring.size();
    }
    return points;
}

std::vector<oracle::Geometry> ToOracle(const std::vector<Polygon>& polygons) {
    oracle::Start();
    std::vector<oracle::Geometry> geometries;
    for (const Polygon& polygon : polygons) geometries.push_back(oracle::Polygon(polygon));
    return geometries;
}

std::vector<ClipperLib::Paths> ToClipper(const std::vector<Polygon>& polygons) {
    std::vector<ClipperLib::Paths> all;
    for (const Polygon& polygon : polygons) {
        all.emplace_back();
        for (const auto& ring : polygon) {
            ClipperLib::Path path;
            for (size_t i = 0; i + 1 < ring.size(); ++i) path.push_back({std::llround((ring[i].x - 4.5e5) * 1e4), std::llround((ring[i].y - 5.4e6) * 1e4)});
            all.back().push_back(path);
        }
    }
    return all;
}

// ---- Union

const std::vector<Polygon>& UnionData(int64_t kind) {
    static const std::vector<Polygon> data[] = {samples::Parcels(100, 6), samples::Blobs(20'000, 64, 80)};
    return data[kind];
}
constexpr int64_t kParcels = 0, kBlobs = 1;

void Union_Core(benchmark::State& state) {
    const samples::Features features(UnionData(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(Unite(samples::kFrame, features.all));
    state.SetItemsProcessed(state.iterations() * PointsOf(UnionData(state.range(0))));
}

void Union_Geos(benchmark::State& state) {
    const oracle::Geometry all = oracle::Collect(GEOS_MULTIPOLYGON, ToOracle(UnionData(state.range(0))));
    for (auto _ : state) oracle::Checked(GEOSUnaryUnion(all.get()));
    state.SetItemsProcessed(state.iterations() * PointsOf(UnionData(state.range(0))));
}

void Union_Polyclipping(benchmark::State& state) {
    const std::vector<ClipperLib::Paths> all = ToClipper(UnionData(state.range(0)));
    for (auto _ : state) {
        ClipperLib::Clipper clipper;
        ClipperLib::Paths result;
        for (const auto& paths : all) clipper.AddPaths(paths, ClipperLib::ptSubject, true);
        clipper.Execute(ClipperLib::ctUnion, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    }
    state.SetItemsProcessed(state.iterations() * PointsOf(UnionData(state.range(0))));
}

BENCHMARK(Union_Core)->Arg(kParcels)->Arg(kBlobs)->Unit(benchmark::kMillisecond);
BENCHMARK(Union_Geos)->Arg(kParcels)->Arg(kBlobs)->Unit(benchmark::kMillisecond);
BENCHMARK(Union_Polyclipping)->Arg(kParcels)->Unit(benchmark::kMillisecond);     // 20 seconds for the blobs

// ---- Two layers, one shifted against the other

struct Layers {
    std::vector<Polygon> first = samples::Parcels(60, 5), second = samples::Parcels(60, 5, 23, 2);
    std::vector<std::pair<uint32_t, uint32_t>> pairs;       // whose envelopes meet

    Layers() {
        auto extent = [](const Polygon& polygon) {
            WKSEnvelope e{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
            for (const WKSPoint& p : polygon[0]) e = {std::min(e.xMin, p.x), std::min(e.yMin, p.y), std::max(e.xMax, p.x), std::max(e.yMax, p.y)};
            return e;
        };
        std::vector<WKSEnvelope> extents;
        for (const Polygon& polygon : second) extents.push_back(extent(polygon));
        for (uint32_t a = 0; a < first.size(); ++a) {
            const WKSEnvelope e = extent(first[a]);
            for (uint32_t b = 0; b < second.size(); ++b) {
                const WKSEnvelope& f = extents[b];
                if (e.xMin <= f.xMax && f.xMin <= e.xMax && e.yMin <= f.yMax && f.yMin <= e.yMax) pairs.push_back({a, b});
            }
        }
    }
};

const Layers& TwoLayers() {
    static const Layers layers;
    return layers;
}

void Intersections_Core(benchmark::State& state) {
    const samples::Features first(TwoLayers().first), second(TwoLayers().second);
    Overlayer overlay;
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) {
            benchmark::DoNotOptimize(overlay(samples::kFrame, Operation::Intersection, {&first.all[a], 1}, {&second.all[b], 1}, Kind::Area));
        }
    }
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

void Intersections_Geos(benchmark::State& state) {
    const auto first = ToOracle(TwoLayers().first), second = ToOracle(TwoLayers().second);
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) oracle::Checked(GEOSIntersection(first[a].get(), second[b].get()));
    }
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

void Intersections_Polyclipping(benchmark::State& state) {
    const auto first = ToClipper(TwoLayers().first), second = ToClipper(TwoLayers().second);
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) {
            ClipperLib::Clipper clipper;
            ClipperLib::Paths result;
            clipper.AddPaths(first[a], ClipperLib::ptSubject, true);
            clipper.AddPaths(second[b], ClipperLib::ptClip, true);
            clipper.Execute(ClipperLib::ctIntersection, result);
        }
    }
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

BENCHMARK(Intersections_Core)->Unit(benchmark::kMillisecond);
BENCHMARK(Intersections_Geos)->Unit(benchmark::kMillisecond);
BENCHMARK(Intersections_Polyclipping)->Unit(benchmark::kMillisecond);

// How every pair of the two layers lies: the core answers with whole matrices, GEOS with the bare
// question whether they meet, prepared, or with matrices too.
void RelatedPairs_Core(benchmark::State& state) {
    const samples::Features first(TwoLayers().first), second(TwoLayers().second);
    for (auto _ : state) benchmark::DoNotOptimize(RelateAll(samples::kFrame, first.all, second.all));
}

enum class Question { Meet, Matrix };

void RelatedPairs_Geos(benchmark::State& state, Question question) {
    const auto first = ToOracle(TwoLayers().first), second = ToOracle(TwoLayers().second);
    for (auto _ : state) {
        GEOSSTRtree* tree = GEOSSTRtree_create(10);
        for (const auto& geometry : second) GEOSSTRtree_insert(tree, geometry.get(), geometry.get());
        size_t found = 0;
        for (const auto& geometry : first) {
            struct Query { const GEOSPreparedGeometry* prepared; const GEOSGeometry* geometry; size_t* found; } query{nullptr, geometry.get(), &found};
            if (question == Question::Meet) {
                query.prepared = GEOSPrepare(geometry.get());
                GEOSSTRtree_query(tree, geometry.get(), [](void* item, void* data) {
                    auto& q = *static_cast<Query*>(data);
                    *q.found += GEOSPreparedIntersects(q.prepared, static_cast<GEOSGeometry*>(item)) == 1;
                }, &query);
                GEOSPreparedGeom_destroy(query.prepared);
            } else {
                GEOSSTRtree_query(tree, geometry.get(), [](void* item, void* data) {
                    auto& q = *static_cast<Query*>(data);
                    char* matrix = GEOSRelate(q.geometry, static_cast<GEOSGeometry*>(item));
                    *q.found += matrix[0] != 'F';
                    GEOSFree(matrix);
                }, &query);
            }
        }
        GEOSSTRtree_destroy(tree);
        benchmark::DoNotOptimize(found);
    }
}

BENCHMARK(RelatedPairs_Core)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RelatedPairs_Geos, meet, Question::Meet)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RelatedPairs_Geos, matrix, Question::Matrix)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZEPH::topology
