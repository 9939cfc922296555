// What the library's own classes ask of one another's geometries. Programs have no use for it.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IEnumSplitPoint;
struct IEnumVertex;
struct IGeometryCollection;
enum class NonSimpleReason : uint32_t;  // Operators.h

struct IGeometryMemoryEstimatorImpl : Interface<IGeometryMemoryEstimatorImpl> {
    static constexpr GUID Id = Uuid("59AED0C7-2B40-4EB6-8B2A-AE88D37D1420");

    virtual HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) = 0;
};

// A raster of the geometry answers for most others without looking closer.
struct IInternalGeometryMethods : Interface<IInternalGeometryMethods> {
    static constexpr GUID Id = Uuid("9FA84F06-83F8-40E1-99AF-24662616A4E9");

    virtual HRESULT AttachRasterFilter() = 0;
    virtual HRESULT ResetRasterFilter() = 0;
    virtual HRESULT QueryRasterHit(IGeometry* geometry, int32_t* hit) = 0;  // 1 inside, 0 outside, -1 cannot tell
    virtual HRESULT RefreshEnvelopeCache() = 0;
    virtual HRESULT QueryRasterRegion(IEnvelope* envelope, double cellWidth, double cellHeight, uint8_t* cells,
                                      int32_t length) = 0;
    virtual HRESULT QueryVertexCheck(NonSimpleReason* reason) = 0;  // what can be seen without the topology
};

struct IMultipointImpl : Interface<IMultipointImpl> {
    static constexpr GUID Id = Uuid("7E135027-29DF-5A82-86AA-53D5389585AF");

    virtual HRESULT IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) = 0;
};

struct IRingImpl : Interface<IRingImpl> {
    static constexpr GUID Id = Uuid("76CC974D-964F-596E-8F3C-95E01BFD3D44");

    virtual HRESULT QueryPointBeside(VARIANT_BOOL rightSide, IPoint* point) = 0;
};

struct IMSegmentationInternal : Interface<IMSegmentationInternal> {
    static constexpr GUID Id = Uuid("174C37FE-19B9-5CA7-9099-BD7B41DE6355");

    virtual HRESULT GetMMonotonicity(uint32_t* monotonicity) = 0;  // see VertexAttributes.h
    virtual HRESULT QueryFirstLastM(double* first, double* last) = 0;
    virtual HRESULT OrientByMs() = 0;
};

struct IPolycurveImpl : Interface<IPolycurveImpl> {
    static constexpr GUID Id = Uuid("CAFB6B3B-9FBC-4FC7-9B5A-0FC9038A7FD6");

    virtual HRESULT GeneralizeWithOption(double maxOffset, VARIANT_BOOL option) = 0;
};

struct IPolycurve3DImpl : Interface<IPolycurve3DImpl> {
    static constexpr GUID Id = Uuid("05E935F6-4A25-44DB-B931-8FFB1DC2DC8F");

    virtual HRESULT SplitAtPoints3D(IEnumVertex* points, VARIANT_BOOL projectOnto, VARIANT_BOOL createParts,
                                    double cutoffDistance, IEnumSplitPoint** splitPoints) = 0;
};

// Fills a polyline or polygon from the parts of others, without making part objects.
struct IGeometryCollectionImpl : Interface<IGeometryCollectionImpl> {
    static constexpr GUID Id = Uuid("6A5EB8AE-2E8B-4EF8-ACF8-7AEC6A549519");

    virtual HRESULT SetFromPartRange(int32_t start, int32_t count, IGeometryCollection* source) = 0;
    virtual HRESULT SetFromPartMask(const uint8_t* partMask, IGeometryCollection* source) = 0;  // a bit per part
    virtual HRESULT SetFromGeometryArray(int32_t count, IGeometry* const* geometries) = 0;
    virtual HRESULT QueryPartPointCounts(int32_t* counts) = 0;
    virtual HRESULT SplitIntoPieces(int32_t count, IGeometry** pieces) = 0;
};

struct IGeometryBagImpl : Interface<IGeometryBagImpl> {
    static constexpr GUID Id = Uuid("37F2672A-CDF5-5788-A6C5-4FB4FBD48697");

    virtual HRESULT ExportBagShape(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) = 0;
    virtual HRESULT ImportBagShape(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) = 0;
};

// Sources and results of buffers, handed over one by one.
struct IGeometricBufferSourceSink : Interface<IGeometricBufferSourceSink> {
    static constexpr GUID Id = Uuid("D21AAA44-D277-4D18-8EDF-D90DEBCA3F40");

    virtual HRESULT NextSource(uint32_t* index, IGeometry** geometry, double* distance) = 0;  // S_FALSE: no more
    virtual HRESULT PutResult(int32_t index, IGeometry* buffer) = 0;
};

// Hands the geometry to a library of outlines: `factory` makes the object, `clip` may leave geometries out.
struct IYnkShape : Interface<IYnkShape> {
    static constexpr GUID Id = Uuid("E2B06600-8462-49FE-B950-CEE4DD977081");

    virtual HRESULT CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                                   IUnknown** shape) = 0;
    virtual HRESULT QueryYnkShapeFlag(VARIANT_BOOL* hasParts) = 0;  // the geometry stands as part objects
};

}  // namespace ZEPH
