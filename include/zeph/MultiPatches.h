// Surfaces in space: buildings, terrain, anything that is made of triangles and rings with heights.
//
// A multipatch has parts: strips, fans and lists of triangles, and rings. An outer ring and the inner rings after it
// are one face with holes; a first ring and the rings after it are one face whose rings nobody has sorted yet. A ring
// that is added behind them joins their face, until PutRingType makes it an outer one. Parts and vertices are edited as
// those of other geometries, through the interfaces of Collections.h; a part that was handed out and changed counts
// once GeometriesChanged is called. With materials, parts cannot be added or removed, but SetGeometryCollection
// replaces them all, and the materials go.
//
// Unlike that of other geometries, ReadShape needs to know how long the buffer is: `bytesRead` begins as its length.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IPolygon;
struct IRing;

enum class MultiPatchPartType : int32_t {
    TriangleStrip = 0,
    TriangleFan = 1,
    OuterRing = 2,
    InnerRing = 3,
    FirstRing = 4,
    Ring = 5,
    Triangles = 6,
};

// Values join to masks.
enum class MultiPatchRingType : uint32_t {
    FirstRing = 4,
    Ring = 8,
    OuterRing = 16,
    InnerRing = 32,
};

struct IMultiPatch : Interface<IMultiPatch, IGeometry> {
    static constexpr GUID Id = Uuid("F3C041C8-AE4D-11D2-9C93-00C04FB17838");

    // The ring whose face the given ring belongs to.
    virtual HRESULT FindBeginningRing(IRing* ring, IRing** beginning) = 0;
    virtual HRESULT GetBeginningRingCount(uint32_t ringTypes, int32_t* count) = 0;
    virtual HRESULT QueryBeginningRings(uint32_t ringTypes, int32_t count, IRing** rings) = 0;
    virtual HRESULT GetFollowingRingCount(IRing* beginning, int32_t* count) = 0;
    virtual HRESULT QueryFollowingRings(IRing* beginning, int32_t count, IRing** rings) = 0;
    virtual HRESULT GetRingType(IRing* ring, VARIANT_BOOL* isBeginning, MultiPatchRingType* type) = 0;
    virtual HRESULT PutRingType(IRing* ring, MultiPatchRingType type) = 0;  // S_FALSE: there is no such ring
};

// The footprint is the polygon that the surface covers when seen from above. It is kept until the surface changes.
struct IMultiPatch2 : Interface<IMultiPatch2, IMultiPatch> {
    static constexpr GUID Id = Uuid("292B91DF-0E21-4489-9F14-CE2C96E9A777");

    virtual HRESULT GetEnvelopeFootprint(IGeometry** rectangle) = 0;
    virtual HRESULT InvalidateFootprint() = 0;
    virtual HRESULT PutFootprint(IGeometry* polygon) = 0;
};

// For a part or vertex that does not exist, the answer is 0.
struct IGeneralMultiPatchInfo : Interface<IGeneralMultiPatchInfo> {
    static constexpr GUID Id = Uuid("69656158-701D-408C-8B6A-A0B4C012C843");

    virtual HRESULT GetVertexCount(int32_t* count) = 0;
    virtual HRESULT GetPartCount(int32_t* count) = 0;
    virtual HRESULT GetMCount(int32_t* count) = 0;
    virtual HRESULT GetNormalCount(int32_t* count) = 0;
    virtual HRESULT GetTextureCoordinateCount(int32_t* count) = 0;
    virtual HRESULT GetIDCount(int32_t* count) = 0;
    virtual HRESULT GetMaterialCount(int32_t* count) = 0;
    virtual HRESULT GetPartVertexCount(int32_t part, int32_t* count) = 0;
    virtual HRESULT GetPartType(int32_t part, MultiPatchPartType* type) = 0;
    virtual HRESULT GetPartPriority(int32_t part, int32_t* priority) = 0;
    virtual HRESULT GetPartMaterial(int32_t part, int32_t* material) = 0;  // -1: none; 0 if no part has any
    virtual HRESULT QueryPartVertex(int32_t part, int32_t vertex, WKSPointZ* position) = 0;
    virtual HRESULT GetPartVertexM(int32_t part, int32_t vertex, double* m) = 0;
    virtual HRESULT QueryPartNormal(int32_t part, int32_t vertex, IVector3D* normal) = 0;
    virtual HRESULT GetPartTextureCoordinateCount(int32_t part, int32_t* count) = 0;
    virtual HRESULT QueryPartTextureCoordinate(int32_t part, int32_t index, WKSPoint* coordinate) = 0;
    virtual HRESULT GetPartVertexID(int32_t part, int32_t vertex, int32_t* id) = 0;
    virtual HRESULT GetPartColor(int32_t part, int32_t* color) = 0;  // red in the lowest byte, then green and blue
    virtual HRESULT GetPartTransparency(int32_t part, int32_t* transparency) = 0;
    virtual HRESULT IsPartCulled(int32_t part, VARIANT_BOOL* culled) = 0;  // its back faces are not drawn
    virtual HRESULT HasPartTexture(int32_t part, VARIANT_BOOL* hasTexture) = 0;
    virtual HRESULT GetPartTextureHeight(int32_t part, int32_t* height) = 0;  // in pixels
    virtual HRESULT GetPartTextureWidth(int32_t part, int32_t* width) = 0;
    virtual HRESULT GetPartTextureChannels(int32_t part, int32_t* bytesPerPixel) = 0;
    virtual HRESULT GetPartTexturePixel(int32_t part, int32_t row, int32_t column, uint32_t* pixel) = 0;
};

// Walls over a polyline, polygon or envelope, and for areas floor and roof. The multipatch keeps its spatial reference.
// Polygons are simplified first, which leaves nothing of an upright one, unless they are known to be simple
// (`PutIsKnownSimple`).
struct IConstructMultiPatch : Interface<IConstructMultiPatch> {
    static constexpr GUID Id = Uuid("51CDE393-03B4-11D4-9F56-00C04F6BDF0D");

    virtual HRESULT ExtrudeBetweenHeights(double fromZ, double toZ, IGeometry* geometry) = 0;
    virtual HRESULT ExtrudeToHeight(double toZ, IGeometry* geometry) = 0;  // from the geometry's own heights
    virtual HRESULT ExtrudeBetweenSurfaces(IUnknown* base, IUnknown* top, IGeometry* geometry) = 0;  // see Surfaces.h
    virtual HRESULT ExtrudeAlongLine(ILine* line, IGeometry* geometry) = 0;          // its heights are floor and roof
    virtual HRESULT ExtrudeAlongVector(IVector3D* vector, IGeometry* geometry) = 0;  // a level one: no walls
    virtual HRESULT ExtrudeByHeight(double height, IGeometry* geometry) = 0;
};

// The same from the geometry environment. Points become a polyline of upright lines, all others a new multipatch.
struct IExtrude : Interface<IExtrude> {
    static constexpr GUID Id = Uuid("D4766653-CDE6-5A4B-A479-5F69D52E2D7D");

    virtual HRESULT ExtrudeBetweenHeights(double fromZ, double toZ, IGeometry* geometry, IGeometry** result) = 0;
    virtual HRESULT ExtrudeToHeight(double toZ, IGeometry* geometry, IGeometry** result) = 0;
    virtual HRESULT ExtrudeBetweenSurfaces(IUnknown* base, IUnknown* top, IGeometry* geometry, IGeometry** result) = 0;
    virtual HRESULT ExtrudeAlongLine(ILine* line, IGeometry* geometry, IGeometry** result) = 0;
    virtual HRESULT ExtrudeAlongVector(IVector3D* vector, IGeometry* geometry, IGeometry** result) = 0;
    virtual HRESULT ExtrudeByHeight(double height, IGeometry* geometry, IGeometry** result) = 0;
};

struct IExtrude2 : Interface<IExtrude2, IExtrude> {
    static constexpr GUID Id = Uuid("3E97D0EC-76C3-57F9-890C-4474C8E26A43");

    // For multipatches that this thread makes from now on: they get no floor.
    virtual HRESULT PutOmitFloors(VARIANT_BOOL omit) = 0;
    virtual HRESULT GetOmitFloors(VARIANT_BOOL* omit) = 0;
};

// Normals and texture coordinates that ride in the M of a vertex. Both fit into one value.
struct IEncode3DProperties : Interface<IEncode3DProperties> {
    static constexpr GUID Id = Uuid("2DBD8C9D-F2AB-59ED-A393-DFEF919C2634");

    virtual HRESULT PackNormal(IVector3D* normal, double* m) = 0;
    virtual HRESULT UnpackNormal(double m, IVector3D* normal, VARIANT_BOOL* found) = 0;
    virtual HRESULT PackTextureCoordinate(double u, double v, double* m) = 0;  // between -1 and 2
    virtual HRESULT UnpackTextureCoordinate(double m, double* u, double* v, VARIANT_BOOL* found) = 0;
};

struct ITextureAware : Interface<ITextureAware> {
    static constexpr GUID Id = Uuid("E433A193-CEB0-11D3-9F50-00C04F6BDF0D");

    virtual HRESULT GetTextureAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT PutTextureAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT GetTextureDimension(int32_t* dimension) = 0;  // 2, 4 or 6
    virtual HRESULT PutTextureDimension(int32_t dimension) = 0;
    virtual HRESULT HasValidTextures(VARIANT_BOOL* valid) = 0;
    virtual HRESULT RequireTextures() = 0;  // fails when there are none
};

struct INormalAware : Interface<INormalAware> {
    static constexpr GUID Id = Uuid("E433A194-CEB0-11D3-9F50-00C04F6BDF0D");

    virtual HRESULT GetNormalAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT PutNormalAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT HasValidNormals(VARIANT_BOOL* valid) = 0;
    virtual HRESULT RequireNormals() = 0;
};

// The triangles of a multipatch, as its parts.
inline constexpr GeometryDimension kSurfacePartDimension{5};  // of strips, fans and lists of triangles

struct ITriangleStrip : Interface<ITriangleStrip, IGeometry> {
    static constexpr GUID Id = Uuid("A532932F-26A6-11D4-9F5E-00C04F6BDF0D");
};
struct ITriangleFan : Interface<ITriangleFan, IGeometry> {
    static constexpr GUID Id = Uuid("A5329330-26A6-11D4-9F5E-00C04F6BDF0D");
};
struct ITriangles : Interface<ITriangles, IGeometry> {
    static constexpr GUID Id = Uuid("5100F09F-CF23-11D5-9FA1-00C04F6BDF0D");
};

struct ILinePolygonHelper : Interface<ILinePolygonHelper> {
    static constexpr GUID Id = Uuid("C7AC18FB-782E-47F1-A9BC-CF7953DDA963");

    // The polygon as triangles. S_FALSE without a result: it has curves, or cannot be triangulated. A multipatch that
    // the pointer holds is released first.
    virtual HRESULT TriangulateToMultiPatch(IPolygon* polygon, IMultiPatch** multiPatch, VARIANT_BOOL* done) = 0;
};

// What the library's own classes ask of a multipatch. Materials are named by their number.
struct IMultiPatchImpl : Interface<IMultiPatchImpl> {
    static constexpr GUID Id = Uuid("1700FBB1-F159-44D7-9C2D-E71870B33A2D");

    virtual HRESULT HasMaterialName(int32_t material, VARIANT_BOOL* hasName) = 0;
    virtual HRESULT GetMaterialName(int32_t material, BSTR* name) = 0;
    virtual HRESULT GetMaterialRecordCount(int32_t material, uint32_t* count) = 0;
    virtual HRESULT GetMaterialRecordKinds(int32_t material, int32_t count, uint32_t* kinds) = 0;
    // A shape buffer with other materials in the place of the multipatch's own; `materials` may be null.
    virtual HRESULT WriteShapeWithMaterials(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written,
                                            int64_t materialsLength, const uint8_t* materials) = 0;
    // Whether streams and shape buffers get textures as JPEG images where the materials ask for them, and smaller ones
    // where the thread does. It is so at first. IZEPHShape3::WriteShapeEx always leaves textures as they are.
    virtual HRESULT PutCompressTextures(VARIANT_BOOL compress) = 0;
    virtual HRESULT GetCompressTextures(VARIANT_BOOL* compress) = 0;
};

// How this thread writes textures into streams and shape buffers.
struct ITexturePersistenceProperties : Interface<ITexturePersistenceProperties> {
    static constexpr GUID Id = Uuid("E46BC8FF-56CA-4F70-A4A4-70F7BE5F5B2B");

    virtual HRESULT PutDownsampleTextures(VARIANT_BOOL downsample) = 0;  // VARIANT_TRUE and no other value
    virtual HRESULT GetDownsampleTextures(VARIANT_BOOL* downsample) = 0;
    virtual HRESULT PutTextureScale(double scale) = 0;  // 1 to 10: sides from 65 pixels on are divided by it
    virtual HRESULT GetTextureScale(double* scale) = 0;
};

}  // namespace ZEPH
