// Free vectors in three dimensions. Angles are in radians: the azimuth runs clockwise from north (+Y), the
// inclination is the angle above the XY plane.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

struct IPoint;
struct IVector3D;

// The part that names no axis. An empty vector has no components (NaN). Operands must be three-dimensional.
struct IVector : Interface<IVector> {
    static constexpr GUID Id = Uuid("40D717C9-10C2-11D4-9F59-00C04F6BDF0D");

    virtual HRESULT GetDimension(int32_t* dimension) = 0;
    virtual HRESULT GetIsEmpty(VARIANT_BOOL* isEmpty) = 0;  // S_OK: empty; S_FALSE: not
    virtual HRESULT SetEmpty() = 0;
    virtual HRESULT GetComponent(int32_t index, double* component) = 0;
    virtual HRESULT PutComponent(int32_t index, double component) = 0;
    virtual HRESULT GetMagnitude(double* magnitude) = 0;
    virtual HRESULT PutMagnitude(double magnitude) = 0;  // S_FALSE: no length, so no direction to keep
    virtual HRESULT Normalize() = 0;
    virtual HRESULT Scale(double factor) = 0;
    virtual HRESULT Add(IVector* other, IVector3D** sum) = 0;
    virtual HRESULT Subtract(IVector* other, IVector3D** difference) = 0;
    virtual HRESULT ConstructSum(IVector* first, IVector* second) = 0;
    virtual HRESULT ConstructDifference(IVector* first, IVector* second) = 0;  // first - second
    virtual HRESULT DotProduct(IVector* other, double* product) = 0;
};

struct IVector3D : Interface<IVector3D, IVector> {
    static constexpr GUID Id = Uuid("B3FA5971-ADA3-11D2-9FAE-00C04F8ECE3D");

    virtual HRESULT GetX(double* x) = 0;
    virtual HRESULT PutX(double x) = 0;
    virtual HRESULT GetY(double* y) = 0;
    virtual HRESULT PutY(double y) = 0;
    virtual HRESULT GetZ(double* z) = 0;
    virtual HRESULT PutZ(double z) = 0;
    virtual HRESULT GetInclination(double* inclination) = 0;
    virtual HRESULT PutInclination(double inclination) = 0;
    virtual HRESULT GetAzimuth(double* azimuth) = 0;  // 0 with the success code 0x00040201 for a vertical vector
    virtual HRESULT PutAzimuth(double azimuth) = 0;
    virtual HRESULT Move(double dx, double dy, double dz) = 0;
    virtual HRESULT QueryComponents(double* x, double* y, double* z) = 0;
    virtual HRESULT PutComponents(double x, double y, double z) = 0;
    virtual HRESULT ConstructFromPoints(IPoint* head, IPoint* tail) = 0;  // head - tail
    virtual HRESULT Rotate(double angle, IVector3D* axis) = 0;            // right-handed
    virtual HRESULT PutPolar(double azimuth, double inclination, double magnitude) = 0;
    virtual HRESULT QueryPolar(double* azimuth, double* inclination, double* magnitude) = 0;
    virtual HRESULT MovePolar(double azimuthChange, double inclinationChange, double magnitudeChange) = 0;
    virtual HRESULT CrossProduct(IVector* other, IVector3D** product) = 0;
    virtual HRESULT ConstructCrossProduct(IVector* first, IVector* second) = 0;
};

}  // namespace ZEPH
