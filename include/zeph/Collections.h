// Geometries as lists of their points, segments or parts, and bags of any geometries.
//
// Index -1 is the last element when reading and the end when adding; count -1 reaches to the end. `before` and `after`
// name a neighbour's index; at most one of them is given, the other is null or VT_ERROR.
//
// Segments and parts are shared, not copied: a collection holds the caller's own objects, and hands the same ones out.
// Whoever changes one tells the collection (SegmentsChanged, GeometriesChanged); what is projected leaves its
// collection, which goes on with a copy; bags keep it. What has another spatial reference comes in as a projected copy;
// bags and multipatches project the caller's own. A new collection without a reference takes over the first that comes,
// but for bags.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct ICircularArc;
struct ICurve;
struct IEnumCurve;
struct IEnumSegment;
struct IEnumVertex;
struct ISegment;
struct VARIANT;

// Points

struct IPointCollection : Interface<IPointCollection> {
    static constexpr GUID Id = Uuid("DE08A214-4FC2-11D1-834E-0000F8775BE9");

    virtual HRESULT PointCount(int32_t* count) = 0;
    // Multipoints, strips, fans and triangles keep the caller's points and hand the same out; all others copy them.
    virtual HRESULT GetPoint(int32_t index, IPoint** point) = 0;
    virtual HRESULT AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) = 0;
    virtual HRESULT UpdatePoint(int32_t index, IPoint* point) = 0;
    virtual HRESULT QueryPoints(int32_t index, int32_t count, IPoint* const* points) = 0;  // fills the caller's points
    // A curve into which they go ends at the first of them, and a line leads on from the last.
    virtual HRESULT InsertPoints(int32_t index, int32_t count, IPoint* const* points) = 0;
    virtual HRESULT InsertPointCollection(int32_t index, IPointCollection* points) = 0;
    virtual HRESULT AddPoints(int32_t count, IPoint* const* points) = 0;
    virtual HRESULT AddPointCollection(IPointCollection* points) = 0;
    virtual HRESULT SetPoints(int32_t count, IPoint* const* points) = 0;
    virtual HRESULT SetPointCollection(IPointCollection* points) = 0;
    virtual HRESULT RemovePoints(int32_t index, int32_t count) = 0;  // a ring without its first or last point is open
    virtual HRESULT GetEnumVertices(IEnumVertex** vertices) = 0;
    virtual HRESULT AddWKSPoints(int32_t count, const WKSPoint* points) = 0;
    virtual HRESULT SetWKSPoints(int32_t count, const WKSPoint* points) = 0;
    virtual HRESULT QueryWKSPoints(int32_t index, int32_t count, WKSPoint* points) = 0;
};

struct IPointCollection2 : Interface<IPointCollection2, IPointCollection> {
    static constexpr GUID Id = Uuid("F643A012-C208-48DB-B2D6-565F52B55C8E");

    virtual HRESULT InsertWKSPoints(int32_t index, int32_t count, const WKSPoint* points) = 0;
    virtual HRESULT ReplacePoints(int32_t index, int32_t count, int32_t removeCount, IPoint* const* points) = 0;
    virtual HRESULT ReplacePointCollection(int32_t index, int32_t removeCount, IPointCollection* points) = 0;
    virtual HRESULT QueryPointAt(int32_t index, IPoint* point) = 0;
};

struct IPointCollection3 : Interface<IPointCollection3, IPointCollection2> {
    static constexpr GUID Id = Uuid("AF10D3E8-F2F8-49EC-A6C5-7018099EEAED");

    // Multipoints only: the stored points, and candidates near a geometry, which without an index are all points.
    virtual HRESULT GetPoints(int32_t index, int32_t count, IPoint** points) = 0;
    virtual HRESULT GetIndexedEnumVertices(IGeometry* query, IEnumVertex** vertices) = 0;
};

struct IPointCollection4 : Interface<IPointCollection4, IPointCollection3> {
    static constexpr GUID Id = Uuid("773F7279-AEFB-11D5-8112-00C04FA0ADF8");

    virtual HRESULT AddWKSPointZs(int32_t count, const WKSPointZ* points) = 0;
    virtual HRESULT SetWKSPointZs(int32_t count, const WKSPointZ* points) = 0;  // heights count with IZAware alone
    virtual HRESULT QueryWKSPointZs(int32_t index, int32_t count, WKSPointZ* points) = 0;
    virtual HRESULT InsertWKSPointZs(int32_t index, int32_t count, const WKSPointZ* points) = 0;
};

struct VertexRecord {
    double x, y, z, m;
    int32_t id;
};

struct IPointCollection5 : Interface<IPointCollection5, IPointCollection4> {
    static constexpr GUID Id = Uuid("0D18C24C-FC2E-5F34-BA19-2AD3AB15CECC");

    virtual HRESULT AddVertexRecords(int32_t count, const VertexRecord* vertices) = 0;
    virtual HRESULT SetVertexRecords(int32_t count, const VertexRecord* vertices) = 0;
    virtual HRESULT QueryVertexRecords(int32_t index, int32_t count, VertexRecord* vertices) = 0;
    virtual HRESULT InsertVertexRecords(int32_t index, int32_t count, const VertexRecord* vertices) = 0;
};

struct IPointCollection6 : Interface<IPointCollection6> {
    static constexpr GUID Id = Uuid("5CC1C2F5-53DD-4A85-9385-C6C2BDD33622");

    // The first and the last vertex of a ring are one, and both get the value.
    virtual HRESULT PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) = 0;
    virtual HRESULT GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) = 0;
};

struct IMultipoint : Interface<IMultipoint, IGeometry> {
    static constexpr GUID Id = Uuid("EB5B1A9E-E89C-54FD-A4B7-375C40DE7CAE");
};

// Fills a multipoint with points of a curve.
struct IConstructMultipoint : Interface<IConstructMultipoint> {
    static constexpr GUID Id = Uuid("4D47CD69-77D9-5761-B133-5EB27B1E2DDA");

    virtual HRESULT ConstructTangentPoints(ICurve* segment, IPoint* point) = 0;
    virtual HRESULT ConstructEqualDivision(ICurve* curve, int32_t count) = 0;  // both ends, and so many between
    // Both ends get a point, or the start alone if the curve is shorter than one gap. A rest of less than a tenth joins
    // the last gap.
    virtual HRESULT ConstructDivisionByLength(ICurve* curve, double separation) = 0;
    virtual HRESULT ConstructArcPoints(ICircularArc* arc) = 0;  // ends, centre and where the end tangents meet
    // Extensions are masks of CurveExtension. The ratio arrays have room for nine, or are null; `touches` has a bit
    // for each point where the segments only touch.
    virtual HRESULT ConstructSegmentIntersection(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                 uint32_t secondExtension, double* firstRatios, double* secondRatios,
                                                 uint32_t* touches) = 0;
    virtual HRESULT ConstructSegmentIntersectionVariants(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                         uint32_t secondExtension, VARIANT* firstRatios,
                                                         VARIANT* secondRatios, VARIANT* touches) = 0;
};

// Segments

struct ISegmentCollection : Interface<ISegmentCollection> {
    static constexpr GUID Id = Uuid("B3FE6B20-4FC2-11D1-834E-0000F8775BE9");

    virtual HRESULT SegmentCount(int32_t* count) = 0;
    // Whoever changes the segment changes it alone: where it no longer meets its neighbour, there is a gap. To move a
    // vertex, call UpdatePoint.
    virtual HRESULT GetSegment(int32_t index, ISegment** segment) = 0;
    // The segment itself becomes part of the line, or a copy, if it is there already.
    virtual HRESULT AddSegment(ISegment* segment, const VARIANT* before, const VARIANT* after) = 0;
    virtual HRESULT QuerySegments(int32_t index, int32_t count, ISegment** segments) = 0;
    // Ends within the XY tolerance meet, with the height and measure of the later one, if any.
    virtual HRESULT AddSegments(int32_t count, ISegment* const* segments) = 0;
    virtual HRESULT AddSegmentCollection(ISegmentCollection* segments) = 0;
    virtual HRESULT InsertSegments(int32_t index, int32_t count, ISegment* const* segments) = 0;
    virtual HRESULT InsertSegmentCollection(int32_t index, ISegmentCollection* segments) = 0;
    virtual HRESULT InsertSegmentCollectionEx(int32_t index, int32_t start, int32_t count,
                                              ISegmentCollection* segments) = 0;
    virtual HRESULT ReplaceSegments(int32_t index, int32_t count, int32_t removeCount, ISegment* const* segments) = 0;
    virtual HRESULT ReplaceSegmentCollection(int32_t index, int32_t removeCount, ISegmentCollection* segments) = 0;
    virtual HRESULT RemoveSegments(int32_t index, int32_t count, VARIANT_BOOL closeGap) = 0;
    virtual HRESULT SetCircle(IPoint* center, double radius) = 0;
    virtual HRESULT SetRectangle(IEnvelope* envelope) = 0;
    virtual HRESULT SetSegments(int32_t count, ISegment* const* segments) = 0;
    virtual HRESULT SetSegmentCollection(ISegmentCollection* segments) = 0;
    virtual HRESULT GetEnumSegments(IEnumSegment** segments) = 0;
    virtual HRESULT GetEnumCurve(IEnumCurve** walker) = 0;
    virtual HRESULT HasNonLinearSegments(VARIANT_BOOL* hasCurves) = 0;
    // Candidates near a geometry: all segments, if there is no index.
    virtual HRESULT GetIndexedEnumSegments(IGeometry* query, IEnumSegment** segments) = 0;
    virtual HRESULT FillJointAttributes() = 0;  // a value missing on one side of a joint is taken from the other
    virtual HRESULT SegmentsChanged() = 0;
};

// Parts: the points of a multipoint, the paths of a polyline, the rings of a polygon, the members of a bag

struct IGeometryCollection : Interface<IGeometryCollection> {
    static constexpr GUID Id = Uuid("C801565E-99CA-11D0-82F7-0000F8034032");

    virtual HRESULT GeometryCount(int32_t* count) = 0;
    virtual HRESULT GetGeometry(int32_t index, IGeometry** geometry) = 0;
    virtual HRESULT AddGeometry(IGeometry* geometry, const VARIANT* before, const VARIANT* after) = 0;
    virtual HRESULT QueryGeometries(int32_t index, int32_t count, IGeometry** geometries) = 0;
    virtual HRESULT AddGeometries(int32_t count, IGeometry* const* geometries) = 0;
    // Both then share the parts; multipatches take copies.
    virtual HRESULT AddGeometryCollection(IGeometryCollection* geometries) = 0;
    virtual HRESULT InsertGeometries(int32_t index, int32_t count, IGeometry* const* geometries) = 0;
    virtual HRESULT InsertGeometryCollection(int32_t index, IGeometryCollection* geometries) = 0;
    virtual HRESULT SetGeometries(int32_t count, IGeometry* const* geometries) = 0;
    virtual HRESULT SetGeometryCollection(IGeometryCollection* geometries) = 0;
    virtual HRESULT RemoveGeometries(int32_t index, int32_t count) = 0;
    virtual HRESULT GeometriesChanged() = 0;
};

struct IGeometryBag : Interface<IGeometryBag, IGeometry> {
    static constexpr GUID Id = Uuid("E353068D-99C5-5B6C-A8B3-6FF2BD5BFAAF");

    virtual HRESULT Unused15(VARIANT_BOOL* value) = 0;  // always false
};

enum class CurveDivision : int32_t {
    CutSegments = 0,  // one polyline with the paths of the curve, cut
    OnePathPerPiece = 1,
    OnePolylinePerPiece = 2,
};

// Fills a bag with the pieces of a curve.
struct IConstructGeometryCollection : Interface<IConstructGeometryCollection> {
    static constexpr GUID Id = Uuid("A7B8DEAB-936E-5A3A-8CCB-89FD83A0936D");

    virtual HRESULT DivideCurveIntoEqualParts(ICurve* curve, int32_t parts, CurveDivision division) = 0;
    virtual HRESULT DivideCurveByLength(ICurve* curve, double separation, VARIANT_BOOL asRatio,
                                        CurveDivision division) = 0;
};

// Relations between all members of two bags

struct RelationPair {
    int32_t left, right;  // indexes in this bag and in the other

    friend bool operator==(const RelationPair&, const RelationPair&) = default;
};

struct IRelationResult : Interface<IRelationResult> {
    static constexpr GUID Id = Uuid("4F81C101-7B7E-59F7-AC14-71BD6F30FA32");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetPair(int32_t index, int32_t* left, int32_t* right) = 0;
    virtual HRESULT PutPair(int32_t index, int32_t left, int32_t right) = 0;
    virtual HRESULT SetPairs(int32_t count, const RelationPair* pairs) = 0;
    virtual HRESULT SortByRight() = 0;
    virtual HRESULT SortByLeft() = 0;
    virtual HRESULT Flip() = 0;  // left becomes right
    virtual HRESULT Subtract(IRelationResult* other) = 0;
    virtual HRESULT Intersect(IRelationResult* other) = 0;
    virtual HRESULT Union(IRelationResult* other) = 0;
};

enum class GeometryRelation : int32_t {
    Disjoint,
    Intersection,
    InteriorIntersection,
    In,      // without points and lines that lie on the boundary of an area
    Within,  // with them
    PointTouch,
    LineTouch,
    Touch,
    LineCoincidence,
    Cross,
    Overlap,
    Relation,  // given as text
};

struct IRelationalOperatorNxM : Interface<IRelationalOperatorNxM> {
    static constexpr GUID Id = Uuid("954FA8C4-BF07-5FE5-8010-A5A83F0DB99D");

    virtual HRESULT Unused3() { return E_NOTIMPL; }  // keeps the others where callers expect them
    virtual HRESULT TouchesNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT ContainsNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT WithinNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT DisjointNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT IntersectsNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT CrossesNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT OverlapsNxM(IGeometryBag* other, IRelationResult** pairs) = 0;
    virtual HRESULT RelationNxM(IGeometryBag* other, const char16_t* relation, IRelationResult** pairs) = 0;
    virtual HRESULT RelateNxM(IGeometryBag* other, GeometryRelation relation, IRelationResult** pairs) = 0;
    // Drops the members that no pair names, and numbers the pairs anew.
    virtual HRESULT KeepRelatedElements(IRelationResult* pairs, VARIANT_BOOL asLeft) = 0;
};

}  // namespace ZEPH
