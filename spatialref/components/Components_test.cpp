// What all components of coordinate systems have in common, asked of each class with one definition.

#include <gtest/gtest.h>

#include "spatialref/components/Datums.h"
#include "spatialref/components/MapProjection.h"
#include "spatialref/components/Parameter.h"
#include "spatialref/components/PrimeMeridian.h"
#include "spatialref/components/Spheroid.h"
#include "spatialref/systems/TestSystems.h"
#include "spatialref/components/Units.h"
#include "spatialref/components/VerticalCoordinateSystem.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

// A row's text must be accepted by its class and its foreign text refused. The code is what
// GetFactoryCode reports after the import: 9003 for the US survey foot, and 0 for the vertical
// system, whose definition matches no coded one.
struct Case {
    GUID classId;
    const char16_t* text;  // a definition of the class
    int code;
    const char16_t* foreign;  // one of another kind
};

// The keyword alone does not settle the kind: linear, angular and area units share UNIT, so the
// linear row has a degree as its foreign text and the angular row a meter.
const Case kCases[] = {
    {CLSID_LinearUnit, u"UNIT[\"US survey foot\",0.30480060960121924]", 9003, u"UNIT[\"Degree\",0.0174532925199433]"},
    {CLSID_AngularUnit, u"UNIT[\"Grad\",0.01570796326794897]", 9105, u"UNIT[\"Meter\",1.0]"},
    {CLSID_AreaUnit, u"UNIT[\"Hectare\",10000.0]", 190002, u"SPHEROID[\"WGS_1984\",6378137.0,298.257223563]"},
    {CLSID_Spheroid, u"SPHEROID[\"WGS_1984\",6378137.0,298.257223563]", 7030, u"PRIMEM[\"Greenwich\",0.0]"},
    {CLSID_Datum, u"DATUM[\"D_North_American_1983\",SPHEROID[\"GRS_1980\",6378137.0,298.257222101]]", 6269,
     u"VDATUM[\"Unknown\"]"},
    {CLSID_VerticalDatum, u"VDATUM[\"Ordnance_Datum_Newlyn\"]", 5101, u"PRIMEM[\"Greenwich\",0.0]"},
    {CLSID_PrimeMeridian, u"PRIMEM[\"Paris\",2.33722917]", 8903, u"UNIT[\"Meter\",1.0]"},
    {CLSID_Projection, u"PROJECTION[\"Transverse_Mercator\"]", 9807, u"PARAMETER[\"Azimuth\",1.0]"},
    {CLSID_Parameter, u"PARAMETER[\"False_Easting\",500000.0]", 100001, u"PROJECTION[\"Transverse_Mercator\"]"},
    {CLSID_VerticalCoordinateSystem,
     u"VERTCS[\"Newlyn, in fathoms\",VDATUM[\"Newlyn\"],PARAMETER[\"Vertical_Shift\",3.5],"
     u"PARAMETER[\"Direction\",-1.0],UNIT[\"Fathom\",1.8288]]",
     0, u"VDATUM[\"Newlyn\"]"},
};

// Goes through CoCreateInstance instead of Create, so the class must also be reachable by its
// CLSID. A failed creation is reported but does not stop the test.
ComPtr<IClone> New(const GUID& classId) {
    ComPtr<IClone> object;
    EXPECT_EQ(CoCreateInstance(classId, nullptr, IClone::Id, reinterpret_cast<void**>(object.Receive())), S_OK);
    return object;
}

HRESULT Import(const ComPtr<IClone>& object, const char16_t* text) {
    uint32_t bytes;
    return Query<IZEPHSpatialReference>(object)->ImportText(text, &bytes);
}

// The code starts at -2, which no test expects, so a call that leaves it unwritten cannot pass for
// one that reports 0.
int CodeOf(const ComPtr<IClone>& object) {
    int32_t code = -2;
    Query<ISpatialReferenceInfo>(object)->GetFactoryCode(&code);
    return code;
}

std::string TextOf(const ComPtr<IClone>& object) { return ExportedText(object.Get()); }

// The document version has to be on the stream before anything is saved, because WriteRecord asks
// the stream for it to choose the form of the text.
ComPtr<IStream> NewStream(int32_t documentVersion) {
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    Query<IDocumentVersion>(stream)->PutVersion(documentVersion);
    return stream;
}

// Saving leaves the position behind the last byte, so a Load from the same stream has to start
// with this.
void Rewind(const ComPtr<IStream>& stream) { stream->Seek(0, SeekOrigin::Begin, nullptr); }

}  // namespace

// One object goes through import, clone, refused imports and storage in turn. Its text after the
// first import is the measure for the later steps.
TEST(Components, ReadWhatTheyWriteAndRefuseTheRest) {
    for (const Case& c : kCases) {
        SCOPED_TRACE(ToUtf8(c.text));
        const auto object = New(c.classId);
        EXPECT_EQ(CodeOf(object), 0);
        ASSERT_EQ(Import(object, c.text), S_OK);
        EXPECT_EQ(CodeOf(object), c.code);
        const std::string text = TextOf(object);

        VARIANT_BOOL equal;
        ComPtr<IClone> copy;
        ASSERT_EQ(object->Clone(copy.Receive()), S_OK);
        EXPECT_EQ(copy->IsEqual(object.Get(), &equal), S_OK);
        EXPECT_EQ(equal, VARIANT_TRUE);
        EXPECT_EQ(CodeOf(copy), c.code);

        // A refused import must leave the object as it was, be the text of another kind or broken
        // off. For the projection row the second text even has the right keyword, so it is refused
        // for being incomplete.
        EXPECT_LT(Import(object, c.foreign), 0);
        EXPECT_LT(Import(object, u"PROJECTION["), 0);
        EXPECT_EQ(TextOf(object), text);

        // The versions lie on both sides of the limits in WriteRecord: text with authority starts
        // at document 3, and a class with firstDocument 2 gets the record version -1 in documents
        // 0 and 1. Loading has to give the same text in either case.
        for (const int32_t version : {0, 1, 2, 3, 100}) {
            const auto stream = NewStream(version);
            // An area unit can be saved only in the newest of these documents. For 0 to 3 its Save
            // must not return S_OK, and there is nothing to load.
            const bool known = c.classId == CLSID_AreaUnit ? version == 100 : true;
            ASSERT_EQ(Query<IPersistStream>(object)->Save(stream.Get(), false) == S_OK, known) << version;
            if (!known) continue;
            Rewind(stream);
            const auto loaded = New(c.classId);
            ASSERT_EQ(Query<IPersistStream>(loaded)->Load(stream.Get()), S_OK) << version;
            EXPECT_EQ(TextOf(loaded), text) << version;
            EXPECT_EQ(loaded->IsEqual(object.Get(), &equal), S_OK) << version;
        }
    }
}

TEST(Components, KeepAnAuthorityOfTheirOwn) {
    for (const Case& c : kCases) {
        SCOPED_TRACE(ToUtf8(c.text));
        const auto object = New(c.classId), loaded = New(c.classId);
        ASSERT_EQ(Import(object, c.text), S_OK);
        const auto authority = Query<ISpatialReferenceAuthority>(object);
        // The second call passes a null name and a code of 0, which keep "Survey" and 5, so only
        // the version changes from 1 to 2.
        EXPECT_EQ(authority->SetAuthority(u"Survey", 5, u"1"), S_OK);
        EXPECT_EQ(authority->SetAuthority(nullptr, 0, u"2"), S_OK);
        const std::string saved = systems_test::SavedIn(100, *Query<IPersistStream>(object));
        // The last bracket closes the definition itself, so the authority must be its final item
        // and not belong to a part nested in it, such as the spheroid of a datum.
        EXPECT_TRUE(saved.ends_with(",AUTHORITY[\"Survey\",\"5\",\"2\"]]")) << saved;
        ASSERT_EQ(Query<IPersistStream>(loaded)->Load(systems_test::DocumentOf(saved).Get()), S_OK);
        EXPECT_EQ(systems_test::SavedIn(100, *Query<IPersistStream>(loaded)), saved);
    }
}

// Each stream holds a record as ReadRecord expects it, an int16 version, a uint32 length and the
// text, with one thing wrong. "Cut off" announces 24 bytes but supplies 12; "of another kind" is a
// well-formed record of 19 bytes whose text is no prime meridian.
TEST(Components, KeepTheirDefinitionWhenAStreamIsDamaged) {
    const struct {
        const char* name;
        int16_t version;
        uint32_t length;
        std::string text;
    } cases[] = {
        {"newer than this library", 3, 24, "PRIMEM[\"Greenwich\",0.0]"},
        {"longer than any text", 1, 3072, std::string(3072, ' ')},
        {"cut off", 1, 24, "PRIMEM[\"Gree"},
        {"of another kind", 1, 19, "UNIT[\"Meter\",1.0]  "},
    };
    const auto paris = Create<PrimeMeridian>(projection::ByCode<projection::PrimeMeridian>(8903));
    for (const auto& c : cases) {
        // The bytes of the overlong text are really written, so that case cannot fail merely
        // because the stream ends early.
        const auto stream = NewStream(100);
        Write(*stream, c.version);
        Write(*stream, c.length);
        WriteBytes(*stream, c.text.data(), c.text.size());
        Rewind(stream);
        EXPECT_EQ(paris->Load(stream.Get()), E_FAIL) << c.name;
        // Load may put a new definition in place only after reading has succeeded; here Paris has
        // to survive each failure.
        EXPECT_EQ(paris->Held()->code, 8903) << c.name;
    }
}

TEST(Components, ADefinitionThatChangesLosesItsCode) {
    // Gives a fresh unit on each call, so that one redefinition does not carry over into the next
    // check.
    const auto meter = [] { return Create<LinearUnit>(projection::ByCode<projection::Unit>(9001), 9001); };
    const auto codeAfterDefine = [](const ComPtr<LinearUnit>& unit, const char16_t* name, const double* factor) {
        int32_t code;
        EXPECT_EQ(unit->Define(name, nullptr, nullptr, nullptr, factor), S_OK);
        unit->GetFactoryCode(&code);
        return code;
    };
    const double pace = 0.75;
    EXPECT_EQ(codeAfterDefine(meter(), u"Pace", &pace), 0);
    const auto renamed = meter();
    // A new name alone keeps the code, since the null factor leaves the length of the unit as it
    // is. The name of two spaces counts as blank, and ChooseName puts the fallback in its place.
    EXPECT_EQ(codeAfterDefine(renamed, u"  ", nullptr), 9001);
    TextHolder name;
    renamed->GetName(name.Receive());
    EXPECT_EQ(name.View(), u"Undefined_Unit_Name");

    const auto heights = Create<VerticalCoordinateSystem>(projection::ByCode<projection::VertCS>(5701));
    const auto foot = Create<LinearUnit>(projection::ByCode<projection::Unit>(9002));
    EXPECT_EQ(heights->PutVerticalShift(10), S_OK);
    // A change of unit converts the shift so that it stays the same length: 10 meters become 10 /
    // 0.3048, about 32.81 feet.
    EXPECT_EQ(heights->PutCoordinateUnit(foot.Get()), S_OK);
    int32_t code;
    double shift;
    heights->GetFactoryCode(&code);
    heights->GetVerticalShift(&shift);
    EXPECT_EQ(code, 0);
    EXPECT_NEAR(shift, 10 / 0.3048, 1e-12);
}

TEST(Components, AreDefinedFromPartsAndVariants) {
    const auto datum = Create<Datum>();
    EXPECT_EQ(datum->Define(u"Mine", nullptr, nullptr, nullptr, nullptr), SPATIALREF_E_UNDEFINED);  // no spheroid
    const auto spheroid = Create<Spheroid>();
    // In Automation, VT_ERROR marks an argument that was left out. The axis is an integer and the
    // word a text, to see which types pass where a number is wanted.
    VARIANT omitted{}, axis{}, word{};
    omitted.vt = VT_ERROR;
    axis.vt = VT_I4;
    axis.lVal = 6370000;
    TextHolder text(u"flat");
    word.vt = VT_BSTR;
    word.bstrVal = text.Get();
    // The text "flat" serves as a name but not as a flattening, and the failure must leave the
    // spheroid undefined.
    EXPECT_EQ(spheroid->DefineEx(&word, nullptr, nullptr, &omitted, &axis, &word), E_INVALIDARG);
    EXPECT_FALSE(spheroid->Held());
    // Zero-initialised, so as a VT_R8 it is a flattening of 0, which describes a sphere.
    VARIANT sphere{};
    sphere.vt = VT_R8;
    EXPECT_EQ(spheroid->DefineEx(&word, nullptr, nullptr, &omitted, &axis, &sphere), S_OK);
    // The alias "M" does not show up in the text below, because labels are kept beside the
    // definition and not in it.
    EXPECT_EQ(datum->Define(u"Mine", u"M", nullptr, nullptr, spheroid.Get()), S_OK);
    EXPECT_EQ(TextOf(datum), "DATUM[\"Mine\",SPHEROID[\"flat\",6370000.0,0.0]]");
}

TEST(Components, ParametersOfASystemStayItsParameters) {
    IParameter* parameters[kMaxParameters];
    const auto heights = Create<VerticalCoordinateSystem>(projection::ByCode<projection::VertCS>(5701));
    ASSERT_EQ(heights->GetParameters(parameters), S_OK);
    const auto shift = ComPtr<IParameter>::Adopt(parameters[0]), direction = ComPtr<IParameter>::Adopt(parameters[1]);
    // The array starts uninitialised, so this also proves that places without a parameter are set
    // to null.
    EXPECT_EQ(parameters[2], nullptr);
    EXPECT_EQ(shift->PutValue(3), S_OK);
    // A parameter handed out by a system accepts a new value but not another definition, which
    // could turn the shift into an azimuth.
    EXPECT_EQ(Import(Query<IClone>(shift), u"PARAMETER[\"Azimuth\",1.0]"), E_FAIL);
    double unchanged;
    heights->GetVerticalShift(&unchanged);
    // The parameter object has a definition of its own, so PutValue(3) does not reach the system,
    // whose shift stays 0.
    EXPECT_EQ(unchanged, 0);
    EXPECT_EQ(heights->PutPositiveDirection(0), E_INVALIDARG);  // all heights would come to 0
}

}  // namespace ZEPH
