/*
 * Drives the list classes through their public interfaces: editing, streams, cloning, XML and
 * JSON. Small helpers build lists of points whose x serves as a label, and Summary turns a list
 * back into a string of those labels, so that one comparison covers contents, order and missing
 * elements. Hand-made stream records and a scripted JSON partner supply input that a list would
 * not write itself. Several tests carry one list through successive steps, so the order of their
 * lines matters.
 */
#include <gtest/gtest.h>

#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlSerializeData.h"
#include "runtime/AllocationFaults.h"
#include "runtime/CloneByPersistence.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/Segments.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

namespace {

// Use x from 0 to 9: Summary joins the numbers without a separator, and 12 would look like 1 and
// 2.
ComPtr<IPoint> PointAt(double x) {
    auto point = CreateObject<IPoint>(CLSID_Point);
    point->PutCoords(x, 0);
    return point;
}

ComPtr<IPointArray> ListOf(std::initializer_list<ComPtr<IPoint>> points) {
    auto list = CreateObject<IPointArray>(CLSID_PointArray);
    for (const auto& point : points) list->Add(point.Get());
    return list;
}

// The x of each point, "-" for a missing one.
template <class List>
std::string Summary(const ComPtr<List>& list) {
    std::string summary;
    ComPtr<IPoint> point;
    // The first answer other than S_OK ends the loop, which is E_INVALIDARG one past the end. A
    // null element still answers S_OK and so does not cut the summary short.
    for (int32_t i = 0; Query<IPointArray>(list)->Element(i, point.Receive()) == S_OK; ++i) {
        double x = 0, y = 0;
        summary += point && point->QueryCoords(&x, &y) == S_OK ? NumberText(x) : "-";
    }
    return summary;
}

// Writes the head that Load expects, a 16-bit version and a 32-bit count, with no elements behind
// it. The stream is wound back because Load reads from the current position.
ComPtr<IStream> Record(int16_t version, int32_t count) {
    const auto stream = StreamOf({});
    Write(*stream, version);
    Write(*stream, count);
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    return stream;
}

// Takes the lists that it is given, and gives a point for each item when it is asked by type.
struct JsonPartner final : PlainObject<JsonPartner, IJSONArrayTarget, IJSONArraySource> {
    int lists = 0;

    // Fails on purpose: a list that offers an element as a JSON object cannot finish its writing
    // with S_OK.
    HRESULT AddObject(IUnknown*, IUnknown*) override { return E_UNEXPECTED; }
    HRESULT AddArray(IUnknown*, IJSONArraySerialize*) override {
        ++lists;
        return S_OK;
    }
    HRESULT GetCount(int32_t* count) override { return Give(count, 2); }
    // This refusal pushes the reader on to its second question, GetTypedObject.
    HRESULT GetObject(IUnknown*, int32_t, IUnknown**) override { return E_NOTIMPL; }
    HRESULT GetTypedObject(IUnknown*, int32_t index, const char16_t* typeName, IUnknown** object) override {
        // The index becomes the point's x, so the two items read as "01". Any other type name is
        // refused, and GetTypedArray refuses as well, which leaves such a list with no way to
        // read.
        return ViewOrEmpty(typeName) == u"Point" ? Give(object, PointAt(index).Detach()) : E_NOTIMPL;
    }
    HRESULT GetTypedArray(IUnknown*, int32_t, const char16_t*, IUnknown**) override { return E_NOTIMPL; }
};

}  // namespace

// The list of transformation items is absent from the table because it withholds
// IDocumentVersionSupport, the interface that each case starts from.
TEST(XmlArrays, EachHasItsTypeAndItsOldestDocument) {
    // clang-format off
    const struct { GUID classId; const char* type; int32_t version; } cases[] = {
        {CLSID_RingArray, "Ring", 1},           {CLSID_PathArray, "Path", 1},
        {CLSID_PointArray, "Point", 1},         {CLSID_SegmentArray, "Segment", 1},
        {CLSID_PolylineArray, "Polyline", 2},   {CLSID_SurfacePatchArray, "SurfacePatch", 1},
        {CLSID_PolygonArray, "Polygon", 2},     {CLSID_RelationResultArray, "RelationResult", 3},
        {CLSID_GeometryArray, "Geometry", 3},
        {CLSID_ArrayOfCompositeHVDatumTransformation, "HVCompositeDatumTransformation", 104},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.type);
        const auto list = CreateObject<IDocumentVersionSupport>(c.classId);
        // The two versions on either side of the threshold: polygons must be refused at 1 and
        // accepted at 2.
        for (const int32_t version : {c.version - 1, c.version}) {
            VARIANT_BOOL isSupported;
            list->IsSupportedAtVersion(version, &isSupported);
            EXPECT_EQ(isSupported, ToVariantBool(version == c.version));
        }
        TextHolder text;
        ComPtr<IUnknown> read;
        GUID classId{};
        ASSERT_EQ(WriteXml(list.Get(), u"List", nullptr, text.Receive()), S_OK);
        // An empty list has no children, so its type attribute is the last thing in the text.
        EXPECT_TRUE(ToUtf8(text.View()).ends_with(":ArrayOf" + std::string(c.type) + "\"/>"));
        ASSERT_EQ(ReadXml(text.Get(), read.Receive()), S_OK);
        // The type name in the text must lead back to the same class.
        Query<IPersist>(read)->GetClassID(&classId);
        EXPECT_EQ(classId, c.classId);
    }
}

TEST(XmlArrays, AreEditedByIndexAndByIdentity) {
    const auto one = PointAt(1);
    // The same point stands at both ends, with a null between, so that removal by identity has two
    // candidates.
    const auto list = ListOf({one, nullptr, one});
    // With three elements, Insert takes -1 to 3, where both -1 and 3 append. Remove takes 0 to 2
    // and gives -1 no special meaning.
    for (const int32_t index : {-2, 4}) EXPECT_EQ(list->Insert(index, one.Get()), E_INVALIDARG);
    for (const int32_t index : {-1, 3}) EXPECT_EQ(list->Remove(index), E_INVALIDARG);
    // From "1-1", appending 2 gives "1-12", inserting 3 at index 1 gives "13-12", and removing
    // index 2 takes out the null.
    list->Insert(-1, PointAt(2).Get());
    list->Insert(1, PointAt(3).Get());
    list->Remove(2);
    EXPECT_EQ(Summary(list), "1312");

    const auto objects = Query<IXMLObjectArrayImpl>(list);
    ComPtr<IUnknown> stored;
    objects->ElementUnknown(0, stored.Receive());
    EXPECT_EQ(stored.Get(), one.Get());
    // Equal coordinates are not enough: this is another object.
    EXPECT_EQ(objects->RemoveObject(PointAt(1).Get()), S_FALSE);
    // The point is named through a different interface than the list holds, and only the first of
    // its two places is emptied.
    EXPECT_EQ(objects->RemoveObject(Query<IClone>(one).Get()), S_OK);
    EXPECT_EQ(Summary(list), "312");
}

TEST(XmlArrays, LoadWhatTheRecordHolds) {
    const struct {
        const char* name;
        int16_t version;
        int32_t count;
        HRESULT result;
        const char* left;
    } cases[] = {
        {"an empty list", 1, 0, S_OK, ""},
        {"an older version", 0, 0, S_OK, ""},
        {"a newer version", 2, 0, E_FAIL, "7"},
        {"fewer than none", 1, -1, E_FAIL, "7"},
        {"more than there are", 1, INT32_MAX, E_FAIL, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto list = Query<IPersistStream>(ListOf({PointAt(7)}));
        // Version and count are checked before the old elements are dropped, so those refusals
        // leave "7". A count of INT32_MAX passes the checks, the list is cleared, and the first
        // element fails for want of data; nothing is left, and no memory was set aside for the
        // count.
        EXPECT_EQ(list->Load(Record(c.version, c.count).Get()), c.result);
        EXPECT_EQ(Summary(list), c.left);
        // Only a complete Load clears the mark of change. After a refusal it still stands from the
        // Add that built the list.
        EXPECT_EQ(list->IsDirty(), c.result == S_OK ? S_FALSE : S_OK);
    }
}

// A bag would leave nothing there, and all behind it could not be read.
TEST(XmlArrays, RefuseWhatADocumentIsTooOldFor) {
    const auto list = CreateObject<IGeometryArray>(CLSID_GeometryArray);
    list->Add(CreateObject<IGeometry>(CLSID_GeometryBag).Get());
    for (const auto& [version, result] : {std::pair{0, E_FAIL}, {1, S_OK}}) {
        ComPtr<IStream> stream;
        CreateMemoryStream(stream.Receive());
        // The stream itself carries the document version, and saving the elements depends on it.
        Query<IDocumentVersion>(stream)->PutVersion(version);
        EXPECT_EQ(Query<IPersistStream>(list)->Save(stream.Get(), 0), result);
    }
}

TEST(XmlArrays, AreClonedThroughAStream) {
    const auto original = Query<IClone>(ListOf({PointAt(1), nullptr}));
    const auto other = Query<IClone>(ListOf({PointAt(2), nullptr}));
    // Wherever memory runs out, the caller must get either a whole copy with S_OK or no copy with
    // E_OUTOFMEMORY.
    FailEachAllocationInTurn([&] {
        ComPtr<IClone> copy;
        const HRESULT result = original->Clone(copy.Receive());
        EXPECT_EQ(result, copy ? S_OK : E_OUTOFMEMORY);
    });
    ComPtr<IClone> copy;
    VARIANT_BOOL answer;
    ASSERT_EQ(original->Clone(copy.Receive()), S_OK);
    EXPECT_EQ(Summary(copy), "1-");
    // Identity and equality differ: the copy is another object, yet IsEqual finds the same
    // contents.
    EXPECT_EQ(copy->IsIdentical(original.Get(), &answer), S_FALSE);
    for (const auto& compared : {original, other}) {
        EXPECT_EQ(copy->IsEqual(compared.Get(), &answer), S_OK);
        EXPECT_EQ(answer, ToVariantBool(compared == original));
    }
    EXPECT_EQ(copy->Assign(other.Get()), S_OK);
    // Assigning a list to itself must not empty it.
    EXPECT_EQ(copy->Assign(copy.Get()), S_OK);
    // A list of another class is refused, and the contents from the earlier assignment stay.
    EXPECT_EQ(copy->Assign(CreateObject<IClone>(CLSID_GeometryArray).Get()), E_FAIL);
    EXPECT_EQ(Summary(copy), "2-");
}

TEST(XmlArrays, DoNotFollowAListThatHoldsItself) {
    const auto list = CreateObject<ISegmentArray>(CLSID_SegmentArray);
    // The list now holds a reference to itself. Cloning or writing it would descend without end,
    // so both must answer E_FAIL.
    list->Add(Query<IXMLSerialize>(list).Get());
    ComPtr<IClone> copy;
    TextHolder text;
    EXPECT_EQ(Query<IClone>(list)->Clone(copy.Receive()), E_FAIL);
    EXPECT_EQ(WriteXml(list.Get(), u"List", nullptr, text.Receive()), E_FAIL);
    // Breaks the circle of references; without this the list would never be freed.
    list->RemoveAll();
}

TEST(XmlArrays, OfSegmentsKeepTheirHeights) {
    const auto from = PointAt(0), to = PointAt(9);
    for (const auto& end : {from, to}) {
        Check(Query<IZAware>(end)->PutZAware(VARIANT_TRUE));
        Check(end->PutZ(7));
    }
    const auto line = CreateObject<ILine>(CLSID_Line);
    Check(line->PutCoords(from.Get(), to.Get()));
    Check(Query<IAttributeAwareness>(line)->PutAttributeAwareness(kVertexZ));
    const auto item = CreateObject<IXMLSerialize>(CLSID_XMLLine);
    // The list holds the XML wrapper, not the line, because its elements must answer
    // IXMLSerialize.
    Check(Query<IXMLSerializeImpl>(item)->SetSerializedObject(Query<ISegment>(line).Get()));
    ComPtr<IUnknown> list = CreateObject<ISegmentArray>(CLSID_SegmentArray);
    Check(Query<ISegmentArray>(list)->Add(item.Get()));
    // The first round writes the list built above, the second the one just read from that text.
    // Heights lost in reading would therefore show in the second.
    for (const char* const time : {"first", "second"}) {
        TextHolder text;
        ASSERT_EQ(WriteXml(list.Get(), u"List", nullptr, text.Receive()), S_OK);
        EXPECT_NE(text.View().find(u"<Z>7</Z>"), std::u16string_view::npos) << time;
        ASSERT_EQ(ReadXml(text.Get(), list.Receive()), S_OK);
    }
}

TEST(XmlArrays, GoThroughJson) {
    const auto partner = ComPtr<JsonPartner>::Adopt(new JsonPartner);
    const auto points = Query<IJSONArraySerialize>(ListOf({PointAt(7)}));
    // The two points from the partner replace the 7 and are not added to it.
    EXPECT_EQ(points->ReadJson(nullptr, partner.Get()), S_OK);
    EXPECT_EQ(Summary(points), "01");
    // The partner knows points only, so all three questions fail for a ring.
    EXPECT_EQ(CreateObject<IJSONArraySerialize>(CLSID_RingArray)->ReadJson(nullptr, partner.Get()), E_FAIL);

    // A null, a point and a list: only the list is written. S_OK shows that the point was passed
    // over, since the partner's AddObject would have failed.
    const auto mixed = CreateObject<ISegmentArray>(CLSID_SegmentArray);
    mixed->Add(nullptr);
    mixed->Add(Query<IXMLSerialize>(PointAt(1)).Get());
    mixed->Add(Query<IXMLSerialize>(points).Get());
    EXPECT_EQ(Query<IJSONArraySerialize>(mixed)->WriteJson(nullptr, partner.Get()), S_OK);
    EXPECT_EQ(partner->lists, 1);
}

TEST(XmlArrays, OfTransformationItemsHaveNoFormForStreams) {
    const auto list = CreateObject<IClone>(CLSID_ArrayOfTransformationItem);
    for (const GUID& id : {IPersist::Id, IPersistStream::Id, IDocumentVersionSupport::Id}) {
        // Starts out non-null, so that the check below proves the refusal clears it.
        void* asked = list.Get();
        EXPECT_EQ(list->QueryInterface(id, &asked), E_NOTIMPL);
        EXPECT_EQ(asked, nullptr);
    }
    ComPtr<IClone> copy;
    // Cloning goes through a stream, which this list does not offer.
    EXPECT_EQ(list->Clone(copy.Receive()), E_FAIL);
}

TEST(XmlArrays, OfPairsHaveAnXmlFormOnly) {
    // The negative index shows that indexes are carried as they are, without a check of their
    // range.
    const std::string pair = "<RelationResult><leftIndex>2</leftIndex><rightIndex>-5</rightIndex></RelationResult>";
    const struct {
        const char* name;
        std::string second;
        HRESULT result;
        int32_t count;
    } cases[] = {
        {"two pairs", pair, S_OK, 2},
        {"an index is missing", "<RelationResult><leftIndex>2</leftIndex></RelationResult>", E_FAIL, 1},
        {"another kind of object", "<RelationResult i:type='Envelope'/>", E_NOINTERFACE, 1},
        {"no object", "<RelationResult i:nil='1'/>", E_NOINTERFACE, 1},
    };
    const auto list = CreateObject<IRelationResultArray>(CLSID_RelationResultArray);
    for (const auto& c : cases) {
        const auto element =
            XmlElement::Parse("<a xmlns:i='http://www.w3.org/2001/XMLSchema-instance'>" + pair + c.second + "</a>");
        const auto data = ComPtr<IXMLSerializeData>::Adopt(new XmlSerializeData(element, u""));
        int32_t count = 0;
        // Each case begins with the good pair. Deserialize drops what the previous case left, so a
        // count of 1 means that the pair before the failure was kept.
        EXPECT_EQ(Query<IXMLSerialize>(list)->Deserialize(data.Get()), c.result) << c.name;
        list->Count(&count);
        EXPECT_EQ(count, c.count) << c.name;
    }
    TextHolder text;
    // The last case left one pair, and that is what is written here. It also makes Save fail, as
    // an empty list would not.
    ASSERT_EQ(WriteXml(list.Get(), u"a", nullptr, text.Receive()), S_OK);
    EXPECT_TRUE(ToUtf8(text.View()).ends_with(pair + "</a>"));
    EXPECT_EQ(Query<IPersistStream>(list)->Save(StreamOf({}).Get(), false), E_NOTIMPL);
    EXPECT_FALSE(Query<IXMLObjectArrayImpl>(list));
}

}  // namespace ZEPH
