// A sphere holds a centre and a radius; all it computes is its envelope.

#pragma once

#include "geometry/GeometryObject.h"
#include "zeph/Rays.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Values come in through PutCenter, PutRadius or Assign. empty_ tells whether center_ and radius_
// mean anything, so code that gives them out must test it first.
class Sphere final : public GeometryBase<Sphere, ISphere, IWin32Shape, IClone> {
public:
    static constexpr ClassInfo kClass{CLSID_Sphere, u"Sphere", u"\"zeph.Sphere\""};

    Sphere() = default;

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Sphere); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension{6}); }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, empty_); }
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    // Moving to another spatial reference or shifting longitudes is not supported; the centre
    // stays as given.
    HRESULT Project(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT SnapToSpatialReference() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    HRESULT QueryCenter(IPoint* center) override;
    HRESULT GetCenter(IPoint** center) override;
    HRESULT PutCenter(IPoint* center) override;
    // The kept radius is hidden while the sphere is empty.
    HRESULT GetRadius(double* radius) override { return Give(radius, empty_ ? kNoValue : radius_); }
    HRESULT PutRadius(double radius) override;

    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer, VARIANT_BOOL orient,
                            VARIANT_BOOL* dice) override;

    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

private:
    WKSPointZ center_{0, 0, 0};      // kept while the sphere is empty, as the radius
    // The 1 is not seen outside: a new sphere is empty, and PutCenter on an empty sphere sets 0.
    double radius_ = 1;
    // Cleared when a centre, a radius or a filled source is accepted.
    bool empty_ = true;
};

}  // namespace ZEPH
