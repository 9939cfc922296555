// Geometries as bytes: shape buffers, well-known binary, and records for drawing.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

// A shape buffer begins with a type word, whose low byte is a number for the kind. Kinds from 50 on have these bits
// above it; of the others the number alone tells what they hold, such as 10 for lines with heights. Numbers are
// little-endian. Missing values, and the coordinates of an empty point, are the lowest finite double. Parts of one
// vertex are left out.
enum ShapeModifier : uint32_t {
    ShapeHasZs = 0x80000000,
    ShapeHasMs = 0x40000000,
    ShapeHasCurves = 0x20000000,
    ShapeHasIDs = 0x10000000,
};

enum ShapeExportFlags : uint32_t {
    ShapeExportDefaults = 0,
    ShapeExportWithoutCurves = 0x2,      // arcs become lines of at most 10 degrees
    ShapeExportCurvesByDeviation = 0x4,  // curves become lines that stray by at most 100 XY tolerances
    ShapeExportKeepNaN = 0x8,
    ShapeExportWithoutZs = 0x10,
    ShapeExportWithoutMs = 0x20,
    ShapeExportWithoutIDs = 0x40,
    ShapeExportStoredCurves = 0x400,  // curve records are copied as they are
};

enum ShapeImportFlags : uint32_t {
    ShapeImportDefaults = 0,  // the geometry counts as simple
    ShapeImportNotSimple = 0x2,
    ShapeImportKeepBuffer = 0x4,     // the caller keeps the bytes unchanged while the geometry lives on them
    ShapeImportSinglePoint = 0x200,  // a polyline or polygon may have no more than one vertex
};

// Reading without a length trusts the buffer to be whole: use ReadShapeEx for bytes from outside.
struct IZEPHShape : Interface<IZEPHShape> {
    static constexpr GUID Id = Uuid("7B91FF70-53A9-11D0-A8F3-00608C85EDE5");

    virtual HRESULT QueryShapeType(uint32_t* type, uint32_t* modifiers) = 0;  // of the buffer last written
    virtual HRESULT QueryShapeSize(uint32_t* size) = 0;
    virtual HRESULT QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) = 0;
    virtual HRESULT ReadShape(uint32_t* bytesRead, const uint8_t* buffer) = 0;
    virtual HRESULT ReadShapeFlag2(uint32_t* bytesRead, const uint8_t* buffer) = 0;
    virtual HRESULT ReadShapeFlag4(uint32_t* bytesRead, const uint8_t* buffer) = 0;
    // `size` is the room in the buffer, then the bytes written. Of a type word, the modifiers count: 10 | ShapeHasZs.
    virtual HRESULT WriteShape(uint32_t* size, uint8_t* buffer) = 0;
    virtual HRESULT WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) = 0;
    // Where the values of one modifier begin in the buffer last written; -1 when it has none.
    virtual HRESULT QueryModifierOffset(uint32_t modifier, int32_t* offset) = 0;
};

struct IZEPHShape2 : Interface<IZEPHShape2, IZEPHShape> {
    static constexpr GUID Id = Uuid("C90EE28C-01AF-11D4-9F6C-00C04F6BDD7F");

    virtual HRESULT QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) = 0;
    virtual HRESULT WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) = 0;
    virtual HRESULT ReadShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer) = 0;
};

struct IZEPHShape3 : Interface<IZEPHShape3, IZEPHShape2> {
    static constexpr GUID Id = Uuid("26629270-93DC-41EB-BC9E-F6E4E3B9D2DA");

    // Without a buffer and length, `written` tells the size needed. The counts may be null.
    virtual HRESULT WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) = 0;
    virtual HRESULT ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) = 0;
};

// What is read counts as simple, and the buffer as whole: CreateGeometryFromWkbVariant (GeometryEnvironment.h) reads
// bytes that come from outside. If the geometry may cross itself, call Simplify. It keeps its spatial reference: put
// one before you project or compare it.
struct IWkb : Interface<IWkb> {
    static constexpr GUID Id = Uuid("8D9097EE-2F7C-11D1-833B-0000F8775BE9");

    virtual HRESULT QueryWkbSize(uint32_t* size) = 0;  // lines and areas must be known to be simple: call Simplify
    virtual HRESULT WriteWkb(uint32_t* size, uint8_t* buffer) = 0;  // room for QueryWkbSize bytes
    virtual HRESULT ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) = 0;
};

// No segment has a binary form of its own.
struct IWkbSegment : Interface<IWkbSegment> {
    static constexpr GUID Id = Uuid("24FA8448-569E-5063-A5A3-57D4BD17C4B6");

    virtual HRESULT Unused3() { return E_NOTIMPL; }
    virtual HRESULT Unused4() { return E_NOTIMPL; }
    virtual HRESULT Unused5() { return E_NOTIMPL; }
};

// Records of integer points for drawing. Without a transformation coordinates are rounded.
struct IWin32Shape : Interface<IWin32Shape> {
    static constexpr GUID Id = Uuid("C1F45030-5836-11D0-A8F5-00608C85EDE5");

    // `size` is the room in the buffer, then the bytes written. A multipoint, polyline, polygon or multipatch that
    // needs more room puts a new block in place of the caller's, to be freed with CoTaskMemFree; all others take up to
    // 552 bytes without looking. Only polylines and polygons look at the clip geometry, turn the rings of areas with
    // curves one way with `orient`, and cut large areas into trapezoids with `dice`, which tells whether they did.
    virtual HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                                    VARIANT_BOOL orient, VARIANT_BOOL* dice) = 0;
};

struct IWin32Shape2 : Interface<IWin32Shape2, IWin32Shape> {
    static constexpr GUID Id = Uuid("AB5EB1E9-90CC-11D4-9F6A-00C04F6BDF0D");

    virtual HRESULT QueryWin32ShapeToFill(VARIANT_BOOL fill, ITransformation* display, IGeometry* clip, uint32_t* size,
                                          uint8_t** buffer, VARIANT_BOOL orient, VARIANT_BOOL* dice) = 0;
};

// The arrays of a shape buffer without its header: part starts, points, then Zs, Ms and IDs. `size` is the room in the
// buffer, then the bytes written; when `allocated` comes back true, the buffer is a new block, to be freed with
// CoTaskMemFree. A multipatch lends its own arrays instead, until it changes.
struct IOpenGLShape : Interface<IOpenGLShape> {
    static constexpr GUID Id = Uuid("38BAF9F1-DE64-11D3-9F51-00C04F6BDF0D");

    virtual HRESULT QueryArraysSize(uint32_t* size) = 0;
    virtual HRESULT QueryArrays(uint32_t* modifiers, int32_t* partCount, int32_t* pointCount, uint8_t** buffer,
                                uint32_t* size, VARIANT_BOOL* allocated) = 0;
};

struct TriangleZ {
    WKSPointZ corners[3];
};

// Hands out its triangles as IOpenGLShape its arrays. Seen from outside, those of extruded bodies run clockwise, as
// exterior rings do.
struct ITriangulatedShape : Interface<ITriangulatedShape> {
    static constexpr GUID Id = Uuid("8C5C57D0-29C7-4AFD-96EE-6A0A573252AA");

    virtual HRESULT QueryTrianglesSize(uint32_t* size) = 0;  // in bytes
    virtual HRESULT QueryTriangles(int32_t* triangleCount, TriangleZ** triangles, uint32_t* size,
                                   VARIANT_BOOL* allocated) = 0;
};

// One record per vertex. Azimuths are degrees clockwise from +Y, -1 where the part begins or ends, and -360 for a
// segment without length.
struct NetworkVertex {
    double x, y;
    uint16_t lastInPart;
    int32_t part;
    double distance;  // along the polyline, gaps left out
    double inAzimuth, outAzimuth;
    int32_t vertex;
};
static_assert(sizeof(NetworkVertex) == 56);

struct NetworkVertexZ {
    double x, y, z;
    uint16_t lastInPart;
    int32_t part;
    double distance;  // in space
    double inAzimuth, outAzimuth;
    double inSlope, outSlope;  // degrees above the horizontal
    int32_t vertex;
};

struct INetworkShape : Interface<INetworkShape> {
    static constexpr GUID Id = Uuid("7324E79C-E452-4797-AB8F-B4D0C4181F0A");

    virtual HRESULT GetNetworkShape(NetworkVertex* vertices) = 0;  // room for every vertex
};

struct INetworkShape3D : Interface<INetworkShape3D> {
    static constexpr GUID Id = Uuid("4CF48287-174A-492C-AAF3-C627A172F412");

    virtual HRESULT GetNetworkShape3D(NetworkVertexZ* vertices) = 0;
};

}  // namespace ZEPH
