// Real layers of polygons for benchmarks. The folder that holds them, as well-known binary, is named by ZEPH_BENCH_DATA.

#pragma once

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#include "zeph/ClassIds.h"
#include "zeph/Geometry.h"
#include "zeph/Library.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Reads a layer of polygons on first demand and keeps it for the rest of the process, so that
// benchmarks with the same index share one parse. The index counts into this table of file names.
inline constexpr const char* kLayers[] = {"counties", "countries-10m", "parcels", "land"};

using Geometries = std::vector<ComPtr<IGeometry>>;

inline const Geometries& Layer(int64_t index) {
    static std::map<int64_t, Geometries> layers;
    Geometries& layer = layers[index];
    if (!layer.empty()) return layer;
    const char* const folder = std::getenv("ZEPH_BENCH_DATA");
    std::ifstream file(std::string(folder ? folder : "") + "/" + kLayers[index] + ".wkb", std::ios::binary);
    const std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
    // In well-known binary this head is one byte of byte order, four of type and four of count: 9
    // in all. The size that ReadWkb reports leads to the next member.
    for (size_t at = 9; at < bytes.size();) {  // behind the head of the collection
        const auto geometry = CreateObject<IWkb>(CLSID_Polygon);
        uint32_t size = 0;
        if (Failed(geometry->ReadWkb(&size, bytes.data() + at))) return layer;
        layer.push_back(Query<IGeometry>(geometry));
        at += size;
    }
    return layer;
}

// SkipWithError does not leave the benchmark's function, so the caller must return on true.
inline bool IsMissing(benchmark::State& state) {
    if (!Layer(state.range(0)).empty()) return false;
    state.SkipWithError("ZEPH_BENCH_DATA names no folder with this layer");
    return true;
}

}  // namespace ZEPH
