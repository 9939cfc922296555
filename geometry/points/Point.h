// A single position, with a height, a measure and an ID if it has them. The most used object of the library: all others
// hand out points and take them.
//
//   Point.cpp               coordinates, attributes, life, comparison
//   PointOperators.cpp      relations, distances, overlays, hits
//   PointFormats.cpp        shape buffer, well-known binary, streams, XML, drawing
//   PointTransform.cpp      moves, transformations, projection
//   PointConstruction.cpp   finding the point by angles, distances and curves
//   PointGeodesy.cpp        geodetic measures and the notations of maps

#pragma once

#include <memory>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/Membership.h"
#include "geometry/base/OperatorLayers.h"
#include "geometry/formats/ShapeLayer.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/formats/XmlLayer.h"
#include "zeph/Operators.h"
#include "zeph/Shapes.h"

namespace ZEPH {

struct HitAnswers;

class Point;
using PointInterfaces =
    GeometryObject<Point, IGeometry5, IPoint, IMAware, IZAware, IPointIDAware, IConstructPoint2, IRelationalOperator2,
                   IProximityOperator, ITopologicalOperator, IHitTest, IHitTest3D, IWkb, IZEPHShape3, IWin32Shape,
                   IPersistStream, IClone, ITransform2D, ITransform3D, IPointAttributes2, IMSnap, IXMLSerialize,
                   IConversionNotation, IProximityOperator3D, IRelationalOperator3D2, IXMLVersionSupport,
                   ITopologicalOperator6, IYnkShape, ITransform3D2, IInternalGeometryMethods, IGeodeticMeasurement,
                   IGeometryMemoryEstimatorImpl>;

class Point final : public Layered<PointInterfaces, VertexAwareness, RelationLayer, ProximityLayer, PointOverlayLayer,
                                   ShapeLayer, ShapeStreamLayer, XmlLayer> {
public:
    static constexpr ClassInfo kClass{CLSID_Point, u"Point", u"\"zeph.Point\""};

    Point();  // empty
    explicit Point(const WKSPoint& p, ISpatialReference* reference = nullptr);
    Point(const WKSPoint& p, const VertexAttributeRecord& attributes, ISpatialReference* reference);
    Point(const Point& other);
    Point& operator=(const Point& other);
    ~Point();

    // For the library's own classes. The position of an empty point is NaN, and so is a missing height.
    WKSPoint Position() const { return empty_ ? kEmptyPoint : position_; }
    WKSPointZ PositionZ() const { return empty_ ? kEmptyPointZ : WKSPointZ{position_.x, position_.y, Attributes().z}; }
    const VertexAttributeRecord& Attributes() const { return attributes_ ? *attributes_ : kNoAttributes; }
    // As Assign does with a point of this position, these attributes and this reference. Nothing changes when it throws.
    void Become(const WKSPoint& position, const VertexAttributeRecord& attributes, ISpatialReference* reference);

    // The geometries that it is a vertex of.
    Membership<IPoint>& Holders() { return holders_; }
    void Leave();
    // For one that takes it along: to a map, it leaves those, too, that have only numbers.
    void LeaveOthersFor(ISpatialReference* target) {
        if (target && !reference_) Leave();
        else LeaveFor(target);
    }

    // What the layers ask for
    static constexpr ShapeKind kShapeKind{
        .types = kPointShapes, .modifierFailures = IAttributeAwareness::Id, .mostBytes = 80, .tooManyBytes = E_FAIL};
    IPoint* This() { return this; }
    uint32_t Awareness() const { return Attributes().presence; }
    bool HasValid(VertexAttributeType type) const;
    static uint64_t ShapeSize(uint32_t attributes);
    ShapeSections PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags) const;
    void WriteElements(IXMLSerializeData& data) const;
    void ReadElements(IXMLSerializeData& data);

    // IGeometry to IGeometry5
    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Point); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Points); }
    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, empty_); }
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT NormalizeLongitude() override { return S_OK; }
    HRESULT NormalizeLongitudeFrom(double) override { return S_OK; }
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override;
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) override;
    HRESULT GetCentroid(IPoint** centroid) override;

    // IPoint
    HRESULT QueryCoords(double* x, double* y) override;
    HRESULT PutCoords(double x, double y) override;
    HRESULT GetX(double* x) override;
    HRESULT PutX(double x) override { return PutCoords(x, position_.y); }
    HRESULT GetY(double* y) override;
    HRESULT PutY(double y) override { return PutCoords(position_.x, y); }
    HRESULT GetZ(double* z) override { return GetVertexAttribute(kVertexZ, z); }
    HRESULT PutZ(double z) override { return PutVertexAttribute(kVertexZ, z); }
    HRESULT GetM(double* m) override { return GetVertexAttribute(kVertexM, m); }
    HRESULT PutM(double m) override { return PutVertexAttribute(kVertexM, m); }
    HRESULT GetID(int32_t* id) override;
    HRESULT PutID(int32_t id) override { return PutVertexAttribute(kVertexID, id); }
    HRESULT GetVertexAttribute(VertexAttributeType type, double* value) override;
    HRESULT PutVertexAttribute(VertexAttributeType type, double value) override;
    HRESULT ConstrainDistance(double distance, IPoint* anchor) override;
    HRESULT ConstrainAngle(double angle, IPoint* anchor, VARIANT_BOOL bothDirections) override;
    HRESULT Compare(IPoint* other, int32_t* order) override;

    // IAttributeAwareness, IPointAttributes, IPointAttributes2, IMSnap
    HRESULT PutAttributeAwareness(uint32_t mask) override;
    HRESULT QueryAttributesWithValues(uint32_t* mask) override;
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override;
    HRESULT ClearAttributeValues(uint32_t mask) override;
    HRESULT DropAttributeBlock() override;
    HRESULT QueryAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* record) override;
    HRESULT PutAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* record) override;
    HRESULT CopyCommonAttributes(IPoint* source) override;
    HRESULT SnapMs() override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // IRelationalOperator, IProximityOperator, IProximityOperator3D
    HRESULT Equals(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Within(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) override;

    // ITopologicalOperator, ITopologicalOperator6
    HRESULT IsSimple(VARIANT_BOOL* isSimple) override { return Answer(isSimple, true); }
    HRESULT IsKnownSimple(VARIANT_BOOL* isKnownSimple) override { return Answer(isKnownSimple, true); }
    HRESULT Simplify() override { return S_OK; }
    HRESULT Buffer(double distance, IGeometry** buffer) override;
    HRESULT ConvexHull(IGeometry** hull) override;
    HRESULT Clip(IEnvelope* envelope) override;
    HRESULT QueryClipped(IEnvelope* envelope, IGeometry* result) override;
    HRESULT Cut(IPolyline*, IGeometry**, IGeometry**) override { return E_NOTIMPL; }
    HRESULT Boundary(IGeometry** boundary) override;
    HRESULT ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) override;
    HRESULT SimplifyWithZ() override { return S_OK; }

    // IHitTest, IHitTest3D
    HRESULT HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                    int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) override;
    HRESULT HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                      int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;
    HRESULT HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;

    // IPersistStream, IXMLSerialize
    HRESULT Load(IStream* stream) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;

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

    // ITransform2D, ITransform3D, ITransform3D2
    HRESULT Move(double dx, double dy) override;
    HRESULT MoveVector(ILine* vector) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;
    HRESULT Move3D(double dx, double dy, double dz) override;
    HRESULT MoveVector3D(IVector3D* vector) override;
    HRESULT Scale3D(IPoint* origin, double sx, double sy, double sz) override;
    HRESULT RotateVector3D(IVector3D* axis, double angle) override;
    HRESULT Transform3D(TransformDirection direction, ITransformation* transformation) override;
    HRESULT ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) override;
    HRESULT ConvertToGeocentric() override;
    HRESULT ConvertFromGeocentric(ISpatialReference* target) override;

    // IConstructPoint, IConstructPoint2
    HRESULT ConstructAlong(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio) override;
    HRESULT ConstructAngleDistance(IPoint* start, double angle, double distance) override;
    HRESULT ConstructFromCurveOperation(ILine* baseLine, double distance, double angle) override;
    HRESULT ConstructFromBaseAngles(ILine* baseLine, double fromAngle, double toAngle, VARIANT_BOOL otherSide) override;
    HRESULT ConstructResection(IPoint* a, double angleAB, IPoint* b, double angleBC, IPoint* c,
                               double* quality) override;
    HRESULT ConstructOffset(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio,
                            double offset) override;
    HRESULT ConstructParallel(ICurve* curve, uint32_t extension, IPoint* reference, double distance) override;
    HRESULT ConstructFromThreePoints(IPoint* a, IPoint* vertex, IPoint* c, double distance,
                                     VARIANT_BOOL inside) override;
    HRESULT ConstructPerpendicular(ICurve* curve, uint32_t extension, IPoint* reference, double distance,
                                   VARIANT_BOOL useSide) override;
    HRESULT ConstructAngleIntersection(IPoint* first, double firstAngle, IPoint* second, double secondAngle) override;
    HRESULT ConstructWeightedAverage(IPointCollection* points, VertexAttributeType weight) override;

    // IGeodeticMeasurement, IConversionNotation
    HRESULT GeodeticDistance(IPoint* other, GeodeticType type, double* distance, double* azimuthThere,
                             double* azimuthBack) override;
    HRESULT GeodeticMove(GeodeticType type, double distance, double azimuth, IPoint* result) override;
    HRESULT FromMGRS(const char16_t* text, MgrsFormat format) override;
    HRESULT ToMGRS(int32_t precision, VARIANT_BOOL round, MgrsFormat format, BSTR* text) override;
    HRESULT ToUSNG(int32_t precision, VARIANT_BOOL round, VARIANT_BOOL spaces, BSTR* text) override;
    HRESULT ToUTM(UtmLetter letter, BSTR* text) override;
    HRESULT ToGARS(BSTR* text) override;
    HRESULT ToGEOREF(int32_t precision, VARIANT_BOOL round, BSTR* text) override;
    HRESULT ToDD(int32_t precision, BSTR* text) override;
    HRESULT ToDDM(int32_t precision, BSTR* text) override;
    HRESULT ToDMS(int32_t precision, BSTR* text) override;
    HRESULT FromUSNG(const char16_t* text) override;
    HRESULT FromUTM(UtmLetter letter, const char16_t* text) override;
    HRESULT FromGARS(GarsCorner corner, const char16_t* text) override;
    HRESULT FromGEOREF(const char16_t* text) override;
    HRESULT FromDD(const char16_t* text) override;
    HRESULT FromDDM(const char16_t* text) override;
    HRESULT FromDMS(const char16_t* text) override;

    // IInternalGeometryMethods, IGeometryMemoryEstimatorImpl
    HRESULT AttachRasterFilter() override { return E_NOTIMPL; }
    HRESULT ResetRasterFilter() override { return E_NOTIMPL; }
    HRESULT QueryRasterHit(IGeometry*, int32_t* hit) override { return Give(hit, -1); }
    HRESULT RefreshEnvelopeCache() override { return S_OK; }
    HRESULT QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) override { return E_NOTIMPL; }
    HRESULT QueryVertexCheck(NonSimpleReason*) override { return E_NOTIMPL; }
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

private:
    static constexpr VertexAttributeRecord kNoAttributes{};

    ComPtr<IPoint> Copy() const { return Create<Point>(*this); }
    void TakePosition(const WKSPoint& position);
    const VertexAttributeRecord& ShownAttributes() const { return empty_ ? kNoAttributes : Attributes(); }
    void KeepAttributes(const VertexAttributeRecord& attributes);
    HRESULT ChangeAttributes(const VertexAttributeRecord& attributes);
    HRESULT AnswerHit(double distance, double searchRadius, const HitAnswers& answers);
    HRESULT RequireZ(const GUID& interfaceId) const;
    template <class Mapping>
    HRESULT MapInSpace(const Mapping& mapping);
    void MoveTo(const WKSPoint& position);
    template <class Read>
    HRESULT ReadAside(const Read& read);
    void LeaveFor(ISpatialReference* target);
    template <class I, class Write>
    HRESULT Describe(BSTR* text, const Write& write);
    template <class I, class Read>
    HRESULT Locate(const Read& read);

    WKSPoint position_{0, 0};  // kept while the point is empty
    bool empty_ = true;
    Membership<IPoint> holders_;
    std::unique_ptr<VertexAttributeRecord> attributes_;  // none when there is neither a value nor awareness
};

// What any implementation of a point carries, awareness included. Its position: runtime/GeometryAccess.h.
VertexAttributeRecord AttributesOf(IPoint* point);

}  // namespace ZEPH
