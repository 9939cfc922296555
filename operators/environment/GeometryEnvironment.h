// The thread's geometry environment. It holds nothing itself: settings are the thread's, and every other method is one
// call.
//
//   GeometryEnvironment.cpp    settings, and the operators
//   GeometryFactory.cpp        geometries from type codes and bytes
//   GeometryBridge.cpp         arrays of Automation
//   ConstructedCurves.cpp      offsets and clothoids

#pragma once

#include "operators/environment/EnvironmentBodies.h"
#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Library.h"

namespace ZEPH {

// Gathers operations that take their geometries as arguments. Where a body stands here, it
// forwards to a function in operators, directly or through a sibling, and adds only what the
// interface leaves out: an argument order, a mode, Space::Plane or a fixed false. Pointers go
// through as given, so the called function decides what a null does. The class declares no fields;
// creating it twice on one thread is expected to give the same object, so a field added here would
// be shared by all its users on that thread.
class GeometryEnvironment final
    : public Object<GeometryEnvironment, IGeometryEnvironment5, IGeometryFactory4, IGeometryBridge2, IClassFactory,
                    IRelationalOperatorImpl, IProximityOperatorImpl2, ITopologicalOperatorImpl,
                    IConstructCircularArcImpl, IConstructMultipointImpl, IConstructAngle, IConstructDomainExtent2,
                    IGeometryEnvironmentImpl, IConstructCurveImpl, IConstructClothoid> {
public:
    static constexpr ClassInfo kClass{CLSID_GeometryEnvironment, u"GeometryEnvironment",
                                      u"\"zeph.GeometryEnvironment\"", u"\"geometry.hlp\""};

    static void WhenIdle();

    // IGeometryEnvironment to IGeometryEnvironment5
    HRESULT PutMaxNoDiceLimit(int32_t limit) override;
    // A thread that has set nothing is expected to read 20000, whatever another thread has put.
    // The put accepts 3 and refuses 2 with E_INVALIDARG.
    HRESULT GetMaxNoDiceLimit(int32_t* limit) override;
    // Negative lengths are accepted (-5 gives S_OK), while kNoValue gives E_INVALIDARG. Densify
    // falls back on this value when it is given a length of -1: with 1 set, a line of length 1.5
    // becomes two pieces of 0.75.
    HRESULT PutDensifyMaxSegmentLength(double length) override;
    HRESULT GetDensifyMaxSegmentLength(double* length) override;
    HRESULT PutQuietUnsupportedPairs(VARIANT_BOOL quiet) override;
    HRESULT GetQuietUnsupportedPairs(VARIANT_BOOL* quiet) override;
    HRESULT PutDensifyMaxAngle(double radians) override;
    HRESULT GetDensifyMaxAngle(double* radians) override;
    // Zero is accepted and -1 refused. The rule differs from those of its neighbours: the angle
    // refuses zero, and the segment length takes negative values.
    HRESULT PutDensifyMaxDeviation(double deviation) override;
    HRESULT GetDensifyMaxDeviation(double* deviation) override;
    HRESULT PutSpareSetting(VARIANT_BOOL value) override;
    HRESULT GetSpareSetting(VARIANT_BOOL* value) override;
    HRESULT GetDicePolygons(VARIANT_BOOL* dice) override;
    HRESULT PutDicePolygons(VARIANT_BOOL dice) override;
    HRESULT GetUseOwnPolygonSplit(VARIANT_BOOL* ownSplit) override;
    HRESULT PutUseOwnPolygonSplit(VARIANT_BOOL ownSplit) override;
    HRESULT GetShapeDrawingOption(VARIANT_BOOL* option) override;
    HRESULT PutShapeDrawingOption(VARIANT_BOOL option) override;
    HRESULT GetProjectDensifyMaxSegmentLength(double* length) override;
    HRESULT PutProjectDensifyMaxSegmentLength(double length) override;

    // IGeometryFactory to IGeometryFactory4
    HRESULT CreateGeometryFromShape(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) override;
    HRESULT CreateGeometryFromWkb(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) override;
    // Success does not promise a geometry: shape type 0 gives S_OK and a null pointer, so callers
    // must test the pointer as well. An unknown type such as 55 gives GEOMETRY_E_UNKNOWN_KIND.
    HRESULT CreateEmptyGeometryOfShapeType(uint8_t shapeType, IGeometry** geometry) override;
    // These type codes are numbered apart from the shape types above: 0 is refused here with
    // E_INVALIDARG but accepted there.
    HRESULT CreateEmptyGeometry(GeometryTypeCode type, IGeometry** geometry) override;
    HRESULT CreateGeometryFromWkbVariant(const VARIANT* wkb, IGeometry** geometry, uint32_t* bytesRead) override;
    HRESULT CreateGeometryBag(IEnumGeometry* geometries, IGeometry** bag) override;
    HRESULT CreateWkbVariant(IGeometry* geometry, VARIANT* wkb) override;
    HRESULT CreateGeometryFromShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer,
                                             IGeometry** geometry) override;
    // The forms without a size end up here. bytesRead can be set on failure too: a null shape of
    // four bytes gives GEOMETRY_E_NULL_GEOMETRY with 4 read, so a caller can step over it.
    HRESULT CreateGeometryFromShapeEx(uint32_t importFlags, int64_t size, const uint8_t* buffer, int64_t* bytesRead,
                                      IGeometry** geometry) override;

    // IGeometryBridge, IGeometryBridge2
    HRESULT QueryGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) override;
    // The double pointer is the form in which Automation passes an array by reference, so callers
    // hand over the address of their array pointer.
    HRESULT AddGeometries(IGeometryCollection* target, SAFEARRAY** geometries) override;
    HRESULT InsertGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) override;
    HRESULT SetGeometries(IGeometryCollection* target, SAFEARRAY** geometries) override;
    HRESULT QueryPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) override;
    HRESULT InsertPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) override;
    HRESULT AddPoints(IPointCollection* target, SAFEARRAY** points) override;
    HRESULT SetPoints(IPointCollection* target, SAFEARRAY** points) override;
    HRESULT GetPoints(IPointCollection3* target, int32_t index, SAFEARRAY** points) override;
    HRESULT ReplacePoints(IPointCollection2* target, int32_t index, int32_t removeCount, SAFEARRAY** points) override;
    HRESULT AddWKSPointZs(IPointCollection4* target, SAFEARRAY** points) override;
    HRESULT SetWKSPointZs(IPointCollection4* target, SAFEARRAY** points) override;
    HRESULT QueryWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) override;
    HRESULT InsertWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) override;
    HRESULT QueryGeometriesAgain(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) override;
    HRESULT AddSegments(ISegmentCollection* target, SAFEARRAY** segments) override;
    HRESULT InsertSegments(ISegmentCollection* target, int32_t index, SAFEARRAY** segments) override;
    HRESULT ReplaceSegments(ISegmentCollection* target, int32_t index, int32_t removeCount,
                            SAFEARRAY** segments) override;
    HRESULT SetSegments(ISegmentCollection* target, SAFEARRAY** segments) override;
    HRESULT DensifySegment(ISegment* target, double maxDeviation, int32_t* count, SAFEARRAY** lines) override;
    HRESULT AddWKSPoints(IPointCollection* target, SAFEARRAY** points) override;
    HRESULT SetWKSPoints(IPointCollection* target, SAFEARRAY** points) override;
    // There is no count, so the size of the caller's array sets how much is read: four VT_R8
    // elements receive two positions as x, y, x, y. An array of ten bytes cannot hold one position
    // of 16 bytes and gives E_INVALIDARG.
    HRESULT QueryWKSPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) override;
    HRESULT InsertWKSPoints(IPointCollection2* target, int32_t index, SAFEARRAY** points) override;
    HRESULT SplitAtDistances(IPolycurve2* target, SAFEARRAY** distances, VARIANT_BOOL asRatio, VARIANT_BOOL createParts,
                             IEnumSplitPoint** splitPoints) override;
    HRESULT SplitDivideByLength(ISegment* target, double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                SAFEARRAY** pieces) override;

    // IClassFactory: the environment itself
    HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** object) override;
    HRESULT LockServer(int32_t lock) override;

    // IRelationalOperatorImpl
    HRESULT Touches(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override {
        return operators::Touches(a, b, result);
    }
    HRESULT Contains(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override {
        return operators::Contains(a, b, ContainsMode::Interior, result);
    }
    // a lies within b when b contains a, so the arguments are swapped. For a point a and a polygon
    // b this asks Contains(polygon, point), and it takes over the Interior mode fixed there.
    HRESULT Within(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override { return Contains(b, a, result); }
    HRESULT Disjoint(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override {
        // The interface offers no choice of space, so Plane is fixed here, as it is in
        // IsWithinDistance and ReturnDistance. The three have to stay alike, or disjointness and
        // distance would answer for different spaces.
        return operators::Disjoint(a, b, operators::Space::Plane, result);
    }
    HRESULT Crosses(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override {
        return operators::Crosses(a, b, result);
    }
    HRESULT Overlaps(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) override {
        return operators::Overlaps(a, b, result);
    }
    HRESULT Relation(IGeometry* a, IGeometry* b, const char16_t* relation, VARIANT_BOOL* result) override {
        return operators::Relation(a, b, relation, result);
    }
    HRESULT ContainsWithMode(IGeometry* a, IGeometry* b, ContainsMode mode, VARIANT_BOOL* result) override {
        return operators::Contains(a, b, mode, result);
    }
    HRESULT WithinWithMode(IGeometry* a, IGeometry* b, ContainsMode mode, VARIANT_BOOL* result) override {
        // Swapped as in Within, but this calls the operator directly, because Contains would put
        // Interior in place of the caller's mode.
        return operators::Contains(b, a, mode, result);
    }
    HRESULT IsWithinDistance(IGeometry* a, IGeometry* b, double distance, VARIANT_BOOL* result) override {
        return operators::IsWithinDistance(a, b, distance, operators::Space::Plane, result);
    }
    HRESULT OrderSegments(ISegment* a, ISegment* b, int32_t* order) override {
        return operators::OrderSegments(a, b, order);
    }
    HRESULT ClassifyTurn(ISegment* first, ISegment* next, uint32_t* turnCode) override;

    // IProximityOperatorImpl, IProximityOperatorImpl2
    HRESULT ReturnDistance(IGeometry* a, IGeometry* b, double* distance) override {
        return operators::Distance(a, b, operators::Space::Plane, distance);
    }
    // Unlike ReturnDistance, this lets the caller choose through inSpace. onA and onB are points
    // that the caller supplies, not addresses for new ones.
    HRESULT QueryNearestPoints(double searchBound, IGeometry* a, IGeometry* b, VARIANT_BOOL inSpace,
                               int32_t disjointHint, IPoint* onA, IPoint* onB, int32_t* indexOnA, int32_t* indexOnB,
                               double* distance) override;
    HRESULT ReturnGeodesicDistance(double searchBound, ISpatialReference* reference, IGeometry* a, IGeometry* b,
                                   int32_t disjointHint, IPoint* onA, IPoint* onB, VARIANT_BOOL densify,
                                   GeodeticType segmentType, GeodeticType distanceType, double* distance) override;

    // ITopologicalOperatorImpl
    HRESULT Intersect(IGeometry* a, IGeometry* b, GeometryDimension dimension, IGeometry** result) override {
        // The leading false is the same in the five inline topological calls, from here to
        // SymmetricDifference. Callers cannot set it, so a change to one has to be made in all of
        // them or they stop matching.
        return operators::Intersect(false, a, b, dimension, result);
    }
    // points is an array of points that the caller has already made: the const in IPoint* const*
    // lets the call change the points but not replace the pointers.
    HRESULT IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB, uint16_t* count,
                              IPoint* const* points, double* ratiosA, double* ratiosB, uint32_t* touches) override;
    HRESULT Union(IGeometry* a, IGeometry* b, IGeometry** result) override {
        return operators::Union(false, a, b, result);
    }
    HRESULT ConstructUnion(IGeometry* target, IEnumGeometry* geometries) override {
        return operators::ConstructUnion(false, target, geometries);
    }
    HRESULT Difference(IGeometry* a, IGeometry* b, IGeometry** result) override {
        // The order carries meaning here: a without b is another result than b without a, whereas
        // Union and SymmetricDifference describe the same area either way.
        return operators::Difference(false, a, b, result);
    }
    HRESULT SymmetricDifference(IGeometry* a, IGeometry* b, IGeometry** result) override {
        return operators::SymmetricDifference(false, a, b, result);
    }

    // IConstructCircularArcImpl, IConstructMultipointImpl
    HRESULT ConstructFilletThroughPoint(ICircularArc* result, ISegment* first, ISegment* second, IPoint* point,
                                        IPoint* hint) override;
    HRESULT ConstructFilletWithRadius(ICircularArc* result, ISegment* first, ISegment* second, double radius,
                                      IPoint* hint) override;
    HRESULT QueryFilletRadiusRange(ISegment* first, ISegment* second, IPoint* hint, double* minRadius,
                                   double* maxRadius) override;
    HRESULT ConstructTangentPoints(IMultipoint* result, ICurve* curve, IPoint* point) override;

    // IConstructAngle, IConstructDomainExtent, IConstructDomainExtent2
    HRESULT ConstructThreePoint(IPoint* from, IPoint* vertex, IPoint* to, double* angle) override;
    HRESULT ConstructLine(ILine* line, double* angle) override;
    HRESULT ConstructXYDomain(IEnvelope* extent, double precision, IEnvelope** domain) override;
    HRESULT ConstructValueDomain(double min, double max, double precision, double* domainMin,
                                 double* domainMax) override;
    HRESULT ConstructValueDomainFor(ISpatialReference* reference, double min, double max, double precision,
                                    double* domainMin, double* domainMax, double* usedPrecision) override;

    // IGeometryEnvironmentImpl
    HRESULT QueryPolesInGeometry(IGeometry* geometry, IProjectedCoordinateSystem* system, uint32_t* lowCodes,
                                 uint32_t* highCodes) override {
        // For a polar system whose pole is at 0, 0, lowCodes is expected to be 1 when a polygon's
        // ring runs round the pole or passes through it, and 0 for a line, even one that crosses
        // it.
        return operators::PolesInGeometry(geometry, system, lowCodes, highCodes);
    }
    HRESULT QueryPolesInEnvelope(const WKSEnvelope* envelope, IProjectedCoordinateSystem* system, uint32_t* lowCodes,
                                 uint32_t* highCodes) override {
        // Looks at the rectangle only, so it can report a pole that QueryPolesInGeometry does not:
        // a triangle with corners -9 -9, -9 9 and 8 -9 just misses 0, 0, but its envelope covers
        // it.
        return operators::PolesInEnvelope(envelope, system, lowCodes, highCodes);
    }
    HRESULT SimulateWorkload(IGeometry* geometry, const char16_t* text, double value) override;
    // points is not const and there is no second array of positions, so a caller who still needs
    // the old positions must copy them first.
    HRESULT ProjectPoints(int32_t count, WKSPoint* points, ISpatialReference* from, ISpatialReference* to,
                          uint32_t* arrived, TransformDirection direction, IUnknown* transformation, uint32_t hint,
                          VARIANT_BOOL keepRange) override;

    // IConstructCurveImpl, IConstructClothoid
    HRESULT ConstructOffset(IPolycurve* target, IPolycurve* source, double distance, int32_t offsetHow,
                            double bevelRatio) override;
    HRESULT ConstructClothoidByLength(IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature,
                                      double toCurvature, double length, ClothoidSampling sampling, double step,
                                      IPolyline** clothoid) override;
    // Differs from ConstructClothoidByLength in a single double at the same place, so calling the
    // wrong one compiles and takes an angle for a length.
    HRESULT ConstructClothoidByAngle(IPoint* from, IPoint* towards, VARIANT_BOOL toRight, double fromCurvature,
                                     double toCurvature, double angle, ClothoidSampling sampling, double step,
                                     IPolyline** clothoid) override;
    // Nothing ties this to a clothoid made earlier: the curve is described again by its
    // parameters, which must match those given to ConstructClothoidByLength for the answer to
    // apply to that curve.
    HRESULT QueryClothoidByLength(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                  double fromCurvature, double toCurvature, double length, double* curvature,
                                  double* distanceAlong, double* spiralAngle, ILine** tangent) override;
    HRESULT QueryClothoidByAngle(IPoint* query, IPoint* from, IPoint* towards, VARIANT_BOOL toRight,
                                 double fromCurvature, double toCurvature, double angle, double* curvature,
                                 double* distanceAlong, double* spiralAngle, ILine** tangent) override;
};

}  // namespace ZEPH
