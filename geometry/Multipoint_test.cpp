/*
 * Checks that a multipoint looks the same from outside whether its vertices are held as plain
 * arrays or as point objects that callers have taken out. The first test follows one point object
 * through edits, moves, sharing and cloning. The second applies the same random changes to two
 * multipoints, takes every point object out of just one of them, and compares return codes and
 * serialized bytes after each step. Small helpers build multipoints and read their places back.
 */
#include "geometry/Multipoint.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "geometry/Envelope.h"
#include "geometry/Point.h"

namespace ZEPH {

static ComPtr<Multipoint> MultipointOf(const std::vector<WKSPoint>& places) {
    auto multipoint = Create<Multipoint>();
    multipoint->SetWKSPoints(static_cast<int32_t>(places.size()), places.data());
    return multipoint;
}

static std::vector<WKSPoint> PlacesOf(Multipoint& multipoint) {
    std::vector<WKSPoint> places(multipoint.Points().Count());
    multipoint.QueryWKSPoints(0, static_cast<int32_t>(places.size()), places.data());
    return places;
}

static ComPtr<IPoint> PointAt(Multipoint& multipoint, int32_t index) {
    ComPtr<IPoint> point;
    EXPECT_EQ(multipoint.GetPoint(index, point.Receive()), S_OK);
    return point;
}

TEST(Multipoint, PointObjectsAreItsVertices) {
    const auto multipoint = MultipointOf({{0, 0}, {1, 1}, {2, 2}});
    const ComPtr<IPoint> point = PointAt(*multipoint, 1);
    // While a point object is held, asking for the same index again must give the same object and
    // not a fresh copy.
    EXPECT_EQ(PointAt(*multipoint, 1).Get(), point.Get());

    WKSEnvelope extent;
    // The extent is read once before the point moves, so a remembered extent would show up in the
    // second reading, after GeometriesChanged.
    multipoint->QueryWKSEnvelope(&extent);
    point->PutCoords(5, 7);
    EXPECT_EQ(PlacesOf(*multipoint), (std::vector<WKSPoint>{{0, 0}, {5, 7}, {2, 2}}));
    multipoint->GeometriesChanged();
    multipoint->QueryWKSEnvelope(&extent);
    EXPECT_EQ(extent, (WKSEnvelope{0, 0, 5, 7}));
    multipoint->Move(1, 1);
    // The move must reach the held object too: (5, 7) moved by (1, 1) is (6, 8).
    EXPECT_EQ(PositionOf(point.Get()), (WKSPoint{6, 8}));

    const auto sharing = Create<Multipoint>();
    // This multipoint shares the point objects, while the clone made below has its own. After the
    // point goes to (9, 9), the first follows and the clone still shows (6, 8).
    sharing->SetPointCollection(multipoint.Get());
    ComPtr<IClone> copy;
    multipoint->Clone(copy.Receive());
    point->PutCoords(9, 9);
    EXPECT_EQ(PlacesOf(*sharing)[1], (WKSPoint{9, 9}));
    EXPECT_EQ(PlacesOf(*Own<Multipoint>(copy))[1], (WKSPoint{6, 8}));

    EXPECT_EQ(multipoint->SetPointCollection(multipoint.Get()), S_OK);   // its own points come back
    EXPECT_EQ(PointAt(*multipoint, 1).Get(), point.Get());
}

// Everything that programs can see of a multipoint.
static std::vector<uint8_t> StateOf(Multipoint& multipoint) {
    int64_t size = 0;
    multipoint.GeometriesChanged();
    // The first call has no buffer and only asks for the size; the second fills a buffer of
    // exactly that size.
    EXPECT_EQ(multipoint.WriteShapeEx(0, 0, nullptr, &size), S_OK);
    std::vector<uint8_t> state(static_cast<size_t>(size));
    EXPECT_EQ(multipoint.WriteShapeEx(0, size, state.data(), &size), S_OK);
    return state;
}

TEST(Multipoint, ArraysAndPointObjectsAreTheSameToCallers) {
    // The fixed seed repeats the same sequence on each run, so the round and step printed by a
    // failure can be reached again.
    std::mt19937 random(5);
    const auto upTo = [&](int32_t most) { return std::uniform_int_distribution<int32_t>(0, most)(random); };
    // One number in ten is missing; the others are whole numbers from -4 to 4. So few values make
    // repeated places and missing attributes common.
    const auto number = [&] { return upTo(9) == 0 ? kNoValue : upTo(8) - 4.0; };
    const auto record = [&] { return VertexRecord{number(), number(), number(), number(), upTo(2)}; };
    const auto pointOf = [](const VertexRecord& r) {
        auto point = Create<Point>(WKSPoint{r.x, r.y});
        const VertexAttributeRecord attributes{.z = r.z, .m = r.m, .id = r.id};
        point->PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes);
        return point;
    };
    for (int round = 0; round < 300; ++round) {
        const auto plain = Create<Multipoint>(), watched = Create<Multipoint>();
        std::vector<ComPtr<IPoint>> held;                      // all points of `watched`: its arrays say nothing
        for (int step = 0; step < 12; ++step) {
            int32_t count = 0;
            plain->PointCount(&count);
            // Runs from -1 to count, so with 3 points it can be -1 to 3, and calls with an index
            // outside the points are compared as well. The number of records stays within the
            // three made below.
            const int32_t at = upTo(count + 1) - 1, some = upTo(3);
            const VertexRecord records[] = {record(), record(), record()};
            const uint32_t mask = static_cast<uint32_t>(upTo(15)) << 4;
            const VertexAttributeType type = kVertexAttributes[upTo(2)];
            const double a = number(), b = number();
            // Random values are drawn before this table and captured, so both multipoints get the
            // same arguments. Drawing inside a change would give each its own. Insertion is listed
            // twice and so is twice as likely as any other change.
            const std::function<HRESULT(Multipoint&)> changes[] = {
                [&](Multipoint& m) { return m.InsertVertexRecords(at, some, records); },
                [&](Multipoint& m) { return m.InsertVertexRecords(at, some, records); },
                [&](Multipoint& m) { return m.RemovePoints(at, some); },
                [&](Multipoint& m) { return m.UpdatePoint(at, pointOf(records[0]).Get()); },
                [&](Multipoint& m) { return m.AddPoint(pointOf(records[0]).Get(), nullptr, nullptr); },
                [&](Multipoint& m) { return m.PutAttributeAwareness(mask); },
                [&](Multipoint& m) { return m.PutVertexAttributeAt(at, type, a); },
                [&](Multipoint& m) { return m.ClearAttributeValues(type); },
                [&](Multipoint& m) { return m.OffsetAttribute(type, a); },
                [&](Multipoint& m) { return m.Move(a, b); },
                [&](Multipoint& m) { return m.Move3D(1, 2, 3); },
                [&](Multipoint& m) { return m.Scale(Create<Point>(WKSPoint{1, 2}).Get(), 2, 3); },
                [&](Multipoint& m) { return m.Simplify(); },
                [&](Multipoint& m) { return m.Clip(Create<Envelope>(WKSEnvelope{-9, -9, 9, 9}).Get()); },
                [&](Multipoint& m) { return m.SetPointCollection(&m); },
            };
            const auto& change = changes[upTo(std::size(changes) - 1)];
            // Failures must agree as well as successes. ASSERT stops at the first difference,
            // since all later steps would build on it.
            ASSERT_EQ(change(*plain), change(*watched));
            ASSERT_EQ(StateOf(*plain), StateOf(*watched)) << round << ", " << step;

            plain->PointCount(&count);
            held.resize(static_cast<size_t>(count));
            // Changes can add and remove vertices, so the objects are fetched anew after every
            // step. Holding them keeps them alive into the next change.
            for (int32_t i = 0; i < count; ++i) held[static_cast<size_t>(i)] = PointAt(*watched, i);
        }
    }
}

}  // namespace ZEPH
