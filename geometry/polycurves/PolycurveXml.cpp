// The elements of a polyline or polygon: what its vertices have, its extent, and its parts.

#include "geometry/paths/PathBase.h"
#include "geometry/polycurves/PolyBase.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

static constexpr Failure kNoRingArray = GeneralFailure(454), kNoPathsElement = GeneralFailure(455),
                         kNoPathArray = GeneralFailure(456);

static constexpr struct {
    const char16_t* name;
    VertexAttributeType type;
} kAwarenessElements[] = {{u"HasID", kVertexID}, {u"HasZ", kVertexZ}, {u"HasM", kVertexM}};

template <class I, class Array>
static ComPtr<Array> ArrayOf(const GUID& classId, PartStore& parts) {
    auto array = NewObject<Array>(classId);
    if (!array) throw std::bad_alloc();
    for (size_t i = 0; i < parts.PartCount(); ++i) Check(array->Add(Query<I>(parts.PartAt(i)->AsGeometry()).Get()));
    return array;
}

void PolyBase::WriteElements(IXMLSerializeData& data) {
    isEditForm_ = true;
    for (const auto& [name, type] : kAwarenessElements) Check(data.AddBoolean(name, ToVariantBool(IsAwareOf(type))));
    const auto extent = NewEnvelope();
    Check(QueryEnvelope(extent.Get()));

    // One reference for all is enough.
    const VARIANT_BOOL leavesOutReferences = ToVariantBool(IsSet(data, kXmlNoSpatialReferenceOption));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE));
    Check(data.AddObject(u"Extent", extent.Get()));
    if (isPolygon_) Check(data.AddObject(u"RingArray", ArrayOf<IRing, IRingArray>(CLSID_RingArray, store_).Get()));
    else Check(data.AddObject(u"PathArray", ArrayOf<IPath, IPathArray>(CLSID_PathArray, store_).Get()));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, leavesOutReferences));
}

template <class Array, class I>
static std::vector<ComPtr<IGeometry>> ElementsOf(Array& array, std::type_identity<I>) {
    int32_t count = 0;
    Check(array.Count(&count));
    std::vector<ComPtr<IGeometry>> elements(RangeOf(0, count, INT32_MAX).count);
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<I> element;
        Check(array.Element(i, element.Receive()));
        if (!element) throw FailedCall{GEOMETRY_E_WRONG_KIND};
        elements[static_cast<size_t>(i)] = Query<IGeometry>(element);
    }
    return elements;
}

// A polygon without any ring element is empty; a polyline needs one for its paths.
void PolyBase::ReadElements(IXMLSerializeData& data) {
    uint32_t awareness = 0;
    for (const auto& [name, type] : kAwarenessElements) {
        if (FindBoolean(data, name).value_or(false)) awareness |= type;
    }
    Check(SetEmpty());
    store_.PutAwareness(awareness);
    isEditForm_ = true;

    const auto nested =
        isPolygon_ ? FindNested(data, u"RingArray", u"ArrayOfRing") : FindNested(data, u"PathArray", u"ArrayOfPath");
    if (!nested && isPolygon_) return;
    if (!nested) throw FailedCall{Report<IXMLSerialize>(kNoPathsElement)};
    std::vector<ComPtr<IGeometry>> parts;
    if (isPolygon_) {
        const auto array = Query<IRingArray>(*nested);
        if (!array) throw FailedCall{Report<IXMLSerialize>(kNoRingArray)};
        parts = ElementsOf(*array, std::type_identity<IRing>());
    } else {
        const auto array = Query<IPathArray>(*nested);
        if (!array) throw FailedCall{Report<IXMLSerialize>(kNoPathArray)};
        parts = ElementsOf(*array, std::type_identity<IPath>());
    }
    std::vector<IGeometry*> borrowed;
    for (const auto& part : parts) borrowed.push_back(part.Get());
    Check(AddGeometries(static_cast<int32_t>(borrowed.size()), borrowed.data()));
}

}  // namespace ZEPH
