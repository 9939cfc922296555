// What the main operations owe their callers when memory runs out: a failure, or the same result as ever, with the
// operands as they were and nothing left behind.

#include <gtest/gtest.h>

#include <functional>

#include "platform/com/Holders.h"
#include "runtime/AllocationFaults.h"
#include "runtime/CloneByPersistence.h"
#include "runtime/Creation.h"
#include "runtime/LiveObjects.h"
#include "runtime/Samples.h"
#include "service/framework/TestServer.h"

namespace ZEPH {

// Runs each operation once undisturbed, then again under FailEachAllocationInTurn, and holds the
// later runs against the first. A case in the table is a name and a function that gives a result
// code and, where there is one, the object made. The loop at the end records the bytes of that
// object and of the operands and the count of live objects, and expects all three unchanged
// afterwards. The order matters: the undisturbed run comes before the records are taken, and the
// objects kept from the later runs are compared and released before the live ones are counted.
TEST(Operations, SurviveAnyFailedAllocation) {
    // An outer ring with heights, one side of which is an arc from (0,9) to (9,9) through (5,12),
    // and a triangular hole between 2 and 4. The neighbour covers 5 to 15 both ways, so each has
    // ground that the other lacks.
    const auto parcel = Samples::GeometryFromJson(
        R"({"hasZ":true,"curveRings":[[[0,0,1],[0,9,2],{"c":[[9,9,3],[5,12]]},[9,0,4],[0,0,1]],[[2,2,1],[4,2,1],[4,4,1],
            [2,2,1]]],"spatialReference":{"wkid":32633}})");
    const auto neighbour = Samples::GeometryFromJson(
        R"({"rings":[[[5,5],[5,15],[15,15],[15,5],[5,5]]],"spatialReference":{"wkid":32633}})");
    const auto road =
        Samples::GeometryFromJson(R"({"paths":[[[-5,3],[20,4],[20,9]]],"spatialReference":{"wkid":32633}})");
    // Done before any bytes are recorded, so that what simplifying changes is not taken for the
    // work of an operation.
    for (const auto& area : {parcel, neighbour}) Try(Query<ITopologicalOperator>(area)->Simplify());
    ComPtr<ISpatialReference> oldMap;
    Try(New<ISpatialReferenceFactory2>(CLSID_SpatialReferenceEnvironment)
            ->CreateSpatialReference(23033, oldMap.Receive()));
    // Server and request are made outside the runs, so that no fault falls on making them.
    const auto server = ActiveServer();
    const Bytes request(BytesOf(
        R"({"sr":32633,"geometries":{"geometryType":"zephGeometryPolygon","geometries":[{"rings":[[[0,0],[0,9],[9,9],[0,0]]]},
            {"rings":[[[5,0],[5,9],[9,9],[5,0]]]}]}})"));

    // Saving may throw, so it runs behind a boundary: a failure shows as a failed expectation, not
    // as an exception that ends the test.
    const auto bytesOf = [](IUnknown* object) {
        std::vector<std::byte> bytes;
        EXPECT_EQ(AtBoundary([&] {
                      bytes = SavedBytes(object);
                      return S_OK;
                  }),
                  S_OK);
        return bytes;
    };
    const auto onParcel = Query<ITopologicalOperator>(parcel);
    // Each answers its result, and the text or geometry that it has made.
    using Made = std::pair<HRESULT, ComPtr<IUnknown>>;
    // Adapts a call with a geometry as its out parameter to the form that the table wants. The
    // holder owns whatever the call hands out, even beside a failure.
    const auto geometry = [](auto&& make) {
        ComPtr<IGeometry> made;
        const HRESULT result = make(made.Receive());
        return Made{result, Query<IUnknown>(made)};
    };
    const struct {
        const char* name;
        std::function<Made()> run;
    } cases[] = {
        {"union", [&] { return geometry([&](IGeometry** g) { return onParcel->Union(neighbour.Get(), g); }); }},
        {"difference",
         [&] { return geometry([&](IGeometry** g) { return onParcel->Difference(neighbour.Get(), g); }); }},
        {"buffer", [&] { return geometry([&](IGeometry** g) { return onParcel->Buffer(2, g); }); }},
        {"a line cut by an area",
         [&] {
             return geometry([&](IGeometry** g) {
                 return Query<ITopologicalOperator>(road)->Intersect(parcel.Get(), GeometryDimension::Curves, g);
             });
         }},
        {"relation",
         [&] {
             VARIANT_BOOL overlaps = VARIANT_FALSE;
             // The two areas do overlap, so the flag must be set when the call succeeds. It must
             // still be false when the call fails.
             const HRESULT result = Query<IRelationalOperator>(parcel)->Overlaps(neighbour.Get(), &overlaps);
             EXPECT_EQ(overlaps != VARIANT_FALSE, Succeeded(result));
             return Made{result, nullptr};
         }},
        {"projection",
         [&] {
             return geometry([&](IGeometry** g) {
                 ComPtr<IClone> copy;
                 // Project changes the geometry it is called on, so it gets a clone and the parcel
                 // stays as it was. The clone is handed out only on success; otherwise its holder
                 // releases it.
                 HRESULT result = Query<IClone>(parcel)->Clone(copy.Receive());
                 if (Failed(result)) return result;
                 auto moved = Query<IGeometry>(copy);
                 result = moved->Project(oldMap.Get());
                 if (Succeeded(result)) *g = moved.Detach();
                 return result;
             });
         }},
        {"JSON there and back",
         [&] {
             return geometry([&](IGeometry** g) {
                 // NewObject and Check report by throwing, while a case has to answer with a
                 // result code.
                 return AtBoundary([&] {
                     const auto object = NewObject<IJSONObject>(CLSID_JSONObject);
                     const auto converter = NewObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
                     Check(converter->WriteGeometryToObject(neighbour.Get(), VARIANT_FALSE, object.Get()));
                     return converter->ReadGeometryFromObject(object.Get(), kAnyGeometryType, VARIANT_FALSE,
                                                              VARIANT_FALSE, g);
                 });
             });
         }},
        {"a request",
         [&] {
             ComPtr<IJSONObject> properties;
             VariantHolder response;
             // Only the result code is compared here. The properties and the response go with
             // their holders when the case returns, so that they don't count as left behind.
             return Made{server->HandleRESTRequest(u"union", request.get(), properties.Receive(), &response), nullptr};
         }},
    };
    const auto operands = [&] {
        return std::tuple(bytesOf(parcel.Get()), bytesOf(neighbour.Get()), bytesOf(road.Get()));
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto [result, expected] = c.run();  // first: what the library makes once and keeps is made now
        ASSERT_TRUE(Succeeded(result)) << std::hex << result;
        const auto before = operands();
        const auto bytes = expected ? bytesOf(expected.Get()) : std::vector<std::byte>{};
        // Counted while the first result is still held, as it is at the second count, so it weighs
        // the same on both sides.
        const int32_t live = liveObjects;
        std::vector<ComPtr<IUnknown>> made;
        // Room is made beforehand, since a push that had to grow the list would itself allocate
        // amid the faults.
        made.reserve(20);
        FailEachAllocationInTurn([&] {
            auto [own, object] = c.run();
            // A run may get over the fault, but then with the very code of the undisturbed run;
            // another code of success is not enough.
            EXPECT_TRUE(own == result || Failed(own)) << std::hex << own;
            EXPECT_EQ(static_cast<bool>(object), Succeeded(own) && expected);
            // Results beyond the reserved room are dropped, not pushed.
            if (made.size() < made.capacity() && object) made.push_back(std::move(object));
        });
        // Compared only now, because saving allocates too and would meet the faults inside the
        // loop.
        for (const auto& object : made) EXPECT_EQ(bytesOf(object.Get()), bytes);
        // The kept results are live objects themselves and would spoil the count.
        made.clear();
        EXPECT_EQ(liveObjects, live);
        EXPECT_EQ(operands(), before);
    }
}

}  // namespace ZEPH
