/*
 * Writes multipatches to JSON, reads them back and compares the outcome with the original, by
 * object equality, by the text of a second writing or by the result code. Both directions go
 * through JSONConverterGeometry: JsonOf writes and Read parses, each with options of its own. Two
 * tests cut the materials array out of the text, one of them to put others in its place, and rely
 * on "binaryPatches" following it directly. Textures travel inside the text or as files in a
 * scratch folder that the writing and the reading options both name.
 */
#include <fstream>

#include "geometry/multipatch/TestTextures.h"
#include "platform/os/ScratchFolder.h"
#include "serialize/json/JsonConverterGeometry.h"
#include "serialize/json/TestJson.h"

namespace ZEPH {

// A failed writing comes back as text too: its result code as an unsigned decimal number, which
// TexturesAsFiles compares with.
static std::string JsonOf(IGeometry& geometry, IOptionSet* options = nullptr) {
    const auto converter = Create<JSONConverterGeometry>();
    converter->InitWriter(nullptr, options);
    return TextOf(
        [&](IJSONWriter* writer) { return converter->WriteGeometry(writer, nullptr, &geometry, VARIANT_FALSE); });
}

// Hands back the result code instead of asserting on it, since several tests expect a refusal.
static HRESULT Read(const std::string& text, IOptionSet* options, ComPtr<IGeometry>& geometry) {
    const auto converter = Create<JSONConverterGeometry>();
    const auto reader = ReaderOver(text);
    converter->InitReader(reader.Get(), options);
    return converter->ReadGeometry(reader.Get(), kAnyGeometryType, VARIANT_TRUE, VARIANT_FALSE, geometry.Receive());
}

// The 40 and 30 of the first picture turn up again in the file name that TexturesAsFiles looks
// for.
static const std::vector<TestPicture> kPictures{{40, 30, 3, kJpeg}, {16, 16, 4}, {9, 5, 1}};

TEST(MultiPatchJson, TexturesComeBack) {
    const auto house = HouseWith(kPictures, kJpeg);
    const std::string text = JsonOf(*house->This());
    ComPtr<IGeometry> read;
    ASSERT_EQ(Read(text, nullptr, read), S_OK);
    VARIANT_BOOL equal = VARIANT_FALSE;
    EXPECT_EQ(Query<IClone>(read)->IsEqual(house.Get(), &equal), S_OK);
    // Stricter than IsEqual: a second writing has to repeat the first character for character.
    EXPECT_EQ(JsonOf(*read), text);

    // The materials themselves stay; there is one "none" for each of the three pictures.
    ASSERT_EQ(Read(text, Options({{u"SkipTextures", 1}}).Get(), read), S_OK);
    EXPECT_EQ(TexturesOf(*Own<MultiPatch>(read)), "none none none");

    const std::string stripped = JsonOf(*house->This(), Options({{u"StripMaterials", 1}}).Get());
    EXPECT_EQ(stripped.find("materials"), std::string::npos);
    ASSERT_EQ(Read(stripped, nullptr, read), S_OK);
    // With no "materials" in the text, the textures can only have come from the binary patches.
    EXPECT_EQ(Own<MultiPatch>(read)->Columns().textures, house->Columns().textures);
}

TEST(MultiPatchJson, WithoutPatchesItIsEmpty) {
    const auto converter = Create<JSONConverterGeometry>();
    // Null patches count as absent, and the material and hasM beside them must not make the
    // reading fail.
    for (const char* const text : {"{}", R"({"hasM":true,"binaryPatches":null,"materials":[{"name":"0"}]})"}) {
        ComPtr<IGeometry> read;
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        // InitReader is not called here, so reading has to work without options. The type is asked
        // for outright, as "{}" has nothing to tell it by.
        ASSERT_EQ(converter->ReadGeometry(ReaderOver(text).Get(), GeometryTypeCode::MultiPatch, VARIANT_TRUE,
                                          VARIANT_FALSE, read.Receive()),
                  S_OK);
        EXPECT_EQ(read->IsEmpty(&isEmpty), S_OK);
    }
}

TEST(MultiPatchJson, NamesTellMaterialsApart) {
    const auto house = HouseWith({{4, 4}, {4, 4}, {4, 4}, {4, 4}, {4, 4}}, kJpeg);
    MaterialWriter writer;
    uint8_t grey = 0;
    // The nameless first material and the second "wall" need names of their own. "0" is taken by
    // the fourth, so they get "1" and "2". An empty name is a name and stays.
    for (const char* const name : {static_cast<const char*>(nullptr), "wall", "wall", "0", ""}) {
        writer.Begin();
        if (name) writer.PutName(name);
        // Greys 1 to 5 mark the place of each material, whatever it ends up being called.
        ++grey;
        writer.Put(MaterialRecordKind::Color, grey, grey, grey);
    }
    house->PutMaterials(writer.Take(kJpeg));
    const std::string text = JsonOf(*house->This());
    EXPECT_EQ(text.substr(text.find('['), text.find(",\"binaryPatches\"") - text.find('[')),
              R"([{"name":"1","color":[1,1,1,255]},{"name":"wall","color":[2,2,2,255]},)"
              R"({"name":"2","color":[3,3,3,255]},{"name":"0","color":[4,4,4,255]},{"name":"","color":[5,5,5,255]}])");
    ComPtr<IGeometry> read;
    ASSERT_EQ(Read(text, nullptr, read), S_OK);
    int32_t color = 0;
    // Part 2 has the third material, written as "2". Its grey of 3 shows that the new name still
    // leads to the right one.
    Own<MultiPatch>(read)->GetPartColor(2, &color);
    EXPECT_EQ(color, 0x030303);
}

TEST(MultiPatchJson, TexturesAsFiles) {
    const ScratchFolder folder;
    const std::string address = "http://maps.example/textures/";
    const auto house = HouseWith(kPictures, kJpeg);
    const auto writing = Options({}), reading = Options({});
    PutText(*writing, u"ServerURL", address);
    // An address without a folder to put the files in is refused, and JsonOf gives the code as
    // text.
    EXPECT_EQ(JsonOf(*house->This(), writing.Get()), std::to_string(static_cast<uint32_t>(E_INVALIDARG)));
    PutText(*writing, u"EncodingMaterialFolder", folder.Path(""));
    const std::string text = JsonOf(*house->This(), writing.Get());

    const size_t start = text.find(address);
    ASSERT_NE(start, std::string::npos);
    // The file name is what stands between the address and the closing quote.
    const std::string name = text.substr(start + address.size(), text.find('"', start) - start - address.size());
    EXPECT_NE(name.find("_40x30_"), std::string::npos) << name;
    ComPtr<IGeometry> read;
    EXPECT_EQ(Read(text, nullptr, read), E_INVALIDARG) << "nothing is downloaded";
    PutText(*reading, u"DecodingMaterialFolder", folder.Path(""));
    ASSERT_EQ(Read(text, reading.Get(), read), S_OK);
    VARIANT_BOOL equal = VARIANT_FALSE;
    EXPECT_EQ(Query<IClone>(read)->IsEqual(house.Get(), &equal), S_OK);

    // Half a file, as a full disk may have left it, is written anew.
    std::ofstream(folder.Path(name.c_str())) << "half";
    EXPECT_EQ(Read(text, reading.Get(), read), E_INVALIDARG);
    // The same text means the same file name, so the next reading succeeds only if the half file
    // was replaced.
    EXPECT_EQ(JsonOf(*house->This(), writing.Get()), text);
    EXPECT_EQ(Read(text, reading.Get(), read), S_OK);
}

TEST(MultiPatchJson, MaterialsAsOthersWriteThem) {
    const std::string invalid = std::to_string(static_cast<uint32_t>(E_INVALIDARG));
    // Each `materials` takes the place of the array in a good text; `result` is the array as
    // written again, or the error. In the second case -5, 42.6 and 300 become 0, 43 and 255,
    // transparency 150 becomes 100, shininess 42.9 drops to 42, an edge width of -1 becomes 0 and
    // a false "cull" is left out.
    const struct {
        std::string materials, result;
    } cases[] = {
        {R"([{"name":"0"}])", R"([{"name":"0","color":[128,128,128,255]}])"},
        {R"([{"name":"0","color":[-5,42.6,300,0],"transparency":150,"shininess":42.9,"cull":false,"edgeWidth":-1}])",
         R"([{"name":"0","color":[0,43,255,255],"transparency":100,"shininess":42,"edgeWidth":0}])"},
        {R"([{"edgeColor":[1,2,3,4],"cull":true,"texture":null,"sharedTexture":"x","name":"0"}])",
         R"([{"name":"0","color":[128,128,128,255],"cull":true,"edgeColor":[1,2,3,255]}])"},
        {R"([{"name":"0","color":[1,2,3]}])", invalid},
        {R"([{"name":"0"},{"name":"0"}])", invalid},
        {R"([{"name":"1"}])", invalid},
        {R"([{"name":"0","sharedTexture":"0"}])", invalid},
        {R"([{"name":"0","texture":""}])", invalid},
        {R"([{"name":"0","texture":"AABaRVBIAAD///9/eJwDAAAAAAE="}])", invalid},  // claims two gigabytes
        {R"([{"name":"0","textureUrl":"ftp://maps.example/a.jpeg"}])", invalid},
        {R"([{"name":"0","textureUrl":"http://maps.example/.."}])", invalid},
        {R"([{"name":"0","textureUrl":"http://maps.example/"}])", invalid},
        {R"([{"name":"0","textureUrl":"http://maps.example/a%2F..%2Fb"}])", invalid},
        {R"([{"name":"0","textureUrl":"file:///dev/zero"}])", invalid},
    };
    // A house with one picture has a single material, "0", so a list that names only "1" leaves
    // its patches without one.
    const std::string text = JsonOf(*HouseWith({{4, 4}}, kJpeg)->This());
    const size_t start = text.find('['), end = text.find(",\"binaryPatches\"");
    const ScratchFolder folder;
    // With downloads allowed and a folder given, a refused address cannot be put down to a missing
    // option.
    const auto options = Options({{u"DownloadTexturesFromURL", 1}});
    PutText(*options, u"DecodingMaterialFolder", folder.Path(""));
    for (const auto& c : cases) {
        ComPtr<IGeometry> read;
        const HRESULT result = Read(text.substr(0, start) + c.materials + text.substr(end), options.Get(), read);
        const std::string again = Failed(result) ? "" : JsonOf(*read);
        // `start` holds for the second text as well, since what stands before the materials is the
        // same.
        EXPECT_EQ(Failed(result) ? std::to_string(static_cast<uint32_t>(result))
                                 : again.substr(start, again.find(",\"binaryPatches\"") - start),
                  c.result)
            << c.materials;
    }
}

}  // namespace ZEPH
