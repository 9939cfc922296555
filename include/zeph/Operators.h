// Relations, distances, overlays, buffers and hits. Both geometries have the same spatial reference, and the tolerance
// of the first one counts. Polygons that cross themselves are read by the odd rule. Without a spatial reference,
// the tolerance is about 4e-6 units, which in degrees is 40 cm: put one on both.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IEnumGeometry;
struct IGeometryCollection;
struct IPolyline;
struct IRay;

// Relations

enum class ContainsMode : int32_t {
    Closed = 0,    // the boundary counts as inside
    Interior = 1,  // inside, and not on the boundary alone
    Strict = 2,    // wholly in the interior; for polylines and polygons the same as Interior
};

// Relations in the plane. The boundary of an area is its outline, and that of a line its two ends, if it is open; the
// rest is the interior, and points are all interior. What lies within the XY tolerance of each other is in one place.
//
// Touches is for a line or an area and any other geometry, Crosses for a line and a line or area, and Overlaps for two
// geometries of one dimension. An empty geometry is disjoint from all others and contained in them. A bag is asked
// member by member: it is disjoint if all are, and all else holds if it holds for one of them. It has no Equals, and as
// the other geometry it is for Contains and Within alone.
struct IRelationalOperator : Interface<IRelationalOperator> {
    static constexpr GUID Id = Uuid("1B07790E-38C5-11D0-92D2-00805F7C28B0");

    // Both are of one type and cover the same places. Multipoints are compared point by point, with Zs, Ms and IDs, and
    // multipatches exactly.
    virtual HRESULT Equals(IGeometry* other, VARIANT_BOOL* result) = 0;
    // They meet, but their interiors do not.
    virtual HRESULT Touches(IGeometry* other, VARIANT_BOOL* result) = 0;
    // Nothing of the other one lies outside of this one, and their interiors meet. Within is the same the other way
    // round, but a point on the edge of an envelope is within it.
    virtual HRESULT Contains(IGeometry* other, VARIANT_BOOL* result) = 0;
    virtual HRESULT Within(IGeometry* other, VARIANT_BOOL* result) = 0;
    virtual HRESULT Disjoint(IGeometry* other, VARIANT_BOOL* result) = 0;  // they do not meet
    // A line lies partly inside of an area and partly outside, or the interiors of two lines meet in points alone.
    virtual HRESULT Crosses(IGeometry* other, VARIANT_BOOL* result) = 0;
    // The interiors share something of their own dimension, and each has a part outside of the other.
    virtual HRESULT Overlaps(IGeometry* other, VARIANT_BOOL* result) = 0;
    // The pattern of the DE-9IM matrix: nine characters out of T, F, *, 0, 1, 2, for what the interior, boundary and
    // exterior of this geometry share with those of the other.
    virtual HRESULT Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) = 0;
};

struct IRelationalOperator2 : Interface<IRelationalOperator2, IRelationalOperator> {
    static constexpr GUID Id = Uuid("839F5C7E-ED5F-4B3F-8F97-C0A9CC4817EE");

    virtual HRESULT ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) = 0;
    virtual HRESULT WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) = 0;
    virtual HRESULT IsWithinDistance(IGeometry* other, double distance, VARIANT_BOOL* result) = 0;  // no envelopes
};

struct IRelationalOperator3D : Interface<IRelationalOperator3D> {
    static constexpr GUID Id = Uuid("F6EAEFDE-888E-4F1D-B5B7-84F36DA677B0");

    virtual HRESULT Disjoint3D(IGeometry* other, VARIANT_BOOL* result) = 0;  // leaves out sides that lack a height
};

struct IRelationalOperator3D2 : Interface<IRelationalOperator3D2, IRelationalOperator3D> {
    static constexpr GUID Id = Uuid("CC14F157-EC46-4498-8148-FDE8D6B43E20");

    virtual HRESULT IsWithinDistance3D(IGeometry* other, double distance, VARIANT_BOOL* result) = 0;  // as Disjoint3D
};

// Distances, in the unit of the coordinates. An extension is a mask of CurveExtension. In space a multipatch is its
// surface, not the body within.

struct IProximityOperator : Interface<IProximityOperator> {
    static constexpr GUID Id = Uuid("1B07790F-38C5-11D0-92D2-00805F7C28B0");

    // Of a polygon the nearest point of its boundary, also from inside.
    virtual HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) = 0;
    virtual HRESULT ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) = 0;
    virtual HRESULT ReturnDistance(IGeometry* other, double* distance) = 0;
};

struct IProximityOperator3D : Interface<IProximityOperator3D> {
    static constexpr GUID Id = Uuid("97E08CF7-7A24-4290-BA8A-ACEDB753B42C");

    virtual HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) = 0;
    virtual HRESULT ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) = 0;
    virtual HRESULT ReturnDistance3D(IGeometry* other, double* distance) = 0;  // leaves out sides that lack a height
};

// New geometries. Union, SymmetricDifference, Cut, CutIntoPieces, BufferMany, IntersectToBag and the boundary of a line
// want geometries that are known to be simple: call Simplify first, or PutIsKnownSimple where it is certain.
//
// Intersect, Union, Difference and SymmetricDifference are planar: of lines that overlap one stays, and upright pieces
// are dropped. Clip and Cut keep all. Results have heights and measures if the first operand is aware of them; the
// union and the symmetric difference of polygons, if both are. A new vertex has those of the line that it lies on.
// Where that has none, its height is even between its neighbours, and it has no measure. In intersections and
// differences, a part without any height gets the lowest of the first operand.

struct ITopologicalOperator : Interface<ITopologicalOperator> {
    static constexpr GUID Id = Uuid("1B077911-38C5-11D0-92D2-00805F7C28B0");

    // Sides meet in vertices alone, rings are closed, neither cross nor touch themselves, and exterior ones run
    // clockwise. Of a polyline that is aware of M see IsSimpleNonPlanar.
    virtual HRESULT IsSimple(VARIANT_BOOL* isSimple) = 0;
    virtual HRESULT IsKnownSimple(VARIANT_BOOL* isKnownSimple) = 0;  // without looking
    // Makes it simple: lines get a vertex where they cross, and areas are read by the odd rule. The points of a
    // multipoint come out sorted. A polyline that is aware of M is simplified as by IPolyline::SimplifyNonPlanar.
    virtual HRESULT Simplify() = 0;
    // All within the distance, or with a negative one, all of an area that is farther from its outline. In the unit of
    // the coordinates, also if these are degrees: for metres on the globe see Buffers.h. Round corners are true arcs.
    // Buffers of lines and areas end at the XY domain of the spatial reference; wide ones of long, tangled shapes are
    // up to 0.1 % too narrow.
    virtual HRESULT Buffer(double distance, IGeometry** buffer) = 0;
    virtual HRESULT ConvexHull(IGeometry** hull) = 0;
    // What both have in common, of one dimension: that of a lower one is left out. See IntersectToBag for all.
    virtual HRESULT Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) = 0;
    virtual HRESULT Union(IGeometry* other, IGeometry** result) = 0;  // not of envelopes: see SetRectangle
    // This geometry becomes the union of all those given, in one step. Unions only gather multipatches. In all other
    // calls here, a multipatch is the area that it covers, and can only be the first operand; Clip refuses it.
    virtual HRESULT ConstructUnion(IEnumGeometry* geometries) = 0;
    virtual HRESULT Difference(IGeometry* other, IGeometry** result) = 0;  // not of envelopes that meet this one
    virtual HRESULT SymmetricDifference(IGeometry* other, IGeometry** result) = 0;
    // Lines along the edge are dropped: see ClipWithBoundary. A bag drops members of which nothing is left.
    virtual HRESULT Clip(IEnvelope* envelope) = 0;
    virtual HRESULT QueryClipped(IEnvelope* envelope, IGeometry* result) = 0;
    virtual HRESULT QueryClippedDense(IEnvelope* envelope, double maxSegmentLength, IGeometry* result) = 0;
    // What lies to the left and to the right of the cutter, as it runs; of a polygon, what a closed cutter surrounds is
    // on the right. Parts that it does not cross stay whole: those of a polygon come out on the left, those of a
    // polyline on the right, unless they end on it. The loops of a cutter within a polygon do not count. Of a polygon,
    // the call fails where an open cutter divides nothing, and where a piece would lie on both sides: see
    // CutIntoPieces.
    virtual HRESULT Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) = 0;
    virtual HRESULT Boundary(IGeometry** boundary) = 0;  // of a closed line, the point where it begins
    virtual HRESULT ClipDense(IEnvelope* envelope, double maxSegmentLength) = 0;
    virtual HRESULT QueryTzShape(void** shape) = 0;  // for the library's own use; may be null
};

struct ITopologicalOperator2 : Interface<ITopologicalOperator2, ITopologicalOperator> {
    static constexpr GUID Id = Uuid("805AEEB0-1D4C-11D4-9F75-00C04F6BDD7F");

    virtual HRESULT BufferMany(int32_t count, const double* distances, IEnumGeometry** buffers) = 0;  // no multipoints
    virtual HRESULT ClipToDomain() = 0;  // of the spatial reference
    virtual HRESULT PutIsKnownSimple(VARIANT_BOOL isKnownSimple) = 0;
    // All that a line and an area share: a bag of common points and lines. With points, a multipoint.
    virtual HRESULT IntersectToBag(IGeometry* other, IGeometry** result) = 0;
};

enum class NonSimpleReason : uint32_t {
    None = 0,
    Gap = 2,       // between two segments of a part, or in a route a segment that runs against the others
    NoLength = 3,  // a part or a segment, or a point that is missing
    Crossing = 4,  // or an overlap, or a ring that runs the wrong way
    OpenRing = 5,
    EmptyPart = 6,     // or an empty point
    MissingValue = 7,  // of an attribute, where a segment goes on from one that has it
    Disconnected = 8,  // the part of a route, which may cross itself
    DuplicatePoint = 10,
};

struct ITopologicalOperator3 : Interface<ITopologicalOperator3, ITopologicalOperator2> {
    static constexpr GUID Id = Uuid("D4DC3B12-88EA-42D8-87B7-4EB7460737C1");

    virtual HRESULT IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) = 0;
    // Folds longitudes into the turn that the geometry's own reference shows. Refuses geometries that are projected
    // themselves.
    virtual HRESULT SnapEx(ISpatialReference* reference, double distance) = 0;
};

struct ITopologicalOperator4 : Interface<ITopologicalOperator4, ITopologicalOperator3> {
    static constexpr GUID Id = Uuid("6ABA2E62-630E-4D93-86CA-3D397C28CF44");

    virtual HRESULT CutIntoPieces(IPolyline* cutter, IGeometryCollection** pieces) = 0;  // polygons only
};

struct ITopologicalOperator5 : Interface<ITopologicalOperator5, ITopologicalOperator4> {
    static constexpr GUID Id = Uuid("8E98AF7F-791E-419E-BA0B-60BA36B27639");

    virtual HRESULT ClipWithBoundary(IEnvelope* envelope, VARIANT_BOOL keepBoundary) = 0;  // polylines only
};

// The same with a switch: with `leaveCut`, the lines of a result stay cut where the operands met, and unions of lines
// are only gathered.
struct ITopologicalOperator6 : Interface<ITopologicalOperator6> {
    static constexpr GUID Id = Uuid("5BB94960-4A59-48FF-AACD-D0E906C56E0D");

    virtual HRESULT ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) = 0;
    virtual HRESULT IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension,
                                IGeometry** result) = 0;
    virtual HRESULT UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) = 0;
    virtual HRESULT IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) = 0;
    virtual HRESULT DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) = 0;
    virtual HRESULT SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) = 0;
    virtual HRESULT SimplifyWithZ() = 0;  // fills missing heights first
};

// The nearest place of a geometry, for a point that somebody has picked. A radius of -1 reaches however far. Outputs
// may be null; a miss (S_FALSE) leaves `hitPoint` and `hitDistance` as they are. Of several kinds of places the first
// one that is near enough counts: the centroid, vertices, ends, midpoints, then the boundary; for envelopes
// the other way round. For a vertex, `segmentIndex` is its index; `rightSide` counts for the boundary alone.

enum HitPart : uint32_t {
    HitVertex = 1,
    HitBoundary = 4,
    HitMidpoint = 8,
    HitEndpoint = 16,
    HitCentroid = 32,
    HitSurface = 64,
};

struct IHitTest : Interface<IHitTest> {
    static constexpr GUID Id = Uuid("0EB12C6E-18F6-11D1-8337-0000F8775BE9");

    virtual HRESULT HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                            double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide,
                            VARIANT_BOOL* hit) = 0;
};

// Heights count in the unit of X and Y, also in degrees. Multipatches answer by their footprint.
struct IHitTest3D : Interface<IHitTest3D> {
    static constexpr GUID Id = Uuid("A2FA4E9A-4E10-4A62-9EED-48680A7423DD");

    virtual HRESULT HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                              double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) = 0;
    // What lies within an angle (radians) of the line of sight. `hitDistance` counts from the ray for a vertex, from
    // its origin for the surface; for the boundary it is the tangent of the angle. `hit` is 1, and not VARIANT_TRUE.
    // The part of a multipatch is told for a vertex alone.
    virtual HRESULT HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                               int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) = 0;
};

}  // namespace ZEPH
