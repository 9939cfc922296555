// The plain coordinate, rectangle and attribute records that every interface and every kernel shares.

#pragma once

#include <bit>
#include <cstdint>

namespace ZEPH {

// Stands for a missing coordinate, height or measure. Any other NaN reads as missing too.
inline constexpr double kNoValue = std::bit_cast<double>(uint64_t{0x7FF8000000000001});

// Empty is NaN in x or y.
struct WKSPoint {
    double x, y;

    friend bool operator==(const WKSPoint&, const WKSPoint&) = default;
};

// A missing height does not make a point empty.
struct WKSPointZ {
    double x, y, z;

    friend bool operator==(const WKSPointZ&, const WKSPointZ&) = default;
};

// Empty is NaN in any coordinate; an inverted rectangle is not empty.
struct WKSEnvelope {
    double xMin, yMin, xMax, yMax;

    friend bool operator==(const WKSEnvelope&, const WKSEnvelope&) = default;
};

// Without heights, zMin and zMax are NaN.
struct WKSEnvelopeZ {
    double xMin, yMin, zMin, xMax, yMax, zMax;

    friend bool operator==(const WKSEnvelopeZ&, const WKSEnvelopeZ&) = default;
};

static_assert(sizeof(WKSPoint) == 16 && sizeof(WKSPointZ) == 24);
static_assert(sizeof(WKSEnvelope) == 32 && sizeof(WKSEnvelopeZ) == 48);

inline constexpr WKSPoint kEmptyPoint{kNoValue, kNoValue};
inline constexpr WKSPointZ kEmptyPointZ{kNoValue, kNoValue, kNoValue};
inline constexpr WKSEnvelope kEmptyEnvelope{kNoValue, kNoValue, kNoValue, kNoValue};
inline constexpr WKSEnvelopeZ kEmptyEnvelopeZ{kNoValue, kNoValue, kNoValue, kNoValue, kNoValue, kNoValue};

constexpr bool HasValue(double value) { return value == value; }

constexpr bool IsEmpty(const WKSPoint& p) { return !(HasValue(p.x) && HasValue(p.y)); }
constexpr bool IsEmpty(const WKSPointZ& p) { return !(HasValue(p.x) && HasValue(p.y)); }
constexpr bool IsEmpty(const WKSEnvelope& e) {
    return !(HasValue(e.xMin) && HasValue(e.yMin) && HasValue(e.xMax) && HasValue(e.yMax));
}
constexpr bool IsEmpty(const WKSEnvelopeZ& e) {
    return !(HasValue(e.xMin) && HasValue(e.yMin) && HasValue(e.xMax) && HasValue(e.yMax));
}

// What a vertex may carry besides its place. The values are bits, so that they join to a mask.
enum VertexAttributeType : uint32_t {
    kVertexID = 0x10,
    kVertexM = 0x40,
    kVertexZ = 0x80,
};

struct VertexAttributeRecord {
    double z = kNoValue;
    double m = kNoValue;
    int32_t id = 0;        // 0 stands for none
    uint8_t presence = 0;  // mask of the attributes that the vertex is aware of, with or without a value
};

// The attributes at both ends of a segment; both presence masks are equal.
struct SegmentAttributeBlock {
    VertexAttributeRecord from, to;
};

// The ranges of an envelope's attributes.
struct EnvelopeAttributeBlock {
    VertexAttributeRecord low, high;
};

}  // namespace ZEPH
