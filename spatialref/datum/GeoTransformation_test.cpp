// What the classes of datum transformations share, asked of each; then chains, choices and the user's own files.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <set>

#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"
#include "platform/com/Holders.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlNames.h"
#include "projection/base/DataFiles.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/systems/TestReferences.h"
#include "spatialref/systems/TestElement.h"
#include "spatialref/datum/CompositeGeoTransformation.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

SpatialReferenceEnvironment& Environment() { return SpatialReferenceEnvironment::OfThread(); }

ComPtr<IGeoTransformation> ByCode(int code) {
    ComPtr<ITransformation> transformation;
    // The code is printed on failure, because callers often make several transformations in one
    // line.
    EXPECT_EQ(Environment().CreateGeoTransformation(code, transformation.Receive()), S_OK) << code;
    return Query<IGeoTransformation>(transformation);
}

template <class Object>
std::string NameOf(const ComPtr<Object>& object) {
    TextHolder name;
    object->GetName(name.Receive());
    return ToUtf8(name.View());
}

int CodeOf(IUnknown* object) {
    // The start value is not 0, since 0 is what a renamed transformation answers. A call that
    // writes nothing is thus told apart from it.
    int32_t code = -2;
    Query<ISpatialReferenceInfo>(object)->GetFactoryCode(&code);
    return code;
}

// Only S_OK counts as equal; S_FALSE and failures alike count as different.
bool Equal(IUnknown* a, IUnknown* b) { return Query<IClone>(a)->IsEqual(Query<IClone>(b).Get(), nullptr) == S_OK; }

ComPtr<IStream> Saved(IUnknown* object) {
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    EXPECT_EQ(Query<IPersistStream>(object)->Save(stream.Get(), 0), S_OK);
    // Saving leaves the position at the end of the stream. Load has to start from the beginning.
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    return stream;
}

// Where the transformation brings a point, in millionths of a unit.
WKSPoint Shift(ITransformation* transformation, TransformDirection direction, WKSPoint position) {
    WKSPoint moved;
    // One point is passed as the address of its x, with y right behind it. The result goes to a
    // point of its own, as the old position is still needed for the difference: a move of 0.0005
    // degrees comes out as 500.
    EXPECT_EQ(transformation->TransformCoordinates(direction, 1, &position.x, &moved.x), S_OK);
    return {1e6 * (moved.x - position.x), 1e6 * (moved.y - position.y)};
}

// In the place of the user's own, for the length of a test.
struct DataFolder {
    // The process number keeps test runs apart that go on at the same time. The folder is only
    // named here, and remove_all accepts one that was never made.
    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("zeph-" + std::to_string(getpid()));

    DataFolder() { setenv("XDG_DATA_HOME", path.c_str(), 1); }
    ~DataFolder() {
        unsetenv("XDG_DATA_HOME");
        std::filesystem::remove_all(path);
    }
};

}  // namespace

// Takes each class through the same steps: its name and interface, renaming, a stream, assignment
// from another method, the document version and XML.
TEST(GeoTransformation, EachClassStandsForItsMethod) {
    // An empty name means that the name of a new object is not compared.
    const struct {
        GUID classId, interfaceId;
        const char* name;
        bool isOffered;  // in documents of version 3
    } cases[] = {
        {CLSID_GeocentricTranslation, IGeocentricTranslation::Id, "NAD27_to_WGS_84_1", true},
        {CLSID_CoordinateFrameTransformation, ICoordinateFrameTransformation::Id, "", true},
        {CLSID_PositionVectorTransformation, IPositionVectorTransformation::Id, "", true},
        {CLSID_MolodenskyBadekasTransformation, IMolodenskyBadekasTransformation::Id, "undefined", true},
        {CLSID_MolodenskyTransformation, IMolodenskyTransformation::Id, "undefined", true},
        {CLSID_AbridgedMolodenskyTransformation, IMolodenskyTransformation::Id, "undefined", true},
        {CLSID_NADCONTransformation, IGridTransformation::Id, "", true},
        {CLSID_HARNTransformation, IGridTransformation::Id, "", true},
        {CLSID_NTv2Transformation, IGridTransformation::Id, "", true},
        {CLSID_GEOCONTransformation, IGridTransformation::Id, "", true},
        {CLSID_LongitudeRotationTransformation, ILongitudeRotationTransformation::Id, "", true},
        {CLSID_NullTransformation, INullTransformation::Id, "WGS_1984_Major_Auxiliary_Sphere_To_WGS_1984", false},
        {CLSID_UnitChangeTransformation, IUnitChangeTransformation::Id, "Carthage_Grad_To_Carthage", false},
        {CLSID_Geographic2DOffsetTransformation, IGeographic2DOffsetTransformation::Id, "", false},
    };
    const auto translation = CreateObject<IGeoTransformation>(CLSID_GeocentricTranslation);
    for (const auto& c : cases) {
        const auto made = CreateObject<IGeoTransformation>(c.classId);
        const auto read = CreateObject<IGeoTransformation>(c.classId);
        SCOPED_TRACE(NameOf(made));
        EXPECT_TRUE(made && (*c.name == 0 || NameOf(made) == c.name));
        ComPtr<IUnknown> own;
        EXPECT_EQ(made->QueryInterface(c.interfaceId, reinterpret_cast<void**>(own.Receive())), S_OK);
        // The interface for grids must be there for the grid classes and must be missing for the
        // others.
        EXPECT_EQ(static_cast<bool>(Query<IGridTransformation>(made)), c.interfaceId == IGridTransformation::Id);

        made->PutName(u"renamed");
        EXPECT_EQ(CodeOf(made.Get()), 0);  // it is another one now
        // The two must differ before the stream is read. Otherwise their equality afterwards would
        // not show that Load had brought anything over.
        EXPECT_FALSE(Equal(made.Get(), read.Get()));
        EXPECT_EQ(Query<IPersistStream>(read)->Load(Saved(made.Get()).Get()), S_OK);
        EXPECT_TRUE(Equal(made.Get(), read.Get()));
        // A class stands for one method and refuses the content of another. The translation is
        // left out here because its method is the same as that of the source.
        if (c.classId != CLSID_GeocentricTranslation) {
            EXPECT_EQ(Query<IClone>(made)->Assign(Query<IClone>(translation).Get()), E_INVALIDARG);
        }
        // It starts as true, so that a class without the version interface counts as offered in
        // version 3.
        VARIANT_BOOL isSupported = VARIANT_TRUE;
        if (const auto documents = Query<IDocumentVersionSupportGEN>(made)) {
            documents->IsSupportedAtVersion(3, &isSupported);
        }
        EXPECT_EQ(isSupported != VARIANT_FALSE, c.isOffered);

        // Written to and read from one element in memory. Whole XML texts are tried with a chain
        // in ChainsRunBothWays.
        const auto element = NewElement(kXmlVersion93);
        EXPECT_EQ(Query<IXMLSerialize>(made)->Serialize(element.Get()), S_OK);
        EXPECT_EQ(Query<IXMLSerialize>(read)->Deserialize(element.Get()), S_OK);
        EXPECT_TRUE(Equal(made.Get(), read.Get()));
    }
}

TEST(GeoTransformation, NumbersAndEnds) {
    const auto translation = CreateObject<IGeocentricTranslation>(CLSID_GeocentricTranslation);
    double x, y, z;
    EXPECT_EQ(translation->PutTranslation(1, 2, 3), S_OK);
    EXPECT_EQ(translation->GetTranslation(&x, &y, &z), S_OK);
    EXPECT_TRUE(x == 1 && y == 2 && z == 3);
    // One number without a value is enough to have the whole translation refused.
    EXPECT_EQ(translation->PutTranslation(1, kNoValue, 3), E_INVALIDARG);

    // 32633 is a projected system on WGS 84. The transformation gives it back as it was set, while
    // the library works with the geographic system below it, 4326.
    const auto from = Reference(32633), to = Reference(4258);
    EXPECT_EQ(translation->PutSpatialReferences(from.Get(), to.Get()), S_OK);
    ComPtr<ISpatialReference> start, end;
    EXPECT_EQ(translation->GetSpatialReferences(start.Receive(), end.Receive()), S_OK);
    EXPECT_EQ(CodeOf(start.Get()), 32633);
    ComPtr<IGeographicCoordinateSystem> below, other;
    Query<IGeoTransformationImpl>(translation)->GetLibrarySpatialReferences(below.Receive(), other.Receive());
    EXPECT_EQ(CodeOf(below.Get()), 4326);

    // The general class has no method of its own and starts empty, so it has no name to give.
    // Loading fills it with whatever transformation the stream holds, and it then equals the
    // object of the special class.
    const auto empty = CreateObject<IGeoTransformation>(CLSID_GeoTransformation);
    TextHolder name;
    EXPECT_EQ(empty->GetName(name.Receive()), E_FAIL);
    // Both are empty here, yet a transformation without a definition is not the same as a chain
    // without steps.
    EXPECT_FALSE(Equal(empty.Get(), CreateObject<IClone>(CLSID_CompositeGeoTransformation).Get()));
    EXPECT_EQ(Query<IPersistStream>(empty)->Load(Saved(translation.Get()).Get()), S_OK);
    EXPECT_TRUE(Equal(empty.Get(), translation.Get()));
    // The numbers and systems are still the same. The authority counts in the comparison too.
    Query<ISpatialReferenceAuthority>(empty)->SetAuthority(u"mine", 1, nullptr);
    EXPECT_FALSE(Equal(empty.Get(), translation.Get()));
}

// Projections of whole geometries ask for that: there the shift of the parallel at 89.9 degrees holds.
TEST(GeoTransformation, SparesThePoles) {
    // The second point lies beyond the parallel of 89.9 degrees and must get the shift of the
    // first. They then stay on one meridian and keep their distance of 0.05 degrees.
    WKSPoint points[] = {{30, 89.9}, {30, 89.95}};
    ASSERT_EQ(Query<IDatumShift>(ByCode(1133))->Shift(TransformDirection::Forward, points, {}, true), S_OK);
    EXPECT_EQ(points[0].x, points[1].x);
    EXPECT_NEAR(points[1].y - points[0].y, 0.05, 1e-11);
}

TEST(GeoTransformation, AMissingGridIsNamed) {
    const auto grid = CreateObject<IGridTransformation>(CLSID_NTv2Transformation);
    // The length of the name is checked at once, the file only when the grid is needed: the next
    // line gets S_OK for a file that does not exist.
    EXPECT_EQ(grid->PutGridDatasetName(std::u16string(79, u'a').c_str()), E_FAIL);
    EXPECT_EQ(grid->PutGridDatasetName(u"nowhere"), S_OK);
    // The name is looked for in the error text below.
    EXPECT_EQ(grid->PutName(u"Mine"), S_OK);
    WKSPoint position{-100, 50};
    const auto shift = [&] {
        // Source and target are the same point, so that anything written in spite of the failure
        // would show in the position.
        return grid->TransformCoordinates(TransformDirection::Forward, 1, &position.x, &position.x);
    };

    EXPECT_EQ(Query<IDatumTransformationInfo>(grid)->LoadConstants(), TRANSFORMATION_E_DATA_FILE);
    EXPECT_EQ(shift(), TRANSFORMATION_E_DATA_FILE);
    ComPtr<IErrorInfo> error;
    TextHolder text;
    // Without an error object the next lines would call through null, so the test has to stop
    // here.
    ASSERT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    error->GetDescription(text.Receive());
    // The message must name a folder that was searched, so that the user learns where the file is
    // expected. The last of the data folders stands for them.
    const std::string told = ToUtf8(text.View()), folder = projection::DataFolders().back().string();
    EXPECT_TRUE(told.starts_with("Cannot load the data file nowhere.gsb for the geographic transformation Mine."));
    EXPECT_NE(told.find(folder), told.npos) << told;
    // To go on with the next point, unshifted, would be a failure told as success.
    EXPECT_EQ(shift(), TRANSFORMATION_E_DATA_FILE);
    EXPECT_EQ(position, (WKSPoint{-100, 50}));
    EXPECT_EQ(grid->LoadGridConstants(), TRANSFORMATION_E_DATA_FILE);
    // Unloading is no failure when nothing was loaded.
    EXPECT_EQ(grid->UnloadGridConstants(), S_OK);
    // The failure was also kept in the environment, where ReportMissingFile put it, and can still
    // be asked for after the calls that caused it.
    EXPECT_EQ(Environment().ReportPendingTransformationError(VARIANT_TRUE), TRANSFORMATION_E_DATA_FILE);
}

TEST(GeoTransformation, ChainsRunBothWays) {
    // From ED50 to WGS 84 to ETRS89
    const auto chain = CreateObject<ICompositeGeoTransformation>(CLSID_CompositeGeoTransformation);
    // 1133 leads from 4230 to 4326 and 1149 from 4258 to 4326. The chain can only go on from 4326
    // to 4258 if its second step runs in reverse.
    const auto first = ByCode(1133), second = ByCode(1149);
    chain->Add(TransformDirection::Forward, first.Get());
    chain->Add(TransformDirection::Forward, second.Get());  // the wrong way
    // A chain that held itself would have no end.
    EXPECT_EQ(chain->Add(TransformDirection::Forward, chain.Get()), E_FAIL);
    VARIANT_BOOL aligned;
    // Only the step that does not fit is turned; the first one sets the way and keeps its
    // direction.
    EXPECT_EQ(Query<IDatumTransformationImpl>(chain)->AlignStepDirections(&aligned), S_OK);
    TransformDirection direction;
    EXPECT_EQ(chain->GetDirection(0, &direction), S_OK);
    EXPECT_EQ(direction, TransformDirection::Forward);
    EXPECT_EQ(chain->GetDirection(1, &direction), S_OK);
    EXPECT_EQ(direction, TransformDirection::Reverse);
    // Valid places are 0 and 1. That 2 is refused also shows that the failed Add left no step
    // behind.
    EXPECT_EQ(chain->GetDirection(2, &direction), E_INVALIDARG);

    const WKSPoint there = Shift(chain.Get(), TransformDirection::Forward, {9, 50});
    // The way back has to start where the way there ended. Shift answers in millionths of a
    // degree, hence the factor 1e-6 on what is added to 9 and 50.
    const WKSPoint back = Shift(chain.Get(), TransformDirection::Reverse, {9 + 1e-6 * there.x, 50 + 1e-6 * there.y});
    EXPECT_GT(std::abs(there.x), 500);
    // The two shifts must cancel out to 1e-5 millionths, that is 1e-11 degrees.
    EXPECT_NEAR(there.x + back.x, 0, 1e-5);

    const auto turned = CreateObject<ICompositeGeoTransformation>(CLSID_CompositeGeoTransformation);
    // A chain may be a step of another one. Turned twice, by its step and by the call, it must
    // shift as it does forward.
    turned->Add(TransformDirection::Reverse, chain.Get());
    EXPECT_NEAR(Shift(turned.Get(), TransformDirection::Reverse, {9, 50}).x, there.x, 1e-6);
    // The outer chain holds the inner one in reverse, so the two are different things although
    // their shifts can be made to agree.
    EXPECT_FALSE(Equal(turned.Get(), chain.Get()));

    chain->PutName(u"two steps");
    const auto read = CreateObject<ICompositeGeoTransformation>(CLSID_CompositeGeoTransformation);
    EXPECT_EQ(Query<IPersistStream>(read)->Load(Saved(chain.Get()).Get()), S_OK);
    EXPECT_TRUE(Equal(read.Get(), chain.Get()));
    EXPECT_EQ(NameOf(read), "two steps");
    // The ends of a chain come from its steps: the start of the first, 4230, and the far end of
    // the turned second, 4258.
    ComPtr<ISpatialReference> from, to;
    read->GetSpatialReferences(from.Receive(), to.Receive());
    EXPECT_TRUE(CodeOf(from.Get()) == 4230 && CodeOf(to.Get()) == 4258);

    // A chain has to survive the older and the current form of documents alike.
    for (const char16_t* document : {kXmlNamespace93, kXmlNamespace}) {
        TextHolder text;
        ComPtr<IUnknown> object;
        EXPECT_EQ(WriteXml(chain.Get(), u"Chain", document, text.Receive()), S_OK);
        EXPECT_EQ(ReadXml(text.Get(), object.Receive()), S_OK);
        EXPECT_TRUE(object && Equal(object.Get(), chain.Get())) << ToUtf8(text.View());
    }

    // Formatters put blanks round words. What is no direction must not become one.
    TextHolder text;
    ComPtr<IUnknown> object;
    ASSERT_EQ(WriteXml(chain.Get(), u"Chain", nullptr, text.Receive()), S_OK);
    std::u16string changed(text.View());
    // Only the second step runs in reverse, so the word that is found belongs to it.
    const std::u16string_view word = u"zephTransformReverse";
    // A replacement at npos would throw, so the test stops if the word is missing.
    ASSERT_NE(changed.find(word), changed.npos);
    // The word itself stays within the added blanks, so that the replacement with a wrong word
    // below finds it again.
    changed.replace(changed.find(word), word.size(), u"\n  zephTransformReverse\n");
    EXPECT_EQ(ReadXml(changed.c_str(), object.Receive()), S_OK);
    EXPECT_TRUE(object && Equal(object.Get(), chain.Get()));
    changed.replace(changed.find(word), word.size(), u"back");
    EXPECT_EQ(ReadXml(changed.c_str(), object.Receive()), E_INVALIDARG);
}

TEST(GeoTransformation, ChoicesServeBothWays) {
    const auto chosen = CreateObject<IGeoTransformationOperationSet2>(CLSID_GeoTransformationOperationSet);
    const auto ed50 = Reference(4230), wgs84 = Reference(4326);
    const auto first = ByCode(1133), second = ByCode(1134);
    // Puts the answer in one number: 1133 for a forward choice, -1133 for the same one in reverse,
    // 0 for none. Get must answer S_OK in each case, also when it finds nothing.
    const auto find = [&](const ComPtr<ISpatialReference>& from, const ComPtr<ISpatialReference>& to) {
        ComPtr<IGeoTransformation> found;
        TransformDirection direction{};
        EXPECT_EQ(chosen->Get(from.Get(), to.Get(), &direction, found.Receive()), S_OK);
        return found ? (direction == TransformDirection::Forward ? 1 : -1) * CodeOf(found.Get()) : 0;
    };
    int32_t count;
    chosen->Set(TransformDirection::Forward, first.Get());
    EXPECT_EQ(find(ed50, wgs84), 1133);
    EXPECT_EQ(find(wgs84, ed50), -1133);
    chosen->Set(TransformDirection::Reverse, second.Get());  // in the place of the first
    // Both entries of the first choice were overwritten in place. Had the second been added beside
    // them, the count would be 4.
    chosen->Count(&count);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(find(wgs84, ed50), -1134);

    // Takes out the way from 4326 to 4230 only; the entry for 4230 to 4326 is still there, as the
    // count of the copy shows.
    EXPECT_EQ(chosen->Remove(TransformDirection::Reverse, second.Get()), S_OK);
    EXPECT_EQ(find(wgs84, ed50), 0);
    const auto copy = CreateObject<IGeoTransformationOperationSet2>(CLSID_GeoTransformationOperationSet);
    EXPECT_EQ(chosen->CopyTo(copy.Get()), S_OK);
    copy->Count(&count);
    EXPECT_EQ(count, 1);  // what was removed stays out

    // The set holds this very object and asks it for its ends at each search. The old pair is
    // therefore unknown from here on, and the new one is found without another Set.
    second->PutSpatialReferences(Reference(4258).Get(), wgs84.Get());  // it serves where it leads now
    EXPECT_EQ(chosen->RemoveByPair(ed50.Get(), wgs84.Get()), S_FALSE);
    EXPECT_EQ(chosen->RemoveByPair(Reference(4258).Get(), wgs84.Get()), S_OK);
}

TEST(GeoTransformation, TheDefaultBetweenTwoSystems) {
    // clang-format off
    const auto between = [](int from, int to) {
        ComPtr<ITransformation> found;
        TransformDirection direction{};
        const HRESULT result = Environment().GetGeoTransformationBetween(VARIANT_FALSE, Reference(from).Get(),
                                                                         Reference(to).Get(), nullptr, found.Receive(),
                                                                         &direction);
        // S_OK and a transformation must come together. This is checked for every pair that is
        // asked below.
        EXPECT_EQ(result == S_OK, static_cast<bool>(found));
        return std::pair(found, direction);
    };
    // clang-format on
    const auto [there, forward] = between(23032, 4326);
    // 23032 is a projected system on ED50. Both ways must find the same transformation, and only
    // the direction may differ.
    const auto [back, reverse] = between(4326, 23032);
    ASSERT_TRUE(there && back);
    EXPECT_TRUE(Equal(there.Get(), back.Get()));
    EXPECT_NE(forward, reverse);
    // Between a system and itself there is nothing to find.
    EXPECT_FALSE(between(4326, 4326).first);

    // Whoever changes what he gets changes nothing for others.
    Query<IGeoTransformation>(there)->PutName(u"mine");
    // The second answer was fetched before the renaming and still has the old name, so a new
    // answer can be held against it.
    EXPECT_TRUE(Equal(between(23032, 4326).first.Get(), back.Get()));

    ComPtr<IGeoTransformation> always;
    EXPECT_EQ(Environment().GetDefaultGeoTransformation(Reference(4326).Get(), Reference(4230).Get(), always.Receive()),
              S_OK);
    // GetDefaultGeoTransformation returns no direction: what it gives is run forward from the
    // first system to the second. It must move a point just as the reverse run of the one found
    // before.
    EXPECT_EQ(Shift(always.Get(), TransformDirection::Forward, {9, 50}), Shift(back.Get(), reverse, {9, 50}));

    // An empty chain among the choices says that nothing is to be done.
    ComPtr<IGeoTransformationOperationSet> chosen;
    Environment().GetOperationSet(chosen.Receive());
    // The chain has to be set while it still has steps, because Set passes over what has no ends.
    // Emptied afterwards through the same object, its entries fall back on the systems that they
    // were set for.
    chosen->Set(TransformDirection::Forward, always.Get());
    Query<ICompositeGeoTransformation>(always)->ClearSteps();
    EXPECT_FALSE(between(23032, 4326).first);
    // The set belongs to the environment of the thread. What stayed in it would change the answers
    // in later tests.
    chosen->RemoveAll();
}

TEST(GeoTransformation, CandidatesForAPositionAndInGeneral) {
    // An empty data folder keeps the lists from depending on the files of whoever runs the test.
    const DataFolder folder;
    // The target comes before the source among the arguments, so that a call can change it alone.
    // Without either, the way is from 4230 to 4326.
    const auto candidates = [](IGeometry* extent, int32_t most, int to = 4326, int from = 4230) {
        ComPtr<IObjectArray> all;
        int32_t count = 0;
        EXPECT_EQ(Environment().GetCandidateTransformations(VARIANT_FALSE, Reference(from).Get(), Reference(to).Get(),
                                                            extent, most, all.Receive()),
                  S_OK);
        all->GetCount(&count);
        std::vector<std::string> names;
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IUnknown> transformation;
            all->GetElement(i, transformation.Receive());
            names.push_back(NameOf(Query<IGeoTransformation>(transformation)));
        }
        return names;
    };
    // A limit of 0 means none, not as many as there are.
    EXPECT_EQ(candidates(nullptr, 0).size(), 0u);
    const auto inGeneral = candidates(nullptr, 5);
    ASSERT_EQ(inGeneral.size(), 5u);
    // The set drops repeated names, so a size of 5 shows that no candidate came twice.
    EXPECT_EQ(std::set(inGeneral.begin(), inGeneral.end()).size(), 5u);
    // The best way to 4258 is a chain over 4326, named after its two steps. The second is
    // ETRS89_to_WGS_84_1, which has to run in reverse here.
    EXPECT_EQ(candidates(nullptr, 1, 4258), (std::vector<std::string>{"ED50_to_WGS_84_1 + ETRS89_to_WGS_84_1"}));

    const auto cyprus = Create<Envelope>();  // on a map
    cyprus->PutSpatialReference(Reference(32636).Get());
    // The extent is in metres of UTM zone 36 north. Taken for degrees, it would lie nowhere near
    // Cyprus.
    cyprus->PutCoords(450000, 3830000, 580000, 3900000);
    const auto there = candidates(Query<IGeometry>(cyprus).Get(), 3);
    ASSERT_EQ(there.size(), 3u);
    // Only its presence among the three is asked for, not its rank.
    EXPECT_NE(std::ranges::find(there, "ED50_to_WGS_84_4"), there.end());  // made for Cyprus

    // The Aleutians, whole and cut at the antimeridian.
    const auto whole = FromText("POLYGON ((177 51, 177 54, 183 54, 183 51, 177 51))", Reference(4326).Get());
    const auto cut = FromText(
        "MULTIPOLYGON (((177 51, 177 54, 180 54, 180 51, 177 51)), "
        "((-180 51, -180 54, -177 54, -177 51, -180 51)))",
        Reference(4326).Get());
    const auto onPolarMap = Query<IGeometry>(Create<Envelope>());
    onPolarMap->PutSpatialReference(Reference(3995).Get());
    // On this map the antimeridian runs from the pole along positive y. The box therefore lies
    // across it, about 3 degrees to each side.
    Query<IEnvelope>(onPolarMap)->PutCoords(-200000, 4000000, 200000, 4300000);
    const auto aleutians = candidates(whole.Get(), 3, 4326, 4267);
    // Names and their order must agree, whichever way the extent is given.
    for (const auto& extent : {cut, onPolarMap}) EXPECT_EQ(candidates(extent.Get(), 3, 4326, 4267), aleutians);
}

TEST(GeoTransformation, UsersKeepTheirOwnInFiles) {
    const DataFolder folder;
    const auto own = ByCode(1133);
    own->PutName(u"T 1.1");
    EXPECT_EQ(Environment().SaveCustomTransformation(own.Get()), S_OK);
    // The two names differ only after the last dot. If that part were taken for a file extension
    // and replaced, the second would overwrite the first, and the count below would be 1.
    own->PutName(u"T 1.2");
    EXPECT_EQ(Environment().SaveCustomTransformation(own.Get()), S_OK);
    // As a file name this would lead out of the folder for the user's transformations.
    own->PutName(u"../out");
    EXPECT_EQ(Environment().SaveCustomTransformation(own.Get()), E_INVALIDARG);
    ComPtr<IObjectArray> all;
    int32_t count = 0;
    EXPECT_EQ(Environment().GetCustomTransformations(all.Receive()), S_OK);
    all->GetCount(&count);
    // The second element is read next, so a shorter list has to end the test here.
    ASSERT_EQ(count, 2);
    ComPtr<IUnknown> second;
    all->GetElement(1, second.Receive());
    EXPECT_EQ(NameOf(Query<IGeoTransformation>(second)), "T 1.2");
}

}  // namespace ZEPH
