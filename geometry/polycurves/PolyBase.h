// What polylines and polygons have in common: nearly everything. Their parts: PartStore.h.
//
//   PolyBase.cpp              life, extent, comparison, the marks that callers ask about
//   PolycurvePoints.cpp       the polycurve as a list of points
//   PolycurveParts.cpp        as a list of paths or rings
//   PolycurveSegments.cpp     as a list of segments
//   PolycurvePositions.cpp    ends, points along it, subcurves, hits
//   PolycurveNearest.cpp      all positions that are nearest to a point
//   PolycurveSights.cpp       hits by rays
//   PolycurveTopology.cpp     simplicity, hull, buffers, cuts, overlays
//   PolycurveTransform.cpp    moves and transformations
//   PolycurveProjection.cpp   other spatial references
//   PolycurveShapes.cpp       shape buffers, streams
//   PolycurveXml.cpp          the elements of its XML form
//   PolycurveWkb.cpp          well-known binary
//   PolycurveDrawing.cpp      records and arrays for drawing
//   PolycurveRaster.cpp       quick answers for whole regions
//   PolygonAreas.cpp          area, centroid, label point
//   PolygonRings.cpp          exterior and interior rings
//   PolygonSurface.cpp        the polygon as triangles in space
//   editing/                  more or fewer vertices, smooth curves, splits; cuts and reshaping by a line;
//                             extending; offsets, fractal curves, fitted Bezier curves
//   measures/                 heights, measures and IDs: as they are, from neighbours, from known measures, from a
//                             surface; points that have a measure; what a network needs to know of the vertices;
//                             lengths, areas and new vertices on the globe
//   Polyline.h, Polygon.h     what tells the two apart
//
// Both classes share one table of methods. A polyline does not tell callers of those that only polygons have, nor a
// polygon of the others.

#pragma once

#include <functional>

#include "geometry/base/ElementRange.h"
#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorLayers.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/formats/ShapeLayer.h"
#include "geometry/formats/XmlLayer.h"
#include "geometry/enumerators/CurveSource.h"
#include "geometry/polycurves/PartStore.h"
#include "math/polycurves/PolycurvePositions.h"
#include "zeph/Areas.h"
#include "zeph/Collections.h"
#include "zeph/Enumerators.h"
#include "zeph/Operators.h"
#include "zeph/Polycurves.h"
#include "zeph/Shapes.h"
#include "zeph/Transformations.h"
#include "zeph/VertexAttributes.h"
#include "zeph/Xml.h"

namespace ZEPH {

// Needed ahead of its definition, as PolycurveInterfaces::Self returns it although PolyBase is
// itself derived from that class. The bodies of Self follow after PolyBase, because static_cast
// can go down to a derived class only once the derivation is known.
class PolyBase;
// The names of these structs are enough for the declarations below, which use them by reference,
// in a span or in vectors. Whoever defines or calls such a method needs the full types.
struct HitAnswers;
struct DensifiedSegment;
struct NearestAnswers;
struct SplitRequest;
struct SplitResult;

// The interfaces, for the layers below PolyBase.
class PolycurveInterfaces : public IGeometry5,
                            public IPolygon4,
                            public IPolyline6,
                            public ICurve3,
                            public IPolycurve3,
                            public IPolycurveGeodetic,
                            public IZEPHShape3,
                            public IWin32Shape2,
                            public IPersistStream,
                            public IProximityOperator,
                            public IRelationalOperator2,
                            public ITopologicalOperator5,
                            public ISegmentCollection,
                            public IPointCollection4,
                            public IGeometryCollection,
                            public IWkb,
                            public IMAware,
                            public IZAware,
                            public IPointIDAware,
                            public IClone,
                            public ISpatialIndex2,
                            public ITransform2D,
                            public ITransform3D,
                            public IOpenGLShape,
                            public IMSnap,
                            public ITriangulatedShape,
                            public IXMLSerialize,
                            public ICurve3D,
                            public IPolycurve3D,
                            public IPolycurve3DImpl,
                            public IProximityOperator3D,
                            public IRelationalOperator3D2,
                            public IXMLVersionSupport,
                            public IAttributeAwareness,
                            public IHitTest,
                            public IHitTest3D,
                            public IGeometryCollectionImpl,
                            public ITopologicalOperator6,
                            public IYnkShape,
                            public IZ2,
                            public IConstructGeodetic,
                            public IConstructCurve4,
                            public IVertexAttribute2,
                            public IInternalGeometryMethods,
                            public ITransform3D2,
                            public IPolycurveImpl,
                            public IPointCollection6,
                            public IArea,
                            public IPolygon5,
                            public IArea3D,
                            public IAreaGeodetic,
                            public IConstructCurve3,
                            public IMSegmentation4,
                            public INetworkShape,
                            public INetworkShape3D,
                            public IGeometryMemoryEstimatorImpl {
public:
    // One answer for all the interfaces, so that ComPtr<PolyBase> works.
    HRESULT QueryInterface(const GUID& id, void** object) override = 0;
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

protected:
    ~PolycurveInterfaces() = default;

    PolyBase& Self();
    const PolyBase& Self() const;

    template <class I>
    HRESULT Report(const Failure& failure) const;
};

// Holds one shape and answers for it through all interfaces at once. The parts lie in store_ and
// the spatial reference in the inherited reference_; the layers in between reach this class
// through Self, so what they need of it is public. Views, counts and extent are read from the
// store. Edits of the parts as objects go through EditParts, which also notes that the polycurve
// is now in its edit form, while whole new shapes come in through Become.
class PolyBase : public Layered<PolycurveInterfaces, ReferenceLayer, ProjectionLayer, VertexAwareness, RelationLayer,
                                ProximityLayer, ShapeLayer, ShapeStreamLayer, XmlLayer>,
                 public CurveSource {
    using Layers = Layered<PolycurveInterfaces, ReferenceLayer, ProjectionLayer, VertexAwareness, RelationLayer,
                           ProximityLayer, ShapeLayer, ShapeStreamLayer, XmlLayer>;

public:
    // For the library's own classes

    bool IsPolygon() const { return isPolygon_; }
    // The way to a plain IGeometry or IUnknown pointer. The class inherits many COM interfaces,
    // each of which brings its own IUnknown, so a direct conversion would be ambiguous; going
    // through IGeometry5 settles on one of them.
    IGeometry5* This() { return this; }
    // The pointer is not counted for the caller and is good only as long as the polycurve keeps
    // this reference. Whoever hands it on, as GetSpatialReference does, has to add a count. It may
    // be null, which PutSpatialReference allows for before it compares tolerances.
    ISpatialReference2* Reference() const {
        // A polycurve that was given no reference itself may get one from the parts it holds as
        // objects, and does so only when somebody asks. That is why this const method can change
        // the state, and why reference_ is read again afterwards.
        if (!reference_ && store_.HasObjects()) store_.TakeReference();
        return reference_.Get();
    }
    // A mask of bits such as kVertexZ, kVertexM and kVertexID. Test it with &, not with ==, since
    // several bits may be set at once: a polycurve with heights and measures has both of the first
    // two.
    uint32_t Awareness() const { return store_.Awareness(); }

    // All parts as they are now, with the attributes that the polycurve is aware of. Lives until the polycurve is asked
    // or changed again.
    const PolycurveView& View() { return store_.View(); }
    // Refers to the box inside the store and is no copy. Whoever needs it beyond the next change
    // has to copy it, as QueryWKSEnvelope does for its callers.
    const WKSEnvelope& Extent() { return store_.Extent(); }
    // Work done straight on the store does not set isEditForm_, as EditParts does, nor does it
    // turn the failures of parts into reports for an interface. Code that lets parts be edited as
    // objects has to see to both.
    PartStore& Parts() { return store_; }

    // Itself, or where callers have left out the last vertex of a ring, or its sides miss each other, a copy with whole rings:
    // areas end there all the same. It lives until the polycurve is changed.
    PolyBase& AsArea();
    // Itself, or its simple form in the plane, also where it is aware of measures. It lives as long.
    PolyBase& AsSimple();

    // The polycurve becomes this, and keeps its spatial reference. Its awareness is that of the data.
    using Simplicity = ZEPH::Simplicity;
    // Unless told otherwise, nothing is claimed about simplicity. What is passed here is what
    // IsKnownSimple later builds its answer on, so Known belongs only to data whose source vouches
    // for it, as in Assign, where the source is asked first.
    void Become(PolycurveData data, Simplicity simplicity = Simplicity::Unknown);

    // New vertices at the points of the curve that are nearest to those given. Where it passes such a point several times, the
    // first pass gets the vertex, or the one that the Ms of all points tell.
    enum class Passes : uint8_t { First, InOrderOfMs };
    HRESULT SplitAtAll(IEnumVertex* points, bool projectOnto, bool createParts, double cutoffDistance, Measure measure,
                       Passes passes, IEnumSplitPoint** splitPoints);

    // What the layers ask for, and constants of the class that this is.
    const ClassInfo& kClass;
    const ShapeKind& kShapeKind;
    bool HasValid(VertexAttributeType type);
    uint32_t ShapeContent() const;
    uint64_t ShapeSize(uint32_t sections) const;
    ShapeSections PutShape(ByteWriter& writer, uint32_t sections, uint32_t exportFlags);
    void WriteElements(IXMLSerializeData& data);
    void ReadElements(IXMLSerializeData& data);

    // CurveSource
    IGeometry* Geometry() override { return This(); }
    // The store counts in size_t, the interface in int32_t. The cast is not checked, so the count
    // has to stay below 2147483648.
    int32_t PartCount() override { return static_cast<int32_t>(store_.PartCount()); }
    // The part is not checked at this level. Callers keep it from 0 to PartCount() - 1, because
    // the cast to size_t would turn -1 into the largest number there is rather than into the last
    // part.
    int32_t SegmentCountOfPart(int32_t part) override {
        return static_cast<int32_t>(store_.SegmentCountOfPart(static_cast<size_t>(part)));
    }
    // Given by value: what a caller does to the returned record itself does not change the
    // polycurve. Both indices start at 0, and the segment is counted within its part, not along
    // the whole polycurve.
    SegmentValue ValueOfSegment(int32_t part, int32_t segment) override {
        return store_.SegmentAt(static_cast<size_t>(part), static_cast<size_t>(segment));
    }
    ComPtr<ISegment> SegmentObject(int32_t part, int32_t segment) override;
    // True for a new polycurve. The first EditParts turns it to false, even if that edit fails,
    // since the flag is set before the work begins. A clone takes over the answer of its source.
    bool HandsOutCopies() override { return !isEditForm_; }
    // Counts the vertices of all parts together, the same number that IsEmpty compares with 0. A
    // polycurve whose parts have no vertices is therefore empty, whatever PartCount says.
    int32_t VertexCount() override { return static_cast<int32_t>(store_.PointCount()); }
    VertexLocation LocateVertex(int32_t i) override;
    // Writes into a point that the caller already has, so a walk over many vertices can use the
    // same one again. The index runs through the whole polycurve, and a negative one must not get
    // here, as the cast would make it huge.
    void ShowVertexIn(int32_t i, IPoint& point) override { ShowVertex(static_cast<size_t>(i), point); }
    // The record is a copy as well; to change the vertex, a caller has to give the altered record
    // back through PutValueOfVertex.
    VertexRecord ValueOfVertex(int32_t i) override { return store_.VertexAt(static_cast<size_t>(i)); }
    void PutValueOfVertex(int32_t i, const VertexRecord& value) override;

    // IGeometry
    HRESULT GeometryType(GeometryTypeCode* type) override {
        // Follows isPolygon_, which is fixed at construction, so the answer never changes during
        // the life of an object. Assign and IsEqual compare it with the type of the other geometry
        // and go no further when the two differ.
        return Give(type, isPolygon_ ? GeometryTypeCode::Polygon : GeometryTypeCode::Polyline);
    }
    // Areas for a polygon and Curves for a polyline, also while the polycurve is empty: the answer
    // depends on the class alone, not on the vertices.
    HRESULT Dimension(GeometryDimension* dimension) override {
        return Give(dimension, isPolygon_ ? GeometryDimension::Areas : GeometryDimension::Curves);
    }
    HRESULT GetSpatialReference(ISpatialReference** reference) override;
    // The moment of the call matters, because the tolerance of the reference held so far is
    // compared with that of the new one. Clone and NewPolycurve call it before there is a shape;
    // Assign calls it last, when the shape is already in place, so that the mark taken over is
    // looked at too.
    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override;
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT NormalizeLongitude() override;
    HRESULT NormalizeLongitudeFrom(double longitude) override;

    // IGeometry2

    // IGeometry3
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override;
    // More than reading a flag: the view is brought up to date first, as callers may hold parts
    // and change them without the polycurve being told. Reading store_.changed without that step
    // could miss such a change.
    HRESULT GetChangedFlag(VARIANT_BOOL* changed) override;
    // Sets the flag and nothing else: extent, index and mark of simplicity stay as they are.
    // Anything but VARIANT_FALSE counts as true, so callers that pass 1 instead of VARIANT_TRUE,
    // which is -1, are understood too.
    HRESULT PutChangedFlag(VARIANT_BOOL changed) override;

    // IGeometry4

    // IGeometry5
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) override;
    HRESULT GetCentroid(IPoint** centroid) override;

    // ICurve
    HRESULT Length(double* length) override;
    // By the rules of COM, an object that comes back through IPoint** is counted for the caller,
    // who has to release it. The Query methods take IPoint* instead, a point that the caller has
    // made beforehand, and leave nothing to release.
    HRESULT GetFromPoint(IPoint** point) override;
    HRESULT PutFromPoint(IPoint* point) override;
    HRESULT QueryFromPoint(IPoint* point) override;
    HRESULT GetToPoint(IPoint** point) override;
    HRESULT PutToPoint(IPoint* point) override;
    HRESULT QueryToPoint(IPoint* point) override;
    HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                  double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) override;
    HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                         ILine* tangent) override;
    HRESULT QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                        ILine* normal) override;
    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override;
    HRESULT ReverseOrientation() override;
    HRESULT IsClosed(VARIANT_BOOL* isClosed) override;

    // IPolycurve
    HRESULT Densify(double maxSegmentLength, double maxDeviation) override;
    HRESULT Generalize(double maxOffset) override;
    HRESULT GeneralizeByToleranceFactor(double factor) override;
    HRESULT Smooth(double maxOffset) override;
    HRESULT SplitAtPoint(IPoint* point, VARIANT_BOOL projectOnto, VARIANT_BOOL createPart, VARIANT_BOOL* splitHappened,
                         int32_t* newPartIndex, int32_t* newVertexIndex) override;
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart, VARIANT_BOOL* splitHappened,
                            int32_t* newPartIndex, int32_t* newVertexIndex) override;

    // IPolygon
    HRESULT FindExteriorRing(IRing* interior, IRing** exterior) override;
    HRESULT GetExteriorRingCount(int32_t* count) override;
    HRESULT QueryExteriorRings(IRing** rings) override;
    HRESULT GetInteriorRingCount(IRing* exterior, int32_t* count) override;
    HRESULT QueryInteriorRings(IRing* exterior, IRing** rings) override;
    HRESULT Close() override;
    HRESULT SimplifyPreserveFromTo() override;

    // IPolygon2
    HRESULT QueryExteriorRingsEx(int32_t count, IRing** rings) override;
    HRESULT QueryInteriorRingsEx(IRing* exterior, int32_t count, IRing** rings) override;
    HRESULT QueryConnectedComponents(int32_t count, IPolygon** polygons) override;
    HRESULT QueryConnectedComponentsEx(int32_t count, int32_t* returned, IPolygon** polygons,
                                       VARIANT_BOOL* more) override;

    // IPolygon3
    HRESULT SimplifyPlain() override;
    // Shares its name with the SimplifyEx of polylines further down. The number of arguments tells
    // them apart: two here, one there. As both lie in one class, a default value for the second
    // argument would make calls with one argument ambiguous.
    HRESULT SimplifyEx(VARIANT_BOOL preserveFromPoints, VARIANT_BOOL closeRings) override;

    // IPolygon4
    HRESULT GetExteriorRingBag(IGeometryBag** rings) override;
    HRESULT GetInteriorRingBag(IRing* exterior, IGeometryBag** rings) override;
    HRESULT GetConnectedComponentBag(IGeometryBag** polygons) override;
    HRESULT GetConnectedComponentBagEx(IGeometryBag** polygons) override;

    // IPolyline
    HRESULT Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) override;
    HRESULT SimplifyNonPlanar() override;

    // IPolyline3
    HRESULT CutEx(IPolyline* cutter, IGeometry** left, IGeometry** right) override;

    // IPolyline4
    HRESULT SimplifyEx(VARIANT_BOOL planar) override;

    // IPolyline5
    HRESULT ReshapeEx(IPath* reshapePath, VARIANT_BOOL interpolateAttributes, VARIANT_BOOL* reshaped) override;

    // IPolyline6
    HRESULT SimplifyNonPlanarKeepParts() override;
    HRESULT IsSimpleNonPlanar(NonSimpleReason* reason, VARIANT_BOOL* isSimple) override;

    // ICurve2
    HRESULT PutEndPoints(IPoint* from, IPoint* to) override;

    // ICurve3
    HRESULT QueryPointsAndDistances(uint32_t extension, double searchRadius, IPoint* query, VARIANT_BOOL asRatio,
                                    double* distanceFrom, IEnumPointAndDistance** nearest) override;

    // IPolycurve2
    HRESULT SplitAtPoints(IEnumVertex* points, VARIANT_BOOL projectOnto, VARIANT_BOOL createParts,
                          double cutoffDistance, IEnumSplitPoint** splitPoints) override;
    HRESULT SplitAtDistances(int32_t count, const double* distances, VARIANT_BOOL asRatio, VARIANT_BOOL createParts,
                             IEnumSplitPoint** splitPoints) override;
    HRESULT DensifyByAngle(double maxSegmentLength, double maxAngle) override;

    // IPolycurve3
    HRESULT DensifyByAngleWithSources(double maxSegmentLength, double maxAngle, VARIANT_BOOL includeKept,
                                      int32_t* count, DensifySource** sources) override;
    HRESULT DensifyWithSources(double maxSegmentLength, double maxDeviation, VARIANT_BOOL includeKept, int32_t* count,
                               DensifySource** sources) override;

    // IPolycurve4
    HRESULT DensifyGeodeticByLength(double maxSegmentLength) override;

    // IPolycurveGeodetic
    HRESULT GetGeodeticLength(GeodeticType type, ILinearUnit* unit, double* length) override;
    HRESULT DensifyGeodetic(GeodeticType type, ILinearUnit* unit, GeodeticDensifyMethod method, double limit) override;

    // IZEPHShape2
    HRESULT QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) override;

    // IZEPHShape3
    HRESULT WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) override;
    HRESULT ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) override;

    // IWin32Shape
    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    // IWin32Shape2
    HRESULT QueryWin32ShapeToFill(VARIANT_BOOL fill, ITransformation* display, IGeometry* clip, uint32_t* size,
                                  uint8_t** buffer, VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    // IPersistStream
    HRESULT Load(IStream* stream) override;

    // IProximityOperator
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;

    // IRelationalOperator
    HRESULT Equals(IGeometry* other, VARIANT_BOOL* result) override;

    // ITopologicalOperator
    HRESULT IsSimple(VARIANT_BOOL* isSimple) override { return IsSimpleEx(nullptr, isSimple); }
    // Answers from the mark in the store, which Become and PutIsKnownSimple set. IsSimple, just
    // above, goes to IsSimpleEx instead and passes null for the reason, so IsSimpleEx has to
    // accept a caller who does not want to know it.
    HRESULT IsKnownSimple(VARIANT_BOOL* isKnownSimple) override;
    HRESULT Simplify() override;
    HRESULT Buffer(double distance, IGeometry** buffer) override;
    HRESULT ConvexHull(IGeometry** hull) override;
    // The forms without leaveCut lead to their Ex counterparts with VARIANT_FALSE, so each
    // operation is written only once. Mind the order here: the dimension comes second in Intersect
    // but third in IntersectEx, behind leaveCut.
    HRESULT Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) override {
        return IntersectEx(other, VARIANT_FALSE, dimension, result);
    }
    // A change to UnionEx reaches callers of both forms. Whatever has to differ between them can
    // only hang on leaveCut, since nothing else tells UnionEx which way a call came.
    HRESULT Union(IGeometry* other, IGeometry** result) override { return UnionEx(other, VARIANT_FALSE, result); }
    HRESULT ConstructUnion(IEnumGeometry* geometries) override { return ConstructUnionEx(geometries, VARIANT_FALSE); }
    HRESULT Difference(IGeometry* other, IGeometry** result) override {
        return DifferenceEx(other, VARIANT_FALSE, result);
    }
    HRESULT SymmetricDifference(IGeometry* other, IGeometry** result) override {
        return SymmetricDifferenceEx(other, VARIANT_FALSE, result);
    }
    HRESULT Clip(IEnvelope* envelope) override;
    HRESULT QueryClipped(IEnvelope* envelope, IGeometry* result) override;
    HRESULT QueryClippedDense(IEnvelope* envelope, double maxSegmentLength, IGeometry* result) override;
    HRESULT Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) override;
    HRESULT Boundary(IGeometry** boundary) override;
    HRESULT ClipDense(IEnvelope* envelope, double maxSegmentLength) override;
    HRESULT QueryTzShape(void** shape) override;

    // ITopologicalOperator2
    HRESULT BufferMany(int32_t count, const double* distances, IEnumGeometry** buffers) override;
    HRESULT ClipToDomain() override;
    // Takes the caller's word without looking at a single segment. True becomes Known and false
    // becomes Unknown, not a claim that the shape is faulty; false is the way to withdraw a mark
    // that no longer holds.
    HRESULT PutIsKnownSimple(VARIANT_BOOL isKnownSimple) override;
    // Has no dimension to pass on, unlike Intersect.
    HRESULT IntersectToBag(IGeometry* other, IGeometry** result) override {
        return IntersectToBagEx(other, VARIANT_FALSE, result);
    }

    // ITopologicalOperator3
    HRESULT IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) override;
    HRESULT SnapEx(ISpatialReference* reference, double distance) override;

    // ITopologicalOperator4
    HRESULT CutIntoPieces(IPolyline* cutter, IGeometryCollection** pieces) override;

    // ITopologicalOperator5
    HRESULT ClipWithBoundary(IEnvelope* envelope, VARIANT_BOOL keepBoundary) override;

    // ISegmentCollection
    HRESULT SegmentCount(int32_t* count) override;
    HRESULT GetSegment(int32_t index, ISegment** segment) override;
    HRESULT AddSegment(ISegment* segment, const VARIANT* before, const VARIANT* after) override;
    HRESULT QuerySegments(int32_t index, int32_t count, ISegment** segments) override;
    // The const behind the star makes the array an input: its pointers cannot be exchanged for
    // others. In QuerySegments it is missing, because there the method writes the pointers into
    // room that the caller provides.
    HRESULT AddSegments(int32_t count, ISegment* const* segments) override;
    HRESULT AddSegmentCollection(ISegmentCollection* segments) override;
    HRESULT InsertSegments(int32_t index, int32_t count, ISegment* const* segments) override;
    HRESULT InsertSegmentCollection(int32_t index, ISegmentCollection* segments) override;
    HRESULT InsertSegmentCollectionEx(int32_t index, int32_t start, int32_t count,
                                      ISegmentCollection* segments) override;
    HRESULT ReplaceSegments(int32_t index, int32_t count, int32_t removeCount, ISegment* const* segments) override;
    HRESULT ReplaceSegmentCollection(int32_t index, int32_t removeCount, ISegmentCollection* segments) override;
    HRESULT RemoveSegments(int32_t index, int32_t count, VARIANT_BOOL closeGap) override;
    HRESULT SetCircle(IPoint* center, double radius) override;
    HRESULT SetRectangle(IEnvelope* envelope) override;
    HRESULT SetSegments(int32_t count, ISegment* const* segments) override;
    HRESULT SetSegmentCollection(ISegmentCollection* segments) override;
    HRESULT GetEnumSegments(IEnumSegment** segments) override;
    HRESULT GetEnumCurve(IEnumCurve** walker) override;
    HRESULT HasNonLinearSegments(VARIANT_BOOL* hasCurves) override;
    HRESULT GetIndexedEnumSegments(IGeometry* query, IEnumSegment** segments) override;
    HRESULT FillJointAttributes() override;
    HRESULT SegmentsChanged() override;

    // IPointCollection
    HRESULT PointCount(int32_t* count) override;
    HRESULT GetPoint(int32_t index, IPoint** point) override;
    HRESULT AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) override;
    HRESULT UpdatePoint(int32_t index, IPoint* point) override;
    // Here the pointers are const although the method is a query: it cannot put new points into
    // the array, so each of the count entries has to be an existing point that can be filled.
    // QuerySegments and QueryGeometries work the other way and hand out pointers.
    HRESULT QueryPoints(int32_t index, int32_t count, IPoint* const* points) override;
    HRESULT InsertPoints(int32_t index, int32_t count, IPoint* const* points) override;
    HRESULT InsertPointCollection(int32_t index, IPointCollection* points) override;
    HRESULT AddPoints(int32_t count, IPoint* const* points) override;
    HRESULT AddPointCollection(IPointCollection* points) override;
    HRESULT SetPoints(int32_t count, IPoint* const* points) override;
    HRESULT SetPointCollection(IPointCollection* points) override;
    HRESULT RemovePoints(int32_t index, int32_t count) override;
    HRESULT GetEnumVertices(IEnumVertex** vertices) override;
    // A bare array does not know its length, so count must not be larger than the number of
    // records behind points. The same goes for the other methods that take or fill arrays of
    // WKSPoint or WKSPointZ.
    HRESULT AddWKSPoints(int32_t count, const WKSPoint* points) override;
    HRESULT SetWKSPoints(int32_t count, const WKSPoint* points) override;
    HRESULT QueryWKSPoints(int32_t index, int32_t count, WKSPoint* points) override;

    // IPointCollection2
    HRESULT InsertWKSPoints(int32_t index, int32_t count, const WKSPoint* points) override;
    HRESULT ReplacePoints(int32_t index, int32_t count, int32_t removeCount, IPoint* const* points) override;
    HRESULT ReplacePointCollection(int32_t index, int32_t removeCount, IPointCollection* points) override;
    HRESULT QueryPointAt(int32_t index, IPoint* point) override;

    // IPointCollection3
    HRESULT GetPoints(int32_t, int32_t, IPoint**) override { return E_NOTIMPL; }
    HRESULT GetIndexedEnumVertices(IGeometry*, IEnumVertex**) override { return E_NOTIMPL; }

    // IPointCollection4
    HRESULT AddWKSPointZs(int32_t count, const WKSPointZ* points) override;
    HRESULT SetWKSPointZs(int32_t count, const WKSPointZ* points) override;
    HRESULT QueryWKSPointZs(int32_t index, int32_t count, WKSPointZ* points) override;
    HRESULT InsertWKSPointZs(int32_t index, int32_t count, const WKSPointZ* points) override;

    // IGeometryCollection
    HRESULT GeometryCount(int32_t* count) override;
    HRESULT GetGeometry(int32_t index, IGeometry** geometry) override;
    HRESULT AddGeometry(IGeometry* geometry, const VARIANT* before, const VARIANT* after) override;
    HRESULT QueryGeometries(int32_t index, int32_t count, IGeometry** geometries) override;
    HRESULT AddGeometries(int32_t count, IGeometry* const* geometries) override;
    HRESULT AddGeometryCollection(IGeometryCollection* geometries) override;
    HRESULT InsertGeometries(int32_t index, int32_t count, IGeometry* const* geometries) override;
    HRESULT InsertGeometryCollection(int32_t index, IGeometryCollection* geometries) override;
    HRESULT SetGeometries(int32_t count, IGeometry* const* geometries) override;
    HRESULT SetGeometryCollection(IGeometryCollection* geometries) override;
    HRESULT RemoveGeometries(int32_t index, int32_t count) override;
    HRESULT GeometriesChanged() override;

    // IWkb
    HRESULT QueryWkbSize(uint32_t* size) override;
    HRESULT WriteWkb(uint32_t* size, uint8_t* buffer) override;
    HRESULT ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    // Replaces shape, mark and spatial reference, and the leave to index as far as the source can
    // tell its own. The source has to be of the same type: a polygon refuses a polyline with
    // kNotAPolygon and stays as it was, because the types are compared before anything is taken
    // over.
    HRESULT Assign(IClone* source) override;
    // Look at equal, not only at the result. A different type or spatial reference gives S_FALSE,
    // which SUCCEEDED lets pass like S_OK, and equal is false by then. Only a null argument gives
    // E_POINTER.
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // ISpatialIndex
    HRESULT PutAllowIndexing(VARIANT_BOOL allow) override;
    // Tells whether an index is allowed, not whether there is one: PutAllowIndexing with true just
    // notes the leave and builds nothing.
    HRESULT GetAllowIndexing(VARIANT_BOOL* allow) override;
    // Drops the index in the store but leaves allowsIndexing_ alone, so a new one may still be
    // built later. Taking back the leave to index comes through here as well, so that no index
    // outlives it.
    HRESULT Invalidate() override;

    // ISpatialIndex2
    HRESULT InvalidateIfEdited() override;

    // ITransform2D
    HRESULT Move(double dx, double dy) override;
    HRESULT MoveVector(ILine* vector) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;

    // ITransform3D
    HRESULT Move3D(double dx, double dy, double dz) override;
    HRESULT MoveVector3D(IVector3D* vector) override;
    HRESULT Scale3D(IPoint* origin, double sx, double sy, double sz) override;
    HRESULT RotateVector3D(IVector3D* axis, double angle) override;
    HRESULT Transform3D(TransformDirection direction, ITransformation* transformation) override;
    HRESULT ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) override;

    // IOpenGLShape
    HRESULT QueryArraysSize(uint32_t* size) override;
    HRESULT QueryArrays(uint32_t* modifiers, int32_t* partCount, int32_t* pointCount, uint8_t** buffer, uint32_t* size,
                        VARIANT_BOOL* allocated) override;

    // IMSnap
    HRESULT SnapMs() override;

    // ITriangulatedShape
    HRESULT QueryTrianglesSize(uint32_t* size) override;
    HRESULT QueryTriangles(int32_t* triangleCount, TriangleZ** triangles, uint32_t* size,
                           VARIANT_BOOL* allocated) override;

    // ICurve3D
    HRESULT Length3D(double* length) override;
    HRESULT QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) override;
    HRESULT QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                    double* distanceAlong, double* distanceFrom) override;
    HRESULT IsClosed3D(VARIANT_BOOL* isClosed) override;

    // IPolycurve3D
    HRESULT Densify3D(double maxSegmentLength, double maxDeviation) override;
    HRESULT Generalize3D(double maxOffset) override;
    HRESULT GeneralizeByToleranceFactor3D(double factor) override;

    // IPolycurve3DImpl
    HRESULT SplitAtPoints3D(IEnumVertex* points, VARIANT_BOOL projectOnto, VARIANT_BOOL createParts,
                            double cutoffDistance, IEnumSplitPoint** splitPoints) override;

    // IProximityOperator3D
    HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) override;

    // IZAware, IMAware, IPointIDAware
    HRESULT HasValidZs(VARIANT_BOOL* valid) override;
    HRESULT HasValidMs(VARIANT_BOOL* valid) override;
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override;
    // What it is not aware of has nothing to clear.
    HRESULT ClearZs() override { return IsAwareOf(kVertexZ) ? Layers::ClearZs() : S_OK; }
    // The name has to be given with Layers:: in front. A plain ClearMs() would call this same
    // method again, without end.
    HRESULT ClearMs() override { return IsAwareOf(kVertexM) ? Layers::ClearMs() : S_OK; }
    // A polycurve aware of Z alone goes to the layer for ClearZs, while ClearMs and ClearIDs
    // answer S_OK at once and touch nothing.
    HRESULT ClearIDs() override { return IsAwareOf(kVertexID) ? Layers::ClearIDs() : S_OK; }

    // IAttributeAwareness
    HRESULT PutAttributeAwareness(uint32_t mask) override;
    HRESULT QueryAttributesWithValues(uint32_t* mask) override;
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override;
    HRESULT ClearAttributeValues(uint32_t mask) override;
    HRESULT DropAttributeBlock() override;

    // IHitTest
    HRESULT HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                    int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) override;

    // IHitTest3D
    HRESULT HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                      int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;
    HRESULT HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;

    // IGeometryCollectionImpl
    HRESULT SetFromPartRange(int32_t start, int32_t count, IGeometryCollection* source) override;
    HRESULT SetFromPartMask(const uint8_t* partMask, IGeometryCollection* source) override;
    HRESULT SetFromGeometryArray(int32_t count, IGeometry* const* geometries) override;
    // No length is passed, so the method cannot tell how much room there is. The caller has to
    // size the array before the call.
    HRESULT QueryPartPointCounts(int32_t* counts) override;
    HRESULT SplitIntoPieces(int32_t count, IGeometry** pieces) override;

    // ITopologicalOperator6
    HRESULT ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) override;
    HRESULT IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension,
                        IGeometry** result) override;
    HRESULT UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override;
    HRESULT IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override;
    HRESULT DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override;
    HRESULT SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override;
    HRESULT SimplifyWithZ() override;

    // IYnkShape
    HRESULT CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                           IUnknown** shape) override;
    HRESULT QueryYnkShapeFlag(VARIANT_BOOL* hasParts) override;

    // IZCollection
    HRESULT GetZMin(double* zMin) override;
    HRESULT GetZMax(double* zMax) override;
    HRESULT MultiplyZs(double factor) override;
    HRESULT OffsetZs(double offset) override;

    // IZ
    HRESULT GetZVertical(VARIANT_BOOL* hasVerticalSegments) override;
    HRESULT InterpolateZsFromSurface(ISurface* surface) override;
    HRESULT InterpolateZsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) override;
    HRESULT CalculateNonSimpleZs() override;

    // IZ2
    HRESULT SetConstantZ(double z) override;
    HRESULT SetNonSimpleZs(double z) override;

    // IConstructGeodetic
    HRESULT ConstructGeodeticLineFromPoints(GeodeticType type, IPoint* from, IPoint* to, ILinearUnit* unit,
                                            GeodeticDensifyMethod method, double limit) override;
    HRESULT ConstructGeodeticLineFromDistance(GeodeticType type, IPoint* from, ILinearUnit* unit, double distance,
                                              double azimuth, GeodeticDensifyMethod method, double limit) override;
    HRESULT ConstructGeodeticCircle(IPoint* center, ILinearUnit* unit, double radius, GeodeticDensifyMethod method,
                                    double limit) override;
    HRESULT ConstructGeodeticEllipse(IPoint* center, ILinearUnit* unit, double semiAxis1, double semiAxis2,
                                     double rotation, GeodeticDensifyMethod method, double limit) override;

    // IConstructCurve4
    HRESULT ConstructOffsetEx(IPolycurve* input, double distance, double maxDeviation, OffsetHow join, int32_t simplify,
                              double ratio) override;

    // IVertexAttribute
    HRESULT HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) override;
    HRESULT QueryAttributeLow(VertexAttributeType type, double* low) override;
    HRESULT QueryAttributeHigh(VertexAttributeType type, double* high) override;
    HRESULT MultiplyAttribute(VertexAttributeType type, double factor) override;
    HRESULT OffsetAttribute(VertexAttributeType type, double offset) override;
    HRESULT InterpolateAttributesBetween(VertexAttributeType type, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                                         int32_t toVertex) override;
    HRESULT ExtrapolateAttributes(VertexAttributeType type, Extrapolation direction, int32_t fromPart,
                                  int32_t fromVertex, int32_t toPart, int32_t toVertex) override;
    HRESULT CalculateNonSimpleAttributes(VertexAttributeType type) override;
    HRESULT InterpolateAttributesFromCurve(ICurve* source) override;

    // IVertexAttribute2
    HRESULT CalculateNonSimpleAttributesEx(VertexAttributeType type, VARIANT_BOOL extrapolateFromNeighbours,
                                           VARIANT_BOOL fillFromSingleValue) override;
    HRESULT ReplaceAttributeValues(VertexAttributeType type, double oldValue, double newValue) override;

    // IInternalGeometryMethods
    HRESULT AttachRasterFilter() override;
    HRESULT ResetRasterFilter() override;
    HRESULT QueryRasterHit(IGeometry* geometry, int32_t* hit) override;
    HRESULT RefreshEnvelopeCache() override;
    HRESULT QueryRasterRegion(IEnvelope* envelope, double cellWidth, double cellHeight, uint8_t* cells,
                              int32_t length) override;
    // Looks only for short parts and for segments without length. None therefore does not mean
    // that the polycurve is simple: crossings, for one, are not looked for.
    HRESULT QueryVertexCheck(NonSimpleReason* reason) override;

    // ITransform3D2
    HRESULT ConvertToGeocentric() override;
    HRESULT ConvertFromGeocentric(ISpatialReference* target) override;

    // IPolycurveImpl
    HRESULT GeneralizeWithOption(double maxOffset, VARIANT_BOOL option) override;

    // IPointCollection6
    HRESULT PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) override;
    HRESULT GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) override;

    // IArea
    HRESULT GetArea(double* area) override;
    HRESULT GetLabelPoint(IPoint** labelPoint) override;
    HRESULT QueryCentroid(IPoint* centroid) override;
    HRESULT QueryLabelPoint(IPoint* labelPoint) override;

    // IPolygon5
    HRESULT FillsEnvelope(VARIANT_BOOL* fillsEnvelope) override;

    // IArea3D
    HRESULT GetArea3D(double* area) override;
    HRESULT GetCentroid3D(IPoint** centroid) override;
    HRESULT GetLabelPoint3D(IPoint** labelPoint) override;
    HRESULT QueryCentroid3D(IPoint* centroid) override;
    HRESULT QueryLabelPoint3D(IPoint* labelPoint) override;

    // IAreaGeodetic
    HRESULT GetGeodeticArea(GeodeticType type, ILinearUnit* unit, double* area) override;

    // IConstructCurve
    HRESULT ConstructOffset(IPolycurve* input, double distance, const VARIANT* offsetHow,
                            const VARIANT* bevelRatio) override;
    HRESULT ConstructFractalCurve(ISegmentCollection* source, int32_t order) override;
    HRESULT ConstructExtendedCopy(ICurve* source, ICurve* target, uint32_t extendHow, VARIANT_BOOL* extended) override;

    // IConstructCurve2
    HRESULT ConstructBezierFit(IGeometry* source, const VARIANT* maxDeviation, const VARIANT* closed) override;

    // IConstructCurve3
    HRESULT ConstructExtendedEx(ICurve* source, ICurve* target, uint32_t extendHow, VARIANT_BOOL* extended,
                                IEnumSegment** extensions) override;

    // IMCollection
    HRESULT GetMMin(double* mMin) override;
    HRESULT GetMMax(double* mMax) override;
    HRESULT MultiplyMs(double factor) override;
    HRESULT OffsetMs(double offset) override;

    // IMSegmentation
    HRESULT GetMMonotonic(int32_t* direction) override;
    HRESULT GetMsAtDistance(double distance, VARIANT_BOOL asRatio, VARIANT* ms) override;
    HRESULT InsertMAtDistance(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                              VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newSegmentIndex) override;
    HRESULT GetDistancesAtM(VARIANT_BOOL asRatio, double m, VARIANT* distances) override;
    HRESULT ReverseMsOrder() override;
    HRESULT InterpolateMsBetween(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) override;
    HRESULT SetMsFromTo(double fromM, double toM) override;
    HRESULT SetMsAsDistance(VARIANT_BOOL asRatio) override;
    HRESULT ExtrapolateMs(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                          int32_t toVertex) override;
    HRESULT CalculateNonSimpleMs() override;
    HRESULT GetPointsAtM(double m, double lateralOffset, IMultipoint** points) override;
    HRESULT GetSubcurveBetweenMs(double fromM, double toM, IPolyline** subcurve) override;

    // IMSegmentation2
    HRESULT SetMsAsDistanceFromPoint(IPoint* origin, double scale, double offset, VARIANT_BOOL ignoreGaps) override;
    HRESULT CalibrateByDistanceBetweenVertices(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex,
                                               double fromM, double toM, uint32_t updateHow,
                                               VARIANT_BOOL ignoreGaps) override;
    HRESULT CalibrateByMsBetweenVertices(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex,
                                         double fromM, double toM, uint32_t updateHow) override;
    HRESULT CalibrateByDistanceAtPoints(IEnumVertex* points, uint32_t updateHow, VARIANT_BOOL ignoreGaps,
                                        double cutoffDistance, IEnumSplitPoint** splitPoints) override;
    HRESULT CalibrateByMsAtPoints(IEnumVertex* points, uint32_t updateHow, double cutoffDistance,
                                  IEnumSplitPoint** splitPoints) override;
    HRESULT GetSubcurveBetweenMsEx(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                   IPolyline** subcurve) override;
    HRESULT SetMsAsMDistanceFromPoint(IPoint* origin, double scale, double offset, VARIANT_BOOL ignoreGaps) override;
    HRESULT GetSegmentsAtM(double m, double lateralOffset, IGeometryBag** segments) override;
    HRESULT GetMMonotonicity(uint32_t* monotonicity) override;

    // IMSegmentation3
    HRESULT QueryFirstLastM(double* first, double* last) override;
    HRESULT OrientByMs() override;

    // IMSegmentation4
    HRESULT CalibrateByDistanceAtPoints3D(IEnumVertex* points, uint32_t updateHow, VARIANT_BOOL ignoreGaps,
                                          double cutoffDistance, IEnumSplitPoint** splitPoints) override;
    HRESULT CalibrateByMsAtPoints3D(IEnumVertex* points, uint32_t updateHow, double cutoffDistance,
                                    IEnumSplitPoint** splitPoints) override;
    HRESULT GetDistancesAtM3D(VARIANT_BOOL asRatio, double m, VARIANT* distances) override;
    HRESULT GetMsAtDistance3D(double distance, VARIANT_BOOL asRatio, VARIANT* ms) override;
    HRESULT InterpolateMsBetween3D(int32_t fromPart, int32_t fromVertex, int32_t toPart, int32_t toVertex) override;
    HRESULT SetMsFromTo3D(double fromM, double toM) override;
    HRESULT InsertMAtDistance3D(double m, double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newSegmentIndex) override;
    HRESULT GetPointsAtM3D(double m, IVector3D* offset, IMultipoint** points) override;
    HRESULT GetSubcurveBetweenMs3D(double fromM, double toM, IPolyline** subcurve) override;
    HRESULT GetSubcurveBetweenMsEx3D(double fromM, double toM, uint32_t* fromPosition, uint32_t* toPosition,
                                     IPolyline** subcurve) override;
    HRESULT ExtrapolateMs3D(Extrapolation direction, int32_t fromPart, int32_t fromVertex, int32_t toPart,
                            int32_t toVertex) override;
    HRESULT SetMsAsDistance3D(VARIANT_BOOL asRatio) override;

    // INetworkShape
    HRESULT GetNetworkShape(NetworkVertex* vertices) override;

    // INetworkShape3D
    HRESULT GetNetworkShape3D(NetworkVertexZ* vertices) override;

    // IGeometryMemoryEstimatorImpl
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

protected:
    // The flag has to match the derived class that passes it. GeometryType answers by it, and
    // Clone makes a Polygon or a Polyline by it, so a wrong one would give copies of the other
    // class.
    PolyBase(const ClassInfo& info, const ShapeKind& shapes, bool isPolygon);
    // Protected, so that code outside cannot delete a polycurve through a PolyBase pointer. The
    // end of its life is a matter of AddRef and Release, which ComPtr calls.
    ~PolyBase();

private:
    // For work that either succeeds or fails as a whole. Whatever the work returns is dropped, so
    // a call inside it that can fail has to go through Check, or its failure would end as S_OK.
    // Methods that need other results, such as S_FALSE in IsEqual, call AtBoundary themselves.
    template <class Work>
    static HRESULT Done(Work&& work) {
        return AtBoundary([&] {
            work();
            return S_OK;
        });
    }

    // Calls work() with the parts as objects, which do it. Whatever it did, nothing is known of them afterwards.
    template <class I, class Work>
    HRESULT EditParts(Work&& work, PolycurveChange change = PolycurveChange::Anything);
    // What a caller is told when a part has failed with `result`.
    template <class I>
    HRESULT Explain(HRESULT result) const;

    size_t VertexIndex(int32_t index) const;  // -1 is the last one
    // As many of the rest as a caller wants, and -1 is all of it.
    static size_t WantedOf(size_t rest, int32_t count) {
        // With a rest of 5, a count of -1 gives 5, 3 gives 3, 9 gives 5 and -4 gives 0. The clamp
        // to 0 has to come before the cast: as a size_t, -4 would be huge, and the smaller of the
        // two would then be the whole rest.
        return count == -1 ? rest : std::min(rest, static_cast<size_t>(std::max(count, 0)));
    }
    void ShowVertex(size_t vertex, IPoint& point) const;
    template <class Edit>
    HRESULT EditPartWithVertex(int32_t index, Edit&& edit);
    template <class Edit>
    HRESULT EditPartWithSegment(int32_t index, Edit&& edit);
    // Points or segments, from one position on. Parts that lose all of theirs go.
    template <class CountIn, class Remove>
    void RemoveElements(PartStore::Position from, size_t count, CountIn&& countIn, Remove&& remove);
    template <class Record, auto kShow>
    HRESULT QueryRecords(int32_t index, int32_t count, Record* records);
    HRESULT SetVertices(PolycurveData data);
    HRESULT SetFromParts(IGeometryCollection* source, const std::function<bool(size_t)>& isWanted);
    bool IsElsewhere(IGeometryCollection& collection) const;
    HRESULT ReplacePartsBy(int32_t index, int32_t removeCount, int32_t count, IGeometry* const* geometries);

    // PolycurveAttributes.cpp
    template <class I>
    HRESULT AnswerValid(VertexAttributeType type, VARIANT_BOOL* valid);
    template <class Edit>
    HRESULT EditValues(Edit&& edit);
    template <class I, VertexAttributeType kType, class Work>
    HRESULT WhenAware(Work&& work);

    // PolycurveGeodesy.cpp, for a line that is drawn on the map of this reference at last
    HRESULT DensifyForMap(ISpatialReference* home, GeodeticType type, ILinearUnit* unit, GeodeticDensifyMethod method,
                          double limit);

    // PolycurveShaping.cpp
    HRESULT DensifyBy(double maxSegmentLength, double maxDeviation, bool byAngle, Measure measure,
                      const std::function<void(std::span<const DensifiedSegment>)>& report = {});
    HRESULT GiveSources(double maxSegmentLength, double maxDeviation, bool byAngle, bool includeKept, int32_t* count,
                        DensifySource** sources);
    HRESULT GeneralizeBy(double maxOffset, Measure measure, bool onlyVertices);
    template <class Shape>
    HRESULT ReshapeParts(Shape&& shape);
    HRESULT SplitAt(double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart, Measure measure,
                    VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newVertexIndex);
    // Takes the positions by value, so the list can be sorted or used up without the caller's own
    // being touched. A caller with no further need of it can move it in.
    std::vector<SplitResult> SplitParts(std::vector<SplitRequest> positions, bool createParts);
    void MoveVertex(size_t part, size_t vertex, IPoint& target);
    void MoveSplitTo(const SplitResult& position, bool createParts, IPoint& target);

    // PolycurvePositions.cpp
    HRESULT QueryEnd(bool atTo, IPoint* point);
    template <class I, class Ask>
    HRESULT AskSegmentAt(double distance, VARIANT_BOOL asRatio, Measure measure, IGeometry* answer, Ask&& ask);
    HRESULT NearestTo(Measure measure, uint32_t extension, IPoint* query, VARIANT_BOOL asRatio,
                      const NearestAnswers& answers);
    ComPtr<PolyBase> Stretch(double from, double to, VARIANT_BOOL asRatio, Measure measure);
    HRESULT CheckFor3D();  // heights, and no curves
    HRESULT HitNearest(Measure measure, IPoint* query, double searchRadius, uint32_t hitParts,
                       const HitAnswers& answers, VARIANT_BOOL* rightSide);

    // PolycurveTransform.cpp
    template <class I, class EditArrays, class EditAll>
    HRESULT ChangeVertices(PolycurveChange change, EditArrays&& editArrays, EditAll&& editParts);
    void MoveBy(const WKSPointZ& step, PolycurveChange change);
    template <class Append>
    HRESULT TransformAbout(IPoint* origin, Append&& append);
    template <class Map>
    HRESULT MapInSpace(Map&& map);
    void RequireHeights();
    void StraightenCurves();

    // PolygonAreas.cpp, PolygonRings.cpp
    const AreaAndCentroid& MeasuredArea();
    WKSPoint LabelPoint();
    void RequireSimple();
    const RingGroups& Rings();
    void GroupRings();  // each exterior ring before its holes; throws FailedCall when one has none
    size_t IndexOfRing(IRing& ring);
    template <class I, class Fill>
    HRESULT GiveBag(IGeometryBag** bag, int32_t count, Fill&& fill);

    const AreaRaster* Raster(const Tolerances& tolerances);  // PolycurveRaster.cpp

    ComPtr<PolyBase> AsWkb();  // PolycurveWkb.cpp

    ComPtr<PolyBase> ExportedCopy(uint32_t exportFlags);
    ComPtr<PolyBase> LinesOnly();  // null when there are no curves

    // Const, because an object cannot turn from one class into the other. Data of the other kind
    // needs a new object, which is what NewPolycurve makes by looking at data.areas.
    const bool isPolygon_;
    // Some methods bring about the form in which parts can be edited, and only a new shape ends it. Callers can ask,
    // and some answers depend on it: enumerators hand out the segments themselves instead of copies, IsClosed allows for
    // the tolerance, and IGeometryCollectionImpl neither fills nor splits the polycurve.
    bool isEditForm_ = false;
    // Off until a caller allows it. Clone carries it over, and so does Assign when the source
    // answers for its own setting, but NewPolycurve leaves it off.
    bool allowsIndexing_ = false;
    bool hasRasterFilter_ = false;
    // Because it is mutable, const methods such as Reference can let the store take in what it
    // finds in the parts. It is built on reference_, which lies in a base class and so exists
    // before this member does and outlives it.
    mutable PartStore store_;  // even to ask means to read the parts that callers hold
};

// The cast is not checked while running. It holds because PolycurveInterfaces serves only as a
// base of PolyBase; another class derived from it would break this. Constructors and destructors
// of the layers must not use it, as the members of PolyBase do not exist yet or are already gone
// by then.
inline PolyBase& PolycurveInterfaces::Self() { return static_cast<PolyBase&>(*this); }
// For const methods such as Report, which could not call the other form.
inline const PolyBase& PolycurveInterfaces::Self() const { return static_cast<const PolyBase&>(*this); }

template <class I>
HRESULT PolycurveInterfaces::Report(const Failure& failure) const {
    // The result of PostError is passed on, so a method can refuse and explain in one step with
    // return Report, as Assign does for a geometry of the wrong type.
    return PostError(Self().kClass, I::Id, failure);
}

// Parts report failures in codes of their own, without the interface that the caller of the
// polycurve has used. This turns the known ones into a report in the name of the polycurve and of
// I.
template <class I>
HRESULT PolyBase::Explain(HRESULT result) const {
    switch (result) {
        // Say a path with 5 points is asked for its point 7 and answers GEOMETRY_E_INDEX: the
        // caller then gets kIndexOutOfRange, reported for the polycurve and not for the path.
        case GEOMETRY_E_INDEX: return Report<I>(kIndexOutOfRange);
        case GEOMETRY_E_WRONG_KIND: return Report<I>(kWrongGeometryKind);
        // This code arises here from the pair of optional positions that the Add methods take, so
        // the report speaks of before and after instead of a number of arguments.
        case DISP_E_BADPARAMCOUNT: return Report<I>(kBeforeAndAfter);
        // Success codes come through here as well and must stay as they are: S_OK remains S_OK,
        // and S_FALSE is not turned into a failure.
        default: return result;
    }
}

// The change tells the store what kind of edit this is. Anything, the default, suits any work; a
// narrower one such as Move is right only when the work does no more than that.
template <class I, class Work>
HRESULT PolyBase::EditParts(Work&& work, PolycurveChange change) {
    // Set before the work, not after it, so that methods called during the work already see the
    // edit form, and it remains set when the work fails halfway.
    isEditForm_ = true;
    return Explain<I>(store_.Edit(change, work));
}

// Works in three steps: the end of the first part, whole parts, the start of the last one. Take
// parts of 5, 4, 6 and 3 elements, with 10 to go from part 0, index 2. Part 0 loses 3, which
// leaves 7 to go; part 1 goes as a whole, which leaves 3; part 2 loses its first 3. Parts of 2, 3
// and 3 elements remain.
template <class CountIn, class Remove>
void PolyBase::RemoveElements(PartStore::Position from, size_t count, CountIn&& countIn, Remove&& remove) {
    // Takes count by reference and lowers it, so that after each call it holds what is still to
    // go. The steps below rely on that.
    const auto removeFrom = [&](size_t part, size_t index, size_t removed) {
        // The part does the removal itself, through the object that PartAt gives. It counts in
        // int32_t, hence the casts.
        remove(*store_.PartAt(part), static_cast<int32_t>(index), static_cast<int32_t>(removed));
        // Subtracts the number that was asked for, not one that the part reports back.
        count -= removed;
    };
    // Only for a start inside a part, which keeps its first elements and so never ends up empty. A
    // start at index 0 is left to the loop below, as that part may have to go as a whole.
    if (count > 0 && from.index > 0) {
        // The removal stops at the end of this part: with 5 elements, index 2 and 10 to go, the
        // smaller of 10 and 3 is taken. With only 2 to go it takes 2, and the later steps find
        // nothing left to do.
        removeFrom(from.part, from.index, std::min(count, countIn(from.part) - from.index));
        // From here on from.part is the first part that may go as a whole. The part just shortened
        // lies before it and stays.
        ++from.part;
    }
    // Where one object is two parts, fewer elements are left than there were.
    const size_t parts = store_.PartCount();
    // Nothing is removed while end advances. The parts from from.part up to end, without end
    // itself, are only marked out, and their indices stay valid until the last step.
    size_t end = from.part;
    // A part goes when all it has is still to be removed, and an exact match counts too: 4
    // elements with 4 to go. A part without elements on the way goes as well, as 0 is never more
    // than count. When the parts run out, the loop ends and the remaining count is dropped.
    for (; count > 0 && end < parts && countIn(end) <= count; ++end) count -= countIn(end);
    // Here the part has more elements than are still to go, so it loses its first ones and stays.
    // This has to happen before the whole parts are taken out, since that would move this part to
    // a lower index.
    if (count > 0 && end < parts) removeFrom(end, 0, count);
    // The empty list puts nothing in their place. All of them go in one call, and the parts behind
    // them move up: in the example above, part 2 becomes part 1. If no whole part was marked out,
    // the store is left alone.
    if (end > from.part) store_.ReplaceParts(from.part, end - from.part, {});
}

// The polyline or polygon behind an interface when it is the library's own, else null. Nothing is counted.
PolyBase* OwnPolycurve(IUnknown* object);

// A polygon when the data holds areas, else a polyline.
ComPtr<PolyBase> NewPolycurve(PolycurveData data, ISpatialReference* reference,
                              PolyBase::Simplicity simplicity = PolyBase::Simplicity::Unknown);

}  // namespace ZEPH
