// Coordinate systems on many threads at once. These tests tell most in a build with -fsanitize=thread.

#include <gtest/gtest.h>

#include <latch>
#include <thread>

#include "runtime/LiveObjects.h"
#include "spatialref/systems/TestSystems.h"
#include "zeph/DatumTransformations.h"

namespace ZEPH {

using namespace systems_test;

namespace {

// All start at the same moment, so that they meet in whatever is made on first use.
template <class Work>
void OnManyThreads(const Work& work) {
    constexpr int kThreads = 8;
    std::latch start(kThreads);
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
        threads.emplace_back([&, thread] {
            start.arrive_and_wait();
            work(thread);
        });
    }
}

ComPtr<ISpatialReferenceFactory3> Environment() {
    return CreateObject<ISpatialReferenceFactory3>(CLSID_SpatialReferenceEnvironment);
}

bool AreEqual(IUnknown* a, IUnknown* b) { return Query<IClone>(a)->IsEqual(Query<IClone>(b).Get(), nullptr) == S_OK; }

void MakeChangeAndCompare(int zone, double easting) {
    ComPtr<IProjectedCoordinateSystem> map, twin;
    ASSERT_EQ(Environment()->CreateProjectedCoordinateSystem(32600 + zone, map.Receive()), S_OK);
    ASSERT_EQ(Environment()->CreateProjectedCoordinateSystem(32600 + zone, twin.Receive()), S_OK);
    EXPECT_TRUE(AreEqual(map.Get(), twin.Get()));

    EXPECT_EQ(map->PutFalseEasting(easting), S_OK);
    EXPECT_FALSE(AreEqual(map.Get(), twin.Get()));
    WKSPoint points[2] = {{-183.0 + 6 * zone, 50}, {-183.0 + 6 * zone, 50}};
    EXPECT_EQ(map->Forward(1, points), S_OK);
    EXPECT_EQ(twin->Forward(1, points + 1), S_OK);
    EXPECT_NEAR(points[0].x, easting, 1e-6);
    EXPECT_NEAR(points[1].x, 500000, 1e-6);

    ComPtr<ISpatialReference> fromText;
    const std::u16string text = ToUtf16(ExportedText(map.Get()));
    ASSERT_EQ(Environment()->CreateSpatialReferenceFromText(text.c_str(), fromText.Receive()), S_OK);
    EXPECT_EQ(SystemsOf(fromText.Get()).horizontal, SystemsOf(map.Get()).horizontal);
    EXPECT_EQ(Query<ISpatialReferenceAuthority>(fromText)->SetAuthority(u"Survey", zone, nullptr), S_OK);
    EXPECT_FALSE(SystemsOf(map.Get()).horizontal->authority);

    const auto document = DocumentOf(SavedIn(100, *Query<IPersistStream>(fromText)));
    EXPECT_EQ(Query<IPersistStream>(twin)->Load(document.Get()), S_OK);
    EXPECT_TRUE(AreEqual(map.Get(), twin.Get()));
}

}  // namespace

// Definitions are shared by all threads, objects are not.
TEST(SystemsOnThreads, AreMadeComparedChangedAndReleased) {
    DllCanUnloadNow();
    const int32_t before = liveObjects;
    OnManyThreads([](int thread) {  // in every other zone all threads make the same change
        for (int zone = 1; zone <= 60; ++zone) MakeChangeAndCompare(zone, zone % 2 ? 1000 : thread);
    });
    DllCanUnloadNow();
    EXPECT_EQ(liveObjects, before);
}

// What nobody changes may be used by all, and whoever is last releases it.
TEST(SystemsOnThreads, AreSharedWhileNobodyChangesThem) {
    std::vector references(8, Projected(25832, 5701));
    OnManyThreads([&](int thread) {
        const auto shared = std::move(references[static_cast<size_t>(thread)]);
        ComPtr<IGeographicCoordinateSystem> geographic;
        ComPtr<IClone> copy;
        HorizonRectangle rectangle, *asked = &rectangle;
        ASSERT_EQ(shared->GetGeographicCoordinateSystem(geographic.Receive()), S_OK);
        EXPECT_EQ(SystemsOf(geographic.Get()).horizontal->code, 4258);
        ASSERT_EQ(shared->GetHorizonRectangle(0, &asked), S_OK);
        EXPECT_EQ(rectangle.corners[1].y, 90);
        ASSERT_EQ(shared->Clone(copy.Receive()), S_OK);
        EXPECT_EQ(shared->IsExactlyEqual(copy.Get(), nullptr), S_OK);
        EXPECT_EQ(Query<IProjectedCoordinateSystem>(copy)->PutScaleFactor(1), S_OK);
        EXPECT_EQ(shared->IsEqual(copy.Get(), nullptr), S_FALSE);
    });

    ComPtr<ITransformation> shift;
    ASSERT_EQ(Environment()->CreateGeoTransformation(1777, shift.Receive()), S_OK);
    OnManyThreads([&](int) {
        ComPtr<ISpatialReference> from, to;
        ASSERT_EQ(Query<IGeoTransformation>(shift)->GetSpatialReferences(from.Receive(), to.Receive()), S_OK);
        EXPECT_EQ(SystemsOf(to.Get()).horizontal->code, 4326);
    });
}

}  // namespace ZEPH
