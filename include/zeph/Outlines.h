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

struct OutlineVertex {
    WKSPoint point;
    double z, m;  // NaN unless the path uses them
};
// On an ellipse, from the last vertex to the next one.
struct OutlineArc {
    WKSPoint center;
    double semiMajor, semiMinor, rotation;
    VARIANT_BOOL isCounterClockwise, isMinor;  // no more than half of the ellipse
};

// Takes figures of lines and curves.
struct IYnkSimplePathAccess : Interface<IYnkSimplePathAccess> {
    static constexpr GUID Id = Uuid("68F64581-EE9F-5FF2-9083-F51E9C068BC7");

    // `allocator` and `reserve` are those that the program gave to CreateYnkShape.
    virtual HRESULT ReserveMemory(int32_t points, int32_t figures, IUnknown* allocator, uint32_t reserve) = 0;
    // Before any figure: its vertices come with heights, or with measures.
    virtual HRESULT UseHeights() = 0;
    virtual HRESULT UseMeasures() = 0;
    // A whole figure of lines. A closed one does not repeat its first point. Without heights or measures theirs are
    // null.
    virtual HRESULT AddFigure(const WKSPoint* points, const double* zs, const double* ms, int32_t count,
                              VARIANT_BOOL closed) = 0;
    // One with curves, step by step. A closed one comes back to its first vertex before it ends.
    virtual HRESULT MoveTo(const OutlineVertex* start) = 0;
    virtual HRESULT LineTo(const OutlineVertex* to) = 0;
    virtual HRESULT ArcTo(const OutlineVertex* to, const OutlineArc* arc) = 0;
    virtual HRESULT BezierTo(const OutlineVertex* to, const WKSPoint* fromControl, const WKSPoint* toControl) = 0;
    virtual HRESULT CloseFigure() = 0;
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
