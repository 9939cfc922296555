/*
 * Implements triangle strips, fans and plain triangles as one template, where Kind supplies the
 * geometry type and the messages. Most methods add a rule to the layers below: a patch always has
 * heights, and before it gets another reference, its holders may have to part from it with a copy.
 * Copying, comparing and XML go through the vertex store, its awareness and the reference, which
 * have to be kept in step.
 */
#include "geometry/multipatch/SurfacePatch.h"

#include "platform/xml/XmlNames.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/formats/XmlLayer.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

// Heights are on from the start. Deserialize relies on this when it takes a patch with no vertices
// and just kVertexZ for a new one.
template <class Kind>
SurfacePatch<Kind>::SurfacePatch() {
    this->store_.PutAwareness(kVertexZ);
}
template <class Kind>
SurfacePatch<Kind>::~SurfacePatch() = default;

// Tries the three kinds in turn, and gives null for an object that is none of them.
SharedPatch* PatchBehind(IGeometry* object) {
    if (auto* const strip = Own<TriangleStrip>(object)) return strip;
    if (auto* const fan = Own<TriangleFan>(object)) return fan;
    return Own<Triangles>(object);
}

// IGeometry to IGeometry5

template <class Kind>
void SurfacePatch<Kind>::Leave() {
    // The function makes the copy from the present state, so Leave has to run before anything
    // changes. The reference is set on the field after Assign, which would otherwise overwrite it
    // with that of this patch.
    holders_.Leave([this] {
        auto copy = Create<SurfacePatch>();
        Check(copy->Assign(this));
        copy->reference_ = holders_.ReferenceFor(this->reference_.Get());
        return copy;
    });
}

template <class Kind>
void SurfacePatch<Kind>::LeaveFor(ISpatialReference* reference) {
    // Compares the new reference with the present one, so callers must ask before they put the new
    // one.
    if (!holders_.WouldLeaveFor(reference, this->reference_.Get())) return;
    Leave();
}
template <class Kind>
void SurfacePatch<Kind>::LeaveOthersFor(ISpatialReference* target) {
    // A patch without a reference that is to get one leaves at once; in the other cases holders_
    // decides. The store follows last, since the copy is made from it.
    if (target && !this->reference_) Leave();
    else LeaveFor(target);
    this->store_.LeaveFor(target);
}

template <class Kind>
HRESULT SurfacePatch<Kind>::PutSpatialReference(ISpatialReference* reference) {
    return AtBoundary([&] {
        LeaveFor(reference);
        return SurfacePatchLayers<Kind>::PutSpatialReference(reference);
    });
}

template <class Kind>
HRESULT SurfacePatch<Kind>::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                                      VARIANT_BOOL, double, double, uint32_t hint) {
    return AtBoundary([&] {
        // A trial does not part the patch from its holders. The unnamed flag and the two numbers
        // have no effect here.
        if (hint != ProjectionHintTrial) LeaveFor(target);
        return this->ProjectPoints(target, direction, transformation, hint);
    });
}

// IAttributeAwareness, IZAware

static constexpr Failure kPatchNeedsZ = GeneralFailure(kMultiPatchNeedsZ.text);

template <class Kind>
HRESULT SurfacePatch<Kind>::PutAttributeAwareness(uint32_t mask) {
    // A mask is refused as a whole if it lacks heights: kVertexM alone fails, kVertexZ | kVertexM
    // goes on to the layers.
    if (!(mask & kVertexZ)) return this->template Report<IAttributeAwareness>(kInvalidAwareness);
    return SurfacePatchLayers<Kind>::PutAttributeAwareness(mask);
}
template <class Kind>
HRESULT SurfacePatch<Kind>::ClearAttributeValues(uint32_t mask) {
    // Heights among the attributes refuse the whole call, and the others named in the mask are not
    // cleared either.
    if (mask & kVertexZ) return this->template Report<IAttributeAwareness>(kInvalidAttributesToClear);
    return SurfacePatchLayers<Kind>::ClearAttributeValues(mask);
}
template <class Kind>
HRESULT SurfacePatch<Kind>::DropAttributeBlock() {
    // The least awareness a patch can have is kVertexZ, as PutAttributeAwareness refuses 0.
    // Measures and IDs are cleared while the patch may still be aware of them.
    ClearAttributeValues(kVertexM | kVertexID);
    return PutAttributeAwareness(kVertexZ);
}
template <class Kind>
HRESULT SurfacePatch<Kind>::PutZAware(VARIANT_BOOL aware) {
    // Switching heights on changes nothing, because they are never off.
    return aware ? S_OK : this->template Report<IZAware>(kPatchNeedsZ);
}
template <class Kind>
HRESULT SurfacePatch<Kind>::ClearZs() {
    return this->template Report<IZAware>(kPatchNeedsZ);
}

// IClone

template <class Kind>
HRESULT SurfacePatch<Kind>::Clone(IClone** copy) {
    return GiveMade(copy, [&] {
        auto twin = Create<SurfacePatch>();
        Check(twin->Assign(this));
        return twin;
    });
}

// Takes over vertices, awareness and reference from a patch of the same kind; a strip does not
// accept a fan. Everything is read from the source before this patch changes, so a failure while
// reading leaves it as it was.
template <class Kind>
HRESULT SurfacePatch<Kind>::Assign(IClone* source) {
    const auto geometry = Query<IGeometry>(source);
    if (!geometry) return source ? this->template Report<IClone>(kNotAGeometry) : E_POINTER;
    return AtBoundary([&] {
        if (GeometryTypeOf(*geometry) != Kind::kType) return this->template Report<IClone>(Kind::kOtherKind);
        VertexArrays vertices = VerticesIn(*RequiredInterface<IPointCollection>(source));
        const auto reference = SpatialReferenceOf(*geometry);
        const uint32_t awareness = AttributeAwareness(source);
        // Has to come before the store is overwritten, or the copy left to the holders would have
        // the new vertices.
        LeaveFor(reference.Get());
        this->store_.Assign(std::move(vertices));
        // Keeps only the bits of vertex attributes and adds heights, even if the source is not
        // aware of any.
        this->store_.PutAwareness((awareness & kAllVertexAttributes) | kVertexZ);
        return this->PutSpatialReference(reference.Get());
    });
}

template <class Kind>
HRESULT SurfacePatch<Kind>::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    // Another kind, another reference or an object that is no geometry is simply unequal, with
    // S_FALSE as the result. Null pointers are errors.
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto geometry = Query<IGeometry>(other);
    return AtBoundary([&] {
        if (!geometry || GeometryTypeOf(*geometry) != Kind::kType) return S_FALSE;
        if (!SpatialReferencesEqual(this->reference_.Get(), SpatialReferenceOf(*geometry).Get())) return S_FALSE;
        const VertexArrays vertices = VerticesIn(*RequiredInterface<IPointCollection>(other));
        // Only attributes that both know are compared. If one has heights and measures and the
        // other heights and IDs, just the heights count, besides the positions.
        const uint32_t common = this->Awareness() & AttributeAwareness(other);
        const ToleranceScope tolerances(This(), this->Awareness());
        const bool isSame =
            vertices.Count() == this->store_.Count() && AreEqual(this->store_.Vertices(), vertices, common, tolerances);
        return Answer(equal, isSame);
    });
}

// ITransform3D: as a surface of one part

template <class Kind>
HRESULT SurfacePatch<Kind>::ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) {
    if (!projected) return E_POINTER;
    *projected = nullptr;
    return AtBoundary([&] {
        // A plane is worked out for a whole multipatch, so this patch is put into a temporary one
        // with the same reference and awareness, which does the work.
        const auto surface = NewGeometry(CLSID_MultiPatch, this->reference_.Get());
        Check(RequiredInterface<IAttributeAwareness>(surface)->PutAttributeAwareness(this->Awareness()));
        Check(RequiredInterface<IGeometryCollection>(surface)->AddGeometry(This(), nullptr, nullptr));
        return RequiredInterface<ITransform3D>(surface)->ProjectToPlane(origin, xAxis, normal, projected);
    });
}

// IXMLSerialize

template <class Kind>
HRESULT SurfacePatch<Kind>::Serialize(IXMLSerializeData* data) {
    // Writes the points alone. Awareness and reference get no element of their own here, which is
    // why Deserialize gathers them from the points.
    return !data ? E_POINTER : this->Done([&] {
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(kXmlNamespace));
        Check(data->AddObject(u"PointArray", PointArrayOf(this->store_).Get()));
    });
}

template <class Kind>
HRESULT SurfacePatch<Kind>::Deserialize(IXMLSerializeData* data) {
    return !data ? E_POINTER : this->Done([&] {
        const auto nested = FindNested(*data, u"PointArray", u"ArrayOfPoint");
        const auto array = Query<IPointArray>(nested.value_or(nullptr));
        if (!array) throw FailedCall{this->template Report<IXMLSerialize>(kNoPointArray)};
        const auto points = PointsOf(*array);
        // Has to be asked before the points are added, after which the store is no longer empty.
        const bool isNew = this->store_.Count() == 0 && this->Awareness() == kVertexZ;
        // Comes before VerticesOf, which is given the reference that may have been adopted from
        // the points.
        const AdoptedReference adopted(this->reference_, this->store_.Count() == 0, points);
        // Replaces nothing at the end of the store, which appends: a patch of 4 vertices that
        // reads 3 has 7.
        this->store_.Replace(this->store_.Count(), 0, VerticesOf(points, this->reference_.Get()));
        if (!isNew) return;
        // A new patch gets every attribute that at least one point has; others keep the awareness
        // they had. Starting with kVertexZ keeps PutAttributeAwareness from refusing points
        // without heights.
        uint32_t awareness = kVertexZ;
        for (const auto& point : points) awareness |= AttributeAwareness(point.Get());
        Check(this->PutAttributeAwareness(awareness));
    });
}

// The bodies of the template are in here, so another kind needs its own line to be usable
// elsewhere.
template class SurfacePatch<TriangleStripKind>;
template class SurfacePatch<TriangleFanKind>;
template class SurfacePatch<TrianglesKind>;

const ClassRow kTriangleStripClass = RowOf<TriangleStrip>();
const ClassRow kTriangleFanClass = RowOf<TriangleFan>();
const ClassRow kTrianglesClass = RowOf<Triangles>();

}  // namespace ZEPH
