// Geometries of any kinds in one list, with one spatial reference. The bag holds the caller's own objects and hands the
// same ones out: whoever changes one tells the bag by GeometriesChanged.
//
//   GeometryBag.cpp     members, copies, comparison
//   BagGeometry.cpp     the bag as one geometry: extent, projection, moves, buffers
//   BagFormats.cpp      streams, XML, well-known binary, shape buffers
//   BagRelations.cpp    relations with other geometries and bags
//   BagDivision.cpp     filling it with the pieces of a curve

#pragma once

#include <functional>
#include <optional>
#include <unordered_set>
#include <vector>

#include "geometry/base/GeometryObject.h"
#include "platform/foundation/Persistence.h"
#include "zeph/Collections.h"
#include "zeph/Enumerators.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Operators.h"
#include "zeph/Shapes.h"
#include "zeph/Streams.h"
#include "zeph/Xml.h"

namespace ZEPH {

class GeometryBag;
using GeometryBagInterfaces =
    Object<GeometryBag, IGeometry5, IGeometryBag, IRelationalOperator, IRelationalOperatorNxM, ITopologicalOperator,
           IGeometryCollection, IConstructGeometryCollection, IEnumGeometry, IWkb, IClone, IPersistStream,
           IDocumentVersionSupport, ITransform2D, IZEPHShape3, ISpatialIndex, IInternalGeometryMethods,
           IXMLVersionSupport, IXMLSerialize, IGeometryBagImpl, IGeometryMemoryEstimatorImpl>;

class GeometryBag final : public GeometryBagInterfaces {
public:
    static constexpr ClassInfo kClass{CLSID_GeometryBag, u"GeometryBag", u"\"zeph.GeometryBag\"", u"\"geometry.hlp\""};

    explicit GeometryBag(ISpatialReference* reference = nullptr);
    ~GeometryBag();

    // For the library's own classes. Members that come in here stay as they are, spatial reference included.
    using Members = std::vector<ComPtr<IGeometry>>;
    const Members& All() const { return members_; }
    // The member itself, or a projected copy if its owner, or another bag that shares it, has taken it to another map.
    ComPtr<IGeometry> InReference(const ComPtr<IGeometry>& member) const;
    void Adopt(ComPtr<IGeometry> member);
    ISpatialReference* Reference() const { return reference_.Get(); }
    IGeometryBag* This() { return this; }

    // IGeometry to IGeometry5, IGeometryBag
    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::GeometryBag); }
    HRESULT Dimension(GeometryDimension* dimension) override;
    HRESULT GetSpatialReference(ISpatialReference** reference) override;
    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override;
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    HRESULT GetEnvelope(IEnvelope** envelope) override;
    HRESULT Project(ISpatialReference* target) override { return ProjectWithHint(target, ProjectionHintDefault); }
    HRESULT SnapToSpatialReference() override;
    HRESULT NormalizeLongitude() override;
    HRESULT NormalizeLongitudeFrom(double longitude) override;
    HRESULT ProjectWithTransformation(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation) override {
        return ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation,
                         ProjectionHintDefault);
    }
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override;
    HRESULT GetChangedFlag(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT PutChangedFlag(VARIANT_BOOL) override { return E_NOTIMPL; }
    HRESULT ProjectWithHint(ISpatialReference* target, uint32_t hint) override {
        return ProjectEx(target, TransformDirection::Forward, nullptr, VARIANT_FALSE, 0, 0, hint);
    }
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) override;
    HRESULT GetCentroid(IPoint** centroid) override;
    HRESULT Unused15(VARIANT_BOOL* value) override { return Give(value, VARIANT_FALSE); }

    // IGeometryCollection
    HRESULT GeometryCount(int32_t* count) override { return Give(count, static_cast<int32_t>(members_.size())); }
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

    // IEnumGeometry: one walk for all who hold the bag
    HRESULT Next(IGeometry** geometry) override;
    HRESULT Reset() override;
    HRESULT Count(int32_t* count) override { return GeometryCount(count); }

    // IClone
    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override;

    // ITransform2D
    HRESULT Move(double dx, double dy) override;
    HRESULT MoveVector(ILine* vector) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;

    // ITopologicalOperator
    HRESULT IsSimple(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT IsKnownSimple(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Simplify() override;
    HRESULT Buffer(double distance, IGeometry** buffer) override;
    HRESULT ConvexHull(IGeometry**) override { return E_NOTIMPL; }
    HRESULT Intersect(IGeometry*, GeometryDimension, IGeometry**) override { return E_NOTIMPL; }
    HRESULT Union(IGeometry*, IGeometry**) override { return E_NOTIMPL; }
    HRESULT ConstructUnion(IEnumGeometry*) override { return E_NOTIMPL; }
    HRESULT Difference(IGeometry*, IGeometry**) override { return E_NOTIMPL; }
    HRESULT SymmetricDifference(IGeometry*, IGeometry**) override { return E_NOTIMPL; }
    HRESULT Clip(IEnvelope* envelope) override;
    HRESULT QueryClipped(IEnvelope*, IGeometry*) override { return E_NOTIMPL; }
    HRESULT QueryClippedDense(IEnvelope*, double, IGeometry*) override { return E_NOTIMPL; }
    HRESULT Cut(IPolyline*, IGeometry**, IGeometry**) override { return E_NOTIMPL; }
    HRESULT Boundary(IGeometry**) override { return E_NOTIMPL; }
    HRESULT ClipDense(IEnvelope*, double) override { return E_NOTIMPL; }
    HRESULT QueryTzShape(void** shape) override { return Give(shape, nullptr); }

    // IConstructGeometryCollection
    HRESULT DivideCurveIntoEqualParts(ICurve* curve, int32_t parts, CurveDivision division) override;
    HRESULT DivideCurveByLength(ICurve* curve, double separation, VARIANT_BOOL asRatio,
                                CurveDivision division) override;

    // IRelationalOperator
    HRESULT Equals(IGeometry*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Touches(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Contains(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Within(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Disjoint(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Crosses(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Overlaps(IGeometry* other, VARIANT_BOOL* result) override;
    HRESULT Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) override;

    // IRelationalOperatorNxM
    HRESULT TouchesNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT ContainsNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT WithinNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT DisjointNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT IntersectsNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT CrossesNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT OverlapsNxM(IGeometryBag* other, IRelationResult** pairs) override;
    HRESULT RelationNxM(IGeometryBag* other, const char16_t* relation, IRelationResult** pairs) override;
    HRESULT RelateNxM(IGeometryBag* other, GeometryRelation relation, IRelationResult** pairs) override;
    HRESULT KeepRelatedElements(IRelationResult* pairs, VARIANT_BOOL asLeft) override;

    // ISpatialIndex
    HRESULT PutAllowIndexing(VARIANT_BOOL allow) override;
    HRESULT GetAllowIndexing(VARIANT_BOOL* allow) override { return Give(allow, ToVariantBool(allowsIndexing_)); }
    HRESULT Invalidate() override;

    // IInternalGeometryMethods
    HRESULT AttachRasterFilter() override { return S_OK; }
    HRESULT ResetRasterFilter() override { return S_OK; }
    HRESULT QueryRasterHit(IGeometry* geometry, int32_t* hit) override;
    HRESULT RefreshEnvelopeCache() override;
    HRESULT QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) override { return E_NOTIMPL; }
    HRESULT QueryVertexCheck(NonSimpleReason*) override { return E_NOTIMPL; }

    // IPersistStream, IDocumentVersionSupport
    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t* size) override { return GiveSavedSize(*this, size); }
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override {
        return Give(isSupported, ToVariantBool(documentVersion != 0));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown** object) override { return Give(object, nullptr); }

    // IXMLSerialize, IXMLVersionSupport
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;

    // IWkb: a collection
    HRESULT QueryWkbSize(uint32_t* size) override;
    HRESULT WriteWkb(uint32_t* size, uint8_t* buffer) override;
    HRESULT ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) override;

    // IGeometryBagImpl: the shape buffers of all members, one after the other
    HRESULT ExportBagShape(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) override;
    HRESULT ImportBagShape(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) override;

    // IZEPHShape to IZEPHShape3: those of the union of all members. What they read changes no member, unless the bag has
    // just one.
    HRESULT QueryShapeType(uint32_t* type, uint32_t* modifiers) override;
    HRESULT QueryShapeSize(uint32_t* size) override;
    HRESULT QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) override;
    HRESULT ReadShape(uint32_t*, const uint8_t*) override { return E_NOTIMPL; }
    HRESULT ReadShapeFlag2(uint32_t*, const uint8_t*) override { return E_NOTIMPL; }
    HRESULT ReadShapeFlag4(uint32_t*, const uint8_t*) override { return E_NOTIMPL; }
    HRESULT WriteShape(uint32_t* size, uint8_t* buffer) override;
    HRESULT WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) override;
    HRESULT QueryModifierOffset(uint32_t modifier, int32_t* offset) override;
    HRESULT QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) override;
    HRESULT WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) override;
    HRESULT ReadShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer) override;
    HRESULT WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) override;
    HRESULT ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) override;

    // IGeometryMemoryEstimatorImpl
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

private:
    static constexpr uint64_t kBytesAlone = 288;

    // Calls work(interface) on every member that has it, and answers the first failure when all are done.
    template <class I, class Work>
    HRESULT ForEach(Work&& work) {
        HRESULT result = S_OK;
        for (const ComPtr<IGeometry>& member : members_) {
            const auto asked = Query<I>(member);
            const HRESULT one = asked ? work(*asked) : S_OK;
            if (Failed(one) && !Failed(result)) result = one;
        }
        return result;
    }
    // The same for work that changes the members.
    template <class I, class Work>
    HRESULT ChangeEach(Work&& work) {
        ForgetSummaries();
        return ForEach<I>(std::forward<Work>(work));
    }

    bool HasStayed(IGeometry& member) const;  // in the bag's reference

    // What brings the bag and its members back to how they are now.
    std::function<void()> Undo();
    // Either all members change or none.
    template <class Work>
    HRESULT AllOrNone(Work&& work) {
        return AtBoundary([&] {
            const auto undo = Undo();
            const HRESULT result = AtBoundary(std::forward<Work>(work));
            if (Failed(result)) undo();
            return result;
        });
    }
    // A member that stands in the bag twice moves once, and where there is nothing, nothing moves.
    template <class Work>
    HRESULT TransformEach(Work&& work) {
        return AllOrNone([&] {
            std::unordered_set<ITransform2D*> moved;
            return ChangeEach<ITransform2D>([&](ITransform2D& member) {
                const bool isDone = !moved.insert(&member).second;
                return isDone || IsEmptyGeometry(*RequiredInterface<IGeometry>(&member)) ? S_OK : work(member);
            });
        });
    }

    // The members as they are now, for a change that may yet fail.
    static Members MembersOf(IGeometryCollection& source);
    void Insert(size_t position, Members added);
    void Become(Members members, ComPtr<ISpatialReference> reference, bool allowsIndexing);
    bool Holds(IUnknown* object) const;

    void ForgetSummaries();
    GeometryDimension HighestDimension() const;
    const WKSEnvelope& Extent();
    ComPtr<IEnvelope> NewExtent();

    class TurnsOfQuestion;
    enum class Quantifier : uint8_t { Any, All };
    template <class Test>
    HRESULT TestMembers(Quantifier quantifier, IGeometry* other, VARIANT_BOOL* result, Test&& test);
    HRESULT Relate(IGeometryBag* other, GeometryRelation relation, IRelationResult** pairs, bool exchanged = false);

    enum class UnionContent : uint8_t { None, AnyOfItsKind, Members };
    template <class I, class Call>
    HRESULT OnUnion(UnionContent content, Call&& call);

    Members members_;
    size_t next_ = 0;  // of the walk
    ComPtr<ISpatialReference> reference_;
    bool allowsIndexing_ = false;

    // Known until a change
    std::optional<WKSEnvelope> extent_;
    bool isAskedInTurn_ = false;      // by the members of another bag, for the length of one question
    std::vector<WKSEnvelope> boxes_;  // of the members, when indexing is allowed, or for so long
    bool sharesReference_ = false;    // the same: all members have the one of the first
    UnionContent unionContent_ = UnionContent::None;
    ComPtr<IGeometry> union_;
};

}  // namespace ZEPH
