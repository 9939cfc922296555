// What a program that draws or tessellates brings to IYnkShape: a factory of its own shapes, which geometries fill.

#pragma once

#include "zeph/Coordinates.h"
#include "zeph/Types.h"

namespace ZEPH {

// Takes single points.
struct IYnkPoints : Interface<IYnkPoints> {
    static constexpr GUID Id = NameUuid("IYnkPoints");

    virtual HRESULT UseZs() = 0;  // before any point: all of them come with heights
    virtual HRESULT AddPoints(const WKSPoint* points, int32_t count) = 0;
    virtual HRESULT AddPointZs(const WKSPointZ* points, int32_t count) = 0;
};

// Takes figures of straight lines.
struct IYnkSimplePathAccess : Interface<IYnkSimplePathAccess> {
    static constexpr GUID Id = NameUuid("IYnkSimplePathAccess");

    // `allocator` and `reserve` are those that the program gave to CreateYnkShape.
    virtual HRESULT ReserveMemory(int32_t points, int32_t figures, IUnknown* allocator, uint32_t reserve) = 0;
    // A closed figure does not repeat its first point.
    virtual HRESULT AddFigure(const WKSPoint* points, int32_t count, VARIANT_BOOL closed) = 0;
    virtual HRESULT PutExtent(const WKSEnvelope* extent) = 0;
};

struct IYnkShapeFactory : Interface<IYnkShapeFactory> {
    static constexpr GUID Id = NameUuid("IYnkShapeFactory");

    virtual HRESULT CreatePath(IUnknown** path) = 0;  // filled through IYnkSimplePathAccess
    virtual HRESULT CreatePoints(IYnkPoints** points) = 0;
    // A path is filled between these two.
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
};

}  // namespace ZEPH
