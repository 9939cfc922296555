// What every curve answers, from a single segment to a polygon's outline: its ends, its length, and points along it.
//
// A position is a distance from the start, or with `asRatio` a fraction of the length. Extensions are masks of
// CurveExtension.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IEnumPointAndDistance;
struct ILine;

struct ICurve : Interface<ICurve, IGeometry> {
    static constexpr GUID Id = Uuid("1B077916-38C5-11D0-92D2-00805F7C28B0");

    virtual HRESULT Length(double* length) = 0;
    virtual HRESULT GetFromPoint(IPoint** point) = 0;
    virtual HRESULT PutFromPoint(IPoint* point) = 0;  // a ring opens: its other end stays
    virtual HRESULT QueryFromPoint(IPoint* point) = 0;
    virtual HRESULT GetToPoint(IPoint** point) = 0;
    virtual HRESULT PutToPoint(IPoint* point) = 0;
    virtual HRESULT QueryToPoint(IPoint* point) = 0;
    virtual HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) = 0;
    // The point nearest to `query`. Outputs may be null.
    virtual HRESULT QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                          double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) = 0;
    // In the direction of the curve.
    virtual HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                                 ILine* tangent) = 0;
    // To the right of the curve for a positive length.
    virtual HRESULT QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                                ILine* normal) = 0;
    virtual HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) = 0;
    virtual HRESULT ReverseOrientation() = 0;
    virtual HRESULT IsClosed(VARIANT_BOOL* isClosed) = 0;
};

struct ICurve2 : Interface<ICurve2, ICurve> {
    static constexpr GUID Id = Uuid("058DEF33-2848-11D4-9F82-00C04F6BC8E8");

    virtual HRESULT PutEndPoints(IPoint* from, IPoint* to) = 0;  // the curve keeps its shape; segments only
};

struct ICurve3 : Interface<ICurve3, ICurve2> {
    static constexpr GUID Id = Uuid("EA7AB50B-1A9D-11D6-9FA9-00C04F6BDF0D");

    // All points that are equally near to `query`, within a radius; polylines take -1 for "however far".
    virtual HRESULT QueryPointsAndDistances(uint32_t extension, double searchRadius, IPoint* query,
                                            VARIANT_BOOL asRatio, double* distanceFrom,
                                            IEnumPointAndDistance** nearest) = 0;
};

// Distances are measured in space, heights in the unit of x and y. Needs heights everywhere and straight segments.
struct ICurve3D : Interface<ICurve3D> {
    static constexpr GUID Id = Uuid("AC4D3DA2-4B76-48DD-B393-2468452CA30D");

    virtual HRESULT Length3D(double* length) = 0;
    virtual HRESULT QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) = 0;
    virtual HRESULT GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) = 0;
    virtual HRESULT QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                            double* distanceAlong, double* distanceFrom) = 0;
    virtual HRESULT IsClosed3D(VARIANT_BOOL* isClosed) = 0;
};

}  // namespace ZEPH
