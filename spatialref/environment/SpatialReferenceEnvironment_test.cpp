/*
 * Tests the environment through its COM interfaces: what codes, names, texts and projection files
 * give, which settings a thread keeps, and how transformations are found and checked.
 * Environment() and ByCode() supply the objects, and each call asks for the environment anew, so a
 * setting is seen again only because it belongs to the thread and not to a pointer. The test that
 * changes settings does so on a thread of its own, and those that look at the thread's error info
 * empty it first.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/com/Holders.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/ObjectFiles.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

using Factory = ISpatialReferenceFactory6;

ComPtr<Factory> Environment() { return CreateObject<Factory>(CLSID_SpatialReferenceEnvironment); }

// The code goes into the message of a failed expectation, and the test then runs on with an empty
// reference, so look here first when a later line fails.
ComPtr<ISpatialReference> ByCode(int code) {
    ComPtr<ISpatialReference> reference;
    EXPECT_EQ(Environment()->CreateSpatialReference(code, reference.Receive()), S_OK) << code;
    return reference;
}

}  // namespace

TEST(SpatialReferenceEnvironment, MakesWhatACodeNames) {
    const auto environment = Environment();
    ComPtr<IUnit> unit;
    EXPECT_EQ(environment->CreateUnit(9001, unit.Receive()), S_OK);
    EXPECT_TRUE(Query<ILinearUnit>(unit));
    EXPECT_EQ(environment->CreateUnit(9102, unit.Receive()), S_OK);
    EXPECT_TRUE(Query<IAngularUnit>(unit));
    EXPECT_EQ(environment->CreateUnit(190002, unit.Receive()), S_OK);
    EXPECT_TRUE(Query<IAreaUnit>(unit));
    // 4326 names a system, not a unit. The pointer held the area unit until now; after a failed
    // call it must be empty, or the caller would go on with the unit from before.
    EXPECT_EQ(environment->CreateUnit(4326, unit.Receive()), E_INVALIDARG);
    EXPECT_FALSE(unit);

    ComPtr<IProjectedCoordinateSystem> projected;
    ComPtr<IGeographicCoordinateSystem> geographic;
    EXPECT_EQ(environment->CreateProjectedCoordinateSystem(4326, projected.Receive()), E_INVALIDARG);
    EXPECT_EQ(environment->CreateGeographicCoordinateSystem(32633, geographic.Receive()), E_INVALIDARG);
    EXPECT_TRUE(Query<IGeographicCoordinateSystem>(ByCode(4326)));
    EXPECT_TRUE(Query<IProjectedCoordinateSystem>(ByCode(32633)));
}

TEST(SpatialReferenceEnvironment, FindsSystemsByName) {
    const auto environment = Query<ISpatialReferenceFactory4>(Environment());
    constexpr uint32_t kAll = CoordinateSystemGeographic | CoordinateSystemProjected | CoordinateSystemVertical;
    const struct {
        const char16_t* name;
        int code;
    } cases[] = {{u"wgs_84", 4326}, {u"WGS_84_UTM_zone_33N", 32633}, {u"NAVD88_height", 5703}, {u"WGS_85", 0}};
    for (const auto& [name, expected] : cases) {
        ComPtr<ISpatialReferenceInfo> found;
        // Words left by an earlier call would otherwise count as this one's at the end of the
        // loop.
        SetErrorInfo(0, nullptr);
        EXPECT_EQ(environment->CreatePredefinedByName(name, kAll, found.Receive()), expected ? S_OK : E_FAIL);
        int32_t code = 0;
        if (found) found->GetFactoryCode(&code);
        EXPECT_EQ(code, expected);
        ComPtr<IErrorInfo> words;
        // GetErrorInfo returns S_OK when there are words to fetch and S_FALSE when there are none:
        // a failure must have left some, a success none.
        EXPECT_EQ(GetErrorInfo(0, words.Receive()), expected ? S_FALSE : S_OK);
    }
}

TEST(SpatialReferenceEnvironment, MakesWhatATextDefines) {
    const auto environment = Environment();
    const std::u16string heights =
        u"VERTCS[\"Newlyn\",VDATUM[\"Newlyn\"],PARAMETER[\"Vertical_Shift\",0.0],"
        u"PARAMETER[\"Direction\",1.0],UNIT[\"Meter\",1.0]]";
    TextHolder utm;
    uint32_t bytes;
    Query<IZEPHSpatialReferenceGEN>(ByCode(32633))->ExportText(utm.Receive(), &bytes);
    ComPtr<ISpatialReference> reference;
    ComPtr<ISpatialReferenceInfo> info;
    ComPtr<IVerticalCoordinateSystem> vertical;

    // Two definitions joined by a comma make one text, and the result has to carry both, the
    // projected system with the vertical one attached.
    EXPECT_EQ(environment->CreateSpatialReferenceFromText((std::u16string(utm.View()) + u"," + heights).c_str(),
                                                          reference.Receive()),
              S_OK);
    EXPECT_TRUE(Query<IProjectedCoordinateSystem>(reference));
    Query<ISpatialReference3>(reference)->GetVerticalCoordinateSystem(vertical.Receive());
    EXPECT_TRUE(vertical);
    // Heights alone are no spatial reference. The call succeeds and gives null, and the reference
    // from the call before must not survive it. The info method below gives the vertical system
    // itself.
    EXPECT_EQ(environment->CreateSpatialReferenceFromText(heights.c_str(), reference.Receive()), S_OK);
    EXPECT_FALSE(reference);
    EXPECT_EQ(environment->CreateSpatialReferenceInfoFromText(heights.c_str(), info.Receive()), S_OK);
    EXPECT_TRUE(Query<IVerticalCoordinateSystem>(info));
    // A class id in braces passes for a text too; this one gives the unknown coordinate system.
    EXPECT_EQ(
        environment->CreateSpatialReferenceFromText(u"{B286C06B-0879-11D2-AACA-00C04FA33C20}", reference.Receive()),
        S_OK);
    EXPECT_TRUE(Query<IUnknownCoordinateSystem>(reference));
    EXPECT_EQ(environment->CreateSpatialReferenceFromText(u"nothing", reference.Receive()), E_FAIL);
    // Half of a surrogate pair is not valid UTF-16, which gives E_INVALIDARG, where readable
    // nonsense gives E_FAIL.
    EXPECT_EQ(environment->CreateSpatialReferenceFromText(u"\xD800", reference.Receive()), E_INVALIDARG);
    EXPECT_EQ(environment->CreateSpatialReferenceFromPrjText(u"nothing", reference.Receive()),
              SPATIALREF_E_NOT_A_PRJ_FILE);
    EXPECT_EQ(environment->CreateSpatialReferenceFromPrjText(u"Projection CHAMBERLIN\n", reference.Receive()),
              E_INVALIDARG);
    EXPECT_EQ(
        environment->CreateSpatialReferenceFromPrjText(u"Projection GEOGRAPHIC\nDatum WGS84\n", reference.Receive()),
        S_OK);
    EXPECT_TRUE(Query<IGeographicCoordinateSystem>(reference));
}

TEST(SpatialReferenceEnvironment, KeepsProjectionFilesWhole) {
    const auto environment = Environment();
    const auto folder = std::filesystem::temp_directory_path() / ("zeph-prj-" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    // Has no extension, yet the file on disk is map.prj, as the stream further down shows.
    const std::u16string path = (folder / "map").u16string();
    ComPtr<ISpatialReference> read;
    EXPECT_EQ(environment->CreateSpatialReferenceFromPrjFile(path.c_str(), read.Receive()), Result(0x80070002));
    EXPECT_EQ(environment->ExportToPrjFile(path.c_str(), ByCode(32633).Get()), S_OK);
    EXPECT_EQ(environment->ExportToPrjFile(path.c_str(), nullptr), E_INVALIDARG);  // the old file stays
    EXPECT_EQ(environment->CreateSpatialReferenceFromPrjFile(path.c_str(), read.Receive()), S_OK);
    int32_t code = 0;
    if (read) read->GetFactoryCode(&code);
    EXPECT_EQ(code, 32633);
    SaveObjectToFile(ByCode(4326).Get(), folder / "object");
    // The two are map.prj and object. A temporary file left from writing would make three.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);  // nothing else was left behind

    // The bytes FC and 96 are not valid UTF-8 here. In Windows-1252 they are ü and an en dash; in
    // Latin-1, 96 would be a control character, so the name tells these two code pages apart as
    // well.
    std::ofstream(folder / "map.prj")
        << "GEOGCS[\"M\xFCnchen \x96 alt\",DATUM[\"D\",SPHEROID[\"S\",6377397.155,299.15]],"
           "PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.0174532925199433]]";
    EXPECT_EQ(environment->CreateSpatialReferenceFromPrjFile(path.c_str(), read.Receive()), S_OK);
    TextHolder name;
    if (read) read->GetName(name.Receive());
    EXPECT_EQ(name.View(), u"München – alt") << "in the code page of older files";
    std::filesystem::remove_all(folder);
}

TEST(SpatialReferenceEnvironment, RemembersSettingsForTheThread) {
    // A thread of its own, so that the settings made here end with it and do not reach other
    // tests.
    std::thread([] {
        Environment()->SetPreserveShape(VARIANT_TRUE);
        EXPECT_EQ(Environment()->GetPreserveShape(nullptr), S_OK);
        // The setting is on in the outer thread at this moment, yet a new thread starts with its
        // own, which is off.
        std::thread([] { EXPECT_EQ(Environment()->GetPreserveShape(nullptr), S_FALSE); }).join();

        const auto impl = Query<ISpatialReferenceFactoryImpl>(Environment());
        SpatialReferenceEnvironment::OfThread().PutPendingError(u"no grid");
        SpatialReferenceEnvironment::OfThread().PutPendingError(u"another");
        // The first report leaves the error in place and the second takes it away, so the third
        // finds nothing. The two messages make one error, since the later one is not taken while
        // the first waits.
        EXPECT_EQ(impl->ReportPendingTransformationError(VARIANT_FALSE), TRANSFORMATION_E_DATA_FILE);
        EXPECT_EQ(impl->ReportPendingTransformationError(VARIANT_TRUE), TRANSFORMATION_E_DATA_FILE);
        EXPECT_EQ(impl->ReportPendingTransformationError(VARIANT_TRUE), S_OK);
    }).join();
}

// Else they would seem to belong to the next failure.
TEST(SpatialReferenceEnvironment, ListsCandidatesWithoutLeavingWords) {
    SetErrorInfo(0, nullptr);
    ComPtr<IObjectArray> candidates;
    ComPtr<IErrorInfo> words;
    EXPECT_EQ(Environment()->GetCandidateTransformations(VARIANT_FALSE, ByCode(4267).Get(), ByCode(4326).Get(), nullptr,
                                                         5, candidates.Receive()),
              S_OK);
    EXPECT_EQ(GetErrorInfo(0, words.Receive()), S_FALSE);
}

TEST(SpatialReferenceEnvironment, ComparesGeographicSides) {
    const auto impl = Query<ISpatialReferenceFactoryImpl>(Environment());
    const auto wgs = ByCode(4326), utm = ByCode(32633), etrs = ByCode(25833);
    EXPECT_EQ(impl->IsSameCoordinateSystem(VARIANT_FALSE, wgs.Get(), utm.Get(), nullptr), S_OK);
    // Both are projected in UTM zone 33 but rest on different geographic systems, and only those
    // are compared.
    EXPECT_EQ(impl->IsDifferentCoordinateSystem(VARIANT_FALSE, etrs.Get(), utm.Get(), nullptr), S_OK);
    EXPECT_EQ(impl->IsSameCoordinateSystem(VARIANT_TRUE, wgs.Get(), utm.Get(), nullptr), E_INVALIDARG);
    EXPECT_FALSE(ConvertsHeights(wgs.Get(), utm.Get()));
}

TEST(SpatialReferenceEnvironment, ACandidateForOneOfTwinsIsAWayForTheOther) {
    const auto longitudeFirst = ByCode(7084), european = ByCode(4230);
    ComPtr<IObjectArray> candidates;
    ComPtr<IUnknown> best;
    ASSERT_EQ(Environment()->GetCandidateTransformations(VARIANT_FALSE, longitudeFirst.Get(), european.Get(), nullptr,
                                                         1, candidates.Receive()),
              S_OK);
    candidates->GetElement(0, best.Receive());
    const auto isWay = [&](const ComPtr<ISpatialReference>& from, const ComPtr<ISpatialReference>& to) {
        return Query<ISpatialReferenceFactoryImpl>(Environment())
                   ->ValidateTransformationPath(VARIANT_FALSE, from.Get(), to.Get(), Query<ITransformation>(best).Get(),
                                                nullptr) == S_OK;
    };
    EXPECT_TRUE(isWay(longitudeFirst, european));
    // The same transformation is no way back: the order of the two references counts.
    EXPECT_FALSE(isWay(european, longitudeFirst));
}

// However many others were made in between.
TEST(SpatialReferenceEnvironment, SharesWhatIsEqual) {
    const auto fromText = [environment = Environment()](int longitude) {
        std::string text = ToText(*projection::ByCode<projection::ProjCS>(32633));
        // 15 degrees is the central meridian of 32633. The argument 0 turns it into 0.5 and 149
        // into 149.5, so no two arguments give the same system and none gives back the original.
        // Without "15.0" in the text, replace would throw.
        text.replace(text.find("15.0"), 4, std::to_string(longitude) + ".5");
        ComPtr<ISpatialReference> reference;
        EXPECT_EQ(environment->CreateSpatialReferenceFromText(ToUtf16(text).c_str(), reference.Receive()), S_OK);
        return reference;
    };
    const auto first = fromText(0), edited = ByCode(32633);
    // None of these 149 is kept. The reference in first stays held throughout, and with it the
    // definition that the last two lines look for.
    for (int i = 1; i < 150; ++i) fromText(i);
    // From here on edited is defined as first is, though it came from a code and a change rather
    // than from a text.
    Query<IProjectedCoordinateSystem>(edited)->PutCentralMeridian(VARIANT_TRUE, 0.5);
    EXPECT_EQ(SystemsOf(fromText(0).Get()).horizontal, SystemsOf(first.Get()).horizontal);
    EXPECT_EQ(SystemsOf(edited.Get()).horizontal, SystemsOf(first.Get()).horizontal);
}

}  // namespace ZEPH
