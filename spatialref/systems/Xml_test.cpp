// The XML of coordinate systems and their parts, in the forms of all documents.

#include <gtest/gtest.h>

#include "spatialref/systems/TestElement.h"
#include "spatialref/systems/TestSystems.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"

namespace ZEPH {

using namespace systems_test;

namespace {

// Round trips of coordinate systems, units and heights through XML elements: each test serializes
// an object, reads the element into another object and compares the definitions that both hold.
// The elements are then altered, by removing, replacing or adding fields, to show which ones a
// reader can do without and which it must refuse. A refused read must leave the object with the
// definition it had before. Systems go through the four versions listed here, while units and
// heights are tested in the newest only.
constexpr XmlVersion kVersions[] = {kXmlVersion90, kXmlVersion92, kXmlVersion93, kXmlVersionNewest};

// `otherKind` is the text of a system of another class, which reading must refuse. An ASSERT that
// fails in here ends this helper only; the test that called it goes on.
template <class System>
void ExpectReadsWhatItWrites(System& system, const char16_t* otherKind) {
    for (const XmlVersion version : kVersions) {
        const auto element = NewElement(version);
        ASSERT_EQ(system.Serialize(element.Get()), S_OK);
        EXPECT_EQ(element->Has(u"XYScale"), version > kXmlVersion90) << version;  // high precision was unknown
        EXPECT_EQ(element->Has(u"WKID"), version >= kXmlVersion93) << version;
        EXPECT_EQ(element->Has(u"VCSWKID"), version == kXmlVersionNewest) << version;

        const auto read = Create<System>();
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(read->Held(), system.Held()) << version;
        // Version 9.0 brings back the same definition, but the object is not exactly equal, as the
        // element has no scale in high precision.
        const bool isExact = read->IsExactlyEqual(static_cast<IClone*>(&system), nullptr) == S_OK;
        EXPECT_EQ(isExact, version > kXmlVersion90) << version;

        // Older elements have no WKID, so without the text nothing would be left to tell the
        // system.
        if (version < kXmlVersion93) continue;
        element->Remove(u"WKT");  // the codes tell it too
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(read->Held(), system.Held()) << version;
        element->AddString(u"WKT", u"");  // also beside an empty text
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(read->Held(), system.Held()) << version;
        element->Remove(u"WKT");
        element->AddString(u"WKT", otherKind);
        // The codes in the element still fit, but the text contradicts them. Any failing HRESULT
        // will do, as these are negative.
        EXPECT_LT(read->Deserialize(element.Get()), 0);
        EXPECT_EQ(read->Held(), system.Held()) << version;
    }
}

}  // namespace

TEST(Xml, OfCoordinateSystems) {
    const auto geographic = Geographic(4258, 5701);
    const auto projected = Projected(27700, 5701);
    geographic->PutLeftLongitude(VARIANT_TRUE, 0);
    projected->PutZTolerance(0.5);
    // Each system gets the other's text as the wrong kind. The temporary string lives until the
    // call returns, so the pointer stays valid throughout.
    ExpectReadsWhatItWrites(*geographic, ToUtf16(ToText(*projected->Held())).c_str());
    ExpectReadsWhatItWrites(*projected, ToUtf16(ToText(*geographic->Held())).c_str());

    // Older readers may know a system by its previous code only.
    const auto element = NewElement(kXmlVersionNewest);
    Projected(31287)->Serialize(element.Get());
    EXPECT_EQ(FindInteger(*element, u"WKID"), 31297);
    EXPECT_EQ(FindInteger(*element, u"LatestWKID"), 31287);
}

// ReadXml is not told a class, so the text must say which one to create, even when there is no
// definition in it.
TEST(Xml, OfSystemsWithoutADefinition) {
    for (const GUID& classId :
         {CLSID_GeographicCoordinateSystem, CLSID_ProjectedCoordinateSystem, CLSID_VerticalCoordinateSystem}) {
        const auto empty = CreateObject<IClone>(classId);
        TextHolder text;
        ComPtr<IUnknown> read;
        ASSERT_EQ(WriteXml(empty.Get(), u"Empty", nullptr, text.Receive()), S_OK);
        ASSERT_EQ(ReadXml(text.Get(), read.Receive()), S_OK);
        EXPECT_EQ(empty->IsEqual(Query<IClone>(read).Get(), nullptr), S_OK);
    }
}

// This one's scale is not what the library would make of it again.
TEST(Xml, KeepsGridsAsTheyAre) {
    const auto written = Create<UnknownCoordinateSystem>(), read = Create<UnknownCoordinateSystem>();
    const auto element = NewElement(kXmlVersionNewest);
    written->PutHighPrecision(VARIANT_FALSE);
    written->PutXYDomain(0, 0.4, 5000000, 5000000.05);
    ASSERT_EQ(written->Serialize(element.Get()), S_OK);
    ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
    // Compared with ==, not within a tolerance: a scale worked out anew from the domain would
    // differ and fail.
    EXPECT_EQ(read->GetPrecision(), written->GetPrecision());
}

// The steps share `element`, `foot` and `read`, so their order counts: the foot's element is first
// read, then refused by an angular unit, then given a wrong code.
TEST(Xml, OfUnits) {
    const auto element = NewElement(kXmlVersionNewest);
    const auto foot = Create<LinearUnit>(projection::ByCode<projection::Unit>(9002)), read = Create<LinearUnit>();
    const auto degree = Create<AngularUnit>();
    ASSERT_EQ(foot->Serialize(element.Get()), S_OK);
    EXPECT_EQ(read->Deserialize(element.Get()), S_OK);
    EXPECT_EQ(read->Held(), foot->Held());
    EXPECT_EQ(degree->Deserialize(element.Get()), SPATIALREF_E_WRONG_UNIT_KIND);
    EXPECT_FALSE(degree->Held());
    EXPECT_EQ(read->Deserialize(NewElement(kXmlVersionNewest).Get()), SPATIALREF_E_NO_UNIT_GIVEN);

    element->Remove(u"WKID");
    // 4326 is the code of a geographic system. The rest of the element is still the foot's, and
    // yet the code makes the read fail.
    element->AddInteger(u"WKID", 4326);
    EXPECT_EQ(read->Deserialize(element.Get()), SPATIALREF_E_NOT_A_UNIT);

    uint32_t bytes;
    const auto metre = Create<LinearUnit>(), again = Create<LinearUnit>();
    const auto called = NewElement(kXmlVersionNewest);
    metre->ImportText(u"UNIT[\"metre\",1.0]", &bytes);
    metre->Serialize(called.Get());
    // The unit gets a code although it came from text, and reading must keep the name as it was
    // imported.
    EXPECT_TRUE(called->Has(u"WKID"));
    EXPECT_EQ(again->Deserialize(called.Get()), S_OK);
    EXPECT_EQ(again->Held()->name, "metre");

    // A unit that only has the size of a known one must not come back as that.
    const auto renamed = NewElement(kXmlVersionNewest);
    // This changes `foot` itself, so it has to come after the comparisons with `read`.
    foot->Define(u"My foot", nullptr, nullptr, nullptr, nullptr);
    ASSERT_EQ(foot->Serialize(renamed.Get()), S_OK);
    EXPECT_FALSE(renamed->Has(u"WKID"));
}

TEST(Xml, OfHeights) {
    const auto element = NewElement(kXmlVersionNewest);
    const auto heights = Create<VerticalCoordinateSystem>(projection::ByCode<projection::VertCS>(5701));
    const auto read = Create<VerticalCoordinateSystem>();
    ASSERT_EQ(heights->Serialize(element.Get()), S_OK);
    EXPECT_EQ(read->Deserialize(element.Get()), S_OK);
    EXPECT_EQ(read->Held(), heights->Held());
    // Replaced by position, not by name: the test counts on Serialize writing the definition's
    // text as the first child.
    element->children[0].second = std::u16string(u"UNIT[\"Meter\",1.0]");
    EXPECT_EQ(read->Deserialize(element.Get()), E_INVALIDARG);
    EXPECT_EQ(read->Held(), heights->Held());
}

}  // namespace ZEPH
