// What paths and rings have in common: one run of segments. The segments themselves: SegmentStore.h.
//
//   PathBase.cpp         life, extent, comparison
//   PathPositions.cpp    ends, points along the path, in the plane and in space
//   PathPoints.cpp       the path as a list of points
//   PathSegments.cpp     the path as a list of segments
//   PathAttributes.cpp   heights, measures and IDs
//   PathTransform.cpp    moves, transformations, other spatial references
//   PathShaping.cpp      generalizing, smoothing, stretching
//   PathXml.cpp
//
// Path and Ring share one table of methods; those that only rings have answer E_NOTIMPL in a path, which does not tell
// callers of them.

#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "geometry/base/ElementRange.h"
#include "geometry/base/GeometryObject.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/enumerators/CurveSource.h"
#include "geometry/paths/SegmentStore.h"
#include "math/polycurves/DistanceIndex.h"
#include "math/search/TreeSlot.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/Automation.h"
#include "zeph/Enumerators.h"
#include "zeph/Operators.h"
#include "zeph/Paths.h"
#include "zeph/Transformations.h"
#include "zeph/VertexAttributes.h"
#include "zeph/Xml.h"

namespace ZEPH {

class PathBase;

// What a change leaves as it was decides which caches stay.
enum class PathChange : uint8_t { Move, Shape, Attributes, Anything };

// The interfaces, for the layers below PathBase.
class PathInterfaces : public IRing2,
                       public ICurve3D,
                       public ITransform2D,
                       public ITransform3D,
                       public IPointCollection4,
                       public ISegmentCollection,
                       public IConstructPath,
                       public IClone,
                       public IZAware,
                       public IMAware,
                       public IPointIDAware,
                       public IAttributeAwareness,
                       public IVertexAttribute,
                       public IMSegmentationInternal,
                       public IXMLSerialize,
                       public IPointCollection6,
                       public IGeometryMemoryEstimatorImpl {
public:
    // One answer for all the interfaces, so that ComPtr<PathBase> works.
    HRESULT QueryInterface(const GUID& id, void** object) override = 0;
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    virtual const ClassInfo& Info() const = 0;

protected:
    ~PathInterfaces() = default;

    PathBase& Self();
    const PathBase& Self() const;

    template <class I>
    HRESULT Report(const Failure& failure) const {
        return PostError(Info(), I::Id, failure);
    }
};

class PathBase : public VertexAwareness<ReferenceLayer<PathInterfaces>>, public CurveSource {
public:
    // For the library's own classes

    virtual Identity& OwnIdentity() = 0;
    bool IsRing() const { return isRing_; }
    IPath* AsPath() { return this; }
    IGeometry* AsGeometry() { return static_cast<IPath*>(this); }
    ISpatialReference2* Reference() const { return reference_.Get(); }
    SegmentStore& Store() { return store_; }
    uint32_t Awareness() const { return store_.Awareness(); }

    // The path as it is now, whatever callers have done to its segments: a part for each run of segments that meet, which
    // is mostly one. Lives until the path is changed.
    PolycurveView View();
    PolycurveView ViewOfAll();  // for edits: with the values that it is not aware of now, hidden
    // The data takes the place of all segments. Its parts become runs of one path.
    void PutData(PolycurveData data) { PutContent(SegmentStore::ContentOf(std::move(data))); }
    void PutContent(SegmentStore::Content content);
    // The same segments, changed; see SegmentStore.
    void Update(SegmentStore::Content content);
    // What becomes of the path, for a change of many that may yet fail. The path must have a vertex.
    SegmentStore::Draft DraftOfSnap();
    SegmentStore::Draft DraftOfTransform(TransformDirection direction, ITransformation& transformation);
    void TakeOver(SegmentStore::Draft draft);
    virtual void Forget(PathChange change);

    // For those who keep what they have read of a path: another number whenever it has changed since. As long as Changes()
    // answers the same, no path has changed whose revision has been asked for, but for those with segments in the hands of
    // callers.
    uint64_t Revision();
    uint64_t LastRevision() noexcept {  // without a look at the segments that callers hold
        isWatched_ = true;
        return revision_;
    }
    // The same question, which leaves the path untouched while nothing has changed.
    bool IsNewSince(uint64_t revision) { return revision_ != revision || store_.HasNews(); }
    static uint64_t Changes() { return changes_.load(std::memory_order_relaxed); }
    // The polylines and polygons that it is part of. What they go on with when it leaves has the same revision.
    Membership<PathBase>& Holders() { return holders_; }
    void Leave();
    void LeaveFor(ISpatialReference* target);  // unless it stays where it is
    // For one that takes it along: to a map, it leaves those, too, that have only numbers.
    void LeaveOthersFor(ISpatialReference* target) {
        if (target && !reference_) Leave();
        else LeaveFor(target);
    }
    size_t placeHint = SIZE_MAX;  // in the polycurve that has looked for it last
    // The hint of the path that Changes() has counted last. Paths of other threads count too, so it is a guess.
    static size_t PlaceOfLastChange() { return placeOfLastChange_.load(std::memory_order_relaxed); }

    const WKSEnvelope& Extent();
    double Length(Measure measure);
    const AttributeSummary& Summary();

    // Whether every vertex has a value, as far as the path is aware of any attribute.
    bool HasValid(VertexAttributeType type) { return Awareness() != 0 && (Summary().every & type) != 0; }

    // Between coordinates on the globe and X, Y, Z in metres. Curves become lines.
    HRESULT ToGeocentric(const GeodeticFrame& frame);
    HRESULT FromGeocentric(const GeodeticFrame& frame);

    // CurveSource
    IGeometry* Geometry() override { return AsGeometry(); }
    int32_t PartCount() override { return 1; }
    int32_t SegmentCountOfPart(int32_t) override { return static_cast<int32_t>(store_.SegmentCount()); }
    SegmentValue ValueOfSegment(int32_t, int32_t segment) override;
    ComPtr<ISegment> SegmentObject(int32_t, int32_t segment) override;
    bool HandsOutCopies() override { return false; }
    int32_t VertexCount() override { return static_cast<int32_t>(store_.PointCount()); }
    VertexLocation LocateVertex(int32_t i) override { return {0, i}; }
    void ShowVertexIn(int32_t i, IPoint& point) override { ShowVertex(static_cast<size_t>(i), point); }
    VertexRecord ValueOfVertex(int32_t i) override { return store_.VertexAt(static_cast<size_t>(i)); }
    void PutValueOfVertex(int32_t i, const VertexRecord& value) override;

    // IGeometry
    HRESULT GeometryType(GeometryTypeCode* type) override;
    HRESULT Dimension(GeometryDimension* dimension) override;
    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override;
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    HRESULT Project(ISpatialReference* target) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    // ICurve
    HRESULT Length(double* length) override;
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

    // IPath, IConstructPath
    HRESULT Generalize(double maxOffset) override;
    HRESULT Smooth(double maxOffset) override;
    HRESULT SmoothLocal(int32_t vertexIndex) override;
    HRESULT QueryBezierTangents(int32_t vertexIndex, IPoint* before, VARIANT_BOOL* beforeLocked, IPoint* after,
                                VARIANT_BOOL* afterLocked) override;
    HRESULT PutBezierTangents(int32_t vertexIndex, IPoint* before, IPoint* after) override;
    HRESULT ConstructRigidStretch(IPath* source, int32_t movedIndex, int32_t anchorIndex1, int32_t anchorIndex2,
                                  IPoint* target) override;

    // IRing, IRing2
    HRESULT IsExterior(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Reshape(IPath*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Close() override { return E_NOTIMPL; }
    HRESULT GetSubcurveEx(double, double, VARIANT_BOOL, VARIANT_BOOL, VARIANT_BOOL, ICurve**) override {
        return E_NOTIMPL;
    }
    HRESULT Cut(IPath*, IGeometry**, IGeometry**) override { return E_NOTIMPL; }

    // ICurve3D
    HRESULT Length3D(double* length) override;
    HRESULT QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) override;
    HRESULT QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                    double* distanceAlong, double* distanceFrom) override;
    HRESULT IsClosed3D(VARIANT_BOOL* isClosed) override;

    // ITransform2D, ITransform3D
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
    HRESULT ProjectToPlane(IPoint*, IVector3D*, IVector3D*, IGeometry**) override { return E_NOTIMPL; }

    // IPointCollection to IPointCollection4, IPointCollection6
    HRESULT PointCount(int32_t* count) override;
    HRESULT GetPoint(int32_t index, IPoint** point) override;
    HRESULT AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) override;
    HRESULT UpdatePoint(int32_t index, IPoint* point) override;
    HRESULT QueryPoints(int32_t index, int32_t count, IPoint* const* points) override;
    HRESULT InsertPoints(int32_t index, int32_t count, IPoint* const* points) override;
    HRESULT InsertPointCollection(int32_t index, IPointCollection* points) override;
    HRESULT AddPoints(int32_t count, IPoint* const* points) override;
    HRESULT AddPointCollection(IPointCollection* points) override;
    HRESULT SetPoints(int32_t count, IPoint* const* points) override;
    HRESULT SetPointCollection(IPointCollection* points) override;
    HRESULT RemovePoints(int32_t index, int32_t count) override;
    HRESULT GetEnumVertices(IEnumVertex** vertices) override;
    HRESULT AddWKSPoints(int32_t count, const WKSPoint* points) override;
    HRESULT SetWKSPoints(int32_t count, const WKSPoint* points) override;
    HRESULT QueryWKSPoints(int32_t index, int32_t count, WKSPoint* points) override;
    HRESULT InsertWKSPoints(int32_t index, int32_t count, const WKSPoint* points) override;
    HRESULT ReplacePoints(int32_t index, int32_t count, int32_t removeCount, IPoint* const* points) override;
    HRESULT ReplacePointCollection(int32_t index, int32_t removeCount, IPointCollection* points) override;
    HRESULT QueryPointAt(int32_t index, IPoint* point) override;
    HRESULT GetPoints(int32_t, int32_t, IPoint**) override { return E_NOTIMPL; }
    HRESULT GetIndexedEnumVertices(IGeometry*, IEnumVertex**) override { return E_NOTIMPL; }
    HRESULT AddWKSPointZs(int32_t count, const WKSPointZ* points) override;
    HRESULT SetWKSPointZs(int32_t count, const WKSPointZ* points) override;
    HRESULT QueryWKSPointZs(int32_t index, int32_t count, WKSPointZ* points) override;
    HRESULT InsertWKSPointZs(int32_t index, int32_t count, const WKSPointZ* points) override;
    HRESULT PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) override;
    HRESULT GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) override;

    // ISegmentCollection
    HRESULT SegmentCount(int32_t* count) override;
    HRESULT GetSegment(int32_t index, ISegment** segment) override;
    HRESULT AddSegment(ISegment* segment, const VARIANT* before, const VARIANT* after) override;
    HRESULT QuerySegments(int32_t index, int32_t count, ISegment** segments) override;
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
    HRESULT GetIndexedEnumSegments(IGeometry*, IEnumSegment**) override { return E_NOTIMPL; }
    HRESULT FillJointAttributes() override;
    HRESULT SegmentsChanged() override;

    // IAttributeAwareness, IZAware, IMAware, IPointIDAware, IVertexAttribute, IMSegmentationInternal
    HRESULT PutAttributeAwareness(uint32_t mask) override;
    HRESULT QueryAttributesWithValues(uint32_t* mask) override;
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override;
    HRESULT ClearAttributeValues(uint32_t mask) override;
    HRESULT DropAttributeBlock() override;
    HRESULT HasValidZs(VARIANT_BOOL* valid) override { return AnswerValid<IZAware>(kVertexZ, valid); }
    HRESULT HasValidMs(VARIANT_BOOL* valid) override { return AnswerValid<IMAware>(kVertexM, valid); }
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override { return AnswerValid<IPointIDAware>(kVertexID, valid); }
    HRESULT HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) override;
    HRESULT QueryAttributeLow(VertexAttributeType type, double* low) override;
    HRESULT QueryAttributeHigh(VertexAttributeType type, double* high) override;
    HRESULT MultiplyAttribute(VertexAttributeType type, double factor) override;
    HRESULT OffsetAttribute(VertexAttributeType type, double offset) override;
    HRESULT InterpolateAttributesBetween(VertexAttributeType, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;  // polylines and polygons do that
    }
    HRESULT ExtrapolateAttributes(VertexAttributeType, Extrapolation, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;
    }
    HRESULT CalculateNonSimpleAttributes(VertexAttributeType) override { return E_NOTIMPL; }
    HRESULT InterpolateAttributesFromCurve(ICurve*) override { return E_NOTIMPL; }
    HRESULT GetMMonotonicity(uint32_t* monotonicity) override;
    HRESULT QueryFirstLastM(double* first, double* last) override;
    HRESULT OrientByMs() override;

    // IXMLSerialize, IClone, IGeometryMemoryEstimatorImpl
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

protected:
    explicit PathBase(bool isRing) : store_(reference_, isRing), isRing_(isRing) {}
    ~PathBase() = default;

    void TakeFrom(IGeometry& source);  // a path or ring of any implementation
    HRESULT CompareWith(IGeometry* other, VARIANT_BOOL* equal);

    // What a caller is told when work on the path has failed with `result`.
    template <class I>
    HRESULT Explain(HRESULT result) const;
    template <class I, class Work>
    HRESULT Ask(Work&& work) const;
    // When the work fails, some of it may have been done: what counts is whether it has changed anything.
    template <class I, class Work>
    HRESULT Change(PathChange change, Work&& work);

    void ShowVertex(size_t i, IPoint& point);
    void PutVertex(size_t i, const VertexRecord& vertex);
    // The first and the last vertex of a closed ring are one, unless they still wait for a position.
    bool IsJointOfRing(size_t vertex);
    void NoticeChanges() {
        if (store_.TakeNews()) Forget(PathChange::Anything);
    }
    size_t LastVertex() const { return store_.SegmentCount(); }

    SegmentStore store_;
    DistancesAlong distances_;  // over View()
    TreeSlot index_;            // the same

private:
    template <class I>
    HRESULT AnswerValid(VertexAttributeType type, VARIANT_BOOL* valid) {
        return IsAwareOf(type) ? HasValidAttributes(type, valid) : this->Report<I>(NotAwareOf(type));
    }
    bool IsElsewhere(ISpatialReference* reference) const;  // than the path and the wholes that hold it
    void RequireHeights();                                 // for work on all vertices in space
    // Calls work() for a path that can be measured in space: with heights, and without curves.
    template <class Work>
    HRESULT InSpace(Work&& work);
    HRESULT EmptyResult(IPoint* point) const;
    HRESULT QueryEnd(bool atTo, IPoint* point);
    HRESULT PutEnd(bool atTo, IPoint* point);
    HRESULT NearestTo(Measure measure, uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                      double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide);
    template <class Question>
    HRESULT AskSegmentAt(double distance, VARIANT_BOOL asRatio, Measure measure, Question&& question);
    PolycurveData Stretch(double from, double to, VARIANT_BOOL asRatio, Measure measure);

    template <class Show>
    void ForEachVertex(int32_t index, int32_t count, Show&& show);
    void ReplaceBy(int32_t index, int32_t removeCount, VertexArrays points);
    HRESULT InsertVertices(int32_t index, int32_t removeCount, int32_t count, const auto* points);
    size_t IndexOfVertex(int32_t index) const;

    using Owner = SegmentStore::Owner;
    void ReplaceBy(int32_t index, int32_t removeCount, std::vector<ComPtr<ISegment>> segments, Owner owner);
    void ReplaceAllBy(std::vector<ComPtr<ISegment>> segments, Owner owner);
    void CloseGap(size_t segment);

    HRESULT StretchRigidly(int32_t movedIndex, int32_t anchorIndex1, int32_t anchorIndex2, IPoint& target);
    template <class MapVertices>
    HRESULT RebuildInSpace(MapVertices&& map);
    template <class Edit>
    void UpdateInReference(Edit&& edit);
    struct BezierWindow;

    void Announce() {
        if (!std::exchange(isWatched_, false)) return;
        placeOfLastChange_.store(placeHint, std::memory_order_relaxed);
        changes_.fetch_add(1, std::memory_order_relaxed);
    }

    static inline std::atomic<uint64_t> changes_ = 0;
    static inline std::atomic<size_t> placeOfLastChange_ = SIZE_MAX;

    const bool isRing_;
    bool isWatched_ = false;  // somebody relies on being told of the next change
    uint64_t revision_ = 0;
    Membership<PathBase> holders_;
    std::optional<WKSEnvelope> extent_;
    std::optional<AttributeSummary> summary_;
};

inline PathBase& PathInterfaces::Self() { return static_cast<PathBase&>(*this); }
inline const PathBase& PathInterfaces::Self() const { return static_cast<const PathBase&>(*this); }

// The path or ring behind an interface when it is the library's own, else null. Nothing is counted.
PathBase* OwnPath(IUnknown* object);

// A ring when the data holds areas, else a path, made of its first part.
ComPtr<PathBase> NewPart(PolycurveData data, ISpatialReference* reference, uint32_t awareness);

// Failures

inline constexpr Failure kNotBezierCurves{GEOMETRY_E_NOT_BEZIER_CURVES, 263};

template <class I>
HRESULT PathBase::Explain(HRESULT result) const {
    switch (result) {
        case GEOMETRY_E_INDEX: return this->Report<I>(kIndexOutOfRange);
        case DISP_E_BADPARAMCOUNT: return this->Report<I>(kBeforeAndAfter);
        case GEOMETRY_E_WRONG_KIND: return this->Report<I>(kWrongGeometryKind);
        default: return result;
    }
}

template <class I, class Work>
HRESULT PathBase::Ask(Work&& work) const {
    return Explain<I>(AtBoundary(std::forward<Work>(work)));
}

template <class I, class Work>
HRESULT PathBase::Change(PathChange change, Work&& work) {
    HRESULT result = S_OK;
    const bool isChanged = store_.Changes([&] {
        result = AtBoundary([&] {
            work();
            return S_OK;
        });
    });
    if (isChanged) Forget(change);
    return Explain<I>(result);
}

}  // namespace ZEPH
