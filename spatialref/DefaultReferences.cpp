/*
 * Picks a grid for an extent: the first of five fixed squares about the origin whose domain
 * contains it, or else a grid fitted to the extent itself. The default tolerance and the default
 * reference both come from that choice, so they agree for the same extent.
 */
#include "spatialref/DefaultReferences.h"

#include <cmath>

#include "platform/foundation/Envelopes.h"
#include "spatialref/UnknownCoordinateSystem.h"

namespace ZEPH {

static Grid GridOver(const WKSEnvelope& extent) {
    Grid grid;
    grid.CoverXY(extent);
    const WKSEnvelope domain = grid.XYDomain();
    grid.z.Cover(domain.xMin, domain.xMax, grid.Steps());
    grid.m = grid.z;
    return grid;
}

Grid DefaultGrid(const WKSEnvelope& extent) {
    // Half widths start at 2^33, about 8.6e9, and grow by a factor of 16, so most extents share
    // one grid. An empty extent takes the first.
    for (const int exponent : {33, 37, 41, 45, 49}) {
        const double half = std::ldexp(1, exponent);
        const Grid grid = GridOver({-half, -half, half, half});
        if (IsEmpty(extent) || Contains(grid.XYDomain(), Normalized(extent))) return grid;
    }
    return GridOver(Normalized(extent));
}

double DefaultXYTolerance(const WKSEnvelope& extent) { return 2 / DefaultGrid(extent).xyScale; }

ComPtr<ISpatialReference2> DefaultSpatialReference(const WKSEnvelope& extent) {
    return Create<UnknownCoordinateSystem>(DefaultGrid(extent));
}

}  // namespace ZEPH
