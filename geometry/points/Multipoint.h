// A set of points. The points themselves, their attributes and their moves are those of every list of points; see
// PointList.h.
//
//   Multipoint.cpp               life, comparison, walks through an index
//   MultipointOperators.cpp      relations, distances, hits
//   MultipointTopology.cpp       simplicity, hull, buffers, clips, overlays
//   MultipointFormats.cpp        shape buffer, well-known binary, streams, XML, drawing
//   MultipointProjection.cpp     other spatial references, geocentric coordinates
//   MultipointConstruction.cpp   points found on curves

#pragma once

#include <memory>

#include "geometry/base/OperatorLayers.h"
#include "geometry/base/Simplicity.h"
#include "geometry/points/PointGrid.h"
#include "geometry/points/PointListTransforms.h"
#include "geometry/formats/ShapeLayer.h"
#include "geometry/formats/XmlLayer.h"
#include "zeph/Operators.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Declared ahead because the interface list below takes the class as a template argument before
// its definition.
class Multipoint;
using MultipointInterfaces =
    GeometryObject<Multipoint, IGeometry5, IMultipoint, IMAware, IMCollection, IZAware, IZCollection, IPointIDAware,
                   IVertexAttribute, IPointCollection5, IGeometryCollection, IWkb, IZEPHShape3, IWin32Shape,
                   IRelationalOperator2, IProximityOperator, ITopologicalOperator2, IConstructMultipoint, IHitTest,
                   IHitTest3D, IPersistStream, IClone, ITransform2D, ITransform3D, IAttributeAwareness, ISpatialIndex,
                   IMSnap, IXMLSerialize, IProximityOperator3D, IRelationalOperator3D2, IXMLVersionSupport,
                   ITopologicalOperator6, IYnkShape, IMultipointImpl, ITransform3D2, IInternalGeometryMethods,
                   IPointCollection6, IGeometryMemoryEstimatorImpl>;

// Most behavior comes from the layers in the base list, which work on the shared point store and
// call back into this class through the members they ask for. What is added here is the simplicity
// level, the grid index and the operations that depend on them. Code that alters points has to
// call the matching notice, PointsChange, PositionsChange or AttributesChange, or both go stale.
class Multipoint final
    : public Layered<MultipointInterfaces, VertexAwareness, PointList, PointListAttributes, PointListTransforms,
                     RelationLayer, ProximityLayer, PointOverlayLayer, ShapeLayer, ShapeStreamLayer, XmlLayer> {
public:
    static constexpr ClassInfo kClass{CLSID_Multipoint, u"Multipoint", u"\"zeph.Multipoint\""};

    Multipoint();
    ~Multipoint();

    // The points, for the library's own classes.
    PointStore& Points() { return store_; }

    // Sets the level as given, without examining the points. It neither drops the index nor marks
    // the object changed, and the next notice of a change may lower the level again.
    void PutSimplicity(Simplicity simplicity) { simplicity_ = simplicity; }

    // What the layers ask for
    static constexpr ShapeKind kShapeKind{.types = kMultipointShapes, .writerFailures = IZEPHShape::Id};
    // Settles on one of the many interface bases, so the pointer can be passed on without
    // ambiguity. Assign also compares it with the source's IMultipoint to recognize itself.
    IMultipoint* This() { return this; }
    // The strongest notice, for when the points may be quite different ones: the index goes and
    // simplicity becomes Unknown.
    void PointsChange();
    // For the same points at other places: the index goes, but simplicity falls no further than
    // Assumed.
    void PositionsChange();
    // For changes that leave each position alone: the index stays, and simplicity falls no further
    // than Assumed.
    void AttributesChange();
    uint64_t ShapeSize(uint32_t attributes) const;
    ShapeSections PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags);
    void WriteElements(IXMLSerializeData& data);
    void ReadElements(IXMLSerializeData& data);

    // IGeometry to IGeometry5
    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Multipoint); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Points); }
    // Succeeds without touching the points, so longitudes stay as they are; the variant below
    // ignores its argument likewise.
    HRESULT NormalizeLongitude() override { return S_OK; }
    HRESULT NormalizeLongitudeFrom(double) override { return S_OK; }
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) override;
    // The mean of the x and y of the points that are not empty. Points that share a place each
    // count, so duplicates pull the result toward them. If there are none to count, the result is
    // an empty point, not an error.
    HRESULT GetCentroid(IPoint** centroid) override;

    // IPointCollection3
    HRESULT GetPoints(int32_t index, int32_t count, IPoint** points) override;
    // Filters by the extent of the query only when indexing is allowed and there are at least 30
    // points. On that path a null query gives E_POINTER. Callers that need an exact match with the
    // query's shape have to test the points they receive.
    HRESULT GetIndexedEnumVertices(IGeometry* query, IEnumVertex** vertices) override;

    // ISpatialIndex
    HRESULT PutAllowIndexing(VARIANT_BOOL allow) override;
    // Reports the permission, not whether an index exists: it can be true while there are too few
    // points or no query has come yet.
    HRESULT GetAllowIndexing(VARIANT_BOOL* allow) override { return Give(allow, ToVariantBool(allowsIndexing_)); }
    // For callers that have moved points without this object being told. It drops the index, so
    // the next indexed query builds a new one from current positions, and it lowers the simplicity
    // as well.
    HRESULT Invalidate() override;

    // IAttributeAwareness
    HRESULT PutAttributeAwareness(uint32_t mask) override;

    // IZCollection, IMCollection, IMSnap
    HRESULT GetZMin(double* zMin) override;
    // Like the other z and m members here, fails with an error report if the multipoint is not
    // aware of the attribute, rather than returning a value without meaning.
    HRESULT GetZMax(double* zMax) override;
    HRESULT MultiplyZs(double factor) override;
    HRESULT OffsetZs(double offset) override;
    HRESULT GetMMin(double* mMin) override;
    HRESULT GetMMax(double* mMax) override;
    HRESULT MultiplyMs(double factor) override;
    HRESULT OffsetMs(double offset) override;
    // Succeeds without altering measures if the spatial reference does not snap them, the
    // multipoint is not aware of m, or there are none. Measures that cannot be snapped give an
    // out-of-bounds report.
    HRESULT SnapMs() override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    // Takes points, awareness, spatial reference and simplicity from any implementation that is
    // both a multipoint and a point collection. Indexing is switched off afterwards, even if the
    // source allowed it, and so it is in a clone.
    HRESULT Assign(IClone* source) override;
    // Order matters: the points (A, B) and (B, A) are not equal here. Different counts or spatial
    // references settle it before any point is compared.
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // ITransform3D, ITransform3D2
    HRESULT ProjectToPlane(IPoint*, IVector3D*, IVector3D*, IGeometry**) override { return E_NOTIMPL; }
    HRESULT ConvertToGeocentric() override;
    HRESULT ConvertFromGeocentric(ISpatialReference* target) override;

    // IRelationalOperator, IProximityOperator, IProximityOperator3D, IHitTest, IHitTest3D
    HRESULT Equals(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                    int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) override;
    HRESULT HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                      int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;
    HRESULT HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;

    // ITopologicalOperator, ITopologicalOperator2, ITopologicalOperator6, IMultipointImpl
    HRESULT IsSimple(VARIANT_BOOL* isSimple) override { return IsSimpleEx(nullptr, isSimple); }
    // The reason may be null, as IsSimple relies on that.
    HRESULT IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) override;
    // Assign asks this of its source to decide whether simplicity can be carried over.
    HRESULT IsKnownSimple(VARIANT_BOOL* isKnownSimple) override;
    HRESULT PutIsKnownSimple(VARIANT_BOOL isKnownSimple) override;
    HRESULT Simplify() override;
    // Heights get no treatment of their own; the result is that of Simplify.
    HRESULT SimplifyWithZ() override { return Simplify(); }
    HRESULT Buffer(double distance, IGeometry** buffer) override;
    // Leaves the output argument unwritten, like the other members here that return E_NOTIMPL, so
    // callers must look at the result first.
    HRESULT BufferMany(int32_t, const double*, IEnumGeometry**) override { return E_NOTIMPL; }
    HRESULT ConvexHull(IGeometry** hull) override;
    HRESULT Clip(IEnvelope* envelope) override;
    HRESULT QueryClipped(IEnvelope* envelope, IGeometry* result) override;
    HRESULT ClipToDomain() override;
    HRESULT Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) override;
    HRESULT Boundary(IGeometry** boundary) override;
    HRESULT IntersectToBag(IGeometry* other, IGeometry** result) override;
    HRESULT ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) override;

    // IZEPHShape3, IWkb, IWin32Shape, IYnkShape
    HRESULT ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) override;
    HRESULT QueryWkbSize(uint32_t* size) override;
    HRESULT WriteWkb(uint32_t* size, uint8_t* buffer) override;
    HRESULT ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) override;
    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;
    HRESULT CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                           IUnknown** shape) override;
    HRESULT QueryYnkShapeFlag(VARIANT_BOOL* hasParts) override { return AnswerOptional(hasParts, false); }

    // IConstructMultipoint
    HRESULT ConstructTangentPoints(ICurve* curve, IPoint* point) override;
    HRESULT ConstructEqualDivision(ICurve* curve, int32_t count) override;
    HRESULT ConstructDivisionByLength(ICurve* curve, double separation) override;
    HRESULT ConstructArcPoints(ICircularArc* arc) override;
    HRESULT ConstructSegmentIntersection(ISegment* first, uint32_t firstExtension, ISegment* second,
                                         uint32_t secondExtension, double* firstRatios, double* secondRatios,
                                         uint32_t* touches) override;
    HRESULT ConstructSegmentIntersectionVariants(ISegment* first, uint32_t firstExtension, ISegment* second,
                                                 uint32_t secondExtension, VARIANT* firstRatios, VARIANT* secondRatios,
                                                 VARIANT* touches) override;

    // IInternalGeometryMethods, IGeometryMemoryEstimatorImpl
    HRESULT AttachRasterFilter() override { return E_NOTIMPL; }
    HRESULT ResetRasterFilter() override { return E_NOTIMPL; }
    // Answers -1 for whatever geometry is passed, without looking at it.
    HRESULT QueryRasterHit(IGeometry*, int32_t* hit) override { return Give(hit, -1); }
    HRESULT RefreshEnvelopeCache() override;
    HRESULT QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) override { return E_NOTIMPL; }
    // Reports EmptyPart as soon as one point is empty, otherwise None. It looks for nothing else,
    // so duplicates go unreported.
    HRESULT QueryVertexCheck(NonSimpleReason* reason) override;
    // The reserved argument is ignored. The figure follows from the number of points and whether
    // there are attributes, not from the memory the arrays really occupy.
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

private:
    // Other points, of which nothing is known. Those before them stay as they are, for whoever holds them.
    void BeginAnew(uint32_t awareness, ISpatialReference* reference, VertexArrays vertices = {});
    void BeginLike(ICurve& curve);
    ComPtr<Multipoint> Pick(std::span<const int32_t> indexes);  // copies of some points, in a multipoint like this one

    // Needs both the permission, which is off by default, and enough points: 29 are too few, 30
    // will do.
    bool MayIndex() const;
    // The positions must be the store's current ones, as the grid is queried together with them.
    // The reference is good only until the next change of positions or the end of indexing, either
    // of which destroys the grid.
    const PointGrid& Index(std::span<const WKSPoint> positions);  // built when it is first needed

    // After changes that may leave two points alike.
    void DoubtSimplicity() { simplicity_ = std::min(simplicity_, Simplicity::Assumed); }

    // Changes lower it through std::min, which can never raise it; it rises only where a level is
    // set outright, as in Assign or PutSimplicity.
    Simplicity simplicity_ = Simplicity::Unknown;
    // A permission, not a state: the grid may still be missing while this is true.
    bool allowsIndexing_ = false;
    // Null until a query needs it. It must not outlive the positions it was built from, or queries
    // would look for points where they used to be.
    std::unique_ptr<PointGrid> index_;
};

}  // namespace ZEPH
