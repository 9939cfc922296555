// A free vector in three dimensions.

#pragma once

#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/Coordinates.h"
#include "zeph/Geometry.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// Holds its components by value and may be empty, which is not the same as zero: an empty vector
// refuses arithmetic, a zero vector only what needs a direction. The Construct methods overwrite
// this vector, while Add, Subtract and CrossProduct create a new one.
class Vector3D final : public Object<Vector3D, IVector3D, IClone> {
public:
    // The last text, quotation marks included, is what the error information names as the source
    // of a failure.
    static constexpr ClassInfo kClass{CLSID_Vector3D, u"Vector3D", u"\"zeph.Vector3D\""};

    Vector3D();  // empty
    // A NaN in x makes the vector empty from the start.
    explicit Vector3D(const WKSPointZ& components);
    ~Vector3D();

    // IVector
    HRESULT GetDimension(int32_t* dimension) override;
    HRESULT GetIsEmpty(VARIANT_BOOL* isEmpty) override;
    HRESULT SetEmpty() override;
    HRESULT GetComponent(int32_t index, double* component) override;
    HRESULT PutComponent(int32_t index, double component) override;
    HRESULT GetMagnitude(double* magnitude) override;
    HRESULT PutMagnitude(double magnitude) override;
    // A zero vector stays unchanged and gives S_FALSE.
    HRESULT Normalize() override;
    HRESULT Scale(double factor) override;
    HRESULT Add(IVector* other, IVector3D** sum) override;
    HRESULT Subtract(IVector* other, IVector3D** difference) override;
    HRESULT ConstructSum(IVector* first, IVector* second) override;
    HRESULT ConstructDifference(IVector* first, IVector* second) override;
    HRESULT DotProduct(IVector* other, double* product) override;

    // IVector3D
    HRESULT GetX(double* x) override { return GetComponent(0, x); }
    // On an empty vector, a number put here makes it count as filled again, with y and z as they
    // are stored. PutY and PutZ cannot do that.
    HRESULT PutX(double x) override { return PutComponent(0, x); }
    HRESULT GetY(double* y) override { return GetComponent(1, y); }
    HRESULT PutY(double y) override { return PutComponent(1, y); }
    HRESULT GetZ(double* z) override { return GetComponent(2, z); }
    HRESULT PutZ(double z) override { return PutComponent(2, z); }
    HRESULT GetInclination(double* inclination) override;
    HRESULT PutInclination(double inclination) override;
    HRESULT GetAzimuth(double* azimuth) override;
    HRESULT PutAzimuth(double azimuth) override;
    HRESULT Move(double dx, double dy, double dz) override;
    HRESULT QueryComponents(double* x, double* y, double* z) override;
    HRESULT PutComponents(double x, double y, double z) override;
    HRESULT ConstructFromPoints(IPoint* head, IPoint* tail) override;
    HRESULT Rotate(double angle, IVector3D* axis) override;
    HRESULT PutPolar(double azimuth, double inclination, double magnitude) override;
    HRESULT QueryPolar(double* azimuth, double* inclination, double* magnitude) override;
    HRESULT MovePolar(double azimuthChange, double inclinationChange, double magnitudeChange) override;
    HRESULT CrossProduct(IVector* other, IVector3D** product) override;
    HRESULT ConstructCrossProduct(IVector* first, IVector* second) override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override;

private:
    bool Empty() const { return !HasValue(v_.x); }  // y and z play no part

    // These throw FailedCall.
    WKSPointZ ComponentsOf(IUnknown* vector) const;
    // Refuses an empty vector, which ComponentsOf lets through for Assign and IsEqual.
    WKSPointZ Operand(IVector* operand) const;

    // Needs this vector as the first operand, so it must not be empty.
    template <class Operation>
    HRESULT GiveNew(IVector* other, IVector3D** result, Operation operation) const;
    // Does not use the old components, so an empty vector can be filled this way, even from itself
    // and another.
    template <class Operation>
    HRESULT Construct(IVector* first, IVector* second, Operation operation);

    // Not checked for being finite when set by components; the methods that take angles, factors
    // or magnitudes do check.
    WKSPointZ v_ = kEmptyPointZ;
};

}  // namespace ZEPH
