// Buffers of one or many geometries, with the choices that ITopologicalOperator leaves out.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IDoubleArray;
struct IEnumGeometry;
struct IGeometryCollection;
struct IIntegerList;
struct IUnit;

enum class BufferSide : int32_t { Left = 0, Right = 1, Full = 2 };  // of lines, in their direction
enum class BufferEnd : int32_t { Flat = 0, Round = 1 };

// Asked while buffers are made. VARIANT_FALSE in `goOn` ends the work with GEOMETRY_E_CANCELLED.
struct IBufferProgress : Interface<IBufferProgress> {
    static constexpr GUID Id = NameUuid("IBufferProgress");

    virtual HRESULT Progress(int32_t position, int32_t total, VARIANT_BOOL* goOn) = 0;
    virtual HRESULT StartSequence(int32_t sequence, int32_t steps, VARIANT_BOOL* goOn) = 0;
    virtual HRESULT StepsCompleted(int32_t sequence, int32_t steps, VARIANT_BOOL* goOn) = 0;
};

// Where geometries come from and buffers go to. IDs are the source's own.
struct IGeometricBufferSourceSink : Interface<IGeometricBufferSourceSink> {
    static constexpr GUID Id = NameUuid("IGeometricBufferSourceSink");

    virtual HRESULT NextInput(int32_t* id, IGeometry** geometry, double* distance) = 0;  // null: no more
    virtual HRESULT PutResult(int32_t id, IGeometry* buffer) = 0;                        // -1: dissolved from several
};

// Buffers are added to the outputs. One object does one thing at a time.
struct IBufferConstruction : Interface<IBufferConstruction> {
    static constexpr GUID Id = NameUuid("IBufferConstruction");

    virtual HRESULT ConstructBuffers(IEnumGeometry* inputs, double distance, IGeometryCollection* outputs) = 0;
    virtual HRESULT ConstructBuffersFromSource(IGeometricBufferSourceSink* source) = 0;
    virtual HRESULT ConstructBuffersByDistances(IEnumGeometry* inputs, IDoubleArray* distances,
                                                IGeometryCollection* outputs) = 0;  // one for each input
    virtual HRESULT Buffer(IGeometry* geometry, double distance, IGeometry** buffer) = 0;
    virtual HRESULT LoggedGeometryIds(IIntegerList** ids) = 0;  // null when none have been logged
};

struct IBufferConstructionProperties : Interface<IBufferConstructionProperties> {
    static constexpr GUID Id = NameUuid("IBufferConstructionProperties");

    virtual HRESULT GetProgressCallback(IBufferProgress** progress) = 0;
    virtual HRESULT PutProgressCallback(IBufferProgress* progress) = 0;
    virtual HRESULT GetDistanceOffsets(IDoubleArray** offsets) = 0;  // a buffer for each, added to the distance
    virtual HRESULT PutDistanceOffsets(IDoubleArray* offsets) = 0;
    virtual HRESULT GetDistanceUnit(IUnit** unit) = 0;  // null: that of the data
    virtual HRESULT PutDistanceUnit(IUnit* unit) = 0;
    virtual HRESULT GetSideOption(BufferSide* side) = 0;
    virtual HRESULT PutSideOption(BufferSide side) = 0;
    virtual HRESULT GetAreaOptionFlag(VARIANT_BOOL* flag) = 0;  // a buffer of a polygon leaves the polygon out
    virtual HRESULT PutAreaOptionFlag(VARIANT_BOOL flag) = 0;
    virtual HRESULT GetEndOption(BufferEnd* end) = 0;
    virtual HRESULT PutEndOption(BufferEnd end) = 0;
    virtual HRESULT GetTrueCurves(VARIANT_BOOL* trueCurves) = 0;  // arcs stay arcs, and do not become lines
    virtual HRESULT PutTrueCurves(VARIANT_BOOL trueCurves) = 0;
    virtual HRESULT GetChordHeight(double* height) = 0;  // how far these lines may stray; not positive: chosen
    virtual HRESULT PutChordHeight(double height) = 0;
    virtual HRESULT GetDissolveBuffers(VARIANT_BOOL* dissolve) = 0;  // those that overlap become one
    virtual HRESULT PutDissolveBuffers(VARIANT_BOOL dissolve) = 0;
    virtual HRESULT GetExplodeBuffers(VARIANT_BOOL* explode) = 0;  // then a polygon for each outer ring
    virtual HRESULT PutExplodeBuffers(VARIANT_BOOL explode) = 0;
};

struct IBufferConstructionProperties2 : Interface<IBufferConstructionProperties2, IBufferConstructionProperties> {
    static constexpr GUID Id = NameUuid("IBufferConstructionProperties2");

    virtual HRESULT GetGeodesic(VARIANT_BOOL* geodesic) = 0;
    virtual HRESULT PutGeodesic(VARIANT_BOOL geodesic) = 0;
};

}  // namespace ZEPH
