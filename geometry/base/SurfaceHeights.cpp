#include "geometry/base/SurfaceHeights.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "spatialref/projecting/PointProjection.h"

namespace ZEPH {

static constexpr size_t kMostAtOnce = 25'000;

std::vector<double> HeightsOn(IUnknown* surface, ISpatialReference* reference, std::span<const WKSPoint> positions) {
    const auto source = RequiredInterface<ISurfaceZQuery>(surface);
    ComPtr<ISpatialReference> own;
    Check(source->GetSurfaceSpatialReference(own.Receive()));
    const PointProjection projection(reference, own.Get());
    std::vector<double> heights;
    heights.reserve(positions.size());
    for (; !positions.empty(); positions = positions.subspan(std::min(positions.size(), kMostAtOnce))) {
        const auto batch = positions.first(std::min(positions.size(), kMostAtOnce));
        std::vector<WKSPoint> projected(batch.begin(), batch.end());
        projection.Run(projected);
        std::vector<WKSPointZ> asked;
        for (const WKSPoint& p : projected) asked.push_back({p.x, p.y, kNoValue});
        Check(source->QueryZs(static_cast<int32_t>(asked.size()), asked.data()));
        for (const WKSPointZ& p : asked) heights.push_back(p.z);
    }
    return heights;
}

}  // namespace ZEPH
