/*
 * Each test fills a bag, mostly from well-known text, runs one operation and compares the texts,
 * extents or reference codes of the members afterwards. Members are shared objects, so many tests
 * hold on to a geometry, change it from outside or through a second bag, and look at what the
 * first bag then makes of it. After refused calls, several tests also check what is left in the
 * bag or the stream. The last two tests need no bag and work on lists of index pairs alone.
 */
#include "geometry/bag/GeometryBag.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/bag/RelationResult.h"
#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Envelope.h"
#include "platform/com/Holders.h"
#include "platform/foundation/Persistence.h"
#include "runtime/CloneByPersistence.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Xml.h"

namespace ZEPH {

// Null for both positions appends, so members stand in the order of the texts. EXPECT_EQ doesn't
// stop the helper: a refused text is reported, and the bag comes back one member short.
static ComPtr<GeometryBag> BagOf(std::initializer_list<const char*> texts) {
    auto bag = Create<GeometryBag>();
    for (const char* text : texts) EXPECT_EQ(bag->AddGeometry(FromText(text).Get(), nullptr, nullptr), S_OK);
    return bag;
}

// Goes through All(), which hands out the members as they stand, without projecting them to the
// bag's reference. A change that somebody else made to a shared member therefore shows up in these
// texts.
static std::vector<std::string> TextsOf(GeometryBag& bag) {
    std::vector<std::string> texts;
    for (const ComPtr<IGeometry>& member : bag.All()) texts.push_back(ToText(member));
    return texts;
}
using Texts = std::vector<std::string>;

TEST(GeometryBag, KeepsTheCallersObjectsInOrder) {
    const auto bag = BagOf({"POINT (1 1)", "POINT (2 2)"});
    const auto first = FromText("POINT (0 0)");
    VariantHolder front;
    front.vt = VT_I4;
    front.lVal = 0;
    EXPECT_EQ(bag->AddGeometry(first.Get(), &front, nullptr), S_OK);
    // A position before and one after exclude each other. The refusal must also leave the list
    // alone: the texts below show three members, with the new point in front once.
    EXPECT_EQ(bag->AddGeometry(first.Get(), &front, &front), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(bag->All()[0].Get(), first.Get());
    EXPECT_EQ(TextsOf(*bag), (Texts{"POINT (0 0)", "POINT (1 1)", "POINT (2 2)"}));

    EXPECT_EQ(bag->AddGeometry(bag->This(), nullptr, nullptr), E_INVALIDARG) << "a bag in itself has no end";
    // Source and target are the same list here, so the members have to be read out before the
    // first one goes in: 3 become 6. Setting the bag from itself must likewise not empty it before
    // reading, or 0 would remain.
    EXPECT_EQ(bag->AddGeometryCollection(bag.Get()), S_OK);
    EXPECT_EQ(bag->All().size(), 6u);
    EXPECT_EQ(bag->SetGeometryCollection(bag.Get()), S_OK);
    EXPECT_EQ(bag->All().size(), 6u);
    // A start of -1 is accepted and takes one of the six away. After that 4 + 2 = 6 reaches past
    // the five that are left, and the call removes nothing rather than the one member it could.
    EXPECT_EQ(bag->RemoveGeometries(-1, 1), S_OK);
    EXPECT_EQ(bag->RemoveGeometries(4, 2), GEOMETRY_E_INDEX);
    EXPECT_EQ(bag->All().size(), 5u);
    EXPECT_EQ(bag->RemoveGeometries(2, -1), S_OK) << "-1 reaches to the end";
    EXPECT_EQ(bag->All().size(), 2u);
}

TEST(GeometryBag, KeepsMapSheetsInTheirPlace) {
    const auto bag = BagOf({});
    const auto sheet = Create<Envelope>(WKSEnvelope{0, 0, 10, 10});
    EXPECT_EQ(bag->AddGeometry(sheet->This(), nullptr, nullptr), S_OK);
    EXPECT_EQ(bag->AddGeometry(FromText("POINT (1 1)").Get(), nullptr, nullptr), S_OK);
    EXPECT_EQ(bag->Simplify(), S_OK);
    EXPECT_EQ(bag->All().size(), 2u);
    ComPtr<IGeometry> buffers;
    EXPECT_EQ(bag->Buffer(1, buffers.Receive()), S_OK);
    ASSERT_EQ(Own<GeometryBag>(buffers)->All().size(), 2u);
    double area = 0;
    EXPECT_EQ(Query<IArea>(Own<GeometryBag>(buffers)->All()[0])->GetArea(&area), S_OK);
    // The sheet of 10 by 10 has an area of 100, its four sides add strips of 10 by 1, and the
    // corners add four quarter circles of radius 1: 100 + 40 + pi. The point lies inside the
    // sheet, yet keeps a buffer of its own, since the bag buffers member by member.
    EXPECT_NEAR(area, 140 + std::numbers::pi, 1e-6);
}

// Compares references by their code, so that one which was loaded or made anew counts as the same
// although it is another object.
static int32_t CodeOf(IGeometry& geometry) {
    int32_t code = 0;
    Check(Query<ISpatialReferenceInfo>(SpatialReferenceOf(geometry))->GetFactoryCode(&code));
    return code;
}

TEST(GeometryBag, WithoutAReferenceLeavesItsMembersWhereTheyAre) {
    const auto ed50 = Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(4230), nullptr}));
    const auto bag = Create<GeometryBag>();
    Check(bag->AddGeometry(FromText("POINT (9 50)", ed50.Get()).Get(), nullptr, nullptr));
    // The bag has no reference to give to its members when they are loaded, so the 4230 of the
    // point has to travel with the point itself.
    const auto loaded = LoadObject<IGeometry>(*StreamOf(SavedBytes(bag->This())));
    IGeometry& member = *Own<GeometryBag>(loaded)->All()[0];
    EXPECT_EQ(CodeOf(member), 4230);

    // A transformation to another datum takes all along.
    ComPtr<ITransformation> toWgs84;
    Check(SpatialReferenceEnvironment::OfThread().CreateGeoTransformation(1133, toWgs84.Receive()));
    EXPECT_EQ(Query<ITransform2D>(loaded)->Transform(TransformDirection::Forward, toWgs84.Get()), S_OK);
    EXPECT_EQ(CodeOf(member), 4326);
    EXPECT_EQ(CodeOf(*loaded), 4326);
}

TEST(GeometryBag, BringsItsMembersToAnotherRangeOfLongitudes) {
    const auto plain = Reference(4326), pacific = Reference(4326);
    Check(Query<IGeographicCoordinateSystem2>(pacific)->PutLeftLongitude(VARIANT_TRUE, 0));
    const auto bag = Create<GeometryBag>(plain.Get());
    Check(bag->AddGeometry(FromText("POINT (-170 10)", plain.Get()).Get(), nullptr, nullptr));
    // Both references have the code 4326 and differ in the range of longitudes, so equal codes are
    // no reason to skip the work. With the left edge at 0, -170 becomes -170 + 360 = 190.
    EXPECT_EQ(bag->Project(pacific.Get()), S_OK);
    EXPECT_EQ(TextsOf(*bag), Texts{"POINT (190 10)"});
}

TEST(GeometryBag, BringsBackWhatAnotherBagHasProjected) {
    const auto wrecks = Create<GeometryBag>(Reference(4258).Get()), day = Create<GeometryBag>(Reference(25832).Get());
    Check(wrecks->AddGeometry(FromText("POINT (10 53.5)", Reference(4258).Get()).Get(), nullptr, nullptr));
    Check(day->AddGeometryCollection(wrecks.Get()));
    // Both bags hold the same point, and adding it to day has taken it to 25832. The target here
    // equals the reference wrecks already has, but Project must still look at the members and
    // bring the point back to degrees.
    EXPECT_EQ(wrecks->Project(Reference(4258).Get()), S_OK);
    EXPECT_NEAR(PositionOf(Query<IPoint>(wrecks->All()[0]).Get()).x, 10, 1e-6);
    // Parts in the hands of callers go along.
    const auto cable = FromText("LINESTRING (10 53, 10 54)", Reference(4258).Get());
    ComPtr<IGeometry> part;
    Check(Query<IGeometryCollection>(cable)->GetGeometry(0, part.Receive()));
    Check(day->AddGeometry(cable.Get(), nullptr, nullptr));
    // Adding the cable to day has projected it while the caller held its part. The part must still
    // belong to the cable: as it is all the cable has, moving it by 5 has to leave both with the
    // same extent.
    Check(Query<ITransform2D>(part)->Move(5, 0));
    EXPECT_EQ(ExtentOf(part.Get()), ExtentOf(cable.Get()));
}

TEST(GeometryBag, BringsMembersBackUnderItsOwnReference) {
    const auto bag = Create<GeometryBag>(), loaded = Create<GeometryBag>(), fromWkb = Create<GeometryBag>();
    const auto map = Query<ISpatialReference>(Reference(25832));
    Check(bag->PutSpatialReference(map.Get()));
    const auto wreck = FromText("POINT (565000 5934000)", map.Get());
    Check(bag->AddGeometry(wreck.Get(), nullptr, nullptr));
    uint32_t size = 0, read = 0;
    Check(bag->QueryWkbSize(&size));
    std::vector<uint8_t> wkb(size);
    Check(bag->WriteWkb(&size, wkb.data()));
    // Well-known binary as written here names no reference, so the reading bag gets its own first,
    // and the member takes it over.
    Check(fromWkb->PutSpatialReference(map.Get()));
    EXPECT_EQ(fromWkb->ReadWkb(&read, wkb.data()), S_OK);
    EXPECT_EQ(CodeOf(*fromWkb->All()[0]), 25832);

    // From here on the shared point stands in degrees while the bag stays in 25832. Whatever the
    // bag writes, buffers or measures must still come out in metres: 565000 for the point, and
    // 565000 - 50 = 564950 for the edge of its buffer.
    Check(wreck->Project(Reference(4258).Get()));  // by somebody who shares it
    std::vector<uint8_t> shared(size);
    ASSERT_EQ(bag->WriteWkb(&size, shared.data()), S_OK);
    Check(fromWkb->ReadWkb(&read, shared.data()));
    EXPECT_NEAR(ExtentOf(fromWkb->All()[0].Get()).xMin, 565000, 1e-3);
    ASSERT_EQ(LoadRecord(*loaded, RecordOf(*bag)), S_OK);
    EXPECT_EQ(CodeOf(*loaded->All()[0]), 25832);
    EXPECT_NEAR(ExtentOf(loaded->All()[0].Get()).xMin, 565000, 1e-3);
    ComPtr<IGeometry> zones;
    ASSERT_EQ(bag->Buffer(50, zones.Receive()), S_OK);
    EXPECT_NEAR(ExtentOf(zones.Get()).xMin, 564950, 1e-3);
    EXPECT_NEAR(ExtentOf(Query<IGeometry>(bag->This()).Get()).xMin, 565000, 1e-3);
}

TEST(GeometryBag, WithoutAReferenceLeavesMembersTheirsInXml) {
    const auto bag = Create<GeometryBag>();
    Check(bag->AddGeometry(FromText("POINT (10 53.5)", Reference(4258).Get()).Get(), nullptr, nullptr));
    TextHolder text;
    ComPtr<IUnknown> read;
    ASSERT_EQ(WriteXml(bag->This(), u"Wrecks", nullptr, text.Receive()), S_OK);
    ASSERT_EQ(ReadXml(text.Get(), read.Receive()), S_OK);
    EXPECT_EQ(CodeOf(*Own<GeometryBag>(read)->All()[0]), 4258);
}

TEST(GeometryBag, AnswersAlikeWithAnIndex) {
    const auto wgs84 =
                   Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(4326), nullptr})),
               ed50 = Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(4230), nullptr}));
    // The bag also holds POINT (50 50), which is outside the area, so "inside" shows that one
    // member within is enough. The last case must fail even though its point is far away:
    // comparing boxes first must not hide that the references differ.
    const struct {
        const char *name, *member;
        ISpatialReference* reference;
        HRESULT within;
    } cases[] = {
        {"inside", "POINT (1 1)", wgs84.Get(), S_OK},
        {"outside", "POINT (70 70)", wgs84.Get(), S_FALSE},
        {"nowhere", "POINT EMPTY", wgs84.Get(), S_FALSE},
        {"far away in another reference", "POINT (70 70)", ed50.Get(), GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES},
    };
    const auto area = FromText("POLYGON ((0 0, 0 2, 2 2, 2 0, 0 0))", wgs84.Get());
    Check(Query<ITopologicalOperator>(area)->Simplify());
    for (const auto& c : cases) {
        for (const VARIANT_BOOL allows : {VARIANT_FALSE, VARIANT_TRUE}) {
            const auto bag = BagOf({});
            Check(bag->AddGeometry(FromText("POINT (50 50)", wgs84.Get()).Get(), nullptr, nullptr));
            Check(bag->AddGeometry(FromText(c.member, c.reference).Get(), nullptr, nullptr));
            Check(bag->PutAllowIndexing(allows));
            VARIANT_BOOL isWithin = VARIANT_FALSE;
            EXPECT_EQ(bag->Within(area.Get(), &isWithin), c.within) << c.name << allows;
        }
    }
}

TEST(GeometryBag, LeavesAStreamAsItWasWhenAMemberCannotBeSaved) {
    const auto inner = BagOf({"POINT (1 2)"}), outer = BagOf({"POINT (3 4)"});
    EXPECT_EQ(inner->AddGeometry(CreateObject<IGeometry>(CLSID_Line).Get(), nullptr, nullptr), S_OK);
    EXPECT_EQ(outer->AddGeometry(inner->This(), nullptr, nullptr), S_OK);
    const auto stream = StreamOf(SavedBytes(FromText("POINT (5 6)").Get()));
    StreamStatus before, after;
    uint64_t end = 0, position = 0;
    EXPECT_EQ(stream->Stat(&before, 0), S_OK);
    EXPECT_EQ(stream->Seek(0, SeekOrigin::End, &end), S_OK);
    // The line inside the inner bag makes the save fail two bags deep, behind points that can be
    // saved. The stream already holds another geometry, so the bag has to go back to the old size
    // and position, not to an empty stream.
    EXPECT_EQ(outer->Save(stream.Get(), false), E_FAIL);
    EXPECT_EQ(stream->Stat(&after, 0), S_OK);
    EXPECT_EQ(stream->Seek(0, SeekOrigin::Current, &position), S_OK);
    EXPECT_EQ(after.size, before.size);
    EXPECT_EQ(position, end);
}

// On its own, a geometry takes a clean end for an empty one.
TEST(GeometryBag, MissesAMemberThatTheStreamNoLongerHolds) {
    const ByteList bytes = RecordOf(*BagOf({"POINT (1 2)"}));
    const size_t head = sizeof(int16_t) + sizeof(int32_t) + 2 * kSavedNull.size();  // up to the bytes of the point
    const ByteList cut(bytes.begin(), bytes.begin() + head);
    // The cut falls exactly where the member would begin. A point that finds nothing there answers
    // S_FALSE, which counts as success. If the bag passed that on, a lost member would come in as
    // an empty one.
    EXPECT_EQ(LoadRecord(*Create<GeometryBag>(), cut), E_FAIL);
    EXPECT_EQ(LoadRecord(*Create<Point>(), {}), S_FALSE);
}

TEST(GeometryBag, ComesBackFromStreamsAndBuffers) {
    const auto bag = BagOf(
        {"POINT (1 2)", "LINESTRING (0 0, 0 1, 1 1)", "LINESTRING EMPTY", "POLYGON EMPTY", "MULTIPOINT (1 2, 3 4)"});
    const Texts texts = TextsOf(*bag);
    ComPtr<IClone> loaded = LoadObject<IClone>(*StreamOf(SavedBytes(bag->This())));
    EXPECT_EQ(TextsOf(*Own<GeometryBag>(loaded)), texts);
    VARIANT_BOOL equal = VARIANT_FALSE;
    EXPECT_EQ(bag->IsEqual(loaded.Get(), &equal), S_OK);

    Query<ITopologicalOperator2>(bag->All()[1])->PutIsKnownSimple(VARIANT_TRUE);  // or it has no such form
    uint32_t size = 0, read = 0;
    ASSERT_EQ(bag->QueryWkbSize(&size), S_OK);
    std::vector<uint8_t> wkb(size);
    EXPECT_EQ(bag->WriteWkb(&size, wkb.data()), S_OK);
    const auto fromWkb = Create<GeometryBag>();
    EXPECT_EQ(fromWkb->ReadWkb(&read, wkb.data()), S_OK);
    EXPECT_EQ(read, wkb.size());
    EXPECT_EQ(TextsOf(*fromWkb), texts);

    int64_t needed = 0, used = 0;
    // Without a buffer the call answers the number of bytes needed. A buffer that is 4 bytes short
    // is refused below.
    EXPECT_EQ(bag->ExportBagShape(0, 0, nullptr, &needed), S_OK);
    std::vector<uint8_t> shape(static_cast<size_t>(needed));
    EXPECT_EQ(bag->ExportBagShape(0, needed - 4, shape.data(), &used), E_INVALIDARG);
    EXPECT_EQ(bag->ExportBagShape(0, needed, shape.data(), &used), S_OK);
    const auto fromShape = Create<GeometryBag>();
    EXPECT_EQ(fromShape->ImportBagShape(0, needed, shape.data(), &used), S_OK);
    EXPECT_EQ(TextsOf(*fromShape), texts);
    // Some of these cuts fall between two members and must be refused too, so running out of bytes
    // cannot count as the end of the list. The first round starts with five members from the
    // import above: a failed import leaves the bag empty and doesn't bring the old ones back.
    for (int64_t cut = 1; cut < needed; ++cut) {
        EXPECT_EQ(fromShape->ImportBagShape(0, cut, shape.data(), &used), E_INVALIDARG) << cut;
        EXPECT_TRUE(fromShape->All().empty());
    }
}

// Envelopes cannot be turned.
TEST(GeometryBag, ChangesAllMembersOrNone) {
    const auto bag = BagOf({"POINT (1 2)", "LINESTRING (0 0, 0 1)"});
    const Texts before = TextsOf(*bag);
    Check(bag->AddGeometry(Create<Envelope>(WKSEnvelope{0, 0, 1, 1})->This(), nullptr, nullptr));
    // The point and the line come before the envelope, so they may have turned by the time it
    // refuses. They have to be turned back.
    EXPECT_EQ(bag->Rotate(Create<Point>(WKSPoint{0, 0}).Get(), 1), GEOMETRY_E_ENVELOPE_ROTATION);
    Check(bag->RemoveGeometries(2, 1));
    EXPECT_EQ(TextsOf(*bag), before);

    // The same object now stands at 0 and 2. Moved once per place it would end at x = 3 instead of
    // 2.
    Check(bag->AddGeometry(bag->All()[0].Get(), nullptr, nullptr));
    EXPECT_EQ(bag->Move(1, 0), S_OK);
    EXPECT_EQ(TextsOf(*bag), (Texts{"POINT (2 2)", "LINESTRING (1 0, 1 1)", "POINT (2 2)"}))
        << "once, though twice here";

    // Somebody has taken a cable to where the map of its bag has no place for it.
    const auto globe = Create<GeometryBag>(Reference(4326).Get());
    const auto cable = Create<Line>(LineCore{{9, 50}, {10, 50}});
    Check(globe->AddGeometry(Query<IGeometry>(cable).Get(), nullptr, nullptr));
    Check(cable->PutSpatialReference(Reference(25832).Get()));
    Check(cable->Move(1e30, 0));
    // The copy needs the cable in 4326, and an x of about 1e30 metres has no position there. This
    // has to come out before the bag gives up its own three members.
    EXPECT_EQ(bag->Assign(globe.Get()), GEOMETRY_E_EMPTY);
    EXPECT_EQ(bag->All().size(), 3u);
}

// From above, a wall has no area, and an outline that runs counter-clockwise a negative one.
TEST(GeometryBag, HasItsCentroidAmongItsMembers) {
    const auto bag = BagOf({"POLYGON ((0 0, 0 8, 10 8, 10 0, 0 0))", "POLYGON ((0 0, 0 0, 10 0, 10 0, 0 0))",
                            "POLYGON ((10 0, 20 0, 20 8, 10 8, 10 0))"});
    ComPtr<IPoint> centroid;
    ASSERT_EQ(bag->GetCentroid(centroid.Receive()), S_OK);
    // Weights are areas without their sign: (80 * 5 + 80 * 15) / 160 = 10. With signs, 80 and -80
    // would cancel out and leave nothing to divide by. The wall weighs 0 and must not disturb the
    // sum.
    EXPECT_EQ(ToText(centroid), "POINT (10 4)");
}

TEST(GeometryBag, DividesCurvesByLength) {
    const auto line = FromText("LINESTRING (0 0, 10 0)");
    const struct {
        const char* name;
        double separation;
        CurveDivision division;
        Texts pieces;
    } cases[] = {
        {"cut segments", 3, CurveDivision::CutSegments, {"LINESTRING (0 0, 3 0, 6 0, 9 0, 10 0)"}},
        {"paths", 5, CurveDivision::OnePathPerPiece, {"MULTILINESTRING ((0 0, 5 0), (5 0, 10 0))"}},
        {"polylines",
         4,
         CurveDivision::OnePolylinePerPiece,
         {"LINESTRING (0 0, 4 0)", "LINESTRING (4 0, 8 0)", "LINESTRING (8 0, 10 0)"}},
    };
    // One bag serves all cases, so each division must replace the pieces of the one before. A
    // remainder makes a shorter last piece, as in 4 + 4 + 2, and an even split such as 5 + 5
    // leaves no empty one behind.
    const auto bag = Create<GeometryBag>();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(bag->DivideCurveByLength(Query<ICurve>(line).Get(), c.separation, VARIANT_FALSE, c.division), S_OK);
        EXPECT_EQ(TextsOf(*bag), c.pieces);
    }
    // The length is 8, so the cut is at 4. The doubled end adds a segment of length 0, which stays
    // with the last piece instead of getting lost or making a third.
    const auto track = FromText("LINESTRING (0 0, 8 0, 8 0)");  // whose last fix is doubled
    EXPECT_EQ(bag->DivideCurveIntoEqualParts(Query<ICurve>(track).Get(), 2, CurveDivision::OnePolylinePerPiece), S_OK);
    EXPECT_EQ(TextsOf(*bag), (Texts{"LINESTRING (0 0, 4 0)", "LINESTRING (4 0, 8 0, 8 0)"}));
    // No number of steps of length 0 gets to the end of the line, so this is refused. The two
    // pieces from the call before are gone all the same.
    EXPECT_EQ(bag->DivideCurveByLength(Query<ICurve>(line).Get(), 0, VARIANT_FALSE, CurveDivision::CutSegments),
              GEOMETRY_E_TOO_SMALL);
    EXPECT_TRUE(bag->All().empty());
}

TEST(GeometryBag, KeepsRelatedMembersAndNumbersThePairsAnew) {
    const auto bag = BagOf({"POINT (0 0)", "POINT (1 1)", "POINT (2 2)", "POINT (3 3)"});
    // With the bag on the left, the pairs name members 2 and 0. Those stay in bag order, whatever
    // the order of the pairs, and old number 2 becomes 1, so {2, 5} turns into {1, 5}. The right
    // numbers belong to the other bag and stay, and the pairs come out sorted.
    const auto pairs = Create<RelationResult>(std::vector<RelationPair>{{2, 0}, {0, 1}, {2, 5}});
    EXPECT_EQ(bag->KeepRelatedElements(pairs.Get(), VARIANT_TRUE), S_OK);
    EXPECT_EQ(TextsOf(*bag), (Texts{"POINT (0 0)", "POINT (2 2)"}));
    EXPECT_EQ(PairsOf(*pairs), (std::vector<RelationPair>{{0, 1}, {1, 0}, {1, 5}}));
}

TEST(RelationResult, SortsWhatCallersHavePut) {
    const auto result = Create<RelationResult>();
    const RelationPair pairs[] = {{3, 1}, {1, 2}, {1, 1}};
    EXPECT_EQ(result->SetPairs(3, pairs), S_OK);
    // Pairs with the same left number are ordered by the right one: {1, 1} comes before {1, 2},
    // although it was put in later.
    EXPECT_EQ(result->SortByLeft(), S_OK);
    EXPECT_EQ(PairsOf(*result), (std::vector<RelationPair>{{1, 1}, {1, 2}, {3, 1}}));
}

TEST(RelationResult, CombinesSetsInAnyOrder) {
    const auto result = [](std::vector<RelationPair> pairs) { return Create<RelationResult>(std::move(pairs)); };
    // Neither list is sorted, so an operation that merges them in step has to sort both first.
    // They share {0, 2}, which the union must hold once: 3 + 2 - 1 = 4 pairs.
    const std::vector<RelationPair> left{{1, 1}, {0, 1}, {0, 2}}, right{{2, 0}, {0, 2}};
    const struct {
        const char* name;
        HRESULT (RelationResult::*combine)(IRelationResult*);
        std::vector<RelationPair> combined;
    } cases[] = {
        {"subtract", &RelationResult::Subtract, {{0, 1}, {1, 1}}},
        {"intersect", &RelationResult::Intersect, {{0, 2}}},
        {"union", &RelationResult::Union, {{0, 1}, {0, 2}, {1, 1}, {2, 0}}},
    };
    for (const auto& c : cases) {
        // The operation changes the left result in place, so each case starts from new ones.
        const auto a = result(left), b = result(right);
        EXPECT_EQ((a.Get()->*c.combine)(b.Get()), S_OK);
        EXPECT_EQ(PairsOf(*a), c.combined) << c.name;
    }
}

}  // namespace ZEPH
