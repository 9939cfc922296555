// Walks over the vertices and segments of a geometry, along a curve, and over the members of a bag.
//
// Next answers S_FALSE after the last element. After a reset the first step hands out the element where the
// enumerator stands.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct ICurve;
struct ISegment;

struct IEnumVertex : Interface<IEnumVertex> {
    static constexpr GUID Id = Uuid("1FCAB667-2110-517D-A4CD-1D04E106E82B");

    virtual HRESULT Next(IPoint** point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT QueryNext(IPoint* point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT Previous(IPoint** point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT QueryPrevious(IPoint* point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT NextInPart(IPoint** point, int32_t* vertexIndex) = 0;  // after the last comes the first
    virtual HRESULT QueryNextInPart(IPoint* point, int32_t* vertexIndex) = 0;
    virtual HRESULT Skip(int32_t count) = 0;  // backwards when negative
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumVertex** copy) = 0;
    virtual HRESULT ResetToEnd() = 0;
    virtual HRESULT SetAt(int32_t partIndex, int32_t vertexIndex) = 0;
    virtual HRESULT IsLastInPart(VARIANT_BOOL* isLast) = 0;
    // These change the geometry itself.
    virtual HRESULT PutX(double x) = 0;
    virtual HRESULT PutY(double y) = 0;
    virtual HRESULT PutZ(double z) = 0;
    virtual HRESULT PutM(double m) = 0;
    virtual HRESULT PutID(int32_t id) = 0;
    virtual HRESULT PutAttribute(VertexAttributeType type, double value) = 0;
};

struct IEnumVertex2 : Interface<IEnumVertex2, IEnumVertex> {
    static constexpr GUID Id = Uuid("6B8ACC23-2AAA-5C66-8EC7-EDDFBDE5B13C");

    virtual HRESULT QueryNextWKSPoint(WKSPoint* point, int32_t* partIndex, int32_t* vertexIndex) = 0;
};

// The points where a curve was split, along it: not in the order of the distances or points that a caller has given.
// After splits by ratios, distances are ratios too.
struct IEnumSplitPoint : Interface<IEnumSplitPoint, IEnumVertex> {
    static constexpr GUID Id = Uuid("7476B3AB-0E34-57C3-9A6B-83E1B0320CDD");

    virtual HRESULT NextSplitPoint(IPoint** point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT PreviousSplitPoint(IPoint** point, int32_t* partIndex, int32_t* vertexIndex) = 0;
    virtual HRESULT HasSplitPoints(VARIANT_BOOL* hasSplitPoints) = 0;
    virtual HRESULT GetDistance(double* distance) = 0;  // along the curve
    virtual HRESULT QueryAttributes(VertexAttributeRecord* attributes) = 0;
    virtual HRESULT GetM(double* m) = 0;
    virtual HRESULT GetZ(double* z) = 0;
    virtual HRESULT GetID(int32_t* id) = 0;
};

// The positions on a curve that are nearest to a point. A marked one tells that all up to the next position is just as
// near.
struct IEnumPointAndDistance : Interface<IEnumPointAndDistance, IEnumVertex> {
    static constexpr GUID Id = Uuid("B5F38EF1-563E-5A4A-B8B1-0C3CB8310EFB");

    virtual HRESULT IsPreviousMarked(VARIANT_BOOL* isMarked) = 0;
    virtual HRESULT IsMarked(VARIANT_BOOL* isMarked) = 0;
    virtual HRESULT IsRightSide(VARIANT_BOOL* isRightSide) = 0;
    virtual HRESULT GetDistanceAlong(double* distance) = 0;
};

struct SegmentEnumRecord {
    int32_t partIndex;
    int32_t segmentIndex;  // within the part
    int32_t globalIndex;   // within the geometry
    VARIANT_BOOL lastInPart;
    ISegment* segment;  // the caller releases it
};

struct IEnumSegment : Interface<IEnumSegment> {
    static constexpr GUID Id = Uuid("24B47F30-2416-513D-B0D1-8C6384D421FE");

    virtual HRESULT NextRecord(SegmentEnumRecord* record) = 0;
    virtual HRESULT Next(ISegment** segment, int32_t* partIndex, int32_t* segmentIndex) = 0;
    virtual HRESULT Skip(int32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumSegment** copy) = 0;
    virtual HRESULT ResetToEnd() = 0;
    virtual HRESULT Previous(ISegment** segment, int32_t* partIndex, int32_t* segmentIndex) = 0;
    virtual HRESULT SetAt(int32_t partIndex, int32_t segmentIndex) = 0;
    virtual HRESULT NextInPartRecord(SegmentEnumRecord* record) = 0;  // after the last comes the first
    virtual HRESULT NextInPart(ISegment** segment, int32_t* segmentIndex) = 0;
    virtual HRESULT IsLastInPart(VARIANT_BOOL* isLast) = 0;
    // True when the next step overwrites the segment just handed out; clone it to keep it.
    virtual HRESULT ReusesSegments(VARIANT_BOOL* reuses) = 0;
};

enum CurveStopOptions : uint32_t {
    StopWherePartsBegin = 1,
    StopWherePartsEnd = 2,
};

enum class CurveStopReason : int32_t {
    None = 0,
    PartBegins = 1,
    PartEnds = 2,
    BeyondEnd = 4,
};

// A position that moves along a curve.
struct IEnumCurve : Interface<IEnumCurve> {
    static constexpr GUID Id = Uuid("1CA56440-9B3F-5851-8AFD-8ED7D34BB899");

    virtual HRESULT Clone(IEnumCurve** copy) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT MoveTo(double distance) = 0;
    virtual HRESULT GetSegment(ISegment** segment) = 0;
    virtual HRESULT GetDistanceInSegment(double* distance) = 0;
    virtual HRESULT GetDistanceAlong(double* distance) = 0;
    virtual HRESULT GetPartIndex(int32_t* partIndex) = 0;
    virtual HRESULT GetSegmentIndex(int32_t* segmentIndex) = 0;
    virtual HRESULT GetStopReason(CurveStopReason* reason) = 0;  // of the last move
    virtual HRESULT PutStopOptions(uint32_t options) = 0;
    virtual HRESULT GetStopOptions(uint32_t* options) = 0;
    virtual HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) = 0;
    virtual HRESULT QuerySubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve* subcurve) = 0;
};

struct IEnumCurve2 : Interface<IEnumCurve2, IEnumCurve> {
    static constexpr GUID Id = Uuid("3160B837-82A9-5F19-A633-F129805FD1AC");

    virtual HRESULT QueryPointAt(double distance, VARIANT_BOOL asRatio, IPoint* point) = 0;
};

// A bag is its own enumerator: only one walk over it at a time.
struct IEnumGeometry : Interface<IEnumGeometry> {
    static constexpr GUID Id = Uuid("BD2503EF-DEA7-11D0-867F-0000F8751720");

    virtual HRESULT Next(IGeometry** geometry) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Count(int32_t* count) = 0;
};

}  // namespace ZEPH
