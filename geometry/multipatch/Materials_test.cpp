#include "geometry/multipatch/Materials.h"

#include "geometry/formats/TestBytes.h"
#include "geometry/multipatch/TestTextures.h"
#include "zeph/Enumerators.h"
#include "zeph/Library.h"

namespace ZEPH {

// The kinds of the records of one material, or "invalid"
static std::string KindsIn(const ByteList& records) {
    const ByteList block = Bytes(1, uint32_t{kJpeg}, 0, static_cast<int32_t>(records.size())) + records;
    std::string kinds;
    try {
        size_t read = 0;
        const MaterialBlock materials = ReadMaterials(block, &read);
        EXPECT_EQ(read, block.size());
        RecordWalk walk(materials, 0);
        while (const auto record = walk.Next()) kinds += std::to_string(static_cast<int>(record->kind));
    } catch (const FailedCall& failure) {
        EXPECT_EQ(failure.result, E_INVALIDARG);
        return "invalid";
    }
    return kinds;
}

TEST(Materials, RecordsAreChecked) {
    const TestPicture jpeg{40, 30, 3, kJpeg};
    const ByteList image = jpeg.Image();
    const auto jpegRecord = [&](uint16_t width, uint16_t height, uint32_t format) {
        return Bytes(uint8_t{2}, uint8_t{3}, width, height, static_cast<uint32_t>(image.size()), format) + image;
    };
    const struct {
        const char* name;
        ByteList records;
        const char* kinds;
    } cases[] = {
        {"a pad before a colour", {11, 1, 9, 9, 9}, "1"},
        {"a pad at the end", {6, 11}, "6"},
        {"two pads", {11, 11, 6}, "invalid"},
        {"a later kind is passed over", {13, 2, 0, 0, 0, 7, 7, 6}, "6"},
        {"a later kind beyond the end", {13, 9, 0, 0, 0, 7, 7, 6}, "invalid"},
        {"half a colour", {1, 9, 9}, "invalid"},
        {"an empty name", {12, 1, 0, 0, 0, 0}, "12"},
        {"a name with a blank", {12, 3, 0, 0, 0, 'a', ' ', 0}, "invalid"},
        {"a name without an end", {12, 2, 0, 0, 0, 'a', 'b'}, "invalid"},
        {"its own texture", {5, 0, 0, 0, 0}, "invalid"},
        {"the texture of none", {5, 1, 0, 0, 0}, "invalid"},
        {"too few pixels", {2, 1, 2, 0, 1, 0, 1, 0, 0, 0, 2, 0, 0, 0, 7}, "invalid"},
        {"enough pixels", {2, 1, 2, 0, 1, 0, 2, 0, 0, 0, 2, 0, 0, 0, 7, 7}, "2"},
        {"the first version's pixels", {2, 1, 1, 0, 1, 0, 1, 0, 0, 0, 1, 0, 0, 0, 7}, "2"},
        {"an image", jpegRecord(40, 30, kJpeg), "2"},
        {"part of an image", jpegRecord(16, 8, kOtherJpeg), "2"},
        {"more than the image has", jpegRecord(41, 30, kJpeg), "invalid"},
        {"nothing", {}, "invalid"},
    };
    for (const auto& c : cases) EXPECT_EQ(KindsIn(c.records), c.kinds) << c.name;
}

// Their block lacks the format of textures, and has other records for images.
TEST(Materials, ReadsStreamsOfTheFirstVersion) {
    const auto house = HouseWith({{4, 4}, {4, 4}, {4, 4}}, kJpeg);
    const ByteList image = TestPicture{40, 30, 3, kJpeg}.Image();
    const ByteList first =
        Bytes(uint8_t{1}, uint8_t{10}, uint8_t{20}, uint8_t{30}) +
        Bytes(uint8_t{7}, uint8_t{3}, uint16_t{40}, uint16_t{30}, static_cast<uint32_t>(image.size())) + image;
    const ByteList second = Bytes(uint8_t{2}, uint8_t{1}, uint16_t{2}, uint16_t{2}, uint32_t{0x04030201});
    const ByteList third = Bytes(uint8_t{8}, 0);
    const auto size = [](const ByteList& list) { return static_cast<int32_t>(list.size()); };
    ByteList shape = ShapeOf(*house, 0x800);
    shape.resize(shape.size() - house->Columns().materials.records.size() - 6 * sizeof(int32_t));
    shape =
        shape + Bytes(3, 0, size(first), size(first + second), size(first + second + third)) + first + second + third;

    const auto loaded = Create<MultiPatch>();
    ASSERT_EQ(LoadRecord(*loaded, Bytes(uint16_t{1}, size(shape)) + shape + kSavedNull), S_OK);
    EXPECT_EQ(TexturesOf(*loaded), "40x30:3 2x2:1 40x30:3");
    EXPECT_EQ(loaded->Columns().materials.format, kOldPixels);
    uint32_t pixel = 0;
    EXPECT_EQ(loaded->GetPartTexturePixel(1, 1, 0, &pixel), S_OK);
    EXPECT_EQ(pixel, 3u);
}

TEST(Materials, MergedSurfacesKeepTheirOwn) {
    const auto plain = Create<MultiPatch>();
    ASSERT_EQ(plain->ExtrudeBetweenHeights(0, 3, FromText("POLYGON ((5 0, 5 4, 9 4, 9 0, 5 0))").Get()), S_OK);
    const auto painted = HouseWith({{4, 4}, {5, 4}}, kPixels);
    MaterialWriter writer;
    writer.Begin();
    writer.Put(MaterialRecordKind::SharedTexture, 1);
    writer.Begin();
    writer.PutBytes(BytesOf(painted->Columns().materials, 1));
    painted->PutMaterials(writer.Take(kPixels));

    const struct {
        const char* name;
        MultiPatch &first, &second;
        std::vector<int32_t> materials, widths;  // of parts
    } cases[] = {
        {"plain, then painted", *plain, *painted, {-1, -1, -1, 0, 1, 1}, {0, 0, 0, 5, 5, 5}},
        {"painted, then plain", *painted, *plain, {0, 1, 1, -1, -1, -1}, {5, 5, 5, 0, 0, 0}},
        {"both painted", *painted, *painted, {0, 1, 1, 2, 3, 3}, {5, 5, 5, 5, 5, 5}},
        {"both plain", *plain, *plain, {0, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ComPtr<IGeometry> both;
        ASSERT_EQ(c.first.Union(c.second.This(), both.Receive()), S_OK);
        const auto read = Create<MultiPatch>();
        ASSERT_EQ(ReadShapeOf(*read, ShapeOf(*Own<MultiPatch>(both))), S_OK);
        std::vector<int32_t> materials(6), widths(6);
        for (int32_t part = 0; part < 6; ++part) {
            read->GetPartMaterial(part, &materials[static_cast<size_t>(part)]);
            read->GetPartTextureWidth(part, &widths[static_cast<size_t>(part)]);
        }
        EXPECT_EQ(materials, c.materials);
        EXPECT_EQ(widths, c.widths);
    }
}

TEST(Materials, StayWhenAPartChanges) {
    const auto house = HouseWith({{4, 4}, {5, 4}}, kPixels);
    ComPtr<IGeometry> floor;
    house->GetGeometry(0, floor.Receive());
    const double before = house->Vertices().Z(0);
    Query<ITransform3D>(floor)->Move3D(0, 0, -1);
    EXPECT_EQ(house->GeometriesChanged(), S_OK);
    EXPECT_EQ(house->Vertices().Z(0), before - 1);
    EXPECT_EQ(TexturesOf(*house), TexturesOf(*HouseWith({{4, 4}, {5, 4}}, kPixels)));
}

TEST(Materials, ManySurfacesMergeAtOnce) {
    const auto houses = CreateObject<IGeometryCollection>(CLSID_GeometryBag);
    for (const double m : {kNoValue, 5.0, kNoValue, 2.0, kNoValue}) {
        const auto house = HouseWith({{4, 4}, {5, 4}}, kPixels);
        VertexArrays vertices = house->Vertices();
        if (HasValue(m)) vertices.ms.assign(vertices.Count(), m);
        house->Become(std::move(vertices), house->Columns(), kVertexM * HasValue(m));
        ASSERT_EQ(houses->AddGeometry(house->This(), nullptr, nullptr), S_OK);
    }
    const auto all = Create<MultiPatch>();
    ASSERT_EQ(all->ConstructUnion(Query<IEnumGeometry>(houses).Get()), S_OK);
    std::vector<double> measures(5);
    std::vector<int32_t> materials(5);
    for (int32_t house = 0; house < 5; ++house) {
        all->GetPartVertexM(3 * house, 0, &measures[static_cast<size_t>(house)]);
        all->GetPartMaterial(3 * house + 1, &materials[static_cast<size_t>(house)]);
    }
    EXPECT_EQ(measures, (std::vector<double>{5, 5, 5, 2, 2})) << "the least so far, or the first that there are";
    EXPECT_EQ(materials, (std::vector<int32_t>{1, 3, 5, 7, 9}));
}

}  // namespace ZEPH
