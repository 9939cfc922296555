/*
 * Looks up the heights of a surface at a list of positions and answers in the same order. The
 * positions are projected to the surface's own reference and asked in batches. Those left without
 * a height get a second round at eight places close by, and stay without one if that finds nothing
 * either.
 */
#include "geometry/base/SurfaceHeights.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "math/base/Envelopes.h"
#include "math/base/Points.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/projecting/PointProjection.h"

namespace ZEPH {

static std::vector<double> Ask(ISurfaceZQuery& surface, const PointProjection& projection,
                               std::span<const WKSPoint> positions) {
    constexpr size_t kMostAtOnce = 25'000;
    std::vector<double> heights;
    heights.reserve(positions.size());
    for (; !positions.empty(); positions = positions.subspan(std::min(positions.size(), kMostAtOnce))) {
        const auto batch = positions.first(std::min(positions.size(), kMostAtOnce));
        std::vector<WKSPoint> projected(batch.begin(), batch.end());
        projection.Run(projected);
        std::vector<WKSPointZ> asked;
        // Each height starts as no value, so a point that the surface leaves alone counts as
        // missing.
        for (const WKSPoint& p : projected) asked.push_back({p.x, p.y, kNoValue});
        Check(surface.QueryZs(static_cast<int32_t>(asked.size()), asked.data()));
        for (const WKSPointZ& p : asked) heights.push_back(p.z);
    }
    return heights;
}

std::vector<double> HeightsOn(IUnknown* surface, ISpatialReference* reference, std::span<const WKSPoint> positions) {
    const auto source = RequiredInterface<ISurfaceZQuery>(surface);
    ComPtr<ISpatialReference> own;
    Check(source->GetSurfaceSpatialReference(own.Receive()));
    const PointProjection projection(reference, own.Get());
    std::vector<double> heights = Ask(*source, projection, positions);

    // What was cut off at the edge of the surface may end a rounding beside it.
    constexpr WKSPoint kAround[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
    std::vector<size_t> missing;
    for (size_t i = 0; i < heights.size(); ++i) {
        if (!HasValue(heights[i]) && !IsEmpty(positions[i])) missing.push_back(i);
    }
    if (missing.empty()) return heights;
    // The tolerance of the positions' reference or, without one, of their extent. It is added
    // before the projection, so it is in their units.
    const double reach =
        reference ? ToleranceScope(reference, 0).XYInForceOr(0) : ToleranceScope(EnvelopeOf(positions)).XYInForceOr(0);
    std::vector<WKSPoint> beside;
    for (const size_t i : missing) {
        for (const WKSPoint& way : kAround) beside.push_back(positions[i] + reach * way);
    }
    const std::vector<double> theirs = Ask(*source, projection, beside);
    for (size_t i = 0; i < beside.size(); ++i) {
        // Each missing position has eight neighbours in a row, so i = 11 belongs to missing[1] and
        // lies the way 0, -1. The first height found stays, so the straight ways win over the
        // diagonal ones, which lead farther off.
        double& height = heights[missing[i / std::size(kAround)]];
        if (!HasValue(height)) height = theirs[i];
    }
    return heights;
}

}  // namespace ZEPH
