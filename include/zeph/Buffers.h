// Buffers of many geometries at a time, with a choice of sides, ends and units. One geometry buffers itself too: see
// ITopologicalOperator.

#pragma once

#include "zeph/GeometryInternals.h"

namespace ZEPH {

struct IDoubleArray;
struct IEnumGeometry;
struct IGeometryCollection;
struct IIntegerList;
struct IUnit;

// Asked while a long run works; FALSE stops it. Inputs are buffered dimension by dimension, beginning with the first
// one's.
struct IBufferProgress : Interface<IBufferProgress> {
    static constexpr GUID Id = NameUuid("IBufferProgress");

    virtual HRESULT Progress(int32_t position, int32_t total, VARIANT_BOOL* goOn) = 0;       // after each dimension
    virtual HRESULT StartSequence(int32_t steps, int32_t reserved, VARIANT_BOOL* goOn) = 0;  // before each
    // Of a dimension's inputs; again with the same figures while one of them takes long. A total of 0 is not known yet.
    virtual HRESULT StepsCompleted(int32_t steps, int32_t total, VARIANT_BOOL* goOn) = 0;
};

struct IBufferConstruction : Interface<IBufferConstruction> {
    static constexpr GUID Id = NameUuid("IBufferConstruction");

    // The buffer of each input that is not empty, dimension by dimension: a source and sink tells whose they are. They
    // end at the XY domain of their spatial reference.
    virtual HRESULT ConstructBuffers(IEnumGeometry* inputs, double distance, IGeometryCollection* outputs) = 0;
    virtual HRESULT ConstructBuffersFromSource(IGeometricBufferSourceSink* sourceSink) = 0;
    virtual HRESULT ConstructBuffersByDistances(IEnumGeometry* inputs, IDoubleArray* distances,
                                                IGeometryCollection* outputs) = 0;
    // In the plane, on both sides and with round ends, whatever the options say. No multipatches.
    virtual HRESULT Buffer(IGeometry* geometry, double distance, IGeometry** buffer) = 0;
    virtual HRESULT LoggedGeometryIds(IIntegerList** ids) = 0;  // of inputs that a run has complained about
};

enum class BufferSide : int32_t { Left = 0, Right = 1, Full = 2 };  // of lines
enum class BufferEnd : int32_t { Flat = 0, Round = 1 };

struct IBufferConstructionProperties : Interface<IBufferConstructionProperties> {
    static constexpr GUID Id = NameUuid("IBufferConstructionProperties");

    virtual HRESULT GetProgressCallback(IBufferProgress** progress) = 0;
    virtual HRESULT PutProgressCallback(IBufferProgress* progress) = 0;
    // Several buffers of each input: every offset is added to its distance in turn.
    virtual HRESULT GetDistanceOffsets(IDoubleArray** offsets) = 0;
    virtual HRESULT PutDistanceOffsets(IDoubleArray* offsets) = 0;
    virtual HRESULT GetDistanceUnit(IUnit** unit) = 0;  // null: that of the coordinates, or metres on the globe
    virtual HRESULT PutDistanceUnit(IUnit* unit) = 0;
    virtual HRESULT GetSideOption(BufferSide* side) = 0;
    virtual HRESULT PutSideOption(BufferSide side) = 0;
    virtual HRESULT GetAreaOptionFlag(VARIANT_BOOL* outsideOnly) = 0;  // each polygon without itself; others stay
    virtual HRESULT PutAreaOptionFlag(VARIANT_BOOL outsideOnly) = 0;
    virtual HRESULT GetEndOption(BufferEnd* end) = 0;
    virtual HRESULT PutEndOption(BufferEnd end) = 0;
    virtual HRESULT GetTrueCurves(VARIANT_BOOL* trueCurves) = 0;
    virtual HRESULT PutTrueCurves(VARIANT_BOOL trueCurves) = 0;
    virtual HRESULT GetChordHeight(double* height) = 0;  // of arcs over their lines; 0 or less: by the distance
    virtual HRESULT PutChordHeight(double height) = 0;   // in the unit of the distances
    virtual HRESULT GetDissolveBuffers(VARIANT_BOOL* dissolve) = 0;
    virtual HRESULT PutDissolveBuffers(VARIANT_BOOL dissolve) = 0;
    virtual HRESULT GetExplodeBuffers(VARIANT_BOOL* explode) = 0;  // a polygon for each outer ring
    virtual HRESULT PutExplodeBuffers(VARIANT_BOOL explode) = 0;
};

struct IBufferConstructionProperties2 : Interface<IBufferConstructionProperties2, IBufferConstructionProperties> {
    static constexpr GUID Id = NameUuid("IBufferConstructionProperties2");

    // On the globe: distances are in metres, unless another unit is put. Lines of the input are straight on its map.
    virtual HRESULT GetGeodesic(VARIANT_BOOL* geodesic) = 0;
    virtual HRESULT PutGeodesic(VARIANT_BOOL geodesic) = 0;
};

}  // namespace ZEPH
