/*
 * Walks through the enumerators of splits and found points, some built by hand and one that a line
 * returns from a search. The tests pin down the two orders of splits, what happens beyond either
 * end, and what a clone shares with its source.
 */
#include "geometry/enumerators/CurvePointEnumerators.h"

#include <gtest/gtest.h>

#include "geometry/segments/Line.h"

namespace ZEPH {

TEST(PositionEnumerator, SplitsComeInTwoOrders) {
    std::vector<SplitPoint> positions;
    // In the order of the splits; by vertex they come as (0, 1), (0, 3), (1, 2).
    for (const auto& [part, vertex] : {std::pair{1, 2}, {0, 3}, {0, 1}}) {
        positions.push_back({.point = Create<Point>(WKSPoint{1.0 * part, 1.0 * vertex}),
                             .part = part,
                             .vertex = vertex,
                             .distance = 10.0 * vertex});
    }
    const auto walk = EnumerateSplitPoints(positions);
    // Takes any of the four stepping methods and packs the answer into one number: part 1, vertex
    // 2 becomes 12, and a step to nowhere -1. The point must be set exactly when the step
    // succeeds.
    const auto step = [&](auto method) {
        ComPtr<IPoint> point;
        int32_t part = -9, vertex = -9;
        const HRESULT result = ((*walk).*method)(point.Receive(), &part, &vertex);
        EXPECT_EQ(result == S_OK, static_cast<bool>(point));
        return result == S_OK ? 10 * part + vertex : -1;
    };
    for (const int expected : {1, 3, 12, -1, -1}) EXPECT_EQ(step(&IEnumSplitPoint::Next), expected);
    // The index runs on past the end: the failed steps left it at 4, so the first step back
    // reaches 3, where there is still nothing.
    for (const int expected : {-1, 12, 3}) EXPECT_EQ(step(&IEnumSplitPoint::Previous), expected);  // two too far

    VARIANT_BOOL answer;
    double distance;
    EXPECT_EQ(walk->IsLastInPart(&answer), S_OK);
    walk->Reset();
    EXPECT_EQ(step(&IEnumSplitPoint::NextSplitPoint), 12);
    walk->GetDistance(&distance);
    // The first split has vertex 2 and so distance 20; the first by vertex would give 10.
    EXPECT_EQ(distance, 20);

    // No vertex 99 exists, but only the part counts. The next step then returns the position
    // found.
    EXPECT_EQ(walk->SetAt(1, 99), S_OK);
    EXPECT_EQ(step(&IEnumSplitPoint::Next), 12);
    EXPECT_EQ(walk->SetAt(5, 0), S_FALSE);
    walk->SetAt(0, 0);
    int32_t vertex;
    // Part 0 has just the vertices 1 and 3, so the third step starts over.
    for (const int32_t expected : {1, 3, 1}) {  // round and round
        ComPtr<IPoint> point;
        EXPECT_EQ(walk->NextInPart(point.Receive(), &vertex), S_OK);
        EXPECT_EQ(vertex, expected);
    }
    EXPECT_EQ(walk->QueryNext(Create<Point>().Get(), nullptr, &vertex), E_POINTER);
    EXPECT_EQ(EnumerateSplitPoints({})->Reset(), S_FALSE);
}

TEST(PositionEnumerator, ClonesGoOnAloneAndSharePoints) {
    const auto second = Create<Point>(WKSPoint{2, 2});
    auto walk = EnumerateFoundPoints({{.point = Create<Point>(WKSPoint{1, 1})}, {.point = second, .distanceAlong = 7}});
    ComPtr<IEnumVertex> clone;
    EXPECT_EQ(walk->Skip(1), S_OK);
    ASSERT_EQ(walk->Clone(clone.Receive()), S_OK);
    // From here on walk is the clone. One more step leads it to the second point, so it has taken
    // over the position.
    walk = Query<IEnumPointAndDistance>(clone);

    double distance;
    EXPECT_EQ(walk->Skip(1), S_OK);
    EXPECT_EQ(walk->GetDistanceAlong(&distance), S_OK);
    EXPECT_EQ(distance, 7);
    EXPECT_EQ(walk->PutX(5), S_OK);
    // The change made through the clone reaches the point that was put into the original.
    EXPECT_EQ(second->Position(), (WKSPoint{5, 2}));
    EXPECT_EQ(walk->Skip(1), S_FALSE);
    EXPECT_EQ(walk->PutX(6), S_FALSE);
}

TEST(PositionEnumerator, NearestPositionsOfALine) {
    const auto line = Create<Line>(LineCore{{0, 0}, {10, 0}});
    const auto query = Create<Point>(WKSPoint{3, -4});
    ComPtr<IEnumPointAndDistance> found;
    double distance;
    // The nearest point is (3, 0), 4 away. A limit of 3.9 finds nothing and still succeeds,
    // without an enumerator; a limit of exactly 4 includes it.
    EXPECT_EQ(line->QueryPointsAndDistances(0, 3.9, query.Get(), VARIANT_FALSE, &distance, found.Receive()), S_OK);
    EXPECT_FALSE(found);
    ASSERT_EQ(line->QueryPointsAndDistances(0, 4, query.Get(), VARIANT_FALSE, &distance, found.Receive()), S_OK);
    EXPECT_EQ(distance, 4);
    const auto point = Create<Point>();
    int32_t part, segment;
    VARIANT_BOOL right;
    EXPECT_EQ(found->QueryNext(point.Get(), &part, &segment), S_OK);
    EXPECT_EQ(point->Position(), (WKSPoint{3, 0}));
    EXPECT_EQ(found->IsRightSide(&right), S_OK);
    EXPECT_EQ(found->QueryNext(point.Get(), &part, &segment), S_FALSE);
    // A query past the end empties the caller's point, so that the last result does not linger.
    EXPECT_TRUE(IsEmpty(point->Position()));
}

}  // namespace ZEPH
