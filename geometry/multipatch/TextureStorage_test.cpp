/*
 * Checks which form textures have after a house has been written and read back. Each case builds a
 * house from its pictures, sets the scale of the thread, and writes the house as a record, as a
 * shape buffer and as XML. Shrinking is then turned off, and the textures read from all three must
 * match the same expected text.
 */
#include "geometry/multipatch/TextureStorage.h"

#include "geometry/formats/TestBytes.h"
#include "geometry/multipatch/TestTextures.h"
#include "spatialref/systems/TestElement.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"

namespace ZEPH {

TEST(TextureStorage, TexturesAreCompressedAndShrunk) {
    // The number after the colon is the format: 1 for old pixels, 2 for pixels, 3 for kJpeg.
    // Halved sides are rounded down, so 65 becomes 32.
    const struct {
        const char* name;
        std::vector<TestPicture> pictures;
        uint32_t format;
        double scale;
        const char* stored;
    } cases[] = {
        {"pixels among materials for JPEG", {{80, 60}, {16, 16, 1}}, kJpeg, 1, "80x60:3 16x16:2"},
        {"what is larger as JPEG stays", {{4, 4}}, kJpeg, 1, "4x4:2"},
        {"with transparency", {{80, 60, 4}}, kJpeg, 1, "80x60:2"},
        {"pixels among materials for pixels", {{80, 60}}, kPixels, 1, "80x60:2"},
        {"pixels of old files", {{80, 60, 3, kOldPixels}}, kOldPixels, 1, "80x60:1"},
        {"pixels beside JPEG", {{80, 60}, {80, 60, 3, kJpeg}}, kJpeg, 1, "80x60:2 80x60:3"},
        {"the other kind of JPEG", {{80, 60, 3, kOtherJpeg}}, kJpeg, 1, "80x60:3"},
        {"half the size", {{130, 65}, {64, 512}, {130, 100, 3, kJpeg}}, kJpeg, 2, "65x32:3 64x512:2 65x50:3"},
        {"half the size in pixels", {{130, 65}, {130, 100, 3, kJpeg}}, kPixels, 2, "65x32:2 65x50:3"},
        {"half the size with transparency", {{130, 65, 4}}, kJpeg, 2, "65x32:2"},
        {"too small for an image", {{70, 70}}, kJpeg, 10, "7x7:2"},
    };
    const auto properties = CreateObject<ITexturePersistenceProperties>(CLSID_TexturePersistenceProperties);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto house = HouseWith(c.pictures, c.format);
        // The settings must stand before anything is written, as they are looked up during
        // writing. With a scale of 1, turning this on changes nothing.
        properties->PutDownsampleTextures(VARIANT_TRUE);
        properties->PutTextureScale(c.scale);
        const ByteList record = RecordOf(*house);
        // The size is asked for under the same settings as the writing, since it depends on the
        // stored form of the textures.
        uint32_t size = 0;
        EXPECT_EQ(house->QueryShapeSize(&size), S_OK);
        ByteList shape(size);
        EXPECT_EQ(house->WriteShape(&size, shape.data()), S_OK);
        const auto element = NewElement(kXmlVersionNewest);
        element->PutProperty(kXmlBinaryOption, VARIANT_TRUE);
        EXPECT_EQ(house->Serialize(element.Get()), S_OK);
        // The properties belong to the thread and would otherwise outlast this part of the case.
        properties->PutDownsampleTextures(VARIANT_FALSE);

        const auto loaded = Create<MultiPatch>(), read = Create<MultiPatch>();
        ASSERT_EQ(LoadRecord(*loaded, record), S_OK);
        EXPECT_EQ(TexturesOf(*loaded), c.stored);
        ASSERT_EQ(ReadShapeOf(*read, shape, size), S_OK);
        EXPECT_EQ(TexturesOf(*read), c.stored);
        // This object still has the surface from the shape buffer. Were the new materials added to
        // the old ones, the text would list each texture twice.
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_EQ(TexturesOf(*read), c.stored);
        int32_t color = 0;
        loaded->GetPartColor(0, &color);
        // The colour record stands before the texture in its material and must survive the
        // rewriting: 10 + 20 * 256 + 30 * 65536 = 1971210.
        EXPECT_EQ(color, 10 | 20 << 8 | 30 << 16);

        // Whoever wants the textures as they are gets them.
        VARIANT_BOOL equal = VARIANT_FALSE;
        ASSERT_EQ(ReadShapeOf(*read, ShapeOf(*house)), S_OK);
        EXPECT_EQ(read->IsEqual(house.Get(), &equal), S_OK);
        house->PutCompressTextures(VARIANT_FALSE);
        ASSERT_EQ(LoadRecord(*loaded, RecordOf(*house)), S_OK);
        EXPECT_EQ(loaded->IsEqual(house.Get(), &equal), S_OK);
    }
}

}  // namespace ZEPH
