// The closed path: the part of a polygon. Clockwise rings have a positive area and lie around others, counter-clockwise
// ones are holes. A ring is not closed by itself; Close does that.
//
//   Ring.cpp          area, orientation, closing, stretches across the closing vertex
//   RingCutting.cpp   Cut and Reshape: all that drives the segment graph

#pragma once

#include "geometry/paths/PathBase.h"
#include "runtime/Object.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Areas.h"

namespace ZEPH {

class RingInterfaces : public PathBase, public IArea, public IRingImpl {
protected:
    RingInterfaces() : PathBase(true) {}
    ~RingInterfaces() = default;
};

class Ring;
using RingObject = ObjectOver<Ring, RingInterfaces, IRing2, ICurve3D, ITransform2D, ITransform3D, IPointCollection4,
                              ISegmentCollection, IConstructPath, IClone, IZAware, IMAware, IPointIDAware,
                              IAttributeAwareness, IVertexAttribute, IMSegmentationInternal, IXMLSerialize,
                              IPointCollection6, IGeometryMemoryEstimatorImpl, IArea, IRingImpl>;

class Ring final : public RingObject {
public:
    static constexpr ClassInfo kClass{CLSID_Ring, u"Ring", u"\"zeph.Ring\""};

    Ring();
    ~Ring();

    const ClassInfo& Info() const override { return kClass; }
    void Forget(PathChange change) override;
    double Area();  // signed

    // Within the tolerance; an empty ring and one of a single vertex are closed too.
    HRESULT IsClosed(VARIANT_BOOL* isClosed) override;

    // IRing, IRing2
    HRESULT IsExterior(VARIANT_BOOL* isExterior) override;
    HRESULT Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) override;
    HRESULT Close() override;
    HRESULT GetSubcurveEx(double from, double to, VARIANT_BOOL asRatio, VARIANT_BOOL counterClockwise,
                          VARIANT_BOOL keepOrientation, ICurve** subcurve) override;
    HRESULT Cut(IPath* cutter, IGeometry** first, IGeometry** second) override;

    // IArea, IRingImpl
    HRESULT GetArea(double* area) override;
    HRESULT GetCentroid(IPoint** centroid) override;
    HRESULT GetLabelPoint(IPoint** labelPoint) override;
    HRESULT QueryCentroid(IPoint* centroid) override;
    HRESULT QueryLabelPoint(IPoint* labelPoint) override;
    HRESULT QueryPointBeside(VARIANT_BOOL rightSide, IPoint* point) override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;  // from a ring only
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

private:
    WKSPoint Centroid();

    std::optional<double> area_;
    std::optional<WKSPoint> centroid_;
    ComPtr<IPoint> labelPoint_;
};

}  // namespace ZEPH
