// Numbers in shape buffers and well-known binary: little-endian unless a record says otherwise, unaligned, and never
// read past the end.

#pragma once

#include <bit>
#include <cstring>
#include <limits>
#include <optional>
#include <span>
#include <type_traits>

#include "zeph/Coordinates.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static_assert(std::endian::native == std::endian::little);

// Shape buffers hold no NaN: a missing value is the lowest finite number, and whatever is near it reads as missing.
inline constexpr double kNoData = std::numeric_limits<double>::lowest();
constexpr double FromShapeValue(double value) { return value < -1e38 ? kNoValue : value; }
constexpr double ToShapeValue(double value, uint32_t exportFlags) {
    return HasValue(value) || exportFlags & ShapeExportKeepNaN ? value : kNoData;
}

template <class T>
T WithBytesSwapped(T value) {
    if constexpr (sizeof(T) == 8) return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<uint64_t>(value)));
    else if constexpr (sizeof(T) == 4) return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<uint32_t>(value)));
    else if constexpr (sizeof(T) == 2) return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<uint16_t>(value)));
    else return value;
}

template <class T>
concept Arithmetic = std::is_arithmetic_v<T>;

// Beyond the end it gives zeros and is no longer good, so that a record can be read whole and checked once.
class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    template <Arithmetic T>
    T Take() {
        if (Left() < sizeof(T)) {
            good_ = false;
            return T{};
        }
        T value;
        std::memcpy(&value, bytes_.data() + at_, sizeof(T));
        at_ += sizeof(T);
        return swapped_ ? WithBytesSwapped(value) : value;
    }

    WKSPoint TakePoint() { return {Take<double>(), Take<double>()}; }
    WKSEnvelope TakeRectangle() { return {Take<double>(), Take<double>(), Take<double>(), Take<double>()}; }
    double TakeShapeValue() { return FromShapeValue(Take<double>()); }

    // What it passes over; nothing when there is less.
    std::span<const uint8_t> Skip(uint64_t bytes) {
        good_ = good_ && Left() >= bytes;
        if (!good_) return {};
        at_ += static_cast<size_t>(bytes);
        return bytes_.subspan(at_ - static_cast<size_t>(bytes), static_cast<size_t>(bytes));
    }

    void SwapBytes(bool swapped) { swapped_ = swapped; }  // for records in the other byte order
    bool Good() const { return good_; }
    size_t Position() const { return at_; }
    size_t Left() const { return bytes_.size() - at_; }

private:
    std::span<const uint8_t> bytes_;
    size_t at_ = 0;
    bool swapped_ = false, good_ = true;
};

// The attributes that follow the position of a single point. The record is aware of those that were there.
inline VertexAttributeRecord TakeAttributes(ByteReader& reader, uint32_t attributes) {
    VertexAttributeRecord record;
    for (const VertexAttributeType type : {kVertexZ, kVertexM, kVertexID}) {
        if (!(attributes & type)) continue;
        if (type == kVertexID) record.id = reader.Take<int32_t>();
        else (type == kVertexZ ? record.z : record.m) = reader.TakeShapeValue();
        if (reader.Good()) record.presence |= type;
    }
    return record;
}

// A count from outside is not believed: how many of the announced elements to make room for, when so many have come.
// The steps are long and end exactly at the count, so that an honest one costs little copying.
constexpr size_t RoomForAnnounced(size_t announced, size_t arrived) {
    constexpr size_t kHarmless = 1 << 14, kGrowth = 16;
    size_t room = announced;
    while (room > kHarmless && room / kGrowth > arrived) room /= kGrowth;
    return room;
}

// Into a buffer whose size was checked before.
class ByteWriter {
public:
    explicit ByteWriter(uint8_t* bytes) : start_(bytes), at_(bytes) {}

    // A number, or a record of doubles.
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_same_v<T, WKSPoint> || std::is_same_v<T, WKSEnvelope>
    void Put(const T& value) {
        std::memcpy(at_, &value, sizeof value);
        at_ += sizeof value;
    }

    template <class T>
    requires std::is_trivially_copyable_v<T>
    void PutMany(std::span<const T> values) {
        if (values.empty()) return;
        std::memcpy(at_, values.data(), values.size_bytes());
        at_ += values.size_bytes();
    }

    size_t Position() const { return static_cast<size_t>(at_ - start_); }

private:
    uint8_t *start_, *at_;
};

// Well-known binary: each record begins with its byte order and its type.

enum class WkbType : uint32_t {
    None = 0,
    Point = 1,
    LineString = 2,
    Polygon = 3,
    Multipoint = 4,
    MultiLineString = 5,
    MultiPolygon = 6,
};
inline constexpr uint8_t kWkbBigEndian = 0, kWkbLittleEndian = 1;
inline constexpr uint32_t kWkbHeadBytes = 5, kWkbPointBytes = kWkbHeadBytes + sizeof(WKSPoint);

inline void PutWkbHead(ByteWriter& writer, WkbType type) {
    writer.Put(kWkbLittleEndian);
    writer.Put(static_cast<uint32_t>(type));
}

// The reader goes on in the record's byte order. What has neither order is no record.
inline WkbType TakeWkbHead(ByteReader& reader) {
    const auto order = reader.Take<uint8_t>();
    if (order != kWkbBigEndian && order != kWkbLittleEndian) return WkbType::None;
    reader.SwapBytes(order == kWkbBigEndian);
    return WkbType{reader.Take<uint32_t>()};
}

// Type words and flags of shape buffers

// The kind stands in the lowest byte. In the highest, vertex attributes have the bits that they have in masks.
constexpr uint32_t KindOfShape(uint32_t word) { return word & 0xFF; }
constexpr uint32_t ModifiersFor(uint32_t attributes) { return attributes << 24; }
constexpr uint32_t AttributesInModifiers(uint32_t word) { return word >> 24 & (kVertexZ | kVertexM | kVertexID); }
// Among them, this one tells that a buffer holds curves.
inline constexpr uint32_t kCurvesInMask = ShapeHasCurves >> 24;

// Where the values of each attribute begin in a buffer, and the curves.
struct ShapeSections {
    static constexpr int32_t kNone = -1;
    int32_t z = kNone, m = kNone, id = kNone, curves = kNone;

    // The section begins where the writer stands.
    void Begin(uint32_t section, const ByteWriter& writer) {
        (section == kVertexZ    ? z
         : section == kVertexM  ? m
         : section == kVertexID ? id
                                : curves) = static_cast<int32_t>(writer.Position());
    }
    uint32_t Attributes() const {
        return kVertexZ * (z != kNone) | kVertexM * (m != kNone) | kVertexID * (id != kNone) |
               kCurvesInMask * (curves != kNone);
    }
    // Several modifiers at once stand for heights.
    int32_t OffsetOf(uint32_t modifier) const {
        if (!(modifier & (ShapeHasZs | ShapeHasMs | ShapeHasCurves | ShapeHasIDs))) return kNone;
        return modifier == ShapeHasIDs ? id : modifier == ShapeHasMs ? m : modifier == ShapeHasCurves ? curves : z;
    }
};

// The numbers in the type word of one kind of geometry. The general one goes with modifiers, the others need none.
struct ShapeTypes {
    uint32_t plain, withZs, withMs, withBoth, general;

    constexpr uint32_t WordFor(uint32_t attributes) const {
        switch (attributes) {
            case 0: return plain;
            case kVertexZ: return withZs;
            case kVertexM: return withMs;
            case kVertexZ | kVertexM: return withBoth;
            default: return general | ModifiersFor(attributes);
        }
    }
    // Whether the low byte is one of these, whatever modifiers stand above it.
    constexpr bool Includes(uint32_t word) const {
        const uint32_t type = KindOfShape(word);
        return type == plain || type == withZs || type == withMs || type == withBoth || type == general;
    }
    // The attributes that the word announces without modifiers; nothing for any other word.
    constexpr std::optional<uint32_t> AttributesOf(uint32_t word) const {
        for (const uint32_t attributes : {0u, +kVertexZ, +kVertexM, kVertexZ | kVertexM}) {
            if (word == WordFor(attributes)) return attributes;
        }
        return std::nullopt;
    }
    // The same, or else those of its modifiers.
    constexpr uint32_t AttributesAnnouncedBy(uint32_t word) const {
        return AttributesOf(word).value_or(AttributesInModifiers(word));
    }
};
inline constexpr ShapeTypes kPointShapes{1, 9, 21, 11, 52};
inline constexpr ShapeTypes kMultipointShapes{8, 20, 28, 18, 53};
inline constexpr ShapeTypes kPolylineShapes{3, 10, 23, 13, 50};
inline constexpr ShapeTypes kPolygonShapes{5, 19, 25, 15, 51};

// For writers and readers: polylines and polygons keep their parts of a single vertex.
inline constexpr uint32_t kWithShortParts = 0x80000000;

// Flags that no writer and no reader knows.
inline constexpr uint32_t kUnknownExportFlags = 0x1FFFE000, kUnknownImportFlags = 0x7FFFFCF8;

// Each modifier can be left out of an export by a flag of its own.
inline constexpr struct {
    uint32_t modifier, leaveOut;
} kModifierFlags[] = {
    {ShapeHasZs, ShapeExportWithoutZs},
    {ShapeHasMs, ShapeExportWithoutMs},
    {ShapeHasCurves, ShapeExportWithoutCurves},
    {ShapeHasIDs, ShapeExportWithoutIDs},
    {0x08000000, 0x100},  // these three belong to surfaces
    {0x04000000, 0x080},
    {0x01000000, 0x200},
};

// The modifiers that an export with these flags may write.
constexpr uint32_t AllowedModifiers(uint32_t exportFlags) {
    if (exportFlags & ShapeExportCurvesByDeviation) exportFlags |= ShapeExportWithoutCurves;
    uint32_t modifiers = 0;
    for (const auto& [modifier, leaveOut] : kModifierFlags) modifiers |= exportFlags & leaveOut ? 0 : modifier;
    return modifiers;
}

// The other way round: the flags that leave out whatever the type word lacks.
constexpr uint32_t ExportFlagsFor(uint32_t typeWord) {
    uint32_t flags = 0;
    for (const auto& [modifier, leaveOut] : kModifierFlags) flags |= typeWord & modifier ? 0 : leaveOut;
    return flags;
}

}  // namespace ZEPH
