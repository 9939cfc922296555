/*
 * Moves a material's texture between a TextureRecord and JSON. Going out, a JPEG is checked
 * against its recorded size and then written inline as Base64 or saved to a folder and named by
 * its address, while other pixels are packed behind a tag. Coming in, bytes from Base64, a saved
 * copy, a file or a download all end in PutImage, which tells the two layouts apart by that tag.
 * Problems leave as FailedCall.
 */
#include "serialize/json/TextureJson.h"

#include <filesystem>

#include "geometry/formats/ShapeBytes.h"
#include "platform/base/Base64.h"
#include "platform/base/Md5.h"
#include "platform/base/Text.h"
#include "platform/http/Download.h"
#include "platform/images/Packing.h"
#include "platform/json/JsonWriter.h"
#include "platform/os/Files.h"
#include "runtime/WorkLimits.h"
#include "serialize/json/JsonSource.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

namespace fs = std::filesystem;

static constexpr std::string_view kLineBreak = "\r\n";

// Packed pixels begin with this, then the size to which they unpack. What is packed begins with the number of bytes for
// each pixel, width, height, the size of the image and its format.
static constexpr uint8_t kPackedTag[] = {0, 0, 'Z', 'E', 'P', 'H', 0, 0};
// 1 byte for the channels, 2 each for width and height, 4 each for the image size and the format.
// PackedPixels and PutImage must agree on this layout.
static constexpr size_t kPackedHeadBytes = 13;

static std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

[[noreturn]] static void Fail(const GUID& interfaceId, HRESULT result, const std::string& text) {
    throw FailedCall{PostError(kJsonConverter, interfaceId, result, ToUtf16(text).c_str())};
}

// Writing

static std::vector<uint8_t> PackedPixels(const TextureRecord& texture) {
    // An image of 2 by 2 pixels with 3 channels and 12 bytes needs 13 + 12 = 25 bytes before
    // packing.
    std::vector<uint8_t> plain(kPackedHeadBytes + texture.image.size());
    ByteWriter head(plain.data());
    head.Put(texture.channels);
    head.Put(texture.width);
    head.Put(texture.height);
    head.Put(static_cast<uint32_t>(texture.image.size()));
    head.Put(uint32_t{kPixels});
    head.PutMany(texture.image);
    const std::vector<uint8_t> packed = images::Pack(plain);

    std::vector<uint8_t> bytes(sizeof kPackedTag + sizeof(uint32_t) + packed.size());
    ByteWriter writer(bytes.data());
    writer.PutMany(std::span<const uint8_t>(kPackedTag));
    // This size counts the head too, because the head is packed together with the pixels.
    writer.Put(static_cast<uint32_t>(plain.size()));
    writer.PutMany(std::span<const uint8_t>(packed));
    return bytes;
}

// The digest without the zeros that begin a byte: that is how existing folders have their files named.
static std::string FileNameOf(const TextureRecord& texture) {
    static constexpr char kDigits[] = "0123456789abcdef";
    std::string name;
    for (const uint8_t byte : Md5(texture.image)) {
        // The bytes 0x0a, 0xf0 and 0x00 become "a", "f0" and "0".
        if (byte >= 16) name += kDigits[byte / 16];
        name += kDigits[byte % 16];
    }
    const auto number = [](size_t value) { return std::to_string(value); };
    return name + '_' + number(texture.width) + 'x' + number(texture.height) + '_' + number(texture.image.size()) +
           ".jpeg";
}

// One file for all textures that are the same, whoever writes them. One that is there already counts as used again, for
// those who clear the folder of old files.
static std::string SavedTexture(const TextureRecord& texture, const fs::path& folder) {
    std::string name = FileNameOf(texture);
    const fs::path path = folder / name;
    std::error_code error;
    // When there is no such file, file_size answers the greatest possible number instead of
    // throwing, so the comparison fails and the file is written.
    if (fs::file_size(path, error) == texture.image.size()) {
        fs::last_write_time(path, fs::file_time_type::clock::now(), error);
        return name;
    }
    try {
        ReplaceFile(path, {reinterpret_cast<const char*>(texture.image.data()), texture.image.size()});
    } catch (const std::system_error& failure) {
        Fail(IJSONSerializer::Id, E_FAIL, "Cannot write " + path.string() + ": " + failure.what());
    }
    return name;
}

void WriteTexture(JsonWriter& writer, const TextureRecord& texture, const JsonSettings& settings) {
    // Pixels other than JPEG go inline even when a texture address is set.
    if (!IsJpeg(texture.format)) {
        writer.WriteString("texture", ToBase64(PackedPixels(texture), kLineBreak));
        return;
    }
    // Readers take the size from the image.
    const auto size = SizeOfJpeg(texture.image);
    // A record of 100 by 50 over a JPEG of 128 by 64 would come back as 128 by 64, so it is
    // refused before anything is written.
    if (!size || size->width != texture.width || size->height != texture.height) {
        Fail(IJSONSerializer::Id, E_FAIL, "A texture is smaller than its image");
    }
    if (settings.textureAddress.empty()) {
        writer.WriteString("texture", ToBase64(texture.image, kLineBreak));
    } else {
        // Nothing is put between address and name, so the address must bring its own final slash.
        writer.WriteString("textureUrl", settings.textureAddress + SavedTexture(texture, settings.textureFolder));
    }
}

// Reading

static void PutImage(std::span<const uint8_t> bytes, MaterialWriter& writer) {
    const auto require = [](bool isGood) {
        if (!isGood) throw FailedCall{E_INVALIDARG};
    };
    ByteReader reader(bytes);
    // A JPEG begins with the byte 0xFF and the tag with 0, so one can't be taken for the other.
    if (!std::ranges::equal(reader.Skip(sizeof kPackedTag), kPackedTag)) {
        const auto size = SizeOfJpeg(bytes);
        require(size.has_value());
        writer.PutTexture({3, size->width, size->height, kJpeg, bytes});
        return;
    }
    const auto plainSize = reader.Take<uint32_t>();
    require(reader.Good() && plainSize <= INT32_MAX);
    // The size comes from the data itself, so it is reported to the limits before any unpacking.
    WorkLimits::Current().ExpectBytes(plainSize);
    const std::vector<uint8_t> plain = images::Unpack(reader.Skip(reader.Left()), plainSize);
    ByteReader head(plain);
    // Braces evaluate their items from left to right, which keeps these reads in the order of the
    // layout. Arguments in parentheses would not promise that.
    TextureRecord texture{head.Take<uint8_t>(), head.Take<uint16_t>(), head.Take<uint16_t>(), kPixels, {}};
    const auto imageSize = head.Take<uint32_t>(), format = head.Take<uint32_t>();
    require(head.Good() && imageSize == head.Left() && (format == kPixels || format == kOldPixels));
    texture.image = head.Skip(imageSize);
    // The product is taken in 64 bits, as three factors of this size can overflow 32. An image of
    // 100 by 50 with 3 channels needs at least 15000 bytes, and more are accepted.
    require(!texture.image.empty() &&
            uint64_t{texture.width} * texture.height * texture.channels <= texture.image.size());
    writer.PutTexture(texture);
}

// A name from outside must stay the name of a file within the folder.
static std::string FileNameIn(std::string_view url) {
    constexpr size_t kLongestName = 256;
    // Without a slash find_last_of answers npos, and npos + 1 is 0, so the whole text is the name.
    // "tiles/a_1.jpeg" gives "a_1.jpeg".
    const std::string_view name = url.substr(url.find_last_of("/\\") + 1);
    const bool isPlain = std::ranges::all_of(name, [](char c) {
        const char32_t letter = ToLower(static_cast<uint8_t>(c));
        return c == '.' || c == '_' || (c >= '0' && c <= '9') || (letter >= 'a' && letter <= 'z');
    });
    // "." and ".." pass the test of characters, so they are ruled out by themselves.
    const bool isFile = !name.empty() && name != "." && name != "..";
    if (!isPlain || !isFile || name.size() > kLongestName) throw FailedCall{E_INVALIDARG};
    return std::string(name);
}

static constexpr size_t kMostBytes = 0x7FFFFEFF;

static std::string ContentOf(const fs::path& path) {
    // Errors of std::filesystem are system_errors too, so those of the check and those of the
    // reading both turn into a result code.
    try {
        if (!fs::is_regular_file(path)) throw FailedCall{E_INVALIDARG};  // a device may have no end
        return ReadFile(path, kMostBytes);
    } catch (const std::system_error& failure) { throw FailedCall{ResultOf(failure)}; }
}

static void ReadTextureFrom(const std::string& url, const JsonSettings& settings, MaterialWriter& writer) {
    static constexpr std::string_view kFile = "file://";
    const bool isFile = url.starts_with(kFile);
    if (!isFile && !url.starts_with("http://") && !url.starts_with("https://")) throw FailedCall{E_INVALIDARG};
    const bool hasFolder = !settings.savedTextureFolder.empty();
    // The name is checked only when there is a folder to look in. A last part with "?" or "-" is
    // then refused, even if the address could be downloaded.
    const fs::path saved = hasFolder ? fs::path(settings.savedTextureFolder) / FileNameIn(url) : fs::path();
    std::error_code error;
    if (hasFolder && fs::exists(saved, error)) return PutImage(BytesOf(ContentOf(saved)), writer);
    if (!settings.downloadsTextures) {
        Fail(IJSONDeserializer::Id, E_INVALIDARG, url + ": not in DecodingMaterialFolder, and nothing is downloaded");
    }
    if (isFile) return PutImage(BytesOf(ContentOf(url.substr(kFile.size()))), writer);

    const Download download = Fetch(url, WorkLimits::Current().deadline, kMostBytes);
    if (!download.error.empty()) Fail(IJSONDeserializer::Id, E_FAIL, url + ": " + download.error);
    // The image goes to the writer before it is saved, so bytes that PutImage refuses never reach
    // the folder.
    PutImage(BytesOf(download.text), writer);
    if (!hasFolder) return;
    try {
        ReplaceFile(saved, download.text);
    } catch (const std::system_error&) {}  // then the next one downloads it again
}

void ReadTexture(const JsonObject& material, const JsonSettings& settings, MaterialWriter& writer) {
    // An address wins over an inline texture. With neither, the writer is left as it was.
    if (const auto url = Member<std::string>(material, "textureUrl")) {
        ReadTextureFrom(*url, settings, writer);
    } else if (const auto text = Member<std::string>(material, "texture")) {
        PutImage(FromBase64(*text), writer);
    }
}

}  // namespace ZEPH
