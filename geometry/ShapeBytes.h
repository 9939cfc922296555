// Numbers in shape buffers and well-known binary: little-endian unless a record says otherwise, unaligned, and never
// read past the end.

#pragma once

#include <algorithm>
#include <array>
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

// Beyond the end it gives zeros and is no longer good, so that a record can be read whole and checked once.
class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    template <class T> requires std::is_arithmetic_v<T>
    T Take() {
        std::array<uint8_t, sizeof(T)> raw{};
        if (Left() < sizeof(T)) {
            good_ = false;
            return T{};
        }
        std::memcpy(raw.data(), bytes_.data() + at_, sizeof(T));
        at_ += sizeof(T);
        if (swapped_) std::reverse(raw.begin(), raw.end());
        return std::bit_cast<T>(raw);
    }

    // As many as `values` holds, in this machine's byte order.
    template <class T> requires std::is_trivially_copyable_v<T>
    void TakeAll(std::span<T> values) {
        good_ = good_ && Left() >= values.size_bytes();
        if (!good_ || values.empty()) return;
        std::memcpy(values.data(), bytes_.data() + at_, values.size_bytes());
        at_ += values.size_bytes();
    }

    void Skip(uint64_t bytes) {
        good_ = good_ && Left() >= bytes;
        if (good_) at_ += static_cast<size_t>(bytes);
    }

    void SwapBytes(bool swapped) { swapped_ = swapped; }   // for records in the other byte order
    bool Good() const { return good_; }
    size_t Position() const { return at_; }
    size_t Left() const { return bytes_.size() - at_; }

private:
    std::span<const uint8_t> bytes_;
    size_t at_ = 0;
    bool swapped_ = false, good_ = true;
};

// Into a buffer whose size was checked before.
class ByteWriter {
public:
    explicit ByteWriter(uint8_t* bytes) : at_(bytes) {}

    template <class T> requires std::is_arithmetic_v<T>
    void Put(T value) {
        std::memcpy(at_, &value, sizeof value);
        at_ += sizeof value;
    }

private:
    uint8_t* at_;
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
            default: return general | attributes << 24;
        }
    }
    // Whether the low byte is one of these, whatever modifiers stand above it.
    constexpr bool Includes(uint32_t word) const {
        const uint32_t type = word & 0xFF;
        return type == plain || type == withZs || type == withMs || type == withBoth || type == general;
    }
    // The attributes that the word announces without modifiers; nothing for any other word.
    constexpr std::optional<uint32_t> AttributesOf(uint32_t word) const {
        for (const uint32_t attributes : {0u, +kVertexZ, +kVertexM, kVertexZ | kVertexM}) {
            if (word == WordFor(attributes)) return attributes;
        }
        return std::nullopt;
    }
};
inline constexpr ShapeTypes kPointShapes{1, 9, 21, 11, 52};
inline constexpr ShapeTypes kMultipointShapes{8, 20, 28, 18, 53};
inline constexpr ShapeTypes kPolygonShapes{5, 19, 25, 15, 51};

// Export flags that no writer knows.
inline constexpr uint32_t kUnknownExportFlags = 0x1FFFE000;

// Each modifier can be left out of an export by a flag of its own.
inline constexpr struct {
    uint32_t modifier, leaveOut;
} kModifierFlags[] = {
    {ShapeHasZs, ShapeExportWithoutZs},
    {ShapeHasMs, ShapeExportWithoutMs},
    {ShapeHasCurves, ShapeExportWithoutCurves},
    {ShapeHasIDs, ShapeExportWithoutIDs},
    {0x08000000, 0x100},
    {0x04000000, 0x080},
    {0x01000000, 0x200},
};

// The modifiers that an export with these flags may write.
constexpr uint32_t AllowedModifiers(uint32_t exportFlags) {
    if (exportFlags & 0x4) exportFlags |= ShapeExportWithoutCurves;   // either flag leaves curves out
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
