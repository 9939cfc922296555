// What a program that draws or tessellates brings to IYnkShape: a factory of its own shapes, which geometries fill.

#pragma once

#include "zeph/Coordinates.h"
#include "zeph/Types.h"

namespace ZEPH {

// Takes single points.
struct IYnkPoints : Interface<IYnkPoints> {
    static constexpr GUID Id = Uuid("DEEAFF8D-822D-5D9C-BD02-8A7D4E71C365");

    virtual HRESULT UseZs() = 0;  // before any point: all of them come with heights
    virtual HRESULT AddPoints(const WKSPoint* points, int32_t count) = 0;
    virtual HRESULT AddPointZs(const WKSPointZ* points, int32_t count) = 0;
};

// Takes figures of straight lines.
struct IYnkSimplePathAccess : Interface<IYnkSimplePathAccess> {
    static constexpr GUID Id = Uuid("68F64581-EE9F-5FF2-9083-F51E9C068BC7");

    // `allocator` and `reserve` are those that the program gave to CreateYnkShape.
    virtual HRESULT ReserveMemory(int32_t points, int32_t figures, IUnknown* allocator, uint32_t reserve) = 0;
    // A closed figure does not repeat its first point.
    virtual HRESULT AddFigure(const WKSPoint* points, int32_t count, VARIANT_BOOL closed) = 0;
    virtual HRESULT PutExtent(const WKSEnvelope* extent) = 0;
};

// Takes the shapes of a surface, one for each face.
struct IYnkShapeList : Interface<IYnkShapeList> {
    static constexpr GUID Id = Uuid("D9BBDBCD-10DC-50EE-A93F-B7013C17EBCE");

    virtual HRESULT AddShape(IUnknown* shape) = 0;
};

struct IYnkShapeFactory : Interface<IYnkShapeFactory> {
    static constexpr GUID Id = Uuid("070EAD60-92A5-5BC2-A54F-8F790E644FE1");

    virtual HRESULT CreatePath(IUnknown** path) = 0;  // filled through IYnkSimplePathAccess
    virtual HRESULT CreatePoints(IYnkPoints** points) = 0;
    // Paths are filled between these two.
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
    virtual HRESULT CreateList(IYnkShapeList** list) = 0;
};

}  // namespace ZEPH
