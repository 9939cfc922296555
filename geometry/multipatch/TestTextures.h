// For tests: a house, and pictures for its walls.

#pragma once

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/images/Images.h"

namespace ZEPH {

struct TestPicture {
    uint16_t width, height;
    uint8_t channels = 3;
    uint32_t format = kPixels;

    // Colours that change slowly, so that JPEG images are small
    std::vector<uint8_t> Image() const {
        std::vector<uint8_t> pixels;
        for (int i = 0; i < width * height * channels; ++i) pixels.push_back(static_cast<uint8_t>(i / 64 % 256));
        return IsJpeg(format) ? images::EncodeJpeg(pixels, width, height, channels, 90) : pixels;
    }
};

// Each picture is a material of its own, after a colour. Part i has the i-th one, as long as there are some.
inline ComPtr<MultiPatch> HouseWith(const std::vector<TestPicture>& pictures, uint32_t format) {
    auto house = Create<MultiPatch>();
    EXPECT_EQ(house->ExtrudeBetweenHeights(0, 3, FromText("POLYGON ((0 0, 0 4, 4 4, 4 0, 0 0))").Get()), S_OK);
    EXPECT_EQ(house->PutTextureAware(VARIANT_TRUE), S_OK);
    EXPECT_EQ(house->PutTextureDimension(4), S_OK);
    MaterialWriter writer;
    for (const TestPicture& picture : pictures) {
        const std::vector<uint8_t> image = picture.Image();
        writer.Begin();
        writer.Put(MaterialRecordKind::Color, uint8_t{10}, uint8_t{20}, uint8_t{30});
        writer.PutTexture({picture.channels, picture.width, picture.height, picture.format, image});
    }
    PatchColumns columns = house->Columns();
    columns.materials = writer.Take(format);
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const size_t material = std::min(part, pictures.size() - 1);
        columns.words[part] = WithMaterial(columns.words[part], static_cast<int32_t>(material));
    }
    for (size_t i = 0; i < columns.textures.size(); ++i) columns.textures[i] = static_cast<float>(i) / 8;
    house->Become(house->Vertices(), std::move(columns), house->Awareness());
    return house;
}

// As "width x height : format" for each material
inline std::string TexturesOf(MultiPatch& surface) {
    std::string text;
    for (int32_t i = 0; i < surface.Columns().materials.Count(); ++i) {
        const auto texture = FindTexture(surface.Columns().materials, i);
        if (!text.empty()) text += ' ';
        text += !texture ? "none"
                         : std::to_string(texture->width) + 'x' + std::to_string(texture->height) + ':' +
                               std::to_string(texture->format);
    }
    return text;
}

}  // namespace ZEPH
