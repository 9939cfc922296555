// The list classes: ten of objects, one of relation pairs.

#include "runtime/ClassTable.h"
#include "serialize/xmlarray/XmlArray.h"
#include "serialize/xmlarray/XmlRelationResult.h"
#include "zeph/ClassIds.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Paths.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

namespace {

// `List` is the class's own interface, `E` the one that every element answers. A null element is kept, written and read
// as nothing.
template <class List, class E, const ArrayKind& kKind>
class XmlObjectArray final
    : public XmlArray<XmlObjectArray<List, E, kKind>, kKind, E*, ComPtr<E>, List, IXMLObjectArrayImpl> {
public:
    // The copy takes a reference of its own and Detach passes that one to the caller, who must
    // release it. The list's own reference stays, so an element handed out outlives its removal
    // from the list.
    static E* HandOut(const ComPtr<E>& element) { return ComPtr<E>(element).Detach(); }

    void WriteElement(IXMLSerializeData& data, const ComPtr<E>& element) {
        Check(data.AddObject(kKind.element, element.Get()));
    }
    ComPtr<E> ReadElement(IXMLSerializeData& data, int32_t index) {
        ComPtr<IUnknown> object;
        Check(data.GetObject(index, kXmlNamespace, kKind.element, object.Receive()));
        // A missing object becomes a null element here, while an object of the wrong kind ends the
        // whole reading with E_NOINTERFACE.
        return AsElement(object);
    }

    void SaveElement(IStream& stream, const ComPtr<E>& element, bool clearDirty) {
        SaveObject(stream, element.Get(), clearDirty);
    }
    ComPtr<E> LoadElement(IStream& stream) { return LoadObject<E>(stream); }

    // An element that has no JSON form is passed over.
    void WriteElement(IUnknown* context, IJSONArrayTarget& target, const ComPtr<E>& element) {
        // The object form is tried first and the nested list second. Whatever answers neither
        // leaves no gap, so the text may hold fewer elements than the list and later ones move to
        // lower indexes.
        if (Query<JSONObjectInterface>(element)) Check(target.AddObject(context, element.Get()));
        else if (const auto list = Query<IJSONArraySerialize>(element)) Check(target.AddArray(context, list.Get()));
    }
    ComPtr<E> ReadElement(IUnknown* context, IJSONArraySource& source, int32_t index) {
        ComPtr<IUnknown> object;
        // The source is asked three ways, from the least to the most specific: an object that
        // names its own type, an object of the list's element type, then an array of it. The next
        // is tried only when the one before fails, and the reading stops with E_FAIL when none
        // succeeds.
        if (Failed(source.GetObject(context, index, object.Receive())) &&
            Failed(source.GetTypedObject(context, index, kKind.element, object.Receive())) &&
            Failed(source.GetTypedArray(context, index, kKind.element, object.Receive()))) {
            throw FailedCall{E_FAIL};
        }
        // A source may succeed and still give nothing. Unlike XML, JSON then yields a failure and
        // no null element.
        if (!object) throw FailedCall{E_FAIL};
        return AsElement(object);
    }

    // Transformations have no form for streams, and so their list has none.
    bool Withholds(const GUID& id) const {
        // For the other lists the first comparison is false, so they withhold nothing.
        return kKind.classId == CLSID_ArrayOfTransformationItem &&
               (id == IPersist::Id || id == IPersistStream::Id || id == IDocumentVersionSupport::Id);
    }

    // IXMLObjectArrayImpl

    HRESULT ElementUnknown(int32_t index, IUnknown** element) override {
        if (!element) return E_POINTER;
        *element = nullptr;
        // HandOut adds the reference that the caller will own; a bad index leaves the null set
        // above.
        return this->Has(index) ? Give(element, HandOut(this->elements_[index])) : E_INVALIDARG;
    }

    HRESULT RemoveObject(IUnknown* object) override {
        if (!object) return E_POINTER;
        // One object may have a different address for each interface, but it has a single
        // IUnknown. Comparing those finds the element whichever interface the caller holds, and
        // tells apart two objects with equal contents.
        const auto identity = Query<IUnknown>(object);
        const auto found =
            std::ranges::find_if(this->elements_, [&](const ComPtr<E>& e) { return Query<IUnknown>(e) == identity; });
        if (found == this->elements_.end()) return S_FALSE;
        // Just the first match goes. An object that was added twice stays in the list once, and
        // S_OK is the answer all the same.
        this->elements_.erase(found);
        return S_OK;
    }

private:
    // Shared by the XML and JSON readers. Null passes through, since a list may hold it.
    static ComPtr<E> AsElement(const ComPtr<IUnknown>& object) {
        if (!object) return nullptr;
        auto element = Query<E>(object);
        if (!element) throw FailedCall{E_NOINTERFACE};
        return element;
    }
};

// Each kind is a template argument by reference, so it needs static storage and a distinct object
// per class. The last number is a threshold: version 1 is refused for polylines and 2 is accepted.
constexpr ArrayKind kRings{CLSID_RingArray, u"Ring", 1};
constexpr ArrayKind kPaths{CLSID_PathArray, u"Path", 1};
constexpr ArrayKind kPoints{CLSID_PointArray, u"Point", 1};
constexpr ArrayKind kSegments{CLSID_SegmentArray, u"Segment", 1};
constexpr ArrayKind kSurfacePatches{CLSID_SurfacePatchArray, u"SurfacePatch", 1};
constexpr ArrayKind kPolylines{CLSID_PolylineArray, u"Polyline", 2};
constexpr ArrayKind kPolygons{CLSID_PolygonArray, u"Polygon", 2};
constexpr ArrayKind kGeometries{CLSID_GeometryArray, u"Geometry", 3};
// The written type name is "ArrayOf" and this text, and so its word order differs from that of the
// class id.
constexpr ArrayKind kHVTransformations{CLSID_ArrayOfCompositeHVDatumTransformation, u"HVCompositeDatumTransformation",
                                       104};
// The list withholds IDocumentVersionSupport, yet the number still picks the namespace that
// GetMinimumNamespace answers.
constexpr ArrayKind kTransformationItems{CLSID_ArrayOfTransformationItem, u"TransformationItem", 100};
constexpr ArrayKind kRelationResults{CLSID_RelationResultArray, u"RelationResult", 3};

// Pairs have an XML form only: a stream or a JSON text can hold the empty list and nothing else.
class RelationResultArray final
    : public XmlArray<RelationResultArray, kRelationResults, RelationPair, RelationPair, IRelationResultArray> {
public:
    static RelationPair HandOut(const RelationPair& pair) { return pair; }

    void WriteElement(IXMLSerializeData& data, const RelationPair& pair) {
        // A pair is a plain value and AddObject needs an object, so a wrapper is made for this one
        // call.
        const auto element = Create<XMLRelationResult>(pair);
        Check(data.AddObject(kRelationResults.element, static_cast<IXMLSerialize*>(element.Get())));
    }
    RelationPair ReadElement(IXMLSerializeData& data, int32_t index) {
        ComPtr<IUnknown> object;
        Check(data.GetObject(index, kXmlNamespace, kRelationResults.element, object.Receive()));
        const auto* element = Own<XMLRelationResult>(object);
        if (!element) throw FailedCall{E_NOINTERFACE};
        // Pair gives a reference into the wrapper; returning by value copies the pair before the
        // wrapper is released.
        return element->Pair();
    }

    // The base calls these once per element, so an empty list never reaches them, and a list with
    // pairs fails at its first one.
    void SaveElement(IStream&, const RelationPair&, bool) { throw FailedCall{E_NOTIMPL}; }
    RelationPair LoadElement(IStream&) { throw FailedCall{E_NOTIMPL}; }
    void WriteElement(IUnknown*, IJSONArrayTarget&, const RelationPair&) { throw FailedCall{E_NOTIMPL}; }
    RelationPair ReadElement(IUnknown*, IJSONArraySource&, int32_t) { throw FailedCall{E_NOTIMPL}; }
};

}  // namespace

// Kinds and interfaces are matched by hand in these rows: the compiler would accept kRings beside
// IPath.
const ClassRow kRingArrayClass = RowOf<XmlObjectArray<IRingArray, IRing, kRings>>();
const ClassRow kPathArrayClass = RowOf<XmlObjectArray<IPathArray, IPath, kPaths>>();
const ClassRow kPointArrayClass = RowOf<XmlObjectArray<IPointArray, IPoint, kPoints>>();
// Segments are held by IXMLSerialize, not by a segment interface, so AsElement lets in whatever
// object can write itself as XML.
const ClassRow kSegmentArrayClass = RowOf<XmlObjectArray<ISegmentArray, IXMLSerialize, kSegments>>();
const ClassRow kSurfacePatchArrayClass = RowOf<XmlObjectArray<ISurfacePatchArray, IXMLSerialize, kSurfacePatches>>();
const ClassRow kPolylineArrayClass = RowOf<XmlObjectArray<IPolylineArray, IPolyline, kPolylines>>();
const ClassRow kPolygonArrayClass = RowOf<XmlObjectArray<IPolygonArray, IPolygon, kPolygons>>();
const ClassRow kGeometryArrayClass = RowOf<XmlObjectArray<IGeometryArray, IGeometry, kGeometries>>();
const ClassRow kArrayOfCompositeHVDatumTransformationClass = RowOf<
    XmlObjectArray<IArrayOfCompositeHVDatumTransformation, IHVCompositeDatumTransformation, kHVTransformations>>();
const ClassRow kArrayOfTransformationItemClass =
    RowOf<XmlObjectArray<IArrayOfTransformationItem, ITransformationItem, kTransformationItems>>();
const ClassRow kRelationResultArrayClass = RowOf<RelationResultArray>();

}  // namespace ZEPH
