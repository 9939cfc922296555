#include "operators/buffer/BufferConstruction.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH {

static ComPtr<IGeometry> BagOf(std::initializer_list<const char*> texts) {
    auto bag = NewGeometry(CLSID_GeometryBag, nullptr);
    const auto members = RequiredInterface<IGeometryCollection>(bag);
    for (const char* text : texts) Check(members->AddGeometry(FromText(text).Get(), nullptr, nullptr));
    return bag;
}

// Each result as its number of vertices and its area, in whole numbers.
static std::string Buffers(IBufferConstruction& buffers, IGeometry& inputs, double distance) {
    const auto outputs = BagOf({});
    const auto results = RequiredInterface<IGeometryCollection>(outputs);
    const auto all = RequiredInterface<IEnumGeometry>(&inputs);
    Check(all->Reset());
    Check(buffers.ConstructBuffers(all.Get(), distance, results.Get()));
    int32_t count = 0;
    Check(results->GeometryCount(&count));
    std::string areas;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> buffer;
        Check(results->GetGeometry(i, buffer.Receive()));
        areas += std::to_string(std::lround(Area(ViewOf(*buffer)))) + ' ';
    }
    return areas;
}

// Two lines that cross at their middles, and a square far away.
TEST(BufferConstruction, Options) {
    const auto inputs = BagOf(
        {"LINESTRING (0 0, 100 0)", "LINESTRING (50 -50, 50 50)", "POLYGON ((500 0, 500 100, 600 100, 600 0, 500 0))"});
    const auto construction = Create<BufferConstruction>();
    // 100 x 20 and a disc of radius 10; a square of 100 with its rim
    EXPECT_EQ(Buffers(*construction, *inputs, 10), "2314 2314 14314 ");
    Check(construction->PutEndOption(BufferEnd::Flat));
    EXPECT_EQ(Buffers(*construction, *inputs, 10), "2000 2000 14314 ");
    Check(construction->PutDissolveBuffers(VARIANT_TRUE));
    EXPECT_EQ(Buffers(*construction, *inputs, 10), "17914 ");
    Check(construction->PutExplodeBuffers(VARIANT_TRUE));
    EXPECT_EQ(Buffers(*construction, *inputs, 10), "3600 14314 ");
}

TEST(BufferConstruction, Refuses) {
    const auto construction = Create<BufferConstruction>();
    const auto line = BagOf({"LINESTRING (0 0, 1 0)"}), outputs = BagOf({});
    const auto run = [&](double distance) {
        const auto all = RequiredInterface<IEnumGeometry>(line);
        Check(all->Reset());
        return construction->ConstructBuffers(all.Get(), distance,
                                              RequiredInterface<IGeometryCollection>(outputs).Get());
    };
    EXPECT_EQ(run(kNoValue), GEOMETRY_E_INVALID_BUFFER_DISTANCE);
    EXPECT_EQ(run(0), GEOMETRY_E_ZERO_BUFFER);
    EXPECT_EQ(run(-1), GEOMETRY_E_NEGATIVE_BUFFER);
    EXPECT_EQ(construction->PutSideOption(static_cast<BufferSide>(3)), GEOMETRY_E_BUFFER_SIDE);
}

}  // namespace ZEPH
