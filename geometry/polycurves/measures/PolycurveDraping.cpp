// Heights that a polyline or polygon takes from a surface.

#include "geometry/base/SurfaceHeights.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"

namespace ZEPH {

// Only what lies on the surface stays.
HRESULT PolyBase::InterpolateZsFromSurface(ISurface* surface) {
    if (!surface) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<IZ>(kNotZAware);
    return Done([&] {
        ComPtr<IGeometry> domain, covered;
        Check(surface->GetDomain(domain.Receive()));
        if (!domain) throw FailedCall{E_POINTER};
        Check(Intersect(domain.Get(), isPolygon_ ? GeometryDimension::Areas : GeometryDimension::Curves,
                        covered.Receive()));
        PolycurveData data = CopyOf(ViewOf(*covered));
        data.PutAttributes(Awareness());

        data.zs = HeightsOn(surface, reference_.Get(), data.points);
        Become(std::move(data), Simplicity::Known);
    });
}

}  // namespace ZEPH
