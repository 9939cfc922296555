// A rectangle along the axes, with a range of heights and one of measures if it has them: the extent of other
// geometries, and what all operations ask first.
//
//   Envelope.cpp            coordinates, life, comparison
//   EnvelopeRanges.cpp      heights and measures
//   EnvelopeOperators.cpp   areas, relations, distances, hits
//   EnvelopeTransform.cpp   moves, projection
//   EnvelopeFormats.cpp     shape buffer, well-known binary, streams, XML, drawing

#pragma once

#include <memory>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorLayers.h"
#include "geometry/formats/ShapeLayer.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/formats/XmlLayer.h"
#include "math/base/Envelopes.h"
#include "spatialref/precision/Grid.h"
#include "zeph/Areas.h"
#include "zeph/Operators.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Named ahead because the class is a template argument of its own base.
class Envelope;
using EnvelopeInterfaces =
    GeometryObject<Envelope, IGeometry5, IEnvelope3, IEnvelope4, IEnvelopeGEN, IArea, IWin32Shape, IZEPHShape3, IWkb,
                   IRelationalOperator2, IProximityOperator, IHitTest, IHitTest3D, IPersistStream, IClone, ITransform2D,
                   IAttributeAwareness, IMAware, IZAware, IXMLSerialize, IRelationalOperator3D2, IProximityOperator3D,
                   IEnvelope3D, IXMLVersionSupport, IArea3D, IVolume, IYnkShape, IGeometryMemoryEstimatorImpl>;

// Adds the rectangle and the ranges to what the base keeps, among it the spatial reference and
// lastWritten_. The short overrides pass their arguments on to a few private helpers, which hold
// the rules: Tell reports an empty envelope, PutSide and PutCorner store without sorting, and the
// range helpers take the attribute as a parameter, so that Z and M are treated alike. Code that
// changes ranges_ must keep the presence bits right, as the layers take the awareness from there.
class Envelope final
    : public Layered<EnvelopeInterfaces, ZMAwareness, RelationLayer, ProximityLayer, ShapeLayer, XmlLayer> {
public:
    // GetClassID answers from this, and errors that are posted name the class by it.
    static constexpr ClassInfo kClass{CLSID_Envelope, u"Envelope", u"\"zeph.Envelope\""};

    Envelope();  // empty
    // Explicit, so that a plain rectangle does not turn into an object unnoticed. The rectangle is
    // taken as it is, unsorted, and the ranges are copied, so the caller's block may go
    // afterwards.
    explicit Envelope(const WKSEnvelope& rectangle, ISpatialReference* reference = nullptr,
                      const EnvelopeAttributeBlock* ranges = nullptr);
    Envelope(const WKSEnvelopeZ& box, ISpatialReference* reference);  // aware of Z
    Envelope(const Envelope& other);
    Envelope& operator=(const Envelope& other);
    ~Envelope();

    // For the library's own classes
    const WKSEnvelope& Rectangle() const { return rectangle_; }
    // Never null, so readers need not ask whether there is a block. The reference may lead into
    // ranges_ and must not be kept across a call that replaces or drops the block, such as Assign.
    const EnvelopeAttributeBlock& Ranges() const { return ranges_ ? *ranges_ : kNoRanges; }
    ValueRange Range(VertexAttributeType type) const;
    // Can be asked at any time: without a block the heights are those of kNoRanges.
    WKSEnvelopeZ Box() const { return WithHeights(rectangle_, Ranges().low.z, Ranges().high.z); }

    // What the layers ask for
    static constexpr ShapeKind kShapeKind{.types = kPolygonShapes};
    // Picks one of the many interface bases, so that layers and tolerance scopes get a definite
    // pointer.
    IEnvelope* This() { return this; }
    // Only the low end is asked, so whoever sets presence bits has to set them at both ends.
    uint32_t Awareness() const { return Ranges().low.presence; }
    bool HasValid(VertexAttributeType type) const;
    // An empty envelope takes 44 bytes and a filled one 128. Z and M each add 16 for the range
    // and, if filled, 40 for the corners, so a filled one with both takes 240. Asking for IDs
    // throws, so callers need to be ready for FailedCall.
    uint64_t ShapeSize(uint32_t attributes) const;
    // Starts with the rectangle: the four bytes of the type, which ShapeSize counts, are not
    // written here. The corners take the two ends of a range in turn, 2..8 becoming 2, 8, 2, 8, 2,
    // so that a reader who looks at the points alone finds the same range.
    ShapeSections PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags) const;
    // Writes all four sides, but a range only if the envelope is aware of it, so a reader can tell
    // awareness from the elements.
    void WriteElements(IXMLSerializeData& data) const;
    // A side that is not found keeps its value, so the outcome depends on what the envelope held
    // before. The sides are gathered in a copy and stored together.
    void ReadElements(IXMLSerializeData& data);

    // IGeometry to IGeometry5
    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Envelope); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Areas); }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, Empty()); }
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    HRESULT GetEnvelope(IEnvelope** envelope) override;
    HRESULT SnapToSpatialReference() override;
    // Succeeds without doing anything; only the variant with a given longitude can move sides.
    HRESULT NormalizeLongitude() override { return S_OK; }
    HRESULT NormalizeLongitudeFrom(double longitude) override;
    // Succeeds for an empty envelope too and gives the empty rectangle, which callers have to test
    // for.
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override { return Give(envelope, rectangle_); }
    // No record of changes is kept. The argument is left unwritten, so callers must look at the
    // result.
    HRESULT GetChangedFlag(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT PutChangedFlag(VARIANT_BOOL) override { return E_NOTIMPL; }
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) override;
    HRESULT GetCentroid(IPoint** centroid) override;

    // IEnvelope to IEnvelope4, IEnvelopeGEN
    HRESULT GetWidth(double* width) override { return Tell(width, Width(rectangle_)); }
    HRESULT PutWidth(double width) override;
    HRESULT GetHeight(double* height) override { return Tell(height, Height(rectangle_)); }
    HRESULT PutDepth(double depth) override;
    HRESULT GetDepth(double* depth) override;
    HRESULT PutHeight(double height) override;
    // The index has to mean the same here, in Corner and in PutCorner: 0 lower left, 1 upper left,
    // 2 upper right, 3 lower right.
    HRESULT GetLowerLeft(IPoint** corner) override { return GetCorner(0, corner); }
    HRESULT PutLowerLeft(IPoint* corner) override { return PutCorner(0, corner); }
    HRESULT GetUpperLeft(IPoint** corner) override { return GetCorner(1, corner); }
    HRESULT PutUpperLeft(IPoint* corner) override { return PutCorner(1, corner); }
    HRESULT GetUpperRight(IPoint** corner) override { return GetCorner(2, corner); }
    HRESULT PutUpperRight(IPoint* corner) override { return PutCorner(2, corner); }
    HRESULT GetLowerRight(IPoint** corner) override { return GetCorner(3, corner); }
    HRESULT PutLowerRight(IPoint* corner) override { return PutCorner(3, corner); }
    // An empty envelope gives its stored value together with an error, which QueryWKSCoords does
    // not report.
    HRESULT GetXMin(double* xMin) override { return Tell(xMin, rectangle_.xMin); }
    // The pointer to the member picks the side, so all four share one rule: nothing is checked or
    // sorted.
    HRESULT PutXMin(double xMin) override { return PutSide(&WKSEnvelope::xMin, xMin); }
    HRESULT GetYMin(double* yMin) override { return Tell(yMin, rectangle_.yMin); }
    HRESULT PutYMin(double yMin) override { return PutSide(&WKSEnvelope::yMin, yMin); }
    HRESULT GetXMax(double* xMax) override { return Tell(xMax, rectangle_.xMax); }
    HRESULT PutXMax(double xMax) override { return PutSide(&WKSEnvelope::xMax, xMax); }
    HRESULT GetYMax(double* yMax) override { return Tell(yMax, rectangle_.yMax); }
    HRESULT PutYMax(double yMax) override { return PutSide(&WKSEnvelope::yMax, yMax); }
    // Uses Give and not Tell: a missing measure is no error, and the caller gets the value that
    // kNoRanges has.
    HRESULT GetMMin(double* mMin) override { return Give(mMin, Ranges().low.m); }
    HRESULT PutMMin(double mMin) override { return PutLow(kVertexM, mMin); }
    HRESULT GetMMax(double* mMax) override { return Give(mMax, Ranges().high.m); }
    HRESULT PutMMax(double mMax) override { return PutHigh(kVertexM, mMax); }
    HRESULT GetZMin(double* zMin) override { return Give(zMin, Ranges().low.z); }
    HRESULT PutZMin(double zMin) override { return PutLow(kVertexZ, zMin); }
    HRESULT GetZMax(double* zMax) override { return Give(zMax, Ranges().high.z); }
    HRESULT PutZMax(double zMax) override { return PutHigh(kVertexZ, zMax); }
    HRESULT Union(IEnvelope* other) override;
    // Ends empty if the rectangles have nothing in common, and that is a success. Ranges are
    // narrowed only when something is left.
    HRESULT Intersect(IEnvelope* other) override;
    HRESULT Offset(double dx, double dy) override;
    HRESULT OffsetZ(double dz) override { return OffsetRange(kVertexZ, dz); }
    HRESULT OffsetM(double dm) override { return OffsetRange(kVertexM, dm); }
    HRESULT Expand(double dx, double dy, VARIANT_BOOL asRatio) override;
    HRESULT ExpandZ(double dz, VARIANT_BOOL asRatio) override { return ExpandRange(kVertexZ, dz, asRatio); }
    HRESULT ExpandM(double dm, VARIANT_BOOL asRatio) override { return ExpandRange(kVertexM, dm, asRatio); }
    HRESULT DefineFromWKSPoints(int32_t count, const WKSPoint* points) override;
    HRESULT DefineFromPoints(int32_t count, IPoint* const* points) override;
    // RectOf reads envelopes of any implementation through this call and takes a failure for
    // emptiness.
    HRESULT QueryWKSCoords(WKSEnvelope* coords) override { return Give(coords, rectangle_); }
    HRESULT PutWKSCoords(const WKSEnvelope* coords) override;
    HRESULT PutCoords(double xMin, double yMin, double xMax, double yMax) override;
    HRESULT QueryCoords(double* xMin, double* yMin, double* xMax, double* yMax) override;
    HRESULT CenterAt(IPoint* center) override;
    // Lends the envelope's own block, or null with success if there is none. The caller must not
    // free it and should copy it before the envelope changes or goes, as RangesOf does.
    HRESULT QueryAttributeBlock(const EnvelopeAttributeBlock** ranges) override { return Give(ranges, ranges_.get()); }
    HRESULT PutAttributeBlock(const EnvelopeAttributeBlock* ranges) override;
    HRESULT PutZRange(double zMin, double zMax) override { return PutSortedRange(kVertexZ, {zMin, zMax}); }
    HRESULT QueryZRange(double* zMin, double* zMax) override { return QueryRange(kVertexZ, zMin, zMax); }
    HRESULT PutMRange(double mMin, double mMax) override { return PutSortedRange(kVertexM, {mMin, mMax}); }
    HRESULT QueryMRange(double* mMin, double* mMax) override { return QueryRange(kVertexM, mMin, mMax); }
    HRESULT ProjectToEnvelopeBag(double maxWaste, int32_t maxCount, ISpatialReference* target,
                                 TransformDirection direction, IUnknown* transformation,
                                 IGeometryBag** envelopes) override;
    // Succeeds also for an empty envelope or one without heights, so the caller has to check the
    // values.
    HRESULT QueryWKSEnvelopeZ(WKSEnvelopeZ* envelope) override { return Give(envelope, Box()); }
    HRESULT PutWKSEnvelopeZ(const WKSEnvelopeZ* envelope) override;
    HRESULT DefineFromWKSPointArray(SAFEARRAY** points) override;
    HRESULT DefineFromPointArray(SAFEARRAY** points) override;

    // IAttributeAwareness
    HRESULT PutAttributeAwareness(uint32_t mask) override;
    HRESULT QueryAttributesWithValues(uint32_t* mask) override;
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override;
    HRESULT ClearAttributeValues(uint32_t mask) override;
    HRESULT DropAttributeBlock() override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    // Takes any object that has IEnvelope, not only this class. The ranges of a filled source
    // replace the whole block, and a source without awareness drops it.
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // ITransform2D, IEnvelope3D
    HRESULT Move(double dx, double dy) override;
    HRESULT MoveVector(ILine* vector) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;
    HRESULT Intersect3D(IEnvelope* other) override;
    HRESULT Union3D(IEnvelope* other) override;

    // IArea, IArea3D, IVolume
    HRESULT GetArea(double* area) override;
    // The centre of a rectangle lies within it, so it can carry the label as well.
    HRESULT GetLabelPoint(IPoint** labelPoint) override { return GetCentroid(labelPoint); }
    HRESULT QueryCentroid(IPoint* centroid) override;
    HRESULT QueryLabelPoint(IPoint* labelPoint) override { return QueryCentroid(labelPoint); }
    HRESULT GetArea3D(double* area) override;
    HRESULT GetCentroid3D(IPoint** centroid) override;
    HRESULT GetLabelPoint3D(IPoint** labelPoint) override { return GetCentroid3D(labelPoint); }
    HRESULT QueryCentroid3D(IPoint* centroid) override;
    HRESULT QueryLabelPoint3D(IPoint* labelPoint) override { return QueryCentroid3D(labelPoint); }
    HRESULT GetVolume(double* volume) override;

    // IRelationalOperator to IRelationalOperator3D2
    HRESULT Equals(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Contains(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Within(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) override;
    HRESULT WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) override;
    // Not offered here. The result is left unwritten, so a caller who ignores the return value
    // reads whatever it held before.
    HRESULT IsWithinDistance(IGeometry*, double, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT IsWithinDistance3D(IGeometry*, double, VARIANT_BOOL*) override { return E_NOTIMPL; }

    // IProximityOperator, IProximityOperator3D, IHitTest, IHitTest3D
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                    int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) override;
    HRESULT HitTest3D(IPoint*, double, uint32_t, IPoint*, double*, int32_t*, int32_t*, VARIANT_BOOL*) override {
        return E_NOTIMPL;
    }
    HRESULT HitTestRay(IRay* ray, double maxAngle, HitPart hitPart, IPoint* hitPoint, double* hitDistance,
                       int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) override;

    // IZEPHShape3, IWkb, IWin32Shape, IPersistStream, IYnkShape, IGeometryMemoryEstimatorImpl
    HRESULT QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) override;
    HRESULT WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) override;
    // Always answers for a filled envelope: without attributes that is 128 bytes, though an empty
    // one fills only 44.
    HRESULT QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) override;
    // Unknown flags are refused before anything changes, but from then on the envelope is already
    // empty, so a buffer that is too short or of the wrong kind leaves it so. The count of bytes
    // read stays 0 unless the whole shape was taken.
    HRESULT ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) override;
    HRESULT QueryWkbSize(uint32_t* size) override;
    // The size is only written, never read: the buffer must have room for what QueryWkbSize tells,
    // which is the same for empty and filled envelopes.
    HRESULT WriteWkb(uint32_t* size, uint8_t* buffer) override;
    // Needs as many readable bytes as WriteWkb writes. The order of the corners does not matter,
    // since only their extent is kept, and ranges and reference stay as they are.
    HRESULT ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) override;
    // The caller provides the memory that *buffer points to. A filled envelope needs 24 bytes, 20
    // for the rectangle and 4 for the end; an empty one has the end alone. The clip is not
    // applied.
    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;
    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    // For IPersistStream S_OK means changed, so a container that asks will save the envelope each
    // time.
    HRESULT IsDirty() override { return S_OK; }
    // Reads all parts into locals before it changes the envelope, so a failed read leaves that as
    // it was. M comes before Z, as in Save, though the shape buffer has them the other way round.
    HRESULT Load(IStream* stream) override;
    // The awareness precedes the ranges because Load learns from it which of them follow. A change
    // in the layout needs a higher version, which older readers refuse.
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t* size) override { return GiveSavedSize(*this, size); }
    // The clip only decides whether there is an outline at all; one that is partly outside is
    // still made whole.
    HRESULT CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                           IUnknown** shape) override;
    HRESULT QueryYnkShapeFlag(VARIANT_BOOL* hasParts) override { return AnswerOptional(hasParts, false); }
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

private:
    // Stands in for a missing block when reading, and is constant because all envelopes share it.
    static constexpr EnvelopeAttributeBlock kNoRanges{};

    bool Empty() const { return ZEPH::IsEmpty(rectangle_); }
    void MakeEmpty();
    void PreparePoint(IPoint& result) const;
    HRESULT Tell(double* out, double value) const;  // which an empty rectangle does not really have
    HRESULT PutSide(double WKSEnvelope::*side, double value);
    HRESULT GetCorner(int index, IPoint** corner);
    HRESULT PutCorner(int index, IPoint* corner);

    // The way to a block that can be written, also for an envelope that has none yet, as in the
    // constructor from a box. Reading goes through Ranges().
    EnvelopeAttributeBlock& MakeRanges();
    void KeepRange(VertexAttributeType type, ValueRange range);
    HRESULT PutRange(VertexAttributeType type, ValueRange range);
    HRESULT PutSortedRange(VertexAttributeType type, ValueRange range);
    HRESULT PutLow(VertexAttributeType type, double low);
    HRESULT PutHigh(VertexAttributeType type, double high);
    HRESULT QueryRange(VertexAttributeType type, double* low, double* high) const;
    ValueRange RequiredRange(VertexAttributeType type) const;
    HRESULT OffsetRange(VertexAttributeType type, double offset);
    HRESULT ExpandRange(VertexAttributeType type, double by, VARIANT_BOOL asRatio);
    // Sets the awareness before the values, and ignores the range of an attribute that is not in
    // the mask. It throws when the awareness is refused, so it belongs inside AtBoundary.
    void TakeRanges(uint32_t awareness, ValueRange z, ValueRange m);
    // Union calls this only for a filled envelope, after the rectangles have been joined.
    void WidenRanges(const EnvelopeAttributeBlock& other);
    void NarrowRanges(const EnvelopeAttributeBlock& other);
    // The identifier says under which interface a conflict is reported. To be called inside
    // AtBoundary, and before any coordinates change.
    void AgreeOnReference(IEnvelope& other, const GUID& interfaceId);
    WKSEnvelopeZ BoxToCombineWith(IEnvelope& other);

    // The only mark of emptiness. PutSide and PutCorner may leave the lower side above the upper
    // one, so code that needs them in order has to sort a copy, as CreateYnkShape does.
    WKSEnvelope rectangle_ = kEmptyEnvelope;
    std::unique_ptr<EnvelopeAttributeBlock> ranges_;  // none when there is neither a value nor awareness
};

// The ranges of any implementation of an envelope. What cannot be told is NaN. Its rectangle: runtime/GeometryAccess.h.
EnvelopeAttributeBlock RangesOf(IEnvelope* envelope);

}  // namespace ZEPH
