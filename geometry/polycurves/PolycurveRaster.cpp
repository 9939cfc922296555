// The raster that answers for most questions about a polyline or polygon without looking at its segments.

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static constexpr int32_t kOutside = 0, kInside = 1, kCannotTell = -1;

static int32_t HitCodeOf(AreaRaster::Cell cell) {
    return cell == AreaRaster::Cell::Interior ? kInside : cell == AreaRaster::Cell::Exterior ? kOutside : kCannotTell;
}

// IInternalGeometryMethods

HRESULT PolyBase::AttachRasterFilter() {
    hasRasterFilter_ = true;
    return S_OK;
}
HRESULT PolyBase::ResetRasterFilter() {
    hasRasterFilter_ = false;
    return S_OK;
}

// Null when nobody has asked for it, without vertices, and with curves.
const AreaRaster* PolyBase::Raster(const Tolerances& tolerances) {
    if (!hasRasterFilter_ || View().HasCurves()) return nullptr;
    PolyBase& area = AsArea();
    return area.store_.Index().RasterFor(area.View(), tolerances);
}

HRESULT PolyBase::QueryRasterHit(IGeometry* geometry, int32_t* hit) {
    if (!geometry || !hit) return E_POINTER;
    *hit = kCannotTell;
    return Done([&] {
        const ToleranceScope tolerances(This());
        const AreaRaster* const raster = Raster(tolerances);
        if (!raster) return;
        const double tolerance = tolerances.XYInForceOr(0);
        if (IsEmptyGeometry(*geometry)) {
            *hit = kOutside;
        } else if (const auto point = Query<IPoint>(geometry)) {
            *hit = HitCodeOf(raster->At(PositionOf(point.Get()), tolerance));
        } else {
            const auto box = NewEnvelope();
            Check(geometry->QueryEnvelope(box.Get()));
            *hit = HitCodeOf(raster->Of(RectOf(box.Get()), tolerance));
        }
    });
}

// A byte for each cell, row by row from the lower left: the hit code of that cell.
HRESULT PolyBase::QueryRasterRegion(IEnvelope* envelope, double cellWidth, double cellHeight, uint8_t* cells,
                                    int32_t length) {
    if (!envelope || !cells) return E_POINTER;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This());
        if (!hasRasterFilter_) return E_FAIL;
        const AreaRaster* const raster = Raster(tolerances);
        if (!raster) return S_OK;
        const WKSEnvelope region = RectOf(envelope);
        const double columns = std::ceil(Width(region) / cellWidth), rows = std::ceil(Height(region) / cellHeight);
        if (!(cellWidth > 0 && cellHeight > 0 && columns * rows <= length)) return E_INVALIDARG;
        const double tolerance = tolerances.XYInForceOr(0);
        for (double row = 0; row < rows; ++row) {
            for (double column = 0; column < columns; ++column) {
                const double x = region.xMin + column * cellWidth, y = region.yMin + row * cellHeight;
                const WKSEnvelope cell{x, y, x + cellWidth, y + cellHeight};
                *cells++ = static_cast<uint8_t>(HitCodeOf(raster->Of(cell, tolerance)));
            }
        }
        return S_OK;
    });
}

}  // namespace ZEPH
