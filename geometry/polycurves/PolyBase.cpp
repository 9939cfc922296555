/*
 * Carries polylines and polygons through creation, copying, comparison and changes of spatial
 * reference: the shape lies in store_, the reference in reference_, and the two are changed in
 * step. New shapes come in through Become or the store's TakeFrom, and PutSpatialReference decides
 * whether a mark of simplicity outlives a change of tolerance. The library's own objects are read
 * straight from their store or view, others through their interfaces and ViewOf. Longer work runs
 * inside AtBoundary, directly or through Done, which answers S_OK once the work returns.
 */
#include "geometry/polycurves/PolyBase.h"

#include "geometry/base/Outlines.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/Polygon.h"
#include "geometry/polycurves/Polyline.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/PolycurveRelations.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

// Polygon and Polyline are tried one after the other. Assign and IsEqual take a null answer as the
// sign to read the geometry through its interfaces.
PolyBase* OwnPolycurve(IUnknown* object) {
    if (Polygon* const polygon = Own<Polygon>(object)) return polygon;
    return Own<Polyline>(object);
}

ComPtr<PolyBase> NewPolycurve(PolycurveData data, ISpatialReference* reference, PolyBase::Simplicity simplicity) {
    ComPtr<PolyBase> made = data.areas ? ComPtr<PolyBase>(Create<Polygon>()) : ComPtr<PolyBase>(Create<Polyline>());
    // The reference goes in while the polycurve is still empty; the data and its mark come last,
    // so no later step here can alter them.
    Check(made->PutSpatialReference(reference));
    made->Become(std::move(data), simplicity);
    return made;
}

// Life

// Some sixty interfaces lie below, in layers. Unless all of it is one piece of code, each layer writes all of their tables.
[[gnu::flatten]] PolyBase::PolyBase(const ClassInfo& info, const ShapeKind& shapes, bool isPolygon)
    : kClass(info), kShapeKind(shapes), isPolygon_(isPolygon), store_(reference_, isPolygon) {}
// Members are destroyed before base classes, so store_, which was built on the inherited
// reference_, is gone before reference_ is.
[[gnu::flatten]] PolyBase::~PolyBase() = default;

void PolyBase::Become(PolycurveData data, Simplicity simplicity) {
    store_.Assign(std::move(data));
    store_.PutSimplicity(simplicity);
}

// IGeometry to IGeometry5

HRESULT PolyBase::GetSpatialReference(ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = ComPtr<ISpatialReference>(Reference()).Detach();
    // Without a spatial reference the caller gets null and still S_OK.
    return S_OK;
}

// Within a wider tolerance, lines may be one that were two before: whoever asks has to look again.
HRESULT PolyBase::PutSpatialReference(ISpatialReference* reference) {
    const auto toleranceOf = [](ISpatialReference* any) { return PrecisionOf(any).Tolerance(Ordinate::XY); };
    // Worked out before reference_ is replaced. Without an old or a new reference there is nothing
    // to compare, and the mark stays.
    const bool isWider = Reference() && reference && toleranceOf(reference) > toleranceOf(Reference());
    return Done([&] {
        // The store hears of the new reference while reference_ still holds the old one;
        // ShareReference below runs when it holds the new one.
        store_.LeaveFor(reference);
        reference_ = Query<ISpatialReference2>(reference);
        // From a tolerance of 0.001 to one of 0.01, vertices 0.005 apart fall within the
        // tolerance, so marks from Seen upwards become Assumed. From 0.01 to 0.001 the mark stays.
        if (isWider && store_.GetSimplicity() >= Simplicity::Seen) store_.PutSimplicity(Simplicity::Assumed);
        store_.ShareReference();
    });
}

HRESULT PolyBase::IsEmpty(VARIANT_BOOL* isEmpty) { return Answer(isEmpty, store_.PointCount() == 0); }
HRESULT PolyBase::SetEmpty() {
    return Done([&] { store_.Clear(); });
}

HRESULT PolyBase::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return Done([&] {
        EnvelopeAttributeBlock ranges;
        if (Awareness() & (kVertexZ | kVertexM)) ranges = store_.Summary().ranges;
        // The mask keeps other attributes out: a polycurve aware of Z and IDs reports Z alone.
        // With neither Z nor M this is 0 and the summary is never asked for.
        ranges.low.presence = static_cast<uint8_t>(Awareness() & (kVertexZ | kVertexM));
        FillEnvelope(*envelope, store_.Extent(), ranges, Reference());
    });
}
HRESULT PolyBase::QueryWKSEnvelope(WKSEnvelope* envelope) {
    return !envelope ? E_POINTER : Done([&] { *envelope = store_.Extent(); });
}

HRESULT PolyBase::GetChangedFlag(VARIANT_BOOL* changed) {
    return AtBoundary([&] {
        View();  // callers may have changed a part
        return Give(changed, ToVariantBool(store_.changed));
    });
}
HRESULT PolyBase::PutChangedFlag(VARIANT_BOOL changed) {
    store_.changed = changed != VARIANT_FALSE;
    return S_OK;
}

// IClone

HRESULT PolyBase::Clone(IClone** copy) {
    return GiveMade(copy, [&] {
        const ComPtr<PolyBase> twin =
            isPolygon_ ? ComPtr<PolyBase>(Create<Polygon>()) : ComPtr<PolyBase>(Create<Polyline>());
        Check(twin->PutSpatialReference(Reference()));
        twin->store_.TakeFrom(store_);
        // Has to follow the calls above, so that a new copy starts as unchanged whatever they or
        // the source did to the flag.
        twin->store_.changed = false;
        twin->isEditForm_ = isEditForm_;
        twin->allowsIndexing_ = allowsIndexing_;
        return ComPtr<IClone>(twin.Get());
    });
}

HRESULT PolyBase::Assign(IClone* source) {
    if (!source) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        PolyBase* const own = OwnPolycurve(source);
        // Assigning to itself ends here, before the store would have to take from itself.
        if (own == this) return S_OK;
        const auto geometry = RequiredInterface<IGeometry>(source);
        GeometryTypeCode type{}, theirs = GeometryTypeOf(*geometry);
        Check(GeometryType(&type));
        if (type != theirs) return Report<IClone>(isPolygon_ ? kNotAPolygon : kNotAPolyline);
        if (const auto index = Query<ISpatialIndex>(source)) {
            VARIANT_BOOL allows = VARIANT_FALSE;
            // If the source cannot tell, the setting stays as it was.
            if (Succeeded(index->GetAllowIndexing(&allows))) allowsIndexing_ = allows != VARIANT_FALSE;
        }
        const auto reference = SpatialReferenceOf(*geometry);
        if (own) {
            store_.TakeFrom(own->store_);
        } else {
            // Starts as false, so a source that offers no answer or fails to give one ends up as
            // Unknown.
            VARIANT_BOOL isSimple = VARIANT_FALSE;
            if (const auto topology = Query<ITopologicalOperator>(source)) topology->IsKnownSimple(&isSimple);
            PolycurveData data = CopyOf(ViewOf(*geometry));
            data.PutAttributes(AttributeAwareness(source) & kAllVertexAttributes);
            Become(std::move(data), isSimple ? Simplicity::Known : Simplicity::Unknown);
        }
        // Comes last and compares the tolerance this polycurve had with that of the source, so a
        // mark just taken over may still become Assumed.
        return PutSpatialReference(reference.Get());
    });
}

// Segment by segment, with the attributes that both are aware of.
HRESULT PolyBase::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    return AtBoundary([&]() -> HRESULT {
        const auto geometry = Query<IGeometry>(other);
        GeometryTypeCode type{};
        Check(GeometryType(&type));
        // Another kind of geometry is no error: equal is already false, and S_FALSE is a success
        // code.
        if (!geometry || GeometryTypeOf(*geometry) != type) return S_FALSE;
        PolyBase* const own = OwnPolycurve(other);
        if (own == this) return Answer(equal, true);
        if (!SpatialReferencesEqual(Reference(), SpatialReferenceOf(*geometry).Get())) return S_FALSE;
        const ToleranceScope tolerances(This(), Awareness(), Enclosing::Replace);
        return Answer(equal, AreEqual(View(), own ? GeometryView(own->View()) : ViewOf(*geometry), tolerances));
    });
}

// ISpatialIndex2. The index itself belongs to those who search.

HRESULT PolyBase::PutAllowIndexing(VARIANT_BOOL allow) {
    allowsIndexing_ = allow != VARIANT_FALSE;
    return allowsIndexing_ ? S_OK : Invalidate();
}
HRESULT PolyBase::GetAllowIndexing(VARIANT_BOOL* allow) { return Give(allow, ToVariantBool(allowsIndexing_)); }
HRESULT PolyBase::Invalidate() {
    store_.Index().Reset();
    return S_OK;
}
HRESULT PolyBase::InvalidateIfEdited() { return S_OK; }

// ITopologicalOperator: the mark that tells of a simplified geometry. One without vertices has nothing that could cross.

HRESULT PolyBase::IsKnownSimple(VARIANT_BOOL* isKnownSimple) {
    return !isKnownSimple ? E_POINTER : AtBoundary([&] { return Answer(isKnownSimple, store_.IsMarkedSimple()); });
}
HRESULT PolyBase::PutIsKnownSimple(VARIANT_BOOL isKnownSimple) {
    store_.PutSimplicity(isKnownSimple ? Simplicity::Known : Simplicity::Unknown);
    return S_OK;
}

// IInternalGeometryMethods, IYnkShape, IGeometryMemoryEstimatorImpl

HRESULT PolyBase::RefreshEnvelopeCache() {
    return Done([&] {
        const ToleranceScope tolerances(This());
        // Changed is called only to have the extent worked out anew. The shape is the same as
        // before, so the flag that callers see is put back.
        const bool wasChanged = store_.changed;
        store_.Changed(PolycurveChange::Move);
        store_.Extent();
        store_.changed = wasChanged;
    });
}

HRESULT PolyBase::QueryVertexCheck(NonSimpleReason* reason) {
    return !reason ? E_POINTER : Done([&] {
        // Short parts are looked for first: a shape with both troubles is reported as EmptyPart.
        const ToleranceScope tolerances(This());
        *reason = HasShortPart(View())                          ? NonSimpleReason::EmptyPart
                  : HasSegmentWithoutLength(View(), tolerances) ? NonSimpleReason::NoLength
                                                                : NonSimpleReason::None;
    });
}

HRESULT PolyBase::CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                                 IUnknown** shape) {
    return GiveMade(shape, [&]() -> ComPtr<IUnknown> {
        const WKSEnvelope& extent = store_.Extent();
        // Nothing is outlined when the extent lies outside the clip, as with x from 0 to 10 and a
        // clip from 20 to 30. A null clip lets everything through.
        if (ZEPH::IsEmpty(extent) || (clip && !Intersects(*clip, extent))) return nullptr;
        const ToleranceScope tolerances(This());
        return OutlineOfLines(factory, View(), extent, reserve, allocator);
    });
}
HRESULT PolyBase::QueryYnkShapeFlag(VARIANT_BOOL* hasParts) { return AnswerOptional(hasParts, isEditForm_); }

HRESULT PolyBase::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    return AtBoundary([&] {
        uint64_t referenceBytes = 0;
        // A reference that is not wanted, is missing or cannot estimate itself counts as 0 bytes.
        const auto estimator = withoutSpatialReference ? nullptr : Query<IGeometryMemoryEstimatorImpl>(Reference());
        if (estimator) Check(estimator->EstimateMemory(VARIANT_FALSE, 0, &referenceBytes));
        return Give(bytes, sizeof(Polygon) + store_.MemoryInUse() + referenceBytes);
    });
}

}  // namespace ZEPH
