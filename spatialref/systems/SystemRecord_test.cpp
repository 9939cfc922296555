// The stored forms of geographic and projected systems, and what their failures tell.

#include <gtest/gtest.h>

#include <functional>

#include "runtime/AllocationFaults.h"
#include "spatialref/systems/TestSystems.h"

namespace ZEPH {

using namespace systems_test;

namespace {

// Joins the numbers as they lie in memory, so the type of each argument sets its width: Bytes(0)
// gives four bytes, Bytes(uint8_t{0}) one. A literal of the wrong type would shift everything
// behind it.
template <class... Numbers>
std::string Bytes(Numbers... numbers) {
    return (std::string(reinterpret_cast<const char*>(&numbers), sizeof numbers) + ...);
}

// The length counts bytes, not characters: the single UTF-16 letter A is stored with length 2.
std::string Counted(const std::string& text) { return Bytes(static_cast<uint32_t>(text.size())) + text; }

std::string TextOf(int code, int heights = 0, projection::TextForm form = projection::TextForm::Plain) {
    return ToText(projection::SystemPair{projection::ByCode<projection::CoordSys>(code),
                                         projection::ByCode<projection::VertCS>(heights)},
                  form);
}

// Four zero lengths stand for the alias, abbreviation, remarks and usage, in that order. The zero
// byte after them says that no unit follows.
const std::string kNoLabels = Bytes(0, 0, 0, 0), kNoZUnit = Bytes(uint8_t{0});
// The order is X origin, Y origin and XY scale, then origin and scale of Z, which is unset here,
// then those of M. The separate two-byte zero goes before the grid in versions that also store its
// precision.
const std::string kGrid = Bytes(-5.0, -6.0, 100.0, kNoValue, kNoValue, 1.0, 10.0), kLowPrecision = Bytes(uint16_t{0});
const std::string kTolerances = Bytes(0.5, 0.25, 0.125);

// Gives a system the very values that kGrid, kLowPrecision and kTolerances spell out, so the
// constants and these calls must change together.
template <class System>
ComPtr<IPersistStream> WithThatPrecision(ComPtr<System> system) {
    system->PutHighPrecision(VARIANT_FALSE);
    system->PutXYOriginAndScale(-5, -6, 100);
    system->PutZDomain(kNoValue, kNoValue);
    system->PutMOriginAndScale(1, 10);
    system->PutXYTolerance(0.5);
    system->PutZTolerance(0.25);
    system->PutMTolerance(0.125);
    return system;
}

}  // namespace

// Saves one geographic and one projected system for documents 0 to 3 and compares every byte. The
// heights 5701 appear in the text from document 2 on, and the authority from document 3 on.
// Document 1 has the grid without its precision mark.
TEST(SystemRecord, BytesOfEachDocument) {
    const auto geographic = WithThatPrecision(Geographic(4326, 5701));
    const auto projected = WithThatPrecision(Projected(32633, 5701));
    const auto head = [](int16_t version, const std::string& text) {
        return Bytes(version) + Counted(text) + kNoLabels + kNoZUnit;
    };
    const std::string longitudes = Bytes(-180.0, 180.0), precision = kLowPrecision + kGrid + kTolerances;
    constexpr auto kWithAuthority = projection::TextForm::WithAuthority;
    EXPECT_EQ(SavedIn(0, *geographic), head(3, TextOf(4326)) + longitudes);
    EXPECT_EQ(SavedIn(1, *geographic), head(4, TextOf(4326)) + longitudes + kGrid);
    EXPECT_EQ(SavedIn(2, *geographic), head(7, TextOf(4326, 5701)) + longitudes + precision);
    EXPECT_EQ(SavedIn(3, *geographic), head(7, TextOf(4326, 5701, kWithAuthority)) + longitudes + precision);
    EXPECT_EQ(SavedIn(0, *projected), head(2, TextOf(32633)));
    EXPECT_EQ(SavedIn(1, *projected), head(3, TextOf(32633)) + kGrid);
    EXPECT_EQ(SavedIn(2, *projected), head(6, TextOf(32633, 5701)) + precision);
    EXPECT_EQ(SavedIn(3, *projected), head(6, TextOf(32633, 5701, kWithAuthority)) + precision);
}

TEST(SystemRecord, ReadsEveryVersion) {
    // The byte 1 announces a unit, which is stored as its own version number and a counted text.
    const std::string inFeet = Bytes(uint8_t{1}, int16_t{1}) + Counted("UNIT[\"Foot\",0.3048]");
    // Only the alias has content; the other three labels are empty. The longitudes from 0 to 360
    // differ from the -180 to 180 that the saving test expects.
    const std::string labels = Counted(Bytes(u'A')) + Bytes(0, 0, 0) + inFeet, east = labels + Bytes(0.0, 360.0);
    const struct {
        int code;
        int16_t version;
        std::string rest;
        // Expected XY tolerance: none without a grid, 0.02 as the minimum for kGrid's scale of
        // 100, and 0.5 once tolerances are stored.
        double tolerance;
    } cases[] = {
        {4326, 1, "", kNoValue},
        {4326, 2, labels, kNoValue},
        {4326, 3, east, kNoValue},
        {4326, 4, east + kGrid, 0.02},
        {4326, 5, east + kLowPrecision + kGrid, 0.02},
        {4326, 6, east + kLowPrecision + kGrid + kTolerances, 0.5},
        {4326, 8, east + kLowPrecision + kGrid + kTolerances, 0.5},
        {32633, 0, "", kNoValue},
        {32633, 2, labels, kNoValue},
        {32633, 3, labels + kGrid, 0.02},
        {32633, 4, labels + kLowPrecision + kGrid, 0.02},
        {32633, 5, labels + kLowPrecision + kGrid + kTolerances, 0.5},
        {32633, 7, labels + kLowPrecision + kGrid + kTolerances, 0.5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.code << " in version " << c.version);
        const auto system = CreateObject<ISpatialReference>(c.code == 4326 ? CLSID_GeographicCoordinateSystem
                                                                           : CLSID_ProjectedCoordinateSystem);
        // The exclamation mark is not part of the record. Reading it after the load shows that
        // exactly the record was consumed, since a byte too many or too few would give another
        // character.
        const auto document = DocumentOf(Bytes(c.version) + Counted(TextOf(c.code)) + c.rest + "!");
        ASSERT_EQ(Query<IPersistStream>(system)->Load(document.Get()), S_OK);
        EXPECT_EQ(Read<char>(*document), '!');
        const auto [horizontal, vertical] = SystemsOf(system.Get());
        TextHolder alias;
        system->GetAlias(alias.Receive());
        EXPECT_EQ(horizontal->code, c.code);
        EXPECT_EQ(alias.View(), c.version >= 2 ? u"A" : u"");
        // Version 2 brought the unit byte, so from there on the system has heights in feet,
        // although its text names none.
        EXPECT_EQ(vertical ? vertical->unit->code : 0, c.version >= 2 ? 9002 : 0);
        EXPECT_TRUE(IsSameValue(PrecisionOf(system.Get()).Tolerance(Ordinate::XY), c.tolerance));
    }
}

// Each call must fail with the given result, leave the given message number and interface as its
// error, and keep both systems as they were.
TEST(SystemRecord, RefusalsTellTheirReasonAndChangeNothing) {
    const auto gcs = Geographic(4326);
    const auto pcs = Projected(32633);
    const auto heights = Create<VerticalCoordinateSystem>();
    // The stream ends after the text, which is enough for cases that are refused by version or
    // kind.
    const auto load = [](IPersistStream& system, int16_t version, const std::string& text) {
        return system.Load(DocumentOf(Bytes(version) + Counted(text)).Get());
    };
    uint32_t bytes;
    // The definition is a registered one; it is the 3072 spaces behind it that exceed the limit.
    const std::u16string tooLong = ToUtf16(TextOf(4258)) + std::u16string(3072, u' ');
    const struct {
        const char* name;
        std::function<HRESULT()> call;
        HRESULT result;
        int text;
        GUID teller;
    } cases[] = {
        {"newer geographic", [&] { return load(*gcs, 9, TextOf(4258)); }, E_FAIL, 452, IPersistStream::Id},
        {"newer projected", [&] { return load(*pcs, 8, TextOf(3857)); }, E_FAIL, 452, IPersistStream::Id},
        {"a map for a globe", [&] { return load(*gcs, 1, TextOf(3857)); }, E_FAIL, 459, IPersistStream::Id},
        {"a globe for a map", [&] { return load(*pcs, 1, TextOf(4258)); }, E_FAIL, 0, {}},
        {"longitudes without an end",
         [&] {
             // The record is complete for version 3, so it is the infinite values that are refused
             // and not a stream that ends early.
             const std::string endless = Bytes(double{INFINITY}, double{INFINITY});
             return gcs->Load(
                 DocumentOf(Bytes(int16_t{3}) + Counted(TextOf(4258)) + kNoLabels + kNoZUnit + endless).Get());
         },
         E_INVALIDARG,
         0,
         {}},
        {"too long", [&] { return gcs->ImportText(tooLong.c_str(), &bytes); }, E_INVALIDARG, 299,
         IZEPHSpatialReference::Id},
        {"no heights", [&] { return heights->ImportText(u"UNIT[\"Meter\",1.0]", &bytes); }, E_INVALIDARG, 430,
         IVerticalCoordinateSystem::Id},
        {"another class", [&] { return pcs->Assign(gcs.Get()); }, E_INVALIDARG, 386, IClone::Id},
        {"no scale of a map", [&] { return pcs->PutXYOriginAndScale(0, 0, -1); }, SPATIALREF_E_WRONG_PARAMETER, 246,
         ISpatialReference::Id},
        {"no scale of a globe", [&] { return gcs->PutXYOriginAndScale(0, 0, -1); }, SPATIALREF_E_WRONG_PARAMETER, 246,
         ISpatialReference::Id},
        {"a registered system", [&] { return pcs->SetAuthority(u"Survey", 1, nullptr); }, SPATIALREF_E_EMPTY, 313,
         ISpatialReferenceAuthority::Id},
    };
    // Document 100 takes the newest layout, which holds the most parts and so shows the most
    // changes. Both systems are in the comparison, as some calls involve the two of them.
    const std::string before = SavedIn(100, *gcs) + SavedIn(100, *pcs);
    for (const auto& c : cases) {
        // Error information stays with the thread, so what an earlier case left must not count for
        // this one.
        SetErrorInfo(0, nullptr);
        EXPECT_EQ(c.call(), c.result) << c.name;
        EXPECT_TRUE(WasTold(c.text, c.teller)) << c.name;
        EXPECT_EQ(SavedIn(100, *gcs) + SavedIn(100, *pcs), before) << c.name;
    }
}

TEST(SystemRecord, WritesNothingThatCouldNotBeRead) {
    const auto onlyHeights = Create<ProjectedCoordinateSystem>();
    // A height unit on an empty system makes a record with heights alone, which SystemText
    // refuses.
    onlyHeights->PutZUnit(Create<LinearUnit>(projection::ByCode<projection::Unit>(9002)).Get());
    EXPECT_EQ(onlyHeights->Save(DocumentOf({}).Get(), false), E_FAIL);
}

TEST(SystemRecord, AChangeWithoutMemoryChangesNothing) {
    const auto source = Projected(2263, 6360);
    const auto foot = Create<LinearUnit>(projection::ByCode<projection::Unit>(9002));
    ComPtr<IGeographicCoordinateSystem> side;
    // The changed easting makes this a system of its own, so it has to come before the side
    // system, the bytes and the text are taken.
    source->PutFalseEasting(1);
    source->GetGeographicCoordinateSystem(side.Receive());
    const std::string saved = SavedIn(100, *source);
    const std::u16string text = ToUtf16(source->Text(projection::TextForm::Plain));

    using System = ProjectedCoordinateSystem;
    uint32_t bytes;
    const std::function<HRESULT(System&, IStream*)> changes[] = {
        [&](System& system, IStream* document) { return system.Load(document); },
        [&](System& system, IStream*) { return system.ImportText(text.c_str(), &bytes); },
        [&](System& system, IStream*) { return system.Assign(source.Get()); },
        [&](System& system, IStream*) { return system.PutScaleFactor(0.5); },
        [&](System& system, IStream*) { return system.PutZUnit(foot.Get()); },
        [&](System& system, IStream*) {
            return system.Define(u"Mine", u"a long alias", nullptr, nullptr, nullptr, side.Get(), foot.Get(), nullptr,
                                 nullptr);
        },
    };
    for (const auto& change : changes) {
        HRESULT result = E_OUTOFMEMORY;
        // Every round allows one allocation more, until the change no longer runs out of memory. A
        // change that needs three fails with 0, 1 and 2 allowed and succeeds with 3.
        for (size_t allowed = 0; result == E_OUTOFMEMORY; ++allowed) {
            // System, stream and expected bytes are made anew before the fault begins, so only the
            // change itself can run short.
            const auto system = Projected(32633, 5701);
            const auto document = DocumentOf(saved);
            const std::string before = SavedIn(100, *system);
            {
                const AllocationFault fault(allowed);
                result = change(*system, document.Get());
            }
            // This must hold in both directions: a failed change leaves the bytes equal, and a
            // successful one makes them differ. A change without visible effect on this system
            // would therefore fail here. The fault has ended by now, as saving needs memory too.
            ASSERT_EQ(SavedIn(100, *system) == before, result != S_OK) << &change - changes << ", " << allowed;
        }
        // The loop also ends on any other error, which this line catches.
        EXPECT_EQ(result, S_OK) << &change - changes;
    }
}

}  // namespace ZEPH
