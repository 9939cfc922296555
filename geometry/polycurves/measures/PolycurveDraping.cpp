// Heights that a polyline or polygon takes from a surface.

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/projecting/PointProjection.h"
#include "zeph/Surfaces.h"

namespace ZEPH {

// Only what lies on the surface stays.
HRESULT PolyBase::InterpolateZsFromSurface(ISurface* surface) {
    if (!surface) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IZ>(kNotZAware);
    return Done([&] {
        const auto heights = RequiredInterface<ISurfaceZQuery>(surface);
        ComPtr<IGeometry> domain, covered;
        Check(surface->GetDomain(domain.Receive()));
        if (!domain) throw FailedCall{E_POINTER};
        Check(Intersect(domain.Get(), isPolygon_ ? GeometryDimension::Areas : GeometryDimension::Curves,
                        covered.Receive()));
        PolycurveData data = CopyOf(ViewOf(*covered));
        data.PutAttributes(Awareness());

        ComPtr<ISpatialReference> reference;
        Check(heights->GetSurfaceSpatialReference(reference.Receive()));
        std::vector<WKSPoint> places = data.points;
        PointProjection(reference_.Get(), reference.Get()).Run(places);
        std::vector<WKSPointZ> found;
        for (const WKSPoint& p : places) found.push_back({p.x, p.y, kNoValue});
        Check(heights->QueryZs(static_cast<int32_t>(found.size()), found.data()));
        for (size_t i = 0; i < found.size(); ++i) data.zs[i] = found[i].z;
        Become(std::move(data), Simplicity::Known);
    });
}

}  // namespace ZEPH
