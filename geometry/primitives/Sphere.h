// A sphere holds a centre and a radius; all it computes is its envelope.

#pragma once

#include "geometry/primitives/Primitives.h"
#include "zeph/Rays.h"

namespace ZEPH {

class Sphere final : public Primitive<Sphere, ISphere> {
public:
    static constexpr ClassInfo kClass{CLSID_Sphere, u"Sphere", u"\"zeph.Sphere\""};

    WKSEnvelopeZ Box() const;

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Sphere); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension{6}); }

    HRESULT QueryCenter(IPoint* center) override { return QueryPosition(center_, center); }
    HRESULT GetCenter(IPoint** center) override { return GetPosition(center_, center); }
    HRESULT PutCenter(IPoint* center) override;
    // While the sphere is empty, radius_ may be left over from earlier, so it is not given out.
    HRESULT GetRadius(double* radius) override { return Give(radius, empty_ ? kNoValue : radius_); }
    HRESULT PutRadius(double radius) override;

    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

private:
    // Emptying the sphere leaves this and the radius as they were. Code that reads them has to
    // look at empty_ first, and a setter that fills an empty sphere has to replace both.
    WKSPointZ center_{0, 0, 0};
    double radius_ = 1;
};

}  // namespace ZEPH
