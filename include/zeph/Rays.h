// Half-lines and spheres in space.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IPointCollection;
struct IVector3D;

// The methods that fill the caller's object take over the ray's spatial reference; an empty ray empties it.
struct IRay : Interface<IRay, IGeometry> {
    static constexpr GUID Id = Uuid("0CD38CBA-1C89-11D4-9F5C-00C04F6BDF0D");

    virtual HRESULT QueryOrigin(IPoint* origin) = 0;
    virtual HRESULT GetOrigin(IPoint** origin) = 0;
    virtual HRESULT PutOrigin(IPoint* origin) = 0;
    virtual HRESULT QueryVector(IVector3D* direction) = 0;  // of length 1
    virtual HRESULT GetVector(IVector3D** direction) = 0;
    virtual HRESULT PutVector(IVector3D* direction) = 0;
    virtual HRESULT QueryPointByDistance(double distance, IPoint* point) = 0;  // behind the origin when negative
    virtual HRESULT GetPointByDistance(double distance, IPoint** point) = 0;
    // With points, multipoints, polylines (met within 0.002 of their distance), envelopes, and all that has triangles.
    virtual HRESULT Intersects(IGeometry* geometry, VARIANT_BOOL* intersects) = 0;
    virtual HRESULT QueryFirstIntersection(IGeometry* geometry, IPoint* point) = 0;
    virtual HRESULT Intersect(IGeometry* geometry, IPointCollection* points) = 0;  // all, from the origin on
    virtual HRESULT Unused26() { return E_NOTIMPL; }
};

struct IRay2 : Interface<IRay2, IRay> {
    static constexpr GUID Id = Uuid("0C968EEA-5DE9-45DB-B885-531A04738122");

    // With the plane of all points whose dot product with the normal is `distance`. S_FALSE: the ray misses it.
    virtual HRESULT QueryPlaneIntersection(const WKSPointZ* normal, double distance, IPoint* point) = 0;
};

struct ISphere : Interface<ISphere, IGeometry> {
    static constexpr GUID Id = Uuid("0CD38CB9-1C89-11D4-9F5C-00C04F6BDF0D");

    virtual HRESULT QueryCenter(IPoint* center) = 0;
    virtual HRESULT GetCenter(IPoint** center) = 0;
    virtual HRESULT PutCenter(IPoint* center) = 0;
    virtual HRESULT GetRadius(double* radius) = 0;  // NaN for an empty sphere
    virtual HRESULT PutRadius(double radius) = 0;   // one below 0 empties the sphere: success code 0x00040204
};

}  // namespace ZEPH
