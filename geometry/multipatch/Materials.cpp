#include "geometry/multipatch/Materials.h"

#include <cstring>

#include "geometry/base/Splice.h"
#include "geometry/formats/ShapeBytes.h"
#include "platform/com/Boundary.h"
#include "runtime/WorkLimits.h"

namespace ZEPH {

using Kind = MaterialRecordKind;

static void Require(bool isGood) {
    if (!isGood) throw FailedCall{E_INVALIDARG};
}

static constexpr size_t kTextureHeadBytes = 14, kNumberedHeadBytes = 5;

TextureRecord TextureOf(const MaterialRecord& record) {
    return {record.Byte(1), record.Number<uint16_t>(2), record.Number<uint16_t>(4), record.Number<uint32_t>(10),
            record.bytes.subspan(kTextureHeadBytes)};
}

std::optional<ImageSize> SizeOfJpeg(std::span<const uint8_t> image) {
    constexpr uint8_t kStart[] = {0xFF, 0xD8, 0xFF, 0xE0}, kName[] = {'J', 'F', 'I', 'F', 0};
    constexpr uint8_t kFrame = 0xC0, kEnd = 0xD9, kFirstRestart = 0xD0, kLastRestart = 0xD7;
    const auto word = [&](size_t i) { return static_cast<uint16_t>(image[i] << 8 | image[i + 1]); };
    if (image.size() < 11 || !std::equal(std::begin(kStart), std::end(kStart), image.begin()) ||
        !std::equal(std::begin(kName), std::end(kName), image.begin() + 6)) {
        return std::nullopt;
    }
    for (size_t at = 4 + word(4); at + 1 < image.size() && image[at] == 0xFF;) {
        const uint8_t marker = image[at + 1];
        if (marker == kEnd) return std::nullopt;
        if (marker == kFrame) {
            if (at + 8 >= image.size()) return std::nullopt;
            return ImageSize{word(at + 7), word(at + 5)};
        }
        if (marker >= kFirstRestart && marker <= kLastRestart) {
            at += 2;
        } else {
            if (at + 3 >= image.size()) return std::nullopt;
            at += 2 + word(at + 2);
        }
    }
    return std::nullopt;
}

static void CheckTexture(const TextureRecord& texture) {
    Require(!texture.image.empty());
    if (texture.format == kPixels || texture.format == kOldPixels) {
        Require(texture.image.size() >= uint64_t{texture.width} * texture.height * texture.channels);
        return;
    }
    Require(IsJpeg(texture.format));
    const auto size = SizeOfJpeg(texture.image);
    Require(size && size->width >= texture.width && size->height >= texture.height);
}

// The record at the front of these bytes. Kinds that are not known have a length, to be stepped over.
static MaterialRecord TakeRecord(std::span<const uint8_t> bytes, int32_t material, int32_t materialCount) {
    const auto kind = static_cast<Kind>(bytes[0]);
    const auto take = [&](uint64_t size) {
        Require(size <= bytes.size());
        return MaterialRecord{kind, bytes.first(static_cast<size_t>(size))};
    };
    switch (kind) {
        case Kind::Color:
        case Kind::EdgeColor: return take(4);
        case Kind::Transparency:
        case Kind::Shininess:
        case Kind::EdgeWidth: return take(2);
        case Kind::Cull: return take(1);
        case Kind::Texture: {
            const MaterialRecord record =
                take(kTextureHeadBytes + uint64_t{take(kTextureHeadBytes).Number<uint32_t>(6)});
            CheckTexture(TextureOf(record));
            return record;
        }
        case Kind::SharedTexture: {
            const MaterialRecord record = take(kNumberedHeadBytes);
            const auto shared = record.Number<int32_t>(1);
            Require(shared >= 0 && shared < materialCount && shared != material);
            return record;
        }
        case Kind::Pad:
        case Kind::FirstJpeg:
        case Kind::FirstSharedTexture: throw FailedCall{E_INVALIDARG};
        default: break;
    }
    const MaterialRecord record = take(kNumberedHeadBytes + uint64_t{take(kNumberedHeadBytes).Number<uint32_t>(1)});
    if (kind == Kind::Name) {
        Require(record.bytes.size() > kNumberedHeadBytes && record.bytes.back() == 0);
        const auto text = record.bytes.subspan(kNumberedHeadBytes, record.bytes.size() - kNumberedHeadBytes - 1);
        Require(std::ranges::all_of(text, [](uint8_t c) { return c >= 33 && c <= 127; }));
    }
    return record;
}

std::span<const uint8_t> BytesOf(const MaterialBlock& materials, int32_t material) {
    Require(material >= 0 && material < materials.Count());
    const auto first = static_cast<size_t>(materials.offsets[static_cast<size_t>(material)]);
    const auto end = static_cast<size_t>(materials.offsets[static_cast<size_t>(material) + 1]);
    Require(first < end && end <= materials.records.size());
    return std::span(materials.records).subspan(first, end - first);
}

RecordWalk::RecordWalk(const MaterialBlock& materials, int32_t material)
    : rest_(BytesOf(materials, material)), material_(material), materialCount_(materials.Count()) {}

std::optional<MaterialRecord> RecordWalk::Next() {
    while (!rest_.empty()) {
        if (static_cast<Kind>(rest_[0]) == Kind::Pad) rest_ = rest_.subspan(1);
        if (rest_.empty()) break;
        const MaterialRecord record = TakeRecord(rest_, material_, materialCount_);
        rest_ = rest_.subspan(record.bytes.size());
        const auto kind = static_cast<uint8_t>(record.kind);
        if (kind != 0 && kind <= static_cast<uint8_t>(Kind::Name)) return record;
    }
    return std::nullopt;
}

std::optional<MaterialRecord> FindRecord(const MaterialBlock& materials, int32_t material, Kind kind) {
    RecordWalk records(materials, material);
    auto record = records.Next();
    while (record && record->kind != kind) record = records.Next();
    return record;
}

std::optional<TextureRecord> FindTexture(const MaterialBlock& materials, int32_t material) {
    auto found = FindRecord(materials, material, Kind::Texture);
    if (!found) {
        const auto shared = FindRecord(materials, material, Kind::SharedTexture);
        if (shared) found = FindRecord(materials, shared->Number<int32_t>(1), Kind::Texture);
    }
    return found ? std::optional(TextureOf(*found)) : std::nullopt;
}

std::optional<std::string> NameOf(const MaterialBlock& materials, int32_t material) {
    const auto record = RecordWalk(materials, material).Next();
    if (!record || record->kind != Kind::Name) return std::nullopt;
    const auto text = record->bytes.subspan(kNumberedHeadBytes);
    return std::string(text.begin(), std::ranges::find(text, 0));
}

bool AreEqual(const MaterialBlock& a, const MaterialBlock& b) {
    if (a.Count() != b.Count()) return false;
    for (int32_t i = 0; i < a.Count(); ++i) {
        if (!std::ranges::equal(BytesOf(a, i), BytesOf(b, i))) return false;
    }
    return true;
}

MaterialBlock ReadMaterials(std::span<const uint8_t> block, size_t* bytesRead) {
    ByteReader reader(block);
    MaterialBlock materials;
    const auto count = reader.Take<int32_t>();
    Require(reader.Good() && count >= 0);
    if (count > 0) {
        materials.format = reader.Take<uint32_t>();
        Require(materials.format >= 1 && materials.format <= 4);
        const auto offsets = reader.Skip((uint64_t{static_cast<uint32_t>(count)} + 1) * sizeof(int32_t));
        Require(reader.Good());
        materials.offsets.resize(static_cast<size_t>(count) + 1);
        std::memcpy(materials.offsets.data(), offsets.data(), offsets.size());
        Require(materials.offsets[0] >= 0 && std::ranges::is_sorted(materials.offsets));
        const auto records = reader.Skip(static_cast<uint64_t>(materials.offsets.back()));
        Require(reader.Good());
        materials.records.assign(records.begin(), records.end());
        for (int32_t i = 0; i < count; ++i) {
            for (RecordWalk check(materials, i); check.Next();) {}
        }
    }
    *bytesRead = reader.Position();
    return materials;
}

std::optional<MaterialBlock> ReadFirstMaterials(std::span<const uint8_t> block) {
    ByteReader reader(block);
    const auto count = reader.Take<int32_t>();
    const auto offsets = reader.Skip((uint64_t{static_cast<uint32_t>(std::max(count, 0))} + 1) * sizeof(int32_t));
    if (!reader.Good() || count < 1) return std::nullopt;
    std::vector<int32_t> old(static_cast<size_t>(count) + 1);
    std::memcpy(old.data(), offsets.data(), offsets.size());
    if (old[0] < 0 || !std::ranges::is_sorted(old)) return std::nullopt;
    const auto region = reader.Skip(static_cast<uint64_t>(old.back()));
    if (!reader.Good()) return std::nullopt;

    MaterialWriter writer;
    uint32_t format = kJpeg;
    for (size_t i = 0; i + 1 < old.size(); ++i) {
        writer.Begin();
        ByteReader records(region.subspan(static_cast<size_t>(old[i]), static_cast<size_t>(old[i + 1] - old[i])));
        if (records.Left() == 0) return std::nullopt;
        while (records.Left() > 0) {
            auto kind = static_cast<Kind>(records.Take<uint8_t>());
            size_t size = 0;
            switch (kind) {
                case Kind::Color: size = 3; break;
                case Kind::Transparency:
                case Kind::Shininess: size = 1; break;
                case Kind::SharedTexture: size = 4; break;
                case Kind::FirstSharedTexture:
                    kind = Kind::SharedTexture;
                    size = 4;
                    break;
                case Kind::Cull: break;
                case Kind::Texture:
                case Kind::FirstJpeg: {
                    const bool isJpeg = kind == Kind::FirstJpeg;
                    TextureRecord texture{records.Take<uint8_t>(),
                                          records.Take<uint16_t>(),
                                          records.Take<uint16_t>(),
                                          isJpeg ? kJpeg : kOldPixels,
                                          {}};
                    const uint64_t pixels = uint64_t{texture.width} * texture.height * texture.channels;
                    texture.image = records.Skip(isJpeg ? records.Take<uint32_t>() : pixels);
                    if (!records.Good()) return std::nullopt;
                    writer.PutTexture(texture);
                    if (!isJpeg) format = kOldPixels;
                    continue;
                }
                default: return std::nullopt;
            }
            const auto payload = records.Skip(size);
            if (!records.Good()) return std::nullopt;
            writer.Put(kind);
            writer.PutBytes(payload);
        }
    }
    return writer.Take(format);
}

void MaterialWriter::PutBytes(std::span<const uint8_t> bytes) {
    Require(bytes.size() <= INT32_MAX - materials_.records.size());
    materials_.records.insert(materials_.records.end(), bytes.begin(), bytes.end());
}

std::span<const uint8_t> MaterialWriter::PutUpTo(const MaterialRecord& record, std::span<const uint8_t> bytes) {
    const auto before = static_cast<size_t>(record.bytes.data() - bytes.data());
    PutBytes(bytes.first(before));
    return bytes.subspan(before + record.bytes.size());
}

void MaterialWriter::PutName(std::string_view name) {
    Put(Kind::Name, static_cast<uint32_t>(name.size() + 1));
    PutBytes({reinterpret_cast<const uint8_t*>(name.data()), name.size()});
    PutValue(uint8_t{0});
}

void MaterialWriter::PutTexture(const TextureRecord& texture) {
    WorkLimits::Current().ExpectBytes(materials_.records.size() + texture.image.size());
    Put(Kind::Texture, texture.channels, texture.width, texture.height, static_cast<uint32_t>(texture.image.size()),
        texture.format);
    PutBytes(texture.image);
}

MaterialBlock MaterialWriter::Take(uint32_t format) {
    if (materials_.offsets.empty()) return {};
    const int32_t size = Size();
    materials_.offsets.push_back(size);
    std::memcpy(materials_.records.data(), &size, sizeof size);
    materials_.format = format;
    return std::move(materials_);
}

MaterialBlock RenumberedFrom(int32_t first, const MaterialBlock& materials) {
    Require(first + materials.Count() <= INT16_MAX);  // or no part could name the last ones
    MaterialWriter writer;
    for (int32_t i = 0; i < materials.Count(); ++i) {
        writer.Begin();
        std::span<const uint8_t> rest = BytesOf(materials, i);
        RecordWalk records(materials, i);
        while (const auto record = records.Next()) {
            if (record->kind != Kind::SharedTexture) continue;
            rest = writer.PutUpTo(*record, rest);
            writer.Put(Kind::SharedTexture, record->Number<int32_t>(1) + first);
        }
        writer.PutBytes(rest);
    }
    return writer.Take(materials.format);
}

void MakeRoomToAppend(MaterialBlock& all, const MaterialBlock& more) {
    if (all.Count() == 0 || more.Count() == 0) return;
    if (all.offsets[0] != sizeof(int32_t)) all = RenumberedFrom(0, all);
    Require(more.records.size() <= INT32_MAX - all.records.size());
    MakeRoom(all.offsets, all.offsets.size() + more.offsets.size());
    MakeRoom(all.records, all.records.size() + more.records.size());
}

void Append(MaterialBlock& all, MaterialBlock more) noexcept {
    if (more.Count() == 0) return;
    if (all.Count() == 0) {
        all = std::move(more);
        return;
    }
    const int32_t shift = all.offsets.back() - more.offsets[0];
    for (size_t i = 1; i < more.offsets.size(); ++i) all.offsets.push_back(more.offsets[i] + shift);
    all.records.insert(all.records.end(), more.records.begin() + more.offsets[0], more.records.end());
    std::memcpy(all.records.data(), &all.offsets.back(), sizeof(int32_t));
}

}  // namespace ZEPH
