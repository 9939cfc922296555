#pragma once

#include "geometry/polycurves/PolyBase.h"
#include "runtime/Object.h"

namespace ZEPH {

class Polygon;
using PolygonObject =
    ObjectOver<Polygon, PolyBase, IGeometry5, IPolygon4, ICurve3, IPolycurve3, IPolycurveGeodetic, IZEPHShape3,
               IWin32Shape2, IPersistStream, IProximityOperator, IRelationalOperator2, ITopologicalOperator4,
               ISegmentCollection, IPointCollection4, IGeometryCollection, IWkb, IMAware, IZAware, IPointIDAware,
               IClone, ISpatialIndex2, ITransform2D, ITransform3D, IOpenGLShape, IMSnap, ITriangulatedShape,
               IXMLSerialize, ICurve3D, IPolycurve3D, IPolycurve3DImpl, IProximityOperator3D, IRelationalOperator3D2,
               IXMLVersionSupport, IAttributeAwareness, IHitTest, IHitTest3D, IGeometryCollectionImpl,
               ITopologicalOperator6, IYnkShape, IZ2, IConstructGeodetic, IConstructCurve4, IVertexAttribute2,
               IInternalGeometryMethods, ITransform3D2, IPolycurveImpl, IPointCollection6, IArea, IPolygon5, IArea3D,
               IAreaGeodetic, IConstructCurve2, IMSegmentation, IGeometryMemoryEstimatorImpl>;

class Polygon final : public PolygonObject {
public:
    static constexpr ClassInfo kClass{CLSID_Polygon, u"Polygon", u"\"zeph.Polygon\""};

    Polygon();
    ~Polygon();
};

}  // namespace ZEPH
