#include "geometry/Envelope.h"

#include <gtest/gtest.h>

#include "geometry/Point.h"
#include "platform/foundation/Numbers.h"

namespace ZEPH {

static ComPtr<Envelope> Box(const WKSEnvelope& rectangle, ValueRange z, bool aware = true) {
    const auto envelope = Create<Envelope>(rectangle);
    envelope->PutZRange(z.min, z.max);
    envelope->PutZAware(ToVariantBool(aware));
    return envelope;
}

TEST(Envelope, RangesOfHeights) {
    const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    double depth;
    EXPECT_EQ(envelope->PutZMin(5), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_NOT_Z_AWARE);
    envelope->PutZAware(VARIANT_TRUE);
    EXPECT_EQ(envelope->GetDepth(&depth), S_OK);
    EXPECT_EQ(depth, 0);

    using Step = HRESULT (*)(Envelope&);
    const struct { const char* name; Step step; double min, max; } steps[] = {
        {"an end put below the other takes it along", [](Envelope& e) { return e.PutZMax(3); }, 3, 3},
        {"any order", [](Envelope& e) { return e.PutZRange(10, 0); }, 0, 10},
        {"ratio", [](Envelope& e) { return e.ExpandZ(0.5, VARIANT_TRUE); }, 2.5, 7.5},
        {"distance", [](Envelope& e) { return e.ExpandZ(2.5, VARIANT_FALSE); }, 0, 10},
        {"offset", [](Envelope& e) { return e.OffsetZ(1); }, 1, 11},
        {"no less than nothing", [](Envelope& e) { return e.ExpandZ(-6, VARIANT_FALSE); }, 6, 6},
        {"depth", [](Envelope& e) { return e.PutDepth(4); }, 4, 8},
    };
    for (const auto& [name, step, min, max] : steps) {
        EXPECT_EQ(step(*envelope), S_OK) << name;
        EXPECT_EQ(envelope->Range(kVertexZ).min, min) << name;
        EXPECT_EQ(envelope->Range(kVertexZ).max, max) << name;
    }
    envelope->SetEmpty();
    VARIANT_BOOL aware;
    EXPECT_EQ(envelope->GetZAware(&aware), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_MISSING_Z);
}

TEST(Envelope, UnionAndIntersection) {
    const WKSEnvelope left{0, 0, 4, 4}, right{3, 1, 9, 2};
    const struct { const char* name; ValueRange a, b; bool aware; ValueRange united, common; } cases[] = {
        {"overlapping heights", {0, 5}, {3, 9}, true, {0, 9}, {3, 5}},
        {"heights that only touch", {0, 5}, {5, 9}, true, {0, 9}, {}},
        {"flat land", {7, 7}, {7, 7}, true, {7, 7}, {7, 7}},
        {"only one is aware of heights", {0, 5}, {3, 9}, false, {0, 5}, {0, 5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto a = Box(left, c.a), b = Box(right, c.b, c.aware), common = Create<Envelope>(*a);
        EXPECT_EQ(a->Union(b.Get()), S_OK);
        EXPECT_EQ(a->Box(), (WKSEnvelopeZ{0, 0, c.united.min, 9, 4, c.united.max}));
        EXPECT_EQ(common->Intersect(b.Get()), S_OK);
        EXPECT_EQ(common->Rectangle(), (WKSEnvelope{3, 1, 4, 2}));
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).min, c.common.min), 0);
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).max, c.common.max), 0);
    }
    const auto envelope = Create<Envelope>(), other = Create<Envelope>(right);
    envelope->Union(other.Get());
    EXPECT_EQ(envelope->Rectangle(), right);
    envelope->Intersect(Create<Envelope>().Get());
    EXPECT_TRUE(IsEmpty(envelope->Rectangle()));
}

TEST(Envelope, CopiesAndEquality) {
    const auto envelope = Box({0, 0, 4, 4}, {1, 2});
    ComPtr<IClone> copy;
    ASSERT_EQ(envelope->Clone(copy.Receive()), S_OK);
    VARIANT_BOOL equal;
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    Own<Envelope>(copy)->PutZMax(5);
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_FALSE);
    Own<Envelope>(copy)->PutZAware(VARIANT_FALSE);
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    EXPECT_EQ(envelope->Assign(envelope.Get()), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{0, 0, 1, 4, 4, 2}));

    const auto point = Create<Point>(WKSPoint{7, 8});
    EXPECT_EQ(envelope->Assign(point.Get()), GEOMETRY_E_WRONG_KIND);
    ComPtr<IEnvelope> extent;
    ASSERT_EQ(point->GetEnvelope(extent.Receive()), S_OK);
    EXPECT_EQ(RectOf(extent.Get()), (WKSEnvelope{7, 8, 7, 8}));
}

}  // namespace ZEPH
