// An affine mapping of space for programs.

#pragma once

#include "math/transforms/Affine3.h"
#include "transform/TransformationObject.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// Holds a mapping of space that is built up by calls such as Scale3D, which makes an Affine3 and
// hands it to Append, and that Reset takes back through ResetMapping. TransformationObject is told
// through its arguments to work with Affine3 as the mapping and WKSPointZ as the point, so this
// class adds just what needs a third coordinate.
class AffineTransformation3D final
    : public TransformationObject<AffineTransformation3D, Affine3, WKSPointZ, IAffineTransformation3D,
                                  ITransformation3D, ITransformation3DGEN, IAffineTransformation3D,
                                  IAffineTransformation3DGEN, ITransformation3DImpl> {
public:
    static constexpr ClassInfo kClass{CLSID_AffineTransformation3D, u"AffineTransformation3D",
                                      u"\"zeph.AffineTransformation3D\""};

    AffineTransformation3D();
    AffineTransformation3D(const AffineTransformation3D& other);
    ~AffineTransformation3D();

    // S_FALSE is a success code, so a caller that tests for failure alone does not notice it and
    // has to compare with S_OK.
    HRESULT NoInverse() { return S_FALSE; }

    HRESULT Reset() override {
        ResetMapping();
        return S_OK;
    }
    HRESULT MoveVector(IVector3D* vector) override;
    HRESULT Scale3D(double sx, double sy, double sz) override { return Append(Affine3::Scale(sx, sy, sz)); }
    HRESULT RotateAroundAxis(double radians, IVector3D* axis) override;
    HRESULT PostMultiply(ITransformation3D* other) override;
    HRESULT PreMultiply(ITransformation3D* other) override;
    HRESULT TransformPoints(int32_t count, const WKSPointZ* in, WKSPointZ* out) override;
    HRESULT TransformPoints(SAFEARRAY** in, SAFEARRAY** out) override;

    HRESULT FitFromWKSPointZs(int32_t count, const WKSPointZ* from, const WKSPointZ* to) override;
    HRESULT FitFromPoints(int32_t count, IPoint** from, IPoint** to) override;
    HRESULT FitFromWKSPointZs(SAFEARRAY** from, SAFEARRAY** to) override;

    HRESULT PutMatrixElements(IDoubleArray* elements) override;
};

}  // namespace ZEPH
