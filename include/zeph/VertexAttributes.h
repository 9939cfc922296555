// The Zs, Ms and IDs of a whole geometry: their ranges, arithmetic on them, and measures (Ms) along a polyline. It must
// be aware of them: see IZAware, IMAware and IPointIDAware in Geometry.h.
//
// A vertex is named by its part and its index within the part.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct ICurve;
struct IEnumSplitPoint;
struct IEnumVertex;
struct IGeometryBag;
struct IMultipoint;
struct IPolyline;
struct ISurface;
struct VARIANT;

enum class Extrapolation : int32_t { Before = -1, Both = 0, After = 1 };

struct IVertexAttribute : Interface<IVertexAttribute> {
    static constexpr GUID Id = Uuid("AB2A8C25-D660-11D2-9F2A-00C04F6BDF0D");

    virtual HRESULT HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) = 0;  // no vertex lacks a value
    virtual HRESULT QueryAttributeLow(VertexAttributeType type, double* low) = 0;
    virtual HRESULT QueryAttributeHigh(VertexAttributeType type, double* high) = 0;
    virtual HRESULT MultiplyAttribute(VertexAttributeType type, double factor) = 0;
    virtual HRESULT OffsetAttribute(VertexAttributeType type, double offset) = 0;
    virtual HRESULT InterpolateAttributesBetween(VertexAttributeType type, int32_t fromPart, int32_t fromVertex,
                                                 int32_t toPart, int32_t toVertex) = 0;
    // Carries the change between two vertices on to the vertices before or after them.
    virtual HRESULT ExtrapolateAttributes(VertexAttributeType type, Extrapolation direction, int32_t fromPart,
                                          int32_t fromVertex, int32_t toPart, int32_t toVertex) = 0;
    virtual HRESULT CalculateNonSimpleAttributes(VertexAttributeType type) = 0;  // fills what is missing
    virtual HRESULT InterpolateAttributesFromCurve(ICurve* source) = 0;  // by share of the length, not by position
};

struct IVertexAttribute2 : Interface<IVertexAttribute2, IVertexAttribute> {
    static constexpr GUID Id = Uuid("2356DB4E-721C-45D1-8A22-9DD1865BFA8F");

    virtual HRESULT CalculateNonSimpleAttributesEx(VertexAttributeType type, VARIANT_BOOL extrapolateFromNeighbours,
                                                   VARIANT_BOOL fillFromSingleValue) = 0;
    virtual HRESULT ReplaceAttributeValues(VertexAttributeType type, double oldValue, double newValue) = 0;
};

struct IZCollection : Interface<IZCollection> {
    static constexpr GUID Id = Uuid("EFEEB8B4-DC23-11D2-9F2E-00C04F6BDF0D");

    virtual HRESULT GetZMin(double* zMin) = 0;
    virtual HRESULT GetZMax(double* zMax) = 0;
    virtual HRESULT MultiplyZs(double factor) = 0;
    virtual HRESULT OffsetZs(double offset) = 0;
};

struct IZ : Interface<IZ, IZCollection> {
    static constexpr GUID Id = Uuid("FE5D57EF-3052-11D4-9F5E-00C04F6BDF0D");

    virtual HRESULT GetZVertical(VARIANT_BOOL* hasVerticalSegments) = 0;
    // At the vertices. What lies beside the surface is cut off.
    virtual HRESULT InterpolateZsFromSurface(ISurface* surface) = 0;
    virtual HRESULT InterpolateZsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) = 0;
    virtual HRESULT CalculateNonSimpleZs() = 0;  // fills what is missing; over gaps only where a part has no height
};

struct IZ2 : Interface<IZ2, IZ> {
    static constexpr GUID Id = Uuid("473B374D-0F02-461A-B60E-070045C6110B");

    virtual HRESULT SetConstantZ(double z) = 0;
    virtual HRESULT SetNonSimpleZs(double z) = 0;  // where one is missing
};

struct IMCollection : Interface<IMCollection> {
    static constexpr GUID Id = Uuid("01FAFF20-5191-11D2-92F6-0000F875171D");

    virtual HRESULT GetMMin(double* mMin) = 0;
    virtual HRESULT GetMMax(double* mMax) = 0;
    virtual HRESULT MultiplyMs(double factor) = 0;
    virtual HRESULT OffsetMs(double offset) = 0;
};

// GetMsAtDistance and GetDistancesAtM hand out an array of doubles in the VARIANT. Ms within the M tolerance of the
// spatial reference are one. It is 0.001 at first: for Ms in kilometres, put a finer grid (PutMResolution), then its
// tolerance (SetMinimumMTolerance).
struct IMSegmentation : Interface<IMSegmentation, IMCollection> {
    static constexpr GUID Id = Uuid("FD5E17EC-D717-11D2-9F34-00C04F6BDF06");

    virtual HRESULT GetMMonotonic(int32_t* direction) = 0;  // 1 rising, -1 falling, 0 neither
    virtual HRESULT GetMsAtDistance(double distance, VARIANT_BOOL asRatio, VARIANT* ms) = 0;
    virtual HRESULT InsertMAtDistance(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                      VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newSegmentIndex) = 0;
    virtual HRESULT GetDistancesAtM(VARIANT_BOOL asRatio, double m, VARIANT* distances) = 0;
    // The vertices exchange their measures, the first with the last.
    virtual HRESULT ReverseMsOrder() = 0;
    virtual HRESULT InterpolateMsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) = 0;
    virtual HRESULT SetMsFromTo(double fromM, double toM) = 0;
    virtual HRESULT SetMsAsDistance(VARIANT_BOOL asRatio) = 0;
    virtual HRESULT ExtrapolateMs(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                  int32_t toVertex) = 0;
    virtual HRESULT CalculateNonSimpleMs() = 0;
    // A positive lateral offset lies on the right.
    virtual HRESULT GetPointsAtM(double m, double lateralOffset, IMultipoint** points) = 0;
    virtual HRESULT GetSubcurveBetweenMs(double fromM, double toM, IPolyline** subcurve) = 0;
};

// What a calibration writes anew.
enum UpdateHow : uint32_t {
    UpdateBetween = 1,  // the two control positions
    UpdateBefore = 2,
    UpdateAfter = 4,
};

// Where an M lies; the last two join to the others.
enum MPosition : uint32_t {
    MWithinRange = 1,
    MBelowRange = 2,
    MAboveRange = 3,
    MOfEmptyGeometry = 0x10,
    MOfGeometryWithoutMs = 0x20,
};

enum Monotonicity : uint32_t {
    SomeMsRise = 1,
    SomeMsStay = 2,
    SomeMsFall = 4,
    SomeMsMissing = 8,
};

// Calibration gives vertices new Ms from points whose Ms are known, in proportion to the distance or to the old Ms.
// It asks for SimplifyNonPlanar or Simplify before, each time anew. The enumerators of split points may be null.
struct IMSegmentation2 : Interface<IMSegmentation2, IMSegmentation> {
    static constexpr GUID Id = Uuid("B80D4790-F452-11D3-9F69-00C04F6BDD7F");

    // Distances along the line from the end that is nearest to the origin. Gaps count, unless they are ignored.
    virtual HRESULT SetMsAsDistanceFromPoint(IPoint* origin, double scale, double offset, VARIANT_BOOL ignoreGaps) = 0;
    virtual HRESULT CalibrateByDistanceBetweenVertices(int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                                       int32_t toVertex, double fromM, double toM, uint32_t updateHow,
                                                       VARIANT_BOOL ignoreGaps) = 0;
    virtual HRESULT CalibrateByMsBetweenVertices(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex,
                                                 double fromM, double toM, uint32_t updateHow) = 0;
    // Each point counts where the line is nearest to it. Where the line passes it several times equally near, that pass
    // counts with which the Ms rise along the line, or else fall, as evenly as possible. Several Ms at one position
    // belong to as many passes, the nearest ones, if only that brings all Ms into order.
    virtual HRESULT CalibrateByDistanceAtPoints(IEnumVertex* points, uint32_t updateHow, VARIANT_BOOL ignoreGaps,
                                                double cutoffDistance, IEnumSplitPoint** splitPoints) = 0;
    virtual HRESULT CalibrateByMsAtPoints(IEnumVertex* points, uint32_t updateHow, double cutoffDistance,
                                          IEnumSplitPoint** splitPoints) = 0;
    virtual HRESULT GetSubcurveBetweenMsEx(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                           IPolyline** subcurve) = 0;
    virtual HRESULT SetMsAsMDistanceFromPoint(IPoint* origin, double scale, double offset, VARIANT_BOOL ignoreGaps) = 0;
    virtual HRESULT GetSegmentsAtM(double m, double lateralOffset, IGeometryBag** segments) = 0;
    virtual HRESULT GetMMonotonicity(uint32_t* monotonicity) = 0;
};

struct IMSegmentation3 : Interface<IMSegmentation3, IMSegmentation2> {
    static constexpr GUID Id = Uuid("58AD0D5D-393D-44AA-9797-6E50D06ED524");

    virtual HRESULT QueryFirstLastM(double* first, double* last) = 0;
    virtual HRESULT OrientByMs() = 0;  // parts turn and change places until Ms rise
};

// The same with lengths in space.
struct IMSegmentation4 : Interface<IMSegmentation4, IMSegmentation3> {
    static constexpr GUID Id = Uuid("0AA29B2F-A1AD-448C-9B13-2AA06D14C022");

    virtual HRESULT CalibrateByDistanceAtPoints3D(IEnumVertex* points, uint32_t updateHow, VARIANT_BOOL ignoreGaps,
                                                  double cutoffDistance, IEnumSplitPoint** splitPoints) = 0;
    virtual HRESULT CalibrateByMsAtPoints3D(IEnumVertex* points, uint32_t updateHow, double cutoffDistance,
                                            IEnumSplitPoint** splitPoints) = 0;
    virtual HRESULT GetDistancesAtM3D(VARIANT_BOOL asRatio, double m, VARIANT* distances) = 0;
    virtual HRESULT GetMsAtDistance3D(double distance, VARIANT_BOOL asRatio, VARIANT* ms) = 0;
    virtual HRESULT InterpolateMsBetween3D(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) = 0;
    virtual HRESULT SetMsFromTo3D(double fromM, double toM) = 0;
    virtual HRESULT InsertMAtDistance3D(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                        VARIANT_BOOL* splitHappened, int32_t* newPartIndex,
                                        int32_t* newSegmentIndex) = 0;
    virtual HRESULT GetPointsAtM3D(double m, IVector3D* offset, IMultipoint** points) = 0;  // the offset may be null
    virtual HRESULT GetSubcurveBetweenMs3D(double fromM, double toM, IPolyline** subcurve) = 0;
    virtual HRESULT GetSubcurveBetweenMsEx3D(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                             IPolyline** subcurve) = 0;
    virtual HRESULT ExtrapolateMs3D(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                    int32_t toVertex) = 0;
    virtual HRESULT SetMsAsDistance3D(VARIANT_BOOL asRatio) = 0;
};

}  // namespace ZEPH
