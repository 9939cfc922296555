// The thread's geometry environment: its settings, the making of geometries from numbers and bytes, the operators for
// callers that hold their operands as plain geometries, and the collection methods for callers that can only pass
// arrays of Automation.

#pragma once

#include "zeph/Operators.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct ICircularArc;
struct ICurve;
struct IEnumSplitPoint;
struct IGeometryCollection;
struct ILine;
struct IMultipoint;
struct IPointCollection;
struct IPointCollection2;
struct IPointCollection3;
struct IPointCollection4;
struct IPolycurve;
struct IPolycurve2;
struct IPolyline;
struct IProjectedCoordinateSystem;
struct ISegment;
struct ISegmentCollection;
struct SAFEARRAY;
struct VARIANT;

// Settings. Each thread has its own, and keeps them when the environment is released.

struct IGeometryEnvironment : Interface<IGeometryEnvironment> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironment");

    // Polygons of more than eight times as many points are drawn in pieces. At least 3.
    virtual HRESULT PutMaxNoDiceLimit(int32_t limit) = 0;
    virtual HRESULT GetMaxNoDiceLimit(int32_t* limit) = 0;
    // What densifying goes by when a caller passes a negative length.
    virtual HRESULT PutDensifyMaxSegmentLength(double length) = 0;
    virtual HRESULT GetDensifyMaxSegmentLength(double* length) = 0;
    // Relations between kinds of geometries that cannot stand in them answer false instead of failing.
    virtual HRESULT PutQuietUnsupportedPairs(VARIANT_BOOL quiet) = 0;
    virtual HRESULT GetQuietUnsupportedPairs(VARIANT_BOOL* quiet) = 0;
};

struct IGeometryEnvironment2 : Interface<IGeometryEnvironment2, IGeometryEnvironment> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironment2");

    // What densifying goes by when a caller passes a negative angle or deviation. The angle, once it is put, also tells
    // how finely surfaces in space follow curves.
    virtual HRESULT PutDensifyMaxAngle(double radians) = 0;
    virtual HRESULT GetDensifyMaxAngle(double* radians) = 0;
    virtual HRESULT PutDensifyMaxDeviation(double deviation) = 0;
    virtual HRESULT GetDensifyMaxDeviation(double* deviation) = 0;
};

struct IGeometryEnvironment3 : Interface<IGeometryEnvironment3, IGeometryEnvironment2> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironment3");

    virtual HRESULT PutSpareSetting(VARIANT_BOOL value) = 0;  // kept for the caller; nothing depends on it
    virtual HRESULT GetSpareSetting(VARIANT_BOOL* value) = 0;
    // Whether large polygons are drawn in pieces at all, and whether the library cuts them itself.
    virtual HRESULT GetDicePolygons(VARIANT_BOOL* dice) = 0;
    virtual HRESULT PutDicePolygons(VARIANT_BOOL dice) = 0;
    virtual HRESULT GetUseOwnPolygonSplit(VARIANT_BOOL* ownSplit) = 0;
    virtual HRESULT PutUseOwnPolygonSplit(VARIANT_BOOL ownSplit) = 0;
};

struct IGeometryEnvironment4 : Interface<IGeometryEnvironment4, IGeometryEnvironment3> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironment4");

    // Lines and rings that shrink to a point of the device are drawn all the same, as the smallest ones that show; and
    // the footprint of a multipatch is the rectangle round it.
    virtual HRESULT GetShapeDrawingOption(VARIANT_BOOL* option) = 0;
    virtual HRESULT PutShapeDrawingOption(VARIANT_BOOL option) = 0;
};

struct IGeometryEnvironment5 : Interface<IGeometryEnvironment5, IGeometryEnvironment4> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironment5");

    // Of the lines that a projection makes of long ones before it moves them. 0 and NaN: they stay whole.
    virtual HRESULT GetProjectDensifyMaxSegmentLength(double* length) = 0;
    virtual HRESULT PutProjectDensifyMaxSegmentLength(double length) = 0;
};

// Making geometries. `bytesRead` tells how far the bytes have been used. Methods that are given no size trust the
// buffer to be whole: use CreateGeometryFromShapeEx and the VARIANT form for bytes from outside. Collections in WKB are
// read by the IWkb of a new GeometryBag.

struct IGeometryFactory : Interface<IGeometryFactory> {
    static constexpr GUID Id = NameUuid("IGeometryFactory");

    virtual HRESULT CreateGeometryFromShape(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) = 0;
    virtual HRESULT CreateGeometryFromWkb(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) = 0;
    // By the number that a shape buffer begins with. The null shape, 0, gives no geometry, and succeeds.
    virtual HRESULT CreateEmptyGeometryOfShapeType(uint8_t shapeType, IGeometry** geometry) = 0;
    virtual HRESULT CreateEmptyGeometry(GeometryTypeCode type, IGeometry** geometry) = 0;
};

struct IGeometryFactory2 : Interface<IGeometryFactory2, IGeometryFactory> {
    static constexpr GUID Id = NameUuid("IGeometryFactory2");

    // An array of bytes.
    virtual HRESULT CreateGeometryFromWkbVariant(const VARIANT* wkb, IGeometry** geometry, uint32_t* bytesRead) = 0;
    virtual HRESULT CreateGeometryBag(IEnumGeometry* geometries, IGeometry** bag) = 0;
    virtual HRESULT CreateWkbVariant(IGeometry* geometry, VARIANT* wkb) = 0;
};

struct IGeometryFactory3 : Interface<IGeometryFactory3, IGeometryFactory2> {
    static constexpr GUID Id = NameUuid("IGeometryFactory3");

    virtual HRESULT CreateGeometryFromShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer,
                                                     IGeometry** geometry) = 0;
};

struct IGeometryFactory4 : Interface<IGeometryFactory4, IGeometryFactory3> {
    static constexpr GUID Id = NameUuid("IGeometryFactory4");

    virtual HRESULT CreateGeometryFromShapeEx(uint32_t importFlags, int64_t size, const uint8_t* buffer,
                                              int64_t* bytesRead, IGeometry** geometry) = 0;
};

// Arrays of Automation in the place of counts and pointers. Geometries, points and segments come as arrays of objects,
// everything else as arrays of records, or of the doubles that these are made of. See the collection's own method for
// what each does.

struct IGeometryBridge : Interface<IGeometryBridge> {
    static constexpr GUID Id = NameUuid("IGeometryBridge");

    virtual HRESULT QueryGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) = 0;
    virtual HRESULT AddGeometries(IGeometryCollection* target, SAFEARRAY** geometries) = 0;
    virtual HRESULT InsertGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) = 0;
    virtual HRESULT SetGeometries(IGeometryCollection* target, SAFEARRAY** geometries) = 0;
    virtual HRESULT QueryPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT InsertPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT AddPoints(IPointCollection* target, SAFEARRAY** points) = 0;
    virtual HRESULT SetPoints(IPointCollection* target, SAFEARRAY** points) = 0;
    virtual HRESULT GetPoints(IPointCollection3* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT ReplacePoints(IPointCollection2* target, int32_t index, int32_t removeCount,
                                  SAFEARRAY** points) = 0;
    virtual HRESULT AddWKSPointZs(IPointCollection4* target, SAFEARRAY** points) = 0;
    virtual HRESULT SetWKSPointZs(IPointCollection4* target, SAFEARRAY** points) = 0;
    virtual HRESULT QueryWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT InsertWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) = 0;
};

struct IGeometryBridge2 : Interface<IGeometryBridge2, IGeometryBridge> {
    static constexpr GUID Id = NameUuid("IGeometryBridge2");

    virtual HRESULT QueryGeometriesAgain(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) = 0;
    virtual HRESULT AddSegments(ISegmentCollection* target, SAFEARRAY** segments) = 0;
    virtual HRESULT InsertSegments(ISegmentCollection* target, int32_t index, SAFEARRAY** segments) = 0;
    virtual HRESULT ReplaceSegments(ISegmentCollection* target, int32_t index, int32_t removeCount,
                                    SAFEARRAY** segments) = 0;
    virtual HRESULT SetSegments(ISegmentCollection* target, SAFEARRAY** segments) = 0;
    // Room for as many lines as there may be.
    virtual HRESULT DensifySegment(ISegment* target, double maxDeviation, int32_t* count, SAFEARRAY** lines) = 0;
    virtual HRESULT Unused23() { return E_NOTIMPL; }  // unused slots keep the others where callers expect them
    virtual HRESULT Unused24() { return E_NOTIMPL; }
    virtual HRESULT Unused25() { return E_NOTIMPL; }
    virtual HRESULT AddWKSPoints(IPointCollection* target, SAFEARRAY** points) = 0;
    virtual HRESULT SetWKSPoints(IPointCollection* target, SAFEARRAY** points) = 0;
    virtual HRESULT QueryWKSPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT InsertWKSPoints(IPointCollection2* target, int32_t index, SAFEARRAY** points) = 0;
    virtual HRESULT SplitAtDistances(IPolycurve2* target, SAFEARRAY** distances, VARIANT_BOOL asRatio,
                                     VARIANT_BOOL createParts, IEnumSplitPoint** splitPoints) = 0;
    // `count` tells how many pieces were made; the array must have room for all.
    virtual HRESULT SplitDivideByLength(ISegment* target, double first, double step, VARIANT_BOOL asRatio,
                                        int32_t* count, SAFEARRAY** pieces) = 0;
};

// Operators. They do what the geometries' own methods do.

struct IRelationalOperatorImpl : Interface<IRelationalOperatorImpl> {
    static constexpr GUID Id = NameUuid("IRelationalOperatorImpl");

    virtual HRESULT Touches(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Contains(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Within(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Disjoint(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Crosses(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Overlaps(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) = 0;
    virtual HRESULT Relation(IGeometry* a, IGeometry* b, const char16_t* relation, VARIANT_BOOL* result) = 0;
    virtual HRESULT ContainsWithMode(IGeometry* a, IGeometry* b, ContainsMode mode, VARIANT_BOOL* result) = 0;
    virtual HRESULT WithinWithMode(IGeometry* a, IGeometry* b, ContainsMode mode, VARIANT_BOOL* result) = 0;
    virtual HRESULT IsWithinDistance(IGeometry* a, IGeometry* b, double distance, VARIANT_BOOL* result) = 0;
    // Of two segments that a sweep towards +X meets, b first: 1 when a lies above b, -1 below, -2 when b ends where a
    // starts, 0 when they touch or cross.
    virtual HRESULT OrderSegments(ISegment* a, ISegment* b, int32_t* order) = 0;
    // As ISegment::QueryTurnCode.
    virtual HRESULT ClassifyTurn(ISegment* first, ISegment* next, uint32_t* turnCode) = 0;
};

struct IProximityOperatorImpl : Interface<IProximityOperatorImpl> {
    static constexpr GUID Id = NameUuid("IProximityOperatorImpl");

    virtual HRESULT ReturnDistance(IGeometry* a, IGeometry* b, double* distance) = 0;  // in the plane
    // The points and indexes may be null. An index tells the element where the nearest point lies, -1 when none does.
    // What lies farther than `searchBound` need not be found; a negative bound or NaN is none. `disjointHint`: 0 when
    // the geometries are known to meet, -1 when it is not known.
    virtual HRESULT QueryNearestPoints(double searchBound, IGeometry* a, IGeometry* b, VARIANT_BOOL inSpace,
                                       int32_t disjointHint, IPoint* onA, IPoint* onB, int32_t* indexOnA,
                                       int32_t* indexOnB, double* distance) = 0;
};

struct IProximityOperatorImpl2 : Interface<IProximityOperatorImpl2, IProximityOperatorImpl> {
    static constexpr GUID Id = NameUuid("IProximityOperatorImpl2");

    // On the spheroid of the reference, in metres. Segments and the shortest way between the geometries may be
    // geodesics or great ellipses. `densify`: polygons are measured with vertices added along their sides.
    virtual HRESULT ReturnGeodesicDistance(double searchBound, ISpatialReference* reference, IGeometry* a, IGeometry* b,
                                           int32_t disjointHint, IPoint* onA, IPoint* onB, VARIANT_BOOL densify,
                                           GeodeticType segmentType, GeodeticType distanceType, double* distance) = 0;
};

struct ITopologicalOperatorImpl : Interface<ITopologicalOperatorImpl> {
    static constexpr GUID Id = NameUuid("ITopologicalOperatorImpl");

    virtual HRESULT Intersect(IGeometry* a, IGeometry* b, GeometryDimension dimension, IGeometry** result) = 0;
    // See IConstructMultipoint. Up to 15 points of the caller's are filled, and as many ratios; all outputs may be
    // null.
    virtual HRESULT IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB,
                                      uint16_t* count, IPoint* const* points, double* ratiosA, double* ratiosB,
                                      uint32_t* touches) = 0;
    virtual HRESULT Union(IGeometry* a, IGeometry* b, IGeometry** result) = 0;
    virtual HRESULT ConstructUnion(IGeometry* target, IEnumGeometry* geometries) = 0;
    virtual HRESULT Difference(IGeometry* a, IGeometry* b, IGeometry** result) = 0;
    virtual HRESULT SymmetricDifference(IGeometry* a, IGeometry* b, IGeometry** result) = 0;
};

struct ITopologicalOperatorImpl2 : Interface<ITopologicalOperatorImpl2, ITopologicalOperatorImpl> {
    static constexpr GUID Id = NameUuid("ITopologicalOperatorImpl2");

    // The geometry as overlays see it: lines that follow its curves, without heights and measures. `tolerance` is the
    // greatest distance between them. A problem would come with the name of its source.
    virtual HRESULT DensifyEx(IGeometry* geometry, IGeometry** densified, VARIANT_BOOL* hasProblem, double* tolerance,
                              BSTR* problemSource) = 0;
    // Two bags, of polylines and of polygons. Members that come within the tolerance of each other are changed in
    // place, so that they meet exactly there. Without `restoreCurves`, lines take the place of all curves beforehand.
    virtual HRESULT Integrate(IGeometry* polylines, IGeometry* polygons, VARIANT_BOOL restoreCurves) = 0;
};

struct ITopologicalOperatorImpl3 : Interface<ITopologicalOperatorImpl3, ITopologicalOperatorImpl2> {
    static constexpr GUID Id = NameUuid("ITopologicalOperatorImpl3");

    // `densifyOnly`: curves become lines, if they are not to be restored, and nothing else happens.
    virtual HRESULT IntegrateEx(IGeometry* polylines, IGeometry* polygons, VARIANT_BOOL restoreCurves,
                                VARIANT_BOOL densifyOnly) = 0;
};

struct IConstructMerge : Interface<IConstructMerge> {
    static constexpr GUID Id = NameUuid("IConstructMerge");

    // What two edits have made of a polyline or polygon, in one. All three must be known to be simple.
    // Edits of the same region are refused. Where both change a height, measure or ID, that of the first one counts.
    virtual HRESULT ConstructMerge(IGeometry* base, IGeometry* edit1, IGeometry* edit2, IGeometry** merged) = 0;
};

// Fillets; see IConstructCircularArc.
struct IConstructCircularArcImpl : Interface<IConstructCircularArcImpl> {
    static constexpr GUID Id = NameUuid("IConstructCircularArcImpl");

    virtual HRESULT ConstructFilletThroughPoint(ICircularArc* result, ISegment* first, ISegment* second, IPoint* point,
                                                IPoint* hint) = 0;
    virtual HRESULT ConstructFilletWithRadius(ICircularArc* result, ISegment* first, ISegment* second, double radius,
                                              IPoint* hint) = 0;
    virtual HRESULT QueryFilletRadiusRange(ISegment* first, ISegment* second, IPoint* hint, double* minRadius,
                                           double* maxRadius) = 0;
};

struct IConstructMultipointImpl : Interface<IConstructMultipointImpl> {
    static constexpr GUID Id = NameUuid("IConstructMultipointImpl");

    virtual HRESULT ConstructTangentPoints(IMultipoint* result, ICurve* curve, IPoint* point) = 0;
};

struct IConstructAngle : Interface<IConstructAngle> {
    static constexpr GUID Id = NameUuid("IConstructAngle");

    // At `vertex` from the direction of `from` to that of `to`, counter-clockwise in (-pi, pi].
    virtual HRESULT ConstructThreePoint(IPoint* from, IPoint* vertex, IPoint* to, double* angle) = 0;
    virtual HRESULT ConstructLine(ILine* line, double* angle) = 0;
};

// Domains for coordinates whose range is known. A precision counts the steps of the grid in a unit; 0 leaves the
// choice.
struct IConstructDomainExtent : Interface<IConstructDomainExtent> {
    static constexpr GUID Id = Uuid("3F419D43-5486-11D2-AAEB-00C04FA33C20");

    virtual HRESULT ConstructXYDomain(IEnvelope* extent, double precision, IEnvelope** domain) = 0;
    virtual HRESULT ConstructValueDomain(double min, double max, double precision, double* domainMin,
                                         double* domainMax) = 0;
};

struct IConstructDomainExtent2 : Interface<IConstructDomainExtent2, IConstructDomainExtent> {
    static constexpr GUID Id = NameUuid("IConstructDomainExtent2");

    // On the grid of the reference. `usedPrecision` may be null.
    virtual HRESULT ConstructValueDomainFor(ISpatialReference* reference, double min, double max, double precision,
                                            double* domainMin, double* domainMax, double* usedPrecision) = 0;
};

// See IConstructCurve. `offsetHow` is a mask of OffsetHow.
struct IConstructCurveImpl : Interface<IConstructCurveImpl> {
    static constexpr GUID Id = NameUuid("IConstructCurveImpl");

    virtual HRESULT ConstructOffset(IPolycurve* target, IPolycurve* source, double distance, int32_t offsetHow,
                                    double bevelRatio) = 0;
};

// How points are set along a clothoid: the step is a length, an angle, or the greatest deviation of the lines between.
enum class ClothoidSampling : int32_t { ByLength = 0, ByAngle = 1, ByDeviation = 2 };

// Clothoids start towards the direction point, and bend to the right or left of it. Their curvature changes evenly from
// one end to the other; it is never negative, and not 0 at both. `length` and `angle`, all that the way turns by in
// radians, are above 0.
struct IConstructClothoid : Interface<IConstructClothoid> {
    static constexpr GUID Id = NameUuid("IConstructClothoid");

    virtual HRESULT ConstructClothoidByLength(IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature,
                                              double toCurvature, double length, ClothoidSampling sampling, double step,
                                              IPolyline** clothoid) = 0;
    virtual HRESULT ConstructClothoidByAngle(IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature,
                                             double toCurvature, double angle, ClothoidSampling sampling, double step,
                                             IPolyline** clothoid) = 0;
    // At the position that is nearest to a point. The spiral angle counts from where the curvature is 0. The tangent
    // has the length 1.
    virtual HRESULT QueryClothoidByLength(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                          double fromCurvature, double toCurvature, double length, double* curvature,
                                          double* distanceAlong, double* spiralAngle, ILine** tangent) = 0;
    virtual HRESULT QueryClothoidByAngle(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                         double fromCurvature, double toCurvature, double angle, double* curvature,
                                         double* distanceAlong, double* spiralAngle, ILine** tangent) = 0;
};

// For other components of the platform.
struct IGeometryEnvironmentImpl : Interface<IGeometryEnvironmentImpl> {
    static constexpr GUID Id = NameUuid("IGeometryEnvironmentImpl");

    // Which poles lie inside, by the pole codes of the projected system: a bit for each.
    virtual HRESULT QueryPolesInGeometry(IGeometry* geometry, IProjectedCoordinateSystem* system, uint32_t* lowCodes,
                                         uint32_t* highCodes) = 0;
    virtual HRESULT QueryPolesInEnvelope(const WKSEnvelope* envelope, IProjectedCoordinateSystem* system,
                                         uint32_t* lowCodes, uint32_t* highCodes) = 0;
    // A test aid: takes ten milliseconds for each vertex and changes nothing. Answers 1 for what has no vertices to
    // walk along, else 0.
    virtual HRESULT SimulateWorkload(IGeometry* geometry, const char16_t* text, double value) = 0;
    // In place. Points that the target cannot show are left out; `arrived` tells how many remain. VARIANT_TRUE brings
    // the longitudes of a geographic target into its turn, such as -180 to 180; else they lie round the middle of the
    // source's map.
    virtual HRESULT ProjectPoints(int32_t count, WKSPoint* points, ISpatialReference* from, ISpatialReference* to,
                                  uint32_t* arrived, TransformDirection direction, IUnknown* transformation,
                                  uint32_t hint, VARIANT_BOOL keepRange) = 0;
};

}  // namespace ZEPH
