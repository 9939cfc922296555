/*
 * Checks that the library's objects and values come back from XML text as they went in, and that
 * bad input is answered with an error. Elements are built or parsed first, wrapped by DataOf, then
 * filled or read by name and index; WriteXml and ReadXml go the same way for whole objects. The
 * stream writer and the reader keep a current element, so their calls have to follow the nesting.
 * Base64, the form of bytes within an element, is tested by itself.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "platform/com/Holders.h"
#include "platform/base/Base64.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlNames.h"
#include "platform/xml/XmlSerializeData.h"
#include "runtime/AllocationFaults.h"
#include "zeph/ClassIds.h"
#include "zeph/Gml.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/Streams.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

TEST(Base64, BothWays) {
    const struct {
        std::string_view bytes, text;
    } cases[] = {
        // the standard's own examples
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foobar", "Zm9vYmFy"}, {"\xFB\xFF", "+/8="},
    };
    for (const auto& c : cases) {
        const std::vector<uint8_t> bytes(c.bytes.begin(), c.bytes.end());
        EXPECT_EQ(ToBase64(bytes), c.text);
        EXPECT_EQ(FromBase64(c.text), bytes);
    }
    // 115 bytes are 57 + 57 + 1. 57 bytes fill a line of 76 characters and the single byte takes
    // 4, so there are 156 characters and two breaks of two characters, at 76 and at 76 + 2 + 76 =
    // 154.
    std::vector<uint8_t> bytes(115);
    std::iota(bytes.begin(), bytes.end(), 0);
    const std::string lines = ToBase64(bytes, "\r\n");
    EXPECT_EQ(lines.size(), 156 + 4u);
    EXPECT_EQ(lines.substr(76, 2) + lines.substr(154, 2), "\r\n\r\n");
    EXPECT_EQ(FromBase64(lines), bytes);
    EXPECT_THROW(FromBase64("Zm!v"), std::invalid_argument);
    EXPECT_EQ(ToBase64(std::span(bytes).first(57), "\n").size(), 76u);
}

static XmlElement ElementOf(const std::string& text) {
    const XmlElement element = XmlElement::Parse(text);
    EXPECT_TRUE(element) << text;
    return element;
}

static ComPtr<IXMLSerializeData> DataOf(const XmlElement& element) {
    return ComPtr<IXMLSerializeData>::Adopt(new XmlSerializeData(element, u"urn:document"));
}

TEST(Xml, RefusesWhatIsNoDocument) {
    for (const char* text : {"", "text", "<a>", "<a></b>", "<a/><b/>", "<a b=c/>"}) {
        EXPECT_FALSE(XmlElement::Parse(text)) << text;
    }
    // The reference stays as three characters of text, so nothing from the file that the entity
    // names gets into the element.
    EXPECT_EQ(ElementOf("<!DOCTYPE a [<!ENTITY x SYSTEM \"file:///etc/hostname\">]><a>&x;</a>").Text(), "&x;");
}

static std::string Repeated(const std::string& text, int times) {
    return times > 0 ? text + Repeated(text, times - 1) : "";
}

TEST(Xml, BoundsWhatADocumentMayCost) {
    EXPECT_TRUE(XmlElement::Parse(Repeated("<a>", 101) + "text" + Repeated("</a>", 101)));
    EXPECT_FALSE(XmlElement::Parse(Repeated("<a>", 102) + Repeated("</a>", 102)));
    EXPECT_FALSE(XmlElement::Parse("<a" + Repeated(" b=''", 101) + "/>"));
    EXPECT_FALSE(XmlElement::Parse("<a xmlns='" + std::string(2001, 'n') + "'/>"));
}

TEST(Xml, TextsAreNotDecodedTwice) {
    // The letter is two bytes of UTF-8 here, although the declaration says ISO-8859-1. Following
    // the declaration would make two characters of them, so it has to be ignored.
    EXPECT_EQ(ElementOf("<?xml version='1.0' encoding='ISO-8859-1'?><a>\u00e9</a>").Text(), "\u00e9");
}

TEST(Xml, NamesCannotBringMarkupWithThem) {
    ComPtr<IStream> stream;
    ComPtr<IXMLWriter> writer;
    CreateMemoryStream(stream.Receive());
    CreateXmlWriter(stream.Get(), writer.Receive());
    // No character at all, a digit in front, a blank that would start an attribute, and brackets
    // that would close the tag and open another.
    for (const char16_t* name : {u"", u"1st", u"a b='c'", u"a><b"}) {
        EXPECT_EQ(DataOf(XmlElement::Create("Root"))->AddInteger(name, 1), E_INVALIDARG);
        EXPECT_EQ(writer->StartElement(name, nullptr, nullptr, nullptr), E_INVALIDARG);
    }
}

TEST(Xml, ValuesComeBackAsTheyWere) {
    const XmlElement root = XmlElement::Create("Root");
    const auto data = DataOf(root);
    // XML parsers turn CR LF into LF on reading, so a bare carriage return would be lost. It is
    // written as a character reference, which they leave alone.
    data->AddString(u"Text", u" <\u00e9> & \"\r\n");
    data->AddDouble(u"Number", 0.1);
    data->AddDouble(u"Number", std::nan(""));
    data->AddDouble(u"Number", -HUGE_VAL);
    data->AddInteger(u"Integer", -2147483647 - 1);
    data->AddBoolean(u"Flag", VARIANT_TRUE);
    data->AddString(u"Blank", u" ");
    // Only the second byte is set. AP8= stands for 00 FF, so the array has to start out as zeros.
    ArrayHolder bytes(VT_UI1, 2);
    static_cast<uint8_t*>(bytes->data)[1] = 0xFF;
    data->AddBinary(u"Bytes", bytes.Get());
    EXPECT_EQ(root.ToText(),
              "<Root><Text> &lt;\u00e9&gt; &amp; \"&#13;\n</Text>"
              "<Number>0.1</Number><Number>NaN</Number>"
              "<Number>-INF</Number><Integer>-2147483648</Integer><Flag>true</Flag><Blank> </Blank>"
              "<Bytes>AP8=</Bytes></Root>");

    const auto read = DataOf(ElementOf(root.ToText()));
    int32_t index = 0, count = 0, integer = 0;
    double number = 0;
    VARIANT_BOOL flag = VARIANT_FALSE;
    TextHolder text;
    // Children count in the order of writing: Text 0, the Numbers 1 to 3, Integer 4, Flag 5, Blank
    // 6, Bytes 7. A repeated name makes another child and replaces none.
    read->GetCount(&count);
    EXPECT_EQ(count, 8);
    EXPECT_EQ(read->Find(u"Number", &index), S_OK);
    EXPECT_EQ(index, 1);  // the first of its name
    EXPECT_EQ(read->GetDouble(1, &number), S_OK);
    EXPECT_EQ(number, 0.1);
    EXPECT_EQ(read->GetDouble(2, &number), S_OK);
    EXPECT_TRUE(std::isnan(number));
    EXPECT_EQ(read->GetDouble(3, &number), S_OK);
    EXPECT_EQ(number, -HUGE_VAL);
    EXPECT_EQ(read->GetInteger(4, &integer), S_OK);
    EXPECT_EQ(integer, -2147483647 - 1);
    EXPECT_EQ(read->GetBoolean(5, &flag), S_OK);
    EXPECT_EQ(flag, VARIANT_TRUE);
    EXPECT_EQ(read->GetString(0, text.Receive()), S_OK);
    EXPECT_EQ(text.View(), u" <\u00e9> & \"\r\n");
    EXPECT_EQ(read->GetString(6, text.Receive()), S_OK);
    EXPECT_EQ(text.View(), u" ");
    VariantHolder value;
    // The element carries no type, so the caller says in vt what is wanted before the call; AP8=
    // could as well be a string.
    value.vt = VT_ARRAY | VT_UI1;
    ASSERT_EQ(read->GetVariant(7, &value), S_OK);
    EXPECT_EQ(value.parray->elements, 2u);
    EXPECT_EQ(static_cast<uint8_t*>(value.parray->data)[1], 0xFF);

    EXPECT_EQ(read->Find(u"Missing", &index), S_FALSE);
    EXPECT_EQ(read->GetDouble(0, &number), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(read->GetInteger(1, &integer), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(read->GetString(-1, text.Receive()), E_INVALIDARG);
    EXPECT_EQ(read->GetString(8, text.Receive()), E_INVALIDARG);
}

// A list of two points, one of them missing.
static ComPtr<IPointArray> Points() {
    auto points = CreateObject<IPointArray>(CLSID_PointArray);
    const auto point = CreateObject<IPoint>(CLSID_Point);
    // A null list lets the callers go on when an object cannot be made, as may happen in
    // SurvivesAnyFailedAllocation.
    if (!points || !point) return nullptr;
    point->PutCoords(1, 2.5);
    points->Add(point.Get());
    points->Add(nullptr);
    return points;
}

TEST(Xml, ObjectsWithinObjects) {
    TextHolder text;
    ASSERT_EQ(WriteXml(Points().Get(), u"Corners", nullptr, text.Receive()), S_OK);
    EXPECT_EQ(ToUtf8(text.View()),
              "<Corners xmlns:zeph=\"urn:zephgeometry:10\" xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\" "
              "xsi:type=\"zeph:ArrayOfPoint\"><Point xsi:type=\"zeph:PointN\"><X>1</X><Y>2.5</Y></Point>"
              "<Point xsi:nil=\"true\"/></Corners>");

    ComPtr<IUnknown> object;
    ASSERT_EQ(ReadXml(text.Get(), object.Receive()), S_OK);
    const auto points = Query<IPointArray>(object);
    ASSERT_TRUE(points);
    ComPtr<IPoint> point;
    double x = 0, y = 0;
    ASSERT_EQ(points->Element(0, point.Receive()), S_OK);
    point->QueryCoords(&x, &y);
    EXPECT_EQ(y, 2.5);
    // The gap keeps its place: the call succeeds and yields null in place of the first point.
    EXPECT_EQ(points->Element(1, point.Receive()), S_OK);
    EXPECT_FALSE(point);
}

TEST(Xml, MakesOnlyWhatTheLibraryKnows) {
    const struct {
        const char* name;
        const char16_t* text;
        HRESULT result;
    } cases[] = {
        {"the element's name stands in for a type", u"<PointN><X>1</X><Y>2</Y></PointN>", S_OK},
        {"another prefix for the same namespace",
         u"<a xmlns:i='http://www.w3.org/2001/XMLSchema-instance' i:type='Envelope'/>", S_OK},
        {"a class without an XML form", u"<Vector3D/>", REGDB_E_CLASSNOTREG},
        {"a word of another vocabulary", u"<Point xmlns='http://www.opengis.net/gml'/>", REGDB_E_CLASSNOTREG},
        {"no XML", u"<PointN>", E_INVALIDARG},
    };
    for (const auto& c : cases) {
        ComPtr<IUnknown> object;
        EXPECT_EQ(ReadXml(c.text, object.Receive()), c.result) << c.name;
        EXPECT_EQ(static_cast<bool>(object), c.result == S_OK) << c.name;
    }
}

TEST(Xml, OptionsHoldForAnElementAndAllBelow) {
    struct Probe final : PlainObject<Probe, IXMLSerialize> {
        VARIANT_BOOL inherited = VARIANT_FALSE;
        // Runs within AddObject, on the data of the child element. It first reads what the parent
        // had set, then sets an option of its own, which the parent must not see.
        HRESULT Serialize(IXMLSerializeData* data) override {
            data->GetProperty(kXmlNoSpatialReferenceOption, &inherited);
            return data->PutProperty(kXmlBinaryOption, VARIANT_TRUE);
        }
        HRESULT Deserialize(IXMLSerializeData*) override { return E_NOTIMPL; }
    };
    const auto data = DataOf(XmlElement::Create("Root"));
    const auto probe = ComPtr<Probe>::Adopt(new Probe);
    data->PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE);
    EXPECT_EQ(data->AddObject(u"Probe", probe.Get()), S_OK);
    EXPECT_EQ(probe->inherited, VARIANT_TRUE);
    VARIANT_BOOL binary = VARIANT_TRUE;
    data->GetProperty(kXmlBinaryOption, &binary);
    EXPECT_EQ(binary, VARIANT_FALSE);
}

TEST(XmlStreams, WriterAndCursor) {
    ComPtr<IStream> stream;
    ComPtr<IXMLWriter> writer;
    CreateMemoryStream(stream.Receive());
    ASSERT_EQ(CreateXmlWriter(stream.Get(), writer.Receive()), S_OK);
    const auto attributes = CreateObject<IXMLAttributes>(CLSID_XMLAttributes);
    const auto declarations = CreateObject<IXMLNamespaces>(CLSID_XMLNamespaces);
    attributes->Add(u"srsName", nullptr, u"\"EPSG:4326\"");
    declarations->Add(u"gml", u"urn:gml");
    TextHolder prefix;
    EXPECT_EQ(writer->GetPrefix(u"urn:gml", prefix.Receive()), E_FAIL);
    writer->StartElement(u"Point", u"urn:gml", attributes.Get(), declarations.Get());
    EXPECT_EQ(writer->GetPrefix(u"urn:gml", prefix.Receive()), S_OK);
    EXPECT_EQ(prefix.View(), u"gml");
    writer->StartElement(u"pos", u"urn:gml", nullptr, nullptr);
    writer->WriteNumber(1.5);
    writer->WriteText(u" <");
    writer->EndElement();
    // No prefix is declared for urn:other, so the element declares it as its default namespace;
    // pos above could use gml, which its parent had declared.
    writer->StartElement(u"note", u"urn:other", nullptr, nullptr);
    writer->EndElement();
    writer->EndElement();
    EXPECT_EQ(writer->EndElement(), E_UNEXPECTED);

    char text[200] = {};
    uint32_t size = 0;
    // Writing leaves the position at the end. Reading at most 199 bytes into the zeroed buffer
    // keeps a zero behind the text for EXPECT_STREQ.
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    stream->Read(text, sizeof text - 1, &size);
    EXPECT_STREQ(text,
                 "<gml:Point xmlns:gml=\"urn:gml\" srsName=\"&quot;EPSG:4326&quot;\"><gml:pos>1.5 &lt;</gml:pos>"
                 "<note xmlns=\"urn:other\"></note></gml:Point>");

    ComPtr<IXMLReader> reader;
    ASSERT_EQ(CreateXmlReader(ToUtf16(text).c_str(), reader.Receive()), S_OK);
    ComPtr<IXMLAttributes> read;
    TextHolder value;
    int32_t index = -1;
    VARIANT_BOOL last = VARIANT_TRUE;
    reader->GetAttributes(read.Receive());
    // The attribute has no prefix, and is found under the namespace of its element.
    EXPECT_EQ(read->Find(u"srsName", u"urn:gml", &index), S_OK);
    EXPECT_EQ(read->GetValue(index, value.Receive()), S_OK);
    EXPECT_EQ(value.View(), u"\"EPSG:4326\"");
    EXPECT_EQ(reader->HasChildren(), S_OK);
    // Goes from Point to its first child pos, which note follows. The next step reaches note,
    // where a further MoveNext and Enter fail and leave the cursor in place, so that one Leave is
    // back at Point, which has no parent.
    EXPECT_EQ(reader->Enter(), S_OK);
    EXPECT_EQ(reader->IsLast(&last), S_OK);
    EXPECT_EQ(last, VARIANT_FALSE);
    EXPECT_EQ(reader->MoveNext(), S_OK);
    reader->GetNamespace(value.Receive());
    EXPECT_EQ(value.View(), u"urn:other");
    EXPECT_EQ(reader->MoveNext(), E_FAIL);
    EXPECT_EQ(reader->Enter(), E_FAIL);
    EXPECT_EQ(reader->Leave(), S_OK);
    EXPECT_EQ(reader->Leave(), E_FAIL);
}

TEST(Xml, SurvivesAnyFailedAllocation) {
    // The work makes its objects anew on each run and checks no result, since any step may fail;
    // later calls then get the null or empty values that earlier ones left.
    FailEachAllocationInTurn([] {
        TextHolder text;
        WriteXml(Points().Get(), u"Corners", nullptr, text.Receive());
        ComPtr<IUnknown> object;
        ReadXml(text.Get(), object.Receive());
    });
}

}  // namespace ZEPH
