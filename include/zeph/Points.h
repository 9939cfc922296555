// A single position with its vertex attributes.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IPoint : Interface<IPoint, IGeometry> {
    static constexpr GUID Id = Uuid("1B077915-38C5-11D0-92D2-00805F7C28B0");

    virtual HRESULT QueryCoords(double* x, double* y) = 0;
    virtual HRESULT PutCoords(double x, double y) = 0;   // NaN in either makes the point empty
    virtual HRESULT GetX(double* x) = 0;
    virtual HRESULT PutX(double x) = 0;
    virtual HRESULT GetY(double* y) = 0;
    virtual HRESULT PutY(double y) = 0;
    virtual HRESULT GetZ(double* z) = 0;
    virtual HRESULT PutZ(double z) = 0;
    virtual HRESULT GetM(double* m) = 0;
    virtual HRESULT PutM(double m) = 0;
    virtual HRESULT GetID(int32_t* id) = 0;
    virtual HRESULT PutID(int32_t id) = 0;
    virtual HRESULT GetVertexAttribute(VertexAttributeType type, double* value) = 0;
    virtual HRESULT PutVertexAttribute(VertexAttributeType type, double value) = 0;
    // Slides the point along the ray from the anchor to the given distance.
    virtual HRESULT ConstrainDistance(double distance, IPoint* anchor) = 0;
    // Drops the point onto the ray from the anchor at an angle in radians, or onto the whole line.
    virtual HRESULT ConstrainAngle(double angle, IPoint* anchor, VARIANT_BOOL bothDirections) = 0;
    // -1, 0 or 1 by x, y, ID, Z, M. Positions within the resolution of the spatial reference count as equal.
    virtual HRESULT Compare(IPoint* other, int32_t* order) = 0;
};

struct IPointAttributes : Interface<IPointAttributes, IAttributeAwareness> {
    static constexpr GUID Id = NameUuid("IPointAttributes");

    virtual HRESULT QueryAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* record) = 0;
    virtual HRESULT PutAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* record) = 0;
};

struct IPointAttributes2 : Interface<IPointAttributes2, IPointAttributes> {
    static constexpr GUID Id = NameUuid("IPointAttributes2");

    virtual HRESULT CopyCommonAttributes(IPoint* source) = 0;   // those that both points are aware of
};

}  // namespace ZEPH
