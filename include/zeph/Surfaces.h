// A surface of heights, as programs hand it to geometries that take their Zs from it. One object answers all three
// interfaces.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IPolygon;
struct IPolyline;
struct VARIANT;

struct ISurface : Interface<ISurface> {
    static constexpr GUID Id = Uuid("8CFC363F-2589-522C-95B4-47E74B133B99");

    virtual HRESULT Unused3() { return E_NOTIMPL; }
    virtual HRESULT GetDomain(IGeometry** domain) = 0;  // the polygon where the surface has heights
};

struct ISurfaceInterpolation : Interface<ISurfaceInterpolation> {
    static constexpr GUID Id = Uuid("2C6B9DBB-1C4B-435C-8A85-807EB33553E4");

    virtual HRESULT InterpolateShape(IPolyline* line, IGeometry** draped, const VARIANT* stepSize) = 0;
    virtual HRESULT GetPatch(IPolygon* area, int32_t reserved, IGeometry** multiPatch) = 0;
};

struct ISurfaceZQuery : Interface<ISurfaceZQuery> {
    static constexpr GUID Id = Uuid("BFDCB166-B65D-491D-99AA-5C9213C14FB3");

    virtual HRESULT QueryZs(int32_t count, WKSPointZ* points) = 0;  // coordinates in the surface's own reference
    virtual HRESULT GetSurfaceSpatialReference(ISpatialReference** reference) = 0;
};

}  // namespace ZEPH
