#include "serialize/json/MultiPatchJson.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/json/JsonReader.h"
#include "platform/json/JsonWriter.h"

namespace ZEPH {

static std::string JsonOf(IGeometry& geometry) {
    JsonWriter writer;
    WriteMultiPatch(writer, {}, geometry, false);
    return std::string(writer.Text());
}

TEST(MultiPatchJson, KeepsPatchesAndMaterials) {
    const auto body = Create<MultiPatch>();
    ASSERT_EQ(body->ExtrudeBetweenHeights(0, 3, FromText("POLYGON ((0 0, 0 4, 4 4, 4 0, 0 0))").Get()), S_OK);
    PatchColumns columns = body->Columns();
    columns.materials.offsets = {0, 6, 11};
    columns.materials.records = {1, 10, 20, 30, 3, 40, 1, 7, 8, 9, 6};  // colour and transparency; colour and culling
    columns.words[2] |= 1 << 16;
    body->Become(body->Vertices(), columns, kVertexZ);

    const std::string text = JsonOf(*body->This());
    JsonReader reader(text);
    JsonObject object;
    ASSERT_TRUE(object.Read(reader));
    JsonArray materials;
    std::string patches;
    bool found = false;
    ASSERT_TRUE(object.TryGet("materials", materials, found));
    ASSERT_TRUE(object.TryGet("binaryPatches", patches, found));
    const auto read = NewMultiPatch(patches, materials, false, nullptr);
    MultiPatch& back = *Own<MultiPatch>(read);
    int32_t color = 0;
    VARIANT_BOOL culled = VARIANT_FALSE;
    back.GetPartColor(2, &color);
    back.IsPartCulled(2, &culled);
    EXPECT_EQ(color, 7 | 8 << 8 | 9 << 16);
    EXPECT_TRUE(culled);
    EXPECT_EQ(back.Columns().starts, body->Columns().starts);
    EXPECT_EQ(JsonOf(*read), text);
}

}  // namespace ZEPH
