/*
 * Checks multipoints from the outside, by calling their interface methods and comparing positions,
 * result codes and point objects with expected values. The small helpers at the top build a
 * multipoint and read it back, and most tests run a table of cases, each on a fresh multipoint.
 * Two tests use random input instead: they compare two ways of storing or searching that have to
 * give the same answers, with fixed seeds so that a run can be repeated.
 */
#include "geometry/points/Multipoint.h"

#include <gtest/gtest.h>

#include <functional>
#include <numbers>
#include <random>

#include "geometry/points/Envelope.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Point.h"
#include "geometry/formats/TestBytes.h"
#include "spatialref/systems/GeographicCoordinateSystem.h"

namespace ZEPH {

// The multipoint has no spatial reference and no awareness; a test that needs them sets them
// afterwards.
static ComPtr<Multipoint> MultipointOf(const std::vector<WKSPoint>& positions) {
    auto multipoint = Create<Multipoint>();
    multipoint->SetWKSPoints(static_cast<int32_t>(positions.size()), positions.data());
    return multipoint;
}

// Reads all positions in their stored order. The array is sized from the store, so the query
// covers every vertex.
static std::vector<WKSPoint> PositionsOf(Multipoint& multipoint) {
    std::vector<WKSPoint> positions(multipoint.Points().Count());
    multipoint.QueryWKSPoints(0, static_cast<int32_t>(positions.size()), positions.data());
    return positions;
}

// The caller gets a counted reference. As long as it is held, the multipoint is in the state in
// which a point object can change a vertex from outside.
static ComPtr<IPoint> PointAt(Multipoint& multipoint, int32_t index) {
    ComPtr<IPoint> point;
    EXPECT_EQ(multipoint.GetPoint(index, point.Receive()), S_OK);
    return point;
}

// A point object handed out is a live view of its vertex: changes pass in both directions, other
// multipoints can share it, and only a clone is cut off from it.
TEST(Multipoint, PointObjectsAreItsVertices) {
    const auto multipoint = MultipointOf({{0, 0}, {1, 1}, {2, 2}});
    const ComPtr<IPoint> point = PointAt(*multipoint, 1);
    EXPECT_EQ(PointAt(*multipoint, 1).Get(), point.Get());

    WKSEnvelope extent;
    // Asked once before the change, so that an extent remembered from here would show up as wrong
    // below.
    multipoint->QueryWKSEnvelope(&extent);
    point->PutCoords(5, 7);
    multipoint->QueryWKSEnvelope(&extent);
    EXPECT_EQ(extent, (WKSEnvelope{0, 0, 5, 7})) << "though nobody has said that a point changed";
    EXPECT_EQ(PositionsOf(*multipoint), (std::vector<WKSPoint>{{0, 0}, {5, 7}, {2, 2}}));
    // The official notice has to be harmless too when the change has already been seen.
    multipoint->GeometriesChanged();
    multipoint->QueryWKSEnvelope(&extent);
    EXPECT_EQ(extent, (WKSEnvelope{0, 0, 5, 7}));
    multipoint->Move(1, 1);
    // The other direction: moving the multipoint by (1, 1) takes the held point from (5, 7) to (6,
    // 8).
    EXPECT_EQ(PositionOf(point.Get()), (WKSPoint{6, 8}));

    const auto sharing = Create<Multipoint>();
    // Passing a collection shares its point objects, while Clone copies them. After the point goes
    // to (9, 9), the sharing multipoint follows and the copy stays at (6, 8).
    sharing->SetPointCollection(multipoint.Get());
    ComPtr<IClone> copy;
    multipoint->Clone(copy.Receive());
    point->PutCoords(9, 9);
    EXPECT_EQ(PositionsOf(*sharing)[1], (WKSPoint{9, 9}));
    EXPECT_EQ(PositionsOf(*Own<Multipoint>(copy))[1], (WKSPoint{6, 8}));

    EXPECT_EQ(multipoint->SetPointCollection(multipoint.Get()), S_OK);  // its own points come back
    EXPECT_EQ(PointAt(*multipoint, 1).Get(), point.Get());
}

// Covers point objects that are asked for and let go at once: what was done to them must last, and
// they must not add to the estimated memory.
TEST(Multipoint, KeepsThePointObjectsThatNobodyElseHolds) {
    const auto multipoint = MultipointOf({{0, 0}, {1, 1}});
    uint64_t before = 0, bytes = 0;
    multipoint->EstimateMemory(VARIANT_TRUE, 0, &before);
    // The point is released at the end of this statement, so the new x has to outlive the caller's
    // reference.
    PointAt(*multipoint, 1)->PutX(5);
    multipoint->EstimateMemory(VARIANT_TRUE, 0, &bytes);
    // The 488 is also what remains after SetEmpty below, so the rest of the sum belongs to the two
    // points.
    EXPECT_EQ(before, 488u + 2 * 316 + 8 * sizeof(void*));
    EXPECT_EQ(bytes, before) << "asking for a point costs nothing";
    EXPECT_EQ(PositionsOf(*multipoint)[1], (WKSPoint{5, 1}));
    VARIANT_BOOL changed;
    // A point asked for again still reports its change, so this state is not lost with the
    // caller's reference either.
    Query<IGeometry3>(PointAt(*multipoint, 1))->GetChangedFlag(&changed);
    EXPECT_EQ(changed, VARIANT_TRUE);

    multipoint->SetEmpty();
    multipoint->EstimateMemory(VARIANT_TRUE, 0, &bytes);
    EXPECT_EQ(bytes, 488u) << "all memory is given back";
}

// Clipping into another multipoint copies the points and respects the settings of the result;
// clipping a multipoint itself keeps its point objects.
TEST(Multipoint, ClipsLeaveTheirResultWhatIsItsOwn) {
    const auto multipoint = MultipointOf({{0, 0}, {5, 5}, {1, 1}}), result = MultipointOf({{9, 9}});
    // The kept points (0, 0) and (1, 1) are corners of this window, so the test also shows that
    // the edge belongs to it.
    const auto window = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    // Held throughout, to tell by its address whether a result contains the object itself or a
    // copy.
    const ComPtr<IPoint> last = PointAt(*multipoint, 2);
    VARIANT_BOOL allowed;
    // Set before the clip, to see that the result keeps it when its points are replaced.
    result->PutAllowIndexing(VARIANT_TRUE);
    EXPECT_EQ(multipoint->QueryClipped(window.Get(), result->This()), S_OK);
    EXPECT_EQ(PositionsOf(*result), (std::vector<WKSPoint>{{0, 0}, {1, 1}}));
    EXPECT_NE(PointAt(*result, 1).Get(), last.Get());
    result->GetAllowIndexing(&allowed);
    EXPECT_EQ(allowed, VARIANT_TRUE);

    EXPECT_EQ(multipoint->Clip(window.Get()), S_OK);
    // The same object now stands at index 1 instead of 2, as (5, 5) before it is gone.
    EXPECT_EQ(PointAt(*multipoint, 1).Get(), last.Get());

    const auto single = Create<Point>(WKSPoint{1, 0.5});
    EXPECT_EQ(single->Clip(window.Get()), S_OK);
    EXPECT_EQ(single->Position(), (WKSPoint{1, 0.5})) << "on the edge, like those of a multipoint";
}

// Applies the same random changes to two multipoints, one whose point objects are mostly let go
// and one whose points are often held, and demands equal result codes and equal shapes after each
// step.
TEST(Multipoint, ArraysAndPointObjectsAreTheSameToCallers) {
    std::mt19937 random(5);
    const auto upTo = [&](int32_t most) { return std::uniform_int_distribution<int32_t>(0, most)(random); };
    // One value in ten is missing; the others are whole numbers from -4 to 4, few enough that
    // equal points come up often.
    const auto number = [&] { return upTo(9) == 0 ? kNoValue : upTo(8) - 4.0; };
    const auto record = [&] { return VertexRecord{number(), number(), number(), number(), upTo(2)}; };
    const auto pointOf = [](const VertexRecord& r) {
        // The point gets all attributes of the record at once, so that adding a point and
        // inserting a record start from the same data.
        auto point = Create<Point>(WKSPoint{r.x, r.y});
        const VertexAttributeRecord attributes{.z = r.z, .m = r.m, .id = r.id};
        point->PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes);
        return point;
    };
    for (int round = 0; round < 300; ++round) {
        const auto plain = Create<Multipoint>(), watched = Create<Multipoint>();
        std::vector<ComPtr<IPoint>> held;  // of `watched`: while they are all points, its arrays say nothing
        for (int step = 0; step < 12; ++step) {
            int32_t count = 0;
            plain->PointCount(&count);
            // The position runs from -1 to count, so calls just outside the list occur as well. At
            // most three points are asked for, which is the size of the records array below.
            const int32_t at = upTo(count + 1) - 1, some = upTo(3);
            const VertexRecord records[] = {record(), record(), record()};
            const uint32_t mask = static_cast<uint32_t>(upTo(15)) << 4;
            const VertexAttributeType type = kVertexAttributes[upTo(2)];
            // All random values are drawn before the change is chosen. Drawn inside a change, they
            // would differ between the two multipoints, as each change runs twice.
            const double a = number(), b = number();
            // clang-format off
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
                [&](Multipoint& m) { return count > 0 ? PointAt(m, 0)->PutCoords(a, 2) : S_OK; },
            };
            // clang-format on
            const auto& change = changes[upTo(std::size(changes) - 1)];
            // Failures are compared too: both must refuse the same call with the same code.
            ASSERT_EQ(change(*plain), change(*watched));
            // The shapes are compared as bytes; on a mismatch, the round and step tell where to
            // look.
            ASSERT_EQ(ShapeOf(*plain), ShapeOf(*watched)) << round << ", " << step;

            plain->PointCount(&count);
            // In two steps out of three all current points are held; otherwise all are released,
            // so that the next change meets a store whose points nobody outside holds.
            held.resize(upTo(2) > 0 ? static_cast<size_t>(count) : 0);  // or all points are let go
            for (size_t i = 0; i < held.size(); ++i) held[i] = PointAt(*watched, static_cast<int32_t>(i));
        }
    }
}

// Each call is made on the points 0, 1, 2. Calls that fail must leave exactly these, and those
// that succeed must give the listed order.
TEST(Multipoint, ListsKeepTheirPointsWhenACallFails) {
    VARIANT two{}, minusOne{};
    // The position before or after which a point is added comes as a VARIANT with a 32-bit
    // integer. A null pointer means that it was not given, and giving both is an error.
    two.vt = minusOne.vt = VT_I4;
    two.lVal = 2;
    // After -1 means before the first point: the list becomes 9, 0, 1, 2.
    minusOne.lVal = -1;
    const auto point = Create<Point>(WKSPoint{9, 9}), empty = Create<Point>();
    const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    // The same object twice is allowed. Replacing two points at index 0 by this pair gives 9, 9,
    // 1, 2.
    IPoint* const pair[] = {point.Get(), point.Get()};
    // The first entry alone could be added. Because the second is an envelope, the whole call has
    // to fail and the good point must not stay behind.
    IGeometry* const mixed[] = {pair[0], static_cast<IEnvelope3*>(envelope.Get())};
    const struct {
        const char* name;
        std::function<HRESULT(Multipoint&)> call;
        HRESULT result;
        // The x values expected afterwards are enough to tell all points apart. A count of -1
        // removes the rest from the index on, and an index of 3, just past the end, is still valid
        // for that and removes nothing.
        std::vector<double> xs;
    } cases[] = {
        {"before 2", [&](Multipoint& m) { return m.AddPoint(point.Get(), &two, nullptr); }, S_OK, {0, 1, 9, 2}},
        {"after 2", [&](Multipoint& m) { return m.AddPoint(point.Get(), nullptr, &two); }, S_OK, {0, 1, 2, 9}},
        {"after -1", [&](Multipoint& m) { return m.AddPoint(point.Get(), nullptr, &minusOne); }, S_OK, {9, 0, 1, 2}},
        {"both", [&](Multipoint& m) { return m.AddPoint(point.Get(), &two, &two); }, DISP_E_BADPARAMCOUNT, {0, 1, 2}},
        {"empty", [&](Multipoint& m) { return m.AddPoint(empty.Get(), nullptr, nullptr); }, S_OK, {0, 1, 2}},
        {"two for one", [&](Multipoint& m) { return m.ReplacePoints(0, 2, 1, pair); }, S_OK, {9, 9, 1, 2}},
        {"not all points", [&](Multipoint& m) { return m.AddGeometries(2, mixed); }, GEOMETRY_E_NOT_A_POINT, {0, 1, 2}},
        {"overflow", [&](Multipoint& m) { return m.RemovePoints(1, INT32_MAX); }, GEOMETRY_E_INDEX, {0, 1, 2}},
        {"negative", [&](Multipoint& m) { return m.SetPoints(-2, pair); }, GEOMETRY_E_INDEX, {0, 1, 2}},
        {"the rest", [&](Multipoint& m) { return m.RemovePoints(1, -1); }, S_OK, {0}},
        {"nothing left", [&](Multipoint& m) { return m.RemovePoints(3, -1); }, S_OK, {0, 1, 2}},
    };
    for (const auto& c : cases) {
        // Made anew for each case, so that no case depends on what the one before it did.
        const auto multipoint = MultipointOf({{0, 0}, {1, 1}, {2, 2}});
        EXPECT_EQ(c.call(*multipoint), c.result) << c.name;
        std::vector<double> xs;
        for (const WKSPoint& position : PositionsOf(*multipoint)) xs.push_back(position.x);
        EXPECT_EQ(xs, c.xs) << c.name;
    }
}

// Follows one walk through its list: its steps, its ends, changes made through it, and a list that
// shrinks while it is under way.
TEST(Multipoint, WalksChangeItsPoints) {
    const auto multipoint = MultipointOf({{0, 0}, {1, 1}, {2, 2}});
    ComPtr<IEnumVertex> walk;
    ASSERT_EQ(multipoint->GetEnumVertices(walk.Receive()), S_OK);
    // Takes the direction as a member pointer, so that Next and Previous share the checks. At
    // either end the vertex is -1 and the result S_FALSE.
    const auto step = [&](HRESULT (IEnumVertex::*direction)(IPoint**, int32_t*, int32_t*)) {
        ComPtr<IPoint> point;
        int32_t part, vertex;
        const HRESULT result = ((*walk).*direction)(point.Receive(), &part, &vertex);
        EXPECT_EQ(result, vertex < 0 ? S_FALSE : S_OK);
        EXPECT_EQ(part, 0) << "also at the ends";
        return vertex;
    };
    EXPECT_EQ(step(&IEnumVertex::Next), 0);
    EXPECT_EQ(step(&IEnumVertex::Next), 1);
    // Writes to the vertex returned last, index 1, and the extent below has to reach y = 7.
    EXPECT_EQ(walk->PutY(7), S_OK);
    // The multipoint is not Z aware, so the walk has to refuse a height rather than store it.
    EXPECT_EQ(walk->PutZ(7), GEOMETRY_E_NOT_Z_AWARE);
    WKSEnvelope extent;
    multipoint->QueryWKSEnvelope(&extent);
    EXPECT_EQ(extent, (WKSEnvelope{0, 0, 2, 7}));
    EXPECT_EQ(step(&IEnumVertex::Next), 2);
    EXPECT_EQ(step(&IEnumVertex::Next), -1);
    // After running past the end, the first step back returns the last vertex again.
    EXPECT_EQ(step(&IEnumVertex::Previous), 2);
    int32_t vertex;
    EXPECT_EQ(walk->QueryNextInPart(Create<Point>().Get(), &vertex), S_OK);
    EXPECT_EQ(vertex, 0) << "after the last comes the first";
    // Vertex 5 does not exist. The next step still gives 2, so neither this call nor the query
    // before it has moved the walk.
    EXPECT_EQ(walk->SetAt(0, 5), S_FALSE);
    EXPECT_EQ(step(&IEnumVertex::Next), 2);

    // Only vertex 0 remains while the walk stands at 2. Writing still answers S_OK, the first step
    // back finds nothing, and the second one arrives at 0.
    multipoint->RemovePoints(1, -1);  // under the walk's feet
    EXPECT_EQ(walk->PutX(5), S_OK);
    EXPECT_EQ(step(&IEnumVertex::Previous), -1);
    EXPECT_EQ(step(&IEnumVertex::Previous), 0);
}

// Asks the same questions with and without an index, or against a plain loop, and expects the same
// vertices in the same order.
TEST(Multipoint, AnIndexFindsWhatAWalkOverAllFinds) {
    std::mt19937 random(7);
    std::normal_distribution<double> spread(0, 100);
    std::vector<WKSPoint> positions(2000);
    for (WKSPoint& p : positions) p = {spread(random), spread(random)};
    // An empty point, which the index must neither return nor stumble over.
    positions[17] = {kNoValue, 3};
    // Two vertices at one place. The first round asks exactly there, so both ways have to settle
    // the tie alike.
    positions[1800] = positions[40];
    const auto multipoint = MultipointOf(positions), withoutIndex = MultipointOf(positions);
    multipoint->PutAllowIndexing(VARIANT_TRUE);
    for (int i = 0; i < 50; ++i) {
        // Later places are spread nine times wider in y than the points, so many lie well outside
        // the cloud.
        const auto place =
            i == 0 ? Create<Point>(positions[40]) : Create<Point>(WKSPoint{spread(random), 9 * spread(random)});
        std::pair<double, int32_t> nearest, expectedNearest;
        // Both searches have no limit of distance, and the distance is compared exactly along with
        // the index.
        for (const auto& [asked, answer] : {std::pair{multipoint, &nearest}, {withoutIndex, &expectedNearest}}) {
            EXPECT_EQ(asked->HitTest(place.Get(), -1, HitVertex, nullptr, &answer->first, nullptr, &answer->second,
                                     nullptr, nullptr),
                      S_OK);
        }
        EXPECT_EQ(nearest, expectedNearest);
        const WKSEnvelope window = EnvelopeOf({spread(random), spread(random)}, {spread(random), spread(random)});
        const auto query = Create<Envelope>(window);
        ComPtr<IEnumVertex> walk;
        ASSERT_EQ(multipoint->GetIndexedEnumVertices(static_cast<IEnvelope3*>(query.Get()), walk.Receive()), S_OK);
        std::vector<int32_t> expected, found;
        for (int32_t j = 0; j < 2000; ++j) {
            // Goes up by index, so the comparison below also demands that the walk returns its
            // finds in rising order.
            if (Contains(window, positions[static_cast<size_t>(j)])) expected.push_back(j);
        }
        const auto point = Create<Point>();
        // Here place counts the finds from 0, while vertex is the index in the whole multipoint.
        for (int32_t place, vertex; walk->QueryNext(point.Get(), &place, &vertex) == S_OK;) {
            EXPECT_EQ(static_cast<size_t>(place), found.size());
            found.push_back(vertex);
        }
        EXPECT_EQ(found, expected);
        ComPtr<IEnumVertex> again;
        int32_t first = -1;
        // The walk is at its end by now, yet its clone has to begin with the first find.
        EXPECT_EQ(walk->Clone(again.Receive()), S_OK);
        again->QueryNext(point.Get(), nullptr, &first);
        // Where the window holds no point, -1 is expected.
        EXPECT_EQ(first, expected.empty() ? -1 : expected[0]);
        int32_t count = 0;
        Query<IEnumGeometry>(walk)->Count(&count);
        EXPECT_EQ(static_cast<size_t>(count), found.size());
    }
}

// Each case checks the reason given by IsSimpleEx and then the points that Simplify leaves.
TEST(Multipoint, SimpleFormsHaveNoPointTwice) {
    // The values are x, y, height, measure and ID. The first three points share a position and
    // differ in height alone; the last has no x and so counts as empty.
    const VertexRecord low{1, 1, 1, 5, 0}, high{1, 1, 2, 5, 0}, flat{1, 1, kNoValue, 5, 0}, none{kNoValue, 1, 0, 0, 0};
    const struct {
        const char* name;
        uint32_t awareness;
        std::vector<VertexRecord> vertices;
        NonSimpleReason reason;
        // Three numbers for each remaining point, with -1 in place of a missing height so that the
        // lists can be compared. Where heights do not count, the first of the equal points stays
        // and keeps its height: high before low leaves 2.
        std::vector<double> xyzs;
        // clang-format off
    } cases[] = {
        {"sorted by x, then y", 0, {{2, 1, 0, 0, 0}, {1, 5, 0, 0, 0}, {1, 5, 0, 0, 0}, {1, 2, 0, 0, 0}},
         NonSimpleReason::DuplicatePoint, {1, 2, 0, 1, 5, 0, 2, 1, 0}},
        {"an empty point", 0, {none, low}, NonSimpleReason::EmptyPart, {1, 1, 1}},
        {"nothing but empty points", 0, {none, none}, NonSimpleReason::EmptyPart, {}},
        {"different heights", kVertexZ, {high, low, high}, NonSimpleReason::DuplicatePoint, {1, 1, 1, 1, 1, 2}},
        {"a missing height comes first", kVertexZ, {low, flat}, NonSimpleReason::None, {1, 1, -1, 1, 1, 1}},
        {"heights that do not count", kVertexM, {high, low}, NonSimpleReason::DuplicatePoint, {1, 1, 2}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto multipoint = Create<Multipoint>();
        // Set before the records, as it decides which attributes make points different.
        multipoint->PutAttributeAwareness(c.awareness);
        multipoint->SetVertexRecords(static_cast<int32_t>(c.vertices.size()), c.vertices.data());
        NonSimpleReason reason;
        VARIANT_BOOL isSimple;
        // The answer comes twice, as a flag and as a result code: S_FALSE means not simple.
        EXPECT_EQ(multipoint->IsSimpleEx(&reason, &isSimple), c.reason == NonSimpleReason::None ? S_OK : S_FALSE);
        EXPECT_EQ(reason, c.reason);
        // IsSimpleEx may just have recorded the multipoint as simple. Without this reset, Simplify
        // would return at once and its sorting would go untested.
        multipoint->PutIsKnownSimple(VARIANT_FALSE);
        EXPECT_EQ(multipoint->Simplify(), S_OK);
        EXPECT_EQ(multipoint->IsKnownSimple(&isSimple), S_OK);
        std::vector<double> xyzs;
        for (size_t i = 0; i < multipoint->Points().Count(); ++i) {
            const VertexRecord v = multipoint->Points().Vertices()[i];
            xyzs.insert(xyzs.end(), {v.x, v.y, HasValue(v.z) ? v.z : -1});
        }
        EXPECT_EQ(xyzs, c.xyzs);
    }
}

// Simplify remembers its success, so every change that can make points alike has to cancel that.
// Each case simplifies, changes and simplifies again, then counts the points.
TEST(Multipoint, IsLookedAtAgainOncePointsMayBeAlike) {
    using Change = HRESULT (*)(Multipoint&);
    const struct {
        const char* name;
        Change change;
        // Points left after the second Simplify. A count of 3 where 2 is expected means that the
        // change left the old state standing.
        size_t count;
    } cases[] = {
        {"moved", [](Multipoint& m) { return m.Move(1, 1); }, 3},
        {"without IDs", [](Multipoint& m) { return m.PutPointIDAware(VARIANT_FALSE); }, 2},
        {"with other IDs", [](Multipoint& m) { return m.PutVertexAttributeAt(1, kVertexID, 8); }, 2},
        {"read from a file",
         [](Multipoint& m) {
             int64_t read = 0;
             // This shape has no IDs, so its two points at (2, 2) are alike and one of them goes.
             const ByteList shape = ShapeOf(*MultipointOf({{1, 1}, {2, 2}, {2, 2}}));
             return m.ReadShapeEx(0, static_cast<int64_t>(shape.size()), shape.data(), &read);
         },
         2},
        {"brought together", [](Multipoint& m) { return m.Scale(PointAt(m, 0).Get(), 0, 0); }, 2},
    };
    for (const auto& c : cases) {
        const auto visits = Create<Multipoint>();
        // With IDs counting, the two records at (2, 2) differ by 7 and 8, and all three survive
        // the first Simplify. Giving index 1 the ID 8 makes it equal to the last one. Scaling by 0
        // puts all at (1, 1) with the IDs 7, 7, 8, which leaves two.
        visits->PutPointIDAware(VARIANT_TRUE);
        const VertexRecord records[] = {{1, 1, 0, 0, 7}, {2, 2, 0, 0, 7}, {2, 2, 0, 0, 8}};
        Check(visits->SetVertexRecords(3, records));
        Check(visits->Simplify());
        Check(c.change(*visits));
        Check(visits->Simplify());
        EXPECT_EQ(visits->Points().Count(), c.count) << c.name;
    }
}

// Pairs extreme distances with one and with several points, since Buffer hands a single point on
// and checks several by itself.
TEST(Multipoint, BuffersByDistancesOfAllKinds) {
    const struct {
        const char* name;
        std::vector<WKSPoint> points;
        double distance;
        HRESULT result;
        // Looked at only when a buffer was made. For one point and a distance too small to show in
        // its coordinates, the result is a point, not a polygon.
        GeometryTypeCode type = GeometryTypeCode::Polygon;
    } cases[] = {
        {"one point, farther than squares reach", {{500000, 4000000}}, 1e300, GEOMETRY_E_OUT_OF_BOUNDS},
        {"and by less than its last digit", {{500000, 4000000}}, 1e-12, S_OK, GeometryTypeCode::Point},
        {"two points, farther than squares reach",
         {{500000, 4000000}, {500003, 4000000}},
         1e300,
         GEOMETRY_E_OUT_OF_BOUNDS},
        {"and by less than their last digits", {{500000, 4000000}, {500003, 4000000}}, 1e-12, GEOMETRY_E_OUT_OF_BOUNDS},
        {"or than those of one", {{-4000000, 0}, {0, 0}}, 1e-12, GEOMETRY_E_OUT_OF_BOUNDS},
        {"at no distance, as around lines", {{1, 1}, {5, 5}}, 0, S_OK},
        {"inwards, as from lines", {{1, 1}, {5, 5}}, -1, GEOMETRY_E_NEGATIVE_BUFFER},
    };
    for (const auto& c : cases) {
        ComPtr<IGeometry> buffer;
        EXPECT_EQ(MultipointOf(c.points)->Buffer(c.distance, buffer.Receive()), c.result) << c.name;
        // A failed call must pass here with a null buffer; its code has been checked in the line
        // before.
        EXPECT_TRUE(!buffer || GeometryTypeOf(*buffer) == c.type) << c.name;
    }
}

// Points beyond the domain are compared on a shifted grid, and this shift must not reach the
// spatial reference that others may share.
TEST(Multipoint, SimplifyLeavesTheSpatialReferenceAlone) {
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    // The grid starts at 0 with steps of 0.1, so points at negative x are out of its reach.
    ASSERT_EQ(reference->PutXYOriginAndScale(0, 0, 10), S_OK);
    const auto multipoint = MultipointOf({{-1e6, 0}, {-1e6 + 0.01, 0}, {5, 5}});  // two of them beyond the domain
    multipoint->PutSpatialReference(reference.Get());
    EXPECT_EQ(multipoint->Simplify(), S_OK);
    // The two outer points are 0.01 apart, less than half a step, and become one; (5, 5) stays
    // where it is.
    EXPECT_EQ(PositionsOf(*multipoint), (std::vector<WKSPoint>{{-1e6, 0}, {5, 5}}));
    double x, y, scale;
    reference->GetXYOriginAndScale(&x, &y, &scale);
    // A grid shifted in place would show the origin -1000000 here.
    EXPECT_EQ(x, 0);
}

// The query at x = 3 lies at distance 1 from the vertices at 2 and at 4, so each search has to
// show how it settles a tie.
TEST(Multipoint, NearestPoints) {
    const VertexRecord vertices[] = {{0, 0, 0, 0, 0}, {2, 0, 0, 0, 0}, {4, 0, 0, 0, 0}};
    const auto multipoint = Create<Multipoint>();
    multipoint->PutZAware(VARIANT_TRUE);
    multipoint->SetVertexRecords(3, vertices);
    const auto query = Create<Point>(WKSPoint{3, 0}), found = Create<Point>();
    // The search in space needs a height on the query point as well as on the multipoint.
    query->PutZ(0);
    const struct {
        // A radius of -1 means no limit, 1 just reaches both neighbours and 0.5 reaches none. An
        // index of -1 stands for a miss, here also caused by a part that points do not have.
        double radius;
        uint32_t parts;
        int32_t index;
    } cases[] = {
        {-1, HitVertex, 2},  // of two just as near, the last
        {1, HitBoundary, 2},
        {0.5, HitVertex, -1},
        {-1, 2, -1},
    };
    for (const auto& c : cases) {
        int32_t inPlane = -1, inSpace = -1;
        // Starts as true, so that the check below proves that HitTest clears it, also on a miss.
        VARIANT_BOOL right = VARIANT_TRUE, hit;
        const HRESULT result = c.index < 0 ? S_FALSE : S_OK;
        EXPECT_EQ(result, multipoint->HitTest(query.Get(), c.radius, c.parts, nullptr, nullptr, &inPlane, nullptr,
                                              &right, &hit));
        EXPECT_EQ(result,
                  multipoint->HitTest3D(query.Get(), c.radius, c.parts, nullptr, nullptr, &inSpace, nullptr, &hit));
        EXPECT_EQ(inPlane, c.index);
        EXPECT_EQ(inSpace, c.index);
        EXPECT_EQ(right, VARIANT_FALSE);
    }
    EXPECT_EQ(multipoint->QueryNearestPoint3D(query.Get(), 0, found.Get()), S_OK);
    EXPECT_EQ(found->PositionZ(), (WKSPointZ{2, 0, 0}));  // and here the first
    EXPECT_EQ(Create<Multipoint>()->QueryNearestPoint(query.Get(), 0, found.Get()), S_OK);
    EXPECT_TRUE(IsEmpty(found->Position())) << "of no points, none is the nearest";
}

// Checks which moves change heights and which leave them, and that a refused move leaves the point
// in its place.
TEST(Multipoint, MovesTakeHeightsAlong) {
    const auto origin = Create<Point>(WKSPoint{1, 1});
    const auto from = Create<Point>(WKSPoint{0, 0}), to = Create<Point>(WKSPoint{5, 6});
    const auto way = Create<Line>();
    origin->PutZ(1);
    // The line has to be Z aware before its ends are put in, so that it takes over their heights
    // of 1 and 8 and its vector becomes (5, 6, 7).
    way->PutAttributeAwareness(kVertexZ);
    for (const auto& [end, z] : {std::pair(from, 1), std::pair(to, 8)}) {
        end->PutZAware(VARIANT_TRUE);
        end->PutZ(z);
    }
    way->PutCoords(from.Get(), to.Get());
    // With the origin (1, 1, 1), scaling (2, 3, 4) by 2 in space gives (3, 5, 7), while in the
    // plane the height stays 4. A quarter turn takes the offset (1, 2) to (-2, 1), so the point
    // lands at (-1, 2).
    const VertexRecord high{2, 3, 4, 0, 0}, flat{2, 3, kNoValue, 0, 0};
    const double pi = std::numbers::pi;
    const struct {
        const char* name;
        VertexRecord vertex;
        std::function<HRESULT(Multipoint&)> move;
        HRESULT result;
        WKSPointZ moved;
        // clang-format off
    } cases[] = {
        {"scale", high, [&](Multipoint& m) { return m.Scale(origin.Get(), 2, 2); }, S_OK, {3, 5, 4}},
        {"scale in space", high, [&](Multipoint& m) { return m.Scale3D(origin.Get(), 2, 2, 2); }, S_OK, {3, 5, 7}},
        {"rotate", high, [&](Multipoint& m) { return m.Rotate(origin.Get(), pi / 2); }, S_OK, {-1, 2, 4}},
        {"along a line", high, [&](Multipoint& m) { return m.MoveVector(way.Get()); }, S_OK, {7, 9, 11}},
        {"without heights", flat, [&](Multipoint& m) { return m.Move3D(1, 1, 1); }, GEOMETRY_E_MISSING_Z, {2, 3, -1}},
        {"about an empty point", high, [&](Multipoint& m) { return m.Scale(Create<Point>().Get(), 2, 2); },
         GEOMETRY_E_EMPTY, {2, 3, 4}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto multipoint = Create<Multipoint>();
        multipoint->PutZAware(VARIANT_TRUE);
        multipoint->SetVertexRecords(1, &c.vertex);
        EXPECT_EQ(c.move(*multipoint), c.result);
        const VertexRecord moved = multipoint->Points().Vertices()[0];
        // The turn by pi / 2 is subject to rounding, hence the small allowance; the heights are
        // compared exactly.
        EXPECT_NEAR(moved.x, c.moved.x, 1e-15);
        EXPECT_NEAR(moved.y, c.moved.y, 1e-15);
        EXPECT_EQ(HasValue(moved.z) ? moved.z : -1, c.moved.z);
    }
}

// Converts to geocentric coordinates and back. On the equator, the point at longitude 0 lies on
// the x axis and the one at 90 degrees on the y axis, both at the equatorial radius of 6378137
// metres.
TEST(Multipoint, CoordinatesFromTheCentreOfTheEarth) {
    const auto degrees = Create<GeographicCoordinateSystem>(
        projection::SystemPair{projection::ByCode<projection::GeogCS>(4326), nullptr});
    const auto multipoint = MultipointOf({{0, 0}, {90, 0}, {-70.5, 42.25}});
    multipoint->PutSpatialReference(static_cast<IGeographicCoordinateSystem2*>(degrees.Get()));
    EXPECT_EQ(multipoint->ConvertToGeocentric(), S_OK);
    // This refers to the store itself, so the checks after the way back read the new values
    // through it.
    const VertexArrays& vertices = multipoint->Points().Vertices();
    EXPECT_EQ(vertices.positions[0], (WKSPoint{6378137, 0}));
    EXPECT_NEAR(vertices.positions[1].y, 6378137, 1e-9);
    EXPECT_EQ(multipoint->ConvertFromGeocentric(static_cast<IGeographicCoordinateSystem2*>(degrees.Get())), S_OK);
    EXPECT_NEAR(vertices.positions[2].x, -70.5, 1e-13);
    EXPECT_NEAR(vertices.positions[2].y, 42.25, 1e-13);
    // The points had no heights at first. They count as height 0 on the way out and so come back
    // with a height near 0.
    EXPECT_NEAR(vertices.zs[2], 0, 1e-8);

    // The vertical system here counts downwards, which the conversion has to turn into a height
    // before it uses it.
    const auto depths = Create<GeographicCoordinateSystem>(projection::SystemPair{
        projection::ByCode<projection::GeogCS>(4326), projection::ByCode<projection::VertCS>(5715)});
    const auto wreck = MultipointOf({{0, 0}});
    wreck->PutSpatialReference(static_cast<IGeographicCoordinateSystem2*>(depths.Get()));
    // Awareness comes first, so that the depth put in next counts as a height.
    wreck->PutZAware(VARIANT_TRUE);
    wreck->PutVertexAttributeAt(0, kVertexZ, 3000);
    EXPECT_EQ(wreck->ConvertToGeocentric(), S_OK);
    // A depth of 3000 brings the point nearer to the centre; taken for a height, it would lie 3000
    // farther out.
    EXPECT_NEAR(wreck->Points().Vertices().positions[0].x, 6378137 - 3000, 1e-8);
}

}  // namespace ZEPH
