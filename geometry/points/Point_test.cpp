#include "geometry/points/Point.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "geometry/formats/TestBytes.h"
#include "math/base/Numbers.h"

namespace ZEPH {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(Point, EmptinessFollowsTheCoordinates) {
    const auto point = Create<Point>();
    double x, y;
    EXPECT_EQ(point->QueryCoords(&x, &y), GEOMETRY_E_EMPTY);
    EXPECT_TRUE(x != x && y != y);
    point->PutX(5);
    EXPECT_EQ(point->QueryCoords(&x, &y), S_OK);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(y, 0);
    point->PutCoords(1, kNaN);
    VARIANT_BOOL empty;
    EXPECT_EQ(point->IsEmpty(&empty), S_OK);
    point->PutY(2);
    EXPECT_EQ(point->IsEmpty(&empty), S_FALSE);
    EXPECT_EQ(point->Position(), (WKSPoint{1, 2}));
}

TEST(Point, ValuesAndAwarenessAreIndependent) {
    const auto point = Create<Point>(WKSPoint{0, 0});
    VARIANT_BOOL aware;
    double z;
    EXPECT_EQ(point->PutZ(5), S_OK);
    EXPECT_EQ(point->GetZAware(&aware), S_FALSE);
    EXPECT_EQ(point->ClearZs(), GEOMETRY_E_NOT_Z_AWARE);
    point->GetZ(&z);
    EXPECT_EQ(z, 5);
    point->PutZAware(VARIANT_TRUE);
    point->SetEmpty();
    EXPECT_EQ(point->GetZAware(&aware), S_OK);
    EXPECT_FALSE(HasValue(point->Attributes().z));
    EXPECT_EQ(point->PutAttributeAwareness(0x1FF), E_INVALIDARG);

    int32_t id;
    point->PutCoords(0, 0);
    const std::pair<double, int32_t> ids[] = {{2.9, 2}, {-2.9, -2}, {1e300, INT32_MIN}};
    for (const auto& [value, expected] : ids) {
        point->PutVertexAttribute(kVertexID, value);
        point->GetID(&id);
        EXPECT_EQ(id, expected);
    }
    EXPECT_EQ(point->GetVertexAttribute(VertexAttributeType{32}, &z), S_OK);
    EXPECT_FALSE(HasValue(z)) << "an unknown attribute is not the ID";
}

TEST(Point, TellsOfChangesAndSpendsMemoryOnlyOnAttributes) {
    const auto empty = Create<Point>();
    empty->PutZAware(VARIANT_TRUE);
    const struct {
        const char* name;
        std::function<HRESULT(Point&)> step;
        bool changed;
        uint64_t memory;
    } steps[] = {
        {"no height over none", [](Point& p) { return p.PutZ(kNaN); }, false, 316},
        {"a height", [](Point& p) { return p.PutZ(5); }, true, 364},
        {"and none again", [](Point& p) { return p.PutZ(kNaN); }, true, 316},
        {"bits of no attribute", [](Point& p) { return p.PutAttributeAwareness(0x2F); }, false, 316},
        {"awareness", [](Point& p) { return p.PutZAware(VARIANT_TRUE); }, false, 364},
        {"what an empty point shows", [&](Point& p) { return p.CopyCommonAttributes(empty.Get()); }, true, 364},
        {"emptied, it stays aware", [](Point& p) { return p.SetEmpty(); }, true, 364},
        {"an empty source gives no awareness", [&](Point& p) { return p.Assign(empty.Get()); }, true, 316},
    };
    const auto point = Create<Point>(WKSPoint{1, 2});
    for (const auto& [name, step, changed, memory] : steps) {
        VARIANT_BOOL flag;
        uint64_t bytes;
        point->PutChangedFlag(VARIANT_FALSE);
        EXPECT_EQ(step(*point), S_OK) << name;
        point->GetChangedFlag(&flag);
        point->EstimateMemory(VARIANT_TRUE, 0, &bytes);
        EXPECT_EQ(flag, ToVariantBool(changed)) << name;
        EXPECT_EQ(bytes, memory) << name;
    }
}

TEST(Point, ShapeBuffersComeBackAndSurviveAnyCut) {
    const struct {
        const char* name;
        uint32_t awareness, exportFlags;
        ByteList bytes;
    } cases[] = {
        {"plain", 0, 0, Bytes(1, 1.5, -2.)},
        {"Z", kVertexZ, 0, Bytes(9, 1.5, -2., 7.)},
        {"Z and M", kVertexZ | kVertexM, 0, Bytes(11, 1.5, -2., 7., kNoData)},
        {"M as NaN", kVertexM, ShapeExportKeepNaN, Bytes(21, 1.5, -2., kNoValue)},
        {"ID alone", kVertexID, 0, Bytes(0x10000034, 1.5, -2., -3)},
        {"all", kAllVertexAttributes, 0, Bytes(0xD0000034, 1.5, -2., 7., kNoData, -3)},
        {"Z left out", kVertexZ | kVertexM, ShapeExportWithoutZs, Bytes(21, 1.5, -2., kNoData)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const VertexAttributeRecord attributes{.z = 7, .id = -3, .presence = static_cast<uint8_t>(c.awareness)};
        const auto point = Create<Point>(WKSPoint{1.5, -2}, attributes, nullptr), back = Create<Point>();
        EXPECT_EQ(ShapeOf(*point, c.exportFlags), c.bytes);
        uint32_t type, modifiers;
        point->QueryShapeType(&type, &modifiers);
        EXPECT_EQ(Bytes(type | modifiers), ByteList(c.bytes.begin(), c.bytes.begin() + 4));

        ASSERT_EQ(ReadShapeOf(*back, c.bytes), S_OK);
        EXPECT_FALSE(HasValue(back->Attributes().m));
        EXPECT_EQ(ShapeOf(*back, c.exportFlags), c.bytes);
        for (size_t cut = 0; cut < c.bytes.size(); ++cut) {
            EXPECT_EQ(ReadShapeOf(*back, c.bytes, cut), E_INVALIDARG);
            EXPECT_TRUE(IsEmptyGeometry(*back->This()));
        }
    }
}

TEST(Point, OddShapeBuffers) {
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
        bool empty;
        uint32_t awareness;
    } cases[] = {
        {"no shape", Bytes(0), S_OK, true, kVertexID},
        {"no data", Bytes(1, kNoData, kNoData), S_OK, true, 0},
        {"x alone tells emptiness", Bytes(1, 3., kNaN), S_OK, false, 0},
        {"a modifier on a plain type", Bytes(0x80000001, 1., 2., 3.), GEOMETRY_E_WRONG_KIND, false, 0},
        {"curves", Bytes(0x20000034, 1., 2.), GEOMETRY_E_WRONG_KIND, false, 0},
        {"cut within the measure", Bytes(0xD0000034, 1., 2., 3., 4), E_INVALIDARG, true, kVertexZ},
    };
    for (const auto& c : cases) {
        const auto point = Create<Point>(WKSPoint{8, 8}, VertexAttributeRecord{.presence = kVertexID}, nullptr);
        EXPECT_EQ(ReadShapeOf(*point, c.bytes), c.result) << c.name;
        EXPECT_EQ(IsEmptyGeometry(*point->This()), c.empty) << c.name;
        EXPECT_EQ(point->Awareness(), c.awareness) << c.name;
    }
    ByteList tooSmall(10, 0xFF);
    EXPECT_EQ(Create<Point>()->WriteShapeEx(0, 10, tooSmall.data(), nullptr), E_INVALIDARG);
    EXPECT_EQ(tooSmall, Bytes(0) + ByteList(6, 0xFF));
}

TEST(Point, WellKnownBinaryInBothByteOrders) {
    const ByteList little = Bytes(uint8_t{1}, 1, 1., -2.);
    const ByteList big{0, 0, 0, 0, 1, 0x3F, 0xF0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0};
    const auto point = Create<Point>();
    uint32_t size;
    for (const ByteList& bytes : {little, big}) {
        EXPECT_EQ(point->ReadWkb(&size, bytes.data()), S_OK);
        EXPECT_EQ(WkbOf(*point), little);
    }
    EXPECT_EQ(point->ReadWkb(&size, Bytes(uint8_t{1}, 2).data()), E_FAIL);
    point->SetEmpty();  // whatever coordinates it hides
    EXPECT_EQ(WkbOf(*point), Bytes(uint8_t{1}, 1, kNoValue, kNoValue));
}

TEST(Point, Streams) {
    const ByteList shape = Bytes(20, 1, 3., 4.);  // with its size
    EXPECT_EQ(RecordOf(*Create<Point>(WKSPoint{3, 4})), Bytes(int16_t{2}) + shape + kSavedNull);
    const struct {
        const char* name;
        ByteList record;
        HRESULT result;
        double x;
        bool keepsReference;
    } cases[] = {
        {"as written", Bytes(int16_t{2}) + shape + kSavedNull, S_OK, 3, false},
        {"an old one", Bytes(int16_t{1}) + shape, S_OK, 3, true},
        {"a newer one", Bytes(int16_t{3}) + shape, E_FAIL, 8, true},
        {"the clean end of the stream", {}, S_FALSE, kNaN, true},
        {"too large for a point", Bytes(int16_t{2}, 81), E_FAIL, 8, true},
        {"cut within the shape", Bytes(int16_t{2}, 20, 1, 3.), E_INVALIDARG, 8, true},
        {"cut within the reference", Bytes(int16_t{2}) + shape + Bytes(0), E_FAIL, 8, true},
    };
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    for (const auto& c : cases) {
        const auto point = Create<Point>(WKSPoint{8, 8}, reference.Get());
        EXPECT_EQ(LoadRecord(*point, c.record), c.result) << c.name;
        EXPECT_EQ(CompareWithNaNLast(point->Position().x, c.x), 0) << c.name;
        EXPECT_EQ(SpatialReferenceOf(*point->This()) == reference, c.keepsReference) << c.name;
    }
}

TEST(Point, HitsWithinReach) {
    const struct {
        const char* name;
        WKSPoint query;
        double radius;
        uint32_t parts;
        double distance;
    } cases[] = {
        {"just within", {3, 4}, 5, HitVertex, 5},
        {"just beyond", {3, 4}, 4.9, HitVertex, -1},
        {"the very place", {0, 0}, 0, HitCentroid, 0},
        {"further than can be squared", {0, 1e200}, -1, HitBoundary, 1e200},
        {"no part that a point has", {0, 0}, -1, HitEndpoint, -1},
        {"from nowhere", kEmptyPoint, -1, HitVertex, -1},
    };
    const auto point = Create<Point>(WKSPoint{0, 0});
    for (const auto& c : cases) {
        const auto found = Create<Point>();
        double distance = -1;
        VARIANT_BOOL hit;
        const HRESULT result = point->HitTest(Create<Point>(c.query).Get(), c.radius, c.parts, found.Get(), &distance,
                                              nullptr, nullptr, nullptr, &hit);
        EXPECT_EQ(result, c.distance < 0 ? S_FALSE : S_OK) << c.name;
        EXPECT_EQ(distance, c.distance) << c.name;
        EXPECT_EQ(IsEmpty(found->Position()), !hit) << c.name;
    }
}

TEST(Point, EqualityComparesWhatBothKnow) {
    const auto flat = Create<Point>(WKSPoint{1, 1}), high = Create<Point>(*flat), higher = Create<Point>(*flat);
    high->PutZAware(VARIANT_TRUE);
    high->PutZ(5);
    higher->PutZAware(VARIANT_TRUE);
    higher->PutZ(7);
    VARIANT_BOOL equal;
    EXPECT_EQ(flat->IsEqual(high.Get(), &equal), S_OK);
    EXPECT_EQ(high->IsEqual(flat.Get(), &equal), S_OK);
    EXPECT_EQ(high->IsEqual(higher.Get(), &equal), S_FALSE);
    EXPECT_EQ(high->Equals(static_cast<IPoint*>(higher.Get()), &equal), S_OK);
    EXPECT_EQ(equal, VARIANT_TRUE);
}

TEST(Point, ComparesExactlyWithoutAGrid) {
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const auto point = Create<Point>(WKSPoint{1, 1}, reference.Get()), next = Create<Point>(WKSPoint{1.25, 1});
    int32_t order;
    EXPECT_EQ(point->Compare(next.Get(), &order), S_OK);
    EXPECT_EQ(order, -1);
    reference->PutXYOriginAndScale(0, 0, 2);
    point->Compare(next.Get(), &order);
    EXPECT_EQ(order, 0);
}

}  // namespace ZEPH
