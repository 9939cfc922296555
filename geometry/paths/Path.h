// The open path: the part of a polyline.

#pragma once

#include "geometry/paths/PathBase.h"
#include "runtime/Object.h"

namespace ZEPH {

class Path;
using PathObject =
    ObjectOver<Path, PathBase, IPath, ICurve3D, ITransform2D, ITransform3D, IPointCollection4, ISegmentCollection,
               IConstructPath, IClone, IZAware, IMAware, IPointIDAware, IAttributeAwareness, IVertexAttribute,
               IMSegmentationInternal, IXMLSerialize, IPointCollection6, IGeometryMemoryEstimatorImpl>;

class Path final : public PathObject {
public:
    static constexpr ClassInfo kClass{CLSID_Path, u"Path", u"\"zeph.Path\""};

    Path();
    ~Path();

    const ClassInfo& Info() const override { return kClass; }

    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;  // from a ring too
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
};

}  // namespace ZEPH
