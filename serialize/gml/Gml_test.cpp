/*
 * Writes geometries as GML and reads GML back, comparing plain strings on both sides. Write and
 * Read drive an element object of the given class over a memory stream or a text, and return
 * either the result or the failed HRESULT as a number. So a table can expect a geometry and a
 * refusal in the same column. Options and flags are built anew for each call, and they decide the
 * form of the elements, the form of the reference's name and the order of the axes. Geometry texts
 * have x before y, whatever order the GML uses.
 */
#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "zeph/Automation.h"
#include "zeph/Collections.h"
#include "zeph/Containers.h"
#include "zeph/Gml.h"
#include "zeph/Library.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

using Numbers = std::initializer_list<std::pair<const char16_t*, int32_t>>;

// Each number travels as a VT_I4 variant under its name. An empty list gives an option set without
// properties, which leaves the element to its defaults.
static ComPtr<IOptionSet> Options(Numbers numbers) {
    auto options = CreateObject<IOptionSet>(CLSID_OptionSet);
    for (const auto& [name, number] : numbers) {
        VARIANT value{};
        value.vt = VT_I4;
        value.lVal = number;
        options->SetProperty(name, &value);
    }
    return options;
}

static ComPtr<ISpatialReference> Reference(int32_t code) {
    ComPtr<ISpatialReference> reference;
    CreateObject<ISpatialReferenceFactory2>(CLSID_SpatialReferenceEnvironment)
        ->CreateSpatialReference(code, reference.Receive());
    return reference;
}

// The cast keeps the number positive: E_INVALIDARG, 0x80070057, becomes "2147942487". It cannot be
// mistaken for GML, which begins with a tag, or for a geometry text, which begins with a type
// name.
static std::string ErrorNumber(HRESULT result) { return std::to_string(static_cast<uint32_t>(result)); }

// A null name leaves the set empty, but the element still gets a flags object and not a null
// pointer.
static ComPtr<IXMLSerializeFlags> Flags(const char16_t* flag) {
    auto flags = CreateObject<IXMLSerializeFlags>(CLSID_XMLSerializeFlags);
    if (flag) flags->PutFlag(flag, VARIANT_TRUE);
    return flags;
}

static std::string Write(const GUID& classId, const ComPtr<IGeometry>& geometry, Numbers options,
                         const char16_t* flag = nullptr) {
    ComPtr<IStream> stream;
    ComPtr<IXMLWriter> writer;
    CreateMemoryStream(stream.Receive());
    CreateXmlWriter(stream.Get(), writer.Receive());
    const auto element = CreateObject<IXMLObjectElement>(classId);
    Query<IGMLGeometry>(element)->PutGeometry(geometry.Get());
    const HRESULT result = element->WriteElement(writer.Get(), Options(options).Get(), Flags(flag).Get());
    // Whatever was written before the failure stays in the stream, so a test sees the error number
    // and not half an element.
    if (Failed(result)) return ErrorNumber(result);
    // One read of at most 4096 bytes fetches the text, so a case with longer GML needs a larger
    // buffer. The resize below cuts off the zeros that were not filled.
    std::string text(4096, '\0');
    uint32_t size = 0;
    // Writing left the position at the end of the stream, where a read would find nothing.
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    stream->Read(text.data(), static_cast<uint32_t>(text.size()), &size);
    text.resize(size);
    return text;
}

// The text is taken by value because a namespace declaration may be put into it. A reference, if
// given, goes in as the "spatialRef" option and serves texts that name none themselves.
static std::string Read(const GUID& classId, std::string text, Numbers numbers, const char16_t* flag = nullptr,
                        ISpatialReference* reference = nullptr) {
    if (text.find("xmlns") == text.npos)
        text.insert(text.find_first_of(" >/"), " xmlns:gml=\"http://www.opengis.net/gml\"");
    ComPtr<IXMLReader> reader;
    CreateXmlReader(ToUtf16(text).c_str(), reader.Receive());
    const auto element = CreateObject<IXMLObjectElement>(classId);
    const auto options = Options(numbers);
    // The variant borrows the pointer: no reference is added here and none is released, so the
    // caller has to keep the object alive during the call.
    VARIANT given{};
    given.vt = VT_UNKNOWN;
    given.punkVal = reference;
    if (reference) options->SetProperty(u"spatialRef", &given);
    TextHolder before, after;
    reader->GetLocalName(before.Receive());
    const HRESULT result = element->ReadElement(reader.Get(), options.Get(), Flags(flag).Get());
    reader->GetLocalName(after.Receive());
    // Checked after success and failure alike: the reader must stand on a node of the same local
    // name as before. EXPECT is needed because the ASSERT macros of GoogleTest return without a
    // value and do not compile in a function that returns a string.
    EXPECT_EQ(before.View(), after.View()) << "a failure leaves the reader inside: " << text;
    if (Failed(result)) return ErrorNumber(result);
    ComPtr<IGeometry> geometry;
    Query<IGMLGeometry>(element)->GetGeometry(geometry.Receive());
    return ToText(geometry);
}

// The same options serve both directions, since the text alone does not tell the order of its
// numbers. With northing first, POINT (1 2) still becomes "1,2" in the old coordinates element,
// while the new pos element turns the first point of the multipoint into "2 1".
TEST(Gml, BothWays) {
    constexpr std::pair<const char16_t*, int32_t> kOld{u"geometryFormat", 0}, kNew{u"geometryFormat", 2},
        kShort{u"requestSRSFormat", 1}, kNorthingFirst{u"defaultAxisOrder", 1}, kEastingFirst{u"defaultAxisOrder", 0};
    // An initializer_list does not own its elements. Their arrays live as long as this table
    // because they are bound in its own initializer; a list copied out of it must not outlive it.
    const struct {
        const GUID& classId;
        const char* geometry;
        Numbers options;
        const char* text;
    } cases[] = {
        {CLSID_GMLPoint,
         "POINT (1 2)",
         {kOld, kShort, kNorthingFirst},
         R"(<gml:Point srsName="EPSG:4326"><gml:coordinates>1,2</gml:coordinates></gml:Point>)"},
        {CLSID_GMLMultiPoint,
         "MULTIPOINT (1 2, 3 4)",
         {kNew, kShort, kNorthingFirst},
         R"(<gml:MultiPoint srsName="EPSG:4326"><gml:pointMember><gml:Point><gml:pos>2 1</gml:pos></gml:Point></gml:pointMember>)"
         R"(<gml:pointMember><gml:Point><gml:pos>4 3</gml:pos></gml:Point></gml:pointMember></gml:MultiPoint>)"},
        {CLSID_GMLPolyline,
         "LINESTRING (0 0, 1 2)",
         {kNew, kShort, kEastingFirst},
         R"(<gml:MultiCurve srsName="EPSG:4326"><gml:curveMember><gml:LineString><gml:posList>0 0 1 2</gml:posList>)"
         R"(</gml:LineString></gml:curveMember></gml:MultiCurve>)"},
        {CLSID_GMLPolyline,  // of a bus that comes back
         "LINESTRING (0 0, 1 2, 3 0, 1 2, 0 0)",
         {kNew, kShort, kEastingFirst},
         R"(<gml:MultiCurve srsName="EPSG:4326"><gml:curveMember><gml:LineString><gml:posList>0 0 1 2 3 0 1 2 0 0</gml:posList>)"
         R"(</gml:LineString></gml:curveMember></gml:MultiCurve>)"},
        {CLSID_GMLPolygon,
         "POLYGON ((9 0, 0 0, 0 9, 9 9, 9 0), (2 2, 1 1, 2 1, 2 2))",
         {kOld, kShort, kEastingFirst},
         R"(<gml:MultiPolygon srsName="EPSG:4326"><gml:polygonMember><gml:Polygon><gml:outerBoundaryIs><gml:LinearRing>)"
         R"(<gml:coordinates>9,0 9,9 0,9 0,0 9,0</gml:coordinates></gml:LinearRing></gml:outerBoundaryIs><gml:innerBoundaryIs>)"
         R"(<gml:LinearRing><gml:coordinates>2,2 2,1 1,1 2,2</gml:coordinates></gml:LinearRing></gml:innerBoundaryIs>)"
         R"(</gml:Polygon></gml:polygonMember></gml:MultiPolygon>)"},
    };
    for (const auto& c : cases) {
        // For the polygon this also checks the direction of the rings. The clockwise exterior 9 0,
        // 0 0, 0 9, 9 9 is written as 9,0 9,9 0,9 0,0, and the hole is turned as well; reading
        // turns both back and keeps their first vertex.
        EXPECT_EQ(Write(c.classId, FromText(c.geometry, Reference(4326).Get()), c.options), c.text);
        EXPECT_EQ(Read(c.classId, c.text, c.options), c.geometry);
    }
}

// A ring without coordinates could not be read back.
TEST(Gml, LeavesOutPartsWithoutVertices) {
    // The second class is that of the empty part to be added: a path for the polyline, a ring for
    // the polygon.
    const struct {
        const GUID &classId, &part;
        const char* geometry;
    } cases[] = {{CLSID_GMLPolyline, CLSID_Path, "LINESTRING (0 0, 1 2)"},
                 {CLSID_GMLPolygon, CLSID_Ring, "POLYGON ((0 0, 0 1, 1 1, 0 0))"}};
    const Numbers options{{u"requestSRSFormat", 1}, {u"defaultAxisOrder", 0}};
    for (const auto& c : cases) {
        const auto geometry = FromText(c.geometry, Reference(4326).Get());
        // The expected text is taken from the geometry before the empty part joins it, so the test
        // does not depend on how the element looks in the default format.
        const std::string whole = Write(c.classId, geometry, options);
        // ASSERT and not EXPECT: if the part were not added, both texts would be equal for the
        // wrong reason.
        ASSERT_EQ(
            Query<IGeometryCollection>(geometry)->AddGeometry(CreateObject<IGeometry>(c.part).Get(), nullptr, nullptr),
            S_OK);
        EXPECT_EQ(Write(c.classId, geometry, options), whole);
    }
}

// Whether or not the element names its spatial reference, and in which form.
TEST(Gml, ReadsCoordinatesInTheOrderInWhichItWroteThem) {
    const auto reference = Reference(4326);
    const std::string text = "MULTIPOINT (1 2, 3 4)";
    // Three formats, three ways to name the reference, two orders and two flags make 36 round
    // trips. The reference is also handed to Read, for those texts that do not name it.
    for (const int32_t format : {0, 1, 2}) {
        for (const int32_t named : {0, 1, 2}) {
            for (const int32_t order : {0, 1}) {
                for (const char16_t* const flag : {u"", u"determineAOFromSRSFormat"}) {
                    const Numbers options{
                        {u"geometryFormat", format}, {u"requestSRSFormat", named}, {u"defaultAxisOrder", order}};
                    const std::string gml = Write(CLSID_GMLMultiPoint, FromText(text, reference.Get()), options, flag);
                    EXPECT_EQ(Read(CLSID_GMLMultiPoint, gml, options, flag, reference.Get()), text) << gml;
                }
            }
        }
    }
}

// With the flag "NoSpatialReference" a geometry that has no reference can be written in formats 1
// and 3, without an srsName. Format 0 is refused even so.
TEST(Gml, GoesWithoutReference) {
    const auto write = [](int32_t format) {
        return Write(CLSID_GMLPoint, FromText("POINT (1 2)"), {{u"geometryFormat", format}}, u"NoSpatialReference");
    };
    EXPECT_EQ(write(1), "<gml:Point><gml:pos>1 2</gml:pos></gml:Point>");
    EXPECT_EQ(write(3), "<gml:Point><gml:coordinates>1,2</gml:coordinates></gml:Point>");
    EXPECT_EQ(write(0), ErrorNumber(E_INVALIDARG));
}

// Reads texts that Write would not produce. What cannot be read without loss or guessing has to be
// refused as a whole: a third ordinate, an odd count of numbers, a second posList, an open ring,
// or a member with a different reference.
TEST(Gml, AsOthersWriteIt) {
    const std::string refused = ErrorNumber(E_INVALIDARG);
    const struct {
        const GUID& classId;
        const char* text;
        // A string of its own and not a pointer, because the error number is built at run time.
        std::string result;
    } cases[] = {
        {CLSID_GMLPoint,
         R"(<gml:Point srsName="http://www.opengis.net/def/crs/EPSG/0/32633"><gml:pos>1 2</gml:pos></gml:Point>)",
         "POINT (1 2)"},
        {CLSID_GMLPoint,
         R"(<gml:Point srsName="x:32633"><gml:coord><gml:X>1</gml:X><gml:Y>2</gml:Y></gml:coord></gml:Point>)",
         "POINT (1 2)"},
        {CLSID_GMLPoint, R"(<gml:Point srsName="x:32633"><gml:pos>1 2 3</gml:pos></gml:Point>)", refused},
        {CLSID_GMLPoint, R"(<gml:Point srsName="32633"><gml:pos>1 2</gml:pos></gml:Point>)", refused},
        {CLSID_GMLPoint, R"(<gml:Point><gml:pos>1 2</gml:pos></gml:Point>)", refused},
        {CLSID_GMLPoint, R"(<gml:Point srsName="x:4326"><gml:pos>1 2</gml:pos></gml:Point>)",
         refused},  // in which order?
        {CLSID_GMLPoint, R"(<gml:Point srsName="x:31297"><gml:pos>626000 483000</gml:pos></gml:Point>)",
         "POINT (626000 483000)"},  // its successor names northing first
        {CLSID_GMLPoint, R"(<gml:Point srsName="x:32633x"><gml:pos>1 2</gml:pos></gml:Point>)", refused},
        {CLSID_GMLPoint,
         R"(<gml:Point srsName="x:32633"><gml:coord><gml:X>1</gml:X><gml:Y>2</gml:Y><gml:Z>3</gml:Z></gml:coord></gml:Point>)",
         refused},
        {CLSID_GMLMultiPoint, R"(<gml:MultiPoint srsName="x:32633"/>)", "MULTIPOINT EMPTY"},
        {CLSID_GMLPolyline, R"(<gml:MultiCurve srsName="x:32633"></gml:MultiCurve>)", "LINESTRING EMPTY"},
        {CLSID_GMLPolyline,  // triples are no pairs, wherever that is said
         R"(<gml:MultiCurve srsName="x:32633"><gml:curveMember><gml:LineString srsDimension="3"><gml:posList>1 2 3 4 5 6)"
         R"(</gml:posList></gml:LineString></gml:curveMember></gml:MultiCurve>)",
         refused},
        {CLSID_GMLMultiPoint,  // the same reference by another name
         R"(<gml:MultiPoint srsName="x:32633"><gml:pointMember><gml:Point srsName="y::32633"><gml:pos>1 2</gml:pos></gml:Point>)"
         R"(</gml:pointMember></gml:MultiPoint>)",
         "MULTIPOINT (1 2)"},
        {CLSID_GMLMultiPoint,  // another one
         R"(<gml:MultiPoint srsName="x:32633"><gml:pointMember><gml:Point srsName="x:3857"><gml:pos>1 2</gml:pos></gml:Point>)"
         R"(</gml:pointMember></gml:MultiPoint>)",
         refused},
        {CLSID_GMLPolyline,  // half of the line would be lost
         R"(<gml:LineString srsName="x:32633"><gml:posList>1 2 3 4</gml:posList><gml:posList>5 6 7 8</gml:posList></gml:LineString>)",
         refused},
        {CLSID_GMLPolyline, R"(<gml:LineString srsName="x:32633"><gml:posList>1 2 3</gml:posList></gml:LineString>)",
         refused},
        {CLSID_GMLPolyline,
         R"(<gml:LineString srsName="x:32633" srsDimension="3"><gml:posList>1 2 3 4 5 6</gml:posList></gml:LineString>)",
         refused},
        {CLSID_GMLPolygon, R"(<gml:MultiSurface srsName="x:32633"/>)", "POLYGON EMPTY"},
        {CLSID_GMLPolygon,
         R"(<gml:Polygon srsName="x:32633"><gml:exterior><gml:LinearRing><gml:posList>0 0 9 0 9 9</gml:posList>)"
         R"(</gml:LinearRing></gml:exterior></gml:Polygon>)",
         refused},
    };
    // No options and no flag are given, so the reference can come from srsName alone. That is why
    // the point without one is refused, and why 4326 is refused while nothing states its order.
    for (const auto& c : cases) EXPECT_EQ(Read(c.classId, c.text, {}), c.result) << c.text;

    // An address stands for the order of the registry, as long names do.
    EXPECT_EQ(
        Read(CLSID_GMLPoint,
             R"(<gml:Point srsName="http://www.opengis.net/def/crs/EPSG/0/4326"><gml:pos>2 1</gml:pos></gml:Point>)",
             {{u"defaultAxisOrder", 0}}, u"determineAOFromSRSFormat"),
        "POINT (1 2)");
}

TEST(Gml, Envelopes) {
    const auto envelope = CreateObject<IEnvelope>(CLSID_Envelope);
    // Four different numbers, so that exchanged corners or axes show in the text.
    envelope->PutCoords(0, 1, 10, 11);
    envelope->PutSpatialReference(Reference(32633).Get());
    const struct {
        Numbers options;
        const char* text;
    } cases[] = {
        {{{u"requestSRSFormat", 1}},
         R"(<gml:Envelope xmlns:gml="http://www.opengis.net/gml" srsName="EPSG:32633"><gml:lowerCorner>0 1</gml:lowerCorner>)"
         R"(<gml:upperCorner>10 11</gml:upperCorner></gml:Envelope>)"},
        {{{u"requestSRSFormat", 0}, {u"geometryFormat", 0}},
         R"(<gml:Box xmlns:gml="http://www.opengis.net/gml" srsName="urn:ogc:def:crs:EPSG:6.9:32633">)"
         R"(<gml:coordinates>0,1 10,11</gml:coordinates></gml:Box>)"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Write(CLSID_GMLEnvelope, Query<IGeometry>(envelope), c.options), c.text);
        // An envelope reads back as a closed ring of five vertices, clockwise from the lower left
        // corner. Both texts declare the namespace themselves, so Read adds nothing to them.
        EXPECT_EQ(Read(CLSID_GMLEnvelope, c.text, c.options), "POLYGON ((0 1, 0 11, 10 11, 10 1, 0 1))");
    }
}

}  // namespace ZEPH
