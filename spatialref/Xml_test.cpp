// The XML of coordinate systems and their parts, in the forms of all documents.

#include <gtest/gtest.h>

#include "spatialref/ProjectedCoordinateSystem.h"
#include "spatialref/TestElement.h"

namespace ZEPH {

namespace {

// Ordered by age, as the checks below compare versions by size.
constexpr XmlVersion kVersions[] = {kXmlVersion90, kXmlVersion92, kXmlVersion93, kXmlVersionNewest};

// Writes the system in each version and reads it into a new object. From version 93 on the element
// is read twice more: without its WKT, when the codes must lead to the same system, and with the
// WKT of another kind, when reading must fail and leave the object as it was.
template <class System>
void ExpectReadsWhatItWrites(System& system, const char16_t* otherKind) {
    for (const XmlVersion version : kVersions) {
        const auto element = NewElement(version);
        ASSERT_EQ(system.Serialize(element.Get()), S_OK);
        EXPECT_EQ(element->Has(u"XYScale"), version > kXmlVersion90) << version;    // no grid in high precision was known
        EXPECT_EQ(element->Has(u"WKID"), version >= kXmlVersion93) << version;
        EXPECT_EQ(element->Has(u"VCSWKID"), version == kXmlVersionNewest) << version;

        const auto read = Create<System>();
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(read->Held(), system.Held()) << version;
        // In the oldest form the definition comes back but not the whole object, as the grid and
        // the heights are not written there. Exact equality is expected from the next version on.
        EXPECT_EQ(read->IsExactlyEqual(static_cast<IClone*>(&system), nullptr) == S_OK, version > kXmlVersion90) << version;

        // Older elements have no codes, so nothing would be left to read once the text is gone.
        if (version < kXmlVersion93) continue;
        element->Remove(u"WKT");                                                    // the codes tell it too
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(read->Held(), system.Held()) << version;
        // The right codes are still in the element. The text takes precedence over them, so its
        // wrong kind must make the call fail.
        element->AddString(u"WKT", otherKind);
        EXPECT_LT(read->Deserialize(element.Get()), 0);
        EXPECT_EQ(read->Held(), system.Held()) << version;
    }
}

// The pair includes a vertical system, without which the newest version would have no VCSWKID to
// write.
template <class System>
ComPtr<System> WithHeights(int code) {
    return Create<System>(projection::SystemPair{projection::ByCode<projection::CoordSys>(code),
                                                 projection::ByCode<projection::VertCS>(5701)});
}

}  // namespace

TEST(Xml, OfCoordinateSystems) {
    const auto geographic = WithHeights<GeographicCoordinateSystem>(4258);
    const auto projected = WithHeights<ProjectedCoordinateSystem>(27700);
    // Set before the round trips, so that the exact comparison covers a left longitude and a Z
    // tolerance too.
    geographic->PutLeftLongitude(VARIANT_TRUE, 0);
    projected->PutZTolerance(0.5);
    // Each system gets the other's text as the one it has to refuse.
    ExpectReadsWhatItWrites(*geographic, ToUtf16(ToText(*projected->Held())).c_str());
    ExpectReadsWhatItWrites(*projected, ToUtf16(ToText(*geographic->Held())).c_str());
}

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

    uint32_t bytes;
    const auto metre = Create<LinearUnit>(), again = Create<LinearUnit>();
    const auto called = NewElement(kXmlVersionNewest);
    // This unit is written with a code, yet it must come back under the name in its text and not
    // under one that the code would give.
    metre->ImportText(u"UNIT[\"metre\",1.0]", &bytes);
    metre->Serialize(called.Get());
    EXPECT_TRUE(called->Has(u"WKID"));
    EXPECT_EQ(again->Deserialize(called.Get()), S_OK);
    EXPECT_EQ(again->Held()->name, "metre");

    // A unit that only has the size of a known one must not come back as that.
    const auto renamed = NewElement(kXmlVersionNewest);
    // Changes foot itself, so it has to follow the checks above that need the known unit.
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
    // Relies on the text being the first value that Serialize adds. A unit's text describes no
    // vertical system, so reading must fail and keep the former definition.
    element->children[0].second = std::u16string(u"UNIT[\"Meter\",1.0]");
    EXPECT_EQ(read->Deserialize(element.Get()), E_INVALIDARG);
    EXPECT_EQ(read->Held(), heights->Held());
}

}  // namespace ZEPH
