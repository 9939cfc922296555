#include "spatialref/precision/DefaultReferences.h"

#include "math/base/Envelopes.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"

namespace ZEPH {

static Precision AroundZero(double reach) {
    Precision precision;
    Grid& grid = precision.grid;
    grid.CoverXY({-reach, -reach, reach, reach});
    grid.z.Cover(-reach, reach, grid.Steps());
    grid.m = grid.z;
    for (const Ordinate axis : kOrdinates) precision.Tolerance(axis) = precision.MinimumTolerance(axis);
    return precision;
}

// So far out, doubles are hardly finer than whole numbers: the tolerances stay those of the widest grid, however small
// the extent is. So does the grid, where the extent makes none.
static Precision FarFromZero(const WKSEnvelope& extent) {
    Precision precision = AroundZero(0x1p53);
    Grid& grid = precision.grid;
    grid.CoverXY(extent);
    const WKSEnvelope domain = grid.XYDomain();
    grid.z.Cover(domain.xMin, domain.xMax, grid.Steps());
    grid.m = grid.z;
    return precision;
}

Precision DefaultPrecision(const WKSEnvelope& extent) {
    static const Precision usual[] = {AroundZero(0x1p33), AroundZero(0x1p37), AroundZero(0x1p41), AroundZero(0x1p45),
                                      AroundZero(0x1p49)};
    for (const Precision& precision : usual) {
        if (IsEmpty(extent) || Contains(precision.grid.XYDomain(), Normalized(extent))) return precision;
    }
    return FarFromZero(Normalized(extent));
}

double DefaultXYTolerance(const WKSEnvelope& extent) { return DefaultPrecision(extent).Tolerance(Ordinate::XY); }

ComPtr<ISpatialReference2> DefaultSpatialReference(const WKSEnvelope& extent) {
    return Create<UnknownCoordinateSystem>(DefaultPrecision(extent));
}

}  // namespace ZEPH
