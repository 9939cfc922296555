#pragma once

#include "geometry/polycurves/PolyBase.h"
#include "runtime/Object.h"

namespace ZEPH {

class Polyline;
using PolylineObject =
    ObjectOver<Polyline, PolyBase, IGeometry5, IPolyline6, ICurve3, IPolycurve3, IPolycurveGeodetic, IZEPHShape3,
               IWin32Shape2, IPersistStream, IProximityOperator, IRelationalOperator2, ITopologicalOperator5,
               ISegmentCollection, IPointCollection4, IGeometryCollection, IWkb, IMAware, IZAware, IPointIDAware,
               IClone, ISpatialIndex2, ITransform2D, ITransform3D, IOpenGLShape, IMSnap, IXMLSerialize, ICurve3D,
               IPolycurve3D, IPolycurve3DImpl, IProximityOperator3D, IRelationalOperator3D2, IXMLVersionSupport,
               IAttributeAwareness, IHitTest, IHitTest3D, IGeometryCollectionImpl, ITopologicalOperator6, IYnkShape,
               IZ2, IConstructGeodetic, IConstructCurve4, IVertexAttribute2, IInternalGeometryMethods, ITransform3D2,
               IPolycurveImpl, IPointCollection6, IConstructCurve3, IMSegmentation4, INetworkShape, INetworkShape3D,
               IGeometryMemoryEstimatorImpl>;

class Polyline final : public PolylineObject {
public:
    static constexpr ClassInfo kClass{CLSID_Polyline, u"Polyline", u"\"zeph.Polyline\""};

    Polyline();
    ~Polyline();
};

}  // namespace ZEPH
